// Axis lines, center lines and threads that a view draws for its parts.
#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRep_Builder.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <set>
#include <sstream>

#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/services.h"
#include "platform/geometry/kernel.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/properties.h"
#include "startup/update_monitor.h"
#include "tests/dressup/shown_part.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

static const std::string kBracketFromAbove =
    "center 10,10 3.3\n"
    "center 10,50 3.3\n"
    "center 90,10 3.3\n"
    "center 90,50 3.3\n"
    "thread 72,30 5\n";

TEST(DressUpOfParts, HolesAreMarkedAlongTheirAxisAndFromTheSide) {
  Bracket bracket;
  EXPECT_EQ(ShownPart(bracket, FromAbove()).Dump(), kBracketFromAbove);

  // The boss, on whose fillet its axis ends. Holes are behind the outline, and rounded corners have no axis.
  ShownPart front(bracket, FromTheFront());
  EXPECT_EQ(front.Dump(), "axis 72,12 72,25\n");
  front.view->GetGenerSpec()->SetHiddenLinesMode(1);
  front.Update();
  EXPECT_EQ(front.Dump(), "axis 10,0 10,10\naxis 72,5 72,25\naxis 90,0 90,10\n");
}

TEST(DressUpOfParts, ElementsFollowTheModel) {
  Bracket bracket;
  ShownPart shown(bracket, FromAbove());
  VekFields(bracket.hole).SetDouble("Diameter", 9);
  VekFields(bracket.holes).SetInteger("Count2", 1);
  VekFields(bracket.tappedHole).SetDouble("ThreadDiameter", 12);
  bracket.Update();
  shown.Update();
  EXPECT_EQ(shown.Dump(), "center 10,10 4.5\ncenter 90,10 4.5\nthread 72,30 6\n");

  VekFields(bracket.hole).SetDoubles("Position", {20, 12, 10});
  bracket.Update();
  shown.Update();
  EXPECT_EQ(shown.Dump(), "center 20,12 4.5\nthread 72,30 6\n") << "the other one cuts into the edge";
  EXPECT_EQ(shown.Dump(), ShownPart(bracket, FromAbove()).Dump());

  VekFields(bracket.hole).SetBoolean("Deactivated", true);
  VekFields(bracket.holes).SetBoolean("Deactivated", true);
  VekFields(bracket.tappedHole).SetBoolean("Deactivated", true);
  bracket.Update();
  shown.Update();
  EXPECT_EQ(shown.Dump(), "center 72,30 12\n") << "the boss has no thread any more";

  const VekISpecObject_var thread =
      bracket.factory->CreateThread(VekPartServices::PickFace(bracket.body, {84, 30, 20}), {"M24", 24, 0});
  for (const bool isOn : {true, false}) {
    VekPartServices::SetActive(thread, isOn);
    bracket.Update();
    shown.Update();
    EXPECT_EQ(shown.Dump(), isOn ? "thread 72,30 10.2\n" : "center 72,30 12\n");
  }
}

// A view that was drawn whole, and is then changed, has the marks of one that was made that way.
TEST(DressUpOfParts, MarksGoWithWhatTheyStandFor) {
  using Change = VekIDftGenViewModification;
  const VekMathPlane low({0, 0, 5}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const struct {
    const char* name;
    std::function<void(Change&)> change, back;
  } cases[] = {
      {"detail", [](Change& view) { view.ClipByCircle(0, {30, 30}, 12, true); },
       [](Change& view) { view.RemoveClipping(true); }},
      {"detail beside the model", [](Change& view) { view.ClipByCircle(0, {500, 500}, 12, true); },
       [](Change& view) { view.RemoveClipping(true); }},
      {"quick detail", [](Change& view) { view.ClipByCircle(1, {30, 30}, 12, true); },
       [](Change& view) { view.RemoveClipping(true); }},
      {"breakout",
       [&](Change& view) {
         view.AddBreakoutFromPolygon({{15, 15}, {45, 15}, {45, 45}, {15, 45}}, low, true);
       },
       [](Change& view) { view.RemoveBreakouts(true); }},
  };
  const Assembly assembly;
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    const DrawingFixture drawing;
    auto show = [&] {
      const VekIView_var view = drawing.AddView(100, 100, "View", FromAbove());
      view->GetGenerSpec()->SetGenerationMode(mode);
      LinksOf(view)->AddPositiveLink(assembly.root);
      return view;
    };
    const VekIView_var lived = show();
    VekIDftGenViewUpdate_var(GenerationOf(lived))->UpdateView(1);
    const std::string whole = DumpDressUp(lived);
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << mode << ", " << c.name);
      const VekIView_var fresh = show();
      for (const VekIView_var& view : {lived, fresh})
        c.change(*VekIDftGenViewModification_var(GenerationOf(view)));
      EXPECT_EQ(DumpDressUp(lived), DumpDressUp(fresh));
      EXPECT_NE(DumpDressUp(lived), whole);
      c.back(*VekIDftGenViewModification_var(GenerationOf(lived)));
      EXPECT_EQ(DumpDressUp(lived), whole);
    }
  }
}

TEST(DressUpOfParts, HolesAreMarkedAnewWhereAPartAboveThemIsGone) {
  const Assembly assembly;
  const ShownPart shown(assembly, FromAbove());
  for (const VekIPrdObject_var& gone : {assembly.bracket, assembly.secondBolt}) {
    VekProductServices::Remove(gone);
    shown.Update();
    EXPECT_EQ(shown.Dump(), ShownPart(assembly, FromAbove()).Dump());
  }
}

// The end of the second bolt stands out of its hole.
TEST(DressUpOfParts, HolesUnderANutLoseTheirMark) {
  const Assembly assembly;
  const ShownPart shown(assembly, FromAbove());
  const std::string before = shown.Dump();
  ExamplePart nut("Nut");
  nut.factory->CreatePad(ExampleSketch(nut, 0).AddRectangle(-6, -6, 6, 6), 2);
  nut.factory->CreateHole(nut.body, {0, 0, 2}, {0, 0, -1}, 6, 0);
  nut.Update();
  const VekIPrdObject_var product = VekProductServices::CreateProduct(assembly.document, "Nut");
  VekProductServices::AddRepresentation(product, nut.document);
  VekProductServices::AddInstance(assembly.root, product, VekMathTransformation(VekMathVector(110, 70, 22)),
                                  "Nut.1");
  shown.Update();
  EXPECT_NE(shown.Dump(), before);
  EXPECT_EQ(shown.Dump(), ShownPart(assembly, FromAbove()).Dump());
}

// An open view shows the hole below the head of the bolt.
TEST(DressUpOfParts, AMarkGoesWithTheBreakoutThatShowedItsHole) {
  const Assembly assembly;
  const ShownPart shown(assembly, FromAbove());
  const std::string before = shown.Dump();
  const auto change = VekGetGenerated<VekIDftGenViewModification>(shown.view);
  const VekMathPlane belowTheHead(VekMathPoint(0, 0, 16.5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  ASSERT_EQ(change->AddBreakoutFromPolygon({{15, 15}, {45, 15}, {45, 45}, {15, 45}}, belowTheHead, true),
            S_OK);
  EXPECT_NE(shown.Dump(), before);
  ASSERT_EQ(change->RemoveBreakouts(true), S_OK);
  EXPECT_EQ(shown.Dump(), before);
}

// Of a bore that is wider below, only the narrow end shows from above.
TEST(DressUpOfParts, AMarkIsAsLargeAsTheCircleThatShows) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 40, 40), 20);
  plate.factory->CreateHole(plate.body, {20, 20, 20}, {0, 0, -1}, 6, 0);
  plate.factory->CreateHole(plate.body, {20, 20, 0}, {0, 0, 1}, 12, 5);
  plate.Update();
  const ShownPart shown(plate, FromAbove());
  for (const auto& [hidden, mark] :
       {std::pair(0, "center 20,20 3\n"), {1, "center 20,20 6\n"}, {0, "center 20,20 3\n"}}) {
    shown.view->GetGenerSpec()->SetHiddenLinesMode(hidden);
    shown.Update();
    EXPECT_EQ(shown.Dump(), mark);
  }
}

