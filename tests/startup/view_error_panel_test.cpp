// The panel of view errors, driven as a user does.
#include "startup/view_error_panel.h"

#include <gtest/gtest.h>

#include "platform/dialogs/application.h"
#include "platform/drafting/generation_spec.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/runtime/paths.h"
#include "startup/view_error_store.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

namespace {

using Panel = VekDrwViewErrorDlg;

// Members are built in the order written, after the DrawingFixture base that supplies AddView, so
// view exists before the frame. The frame sits in a unique_ptr so that a test can take the
// application's window away. Find goes through it and must not be called after that.
struct ViewErrorPanel : testing::Test, DrawingFixture {
  VekDrwViewError_var Make(int severity, const char* more = "") const {
    const VekDrwViewError_var error = new VekDrwViewError(view, "EmptyViewWng");
    error->SetInformationOnErrorType(severity);
    error->SetMoreInfo(more);
    return error;
  }
  // The flag decides the advice later: false gives "open the 3D root", true gives "load the 3D
  // root". The root is handed over as a VekIPLMComponent.
  VekDrwViewError_var MakeLoadError(const VekIPrdObject_var& root, bool proposesLoading) const {
    const VekHandle<VekDrwViewLoadError> error =
        new VekDrwViewLoadError(view, proposesLoading, "Load3DSpecKOComponentError");
    error->SetRootOptionalLoad(VekIPLMComponent_var(root));
    return error;
  }
  // Null is how the tests see that no panel is open. With two panels open the first child would
  // win, so a test closes one before it shows the next.
  Panel* Find() {
    for (VekDlgWindow* window : frame->GetMainWindow()->GetChildren())
      if (auto* panel = dynamic_cast<Panel*>(window)) return panel;
    return nullptr;
  }
  // The result of ShowPanel is looked up among the children of the main window. The overflow is
  // the number of errors that are not in the list.
  Panel* Show(const std::vector<VekDrwViewError_var>& errors, int mode, int overflow = 0) {
    VekListPtr<VekDrwViewError> list;
    for (const VekDrwViewError_var& error : errors) list.Append(error);
    VekDrwViewError::ShowPanel(list, mode, overflow, drawing);
    return Find();
  }

  VekIView_var view = AddView(0, 0, "Front view");
  std::unique_ptr<VekApplicationFrame> frame = std::make_unique<VekApplicationFrame>();
};

std::string Text(const VekUnicodeString& text) {
  return text.ToStdString();
}

}  // namespace

TEST_F(ViewErrorPanel, TellsWhatIsSelected) {
  // Empties the log first, so that the size checked below counts what this panel writes and
  // nothing earlier.
  VekTakeErrorLog();
  Panel* panel = Show({Make(VekErrorFatal, "Load a part."), Make(VekErrorWarning)}, VekUpdateErrors, 3);
  ASSERT_TRUE(panel);
  EXPECT_TRUE(panel->IsVisible());
  // The title counts the two listed errors. The overflow of 3 is not added to it and goes to the
  // log as "3 more errors".
  EXPECT_EQ(panel->GetTitle(), "Errors in views (2)");
  EXPECT_FALSE(panel->GetRootButton());
  const std::vector<std::string> log = VekTakeErrorLog();
  ASSERT_EQ(log.size(), 1u) << "those that are not listed";
  EXPECT_NE(log[0].find("3 more errors"), std::string::npos) << log[0];

  VekDlgMultiList* list = panel->GetErrorList();
  EXPECT_EQ(list->GetColumnIcon(0, Panel::kIcon), VekDlgMultiList::Stop);
  EXPECT_EQ(list->GetColumnIcon(1, Panel::kIcon), VekDlgMultiList::Warning);
  EXPECT_FALSE(list->IsColumnVisible(Panel::kSeverity) || list->IsColumnVisible(Panel::kMoreInfo));
  // The message comes from a fresh error with the same key, so the test does not depend on the
  // wording in the catalogue. Both listed errors share view, sheet and message, so one text serves
  // for both.
  const std::string message = Text(Make(VekErrorFatal)->GetNLSMessage()),
                    place = "View : Front view\nSheet : " + Text(VekIAlias_var(sheet)->GetAlias()) +
                            "\nDescription :\n" + message;
  // No row has been selected by the test yet: the details of row 0 are there as soon as the panel
  // opens.
  EXPECT_EQ(Text(panel->GetDetails()->GetText()),
            "Severity : Error\n" + place + "\nMore information :\nLoad a part.");
  // Rows count from 0. The second error has an empty more-info text, and then the heading "More
  // information" is left out too.
  list->SelectRow(1, true);
  EXPECT_EQ(Text(panel->GetDetails()->GetText()), "Severity : Warning\n" + place);
  panel->Send(VekDlgWindow::Close);
  EXPECT_FALSE(Find());
}

