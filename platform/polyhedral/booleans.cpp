// Booleans of meshes with a tool of few faces: a prism, a box, a plane.
//
// The triangles of the operand are cut along the planes of the tool's faces, where they cross them. After
// that each lies wholly inside, outside or on the tool, and what hangs together without touching the tool
// lies on one side. The holes that the removed triangles leave are closed with the tool's faces: their
// outlines run along the sides of the kept triangles and along those edges of the tool that lie inside the
// operand, so the result is closed again.
#include <limits>
#include <map>
#include <memory>
#include <numeric>

#include "platform/polyhedral/mesh.h"
#include "platform/polyhedral/operators.h"
#include "platform/polyhedral/polygons.h"

using vek::mesh::AreaVector;
using vek::mesh::Loop;
using vek::mesh::Sides;

namespace {

using Edge = std::pair<int, int>;  // from the lower to the higher point
Edge EdgeOf(int a, int b) {
  return {std::min(a, b), std::max(a, b)};
}

struct EdgeHash {
  std::size_t operator()(const Edge& edge) const {
    return (std::uint64_t(edge.first) << 32 | std::uint32_t(edge.second)) * 0x9E3779B97F4A7C15ull >> 16;
  }
};

template <class Value>
using EdgeMap = std::unordered_map<Edge, Value, EdgeHash>;

// ---- Tool ----

// Triangles of one face of the tool that lie in one plane and hang together.
struct ToolFace {
  int source = 0;  // the face that it is a part of
  VekMathPlane plane;
  VekMathDirection normal;  // out of the tool
  std::vector<VekPolyTriangle> triangles;
  std::vector<Edge> outline;  // directed, the face to the left
  VekMathBox2D box;

  VekMathPoint2D Project(const VekMathPoint& point) const {
    double u = 0, v = 0;
    plane.Project(point, u, v);
    return {u, v};
  }
};

class Tool {
 public:
  struct ToolEdge {
    Edge ends;
    std::vector<int> faces;
  };
  Tool(const VekPolyBody& body, const VekMathTransformation& placement) {
    VekMathBox box;
    for (const VekMathPoint& point : body.GetPoints()) {
      points_.push_back(placement * point);
      box.AddPoint(point);
    }
    constexpr double kSinglePrecision = 1.0e-6;
    rounding_ = kSinglePrecision * box.GetDiagonal();
    for (int i = 0; i < body.GetNbFaces(); ++i) AddFaces(body.GetFace(i)->GetTriangles(), i);
    for (const ToolFace& face : faces_)
      for (const VekPolyTriangle& triangle : face.triangles)
        for (int corner : triangle) box_.AddPoint(points_[corner]);
    std::map<Edge, std::vector<int>> edges;
    for (int i = 0; i < static_cast<int>(faces_.size()); ++i)
      for (const auto& [from, to] : faces_[i].outline) edges[EdgeOf(from, to)].push_back(i);
    for (const auto& [ends, faces] : edges) edges_.push_back({ends, faces});
  }
  const std::vector<ToolEdge>& GetEdges() const { return edges_; }
  const std::vector<VekMathPoint>& GetPoints() const { return points_; }
  const std::vector<ToolFace>& GetFaces() const { return faces_; }
  const VekMathBox& GetBox() const { return box_; }
  bool Contains(const VekMathPoint& point) const {
    if (!box_.Contains(point)) return false;
    return vek::mesh::WindingNumber(point, [&](auto act) {
             for (const ToolFace& face : faces_)
               for (const VekPolyTriangle& t : face.triangles)
                 act(points_[t[0]], points_[t[1]], points_[t[2]]);
           }) > 0.5;
  }
  // Whether a point of the face's plane lies on the face, its outline included.
  bool IsOn(const ToolFace& face, const VekMathPoint& point, double tolerance) const {
    VekMathPoint2D p = face.Project(point);
    VekMathBox2D near = face.box;
    near.Inflate(tolerance);
    if (!near.Contains(p)) return false;
    for (const VekPolyTriangle& triangle : face.triangles) {
      bool isIn = true;
      for (int i = 0; i < 3 && isIn; ++i) {
        VekMathPoint2D a = face.Project(points_[triangle[i]]),
                       b = face.Project(points_[triangle[(i + 1) % 3]]);
        isIn = ((b - a) ^ (p - a)) >= -tolerance * (b - a).Norm();
      }
      if (isIn) return true;
    }
    return false;
  }

 private:
  void AddFaces(const std::vector<VekPolyTriangle>& triangles, int source) {
    std::vector<std::vector<int>> neighbours(triangles.size());
    Sides(triangles).ForEachEdge([&](auto first, auto end) {
      if (end - first != 2) return;
      neighbours[first->triangle].push_back((first + 1)->triangle);
      neighbours[(first + 1)->triangle].push_back(first->triangle);
    });
    std::vector<char> done(triangles.size());
    for (int start = 0; start < static_cast<int>(triangles.size()); ++start) {
      if (done[start] || NormalOf(triangles[start]).SquareNorm() == 0) continue;
      VekMathDirection normal = NormalOf(triangles[start]);
      std::vector<int> piece{start};
      done[start] = 1;
      for (std::size_t i = 0; i < piece.size(); ++i)
        for (int next : neighbours[piece[i]])
          if (!done[next] && AreInOnePlane(triangles[piece[i]], triangles[next], normal)) {
            done[next] = 1;
            piece.push_back(next);
          }
      AddFace(triangles, piece, normal, source);
    }
  }

