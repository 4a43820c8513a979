#include "platform/geometry/triangulation.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <deque>
#include <numeric>
#include <optional>

namespace vek::geometry {

namespace {

// Holds what the circle through three points of the grid is told by.
__extension__ using Wide = __int128;

struct GridPoint {
  std::int64_t x, y;
};

// The points stand on a grid so fine that rounding moves none to be seen, and so coarse that numbers hold
// every product of its coordinates: even with those of the triangle around them, which reach twice as far.
constexpr std::int64_t kGridSize = (std::int64_t{1} << 29) - 4;

std::vector<GridPoint> PutOnGrid(const std::vector<PlanePoint>& points) {
  const auto [low, high] = FindExtent(points);
  const double size = std::max(high.x - low.x, high.y - low.y);
  const double scale = size > 0 ? kGridSize / size : 0;
  std::vector<GridPoint> places;
  places.reserve(points.size() + 3);
  for (const PlanePoint& point : points)
    places.push_back({std::llround((point.x - low.x) * scale), std::llround((point.y - low.y) * scale)});
  return places;
}

// Row after row, there and back: each point lies near the one before.
std::vector<int> SortByPlace(const std::vector<GridPoint>& places) {
  const std::int64_t rows = 1 + std::lround(std::sqrt(places.size()) / 2);
  auto key = [&](int point) {
    const std::int64_t row = places[point].y * rows / (kGridSize + 1);
    return std::pair(row, row % 2 ? -places[point].x : places[point].x);
  };
  std::vector<int> order(places.size());
  std::iota(order.begin(), order.end(), 0);
  std::sort(order.begin(), order.end(), [&](int a, int b) { return key(a) < key(b); });
  return order;
}

// Triangles that fill the plane around the points. Side i leads from corner i to the next one,
// counter-clockwise.
class Triangles {
 public:
  explicit Triangles(std::vector<GridPoint> places) : places_(std::move(places)) {
    const int first = static_cast<int>(places_.size());
    for (const GridPoint& corner : {GridPoint{-2, -2}, {2 * kGridSize + 4, -2}, {-2, 2 * kGridSize + 4}})
      places_.push_back(corner);
    triangles_.push_back({{first, first + 1, first + 2}});
    triangleAt_.assign(places_.size(), 0);
  }

  // False when another point stands there.
  bool AddPoint(int point);
  // Answers what stands in its way: another border, or a point, which is both ends then.
  std::optional<std::pair<int, int>> AddBorder(const Border& border);
  // Turns sides round until no circle around a triangle holds another point, as far as borders allow it.
  void MakeRound();
  std::vector<std::array<int, 3>> ListEnclosed() const;

 private:
  enum class Kind : char { kFree, kInner, kOutline };
  struct Triangle {
    std::array<int, 3> corners;
    std::array<int, 3> neighbours = {-1, -1, -1};
    std::array<Kind, 3> kinds = {};
  };
  struct Side {
    int triangle, index;
  };
  using Line = std::pair<int, int>;

  // Above 0 when c lies to the left of the way from a to b, 0 when on it.
  std::int64_t FindTurn(int a, int b, int c) const {
    const GridPoint &p = places_[a], &q = places_[b], &r = places_[c];
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
  }
  // Whether d lies in the circle around the three, which stand counter-clockwise.
  bool IsInCircle(int a, int b, int c, int d) const;

  int FindTriangleAround(int point) const;
  // The side that leads from one point to the other.
  std::optional<Side> FindSide(int from, int to) const;
  Side FindOtherSide(const Side& side) const;
  int FindOpposite(const Side& side) const { return triangles_[side.triangle].corners[(side.index + 2) % 3]; }

  // Makes the side the first one of its triangle.
  void PutFirst(const Side& side);
  void Put(int triangle, const Triangle& changed);
  // The first side is taken out, and one between the corners opposite to it put in: from the last corner of
  // this triangle, which stays the last one of both.
  void Flip(int triangle);
  void MakeRoundFrom(int triangle);

