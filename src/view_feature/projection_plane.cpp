// Where a view looks from, and where its geometry lies on the sheet relative to the view's origin.
#include "interfaces/view_feature.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/knowledge/knowledge.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/events.h"
#include "startup/switches.h"
#include "view_feature/gen_version.h"
#include "view_feature/gener_spec.h"
#include "view_spec/axis_system.h"

// Handles the plane that a view looks from, the axis system that may fix its origin, and the
// vector between the view's origin and its geometry. SetProjectionPlane takes the origin from the
// axis system if there is one, and moves free annotations so that they keep their place in space.
// GetViewVector2D uses that plane and the box of the view itself, if it is a detail, or of the
// last view in its chain of positioning references. Where those give no answer, it returns the
// vector stored by SetViewVector2D. The version of the generation decides which rule applies.
VEK_EXTENSION(VekGenerSpecAdapter, VekStandalone, VekNull)

// ---- The plane ----

static VekMathVector ToVector(const double triple[3]) {
  return {triple[0], triple[1], triple[2]};
}
static VekMathVector UnitOrX(const VekMathVector& vector) {
  // A vector of length zero cannot be normalized, so X takes its place.
  return vector.Norm() > 0 ? vector.Normalized() : VekMathVector(1, 0, 0);
}

VekMathPlane VekGenerSpecAdapter::GetProjectionPlane() {
  double origin[3] = {}, u[3] = {}, v[3] = {};
  VekISketch_var(GetImpl(0))->GetAbsoluteAxis(origin, u, v);
  return {VekMathPoint() + ToVector(origin), UnitOrX(ToVector(u)), UnitOrX(ToVector(v))};
}

// Those that keep their place in 3D: they are tied to no element.
static VekListValVekBaseUnknown_var ListFreeAnnotations(const VekIView_var& view) {
  VekListValVekBaseUnknown_var tied, free;
  if (view) view->GetAnnotations(tied, free);
  return free;
}

static void MoveAnnotations(const VekListValVekBaseUnknown_var& annotations,
                            const VekDftGenCoordConvertor& before, const VekDftGenCoordConvertor& after) {
  // Each position goes from the old plane into space and from there onto the new one. If the
  // origin moves by 10 along the first direction, a note at 30 comes to 20, at equal scale. An
  // annotation whose conversion fails stays where it is.
  for (const VekIDrwAnnotation_var annotation : annotations) {
    double x = 0, y = 0;
    VekMathPoint space;
    VekMathPoint2D point;
    if (SUCCEEDED(annotation->GetPosition(x, y)) &&
        SUCCEEDED(before.ViewToSpace(VekMathPoint2D(x, y), space)) &&
        SUCCEEDED(after.SpaceToView(space, point)))
      annotation->SetPosition(point.GetX(), point.GetY());
  }
}

void VekGenerSpecAdapter::SetProjectionPlane(const VekMathPlane& plane) {
  VekISketch_var sketch = GetImpl(0);
  double origin[3] = {plane.GetOrigin().GetX(), plane.GetOrigin().GetY(), plane.GetOrigin().GetZ()};
  // Without an axis system the call fails before it writes, and the origin of the given plane
  // stands.
  GetAxisSystemOrigin(&origin[0], &origin[1], &origin[2]);  // an axis system fixes the origin

  double oldOrigin[3] = {}, oldU[3] = {}, oldV[3] = {};
  sketch->GetAbsoluteAxis(oldOrigin, oldU, oldV);
  double length = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, sketch);
  double angle = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance, sketch);
  bool moved = false;
  // Compared by coordinate, not by distance: with a tolerance of 0.1, a shift of 0.08 in both X
  // and Y does not count as a move.
  for (int i = 0; i < 3; ++i) moved |= std::abs(origin[i] - oldOrigin[i]) > length;
  const VekMathVector &first = plane.GetFirstDirection(), &second = plane.GetSecondDirection();
  // A plane that is the same within tolerance writes nothing, so neither the sketch nor the
  // annotations are touched.
  if (!moved && ToVector(oldU).GetAngleTo(first) <= angle && ToVector(oldV).GetAngleTo(second) <= angle)
    return;

  const double u[3] = {first.GetX(), first.GetY(), first.GetZ()};
  const double v[3] = {second.GetX(), second.GetY(), second.GetZ()};
  // Only annotations make the two convertors necessary; without them the new axis is simply
  // written.
  const VekListValVekBaseUnknown_var annotations = ListFreeAnnotations(sketch);
  if (!annotations.Size()) {
    sketch->SetAbsoluteAxis(origin, u, v);
    return;
  }
  // Has to be made before the axis is changed, since it stands for the old plane in the
  // conversion.
  const VekDftGenCoordConvertor before(sketch);
  sketch->SetAbsoluteAxis(origin, u, v);
  MoveAnnotations(annotations, before, VekDftGenCoordConvertor(sketch));
}

