// Before anything is generated: which requests there are, which of them the view can show at all, and how far
// their representations must be loaded.
#include "interfaces/view_feature.h"
#include "links/data_toolbox.h"
#include "links/pvs_services.h"
#include "loading/data_retriever.h"
#include "loading/retrieval_scopes.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/tolerances.h"
#include "platform/part/features.h"
#include "requests/light_bag.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"

using Status = VekDrwFilterStatus;

// ---- What is needed ----

VekDrwGenDataRetriever::Need VekDrwGenDataRetriever::ChooseNeed() {
  needs_ = {};
  if (Switch::DRW_ForceVisuMode) return Need::Visualisation;
  if (!view_) return Need::Geometry;
  if (representationMode_ != VekDftExact) return Need::Visualisation;
  int stuck = 0;
  if (auto* buffer =
          VekDrwGenBufferMgr::GetDrwGenBuffer(VekDrwViewUpdateBuffer, "DebugStuckVisuMode", 3, 1, 1, 0))
    if (SUCCEEDED(buffer->GetInfo("GDR.DontLoad3DData", 1, &stuck)) && stuck) return Need::Visualisation;

  auto isAsked = [&](const char* keyword) {
    return SUCCEEDED(context_->IsStringContainedInDescription(keyword));
  };
  auto isExtracted = [&](const char* type) {
    bool extracted = false;
    return parameters_ && SUCCEEDED(parameters_->GetExtractionMode(type, &extracted)) && extracted;
  };
  needs_.threads = isExtracted(VekIDrwThread::ClassName());
  needs_.unfolded = isAsked("Unfolded");
  needs_.filledFaces = isAsked("FilledFacesExtraction");
  needs_.patterns = feature_ && feature_->GetGenShapesOnBodiesMode() &&
                    isExtracted(VekIDrwPattern::ClassName()) &&
                    (request_.section || !request_.breakouts.empty() || request_.operators3D.Size());
  const bool more = needs_.threads || needs_.unfolded || needs_.filledFaces || needs_.patterns;
  return more ? Need::Everything : Need::Geometry;
}

HRESULT VekDrwGenDataRetriever::LoadNodes(Need need, bool seeksMultiFilter) {
  if (!rootProduct_) return E_UNEXPECTED;
  scanned_.clear();
  items_.clear();
  loadingModes_ = {};
  tree_->Reset();
  detailExtent_.reset();
  const bool isDetail = request_.detail && !request_.detail->region.IsEmpty() && !request_.section;
  const bool isRaster = representationMode_ == VekDftVisualisation && !Switch::DRW_GD_NOFILTER;
  if (isDetail && (isRaster || UsesFilter(need)) && filterMask_ & VekDrwFilter::kProfiles && !showsSelection_)
    detailExtent_ = std::make_unique<DetailExtent>(request_.detail->region, request_.plane);
  if (!ScanLinks(seeksMultiFilter)) return S_FALSE;
  return LoadData(need);
}

bool VekDrwGenDataRetriever::UsesFilter(Need need) const {
  return !Switch::DRW_GD_NOFILTER && filterMask_ && !needs_.filledFaces && !needs_.unfolded &&
         need != Need::Visualisation;
}

HRESULT VekDrwGenDataRetriever::LoadData(Need need) {
  SwitchCounts counts = CountLoadingModeSwitches(need);
  if (!counts.conditions) return S_FALSE;
  if (UsesFilter(need)) {
    if (counts.unknown) SwitchLoadingModes(VekIPrdWorkMode::VisualisationMode, false);
    FilterBufferedNodes();
  }
  return SwitchByNeed(need, counts);
}

// ---- Scan ----

VekIDftGenRequestWithMatrix_var VekDrwGenDataRetriever::CreateRequest(VekBaseUnknown* object,
                                                                      const Path& path,
                                                                      const VekMathTransformation* placement,
                                                                      bool isTool) {
  VekIDftGenRequestWithMatrix_var request;
  if (FAILED(requestFactory_->CreateGenRequestWithMatrix(request)) || !request) return nullptr;
  request->SetGenRequest(object);
  request->SetAbsolutePathOfInstances(&path);
  request->SetTransfo(placement);
  if (VekIDftGenRequestWithMatrixInternal_var details = isTool ? request : nullptr) details->SetLinkOnTool();
  return request;
}

