// Constraints of a part: what they drive and measure, and where their dimensions lie.
#include "platform/annotation/constraints.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/threads.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/representations.h"

namespace {

const VekMathPlane kFromAbove, kFromFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

VekIDimCst_var Find(VekISpecObject* feature, const char* attribute) {
  VekListValVekISpecObject_var constraints;
  VekIDescendants_var(feature)->GetAllChildren(VekIDimCst::ClassName(), constraints);
  for (const VekISpecObject_var& constraint : constraints)
    if (VekFields(constraint).GetString("Drives") == attribute) return constraint;
  return nullptr;
}
double ValueOf(const VekIDimCst_var& constraint) {
  const VekIParmAsStored_var value = constraint ? constraint->GetValueParameter() : VekBaseUnknown_var();
  return value ? value->GetStoredValue() : -1;
}
VekUnicodeString ModeOf(const VekIDimCst_var& constraint) {
  VekUnicodeString mode;
  constraint->GetMode(mode);
  return mode;
}

struct Constraints : testing::Test {
  Bracket bracket;  // a plate of 100 × 60 × 10 with its corner in the origin
  VekBaseUnknown_var Face(double x, double y, double z) const {
    return VekPartServices::PickFace(bracket.body, {x, y, z});
  }
  VekIDimCst_var Add(const VekConstraintDefinition& definition) const {
    return VekCreateConstraint(bracket.holes, definition);
  }
  // The dimensions of a feature, seen from these sides.
  static VekDimSolution Solve(VekISpecObject* feature, const std::vector<VekMathPlane>& supports) {
    VekDimContext context;
    context.SetSupports(static_cast<int>(supports.size()), supports.data());
    VekDimSolution solution(context, nullptr);
    VekIDimVisualization_var(feature)->BuildThreadDimensions(solution);
    return solution;
  }
};

// Every value of a feature has its constraint, which lies where the value can be seen.
TEST_F(Constraints, ShowTheValuesOfFeatures) {
  const Bolt bolt;
  struct {
    const VekISpecObject_var& feature;
    const char* value;
    double stored;
    std::vector<int> supports;  // 1 from above, 2 from the front
    VekMathPoint from, to;      // what is measured in the last of them
  } cases[] = {
      {bracket.plate, "Length", 10, {2}, {0, 30, 0}, {0, 30, 10}},
      {bracket.boss, "Length", 15, {2}, {100, 30, 10}, {84, 30, 25}},
      {bracket.pocket, "Depth", 4, {2}, {0, 30, 10}, {20, 30, 6}},
      {bracket.hole, "Diameter", 6.6, {1, 2}, {6.7, 10, 0}, {13.3, 10, 0}},
      {bracket.tappedHole, "Depth", 20, {2}, {76.25, 30, 25}, {76.25, 30, 5}},
      {bracket.tappedHole, "ThreadDiameter", 10, {1, 2}, {67, 30, 25}, {77, 30, 25}},
      {bracket.tappedHole, "ThreadDepth", 16, {2}, {76.25, 30, 25}, {76.25, 30, 9}},
      {bracket.corners, "Radius", 8, {1}, {8, 8, 5}, {8 - std::sqrt(32), 8 - std::sqrt(32), 5}},
      {bracket.bossFillet, "Radius", 2, {2}, {86, 30, 12}, {86 - std::sqrt(2), 30, 12 - std::sqrt(2)}},
      {bolt.shaft, "Length", -25, {2}, {3, 0, 0}, {3, 0, -25}},
      {bolt.thread, "ThreadDiameter", 6, {1, 2}, {-3, 0, -25}, {3, 0, -25}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.feature->GetDisplayName().ToStdString() + " " + c.value);
    const VekIDimCst_var constraint = Find(c.feature, c.value);
    ASSERT_TRUE(constraint);
    EXPECT_NEAR(c.stored, ValueOf(constraint), 1e-9);
    EXPECT_EQ(VekCstVal_Mode_Driving, ModeOf(constraint));
    EXPECT_TRUE(VekISpecObject_var(constraint)->GetFather() == c.feature);

    const VekDimSolution solution = Solve(c.feature, {kFromAbove, kFromFront});
    VekRawCollint supports;
    solution.GetListIndex(supports);
    std::vector<int> found;
    VekMathPoint from, to;
    for (int i = 0; i < solution.GetDimMathCount(); ++i) {
      VekIDimCst_var behind;
      VekBaseUnknown_var e1, e2, e3;
      solution.GetDimMath(i)->GetElements(behind, e1, e2, e3);
      if (!(behind == constraint)) continue;
      found.push_back(supports[i + 1]);
      solution.GetDimMath(i)->GetMeasuredPoints(from, to);
    }
    EXPECT_EQ(c.supports, found);
    // Seen in its plane; how deep it lies doesn't matter.
    for (const auto& [expected, point] : {std::pair(c.from, from), std::pair(c.to, to)}) {
      EXPECT_NEAR(expected.GetX(), point.GetX(), 1e-3);
      EXPECT_NEAR(found.back() == 1 ? expected.GetY() : expected.GetZ(),
                  found.back() == 1 ? point.GetY() : point.GetZ(), 1e-3);
    }
  }
  EXPECT_FALSE(Find(bracket.tappedHole, "Diameter")) << "what was drilled for a thread is no size of its own";
}

TEST_F(Constraints, CountAnEdgeOnceThatWasPickedTwice) {
  const VekISpecObject_var rim =
      bracket.factory->CreateFillet({VekPartServices::PickEdge(bracket.body, {84, 30, 25}),
                                     VekPartServices::PickEdge(bracket.body, {60, 30, 25})},
                                    1);
  bracket.Update();
  EXPECT_EQ(1, VekCountPlaces(Find(rim, "Radius")));
  EXPECT_EQ(4, VekCountPlaces(Find(bracket.corners, "Radius")));
  bracket.factory->CreatePocket(ExampleSketch(bracket, 10).AddRectangle(-1, -1, 9, 9), 10);
  bracket.Update();
  EXPECT_EQ(3, VekCountPlaces(Find(bracket.corners, "Radius"))) << "one was cut off";
}

// Only what stands there counts: copies beside the part are none, nor are those of what is deactivated.
TEST(EqualPlaces, AreThoseOfAllPatterns) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 40), 8);
  const VekISpecObject_var hole =
      plate.factory->CreateHole(plate.body, {10, 10, 8}, VekMathDirection(0, 0, -1), 4, 0);
  ExampleSketch circle(plate, 8);
  const VekISpecObject_var sketch = static_cast<VekISketch*>(circle.AddCircle(10, 30, 3).AddSizes()),
                           pocket = plate.factory->CreatePocket(circle, 2);
  const VekISpecObject_var row = plate.factory->CreatePattern(hole, {{20, 0, 0}, 4}),
                           other = plate.factory->CreatePattern(hole, {{0, 7, 0}, 2});
  plate.factory->CreatePattern(pocket, {{30, 0, 0}, 5});
  plate.Update();
  const VekIDimCst_var ofHole = Find(hole, "Diameter"), ofProfile = VekListConstraints(sketch)[1];
  EXPECT_EQ(5, VekCountPlaces(ofHole));
  EXPECT_EQ(4, VekCountPlaces(ofProfile)) << "the last one would stand beside the plate";
  const struct {
    VekISpecObject_var feature;
    int left;
  } cases[] = {{row, 2}, {other, 1}};
  for (const auto& c : cases) {
    VekPartServices::SetActive(c.feature, false);
    plate.Update();
    EXPECT_EQ(c.left, VekCountPlaces(ofHole));
  }
  VekPartServices::SetActive(row, true);
  VekPartServices::SetActive(hole, false);
  plate.Update();
  EXPECT_FALSE(VekIBRepAccess_var(VekPartServices::PickFace(plate.body, {32, 10, 4}))->GetFeature() == hole)
      << "its copies go with it";
}