  // As far as their points tell, which are often rounded. Narrow facets of round faces are apart by more.
  bool AreInOnePlane(const VekPolyTriangle& known, const VekPolyTriangle& next,
                     const VekMathDirection& normal) const {
    constexpr double kFlat = 1.0e-3;
    const VekMathDirection ofKnown = NormalOf(known);
    return (VekMathDirection(NormalOf(next)) - normal).Norm() < kFlat &&
           std::all_of(
               next.begin(), next.end(),
               [&](int corner) {
                 return std::abs((points_[corner] - points_[known[0]]) * ofKnown) <= rounding_;
               });
  }

  void AddFace(const std::vector<VekPolyTriangle>& triangles, const std::vector<int>& piece,
               const VekMathDirection& normal, int source) {
    ToolFace& face = faces_.emplace_back();
    face.source = source;
    face.normal = normal;
    const VekPolyTriangle& first = triangles[piece[0]];
    VekMathDirection u = points_[first[1]] - points_[first[0]];
    face.plane = VekMathPlane(points_[first[0]], u, normal ^ u);
    for (int i : piece) {
      face.triangles.push_back(triangles[i]);
      for (int corner : triangles[i]) face.box.AddPoint(face.Project(points_[corner]));
    }
    Sides(face.triangles).ForEachEdge([&](auto side, auto end) {
      if (end - side == 1)
        face.outline.push_back(side->runsUp ? Edge(side->low, side->high) : Edge(side->high, side->low));
    });
  }
  VekMathVector NormalOf(const VekPolyTriangle& t) const {
    return AreaVector(points_[t[0]], points_[t[1]], points_[t[2]]);
  }

  std::vector<VekMathPoint> points_;
  std::vector<ToolFace> faces_;
  std::vector<ToolEdge> edges_;
  VekMathBox box_;
  double rounding_ = 0;  // of its points
};

// ---- The cut ----

class Cut {
 public:
  // `care`: how much more than their own rounding tells points apart.
  Cut(const VekPolyBody& operand, const Tool& tool, int operation, double care = 1)
      : operand_(operand), tool_(tool), operation_(operation) {
    points_ = operand.GetPoints();
    for (int i = 0; i < operand.GetNbFaces(); ++i)
      for (const VekPolyTriangle& triangle : operand.GetFace(i)->GetTriangles())
        triangles_.push_back({triangle, i, &triangle});
    for (int i = 0; i < operand.GetNbEdges(); ++i) {
      const VekPolyEdge* edge = operand.GetEdge(i);
      const std::vector<int>& points = edge->GetPoints();
      for (std::size_t k = 1; k < points.size() && edge->HasIncidentFaces(); ++k)
        edges_[EdgeOf(points[k - 1], points[k])] = i;
    }
    VekMathBox box;
    for (const Triangle& triangle : triangles_)
      for (int corner : triangle.corners) box.AddPoint(points_[corner]);
    // Meshes often come in single precision: closer than that, points of one plane cannot be told apart.
    tolerance_ = care * std::max(1.0e-4, 1.0e-6 * box.GetDiagonal());
  }

  // Everything is kept when nothing is cut.
  void Run() {
    for (const ToolFace& face : tool_.GetFaces()) CutAlong(face);
    JoinClosePoints();
    for (int face = 0; face < static_cast<int>(tool_.GetFaces().size()); ++face) FindContacts(face);
    Classify();
    if (operand_.GetDomainDimension() == 3) CloseHoles();
  }

  // Of the result: none, unless the operand had some.
  int CountOpenEdges() const {
    return vek::mesh::CountOpenEdges(Sides([&](auto add) {
      for (const Triangle& triangle : triangles_)
        if (triangle.isKept) add(triangle.corners, 0);
      for (const auto& [face, triangles] : caps_)
        for (const VekPolyTriangle& triangle : triangles) add(triangle, 0);
    }));
  }

  const std::vector<VekMathPoint>& GetPoints() const { return points_; }
  // What is kept of each face of the operand, and what closes it with faces of the tool.
  std::vector<std::vector<VekPolyTriangle>> GetKept() const {
    std::vector<std::vector<VekPolyTriangle>> kept(operand_.GetNbFaces());
    for (const Triangle& triangle : triangles_)
      if (triangle.isKept) kept[triangle.face].push_back(triangle.corners);
    return kept;
  }
  const std::map<int, std::vector<VekPolyTriangle>>& GetCaps() const { return caps_; }
  // Sides of triangles that are pieces of the operand's edges, with their numbers.
  const EdgeMap<int>& GetEdges() const { return edges_; }

 private:
  struct Triangle {
    VekPolyTriangle corners;
    int face;
    const VekPolyTriangle* source;  // of the operand, that it is a piece of
    bool isKept = false;
    signed char contact = 0;  // lies on the tool: 1 facing the same way, -1 the other way
  };

  // ---- Cutting the operand ----

  static int SignOf(double distance, double tolerance) {
    if (distance > tolerance) return 1;
    return distance < -tolerance ? -1 : 0;
  }
  double DistanceTo(const ToolFace& face, int point) const {
    return (points_[point] - face.plane.GetOrigin()) * face.normal;
  }
  int SideOf(const ToolFace& face, int point) const { return SignOf(DistanceTo(face, point), tolerance_); }

