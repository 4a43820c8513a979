// Areas of cut faces: which pattern they get, and what becomes of it when the user or the material changes
// it.
#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <map>
#include <memory>
#include <set>

#include "platform/dialogs/application.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/patterns.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/runtime/object_services.h"
#include "platform/runtime/paths.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/drawings.h"
#include "tests/support/materials.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"
#include "visualisation/item_properties.h"

namespace {

// The assembly, cut through base plate, bracket and a bolt.
struct CutAssembly : DrawingFixture {
  Assembly assembly;

  VekIView_var AddCutView(const char* name) const {
    const VekIView_var view =
        AddView(100, 100, name, {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)});
    AddBreakout(view, NewRectangle(document, -100, -100, 300, 30), -100, 100);
    ChangedView(view).Show(assembly.root);
    return view;
  }
};

VekListVal<VekIDrawShape_var> ShapesOf(const VekIView_var& view) {
  VekListVal<VekIDrawShape_var> shapes;
  for (const VekBaseUnknown_var& shape : GenerationOf(view)->GetShapeList())
    shapes.Append(VekIDrawShape_var(shape));
  return shapes;
}

std::string PartOf(const VekIDrawShape_var& shape) {
  VekIDftLinkableObject_var object;
  VekListValVekIPrdObject_var path;
  if (SUCCEEDED(shape->GetLinkableObject(object.Receive()))) object->GetPathOfInstances(path);
  return path.Size() ? VekIAlias_var(path[1])->GetAlias().ToStdString() : std::string();
}

std::string PatternOf(const VekIDrawShape_var& shape) {
  VekUnicodeString name;
  const VekIDrwPattern_var pattern = shape->GetPattern();
  VekIDrwHatchingPattern_var hatching = pattern;
  pattern->GetName(name);
  return name.ToStdString() + (hatching ? ' ' + std::to_string(static_cast<int>(hatching->GetAngle())) : "");
}

// "Base.1: Normal 45": one entry for all areas that look alike.
using Look = std::set<std::string>;
Look LookOf(const VekIView_var& view) {
  Look look;
  for (const VekIDrawShape_var& shape : ShapesOf(view)) look.insert(PartOf(shape) + ": " + PatternOf(shape));
  return look;
}

VekIDrawShape_var FirstOf(const VekIView_var& view, const std::string& part) {
  for (const VekIDrawShape_var& shape : ShapesOf(view))
    if (PartOf(shape) == part) return shape;
  return nullptr;
}

std::string Read(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}
std::string Print(VekISheet* sheet) {
  const std::string path = testing::TempDir() + "areas.svg";
  EXPECT_EQ(VekPrintSheet(sheet, path.c_str()), "");
  return Read(path);
}
// What the screen shows of a view.
std::string Show(const VekIView_var& view) {
  const std::string path = testing::TempDir() + "screen.svg";
  VekSheetPrinter printer({});
  printer.AddView("View", *VekI2DGeoVisu_var(GenerationOf(view))->GetRep(), {});
  EXPECT_EQ(printer.Write(path.c_str()), "");
  return Read(path);
}

}  // namespace

TEST(Shapes, OfOnePartLookAlikeInAllViews) {
  const CutAssembly drawn;
  const VekIView_var first = drawn.AddCutView("First"), second = drawn.AddCutView("Second");
  EXPECT_EQ(LookOf(first), (Look{"Base plate.1: Normal 45", "Bolt.1: Normal 30", "Bracket.1: Normal 135"}));
  EXPECT_EQ(LookOf(second), LookOf(first));
}

TEST(Shapes, KeepWhatTheUserChose) {
  const CutAssembly drawn;
  const VekIView_var first = drawn.AddCutView("First"), second = drawn.AddCutView("Second");
  const Look before = LookOf(first);
  const std::string printedBefore = Print(drawn.sheet), shownBefore = Show(second);
  const Look after = {"Base plate.1: Normal 45", "Bolt.1: Normal 30", "Bracket.1: Mine 70"};

  VekUndoManager::Begin("Hatching");
  VekIDrwHatchingPattern_var pattern;
  drawn.factory->CreatePattern(VekHatching, VekIDrwHatchingPattern::ClassId(), pattern.ReceiveAny());
  pattern->SetName("Mine");
  pattern->SetAngle(70);
  const int isChosen = 1;
  FirstOf(first, "Bracket.1")->ReplacePattern(pattern, &isChosen);
  VekUndoManager::Commit();
  EXPECT_EQ(LookOf(first), after);
  EXPECT_EQ(LookOf(second), after);
  const std::string printedAfter = Print(drawn.sheet);
  EXPECT_NE(printedAfter, printedBefore);
  EXPECT_NE(Show(second), shownBefore);

  VekUndoManager::Undo();
  EXPECT_EQ(LookOf(first), before);
  EXPECT_EQ(LookOf(second), before);
  EXPECT_EQ(Print(drawn.sheet), printedBefore);
  EXPECT_EQ(Show(second), shownBefore);
  VekUndoManager::Redo();
  EXPECT_EQ(LookOf(second), after);
  EXPECT_EQ(Print(drawn.sheet), printedAfter);

  VekISpecObject_var(GenerationOf(second))->SetUpToDate(false);
  ChangedView(second).Update();
  EXPECT_EQ(LookOf(second), after) << "after an update";

  const SavedFiles files("areas");
  files.Save(drawn.assembly);
  drawn.document->Save(files("drawing"));
  const VekDocument_var reopened = VekDocument::Open(files("drawing"));
  EXPECT_EQ(LookOf(VekISheet_var(VekGetDrawing(reopened)->GetSheets()[1])->GetViews()[3]), after);
}

