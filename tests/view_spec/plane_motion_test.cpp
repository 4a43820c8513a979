/*
 * Checks the motion between two view planes, what moving a section view does to its operators, and
 * the search for views whose positions are bound together. The first test multiplies a computed
 * motion with the plane it starts from and compares the result with the target. The second builds
 * a real section in a drawing, moves its view and reads the plane back from both the view and the
 * section. The third links views by reference and looks at the order and number of those found.
 */
#include "view_spec/plane_motion.h"

#include <gtest/gtest.h>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "tests/support/drawings.h"

namespace {

void ExpectNear(const VekMathCoordinates& a, const VekMathCoordinates& b) {
  EXPECT_NEAR(a.GetX(), b.GetX(), 1e-9);
  EXPECT_NEAR(a.GetY(), b.GetY(), 1e-9);
  EXPECT_NEAR(a.GetZ(), b.GetZ(), 1e-9);
}
void ExpectSameDirections(const VekMathPlane& a, const VekMathPlane& b) {
  ExpectNear(a.GetFirstDirection(), b.GetFirstDirection());
  ExpectNear(a.GetSecondDirection(), b.GetSecondDirection());
}

// Its origin is off zero, so a motion that turned without shifting would fail the comparison of
// origins. First direction cross second direction gives (0, -1, 0).
const VekMathPlane kFront({1, 2, 3}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

TEST(PlaneMotion, CarriesOnePlaneOntoTheOther) {
  // The first target keeps the normal (0, -1, 0), the second turns it round to (0, 1, 0).
  const struct {
    const char* name;
    VekMathPlane to;
  } cases[] = {{"turned in itself", {{4, 0, 0}, VekMathVector(0, 0, 1), VekMathVector(-1, 0, 0)}},
               {"seen from behind", {{0, 0, 9}, VekMathVector(-1, 0, 0), VekMathVector(0, 0, 1)}},
               {"slanted", {{5, 5, 5}, VekMathVector(1, 1, 0), VekMathVector(0, 0, 1)}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekMathTransformation motion = ComputePlaneMotion(kFront, c.to);
    ExpectSameDirections(motion * kFront, c.to);
    ExpectNear(motion * kFront.GetOrigin(), c.to.GetOrigin());
  }
  EXPECT_TRUE(ComputePlaneMotion(kFront, kFront).IsIdentity());
}

// The next update takes the plane of a section from its profile: both have to turn.
TEST(PlaneMotion, OperatorsStayInStepWithTheirView) {
  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(100, 100, "Top"), view = drawing.AddView(100, 200, "Section");
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, start[] = {0, 30}, end[] = {100, 30};
  VekISketch_var sketch =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(sketch)->CreateLine(start, end);
  VekIGenerSpec_var parameters = view->GetGenerSpec();
  ASSERT_EQ(parameters->CreateSection(sketch, 0, 0, {0, 1, 0}, parent, 0, nullptr, nullptr), S_OK);
  VekIDrwProjectionDriver_var driver = parameters->GetSection();
  // The view takes over the plane of its section, so both start equal before the move.
  parameters->SetProjectionPlane(driver->GetProjectionPlane());

  // A quarter turn about Z carries (1, 0, 0) onto (0, 1, 0), the direction expected below.
  const VekMathTransformation quarter(VekPIBY2, VekMathPoint(), VekMathVector(0, 0, 1));
  ASSERT_EQ(MoveView(view, quarter), S_OK);
  ExpectNear(parameters->GetProjectionPlane().GetFirstDirection(), VekMathVector(0, 1, 0));
  ExpectSameDirections(driver->GetProjectionPlane(), parameters->GetProjectionPlane());
  double x = 0, y = 0;
  VekIDftView_var(view)->GetPosition(x, y);
  // The move turns the plane in space; the height at which the view sits on the sheet stays at
  // 200.
  EXPECT_EQ(y, 200);
}

TEST(PlaneMotion, EachDependentViewIsMetOnce) {
  DrawingFixture drawing;
  VekIDftView_var views[] = {drawing.AddView(0, 0, "Main"), drawing.AddView(10, 0, "Side"),
                             drawing.AddView(20, 0, "Side of side"), drawing.AddView(0, 10, "Top"),
                             drawing.AddView(90, 90, "Alone")};
  views[1]->SetReferenceView(views[0]);
  views[2]->SetReferenceView(views[1]);
  views[3]->SetReferenceView(views[0]);
  const std::vector<VekIView_var> found = ListDependentViews(views[0]);
  ASSERT_EQ(found.size(), 3u);
  // views[2] hangs on views[1], which hangs on views[0]: two steps away, against one for the
  // others.
  EXPECT_EQ(found[2], views[2]) << "the farthest comes last";
  // Starting at the end of the chain, the search climbs to views[1] and views[0] and goes down
  // again to views[3].
  EXPECT_EQ(ListDependentViews(views[2]).size(), 3u) << "positions bind both ways";
  EXPECT_TRUE(ListDependentViews(views[4]).empty());
}

}  // namespace
