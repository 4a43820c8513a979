// Texts and lengths that belong to generated edges, while the parts behind them change.
#include <gtest/gtest.h>

#include <functional>

#include "platform/annotation/dimensions.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/representations.h"
#include "tests/support/front_view.h"

namespace {

struct TiedEdges : testing::Test, FrontViewFixture {
  // The drawn line or circle that passes here.
  static VekIDrawItem_var FindEdge(const VekIDftView_var& view, double x, double y) {
    for (const VekIDrawItem_var& edge : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList()) {
      const VekMathBox2D box = edge->Get2DBox();
      const bool isLine = std::min(box.GetXMax() - box.GetXMin(), box.GetYMax() - box.GetYMin()) < 0.01;
      const double point[] = {x, y};
      double at = 0, distance = 1;
      if (IDMCurve2D_var(edge)->ProjectPoints(1, point, nullptr, &distance, &at, nullptr) == S_OK &&
          distance < 0.01 && (!isLine || (box.GetYMin() < y && y < box.GetYMax())))
        return edge;
    }
    return nullptr;
  }
  // The highest piece of one side of a breakout.
  static VekIDrawItem_var FindBorder(const VekIDftView_var& view, int side) {
    VekIDrawItem_var highest;
    double top = -VekMathInfinite, start[2], end[2];
    for (const VekIDrawItem_var& edge : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList())
      if (edge->GetOperatorSegmentNumber() == side &&
          SUCCEEDED(IDMCurve2D_var(edge)->GetEndPoints(start, end)) && std::max(start[1], end[1]) > top) {
        top = std::max(start[1], end[1]);
        highest = edge;
      }
    return highest;
  }
  static VekMathPoint2D TipOf(const VekIDrwLeader_var& leader) {
    double x = 0, y = 0;
    leader->GetPoint(1, x, y);
    return {x, y};
  }
  static VekMathPoint2D PlaceOf(const VekIDrwText_var& text) {
    double x = 0, y = 0;
    text->GetPosition(x, y);
    return {x, y};
  }
  VekIDrwText_var Write(const VekIDftView_var& view, double x, double y, VekBaseUnknown* edge) {
    VekIDrwLeader_var leader;
    VekIDrwText_var text =
        VekIAnnBaseFactory_var(view)->CreateTextWithLeader(VekFilledArrow, x, y, "Note", leader.Receive());
    EXPECT_EQ(leader->AttachTo(edge), S_OK);
    return text;
  }
  VekIDrwDimDimension_var Measure(const VekIDrawItem_var& edge) const {
    VekIDrwDimDimension_var length;
    VekDimensionDefinition definition(VekDimLength);
    definition.SetDimElement(0, edge, {});
    EXPECT_EQ(VekDrwDimFactory(VekIView_var(front)).CreateDimension(definition, length), S_OK);
    return length;
  }
  static VekIDrwLeader_var LeaderOf(const VekIDrwText_var& text) {
    return VekIDrwEltWithLeader_var(text)->GetLeader(1);
  }
  void PutBolt(const VekMathVector& way) const {
    VekProductServices::SetPosition(assembly.firstBolt,
                                    VekMathTransformation(VekMathVector(30, 30, 22) + way));
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
  }
};

// The shaft is 6 wide: after a longer way the outline on its other side lies nearer to where this one was.
TEST_F(TiedEdges, TakeTextsAndLengthsAlong) {
  const struct {
    const char* name;
    double x;
    VekMathVector way;
  } cases[] = {{"right outline to the right", 33, {7, 0, 0}},
               {"right outline to the left", 33, {-7, 0, 0}},
               {"left outline to the left", 27, {-7, 0, 0}},
               {"left outline down", 27, {0, 0, -2}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PutBolt({});
    const VekIDrawItem_var edge = FindEdge(front, c.x, -1);
    ASSERT_TRUE(edge);
    const VekIDrwText_var text = Write(front, 40, -20, edge);
    const VekIDrwDimDimension_var length = Measure(edge);
    const VekMathPoint2D tip = TipOf(LeaderOf(text));
    EXPECT_NEAR(tip.GetX(), c.x, 1e-4) << "the tip goes to the edge at once";

    PutBolt(c.way);
    const VekMathPoint2D now = TipOf(LeaderOf(text));
    double x = 0, y = 0;
    text->GetPosition(x, y);
    EXPECT_NEAR(now.GetX(), c.x + c.way.GetX(), 1e-4);
    EXPECT_NEAR(x, 40 + now.GetX() - tip.GetX(), 1e-4);
    EXPECT_NEAR(y, -20 + now.GetY() - tip.GetY(), 1e-4);
    EXPECT_NEAR(VekFields(length).GetDoubles("Points")[1], c.x + c.way.GetX(), 1e-4);
  }
}

// Whoever moves a length moves its line, and not what it measures.
TEST_F(TiedEdges, KeepTheLineOfALengthWhereItWasMoved) {
  PutBolt({});
  const VekISpecObject_var length = Measure(FindEdge(front, 33, -1));
  const auto getX = [&](int point) { return VekFields(length).GetDoubles("Points")[2 * point - 1]; };
  const double line = getX(3);
  VekIMove2D_var(length)->Move(VekMathTransformation2D(VekMathVector2D(15, 0)));
  PutBolt({0, 0, -2});
  EXPECT_NEAR(getX(1), 33, 1e-4);
  EXPECT_NEAR(getX(3), line + 15, 1e-4);
}

// The plate of the bracket grew since the view was made, and the user picks its upper edge where it was.
TEST_F(TiedEdges, MayBePickedInViewsThatAreOutOfDate) {
  const auto setThickness = [&](double thickness) {
    assembly.bracketPart.plate->GetAttribute("Length")->SetDouble(thickness);
    assembly.bracketPart.Update();
  };
  VekIDrawItem_var edge;
  for (const VekIDrawItem_var& drawn : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
    const VekMathBox2D box = drawn->Get2DBox();
    if (box.GetLow().DistanceTo({20, 22}) < 0.01 && box.GetYMax() < 22.01) edge = drawn;
  }
  ASSERT_TRUE(edge);
  setThickness(20);
  const VekIDrwText_var text = Write(front, 70, 60, edge);
  const VekIDrwDimDimension_var length = Measure(edge);
  EXPECT_NEAR(TipOf(LeaderOf(text)).GetY(), 22, 1e-4);
  const double value = VekFields(length).GetDouble("Value");
  for (const double thickness : {20, 30}) {
    setThickness(thickness);
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
    EXPECT_NEAR(TipOf(LeaderOf(text)).GetY(), 12 + thickness, 1e-4);
    EXPECT_NEAR(VekFields(length).GetDoubles("Points")[2], 12 + thickness, 1e-4);
    EXPECT_NEAR(VekFields(length).GetDouble("Value"), value, 1e-4);
  }
}

// Those of another mark stay where the user put them: on an edge.
TEST_F(TiedEdges, SendLettersAwayOnWhichTheirNotesWouldLie) {
  for (const double x : {60, 90}) {
    VekIDftView_var section;
    views->CreateSectionView(x, 300, 0, {{x, -60}, {x, 80}}, {1, 0, 0}, front, section.Receive(), "", 0,
                             nullptr, 0);
  }
  const VekListValVekISpecObject_var marks = VekIView_var(front)->GetCallouts();
  const VekIDrwText_var covered = VekIDrwCallout_var(marks[1])->GetText1(),
                        other = VekIDrwCallout_var(marks[2])->GetText1();
  const VekIDrwText_var note = Write(front, 40, -20, FindEdge(front, 33, -1));
  const VekMathPoint2D tip = TipOf(LeaderOf(note)), start = PlaceOf(note);
  const VekMathVector2D way(14, 0);
  const VekMathPoint2D place = tip + (start - tip) * 0.5 + way;
  covered->SetPosition(place.GetX(), place.GetY());
  other->SetPosition(20, 22);

  PutBolt({way.GetX(), 0, 0});
  VekMathPoint2D corners[4];
  covered->GetBoundingBox(corners);
  const VekMathBox2D letter(corners[0], corners[3]);
  double x = 0, y = 0;
  LeaderOf(note)->GetPoint(0, x, y);
  EXPECT_NEAR(TipOf(LeaderOf(note)).GetX(), tip.GetX() + way.GetX(), 1e-4);
  EXPECT_FALSE(letter.IntersectsSegment({x, y}, TipOf(LeaderOf(note))));
  EXPECT_LT(PlaceOf(covered).DistanceTo(place), 15);
  EXPECT_EQ(PlaceOf(other), VekMathPoint2D(20, 22));
}

// The pocket of the bracket ends there: its wall lies in the plane of the cut.
TEST_F(TiedEdges, TakeNotesAlongWhereASectionRunsAlongAWall) {
  constexpr double kWall = 70, kSide = 38, kFloor = 18, kGrowth = 4;
  std::vector<VekIDftView_var> sections;
  std::vector<VekIDrwText_var> notes;
  for (const double to : {-1, 1}) {
    VekIDftView_var& section = sections.emplace_back();
    views->CreateSectionView(kWall, 300, 0, {{kWall, -60}, {kWall, 80}}, {to, 0, 0}, front, section.Receive(),
                             "", 0, nullptr, 0);
    VekGetGenerated<VekIDftGenViewUpdate>(section)->UpdateView(0);
    VekIDrawItem_var edge = FindEdge(section, to * kSide, kFloor + 1);
    if (!edge) edge = FindEdge(section, -to * kSide, kFloor + 1);
    ASSERT_TRUE(edge);
    notes.push_back(Write(section, 0, -40, edge));
  }
  assembly.bracketPart.plate->GetAttribute("Length")->SetDouble(10 + kGrowth);
  assembly.bracketPart.Update();
  for (int i = 0; i < 2; ++i) {
    SCOPED_TRACE(i);
    VekGetGenerated<VekIDftGenViewUpdate>(sections[i])->UpdateView(0);
    EXPECT_EQ(LeaderOf(notes[i])->IsAnchored(), 1);
    EXPECT_NEAR(TipOf(LeaderOf(notes[i])).GetY(), kFloor + kGrowth, 1e-4);
  }
}

TEST_F(TiedEdges, AreMissedWhileTheyAreGone) {
  const VekIDrwText_var text = Write(front, 40, -20, FindEdge(front, 33, -1));
  const VekMathPoint2D tip = TipOf(LeaderOf(text));
  const double way = 7;  // while nobody sees it
  VekVisPropertiesValues hidden;
  hidden.SetShowAttr(VekHidden);
  for (const bool isGone : {true, false}) {
    VekProductServices::SetLooks(assembly.firstBolt, isGone ? hidden : VekVisPropertiesValues());
    PutBolt({way, 0, 0});
    EXPECT_EQ(LeaderOf(text)->IsAnchored(), !isGone);
    EXPECT_NEAR(TipOf(LeaderOf(text)).GetX(), tip.GetX() + (isGone ? 0 : way), 1e-4);
  }
}

// The note is the user's: he may want it beside another edge.
TEST_F(TiedEdges, AreMissedWhenTheUserDeletesThem) {
  const VekIDrawItem_var edge = FindEdge(front, 33, -1);
  const VekIDrwText_var text = Write(front, 40, -20, edge);
  const VekMathPoint2D tip = TipOf(LeaderOf(text));
  VekISpecObject_var(VekGetGenerated<VekIHlrView>(front))->Remove(edge);
  for (const double way : {0, 7}) {
    PutBolt({way, 0, 0});
    EXPECT_FALSE(LeaderOf(text)->IsAnchored());
    EXPECT_EQ(TipOf(LeaderOf(text)).DistanceTo(tip), 0);
  }
}

// The edge itself became a plain line there.
TEST_F(TiedEdges, KeepTheirPlaceInIsolatedViews) {
  const VekIDrawItem_var edge = FindEdge(front, 33, -1);
  const VekIDrwText_var text = Write(front, 40, -20, edge);
  const VekIDrwDimDimension_var length = Measure(edge);
  const VekMathPoint2D tip = TipOf(LeaderOf(text));
  const VekRawColldouble measured = VekFields(length).GetDoubles("Points");
  EXPECT_EQ(VekGetGenerated<VekIIsolate>(front)->Isolate(), S_OK);
  for (const double way : {0, 7}) {
    PutBolt({way, 0, 0});
    VekISpecObject_var(text)->Update();
    VekISpecObject_var(length)->Update();
    EXPECT_TRUE(LeaderOf(text)->IsAnchored());
    EXPECT_EQ(TipOf(LeaderOf(text)).DistanceTo(tip), 0);
    EXPECT_EQ(VekFields(length).GetDoubles("Points")[1], measured[1]);
  }
}

TEST_F(TiedEdges, AreAsLongAsBeforeWhenPartsCoverThemOrBreaksCutThem) {
  const auto findUpperEdge = [&](double length) {
    for (const VekIDrawItem_var& edge : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList())
      if (edge->Get2DBox().GetLow().DistanceTo({140 - length, 12}) < 0.01) return edge;
    return VekIDrawItem_var();
  };
  const VekIDrawItem_var edge = findUpperEdge(140);
  ASSERT_TRUE(edge);
  const VekIDrwText_var text = Write(front, 70, 60, edge);
  const VekIDrwDimDimension_var length = Measure(edge);
  VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(VekMathVector(-20, -50, 5)));
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
  EXPECT_TRUE(findUpperEdge(60)) << "the bracket stands before the rest";
  EXPECT_NEAR(VekFields(length).GetDouble("Value"), 140, 1e-4);
  EXPECT_NEAR(TipOf(LeaderOf(text)).DistanceTo({80, 12}), 0, 1e-4) << "where the edge is seen";
  VekGetGenerated<VekIDftGenViewModification>(front)->AddBreak(VekMathPoint2D(90, 0), VekMathPoint2D(120, 0),
                                                               0, true, true);
  EXPECT_NEAR(VekFields(length).GetDouble("Value"), 140, 1e-4);

  // What changes the edge itself still shows.
  const VekMathTransformation turned(VekPI / 3, VekMathPoint(), VekMathDirection(0, 0, 1));
  VekProductServices::SetPosition(assembly.base, turned);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
  EXPECT_LT(VekFields(length).GetDouble("Value"), 71);
}

// While something hides the place that a note points at, it points at the nearest one that is seen.
TEST_F(TiedEdges, HaveTheirNotesBackWhenWhatHidThemHasGone) {
  const auto change = VekGetGenerated<VekIDftGenViewModification>(front);
  VekVisPropertiesValues hidden;
  hidden.SetShowAttr(VekHidden);
  const VekMathTransformation usual(VekMathVector(20, 20, 12)), before(VekMathVector(-20, -50, 5));
  const struct {
    const char* name;
    std::function<void(bool)> hide;
  } cases[] = {{"a break",
                [&](bool isThere) {
                  if (isThere)
                    change->AddBreak(VekMathPoint2D(5, 0), VekMathPoint2D(60, 0), 0, true, true);
                  else
                    change->RemoveBreakView(true);
                }},
               {"a breakout",
                [&](bool isThere) {
                  const VekMathPlane depth(VekMathPoint(0, 200, 0), VekMathVector(1, 0, 0),
                                           VekMathVector(0, 0, 1));
                  if (isThere)
                    change->AddBreakoutFromPolygon({{40, -15}, {100, -15}, {100, 40}, {40, 40}}, depth, true);
                  else
                    change->RemoveBreakouts(true);
                }},
               {"a clipping",
                [&](bool isThere) {
                  if (isThere)
                    change->ClipByCircle(VekDrwQuickDetail, {70, 10}, 30, true);
                  else
                    change->RemoveClipping(true);
                }},
               {"another part",
                [&](bool isThere) {
                  VekProductServices::SetPosition(assembly.bracket, isThere ? before : usual);
                  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
                }},
               {"another direction", [&](bool isThere) {
                  const VekMathPlane turned({}, VekMathVector(0.6, 0.8, 0), VekMathVector(-0.64, 0.48, 0.6));
                  change->ChangeProjectionPlane(isThere ? turned : Front(), true, false);
                }}};
  std::vector<VekIDrwText_var> notes;
  for (const VekIDrawItem_var& edge : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
    if (edge->GetShowMode() != VekDrwVisible) continue;
    const VekMathBox2D box = edge->Get2DBox();
    notes.push_back(Write(front, (box.GetXMin() + box.GetXMax()) / 2 + 10, box.GetYMax() + 30, edge));
  }
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<std::pair<VekMathPoint2D, VekMathPoint2D>> places;
    for (const VekIDrwText_var& note : notes) places.emplace_back(TipOf(LeaderOf(note)), PlaceOf(note));
    int moved = 0;
    c.hide(true);
    for (size_t i = 0; i < notes.size(); ++i) moved += PlaceOf(notes[i]).DistanceTo(places[i].second) > 1;
    EXPECT_GT(moved, 0);
    c.hide(false);
    for (size_t i = 0; i < notes.size(); ++i) {
      EXPECT_NEAR(TipOf(LeaderOf(notes[i])).DistanceTo(places[i].first), 0, 1e-4) << i;
      EXPECT_NEAR(PlaceOf(notes[i]).DistanceTo(places[i].second), 0, 1e-4) << i;
    }
  }
}

