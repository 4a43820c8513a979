// Views of views: they stand in line, look where they were told to, and leave nothing behind when refused.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "api/derived_view.h"
#include "api/taken_over.h"
#include "interfaces/view_creation.h"
#include "interfaces/view_request.h"
#include "loading/operator_queries.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/system.h"
#include "platform/sketch/sketches.h"
#include "tests/support/copied_views.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"
#include "view_spec/axis_system.h"
#include "view_spec/plane_motion.h"

namespace {

struct DerivedViewsTest : testing::Test, FrontViewFixture {
  // Views and marks.
  int CountFeatures() const {
    int count = 0;
    for (const VekISpecObject_var& view : sheet->GetViews())
      count += 1 + VekIView_var(view)->GetCallouts().Size();
    return count;
  }
  // Along the X of the front view.
  void MoveProfile(const VekIDftView_var& section, double way) const {
    const VekISpecObject_var viewOperator = VekIGenerSpec_var(section)->GetSection();
    VekListValVekI2DWFGeometry_var lines;
    VekISection_var(viewOperator)->GetSketch()->GetComponents("VekI2DLine", lines);
    for (const VekI2DLine_var line : lines) {
      double start[2], end[2];
      line->GetEndPoints(start, end);
      start[0] += way;
      end[0] += way;
      line->SetEndPoints(start, end);
    }
    VekIView_var(front)->CreateCallout(viewOperator);
  }
  // Along all lines of the front view.
  std::vector<VekMathPoint2D> ListDrawnPoints() const {
    constexpr int kSteps = 200;
    std::vector<VekMathPoint2D> drawn;
    for (const IDMCurve2D_var curve : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
      double start = 0, end = 0, at[2];
      EXPECT_EQ(curve->GetParamRange(&start, &end), S_OK);
      for (int i = 0; i <= kSteps; ++i) {
        const double parameter = start + (end - start) * i / kSteps;
        curve->EvalPoints(1, &parameter, at);
        drawn.emplace_back(at[0], at[1]);
      }
    }
    return drawn;
  }
  // Of the last mark, which stands at x; `shift` is how far breaks have moved it.
  void ExpectRoomForLetters(double x, const std::vector<VekMathPoint2D>& drawn,
                            const VekMathVector2D& shift = {}) const {
    constexpr double kFarthest = 60;  // on paper
    const VekListValVekISpecObject_var callouts = VekIView_var(front)->GetCallouts();
    const VekIDrwCallout_var mark = callouts[callouts.Size()];
    ASSERT_TRUE(mark->GetText1());
    for (const VekIDrwText_var letter : {mark->GetText1(), mark->GetText2()}) {
      if (!letter) continue;
      VekMathPoint2D corners[4];
      letter->GetBoundingBox(corners);
      const VekMathBox2D box(corners[0] + shift, corners[3] + shift);
      EXPECT_TRUE(std::none_of(drawn.begin(), drawn.end(),
                               [&](const VekMathPoint2D& point) { return box.Contains(point); }));
      VekMathBox2D near({x - 8, 2}, {x + 8, 30});
      near.Inflate(kFarthest / VekGetScaleOnPaper(front));
      EXPECT_TRUE(near.Contains(corners[0])) << "too far off";
    }
  }
};

}  // namespace

TEST_F(DerivedViewsTest, AuxiliaryViewsStandInLineWithTheirParent) {
  for (const double turn : {0.0, VekPI / 6})
    for (const double angle : {0.0, 35.0, 90.0, 200.0}) {
      SCOPED_TRACE(testing::Message() << angle << " degrees, beside a view turned by " << turn);
      front->SetAngle(turn);
      const double inView = angle * VekPI / 180, onSheet = inView + turn;
      const VekMathVector sight(std::cos(inView), 0, std::sin(inView));
      const VekMathVector2D line(std::cos(onSheet), std::sin(onSheet)), across(-line.GetY(), line.GetX());
      VekIDftView_var view;
      ASSERT_EQ(views->CreateProjectionView(100 + 300 * line.GetX() + 7, 100 + 300 * line.GetY(), sight,
                                            front, view.Receive(), "", 1, nullptr, nullptr, 4),
                S_OK);
      const VekMathPlane plane = VekIGenerSpec_var(view)->GetProjectionPlane();
      EXPECT_NEAR(plane.GetNormal() * sight, -1, 1e-9) << "one looks in the direction of the sight";
      for (const VekMathPoint& point : {VekMathPoint(), VekMathPoint(90, 10, 40)})
        EXPECT_NEAR((OnSheet(view, point) - OnSheet(front, point)) * across, 0, 1e-6);
      // First angle: what was nearer to the eye lies farther from the parent.
      EXPECT_GT((OnSheet(view, {0, -10, 0}) - OnSheet(view, {0, 10, 0})) * line, 1);
      EXPECT_GT(CountLines(view), 10);
      EXPECT_EQ(VekIView_var(front)->GetCallouts().Size() > 0, true);
    }
}

