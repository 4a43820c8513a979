/*
 * Compares the projection plane of a view with that of its reference view, and moves planes and
 * profiles where they differ. InitData picks the reference and the operators (detail, projection,
 * section) by which the other methods branch. Diagnose judges, the Synchronize methods write, and
 * AfterSynchroUpdate computes the view again if needsUpdate_ says that something was written. A
 * callout edition that Diagnose finds ended is remembered in endedCalloutEdition_ and makes a
 * later synchronization count as a change even if the planes agree, so Diagnose has to come first
 * for that.
 */
#include "view_result/synchro_monitor.h"

#include "interfaces/view_request.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/visualisation/events.h"
#include "view_spec/drawn_profile.h"
#include "view_spec/plane_motion.h"

VEK_EXTENSION(VekDrwMonitorSynchro, VekStandalone, VekNull)

using Check = VekDrwMonitorSynchroCheck;

static Check Compare(const VekMathPlane& a, const VekMathPlane& b) {
  return LookAlike(a, b) ? VekSynchroInStep : VekSynchroOutOfStep;
}

// The reference is chosen from weak to strong: the view that this one is positioned on, then the
// one that holds the callout of the detail, then that of the projection, and last that of the
// section. The view is stored before the checks, so that after a null view the later calls find
// none and refuse.
HRESULT VekDrwMonitorSynchro::InitData(const VekIView_var& view) {
  view_ = view;
  reference_ = nullptr;
  // Both flags belong to one view. Left standing, they would make the next view count as changed.
  needsUpdate_ = endedCalloutEdition_ = false;
  if (!view) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_UNEXPECTED;
  VekIADrawingView_var placed = view, positionedOn;
  if (placed && SUCCEEDED(placed->get_ReferenceView(positionedOn.Receive()))) reference_ = positionedOn;
  detail_ = parameters->GetDetail();
  projection_ = parameters->GetProjection();
  section_ = parameters->GetSection();
  // It replaces the view found by position unless IsClipping answers S_OK. A view that is merely
  // clipped thus stays tied to the one it is aligned with, if there is one.
  const VekIView_var mother = detail_ ? detail_->GetCalloutView() : VekIView_var();
  // A detail may stand in line with any other view.
  if (mother && (!reference_ || detail_->IsClipping() != S_OK)) reference_ = mother;
  if (projection_) reference_ = projection_->GetCalloutView();
  if (section_) reference_ = section_->GetCalloutView();
  return S_OK;
}

bool VekDrwMonitorSynchro::HasOwnSection() const {
  return section_ && !(detail_ && view_->GetViewType() == VekDrwDetailView);
}

VekMathTransformation VekDrwMonitorSynchro::ComputeViewToSpaceMatrix(const VekMathPlane& plane) {
  return ComputePlaneMotion(VekMathPlane(), plane);
}

// ---- Views beside each other, as in first-angle projection ----

// The plane of a view of one type beside a view of another; none for views that are no neighbours.
static std::optional<VekMathPlane> FindNeighbourPlane(int type, int referenceType,
                                                      const VekMathPlane& reference) {
  // Counting starts at 1, so a cell left out of the table would be 0, match no case below and give
  // no plane either.
  enum Side { kOfNormal = 1, kAgainstNormal, kBelow, kAbove, kNone };
  constexpr int kNeighbours = VekDrwRearView;
  // Rows go by the type of the view, columns by that of the reference, both less one. Type 1
  // beside a reference of type 2 reads row 0, column 1: kAgainstNormal.
  constexpr Side kSides[kNeighbours][kNeighbours] = {
      {kNone, kAgainstNormal, kOfNormal, kAbove, kBelow, kNone},
      {kOfNormal, kNone, kNone, kNone, kNone, kAgainstNormal},
      {kAgainstNormal, kNone, kNone, kNone, kNone, kOfNormal},
      {kBelow, kNone, kNone, kNone, kNone, kAbove},
      {kAbove, kNone, kNone, kNone, kNone, kBelow},
      {kNone, kOfNormal, kAgainstNormal, kBelow, kAbove, kNone}};
  // Guards the table: other types, such as details and sections, have no row or column in it.
  if (type < VekDrwFrontView || type > kNeighbours || referenceType < VekDrwFrontView ||
      referenceType > kNeighbours)
    return std::nullopt;
  // The new plane is spanned by two directions of the reference. With u = (1,0,0), v = (0,1,0) and
  // normal = (0,0,1), kAgainstNormal keeps v and takes (0,0,-1) as first direction, while kAbove
  // keeps u and takes (0,0,1) as second.
  const VekMathVector u = reference.GetFirstDirection(), v = reference.GetSecondDirection(),
                      normal = reference.GetNormal();
  switch (kSides[type - 1][referenceType - 1]) {
    case kOfNormal:
      return VekMathPlane(VekMathPoint(), normal, v);
    case kAgainstNormal:
      return VekMathPlane(VekMathPoint(), -normal, v);
    case kBelow:
      return VekMathPlane(VekMathPoint(), u, -normal);
    case kAbove:
      return VekMathPlane(VekMathPoint(), u, normal);
    case kNone:
      break;
  }
  return std::nullopt;
}

