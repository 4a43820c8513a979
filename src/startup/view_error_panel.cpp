/*
 * Builds the panel of view errors, fills it and answers the user's clicks, and also finds out
 * whether the selection touches a view with errors. The ShowPanel functions get a panel from
 * MakePanel, pass each error to AddError and end with Show. AddError writes the error's texts into
 * a row of the list and collects its root in roots_. From then on the panel works from these two
 * alone: DescribeSelected reads the row back, hidden columns included, and OpenRoots hands over
 * the collected roots and closes the panel.
 */
#include "startup/view_error_panel.h"

#include <algorithm>

#include "platform/dialogs/application.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/products/components.h"
#include "platform/runtime/paths.h"

static constexpr char kName[] = "VekDrwViewErrorDlg";  // of the panel and of its texts

static VekUnicodeString ReadText(const char* key) {
  return VekMsgCatalog::BuildMessage(kName, key);
}
static VekUnicodeString ReadText(const char* key, int number) {
  const VekUnicodeString parameter = VekUnicodeString().BuildFromNum(number);
  return VekMsgCatalog::BuildMessage(kName, key, &parameter, 1);
}

// A test of a range, so the modes from VekLoadErrors to VekRootsToLoad must stay next to each
// other in their enumeration.
static bool ListsLoadErrors(int mode) {
  return mode >= VekLoadErrors && mode <= VekRootsToLoad;
}
static bool ProposesRoots(int mode) {
  return mode == VekRootsToOpen || mode == VekRootsToLoad;
}

// ---- How it is built ----

// Numbers of the dialog toolkit.
enum Style { kPanel = 0x10000001, kSplitter = 0x80000, kFrame = 0xC0000, kEditor = 0x4080000 };
static constexpr int kAllSides = 30, kOkButton = 0x800000;

// mode_ is set before the body runs, because AddDetails and AddRootButton read it. The button
// exists in the two modes of ProposesRoots; in the others rootButton_ stays null, which AddRoot
// has to test.
VekDrwViewErrorDlg::VekDrwViewErrorDlg(VekDlgWindow* parent, int mode, VekIDrawing* drawing)
    : VekDlgDialog(parent, kName, kPanel), mode_(mode), drawing_(drawing) {
  auto* splitter = new VekDlgSplitter(this, "Splitter", kSplitter);
  splitter->SetVisibility(true);
  splitter->SetGridConstraints(0, 0, 1, 1, kAllSides);
  AddErrorList(new VekDlgFrame(splitter, "Frame1", kFrame));
  auto* below = new VekDlgFrame(splitter, "Frame2", kFrame);
  AddDetails(below);
  if (ProposesRoots(mode)) AddRootButton(new VekDlgFrame(below, "Frame3", kFrame));
  if (mode == VekUpdateErrors) SetLongHelp(ReadText("LongHelpUpdate"));
  if (ListsLoadErrors(mode)) SetLongHelp(ReadText("LongHelpLoad"));
  SetDefaultButtonStyle(kOkButton);
  SetGridRowResizable(0);
  SetGridColumnResizable(0);
  // Both ways of closing end in destruction. It is requested rather than done on the spot, as the
  // callback runs on the panel itself.
  for (Event event : {Close, WindowClose}) AddCallback(this, event, &VekDlgWindow::RequestDelayedDestruction);
}

void VekDrwViewErrorDlg::AddErrorList(VekDlgWindow* parent) {
  errors_ = new VekDlgMultiList(parent, "MultiList");
  parent->Attach4Sides(errors_);
  // The titles follow the order of Column: the blank one belongs to the hidden kSeverity, and
  // "Severity" stands above the icons of kIcon.
  VekListValVekUnicodeString titles = {" "};
  for (const char* key : {"Severity", "View", "Sheet", "Description", "MoreInfo"})
    titles.Append(ReadText(key));
  errors_->SetColumnTitles(titles);
  // Hidden, but still filled: DescribeSelected takes the number of the severity and the further
  // information from here.
  for (Column hidden : {kSeverity, kMoreInfo}) errors_->SetColumnVisibility(hidden, false);
  AddCallback(errors_, Selection, &VekDrwViewErrorDlg::DescribeSelected);
}

void VekDrwViewErrorDlg::AddDetails(VekDlgWindow* parent) {
  details_ = new VekDlgEditor(parent, "ErrorsListing", kEditor);
  details_->SetVisibleTextWidth(56);
  details_->SetVisibleTextHeight(ProposesRoots(mode_) ? 10 : 8);
}