// Programs often make all views first, and then update them.
TEST_F(DerivedViewsTest, AuxiliaryViewsAreMarkedHalfWayToTheirParent) {
  const VekHandle<VekDftGenViewProperties> annotated = new VekDftGenViewProperties;
  annotated->SetAnnCalloutGenerationMode(true);  // which this host does not have
  for (const bool isUpdated : {true, false}) {
    SCOPED_TRACE(isUpdated ? "updated before" : "updated later");
    const VekIDftView_var parent = NewView(100, 100, Front(), false, isUpdated);
    VekIDftView_var view;
    views->CreateProjectionView(400, 100, {1, 0, 0}, parent, view.Receive(), "", 0, annotated, nullptr, 4);
    VekGetGenerated<VekIDftGenViewUpdate>(parent)->UpdateView(1);
    EXPECT_EQ(VekIView_var(parent)->GetCallouts().Size(), 1);
    VekMathPoint line[2];
    VekMathVector sight;
    VekIProjection_var(VekIGenerSpec_var(view)->GetProjection())->GetProfile(line, sight);
    EXPECT_LT((OnSheet(parent, line[0]) + (OnSheet(parent, line[1]) - OnSheet(parent, line[0])) * 0.5)
                  .DistanceTo({250, 100}),
              0.1);
  }
}

TEST_F(DerivedViewsTest, DetailsShowASpotOfTheirParent) {
  VekIDftView_var round, square;
  ASSERT_EQ(
      views->CreateDetailViewFromCircle(300, 100, 0, {10, 5}, 12, front, round.Receive(), "", 1, nullptr, 4),
      S_OK);
  ASSERT_EQ(views->CreateDetailViewFromPolygon(300, 200, 0, {{0, 0}, {30, 0}, {30, 20}, {0, 20}}, front,
                                               square.Receive(), "", 1, nullptr, 4),
            S_OK);
  for (const VekIDftView_var& view : {round, square}) {
    EXPECT_GT(CountLines(view), 3);
    EXPECT_LT(CountLines(view), CountLines(front));
    EXPECT_TRUE(VekIGenerSpec_var(view)->GetDetail());
    double x = 0, y = 0;
    view->GetPosition(x, y);
    EXPECT_EQ(x, 300);
  }
  EXPECT_EQ(VekIView_var(front)->GetCallouts().Size(), 2);
}

TEST_F(DerivedViewsTest, LettersOfMarksStandWhereTheirParentShowsNothing) {
  const std::vector<VekMathPoint2D> drawn = ListDrawnPoints();
  for (const double scale : {0.1, 1.0, 5.0})
    for (const bool isDetail : {false, true})
      for (double x = 3; x < 140; x += 17) {
        SCOPED_TRACE(testing::Message()
                     << (isDetail ? "detail" : "section") << " at " << x << ", scale " << scale);
        front->SetScale(scale);
        VekIDftView_var view;
        isDetail ? views->CreateDetailViewFromCircle(300, 100, 0, {x, 16}, 8, front, view.Receive(), "", 0,
                                                     nullptr, 0)
                 : views->CreateSectionView(300, 100, 0, {{x, 2}, {x, 30}}, {1, 0, 0}, front, view.Receive(),
                                            "", 0, nullptr, 0);
        ExpectRoomForLetters(x, drawn);
        if (!isDetail) {
          MoveProfile(view, 4);
          ExpectRoomForLetters(x + 4, drawn);
        }
        front->SetScale(scale * 3);
        ExpectRoomForLetters(x, drawn);
        VekDibProtectedServices::DeleteSpecAndConnection(VekIView_var(front)->GetCallouts()[1]);
      }
}

