// How generated areas and raster results are drawn.
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "platform/drafting/patterns.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/renders.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "visualisation/raster_rep.h"

namespace {

// Counts the primitives that are drawn.
template <class Base>
class Counting : public Base {
 public:
  using Base::Base;
  // Replaces the actual drawing, so a render can be run without any output and then asked for its
  // count.
  void DrawPrimitive(VekGraphicPrimitive&) override { ++count; }
  int count = 0;
};

// A drawing with one generated area, a right triangle with legs of 40. The shape is made in the
// constructor's body, since it needs the view to be there first.
struct FilledTriangle : DrawingFixture {
  VekIView_var view = AddView(100, 100, "View");
  VekIDrawShape_var shape;
  FilledTriangle() {
    const double xy[] = {0, 0, 40, 0, 0, 40};
    const int counts[] = {3};
    shape = VekIDrwHLREltFactory_var(GenerationOf(view))
                ->CreateDrawShapeInView(1, counts, xy, 0, 0, VekIDftLinkableObject_var(), nullptr, 0);
    // Gives the area a pattern of its own to begin with, which the tests then replace.
    shape->ComputePattern();
  }
  // The classes of what stands for the area, and how many primitives they draw.
  std::string Fill(const VekPatternVisu& description) {
    const int isChosen = 1;
    shape->ReplacePattern(VekDftPatternToolBox::CreatePatternFromPatternVisu(&description, factory),
                          &isChosen);
    VekRep* rep = VekI2DGeoVisu_var(shape)->BuildRep();
    std::string classes;
    for (VekRep* child : rep->GetChildren()) classes += std::string(child->IsA()) + ' ';
    // An area with a single representation may come without children; its own class is then given,
    // without the space that follows each child. The names must be read before Destroy.
    if (!rep->GetChildren().Size()) classes = rep->IsA();
    rep->Destroy();
    return classes;
  }
};

}  // namespace

TEST(Areas, AreFilledAsTheirPatternSays) {
  FilledTriangle area;
  VekHatchingPattern crossed("Crossed", 2);
  crossed.SetHatch(0, 0, 45, 3, 1, 1, 0);
  crossed.SetHatch(1, 0, 135, 3, 1, 1, 0);
  // Two hatchings, at 45 and 135 degrees, give two children. The named hatching at the end gives
  // none, so its expected text has no trailing space.
  EXPECT_EQ(area.Fill(crossed), "VekDrwHatchingRep VekDrwHatchingRep ");
  VekDottingPattern dots;
  dots.SetDotting(2, 1, 0, 0);
  EXPECT_EQ(area.Fill(dots), "VekDrwDottingRep ");
  VekColoringPattern red;
  red.SetColor(0xFF000000);
  EXPECT_EQ(area.Fill(red), "VekDrwColoringRep ");
  VekPatternVisu named;
  named.SetName("Wide");
  named.SetNamedHatching(45, 1, 1, 1, 0);
  EXPECT_EQ(area.Fill(named), "VekDrwHatchingRep");
}

TEST(Areas, MayHaveAPatternThatSaysNothingYet) {
  const FilledTriangle area;
  const int isChosen = 1;
  for (int kind : {VekNoPattern, VekHatching, VekDotting, VekColoring, VekNamedHatching}) {
    VekIDrwPattern_var pattern;
    // Made by kind alone, with no angle, pitch or colour set. Building the representation must
    // still succeed, also for the kind that stands for no pattern.
    ASSERT_EQ(area.factory->CreatePattern(kind, VekIDrwPattern::ClassId(), pattern.ReceiveAny()), S_OK);
    area.shape->ReplacePattern(pattern, &isChosen);
    VekRep* rep = VekI2DGeoVisu_var(area.shape)->BuildRep();
    ASSERT_TRUE(rep) << kind;
    rep->Destroy();
  }
}