TEST_F(TiedEdges, AreMeasuredInTheirOwnViewAlone) {
  VekDimensionDefinition definition(VekDimDiameter);
  definition.SetDimElement(0, FindEdge(NewView(100, 100, {}), 104, 50), {});
  VekIDrwDimDimension_var diameter;
  EXPECT_EQ(VekDrwDimFactory(VekIView_var(front)).CreateDimension(definition, diameter), E_INVALIDARG);
}

TEST_F(TiedEdges, MayBeRound) {
  const VekIDftView_var top = NewView(100, 100, {});
  const VekIDrawItem_var boss = FindEdge(top, 104, 50);
  ASSERT_TRUE(boss);
  const VekIDrwText_var text = Write(top, 150, 50, boss);
  EXPECT_EQ(LeaderOf(text)->AttachTo(FindEdge(front, 33, -1)), E_INVALIDARG) << "that is in another view";
  EXPECT_NEAR(TipOf(LeaderOf(text)).DistanceTo({104, 50}), 0, 1e-4);
  VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(VekMathVector(25, 23, 12)));
  VekGetGenerated<VekIDftGenViewUpdate>(top)->UpdateView(0);
  EXPECT_NEAR(TipOf(LeaderOf(text)).DistanceTo({109, 53}), 0, 1e-4);
}

