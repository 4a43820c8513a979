// Changes of raster results: the record knows a primitive by the tags of its body and cell.
#include <gtest/gtest.h>

#include "platform/annotation/dimensions.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_services.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/visualisation/representations.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/front_view.h"
#include "tests/support/materials.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

VEK_MODULE()

namespace {

struct DestroyRep {
  void operator()(Vek2DCustomRep* rep) const { rep->Destroy(); }
};
using OwnRep = std::unique_ptr<Vek2DCustomRep, DestroyRep>;

struct RasterMapping : testing::Test, DrawingFixture {
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var content = VekProductServices::AddRepresentation(product, bracket.document);
  VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
  ChangedView shown{view, product};
  VekIDftGen2DTo3DStabilizerTable_var table = VekFields(shown.Feature()).GetFeature("GMETable");
  VekIDftLinkableObject_var place;
  VekIDftHRVStabilizer_var stabilizer;

  RasterMapping() {
    shown.Feature()->GetDrawItemList()[1]->GetRepInstance(place.Receive());
    NewResult();
  }
  // Two lines of body 7, of the cells 1 and 2.
  void NewResult(int bodyTag = 7) {
    VekFields(shown.Feature()).Unset("OtherGeneratedObjects");
    VekMathTransformation placement;
    VekIDrwHLREltFactory_var(shown.Feature())
        ->CreateHRVStabilizerInView(place, &placement, bodyTag, stabilizer.Receive());
    for (unsigned tag : {1, 2}) {
      const float ends[] = {0, 0, 10, float(tag)};
      VekGraphicPrimitive_var line = new Vek2DLineGP(ends, 2);
      line->SetTag(tag);
      stabilizer->AddPrimitive(line, {});
    }
  }
  VekGraphicAttributeSet Look(int index) const {
    VekGraphicAttributeSet look;
    stabilizer->GetPrimitiveAttributes(index, &look);
    return look;
  }
};

}  // namespace

TEST_F(RasterMapping, ChangesReturnToTheirPrimitives) {
  VekVisPropertiesValues values;
  values.SetColor(255, 0, 0);
  values.SetWidth(60);  // more than there are
  values.SetShowAttr(VekHidden);
  EXPECT_EQ(table->AddInstanceMgtOnHRV(values, place, 7, 2, 0, 0, nullptr), S_OK);
  values.SetColor(0, 0, 255);
  EXPECT_EQ(table->AddInstanceMgtOnHRV(values, place, 7, 2, 0, 0, nullptr), S_OK);
  ASSERT_EQ(shown.Elements().Size(), 1) << "one element for each line";

  NewResult();
  table->InternalUpdate(0);
  EXPECT_EQ(Look(0), VekGraphicAttributeSet());
  EXPECT_EQ(Look(1).color, 0x0000FFFFu);
  EXPECT_EQ(Look(1).GetThickness(), 1u);
  EXPECT_TRUE(Look(1).IsHidden());

  // Drawn on the sheet, where the view has its place.
  OwnRep copy(Vek2DCustomRep::CreateRep());
  int count = 0;
  EXPECT_EQ(table->FindGPFromHrvGME(shown.Elements()[1], count, copy.get()), S_OK);
  ASSERT_EQ(copy->GetSize(), 1);
  float low[2], high[2];
  double x = 0, y = 0, farX = 0, farY = 0;
  VekDftGenCoordConvertor convertor(view);
  convertor.ViewToSheet(0, 0, x, y);
  convertor.ViewToSheet(10, 2, farX, farY);
  copy->GetGP(0)->GetBox().GetCorners(low, high);
  EXPECT_NE(x, 0);
  EXPECT_FLOAT_EQ(low[0], x);
  EXPECT_FLOAT_EQ(low[1], y);
  EXPECT_FLOAT_EQ(high[0], farX);
  EXPECT_FLOAT_EQ(high[1], farY);

  NewResult(8);
  table->InternalUpdate(0);
  EXPECT_EQ(shown.Elements().Size(), 0) << "the body is gone";
}

