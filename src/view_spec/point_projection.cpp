/*
 * Follows a point of the model to its place in a view, and works out from a place in a view what
 * moved the model there. Forward, ProjectPoint tests the 3D boxes in the model's space, unfolds
 * the section, tests the detail, flattens the point into the view and shifts it for the breaks
 * last. Backward, the unfolding is found first and the break shift is put on top of it.
 * ProjectPoint and GetTransformationAtPoint read the view afresh on each call, so no state is kept
 * between them.
 */
#include "view_spec/point_projection.h"

#include "interfaces/view_request.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/fields.h"
#include "view_spec/operator_services.h"

// ---- Does the view show the point? ----

static bool IsInBox(const VekMathPoint& point, const VekIDftGenBox3D_var& box) {
  // An open one reaches as far as what it is asked for.
  const VekMathVector around(1, 1, 1);
  // The cuboid comes as one corner and the far ends of its three edges. A box that yields none
  // counts as not holding the point.
  VekMathPoint corner, ends[3];
  if (VekDftGenOperatorServices::GetCuboid(box, {point - around, point + around}, corner, ends) != S_OK)
    return false;
  // The signs of the products are enough, so the edges need no unit length. Along an edge from 0
  // to 10, a point at 4 gives 40 and -60 and is inside; at 12 the second product is 20 and it is
  // outside. A point on a face counts as inside.
  return std::all_of(std::begin(ends), std::end(ends), [&](const VekMathPoint& end) {
    const VekMathVector edge = end - corner;
    return (point - corner) * edge >= 0 && (point - end) * edge <= 0;
  });
}
static bool IsInBoxes(const VekMathPoint& point, const ViewRequest& request) {
  // The point has to be in each box. Null entries are passed over, and a view without boxes holds
  // back no point.
  for (const VekIDftGenBox3D_var box : request.operators3D)
    if (box && !IsInBox(point, box)) return false;
  return true;
}

// The segments beside which the point lies.
static std::vector<const SectionSegment*> ListSegmentsAt(const VekMathPoint& point,
                                                         const SectionProfile& profile, bool isOpen) {
  // These pointers lead into `profile`, which has to outlive them.
  std::vector<const SectionSegment*> found;
  for (const SectionSegment& segment : profile.segments) {
    // One segment without a line voids the whole profile, whatever was found before it.
    if (!segment.line) return {};
    if (!segment.cuts) continue;
    const VekMathVector along = segment.end - segment.start;
    // The start belongs to a segment and the end does not, so that a joint on a straight run
    // counts once: with segments from 0 to 10 and from 10 to 25, a point at 10 is beside the
    // second only. With `isOpen`, the first segment reaches back and the last one onward without
    // limit, if they cut.
    const bool isAfterStart =
        (isOpen && &segment == &profile.segments.front()) || (point - segment.start) * along >= 0;
    const bool isBeforeEnd =
        (isOpen && &segment == &profile.segments.back()) || (point - segment.end) * along < 0;
    if (isAfterStart && isBeforeEnd) found.push_back(&segment);
  }
  return found;
}

class VekEDrwUnfoldedModel : public VekIDrwUnfoldedModel {
  VEK_COMPONENT(VekEDrwUnfoldedModel)
 public:
  VekMathTransformation GetUnfoldingAt(const VekMathPoint& point) override {
    const VekIGenerSpec_var parameters = GetImpl(0);
    const VekISection_var section = parameters ? parameters->GetSection() : VekISpecObject_var();
    if (!section || VekFields(section).GetInteger("Depli") == VekSectionAsDrawn) return {};
    const SectionProfile profile = ReadSectionProfile(section);
    // Where several segments match, the first one decides here, while ProjectPoint gives up in
    // that case.
    const std::vector<const SectionSegment*> segments = ListSegmentsAt(point, profile, true);
    return segments.empty() ? VekMathTransformation() : segments.front()->unfolding;
  }
};
VEK_EXTENSION(VekEDrwUnfoldedModel, VekDirectExtension, "View")
VEK_ANSWERS(VekEDrwUnfoldedModel, VekIDrwUnfoldedModel)

