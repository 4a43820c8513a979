// Dimensions that views get from the constraints of a part.
#include <gtest/gtest.h>

#include <set>

#include "dimensions/dimension_services.h"
#include "dimensions/generation_engine.h"
#include "platform/annotation/constraints.h"
#include "platform/annotation/dimension_figure.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/dimensions_scripting.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"
#include "tests/support/settings.h"

VEK_MODULE()

namespace {

const VekMathPlane kFromAbove, kFromFront = FrontViewFixture::Front(),
                               kUpright({0, 17, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

// A plate of 50 × 30 × 8 on a sheet, with sizes that its designer gave it.
struct GeneratedDimensions : testing::Test, DrawingFixture {
  GeneratedDimensions() {
    pad = part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 50, 30), 8);
    part.Update();
    length = AddSize({.first = Face(0, 15, 4), .second = Face(50, 15, 4)});
    width = AddSize({.first = Face(25, 0, 4), .second = Face(25, 30, 4)});
    VekDfsLinksToolbox::BuildDftLink(product.root, source.Receive());
    top = AddView(kFromAbove);
    front = AddView(kFromFront);
  }
  VekBaseUnknown_var Face(double x, double y, double z) const {
    return VekPartServices::PickFace(part.body, {x, y, z});
  }
  VekIDimCst_var AddSize(const VekConstraintDefinition& definition) const {
    return VekCreateConstraint(pad, definition);
  }
  // With a size on each side.
  std::pair<VekISketch_var, std::vector<VekIDimCst_var>> DrawProfile(
      const VekMathPlane& plane, const std::vector<VekMathPoint2D>& corners) const {
    const VekISketch_var sketch = part.factory->CreateSketch(part.body, plane);
    std::vector<VekIDimCst_var> sizes;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const VekMathPoint2D &from = corners[i], &to = corners[(i + 1) % corners.size()];
      const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
      sizes.push_back(VekCreateConstraint(VekISpecObject_var(sketch),
                                          {.first = VekI2DWFFactory_var(sketch)->CreateLine(start, end)}));
    }
    return {sketch, sizes};
  }
  VekIView_var AddView(const VekMathPlane& plane) const {
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    sources->Add(0, source);
    VekIDftView_var view;
    VekIDftGenViewFactory_var(sheet)->CreateFrontView(100, 100, plane, sources, view.Receive(), "", 1,
                                                      nullptr, 0);
    return view;
  }

  HRESULT Generate() const { return VekIGenDimSheet_var(sheet)->GenerateDimensions(); }
  void UpdateAll() {
    part.Update();
    for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    Generate();
  }
  static VekIDrwDimDimension_var Find(const VekIView_var& view, const VekIDimCst_var& constraint) {
    for (const VekIDrwDimDimension_var dimension : view->GetDimensions())
      if (const VekIDimCst_var shown = dimension->GetConstraint(); shown && shown->IsEqual(constraint))
        return dimension;
    return nullptr;
  }
  // 0 when no view shows it.
  void ExpectSize(const VekIDimCst_var& constraint, double value) const {
    VekIDrwDimDimension_var dimension = Find(front, constraint);
    if (!dimension) dimension = Find(top, constraint);
    const bool isShown = dimension && dimension->IsInSight();
    EXPECT_NEAR(value, isShown ? VekFields(dimension).GetDouble("Value") : 0, 1e-6);
  }
  void ExpectSizes(const std::vector<VekIDimCst_var>& constraints, const std::vector<double>& values) const {
    for (std::size_t i = 0; i < values.size(); ++i) {
      SCOPED_TRACE(i);
      ExpectSize(constraints[i], values[i]);
    }
  }
  int Count() const { return top->GetDimensions().Size() + front->GetDimensions().Size(); }

  ExamplePart part{"Plate"};
  PartInProduct product{part};
  VekIDftLinkableObject_var source;
  VekISpecObject_var pad;
  VekIDimCst_var length, width;
  VekIView_var top, front;
};

TEST_F(GeneratedDimensions, StandInOneViewEach) {
  ASSERT_EQ(S_OK, Generate());
  EXPECT_TRUE(Find(top, length)) << "of equal views the first one";
  EXPECT_FALSE(Find(front, length));
  EXPECT_TRUE(Find(top, width)) << "the front view does not show it";
  EXPECT_EQ(50, VekFields(Find(top, length)).GetDouble("Value"));
  const VekIDrwGenDim_var record = VekIGenerativeSheet_var(sheet)->GetGenDim();
  ASSERT_TRUE(record);
  for (int option = 1; option < 8; ++option) {
    int value = -1;
    record->GetRootAttribute(option, value);
    EXPECT_EQ(option != 5, value) << option;
  }
}

TEST_F(GeneratedDimensions, AreMadeOnceOnly) {
  Generate();
  const int count = Count();
  const VekIDrwDimDimension_var before = Find(top, length);
  const VekFeatureContainer_var features = document->GetSpecContainer();
  const std::string all = features->Dump();
  Generate();
  EXPECT_EQ(all, features->Dump());
  EXPECT_EQ(before, Find(top, length));

  VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(before));
  VekUndoManager::Begin("Generate");
  Generate();
  VekUndoManager::Commit();
  EXPECT_EQ(count, Count());
  EXPECT_EQ(S_OK, VekUndoManager::Undo());
  EXPECT_EQ(count - 1, Count()) << "one undo takes them back";
}

TEST_F(GeneratedDimensions, StayWhereTheyAreWhenNothingChanged) {
  Generate();
  const auto list = [&] {
    std::vector<double> places;
    for (const VekISpecObject_var& dimension : top->GetDimensions())
      for (const char* attribute : {"Points", "LineShift", "Value"})
        for (double value : VekFields(dimension).GetDoubles(attribute)) places.push_back(value);
    return places;
  };
  const std::vector<double> before = list();
  EXPECT_GT(before.size(), 20U);
  VekGetGenerated<VekISpecObject>(top)->SetUpToDate(false);
  VekGetGenerated<VekIDftGenViewUpdate>(top)->UpdateView(1);
  EXPECT_EQ(before, list());
}

// The lines of the view are what they were, and so are the sizes.
TEST_F(GeneratedDimensions, MakeRoomForNotes) {
  Generate();
  const VekISpecObject_var dimension = Find(top, length);
  const auto update = [&] {
    VekGetGenerated<VekISpecObject>(top)->SetUpToDate(false);
    VekGetGenerated<VekIDftGenViewUpdate>(top)->UpdateView(1);
  };
  const auto getRow = [&] { return VekFields(dimension).GetDoubles("LineShift")[2]; };
  const VekRawColldouble line = VekFields(dimension).GetDoubles("Points");
  const double row = getRow();
  const VekISpecObject_var note =
      VekIAnnBaseFactory_var(top)->CreateText((line[5] + line[7]) / 2 - 5, line[6] + row, "Note");
  update();
  EXPECT_NE(row, getRow());
  VekDibProtectedServices::DeleteSpecAndConnection(note);
  update();
  EXPECT_EQ(row, getRow());
}

