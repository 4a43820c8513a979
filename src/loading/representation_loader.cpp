/*
 * Works out how far the representations of a view must be loaded, and has the switch engine load
 * those that fall short. FindLoadingNeed sets one mode for the whole view; the loader's
 * constructor compares it, and what each condition asks for, with the present modes.
 * LoadMissingPictures and Load act on that first look, while LoadUpTo reads the modes again before
 * it switches. The view, items and modes are held by reference and must outlive the loader.
 */
#include "loading/representation_loader.h"

#include <algorithm>

#include "links/data_toolbox.h"
#include "loading/filter_planes.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/patterns.h"
#include "startup/switches.h"
#include "startup/view_errors.h"

using Modes = VekIPrdWorkMode;

// ---- What a view needs ----

static bool IsStuckToPictures() {
  int stuck = 0;
  auto* buffer =
      VekDrwGenBufferMgr::GetDrwGenBuffer(VekDrwViewUpdateBuffer, "DebugStuckVisuMode", 3, 1, 1, 0);
  return buffer && SUCCEEDED(buffer->GetInfo("GDR.DontLoad3DData", 1, &stuck)) && stuck;
}

LoadingNeed FindLoadingNeed(const RetrievedView& view) {
  // The order counts: the switch beats all else, and a missing view settles for geometry before
  // the representation mode or the context is looked at.
  if (Switch::DRW_ForceVisuMode) return {Modes::VisualisationMode};
  if (!view.view) return {Modes::GeometryMode};
  if (view.representationMode != VekDftExact || IsStuckToPictures()) return {Modes::VisualisationMode};

  auto isAsked = [&](const char* keyword) {
    return SUCCEEDED(view.context->IsStringContainedInDescription(keyword));
  };
  auto isExtracted = [&](const char* type) {
    bool extracted = false;
    return view.parameters && SUCCEEDED(view.parameters->GetExtractionMode(type, &extracted)) && extracted;
  };
  const ViewRequest& request = view.request;
  const bool isCut = request.section || !request.breakouts.empty() || request.operators3D.Size();
  LoadingNeed need{Modes::GeometryMode};
  need.threads = isExtracted(VekIDrwThread::ClassName());
  need.unfolded = isAsked("Unfolded");
  need.filledFaces = isAsked("FilledFacesExtraction");
  need.patterns = isCut && view.feature && view.feature->GetGenShapesOnBodiesMode() &&
                  isExtracted(VekIDrwPattern::ClassName());
  // One of the four is enough to raise the need from GeometryMode to EditionMode; IsChosen later
  // narrows that for threads and unfolding.
  if (need.threads || need.unfolded || need.filledFaces || need.patterns) need.mode = Modes::EditionMode;
  return need;
}

// ---- What is loaded ----

RepresentationLoader::RepresentationLoader(const RetrievedView& view, const LoadingNeed& need, Items& items,
                                           RepLoadingModes& modes)
    : view_(view), need_(need), items_(items), modes_(modes) {
  FindLacks();
}

void RepresentationLoader::FindLacks() {
  for (const VekDrwSelectiveLoadingItem& item : items_)
    for (const auto& condition : item.conditions) {
      isEmpty_ = false;
      const Mode current = condition->GetRepLoadingMode(modes_);
      lacksPictures_ |= current < Modes::VisualisationMode || current > Modes::EditionMode;
      // The higher of the two wins: a need of GeometryMode and a condition that requires
      // EditionMode put EditionMode into lacking_, for which Load then makes a second pass.
      const Mode wanted = std::max(need_.mode, condition->GetRequiredMode());
      if (!IsLacking(wanted, current)) continue;
      lacking_.insert(wanted);
      const Mode pending = condition->GetPendingMode();
      if (IsLacking(pending, current)) lacking_.insert(pending);
    }
}

// The special visualisation does as well as the ordinary one, but not where pictures are all that is shown.
bool RepresentationLoader::IsLacking(Mode wanted, Mode current) const {
  // Other modes are compared by their order; the special one is taken out of that and judged by
  // what the view shows.
  if (current != Modes::SpecialVisualisationMode) return current < wanted;
  const bool showsPicturesOnly = view_.representationMode == VekDftVisualisationOnly;
  return wanted > (showsPicturesOnly ? Modes::NotLoaded : Modes::VisualisationMode);
}