// Older drawings have them in each view.
TEST(Shapes, OfOnePartMayHaveSeveralTables) {
  const CutAssembly drawn;
  const VekIView_var first = drawn.AddCutView("First"), second = drawn.AddCutView("Second");
  const VekIDrawShape_var bracket = FirstOf(second, "Bracket.1");
  const VekISpecObject_var table = InstanciateForCopy(bracket->GetPatternMappingTable(), "", nullptr,
                                                      VekIPatternMappingTable::ClassName());
  VekIDrwTechnoSpec_var(GenerationOf(second))->AddTechnoSpec(table);
  bracket->SetPatternMappingTable(table);
  ASSERT_EQ(FirstOf(first, "Bracket.1")->SetStandardPattern("Wide", 1), S_OK);
  EXPECT_EQ(PatternOf(bracket), "Wide 0");
  ASSERT_EQ(bracket->SetStandardPattern("Narrow", 1), S_OK);
  EXPECT_EQ(PatternOf(FirstOf(first, "Bracket.1")), "Narrow 0");
}

// Programs reach the pattern itself.
TEST(Shapes, AreDrawnAnewWhenTheirPatternChanges) {
  const CutAssembly drawn;
  const VekIView_var first = drawn.AddCutView("First"), second = drawn.AddCutView("Second");
  const std::string before = Show(first);
  VekIDftPattern_var pattern;
  ASSERT_EQ(VekIDrwGenDrawShape_var(FirstOf(second, "Bracket.1"))->GetShapePattern(pattern.Receive()), S_OK);
  pattern->SetColor(0xFF000000);
  EXPECT_TRUE(Show(first) != before);
}

TEST(Shapes, KeepWhatTheUserChoseForAPartThatIsMissingOnce) {
  const CutAssembly drawn;
  const VekIView_var view = drawn.AddCutView("View");
  ASSERT_EQ(FirstOf(view, "Bracket.1")->SetStandardPattern("Wide", 1), S_OK);
  const VekIDftGenViewLinks_var links = LinksOf(view);
  ASSERT_EQ(links->RemoveAllLinks(), S_OK);
  ChangedView(view).Show(FindOccurrence(drawn.assembly.root, {drawn.assembly.base}));
  EXPECT_EQ(LookOf(view), Look{"Base plate.1: Normal 45"});
  ASSERT_EQ(links->RemoveAllLinks(), S_OK);
  ChangedView(view).Show(drawn.assembly.root);
  EXPECT_TRUE(LookOf(view).contains("Bracket.1: Wide 0"));
}

TEST(Shapes, KeepTheirPatternWhileTheirPartIsOutOfSight) {
  const SavedFiles files("Waiting patterns");
  const Look before = {"Base plate.1: Wide 0", "Bolt.1: Normal 30", "Bracket.1: Normal 135"};
  {
    const CutAssembly drawn;
    const VekIView_var view = drawn.AddCutView("View");
    ASSERT_EQ(FirstOf(view, "Base plate.1")->SetStandardPattern("Wide", 1),
              S_OK);  // the first one is free now
    VekVisPropertiesValues hidden;
    hidden.SetShowAttr(VekHidden);
    const VekIPrdObject_var bracket = drawn.assembly.bracket;
    const VekMathTransformation place(VekMathVector(20, 20, 12)), outOfTheCut(VekMathVector(20, 300, 12));
    const std::pair<std::function<void()>, std::function<void()>> passing[] = {
        {[&] { VekProductServices::SetLooks(bracket, hidden); },
         [&] { VekProductServices::SetLooks(bracket, {}); }},
        {[&] { VekProductServices::SetPosition(bracket, outOfTheCut); },
         [&] { VekProductServices::SetPosition(bracket, place); }}};
    for (const auto& [begins, ends] : passing) {
      begins();
      ChangedView(view).Update();
      EXPECT_EQ(LookOf(view).size(), 2u);
      ends();
      ChangedView(view).Update();
      EXPECT_EQ(LookOf(view), before);
    }
    files.Save(drawn.assembly);
    drawn.document->Save(files("drawing"));
  }
  files.Rename("bracket", "away");
  for (const bool isMissing : {true, false}) {
    const VekDocument_var drawing = VekDocument::Open(files("drawing"));
    const VekIView_var view = FindView(drawing);
    ChangedView(view).Update();
    EXPECT_EQ(LookOf(view).size(), isMissing ? 2u : 3u);
    if (!isMissing) {
      EXPECT_EQ(LookOf(view), before);
    }
    drawing->Save(files("drawing"));
    if (isMissing) files.Rename("away", "bracket");
  }
}

