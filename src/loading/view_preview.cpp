#include "loading/view_preview.h"

#include "loading/data_retriever.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/part/features.h"
#include "platform/visualisation/objects.h"
#include "requests/light_bag.h"
#include "startup/drafting_settings.h"
#include "startup/switches.h"
#include "startup/traces.h"

// ---- How exact it must be ----

static bool IsAsked(const VekDftGenContext& context, const char* keyword) {
  return SUCCEEDED(context.IsStringContainedInDescription(keyword));
}

// Raster views and those with polyhedral data show representations anyway.
static bool IsDrawnFromRepresentations(VekIDftGenViewLinks* links) {
  VekISpecObject_var feature = links;
  if (feature) feature = feature->GetFather();
  VekIView_var view = feature ? feature->GetFather() : VekISpecObject_var();
  VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  bool isHybrid = false;
  return parameters && (parameters->GetGenerativeParametersMode() != VekDrwExactMode ||
                        (SUCCEEDED(parameters->GetPolyhedralDataIntegrationInExact(&isHybrid)) && isHybrid));
}

static bool UserWantsExactPreviews() {
  return ReadDraftingSetting("DrwGenerationModeVal", int{VekDrwExactMode}) == VekDrwExactMode &&
         ReadDraftingSetting("DrwExactPreview", 1) == 1 && ReadDraftingSetting("3DPolyhedralData", 0) == 0;
}

// A single body of a part has no representation of its own.
static bool ShowsASingleBody(VekIDftGenViewLinks* links) {
  VekIDftGenViewLinks::Links all;
  links->GetPositiveLinks(all);
  return std::any_of(all.begin(), all.end(), [](const VekIDftLinkableObject_var& link) {
    VekIMechanicalTool_var tool = VekIBasicTool_var(link->GetLinkedObject(1));
    return tool && tool->GetLastShape();
  });
}

// ---- The preview ----

static VekDftGenContext_var DescribeFor3DBox(const VekDftGenContext& context) {
  VekDftGenContext_var described = new VekDftGenContext(context);
  described->AddDescription("Rep3DBoundingBox");
  return described;
}

// Exact bodies know their extent, and need no meshes for it: of springs these take longer than the whole
// view.
HRESULT ViewPreview::Measure(VekIDftGenViewLinks* links, const VekDftGenContext& context) {
  if (isMeasured_) return S_OK;
  if (state_ == kComputed || IsAsked(context, "SimplifiedContext") || IsDrawnFromRepresentations(links))
    return Compute(links, context);
  const VekDftGenContext_var described = DescribeFor3DBox(context);
  VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *described);
  bool isIncomplete = false;
  isMeasured_ = SUCCEEDED(retriever->RetrieveData()) && !retriever->GetBoundingBox(&isIncomplete).IsEmpty() &&
                !isIncomplete;
  if (!isMeasured_) return Compute(links, context);
  box_ = retriever->GetBoundingBox();
  return S_OK;
}

HRESULT ViewPreview::Compute(VekIDftGenViewLinks* links, const VekDftGenContext& context) {
  if (state_ == kComputed) return rep_.Get() ? S_OK : E_FAIL;
  state_ = kComputed;
  const VekDftGenContext_var described = DescribeFor3DBox(context);
  const bool isSimplified = IsAsked(context, "SimplifiedContext");
  const bool isQuick =
      IsAsked(context, "ForceQuickPreview") || IsDrawnFromRepresentations(links) || !UserWantsExactPreviews();
  if (isSimplified || (isQuick && !ShowsASingleBody(links))) {
    VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *described);
    Vek3DBagRep* shown = nullptr;
    const HRESULT answer = retriever->RetrieveVisuAndBbox(&shown, box_);
    rep_.Reset(shown);
    if (SUCCEEDED(answer) || isSimplified || Switch::DRW_ForceBrouillonBB) return answer;
  }
  return ShowBodies(links, *described);
}

HRESULT ViewPreview::ShowBodies(VekIDftGenViewLinks* links, const VekDftGenContext& context) {
  VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, context);
  if (HRESULT answer = retriever->RetrieveData(); FAILED(answer)) return answer;
  Vek3DBagRep* all = Vek3DBagRep::CreateRep();
  rep_.Reset(all);
  for (const VekDftGenResult& result : retriever->GetBodyResults()) {
    VekI3DGeoVisu_var shown = VekBaseUnknown_var(result.GetBody());
    VekRep* rep = shown ? shown->GetRep() : nullptr;
    const VekMathTransformation* placement = result.GetTransfo();
    if (rep) all->AddChild(*PutIntoBag(*rep, false, placement ? *placement : VekMathTransformation()));
  }
  box_ = retriever->GetBoundingBox();
  return box_.IsEmpty() ? S_FALSE : S_OK;
}

Vek3DRep* ViewPreview::HandOutRep() {
  ++handedOut_;
  return dynamic_cast<Vek3DRep*>(rep_.Get());
}

void ViewPreview::TakeBackRep() {
  if (--handedOut_ >= 0) return;
  handedOut_ = 0;
  Trace::GEN_DRW_ERR.TraPutXLN(4,
                               "GEN_DRW_ERR : VekDftViewLinkAnalyzerBuffer::ReleasePrevisualiationRep -----> "
                               "ATTENTION, ReleasePrevisualisationRep en trop. on remet le compteur a zero");
}

void ViewPreview::Reset() {
  if (handedOut_)
    Trace::GEN_DRW_ERR.TraPutXLN(4,
                                 "GEN_DRW_ERR : VekDftViewLinkAnalyzerBuffer::InitUse -----> ATTENTION, une "
                                 "reference sur la rep 3D se promene, danger");
  rep_.Reset(nullptr);
  box_.SetEmpty();
  isMeasured_ = false;
  state_ = kNone;
  handedOut_ = 0;
}