// Pads that lie side by side have their thickness in common.
TEST_F(GeneratedDimensions, TellOneThicknessOnce) {
  const VekISpecObject_var beside =
      part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(50, 5, 70, 25), 8);
  part.Update();
  const auto thicknessOf = [](const VekISpecObject_var& feature) { return VekListConstraints(feature)[1]; };
  const VekIDimCst_var first = thicknessOf(pad), second = thicknessOf(beside),
                       again = AddSize({.first = Face(60, 15, 0), .second = Face(60, 15, 8)});
  Generate();
  EXPECT_TRUE(Find(front, first));
  EXPECT_FALSE(Find(front, second));
  EXPECT_FALSE(Find(front, again));
  VekSetTolerance(again, -0.1, 0.1);
  Generate();
  EXPECT_TRUE(Find(front, again)) << "it tells more than the first one";
  EXPECT_FALSE(Find(front, first));
  VekSetTolerance(again, 0, 0);
  Generate();
  ASSERT_TRUE(Find(front, again));
  EXPECT_TRUE(Find(front, again)->IsInSight()) << "what is there stays";
  EXPECT_FALSE(Find(front, first));

  VekPartServices::SetActive(VekISpecObject_var(again), false);
  Generate();
  EXPECT_FALSE(Find(front, again));
  EXPECT_TRUE(Find(front, first));
}

// Where the one with a tolerance ends beyond a detail.
TEST_F(GeneratedDimensions, TellALengthWhereverItShows) {
  VekListValVekISpecObject_var sketches;
  VekListValVekI2DWFGeometry_var sides;
  VekIShapeFeatureProperties_var(pad)->GetBaseFeatures(sketches);
  VekISketch_var(sketches[1])->GetComponents("VekI2DLine", sides);
  for (const int side : {1, 3}) VekCreateConstraint(sketches[1], {.first = sides[side]});
  VekSetTolerance(length, -0.1, 0.1);
  VekGetGenerated<VekIDftGenViewModification>(front)->ClipByCircle(1, {0, 4}, 10, true);
  for (const double y : {0, 30}) {
    VekGetGenerated<VekIDftGenViewModification>(top)->ClipByCircle(1, {25, y}, 27, true);
    Generate();
    int told = 0;
    for (const VekIDrwDimDimension_var dimension : top->GetDimensions())
      told += dimension->IsInSight() && VekFields(dimension).GetDouble("Value") == 50;
    EXPECT_EQ(1, told) << y;
  }
}

// With all that the user changed on it.
TEST_F(GeneratedDimensions, GoOnForAnotherConstraintOfTheSameSize) {
  const VekIDimCst_var thickness = VekListConstraints(pad)[1];
  Generate();
  const VekIDrwDimDimension_var dimension = Find(front, thickness);
  ASSERT_TRUE(dimension);
  VekIDrwDimDimensionMdl_var(dimension)->SetText("t = 8");
  const auto expectFor = [&](const VekIDimCst_var& constraint) {
    const int count = Count();
    Generate();
    EXPECT_EQ(dimension, Find(front, constraint));
    EXPECT_EQ(count, Count());
    EXPECT_EQ("t = 8", VekFields(dimension).GetString("Text").ToStdString());
    EXPECT_EQ(8, VekFields(dimension).GetDouble("Value"));
  };
  const struct {
    const char* name;
    std::function<void(const VekISpecObject_var&)> end;
  } cases[] = {{"deactivated", [](const auto& constraint) { VekPartServices::SetActive(constraint, false); }},
               {"without tolerance and deleted",
                [](const auto& constraint) {
                  VekSetTolerance(VekIDimCst_var(constraint), 0, 0);
                  VekDibProtectedServices::DeleteSpecAndConnection(constraint);
                }},
               {"deleted", [](const auto& constraint) {
                  VekDibProtectedServices::DeleteSpecAndConnection(constraint);
                }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekIDimCst_var tolerated =
        AddSize({.first = Face(25, 15, 0), .second = Face(25, 15, 8), .tolerance = {{-0.1, 0.1}}});
    expectFor(tolerated);
    c.end(tolerated);
    expectFor(thickness);
  }
}

// Both had a size before. One that the user forced stays.
TEST_F(GeneratedDimensions, LeaveWhenAnotherOneTellsTheSameNow) {
  const VekISpecObject_var beside =
      part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(50, 5, 70, 25), 12);
  const VekIDimCst_var first = VekListConstraints(pad)[1], second = VekListConstraints(beside)[1];
  const auto generate = [&](double thickness) {
    VekFields(beside).SetDouble("Length", thickness);
    part.Update();
    for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    Generate();
  };
  for (const bool isForced : {true, false}) {
    generate(12);
    ASSERT_TRUE(Find(front, first) && Find(front, second));
    VekFields(Find(front, second)).SetInteger("Forced", isForced);
    const int count = Count();
    generate(8);
    EXPECT_EQ(isForced, static_cast<bool>(Find(front, second)));
    EXPECT_EQ(isForced ? count : count - 1, Count());
  }
}

// A side is as long as those beside it are apart, and a slot across the plate as long as that.
TEST_F(GeneratedDimensions, TellOneLengthOnce) {
  const auto listSides = [](const VekISpecObject_var& prism) {
    VekListValVekISpecObject_var sketches;
    VekListValVekI2DWFGeometry_var sides;
    VekIShapeFeatureProperties_var(prism)->GetBaseFeatures(sketches);
    VekISketch_var(sketches[1])->GetComponents("VekI2DLine", sides);
    return std::pair(sketches[1], sides);
  };
  const VekISpecObject_var slot =
      part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(0, 10, 50, 20), 3);
  part.Update();
  for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  const auto [plate, sides] = listSides(pad);
  const auto [opening, sidesOfSlot] = listSides(slot);
  const VekIDimCst_var ofSide = VekCreateConstraint(plate, {.first = sides[1]}),
                       ofSlot =
                           VekCreateConstraint(opening, {.first = sidesOfSlot[2], .second = sidesOfSlot[4]});
  Generate();
  int told = 0;
  for (const VekIDimCst_var& one : {length, ofSide, ofSlot})
    for (const VekIView_var& view : {top, front}) told += static_cast<bool>(Find(view, one));
  EXPECT_EQ(1, told);
}