// A line of type 0 is held as a zig-zag, and gets its corners back with another type.
TEST_F(RasterMapping, ZigZagsComeAndGoWithTheLineType) {
  auto pointsAfter = [&](unsigned lineType) {
    VekVisPropertiesValues values;
    values.SetLineType(lineType);
    table->AddInstanceMgtOnHRV(values, place, 7, 1, 0, 0, nullptr);
    table->InternalUpdate(0);
    const float* xy = nullptr;
    int count = 0;
    EXPECT_EQ(stabilizer->GetPrimitive(0)->GetTag(), 1u);
    EXPECT_EQ(Look(0).GetLineType(), lineType);
    dynamic_cast<Vek2DLineGP*>(stabilizer->GetPrimitive(0))->GetPoints(xy, count);
    return std::vector<float>(xy, xy + 2 * count);
  };
  EXPECT_EQ(pointsAfter(2), (std::vector<float>{0, 0, 10, 1}));
  EXPECT_GT(pointsAfter(0).size(), 4u);
  EXPECT_EQ(pointsAfter(3), (std::vector<float>{0, 0, 10, 1}));
}

TEST_F(RasterMapping, DeletedPrimitivesStayAway) {
  VekVisPropertiesValues none;
  EXPECT_EQ(table->AddInstanceMgtOnHRV(none, place, 7, 1, 1, 0, nullptr), S_OK);
  EXPECT_EQ(table->AddInstanceMgtOnHRV(none, place, 0, 1, 1, 0, nullptr), E_INVALIDARG) << "no such body";
  ASSERT_EQ(shown.Elements().Size(), 1);
  table->InternalUpdate(0x40);
  int count = 0;
  stabilizer->GetNbPrimitives(&count);
  EXPECT_EQ(count, 2) << "deletions were left out";
  table->InternalUpdate(0);
  stabilizer->GetNbPrimitives(&count);
  ASSERT_EQ(count, 1);
  EXPECT_EQ(stabilizer->GetPrimitive(0)->GetTag(), 2u);
}

namespace {

struct RasterViewOfBracket {
  Bracket bracket;
  const PartInProduct product{bracket};
  const DrawingFixture drawing;
  const VekIView_var view = MakeView();
  const ChangedView shown{view, product.root};

 private:
  VekIView_var MakeView() const {
    const VekIView_var made = drawing.AddView(150, 150, "View", ChangedView::Plane());
    made->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    return made;
  }
};

}  // namespace

// Rebuilding the part gives its cells other tags.
TEST(RasterChanges, FollowTheModel) {
  RasterViewOfBracket drawn;
  Bracket& bracket = drawn.bracket;
  const ChangedView& shown = drawn.shown;
  ASSERT_TRUE(shown.At({10 - 3.3, 10, 10}));
  VekVisPropertiesValues values;
  values.SetColor(255, 0, 0);
  values.SetShowAttr(VekHidden);  // left aside: the colour alone is set
  VekIVisProperties_var(shown.At({10 - 3.3, 10, 10}))
      ->SetPropertiesAtt(values, VekPropertyColor, VekGeomLines);
  shown.Delete(shown.At({50, 0, 10}));
  EXPECT_FALSE(shown.At({50, 0, 10}));

  VekFields(bracket.plate).SetDouble("Length", 20);
  bracket.Update();
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), 1);
  EXPECT_TRUE(shown.Red().Locate(shown.At({10 - 3.3, 10, 20})));
  EXPECT_EQ(shown.Hidden().Size(), 0);
  EXPECT_FALSE(shown.At({50, 0, 20}));
  EXPECT_TRUE(shown.At({50, 0, 0}));
  EXPECT_EQ(shown.Elements().Size(), 2);
}

