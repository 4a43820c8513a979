#include "host/sheet_layout.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

#include "host/refusal.h"

namespace {

constexpr double kLeft = 20, kMargin = 10, kTitleBlock = 25;
constexpr double kLeastGap = 16;  // between and around the views: marks and letters stand there
constexpr double kRounding = 1e-6;

struct Size {
  double x = 0, y = 0;
};

VekMathBox2D PlaceOnSheet(const SheetView& view, const VekMathBox2D& box, double sheetScale) {
  if (box.IsEmpty()) return {view.position, view.position};
  const double scale = sheetScale * view.enlargement;
  return {view.position + (box.GetLow() - VekMathPoint2D()) * scale,
          view.position + (box.GetHigh() - VekMathPoint2D()) * scale};
}

// With the marks in it. Spots have their letters above them and on the right: on their other sides they may
// come nearer to what stands there.
VekMathBox2D GetCovered(const SheetView& view, double sheetScale) {
  constexpr double kNearer = 10;
  VekMathBox2D covered = GetOutline(view, sheetScale);
  if (!view.spots.IsEmpty()) {
    const VekMathBox2D spots = PlaceOnSheet(view, view.spots, sheetScale);
    covered.AddPoint(spots.GetHigh());
    covered.AddPoint({std::min(spots.GetXMin() + kNearer, spots.GetXMax()),
                      std::min(spots.GetYMin() + kNearer, spots.GetYMax())});
  }
  return {covered.GetLow() + (view.arrows.GetLow() - VekMathPoint2D()),
          covered.GetHigh() + (view.arrows.GetHigh() - VekMathPoint2D())};
}

// All views at one scale, as close together as the gap allows. Where on the sheet this group stands is left
// for last.
class Arrangement {
 public:
  Arrangement(const std::vector<SheetView*>& views, double scale, const Size& room, const Size& gap)
      : scale_(scale), room_(room), gap_(gap) {
    PlaceMainViews(views);
    for (SheetView* view : views)
      if (view->parent) Place(*view);
    for (SheetView* view : views) Place(*view);
  }

  bool Fits(double tolerance = 0) const { return GetFilling(group_) <= 1 + tolerance; }
  void MoveMiddleTo(const VekMathPoint2D& middle) {
    if (group_.IsEmpty()) return;
    const VekMathVector2D move = middle - (group_.GetLow() + (group_.GetHigh() - group_.GetLow()) / 2);
    for (SheetView* view : placed_) view->position += move;
  }

 private:
  // The part of the room that a group needs with a gap around it.
  double GetFilling(const VekMathBox2D& group) const {
    const VekMathVector2D size = group.IsEmpty() ? VekMathVector2D() : group.GetHigh() - group.GetLow();
    return std::max((size.GetX() + 2 * gap_.x) / room_.x, (size.GetY() + 2 * gap_.y) / room_.y);
  }
  void PutAt(const VekMathPoint2D& position, SheetView& view) {
    view.position = position;
    placed_.push_back(&view);
    outlines_.push_back(GetCovered(view, scale_));
    group_.AddBox(outlines_.back());
  }
  void PlaceMainViews(const std::vector<SheetView*>& views);
  void Place(SheetView& view) {
    // Once the sheet is full, the others need no place any more.
    if (!Fits(kRounding) || std::find(placed_.begin(), placed_.end(), &view) != placed_.end()) return;
    if (view.parent) Place(*view.parent);
    PutAt(view.parent ? FindPlaceInLine(view) : FindRoom(view), view);
  }
  VekMathPoint2D FindPlaceInLine(SheetView view) const;
  VekMathPoint2D FindRoom(SheetView view) const;
  const VekMathBox2D* FindObstacle(const VekMathBox2D& outline) const;

