#include "platform/geometry/wall_splitter.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ElCLib.hxx>
#include <ElSLib.hxx>
#include <Geom2d_Curve.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <algorithm>
#include <map>

#include "platform/geometry/face_pieces.h"
#include "platform/geometry/kernel.h"
#include "platform/geometry/section_edge.h"
#include "platform/geometry/sieve_mesh.h"
#include "platform/math/polygons.h"

namespace vek::geometry {

namespace {

[[noreturn]] void GiveUp(const char* why) {
  throw Standard_Failure(why);
}

// ---- Edges that are split ----

struct Pave {
  double parameter;
  TopoDS_Vertex corner;
};

std::vector<TopoDS_Edge> SplitEdge(const TopoDS_Edge& edge, std::vector<Pave> paves) {
  const BRep_Builder builder;
  Pave start, end;
  BRep_Tool::Range(edge, start.parameter, end.parameter);
  TopExp::Vertices(edge, start.corner, end.corner);
  paves.push_back(end);
  std::vector<TopoDS_Edge> pieces;
  for (const Pave& pave : paves) {
    TopoDS_Edge& piece = pieces.emplace_back(TopoDS::Edge(edge.EmptyCopied()));
    builder.Add(piece, start.corner.Oriented(TopAbs_FORWARD));
    builder.Add(piece, pave.corner.Oriented(TopAbs_REVERSED));
    builder.Range(piece, start.parameter, pave.parameter);
    start = pave;
  }
  return pieces;
}

// ---- The tool ----

gp_Pnt2d ProjectOn(const gp_Pln& plane, const gp_Pnt& point) {
  double u = 0, v = 0;
  ElSLib::Parameters(plane, point, u, v);
  return {u, v};
}

struct WallEdge {
  TopoDS_Edge edge;  // lies forward
  gp_Lin line;
  std::vector<Pave> paves = {};
  std::vector<TopoDS_Edge> pieces = {};
};

struct Wall {
  struct Side {
    int edge;
    TopAbs_Orientation orientation;
    gp_Pnt2d from, to;  // of the edge
  };
  TopoDS_Face face;  // lies forward
  gp_Pln plane;
  std::vector<Side> sides;

  double GetHeight(const gp_Pnt& point) const { return geometry::GetHeight(plane, point); }
  gp_Pnt2d Project(const gp_Pnt& point) const { return ProjectOn(plane, point); }
  bool Contains(const gp_Pnt& point) const {
    const VekMathPoint2D place = kernel::FromKernel(Project(point));
    bool isInside = false;
    for (const Side& side : sides)
      isInside ^= VekIsRayCrossed(place, kernel::FromKernel(side.from), kernel::FromKernel(side.to));
    return isInside;
  }
  // The sides over which a straight way leads out of it, or back in, by the share of the way before them.
  std::map<double, int> FindSidesBetween(const gp_Pnt& a, const gp_Pnt& b) const {
    const gp_XY from = Project(a).XY(), way = Project(b).XY() - from;
    std::map<double, int> crossed;
    for (const Side& side : sides) {
      const gp_XY along = side.to.XY() - side.from.XY();
      const double start = way ^ (side.from.XY() - from), end = way ^ (side.to.XY() - from),
                   before = along ^ (from - side.from.XY()), behind = before + (along ^ way);
      if ((start > 0) != (end > 0) && (before > 0) != (behind > 0))
        crossed.emplace(before / (before - behind), side.edge);
    }
    return crossed;
  }
};

// ---- The solid ----

// An edge of the solid, as a row of points that its faces share.
struct MeshLine {
  struct Crossing : Pave {
    int wall;
    gp_Pnt point;
    bool isOnWall;  // else beside it, in the same plane
  };
  MeshLine(const TopoDS_Edge& edge, const std::vector<double>& parameters)
      : edge(edge), parameters(parameters), points(ListPoints(parameters)) {}

