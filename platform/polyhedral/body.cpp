#include "platform/polyhedral/body.h"

#include <atomic>
#include <map>

#include "platform/polyhedral/mesh.h"

using vek::mesh::Side;

// ---- Supports ----

unsigned VekPolyGetID(const VekPolyObject* object) {
  return object ? object->id_ : 0;
}

VekPolySupport::VekPolySupport()
    : VekPolyObject([] {
        static std::atomic<unsigned> last = 0;
        return ++last;
      }()) {}

// ---- Bodies ----

struct VekPolyBody::Joints {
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

int VekPolyBody::AddPoint(const VekMathPoint& point) {
  points_.push_back(point);
  return static_cast<int>(points_.size()) - 1;
}

VekPolyFace* VekPolyBody::AddFace(std::vector<VekPolyTriangle> triangles, VekPolySupportPtr surface) {
  topology_.reset();
  faces_.push_back(std::make_unique<VekPolyFace>());
  faces_.back()->triangles_ = std::move(triangles);
  faces_.back()->surface_ = surface ? std::move(surface) : std::make_shared<VekPolySupport>();
  return faces_.back().get();
}

void VekPolyBody::AddWire(std::vector<int> points) {
  topology_.reset();
  wires_.push_back(std::move(points));
}

void VekPolyBody::AddLonePoint(int point) {
  topology_.reset();
  lonePoints_.push_back(point);
}

void VekPolyBody::FlipTriangles() {
  for (const auto& face : faces_)
    for (VekPolyTriangle& triangle : face->triangles_) std::swap(triangle[1], triangle[2]);
}

// ---- Faces from meshes ----

VekPolyFace* VekPolyBody::CreateFaceFromMesh(VekPolyMeshImpl* mesh) {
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
  int& present = joints_->faces[face].points[localVertex];
  for (VekPolyTriangle& triangle : face->triangles_)
    std::replace(triangle.begin(), triangle.end(), present, point);
  present = point;
  topology_.reset();
}

void VekPolyBody::AddFaceVertex(VekPolyFace* face, int localVertex, int bodyVertex) {
  if (!joints_ || !joints_->faces.count(face)) return;
  const std::vector<int>& points = joints_->faces[face].points;
  if (localVertex < 0 || localVertex >= static_cast<int>(points.size())) return;
  auto [known, isNew] = joints_->vertices.emplace(bodyVertex, points[localVertex]);
  if (!isNew) Replace(face, localVertex, known->second);
}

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
    auto same = std::find_if(edge.begin(), edge.end(), [&](int known) {
      return points_[known].DistanceTo(points_[point]) <= VekGetDefaultTolerance().GetLength();
    });
    if (same != edge.end()) Replace(face, local, *same);
  }
}

// ---- Edges and vertices ----

namespace {

// A piece of an edge: one side of a triangle that more or fewer than two triangles of one face share.
struct Segment {
  int ends[2];
  int group;  // pieces between the same faces belong together
};

// Joins segments of one group to chains. They end where others meet them.
class Chains {
 public:
  Chains(const std::vector<Segment>& segments, std::size_t points)
      : segments_(segments), at_(points), done_(segments.size()) {
    for (int i = 0; i < static_cast<int>(segments.size()); ++i)
      for (int end : segments[i].ends) at_[end].push_back(i);
  }
  bool IsCorner(int point) const {
    const std::vector<int>& here = at_[point];
    return !here.empty() && (here.size() != 2 || segments_[here[0]].group != segments_[here[1]].group);
  }
  // `act(points, group)`: first the chains between corners, then the closed ones.
  template <class Act>
  void ForEach(Act act) {
    for (bool fromCorners : {true, false})
      for (int i = 0; i < static_cast<int>(segments_.size()); ++i)
        for (int end = 0; end < 2 && !done_[i]; ++end)
          if (!fromCorners || IsCorner(segments_[i].ends[end])) act(Follow(i, end), segments_[i].group);
  }
  int CountAt(int point) const { return static_cast<int>(at_[point].size()); }

