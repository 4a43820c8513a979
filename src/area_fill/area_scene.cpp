/*
 * Finds the flat regions where filled bodies lie, looking down the z axis, and tells for each what
 * is in front. After the bodies are added, FindAreas marks those that can matter and indexes their
 * triangles; filled bodies with nothing near them are then treated alone, once for each shape. The
 * rest go together: outlines, cuts by boxes and, on request, crossings become flat lines, from
 * which FindRegions makes regions with FindKindAt to judge them. The marks, trees and lines are
 * shared between these steps, so each step needs the ones before it.
 */
#include "area_fill/area_scene.h"

#include <map>
#include <unordered_map>

using vek::hlr::Box;
using vek::hlr::BoxTree;

// ---- The box ----

TrimmingBox::TrimmingBox(const VekMathPoint& origin, const VekMathVector edges[3]) : origin(origin) {
  // Planes i and i + 3 face each other, with normals that point out of the box. With edges 2, 3
  // and 4 along the axes from the origin, plane 0 looks to -x at (0, 0, 0) and plane 3 to +x at
  // (2, 3, 4).
  for (int i = 0; i < 3; ++i) {
    this->edges[i] = edges[i];
    const VekMathVector across = (edges[(i + 1) % 3] ^ edges[(i + 2) % 3]).Normalized();
    normals[i + 3] = across * edges[i] < 0 ? -across : across;  // a mirrored box turns left
    normals[i] = normals[i + 3] * -1;
    points[i] = origin;
    points[i + 3] = origin + edges[0] + edges[1] + edges[2];
  }
}

// The normals are worked out anew from the moved edges, because a matrix that stretches or skews
// would not keep them upright on their planes.
TrimmingBox TrimmingBox::Moved(const Vek4x4Matrix& matrix) const {
  const VekMathVector moved[] = {matrix * edges[0], matrix * edges[1], matrix * edges[2]};
  return TrimmingBox(matrix * origin, moved);
}

namespace {

VekMathPoint2D Flat(const VekMathPoint& p) {
  return {p.GetX(), p.GetY()};
}

// Surfaces nearer than this are one.
constexpr double kSame = 1e-3;

struct SpaceSegment {
  VekMathPoint from, to;
};

// None where the triangle lies in the plane.
std::optional<SpaceSegment> CutByPlane(const std::array<VekMathPoint, 3>& corners, const VekMathPoint& point,
                                       const VekMathVector& normal) {
  // These are distances only because the normal has length 1; kSame is compared with them.
  double away[3];
  for (int i = 0; i < 3; ++i) away[i] = (corners[i] - point) * normal;
  if (std::all_of(away, away + 3, [](double distance) { return std::abs(distance) < kSame; })) return {};
  VekMathPoint ends[2];
  int count = 0;
  for (int i = 0; i < 3; ++i) {
    const int next = (i + 1) % 3;
    // Zero counts as not negative, so the sign changes on two sides or on none, and two ends are
    // enough room. Distances of 3 and -1 put the end at 3 / 4 of the side. A corner that just
    // touches may give two equal ends.
    if ((away[i] < 0) != (away[next] < 0))
      ends[count++] = corners[i] + (corners[next] - corners[i]) * (away[i] / (away[i] - away[next]));
  }
  if (count < 2) return {};
  return SpaceSegment{ends[0], ends[1]};
}

// To what lies above or below a triangle that looks up.
std::optional<SpaceSegment> ClipFlat(SpaceSegment segment, const std::array<VekMathPoint, 3>& corners) {
  // The corners must run counter-clockwise as seen from above, so that inside is to the left of
  // each side. The segment is shortened by one side after the other, and its height goes along.
  for (int i = 0; i < 3; ++i) {
    const VekMathPoint2D a = Flat(corners[i]);
    const VekMathVector2D along = Flat(corners[(i + 1) % 3]) - a;
    const double from = along ^ (Flat(segment.from) - a), to = along ^ (Flat(segment.to) - a);
    if (from < 0 && to < 0) return {};
    // With distances of -1 and 3 the start moves a quarter of the way towards the end.
    if ((from < 0) == (to < 0)) continue;
    (from < 0 ? segment.from : segment.to) =
        segment.from + (segment.to - segment.from) * (from / (from - to));
  }
  return segment;
}

}  // namespace

