/*
 * Turns a view into a projection, section or detail of a reference view, or works out what a view
 * from another side has to be. ProjectionOf, SectionOf and DetailOf create nothing: they return a
 * mask, a type and a function that makes the operator. DeriveView calls that function between the
 * shared steps, with the orientation before it and the cuts and the mark after it. The functions
 * keep plain pointers to the reference view and the profile, so both have to live until then.
 */
#include "api/derived_view.h"

#include "api/creation_geometry.h"
#include "api/taken_over.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "startup/drafting_settings.h"
#include "view_feature/update_operators.h"

// A failure leaves the view half derived and does not delete it; that is up to the caller, as in
// MakeDerivedView.
HRESULT DeriveView(const VekIDftView_var& view, const ReferenceView& reference, const DerivedView& derived,
                   const VekDftGenViewProperties* properties) {
  const VekIGenerSpec_var parameters = view;
  if (!parameters) return E_NOINTERFACE;
  // Set before the operator is made, because that of a detail may choose another type, which has
  // to stay.
  VekIView_var(view)->SetViewType(derived.viewType);
  VekMathPlane plane = reference.plane;
  plane.SetOrigin({});  // an axis system keeps another one
  parameters->SetProjectionPlane(plane);
  if (HRESULT rc = TakenOver::ApplyCreationOrientation(reference.view, view, derived.mask); FAILED(rc))
    return rc;

  const bool followsProfile = derived.hasDepth || ReadDraftingSetting("ViewOrientation", 0);
  if (HRESULT rc = derived.createOperator(parameters, followsProfile); FAILED(rc)) return rc;
  derived.profile->Evaluate();
  derived.profile->CloseEdition();
  OrientView(*parameters);
  double ofReference = 0, ofProfile = 0;
  // The two angles add up: 0.5 for the reference view and 0.2 for the profile give 0.7. A view
  // with depth is left out, so that it stands like its reference view. If the profile gives no
  // angle, that of the view is not touched.
  if (followsProfile && !derived.hasDepth &&
      SUCCEEDED(VekDftGenModelToolbox::GetOrientationAccordingToProfile(view, ofProfile))) {
    derived.reference->GetAngle(ofReference);
    view->SetAngle(ofReference + ofProfile);
  }
  if (HRESULT rc = reference.HandOnCuts(view, derived.mask); FAILED(rc)) return rc;
  // Comes last, so that a view that failed on the way leaves no mark.
  reference.Mark(parameters, properties);
  return S_OK;
}

// ---- Projections ----

DerivedView ProjectionOf(VekIDftView* reference, VekISketch* profile, const VekMathVector& direction,
                         int mask) {
  const auto createOperator = [=](const VekIGenerSpec_var& parameters, bool followsProfile) {
    HRESULT rc = parameters->CreateProjection(profile, direction, VekIView_var(reference));
    if (SUCCEEDED(rc))
      VekFields(parameters->GetProjection()).SetInteger("ProjectionMode", followsProfile ? 2 : 0);
    return rc;
  };
  return {reference, mask, VekDrwProjectionView, profile, createOperator};
}

// ---- Sections ----

// An unfolded section would lay the breaks of its pieces elsewhere.
static bool RunsAcrossBreaks(VekIDftView* reference, VekISketch* profile, bool isAligned) {
  VekListValVekMathPoint2D points;
  for (const VekMathPoint2D& point : ReadPolyline(profile)) points.Append(point);
  // An aligned profile of two points is one straight piece with nothing to unfold, so it is
  // checked like one that is not aligned.
  return (!isAligned || points.Size() == 2) && CreationGeometry::IsProfileAcrossBreak(reference, points);
}

DerivedView SectionOf(VekIDftView* reference, VekISketch* profile, const SectionMode& mode,
                      const VekMathVector& direction, int mask, bool hasDepth,
                      VekIDftLinkableObject* source) {
  // A cut shows nothing that one could open or clip.
  if (mode.isCut) mask &= ~(VekDrwTakeBreakouts | VekDrwTakeBox3D);
  // The breaks are taken over only if the profile passes the whole gap; one that stops inside it
  // drops their bit.
  if (!RunsAcrossBreaks(reference, profile, mode.isAligned)) mask &= ~VekDrwTakeBreaks;
  const auto createOperator = [=](const VekIGenerSpec_var& parameters, bool followsProfile) {
    constexpr int kLevel = 2;
    const HRESULT rc = parameters->CreateSection(profile, mode.isAligned, mode.isCut, direction, reference,
                                                 followsProfile ? kLevel : 0, source, nullptr);
    if (SUCCEEDED(rc) && hasDepth) VekFields(parameters->GetSection()).SetDouble("SectionDepth", 1);
    return rc;
  };
  return {reference, mask, mode.GetViewType(), profile, createOperator, hasDepth};
}

// ---- Details ----

