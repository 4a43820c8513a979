/*
 * Turns the fillet faces of one body into wires, kept in a new body made in the same factory. Run
 * sorts the faces and hands those worth a line to ComputeFace, which either draws along the middle
 * of the fillet or rebuilds the sharp edge from tangent planes, then projects it or takes it as it
 * is. Whatever is drawn ends in AddWires, which keeps faces_ parallel to the edges of the result.
 * GetProjectionInfo reads that pairing, so it comes after Run. Helper curves and bodies live in
 * the factory too and are removed once used.
 */
#include "preprocessing/fillet_processor.h"

#include <algorithm>
#include <cmath>

#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "preprocessing/fillet_report.h"
#include "preprocessing/software_configuration.h"
#include "startup/switches.h"
#include "startup/traces.h"

using Configuration = VekOwned<VekSoftwareConfiguration>;

static double ToRadians(double degrees) {
  return degrees * VekPI / 180;
}
// Between 0 and a right angle.
static double GetAngle(const VekMathDirection& a, const VekMathDirection& b) {
  // Opposite directions count as the same: 120 degrees comes out as 60. Rounding can push the
  // product of two unit directions slightly above 1, where acos would give no number, hence the
  // cap.
  return std::acos(std::min(std::abs(a * b), 1.0));
}

// The surface of a fillet by its own directions: along the edge that was rounded, and across it from one
// support to the other. Both run from 0 to 1.
struct VekDrwFilletBodyProcessor::Spine {
  VekSurface* surface;
  VekSurLimits limits;
  bool runsAlongU;

  VekSurParam At(double along, double across) const {
    // With runsAlongU, At(0, 0.5) is the start of U and the middle of V; otherwise it is the
    // middle of U and the start of V.
    return runsAlongU ? limits.GetParam(along, across) : limits.GetParam(across, along);
  }
  VekMathPoint Point(double along, double across) const { return surface->EvalPoint(At(along, across)); }
};

// The factory comes from the body and the result from the factory, so the members must stay
// declared in that order. A null body leaves both null, and Run then gives E_FAIL.
VekDrwFilletBodyProcessor::VekDrwFilletBodyProcessor(const VekBody_var& body, const FilletOptions& options)
    : body_(body),
      options_(options),
      factory_(body ? body->GetContainer() : nullptr),
      result_(factory_ ? factory_->CreateBody() : nullptr) {}

HRESULT VekDrwFilletBodyProcessor::Run() {
  if (!result_) return E_FAIL;
  VekListPtrVekFace faces;
  body_->GetCells(2, faces);
  std::vector<VekFace*> fillets;
  for (VekFace* face : faces)
    if (VekDftGenModelToolbox::IsAFilletSurface(face->GetSurface()))
      (IsFilletToRepresent(face) ? fillets : rejected_).push_back(face);
  // The try covers one face at a time, so an error in the geometry costs one fillet its line and
  // the rest are still drawn.
  for (VekFace* face : fillets) try {
      ComputeFace(face);
    } catch (const VekErrorPtr<VekError>&) {
      failed_.push_back(face);
      Trace::GEN_DRW_FILLET.TraPut(options_.mode == VekFilletSymbolic
                                       ? ">>ComputeIsoPareAndSplitEdge() : Erreur ! Face #tag = "
                                       : ">>FILLETK1Topo : Erreur Projection  ! Face #tag = ");
      Trace::GEN_DRW_FILLET.TraPutLN(int(face->GetPersistentTag()));
    }
  if (Switch::DRW_FILLET_DEBUG) WriteHptReport(body_, result_, {faces_, rejected_, failed_});
  // S_OK means that there were fillets to represent, even if each of them ended in failed_ or
  // rejected_ while being drawn.
  return fillets.empty() ? S_FALSE : S_OK;
}

