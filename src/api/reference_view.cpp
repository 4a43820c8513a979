/*
 * Reads a reference view once, in the constructor, and passes what was found on to a view derived
 * from it: links, scale and angle, breaks, breakouts and 3D box, with a callout drawn back in the
 * reference. HandOnLinks needs links to be set, so callers test that member first and return an
 * error when it is empty. The rest deals with profiles: NewProfile holds a sketch, its Draw
 * methods add geometry, Check judges it and ends its edition, and the destructor deletes a sketch
 * that has no father by then.
 */
#include "api/reference_view.h"

#include "api/creation_geometry.h"
#include "api/taken_over.h"
#include "interfaces/generated_view.h"
#include "interfaces/view_request.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/runtime/scripting.h"
#include "startup/switches.h"
#include "view_spec/section_profile.h"

// The class declares view before parameters, so view is already set when the initialiser of
// parameters tests it. Swapping the two members would break this.
ReferenceView::ReferenceView(VekIDftView* reference)
    : view(reference), parameters(view ? view->GetGenerSpec() : VekIGenerSpec_var()) {
  // A view without a specification leaves links empty and answer at E_FAIL, so a set links implies
  // set parameters.
  if (!parameters) return;
  if (VekISketch_var sketch = view; sketch && sketch->IsInEdition()) sketch->CloseEdition();
  plane = parameters->GetProjectionPlane();
  const auto generative = VekGetGenerated<VekIDftGenView>(reference);
  answer = generative ? generative->GetViewLinks(links.Receive()) : E_FAIL;
}

// Drops the wish perpendicularly onto the line through the view's position. With the view at (100,
// 50), angle 0, direction (0, 1) and wish (130, 200), the offset (30, 150) has 150 along the line,
// which gives (100, 200).
VekMathPoint2D ReferenceView::FindPlaceInLine(const VekMathPoint2D& wish,
                                              const VekMathVector2D& direction) const {
  VekIDftView_var placed = view;
  double x = 0, y = 0, angle = 0;
  placed->GetPosition(x, y);
  placed->GetAngle(angle);
  const VekMathPoint2D own(x, y);
  // The view may be turned on its sheet.
  const VekMathDirection2D line = VekTurn(direction, angle);
  // The line enters twice, so its sign does not matter, but the formula is a projection only for a
  // line of unit length.
  return own + line * ((wish - own) * line);
}

HRESULT ReferenceView::HandOnLinks(const VekIDftView_var& other) const {
  const auto feature = VekGetGenerated<VekIHlrView>(other);
  VekIDftGenViewLinks_var ofOther;
  if (!feature || FAILED(feature->GetViewLinks(ofOther.Receive()))) return E_FAIL;
  return links->CopyLinksTo(ofOther);
}

// Stops at the first failure, so the other view may already have the new scale when the angle
// fails.
HRESULT ReferenceView::HandOnPlacement(const VekIDftView_var& other) const {
  const VekIDftView_var own = view;
  double scale = 1, angle = 0;
  if (HRESULT rc = own->GetScale(scale); FAILED(rc)) return rc;
  if (HRESULT rc = other->SetScale(scale); FAILED(rc)) return rc;
  if (HRESULT rc = own->GetAngle(angle); FAILED(rc)) return rc;
  return other->SetAngle(angle);
}

static VekListValVekISpecObject_var DrawLine(const VekISketch_var& sketch, const VekMathPoint2D& from,
                                             const VekMathPoint2D& to) {
  const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
  return {VekISpecObject_var(VekI2DWFFactory_var(sketch)->CreateLine(start, end))};
}