  void CutAlong(const ToolFace& face) {
    std::vector<signed char> sides(points_.size());
    for (std::size_t i = 0; i < points_.size(); ++i)
      sides[i] = static_cast<signed char>(SideOf(face, static_cast<int>(i)));
    std::vector<int> crossing;
    for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) {
      const VekPolyTriangle& t = triangles_[i].corners;
      if (std::min({sides[t[0]], sides[t[1]], sides[t[2]]}) < 0 &&
          std::max({sides[t[0]], sides[t[1]], sides[t[2]]}) > 0)
        crossing.push_back(i);
    }
    // One new point a side of a triangle, whoever is cut there: neighbours stay neighbours.
    EdgeMap<int> cuts;
    auto pointOn = [&](int a, int b) {
      auto [low, high] = EdgeOf(a, b);
      double from = DistanceTo(face, low), to = DistanceTo(face, high);
      return points_[low] + (points_[high] - points_[low]) * (from / (from - to));
    };
    VekMathBox2D reach = face.box;
    reach.Inflate(tolerance_);
    for (int i : crossing) {
      const VekPolyTriangle& t = triangles_[i].corners;
      VekMathBox2D trace;
      std::vector<Edge> crossed;
      for (int k = 0; k < 3; ++k) {
        int a = t[k], b = t[(k + 1) % 3];
        if (sides[a] == 0) trace.AddPoint(face.Project(points_[a]));
        if (sides[a] * sides[b] >= 0) continue;
        crossed.push_back(EdgeOf(a, b));
        trace.AddPoint(face.Project(pointOn(a, b)));
      }
      if (!trace.Intersects(reach)) continue;
      for (const Edge& edge : crossed) {
        auto [cut, isNew] = cuts.emplace(edge, static_cast<int>(points_.size()));
        if (isNew) points_.push_back(pointOn(edge.first, edge.second));
      }
    }
    if (cuts.empty()) return;
    for (int i : crossing) Divide(i, cuts);
    for (const auto& [side, point] : cuts)
      if (auto edge = edges_.find(side); edge != edges_.end())
        for (int number = edge->second; int end : {side.first, side.second})
          edges_[EdgeOf(end, point)] = number;
  }

  void Divide(int number, const EdgeMap<int>& cuts) {
    VekPolyTriangle t = triangles_[number].corners;
    int cut[3], count = 0;
    for (int k = 0; k < 3; ++k) {
      auto found = cuts.find(EdgeOf(t[k], t[(k + 1) % 3]));
      cut[k] = found == cuts.end() ? -1 : found->second;
      count += cut[k] >= 0;
    }
    if (count == 0) return;
    // Turned until the first side is cut, and with two cuts the last one too: they meet in the first corner.
    while (cut[0] < 0 || (count == 2 && cut[2] < 0)) {
      std::rotate(t.begin(), t.begin() + 1, t.end());
      std::rotate(cut, cut + 1, cut + 3);
    }
    auto [a, b, c] = t;
    if (count == 1) {
      Replace(number, {{a, cut[0], c}, {cut[0], b, c}});
    } else if (points_[cut[0]].DistanceTo(points_[c]) < points_[cut[2]].DistanceTo(points_[b])) {
      Replace(number, {{a, cut[0], cut[2]}, {cut[0], b, c}, {cut[0], c, cut[2]}});
    } else {
      Replace(number, {{a, cut[0], cut[2]}, {cut[0], b, cut[2]}, {b, c, cut[2]}});
    }
  }
  void Replace(int number, std::initializer_list<VekPolyTriangle> pieces) {
    Triangle divided = triangles_[number];
    triangles_[number].corners = *pieces.begin();
    for (auto piece = pieces.begin() + 1; piece != pieces.end(); ++piece) {
      divided.corners = *piece;
      triangles_.push_back(divided);
    }
  }

  // A side that passes close to an edge of the tool is cut twice there. What was closed stays so, however
  // points are joined: their triangles vanish in pairs.
  void JoinClosePoints() {
    const std::vector<VekMathVector> normals = FindNormals();
    vek::mesh::PointGrid grid(points_, 2 * tolerance_);
    VekMathBox reach = tool_.GetBox();
    reach.Inflate(tolerance_);
    std::vector<int> image(points_.size());
    std::iota(image.begin(), image.end(), 0);
    for (int i = 0; i < static_cast<int>(points_.size()); ++i) {
      bool isNear = i >= static_cast<int>(operand_.GetPoints().size());
      if (!isNear && reach.Contains(points_[i]))
        for (const ToolFace& face : tool_.GetFaces()) isNear |= SideOf(face, i) == 0;
      if (!isNear) continue;
      MoveToToolEdge(points_[i], normals[i]);
      image[i] = grid.FindOrAdd(points_[i], i);
    }
    for (Triangle& triangle : triangles_)
      for (int& corner : triangle.corners) corner = image[corner];
    EdgeMap<int> joined;
    for (const auto& [side, edge] : edges_)
      joined.emplace(EdgeOf(image[side.first], image[side.second]), edge);
    edges_.swap(joined);
    std::erase_if(triangles_,
                  [](const Triangle& triangle) { return vek::mesh::IsDegenerate(triangle.corners); });
  }

  // Of the plane in which the operand lies around each point; null on its edges and on round faces.
  std::vector<VekMathVector> FindNormals() const {
    constexpr double kFlat = 1.0e-4;
    const std::vector<VekMathPoint>& original = operand_.GetPoints();
    std::vector<const VekPolyTriangle*> sources(points_.size());
    std::vector<VekMathVector> normals(points_.size());
    for (const Triangle& triangle : triangles_)
      for (int corner : triangle.corners) {
        if (sources[corner] == triangle.source) continue;
        const VekPolyTriangle& t = *triangle.source;
        const VekMathVector normal = AreaVector(original[t[0]], original[t[1]], original[t[2]]).Normalized();
        if (!sources[corner])
          normals[corner] = normal;
        else if ((normals[corner] ^ normal).Norm() > kFlat)
          normals[corner] = VekMathVector();
        sources[corner] = triangle.source;
      }
    return normals;
  }

