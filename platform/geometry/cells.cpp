#include "platform/geometry/cells.h"

#include <BOPTools_AlgoTools3D.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomLProp_SLProps.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <IntTools_Context.hxx>
#include <TopExp.hxx>
#include <algorithm>

#include "platform/geometry/curves.h"
#include "platform/geometry/extent.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/smoothness.h"

namespace vek::geometry {

using kernel::FromKernel;
using kernel::ToKernel;

VEK_EXTENSION(VekCXVertex, VekStandalone)
VEK_EXTENSION(VekCXEdge, VekStandalone)
VEK_EXTENSION(VekCXFace, VekStandalone)
VEK_EXTENSION(VekCXVolume, VekStandalone)
VEK_EXTENSION(VekFilletCylinderZul, VekStandalone)
VEK_ANSWERS(VekFilletCylinderZul, VekFilletSurface)
VEK_EXTENSION(VekGenericFilletZul, VekStandalone)
VEK_ANSWERS(VekGenericFilletZul, VekFilletSurface)

VekCell* NewCell(const CellPlace& place) {
  switch (place.shape.ShapeType()) {
    case TopAbs_VERTEX:
      return new VekCXVertex(place);
    case TopAbs_EDGE:
      return new VekCXEdge(place);
    case TopAbs_FACE:
      return new VekCXFace(place);
    default:
      return new VekCXVolume(place);
  }
}

template <class Interface>
void CellOf<Interface>::GetBoundingBox(VekMathBox& box) {
  if (!box_) {
    const Bnd_Box found = kernel::Run([&] { return MeasureClosely(place_.shape); });
    box_ = found.IsVoid() || found.IsOpen()
               ? VekMathBox()
               : VekMathBox(FromKernel(found.CornerMin()), FromKernel(found.CornerMax()));
  }
  box = *box_;
}

namespace {

const TopoDS_Edge& AsEdge(const TopoDS_Shape& shape) {
  return TopoDS::Edge(shape);
}
const TopoDS_Face& AsFace(const TopoDS_Shape& shape) {
  return TopoDS::Face(shape);
}
double SignOf(const TopoDS_Shape& shape) {
  return shape.Orientation() == TopAbs_REVERSED ? -1 : 1;
}

// How the face bends across one of its edges: 1 by the radius, above 0 when it turns towards its normal.
double BendAtEdge(const TopoDS_Edge& edge, const TopoDS_Face& face, double kernelParameter) {
  return kernel::Run([&] {
    double first, last;
    const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face, first, last);
    if (curve.IsNull()) return 0.0;
    gp_Pnt2d uv;
    gp_Vec2d along;
    curve->D1(kernelParameter, uv, along);
    GeomLProp_SLProps surface(BRep_Tool::Surface(face), uv.X(), uv.Y(), 2, 1.0e-7);
    if (!surface.IsCurvatureDefined()) return 0.0;
    const gp_Vec tangent = surface.D1U() * along.X() + surface.D1V() * along.Y();
    const gp_Vec across = gp_Vec(surface.Normal()) ^ tangent;
    gp_Dir strongest, weakest;
    surface.CurvatureDirections(strongest, weakest);
    if (across.SquareMagnitude() < 1.0e-20) return 0.0;
    const double cosine = gp_Dir(across) * strongest;
    const double bend =
        surface.MaxCurvature() * cosine * cosine + surface.MinCurvature() * (1 - cosine * cosine);
    return bend * SignOf(face);
  });
}

// The face's normal at a point of one of its edges; false where the surface has none.
bool NormalAtEdge(const TopoDS_Edge& edge, const TopoDS_Face& face, double kernelParameter, gp_Dir& normal) {
  return kernel::Run([&] {
    double first, last;
    Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face, first, last);
    if (curve.IsNull()) return false;
    gp_Pnt2d uv = curve->Value(kernelParameter);
    gp_Pnt point;
    gp_Vec u, v;
    BRep_Tool::Surface(face)->D1(uv.X(), uv.Y(), point, u, v);
    gp_Vec across = u ^ v;
    if (across.SquareMagnitude() < 1.0e-20) return false;
    normal = SignOf(face) > 0 ? gp_Dir(across) : gp_Dir(across.Reversed());
    return true;
  });
}

double MiddleOf(const TopoDS_Edge& edge) {
  double first, last;
  BRep_Tool::Range(edge, first, last);
  return (first + last) / 2;
}

}  // namespace

