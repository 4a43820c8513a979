// Names of faces, edges and vertices must outlast every change of a part: what a user did in a drawing hangs
// on them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <ostream>

#include "host/examples.h"
#include "platform/features/services.h"
#include "platform/part/threads.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/properties.h"
#include "tests/support/features.h"

using testing::HasSubstr;

namespace {

struct NamedCell {
  VekIBRepAccess_var name;
  VekMathPoint place;
};

VekMathPoint PlaceOf(VekCell* cell) {
  VekMathBox box;
  cell->GetBoundingBox(box);
  return box.GetCenter();
}

// Faces, edges and vertices.
std::vector<NamedCell> ListNames(const ExamplePart& part) {
  std::vector<NamedCell> names;
  VekBody_var body = part.GetBody();
  for (int dimension : {2, 1, 0}) {
    VekListPtrVekCell cells;
    body->GetCells(dimension, cells);
    for (VekCell* cell : cells) names.push_back({VekBRepDecodeCellInBody(cell, body), PlaceOf(cell)});
  }
  return names;
}

// What the names designate now.
struct Found {
  int unique = 0, ambiguous = 0, gone = 0, moved = 0;
  bool operator==(const Found&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Found& found) {
  return out << found.unique << " unique, " << found.ambiguous << " ambiguous, " << found.gone << " gone, "
             << found.moved << " moved";
}
Found Find(const std::vector<NamedCell>& names) {
  Found found;
  for (const NamedCell& named : names) {
    VekListPtrVekCell cells;
    named.name->GetCells(cells);
    ++(cells.Size() == 1 ? found.unique : cells.Size() ? found.ambiguous : found.gone);
    if (cells.Size() == 1 && PlaceOf(cells[1]).DistanceTo(named.place) > 0.001) ++found.moved;
  }
  return found;
}

void SetReal(const VekISpecObject_var& feature, const char* name, double value) {
  feature->GetAttribute(name)->SetDouble(value);
}
void SetCount(const VekISpecObject_var& feature, const char* name, int value) {
  feature->GetAttribute(name)->SetInteger(value);
}

}  // namespace

TEST(Rebuild, EveryCellHasANameOfItsOwn) {
  Bracket bracket;
  int cells = bracket.GetBody()->GetNbCells() - 1;  // less the volume
  EXPECT_EQ(Find(ListNames(bracket)), (Found{.unique = cells}));
}

// The changed part is compared with one that was built with the new value from the start: each name must lead
// to the same place in both. Then the old value comes back, and all names with it.
TEST(Rebuild, NamesOutlastChangesOfValues) {
  struct {
    const char* name;
    std::function<void(Bracket&)> change, back;
    int gone;
  } cases[] = {
      {"thicker plate", [](Bracket& b) { SetReal(b.plate, "Length", 14); },
       [](Bracket& b) { SetReal(b.plate, "Length", 10); }, 0},
      {"higher boss", [](Bracket& b) { SetReal(b.boss, "Length", 40); },
       [](Bracket& b) { SetReal(b.boss, "Length", 15); }, 0},
      {"narrower holes", [](Bracket& b) { SetReal(b.hole, "Diameter", 5); },
       [](Bracket& b) { SetReal(b.hole, "Diameter", 6.6); }, 0},
      {"smaller corners", [](Bracket& b) { SetReal(b.corners, "Radius", 4); },
       [](Bracket& b) { SetReal(b.corners, "Radius", 8); }, 0},
      {"deeper pocket", [](Bracket& b) { SetReal(b.pocket, "Depth", 7); },
       [](Bracket& b) { SetReal(b.pocket, "Depth", 4); }, 0},
      // Each hole has a wall, three edges and two vertices.
      {"one row of holes", [](Bracket& b) { SetCount(b.holes, "Count1", 1); },
       [](Bracket& b) { SetCount(b.holes, "Count1", 2); }, 12},
      {"the tapped hole goes through", [](Bracket& b) { SetReal(b.tappedHole, "Depth", 0); },
       [](Bracket& b) { SetReal(b.tappedHole, "Depth", 20); }, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Bracket bracket, fresh;
    std::vector<NamedCell> names = ListNames(bracket);
    int all = static_cast<int>(names.size());
    c.change(bracket);
    bracket.Update();
    Found found = Find(names);
    EXPECT_EQ(found.unique, all - c.gone);
    EXPECT_EQ(found.gone, c.gone);
    EXPECT_GT(found.moved + found.gone, 0);

    c.change(fresh);
    fresh.Update();
    EXPECT_DOUBLE_EQ(VekPartServices::GetVolume(bracket.body), VekPartServices::GetVolume(fresh.body));

    c.back(bracket);
    bracket.Update();
    EXPECT_EQ(Find(names), (Found{.unique = all}));
  }
}

TEST(Rebuild, UndoBringsADeletedFeatureBackWithItsNames) {
  Bracket bracket;
  std::vector<NamedCell> names = ListNames(bracket);
  const Found whole{.unique = static_cast<int>(names.size())};
  VekBody_var before = bracket.GetBody();

  VekUndoManager::Begin("Delete the pocket");
  VekDibProtectedServices::DeleteSpecAndConnection(bracket.pocket);
  bracket.Update();
  VekUndoManager::Commit();
  Found found = Find(names);
  EXPECT_EQ(found.gone, 5 + 12 + 8);  // its faces, edges and vertices
  EXPECT_EQ(found.ambiguous + found.moved, 0);

  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(Find(names), whole);
  EXPECT_EQ(bracket.GetBody(), before);
  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  EXPECT_EQ(Find(names), found);
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);

  // The part can be changed again as if nothing had happened.
  SetReal(bracket.boss, "Length", 20);
  bracket.Update();
  EXPECT_EQ(Find(names).unique, whole.unique);
}

// Undoing the update alone leaves the change: the next update must not take the old body for the new one.
TEST(Rebuild, UpdateAfterItsUndoBuildsAgain) {
  Bracket bracket;
  double before = VekPartServices::GetVolume(bracket.body);
  VekUndoManager::Begin("Change");
  SetReal(bracket.plate, "Length", 20);
  VekUndoManager::Commit();
  VekUndoManager::Begin("Update");
  bracket.Update();
  VekUndoManager::Commit();
  double after = VekPartServices::GetVolume(bracket.body);
  VekUndoManager::Undo();
  EXPECT_DOUBLE_EQ(VekPartServices::GetVolume(bracket.body), before);
  bracket.Update();
  EXPECT_DOUBLE_EQ(VekPartServices::GetVolume(bracket.body), after);
}

TEST(Rebuild, DeactivatedFeaturesShapeNothing) {
  Bracket bracket;
  double whole = VekPartServices::GetVolume(bracket.body);
  VekPartServices::SetActive(bracket.pocket, false);
  bracket.Update();
  EXPECT_NEAR(VekPartServices::GetVolume(bracket.body), whole + 30 * 24 * 4, 1e-6);
  EXPECT_EQ(VekIMechanicalProperties_var(bracket.pocket)->IsDeactivated(), 1);
  VekPartServices::SetActive(bracket.pocket, true);
  bracket.Update();
  EXPECT_DOUBLE_EQ(VekPartServices::GetVolume(bracket.body), whole);

  VekPartServices::SetActive(bracket.holes, false);
  EXPECT_EQ(VekIMechanicalTool_var(bracket.body)->GetLastShape(), bracket.hole);
}

TEST(Rebuild, AFeatureThatCannotBeBuiltSaysWhyAndLeavesTheBody) {
  struct {
    const char* name;
    std::function<void(Bracket&)> change, back;
    const char* message;
  } cases[] = {
      {"fillet too large", [](Bracket& b) { SetReal(b.corners, "Radius", 45); },
       [](Bracket& b) { SetReal(b.corners, "Radius", 8); },
       "Fillet.1 cannot be built with a radius of 45 mm."},
      {"nothing left",
       [](Bracket& b) {
         SetReal(b.tappedHole, "Diameter", 500);
         SetReal(b.tappedHole, "Depth", 0);
       },
       [](Bracket& b) {
         SetReal(b.tappedHole, "Diameter", 8.5);
         SetReal(b.tappedHole, "Depth", 20);
       },
       "Hole.1 would take the whole body away."},
      {"no length", [](Bracket& b) { SetReal(b.boss, "Length", 0); },
       [](Bracket& b) { SetReal(b.boss, "Length", 15); }, "Pad.2 cannot be built: its length is 0."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Bracket bracket;
    std::vector<NamedCell> names = ListNames(bracket);
    c.change(bracket);
    try {
      bracket.Update();
      FAIL() << "It was built.";
    } catch (const VekErrorPtr<VekError>& error) {
      EXPECT_THAT(error->GetNLSMessage().ToStdString(), HasSubstr(c.message));
    }
    EXPECT_EQ(Find(names).unique, static_cast<int>(names.size()));
    c.back(bracket);
    bracket.Update();
    EXPECT_EQ(Find(names), (Found{.unique = static_cast<int>(names.size())}));
  }
}

// Two pads that end in one plane have one face there. It goes on under the name of either.
TEST(Rebuild, AMergedFaceOutlastsEitherOfItsFeatures) {
  ExamplePart part("Steps");
  auto addPad = [&](double from, double to) {
    return part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(from, 0, to, 10), 5);
  };
  VekISpecObject_var left = addPad(0, 20), right = addPad(20, 30);
  part.Update();
  VekIBRepAccess_var top = VekPartServices::PickFace(part.body, {10, 5, 5});
  EXPECT_EQ(part.GetBody()->GetNbCells(), 1 + 6 + 12 + 8);
  EXPECT_EQ(top->GetFeature(), left);

  auto placeOfTop = [&] {
    VekListPtrVekCell cells;
    top->GetCells(cells);
    return cells.Size() == 1 ? PlaceOf(cells[1]) : VekMathPoint();
  };
  SetReal(right, "Length", 8);
  part.Update();
  EXPECT_EQ(placeOfTop(), VekMathPoint(10, 5, 5));
  VekDibProtectedServices::DeleteSpecAndConnection(left);
  part.Update();
  EXPECT_EQ(placeOfTop(), VekMathPoint(25, 5, 8));
}

TEST(Rebuild, LinksFindTheirCellsAgainWhenTheDocumentsWereReopened) {
  std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "part_rebuild";
  std::filesystem::create_directories(folder);
  VekUnicodeString partPath = (folder / "bracket.part").string(),
                   linkPath = (folder / "links.drawing").string();
  int all = 0;
  {
    Bracket bracket;
    FeatureDocument drawing;
    VekISpecObject_var holder = drawing.Make("MechanicalTool");
    VekISpecAttribute_var links = holder->AddListAttribute("Links", VekExternalAttribute);
    for (const NamedCell& named : ListNames(bracket)) {
      links->SetExternalObject(named.name);
      ++all;
    }
    bracket.document->Save(partPath);
    drawing.document->Save(linkPath);
  }
  VekDocument_var drawing = VekDocument::Open(linkPath);
  VekISpecObject_var holder = drawing->GetSpecContainer()->ListMembersHere("VekISpecObject")[1];
  std::vector<NamedCell> names;
  for (int i = 1; i <= all; ++i) {
    VekBaseUnknown_var target;
    holder->GetAttribute("Links")->GetExternalObject(i, 0, target);
    VekListPtrVekCell cells;
    VekIBRepAccess_var(target)->GetCells(cells);
    ASSERT_EQ(cells.Size(), 1);
    names.push_back({target, PlaceOf(cells[1])});
  }

  VekIPrtContainer_var part = VekDocument::Open(partPath)->GetSpecContainer();
  VekISpecObject_var body = part->GetPart()->GetAttribute("Bodies")->GetSpecObject();
  VekISpecObject_var plate = body->GetAttribute("Features")->GetSpecObject(2);  // behind its sketch
  SetReal(plate, "Length", 12);
  part->GetPart()->Update();
  Found found = Find(names);
  EXPECT_EQ(found.unique, all);
  EXPECT_GT(found.moved, 0);
}

TEST(Rebuild, TheColourOfAFaceOutlastsIt) {
  Bracket bracket;
  VekIBRepAccess_var floor = VekPartServices::PickFace(bracket.body, {35, 30, 6});
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  ASSERT_EQ(VekIVisProperties_var(floor)->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces), S_OK);
  SetReal(bracket.pocket, "Depth", 6);
  bracket.Update();

