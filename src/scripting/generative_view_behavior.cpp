#include "scripting/generative_view_behavior.h"

#include <tuple>

#include "api/taken_over.h"
#include "interfaces/operator_place.h"
#include "links/process_manager.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/styles/style_services.h"
#include "scripting/script_arguments.h"
#include "scripting/scripted_object.h"
#include "startup/drafting_settings.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "view_spec/plane_motion.h"

VEK_EXTENSION(VekGenerativeViewBehavior, VekDataExtension, "View", "DrwDetail")
VEK_ANSWERS(VekGenerativeViewBehavior, VekIAGenerativeViewBehavior)

VekGenerativeViewBehavior::VekGenerativeViewBehavior() {
  VekDftGVSToolbox::GetUseGVSSetting(nullptr, m_UseStyle);
}

VekIGenerSpec_var VekGenerativeViewBehavior::Parameters() {
  const VekIView_var view = this;
  return view ? view->GetGenerSpec() : VekIGenerSpec_var();
}

void VekGenerativeViewBehavior::Outdate() {
  if (const VekISpecObject_var feature = VekGetGenerated<VekIHlrView>(VekIDftView_var(this)))
    feature->SetUpToDate(false);
}
template <class Work>
HRESULT VekGenerativeViewBehavior::Change(Work work) {
  const VekIGenerSpec_var parameters = Parameters();
  const HRESULT rc = parameters ? work(*parameters) : E_FAIL;
  if (SUCCEEDED(rc)) Outdate();
  return rc;
}

// ---- Updates ----

// One that is not updated by the library itself.
static bool IsPlainFeature(const VekIView_var& view) {
  return view->IsUpdatedAsFeature();
}
static int GetUpdateMode() {
  return Switch::DRW_NO_GRAttrAtUpdate ? 0 : 1;
}

HRESULT VekGenerativeViewBehavior::StartUpdateStep() {
  const VekIView_var view = this;
  if (!view || !VekDrwIsGeneratedView(view->GetViewType())) return S_OK;
  int status = VekDftNotUpToDate;
  VekDfuDSVToolbox::GetViewUpdateStatus(view, status);
  if (!m_Forced && status == VekDftUpToDate) return S_FALSE;
  return VekDftGenProcessMgrServices::SetNextTask(view, "Geo3D", "Step 1/5");
}

HRESULT VekGenerativeViewBehavior::UpdateView() {
  const VekIView_var view = this;
  if (!view) return E_FAIL;
  if (!IsPlainFeature(view)) {
    const VekIDftGenViewUpdate_var update = VekGetGenerated<VekIDftGenViewUpdate>(VekIDftView_var(this));
    return update ? update->RunUpdate(GetUpdateMode()) : S_OK;
  }
  int locked = 0, status = VekDftNotUpToDate;
  VekDfuDSVToolbox::GetLockStatus(view, locked, 0);
  VekDfuDSVToolbox::GetViewUpdateStatus(view, status);
  if (locked || status == VekDft3DDataDeleted || status == VekDftNo3DDataLoaded) return S_OK;
  if (!m_Forced && StartUpdateStep() == S_FALSE) return S_OK;
  try {
    VekDbiSynchronizeToolbox::Synchronize(view);
    VekISpecObject_var(view)->Update();
    return S_OK;
  } catch (const VekErrorPtr<VekError>&) {
    Trace::DRWERROR.TraPutLN("DRWERROR : VekGenerativeViewBehavior::Update : UPdate Vue KO");
    return E_FAIL;
  }
}

HRESULT VekGenerativeViewBehavior::ForceUpdate() {
  const VekIView_var view = this;
  if (!view) return E_FAIL;
  if (!IsPlainFeature(view)) {
    const VekIDftGenViewUpdate_var update = VekGetGenerated<VekIDftGenViewUpdate>(VekIDftView_var(this));
    return update ? update->UpdateView(GetUpdateMode()) : S_OK;
  }
  bool isLocked = false;
  if (const VekIDrwLock_var lock = view) lock->IsLocked("", isLocked);
  if (isLocked) return E_FAIL;
  m_Forced = 1;
  return StartUpdateStep() == S_FALSE ? S_OK : UpdateView();
}

// ---- The source of older drawings ----