HRESULT VekGenerSpecAdapter::GetAxisSystemOrigin(double* x, double* y, double* z) {
  VekIDftAxisSysteme_var axisSystem;
  if (FAILED(GetAxisSystem(VekIDftAxisSysteme::ClassId(), axisSystem.ReceiveAny())) || !axisSystem)
    return E_FAIL;
  return axisSystem->GetOrigin(x, y, z);
}

// ---- Axis system ----

static constexpr char kAxisSystem[] = "AxisSysteme";

HRESULT VekGenerSpec::GetAxisSystem(const IID& iid, void** axisSystem) {
  VekISpecObject_var found = OfView().GetFeature(kAxisSystem);
  return found ? found->QueryInterface(iid, axisSystem) : E_FAIL;
}
static HRESULT AddAxisSystem(const VekISpecObject_var& view, const VekISpecObject_var& axisSystem) {
  // The creation is announced only after the view has taken the axis system.
  if (HRESULT rc = GiveAxisSystem(view, axisSystem); FAILED(rc)) return rc;
  VekDibVisuEventsToolbox::DispatchCreate(axisSystem, view);
  return S_OK;
}
HRESULT VekGenerSpec::CopyAxisSystem(VekBaseUnknown* axisSystem) {
  VekISpecObject_var source = axisSystem;
  if (!source) return E_FAIL;
  const HRESULT rc =
      AddAxisSystem(View(), InstanciateForCopy(source, "", nullptr, VekISpecObject::ClassName()));
  // Passing the current plane back is not idle: SetProjectionPlane replaces its origin by that of
  // the new axis system, and moves the free annotations with it.
  if (SUCCEEDED(rc)) SetProjectionPlane(GetProjectionPlane());  // whose origin it is from now on
  return rc;
}
HRESULT VekGenerSpec::GetAxisSystemLink(VekIDftLinkableObject** element) {
  VekIDftAxisSysteme_var axisSystem = OfView().GetFeature(kAxisSystem);
  return axisSystem ? axisSystem->GetAxisLink(element) : E_FAIL;
}
HRESULT VekGenerSpec::SetAxisSystemLink(VekIDftLinkableObject* element) {
  if (!element) return E_INVALIDARG;
  // Tested before anything is created, so an unsuitable element leaves no new axis system behind.
  if (!MayLeadToAxes(*element)) return E_FAIL;
  if (!OfView().GetFeature(kAxisSystem)) {
    VekIDrwFactory_var factory = View()->GetFeatContainer();
    VekISpecObject_var made;
    if (!factory || FAILED(factory->CreateAxisSystem(VekISpecObject::ClassId(), made.ReceiveAny())) ||
        FAILED(AddAxisSystem(View(), made)))
      return E_FAIL;
  }
  // Looked up again, because the one from before may have been missing and was added just now.
  VekIDftAxisSysteme_var axisSystem = OfView().GetFeature(kAxisSystem);
  return axisSystem ? axisSystem->SetAxisLink(element) : E_FAIL;
}