  auto colourAt = [&](const VekMathPoint& point) {
    VekVisPropertiesValues values;
    unsigned r = 0, g = 0, b = 0;
    VekIVisProperties_var properties = VekPartServices::PickFace(bracket.body, point);
    return SUCCEEDED(properties->GetPropertiesAtt(values, VekPropertyColor, VekGeomFaces)) &&
                   SUCCEEDED(values.GetColor(r, g, b))
               ? static_cast<int>(r)
               : -1;
  };
  EXPECT_EQ(colourAt({35, 30, 4}), 255);
  EXPECT_EQ(colourAt({5, 30, 10}), -1);  // its feature tells
}

TEST(Rebuild, AFaceTellsItsLastColour) {
  const Bracket bracket;
  const VekIVisProperties_var floor = VekPartServices::PickFace(bracket.body, {35, 30, 6});
  for (unsigned red : {100, 200}) {
    VekVisPropertiesValues values, found;
    values.SetColor(red, 0, 0);
    floor->SetPropertiesAtt(values, VekPropertyColor, VekGeomFaces);
    unsigned rgb[3] = {};
    floor->GetPropertiesAtt(found, VekPropertyColor, VekGeomFaces);
    found.GetColor(rgb[0], rgb[1], rgb[2]);
    EXPECT_EQ(rgb[0], red);
  }
}

