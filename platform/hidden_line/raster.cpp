#include "platform/hidden_line/raster.h"

#include <map>
#include <new>
#include <numbers>
#include <numeric>

#include "platform/geometry/objects.h"
#include "platform/hidden_line/clipping.h"
#include "platform/hidden_line/parallel.h"
#include "platform/hidden_line/triangle_mesh.h"
#include "platform/images/depth_buffer.h"
#include "platform/math/transformations.h"
#include "platform/visualisation/renders.h"

using namespace vek::hlr;

namespace {
class Image;
}

struct VekHRVComputer::State {
  struct Body {
    VekRep* rep;
    bool wantsHidden;
    VekMathBox box;  // empty when nobody can tell
  };
  // Counted in its own axes: what has a positive third coordinate goes, within the rectangle.
  struct ClippingArea {
    VekMathAxis axis;
    double halfWidth, halfHeight;
    int number;
    std::vector<int> spared;  // bodies
  };

  VekHRVEdgeFunction edgeFunction = nullptr;
  VekHRVPointFunction pointFunction = nullptr;
  void *edgeContext = nullptr, *pointContext = nullptr;
  std::vector<Body> bodies;
  std::vector<ClippingArea> areas;
  int lastArea = 0;
  VekSupport_var support;
  VekMathPoint target;
  VekMathVector toEye{0, 0, 1}, up{0, 1, 0};
  int occlusion = 0;
  bool keepsPoints = false, keepsWireframe = false;
  std::unique_ptr<Image> image;  // of the last computation
};

namespace {

using State = VekHRVComputer::State;

Vec ToVec(const VekMathCoordinates& p) {
  return {p.GetX(), p.GetY(), p.GetZ()};
}

// What a face, a line or a marker of a representation is for those who hear of it.
struct Primitive {
  Vek3DRep* rep;
  unsigned group;  // tag of the body that the representation shows; 0 for one that shows none
  VekGraphicPrimitive* primitive;
  VekGraphicAttributeSet attributes;
};

// A line to be looked at, as points of the body's mesh.
struct MeshLine {
  int primitive;
  VekHRVEdgeKind kind;
  int area;
  std::vector<int> points;
};

// A representation as the eye sees it. Lengths count in cells, depths too; the image begins at 0, 0.
struct Scene {
  std::vector<ClippingArea> areas;  // that cut it
  std::vector<CutFace> cuts;        // one for each of them
  TriangleMesh mesh;
  std::vector<Primitive> primitives;
  std::vector<MeshLine> lines;
  std::vector<std::pair<int, Vec>> markers;  // by primitive
  bool isSkin = false;
};

// Parts a polygon by a height above a plane: what is not above it, and the rest.
struct Halves {
  std::vector<Vec> below, above;
};
template <class Height>
Halves Part(const std::vector<Vec>& polygon, const Height& height) {
  Halves halves;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const Vec &p = polygon[i], &q = polygon[(i + 1) % polygon.size()];
    double atP = height(p), atQ = height(q);
    if (atP <= 0) halves.below.push_back(p);
    if (atP >= 0) halves.above.push_back(p);
    if ((atP < 0 && atQ > 0) || (atP > 0 && atQ < 0)) {
      Vec between = Between(p, q, atP, atQ);
      halves.below.push_back(between);
      halves.above.push_back(between);
    }
  }
  return halves;
}

// Draws a representation into a scene, and cuts away what clipping areas take.
class SceneRender : public VekPlacedRender {
 public:
  // Leaves out what lies beside the image.
  SceneRender(Scene& scene, const Frame& toView, const Box& image, const State& state)
      : scene_(scene), toView_(toView), image_(image), areas_(scene.areas), state_(state) {}

  void DrawRepresentation(VekRep& rep) override {
    auto* outer = std::exchange(rep_, dynamic_cast<Vek3DRep*>(&rep));
    const unsigned outerGroup = group_;
    if (VekGeometry_var shown = rep.GetModelObject()) group_ = shown->GetPersistentTag();
    VekRender::DrawRepresentation(rep);
    group_ = outerGroup;
    rep_ = outer;
  }
  void SetAttributeSet(const VekGraphicAttributeSet& attributes) override { attributes_ = attributes; }