  // At parameters from end to end.
  std::vector<gp_Pnt> ListPoints(const std::vector<double>& at) const {
    const gp_Pnt end = BRep_Tool::Pnt(TopExp::LastVertex(edge));
    std::vector<gp_Pnt> found(at.size(), end);
    if (BRep_Tool::Degenerated(edge)) return found;
    const BRepAdaptor_Curve curve(edge);
    found[0] = BRep_Tool::Pnt(TopExp::FirstVertex(edge));
    for (std::size_t i = 1; i + 1 < at.size(); ++i) found[i] = curve.Value(at[i]);
    return found;
  }
  // Between two points on either side of it. The corners of the edge may lie off the curve.
  double FindCrossing(const Wall& wall, int chord) const {
    constexpr double kBeside = 1e-8;  // of a chord: no piece is without length
    const bool isAbove = wall.GetHeight(points[chord]) >= 0;
    const BRepAdaptor_Curve curve(edge);
    const double way = parameters[chord + 1] - parameters[chord];
    double from = 0, to = 1;
    while (to - from > 1e-12) {
      const double middle = (from + to) / 2;
      const bool isBefore = (wall.GetHeight(curve.Value(parameters[chord] + middle * way)) >= 0) == isAbove;
      (isBefore ? from : to) = middle;
    }
    return parameters[chord] + std::clamp(from, kBeside, 1 - kBeside) * way;
  }

  TopoDS_Edge edge;  // lies forward
  std::vector<double> parameters;
  std::vector<gp_Pnt> points;
  std::vector<Crossing> crossings = {};
  std::vector<TopoDS_Edge> pieces = {};
};

struct MeshFace {
  struct Border {
    int line;
    TopAbs_Orientation orientation;
    Handle(Geom2d_Curve) curve;
    std::vector<int> nodes;
    std::vector<double> parameters;
  };
  using Chord = std::pair<int, int>;  // two nodes, the lower one first

  TopoDS_Face face;  // lies forward
  BRepAdaptor_Surface surface;
  Handle(Poly_Triangulation) mesh;
  std::vector<gp_Pnt> points;  // of its nodes, which count from 1
  std::vector<gp_Pnt2d> onFace;
  std::vector<Border> borders;
  std::map<Chord, std::pair<int, int>> onBorder;  // the border, and the chord in its line
  std::map<int, int> tips;  // nodes where it comes to a point, and the parameter that turns around there

  // Of a chord that leads to the other place. The tip of a cone lies in all directions at once.
  gp_Pnt2d FindPlace(int node, const gp_Pnt2d& other) const {
    gp_Pnt2d place = onFace[node - 1];
    if (const auto tip = tips.find(node); tip != tips.end())
      place.SetCoord(tip->second, other.Coord(tip->second));
    return place;
  }
};

// Coarse ones within borders as fine as asked: the ways that they lead are made exact later on.
void MeshTwistedFaces(const TopoDS_Shape& solid, double sag) {
  constexpr double kCoarse = 10, kAngle = 0.5;
  for (TopExp_Explorer each(solid, TopAbs_FACE); each.More(); each.Next())
    if (const TopoDS_Face face = TopoDS::Face(each.Current());
        BRepAdaptor_Surface(face, false).GetType() > GeomAbs_Torus)
      MeshSieve(face, kCoarse * sag, kAngle);
}

// A section edge, in a face and in a wall.
struct SectionArc {
  TopoDS_Edge edge;
  int face, wall;
  Arc::Place from, to;  // in the face
  std::vector<FacePoint> points;
};

class WallSplitter {
 public:
  WallSplitter(const std::vector<TopoDS_Face>& solid, const std::vector<TopoDS_Face>& walls,
               const SplittingMesh& mesh) {
    for (const TopoDS_Face& wall : walls) AddWall(wall);
    AddFaces(solid, mesh);
  }

  Handle(BRepTools_History) Run() {
    for (MeshLine& line : lines_) SplitLine(line);
    for (std::size_t face = 0; face < faces_.size(); ++face) CutFace(static_cast<int>(face));
    for (WallEdge& edge : wallEdges_) SplitWallEdge(edge);
    for (std::size_t face = 0; face < faces_.size(); ++face) SplitFace(static_cast<int>(face));
    for (std::size_t wall = 0; wall < walls_.size(); ++wall) SplitWall(static_cast<int>(wall));
    return history_;
  }

 private:
  // Kinds of places.
  enum { kCorner, kPierced, kStart, kOnBorder };

  // ---- What there is ----

