/*
 * Carries what went wrong with a view from the place where it happened to the texts shown to the
 * user. The base class adds the source position and plain text for debugging, VekDrwViewError the
 * view, its names and the HTML form, and VekDrwViewLoadError a component whose loading could help.
 * MakeComputationViewError turns a failure of the computation into such an error, while WarnOf
 * puts a warning straight into the log of the generation.
 */
#include "startup/view_errors.h"

#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/products/components.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/system.h"

VEK_EXTENSION(VekDbgViewError, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwViewError, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwViewLoadError, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenErrorStruct, VekStandalone, VekNull)

bool VekDbgViewError::globalPanels_ = true;
// These switches are static: a change affects the errors of the whole process, not one object.
bool VekDbgViewError::warningPanels_ = true;
bool VekDrwViewError::panelAllowed_ = true;

// ---- VekDbgViewError ----

void VekDbgViewError::SetFileLineIfNone(const char* file, int line) {
  VekUnicodeString known;
  // The first known position wins, so a caller further up that reports the same error does not
  // hide where it began.
  if (!file || SUCCEEDED(GetSourceFile(&known))) return;
  SetSourceFile(file);
  // A line of 0 or less is left out, though the file is still recorded.
  if (line > 0) SetSourceLine(line);
}

// Answers false whatever it is given. The position is recorded only at the development stage.
bool VekDbgViewError::ErrBreak(const char* file, int line, VekDbgViewError* viewError,
                               const VekUnicodeString&, VekError*) {
  if (viewError && VekDevelopmentStage()) viewError->SetFileLineIfNone(file, line);
  return false;
}

VekUnicodeString VekDbgViewError::GetDebugInfos() const {
  return GetMsgId().IsEmpty() ? VekUnicodeString() : GetNLSMessage();
}

// Appends to the text, and leaves it as it was for a null error. Without a source file the line is
// left out too.
void VekDbgViewError::AddErrorInfosToString(const VekError* error, VekUnicodeString& text) {
  if (!error) return;
  text += VekUnicodeString("Underlying error of type ") + error->IsA() + " :\n" + error->GetNLSMessage();
  VekUnicodeString file;
  if (FAILED(error->GetSourceFile(&file))) return;
  // Starts the file on a line of its own, without a blank line when the message already ended with
  // a break.
  if (!text.ToStdString().ends_with('\n')) text += "\n";
  text += "File > " + file.ToStdString();
  if (error->GetSourceLine() >= 0) text += "\nLine > " + std::to_string(error->GetSourceLine());
}

// ---- VekDrwViewError ----

VekDrwViewError::VekDrwViewError(VekBaseUnknown* view, const char* key, const char* catalog)
    : VekDbgViewError(key, catalog), view_(VekIView_var(view)) {}

VekIView_var VekDrwViewError::GetView() const {
  return view_;
}

// Empty without a view, which FailureTitle relies on to give no title at all.
VekUnicodeString VekDrwViewError::GetViewName() const {
  return view_ ? VekIAlias_var(view_)->GetAlias() : VekUnicodeString();
}

VekUnicodeString VekDrwViewError::GetSheetName() const {
  VekIView_var view = view_;
  VekISheet_var sheet = view ? view->GetSheet() : VekISheet_var();
  return sheet ? VekIAlias_var(sheet)->GetAlias() : VekUnicodeString();
}

// The caller deletes the list.
VekListValVekUnicodeString* VekDrwViewError::GetParams() const {
  auto* texts = new VekListValVekUnicodeString;
  for (int i = 1; i <= GetNbNLSParameters(); ++i) texts->Append(GetNLSParameter(i));
  return texts;
}

// Null keeps the present parameters, while an empty list replaces them with none.
void VekDrwViewError::SetParams(const VekListValVekUnicodeString* texts) {
  if (texts) SetNLSParameterList({texts->begin(), texts->end()});
}

// A view called Front gives: The view 'Front' cannot be generated.
VekUnicodeString VekDrwViewError::FailureTitle() const {
  VekUnicodeString name = GetViewName();
  return name.IsEmpty() ? name : "The view '" + name.ToStdString() + "' cannot be generated";
}

// ---- As HTML ----

static VekUnicodeString EscapeHtml(const VekUnicodeString& text) {
  // Passes over the text once, character by character, so the ampersand that a replacement brings
  // in is not replaced again.
  std::string out;
  for (char c : text.ToStdString()) {
    switch (c) {
      case '&':
        out += "&amp;";
        break;
      case '<':
        out += "&lt;";
        break;
      case '>':
        out += "&gt;";
        break;
      case '"':
        out += "&quot;";
        break;
      case '\'':
        out += "&#39;";
        break;
      default:
        out += c;
    }
  }
  return out;
}

