#include "platform/geometry/kernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_Tool.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Iterator.hxx>
#include <unordered_map>
#include <unordered_set>

#include "platform/geometry/body.h"
#include "platform/geometry/curves.h"
#include "platform/geometry/factory.h"
#include "platform/geometry/surfaces.h"
#include "platform/geometry/tessellation.h"

namespace vek::kernel {

gp_Trsf ToKernel(const VekMathTransformation& transformation) {
  VekMathVector x = transformation.GetColumn(1), y = transformation.GetColumn(2),
                z = transformation.GetColumn(3);
  double size = x.Norm();
  auto differs = [&](double value) { return std::abs(value) > 1.0e-5 * size * size; };
  if (size == 0 || differs(x * y) || differs(y * z) || differs(z * x) || differs(y * y - size * size) ||
      differs(z * z - size * size))
    VekThrow(
        new VekGeoObInError("Exact geometry can be moved, turned, mirrored and scaled, but not squeezed."));
  const VekMathVector& t = transformation.GetVector();
  gp_Trsf map;
  map.SetValues(x.GetX(), y.GetX(), z.GetX(), t.GetX(), x.GetY(), y.GetY(), z.GetY(), t.GetY(), x.GetZ(),
                y.GetZ(), z.GetZ(), t.GetZ());
  return map;
}

VekMathTransformation FromKernel(const gp_Trsf& map) {
  auto column = [&](int i) { return VekMathVector(map.Value(1, i), map.Value(2, i), map.Value(3, i)); };
  return {{column(1), column(2), column(3)}, column(4)};
}

// ---- Bodies ----

namespace {

VekGeoCont& ContainerOf(VekGeoFactory* factory) {
  if (!factory) VekZulnull();
  return static_cast<VekGeoCont&>(*factory);
}

// A compound of one thing is that thing.
TopoDS_Shape Unwrapped(const TopoDS_Shape& shape) {
  if (shape.IsNull() || shape.ShapeType() != TopAbs_COMPOUND) return shape;
  TopoDS_Iterator part(shape);
  if (!part.More()) return {};
  TopoDS_Shape first = part.Value();
  part.Next();
  return part.More() ? shape : Unwrapped(first);
}

}  // namespace

TopoDS_Shape ShapeOf(VekBody* body) {
  const TopoDS_Shape* shape = body ? body->InKernel() : nullptr;
  return shape ? *shape : TopoDS_Shape();
}
TopoDS_Shape ShapeOf(VekCell* cell) {
  CellPlace* place = cell ? cell->InKernel() : nullptr;
  return place ? place->shape : TopoDS_Shape();
}

VekBody* CreateBody(VekGeoFactory* factory, const TopoDS_Shape& shape, bool isMarked) {
  TopoDS_Shape inside = Unwrapped(shape);
  // Half a degree: imported faces never meet quite smoothly.
  if (!isMarked && !inside.IsNull()) Run([&] { BRepLib::EncodeRegularity(inside, 0.01); });
  return ContainerOf(factory).Adopt(new geometry::VekCXBody(inside));
}

VekCell* FindCell(VekBody* body, const TopoDS_Shape& part) {
  if (!body || !body->InKernel()) return nullptr;
  return static_cast<geometry::VekCXBody*>(body)->Find(part);
}
VekFace* FindFace(VekBody* body, const TopoDS_Shape& face) {
  VekCell* cell = FindCell(body, face);
  return cell && cell->GetDimension() == 2 ? static_cast<VekFace*>(cell) : nullptr;
}
VekEdge* FindEdge(VekBody* body, const TopoDS_Shape& edge) {
  VekCell* cell = FindCell(body, edge);
  return cell && cell->GetDimension() == 1 ? static_cast<VekEdge*>(cell) : nullptr;
}

void MarkFillet(VekFace* face) {
  CellPlace* place = face ? face->InKernel() : nullptr;
  if (place && place->body) place->body->MarkFillet(place->index);
}

TopoDS_Shape Moved(const TopoDS_Shape& shape, const gp_Trsf& map) {
  if (std::abs(map.ScaleFactor() - 1) < 1.0e-9 && !map.IsNegative()) {
    gp_Trsf rigid = map;
    rigid.SetScaleFactor(1);
    return shape.Moved(rigid);
  }
  return Run([&] { return BRepBuilderAPI_Transform(shape, map, true).Shape(); });
}

TopLoc_Location FindWayTo(const TopoDS_Shape& shape) {
  const TopExp_Explorer vertex(shape, TopAbs_VERTEX);
  if (!vertex.More()) return {};
  const VekMathPoint point = FromKernel(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())));
  const VekMathPoint origin = VekChooseOrigin({point, point});
  if (origin == VekMathPoint()) return {};
  gp_Trsf way;
  way.SetTranslation(ToKernel(origin - VekMathPoint()));
  return way;
}