// Several workspace filters are one source.
VekBaseUnknown_var VekDrwGenDataRetriever::FindMultiFilterRequest() {
  VekListValVekBaseUnknown_var filters;
  for (const VekIDftLinkableObject_var& link : linkedObjects_) {
    VekIWSPPVS_var filter = link->GetLinkedObject(1);
    if (!filter) break;
    filters.Append(filter);
  }
  VekBaseUnknown_var manager;
  if (filters.Size()) VekDftGenPVSServices::GetMultiPVSManager(filters, manager);
  return VekIDftPublicGenRequest_var(manager);
}

// One for each link, or one for all of them.
std::vector<VekDrwGenDataRetriever::Entry> VekDrwGenDataRetriever::EnterLinks(bool seeksMultiFilter) {
  std::vector<Entry> entries;
  if (VekBaseUnknown_var all =
          seeksMultiFilter && linkedObjects_.Size() >= 2 ? FindMultiFilterRequest() : VekBaseUnknown_var()) {
    entries.push_back({CreateRequest(all, {}, nullptr, false), new VekDftGenContext(*context_)});
  } else {
    for (const VekIDftLinkableObject_var& link : linkedObjects_) entries.push_back(EnterLink(link));
  }
  std::erase_if(entries, [](const Entry& entry) { return !entry.request; });
  return entries;
}

// Older views have their plane in the coordinates of this product; of a workspace filter it is the one that
// the filter selects from.
VekIPrdObject_var VekDrwGenDataRetriever::FindReferenceProduct() {
  VekIDftLinkableObject_var reference;
  if (FAILED(links_->GetReferenceFeature(VekIDftLinkableObject::ClassId(), reference.ReceiveAny())) ||
      !reference)
    return nullptr;
  VekIPrdObject_var root;
  if (VekIWSPPVS_var filter = reference->GetLinkedObject(1))
    VekDftGenPVSServices::GetPVSFilteredRoot(filter, root);
  return root ? root : VekIPrdObject_var(reference->GetProduct());
}

VekDrwGenDataRetriever::Entry VekDrwGenDataRetriever::EnterLink(VekIDftLinkableObject* link) {
  VekBaseUnknown_var pointed = link->GetLinkedObject(1);
  VekIDftPublicGenRequest_var source = link->GetPublicRequest();
  if (VekIPLMNavInstance_var(pointed)) source = link->GetOccurrence(1);  // it stands for what it places
  if (!source) source = pointed;
  if (!source) return {};

  VekMathTransformation placement;
  VekMathTransformation* old = nullptr;
  VekIDftGenViewLinksAnalyzer_var analyzer = links_;
  if (links_->IsAnOldPositioningMode() && analyzer &&
      SUCCEEDED(
          analyzer->GetRelativeTransformation(context_, FindReferenceProduct(), link->GetProduct(), &old)) &&
      old) {
    std::unique_ptr<VekMathTransformation> owned(old);
    placement = *owned;
  } else {
    link->GetTransformation(placement);
  }
  Path path;
  link->GetPathOfInstances(path);
  if (VekIPrdObject_var representation = link->GetRepOccurrence(0)) path.Append(representation);

  VekDftGenContext_var context = new VekDftGenContext(*context_);
  context->Transform(placement);
  context->SetCurrentPathOfInstances(path);
  const bool isTool = VekIBasicTool_var(source) != nullptr;
  if (isTool) context->AddDescription("LinkOnTool");
  std::unique_ptr<VekMathTransformation> absolute(context->GetTransformation());
  return {CreateRequest(source, path, absolute.get(), isTool), context};
}

bool VekDrwGenDataRetriever::ScanLinks(bool seeksMultiFilter) {
  TracedPass pass("GenDataLoading");
  bool found = false;
  for (const Entry& entry : EnterLinks(seeksMultiFilter))
    found |= SUCCEEDED(PrepareSelectiveLoading(entry.request, nullptr, entry.context, nullptr, scanned_));
  return found;
}

// Then nothing below it can be seen.
bool VekDrwGenDataRetriever::IsBeyondDetail(VekBaseUnknown* object, const VekDftGenContext& context) {
  const VekIPLMNavRepOccurrence_var representation = detailExtent_ ? object : nullptr;
  VekIPLMNavRepInstance_var instance;
  if (!representation || FAILED(representation->GetRelatedRepInstance(instance.Receive()))) return false;
  const std::unique_ptr<VekMathTransformation> placement(context.GetTransformation());
  const auto box = detailExtent_->FindBeyond(instance, placement ? *placement : VekMathTransformation());
  if (!box) return false;
  if (boxHoldsFiltered_)
    box_.AddBox(*box);
  else
    boxIsIncomplete_ = true;
  return true;
}