// ---- The scene ----

int AreaScene::Add(std::shared_ptr<const TurnedBody> body, const VekMathVector& place, int kind,
                   const void* owner) {
  // The shape may be shared by many bodies; only the place is the body's own, so the extent has to
  // be moved there.
  const Box extent = body->extent.Moved(ToVec(VekMathPoint() + place));
  bodies_.push_back({std::move(body), place, kind, -1, owner, extent});
  // Only a filled body makes the index of filled ones out of date; others can be added without
  // building it again.
  isIndexed_ &= kind == kEmpty;
  return static_cast<int>(bodies_.size()) - 1;
}

int AreaScene::Add(const TessellatedBody& body, const Vek4x4Matrix& view, int kind, const TrimmingBox* box) {
  VekMathVector x, y, z;
  VekMathPoint origin;
  view.GetComponents(x, y, z, origin);
  const VekMathVector place = origin - VekMathPoint();
  const int number =
      Add(std::make_shared<TurnedBody>(body, VekMathTransformation({x, y, z}, place)), place, kind);
  // Only the last box is compared, by its address. Bodies loaded one after another under one box
  // share it; for boxes A, A, B, A three are stored.
  if (box && box != lastBox_) {
    boxes_.push_back(box->Moved(view));
    lastBox_ = box;
  }
  if (box) bodies_[number].box = static_cast<int>(boxes_.size()) - 1;
  return number;
}

// The points belong to the shared shape, so the body's place is added each time they are needed.
AreaScene::Corners AreaScene::GetCorners(const Triangle& triangle) const {
  const Body& body = bodies_[triangle.body];
  const std::vector<VekMathPoint>& points = body.shape->points;
  const auto& [a, b, c] = triangle.shape->corners;
  return {points[a] + body.place, points[b] + body.place, points[c] + body.place};
}

// ---- What matters ----

static bool MeetFlat(const Box& a, const Box& b) {
  return a.low.x <= b.high.x && a.high.x >= b.low.x && a.low.y <= b.high.y && a.high.y >= b.low.y;
}

// What nowhere rises above the floor of a filled body can neither hide nor cross it.
template <class FindHighest>
bool AreaScene::RisesAboveFilled(const Box& extent, const FindHighest& findHighest) const {
  // The flat test and the z test are cheap and leave few bodies for the exact one, which measures
  // along the filled body's own up. The floor is stored without the place, which is therefore
  // added. As kSame is meant along z, it is scaled by the z part of up.
  return filledTree_.Search(
      [&](const Box& filled) { return MeetFlat(filled, extent) && filled.low.z <= extent.high.z; },
      [&](int index) {
        const Body& filled = bodies_[filled_[index]];
        const VekMathVector& up = filled.shape->up;
        return findHighest(*filled.shape) > filled.shape->floor + up * filled.place + kSame * up.GetZ();
      });
}

// Measuring the corners is enough: no point of a triangle or box reaches farther in a direction
// than one of its corners.
template <class Points>
bool AreaScene::RisesAboveFilled(const Points& points) const {
  Box extent;
  for (const VekMathPoint& point : points) extent.Add(ToVec(point));
  return RisesAboveFilled(extent, [&](const TurnedBody& filled) {
    double highest = -VekMathInfinite;
    for (const VekMathPoint& point : points)
      highest = std::max(highest, filled.up * (point - VekMathPoint()));
    return highest;
  });
}

// The tree numbers its boxes from 0 among the filled bodies alone; filled_ leads back to the body.
// The boxes are grown by the tolerance, so bodies that nearly touch count as meeting.
void AreaScene::IndexFilled() {
  if (isIndexed_) return;
  filled_.clear();
  std::vector<Box> boxes;
  for (int i = 0; i < static_cast<int>(bodies_.size()); ++i)
    if (bodies_[i].kind) {
      filled_.push_back(i);
      boxes.push_back(bodies_[i].extent.Grown(tolerance_));
    }
  filledTree_ = BoxTree(boxes);
  isIndexed_ = true;
}