TEST(RasterChanges, WaitForAMissingFile) {
  const SavedFiles path("missing raster file");
  int lines = 0;
  {
    const Assembly assembly;
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    const ChangedView shown(view, assembly.root);
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      ChangedView::Color(item, 255, 0, 0);
    lines = shown.Red().Size();
    path.Save(assembly);
    drawing.document->Save(path("drawing"));
  }
  path.Rename("bolt", "away");
  {
    const VekDocument_var drawing = VekDocument::Open(path("drawing"));
    const ChangedView shown(FindView(drawing));
    const int changes = shown.Elements().Size();
    EXPECT_EQ(shown.Update(), 0);
    EXPECT_LT(shown.Red().Size(), lines);
    EXPECT_EQ(shown.Elements().Size(), changes);
    drawing->Save(path("drawing"));
  }
  path.Rename("away", "bolt");
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const ChangedView shown(FindView(drawing));
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), lines);
}

TEST(RasterChanges, StayOnPartsThatLieFarFromTheirOrigin) {
  constexpr double kX = 1e7, kY = -5e6;
  for (const VekDrwGenerationMode mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    ExamplePart part("Plate");
    const VekISpecObject_var plate =
        part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(kX, kY, kX + 100, kY + 60), 10);
    part.Update();
    const VekISpecObject_var hole =
        part.factory->CreateHole(part.body, {kX + 20, kY + 20, 10}, VekMathDirection(0, 0, -1), 6, 0);
    part.Update();
    const PartInProduct product(part);
    const DrawingFixture drawing;
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(product.root, link.Receive());
    sources->Add(0, link);
    const VekMathPlane plane({kX, kY, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0.8, 0.6));
    VekIDftView_var view;
    VekIDftGenViewFactory_var(drawing.sheet)
        ->CreateFrontView(0, 0, plane, sources, view.Receive(), "", 0, nullptr, 1);
    VekIView_var(view)->GetGenerSpec()->SetGenerationMode(mode);
    const ChangedView shown{VekIView_var(view)};
    shown.Update();
    const int lines = shown.Feature()->GetDrawItemList().Size();
    EXPECT_GE(lines, 6);
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      ChangedView::Color(item, 255, 0, 0);
    VekFields(hole).SetDouble("Diameter", 9);
    VekFields(plate).SetDouble("Length", 14);
    part.Update();
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), lines);
    EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), lines);
  }
}

// Nobody has to update it first.
TEST(RasterChanges, AreKeptForAViewThatWasJustPasted) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const RasterViewOfBracket drawn;
    drawn.view->GetGenerSpec()->SetGenerationMode(mode);
    drawn.shown.Update();
    const ChangedView copy(Copy(drawn.drawing, {drawn.view})[0]);
    ChangedView::Color(copy.At({35, 18, 10}), 255, 0, 0);
    VekISpecObject_var(copy.Feature())->SetUpToDate(false);
    copy.Update();
    EXPECT_EQ(copy.Red().Size(), 1);
    EXPECT_TRUE(copy.Red().Locate(copy.At({35, 18, 10})));
    EXPECT_EQ(drawn.shown.Red().Size(), 0);

    for (const bool hasOtherStandard : {false, true}) {
      const DrawingFixture other;
      if (hasOtherStandard) HatchByMaterial(other.document);
      const ChangedView away(Copy(drawn.drawing, {drawn.view}, &other)[0]);
      EXPECT_TRUE(away.At({35, 18, 10}));
      EXPECT_EQ(away.Status(), hasOtherStandard ? VekDftNotUpToDate : VekDftUpToDate);
      away.Update();
      EXPECT_TRUE(away.At({35, 18, 10}));
    }
  }
}