  // Where two faces of the tool meet at a flat angle, a point can lie on both and still be far from their
  // edge, as tolerances go: it belongs there. It stays in its plane: narrow triangles would stand out.
  void MoveToToolEdge(VekMathPoint& point, const VekMathVector& normal) const {
    constexpr double kSteep = 0.1;
    double nearest = 50 * tolerance_;
    VekMathPoint foot = point;
    for (const Tool::ToolEdge& edge : tool_.GetEdges()) {
      const VekMathPoint &from = tool_.GetPoints()[edge.ends.first],
                         &to = tool_.GetPoints()[edge.ends.second];
      VekMathLine line(from, to);
      VekMathPoint there = line.Eval(std::clamp(line.GetParam(point), 0.0, 1.0));
      if (there.DistanceTo(point) >= nearest) continue;
      bool isOnBoth = true;
      for (int face : edge.faces)
        isOnBoth &= std::abs((point - from) * tool_.GetFaces()[face].normal) <= 3 * tolerance_;
      if (!isOnBoth) continue;
      nearest = there.DistanceTo(point);
      foot = there;
      const VekMathDirection along = line.GetDirection();
      if (std::abs(along * normal) > kSteep)
        foot = there + along * ((point - there) * normal / (along * normal));
    }
    point = foot;
  }

  // ---- Which triangles stay ----

  // Sides and triangles that lie on a face of the tool.
  void FindContacts(int number) {
    const ToolFace& face = tool_.GetFaces()[number];
    double reach = tolerance_;
    for (Triangle& triangle : triangles_) {
      const VekPolyTriangle& t = triangle.corners;
      bool isOn[3];
      for (int k = 0; k < 3; ++k) isOn[k] = std::abs(DistanceTo(face, t[k])) <= reach;
      if (isOn[0] + isOn[1] + isOn[2] < 2) continue;
      for (int k = 0; k < 3; ++k) {
        int a = t[k], b = t[(k + 1) % 3];
        if (!isOn[k] || !isOn[(k + 1) % 3]) continue;
        std::vector<int>& faces = contacts_[EdgeOf(a, b)];
        if ((faces.empty() || faces.back() != number) &&
            tool_.IsOn(face, Middle(points_[a], points_[b]), reach))
          faces.push_back(number);
      }
      if (isOn[0] && isOn[1] && isOn[2] && tool_.IsOn(face, CenterOf(t), reach))
        triangle.contact = NormalOf(t) * face.normal > 0 ? 1 : -1;
    }
    std::erase_if(contacts_, [](const auto& entry) { return entry.second.empty(); });
  }

