// Dimensions of a view, made from constraints and from what is drawn.
#include "platform/annotation/dimensions.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/annotation/dimension_figure.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/visualisation/objects.h"
#include "tests/support/drawings.h"

namespace {

struct Dimensions : testing::Test, DrawingFixture {
  Bracket bracket;
  VekIView_var top = AddView(100, 100, "Top");
  VekIDimCst_var width =
      VekCreateConstraint(bracket.holes, {.first = VekPartServices::PickFace(bracket.body, {0, 30, 5}),
                                          .second = VekPartServices::PickFace(bracket.body, {100, 30, 5})});

  VekDimSolution Solve(const VekMathPlane& support = {}) const {
    VekDimContext context;
    context.SetSupports(1, &support);
    VekDimSolution solution(context, bracket.part);
    VekIDimVisualization_var(bracket.holes)->BuildThreadDimensions(solution);
    return solution;
  }
  VekIDrwDimDimension_var Make() const {
    return VekIAnnFactory_var(top)->CreateDimensionFromConstraint(
        VekDimLength, Solve().GetDimRepresentation(0), bracket.plate, nullptr, nullptr, 0, {50, 80}, 1, {},
        nullptr);
  }
};

TEST_F(Dimensions, ShowInViewsThatFaceThem) {
  VekDimSolution solution = Solve();
  ASSERT_EQ(1, solution.GetDimMathCount());
  struct {
    const char* view;
    VekMathPlane plane;
    VekDrwDimStatus status;
  } cases[] = {
      {"from above", {}, VekDimGood},
      {"from below", {VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(1, 0, 0)}, VekDimGood},
      {"from the front", {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)}, VekDimHidden},
      {"along the width", {VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)}, VekDimHidden}};
  for (const auto& c : cases) {
    VekGenDimDescription description(solution.GetDimMath(0), AddView(0, 0, c.view, c.plane), bracket.plate,
                                     nullptr, {});
    EXPECT_EQ(c.status, description.GetStatus()) << c.view;
    EXPECT_EQ(VekDimLength, description.GetMode());
  }
}

TEST_F(Dimensions, RememberTheirConstraint) {
  VekIDrwDimDimension_var dimension = Make();
  ASSERT_TRUE(dimension);
  EXPECT_TRUE(dimension->GetConstraint() == width);
  EXPECT_EQ(100, VekFields(dimension).GetDouble("Value"));
  EXPECT_TRUE(VekFields(dimension).GetFeature("GenDimInfo"));
  EXPECT_EQ(1, top->GetDimensions().Size());

  // The format of the tolerance starts as sixteen blanks, also that of the value that is added.
  VekIDrwDimValue_var value = dimension->GetValue();
  VekUnicodeString name;
  value->GetMainComponent()->GetTolerance()->GetName(name);
  EXPECT_EQ(VekUnicodeString(std::string(16, ' ')), name);
  EXPECT_FALSE(value->GetDualComponent());
  value->AddComponent(nullptr);
  ASSERT_TRUE(value->GetDualComponent());
  value->GetDualComponent()->GetTolerance()->SetName("TOL_NUM2");
  value->GetDualComponent()->GetTolerance()->GetName(name);
  EXPECT_EQ("TOL_NUM2", name);

  VekIView_var other = AddView(0, 0, "Other");
  EXPECT_EQ(S_OK, VekIDrwDrwDimMdl_var(dimension)->ChangeView(VekIDftView_var(other)));
  EXPECT_EQ(0, top->GetDimensions().Size());
  EXPECT_TRUE(VekIDrwEltInView_var(dimension)->GetView() == other);

  VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(width));
  EXPECT_FALSE(dimension->GetConstraint());
}

// What is measured, and the dimension line: from the left to the right.
std::vector<double> EndsOf(const VekIDrwDimDimension_var& dimension) {
  const VekRawColldouble xy = VekFields(dimension).GetDoubles("Points");
  std::vector<double> ends;
  for (int i = 1; i <= xy.Size(); i += 2) ends.push_back(xy[i]);
  return ends;
}

