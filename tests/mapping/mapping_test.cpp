// What the user changed of generated edges survives every update, on the right edges.
#include <gmock/gmock.h>

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <array>
#include <cmath>
#include <set>

#include "mapping/light_mapping_element.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/geometry/kernel.h"
#include "platform/products/assembly.h"
#include "platform/runtime/object_services.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/dump.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::UnorderedElementsAre;

namespace {

struct BracketView : DrawingFixture {
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var representation = VekProductServices::AddRepresentation(product, bracket.document);
  ChangedView shown{AddView(100, 100, "View", ChangedView::Plane()), product};

  void Set(const VekISpecObject_var& feature, const char* name, double value) {
    VekFields(feature).SetDouble(name, value);
  }
};

}  // namespace

TEST(Mapping, ChangesStayOnTheirEdges) {
  BracketView v;
  VekIDrawItem_var rim = v.shown.At({10 - 3.3, 10, 10}), border = v.shown.At({50, 0, 10});
  ASSERT_TRUE(rim);
  ASSERT_TRUE(border);
  ChangedView::Color(rim, 255, 0, 0);
  ChangedView::Hide(border);
  EXPECT_EQ(v.shown.Elements().Size(), 2);
  EXPECT_THAT(v.shown.Red(), ElementsAre(rim));
  EXPECT_THAT(v.shown.Hidden(), ElementsAre(border));

  v.Set(v.bracket.hole, "Diameter", 9);
  v.Set(v.bracket.plate, "Length", 14);
  v.bracket.Update();
  v.shown.Update();
  VekIDrawItem_var newRim = v.shown.At({10 - 4.5, 10, 14}), newBorder = v.shown.At({50, 0, 14});
  ASSERT_TRUE(newRim);
  EXPECT_FALSE(newRim == rim);
  EXPECT_THAT(v.shown.Red(), ElementsAre(newRim));
  EXPECT_THAT(v.shown.Hidden(), ElementsAre(newBorder));
  EXPECT_EQ(v.shown.Elements().Size(), 2);
  EXPECT_EQ(v.shown.WidthOf(newRim), v.shown.WidthOf(v.shown.At({90 - 4.5, 10, 14}))) << "nobody changed it";
}

TEST(Mapping, WhateverTheUserChoseForALineLasts) {
  const VekMathPoint border(50, 0, 10);
  const std::pair<VekVisPropertyType, VekVisGeomType> properties[] = {
      {VekPropertyColor, VekGeomLines}, {VekPropertyLineType, VekGeomLines},
      {VekPropertyWidth, VekGeomLines}, {VekPropertyShow, VekGeomObject},
      {VekPropertyPick, VekGeomObject}, {VekPropertyLayer, VekGeomObject}};
  VekVisPropertiesValues chosen;
  chosen.SetColor(255, 0, 0);
  chosen.SetLineType(4);
  chosen.SetWidth(5);
  chosen.SetShowAttr(VekHidden);
  chosen.SetPickAttr(0);
  chosen.SetLayer(7);
  const BracketView v;
  for (const auto& [type, geometry] : properties) {
    VekVisPropertiesValues one;
    one.Take(chosen, type);
    VekIVisProperties_var(v.shown.At(border))->SetPropertiesAtt(one, type, geometry);
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(v.shown.At(border), geometry, type, one);
  }
  EXPECT_EQ(v.shown.Elements().Size(), 1);
  VekISpecObject_var(v.shown.Feature())->SetUpToDate(false);
  v.shown.Update();
  VekVisPropertiesValues now;
  for (const auto& [type, geometry] : properties)
    VekIVisProperties_var(v.shown.At(border))->GetPropertiesAtt(now, type, geometry);
  EXPECT_EQ(now.ToText(), chosen.ToText());
}

// One copy covers lines of the other one that come from several edges, and share some with their neighbours.
TEST(Mapping, LinesThatAreChangedAgainTakeNoFurtherElements) {
  ExamplePart part("Block");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 50, 30), 15);
  part.factory->CreatePad(ExampleSketch(part, 10).AddRectangle(20, 10, 30, 20), 15);
  part.Update();
  // A plate around a hub parts its round face.
  ExamplePart hub("Hub");
  hub.factory->CreatePad(ExampleSketch(hub, 0).AddCircle(0, 0, 8), 20);
  hub.factory->CreatePad(ExampleSketch(hub, 8).AddRectangle(-20, -20, 20, 20), 4);
  hub.Update();
  // Where a pin gets a little thicker, its smooth edge is its outline for a short way. Another pin covers the
  // middle of that edge.
  const ExamplePart pin("Pin"), source("Source");
  const TopoDS_Shape foot = BRepPrimAPI_MakeCylinder(8, 10).Shape(),
                     shaft = BRepPrimAPI_MakeCone(gp_Ax2(gp_Pnt(0, 0, 10), gp::DZ()), 8, 8.08, 10).Shape();
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  pin.factory->CreateImport(pin.body,
                            vek::kernel::CreateBody(geometry, BRepAlgoAPI_Fuse(foot, shaft).Shape()));
  pin.part->Update();
  const PartTwice blocks(part, {20, 0, 0}), hubs(hub, {50, 0, 0}), pins(pin, {0, -24, 7});
  const DrawingFixture drawing;
  for (const VekIPrdObject_var& root : {blocks.root, hubs.root, pins.root}) {
    const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), root, true);
    const auto changeAll = [&] {
      for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
        ChangedView::Color(item, 255, 0, 0);
      return shown.Elements().Size();
    };
    const int elements = changeAll();
    EXPECT_GT(elements, 0);
    EXPECT_EQ(changeAll(), elements);
    shown.Update();
    EXPECT_EQ(changeAll(), elements);
  }
}

// Looking at the state of a view must not keep it from being updated, nor an update from being changed
// further.
TEST(Mapping, ViewsTakeChangesOnceTheyAreUpToDate) {
  BracketView v;
  EXPECT_EQ(v.shown.Status(), VekDftUpToDate);
  v.Set(v.bracket.hole, "Diameter", 9);
  v.bracket.Update();
  EXPECT_EQ(v.shown.Status(), VekDftNotUpToDate);
  v.shown.Update();
  EXPECT_TRUE(v.shown.At({10 - 4.5, 10, 10}));
  EXPECT_EQ(v.shown.Status(), VekDftUpToDate);
}

TEST(Mapping, DeletedEdgesStayAway) {
  BracketView v;
  VekIDrawItem_var rim = v.shown.At({10 - 3.3, 10, 10});
  ChangedView::Color(rim, 255, 0, 0);
  v.shown.Delete(rim);
  EXPECT_FALSE(v.shown.At({10 - 3.3, 10, 10}));
  EXPECT_EQ(v.shown.Elements().Size(), 2) << "a deletion has an element of its own";
  for (double diameter : {9, 5}) {
    v.Set(v.bracket.hole, "Diameter", diameter);
    v.bracket.Update();
    v.shown.Update();
    EXPECT_FALSE(v.shown.At({10 - diameter / 2, 10, 10}));
    EXPECT_TRUE(v.shown.At({90 - diameter / 2, 10, 10}));
    EXPECT_EQ(v.shown.Elements().Size(), 2);
  }
}

// A plain line takes their place. Below it, the next update would draw them again.
TEST(Mapping, IsolatedEdgesStayAway) {
  BracketView v;
  const VekMathPoint border(50, 0, 10);
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    VekIView_var view = v.AddView(100, 100, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(mode);
    const ChangedView shown(view, v.product);
    VekIIsolate_var source = shown.At(border);
    const bool isWholeResult = !source;
    if (isWholeResult) source = VekFields(shown.Feature()).GetFeature("OtherGeneratedObjects", 1);
    VekUndoManager::Begin("Isolate");
    ASSERT_EQ(source->Isolate(), S_OK);
    VekUndoManager::Commit();
    VekUndoManager::Undo();
    EXPECT_TRUE(shown.At(border));
    VekUndoManager::Redo();
    const int left = shown.Feature()->GetDrawItemList().Size();
    shown.Update();
    EXPECT_FALSE(shown.At(border));
    EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), left);
    EXPECT_EQ(left == 0, isWholeResult);
  }
}

