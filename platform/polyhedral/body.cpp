/*
 * Builds bodies from points and triangles, and derives their edges and vertices from the triangles
 * on demand. Adding a face, curve, wire or lone point drops two caches, the sides that lie on
 * edges and the cells. The next question for an edge or vertex finds the sides again, groups them
 * by the faces they lie between and joins each group to chains from corner to corner. Faces made
 * from separate meshes start with points of their own and are then joined through shared vertex
 * and edge numbers. Tags come from hashed positions, so they do not depend on the order of points
 * within a cell.
 */
#include "platform/polyhedral/body.h"

#include <atomic>
#include <climits>
#include <map>
#include <span>
#include <tuple>

#include "platform/polyhedral/mesh.h"

using vek::mesh::Sides;

// ---- Supports ----

unsigned VekPolyGetID(const VekPolyObject* object) {
  return object ? object->id_ : 0;
}

VekPolySupport::VekPolySupport(int tag)
    : VekPolyObject([] {
        // Counting up before returning makes the first number 1, so 0 stays free for null and for
        // cells.
        static std::atomic<unsigned> last = 0;
        return ++last;
      }()),
      tag_(tag) {}

// The lower point fills the upper half, so both directions of a line share a key: (7, 3) and (3,
// 7) both give 3 * 2^32 + 7.
static std::uint64_t KeyOfLine(int a, int b) {
  return std::uint64_t(std::min(a, b)) << 32 | std::uint32_t(std::max(a, b));
}

// ---- Lasting numbers ----

namespace {

// Spreads each input bit over the whole word without merging two values. 0 stays 0, which is why
// callers add something first.
std::uint64_t Mix(std::uint64_t value) {
  value = (value ^ value >> 30) * 0xBF58476D1CE4E5B9ull;
  value = (value ^ value >> 27) * 0x94D049BB133111EBull;
  return value ^ value >> 31;
}

// Cells are known by where their points lie: that stays when neighbours change, and no order of making does.
class PlaceOfCell {
 public:
  // The dimension seeds the sum, so a vertex, an edge and a face over the same points start from
  // different values.
  explicit PlaceOfCell(int dimension) : sum_(Mix(dimension + 1)) {}
  void Add(const VekMathPoint& point) {
    constexpr double kStep = 1.0e-3;  // so much noise is allowed
    std::uint64_t hash = 0;
    // Each coordinate is mixed into the result of the one before, so swapping x and y changes the
    // hash. Rounding absorbs small noise: 1.2344 and 1.2341 both become 1234.
    for (double value : {point.GetX(), point.GetY(), point.GetZ()})
      hash = Mix(hash + static_cast<std::uint64_t>(std::llround(value / kStep)) + 0x9E3779B97F4A7C15ull);
    // A sum does not depend on the order in which points arrive; unsigned overflow simply wraps.
    sum_ += hash;
  }
  // One that is not in use yet, and is from now on.
  int FindTag(std::unordered_set<int>& used) const {
    // The shift leaves 31 bits, which fit a non-negative int. 0 and numbers in use move on to the
    // next one, from INT_MAX to 1. The insertion in the loop condition also reserves the number
    // found.
    int tag = static_cast<int>(Mix(sum_) >> 33);
    while (tag == 0 || !used.insert(tag).second) tag = tag == INT_MAX ? 1 : tag + 1;
    return tag;
  }

 private:
  std::uint64_t sum_;
};

}  // namespace

// ---- Bodies ----

struct VekPolyBody::Joints {
  // Lines hold local vertices, not body points, so they stay valid when Replace changes an entry
  // of `points`.
  struct FaceOfMesh {
    std::vector<int> points;  // of the body, by local vertex
    std::vector<std::vector<int>> lines;
  };
  std::unordered_map<const VekPolyFace*, FaceOfMesh> faces;
  std::unordered_map<int, int> vertices;            // body vertex to point
  std::unordered_map<int, std::vector<int>> edges;  // body edge to its points
};

VekPolyBody::VekPolyBody() = default;
VekPolyBody::~VekPolyBody() = default;
VekPolyBody* VekPolyBody::CreateNative() {
  return new VekPolyBody;
}