// The answer holds for the filled bodies added so far; one added later can turn a no into a yes.
bool AreaScene::MayMatter(const std::array<VekMathPoint, 8>& corners) {
  IndexFilled();
  return RisesAboveFilled(corners);
}

// Most bodies stand beside or behind all that is filled. Equal ones are measured once for all faces that look
// the same way.
void AreaScene::FindWhatMatters() {
  IndexFilled();
  // The height is kept without the place, which is added for each body. A hundred equal bodies
  // over filled ones that look straight up are so measured once.
  std::map<std::tuple<const TurnedBody*, double, double, double>, double> heights;
  for (Body& body : bodies_) {
    auto findHighest = [&](const TurnedBody& filled) {
      const VekMathVector& up = filled.up;
      const auto [known, isNew] = heights.try_emplace({body.shape.get(), up.GetX(), up.GetY(), up.GetZ()});
      if (isNew) known->second = body.shape->FindHighest(up);
      return known->second + up * body.place;
    };
    // On the planes of a box a body may show higher than it is.
    body.matters = body.kind || body.box >= 0 || RisesAboveFilled(body.extent, findHighest);
  }
}

AreaScene::Triangles AreaScene::IndexTriangles(bool ofFilled) const {
  Triangles index;
  std::vector<Box> boxes;
  auto isWanted = [&](const Body& body) {
    // Bodies already treated alone drop out, so an index built later is smaller than one built
    // before.
    return body.matters && !body.isDone && (body.kind != kEmpty) == ofFilled;
  };
  std::size_t most = 0;
  for (const Body& body : bodies_)
    if (isWanted(body)) most += body.shape->triangles.size();
  index.all.reserve(most);
  boxes.reserve(most);
  for (int i = 0; i < static_cast<int>(bodies_.size()); ++i) {
    const Body& body = bodies_[i];
    if (!isWanted(body)) continue;
    for (const TurnedBody::Triangle& shape : body.shape->triangles) {
      // What is seen from the side, as most of a hole, hides nothing; but a box may cut it.
      if (!shape.facing && body.box < 0) continue;
      // This points into the body's shape and stays good as long as the body keeps it.
      const Triangle triangle{&shape, i};
      const Corners corners = GetCorners(triangle);
      // A single triangle may lie below all floors although its body rises above one. With a box
      // it stays, because its cuts are needed.
      if (!ofFilled && body.box < 0 && !RisesAboveFilled(corners)) continue;
      Box box;
      for (const VekMathPoint& corner : corners) box.Add(ToVec(corner));
      boxes.push_back(box);
      index.all.push_back(triangle);
    }
  }
  index.tree = BoxTree(boxes);
  return index;
}

// ---- What is in front ----

std::vector<AreaScene::Hit> AreaScene::FindHits(const VekMathPoint2D& point) const {
  constexpr double kBand = 1e-6;  // no line of sight slips through between two triangles
  const double x = point.GetX(), y = point.GetY();
  std::vector<Hit> hits;
  auto isNear = [&](const Box& box) {
    return box.low.x <= x + kBand && box.high.x >= x - kBand && box.low.y <= y + kBand &&
           box.high.y >= y - kBand;
  };
  for (const Triangles* triangles : {&ofFilled_, &ofOthers_})
    triangles->tree.Search(isNear, [&](int index) {
      const auto& [shape, body] = triangles->all[index];
      if (!shape->facing) return false;
      const Corners corners = GetCorners(triangles->all[index]);
      for (int i = 0; i < 3; ++i) {
        const VekMathPoint2D a = Flat(corners[i]);
        const VekMathVector2D along = Flat(corners[(i + 1) % 3]) - a;
        // The product with the facing makes inside positive for triangles seen from either side.
        // Scaled by the length of the side, the band is a true distance.
        if ((along ^ (point - a)) * shape->facing < -kBand * along.Norm()) return false;
      }
      const VekMathPoint& corner = corners[0];
      const VekMathVector& normal = shape->normal;
      // The way down the plane from the corner; the normal's z is not zero, as triangles seen from
      // the side were turned away above. With normal (0.6, 0, 0.8) and 4 to the right it is 3, so
      // the depth is 3 less.
      const double rise =
          (normal.GetX() * (x - corner.GetX()) + normal.GetY() * (y - corner.GetY())) / normal.GetZ();
      hits.push_back({body, corner.GetZ() - rise, shape});
      return false;
    });
  // By body, and within a body from above, since a greater depth is nearer to the eye.
  // ForEachFront needs the hits of a body side by side.
  std::sort(hits.begin(), hits.end(),
            [](const Hit& a, const Hit& b) { return std::tie(a.body, b.depth) < std::tie(b.body, a.depth); });
  return hits;
}