// A request without load dependencies hands the scan on to those below it; each of them starts from the
// context that this one was given.
HRESULT VekDrwGenDataRetriever::PrepareSelectiveLoading(Request* request, Request* parent,
                                                        VekDftGenContext* context, Node* parentNode,
                                                        std::vector<Scanned>& level) {
  VekIDftGenRequestWithMatrixInternal_var details = request;
  VekBaseUnknown_var object;
  if (!details || FAILED(details->GetGenRequest(object)) || !object) return E_FAIL;
  DumpRequest(request);
  if (IsBeyondDetail(object, *context)) return S_OK;
  details->ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal_var(parent), feature_);
  VekIDftGenUpdateBufferNode_var node = GetNodeOfRequest(request, parentNode);
  if (!node) return E_FAIL;
  const std::size_t place = level.size();
  level.push_back({request, context, node, {}});
  VekDftGenContext_var ofObject = CreateChildContext(object, *context);
  if (VekIDftInternalGenerSpec_var spec = feature_)
    VekDftGenRequestServices::SetGenRequestOverrideMode(spec->GetGenRequestOverrideMode());

  VekListValVekIDftGenLoadDependency_var dependencies;
  VekDftGenRequestServices::GetPublicLoadDependencies(ofObject, requestFactory_, request, dependencies);
  HRESULT answer = E_FAIL;
  if (dependencies.Size()) {
    VekDrwSelectiveLoadingItem& item = items_.emplace_back();
    item.context = context;
    item.request = request;
    item.node = node;
    for (const VekIDftGenLoadDependency_var& dependency : dependencies) {
      Path* path = nullptr;
      dependency->GetAbsolutePathOfInstances(&path);
      std::unique_ptr<Path> owned(path);
      VekIDftGenUpdateBufferNode_var place = path ? GetNodeOfPath(*path, node) : node;
      auto condition = VekDrwSelectiveLoadingCondition::CreateCondition(place, dependency);
      if (!condition) continue;
      item.conditions.push_back(std::move(condition));
      answer = S_OK;
    }
    return answer;
  }

  Requests children;
  std::vector<Scanned> below;
  VekDftGenRequestServices::GetPublicGenRequest(ofObject, requestFactory_, request, children);
  ++depth_;
  for (const VekIDftGenRequestWithMatrix_var& child : children) {
    VekDftGenContext_var ofChild = new VekDftGenContext(*context);
    if (FAILED(VekDftGenRequestServices::TransformContext(ofChild, child))) continue;
    if (details->IsLinkOnTool())
      if (VekIDftGenRequestWithMatrixInternal_var tool = child) tool->SetLinkOnTool();
    if (SUCCEEDED(PrepareSelectiveLoading(child, request, ofChild, node, below))) answer = S_OK;
  }
  --depth_;
  level[place].below = std::move(below);
  return answer;
}

// ---- Filter ----

int VekDrwGenDataRetriever::GetNodeFilterStatus(Node* node) {
  if (!view_ || !(filterMask_ & VekDrwFilter::kBoxSize)) return Status::kIn;
  if (int known = node->GetFilterStatus(); known >= 0) return known ? Status::kIn : Status::kOut;
  if (!filter_) filter_ = std::make_unique<VekDrwFilter>(view_, request_);
  int status = Status::kIn;
  if (filter_->IsBoxFilterActive()) {
    VekRep *corners = ShowCorners(node->GetBodyBoxes()), *rep = corners;
    if (rep || (SUCCEEDED(node->GetVisuRepForFiltering(&rep)) && rep))
      status = filter_->ComputeBoxSizeStatus(rep);
    if (corners) corners->Destroy();
  }
  if (status == Status::kIn || status == Status::kOut) node->SetFilterStatus(status == Status::kIn);
  return status;
}

HRESULT VekDrwGenDataRetriever::FilterBufferedNodes() {
  if (!view_) return S_FALSE;
  UpdateProbe probe("Filter");
  if (!filter_) filter_ = std::make_unique<VekDrwFilter>(view_, request_);
  int added = 0, fullyInside = 0;
  for (VekDrwSelectiveLoadingItem& item : items_)
    for (auto& condition : item.conditions)
      if (AddToFilter(*condition, item) == S_OK) ++added;
  HRESULT answer = S_FALSE;
  if (added) {
    answer = filter_->ComputeStatus(filterMask_);
    fullyInside = ReadFilter(VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view_));
    filter_->RemoveElements(true);
  } else {
    ReadFilter(0);
  }
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  monitor->AddInteger("ReceiveSLRequests", static_cast<int>(items_.size()), "Filter");
  monitor->AddInteger("ElementsToFilter", added, "Filter");
  monitor->AddInteger("BufferedNodes", fullyInside, "Filter");
  return answer;
}

