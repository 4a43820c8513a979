// Breakouts: the two planes between which they take material away, and how these follow model and view.
#include <gtest/gtest.h>

#include "platform/drafting/connector_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

namespace {

// Holds what a breakout needs: a drawing, a product with a bracket, and a view. It is no fixture
// itself, so that one test can open it in a block and close it before the files are read again,
// while the others inherit it.
struct OpenedView {
  DrawingFixture drawing;
  Bracket bracket;
  PartInProduct product{bracket};
  VekIView_var view = drawing.AddView(100, 100, "Top");
  VekIGenerSpec_var parameters = view;

  VekISpecObject_var Add(double from, double to) const {
    EXPECT_EQ(AddBreakout(view, NewRectangle(drawing.document, 0, 0, 10, 10), from, to), S_OK);
    return parameters->GetBreakout();
  }
  // The heights of both planes.
  std::pair<double, double> Heights(const VekISpecObject_var& breakout) const {
    VekMathPlane first, second;
    EXPECT_EQ(VekIDftGenBreakOut_var(breakout)->GetPlanesForView(view, &first, &second), S_OK);
    return {first.GetOrigin().GetZ(), second.GetOrigin().GetZ()};
  }
  // Ties a plane of the breakout to a face. The face is picked by a point on it, and a connector
  // to its first cell is stored under the attribute. The attribute has to be added first, because
  // the context takes its key.
  void Tie(const VekISpecObject_var& breakout, const char* attribute, const VekMathPoint& onFace) const {
    VekIBRepAccess_var picked = VekPartServices::PickFace(bracket.body, onFace);
    VekListPtrVekCell cells;
    ASSERT_TRUE(picked && SUCCEEDED(picked->GetCells(cells)));
    VekISpecAttrAccess_var access = breakout;
    breakout->AddAttribute(attribute, VekComponentAttribute);
    CntrFactCtx context(view, Show(bracket, product.root, product.root).representation);
    context.SetOwner(access, access->GetAttrKey(attribute));
    CntrFactTopoSpecK2 cell(cells[1], bracket.GetBody());
    ASSERT_EQ(VekDbiDrwConnectorFact::CreateDrwConnector(context, cell), S_OK);
  }
  void SetThickness(double thickness) {
    bracket.plate->GetAttribute("Length")->SetDouble(thickness);
    // The height of the plate changes in the body once the bracket is updated, and the tie reads
    // the body.
    bracket.Update();
  }
};

struct BreakoutTest : testing::Test, protected OpenedView {};

using Heights = std::pair<double, double>;

TEST_F(BreakoutTest, ReachesAsFarAsItsViewShows) {
  const VekISpecObject_var breakout = Add(5, 50);
  const VekIHlrView_var feature = GenerationOf(view);
  // Inside the tests the member function hides the pair of the same name, so the pair is written
  // ::Heights.
  EXPECT_EQ(Heights(breakout), ::Heights(5, 50));
  VekFields(breakout).SetInteger("ReCompute", 1);
  EXPECT_EQ(Heights(breakout), ::Heights(5, 50)) << "nobody knows what the view shows";
  feature->SetBox3D(new VekDraftingBox3D(VekMathPoint(0, 0, 10), VekMathPoint(20, 20, 30)));
  // The box reaches from 10 to 30 and is 20 high. The second plane lies 1.2 times that beyond the
  // first, at 5 + 24 = 29 instead of 50.
  EXPECT_EQ(Heights(breakout), ::Heights(5, 5 + 1.2 * 20));
  VekFields(breakout).SetInteger("ReCompute", 2);
  // Mode 2 adds the gap of 5 between the first plane and the bottom of the box at 10, which gives
  // 34.
  EXPECT_EQ(Heights(breakout), ::Heights(5, 5 + 5 + 1.2 * 20)) << "over the gap below the content, too";
}

TEST_F(BreakoutTest, FollowsTheFaceOnWhichItEnds) {
  const VekISpecObject_var breakout = Add(5, 50);
  Tie(breakout, "ConnectFace", {30, 5, 10});  // the upper side of the plate
  // The face at 10 overrides the 5 that the breakout was made with, and after the plate has grown
  // it gives 14.
  EXPECT_EQ(Heights(breakout).first, 10);
  SetThickness(14);
  EXPECT_EQ(Heights(breakout).first, 14);
  // The face looks along z and the breakout now along x, so the face gives no plane across it and
  // the stored height of 5 holds again.
  VekIDftGenBreakOut_var(breakout)->SetDirection({1, 0, 0});
  EXPECT_EQ(Heights(breakout).first, 5) << "the face does not lie across the direction";
}

TEST(Breakout, KeepsTheTieWhileItsPartIsOutOfReach) {
  const SavedFiles path("tied breakout");
  {
    const OpenedView opened;
    opened.Tie(opened.Add(5, 50), "ConnectFace", {30, 5, 10});
    opened.bracket.document->Save(path("bracket"));
    opened.product.document->Save(path("product"));
    opened.drawing.document->Save(path("drawing"));
  }
  for (const char* name : {"bracket", "away"}) {
    // The first round takes the bracket's file away, so the plane falls back to 5. The second puts
    // it back, and the tie must give 10 again.
    path.Rename(name, name == std::string("away") ? "bracket" : "away");
    const VekDocument_var drawing = VekDocument::Open(path("drawing"));
    const VekISpecObject_var breakout = VekIGenerSpec_var(FindView(drawing))->GetBreakout();
    VekMathPlane first, second;
    VekIDftGenBreakOut_var(breakout)->GetPlanes(&first, &second);
    EXPECT_EQ(first.GetOrigin().GetZ(), name == std::string("away") ? 10 : 5);
    EXPECT_TRUE(VekFields(breakout).GetFeature("ConnectFace"));
    // Saved while the part is away, so the second round reads what this saving kept of the tie.
    drawing->Save(path("drawing"));
  }
}

TEST_F(BreakoutTest, LetsGoOfAFaceThatIsNoMore) {
  const VekISpecObject_var breakout = Add(5, 50);
  Tie(breakout, "ConnectFace", {72, 30, 25});  // the top of the boss
  EXPECT_GT(Heights(breakout).first, 10);
  // The boss is switched off last, after the fillet and the hole. Its top is then gone for good,
  // so the tie is dropped, unlike in the test above, where the part was just out of reach.
  for (const VekISpecObject_var& feature : {bracket.bossFillet, bracket.tappedHole, bracket.boss})
    VekPartServices::SetActive(feature, false);
  bracket.Update();
  EXPECT_EQ(Heights(breakout).first, 5);
  EXPECT_FALSE(VekFields(breakout).GetFeature("ConnectFace"));
}

}  // namespace