  Sides ListSides() const {
    return Sides([&](auto add) {
      for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) add(triangles_[i].corners, i);
    });
  }

  void Classify() {
    std::vector<int> group(triangles_.size());
    std::iota(group.begin(), group.end(), 0);
    auto leader = [&](int i) {
      while (group[i] != i) i = group[i] = group[group[i]];
      return i;
    };
    ListSides().ForEachEdge([&](auto first, auto end) {
      if (contacts_.count({first->low, first->high})) return;
      for (auto side = first + 1; side != end; ++side)
        group[leader(side->triangle)] = leader(first->triangle);
    });
    // The largest triangle of each group speaks for it.
    std::vector<int> speaker(triangles_.size(), -1);
    for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) {
      int& present = speaker[leader(i)];
      if (present < 0 ||
          NormalOf(triangles_[i].corners).SquareNorm() > NormalOf(triangles_[present].corners).SquareNorm())
        present = i;
    }
    std::vector<signed char> isInside(triangles_.size(), -1);
    bool keepsInside = operation_ == VekPolyCommon;
    for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) {
      Triangle& triangle = triangles_[i];
      if (triangle.contact != 0) {
        // Where both surfaces lie on each other, that of the operand stands for both, when the result has one
        // there.
        triangle.isKept = (triangle.contact > 0) == keepsInside;
        continue;
      }
      signed char& inside = isInside[leader(i)];
      if (inside < 0) inside = tool_.Contains(CenterOf(triangles_[speaker[leader(i)]].corners));
      triangle.isKept = (inside > 0) == keepsInside;
    }
  }

  // ---- Closing the holes ----

  void CloseHoles() {
    std::vector<std::vector<Edge>> outlines(tool_.GetFaces().size());  // directed, the cap to the left
    EdgeMap<int> claimed;                                              // sides along which a cap begins
    ListSides().ForEachEdge([&](auto first, auto end) {
      int balance = 0;
      bool hasRemoved = false;
      for (auto side = first; side != end; ++side)
        if (triangles_[side->triangle].isKept)
          balance += side->runsUp ? 1 : -1;
        else
          hasRemoved = true;
      auto contact = contacts_.find({first->low, first->high});
      if (balance == 0 || !hasRemoved || contact == contacts_.end()) return;
      // The cap runs against the kept triangle.
      Edge edge = balance > 0 ? Edge(first->high, first->low) : Edge(first->low, first->high);
      outlines[ChooseFace(contact->second, edge)].push_back(edge);
      claimed.emplace(Edge(first->low, first->high), 1);
    });
    AddToolEdges(outlines, claimed);
    for (std::size_t i = 0; i < outlines.size(); ++i)
      if (!outlines[i].empty()) AddCap(tool_.GetFaces()[i], outlines[i]);
  }

  // A side that lies on an edge of the tool belongs to that of the two faces whose outline runs its way.
  int ChooseFace(const std::vector<int>& faces, const Edge& edge) const {
    for (int number : faces) {
      const ToolFace& face = tool_.GetFaces()[number];
      VekMathPoint middle = Middle(points_[edge.first], points_[edge.second]);
      VekMathVector along = points_[edge.second] - points_[edge.first];
      if (operation_ != VekPolyCommon) along = -along;  // the tool's faces look inwards there
      bool isOnOutline = false;
      for (const Edge& side : face.outline) {
        const VekMathPoint &from = tool_.GetPoints()[side.first], &to = tool_.GetPoints()[side.second];
        if (!IsBetween(middle, from, to)) continue;
        isOnOutline = true;
        if (along * (to - from) > 0) return number;
      }
      if (!isOnOutline) return number;
    }
    return faces.front();
  }
  bool IsBetween(const VekMathPoint& point, const VekMathPoint& from, const VekMathPoint& to) const {
    VekMathLine line(from, to);
    double along = line.GetParam(point);
    return along >= 0 && along <= 1 && line.DistanceTo(point) <= 2 * tolerance_;
  }

  // ---- Edges of the tool that bound caps ----

  // A piece of a face's outline between points where the operand's surface crosses it. A cap may run along
  // it; the face behind the edge then has one too.
  struct Piece {
    int from, to;
    double length;
    int flow;  // whether a cap is here, counted from the first piece of the outline
  };
  struct Outline {
    int face;
    std::vector<Piece> pieces;
  };

  // What the caps have of their outlines already decides most pieces: a cap's outline is closed, so where it
  // reaches the outline of the face it goes on along that. Only outlines that the operand nowhere crosses
  // need a look.
  void AddToolEdges(std::vector<std::vector<Edge>>& outlines, const EdgeMap<int>& claimed) {
    std::vector<Outline> pending = ListOutlines(outlines);
    std::map<Edge, bool> hasCaps;
    for (const auto& [edge, face] : claimed) hasCaps[edge] = false;  // that cap is known, and stands alone
    auto decide = [&](const Outline& outline, int offset) {
      for (const Piece& piece : outline.pieces) {
        bool hasCap = piece.flow + offset > 0 && !claimed.count(EdgeOf(piece.from, piece.to));
        hasCaps.emplace(EdgeOf(piece.from, piece.to), hasCap);
        if (!hasCap) continue;
        outlines[outline.face].push_back(operation_ == VekPolyCommon ? Edge(piece.from, piece.to)
                                                                     : Edge(piece.to, piece.from));
      }
    };
    while (!pending.empty()) {
      std::size_t before = pending.size();
      std::erase_if(pending, [&](const Outline& outline) {
        auto [low, high] =
            std::minmax_element(outline.pieces.begin(), outline.pieces.end(),
                                [](const Piece& a, const Piece& b) { return a.flow < b.flow; });
        if (low->flow < high->flow) {
          decide(outline, -low->flow);
          return true;
        }
        for (const Piece& piece : outline.pieces)
          if (auto known = hasCaps.find(EdgeOf(piece.from, piece.to)); known != hasCaps.end()) {
            decide(outline, known->second - piece.flow);
            return true;
          }
        return false;
      });
      if (pending.size() < before) continue;
      const Outline outline = pending.back();
      pending.pop_back();
      decide(outline, IsInOperand(outline) - outline.pieces[0].flow);
    }
  }

  std::vector<Outline> ListOutlines(const std::vector<std::vector<Edge>>& caps) {
    std::vector<int> contactPoints;
    for (const auto& [edge, faces] : contacts_)
      contactPoints.insert(contactPoints.end(), {edge.first, edge.second});
    std::sort(contactPoints.begin(), contactPoints.end());
    contactPoints.erase(std::unique(contactPoints.begin(), contactPoints.end()), contactPoints.end());
    std::vector<int> corners;  // the operand's points there, or new ones
    for (const VekMathPoint& corner : tool_.GetPoints()) {
      auto known = std::find_if(contactPoints.begin(), contactPoints.end(), [&](int point) {
        return points_[point].DistanceTo(corner) <= 2 * tolerance_;
      });
      corners.push_back(known != contactPoints.end() ? *known : static_cast<int>(points_.size()));
      if (known == contactPoints.end()) points_.push_back(corner);
    }
    std::vector<Outline> outlines;
    for (int number = 0; number < static_cast<int>(caps.size()); ++number) {
      const ToolFace& face = tool_.GetFaces()[number];
      std::unordered_map<int, int> flowAt;  // sides of the cap that end here, less those that begin
      for (const Edge& edge : caps[number]) {
        ++flowAt[edge.second];
        --flowAt[edge.first];
      }
      for (std::vector<Edge> left = face.outline; !left.empty();) {
        Outline& outline = outlines.emplace_back(Outline{number, {}});
        int flow = 0;
        for (auto side = left.begin(); side != left.end();) {
          int next = side->second;
          for (const auto& [from, to, length] : Divide(*side, corners, contactPoints)) {
            outline.pieces.push_back({from, to, length, flow});
            auto change = flowAt.find(to);
            if (change != flowAt.end())
              flow += operation_ == VekPolyCommon ? change->second : -change->second;
          }
          left.erase(side);
          side = std::find_if(left.begin(), left.end(), [&](const Edge& edge) { return edge.first == next; });
        }
        if (outline.pieces.empty()) outlines.pop_back();
      }
    }
    return outlines;
  }

  struct Stretch {
    int from, to;
    double length;
  };
  std::vector<Stretch> Divide(const Edge& side, const std::vector<int>& corners,
                              const std::vector<int>& contactPoints) const {
    VekMathLine line(tool_.GetPoints()[side.first], tool_.GetPoints()[side.second]);
    double length = line.GetDirection().Norm();
    int start = corners[side.first], end = corners[side.second];
    std::vector<std::pair<double, int>> stops{{0, start}, {1, end}};
    for (int point : contactPoints)
      if (point != start && point != end && IsBetween(points_[point], line.GetOrigin(), line.Eval(1)))
        stops.emplace_back(line.GetParam(points_[point]), point);
    std::sort(stops.begin(), stops.end());
    std::vector<Stretch> stretches;
    for (std::size_t i = 1; i < stops.size(); ++i)
      if (stops[i].second != stops[i - 1].second)
        stretches.push_back(
            {stops[i - 1].second, stops[i].second, (stops[i].first - stops[i - 1].first) * length});
    return stretches;
  }

  // Whether the face runs inside the operand along its outline: then there is material above and below it.
  // The outline itself may touch the operand's surface, and the face may lie on it.
  bool IsInOperand(const Outline& outline) const {
    const Piece& longest =
        *std::max_element(outline.pieces.begin(), outline.pieces.end(),
                          [](const Piece& a, const Piece& b) { return a.length < b.length; });
    const VekMathDirection& normal = tool_.GetFaces()[outline.face].normal;
    VekMathVector along = points_[longest.to] - points_[longest.from];
    VekMathVector inwards = (normal ^ along).Normalized() * std::min(1000 * tolerance_, 0.1 * longest.length);
    VekMathPoint beside = Middle(points_[longest.from], points_[longest.to]) + inwards;
    return Holds(beside + normal * (3 * tolerance_)) && Holds(beside - normal * (3 * tolerance_));
  }
  bool Holds(const VekMathPoint& point) const {
    return vek::mesh::WindingNumber(point, [&](auto act) {
             for (int i = 0; i < operand_.GetNbFaces(); ++i)
               for (const VekPolyTriangle& t : operand_.GetFace(i)->GetTriangles())
                 act(points_[t[0]], points_[t[1]], points_[t[2]]);
           }) > 0.5;
  }

  void AddCap(const ToolFace& face, const std::vector<Edge>& outline) {
    // Seen from where the cap looks: out of the tool, or into it.
    bool isTurned = operation_ != VekPolyCommon;
    std::vector<VekMathPoint2D> places;
    std::unordered_map<int, int> local;
    std::vector<int> global;
    std::vector<Edge> edges;
    auto localOf = [&](int point) {
      auto [known, isNew] = local.emplace(point, static_cast<int>(global.size()));
      if (isNew) {
        VekMathPoint2D place = face.Project(points_[point]);
        places.push_back(isTurned ? VekMathPoint2D(place.GetY(), place.GetX()) : place);
        global.push_back(point);
      }
      return known->second;
    };
    for (const Edge& edge : outline) {
      int from = localOf(edge.first);
      edges.emplace_back(from, localOf(edge.second));
    }
    std::vector<VekPolyTriangle>& cap = caps_[face.source];
    for (const VekPolyTriangle& t : vek::mesh::Triangulate(TraceLoops(edges, places), places))
      cap.push_back({global[t[0]], global[t[1]], global[t[2]]});
  }

  // At a point where several loops meet, the next side is the first one clockwise from where the last one
  // came.
  std::vector<Loop> TraceLoops(const std::vector<Edge>& edges,
                               const std::vector<VekMathPoint2D>& places) const {
    std::vector<std::vector<int>> from(places.size());
    for (int i = static_cast<int>(edges.size()) - 1; i >= 0; --i) from[edges[i].first].push_back(i);
    std::vector<Loop> loops;
    for (const Edge& start : edges) {
      while (!from[start.first].empty()) {
        Loop loop;
        int at = start.first, before = -1;
        do {
          std::vector<int>& choices = from[at];
          if (choices.empty()) at = JumpGap(at, from, places);
          if (at < 0 || from[at].empty()) break;
          std::vector<int>& ways = from[at];
          auto best = ways.end() - 1;
          if (before >= 0 && ways.size() > 1) {
            VekMathVector2D back = places[before] - places[at];
            auto turn = [&](int way) {
              double angle = (places[edges[way].second] - places[at]).GetAngleTo(back);
              return angle <= 1.0e-9 ? angle + 2 * VekPI : angle;
            };
            best =
                std::min_element(ways.begin(), ways.end(), [&](int a, int b) { return turn(a) < turn(b); });
          }
          int way = *best;
          ways.erase(best);
          loop.push_back(at);
          before = at;
          at = edges[way].second;
        } while (at != start.first);
        loops.push_back(std::move(loop));
      }
    }
    return loops;
  }
  // The operand has a crack here: the loop goes on at the closest loose end.
  int JumpGap(int at, const std::vector<std::vector<int>>& from,
              const std::vector<VekMathPoint2D>& places) const {
    int closest = -1;
    double reach = 100 * tolerance_;
    for (int i = 0; i < static_cast<int>(from.size()); ++i) {
      double distance = places[i].DistanceTo(places[at]);
      if (i == at || from[i].empty() || distance > reach) continue;
      reach = distance;
      closest = i;
    }
    return closest;
  }

  static VekMathPoint Middle(const VekMathPoint& a, const VekMathPoint& b) { return a + (b - a) * 0.5; }
  VekMathPoint CenterOf(const VekPolyTriangle& t) const {
    return points_[t[0]] + ((points_[t[1]] - points_[t[0]]) + (points_[t[2]] - points_[t[0]])) / 3;
  }
  VekMathVector NormalOf(const VekPolyTriangle& t) const {
    return AreaVector(points_[t[0]], points_[t[1]], points_[t[2]]);
  }

  const VekPolyBody& operand_;
  const Tool& tool_;
  int operation_;
  double tolerance_ = 0;
  std::vector<VekMathPoint> points_;
  std::vector<Triangle> triangles_;
  EdgeMap<int> edges_;
  EdgeMap<std::vector<int>> contacts_;                // sides on the tool, with its faces there
  std::map<int, std::vector<VekPolyTriangle>> caps_;  // by the tool's face
};