// Whichever of its faces comes first.
TEST(DressUpOfParts, ACountersunkHoleIsMarkedAsWideAsItsMouth) {
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(-10, -10, 0), 20, 20, 4).Shape(),
                     bore = BRepPrimAPI_MakeCylinder(2, 4).Shape(),
                     sink = BRepPrimAPI_MakeCone(gp_Ax2(gp_Pnt(0, 0, 2), gp::DZ()), 2, 4, 2).Shape();
  std::vector<TopoDS_Shape> faces;
  for (TopExp_Explorer face(BRepAlgoAPI_Cut(BRepAlgoAPI_Cut(plate, bore).Shape(), sink).Shape(), TopAbs_FACE);
       face.More(); face.Next())
    faces.push_back(face.Current());
  for (int order = 0; order < 2; ++order, std::reverse(faces.begin(), faces.end())) {
    SCOPED_TRACE(order);
    TopoDS_Shell shell;
    TopoDS_Solid solid;
    BRep_Builder builder;
    builder.MakeShell(shell);
    for (const TopoDS_Shape& face : faces) builder.Add(shell, face);
    builder.MakeSolid(solid);
    builder.Add(solid, shell);
    const ExamplePart part("Part"), source("Source");
    const VekGeoFactory_var geometry = source.document->GetResultContainer();
    part.factory->CreateImport(part.body, vek::kernel::CreateBody(geometry, solid));
    part.part->Update();
    const ShownPart shown(part, FromAbove());
    const VekListValVekISpecObject_var marks = shown.List<VekIDrwCenterLine>();
    ASSERT_EQ(marks.Size(), 1);
    for (int arm = 0; arm < 4; ++arm) EXPECT_NEAR(vek::dress_up::ReadCross(marks[1])->arms[arm], 4, 1e-3);
  }
}

// The round end of a bar runs smoothly into its sides. These are cut, and go on behind it.
TEST(DressUpOfParts, ARoundEndThatASectionTookAwayHasNoAxis) {
  ExamplePart bar("Bar");
  bar.factory->CreatePad(ExampleSketch(bar, 0).AddRectangle(-10, 0, 10, 60), 15);
  bar.factory->CreatePad(ExampleSketch(bar, 0).AddCircle(0, 0, 10), 15);
  bar.Update();
  EXPECT_EQ(ShownPart(bar, FromTheFront()).Dump(), "axis 0,0 0,15\n");
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (const double sight : {1, -1}) {
      SCOPED_TRACE(testing::Message() << mode << ", " << sight);
      const ShownPart shown(bar, Look({sight, 0, 0}, {0, 0, 1}), [&](const auto& drawing, const auto& view) {
        const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, start[] = {-20, 30}, end[] = {20, 30};
        const VekISketch_var profile =
            VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
        VekI2DWFFactory_var(profile)->CreateLine(start, end);
        view->GetGenerSpec()->SetGenerationMode(mode);
        EXPECT_EQ(VekIGenerSpec_var(view)->CreateSection(profile, 0, 0, {0, sight, 0},
                                                         drawing.AddView(0, 0, "Above"), 0, nullptr, nullptr),
                  S_OK);
      });
      EXPECT_EQ(shown.Dump(), "") << "nor one that the cut face hides";
    }
}

TEST(DressUpOfParts, AnUpdateKeepsElementsWithWhatTheUserChanged) {
  Bracket bracket;
  ShownPart shown(bracket, FromAbove());
  const VekListValVekISpecObject_var before = shown.List<VekIDrwCenterLine>();
  VekIDrwCenterLine_var changed = before[before.Size()];
  changed->SetExtensions(7, 7, 1, 1);
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  VekIVisProperties_var(changed)->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines);

  shown.Update();
  const VekListValVekISpecObject_var after = shown.List<VekIDrwCenterLine>();
  ASSERT_EQ(after.Size(), before.Size());
  for (int i = 1; i <= after.Size(); ++i) EXPECT_TRUE(after[i] == before[i]);
  EXPECT_EQ(VekFields(changed).GetDoubles(vek::dress_up::kOverruns)[1], 7);
  VekVisPropertiesValues kept;
  unsigned r = 0, g = 1, b = 1;
  VekIVisProperties_var(changed)->GetPropertiesAtt(kept, VekPropertyColor, VekGeomLines);
  kept.GetColor(r, g, b);
  EXPECT_EQ(r, 255u);
  EXPECT_EQ(g, 0u);
}

// The cylinder of a spool runs downwards, the hole through it upwards.
TEST(DressUpOfParts, AnAxisRunsOnAtTheEndThatTheUserChose) {
  ExamplePart spool("Spool");
  spool.factory->CreatePad(ExampleSketch(spool, 5).AddCircle(0, 0, 8), 10);
  for (const int height : {0, 15})
    spool.factory->CreatePad(ExampleSketch(spool, height).AddRectangle(-20, -20, 20, 20), 5);
  const VekISpecObject_var hole = spool.factory->CreateHole(spool.body, {0, 0, 0}, {0, 0, 1}, 6, 0);
  spool.Update();
  const ShownPart shown(spool, FromTheFront(), [](const DrawingFixture&, const VekIGenerSpec_var& view) {
    view->SetHiddenLinesMode(1);
  });
  ASSERT_EQ(shown.Dump(), "axis 0,0 0,20\n");
  const VekIDrwAxisLine_var axis = shown.List<VekIDrwAxisLine>()[1];
  const auto findLowEnd = [&] {
    const auto ends = vek::dress_up::GetDrawnEnds(axis);
    return std::min((*ends)[0].GetY(), (*ends)[1].GetY());
  };
  const bool startsBelow = VekFields(axis).GetDoubles(vek::dress_up::kGeometry)[2] < 10;
  axis->SetOverruns({startsBelow ? 30.0 : 1.0}, {startsBelow ? 1.0 : 30.0});
  ASSERT_EQ(findLowEnd(), -30);

  VekFields(hole).SetDouble("Depth", 12);
  spool.Update();
  shown.Update();
  ASSERT_EQ(shown.Dump(), "axis 0,0 0,15\n");
  EXPECT_EQ(findLowEnd(), -30);

  shown.view->GetGenerSpec()->SetProjectionPlane(Look({-1, 0, 0}, {0, 0, -1}));
  shown.Update();
  EXPECT_EQ(findLowEnd(), -16) << "the end is above now";

  VekFields(axis).Unset(vek::dress_up::kAgainstFace);
  shown.Update();
  EXPECT_EQ(findLowEnd(), -16) << "in an older drawing";
}

