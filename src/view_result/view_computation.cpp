/*
 * Computes the content of one view from its request to the finished drawing. ComputeView leads a
 * single ViewRun through the steps, and each step reads what earlier ones have stored there: first
 * request and context, then the bodies, then either lines cut from a mother view that is already
 * drawn or lines and pictures made from the bodies. Breaks, centring and post-processing follow
 * for both ways. What cannot be computed ends the run by an exception, and ViewRun resets the 3D
 * operators however the run ends.
 */
#include <algorithm>

#include "computation/sbreak_edges.h"
#include "computation/shown_meshes.h"
#include "interfaces/generated_view.h"
#include "links/generation_context.h"
#include "links/process_manager.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "preprocessing/operator_manager.h"
#include "preprocessing/part_preprocessor.h"
#include "startup/switches.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"
#include "view_feature/up_to_date.h"
#include "view_feature/update_operators.h"
#include "view_result/broken_view.h"
#include "view_result/quick_detail.h"
#include "view_result/view_run.h"
#include "view_spec/drawn_lines.h"

// Members are initialised in the order of their declaration, whatever the order here, so view has
// to be declared ahead of parameters, which is taken from it. A null feature leaves both empty,
// and CanStart then refuses.
ViewRun::ViewRun(const VekISpecObject_var& feature)
    : view(feature ? feature->GetFather() : VekISpecObject_var()),
      feature(feature),
      lists(feature),
      parameters(view ? view->GetGenerSpec() : VekIGenerSpec_var()) {}

// The counterpart of the Apply call in CutBodies. It stands in the destructor so that it also
// happens when an exception ends the computation.
ViewRun::~ViewRun() {
  VekDrw3DOperatorMgr::ResetOperators(request.operators3D);
}

// To be asked before ComputeView, which dereferences feature and parameters without checking them.
// The feature is tested ahead of IsExtractable, which thus gets one that exists.
bool ViewRun::CanStart() const {
  return VekAssert(view) && parameters && feature && lists && IsExtractable(feature);
}

// ---- Preparation ----

// Only what can leave something out of the view is asked of every element.
static int ChooseFilterMask(const ViewRun& run) {
  // Each condition adds its own bits. A view with one breakout gets at least kSections and
  // kOcclusion, even if occlusion culling is off.
  int mask = 0;
  bool culling = false;
  if (run.request.detail || run.request.breaks) mask |= VekDrwFilter::kProfiles;
  if (run.request.section || !run.request.breakouts.empty() || run.request.operators3D.Size())
    mask |= VekDrwFilter::kSections;
  if (VekDrwFilter(run.view, run.request).IsBoxFilterActive()) mask |= VekDrwFilter::kBoxSize;
  if (!run.request.breakouts.empty() ||
      (SUCCEEDED(run.parameters->GetOcclusionCullingMode(&culling)) && culling))
    mask |= VekDrwFilter::kOcclusion;
  return mask;
}

// 0 for views that are no pictures.
static int GetPictureMode(VekIGenerSpec& parameters, const ViewRequest& request) {
  // Stays 0 unless the view is in raster mode and GetRasterMode writes another value. The second
  // output is required by the call and not used.
  int mode = 0;
  bool isLit = false;
  if (request.mode == VekDrwRasterMode) parameters.GetRasterMode(&mode, &isLit);
  return mode;
}

static void ReadParameters(ViewRun& run) {
  constexpr int kApproximateWiresAreAsked = 5017001;
  // The request comes first, as both the filter mask and the picture mode are derived from it.
  run.request = ReadViewRequest(run.view);
  run.filterMask = ChooseFilterMask(run);
  run.isPicture = GetPictureMode(*run.parameters, run.request) != 0;
  // Pictures leave the flags for wires and points at their initial values.
  if (run.isPicture) return;
  // Only approximate views from this version on need the field to get wires and points. With
  // version 5017000 an approximate view follows its request; with 5017001 it does so only if the
  // field is true.
  if (run.request.version < kApproximateWiresAreAsked || run.request.mode != VekDrwApproximateMode ||
      VekFields(run.feature.Get()).GetBoolean("DrwApproxForceWF")) {
    run.extractsWires = run.request.wires != VekDrwNoWires;
    run.extractsPoints = run.request.showsPoints;
  }
}