  void Draw3DFace(Vek3DFaceGP& face) override {
    int number = AddPrimitive(face);
    scene_.isSkin = scene_.isSkin || KindOf(*rep_) == VekGraphicAttributeSet::kSkin;
    const float* vertices = face.GetMesh().vertices.data();
    const std::vector<int> corners = face.ListTriangles();
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
      const Vec a = Place(vertices + corners[i]), b = Place(vertices + corners[i + 1]),
                c = Place(vertices + corners[i + 2]);
      for (CutFace& cut : scene_.cuts) cut.AddTriangle(a, b, c, number);
      if (IsInImage({a, b, c})) AddPolygon({a, b, c}, 0, number);
    }
  }

  void Draw3DLine(Vek3DLineGP& line) override {
    int number = AddPrimitive(line), count = 0;
    const float* xyz = nullptr;
    line.GetPoints(xyz, count);
    std::vector<Vec> points;
    for (int i = 0; i < count; ++i) {
      const Vec point = Place(xyz + 3 * i);
      if (!points.empty() && !IsInImage({points.back(), point})) {
        AddLine(points, 0, number);
        points.clear();
      }
      points.push_back(point);
    }
    AddLine(points, 0, number);
  }

  void Draw3DMarker(Vek3DMarkerGP& marker) override {
    if (!state_.keepsPoints) return;
    int number = AddPrimitive(marker), count = 0;
    const float* xyz = nullptr;
    marker.GetPoints(xyz, count);
    for (int i = 0; i < count; ++i) {
      Vec point = Place(xyz + 3 * i);
      auto takes = [&](const ClippingArea& area) { return area.Takes(point); };
      if (std::none_of(areas_.begin(), areas_.end(), takes)) scene_.markers.push_back({number, point});
    }
  }

 private:
  static VekGraphicAttributeSet::Kind KindOf(const Vek3DRep& rep) {
    return rep.GetGraphicAttributeSet().GetKind();
  }

  int AddPrimitive(VekGraphicPrimitive& primitive) {
    scene_.primitives.push_back({rep_, group_, &primitive, attributes_});
    return static_cast<int>(scene_.primitives.size()) - 1;
  }
  Vec Place(const float* xyz) const {
    return toView_.Place(ToVec(matrix_ * VekMathPoint(xyz[0], xyz[1], xyz[2])));
  }
  // As far as its box can tell, so that an edge never stays without its triangles.
  bool IsInImage(std::initializer_list<Vec> points) const {
    Box box;
    for (const Vec& point : points) box.Add(point);
    return box.Meets(image_);
  }

  // It lies in the plane, and the solid stands on it.
  static bool IsUndersideOn(const ClippingArea& area, const std::vector<Vec>& polygon) {
    return std::all_of(polygon.begin(), polygon.end(),
                       [&](const Vec& point) { return area.GetHeight(0, point) == 0; }) &&
           ((polygon[1] - polygon[0]) ^ (polygon[2] - polygon[0])) * area.place.z < 0;
  }

  // What the areas from the given one on leave of a polygon.
  void AddPolygon(const std::vector<Vec>& polygon, std::size_t area, int face) {
    if (polygon.size() < 3) return;
    if (area == areas_.size()) {
      int first = scene_.mesh.AddPoint(polygon[0]), last = scene_.mesh.AddPoint(polygon[1]);
      for (std::size_t i = 2; i < polygon.size(); ++i) {
        int next = scene_.mesh.AddPoint(polygon[i]);
        scene_.mesh.AddTriangle(first, last, next, face);
        last = next;
      }
      return;
    }
    std::vector<Vec> rest = polygon;
    for (int side = IsUndersideOn(areas_[area], polygon); side < ClippingArea::kSides && !rest.empty();
         ++side) {
      auto height = [&](const Vec& point) { return areas_[area].GetHeight(side, point); };
      if (std::all_of(rest.begin(), rest.end(), [&](const Vec& point) { return height(point) > 0; }))
        continue;
      Halves halves = Part(rest, height);
      AddPolygon(halves.below, area + 1, face);
      rest = std::move(halves.above);
    }
  }

  void AddLine(const std::vector<Vec>& line, std::size_t area, int number) {
    if (line.size() < 2) return;
    if (area == areas_.size()) {
      scene_.lines.push_back({number, VekHRVSharpEdge, 0, {}});
      for (const Vec& point : line) scene_.lines.back().points.push_back(scene_.mesh.AddPoint(point));
      return;
    }
    std::vector<Vec> kept = {};
    auto finish = [&] {
      AddLine(kept, area + 1, number);
      kept.clear();
    };
    for (std::size_t i = 0; i + 1 < line.size(); ++i) {
      Vec from = line[i], to = line[i + 1];
      if (kept.empty()) kept.push_back(line[i]);
      if (!areas_[area].FindTaken(from, to)) {
        kept.push_back(line[i + 1]);
        continue;
      }
      kept.push_back(from);
      finish();
      kept = {to, line[i + 1]};
    }
    finish();
  }

  Scene& scene_;
  const Frame& toView_;
  const Box& image_;
  const std::vector<ClippingArea>& areas_;
  const State& state_;
  Vek3DRep* rep_ = nullptr;
  unsigned group_ = 0;
  VekGraphicAttributeSet attributes_;
};

