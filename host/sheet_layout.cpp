#include "host/sheet_layout.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <set>
#include <tuple>
#include <utility>

#include "host/refusal.h"

namespace {

constexpr double kLeft = 20, kMargin = 10, kTitleBlock = 25;
constexpr double kLeastGap = 16;     // between and around the views: letters of details stand there
constexpr double kApart = 4;         // between what surrounds them
constexpr double kCentringMark = 5;  // within the frame
constexpr double kRounding = 1e-6;

struct Size {
  double x = 0, y = 0;
};

// Standard ones are 1:1, 2:1, 5:1, 10:1 … and 1:2, 1:5, 1:10 …
double RoundDownToStandardScale(double largest) {
  const double decade = std::pow(10, std::floor(std::log10(largest) + 1e-9));
  for (double step : {5.0, 2.0})
    if (step * decade <= largest * (1 + 1e-9)) return step * decade;
  return decade;
}
double RoundUpToStandardScale(double least) {
  const double below = RoundDownToStandardScale(least);
  if (below >= least * (1 - 1e-9)) return below;
  return RoundDownToStandardScale(below * 2.5);  // no two of them are farther apart
}

VekMathBox2D PlaceOnSheet(const SheetView& view, const VekMathBox2D& box, double sheetScale) {
  if (box.IsEmpty()) return {view.position, view.position};
  const double scale = GetScaleOfView(view, sheetScale);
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
  return covered;
}

VekMathBox2D Widen(const VekMathBox2D& box, double x, double y) {
  return {box.GetLow() - VekMathVector2D(x, y), box.GetHigh() + VekMathVector2D(x, y)};
}
VekMathBox2D Move(const VekMathBox2D& box, const VekMathVector2D& way) {
  return box.IsEmpty() ? box : VekMathBox2D(box.GetLow() + way, box.GetHigh() + way);
}
bool Overlap(const VekMathBox2D& one, const VekMathBox2D& other) {
  return one.GetXMin() < other.GetXMax() - kRounding && one.GetXMax() > other.GetXMin() + kRounding &&
         one.GetYMin() < other.GetYMax() - kRounding && one.GetYMax() > other.GetYMin() + kRounding;
}

// What a view takes of the sheet.
struct Claim {
  VekMathBox2D cell;                  // it has half of the gap to each side; cells of others lie beside it
  std::vector<VekMathBox2D> details;  // view and surroundings may share the gap with those of others
  VekMathBox2D whole;                 // cell and details

