// Update stamps of products: sums of change counters, which differ as soon as something that a view shows has
// changed.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/products/filters.h"
#include "platform/products/structure.h"

// What cannot be read counts 0. `algorithms` is the mask that a view keeps as "TSAlgoComputation".
class VekDftGenUpdateStampServices {
 public:
  // Whether the mask switches a kind of contribution on, 0 to 5.
  static bool DecodeAlgoTS(int algorithms, vekDftGenTSAlgo kind);
  // Of a whole product, or of a scene when there is one, as a view of it would show it.
  static int GetGlobalUpdateStamp(const VekIPrdObject_var& product, vekDftGenRepPolicy policy,
                                  VekIPLMState* scene, int viewVersion, int algorithms);
  // Of the component alone.
  static int GetPrdObjectTS(const VekIPrdObject_var& object);
  // Of its persistent graphic properties, with those of its instance and reference when it is an occurrence.
  static int GetPrdGraphicPropsTS(VekIPrdObject* object, int viewVersion, int algorithms);
};