TEST(Rebuild, ASketchShapesItsPadAndStaysOnItsFace) {
  Bracket bracket;
  VekListValVekISpecObject_var sketches;
  VekIShapeFeatureProperties_var(bracket.pocket)->GetBaseFeatures(sketches);
  ASSERT_EQ(sketches.Size(), 1);
  VekListValVekI2DWFGeometry_var lines;
  VekISketch_var sketch = sketches[1];
  sketch->GetComponents("VekI2DLine", lines);
  ASSERT_EQ(lines.Size(), 4);

  // The wall that stands on the left line.
  VekListValVekBaseUnknown_var names;
  VekITerTechRes_var(bracket.pocket)->GetBRepAccesses(lines[4], names);
  ASSERT_EQ(names.Size(), 1);
  auto placeOfWall = [&] {
    VekListPtrVekCell cells;
    VekIBRepAccess_var(names[1])->GetCells(cells);
    return cells.Size() == 1 ? PlaceOf(cells[1]) : VekMathPoint();
  };
  EXPECT_LT(placeOfWall().DistanceTo({20, 30, 8}), 1e-6);

  double shift = -4;
  const double corners[][2] = {{20 + shift, 18}, {50, 18}, {50, 42}, {20 + shift, 42}};
  for (int i = 0; i < 4; ++i) VekI2DLine_var(lines[i + 1])->SetEndPoints(corners[i], corners[(i + 1) % 4]);
  EXPECT_FALSE(bracket.body->IsUpToDate());
  SetReal(bracket.plate, "Length", 13);
  bracket.Update();
  EXPECT_TRUE(bracket.body->IsUpToDate());
  EXPECT_LT(placeOfWall().DistanceTo({16, 30, 11}), 1e-6);
  double origin[3], u[3], v[3];
  sketch->GetAbsoluteAxis(origin, u, v);
  EXPECT_DOUBLE_EQ(origin[2], 13);
}

