// What a view asks for, as it is read from its parameters and operators.
#include "interfaces/view_request.h"

#include <gtest/gtest.h>

#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"
#include "platform/sketch/sketches.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/drawings.h"

namespace {

using Points = std::vector<VekMathPoint2D>;

struct ViewRequestTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(100, 100, "Front");
  // Looks from the front.
  const VekMathPlane plane{VekMathPoint(7, 8, 9), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)};
  VekIView_var view = drawing.AddView(200, 100, "Section", plane);
  VekIGenerSpec_var parameters = view->GetGenerSpec();

  // In the XY plane, moved by 5 along Z.
  VekISketch_var NewSketch() const {
    const double origin[] = {0, 0, 5}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
    return VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  }
  static VekI2DLine_var AddLine(const VekISketch_var& sketch, const VekMathPoint2D& from,
                                const VekMathPoint2D& to) {
    const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
    return VekI2DWFFactory_var(sketch)->CreateLine(start, end);
  }
  VekISketch_var Draw(const Points& points) const {
    VekISketch_var sketch = NewSketch();
    for (std::size_t i = 1; i < points.size(); ++i) AddLine(sketch, points[i - 1], points[i]);
    return sketch;
  }
  VekISection_var Cut(const Points& profile, int unfolding, const VekMathVector& sight = {0, 1, 0}) {
    parameters->CreateSection(Draw(profile), unfolding != VekSectionAsDrawn, VekSectionAndBehind, sight,
                              parent, 0, nullptr, nullptr);
    VekISection_var section = parameters->GetSection();
    section->SetCurrentVersion();
    if (unfolding == VekSectionBridge) VekFields(section).SetInteger("BridgeView", 1);
    return section;
  }
};

void ExpectNear(const VekMathCoordinates& a, const VekMathCoordinates& b) {
  EXPECT_NEAR(a.GetX(), b.GetX(), 1e-9);
  EXPECT_NEAR(a.GetY(), b.GetY(), 1e-9);
  EXPECT_NEAR(a.GetZ(), b.GetZ(), 1e-9);
}

}  // namespace

// ---- Sections ----