TEST_F(GeneratedDimensions, TellTheDepthOfEqualHolesOnce) {
  const auto drill = [&](double x, double diameter, const VekThreadData* thread = nullptr) {
    return part.factory->CreateHole(part.body, {x, 20, 8}, VekMathDirection(0, 0, -1), diameter, 5, thread);
  };
  const auto cut = [&](double x) {
    return part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(x, 5, x + 8, 10), 2);
  };
  const VekThreadData asDeep{"M5", 5, 5};
  const VekISpecObject_var first = drill(8, 4), alike = drill(16, 4), wider = drill(24, 6),
                           tapped = drill(34, 4.2, &asDeep), pocket = cut(5), beside = cut(20);
  part.Update();
  for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  Generate();
  const auto countDepths = [&](const VekISpecObject_var& feature) {
    int count = 0;
    for (const VekIDimCst_var constraint : VekListConstraints(feature))
      count +=
          constraint->GetTypeCode() == VekCstLength && (Find(front, constraint) || Find(top, constraint));
    return count;
  };
  EXPECT_EQ(1, countDepths(first));
  EXPECT_EQ(0, countDepths(alike));
  EXPECT_EQ(1, countDepths(wider));
  EXPECT_EQ(1, countDepths(tapped)) << "the thread reaches down to the bottom";
  EXPECT_EQ(1, countDepths(pocket));
  EXPECT_EQ(1, countDepths(beside)) << "pockets of one depth may differ in anything else";
}

// Its profile reaches beyond the plate, but nothing to measure is there.
TEST_F(GeneratedDimensions, OfOpenPocketsBeginAtThePlate) {
  const VekISpecObject_var step =
      part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(40, -5, 60, 35), 3);
  part.Update();
  for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  Generate();
  const VekISpecObject_var depth = Find(front, VekListConstraints(step)[1]);
  ASSERT_TRUE(depth);
  EXPECT_TRUE(VekIDrwDimDimension_var(depth)->IsInSight());
  const VekRawColldouble ends = VekFields(depth).GetDoubles("Points");
  const double higher = ends[2] > ends[4] ? ends[1] : ends[3], lower = ends[2] > ends[4] ? ends[3] : ends[1];
  EXPECT_NEAR(40, higher, 1e-6) << "where the upper face ends";
  EXPECT_NEAR(50, lower, 1e-6);
}

// Its sketch touches the shaft in a line alone, and is drawn wider. Nothing is left there where the flat runs
// along all of it.
TEST_F(GeneratedDimensions, TellHowDeepTheFlatOfAShaftIs) {
  part.factory->CreatePad(ExampleSketch(part, 8).AddCircle(25, 15, 10), 40);
  const VekMathPlane plane({0, 5, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const struct {
    double start, depth, told;
  } cases[] = {{30, 1.5, 1.5}, {8, 2, 8}};
  for (const auto& [start, depth, told] : cases) {
    const VekISketch_var sketch = part.factory->CreateSketch(part.body, plane);
    const double corners[][2] = {{-10, start}, {60, start}, {60, 55}, {-10, 55}};
    for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[(i + 1) % 4]);
    const VekISpecObject_var flat = part.factory->CreatePocket(sketch, depth);
    UpdateAll();
    ExpectSize(VekListConstraints(flat)[1], told);
  }
}

// A machinist needs the sizes of what is there.
TEST_F(GeneratedDimensions, EndWhereOthersMilledTheRestOff) {
  const auto pocket = [&](double x, double y, double toX, double toY, double depth) {
    return part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(x, y, toX, toY), depth);
  };
  const VekISpecObject_var hole = part.factory->CreateHole(part.body, {25, 15, 8}, {0, 0, -1}, 6, 7),
                           slot = pocket(5, -5, 15, 35, 4), milled = pocket(-5, -5, 55, 35, 2);
  for (const double depth : {2, 1}) {
    VekFields(milled).SetDouble("Depth", depth);
    UpdateAll();
    ExpectSize(VekListConstraints(pad)[1], 8 - depth);
    ExpectSize(VekListConstraints(hole)[2], 7 - depth);
    ExpectSize(VekListConstraints(slot)[1], 4 - depth);
    ExpectSize(VekListConstraints(milled)[1], 0);
  }
}

// A wider hole takes the mouth alone, and not the bottom.
TEST_F(GeneratedDimensions, OfCounterboredHolesTellHowDeepEachWasDrilled) {
  const VekISpecObject_var hole = part.factory->CreateHole(part.body, {25, 15, 8}, {0, 0, -1}, 6, 7),
                           wider = part.factory->CreateHole(part.body, {25, 15, 8}, {0, 0, -1}, 12, 2);
  UpdateAll();
  ExpectSize(VekListConstraints(hole)[2], 7);
  ExpectSize(VekListConstraints(wider)[2], 2);
}

TEST_F(GeneratedDimensions, EndWhereASideWasMilledOff) {
  VekListValVekISpecObject_var sketches;
  VekListValVekI2DWFGeometry_var sides;
  VekIShapeFeatureProperties_var(pad)->GetBaseFeatures(sketches);
  VekISketch_var(sketches[1])->GetComponents("VekI2DLine", sides);
  const VekIDimCst_var ofSketch = VekCreateConstraint(sketches[1], {.first = sides[2], .second = sides[4]}),
                       height = AddSize({.first = Face(25, 15, 0), .second = Face(25, 15, 8)});
  part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(-5, -5, 55, 35), 1);
  part.factory->CreatePocket(ExampleSketch(part, 7).AddRectangle(47, -5, 55, 35), 10);
  part.Update();
  const auto getValue = [](const VekIDimCst_var& size) {
    const VekIParmAsStored_var value = size->GetValueParameter();
    return value ? value->GetStoredValue() : 0;
  };
  EXPECT_NEAR(47, getValue(length), 1e-6);
  EXPECT_NEAR(47, getValue(ofSketch), 1e-6);
  EXPECT_NEAR(7, getValue(height), 1e-6);
}

// It has no faces of its own where it stands on others. What was cut short has no size.
TEST_F(GeneratedDimensions, TellHowLongARibIs) {
  part.factory->CreatePad(ExampleSketch(part, 8).AddRectangle(0, 0, 5, 30), 30);
  const auto [rib, sizes] = DrawProfile(kUpright, {{5, 8}, {27, 8}, {15, 24}, {5, 24}});
  part.factory->CreatePad(rib, 4);
  part.Update();
  const auto roundFoot = [&]() -> VekISpecObject_var {
    VekListValVekIBRepAccess_var edges;
    for (const auto& [x, y, z] : {std::array{27, 15, 8}, {16, 17, 8}, {16, 13, 8}, {5, 17, 16}, {5, 13, 16}})
      edges.Append(VekPartServices::PickEdge(part.body, VekMathPoint(x, y, z)));
    return part.factory->CreateFillet(edges, 1);
  };
  const auto mill = [&](double x, double z) {
    return part.factory->CreatePocket(ExampleSketch(part, 40).AddRectangle(x, 0, 50, 30), 40 - z);
  };
  const auto thickenPlate = [&] {
    return part.factory->CreatePad(ExampleSketch(part, 8).AddRectangle(0, 0, 50, 30), 2);
  };
  const struct {
    const char* name;
    std::function<VekISpecObject_var()> change;
    std::vector<double> told;
  } cases[] = {{"rounded where it stands", roundFoot, {22, 20, 10, 16}},
               {"without its toe", [&] { return mill(20, 8); }, {0, 0, 10, 16}},
               {"without its top", [&] { return mill(5, 20); }, {22, 0, 0, 0}},
               {"deeper in the plate", thickenPlate, {0, 20, 10, 0}}};
  for (const auto& [name, change, told] : cases) {
    SCOPED_TRACE(name);
    const VekISpecObject_var changed = change();
    UpdateAll();
    ExpectSizes(sizes, told);
    VekPartServices::SetActive(changed, false);
    part.Update();
  }
}

