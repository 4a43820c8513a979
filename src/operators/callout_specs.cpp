// Section and projection operators tell annotation callouts where to stand and what to show.
#include "interfaces/callout_profile.h"
#include "interfaces/operator_place.h"
#include "interfaces/view_operators.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "platform/runtime/errors.h"

namespace {

class CalloutSpec : public VekIDrwCalloutSpec {
 public:
  bool IsDefinitionAvailable() override { return true; }
  HRESULT GetCalloutDefinition(MultiPlaneCalloutDefinition** definition) override;
  HRESULT GetIdentifier(VekICkeParm_var& parameter) override;
  HRESULT AddObserver(VekBaseUnknown* observer) override {
    return Pass(observer, &VekISheetViewsObservable::AddObserver,
                &VekIGenSectionProfileObservable::AddObserver);
  }
  HRESULT RemoveObserver(VekBaseUnknown* observer) override {
    return Pass(observer, &VekISheetViewsObservable::RemoveObserver,
                &VekIGenSectionProfileObservable::RemoveObserver);
  }

 private:
  // Callouts follow the views of the sheet, and the profile.
  HRESULT Pass(VekBaseUnknown* observer,
               HRESULT (VekISheetViewsObservable::*toViews)(const VekBaseUnknown_var&),
               HRESULT (VekIGenSectionProfileObservable::*toProfile)(VekBaseUnknown*));
};

HRESULT CalloutSpec::GetCalloutDefinition(MultiPlaneCalloutDefinition** definition) {
  if (!definition) return E_INVALIDARG;
  const VekBaseUnknown_var viewOperator = GetImpl(0);
  const VekISketch_var sketch = FindProfile(viewOperator);
  const VekIView_var parent = FindCalloutView(viewOperator);
  if (!VekAssert(sketch) || !VekAssert(parent) || !VekAssert(parent->GetGenerSpec())) return E_UNEXPECTED;
  std::vector<VekMathPoint2D> points = ReadCalloutProfile(viewOperator, parent).points;
  if (VekFields(viewOperator).GetInteger("Rotation") == -1) std::reverse(points.begin(), points.end());
  VekListValVekMathPoint2D corners;
  for (const VekMathPoint2D& point : points) corners.Append(point);
  *definition = new MultiPlaneCalloutDefinition(GetPlane(sketch), corners);
  return S_OK;
}

HRESULT CalloutSpec::GetIdentifier(VekICkeParm_var& parameter) {
  parameter = nullptr;
  VekISpecObject_var viewOperator = GetImpl(0);
  if (!viewOperator) return E_FAIL;
  parameter = FindIdentifier(viewOperator);
  return VekAssert(parameter) ? S_OK : E_UNEXPECTED;
}

HRESULT CalloutSpec::Pass(VekBaseUnknown* observer,
                          HRESULT (VekISheetViewsObservable::*toViews)(const VekBaseUnknown_var&),
                          HRESULT (VekIGenSectionProfileObservable::*toProfile)(VekBaseUnknown*)) {
  const VekIView_var parent = FindCalloutView(GetImpl(0));
  VekISheetViewsObservable_var sheet = parent ? parent->GetSheet() : VekISheet_var();
  VekIGenSectionProfileObservable_var profile = GetImpl(0);
  if (!VekAssert(sheet) || !VekAssert(profile)) return E_UNEXPECTED;
  return VekAssert(SUCCEEDED((sheet->*toViews)(observer))) &&
                 VekAssert(SUCCEEDED((profile->*toProfile)(observer)))
             ? S_OK
             : E_UNEXPECTED;
}

}  // namespace

class VekEGenSectionCalloutSpec : public CalloutSpec {
  VEK_COMPONENT(VekEGenSectionCalloutSpec)
};
VEK_EXTENSION(VekEGenSectionCalloutSpec, VekDirectExtension, "Section")
VEK_ANSWERS(VekEGenSectionCalloutSpec, VekIDrwCalloutSpec)

class VekEGenProjCalloutSpec : public CalloutSpec {
  VEK_COMPONENT(VekEGenProjCalloutSpec)
};
VEK_EXTENSION(VekEGenProjCalloutSpec, VekDirectExtension, "Projection")
VEK_ANSWERS(VekEGenProjCalloutSpec, VekIDrwCalloutSpec)