  double scale_;
  Size room_, gap_;
  std::vector<SheetView*> placed_;
  std::vector<VekMathBox2D> outlines_;  // of the placed views
  VekMathBox2D group_;
};

// Two columns and two rows, each as wide as its views need.
void Arrangement::PlaceMainViews(const std::vector<SheetView*>& views) {
  for (SheetView* view : views) view->position = {};
  auto cover = [&](SheetPlace first, SheetPlace second) {
    VekMathBox2D box({0, 0}, {0, 0});
    for (const SheetView* view : views)
      if (view->place == first || view->place == second) box.AddBox(GetCovered(*view, scale_));
    return box;
  };
  const double right =
      cover(kFrontPlace, kTopPlace).GetXMax() + gap_.x - cover(kLeftPlace, kIsometricPlace).GetXMin();
  const double below =
      cover(kFrontPlace, kLeftPlace).GetYMin() - gap_.y - cover(kTopPlace, kIsometricPlace).GetYMax();
  const VekMathPoint2D positions[] = {{0, 0}, {0, below}, {right, 0}, {right, below}};
  for (SheetView* view : views)
    if (view->place < kMainPlaces) PutAt(positions[view->place], *view);
}

// What stands nearer than the gap.
const VekMathBox2D* Arrangement::FindObstacle(const VekMathBox2D& outline) const {
  const double gapX = gap_.x - kRounding, gapY = gap_.y - kRounding;
  for (const VekMathBox2D& other : outlines_)
    if (outline.GetXMin() < other.GetXMax() + gapX && outline.GetXMax() > other.GetXMin() - gapX &&
        outline.GetYMin() < other.GetYMax() + gapY && outline.GetYMax() > other.GetYMin() - gapY)
      return &other;
  return nullptr;
}

// Away from the parent until nothing stands in the way.
VekMathPoint2D Arrangement::FindPlaceInLine(SheetView view) const {
  const double alongX = std::cos(view.direction), alongY = std::sin(view.direction);
  // How far to go until one side has passed the other.
  auto distance = [](double along, double low, double high, double otherLow, double otherHigh, double gap) {
    if (std::abs(along) < kRounding) return double{INFINITY};
    return (along > 0 ? otherHigh + gap - low : otherLow - gap - high) / along;
  };
  view.position = view.parent->position;
  VekMathBox2D own = GetCovered(view, scale_);
  while (const VekMathBox2D* other = FindObstacle(own)) {
    const double way =
        std::min(distance(alongX, own.GetXMin(), own.GetXMax(), other->GetXMin(), other->GetXMax(), gap_.x),
                 distance(alongY, own.GetYMin(), own.GetYMax(), other->GetYMin(), other->GetYMax(), gap_.y));
    view.position += VekMathVector2D(alongX, alongY) * way;
    own = GetCovered(view, scale_);
  }
  return view.position;
}

// Beside one of the others, where the group stays smallest.
VekMathPoint2D Arrangement::FindRoom(SheetView view) const {
  view.position = {};
  const VekMathBox2D own = GetCovered(view, scale_);
  // After the other one, before it, or in line with its middle or one of its ends.
  auto listPlaces = [](double low, double high, double otherLow, double otherHigh, double gap) {
    return std::array{otherHigh + gap - low, otherLow - gap - high, (otherLow + otherHigh - low - high) / 2,
                      otherLow - low, otherHigh - high};
  };
  VekMathPoint2D best;
  double least = INFINITY;
  // The last ones first: they stand on the right and below, where added views are looked for.
  for (auto other = outlines_.rbegin(); other != outlines_.rend(); ++other)
    for (double x : listPlaces(own.GetXMin(), own.GetXMax(), other->GetXMin(), other->GetXMax(), gap_.x))
      for (double y : listPlaces(own.GetYMin(), own.GetYMax(), other->GetYMin(), other->GetYMax(), gap_.y)) {
        const VekMathVector2D move(x, y);
        const VekMathBox2D outline(own.GetLow() + move, own.GetHigh() + move);
        VekMathBox2D group = group_;
        group.AddBox(outline);
        const double filling = GetFilling(group);
        if (filling > least - kRounding || FindObstacle(outline)) continue;
        least = filling;
        best = {x, y};
      }
  return best;
}

// ---- Scale and gaps ----

// 1:1, 2:1, 5:1, 10:1 … and 1:2, 1:5, 1:10 …
double RoundToStandardScale(double largest) {
  const double decade = std::pow(10, std::floor(std::log10(largest) + 1e-9));
  for (double step : {5.0, 2.0})
    if (step * decade <= largest * (1 + 1e-9)) return step * decade;
  return decade;
}

// At least as wide as one that is known to fit.
double FindWidestGap(double fitting, double room, const std::function<bool(double)>& fits) {
  double tooWide = room;
  for (int i = 0; i < 60; ++i) {
    const double gap = (fitting + tooWide) / 2;
    (fits(gap) ? fitting : tooWide) = gap;
  }
  return fitting;
}

double FindLongestSide(const std::vector<SheetView*>& views) {
  double longest = 0;
  for (const SheetView* view : views) {
    if (view->extent.IsEmpty()) continue;
    const VekMathVector2D size = (view->extent.GetHigh() - view->extent.GetLow()) * view->enlargement;
    longest = std::max({longest, size.GetX(), size.GetY()});
  }
  return longest;
}

}  // namespace

VekMathBox2D GetOutline(const SheetView& view, double sheetScale) {
  return PlaceOnSheet(view, view.extent, sheetScale);
}

double LayOutSheet(const std::vector<SheetView*>& views, double sheetWidth, double sheetHeight) {
  const Size room{sheetWidth - kLeft - kMargin, sheetHeight - 2 * kMargin - kTitleBlock};
  const double longest = FindLongestSide(views);
  double scale = longest > 0 && std::isfinite(longest) ? RoundToStandardScale(room.x / longest) : 1;
  while (!Arrangement(views, scale, room, {kLeastGap, kLeastGap}).Fits(kRounding)) {
    if (!(scale * longest > 1))
      throw Refusal(std::to_string(views.size()) + " views are too many for one sheet: ask for fewer.");
    scale = RoundToStandardScale(scale * 0.9);
  }

  // What room is left is shared out between and around the views: evenly, then what one direction still has.
  // One direction is full then: the last digit must not make it overflow.
  constexpr double kLastDigit = 1e-10;
  auto fits = [&](double gapX, double gapY, double tolerance) {
    return Arrangement(views, scale, room, {gapX, gapY}).Fits(tolerance);
  };
  const double gap = FindWidestGap(kLeastGap, room.y, [&](double wider) { return fits(wider, wider, 0); });
  const double gapX = FindWidestGap(gap, room.x, [&](double wider) { return fits(wider, gap, kLastDigit); });
  const double gapY = FindWidestGap(gap, room.y, [&](double wider) { return fits(gapX, wider, kLastDigit); });
  Arrangement(views, scale, room, {gapX, gapY})
      .MoveMiddleTo({kLeft + room.x / 2, sheetHeight - kMargin - room.y / 2});
  return scale;
}