// A line that the user hid is drawn in the space of hidden objects, and so is the whole of a hidden view.
TEST(Areas, KeepTheirPatternOnPaperWhenTheScaleChanges) {
  // Both areas are alike, but one is printed at full scale before both are halved. Anything kept
  // from that first print, such as the spacing of its hatching, would make the two final prints
  // differ.
  const FilledTriangle printed, isNew;
  const auto print = [](const FilledTriangle& area) {
    const std::string path = testing::TempDir() + "scaled_area.svg";
    // Each print overwrites the same file, so its content is read into a string before the next
    // one.
    EXPECT_EQ("", VekPrintSheet(area.sheet, path));
    std::stringstream svg;
    svg << std::ifstream(path).rdbuf();
    return svg.str();
  };
  print(printed);
  for (const FilledTriangle* area : {&printed, &isNew}) VekIDftView_var(area->view)->SetScale(0.5);
  EXPECT_EQ(print(printed), print(isNew));
}

TEST(RasterResults, DrawVisibleAndHiddenLinesApart) {
  const float from[] = {0, 0}, to[] = {9, 9};
  VekGraphicAttributeSet hidden;
  hidden.SetHidden(true);
  auto* rep = new VekDrw2DCustomRep;
  // Two visible rectangles and one hidden: counts of 2, 1 and 3 below therefore mean the visible
  // ones, the hidden one, or all of them.
  for (const VekGraphicAttributeSet& attributes :
       {VekGraphicAttributeSet(), VekGraphicAttributeSet(), hidden})
    rep->AddGP(new Vek2DRectangleGP(from, to, 1), attributes);
  // Takes each render as a temporary with a new count of 0, and returns the number by value before
  // the render is gone.
  auto count = [&](auto&& render) {
    rep->DrawShading(render, 1);
    return render.count;
  };
  constexpr int kAll = 0, kShown = 1;
  EXPECT_EQ(count(Counting<VekRender>(kShown)), 3) << "nothing tells which space it is in";
  EXPECT_EQ(count(Counting<VekPickingInsideRender>()), 2);
  EXPECT_EQ(count(Counting<VekPickingInsidePolygonRender>()), 3);
  Vek2DBagRep *stabilizer = Vek2DBagRep::CreateRep(), *generated = Vek2DBagRep::CreateRep(),
              *view = Vek2DBagRep::CreateRep();
  // Nests the representation three levels deep, as stabilizer, generated and view. With this path
  // above it the space can be told, and the same render that drew 3 now draws 2.
  stabilizer->AddChild(rep);
  generated->AddChild(stabilizer);
  view->AddChild(generated);
  EXPECT_EQ(count(Counting<VekRender>(kShown)), 2);
  EXPECT_EQ(count(Counting<VekRender>(kAll)), 1);
  // Hides the view as a whole, so its visible lines move to the hidden space as well: the render
  // that drew 1 now draws 3.
  view->SetShowMode(1);
  EXPECT_EQ(count(Counting<VekRender>(kAll)), 3);
  view->Destroy();
}

TEST(Bodies, TellWhichFacesLieInAnotherOne) {
  const Bracket bracket;
  const VekBody_var body = bracket.GetBody();
  VekListPtrVekFace faces;
  VekRawCollint included;
  // The first body is required. The second may be null, as the last call shows: the faces are
  // still listed, with none of the checked ones marked as included.
  EXPECT_EQ(VekDrwVisuToolBox::GetIncludedFaces(nullptr, body, faces, included), E_INVALIDARG);
  ASSERT_EQ(VekDrwVisuToolBox::GetIncludedFaces(body, body, faces, included), S_OK);
  ASSERT_GT(faces.Size(), 6);
  // The two lists run in parallel, one mark for each face. A body compared with itself has its
  // first face marked 1.
  EXPECT_EQ(included.Size(), faces.Size());
  EXPECT_EQ(included[1], 1);
  VekDrwVisuToolBox::GetIncludedFaces(body, nullptr, faces, included);
  EXPECT_EQ(included[1], 0);
}