static void CreateContext(ViewRun& run) {
  if (SUCCEEDED(NewGenContext(run.view, run.context.Receive(), nullptr, true))) {
    run.context->AddProjectionPlane(run.request.plane);
    run.context->AddDescription("DrwViewUpdate");
    run.isUnfolded = SUCCEEDED(run.context->IsStringContainedInDescription("Unfolded"));
  }
  // The links are read even if no context came about, because ComputeView decides by their number
  // whether there is anything to do.
  VekIDftGenViewLinks_var links;
  run.feature->GetViewLinks(links.Receive());
  if (links) links->GetPositiveLinks(run.links);
  if (!run.context) return;

  const VekListValVekISpecObject_var& operators3D = run.request.operators3D;
  VekIUnknownList_var operators = new VekIUnknownListImpl;
  // The feature list counts from 1 and the list of unknowns from 0, so operator 1 goes to position
  // 0.
  for (int i = 1; i <= operators3D.Size(); ++i) operators->Add(i - 1, operators3D[i]);
  if (operators3D.Size()) run.context->Set3DOperatorList(operators);
  if (run.request.version > 0) run.context->SetCurrentViewVersion(run.request.version);
  run.context->SetMonoRepContext(
      VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(VekIDftLinkableObject_var(links)));
  if (run.request.mode == VekDrwApproximateMode) run.context->SetRepresentationMode(VekDftVisualisation);
  if (run.isPicture) run.context->SetRepresentationMode(VekDftVisualisationOnly);
  // The lowest dimension drops from 2 to 1 when wires are extracted. Together with the points
  // below this depends on the flags set by ReadParameters, which therefore has to run before.
  run.context->SetMinMaxDim(run.extractsWires ? 1 : 2, 3);
  run.context->Set3DPointGeneration(run.extractsPoints);
}

static bool CutsWithVolumes(const ViewRequest& request) {
  for (const VekISpecObject_var& feature : request.operators3D)
    if (VekIDftGen3DClipping_var(feature)) return true;
  return false;
}

// Of the operators that cut bodies, one that the view has; null when it has none.
static const char* NameCut(const ViewRequest& request) {
  if (request.section) return "section";
  if (!request.breakouts.empty()) return "breakout";
  // A quick detail is cut out of drawn lines and leaves bodies alone, so it is no cut in this
  // sense.
  if (request.detail && !request.detail->isQuick) return "detail";
  return request.operators3D.Size() ? "3D box" : nullptr;
}

// A wrong drawing would be worse than none.
static void RefuseWhatCannotBeComputed(const ViewRun& run) {
  const char* cut = NameCut(run.request);
  const char* key = "UnspecifiedViewError";
  std::string reason;
  // A picture fails with any cut, an approximate view only with clipping volumes. If neither
  // applies, reason stays empty and the computation goes on.
  if (run.isPicture && cut) {
    key = "RasterBuildImageViewError";
    reason =
        std::string("It has a ") + cut +
        ", but pictures show the model uncut. Choose the exact generation mode, with a shaded background.";
  } else if (run.request.mode == VekDrwApproximateMode && CutsWithVolumes(run.request)) {
    reason = "Raster views cannot be cut by volumes of the model. Choose the exact generation mode.";
  }
  if (reason.empty()) return;
  auto* error = new VekDrwViewError(VekBaseUnknown_var(run.view), key);
  error->SetMoreInfo(reason);
  VekThrow(error);
}

void ReadView(ViewRun& run) {
  ReadParameters(run);
  CreateContext(run);
}

