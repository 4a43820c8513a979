/*
 * Saves the errors of a view's update with its generation feature and builds error objects from
 * them again. SetErrors and SetErrorOverflow write the newer form, SetErrorAttributes the older
 * one. GetErrors reads both into one list, and RemoveErrors clears both. Writers and readers meet
 * only through the names below, so a change to what one side stores has to be made on the other as
 * well.
 */
#include "startup/view_error_store.h"

#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "startup/view_errors.h"

VEK_EXTENSION(VekEDftViewErrorsMngImpl, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftViewErrorsMngImpl, VekIDftViewErrorsMng)

// Each error is an information of its own, under these names. The older form, which holds one error, has
// attributes of the same names on the view's generation feature.
static constexpr char kError[] = "GDUpdateError";
// These names, like the one above, are stored in drawings: after a renaming, errors saved earlier
// would no longer be found.
static constexpr char kOverflow[] = "GDUpdateErrorOverflow";
static constexpr char kOverflowCount[] = "DrwViewErrorOverflow";
static constexpr char kCatalog[] = "DrwViewErrorCatalog";
static constexpr char kKey[] = "DrwViewErrorKey";
static constexpr char kType[] = "DrwViewErrorType";
static constexpr char kMoreInfo[] = "DrwViewErrorMoreInfo";
static constexpr char kParameterCount[] = "ErrorArgsSize";
static constexpr char kParameters[] = "DrwViewErrorArgs";  // followed by a position from 1, in the newer form

// Position 2 gives "DrwViewErrorArgs2".
static VekUnicodeString Numbered(int position) {
  return kParameters + std::to_string(position);
}

// The view is the father of the generation feature. Null when there is no feature, or when its
// father is no view.
static VekIView_var ViewOf(VekBaseUnknown* generationFeature) {
  VekISpecObject_var feature = generationFeature;
  return feature ? feature->GetFather() : nullptr;
}

// ---- Newer form: one information an error ----

static void Write(VekIDftGenPersistentBasicInfo& info, const VekDrwViewUpdateError& error) {
  info.SetString(kCatalog, error.GetNLSCatalog());
  info.SetString(kKey, error.GetMsgId());
  // The severity is stored as text in both forms, so both readers convert it back to a number.
  info.SetString(kType, VekUnicodeString().BuildFromNum(error.GetInformationOnErrorType()));
  info.SetString(kMoreInfo, error.GetMoreInfo());
  // Tells Read how many numbered names to look for: two parameters give the count 2 and the names
  // ending in 1 and 2.
  info.SetInteger(kParameterCount, error.GetNbNLSParameters());
  for (int i = 1; i <= error.GetNbNLSParameters(); ++i) info.SetString(Numbered(i), error.GetNLSParameter(i));
}

static VekDrwViewError_var Read(VekIDftGenPersistentBasicInfo& info, const VekIView_var& view) {
  VekUnicodeString catalog, key, type, moreInfo;
  info.GetString(kCatalog, catalog);
  info.GetString(kKey, key);
  info.GetString(kType, type);
  info.GetString(kMoreInfo, moreInfo);
  int severity = 0, count = 0;
  type.ConvertToNum(severity);
  info.GetInteger(kParameterCount, count);

  VekListValVekUnicodeString parameters;
  VekUnicodeString parameter;
  // Stops at the first parameter that cannot be read. Skipping it would move the later ones into
  // the wrong places of the message: of three parameters with the second missing, only the first
  // is kept.
  for (int i = 1; i <= count && SUCCEEDED(info.GetString(Numbered(i), parameter)); ++i)
    parameters.Append(parameter);

  VekDrwViewError_var error = new VekDrwViewError(view, key.ConvertToChar(), catalog.ConvertToChar());
  error->SetInformationOnErrorType(severity);
  error->SetMoreInfo(moreInfo);
  error->SetParams(&parameters);
  return error;
}

// An error that is null or cannot be stored is passed over, and the others are still written. The
// answer is S_OK as soon as one was written, hence E_FAIL for an empty list.
HRESULT VekEDftViewErrorsMngImpl::SetErrors(const VekListPtrVekDrwViewUpdateError& errors) {
  VekIDftGenPersistentApplicativeInfoAccess_var infos = this;
  HRESULT written = E_FAIL;
  for (const VekDrwViewUpdateError* error : errors) {
    VekIDftGenPersistentBasicInfo_var info;
    if (!infos || !error || FAILED(infos->CreatePersistentApplicativeInfo(kError, info.Receive())) || !info)
      continue;
    Write(*info, *error);
    written = S_OK;
  }
  return written;
}

// The count gets an information of its own, under another owner, so that GetErrors does not take
// it for an error.
HRESULT VekEDftViewErrorsMngImpl::SetErrorOverflow(int count) {
  VekIDftGenPersistentApplicativeInfoAccess_var infos = this;
  VekIDftGenPersistentBasicInfo_var info;
  if (!infos || FAILED(infos->CreatePersistentApplicativeInfo(kOverflow, info.Receive())) || !info)
    return E_FAIL;
  return info->SetInteger(kOverflowCount, count);
}

// The plain pointer in the list carries a reference, which whoever receives the list has to
// release.
static void HandOut(const VekDrwViewError_var& error, VekListPtrVekDrwViewError& errors) {
  VekDrwViewError* out = nullptr;
  if (SUCCEEDED(error.GiveTo(&out))) errors.Append(out);
}