// Clipped, broken or without its body a view has no such marks, nor while the part is turned. They come back
// as the user left them.
TEST(DressUpOfParts, ChangedMarksWaitWhileTheyAreOutOfSight) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    Bracket bracket;
    const PartTwice products(bracket);
    VekProductServices::Remove(products.second);
    const ShownPart shown(products.root, FromAbove());
    shown.view->GetGenerSpec()->SetGenerationMode(mode);
    shown.Update();
    const auto list = [&] {
      std::multiset<std::string> marks;
      for (const VekISpecObject_var& mark : shown.List<VekIDrwCenterLine>()) {
        std::string text;
        for (const char* values : {vek::dress_up::kGeometry, vek::dress_up::kOverruns})
          for (const double value : VekFields(mark).GetDoubles(values))
            text += std::to_string(std::lround(value * 100)) + ' ';
        int isHidden = 0;
        VekDftVisPropertiesToolbox::GetShowMode(mark, isHidden);
        marks.insert(text + (isHidden ? "hidden" : ""));
      }
      return marks;
    };
    const VekListValVekISpecObject_var changed = shown.List<VekIDrwCenterLine>();
    for (int i = 1; i <= changed.Size(); ++i)
      if (i % 2)
        VekIDrwCenterLine_var(changed[i])->SetExtensions(7, i, 1, 1);
      else
        VekDftVisPropertiesToolbox::SetShowMode(changed[i], 1);
    const std::multiset<std::string> before = list();
    ASSERT_EQ(before.size(), 5u);

    const VekIDftGenViewModification_var change = GenerationOf(shown.view);
    const auto setShown = [&](VekShowAttribut show) {
      VekVisPropertiesValues values;
      values.SetShowAttr(show);
      VekIVisProperties_var(bracket.body)->SetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
      shown.Update();
    };
    const auto show = [&](int asMode) {
      shown.view->GetGenerSpec()->SetGenerationMode(asMode);
      if (asMode == VekDrwRasterMode) shown.view->GetGenerSpec()->SetRasterMode(3, true);
      shown.Update();
    };
    const auto turn = [&](double angle) {
      VekProductServices::SetPosition(products.first,
                                      VekMathTransformation(angle, {}, VekMathVector(1, 1, 0)));
      shown.Update();
    };
    const struct {
      const char* name;
      std::function<void()> happens, ends;
      std::size_t left;
    } events[] = {{"clipped", [&] { change->ClipByCircle(0, {10, 10}, 8, true); },
                   [&] { change->RemoveClipping(true); }, 1},
                  {"clipped beside the part", [&] { change->ClipByCircle(0, {500, 500}, 8, true); },
                   [&] { change->RemoveClipping(true); }, 0},
                  {"broken", [&] { change->AddBreak({5, 0}, {20, 0}, 0, true, true); },
                   [&] { change->RemoveBreakView(true); }, 3},
                  {"hidden", [&] { setShown(VekHidden); }, [&] { setShown(VekShown); }, 0},
                  {"shown as a picture", [&] { show(VekDrwRasterMode); }, [&] { show(mode); }, 0},
                  {"turned away", [&] { turn(0.3); }, [&] { turn(0); }, 0}};
    for (const auto& event : events) {
      SCOPED_TRACE(event.name);
      for (int i = 0; i < 2; ++i) {
        event.happens();
        shown.Update();
        EXPECT_EQ(list().size(), event.left);
        event.ends();
        EXPECT_EQ(list(), before);
      }
    }

    // What they stood for may go meanwhile.
    change->ClipByCircle(0, {10, 10}, 8, true);
    VekDibProtectedServices::DeleteSpecAndConnection(bracket.holes);
    bracket.Update();
    change->RemoveClipping(true);
    const VekIContainer_var container = shown.drawing.document->GetSpecContainer();
    EXPECT_EQ(container->ListMembersHere(VekIDrwCenterLine::ClassName()).Size(),
              shown.List<VekIDrwCenterLine>().Size());
  }
}

// While the bracket is away, the hole of the base behind it has a mark of its own.
TEST(DressUpOfParts, AMarkThatPartsShareStaysAsTheUserLeftIt) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (const char* order :
         {"hide move back show", "hide move show back", "move hide back show", "move hide show back"}) {
      SCOPED_TRACE(testing::Message() << order << " in mode " << mode);
      const Assembly assembly;
      const ShownPart shown(assembly, FromAbove());
      shown.view->GetGenerSpec()->SetGenerationMode(mode);
      const VekMathPlane depth({0, 30, 20}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
      VekIDftGenViewModification_var(GenerationOf(shown.view))
          ->AddBreakoutFromPolygon({{15, -30}, {40, -30}, {40, 80}, {15, 80}}, depth, true);
      const auto listHidden = [&] {
        std::vector<VekMathPoint2D> hidden;
        for (const VekISpecObject_var& mark : shown.List<VekIDrwCenterLine>()) {
          const VekRawColldouble place = VekFields(mark).GetDoubles(vek::dress_up::kGeometry);
          int isHidden = 0;
          VekDftVisPropertiesToolbox::GetShowMode(mark, isHidden);
          if (isHidden) hidden.emplace_back(place[1], place[2]);
        }
        return hidden;
      };
      for (const VekISpecObject_var& mark : shown.List<VekIDrwCenterLine>()) {
        const VekRawColldouble place = VekFields(mark).GetDoubles(vek::dress_up::kGeometry);
        if (VekMathPoint2D(place[1], place[2]).DistanceTo({30, 30}) < 0.1)
          VekDftVisPropertiesToolbox::SetShowMode(mark, 1);
      }
      const std::size_t count = listHidden().size();  // a bolt has its mark there, too
      ASSERT_GT(count, 0u);
      std::istringstream steps(order);
      for (std::string step; steps >> step; shown.Update()) {
        VekVisPropertiesValues looks;
        if (step == "hide") looks.SetShowAttr(VekHidden);
        if (step == "hide" || step == "show") VekProductServices::SetLooks(assembly.bracket, looks);
        const VekMathVector place = step == "move" ? VekMathVector(5, 22, 12) : VekMathVector(20, 20, 12);
        if (step == "move" || step == "back")
          VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(place));
      }
      EXPECT_EQ(listHidden().size(), count);
      for (const VekMathPoint2D& place : listHidden()) EXPECT_NEAR(place.DistanceTo({30, 30}), 0, 0.1);
    }
}

// The axes of a hole and of the bolt in it are one line, until the bolt is turned.
TEST(DressUpOfParts, TheChangedOneOfSeveralAxesGivesItsLooksToTheirLine) {
  const Assembly assembly;
  VekProductServices::Remove(assembly.bracket);
  VekMathTransformation inHole;
  VekIMovable_var(assembly.firstBolt)->GetPosition(inHole);
  const ShownPart shown(assembly, FromTheFront());
  const auto turn = [&](double angle) {
    VekProductServices::SetPosition(assembly.firstBolt,
                                    inHole * VekMathTransformation(angle, {}, VekMathVector(1, 0, 0)));
    shown.Update();
  };
  turn(1);
  for (const VekIDrwAxisLine_var axis : shown.List<VekIDrwAxisLine>())
    if (VekFields(axis).GetDoubles(vek::dress_up::kGeometry)[1] == 30) axis->SetOverruns({7}, {7});
  const auto countChanged = [&] {
    int count = 0;
    for (const VekISpecObject_var& axis : shown.List<VekIDrwAxisLine>())
      count += VekFields(axis).IsSet(vek::dress_up::kOverruns);
    return count;
  };
  const int changed = countChanged();
  ASSERT_GT(changed, 0);
  for (int i = 0; i < 2; ++i) {
    turn(0);
    EXPECT_EQ(countChanged(), 1);
    EXPECT_EQ(shown.Dump(), ShownPart(assembly, FromTheFront()).Dump());
    turn(1);
    EXPECT_EQ(countChanged(), changed);
  }
}

TEST(DressUpOfParts, ElementsAndTheirColoursWaitForAMissingFile) {
  const SavedFiles path("missing part");
  auto listRed = [](const VekIView_var& view, bool paint) {
    VekListValVekBaseUnknown_var elements;
    view->ListElements(VekIDrwAxisLine::ClassId(), elements);
    view->ListElements(VekIDrwCenterLine::ClassId(), elements);
    int count = 0;
    for (const VekIVisProperties_var element : elements) {
      VekVisPropertiesValues color;
      unsigned red = 0, green = 0, blue = 0;
      color.SetColor(255, 0, 0);
      if (paint) element->SetPropertiesAtt(color, VekPropertyColor, VekGeomLines);
      element->GetPropertiesAtt(color, VekPropertyColor, VekGeomLines);
      color.GetColor(red, green, blue);
      count += red == 255 && green == 0;
    }
    return count;
  };
  for (const bool isAlone : {true, false})
    for (const VekMathPlane& plane : {FromAbove(), FromTheFront()}) {
      SCOPED_TRACE(testing::Message() << "alone: " << isAlone << ", normal " << plane.GetNormal().GetZ());
      std::string before;
      int count = 0;
      {
        const Bracket bracket, other;
        const VekDocument_var products = VekProductServices::CreateDocument();
        const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Both");
        for (const auto& [part, x] : {std::pair(&bracket, 0.0), std::pair(&other, 150.0)}) {
          if (isAlone && part == &other) continue;
          const VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
          VekProductServices::AddRepresentation(product, part->document);
          VekProductServices::AddInstance(root, product, VekMathTransformation(VekMathVector(x, 0, 0)));
        }
        const ShownPart shown(root, plane);
        before = shown.Dump();
        count = listRed(shown.view, true);
        bracket.document->Save(path("part"));
        other.document->Save(path("other"));
        products->Save(path("products"));
        shown.drawing.document->Save(path("drawing"));
      }
      EXPECT_GT(count, 0);
      const Bracket another;
      const ShownPart forgetsTheFirst(another, FromAbove());
      for (const bool isMissing : {true, false}) {
        SCOPED_TRACE(isMissing);
        isMissing ? path.Rename("part", "away") : path.Rename("away", "part");
        const VekDocument_var drawing = VekDocument::Open(path("drawing"));
        const VekIView_var view = FindView(drawing);
        for (int i = 0; i < 2; ++i) UpdateAgain(view);
        EXPECT_EQ(DumpDressUp(view), before);
        EXPECT_EQ(listRed(view, false), count);
        drawing->Save(path("drawing"));
      }
    }
}