namespace {

// How an item lies in its view: updates replace the items themselves.
std::vector<long> See(const VekIDrawItem_var& item) {
  const VekMathBox2D box = item->Get2DBox();
  std::vector<long> sight{item->GetShowMode()};
  for (double limit : {box.GetXMin(), box.GetXMax(), box.GetYMin(), box.GetYMax()})
    sight.push_back(std::lround(100 * limit));
  return sight;
}
std::multiset<std::vector<long>> See(const ChangedView::Items& items) {
  std::multiset<std::vector<long>> sights;
  for (const VekIDrawItem_var& item : items) sights.insert(See(item));
  return sights;
}

}  // namespace

// A breakout, and what stands before an edge, part it in several lines, which all come from the same cells.
TEST(Mapping, ChangesOfOnePieceLeaveTheOthersAlone) {
  const Assembly assembly;
  constexpr int kRounds = 3;
  for (int round = 0; round < kRounds; ++round) {
    SCOPED_TRACE(round);
    const DrawingFixture drawing;
    const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    const VekIView_var view = drawing.AddView(100, 100, "View", front);
    VekIGenerSpec_var(view)->SetExtractionMode(VekIDrwThread::ClassName(), false);
    ASSERT_EQ(AddBreakout(view, NewRectangle(drawing.document, 20, -5, 45, 30), 5, 50), S_OK);
    const ChangedView shown(view, assembly.root, true);
    const ChangedView::Items items = shown.Feature()->GetDrawItemList();
    ASSERT_GT(items.Size(), 30);
    for (int i = 1; i <= items.Size(); ++i) {
      if (i % kRounds == round) ChangedView::Color(items[i], 255, 0, 0);
      if ((i + 1) % kRounds == round) shown.Delete(items[i]);
    }
    const auto red = See(shown.Red()), all = See(shown.Feature()->GetDrawItemList());
    shown.Update();
    EXPECT_EQ(See(shown.Red()), red);
    const auto now = See(shown.Feature()->GetDrawItemList());
    for (const auto& sight : all)
      EXPECT_EQ(now.count(sight), all.count(sight)) << testing::PrintToString(sight);
    EXPECT_EQ(now.size(), all.size());
  }
}

TEST(Mapping, UndoAndRedoTakeChangesAlong) {
  BracketView v;
  const VekMathPoint rim(10 - 3.3, 10, 10), wide(10 - 4.5, 10, 10);
  VekUndoManager::Begin("Colour");
  ChangedView::Color(v.shown.At(rim), 255, 0, 0);
  VekUndoManager::Commit();
  VekUndoManager::Begin("Wider hole");
  v.Set(v.bracket.hole, "Diameter", 9);
  v.bracket.Update();
  v.shown.Update();
  VekUndoManager::Commit();
  EXPECT_THAT(v.shown.Red(), ElementsAre(v.shown.At(wide)));

  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_THAT(v.shown.Red(), ElementsAre(v.shown.At(rim)));
  EXPECT_EQ(v.shown.Status(), VekDftUpToDate) << "else it takes no further changes";
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(v.shown.Red().Size(), 0);
  EXPECT_EQ(v.shown.Elements().Size(), 0);
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  ASSERT_TRUE(v.shown.At(wide));
  EXPECT_THAT(v.shown.Red(), ElementsAre(v.shown.At(wide)));

  // The way back leads to the older cells: the element must still know its edge.
  VekUndoManager::Undo();
  ChangedView::Hide(v.shown.At(rim));
  EXPECT_EQ(v.shown.Elements().Size(), 1);
  v.Set(v.bracket.hole, "Diameter", 9);
  v.bracket.Update();
  v.shown.Update();
  EXPECT_THAT(v.shown.Red(), ElementsAre(v.shown.At(wide)));
  EXPECT_THAT(v.shown.Hidden(), ElementsAre(v.shown.At(wide)));
}

TEST(Mapping, ChangesOfAFaceThatIsGoneGoWithIt) {
  BracketView v;
  const VekMathPoint rimOfLast(90 - 3.3, 50, 10), rimOfFirst(10 - 3.3, 10, 10);
  ChangedView::Color(v.shown.At(rimOfLast), 255, 0, 0);
  VekFields(v.bracket.holes).SetInteger("Count2", 1);
  v.bracket.Update();
  v.shown.Update();
  EXPECT_FALSE(v.shown.At(rimOfLast));
  EXPECT_TRUE(v.shown.At(rimOfFirst));
  EXPECT_EQ(v.shown.Red().Size(), 0) << "no other edge inherits it";
  EXPECT_EQ(v.shown.Elements().Size(), 0);
}

static ChangedView::Items FindThreads(const ChangedView& shown, const Bracket& bracket) {
  ChangedView::Items items;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    VekISpecObject_var feature;
    item->Get3DFeature(feature.Receive(), 1);
    if (feature == bracket.tappedHole) items.Append(item);
  }
  return items;
}

TEST(Mapping, HiddenLinesAndThreadsKeepTheirChanges) {
  BracketView v;
  ChangedView shown(v.AddView(100, 100, "With hidden lines", ChangedView::Plane()), v.product, true);
  auto threads = [&] { return FindThreads(shown, v.bracket); };
  VekIDrawItem_var lowBorder = shown.At({50, 60, 0}, VekDrwHidden);
  ASSERT_TRUE(lowBorder);
  ASSERT_GT(threads().Size(), 0);
  ChangedView::Color(lowBorder, 255, 0, 0);
  for (unsigned blue : {100, 200}) ChangedView::Color(threads()[1], 0, 0, blue);
  ChangedView::Hide(threads()[1]);
  ASSERT_EQ(shown.Elements().Size(), 2) << "one for each line, however often it is changed";
  EXPECT_EQ(shown.Elements()[2]->GetType(), "GenItemMappingElt");

  v.Set(v.bracket.tappedHole, "Diameter", 8);
  v.Set(v.bracket.plate, "Length", 14);
  v.bracket.Update();
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At({50, 60, 0}, VekDrwHidden)));
  EXPECT_THAT(shown.Hidden(), ElementsAreArray(threads())) << "a thread's lines are one thing";
  EXPECT_EQ(shown.Elements().Size(), 2);
}

TEST(Mapping, ThreadsThatAreCutKeepTheirChanges) {
  BracketView v;
  const ChangedView shown(v.AddView(100, 100, "Box", ChangedView::Plane()));
  const VekIDftGenView_var generation = shown.Feature();
  generation->SetBox3DPoints({-5, 30, -5}, {120, 30, -5}, {-5, 80, -5}, {-5, 30, 50});
  generation->SetBox3DClipping(0, 0);
  shown.Show(v.product);
  ASSERT_GT(FindThreads(shown, v.bracket).Size(), 0);
  ChangedView::Color(FindThreads(shown, v.bracket)[1], 255, 0, 0);
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAreArray(FindThreads(shown, v.bracket)));
}

