#include "platform/hidden_line/mesh_shape.h"

#include <unordered_map>

#include "platform/hidden_line/box_tree.h"
#include "platform/hidden_line/parallel.h"
#include "platform/hidden_line/triangle_mesh.h"
#include "platform/polyhedral/body.h"

namespace vek::hlr {

namespace {

// Cosine between triangles up to which a mesh stands for one smooth surface.
constexpr double kSmooth = 0.94;

// The triangles of a face. Its parameters are the numbers of the triangles on both sides of an edge, or twice
// the same one.
class Triangles : public FreeForm {
 public:
  explicit Triangles(TriangleMesh mesh) : mesh_(std::move(mesh)) {
    std::vector<Box> boxes;
    boxes.reserve(mesh_.GetTriangles().size());
    for (const TriangleMesh::Triangle& triangle : mesh_.GetTriangles()) {
      Box box;
      for (int corner : triangle.corners) box.Add(mesh_.GetPoints()[corner]);
      boxes.push_back(box);
      space_.Add(box);
    }
    tree_ = BoxTree(boxes);
  }

  const TriangleMesh& GetMesh() const { return mesh_; }

  Vec NormalAt(const Vec& parameters) const override {
    return mesh_.GetNormal(static_cast<int>(parameters.x));
  }

  // Of the two triangles at an edge the one into which the step leads: on a ridge the one that looks there
  // more.
  Vec NormalBeside(const Vec& parameters, const Vec& step) const override {
    int a = ToNumber(parameters.x), b = ToNumber(parameters.y);
    const Vec &p = mesh_.GetNormal(a), &q = mesh_.GetNormal(b);
    return (p * step > q * step) != IsHollow(a, b) ? p : q;
  }

  void FindHits(const Vec& origin, const Vec& direction, std::vector<Hit>& hits) const override {
    // Counted so that a line through a common side of two triangles does not slip through between them.
    constexpr double kSlack = 1e-9;
    tree_.Search(LineTest(origin, direction), [&](int i) {
      const int* corners = mesh_.GetTriangles()[i].corners;
      const Vec& a = mesh_.GetPoints()[corners[0]];
      Vec b = mesh_.GetPoints()[corners[1]] - a, c = mesh_.GetPoints()[corners[2]] - a, gap = origin - a;
      double volume = (b ^ c) * direction;
      if (volume == 0) return false;
      double u = (gap ^ c) * direction / volume, v = (b ^ gap) * direction / volume;
      if (u < -kSlack || v < -kSlack || u + v > 1 + kSlack) return false;
      hits.push_back({-((b ^ c) * gap) / volume, mesh_.GetNormal(i), {double(i), double(i), 0}});
      return false;
    });
  }

  bool IsSeenFromSide(const Vec& direction, double tolerance) const override {
    for (int i = 0; i < static_cast<int>(mesh_.GetTriangles().size()); ++i)
      if (std::abs(mesh_.GetNormal(i) * direction) >= tolerance) return false;
    return true;
  }

  // Hollow ones and others apart, since the first are never seen.
  void FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const override {
    std::vector<std::pair<int, int>> edges[2];
    for (const TriangleMesh::Edge& edge : mesh_.GetEdges()) {
      if (edge.left < 0 || edge.right < 0) continue;
      const Vec &left = mesh_.GetNormal(edge.left), &right = mesh_.GetNormal(edge.right);
      if ((left * direction > 0) == (right * direction > 0)) continue;
      edges[IsHollow(edge.left, edge.right)].push_back({edge.from, edge.to});
    }
    for (const auto& side : edges) {
      for (const std::vector<int>& line : JoinEdges(side)) {
        std::vector<Vec> points, triangles;
        for (std::size_t i = 0; i < line.size(); ++i) {
          points.push_back(mesh_.GetPoints()[line[i]]);
          if (i == 0) continue;
          const TriangleMesh::Edge* edge = mesh_.FindEdge(line[i - 1], line[i]);
          triangles.push_back({double(edge->left), double(edge->right), 0});
        }
        outlines.push_back({Curve::Polyline(points), Curve::Steps(triangles), 0, double(triangles.size()),
                            line.front() == line.back()});
      }
    }
  }

 private:
  static int ToNumber(double parameter) { return static_cast<int>(std::lround(parameter)); }
  // Whether two neighbours form a valley, seen from outside.
  bool IsHollow(int a, int b) const {
    const Vec& from = mesh_.GetPoints()[mesh_.GetTriangles()[a].corners[0]];
    double highest = 0;
    for (int corner : mesh_.GetTriangles()[b].corners) {
      double height = mesh_.GetNormal(a) * (mesh_.GetPoints()[corner] - from);
      if (std::abs(height) > std::abs(highest)) highest = height;
    }
    return highest > 0;
  }

  TriangleMesh mesh_;
  BoxTree tree_;
};

Vec ToVec(const VekMathPoint& p) {
  return {p.GetX(), p.GetY(), p.GetZ()};
}

}  // namespace

class MeshReader {
 public:
  MeshReader(const VekPolyBody& body, Shape& shape) : body_(body), shape_(shape) {}