// Position is the sole link between the two lists. AddWires filled faces_ from the same listing of
// edges, so the result body must not change in between.
VekHandle<VekDrwFilletFaceProv> VekDrwFilletBodyProcessor::GetProjectionInfo() const {
  VekListPtrVekFace faces;
  VekListPtrVekEdge edges;
  for (VekFace* face : faces_) faces.Append(face);
  if (result_) result_->GetCells(1, edges);
  return new VekDrwFilletFaceProv(faces, edges);
}

// ---- Which fillets ----

// Of two fillets that meet at a sharp edge, the small one that closes a corner has no edge of its own.
bool VekDrwFilletBodyProcessor::IsFilletToRepresent(VekFace* face) const {
  // Doubt speaks for the fillet: once past the check for a sphere, only a face with exactly three
  // neighbours is examined, and an intersection that fails or finds nothing does not drop it.
  VekSurface* surface = face->GetSurface();
  VekSurface* basic = surface->GetBasicSurface();
  if (!basic || VekSphere_var(basic)) return false;
  VekListPtrVekCell neighbours;
  if (body_->GetNeighbours(face, 2, neighbours) != 3) return true;
  if (VekGenericFillet_var(basic)) return true;
  const double tangent = 100 * VekDftGenEScaleServices::GetNewDftGenTolerance(2, VekAngleTolerance, face);
  for (VekCell* cell : neighbours) try {
      VekSurface* other = VekFace_var(cell)->GetSurface();
      if (!other->IsATypeOf(VekKindFillet) || VekGenericFillet_var(other->GetBasicSurface())) continue;
      const Configuration configuration(GetGenSoftwareConfiguration());
      // The middle of the first curve where the two surfaces meet is the place to compare their
      // normals. An angle beyond the tolerance there means a sharp meeting, and this face gets no
      // line.
      VekOwned<VekSurfaceIntersection> meeting(
          VekPGMCreateIntersection(factory_, configuration.get(), surface, other));
      if (!meeting) continue;
      meeting->Run();
      const VekCurve_var common = meeting->GetNbCurves() ? meeting->GetCurve(1) : nullptr;
      if (!common) continue;
      VekCrvLimits limits;
      common->GetLimits(limits);
      const VekMathPoint middle = common->EvalPoint(limits.GetParam(0.5));
      // The middle point is a value of its own, so the helper curve can leave the factory before
      // the normals are compared.
      common->remove(1);
      VekSurParam here, there;
      if (surface->GetParam(middle, here) && other->GetParam(middle, there) &&
          GetAngle(surface->EvalNormal(here), other->EvalNormal(there)) > tangent)
        return false;
    } catch (const VekErrorPtr<VekError>&) {
      // this one tells nothing
    }
  return true;
}

// The sharp edge between planes that stand upright in the view falls on the outline of one of them.
bool VekDrwFilletBodyProcessor::IsFilletSeenEdgeOn(VekFace* face) const {
  const VekFilletSurface_var fillet = face->GetSurface();
  if (!options_.sight || !fillet) return false;
  const double tolerance =
      ToRadians(VekDftGenEScaleServices::GetNewDftGenTolerance(2, VekAngleTolerance, face));
  const double upright = VekPI / 2 - tolerance;
  // Supports are counted by kind, and by whether their normal or axis lies across the sight
  // (uprights) or along it (ends). Supports that are neither plane nor cylinder count nowhere.
  int planes = 0, axes = 0, uprights = 0, ends = 0;
  for (int i = 0; i < fillet->GetNbSupports(); ++i) {
    const VekSurface_var support = fillet->GetSupport(i);
    VekMathDirection direction;
    if (const VekPlane_var plane = support) {
      VekMathPlane flat;
      plane->GetMathPlane(flat);
      direction = flat.GetNormal();
      ++planes;
    } else if (const VekCylinder_var cylinder = support) {
      direction = cylinder->GetAxisDirection();
      ++axes;
    } else {
      continue;
    }
    const double angle = GetAngle(*options_.sight, direction);
    // GetAngle stops at a right angle, so one comparison covers both sides of it. A sight of (0,
    // 0, 1) and a plane with normal (1, 0, 0) give a product of 0 and so 90 degrees: the plane is
    // seen edge-on.
    uprights += angle >= upright;
    ends += angle <= tolerance;
  }
  if (axes == 0) return planes && uprights;
  // A cylinder with a plane needs both directions to agree: both across the sight, or both along
  // it, as when the plane is seen face-on and the cylinder as a circle.
  return axes == 1 && planes == 1 && (uprights == 2 || ends == 2);
}

