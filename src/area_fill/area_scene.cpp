#include "area_fill/area_scene.h"

using vek::hlr::Box;
using vek::hlr::BoxTree;
using vek::hlr::Vec;

// ---- The box ----

TrimmingBox::TrimmingBox(const VekMathPoint& origin, const VekMathVector edges[3]) : origin(origin) {
  for (int i = 0; i < 3; ++i) {
    this->edges[i] = edges[i];
    normals[i + 3] = edges[i].Normalized();
    normals[i] = normals[i + 3] * -1;
    points[i] = origin;
    points[i + 3] = origin + edges[0] + edges[1] + edges[2];
  }
}

TrimmingBox TrimmingBox::Moved(const Vek4x4Matrix& matrix) const {
  const VekMathVector moved[] = {matrix * edges[0], matrix * edges[1], matrix * edges[2]};
  return TrimmingBox(matrix * origin, moved);
}

namespace {

VekMathPoint2D Flat(const VekMathPoint& p) {
  return {p.GetX(), p.GetY()};
}
Vec ToVec(const VekMathPoint& p) {
  return {p.GetX(), p.GetY(), p.GetZ()};
}

struct Segment {
  VekMathPoint from, to;
};

std::optional<Segment> CutByPlane(const VekMathPoint corners[3], const VekMathPoint& point,
                                  const VekMathVector& normal) {
  VekMathPoint ends[2];
  int count = 0;
  for (int i = 0; i < 3; ++i) {
    const VekMathPoint &a = corners[i], &b = corners[(i + 1) % 3];
    const double fromA = (a - point) * normal, fromB = (b - point) * normal;
    if ((fromA < 0) != (fromB < 0)) ends[count++] = a + (b - a) * (fromA / (fromA - fromB));
  }
  if (count < 2) return {};
  return Segment{ends[0], ends[1]};
}

// To what lies above or below a triangle that looks up.
std::optional<Segment> ClipFlat(Segment segment, const VekMathPoint corners[3]) {
  for (int i = 0; i < 3; ++i) {
    const VekMathPoint2D a = Flat(corners[i]);
    const VekMathVector2D along = Flat(corners[(i + 1) % 3]) - a;
    const double from = along ^ (Flat(segment.from) - a), to = along ^ (Flat(segment.to) - a);
    if (from < 0 && to < 0) return {};
    if ((from < 0) == (to < 0)) continue;
    (from < 0 ? segment.from : segment.to) =
        segment.from + (segment.to - segment.from) * (from / (from - to));
  }
  return segment;
}

}  // namespace

// ---- The scene ----

namespace {

// Lines along all edges, as long as they get. Those that come back to their start are closed: outlines have
// no loose ends that would have to be joined with what lies near them.
class OutlineTracer {
 public:
  struct Outline {
    std::vector<int> points;
    bool isClosed;
  };

  void Add(int from, int to) { edges_.push_back({from, to}); }

  std::vector<Outline> Trace() {
    for (int edge = 0; edge < static_cast<int>(edges_.size()); ++edge)
      for (int point : edges_[edge]) ends_.emplace_back(point, edge);
    std::sort(ends_.begin(), ends_.end());
    isTaken_.assign(edges_.size(), 0);
    std::vector<Outline> outlines;
    for (const bool fromLooseEnds : {true, false})
      for (std::size_t begin = 0, end = 0; begin < ends_.size(); begin = end) {
        while (end < ends_.size() && ends_[end].first == ends_[begin].first) ++end;
        if (fromLooseEnds && (end - begin) % 2 == 0) continue;
        for (std::vector<int> points; (points = AreaLoad2DLoop(ends_[begin].first)).size() > 1;) {
          const bool isClosed = points.front() == points.back();
          if (isClosed) points.pop_back();
          outlines.push_back({std::move(points), isClosed});
          if (fromLooseEnds) break;
        }
      }
    return outlines;
  }

 private:
  std::vector<int> AreaLoad2DLoop(int point) {
    std::vector<int> points{point};
    for (;;) {
      auto next = std::lower_bound(ends_.begin(), ends_.end(), std::pair(point, 0));
      while (next != ends_.end() && next->first == point && isTaken_[next->second]) ++next;
      if (next == ends_.end() || next->first != point) return points;
      isTaken_[next->second] = 1;
      const auto& [from, to] = edges_[next->second];
      points.push_back(point = from == point ? to : from);
    }
  }

  std::vector<std::array<int, 2>> edges_;
  std::vector<std::pair<int, int>> ends_;  // point and edge
  std::vector<char> isTaken_;
};

}  // namespace

