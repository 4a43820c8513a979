#include "platform/polyhedral/polygons.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <unordered_map>

namespace vek::mesh {

namespace {

double Cross(const VekMathPoint2D& a, const VekMathPoint2D& b, const VekMathPoint2D& c) {
  return (b - a) ^ (c - a);
}

double AreaOf(const Loop& loop, const std::vector<VekMathPoint2D>& places) {
  double twice = 0;
  for (std::size_t i = 0; i < loop.size(); ++i)
    twice += Cross(places[loop[0]], places[loop[i]], places[loop[(i + 1) % loop.size()]]);
  return twice / 2;
}

bool IsInside(const VekMathPoint2D& point, const Loop& loop, const std::vector<VekMathPoint2D>& places) {
  bool inside = false;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const VekMathPoint2D &a = places[loop[i]], &b = places[loop[(i + 1) % loop.size()]];
    if ((a.GetY() > point.GetY()) != (b.GetY() > point.GetY()) &&
        point.GetX() < a.GetX() + (point.GetY() - a.GetY()) / (b.GetY() - a.GetY()) * (b.GetX() - a.GetX()))
      inside = !inside;
  }
  return inside;
}

// An outer loop, into which its holes are cut by bridges. Triangles are then cut off corner by corner.
class Outline {
 public:
  Outline(const Loop& loop, const std::vector<VekMathPoint2D>& places) : places_(places) {
    for (int point : loop) Insert(point, Last());
    VekMathBox2D box;
    for (int point : loop) box.AddPoint(places[point]);
    lowest_ = box.GetYMin();
    rows_.resize(1 + static_cast<std::size_t>(std::sqrt(places.size())));
    rowsInHeight_ = rows_.size() / std::max(box.GetYMax() - lowest_, 1.0e-300);
    for (int i = 0; i <= Last(); ++i) NoteSide(i);
  }

  // Holes are to be added from right to left: each one then sees the outline through those before it.
  void AddHole(const Loop& hole) {
    int right = 0;
    for (int i = 1; i < static_cast<int>(hole.size()); ++i)
      if (places_[hole[i]].GetX() > places_[hole[right]].GetX()) right = i;
    int bridge = FindBridge(places_[hole[right]]);
    int at = bridge, known = Last();
    for (std::size_t i = 0; i <= hole.size(); ++i) at = Insert(hole[(right + i) % hole.size()], at);
    Insert(corners_[bridge].point, at);
    NoteSide(bridge);
    for (int i = known + 1; i <= Last(); ++i) NoteSide(i);
  }

  void CutUp(std::vector<VekPolyTriangle>& triangles) {
    SpreadHollows();
    int left = static_cast<int>(corners_.size()), corner = 0, waiting = 0;
    bool mustCut = false;
    while (left > 3) {
      int before = corners_[corner].before, next = corners_[corner].next;
      if (mustCut || IsEar(corner)) {
        triangles.push_back({corners_[before].point, corners_[corner].point, corners_[next].point});
        corners_[before].next = next;
        corners_[next].before = before;
        corners_[corner].isGone = true;
        --left;
        waiting = 0;
        mustCut = false;
        corner = corners_[next].next;  // leaves one out: neighbours in turn would make a fan of slivers
      } else {
        corner = next;
        mustCut = ++waiting > left;  // an outline that touches itself may have no clean corner left
      }
    }
    triangles.push_back({corners_[corners_[corner].before].point, corners_[corner].point,
                         corners_[corners_[corner].next].point});
  }

 private:
  struct Corner {
    int point, before, next;
    bool isGone = false;
  };

  int Last() const { return static_cast<int>(corners_.size()) - 1; }
  int Insert(int point, int behind) {
    int added = static_cast<int>(corners_.size());
    if (behind < 0) {
      corners_.push_back({point, 0, 0});
      return 0;
    }
    int next = corners_[behind].next;
    corners_.push_back({point, behind, next});
    corners_[behind].next = added;
    corners_[next].before = added;
    return added;
  }
  const VekMathPoint2D& PlaceOf(int corner) const { return places_[corners_[corner].point]; }

