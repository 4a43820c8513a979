// Opens views to what lies inside: breakouts take material away in front of a plane, and a 3D box shows what
// lies in it.
#include <cmath>
#include <memory>

#include "api/reference_view.h"
#include "api/view_modification.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/scripting.h"
#include "view_feature/view_operators.h"

// ---- Breakouts ----

// Through the middle of what the view shows, and as far before it as that is deep.
static VekMathPlane GetPlaneBefore(const VekMathBox& content, const VekMathPlane& plane) {
  // The content box is projected on a plane whose first axis is the view normal, so the X range of
  // the result is the depth along the sight line. For content from 0 to 40 along the normal, the
  // middle is 20 and the depth 40, so the plane stands at 60, which is 20 beyond the front of the
  // content.
  const VekMathDirection normal = plane.GetNormal(), right = plane.GetFirstDirection();
  const VekMathBox2D extent = content.ProjectOnPlane({VekMathPoint(), normal, right});
  const double depth = extent.GetXMax() - extent.GetXMin();
  return {content.GetCenter() + normal * depth, right, plane.GetSecondDirection()};
}

// Draws the polygon as a new profile in the view, then leaves the rest to AddBreakoutFromSketch.
// The direction and the reference plane that the caller does not give here come from the
// projection plane of the view and the box of its content.
HRESULT VekEDftGenViewModification::AddBreakoutFromPolygon(const VekListVal<VekMathPoint2D>& points,
                                                           const VekMathPlane& depth, bool update) {
  if (!points.Size()) return E_INVALIDARG;
  const VekIView_var view = View();
  const VekIGenerSpec_var parameters = view;
  if (!parameters) return E_NOINTERFACE;
  NewProfile profile(view);
  if (HRESULT rc = profile.DrawOutline(points); FAILED(rc)) return rc;
  // An outline that is not closed ends the call here, before a breakout is asked for.
  if (HRESULT rc = profile.Check(VekClosedProfile); FAILED(rc)) return rc;
  VekISpecObject_var(static_cast<VekISketch*>(profile))->Update();
  VekIHlrView_var feature = GetImpl(0);
  // The box belongs to this method once GetBox3D hands it over, hence the unique_ptr. It is null
  // when the view has no such feature, so the test below must stay ahead of the dereference.
  const std::unique_ptr<VekDraftingBox3D> content(feature ? feature->GetBox3D() : nullptr);
  if (!VekDemand(content && !content->IsEmpty(), "the view shows nothing")) return E_FAIL;
  const VekMathPlane before = GetPlaneBefore(*content, parameters->GetProjectionPlane());
  return AddBreakoutFromSketch(profile, before.GetNormal(), depth, before, update);
}

HRESULT VekEDftGenViewModification::AddBreakoutFromSketch(VekISketch* profile, const VekMathVector& direction,
                                                          const VekMathPlane& depth,
                                                          const VekMathPlane& reference, bool update) {
  const VekIDftView_var view = View();
  const VekIGenerSpec_var parameters = view;
  if (!parameters) return E_FAIL;
  // The difference of the two origins stands for both points in the test below: if a coordinate of
  // either is not finite, the difference is not finite either.
  const VekMathVector way = depth.GetOrigin() - reference.GetOrigin();
  // One norm tests both planes and the direction at once, because a NaN or an infinity in any term
  // survives the sum. Opposite infinities do not cancel but give NaN, which is refused too.
  if (!std::isfinite((way + depth.GetNormal() + reference.GetNormal() + direction).Norm()))
    return E_INVALIDARG;
  if (HRESULT rc = CheckOutline(profile); FAILED(rc)) return rc;
  // CreateBreakout takes the direction as a point, so the vector is laid off from the default
  // point.
  if (FAILED(parameters->CreateBreakout(profile, VekMathPoint() + direction, depth, reference)))
    return E_FAIL;
  return MarkViewModified(view, update);
}

HRESULT VekEDftGenViewModification::RemoveBreakouts(bool update) {
  const VekIDftView_var view = View();
  const VekIGenerSpec_var parameters = view;
  if (!parameters) return E_FAIL;
  VekISpecObject_var before;
  // The view is asked anew after each deletion, until it has no breakout left. Getting the one
  // just deleted a second time means that the deletion had no effect, and the comparison then ends
  // a loop that would otherwise run forever. A view without breakouts passes straight to the
  // marking.
  while (VekISpecObject_var breakout = parameters->GetBreakout()) {
    if (breakout == before) return E_FAIL;  // it cannot be deleted
    if (HRESULT rc = VekDibProtectedServices::DeleteSpecAndConnection(breakout); FAILED(rc)) return rc;
    before = breakout;
  }
  return MarkViewModified(view, update);
}