TEST_F(DerivedViewsTest, LettersOfMarksStandOffTheGapOfABreak) {
  constexpr double kFrom = 60, kTo = 90;
  ASSERT_EQ(
      VekGetGenerated<VekIDftGenViewModification>(front)->AddBreak({kFrom, 0}, {kTo, 0}, 0, true, false),
      S_OK);
  std::vector<VekMathPoint2D> drawn = ListDrawnPoints();
  VekMathPoint2D start, end;
  GetPointInBrokenView(front, {kFrom, 0}, start);
  GetPointInBrokenView(front, {kTo, 0}, end);
  ASSERT_GT(end.GetX(), start.GetX() + 1);
  for (double x = start.GetX(); x <= end.GetX(); x += 0.5)
    for (double y = -50; y <= 90; y += 0.5) drawn.emplace_back(x, y);
  for (double x : {kFrom - 9, kFrom - 4, kFrom - 1, kTo + 1, kTo + 4}) {
    SCOPED_TRACE(x);
    VekIDftView_var view;
    const VekMathPoint2D low(x, -20), high(x, 60);
    VekMathPoint2D shown;
    GetPointInBrokenView(front, low, shown);
    views->CreateSectionView(300, 100, 0, {low, high}, {x < kFrom ? 1.0 : -1.0, 0, 0}, front, view.Receive(),
                             "", 0, nullptr, 0);
    ExpectRoomForLetters(x, drawn, shown - low);
  }
}

TEST_F(DerivedViewsTest, SectionsStandInLineWithTheirParent) {
  // In the front view: upright, slanting, stepped, with a point given twice, and angled.
  struct {
    int mode, type;
    VekListVal<VekMathPoint2D> profile;
    VekMathVector sight;
  } cases[] = {{0, 9, {{70, -10}, {70, 60}}, {1, 0, 0}},
               {1, 10, {{70, -10}, {70, 60}}, {-1, 0, 0}},
               {0, 9, {{20, -10}, {120, 40}}, {-1, 0, 2}},
               {0, 9, {{50, -10}, {50, 10}, {80, 10}, {80, 60}}, {1, 0, 0}},
               {0, 9, {{-10, 10}, {-10, 10}, {150, 10}}, {0, 0, 1}},
               {2, 9, {{-10, 10}, {70, 10}, {110, 50}}, {0, 0, 1}}};
  for (const double turn : {0.0, VekPI / 6})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << "mode " << c.mode << ", " << c.profile.Size()
                                      << " points, beside a view turned by " << turn);
      front->SetAngle(turn);
      VekIDftView_var view;
      ASSERT_EQ(views->CreateSectionView(400, 250, c.mode, c.profile, c.sight, front, view.Receive(), "", 1,
                                         nullptr, 4),
                S_OK);
      EXPECT_EQ(VekIView_var(view)->GetViewType(), c.type);
      EXPECT_GT(CountLines(view), 4);
      const VekMathPlane plane = VekIGenerSpec_var(view)->GetProjectionPlane();
      EXPECT_NEAR(plane.GetNormal() * VekMathDirection(c.sight), -1, 1e-9);
      const VekMathPoint2D second = c.profile[c.profile[1].DistanceTo(c.profile[2]) > 0 ? 2 : 3];
      const VekMathPoint start(c.profile[1].GetX(), 0, c.profile[1].GetY()),
          end(second.GetX(), 0, second.GetY());
      const VekMathVector2D along = OnSheet(front, end) - OnSheet(front, start);
      for (const VekMathPoint& point : {start, end})
        EXPECT_NEAR((OnSheet(view, point) - OnSheet(front, point)) * along, 0, 1e-6);
    }
  EXPECT_EQ(VekIView_var(front)->GetCallouts().Size(), 12);
}