HRESULT VekDrwGenDataRetriever::AddToFilter(VekDrwSelectiveLoadingCondition& condition,
                                            const VekDrwSelectiveLoadingItem& item) {
  VekIDftGenLoadDependency* dependency = condition.GetLoadDependency();
  Node* node = condition.GetBufferNode();
  bool active = false;
  if ((filterMask_ & VekDrwFilter::kBoxSize) &&
      SUCCEEDED(dependency->GetFilterCriterionActivation(VekDftFilterBoxSize, active)) && active &&
      GetNodeFilterStatus(node) == Status::kOut) {
    condition.filterStatus = Status::kOut;
    return S_FALSE;
  }
  VekDftGenFilterCriteriaList criteria;
  criteria.BuildFromLoadDependency(dependency);
  if (!criteria.IsThereAFilterCriterionActivated()) return S_FALSE;

  VekRep* rep = nullptr;
  bool destroy = false;
  dependency->GetRep(&rep, destroy);
  // A picture takes longer: it is only needed to see what hides what.
  const bool isMeasured = !(filterMask_ & VekDrwFilter::kOcclusion) && !filter_->IsProjectedBoxFilterActive();
  if (!rep && isMeasured) {
    rep = ShowCorners(node->GetBodyBoxes());
    destroy = rep;
  }
  if (!rep && (FAILED(node->GetVisuRepForFiltering(&rep)) || !rep)) return S_FALSE;
  std::unique_ptr<VekMathTransformation> absolute(item.context->GetTransformation());
  VekMathTransformation* relative = nullptr;
  dependency->GetRelativeTransformation(&relative);
  std::unique_ptr<VekMathTransformation> owned(relative);
  VekMathTransformation placement = absolute ? *absolute : VekMathTransformation();
  if (relative) placement = placement * *relative;

  const BodyModes modes = GetNodeGenerationModes(node);
  condition.filterElement = filter_->AddElement({.element = PutIntoBag(*rep, destroy, placement),
                                                 .skipsSections = modes.uncutInSections != 0,
                                                 .skipsBreakouts = modes.skipsBreakouts,
                                                 .keptWhenHidden = modes.hiddenLines != VekDrwNoHiddenLines,
                                                 .noOcclusion1 = IsInBackground(node),
                                                 .criteria = criteria});
  return S_OK;
}

// An item is out when all of its conditions are.
int VekDrwGenDataRetriever::ReadFilter(double tolerance) {
  auto& elements = filter_->GetElements();
  int fullyInside = 0;
  for (VekDrwSelectiveLoadingItem& item : items_) {
    bool undecided = false;
    for (auto& condition : item.conditions) {
      if (condition->filterElement > 0) {
        const VekDrwFilteredElement& element = elements[condition->filterElement - 1];
        condition->filterStatus = element.status;
        if (element.fullyInside) {
          condition->GetBufferNode()->SetLoadMark(1);
          ++fullyInside;
        }
        VekMathBox box;
        if (element.status == Status::kOut && boxHoldsFiltered_ && GetRepBox(element.element, box) &&
            box.GetDiagonal() >= tolerance)
          box_.AddBox(box);
      }
      undecided |= condition->filterStatus == Status::kUndecided;
      item.status = std::max(item.status, condition->filterStatus);
    }
    if (undecided) item.status = Status::kUndecided;
  }
  return fullyInside;
}

// ---- Loading modes ----

// Mode 5 counts as more than nothing and as less than geometry.
bool VekDrwGenDataRetriever::NeedsSwitch(int wanted, int current) const {
  const int less = representationMode_ == VekDftVisualisationOnly;
  if (wanted == VekIPrdWorkMode::SpecialVisualisationMode) return current <= 1 - less;
  if (current == VekIPrdWorkMode::SpecialVisualisationMode) return wanted >= 2 - less;
  return current < wanted;
}

VekDrwGenDataRetriever::SwitchCounts VekDrwGenDataRetriever::CountLoadingModeSwitches(Need need) {
  SwitchCounts counts;
  for (const VekDrwSelectiveLoadingItem& item : items_)
    for (const auto& condition : item.conditions) {
      ++counts.conditions;
      const int required = condition->GetRequiredLoadingMode();
      const int wanted = required == 4                               ? 3
                         : required == 3 && need != Need::Everything ? 2
                                                                     : static_cast<int>(need);
      const int current = condition->GetRepLoadingMode(loadingModes_);
      if (current < 1 || current > 3) ++counts.unknown;
      if (!NeedsSwitch(wanted, current)) continue;
      ++counts.toMode[wanted];
      const int pending = condition->GetPendingStatus();
      if (pending && NeedsSwitch(pending, current)) ++counts.toMode[pending == 2 ? 2 : 1];
    }
  return counts;
}