static std::vector<TopoDS_Face> ListFaces(const TopoDS_Shape& shape) {
  std::vector<TopoDS_Face> faces;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    faces.push_back(TopoDS::Face(face.Current()));
  return faces;
}
static Handle(Poly_Triangulation) GetMesh(const TopoDS_Face& face) {
  TopLoc_Location place;
  return BRep_Tool::Triangulation(face, place);
}
// How far the border of a face lies off the chords of its mesh.
static double MeasureBorder(const TopoDS_Face& face, const Handle(Poly_Triangulation) & mesh) {
  double sag = 0;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    const Handle(Poly_PolygonOnTriangulation) chords =
        BRep_Tool::PolygonOnTriangulation(TopoDS::Edge(edge.Current()), mesh, face.Location());
    if (chords.IsNull() || !chords->HasParameters()) continue;
    const BRepAdaptor_Curve curve(TopoDS::Edge(edge.Current()));
    if (curve.GetType() == GeomAbs_Line) continue;
    for (int i = 1; i < chords->NbNodes(); ++i) {
      const double from = chords->Parameter(i), to = chords->Parameter(i + 1);
      const gp_XYZ middle = (curve.Value(from).XYZ() + curve.Value(to).XYZ()) / 2;
      sag = std::max(sag, (curve.Value((from + to) / 2).XYZ() - middle).Modulus());
    }
  }
  return sag;
}
static void RunMesher(const TopoDS_Shape& shape, const IMeshTools_Parameters& parameters) {
  BRepMesh_IncrementalMesh(shape, parameters);
  // Of a flat face the mesher tells that it is exact, however coarse its border. It came as close as it can.
  for (const TopoDS_Face& face : ListFaces(shape))
    if (const Handle(Poly_Triangulation) mesh = GetMesh(face);
        !mesh.IsNull() && BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane)
      mesh->Deflection(std::min(MeasureBorder(face, mesh), parameters.Deflection));
}
static bool IsMeshed(const TopoDS_Shape& shape, double sag) {
  TopExp_Explorer face(shape, TopAbs_FACE);
  const bool hasFaces = face.More();
  for (; face.More(); face.Next()) {
    const Handle(Poly_Triangulation) mesh = GetMesh(TopoDS::Face(face.Current()));
    if (mesh.IsNull() || mesh->Deflection() > sag) return false;
  }
  return hasFaces;
}

// All faces anew, since neighbours have to share the points on their edge.
static void MeshAsSplines(const TopoDS_Shape& shape, const IMeshTools_Parameters& parameters) {
  BRepBuilderAPI_NurbsConvert splines(shape, true);
  RunMesher(splines.Shape(), parameters);
  if (!IsMeshed(splines.Shape(), VekMathInfinite)) return;  // no better
  BRepTools::Clean(shape);
  const BRep_Builder builder;
  for (const TopoDS_Face& face : ListFaces(shape)) {
    const Handle(Poly_Triangulation) mesh = GetMesh(TopoDS::Face(splines.ModifiedShape(face)));
    if (mesh.IsNull()) continue;
    builder.UpdateFace(face, mesh);
    for (TopExp_Explorer each(face, TopAbs_EDGE); each.More(); each.Next()) {
      const TopoDS_Edge edge = TopoDS::Edge(each.Current());
      const TopoDS_Edge spline = TopoDS::Edge(splines.ModifiedShape(edge));
      const Handle(Poly_PolygonOnTriangulation) points =
          BRep_Tool::PolygonOnTriangulation(spline, mesh, face.Location());
      if (!points.IsNull() && !BRep_Tool::IsClosed(edge, face))
        builder.UpdateEdge(edge, points, mesh, face.Location());
    }
  }
}

