#include "platform/polyhedral/polygons.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>
#include <utility>

#include "platform/geometry/triangulation.h"
#include "platform/math/polygons.h"
#include "platform/polyhedral/mesh.h"

namespace vek::mesh {

namespace {

using geometry::Border;
using geometry::Obstacle;
using geometry::PlanePoint;

// An outer loop and its holes.
struct Area {
  double size;
  std::vector<const Loop*> loops;
};

std::vector<Area> FindAreas(const std::vector<Loop>& loops, const std::vector<VekMathPoint2D>& places) {
  std::vector<Area> areas;
  std::vector<const Loop*> holes;
  const auto place = std::views::transform([&](int corner) { return places[corner]; });
  for (const Loop& loop : loops) {
    if (loop.size() < 3) continue;
    const double size = VekGetArea(loop | place);
    if (size > 0)
      areas.push_back({size, {&loop}});
    else
      holes.push_back(&loop);
  }
  // A hole belongs to the smallest area around it.
  std::sort(areas.begin(), areas.end(), [](const Area& a, const Area& b) { return a.size < b.size; });
  for (const Loop* hole : holes) {
    const VekMathPoint2D inside = places[(*hole)[0]] + (places[(*hole)[1]] - places[(*hole)[0]]) * 0.5;
    const auto around = std::find_if(areas.begin(), areas.end(), [&](const Area& area) {
      return VekIsInPolygon(inside, *area.loops.front() | place);
    });
    if (around != areas.end()) around->loops.push_back(hole);
  }
  return areas;
}

// The sides of one area.
class Outline {
 public:
  Outline(const Area& area, const std::vector<VekMathPoint2D>& places);
  void Fill(std::vector<VekPolyTriangle>& triangles);

 private:
  int AddPoint(int number, const VekMathPoint2D& place);
  // Whichever way it leads. One past the last when there is none.
  std::size_t FindSide(int a, int b) const;
  void Untangle(const std::vector<Obstacle>& obstacles, std::vector<VekPolyTriangle>& triangles);
  void FillBetween(const Border& side, const Border& other, std::vector<VekPolyTriangle>& triangles) const;
  VekPolyTriangle Between(int a, int b, int c) const { return {numbers_[a], numbers_[b], numbers_[c]}; }

  // Those of the loops. Here they are counted from 0.
  std::vector<int> numbers_;
  std::vector<PlanePoint> points_;
  std::unordered_map<int, int> pointOf_;
  std::vector<Border> sides_;
};

Outline::Outline(const Area& area, const std::vector<VekMathPoint2D>& places) {
  for (const Loop* loop : area.loops) {
    int last = AddPoint(loop->back(), places[loop->back()]);
    for (int number : *loop) {
      const int next = AddPoint(number, places[number]);
      sides_.push_back({last, next});
      last = next;
    }
  }
}

int Outline::AddPoint(int number, const VekMathPoint2D& place) {
  const auto [point, isNew] = pointOf_.emplace(number, static_cast<int>(numbers_.size()));
  if (isNew) {
    numbers_.push_back(number);
    points_.push_back({place.GetX(), place.GetY()});
  }
  return point->second;
}

std::size_t Outline::FindSide(int a, int b) const {
  const auto side = std::find_if(sides_.begin(), sides_.end(), [&](const Border& each) {
    return std::minmax(each.from, each.to) == std::minmax(a, b);
  });
  return side - sides_.begin();
}

void Outline::Fill(std::vector<VekPolyTriangle>& triangles) {
  std::vector<Obstacle> obstacles;
  do {
    Untangle(obstacles, triangles);
    obstacles.clear();
    for (const auto& [a, b, c] : geometry::Triangulate(points_, sides_, &obstacles))
      triangles.push_back(Between(a, b, c));
  } while (!obstacles.empty());
}

// Points are rounded: sides that should only touch may cross. Two that do exchange their ends, and the
// triangles between the old sides and the new ones keep the surface closed. It ends because the new ones are
// shorter.
void Outline::Untangle(const std::vector<Obstacle>& obstacles, std::vector<VekPolyTriangle>& triangles) {
  std::vector<bool> isChanged(sides_.size());
  for (const auto& [number, from, to] : obstacles) {
    if (isChanged[number]) continue;
    if (from == to) {
      const int end = std::exchange(sides_[number].to, from);
      sides_.push_back({from, end});
      isChanged.push_back(true);
      triangles.push_back(Between(sides_[number].from, end, from));
    } else {
      const std::size_t crossed = FindSide(from, to);
      if (crossed == sides_.size() || isChanged[crossed]) continue;
      FillBetween(sides_[number], sides_[crossed], triangles);
      std::swap(sides_[number].to, sides_[crossed].to);
      isChanged[crossed] = true;
    }
    isChanged[number] = true;
  }
  std::erase_if(sides_, [](const Border& side) { return side.from == side.to; });
  std::erase_if(triangles, IsDegenerate);
}

// Of the two ways to part the corners, that which covers less.
void Outline::FillBetween(const Border& side, const Border& other,
                          std::vector<VekPolyTriangle>& triangles) const {
  const int a = side.from, b = side.to, c = other.from, d = other.to;
  auto sizeOf = [&](int i, int j, int k) {
    const PlanePoint &p = points_[i], &q = points_[j], &r = points_[k];
    return std::abs((q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x));
  };
  if (sizeOf(a, b, c) + sizeOf(a, c, d) < sizeOf(a, b, d) + sizeOf(b, c, d))
    triangles.insert(triangles.end(), {Between(a, b, c), Between(a, c, d)});
  else
    triangles.insert(triangles.end(), {Between(a, b, d), Between(b, c, d)});
}

}  // namespace

std::vector<VekPolyTriangle> Triangulate(const std::vector<Loop>& loops,
                                         const std::vector<VekMathPoint2D>& places) {
  std::vector<VekPolyTriangle> triangles;
  for (const Area& area : FindAreas(loops, places)) Outline(area, places).Fill(triangles);
  return triangles;
}

}  // namespace vek::mesh
