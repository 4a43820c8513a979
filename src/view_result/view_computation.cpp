#include "view_result/view_computation.h"

#include <cmath>

#include "dressup/part_postprocessor.h"
#include "dressup/symbolic_rep_generator.h"
#include "links/generation_context.h"
#include "links/process_manager.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "preprocessing/operator_manager.h"
#include "preprocessing/part_preprocessor.h"
#include "startup/switches.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"
#include "view_feature/hlr_view.h"

ViewComputation::ViewComputation(VekDrwViewResult& result) {
  VekISpecObject_var feature = result.GetViewFeature();
  feature_ = VekSysDynamicCast<VekHlrView>(VekIHlrView_var(feature) ? VekIHlrView_var(feature)->GetImpl(1)
                                                                    : nullptr);
  view_ = feature ? feature->GetFather() : VekISpecObject_var();
  parameters_ = view_ ? view_->GetGenerSpec() : VekIGenerSpec_var();
}

ViewComputation::~ViewComputation() {
  VekDrw3DOperatorMgr::ResetOperators(operators3D_);
}

bool ViewComputation::CanStart() {
  if (!VekAssert(view_) || !parameters_ || !feature_) return false;
  VekIDftExtractableViewInfo_var info = VekBaseUnknown_var(feature_.Get());
  if (!info) return false;
  int first = 1, second = 1;
  VekDftGenContext_var context;
  if (SUCCEEDED(NewGenContext(view_, context.Receive(), nullptr, true)))
    info->GetExtractionStatus(context, &first, &second);
  return first == 0 && second == 0;
}

void ViewComputation::Run() {
  ReadParameters();
  CreateContext();
  if (!links_.Size()) return;
  RefuseWhatCannotBeComputed();
  ReportStep(kPreparation);
  RetrieveBodies();
  PrepareThreads();
  CutBodies();
  ComputeLines();
  UpdateViewVector();
  ReportStep(kFinishing);
  PostProcess();
  ReportStep(kDressup);
  view_->SetLink(nullptr);  // marks the view modified
}

void ViewComputation::ReportStep(Step step) {
  static constexpr struct {
    Step step;
    const char *key, *text;
  } kSteps[] = {{kPreparation, "PrePro", "Step 2/5"},
                {kFinishing, "PostPro", "Step 4/5"},
                {kDressup, "Dressup", "Step 5/5"}};
  if (step == kPreparation)
    VekDftGenProcessMgrServices::RetrieveProcessManager(view_, processManager_.Receive());
  for (const auto& known : kSteps)
    if (known.step == step && processManager_)
      VekDftGenProcessMgrServices::SetNextTask(view_, known.key, known.text, processManager_);
}

// ---- Preparation ----

bool ViewComputation::Extracts(const char* type) const {
  bool extracted = false;
  return SUCCEEDED(parameters_->GetExtractionMode(type, &extracted)) && extracted;
}

void ViewComputation::ReadParameters() {
  constexpr int kApproximateWiresAreAsked = 5017001;
  if (VekIDftGenVersion_var version = VekBaseUnknown_var(feature_.Get()))
    version->GetGenVersion(&generationVersion_);
  plane_ = parameters_->GetProjectionPlane();
  parameters_->GetGenerationMode(&generationMode_);
  parameters_->GetFilletRepresentation(&filletMode_);
  if (generationVersion_ < kApproximateWiresAreAsked || generationMode_ != 2 ||
      VekFields(feature_.Get()).GetBoolean("DrwApproxForceWF")) {
    wireframeMode_ = parameters_->GetWireframeMode();
    extractsPoints_ = parameters_->Get3DPointsExtraction() != 0;
  }
  operators3D_ = parameters_->Get3DOperators();
  filterMask_ = ChooseFilterMask();
}

// Only what can leave something out of the view is asked of every element.
int ViewComputation::ChooseFilterMask() const {
  int mask = 0;
  bool culling = false;
  double smallest = 0;
  if (parameters_->GetDetail() || parameters_->GetBreakView()) mask |= VekDrwFilter::kProfiles;
  if (parameters_->GetSection() || operators3D_.Size()) mask |= VekDrwFilter::kSections;
  if (SUCCEEDED(parameters_->GetSmallestDimensionForPart(&smallest)) && smallest > 0)
    mask |= VekDrwFilter::kBoxSize;
  if (parameters_->GetBreakouts().Size() ||
      (SUCCEEDED(parameters_->GetOcclusionCullingMode(&culling)) && culling))
    mask |= VekDrwFilter::kOcclusion;
  return mask;
}