VekUnicodeString VekDrwViewError::GetUserInfos() const {
  VekUnicodeString cell = "<TD width=88%>";
  if (GetMsgId().IsEmpty()) return cell;
  // Parameters hold names from documents, which anybody can choose; the catalog's own text is ours.
  std::vector<VekUnicodeString> parameters;
  for (int i = 1; i <= GetNbNLSParameters(); ++i) parameters.push_back(EscapeHtml(GetNLSParameter(i)));
  // The message id is escaped like the parameters, since it is handed over as text too.
  return cell +
         VekMsgCatalog::BuildMessage(GetNLSCatalog(), GetMsgId(), parameters.data(), GetNbNLSParameters(),
                                     EscapeHtml(GetMsgId())) +
         "</TD></TR>";
}

// Each error gives one row: the cell of the severity is made here and opens it, and the error's
// own GetUserInfos adds the message and closes it. An empty list gives an empty text, without a
// table.
VekUnicodeString VekDrwViewError::GetUserInfos(const VekListPtr<VekDrwViewError>& errors) {
  if (errors.Size() == 0) return {};
  VekUnicodeString table = "<TABLE width=100% border=\"0\" cellpadding=\"5\" cellspacing=\"0\" rules=rows>";
  for (const VekDrwViewError* error : errors) {
    if (!error) continue;
    // In the order of the severity numbers, which must run without gaps from VekErrorCritical to
    // VekErrorInformation: two above VekErrorCritical is "Warning".
    constexpr const char* kSeverities[] = {"Critical", "Fatal", "Warning", "Information"};
    int severity = error->GetInformationOnErrorType();
    if (severity >= VekErrorCritical && severity <= VekErrorInformation)
      table += VekUnicodeString("<TR><TD width=12% align=middle> ") +
               kSeverities[severity - VekErrorCritical] + "</TD>";
    table += error->GetUserInfos();
  }
  return table;
}

VekDrwViewError* MakeComputationViewError(VekError* error, const VekIView_var& view) {
  // Lack of memory is recognised by the name of the error's class. A null error counts as
  // unspecified.
  const bool noMemory = error && error->IsAKindOf("VekMathInNoMoreMemory");
  return new VekDrwViewError(VekBaseUnknown_var(view), noMemory ? "MemoryViewError" : "UnspecifiedViewError");
}

void WarnOf(const VekListValVekUnicodeString& names, const char* key, const VekIHlrView_var& feature) {
  VekIDftGenUpdateErrorLog_var log = feature;
  // Without names there is nothing to warn of, and names[1] below needs at least one.
  if (!names.Size() || !log) return;
  // The first name stands outside the loop, so that commas come only between names: A, B, C.
  VekUnicodeString list = names[1];
  for (int i = 2; i <= names.Size(); ++i) list += VekUnicodeString(", ") + names[i];
  VekDrwViewUpdateError_var warning = new VekDrwViewUpdateError(key, "VekMessageForViewUpdate");
  warning->SetInformationOnErrorType(VekErrorWarning);
  // The names travel as further information, not as parameters of the message.
  warning->SetMoreInfo(list);
  log->AddError(warning);
}

// ---- VekDrwViewLoadError ----

VekDrwViewLoadError::VekDrwViewLoadError(VekBaseUnknown* view, bool proposesLoading, const char* key,
                                         const char* catalog)
    : VekDrwViewError(view, key, catalog), proposesLoading_(proposesLoading) {}

// Null is refused and leaves the present root in place.
HRESULT VekDrwViewLoadError::SetRootOptionalLoad(VekIPLMComponent* component) {
  if (!component) return E_FAIL;
  root_ = component;
  return S_OK;
}

// More than a getter: it also rewrites the further information, from a catalog text and the root's
// name. Whoever shows that information has to call this first, as the panel does. The caller
// receives a reference to the root.
HRESULT VekDrwViewLoadError::GetRootOptionalLoad(VekIPLMComponent** component) {
  if (!root_ || !component) return E_FAIL;
  VekUnicodeString text = VekMsgCatalog::BuildMessage("VekDrwViewErrorDlg",
                                                      proposesLoading_ ? "MoreInfoRootLoad" : "MoreInfoRoot");
  if (VekIAlias_var name = root_) text += name->GetAlias();
  SetMoreInfo(text);
  return VekIPLMComponent_var(root_).GiveTo(component);
}

// Once the root is among the loaded components it is forgotten, and its text with it.
// GetRootOptionalLoad then fails, so the panel no longer proposes it. The answer is S_OK whether
// or not it was found.
HRESULT VekDrwViewLoadError::ComputeValidity(const VekListPtr<VekIPLMComponent>& loaded) {
  for (VekIPLMComponent* component : loaded)
    if (root_ && root_ == component) {
      root_ = nullptr;
      SetMoreInfo("");
    }
  return S_OK;
}