TEST_F(Constraints, DriveTheirFeature) {
  const VekIDimCst_var thickness = Find(bracket.plate, "Length"), depth = Find(bracket.tappedHole, "Depth");
  EXPECT_EQ(S_OK, VekICkeParm_var(thickness->GetValueParameter())->SetValue(0.02));
  bracket.Update();
  VekMathBox box;
  bracket.GetBody()->GetBoundingBox(box);
  EXPECT_NEAR(35, box.GetZMax(), 1e-3) << "the boss stands on the plate";
  EXPECT_EQ(20, ValueOf(thickness));

  // A value is itself, whatever its number.
  VekFields(bracket.plate).SetDouble("Length", 10);
  const VekIPrtThreadStandard_var thread = bracket.tappedHole;
  EXPECT_TRUE(thread->GetParameter() == Find(bracket.tappedHole, "ThreadDiameter")->GetValueParameter());
  EXPECT_FALSE(thread->GetParameter() == thickness->GetValueParameter());
  EXPECT_TRUE(thickness->GetValueParameter() == thickness->GetValueParameter());

  VekUnicodeString name;
  thread->GetParameter()->SetValue(0.012);
  thread->GetText(name);
  EXPECT_EQ("M12", name);

  double lower = 0, upper = 0;
  EXPECT_FALSE(VekIParmTolerance_var(depth->GetValueParameter())->HasTolerance());
  VekSetTolerance(depth, -0.1, 0.2);
  ASSERT_EQ(S_OK, VekIParmTolerance_var(depth->GetValueParameter())->GetTolerance(lower, upper));
  EXPECT_EQ(-0.1, lower);
  EXPECT_EQ(0.2, upper);

  EXPECT_EQ(0, VekIMechanicalProperties_var(depth)->IsDeactivated());
  VekPartServices::SetActive(VekISpecObject_var(depth), false);
  EXPECT_EQ(1, VekIMechanicalProperties_var(depth)->IsDeactivated());
}

