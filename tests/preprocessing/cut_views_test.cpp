/*
 * Draws a bracket or an assembly with details, breakouts, sections and 3D boxes, and reads the
 * drawn lines back. As a rule a test sets up a view and its cut, hands the view to ChangedView,
 * and then checks either the 2D boxes of the drawn items or the text that Dump makes of the view.
 * The expected numbers follow from the model's coordinates, seen along the axes of the view's
 * plane. Other tests draw the same thing in two ways and compare the pictures, or count what
 * repeated updates leave behind in the part.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <map>
#include <set>
#include <sstream>

#include "platform/drafting/dress_up.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/assembly.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"

namespace {

class CutViewsTest : public testing::Test, protected DrawingFixture {
 protected:
  CutViewsTest() { VekProductServices::AddRepresentation(root, bracket.document); }

  static VekMathBox2D BoxOf(const VekIHlrView_var& feature) {
    VekMathBox2D box;
    for (const VekIDrawItem_var& item : feature->GetDrawItemList()) box.AddBox(item->Get2DBox());
    return box;
  }

  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Bracket");
};

TEST_F(CutViewsTest, DetailsShowWhatLiesInTheirProfile) {
  VekIView_var view = AddView(100, 100, "Detail");
  VekISketch_var profile = NewProfile(document);
  const double center[] = {72, 30};
  VekI2DWFFactory_var(profile)->CreateCircle(center, 8);
  ASSERT_EQ(VekIGenerSpec_var(view)->CreateClipping(profile, AddView(0, 0, "Mother"), 0), S_OK);
  ChangedView shown(view, root);
  // The circle around (72, 30) with radius 8 spans 64 to 80 and 22 to 38. The drawn lines have to
  // reach all four limits, so a detail that is cut too small fails as well as one that is too
  // large.
  const VekMathBox2D box = BoxOf(shown.Feature());
  EXPECT_NEAR(box.GetXMin(), 64, 0.01);
  EXPECT_NEAR(box.GetXMax(), 80, 0.01);
  EXPECT_NEAR(box.GetYMin(), 22, 0.01);
  EXPECT_NEAR(box.GetYMax(), 38, 0.01);
}

TEST_F(CutViewsTest, BreakoutsTakeAwayWhatLiesInTheirs) {
  // From above the boss hides nothing; the upper half of the plate's left end is taken away in front view.
  VekIView_var view = AddView(100, 100, "Breakout",
                              VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  // The profile starts at -5, left of the plate, so the cut leaves a wall only at x = 15. Heights
  // from 5 to 50 are taken away, and in this view heights are y.
  ASSERT_EQ(AddBreakout(view, NewRectangle(document, -5, -5, 15, 70), 5, 50), S_OK);
  ChangedView shown(view, root);
  bool stepFound = false;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    const VekMathBox2D box = item->Get2DBox();
    // The wall that the cut leaves: an upright line at x = 15 from the floor of the breakout at 5
    // to the top of the plate at 10.
    stepFound |= std::abs(box.GetXMin() - 15) < 0.01 && std::abs(box.GetXMax() - 15) < 0.01 &&
                 std::abs(box.GetYMin() - 5) < 0.01 && std::abs(box.GetYMax() - 10) < 0.01;
    EXPECT_FALSE(box.GetXMax() < 14.9 && box.GetYMax() > 5.01) << "left in the breakout";
  }
  EXPECT_TRUE(stepFound);
}

// Whether they overlap, touch each other or one lies in the other.
TEST_F(CutViewsTest, BreakoutsOfOneDepthHaveNoSeam) {
  constexpr double kLeft = 15, kRight = 60, kLow = 2, kHigh = 14;  // where the plate is full
  // The first breakout goes from 15 to 40. The second starts at 35 and overlaps it, at 40 and
  // touches it, or at 15 and holds it whole.
  for (const VekMathBox2D& second :
       {VekMathBox2D({35, kLow}, {kRight, kHigh}), VekMathBox2D({40, kLow}, {kRight, kHigh}),
        VekMathBox2D({kLeft, kLow}, {kRight, kHigh})}) {
    SCOPED_TRACE(second.GetXMin());
    const VekIView_var view = AddView(100, 100, "Breakouts");
    AddBreakout(view, NewRectangle(document, kLeft, kLow, 40, kHigh), 5, 50);
    AddBreakout(view, NewRectangle(document, second.GetXMin(), kLow, kRight, kHigh), 5, 50);
    const ChangedView shown(view, root);
    int around = 0;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      const VekMathBox2D box = item->Get2DBox();
      const double x = (box.GetXMin() + box.GetXMax()) / 2, y = (box.GetYMin() + box.GetYMax()) / 2;
      constexpr double kNear = 0.1;
      // Judged by the middle of each item: a seam at x = 40 would have its middle at (40, 8), well
      // inside the opening, while the sides of the rim have theirs on the edge.
      EXPECT_FALSE(x > kLeft + kNear && x < kRight - kNear && y > kLow + kNear && y < kHigh - kNear);
      around += x > kLeft - kNear && x < kRight + kNear && y > kLow - kNear && y < kHigh + kNear;
    }
    // Without this an empty drawing would pass, as it has no seam either.
    EXPECT_GE(around, 4);
  }
}

TEST_F(CutViewsTest, BreakoutsUpToTheSectionLeaveNoTrace) {
  auto draw = [&](bool isOpened) {
    const VekIView_var view = AddView(
        100, 100, "Section", VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
    const VekISketch_var line = NewProfile(document);
    const double start[] = {-5, 15}, end[] = {105, 15};
    VekI2DWFFactory_var(line)->CreateLine(start, end);
    VekIGenerSpec_var(view)->CreateSection(line, 0, 0, {0, 1, 0}, AddView(0, 0, "Mother"), 0, nullptr,
                                           nullptr);
    // The section keeps what lies behind y = 15, and the breakout reaches from -50 just up to that
    // plane, so it opens only what is gone already.
    if (isOpened) AddBreakout(view, NewRectangle(document, 20, -50, 60, 15), 3, 50);
    const ChangedView shown(view, root);
    const std::string dump = Dump(view);
    // Should the dump hold no such word, find gives npos and substr throws, so two empty drawings
    // cannot pass as equal.
    return dump.substr(dump.find("visible"));  // hatching goes on, be it in one area or two
  };
  EXPECT_EQ(draw(true), draw(false));
}

// A box ends at the top of the plate, and at its front.
TEST_F(CutViewsTest, BoxesHatchOnlyWhatTheyCut) {
  const VekIView_var view =
      AddView(100, 100, "Box", VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 1)));
  const VekIDftGenView_var generation = GenerationOf(view);
  // A corner of the box and the ends of the three edges that leave it. The sides at y = 0 and z =
  // 10 lie in faces of the plate; they only touch it and must not be hatched.
  generation->SetBox3DPoints({-5, 0, -5}, {105, 0, -5}, {-5, 65, -5}, {-5, 0, 10});
  generation->SetBox3DClipping(0, 0);
  const ChangedView shown(view, root);
  const std::string dump = Dump(view);
  // If the first and the last area are the same, there is at most one; the check that follows
  // rules out none at all.
  EXPECT_EQ(dump.find("area"), dump.rfind("area")) << "the foot of the boss alone:\n" << dump;
  EXPECT_NE(dump.find("area"), std::string::npos);
}

// What a box cuts has a look of its own, in each instance.
TEST_F(CutViewsTest, BoxesCutAllInstancesAlike) {
  VekIPrdObject_var row = VekProductServices::CreateProduct(products, "Row");
  constexpr int kCount = 3, kDistance = 200;
  for (int i = 0; i < kCount; ++i)
    VekProductServices::AddInstance(row, root, VekMathTransformation(VekMathVector(kDistance * i, 0, 0)),
                                    ("Bracket." + std::to_string(i)).c_str());
  VekIView_var view = AddView(100, 100, "Box");
  VekIDftGenView_var generation = GenerationOf(view);
  generation->SetBox3DPoints({-50, -5, -5}, {1000, -5, -5}, {-50, 30, -5}, {-50, -5, 50});
  generation->SetBox3DClipping(0, 0);
  ChangedView shown(view, row);
  std::map<int, std::multiset<int>> lineTypes;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    int type = -1;
    VekILineicGraphicProperties_var(item)->GetLineType(type);
    // Sorts the items by instance. The copies stand 200 apart, and the 50 keeps an item that
    // starts slightly left of its copy's origin with that copy: -5 gives 45 / 200 and so 0, while
    // 195 gives 245 / 200 and so 1.
    lineTypes[static_cast<int>((item->Get2DBox().GetXMin() + 50) / kDistance)].insert(type);
  }
  ASSERT_EQ(lineTypes.size(), 3u);
  // With one type alone, the comparison below would say nothing about the look of the cut.
  EXPECT_GT(std::set<int>(lineTypes[0].begin(), lineTypes[0].end()).size(), 1u);
  for (int i = 1; i < kCount; ++i) EXPECT_EQ(lineTypes[i], lineTypes[0]);
}

// The lines of a thread lie where the eye sees its sides: in a turned part that is elsewhere.
TEST_F(CutViewsTest, TurnedPartsShowTheSameThreads) {
  auto draw = [&](double angle) {
    const VekMathTransformation turn(angle, VekMathPoint(), VekMathVector(0, 0, 1));
    const VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Turned");
    VekProductServices::AddInstance(product, root, turn);
    // The view's plane turns along with the part, so the eye sees the same side of it at any angle
    // and the pictures have to agree.
    const VekIView_var view =
        AddView(100, 100, "Front", turn * VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
    VekIGenerSpec_var(view)->SetExtractionMode(VekIDrwThread::ClassName(), true);
    std::multiset<std::array<long, 4>> lines;
    for (const VekIDrawItem_var& item : ChangedView(view, product, true).Feature()->GetDrawItemList()) {
      const VekMathBox2D box = item->Get2DBox();
      // Whole hundredths can be compared exactly, in spite of the tiny differences that turning
      // brings.
      lines.insert({std::lround(100 * box.GetXMin()), std::lround(100 * box.GetXMax()),
                    std::lround(100 * box.GetYMin()), std::lround(100 * box.GetYMax())});
    }
    return lines;
  };
  const auto straight = draw(0);
  // An upright line at x = 67 from 9 to 25. It makes sure that the threads are drawn at all, or
  // two pictures without them would agree.
  EXPECT_EQ(straight.count({6700, 6700, 900, 2500}), 1u) << "one side of the thread";
  EXPECT_EQ(draw(0.5), straight);
}

// The lines of its thread lie where the cut meets the thread.
TEST_F(CutViewsTest, TappedHolesAreCutBesideTheirAxisToo) {
  const VekMathPlane front({}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  for (double offset : {0.0, 1e-4, 3.0, -3.0})
    for (bool isBreakout : {false, true}) {
      SCOPED_TRACE(testing::Message() << offset << (isBreakout ? ", breakout" : ", section"));
      const VekIView_var view = AddView(100, 100, "Cut", front);
      const VekIGenerSpec_var parameters = view;
      parameters->SetExtractionMode(VekIDrwThread::ClassName(), true);
      const ChangedView shown(view, root);
      const double y = 30 + offset, start[] = {-5, y}, end[] = {105, y};
      if (isBreakout) {
        const VekMathPlane depth({0, y, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
        VekIDftGenViewModification_var(GenerationOf(view))
            ->AddBreakoutFromPolygon({{62, 2}, {82, 2}, {82, 30}, {62, 30}}, depth, false);
      } else {
        const VekISketch_var line = NewProfile(document);
        VekI2DWFFactory_var(line)->CreateLine(start, end);
        parameters->CreateSection(line, 0, 0, {0, 1, 0}, AddView(0, 0, "Mother"), 0, nullptr, nullptr);
      }
      shown.Update();
      // Half the chord that a cut beside the axis makes in a circle of radius 5. An offset of 3
      // gives sqrt(25 - 9) = 4, so the lines stand at 68 and 76 instead of 67 and 77.
      const double reach = std::sqrt(25 - offset * offset);
      int sides = 0;
      for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
        const VekMathBox2D box = item->Get2DBox();
        sides += item->GetShowMode() == VekDrwVisible && box.GetXMax() - box.GetXMin() < 1e-3 &&
                 std::abs(std::abs(box.GetXMin() - 72) - reach) < 1e-3 && std::abs(box.GetYMin() - 9) < 1e-3;
      }
      EXPECT_EQ(sides, 2);
    }
}

// Whatever the view shows: points of the part once kept its cut bodies alive, and 3D boxes never let go of
// theirs.
TEST_F(CutViewsTest, PartsStayAsTheyWere) {
  auto count = [&] {
    return bracket.document->GetResultContainer()->ListMembersHere(VekGeometry::ClassName()).Size();
  };
  VekIView_var view = AddView(100, 100, "Cut");
  VekIGenerSpec_var(view)->Set3DPointsExtraction(1);
  VekIGenerSpec_var(view)->SetFilletRepresentation(VekFilletSymbolic);
  VekIDftGenView_var generation = GenerationOf(view);
  generation->SetBox3DPoints({-5, -5, -5}, {72, -5, -5}, {-5, 30, -5}, {-5, -5, 50});
  generation->SetBox3DClipping(0, 0);
  ASSERT_EQ(AddBreakout(view, NewRectangle(document, -5, -5, 15, 70), 5, 50), S_OK);
  // Taken before the first update, so that anything which drawing adds to the part and leaves
  // there shows up at the end. The view is still shown by then: letting go may not wait for its
  // destruction.
  const int before = count();
  ChangedView shown(view, root);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(shown.Update(), 0);
  EXPECT_GT(shown.Feature()->GetDrawItemList().Size(), 5);
  EXPECT_EQ(count(), before);
}

TEST_F(CutViewsTest, PartsKeepTheThreadsOfTheLastUpdateOnly) {
  const VekIView_var view = AddView(100, 100, "Points");
  VekIGenerSpec_var(view)->Set3DPointsExtraction(1);
  const ChangedView shown(view, root);
  auto count = [&] { return bracket.document->GetResultContainer()->ListMembersHere("VekBody").Size(); };
  // Unlike the count in the test above, this one starts after ChangedView has had the view: what
  // is there by then may stay, but further updates must not add to it.
  const int first = count();
  for (int i = 0; i < 3; ++i) shown.Update();
  EXPECT_EQ(count(), first);
}

// Bolts are drawn whole. A cut beside their axis may meet the thread, and miss its core.
TEST_F(CutViewsTest, CutsBesideTheAxisOfAWholeScrew) {
  const Assembly assembly;
  VekIPrdObject_var bolt;
  assembly.firstBolt->GetReference(VekIPrdObject::ClassId(), bolt.ReceiveAny());
  for (const bool isWhole : {true, false}) {
    VekProductServices::SetAttribute(bolt, "E_DrwUncutInSections", CORBAAny(isWhole));
    // The distances from 30 are 3.0, 2.8, 2.6, 2.4 and 0, then 2.7 on the far side. The thin lines
    // of a screw stand 2.55 from its middle, so 27.4 passes just outside them and 27.6 just
    // inside.
    for (const double y : {27.0, 27.2, 27.4, 27.6, 30.0, 32.7, 67.2}) {
      SCOPED_TRACE(y);
      const VekIView_var view = AddView(100, 100, "Section");
      const VekISketch_var profile = NewProfile(document);
      const double start[] = {-50, y}, end[] = {200, y};
      VekI2DWFFactory_var(profile)->CreateLine(start, end);
      ASSERT_EQ(VekIGenerSpec_var(view)->CreateSection(profile, 0, 0, {0, 1, 0}, AddView(0, 0, "Above"), 0,
                                                       nullptr, nullptr),
                S_OK);
      const ChangedView shown(view, assembly.root);
      const VekMathBox2D box = BoxOf(shown.Feature());
      EXPECT_NEAR(box.GetXMax() - box.GetXMin(), 140, 0.01);
      EXPECT_LT(box.GetYMax() - box.GetYMin(), 60);
    }
  }
}

// The section line ends half-way up the plate. What stays whole does so there, too.
TEST_F(CutViewsTest, OlderSectionsLeaveWholeWhatTheySpare) {
  VekProductServices::SetAttribute(root, "E_DrwUncutInSections", CORBAAny(true));
  const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  for (const int version : {0, 1, 4, 5}) {
    SCOPED_TRACE(version);
    const VekIView_var view = AddView(
        100, 100, "Section", VekMathPlane(VekMathPoint(), VekMathVector(0, -1, 0), VekMathVector(0, 0, 1)));
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1}, start[] = {50, 5}, end[] = {50, 100};
    const VekISketch_var line =
        VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
    VekI2DWFFactory_var(line)->CreateLine(start, end);
    ASSERT_EQ(VekIGenerSpec_var(view)->CreateSection(line, 0, 0, {1, 0, 0}, AddView(0, 0, "Front", front), 0,
                                                     nullptr, nullptr),
              S_OK);
    VekFields(VekIGenerSpec_var(view)->GetSection()).SetInteger("Version", version);
    const VekMathBox2D box = BoxOf(ChangedView(view, root).Feature());
    // The second axis of the sketch is the model's z, so the line starts at z = 5. If its end cut
    // the part off, the lowest line would be there and not at 0.
    EXPECT_NEAR(box.GetYMin(), 0, 0.01);
  }
}

// Each piece of an unfolded section looks in a direction of its own.
TEST_F(CutViewsTest, ScrewsHaveOnePairOfThinLinesInEachPiece) {
  const Assembly assembly;
  VekIPrdObject_var bolt;
  assembly.firstBolt->GetReference(VekIPrdObject::ClassId(), bolt.ReceiveAny());
  const struct {
    std::vector<std::array<double, 2>> corners;
    // Positions along the unfolded line, whose first piece keeps its x. In the first case the
    // corner is at 70, and a point 40 across and 40 up from it lies 40 * sqrt(2) = 56.569 further
    // on, at 126.569. In the last case x = 110 comes to 50 + 17.2 + 60 = 127.2.
    std::vector<double> middles;  // of the screws that show
  } cases[] = {{{{-50, 30}, {70, 30}, {150, 110}}, {30, 126.569}},
               {{{-50, 20}, {70, 20}, {120, 100}}, {30}},
               {{{-50, 67.2}, {50, 67.2}, {50, 50}, {200, 50}}, {127.2}}};
  for (const bool isWhole : {true, false})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << isWhole << ", " << c.corners.back()[1]);
      VekProductServices::SetAttribute(bolt, "E_DrwUncutInSections", CORBAAny(isWhole));
      const VekIView_var view = AddView(100, 100, "Section");
      const VekISketch_var profile = NewProfile(document);
      for (std::size_t i = 1; i < c.corners.size(); ++i)
        VekI2DWFFactory_var(profile)->CreateLine(c.corners[i - 1].data(), c.corners[i].data());
      ASSERT_EQ(VekIGenerSpec_var(view)->CreateSection(profile, 1, 0, {0, 1, 0}, AddView(0, 0, "Above"), 0,
                                                       nullptr, nullptr),
                S_OK);
      LinksOf(view)->AddPositiveLink(assembly.root);
      ChangedView(view).Update();
      std::set<double> lines, expected;
      std::istringstream drawn(Dump(view));
      for (std::string line; std::getline(drawn, line);)
        if (line.find("Thread.1; width 1") != std::string::npos)
          lines.insert(std::stod(line.substr(line.find("line ") + 5)));
      for (const double middle : c.middles) expected.insert({middle - 2.55, middle + 2.55});
      // Pointwise also fails when the sizes differ, so a missing or surplus line is noticed. Both
      // sides are sets and thus in ascending order; a screw at 30 gives the pair 27.45 and 32.55.
      EXPECT_THAT(lines, testing::Pointwise(testing::DoubleNear(1e-3), expected));
    }
}

}  // namespace

VEK_MODULE()