// Large models are switched over later, and back.
TEST(RasterChanges, PassBetweenExactAndRasterLines) {
  const RasterViewOfBracket drawn;
  const ChangedView& shown = drawn.shown;
  const VekMathPoint hole(10 - 3.3, 10, 10), pocket(35, 18, 10), front(50, 0, 10), side(20, 30, 10),
      corner(8, 0, 5);  // where a rounded edge begins
  auto change = [&](int mode, const VekMathPoint& colored, const VekMathPoint& deleted) {
    drawn.view->GetGenerSpec()->SetGenerationMode(mode);
    shown.Update();
    ChangedView::Color(shown.At(colored), 255, 0, 0);
    if (mode == VekDrwApproximateMode)
      VekIDftDelegatedDelete_var(shown.At(deleted))->Delete();
    else
      shown.Delete(shown.At(deleted));
  };
  change(VekDrwApproximateMode, hole, front);
  ChangedView::Color(shown.At(corner), 255, 0, 0);
  change(VekDrwExactMode, pocket, side);
  // The third one draws exact lines, too, unless the view is to be a picture.
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode, VekDrwRasterMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    drawn.view->GetGenerSpec()->SetGenerationMode(mode);
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 3);
    EXPECT_TRUE(shown.Red().Locate(shown.At(hole)));
    EXPECT_TRUE(shown.Red().Locate(shown.At(corner)));
    EXPECT_TRUE(shown.Red().Locate(shown.At(pocket)));
    EXPECT_FALSE(shown.At(front));
    EXPECT_FALSE(shown.At(side));
    EXPECT_EQ(shown.Elements().Size(), 5);
  }
}

// From below, nothing is seen of the pocket and the boss.
TEST(RasterChanges, WaitForLinesThatAreCoveredForAWhile) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const RasterViewOfBracket drawn;
    const ChangedView& shown = drawn.shown;
    const VekIGenerSpec_var parameters = drawn.view;
    parameters->SetGenerationMode(mode);
    shown.Update();
    const VekMathPoint colored(35, 18, 10), deleted(20, 30, 10);
    ChangedView::Color(shown.At(colored), 255, 0, 0);
    if (const VekIDftDelegatedDelete_var ofPrimitive = shown.At(deleted))
      ofPrimitive->Delete();
    else
      shown.Delete(shown.At(deleted));

    parameters->SetProjectionPlane({VekMathPoint(), VekMathVector(-1, 0, 0), VekMathVector(0, 1, 0)});
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 0);
    parameters->SetProjectionPlane(ChangedView::Plane());
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 1);
    EXPECT_TRUE(shown.Red().Locate(shown.At(colored)));
    EXPECT_FALSE(shown.At(deleted));
    EXPECT_TRUE(shown.At({35, 42, 10}));
  }
}

// They find their lines in the result of today, also where none of their ends stayed.
TEST(RasterChanges, DimensionsFollowTheModel) {
  RasterViewOfBracket drawn;
  Bracket& bracket = drawn.bracket;
  const ChangedView& shown = drawn.shown;
  const VekIView_var& view = drawn.view;
  auto measure = [&](const VekMathPoint& point) {
    VekIDrwDimDimension_var dimension;
    VekDimensionDefinition definition(VekDimLength);
    definition.SetDimElement(0, shown.At(point), {0, 0});
    VekDrwDimFactory(view).CreateDimension(definition, dimension);
    return VekFields(dimension);
  };
  const VekFields upright = measure({8, 0, 5}), pocket = measure({35, 18, 10}), boss = measure({84, 30, 20});
  constexpr double kSinglePrecision = 1e-5, kTilt = 0.6;
  EXPECT_NEAR(upright.GetDouble("Value"), 10 * kTilt, kSinglePrecision);
  for (double thickness : {20, 15}) {
    VekFields(bracket.plate).SetDouble("Length", thickness);
    bracket.Update();
    shown.Update();
    EXPECT_NEAR(upright.GetDouble("Value"), thickness * kTilt, kSinglePrecision);
    EXPECT_NEAR(pocket.GetDouble("Value"), 30, kSinglePrecision);
    EXPECT_NEAR(boss.GetDouble("Value"), 13 * kTilt, kSinglePrecision) << "not the fillet at its foot";
  }
}