// There the border is drawn as one line with the edge.
TEST(Mapping, ChangesStayWhereABreakoutPutsItsBorderInLineWithTheEdge) {
  const BracketView v;
  const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const VekMathPlane depth(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const ChangedView shown(v.AddView(0, 0, "View", front), v.product);
  const auto left = [&] {
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (const VekMathBox2D box = item->Get2DBox(); box.GetXMax() < 0.01 && box.GetYMax() > 9) return item;
    return VekIDrawItem_var();
  };
  const VekIDftGenViewModification_var operators = shown.Feature();
  const auto cut = [&] {
    return operators->AddBreakoutFromPolygon({{-4, 1.4}, {21, 1.4}, {21, 42}, {-4, 42}}, depth, true);
  };
  ChangedView::Color(left(), 255, 0, 0);
  ASSERT_EQ(cut(), S_OK);
  EXPECT_THAT(shown.Red(), ElementsAre(left()));
  ChangedView::Color(left(), 0, 0, 255);
  operators->RemoveBreakouts(true);
  EXPECT_THAT(shown.Red(), ElementsAre()) << "the last colour holds";
  EXPECT_EQ(shown.Elements().Size(), 1);
  shown.Delete(left());
  ASSERT_EQ(cut(), S_OK);
  EXPECT_FALSE(left());
}

// No 3D edge stands for the outline of a cylinder: its face does, on one side.
TEST(Mapping, OutlinesKeepTheirOwnChanges) {
  BracketView v;
  const VekMathPoint left(60, 30, 18), right(84, 30, 18);
  ChangedView::Color(v.shown.At(left), 255, 0, 0);
  ChangedView::Hide(v.shown.At(right));
  v.Set(v.bracket.boss, "Length", 30);
  v.bracket.Update();
  v.shown.Update();
  EXPECT_THAT(v.shown.Red(), ElementsAre(v.shown.At(left)));
  EXPECT_THAT(v.shown.Hidden(), ElementsAre(v.shown.At(right)));
  v.shown.Delete(v.shown.At(left));
  v.shown.Update();
  EXPECT_FALSE(v.shown.At(left));
  EXPECT_TRUE(v.shown.At(right));
}

// An edge may be there several times: seen and hidden, as a fillet's border.
TEST(Mapping, OnlyItemsOfTheSameKindAreFound) {
  struct {
    const char* name;
    void (*change)(VekIDrawItem&);
    int found;
  } cases[] = {
      {"as it was", [](VekIDrawItem&) {}, 1},
      {"hidden by another body", [](VekIDrawItem& item) { item.SetShowMode(VekDrwHidden); }, 0},
      {"smooth", [](VekIDrawItem& item) { item.SetShowMode(VekDrwNotDrawn); }, 0},
      {"a bend line", [](VekIDrawItem& item) { item.SetShowMode(VekDrwUnmarked); }, 1},
      {"border of a fillet", [](VekIDrawItem& item) { item.SetProvFromFillet(); }, 0},
      {"in line with the border of a cut",
       [](VekIDrawItem& item) { item.SetSectionData(VekISpecObject_var(&item)->GetFather()); }, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    BracketView v;
    VekIDrawItem_var rim = v.shown.At({10 - 3.3, 10, 10});
    ChangedView::Color(rim, 255, 0, 0);
    VekIDftGen2DTo3DStabilizerTable_var table = VekFields(v.shown.Feature()).GetFeature("GMETable");
    c.change(*rim);
    int isPoint = -1;
    std::unique_ptr<ChangedView::Items> found(table->FindDrawItemFromGME(v.shown.Elements()[1], isPoint));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->Size(), c.found);
    EXPECT_EQ(isPoint, 0);
  }
}

// Points have symbols, and come from a vertex.
TEST(Mapping, PointsAreFoundByTheirVertex) {
  BracketView v;
  VekIDrawItem_var edge = v.shown.At({50, 0, 10});
  VekIDftLinkableObject_var place;
  edge->GetRepInstance(place.Receive());
  VekListPtrVekCell vertices;
  v.bracket.GetBody()->GetCells(0, vertices);
  auto makePoint = [&](int vertex) {
    VekMathPoint2D position(vertex, 0);
    VekIDrawItem_var point = VekIDrwHLREltFactory_var(v.shown.Feature())->CreateGenPointInView(&position);
    point->SetRepInstance(place);
    point->SetPersistentProvBody(v.bracket.GetBody());
    point->SetPersistentProvVertex(VekVertex_var(vertices[vertex]));
    return point;
  };
  VekIDrawItem_var first = makePoint(1), second = makePoint(2);
  VekVisPropertiesValues values;
  values.SetSymbolType(5);
  VekIVisProperties_var(second)->SetPropertiesAtt(values, VekPropertySymbol, VekGeomPoints);
  VekDibVisuEventsToolbox::DispatchModifyVisProperties(second, VekGeomPoints, VekPropertySymbol, values);
  ASSERT_EQ(v.shown.Elements().Size(), 1);

  VekIDftGen2DTo3DStabilizerTable_var table = VekFields(v.shown.Feature()).GetFeature("GMETable");
  int isPoint = 0;
  std::unique_ptr<ChangedView::Items> found(table->FindDrawItemFromGME(v.shown.Elements()[1], isPoint));
  ASSERT_TRUE(found);
  EXPECT_THAT(*found, ElementsAre(second));
  EXPECT_EQ(isPoint, 1);

  VekIVisProperties_var(second)->ResetPropertiesAtt(VekPropertySymbol, VekGeomPoints);
  table->InternalUpdate(0);
  VekSymbolType symbol = 0;
  VekVisPropertiesValues now;
  VekIVisProperties_var(second)->GetPropertiesAtt(now, VekPropertySymbol, VekGeomPoints);
  now.GetSymbolType(symbol);
  EXPECT_EQ(symbol, 5);
}

// Two brackets side by side: edges have the same 3D cells, and differ in their place alone.
TEST(Mapping, PlacesOfOnePartAreToldApart) {
  constexpr double kApart = 150;
  BracketView v;
  VekIPrdObject_var both = VekProductServices::CreateProduct(v.products, "Both");
  VekProductServices::AddInstance(both, v.product, {}, "Left");
  VekProductServices::AddInstance(both, v.product, VekMathTransformation(VekMathVector(kApart, 0, 0)),
                                  "Right");
  ChangedView shown(v.AddView(100, 100, "Both", ChangedView::Plane()), both);
  const VekMathPoint left(10 - 3.3, 10, 10), right(kApart + 10 - 3.3, 10, 10);
  ChangedView::Color(shown.At(right), 255, 0, 0);
  ChangedView::Hide(shown.At(left));

  v.Set(v.bracket.plate, "Length", 14);
  v.bracket.Update();
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At(right + VekMathVector(0, 0, 4))));
  EXPECT_THAT(shown.Hidden(), ElementsAre(shown.At(left + VekMathVector(0, 0, 4))));
}

// Where two bodies touch, one line stands for edges of both; where an operator cuts, faces are new.
TEST(Mapping, EveryLineKeepsItsChanges) {
  struct {
    const char* name;
    void (*setUp)(const DrawingFixture&, const VekIView_var&);
  } cases[] = {
      {"whole", [](const DrawingFixture&, const VekIView_var&) {}},
      {"breakout",
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         EXPECT_EQ(AddBreakout(view, NewRectangle(drawing.document, 50, -25, 130, 40), -25, 90), S_OK);
       }},
      {"detail",
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         VekIGenerSpec_var(view)->CreateClipping(NewRectangle(drawing.document, 63, -5, 105, 30),
                                                 drawing.AddView(0, 0, "Mother"), 0);
       }},
      {"box",
       [](const DrawingFixture&, const VekIView_var& view) {
         const VekIDftGenView_var generation = GenerationOf(view);
         generation->SetBox3DPoints({-35, 40, -35}, {150, 40, -35}, {-35, 130, -35}, {-35, 40, 90});
         generation->SetBox3DClipping(0, 0);
       }},
  };
  Assembly assembly;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
    VekIGenerSpec_var(view)->SetHiddenLinesMode(1);
    c.setUp(drawing, view);
    const ChangedView shown(view);
    shown.Show(assembly.root);
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      ChangedView::Color(item, 255, 0, 0);
    shown.Update();
    EXPECT_THAT(shown.Red(), ElementsAreArray(shown.Feature()->GetDrawItemList()));
  }
}

// As older drawings keep them.
TEST(Mapping, EdgesMayComeFromCellsOfAnotherBodyToo) {
  BracketView v;
  const Bolt other;
  const VekMathPoint rim(10 - 3.3, 10, 10);
  VekListPtrVekCell faces, edges;
  other.GetBody()->GetCells(2, faces);
  other.GetBody()->GetCells(1, edges);
  v.shown.At(rim)->AddPersistentProvFaces({VekBaseUnknown_var(faces[1])});
  v.shown.At(rim)->AddPersistentProvEdges({VekBaseUnknown_var(edges[1])});
  ChangedView::Color(v.shown.At(rim), 255, 0, 0);
  v.shown.Update();
  EXPECT_THAT(v.shown.Red(), ElementsAre(v.shown.At(rim)));
}

