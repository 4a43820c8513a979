// Breakouts that keep their planes themselves, for tests.
#pragma once

#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"

class TestBreakout : public VekIDftGenBreakOut {
  VEK_COMPONENT(TestBreakout)
 public:
  HRESULT GetSketchSupport(VekISketch** sketch) override {
    return VekISketch_var(VekFields(GetImpl(0)).GetFeature("SketchSupport")).GiveTo(sketch);
  }
  HRESULT SetPlanes(const VekMathPlane& first, const VekMathPlane& second) override {
    first_ = first, second_ = second;
    return S_OK;
  }
  HRESULT GetPlanes(VekMathPlane* first, VekMathPlane* second) override {
    *first = first_, *second = second_;
    return S_OK;
  }
  HRESULT SetDirection(const VekMathVector& direction) override {
    direction_ = direction;
    return S_OK;
  }
  HRESULT GetDirection(VekMathVector* direction) override {
    *direction = direction_;
    return S_OK;
  }
  HRESULT GetPlanesForView(const VekIView_var&, VekMathPlane* first, VekMathPlane* second) override {
    return GetPlanes(first, second);
  }

 private:
  VekMathPlane first_, second_;
  VekMathVector direction_;
};

// Lies in the XY plane of the model.
inline VekISketch_var NewProfile(VekDocument* drawing) {
  const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  return VekISketchFactory_var(drawing->GetSpecContainer())->CreateSketch(origin, u, v);
}
inline VekISketch_var NewRectangle(VekDocument* drawing, double left, double low, double right, double high) {
  VekISketch_var sketch = NewProfile(drawing);
  const double corners[][2] = {{left, low}, {right, low}, {right, high}, {left, high}};
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[(i + 1) % 4]);
  return sketch;
}

// Takes away what stands on the profile between two heights.
inline HRESULT AddBreakout(const VekIView_var& view, const VekISketch_var& profile, double from, double to) {
  auto at = [](double height) {
    return VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  };
  return VekIGenerSpec_var(view)->CreateBreakout(profile, VekMathPoint(0, 0, 1), at(from), at(to));
}