// The flags are worked out anew on each call, but the object belongs to the body: a pointer from
// an earlier call sees the new values too.
VekPolyAttributes* VekPolyBody::GetAttributes() const {
  if (!hasAttributes_) return nullptr;
  attributes_.volumes_ = dimension_ == 3 && !faces_.empty();
  attributes_.surfaces_ = dimension_ != 3 && !faces_.empty();
  attributes_.wires_ = !wires_.empty();
  attributes_.points_ = !lonePoints_.empty();
  return &attributes_;
}

void VekPolyBody::SetIdentifier(int identifier) {
  hasAttributes_ = true;
  attributes_.identifier_ = identifier;
}

// Leaves the caches alone, since a point changes no cell until a face, curve, wire or lone point
// refers to it.
int VekPolyBody::AddPoint(const VekMathPoint& point) {
  points_.push_back(point);
  return static_cast<int>(points_.size()) - 1;
}

// Edges and vertices handed out before are destroyed here, while faces stay where they are. Sides
// given through SetSidesOnEdges are lost as well, so they must be set after the last change.
void VekPolyBody::ForgetCells() {
  topology_.reset();
  sidesOnEdges_.reset();
}

// The corners must already be points of the body, because the tag of a new surface is computed
// from their positions. A surface that is passed in keeps its tag, which is noted so that later
// faces do not draw it.
VekPolyFace* VekPolyBody::AddFace(std::vector<VekPolyTriangle> triangles, VekPolySupportPtr surface) {
  ForgetCells();
  faces_.push_back(std::make_unique<VekPolyFace>());
  if (surface) {
    faceTags_.insert(surface->GetTag());
  } else {
    PlaceOfCell place(2);
    for (const VekPolyTriangle& triangle : triangles)
      for (int corner : triangle) place.Add(points_[corner]);
    surface = std::make_shared<VekPolySupport>(place.FindTag(faceTags_));
  }
  faces_.back()->triangles_ = std::move(triangles);
  faces_.back()->surface_ = std::move(surface);
  return faces_.back().get();
}

// A second call for the same two points replaces the curve. It must not be null, since Cells asks
// every stored curve for its tag.
void VekPolyBody::SetCurve(int a, int b, VekPolySupportPtr curve) {
  ForgetCells();
  curves_[KeyOfLine(a, b)] = std::move(curve);
}

// Needs at least two points, because Cells looks up the curve by the first two. The whole wire
// becomes one edge, however much it bends.
void VekPolyBody::AddWire(std::vector<int> points) {
  ForgetCells();
  wires_.push_back(std::move(points));
}

void VekPolyBody::AddLonePoint(int point) {
  ForgetCells();
  lonePoints_.push_back(point);
}

// Swapping the last two corners reverses a triangle and keeps its first: (4, 7, 9) becomes (4, 9,
// 7). Edges and vertices stay valid, but cached sides must turn too. Those are tested by their
// lower point, so the test has to answer alike for all points of a triangle.
void VekPolyBody::FlipTriangles(const std::function<bool(int point)>& isFlipped) {
  for (const auto& face : faces_)
    for (VekPolyTriangle& triangle : face->triangles_)
      if (isFlipped(triangle[0])) std::swap(triangle[1], triangle[2]);
  if (sidesOnEdges_)
    for (VekPolySide& side : *sidesOnEdges_)
      if (isFlipped(side.low)) side.runsUp = !side.runsUp;
}

// ---- Faces from meshes ----

VekPolyFace* VekPolyBody::CreateFaceFromMesh(VekPolyMeshImpl* mesh) {
  // Copies the mesh, whose points are always added as new ones, even where another face already
  // has a point in the same place. AddFaceVertex and AddFaceEdge join them afterwards.
  if (!mesh) return nullptr;
  Joints::FaceOfMesh joints;
  for (const VekMathPoint& point : mesh->points_) joints.points.push_back(AddPoint(point));
  joints.lines = mesh->lines_;
  std::vector<VekPolyTriangle> triangles;
  for (const VekPolyTriangle& t : mesh->triangles_)
    triangles.push_back({joints.points[t[0]], joints.points[t[1]], joints.points[t[2]]});
  VekPolyFace* face = AddFace(std::move(triangles), mesh->surface_);
  if (!joints_) joints_ = std::make_unique<Joints>();
  joints_->faces[face] = std::move(joints);
  return face;
}

// The face takes another point of the body for one of its own.
void VekPolyBody::Replace(VekPolyFace* face, int localVertex, int point) {
  // A reference into the joints, so it may be overwritten only after the triangles were searched
  // for the old value. The replaced point stays in the body, but this face no longer uses it.
  int& present = joints_->faces[face].points[localVertex];
  for (VekPolyTriangle& triangle : face->triangles_)
    std::replace(triangle.begin(), triangle.end(), present, point);
  present = point;
  ForgetCells();
}

