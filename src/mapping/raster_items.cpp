#include "mapping/raster_items.h"

#include "mapping/item_operators.h"

VekRasterSource::VekRasterSource(VekGenItemMappingElt2& element)
    : isOfOperator_(SUCCEEDED(element.IsAHRVOperatorGME())), repOccurrence_(element.GetRepOccurrence()) {
  if (isOfOperator_)
    element.GetGMEOperatorReference(operator_);
  else if (FAILED(element.GetProvTags(body_, cell_)))
    body_ = 0;
}

// `anywhere`: whatever place shows the body.
bool VekRasterSource::IsShownBy(const VekIDftHRVStabilizer_var& stabilizer, bool anywhere) const {
  if (isOfOperator_) return operator_ && FindOperatorOf(stabilizer) == operator_;
  if (GetBodyTagOf(stabilizer) != body_) return false;
  VekIDftLinkableObject_var place;
  return anywhere || (SUCCEEDED(stabilizer->GetRepInstance(place.Receive())) && place && repOccurrence_ &&
                      repOccurrence_->Compare(place) == S_OK);
}

unsigned VekRasterSource::GetBodyTagOf(const VekIDftHRVStabilizer_var& stabilizer) {
  int body = 0;
  stabilizer->GetBodyTag(&body);
  return body ? body : kMesh;
}

VekISpecObject_var VekRasterSource::FindOperatorOf(const VekIDftHRVStabilizer_var& stabilizer) {
  return GetBodyTagOf(stabilizer) == kMesh ? GetHRVOperatorFromHRVStabilizer(stabilizer)
                                           : VekISpecObject_var();
}

VekListValVekIDftHRVStabilizer_var VekRasterSource::StabilizersOf(const VekIHlrView_var& view) {
  VekListValVekIDftHRVStabilizer_var stabilizers;
  VekIUnknownList_var list;
  unsigned count = 0;
  if (SUCCEEDED(view->GetHRVStabilizerList(list.Receive())) && list) list->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIDftHRVStabilizer_var stabilizer;
    list->Item(i, VekIDftHRVStabilizer::ClassId(), stabilizer.ReceiveAny());
    if (stabilizer) stabilizers.Append(stabilizer);
  }
  return stabilizers;
}