TEST(Mapping, ChangesOfASharedLineStayOffTheOtherEdgesOfAStack) {
  DrawingFixture drawing;
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 40, 30), 10);
  plate.Update();
  const PartInProduct product(plate);
  VekIPrdObject_var stack = VekProductServices::CreateProduct(product.document, "Stack");
  for (int i = 0; i < 3; ++i)
    VekProductServices::AddInstance(stack, product.root, VekMathTransformation(VekMathVector(0, 0, 10 * i)),
                                    ("Plate." + std::to_string(i)).c_str());
  ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), stack);
  ChangedView::Color(shown.At({20, 0, 10}), 255, 0, 0);
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At({20, 0, 10})));
}

namespace {

// Another plate, which lies across, covers an edge but for its ends and what its window shows. It goes, and
// comes back.
struct CoveredEdge {
  explicit CoveredEdge(int mode) {
    plate.factory->CreatePad(
        ExampleSketch(plate, 0).AddRectangle(0, 0, 40, 30).AddRectangle(17, 12.5, 31, 18.5), 10);
    plate.Update();
    Cover(true);
    view->GetGenerSpec()->SetGenerationMode(mode);
    shown.Show(plates.root);
  }
  void Cover(bool isCovered) const {
    const VekMathTransformation away(VekMathVector(100, 0, 0)), above(VekMathVector(0, 0, 20)),
        across(VekPI / 2, {20, 15, 0}, VekMathDirection(0, 0, 1));
    VekProductServices::SetPosition(plates.second, isCovered ? above * across : away);
    shown.Update();
  }

  const VekMathPoint middle{19.5, 30, 10}, pieces[3] = {{2, 30, 10}, middle, {38, 30, 10}};
  ExamplePart plate{"Plate"};
  PartTwice plates{plate};
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
  ChangedView shown{view};
};

}  // namespace

TEST(Mapping, ChangesOfALineAreThoseOfAllThatItWasJoinedFrom) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const CoveredEdge edge(mode);
    const ChangedView& shown = edge.shown;
    for (const VekMathPoint& piece : edge.pieces) ChangedView::Color(shown.At(piece), 255, 0, 0);
    edge.Cover(false);
    EXPECT_THAT(shown.Red(), ElementsAre(shown.At(edge.middle)));
    ChangedView::Color(shown.At(edge.middle), 0, 0, 255);
    shown.Update();
    edge.Cover(true);
    EXPECT_THAT(shown.Red(), ElementsAre());
  }
}

// Older drawings keep no place in a row with a piece.
TEST(Mapping, ChangesOfAWholeLineForgetThePieceThatWasChangedBefore) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const CoveredEdge edge(mode);
    const ChangedView& shown = edge.shown;
    ChangedView::Color(shown.At(edge.middle), 0, 0, 255);
    const VekFields older(shown.Elements()[1]);
    VekRawColldouble piece = older.GetDoubles("PieceOfLine");
    while (piece.Size() % 6) piece.RemovePosition(piece.Size());
    older.SetDoubles("PieceOfLine", piece);
    edge.Cover(false);
    ChangedView::Color(shown.At(edge.middle), 255, 0, 0);
    edge.Cover(true);
    for (const VekMathPoint& place : edge.pieces) EXPECT_TRUE(shown.Red().Locate(shown.At(place)));
  }
}

// What lies behind a cut along these corners of the top view.
static VekIView_var AddSection(const DrawingFixture& drawing,
                               const std::vector<std::array<double, 2>>& corners, int unfolding = 0) {
  const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const VekIView_var view = drawing.AddView(100, 100, "View", front);
  const VekISketch_var profile = NewProfile(drawing.document);
  for (std::size_t i = 1; i < corners.size(); ++i)
    VekI2DWFFactory_var(profile)->CreateLine(corners[i - 1].data(), corners[i].data());
  VekIGenerSpec_var(view)->CreateSection(profile, unfolding, 0, {0, 1, 0}, drawing.AddView(0, 0, "Mother"), 0,
                                         nullptr, nullptr);
  return view;
}

// A hole parts a cut face that the user hid; he shows one half again.
TEST(Mapping, ChangesOfOneHalfOfACutFaceLeaveTheOtherAlone) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 40, 30), 10);
  plate.Update();
  const PartInProduct product(plate);
  const DrawingFixture drawing;
  const ChangedView shown(AddSection(drawing, {{-5, 15}, {45, 15}}), product.root);
  auto listHidden = [&] {
    std::vector<int> hidden;
    for (const VekIDrawShape_var area : shown.Feature()->GetShapeList())
      VekDftVisPropertiesToolbox::GetShowMode(area, hidden.emplace_back());
    return hidden;
  };
  VekDftVisPropertiesToolbox::SetShowMode(shown.Feature()->GetShapeList()[1], 1);
  plate.factory->CreateHole(plate.body, {20, 15, 10}, VekMathDirection(0, 0, -1), 8, 0);
  plate.Update();
  shown.Update();
  EXPECT_THAT(listHidden(), ElementsAre(1, 1));
  VekDftVisPropertiesToolbox::SetShowMode(shown.Feature()->GetShapeList()[1], 0);
  shown.Update();
  EXPECT_THAT(listHidden(), ElementsAre(0, 1));
}

// The border of a cut is drawn as one line with the rims of the holes behind it, and a slot parts it.
TEST(Mapping, ChangesOfTheBorderOfACutOutlastHolesAndSlots) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 30), 10);
  plate.Update();
  std::vector<VekISpecObject_var> features;
  for (const double x : {10, 22})
    features.push_back(plate.factory->CreateHole(plate.body, {x, 15, 10}, VekMathDirection(0, 0, -1), 8, 0));
  features.push_back(plate.factory->CreatePocket(ExampleSketch(plate, 10).AddRectangle(30, -5, 75, 35), 4));
  plate.Update();
  const PartInProduct product(plate);
  const DrawingFixture drawing;
  const ChangedView shown(AddSection(drawing, {{-5, 15}, {105, 15}}), product.root);
  const auto top = [&] {
    std::vector<VekIDrawItem_var> lines;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (item->Get2DBox().GetYMin() > 9.9) lines.push_back(item);
    return lines;
  };
  ASSERT_EQ(top().size(), 2);
  for (const VekIDrawItem_var& line : top()) ChangedView::Color(line, 255, 0, 0);
  for (const bool isThere : {false, true})
    for (const VekISpecObject_var& feature : features) {
      VekPartServices::SetActive(feature, isThere);
      plate.Update();
      shown.Update();
      EXPECT_THAT(shown.Red(), ElementsAreArray(top())) << feature->GetDisplayName().ToStdString() << isThere;
    }
}

// A bolt that is put into a hole hides its rim, with which the border of the cut was one line.
TEST(Mapping, ChangesOfTheBorderOfACutOutlastBolts) {
  ExamplePart plate("Plate"), bolt("Bolt");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 80), 10);
  plate.Update();
  plate.factory->CreateHole(plate.body, {50, 40, 10}, VekMathDirection(0, 0, -1), 60, 0);
  plate.Update();
  bolt.factory->CreatePad(ExampleSketch(bolt, 0).AddCircle(50, 40, 30), 15);
  bolt.Update();
  const PartInProduct product(plate);
  const VekIPrdObject_var part = VekProductServices::CreateProduct(product.document, "Bolt");
  VekProductServices::AddRepresentation(part, bolt.document);
  const VekMathTransformation inHole, away(VekMathVector(200, 0, 0));
  const VekIPrdObject_var placed = VekProductServices::AddInstance(product.root, part, away);
  const DrawingFixture drawing;
  const ChangedView shown(AddSection(drawing, {{-5, 40}, {300, 40}}), product.root);
  const auto top = [&] {
    std::vector<VekIDrawItem_var> lines;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (const VekMathBox2D box = item->Get2DBox();
          box.GetYMin() > 9.9 && box.GetYMax() < 10.1 && box.GetXMax() < 101)
        lines.push_back(item);
    return lines;
  };
  ASSERT_EQ(top().size(), 1);
  ChangedView::Color(top()[0], 255, 0, 0);
  for (const VekMathTransformation& place : {inHole, away}) {
    VekProductServices::SetPosition(placed, place);
    shown.Update();
    EXPECT_THAT(shown.Red(), ElementsAreArray(top()));
  }
  VekProductServices::SetPosition(placed, inHole);
  shown.Update();
  ASSERT_EQ(top().size(), 2);
  for (const VekIDrawItem_var& line : top()) ChangedView::Color(line, 0, 0, 255);
  VekProductServices::SetPosition(placed, away);
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre()) << "the last colour holds";
}