TEST_F(ViewErrorPanel, OpensOnlyForWhatMayBeShown) {
  const VekDrwViewError_var error = Make(VekErrorWarning);
  // A single listed error gets the singular title. Its overflow of 5 leaves the log empty, whereas
  // the 3 beside two errors in TellsWhatIsSelected was logged.
  EXPECT_EQ(Show({error}, VekUpdateErrors, 5)->GetTitle(), "Error in a view");
  EXPECT_TRUE(VekTakeErrorLog().empty());
  // The panel must go before the next Show, or Find would return this old one and the checks for
  // null would fail.
  Find()->Send(VekDlgWindow::WindowClose);
  // The flag belongs to the error object, so the same error that has just opened a panel now opens
  // none.
  error->SetDisplayViewError(false);
  EXPECT_FALSE(Show({error}, VekUpdateErrors));
  EXPECT_FALSE(Show({}, VekUpdateErrors));
  // Without the frame there is no main window to put a panel in. The call has no expectation
  // because returning at all is what is tested.
  frame.reset();
  VekDrwViewError::ShowPanel(Make(VekErrorWarning), VekUpdateErrors, nullptr);
}

TEST_F(ViewErrorPanel, NamesEachMissingRootOnce) {
  const Bracket bracket;
  const Bolt bolt;
  const PartInProduct first(bracket), second(bolt);
  // Two errors about one root count as one root, hence the singular "Open the 3D root" on the
  // button.
  Panel* panel = Show({MakeLoadError(first.root, false), MakeLoadError(first.root, false)}, VekRootsToOpen);
  EXPECT_EQ(panel->GetTitle(), "Loading of 3D data");
  EXPECT_EQ(panel->GetRootButton()->GetTitle(), "Open the 3D root");
  EXPECT_EQ(panel->GetErrorList()->GetColumnText(0, Panel::kMoreInfo),
            "To solve this, open the 3D root " + Text(VekIAlias_var(first.root)->GetAlias()));
  // Pressing the button also closes the panel, so the next Show can find nothing but its own.
  panel->GetRootButton()->Send(VekDlgWindow::Activation);
  EXPECT_FALSE(Find());
  // Two different roots give the plural, and the mode for loading changes the verb from "Open" to
  // "Load".
  panel = Show({MakeLoadError(first.root, true), MakeLoadError(second.root, true)}, VekRootsToLoad);
  EXPECT_EQ(panel->GetRootButton()->GetTitle(), "Load the 3D roots");
}

TEST_F(ViewErrorPanel, TheSelectionMayLieInAViewWithErrors) {
  EXPECT_EQ(VekDrwViewError::IsThereAnyErrorViewInCSO(), 0);
  const VekHandle<VekFrmEditor> editor = new VekFrmEditor;
  const VekIView_var faulty = AddView(100, 0, "Faulty view");
  // The path leads from the sheet over the view to its generation object, which is where the
  // errors are stored. AddSO adds to the selection, so after the second call both views are in it.
  auto select = [&](const VekIView_var& selected) {
    const VekPathElement_var path = new VekPathElement(sheet);
    path->AddChildElement(selected);
    path->AddChildElement(GenerationOf(selected));
    const VekSO_var selection = new VekSO(path);
    editor->GetCSO()->AddSO(selection);
  };
  select(view);
  EXPECT_EQ(VekDrwViewError::IsThereAnyErrorViewInCSO(), 0);
  // Make builds the error for the first view, but it is stored with the faulty one. The answer
  // stays 0 although the first view is selected: what counts is where an error is stored.
  VekIDftViewErrorsMng_var(GenerationOf(faulty))->SetErrorAttributes(Make(VekErrorFatal));
  EXPECT_EQ(VekDrwViewError::IsThereAnyErrorViewInCSO(), 0);
  select(faulty);
  EXPECT_EQ(VekDrwViewError::IsThereAnyErrorViewInCSO(), 1);
}
