// A drawing was opened: its views load what they show, and say what is missing.
#include <gtest/gtest.h>

#include "platform/dialogs/application.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/updates.h"
#include "platform/products/components.h"
#include "startup/view_error_panel.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

namespace {

using Objects = VekListValVekBaseUnknown_var;

VekIDrwGenerativeToolBox_var Toolbox() {
  VekIDrwGenerativeToolBox_var toolbox;
  VekCreateVekIDrwGenerativeToolBox(toolbox.Receive());
  return toolbox;
}

// What is said of each view, and with which details.
struct Answer {
  VekUnicodeString message, more;
};
// An empty key stands for no error and gives an empty text, so it can be compared with the answer
// of a view that loaded well.
VekUnicodeString MessageOf(const char* key) {
  return *key ? VekMsgCatalog::BuildMessage("VekMessageForViewUpdate", key) : VekUnicodeString();
}
// Gives one answer for each entry of the error list. An entry that is no load error becomes an
// empty answer and is not skipped, so answers keep the same index as their views.
std::vector<Answer> Open(Objects views) {
  Objects errors;
  EXPECT_EQ(Toolbox()->OpenViewSpec(views, &errors), S_OK);
  std::vector<Answer> answers;
  for (const VekBaseUnknown_var& one : errors) {
    auto* error = VekSysDynamicCast<VekDrwViewLoadError>(one);
    answers.push_back(error ? Answer{error->GetNLSMessage(), error->GetMoreInfo()} : Answer{});
  }
  return answers;
}

// A view of each of two products, saved in files of their own.
struct TwoModels {
  explicit TwoModels(const char* name) : files(name) {
    for (const char* model : {"First", "Second"}) {
      // Part and product live for one pass of the loop only; the files are what is left of them.
      const Bracket bracket;
      const PartInProduct product(bracket);
      bracket.document->Save(files((std::string(model) + ".part").c_str()));
      product.document->Save(files((std::string(model) + ".product").c_str()));
      ChangedView(drawing->AddView(0, 0, model), product.root);
      // The drawing is saved once, on the pass for "Second", when it has both views.
      if (model[0] == 'S') drawing->document->Save(files("Drawing"));
    }
    // The drawing is let go, so that Reopen has to read it from its file.
    drawing.reset();
  }
  // Keeps the document in opened, so that it lives as long as the views are used. Views without a
  // generation are left out, which leaves the two made above.
  Objects Reopen() {
    opened = VekDocument::Open(files("Drawing"));
    Objects views;
    for (const VekIView_var view : VekISheet_var(VekGetDrawing(opened)->GetSheets()[1])->GetViews())
      if (GenerationOf(view)) views.Append(view);
    return views;
  }
  SavedFiles files;
  // Optional so that it can be dropped before the end of the fixture; in_place builds it at once.
  std::optional<DrawingFixture> drawing{std::in_place};
  VekDocument_var opened;
};

}  // namespace

TEST(Opening, LoadsTheModelsAndSaysWhichAreMissing) {
  TwoModels models("Opening");
  struct {
    const char *gone, *key;
  } cases[] = {
      {"", ""}, {"First.part", "Load3DSpecUnexpectedError"}, {"First.product", "Load3DSpecKOComponentError"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.gone);
    // Renaming makes a file missing without losing it, and it gets its name back at the end of the
    // pass for the next case.
    if (*c.gone) models.files.Rename(c.gone, "Elsewhere");
    const Objects views = models.Reopen();
    ASSERT_EQ(views.Size(), 2);
    // Counted before loading, because loading must neither redraw nor clear the view, even where
    // its model is missing.
    const int lines = GenerationOf(views[1])->GetDrawItemList().Size();
    EXPECT_GT(lines, 0);
    const std::vector<Answer> answers = Open(views);
    ASSERT_EQ(answers.size(), 2u);
    EXPECT_EQ(answers[0].message, MessageOf(c.key));
    // Only the first view suffers in each case; the second has files of its own and must stay
    // without a message.
    EXPECT_EQ(answers[1].message, "");
    if (std::string(c.gone) == "First.part") {
      EXPECT_NE(answers[0].more.ToStdString().find("First.part"), std::string::npos)
          << answers[0].more.ToStdString();
    }
    EXPECT_EQ(GenerationOf(views[1])->GetDrawItemList().Size(), lines) << "the old lines stay";
    // Closes the drawing before the file returns, so the next case starts from a fresh one.
    models.opened = nullptr;
    if (*c.gone) models.files.Rename("Elsewhere", c.gone);
  }
}

TEST(Opening, TheErrorPanelLoadsAMissingRoot) {
  const TwoModels models("OpeningPanel");
  VekUnicodeString part;
  {
    // The part is opened only to learn its identifier. The block ends its life, or FindOpen below
    // would find it already there.
    const VekDocument_var saved = VekDocument::Open(models.files("First.part"));
    part = saved->GetIdentifier();
  }
  const VekDocument_var product = VekDocument::Open(models.files("First.product"));
  // Opening the product alone does not bring in its part, which is what gives the button something
  // to load.
  EXPECT_FALSE(VekDocument::FindOpen(part));
  const VekHandle<VekDrwViewLoadError> error =
      new VekDrwViewLoadError(nullptr, true, "Load3DSpecKOComponentError");
  error->SetRootOptionalLoad(VekIPLMComponent_var(VekProductServices::GetRoot(product)));
  // The frame must stand before the panel is shown, since the panel becomes a child of its main
  // window.
  VekApplicationFrame frame;
  VekDrwViewError::ShowPanel(error, VekRootsToLoad, nullptr);
  ASSERT_EQ(frame.GetMainWindow()->GetChildren().size(), 1u);
  // The cast to a reference throws if the child is another kind of window, so the test cannot go
  // on with the wrong one.
  dynamic_cast<VekDrwViewErrorDlg&>(*frame.GetMainWindow()->GetChildren()[0])
      .GetRootButton()
      ->Send(VekDlgWindow::Activation);
  // One press does both: it loads the part and closes the panel.
  EXPECT_TRUE(VekDocument::FindOpen(part));
  EXPECT_TRUE(frame.GetMainWindow()->GetChildren().empty());
}