// Beside it the view shows nothing, and would leave the size out.
TEST(ThreadsOfBolts, AreMeasuredAtTheOutline) {
  Bolt bolt;
  for (const double diameter : {5, 8}) {
    VekFields(bolt.thread).SetDouble("ThreadDiameter", diameter);
    bolt.Update();
    VekDimMath math;
    VekMathPoint from, to;
    ASSERT_TRUE(VekSolveConstraint(Find(bolt.thread, "ThreadDiameter"), kFromFront, math));
    math.GetMeasuredPoints(from, to);
    EXPECT_NEAR(6, from.DistanceTo(to), 1e-6);
  }
}

TEST_F(Constraints, MeasureWhatStandsThere) {
  struct {
    const char* what;
    VekConstraintDefinition definition;
    double value;
    std::vector<int> supports;
    double length;  // of the dimension line
  } cases[] = {
      {"width", {.first = Face(0, 30, 5), .second = Face(100, 30, 5)}, 100, {1, 2}, 100},
      {"place of a hole", {.first = Face(0, 30, 5), .second = Face(13.3, 10, 5)}, 10, {1, 2}, 10},
      {"depth", {.first = Face(76.25, 30, 15), .second = Face(72, 30, 5)}, 20, {2}, 20},
      {"depth from below", {.first = Face(72, 30, 5), .second = Face(76.25, 30, 15)}, 20, {2}, 20},
      {"holes apart", {.first = Face(13.3, 10, 5), .second = Face(13.3, 50, 5)}, 40, {1}, 40},
      {"hole",
       {.type = VekCstCylinder, .first = Face(13.3, 10, 5), .isDiameter = true, .alongAxis = true},
       6.6,
       {1, 2},
       6.6},
      // From the side a cylinder shows both of its edges.
      {"radius of a cylinder", {.type = VekCstCylinder, .first = Face(13.3, 10, 5)}, 3.3, {1, 2}, 6.6},
      {"radius", {.type = VekCstRadius, .first = Face(13.3, 10, 5)}, 3.3, {1}, 3.3},
      {"corner", {.type = VekCstAngle, .first = Face(50, 0, 5), .second = Face(0, 30, 5)}, 90, {1}, -1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const VekIDimCst_var constraint = Add(c.definition);
    EXPECT_NEAR(c.value, ValueOf(constraint), 1e-6);
    EXPECT_EQ(VekCstVal_Mode_Measured, ModeOf(constraint));
    EXPECT_TRUE(FAILED(VekICkeParm_var(constraint->GetValueParameter())->SetValue(1)));
    const VekDimSolution solution = Solve(bracket.holes, {kFromAbove, kFromFront});
    VekRawCollint supports;
    solution.GetListIndex(supports);
    EXPECT_EQ(c.supports, std::vector<int>(supports.begin(), supports.end()));
    ASSERT_GT(solution.GetDimMathCount(), 0);
    VekMathPoint start, end, middle;
    solution.GetDimMath(0)->GetDimLinePoints(start, end);
    solution.GetDimMath(0)->GetDimLineMiddle(middle);
    if (c.length > 0) {
      EXPECT_NEAR(c.length, start.DistanceTo(end), 1e-6);
    }
    EXPECT_NEAR(0, middle.DistanceTo(start + (end - start) * 0.5), 1e-9);
    EXPECT_FALSE(solution.GetDimMath(solution.GetDimMathCount()));
    VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(constraint));
  }
  // What runs towards a face has no distance from it.
  EXPECT_EQ(-1, ValueOf(Add({.first = Face(50, 0, 5), .second = Face(0, 30, 5)})));
  VekDibProtectedServices::DeleteSpecAndConnection(VekListConstraints(bracket.holes)[1]);
  EXPECT_FALSE(Add({}));
  EXPECT_FALSE(VekIDimVisualization_var(bracket.holes)) << "no constraints, no dimensions";
}