// Whether it looks up, down, or is seen from the side.
static int AreaComputeTriangleVisibility(const VekMathVector& normal) {
  constexpr double kFromTheSide = 1e-6;
  return (normal.GetZ() > kFromTheSide) - (normal.GetZ() < -kFromTheSide);
}

int AreaScene::Add(const TessellatedBody& body, const Vek4x4Matrix& view, int kind, const TrimmingBox* box,
                   int carrier) {
  std::vector<VekMathPoint> points;
  points.reserve(body.points.size());
  for (const VekMathPoint& point : body.points) points.push_back(view * point);
  std::vector<int> facings;
  facings.reserve(body.triangles.size());
  for (const auto& [a, b, c] : body.triangles) {
    const VekMathVector normal = ((points[b] - points[a]) ^ (points[c] - points[a])).Normalized();
    const int facing = facings.emplace_back(AreaComputeTriangleVisibility(normal));
    // What is seen from the side, as most of a hole, hides nothing; but a box may cut it.
    if (facing || box)
      triangles_.push_back(
          {{points[a], points[b], points[c]}, normal, facing, static_cast<int>(bodies_.size())});
  }
  Box extent;
  for (const VekMathPoint& point : points) extent.Add(ToVec(point));
  AreaLoad2DStructure(body, facings, points);
  if (box && box != lastBox_) boxes_.push_back(box->Moved(view)), lastBox_ = box;
  const int ofBox = box ? static_cast<int>(boxes_.size()) - 1 : -1;
  bodies_.push_back({kind, body.isClosed, body.sag, ofBox, carrier, extent});
  return static_cast<int>(bodies_.size()) - 1;
}

// Where triangles that are seen meet others.
void AreaScene::AreaLoad2DStructure(const TessellatedBody& body, const std::vector<int>& facings,
                                    const std::vector<VekMathPoint>& points) {
  OutlineTracer tracer;
  for (const TessellatedBody::Edge& edge : body.edges)
    if (edge.second < 0 || facings[edge.first] != facings[edge.second]) tracer.Add(edge.from, edge.to);
  for (const auto& [outline, isClosed] : tracer.Trace()) {
    auto& [line, extent] = lines_.emplace_back();
    for (int point : outline) {
      line.points.push_back(Flat(points[point]));
      extent.Add(ToVec(points[point]));
    }
    line.isClosed = isClosed;
  }
}

void AreaScene::AreaLoad2DSegment(const VekMathPoint& from, const VekMathPoint& to) {
  if (Flat(from).SquareDistanceTo(Flat(to)) == 0) return;
  Box extent;
  extent.Add(ToVec(from));
  extent.Add(ToVec(to));
  lines_.push_back({{{Flat(from), Flat(to)}}, extent});
}

static bool MeetFlat(const Box& a, const Box& b) {
  return a.low.x <= b.high.x && a.high.x >= b.low.x && a.low.y <= b.high.y && a.high.y >= b.low.y;
}

// For each body the depth below which it can neither hide nor cross a filled one. On the planes of a box it
// may show higher than it is.
std::vector<double> AreaScene::FindDepthsThatMatter() const {
  std::vector<Box> filled;
  for (const Body& body : bodies_)
    if (body.kind) filled.push_back(body.extent.Grown(tolerance_));
  const BoxTree tree(filled);
  std::vector<double> depths;
  for (const Body& body : bodies_) {
    double& depth = depths.emplace_back(body.kind || body.box >= 0 ? -VekMathInfinite : VekMathInfinite);
    if (depth > 0)
      tree.Search([&](const Box& box) { return MeetFlat(box, body.extent) && box.low.z < depth; },
                  [&](int other) {
                    depth = filled[other].low.z;
                    return false;
                  });
  }
  return depths;
}

void AreaScene::Prepare() {
  const std::vector<double> depths = FindDepthsThatMatter();
  std::vector<Box> boxes;
  inTree_.clear();
  for (const Triangle& triangle : triangles_) {
    Box box;
    for (const VekMathPoint& corner : triangle.corners) box.Add(ToVec(corner));
    if (box.high.z < depths[triangle.body]) continue;
    boxes.push_back(box);
    inTree_.push_back(&triangle);
  }
  tree_ = BoxTree(boxes);
}

// ---- What is in front ----