// ---- The vector from the view's origin to its geometry ----

namespace {

// The version from which views are placed in this way or that.
constexpr int kPlacedByBox = 6213000, kPlacedByAxisSystem = 5020002;

bool IsIsolated(const VekFields& view) {
  return view.GetBoolean("GenViewIsolated");
}

VekIHlrView_var GenerationOf(VekBaseUnknown* view) {
  return VekFields(view).GetFeature("HlrViewattr");
}

bool IsDetailView(const VekIGenerSpec_var& spec) {
  VekIDetail_var detail = spec->GetDetail();
  // A view that only clips has a detail object as well, but does not count as a detail view.
  return detail && detail->IsClipping() != S_OK;
}

// The view on whose make-up this one's is positioned; null when it is free.
VekIView_var NextReference(const VekIView_var& view) {
  constexpr int kNotSet = -1;
  VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view), reference;
  VekICkeRelation_var relation;
  if (!makeUp || FAILED(makeUp->GetPositionReference(reference.Receive(), relation.Receive())) ||
      !reference || !relation)
    return nullptr;
  int algorithm = kNotSet;
  // S_FALSE means that no algorithm is stored, which is kept apart from a stored 0.
  if (VekDftGenerativeModelToolbox::GetDrwAlgoPosOnMakeUp(makeUp, algorithm) == S_FALSE) algorithm = kNotSet;
  // A relation in state 0 is followed only with algorithm 0, or with none stored while the switch
  // has a text. Algorithm 1 in state 0 makes the view free.
  bool follows = relation->GetState() != 0 || algorithm == 0 ||
                 (algorithm == kNotSet && !Switch::DRW_OLD_POSITIONING.Text().empty());
  return follows ? reference->GetView() : VekIView_var();
}

// The last view of the chain. Views that are positioned on each other in a ring end it, too.
VekIView_var PositioningReference(const VekIView_var& view) {
  // The view itself is the first element, so a chain of length 1 means that there is no reference.
  VekListValVekIView_var chain = {view};
  while (VekIView_var next = NextReference(chain[chain.Size()])) {
    // A view that refers to itself is returned as its own reference, unlike a free view, which
    // gives null.
    if (next->IsEqual(view) && chain.Size() == 1) {
      VekSysLogAbend("View referencing to itself");
      return view;
    }
    // Stops the endless walk round a ring. If A refers to B, B to C and C to B again, the chain is
    // A, B, C and the answer for A is C.
    if (chain.Locate(next)) break;
    chain.Append(next);
  }
  return chain.Size() > 1 ? chain[chain.Size()] : VekIView_var();
}

// The point in space that lies in the middle of a view's frame.
VekMathPoint MiddleOf(const VekIView_var& view, const VekMathBox& shown) {
  // An empty box has no centre; the origin of space is used instead.
  const VekMathPoint center = shown.IsEmpty() ? VekMathPoint() : shown.GetCenter();
  VekIGenerSpec_var spec = view;
  VekMathBox2D box;
  VekIHlrView_var feature = GenerationOf(view);
  if (!IsDetailView(spec) || !feature || FAILED(feature->GetBox2D(&box)) || box.IsEmpty()) return center;
  // A detail shows a part of what its box holds.
  const VekMathPlane plane = spec->GetProjectionPlane();
  const VekMathVector normal = plane.GetNormal();
  // The box gives the place within the plane, the centre of the 3D box the depth along the normal.
  // With the plane at the origin along X and Y, a box from 0 to 10 and 0 to 4 and a centre at
  // depth 7 give (5, 2, 7).
  return plane.Eval((box.GetXMin() + box.GetXMax()) / 2, (box.GetYMin() + box.GetYMax()) / 2) +
         normal * ((center - plane.GetOrigin()) * normal);
}

}  // namespace