// ---- One fillet ----

static bool AreSmooth(const VekListPtrVekCell& faces, const VekMathPoint& at) {
  // Expects two faces, in a list that counts from 1. GetAngle ignores the sense of a normal, so
  // surfaces with opposite normals still pass as smooth. A point that cannot be placed on a
  // surface counts as not smooth.
  VekMathDirection normals[2];
  for (int i = 0; i < 2; ++i) {
    VekSurface* surface = VekFace_var(faces[i + 1])->GetSurface();
    VekSurParam parameter;
    if (!surface->GetParam(at, parameter)) return false;
    normals[i] = surface->EvalNormal(parameter);
  }
  return GetAngle(normals[0], normals[1]) < ToRadians(1);
}

// The long sides of a fillet join its supports smoothly.
static bool RunsAlongU(VekFace* face, VekBody* body) {
  // A cylinder is settled without measuring: it runs along V. Elsewhere the longest smooth edge
  // between two faces decides, and U stays the answer if there is none.
  if (face->GetSurface()->IsATypeOf(VekKindCylinder)) return false;
  VekListPtrVekEdge edges;
  face->GetEdges(edges);
  VekSurLimits limits;
  face->GetSurLimits(limits);
  double longest = 0;
  bool runsAlongU = true;
  for (VekEdge* edge : edges) {
    VekListPtrVekCell faces;
    VekCurve* curve = edge->GetCurve();
    if (!curve || body->GetNeighbours(edge, 2, faces) != 2) continue;
    VekCrvLimits range;
    edge->GetLimits(range);
    if (!AreSmooth(faces, curve->EvalPoint(range.GetParam(0.5)))) continue;
    VekOwned<VekMassProperties1D> properties(VekPGMCreateMassProperties1D(nullptr, curve));
    const double length = std::abs(properties->GetLength(range.GetStart(), range.GetEnd()));
    VekSurParam a, b;
    // Measured between a quarter and three quarters of the edge: the ends of a closed edge are one
    // point and would show no change.
    if (length <= longest || !face->GetSurface()->GetParam(curve->EvalPoint(range.GetParam(0.25)), a) ||
        !face->GetSurface()->GetParam(curve->EvalPoint(range.GetParam(0.75)), b))
      continue;
    const VekSurParam whole = limits.GetHigh();
    longest = length;
    // Each change is set against the full range of the face, so that U and V can be compared. With
    // U from 0 to 6 and V from 0 to 2, a change of 3 in U and 0.2 in V gives 0.5 against 0.1: the
    // fillet runs along U.
    runsAlongU = std::abs(a.GetU() - b.GetU()) / (whole.GetU() - limits.GetLow().GetU()) >
                 std::abs(a.GetV() - b.GetV()) / (whole.GetV() - limits.GetLow().GetV());
  }
  return runsAlongU;
}

// The spans leave a gap: 5199999 samples finely, 5200000 to 6417999 do not, and 6418000 does
// again.
static bool SamplesRingsFinely(int version) {
  return (version >= 5026000 && version < 5200000) || version >= 6418000;
}