// One computation.
class Image {
 public:
  explicit Image(const State& state)
      : state_(state),
        width_(state.support->GetWidth()),
        height_(state.support->GetHeight()),
        depths_(width_, height_),
        scenes_(state.bodies.size()) {
    VekMathVector toEye = state.toEye.Normalized(), right = (state.up ^ toEye).Normalized(),
                  up = toEye ^ right;
    // The eye sees 15 degrees to each side, so its distance says how much the image shows.
    double reach = state.toEye.Norm() * std::tan(std::numbers::pi / 12);
    double cell = 2 * reach / std::max({width_, height_, 1});
    Frame fromView = {ToVec(right) * cell, ToVec(up) * cell, ToVec(toEye) * cell, ToVec(state.target)};
    fromView_ = fromView * Frame{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-0.5 * width_, -0.5 * height_, 0}};
    toView_ = fromView_.Inverted();
    image_ = {{0, 0, -1e300}, {double(width_), double(height_), 1e300}};
  }

  void Compute() {
    // One after the other: bodies share representations, whose objects must not be counted in parallel.
    for (int i = 0; i < static_cast<int>(scenes_.size()); ++i) ReadBody(i);
    DrawTriangles();
    std::vector<std::vector<Run>> runs(scenes_.size());
    ForEach(static_cast<int>(scenes_.size()), 1, [&](int i) { FindRuns(scenes_[i], runs[i]); });
    for (std::size_t i = 0; i < scenes_.size(); ++i) {
      for (const Run& run : runs[i]) Report(static_cast<int>(i), run);
      ReportPoints(static_cast<int>(i));
    }
  }

  VekHRVComputer::Sight Look(const VekMathPoint& at) const {
    Vec point = toView_.Place(ToVec(at));
    const int column = static_cast<int>(std::floor(point.x)), row = static_cast<int>(std::floor(point.y));
    if (!depths_.Contains(column, row) || depths_.At(column, row).IsEmpty()) return {};
    const VekDepthBuffer::Cell& cell = depths_.At(column, row);
    const Scene& scene = scenes_[cell.body];
    point.z = cell.depth;
    const Vec seen = fromView_.Place(point);
    const int cut = cell.face < 0 ? scene.areas[FindCut(cell)].number : 0;
    return {cell.body + 1, cut, {seen.x, seen.y, seen.z}};
  }

 private:
  // A stretch of a line that is alike in visibility.
  struct Run {
    int line, element;
    bool isVisible, isRing;
    std::vector<Vec> points;
  };

  std::vector<ClippingArea> ListAreas(int body) const {
    std::vector<ClippingArea> areas;
    for (const State::ClippingArea& area : state_.areas) {
      if (std::find(area.spared.begin(), area.spared.end(), body + 1) != area.spared.end()) continue;
      const VekMathAxis& axis = area.axis;
      Frame place = {ToVec(axis.GetFirstDirection()), ToVec(axis.GetSecondDirection()),
                     ToVec(axis.GetThirdDirection()), ToVec(axis.GetOrigin())};
      areas.push_back({toView_ * place, area.halfWidth, area.halfHeight, area.number});
    }
    return areas;
  }

  // Whether it lies beside the image, or an area takes all of it.
  bool IsOut(const VekMathBox& body, const std::vector<ClippingArea>& areas) const {
    if (body.IsEmpty()) return false;
    Box seen;
    for (int i = 0; i < 8; ++i) seen.Add(toView_.Place(ToVec(body.GetCorner(i))));
    return !seen.Meets(image_) || std::any_of(areas.begin(), areas.end(), [&](const ClippingArea& area) {
      Box own;
      for (int i = 0; i < 8; ++i) own.Add(area.place.PlaceBack(toView_.Place(ToVec(body.GetCorner(i)))));
      return own.low.z > 0 && own.low.x > -area.halfWidth && own.high.x < area.halfWidth &&
             own.low.y > -area.halfHeight && own.high.y < area.halfHeight;
    });
  }

  void ReadBody(int number) {
    Scene& scene = scenes_[number];
    scene.areas = ListAreas(number);
    if (IsOut(state_.bodies[number].box, scene.areas)) return;
    scene.cuts = std::vector<CutFace>(scene.areas.begin(), scene.areas.end());
    SceneRender render(scene, toView_, image_, state_);
    render.DrawRepresentation(*state_.bodies[number].rep);
    AddCutEdges(scene);
    scene.mesh.FindEdges();
    ClassifyLines(scene);
    CutOutlinesOut(scene);
    AddOutlines(scene);
    // By primitive; within one its own line comes first.
    std::stable_sort(scene.lines.begin(), scene.lines.end(),
                     [](const MeshLine& a, const MeshLine& b) { return a.primitive < b.primitive; });
  }

  static void AddCutEdges(Scene& scene) {
    const std::vector<ClippingArea>& areas = scene.areas;
    for (int i = 0; i < static_cast<int>(areas.size()); ++i) {
      // By face of the solid, or by the two planes that meet there.
      std::map<std::pair<int, int>, std::vector<std::pair<int, int>>> joined;
      auto add = [&](const CutFace::Edge& edge, int other) {
        Vec start = edge.from, end = edge.to;
        if (!areas[i].FindTaken(start, end, 1)) return;
        CutSegment(start, end, areas, {i, other}, [&](const Vec& from, const Vec& to) {
          const int a = scene.mesh.AddPoint(from), b = scene.mesh.AddPoint(to);
          if (a != b) joined[{edge.face, other}].push_back({a, b});
        });
      };
      for (const CutFace::Edge& edge : scene.cuts[i].ListEdges()) add(edge, i);
      for (int other = i + 1; other < static_cast<int>(areas.size()) && !scene.isSkin; ++other)
        for (const CutFace::Edge& edge : scene.cuts[i].FindCorners(areas[other])) add(edge, other);
      for (const auto& [source, edges] : joined)
        for (std::vector<int>& points : JoinEdges(edges))
          scene.lines.push_back({source.first, VekHRVCutEdge, areas[i].number, std::move(points)});
    }
  }

  bool IsSmooth(const TriangleMesh& mesh, const TriangleMesh::Edge& edge, double cosine) const {
    return edge.left >= 0 && edge.right >= 0 &&
           mesh.GetNormal(edge.left) * mesh.GetNormal(edge.right) > cosine;
  }

  // Lines of the representation are edges where they run between triangles, and otherwise wires.
  void ClassifyLines(Scene& scene) const {
    constexpr double kTangent = 0.96;
    std::erase_if(scene.lines, [&](MeshLine& line) {
      if (line.kind == VekHRVCutEdge) return false;
      const TriangleMesh::Edge* edge = scene.mesh.FindEdge(line.points[0], line.points[1]);
      if (edge && IsSmooth(scene.mesh, *edge, kTangent)) line.kind = VekHRVTangentEdge;
      return !edge && !state_.keepsWireframe &&
             scene.primitives[line.primitive].attributes.GetKind() != VekGraphicAttributeSet::kSectionLine;
    });
  }

  // A face that is seen from the side does not turn to the eye, whatever rounding makes of it.
  static bool TurnsAway(const TriangleMesh& mesh, const TriangleMesh::Edge& edge) {
    constexpr double kSideways = 1e-4;
    return edge.left >= 0 && edge.right >= 0 &&
           (mesh.GetNormal(edge.left).z > kSideways) != (mesh.GetNormal(edge.right).z > kSideways);
  }

  // A smooth edge may be the outline of the body for a part of its way, as where a side goes over into a
  // round corner.
  static void CutOutlinesOut(Scene& scene) {
    std::vector<MeshLine> lines;
    for (MeshLine& line : scene.lines) {
      if (line.kind != VekHRVTangentEdge) {
        lines.push_back(std::move(line));
        continue;
      }
      bool goesOn = false;
      for (std::size_t i = 0; i + 1 < line.points.size(); ++i) {
        const TriangleMesh::Edge* edge = scene.mesh.FindEdge(line.points[i], line.points[i + 1]);
        const bool isOutline = edge && TurnsAway(scene.mesh, *edge);
        if (!isOutline && !goesOn) lines.push_back({line.primitive, line.kind, line.area, {line.points[i]}});
        if (!isOutline) lines.back().points.push_back(line.points[i + 1]);
        goesOn = !isOutline;
      }
    }
    scene.lines = std::move(lines);
  }

  // Where the body turns away from the eye and, when it came without edges, where it is sharp.
  void AddOutlines(Scene& scene) const {
    constexpr double kSharp = 0.87;
    const TriangleMesh& mesh = scene.mesh;
    const std::vector<TriangleMesh::Edge>& edges = mesh.GetEdges();
    std::vector<char> isDrawn(edges.size());
    bool hasEdges = false;
    for (const MeshLine& line : scene.lines) {
      hasEdges = hasEdges || line.kind != VekHRVCutEdge;
      for (std::size_t i = 0; i + 1 < line.points.size(); ++i)
        if (const TriangleMesh::Edge* edge = mesh.FindEdge(line.points[i], line.points[i + 1]))
          isDrawn[edge - edges.data()] = true;
    }
    // By face and kind.
    std::vector<std::vector<std::pair<int, int>>> outlines(scene.primitives.size()),
        sharp(scene.primitives.size());
    for (std::size_t i = 0; i < edges.size(); ++i) {
      const TriangleMesh::Edge& edge = edges[i];
      if (isDrawn[i]) continue;
      int face = mesh.GetTriangles()[std::max(edge.left, edge.right)].face;
      if (!hasEdges && !IsSmooth(mesh, edge, kSharp))
        sharp[face].push_back({edge.from, edge.to});
      else if (TurnsAway(mesh, edge))
        outlines[face].push_back({edge.from, edge.to});
    }
    for (int face = 0; face < static_cast<int>(scene.primitives.size()); ++face) {
      for (std::vector<int>& points : JoinEdges(sharp[face]))
        scene.lines.push_back({face, VekHRVSharpEdge, 0, std::move(points)});
      for (std::vector<int>& points : JoinEdges(outlines[face]))
        scene.lines.push_back({face, VekHRVSilhouette, 0, std::move(points)});
    }
  }

  void DrawTriangles() {
    for (int body = 0; body < static_cast<int>(scenes_.size()); ++body) {
      const TriangleMesh& mesh = scenes_[body].mesh;
      auto corner = [&](int point) -> VekDepthBuffer::Point {
        const Vec& p = mesh.GetPoints()[point];
        return {p.x, p.y, p.z};
      };
      const std::vector<TriangleMesh::Triangle>& triangles = mesh.GetTriangles();
      for (int i = 0; i < static_cast<int>(triangles.size()); ++i) {
        const int* corners = triangles[i].corners;
        depths_.DrawTriangle(corner(corners[0]), corner(corners[1]), corner(corners[2]), body, i);
      }
      if (!scenes_[body].isSkin) CloseCuts(body);
    }
  }

  // Each cut face that turns to the eye. Cells tell by a negative face which one they show.
  void CloseCuts(int body) {
    const Scene& scene = scenes_[body];
    for (int i = 0; i < static_cast<int>(scene.cuts.size()); ++i) {
      if (scene.areas[i].place.z.Unit().z < 1e-3) continue;
      scene.cuts[i].ForEachSpan(0, height_, [&](Vec start, Vec end) {
        if (!scene.areas[i].FindTaken(start, end, 1)) return;
        CutSegment(start, end, scene.areas, {i, i}, [&](const Vec& from, const Vec& to) {
          depths_.DrawSpan({from.x, from.y, from.z}, {to.x, to.y, to.z}, body, -2 - i);
        });
      });
    }
  }
  static int FindCut(const VekDepthBuffer::Cell& cell) { return -2 - cell.face; }
  static Vec GetNormal(const Scene& scene, const VekDepthBuffer::Cell& cell) {
    return cell.face < 0 ? scene.areas[FindCut(cell)].place.z.Unit() : scene.mesh.GetNormal(cell.face);
  }

  // ---- Visibility ----

  // Whether what is seen in a cell beside the point stands before it. `own` is how near the faces of the
  // point's own edge are there.
  bool Covers(int column, int row, const Vec& point, double own) const {
    constexpr double kSlack = 0.5;  // of a cell
    if (!depths_.Contains(column, row)) return false;
    const VekDepthBuffer::Cell& cell = depths_.At(column, row);
    if (cell.IsEmpty()) return false;
    if (cell.depth <= own + kSlack) return false;
    // A face on which the point lies does not count, however steep it is.
    const Vec seen = {column + 0.5, row + 0.5, cell.depth};
    return std::abs(GetNormal(scenes_[cell.body], cell) * (seen - point)) > kSlack;
  }

  // How near a plane is where another point is seen.
  static double Follow(const Vec& origin, const Vec& normal, const Vec& point) {
    return origin.z - Dot2(normal, point - origin) / normal.z;
  }

  // Whether a triangle of a line lies on the same side of it as a place in the image.
  static bool LiesTowards(const TriangleMesh& mesh, int triangle, const Vec& point, const Vec& along,
                          const Vec& place) {
    const int* corners = mesh.GetTriangles()[triangle].corners;
    const std::vector<Vec>& points = mesh.GetPoints();
    Vec middle = (points[corners[0]] + points[corners[1]] + points[corners[2]]) * (1.0 / 3);
    return Cross2(along, middle - point) * Cross2(along, place - point) > 0;
  }

  // How near a triangle beside a line is in a cell; it goes on to its own side of the line only.
  static double DepthBeside(const TriangleMesh& mesh, int triangle, const Vec& point, const Vec& along,
                            const Vec& cell) {
    if (triangle < 0 || std::abs(mesh.GetNormal(triangle).z) < 1e-3) return point.z;
    bool goesThere = LiesTowards(mesh, triangle, point, along, cell);
    return goesThere ? Follow(point, mesh.GetNormal(triangle), cell) : point.z;
  }

  // A line is seen when nothing stands before it on either side. On one side only, it runs right under a
  // nearer line. An outline has its own body on one side, which bends towards the eye there: that side tells
  // nothing.
  bool IsVisible(const TriangleMesh& mesh, const TriangleMesh::Edge* edge, bool isOutline, const Vec& point,
                 const Vec& along) const {
    Vec aside = Vec{-along.y, along.x, 0}.Unit();
    for (double side : {1.0, -1.0}) {
      if (isOutline && LiesTowards(mesh, edge->left, point, along, point + aside * side)) continue;
      int column = static_cast<int>(std::floor(point.x + side * aside.x));
      int row = static_cast<int>(std::floor(point.y + side * aside.y));
      double own = point.z;
      if (edge)
        for (int triangle : {edge->left, edge->right})
          own = std::max(own, DepthBeside(mesh, triangle, point, along, {column + 0.5, row + 0.5, 0}));
      if (Covers(column, row, point, own)) return false;
    }
    return true;
  }

  void FindRuns(const Scene& scene, std::vector<Run>& runs) const {
    int element = 0;
    for (int i = 0; i < static_cast<int>(scene.lines.size()); ++i) {
      element = i > 0 && scene.lines[i - 1].primitive == scene.lines[i].primitive ? element + 1 : 0;
      FindRuns(scene.mesh, scene.lines[i], i, element, runs);
    }
  }

  void FindRuns(const TriangleMesh& mesh, const MeshLine& line, int number, int element,
                std::vector<Run>& runs) const {
    std::size_t first = runs.size();
    const std::vector<Vec>& points = mesh.GetPoints();
    bool isRing = line.points.size() > 2 && line.points.front() == line.points.back();
    auto add = [&](const Vec& from, const Vec& to, bool isVisible) {
      if (runs.size() == first || runs.back().isVisible != isVisible ||
          runs.back().points.back().x != from.x || runs.back().points.back().y != from.y)
        runs.push_back({number, element, isVisible, isRing, {from}});
      runs.back().points.push_back(to);
    };
    for (std::size_t i = 0; i + 1 < line.points.size(); ++i) {
      Vec p = points[line.points[i]], q = points[line.points[i + 1]];
      if (!CutToImage(p, q)) continue;
      const TriangleMesh::Edge* edge = mesh.FindEdge(line.points[i], line.points[i + 1]);
      Vec step = q - p;
      int steps = std::max(1, static_cast<int>(std::ceil(std::max(std::abs(step.x), std::abs(step.y)))));
      auto isVisible = [&](int k) {
        return IsVisible(mesh, edge, line.kind == VekHRVSilhouette, p + step * ((k + 0.5) / steps), step);
      };
      bool before = isVisible(0);
      int begin = 0;
      for (int k = 1; k <= steps; ++k) {
        bool isNext = k < steps ? isVisible(k) : !before;
        if (isNext == before) continue;
        add(p + step * (double(begin) / steps), k < steps ? p + step * (double(k) / steps) : q, before);
        before = isNext;
        begin = k;
      }
    }
    DropSpecks(runs, first);
  }

  // A cell more or less decides at steep faces and at corners; such short changes are none.
  static void DropSpecks(std::vector<Run>& runs, std::size_t first) {
    constexpr double kSpeck = 3;
    auto length = [](const Run& run) {
      double sum = 0;
      for (std::size_t i = 1; i < run.points.size(); ++i) sum += Length2(run.points[i] - run.points[i - 1]);
      return sum;
    };
    auto joins = [](const Run& before, const Run& next) {
      return Length2(before.points.back() - next.points.front()) == 0;
    };
    for (std::size_t i = first; i + 1 < runs.size();) {
      Run &run = runs[i], &next = runs[i + 1];
      bool isSpeck = length(run) < kSpeck || length(next) < kSpeck;
      if (!joins(run, next) || (run.isVisible != next.isVisible && !isSpeck)) {
        ++i;
        continue;
      }
      if (length(run) < length(next)) run.isVisible = next.isVisible;
      run.points.insert(run.points.end(), next.points.begin() + 1, next.points.end());
      runs.erase(runs.begin() + i + 1);
      if (i > first) --i;
    }
  }

  // False for a segment outside.
  bool CutToImage(Vec& p, Vec& q) const {
    const double bounds[] = {0, 0, double(width_), double(height_)};
    for (int side = 0; side < 4; ++side) {
      auto inside = [&](const Vec& v) {
        double value = side % 2 ? v.y : v.x;
        return side < 2 ? value - bounds[side] : bounds[side] - value;
      };
      double atP = inside(p), atQ = inside(q);
      if (atP < 0 && atQ < 0) return false;
      if (atP < 0) p = Between(p, q, atP, atQ);
      if (atQ < 0) q = Between(p, q, atP, atQ);
    }
    return true;
  }

  // ---- Report ----

  void Report(int body, const Run& run) const {
    if (!state_.edgeFunction) return;
    const Scene& scene = scenes_[body];
    const MeshLine& line = scene.lines[run.line];
    const bool comesHidden =
        state_.occlusion != 1 && (state_.bodies[body].wantsHidden || line.kind == VekHRVCutEdge);
    if (!run.isVisible && !comesHidden) return;
    Primitive primitive = scene.primitives[line.primitive];
    std::vector<Vec> points = run.points;
    bool isClosed = run.isRing && points.size() > 3 && Length2(points.front() - points.back()) == 0;
    if (isClosed) points.pop_back();
    std::vector<float> xyz = ToSpace(points);
    state_.edgeFunction(state_.edgeContext, body + 1, primitive.group,
                        static_cast<int>(primitive.primitive->GetTag()), run.element, primitive.rep,
                        primitive.primitive, &primitive.attributes, !run.isVisible, line.kind, line.area,
                        xyz.data(), static_cast<int>(points.size()), isClosed, 0, 0, &primitive.attributes);
  }

  void ReportPoints(int body) const {
    for (const auto& [number, point] : scenes_[body].markers) {
      int column = static_cast<int>(std::floor(point.x)), row = static_cast<int>(std::floor(point.y));
      if (!state_.pointFunction || !depths_.Contains(column, row) || Covers(column, row, point, point.z))
        continue;
      Primitive primitive = scenes_[body].primitives[number];
      std::vector<float> xyz = ToSpace({point});
      state_.pointFunction(state_.pointContext, body + 1, primitive.group,
                           static_cast<int>(primitive.primitive->GetTag()), primitive.rep,
                           primitive.primitive, &primitive.attributes, xyz.data());
    }
  }

  std::vector<float> ToSpace(const std::vector<Vec>& points) const {
    std::vector<float> xyz;
    for (const Vec& point : points) {
      Vec p = fromView_.Place(point);
      for (double value : {p.x, p.y, p.z}) xyz.push_back(static_cast<float>(value));
    }
    return xyz;
  }

  const State& state_;
  int width_, height_;
  Frame fromView_, toView_;  // between space and the cells of the image
  Box image_;
  VekDepthBuffer depths_;
  std::vector<Scene> scenes_;
};

}  // namespace