TEST_F(GeneratedDimensions, OfARibEndAtTheAxisOfItsBoss) {
  part.factory->CreatePad(ExampleSketch(part, 8).AddCircle(20, 15, 6), 20);
  const auto [rib, sizes] = DrawProfile(kUpright, {{20, 8}, {40, 8}, {20, 23}});
  part.factory->CreatePad(rib, 4);
  UpdateAll();
  ExpectSizes(sizes, {20, 25, 15});
}

TEST_F(GeneratedDimensions, TellHowLongABlockIsWhenItsEndIsCutToAPoint) {
  const VekMathPlane above({0, 0, 8}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const auto [block, sizes] = DrawProfile(above, {{10, 5}, {30, 5}, {30, 15}, {10, 15}});
  const auto cut = DrawProfile(above, {{25, 5}, {30, 10}, {25, 15}, {35, 15}, {38, 5}}).first;
  part.factory->CreatePad(block, 6);
  part.factory->CreatePocket(cut, -6);
  UpdateAll();
  ExpectSize(sizes[0], 20);
}

// Whoever draws a slot, or a step along one side, lets its sketch run out of the part.
TEST_F(GeneratedDimensions, OfOpenSlotsEndWithThePart) {
  const auto listSizes = [&](ExampleSketch& profile) {
    part.factory->CreatePocket(profile, 4);
    UpdateAll();
    std::multiset<double> sizes;
    for (const VekIDimCst_var size : VekFields(VekISketch_var(profile)).GetFeatures("Constraints"))
      if (const VekIParmAsStored_var value = size->GetValueParameter(); value && value->GetStoredValue() > 0)
        sizes.insert(value->GetStoredValue());
    return sizes;
  };
  ExampleSketch slot(part, 8), step(part, 8);
  EXPECT_EQ((std::multiset<double>{10, 15}), listSizes(slot.AddRectangle(35, 10, 60, 20).AddSizes()));
  EXPECT_EQ((std::multiset<double>{7, 50}), listSizes(step.AddRectangle(-5, -5, 55, 7).AddSizes()));
}

// Whoever makes a step of a shaft longer may bury the next one.
TEST_F(GeneratedDimensions, WaitWhileOthersCoverTheirFeature) {
  const auto addStep = [&](double height, double radius) {
    return part.factory->CreatePad(ExampleSketch(part, height).AddCircle(25, 15, radius).AddSizes(), 10);
  };
  const VekISpecObject_var lower = addStep(8, 8), upper = addStep(18, 5);
  for (const double length : {10, 30, 10}) {
    VekFields(lower).SetDouble("Length", length);
    UpdateAll();
    for (const VekIDimCst_var size : VekListConstraints(upper)) {
      VekIDrwDimDimension_var dimension = Find(top, size);
      if (!dimension) dimension = Find(front, size);
      EXPECT_EQ(length == 10, dimension && dimension->IsInSight()) << length;
    }
  }
}

TEST_F(GeneratedDimensions, StayWhereTheyWereMoved) {
  const VekISpecObject_var hole = part.factory->CreateHole(part.body, {25, 15, 8}, {0, 0, -1}, 10, 0),
                           fillet = part.factory->CreateFillet(
                               {VekPartServices::PickEdge(part.body, {50, 30, 4})}, 6);
  part.Update();
  const VekIDimCst_var angle =
      AddSize({.type = VekCstAngle, .first = Face(0, 15, 4), .second = Face(25, 0, 4)});
  UpdateAll();
  for (const VekIDimCst_var size : {VekISpecObject_var(length), VekListConstraints(hole)[1],
                                    VekListConstraints(fillet)[1], VekISpecObject_var(angle)}) {
    const VekISpecObject_var dimension = Find(top, size);
    ASSERT_TRUE(dimension);
    const auto getPlace = [&] {
      std::vector<double> place = {VekFields(dimension).GetDouble("Leader")};
      for (const double value : VekFields(dimension).GetDoubles("Points")) place.push_back(value);
      return place;
    };
    const auto findText = [&] {
      const VekFields fields(dimension);
      return vek::DimensionFigure(fields, vek::DimensionPlace(fields), 1).textMiddle;
    };
    const std::vector<double> before = getPlace();
    const VekMathPoint2D text = findText();
    const VekMathVector2D way(4, 12);
    VekIMove2D_var(dimension)->Move(VekMathTransformation2D(way));
    EXPECT_GT((findText() - text) * way, 0);
    const std::vector<double> moved = getPlace();
    EXPECT_NE(before, moved);
    VekFields(pad).SetDouble("Length", VekFields(pad).GetDouble("Length") + 1);
    UpdateAll();
    EXPECT_EQ(moved, getPlace());
  }
  VekFields(hole).SetDouble("Diameter", 12);
  UpdateAll();
  EXPECT_EQ(12, VekFields(Find(top, VekListConstraints(hole)[1])).GetDouble("Value"));
}

TEST_F(GeneratedDimensions, KeepClearOfThoseThatWereMoved) {
  part.factory->CreateHole(part.body, {25, 15, 8}, {0, 0, -1}, 10, 0);
  part.Update();
  const VekIDimCst_var toHole = AddSize({.first = Face(0, 15, 4), .second = Face(20, 15, 4)});
  UpdateAll();
  const auto getHeight = [&](const VekIDimCst_var& size) {
    const VekFields dimension(Find(top, size));
    return dimension.GetDoubles("Points")[6] + dimension.GetDoubles("LineShift")[2];
  };
  const double before = getHeight(toHole);
  ASSERT_GT(std::abs(getHeight(length) - before), 5) << "the longer one stands farther out";
  VekIMove2D_var(Find(top, toHole))->Move(VekMathTransformation2D(VekMathVector2D(0, 0.5)));
  UpdateAll();
  EXPECT_NEAR(before + 0.5, getHeight(toHole), 1e-6);
  EXPECT_GT(std::abs(getHeight(length) - getHeight(toHole)), 5);
}

// Whoever wrote a fit behind a size wants it to go on telling the truth.
TEST_F(GeneratedDimensions, KeepWhatTheUserWroteBesideTheirSize) {
  const VekISpecObject_var hole = part.factory->CreateHole(part.body, {25, 15, 8}, {0, 0, -1}, 10, 0);
  UpdateAll();
  const VekISpecObject_var dimension = Find(top, VekListConstraints(hole)[1]);
  const struct {
    const char *before, *after;
  } cases[] = {{"\u230010 H7", "\u230012.5 H7"},
               {"10\u00D7\u230010", "10\u00D7\u230012.5"},
               {"10 reamed", "12.5 reamed"},
               {"see note 110", "see note 110"}};
  for (const auto& [before, after] : cases) {
    VekFields(hole).SetDouble("Diameter", 10);
    UpdateAll();
    VekIDrwDimDimensionMdl_var(dimension)->SetText(before);
    VekFields(hole).SetDouble("Diameter", 12.5);
    UpdateAll();
    EXPECT_STREQ(after, VekFields(dimension).GetString("Text").ConvertToChar());
  }
}

// Seen along their axis, bores from both sides are one circle.
TEST_F(GeneratedDimensions, TellTheDiameterOfACircleOnce) {
  const VekISpecObject_var above = part.factory->CreateHole(part.body, {25, 15, 8}, {0, 0, -1}, 10, 2),
                           below = part.factory->CreateHole(part.body, {25, 15, 0}, {0, 0, 1}, 10, 2);
  for (const double diameter : {10, 12, 10}) {
    VekFields(below).SetDouble("Diameter", diameter);
    UpdateAll();
    int drawn = 0;
    for (const VekISpecObject_var& hole : {above, below})
      if (const VekISpecObject_var dimension = Find(top, VekListConstraints(hole)[1]))
        drawn += !VekFields(dimension).GetBoolean("Repeats");
    EXPECT_EQ(diameter == 10 ? 1 : 2, drawn);
  }
}

TEST_F(GeneratedDimensions, TellEqualSizesOnceWhereTheirExtensionLinesCoincide) {
  const auto cut = [&](double from, double to) {
    return part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(from, 5, to, 25), 3);
  };
  const VekISpecObject_var near = cut(3, 9), far = cut(12, 20);
  const auto isDrawn = [&](const VekISpecObject_var& pocket) {
    const VekISpecObject_var dimension = Find(front, VekListConstraints(pocket)[1]);
    return dimension && !VekFields(dimension).GetBoolean("Repeats");
  };
  for (const double depth : {3, 4, 3}) {
    VekFields(far).SetDouble("Depth", depth);
    UpdateAll();
    EXPECT_TRUE(isDrawn(far)) << "its extension lines run past both";
    EXPECT_EQ(depth != 3, isDrawn(near));
  }
}

