/*
 * Keeps a list of infos in which an identifier must be non-empty and new at the moment of adding,
 * and searches it from the front. Adding, removing and retrieving by identifier all go through
 * Locate, whose positions start at 1 so that 0 can mean absence.
 */
#include "requests/applicative_infos.h"

#include "requests/held_values.h"

VEK_EXTENSION(VekDftGenApplicativeInfoContainerImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenApplicativeInfoContainerImpl, VekIDftGenApplicativeInfoContainer)

int VekDftGenApplicativeInfoContainerImpl::Locate(const VekUnicodeString& identifier) const {
  // An info that fails to tell its identifier is passed over, so it cannot be found by one.
  for (int i = 1; infos_ && i <= infos_->Size(); ++i) {
    VekUnicodeString own;
    if (SUCCEEDED((*infos_)[i]->GetIdentifier(own)) && own == identifier) return i;
  }
  return 0;
}

HRESULT VekDftGenApplicativeInfoContainerImpl::AddApplicativeInfo(VekIDftGenApplicativeInfo* info) {
  if (!info) return E_INVALIDARG;
  VekUnicodeString identifier;
  if (FAILED(info->GetIdentifier(identifier)) || identifier.IsEmpty() || Locate(identifier)) return E_FAIL;
  if (!infos_) infos_.emplace();
  infos_->Append(info);
  return S_OK;
}

HRESULT VekDftGenApplicativeInfoContainerImpl::RemoveAllApplicativeInfos() {
  infos_.reset();
  return S_OK;
}

HRESULT VekDftGenApplicativeInfoContainerImpl::RemoveApplicativeInfoHavingIdentifier(
    const VekUnicodeString& identifier) {
  int position = Locate(identifier);
  if (!position) return E_FAIL;
  // Removing the last info leaves an empty list in place, whereas RemoveAllApplicativeInfos leaves
  // none.
  infos_->RemovePosition(position);
  return S_OK;
}

HRESULT VekDftGenApplicativeInfoContainerImpl::RetrieveAllApplicativeInfos(
    VekListValVekIDftGenApplicativeInfo_var** infos) {
  return held::Give(infos_, infos);
}

HRESULT VekDftGenApplicativeInfoContainerImpl::RetrieveApplicativeInfoHavingIdentifier(
    const VekUnicodeString& identifier, VekIDftGenApplicativeInfo** info) {
  if (!info) return E_INVALIDARG;
  int position = Locate(identifier);
  return position ? (*infos_)[position].GiveTo(info) : E_FAIL;
}

HRESULT GiveApplicativeInfos(VekIDftGenApplicativeInfoContainer_var& held,
                             VekIDftGenApplicativeInfoContainer** out, bool create) {
  // A null out creates nothing. A new container stays in the caller's handle, so later calls hand
  // out the same one.
  if (out && !held && create) held = new VekDftGenApplicativeInfoContainerImpl;
  return held::Give(held, out);
}
