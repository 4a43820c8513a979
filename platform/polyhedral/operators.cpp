// Boxes, stitching and checks; Booleans stand in a file of their own.
#include "platform/polyhedral/operators.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

#include "platform/polyhedral/mesh.h"

using vek::mesh::AreaVector;
using vek::mesh::ForEachTriangle;
using vek::mesh::PointGrid;
using vek::mesh::Side;
using vek::mesh::Sides;

namespace {

// Sides runs the lambda twice and gets the face index as each triangle's number. That is enough
// here, since the count looks at directions only. Sides match by point index, so faces that meet
// in separate points at the same place count as open.
int CountOpenEdges(const VekPolyBody& body) {
  return vek::mesh::CountOpenEdges(Sides([&](auto add) { ForEachTriangle(body, add); }));
}

// Sums signed tetrahedra from the first point to each triangle, which is positive when the
// triangles face outwards. For a closed mesh the choice of that point does not change the sum.
// With corners at the origin and at 1 on each axis, only the slanted face adds anything: 1, so the
// volume is 1/6.
double VolumeOf(const VekPolyBody& body) {
  const std::vector<VekMathPoint>& points = body.GetPoints();
  if (points.empty()) return 0;
  double six = 0;
  ForEachTriangle(body, [&](const VekPolyTriangle& t, int) {
    six += AreaVector(points[t[0]], points[t[1]], points[t[2]]) * (points[t[0]] - points[0]);
  });
  return six / 6;
}

}  // namespace

// ---- Boxes ----

HRESULT VekPolyGetBoundingBox(const VekPolyBody* body, const VekMathTransformation* placement,
                              VekMathBox& box) {
  // Emptied before the check, so that no caller sees an old box after a failure.
  box.SetEmpty();
  if (!body) return E_INVALIDARG;
  const std::vector<VekMathPoint>& points = body->GetPoints();
  // Each point is placed before it is added: the box fits the placed body closely, where a turned
  // box would be too large.
  auto add = [&](int point) { box.AddPoint(placement ? *placement * points[point] : points[point]); };
  ForEachTriangle(*body, [&](const VekPolyTriangle& triangle, int) {
    for (int point : triangle) add(point);
  });
  for (const std::vector<int>& wire : body->GetWires())
    for (int point : wire) add(point);
  for (int point : body->GetLonePoints()) add(point);
  // Points that no triangle, wire or lone point uses do not count, so a body can have points and
  // still fail here.
  return box.IsEmpty() ? E_FAIL : S_OK;
}

HRESULT VekPolyGetBoundingBox(const VekPolyBody* body, const VekMathTransformation* placement, double& xmin,
                              double& ymin, double& zmin, double& xmax, double& ymax, double& zmax) {
  VekMathBox box;
  HRESULT rc = VekPolyGetBoundingBox(body, placement, box);
  // The six numbers keep their old values on failure.
  if (FAILED(rc)) return rc;
  box.GetLow().GetCoord(xmin, ymin, zmin);
  box.GetHigh().GetCoord(xmax, ymax, zmax);
  return S_OK;
}

// ---- Stitching ----

VekPolyBodyJoinDecimateBuilder::~VekPolyBodyJoinDecimateBuilder() {
  for (const Part& part : parts_) part.body->Release();
}

void VekPolyBodyJoinDecimateBuilder::Add(VekPolyBody* body, const VekMathTransformation* placement) {
  if (!body) return;
  // Keeps the body alive until the destructor releases it.
  body->AddRef();
  parts_.push_back({body, placement ? *placement : VekMathTransformation()});
}

namespace {

// Points of others that lie on an open edge: the triangle there gets them as corners.
class Gaps {
 public:
  Gaps(const std::vector<VekMathPoint>& points, std::vector<VekPolyTriangle>& triangles, double tolerance)
      : points_(points), triangles_(triangles), tolerance_(tolerance) {}

