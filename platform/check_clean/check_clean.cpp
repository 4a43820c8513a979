/*
 * Runs rules over the objects of a document, collects the faults in a report and has the faulty
 * objects repair themselves. The active codes in the report decide what a detection looks for, so
 * cleaning first detects with a report of its own in which one rule is active. The caller's report
 * then carries the current code to each repair.
 */
#include "platform/check_clean/check_clean.h"

#include "platform/features/services.h"

VEK_EXTENSION(VekCheckObject, VekStandalone)
VEK_EXTENSION(VekCheckFeature, VekStandalone)
VEK_EXTENSION(VekCheckEarlyFeature, VekStandalone)

void VekCheckReport::SetActive(const VekUnicodeString& code, bool active) {
  // Removing first keeps a code from being listed twice.
  active_.RemoveValue(code);
  if (active) active_.Append(code);
}

HRESULT VekCheckObject::DetectSpecificRules(const VekListValVekUnicodeString& codes, VekCheckReport* report) {
  if (!report) return E_FAIL;
  // A copy, since the next line replaces the list; the caller's choice is put back after the
  // detection.
  VekListValVekUnicodeString usual = report->GetActive();
  report->SetActive(codes);
  HRESULT found = DetectAllRules(report);
  report->SetActive(usual);
  return found;
}

// ---- The service ----

VekListValVekUnicodeString VekListCheckRules() {
  VekListValVekUnicodeString codes;
  const std::unique_ptr<VekListValVekUnicodeString> types(
      VekMetaClass::ListOfSupportingClasses(VekICheckObject::ClassName()));
  for (const VekUnicodeString& type : types ? *types : VekListValVekUnicodeString()) {
    VekICheckObject_var checked;
    VekInstantiateComponent(type.ConvertToChar(), VekICheckObject::ClassId(), checked.ReceiveAny());
    // The list belongs to the caller, so it is freed here on each turn.
    const std::unique_ptr<VekListValVekUnicodeString> own(checked ? checked->GetCheckRules() : nullptr);
    if (own) codes.VekList1::Append(*own);
  }
  codes.RemoveDuplicates();  // types have the rules of their bases
  return codes;
}

void VekCheckDocument(VekDocument* document, VekCheckReport& report) {
  if (!document) return;
  for (const VekContainer_var& container : document->GetContainers())
    for (const VekICheckObject_var object : container->ListMembersHere(VekICheckObject::ClassName()))
      object->DetectAllRules(&report);
}

void VekCleanDocument(VekDocument* document, const VekUnicodeString& rule, VekCheckReport& report) {
  VekCheckReport found;
  found.SetActive(rule, true);
  VekCheckDocument(document, found);
  report.SetCurrentCode(rule);
  // Within the host's own step when one is open.
  const bool isOwnStep = SUCCEEDED(VekUndoManager::Begin("Clean"));
  try {
    // An object with several faults is asked once for each; one that can't clean is passed over.
    for (const VekCheckReport::Fault& fault : found.GetFaults())
      if (const VekICleanObject_var object = fault.object; object && !object->IsNull())
        object->Clean(&report);
  } catch (...) {
    // A step that the host opened is left for the host to end.
    if (isOwnStep) VekUndoManager::Abort();
    throw;
  }
  if (isOwnStep) VekUndoManager::Commit();
}