std::optional<VekMathPoint2D> ProjectPoint(const VekMathPoint& point, const VekIView_var& view, int flags) {
  if (!VekIGenerSpec_var(view)) return std::nullopt;
  const ViewRequest request = ReadViewWithoutBreakouts(view);
  if (!(flags & VekDftNo3DBoxTest) && !IsInBoxes(point, request)) return std::nullopt;
  VekMathPoint placed = point;
  if (request.section) {
    const auto segments = ListSegmentsAt(point, *request.section, flags & VekDftOpenProfileEnds);
    if (segments.size() != 1) return std::nullopt;  // what is shown twice has no place of its own
    placed = segments.front()->unfolding * point;
  }
  if (request.detail && !(flags & VekDftNoDetailTest)) {
    const ViewRegion& region = request.detail->region;
    double u = 0, v = 0;
    // The region is compared with the unfolded point, since a detail shows the section as it is
    // laid out.
    region.plane.Project(placed, u, v);
    if (region.IsEmpty() || !region.Keeps({u, v})) return std::nullopt;
  }
  VekMathPoint2D shown, moved;
  VekDftGenCoordConvertor(view).SpaceToView(placed, shown);
  // If the shift cannot be found, the place in the unbroken view is returned.
  const bool isMoved =
      request.breaks && !(flags & VekDftNoBreakShift) && SUCCEEDED(GetPointInBrokenView(view, shown, moved));
  return isMoved ? moved : shown;
}

// ---- What moved the model there? ----

// In a broken view, what the breaks did comes last.
static HRESULT AddBreakShift(const VekMathPoint2D& point, const VekIView_var& view,
                             VekMathTransformation& transformation) {
  VekMathPoint2D before;
  if (FAILED(GetPointInUnbreakView(view, point, before))) return E_FAIL;
  // From the unbroken place to the shown one: (30, 0) less (50, 0) is a shift of (-20, 0).
  const VekMathVector2D shift = point - before;
  VekMathVector inSpace;
  // Shifts within the tolerance are dropped. The left factor acts last, so the shift follows any
  // unfolding already in `transformation`.
  if (shift.Norm() > VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view) &&
      SUCCEEDED(VekDftGenCoordConvertor(view).ViewToSpace(shift, inSpace)))
    transformation = VekMathTransformation(inSpace) * transformation;
  return S_OK;
}

// Takes the last segment whose unfolded start is not beyond the point. With starts at 0, 10 and
// 25, a point at 12 passes the second and stops at the third, so the second one's unfolding stays.
// The first is taken untested, so points before it have an answer too, as do those past the end.
static HRESULT FindUnfolding(const VekMathPoint2D& point, const VekIView_var& view,
                             const SectionProfile& profile, VekMathTransformation& transformation) {
  const VekDftGenCoordConvertor convertor(view);
  for (const SectionSegment& segment : profile.segments) {
    if (!segment.line) return E_FAIL;
    VekMathPoint2D start, end;
    convertor.SpaceToView(segment.unfolding * segment.start, start);
    convertor.SpaceToView(segment.unfolding * segment.end, end);
    const bool isFirst = &segment == &profile.segments.front();
    if (!isFirst && (point - start) * (end - start) < 0) break;
    transformation = segment.unfolding;
  }
  return S_OK;
}

HRESULT GetTransformationAtPoint(const VekMathPoint2D& point, const VekIView_var& view,
                                 VekMathTransformation& transformation) {
  if (!VekIGenerSpec_var(view)) return S_OK;
  const ViewRequest request = ReadViewWithoutBreakouts(view);
  HRESULT rc = S_OK;
  // A single segment has no other to be laid out in line with, so `transformation` stays as it
  // came.
  if (request.section && request.section->IsUnfolded() && request.section->segments.size() > 1)
    rc = FindUnfolding(point, view, *request.section, transformation);
  return request.breaks ? AddBreakShift(point, view, transformation) : rc;
}

HRESULT GetUnfoldTransformation(VekBaseUnknown* object, VekMathTransformation& transformation) {
  if (!object) return E_INVALIDARG;
  VekIDrawItem_var item = object;
  if (!item) return E_FAIL;
  VekISpecObject_var drawnBy;
  int cut = 0;
  VekMathTransformation* unfolding = nullptr;
  if (SUCCEEDED(item->GetSectionDataCut(drawnBy.Receive(), cut)) && VekISketchElement_var(drawnBy) &&
      SUCCEEDED(GetDepliTransfo(drawnBy, &unfolding)) && unfolding) {
    // The transformation is handed over on the heap: it is copied, then deleted here.
    transformation = *unfolding;
    delete unfolding;
  }
  VekIDrwEltInView_var element = item;
  VekIGenerSpec_var parameters = element ? element->GetView() : VekIView_var();
  if (!parameters || !parameters->GetBreakView()) return S_OK;
  // The start of the curve stands for the whole item. In a broken view an item without a curve
  // fails, though the unfolding may have been written by then.
  IDMCurve2D_var curve = item;
  double start[2], end[2];
  if (!curve || FAILED(curve->GetEndPoints(start, end))) return E_FAIL;
  return AddBreakShift({start[0], start[1]}, parameters, transformation);
}