// ---- Results ----

// A new body of some of the triangles, with the points that they use.
class ResultBuilder {
 public:
  explicit ResultBuilder(const std::vector<VekMathPoint>& points)
      : points_(points), images_(points.size(), -1) {}
  void AddFace(std::vector<VekPolyTriangle> triangles, VekPolySupportPtr surface, VekPolyCell* first,
               VekPolyCell* second, VekPolyBodyBinaryObserver* observer) {
    std::erase_if(triangles, vek::mesh::IsDegenerate);
    if (triangles.empty()) return;
    for (VekPolyTriangle& triangle : triangles)
      for (int& corner : triangle) corner = ImageOf(corner);
    VekPolyFace* face = body_->AddFace(std::move(triangles), std::move(surface));
    if (observer) observer->OnCell(face, first, second);
  }
  int ImageOf(int point) {
    if (images_[point] < 0) images_[point] = body_->AddPoint(points_[point]);
    return images_[point];
  }
  // What is left of an edge stays that edge.
  void KeepCurve(const Edge& side, VekPolySupportPtr curve) {
    const int a = images_[side.first], b = images_[side.second];
    if (a >= 0 && b >= 0 && a != b) body_->SetCurve(a, b, std::move(curve));
  }
  VekPolyBody& GetBody() { return *body_; }
  // Null when nothing was added.
  VekPolyBody* Take(const VekPolyBody& operand, int dimension) {
    if (body_->GetPoints().empty()) return nullptr;
    body_->SetDomainDimension(dimension);
    if (VekPolyAttributes* attributes = operand.GetAttributes())
      body_->SetIdentifier(attributes->GetIdentifier());
    return body_.release();
  }

