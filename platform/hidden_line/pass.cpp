#include "platform/hidden_line/pass.h"

#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Wire.hxx>
#include <new>

namespace vek::hlr {

// ---- Faces ----

FaceOfPass::FaceOfPass(VekBody* body, const VekMathTransformation& placement, VekFace* face)
    : face(face), placement(placement) {
  TopoDS_Face cell = kernel::FaceOf(face);
  TopoDS_Wire outer = BRepTools::OuterWire(cell);
  std::vector<TopoDS_Wire> wires;
  if (!outer.IsNull()) wires.push_back(outer);
  for (TopoDS_Iterator wire(cell); wire.More(); wire.Next())
    if (wire.Value().ShapeType() == TopAbs_WIRE && !wire.Value().IsSame(outer))
      wires.push_back(TopoDS::Wire(wire.Value()));
  for (const TopoDS_Wire& wire : wires) {
    loops.emplace_back();
    for (BRepTools_WireExplorer edge(wire, cell); edge.More(); edge.Next()) AddCoedge(body, edge.Current());
  }
}

void FaceOfPass::AddCoedge(VekBody* body, const TopoDS_Edge& cell) {
  VekEdge* edge = kernel::FindEdge(body, cell);
  if (!edge || BRep_Tool::Degenerated(cell)) return;
  VekHLRCoedge coedge;
  VekCrvLimits limits;
  edge->GetLimits(limits);
  coedge.curve_ = edge->GetCurve();
  if (!placement.IsIdentity()) {
    // Where the body stands in the view; no factory needs to know of it.
    coedge.curve_ = static_cast<VekCurve*>(coedge.curve_->Copy());
    coedge.curve_->Transform(placement);
  }
  coedge.start_ = limits.GetStart();
  coedge.end_ = limits.GetEnd();
  coedge.orientation_ = cell.Orientation() == TopAbs_REVERSED ? -1 : 1;
  loops.back().coedges_.push_back(std::move(coedge));
}

HRESULT FaceOfPass::GetNormal(double a, double b, VekMathVector& normal) const {
  VekSurLimits limits;
  face->GetSurLimits(limits);
  if (limits.IsUnset()) return E_FAIL;
  normal = placement * face->GetSurface()->EvalNormal(limits.GetParam(a, b));
  normal.Normalize();
  return S_OK;
}

int FaceOfPass::GetOrientation() const {
  short orientation = 1;
  face->GetSurface(&orientation);
  return orientation;
}

// ---- Bodies ----

static Vec ToVec(const VekMathCoordinates& p) {
  return {p.GetX(), p.GetY(), p.GetZ()};
}

void Pass::SetView(const VekMathPoint& origin, const VekMathVector& toEye, const VekMathVector& up) {
  VekMathVector right = (up ^ toEye).Normalized();
  engine_->SetView(ToVec(origin), ToVec(right), ToVec((toEye ^ right).Normalized()));
}

int Pass::Add(VekBaseUnknown* object, const VekMathTransformation* placement) {
  VekBody_var exact = object;
  if (!exact) return 0;
  VekMathTransformation place = placement ? *placement : VekMathTransformation();
  TopoDS_Shape shape = kernel::ShapeOf(exact);
  if (shape.IsNull()) return 0;
  int number = engine_->Add(shape, kernel::ToKernel(place));
  bodies_.push_back({object, exact, place, {}});
  return number;
}

VekBaseUnknown* Pass::GetBody(int number) const {
  return number >= 1 && number <= static_cast<int>(bodies_.size()) ? bodies_[number - 1].object.Get()
                                                                   : nullptr;
}

void Pass::Reset() {
  Release();
  bodies_.clear();
  engine_->Clear();
}

// ---- Result ----

void Pass::Compute() {
  Release();
  if (listsFacesOnly) return;
  try {
    kernel::Run("Hidden lines cannot be computed", [&] { result_ = &engine_->Compute(marksCovered); });
  } catch (const NotComputable& failure) {
    VekThrow(new VekTopOpInError(failure.what()));
  } catch (const std::bad_alloc&) {
    VekThrow(new VekMathInNoMoreMemory());
  }
  browser_ = std::make_unique<VekHLRResultBrowser>(*this);
}

void Pass::Release() {
  browser_.reset();
  result_ = nullptr;
  for (Body& body : bodies_) body.faces.clear();
}

VekHLRFace* Pass::GetFace(Body& body, VekFace* cell) {
  std::unique_ptr<FaceOfPass>& face = body.faces[cell];
  if (!face) face = std::make_unique<FaceOfPass>(body.exact, body.placement, cell);
  return &face->answer;
}

std::vector<VekHLRFace*> Pass::ListFaces() {
  std::vector<VekHLRFace*> faces;
  for (Body& body : bodies_) {
    VekListPtrVekFace cells;
    body.exact->GetCells(2, cells);
    for (VekFace* cell : cells) faces.push_back(GetFace(body, cell));
  }
  return faces;
}

std::vector<VekHLRFace*> Pass::GetFaces(const Stretch& stretch) {
  const Shape& shape = engine_->GetShape(stretch.body);
  Body& body = bodies_[stretch.body - 1];
  TopLoc_Location location = kernel::ShapeOf(body.exact).Location();
  std::vector<VekHLRFace*> faces;
  auto add = [&](int position) {
    VekHLRFace* face =
        GetFace(body, kernel::FindFace(body.exact, shape.GetFaceCell(position).Moved(location)));
    if (std::find(faces.begin(), faces.end(), face) == faces.end()) faces.push_back(face);
  };
  if (stretch.edge < 0) {
    add(stretch.face);
  } else {
    const Edge& edge = shape.GetEdges()[stretch.edge];
    for (int i = 0; i < edge.useCount; ++i) add(shape.GetUses(edge)[i].face);
  }
  return faces;
}

VekEdge* Pass::GetEdge(const Stretch& stretch) const {
  if (stretch.edge < 0) return nullptr;
  VekBody* body = bodies_[stretch.body - 1].exact;
  const TopoDS_Shape& cell = engine_->GetShape(stretch.body).GetEdgeCell(stretch.edge);
  return kernel::FindEdge(body, cell.Moved(kernel::ShapeOf(body).Location()));
}

}  // namespace vek::hlr