// The first face to name a body vertex supplies its point, and later ones adopt it. If that is
// point 3 and another face brings its point 9 under the same number, its triangles then use 3.
// Faces not made from a mesh and positions out of range are ignored.
void VekPolyBody::AddFaceVertex(VekPolyFace* face, int localVertex, int bodyVertex) {
  if (!joints_ || !joints_->faces.count(face)) return;
  const std::vector<int>& points = joints_->faces[face].points;
  if (localVertex < 0 || localVertex >= static_cast<int>(points.size())) return;
  auto [known, isNew] = joints_->vertices.emplace(bodyVertex, points[localVertex]);
  if (!isNew) Replace(face, localVertex, known->second);
}

// The first line under a number supplies the points of the edge. That list is not updated by later
// replacements, so join the vertices of the faces first.
void VekPolyBody::AddFaceEdge(VekPolyFace* face, int boundaryLine, int bodyEdge) {
  if (!joints_ || !joints_->faces.count(face)) return;
  const Joints::FaceOfMesh& mesh = joints_->faces[face];
  if (boundaryLine < 0 || boundaryLine >= static_cast<int>(mesh.lines.size())) return;
  std::vector<int>& edge = joints_->edges[bodyEdge];
  bool isNew = edge.empty();
  for (int local : std::vector<int>(mesh.lines[boundaryLine])) {
    int point = mesh.points[local];
    if (isNew) {
      edge.push_back(point);
      continue;
    }
    // Points are matched by position, not by order, so the lines may run in opposite directions. A
    // point without a partner within tolerance stays as it is.
    auto same = std::find_if(edge.begin(), edge.end(), [&](int known) {
      return points_[known].DistanceTo(points_[point]) <= VekGetDefaultTolerance().GetLength();
    });
    if (same != edge.end()) Replace(face, local, *same);
  }
}

// ---- Edges and vertices ----

namespace {

// A piece of an edge: a side of triangles of several faces or of one that ends or is bent there.
struct Segment {
  int ends[2];
  int group;  // pieces between the same faces belong together
};

// Joins segments of one group to chains. They end where others meet them.
class Chains {
 public:
  // Sorts segments by end point through counting. Counts are stored two places up, so after
  // summing, begins_[p + 1] is where point p starts, and filling moves it to where p ends. For
  // segments 0-1 and 1-2, begins_ ends as 0, 1, 3, 4, 4, and point 1 owns entries 1 and 2 of at_.
  // Both arguments are kept by reference and must outlive the object.
  Chains(const std::vector<Segment>& segments, const std::vector<VekMathPoint>& points)
      : segments_(segments),
        points_(points),
        begins_(points.size() + 2),
        at_(2 * segments.size()),
        done_(segments.size()) {
    for (const Segment& segment : segments)
      for (int end : segment.ends) ++begins_[end + 2];
    std::partial_sum(begins_.begin(), begins_.end(), begins_.begin());
    // Moves each of the begins to the next one.
    for (int i = 0; i < static_cast<int>(segments.size()); ++i)
      for (int end : segments[i].ends) at_[begins_[end + 1]++] = i;
  }
  // A point without segments is no corner; one with a single segment or more than two always is.
  // With exactly two, it is a corner if the group changes or the line bends.
  bool IsCorner(int point) const {
    const std::span<const int> here = At(point);
    if (here.size() != 2) return !here.empty();
    return segments_[here[0]].group != segments_[here[1]].group || IsBent(point, here);
  }
  // `act(points, group)`: first the chains between corners, then the closed ones.
  template <class Act>
  void ForEach(Act act) {
    // Once all chains from corners are done, what is left are loops without a corner, which may
    // start anywhere.
    for (bool fromCorners : {true, false})
      for (int i = 0; i < static_cast<int>(segments_.size()); ++i)
        for (int end = 0; end < 2 && !done_[i]; ++end)
          if (!fromCorners || IsCorner(segments_[i].ends[end])) act(Follow(i, end), segments_[i].group);
  }
  int CountAt(int point) const { return static_cast<int>(At(point).size()); }