// Beside a reference view that is turned on its sheet, the box around the model is unfolded as it stands
// there. A view that was made before that turn keeps its plane.
std::optional<VekMathPlane> VekDrwMonitorSynchro::FindExpectedPlane(VekIGenerSpec& reference) const {
  const VekMathPlane upright = reference.GetProjectionPlane();
  const int type = view_->GetViewType(), referenceType = reference_->GetViewType();
  const auto expected = FindNeighbourPlane(type, referenceType, upright);
  double angle = 0;
  VekIDftView_var(reference_)->GetAngle(angle);
  // The upright answer also stands where the view's own plane matches it; this is how a view made
  // before the turn stays in step.
  if (angle == 0 || !expected || LookAlike(*expected, VekIGenerSpec_var(view_)->GetProjectionPlane()))
    return expected;
  // The turn on the sheet is undone about the plane's own normal: for an angle of 0.5 the plane
  // rotates by -0.5. The normal stays and both other directions swing round, and as each neighbour
  // uses one of them, its plane changes too.
  VekMathPlane turned = upright;
  turned.Rotate(VekMathLine(turned.GetOrigin(), turned.GetNormal()), -angle);
  return FindNeighbourPlane(type, referenceType, turned);
}

// ---- Is it in step? ----

static bool HasImportedGeometry(const VekISpecObject_var& viewOperator) {
  return VekFields(viewOperator).GetFeatures("ImportedGeomList").Size() != 0;
}

// Works in two stages. The first sets the view against its reference; the second sets the profile
// of a detail against the view's own plane, and is reached only if the first found all in step.
// Any other finding of the first stage is returned as it is.
HRESULT VekDrwMonitorSynchro::Diagnose(Check& check) {
  check = VekSynchroNotDiagnosed;
  if (!view_) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view_, reference = reference_;
  // Having no reference is a valid case, handled below, but a reference without generation
  // parameters is an error.
  if (!parameters || (reference_ && !reference)) return E_UNEXPECTED;
  HRESULT rc = S_OK;
  if (!reference_) {
    // Without a reference a detail passes the first stage unseen, so that its profile decides in
    // the second.
    check = detail_ ? VekSynchroInStep : VekSynchroNothingToCompare;
    if (!detail_) return S_FALSE;
  } else if (HasOwnSection()) {
    rc = DiagnoseSection(reference->GetProjectionPlane(), check);
  } else if (projection_) {
    rc = DiagnoseProjection(reference->GetProjectionPlane(), check);
  } else {
    rc = DiagnosePlane(*reference, check);
  }
  if (FAILED(rc) || check != VekSynchroInStep || !detail_) return rc;
  VekIGenerSpec_var profile = detail_->GetSketch();
  if (!profile) return E_UNEXPECTED;
  check = Compare(profile->GetProjectionPlane(), parameters->GetProjectionPlane());
  return rc;
}

HRESULT VekDrwMonitorSynchro::DiagnoseSection(const VekMathPlane& reference, Check& check) {
  constexpr char kInEdition[] = "CalloutEdition";
  // Set ahead for the two early returns that follow, and taken back before the profile is looked
  // up.
  check = VekSynchroTiedTo3D;
  if (HasImportedGeometry(section_)) return S_OK;
  const VekFields fields(section_);
  // With both fields set, an edition flag of false means that the section follows the model. A
  // flag of true is cleared here, which changes the feature during a diagnosis, and the section
  // then counts as out of step whatever its planes say. A second Diagnose finds the flag false and
  // answers VekSynchroTiedTo3D.
  if (fields.IsSet("NewLink3DSketch") && fields.IsSet(kInEdition)) {
    if (!fields.GetBoolean(kInEdition)) return S_OK;
    fields.SetBoolean(kInEdition, false);
    endedCalloutEdition_ = true;
  }
  check = VekSynchroNotDiagnosed;
  VekIGenerSpec_var profile = section_->GetSketch();
  if (!profile) return E_FAIL;
  check = endedCalloutEdition_ ? VekSynchroOutOfStep : Compare(profile->GetProjectionPlane(), reference);
  return S_OK;
}