bool FetchBodies(ViewRun& run) {
  VekIDftGenViewLinks_var links;
  run.feature->GetViewLinks(links.Receive());
  // Leaves run.retriever unset, which RetrieveBodies takes as a sign that there is nothing to warn
  // of either.
  if (!run.context || !links) return false;
  run.retriever = new VekDrwGenDataRetriever(links, *run.context, run.filterMask);
  // Stricter than FAILED: S_FALSE counts as not retrieved, too.
  if (run.retriever->RetrieveData() != S_OK) return false;
  run.instances = run.retriever->TakePartInstances();
  DocumentInstances models = run.retriever->TakeModelInstances();
  // Models are prepared while they are still apart from the parts, and only if something cuts
  // bodies; otherwise the list handed over is empty. The plain pointers have done their work
  // before the owners move into run.instances, where parts come first and models after them.
  std::vector<VekDocumentInstance*> cutModels;
  if (run.request.CutsBodies())
    for (const auto& model : models) cutModels.push_back(model.get());
  VekDrwGenDataRetriever::PrepareModelsForBoolean(cutModels);
  std::move(models.begin(), models.end(), std::back_inserter(run.instances));
  if (run.isUnfolded)
    for (const auto& instance : run.instances)
      if (auto* part = dynamic_cast<VekPartInstance*>(instance.get())) part->SetUnfolded();
  return true;
}

static void KeepBox(VekIHlrView& feature, const VekMathBox& box, bool isIncomplete) {
  // With nothing to enclose, the view gets a default box, and the result box is not touched.
  if (box.IsEmpty()) return feature.SetBox3D(new VekDraftingBox3D);
  feature.SetBox3DResult(new VekDraftingBox3D(box));
  // The result box records what was found just now. If that is incomplete, the box of the view
  // keeps its former value, unless the switch forces the new one.
  const bool isWhole = !isIncomplete || Switch::Drw_ForceBBSimplified;
  feature.SetBox3D(isWhole ? new VekDraftingBox3D(box) : feature.GetBox3D());
}

static void RetrieveBodies(ViewRun& run) {
  const bool isFetched = FetchBodies(run);
  ShownMeshes::Take(run.instances);
  if (!run.retriever) return;
  // Unreadable meshes are reported even when the retrieval failed; the other two warnings and the
  // box need a successful one.
  WarnOf(run.retriever->GetUnreadable(), "DamagedMeshWarning", run.feature);
  if (!isFetched) return;
  WarnOf(run.retriever->GetElsewhere(), "OtherProductWarning", run.feature);
  WarnOf(run.retriever->GetMissing(), "Load3DSpecKOComponentWarning", run.feature);
  bool isIncomplete = false;
  const VekMathBox box = run.retriever->GetBoundingBox(&isIncomplete);
  KeepBox(*run.feature, box, isIncomplete);
}

// The view's own plane, and one for each other direction in which an unfolded section looks. A bridge view
// lays its pieces side by side as they are seen from above: they all are seen in one direction.
static std::vector<VekMathPlane> ListThreadPlanes(const ViewRun& run) {
  constexpr double kParallel = 1e-6;
  std::vector<VekMathPlane> planes{run.request.plane};
  // The other kinds of section are seen in one direction, so the plane of the view is enough.
  if (!run.request.section || run.request.section->unfolding != VekSectionUnfolded) return planes;
  for (const SectionSegment& segment : run.request.section->segments) {
    if (!segment.HasLength()) continue;
    const VekMathVector along = segment.end - segment.start;
    // The normal comes out against the sight. For along = (1,0,0) and sight = (0,1,0), along ^
    // sight is (0,0,1), and the normal of the plane is (0,-1,0).
    const VekMathPlane plane(segment.start, along, along ^ segment.sight);
    // Compares normals with their sign: two segments seen in the same direction share one plane,
    // while opposite normals differ by 2 and get one each.
    if (std::none_of(planes.begin(), planes.end(), [&](const VekMathPlane& known) {
          return (known.GetNormal() - plane.GetNormal()).Norm() < kParallel;
        }))
      planes.push_back(plane);
  }
  return planes;
}