// The view that came first has the pattern, and the others share it.
TEST(Shapes, KeepTheirPatternWhenAnotherViewIsDeleted) {
  const CutAssembly drawn;
  const VekIView_var first = drawn.AddCutView("First"), second = drawn.AddCutView("Second");
  ASSERT_EQ(FirstOf(second, "Bracket.1")->SetStandardPattern("Wide", 1), S_OK);
  const Look chosen = LookOf(first);
  VekUndoManager::Begin("Delete");
  VekDibProtectedServices::DeleteSpecAndConnection(first);
  VekUndoManager::Commit();
  EXPECT_EQ(LookOf(second), chosen);
  VekUndoManager::Undo();
  EXPECT_EQ(LookOf(first), chosen);
  VekUndoManager::Redo();
  VekISpecObject_var(GenerationOf(second))->SetUpToDate(false);
  ChangedView(second).Update();
  EXPECT_EQ(LookOf(second), chosen);
  const VekIContainer_var container = drawn.document->GetSpecContainer();
  EXPECT_EQ(container->ListMembersHere(VekIDrwPattern::ClassName()).Size(), 3) << "one for each part";
}

// Whichever view is copied, and has the pattern itself or shares it with another one.
TEST(Shapes, OfCopiedViewsLookLikeTheOthers) {
  for (const char* copied : {"First", "Second"}) {
    SCOPED_TRACE(copied);
    const CutAssembly drawn;
    const VekIView_var first = drawn.AddCutView("First"), second = drawn.AddCutView("Second");
    const VekIView_var source = copied == std::string("First") ? first : second;
    ASSERT_EQ(FirstOf(first, "Bracket.1")->SetStandardPattern("Wide", 1), S_OK);
    const Look chosen = LookOf(first);

    const DrawingFixture elsewhere;
    const VekIView_var away = Copy(drawn, {source}, &elsewhere)[0];
    EXPECT_EQ(LookOf(away), chosen);
    ChangedView(away).Update();
    EXPECT_EQ(LookOf(away), chosen);

    const VekIView_var copy = Copy(drawn, {source})[0];
    for (const char* pattern : {"Normal", "Wide"})
      for (const VekIView_var& changed : {first, copy}) {
        ASSERT_EQ(FirstOf(changed, "Base plate.1")->SetStandardPattern(pattern, 1), S_OK);
        EXPECT_EQ(LookOf(copy), LookOf(first));
        EXPECT_EQ(LookOf(second), LookOf(first));
      }
    ChangedView(copy).Update();
    const VekIContainer_var container = drawn.document->GetSpecContainer();
    EXPECT_EQ(container->ListMembersHere(VekIDrwPattern::ClassName()).Size(), 3) << "one for each part";
  }
}

// Also where they had been in several views.
TEST(Shapes, LeaveNothingWhenTheirPartsAreGone) {
  const CutAssembly drawn;
  const VekIView_var first = drawn.AddCutView("First"), second = drawn.AddCutView("Second");
  for (const VekIView_var& view : {first, second}) {
    VekIDftGenViewLinks_var links;
    GenerationOf(view)->GetViewLinks(links.Receive());
    ASSERT_EQ(links->RemoveAllLinks(), S_OK);
    ChangedView(view).Show(drawn.assembly.bracket);
    EXPECT_EQ(LookOf(view).size(), 1u);
  }
  const VekIContainer_var container = drawn.document->GetSpecContainer();
  const auto countTables = [&] {
    return container->ListMembersHere(VekIPatternMappingTable::ClassName()).Size();
  };
  EXPECT_EQ(countTables(), 1);
  ChangedView(first).Show(drawn.assembly.root);
  EXPECT_EQ(countTables(), 3);
  VekProductServices::Remove(drawn.assembly.firstBolt);
  ChangedView(first).Update();
  EXPECT_EQ(countTables(), 2);
}