// Hidden labels on both sides keep it in the middle.
void VekDrwViewErrorDlg::AddRootButton(VekDlgWindow* parent) {
  (new VekDlgLabel(parent, "label0"))->SetTitle("123");
  rootButton_ = new VekDlgPushButton(parent, "RootButton");
  (new VekDlgLabel(parent, "label0"))->SetTitle("456");
  rootButton_->SetVisibility(true);
  rootButton_->SetTitle(ReadText(mode_ == VekRootsToOpen ? "OpenRoot" : "LoadRoot"));
  AddCallback(rootButton_, Activation, &VekDrwViewErrorDlg::OpenRoots);
}

// The panel puts its own catalog in front of those of the base class, so index 1 here is index 0
// there.
VekUnicodeString VekDrwViewErrorDlg::GetResourceFilename(int index) {
  return index == 0 ? VekUnicodeString(kName) : VekDlgDialog::GetResourceFilename(index - 1);
}

// ---- What it shows ----

static VekDlgMultiList::Icon ChooseIcon(int severity) {
  if (severity == VekErrorWarning) return VekDlgMultiList::Warning;
  // A severity that is neither a warning nor an information, an unknown number included, gets the
  // icon of an error.
  return severity == VekErrorInformation ? VekDlgMultiList::Information : VekDlgMultiList::Stop;
}

// The panel keeps no reference to the error, only the texts of its row and its root.
void VekDrwViewErrorDlg::AddError(VekDrwViewError& error) {
  const int severity = error.GetInformationOnErrorType();
  AddRoot(error);  // which completes the text on what to do
  const int row = errors_->AddRow();
  // Kept as a number in text form, which NameSeverity converts back; the user sees the icon
  // instead.
  errors_->SetColumnText(row, kSeverity, VekUnicodeString().BuildFromNum(severity));
  errors_->SetColumnIcon(row, kIcon, ChooseIcon(severity), "");
  errors_->SetColumnText(row, kView, error.GetViewName());
  errors_->SetColumnText(row, kSheet, error.GetSheetName());
  errors_->SetColumnText(row, kDescription, error.GetNLSMessage());
  // For a load error with a root, this is the text that GetRootOptionalLoad composed during
  // AddRoot. Read earlier, it would lack the root's name.
  errors_->SetColumnText(row, kMoreInfo, error.GetMoreInfo());
}

// Errors of other types fail the cast and add no root.
void VekDrwViewErrorDlg::AddRoot(VekDrwViewError& error) {
  auto* loadError = dynamic_cast<VekDrwViewLoadError*>(&error);
  VekIPLMComponent_var root;
  if (!loadError || FAILED(loadError->GetRootOptionalLoad(root.Receive())) || !root) return;
  // Compared only after GetRootOptionalLoad, so a second error with a known root still gets its
  // text. Errors with the roots A, B and A leave two entries.
  if (std::ranges::any_of(roots_, [&](const VekBaseUnknown_var& known) { return root == known; })) return;
  roots_.push_back(root);
  // The title turns to the plural with the second distinct root, not with the second error.
  if (rootButton_ && roots_.size() >= 2)
    rootButton_->SetTitle(ReadText(mode_ == VekRootsToOpen ? "OpenRoots" : "LoadRoots"));
}

// Comes after the calls of AddError, since row 0 has to exist to be selected.
void VekDrwViewErrorDlg::Show() {
  errors_->SelectRow(0, true);
  SetVisibility(true);
}

// Gives a key of the catalog, not a text to show; the caller passes it to ReadText.
static const char* NameSeverity(const VekUnicodeString& severity) {
  int number = 0;
  severity.ConvertToNum(number);
  if (number == VekErrorWarning) return "Warning";
  return number == VekErrorInformation ? "Information" : "Error";
}

void VekDrwViewErrorDlg::DescribeSelected() {
  // Emptied first, so that no selection, or one of several rows, leaves no description of an
  // earlier row behind.
  details_->SetText("");
  const VekRawCollint rows = errors_->GetSelectedRows();
  if (rows.Size() != 1) return;
  // The list of selected rows counts from 1, while the row numbers in it count from 0.
  auto read = [&](Column column) { return errors_->GetColumnText(rows[1], column); };
  VekUnicodeString text = ReadText("Severity") + " : " + ReadText(NameSeverity(read(kSeverity))) + "\n";
  text += ReadText("View") + " : " + read(kView) + "\n";
  text += ReadText("Sheet") + " : " + read(kSheet) + "\n";
  text += ReadText("Description") + " :\n" + read(kDescription);
  if (!read(kMoreInfo).IsEmpty())
    text += VekUnicodeString("\n") + ReadText("MoreInfo") + " :\n" + read(kMoreInfo);
  details_->SetText(text);
}