  // The new triangles, with the number of the one that each is a part of.
  std::vector<std::pair<VekPolyTriangle, int>> Close() {
    std::vector<Side> open;
    Sides(triangles_).ForEachEdge([&](auto first, auto end) {
      // Only edges with a single side are gaps to fill. Where more sides meet, the edge is left
      // alone.
      if (end - first == 1) open.push_back(*first);
    });
    // Along one axis, so that an edge looks at the points near it only.
    std::vector<int> candidates;
    // Only ends of open edges can divide another open edge; points inside a closed surface are not
    // considered.
    for (const Side& side : open) candidates.insert(candidates.end(), {side.low, side.high});
    auto before = [&](int a, int b) {
      // The index breaks ties: without it, copies of one point could be separated by others with
      // the same X, and `unique` would miss them.
      return std::pair(points_[a].GetX(), a) < std::pair(points_[b].GetX(), b);
    };
    std::sort(candidates.begin(), candidates.end(), before);
    candidates.erase(std::unique(candidates.begin(), candidates.end()), candidates.end());

    std::vector<std::pair<VekPolyTriangle, int>> added;
    for (const Side& side : open) {
      std::vector<std::pair<double, int>> between = PointsOn(side, candidates);
      if (!between.empty()) Divide(side, between, added);
    }
    return added;
  }

 private:
  std::vector<std::pair<double, int>> PointsOn(const Side& side, const std::vector<int>& candidates) const {
    VekMathLine line(points_[side.low], points_[side.high]);
    double length = line.GetDirection().Norm();
    // Widened by the tolerance, as a point can lie close enough to the edge and still fall outside
    // its X range, above all when the edge is perpendicular to X.
    double low = std::min(points_[side.low].GetX(), points_[side.high].GetX()) - tolerance_;
    double high = std::max(points_[side.low].GetX(), points_[side.high].GetX()) + tolerance_;
    std::vector<std::pair<double, int>> found;
    auto first = std::partition_point(candidates.begin(), candidates.end(),
                                      [&](int p) { return points_[p].GetX() < low; });
    for (auto at = first; at != candidates.end() && points_[*at].GetX() <= high; ++at) {
      if (*at == side.low || *at == side.high) continue;
      double along = line.GetParam(points_[*at]);
      // The parameter runs from 0 at the low end to 1 at the high one, so times the length it is a
      // distance. With length 10 and tolerance 0.1, a point at 0.005 is only 0.05 from the end and
      // is skipped.
      if (along * length > tolerance_ && (1 - along) * length > tolerance_ &&
          line.DistanceTo(points_[*at]) <= tolerance_)
        found.emplace_back(along, *at);
    }
    std::sort(found.begin(), found.end());
    return found;
  }

  // A fan from the corner across the edge. The triangle itself keeps the first piece.
  void Divide(const Side& side, std::vector<std::pair<double, int>>& between,
              std::vector<std::pair<VekPolyTriangle, int>>& added) {
    VekPolyTriangle& triangle = triangles_[side.triangle];
    int from = side.runsUp ? side.low : side.high, to = side.runsUp ? side.high : side.low;
    // An earlier side may have cut this triangle down to its first piece. The edge that went to an
    // added piece is then no longer found here and waits for the next round.
    auto start = std::find(triangle.begin(), triangle.end(), from);
    if (start == triangle.end() || triangle[(start - triangle.begin() + 1) % 3] != to)
      return;  // divided before
    int across = triangle[(start - triangle.begin() + 2) % 3];
    // The points come sorted from low to high, but the pieces must follow the triangle's own
    // direction.
    if (!side.runsUp) std::reverse(between.begin(), between.end());
    // Triangle {1, 2, 3} with 7 and 8 between 1 and 2 becomes {1, 7, 3}, and {7, 8, 3} and {8, 2,
    // 3} are added. All keep the direction of the original.
    triangle = {from, between.front().second, across};
    for (std::size_t i = 0; i < between.size(); ++i)
      added.push_back(
          {{between[i].second, i + 1 < between.size() ? between[i + 1].second : to, across}, side.triangle});
  }

