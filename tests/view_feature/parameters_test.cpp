// Generation parameters: what is not set falls back, and stays unset.
#include <gtest/gtest.h>

#include "platform/annotation/texts.h"
#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"
#include "tests/support/drawings.h"
#include "tests/support/settings.h"

namespace {

struct ParametersTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "Front");
  VekIGenerSpec_var spec = view;
  VekFields fields = VekFields(view);
};

}  // namespace

TEST_F(ParametersTest, FallBackToWhatViewsAlwaysDid) {
  int value = -1;
  bool flag = false, isSet = true;
  EXPECT_EQ(spec->GetFilletRepresentation(&value, &isSet), S_OK);
  EXPECT_EQ(value, 1);
  EXPECT_FALSE(isSet);
  EXPECT_EQ(spec->GetExtractionMode("VekIDrwAxisLine", &flag), S_OK);
  EXPECT_TRUE(flag);
  EXPECT_EQ(spec->GetHiddenLinesMode(), 0);
  EXPECT_EQ(spec->GetGenerationMode(&value), S_OK);
  EXPECT_EQ(value, 0);
  EXPECT_EQ(spec->GetExtractionMode("VekIDrwText", &flag), E_FAIL);
  EXPECT_FALSE(fields.IsSet("FilletRep")) << "reading writes nothing";
  EXPECT_FALSE(fields.IsSet("GenAxisLine"));
}

TEST_F(ParametersTest, WireframeIsOneWord) {
  struct {
    int word, mode, points, colors, symbol;
  } cases[] = {{0, 0, 0, 0, 0},   {0x1001, 2, 0, 0, 0}, {0x1000, 0, 0, 0, 0},
               {0x1, 1, 0, 0, 0}, {0x2E, 0, 1, 1, 2},   {0xFF8, 0, 0, 0, 255}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.word);
    fields.SetInteger("WFMode", c.word);
    int colors = -1, symbol = -1;
    HRESULT own = spec->Get3DColorInheritance(&colors);
    EXPECT_EQ(SUCCEEDED(own), (c.word & 8) != 0);
    spec->Get3DPointsSymbol(&symbol);
    EXPECT_EQ(spec->GetWireframeMode(), c.mode);
    EXPECT_EQ(spec->Get3DPointsExtraction(), c.points);
    EXPECT_EQ(colors, c.colors);
    EXPECT_EQ(symbol, c.symbol);
  }
  fields.SetInteger("WFMode", 0x100002);
  spec->SetWireframeMode(2);
  spec->Set3DPointsSymbol(7);
  EXPECT_EQ(fields.GetInteger("WFMode"), 0x100002 | 0x1001 | 0x78) << "foreign bits survive";
}

TEST_F(ParametersTest, NewViewsTakeOnlyRefusalsFromTheSettings) {
  TemporarySettings settings{
      {"GenAxisCreate", 1},   {"GenCenterCreate", 0},    {"GenWireFrame", 1},
      {"GenWireFrameMod", 2}, {"GenHiddenLines", 1},     {"GenHiddenLinesAutoHide", 1},
      {"GenFilCreate", 1},    {"DrwGenFilConfigure", 7}, {"Drw3DExtractedRepresentations", 3}};
  EXPECT_EQ(spec->InitializeFromSettings(0), S_OK);
  EXPECT_FALSE(fields.IsSet("GenAxisLine"));
  EXPECT_TRUE(fields.IsSet("GenCenterLine"));
  EXPECT_FALSE(fields.GetBoolean("GenCenterLine", true));
  EXPECT_FALSE(fields.IsSet("FilletRep"));
  EXPECT_EQ(spec->GetHiddenLinesMode(), 3);
  EXPECT_EQ(spec->GetWireframeMode(), 2);
  int scan = 0;
  spec->GetScan3DRepsMode(&scan);
  EXPECT_EQ(scan, 4);

  TemporarySettings usualFillets{{"DrwGenFilConfigure", 0}};
  EXPECT_EQ(spec->InitializeFromSettings(0), S_OK);
  EXPECT_FALSE(fields.IsSet("FilletRep")) << "fillets are wanted, in no special form";
  TemporarySettings noFillets{{"GenFilCreate", 0}};
  EXPECT_EQ(spec->InitializeFromSettings(0), S_OK);
  EXPECT_EQ(fields.GetInteger("FilletRep", -1), 0);
}

TEST_F(ParametersTest, RasterModeIsStoredWithItsLight) {
  int mode = 0;
  bool light = true;
  EXPECT_EQ(spec->SetRasterMode(5, true), E_INVALIDARG);
  ASSERT_EQ(spec->SetRasterMode(3, false), S_OK);
  EXPECT_EQ(VekFields(fields.GetFeature("HlrViewattr")).GetInteger("GenPixelImage"), -3);
  EXPECT_EQ(spec->GetRasterMode(&mode, &light), S_OK);
  EXPECT_EQ(mode, 3);
  EXPECT_FALSE(light);
  spec->GetGenerationMode(&mode);
  EXPECT_EQ(mode, 1) << "a raster mode makes a raster view";

  int screen = -1, print = -1;
  double screenDpi = 0, printDpi = 0;
  EXPECT_EQ(spec->SetRasterResolution(8, 0, 300), E_INVALIDARG);
  ASSERT_EQ(spec->SetRasterResolutionModes(2, 3, 200, 450), S_OK);
  ASSERT_EQ(spec->GetRasterResolutionModes(&screen, &print, &screenDpi, &printDpi), S_OK);
  EXPECT_EQ(screen, 2);
  EXPECT_EQ(print, 3);
  EXPECT_EQ(printDpi, 450);
}

TEST_F(ParametersTest, PlaneChangesOnlyBeyondTheTolerance) {
  VekISketch_var sketch = view;
  spec->SetProjectionPlane(
      VekMathPlane(VekMathPoint(1e-5, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  EXPECT_EQ(spec->GetProjectionPlane().GetOrigin().GetX(), 0);
  spec->SetProjectionPlane(
      VekMathPlane(VekMathPoint(5, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  EXPECT_EQ(spec->GetProjectionPlane().GetOrigin().GetX(), 5);
  EXPECT_LT((spec->GetProjectionPlane().GetSecondDirection() - VekMathVector(0, 0, 1)).Norm(), 1e-12);

  spec->SetViewVector2D(3, 4);
  EXPECT_EQ(spec->GetViewVector2D().GetY(), 4);
}

TEST_F(ParametersTest, FreeAnnotationsStayWhereTheyAreInSpace) {
  VekIAnnBaseFactory_var texts = view;
  VekIDrwLeader_var leader;
  VekIDrwAnnotation_var free = texts->CreateText(10, 5, "Free"),
                        tied = texts->CreateTextWithLeader(17, 10, 5, "Tied", leader.Receive());
  leader->AttachTo(texts->CreateLine({0, 0}, {9, 9}));
  spec->SetProjectionPlane({VekMathPoint(4, 0, 0), VekMathVector(0, 1, 0), VekMathVector(-1, 0, 0)});
  double x = 0, y = 0;
  free->GetPosition(x, y);
  EXPECT_NEAR(x, 5, 1e-9);
  EXPECT_NEAR(y, -6, 1e-9);
  tied->GetPosition(x, y);
  EXPECT_EQ(VekMathPoint2D(x, y), VekMathPoint2D(10, 5));
}
