// The meshes of exact shapes: made by the kernel, except where it fails.
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Message_ProgressIndicator.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <atomic>
#include <functional>
#include <unordered_map>
#include <unordered_set>

#include "platform/geometry/kernel.h"
#include "platform/geometry/sieve_mesh.h"

namespace vek::kernel {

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
// Of a flat face the mesher tells that it is exact, however coarse its border. From others it may stay
// further away than asked, however often one asks. It came as close as it can.
static void SetSag(const TopoDS_Face& face, double asked) {
  const Handle(Poly_Triangulation) mesh = GetMesh(face);
  if (mesh.IsNull()) return;
  const bool isFlat = BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane;
  mesh->Deflection(std::min(isFlat ? MeasureBorder(face, mesh) : mesh->Deflection(), asked));
}

// It counts steps instead of time: the same model always gets the same mesh.
class Patience : public Message_ProgressIndicator {
 public:
  explicit Patience(long steps) : steps_(steps) {}
  Standard_Boolean UserBreak() override { return --steps_ < 0; }
  bool IsLost() const { return steps_ < 0; }

 private:
  void Show(const Message_ProgressScope&, Standard_Boolean) override {}
  std::atomic<long> steps_;
};

// False when it takes more steps than that: then nothing is meshed.
static bool TryMesher(const TopoDS_Shape& shape, const IMeshTools_Parameters& parameters, long steps) {
  const Handle(Patience) patience = new Patience(steps);
  BRepMesh_IncrementalMesh(shape, parameters, patience->Start());
  if (patience->IsLost()) BRepTools::Clean(shape);
  return !patience->IsLost();
}

// Where a face twists abruptly or crosses itself, the mesher finds ever more places to refine, each in more
// time than the last: for minutes. Such a face gets a rough mesh, of triangles fifty times as long as the
// sag. One of them seldom comes alone, so each leaves less patience for the next.
static void MeshOneByOne(const std::vector<TopoDS_Face>& faces, const IMeshTools_Parameters& parameters) {
  IMeshTools_Parameters rough = parameters;
  rough.MinSize = 50 * parameters.Deflection;
  long steps = 15000;
  for (const TopoDS_Face& face : faces) {
    if (TryMesher(face, parameters, steps)) continue;
    BRepMesh_IncrementalMesh(face, rough);
    steps /= 2;
  }
}

// The mesher tells both sides of a cone's seam apart by where their lines begin. They have no ends: one that
// leans, be it by a rounding error, begins far beside the face, and is taken for the other. The lines stay as
// they are: mirrored bodies share them, and are meshed at the same time.
static void GiveEndsToSeams(const TopoDS_Shape& shape) {
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    for (const auto& seam : static_cast<BRep_TEdge*>(edge.Current().TShape().get())->Curves()) {
      if (!seam->IsCurveOnClosedSurface()) continue;
      if (GeomAdaptor_Surface(seam->Surface()).GetType() != GeomAbs_Cone) continue;
      double first, last;
      Handle(BRep_GCurve)::DownCast(seam)->Range(first, last);
      auto trim = [&](const Handle(Geom2d_Curve) & side) -> Handle(Geom2d_Curve) {
        const auto line = Handle(Geom2d_Line)::DownCast(side);
        const bool leans = !line.IsNull() && line->Direction().X() != 0;
        return leans && first < last ? new Geom2d_TrimmedCurve(line, first, last) : side;
      };
      seam->PCurve(trim(seam->PCurve()));
      seam->PCurve2(trim(seam->PCurve2()));
    }
}

static void RunMesher(const TopoDS_Shape& shape, const IMeshTools_Parameters& parameters) {
  constexpr long kMostSteps = 50000, kMoreForEachFace = 2000;
  const std::vector<TopoDS_Face> faces = ListFaces(shape);
  GiveEndsToSeams(shape);
  if (!TryMesher(shape, parameters, kMostSteps + kMoreForEachFace * static_cast<long>(faces.size())))
    MeshOneByOne(faces, parameters);
  for (const TopoDS_Face& face : faces) SetSag(face, parameters.Deflection);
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

// Both ends of a prism may be one face in two places. Where it has its mesh already, the mesher fits the
// sides to one of them only.
static void DropMeshesOfRepeatedFaces(const TopoDS_Shape& shape) {
  std::unordered_set<TopoDS_TShape*> known;
  for (const TopoDS_Face& face : ListFaces(shape))
    if (!known.insert(face.TShape().get()).second && !GetMesh(face).IsNull()) BRepTools::Clean(face);
}

static IMeshTools_Parameters ChooseParameters(double sag, double angle) {
  IMeshTools_Parameters parameters;
  parameters.Deflection = sag;
  parameters.Angle = angle;
  parameters.InParallel = true;
  // On faces with many holes it takes a tenth of the time of the default.
  parameters.MeshAlgo = IMeshTools_MeshAlgoType_Delabella;
  return parameters;
}

// Of damaged faces the kernel's ways of looking at them may throw: they stay without mesh.
static void MeshByOurselves(const TopoDS_Face& face, const IMeshTools_Parameters& parameters) {
  try {
    geometry::MeshSieve(face, parameters.Deflection, parameters.Angle);
    SetSag(face, parameters.Deflection);
  } catch (const Standard_Failure&) {
  }
}

// The mesher fails on some faces, even large flat ones. Its older algorithm may manage these.
static void MeshFaces(const TopoDS_Shape& shape, IMeshTools_Parameters parameters) {
  RunMesher(shape, parameters);
  parameters.MeshAlgo = IMeshTools_MeshAlgoType_Watson;
  for (const TopoDS_Face& face : ListFaces(shape)) {
    if (GetMesh(face).IsNull()) RunMesher(face, parameters);
    if (GetMesh(face).IsNull()) MeshByOurselves(face, parameters);
  }
}

// Once its neighbours have their meshes.
static void MeshSieve(const TopoDS_Face& face, const IMeshTools_Parameters& parameters) {
  MeshByOurselves(face, parameters);
  if (GetMesh(face).IsNull()) MeshFaces(face, parameters);
}

static TopoDS_Compound Collect(const std::vector<TopoDS_Face>& faces) {
  TopoDS_Compound all;
  const BRep_Builder builder;
  builder.MakeCompound(all);
  for (const TopoDS_Face& face : faces) builder.Add(all, face);
  return all;
}

void Mesh(const TopoDS_Shape& shape, double sag, double angle) {
  if (IsMeshed(shape, sag)) return;
  DropMeshesOfLostFaces(shape);
  DropMeshesOfRepeatedFaces(shape);
  const IMeshTools_Parameters parameters = ChooseParameters(sag, angle);
  std::vector<TopoDS_Face> faces = ListFaces(shape);
  const auto sieves = std::partition(faces.begin(), faces.end(), std::not_fn(geometry::IsSieve));
  if (sieves == faces.end()) return MeshFaces(shape, parameters);
  MeshFaces(Collect({faces.begin(), sieves}), parameters);
  for (auto face = sieves; face != faces.end(); ++face) MeshSieve(*face, parameters);
}

void MeshTogether(const std::vector<TopoDS_Face>& faces, double sag, double angle) {
  std::vector<TopoDS_Face> open;
  std::unordered_set<TopoDS_TShape*> known;  // equal parts share their faces
  for (const TopoDS_Face& face : faces) {
    const Handle(Poly_Triangulation) mesh = GetMesh(face);
    const bool isMeshed = !mesh.IsNull() && mesh->Deflection() <= sag;
    if (!isMeshed && !geometry::IsSieve(face) && known.insert(face.TShape().get()).second)
      open.push_back(face);
  }
  if (open.size() < 2) return;
  const TopoDS_Compound all = Collect(open);
  DropMeshesOfLostFaces(all);
  RunMesher(all, ChooseParameters(sag, angle));
}

}  // namespace vek::kernel
