#include "host/sheet_layout.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "host/refusal.h"

namespace {

constexpr double kSheetWidth = 420, kSheetHeight = 297;

struct Sheet {
  explicit Sheet(std::size_t count) : views(count) {}
  void LayOut() {
    std::vector<SheetView*> all;
    for (SheetView& view : views) all.push_back(&view);
    scale = LayOutSheet(all, kSheetWidth, kSheetHeight);
  }
  VekMathBox2D Outline(std::size_t view) const { return GetOutline(views[view], scale); }

  std::vector<SheetView> views;
  double scale = 0;
};

VekMathBox2D Seen(const VekMathBox& model, const VekMathVector& right, const VekMathVector& up) {
  return model.ProjectOnPlane(VekMathPlane(model.GetCenter(), right, up));
}
VekMathBox2D Square(double size) {
  return {{-size / 2, -size / 2}, {size / 2, size / 2}};
}

enum { kFront, kTop, kLeft, kIsometric, kAuxiliary, kBelowTop, kDetail, kSmallDetail, kAnnotated, kNine };

// The main views, one in line with the front view and one with the top view, two details, and one more.
Sheet LayOutNine(double x, double y, double z) {
  const VekMathBox model({0, 0, 0}, {x, y, z});
  const double size = std::max({x, y, z});
  Sheet sheet(kNine);
  std::vector<SheetView>& views = sheet.views;
  for (int place = kFrontPlace; place < kMainPlaces; ++place) views[place].place = SheetPlace(place);
  views[kFront].extent = Seen(model, {1, 0, 0}, {0, 0, 1});
  views[kTop].extent = views[kBelowTop].extent = Seen(model, {1, 0, 0}, {0, 1, 0});
  views[kLeft].extent = Seen(model, {0, -1, 0}, {0, 0, 1});
  views[kIsometric].extent = views[kAnnotated].extent = Seen(model, {1, 1, 0}, {-1, 1, 2});
  views[kAuxiliary].extent = Seen(model, {0, 1, 0}, {-1, 0, 1});
  views[kAuxiliary].parent = &views[kFront];
  views[kAuxiliary].direction = VekPI / 4;
  views[kBelowTop].parent = &views[kTop];
  views[kBelowTop].direction = -VekPI / 2;
  views[kDetail].extent = Square(size / 10);
  views[kDetail].enlargement = 2;
  views[kSmallDetail].extent = Square(size / 50);
  views[kSmallDetail].enlargement = 5;
  sheet.LayOut();
  return sheet;
}

TEST(SheetLayout, NineViewsStandApart) {
  constexpr double kMargin = 10, kFilingMargin = 20, kTitleWidth = 180, kTitleHeight = 25, kApart = 15;
  const VekMathBox2D frame({kFilingMargin, kMargin}, {kSheetWidth - kMargin, kSheetHeight - kMargin});
  const VekMathBox2D title({kSheetWidth - kMargin - kTitleWidth, kMargin},
                           {kSheetWidth - kMargin, kMargin + kTitleHeight});
  struct {
    const char* name;
    double x, y, z, scale;
    std::set<int> elsewhere = {};  // what would make all others smaller in line with its parent
  } cases[] = {
      {"bracket", 100, 60, 25, 0.5},
      {"cube", 50, 50, 50, 1, {kAuxiliary}},
      {"shaft to the right", 1000, 20, 20, 0.1},
      {"shaft to the back", 20, 1000, 20, 0.1, {kBelowTop}},
      {"standing shaft", 20, 20, 1000, 0.2, {kAuxiliary, kBelowTop}},
      {"flat plate", 800, 600, 2, 0.1, {kBelowTop}},
      {"standing plate", 2, 600, 800, 0.1, {kAuxiliary, kBelowTop}},
      {"tiny", 0.2, 0.3, 0.1, 200, {kBelowTop}},
      {"building", 2e5, 3e5, 1e5, 0.0002, {kBelowTop}},
      {"wire", 100, 0, 0, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Sheet sheet = LayOutNine(c.x, c.y, c.z);
    EXPECT_DOUBLE_EQ(sheet.scale, c.scale);
    for (int view = 0; view < kNine; ++view) {
      const VekMathBox2D outline = sheet.Outline(view);
      EXPECT_TRUE(frame.Contains(outline.GetLow()) && frame.Contains(outline.GetHigh())) << view;
      EXPECT_FALSE(outline.Intersects(title)) << view;
      for (int other = 0; other < view; ++other)
        EXPECT_FALSE(outline.Intersects(sheet.Outline(other), kApart)) << view << " and " << other;
    }
    auto from = [&](int view, int other) { return sheet.views[view].position - sheet.views[other].position; };
    EXPECT_GT(from(kFront, kTop).GetY(), 0);
    EXPECT_NEAR(from(kFront, kTop).GetX(), 0, 1e-9);
    EXPECT_GT(from(kLeft, kFront).GetX(), 0);
    EXPECT_NEAR(from(kLeft, kFront).GetY(), 0, 1e-9);
    EXPECT_GT(from(kAuxiliary, kFront).GetX(), 0);
    if (!c.elsewhere.count(kAuxiliary)) {
      EXPECT_NEAR(from(kAuxiliary, kFront).GetX(), from(kAuxiliary, kFront).GetY(), 1e-9);
    }
    if (!c.elsewhere.count(kBelowTop)) {
      EXPECT_LT(from(kBelowTop, kTop).GetY(), 0);
      EXPECT_NEAR(from(kBelowTop, kTop).GetX(), 0, 1e-9);
    }
  }
}

// Exact views measure a little more than raster views do.
TEST(SheetLayout, RoundingMovesNoView) {
  std::vector<SheetView> layouts[2];
  for (const double more : {0.0, 1e-7}) {
    const VekMathBox model({-more, -100, -24 - more}, {52.5 + more, more, 60 + more});
    Sheet sheet(5);
    std::vector<SheetView>& views = sheet.views;
    for (int place = kFrontPlace; place < kMainPlaces; ++place) views[place].place = SheetPlace(place);
    views[kFront].extent = Seen(model, {1, 0, 0}, {0, 0, 1});
    views[kTop].extent = Seen(model, {1, 0, 0}, {0, 1, 0});
    views[kLeft].extent = views[kAuxiliary].extent = Seen(model, {0, -1, 0}, {0, 0, 1});
    views[kIsometric].extent = Seen(model, {1, 1, 0}, {-1, 1, 2});
    views[kAuxiliary].parent = &views[kFront];
    views[kAuxiliary].direction = VekPI;
    sheet.LayOut();
    layouts[more > 0] = views;
  }
  for (int view = 0; view < 5; ++view)
    EXPECT_LT(layouts[0][view].position.DistanceTo(layouts[1][view].position), 1e-3) << view;
}

// An unfolded section is longer than the view whose place it takes, and to one side.
TEST(SheetLayout, MainViewsStayInLineWhateverTheyShow) {
  Sheet sheet(3);
  for (int place : {kFrontPlace, kTopPlace, kLeftPlace}) {
    sheet.views[place].place = SheetPlace(place);
    sheet.views[place].extent = Square(40);
  }
  sheet.views[kFrontPlace].extent = {{-20, -20}, {120, 20}};
  sheet.LayOut();
  EXPECT_NEAR(sheet.views[kFrontPlace].position.GetX(), sheet.views[kTopPlace].position.GetX(), 1e-9);
  EXPECT_GT(sheet.Outline(kLeftPlace).GetXMin(), sheet.Outline(kFrontPlace).GetXMax());
}

// They once stood outside of the frame, and on the view beside. One off a corner takes room from no view.
TEST(SheetLayout, MarksThatReachBeyondTheirViewHaveRoom) {
  constexpr double kAbove = 32, kBelow = 25, kBeside = 25;
  Sheet sheet(2);
  SheetView &marked = sheet.views[0], &other = sheet.views[1];
  marked.extent = {{-180, -2}, {50, 2}};
  other.extent = Square(140);
  marked.place = kFrontPlace;
  other.place = kTopPlace;
  marked.spots = {{20, -10}, {50, kAbove}};
  const VekMathPoint2D middle(0, -2);
  marked.surroundings = {{{middle, middle}, {{-15, -kBelow}, {15, 0}}},
                         {{marked.extent.GetLow(), marked.extent.GetLow()}, {{-kBeside, -60}, {0, 0}}}};
  sheet.LayOut();
  EXPECT_DOUBLE_EQ(sheet.scale, 1);
  EXPECT_LT(marked.position.GetY() + kAbove, kSheetHeight - 20);
  EXPECT_GT(sheet.Outline(0).GetXMin() - kBeside, 21);
  EXPECT_GT(sheet.Outline(0).GetYMin() - kBelow, sheet.Outline(1).GetYMax() + 3);
  EXPECT_LT(sheet.Outline(0).GetYMin() - 60, sheet.Outline(1).GetYMax());
}

TEST(SheetLayout, DetailsHaveAStandardScale) {
  SheetView detail;
  detail.enlargement = 2;
  for (const auto& [ofSheet, expected] :
       {std::pair(1.0, 2.0), {2, 5}, {5, 10}, {10, 20}, {0.5, 1}, {0.2, 0.5}, {0.1, 0.2}, {0.02, 0.05}})
    EXPECT_NEAR(GetScaleOfView(detail, ofSheet), expected, 1e-9) << ofSheet;
}

// Its isometric view once made all others smaller, though there was room for it above them.
TEST(SheetLayout, ALongShaftFillsItsSheet) {
  const VekMathBox model({0, 0, 0}, {600, 40, 40});
  Sheet sheet(kMainPlaces);
  for (int place = kFrontPlace; place < kMainPlaces; ++place) sheet.views[place].place = SheetPlace(place);
  sheet.views[kFront].extent = sheet.views[kTop].extent = Seen(model, {1, 0, 0}, {0, 0, 1});
  sheet.views[kLeft].extent = Seen(model, {0, -1, 0}, {0, 0, 1});
  sheet.views[kIsometric].extent = Seen(model, {1, 1, 0}, {-1, 1, 2});
  sheet.LayOut();
  EXPECT_DOUBLE_EQ(sheet.scale, 0.5);
}

// In line it once halved the scale of all.
TEST(SheetLayout, AnAuxiliaryViewStandsElsewhereRatherThanMakeAllSmaller) {
  const VekMathBox model({0, 0, 0}, {100, 60, 25});
  Sheet sheet(5);
  std::vector<SheetView>& views = sheet.views;
  for (int place = kFrontPlace; place < kMainPlaces; ++place) views[place].place = SheetPlace(place);
  views[kFront].extent = Seen(model, {1, 0, 0}, {0, 0, 1});
  views[kTop].extent = Seen(model, {1, 0, 0}, {0, 1, 0});
  views[kLeft].extent = Seen(model, {0, -1, 0}, {0, 0, 1});
  views[kIsometric].extent = Seen(model, {1, 1, 0}, {-1, 1, 2});
  views[kAuxiliary].extent = Square(105);
  views[kAuxiliary].parent = &views[kFront];
  views[kAuxiliary].direction = VekPI / 4;
  sheet.LayOut();
  EXPECT_DOUBLE_EQ(sheet.scale, 1);
}

// What a damaged model may measure. It must come to an end, whether it has a sheet or not.
TEST(SheetLayout, NoBoxKeepsItBusyForEver) {
  constexpr double kNan = NAN, kInfinite = INFINITY;
  const VekMathBox2D boxes[] = {{{kNan, 0}, {5, 5}},
                                {{0, 0}, {kInfinite, 5}},
                                {{-kInfinite, -kInfinite}, {kInfinite, kInfinite}},
                                {{-1e300, 0}, {1e300, 1}},
                                {{1e17, 1e17}, {1e17 + 64, 1e17 + 64}},
                                {{3, 3}, {3, 3}},
                                {}};
  for (const VekMathBox2D& box : boxes)
    for (int strange = kFront; strange <= kAuxiliary + 1; ++strange) {
      Sheet sheet(6);
      std::vector<SheetView>& views = sheet.views;
      for (int place = kFrontPlace; place < kMainPlaces; ++place) views[place].place = SheetPlace(place);
      for (SheetView& view : views) view.extent = Square(50);
      views[kAuxiliary].parent = &views[kFront];
      views[kAuxiliary].direction = 1;
      views[strange].extent = box;
      for (const VekMathBox2D& reach : {VekMathBox2D({-9, -9}, {9, 9}), box})
        views[strange].surroundings.push_back({box, reach});
      try {
        sheet.LayOut();
      } catch (const Refusal&) {
      }
    }
}

TEST(SheetLayout, RefusesMoreViewsThanASheetHolds) {
  Sheet many(40), tooMany(500);
  for (SheetView& view : many.views) view.extent = Square(100);
  for (SheetView& view : tooMany.views) view.extent = Square(100);
  EXPECT_NO_THROW(many.LayOut());
  EXPECT_THROW(tooMany.LayOut(), Refusal);
}

}  // namespace