// An edge keeps a line on the mesh of each face beside it. Bodies that were cut share edges with the model,
// and leave the meshes of their own faces there when they are let go: each update would add some more.
static void DropMeshesOfLostFaces(const TopoDS_Shape& shape) {
  std::unordered_set<TopoDS_TShape*> edges;
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    edges.insert(edge.Current().TShape().get());
  std::unordered_map<Poly_Triangulation*, int> linesOn;
  auto meshOf = [](const Handle(BRep_CurveRepresentation) & line) {
    return line->IsPolygonOnTriangulation() ? line->Triangulation().get() : nullptr;
  };
  for (TopoDS_TShape* edge : edges)
    for (const auto& line : static_cast<BRep_TEdge*>(edge)->Curves())
      if (Poly_Triangulation* mesh = meshOf(line)) ++linesOn[mesh];
  // Nobody else holds them.
  std::erase_if(linesOn, [](const auto& entry) { return entry.first->GetRefCount() > entry.second; });
  for (TopoDS_TShape* edge : edges) {
    BRep_ListOfCurveRepresentation& lines = static_cast<BRep_TEdge*>(edge)->ChangeCurves();
    for (BRep_ListIteratorOfListOfCurveRepresentation line(lines); line.More() && !linesOn.empty();)
      if (linesOn.count(meshOf(line.Value())))
        lines.Remove(line);
      else
        line.Next();
  }
}

static IMeshTools_Parameters ChooseParameters(double sag, double angle) {
  IMeshTools_Parameters parameters;
  parameters.Deflection = sag;
  parameters.Angle = angle;
  parameters.InParallel = true;
  // On faces with a thousand holes it takes a tenth of the time of the default.
  parameters.MeshAlgo = IMeshTools_MeshAlgoType_Delabella;
  return parameters;
}

void Mesh(const TopoDS_Shape& shape, double sag, double angle) {
  if (IsMeshed(shape, sag)) return;
  DropMeshesOfLostFaces(shape);
  IMeshTools_Parameters parameters = ChooseParameters(sag, angle);
  RunMesher(shape, parameters);
  parameters.MeshAlgo = IMeshTools_MeshAlgoType_Watson;
  bool isComplete = true;
  for (const TopoDS_Face& face : ListFaces(shape)) {
    if (GetMesh(face).IsNull()) RunMesher(face, parameters);
    isComplete &= !GetMesh(face).IsNull();
  }
  // The mesher fails on some cones, as of countersinks, but never on the same surface as a spline.
  if (!isComplete) MeshAsSplines(shape, parameters);
  // On some faces it comes no closer, however often it is asked.
  for (const TopoDS_Face& face : ListFaces(shape))
    if (const Handle(Poly_Triangulation) mesh = GetMesh(face); !mesh.IsNull() && mesh->Deflection() > sag)
      mesh->Deflection(sag);
}

void MeshTogether(const std::vector<TopoDS_Face>& faces, double sag, double angle) {
  TopoDS_Compound all;
  const BRep_Builder builder;
  builder.MakeCompound(all);
  std::unordered_set<TopoDS_TShape*> known;  // equal parts share their faces
  for (const TopoDS_Face& face : faces) {
    const Handle(Poly_Triangulation) mesh = GetMesh(face);
    const bool isMeshed = !mesh.IsNull() && mesh->Deflection() <= sag;
    if (!isMeshed && known.insert(face.TShape().get()).second) builder.Add(all, face);
  }
  if (known.size() < 2) return;
  DropMeshesOfLostFaces(all);
  RunMesher(all, ChooseParameters(sag, angle));
}

// ---- Curves and surfaces ----

VekCurve* CreateCurve(VekGeoFactory* factory, const Handle(Geom_Curve) & curve, double first, double last) {
  VekCurve* made = Run([&] { return geometry::NewCurve(curve, first, last); });
  return factory ? ContainerOf(factory).Adopt(made) : made;
}
VekPCurve* CreatePCurve(VekGeoFactory* factory, const Handle(Geom2d_Curve) & curve, double first, double last,
                        VekSurface* support) {
  return ContainerOf(factory).Adopt(Run([&] { return geometry::NewPCurve(curve, first, last, support); }));
}
VekSurface* CreateSurface(VekGeoFactory* factory, const Handle(Geom_Surface) & surface) {
  return ContainerOf(factory).Adopt(Run([&] { return geometry::NewSurface(surface); }));
}

// ---- Errors ----

void ThrowFailure(const char* sentence, const Standard_Failure& failure) {
  std::string text = sentence;
  if (const char* reason = failure.GetMessageString(); reason && *reason)
    text += std::string(" (") + reason + ")";
  VekError::Throw(new VekTopOpInError(text.c_str()), __FILE__, __LINE__);
  std::abort();
}

}  // namespace vek::kernel
