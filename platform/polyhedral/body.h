// Polyhedral bodies: meshes in cells, and their exchange with representations.
//
// A body is counted; its cells belong to it and live no longer. Vertices, edges and faces are walked from 0,
// in the order of their making, which is the same on every run.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/geometry/ref_counted.h"
#include "platform/math/transformations.h"
#include "platform/runtime/lists.h"

class Vek3DRep;
class VekPolyBody;
class VekPolyDiagnosis;
class VekPolyEdge;
class VekPolyFace;
class VekPolyMeshImpl;

// Base of cells and of the surfaces and curves that carry them.
class VekPolyObject {
 public:
  virtual ~VekPolyObject() = default;

 protected:
  explicit VekPolyObject(unsigned id = 0) : id_(id) {}

 private:
  friend unsigned VekPolyGetID(const VekPolyObject* object);
  unsigned id_;
};
// Of a surface or a curve: above 0, unique in the process. Faces that a Boolean or a split makes keep the
// surface of the face that they come from. 0 for null and for cells.
unsigned VekPolyGetID(const VekPolyObject* object);

using VekPolyColor = std::array<unsigned, 3>;  // red, green and blue

// A surface or a curve; only its identity is kept, and its colour when the mesh gives it one.
class VekPolySupport : public VekPolyObject {
 public:
  explicit VekPolySupport(int tag = 0);
  int GetTag() const { return tag_; }
  std::optional<VekPolyColor> color;

 private:
  int tag_;
};
using VekPolySupportPtr = std::shared_ptr<VekPolySupport>;

// ---- Cells ----

class VekPolyCell : public VekPolyObject {
 public:
  virtual int GetDimension() const = 0;  // 0 vertex, 1 edge, 2 face
  // By this number a drawing finds the cell again: the same mesh gives the same numbers in every session, and
  // whatever else is cut off it or changed elsewhere. Above 0, and no other cell of the body has it.
  virtual int GetTag() const = 0;
  virtual VekPolyFace* CastToFace() { return nullptr; }
  virtual VekPolyEdge* CastToEdge() { return nullptr; }
};

// Corners of one triangle, as positions in VekPolyBody::GetPoints. Counter-clockwise when seen from outside.
using VekPolyTriangle = std::array<int, 3>;

// One side of a triangle, from its lower to its higher point. `runsUp`: the triangle runs that way.
struct VekPolySide {
  int low, high;
  int triangle;  // its number
  bool runsUp;
};

class VekPolyFace : public VekPolyCell {
 public:
  int GetDimension() const override { return 2; }
  int GetTag() const override { return surface_->GetTag(); }
  VekPolyFace* CastToFace() override { return this; }
  VekPolyObject* GetSurface() const { return surface_.get(); }
  const std::optional<VekPolyColor>& GetColor() const { return surface_->color; }
  void SetColor(const std::optional<VekPolyColor>& color) { surface_->color = color; }
  const std::vector<VekPolyTriangle>& GetTriangles() const { return triangles_; }

 private:
  friend class VekPolyBody;
  VekPolySupportPtr surface_;
  std::vector<VekPolyTriangle> triangles_;
};

class VekPolyEdge : public VekPolyCell {
 public:
  int GetDimension() const override { return 1; }
  int GetTag() const override { return curve_->GetTag(); }
  VekPolyEdge* CastToEdge() override { return this; }
  bool HasIncidentFaces() const { return !faces_.empty(); }
  const std::vector<VekPolyFace*>& GetIncidentFaces() const { return faces_; }
  // From 0; null past the end.
  VekPolyObject* GetCurve(int position = 0) const { return position == 0 ? curve_.get() : nullptr; }
  // Along the edge, as positions in VekPolyBody::GetPoints; a closed edge ends where it began.
  const std::vector<int>& GetPoints() const { return points_; }

 private:
  friend class VekPolyBody;
  VekPolySupportPtr curve_;
  std::vector<int> points_;
  std::vector<VekPolyFace*> faces_;
};