  // Moved by this way, a box would overlap one of the other claim that has to lie beside it. Null when none
  // does.
  using Conflict = std::pair<const VekMathBox2D*, const VekMathBox2D*>;
  Conflict FindConflict(const Claim& other, const VekMathVector2D& way) const {
    if (Overlap(Move(cell, way), other.cell)) return {&cell, &other.cell};
    for (const VekMathBox2D& own : details)
      for (const VekMathBox2D& its : other.details)
        if (Overlap(Move(own, way), its)) return {&own, &its};
    return {};
  }
};

// Those that may stand elsewhere than in their usual place: the isometric view, which is in line with no
// other one, and views that follow a parent, since arrows and letters lead to them, too.
using FreeViews = std::set<const SheetView*>;

// All views at one scale, as close together as the gap allows. Where on the sheet this group stands is left
// for last.
class Arrangement {
 public:
  Arrangement(const std::vector<SheetView*>& views, const FreeViews& free, double scale, const Size& room,
              const Size& gap)
      : free_(free), scale_(scale), room_(room), gap_(gap) {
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
  Claim GetClaim(const SheetView& view) const {
    const VekMathBox2D covered = GetCovered(view, scale_);
    Claim claim{Widen(covered, gap_.x / 2, gap_.y / 2), {Widen(covered, kApart / 2, kApart / 2)}, {}};
    for (const auto& [part, reach] : view.surroundings) {
      const VekMathBox2D placed = PlaceOnSheet(view, part, scale_);
      claim.details.push_back(Widen({placed.GetLow() + (reach.GetLow() - VekMathPoint2D()),
                                     placed.GetHigh() + (reach.GetHigh() - VekMathPoint2D())},
                                    kApart / 2, kApart / 2));
    }
    claim.whole = claim.cell;
    for (const VekMathBox2D& box : claim.details) claim.whole.AddBox(box);
    return claim;
  }
  // The view keeps off the frame as from other views, its surroundings half as far.
  VekMathBox2D GetOuterBox(const Claim& claim) const {
    VekMathBox2D outer = Widen(claim.cell, gap_.x / 2, gap_.y / 2);
    outer.AddBox(claim.whole);
    return outer;
  }
  // The part of the room that a group needs.
  double GetFilling(const VekMathBox2D& group) const {
    const VekMathVector2D size = group.IsEmpty() ? VekMathVector2D() : group.GetHigh() - group.GetLow();
    return std::max(size.GetX() / room_.x, size.GetY() / room_.y);
  }
  void PutAt(const VekMathPoint2D& position, SheetView& view) {
    view.position = position;
    placed_.push_back(&view);
    claims_.push_back(GetClaim(view));
    group_.AddBox(GetOuterBox(claims_.back()));
  }
  void PlaceMainViews(const std::vector<SheetView*>& views);
  void Place(SheetView& view) {
    // Once the sheet is full, the others need no place any more.
    if (!Fits(kRounding) || std::find(placed_.begin(), placed_.end(), &view) != placed_.end()) return;
    if (view.parent) Place(*view.parent);
    PutAt(view.parent && !free_.count(&view) ? FindPlaceInLine(view) : FindRoom(view), view);
  }
  VekMathPoint2D FindPlaceInLine(SheetView view) const;
  VekMathPoint2D FindRoom(SheetView view) const;
  Claim::Conflict FindConflict(const Claim& claim, const VekMathVector2D& way) const {
    const VekMathBox2D whole = Move(claim.whole, way);
    for (const Claim& other : claims_) {
      if (!Overlap(whole, other.whole)) continue;
      if (const Claim::Conflict conflict = claim.FindConflict(other, way); conflict.first) return conflict;
    }
    return {};
  }

  bool HasMainPlace(const SheetView& view) const { return view.place < kMainPlaces && !free_.count(&view); }

  const FreeViews& free_;
  double scale_;
  Size room_, gap_;
  std::vector<SheetView*> placed_;
  std::vector<Claim> claims_;  // of the placed views
  VekMathBox2D group_;
};

// Two columns and two rows, each as wide as its views need.
void Arrangement::PlaceMainViews(const std::vector<SheetView*>& views) {
  Claim claims[kMainPlaces];
  for (SheetView* view : views) {
    view->position = {};
    if (HasMainPlace(*view)) claims[view->place] = GetClaim(*view);
  }
  const auto cover = [&](SheetPlace first, SheetPlace second) {
    VekMathBox2D box({0, 0}, {0, 0});
    for (SheetPlace place : {first, second}) box.AddBox(claims[place].cell);
    return box;
  };
  double right = cover(kFrontPlace, kTopPlace).GetXMax() - cover(kLeftPlace, kIsometricPlace).GetXMin(),
         below = cover(kFrontPlace, kLeftPlace).GetYMin() - cover(kTopPlace, kIsometricPlace).GetYMax();
  const auto getPosition = [&](int place) {
    return VekMathPoint2D(place == kLeftPlace || place == kIsometricPlace ? right : 0,
                          place == kTopPlace || place == kIsometricPlace ? below : 0);
  };
  // Farther apart, until the surroundings have room, too.
  for (int first = 0, second = 1; second < kMainPlaces;) {
    const VekMathVector2D way = getPosition(second) - getPosition(first);
    const auto [lowerRight, upperLeft] = claims[second].FindConflict(claims[first], way);
    if (!upperLeft) {
      if (++first == second) {
        first = 0;
        ++second;
      }
      continue;
    }
    const double oldRight = right, oldBelow = below;
    if (way.GetX() == 0)
      below -= lowerRight->GetYMax() + way.GetY() - upperLeft->GetYMin();
    else
      right += upperLeft->GetXMax() - lowerRight->GetXMin() - way.GetX();
    if (!(right > oldRight || below < oldBelow)) break;  // lost in rounding: too large for any sheet
    first = 0;
    second = 1;
  }
  for (SheetView* view : views)
    if (HasMainPlace(*view)) PutAt(getPosition(view->place), *view);
}

// Away from the parent until nothing stands in the way.
VekMathPoint2D Arrangement::FindPlaceInLine(SheetView view) const {
  const double alongX = std::cos(view.direction), alongY = std::sin(view.direction);
  // How far to go until one side has passed the other.
  auto distance = [](double along, double low, double high, double otherLow, double otherHigh) {
    if (std::abs(along) < kRounding) return double{INFINITY};
    return (along > 0 ? otherHigh - low : otherLow - high) / along;
  };
  view.position = {};
  const Claim claim = GetClaim(view);
  VekMathVector2D move = view.parent->position - VekMathPoint2D();
  for (auto [own, other] = FindConflict(claim, move); own; std::tie(own, other) = FindConflict(claim, move)) {
    const VekMathBox2D moved = Move(*own, move);
    const double way =
        std::min(distance(alongX, moved.GetXMin(), moved.GetXMax(), other->GetXMin(), other->GetXMax()),
                 distance(alongY, moved.GetYMin(), moved.GetYMax(), other->GetYMin(), other->GetYMax()));
    const VekMathVector2D before = move;
    move = move + VekMathVector2D(alongX, alongY) * way;
    if (move == before) break;  // as above
  }
  return VekMathPoint2D() + move;
}

// Beside one of the others, where the group stays smallest.
VekMathPoint2D Arrangement::FindRoom(SheetView view) const {
  view.position = {};
  const Claim own = GetClaim(view);
  const VekMathBox2D outer = GetOuterBox(own);
  // After the other one, before it, or in line with its middle or one of its ends.
  auto listPlaces = [](double low, double high, double otherLow, double otherHigh) {
    return std::array{otherHigh - low, otherLow - high, (otherLow + otherHigh - low - high) / 2,
                      otherLow - low, otherHigh - high};
  };
  const bool standsRight =
      view.place == kIsometricPlace;  // where readers look for it, if it makes no difference
  VekMathPoint2D best;
  double least = INFINITY;
  const auto tryBeside = [&](const VekMathBox2D& box, const VekMathBox2D& other) {
    for (double x : listPlaces(box.GetXMin(), box.GetXMax(), other.GetXMin(), other.GetXMax()))
      for (double y : listPlaces(box.GetYMin(), box.GetYMax(), other.GetYMin(), other.GetYMax())) {
        const VekMathVector2D move(x, y);
        VekMathBox2D group = group_;
        group.AddBox(Move(outer, move));
        const double filling = GetFilling(group);
        const bool isAsGood =
            standsRight && std::abs(filling - least) < kRounding && x > best.GetX() + kApart;
        if ((filling > least - kRounding && !isAsGood) || FindConflict(own, move).first) continue;
        least = filling;
        best = {x, y};
      }
  };
  // The last ones first: they stand on the right and below, where added views are looked for.
  for (auto other = claims_.rbegin(); other != claims_.rend(); ++other) {
    tryBeside(own.cell, other->cell);
    if (own.details.size() + other->details.size() > 2) tryBeside(own.whole, other->whole);
  }
  return best;
}

// ---- Scale and gaps ----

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

double GetScaleOfView(const SheetView& view, double sheetScale) {
  return view.enlargement > 1 ? RoundUpToStandardScale(sheetScale * view.enlargement) : sheetScale;
}
VekMathBox2D GetOutline(const SheetView& view, double sheetScale) {
  return PlaceOnSheet(view, view.extent, sheetScale);
}

VekMathBox2D GetFrameOnSheet(double sheetWidth, double sheetHeight) {
  return {{kLeft, kMargin}, {sheetWidth - kMargin, sheetHeight - kMargin}};
}
VekMathBox2D GetRoomOnSheet(double sheetWidth, double sheetHeight) {
  const VekMathBox2D frame = GetFrameOnSheet(sheetWidth, sheetHeight);
  return {frame.GetLow() + VekMathVector2D(0, kTitleBlock), frame.GetHigh()};
}

std::vector<VekMathBox2D> ListCentringMarks(double sheetWidth, double sheetHeight) {
  constexpr double kHalfWidth = 0.5;
  const double x = sheetWidth / 2, y = sheetHeight / 2, right = sheetWidth - kMargin,
               top = sheetHeight - kMargin;
  return {{{kLeft, y - kHalfWidth}, {kLeft + kCentringMark, y + kHalfWidth}},
          {{right - kCentringMark, y - kHalfWidth}, {right, y + kHalfWidth}},
          {{x - kHalfWidth, top - kCentringMark}, {x + kHalfWidth, top}}};
}

static bool FitAt(double scale, const std::vector<SheetView*>& views, const FreeViews& free,
                  const Size& room) {
  return Arrangement(views, free, scale, room, {kLeastGap, kLeastGap}).Fits(kRounding);
}

// The largest standard one at which all views fit.
static double FindScale(const std::vector<SheetView*>& views, const FreeViews& free, const Size& room) {
  const double longest = FindLongestSide(views);
  if (!std::isfinite(longest))
    throw Refusal("The model has no end. Repair it in the program that it comes from.");
  double scale = longest > 0 ? RoundDownToStandardScale(room.x / longest) : 1;
  while (!FitAt(scale, views, free, room)) {
    if (!(scale * longest > 1))
      throw Refusal(std::to_string(views.size()) + " views are too many for one sheet: ask for fewer.");
    scale = RoundDownToStandardScale(scale * 0.9);
  }
  return scale;
}

// Only a larger scale is worth an unusual place: all that can stand in the usual one do.
static FreeViews ChooseFreeViews(const std::vector<SheetView*>& views, const Size& room) {
  FreeViews isometric, inLine, all, best;
  for (const SheetView* view : views) {
    if (view->place == kIsometricPlace) isometric.insert(view);
    if (view->parent) inLine.insert(view);
  }
  all = isometric;
  all.insert(inLine.begin(), inLine.end());
  double largest = FindScale(views, {}, room);
  for (const FreeViews& free : {isometric, inLine, all})
    if (const double scale = FindScale(views, free, room); scale > largest) {
      largest = scale;
      best = free;
    }
  for (const SheetView* view : views) {
    FreeViews fewer = best;
    if (fewer.erase(view) && FitAt(largest, views, fewer, room)) best = fewer;
  }
  return best;
}

double LayOutSheet(const std::vector<SheetView*>& views, double sheetWidth, double sheetHeight) {
  const VekMathBox2D area = GetRoomOnSheet(sheetWidth, sheetHeight);
  const VekMathVector2D sizeOfRoom = area.GetHigh() - area.GetLow();
  const Size room{sizeOfRoom.GetX(), sizeOfRoom.GetY()};
  const FreeViews free = ChooseFreeViews(views, room);
  const double scale = FindScale(views, free, room);

  // What room is left is shared out between and around the views: evenly, then what one direction still has.
  // One direction is full then: the last digit must not make it overflow.
  constexpr double kLastDigit = 1e-10;
  auto fits = [&](double gapX, double gapY, double tolerance) {
    return Arrangement(views, free, scale, room, {gapX, gapY}).Fits(tolerance);
  };
  const double gap = FindWidestGap(kLeastGap, room.y, [&](double wider) { return fits(wider, wider, 0); });
  const double gapX = FindWidestGap(gap, room.x, [&](double wider) { return fits(wider, gap, kLastDigit); });
  const double gapY = FindWidestGap(gap, room.y, [&](double wider) { return fits(gapX, wider, kLastDigit); });
  Arrangement(views, free, scale, room, {gapX, gapY}).MoveMiddleTo(area.GetLow() + sizeOfRoom / 2);
  return scale;
}
