/*
 * Finishes a view after its lines or its picture have been made. PostProcess is the entry: a
 * picture just loses the marks that lines would have carried, while a drawn view gets axes, centre
 * lines and threads, fresh dimension states and symbolic representations, between the start and
 * the end of post-processing on its lists. The steps share the run, with its request, instances
 * and retriever, and their order matters, since later steps use or clean up what earlier ones
 * drew. A view left with nothing to show gets a warning. SplitDemo stands apart and acts only
 * under its switches.
 */
#include "dressup/chain_lines.h"
#include "dressup/earlier_lines.h"
#include "dressup/part_postprocessor.h"
#include "dressup/published_elements.h"
#include "dressup/section_front.h"
#include "dressup/symbolic_rep_generator.h"
#include "dressup/thread_reps.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/view_services.h"
#include "platform/runtime/any.h"
#include "preprocessing/part_preprocessor.h"
#include "startup/switches.h"
#include "startup/update_monitor.h"
#include "view_result/items_splitter.h"
#include "view_result/view_run.h"
#include "view_spec/annotation_views.h"

// Of a view that shows representations: axes and threads are found on exact bodies alone.
static DocumentInstances RetrieveExactBodies(const ViewRun& run) {
  DocumentInstances bodies = run.retriever->RetrieveExactBodies();
  // Their axes move with the pieces of an unfolded section.
  if (run.request.section && run.request.section->IsUnfolded())
    VekDrwPartPreprocessor(run.view, run.request, run.threads).ProcessParts(bodies);
  return bodies;
}

static void GenerateAxisAndCenterLines(const ViewRun& run) {
  if (Switch::DrwNoAxisLineGeneration) return;
  // Ceilings have neither axes nor threads.
  const bool showsCeiling = SUCCEEDED(VekDftGenToolbox::GetRCPViewMode(run.view));
  auto wants = [&](const char* type) { return !showsCeiling && run.Extracts(type); };
  const bool axes = wants(VekIDrwAxisLine::ClassName()), centers = wants(VekIDrwCenterLine::ClassName());
  // 0 stands for both kinds, 1 for axes alone, 2 for centre lines alone and -1 for neither. A view
  // that extracts just centre lines thus passes 2.
  int mode = -1;
  if (axes)
    mode = centers ? 0 : 1;
  else if (centers)
    mode = 2;
  const bool threads = wants(VekIDrwThread::ClassName());
  // Retrieving exact bodies is extra work, so it is done when the view is approximate and at least
  // one kind is wanted. Otherwise the instances of the run serve.
  const bool needsBodies =
      run.request.mode == VekDrwApproximateMode && run.retriever && (mode >= 0 || threads);
  const DocumentInstances bodies = needsBodies ? RetrieveExactBodies(run) : DocumentInstances();
  RemoveMarksWithoutLines(run.view);
  // Called even with mode -1 and no threads, so the postprocessor learns that nothing is wanted.
  VekDrwPartPostprocessor(run.view, run.request)
      .ComputeAxisAndCenterLines(needsBodies ? bodies : run.instances, mode, threads);
}

// Copies of what an annotation view or layout shows: each update makes them anew, unless the user lays them
// out himself.
static bool RenewsAnnotations(const VekIView_var& view, const VekIDftGenView_var& feature) {
  static const VekUnicodeString kKeepsLayout = "TPSUpdateType";
  // A view that copies nothing from an annotation view has nothing to renew.
  if (!VekDftGenModelerTPSToolBox::FindSource(feature)) return false;
  const VekIProperty_var properties = view;
  CORBAAny value;
  std::int16_t keeps = 0;
  if (!properties) return true;
  // A view without the property gets it written as 0, which means renewing. Only the value 1 keeps
  // the layout.
  if (FAILED(properties->GetProperty(kKeepsLayout, value))) properties->SetProperty(kKeepsLayout, keeps);
  value.GetShort(keeps);
  return keeps != 1;
}