 private:
  int OtherEnd(int segment, int point) const {
    const int* ends = segments_[segment].ends;
    return ends[0] == point ? ends[1] : ends[0];
  }
  bool IsBent(int point, std::span<const int> here) const {
    VekMathVector in = points_[point] - points_[OtherEnd(here[0], point)],
                  out = points_[OtherEnd(here[1], point)] - points_[point];
    return vek::mesh::IsBent(in, out);
  }
  // Past a point that is no corner at most one segment is still open. A loop stops when none is
  // left and so repeats its first point at the end, as in 1, 2, 3, 1.
  std::vector<int> Follow(int segment, int end) {
    std::vector<int> points{segments_[segment].ends[end]};
    while (segment >= 0) {
      done_[segment] = 1;
      int next = OtherEnd(segment, points.back());
      points.push_back(next);
      if (IsCorner(next)) break;
      segment = -1;
      for (int candidate : At(next))
        if (!done_[candidate]) segment = candidate;
    }
    return points;
  }
  std::span<const int> At(int point) const {
    return std::span(at_).subspan(begins_[point], begins_[point + 1] - begins_[point]);
  }

  const std::vector<Segment>& segments_;
  const std::vector<VekMathPoint>& points_;
  std::vector<int> begins_, at_;  // the segments that end at each point
  std::vector<char> done_;
};

// The edges in pieces, and what each of them lies between.
struct Borders {
  struct Group {
    std::vector<int> faces;
    VekPolySupportPtr curve;  // null for new edges
  };
  std::vector<Segment> segments;
  std::vector<Group> groups;
};

Borders FindBorders(const VekPolyBody& body,
                    const std::unordered_map<std::uint64_t, VekPolySupportPtr>& curves) {
  Borders borders;
  const vek::mesh::TriangleNumbers triangles(body);
  std::map<std::tuple<std::vector<int>, int, VekPolySupport*>, int> numbers;
  vek::mesh::ForEachEdge(body.GetSidesOnEdges(), [&](auto first, auto end) {
    const auto known = curves.find(KeyOfLine(first->low, first->high));
    VekPolySupportPtr curve = known == curves.end() ? nullptr : known->second;
    std::vector<int> faces;
    for (auto side = first; side != end; ++side) faces.push_back(triangles.GetFace(side->triangle));
    std::sort(faces.begin(), faces.end());
    faces.erase(std::unique(faces.begin(), faces.end()), faces.end());
    const int next = static_cast<int>(borders.groups.size());
    // The number of sides is part of the key because the face list alone is ambiguous: a face that
    // ends at a line has one side there, a face creased along it has two, yet both list just that
    // face. Groups are numbered as they are met, so the order of curve pointers in the map has no
    // influence.
    auto [number, isNew] = numbers.emplace(std::tuple(faces, int(end - first), curve.get()), next);
    if (isNew) borders.groups.push_back({std::move(faces), std::move(curve)});
    borders.segments.push_back({{first->low, first->high}, number->second});
  });
  return borders;
}

}  // namespace

const std::vector<VekPolySide>& VekPolyBody::GetSidesOnEdges() const {
  if (sidesOnEdges_) return *sidesOnEdges_;
  sidesOnEdges_.emplace();
  const vek::mesh::TriangleNumbers triangles(*this);
  const Sides sides([&](auto add) {
    int number = 0;
    vek::mesh::ForEachTriangle(*this, [&](const VekPolyTriangle& triangle, int) { add(triangle, number++); });
  });
  sides.ForEachEdge([&](auto first, auto end) {
    // A line is left out only if exactly two triangles of one face meet there, no curve was set
    // for it and the surface is not creased. The count is tested first, since the other tests read
    // a second side.
    if (end - first != 2 || !triangles.IsIn(first[1].triangle, triangles.GetFace(first->triangle)) ||
        curves_.count(KeyOfLine(first->low, first->high)) ||
        vek::mesh::IsCrease(points_, triangles[first[0].triangle], first[0].runsUp,
                            triangles[first[1].triangle], first[1].runsUp))
      sidesOnEdges_->insert(sidesOnEdges_->end(), first, end);
  });
  return *sidesOnEdges_;
}