// Those of sections, and the ends of breakouts.
static std::vector<VekMathPlane> ListThreadCuts(const ViewRun& run) {
  // A segment counts if it cuts and has a length; its plane holds the segment and the normal of
  // the section plane, so it stands upright on the profile.
  std::vector<VekMathPlane> cuts;
  if (run.request.section)
    for (const SectionSegment& segment : run.request.section->segments)
      if (segment.cuts && segment.HasLength())
        cuts.emplace_back(segment.start, segment.end - segment.start,
                          VekMathVector(run.request.section->plane.GetNormal()));
  // Each breakout adds two planes, start and end. A section with two cutting segments and one
  // breakout makes four cuts.
  for (const BreakoutRequest& breakout : run.request.breakouts) {
    VekMathPlane start, end;
    VekIDftGenBreakOut_var(breakout.breakout)->GetPlanesForView(run.view, &start, &end);
    cuts.insert(cuts.end(), {start, end});
  }
  return cuts;
}

// As its product says, or the user, or its result.
static bool StaysWhole(const VekDocumentInstance& instance) {
  using Solid = VekDrwSolStruct;
  const SolidRecords& solids = instance.GetSolids();
  // One marked solid is enough for the whole instance, and an instance without solids is not
  // marked.
  return std::any_of(solids.begin(), solids.end(), [](const std::shared_ptr<Solid>& solid) {
    return solid->Flags & (Solid::kUncutInSections | Solid::kUncutInSections2);
  });
}

static void PrepareThreads(ViewRun& run) {
  constexpr int kSimplifiesUncutScrews = 5016002;
  VekIDftGenSRFactory_var factory = VekBaseUnknown_var(run.feature.Get());
  // In all other cases run.threads stays as it was, and CutBodies passes it on in that state.
  if (run.request.mode != VekDrwExactMode || !factory || !run.Extracts(VekIDrwThread::ClassName())) return;
  run.threads.factory = factory;
  run.threads.view = run.view;
  run.threads.planes = ListThreadPlanes(run);
  run.threads.cuts = ListThreadCuts(run);
  const bool isCut = run.threads.isCut = run.request.section || !run.request.breakouts.empty();
  const bool simplifiesScrews = Switch::Drw_ForceScrewNut || run.request.version >= kSimplifiesUncutScrews;
  for (const auto& instance : run.instances) {
    auto* part = dynamic_cast<VekPartInstance*>(instance.get());
    if (!part) continue;
    // Made anew for each part, so that one without a linkable object gets default options and not
    // those of the part before.
    BodyOptions options;
    VekILinkableObject_var linkable = part->GetLinkableObject();
    if (run.retriever && linkable)
      run.retriever->GetBodyGenerationOptions(linkable, {}, part->GetDftLinkableObject(), options);
    // This and the next setting change from part to part within the shared run.threads, so both
    // are written before each PrepareThreads call. One requires an uncut view and the other a cut
    // one, so they are not both true for a part.
    run.threads.screwsAsWhole =
        !isCut && !options.hiddenLines && run.request.hiddenLines == VekDrwNoHiddenLines;
    run.threads.simplifiedScrews =
        isCut && (options.uncutInSections || StaysWhole(*part)) && simplifiesScrews;
    part->PrepareThreads(run.threads);
  }
}

void CutBodies(ViewRun& run) {
  if (run.request.mode == VekDrwApproximateMode) return;
  // The 3D operators change the bodies first; sections, breakouts and details then work on what is
  // left. A failure here is thrown, so that no view with uncut bodies comes out of it.
  if (FAILED(VekDrw3DOperatorMgr::Apply(run.request.operators3D, run.instances)))
    VekThrow(new VekDrwViewError(VekBaseUnknown_var(run.view), "VekDrw3DOperatorMgr", "VekDrwError"));
  VekDrwPartPreprocessor(run.view, run.request, run.threads).ProcessParts(run.instances);
}

// ---- What is cut out of drawn lines ----

static bool ShowsTheSameObjects(const VekISpecObject_var& feature, const ViewRun& run) {
  const VekIHlrView_var other = feature;
  VekIDftGenViewLinks_var links;
  VekListValVekIDftLinkableObject_var shown;
  if (other) other->GetViewLinks(links.Receive());
  return links && SUCCEEDED(links->GetPositiveLinks(shown)) && LeadToTheSame(shown, run.links);
}

