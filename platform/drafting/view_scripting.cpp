/*
 * Lets scripts read and change the scale of sheets and views, and reach the links of a generated
 * view. A sheet holds its scale in a field, while a view passes the calls on to its own
 * VekIDftView interface.
 */
#include "platform/drafting/view_scripting.h"

#include <cmath>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"

// Infinity would pass the comparison alone, hence isfinite; 0, -1 and NaN are refused too, and
// both setters then answer E_INVALIDARG before anything is stored.
static bool IsScale(double scale) {
  return VekDemand(std::isfinite(scale) && scale > 0, "the scale must be greater than 0");
}

class VekESheetScale : public VekIADrawingScale {
  VEK_COMPONENT(VekESheetScale)
 public:
  HRESULT GetScale(double& scale) override {
    // 1 is the fallback for a sheet without this field.
    scale = VekFields(GetImpl(0)).GetDouble("Scale", 1);
    return S_OK;
  }
  HRESULT SetScale(double scale) override {
    return IsScale(scale) ? VekFields(GetImpl(0)).SetDouble("Scale", scale) : E_INVALIDARG;
  }
};
VEK_EXTENSION(VekESheetScale, VekCodeExtension, "Sheet")
VEK_ANSWERS(VekESheetScale, VekIADrawingScale)

class VekEScriptedView : public VekIADrawingScale, public VekIALinkedView {
  VEK_COMPONENT(VekEScriptedView)
 public:
  HRESULT GetScale(double& scale) override { return VekIDftView_var(this)->GetScale(scale); }
  HRESULT SetScale(double scale) override {
    return IsScale(scale) ? VekIDftView_var(this)->SetScale(scale) : E_INVALIDARG;
  }
  HRESULT GetViewLinks(VekIAGenerativeViewLinks** links) override {
    if (!links) return E_INVALIDARG;
    *links = nullptr;
    const auto feature = VekGetGenerated<VekIHlrView>(this);
    VekIDftGenViewLinks_var kept;
    // The feature is tested first, as a view without one has nothing to call; either failure gives
    // E_FAIL and leaves *links null.
    return feature && SUCCEEDED(feature->GetViewLinks(kept.Receive()))
               ? VekIAGenerativeViewLinks_var(kept).GiveTo(links)
               : E_FAIL;
  }
};
VEK_EXTENSION(VekEScriptedView, VekCodeExtension, "View")
VEK_ANSWERS(VekEScriptedView, VekIADrawingScale)
VEK_ANSWERS(VekEScriptedView, VekIALinkedView)
