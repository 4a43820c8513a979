// Services on the graphic primitives of raster results.
#pragma once

#include "platform/visualisation/primitives.h"

// A primitive of line type 0 is held in its zig-zag form. `out` receives a new primitive, or the source when no other is
// made.
class VekDrwHRVToolbox {
 public:
  static HRESULT CreateZigZagGP(VekGraphicPrimitive* source, VekGraphicPrimitive** out) { return Refuse(source, out); }
  static HRESULT CreateUnZigZagGP(VekGraphicPrimitive* source, VekGraphicPrimitive** out) { return Refuse(source, out); }

 private:
  // Not there yet.
  static HRESULT Refuse(VekGraphicPrimitive* source, VekGraphicPrimitive** out) {
    if (!source || !out) return E_INVALIDARG;
    *out = source;
    return E_NOTIMPL;
  }
};
