// What the curves of generated items have in common when dimensions and sketches look at them.
#pragma once

#include "platform/math/basics.h"
#include "platform/sketch/curves.h"

class VekItemCurve2D : public IDMCurve2D {
 public:
  HRESULT GetDimension(int* dimension) override {
    if (!dimension) return E_INVALIDARG;
    *dimension = 2;
    return S_OK;
  }
  HRESULT GetOrientation(int* orientation) override {
    if (!orientation) return E_INVALIDARG;
    *orientation = 1;
    return S_OK;
  }

 protected:
  // Writes a point or vector into one place of an array.
  template <class Coordinates>
  static void Put(const Coordinates& from, double* to, int position = 0) {
    to[2 * position] = from.GetX();
    to[2 * position + 1] = from.GetY();
  }
  static VekMathPoint2D Take(const double* from, int position) {
    return {from[2 * position], from[2 * position + 1]};
  }
};