// Such lines come from no edge of the model.
TEST_F(TiedEdges, MayStandForFillets) {
  const VekIDftView_var top = NewView(100, 100, {{}, VekMathVector(1, 0, 0), VekMathVector(0, 0.8, 0.6)});
  for (const VekFilletRepresentation mode :
       {VekFilletSymbolic, VekFilletOriginalEdges, VekFilletProjectedOriginalEdges}) {
    SCOPED_TRACE(mode);
    const auto putBracket = [&](double x) {
      VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(VekMathVector(x, 20, 12)));
      VekGetGenerated<VekIDftGenViewUpdate>(top)->UpdateView(0);
    };
    VekIGenerSpec_var(top)->SetFilletRepresentation(mode);
    putBracket(20);
    std::vector<std::pair<VekIDrwText_var, VekMathPoint2D>> notes;
    for (const VekIDrawItem_var& line : VekGetGenerated<VekIHlrView>(top)->GetDrawItemList())
      if (line->IsFromFillet() && line->GetShowMode() == VekDrwVisible) {
        const VekIDrwText_var text = Write(top, 200, 50, line);
        notes.emplace_back(text, TipOf(LeaderOf(text)));
      }
    ASSERT_GT(notes.size(), 0u);
    for (const double x : {33, 20}) {
      putBracket(x);
      for (const auto& [text, tip] : notes) {
        EXPECT_TRUE(LeaderOf(text)->IsAnchored());
        EXPECT_NEAR(TipOf(LeaderOf(text)).DistanceTo(tip + VekMathVector2D(x - 20, 0)), 0, 1e-3);
      }
    }
    for (const auto& [text, tip] : notes) VekDibProtectedServices::DeleteSpecAndConnection(text);
  }
}

