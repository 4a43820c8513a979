// Views of views: they stand in line, look where they were told to, and leave nothing behind when refused.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/fields.h"
#include "tests/support/drawings.h"

namespace {

struct DerivedViewsTest : testing::Test, DrawingFixture {
  DerivedViewsTest() {
    VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(assembly.root, link.Receive());
    sources->Add(0, link);
    const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    views->CreateFrontView(100, 100, front, sources, parent.Receive(), "", 1, nullptr, 0);
  }
  static VekMathPoint2D OnSheet(const VekIDftView_var& view, const VekMathPoint& point) {
    const VekDftGenCoordConvertor convertor(view);
    VekMathPoint2D inView;
    double x = 0, y = 0;
    convertor.SpaceToView(point, inView);
    convertor.ViewToSheet(inView.GetX(), inView.GetY(), x, y);
    return {x, y};
  }
  static int CountLines(const VekIDftView_var& view) {
    VekIHlrView_var feature;
    view->GetGenView(VekIHlrView::ClassId(), feature.ReceiveAny());
    return feature->GetDrawItemList().Size();
  }
  // Of views, marks and all else in the drawing.
  int CountFeatures() const {
    int count = 0;
    for (const VekISpecObject_var& view : sheet->GetViews())
      count += 1 + VekIView_var(view)->GetCallouts().Size();
    return count;
  }

  Assembly assembly;
  VekIDftGenViewFactory_var views = sheet;
  VekIDftView_var parent;
};

}  // namespace

TEST_F(DerivedViewsTest, AuxiliaryViewsStandInLineWithTheirParent) {
  for (const double turn : {0.0, VekPI / 6})
    for (const double angle : {0.0, 35.0, 90.0, 200.0}) {
      SCOPED_TRACE(testing::Message() << angle << " degrees, beside a view turned by " << turn);
      parent->SetAngle(turn);
      const double inView = angle * VekPI / 180, onSheet = inView + turn;
      const VekMathVector sight(std::cos(inView), 0, std::sin(inView));
      const VekMathVector2D line(std::cos(onSheet), std::sin(onSheet)), across(-line.GetY(), line.GetX());
      VekIDftView_var view;
      ASSERT_EQ(views->CreateProjectionView(100 + 300 * line.GetX() + 7, 100 + 300 * line.GetY(), sight,
                                            parent, view.Receive(), "", 1, nullptr, nullptr, 4),
                S_OK);
      const VekMathPlane plane = VekIGenerSpec_var(view)->GetProjectionPlane();
      EXPECT_NEAR(plane.GetNormal() * sight, -1, 1e-9) << "one looks in the direction of the sight";
      for (const VekMathPoint& point : {VekMathPoint(), VekMathPoint(90, 10, 40)})
        EXPECT_NEAR((OnSheet(view, point) - OnSheet(parent, point)) * across, 0, 1e-6);
      // First angle: what was nearer to the eye lies farther from the parent.
      EXPECT_GT((OnSheet(view, {0, -10, 0}) - OnSheet(view, {0, 10, 0})) * line, 1);
      EXPECT_GT(CountLines(view), 10);
      EXPECT_EQ(VekIView_var(parent)->GetCallouts().Size() > 0, true);
    }
}

TEST_F(DerivedViewsTest, DetailsShowASpotOfTheirParent) {
  VekIDftView_var round, square;
  ASSERT_EQ(
      views->CreateDetailViewFromCircle(300, 100, 0, {10, 5}, 12, parent, round.Receive(), "", 1, nullptr, 4),
      S_OK);
  ASSERT_EQ(views->CreateDetailViewFromPolygon(300, 200, 0, {{0, 0}, {30, 0}, {30, 20}, {0, 20}}, parent,
                                               square.Receive(), "", 1, nullptr, 4),
            S_OK);
  for (const VekIDftView_var& view : {round, square}) {
    EXPECT_GT(CountLines(view), 3);
    EXPECT_LT(CountLines(view), CountLines(parent));
    EXPECT_TRUE(VekIGenerSpec_var(view)->GetDetail());
    double x = 0, y = 0;
    view->GetPosition(x, y);
    EXPECT_EQ(x, 300);
  }
  EXPECT_EQ(VekIView_var(parent)->GetCallouts().Size(), 2);
}

TEST_F(DerivedViewsTest, RefusedViewsLeaveNothingBehind) {
  const int before = CountFeatures();
  VekIDftView_var view;
  auto project = [&](const VekMathVector& sight, VekIDftView* from) {
    return views->CreateProjectionView(0, 0, sight, from, view.Receive(), "", 0, nullptr, nullptr, 4);
  };
  EXPECT_EQ(project({0, 1, 0}, parent), E_FAIL) << "straight at the eye";
  EXPECT_EQ(project({1, 0, 0}, nullptr), E_INVALIDARG);
  auto enlarge = [&](int kind, double radius) {
    return views->CreateDetailViewFromCircle(0, 0, kind, {}, radius, parent, view.Receive(), "", 0, nullptr,
                                             4);
  };
  EXPECT_EQ(enlarge(0, 0), E_INVALIDARG);
  EXPECT_EQ(enlarge(2, 5), E_INVALIDARG);
  EXPECT_EQ(views->CreateDetailViewFromPolygon(0, 0, 0, {{0, 0}, {9, 0}}, parent, view.Receive(), "", 0,
                                               nullptr, 4),
            E_INVALIDARG);
  EXPECT_FALSE(view);
  EXPECT_EQ(CountFeatures(), before);
}