// The view that a quick detail takes its lines from; null when it has to compute them. A view that waits for
// its update shows old ones, and a detail that got other objects since has none there.
static VekIView_var FindDrawnMother(const ViewRun& run) {
  // The existence of the feature is tested first, since the later checks dereference source.
  // Status starts as not up to date, so a mother whose state is not known does not qualify, and
  // the detail computes its lines itself.
  const VekIGenerSpec_var source = FindSourceOfLines(*run.parameters);
  const VekIView_var mother = source;
  const VekISpecObject_var feature = FindViewFeature(mother);
  int status = VekDftNotUpToDate;
  const bool isReady = feature && IsUpdateAllowed(feature) && AreLinesAsDrawn(*source) &&
                       SUCCEEDED(VekDfuDSVToolbox::GetViewUpdateStatus(mother, status)) &&
                       status == VekDftUpToDate && ShowsTheSameObjects(feature, run);
  return isReady ? mother : VekIView_var();
}

// The mother may be the view itself; its own lines are then trimmed. If the mother has drawn
// nothing, Compute fails quietly and nothing is stored.
void CutQuickDetail(const ViewRun& run, const VekIView_var& mother) {
  const VekHandle<VekDrwQuickDetailProcessor> processor =
      new VekDrwQuickDetailProcessor(mother, run.view, run.request);
  if (SUCCEEDED(processor->Compute())) processor->StoreResult();
}

// ---- The whole ----

// Client applications take back what they made for this computation alone: nobody may come upon it later.
static void ForgetTemporaryGeometry(const ViewRun& run) {
  if (!run.retriever || run.retriever->HasNoPublicRequest()) return;
  for (const VekIDrawItem_var& item : run.feature->GetDrawItemList()) item->ResetTempoProv();
}

static void ReportStep(const ViewRun& run, const char* key, const char* text) {
  if (run.processManager) VekDftGenProcessMgrServices::SetNextTask(run.view, key, text, run.processManager);
}

void ComputeView(ViewRun& run) {
  // A named local on purpose: it lasts until the function ends, by exception too, while an unnamed
  // one would be gone after this statement.
  const SBreakSpan roundEnds(run.view);
  ReadView(run);
  if (!run.links.Size()) return;
  // Stands before the bodies are fetched, so a request that cannot be met fails before that work
  // begins.
  RefuseWhatCannotBeComputed(run);
  VekDftGenProcessMgrServices::RetrieveProcessManager(run.view, run.processManager.Receive());
  ReportStep(run, "PrePro", "Step 2/5");
  // Runs even if the lines come from a mother view afterwards, because it also stores the box of
  // the view and gives the warnings about what was not loaded.
  RetrieveBodies(run);
  if (const VekIView_var mother = FindDrawnMother(run)) {
    CutQuickDetail(run, mother);
  } else {
    if (!run.isPicture) {
      // The cutting step receives run.threads, so threads have to be prepared before it.
      PrepareThreads(run);
      CutBodies(run);
    }
    // A view with a shaded background gets both, first the picture and then the lines; a picture
    // gets no lines.
    if (run.isPicture || run.request.hasShadedBackground) DrawPicture(run);
    if (!run.isPicture) ComputeLines(run);
    // Without a usable mother the view first draws all its lines and then serves as its own
    // mother, losing what lies outside the profile.
    if (run.request.detail && run.request.detail->isQuick) CutQuickDetail(run, run.view);
  }
  // Works on what either branch has drawn, so breaks also apply to a quick detail.
  if (run.request.breaks) VekDrwBrokenViewProcessor(run.view, *run.feature, run.request).Process();
  CenterContent(*run.parameters);
  ReportStep(run, "PostPro", "Step 4/5");
  PostProcess(run);
  ReportStep(run, "Dressup", "Step 5/5");
  ForgetTemporaryGeometry(run);
  SplitDemo(run);
}