// Pieces join where a slot goes, and the middle of the line tells whose changes it takes. With a hole at the
// bend, both halves pass for the edges that they are in line with.
TEST(Mapping, ChangesOfOnePieceOfTheBorderOfACutLeaveTheOthersAlone) {
  constexpr double kTop = 20;
  const struct {
    const char* name;
    double slotFrom, slotTo, bend, changed;
    bool isRedAfterwards;
  } cases[] = {{"short piece of a longer line", 70, 80, 100, 90, false},
               {"short piece before a bend", 24, 36, 50, 43, false},
               {"before a bend with a hole", 0, 0, 50, 20, true},
               {"behind a bend with a hole", 0, 0, 50, 80, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ExamplePart plate("Plate");
    plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 60), kTop);
    plate.Update();
    const VekISpecObject_var feature =
        c.slotTo ? plate.factory->CreatePocket(
                       ExampleSketch(plate, kTop).AddRectangle(c.slotFrom, -5, c.slotTo, 65), 4)
                 : plate.factory->CreateHole(plate.body, {47, 30, kTop}, VekMathDirection(0, 0, -1), 10, 0);
    plate.Update();
    const PartInProduct product(plate);
    const DrawingFixture drawing;
    const ChangedView shown(
        AddSection(drawing, {{-5, 30}, {c.bend, 30}, {c.bend + 55, 50}}, VekSectionUnfolded), product.root);
    const auto find = [&] {
      for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
        const VekMathBox2D box = item->Get2DBox();
        if (box.GetYMin() > kTop - 0.1 && box.GetXMin() < c.changed && c.changed < box.GetXMax()) return item;
      }
      return VekIDrawItem_var();
    };
    ASSERT_TRUE(find());
    ChangedView::Color(find(), 255, 0, 0);
    VekPartServices::SetActive(feature, false);
    plate.Update();
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), c.isRedAfterwards);
    EXPECT_EQ(shown.Red().Locate(find()) != 0, c.isRedAfterwards);
  }
}

// They didn't know that the half with the hole is a piece of the same border.
TEST(Mapping, ChangesOfTheBorderOfACutStayWhereTheyAreInOlderDrawings) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 60), 20);
  plate.Update();
  plate.factory->CreatePocket(ExampleSketch(plate, 20).AddRectangle(60, -5, 70, 65), 4);
  plate.factory->CreateHole(plate.body, {30, 30, 20}, VekMathDirection(0, 0, -1), 10, 0);
  plate.Update();
  const PartInProduct product(plate);
  const DrawingFixture drawing;
  const ChangedView shown(AddSection(drawing, {{-5, 30}, {105, 30}}), product.root);
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
    if (item->Get2DBox().GetYMin() > 19.9 && item->Get2DBox().GetXMin() > 69)
      ChangedView::Color(item, 255, 0, 0);
  ASSERT_EQ(shown.Elements().Size(), 1);
  constexpr int kFromSection = 4, kKnownWithoutBreaks = 0x10000;
  const VekFields older(shown.Elements()[1]);
  older.SetInteger("DeletedByUser", kFromSection + kKnownWithoutBreaks);
  older.SetDoubles("PieceOfLine", {});
  VekGenItemMappingElt2_var(shown.Elements()[1])->AfterUndoRedo();
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), 1);
}

// There one line stands for the border and for the edges that it is in line with on either side.
TEST(Mapping, ChangesOfTheBorderOfABreakoutOutlastHoles) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 60), 20);
  plate.Update();
  const VekISpecObject_var hole =
      plate.factory->CreateHole(plate.body, {40, 30, 20}, VekMathDirection(0, 0, -1), 10, 0);
  plate.Update();
  const PartInProduct product(plate);
  const DrawingFixture drawing;
  const VekMathVector right(1, 0, 0), up(0, 0, 1);
  const VekIView_var view = drawing.AddView(100, 100, "View", {{}, right, up});
  const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 0, 1};
  const VekISketch_var profile =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  const double corners[][2] = {{15, -5}, {70, -5}, {70, 30}, {15, 30}};
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[(i + 1) % 4]);
  ASSERT_EQ(VekIGenerSpec_var(view)->CreateBreakout(profile, {0, -1, 0}, {{0, -10, 0}, right, up},
                                                    {{0, 30, 0}, right, up}),
            S_OK);
  const ChangedView shown(view, product.root);
  const auto top = [&] {
    VekListValVekIDrawItem_var lines;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (item->Get2DBox().GetYMin() > 19.9) lines.Append(item);
    return lines;
  };
  ASSERT_EQ(top().Size(), 1);
  ChangedView::Color(top()[1], 255, 0, 0);
  for (const bool isThere : {false, true}) {
    VekPartServices::SetActive(hole, isThere);
    plate.Update();
    shown.Update();
    EXPECT_THAT(shown.Red(), ElementsAreArray(top()));
  }
}

// The top edge of a plate goes on in that of another one, which lies farther back.
TEST(Mapping, ChangesStayWithTheirPartWhereLinesOfTwoMeet) {
  const DrawingFixture drawing;
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 40, 30), 10);
  plate.Update();
  const PartTwice plates(plate, {30, 30, -40});
  const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), plates.root),
      older(drawing.AddView(300, 100, "Older view", ChangedView::Plane()));
  VekFields(older.Feature()).Remove("LinesEndWithParts");
  older.Show(plates.root);
  const VekMathPoint onFirst(10, 0, 10), onSecond(60, 30, -30);
  ChangedView::Color(older.At(onSecond), 255, 0, 0);
  older.Update();
  EXPECT_THAT(older.Red(), ElementsAre(older.At(onSecond)));
  EXPECT_TRUE(older.At(onFirst) == older.At(onSecond)) << "the user coloured both";

  ChangedView::Color(shown.At(onSecond), 255, 0, 0);
  VekProductServices::Remove(plates.first);
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At(onSecond)));
}

TEST(Mapping, ChangesStayWithOneHalfOfARing) {
  ExamplePart half("Half disc");
  half.factory->CreatePad(ExampleSketch(half, 0).AddCircle(0, 0, 20), 10);
  half.factory->CreatePocket(ExampleSketch(half, 10).AddRectangle(-25, -25, 25, 0), 10);
  half.Update();
  const PartTwice halves(half);
  VekProductServices::SetPosition(halves.second,
                                  VekMathTransformation(VekPI, VekMathPoint(), VekMathDirection(0, 0, 1)));
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), halves.root);
  const VekMathPoint onSecond(0, -20, 10);
  ChangedView::Color(shown.At(onSecond), 255, 0, 0);
  VekProductServices::Remove(halves.first);
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At(onSecond)));
}