// The hits are those of one body, from above.
std::optional<AreaScene::Front> AreaScene::AreaIntersectBodyLine(const VekMathPoint2D& point,
                                                                 const Hit* begin, const Hit* end) const {
  // There must be at least one hit. None is answered where the box leaves nothing of the body on
  // this line.
  const Body& body = bodies_[begin->body];
  auto surface = [&](const Hit& hit) {
    constexpr double kShare = 1.5, kMost = 0.5;  // with room for sags that are measured too small
    // The sag is measured across the surface, the margin along the line of sight, so a steep face
    // gets more: a sag of 0.1 with 0.5 for the normal's z gives 0.3.
    const double margin = kShare * body.shape->sag / std::abs(hit.triangle->normal.GetZ());
    return Front{hit.depth, body.kind, std::clamp(margin, kSame / 2, kMost)};
  };
  if (body.box < 0) return surface(*begin);

  const TrimmingBox& box = boxes_[body.box];
  // The line of sight is narrowed to the part inside the box: planes that look down raise the low
  // end, planes that look up lower the high end.
  double low = -VekMathInfinite, high = VekMathInfinite;
  int top = 0, bottom = 0;
  for (int plane = 0; plane < TrimmingBox::kPlanes; ++plane) {
    const VekMathVector& normal = box.normals[plane];
    const VekMathPoint& on = box.points[plane];
    const double aside =
        normal.GetX() * (point.GetX() - on.GetX()) + normal.GetY() * (point.GetY() - on.GetY());
    constexpr double kFromTheSide = 1e-6;
    if (std::abs(normal.GetZ()) < kFromTheSide) {
      // Such a plane has no depth on this line: the whole line is either outside it or not limited
      // by it.
      if (aside > 0) return {};
      continue;
    }
    const double depth = on.GetZ() - aside / normal.GetZ();
    if (normal.GetZ() < 0 && depth > low) {
      low = depth;
      bottom = plane;
    }
    if (normal.GetZ() > 0 && depth < high) {
      high = depth;
      top = plane;
    }
  }
  // The line passes by the box, although it was not outside any single plane.
  if (high <= low) return {};
  // A face on the plane itself is cut away.
  auto isOn = [&](const Hit& hit, int plane, double depth) {
    constexpr double kParallel = 1 - 1e-4;
    // A parallel face can stay near the plane over all its area, so it is given the wider
    // tolerance; a slanting one is near it only where it goes through.
    const bool isParallel = std::abs(hit.triangle->normal * box.normals[plane]) > kParallel;
    return std::abs(hit.depth - depth) < (isParallel ? tolerance_ : kSame);
  };
  while (begin != end && (begin->depth > high || isOn(*begin, top, high))) ++begin;
  if (begin == end) return {};
  // If the first face left looks down, the line was inside the body at the top plane, so the cut
  // is seen there. A body from 0 to 10 under a plane at 6 loses its hit at 10, and the one at 0
  // puts the front at 6. An open body has no inside to cut.
  if (body.shape->isClosed && begin->triangle->facing < 0)
    return Front{high, body.kind ? kFirstPlane + top : kEmpty, kSame / 2};
  if (begin->depth < low || isOn(*begin, bottom, low)) return {};
  return surface(*begin);
}