// It stays where the profile is, though the part behind it moves almost as far as the other side, and whether
// the view is exact or drawn on a grid.
TEST_F(TiedEdges, MayBeTheBorderOfABreakout) {
  constexpr double kZigZag = 1.1;  // on a grid the tip may stand on one
  const VekMathPlane depth({0, 40, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  VekGetGenerated<VekIDftGenViewModification>(front)->AddBreakoutFromPolygon(
      {{59, 15}, {70, 15}, {70, 60}, {59, 60}}, depth, true);
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    VekIGenerSpec_var(front)->SetGenerationMode(mode);
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
    std::vector<std::pair<VekIDrwText_var, VekMathPoint2D>> notes;
    for (const int side : {2, 4}) {
      const VekIDrawItem_var border = FindBorder(front, side);
      ASSERT_TRUE(border);
      const VekIDrwText_var text = Write(front, 200, 50, border);
      notes.emplace_back(text, TipOf(LeaderOf(text)));
    }
    const int other = VekDrwExactMode + VekDrwApproximateMode - mode;
    const struct {
      double x;
      int mode;
    } updates[] = {{29, mode}, {20, mode}, {29, other}, {20, mode}};
    for (const auto& update : updates) {
      SCOPED_TRACE(testing::Message() << "made in mode " << mode << ", now " << update.mode);
      VekProductServices::SetPosition(assembly.bracket,
                                      VekMathTransformation(VekMathVector(update.x, 20, 12)));
      VekIGenerSpec_var(front)->SetGenerationMode(update.mode);
      VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
      for (const auto& [text, tip] : notes) {
        EXPECT_TRUE(LeaderOf(text)->IsAnchored());
        EXPECT_NEAR(TipOf(LeaderOf(text)).GetX(), tip.GetX(), kZigZag);
      }
    }
  }
}

// The view is older than the place of the bolt: what the user picks is drawn where the bolt was.
TEST_F(TiedEdges, KeepToTheirSideWhenPickedBeforeThePartIsSeenToHaveMoved) {
  for (const double x : {33, 27})
    for (const double way : {7, -7}) {
      SCOPED_TRACE(testing::Message() << "outline at " << x << ", moved by " << way);
      PutBolt({});
      const VekIDrawItem_var edge = FindEdge(front, x, -1);
      ASSERT_TRUE(edge);
      VekProductServices::SetPosition(assembly.firstBolt,
                                      VekMathTransformation(VekMathVector(30 + way, 30, 22)));
      const VekIDrwText_var text = Write(front, 40, -20, edge);
      VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
      EXPECT_TRUE(LeaderOf(text)->IsAnchored());
      EXPECT_NEAR(TipOf(LeaderOf(text)).GetX(), x + way, 1e-4);
    }
}

// Half a cylinder has one outline, on one side or on the other one.
TEST_F(TiedEdges, FollowTheOnlyOutlineOfAFaceToItsOtherSide) {
  ExamplePart half("Half");
  half.factory->CreatePad(ExampleSketch(half, 0).AddCircle(0, 0, 10), 20);
  half.Update();
  half.factory->CreatePocket(ExampleSketch(half, 20).AddRectangle(-20, -20, 0, 20), 20);
  half.Update();
  const VekIPrdObject_var product = VekProductServices::CreateProduct(assembly.document, "Half");
  VekProductServices::AddRepresentation(product, half.document);
  const VekMathTransformation placed(VekMathVector(30, 30, 40)),
      turned(VekPI, VekMathPoint(), VekMathDirection(0, 0, 1));
  const VekIPrdObject_var instance =
      VekProductServices::AddInstance(assembly.root, product, placed, "Half.1");
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
  const VekIDrawItem_var edge = FindEdge(front, 40, 50);
  ASSERT_TRUE(edge);
  const VekIDrwText_var text = Write(front, 60, 70, edge);
  VekProductServices::SetPosition(instance, placed * turned);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(0);
  EXPECT_TRUE(LeaderOf(text)->IsAnchored());
  EXPECT_NEAR(TipOf(LeaderOf(text)).GetX(), 20, 1e-4);
}

}  // namespace