TEST_F(Constraints, FollowTheGeometry) {
  const VekIDimCst_var height = Add({.first = Face(50, 30, 0), .second = Face(72, 38, 25)}),
                       floor = Add({.first = Face(50, 30, 0), .second = Face(35, 30, 6)});
  EXPECT_NEAR(25, ValueOf(height), 1e-6);
  EXPECT_NEAR(6, ValueOf(floor), 1e-6);
  VekFields(bracket.boss).SetDouble("Length", 18);
  VekPartServices::SetActive(bracket.pocket, false);
  bracket.Update();
  EXPECT_NEAR(28, ValueOf(height), 1e-6);
  EXPECT_FALSE(floor->GetValueParameter()) << "the floor is gone";
}

// Nothing solves them: they tell what was drawn, and pads hand them out with their own.
TEST_F(Constraints, OfSketchesTellWhatWasDrawn) {
  VekListValVekISpecObject_var sketches, constraints;
  VekListValVekI2DWFGeometry_var lines;
  VekIShapeFeatureProperties_var(bracket.plate)->GetBaseFeatures(sketches);
  const VekISpecObject_var sketch = sketches[1];
  VekISketch_var(sketch)->GetComponents(VekI2DLine::ClassName(), lines);
  const VekIDimCst_var width = VekCreateConstraint(sketch, {.first = lines[2], .second = lines[4]});
  EXPECT_NEAR(100, ValueOf(width), 1e-6);
  EXPECT_EQ(VekCstVal_Mode_Driving, ModeOf(width));

  VekIDescendants_var(bracket.plate)->GetAllChildren(VekIDimCst::ClassName(), constraints);
  EXPECT_TRUE(constraints.Locate(VekISpecObject_var(width)));
  const VekDimSolution solution = Solve(bracket.plate, {kFromAbove});
  ASSERT_GT(solution.GetDimMathCount(), 0);
  VekIDimCst_var behind;
  VekBaseUnknown_var e1, e2, e3;
  solution.GetDimMath(solution.GetDimMathCount() - 1)->GetElements(behind, e1, e2, e3);
  EXPECT_TRUE(behind == width);

  // The edges that were raised on the line lead from it to what views show.
  VekListValVekBaseUnknown_var names;
  VekITerTechRes_var(sketch)->GetBRepAccesses(lines[1], names);
  VekListPtrVekEdge edges;
  for (const VekIBRepAccess_var name : names) name->GetEdges(edges);
  EXPECT_EQ(4, edges.Size());
}

