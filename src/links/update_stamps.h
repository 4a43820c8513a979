// Update stamps of products: sums of change counters, which differ as soon as something that a view shows has
// changed.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/products/filters.h"
#include "platform/products/structure.h"
#include "startup/timestamp_record.h"

// Kinds of contributions.
enum VekDftTSKind : int {
  VekDftTSInstances,         // of an instance its own changes, also when its graphic properties have a stamp
  VekDftTSGraphics,          // graphic properties, also in older views
  VekDftTSReferenceProduct,  // sources are told the root product
  VekDftTSAllGraphics,       // of a product those of its instance and reference together
  VekDftTSPath,              // of a link every instance on its way
  VekDftTSNoStyle,           // sources are told no style
};

// What is recorded of stamps for debugging; null when nothing is.
VekDebugTimestamp_var VekGetTimestampRecord();

// What cannot be read counts 0. `algorithms` is the mask that a view keeps as "TSAlgoComputation".
class VekDftGenUpdateStampServices {
 public:
  // Whether the mask switches a VekDftTSKind on.
  static bool DecodeAlgoTS(int algorithms, int kind);
  // Of a whole product, or of a scene when there is one, as a view of it would show it.
  static int GetGlobalUpdateStamp(const VekIPrdObject_var& product, vekDftGenRepPolicy policy,
                                  VekIPLMState* scene, int viewVersion, int algorithms);
  // Of the component alone.
  static int GetPrdObjectTS(const VekIPrdObject_var& object);
  // Of its persistent graphic properties, with those of its instance and reference when it is an occurrence.
  static int GetPrdGraphicPropsTS(VekIPrdObject* object, int viewVersion, int algorithms);
};