  void AddWall(const TopoDS_Face& face) {
    Wall& wall = walls_.emplace_back();
    wall.face = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
    const BRepAdaptor_Surface surface(wall.face, false);
    if (surface.GetType() != GeomAbs_Plane) GiveUp("A wall is not plane.");
    wall.plane = surface.Plane();
    for (TopExp_Explorer side(wall.face, TopAbs_EDGE); side.More(); side.Next()) {
      const TopoDS_Edge edge = TopoDS::Edge(side.Current().Oriented(TopAbs_FORWARD));
      const int number = edgesOfWalls_.Add(edge) - 1;
      if (number == static_cast<int>(wallEdges_.size())) {
        const BRepAdaptor_Curve curve(edge);
        if (curve.GetType() != GeomAbs_Line) GiveUp("A wall has a round side.");
        wallEdges_.push_back({edge, curve.Line()});
      }
      wall.sides.push_back({number, side.Current().Orientation(),
                            wall.Project(BRep_Tool::Pnt(TopExp::FirstVertex(edge))),
                            wall.Project(BRep_Tool::Pnt(TopExp::LastVertex(edge)))});
    }
  }

  // The mesh is that of a copy: the solid may have one already, for pictures.
  void AddFaces(const std::vector<TopoDS_Face>& solid, const SplittingMesh& mesh) {
    const BRep_Builder builder;
    TopoDS_Compound all;
    builder.MakeCompound(all);
    for (const TopoDS_Face& face : solid) builder.Add(all, face.Oriented(TopAbs_FORWARD));
    const TopoDS_Shape copy = BRepBuilderAPI_Copy(all, false, false).Shape();
    kernel::Mesh(copy, mesh.sag);
    if (mesh.isOurs) MeshTwistedFaces(copy, mesh.sag);
    TopExp_Explorer meshed(copy, TopAbs_FACE);
    for (const TopoDS_Face& face : solid) {
      AddFace(TopoDS::Face(face.Oriented(TopAbs_FORWARD)), TopoDS::Face(meshed.Current()));
      meshed.Next();
    }
  }
  void AddFace(const TopoDS_Face& face, const TopoDS_Face& meshed) {
    MeshFace& added = faces_.emplace_back();
    added.face = face;
    added.surface.Initialize(face, false);
    TopLoc_Location place;
    added.mesh = BRep_Tool::Triangulation(meshed, place);
    if (added.mesh.IsNull()) GiveUp("A face has no mesh.");
    const bool isFlat = added.surface.GetType() == GeomAbs_Plane;
    if (!isFlat && !added.mesh->HasUVNodes()) GiveUp("The mesh of a face does not tell where on it it lies.");
    for (int i = 1; i <= added.mesh->NbNodes(); ++i) {
      added.points.push_back(added.mesh->Node(i).Transformed(place));
      added.onFace.push_back(isFlat ? ProjectOn(added.surface.Plane(), added.points.back())
                                    : added.mesh->UVNode(i));
    }
    TopExp_Explorer original(face, TopAbs_EDGE);
    for (TopExp_Explorer edge(meshed, TopAbs_EDGE); edge.More(); edge.Next(), original.Next())
      AddBorder(added, meshed, TopoDS::Edge(edge.Current()), TopoDS::Edge(original.Current()));
  }
  void AddBorder(MeshFace& face, const TopoDS_Face& meshed, const TopoDS_Edge& inMesh,
                 const TopoDS_Edge& edge) {
    double first = 0, last = 0;
    MeshFace::Border border{edgesOfSolid_.Add(edge) - 1,
                            edge.Orientation(),
                            BRep_Tool::CurveOnSurface(edge, face.face, first, last),
                            {},
                            {}};
    if (border.curve.IsNull()) GiveUp("An edge has no place in its face.");
    // The mesh may have the sides of a seam the other way round.
    Handle(Poly_PolygonOnTriangulation) nodes;
    for (const TopAbs_Orientation side : {TopAbs_FORWARD, TopAbs_REVERSED}) {
      const Handle(Poly_PolygonOnTriangulation) found = BRep_Tool::PolygonOnTriangulation(
          TopoDS::Edge(inMesh.Oriented(side)), face.mesh, meshed.Location());
      if (found.IsNull() || !found->HasParameters()) GiveUp("An edge has no place in the mesh.");
      const auto measure = [&](const Handle(Poly_PolygonOnTriangulation) & line) {
        const int middle = (line->NbNodes() + 1) / 2;
        return face.onFace[line->Node(middle) - 1].Distance(border.curve->Value(line->Parameter(middle)));
      };
      if (nodes.IsNull() || measure(found) < measure(nodes)) nodes = found;
    }
    for (int i = 1; i <= nodes->NbNodes(); ++i) {
      border.nodes.push_back(nodes->Node(i));
      border.parameters.push_back(nodes->Parameter(i));
    }
    if (border.line == static_cast<int>(lines_.size()))
      lines_.emplace_back(TopoDS::Edge(edge.Oriented(TopAbs_FORWARD)), border.parameters);
    const std::vector<gp_Pnt> points = lines_[border.line].ListPoints(border.parameters);
    for (std::size_t i = 0; i < points.size(); ++i) {
      face.points[border.nodes[i] - 1] = points[i];
      if (i)
        face.onBorder[std::minmax({border.nodes[i - 1], border.nodes[i]})] = {
            static_cast<int>(face.borders.size()), static_cast<int>(i) - 1};
    }
    if (BRep_Tool::Degenerated(edge)) {
      const gp_Vec2d way(border.curve->Value(border.parameters.front()),
                         border.curve->Value(border.parameters.back()));
      for (const int node : border.nodes) face.tips[node] = std::abs(way.X()) < std::abs(way.Y()) ? 2 : 1;
    }
    face.borders.push_back(std::move(border));
  }