HRESULT VekDrwMonitorSynchro::DiagnoseProjection(const VekMathPlane& reference, Check& check) {
  if (HasImportedGeometry(projection_)) {
    check = VekSynchroTiedTo3D;
    return S_OK;
  }
  VekIGenerSpec_var profile = projection_->GetSketch();
  if (!profile) return E_FAIL;
  check = Compare(profile->GetProjectionPlane(), reference);
  return S_OK;
}

HRESULT VekDrwMonitorSynchro::DiagnosePlane(VekIGenerSpec& reference, Check& check) {
  const VekMathPlane own = VekIGenerSpec_var(view_)->GetProjectionPlane(),
                     plane = reference.GetProjectionPlane();
  // A detail view has to share the plane of its reference; other views are judged by their place
  // beside it.
  if (view_->GetViewType() == VekDrwDetailView) {
    check = Compare(plane, own);
    VekISection_var mother = reference.GetSection();
    // Either is null if its view has no section. The comparison of planes alone then decides.
    VekIGenerSpec_var profile = section_ ? section_->GetSketch() : VekISketch_var(),
                      ofMother = mother ? mother->GetSketch() : VekISketch_var();
    if (check == VekSynchroInStep && profile && ofMother &&
        (!LookAlike(profile->GetProjectionPlane(), ofMother->GetProjectionPlane()) ||
         AreCutsApart(mother, section_, true)))
      check = VekSynchroOutOfStep;
    return S_OK;
  }
  // No expected plane means that the two types are no neighbours, which is reported as S_FALSE and
  // not as a failure.
  const auto expected = FindExpectedPlane(reference);
  check = expected ? Compare(*expected, own) : VekSynchroNoRule;
  return expected ? S_OK : S_FALSE;
}

// ---- Bringing it in step ----

HRESULT VekDrwMonitorSynchro::FollowWithPlane(const VekMathPlane& plane) {
  VekIGenerSpec_var parameters = view_;
  // Returning before the write keeps needsUpdate_ as it was, so a plane that fits already causes
  // no new computation.
  if (LookAlike(parameters->GetProjectionPlane(), plane)) return S_FALSE;
  parameters->SetProjectionPlane(plane);
  needsUpdate_ = true;
  return S_OK;
}

HRESULT VekDrwMonitorSynchro::FollowWithProfile(const VekISpecObject_var& viewOperator,
                                                const VekMathPlane& reference) {
  // Read through the field, since the operator may be a projection or a section and arrives here
  // without its type.
  VekIGenerSpec_var profile = VekFields(viewOperator).GetFeature("Sketch");
  VekIDrwProjectionDriver_var driver = viewOperator;
  if (!profile || !driver) return E_FAIL;
  if (LookAlike(profile->GetProjectionPlane(), reference)) {
    // The planes agree, but an edition that has just ended still calls for a new computation and
    // counts as a change.
    needsUpdate_ |= endedCalloutEdition_;
    return endedCalloutEdition_ ? S_OK : S_FALSE;
  }
  // The profile moves first and the driver is asked afterwards, so that the view gets the plane
  // belonging to the new position of the profile.
  profile->SetProjectionPlane(reference);
  VekIGenerSpec_var(view_)->SetProjectionPlane(driver->GetProjectionPlane());
  needsUpdate_ = true;
  return S_OK;
}

// Gives the section a copy of the mother's sketch together with her type, unfolding and sight.
// Afterwards GetSketch returns another object, so a sketch fetched from section_ before this call
// is out of date.
void VekDrwMonitorSynchro::CopySection(const VekISection_var& mother) {
  const SectionProfile profile = ReadSectionProfile(mother);
  const VekISketch_var copy =
      InstanciateForCopy(mother->GetSketch(), "", nullptr, VekISpecObject::ClassName());
  section_->Initialize(copy, &profile.unfolding, &profile.type, profile.sight);
  needsUpdate_ = true;
}

// A detail shows its section as that one is cut now.
HRESULT VekDrwMonitorSynchro::FollowSectionOf(VekIGenerSpec& reference) {
  VekISection_var mother = reference.GetSection();
  VekIGenerSpec_var ofMother = mother ? mother->GetSketch() : VekISketch_var(),
                    profile = section_->GetSketch();
  if (!ofMother || !profile) return E_FAIL;
  const VekMathPlane plane = ofMother->GetProjectionPlane();
  // Plane and cut can differ independently. If only the cut differs, the section is copied and the
  // plane of the view stays. If only the plane differs, profile and view are turned. If both
  // differ, the copy is made first and then turned.
  const bool isTurned = !LookAlike(profile->GetProjectionPlane(), plane);
  if (!isTurned && !AreCutsApart(mother, section_, true)) return S_FALSE;
  if (AreCutsApart(mother, section_, !isTurned)) CopySection(mother);
  if (!isTurned) return S_OK;
  // Fetched anew and not taken from profile above, because CopySection may have replaced the
  // sketch.
  VekIGenerSpec_var(section_->GetSketch())->SetProjectionPlane(plane);
  FollowWithPlane(VekIDrwProjectionDriver_var(section_)->GetProjectionPlane());
  // Set here as well, since FollowWithPlane leaves it alone when the view's plane fits already,
  // while the profile has been moved in any case.
  needsUpdate_ = true;
  return S_OK;
}