// A quick detail cuts what its reference view drew, so it has to be drawn in the same way.
static void TakeOverDrawing(VekIGenerSpec& from, VekIGenerSpec& to) {
  int kind = VekDrwExactMode, raster = 0, screenDetail = 0, printDetail = 0;
  if (SUCCEEDED(from.GetGenerationMode(&kind))) to.SetGenerationMode(kind);
  bool shaded = false, light = false, inherited = false;
  from.GetShadedBackgroundForExact(&shaded);
  // With a shaded background only its colour is taken over, and the raster settings are skipped.
  // If the flag cannot be read it stays false, and the raster part gets its turn.
  if (shaded) {
    int red = 0, green = 0, blue = 0;
    to.SetShadedBackgroundForExact(true);
    if (SUCCEEDED(from.GetBckColorPropertyForOp(&inherited, &red, &green, &blue)))
      to.SetBckColorPropertyForOp(inherited, red, green, blue);
    return;
  }
  double screenDpi = 0, printDpi = 0;
  if (FAILED(from.GetRasterMode(&raster, &light)) || !raster) return;
  to.SetRasterMode(raster, true);
  if (SUCCEEDED(from.GetRasterResolutionModes(&screenDetail, &printDetail, &screenDpi, &printDpi)))
    to.SetRasterResolutionModes(screenDetail, printDetail, screenDpi, printDpi);
}

// A detail of a section shows the model as it is cut there.
static void TakeOverSection(const VekIView_var& reference, VekIGenerSpec& to) {
  VekISection_var section = reference->GetGenerSpec()->GetSection();
  VekISketch_var profile = section ? section->GetSketch() : VekISketch_var();
  if (!profile) return;
  int count = 0, unfolding = VekSectionAsDrawn;
  VekMathPoint* points = nullptr;
  VekMathVector sight(1, 0, 0);
  section->GetProfile3D(count, points, &unfolding, &sight);
  // The points are allocated for the caller and are not needed here; only the unfolding and the
  // sight are.
  delete[] points;
  VekIDftLinkableObject_var link = section;
  // The detail gets a copy, because the profile itself belongs to the section of the reference
  // view. The link passed below names that section as the source.
  VekISketch_var copy = InstanciateForCopy(profile, "", nullptr, VekISpecObject::ClassName());
  to.CreateSection(copy, unfolding, section->GetType(), sight, reference,
                   VekFields(section).GetInteger("SectionMode"), link, nullptr);
}

DerivedView DetailOf(VekIDftView* reference, VekISketch* profile, int kind, bool hasStyle, int mask) {
  const auto createOperator = [=](const VekIGenerSpec_var& parameters, bool) {
    VekIView_var mother = reference;
    VekIGenerSpec_var ofMother = mother->GetGenerSpec();
    if (HRESULT rc = parameters->CreateClipping(profile, mother, kind); FAILED(rc)) return rc;
    if (!hasStyle) parameters->SetHiddenLinesMode(ofMother->GetHiddenLinesMode());
    if (kind == VekDrwQuickDetail) TakeOverDrawing(*ofMother, *parameters);
    TakeOverSection(mother, *parameters);
    int viewType = VekDrwDetailView;
    // Replaces the type that DeriveView set; if none can be found, that one stays.
    if (SUCCEEDED(VekDfsPrivateSpecToolbox::GetCreationViewType(mother, viewType)))
      VekIView_var(parameters)->SetViewType(viewType);
    return S_OK;
  };
  return {reference, mask & ~VekDrwTakeBreaks, VekDrwDetailView, profile, createOperator};
}

// ---- Other sides ----

// `plane`: of the reference view, as it stands on the sheet.
static VekMathPlane LookFrom(int side, const VekMathPlane& plane) {
  // Left and right put the normal in place of the first direction, top and bottom in place of the
  // second. With u = (1, 0, 0), v = (0, 0, 1) and n = (0, -1, 0), left gives (0, -1, 0) and v, top
  // gives u and (0, 1, 0). Any other side is the view turned half round about v.
  const VekMathPoint& origin = plane.GetOrigin();
  const VekMathVector u = plane.GetFirstDirection(), v = plane.GetSecondDirection(), n = plane.GetNormal();
  switch (side) {
    case VekDrwLeftView:
      return {origin, n, v};
    case VekDrwRightView:
      return {origin, n * -1, v};
    case VekDrwTopView:
      return {origin, u, n * -1};
    case VekDrwBottomView:
      return {origin, u, n};
    default:
      return {origin, u * -1, v};
  }
}

static int FindViewType(int side, int ofReference) {
  if (ofReference == VekDrwFrontView) return side;
  if (ofReference == VekDrwIsometricView) return VekDrwIsometricView;
  // The same side taken twice leads behind the model: the left side of a left view is a rear view,
  // while the top of a left view is just a projection.
  const int leadsBehind = side == VekDrwRearView ? int{VekDrwBottomView} : side;
  return ofReference == leadsBehind ? VekDrwRearView : VekDrwProjectionView;
}

UnfoldedSide::UnfoldedSide(int side, const ReferenceView& reference)
    : viewType(FindViewType(side, reference.view->GetViewType())) {
  double angle = 0;
  VekIDftView_var(reference.view)->GetAngle(angle);
  VekMathPlane upright = reference.plane;
  // Takes the turn of the view on the sheet out again: a view at an angle of 0.5 has its plane
  // rotated by -0.5 about its normal, so that LookFrom starts from upright directions.
  upright.Rotate(VekMathLine(upright.GetOrigin(), upright.GetNormal()), -angle);
  plane = LookFrom(side, upright);
}