// Isolated views keep their own patterns, and none that follows a part.
TEST(Shapes, LeaveNothingWhenNoOtherViewFollowsTheModel) {
  for (const bool isFirstIsolated : {true, false}) {
    SCOPED_TRACE(isFirstIsolated);
    const CutAssembly drawn;
    VekIView_var isolated = drawn.AddCutView("First"), deleted = drawn.AddCutView("Second");
    if (!isFirstIsolated) std::swap(isolated, deleted);
    const Look before = LookOf(deleted);
    const auto countTables = [&] {
      const VekIContainer_var container = drawn.document->GetSpecContainer();
      return container->ListMembersHere(VekIPatternMappingTable::ClassName()).Size();
    };
    ASSERT_EQ(VekGetGenerated<VekIIsolate>(VekIDftView_var(isolated))->Isolate(nullptr), S_OK);
    EXPECT_EQ(countTables(), 3);
    EXPECT_EQ(LookOf(deleted), before);
    VekDibProtectedServices::DeleteSpecAndConnection(deleted);
    EXPECT_EQ(countTables(), 0);
  }
}

// There are fewer hatchings than blocks, and each block has the same one as the block above it when they are
// taken one after the other.
TEST(Shapes, ThatTouchAreHatchedDifferently) {
  constexpr int kHatchings = 30;
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 10, 10), 10);
  block.Update();
  const PartInProduct part(block);
  const VekIPrdObject_var wall = VekProductServices::CreateProduct(part.document, "Wall");
  for (int i = 0; i < 3 * kHatchings; ++i)
    VekProductServices::AddInstance(
        wall, part.root, VekMathTransformation(VekMathVector(i % kHatchings * 10, i / kHatchings * 10, 0)));
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  AddBreakout(view, NewRectangle(drawing.document, -100, -100, 1000, 1000), 5, 100);
  ChangedView(view).Show(wall);

  std::map<std::pair<long, long>, std::string> patterns;
  for (const VekIDrawShape_var& shape : ShapesOf(view)) {
    const VekMathPoint2D corner = shape->GetBox2D().GetLow();
    patterns[{std::lround(corner.GetX() / 10), std::lround(corner.GetY() / 10)}] = PatternOf(shape);
  }
  ASSERT_EQ(patterns.size(), 3u * kHatchings);
  for (const auto& [at, pattern] : patterns)
    for (const auto& next : {std::pair(at.first + 1, at.second), std::pair(at.first, at.second + 1)})
      if (patterns.count(next)) {
        EXPECT_NE(patterns[next], pattern) << next.first << ", " << next.second;
      }
}

// Materials decide when the standard says so. Parts of one material are still told apart.
TEST(Shapes, FollowTheirMaterial) {
  const CutAssembly drawn;
  HatchByMaterial(drawn.document);
  const HatchedMaterial steel("Steel", 60);
  steel.ApplyTo(drawn.assembly.base);
  steel.ApplyTo(drawn.assembly.bracket);

  const VekIView_var view = drawn.AddCutView("View"), other = drawn.AddCutView("Other");
  EXPECT_EQ(LookOf(view), (Look{"Base plate.1: Steel 60", "Bolt.1:  30", "Bracket.1: Steel 45"}));
  const std::string shownBefore = Show(other);
  EXPECT_EQ(ChangedView(view).Status(), VekDftUpToDate);

  steel.pattern->SetName("Stainless steel");
  steel.pattern->SetAngle(20);
  EXPECT_EQ(ChangedView(view).Status(), VekDftNotUpToDate);
  ChangedView(view).Update();
  const std::string base = "Base plate.1: Stainless steel 20", bracket = "Bracket.1: Stainless steel 45";
  EXPECT_EQ(LookOf(view), (Look{base, "Bolt.1:  30", bracket}));
  EXPECT_EQ(LookOf(other), LookOf(view));
  EXPECT_TRUE(Show(other) != shownBefore) << "it shares the pattern, and is drawn anew";
  EXPECT_EQ(ChangedView(view).Status(), VekDftUpToDate);

  steel.ApplyTo(drawn.assembly.firstBolt);
  EXPECT_EQ(ChangedView(view).Status(), VekDftNotUpToDate);
  ChangedView(view).Update();
  EXPECT_EQ(LookOf(view), (Look{base, "Bolt.1: Stainless steel 135", bracket}))
      << "the bolt has a material now, and the others keep their angle";
  EXPECT_EQ(ChangedView(view).Status(), VekDftUpToDate);
}