// The panel closes at the end even when no toolbox could be created. The last argument of the
// toolbox call tells opening from loading.
void VekDrwViewErrorDlg::OpenRoots() {
  VekListPtrVekIPLMComponent roots;
  for (const VekIPLMComponent_var root : roots_) roots.Append(root);
  VekIDrwGenerativeToolBox_var toolbox;
  if (SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive())) && toolbox)
    toolbox->OpenOrLoadRootsWithEditor(roots, drawing_, mode_ == VekRootsToOpen);
  RequestDelayedDestruction();
}

// ---- How commands open it ----

static VekDrwViewErrorDlg* MakePanel(int mode, VekIDrawing* drawing, const VekUnicodeString& titleOfUpdate) {
  // Without a main window there is nothing to attach the panel to; the callers then give up
  // silently.
  VekApplicationFrame* frame = VekApplicationFrame::GetFrame();
  if (!frame || !frame->GetMainWindow()) return nullptr;
  auto* panel = new VekDrwViewErrorDlg(frame->GetMainWindow(), mode, drawing);
  // The caller's title serves the update mode alone; the load modes share a fixed one.
  if (mode == VekUpdateErrors) panel->SetTitle(titleOfUpdate);
  if (ListsLoadErrors(mode)) panel->SetTitle(ReadText("TitleLoad3DData"));
  return panel;
}

void VekDrwViewError::ShowPanel(VekDrwViewError* error, int mode, VekIDrawing* drawing) {
  // A lone error can forbid its own display.
  if (!error || !error->GetDisplayViewError()) return;
  VekDrwViewErrorDlg* panel = MakePanel(mode, drawing, ReadText("TitleViewInError"));
  if (!panel) return;
  panel->AddError(*error);
  panel->Show();
}

void VekDrwViewError::ShowPanel(const VekListPtr<VekDrwViewError>& errors, int mode, VekIDrawing* drawing) {
  ShowPanel(errors, mode, 0, drawing);
}

static void TellOfOthers(int count) {
  constexpr int kBox = 0x8000000;
  VekApplicationFrame* frame = VekApplicationFrame::GetFrame();
  VekDlgWindow* window = frame ? frame->GetCurrentWindow() : nullptr;
  if (!window) return;
  auto* box = new VekDlgNotify(window, "DRWERROR", kBox);
  box->DisplayBlocked(ReadText("Overflow", count), "Error overflow");
  box->RequestDelayedDestruction();
}

void VekDrwViewError::ShowPanel(const VekListPtr<VekDrwViewError>& errors, int mode, int overflow,
                                VekIDrawing* drawing) {
  if (errors.Size() == 0) return;
  // A single error goes to the other function, which has the title in the singular.
  if (errors.Size() == 1) return ShowPanel(errors[1], mode, drawing);
  VekDrwViewErrorDlg* panel = MakePanel(mode, drawing, ReadText("TitleViewsInError", errors.Size()));
  if (!panel) return;
  // The elements must not be null here, unlike the error of the function for one.
  for (VekDrwViewError* error : errors) panel->AddError(*error);
  panel->Show();
  if (overflow > 0) TellOfOthers(overflow);
}

// ---- The selection ----

static VekIView_var FindViewAround(VekPathElement& selected) {
  // Climbs from the leaf towards the root and stops at the nearest view, so an item inside a view
  // leads to that view. Null when the path holds none.
  selected.InitToLeafElement();
  while (VekBaseUnknown* father = selected.NextFatherElement())
    if (const VekIView_var view = father) return view;
  return nullptr;
}

static bool HasError(const VekIView_var& view) {
  const VekIDrwResult_var result = view;
  const VekIHlrView_var generation = result ? result->GetViewFeature() : VekISpecObject_var();
  VekListPtr<VekDrwViewError> errors;
  int lost = 0;
  if (generation) generation->GetPossibleGenerationErrors(errors, lost);
  // Taken before the loop below, which gives the errors up.
  const bool has = errors.Size() > 0 && errors[1];
  // Each pointer in the list comes with a reference. Writing it into the handle adopts that
  // reference, and the handle releases it at the end of the turn.
  for (VekDrwViewError* error : errors) {
    VekDrwViewError_var owned;
    *owned.Receive() = error;
  }
  return has;
}

int VekDrwViewError::IsThereAnyErrorViewInCSO() {
  VekFrmEditor* editor = VekFrmEditor::GetCurrentEditor();
  const VekCSO* selection = editor ? editor->GetCSO() : nullptr;
  // Positions count from 1. Without an editor the selection is null, the loop does not start and
  // the answer is 0; otherwise the first view with an error ends the search.
  for (int i = 1; selection && i <= selection->GetSize(); ++i)
    if (const VekPathElement_var path = (*selection)[i])
      if (const VekIView_var view = FindViewAround(*path); view && HasError(view)) return 1;
  return 0;
}