TEST_F(Dimensions, FollowTheirConstraint) {
  const VekIDrwDimDimension_var dimension = Make();
  ASSERT_EQ((std::vector<double>{0, 100, 0, 100}), EndsOf(dimension));
  const double row = VekFields(dimension).GetDoubles("Points")[6];
  VekListValVekISpecObject_var sketches;
  VekListValVekI2DWFGeometry_var lines;
  VekIShapeFeatureProperties_var(bracket.plate)->GetBaseFeatures(sketches);
  VekISketch_var(sketches[1])->GetComponents(VekI2DLine::ClassName(), lines);
  const double corners[][2] = {{-20, 0}, {100, 0}, {100, 60}, {-20, 60}};
  for (int i = 0; i < 4; ++i) VekI2DLine_var(lines[i + 1])->SetEndPoints(corners[i], corners[(i + 1) % 4]);
  bracket.Update();

  EXPECT_EQ(S_OK, VekIDrwDimDimensionMdl_var(dimension)->Update());
  EXPECT_EQ(120, VekFields(dimension).GetDouble("Value"));
  EXPECT_EQ((std::vector<double>{-20, 100, -20, 100}), EndsOf(dimension));
  EXPECT_EQ(row, VekFields(dimension).GetDoubles("Points")[6]) << "the line stays in its row";

  // Another view shows it elsewhere: from behind.
  const VekIView_var back =
      AddView(0, 0, "Back", {VekMathPoint(0, 0, 0), VekMathVector(-1, 0, 0), VekMathVector(0, 0, 1)});
  VekIDrwDrwDimMdl_var(dimension)->ChangeView(VekIDftView_var(back));
  EXPECT_EQ((std::vector<double>{20, -100, 20, -100}), EndsOf(dimension));

  VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(width));
  EXPECT_TRUE(FAILED(VekIDrwDimDimensionMdl_var(dimension)->Update()));
  EXPECT_FALSE(VekFields(dimension).IsSet("Value")) << "an old value would be wrong";
}

TEST_F(Dimensions, AreDrawnInTheirColor) {
  const VekIDrwDimDimension_var dimension = Make();
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  VekIVisProperties_var(dimension)->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines);
  const VekRep* drawn = VekI2DGeoVisu_var(dimension)->GetRep();
  ASSERT_TRUE(drawn && drawn->GetChildren().Size());
  for (const VekRep* part : drawn->GetChildren())
    EXPECT_EQ(part->GetGraphicAttributeSet().color >> 8, 0xFF0000u);
}

TEST_F(Dimensions, WriteTolerancesAsDraftsmenDo) {
  const VekIDrwDimDimension_var dimension = Make();
  const struct {
    double first, second;
    const char* text;
  } cases[] = {{0.1, -0.1, "100 \u00B10.1"}, {0.021, 0, "100 +0.021/0"},   {0, -0.25, "100 0/-0.25"},
               {0.3, 0.1, "100 +0.3/+0.1"},  {-0.2, 0.1, "100 +0.1/-0.2"}, {0, 0, "100"}};
  for (const auto& c : cases) {
    dimension->SetTolerance(c.first, c.second, 0, 0);
    EXPECT_EQ(c.text, vek::DimensionText(VekFields(dimension), 1).text);
  }
}

// A hole of 3.175 mm must not become one of 3.17.
TEST_F(Dimensions, TellSizesAsTheyWereGiven) {
  const VekIDrwDimDimension_var dimension = Make();
  const struct {
    double value;
    const char* text;
    double tolerance = 0;
  } cases[] = {{3.175, "3.175"},
               {25.4, "25.4"},
               {62.2254, "62.23"},
               {0.0484, "0.048"},
               {10.0005, "10.0005 \u00B10.0002", 0.0002}};
  for (const auto& c : cases) {
    VekFields(dimension).SetDouble("Value", c.value);
    VekFields(dimension).SetDoubles("Tolerance", {c.tolerance, -c.tolerance});
    EXPECT_EQ(c.text, vek::DimensionText(VekFields(dimension), 1).text);
  }
}

TEST_F(Dimensions, MeasureWhatIsDrawn) {
  const double a[2] = {0, 0}, b[2] = {30, 40}, center[2] = {5, 5};
  VekI2DWFFactory_var draw = top;
  VekDimensionDefinition definition(VekDimLength);
  VekDrwDimFactory factory(top);
  VekIDrwDimDimension_var length, diameter;
  definition.SetDimElement(0, draw->CreateLine(a, b), {0, 0});
  ASSERT_EQ(S_OK, factory.CreateDimension(definition, length));
  EXPECT_EQ(50, VekFields(length).GetDouble("Value"));
  definition.SetDimensionType(11);
  EXPECT_TRUE(FAILED(factory.CreateDimension(definition, diameter)));
  definition.SetDimElement(0, draw->CreateCircle(center, 6), {0, 0});
  ASSERT_EQ(S_OK, factory.CreateDimension(definition, diameter));
  EXPECT_EQ(12, VekFields(diameter).GetDouble("Value"));
  definition.SetDimElement(1, draw->CreateLine(a, b), {0, 0});
  EXPECT_EQ(E_INVALIDARG, factory.CreateDimension(definition, length)) << "a distance is another size";
}

}  // namespace
