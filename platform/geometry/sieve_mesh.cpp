#include "platform/geometry/sieve_mesh.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRep_Builder.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <ElSLib.hxx>
#include <GCPnts_TangentialDeflection.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <unordered_map>

#include "platform/geometry/triangulation.h"

namespace vek::geometry {

namespace {

struct Chords {
  std::vector<gp_Pnt> points;
  std::vector<double> parameters;
};

Chords MakeChords(const TopoDS_Edge& edge, double sag, double angle) {
  const GCPnts_TangentialDeflection made(BRepAdaptor_Curve(edge), angle, sag);
  Chords chords;
  for (int i = 1; i <= made.NbPoints(); ++i) {
    chords.points.push_back(made.Value(i));
    chords.parameters.push_back(made.Parameter(i));
  }
  return chords;
}

// Both faces need the same points on their edge, or there would be gaps between them.
Chords FindChords(const TopoDS_Edge& edge, double sag, double angle) {
  Handle(BRep_CurveRepresentation) finest;
  for (const auto& line : static_cast<const BRep_TEdge*>(edge.TShape().get())->Curves()) {
    if (!line->IsPolygonOnTriangulation() || !line->PolygonOnTriangulation()->HasParameters()) continue;
    if (line->Triangulation()->Deflection() > sag) continue;
    finest = line;
    sag = line->Triangulation()->Deflection();
  }
  if (finest.IsNull()) return MakeChords(edge, sag, angle);
  const gp_Trsf place = (edge.Location() * finest->Location()).Transformation();
  const Handle(Poly_PolygonOnTriangulation) line = finest->PolygonOnTriangulation();
  Chords chords;
  for (int i = 1; i <= line->NbNodes(); ++i) {
    chords.points.push_back(finest->Triangulation()->Node(line->Node(i)).Transformed(place));
    chords.parameters.push_back(line->Parameter(i));
  }
  return chords;
}

class SieveMesh {
 public:
  SieveMesh(const TopoDS_Face& face, double sag, double angle);
  void Store(const TopoDS_Face& face) const;

 private:
  struct Line {
    TopoDS_Edge edge;
    Handle(Poly_PolygonOnTriangulation) chords;
    bool isOutline = true;  // unless the face lies on both sides
  };
  Line MakeLine(const TopoDS_Edge& edge, const Chords& chords);
  int AddPoint(const gp_Pnt& point) {
    points_.push_back(point);
    return static_cast<int>(points_.size());
  }
  std::vector<std::array<int, 3>> FindTriangles(const gp_Pln& plane) const;

  std::vector<gp_Pnt> points_;                       // counted from 1, as the kernel does
  std::unordered_map<TopoDS_TShape*, int> pointAt_;  // of the ends that edges share
  std::vector<Line> lines_;
};

SieveMesh::SieveMesh(const TopoDS_Face& face, double sag, double angle) {
  std::unordered_map<TopoDS_TShape*, std::size_t> known;
  for (TopExp_Explorer each(face, TopAbs_EDGE); each.More(); each.Next()) {
    const TopoDS_Edge edge = TopoDS::Edge(each.Current().Oriented(TopAbs_FORWARD));
    if (const auto [entry, isNew] = known.try_emplace(edge.TShape().get(), lines_.size()); isNew)
      lines_.push_back(MakeLine(edge, FindChords(edge, sag, angle)));
    else
      lines_[entry->second].isOutline = false;
  }
}

SieveMesh::Line SieveMesh::MakeLine(const TopoDS_Edge& edge, const Chords& chords) {
  const int count = static_cast<int>(chords.points.size());
  const Handle(Poly_PolygonOnTriangulation) line = new Poly_PolygonOnTriangulation(count, true);
  auto addEnd = [&](const TopoDS_Vertex& vertex, const gp_Pnt& point) {
    int& known = pointAt_[vertex.TShape().get()];
    return known ? known : known = AddPoint(point);
  };
  for (int i = 1; i <= count; ++i) {
    const gp_Pnt& point = chords.points[i - 1];
    int node = 0;
    if (i == 1)
      node = addEnd(TopExp::FirstVertex(edge), point);
    else if (i == count)
      node = addEnd(TopExp::LastVertex(edge), point);
    else
      node = AddPoint(point);
    line->SetNode(i, node);
    line->SetParameter(i, chords.parameters[i - 1]);
  }
  return {edge, line};
}

std::vector<std::array<int, 3>> SieveMesh::FindTriangles(const gp_Pln& plane) const {
  std::vector<PlanePoint> points;
  for (const gp_Pnt& point : points_) {
    PlanePoint& place = points.emplace_back();
    ElSLib::Parameters(plane, point, place.x, place.y);
  }
  std::vector<Border> borders;
  for (const Line& line : lines_)
    for (int i = 1; i < line.chords->NbNodes(); ++i)
      borders.push_back({line.chords->Node(i) - 1, line.chords->Node(i + 1) - 1, line.isOutline});
  return Triangulate(points, borders);
}

void SieveMesh::Store(const TopoDS_Face& face) const {
  const std::vector<std::array<int, 3>> triangles = FindTriangles(BRepAdaptor_Surface(face, false).Plane());
  if (triangles.empty()) return;
  const Handle(Poly_Triangulation) mesh = new Poly_Triangulation(
      static_cast<int>(points_.size()), static_cast<int>(triangles.size()), /*hasUVNodes=*/false);
  const gp_Trsf intoFace = face.Location().Transformation().Inverted();
  for (int i = 1; i <= mesh->NbNodes(); ++i) mesh->SetNode(i, points_[i - 1].Transformed(intoFace));
  for (int i = 1; i <= mesh->NbTriangles(); ++i) {
    const auto& [a, b, c] = triangles[i - 1];
    mesh->SetTriangle(i, {a + 1, b + 1, c + 1});
  }
  const BRep_Builder builder;
  builder.UpdateFace(face, mesh);
  for (const Line& line : lines_) builder.UpdateEdge(line.edge, line.chords, mesh, face.Location());
}

// What the edges keep of the face's last mesh would be taken for a neighbour's.
void DropMesh(const TopoDS_Face& face) {
  TopLoc_Location place;
  const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
  if (mesh.IsNull()) return;
  const BRep_Builder builder;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    builder.UpdateEdge(TopoDS::Edge(edge.Current()), Handle(Poly_PolygonOnTriangulation)(), mesh,
                       face.Location());
  builder.UpdateFace(face, Handle(Poly_Triangulation)());
}

}  // namespace

bool IsSieve(const TopoDS_Face& face) {
  constexpr int kManyHoles = 100;
  return face.NbChildren() > kManyHoles && BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane;
}

void MeshSieve(const TopoDS_Face& face, double sag, double angle) {
  DropMesh(face);
  SieveMesh(face, sag, angle).Store(face);
}

}  // namespace vek::geometry