// Takes each band through space: its edges are mapped from this view's plane to 3D and from there
// to the other view, where they are drawn anew as straight lines across the whole content.
HRESULT ReferenceView::HandOnBreaks(const VekIDftView_var& other) const {
  const BreaksRequest breaks = ReadBreaks(parameters->GetBreakView());
  VekIHlrView_var feature = FindViewFeature(view);
  VekMathBox content;
  // Without a content box there is no telling how long the lines must be, so this counts as
  // nothing to hand on and not as an error.
  if (breaks.breaks.empty() || !feature || FAILED(feature->GetBox3D(&content)) || content.IsEmpty())
    return S_OK;
  const VekDftGenCoordConvertor own(view), others(other);
  VekMathVector inSpace;
  VekMathVector2D shortened;
  own.ViewToSpace(breaks.direction, inSpace);
  others.SpaceToView(inSpace, shortened);
  // One that looks along them shows nothing of what they leave out.
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, other);
  // The direction keeps its length only if it lies in the other view's plane. One of length 1 that
  // tilts 60 degrees out of it would come back as 0.5, and the bands would have the wrong width
  // there.
  if (std::abs(shortened.Norm() - inSpace.Norm()) > tolerance) return S_OK;

  const VekMathDirection2D along = shortened, across(-along.GetY(), along.GetX());
  const VekMathPoint2D origin;
  // Starts inverted, so that the first corner sets both limits. All eight corners are needed,
  // since in the other view any of them may be the outermost.
  double low = VekMathInfinite, high = -VekMathInfinite;
  for (int corner = 0; corner < 8; ++corner) {
    VekMathPoint2D shown;
    others.SpaceToView(content.GetCorner(corner), shown);
    low = std::min(low, (shown - origin) * across);
    high = std::max(high, (shown - origin) * across);
  }
  VekIGenerSpec_var target = other;
  VekISketch_var sketch;
  // The sketch lies in the other view's projection plane, because the lines are computed in that
  // view's coordinates.
  CreationGeometry::CreateWorkSketch(view->GetSheet(), sketch, target->GetProjectionPlane(), nullptr);
  if (!sketch) return E_FAIL;
  if (!sketch->IsInEdition()) sketch->OpenEdition();
  const double direction[] = {along.GetX(), along.GetY()};
  for (const ViewBreak& band : breaks.breaks) {
    auto draw = [&](const VekMathPoint2D& from) {
      VekMathPoint point;
      VekMathPoint2D shown;
      own.ViewToSpace(from, point);
      others.SpaceToView(point, shown);
      // Keeps only the position along the direction; the extent across comes from the box. With
      // along (1, 0), across (0, 1), limits -10 and 60, a point shown at (40, 7) gives the line
      // from (40, -10) to (40, 60).
      const VekMathPoint2D place = origin + along * ((shown - origin) * along);
      return DrawLine(sketch, place + across * low, place + across * high);
    };
    // One point of each edge is enough, since draw discards its position across the band.
    if (HRESULT rc =
            target->CreateBreak(sketch, direction, draw(band.first.front()), draw(band.second.front()));
        FAILED(rc))
      return rc;
  }
  sketch->CloseEdition();
  return S_OK;
}

// Its bands run along or across the sheet.
static bool StandsSquare(const VekIDftView_var& view) {
  double angle = 0;
  view->GetAngle(angle);
  // The remainder is taken to the nearest multiple of a quarter turn and may be negative: 89
  // degrees gives -1 and not 89, 180 gives 0. Hence the absolute value.
  return std::abs(std::remainder(angle, VekPIBY2)) <=
         VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance, view);
}

// Breaks come first and need no generated feature of this view; breakouts and the box are copied
// through that feature and are skipped with S_OK when it is absent. In these conditions & binds
// tighter than &&, so each mask bit is tested before the rest.
HRESULT ReferenceView::HandOnCuts(const VekIDftView_var& other, int mask) const {
  if (mask & VekDrwTakeBreaks && parameters->GetBreakView() && StandsSquare(view))
    if (HRESULT rc = HandOnBreaks(other); FAILED(rc)) return rc;
  VekIDftView_var own = view;
  const auto cuts = VekGetGenerated<VekIDftGenViewModification>(own);
  const auto generative = VekGetGenerated<VekIDftGenView>(own);
  if (!cuts || !generative) return S_OK;
  if (mask & VekDrwTakeBreakouts && parameters->GetBreakout())
    if (HRESULT rc = cuts->CopyBreakoutsTo(VekIView_var(other), false); FAILED(rc)) return rc;
  bool hasBox = false;
  generative->HasBox3D(&hasBox);
  return mask & VekDrwTakeBox3D && hasBox ? cuts->CopyBox3DTo(other, false) : S_OK;
}

// Programs make views of what is drawn already: letters find their place there.
static void CreateCallout(const VekIView_var& view, const VekISpecObject_var& viewOperator) {
  view->CreateCallout(viewOperator);
  const VekListValVekISpecObject_var callouts = view->GetCallouts();
  // The list counts from 1, so the index Size() is its last callout, taken to be the one just
  // created. Only that one is moved to find room.
  if (callouts.Size()) VekMakeRoomForLetters(view, {callouts[callouts.Size()]});
}

// A detail gets a plain callout whatever the properties say. A section goes before a projection,
// and for these two an annotation is tried when the properties or the switch ask for it.
void ReferenceView::Mark(const VekIGenerSpec_var& other, const VekDftGenViewProperties* properties) const {
  if (VekISpecObject_var detail = other->GetDetail()) return CreateCallout(view, detail);
  VekISpecObject_var section = other->GetSection(), viewOperator = section ? section : other->GetProjection();
  bool asAnnotation = false;
  VekListValVekBaseUnknown_var labels;
  if (properties) {
    properties->GetAnnCalloutGenerationMode(asAnnotation);
    properties->GetAnnCalloutLabels(labels);
  }
  const bool wantsAnnotation = asAnnotation || Switch::DRW_CREATE_ANN_CALLOUTS;
  const VekIAnnCalloutFactory_var factory = wantsAnnotation ? view : VekIView_var();
  if (!factory) return CreateCallout(view, viewOperator);  // also when the host has no annotations for it
  VekIAnnCallout_var mark;
  VekIDrwCalloutSpec_var specification = viewOperator;
  // The second label is passed only when there are exactly two; of three labels just the first is
  // used.
  factory->CreateCallout(specification, labels.Size() ? labels[1] : VekBaseUnknown_var(),
                         labels.Size() == 2 ? labels[2] : VekBaseUnknown_var(), mark.Receive());
}

// ---- Profiles ----

