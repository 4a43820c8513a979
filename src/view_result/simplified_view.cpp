// Views that wait for their update: until then a quick picture shows what they are about.
#include "interfaces/operator_place.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/features/fields.h"
#include "platform/visualisation/events.h"
#include "startup/traces.h"
#include "view_feature/update_operators.h"
#include "view_result/view_run.h"
#include "view_spec/position_keeper.h"

class VekDrwSimplifiedUpdate : public VekIDftGenViewSimplifiedUpdate {
  VEK_COMPONENT(VekDrwSimplifiedUpdate)
 public:
  HRESULT Compute() override;
  HRESULT IsASimplifiedView(bool* simplified) override {
    if (!simplified) return E_INVALIDARG;
    *simplified = VekFields(GetImpl(0)).Has("SimplifiedView");
    return S_OK;
  }

 private:
  void ComputeResult(VekIGenerSpec& parameters);
};
VEK_EXTENSION(VekDrwSimplifiedUpdate, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekDrwSimplifiedUpdate, VekIDftGenViewSimplifiedUpdate)

// The picture is a stopgap: what it lacks comes with the next update, and with it the errors.
void VekDrwSimplifiedUpdate::ComputeResult(VekIGenerSpec& parameters) {
  const VekIHlrView_var feature = GetImpl(0);
  OrientView(parameters);
  try {
    feature->ClearResult(1);
    if (const VekIDrwResult_var result = feature) result->Build();
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekHlrView::Build -----> Pb pendant 'vidage' : on continue");
    feature->ClearResult(1);  // a detail that lies beside the model, say, would show all of it
  }
  VekIHlrViewLists_var(feature)->ComputeEncombrancy2D();  // who asked for it later would end undo
}

// In the view that a new one was taken from, and where the view itself is broken.
static void AddCallouts(const VekIView_var& view, VekIGenerSpec& parameters, bool isNew) {
  VekISpecObject_var source = parameters.GetDetail();
  if (!source) source = parameters.GetSection();
  if (!source) source = parameters.GetProjection();
  const VekIView_var marked = isNew ? FindCalloutView(source) : VekIView_var();
  if (marked && !marked->IsEqual(view)) marked->CreateCallout(source, 1);
  if (const VekISpecObject_var breaks = parameters.GetBreakView())
    for (const VekISpecObject_var& lines : VekFields(breaks).GetFeatures("BrokenLn"))
      view->CreateCallout(lines, 1);
}

HRESULT VekDrwSimplifiedUpdate::Compute() {
  const VekISpecObject_var feature = GetImpl(0);
  const VekFields fields(feature);
  const VekIView_var view = feature->GetFather();
  if (!fields.Has("SimplifiedView") || !view || view->GetViewKind() != 0) return S_OK;
  const bool isNew = fields.Has("OnCreation");
  const VekDrwViewPosComputer_var positions = new VekDrwViewPosComputer(feature);
  positions->StorePositions(1);
  if (const VekIGenerSpec_var parameters = view) {
    ComputeResult(*parameters);
    AddCallouts(view, *parameters, isNew);
  }
  positions->RestorePositions();
  VekDibVisuEventsToolbox::DispatchModify(feature);
  VekIHlrView_var(feature)->SetUpdateStatus(0);
  RefreshPosition(view);
  return S_OK;
}