// A drill takes away all that stands in its way to the bottom, wherever its axis meets the part first.
TEST(Holes, AreOpenAtTheirWholeMouth) {
  constexpr double kRadius = 3, kDepth = 30;
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 80, 40), 40);
  block.Update();
  const double full = VekPartServices::GetVolume(block.body);
  block.factory->CreateHole(block.body, {20, 20, 40}, VekMathDirection(1, 0, -2), 2 * kRadius, kDepth);
  block.Update();
  EXPECT_NEAR(full - VekPartServices::GetVolume(block.body), VekPI * kRadius * kRadius * kDepth, 0.01);

  const auto drill = [](double from, double towards) {
    ExamplePart tube("Tube");
    tube.factory->CreatePad(ExampleSketch(tube, 0).AddCircle(0, 0, 15).AddCircle(0, 0, 10), 30);
    tube.factory->CreateHole(tube.body, {from, 0, 15}, VekMathDirection(towards, 0, 0), 2 * kRadius, 8);
    tube.Update();
    return VekPartServices::GetVolume(tube.body);
  };
  EXPECT_NEAR(drill(15, -1), drill(10, 1), 0.01) << "from outside, and from within the bore";
}

// Whether the narrower or the wider one was drilled first.
TEST(Holes, BeginInTheFaceAroundNarrowerOnes) {
  const struct {
    const char* name;
    VekMathPoint position;
    VekMathDirection into;
    double narrower, wider, thickness = 40;
  } cases[] = {{"open at the side", {5, 20, 40}, {0, 0, -1}, 5, 12},
               {"in a round face", {95, 20, 20}, {-1, 0, 0}, 5, 12},
               {"reamed", {40, 20, 40}, {0, 0, -1}, 29.8, 30},
               {"in a block that became thicker", {40, 20, 40}, {0, 0, -1}, 5, 12, 55}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto drill = [&](const std::vector<std::pair<double, double>>& holes) {
      ExamplePart block("Block");
      block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 80, 40), c.thickness);
      block.factory->CreatePad(ExampleSketch(block, 0).AddCircle(80, 20, 15), 40);
      for (const auto& [diameter, depth] : holes)
        block.factory->CreateHole(block.body, c.position, c.into, diameter, depth);
      block.Update();
      return VekPartServices::GetVolume(block.body);
    };
    EXPECT_NEAR(drill({{c.narrower, 20}, {c.wider, 6}}), drill({{c.wider, 6}, {c.narrower, 14}}), 0.01);
    EXPECT_NEAR(drill({{c.wider, 6}, {c.wider, 14}}), drill({{c.wider, 20}}), 0.01) << "of the same width";
  }
}

