// Views that are pictures, or have one behind their lines.
#pragma once

#include "computation/image_computer.h"
#include "view_result/view_run.h"

// Pixels a millimetre of the model, on the screen and in print.
struct PictureDensity {
  explicit PictureDensity(const VekIView_var& view);
  double screen, print;
};

// What the view shows at this density, from the bodies that the run has fetched.
VekDrwCapturedImage CapturePicture(const ViewRun& run, double density);