void VekDrwFilletBodyProcessor::ComputeFace(VekFace* face) {
  constexpr int kFine = 40;
  Spine spine{face->GetSurface(), {}, RunsAlongU(face, body_)};
  face->GetSurLimits(spine.limits);
  if (options_.mode == VekFilletSymbolic) return DrawMiddleLine(face, spine);
  if (options_.mode == VekFilletOriginalEdges) {
    VekListPtrVekCell volumes;
    body_->GetNeighbours(face, 3, volumes);
    // A face without a neighbouring volume has no side to test and goes on.
    if (volumes.Size() && face->GetSideOf(volumes[1]) != -1) return rejected_.push_back(face);
  }
  if (options_.mode == VekFilletProjectedOriginalEdges && options_.leavesOutEdgeOn &&
      IsFilletSeenEdgeOn(face))
    return failed_.push_back(face);
  if (spine.surface->IsATypeOf(VekKindTorus) && SamplesRingsFinely(options_.version)) intervals_ = kFine;
  const VekCurve_var edge = FindOriginalEdge(spine);
  if (!edge) return failed_.push_back(face);
  VekCrvLimits limits;
  edge->GetLimits(limits);
  // In a hollow the sharp edge lies within the material: it shows on the fillet that hides it.
  const VekMathVector toEdge = edge->EvalPoint(limits.GetParam(0.5)) - spine.Point(0.5, 0.5);
  short orientation = 1;
  face->GetSurface(&orientation);
  // The orientation turns the normal of the surface into that of the face. If it points up and the
  // sharp edge lies 2 above the middle of the fillet, the product is 2 and this is no hollow; 2
  // below gives -2 and it is one.
  const bool isHollow = toEdge * spine.surface->EvalNormal(spine.At(0.5, 0.5)) * orientation < 0;
  if (options_.mode == VekFilletOriginalEdges && !isHollow)
    AddCurve(edge, limits, face);
  else
    Project(edge, face);
  edge->remove(1);
}

// ---- Its middle line ----

void VekDrwFilletBodyProcessor::DrawMiddleLine(VekFace* face, const Spine& spine) {
  const Configuration configuration(GetGenSoftwareConfiguration());
  VekTopData data(configuration.get());
  // The line spans the parameter range of the face, which can reach past its outline or across a
  // hole. Hence the split by the face below, whose outside pieces are not drawn.
  const VekPLine_var line = factory_->CreatePLine(spine.At(0, 0.5), spine.At(1, 0.5), spine.surface);
  VekCrvLimits limits;
  line->GetLimits(limits);
  VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(factory_, &data, line, limits));
  wire->Run();
  const VekBody_var whole = wire->GetResult();
  VekListPtrVekEdge edges;
  whole->GetCells(1, edges);
  VekOwned<VekIPGMTopologicalOperator> splitter(VekPGMCreateTopologicalOperator(factory_, &data));
  int count = 0;
  VekEdge** array = nullptr;
  short* codes = nullptr;
  splitter->SplitEdgeByFace(edges[1], face, count, array, codes);
  // These free the two arrays only; the edges themselves are removed from the factory one by one
  // in the loop.
  const std::unique_ptr<VekEdge*[]> pieces(array);
  const std::unique_ptr<short[]> sides(codes);
  for (int i = 0; i < count; ++i) {
    constexpr short kOutside = 1;
    VekCurve* curve = pieces[i]->GetCurve();
    if (sides[i] != kOutside && curve) {
      pieces[i]->GetLimits(limits);
      // MoveOff reads the limits of the curve, so they are first narrowed to those of this piece.
      curve->SetLimits(limits);
      const VekCurve_var moved = MoveOff(curve, face);
      moved->GetLimits(limits);
      AddCurve(moved, limits, face);
      moved->remove(1);
    }
    factory_->Remove(pieces[i], 1);
  }
  whole->remove(0);
  line->remove(0);
}