 private:
  const std::vector<VekMathPoint>& points_;
  std::vector<int> images_;
  VekOwned<VekPolyBody> body_{VekPolyBody::CreateNative()};
};

int CountOpenEdges(const VekPolyBody* body) {
  int open = 0;
  VekPolyBodyIsClosed::IsBodyClosed(body, open);
  return open;
}

// Adds the stretches of a wire that lie inside the tool, or outside.
void CutWire(const VekPolyBody& operand, const VekPolyEdge* edge, const Tool& tool, bool keepsInside,
             VekPolyBody& body) {
  const std::vector<int>& wire = edge->GetPoints();
  const std::vector<VekMathPoint>& points = operand.GetPoints();
  std::vector<int> stretch;
  auto finish = [&] {
    if (stretch.size() > 1) {
      body.AddWire(stretch);
      body.SetCurve(stretch[0], stretch[1], operand.GetSupport(edge));
    }
    stretch.clear();
  };
  for (std::size_t i = 1; i < wire.size(); ++i) {
    VekMathLine line(points[wire[i - 1]], points[wire[i]]);
    std::vector<double> cuts{0, 1};
    for (const ToolFace& face : tool.GetFaces()) {
      double slope = line.GetDirection() * face.normal;
      double cut = slope == 0 ? 0 : (face.plane.GetOrigin() - line.GetOrigin()) * face.normal / slope;
      if (cut > 0 && cut < 1 && tool.IsOn(face, line.Eval(cut), 1.0e-6)) cuts.push_back(cut);
    }
    std::sort(cuts.begin(), cuts.end());
    for (std::size_t k = 1; k < cuts.size(); ++k) {
      if (cuts[k] - cuts[k - 1] < 1.0e-9) continue;
      if (tool.Contains(line.Eval((cuts[k] + cuts[k - 1]) / 2)) != keepsInside) {
        finish();
        continue;
      }
      if (stretch.empty()) stretch.push_back(body.AddPoint(line.Eval(cuts[k - 1])));
      stretch.push_back(body.AddPoint(line.Eval(cuts[k])));
    }
  }
  finish();
}

// Points that lie just as close to the tool as the tolerance says can leave a gap. With another one they do
// not.
Cut CutClosed(const VekPolyBody& operand, const Tool& tool, int operation) {
  int allowed =
      operand.GetDomainDimension() == 3 ? CountOpenEdges(&operand) : std::numeric_limits<int>::max();
  for (double care : {1.0, 3.0, 0.3}) {
    Cut cut(operand, tool, operation, care);
    cut.Run();
    if (cut.CountOpenEdges() <= allowed) return cut;
  }
  Cut cut(operand, tool, operation);
  cut.Run();
  return cut;
}

VekMathTransformation Between(const VekMathTransformation* from, const VekMathTransformation* to) {
  VekMathTransformation placement = from ? *from : VekMathTransformation();
  return to ? to->Inverse() * placement : placement;
}

}  // namespace