TEST(DressUpOfParts, EachKindCanBeSwitchedOff) {
  Bracket bracket;
  struct {
    VekMathPlane plane;
    const char* type;
    std::string left, back;
  } cases[] = {
      {FromAbove(), VekIDrwCenterLine::ClassName(), "thread 72,30 5\n", kBracketFromAbove},
      {FromAbove(), VekIDrwThread::ClassName(),
       "center 10,10 3.3\ncenter 10,50 3.3\ncenter 72,30 12\ncenter 90,10 3.3\ncenter 90,50 3.3\n",
       kBracketFromAbove},
      {FromTheFront(), VekIDrwAxisLine::ClassName(), "", "axis 72,12 72,25\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    ShownPart shown(bracket, c.plane);
    shown.view->GetGenerSpec()->SetExtractionMode(c.type, false);
    shown.Update();
    EXPECT_EQ(shown.Dump(), c.left);
    shown.view->GetGenerSpec()->SetExtractionMode(c.type, true);
    shown.Update();
    EXPECT_EQ(shown.Dump(), c.back);
  }
}

TEST(DressUpOfParts, AnAxisLineOfTheUserTakesThePlaceOfAGeneratedOne) {
  Bracket bracket;
  ShownPart shown(bracket, FromTheFront());
  VekI2DWFFactory_var geometry = shown.view;
  VekIDrwAxisLine_var own = VekIDrwDressUpFactory_var(shown.view)
                                ->CreateAxisLine(geometry->CreatePoint(72, 0), geometry->CreatePoint(72, 40));
  ASSERT_TRUE(own);
  shown.Update();
  EXPECT_EQ(shown.Dump(), "axis 72,0 72,40\n");
}

// It stands on a point of the user, and not in the hole around it.
TEST(DressUpOfParts, ACenterLineOfTheUserStaysAsItIs) {
  Bracket bracket;
  const ShownPart shown(bracket, FromAbove(), [](const DrawingFixture&, const VekIGenerSpec_var& view) {
    view->SetExtractionMode(VekIDrwCenterLine::ClassName(), 0);
  });
  const VekI2DWFFactory_var geometry = shown.view;
  const double center[] = {10, 10};
  ASSERT_TRUE(VekIDrwDressUpFactory_var(shown.view)
                  ->CreateCenterLine(geometry->CreatePoint(10, 10), geometry->CreateCircle(center, 2)));
  shown.view->GetGenerSpec()->SetExtractionMode(VekIDrwCenterLine::ClassName(), 1);
  shown.Update();
  EXPECT_EQ(shown.Dump(),
            "center 10,10 2\ncenter 10,50 3.3\ncenter 90,10 3.3\ncenter 90,50 3.3\nthread 72,30 5\n");

  for (const VekISpecObject_var& hole : {bracket.hole, bracket.holes})
    VekFields(hole).SetBoolean("Deactivated", true);
  bracket.Update();
  shown.Update();
  EXPECT_EQ(shown.Dump(), "center 10,10 2\nthread 72,30 5\n");
}

// The boss is 24 wide: a small detail shows nothing of its sides.
TEST(DressUpOfParts, DetailsShowTheAxesOfTheirParent) {
  Bracket bracket;
  ShownPart shown(bracket, FromTheFront());
  ASSERT_EQ(shown.Dump(), "axis 72,12 72,25\n");
  const struct {
    const char* name;
    VekMathPoint2D center;
    double radius;
    const char* axes;
  } cases[] = {{"the top", {72, 20}, 7, "axis 72,13 72,25\n"},
               {"all of the boss", {72, 20}, 14, "axis 72,12 72,25\n"},
               {"as wide as the boss", {72, 20}, 12, "axis 72,12 72,25\n"},
               {"beside the axis", {82, 20}, 7, ""}};
  for (const auto& c : cases)
    for (const int isQuick : {0, 1}) {
      SCOPED_TRACE(testing::Message() << c.name << (isQuick ? ", quick" : ""));
      VekIDftView_var detail;
      VekIDftGenViewFactory_var(shown.drawing.sheet)
          ->CreateDetailViewFromCircle(300, 100, isQuick, c.center, c.radius, VekIDftView_var(shown.view),
                                       detail.Receive(), "", 1, nullptr, 4);
      EXPECT_EQ(DumpDressUp(detail), c.axes);
      VekListValVekBaseUnknown_var before, after;
      VekIView_var(detail)->ListElements(VekIDrwAxisLine::ClassId(), before);
      UpdateAgain(detail);
      VekIView_var(detail)->ListElements(VekIDrwAxisLine::ClassId(), after);
      EXPECT_EQ(DumpDressUp(detail), c.axes);
      EXPECT_TRUE(before.Size() == after.Size() && (!before.Size() || before[1] == after[1]))
          << "what the user changed on it stays";
    }
}

TEST(DressUpOfParts, AxesOfAThreadFitWhatStandsAroundIt) {
  Assembly assembly;
  ShownPart shown(assembly, FromAbove());
  std::vector<double> reaches;
  for (const VekISpecObject_var& thread : shown.List<VekIDrwThread>())
    reaches.push_back(VekFields(thread).GetDouble(vek::dress_up::kAxisReach));
  std::sort(reaches.begin(), reaches.end());
  // The end of a bolt is marked by the center line of its hole; the tapped hole marks its boss.
  EXPECT_EQ(reaches, (std::vector<double>{-1, 12}));
}

// The thread is computed with bodies of its own, which live as long as the update.
TEST(DressUpOfParts, DrawingAPartLeavesItAsItIs) {
  Bolt bolt;
  auto countObjects = [&] {
    VekGeoFactory_var factory = bolt.GetBody()->GetContainer();
    int count = 0;
    for (unsigned tag = 1; tag < 1000; ++tag) count += factory->FindObject(tag) ? 1 : 0;
    return count;
  };
  ShownPart shown(bolt, FromTheFront());
  const int before = countObjects();  // with the cells that the view looked at
  shown.Update();
  EXPECT_EQ(countObjects(), before);
  EXPECT_TRUE(GenerationOf(shown.view)->IsHlrViewUpToDate());
}

TEST(DressUpOfParts, OneAxisLineRunsThroughWhatTouches) {
  ExamplePart part("Shaft");
  part.factory->CreatePad(ExampleSketch(part, 0).AddCircle(0, 0, 10), 10);
  part.factory->CreatePad(ExampleSketch(part, 20).AddCircle(0, 0, 10), 10);
  part.Update();
  ShownPart shown(part, FromTheFront());
  EXPECT_EQ(shown.Dump(), "axis 0,0 0,10\naxis 0,20 0,30\n");
  const VekISpecObject_var first = shown.List<VekIDrwAxisLine>()[1];
  part.factory->CreatePad(ExampleSketch(part, 10).AddCircle(0, 0, 4), 10);
  part.Update();
  shown.Update();
  EXPECT_EQ(shown.Dump(), "axis 0,0 0,30\n");
  EXPECT_EQ(shown.List<VekIDrwAxisLine>()[1], first);
}

// A section along these points of the ground plan, or none.
struct Cut {
  std::vector<VekMathPoint2D> profile = {};
  bool isUnfolded = false;
};
static void MakeCut(const Cut& cut, const DrawingFixture& drawing, const VekIGenerSpec_var& parameters) {
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  const VekISketch_var sketch =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  for (std::size_t i = 1; i < cut.profile.size(); ++i) {
    const double start[] = {cut.profile[i - 1].GetX(), cut.profile[i - 1].GetY()},
                 end[] = {cut.profile[i].GetX(), cut.profile[i].GetY()};
    VekI2DWFFactory_var(sketch)->CreateLine(start, end);
  }
  parameters->CreateSection(sketch, cut.isUnfolded, 0, {0, 1, 0}, drawing.AddView(100, 200, "Top"), 0,
                            nullptr, nullptr);
  VekIView_var(parameters)->SetViewType(VekDrwSectionView);
}

// From one end to the other. Exact and raster views draw the same ones, with smooth edges or without.
using Ends = std::array<VekMathPoint2D, 2>;
static void ExpectAxes(const ExamplePart& part, const VekMathPlane& plane, const std::vector<Ends>& expected,
                       const Cut& cut = {}) {
  constexpr double kCell = 0.05;  // of the raster
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (const bool drawsSmoothEdges : {true, false}) {
      const ShownPart shown(part, plane,
                            [&](const DrawingFixture& drawing, const VekIGenerSpec_var& parameters) {
                              parameters->SetGenerationMode(mode);
                              parameters->SetExtractionMode(VekGenSmoothEdges, drawsSmoothEdges);
                              if (!drawsSmoothEdges) parameters->SetFilletRepresentation(VekFilletNone);
                              if (!cut.profile.empty()) MakeCut(cut, drawing, parameters);
                            });
      SCOPED_TRACE(testing::Message() << (mode == VekDrwExactMode ? "exact" : "raster") << ", smooth edges "
                                      << drawsSmoothEdges << '\n'
                                      << shown.Dump());
      EXPECT_EQ(shown.List<VekIDrwAxisLine>().Size(), static_cast<int>(expected.size()));
      for (const auto& [from, to] : expected) {
        double nearest = VekMathInfinite;
        for (const VekIDrwAxisLine_var axis : shown.List<VekIDrwAxisLine>()) {
          const VekRawColldouble ends = VekFields(axis).GetDoubles(vek::dress_up::kGeometry);
          const VekMathPoint2D a(ends[1], ends[2]), b(ends[3], ends[4]);
          nearest = std::min({nearest, std::max(a.DistanceTo(from), b.DistanceTo(to)),
                              std::max(b.DistanceTo(from), a.DistanceTo(to))});
        }
        EXPECT_LT(nearest, kCell) << from.GetX() << ',' << from.GetY();
      }
    }
}

// Hexagons and roundings have no axis of their own.
TEST(DressUpOfParts, AxesRunOverTheEndsOfTheirShaft) {
  const VekMathPoint2D hexagon[] = {{10, 0}, {5, 8.66}, {-5, 8.66}, {-10, 0}, {-5, -8.66}, {5, -8.66}};
  for (const bool isBetweenShafts : {false, true}) {
    SCOPED_TRACE(isBetweenShafts);
    ExamplePart part("Screw");
    part.factory->CreatePad(ExampleSketch(part, 0).AddPolygon({std::begin(hexagon), std::end(hexagon)}), 8);
    part.factory->CreatePad(ExampleSketch(part, 8).AddCircle(0, 0, 4), 12);
    if (isBetweenShafts) part.factory->CreatePad(ExampleSketch(part, 0).AddCircle(0, 0, 5), -10);
    part.Update();
    ExpectAxes(part, FromTheFront(), {{{{0, isBetweenShafts ? -10.0 : 0}, {0, 20}}}});
  }
  ExamplePart pin("Pin");
  pin.factory->CreatePad(ExampleSketch(pin, 0).AddCircle(0, 0, 10), 30);
  pin.Update();
  pin.factory->CreateFillet({VekPartServices::PickEdge(pin.body, {10, 0, 30})}, 9);
  pin.Update();
  ExpectAxes(pin, FromTheFront(), {{{{0, 0}, {0, 30}}}});
}

TEST(DressUpOfParts, WhatWasTurnedAtOneGoHasOneAxis) {
  ExamplePart flange("Flange");
  flange.factory->CreatePad(ExampleSketch(flange, 0).AddRectangle(-30, -20, 30, 20), 10);
  flange.factory->CreatePad(ExampleSketch(flange, 10).AddCircle(0, 0, 10), 5);
  flange.factory->CreatePad(ExampleSketch(flange, 0).AddCircle(0, 0, 10), -5);
  flange.factory->CreateHole(flange.body, {0, 0, 15}, {0, 0, -1}, 6, 0);
  flange.Update();
  ExpectAxes(flange, FromTheFront(), {{{{0, -5}, {0, 15}}}});
  {
    SCOPED_TRACE("behind a cut: none runs over the hatching");
    const Ends below{{{0, -5}, {0, 0}}}, above{{{0, 10}, {0, 15}}};
    ExpectAxes(flange, FromTheFront(), {below, above}, {{{-40, -15}, {40, -15}}});
  }

  const ExamplePart handle("Handle"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  TopoDS_Shape shape = BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 20), 10).Shape();
  shape = BRepAlgoAPI_Fuse(shape, BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 35), 10).Shape()).Shape();
  for (const double end : {0, 40})
    shape = BRepAlgoAPI_Fuse(shape, BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, end}, gp::DZ()), 4, 15).Shape());
  handle.factory->CreateImport(handle.body, vek::kernel::CreateBody(geometry, shape));
  handle.part->Update();
  ExpectAxes(handle, FromTheFront(), {{{{0, 0}, {0, 55}}}});
}

