// Profiles of sections and details, and what views tell about their state.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/profile_services.h"
#include "platform/features/fields.h"
#include "platform/visualisation/objects.h"
#include "tests/geometry/shapes.h"
#include "tests/support/drawings.h"

namespace {

// Draws small sketches and has the profile services judge them, copy them into other sketches or
// make them from the wire of a body. The sketches are views that DrawingFixture puts on its sheet,
// so a sketch can lie in any plane, and expected points are those of the target plane's own axes.
// The later tests use the same fixture for links between views, their update states, and instances
// of a sketch shown in another.
struct Profiles : testing::Test, DrawingFixture {
  VekISketch_var MakeSketch(const VekMathPlane& plane = {}) { return AddView(0, 0, "Profile", plane); }
  // Joins each corner to the next, so four corners give three lines. Starting at 1 means that an
  // empty list or a single corner draws nothing. A closed outline must repeat its first corner at
  // the end.
  static void Draw(const VekISketch_var& sketch, const std::vector<VekMathPoint2D>& corners) {
    for (std::size_t i = 1; i < corners.size(); ++i) {
      const double start[2] = {corners[i - 1].GetX(), corners[i - 1].GetY()},
                   end[2] = {corners[i].GetX(), corners[i].GetY()};
      VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    }
  }
};

TEST_F(Profiles, AreToldFromOtherSketches) {
  using Corners = std::vector<VekMathPoint2D>;
  const bool yes = true, no = false;
  // Each row says which of the three kinds of profile its corners make. A right-angled line passes
  // as aligned and offset, a slanted one as aligned alone, and the triangle only as closed.
  struct {
    const char* what;
    Corners corners;
    bool aligned, offset, closed;
  } cases[] = {{"one line", {{0, 0}, {9, 0}}, yes, yes, no},
               {"at right angles", {{0, 0}, {9, 0}, {9, 5}, {20, 5}}, yes, yes, no},
               {"slanted", {{0, 0}, {9, 0}, {15, 5}}, yes, no, no},
               {"back on itself", {{0, 0}, {9, 0}, {4, 0}}, no, no, no},
               {"triangle", {{0, 0}, {9, 0}, {4, 5}, {0, 0}}, no, no, yes},
               {"farther than any model", {{0, 0}, {9, 0}, {9, 1e12}, {1e12, 1e12}}, no, no, no},
               {"nothing", {}, no, no, no}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    VekISketch_var sketch = MakeSketch();
    Draw(sketch, c.corners);
    int diagnosis = -1;
    EXPECT_EQ(c.aligned, SUCCEEDED(VekDftGenModelToolbox::AnalyzeSketch(sketch, 0, VekAlignedSectionProfile,
                                                                        diagnosis)));
    // Read at once, because the calls below write to the same variable.
    EXPECT_EQ(c.aligned ? VekDftGoodProfile : VekDftRefusedProfile, diagnosis);
    EXPECT_EQ(c.offset,
              SUCCEEDED(VekDftGenModelToolbox::AnalyzeSketch(sketch, 0, VekOffsetSectionProfile, diagnosis)));
    EXPECT_EQ(c.closed,
              SUCCEEDED(VekDftGenModelToolbox::AnalyzeSketch(sketch, 0, VekClosedProfile, diagnosis)));
    // The same corners without a sketch must be judged alike. Here the kind is named by a string,
    // not by a constant.
    VekListValVekMathPoint2D points;
    for (const VekMathPoint2D& corner : c.corners) points.Append(corner);
    EXPECT_EQ(c.offset, SUCCEEDED(VekDftGenModelToolbox::AnalyzeProfilePoints(
                            points, 2, "VekOffsetSectionProfile", diagnosis)));
  }
  VekISketch_var circle = MakeSketch(), gap = MakeSketch();
  const double center[2] = {1, 2};
  VekI2DWFFactory_var(circle)->CreateCircle(center, 5);
  // Two pieces that leave (5, 0) to (6, 0) open. A profile has to be a single connected line, so
  // this one is refused.
  Draw(gap, {{0, 0}, {5, 0}});
  Draw(gap, {{6, 0}, {6, 9}});
  int diagnosis = 0;
  EXPECT_EQ(S_OK, VekDftGenModelToolbox::AnalyzeSketch(circle, 0, VekClosedProfile, diagnosis));
  EXPECT_TRUE(FAILED(VekDftGenModelToolbox::AnalyzeSketch(gap, 0, VekAlignedSectionProfile, diagnosis)));
}

// A profile drawn on the floor is copied to a sketch that looks at it from below, shifted.
TEST_F(Profiles, AreCopiedWithTheirCircles) {
  // The target's axes are -x and y, so its normal is -z and its first coordinate is mirrored.
  VekISketch_var source = MakeSketch(),
                 target = MakeSketch({VekMathPoint(), VekMathVector(-1, 0, 0), VekMathVector(0, 1, 0)});
  Draw(source, {{0, 0}, {10, 0}});
  const double center[2] = {20, 5};
  VekI2DWFFactory_var(source)->CreateCircle(center, 3);
  // A quarter arc about the same centre. It must arrive as an arc and not be closed to a full
  // circle.
  VekI2DWFFactory_var(source)->CreateCircle(center, 4, 0, VekPIBY2);
  // An old line in the target, which the copy has to replace: three curves are expected below, not
  // four.
  Draw(target, {{7, 7}, {8, 8}});
  VekMathTransformation shift(VekMathVector(0, 100, 0));
  ASSERT_EQ(S_OK,
            VekDftGenModelToolbox::Copy3DProfileInSketch(source, shift, VekAlignedSectionProfile, target));
  VekListValVekI2DWFGeometry_var curves;
  target->GetComponents("VekI2DCurve", curves);
  ASSERT_EQ(3, curves.Size());  // what was there is gone
  double start[2], end[2], middle[2], radius = 0;
  VekI2DLine_var(curves[1])->GetEndPoints(start, end);
  // The end (10, 0) is shifted to (10, 100) and mirrored to (-10, 100). In the same way the centre
  // (20, 5) becomes (-20, 105).
  EXPECT_EQ(VekMathPoint2D(-10, 100), VekMathPoint2D(end[0], end[1]));
  VekI2DCircle_var(curves[2])->GetCenterAndRadius(middle, &radius);
  EXPECT_NEAR(-20, middle[0], 1e-9);
  EXPECT_NEAR(105, middle[1], 1e-9);
  EXPECT_NEAR(3, radius, 1e-9);
  ASSERT_TRUE(VekI2DCircle_var(curves[3]));
  double from = 0, to = 0;
  VekI2DCurve_var(curves[3])->GetParamRange(&from, &to);
  // The range is a length and not an angle: radius 4 times the quarter turn.
  EXPECT_NEAR(4 * VekPIBY2, to - from, 1e-9);
}

// A wire of a product that lies on its side: its curves come in a row, and land where the product shows them.
TEST_F(Profiles, AreMadeFromTheWireOfAProduct) {
  Shapes shapes;
  // The lines meet at (10, 0) and (20, 5) but do not run the same way: the first and the third
  // point against the second. The analysis has to turn them into one row.
  VekCurve* wire[] = {shapes.factory->CreateLine({10, 0, 0}, {0, 0, 0}),
                      shapes.factory->CreateLine({10, 0, 0}, {20, 5, 0}),
                      shapes.factory->CreateLine({30, 5, 0}, {20, 5, 0})};
  VekTopData data;
  VekBody* body = RunOperator(VekPGMCreateTopWire(shapes.factory, &data, 3, wire));
  ASSERT_TRUE(body);
  const VekGeoFactory_var scratch = VekCreateGeoFactory();
  VekListPtrVekCurve curves;
  VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  ASSERT_EQ(S_OK, VekDftGenModelToolbox::AnalyseBody(body, nullptr, VekAlignedSectionProfile, &front,
                                                     *scratch, curves));
  VekISketch_var sketch = MakeSketch(front);
  // A quarter turn about the x axis takes (20, 5, 0) to (20, 0, 5), which a sketch with the axes x
  // and z reads as (20, 5).
  VekMathTransformation upright(VekPIBY2, VekMathPoint(), VekMathVector(1, 0, 0));
  ASSERT_EQ(S_OK, VekDftGenModelToolbox::CopyMultiCurveProfileInSketch(curves, nullptr, upright, sketch));

  VekListValVekI2DWFGeometry_var lines;
  sketch->GetComponents("VekI2DLine", lines);
  ASSERT_EQ(3, lines.Size());
  std::vector<VekMathPoint2D> corners;
  for (const VekI2DLine_var line : lines) {
    double start[2], end[2];
    line->GetEndPoints(start, end);
    if (corners.empty()) corners.emplace_back(start[0], start[1]);
    // Each line must start where the one before it ended, which shows that the directions were
    // made to agree.
    EXPECT_NEAR(0, corners.back().DistanceTo({start[0], start[1]}), 1e-9);
    corners.emplace_back(end[0], end[1]);
  }
  // The row may begin at either end. If it starts at x = 30 it is reversed, so that one list of
  // expected corners serves both cases.
  if (corners.front().GetX() > 1) std::reverse(corners.begin(), corners.end());
  const VekMathPoint2D expected[] = {{0, 0}, {10, 0}, {20, 5}, {30, 5}};
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(0, corners[i].DistanceTo(expected[i]), 1e-9) << i;
  VekListPtrVekCurve none;
  // A solid box is no profile and is refused.
  EXPECT_TRUE(FAILED(VekDftGenModelToolbox::AnalyseBody(shapes.Box({0, 0, 0}, {1, 1, 1}), nullptr,
                                                        VekAlignedSectionProfile, nullptr, *scratch, none)));
}

TEST_F(Profiles, ViewsKnowWhatHangsOnThem) {
  VekIDftView_var front = AddView(100, 200, "F"), top = AddView(100, 100, "T"), side = AddView(200, 100, "S");
  top->SetReferenceView(front);
  side->SetReferenceView(top);
  VekListValVekISpecObject_var linked;
  // The links are followed both ways: the view that top refers to comes first, then the one that
  // refers to top. Top itself is not listed.
  ASSERT_EQ(S_OK, VekDftGenModelToolbox::GetViewsLinkedByPosition(VekIGenerSpec_var(top), linked));
  ASSERT_EQ(2, linked.Size());
  EXPECT_TRUE(linked[1] == front);
  EXPECT_TRUE(linked[2] == side);
}

TEST_F(Profiles, StatesOfViewsAddUp) {
  Bracket bracket;
  VekIView_var view = AddView(0, 0, "V");
  int status = -1, kind = -1, counts[5];
  // A fresh view counts as not up to date, whereas the sheet's own first view does not.
  EXPECT_EQ(S_OK, VekDfuDSVToolbox::GetViewUpdateStatus(view, status));
  EXPECT_EQ(VekDftNotUpToDate, status);
  EXPECT_EQ(S_OK, VekDfuDSVToolbox::GetViewUpdateStatus(sheet->GetViews()[1], status));
  EXPECT_EQ(VekDftUpToDate, status);
  // Locking comes after the single status was read, so that the sheet's counts take it in.
  VekFields(view).SetBoolean("Locked", true);
  EXPECT_EQ(S_OK, VekDfuDSVToolbox::GetSheetUpdateStatus(sheet, kind, counts[0], counts[1], counts[2],
                                                         counts[3], counts[4]));
  EXPECT_EQ(0, kind);
  EXPECT_EQ(1, counts[0]);  // views drawn by hand have nothing to judge
  EXPECT_EQ(1, counts[1]);
  EXPECT_EQ(1, counts[2]);
}

TEST_F(Profiles, AnInstanceShowsItsSketchButNeverItself) {
  VekISketch_var source = MakeSketch(), target = MakeSketch();
  Draw(source, {{0, 0}, {10, 0}});
  VekI2DDitto_var ditto;
  ASSERT_EQ(S_OK, VekDfsDittoServices::CreateDitto(target, source, ditto.Receive()));
  // The first pair of numbers is where the x axis goes and the last is the shift. The point (10,
  // 0) lands at (0 + 5, 20 + 5) = (5, 25), hence the upper y of 25.
  EXPECT_EQ(S_OK, ditto->SetMatrix(0, 2, -2, 0, 5, 5));
  VekI2DGeoVisu_var shape = ditto;
  float low[2], high[2];
  dynamic_cast<Vek2DRep*>(shape->GetRep())->GetBoundingElement().GetCorners(low, high);
  EXPECT_FLOAT_EQ(25, high[1]);
  VekI2DDitto_var ring;
  // The target already shows the source, so an instance the other way round would make each
  // contain the other without end.
  EXPECT_TRUE(FAILED(VekDfsDittoServices::CreateDitto(source, target, ring.Receive())));
}

}  // namespace