  const std::vector<VekMathPoint>& points_;
  std::vector<VekPolyTriangle>& triangles_;
  double tolerance_;
};

}  // namespace

VekPolyBody* VekPolyBodyJoinDecimateBuilder::Run() {
  if (parts_.empty()) return nullptr;
  VekPolyBody* joined = VekPolyBody::CreateNative();
  PointGrid grid(joined->GetPoints(), tolerance_);
  std::vector<VekPolyTriangle> triangles;
  std::vector<int> faceOf;
  std::vector<VekPolySupportPtr> surfaces;
  for (const Part& part : parts_) {
    std::vector<int> image;
    for (const VekMathPoint& point : part.body->GetPoints()) {
      VekMathPoint place = part.placement * point;
      int next = static_cast<int>(joined->GetPoints().size());
      // Maps the part's point numbers to the joined ones. Points within one part can merge too.
      image.push_back(grid.FindOrAdd(place, next));
      // The grid has already linked `next` and will read its place from the joined list, so the
      // point must be added before the next call.
      if (image.back() == next) joined->AddPoint(place);
    }
    // Faces are numbered through all parts: after a part with 6 faces, face 2 of the next one is
    // 8.
    int firstFace = static_cast<int>(surfaces.size());
    for (int i = 0; i < part.body->GetNbFaces(); ++i)
      surfaces.push_back(part.body->GetSupport(part.body->GetFace(i)));
    ForEachTriangle(*part.body, [&](const VekPolyTriangle& t, int face) {
      VekPolyTriangle triangle{image[t[0]], image[t[1]], image[t[2]]};
      // Merging points can collapse a small triangle to a line or a point.
      if (vek::mesh::IsDegenerate(triangle)) return;
      triangles.push_back(triangle);
      faceOf.push_back(firstFace + face);
    });
    for (std::vector<int> wire : part.body->GetWires()) {
      for (int& point : wire) point = image[point];
      joined->AddWire(std::move(wire));
    }
    for (int point : part.body->GetLonePoints()) joined->AddLonePoint(image[point]);
  }
  // A triangle can have several open edges: each round divides one of them.
  for (int round = 0; round < 3; ++round)
    for (const auto& [triangle, source] : Gaps(joined->GetPoints(), triangles, tolerance_).Close()) {
      triangles.push_back(triangle);
      // `faceOf` must grow in step with `triangles`; a piece belongs to the face of the triangle
      // it was cut from.
      faceOf.push_back(faceOf[source]);
    }
  std::vector<std::vector<VekPolyTriangle>> faces(surfaces.size());
  for (std::size_t i = 0; i < triangles.size(); ++i) faces[faceOf[i]].push_back(triangles[i]);
  // Faces that lost all their triangles are left out, so later faces move up in the joined body.
  for (std::size_t i = 0; i < faces.size(); ++i)
    if (!faces[i].empty()) joined->AddFace(std::move(faces[i]), surfaces[i]);
  joined->SetDomainDimension(parts_.front().body->GetDomainDimension());
  return joined;
}

// ---- Checks ----

HRESULT VekPolyBodyIsClosed::IsBodyClosed(const VekPolyBody* body, int& openEdges) {
  if (!body) return E_INVALIDARG;
  // Open edges are a result, not a failure: callers must look at the count.
  openEdges = CountOpenEdges(*body);
  return S_OK;
}

HRESULT VekPolyIsSolidBody(const VekPolyBody* body) {
  if (!body) return E_INVALIDARG;
  // Without the test for faces, an empty body would pass, as it has no open edges.
  bool isSolid = body->GetDomainDimension() == 3 && body->GetNbFaces() > 0 && CountOpenEdges(*body) == 0;
  return isSolid ? S_OK : E_FAIL;
}