// What was drawn for the old result only.
static void RemoveNonUpdatableElements(const VekIView_var& view, bool renewsAnnotations) {
  VekListValVekBaseUnknown_var elements;
  view->ListElements(VekBaseUnknown::ClassId(), elements);
  for (const VekBaseUnknown_var& element : elements) {
    VekIOwner_var owner = element;
    VekUnicodeString name;
    // Elements without an owner name, or that are no spec objects, cannot be recognised and stay.
    if (!owner || FAILED(owner->GetOwnerName(&name)) || !VekISpecObject_var(element)) continue;
    // The first name goes at each call, the second when the annotations are about to be copied
    // anew; otherwise the user's layout would be lost.
    if (name == "GenDrwNotUpdatable" || (renewsAnnotations && name == "AnnotFromTPSView"))
      RemovePublished(view, element);
  }
}

// A polyhedral body alone does not count here.
static bool IsShown(const VekDrwSolStruct& solid) {
  return solid.Body || solid.Rep.Get();
}
static bool StaysWholeInSection(const std::shared_ptr<VekDrwSolStruct>& solid) {
  using Solid = VekDrwSolStruct;
  // Either flag is enough.
  return IsShown(*solid) && solid->Flags & (Solid::kUncutInSections | Solid::kUncutInSections2);
}
static bool StaysWholeInBreakouts(const std::shared_ptr<VekDrwSolStruct>& solid) {
  using Solid = VekDrwSolStruct;
  return IsShown(*solid) &&
         (solid->Flags & (Solid::kExcluded | Solid::kNoBreakouts) || solid->Inhibits(VekDftGenBreakout));
}

// Whole screws show what is published for them, also before the cut.
static void SpareWholeParts(const ViewRun& run) {
  // Without a section or breakout nothing is cut, so there is nothing to spare.
  if (!run.request.section && run.request.breakouts.empty()) return;
  const VekHandle<SectionFront> front = SectionFront::Of(run.view);
  for (const auto& instance : run.instances) {
    const SolidRecords& solids = instance->GetSolids();
    // One such solid spares the whole instance, because the front knows instances by their
    // linkable object. An instance can be spared from both kinds of cut.
    if (std::any_of(solids.begin(), solids.end(), StaysWholeInSection))
      front->SpareInSection(*instance->GetDftLinkableObject());
    if (std::any_of(solids.begin(), solids.end(), StaysWholeInBreakouts))
      front->SpareInBreakouts(*instance->GetDftLinkableObject());
  }
}

// False when there are none.
static bool GenerateSymbolicRepresentations(const ViewRun& run) {
  if (!run.retriever) return false;
  // With no requests the generator does not run, so lines left from the earlier result are removed
  // here.
  if (!run.retriever->GetRequestsWithMatrix().Size()) {
    EarlierLines::Of(run.view)->RemoveLeftOver();
    return false;
  }
  VekIDftGenView_var view = VekBaseUnknown_var(run.feature.Get());
  VekHandle<VekDrwSRGenerator> generator = new VekDrwSRGenerator(run.links, view, run.context);
  // The thread tops are added before ComputeSR, which works on what the generator holds by then.
  // The count tells whether anything was made.
  generator->AddSR(run.threads.threadTops);
  int count = 0;
  generator->ComputeSR(&run.retriever->GetRequestsWithMatrix(), &count);
  return count != 0;
}

static void WarnOfEmptyView(const ViewRun& run) {
  // Lines in the lists mean that the view is not empty. Without a retriever nobody can tell why it
  // is.
  if (!run.retriever || !run.lists->IsEmpty()) return;
  // But cut away, say by a section that runs beside it: bodies that lie outside are not even loaded.
  bool isFiltered = false;
  const VekMathBox box = run.retriever->GetBoundingBox(&isFiltered);
  // One sign that bodies exist is enough. No instances but a box with some extent gives
  // "NoGeometryViewError" as a mere warning; no instances, nothing filtered and an empty box give
  // "EmptyViewWng" as critical.
  const bool isLoaded = !run.instances.empty() || isFiltered || !box.IsEmpty();
  VekDrwViewUpdateError_var warning =
      new VekDrwViewUpdateError(isLoaded ? "NoGeometryViewError" : "EmptyViewWng", "VekMessageForViewUpdate");
  warning->SetInformationOnErrorType(isLoaded ? VekErrorWarning : VekErrorCritical);
  run.Warn(warning);
}