// Adds to the list without emptying it, but starts the overflow at 0. The answer concerns the
// newer form alone: it is E_FAIL when informations exist and none is an error, even if the
// attributes then supply one.
HRESULT VekEDftViewErrorsMngImpl::GetErrors(VekListPtrVekDrwViewError& errors, int& overflow) {
  overflow = 0;
  VekIView_var view = ViewOf(this);
  if (!view) return E_FAIL;

  HRESULT read = S_OK;
  VekIDftGenPersistentApplicativeInfoAccess_var access = this;
  VekIDftGenPersistentApplicativeInfoAccess::Infos* list = nullptr;
  if (access) access->GetAllPersistentApplicativeInfos(&list);
  // Takes over the list that the call made, and deletes it at the end of the block.
  if (std::unique_ptr<VekIDftGenPersistentApplicativeInfoAccess::Infos> infos{list}) {
    read = E_FAIL;  // unless one of them is an error
    for (const VekIDftGenPersistentApplicativeInfo_var& info : *infos) {
      VekIDftGenPersistentBasicInfo_var values = info;
      VekUnicodeString owner;
      // Informations of other owners can stand in the same list; they match neither name below and
      // are passed over.
      if (!values || FAILED(info->GetOwner(owner))) continue;
      int lost = 0;
      // Several counts add up: 3 and 4 give an overflow of 7.
      if (owner == kOverflow && SUCCEEDED(values->GetInteger(kOverflowCount, lost))) overflow += lost;
      if (owner != kError) continue;
      HandOut(Read(*values, view), errors);
      read = S_OK;
    }
  }
  // Comes last, so an error of the older form follows those of the newer one.
  HandOut(GetErrorFromAttributes(), errors);
  return read;
}

// ---- Older form: one error in attributes ----

HRESULT VekEDftViewErrorsMngImpl::SetErrorAttributes(VekDrwViewError* error) {
  if (!error) return E_INVALIDARG;
  VekISpecObject_var feature = this;
  if (!feature) return E_FAIL;
  // Kept in memory only, until GetErrorFromAttributes takes it.
  display_ = error->GetDisplayViewError();

  const std::pair<const char*, VekUnicodeString> texts[] = {
      {kCatalog, error->GetNLSCatalog()},
      {kKey, error->GetMsgId()},
      {kType, VekUnicodeString().BuildFromNum(error->GetInformationOnErrorType())},
      {kMoreInfo, error->GetMoreInfo()}};
  // The first attribute that fails ends the writing; those before it keep their new values.
  for (const auto& [name, text] : texts) {
    VekISpecAttribute_var attribute = feature->AddAttribute(name, VekStringAttribute);
    if (!attribute || FAILED(attribute->SetString(text))) return E_FAIL;
  }
  VekISpecAttribute_var parameters = feature->AddListAttribute(kParameters, VekStringAttribute);
  if (!parameters) return E_FAIL;
  // Removes the parameters of an earlier error before the new ones go in.
  parameters->Unset();
  for (int i = 1; i <= error->GetNbParams(); ++i) parameters->SetString(error->GetNLSParameter(i));
  return S_OK;
}

VekDrwViewError* VekEDftViewErrorsMngImpl::GetErrorFromAttributes() {
  // Read and reset in one step, before any return below, so even a reading that finds nothing uses
  // the flag up. After an error with display off, the first reading gives false and the next one
  // true. GetErrors counts as a reading too, as it calls this method.
  bool display = std::exchange(display_, true);
  VekISpecObject_var feature = this;
  VekIView_var view = ViewOf(this);
  if (!feature || !view) return nullptr;
  VekISpecAttribute_var catalog = feature->GetAttribute(kCatalog), key = feature->GetAttribute(kKey),
                        parameters = feature->GetAttribute(kParameters);
  // Without these three there is no error to rebuild. The severity and the further information may
  // be missing.
  if (!catalog || !key || !parameters) return nullptr;

  auto* error =
      new VekDrwViewError(view, key->GetString().ConvertToChar(), catalog->GetString().ConvertToChar());
  VekListValVekUnicodeString texts;
  for (int i = 1; i <= parameters->GetListSize(); ++i) texts.Append(parameters->GetString(i));
  error->SetParams(&texts);
  int severity = 0;
  // Text that is no number leaves the severity that the constructor gave.
  if (VekISpecAttribute_var type = feature->GetAttribute(kType);
      type && type->GetString().ConvertToNum(severity))
    error->SetInformationOnErrorType(severity);
  if (VekISpecAttribute_var moreInfo = feature->GetAttribute(kMoreInfo))
    error->SetMoreInfo(moreInfo->GetString());
  error->SetDisplayViewError(display);
  return error;
}

// ---- Both ----

HRESULT VekEDftViewErrorsMngImpl::RemoveErrors() {
  constexpr int kDeleteOrphans = 1;
  // Where informations are not supported, the attributes are still removed.
  if (VekIDftGenPersistentApplicativeInfoAccess_var infos = this)
    for (const char* owner : {kError, kOverflow})
      infos->RemovePersistentApplicativeInfosOfOwner(owner, kDeleteOrphans);
  VekISpecObject_var feature = this;
  if (!feature) return E_FAIL;
  // Each attribute is looked up before its removal, so a view without an error of the older form
  // also gives S_OK.
  for (const char* name : {kCatalog, kKey, kParameters, kType, kMoreInfo})
    if (feature->GetAttribute(name)) feature->RemoveAttribute(name);
  return S_OK;
}