// The short edges where the arms meet the back are nearly as far from the axis all along as turned ones.
TEST(DressUpOfParts, PinsOnTheArmsOfAForkHaveAnAxisEach) {
  ExamplePart fork("Fork");
  fork.factory->CreatePad(ExampleSketch(fork, 0).AddRectangle(0, -10, 5, 10), 40);
  for (const double height : {0, 35})
    fork.factory->CreatePad(ExampleSketch(fork, height).AddRectangle(5, -2, 30, 2), 5);
  fork.factory->CreatePad(ExampleSketch(fork, 5).AddCircle(27, 0, 1.5), 5);
  fork.factory->CreatePad(ExampleSketch(fork, 35).AddCircle(27, 0, 1.5), -5);
  fork.Update();
  ExpectAxes(fork, FromTheFront(), {{{{27, 5}, {27, 10}}}, {{{27, 30}, {27, 35}}}});
}

TEST(DressUpOfParts, ATubeHasItsAxisWhereAPlatePartsIt) {
  ExamplePart part("Tube");
  part.factory->CreatePad(ExampleSketch(part, 0).AddCircle(0, 0, 10), 30);
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(-40, -2, 40, 2), 30);
  part.factory->CreateHole(part.body, {0, 0, 30}, {0, 0, -1}, 16, 0);
  part.Update();
  ExpectAxes(part, FromTheFront(), {{{{0, 0}, {0, 30}}}});
  ExpectAxes(part, Look({0, 1, 0}, {0, 0, 1}), {{{{0, 0}, {0, 30}}}});
}

TEST(DressUpOfParts, WhatIsPrintedAndTheGroovesOfAGripHaveNoAxes) {
  const Ends upright{{{0, 20}, {0, 22}}}, level{{{-30, 10}, {30, 10}}};
  const struct {
    double height, diameter;
    std::vector<Ends> axes;
  } cases[] = {{0.01, 1.5, {}}, {2, 12, {upright, level}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.height);
    ExamplePart part("Grip");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(-30, -20, 30, 20), 20);
    part.factory->CreatePad(ExampleSketch(part, 20).AddCircle(0, 10, 5), c.height);
    part.factory->CreateHole(part.body, {-30, -20, 10}, {1, 0, 0}, c.diameter, 0);
    part.Update();
    ExpectAxes(part, FromTheFront(), c.axes);
  }
  SCOPED_TRACE("a collar around a hole, as thin as a print");
  ExamplePart part("Plate");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(-30, -20, 30, 20), 20);
  part.factory->CreatePad(ExampleSketch(part, 20).AddCircle(0, 0, 10), 0.1);
  part.factory->CreateHole(part.body, {0, 0, 20.1}, {0, 0, -1}, 6, 0);
  part.Update();
  ExpectAxes(part, FromTheFront(), {{{{0, 20}, {0, 20.1}}}});
}