// Neither the middle of a bore nor that of a line counts, but where the two come nearest.
TEST(SlantingLines, AreAsFarApartAsTheyCome) {
  ExamplePart block("Block");
  const ExampleSketch corners = ExampleSketch(block, 0).AddPolygon({{0, 0}, {100, 0}, {80, 60}, {0, 60}});
  const VekISpecObject_var pad = block.factory->CreatePad(corners, 50);
  block.factory->CreateHole(block.body, {0, 30, 10}, VekMathDirection(1, 0, 0), 8, 0);
  block.factory->CreateHole(block.body, {20, 0, 35}, VekMathDirection(1, 2, 0), 6, 30);
  block.Update();
  const VekBaseUnknown_var level = VekPartServices::PickFace(block.body, {1, 30, 14}),
                           slanting = VekPartServices::PickFace(block.body, {21, 2, 38});
  EXPECT_NEAR(25, ValueOf(VekCreateConstraint(pad, {.first = level, .second = slanting})), 1e-6);
  VekListValVekISpecObject_var sketches;
  VekListValVekI2DWFGeometry_var lines;
  VekIShapeFeatureProperties_var(pad)->GetBaseFeatures(sketches);
  VekISketch_var(sketches[1])->GetComponents(VekI2DLine::ClassName(), lines);
  EXPECT_NEAR(0, ValueOf(VekCreateConstraint(sketches[1], {.first = lines[2], .second = lines[4]})), 1e-6);
}

// Where a bore begins or ends aslant, its axis counts as far as the part does.
TEST(SlantingBores, HaveAnglesWithFaces) {
  ExamplePart block("Block");
  const VekISpecObject_var pad =
      block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 80, 40), 40);
  block.factory->CreateHole(block.body, {20, 20, 40}, VekMathDirection(1, 0, -2), 10, 0);
  block.Update();
  const VekIDimCst_var angle =
      VekCreateConstraint(pad, {.type = VekCstAngle,
                                .first = VekPartServices::PickFace(block.body, {34.6, 20, 22}),
                                .second = VekPartServices::PickFace(block.body, {60, 20, 40})});
  EXPECT_NEAR(std::atan(2) * 180 / VekPI, ValueOf(angle), 1e-6);
  VekDimMath math;
  ASSERT_TRUE(VekSolveConstraint(angle, kFromFront, math));
  VekMathPoint onAxis, onTop;
  math.GetMeasuredPoints(onAxis, onTop);
  EXPECT_NEAR(0, onAxis.GetZ(), 1e-6);
  EXPECT_NEAR(40, onAxis.GetX(), 1e-6);
}

// The sketch of a slit reaches into a bore, and beyond the part on the other side.
TEST(SlitPart, IsMeasuredWhereItsSlitShows) {
  ExamplePart part("Clamp");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 50, 30).AddCircle(15, 15, 10), 8);
  const VekISketch_var slit = static_cast<VekISketch*>(ExampleSketch(part, 8).AddRectangle(15, 14, 80, 16));
  part.factory->CreatePocket(slit, 8);
  part.Update();
  VekListValVekI2DWFGeometry_var sides;
  slit->GetComponents(VekI2DLine::ClassName(), sides);
  const VekIDimCst_var width =
      VekCreateConstraint(VekISpecObject_var(slit), {.first = sides[1], .second = sides[3]});
  VekDimMath math;
  ASSERT_TRUE(VekSolveConstraint(width, kFromAbove, math));
  VekMathPoint from, to;
  math.GetMeasuredPoints(from, to);
  EXPECT_NEAR(50, from.GetX(), 1e-3);
  EXPECT_NEAR(50, to.GetX(), 1e-3);
  EXPECT_NEAR(2, ValueOf(width), 1e-9);
}

// A plate of 40 × 20 × 5 that stands askew, with a boss of ⌀8 × 6 and a hole of ⌀4, 3 deep.
struct TiltedPlate : ExamplePart {
  TiltedPlate() : ExamplePart("Plate") {
    const double corners[][2] = {{0, 0}, {40, 0}, {40, 20}, {0, 20}}, center[2] = {10, 10};
    const VekISketch_var profile = Sketch(0), foot = Sketch(5);
    for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[(i + 1) % 4]);
    VekI2DWFFactory_var(foot)->CreateCircle(center, 4);
    plate = factory->CreatePad(profile, 5);
    factory->CreatePad(foot, 6);
    factory->CreateHole(body, At(30, 10, 5), -normal, 4, 3);
    Update();
  }
  VekISketch_var Sketch(double height) const {
    return factory->CreateSketch(body, VekMathPlane(At(0, 0, height), up, VekMathVector(0, 1, 0)));
  }
  VekMathPoint At(double x, double y, double z) const {
    return VekMathPoint() + up * x + VekMathVector(0, 1, 0) * y + normal * z;
  }
  double Measure(const VekMathPoint& from, const VekMathPoint& to) const {
    return ValueOf(VekCreateConstraint(part, {.first = VekPartServices::PickFace(body, from),
                                              .second = VekPartServices::PickFace(body, to)}));
  }
  const double slope = VekPI / 6;
  const VekMathVector up{std::cos(slope), 0, std::sin(slope)}, normal{-std::sin(slope), 0, std::cos(slope)};
  VekISpecObject_var plate;
};