static bool EnclosesNothing(const ViewRegion& region) {
  const double width = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  if (region.IsCircle()) return region.radius < width;
  // Measures how far each corner is from the line through the first two. For (0, 0), (10, 0), (5,
  // 0) all distances are 0, so nothing is enclosed; a corner at (10, 5) is 5 away and ends the
  // search. An empty list counts as enclosing nothing, and the corners are then not indexed.
  return std::all_of(region.corners.begin(), region.corners.end(), [&](const VekMathPoint2D& corner) {
    const VekMathDirection2D along = region.corners[1] - region.corners[0];
    return std::abs(along ^ (corner - region.corners[0])) < width;
  });
}
// Two sides cross when the ends of each lie strictly on opposite sides of the other. In (0, 0),
// (10, 10), (10, 0), (0, 10) the sides 0 and 2 do so: the products are -100 * 100 and 100 * -100.
// A mere touch gives 0 and does not count.
static bool CrossesItself(const std::vector<VekMathPoint2D>& corners) {
  const std::size_t count = corners.size();
  auto areApart = [&](std::size_t side, const VekMathPoint2D& a, const VekMathPoint2D& b) {
    const VekMathPoint2D& start = corners[side];
    const VekMathVector2D along = corners[(side + 1) % count] - start;
    return (along ^ (a - start)) * (along ^ (b - start)) < 0;
  };
  // Starting k at i + 2 skips the next side and keeps i + 1 within the list without a modulo. The
  // first and last side are compared too, but their shared corner makes a product 0.
  for (std::size_t i = 0; i < count; ++i)
    for (std::size_t k = i + 2; k < count; ++k)
      if (areApart(i, corners[k], corners[(k + 1) % count]) && areApart(k, corners[i], corners[i + 1]))
        return true;
  return false;
}

HRESULT CheckOutline(const VekISketch_var& profile, bool cutsBodies) {
  int diagnosis = 0;
  const HRESULT rc =
      VekDftGenModelToolbox::AnalyzeSketch(profile, VekDftProfileOfCommand, VekClosedProfile, diagnosis);
  if (FAILED(rc)) return rc;
  const ViewRegion region = ReadRegion(profile, ViewRegion::kInside);
  const bool isGood = VekDemand(!EnclosesNothing(region), "the outline encloses nothing") &&
                      VekDemand(!cutsBodies || !CrossesItself(region.corners), "the outline crosses itself");
  // Hands back the analysis's own code, so a success other than S_OK reaches the caller.
  return isGood ? rc : E_FAIL;
}

// Needs reference.parameters, so callers check the reference's links before they come here.
NewProfile::NewProfile(const VekISheet_var& sheet, const ReferenceView& reference) {
  const VekMathVector2D vector = reference.parameters->GetViewVector2D();
  const VekMathPoint2D origin(vector.GetX(), vector.GetY());
  CreationGeometry::CreateWorkSketch(sheet, sketch_, reference.plane, &origin);
}
NewProfile::~NewProfile() {
  VekISpecObject_var feature = sketch_;
  // A father means that something has taken the sketch, so it must stay. This also holds for a
  // sketch that was passed in and not created here; after Release there is nothing left to delete.
  if (feature && !feature->IsNull() && !feature->GetFather())
    VekDibProtectedServices::DeleteSpecAndConnection(feature);
}

HRESULT NewProfile::DrawLines(const VekListValVekMathPoint2D& points, bool closed) {
  // A sketch that could not be created shows up here, as a constructor has no result.
  return sketch_ ? DrawProfilePolyline(sketch_, points, closed) : E_FAIL;
}
HRESULT NewProfile::DrawOutline(const VekListValVekMathPoint2D& corners) {
  // Zero means that the switch is off and the corners stay as they are; with 2, (10, 6) is drawn
  // as (5, 3).
  const int divisor = Switch::Gen_Dbg_NoWeirdClip.Integer();
  VekListValVekMathPoint2D drawn;
  for (const VekMathPoint2D& corner : corners)
    drawn.Append(divisor ? VekMathPoint2D(corner.GetX() / divisor, corner.GetY() / divisor) : corner);
  return DrawLines(drawn, true);
}
HRESULT NewProfile::DrawCircle(const VekMathPoint2D& center, double radius) {
  VekI2DWFFactory_var factory = sketch_;
  if (!factory) return E_FAIL;
  // The edition is left open for further drawing; Check closes it.
  if (!sketch_->IsInEdition()) sketch_->OpenEdition();
  const double middle[] = {center.GetX(), center.GetY()};
  return factory->CreateCircle(middle, radius) ? S_OK : E_FAIL;
}
HRESULT NewProfile::Check(VekDftSectionProfileType type) {
  int diagnosis = 0;
  const HRESULT rc =
      type == VekClosedProfile
          ? VekDftGenModelToolbox::AnalyzeSketch(sketch_, VekDftProfileOfCommand, type, diagnosis)
          : CheckSectionProfile(sketch_, type == VekAlignedSectionProfile);
  // A refused sketch stays in edition. The caller is expected to give up on it, and the destructor
  // deletes it if it has no father.
  if (SUCCEEDED(rc)) sketch_->CloseEdition();
  return rc;
}