// Lines at 315 degrees look like those at 135.
TEST(Shapes, OfOneMaterialDifferInDirection) {
  const CutAssembly drawn;
  HatchByMaterial(drawn.document);
  const HatchedMaterial steel("Steel", 45);
  steel.ApplyTo(drawn.assembly.base);
  steel.ApplyTo(drawn.assembly.bracket);
  const VekIView_var view = drawn.AddCutView("View");
  steel.ApplyTo(drawn.assembly.firstBolt);
  ChangedView(view).Update();
  EXPECT_EQ(LookOf(view), (Look{"Base plate.1: Steel 45", "Bolt.1: Steel 30", "Bracket.1: Steel 135"}));
}

TEST(Shapes, TakeNoPatternFromOtherParts) {
  const CutAssembly drawn;
  const VekIView_var view = drawn.AddCutView("View");
  const Look before = LookOf(view);
  const VekIDrawShape_var bracket = FirstOf(view, "Bracket.1");
  const int isChosen = 1;
  bracket->ReplacePattern(FirstOf(view, "Base plate.1")->GetPattern(), &isChosen);
  bracket->ReplacePattern(nullptr, &isChosen);
  EXPECT_EQ(LookOf(view), before);
  const VekIDrwPattern_var own = bracket->GetPattern();
  VekIDrwHatchingPattern_var(own)->SetAngle(70);
  bracket->ReplacePattern(own, &isChosen);
  EXPECT_EQ(LookOf(view), (Look{"Base plate.1: Normal 45", "Bolt.1: Normal 30", "Bracket.1: Normal 70"}));
}

TEST(Shapes, CanBePaintedLikeOthers) {
  const CutAssembly drawn;
  const VekIView_var view = drawn.AddCutView("View");
  const VekIDrawShape_var base = FirstOf(view, "Base plate.1"), bolt = FirstOf(view, "Bolt.1");
  EXPECT_EQ(base->SetStandardPattern("Nobody's", 1), E_INVALIDARG);
  ASSERT_EQ(base->SetStandardPattern("Wide", 1), S_OK);
  const VekBaseUnknown_var path = new VekPathElement(bolt), line = new VekPathElement(view);
  VekSO_var selection = new VekCSO;
  VekSysDynamicCast<VekCSO>(selection)->AddSO(VekSO_var(new VekSO(path)));
  VekSysDynamicCast<VekCSO>(selection)->AddSO(VekSO_var(new VekSO(line)));
  EXPECT_EQ(VekIDrwPainterProperties_var(base)->ApplyPainterProperties(selection), S_OK);
  EXPECT_EQ(selection->GetSize(), 1) << "what is no area leaves the selection";
  EXPECT_EQ(LookOf(view), (Look{"Base plate.1: Wide 0", "Bolt.1: Wide 0", "Bracket.1: Normal 135"}));
}

// A table with a tag of its own gives nothing, and takes nothing.
TEST(Shapes, WithATagKeepTheirOwnPattern) {
  const CutAssembly drawn;
  const VekIView_var first = drawn.AddCutView("First");
  const VekIDrawShape_var base = FirstOf(first, "Base plate.1");
  int tag = 7;
  EXPECT_TRUE(FAILED(base->GetHFRTag(tag)));
  EXPECT_EQ(tag, 0);
  EXPECT_EQ(base->SetHFRTag(5), S_OK);
  EXPECT_EQ(base->GetHFRTag(tag), S_OK);
  EXPECT_EQ(tag, 5);
  EXPECT_GE(GenerationOf(first)->GetShapeListFromTag(5).Size(), 1);
  EXPECT_EQ(GenerationOf(first)->GetShapeListFromTag(6).Size(), 0);
}

TEST(Shapes, BecomePlainAreaFills) {
  const CutAssembly drawn;
  const VekIView_var view = drawn.AddCutView("View");
  const int areas = ShapesOf(view).Size();
  VekListValVekBaseUnknown_var created;
  ASSERT_EQ(VekIIsolate_var(FirstOf(view, "Base plate.1"))->Isolate(&created), S_OK);
  ASSERT_EQ(created.Size(), 1);
  VekIDrwHatchingPattern_var pattern = VekIDrwAreaFill_var(created[1])->GetPattern();
  ASSERT_TRUE(pattern);
  EXPECT_EQ(pattern->GetAngle(), 45);
  EXPECT_EQ(ShapesOf(view).Size(), areas - 1);
}