// What was drawn of their bodies only told where threads can be seen.
static void RemoveLinesOfThreadSymbols(const ViewRun& run) {
  for (const auto& instance : run.instances) {
    // Thread symbols hang on parts alone; other instances are passed over.
    const auto* part = dynamic_cast<const VekPartInstance*>(instance.get());
    if (!part) continue;
    for (const VekBaseUnknown_var& object : part->GetThreadSymbols())
      if (auto* symbol = VekSysDynamicCast<VekDrwSRThread2DSymbolImpl>(object->GetImpl(0)))
        symbol->Clean(run.feature, part->GetDftLinkableObject());
  }
}

// There are no lines to which anything could belong. Copied notes stay: nobody copies them for a picture.
static void PostProcessPicture(const ViewRun& run) {
  constexpr int kAllKinds = -1;
  RemoveMarksWithoutLines(run.view);
  VekDrwPartPostprocessor(run.view, run.request).DeleteGeneratedDressUps(kAllKinds, false);
  EarlierLines::Of(run.view)->RemoveLeftOver();
  RemoveNonUpdatableElements(run.view, false);
}

// Unlike the cleaning for pictures, this leaves the generated dress-ups in place.
void RemoveMarksOfOldResult(const ViewRun& run) {
  RemoveMarksWithoutLines(run.view);
  EarlierLines::Of(run.view)->RemoveLeftOver();
  RemoveNonUpdatableElements(run.view, false);
}

void PostProcess(ViewRun& run) {
  UpdateProbe probe("PostProcessing");
  // Leaves before the lists are opened, so StartPostProcessing and EndPostProcessing stay paired.
  if (run.isPicture) return PostProcessPicture(run);
  // Lives to the end of the function and so spans all the steps below.
  const VekReadBreaksOnce breaks(run.view);
  run.lists->StartPostProcessing();
  GenerateAxisAndCenterLines(run);
  RemoveNonUpdatableElements(run.view, RenewsAnnotations(run.view, run.feature));
  RemoveMarksWithoutLines(run.view);
  VekDrwPartPostprocessor(run.view, run.request).UpdateDimensionStates();
  SpareWholeParts(run);
  // A view without lines may still show symbolic representations, so the check for emptiness waits
  // for their result.
  if (!GenerateSymbolicRepresentations(run)) WarnOfEmptyView(run);
  // Comes after the representations are generated, while the lines of the symbols are still there
  // to judge by.
  RemoveLinesOfThreadSymbols(run);
  FitChainLines(run.view);
  if (run.request.section && run.request.section->IsUnfolded()) SpareAxesInBends(run.view);
  run.lists->EndPostProcessing();
}

void SplitDemo(const ViewRun& run) {
  // Pairs of coordinates: 20 numbers make 10 points, from (-800, 0) to (900, 50), with the first
  // coordinate rising throughout.
  constexpr double kProfile[] = {-800, 0, -250, 50, -100, 0,  0,   50, 130, 50,
                                 310,  0, 430,  70, 600,  50, 690, 0,  900, 50};
  // This switch is enough by itself; with both on, the profile is taken as a spline.
  const bool isSpline = bool(Switch::DrwDemoSplitGenItems2);
  if (!Switch::DrwDemoSplitGenItems && !isSpline) return;
  VekDftGenItemsSplitProcessor splitter(run.view);
  splitter.SetSplitProfile(kProfile, std::size(kProfile) / 2);
  if (isSpline) splitter.SetSplineMode();
  splitter.Process();
  // Colouring the lines of one side blue makes the split visible.
  VekListValVekIDrawItem_var left;
  splitter.GetListLeft(left);
  VekVisPropertiesValues blue;
  blue.SetColor(0, 0, 255);
  for (const VekIDrawItem_var& item : left)
    if (VekIVisProperties_var properties = item)
      properties->SetPropertiesAtt(blue, VekPropertyColor, VekGeomLines);
}
