/*
 * Keeps the update status of a drawing as a text and a date in extension attributes. The table of
 * texts translates in both directions by position, so its order has to match the numbers of the
 * enum. Writing creates the extension when there is none; reading does not.
 */
#include "links/plm_update_status.h"

#include <iterator>
#include <memory>

#include "platform/products/components.h"

using Attributes = std::unique_ptr<VekDbiPLMExtensionAttrAccess>;

static constexpr char kStatus[] = "V_UpdateStatus", kComputed[] = "V_UpdateStatusComputationDate";
static constexpr const char* kStatusTexts[] = {"NA", "UpToDate", "NotUpToDate"};  // by number

HRESULT VekDftGenPLMUpdateStatusServices::RetrievePLMUpdateStatus(VekIPsiRepresentationReference* drawing,
                                                                  VekDftGenUpdateStatus& status,
                                                                  VekTime& computed) {
  if (!drawing) return E_INVALIDARG;
  const Attributes attributes(VekDbiPLMExtensionAttrAccess::CreatePLMExtensionAttrAccessor(drawing));
  VekUnicodeString text;
  // The text is read into a local first, so a missing status returns before the caller's date or
  // status is touched.
  if (!attributes || FAILED(attributes->GetString(kStatus, text)) ||
      FAILED(attributes->GetDate(kComputed, computed)))
    return E_FAIL;
  // The position is the status: "NotUpToDate" stands at index 2 and gives VekDftStatusNotUpToDate.
  for (std::size_t i = 0; i < std::size(kStatusTexts); ++i)
    if (text == kStatusTexts[i]) status = static_cast<VekDftGenUpdateStatus>(i);
  return S_OK;
}

HRESULT VekDftGenPLMUpdateStatusServices::WritePLMUpdateStatus(VekIPsiRepresentationReference* drawing,
                                                               VekDftGenUpdateStatus status,
                                                               VekTime computed) {
  if (!drawing) return E_INVALIDARG;
  VekBaseUnknown_var extension;
  if (FAILED(VekDbiPLMExtensionServices::GetExtension(drawing, extension.Receive()))) return E_FAIL;
  // The code is not looked at here; the handle is tested below, together with the accessor.
  if (!extension) VekDbiPLMExtensionServices::CreateExtension(drawing, extension.Receive());
  const Attributes attributes(VekDbiPLMExtensionAttrAccess::CreatePLMExtensionAttrAccessor(drawing));
  if (!extension || !attributes) return E_FAIL;
  // An enum can carry numbers outside 0 to 2, which would read past the table.
  const bool isKnown = status >= 0 && status < static_cast<int>(std::size(kStatusTexts));
  if (FAILED(attributes->SetString(kStatus, isKnown ? kStatusTexts[status] : ""))) return E_FAIL;
  return FAILED(attributes->SetDate(kComputed, computed)) ? E_FAIL : S_OK;
}