HRESULT VekDrwGenDataRetriever::SwitchByNeed(Need need, const SwitchCounts& counts) {
  if (!counts.toMode[1] && !counts.toMode[2] && !counts.toMode[3]) return S_FALSE;
  bool failed = false;
  auto switchTo = [&](int mode, bool strict) { failed |= FAILED(SwitchLoadingModes(mode, strict)); };
  if (need == Need::Everything) {
    if (needs_.filledFaces || needs_.patterns) {
      switchTo(3, false);
    } else if (needs_.threads || needs_.unfolded) {
      switchTo(2, false);
      switchTo(3, false);
    }
  } else {
    switchTo(static_cast<int>(need), false);
    if (need == Need::Visualisation && counts.toMode[2]) switchTo(2, true);
    if (counts.toMode[3]) switchTo(3, true);
  }
  return failed ? E_FAIL : S_OK;
}

bool VekDrwGenDataRetriever::IsToBeSwitched(const VekDrwSelectiveLoadingCondition& condition, int target,
                                            bool strict) const {
  const int required = condition.GetRequiredLoadingMode();
  if (strict)
    return (required == 4 && target == 3) || (required == 3 && target == 2) ||
           condition.GetPendingStatus() == target;
  if (target != 3 || needs_.filledFaces || needs_.patterns || required == 4) return true;
  VekIPLMNavRepInstance_var instance;
  condition.GetObject()->GetRelatedRepInstance(instance.Receive());
  VekIPrdRepInstance_var representation = instance;
  return representation &&
         (needs_.threads ||
          (needs_.unfolded && VekDrwGenDataToolBox::IsItASheetMetalPart(representation) != S_FALSE));
}

// Ends the update, and names what the user should load. Older models are left to the engine.
static void RefuseToChoose(const VekIView_var& view, const VekListPtrVekOmbSwitchOperation& operations) {
  VekUnicodeString names;
  bool modelsOnly = true;
  for (const VekOmbSwitchOperation* operation : operations) {
    VekBaseUnknown_var component = operation->GetComponent();
    VekILinkableObject_var content = component;
    if (content && content->GetDocument() && content->GetDocument()->IsAKindOf("model")) continue;
    modelsOnly = false;
    if (VekIAlias_var named = component) names = names + named->GetAlias() + "\n";
  }
  if (modelsOnly) return;
  VekHandle<VekDrwError> question = new VekDrwError("PreSelectionError", "VekMessageForViewUpdate");
  question->SetNLSParameters(1, names);
  question->ThrowOrShow();
  VekThrow(new VekDrwViewError(VekBaseUnknown_var(view), "UnspecifiedViewError"));
}

HRESULT VekDrwGenDataRetriever::SwitchLoadingModes(int target, bool strict) {
  VekIOmiSwitchEngine_var engine;
  if (FAILED(VekOmbSwitchSessionService().CreateSwitchEngine(engine.Receive())) || !engine) return E_FAIL;
  const auto mode = static_cast<VekIPrdWorkMode::RepMode>(target);
  VekOmbLoadingModeRuleSet rules;
  VekDrwGenDataToolBox::RetrieveLoadingModeRules(mode, rules);
  engine->SetRules(rules);

  int switched = 0;
  for (VekDrwSelectiveLoadingItem& item : items_)
    for (auto& condition : item.conditions) {
      if (condition->filterStatus == Status::kOut) continue;
      const int current = condition->GetRepLoadingMode(loadingModes_);
      if (condition->GetPendingStatus() && !NeedsSwitch(condition->GetPendingStatus(), current))
        condition->Evaluate(item.context);
      if (NeedsSwitch(target, current) && IsToBeSwitched(*condition, target, strict) &&
          condition->SwitchRepLoadingMode(mode, loadingModes_, engine) == S_OK)
        ++switched;
    }
  if (!switched) return S_FALSE;
  VekListPtrVekOmbSwitchOperation operations;
  HRESULT checked = engine->ComputeOperations(operations);
  // In a test run there is nobody to be asked.
  if (checked == S_FALSE && Switch::BRQ_XTU_IN && !Switch::DRW_VALIDATE_SWITCH)
    RefuseToChoose(view_, operations);
  return FAILED(checked) ? checked : engine->Run(operations);
}