void ViewComputation::CreateContext() {
  if (SUCCEEDED(NewGenContext(view_, context_.Receive(), nullptr, true))) {
    context_->AddProjectionPlane(plane_);
    context_->AddDescription("DrwViewUpdate");
    isUnfolded_ = SUCCEEDED(context_->IsStringContainedInDescription("Unfolded"));
  }
  VekIDftGenViewLinks_var links;
  feature_->GetViewLinks(links.Receive());
  if (links) links->GetPositiveLinks(links_);
  if (!context_) return;

  VekIUnknownList_var operators = new VekIUnknownListImpl;
  for (int i = 1; i <= operators3D_.Size(); ++i) operators->Add(i - 1, operators3D_[i]);
  if (operators3D_.Size()) context_->Set3DOperatorList(operators);
  if (generationVersion_) context_->SetCurrentViewVersion(generationVersion_);
  context_->SetMonoRepContext(
      VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(VekIDftLinkableObject_var(links)));
  context_->SetMinMaxDim(wireframeMode_ ? 1 : 2, 3);
  context_->Set3DPointGeneration(extractsPoints_);
}

// A wrong drawing would be worse than none.
void ViewComputation::RefuseWhatCannotBeComputed() const {
  int rasterMode = 0;
  bool light = false;
  parameters_->GetRasterMode(&rasterMode, &light);
  VekISpecObject_var detail = parameters_->GetDetail();
  const char* reason = nullptr;
  if (generationMode_ == 2 || (generationMode_ == 1 && rasterMode))
    reason = "Raster and approximate views cannot be computed yet. Choose the exact generation mode.";
  else if (detail && detail->IsAKindOf("QuickDetail"))
    reason = "Quick details cannot be computed yet.";
  else if (parameters_->GetBreakView())
    reason = "Broken views cannot be computed yet.";
  if (!reason) return;
  auto* error = new VekDrwViewError(VekBaseUnknown_var(view_), "UnspecifiedViewError");
  error->SetMoreInfo(reason);
  VekThrow(error);
}

void ViewComputation::RetrieveBodies() {
  VekIDftGenViewLinks_var links;
  feature_->GetViewLinks(links.Receive());
  if (!context_ || !links) return;
  retriever_ = new VekDrwGenDataRetriever(links, *context_, filterMask_);
  if (retriever_->RetrieveData() != S_OK) return;
  instances_ = retriever_->TakePartInstances();
  DocumentInstances models = retriever_->TakeModelInstances();
  std::vector<VekDocumentInstance*> cutModels;
  if (parameters_->GetSection() || parameters_->GetDetail() || parameters_->GetBreakouts().Size() ||
      operators3D_.Size())
    for (const auto& model : models) cutModels.push_back(model.get());
  VekDrwGenDataRetriever::PrepareModelsForBoolean(cutModels);
  std::move(models.begin(), models.end(), std::back_inserter(instances_));
  if (isUnfolded_)
    for (const auto& instance : instances_)
      if (auto* part = dynamic_cast<VekPartInstance*>(instance.get())) part->SetUnfolded();

  bool isIncomplete = false;
  const VekMathBox box = retriever_->GetBoundingBox(&isIncomplete);
  KeepBox(box, isIncomplete);
}

void ViewComputation::KeepBox(const VekMathBox& box, bool isIncomplete) {
  if (box.IsEmpty()) return feature_->SetBox3D(new VekDraftingBox3D);
  feature_->SetBox3DResult(new VekDraftingBox3D(box));
  if (!isIncomplete || Switch::Drw_ForceBBSimplified) feature_->SetBox3D(new VekDraftingBox3D(box));
}

// The view's own plane, and one for each segment of an unfolded section between its first and its last.
std::vector<VekMathPlane> ViewComputation::ListThreadPlanes() const {
  std::vector<VekMathPlane> planes{plane_};
  VekISection_var section = parameters_->GetSection();
  if (!section) return planes;
  int count = 0, unfoldMode = 0;
  VekMathPoint* points = nullptr;
  VekMathVector sight(1, 0, 0), first(1, 0, 0);
  section->GetProfile3D(count, points, &unfoldMode, &sight, 1, &first);
  std::unique_ptr<VekMathPoint[]> owned(points);
  for (int i = 1; unfoldMode && i < count - 1; ++i)
    planes.emplace_back(points[i], points[i + 1] - points[i], sight ^ first);
  return planes;
}