// A point of the mesh, with what meets in it.
class VekIPolyPoint {
 public:
  void GetCoordinates(double xyz[3]) const { point_.GetCoord(xyz[0], xyz[1], xyz[2]); }
  int GetNbEdges() const { return edges_; }
  int GetNbFaces() const { return faces_; }
  int GetNbTriangles() const { return triangles_; }

 private:
  friend class VekPolyBody;
  VekMathPoint point_;
  int edges_ = 0, faces_ = 0, triangles_ = 0;
};

class VekPolyVertex : public VekPolyCell {
 public:
  int GetDimension() const override { return 0; }
  int GetTag() const override { return tag_; }
  const VekIPolyPoint& GetPoint() const { return point_; }

 private:
  friend class VekPolyBody;
  VekIPolyPoint point_;
  int tag_ = 0;
};

// The points of a vertex: always one here.
class VekPolyVertexPointIterator {
 public:
  explicit VekPolyVertexPointIterator(const VekPolyVertex* vertex) : vertex_(vertex) {}
  bool More() const { return vertex_; }
  void Next() { vertex_ = nullptr; }
  const VekIPolyPoint* GetPoint() const { return vertex_ ? &vertex_->GetPoint() : nullptr; }

 private:
  const VekPolyVertex* vertex_;
};

// ---- Bodies ----

class VekPolyAttributes {
 public:
  int GetIdentifier() const { return identifier_; }
  bool HasVolumes() const { return volumes_; }
  bool HasSurfaces() const { return surfaces_; }
  bool HasWires() const { return wires_; }
  bool HasPoints() const { return points_; }

 private:
  friend class VekPolyBody;
  int identifier_ = 0;
  bool volumes_ = false, surfaces_ = false, wires_ = false, points_ = false;
};

class VekPolyBody : public VekZulRefCounted {
 public:
  // Empty, with one reference for the caller.
  static VekPolyBody* CreateNative();

  int GetNbVertices() const { return static_cast<int>(Cells().vertices.size()); }
  int GetNbEdges() const { return static_cast<int>(Cells().edges.size()); }
  int GetNbFaces() const { return static_cast<int>(faces_.size()); }
  VekPolyVertex* GetVertex(int i) const { return Cells().vertices[i].get(); }
  VekPolyEdge* GetEdge(int i) const { return Cells().edges[i].get(); }
  VekPolyFace* GetFace(int i) const { return faces_[i].get(); }
  // Of the whole mesh; neighbouring triangles share theirs.
  const std::vector<VekMathPoint>& GetPoints() const { return points_; }

  // What lies on edges: where faces meet, end or are bent. By their points; the triangles of all faces are
  // numbered one after the other.
  const std::vector<VekPolySide>& GetSidesOnEdges() const;

  // Null unless an identifier was set.
  VekPolyAttributes* GetAttributes() const;
  void SetIdentifier(int identifier);
  void SetDomainDimension(int dimension) { dimension_ = dimension; }  // 3 solid, 2 skin
  int GetDomainDimension() const { return dimension_; }

  // ---- Making one ----
  int AddPoint(const VekMathPoint& point);
  void ReservePoints(std::size_t count) { points_.reserve(count); }
  // Triangles hold positions of points; without surface a new one is made.
  VekPolyFace* AddFace(std::vector<VekPolyTriangle> triangles, VekPolySupportPtr surface = nullptr);
  VekPolySupportPtr GetSupport(const VekPolyFace* face) const { return face->surface_; }
  VekPolySupportPtr GetSupport(const VekPolyEdge* edge) const { return edge->curve_; }
  // The line between two points belongs to an edge that has this curve, whatever its faces. So edges stay the
  // same when a body is cut.
  void SetCurve(int a, int b, VekPolySupportPtr curve);
  // A line without faces, a point without lines.
  void AddWire(std::vector<int> points);
  void AddLonePoint(int point);
  const std::vector<std::vector<int>>& GetWires() const { return wires_; }
  const std::vector<int>& GetLonePoints() const { return lonePoints_; }
  // Only those in whose first point the test holds.
  void FlipTriangles(const std::function<bool(int point)>& isFlipped = [](int) { return true; });
  // Spares the search, when all faces were added and who did it knows.
  void SetSidesOnEdges(std::vector<VekPolySide> sides) { sidesOnEdges_ = std::move(sides); }