TEST_F(DerivedViewsTest, DetailsOfASectionFollowItsCut) {
  VekIDftView_var section, detail;
  views->CreateSectionView(400, 250, 0, {{70, -10}, {70, 60}}, {1, 0, 0}, front, section.Receive(), "", 1,
                           nullptr, 4);
  ASSERT_EQ(views->CreateDetailViewFromCircle(300, 100, 0, {-20, 10}, 12, section, detail.Receive(), "", 1,
                                              nullptr, 4),
            S_OK);
  const VekISection_var cut = VekIGenerSpec_var(section)->GetSection(),
                        ofDetail = VekIGenerSpec_var(detail)->GetSection();
  EXPECT_GT(CountLines(detail), 2);
  VekListValVekI2DWFGeometry_var lines;
  cut->GetSketch()->GetComponents("VekI2DLine", lines);
  double start[] = {66, -10}, end[] = {74, 60};
  VekI2DLine_var(lines[1])->SetEndPoints(start, end);
  VekGetGenerated<VekIDftGenViewUpdate>(section)->UpdateView(1);
  EXPECT_FALSE(IsUpToDate(detail));
  VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(1);

  const SectionProfile now = ReadSectionProfile(cut), shown = ReadSectionProfile(ofDetail);
  ASSERT_EQ(shown.segments.size(), 1u);
  EXPECT_LT(shown.segments[0].start.DistanceTo(now.segments[0].start), 1e-6);
  EXPECT_LT(shown.segments[0].end.DistanceTo(now.segments[0].end), 1e-6);
  const VekIDetail_var frame = VekIGenerSpec_var(detail)->GetDetail();
  const VekMathPlane plane = VekIGenerSpec_var(section)->GetProjectionPlane();
  EXPECT_TRUE(LookAlike(plane, VekIGenerSpec_var(frame->GetSketch())->GetProjectionPlane()))
      << "else it shows red";
  EXPECT_TRUE(LookAlike(plane, VekIGenerSpec_var(detail)->GetProjectionPlane()));
  EXPECT_GT(CountLines(detail), 0);
  EXPECT_TRUE(IsUpToDate(detail));
}

TEST_F(DerivedViewsTest, QuickDetailsKeepTheirFrameWhenTheirParentGetsAnotherOrigin) {
  constexpr double kRadius = 12;
  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 100, 1, {20, 5}, kRadius, front, detail.Receive(), "", 1, nullptr,
                                    4);
  SetAxisSystemOrigin(front, {30, 0, 7});
  for (const VekIDftView_var& view : {front, detail})
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  VekMathBox2D shown;
  ASSERT_EQ(VekGetGenerated<VekIHlrView>(detail)->GetBox2D(&shown), S_OK);
  EXPECT_NEAR(shown.GetXMax() - shown.GetXMin(), 2 * kRadius, 1e-3);
  EXPECT_NEAR(shown.GetYMax() - shown.GetYMin(), 2 * kRadius, 1e-3);
}

// Where they stand depends on what their parent shows, or will show once it is updated.
TEST(ReopenedViews, StayInPlaceWhenTheModelOfTheirWaitingParentChanged) {
  const SavedFiles path("waiting parent");
  const auto find = [](const VekISheet_var& sheet) {
    for (const VekIView_var view : sheet->GetViews())
      if (VekIGenerSpec_var parameters = view; parameters && parameters->GetProjection()) return view;
    return VekIView_var();
  };
  VekMathPoint2D before;
  {
    Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const VekIDftGenViewFactory_var views = drawing.sheet;
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(product.root, link.Receive());
    sources->Add(0, link);
    VekIDftView_var parent, view;
    views->CreateFrontView(100, 100, FrontViewFixture::Front(), sources, parent.Receive(), "", 0, nullptr, 0);
    views->CreateProjectionView(300, 100, {1, 0, 0}, parent, view.Receive(), "", 1, nullptr, nullptr, 4);
    before = FrontViewFixture::OnSheet(view, {});
    bracket.document->Save(path("bracket"));
    product.document->Save(path("product"));
    drawing.document->Save(path("drawing"));
    VekFields(bracket.plate).SetDouble("Length", 50);
    bracket.Update();
    bracket.document->Save(path("bracket"));
  }
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const VekIView_var view = find(VekGetDrawing(drawing)->GetSheets()[1]);
  ASSERT_TRUE(view);
  EXPECT_LT(FrontViewFixture::OnSheet(view, {}).DistanceTo(before), 1e-6);
}

