#include "mapping/item_operators.h"

#include "mapping/outline_side.h"
#include "platform/drafting/operators.h"
#include "platform/geometry/topology.h"
#include "platform/sketch/curves.h"

// The lines of cut faces count as uncut. Those at a step or bend of the profile come from it all the same.
static VekISpecObject_var FindSectionData(VekIDrawItem& item) {
  VekISpecObject_var data = item.GetSectionData();
  int cut = 0;
  if (!data && item.GetOperatorSegmentNumber() > 0) item.GetSectionDataCut(data.Receive(), cut);
  return data;
}

VekISpecObject_var GetHLROperatorFromGenItem(VekIDrawItem* item) {
  const VekISpecObject_var data = item ? FindSectionData(*item) : VekISpecObject_var();
  if (!data) return nullptr;
  // The data of a breakout are the lines of its profile.
  const VekISpecObject_var profile = data->GetFather();
  const VekISpecObject_var owner = profile ? profile->GetFather() : VekISpecObject_var();
  if (VekIDetail_var(data)) return data;
  if (VekIDftGenBreakOut_var(owner)) return owner;
  const bool isStepOfSection = VekI2DLine_var(data) && item->GetOperatorSegmentNumber() > 0;
  if (isStepOfSection) return data;
  const bool isWhereSidesMeet =
      VekIDftGenBox3D_var(data) && !item->GetProvFaces(1, 0).Size() && !VekHasEdges(*item);
  return isWhereSidesMeet ? data : VekISpecObject_var();
}

// The steps of a section are drawn by the lines of its profile.
static VekISpecObject_var FindOperator(const VekISpecObject_var& data, int isCut) {
  const bool draws = VekIDetail_var(data) || VekIDftGenBreakOut_var(data) || VekI2DLine_var(data) ||
                     (isCut && VekIDftGenBox3D_var(data));
  return draws ? data : VekISpecObject_var();
}
VekISpecObject_var GetHRVOperatorFromGenItem(VekIDrawItem* item) {
  VekISpecObject_var data;
  int cut = 0;
  if (item) item->GetSectionDataCut(data.Receive(), cut);
  return FindOperator(data, cut);
}
VekISpecObject_var GetHRVOperatorFromHRVStabilizer(VekIDftHRVStabilizer* stabilizer) {
  VekBaseUnknown_var data;
  int cut = 0;
  if (stabilizer) stabilizer->GetSectionData(data.Receive(), &cut);
  return FindOperator(data, cut);
}
