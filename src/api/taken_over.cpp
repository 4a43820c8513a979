/*
 * Settles what a new view inherits from its reference, then copies it. The mask is worked out
 * first, from the client's wish, the settings and the styles of both views;
 * ApplyCreationOrientation then acts on the result. Axis system and scan mode are copied whatever
 * the mask says, while the dress-up settings need their bit and a view whose style does not decide
 * them.
 */
#include "api/taken_over.h"

#include "interfaces/generated_view.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/patterns.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"
#include "startup/drafting_settings.h"

// ---- The mask ----

// Clients may ask for what they like: settings decide, as long as nobody switches back to older code.
int TakenOver::GetCreationPropagationMask(int mask) {
  // When this answers false, the client's mask passes through untouched. Otherwise it is replaced
  // and not combined: with GenPropagation at 0, a request for breakouts alone comes out as
  // VekDrwTakeSettings alone.
  if (!VekDftXtuRescue::UseOldCode("VEK_DFT_PROPAGATE_OPS", 1)) return mask;
  return ReadDraftingSetting("GenPropagation", 0)
             ? VekDrwTakeSettings | VekDrwTakeBreaks | VekDrwTakeBreakouts
             : int{VekDrwTakeSettings};
}

int TakenOver::ComputeCreationOptions(int mask, VekIDftView* reference, const VekUnicodeString& style) {
  mask = GetCreationPropagationMask(mask);
  const auto feature = VekGetGenerated<VekIHlrView>(reference);
  VekUnicodeString referenceStyle;
  // A style name that cannot be read counts as different. A reference without a generated feature
  // does not, so the style bit then survives if a style was given.
  const bool differs =
      feature && (FAILED(feature->GetGPSName(&referenceStyle)) || !(referenceStyle == style));
  return style.IsEmpty() || differs ? mask & ~VekDrwTakeStyle : mask;
}

// ---- Orientation ----

HRESULT TakenOver::ApplyCreationOrientation(const VekIView_var& reference, const VekIView_var& view,
                                            int mask) {
  constexpr char kOldPosition[] = "GenOldPosition", kUnfolded[] = "UnfoldedView";
  VekIGenerSpec_var from = reference, to = view;
  if (!from || !to) return E_INVALIDARG;
  // Only a set flag is carried over; a reference without it does not clear the view's own.
  if (VekFields(FindViewFeature(reference)).GetBoolean(kOldPosition))
    VekFields(FindViewFeature(view)).SetBoolean(kOldPosition, true);
  VekISpecObject_var axisSystem;
  // A reference that yields no axis system is no error, but failing to copy one that exists is.
  if (SUCCEEDED(from->GetAxisSystem(VekISpecObject::ClassId(), axisSystem.ReceiveAny())) && axisSystem)
    if (HRESULT rc = to->CopyAxisSystem(axisSystem); FAILED(rc)) return rc;
  int scan = 0;
  if (HRESULT rc = from->GetScan3DRepsMode(&scan); FAILED(rc)) return rc;
  if (HRESULT rc = to->SetScan3DRepsMode(scan); FAILED(rc)) return rc;
  // Any positive value arrives as 1, so a 3 in the reference is not kept as 3.
  if (VekFields(reference).GetInteger(kUnfolded) > 0) VekFields(view).SetInteger(kUnfolded, 1);

  bool styleDecides = false;
  // The result is not looked at: if the call writes nothing, styleDecides stays false and the mask
  // alone decides.
  VekDftGVSToolbox::GetUseGVSSetting(FindViewFeature(view), styleDecides);
  return mask & VekDrwTakeSettings && !styleDecides ? CopyDressUpSettings(from, to) : S_OK;
}

// ---- Settings ----

// A setting that the one view does not tell leaves the other as it is.
template <class T>
static HRESULT Copy(const VekIGenerSpec_var& from, const VekIGenerSpec_var& to,
                    HRESULT (VekIGenerSpec::*get)(T*, bool*), HRESULT (VekIGenerSpec::*set)(T)) {
  T value = {};
  return SUCCEEDED((*from.*get)(&value, nullptr)) ? (*to.*set)(value) : S_OK;
}

// Stops at the first setting that cannot be written, and those copied before it stay changed.
HRESULT TakenOver::CopyDressUpSettings(const VekIGenerSpec_var& from, const VekIGenerSpec_var& to) {
  using Spec = VekIGenerSpec;
  if (!from || !to) return E_INVALIDARG;
  if (HRESULT rc = Copy(from, to, &Spec::GetFilletRepresentation, &Spec::SetFilletRepresentation); FAILED(rc))
    return rc;
  to->SetHiddenLinesMode(from->GetHiddenLinesMode());
  for (const char* type : {VekIDrwAxisLine::ClassName(), VekIDrwCenterLine::ClassName(),
                           VekIDrwThread::ClassName(), VekIDrwPattern::ClassName(), "GenSmoothEdges"}) {
    bool extracted = false;
    // A type whose mode cannot be read is skipped, so the others are still copied; only a failed
    // write ends the loop.
    if (FAILED(from->GetExtractionMode(type, &extracted))) continue;
    if (HRESULT rc = to->SetExtractionMode(type, extracted); FAILED(rc)) return rc;
  }
  if (HRESULT rc = Copy(from, to, &Spec::Get3DColorInheritance, &Spec::Set3DColorInheritance); FAILED(rc))
    return rc;
  if (HRESULT rc = Copy(from, to, &Spec::GetClashDetectionMode, &Spec::SetClashDetectionMode); FAILED(rc))
    return rc;
  return Copy(from, to, &Spec::GetPolyhedralDataIntegrationInExact,
              &Spec::SetPolyhedralDataIntegrationInExact);
}