template <class Visit>
void AreaScene::ForEachFront(const VekMathPoint2D& point, const Visit& visit) const {
  const std::vector<Hit> hits = FindHits(point);
  // Each run of hits with one body number is handed over whole, so a body is visited once at most.
  for (std::size_t begin = 0, end = 0; begin < hits.size(); begin = end) {
    while (end < hits.size() && hits[end].body == hits[begin].body) ++end;
    if (const auto front = AreaIntersectBodyLine(point, hits.data() + begin, hits.data() + end))
      visit(hits[begin].body, *front);
  }
}

// What is filled wins where another surface lies on it.
int AreaScene::FindKindAt(const VekMathPoint2D& point) const {
  std::optional<Front> filled;
  double highest = -VekMathInfinite;
  // Of two filled fronts at one depth the lower kind wins, so a surface goes before a plane of the
  // box.
  ForEachFront(point, [&](int, const Front& front) {
    if (!front.kind)
      highest = std::max(highest, front.depth - front.margin);
    else if (!filled || std::tie(front.depth, filled->kind) > std::tie(filled->depth, front.kind))
      filled = front;
  });
  if (!filled) return kEmpty;
  // Both margins speak for the filled body. At depth 10 and with margins of 0.1 each, a surface at
  // 10.15 does not hide it, one at 10.3 does.
  return highest > filled->depth + filled->margin ? kHidden : filled->kind;
}