// Its dimensions begin at its corners, not at those of its box.
TEST(TiltedPart, IsMeasuredAtItsCorners) {
  TiltedPlate tilted;
  VekDimMath math;
  ASSERT_TRUE(VekSolveConstraint(Find(tilted.plate, "Length"), kFromFront, math));
  VekMathPoint from, to;
  math.GetMeasuredPoints(from, to);
  const double along = (from - VekMathPoint()) * tilted.up;
  EXPECT_NEAR(along > 20 ? 40 : 0, along, 1e-3);
  EXPECT_NEAR(0, (from - VekMathPoint()) * tilted.normal, 1e-3);
  EXPECT_NEAR(5, (to - VekMathPoint()) * tilted.normal, 1e-3);

  const VekMathPoint top = tilted.At(20, 10, 5), foot = tilted.At(20, 10, 0), onBoss = tilted.At(14, 10, 8),
                     inHole = tilted.At(32, 10, 4);
  EXPECT_NEAR(6, tilted.Measure(top, onBoss), 1e-3);
  EXPECT_NEAR(11, tilted.Measure(foot, onBoss), 1e-3);
  EXPECT_NEAR(3, tilted.Measure(top, inHole), 1e-3);
  tilted.factory->CreatePad(ExampleSketch(tilted, -10).AddRectangle(-10, 0, 0, 20), 2);
  tilted.Update();
  EXPECT_EQ(-1, tilted.Measure({-10, 10, -9}, inHole)) << "the hole is aslant";
  const VekIDimCst_var bore = VekCreateConstraint(
      tilted.part,
      {.type = VekCstCylinder, .first = VekPartServices::PickFace(tilted.body, inHole), .isDiameter = true});
  ASSERT_TRUE(VekSolveConstraint(bore, kFromFront, math));
  math.GetMeasuredPoints(from, to);
  const double depth = 5 - (from - VekMathPoint()) * tilted.normal;
  EXPECT_NEAR(depth < 1.5 ? 0 : 3, depth, 1e-3) << "where the hole ends";
}

// What was built on the end of a pad may cover it: its length is still that of the part.
TEST(CoveredEnds, LeaveLengthsAsTheyWere) {
  struct {
    const char* what;
    std::vector<std::pair<double, double>> steps;  // radius and length of pads, one on the other
    bool endsLast;                                 // each grows towards the one that is there already
  } cases[] = {{"shoulder", {{10, 40}, {20, 15}, {10, 60}}, false},
               {"one outline", {{10, 20}, {10, 15}}, false},
               {"built from the far end", {{10, 20}, {20, 15}, {10, 5}}, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ExamplePart part("Shaft");
    std::vector<VekISpecObject_var> pads;
    double height = 0;
    for (const auto& [radius, length] : c.steps) {
      if (c.endsLast) height -= length;
      pads.push_back(part.factory->CreatePad(ExampleSketch(part, height).AddCircle(0, 0, radius), length));
      if (!c.endsLast) height += length;
    }
    part.Update();
    for (std::size_t i = 0; i < pads.size(); ++i) {
      VekDimMath math;
      ASSERT_TRUE(VekSolveConstraint(Find(pads[i], "Length"), kFromFront, math)) << i;
      VekMathPoint from, to;
      math.GetMeasuredPoints(from, to);
      EXPECT_NEAR(c.steps[i].second, std::abs(to.GetZ() - from.GetZ()), 1e-3) << i;
    }
  }
}

TEST(CoveredEnds, AreFoundOnWhateverCoversThem) {
  ExamplePart part("Frame");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 5, 30), 30);
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 50, 30), 12);
  part.factory->CreatePad(ExampleSketch(part, 30).AddRectangle(0, 0, 50, 30), -5);
  const VekISpecObject_var pillar = part.factory->CreatePad(ExampleSketch(part, 12).AddCircle(40, 15, 3), 13),
                           pocket = part.factory->CreatePocket(
                               ExampleSketch(part, 12).AddRectangle(10, 5, 30, 25), 4),
                           undercut = part.factory->CreatePocket(
                               ExampleSketch(part, 8).AddRectangle(9, 4, 31, 26), 2);
  part.Update();
  const struct {
    const VekISpecObject_var& feature;
    const char* value;
    double from, to;
  } cases[] = {{pillar, "Length", 12, 25}, {pocket, "Depth", 12, 8}, {undercut, "Depth", 8, 6}};
  for (const auto& c : cases) {
    VekDimMath math;
    ASSERT_TRUE(VekSolveConstraint(Find(c.feature, c.value), kFromFront, math)) << c.to;
    VekMathPoint from, to;
    math.GetMeasuredPoints(from, to);
    EXPECT_NEAR(c.from, from.GetZ(), 1e-3);
    EXPECT_NEAR(c.to, to.GetZ(), 1e-3);
  }
}