  // Sides are found by their height. One that got another end since is there twice.
  int RowOf(double y) const {
    return static_cast<int>(std::clamp((y - lowest_) * rowsInHeight_, 0.0, rows_.size() - 1.0));
  }
  void NoteSide(int corner) {
    const auto [low, high] = std::minmax({PlaceOf(corner).GetY(), PlaceOf(corners_[corner].next).GetY()});
    for (int row = RowOf(low); row <= RowOf(high); ++row) rows_[row].push_back(corner);
  }

  // The corner to which a line from the point crosses nothing. A ray to the right meets an edge; its right
  // end is seen unless other corners stand before it, and then the one at the flattest angle is.
  int FindBridge(const VekMathPoint2D& from) const {
    double nearest = std::numeric_limits<double>::infinity();
    int side = 0;
    for (int i : rows_[RowOf(from.GetY())]) {
      const VekMathPoint2D &a = PlaceOf(i), &b = PlaceOf(corners_[i].next);
      if (a.GetY() > from.GetY() || b.GetY() < from.GetY() || a.GetY() == b.GetY())
        continue;  // the area is to its left
      double x = a.GetX() + (from.GetY() - a.GetY()) / (b.GetY() - a.GetY()) * (b.GetX() - a.GetX());
      if (x < from.GetX() || std::pair(x, i) >= std::pair(nearest, side)) continue;
      nearest = x;
      side = i;
    }
    const int found = PlaceOf(side).GetX() > PlaceOf(corners_[side].next).GetX() ? side : corners_[side].next;
    VekMathPoint2D hit(nearest, from.GetY()), seen = PlaceOf(found);
    bool isAbove = seen.GetY() > from.GetY();
    auto rank = [&](int corner) {
      const VekMathPoint2D& p = PlaceOf(corner);
      const double slope = std::abs(p.GetY() - from.GetY()) / std::max(p.GetX() - from.GetX(), 1.0e-300);
      return std::tuple(slope, p.GetX(), corner);
    };
    int best = found;
    const auto [low, high] = std::minmax({from.GetY(), seen.GetY()});
    for (int row = RowOf(low); row <= RowOf(high); ++row)
      for (int i : rows_[row]) {
        const VekMathPoint2D& p = PlaceOf(i);
        if (p.GetX() < from.GetX() || p.GetX() > seen.GetX() || p == seen) continue;
        bool isIn = isAbove
                        ? Cross(from, hit, p) >= 0 && Cross(hit, seen, p) >= 0 && Cross(seen, from, p) >= 0
                        : Cross(from, hit, p) <= 0 && Cross(hit, seen, p) <= 0 && Cross(seen, from, p) <= 0;
        if (isIn && (best == found || rank(i) < rank(best))) best = i;
      }
    return FacingCorner(best, from);
  }
  // Bridges leave several corners on one point: the right one has the direction between its sides.
  int FacingCorner(int corner, const VekMathPoint2D& from) const {
    int facing = Last() + 1;
    for (int i : rows_[RowOf(PlaceOf(corner).GetY())]) {
      if (corners_[i].point != corners_[corner].point || i > facing) continue;
      const VekMathPoint2D &here = PlaceOf(i), &before = PlaceOf(corners_[i].before),
                           &next = PlaceOf(corners_[i].next);
      bool isLeftOfNext = Cross(here, next, from) >= 0, isLeftOfBefore = Cross(before, here, from) >= 0;
      if (Cross(before, here, next) > 0 ? isLeftOfNext && isLeftOfBefore : isLeftOfNext || isLeftOfBefore)
        facing = i;
    }
    return facing > Last() ? corner : facing;
  }

  // ---- Ears ----

