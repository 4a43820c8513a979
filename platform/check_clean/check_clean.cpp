#include "platform/check_clean/check_clean.h"

VEK_EXTENSION(VekCheckObject, VekStandalone)
VEK_EXTENSION(VekCheckFeature, VekStandalone)
VEK_EXTENSION(VekCheckEarlyFeature, VekStandalone)

void VekCheckReport::SetActive(const VekUnicodeString& code, bool active) {
  active_.RemoveValue(code);
  if (active) active_.Append(code);
}

HRESULT VekCheckObject::DetectSpecificRules(const VekListValVekUnicodeString& codes, VekCheckReport* report) {
  if (!report) return E_FAIL;
  VekListValVekUnicodeString usual = report->GetActive();
  report->SetActive(codes);
  HRESULT found = DetectAllRules(report);
  report->SetActive(usual);
  return found;
}