// Beyond that nothing is left as high as the shaft.
TEST(CoveredEnds, OfFlatsLieWhereTheFlatBegins) {
  ExamplePart part("Shaft");
  part.factory->CreatePad(ExampleSketch(part, 0).AddCircle(0, 0, 6), 40);
  const VekMathPlane tangent({0, -6, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const VekISketch_var sketch = part.factory->CreateSketch(part.body, tangent);
  const double corners[][2] = {{-10, 25}, {10, 25}, {10, 50}, {-10, 50}};
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[(i + 1) % 4]);
  const VekISpecObject_var flat = part.factory->CreatePocket(sketch, 1.5);
  part.Update();
  VekDimMath math;
  const VekMathPlane fromSide({}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  ASSERT_TRUE(VekSolveConstraint(Find(flat, "Depth"), fromSide, math));
  VekMathPoint from, to;
  math.GetMeasuredPoints(from, to);
  EXPECT_NEAR(25, from.GetZ(), 1e-6);
  EXPECT_NEAR(40, to.GetZ(), 1e-6);
}

TEST(CoveredEnds, AreNoneWherePocketsGoThrough) {
  ExamplePart part("Plate");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 50, 30), 8);
  const VekISpecObject_var slot =
      part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(10, 10, 20, 20), 8);
  part.Update();
  VekDimMath math;
  EXPECT_FALSE(VekSolveConstraint(Find(slot, "Depth"), kFromFront, math));
}

TEST_F(Constraints, ShowThemselvesInSpace) {
  struct {
    const char* what;
    VekIDimCst_var constraint;
    const char* text;
    std::size_t lines;
  } cases[] = {{"thickness", Find(bracket.plate, "Length"), "10", 3},
               {"hole", Find(bracket.hole, "Diameter"), "\u23006.6", 1},
               {"corner", Find(bracket.corners, "Radius"), "R8", 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const VekI3DGeoVisu_var look = c.constraint;
    ASSERT_TRUE(look);
    const auto* rep = dynamic_cast<Vek3DLeafRep*>(look->GetRep());
    ASSERT_TRUE(rep);
    ASSERT_EQ(c.lines + 1, rep->GetSize());
    const auto* text = dynamic_cast<Vek3DAnnotationTextGP*>(rep->GetGP(rep->GetSize() - 1));
    ASSERT_TRUE(text);
    EXPECT_EQ(c.text, text->GetText());
  }
}

// The dimension line stands clear of the body.
TEST_F(Constraints, KeepTheirLineOutsideOfTheBody) {
  Add({.first = Face(0, 30, 5), .second = Face(100, 30, 5)});
  VekDimSolution solution = Solve(bracket.holes, {kFromAbove});
  VekMathPoint start, end;
  solution.GetDimMath(0)->GetDimLinePoints(start, end);
  EXPECT_TRUE(start.GetY() < -9 || start.GetY() > 69) << start.GetY();
}

}  // namespace
