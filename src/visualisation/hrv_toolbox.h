// Services on raster results.
#pragma once

#include "platform/features/feature.h"
#include "platform/visualisation/primitives.h"

VEK_HANDLES(VekIDftHRVStabilizer);
VEK_HANDLES(VekIView);

class VekDrwHRVToolbox {
 public:
  // A line or arc of line type 0 is held in its zig-zag form, whose kinks have their size on paper. `out`
  // receives the source, or a new primitive with the same tag. `holder`: the result in which it lies, or
  // will.
  static HRESULT CreateZigZagGP(VekGraphicPrimitive* source, VekGraphicPrimitive** out,
                                VekBaseUnknown* holder);
  static HRESULT CreateUnZigZagGP(VekGraphicPrimitive* source, VekGraphicPrimitive** out);
  // A line in its zig-zag form, as its view needs it at its present scale. What can't be renewed stays.
  static VekGraphicPrimitive_var RenewZigZag(VekGraphicPrimitive* zigZag, VekBaseUnknown* holder);
  // All of a result, on the screen: it is stored as it was.
  static void RenewZigZags(const VekIDftHRVStabilizer_var& result);
  // S_OK when all breakouts of the view, and the further ones, look along with it. The list may be null.
  static HRESULT IsBreakoutViewCompatibleWithHRV(VekIView* view, const VekListValVekISpecObject_var* further);
};