// Old drawings let areas have one, whatever their pattern's.
TEST(Shapes, TakeTheirOwnColorAlong) {
  const CutAssembly drawn;
  const VekIView_var view = drawn.AddCutView("View");
  VekFields(GenerationOf(view)).SetInteger("DrwGenShapeOVPK2Mode", 1);
  const VekIDrawShape_var colored = FirstOf(view, "Base plate.1"), plain = FirstOf(view, "Bolt.1");
  const VekHandle<VekEarlyGenShapeExtIVisProperties> properties = colored;
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  properties->SetExtendedTypeAllowed(true);
  ASSERT_EQ(properties->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines), S_OK);
  properties->SetExtendedTypeAllowed(false);
  for (const auto& [area, expected] : {std::pair(colored, 0xFF0000u), std::pair(plain, 0u)}) {
    VekListValVekBaseUnknown_var created;
    ASSERT_EQ(VekIIsolate_var(area)->Isolate(&created), S_OK);
    const VekIDrwPattern_var pattern = VekIDrwAreaFill_var(created[1])->GetPattern();
    const std::unique_ptr<VekPatternVisu> filling(pattern->GetDescription());
    double offset, angle, pitch;
    int lineType, thickness;
    unsigned color = 1;
    ASSERT_EQ(dynamic_cast<VekHatchingPattern&>(*filling).GetHatch(0, offset, angle, pitch, lineType,
                                                                   thickness, color),
              S_OK);
    EXPECT_EQ(color >> 8, expected);
  }
}

namespace {

// A part that is cut lengthwise. A bracket is cut through two of its holes: in three areas.
struct CutPart : DrawingFixture, PartInProduct {
  using PartInProduct::PartInProduct;
  ChangedView AddCutView(int generationMode) const {
    const VekIView_var view =
        AddView(100, 100, "View", {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)});
    view->GetGenerSpec()->SetGenerationMode(generationMode);
    const VekIDftGenView_var generation = GenerationOf(view);
    generation->SetBox3DPoints({-100, 10, -100}, {300, 10, -100}, {-100, 200, -100}, {-100, 10, 100});
    generation->SetBox3DClipping(0, 0);
    const ChangedView shown(view);
    shown.Show(root);
    return shown;
  }
};

// From left to right: "0..7" and so on.
std::vector<std::string> PlacesOf(const ChangedView& shown) {
  std::map<double, std::string> places;
  for (const VekIDrawShape_var shape : shown.Feature()->GetShapeList()) {
    const VekMathBox2D box = shape->GetBox2D();
    int hidden = 0;
    VekDftVisPropertiesToolbox::GetShowMode(shape, hidden);
    places[box.GetXMin()] = std::to_string(std::lround(box.GetXMin())) + ".." +
                            std::to_string(std::lround(box.GetXMax())) + (hidden ? " hidden" : "");
  }
  std::vector<std::string> list;
  for (const auto& [left, place] : places) list.push_back(place);
  return list;
}
VekIDrawShape_var At(const ChangedView& shown, double x) {
  for (const VekIDrawShape_var shape : shown.Feature()->GetShapeList())
    if (shape->GetBox2D().GetXMin() < x && x < shape->GetBox2D().GetXMax()) return shape;
  return nullptr;
}

}  // namespace

using Places = std::vector<std::string>;

// What he deleted, hid or made independent of the model, whatever becomes of the part.
TEST(Shapes, StayAsTheUserLeftThem) {
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    Bracket bracket;
    const CutPart drawn(bracket);
    const ChangedView shown = drawn.AddCutView(mode), other = drawn.AddCutView(mode);
    const Places all = {"0..7", "13..87", "93..100"};
    ASSERT_EQ(PlacesOf(shown), all);

    VekUndoManager::Begin("Changes");
    EXPECT_EQ(VekIIsolate_var(At(shown, 3))->Isolate(), S_OK);
    for (int hidden : {1, 0, 1}) VekDftVisPropertiesToolbox::SetShowMode(At(shown, 50), hidden);
    VekUndoManager::Commit();
    EXPECT_EQ(PlacesOf(shown), (Places{"13..87 hidden", "93..100"}));
    EXPECT_EQ(shown.Elements().Size(), 2);
    VekUndoManager::Undo();
    EXPECT_EQ(PlacesOf(shown), all);
    shown.Update();
    EXPECT_EQ(PlacesOf(shown), all);
    VekISpecObject_var(shown.Feature())->Remove(At(shown, 3));
    VekDftVisPropertiesToolbox::SetShowMode(At(shown, 50), 1);

    auto set = [&](const VekISpecObject_var& feature, const char* name, double value) {
      VekFields(feature).SetDouble(name, value);
      bracket.Update();
    };
    const struct {
      const char* name;
      std::function<void()> happens;
      Places expected;
    } events[] = {
        {"nothing", [] {}, {"13..87 hidden", "93..100"}},
        {"thicker", [&] { set(bracket.plate, "Length", 25); }, {"13..87 hidden", "93..100"}},
        {"wider holes", [&] { set(bracket.hole, "Diameter", 10); }, {"15..85 hidden", "95..100"}},
        {"a slot parts the area",
         [&] {
           bracket.factory->CreatePocket(ExampleSketch(bracket, 25).AddRectangle(30, -5, 40, 70), 50);
           bracket.Update();
         },
         {"15..30 hidden", "40..85 hidden", "95..100"}},
        {"a new piece beside it",
         [&] {
           bracket.factory->CreatePad(ExampleSketch(bracket, 0).AddRectangle(130, 0, 150, 20), 10);
           bracket.Update();
         },
         {"15..30 hidden", "40..85 hidden", "95..100", "130..150"}},
    };
    for (const auto& event : events) {
      SCOPED_TRACE(event.name);
      event.happens();
      shown.Update();
      EXPECT_EQ(PlacesOf(shown), event.expected);
      EXPECT_EQ(shown.Elements().Size(), 2);
    }
    const VekIDftGenViewModification_var changes = shown.Feature();
    EXPECT_EQ(changes->CopyGraphicOverloadsTo(
                  VekIDftView_var(VekISpecObject_var(other.Feature())->GetFather()), true),
              S_OK);
    EXPECT_EQ(PlacesOf(other), PlacesOf(shown)) << "another view of the same";
  }
}