// Also when a large model is switched over.
TEST(RasterChanges, DiametersFollowTheModel) {
  Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  const VekMathPlane fromAbove(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const VekIView_var view = drawing.AddView(150, 150, "View", fromAbove);
  const ChangedView shown(view, product.root);
  auto measureHole = [&] {
    VekIDrwDimDimension_var made;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      double center[2] = {}, radius = 0;
      const IDMCircle2D_var circle = item;
      if (!circle || FAILED(circle->GetCenterAndRadius(center, &radius)) || std::abs(radius - 3.3) > 1e-3)
        continue;
      VekDimensionDefinition definition(VekDimLength);
      definition.SetDimElement(0, item, {0, 0});
      EXPECT_EQ(VekDrwDimFactory(view).CreateDimension(definition, made), E_FAIL) << "it has no ends";
      definition.SetDimensionType(VekDimDiameter);
      EXPECT_EQ(VekDrwDimFactory(view).CreateDimension(definition, made), S_OK);
      break;
    }
    return VekFields(made);
  };
  const VekFields ofExact = measureHole();
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  shown.Update();
  const VekFields ofRaster = measureHole();
  for (double diameter : {6.6, 7.0}) {
    VekFields(bracket.hole).SetDouble("Diameter", diameter);
    bracket.Update();
    shown.Update();
    EXPECT_NEAR(ofExact.GetDouble("Value"), diameter, 1e-5);
    EXPECT_NEAR(ofRaster.GetDouble("Value"), diameter, 1e-5);
  }
}

// Both outlines of the boss come from one face.
TEST(RasterChanges, OfOneOutlineLeaveTheOtherAlone) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const VekIView_var view = drawing.AddView(150, 150, "View", front);
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  const ChangedView shown(view, product.root);
  auto findOutline = [&](double x) {
    VekIDrawItem_var outline;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      double start[2], end[2];
      IDMCurve2D_var(item)->GetEndPoints(start, end);
      constexpr double kOfMesh = 0.05;  // a round face is drawn from its triangles
      if (std::abs(start[0] - x) < kOfMesh && std::abs(end[0] - x) < kOfMesh && start[1] + end[1] > 35)
        outline = item;
    }
    return outline;
  };
  ASSERT_TRUE(findOutline(60) && findOutline(84));
  ChangedView::Color(findOutline(60), 255, 0, 0);
  ChangedView::Color(findOutline(84), 0, 0, 255);
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), 1);
  EXPECT_TRUE(shown.Red().Locate(findOutline(60)));
}

// ---- What befalls views that the user changed ----

namespace {

// The assembly from the front. The front edges of both plates run from side to side.
struct ChangedRasterView : FrontViewFixture {
  using Items = VekListValVekIDrawItem_var;
  static inline const VekMathPoint2D kRed{70, 22}, kDeleted{70, 0}, kHidden{0, 6};

  ChangedRasterView() {
    VekIView_var(front)->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    Update(front);
    ChangedView::Color(At(front, kRed)[1], 255, 0, 0);
    VekIDftDelegatedDelete_var(At(front, kDeleted)[1])->Delete();
    VekVisPropertiesValues values;
    values.SetShowAttr(VekHidden);
    VekIVisProperties_var(At(front, kHidden)[1])->SetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
  }
  static void Update(const VekIDftView_var& view) {
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  }

  // Lines through a point of the model.
  static Items At(const VekIDftView_var& view, VekMathPoint2D point) {
    Items found;
    GetPointInBrokenView(view, point, point);
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList()) {
      double start = 0, end = 0, at[2];
      const IDMCurve2D_var curve = item;
      curve->GetParamRange(&start, &end);
      bool isNear = false;
      for (int i = 0; i <= 1000; ++i) {
        const double parameter = start + (end - start) * i / 1000;
        curve->EvalPoints(1, &parameter, at);
        isNear |= std::hypot(at[0] - point.GetX(), at[1] - point.GetY()) < 0.1;
      }
      if (isNear) found.Append(item);
    }
    return found;
  }
  static std::string Describe(const VekIDftView_var& view, VekMathPoint2D point) {
    std::string text;
    for (const VekIDrawItem_var& item : At(view, point)) {
      int red = 0, green = 0, blue = 0, hidden = 0;
      VekDftVisPropertiesToolbox::GetColor(item, red, green, blue);
      VekDftVisPropertiesToolbox::GetShowMode(item, hidden);
      text += hidden ? "hidden " : red == 255 && green == 0 ? "red " : "plain ";
    }
    return text;
  }
};

}  // namespace

