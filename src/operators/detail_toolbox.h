// Ties the profile of a detail to a point of the 3D model: it then moves with that point.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/features/feature.h"

class VekDetailOperatorToolBox {
 public:
  // To a point on the 3D edge, or else on the 3D face, that the generated item shows; `index` counts them
  // from
  // 1. Parameters tell where on it the point lies, as fractions of its extent; x and y are its place in the
  // view. What an earlier call stored stays, but the tie itself.
  static HRESULT CreateAssociativityAttributes(const VekISpecObject_var& detail, int index,
                                               double curveParameter, double faceU, double faceV, double x,
                                               double y, const VekIDrawItem_var& item,
                                               const VekIView_var& view);
  // The tie alone, into the attribute of that key. S_OK, without tie, when the item shows no such cell.
  static HRESULT CreateConnector(const VekISpecAttrAccess_var& access, const VekISpecAttrKey_var& key,
                                 const VekIDrawItem_var& item, const VekIView_var& view, int index);
};