  VekPolyFace* CreateFaceFromMesh(VekPolyMeshImpl* mesh);
  // Local vertices of several faces that get the same number are one vertex of the body.
  void AddFaceVertex(VekPolyFace* face, int localVertex, int bodyVertex);
  // Boundary lines of several faces that get the same number are one edge of the body.
  void AddFaceEdge(VekPolyFace* face, int boundaryLine, int bodyEdge);

 protected:
  VekPolyBody();
  ~VekPolyBody() override;

 private:
  // Edges and vertices follow from the triangles: they are found when somebody asks.
  struct Topology {
    std::vector<std::unique_ptr<VekPolyVertex>> vertices;
    std::vector<std::unique_ptr<VekPolyEdge>> edges;
  };
  struct Joints;  // what faces from meshes have in common
  const Topology& Cells() const;
  void ForgetCells();
  void Replace(VekPolyFace* face, int localVertex, int point);

  std::vector<VekMathPoint> points_;
  std::vector<std::unique_ptr<VekPolyFace>> faces_;
  std::vector<std::vector<int>> wires_;
  std::vector<int> lonePoints_;
  std::unordered_map<std::uint64_t, VekPolySupportPtr> curves_;  // by both points
  std::unordered_set<int> faceTags_;
  std::unique_ptr<Joints> joints_;
  mutable std::optional<std::vector<VekPolySide>> sidesOnEdges_;
  mutable std::unique_ptr<Topology> topology_;
  mutable VekPolyAttributes attributes_;
  bool hasAttributes_ = false;
  int dimension_ = 3;
};
using VekListPtrVekPolyBody = VekListPtr<VekPolyBody>;

// ---- Mesh of one face under construction ----

// 2D coordinates of the vertices, for textures.
class VekPolyMeshLayer {
 public:
  void Set(int vertex, double u, double v) {}
};

class VekPolyMeshImpl {
 public:
  explicit VekPolyMeshImpl(int precision = 1, bool = true, bool = true) {}
  int AddVertex(const VekMathPoint& point);  // its position, from 0
  void AddTriangle(int a, int b, int c) { triangles_.push_back({a, b, c}); }
  void SetPlaneSupport(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second);
  // Null: bodies carry no textures.
  VekPolyMeshLayer* GetFirstLayer() { return nullptr; }
  VekPolyMeshLayer* GetSecondLayer() { return nullptr; }
  // A straight piece of the boundary. Its position, from 0.
  int AddBoundaryLine(const int* vertices, int count, const VekMathPoint& origin,
                      const VekMathVector& direction);
  void ComputeNormals() {}  // they follow from the triangles

 private:
  friend class VekPolyBody;
  std::vector<VekMathPoint> points_;
  std::vector<VekPolyTriangle> triangles_;
  std::vector<std::vector<int>> lines_;
  VekPolySupportPtr surface_;
};

// ---- Representations ----

class VekPolyBodyRepAdapter {
 public:
  explicit VekPolyBodyRepAdapter(void* uvRefiner = nullptr) {}
  void SetLayer(const void* layer, int option) {}
  // The faces, lines and points of the representation itself, without its children. `out` brings a reference,
  // the diagnosis is deleted by the caller; both may come back null. Fails for a damaged mesh. The same
  // representation gives the same body again: copy it before you change it.
  HRESULT Run(Vek3DRep* rep, VekPolyBody*& out, VekPolyDiagnosis*& diagnosis);

 private:
  int identifier_ = 0;  // its bodies are numbered from 1
};

class VekPolyBodyWithHealingRepImporter {
 public:
  // The same, with gaps between faces closed.
  static HRESULT CleanRep(Vek3DRep* rep, VekPolyBody*& out, void* = nullptr);
};

class VekPolyBodyRepExporter {
 public:
  // A new representation with one surface a face and one line an edge.
  static Vek3DRep* Export(VekPolyBody* body, const Vek4x4Matrix& placement, void* layer = nullptr, int = 0,
                          int = 1);
};

class VekPolyVisuUtils {
 public:
  static void ToTransformation(const Vek4x4Matrix& matrix, VekMathTransformation& transformation);
};
