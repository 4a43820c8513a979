#include "platform/hidden_line/mesh_shape.h"

#include <array>
#include <bit>
#include <unordered_map>

#include "platform/hidden_line/box_tree.h"
#include "platform/hidden_line/parallel.h"
#include "platform/hidden_line/triangle_mesh.h"
#include "platform/polyhedral/mesh.h"

namespace vek::hlr {

namespace {

// Cosine between triangles up to which a mesh stands for one smooth surface.
constexpr double kSmooth = 0.94;

// The triangles of a face. Its parameters are the numbers of the triangles on both sides of an edge, or twice
// the same one. They stay with the body: a large mesh fills the memory once.
class Triangles : public FreeForm {
 public:
  Triangles(const VekPolyBody& body, int face, bool isInsideOut)
      : points_(body.GetPoints()), triangles_(body.GetFace(face)->GetTriangles()), isInsideOut_(isInsideOut) {
    const int count = static_cast<int>(triangles_.size());
    order_ = OrderInSpace(count, [&](int i) { return Corner(i, 0); });
    std::vector<Box> groups;
    groups.reserve(count / kGroupSize + 1);
    for (int i = 0; i < count; ++i) {
      if (i % kGroupSize == 0) groups.emplace_back();
      for (int corner : {0, 1, 2}) groups.back().Add(Corner(order_[i], corner));
    }
    parts_ = BoxTree(groups);
    space_ = parts_.GetWhole();
  }

  // Of length 1, out of the material; 0 for a triangle without area.
  Vec GetNormal(int triangle) const {
    const Vec a = Corner(triangle, 0), normal = (Corner(triangle, 1) - a) ^ (Corner(triangle, 2) - a);
    return (isInsideOut_ ? -normal : normal).Unit();
  }

  Vec NormalAt(const Vec& parameters) const override { return GetNormal(static_cast<int>(parameters.x)); }

  // Of the two triangles at an edge the one into which the step leads: on a ridge the one that looks there
  // more.
  Vec NormalBeside(const Vec& parameters, const Vec& step) const override {
    int a = ToNumber(parameters.x), b = ToNumber(parameters.y);
    const Vec p = GetNormal(a), q = GetNormal(b);
    return (p * step > q * step) != IsHollow(a, b) ? p : q;
  }

  void FindHits(const Vec& origin, const Vec& direction, double reach,
                std::vector<Hit>& hits) const override {
    parts_.Search(LineTest(origin, direction, -reach, reach), [&](int group) {
      const int first = group * kGroupSize, end = std::min<int>(first + kGroupSize, order_.size());
      for (int i = first; i < end; ++i) FindHit(order_[i], origin, direction, hits);
      return false;
    });
  }

  bool IsSeenFromSide(const Vec& direction, double tolerance) const override {
    for (int i = 0; i < static_cast<int>(triangles_.size()); ++i)
      if (std::abs(GetNormal(i) * direction) >= tolerance) return false;
    return true;
  }

  // Hollow ones and others apart, since the first are never seen.
  void FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const override {
    const std::vector<Fold> folds = FindFolds(direction);
    std::vector<std::pair<int, int>> edges[2];
    for (const Fold& fold : folds) edges[IsHollow(fold.left, fold.right)].push_back({fold.low, fold.high});
    for (const auto& side : edges) {
      for (const std::vector<int>& line : JoinEdges(side)) {
        std::vector<Vec> points, triangles;
        for (std::size_t i = 0; i < line.size(); ++i) {
          points.push_back(ToVec(points_[line[i]]));
          if (i == 0) continue;
          const Fold sought = {std::min(line[i - 1], line[i]), std::max(line[i - 1], line[i]), 0, 0};
          const Fold& fold = *std::lower_bound(folds.begin(), folds.end(), sought);
          triangles.push_back({double(fold.left), double(fold.right), 0});
        }
        outlines.push_back({Curve::Polyline(points), Curve::Steps(triangles), 0, double(triangles.size()),
                            line.front() == line.back()});
      }
    }
  }

 private:
  static constexpr int kGroupSize = 16;
  // An edge between two triangles of which one looks towards a direction and the other one away.
  struct Fold {
    int low, high, left, right;
    auto operator<=>(const Fold&) const = default;
  };

  Vec Corner(int triangle, int corner) const { return ToVec(points_[triangles_[triangle][corner]]); }
  static int ToNumber(double parameter) { return static_cast<int>(std::lround(parameter)); }

  // Whether two neighbours form a valley, seen from outside.
  bool IsHollow(int a, int b) const {
    const Vec from = Corner(a, 0), normal = GetNormal(a);
    double highest = 0;
    for (int corner : {0, 1, 2}) {
      double height = normal * (Corner(b, corner) - from);
      if (std::abs(height) > std::abs(highest)) highest = height;
    }
    return highest > 0;
  }

  void FindHit(int triangle, const Vec& origin, const Vec& direction, std::vector<Hit>& hits) const {
    // Counted so that a line through a common side of two triangles does not slip through between them.
    constexpr double kSlack = 1e-9;
    const Vec a = Corner(triangle, 0), b = Corner(triangle, 1) - a, c = Corner(triangle, 2) - a,
              gap = origin - a;
    const double volume = (b ^ c) * direction;
    if (volume == 0) return;
    const double u = (gap ^ c) * direction / volume, v = (b ^ gap) * direction / volume;
    if (u < -kSlack || v < -kSlack || u + v > 1 + kSlack) return;
    hits.push_back({-((b ^ c) * gap) / volume, GetNormal(triangle), {double(triangle), double(triangle), 0}});
  }

