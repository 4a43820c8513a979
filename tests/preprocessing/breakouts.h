// Breakouts, and profiles to draw them with.
#pragma once

#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/sketch/sketches.h"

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