HRESULT VekGenerativeViewBehavior::GetDocument(VekIABase** object) {
  if (!object) return E_INVALIDARG;
  *object = nullptr;
  const VekIView_var view = this;
  if (!view) return E_FAIL;
  const VekILinkableObject_var linked = view->GetLinkedObject();
  if (!VekDemand(linked, "the view is linked to no object: GetLinkObjects tells what it shows"))
    return E_UNEXPECTED;
  if (HRESULT rc = GiveScripted(linked, object); SUCCEEDED(rc)) return rc;
  const VekISpecObject_var feature = linked;
  return feature ? GiveScripted(feature->GetFather(), object) : E_NOINTERFACE;
}

HRESULT VekGenerativeViewBehavior::SetDocument(VekIABase* object) {
  if (!object) return E_INVALIDARG;
  const VekILinkableObject_var linkable = object;
  if (!linkable) return E_NOINTERFACE;
  const VekIView_var view = this;
  return view ? view->SetLink(linkable) : E_FAIL;
}

// ---- Parameters ----

HRESULT VekGenerativeViewBehavior::GetHiddenLinesMode(int& mode) {
  const VekIGenerSpec_var parameters = Parameters();
  if (!parameters) return E_FAIL;
  mode = parameters->GetHiddenLinesMode();
  return S_OK;
}
HRESULT VekGenerativeViewBehavior::SetHiddenLinesMode(int mode) {
  return Change([=](VekIGenerSpec& parameters) {
    parameters.SetHiddenLinesMode(mode);
    return S_OK;
  });
}
HRESULT VekGenerativeViewBehavior::GetFilletRepresentation(int& representation) {
  const VekIGenerSpec_var parameters = Parameters();
  int found = 0;
  const HRESULT rc = parameters ? parameters->GetFilletRepresentation(&found) : E_FAIL;
  if (rc == S_OK) representation = found;
  return rc;
}
HRESULT VekGenerativeViewBehavior::SetFilletRepresentation(int representation) {
  return Change(
      [=](VekIGenerSpec& parameters) { return parameters.SetFilletRepresentation(representation); });
}
HRESULT VekGenerativeViewBehavior::SetGenerativeParameters(int mode) {
  return Change([=](VekIGenerSpec& parameters) { return parameters.SetGenerationMode(mode); });
}
HRESULT VekGenerativeViewBehavior::GetSmallestPartSize(double& size) {
  const VekIGenerSpec_var parameters = Parameters();
  const HRESULT rc = parameters ? parameters->GetSmallestDimensionForPart(&size) : E_FAIL;
  VekDemand(SUCCEEDED(rc), "no part is too small to be drawn");
  return rc;
}
HRESULT VekGenerativeViewBehavior::SetSmallestPartSize(double size) {
  if (!AreFinite({size})) return E_INVALIDARG;
  return Change([=](VekIGenerSpec& parameters) { return parameters.SetSmallestDimensionForPart(size); });
}

// By the number that scripts give it.
static constexpr struct {
  int mode;
  bool light;
} kRasterModes[] = {{0, true}, {32, true}, {1, true}, {3, true}, {1, false}, {3, false}};

HRESULT VekGenerativeViewBehavior::GetRasterMode(int& mode) {
  const VekIGenerSpec_var parameters = Parameters();
  if (!parameters) return E_FAIL;
  int stored = 0;
  bool light = true;
  parameters->GetRasterMode(&stored, &light);
  mode = 0;
  for (int i = 1; i < static_cast<int>(std::size(kRasterModes)); ++i)
    if (kRasterModes[i].mode == stored && kRasterModes[i].light == light) mode = i;
  return S_OK;
}
HRESULT VekGenerativeViewBehavior::SetRasterMode(int mode) {
  const auto& stored = kRasterModes[mode > 0 && mode < static_cast<int>(std::size(kRasterModes)) ? mode : 0];
  return Change(
      [&](VekIGenerSpec& parameters) { return parameters.SetRasterMode(stored.mode, stored.light); });
}

// ---- Style ----