std::vector<AreaScene::Hit> AreaScene::FindHits(const VekMathPoint2D& point) const {
  constexpr double kBand = 1e-6;  // no line of sight slips through between two triangles
  const double x = point.GetX(), y = point.GetY();
  std::vector<Hit> hits;
  tree_.Search(
      [&](const Box& box) {
        return box.low.x <= x + kBand && box.high.x >= x - kBand && box.low.y <= y + kBand &&
               box.high.y >= y - kBand;
      },
      [&](int index) {
        const Triangle& triangle = *inTree_[index];
        if (!triangle.facing) return false;
        for (int i = 0; i < 3; ++i) {
          const VekMathPoint2D a = Flat(triangle.corners[i]);
          const VekMathVector2D along = Flat(triangle.corners[(i + 1) % 3]) - a;
          if ((along ^ (point - a)) * triangle.facing < -kBand * along.Norm()) return false;
        }
        const VekMathPoint& corner = triangle.corners[0];
        const VekMathVector& normal = triangle.normal;
        const double rise =
            (normal.GetX() * (x - corner.GetX()) + normal.GetY() * (y - corner.GetY())) / normal.GetZ();
        hits.push_back({triangle.body, corner.GetZ() - rise, &triangle});
        return false;
      });
  std::sort(hits.begin(), hits.end(),
            [](const Hit& a, const Hit& b) { return std::tie(a.body, b.depth) < std::tie(b.body, a.depth); });
  return hits;
}

// The hits are those of one body, from above.
std::optional<AreaScene::Front> AreaScene::AreaIntersectBodyLine(const VekMathPoint2D& point,
                                                                 const Hit* begin, const Hit* end) const {
  const Body& body = bodies_[begin->body];
  auto surface = [&](const Hit& hit) {
    return Front{hit.depth, body.kind, std::abs(hit.triangle->normal.GetZ())};
  };
  if (body.box < 0) return surface(*begin);

  const TrimmingBox& box = boxes_[body.box];
  double low = -VekMathInfinite, high = VekMathInfinite;
  int top = 0;
  for (int plane = 0; plane < TrimmingBox::kPlanes; ++plane) {
    const VekMathVector& normal = box.normals[plane];
    const VekMathPoint& on = box.points[plane];
    const double aside =
        normal.GetX() * (point.GetX() - on.GetX()) + normal.GetY() * (point.GetY() - on.GetY());
    constexpr double kFromTheSide = 1e-6;
    if (std::abs(normal.GetZ()) < kFromTheSide) {
      if (aside > 0) return {};
      continue;
    }
    const double depth = on.GetZ() - aside / normal.GetZ();
    if (normal.GetZ() < 0)
      low = std::max(low, depth);
    else if (depth < high)
      high = depth, top = plane;
  }
  if (high <= low) return {};
  // A face on the plane itself is cut away.
  while (begin != end && begin->depth > high - tolerance_) ++begin;
  if (begin == end) return {};
  if (body.isClosed && begin->triangle->facing < 0)
    return Front{high, kFirstPlane + top, box.normals[top].GetZ()};
  if (begin->depth < low + tolerance_) return {};
  return surface(*begin);
}

template <class Visit>
void AreaScene::ForEachFront(const VekMathPoint2D& point, const Visit& visit) const {
  const std::vector<Hit> hits = FindHits(point);
  for (std::size_t begin = 0, end = 0; begin < hits.size(); begin = end) {
    while (end < hits.size() && hits[end].body == hits[begin].body) ++end;
    if (const auto front = AreaIntersectBodyLine(point, hits.data() + begin, hits.data() + end))
      visit(hits[begin].body, *front);
  }
}

// What is filled wins where another surface lies on it. Tessellations of one round surface differ by their
// sag.
int AreaScene::FindKindAt(const VekMathPoint2D& point) const {
  constexpr double kSame = 1e-3, kMost = 1;
  std::optional<Front> filled;
  double sag = 0, highest = -VekMathInfinite;
  ForEachFront(point, [&](int body, const Front& front) {
    sag = std::max(sag, bodies_[body].sag);
    if (!bodies_[body].kind)
      highest = std::max(highest, front.depth);
    else if (!filled || std::tie(front.depth, filled->kind) > std::tie(filled->depth, front.kind))
      filled = front;
  });
  if (!filled) return kEmpty;
  const double margin = std::clamp(3 * sag / filled->slope, kSame, kMost);
  return highest > filled->depth + margin ? kHidden : filled->kind;
}