// They turn out like those that are made so, whatever they showed before.
TEST_F(DerivedViewsTest, AViewThatIsThereBecomesADerivedOne) {
  const VekMathVector sight(1, 0, 0);
  const VekListVal<VekMathPoint2D> across = {{70, -10}, {70, 60}},
                                   frame = {{0, 0}, {30, 0}, {30, 20}, {0, 20}};
  for (const int type : {VekDrwProjectionView, VekDrwSectionView, VekDrwSectionCut, VekDrwDetailView}) {
    SCOPED_TRACE(type);
    const bool isDetail = type == VekDrwDetailView;
    const int mode = type == VekDrwSectionCut, mask = VekDrwTakeSettings;
    VekIDftView_var made;
    if (isDetail)
      views->CreateDetailViewFromPolygon(300, 100, 0, frame, front, made.Receive(), "", 1, nullptr, mask);
    else if (type == VekDrwProjectionView)
      views->CreateProjectionView(300, 100, sight, front, made.Receive(), "", 1, nullptr, nullptr, mask);
    else
      views->CreateSectionView(300, 100, mode, across, sight, front, made.Receive(), "", 1, nullptr, mask);

    const VekIDftView_var view =
        NewView(300, 100, {VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(1, 0, 0)});
    const int marks = VekIView_var(front)->GetCallouts().Size();
    const ReferenceView reference(front);
    NewProfile profile(sheet, reference);
    ASSERT_EQ(profile.DrawLines(isDetail ? frame : across, isDetail), S_OK);
    const DerivedView derived = isDetail                       ? DetailOf(front, profile, 0, false, mask)
                                : type == VekDrwProjectionView ? ProjectionOf(front, profile, sight, mask)
                                                               : SectionOf(front, profile, mode, sight, mask);
    ASSERT_EQ(DeriveView(view, reference, derived), S_OK);
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    EXPECT_EQ(VekIView_var(view)->GetViewType(), type);
    EXPECT_TRUE(LookAlike(VekIGenerSpec_var(view)->GetProjectionPlane(),
                          VekIGenerSpec_var(made)->GetProjectionPlane()));
    EXPECT_EQ(CountLines(view), CountLines(made));
    EXPECT_EQ(VekIView_var(front)->GetCallouts().Size(), marks + 1);
  }
}

// From z = 20 down: the base plate ends at 12.
TEST_F(DerivedViewsTest, SectionsMayEndAtADepth) {
  VekIDftIternalGenViewFactory_var own = sheet;
  for (const bool hasDepth : {false, true}) {
    SCOPED_TRACE(hasDepth);
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1}, start[] = {-10, 20},
                 end[] = {150, 20};
    VekISketch_var sketch = VekISketchFactory_var(sheet)->CreateSketch(origin, u, v);
    VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    VekIDftView_var view;
    ASSERT_EQ(own->CreateSectionViewWithDepth({100, 300}, 0, sketch, nullptr, {0, 0, -1}, front,
                                              view.Receive(), "", 4, true, nullptr, hasDepth),
              S_OK);
    EXPECT_EQ(VekFields(VekIGenerSpec_var(view)->GetSection()).IsSet("SectionDepth"), hasDepth);
    VekMathBox2D shown;
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList())
      shown.AddBox(item->Get2DBox());
    EXPECT_NEAR(shown.GetXMax() - shown.GetXMin(), hasDepth ? 100 : 140, 0.01);
  }
}

TEST_F(DerivedViewsTest, UnfoldedViewsShowTheOtherSides) {
  struct {
    int side;
    VekMathVector sight;
    int type, typeFromThere;  // of the view, and of the next one on the same side of it
  } cases[] = {{2, {1, 0, 0}, 2, 6},
               {3, {-1, 0, 0}, 3, 6},
               {4, {0, 0, -1}, 4, 6},
               {5, {0, 0, 1}, 5, 6},
               {6, {0, -1, 0}, 6, 7}};
  for (const double turn : {0.0, VekPI / 2})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << "side " << c.side << " of a view turned by " << turn);
      front->SetAngle(turn);
      VekIDftView_var view, next;
      ASSERT_EQ(
          views->CreateUnfoldedViewFromReference(400, 300, c.side, front, view.Receive(), "", 1, nullptr, 4),
          S_OK);
      EXPECT_EQ(VekIView_var(view)->GetViewType(), c.type);
      EXPECT_GT(CountLines(view), 10);
      const VekMathVector right = Front().GetFirstDirection(), up = Front().GetSecondDirection();
      // Where the front view is turned, so is the box around it.
      const VekMathVector sight = turn ? right * (c.sight * up) - up * (c.sight * right) +
                                             Front().GetNormal() * (c.sight * Front().GetNormal())
                                       : c.sight;
      EXPECT_NEAR(VekIGenerSpec_var(view)->GetProjectionPlane().GetNormal() * sight, -1, 1e-9);
      for (const VekMathPoint& point : {VekMathPoint(), VekMathPoint(90, 10, 40)}) {
        const VekMathVector2D way = OnSheet(view, point) - OnSheet(front, point);
        const double off = c.side < 4 ? way.GetY() : way.GetX();
        EXPECT_TRUE(c.side == 6 || std::abs(off) < 1e-6) << off;
      }
      ASSERT_EQ(views->CreateUnfoldedViewFromReference(0, 0, c.side, view, next.Receive(), "", 0, nullptr, 4),
                S_OK);
      EXPECT_EQ(VekIView_var(next)->GetViewType(), c.typeFromThere);
    }
  VekIDftView_var view;
  for (int side : {1, 7})
    EXPECT_EQ(views->CreateUnfoldedViewFromReference(0, 0, side, front, view.Receive(), "", 0, nullptr, 4),
              E_INVALIDARG);
}