void ViewComputation::PrepareThreads() {
  VekIDftGenSRFactory_var factory = VekBaseUnknown_var(feature_.Get());
  if (generationMode_ != 0 || !factory || !Extracts(VekIDrwThread::ClassName())) return;
  threads_.factory = factory;
  threads_.view = view_;
  threads_.planes = ListThreadPlanes();
  const bool isCut = parameters_->GetSection() || parameters_->GetBreakouts().Size();
  for (const auto& instance : instances_) {
    auto* part = dynamic_cast<VekPartInstance*>(instance.get());
    if (!part) continue;
    BodyOptions options;
    VekILinkableObject_var linkable = part->GetLinkableObject();
    if (retriever_ && linkable)
      retriever_->GetBodyGenerationOptions(linkable, {}, part->GetDftLinkableObject(), options);
    threads_.screwsAsWhole = !isCut && !options.hiddenLines && parameters_->GetHiddenLinesMode() == 0;
    threads_.simplifiedScrews = isCut && options.uncutInSections;
    part->PrepareThreads(threads_);
  }
}

void ViewComputation::CutBodies() {
  if (FAILED(VekDrw3DOperatorMgr::Apply(operators3D_, instances_)))
    VekThrow(new VekDrwError("VekDrw3DOperatorMgr", "VekDrwError", 2));
  VekDrwPartPreprocessor(view_).ProcessParts(instances_);
}

// ---- Hidden lines ----

unsigned ViewComputation::GetTypeOfInstance() const {
  unsigned type = 0;
  if (parameters_->GetBreakouts().Size()) type |= HlrBodyInput::kCutFaces;
  if (parameters_->GetDetail()) type |= HlrBodyInput::kDetail;
  if (parameters_->GetSection())
    type |= parameters_->GetSectionType() == 1 ? HlrBodyInput::kSolidSection : HlrBodyInput::kSkinSection;
  return type;
}

void ViewComputation::ComputeLines() {
  VekHandle<VekDrwHLRComputer> computer = new VekDrwHLRComputer;
  computer->SetPlane(plane_);
  computer->Init(view_, filterMask_);
  VekDrw3DPointsGenerator points(view_, plane_);
  for (const auto& instance : instances_) FeedInstance(*instance, *computer, points);

  VekIDrwAccessContainer_var access = VekBaseUnknown_var(feature_.Get());
  VekGeoFactory_var factory;
  if (access) access->GetContainer(VekGeoFactory::ClassId(), factory.ReceiveAny());
  if (!factory || FAILED(computer->SetGeoFactory(factory, factory->CreatePlane(plane_))))
    VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), "UnspecifiedViewError"));
  computer->Compute();
  points.CreatePointsFromVertices();
  points.CreatePointsFromPolyBodies();
}

void ViewComputation::FeedInstance(VekDocumentInstance& instance, VekDrwHLRComputer& computer,
                                   VekDrw3DPointsGenerator& points) {
  unsigned type = GetTypeOfInstance();
  if ((type & HlrBodyInput::kSolidSection) && !instance.IsOfType("model")) type |= HlrBodyInput::kWireInfos;
  const int count = static_cast<int>(instance.GetSolids().size());
  for (int i = 1; i <= count; ++i) {
    const auto& solid = instance.GetSolids()[i - 1];
    if (!solid || !solid->State || solid->Inhibits(VekDftGenNotComputed)) continue;
    const HlrBodyInput input = DescribeBody(instance, i, type);
    if (!(solid->Flags & VekDrwSolStruct::kNotDrawn) && (solid->Body || solid->PolyBody) &&
        FAILED(computer.AddBody(input)))
      VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), "UnspecifiedViewError"));
    if (extractsPoints_ || (solid->Flags & VekDrwSolStruct::kPoints))
      points.AddBody(solid, input.placement, instance.GetDftLinkableObject());
  }
}

