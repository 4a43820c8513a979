/*
 * Runs the hidden-line engine over the bodies of a view, in one pass for those computed together
 * and one for each that stands alone. Bodies are added first; Prepare then lets a filter set their
 * states and counts the passes, and NextPass is called until it answers kEnd. The state of a body
 * decides its pass, and its engineIndex, valid for one pass only, links it to the result. Within a
 * pass the reader selects a body with SetCurrentBody before asking for visibility.
 */
#include "computation/hlr_manager.h"

#include "links/process_manager.h"
#include "loading/element_filter.h"
#include "platform/visualisation/objects.h"
#include "requests/light_bag.h"
#include "startup/switches.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"

static constexpr int kWiresGoWithTheOthers = 5015000;

// wiresStandAlone_ is fixed here because Prepare, NextPass and both compute methods must sort
// wires the same way; otherwise the count of passes would not match the passes.
VekDrwHLRMgr::VekDrwHLRMgr(VekIView* view, VekIHlrView* feature, const ViewRequest& request, int filterMask)
    : view_(view),
      feature_(feature),
      request_(request),
      filterMask_(filterMask),
      wiresStandAlone_(request.version < kWiresGoWithTheOthers) {}

VekDrwHLRMgr::~VekDrwHLRMgr() {
  if (engine_) engine_->Reset();
}

// ---- Bodies ----

int VekDrwHLRMgr::AddBody(VekBaseUnknown* object, const VekMathTransformation& placement, int hiddenLines,
                          int option, VekBaseUnknown* source, bool alwaysVisible) {
  Body body;
  body.object = object;
  body.source = source;
  body.placement = placement;
  body.hiddenLines = hiddenLines;
  body.option = option;
  if (VekBody_var exact = object) {
    // A body that equals its source was not cut. One real cut sets the flag for the whole view and
    // changes both the filter mask and the representation that is filtered.
    if (source && !exact->IsEqual(source)) hasCutBodies_ = true;
    if (request_.wires == VekDrwWiresAlwaysVisible && exact->GetDimension() == 1) body.state = kWire;
  } else if (auto* rep = VekSysDynamicCast<Vek3DRep>(object)) {
    // One mesh turns the whole view polyhedral unless the request mixes meshes. Its bag is built
    // at once, already placed, so PrepareBags skips it.
    if (!request_.mixesMeshes) isPolyhedral_ = true;
    body.bag = std::make_unique<OwnedRep>();
    body.bag->Reset(PutIntoBag(*rep, true, placement));
  } else if (!VekIPolyBodyHolder_var(object)) {
    return 0;
  }
  if (alwaysVisible) body.state = kWire;
  bodies_.push_back(std::move(body));
  // The size after the insertion, so numbers start at 1 and body n is bodies_[n - 1].
  return GetNbBodies();
}

int VekDrwHLRMgr::ChooseFilterMask() const {
  // Small bodies did not come this far.
  int mask = filterMask_ & ~(VekDrwFilter::kSections | VekDrwFilter::kBoxSize);
  // What a body was cut from may be hidden where the rest of it is not.
  if (hasCutBodies_ && request_.CutsBodies()) mask &= ~VekDrwFilter::kOcclusion;
  // Occlusion comes back for polyhedral views even if the cut bodies have just removed it.
  return isPolyhedral_ ? mask | VekDrwFilter::kOcclusion : mask;
}

int VekDrwHLRMgr::Prepare() {
  UpdateProbe probe("PreProcessor");
  const int mask = ChooseFilterMask();
  // A lone exact body has nothing to be compared with and keeps its state; a polyhedral view is
  // filtered even with one body.
  if (mask && (GetNbBodies() >= 2 || isPolyhedral_)) Classify(mask);

  int together = 0, alone = 0;
  for (const Body& body : bodies_) {
    if (body.state == kAlone || (body.state == kWire && wiresStandAlone_))
      ++alone;
    else if (body.state != kOut)
      ++together;
  }
  // Three common bodies and two alone make 2 + 1 = 3 passes; without common ones it would be 2.
  passes_ = alone + (together > 0);
  VekDftUpdateMonitor::GetUpdateMonitor()->AddInteger("NbCalculsHLR", passes_, "PreProcessing");
  return passes_;
}