TEST_F(DerivedViewsTest, CopiesFollowTheCopyOfTheirParentAndNobodyElse) {
  front->SetScale(0.5);
  std::vector<VekIDftView_var> originals(5, front);
  views->CreateDetailViewFromCircle(300, 100, 0, {10, 5}, 12, front, originals[1].Receive(), "", 0, nullptr,
                                    4);
  views->CreateSectionView(400, 250, 0, {{70, -10}, {70, 60}}, {1, 0, 0}, front, originals[2].Receive(), "",
                           0, nullptr, 4);
  views->CreateProjectionView(0, 0, {1, 0, 0}, front, originals[3].Receive(), "", 0, nullptr, nullptr, 4);
  views->CreateUnfoldedViewFromReference(250, 100, VekDrwLeftView, front, originals[4].Receive(), "", 0,
                                         nullptr, 4);
  const std::vector<VekIDftView_var> copies = Copy(*this, originals), alone = Copy(*this, {front});
  ASSERT_EQ(copies.size(), originals.size());
  ASSERT_EQ(alone.size(), 1u);
  EXPECT_EQ(VekIView_var(alone[0])->GetCallouts().Size(), 0) << "they would mark the views of the original";

  const auto planeOf = [](const VekIDftView_var& view) {
    return VekIGenerSpec_var(view)->GetProjectionPlane();
  };
  const VekMathPlane side({}, VekMathVector(0, 0, 1), VekMathVector(0, 1, 0));
  std::vector<VekMathPlane> before;
  for (const VekIDftView_var& view : originals) before.push_back(planeOf(view));
  for (const VekIDftView_var& parent : {copies[0], alone[0]})
    VekGetGenerated<VekIDftGenViewModification>(parent)->ChangeProjectionPlane(side, false, false);
  for (std::size_t i = 0; i < originals.size(); ++i)
    EXPECT_TRUE(LookAlike(planeOf(originals[i]), before[i])) << "view " << i;
  VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(side, false, false);
  double x = 0, y = 0, firstX = 0, firstY = 0;
  for (std::size_t i = 0; i < originals.size(); ++i) {
    SCOPED_TRACE(testing::Message() << "view " << i);
    EXPECT_TRUE(LookAlike(planeOf(copies[i]), planeOf(originals[i])));
    EXPECT_EQ(VekGetScaleOnPaper(copies[i]), VekGetScaleOnPaper(originals[i]));
    VekFindViewMakeUp(originals[i])->GetPosition(x, y);
    double copyX = 0, copyY = 0;
    VekFindViewMakeUp(copies[i])->GetPosition(copyX, copyY);
    if (i == 0) {
      firstX = copyX - x;
      firstY = copyY - y;
    }
    EXPECT_NE(firstX, 0) << "it lies beside its source";
    EXPECT_NEAR(copyX - x, firstX, 1e-9);
    EXPECT_NEAR(copyY - y, firstY, 1e-9);
  }
}