  // ---- Edges of the solid ----

  void SplitLine(MeshLine& line) {
    line.pieces = {line.edge};
    if (BRep_Tool::Degenerated(line.edge)) return;
    const BRepAdaptor_Curve curve(line.edge);
    for (std::size_t wall = 0; wall < walls_.size(); ++wall)
      for (std::size_t i = 0; i + 1 < line.points.size(); ++i) {
        const Wall& of = walls_[wall];
        if ((of.GetHeight(line.points[i]) >= 0) == (of.GetHeight(line.points[i + 1]) >= 0)) continue;
        MeshLine::Crossing crossing;
        crossing.parameter = line.FindCrossing(of, static_cast<int>(i));
        crossing.wall = static_cast<int>(wall);
        crossing.point = curve.Value(crossing.parameter);
        crossing.isOnWall = of.Contains(crossing.point);
        if (crossing.isOnWall)
          BRep_Builder().MakeVertex(crossing.corner, crossing.point, BRep_Tool::Tolerance(line.edge));
        line.crossings.push_back(crossing);
      }
    std::ranges::sort(line.crossings, {}, &Pave::parameter);
    std::vector<Pave> paves;
    for (const MeshLine::Crossing& crossing : line.crossings)
      if (crossing.isOnWall) paves.push_back(crossing);
    if (paves.empty()) return;
    line.pieces = SplitEdge(line.edge, paves);
    for (const TopoDS_Edge& piece : line.pieces) history_->AddModified(line.edge, piece);
    for (const Pave& pave : paves) history_->AddGenerated(line.edge, pave.corner);
  }

  // ---- Section edges ----

  // Where an edge of the tool runs into a face. Both walls beside it find the same place.
  struct Pierced {
    int edge;  // of the tool
    double parameter;
    TopoDS_Vertex corner;
    int count = 0;
  };
  // A point on the way of a wall through a face.
  struct Step : FacePoint {
    bool isOnWall = false;
    Arc::Place place = {kStart, 0};
    TopoDS_Vertex corner = {};  // at a border
  };

  void CutFace(int number) {
    pierced_.clear();
    for (std::size_t wall = 0; wall < walls_.size(); ++wall)
      for (const std::vector<Step>& way : FindWays(faces_[number], static_cast<int>(wall)))
        CutOut(number, static_cast<int>(wall), way);
    for (const Pierced& place : pierced_) {
      if (place.count != 2) GiveUp("Two walls pass through a face in different places.");
      wallEdges_[place.edge].paves.push_back({place.parameter, place.corner});
    }
  }