HRESULT VekPolyBodyBoolean::Run(VekPolyBody* operand, const VekMathTransformation* operandPlacement,
                                VekPolyBody* tool, const VekMathTransformation* toolPlacement, int operation,
                                VekPolyBodyBinaryObserver* observer, VekPolyBody*& out) {
  out = nullptr;
  if (!operand || !tool || (operation != VekPolyCommon && operation != VekPolyDifference))
    return E_INVALIDARG;
  if (tool->GetNbFaces() == 0 || CountOpenEdges(tool) > 0) return E_FAIL;  // it has no inside
  Tool shape(*tool, Between(toolPlacement, operandPlacement));
  Cut cut = CutClosed(*operand, shape, operation);

  ResultBuilder result(cut.GetPoints());
  std::vector<std::vector<VekPolyTriangle>> kept = cut.GetKept();
  for (int i = 0; i < operand->GetNbFaces(); ++i)
    result.AddFace(std::move(kept[i]), operand->GetSupport(operand->GetFace(i)), operand->GetFace(i), nullptr,
                   observer);
  for (const auto& [face, triangles] : cut.GetCaps())
    result.AddFace(triangles, tool->GetSupport(tool->GetFace(face)), nullptr, tool->GetFace(face), observer);
  for (const auto& [side, edge] : cut.GetEdges())
    result.KeepCurve(side, operand->GetSupport(operand->GetEdge(edge)));
  bool keepsInside = operation == VekPolyCommon;
  for (int point : operand->GetLonePoints())
    if (shape.Contains(operand->GetPoints()[point]) == keepsInside)
      result.GetBody().AddLonePoint(result.ImageOf(point));
  for (int i = 0; i < operand->GetNbEdges(); ++i)
    if (!operand->GetEdge(i)->HasIncidentFaces())
      CutWire(*operand, operand->GetEdge(i), shape, keepsInside, result.GetBody());
  out = result.Take(*operand, operand->GetDomainDimension());
  return S_OK;
}

// ---- Splitting ----

struct VekPolyBodySplitter::Split {
  // One cut face for each face of the skin.
  struct Piece {
    std::vector<VekMathPoint> points;
    std::vector<VekPolyTriangle> triangles;
    VekPolyFace* source;
  };
  VekOwned<VekPolyBody> tool, operand;
  std::vector<Piece> pieces;
};

VekPolyBodySplitter::VekPolyBodySplitter(const void*) {}
VekPolyBodySplitter::~VekPolyBodySplitter() = default;

// The skin made thick: a closed body whose first face is the plane piece of the skin, the others lying far
// behind it.
static VekPolyBody* Thicken(const Tool& skin, const ToolFace& face, double depth) {
  VekPolyBody* body = VekPolyBody::CreateNative();
  int count = static_cast<int>(skin.GetPoints().size());
  for (const VekMathPoint& point : skin.GetPoints()) body->AddPoint(point);
  for (const VekMathPoint& point : skin.GetPoints()) body->AddPoint(point - face.normal * depth);
  std::vector<VekPolyTriangle> back, sides;
  for (const VekPolyTriangle& t : face.triangles) back.push_back({t[0] + count, t[2] + count, t[1] + count});
  for (const auto& [a, b] : face.outline) {
    sides.push_back({b, a, a + count});
    sides.push_back({b, a + count, b + count});
  }
  body->AddFace(face.triangles);
  body->AddFace(std::move(back));
  body->AddFace(std::move(sides));
  return body;
}

HRESULT VekPolyBodySplitter::Run(VekPolyBody* tool, const VekMathTransformation& toolPlacement, int,
                                 VekPolyBody* operand, const VekMathTransformation& operandPlacement, int,
                                 int) {
  split_.reset();
  if (!tool || !operand) return E_INVALIDARG;
  split_ = std::make_unique<Split>();
  tool->AddRef();
  operand->AddRef();
  split_->tool.reset(tool);
  split_->operand.reset(operand);
  Tool skin(*tool, Between(&toolPlacement, &operandPlacement));
  VekMathBox box;
  VekPolyGetBoundingBox(operand, nullptr, box);
  box.AddBox(skin.GetBox());
  for (const ToolFace& face : skin.GetFaces()) {
    VekOwned<VekPolyBody> thick(Thicken(skin, face, 2 * box.GetDiagonal()));
    Tool shape(*thick, VekMathTransformation());
    Cut cut = CutClosed(*operand, shape, VekPolyCommon);
    auto cap = cut.GetCaps().find(0);
    if (cap != cut.GetCaps().end())
      split_->pieces.push_back({cut.GetPoints(), cap->second, tool->GetFace(face.source)});
  }
  return S_OK;
}

VekPolyBody* VekPolyBodySplitter::GetResult(VekPolyBodyBinaryObserver* observer, int, int) {
  if (!split_ || split_->pieces.empty()) return nullptr;
  VekOwned<VekPolyBody> body(VekPolyBody::CreateNative());
  for (Split::Piece& piece : split_->pieces) {
    std::unordered_map<int, int> images;
    for (VekPolyTriangle& triangle : piece.triangles)
      for (int& corner : triangle) {
        auto [image, isNew] = images.emplace(corner, 0);
        if (isNew) image->second = body->AddPoint(piece.points[corner]);
        corner = image->second;
      }
    VekPolyFace* face = body->AddFace(std::move(piece.triangles), split_->tool->GetSupport(piece.source));
    if (observer) observer->OnCell(face, nullptr, piece.source);
  }
  split_->pieces.clear();
  body->SetDomainDimension(2);
  if (VekPolyAttributes* attributes = split_->operand->GetAttributes())
    body->SetIdentifier(attributes->GetIdentifier());
  return body.release();
}