// The spot face is wider than the boss, on a plate that must not be touched.
TEST(Holes, BeginOnTheBossThatTheyAreWiderThan) {
  const struct {
    const char* name;
    double bore = 6, height = 10, thickness = 20;
    bool isCovered = false;
  } cases[] = {{"as made"},
               {.name = "hardly wider than its bore", .bore = 11.9},
               {.name = "which became higher", .height = 25},
               {.name = "which became lower", .height = 4},
               {.name = "on a plate that became thicker", .thickness = 30},
               {.name = "below another plate", .isCovered = true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ExamplePart part("Part");
    const auto pad = [&](ExampleSketch& profile, double length) {
      const VekISpecObject_var made = part.factory->CreatePad(profile, length);
      part.Update();
      return made;
    };
    const VekISpecObject_var plate = pad(ExampleSketch(part, 0).AddRectangle(0, 0, 80, 60), 20);
    const VekIBRepAccess_var top = VekPartServices::PickFace(part.body, {1, 1, 20});
    const VekISpecObject_var boss = pad(ExampleSketch(part, 20, top).AddCircle(40, 30, 6), 10);
    if (c.isCovered) pad(ExampleSketch(part, 60).AddRectangle(0, 0, 80, 60), 5);
    part.factory->CreateHole(part.body, {40, 30, 30}, {0, 0, -1}, c.bore, 0);
    const VekISpecObject_var face = part.factory->CreateHole(part.body, {40, 30, 30}, {0, 0, -1}, 14, 2);
    SetReal(plate, "Length", c.thickness);
    SetReal(boss, "Length", c.height);
    part.Update();
    const double volume = VekPartServices::GetVolume(part.body);
    VekPartServices::SetActive(face, false);
    part.Update();
    EXPECT_NEAR(VekPartServices::GetVolume(part.body) - volume, VekPI * (36 - c.bore * c.bore / 4) * 2, 0.01);
  }
}