  // Corners that do not stick out are all that can lie in an ear. They are kept by their place.
  bool IsHollow(int corner) const {
    const VekMathPoint2D &a = PlaceOf(corners_[corner].before), &b = PlaceOf(corner),
                         &c = PlaceOf(corners_[corner].next);
    return Cross(a, b, c) <= 1.0e-9 * (b - a).Norm() * (c - b).Norm();
  }
  void SpreadHollows() {
    VekMathBox2D box;
    for (int i = 0; i <= Last(); ++i) box.AddPoint(PlaceOf(i));
    VekMathVector2D size = box.GetHigh() - box.GetLow();
    low_ = box.GetLow();
    cell_ = std::max(std::sqrt(size.GetX() * size.GetY() / corners_.size()), 1.0e-9 + size.Norm() / 4096);
    for (int i = 0; i <= Last(); ++i)
      if (IsHollow(i)) hollows_[KeyOf(Column(PlaceOf(i).GetX()), Row(PlaceOf(i).GetY()))].push_back(i);
  }
  int Column(double x) const { return static_cast<int>((x - low_.GetX()) / cell_); }
  int Row(double y) const { return static_cast<int>((y - low_.GetY()) / cell_); }
  static std::uint64_t KeyOf(int column, int row) {
    return std::uint64_t(std::uint32_t(column)) << 32 | std::uint32_t(row);
  }

  bool IsEar(int corner) const {
    if (IsHollow(corner)) return false;
    const VekMathPoint2D &a = PlaceOf(corners_[corner].before), &b = PlaceOf(corner),
                         &c = PlaceOf(corners_[corner].next);
    VekMathBox2D box(a, b);
    box.AddPoint(c);
    double slack = 1.0e-12 * (box.GetHigh() - box.GetLow()).SquareNorm();
    for (int column = Column(box.GetXMin()); column <= Column(box.GetXMax()); ++column)
      for (int row = Row(box.GetYMin()); row <= Row(box.GetYMax()); ++row) {
        auto cell = hollows_.find(KeyOf(column, row));
        if (cell == hollows_.end()) continue;
        for (int other : cell->second) {
          const VekMathPoint2D& p = PlaceOf(other);
          if (corners_[other].isGone || p == a || p == b || p == c) continue;
          // Also on a side: the corner there would be left without area.
          if (Cross(a, b, p) >= -slack && Cross(b, c, p) >= -slack && Cross(c, a, p) >= -slack) return false;
        }
      }
    return true;
  }

  const std::vector<VekMathPoint2D>& places_;
  std::vector<Corner> corners_;
  std::vector<std::vector<int>> rows_;  // the corners where the sides in them begin
  double lowest_ = 0, rowsInHeight_ = 1;
  VekMathPoint2D low_;
  double cell_ = 1;
  std::unordered_map<std::uint64_t, std::vector<int>> hollows_;
};

}  // namespace

std::vector<VekPolyTriangle> Triangulate(std::vector<Loop> loops, const std::vector<VekMathPoint2D>& places) {
  struct Area {
    const Loop* outer;
    double size;
    std::vector<const Loop*> holes;
  };
  std::vector<Area> areas;
  std::vector<const Loop*> holes;
  for (const Loop& loop : loops) {
    if (loop.size() < 3) continue;
    double size = AreaOf(loop, places);
    if (size > 0)
      areas.push_back({&loop, size, {}});
    else
      holes.push_back(&loop);
  }
  // A hole belongs to the smallest area around it.
  std::sort(areas.begin(), areas.end(), [](const Area& a, const Area& b) { return a.size < b.size; });
  for (const Loop* hole : holes) {
    VekMathPoint2D inside = places[(*hole)[0]] + (places[(*hole)[1]] - places[(*hole)[0]]) * 0.5;
    auto around = std::find_if(areas.begin(), areas.end(),
                               [&](const Area& area) { return IsInside(inside, *area.outer, places); });
    if (around != areas.end()) around->holes.push_back(hole);
  }
  std::vector<VekPolyTriangle> triangles;
  auto right = [&](const Loop* loop) {
    double x = -std::numeric_limits<double>::infinity();
    for (int point : *loop) x = std::max(x, places[point].GetX());
    return x;
  };
  for (Area& area : areas) {
    std::vector<std::pair<double, const Loop*>> ordered;
    for (const Loop* hole : area.holes) ordered.emplace_back(-right(hole), hole);
    std::stable_sort(ordered.begin(), ordered.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    Outline outline(*area.outer, places);
    for (const auto& [order, hole] : ordered) outline.AddHole(*hole);
    outline.CutUp(triangles);
  }
  return triangles;
}

}  // namespace vek::mesh