  // From border to border, or around. They lead through the triangles of the mesh.
  std::vector<std::vector<Step>> FindWays(const MeshFace& face, int wall) const {
    std::vector<bool> isAbove;
    for (const gp_Pnt& point : face.points) isAbove.push_back(walls_[wall].GetHeight(point) >= 0);
    using Chord = MeshFace::Chord;
    std::map<Chord, std::vector<Chord>> next;
    if (std::ranges::find(isAbove, !isAbove[0]) == isAbove.end()) return {};
    for (int i = 1; i <= face.mesh->NbTriangles(); ++i) {
      const Poly_Triangle& corners = face.mesh->Triangle(i);
      std::vector<Chord> crossed;
      for (int side = 1; side <= 3; ++side) {
        const int from = corners(side), to = corners(side % 3 + 1);
        if (isAbove[from - 1] != isAbove[to - 1]) crossed.push_back(std::minmax({from, to}));
      }
      if (crossed.empty()) continue;
      next[crossed[0]].push_back(crossed[1]);
      next[crossed[1]].push_back(crossed[0]);
    }
    std::vector<std::vector<Step>> ways;
    const auto follow = [&](Chord chord) {
      std::vector<Step>& way = ways.emplace_back();
      for (auto at = next.find(chord); at != next.end(); at = next.find(chord)) {
        way.push_back(StepOver(face, wall, chord));
        const std::vector<Chord> neighbours = std::move(at->second);
        next.erase(at);
        for (const Chord& neighbour : neighbours)
          if (next.contains(neighbour)) chord = neighbour;
      }
    };
    std::vector<Chord> ends;
    for (const auto& [chord, neighbours] : next) {
      if (neighbours.size() > 2 || (neighbours.size() == 1) != face.onBorder.contains(chord))
        GiveUp("The mesh of a face has a gap.");
      if (neighbours.size() == 1) ends.push_back(chord);
    }
    for (const Chord& end : ends)
      if (next.contains(end)) follow(end);
    while (!next.empty()) {
      follow(next.begin()->first);
      ways.back().push_back(ways.back().front());
    }
    return ways;
  }

  Step StepOver(const MeshFace& face, int wall, const MeshFace::Chord& chord) const {
    const auto border = face.onBorder.find(chord);
    if (border != face.onBorder.end()) {
      const auto [number, onLine] = border->second;
      const MeshFace::Border& along = face.borders[number];
      const std::vector<MeshLine::Crossing>& crossings = lines_[along.line].crossings;
      const double start = along.parameters[onLine], end = along.parameters[onLine + 1];
      const auto found = std::ranges::find_if(crossings, [&](const MeshLine::Crossing& crossing) {
        return crossing.wall == wall && crossing.parameter > start && crossing.parameter < end;
      });
      if (found == crossings.end()) GiveUp("The mesh of a face has a gap.");
      return {{along.curve->Value(found->parameter), found->point},
              found->isOnWall,
              {kOnBorder + number, static_cast<int>(found - crossings.begin())},
              found->corner};
    }
    const auto [from, to] = chord;
    const double start = walls_[wall].GetHeight(face.points[from - 1]),
                 end = walls_[wall].GetHeight(face.points[to - 1]);
    const gp_Pnt2d a = face.FindPlace(from, face.onFace[to - 1]), b = face.FindPlace(to, a);
    const FacePoint found =
        FindInPlane(face.surface, walls_[wall].plane, a.XY() + (b.XY() - a.XY()) * (start / (start - end)));
    return {found, walls_[wall].Contains(found.point)};
  }

  // What of the way lies on the wall.
  void CutOut(int face, int wall, const std::vector<Step>& way) {
    std::vector<std::vector<Step>> parts = {{way.front()}};
    for (std::size_t i = 1; i < way.size(); ++i) {
      for (const auto& [share, edge] : walls_[wall].FindSidesBetween(way[i - 1].point, way[i].point)) {
        const gp_XY from = way[i - 1].onFace.XY(), to = way[i].onFace.XY();
        parts.back().push_back(Pierce(face, wall, edge, from + (to - from) * share));
        parts.push_back({parts.back().back()});
      }
      parts.back().push_back(way[i]);
    }
    const bool isRound = way.front().place.first == kStart, startsOnWall = way.front().isOnWall;
    const bool endsOnWall = startsOnWall == (parts.size() % 2 == 1);
    if (way.back().isOnWall != endsOnWall) GiveUp("A way ends in the side of a wall.");
    if (isRound && parts.size() == 1 && startsOnWall) return AddRing(face, wall, parts[0]);
    if (isRound && parts.size() > 1) {  // its start is none
      parts.back().insert(parts.back().end(), parts[0].begin() + 1, parts[0].end());
      parts[0].clear();
      if (startsOnWall) AddSection(face, wall, parts.back());
      parts.pop_back();
    }
    for (std::size_t i = 0; i < parts.size(); ++i)
      if (startsOnWall == (i % 2 == 0) && !parts[i].empty()) AddSection(face, wall, parts[i]);
  }

