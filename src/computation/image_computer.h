// Draws what a view shows as a picture, pixel by pixel, with the offscreen viewer.
#pragma once

#include <vector>

#include "computation/view_computer.h"
#include "platform/images/images.h"
#include "platform/visualisation/graphic_material.h"
#include "platform/visualisation/renders.h"

class VekDrwFilter;

// A picture in the plane of a view. Without image there was nothing to be seen.
struct VekDrwCapturedImage {
  double GetWidth() const { return image->GetWidth() / density; }
  double GetHeight() const { return image->GetHeight() / density; }
  VekMathBox2D GetBox() const {
    return {VekMathPoint2D(x, y), VekMathPoint2D(x + GetWidth(), y + GetHeight())};
  }

  VekPixelImage_var image;
  double x = 0, y = 0;  // of its lower left corner
  double density = 1;   // pixels a millimetre
};

class VekDrwImageComputer : public VekDrwComputer {
  VEK_COMPONENT(VekDrwImageComputer, VekDrwComputer)
 public:
  VekDrwImageComputer();
  ~VekDrwImageComputer() override;

  // E_FAIL when something of the view is missing. `lineWidth`: of edges, in pixels.
  HRESULT Init(VekBaseUnknown* view, const ViewRequest& request, double density, int lineWidth = 2);
  // What the representations that are added next are made of. S_FALSE, and nothing from now on, when either
  // is null.
  HRESULT SetBodyContext(VekGraphicMaterial* material, VekMaterialApplication* application);
  // Colour and opacity of the looks go over the whole representation; there may be none. S_FALSE for one that
  // is too small to be seen. The representation stays the caller's, and has to live as long as the computer.
  HRESULT AddRep(Vek3DRep* rep, const VekMathTransformation& placement,
                 const VekVisPropertiesValues* looks = nullptr);

  // As the view's raster mode says: shaded, with edges, or its lines alone. Throws a view error for a scene
  // that is empty, or a picture that no memory holds.
  VekDrwCapturedImage Compute();
  // Lines alone, in few pixels.
  VekDrwCapturedImage CaptureSimplifiedImage();
  // The faces in this part of the view's plane, in their own colours: as the light falls, it changes none.
  VekDrwCapturedImage CaptureBoxImage(const VekMathBox2D& region);

 private:
  struct Look {
    int viewMode;
    bool isLit;    // else all colours are as they are
    bool isBlack;  // whatever the colours
    int format;
    bool isRough = false;  // without what is smaller than a pixel
  };
  Look ReadLook() const;
  [[noreturn]] void Fail(const char* key, const char* catalog, double width = 0, double height = 0) const;
  void ApplyMaterial(Vek3DBagRep& bag) const;
  VekMathBox2D MeasureScene() const;
  void CutToDetail(VekMathBox2D& seen) const;
  // `seen` becomes as large as whole pixels are.
  VekDrwCapturedImage Capture(VekMathBox2D seen, double density, const Look& look);
  void SetUpViewer(const VekMathBox2D& seen, const Look& look);

  std::unique_ptr<VekDrwFilter> filter_;
  Vek3DViewer_var viewer_;
  Vek3DBagRep* scene_;
  VekGraphicMaterial_var material_;
  VekMaterialApplication_var application_;
  double density_ = 0;
  int lineWidth_ = 0;
};