HRESULT VekGenerativeViewBehavior::SetStyle(const char16_t* name) {
  const auto style = ReadStyleName(name);
  if (!style) return E_INVALIDARG;
  const VekIView_var view = this;
  const VekIGenerSpec_var parameters = Parameters();
  const VekIHlrView_var feature = VekGetGenerated<VekIHlrView>(VekIDftView_var(this));
  if (!view || !parameters) return E_FAIL;
  const HRESULT rc = feature ? feature->SetGPSName(&*style, 0) : E_FAIL;
  VekDemand(SUCCEEDED(rc), kNoSuchStyle);
  parameters->InitializeFromSettings(1);
  Outdate();
  return SUCCEEDED(rc) ? S_OK : E_FAIL;
}
HRESULT VekGenerativeViewBehavior::GetStyle(BSTR* name) {
  if (!name) return E_INVALIDARG;
  const VekIHlrView_var feature = VekGetGenerated<VekIHlrView>(VekIDftView_var(this));
  VekUnicodeString style = "DefaultGenerativeStyle.xml";
  if (!VekDemand(feature && SUCCEEDED(feature->GetGPSName(&style)), kNoStyle)) return E_FAIL;
  style.ConvertToBSTR(name);
  return S_OK;
}

// ---- Plane ----

HRESULT VekGenerativeViewBehavior::DefineProjectionPlane(double ux, double uy, double uz, double vx,
                                                         double vy, double vz) {
  const VekISketch_var sketch = this;
  const VekIView_var view = this;
  if (!sketch || !view) return E_INVALIDARG;
  const VekIGenerSpec_var parameters = Parameters();
  if (!parameters) return E_FAIL;
  double x = 0, y = 0, z = 0;
  if (FAILED(parameters->GetAxisSystemOrigin(&x, &y, &z))) x = y = z = 0;
  const ScriptDirections directions{{ux, uy, uz}, {vx, vy, vz}};
  const auto plane = directions.AreLongerThan(0) ? directions.GetPlane({x, y, z}) : std::nullopt;
  if (!plane || !IsSound(*plane)) return E_INVALIDARG;
  parameters->SetProjectionPlane(*plane);
  Outdate();
  return S_OK;
}
HRESULT VekGenerativeViewBehavior::GetProjectionPlaneDirections(double& ux, double& uy, double& uz,
                                                                double& vx, double& vy, double& vz) {
  const VekISketch_var sketch = this;
  if (!sketch) return E_INVALIDARG;
  double origin[3] = {}, u[3] = {}, v[3] = {};
  sketch->GetAbsoluteAxis(origin, u, v);
  std::tie(ux, uy, uz) = std::tie(u[0], u[1], u[2]);
  std::tie(vx, vy, vz) = std::tie(v[0], v[1], v[2]);
  return S_OK;
}
HRESULT VekGenerativeViewBehavior::GetProjectionPlaneNormal(double& x, double& y, double& z) {
  if (!VekIView_var(this)) return E_FAIL;
  const VekIGenerSpec_var parameters = Parameters();
  if (!parameters) return S_FALSE;
  const VekMathVector normal = parameters->GetProjectionPlane().GetNormal();
  std::tie(x, y, z) = std::make_tuple(normal.GetX(), normal.GetY(), normal.GetZ());
  return S_OK;
}

// The view keeps its type, whatever becomes of its plane.
HRESULT VekGenerativeViewBehavior::DefineTypedView(int viewType, const double (&d)[6]) {
  const VekIView_var view = this;
  if (!view) return E_FAIL;
  view->SetViewType(viewType);
  DefineProjectionPlane(d[0], d[1], d[2], d[3], d[4], d[5]);
  return S_OK;
}
HRESULT VekGenerativeViewBehavior::DefineType1View(double ux, double uy, double uz, double vx, double vy,
                                                   double vz) {
  return DefineTypedView(VekDrwFrontView, {ux, uy, uz, vx, vy, vz});
}
HRESULT VekGenerativeViewBehavior::DefineType8View(double ux, double uy, double uz, double vx, double vy,
                                                   double vz) {
  return DefineTypedView(VekDrwIsometricView, {ux, uy, uz, vx, vy, vz});
}
HRESULT VekGenerativeViewBehavior::DefineUnfoldedFromDirections(double ux, double uy, double uz, double vx,
                                                                double vy, double vz) {
  const HRESULT rc = DefineTypedView(VekDrwUnfoldedView, {ux, uy, uz, vx, vy, vz});
  if (SUCCEEDED(rc)) VekFields(this).SetInteger("UnfoldedView", 1);
  return rc;
}