// Every body gets a representation under its placement: the filter looks at those. Exact ones show no more
// than their corners where nobody asks what they hide.
bool VekDrwHLRMgr::PrepareBags(bool areMeasured) {
  for (Body& body : bodies_) {
    if (body.bag || !VekBody_var(body.object)) continue;
    // Once any body is cut, the filter looks at the source where there is one.
    const VekBaseUnknown_var shown = hasCutBodies_ && body.source ? body.source : body.object;
    const VekBody_var exact = shown;
    VekRep* rep = nullptr;
    if (exact && areMeasured) {
      VekMathBox box;
      exact->GetBoundingBox(box);
      rep = ShowCorners({box});
    } else if (VekI3DGeoVisu_var visualisation = shown) {
      rep = visualisation->GetRep();
    }
    // One body without a representation makes Classify give up, and the states stay as AddBody set
    // them.
    if (!rep) return false;
    auto* bag = new Vek3DFinalBagRep;
    bag->AddChild(*rep);
    bag->SetMatrix(GetMatrixFor(*rep, body.placement));
    body.bag = std::make_unique<OwnedRep>();
    body.bag->Reset(bag);
  }
  return true;
}

void VekDrwHLRMgr::Classify(int mask) {
  using Status = VekDrwFilterStatus;
  VekDrwFilter filter(view_, request_);
  if (!PrepareBags(!(mask & VekDrwFilter::kOcclusion) && !filter.IsProjectedBoxFilterActive())) return;
  std::vector<Body*> filtered;
  for (Body& body : bodies_)
    if (body.bag && body.state != kWire) {
      filter.AddElement({.element = body.bag->Get(),
                         .keptWhenHidden = body.hiddenLines != 0,
                         .noOcclusion1 = body.option != 0});
      filtered.push_back(&body);
    }
  if (filtered.empty()) return;
  filter.ComputeStatus(mask);
  // Relies on the filter keeping its elements in the order in which they were added, so filtered
  // must grow in step with AddElement.
  for (std::size_t i = 0; i < filtered.size(); ++i) {
    const int status = filter.GetElements()[i].status;
    const bool isDrawn = status == Status::kUndecided || status >= Status::kCut;
    // The filter's number is stored as it is, so kOut and kAlone in State must agree with
    // VekDrwFilterStatus.
    filtered[i]->state = isDrawn ? int(kCommon) : status;
  }
  filter.RemoveElements(false);
}

// ---- Passes ----

VekDrwHLRMgr::Pass VekDrwHLRMgr::NextPass() {
  // The browser belongs to the engine, so the pointer is dropped before the engine is reset.
  // Clearing engineIndex makes SetCurrentBody refuse the bodies of the previous pass.
  browser_ = nullptr;
  currentBody_ = 0;
  for (Body& body : bodies_) body.engineIndex = 0;
  if (engine_) engine_->Reset();
  if (++pass_ > passes_) return kEnd;
  VekDftGenProcessMgrServices::SetNextTask(view_, "HLR", "Step 3/5", nullptr, isPolyhedral_ ? pass_ : 0);
  int alone = 0;
  for (const Body& body : bodies_)
    if (body.state == kAlone || (body.state == kWire && wiresStandAlone_)) ++alone;
  const bool hasCommonPass = passes_ > alone;
  // The common pass comes first and shifts the others: with 3 passes and 2 bodies alone, pass 2
  // becomes ComputeAlone(1). Without a common pass, pass 1 does.
  return hasCommonPass && pass_ == 1 ? ComputeTogether() : ComputeAlone(pass_ - hasCommonPass);
}

