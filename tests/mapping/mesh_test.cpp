// What the user changed of the lines of a mesh survives every update, on the right lines.
#include <gmock/gmock.h>

#include <filesystem>

#include "platform/drafting/elements.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/mesh_document.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// The rim of a hole, and three sides of the pocket's mouth.
const VekMathPoint kRim(10 + 3.3, 10, 10), kFront(35, 18, 10), kRight(50, 30, 10), kBack(35, 42, 10);

// Members are built in declared order: scan takes the bracket's body and shown takes the view, so
// neither can move above what it uses.
struct MeshView : DrawingFixture {
  explicit MeshView(bool inOneFace = false) {
    // A static, so the value outlives this view; the default argument sets it back to false for
    // tests that don't ask for one face.
    MeshDocument::inOneFace = inOneFace;
    // Set before Show, because the lines that the tests look up exist as soon as the constructor
    // ends.
    view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
    shown.Show(scan.product);
  }
  Bracket bracket;
  MeshDocument scan{bracket.GetBody()};
  VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
  ChangedView shown{view};
};

}  // namespace

// Whether a file has faces, or triangles alone.
TEST(MeshMapping, ChangesStayOnTheirLines) {
  for (bool inOneFace : {false, true}) {
    SCOPED_TRACE(inOneFace);
    MeshView v(inOneFace);
    // Stops here if a line is missing, since the changes below work on whatever At returns.
    for (const VekMathPoint& point : {kFront, kRim, kRight, kBack}) ASSERT_TRUE(v.shown.At(point));
    ChangedView::Color(v.shown.At(kFront), 255, 0, 0);
    ChangedView::Color(v.shown.At(kRim), 255, 0, 0);
    ChangedView::Hide(v.shown.At(kRight));
    v.shown.Delete(v.shown.At(kBack));
    auto expectChanges = [&](const ChangedView& shown) {
      // At looks the lines up afresh, so the colour is matched by position in the model and not by
      // elements held from before the update.
      EXPECT_THAT(shown.Red(), UnorderedElementsAre(shown.At(kFront), shown.At(kRim)));
      EXPECT_THAT(shown.Hidden(), ElementsAre(shown.At(kRight)));
      EXPECT_TRUE(shown.At(kRight));
      EXPECT_FALSE(shown.At(kBack));
      EXPECT_EQ(shown.Elements().Size(), 4);
    };
    v.shown.Update();
    expectChanges(v.shown);

    // What is cut elsewhere, or cuts a piece out of the line itself.
    AddBreakout(v.view, NewRectangle(v.document, 30, 15, 40, 20), -5, 50);
    v.shown.Update();
    // The rectangle spans x 30 to 40 and y 15 to 20, so it cuts the middle out of the front edge
    // at y 18. Both remaining pieces keep the red, and the rim makes three.
    EXPECT_EQ(v.shown.Red().Size(), 3) << "the front edge is in two pieces";
    EXPECT_THAT(v.shown.Hidden(), ElementsAre(v.shown.At(kRight)));
    EXPECT_FALSE(v.shown.At(kBack));
    EXPECT_TRUE(v.shown.At({35, 15, 10})) << "an edge that the breakout made";

    // Now one piece changes alone.
    const VekMathPoint left(25, 18, 10), right(45, 18, 10);
    // Both pieces inherited their red from one line; blue on the left one must not spread to the
    // right one.
    ChangedView::Color(v.shown.At(left), 0, 0, 255);
    v.shown.Update();
    EXPECT_THAT(v.shown.Red(), UnorderedElementsAre(v.shown.At(right), v.shown.At(kRim)));
    v.shown.Delete(v.shown.At(left));
    v.shown.Update();
    EXPECT_FALSE(v.shown.At(left));
    EXPECT_TRUE(v.shown.At(right));
  }
}

// As the changes of exact bodies: while the model has the line. What only a breakout made goes with it.
TEST(MeshMapping, ChangesWaitWhileTheirLineIsOutOfSight) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    MeshView v;
    v.view->GetGenerSpec()->SetGenerationMode(mode);
    v.shown.Update();
    ChangedView::Color(v.shown.At(kFront), 255, 0, 0);
    if (mode == VekDrwExactMode)
      v.shown.Delete(v.shown.At(kBack));
    else
      VekIDftDelegatedDelete_var(v.shown.At(kBack))->Delete();
    // Fetched before the breakout is added, and used below to remove it again.
    const VekIDftGenViewModification_var change = GenerationOf(v.view);
    // Covers y 15 to 65, so the front edge at y 18 and the back edge at y 42 both vanish.
    AddBreakout(v.view, NewRectangle(v.document, -5, 15, 105, 65), -5, 50);
    v.shown.Update();
    EXPECT_FALSE(v.shown.At(kFront));
    // This edge lies on the rectangle's own side at y 15. Its red must be gone once the breakout
    // is, which leaves the front edge as the only red line.
    if (mode == VekDrwExactMode) ChangedView::Color(v.shown.At({35, 15, 10}), 255, 0, 0);
    // A second update with the front edge still out of sight: its change has to outlast more than
    // one.
    v.shown.Update();
    EXPECT_EQ(change->RemoveBreakouts(true), S_OK);
    v.shown.Update();
    EXPECT_THAT(v.shown.Red(), ElementsAre(v.shown.At(kFront)));
    EXPECT_FALSE(v.shown.At(kBack));
    EXPECT_EQ(v.shown.Elements().Size(), 2);
  }
}

TEST(MeshMapping, ChangesAreSavedWithTheDrawing) {
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "saved mesh";
  std::filesystem::create_directories(folder);
  const auto path = [&](const char* name) { return VekUnicodeString((folder / name).string()); };
  {
    // The block ends the fixture's life before the drawing is opened again.
    MeshView v;
    ChangedView::Color(v.shown.At(kFront), 255, 0, 0);
    v.shown.Delete(v.shown.At(kBack));
    v.scan.mesh->Save(path("mesh"));
    v.scan.products->Save(path("products"));
    v.document->Save(path("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  VekIView_var view;
  // Picks the view that has a generation; if several had one, the last would win.
  for (const VekIView_var candidate : VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])->GetViews())
    if (GenerationOf(candidate)) view = candidate;
  const ChangedView shown(view);
  // Checked before Update, so the red comes from the saved drawing; the checks after it show that
  // regenerating keeps both changes.
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At(kFront)));
  shown.Update();
  ASSERT_TRUE(shown.At(kFront));
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At(kFront)));
  EXPECT_FALSE(shown.At(kBack));
}