TEST_F(DerivedViewsTest, RefusedViewsLeaveNothingBehind) {
  const int before = CountFeatures();
  VekIDftView_var view;
  auto project = [&](const VekMathVector& sight, VekIDftView* from) {
    return views->CreateProjectionView(0, 0, sight, from, view.Receive(), "", 0, nullptr, nullptr, 4);
  };
  EXPECT_EQ(project({0, 1, 0}, front), E_FAIL) << "straight at the eye";
  EXPECT_EQ(project({1, 0, 0}, nullptr), E_INVALIDARG);
  EXPECT_EQ(project({std::numeric_limits<double>::infinity(), 0, 0}, front), E_FAIL);
  EXPECT_EQ(views->CreateProjectionView(std::nan(""), 0, {1, 0, 0}, front, view.Receive(), "", 0, nullptr,
                                        nullptr, 4),
            E_INVALIDARG)
      << "it would lie nowhere";
  const VekMathPoint2D nowhere(std::nan(""), 0);
  EXPECT_EQ(views->CreateProjectionView(0, 0, {1, 0, 0}, front, view.Receive(), "", 0, nullptr, &nowhere, 4),
            E_INVALIDARG)
      << "and so would its mark";
  auto enlarge = [&](int kind, double radius) {
    return views->CreateDetailViewFromCircle(0, 0, kind, {}, radius, front, view.Receive(), "", 0, nullptr,
                                             4);
  };
  EXPECT_EQ(enlarge(0, 0), E_INVALIDARG);
  EXPECT_EQ(enlarge(0, 1e-9), E_FAIL) << "it encloses nothing";
  EXPECT_EQ(enlarge(2, 5), E_INVALIDARG);
  auto outline = [&](int kind, const VekListVal<VekMathPoint2D>& corners) {
    return views->CreateDetailViewFromPolygon(0, 0, kind, corners, front, view.Receive(), "", 0, nullptr, 4);
  };
  EXPECT_EQ(outline(0, {{0, 0}, {9, 0}}), E_INVALIDARG);
  EXPECT_EQ(outline(0, {{0, 0}, {10, 0}, {20, 0}}), E_FAIL) << "there and back";
  EXPECT_EQ(outline(0, {{0, 0}, {30, 20}, {30, 0}, {0, 20}}), E_FAIL) << "it crosses itself";
  auto cut = [&](int mode, const VekListVal<VekMathPoint2D>& profile) {
    return views->CreateSectionView(0, 0, mode, profile, {0, 0, 1}, front, view.Receive(), "", 0, nullptr, 4);
  };
  EXPECT_EQ(cut(0, {{0, 0}}), E_INVALIDARG);
  EXPECT_EQ(cut(4, {{0, 0}, {9, 0}}), E_INVALIDARG);
  EXPECT_EQ(cut(0, {{0, 0}, {0, 0}}), E_FAIL) << "it has no length";
  VekTakeErrorLog();
  EXPECT_EQ(cut(0, {{0, 0}, {9, 0}, {12, 9}}), E_FAIL) << "an angle, for a section that does not unfold";
  EXPECT_THAT(VekTakeErrorLog(), testing::ElementsAre(testing::HasSubstr("make an aligned section of it")));
  EXPECT_FALSE(view);
  EXPECT_EQ(CountFeatures(), before);
}

TEST_F(DerivedViewsTest, DeletedViewsTakeTheirMarksAlong) {
  VekIDftView_var derived[3];
  views->CreateProjectionView(400, 100, {1, 0, 0}, front, derived[0].Receive(), "", 0, nullptr, nullptr, 4);
  views->CreateDetailViewFromCircle(300, 100, 1, {10, 5}, 12, front, derived[1].Receive(), "", 0, nullptr, 4);
  views->CreateSectionView(400, 250, 0, {{70, -10}, {70, 60}}, {1, 0, 0}, front, derived[2].Receive(), "", 0,
                           nullptr, 4);
  for (int left = 3; left > 0; --left) {
    EXPECT_EQ(VekIView_var(front)->GetCallouts().Size(), left);
    VekUndoManager::Begin("Delete");
    VekDibProtectedServices::DeleteSpecAndConnection(VekFindViewMakeUp(derived[left - 1]));
    VekUndoManager::Commit();
  }
  EXPECT_EQ(CountFeatures(), sheet->GetViews().Size());
  for (int i = 0; i < 3; ++i) EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(VekIView_var(front)->GetCallouts().Size(), 3);
}

TEST_F(DerivedViewsTest, LookingAtAViewWithoutContentLeavesUndo) {
  for (const bool update : {false, true}) {
    SCOPED_TRACE(update ? "beside the model" : "not updated yet");
    VekIDftView_var view;
    VekUndoManager::Begin("Detail");
    views->CreateDetailViewFromCircle(300, 100, 0, {10, 500}, 12, front, view.Receive(), "", update, nullptr,
                                      4);
    VekUndoManager::Commit();
    VekMathBox2D drawn;
    VekMathBox shown;
    VekGetGenerated<VekIHlrView>(view)->GetBox2D(&drawn);
    EXPECT_EQ(VekGetGenerated<VekIHlrView>(view)->GetBox3D(&shown), S_OK);
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  }
}