// The floor of a pocket goes when that is deep enough, and its face with it. What comes there meanwhile is
// new.
TEST(Shapes, StayAsTheUserLeftThemWhenTheirPlaceIsCutAwayForAWhile) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    ExamplePart block("Block");
    block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 60, 40), 10);
    const auto cut = [&](double left, double right) {
      return block.factory->CreatePocket(ExampleSketch(block, 10).AddRectangle(left, -5, right, 45), 12);
    };
    cut(10, 20);
    cut(40, 50);
    const VekISpecObject_var pocket = cut(20, 40);
    const auto cutTo = [&](double depth) {
      VekFields(pocket).SetDouble("Depth", depth);
      block.Update();
    };
    cutTo(8);
    const CutPart drawn(block);
    const ChangedView shown = drawn.AddCutView(mode);
    ASSERT_EQ(PlacesOf(shown), (Places{"0..10", "20..40", "50..60"}));
    VekDftVisPropertiesToolbox::SetShowMode(At(shown, 30), 1);
    for (int time = 0; time < 2; ++time) {
      cutTo(12);
      shown.Update();
      EXPECT_EQ(PlacesOf(shown), (Places{"0..10", "50..60"}));
      cutTo(8);
      shown.Update();
      EXPECT_EQ(PlacesOf(shown), (Places{"0..10", "20..40 hidden", "50..60"}));
      EXPECT_EQ(shown.Elements().Size(), 1);
    }
    cutTo(12);
    shown.Update();
    block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(20, 0, 40, 40), 2);
    block.Update();
    shown.Update();
    EXPECT_EQ(PlacesOf(shown), (Places{"0..10", "20..40", "50..60"}));
  }
}

// A break brings all that lies behind it nearer.
TEST(Shapes, StayAsTheUserLeftThemBehindBreaks) {
  const struct {
    double at;
    bool isDeleted;
    Places broken;
  } cases[] = {{50, true, {"0..7", "68..75"}},
               {50, false, {"0..7", "13..30 hidden", "35..62 hidden", "68..75"}},
               {97, true, {"0..7", "13..30", "35..62"}},
               {97, false, {"0..7", "13..30", "35..62", "68..75 hidden"}}};
  const Bracket bracket;
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << mode << ", " << c.at << (c.isDeleted ? " deleted" : " hidden"));
      const CutPart drawn(bracket);
      const ChangedView shown = drawn.AddCutView(mode);
      auto change = [&](double at) {
        if (c.isDeleted)
          VekISpecObject_var(shown.Feature())->Remove(At(shown, at));
        else
          VekDftVisPropertiesToolbox::SetShowMode(At(shown, at), 1);
      };
      change(c.at);
      const Places whole = PlacesOf(shown);
      const VekIDftGenViewModification_var changes = shown.Feature();
      changes->AddBreak({30, 0}, {60, 0}, 0, true, true);
      EXPECT_EQ(PlacesOf(shown), c.broken);
      changes->RemoveBreakView(true);
      EXPECT_EQ(PlacesOf(shown), whole);

      changes->AddBreak({30, 0}, {60, 0}, 0, true, true);
      change(3);
      changes->RemoveBreakView(true);
      EXPECT_EQ(PlacesOf(shown).size(), whole.size() - c.isDeleted);
      EXPECT_NE(PlacesOf(shown).front(), "0..7");
    }
}

