#include "platform/geometry/wall_clearance.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Plane.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gp_Mat.hxx>
#include <set>
#include <vector>

namespace vek::geometry {

namespace {

constexpr double kFarthest = 0.03;  // that walls move

// Two points that no wall may part: a corner and the end of an edge that lies off it, or a stretch of an edge
// when the wall all but runs along it.
struct NearStretch {
  gp_Pnt from, to;
  bool isCorner;
};

std::vector<NearStretch> ListStretches(const TopoDS_Shape& solid) {
  constexpr int kSteps = 24;
  std::vector<NearStretch> stretches;
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(solid, TopAbs_EDGE, edges);
  for (int i = 1; i <= edges.Extent(); ++i) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges(i));
    if (BRep_Tool::Degenerated(edge)) continue;
    const BRepAdaptor_Curve curve(edge);
    const double start = curve.FirstParameter(), way = curve.LastParameter() - start;
    gp_Pnt from = curve.Value(start);
    stretches.push_back({BRep_Tool::Pnt(TopExp::FirstVertex(edge)), from, true});
    for (int step = 1; step <= kSteps; ++step) {
      const gp_Pnt to = curve.Value(start + way * step / kSteps);
      stretches.push_back({from, to, false});
      from = to;
    }
    stretches.push_back({from, BRep_Tool::Pnt(TopExp::LastVertex(edge)), true});
  }
  return stretches;
}

// How far a wall has to move this way for nothing to lie in it; `distance` or more.
double FindClearance(const std::vector<NearStretch>& stretches, const gp_Pnt& origin, const gp_Dir& way,
                     double distance) {
  constexpr double kClear = 2e-4, kAlong = 0.02;
  std::vector<std::pair<double, double>> taken;  // from … to
  for (const NearStretch& stretch : stretches) {
    const double from = gp_Vec(origin, stretch.from) * gp_Vec(way),
                 to = gp_Vec(origin, stretch.to) * gp_Vec(way);
    if (std::min(std::abs(from), std::abs(to)) > kFarthest) continue;
    if (stretch.isCorner || std::abs(from - to) < kAlong * stretch.from.Distance(stretch.to))
      taken.emplace_back(std::minmax(from, to));
  }
  std::ranges::sort(taken);
  for (const auto& [from, to] : taken)
    if (distance > from - kClear) distance = std::max(distance, to + kClear);
  return std::min(distance, kFarthest);
}

struct MovingWall {
  gp_Pln plane;
  gp_XYZ way;
  double move;
};

// What moves the point by these distances along three directions.
gp_XYZ Solve(const std::set<const MovingWall*>& around) {
  const std::vector<const MovingWall*> walls(around.begin(), around.end());
  if (walls.size() != 3) throw Standard_Failure("More than three walls meet in a corner.");
  gp_Mat normals(walls[0]->way, walls[1]->way, walls[2]->way);
  normals.Transpose();
  return normals.Inverted() * gp_XYZ(walls[0]->move, walls[1]->move, walls[2]->move);
}

class MovedTool {
 public:
  MovedTool(const TopoDS_Shape& tool, const TopoDS_Shape& solid, bool outwards, double least) : tool_(tool) {
    TopExp::MapShapesAndAncestors(tool, TopAbs_VERTEX, TopAbs_FACE, atCorners_);
    TopExp::MapShapes(tool, TopAbs_FACE, faces_);
    const std::vector<NearStretch> stretches = ListStretches(solid);
    const double way = outwards ? 1 : -1;
    for (int i = 1; i <= faces_.Extent(); ++i) {
      const gp_Pln plane = BRepAdaptor_Surface(TopoDS::Face(faces_(i)), false).Plane();
      const bool isTurned = plane.Direct() == (faces_(i).Orientation() == TopAbs_REVERSED);
      const gp_XYZ normal = plane.Axis().Direction().XYZ() * (isTurned ? -way : way);
      walls_.push_back({plane, normal, FindClearance(stretches, plane.Location(), normal, least)});
    }
  }
  bool IsAnyMoved() const {
    return std::ranges::any_of(walls_, [](const MovingWall& wall) { return wall.move > 0; });
  }
  TopoDS_Shape Build() { return Rebuild(tool_); }
  const Handle(BRepTools_History) & GetHistory() const { return history_; }

 private:
  TopoDS_Shape Rebuild(const TopoDS_Shape& shape) {
    if (!made_.IsBound(shape)) {
      const TopoDS_Shape like = shape.Oriented(TopAbs_FORWARD);
      const TopoDS_Shape made = Make(like);
      made_.Bind(shape, made);
      if (BRepTools_History::IsSupportedType(shape)) history_->AddModified(like, made);
    }
    return made_(shape).Oriented(shape.Orientation());
  }
  TopoDS_Shape Make(const TopoDS_Shape& shape) {
    const BRep_Builder builder;
    if (shape.ShapeType() == TopAbs_VERTEX) {
      std::set<const MovingWall*> walls;
      for (const TopoDS_Shape& face : atCorners_.FindFromKey(shape))
        walls.insert(&walls_[faces_.FindIndex(face) - 1]);
      TopoDS_Vertex corner;
      builder.MakeVertex(corner, BRep_Tool::Pnt(TopoDS::Vertex(shape)).XYZ() + Solve(walls),
                         Precision::Confusion());
      return corner;
    }
    if (shape.ShapeType() == TopAbs_EDGE) {
      const TopoDS_Edge& edge = TopoDS::Edge(shape);
      return BRepBuilderAPI_MakeEdge(TopoDS::Vertex(Rebuild(TopExp::FirstVertex(edge))),
                                     TopoDS::Vertex(Rebuild(TopExp::LastVertex(edge))))
          .Edge();
    }
    TopoDS_Shape made = shape.EmptyCopied().Located({});
    if (shape.ShapeType() == TopAbs_FACE) {
      const MovingWall& wall = walls_[faces_.FindIndex(shape) - 1];
      TopoDS_Face face;
      builder.MakeFace(face, new Geom_Plane(wall.plane.Translated(wall.way * wall.move)),
                       Precision::Confusion());
      made = face;
    }
    for (TopoDS_Iterator part(shape); part.More(); part.Next()) builder.Add(made, Rebuild(part.Value()));
    made.Closed(shape.Closed());
    return made;
  }

  const TopoDS_Shape tool_;
  TopTools_IndexedDataMapOfShapeListOfShape atCorners_;
  TopTools_IndexedMapOfShape faces_;
  std::vector<MovingWall> walls_;  // in their order
  TopTools_DataMapOfShapeShape made_;
  Handle(BRepTools_History) history_ = new BRepTools_History;
};

}  // namespace

bool HasPlaneWalls(const TopoDS_Shape& solid) {
  TopExp_Explorer face(solid, TopAbs_FACE), edge(solid, TopAbs_EDGE);
  bool hasAll = TopExp_Explorer(solid, TopAbs_SOLID).More();
  for (; hasAll && face.More(); face.Next())
    hasAll = BRepAdaptor_Surface(TopoDS::Face(face.Current()), false).GetType() == GeomAbs_Plane;
  for (; hasAll && edge.More(); edge.Next())
    hasAll = BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).GetType() == GeomAbs_Line;
  return hasAll;
}

Outcome ClearWalls(const TopoDS_Shape& tool, const TopoDS_Shape& solid, bool outwards, double least) {
  MovedTool moved(tool, solid, outwards, least);
  if (!moved.IsAnyMoved()) return {tool, new BRepTools_History};
  return {moved.Build(), moved.GetHistory()};
}

}  // namespace vek::geometry