int VekDrwHLRMgr::HandOver(Body& body) {
  // A mesh goes in as its bag, which already holds the placement, so none is passed; an exact body
  // gets its placement separately.
  if (isPolyhedral_ && body.bag && !VekBody_var(body.object)) {
    auto* bag = VekSysDynamicCast<Vek3DBagRep>(body.bag->Get());
    if (!bag || bag->GetBox().GetDiagonal() == 0) return 0;
    body.engineIndex = engine_->AddBody(bag, nullptr, VekHLROrdinaryBody, 0);
  } else {
    const bool isWire = body.state == kWire;
    body.engineIndex = engine_->AddBody(body.object, &body.placement,
                                        isWire ? VekHLRWireBody : VekHLROrdinaryBody, body.option);
    // Only in the common pass: a body computed alone has its visible edges reported as hidden, so
    // its hidden ones are still wanted.
    if (body.skipsHidden && body.state == kCommon && body.engineIndex) engine_->SkipHidden(body.engineIndex);
  }
  return body.engineIndex;
}

void VekDrwHLRMgr::StartEngine(bool hiddenLines) {
  engine_->AddViewWithProjection(request_.plane, plane_);
  isPolyhedral_ ? engine_->SetPolyhedricMode() : engine_->SetExactMode();
  if (hiddenLines) engine_->SetOutputHiddenLines();
}

VekDrwHLRMgr::Pass VekDrwHLRMgr::ComputeTogether() {
  engine_ = VekDrwHLRBuffer::GetSpecificHLRMotorForView(feature_, nullptr, isPolyhedral_ ? 0 : -1);
  if (!engine_) return kEnd;
  bool hiddenLines = false, isEmpty = true;
  for (Body& body : bodies_) {
    // One body that wants hidden lines switches them on for the whole pass; the reader sorts out
    // the rest by body.
    hiddenLines |= body.hiddenLines != 0;
    if (body.state == kCommon || (body.state == kWire && !wiresStandAlone_)) isEmpty &= HandOver(body) == 0;
  }
  // Unlike kEnd, this lets the caller go on to the next pass.
  if (isEmpty) return kNothing;
  StartEngine(hiddenLines);
  Evaluate();
  return kReady;
}

VekDrwHLRMgr::Pass VekDrwHLRMgr::ComputeAlone(int number) {
  for (Body& body : bodies_) {
    if (body.state != kAlone && !(body.state == kWire && wiresStandAlone_)) continue;
    // Counts down to the wanted body: with number 2 the first match leaves 1 and is skipped, the
    // second leaves 0 and is computed.
    if (--number > 0) continue;
    engine_ = VekDrwHLRBuffer::GetSpecificHLRMotorForView(feature_, nullptr, 0);
    if (!engine_) return kEnd;
    if (!HandOver(body)) return kNothing;
    StartEngine(true);
    Evaluate();
    return kReady;
  }
  return kEnd;
}

void VekDrwHLRMgr::Evaluate() {
  try {
    engine_->Compute();
    browser_ = engine_->GetResult();
    // Without a result the pass still counts as ready, but SetCurrentBody answers false for its
    // bodies.
    if (!browser_) return;
    const int linker = Switch::DRW_NO_HLR_LINKER.Now().Integer();
    if (linker == 1 || linker == 2) browser_->SetUnificationMode(0);
    browser_->SetProjectionDatas(factory_, plane_);
    browser_->Prepare();
    browser_->Evaluate(0.1);
  } catch (const VekErrorPtr<VekError>& error) {
    VekThrow(MakeComputationViewError(error.Get(), view_));
  }
}

// ---- Reading ----

bool VekDrwHLRMgr::SetCurrentBody(int body) {
  currentBody_ = body;
  if (!browser_ || body < 1 || body > GetNbBodies() || !bodies_[body - 1].engineIndex) return false;
  return browser_->MoveToBody(bodies_[body - 1].engineIndex);
}

// Wires of a view that always shows them hide behind nothing; of a body that is computed alone, everything
// counts as hidden.
int VekDrwHLRMgr::GetVisibility() const {
  // Needs a SetCurrentBody that succeeded in this pass, for it reads both the browser and
  // bodies_[currentBody_ - 1]. A hidden wire turns from 1 to 0, a visible edge of a body alone
  // from 0 to 1; covered edges keep their 3.
  const int visibility = browser_->GetVisibility();
  const int state = bodies_[currentBody_ - 1].state;
  if (state == kWire && visibility == 1) return 0;
  if (state == kAlone && visibility == 0) return 1;
  return visibility;
}