std::vector<std::pair<double, int>> AreaScene::FindFilledBodies(const VekMathPoint2D& point) {
  Prepare();
  std::vector<std::pair<double, int>> found;
  ForEachFront(point, [&](int body, const Front& front) {
    if (bodies_[body].kind) found.emplace_back(front.depth, body);
  });
  std::stable_sort(found.begin(), found.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  return found;
}

// ---- Areas ----

// Where surfaces enter or leave a box, and its own edges.
void AreaScene::AreaTrimByBoundingBox(const TrimmingBox& box) {
  for (int plane = 0; plane < TrimmingBox::kPlanes; ++plane)
    for (const Triangle& triangle : triangles_)
      if (const auto cut = CutByPlane(triangle.corners, box.points[plane], box.normals[plane]))
        AreaLoad2DSegment(cut->from, cut->to);
  for (int i = 0; i < 3; ++i)
    for (int corner = 0; corner < 4; ++corner) {
      VekMathPoint from = box.origin;
      if (corner & 1) from = from + box.edges[(i + 1) % 3];
      if (corner & 2) from = from + box.edges[(i + 2) % 3];
      AreaLoad2DSegment(from, from + box.edges[i]);
    }
}

// Filled bodies that others, but for their carriers, come near.
std::vector<char> AreaScene::FindPierced() const {
  std::vector<Box> boxes;
  for (const Body& body : bodies_) boxes.push_back(body.extent);
  const BoxTree tree(boxes);
  std::vector<char> isPierced;
  for (const Body& body : bodies_)
    isPierced.push_back(
        body.kind && tree.Search([&](const Box& box) { return box.Meets(body.extent); },
                                 [&](int other) { return !bodies_[other].kind && other != body.carrier; }));
  return isPierced;
}

// Where surfaces of filled bodies and of others go through each other.
void AreaScene::AreaLoad2DSplittingEdges() {
  traces_.Enter("AreaLoad2DSplittingEdges");
  const std::vector<char> isPierced = FindPierced();
  const std::size_t before = lines_.size();
  for (const Triangle& triangle : triangles_) {
    if (!isPierced[triangle.body] || !triangle.facing) continue;
    Box box;
    for (const VekMathPoint& corner : triangle.corners) box.Add(ToVec(corner));
    tree_.Search(
        [&](const Box& other) { return other.Meets(box); },
        [&](int index) {
          const Triangle& other = *inTree_[index];
          if (!bodies_[other.body].kind && other.facing && other.body != bodies_[triangle.body].carrier)
            AreaTrimTriangles(triangle, other);
          return false;
        });
  }
  AreaTraces::Print(traces_.split > 0, " splitting edges ", lines_.size() - before);
  traces_.Leave("AreaLoad2DSplittingEdges");
}

void AreaScene::AreaTrimTriangles(const Triangle& triangle, const Triangle& other) {
  const auto cut = CutByPlane(triangle.corners, other.corners[0], other.normal);
  VekMathPoint corners[] = {other.corners[0], other.corners[1], other.corners[2]};
  if (other.facing < 0) std::swap(corners[1], corners[2]);
  if (const auto crossing = cut ? ClipFlat(*cut, corners) : cut)
    AreaLoad2DSegment(crossing->from, crossing->to);
}

// Those that come near a filled body. What lies below it changes nothing there, unless surfaces are taken for
// hidden as a whole.
std::vector<PlanarLine> AreaScene::TakeLinesThatMatter(bool findsCrossings) {
  std::vector<Box> filled;
  for (const Body& body : bodies_)
    if (body.kind) filled.push_back(body.extent.Grown(tolerance_));
  const BoxTree tree(filled);
  std::vector<PlanarLine> taken;
  for (auto& [line, extent] : lines_) {
    const Box& box = extent;
    auto isNear = [&](const Box& body) {
      return MeetFlat(body, box) && (!findsCrossings || body.low.z <= box.high.z);
    };
    if (tree.Search(isNear, [](int) { return true; })) taken.push_back(std::move(line));
  }
  lines_.clear();
  return taken;
}

std::vector<PlanarRegion> AreaScene::FindAreas(bool findsCrossings) {
  if (std::none_of(bodies_.begin(), bodies_.end(), [](const Body& body) { return body.kind; })) return {};
  Prepare();
  for (const TrimmingBox& box : boxes_) AreaTrimByBoundingBox(box);
  if (findsCrossings) AreaLoad2DSplittingEdges();
  std::vector<PlanarRegion> areas = FindRegions(
      TakeLinesThatMatter(findsCrossings), tolerance_,
      [this](const VekMathPoint2D& inside) { return FindKindAt(inside); }, &traces_);
  std::erase_if(areas, [](const PlanarRegion& area) { return area.kind == kEmpty; });
  return areas;
}