// The order of steps matters: edges come first, because they collect the faces at each corner that
// the vertices then count. It also fixes the order of cells and who gets a contested tag.
const VekPolyBody::Topology& VekPolyBody::Cells() const {
  if (topology_) return *topology_;
  topology_ = std::make_unique<Topology>();
  const Borders borders = FindBorders(*this, curves_);

  // Numbers that cells brought along come before those that are found now.
  std::unordered_set<int> tags = faceTags_;
  for (const auto& [line, curve] : curves_) tags.insert(curve->GetTag());
  auto curveOf = [&](const std::vector<int>& points) {
    PlaceOfCell place(1);
    // A closed edge holds its first point twice. Skipping one copy makes the sum independent of
    // where the loop begins: 4, 5, 6, 4 and 5, 6, 4, 5 give the same tag.
    for (std::size_t i = points.front() == points.back(); i < points.size(); ++i)
      place.Add(points_[points[i]]);
    return std::make_shared<VekPolySupport>(place.FindTag(tags));
  };
  auto addEdge = [&](std::vector<int> points, VekPolySupportPtr curve) -> VekPolyEdge& {
    topology_->edges.push_back(std::make_unique<VekPolyEdge>());
    VekPolyEdge& edge = *topology_->edges.back();
    // Must precede the move below, since curveOf reads the points.
    edge.curve_ = curve ? std::move(curve) : curveOf(points);
    edge.points_ = std::move(points);
    return edge;
  };

  std::vector<int> trianglesAt(points_.size());
  for (const auto& face : faces_)
    for (const VekPolyTriangle& triangle : face->GetTriangles())
      for (int point : triangle) ++trianglesAt[point];
  Chains chains(borders.segments, points_);
  std::unordered_map<int, std::vector<VekPolyFace*>> facesAt;
  chains.ForEach([&](std::vector<int> points, int group) {
    VekPolyEdge& edge = addEdge(std::move(points), borders.groups[group].curve);
    for (int face : borders.groups[group].faces) edge.faces_.push_back(faces_[face].get());
    // Both ends of a closed edge are the same point, and several edges can bring the same face, so
    // each face is entered once per corner.
    for (int corner : {edge.points_.front(), edge.points_.back()})
      for (VekPolyFace* face : edge.faces_)
        if (std::vector<VekPolyFace*>& here = facesAt[corner];
            std::find(here.begin(), here.end(), face) == here.end())
          here.push_back(face);
  });
  auto addVertex = [&](int point, int edges, int triangles) {
    auto vertex = std::make_unique<VekPolyVertex>();
    PlaceOfCell place(0);
    place.Add(points_[point]);
    vertex->tag_ = place.FindTag(tags);
    vertex->point_.point_ = points_[point];
    vertex->point_.edges_ = edges;
    vertex->point_.faces_ = triangles ? static_cast<int>(facesAt[point].size()) : 0;
    vertex->point_.triangles_ = triangles;
    topology_->vertices.push_back(std::move(vertex));
  };
  // Each segment at a corner begins or ends a chain there, so their count is the number of edge
  // ends; an edge that closes in the corner counts twice.
  for (int point = 0; point < static_cast<int>(points_.size()); ++point)
    if (chains.IsCorner(point)) addVertex(point, chains.CountAt(point), trianglesAt[point]);
  for (const std::vector<int>& wire : wires_) {
    auto known = curves_.find(KeyOfLine(wire[0], wire[1]));
    addEdge(wire, known == curves_.end() ? nullptr : known->second);
    // A closed wire has no ends and gets no vertices. An open one gets its own two, even where
    // another wire ends in the same point; the later vertex then takes the next free tag.
    if (wire.front() == wire.back()) continue;
    addVertex(wire.front(), 1, 0);
    addVertex(wire.back(), 1, 0);
  }
  for (int point : lonePoints_) addVertex(point, 0, 0);
  return *topology_;
}

// ---- Meshes under construction ----

int VekPolyMeshImpl::AddVertex(const VekMathPoint& point) {
  points_.push_back(point);
  return static_cast<int>(points_.size()) - 1;
}

// The plane is not stored; the support only gives the face an identity. Without this call the
// surface stays null and AddFace makes one.
void VekPolyMeshImpl::SetPlaneSupport(const VekMathPoint&, const VekMathVector&, const VekMathVector&) {
  surface_ = std::make_shared<VekPolySupport>();
}

// Takes local vertices as AddVertex returned them and copies them, so the array need not outlive
// the call. The result is the position that AddFaceEdge expects as its boundary line.
int VekPolyMeshImpl::AddBoundaryLine(const int* vertices, int count, const VekMathPoint&,
                                     const VekMathVector&) {
  lines_.emplace_back(vertices, vertices + count);
  return static_cast<int>(lines_.size()) - 1;
}
