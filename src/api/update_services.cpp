/*
 * Answers for the feature of a generated view whether its update is locked, whether its 3D content
 * can be extracted, and which application keys are registered on it. Lock and keys are stored on
 * the feature itself. The extraction status is worked out anew at each call, by a row of checks in
 * which the first that applies decides.
 */
#include "api/update_services.h"

#include "links/generation_context.h"
#include "links/pvs_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/products/filters.h"

VEK_EXTENSION(VekEDftGenLockUpdate, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenLockUpdate, VekIDftGenLockUpdate)
VEK_EXTENSION(VekEDftExtractableViewInfo, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftExtractableViewInfo, VekIDftExtractableViewInfo)
VEK_EXTENSION(VekEDftGenPyrRegister, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenPyrRegister, VekIDftGenUpdateRegister)
VEK_ANSWERS(VekEDftGenPyrRegister, VekIDftGenUpdateRegisterBrowser)

// ---- Lock ----

static constexpr char kLocked[] = "GenUpdateLocked";

HRESULT VekEDftGenLockUpdate::SetLock(bool locked) {
  VekFields view(GetImpl(0));
  // Unlocking a view that has no such field writes nothing, so the field is not created just to
  // hold false. The condition of the ?: is the whole of locked || Has.
  return locked || view.Has(kLocked) ? view.SetBoolean(kLocked, locked) : S_OK;
}
HRESULT VekEDftGenLockUpdate::IsLocked(bool* locked) {
  if (!locked) return E_INVALIDARG;
  *locked = VekFields(GetImpl(0)).GetBoolean(kLocked);
  return S_OK;
}

// ---- Whether the 3D content can be had ----

// A single object that answers for itself decides. False when there is none.
static bool AskLinkedObject(VekBaseUnknown* feature, VekIDftGenViewLinks& links, int* first, int* second) {
  VekIUnknownList_var objects;
  VekIDftExtractableViewInfo_var info;
  if (FAILED(links.GetPositiveLinks(VekIDftExtractableViewInfo::ClassId(), objects.Receive())) || !objects ||
      FAILED(objects->Item(0, VekIDftExtractableViewInfo::ClassId(), info.ReceiveAny())) || !info)
    return false;
  VekDftGenContext_var context;
  if (SUCCEEDED(NewGenContext(feature, context.Receive(), nullptr, true)))
    info->GetExtractionStatus(context, first, second);
  return true;
}

static bool HasFailedFilter(VekIDftGenViewLinks& links) {
  VekIUnknownList_var filters;
  unsigned count = 0;
  if (FAILED(links.GetPositiveLinks(VekIWSPPVS::ClassId(), filters.Receive())) || !filters) return false;
  filters->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIWSPPVS_var filter;
    VekError_var error;
    filters->Item(i, VekIWSPPVS::ClassId(), filter.ReceiveAny());
    // A filter whose error cannot be read counts as good, and so does one with a lesser severity
    // than these two.
    if (SUCCEEDED(VekDftGenPVSServices::GetPVSExecutionError(filter, error.Receive())) && error) {
      const int severity = error->GetInformationOnErrorType();
      if (severity == VekErrorCritical || severity == VekErrorFatal) return true;
    }
  }
  return false;
}

// The context is not used. Apart from missing pointers the method returns S_OK, and the finding is
// in the two numbers alone.
HRESULT VekEDftExtractableViewInfo::GetExtractionStatus(VekIDftGenContext*, int* first, int* second) {
  if (!first || !second) return E_INVALIDARG;
  auto answer = [&](int one, int two) {
    *first = one;
    *second = two;
    return S_OK;
  };
  // Set in advance, as the answer for the returns below where a step cannot tell more.
  answer(1, 1);
  VekISpecObject_var feature = GetImpl(0);
  VekIView_var view = feature->GetFather();
  if (view && !VekDrwMayShowModel(view->GetViewType())) return answer(2, 1);
  VekIDftGenView_var generative = feature;
  VekIDftGenViewLinks_var links;
  if (!generative || FAILED(generative->GetViewLinks(links.Receive())) || !links) return S_OK;

  unsigned broken = 0;
  HRESULT rc = links->GetNbBrokenLinks(&broken);
  // This must come before the count is used. Any other failure with a count above 0 keeps 1, 1.
  // With two broken links, S_FALSE gives 3, 3 and S_OK gives 3, 1; with none, the checks go on.
  if (rc == E_FAIL) return answer(2, 1);
  if (broken && FAILED(rc)) return S_OK;
  if (broken) return answer(3, rc == S_FALSE ? 3 : 1);
  VekISpecAttribute_var positive = VekISpecObject_var(links)->GetAttribute("PositiveLinks");
  // Only the first object is asked, so its answer can stand for the view only when the list holds
  // exactly one link.
  if (positive && positive->GetListSize() == 1 && AskLinkedObject(feature, *links, first, second))
    return S_OK;
  return HasFailedFilter(*links) ? answer(3, 2) : answer(0, 0);
}

// ---- Client applications ----

static constexpr char kKeys[] = "Registered_Apps_Keys";

// Appends to the list without emptying it, and skips empty strings. E_FAIL means that no key was
// found, which is also the case before the first registration.
HRESULT VekEDftGenPyrRegister::ListRegisteredKeys(VekListValVekUnicodeString& keys) {
  VekISpecAttribute_var stored = VekISpecObject_var(GetImpl(0))->GetAttribute(kKeys);
  HRESULT rc = E_FAIL;
  for (int i = 1; stored && i <= stored->GetListSize(); ++i)
    if (VekUnicodeString key = stored->GetString(i); !key.IsEmpty()) {
      keys.Append(key);
      rc = S_OK;
    }
  return rc;
}
HRESULT VekEDftGenPyrRegister::RegisterApplication(const VekUnicodeString& key) {
  VekListValVekUnicodeString known;
  // The result is ignored on purpose of the flow: a failure here just leaves known empty, and the
  // first key can be added. A key that is already stored is refused with E_INVALIDARG.
  ListRegisteredKeys(known);
  if (key.IsEmpty() || known.Locate(key)) return E_INVALIDARG;
  VekISpecAttribute_var stored = VekISpecObject_var(GetImpl(0))->AddListAttribute(kKeys, VekStringAttribute);
  return stored ? stored->SetString(key) : E_FAIL;
}
