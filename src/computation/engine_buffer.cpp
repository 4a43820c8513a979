#include "computation/engine_buffer.h"

#include <algorithm>

#include "interfaces/view_feature.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/math/transformations.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDrwHLRMediator, VekStandalone, VekNull)

// ---- One engine ----

static int ChooseMode(int asked) {
  if (!Switch::DRW_AdvancedHLRMotor) return asked;
  const int forced = Switch::HlrEngineMode();
  return forced == 7 ? 0 : forced;
}

VekDrwHLRMediator::VekDrwHLRMediator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     int mode, VekIHlrView* view)
    : mode_(ChooseMode(mode)) {
  if (mode_ == 0)
    classic_ = std::make_unique<VekHLRComputer>(configuration, 0);
  else
    advanced_.reset(VekCreateAdvancedExactHLR(factory, configuration, mode_ == 2));
  SetOcclusion(view);
}

// Whether edges that lie exactly under nearer ones are left out.
void VekDrwHLRMediator::SetOcclusion(VekIHlrView* view) {
  constexpr int kLeavesThemOut = 6424002;
  bool wanted = false;
  int mark = 0;
  if (VekIHlrViewLists_var feature = view) {
    int version = 0;
    if (VekIDftGenVersion_var versioned = view) versioned->GetGenVersion(&version);
    wanted = VekFields(view).GetBoolean("DrwForceHLROcclusionDetection", version >= kLeavesThemOut);
    feature->GetMarkedIdentifier(mark);
  }
  if (mark == VekKeepsCoveredEdges) wanted = false;
  if (Switch::DRW_ForceOcclusionDetection) wanted = true;
  if (Switch::DRW_NOHLROcclusionDetection) wanted = false;
  if (!wanted) {
    if (classic_) classic_->DeactivateDRW_HLRemoveBackSuperimposedEdges();
    if (advanced_) advanced_->DeactivateRemoveBackSuperimposedEdges();
  } else if (mark == VekFindsCoveredEdges) {
    if (classic_) classic_->SetAdvancedOcclusionComputationMode(1);
    if (advanced_) advanced_->SetAdvancedOcclusion(1);
  }
}

int VekDrwHLRMediator::AddBody(VekBaseUnknown* body, const VekMathTransformation* placement,
                               VekHLRComputerFlag flag, int option) {
  if (!body) return 0;
  if (classic_) return classic_->AddBody(body, placement, flag);
  return advanced_ ? advanced_->AddBody(body, placement, option) : 0;
}

void VekDrwHLRMediator::AddViewWithProjection(const VekMathPlane& projectionPlane, VekPlane* plane) {
  if (advanced_) advanced_->SetView(plane);
  if (!classic_) return;
  const VekMathVector up = projectionPlane.GetSecondDirection();
  const VekMathVector sight = VekMathDirection(up ^ projectionPlane.GetFirstDirection());
  const VekMathPoint origin = projectionPlane.GetOrigin();
  classic_->SetSag(0.1);
  classic_->SetViewParameters(origin - sight, origin, 0);
  classic_->SetUpVector(up);
}

void VekDrwHLRMediator::Compute() {
  if (classic_) classic_->Compute();
  if (advanced_) advanced_->Compute();
}
VekHLRResultBrowser* VekDrwHLRMediator::GetResult() {
  if (classic_) return classic_->GetResult();
  return advanced_ ? advanced_->GetResult() : nullptr;
}
void VekDrwHLRMediator::ReleaseResult() {
  if (classic_) classic_->ReleaseResult();
  if (advanced_) advanced_->ReleaseResult();
}
void VekDrwHLRMediator::Reset() {
  if (classic_) classic_->Reset();
  if (advanced_) advanced_->ReleaseResult();
}
void VekDrwHLRMediator::SetExactMode() {
  if (classic_) classic_->SetExactMode();
}
void VekDrwHLRMediator::SetPolyhedricMode() {
  if (classic_) classic_->SetPolyhedricMode();
}
void VekDrwHLRMediator::SetOutputHiddenLines() {
  if (classic_) classic_->SetOutputHiddenLines();
}
void VekDrwHLRMediator::SkipHidden(int body) {
  if (advanced_) advanced_->SkipHidden(body);
}
void VekDrwHLRMediator::SetAutoHideComputationMode(bool on) {
  if (advanced_) advanced_->SetAutoHideMode(on);
}

// ---- Engines of a drawing ----

namespace {

struct Engine {
  VekDocument* document;
  VekDrwHLRMediator_var mediator;
  std::vector<VekIHlrView*> views;  // they leave when they are removed
};
std::vector<Engine> theEngines;

VekDocument* DocumentOf(VekIHlrView* view) {
  VekILinkableObject_var linkable = view;
  return linkable ? linkable->GetDocument() : nullptr;
}

VekIGenerSpec_var ParametersOf(VekBaseUnknown* viewFeature) {
  VekISpecObject_var feature = viewFeature;
  VekIView_var view = feature ? feature->GetFather() : VekISpecObject_var();
  return view ? view->GetGenerSpec() : VekIGenerSpec_var();
}

VekDrwHLRMediator_var Create(VekIHlrView* view, VekSoftwareConfiguration* configuration, int mode) {
  VekIDrwAccessContainer_var access = VekBaseUnknown_var(view);
  VekGeoFactory_var factory;
  if (access) access->GetContainer(VekGeoFactory::ClassId(), factory.ReceiveAny());
  VekDrwHLRMediator_var mediator = new VekDrwHLRMediator(
      factory, configuration, mode < 0 ? VekDrwHLRBuffer::GetDefaultMode(view) : mode, view);
  VekIGenerSpec_var parameters = ParametersOf(view);
  mediator->SetAutoHideComputationMode(
      Switch::DRW_AutoHideCheck ||
      (parameters && parameters->GetHiddenLinesMode() == VekDrwAutomaticHiddenLines));
  return mediator;
}

}  // namespace

int VekDrwHLRBuffer::GetDefaultMode(VekBaseUnknown* viewFeature) {
  bool clashes = false;
  VekIGenerSpec_var parameters = ParametersOf(viewFeature);
  if (!parameters || FAILED(parameters->GetClashDetectionMode(&clashes))) return 0;
  return clashes ? 2 : 1;
}

VekDrwHLRMediator_var VekDrwHLRBuffer::GetHLRMotorForView(VekIHlrView* view, int mode) {
  VekDocument* document = view ? DocumentOf(view) : nullptr;
  if (!document) return nullptr;
  if (mode < 0) mode = GetDefaultMode(view);
  for (Engine& engine : theEngines) {
    if (engine.document != document || engine.mediator->GetMode() != mode) continue;
    const bool serves = std::find(engine.views.begin(), engine.views.end(), view) != engine.views.end();
    if (!serves && mode != 0) continue;
    if (!serves) engine.views.push_back(view);
    return engine.mediator;
  }
  theEngines.push_back({document, Create(view, nullptr, mode), {view}});
  return theEngines.back().mediator;
}

VekDrwHLRMediator_var VekDrwHLRBuffer::GetSpecificHLRMotorForView(VekIHlrView* view,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  int mode) {
  return view && DocumentOf(view) ? Create(view, configuration, mode) : VekDrwHLRMediator_var();
}

void VekDrwHLRBuffer::ReleaseHLRMotorForView(VekIHlrView* view) {
  std::erase_if(theEngines, [&](Engine& engine) {
    std::erase(engine.views, view);
    return engine.views.empty();
  });
}