// Below, each part shows on one side at most, and no edge runs across.
TEST(DressUpOfParts, ACylinderOfFourPartsHasItsWholeAxis) {
  const auto ring = [](double height, double from, double turn) {
    const gp_Dir start(std::cos(from), std::sin(from), 0);
    return BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, height}, gp::DZ(), start), 50, 15, turn).Shape();
  };
  TopoDS_Shape shaft = ring(0, VekPI / 4, VekPI / 2);
  for (const double height : {0, 15})
    for (const int quarter : {1, 3, 5, 7})
      shaft = BRepAlgoAPI_Fuse(shaft, ring(height, quarter * VekPI / 4, VekPI / 2)).Shape();
  shaft = BRepAlgoAPI_Fuse(shaft, BRepPrimAPI_MakeBox(gp_Pnt(-80, -50, -10), 160, 100, 10).Shape()).Shape();
  const ExamplePart part("Shaft"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  part.factory->CreateImport(part.body, vek::kernel::CreateBody(geometry, shaft));
  part.part->Update();
  ExpectAxes(part, FromTheFront(), {{{{0, 0}, {0, 30}}}});
}

TEST(DressUpOfParts, WhatIsSeenAtAnAngleHasItsAxis) {
  const VekMathPlane atAnAngle = Look({1, 0, 0}, {0, 1, 1});
  const double tilt = std::sqrt(0.5);
  {
    SCOPED_TRACE("a hole too deep to see its end, with a wall before some of its rim");
    ExamplePart part("Plate");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 10);
    part.factory->CreatePad(ExampleSketch(part, 10).AddRectangle(20, 8, 40, 10), 4);
    part.factory->CreatePocket(ExampleSketch(part, 10).AddCircle(20, 15, 4), 10);
    part.Update();
    ExpectAxes(part, atAnAngle, {{{{20, 21 * tilt}, {20, 29 * tilt}}}});
  }
  {
    SCOPED_TRACE("a hole whose rim is as narrow as a line");
    ExamplePart part("Plate");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 10);
    part.factory->CreatePocket(ExampleSketch(part, 10).AddCircle(20, 15, 4), 10);
    part.Update();
    const double slope = 0.03, middle = 10 + 15 * slope, reach = 4 * slope;
    ExpectAxes(part, Look({1, 0, 0}, {0, slope, 1}), {{{{20, middle - reach}, {20, middle + reach}}}});
  }
  for (const double depth : {3, 10}) {
    SCOPED_TRACE(testing::Message() << "a slot with a rounded mouth, as deep as " << depth);
    ExamplePart part("Plate");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 10);
    for (const double x : {12, 28})
      part.factory->CreatePocket(ExampleSketch(part, 10).AddCircle(x, 15, 4), depth);
    part.factory->CreatePocket(ExampleSketch(part, 10).AddRectangle(12, 11, 28, 19), depth);
    part.Update();
    part.factory->CreateFillet({VekPartServices::PickEdge(part.body, {8, 15, 10})}, 1);
    part.Update();
    const double mouth = 24 * tilt, reach = 4 * tilt;
    ExpectAxes(part, atAnAngle,
               {{{{12, mouth - reach}, {12, mouth + reach}}}, {{{28, mouth - reach}, {28, mouth + reach}}}});
  }
}

// All that can be seen of the upright one is where its side meets the rim of the other.
TEST(DressUpOfParts, AHoleBehindTheRimOfAnotherHasNoAxis) {
  ExamplePart part("Plate");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 73, 32), 11);
  part.factory->CreatePad(ExampleSketch(part, 11).AddRectangle(10, 3, 23, 16), 14);
  part.factory->CreatePocket(ExampleSketch(part, 11).AddCircle(50, 14, 3.67), 11);
  part.factory->CreatePocket(ExampleSketch(part, 11).AddRectangle(50, 4, 73, 11), 7);
  part.factory->CreateHole(part.body, {52, 0, 8.3}, {0, 1, 0}, 4.26, 0);
  part.Update();
  ExpectAxes(part, FromTheFront(), {});
}

// Its rim lies in the outline.
TEST(DressUpOfParts, AHoleInASlopeThatIsSeenEdgeOnHasNoAxis) {
  ExamplePart part("Plate");
  part.factory->CreatePad(ExampleSketch(part, 0).AddPolygon({{0, 0}, {40, 0}, {40, 30}, {15, 30}}), 10);
  part.factory->CreateHole(part.body, {7.5, 15, 5}, {1, 0, 0}, 6, 12);
  part.Update();
  ExpectAxes(part, FromAbove(), {});
}

// Chamfers continue the roundings behind them: quarter turns both, but no half turn together.
TEST(DressUpOfParts, RoundedEdgesWithChamferedEndsHaveNoAxis) {
  const auto listEdges = [](const TopoDS_Shape& shape, const std::function<bool(const gp_Pnt&)>& hasMiddle) {
    std::vector<TopoDS_Edge> edges;
    for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next()) {
      const BRepAdaptor_Curve curve(TopoDS::Edge(edge.Current()));
      if (hasMiddle(curve.Value((curve.FirstParameter() + curve.LastParameter()) / 2)))
        edges.push_back(TopoDS::Edge(edge.Current()));
    }
    return edges;
  };
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(40, 30, 20).Shape();
  BRepFilletAPI_MakeFillet rounded(block);
  for (const TopoDS_Edge& edge :
       listEdges(block, [](const gp_Pnt& middle) { return std::abs(middle.Z() - 10) < 1; }))
    rounded.Add(2, edge);
  BRepFilletAPI_MakeChamfer chamfered(rounded.Shape());
  chamfered.Add(0.5,
                listEdges(rounded.Shape(), [](const gp_Pnt& middle) { return middle.Z() > 19; }).front());
  const ExamplePart part("Block"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  part.factory->CreateImport(part.body, vek::kernel::CreateBody(geometry, chamfered.Shape()));
  part.part->Update();
  ExpectAxes(part, FromTheFront(), {});
}

// They share the edges that are seen.
TEST(DressUpOfParts, ABoreThroughAConeThatIsSeenFromItsTipHasItsAxis) {
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({0, -20, 10}, gp::DY()), 3, 40).Shape(),
                     cone = BRepAlgoAPI_Cut(BRepPrimAPI_MakeCone(15, 5, 20).Shape(), bore).Shape();
  const ExamplePart part("Cone"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  part.factory->CreateImport(part.body, vek::kernel::CreateBody(geometry, cone));
  part.part->Update();
  ExpectAxes(part, FromAbove(), {{{{0, -11.5}, {0, 11.5}}}});
}