TEST(RasterChanges, SurviveWhatBefallsTheirView) {
  using View = VekIDftView_var;
  ChangedRasterView drawn;
  const auto change = VekGetGenerated<VekIDftGenViewModification>(drawn.front);
  Bracket& bracket = drawn.assembly.bracketPart;
  View shown = drawn.front;
  double height = drawn.kRed.GetY();
  const struct {
    const char* name;
    std::function<void()> happens;
  } events[] = {
      {"nothing", [] {}},
      {"the part becomes thicker",
       [&] {
         VekFields(bracket.plate).SetDouble("Length", 14);
         bracket.Update();
         drawn.Update(shown);
         height += 4;
       }},
      {"a hole parts the red line",
       [&] {
         bracket.factory->CreatePocket(ExampleSketch(bracket, 14).AddRectangle(20, -5, 30, 5), 3);
         bracket.Update();
         drawn.Update(shown);
       }},
      {"what the hole parted is changed by itself",
       [&] {
         const VekMathPoint2D beside(34, height);
         VekIDftDelegatedDelete_var(drawn.At(shown, beside)[1])->Delete();
         drawn.Update(shown);
         EXPECT_EQ(drawn.Describe(shown, beside), "");
       }},
      {"a breakout beside them",
       [&] {
         const VekMathPlane middle(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
         change->AddBreakoutFromPolygon({{20, -30}, {50, -30}, {50, 80}, {20, 80}}, middle, true);
       }},
      {"another scale",
       [&] {
         shown->SetScale(0.5);
         drawn.Update(shown);
       }},
      {"a break beside them", [&] { change->AddBreak({85, 0}, {110, 0}, 0, true, true); }},
      {"a quick detail takes them over",
       [&] {
         change->RemoveBreakView(true);
         drawn.views->CreateDetailViewFromPolygon(300, 100, 1, {{-10, -10}, {80, -10}, {80, 60}, {-10, 60}},
                                                  drawn.front, shown.Receive(), "", 1, nullptr, 4);
         drawn.Update(shown);
       }},
  };
  for (const auto& event : events) {
    SCOPED_TRACE(event.name);
    event.happens();
    EXPECT_EQ(drawn.Describe(shown, {drawn.kRed.GetX(), height}), "red ");
    EXPECT_EQ(drawn.Describe(shown, drawn.kDeleted), "");
    EXPECT_EQ(drawn.Describe(shown, drawn.kHidden), "hidden ");
  }
}

// Of files with faces and of triangles alone, whose lines have no tags.
TEST(RasterChanges, StayOnTheLinesOfMeshes) {
  const Bracket bracket;
  for (bool inOneFace : {false, true}) {
    SCOPED_TRACE(inOneFace);
    MeshDocument::inOneFace = inOneFace;
    const MeshDocument scan{bracket.GetBody()};
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    const ChangedView shown(view, scan.product);
    const VekMathPoint front(35, 18, 10), back(35, 42, 10), side(20, 30, 10);
    ChangedView::Color(shown.At(front), 255, 0, 0);
    ChangedView::Color(shown.At(side), 255, 0, 0);
    ChangedView::Color(shown.At(side), 0, 0, 255);
    EXPECT_EQ(VekIDftDelegatedDelete_var(shown.At(back))->Delete(), S_OK);
    EXPECT_EQ(shown.Elements().Size(), 3);
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 1);
    EXPECT_TRUE(shown.Red().Locate(shown.At(front)));
    EXPECT_FALSE(shown.At(back));
    EXPECT_EQ(shown.Elements().Size(), 3);
  }
}