// Adds a breakout to the "Operator" list of a view and then announces it. The view must have that
// attribute already; a null breakout, for instance from a copy that failed, is refused before the
// list is touched.
static HRESULT Attach(const VekISpecObject_var& breakout, const VekISpecObject_var& view) {
  if (!VekAssert(breakout) || !VekAssert(view && view->GetAttribute("Operator"))) return E_UNEXPECTED;
  VekFields(view).AddFeature("Operator", breakout);
  AnnounceOperator(view, breakout);
  return S_OK;
}

HRESULT VekEDftGenViewModification::CopyBreakoutsTo(VekIView* target, bool update) {
  if (!target) return E_INVALIDARG;
  const VekIGenerSpec_var parameters = View();
  if (!parameters || target->GetViewKind() != 0) return E_FAIL;
  const VekListValVekISpecObject_var breakouts = parameters->GetBreakouts();
  // An empty list is reported as a failure rather than as a copy of nothing.
  if (!VekDemand(breakouts.Size(), "the view has no breakout")) return E_FAIL;
  int locked = 0;
  HRESULT rc = VekDfuDSVToolbox::GetLockStatus(target, locked, 0);
  if (!locked)
    for (const VekISpecObject_var& breakout : breakouts)
      rc = Attach(InstanciateForCopy(breakout, "", nullptr, "VekISpecObject"), target);
  return SUCCEEDED(rc) ? MarkViewModified(target, update) : rc;
}

// ---- The 3D box ----

HRESULT VekEDftGenViewModification::SetBox3D(const VekMathPoint& corner, const VekMathVector& alongI,
                                             const VekMathVector& alongJ, const VekMathVector& alongK,
                                             bool update) {
  const VekIDftView_var view = View();
  VekIDftGenView_var generative = GetImpl(0);
  if (!generative || !view) return E_NOINTERFACE;
  // SetBox3DPoints takes the three edges as points measured from the origin, not from the corner.
  // With the corner at (10, 0, 0) and alongI (5, 0, 0), the second argument is (5, 0, 0) and not
  // (15, 0, 0).
  const VekMathPoint origin;
  if (HRESULT rc = generative->SetBox3DPoints(corner, origin + alongI, origin + alongJ, origin + alongK);
      FAILED(rc))
    return rc;
  return MarkViewModified(view, update);
}

// Mind the order: clients give the mode first, the generative view takes the type first. Both are
// int, so the compiler would not notice a swap.
HRESULT VekEDftGenViewModification::SetBox3DClipping(int mode, int type) {
  VekIDftGenView_var generative = GetImpl(0);
  return generative ? generative->SetBox3DClipping(type, mode) : E_FAIL;
}

HRESULT VekEDftGenViewModification::CopyBox3DTo(VekIDftView* target, bool update) {
  if (!target) return E_INVALIDARG;
  const VekIDftGenView_var own = GetImpl(0);
  if (!own) return E_NOINTERFACE;
  const auto other = VekGetGenerated<VekIDftGenView>(target);
  if (!other || VekIView_var(target)->GetViewKind() != 0) return E_FAIL;
  // The ends go from one view to the other just as they were read, so the convention of SetBox3D,
  // edges as points from the origin, holds without a conversion.
  VekMathPoint corner, ends[3];
  int type = 0, mode = 0;
  // Each step runs only if those before it succeeded. Box and clipping are both read before the
  // target is written, so a view without a box leaves the target unchanged.
  HRESULT rc = own->GetBox3DPoints(&corner, &ends[0], &ends[1], &ends[2]);
  VekDemand(SUCCEEDED(rc), "the view has no box");
  if (SUCCEEDED(rc)) rc = own->GetBox3DClipping(&type, &mode);
  if (SUCCEEDED(rc)) rc = other->SetBox3DPoints(corner, ends[0], ends[1], ends[2]);
  if (SUCCEEDED(rc)) rc = other->SetBox3DClipping(type, mode);
  if (FAILED(rc)) return rc;
  MarkViewModified(target, update);
  const VekIDftView_var view = View();
  return view ? MarkViewModified(view, update) : E_NOINTERFACE;
}

// Like SetBox3DClipping, this passes the call on and does not mark the view as modified, whereas
// SetBox3D and CopyBox3DTo do.
HRESULT VekEDftGenViewModification::RemoveBox3D() {
  VekIDftGenView_var generative = GetImpl(0);
  return generative ? generative->RemoveBox3D() : E_FAIL;
}