  // Rising. Few triangles lie there: only those are compared.
  std::vector<Fold> FindFolds(const Vec& direction) const {
    enum { kTowards = 1, kAway = 2, kBoth = 3 };
    auto isTowards = [&](int triangle) { return GetNormal(triangle) * direction > 0; };
    // What the triangles at a point do. Several points may have one mark: it then stands for too much.
    std::vector<char> marks(std::bit_ceil(triangles_.size()));
    auto markOf = [&](int point) -> char& { return marks[point & (marks.size() - 1)]; };
    for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) {
      const char mark = isTowards(i) ? kTowards : kAway;
      for (int point : triangles_[i]) markOf(point) |= mark;
    }

    // Both points and the triangle, by the way in which this runs along them.
    std::vector<std::array<int, 3>> ups, downs;
    for (int i = 0; i < static_cast<int>(triangles_.size()); ++i)
      for (int k = 0; k < 3; ++k)
        if (int a = triangles_[i][k], b = triangles_[i][(k + 1) % 3];
            markOf(a) == kBoth && markOf(b) == kBoth)
          ((a < b) != isInsideOut_ ? ups : downs).push_back({std::min(a, b), std::max(a, b), i});
    std::sort(ups.begin(), ups.end());
    std::sort(downs.begin(), downs.end());
    std::vector<Fold> folds;
    auto up = ups.begin();
    for (const auto& [low, high, right] : downs) {
      while (up != ups.end() && std::pair((*up)[0], (*up)[1]) < std::pair(low, high)) ++up;
      if (up == ups.end() || (*up)[0] != low || (*up)[1] != high) continue;
      const int left = (*up++)[2];
      if (isTowards(left) != isTowards(right)) folds.push_back({low, high, left, right});
    }
    return folds;
  }

  const std::vector<VekMathPoint>& points_;
  const std::vector<VekPolyTriangle>& triangles_;
  bool isInsideOut_;
  std::vector<int> order_;  // in space; the tree holds groups of them
};

}  // namespace

class MeshReader {
 public:
  MeshReader(const VekPolyBody& body, Shape& shape) : body_(body), shape_(shape), triangles_(body) {}

  void Read() {
    isInsideOut_ = FindVolume() < 0;
    faces_.resize(body_.GetNbFaces());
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
  Vec Point(int number) const { return ToVec(body_.GetPoints()[number]); }

  double FindVolume() const {
    double volume = 0;
    if (body_.GetDomainDimension() == 3)
      mesh::ForEachTriangle(body_, [&](const VekPolyTriangle& triangle, int) {
        volume += (Point(triangle[0]) ^ Point(triangle[1])) * Point(triangle[2]);
      });
    return volume;
  }

  void ReadFace(int number) {
    faces_[number] = std::make_shared<const Triangles>(body_, number, isInsideOut_);
    shape_.faces_[number].surface = Surface(faces_[number]);
    shape_.faces_[number].region = Region::Whole();
  }

  void ReadEdge(const VekPolyEdge& source) {
    Edge edge;
    int number = static_cast<int>(shape_.edges_.size());
    const std::vector<int>& points = source.GetPoints();
    edge.firstUse = static_cast<int>(shape_.uses_.size());
    edge.isDrawn = points.size() > 1;
    if (edge.isDrawn) {
      std::vector<Vec> places;
      for (int point : points) places.push_back(Point(point));
      edge.curve = Curve::Polyline(places);
      edge.to = static_cast<double>(points.size() - 1);
      edge.isClosed = points.front() == points.back();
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
  void AddUses(Edge& edge, int number, int face, const std::vector<int>& points) {
    for (bool isToLeft : {true, false}) {
      std::vector<Vec> normals, numbers;
      for (std::size_t i = 1; i < points.size(); ++i) {
        const int triangle = FindBeside(points[i - 1], points[i], isToLeft, face);
        if (triangle < 0) break;
        normals.push_back(faces_[face]->GetNormal(triangle));
        numbers.push_back({double(triangle), double(triangle), 0});
      }
      if (normals.size() + 1 < points.size()) continue;
      shape_.uses_.push_back({face, Curve::Steps(normals), Curve::Steps(numbers), isToLeft});
      ++edge.useCount;
      shape_.faces_[face].edges.push_back(number);
    }
  }

  // The triangle of a face to the left or right of the way between two points, seen from outside; -1: none.
  int FindBeside(int from, int to, bool isToLeft, int face) const {
    const std::vector<VekPolySide>& sides = body_.GetSidesOnEdges();
    const std::pair edge(std::min(from, to), std::max(from, to));
    const bool runsUp = (from < to) == (isToLeft != isInsideOut_);
    auto side = std::lower_bound(sides.begin(), sides.end(), edge, [](const VekPolySide& a, const auto& b) {
      return std::pair(a.low, a.high) < b;
    });
    for (; side != sides.end() && std::pair(side->low, side->high) == edge; ++side)
      if (side->runsUp == runsUp && triangles_.IsIn(side->triangle, face))
        return side->triangle - triangles_.GetFirst(face);
    return -1;
  }

  const VekPolyBody& body_;
  Shape& shape_;
  const mesh::TriangleNumbers triangles_;
  bool isInsideOut_ = false;
  std::vector<std::shared_ptr<const Triangles>> faces_;
  std::unordered_map<const VekPolyFace*, int> numbers_;
};

std::unique_ptr<const Shape> MakeMeshShape(const VekPolyBody& body) {
  auto shape = std::make_unique<Shape>();
  MeshReader(body, *shape).Read();
  return shape;
}

}  // namespace vek::hlr