// What one body adds to the type holds for those of the instance behind it too.
HlrBodyInput ViewComputation::DescribeBody(VekDocumentInstance& instance, int position,
                                           unsigned& type) const {
  using Tools = VekDrwHLRInfoTools;
  HlrBodyInput input;
  input.solid = instance.GetSolids()[position - 1];
  const VekDrwSolStruct& solid = *input.solid;

  if (!solid.Geometries.Size())
    for (const VekDrwFacStruct& face : instance.GetFunctionnalFaces(position)) {
      Tools* tools = new Tools(face.Tool, face.Kind, face.SegmentNumber, face.Operator);
      input.infos.emplace_back(new VekDrwHLRInfo(face.Face, tools, face.PolyFace));
      type |= HlrBodyInput::kCutFaces;
    }
  if (operators3D_.Size())
    for (const VekGeometry_var& face : instance.GetFunctionalFaces(position, 0)) {
      input.infos.emplace_back(
          new VekDrwHLRInfo(face, new Tools(nullptr, Tools::kBox3D, 0, operators3D_[1])));
      type |= HlrBodyInput::kCutFaces;
    }
  if (solid.BodyFeature)
    input.infos.emplace_back(new VekDrwHLR3DSpecInfo(solid.LinkableFeature, solid.BodyFeature));
  if (solid.ThreadInfo) input.infos.emplace_back(new VekDrwHLRInfo(nullptr, solid.ThreadInfo));
  if (solid.ProvenanceObject) {
    const bool isFillet = solid.ProvenanceObject->IsAKindOf("VekDrwFilletFaceProv");
    VekBaseUnknown* info =
        isFillet ? solid.ProvenanceObject.Get() : new VekDrwHLRInfoDataSection(solid.ProvenanceObject);
    input.infos.emplace_back(new VekDrwHLRInfo(nullptr, info));
    if (isFillet) type |= HlrBodyInput::kFillet;
  }

  input.placement = instance.GetPlacementOf(solid);
  input.type = type;
  if (solid.Flags & VekDrwSolStruct::kHiddenLines)
    input.hiddenLines = solid.Flags & VekDrwSolStruct::kAutoHide ? 3 : 1;
  input.filletMode = filletMode_;
  input.isProjected = solid.Geometries.Size() < 2;
  input.owner = instance.GetDftLinkableObject();
  return input;
}

// ---- After the computation ----

// The middle of what the view shows lies in the middle of its frame.
void ViewComputation::UpdateViewVector() {
  VekMathBox box;
  if (FAILED(feature_->GetBox3D(&box))) return;
  double x = 0, y = 0;
  if (!box.IsEmpty()) {
    const VekMathVector center = box.GetCenter() - plane_.GetOrigin();
    x = -(center * plane_.GetFirstDirection());
    y = -(center * plane_.GetSecondDirection());
  }
  parameters_->SetViewVector2D(x, y);
}

void ViewComputation::PostProcess() {
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  struct Probe {
    VekDftProbeToken* token = nullptr;
    ~Probe() { VekDftUpdateMonitor::GetUpdateMonitor()->StopProbe(token); }
  } probe;
  monitor->StartProbe("PostProcessing", "Global", &probe.token);
  feature_->StartPostProcessing();
  GenerateAxisAndCenterLines();
  RemoveNonUpdatableElements();
  VekDrwPartPostprocessor(view_).UpdateDimensionStates();
  GenerateSymbolicRepresentations();
  WarnOfEmptyView();
  feature_->EndPostProcessing();
}

void ViewComputation::GenerateAxisAndCenterLines() {
  if (Switch::DrwNoAxisLineGeneration) return;
  // Ceilings have neither axes nor threads.
  const bool showsCeiling = SUCCEEDED(VekDftGenToolbox::GetRCPViewMode(view_));
  auto wants = [&](const char* type) { return !showsCeiling && Extracts(type); };
  const bool axes = wants(VekIDrwAxisLine::ClassName()), centers = wants(VekIDrwCenterLine::ClassName());
  const int mode = axes && centers ? 0 : axes ? 1 : centers ? 2 : -1;
  VekDrwPartPostprocessor(view_).ComputeAxisAndCenterLines(instances_, mode,
                                                           wants(VekIDrwThread::ClassName()));
}

// What an application drew for the old result only.
void ViewComputation::RemoveNonUpdatableElements() {
  VekListValVekBaseUnknown_var elements;
  view_->ListElements(VekBaseUnknown::ClassId(), elements);
  for (const VekBaseUnknown_var& element : elements) {
    VekIOwner_var owner = element;
    VekUnicodeString name;
    VekISpecObject_var object = element;
    if (owner && SUCCEEDED(owner->GetOwnerName(&name)) && name == "GenDrwNotUpdatable" && object &&
        object->GetFather())
      object->GetFather()->Remove(element, 0);
  }
}

void ViewComputation::GenerateSymbolicRepresentations() {
  if (!retriever_ || !retriever_->GetRequestsWithMatrix().Size()) return;
  VekIDftGenView_var view = VekBaseUnknown_var(feature_.Get());
  VekHandle<VekDrwSRGenerator> generator = new VekDrwSRGenerator(links_, view, context_);
  generator->AddSR(threads_.threadTops);
  int count = 0;
  generator->ComputeSR(&retriever_->GetRequestsWithMatrix(), &count);
  hasRepresentations_ = count != 0;
}

void ViewComputation::WarnOfEmptyView() {
  if (!retriever_ || !instances_.empty() || hasRepresentations_ || !feature_->IsEmpty()) return;
  VekDrwViewUpdateError_var warning = new VekDrwViewUpdateError("EmptyViewWng", "VekMessageForViewUpdate");
  warning->SetInformationOnErrorType(1);
  feature_->AddError(warning);
}