void KeepPlaceBesideReference(const VekIView_var& view) {
  const VekIHlrView_var reference = GenerationOf(PositioningReference(view));
  const VekIDrwResult_var own = GenerationOf(view), ofReference = reference;
  // Writes the box that the reference reports back as its set value, but only when this view has a
  // result and the reference has none. GetViewVector2D places this view by that box.
  if (own && ofReference && own->HasGeneratedResult() && !ofReference->HasGeneratedResult())
    reference->SetBox3D(reference->GetBox3D());
}

void VekGenerSpec::SetViewVector2D(double x, double y) {
  OfView().SetDouble("vector2Dx", x);
  OfView().SetDouble("vector2Dy", y);
}

// Relative to the origin of the projection plane, as all coordinates of the view are. An axis system needs no
// account of its own: its origin is the plane's.
VekMathVector2D VekGenerSpec::GetViewVector2D() {
  const VekMathPlane plane = GetProjectionPlane();
  // The sign is turned, as the vector leads from the point to the plane's origin. For a plane at
  // the origin along X and Y, the point (30, 10, 5) gives (-30, -10).
  auto toMiddle = [&](const VekMathPoint& point) {
    const VekMathVector offset = point - plane.GetOrigin();
    return VekMathVector2D(-(offset * plane.GetFirstDirection()), -(offset * plane.GetSecondDirection()));
  };
  auto whenIsolated = [&](const VekFields& isolated) {
    double x = 0, y = 0, z = 0;
    const bool isTiedToModel =
        isolated.GetInteger("GenViewIsolatedVersion") != 0 && SUCCEEDED(GetAxisSystemOrigin(&x, &y, &z));
    // The coordinates only prove that an axis system exists; what is measured is the origin of
    // space. Without a version or an axis system the vector is zero.
    return isTiedToModel ? toMiddle(VekMathPoint()) : VekMathVector2D(0, 0);
  };

  if (IsDetailView(this)) {
    if (IsIsolated(OfView())) return whenIsolated(OfView());
    VekMathBox2D box;
    VekIHlrView_var feature = GenerationFeature();
    // A box from 0 to 100 and 20 to 60 gives (-50, -40). If the box is missing or empty, the
    // detail is treated like any other view below.
    if (feature && SUCCEEDED(feature->GetBox2D(&box)) && !box.IsEmpty())
      return {-(box.GetXMin() + box.GetXMax()) / 2, -(box.GetYMin() + box.GetYMax()) / 2};
  }

  const VekMathVector2D stored(OfView().GetDouble("vector2Dx"), OfView().GetDouble("vector2Dy"));
  VekIView_var reference = PositioningReference(VekIView_var(GetImpl(0)));
  if (!VekIGenerSpec_var(reference)) return stored;
  // The isolation and its version are those of the reference, but the plane and axis system used
  // are this view's own.
  if (IsIsolated(VekFields(reference))) return whenIsolated(VekFields(reference));

  VekIHlrView_var feature = GenerationOf(reference);
  const int version = GenVersionOf(feature, 1);
  VekMathBox box;
  if (!feature || FAILED(feature->GetBox3D(&box))) return stored;
  // For an empty box the version decides: before 5020002 the stored vector holds, from there up to
  // 6213000 the vector is zero, and from 6213000 on the calculation goes on.
  if (box.IsEmpty() && version < kPlacedByBox)
    return version >= kPlacedByAxisSystem ? VekMathVector2D(0, 0) : stored;

  double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekBoxTolerance, reference);
  // One edge longer than the tolerance is enough, so a flat box counts as large, too.
  bool isLarge = !box.IsEmpty() &&
                 (box.GetXMax() - box.GetXMin() > smallest || box.GetYMax() - box.GetYMin() > smallest ||
                  box.GetZMax() - box.GetZMin() > smallest);
  // Older versions keep the stored vector if the box is no larger than the tolerance; from
  // kPlacedByBox on, the middle is used whatever its size.
  return version >= kPlacedByBox || isLarge ? toMiddle(MiddleOf(reference, box)) : stored;
}
