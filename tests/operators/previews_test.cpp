// Operators that wait for the update of their view show in red what it will do, on the screen alone.
#include <gtest/gtest.h>

#include <functional>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/runtime/paths.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "tests/support/front_view.h"

namespace {

// How much of a representation is red.
int CountRed(VekRep* rep) {
  VekSheetFormat format;
  format.hasFrame = false;
  VekSheetPrinter printer(format);
  printer.AddView("", *rep, Vek3x3Matrix::Placement(1, 0, 0, 0));
  const std::string drawn = printer.ToSvg(), red = "#ff0000";
  int count = 0;
  for (std::size_t at = 0; (at = drawn.find(red, at)) != std::string::npos; ++at) ++count;
  return count;
}

struct PreviewsTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "Front");

  VekISketch_var Draw() const {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, center[] = {0, 0};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
    VekI2DWFFactory_var(sketch)->CreateCircle(center, 20);
    return sketch;
  }
  template <class Operator>
  VekHandle<Operator> Add(const char* type) const {
    VekISpecObject_var made;
    VekOsmSUHandler(type).Instanciate(made, drawing.document->GetSpecContainer());
    VekIDftGenSpecsOwner_var(view)->AddSpec(made);
    return made;
  }
  // On the screen, and on paper.
  std::pair<int, int> ListRed() const {
    return {CountRed(VekI2DGeoVisu_var(view)->GetRep()), CountRed(VekIDibPrintGeoVisu_var(view)->GetRep())};
  }
};

}  // namespace

TEST_F(PreviewsTest, ShowOnTheScreenUntilTheViewIsUpdated) {
  VekIDetail_var clipping = Add<VekIDetail>("Detail");
  clipping->SetSketch(Draw());
  clipping->SetClipping();
  VekIDftGenBox3D_var box = Add<VekIDftGenBox3D>("DrwBox3D");
  box->SetCuboidPoints({0, 0, 0}, {50, 0, 0}, {0, 30, 0}, {0, 0, 10});
  const std::pair none(0, 0);
  EXPECT_EQ(ListRed(), none);
  VekFields(clipping).SetInteger("UpdateNeeded", 1);
  EXPECT_EQ(ListRed(), std::pair(1, 0)) << "the circle";
  VekFields(box).SetInteger("UpdateNeeded", 1);
  EXPECT_EQ(ListRed(), std::pair(2, 0)) << "and the face of the box that one sees";
  for (const VekISpecObject_var& one : {VekISpecObject_var(clipping), VekISpecObject_var(box)})
    VekFields(one).Remove("UpdateNeeded");
  EXPECT_EQ(ListRed(), none);

  // Selected, it shows what it does.
  VekPathElement path;
  VekRepPath reps;
  EXPECT_EQ(VekI2DGeoVisu_var(clipping)->BuildHighlightLook(path, reps), S_OK);
  ASSERT_EQ(reps.GetSize(), 1);
  EXPECT_EQ(reps.GetRep(0)->GetChildren().Size(), 1);
}

TEST(Previews, OfARoundBreakoutShowItsCircle) {
  const FrontViewFixture drawing;
  const double center[] = {30, 20}, radius = 15;
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1};
  const VekISketch_var profile =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(profile)->CreateCircle(center, radius);
  const VekMathVector x(1, 0, 0), z(0, 0, 1);
  VekIGenerSpec_var(drawing.front)
      ->CreateBreakout(profile, VekMathPoint(0, -1, 0), {{0, 30, 0}, x, z}, {{0, -100, 0}, x, z});
  const VekI2DGeoVisu_var preview = VekIGenerSpec_var(drawing.front)->GetBreakout();
  const Vek2DBoundingBox box = VekSysDynamicCast<Vek2DRep>(preview->GetRep())->GetBoundingElement();
  float low[2], high[2];
  box.GetCorners(low, high);
  EXPECT_NEAR(high[0] - low[0], 2 * radius, 0.1);
  EXPECT_NEAR(high[1] - low[1], 2 * radius, 0.1);
}

TEST(Previews, ShowWhatWasMovedSinceTheViewWasDrawn) {
  const FrontViewFixture drawing;
  const VekIDftView_var view = drawing.front;
  const VekIGenerSpec_var spec = view;
  const auto modification = VekGetGenerated<VekIDftGenViewModification>(view);
  const auto moveLines = [](const VekISketch_var& sketch) {
    VekListValVekI2DWFGeometry_var lines;
    sketch->GetComponents("VekI2DLine", lines);
    for (const VekI2DLine_var line : lines) {
      double start[2], end[2];
      line->GetEndPoints(start, end);
      start[0] += 10;
      end[0] += 10;
      line->SetEndPoints(start, end);
    }
  };
  const struct {
    const char* name;
    std::function<void()> add, move;
  } cases[] = {
      {"breakout",
       [&] {
         const VekMathPlane depth({0, 50, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
         modification->AddBreakoutFromPolygon({{10, -5}, {50, -5}, {50, 30}, {10, 30}}, depth, true);
       },
       [&] {
         VekISketch_var sketch;
         VekIDftGenBreakOut_var(spec->GetBreakout())->GetSketchSupport(sketch.Receive());
         moveLines(sketch);
       }},
      {"box", [&] { modification->SetBox3D({-5, -5, -5}, {99, 0, 0}, {0, 99, 0}, {0, 0, 60}, true); },
       [&] {
         VekIDftGenBox3D_var(spec->Get3DOperators()[1])
             ->SetCuboidPoints({-5, -5, -5}, {80, -5, -5}, {-5, 95, -5}, {-5, -5, 55});
       }},
      {"break", [&] { modification->AddBreak({30, 0}, {60, 0}, 0, true, false); },
       [&] { moveLines(VekIDrwBreakView_var(spec->GetBreakView())->GetSketchSupport()); }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    c.add();
    EXPECT_TRUE(FrontViewFixture::IsUpToDate(view));
    EXPECT_EQ(CountRed(VekI2DGeoVisu_var(view)->GetRep()), 0);
    c.move();
    EXPECT_FALSE(FrontViewFixture::IsUpToDate(view));
    EXPECT_GT(CountRed(VekI2DGeoVisu_var(view)->GetRep()), 0);
    EXPECT_EQ(CountRed(VekIDibPrintGeoVisu_var(view)->GetRep()), 0);
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    EXPECT_EQ(CountRed(VekI2DGeoVisu_var(view)->GetRep()), 0);
  }
}