HRESULT VekDrwMonitorSynchro::SynchronizeClippingOperator() {
  if (!view_ || !detail_) return E_INVALIDARG;
  // The profile of a detail view lies in the plane of its reference, that of any other clipped
  // view in its own plane. Diagnose can compare with the view's own plane in both cases, because
  // by then a detail view is known to share the plane of its reference.
  const VekIView_var target = view_->GetViewType() == VekDrwDetailView ? reference_ : view_;
  if (!target) return E_INVALIDARG;
  VekIGenerSpec_var profile = detail_->GetSketch(), parameters = target;
  if (!profile || !parameters) return E_UNEXPECTED;
  const VekMathPlane plane = parameters->GetProjectionPlane();
  if (LookAlike(profile->GetProjectionPlane(), plane)) return S_FALSE;
  profile->SetProjectionPlane(plane);
  needsUpdate_ = true;
  return S_OK;
}

HRESULT VekDrwMonitorSynchro::SynchronizeSupportPlanesWithRef(Check& check) {
  check = VekSynchroInStep;
  if (!view_) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view_, reference = reference_;
  if (!parameters) return E_UNEXPECTED;
  // A detail without a reference has just its profile to bring in step.
  if (!reference_ && detail_) return SynchronizeClippingOperator();
  if (!reference) return E_UNEXPECTED;

  const VekMathPlane plane = reference->GetProjectionPlane();
  const int type = view_->GetViewType();
  HRESULT rc = E_FAIL;
  if (projection_) {
    rc = FollowWithProfile(projection_, plane);
  } else if (HasOwnSection()) {
    rc = FollowWithProfile(section_, plane);
  } else if (!detail_) {
    // A view without operators follows the rule for neighbours. Where there is no rule nothing is
    // moved, and check tells this apart from being in step, as both return S_FALSE.
    const auto expected = FindExpectedPlane(*reference);
    if (!expected) check = VekSynchroNoRule;
    return expected ? FollowWithPlane(*expected) : S_FALSE;
  } else if (type == VekDrwDetailView) {
    rc = section_ ? FollowSectionOf(*reference) : FollowWithPlane(plane);
  }
  if (!detail_) return rc;
  // Comes after the plane of the view was moved, because for a clipped view that is the plane
  // which the profile has to follow.
  const HRESULT clipping = SynchronizeClippingOperator();
  if (FAILED(rc) || FAILED(clipping)) return FAILED(rc) ? rc : clipping;
  // One change is enough: if the view was in step (S_FALSE) but its profile moved (S_OK), the
  // answer is S_OK. A failure of either was returned above, that of the view first.
  return rc == S_OK ? S_OK : clipping;
}

// ---- Afterwards ----

void VekDrwMonitorSynchro::RedrawCallout() {
  VekIDrwCalloutAccess_var access;
  // A view without a callout is no error; there is simply nothing to redraw.
  if (FAILED(VekIGenerSpec_var(view_)->GetCallout(access.Receive()))) return;
  VekISpecObject_var callout = access;
  if (!callout) return;
  callout->Build();
  VekDibVisuEventsToolbox::DispatchModify(callout);
  VekDibVisuEventsToolbox::DispatchModify(callout->GetFather());
}

HRESULT VekDrwMonitorSynchro::AfterSynchroUpdate() {
  if (!view_) return E_FAIL;
  if (!needsUpdate_) return S_FALSE;
  // Drawn once with the moved planes and again after the run, when the view has been computed
  // anew. The second time comes even if the run failed.
  RedrawCallout();
  VekIDrwUpdateProcess_var process;
  HRESULT rc = VekCreateVekIDrwUpdateProcess(process.Receive());
  if (SUCCEEDED(rc)) rc = process->Init({VekISpecObject_var(view_)}, "Force", 0, "VekProcessForViewUpdate");
  if (SUCCEEDED(rc)) rc = process->Run();
  RedrawCallout();
  // Cleared whatever the result, so another call returns S_FALSE until a Synchronize method
  // changes something again.
  needsUpdate_ = false;
  return rc;
}