std::vector<std::pair<double, int>> AreaScene::FindFilledBodies(const VekMathPoint2D& point) {
  FindWhatMatters();
  // Other bodies get no index here: what stands in front of a filled body does not change its
  // rank.
  ofFilled_ = IndexTriangles(true);
  std::vector<std::pair<double, int>> found;
  ForEachFront(point, [&](int body, const Front& front) {
    if (bodies_[body].kind) found.emplace_back(front.depth, body);
  });
  std::stable_sort(found.begin(), found.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  return found;
}

// ---- Areas ----

void AreaScene::AreaLoad2DSegment(const VekMathPoint& from, const VekMathPoint& to) {
  // A segment seen end-on is a mere point and would be a line without direction.
  if (Flat(from).SquareDistanceTo(Flat(to)) > 0) lines_.push_back({{Flat(from), Flat(to)}});
}

// Faces that meet, and the body around them, bring the same outlines: one of each is enough.
static void DropRepeated(std::vector<PlanarLine>& lines) {
  auto comesFirst = [](const VekMathPoint2D& a, const VekMathPoint2D& b) {
    return std::pair(a.GetX(), a.GetY()) < std::pair(b.GetX(), b.GetY());
  };
  for (auto& [points, label, isClosed] : lines) {
    if (!isClosed || points.size() < 3) continue;
    // Each loop starts at its leftmost point and goes on to the lesser of the two neighbours, so
    // equal loops get equal lists wherever they began and whichever way they ran.
    std::rotate(points.begin(), std::min_element(points.begin(), points.end(), comesFirst), points.end());
    if (comesFirst(points.back(), points[1])) std::reverse(points.begin() + 1, points.end());
  }
  // Coordinates are compared exactly and labels not at all. In the sorted list, a line that does
  // not come before its follower is equal to it.
  auto isBefore = [&](const PlanarLine& a, const PlanarLine& b) {
    if (a.isClosed != b.isClosed) return a.isClosed;
    return std::lexicographical_compare(a.points.begin(), a.points.end(), b.points.begin(), b.points.end(),
                                        comesFirst);
  };
  std::sort(lines.begin(), lines.end(), isBefore);
  lines.erase(std::unique(lines.begin(), lines.end(),
                          [&](const PlanarLine& a, const PlanarLine& b) { return !isBefore(a, b); }),
              lines.end());
}

// What lies below a filled body changes nothing there, unless surfaces are taken for hidden as a whole.
void AreaScene::LoadOutlines(bool findsCrossings) {
  for (const Body& body : bodies_) {
    if (body.isDone || (!body.matters && findsCrossings)) continue;
    for (const TurnedBody::Outline& outline : body.shape->outlines) {
      std::vector<VekMathPoint> points;
      for (int point : outline.points) points.push_back(body.shape->points[point] + body.place);
      const Box extent = outline.extent.Moved(ToVec(VekMathPoint() + body.place));
      auto isNear = [&](const Box& filled) { return MeetFlat(filled, extent); };
      // Outlines of filled bodies are all taken. Another body's outline counts if it rises above
      // one of them or, without crossings, if it just comes near one in the view.
      if (!body.kind &&
          !(findsCrossings ? RisesAboveFilled(points) : filledTree_.Search(isNear, [](int) { return true; })))
        continue;
      PlanarLine& line = lines_.emplace_back();
      for (const VekMathPoint& point : points) line.points.push_back(Flat(point));
      line.isClosed = outline.isClosed;
    }
  }
  DropRepeated(lines_);
}

// Where surfaces enter or leave a box, and its own edges.
void AreaScene::AreaTrimByBoundingBox(int number) {
  const TrimmingBox& box = boxes_[number];
  // Triangles seen from the side take part as well: they hide nothing, but where a plane of the
  // box cuts them an edge of the cut appears.
  for (const Triangles* triangles : {&ofFilled_, &ofOthers_})
    for (const Triangle& triangle : triangles->all)
      for (int plane = 0; plane < TrimmingBox::kPlanes && bodies_[triangle.body].box == number; ++plane)
        if (const auto cut = CutByPlane(GetCorners(triangle), box.points[plane], box.normals[plane]))
          AreaLoad2DSegment(cut->from, cut->to);
  // The twelve edges: four for each direction, and the two bits of the corner choose where each
  // starts. For i = 0, corner 3 starts at the origin plus edges 1 and 2.
  for (int i = 0; i < 3; ++i)
    for (int corner = 0; corner < 4; ++corner) {
      VekMathPoint from = box.origin;
      if (corner & 1) from = from + box.edges[(i + 1) % 3];
      if (corner & 2) from = from + box.edges[(i + 2) % 3];
      AreaLoad2DSegment(from, from + box.edges[i]);
    }
}

// Whether it shows where two bodies go through each other, if they do.
static bool MayCross(const auto& a, const auto& b) {
  // Without an owner a body is kin to nobody, so null never keeps two bodies apart here.
  return a.kind != b.kind && !(a.owner && a.owner == b.owner);
}

// Filled bodies that come near to others which may cross them.
std::vector<char> AreaScene::FindPierced() const {
  // The answer has an entry for each body, by its number. A body always meets itself in the tree,
  // but MayCross refuses it because the kinds are equal.
  std::vector<int> others;
  std::vector<Box> boxes;
  for (int i = 0; i < static_cast<int>(bodies_.size()); ++i)
    if (bodies_[i].matters && !bodies_[i].isDone) {
      others.push_back(i);
      boxes.push_back(bodies_[i].extent);
    }
  const BoxTree tree(boxes);
  std::vector<char> isPierced;
  for (const Body& body : bodies_)
    isPierced.push_back(body.kind &&
                        tree.Search([&](const Box& box) { return box.Meets(body.extent); },
                                    [&](int index) { return MayCross(bodies_[others[index]], body); }));
  return isPierced;
}

// Where surfaces of filled bodies go through others.
void AreaScene::AreaLoad2DSplittingEdges() {
  traces_.Enter("AreaLoad2DSplittingEdges");
  const std::vector<char> isPierced = FindPierced();
  const std::size_t before = lines_.size();
  for (const Triangle& triangle : ofFilled_.all) {
    // This saves the search for all triangles of bodies that nothing comes near.
    if (!isPierced[triangle.body] || !triangle.shape->facing) continue;
    const Corners corners = GetCorners(triangle);
    Box box;
    for (const VekMathPoint& corner : corners) box.Add(ToVec(corner));
    // Two filled triangles would meet twice, once from each side; comparing addresses keeps one of
    // the two, which works because both are in one vector.
    for (const Triangles* others : {&ofOthers_, &ofFilled_})
      others->tree.Search([&](const Box& other) { return other.Meets(box); },
                          [&](int index) {
                            const Triangle& other = others->all[index];
                            if (others == &ofFilled_ && &other < &triangle)
                              return false;  // looked at already
                            if (other.shape->facing && MayCross(bodies_[other.body], bodies_[triangle.body]))
                              AreaTrimTriangles(corners, GetCorners(other), *other.shape);
                            return false;
                          });
  }
  AreaTraces::Print(traces_.split > 0, " splitting edges ", lines_.size() - before);
  traces_.Leave("AreaLoad2DSplittingEdges");
}

// The filled triangle is cut by the plane of the other, and the cut is shortened to the other's
// outline. As it already lies in that plane, a flat test is enough.
void AreaScene::AreaTrimTriangles(const Corners& triangle, const Corners& other,
                                  const TurnedBody::Triangle& shape) {
  const auto cut = CutByPlane(triangle, other[0], shape.normal);
  Corners corners = other;
  // ClipFlat needs corners that run counter-clockwise; a triangle that looks down runs the other
  // way in the view.
  if (shape.facing < 0) std::swap(corners[1], corners[2]);
  if (const auto crossing = cut ? ClipFlat(*cut, corners) : cut)
    AreaLoad2DSegment(crossing->from, crossing->to);
}

// Nothing else comes near it.
bool AreaScene::StandsAlone(int number) const {
  // Only the view counts, not the height. The tree of filled bodies and the triangles of the
  // others must be ready, or everything would seem to stand alone.
  const Box around = bodies_[number].extent.Grown(tolerance_);
  auto isNear = [&](const Box& box) { return MeetFlat(box, around); };
  return bodies_[number].box < 0 &&
         !filledTree_.Search(
             isNear, [&](int index) { return filled_[index] != number; }) &&
         !ofOthers_.tree.Search(isNear, [](int) { return true; });
}

std::vector<PlanarRegion> AreaScene::FindAreasTogether(bool findsCrossings) {
  // Indexed here and not earlier, so that bodies treated alone are left out.
  ofFilled_ = IndexTriangles(true);
  lines_.clear();
  LoadOutlines(findsCrossings);
  for (int box = 0; box < static_cast<int>(boxes_.size()); ++box) AreaTrimByBoundingBox(box);
  if (findsCrossings) AreaLoad2DSplittingEdges();
  std::vector<PlanarRegion> areas = FindRegions(
      lines_, tolerance_, [this](const VekMathPoint2D& inside) { return FindKindAt(inside); }, &traces_);
  // Regions between the lines where no filled body is met are no areas; hidden ones are kept.
  std::erase_if(areas, [](const PlanarRegion& area) { return area.kind == kEmpty; });
  return areas;
}

static void Move(PlanarRegion& area, const VekMathVector2D& by) {
  for (VekMathPoint2D& point : area.outline) point = point + by;
  for (std::vector<VekMathPoint2D>& hole : area.holes)
    for (VekMathPoint2D& point : hole) point = point + by;
}

// From left to right, and upwards where they begin on one line.
static void Sort(std::vector<PlanarRegion>& areas, double tolerance) {
  // Rounding makes starts with nearly equal x compare as equal: with a tolerance of 0.2, both 0.97
  // and 1.01 become 5. Comparing distances instead would give no consistent order for the sort.
  auto place = [&](const PlanarRegion& area) {
    const VekMathPoint2D& start = area.outline.front();
    return std::pair(std::round(start.GetX() / tolerance), start.GetY());
  };
  std::stable_sort(areas.begin(), areas.end(),
                   [&](const PlanarRegion& a, const PlanarRegion& b) { return place(a) < place(b); });
}

// Alone, such a face is its own area. Null for all others.
static std::optional<PlanarRegion> TakeFlatFace(const TurnedBody& face, double tolerance) {
  constexpr double kParallel = 1 - 1e-9;
  double area = 0;
  for (const TurnedBody::Triangle& triangle : face.triangles) {
    // All triangles must be seen from the same side and lie parallel; otherwise one could cover
    // another, and the outlines would not be the whole answer.
    if (!triangle.facing || triangle.normal * face.triangles.front().normal < kParallel) return {};
    const auto& [a, b, c] = triangle.corners;
    area += std::abs((Flat(face.points[b]) - Flat(face.points[a])) ^
                     (Flat(face.points[c]) - Flat(face.points[a]))) /
            2;
  }
  std::vector<std::vector<VekMathPoint2D>> loops;
  loops.reserve(face.outlines.size());
  std::vector<char> isTaken(face.points.size());
  for (const TurnedBody::Outline& outline : face.outlines) {
    if (!outline.isClosed) return {};
    std::vector<VekMathPoint2D>& loop = loops.emplace_back();
    loop.reserve(outline.points.size() + 1);
    for (int point : outline.points) {
      // A point used twice would make loops that touch, which the general way has to sort out.
      if (std::exchange(isTaken[point], 1)) return {};  // two loops touch there
      loop.push_back(Flat(face.points[point]));
    }
  }
  return MakeRegion(std::move(loops), area, tolerance);
}

std::vector<PlanarRegion> AreaScene::FindAreasAlone(const std::shared_ptr<const TurnedBody>& body,
                                                    bool findsCrossings) const {
  // The shape is taken without its place, and the kind is only for the time being; the caller sets
  // both.
  if (std::optional<PlanarRegion> face = TakeFlatFace(*body, tolerance_)) {
    std::vector<PlanarRegion> areas;
    areas.push_back(std::move(*face));
    return areas;
  }
  // FindAreas must not be called on this scene: it would find the body standing alone again and
  // come back here without end.
  AreaScene alone(tolerance_, traces_);
  alone.Add(body, {}, kSurface);
  alone.FindWhatMatters();
  return alone.FindAreasTogether(findsCrossings);
}

// Equal ones look alike: only one of them is looked at.
std::vector<PlanarRegion> AreaScene::FindAreasOfLoneOnes(bool findsCrossings) {
  std::vector<PlanarRegion> areas;  // of each its body's number, until it comes to its place
  // Which stretch of the areas belongs to a shape. Numbers are kept instead of iterators, because
  // the vector grows.
  std::unordered_map<const TurnedBody*, std::pair<std::size_t, std::size_t>> known;
  for (int number : filled_) {
    Body& body = bodies_[number];
    if (!StandsAlone(number)) continue;
    // From here on neither the outlines nor the next index of filled triangles takes this body in.
    body.isDone = true;
    const std::size_t before = areas.size();
    const auto [ofShape, isNew] = known.try_emplace(body.shape.get());
    if (isNew) {
      for (PlanarRegion& area : FindAreasAlone(body.shape, findsCrossings)) areas.push_back(std::move(area));
      ofShape->second = {before, areas.size()};
    } else {
      const auto [begin, end] = ofShape->second;
      for (std::size_t i = begin; i < end; ++i) areas.push_back(PlanarRegion(areas[i]));
    }
    for (std::size_t i = before; i < areas.size(); ++i) areas[i].kind = number;
  }
  // Moved only after all copies are made. If a first body at x = 5 were moved at once, the copy
  // for an equal one at x = 9 would end up at 14.
  for (PlanarRegion& area : areas) {
    const Body& body = bodies_[area.kind];
    Move(area, {body.place.GetX(), body.place.GetY()});
    area.kind = body.kind;
  }
  return areas;
}

std::vector<PlanarRegion> AreaScene::FindAreas(bool findsCrossings) {
  // The order matters: the marks decide which triangles of others are indexed, those decide what
  // stands alone, and what is done then is left out of the common pass.
  FindWhatMatters();
  if (filled_.empty()) return {};
  ofOthers_ = IndexTriangles(false);
  std::vector<PlanarRegion> areas = FindAreasOfLoneOnes(findsCrossings);
  for (PlanarRegion& area : FindAreasTogether(findsCrossings)) areas.push_back(std::move(area));
  Sort(areas, tolerance_);
  return areas;
}