  void Read() {
    isInsideOut_ = FindVolume() < 0;
    triangles_.resize(body_.GetNbFaces());
    shape_.faces_.resize(body_.GetNbFaces());
    ForEach(body_.GetNbFaces(), 8, [&](int i) { ReadFace(i); });
    bool isClosed = body_.GetDomainDimension() == 3;
    for (int i = 0; i < body_.GetNbEdges(); ++i) {
      ReadEdge(*body_.GetEdge(i));
      isClosed = isClosed && shape_.edges_.back().useCount == 2;
    }
    for (Face& face : shape_.faces_) face.isSolid = isClosed;
    for (Edge& edge : shape_.edges_) edge.isSolid = isClosed;
  }

 private:
  double FindVolume() const {
    double volume = 0;
    for (int i = 0; i < body_.GetNbFaces(); ++i)
      for (const VekPolyTriangle& triangle : body_.GetFace(i)->GetTriangles())
        volume += (Point(triangle[0]) ^ Point(triangle[1])) * Point(triangle[2]);
    return body_.GetDomainDimension() == 3 ? volume : 0;
  }
  Vec Point(int number) const { return ToVec(body_.GetPoints()[number]); }

  void ReadFace(int number) {
    TriangleMesh mesh;
    mesh.Reserve(body_.GetFace(number)->GetTriangles().size());
    for (VekPolyTriangle triangle : body_.GetFace(number)->GetTriangles()) {
      if (isInsideOut_) std::swap(triangle[1], triangle[2]);
      int corners[3];
      for (int i = 0; i < 3; ++i) corners[i] = mesh.AddPoint(Point(triangle[i]));
      mesh.AddTriangle(corners[0], corners[1], corners[2], number);
    }
    mesh.FindEdges();
    triangles_[number] = std::make_shared<const Triangles>(std::move(mesh));
    shape_.faces_[number].surface = Surface(triangles_[number]);
    shape_.faces_[number].region = Region::Whole();
  }

  void ReadEdge(const VekPolyEdge& source) {
    Edge edge;
    int number = static_cast<int>(shape_.edges_.size());
    std::vector<Vec> points;
    for (int point : source.GetPoints()) points.push_back(Point(point));
    edge.firstUse = static_cast<int>(shape_.uses_.size());
    edge.isDrawn = points.size() > 1;
    if (edge.isDrawn) {
      edge.curve = Curve::Polyline(points);
      edge.to = static_cast<double>(points.size() - 1);
      edge.isClosed = source.GetPoints().front() == source.GetPoints().back();
      for (VekPolyFace* face : source.GetIncidentFaces()) AddUses(edge, number, NumberOf(face), points);
      const Use* uses = shape_.uses_.data() + edge.firstUse;
      edge.isSmooth = edge.useCount == 2;
      for (double t = 0.5; t < edge.to && edge.isSmooth; ++t)
        edge.isSmooth = uses[0].normal.At(t) * uses[1].normal.At(t) > kSmooth;
    }
    shape_.edges_.push_back(std::move(edge));
  }

  int NumberOf(const VekPolyFace* face) {
    if (numbers_.empty())
      for (int i = 0; i < body_.GetNbFaces(); ++i) numbers_[body_.GetFace(i)] = i;
    return numbers_.at(face);
  }

  // A crease inside a face has it on both sides.
  void AddUses(Edge& edge, int number, int face, const std::vector<Vec>& points) {
    const TriangleMesh& mesh = triangles_[face]->GetMesh();
    std::vector<int> corners;
    for (const Vec& point : points) corners.push_back(mesh.FindPoint(point));
    for (bool isToLeft : {true, false}) {
      std::vector<Vec> normals, numbers;
      for (std::size_t i = 1; i < corners.size(); ++i) {
        const TriangleMesh::Edge* side = mesh.FindEdge(corners[i - 1], corners[i]);
        if (!side) break;
        int triangle = (corners[i - 1] < corners[i]) == isToLeft ? side->left : side->right;
        if (triangle < 0) break;
        normals.push_back(mesh.GetNormal(triangle));
        numbers.push_back({double(triangle), double(triangle), 0});
      }
      if (normals.size() + 1 < points.size()) continue;
      shape_.uses_.push_back({face, Curve::Steps(normals), Curve::Steps(numbers), isToLeft});
      ++edge.useCount;
      shape_.faces_[face].edges.push_back(number);
    }
  }

  const VekPolyBody& body_;
  Shape& shape_;
  bool isInsideOut_ = false;
  std::vector<std::shared_ptr<const Triangles>> triangles_;
  std::unordered_map<const VekPolyFace*, int> numbers_;
};

std::unique_ptr<const Shape> MakeMeshShape(const VekPolyBody& body) {
  auto shape = std::make_unique<Shape>();
  MeshReader(body, *shape).Read();
  return shape;
}

}  // namespace vek::hlr
