// Area fills, patterns, axis lines, center lines and threads of a view.
#include "platform/drafting/dress_up.h"

#include <gtest/gtest.h>

#include "platform/drafting/dressup_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/shown_length.h"
#include "platform/features/fields.h"
#include "platform/geometry/topology.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/objects.h"
#include "tests/support/generated.h"

namespace {

// The corners run counterclockwise from the lower left, and the first is not repeated at the end.
VekListVal<VekMathPoint2D> Square(double low, double high) {
  return {VekMathPoint2D(low, low), VekMathPoint2D(high, low), VekMathPoint2D(high, high),
          VekMathPoint2D(low, high)};
}

// An element without a 2D shape gives a default box instead of a crash; the checks on the corners
// then tell.
Vek2DBoundingBox BoxOf(const VekBaseUnknown_var& element) {
  VekI2DGeoVisu_var shape = element;
  auto* rep = dynamic_cast<Vek2DRep*>(shape ? shape->GetRep() : nullptr);
  return rep ? rep->GetBoundingElement() : Vek2DBoundingBox();
}

// The order of the members matters: the view is made first, and the factories for dress-up and
// drawing are other interfaces of it. The fixture is a base class, so its document is ready before
// any of them.
struct DressUp : testing::Test, DrawingFixture {
  VekIView_var view = AddView(100, 100, "View");
  VekIDrwDressUpFactory_var dressUp = view;
  VekI2DWFFactory_var draw = view;
  VekIDftFactory_var patterns = document->GetSpecContainer();
};

// ---- Patterns: one stored description behind both interfaces ----

TEST_F(DressUp, PatternsKeepWhatClientsSet) {
  VekIDftHatchingPattern_var hatching = patterns->CreateHatchingPattern();
  hatching->SetAngle(30);
  hatching->SetPitch(2.5);
  hatching->SetLineType(4);
  hatching->SetColor(0xFF800000);
  // The values were set through one interface and are read through the other. The description is
  // handed over to the caller, so a smart pointer has to take it.
  std::unique_ptr<VekPatternVisu> description(VekIDrwHatchingPattern_var(hatching)->GetDescription());
  // The offset starts at 1 because 0 is expected: a call that left it alone would be noticed.
  double offset = 1, angle = 0, pitch = 0;
  int lineType = 0, thickness = 0;
  unsigned color = 0;
  auto* lines = dynamic_cast<VekHatchingPattern*>(description.get());
  ASSERT_TRUE(lines);
  ASSERT_EQ(S_OK, lines->GetHatch(0, offset, angle, pitch, lineType, thickness, color));
  EXPECT_EQ(0, offset);
  EXPECT_EQ(30, angle);
  EXPECT_EQ(2.5, pitch);
  EXPECT_EQ(4, lineType);
  EXPECT_EQ(0xFF800000, color);

  VekIDftVectorPattern_var vector = patterns->CreateVectorPattern();
  vector->SetVectorName("Wood");
  vector->SetScale(3);
  VekUnicodeString name;
  VekIDrwPattern_var(vector)->GetName(name);
  EXPECT_EQ("Wood", name);
  // The hatching that the pointer to its lines refers to is freed here, so that pointer must not
  // be used from now on.
  description.reset(VekIDrwPattern_var(vector)->GetDescription());
  EXPECT_EQ(VekNamedHatching, description->GetKind());
}

TEST_F(DressUp, EveryDescriptionComesBackFromItsFeature) {
  VekHatchingPattern crossed("Crossed", 2);
  crossed.SetHatch(0, 0, 45, 2, 1, 1, 0xFF);
  // Each value differs from that of the first hatch, so a hatch that is dropped, or read twice,
  // cannot pass for the other.
  crossed.SetHatch(1, 0.5, 135, 4, 3, 2, 0xFF00FF00);
  VekDottingPattern dots;
  dots.SetDotting(1.5, 2, 0x10203000, 1);
  VekColoringPattern red;
  red.SetColor(0xFF000000);
  // The three pointers have different types, so the element type of the list must be spelled out.
  for (const VekPatternVisu* description : std::initializer_list<VekPatternVisu*>{&crossed, &dots, &red}) {
    VekIDrwPattern_var feature = VekDftPatternToolBox::CreatePatternFromPatternVisu(description, factory);
    ASSERT_TRUE(feature) << description->GetKind();
    std::unique_ptr<VekPatternVisu> back(feature->GetDescription());
    // The way leads from description to feature and back to a new description; equality covers the
    // content, and the name is compared for itself.
    EXPECT_TRUE(back->IsEqual(*description)) << description->GetKind();
    EXPECT_EQ(description->GetName(), back->GetName());
  }
  // A bare base description has no kind of feature to match, so nothing is made for it.
  VekPatternVisu none;
  EXPECT_FALSE(VekDftPatternToolBox::CreatePatternFromPatternVisu(&none, factory));
}

// ---- Area fills ----

TEST_F(DressUp, AnAreaIsFilledAroundItsHole) {
  VekIDftColoringPattern_var red = patterns->CreateColoringPattern();
  VekIDrwAreaFill_var area = dressUp->CreateAreaFill(Square(0, 10), red);
  ASSERT_TRUE(area);
  EXPECT_EQ(S_OK, area->AddInnerBoundary(Square(4, 6)));
  // A single point encloses nothing and is refused; the hole from 4 to 6 stays as it is.
  EXPECT_TRUE(FAILED(area->AddInnerBoundary({VekMathPoint2D(1, 1)})));
  EXPECT_TRUE(area->GetPattern() == red);
  float low[2], high[2];
  BoxOf(area).GetCorners(low, high);
  EXPECT_EQ(0, low[0]);
  EXPECT_EQ(10, high[1]);

  // The area held the pattern; another one takes its place, and a pattern of others stays theirs.
  VekIDftHatchingPattern_var shared = patterns->CreateHatchingPattern();
  // This area is the first to use the pattern and so becomes its father. Created later, it could
  // not show that the other area only borrows the pattern.
  VekIDrwAreaFill_var holder = dressUp->CreateAreaFill(Square(20, 30), shared);
  EXPECT_EQ(S_OK, area->SetPattern(shared));
  EXPECT_TRUE(area->GetPattern() == shared);
  EXPECT_TRUE(VekISpecObject_var(shared)->GetFather() == holder);
  // A view is no pattern, and the area has to say so.
  EXPECT_TRUE(FAILED(area->SetPattern(VekBaseUnknown_var(view))));
  EXPECT_FALSE(dressUp->CreateAreaFill({VekMathPoint2D(1, 1)}));
}

// ---- Lines drawn by hand ----

TEST_F(DressUp, LinesFollowThePointsTheyWereDrawnOn) {
  VekI2DPoint_var a = draw->CreatePoint(0, 0), b = draw->CreatePoint(40, 0);
  const double middle[2] = {40, 0};
  VekI2DCircle_var circle = draw->CreateCircle(middle, 5);
  VekIDrwAxisLine_var axis = dressUp->CreateAxisLine(a, b);
  VekIDrwCenterLine_var center = dressUp->CreateCenterLine(b, circle);
  ASSERT_TRUE(axis && center);
  // An axis line runs between two points; a circle is not taken for the second.
  EXPECT_FALSE(dressUp->CreateAxisLine(a, VekBaseUnknown_var(circle)));

  VekIMove2D_var(b)->Move(VekMathTransformation2D(VekMathVector2D(0, 30)));
  // The lines take over the new place of their points when they are built, so both are built
  // before anything is read.
  VekISpecObject_var(axis)->Build();
  VekISpecObject_var(center)->Build();
  VekListVal<VekMathLine2D> lines;
  VekRawColldouble starts, ends;
  ASSERT_EQ(S_OK, axis->GetLines(lines, starts, ends));
  // The second point now lies at (40, 30), and the distance from (0, 0) is the root of 1600 + 900,
  // which is 50.
  EXPECT_EQ(50, ends[1]);
  VekCell_var cell;
  VekBody_var body;
  VekIDftLinkableObject_var object;
  VekMathPoint2D at;
  double radius = 0;
  ASSERT_EQ(S_OK, center->GetReference(cell, body, object, at, radius));
  // The middle follows the point that was moved, while the radius still comes from the circle.
  EXPECT_EQ(VekMathPoint2D(40, 30), at);
  EXPECT_EQ(5, radius);
  EXPECT_EQ(0, axis->GetInvalidState());

  // Lines run on by the same length on paper, whatever the scale.
  float low[2], high[2];
  BoxOf(center).GetCorners(low, high);
  // Middle 40, radius 5 and a run-on of 3 make 48. At scale 2 the same 3 mm on paper are 1.5 in
  // the view, hence 46.5 below.
  EXPECT_FLOAT_EQ(48, high[0]);
  VekIDftView_var(view)->SetScale(2);
  VekISpecObject_var(center)->Build();
  BoxOf(center).GetCorners(low, high);
  EXPECT_FLOAT_EQ(46.5, high[0]);
  // Extensions set by hand are lengths in the view and are not divided by its scale: nothing on
  // the left gives 40 - 5 = 35, and 1 on the right gives 40 + 5 + 1 = 46.
  center->SetExtensions(0, 1, 0, 0);
  BoxOf(center).GetCorners(low, high);
  EXPECT_FLOAT_EQ(35, low[0]);
  EXPECT_FLOAT_EQ(46, high[0]);

  // Without its points a line is to be removed.
  VekISpecObject_var(view)->Remove(a);
  VekISpecObject_var(axis)->Build();
  EXPECT_NE(0, axis->GetInvalidState());
}

TEST_F(DressUp, AViewListsItsElementsByTheirKind) {
  VekI2DPoint_var a = draw->CreatePoint(0, 0), b = draw->CreatePoint(40, 0);
  dressUp->CreateAxisLine(a, b);
  VekIDrwCenterLine_var center = dressUp->CreateCenterLine(a);
  CntrFactCtx context(view, nullptr);
  VekIDrwThread_var thread;
  const VekMathPoint2D middle(5, 5);
  const double radius = 4, threadRadius = 5;
  // There is no face to measure, so middle and both radii are handed over; the pointers may be
  // null where a face gives them.
  ASSERT_EQ(S_OK, VekDrwAxlCtrlThdServices::CreateGenDrwThread(context, nullptr, nullptr, nullptr, 0, &middle,
                                                               &radius, &threadRadius, thread.Receive()));
  VekIDrwBreakS_var edge;
  ASSERT_EQ(S_OK, VekDrwAxlCtrlThdServices::CreateGenDrwBreakS(context, nullptr, nullptr, nullptr, 0, middle,
                                                               {1, 0}, 3, 0.5, 1, 0, false, false, 0,
                                                               edge.Receive()));
  // The break lies one level deeper than an element placed directly in the view, and the view must
  // list it nevertheless.
  EXPECT_TRUE(VekISpecObject_var(edge)->GetFather()->GetFather() == view);

  // A thread counts as a center line too, which makes two of those. Axis line, center line and
  // thread are the three for 3D, and with the break and the two points there are six in all.
  struct {
    const char* what;
    IID iid;
    int count;
  } cases[] = {{"axis lines", VekIDrwAxisLine::ClassId(), 1},
               {"center lines, with the thread", VekIDrwCenterLine::ClassId(), 2},
               {"threads", VekIDrwThread::ClassId(), 1},
               {"breaks", VekIDrwBreakS::ClassId(), 1},
               {"all that stand for something in 3D", VekIDrwDressUp::ClassId(), 3},
               {"everything", VekBaseUnknown::ClassId(), 6}};
  for (const auto& c : cases) {
    VekListValVekBaseUnknown_var found;
    view->ListElements(c.iid, found);
    EXPECT_EQ(c.count, found.Size()) << c.what;
  }

  EXPECT_TRUE(VekDrwAxlCtrlThdServices::IsGenerated(thread));
  EXPECT_FALSE(VekDrwAxlCtrlThdServices::IsGeneratedSR(thread));
  // The center line was drawn by hand on a point, so it does not count as generated.
  EXPECT_FALSE(VekDrwAxlCtrlThdServices::IsGenerated(center));
  EXPECT_TRUE(VekIDrwEltInView_var(thread)->GetView() == view);

  // A break that nothing confirmed during an update is to be removed.
  edge->Open();
  // The values are those it was created with: being confirmed is what counts, not being changed.
  // The second round opens and closes without this call.
  edge->Update(middle, {1, 0}, 3, 0.5);
  edge->Close();
  EXPECT_FALSE(edge->IsToRemove());
  edge->Open();
  edge->Close();
  EXPECT_TRUE(edge->IsToRemove());
}

// ---- Elements that stand for faces of the bracket ----

struct GeneratedDressUp : testing::Test, DrawingFixture {
  // Assembly, shown body and placement each need the one before, so they must stay declared in
  // this order.
  Assembly assembly;
  ShownBody bracket = Show(assembly.bracketPart, assembly.root, assembly.bracket);
  VekMathTransformation placement = [&] {
    VekMathTransformation found;
    bracket.representation->GetTransformation(found);
    return found;
  }();
  // The point is given in the coordinates of the part, before the placement. If the cell picked
  // there is no face, the result is null.
  VekFace* FaceAt(const VekMathPoint& point) const {
    VekListPtrVekCell cells;
    VekPartServices::PickFace(assembly.bracketPart.body, point)->GetCells(cells);
    return dynamic_cast<VekFace*>(cells[1]);
  }
  // Stands in for the generation of a view: it records that this curve is what the view shows of
  // the face.
  void AddItem(const VekIView_var& view, VekFace* face, VekPCurve* curve) const {
    GenerateItem(GenerationOf(view), bracket, curve, {VekBaseUnknown_var(face)});
  }
  // Curves and planes are made in the result container, apart from the features of the drawing.
  VekGeoFactory_var Geometry() const {
    return VekIContainerOfDocument_var(document->GetSpecContainer())->GetResultContainer();
  }
};

TEST_F(GeneratedDressUp, AxisLinesFollowWhatTheViewShowsOfTheirHole) {
  // Seen along Y, a point keeps X as its first coordinate and Z as its second, which is how the
  // curves below are laid out.
  const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  VekIView_var view = AddView(0, 0, "Front", front);
  // The point lies 3.3 beside the axis at (10, 10), so it hits the wall of the hole.
  VekFace* hole = FaceAt({13.3, 10, 5});
  VekMathPoint bottom = placement * VekMathPoint(10, 10, 0), top = placement * VekMathPoint(10, 10, 10);
  VekPlane* plane = Geometry()->CreatePlane(front);
  CntrFactCtx context(view, bracket.representation);
  CntrFactTopoSpecK2 cell(hole, bracket.body);
  VekIDrwAxisLine_var axis;
  // The slanting line handed over is only a start; building the axis replaces it by an upright one
  // in the middle of the hole.
  ASSERT_EQ(S_OK, VekDrwAxlCtrlThdServices::CreateGenDrwAxisLine(
                      context, nullptr, &cell, nullptr, 0,
                      VekMathLine2D(VekMathPoint2D(0, 0), VekMathPoint2D(1, 1)), axis.Receive()));
  VekISpecObject_var(axis)->Build();
  EXPECT_NE(0, axis->GetInvalidState()) << "the view shows nothing of the hole";

  // On the right the line goes on as the edge of another face.
  for (double side : {-3.3, 3.3})
    AddItem(view, hole,
            Geometry()->CreatePLine(VekSurParam(bottom.GetX() + side, bottom.GetZ()),
                                    VekSurParam(top.GetX() + side, top.GetZ() + (side > 0 ? 4 : 0)), plane));
  // The items have to be in the view before the search is set up and the axis built again.
  GenerationOf(view)->InitSearch(0);
  VekISpecObject_var(axis)->Build();
  EXPECT_EQ(0, axis->GetInvalidState());
  VekListVal<VekMathLine2D> lines;
  VekRawColldouble starts, ends;
  ASSERT_EQ(S_OK, axis->GetLines(lines, starts, ends));
  // The line on the left is 10 long and the one on the right 14. The axis must end with the hole,
  // at 10, and not with the longer edge.
  EXPECT_NEAR(10, ends[1], 1e-6);
  // The sides lie 3.3 to the left and to the right, so the middle between them is the axis.
  EXPECT_NEAR(bottom.GetX(), lines[1].GetOrigin().GetX(), 1e-6);
  EXPECT_NEAR(0, lines[1].GetDirection().GetX(), 1e-6);

  // A plane has no axis, and this hole no centre from here.
  VekMathLine2D none;
  int mode = 1;
  VekMathPoint2D center;
  EXPECT_TRUE(FAILED(VekDrwFaceAnalyzer(FaceAt({50, 0, 5}), front, view, bracket.representation, &placement)
                         .GetRelimitedAxis2D(none, mode, 0)));
  EXPECT_TRUE(
      FAILED(VekDrwFaceAnalyzer(hole, front, view, bracket.representation, &placement).GetCenter(center)));
}

TEST_F(GeneratedDressUp, ThreadsAreAsWideAsTheirFeatureSays) {
  VekIView_var view = AddView(0, 0, "Top");
  VekFace* tapped = FaceAt({72 + 4.2, 30, 20});
  VekMathPoint middle = placement * VekMathPoint(72, 30, 0);
  // The analyzer exists before the arcs do and is asked about them later, so it has to look at the
  // view with each question.
  VekDrwFaceAnalyzer analyzer(tapped, {}, view, bracket.representation, &placement);
  double radius = 0, angle = 0;
  ASSERT_EQ(S_OK, analyzer.GetRadius(radius));
  EXPECT_LT(radius, 5);
  VekPlane* plane = Geometry()->CreatePlane(VekMathPlane());
  VekSurParam center(middle.GetX(), middle.GetY());
  for (double start : {0.0, 2.0, 2.0})  // two lie on each other
    AddItem(view, tapped, Geometry()->CreatePCircle(center, radius, start, start + 1.5, plane));
  // As with the axis lines, the search is set up only after the items are there.
  GenerationOf(view)->InitSearch(0);
  EXPECT_EQ(S_OK, analyzer.GetAngle(angle, 0));
  EXPECT_NEAR(1.5, angle, 1e-6);
  EXPECT_EQ(S_OK, analyzer.GetAngle(angle, 1));
  // The arcs span 0 to 1.5 and twice 2 to 3.5. Their sum is 3, not 4.5, as what lies on each other
  // counts once; the question before it yields 1.5, the span of a single arc.
  EXPECT_NEAR(3, angle, 1e-6);

  CntrFactCtx context(view, bracket.representation);
  CntrFactTopoSpecK2 cell(tapped, bracket.body);
  VekIDrwThread_var thread;
  VekISpecObject_var feature = assembly.bracketPart.tappedHole;
  // Middle and radii are left out this time, so they have to come from the face and the feature.
  ASSERT_EQ(S_OK, VekDrwAxlCtrlThdServices::CreateGenDrwThread(context, nullptr, &cell, feature, 0, nullptr,
                                                               nullptr, nullptr, thread.Receive()));
  EXPECT_EQ(0, thread->GetInvalidState());
  // The face itself measured less than 5; the 5 can only come from the feature of the tapped hole.
  EXPECT_EQ(5, VekFields(thread).GetDouble("ThreadRadius"));
  VekBaseUnknown_var linked;
  EXPECT_EQ(S_OK, thread->GetLinkedObject(linked));
  EXPECT_TRUE(linked == feature);
  EXPECT_EQ(4, VekDrwThreadServices::GetLinkType(thread));
}

TEST(ShownLengths, LinesOfCutsTellOnlyWhereTheyBelongToTheFace) {
  // The first number of a point runs along the axis, the second to the side. In the first case the
  // line from -11 passes the face, so the one from 3 to 8 decides. Alone, the same line is cut to
  // the 0 to 8 of the face. Lines on both sides at 3 count in full, from -11 to 50.
  struct {
    const char* name;
    std::vector<ShownLength::Line> lines;
    double from, to;
  } cases[] = {
      {"a bend cuts plate and boss", {{{-11, 1.4}, {8, 1.4}}, {{3, -3.8}, {8, -3.8}}}, 3, 8},
      {"nothing else is seen", {{{-11, 1.4}, {8, 1.4}}}, 0, 8},
      {"a rod that fills its hole is cut lengthwise", {{{-11, -3}, {50, -3}}, {{-11, 3}, {50, 3}}}, -11, 50},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ShownLength shown({{{0, 4.5, 0}, {8, 4.5, 0}}}, 0.35);
    // Whether a line passes the face is asked before it is added, and the answer goes in with it.
    for (const ShownLength::Line& line : c.lines) shown.Add(line, shown.IsPassedBy(line));
    const auto range = shown.Find();
    ASSERT_TRUE(range);
    // Exact comparison works because the ends are taken over from the input and not calculated.
    EXPECT_EQ(range->from, c.from);
    EXPECT_EQ(range->to, c.to);
  }
}

// An axis that is shorter than that would hang in the air.
TEST(ShownLengths, TellHowFarFromTheAxisTheirFaceShows) {
  ShownLength sliver({{{0, 11, 0}, {2, 11, 0}}}, 0.1), rod({{{0, 11, 0}, {2, 11, 0}}}, 0.1);
  sliver.Add({{1.7, -11}, {2, -10.98}}, false);
  // The sliver shows on one side only, and its nearest point is 10.98 away from the axis.
  EXPECT_NEAR(sliver.Find()->beside, 10.98, 0.01);
  rod.Add({{0, -11}, {2, -11}}, false);
  rod.Add({{0, 11}, {2, 11}}, false);
  // The rod shows on both sides, at -11 and 11, so the axis runs between its lines and the
  // distance is 0.
  EXPECT_EQ(rod.Find()->beside, 0);
}

}  // namespace