TEST(Shapes, ThatAreHiddenStaySoInQuickDetails) {
  const Bracket bracket;
  const CutPart drawn(bracket);
  const ChangedView shown = drawn.AddCutView(VekDrwExactMode);
  VekDftVisPropertiesToolbox::SetShowMode(At(shown, 3), 1);
  VekIDftView_var detail;
  ASSERT_EQ(
      VekIDftGenViewFactory_var(drawn.sheet)
          ->CreateDetailViewFromCircle(200, 80, 1, {10, 5}, 20,
                                       VekIDftView_var(VekISpecObject_var(shown.Feature())->GetFather()),
                                       detail.Receive(), "", 1, nullptr, 0),
      S_OK);
  EXPECT_EQ(PlacesOf(ChangedView(VekIView_var(detail))).front(), "0..7 hidden");
}

// Also when all areas of a part are deleted, and made again by each update.
TEST(Shapes, ThatAreDeletedLeaveNothingBehind) {
  const SavedFiles path("deleted areas");
  const Bracket bracket;
  const CutPart drawn(bracket);
  const VekDocument_var sheets = drawn.DrawingFixture::document;
  {
    const ChangedView shown = drawn.AddCutView(VekDrwExactMode);
    while (VekIDrawShape_var area = shown.Feature()->GetShapeList().Size() ? At(shown, 3) : nullptr)
      VekISpecObject_var(shown.Feature())->Remove(area);
    for (double x : {50, 97}) VekISpecObject_var(shown.Feature())->Remove(At(shown, x));
    shown.Update();
    const VekIContainer_var container = sheets->GetSpecContainer();
    const int features = container->ListMembersHere(VekISpecObject::ClassName()).Size();
    for (int i = 0; i < 3; ++i) shown.Update();
    EXPECT_EQ(container->ListMembersHere(VekISpecObject::ClassName()).Size(), features);
    bracket.document->Save(path("bracket"));
    drawn.PartInProduct::document->Save(path("products"));
    sheets->Save(path("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const ChangedView shown(FindView(drawing));
  EXPECT_EQ(PlacesOf(shown), Places());
  EXPECT_EQ(shown.Elements().Size(), 3);
  shown.Update();
  EXPECT_EQ(PlacesOf(shown), Places());
  EXPECT_EQ(shown.Elements().Size(), 3);
}

// A new face in the place of one that is gone is not the one that the user changed.
TEST(Shapes, ComeBackWithOtherFaces) {
  for (const bool standsBeforeWall : {false, true}) {
    SCOPED_TRACE(standsBeforeWall ? "a wall behind it stays" : "all faces are gone");
    ExamplePart block("Block");
    if (standsBeforeWall) block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 20, 20, 40), 30);
    auto addPad = [&] {
      return block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 20, 20), 10);
    };
    const VekISpecObject_var pad = addPad();
    block.Update();
    const CutPart drawn(block);
    const ChangedView shown = drawn.AddCutView(VekDrwExactMode);
    VekISpecObject_var(shown.Feature())->Remove(At(shown, 10));
    VekDibProtectedServices::DeleteSpecAndConnection(pad);
    if (standsBeforeWall) {
      block.Update();
      shown.Update();
      EXPECT_EQ(PlacesOf(shown), Places());
    }
    addPad();
    block.Update();
    shown.Update();
    EXPECT_EQ(PlacesOf(shown), Places{"0..20"});
    EXPECT_EQ(shown.Elements().Size(), 0);
  }
}

// Neighbouring points that cannot be told apart are one, also across the start of a contour.
TEST(Shapes, KeepTheirContours) {
  const DrawingFixture drawing;
  const VekIDrwHLREltFactory_var items = GenerationOf(drawing.AddView(100, 100, "View"));
  const double xy[] = {0, 0, 10, 0, 10, 0.0004, 10, 10, 0, 0.0002, 2, 2, 3, 2, 3, 3};
  const int counts[] = {5, 3};
  const VekIDrawShape_var shape = items->CreateDrawShape(2, counts, xy, 0, 0, nullptr);
  VekRawCollint pointCounts;
  VekRawCollPV points;
  int contours = 0;
  ASSERT_EQ(VekIDrwGenDrawShape_var(shape)->GetShapeContours(&contours, pointCounts, points), S_OK);
  EXPECT_EQ(contours, 2);
  ASSERT_EQ(pointCounts.Size(), 2);
  EXPECT_EQ(pointCounts[1], 3);
  EXPECT_EQ(pointCounts[2], 3);
  ASSERT_EQ(points.Size(), 6);
  EXPECT_EQ(static_cast<double*>(points[1])[0], 10);
  EXPECT_EQ(static_cast<double*>(points[6])[1], 3);
  for (void* point : points) delete[] static_cast<double*>(point);
  EXPECT_EQ(shape->GetBox2D().GetYMax(), 10);
}