static bool IsFree(const TopoDS_Face& face) {
  Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  while (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface))
    surface = trimmed->BasisSurface();
  return Handle(Geom_ElementarySurface)::DownCast(surface).IsNull();
}

bool IsSmooth(const TopoDS_Edge& edge, const TopoDS_Face& face, const TopoDS_Face& other) {
  double first, last;
  BRep_Tool::Range(edge, first, last);
  return RunOn(IsFree(face) || IsFree(other), [&](double share) {
    const double parameter = first + share * (last - first);
    gp_Dir normal, next;
    const bool isKnown =
        NormalAtEdge(edge, face, parameter, normal) && NormalAtEdge(edge, other, parameter, next);
    return isKnown ? normal.Angle(next) : 0;
  });
}

// ---- Vertices ----

HRESULT VekCXVertex::GetMathPoint(VekMathPoint& point) {
  point = FromKernel(BRep_Tool::Pnt(TopoDS::Vertex(place_.shape)));
  return S_OK;
}

VekPoint* VekCXVertex::GetPoint() {
  if (!point_) {
    VekMathPoint point;
    GetMathPoint(point);
    point_ = Keep(new VekPointZul(point));
  }
  return point_;
}

// ---- Edges ----

VekCurve* VekCXEdge::GetCurve() {
  if (!curve_) {
    double first, last;
    Handle(Geom_Curve) curve = BRep_Tool::Curve(AsEdge(place_.shape), first, last);
    if (!curve.IsNull()) curve_ = Keep(NewCurve(curve, first, last));
  }
  return curve_;
}

void VekCXEdge::GetLimits(VekCrvLimits& limits) {
  if (isBound_)
    limits = bound_;
  else if (VekCurve* curve = GetCurve())
    curve->GetLimits(limits);
}

void VekCXEdge::SetCurve(VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end) {
  curve_ = curve;
  bound_ = {start, end};
  isBound_ = true;
}

void VekCXEdge::GetVertices(VekVertex*& start, VekVertex*& end) {
  start = end = nullptr;
  if (!place_.body) return;
  TopoDS_Vertex first, last;
  TopExp::Vertices(AsEdge(place_.shape), first, last);
  start = static_cast<VekVertex*>(place_.body->Find(first));
  end = static_cast<VekVertex*>(place_.body->Find(last));
}

HRESULT VekCXEdge::GetMathPoint(VekMathPoint& point) {
  VekCurve* curve = GetCurve();
  if (!curve) return E_FAIL;
  VekCrvLimits limits;
  GetLimits(limits);
  point = curve->EvalPoint(limits.GetParam(0.5));
  return S_OK;
}

HRESULT VekCXEdge::GetPointAndNormal(const VekCrvParam& parameter, VekMathPoint& point,
                                     VekMathVector& normal) {
  VekCurve* curve = GetCurve();
  if (!curve || !place_.body || isBound_) return E_FAIL;
  gp_Dir found;
  for (int face : place_.body->Above(place_.index))
    if (NormalAtEdge(AsEdge(place_.shape), AsFace(place_.body->ShapeAt(face)),
                     parameter / curve->InKernel().scale, found)) {
      point = curve->EvalPoint(parameter);
      normal = FromKernel(found);
      return S_OK;
    }
  return E_FAIL;
}

// ---- Faces ----

VekCXFace::~VekCXFace() {
  if (fillet_) fillet_->LoseFace();
}

VekSurface* VekCXFace::GetSurface(short* orientation) {
  if (orientation) *orientation = static_cast<short>(SignOf(place_.shape));
  if (surface_) return surface_;
  Handle(Geom_Surface) surface = BRep_Tool::Surface(AsFace(place_.shape));
  VekSurLimits limits;
  GetSurLimits(limits);
  bool canBeFillet =
      !surface->IsKind(STANDARD_TYPE(Geom_Plane)) && !surface->IsKind(STANDARD_TYPE(Geom_SphericalSurface));
  auto asFillet = [&](auto* made) {
    made->SetLimits(limits);
    fillet_ = made;
    surface_ = Keep(made);
  };
  if (!canBeFillet || !place_.body || !place_.body->IsFillet(place_.index))
    surface_ = Keep(NewSurface(surface, limits));
  else if (surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)))
    asFillet(new VekFilletCylinderZul(surface, this));
  else
    asFillet(new VekGenericFilletZul(surface, this));
  return surface_;
}