VekHRVComputer::VekHRVComputer(int) : state_(std::make_unique<State>()) {}
VekHRVComputer::~VekHRVComputer() = default;

void VekHRVComputer::SetOutputContext(VekHRVEdgeFunction function, int, int, void* context) {
  state_->edgeFunction = function;
  state_->edgeContext = context;
}
void VekHRVComputer::SetOutputContextForPoints(VekHRVPointFunction function, int, void* context) {
  state_->pointFunction = function;
  state_->pointContext = context;
}

int VekHRVComputer::AddBody(VekRep* rep, int hiddenLines) {
  if (!rep) return 0;
  auto* shown = dynamic_cast<Vek3DRep*>(rep);
  state_->bodies.push_back({rep, hiddenLines != 0, shown ? shown->GetBox() : VekMathBox()});
  return static_cast<int>(state_->bodies.size());
}
const VekMathBox& VekHRVComputer::GetBox(int body) const {
  return state_->bodies[body - 1].box;
}
void VekHRVComputer::SetSupport(VekSupport* support) {
  state_->support = support;
}
void VekHRVComputer::SetViewParameters(const VekMathPoint& eye, const VekMathPoint& target, int) {
  state_->target = target;
  state_->toEye = eye - target;
}
void VekHRVComputer::SetUpVector(const VekMathVector& up) {
  state_->up = up;
}

