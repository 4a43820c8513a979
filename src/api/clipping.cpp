// Clips a view: only what lies inside of a closed profile is left of it.
#include "api/derived_view.h"
#include "api/view_modification.h"
#include "platform/drafting/operators.h"
#include "platform/features/services.h"
#include "platform/runtime/scripting.h"
#include "platform/visualisation/events.h"

// The view has at most one detail operator, and that is not replaced.
static bool CanBeClipped(VekIGenerSpec& parameters) {
  return VekDemand(!parameters.GetDetail(), "the view is a detail, or clipped already");
}

// A profile that is not closed leaves the view as it was.
static HRESULT Clip(const VekIDftView_var& view, int kind, const VekISketch_var& profile) {
  // Common end of all ways to clip. The operator is created first and then flagged by SetClipping;
  // RemoveClipping relies on that flag to tell a clipping from the operator of a detail view.
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_NOINTERFACE;
  if (!CanBeClipped(*parameters)) return E_FAIL;
  if (HRESULT rc = CheckOutline(profile, kind == VekDrwExactDetail); FAILED(rc)) return rc;
  if (HRESULT rc = parameters->CreateClipping(profile, nullptr, kind); FAILED(rc)) return rc;
  // The new operator is fetched from the view again, as CreateClipping is asked for nothing but
  // its result code.
  VekIDetail_var detail = parameters->GetDetail();
  if (!detail) return E_FAIL;
  if (HRESULT rc = detail->SetClipping(); FAILED(rc)) return rc;
  VekIModelEvents_var events = detail;
  if (!VekAssert(events)) return E_UNEXPECTED;
  // Sent only after the flag is set, so that whoever receives the event finds a finished clipping.
  VekModify modified(detail);
  events->Dispatch(modified);
  return S_OK;
}

HRESULT VekEDftGenViewModification::ClipBySketch(int kind, VekISketch* profile, bool update) {
  if (!IsDetailKind(kind) || !profile) return E_INVALIDARG;
  if (HRESULT rc = Clip(View(), kind, profile); FAILED(rc)) return rc;
  const HRESULT rc = MarkViewModified(View(), update);
  // The caller's sketch is closed only after a successful clipping, whatever the marking returned;
  // a refused one leaves its edition state alone.
  profile->CloseEdition();
  return rc;
}

template <class Draw>
static HRESULT ClipByNewProfile(const VekIDftView_var& view, int kind, bool update, Draw draw) {
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_NOINTERFACE;
  // Clip tests this as well, but testing it here avoids drawing a profile in a view that cannot
  // take it.
  if (!CanBeClipped(*parameters)) return E_FAIL;
  // The extra parentheses are needed: without them the line would declare a function that takes a
  // view.
  NewProfile profile((VekIView_var(view)));
  HRESULT rc = draw(profile);
  if (SUCCEEDED(rc)) rc = profile.Check(VekClosedProfile);
  if (SUCCEEDED(rc)) rc = Clip(view, kind, static_cast<VekISketch*>(profile));
  return SUCCEEDED(rc) ? MarkProfileModified(view, update) : rc;
}

HRESULT VekEDftGenViewModification::ClipByPolygon(int kind, const VekListVal<VekMathPoint2D>& points,
                                                  bool update) {
  // Fewer than three points enclose no area.
  if (!IsDetailKind(kind) || points.Size() < 3) return E_INVALIDARG;
  return ClipByNewProfile(View(), kind, update,
                          [&](NewProfile& profile) { return profile.DrawOutline(points); });
}
HRESULT VekEDftGenViewModification::ClipByCircle(int kind, const VekMathPoint2D& center, double radius,
                                                 bool update) {
  // Written as a negation so that a NaN radius is refused along with zero and negative ones.
  if (!IsDetailKind(kind) || !(radius > 0)) return E_INVALIDARG;
  return ClipByNewProfile(View(), kind, update,
                          [&](NewProfile& profile) { return profile.DrawCircle(center, radius); });
}

// The operator that defines a detail view stays: without it there would be no view.
HRESULT VekEDftGenViewModification::RemoveClipping(bool update) {
  const VekIDftView_var view = View();
  if (!view) return E_NOINTERFACE;
  VekIGenerSpec_var parameters = view;
  VekIDetail_var detail = parameters ? parameters->GetDetail() : VekISpecObject_var();
  // Nothing to remove counts as success, and the view is not marked. IsClipping must be compared
  // with S_OK, since SUCCEEDED would take S_FALSE for a yes.
  if (!detail || detail->IsClipping() != S_OK) return S_OK;
  VekDibProtectedServices::DeleteSpecAndConnection(detail);
  return MarkProfileModified(view, update);
}
