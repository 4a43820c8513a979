// Plain geometry that a 3D source publishes for a view, and looks that it wants for generated edges.
#pragma once

#include "dressup/symbolic_rep.h"

class VekDrwSR2DGeomImpl : public VekDrwSRImpl, public VekIDftGenSR2DGeometry {
  VEK_COMPONENT(VekDrwSR2DGeomImpl, VekDrwSRImpl)
 public:
  HRESULT SetPoints(const VekListVal<VekMathPoint2D>& points) override;
  HRESULT SetPoint(const VekMathPoint2D& point) override;
  HRESULT SetCircle(const VekMathPoint2D& center, double radius) override;

  // Once: afterwards there is no shape any more.
  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;
  HRESULT GetKindFlag(const void*, int* flag) override;

 private:
  enum class Shape { kNone, kCurve, kPoint, kCircle };
  HRESULT Set(Shape shape, std::vector<VekMathPoint2D> points, double radius = 0);
  VekBaseUnknown_var Draw(const VekIView_var& view, const std::vector<VekMathPoint2D>& points) const;

  Shape shape_ = Shape::kNone;
  std::vector<VekMathPoint2D> points_;  // the center of a circle
  double radius_ = 0;
};

class VekDrwSRDressImpl : public VekDrwSRImpl, public VekIDftGenSRDress {
  VEK_COMPONENT(VekDrwSRDressImpl, VekDrwSRImpl)
 public:
  HRESULT AddCurve(VekDftGen3DCurveWithProvenance* curve) override;
  HRESULT ClearCurves() override;

  // S_FALSE without curves. The elements stay as they are: nothing is made.
  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;
  HRESULT StoreInView(VekIUnknownList* views, Objects* elements) override {
    return CreateInView(views, elements);
  }

 private:
  std::vector<std::unique_ptr<VekDftGen3DCurveWithProvenance>> curves_;
};