  Step Pierce(int face, int wall, int edge, const gp_Pnt2d& near) {
    const gp_Lin& line = wallEdges_[edge].line;
    const gp_Pln& plane = walls_[wall].plane;
    const gp_Pln across(line.Location(), line.Direction().Crossed(plane.Axis().Direction()));
    FacePoint found{near, {}};
    for (int i = 0; i < 20; ++i) {
      gp_Vec u, v;
      faces_[face].surface.D1(found.onFace.X(), found.onFace.Y(), found.point, u, v);
      const gp_Vec first = plane.Axis().Direction(), second = across.Axis().Direction();
      const double area = (u * first) * (v * second) - (v * first) * (u * second);
      if (std::abs(area) < 1e-12) throw GrazedFace("A face runs along an edge of the tool.");
      const double a = GetHeight(plane, found.point), b = GetHeight(across, found.point);
      found.onFace.SetXY(found.onFace.XY() -
                         gp_XY((v * second) * a - (v * first) * b, (u * first) * b - (u * second) * a) /
                             area);
    }
    if (line.Distance(found.point) > Precision::Confusion()) GiveUp("A face misses an edge of the tool.");
    const double parameter = ElCLib::Parameter(line, found.point);
    auto known = std::ranges::find_if(pierced_, [&](const Pierced& other) {
      return other.edge == edge && std::abs(other.parameter - parameter) < 10 * Precision::Confusion();
    });
    if (known == pierced_.end()) {
      Pierced& added = pierced_.emplace_back(Pierced{edge, parameter, {}});
      BRep_Builder().MakeVertex(added.corner, found.point, Precision::Confusion());
      known = pierced_.end() - 1;
    }
    ++known->count;
    return {found, true, {kPierced, static_cast<int>(known - pierced_.begin())}, known->corner};
  }

  void AddRing(int face, int wall, std::vector<Step>& way) {
    TopoDS_Vertex corner;
    BRep_Builder().MakeVertex(corner, way.front().point, Precision::Confusion());
    way.front().corner = way.back().corner = corner;
    way.front().place = way.back().place = {kStart, static_cast<int>(sections_.size())};
    AddSection(face, wall, way);
  }
  void AddSection(int face, int wall, const std::vector<Step>& way) {
    const Step &from = way.front(), &to = way.back();
    const std::vector<FacePoint> points(way.begin(), way.end());
    const TopoDS_Edge edge =
        MakeSectionEdge(faces_[face].surface, walls_[wall].plane, points, from.corner, to.corner);
    sections_.push_back({edge, face, wall, from.place, to.place, points});
    history_->AddGenerated(faces_[face].face, edge);
    history_->AddGenerated(walls_[wall].face, edge);
  }

  // ---- Pieces ----

  void SplitWallEdge(WallEdge& edge) {
    edge.pieces = {edge.edge};
    if (edge.paves.empty()) return;
    std::ranges::sort(edge.paves, {}, &Pave::parameter);
    edge.pieces = SplitEdge(edge.edge, edge.paves);
    for (const TopoDS_Edge& piece : edge.pieces) history_->AddModified(edge.edge, piece);
    for (const Pave& pave : edge.paves) history_->AddGenerated(edge.edge, pave.corner);
  }

  static void AddBothWays(std::vector<Arc>& arcs, const TopoDS_Edge& edge, const Arc::Place& from,
                          const Arc::Place& to, const Outline& line) {
    const auto add = [&](TopAbs_Orientation way, const Arc::Place& start, const Arc::Place& end, auto first,
                         auto last) {
      arcs.push_back({TopoDS::Edge(edge.Oriented(way)), start, end, Outline(first, last - 1), true});
    };
    add(TopAbs_FORWARD, from, to, line.begin(), line.end());
    add(TopAbs_REVERSED, to, from, line.rbegin(), line.rend());
  }