// The look of a whole product in one view: of the assembly first, then of one bolt, which is stronger there.
static void ExpectLookOfProducts(int mode) {
  DrawingFixture drawing;
  Assembly assembly;
  const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
  view->GetGenerSpec()->SetGenerationMode(mode);
  ChangedView shown(view, assembly.root);
  VekIDftGen2DTo3DStabilizerTable_var table = VekFields(shown.Feature()).GetFeature("GMETable");
  auto paint = [&](const VekIPrdObject_var& product, unsigned red, unsigned width) {
    VekVisPropertiesValues values;
    values.SetColor(red, 0, 0);
    if (width) values.SetWidth(width);
    EXPECT_EQ(table->ApplyOverloadGraphicProperties(product, values), S_OK);
  };
  paint(FindOccurrence(assembly.root, {}), 255, 5);
  paint(FindOccurrence(assembly.root, {assembly.firstBolt}), 100, 0);
  unsigned char overloads = 0, changes = 1;
  EXPECT_EQ(table->IsThereAnyOverloadProperties(&overloads), 1);
  EXPECT_EQ(table->IsThereAnyLocalGraphicLayout(&changes), 1);
  EXPECT_TRUE(overloads && !changes);

  VekFields(assembly.bracketPart.hole).SetDouble("Diameter", 8);
  assembly.bracketPart.Update();
  EXPECT_EQ(shown.Update(), 0);
  int ofBolt = 0, others = 0;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    VekIDftLinkableObject_var place;
    VekListValVekIPrdObject_var path;
    item->GetRepInstance(place.Receive());
    place->GetPathOfInstances(path);
    int red = 0, green = 0, blue = 0;
    VekDftVisPropertiesToolbox::GetColor(item, red, green, blue);
    const bool isOfBolt = path[1] == assembly.firstBolt;
    ++(isOfBolt ? ofBolt : others);
    EXPECT_EQ(red, isOfBolt ? 100 : 255);
    VekVisPropertiesValues look;
    unsigned width = 0;
    VekIVisProperties_var(item)->GetPropertiesAtt(look, VekPropertyWidth, VekGeomLines);
    look.GetWidth(width);
    EXPECT_EQ(width, 5u);
  }
  EXPECT_GT(ofBolt, 0);
  EXPECT_GT(others, 0);
}
TEST(Mapping, ProductsLookInAViewAsTheUserSays) {
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    ExpectLookOfProducts(mode);
  }
}

// Whether a place of a part takes part in the view is kept in the same table.
TEST(Mapping, PlacesAreLeftOutOfTheView) {
  DrawingFixture drawing;
  Assembly assembly;
  ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), assembly.root);
  VekIDftGen2DTo3DStabilizerTable_var table = VekFields(shown.Feature()).GetFeature("GMETable");
  VekIDftLinkableObject_var place;
  auto countThere = [&] {
    int count = 0;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      VekIDftLinkableObject_var own;
      item->GetRepInstance(own.Receive());
      VekListValVekIPrdObject_var path;
      own->GetPathOfInstances(path);
      if (path[1] != assembly.firstBolt) continue;
      place = own;
      ++count;
    }
    return count;
  };
  ASSERT_GT(countThere(), 0);
  VekIDftGen2DTo3DStabilizer_var changes, found;
  ASSERT_EQ(table->AddInstanceMgt(place, VekIDftGen2DTo3DStabilizer::ClassId(), changes.ReceiveAny(), 0),
            S_OK);
  changes->SetUseSpec(0);
  auto find = [&] {
    return table->GetInstanceMgtForProduct(place, VekIDftGen2DTo3DStabilizer::ClassId(), found.ReceiveAny(),
                                           1);
  };
  EXPECT_EQ(find(), S_OK);
  EXPECT_TRUE(found == changes);
  table->Disable();
  EXPECT_EQ(find(), E_FAIL);
  EXPECT_EQ(table->AddInstanceMgt(place, VekIDftGen2DTo3DStabilizer::ClassId(), found.ReceiveAny(), 0), S_OK);
  EXPECT_TRUE(found == changes) << "a second one would be ignored";
  table->Enable();

  VekFields(assembly.bracketPart.hole).SetDouble("Diameter", 8);
  assembly.bracketPart.Update();
  shown.Update();
  EXPECT_EQ(countThere(), 0);
  EXPECT_GT(shown.Feature()->GetDrawItemList().Size(), 0);
}

// So are the bodies of a part: what they hid is seen then, in that place alone, however the part changes.
TEST(Mapping, BodiesAreLeftOutOfTheView) {
  const VekMathVector apart(150, 0, 0);
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    ExamplePart part("Box");
    const VekISpecObject_var base =
        part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 40), 5);
    const VekISpecObject_var lid = part.body = part.factory->CreateBody("Lid");
    auto addPlate = [&] {
      return part.factory->CreatePad(ExampleSketch(part, 20).AddRectangle(-5, -30, 45, 60), 2);
    };
    VekISpecObject_var plate = addPlate();
    part.Update();
    const PartTwice places(part, apart);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(mode);
    const ChangedView shown(view, places.root);
    const VekIDftGen2DTo3DStabilizerTable_var table = VekFields(shown.Feature()).GetFeature("GMETable");
    const VekMathPoint onBase(20, 0, 5), onLid(20, -30, 22);
    ASSERT_FALSE(shown.At(onBase));
    ASSERT_TRUE(shown.At(onLid));

    VekIDftLinkableObject_var place;
    shown.At(onLid)->GetRepInstance(place.Receive());
    EXPECT_EQ(table->Discard3DGeometricalElement(place, part.part), S_FALSE) << "it has no body of its own";
    for (int i = 0; i < 2; ++i) EXPECT_EQ(table->Discard3DGeometricalElement(place, lid), S_OK);
    EXPECT_EQ(shown.Elements().Size(), 1);
    EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
    for (double height : {2, 3, 4}) {
      if (height == 3) {  // the lid is made of something else
        lid->Remove(plate, 0);
        plate = addPlate();
      }
      for (const VekISpecObject_var& pad : {base, plate}) VekFields(pad).SetDouble("Length", 3 + height);
      part.Update();
      shown.Update();
      const VekMathPoint nowOnBase(20, 0, 3 + height), nowOnLid(20, -30, 23 + height);
      EXPECT_TRUE(shown.At(nowOnBase));
      EXPECT_FALSE(shown.At(nowOnLid));
      EXPECT_FALSE(shown.At(nowOnBase + apart));
      EXPECT_TRUE(shown.At(nowOnLid + apart));
      EXPECT_EQ(shown.Elements().Size(), 1);
    }
    VekISpecObject_var(table)->Remove(shown.Elements()[1], 0);
    shown.Update();
    EXPECT_FALSE(shown.At({20, 0, 6})) << "it is back";
  }
}

// The user is told why, and the edge takes its colour until the next update. Scripts are fast: what they
// change right after a refused change counts as soon as the view is ready.
TEST(Mapping, OnlyViewsThatAreNotReadyRecordNothing) {
  BracketView v;
  const VekMathPoint rim(10 - 3.3, 10, 10);
  VekFields view(VekISpecObject_var(v.shown.Feature())->GetFather());
  view.SetBoolean("Locked", true);
  ChangedView::Color(v.shown.At(rim), 255, 0, 0);
  EXPECT_EQ(v.shown.Elements().Size(), 0) << "locked";
  view.SetBoolean("Locked", false);
  ChangedView::Color(v.shown.At(rim), 255, 0, 0);
  EXPECT_EQ(v.shown.Elements().Size(), 1);

  v.shown.Update();
  v.Set(v.bracket.plate, "Length", 14);
  v.bracket.Update();
  ChangedView::Hide(v.shown.At({50, 0, 10}));
  EXPECT_EQ(v.shown.Elements().Size(), 1) << "out of date";
  v.shown.Update();
  ChangedView::Hide(v.shown.At({50, 0, 14}));
  EXPECT_EQ(v.shown.Elements().Size(), 2);
}

