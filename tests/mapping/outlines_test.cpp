// Faces that are seen by their outlines alone.
#include <gmock/gmock.h>

#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <numbers>

#include "platform/geometry/kernel.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"

using std::numbers::pi;
using testing::ElementsAre;

TEST(Outlines, EachKeepsItsChanges) {
  const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)),
      tilted(VekMathPoint(), VekMathVector(1, 0, 1), VekMathVector(-1, 0, 1));
  struct {
    const char* name;
    TopoDS_Shape shape;
    VekMathPlane plane;
  } cases[] = {
      {"cylinder", BRepPrimAPI_MakeCylinder(5, 20).Shape(), front},
      {"cylinder, turned", BRepPrimAPI_MakeCylinder(5, 20).Shape(), tilted},
      {"cone", BRepPrimAPI_MakeCone(15, 1, 10).Shape(), front},
      {"quarter of a bend", BRepPrimAPI_MakeTorus(15, 5, pi / 2).Shape(), {}},
      {"half of a bend", BRepPrimAPI_MakeTorus(15, 5, pi).Shape(), {}},
      {"ring", BRepPrimAPI_MakeTorus(15, 1).Shape(), {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExamplePart part(c.name), source("Source");
    const VekGeoFactory_var geometry = source.document->GetResultContainer();
    part.factory->CreateImport(part.body, vek::kernel::CreateBody(geometry, c.shape));
    part.part->Update();
    const PartInProduct product(part);
    const DrawingFixture drawing;
    const ChangedView shown(drawing.AddView(100, 100, "View", c.plane), product.root);
    auto outlines = [&] {
      ChangedView::Items found;
      for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
        std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 1));
        if (!edges || !edges->Size()) found.Append(item);
      }
      return found;
    };
    ASSERT_EQ(outlines().Size(), 2);
    for (int i : {1, 2}) {
      ChangedView::Color(outlines()[i], 255, 0, 0);
      shown.Update();
      EXPECT_THAT(shown.Red(), ElementsAre(outlines()[i]));
      ChangedView::Color(outlines()[i], 0, 0, 0);
      shown.Update();
      EXPECT_EQ(shown.Red().Size(), 0);
    }
  }
}

// The number that tells the side of one of them begins anew where that lies.
TEST(Outlines, KeepTheirChangesWhenTheirPartTurnsALittle) {
  ExamplePart pin("Pin");
  pin.factory->CreatePad(ExampleSketch(pin, 0).AddCircle(0, 0, 5), 20);
  pin.Update();
  const PartTwice pins(pin, {0, 50, 0});
  const DrawingFixture drawing;
  const VekMathPlane side(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  const ChangedView shown(drawing.AddView(100, 100, "View", side), pins.root);
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
    if (const VekMathBox2D box = item->Get2DBox(); box.GetXMax() - box.GetXMin() < 1 && box.GetXMax() < 6)
      ChangedView::Color(item, 255, 0, 0);
  ASSERT_EQ(shown.Red().Size(), 2);
  for (const double degrees : {2, -2}) {
    VekProductServices::SetPosition(pins.first,
                                    VekMathTransformation(degrees * pi / 180, {}, VekMathDirection(1, 0, 0)));
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 2);
  }
}

// The fillet around the boss is cut on its left and on its right.
TEST(Outlines, SoDoLinesInWhichAFaceIsCut) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(100, 100, "Box", ChangedView::Plane()));
  const VekIDftGenView_var generation = shown.Feature();
  generation->SetBox3DPoints({-5, 30, -5}, {120, 30, -5}, {-5, 80, -5}, {-5, 30, 50});
  generation->SetBox3DClipping(0, 0);
  shown.Show(product.root);
  const VekMathPoint left(59.414, 30, 10.586), right(84.586, 30, 10.586);
  ASSERT_TRUE(shown.At(right));
  ChangedView::Color(shown.At(left), 255, 0, 0);
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At(left)));
}

// No face of the part lies at a corner of the box.
TEST(Outlines, SoDoLinesBetweenTwoSidesOfABox) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "Box", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(mode);
    const ChangedView shown(view);
    const VekIDftGenView_var generation = shown.Feature();
    generation->SetBox3DPoints({5, 10, -5}, {55, 10, -5}, {5, 80, -5}, {5, 10, 5});
    generation->SetBox3DClipping(0, 0);
    shown.Show(product.root);
    const VekMathPoint front(30, 10, 5), right(55, 30, 5), left(5, 30, 5);
    ASSERT_TRUE(shown.At(front) && shown.At(right) && shown.At(left));
    ChangedView::Color(shown.At(front), 255, 0, 0);
    if (const VekIDftDelegatedDelete_var ofPrimitive = shown.At(right))
      ofPrimitive->Delete();
    else
      shown.Delete(shown.At(right));
    for (double thickness : {10, 14}) {
      VekFields(bracket.plate).SetDouble("Length", thickness);
      bracket.Update();
      shown.Update();
      EXPECT_THAT(shown.Red(), ElementsAre(shown.At(front)));
      EXPECT_FALSE(shown.At(right));
      EXPECT_TRUE(shown.At(left));
    }
  }
}