TEST_F(ViewRequestTest, SegmentsLieWhereTheViewShowsThem) {
  const Points kStep = {{0, 30}, {50, 30}, {50, 10}, {100, 10}};
  const Points kBent = {{0, 0}, {30, 0}, {60, 40}, {60, 70}};  // 30, 50 and 30 long
  const Points kBack = {{0, 0}, {50, 0}, {20, 40}};            // turns by more than a right angle
  struct {
    const char* name;
    Points profile;
    int unfolding;
    std::vector<VekMathPoint> shown;  // ends of the segments, one after the other
    std::vector<VekMathVector> sight;
    std::vector<bool> cuts;
  } cases[] = {
      {"straight", {{0, 30}, {100, 30}}, 0, {{0, 30, 5}, {100, 30, 5}}, {{0, 1, 0}}, {true}},
      {"straight, to be unfolded", {{0, 0}, {30, 40}}, 1, {{0, 0, 5}, {30, 40, 5}}, {{-0.8, 0.6, 0}}, {true}},
      {"stepped",
       kStep,
       0,
       {{0, 30, 5}, {50, 30, 5}, {50, 10, 5}, {100, 10, 5}},
       {{0, 1, 0}, {0, 1, 0}, {0, 1, 0}},
       {true, false, true}},
      {"stepped, unfolded",
       kStep,
       1,
       {{0, 30, 5}, {50, 30, 5}, {70, 30, 5}, {120, 30, 5}},
       {{0, 1, 0}, {1, 0, 0}, {0, 1, 0}},
       {true, true, true}},
      {"aligned",
       kBent,
       1,
       {{0, 0, 5}, {30, 0, 5}, {80, 0, 5}, {110, 0, 5}},
       {{0, 1, 0}, {-0.8, 0.6, 0}, {-1, 0, 0}},
       {true, true, true}},
      {"aligned, turning back",
       kBack,
       1,
       {{0, 0, 5}, {50, 0, 5}, {100, 0, 5}},
       {{0, 1, 0}, {-0.8, -0.6, 0}},
       {true, true}},
      {"bridge: along the view, from its origin on",
       {{50, 0}, {50, 40}, {80, 40}},
       2,
       {{7, 8, 9}, {47, 8, 9}, {77, 8, 9}},
       {{-1, 0, 0}, {0, 1, 0}},
       {true, true}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    view = drawing.AddView(200, 100, "Section", plane);
    parameters = view->GetGenerSpec();
    Cut(c.profile, c.unfolding, {-0.1, 1, 0});
    const ViewRequest request = ReadViewRequest(view);
    ASSERT_TRUE(request.section);
    const SectionProfile& section = *request.section;
    EXPECT_EQ(section.unfolding, c.unfolding);
    ASSERT_EQ(section.segments.size(), c.sight.size());
    for (std::size_t i = 0; i < section.segments.size(); ++i) {
      SCOPED_TRACE("segment " + std::to_string(i));
      const SectionSegment& segment = section.segments[i];
      ExpectNear(segment.start, VekMathPoint(c.profile[i].GetX(), c.profile[i].GetY(), 5));
      ExpectNear(segment.unfolding * segment.start, c.shown[i]);
      ExpectNear(segment.unfolding * segment.end, c.shown[i + 1]);
      ExpectNear(segment.sight, c.sight[i]);
      EXPECT_EQ(segment.cuts, c.cuts[i]);
      EXPECT_EQ(section.Find(segment.line), &segment);
    }
  }
}

TEST_F(ViewRequestTest, UnfoldedProfilesHaveNoBendWhereTheyRunStraightOn) {
  VekISection_var section = Cut({{0, 0}, {0, 20}, {30, 20}, {40, 20}, {50, 20}}, VekSectionUnfolded);
  const SectionProfile profile = *ReadViewRequest(view).section;
  ASSERT_EQ(profile.segments.size(), 2u);
  ExpectNear(profile.segments[1].unfolding * profile.segments[1].end, VekMathPoint(0, 70, 5));
  VekListValVekI2DWFGeometry_var lines;
  section->GetSketch()->GetComponents("VekI2DLine", lines);
  ASSERT_EQ(lines.Size(), 4);
  EXPECT_EQ(profile.Find(lines[1]), &profile.segments[0]);
  for (int i : {2, 3, 4}) EXPECT_EQ(profile.Find(lines[i]), &profile.segments[1]);
}

// They did not know bridge views: the first segment stays where it is.
TEST_F(ViewRequestTest, OlderSectionsKeepTheirFirstSegment) {
  VekISection_var section = Cut({{50, 0}, {50, 40}, {80, 80}}, VekSectionBridge);
  VekFields(section).SetInteger("Version", 0);
  const SectionProfile profile = *ReadViewRequest(view).section;
  ASSERT_EQ(profile.segments.size(), 2u);
  EXPECT_TRUE(profile.segments[0].unfolding.IsIdentity());
  ExpectNear(profile.segments[1].unfolding * profile.segments[1].start, VekMathPoint(50, 40, 5));
  ExpectNear(profile.segments[1].unfolding * profile.segments[1].end, VekMathPoint(100, 40, 5));
}

TEST_F(ViewRequestTest, SectionsThatCannotBeReadHaveNoSegments) {
  EXPECT_FALSE(ReadViewRequest(view).section);
  Cut({}, VekSectionUnfolded);
  const SectionProfile empty = *ReadViewRequest(view).section;
  EXPECT_TRUE(empty.segments.empty());
  EXPECT_TRUE(empty.GetPoints().empty());
  EXPECT_FALSE(empty.depth);
}

TEST_F(ViewRequestTest, SectionsTellHowFarTheyReach) {
  VekISection_var section = Cut({{10, 20}, {60, 20}}, VekSectionAsDrawn);
  const SectionProfile partial = *ReadViewRequest(view).section;
  EXPECT_FALSE(partial.spansModel);
  EXPECT_FALSE(partial.depth);
  section->SetBoundingBoxDependent(true);
  VekFields(section).SetDouble("SectionDepth", 12);
  const SectionProfile whole = *ReadViewRequest(view).section;
  EXPECT_TRUE(whole.spansModel);
  EXPECT_EQ(whole.depth, 12);
  EXPECT_LT(whole.segments[0].start.GetX(), partial.segments[0].start.GetX());
}

// ---- Regions ----

TEST_F(ViewRequestTest, RegionsAreReadFromWhatWasDrawn) {
  const VekMathPoint2D a(0, 0), b(40, 0), c(40, 30), d(0, 30);
  using Lines = std::vector<std::pair<VekMathPoint2D, VekMathPoint2D>>;
  struct {
    const char* name;
    Lines lines;
    std::size_t corners;
    bool isClosedByUs;
  } cases[] = {
      {"closed", {{a, b}, {b, c}, {c, d}, {d, a}}, 4, false},
      {"open at the end", {{a, b}, {b, c}, {c, d}}, 4, true},
      {"some drawn backwards", {{b, a}, {b, c}, {d, c}, {d, a}}, 4, false},
      {"a gap inside", {{a, b}, {c, d}, {d, a}}, 0, false},
      {"one line", {{a, b}}, 0, false},
      {"there and back", {{a, b}, {b, a}}, 0, false},
      {"nothing", {}, 0, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekISketch_var sketch = NewSketch();
    for (const auto& [from, to] : c.lines) AddLine(sketch, from, to);
    for (ViewRegion::Side side : {ViewRegion::kInside, ViewRegion::kOutside}) {
      const ViewRegion region = ReadRegion(sketch, side);
      ASSERT_EQ(region.corners.size(), c.corners);
      EXPECT_EQ(region.IsEmpty(), c.corners == 0);
      EXPECT_EQ(region.Keeps({35, 5}), region.IsEmpty() || side == ViewRegion::kInside);
      EXPECT_EQ(region.Keeps({5, 25}), region.IsEmpty() || side == ViewRegion::kInside);
      EXPECT_EQ(region.Keeps({45, 5}), region.IsEmpty() || side == ViewRegion::kOutside);
      ASSERT_EQ(region.elements.size(), c.corners);
      EXPECT_EQ(c.corners && !region.elements.back(), c.isClosedByUs);
    }
  }
  EXPECT_TRUE(ReadRegion(nullptr, ViewRegion::kInside).IsEmpty());
}

TEST_F(ViewRequestTest, DetailsAndBreakoutsTellTheirRegions) {
  VekISketch_var circle = NewSketch();
  const double center[] = {10, 20};
  VekI2DWFFactory_var(circle)->CreateCircle(center, 5);
  parameters->CreateClipping(circle, parent, 0);
  AddBreakout(view, NewRectangle(drawing.document, 0, 0, 40, 30), 0, 10);
  AddBreakout(view, NewRectangle(drawing.document, 50, 0, 60, 30), 0, 10);
  const ViewRequest request = ReadViewRequest(view);
  ASSERT_TRUE(request.detail);
  EXPECT_FALSE(request.detail->isQuick);
  const ViewRegion& region = request.detail->region;
  EXPECT_TRUE(region.IsCircle());
  EXPECT_TRUE(region.Keeps({10, 24}));
  EXPECT_FALSE(region.Keeps({14, 24}));
  ExpectNear(region.plane.Eval(region.center.GetX(), region.center.GetY()), VekMathPoint(10, 20, 5));
  ASSERT_EQ(request.breakouts.size(), 2u);
  EXPECT_FALSE(request.breakouts[1].region.Keeps({55, 5}));
  EXPECT_TRUE(request.breakouts[1].region.Keeps({5, 5}));
  ExpectNear(request.breakouts[1].direction, VekMathVector(0, 0, 1));
  EXPECT_TRUE(request.CutsBodies());
  EXPECT_FALSE(ReadViewRequest(parent).CutsBodies());
}

TEST_F(ViewRequestTest, BreaksAreReadAllOrNone) {
  const VekISketch_var sketch = NewSketch();
  auto draw = [&](const Points& chain) {
    VekListValVekISpecObject_var lines;
    for (std::size_t i = 1; i < chain.size(); ++i) lines.Append(AddLine(sketch, chain[i - 1], chain[i]));
    return lines;
  };
  const Points kZigZag = {{0, 10}, {20, 12}, {40, 8}}, kLine = {{0, 30}, {40, 30}};
  const double up[] = {0, 1};
  parameters->CreateBreak(sketch, up, draw(kZigZag), draw(kLine));
  const VekListValVekISpecObject_var lines = VekFields(parameters->GetBreakView()).GetFeatures("BrokenLn");
  VekIDrwBrokenLines_var(lines[1])->SetGapSize(8);
  const BreaksRequest request = *ReadViewRequest(view).breaks;
  ASSERT_EQ(request.breaks.size(), 1u);
  EXPECT_EQ(request.direction.GetY(), 1);
  EXPECT_EQ(request.breaks[0].first, kZigZag);
  EXPECT_EQ(request.breaks[0].second, kLine);
  EXPECT_EQ(request.breaks[0].gap, 8);
  parameters->CreateBreak(sketch, up, draw(kLine), draw(kLine));
  EXPECT_EQ(ReadViewRequest(view).breaks->breaks.size(), 2u);
  VekIDrwBrokenLines_var(lines[1])->SetSketchElements(draw(kLine), {});
  EXPECT_TRUE(ReadViewRequest(view).breaks->breaks.empty()) << "half of them would leave out the wrong part";
}