int VekHRVComputer::AddPlanarClippingArea(const VekMathAxis& axis, double halfWidth, double halfHeight, int) {
  state_->areas.push_back({axis, halfWidth, halfHeight, ++state_->lastArea, {}});
  return state_->lastArea;
}
void VekHRVComputer::SpareBody(int area, int body) {
  for (State::ClippingArea& each : state_->areas)
    if (each.number == area) each.spared.push_back(body);
}
void VekHRVComputer::RemovePlanarClippingArea() {
  state_->areas.clear();
}

void VekHRVComputer::SetOcclusion(int occlusion) {
  state_->occlusion = occlusion;
}
void VekHRVComputer::SetKeepPoints(int keep) {
  state_->keepsPoints = keep != 0;
}
void VekHRVComputer::SetKeepWireframe(int keep) {
  state_->keepsWireframe = keep != 0;
}

void VekHRVComputer::Compute() {
  if (!state_->support) return;
  state_->image.reset();  // before the next one takes as much memory
  try {
    state_->image = std::make_unique<Image>(*state_);
    state_->image->Compute();
  } catch (const std::bad_alloc&) {
    VekThrow(new VekMathInNoMoreMemory());
  }
}

VekHRVComputer::Sight VekHRVComputer::Look(const VekMathPoint& at) const {
  return state_->image ? state_->image->Look(at) : Sight();
}

void VekHRVOutput::HRVTraceOutput(void* output, int body, unsigned group, int primitiveNumber,
                                  int elementNumber, Vek3DRep* rep, VekGraphicPrimitive* primitive,
                                  VekGraphicAttributeSet* attributes, int hidden, int kind, int, float* xyz,
                                  int points, int closed, int first, int second,
                                  VekGraphicAttributeSet* others) {
  auto* self = static_cast<VekHRVOutput*>(output);
  if (self && self->function_)
    self->function_(self->context_, body, group, primitiveNumber, elementNumber, rep, primitive, attributes,
                    hidden, kind, xyz, points, closed, first, second, others);
}