 private:
  std::vector<int> Follow(int segment, int end) {
    std::vector<int> points{segments_[segment].ends[end]};
    while (segment >= 0) {
      done_[segment] = 1;
      int next = segments_[segment].ends[0] == points.back() ? segments_[segment].ends[1]
                                                             : segments_[segment].ends[0];
      points.push_back(next);
      if (IsCorner(next)) break;
      segment = -1;
      for (int candidate : at_[next])
        if (!done_[candidate]) segment = candidate;
    }
    return points;
  }
  const std::vector<Segment>& segments_;
  std::vector<std::vector<int>> at_;
  std::vector<char> done_;
};

}  // namespace

const VekPolyBody::Topology& VekPolyBody::Cells() const {
  if (topology_) return *topology_;
  topology_ = std::make_unique<Topology>();
  std::vector<Side> sides;
  std::vector<int> trianglesAt(points_.size());
  for (int face = 0; face < GetNbFaces(); ++face)
    for (const VekPolyTriangle& triangle : faces_[face]->triangles_) {
      vek::mesh::AddSides(triangle, face, sides);
      for (int point : triangle) ++trianglesAt[point];
    }
  std::vector<Segment> segments;
  std::map<std::vector<int>, int> groups;
  std::vector<std::vector<int>> facesOfGroup;
  vek::mesh::ForEachEdge(sides, [&](auto first, auto end) {
    std::vector<int> faces;
    for (auto side = first; side != end; ++side)
      if (faces.empty() || faces.back() != side->owner) faces.push_back(side->owner);
    if (end - first == 2 && faces.size() == 1) return;  // inside a face
    auto [group, isNew] = groups.emplace(faces, static_cast<int>(groups.size()));
    if (isNew) facesOfGroup.push_back(faces);
    segments.push_back({{first->low, first->high}, group->second});
  });

  Chains chains(segments, points_.size());
  std::unordered_map<int, std::vector<VekPolyFace*>> facesAt;
  chains.ForEach([&](std::vector<int> points, int group) {
    auto edge = std::make_unique<VekPolyEdge>();
    edge->curve_ = std::make_shared<VekPolySupport>();
    edge->points_ = std::move(points);
    for (int face : facesOfGroup[group]) edge->faces_.push_back(faces_[face].get());
    for (int corner : {edge->points_.front(), edge->points_.back()})
      for (VekPolyFace* face : edge->faces_)
        if (std::vector<VekPolyFace*>& here = facesAt[corner];
            std::find(here.begin(), here.end(), face) == here.end())
          here.push_back(face);
    topology_->edges.push_back(std::move(edge));
  });
  auto addVertex = [&](int point, int edges, int triangles) {
    auto vertex = std::make_unique<VekPolyVertex>();
    vertex->point_.point_ = points_[point];
    vertex->point_.edges_ = edges;
    vertex->point_.faces_ = triangles ? static_cast<int>(facesAt[point].size()) : 0;
    vertex->point_.triangles_ = triangles;
    topology_->vertices.push_back(std::move(vertex));
  };
  for (int point = 0; point < static_cast<int>(points_.size()); ++point)
    if (chains.IsCorner(point)) addVertex(point, chains.CountAt(point), trianglesAt[point]);
  for (const std::vector<int>& wire : wires_) {
    auto edge = std::make_unique<VekPolyEdge>();
    edge->curve_ = std::make_shared<VekPolySupport>();
    edge->points_ = wire;
    topology_->edges.push_back(std::move(edge));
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

void VekPolyMeshImpl::SetPlaneSupport(const VekMathPoint&, const VekMathVector&, const VekMathVector&) {
  surface_ = std::make_shared<VekPolySupport>();
}

int VekPolyMeshImpl::AddBoundaryLine(const int* vertices, int count, const VekMathPoint&,
                                     const VekMathVector&) {
  lines_.emplace_back(vertices, vertices + count);
  return static_cast<int>(lines_.size()) - 1;
}