// Each change by itself, and what the user has selected stays the same line.
TEST(RasterChanges, AreUndoneAndRedone) {
  const RasterViewOfBracket drawn;
  const ChangedView& shown = drawn.shown;
  const VekMathPoint hole(10 - 3.3, 10, 10), front(50, 0, 10), pocket(35, 18, 10);
  const VekIDrawItem_var selected = shown.At(pocket);
  VekUndoManager::Begin("Color");
  ChangedView::Color(shown.At(hole), 255, 0, 0);
  VekUndoManager::Commit();
  VekUndoManager::Begin("Delete");
  VekIDftDelegatedDelete_var(shown.At(front))->Delete();
  VekUndoManager::Commit();

  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_TRUE(shown.At(front));
  EXPECT_EQ(shown.Red().Size(), 1);
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(shown.Red().Size(), 0);
  EXPECT_EQ(shown.Elements().Size(), 0);
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  EXPECT_EQ(shown.Red().Size(), 1);
  EXPECT_FALSE(shown.At(front));
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_TRUE(selected == shown.At(pocket));
  ChangedView::Color(selected, 255, 0, 0);
  EXPECT_EQ(shown.Red().Size(), 2);
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), 2);
  EXPECT_TRUE(shown.At(front));
}

// Stored results are read when somebody asks for them.
TEST(RasterChanges, OutliveTheirSession) {
  const SavedFiles files("raster_changes");
  Bracket bracket;
  const PartInProduct product(bracket);
  int lines = 0;
  {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(150, 150, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    const ChangedView shown(view, product.root);
    ChangedView::Color(shown.At({10 - 3.3, 10, 10}), 255, 0, 0);
    EXPECT_EQ(VekIDftDelegatedDelete_var(shown.At({50, 0, 10}))->Delete(), S_OK);
    lines = shown.Feature()->GetDrawItemList().Size();
    bracket.document->Save(files("part"));
    product.document->Save(files("product"));
    drawing.document->Save(files("drawing"));
  }
  const VekDocument_var reopened = VekDocument::Open(files("drawing"));
  const ChangedView shown(FindView(reopened));
  EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), lines);
  EXPECT_TRUE(shown.Red().Locate(shown.At({10 - 3.3, 10, 10})));
  EXPECT_FALSE(shown.At({50, 0, 10}));
}

// Else the user would take an empty view for what the model looks like.
TEST(RasterChanges, OutliveDamagedResults) {
  const SavedFiles files("damaged_raster");
  Bracket bracket;
  const PartInProduct product(bracket);
  {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(150, 150, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    const ChangedView shown(view, product.root);
    ChangedView::Color(shown.At({10 - 3.3, 10, 10}), 255, 0, 0);
    bracket.document->Save(files("part"));
    product.document->Save(files("product"));
    drawing.document->Save(files("drawing"));
  }
  const VekDocument_var reopened = VekDocument::Open(files("drawing"));
  const ChangedView shown(FindView(reopened));
  VekIUnknownList_var results;
  VekIEarlySpec_var result;
  shown.Feature()->GetHRVStabilizerList(results.Receive());
  results->Item(0, VekIEarlySpec::ClassId(), result.ReceiveAny());
  const unsigned char damaged[] = "VSG1";
  VekIDftGenRep_var(result->GetOwnedObject(1))->SetGenRepStream(damaged, sizeof damaged);
  const VekIDftGenViewUpdate_var update = shown.Feature();
  bool isUpToDate = true;
  EXPECT_EQ(update->IsViewUpToDate(&isUpToDate), S_OK);
  EXPECT_FALSE(isUpToDate);
  shown.Update();
  EXPECT_TRUE(shown.Red().Locate(shown.At({10 - 3.3, 10, 10})));
  EXPECT_EQ(update->IsViewUpToDate(&isUpToDate), S_OK);
  EXPECT_TRUE(isUpToDate);
}
