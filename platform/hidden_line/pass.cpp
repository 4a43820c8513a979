#include "platform/hidden_line/pass.h"

#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Line.hxx>
#include <Precision.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Lin.hxx>
#include <new>
#include <set>

#include "platform/hidden_line/mesh_shape.h"
#include "platform/polyhedral/body.h"
#include "platform/polyhedral/operators.h"
#include "platform/visualisation/representations.h"

namespace vek::hlr {

// ---- Faces ----

FaceOfPass::FaceOfPass(VekBody* body, const VekMathTransformation& placement, VekFace* face)
    : face(face), placement(placement), body_(body) {}

std::vector<VekHLRLoop>& FaceOfPass::GetLoops() {
  if (loops_.empty()) kernel::Run([&] { face ? ReadLoops() : ReadPolyLoops(); });
  return loops_;
}

void FaceOfPass::ReadLoops() {
  TopoDS_Face cell = kernel::FaceOf(face);
  TopoDS_Wire outer = BRepTools::OuterWire(cell);
  std::vector<TopoDS_Wire> wires;
  if (!outer.IsNull()) wires.push_back(outer);
  for (TopoDS_Iterator wire(cell); wire.More(); wire.Next())
    if (wire.Value().ShapeType() == TopAbs_WIRE && !wire.Value().IsSame(outer))
      wires.push_back(TopoDS::Wire(wire.Value()));
  for (const TopoDS_Wire& wire : wires) {
    loops_.emplace_back();
    for (BRepTools_WireExplorer edge(wire, cell); edge.More(); edge.Next()) AddCoedge(edge.Current());
  }
}

void FaceOfPass::AddCoedge(const TopoDS_Edge& cell) {
  VekEdge* edge = kernel::FindEdge(body_, cell);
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
  loops_.back().coedges_.push_back(std::move(coedge));
}

FaceOfPass::FaceOfPass(VekPolyBody* body, const VekMathTransformation& placement, VekPolyFace* face)
    : polyFace(face), placement(placement), polyBody_(body) {
  for (const VekPolyTriangle& triangle : face->GetTriangles()) {
    auto corner = [&](int i) { return placement * body->GetPoints()[triangle[i]]; };
    polyNormal_ += (corner(1) - corner(0)) ^ (corner(2) - corner(0));
  }
}

// Sides that a triangle shares with no other one of the face run round it, each loop from point to point.
void FaceOfPass::ReadPolyLoops() {
  std::set<std::pair<int, int>> sides;
  for (const VekPolyTriangle& triangle : polyFace->GetTriangles())
    for (int i = 0; i < 3; ++i) {
      int from = triangle[i], to = triangle[(i + 1) % 3];
      if (!sides.erase({to, from})) sides.insert({from, to});
    }
  double largest = 0;
  while (!sides.empty()) {
    VekHLRLoop loop;
    VekMathVector area;
    const VekMathPoint start = placement * polyBody_->GetPoints()[sides.begin()->first];
    VekMathPoint from = start;
    for (auto side = sides.begin(); side != sides.end();) {
      int end = side->second;
      sides.erase(side);
      VekMathPoint to = placement * polyBody_->GetPoints()[end];
      if (from.DistanceTo(to) > Precision::Confusion()) {
        loop.coedges_.push_back(MakeStraightCoedge(from, to));
        area += (from - start) ^ (to - start);
        from = to;
      }
      side = sides.lower_bound({end, 0});
      if (side != sides.end() && side->first != end) break;
    }
    if (loop.coedges_.empty()) continue;
    loops_.push_back(std::move(loop));
    if (double size = std::abs(area * polyNormal_); size > largest) {
      largest = size;
      std::swap(loops_.front(), loops_.back());
    }
  }
}

VekHLRCoedge FaceOfPass::MakeStraightCoedge(const VekMathPoint& from, const VekMathPoint& to) {
  VekHLRCoedge coedge;
  gp_Lin line(kernel::ToKernel(from), gp_Dir(kernel::ToKernel(to - from)));
  coedge.end_ = from.DistanceTo(to);
  coedge.curve_ = kernel::CreateCurve(nullptr, new Geom_Line(line), 0, coedge.end_);
  return coedge;
}

HRESULT FaceOfPass::GetNormal(double a, double b, VekMathVector& normal) const {
  if (polyFace) {
    normal = polyNormal_.Normalized();
    return S_OK;
  }
  VekSurLimits limits;
  face->GetSurLimits(limits);
  if (limits.IsUnset()) return E_FAIL;
  normal = placement * face->GetSurface()->EvalNormal(limits.GetParam(a, b));
  normal.Normalize();
  return S_OK;
}

int FaceOfPass::GetOrientation() const {
  short orientation = 1;
  if (face) face->GetSurface(&orientation);
  return orientation;
}

// ---- Bodies ----

void Pass::SetView(const VekMathPoint& origin, const VekMathVector& toEye, const VekMathVector& up) {
  VekMathVector right = (up ^ toEye).Normalized();
  engine_->SetView(ToVec(origin), ToVec(right), ToVec((toEye ^ right).Normalized()));
}

// Everything below a representation as one body, with a reference for the caller.
static VekPolyBody* ReadRepresentation(Vek3DRep& rep) {
  VekPolyBody* whole = VekPolyBody::CreateNative();
  bool isClosed = true;
  Vek3DRepHierarchyIterator nodes(&rep);
  while (VekRep* node = nodes.Next()) {
    VekPolyBody* part = nullptr;
    VekPolyDiagnosis* diagnosis = nullptr;
    VekPolyBodyRepAdapter().Run(dynamic_cast<Vek3DRep*>(node), part, diagnosis);
    std::unique_ptr<VekPolyDiagnosis> unread(diagnosis);
    if (!part) continue;
    int first = static_cast<int>(whole->GetPoints().size());
    for (const VekMathPoint& point : part->GetPoints())
      whole->AddPoint(nodes.GetMatrix() ? *nodes.GetMatrix() * point : point);
    for (int i = 0; i < part->GetNbFaces(); ++i) {
      std::vector<VekPolyTriangle> triangles = part->GetFace(i)->GetTriangles();
      for (VekPolyTriangle& triangle : triangles)
        for (int& corner : triangle) corner += first;
      whole->AddFace(std::move(triangles), part->GetSupport(part->GetFace(i)));
    }
    for (int i = 0; i < part->GetNbEdges(); ++i) {
      if (part->GetEdge(i)->HasIncidentFaces()) continue;
      std::vector<int> points = part->GetEdge(i)->GetPoints();
      for (int& point : points) point += first;
      whole->AddWire(std::move(points));
    }
    isClosed = isClosed && part->GetDomainDimension() == 3;
    part->Release();
  }
  whole->SetDomainDimension(isClosed && whole->GetNbFaces() > 0 ? 3 : 2);
  return whole;
}

int Pass::Add(VekBaseUnknown* object, const VekMathTransformation* placement) {
  if (VekIPolyBodyHolder_var holder = object) return Add(holder->GetPolyBody(), placement, object);
  if (auto* rep = dynamic_cast<Vek3DRep*>(object)) {
    VekPolyBody* body = ReadRepresentation(*rep);
    int number = Add(body, placement, object);
    body->Release();
    return number;
  }
  VekBody_var exact = object;
  TopoDS_Shape shape = kernel::ShapeOf(exact);
  if (shape.IsNull()) return 0;
  VekMathTransformation place = placement ? *placement : VekMathTransformation();
  int number = engine_->Add(shape, kernel::ToKernel(place));
  bodies_.push_back({object, exact, nullptr, place, {}});
  return number;
}

int Pass::Add(VekPolyBody* body, const VekMathTransformation* placement, VekBaseUnknown* object) {
  if (!body) return 0;
  // One body in many places is read once.
  std::shared_ptr<VekPolyBody> mesh;
  for (std::size_t i = 0; i < bodies_.size() && !mesh; ++i)
    if (bodies_[i].mesh.get() == body) mesh = bodies_[i].mesh;
  if (!mesh) {
    body->AddRef();
    mesh.reset(body, [](VekPolyBody* held) { held->Release(); });
  }
  std::shared_ptr<const Shape>& shape = meshShapes_[body];
  if (!shape) shape = MakeMeshShape(*body);
  VekMathTransformation place = placement ? *placement : VekMathTransformation();
  int number = engine_->Add(shape, kernel::ToKernel(place));
  bodies_.push_back({object, nullptr, mesh, place, {}});
  return number;
}

VekBaseUnknown* Pass::GetBody(int number) const {
  return number >= 1 && number <= static_cast<int>(bodies_.size()) ? bodies_[number - 1].object.Get()
                                                                   : nullptr;
}

void Pass::Reset() {
  Release();
  bodies_.clear();
  meshShapes_.clear();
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

std::optional<bool> Pass::IsCovered(const VekMathPoint& point) const {
  const Region::Place place = engine_->IsCovered(ToVec(point));
  if (place == Region::kBorder) return std::nullopt;
  return place == Region::kInside;
}

template <class Cell>
VekHLRFace* Pass::GetFace(Body& body, Cell* cell) {
  std::unique_ptr<FaceOfPass>& face = body.faces[cell];
  if (!face) {
    if constexpr (std::is_same_v<Cell, VekFace>)
      face = std::make_unique<FaceOfPass>(body.exact, body.placement, cell);
    else
      face = std::make_unique<FaceOfPass>(body.mesh.get(), body.placement, cell);
  }
  return &face->answer;
}

std::vector<VekHLRFace*> Pass::ListFaces() {
  std::vector<VekHLRFace*> faces;
  for (Body& body : bodies_) {
    VekListPtrVekFace cells;
    if (body.exact) body.exact->GetCells(2, cells);
    for (VekFace* cell : cells) faces.push_back(GetFace(body, cell));
    for (int i = 0; body.mesh && i < body.mesh->GetNbFaces(); ++i)
      faces.push_back(GetFace(body, body.mesh->GetFace(i)));
  }
  return faces;
}

std::vector<VekHLRFace*> Pass::GetFaces(const Stretch& stretch) {
  const Shape& shape = engine_->GetShape(stretch.body);
  Body& body = bodies_[stretch.body - 1];
  std::vector<VekHLRFace*> faces;
  auto add = [&](int position) {
    VekHLRFace* face =
        body.mesh ? GetFace(body, body.mesh->GetFace(position))
                  : GetFace(body, kernel::FindFace(body.exact, InBody(body, shape.GetFaceCell(position))));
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

// The engine knows the body's shape where it was made, the body where it stands.
TopoDS_Shape Pass::InBody(const Body& body, const TopoDS_Shape& cell) {
  return cell.Moved(kernel::ShapeOf(body.exact).Location());
}

VekEdge* Pass::GetEdge(const Stretch& stretch) const {
  const Body& body = bodies_[stretch.body - 1];
  if (stretch.edge < 0 || !body.exact) return nullptr;
  return kernel::FindEdge(body.exact,
                          InBody(body, engine_->GetShape(stretch.body).GetEdgeCell(stretch.edge)));
}

VekPolyEdge* Pass::GetPolyEdge(const Stretch& stretch) const {
  const Body& body = bodies_[stretch.body - 1];
  return body.mesh && stretch.edge >= 0 ? body.mesh->GetEdge(stretch.edge) : nullptr;
}
VekPolyFace* Pass::GetPolyFace(const Stretch& stretch) const {
  const Body& body = bodies_[stretch.body - 1];
  return body.mesh && stretch.edge < 0 ? body.mesh->GetFace(stretch.face) : nullptr;
}

}  // namespace vek::hlr