// All that is seen of its end is a narrow half of an ellipse.
TEST(DressUpOfParts, TheAxisOfAShaftThatIsCutAslantReachesItsTip) {
  constexpr double kRadius = 4, kTip = 100;
  const gp_Pnt beyondTip(kTip + 70, kRadius + 8, -10);
  const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(gp_Ax2(gp::Origin(), gp::DX()), kRadius, 120).Shape(),
                     front = BRepPrimAPI_MakeBox(gp_Ax2(beyondTip, gp::DZ(), {-70, -8, 0}), 200, 50, 20);
  const ExamplePart part("Shaft"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  part.factory->CreateImport(part.body,
                             vek::kernel::CreateBody(geometry, BRepAlgoAPI_Cut(shaft, front).Shape()));
  part.part->Update();
  ExpectAxes(part, FromTheFront(), {{{{0, 0}, {kTip, 0}}}});
}

// A bar hides the middle: of each half less than half a circle is seen.
TEST(DressUpOfParts, ACylinderOfTwoHalvesHasItsCenterLine) {
  const gp_Ax2 right(gp::Origin(), gp::DZ(), -gp::DY()), left(gp::Origin(), gp::DZ(), gp::DY());
  const TopoDS_Shape cylinder = BRepAlgoAPI_Fuse(BRepPrimAPI_MakeCylinder(right, 7.5, 5, VekPI).Shape(),
                                                 BRepPrimAPI_MakeCylinder(left, 7.5, 5, VekPI).Shape()),
                     bar = BRepPrimAPI_MakeBox(gp_Pnt(-20, -5, 5), 40, 10, 3).Shape();
  const ExamplePart part("Part"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  part.factory->CreateImport(part.body,
                             vek::kernel::CreateBody(geometry, BRepAlgoAPI_Fuse(cylinder, bar).Shape()));
  part.part->Update();
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    const ShownPart shown(part, FromAbove(), [&](const DrawingFixture&, const VekIGenerSpec_var& view) {
      view->SetGenerationMode(mode);
    });
    EXPECT_EQ(shown.Dump(), "center 0,0 7.5\n") << mode;
  }
}

// Its center line ends with it, and not in the air. The kernel makes two faces of the lower one.
TEST(DressUpOfParts, AHalfRoundChannelIsMarkedUpToItsOpening) {
  const auto bore = [](double height, double radius) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(40, -5, height), gp::DY()), radius, 40).Shape();
  };
  const struct {
    const char* name;
    TopoDS_Shape hollow;
    std::array<double, 4> arms;  // to the right, the left, the top and the bottom
  } cases[] = {{"open above", bore(25, 20), {20, 20, 0, 20}},
               {"open below", bore(0, 15), {15, 15, 15, 0}},
               {"open above its middle", bore(22, 5), {5, 5, 3, 5}},
               {"with walls",
                BRepAlgoAPI_Fuse(bore(15, 6), BRepPrimAPI_MakeBox(gp_Pnt(34, -5, 15), 12, 40, 20)).Shape(),
                {6, 6, 6, 6}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExamplePart part("Part"), source("Source");
    const VekGeoFactory_var geometry = source.document->GetResultContainer();
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(80, 30, 25).Shape();
    part.factory->CreateImport(part.body,
                               vek::kernel::CreateBody(geometry, BRepAlgoAPI_Cut(block, c.hollow).Shape()));
    part.part->Update();
    const ShownPart shown(part, FromTheFront());
    const VekListValVekISpecObject_var marks = shown.List<VekIDrwCenterLine>();
    ASSERT_EQ(marks.Size(), 1);
    for (int arm = 0; arm < 4; ++arm)
      EXPECT_NEAR(vek::dress_up::ReadCross(marks[1])->arms[arm], c.arms[arm], 1e-3) << arm;
  }
}

// The sides of the strip run across its circles, from one point of them to another.
TEST(DressUpOfParts, AStripOfAConeHasNoCenterLine) {
  const ExamplePart part("Cone"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  part.factory->CreateImport(part.body,
                             vek::kernel::CreateBody(geometry, BRepPrimAPI_MakeCone(20, 19, 5).Shape()));
  part.part->Update();
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    const ShownPart shown(part, FromAbove(), [&](const DrawingFixture&, const VekIView_var& view) {
      view->GetGenerSpec()->SetGenerationMode(mode);
      const VekIDftGenView_var generation = GenerationOf(view);
      generation->SetBox3DPoints({-4, -30, -1}, {4, -30, -1}, {-4, 30, -1}, {-4, -30, 6});
      generation->SetBox3DClipping(0, 0);
    });
    EXPECT_EQ(shown.Dump(), "") << mode;
  }
}

TEST(DressUpOfParts, MonitorTellsWhatWasFound) {
  Bracket bracket;
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  ShownPart shown(bracket, FromTheFront());
  monitor->SetActivation(true);
  monitor->InitStorage();
  VekIHlrView_var feature = GenerationOf(shown.view);
  VekISpecObject_var(feature)->SetUpToDate(false);
  VekISpecObject_var(feature)->Update();
  const std::string record = monitor->GetStorage().ToText().ToStdString();
  monitor->InitStorage();
  monitor->SetActivation(false);
  for (const char* part :
       {"\"Solstruct1\"", "\".AxisCenterLine\"", "\"AlreadyComputedFace\"", "\"Adjacent-Faces\""})
    EXPECT_NE(record.find(part), std::string::npos) << part;
}

TEST(DressUpOfParts, PartsOfAnAssemblyAreMarkedWhereTheyStand) {
  Assembly assembly;
  EXPECT_EQ(ShownPart(assembly, FromTheFront()).Dump(),
            "axis 110,22 110,25\n"  // ends of the bolts
            "axis 30,-3 30,0\n"
            "axis 92,24 92,37\n");
}

// The tapped hole does not go through: from below it is hidden, and its thread with it.
TEST(DressUpOfParts, MarksGoWithTheirCopyOfThePart) {
  const Bracket bracket;
  const PartTwice products(bracket, {150, 0, 0});
  const ShownPart shown(products.root, FromAbove());
  VekProductServices::Remove(products.second);
  shown.Update();
  EXPECT_EQ(shown.Dump(), kBracketFromAbove);
  VekProductServices::Remove(products.first);
  shown.Update();
  EXPECT_EQ(shown.Dump(), "");
}

TEST(DressUpOfParts, AThreadGoesWithAHoleThatASectionTakesAway) {
  Bracket bracket;
  const ShownPart shown(bracket, FromAbove());
  EXPECT_EQ(shown.Dump(), kBracketFromAbove);
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1}, start[] = {-10, 3}, end[] = {110, 3};
  const VekISketch_var belowIt =
      VekISketchFactory_var(shown.drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(belowIt)->CreateLine(start, end);
  shown.view->GetGenerSpec()->CreateSection(belowIt, 0, 0, {0, 0, -1}, shown.drawing.AddView(0, 0, "Front"),
                                            0, nullptr, nullptr);
  shown.Update();
  EXPECT_EQ(shown.Dump(), kBracketFromAbove.substr(0, kBracketFromAbove.find("thread")));
}

TEST(DressUpOfParts, ThreadThatNobodySeesIsDashed) {
  constexpr int kHidden = 0x200;
  Bracket bracket;
  ShownPart below(bracket, Look({1, 0, 0}, {0, -1, 0}));
  EXPECT_EQ(below.List<VekIDrwThread>().Size(), 0);
  below.view->GetGenerSpec()->SetHiddenLinesMode(1);
  for (int update = 0; update < 2; ++update) {
    below.Update();
    ASSERT_EQ(below.List<VekIDrwThread>().Size(), 1);
    EXPECT_EQ(VekFields(below.List<VekIDrwThread>()[1]).GetInteger("Quadrant") & 0x300, kHidden);
  }
}

// As thin lines inside the outline of the bolt, and a thick one across it where the thread ends.
TEST(DressUpOfParts, ThreadOfABoltIsDrawnFromEverySide) {
  Bolt bolt;
  ShownPart front(bolt, FromTheFront());
  int thin = 0, ends = 0;
  for (const VekIDrawItem_var& item : GenerationOf(front.view)->GetDrawItemList()) {
    const VekMathBox2D box = item->Get2DBox();
    const double width = box.GetXMax() - box.GetXMin(), height = box.GetYMax() - box.GetYMin();
    if (std::abs(height - 18) < 0.01 && std::abs(std::abs(box.GetXMin()) - 2.55) < 0.01) ++thin;
    if (height < 0.01 && std::abs(width - 6) < 0.05 && std::abs(box.GetYMin() + 7) < 0.01) ++ends;
  }
  EXPECT_EQ(thin, 2);
  EXPECT_GE(ends, 1);

  ShownPart below(bolt, Look({1, 0, 0}, {0, -1, 0}));
  EXPECT_EQ(below.Dump(), "thread 0,0 2.55\n");
}

TEST(DressUpOfParts, ThreadEndsInAFaceThatItsHoleMeetsAslant) {
  ExamplePart wedge("Wedge");
  wedge.factory->CreatePad(ExampleSketch(wedge, 0).AddPolygon({{0, 0}, {60, 0}, {30, 40}, {0, 40}}), 40);
  const VekThreadData m10{"M10", 10, 0};
  wedge.factory->CreateHole(wedge.body, {0, 20, 20}, {1, 0, 0}, 8.5, 0, &m10);
  wedge.Update();
  ShownPart above(wedge, FromAbove());
  above.view->GetGenerSpec()->SetHiddenLinesMode(1);
  above.Update();
  std::vector<double> ends;
  for (const VekIDrawItem_var& item : GenerationOf(above.view)->GetDrawItemList())
    for (const double y : {15, 25})
      if (const VekMathBox2D box = item->Get2DBox(); box.GetYMax() - box.GetYMin() < 0.01)
        if (std::abs(box.GetYMin() - y) < 0.01) ends.push_back(box.GetXMax() - (60 - y * 0.75));
  ASSERT_EQ(ends.size(), 2);
  for (const double beyond : ends) EXPECT_NEAR(beyond, 0, 0.01);
}