// On the face itself it would be as hidden as visible.
VekCurve* VekDrwFilletBodyProcessor::MoveOff(VekCurve* piece, VekFace* face) {
  constexpr double kOffset = 0.05;
  short orientation = 1;
  VekSurface* surface = face->GetSurface(&orientation);
  VekListPtrVekCell volumes;
  body_->GetNeighbours(face, 3, volumes);
  // The sign leads away from the volume: a side of -1 with an orientation of 1 gives 0.05 along
  // the surface normal, a side of 1 gives -0.05. Without a volume the line stays on the face.
  const double outwards = volumes.Size() ? -kOffset * face->GetSideOf(volumes[1]) * orientation : 0;
  VekCrvLimits limits;
  piece->GetLimits(limits);
  auto move = [&](double at) {
    const VekMathPoint point = piece->EvalPoint(limits.GetParam(at));
    VekSurParam parameter;
    surface->GetParam(point, parameter);
    return point + surface->EvalNormal(parameter) * outwards;
  };
  // On a cylinder the middle line is straight and its two ends are enough; elsewhere 41 points are
  // joined by a curve. The caller has to remove whichever is returned.
  if (surface->IsATypeOf(VekKindCylinder)) return factory_->CreateLine(move(0), move(1));
  constexpr int kIntervals = 40;
  VekMathSetOfPointsND points(3, kIntervals + 1);
  for (int i = 0; i <= kIntervals; ++i) {
    const VekMathPoint point = move(double(i) / kIntervals);
    const double xyz[] = {point.GetX(), point.GetY(), point.GetZ()};
    points.AddPoint(xyz);
  }
  return factory_->CreateCurveThroughPoints(points);
}

// ---- The sharp edge that it replaced ----

// Older versions looked for the center of the rounding, and left out where they found none.
static bool HasCircle(const VekMathPoint& a, const VekMathPoint& middle, const VekMathPoint& b) {
  // Only the success of the search counts; center and radius are dropped. Three points in one line
  // have no circle through them.
  constexpr int kEach[] = {0, 1, 2};
  constexpr double kFit = 0.01;
  VekMathSetOfPointsND points(3, 3);
  for (const VekMathPoint& point : {a, middle, b}) {
    const double xyz[] = {point.GetX(), point.GetY(), point.GetZ()};
    points.AddPoint(xyz);
  }
  VekMathPoint center;
  double radius = 0;
  return SUCCEEDED(points.FindCircle(kEach, kFit, 0, VekGetDefaultTolerance(), center, radius));
}

// It passes where the tangent planes at both ends of a cross-section meet the plane of the section.
std::optional<VekMathPoint> VekDrwFilletBodyProcessor::FindOriginalEdgePoint(const Spine& spine,
                                                                             double along) const {
  constexpr double kNearlyParallel = 15;
  constexpr int kWithoutCenters = 5020000;
  const VekMathPoint a = spine.Point(along, 0), b = spine.Point(along, 1), middle = spine.Point(along, 0.5);
  const VekMathVector atA = spine.surface->EvalNormal(spine.At(along, 0)),
                      atB = spine.surface->EvalNormal(spine.At(along, 1));
  if (options_.version < kWithoutCenters && !HasCircle(a, middle, b)) return std::nullopt;
  // The angle is folded, so normals that point nearly against each other are turned down here as
  // well. The other modes rely on the checks further down.
  if (options_.mode == VekFilletOriginalEdges && GetAngle(atA, atB) <= ToRadians(kNearlyParallel))
    return std::nullopt;
  // The first is the normal of the plane through the three points, the second the direction in
  // which the tangent planes meet. The first shrinks to zero when the points fall into a line.
  const VekMathVector section = (b - a) ^ (middle - a), edge = atA ^ atB;
  if (section.Norm() <= factory_->GetResolution()) return std::nullopt;
  const double volume = edge * section;
  const double least =
      std::sin(ToRadians(VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance)));
  // Divided by both lengths, the volume is the sine of the angle between the edge and the plane of
  // the section. A tiny one would throw the point far away; parallel normals make both sides 0,
  // which the comparison catches too, before the division.
  if (std::abs(volume) <= least * edge.Norm() * section.Norm()) return std::nullopt;
  // Seen from the first end, whose planes pass through the origin then.
  return a + (section ^ atA) * ((b - a) * atB / volume);
}

