#include "platform/hidden_line/clipping.h"

#include <map>
#include <tuple>

namespace vek::hlr {

Vec Between(const Vec& a, const Vec& b, double heightA, double heightB) {
  if (std::tie(b.x, b.y, b.z) < std::tie(a.x, a.y, a.z)) return Between(b, a, heightB, heightA);
  return a + (b - a) * (heightA / (heightA - heightB));
}

// ---- Areas ----

double ClippingArea::GetHeight(int side, const Vec& point) const {
  const Vec own = place.PlaceBack(point);
  if (side == 0) return std::abs(own.z) < near ? 0 : own.z;
  const double size = side < 3 ? halfWidth : halfHeight, at = side < 3 ? own.x : own.y;
  return size + (side % 2 ? -at : at);
}

bool ClippingArea::Takes(const Vec& point) const {
  for (int side = 0; side < kSides; ++side)
    if (GetHeight(side, point) <= 0) return false;
  return true;
}

bool ClippingArea::FindTaken(Vec& from, Vec& to, int side) const {
  for (; side < kSides; ++side) {
    const double atFrom = GetHeight(side, from), atTo = GetHeight(side, to);
    if (std::max(atFrom, atTo) <= 0) return false;
    if (std::min(atFrom, atTo) < 0) (atFrom < 0 ? from : to) = Between(from, to, atFrom, atTo);
  }
  return true;
}

void CutSegment(const Vec& from, const Vec& to, const std::vector<ClippingArea>& areas,
                const std::pair<int, int>& own, const UseSegment& use, int first) {
  for (; first < static_cast<int>(areas.size()); ++first) {
    Vec start = from, end = to;
    if (first == own.first || first == own.second || !areas[first].FindTaken(start, end)) continue;
    if ((start - from).Length() > 0) CutSegment(from, start, areas, own, use, first + 1);
    if ((to - end).Length() > 0) CutSegment(end, to, areas, own, use, first + 1);
    return;
  }
  use(from, to);
}

// ---- Faces ----

void CutFace::AddTriangle(const Vec& a, const Vec& b, const Vec& c, int face, int solid) {
  const Vec corners[] = {a, b, c};
  const double heights[] = {area_.GetHeight(0, a), area_.GetHeight(0, b), area_.GetHeight(0, c)};
  const auto [low, high] = std::minmax({heights[0], heights[1], heights[2]});
  if (low > 0 || high < 0) return;
  const bool liesIn = low == high, facesUp = ((b - a) ^ (c - a)) * area_.place.z > 0;
  Vec on[3];
  int count = 0;
  for (int i = 0; i < 3; ++i) {
    const int next = (i + 1) % 3;
    if (liesIn)
      sides_.push_back({{corners[i], corners[next], face}, solid, false, false, !facesUp, facesUp});
    else if (heights[i] == 0)
      on[count++] = corners[i];
    else if (heights[i] * heights[next] < 0)
      on[count++] = Between(corners[i], corners[next], heights[i], heights[next]);
  }
  if (count == 2) sides_.push_back({{on[0], on[1], face}, solid, high > 0, low < 0, high > 0, low < 0});
}

void CutFace::IndexSides() {
  std::vector<Box> boxes(sides_.size());
  for (std::size_t i = 0; i < sides_.size(); ++i) {
    boxes[i].Add(sides_[i].edge.from);
    boxes[i].Add(sides_[i].edge.to);
  }
  tree_ = BoxTree(boxes);
}

std::vector<CutFace::Edge> CutFace::ListEdges() const {
  using Ends = std::tuple<double, double, double, double, double, double>;
  struct Neighbours {
    Edge edge;
    bool upper = false, lower = false;
    bool isBorder = false;  // of what lies in the plane
    bool IsCut() const { return upper && lower; }
  };
  std::map<Ends, Neighbours> inPlane;
  std::vector<Edge> edges;
  for (const Side& side : sides_) {
    if (side.isAbove && side.isBelow) {
      edges.push_back(side.edge);
      continue;
    }
    Vec p = side.edge.from, q = side.edge.to;
    if (std::tie(q.x, q.y, q.z) < std::tie(p.x, p.y, p.z)) std::swap(p, q);
    Neighbours& known = inPlane[{p.x, p.y, p.z, q.x, q.y, q.z}];
    const bool wasCut = known.IsCut();
    known.edge = side.edge;
    known.upper |= side.isOfUpper;
    known.lower |= side.isOfLower;
    known.isBorder ^= !side.isAbove && !side.isBelow;
    if (!area_.cutsTouched && !wasCut && known.IsCut()) edges.push_back(side.edge);
  }
  // Where a face in the plane ends, the solid may go on.
  for (const auto& [ends, known] : inPlane)
    if (area_.cutsTouched && known.isBorder != known.IsCut()) edges.push_back(known.edge);
  return edges;
}

// From the low end to the high one. With an odd number of crossings the line runs through a gap of the solid:
// nobody knows what is inside.
template <class IsFace, class Use>
void CutFace::ForEachStretchOfSolid(std::span<const Crossing> crossings, const IsFace& isFace,
                                    const Use& use) {
  bool isAbove = false, isBelow = false;
  for (const Crossing& crossing : crossings) {
    isAbove ^= crossing.side->isAbove;
    isBelow ^= crossing.side->isBelow;
  }
  if (isAbove || isBelow) return;
  const Crossing* start = nullptr;
  for (const Crossing& crossing : crossings) {
    isAbove ^= crossing.side->isAbove;
    isBelow ^= crossing.side->isBelow;
    const bool goesOn = isFace(isAbove, isBelow);
    if (goesOn == (start != nullptr)) continue;
    if (start && start->at < crossing.at) use(*start, crossing);
    start = goesOn ? &crossing : nullptr;
  }
}

template <class IsFace, class Use>
void CutFace::ForEachStretch(std::vector<Crossing>& crossings, const IsFace& isFace, const Use& use) {
  std::sort(crossings.begin(), crossings.end(), [](const Crossing& a, const Crossing& b) {
    return std::tie(a.side->solid, a.at) < std::tie(b.side->solid, b.at);
  });
  for (auto first = crossings.begin(); first != crossings.end();) {
    const auto next = std::find_if(
        first, crossings.end(), [&](const Crossing& each) { return each.side->solid != first->side->solid; });
    ForEachStretchOfSolid({first, next}, isFace, use);
    first = next;
  }
}

std::vector<CutFace::Edge> CutFace::FindCorners(const ClippingArea& other) const {
  const Vec along = area_.place.z ^ other.place.z;
  if (along.Length() < 1e-6 * area_.place.z.Length() * other.place.z.Length()) return {};
  std::vector<Crossing> crossings;
  for (const Side& side : sides_) {
    const Vec &p = side.edge.from, &q = side.edge.to;
    const double atP = other.GetHeight(0, p), atQ = other.GetHeight(0, q);
    if ((!side.isAbove && !side.isBelow) || (atP > 0) == (atQ > 0)) continue;
    const Vec point = Between(p, q, atP, atQ);
    crossings.push_back({point * along, point, &side});
  }
  std::vector<Edge> edges;
  // What only bounds the solid below ends there, too.
  ForEachStretch(
      crossings, [&](bool isAbove, bool isBelow) { return isBelow || (isAbove && area_.cutsTouched); },
      [&](const Crossing& from, const Crossing& to) {
        edges.push_back({from.point, to.point, from.side->edge.face});
      });
  return edges;
}

void CutFace::ForEachSpan(double low, int rows, const UseSegment& use) const {
  auto findRow = [&](double y) {
    return static_cast<int>(std::clamp(std::ceil(y - low - 0.5), 0.0, double(rows)));
  };
  std::vector<const Side*> near;
  tree_.Search([&](const Box& box) { return box.high.y >= low && box.low.y <= low + rows; },
               [&](int side) {
                 near.push_back(&sides_[side]);
                 return false;
               });
  int first = rows, end = 0;
  for (const Side* side : near)
    for (const Vec& point : {side->edge.from, side->edge.to}) {
      first = std::min(first, findRow(point.y));
      end = std::max(end, findRow(point.y));
    }
  if (first >= end) return;
  const Vec &origin = area_.place.o, &normal = area_.place.z;
  std::vector<std::vector<Crossing>> crossings(end - first);
  for (const Side* side : near) {
    if (!side->isAbove && !side->isBelow) continue;
    const Vec &from = side->edge.from, &to = side->edge.to;
    const auto [start, behind] = std::minmax({findRow(from.y), findRow(to.y)});
    for (int row = start; row < behind; ++row) {
      const double y = low + row + 0.5, x = from.x + (y - from.y) * ((to.x - from.x) / (to.y - from.y));
      const double depth = origin.z - Dot2(normal, Vec{x, y, 0} - origin) / normal.z;
      crossings[row - first].push_back({x, {x, y, depth}, side});
    }
  }
  for (std::vector<Crossing>& row : crossings)
    ForEachStretch(
        row,
        [&](bool isAbove, bool isBelow) {
          return area_.cutsTouched ? isAbove || isBelow : isAbove && isBelow;
        },
        [&](const Crossing& from, const Crossing& to) { use(from.point, to.point); });
}

}  // namespace vek::hlr