// Gives 0 when the triangles face outwards and 1 when they face inwards. The sign means this only
// for a closed body, which is not checked here.
int VekPolyBodySolidOrientationChecker::Run(VekPolyBody* body, int) {
  if (!body || body->GetNbFaces() == 0) return E_INVALIDARG;
  double volume = VolumeOf(*body);
  if (volume > 0) return 0;
  return volume < 0 ? 1 : E_FAIL;
}

void VekPolyBodyFlipTrianglesOper::Run() {
  if (body_) body_->FlipTriangles();
}

// Turns outer shells that face inwards. Triangles are grouped into shells by shared points, and
// each shell gets its own volume and box. One whose box lies in that of another is taken for a
// cavity, which rightly faces inwards, and stays.
void VekPolyTurnShells(VekPolyBody& body) {
  const std::vector<VekMathPoint>& points = body.GetPoints();
  std::vector<int> nexts(
      points.size());  // each leads to another point of its shell, and the last one to itself
  std::iota(nexts.begin(), nexts.end(), 0);
  const auto findLast = [&](int point) {
    while (nexts[point] != point) point = nexts[point] = nexts[nexts[point]];
    return point;
  };
  ForEachTriangle(body, [&](const VekPolyTriangle& t, int) {
    // Triangle {4, 5, 6} makes 5 and 6 lead to 4. Linking last points, not the corners themselves,
    // joins whole groups at once.
    for (const int i : {1, 2}) nexts[findLast(t[i])] = findLast(t[0]);
  });

  struct Shell {
    double volume = 0;
    VekMathBox box;
  };
  std::unordered_map<int, Shell> shells;
  ForEachTriangle(body, [&](const VekPolyTriangle& t, int) {
    const int last = findLast(t[0]);
    Shell& shell = shells[last];
    // Six times the volume, as only the sign matters. The groups are complete by now, so all
    // triangles of a shell measure from the same point.
    shell.volume += AreaVector(points[t[0]], points[t[1]], points[t[2]]) * (points[t[0]] - points[last]);
    for (const int point : t) shell.box.AddPoint(points[point]);
  });
  std::unordered_set<int> turned;
  for (const auto& [last, shell] : shells)
    if (shell.volume < 0 && std::none_of(
                                shells.begin(), shells.end(),
                                [&](const auto& other) {
                                  // A shell's own box must not count as one around it.
                                  return other.first != last &&
                                         other.second.box.Contains(shell.box.GetLow()) &&
                                         other.second.box.Contains(shell.box.GetHigh());
                                }))
      turned.insert(last);
  // The sign of a volume is reliable only without open edges. That count is costly, so it comes
  // last. All corners of a triangle are in one shell, so the answer is the same for each.
  if (!turned.empty() && CountOpenEdges(body) == 0)
    body.FlipTriangles([&](int point) { return turned.contains(findLast(point)); });
}

VekPolyDiagnosis* Poly::GetDiagnosis(const VekPolyBody* body) {
  int open = body ? CountOpenEdges(*body) : 0;
  return open > 0 ? new VekPolyDiagnosis(1, open) : nullptr;
}
VekPolyDiagnosis* Poly::GetGeoDiagnosis(const VekPolyBody* body) {
  // The order matters: a negative volume says something about the direction only once the body is
  // known to be closed.
  return body && CountOpenEdges(*body) == 0 && VolumeOf(*body) < 0
             ? new VekPolyDiagnosis(2, body->GetNbFaces())
             : nullptr;
}
HRESULT Poly::IsValid(const VekPolyBody* body) {
  if (!body) return E_INVALIDARG;
  // Neither direction nor dimension is looked at, and a body without faces passes, unlike in
  // VekPolyIsSolidBody.
  return CountOpenEdges(*body) == 0 ? S_OK : E_FAIL;
}
