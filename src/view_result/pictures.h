// Views that are pictures, or have one behind their lines.
#pragma once

#include "computation/image_computer.h"
#include "view_result/view_run.h"

// Pixels a millimetre of the model, on the screen and in print.
struct PictureDensity {
  explicit PictureDensity(const VekIView_var& view);
  // In pixels: on paper lines are as thick whatever the density.
  int GetLineWidth(double density) const;

  double screen, print;

 private:
  double usual_;
};

// The picture of a view as it is printed, when that asks for a finer one than the view keeps; a broken view
// has several. None when it would show something else than the view does.
std::vector<VekDrwCapturedImage> CapturePicturesForPrint(const VekISpecObject_var& feature);

// What the view shows at this density, from the bodies that the run has fetched.
VekDrwCapturedImage CapturePicture(const ViewRun& run, double density);