void VekCXFace::GetSurLimits(VekSurLimits& limits) {
  if (!limits_) {
    double umin, umax, vmin, vmax;
    kernel::Run([&] { BRepTools::UVBounds(AsFace(place_.shape), umin, umax, vmin, vmax); });
    limits_ = {{umin, vmin}, {umax, vmax}};
  }
  limits = *limits_;
}

VekPlane* VekCXFace::GetPlane() {
  VekSurface* surface = GetSurface(nullptr);
  return surface->IsPlane() ? static_cast<VekPlane*>(surface) : nullptr;
}

static std::optional<VekSurParam> FindInside(const TopoDS_Face& face) {
  gp_Pnt point;
  gp_Pnt2d inside;
  Handle(IntTools_Context) context = new IntTools_Context;
  const int problem =
      kernel::Run([&] { return BOPTools_AlgoTools3D::PointInFace(face, point, inside, context); });
  return problem == 0 ? std::optional<VekSurParam>(FromKernel(inside)) : std::nullopt;
}

void VekCXFace::GetInteriorParam(VekSurParam& parameter) {
  if (!inside_) inside_ = FindInside(AsFace(place_.shape));
  if (!inside_) {  // a sliver: no line of the search met its inside
    VekSurLimits limits;
    GetSurLimits(limits);
    inside_ = limits.GetParam(0.5, 0.5);
  }
  parameter = *inside_;
}

HRESULT VekCXFace::GetNormalInside(VekMathVector& normal) {
  VekSurParam inside;
  GetInteriorParam(inside);
  normal = GetSurface(nullptr)->EvalNormal(inside) * SignOf(place_.shape);
  return normal.SquareNorm() > 0.5 ? S_OK : E_FAIL;
}

short VekCXFace::GetSideOf(VekCell* volume) {
  if (!place_.body || !volume || !volume->BelongsTo(place_.body)) return 0;
  // The face is oriented as the first volume sees it; a second one lies on its other side.
  const std::vector<int>& volumes = place_.body->Above(place_.index);
  auto found = std::find(volumes.begin(), volumes.end(), volume->InKernel()->index);
  if (found == volumes.end()) return 0;
  return found == volumes.begin() ? -1 : 1;
}

void VekCXFace::GetEdges(VekListPtrVekEdge& edges) {
  if (!place_.body) return;
  for (int edge : place_.body->Below(place_.index))
    edges.Append(static_cast<VekEdge*>(place_.body->CellAt(edge)));
}

// ---- Fillets ----

std::vector<int> FindFilletNeighbours(VekCXBody& body, int index, bool alongLongSides) {
  const TopoDS_Face& face = AsFace(body.ShapeAt(index));
  struct Side {
    double length;
    int edge, neighbour;
  };
  std::vector<Side> sides;
  for (int edge : body.Below(index)) {
    const std::vector<int>& faces = body.Above(edge);
    if (faces.size() != 2) continue;  // a seam, or the rim of a skin
    const double length = kernel::Run(
        [&] { return GCPnts_AbscissaPoint::Length(BRepAdaptor_Curve(AsEdge(body.ShapeAt(edge))), 1.0e-3); });
    sides.push_back({length, edge, faces[0] == index ? faces[1] : faces[0]});
  }
  std::stable_sort(sides.begin(), sides.end(),
                   [](const Side& a, const Side& b) { return a.length > b.length; });
  std::vector<int> neighbours;
  std::vector<gp_Dir> normals;
  for (const Side& side : sides) {
    const TopoDS_Edge& edge = AsEdge(body.ShapeAt(side.edge));
    gp_Dir normal;
    bool isSmooth = BRep_Tool::Continuity(edge, face, AsFace(body.ShapeAt(side.neighbour))) >= GeomAbs_G1 &&
                    NormalAtEdge(edge, face, MiddleOf(edge), normal);
    if (!isSmooth && alongLongSides) return {};
    if (!isSmooth || (!neighbours.empty() && neighbours[0] == side.neighbour)) continue;
    neighbours.push_back(side.neighbour);
    normals.push_back(normal);
    if (neighbours.size() == 2) break;
  }
  if (neighbours.size() < 2) return {};
  // The end of a slot turns half round, and a smooth joint hardly at all.
  double turn = normals[0].Angle(normals[1]);
  return turn > VekPI / 12 && turn < VekPI * 11 / 12 ? neighbours : std::vector<int>();
}

int FilletSupports::GetNbSupports() {
  if (!GetSupport(0)) return 0;
  return GetSupport(1) ? 2 : 1;
}