  // The free sides between two points, each from right to left, up to what stands in the way.
  struct Way {
    std::deque<Line> crossed;
    std::optional<Line> obstacle;
  };
  Way FindWay(int from, int to) const;
  void TurnAway(std::deque<Line> crossed, int from, int to);

  std::vector<GridPoint> places_;  // those of the triangle around all come last
  std::vector<Triangle> triangles_;
  std::vector<int> triangleAt_;  // one that has the point
  int last_ = 0;                 // where the next point is looked for first
};

bool Triangles::IsInCircle(int a, int b, int c, int d) const {
  auto to = [&](int point) {
    return GridPoint{places_[point].x - places_[d].x, places_[point].y - places_[d].y};
  };
  auto square = [](const GridPoint& way) { return Wide{way.x * way.x + way.y * way.y}; };
  auto cross = [](const GridPoint& p, const GridPoint& q) { return p.x * q.y - p.y * q.x; };
  const GridPoint p = to(a), q = to(b), r = to(c);
  return square(p) * cross(q, r) + square(q) * cross(r, p) + square(r) * cross(p, q) > 0;
}

int Triangles::FindTriangleAround(int point) const {
  int triangle = last_;
  for (int i = 0; i < 3;) {
    const Triangle& here = triangles_[triangle];
    if (FindTurn(here.corners[i], here.corners[(i + 1) % 3], point) >= 0) {
      ++i;
      continue;
    }
    triangle = here.neighbours[i];
    i = 0;
  }
  return triangle;
}

std::optional<Triangles::Side> Triangles::FindSide(int from, int to) const {
  // The triangles at a corner of the one around all don't close a ring.
  if (from >= static_cast<int>(places_.size()) - 3) {
    const std::optional<Side> back = FindSide(to, from);
    return back ? std::optional(FindOtherSide(*back)) : std::nullopt;
  }
  int triangle = triangleAt_[from];
  do {
    const Triangle& here = triangles_[triangle];
    const int index =
        static_cast<int>(std::find(here.corners.begin(), here.corners.end(), from) - here.corners.begin());
    if (here.corners[(index + 1) % 3] == to) return Side{triangle, index};
    triangle = here.neighbours[(index + 2) % 3];
  } while (triangle != triangleAt_[from]);
  return {};
}

Triangles::Side Triangles::FindOtherSide(const Side& side) const {
  const Triangle& here = triangles_[side.triangle];
  const int other = here.neighbours[side.index];
  const std::array<int, 3>& corners = triangles_[other].corners;
  const int to = here.corners[(side.index + 1) % 3];
  return {other, static_cast<int>(std::find(corners.begin(), corners.end(), to) - corners.begin())};
}

void Triangles::PutFirst(const Side& side) {
  Triangle& triangle = triangles_[side.triangle];
  auto turn = [&](auto& values) { std::rotate(values.begin(), values.begin() + side.index, values.end()); };
  turn(triangle.corners);
  turn(triangle.neighbours);
  turn(triangle.kinds);
}

void Triangles::Put(int triangle, const Triangle& changed) {
  triangles_[triangle] = changed;
  for (int i = 0; i < 3; ++i) {
    triangleAt_[changed.corners[i]] = triangle;
    if (changed.neighbours[i] < 0) continue;
    const std::array<int, 3>& corners = triangles_[changed.neighbours[i]].corners;
    const int end = changed.corners[(i + 1) % 3];
    const auto side = std::find(corners.begin(), corners.end(), end) - corners.begin();
    if (side < 3) triangles_[changed.neighbours[i]].neighbours[side] = triangle;
  }
}

void Triangles::Flip(int triangle) {
  const Side across = FindOtherSide({triangle, 0});
  PutFirst(across);
  const Triangle here = triangles_[triangle], there = triangles_[across.triangle];
  const int last = here.corners[2], opposite = there.corners[2];
  triangles_[across.triangle].corners = {-1, -1, -1};  // nobody finds its old sides
  Put(triangle, {{here.corners[0], opposite, last},
                 {there.neighbours[1], across.triangle, here.neighbours[2]},
                 {there.kinds[1], Kind::kFree, here.kinds[2]}});
  Put(across.triangle, {{opposite, here.corners[1], last},
                        {there.neighbours[2], here.neighbours[1], triangle},
                        {there.kinds[2], here.kinds[1], Kind::kFree}});
}

bool Triangles::AddPoint(int point) {
  const int first = FindTriangleAround(point);
  const Triangle around = triangles_[first];
  int besides = 0;  // how many sides the point stands on
  for (int i = 0; i < 3; ++i) besides += FindTurn(around.corners[i], around.corners[(i + 1) % 3], point) == 0;
  if (besides > 1) return false;

  const int second = static_cast<int>(triangles_.size()), third = second + 1;
  triangles_.resize(triangles_.size() + 2, {{-1, -1, -1}});
  const auto& [a, b, c] = around.corners;
  Put(first, {{a, b, point}, {around.neighbours[0], second, third}});
  Put(second, {{b, c, point}, {around.neighbours[1], third, first}});
  Put(third, {{c, a, point}, {around.neighbours[2], first, second}});
  for (int triangle : {first, second, third}) MakeRoundFrom(triangle);
  last_ = first;
  return true;
}

// The last corner is the new point. A triangle without height has it on its first side.
void Triangles::MakeRoundFrom(int triangle) {
  std::vector<int> open = {triangle};
  while (!open.empty()) {
    const int next = open.back();
    open.pop_back();
    const Triangle& here = triangles_[next];
    if (here.neighbours[0] < 0) continue;
    const auto& [a, b, point] = here.corners;
    if (FindTurn(a, b, point) != 0 && !IsInCircle(a, b, point, FindOpposite(FindOtherSide({next, 0}))))
      continue;
    open.push_back(here.neighbours[0]);
    open.push_back(next);
    Flip(next);
  }
}

Triangles::Way Triangles::FindWay(int from, int to) const {
  std::optional<Side> side;
  int triangle = triangleAt_[from];
  do {
    const Triangle& here = triangles_[triangle];
    const int index =
        static_cast<int>(std::find(here.corners.begin(), here.corners.end(), from) - here.corners.begin());
    const int right = here.corners[(index + 1) % 3], left = here.corners[(index + 2) % 3];
    const std::int64_t rightTurn = FindTurn(from, to, right), leftTurn = FindTurn(from, to, left);
    if (rightTurn == 0 && leftTurn > 0) return {{}, Line{right, right}};
    if (rightTurn < 0 && leftTurn > 0) side = {triangle, (index + 1) % 3};
    triangle = here.neighbours[(index + 2) % 3];
  } while (!side && triangle != triangleAt_[from]);
  if (!side) return {{}, Line{to, to}};  // the border leads nowhere

  Way way;
  for (;;) {
    const Triangle& here = triangles_[side->triangle];
    const Line line = {here.corners[side->index], here.corners[(side->index + 1) % 3]};
    if (here.kinds[side->index] != Kind::kFree) return {{}, line};
    way.crossed.push_back(line);
    const Side across = FindOtherSide(*side);
    const int next = FindOpposite(across);
    if (next == to) return way;
    const std::int64_t turn = FindTurn(from, to, next);
    if (turn == 0) return {{}, Line{next, next}};
    side = {across.triangle, (across.index + (turn > 0 ? 1 : 2)) % 3};
  }
}

void Triangles::TurnAway(std::deque<Line> crossed, int from, int to) {
  while (!crossed.empty()) {
    const Line line = crossed.front();
    crossed.pop_front();
    const Side side = *FindSide(line.first, line.second);
    const int near = FindOpposite(side), far = FindOpposite(FindOtherSide(side));
    if (FindTurn(near, line.first, far) <= 0 || FindTurn(far, line.second, near) <= 0) {
      crossed.push_back(line);  // once those beside it are gone
      continue;
    }
    PutFirst(side);
    Flip(side.triangle);
    const std::int64_t nearTurn = FindTurn(from, to, near), farTurn = FindTurn(from, to, far);
    if (nearTurn < 0 && farTurn > 0) crossed.emplace_back(near, far);
    if (nearTurn > 0 && farTurn < 0) crossed.emplace_back(far, near);
  }
}

std::optional<Triangles::Line> Triangles::AddBorder(const Border& border) {
  std::optional<Side> side = FindSide(border.from, border.to);
  if (!side) {
    Way way = FindWay(border.from, border.to);
    if (way.obstacle) return way.obstacle;
    TurnAway(std::move(way.crossed), border.from, border.to);
    side = FindSide(border.from, border.to);
  }
  const Side across = FindOtherSide(*side);
  Kind& kind = triangles_[side->triangle].kinds[side->index];
  // An outline that comes back the same way has the area on both sides, or on none.
  const bool isOutline = border.isOutline != (kind == Kind::kOutline);
  kind = triangles_[across.triangle].kinds[across.index] = isOutline ? Kind::kOutline : Kind::kInner;
  return {};
}

void Triangles::MakeRound() {
  std::vector<int> open(triangles_.size());
  std::iota(open.begin(), open.end(), 0);
  while (!open.empty()) {
    const int triangle = open.back();
    open.pop_back();
    for (int i = 0; i < 3; ++i) {
      const Triangle& here = triangles_[triangle];
      if (here.kinds[i] != Kind::kFree || here.neighbours[i] < 0) continue;
      const auto& [a, b, c] = here.corners;
      if (!IsInCircle(a, b, c, FindOpposite(FindOtherSide({triangle, i})))) continue;
      open.push_back(here.neighbours[i]);
      open.push_back(triangle);
      PutFirst({triangle, i});
      Flip(triangle);
      break;
    }
  }
}

std::vector<std::array<int, 3>> Triangles::ListEnclosed() const {
  enum class Place : char { kUnknown, kOutside, kInside };
  std::vector<Place> places(triangles_.size(), Place::kUnknown);
  std::vector<int> open = {triangleAt_.back()};
  places[open.front()] = Place::kOutside;
  std::vector<std::array<int, 3>> enclosed;
  while (!open.empty()) {
    const int next = open.back();
    open.pop_back();
    const Triangle& here = triangles_[next];
    const bool isInside = places[next] == Place::kInside;
    if (isInside) enclosed.push_back(here.corners);
    for (int i = 0; i < 3; ++i) {
      if (here.neighbours[i] < 0) continue;
      const bool isInsideThere = isInside != (here.kinds[i] == Kind::kOutline);
      const Place there = isInsideThere ? Place::kInside : Place::kOutside;
      Place& known = places[here.neighbours[i]];
      if (known == Place::kUnknown) {
        known = there;
        open.push_back(here.neighbours[i]);
      }
      if (known != there) return {};  // an outline with an open end
    }
  }
  return enclosed;
}

}  // namespace

std::pair<PlanePoint, PlanePoint> FindExtent(const std::vector<PlanePoint>& points) {
  PlanePoint low = points.front(), high = low;
  for (const PlanePoint& point : points) {
    low = {std::min(low.x, point.x), std::min(low.y, point.y)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y)};
  }
  return {low, high};
}

std::vector<std::array<int, 3>> Triangulate(const std::vector<PlanePoint>& points,
                                            const std::vector<Border>& borders,
                                            std::vector<Obstacle>* obstacles) {
  if (points.empty()) return {};
  const std::vector<GridPoint> places = PutOnGrid(points);
  Triangles triangles(places);
  for (int point : SortByPlace(places))
    if (!triangles.AddPoint(point)) return {};
  std::vector<Obstacle> met;
  for (int i = 0; i < static_cast<int>(borders.size()); ++i)
    if (const auto line = triangles.AddBorder(borders[i])) met.push_back({i, line->first, line->second});
  if (!met.empty()) {
    if (obstacles) *obstacles = std::move(met);
    return {};
  }
  triangles.MakeRound();
  return triangles.ListEnclosed();
}

}  // namespace vek::geometry