// Null when no usable edge comes out; otherwise the caller removes the curve.
VekCurve* VekDrwFilletBodyProcessor::FindOriginalEdge(const Spine& spine) {
  if (spine.surface->IsATypeOf(VekKindCylinder)) {
    const auto start = FindOriginalEdgePoint(spine, 0), end = FindOriginalEdgePoint(spine, 1);
    const double shortest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
    return start && end && start->DistanceTo(*end) > shortest ? factory_->CreateLine(*start, *end) : nullptr;
  }
  constexpr int kFewest = 5;
  VekMathSetOfPointsND points(3, intervals_ + 1);
  // Cross-sections without a point are passed over. With 10 intervals there are 11 sections, of
  // which six may fail.
  for (int i = 0; i <= intervals_; ++i)
    if (const auto point = FindOriginalEdgePoint(spine, double(i) / intervals_)) {
      const double xyz[] = {point->GetX(), point->GetY(), point->GetZ()};
      points.AddPoint(xyz);
    }
  // This comes before the count, so an edge that shrinks to one spot gives no curve.
  points.RemoveCoincidentPoints(VekDftGenEScaleServices::GetNewDftGenTolerance(2, VekLengthTolerance));
  return points.GetNbPoints() >= kFewest ? factory_->CreateCurveThroughPoints(points) : nullptr;
}

// ---- The result ----

void VekDrwFilletBodyProcessor::Project(VekCurve* edge, VekFace* face) {
  const Configuration configuration(GetGenSoftwareConfiguration());
  VekTopData data(configuration.get());
  VekOwned<VekPGMOperator> wire(VekPGMCreateTopWire(factory_, &data, 1, &edge));
  VekListPtrVekFace faces;
  faces.Append(face);
  VekOwned<VekPGMOperator> shell(VekPGMDynCreateShellBody(factory_, &data, faces));
  wire->Run();
  shell->Run();
  const VekBody_var from = wire->GetResult(), onto = shell->GetResult();
  VekOwned<VekPGMOperator> projection(
      VekZulCreateTopProject(factory_, &data, from, onto, options_.sight.value_or(VekMathDirection())));
  projection->Run();
  // A projection without a result adds nothing. AddWires disposes of the projected body, so only
  // the two inputs are left to remove here.
  if (const VekBody_var lines = projection->GetResult()) AddWires(*lines, face);
  from->remove(0);
  onto->remove(0);
}

void VekDrwFilletBodyProcessor::AddCurve(VekCurve* curve, const VekCrvLimits& limits, VekFace* face) {
  const Configuration configuration(GetGenSoftwareConfiguration());
  VekTopData data(configuration.get());
  VekOwned<VekPGMOperator> wire(VekPGMCreateTopWire(factory_, &data, 1, &curve, &limits));
  wire->Run();
  AddWires(*wire->GetResult(), face);
}

// Faces and edges stay in step.
void VekDrwFilletBodyProcessor::AddWires(VekBody& wires, VekFace* face) {
  // Domains count from 1. Those of dimension 0 are lone points and have no edge to pair with a
  // face.
  for (int i = 1; i <= wires.GetNbDomains(); ++i)
    if (VekDomain* domain = wires.GetDomain(i); domain->GetDimension() > 0) result_->AddDomain(domain);
  VekListPtrVekEdge edges;
  result_->GetCells(1, edges);
  // Growing fills just the new places: with 3 edges before and 2 added, the last two of 5 hold
  // this face. It relies on the body listing new edges after the old ones.
  faces_.resize(edges.Size(), face);
  // The wires are used up here; callers must not touch them afterwards.
  wires.remove(0);
}