  void Replace(const TopoDS_Face& face, const std::vector<Arc>& arcs) {
    for (const TopoDS_Face& piece : SplitAlong(arcs, face)) history_->AddModified(face, piece);
  }

  void SplitFace(int number) {
    const MeshFace& face = faces_[number];
    std::vector<Arc> arcs;
    for (const SectionArc& section : sections_) {
      if (section.face != number) continue;
      Outline line;
      for (const FacePoint& point : section.points) line.push_back(point.onFace);
      AddBothWays(arcs, section.edge, section.from, section.to, line);
    }
    if (arcs.empty()) return;
    for (std::size_t i = 0; i < face.borders.size(); ++i) AddBorderArcs(face, static_cast<int>(i), arcs);
    Replace(face.face, arcs);
  }
  void AddBorderArcs(const MeshFace& face, int number, std::vector<Arc>& arcs) const {
    const MeshFace::Border& border = face.borders[number];
    const MeshLine& line = lines_[border.line];
    std::vector<Arc::Place> places = {{kCorner, border.nodes.front()}};
    for (std::size_t i = 0; i < line.crossings.size(); ++i)
      if (line.crossings[i].isOnWall) places.emplace_back(kOnBorder + number, i);
    places.emplace_back(kCorner, border.nodes.back());
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
      double from = 0, to = 0;
      BRep_Tool::Range(line.pieces[i], from, to);
      Outline outline = {border.curve->Value(from)};
      for (double parameter : line.parameters)
        if (parameter > from && parameter < to) outline.push_back(border.curve->Value(parameter));
      outline.push_back(border.curve->Value(to));
      Arc arc{TopoDS::Edge(line.pieces[i].Oriented(border.orientation)), places[i], places[i + 1], outline};
      if (border.orientation == TopAbs_REVERSED) {
        std::swap(arc.from, arc.to);
        std::ranges::reverse(arc.line);
      }
      arc.line.pop_back();
      arcs.push_back(std::move(arc));
    }
  }

  void SplitWall(int number) {
    const Wall& wall = walls_[number];
    TopTools_IndexedMapOfShape corners;
    const auto placeOf = [&](const TopoDS_Vertex& corner) {
      return Arc::Place(kCorner, corners.Add(corner));
    };
    std::vector<Arc> arcs;
    for (const SectionArc& section : sections_) {
      if (section.wall != number) continue;
      Outline line;
      for (const FacePoint& point : section.points) line.push_back(wall.Project(point.point));
      AddBothWays(arcs, section.edge, placeOf(TopExp::FirstVertex(section.edge)),
                  placeOf(TopExp::LastVertex(section.edge)), line);
    }
    if (arcs.empty()) return;
    for (const Wall::Side& side : wall.sides)
      for (const TopoDS_Edge& piece : wallEdges_[side.edge].pieces) {
        const TopoDS_Edge edge = TopoDS::Edge(piece.Oriented(side.orientation));
        const TopoDS_Vertex from = TopExp::FirstVertex(edge, true), to = TopExp::LastVertex(edge, true);
        arcs.push_back({edge, placeOf(from), placeOf(to), {wall.Project(BRep_Tool::Pnt(from))}});
      }
    Replace(wall.face, arcs);
  }

  std::vector<Wall> walls_;
  std::vector<WallEdge> wallEdges_;
  TopTools_IndexedMapOfShape edgesOfWalls_, edgesOfSolid_;  // in the order of their lists
  std::vector<MeshLine> lines_;
  std::vector<MeshFace> faces_;
  std::vector<Pierced> pierced_;  // of the face at hand
  std::vector<SectionArc> sections_;
  Handle(BRepTools_History) history_ = new BRepTools_History;
};

}  // namespace

Handle(BRepTools_History) SplitAtWalls(const std::vector<TopoDS_Face>& solid,
                                       const std::vector<TopoDS_Face>& walls, const SplittingMesh& mesh) {
  return WallSplitter(solid, walls, mesh).Run();
}

}  // namespace vek::geometry