// Of a boss one side can be seen there, but not its axis.
TEST(DressUpOfParts, ASectionEndsBesideAnAxis) {
  const Bracket bracket;
  ExpectAxes(bracket, FromTheFront(), {}, {{{45, 30}, {65, 30}}});
  ExpectAxes(bracket, FromTheFront(), {{{{72, 5}, {72, 25}}}}, {{{45, 30}, {80, 30}}});
}

// Both pieces show some of the pocket, one of them its axis.
TEST(DressUpOfParts, ASectionBendsBesideAnAxis) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 60, 30), 10);
  block.factory->CreatePocket(ExampleSketch(block, 10).AddCircle(30, 18, 8), 5);
  block.Update();
  const VekMathPoint2D bend(26, 15), end(66, 45);
  const double x = bend.GetX() + 5;  // the axis is as far from the bend
  ExpectAxes(block, FromTheFront(), {{{{x, 5}, {x, 10}}}}, {{{-10, 15}, bend, end}, true});
}

// The lower part of the boss is hidden by a ledge. Where the section bends, it cuts plate and boss in one
// line.
TEST(DressUpOfParts, ASectionBendsInABoss) {
  ExamplePart part("Plate");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 60, 30), 10);
  part.factory->CreatePad(ExampleSketch(part, 10).AddCircle(18, 19, 4.5), 8);
  part.factory->CreatePad(ExampleSketch(part, 10).AddRectangle(10, 5, 50, 9), 3);
  part.Update();
  const double unfolded = 32 + (18 + 19 - 32 - 3) * std::sqrt(0.5);
  ExpectAxes(part, FromTheFront(), {{{{18, 13}, {18, 18}}}, {{{unfolded, 13}, {unfolded, 18}}}},
             {{{-10, 3}, {32, 3}, {60, 31}}, true});
}

// It would hang in the air: of the one trough only the bottom is left, of the other one a corner.
TEST(DressUpOfParts, ASliverOfATroughHasNoAxis) {
  ExamplePart saddle("Saddle");
  saddle.factory->CreatePad(ExampleSketch(saddle, 0).AddRectangle(-20, 0, 20, 30), 6);
  saddle.factory->CreatePad(ExampleSketch(saddle, 6).AddRectangle(-20, 0, 20, 2), 20);
  saddle.factory->CreateHole(saddle.body, {0, 0, 26}, {0, 1, 0}, 22, 2);
  saddle.Update();
  for (const VekMathPoint2D& bend : {VekMathPoint2D(-1, 1.7), VekMathPoint2D(-12, 0.3)}) {
    SCOPED_TRACE(bend.GetX());
    ExpectAxes(saddle, FromTheFront(), {},
               {{{-30, bend.GetY()}, bend, bend + VekMathVector2D(26, 25)}, true});
  }
}

TEST(DressUpOfParts, AHoleAcrossAWiderBoreHasOneAxis) {
  const Cut middle{{{-5, 15}, {45, 15}}};
  const Ends ofHole{{{20, 0}, {20, 20}}}, ofBore{{{0, 10}, {40, 10}}};
  for (const bool isSeenAlong : {true, false}) {
    SCOPED_TRACE(isSeenAlong);
    ExamplePart part("Block");
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 20);
    part.factory->CreateHole(part.body, {20, 15, 20}, {0, 0, -1}, 6, 0);
    if (isSeenAlong)
      part.factory->CreateHole(part.body, {20, 0, 10}, {0, 1, 0}, 12, 0);
    else
      part.factory->CreateHole(part.body, {0, 15, 10}, {1, 0, 0}, 12, 0);
    part.Update();
    ExpectAxes(part, FromTheFront(), isSeenAlong ? std::vector{ofHole} : std::vector{ofHole, ofBore}, middle);
  }
}

// Its outlines are drawn as lines of the blocks.
TEST(DressUpOfParts, AShaftThatLiesFlushWithBlocksHasItsAxis) {
  struct Block {
    double left, front, right, back, low, high;
  };
  const struct {
    const char* name;
    std::vector<Block> blocks;
    const char* axes;
  } cases[] = {
      {"between two as wide", {{-10, -10, 10, 10, 30, 50}, {-10, -10, 10, 10, -20, 0}}, "axis 0,0 0,30\n"},
      {"behind one as wide", {{-10, -40, 10, -20, 0, 30}}, ""},
  };
  for (const auto& c : cases)
    for (const bool shaftComesFirst : {true, false}) {
      SCOPED_TRACE(testing::Message() << c.name << ", shaft first " << shaftComesFirst);
      ExamplePart shaft("Shaft"), blocks("Blocks");
      shaft.factory->CreatePad(ExampleSketch(shaft, 0).AddCircle(0, 0, 10), 30);
      shaft.Update();
      for (const Block& block : c.blocks)
        blocks.factory->CreatePad(
            ExampleSketch(blocks, block.low).AddRectangle(block.left, block.front, block.right, block.back),
            block.high - block.low);
      blocks.Update();
      const VekDocument_var document = VekProductServices::CreateDocument();
      const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root");
      for (const bool isShaft : {shaftComesFirst, !shaftComesFirst}) {
        const VekIPrdObject_var child =
            VekProductServices::CreateProduct(document, isShaft ? "Shaft" : "Blocks");
        VekProductServices::AddRepresentation(child, (isShaft ? shaft : blocks).document);
        VekProductServices::AddInstance(root, child, {});
      }
      EXPECT_EQ(ShownPart(root, FromTheFront()).Dump(), c.axes);
    }
}

// Two chain lines on top of each other would look like a solid one.
TEST(DressUpOfParts, LinesOnOneAxisShareItOut) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddCircle(0, 0, 20), 5);
  plate.factory->CreateHole(plate.body, {5, 8, 5}, {0, 0, -1}, 4, 0);
  const VekISpecObject_var second = plate.factory->CreateHole(plate.body, {-2, 8, 5}, {0, 0, -1}, 4, 0);
  plate.factory->CreateHole(plate.body, {12, 0, 5}, {0, 0, -1}, 4, 0);
  plate.Update();
  const ShownPart shown(plate, FromAbove());
  const auto dump = [&] {
    std::set<std::string> boxes;
    for (const VekI2DGeoVisu_var line : shown.List<VekIDrwCenterLine>()) {
      float low[2], high[2];
      dynamic_cast<Vek2DRep&>(*line->GetRep()).GetBoundingElement().GetCorners(low, high);
      std::ostringstream box;
      box << low[0] << ".." << high[0] << ' ' << low[1] << ".." << high[1] << '\n';
      boxes.insert(box.str());
    }
    return std::accumulate(boxes.begin(), boxes.end(), std::string());
  };
  // The two holes all but meet in the middle. That on the axis of the plate has an upright line only.
  EXPECT_EQ(dump(), "-23..23 -23..23\n-7..1.15 3..13\n1.85..10 3..13\n12..12 -5..5\n");
  VekFields(second).SetDoubles("Position", {-2, -8, 5});
  plate.Update();
  shown.Update();
  EXPECT_EQ(dump(), "-23..23 -23..23\n-7..3 -13..-3\n0..10 3..13\n12..12 -5..5\n");
  // What nobody sees covers nothing.
  for (const VekISpecObject_var& line : shown.List<VekIDrwCenterLine>())
    if (VekFields(line).GetDoubles(vek::dress_up::kGeometry)[3] > 10)
      VekDftVisPropertiesToolbox::SetShowMode(line, 1);
  shown.Update();
  EXPECT_EQ(dump(), "-23..23 -23..23\n-7..3 -13..-3\n0..10 3..13\n7..17 -5..5\n");
}