VekGeometry* FilletSupports::GetSupport(int position) {
  if (!face_ || position < 0 || position > 1) return nullptr;
  CellPlace* place = face_->InKernel();
  if (!place->body) return nullptr;
  std::vector<int> neighbours = FindFilletNeighbours(*place->body, place->index, false);
  return position < static_cast<int>(neighbours.size())
             ? place->body->CellAt(neighbours[position])->GetGeometry()
             : nullptr;
}

}  // namespace vek::geometry

// ---- Services ----

int VekPGMTopTools::GetBoundedDomains(VekFace* face, VekBody* body, int) {
  if (!face || !body || !face->BelongsTo(body)) return 0;
  VekListPtrVekCell volumes;
  body->GetNeighbours(face, 3, volumes);
  return volumes.Size() ? face->GetSideOf(volumes[1]) : 0;
}

bool VekPGMTopTools::IsSmooth(VekEdge* edge, VekBody* body) {
  VekListPtrVekCell faces;
  return body && body->GetNeighbours(edge, 2, faces) == 2 &&
         vek::geometry::IsSmooth(vek::kernel::EdgeOf(edge), TopoDS::Face(faces[1]->InKernel()->shape),
                                 TopoDS::Face(faces[2]->InKernel()->shape));
}

double VekPGMTopTools::GetCurvatureStep(VekEdge* edge, VekBody* body, VekSoftwareConfiguration*,
                                        double tolerance) {
  if (!edge) return 0;
  if (!body) body = edge->InKernel()->body;
  VekListPtrVekCell faces;
  if (!body || !edge->BelongsTo(body) || body->GetNeighbours(edge, 2, faces) != 2) return 0;
  TopoDS_Edge shape = TopoDS::Edge(edge->InKernel()->shape);
  gp_Dir normals[2];
  for (int i = 0; i < 2; ++i)
    if (!vek::geometry::NormalAtEdge(shape, TopoDS::Face(faces[i + 1]->InKernel()->shape),
                                     vek::geometry::MiddleOf(shape), normals[i]))
      return 0;
  auto bend = [&](int i) {
    return vek::geometry::BendAtEdge(shape, TopoDS::Face(faces[i]->InKernel()->shape),
                                     vek::geometry::MiddleOf(shape));
  };
  const double step = std::max(normals[0].Angle(normals[1]), std::abs(bend(1) - bend(2)));
  return step > tolerance ? step : 0;
}

VekEdge* GetCommonEdge(VekFace* a, VekFace* b, VekIContainer*) {
  if (!a || !b) return nullptr;
  VekListPtrVekEdge first, second;
  a->GetEdges(first);
  b->GetEdges(second);
  for (VekEdge* edge : first)
    if (second.Locate(edge)) return edge;
  return nullptr;
}

VekSurface_var VekGetSurfaceOf(VekBaseUnknown* element) {
  const VekINameOfFace_var name = element;
  const VekFace_var face = name ? name->GetFace() : VekFace_var(element);
  if (!face) return name ? VekSurface_var() : VekSurface_var(element);
  return face->GetSurface()->GetBasicSurface();
}
int VekFGetType(VekBaseUnknown* element) {
  const VekSurface_var surface = VekGetSurfaceOf(element);
  return surface && surface->IsATypeOf(VekKindCylinder) ? 33 : 0;
}

VekListPtrVekFace ListFacesBeside(VekFace* face) {
  VekListPtrVekCell cells;
  const vek::kernel::CellPlace* place = face ? face->InKernel() : nullptr;
  if (place && place->body) place->body->GetNeighbours(face, 2, cells);
  VekListPtrVekFace faces;
  for (const VekFace_var beside : cells)
    if (beside) faces.Append(beside);
  return faces;
}

VekFace* FindFaceBehind(VekFace* face, VekEdge* edge) {
  VekBody* body = face && edge ? face->InKernel()->body : nullptr;
  VekListPtrVekCell cells;
  if (!body || body->GetNeighbours(edge, 2, cells) != 2) return nullptr;
  return dynamic_cast<VekFace*>(cells[1] == face ? cells[2] : cells[1]);
}

VekFace* FindContinuation(VekFace* face, VekEdge* edge) {
  VekFace* next = FindFaceBehind(face, edge);
  return next && VekPGMTopTools::IsSmooth(edge, face->InKernel()->body) ? next : nullptr;
}