// ---- Loading ----

void RepresentationLoader::LoadMissingPictures() {
  if (lacksPictures_) LoadUpTo(Modes::VisualisationMode, kAll);
}

void RepresentationLoader::Load() {
  if (lacking_.empty()) return;
  if (need_.mode != Modes::EditionMode) {
    LoadUpTo(need_.mode, kAll);
    // The general pass comes first, then the higher modes for those that ask. With a need of
    // VisualisationMode and GeometryMode in lacking_, everything goes up to pictures and only the
    // askers go on to geometry.
    for (const Mode mode : {Modes::GeometryMode, Modes::EditionMode})
      if (mode > need_.mode && lacking_.contains(mode)) LoadUpTo(mode, kThoseThatAsk);
    return;
  }
  // Threads and unfolded parts need everything of a few representations alone.
  if (!need_.filledFaces && !need_.patterns) LoadUpTo(Modes::GeometryMode, kAll);
  // Not quite all are taken here, since IsChosen may leave out representations that need no
  // EditionMode; these stay at what the pass before gave them.
  LoadUpTo(Modes::EditionMode, kAll);
}

bool RepresentationLoader::IsChosen(const VekDrwSelectiveLoadingCondition& condition, Mode mode,
                                    Choice choice) const {
  const Mode required = condition.GetRequiredMode();
  if (choice == kThoseThatAsk) return required == mode || condition.GetPendingMode() == mode;
  if (mode != Modes::EditionMode || required == mode || need_.filledFaces || need_.patterns) return true;
  VekIPLMNavRepInstance_var instance;
  condition.GetObject()->GetRelatedRepInstance(instance.Receive());
  VekIPrdRepInstance_var representation = instance;
  // S_FALSE alone counts as a no, so a sheet metal test that fails still chooses the
  // representation.
  return representation &&
         (need_.threads ||
          (need_.unfolded && VekDrwGenDataToolBox::IsItASheetMetalPart(representation) != S_FALSE));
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
  // This is the only way back to the caller: each component belongs to a document of the kind
  // "model", or there are no operations at all.
  if (modelsOnly) return;
  VekHandle<VekDrwError> question = new VekDrwError("PreSelectionError", "VekMessageForViewUpdate");
  question->SetNLSParameters(1, names);
  question->ThrowOrShow();
  VekThrow(new VekDrwViewError(VekBaseUnknown_var(view), "UnspecifiedViewError"));
}

void RepresentationLoader::LoadUpTo(Mode mode, Choice choice) {
  VekIOmiSwitchEngine_var engine;
  if (FAILED(VekOmbSwitchSessionService().CreateSwitchEngine(engine.Receive())) || !engine) return;
  VekOmbLoadingModeRuleSet rules;
  VekDrwGenDataToolBox::RetrieveLoadingModeRules(mode, rules);
  engine->SetRules(rules);

  bool isSwitched = false;
  for (VekDrwSelectiveLoadingItem& item : items_)
    for (auto& condition : item.conditions) {
      if (condition->filterStatus == VekDrwFilterStatus::kOut) continue;
      const Mode current = condition->GetRepLoadingMode(modes_);
      // Once the pending mode is reached, the condition is evaluated anew, before IsChosen asks it
      // for its modes.
      if (condition->GetPendingMode() && !IsLacking(condition->GetPendingMode(), current))
        condition->Evaluate(item.context);
      // The switch call stands last in the test, so it is not made for conditions that lack
      // nothing or are not chosen. A result other than S_OK does not count as switched.
      if (IsLacking(mode, current) && IsChosen(*condition, mode, choice) &&
          condition->SwitchRepLoadingMode(mode, modes_, engine) == S_OK)
        isSwitched = true;
    }
  if (!isSwitched) return;
  VekListPtrVekOmbSwitchOperation operations;
  const HRESULT checked = engine->ComputeOperations(operations);
  // In a test run there is nobody to be asked.
  if (checked == S_FALSE && Switch::BRQ_XTU_IN && !Switch::DRW_VALIDATE_SWITCH)
    RefuseToChoose(view_.view, operations);
  // S_FALSE passes too, so the operations still run when RefuseToChoose has returned.
  if (SUCCEEDED(checked)) engine->Run(operations);
}