TEST(Mapping, SidesOfADetailAreToldApart) {
  const SavedFiles path("detail");
  const Bracket bracket;
  const PartInProduct product(bracket);
  auto side = [](const ChangedView& shown, int segment) {
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (item->GetOperatorSegmentNumber() == segment) return item;
    return VekIDrawItem_var();
  };
  {
    const DrawingFixture drawing;
    const ChangedView shown(drawing.AddView(100, 100, "Detail"));
    const VekIView_var view = VekISpecObject_var(shown.Feature())->GetFather();
    VekIGenerSpec_var(view)->CreateClipping(NewRectangle(drawing.document, 20, -5, 105, 30),
                                            drawing.AddView(0, 0, "Mother"), 0);
    shown.Show(product.root);
    ASSERT_TRUE(side(shown, 3) && side(shown, 4));
    ChangedView::Color(side(shown, 3), 255, 0, 0);
    bracket.document->Save(path("part"));
    product.document->Save(path("product"));
    drawing.document->Save(path("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const ChangedView shown(FindView(drawing));
  ChangedView::Color(side(shown, 4), 0, 0, 255);
  shown.Update();
  EXPECT_THAT(shown.Red(), ElementsAre(side(shown, 3)));
}

// While a file is away, the view is updated and saved without it.
TEST(Mapping, ChangesWaitForAMissingFile) {
  constexpr double kApart = 150;
  const VekMathPoint left(10 - 3.3, 10, 10), right = left + VekMathVector(kApart, 0, 0);
  const SavedFiles path("missing file");
  {
    const DrawingFixture drawing;
    const Bracket bracket, other;
    const VekDocument_var products = VekProductServices::CreateDocument();
    const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Both");
    for (const auto& [part, x] : {std::pair(&bracket, 0.0), std::pair(&other, kApart)}) {
      const VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
      VekProductServices::AddRepresentation(product, part->document);
      VekProductServices::AddInstance(root, product, VekMathTransformation(VekMathVector(x, 0, 0)));
    }
    const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), root, true);
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      ChangedView::Color(item, 255, 0, 0);
    VekIDftGen2DTo3DStabilizerTable_var table = VekFields(shown.Feature()).GetFeature("GMETable");
    VekVisPropertiesValues none;
    VekIDftLinkableObject_var place;
    shown.At(right)->GetRepInstance(place.Receive());
    EXPECT_EQ(table->AddInstanceMgtOnHRV(none, place, 7, 1, 1, 0, shown.At(right)), S_OK);  // of a mesh
    bracket.document->Save(path("bracket"));
    other.document->Save(path("other"));
    products->Save(path("products"));
    drawing.document->Save(path("drawing"));
  }
  path.Rename("other", "away");
  {
    const VekDocument_var drawing = VekDocument::Open(path("drawing"));
    const ChangedView shown(FindView(drawing));
    const int changes = shown.Elements().Size();
    EXPECT_EQ(shown.Update(), 0);
    EXPECT_EQ(shown.Elements().Size(), changes);
    EXPECT_FALSE(shown.At(right));
    EXPECT_THAT(shown.Red(), ElementsAreArray(shown.Feature()->GetDrawItemList()));
    EXPECT_THAT(Dump(FindView(drawing)),
                testing::HasSubstr("warning: A 3D component that the view refers to"));
    drawing->Save(path("drawing"));
  }
  path.Rename("away", "other");
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const ChangedView shown(FindView(drawing));
  shown.Update();
  EXPECT_TRUE(shown.At(right));
  EXPECT_THAT(shown.Red(), ElementsAreArray(shown.Feature()->GetDrawItemList()));
}

TEST(Mapping, ChangesAreSavedWithTheDrawing) {
  const SavedFiles path("saved changes");
  {
    BracketView v;
    ChangedView::Color(v.shown.At({10 - 3.3, 10, 10}), 255, 0, 0);
    v.bracket.document->Save(path("bracket.part"));
    v.products->Save(path("bracket.product"));
    v.document->Save(path("drawing"));
  }
  VekDocument_var drawing = VekDocument::Open(path("drawing")),
                  part = VekDocument::Open(path("bracket.part"));
  auto enlargeHoles = [&](double diameter) {
    VekISpecObject_var root = VekIPrtContainer_var(part->GetSpecContainer())->GetPart();
    VekListValVekISpecObject_var features;
    VekDbiProtectedServices::GetAllChildrenLike(root, "VekISpecObject", features);
    for (const VekISpecObject_var& feature : features)
      if (VekFields(feature).GetDouble("Diameter") < 8) VekFields(feature).SetDouble("Diameter", diameter);
    root->Update();
  };
  ChangedView shown(FindView(drawing));
  ASSERT_TRUE(shown.At({10 - 3.3, 10, 10}));
  EXPECT_THAT(shown.Red(), ElementsAre(shown.At({10 - 3.3, 10, 10})));

  // A reopened drawing listens to the user as before.
  ChangedView::Color(shown.At({90 - 3.3, 50, 10}), 255, 0, 0);
  ChangedView::Hide(shown.At({50, 0, 10}));
  enlargeHoles(7);
  shown.Update();
  EXPECT_THAT(shown.Red(), UnorderedElementsAre(shown.At({10 - 3.5, 10, 10}), shown.At({90 - 3.5, 50, 10})));
  EXPECT_THAT(shown.Hidden(), ElementsAre(shown.At({50, 0, 10})));
}

static VekListValVekIDrawItem_var ListFilletLines(const ChangedView& shown) {
  VekListValVekIDrawItem_var lines;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
    if (item->IsFromFillet() && item->GetShowMode() == VekDrwVisible && !item->GetProvFaces(1, 0).Size())
      lines.Append(item);
  return lines;
}

// They name no face of the model, and must not: nothing of it lies there. An equal part that joins it has
// others.
TEST(Mapping, ChangesOfFilletLinesLast) {
  for (const VekFilletRepresentation mode :
       {VekFilletSymbolic, VekFilletOriginalEdges, VekFilletProjectedOriginalEdges}) {
    SCOPED_TRACE(mode);
    const Bracket bracket;
    const PartTwice product(bracket);
    VekProductServices::Remove(product.second);
    const DrawingFixture drawing;
    const double down = std::sqrt(2 / 3.0), side = std::sqrt(0.5), depth = std::sqrt(1 / 6.0);
    const VekIView_var view = drawing.AddView(
        100, 100, "View", {{}, VekMathVector(side, side, 0), VekMathVector(-depth, depth, down)});
    VekIGenerSpec_var(view)->SetFilletRepresentation(mode);
    const ChangedView shown(view, product.root);
    const VekListValVekIDrawItem_var lines = ListFilletLines(shown);
    ASSERT_GT(lines.Size(), 2);
    ChangedView::Color(lines[1], 255, 0, 0);
    ChangedView::Hide(lines[2]);
    shown.Delete(lines[3]);
    for (int parts = 1; parts <= 2; ++parts) {
      VekISpecObject_var(shown.Feature())->SetUpToDate(false);
      shown.Update();
      EXPECT_EQ(ListFilletLines(shown).Size(), parts * lines.Size() - 1);
      EXPECT_EQ(shown.Red().Size(), 1);
      EXPECT_EQ(shown.Hidden().Size(), 1);
      VekProductServices::AddInstance(product.root, product.part,
                                      VekMathTransformation(VekMathVector(150, 0, 0)));
    }
  }
}

// The part from above, with lines in place of its fillets.
struct SymbolicFillets : DrawingFixture {
  explicit SymbolicFillets(const ExamplePart& part) : product(part), shown(Add(), product.root) {}
  VekIView_var Add() const {
    const VekIView_var view = AddView(100, 100, "View");
    VekIGenerSpec_var(view)->SetFilletRepresentation(VekFilletSymbolic);
    return view;
  }

  const PartInProduct product;
  const ChangedView shown;
};

// One line stands for two fillets.
TEST(Mapping, ChangesOfFilletLinesLastWhereTheyRunOn) {
  ExamplePart part("Block");
  for (const double left : {0, 20})
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(left, 0, left + 20, 20), 10 + left / 10);
  part.Update();
  part.factory->CreateFillet(
      {VekPartServices::PickEdge(part.body, {10, 0, 10}), VekPartServices::PickEdge(part.body, {30, 0, 12})},
      3);
  part.Update();
  const SymbolicFillets drawing(part);
  const ChangedView& shown = drawing.shown;
  ASSERT_EQ(ListFilletLines(shown).Size(), 1);
  ChangedView::Color(ListFilletLines(shown)[1], 255, 0, 0);
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), 1);
}