// From above, a shaft whose side was milled off is less wide than it was turned.
TEST_F(GeneratedDimensions, GoWhereBothTheirEndsAreDrawn) {
  const VekMathPlane side({50, 15, 4}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
      tangent({0, 12, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const VekISketch_var round = part.factory->CreateSketch(part.body, side),
                       flat = part.factory->CreateSketch(part.body, tangent);
  const double center[] = {0, 0}, corners[][2] = {{50, -5}, {90, -5}, {90, 15}, {50, 15}};
  const VekI2DCircle_var circle = VekI2DWFFactory_var(round)->CreateCircle(center, 3);
  const VekIDimCst_var diameter = VekCreateConstraint(
      VekISpecObject_var(round), {.type = VekCstCylinder, .first = circle, .isDiameter = true});
  part.factory->CreatePad(round, 30);
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(flat)->CreateLine(corners[i], corners[(i + 1) % 4]);
  part.factory->CreatePocket(flat, 1);
  UpdateAll();
  EXPECT_TRUE(Find(front, diameter));
  EXPECT_FALSE(Find(top, diameter));
}

// Around a stepped pin several places are as good.
TEST_F(GeneratedDimensions, StayWhereTheyAreWhenSomethingChangesFarOff) {
  for (const double x : {-90.2, -40.3, 25.3, 90.1})
    for (const double radius : {10, 6})
      part.factory->CreatePad(ExampleSketch(part, 8).AddCircle(x, x / 7, radius + x / 100).AddSizes(),
                              40 - 2 * radius);
  double farOff = 200;
  const auto changeSomething = [&] {
    farOff += 9;
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(farOff, 0, farOff + 5, 5), 8);
    UpdateAll();
    std::vector<double> places;
    for (const VekIDrwDimDimension_var dimension : top->GetDimensions())
      if (VekDimIsDiameter(dimension->GetType()))
        for (const double value : VekFields(dimension).GetDoubles("Points"))
          places.push_back(std::round(value * 1000) / 1000);
    return places;
  };
  const std::vector<double> before = changeSomething();
  for (int i = 0; i < 4; ++i) EXPECT_EQ(before, changeSomething());
}

// One of its sides begins above the plate, as the other one does below its surface.
TEST_F(GeneratedDimensions, TellTheDiameterOfSlantingHoles) {
  const VekISpecObject_var hole =
      part.factory->CreateHole(part.body, {25, 15, 8}, VekMathDirection(1, 0, -1), 4, 0);
  part.Update();
  for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  Generate();
  const VekIDrwDimDimension_var diameter = Find(front, VekListConstraints(hole)[1]);
  ASSERT_TRUE(diameter);
  EXPECT_TRUE(diameter->IsInSight());
}

TEST_F(GeneratedDimensions, TellOneDiameterOnceButNameItsThread) {
  const VekISpecObject_var lower = part.factory->CreatePad(
                               ExampleSketch(part, 8).AddCircle(25, 15, 5).AddSizes(), 10),
                           upper = part.factory->CreatePad(
                               ExampleSketch(part, 18).AddCircle(25, 15, 5).AddSizes(), 7);
  part.Update();
  const VekISpecObject_var thread =
      part.factory->CreateThread(VekPartServices::PickFace(part.body, {30, 15, 20}), {"M10", 10, 5});
  part.Update();
  for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  Generate();
  const auto isTold = [&](const VekISpecObject_var& feature, int constraint) {
    const VekIDimCst_var size = VekListConstraints(feature)[constraint];
    return Find(top, size) || Find(front, size);
  };
  EXPECT_TRUE(isTold(lower, 2));
  EXPECT_FALSE(isTold(upper, 2));
  EXPECT_TRUE(isTold(upper, 1)) << "its length";
  EXPECT_TRUE(isTold(thread, 1));
}

// There it would read as the size of that one.
TEST_F(GeneratedDimensions, OfNarrowGroovesDontStandOnTheNextStep) {
  const struct {
    double radius, length;
  } steps[] = {{12, 40}, {11, 12}, {10.4, 1.3}, {11, 4}};
  double height = 8;
  VekIDimCst_var groove;
  for (const auto& [radius, length] : steps) {
    const VekISpecObject_var pad =
        part.factory->CreatePad(ExampleSketch(part, height).AddCircle(25, 15, radius), length);
    if (length == 1.3) groove = VekListConstraints(pad)[1];
    height += length;
  }
  part.Update();
  AddSize({.first = Face(25, 15, 0), .second = Face(25, 15, height)});
  UpdateAll();
  const VekISpecObject_var width = Find(front, groove);
  ASSERT_TRUE(width);
  const VekRawColldouble points = VekFields(width).GetDoubles("Points");
  const double upwards = points[8] > points[6] ? 1 : -1;
  EXPECT_GE(VekFields(width).GetDouble("Leader") * upwards, 0);
}

// The end view of a shaft shows no circle at the bottom of a groove.
TEST_F(GeneratedDimensions, OfGroovesStandWhereTheGrooveShows) {
  part.factory->CreatePad(ExampleSketch(part, 8).AddCircle(25, 15, 10), 40);
  ExampleSketch ring(part, 30);
  ring.AddCircle(25, 15, 10).AddCircle(25, 15, 7);
  const VekISketch_var sketch = static_cast<VekISketch*>(ring);
  VekListValVekI2DWFGeometry_var circles;
  sketch->GetComponents(VekI2DCircle::ClassName(), circles);
  const VekIDimCst_var bottom = VekCreateConstraint(
      VekISpecObject_var(sketch),
      {.type = VekCstCylinder, .first = circles[2], .isDiameter = true, .alongAxis = true});
  part.factory->CreatePocket(ring, 5);
  part.Update();
  for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  Generate();
  EXPECT_TRUE(Find(front, bottom));
  EXPECT_FALSE(Find(top, bottom));
}

TEST_F(GeneratedDimensions, LeaveWithTheirConstraintAlone) {
  const double a[2] = {0, 0}, b[2] = {10, 0};
  VekDimensionDefinition byHand(VekDimLength);
  byHand.SetDimElement(0, VekI2DWFFactory_var(top)->CreateLine(a, b), {0, 0});
  VekIDrwDimDimension_var drawn;
  ASSERT_EQ(S_OK, VekDrwDimFactory(top).CreateDimension(byHand, drawn));
  Generate();
  const int count = Count();
  VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(length));
  Generate();
  EXPECT_EQ(count - 1, Count());
  const VekISpecObject_var pocket =
      part.factory->CreatePocket(ExampleSketch(part, 8).AddRectangle(10, 10, 20, 20), 3);
  part.Update();
  Generate();
  EXPECT_EQ(count, Count()) << "its depth";
  VekDibProtectedServices::DeleteSpecAndConnection(pocket);
  part.Update();
  Generate();
  EXPECT_EQ(count - 1, Count());
  EXPECT_TRUE(Find(top, width));
  EXPECT_TRUE(top->GetDimensions().Locate(VekISpecObject_var(drawn))) << "it never had one";
  VekPartServices::SetActive(pad, false);
  part.Update();
  Generate();
  EXPECT_FALSE(Find(top, width)) << "deactivated";
}

TEST_F(GeneratedDimensions, PassOverViewsThatCanHaveNone) {
  const int before = Count();
  struct {
    const char* name;
    std::function<void(const VekIView_var&)> change;
  } cases[] = {
      {"locked",
       [](const VekIView_var& view) {
         VekISpecObject_var(view)->AddAttribute("Locked", VekBooleanAttribute)->SetBoolean(true);
       }},
      {"of no type", [](const VekIView_var& view) { view->SetViewType(VekDrwNoView); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekUndoManager::Begin("Change");
    for (const VekIView_var& view : {top, front}) c.change(view);
    EXPECT_EQ(S_FALSE, Generate());
    EXPECT_EQ(before, Count());
    EXPECT_FALSE(VekIGenerativeSheet_var(sheet)->GetGenDim());
    VekUndoManager::Commit();
    VekUndoManager::Undo();
  }
}

TEST_F(GeneratedDimensions, ObeyTheOptionsOfTheSheet) {
  Generate();
  const VekIDrwGenDim_var record = VekIGenerativeSheet_var(sheet)->GetGenDim();
  for (const VekIView_var& view : {top, front})
    for (const VekISpecObject_var& dimension : view->GetDimensions()) view->RemoveElement(dimension);
  record->SetRootAttribute(1, 0);
  record->SetRootAttribute(4, 0);
  Generate();
  EXPECT_FALSE(Find(top, length)) << "it measures faces";
  record->SetRootAttribute(1, 1);
  record->SetRootAttribute(4, 1);
  Generate();
  EXPECT_TRUE(Find(top, length));
}

TEST_F(GeneratedDimensions, MoveToTheirBestViewWhenTheUserWantsThat) {
  Generate();
  const VekIDrwDimDimension_var dimension = Find(top, length);
  VekIDrwDrwDimMdl_var(dimension)->ChangeView(VekIDftView_var(front));
  Generate();
  EXPECT_EQ(dimension, Find(front, length)) << "it stays";
  const TemporarySettings wish{{"GenDimAutoTrans", 1}};
  Generate();
  EXPECT_EQ(dimension, Find(top, length));
  // In the front view its ends are 8 high at most.
  const VekRawColldouble ends = VekFields(dimension).GetDoubles("Points");
  EXPECT_NEAR(50, std::abs(ends[3] - ends[1]), 1e-6);
  EXPECT_NEAR(15, std::abs(15 - ends[2]), 1e-6) << "a corner of the plate";
}

// In the assembly the bracket stands at 20, 20, 12, with four holes.
TEST(DimensionsOfAssembly, KnowWhereTheirPartStands) {
  const FrontViewFixture drawn;
  ASSERT_EQ(S_OK, VekIGenDimSheet_var(drawn.sheet)->GenerateDimensions());
  int found = 0;
  for (const VekISpecObject_var& dimension : VekIView_var(drawn.front)->GetDimensions()) {
    const VekIDftGenDimInfo_var info = VekFields(dimension).GetFeature("GenDimInfo");
    VekISpecObject_var feature;
    VekMathTransformation* place = nullptr;
    ASSERT_EQ(S_OK, info->GetElementFeatures(feature.Receive(), nullptr));
    ASSERT_EQ(S_OK, info->GetTransformation(feature, &place));
    const std::unique_ptr<VekMathTransformation> owned(place);
    if (feature->GetFeatContainer() != drawn.assembly.bracketPart.part->GetFeatContainer()) continue;
    EXPECT_EQ(VekMathPoint(20, 20, 12), *place * VekMathPoint());
    ++found;
  }
  EXPECT_GT(found, 2);
}

// A plate that stands upright in its product shows its outline, and holes as circles, from the front.
TEST(DimensionsOfTurnedParts, GoWhereTheseAreSeenBest) {
  const Bracket bracket;
  const VekDocument_var products = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Root"),
                          part = VekProductServices::CreateProduct(products, "Part");
  VekProductServices::AddRepresentation(part, bracket.document);
  VekProductServices::AddInstance(
      root, part, VekMathTransformation(VekPI / 2, VekMathPoint(), VekMathDirection(1, 0, 0)));
  const DrawingFixture drawn;
  const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(root, link.Receive());
  sources->Add(0, link);
  VekIDftView_var top, front;
  const VekIDftGenViewFactory_var views = drawn.sheet;
  views->CreateFrontView(100, 100, kFromAbove, sources, top.Receive(), "", 1, nullptr, 0);
  views->CreateFrontView(300, 100, kFromFront, sources, front.Receive(), "", 1, nullptr, 0);
  ASSERT_EQ(S_OK, VekIGenDimSheet_var(drawn.sheet)->GenerateDimensions());
  const auto shows = [](const VekIDftView_var& view, double value) {
    for (const VekISpecObject_var& dimension : VekIView_var(view)->GetDimensions())
      if (std::abs(VekFields(dimension).GetDouble("Value") - value) < 1e-6) return true;
    return false;
  };
  for (const double size : {100.0, 60.0, 6.6, 24.0}) {
    EXPECT_TRUE(shows(front, size)) << size;
    EXPECT_FALSE(shows(top, size)) << size;
  }
  EXPECT_TRUE(shows(top, 15)) << "the height of its boss";
}

TEST(ReopenedDimensions, AreFoundAgain) {
  const SavedFiles files("dimensions");
  int count = 0;
  {
    const Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawn;
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(product.root, link.Receive());
    sources->Add(0, link);
    VekIDftView_var view;
    VekIDftGenViewFactory_var(drawn.sheet)
        ->CreateFrontView(100, 100, kFromAbove, sources, view.Receive(), "", 1, nullptr, 0);
    VekIGenDimSheet_var(drawn.sheet)->GenerateDimensions();
    count = VekIView_var(view)->GetDimensions().Size();
    EXPECT_GT(count, 10);
    bracket.document->Save(files("bracket"));
    product.document->Save(files("product"));
    drawn.document->Save(files("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(files("drawing"));
  const VekIView_var view = FindView(drawing);
  EXPECT_EQ(S_OK, VekIGenDimSheet_var(view->GetSheet())->GenerateDimensions());
  EXPECT_EQ(count, view->GetDimensions().Size());
}

// ---- The best view ----

TEST_F(GeneratedDimensions, GoWhereTheyAreSeenBest) {
  for (const double x : {10, 25}) part.factory->CreatePad(ExampleSketch(part, 8).AddCircle(x, 15, 5), 20);
  part.Update();
  for (const VekIView_var& view : {top, front}) {
    VekGetGenerated<VekISpecObject>(view)->SetUpToDate(false);
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  }
  VekPartServices::SetActive(VekISpecObject_var(length), false);  // or it would tell that of the sketch
  const VekBaseUnknown_var wall = Face(30, 15, 20);
  VekListValVekISpecObject_var sketches;
  VekListValVekI2DWFGeometry_var lines;
  VekIShapeFeatureProperties_var(pad)->GetBaseFeatures(sketches);
  VekISketch_var(sketches[1])->GetComponents("VekI2DLine", lines);
  const struct {
    const char* name;
    VekIDimCst_var constraint;
    const VekIView_var& best;
  } cases[] = {
      {"round, from the side", AddSize({.type = VekCstCylinder, .first = wall, .isDiameter = true}), front},
      {"round, along its axis",
       AddSize({.type = VekCstCylinder, .first = Face(5, 15, 20), .isDiameter = true, .alongAxis = true}),
       top},
      {"height", AddSize({.first = Face(45, 15, 0), .second = Face(25, 15, 28)}), front},
      {"of a sketch", VekCreateConstraint(sketches[1], {.first = lines[2], .second = lines[4]}), top},
  };
  Generate();
  for (const auto& c : cases) {
    const VekIDrwDimDimension_var there = Find(c.best, c.constraint);
    EXPECT_TRUE(there) << c.name;
  }
}

// Straight lines, as those of a hatching, may touch one that is not there.
TEST_F(GeneratedDimensions, OfCirclesNeedACircle) {
  VekDimMath math;
  math.SetMeasuredPoints({20, 15, 8}, {30, 15, 8});
  math.SetDimLinePoints({20, 15, 8}, {30, 15, 8});
  const auto isThere = [&] { return VekDrawnEnds(top).AreThereFor(math, VekMathTransformation()); };
  const double from[] = {20, 20}, to[] = {30, 20}, center[] = {25, 15};
  VekI2DWFFactory_var(top)->CreateLine(from, to);
  EXPECT_FALSE(isThere());
  VekI2DWFFactory_var(top)->CreateCircle(center, 5);
  EXPECT_TRUE(isThere());
}

// Of an arc the middle may lie off the part, and so may the other end of a diameter.
TEST_F(GeneratedDimensions, OfArcsStandWhereTheArcShows) {
  part.factory->CreatePocket(ExampleSketch(part, 8).AddCircle(25, 0, 10), 8);
  part.factory->CreatePocket(ExampleSketch(part, 8).AddCircle(25, 130, 105), 8);
  part.Update();
  for (const VekIView_var& view : {top, front}) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  const VekIDimCst_var bore = AddSize({.type = VekCstCylinder,
                                       .first = Face(25, 10, 4),
                                       .isDiameter = true,
                                       .alongAxis = true}),
                       hollow = AddSize({.type = VekCstRadius, .first = Face(25, 25, 4)});
  Generate();
  for (const VekIDimCst_var& constraint : {bore, hollow}) {
    const VekIDrwDimDimension_var shown = Find(top, constraint);
    ASSERT_TRUE(shown);
    EXPECT_TRUE(shown->IsInSight());
  }
}

// ---- Features that users define ----

// Of theirs only what is published counts.
class PublishedSizes : public VekIParmPublisher {
  VEK_COMPONENT(PublishedSizes)
 public:
  static inline VekBaseUnknown_var published;
  HRESULT Visit(VekCkeVisitor* visitor, int) override {
    visitor->Visit(published);
    return S_OK;
  }
};
VEK_EXTENSION(PublishedSizes, VekCodeExtension, "UdfFeature")
VEK_ANSWERS(PublishedSizes, VekIParmPublisher)
class PublishedSize : public VekIDimGraphicalAnnotation {
  VEK_COMPONENT(PublishedSize)
};
static int IsPublished(VekBaseUnknown* constraint) {
  return PublishedSizes::published && constraint->IsEqual(PublishedSizes::published);
}
VEK_EXTENSION(PublishedSize, VekCodeExtension, "DimConstraint")
VEK_ANSWERS(PublishedSize, VekIDimGraphicalAnnotation)
VEK_PRECONDITION(PublishedSize, IsPublished)
VEK_FEATURE_TYPES(PublishedSizes, {.name = "UdfFeature", .catalog = "PartCatalog.feat"})

TEST_F(GeneratedDimensions, OfUsersFeaturesAreThoseThatTheyPublish) {
  VekISpecObject_var own;
  VekOsmSUHandler("UdfFeature").Instanciate(own, part.document->GetSpecContainer());
  VekIDescendants_var(part.body)->Append(own);
  VekPartServices::SetActive(VekListConstraints(pad)[1], false);
  const VekConstraintDefinition height = {.first = Face(25, 15, 0), .second = Face(25, 15, 8)};
  const VekIDimCst_var shown = VekCreateConstraint(own, height), hidden = VekCreateConstraint(own, height);
  PublishedSizes::published = shown;
  Generate();
  EXPECT_TRUE(Find(front, shown));
  EXPECT_FALSE(Find(front, hidden));
  PublishedSizes::published = nullptr;
}

// ---- One engine ----

struct DimensionEngine : GeneratedDimensions {
  DimensionEngine() {
    VekListValVekIDftLinkableObject_var places;
    VekListValVekBaseUnknown_var parts;
    EXPECT_EQ(S_OK, VekGenDimServices::ComputeSpec({}, sheet, 1, places, parts));
    EXPECT_EQ(1, parts.Size()) << "two views show it, and it comes once";
    engine->SetAssociatedSpec(parts[1]);
    engine->SetAssociatedRepInstance(places[1]);
    engine->Initialize();
    engine->InitGenDim();
  }
  VekUnicodeString Step(int expected = 0) const {
    int finished = -1;
    VekUnicodeString text;
    engine->NextIteration(finished);
    EXPECT_EQ(expected, finished);
    engine->GetStatusIteration(text);
    return text;
  }
  VekIGenDimStorage_var engine = new VekGenDimStorage(sheet);
};

// As a panel of a host does it.
TEST_F(DimensionEngine, GoesSizeBySize) {
  engine->SetGenDimSemiAuto(1);
  engine->Update();
  EXPECT_EQ(0, Count());
  int sizes = 0;
  engine->GetNbCst(sizes);
  ASSERT_GE(sizes, 2);
  VekUnicodeString text;
  for (int step = 1; step <= sizes; ++step) {
    VekIDrwDimDimension_var made;
    text = Step();
    engine->GetStatusDimension(made);
    ASSERT_TRUE(made);
    EXPECT_EQ(VekUnicodeString(" Creation of Dimension : ") + VekISpecObject_var(made)->GetDisplayName(),
              text);
    EXPECT_EQ(step, Count());
  }
  EXPECT_EQ(" ", Step(1));
  EXPECT_EQ(" ", Step(1)) << "until the next run";

  VekFields(Find(top, length)).SetInteger("Forced", 1);
  engine->Update();
  const std::string first = Step().ToStdString(), second = Step().ToStdString();
  EXPECT_NE(std::string::npos, (first + second).find("Forced Dimension : "));
  EXPECT_NE(std::string::npos, (first + second).find("Constraint Already represented by Dimension : "));
}

TEST_F(DimensionEngine, LeavesOutWhatItIsTold) {
  VekRawCollint flags;
  engine->GetListCstToBeGenerated(flags);
  for (int i = 1; i <= flags.Size(); ++i) flags[i] = i == 1;
  engine->SetListCstToBeGenerated(flags);
  engine->Update();
  EXPECT_EQ(1, Count());
  VekGenDimStorage stranger;
  VekIDftLinkableObject_var place = source;
  stranger.GetAssociatedRepInstance(place.Receive());
  EXPECT_FALSE(place);
  stranger.SetAssociatedSpec(VekBaseUnknown_var(sheet));
  stranger.Update();
  EXPECT_EQ(1, Count());
}

TEST_F(DimensionEngine, TakesOtherViewsForOneRun) {
  engine->SetListOfPreferentialViews({VekBaseUnknown_var(front)});
  engine->Update();
  EXPECT_TRUE(Find(front, length));
  EXPECT_FALSE(Find(front, width)) << "it does not show there";
  EXPECT_FALSE(Find(top, width));
  VekListValVekBaseUnknown_var left;
  engine->GetListOfPreferentialViews(left);
  EXPECT_EQ(0, left.Size());
}

TEST_F(DimensionEngine, CopiesTolerancesOfConstraints) {
  const VekIDimCst_var height =
      AddSize({.first = Face(25, 15, 0), .second = Face(25, 15, 8), .tolerance = {{-0.2, 0.1}}});
  engine->AllowDesignToleranceCst(1);
  engine->InitGenDim();
  engine->Update();
  const VekIDrwDimDimension_var dimension = Find(front, height);
  ASSERT_TRUE(dimension);
  const VekRawColldouble tolerance = VekFields(dimension).GetDoubles("Tolerance");
  ASSERT_EQ(2, tolerance.Size());
  EXPECT_EQ(0.1, tolerance[1]);
  EXPECT_EQ(-0.2, tolerance[2]);
  VekUnicodeString format;
  dimension->GetValue()->GetMainComponent()->GetTolerance()->GetName(format);
  EXPECT_EQ("TOL_NUM2", format);

  VekSetTolerance(height, -0.3, 0);
  engine->SetGenDimSemiAuto(1);
  engine->Update();
  for (int finished = 0; !finished;) engine->NextIteration(finished);
  EXPECT_EQ(-0.3, VekFields(dimension).GetDoubles("Tolerance")[2]) << "size by size, too";
}

TEST_F(DimensionEngine, DoublesTolerancesOfRadiiThatAreShownAsDiameters) {
  part.factory->CreateHole(part.body, {30, 20, 8}, VekMathDirection(0, 0, -1), 6, 5);
  part.Update();
  VekGetGenerated<VekIDftGenViewUpdate>(top)->UpdateView(1);
  const VekIDimCst_var radius =
      AddSize({.type = VekCstCylinder, .first = Face(33, 20, 6), .tolerance = {{-0.2, 0.1}}});
  engine->AllowDesignToleranceCst(1);
  engine->InitGenDim();
  engine->Update();
  const VekIDrwDimDimension_var dimension = Find(top, radius);
  ASSERT_TRUE(dimension);
  EXPECT_EQ(6, VekFields(dimension).GetDouble("Value"));
  const VekRawColldouble tolerance = VekFields(dimension).GetDoubles("Tolerance");
  ASSERT_EQ(2, tolerance.Size());
  EXPECT_EQ(0.2, tolerance[1]);
  EXPECT_EQ(-0.4, tolerance[2]);
}

}  // namespace