TEST_F(DerivedViewsTest, BreaksAreHandedOnWhereTheyAreSeen) {
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1}, along[] = {1, 0};
  VekISketch_var sketch = VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
  auto line = [&](double x) {
    const double start[] = {x, -9}, end[] = {x, 9};
    return VekListValVekISpecObject_var{
        VekISpecObject_var(VekI2DWFFactory_var(sketch)->CreateLine(start, end))};
  };
  ASSERT_EQ(VekIGenerSpec_var(front)->CreateBreak(sketch, along, line(50), line(80)), S_OK);
  auto* settings = VekSettingRepository::GetRepository("DraftingOptions");
  settings->WriteSetting("GenPropagation", 1);
  for (const auto& [sight, isSeen] :
       {std::pair(VekMathVector(0, 0, -1), true), {VekMathVector(1, 0, 0), false}}) {
    VekIDftView_var view;
    ASSERT_EQ(views->CreateProjectionView(0, 0, sight, front, view.Receive(), "", 0, nullptr, nullptr, 0),
              S_OK);
    const BreaksRequest breaks = ReadBreaks(VekIGenerSpec_var(view)->GetBreakView());
    ASSERT_EQ(breaks.breaks.size(), isSeen ? 1u : 0u);
    if (!isSeen) continue;
    // The same band of the model, across all of it.
    VekMathPoint first, second;
    const VekDftGenCoordConvertor convertor(view);
    convertor.ViewToSpace(breaks.breaks[0].first.front(), first);
    convertor.ViewToSpace(breaks.breaks[0].first.back(), second);
    EXPECT_NEAR(first.GetX(), 50, 1e-9);
    EXPECT_NEAR(second.GetX(), 50, 1e-9);
    EXPECT_NEAR(std::abs(first.GetY() - second.GetY()), 100, 1);
  }
  settings->RemoveSetting("GenPropagation");
}

// The view is turned in its plane, and back on the sheet.
TEST_F(DerivedViewsTest, ViewsThatFollowTheirProfileStandInLineToo) {
  auto* settings = VekSettingRepository::GetRepository("DraftingOptions");
  settings->WriteSetting("ViewOrientation", 1);
  const double angle = 0.6;
  const VekMathVector2D across(-std::sin(angle), std::cos(angle));
  VekIDftView_var view;
  ASSERT_EQ(views->CreateProjectionView(400, 300, {std::cos(angle), 0, std::sin(angle)}, front,
                                        view.Receive(), "", 1, nullptr, nullptr, 4),
            S_OK);
  settings->RemoveSetting("ViewOrientation");
  double turned = 0;
  view->GetAngle(turned);
  EXPECT_GT(std::abs(turned), 0.1);
  for (const VekMathPoint& point : {VekMathPoint(), VekMathPoint(90, 10, 40)})
    EXPECT_NEAR((OnSheet(view, point) - OnSheet(front, point)) * across, 0, 1e-6);
}

TEST_F(DerivedViewsTest, UpdatesLeaveNothingBehind) {
  VekIDftView_var detail, section;
  views->CreateDetailViewFromCircle(300, 100, 0, {10, 5}, 12, front, detail.Receive(), "", 1, nullptr, 4);
  views->CreateSectionView(400, 250, 0, {{70, -10}, {70, 60}}, {1, 0, 0}, front, section.Receive(), "", 1,
                           nullptr, 4);
  const VekIContainer_var container = document->GetSpecContainer();
  auto countMembers = [&] { return container->ListMembersHere(VekISpecObject::ClassName()).Size(); };
  auto countCutLines = [&] {
    VekListValVekIDrawItem_var lines;
    ListItemsOfOperators(section, VekDftSectionBit, lines);
    return lines.Size();
  };
  const int before = countMembers(), cut = countCutLines();
  EXPECT_GT(cut, 4);
  VekUndoManager::Begin("Update");
  for (const VekIDftView_var& view : {detail, section})
    for (int i = 0; i < 2; ++i) VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
  VekUndoManager::Commit();
  EXPECT_EQ(countMembers(), before);
  EXPECT_EQ(countCutLines(), cut);
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(countCutLines(), cut);
}