TEST(Mapping, ChangesOfFilletLinesLastWhereASlotPartsThem) {
  ExamplePart part("Block");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 20), 10);
  part.Update();
  part.factory->CreateFillet({VekPartServices::PickEdge(part.body, {10, 0, 10})}, 3);
  const VekISpecObject_var slot =
      part.factory->CreatePocket(ExampleSketch(part, 10).AddRectangle(10, -5, 15, 25), 5);
  part.Update();
  const SymbolicFillets drawing(part);
  const ChangedView& shown = drawing.shown;
  ASSERT_EQ(ListFilletLines(shown).Size(), 2);
  ChangedView::Color(ListFilletLines(shown)[1], 255, 0, 0);
  const std::vector<long> changed = See(shown.Red()[1]);
  for (const bool isParted : {true, false, true}) {
    VekPartServices::SetActive(slot, isParted);
    part.Update();
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
    ASSERT_EQ(shown.Red().Size(), 1);
    EXPECT_EQ(See(shown.Red()[1]) == changed, isParted);
  }
  EXPECT_EQ(shown.Elements().Size(), 1);
}

// Quick details and broken views cut the lines that are there already.
TEST(Mapping, ChangesOfFilletLinesLastInQuickDetails) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  const VekIView_var mother = drawing.AddView(100, 100, "Mother", ChangedView::Plane());
  VekIGenerSpec_var(mother)->SetFilletRepresentation(VekFilletSymbolic);
  const ChangedView whole(mother, product.root);
  VekIDftView_var made;
  VekIDftGenViewFactory_var(drawing.sheet)
      ->CreateDetailViewFromCircle(300, 100, VekDrwQuickDetail, {72, 25}, 20, VekIDftView_var(mother),
                                   made.Receive(), "", 1, nullptr, 0);
  const ChangedView detail{VekIView_var(made)};
  const VekListValVekIDrawItem_var lines = ListFilletLines(detail);
  ASSERT_GT(lines.Size(), 0);
  for (const VekIDrawItem_var& line : lines) ChangedView::Color(line, 255, 0, 0);
  VekISpecObject_var(detail.Feature())->SetUpToDate(false);
  detail.Update();
  EXPECT_EQ(detail.Red().Size(), lines.Size());
}

// Thin chain lines where what is cut steps or bends, and others where the profile ends within the part.
TEST(Mapping, ChangesOfStepsBendsAndEndsInCutsLast) {
  const struct {
    const char* name;
    int unfolding;
    std::vector<VekMathPoint2D> profile;
  } cases[] = {{"step", VekSectionAsDrawn, {{-5, 30}, {40, 30}, {40, 10}, {105, 10}}},
               {"bend", VekSectionUnfolded, {{-5, 30}, {40, 30}, {105, 50}}},
               {"two bends", VekSectionUnfolded, {{-5, 10}, {30, 10}, {60, 45}, {105, 45}}},
               {"one end", VekSectionAsDrawn, {{-5, 30}, {40, 30}}},
               {"two ends", VekSectionAsDrawn, {{30, 10}, {60, 10}}},
               {"ends and a bend", VekSectionUnfolded, {{20, 30}, {40, 30}, {60, 40}}}};
  for (const int type : {VekSectionFacesOnly, VekSectionAndBehind})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " in a section of type " << type);
      const Bracket bracket;
      const PartInProduct product(bracket);
      const DrawingFixture drawing;
      const VekISketch_var profile = NewProfile(drawing.document);
      for (std::size_t i = 1; i < c.profile.size(); ++i) {
        const double from[] = {c.profile[i - 1].GetX(), c.profile[i - 1].GetY()},
                     to[] = {c.profile[i].GetX(), c.profile[i].GetY()};
        VekI2DWFFactory_var(profile)->CreateLine(from, to);
      }
      const VekIView_var view =
          drawing.AddView(150, 150, "View", {{}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)});
      VekIGenerSpec_var(view)->CreateSection(profile, c.unfolding, type, {0, 1, 0},
                                             drawing.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
      const ChangedView shown(view, product.root);
      const auto listLines = [&] {
        VekListValVekIDrawItem_var lines;
        for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
          if (!item->GetProvFaces(1, 0).Size() && item->GetShowMode() == VekDrwVisible) lines.Append(item);
        return lines;
      };
      const VekListValVekIDrawItem_var lines = listLines();
      ASSERT_GT(lines.Size(), 0);
      ChangedView::Color(lines[1], 255, 0, 0);
      shown.Update();
      EXPECT_GT(shown.Red().Size(), 0);
      for (const VekIDrawItem_var& line : listLines()) ChangedView::Hide(line);
      VekISpecObject_var(shown.Feature())->SetUpToDate(false);
      shown.Update();
      EXPECT_EQ(shown.Hidden().Size(), lines.Size());
      EXPECT_GT(shown.Red().Size(), 0);
    }
}

static VekMathPoint ColorOf(VekBaseUnknown* line) {
  int red = 0, green = 0, blue = 0;
  VekDftVisPropertiesToolbox::GetColor(line, red, green, blue);
  return VekMathPoint(red, green, blue);
}

// As on edges, the choice for one line is stronger than that for its product; each property for itself.
TEST(Mapping, AxisLinesKeepWhatTheUserChoseForThem) {
  const DrawingFixture drawing;
  const Assembly assembly;
  const VekIView_var view =
      drawing.AddView(100, 100, "View", {{}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)});
  const ChangedView shown(view, assembly.root, true);
  const VekIDftGen2DTo3DStabilizerTable_var table = VekFields(shown.Feature()).GetFeature("GMETable");
  const VekIPrdObject_var all = FindOccurrence(assembly.root, {});
  const auto paint = [&](unsigned green) {
    VekVisPropertiesValues values;
    values.SetColor(0, green, 0);
    values.SetShowAttr(VekShown);
    EXPECT_EQ(table->ApplyOverloadGraphicProperties(all, values), S_OK);
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
  };
  const auto listLines = [&](const VekMathPoint& color) {
    VekListValVekBaseUnknown_var all, found;
    view->ListElements(VekIDrwAxisLine::ClassId(), all);
    for (const VekBaseUnknown_var& line : all)
      if (ColorOf(line) == color) found.Append(line);
    return found;
  };
  const VekMathPoint black(0, 0, 0), pink(255, 0, 255);
  const int others = listLines(black).Size();
  paint(200);
  const VekListValVekBaseUnknown_var lines = listLines({0, 200, 0});
  ASSERT_GT(lines.Size(), 1);
  VekVisPropertiesValues chosen;
  chosen.SetColor(255, 0, 255);
  VekIVisProperties_var(lines[1])->SetPropertiesAtt(chosen, VekPropertyColor, VekGeomLines);
  VekDftVisPropertiesToolbox::SetShowMode(lines[2], 1);
  paint(100);
  EXPECT_EQ(listLines(pink).Size(), 1);
  EXPECT_EQ(listLines({0, 100, 0}).Size(), lines.Size() - 1) << "the hidden one follows in its colour";
  int hidden = 0;
  VekDftVisPropertiesToolbox::GetShowMode(lines[2], hidden);
  EXPECT_TRUE(hidden);
  EXPECT_EQ(listLines(black).Size(), others - lines.Size());

  VekIUnknownList_var elements;
  VekBaseUnknown_var element;
  table->GetAllInstanceMgt(VekIVisProperties::ClassId(), elements.Receive());
  elements->Item(0, element.Receive());
  VekIVisProperties_var(element)->ResetPropertiesAtt(VekPropertyColor, VekGeomLines);
  VekIVisProperties_var(element)->ResetPropertiesAtt(VekPropertyShow, VekGeomObject);
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  shown.Update();
  EXPECT_EQ(listLines({0, 100, 0}).Size(), 0) << "the last look taken back leaves them too";
}
