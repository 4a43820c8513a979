// Each drawn edge of a pass as a generated item, with the 3D faces and the edge that it comes from.
#include <algorithm>

#include "computation/hlr_computer.h"
#include "computation/remove_item.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/operators.h"
#include "platform/polyhedral/body.h"
#include "preprocessing/cell_helpers.h"
#include "startup/switches.h"
#include "startup/traces.h"

// ---- Which edges are drawn, and how ----

// Where two faces of one plane meet there is nothing to see, not even a smooth edge. Bodies from other
// programs have many such edges.
static bool LiesInPlane(const std::vector<VekFace*>& faces) {
  return faces.size() > 1 &&
         std::all_of(faces.begin(), faces.end(), [](VekFace* face) { return face->GetPlane(); });
}

// A line in the middle of a face, which a solid has from no edge of its own: there a cut only touched it.
bool VekDrwHLRComputer::IsTraceOfCut(const Record& record) const {
  VekEdge* edge = browser_->Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  if (!edge || !body || record.GetBodyDimension() != 3) return false;
  const VekListPtrVekGeometry ancestors = record.GetAncestors(edge);
  return std::none_of(ancestors.begin(), ancestors.end(), [&](VekGeometry* ancestor) {
    const VekEdge_var own = ancestor;
    return own && body->BelongsTo(own);
  });
}

// What lies on both sides of an edge of a cut face.
VekDrwHLRComputer::CutAtEdge VekDrwHLRComputer::FindCutAtEdge(const Record& record) {
  constexpr double kParallel = 1e-6;
  if (record.faceInfos.empty()) return kNoCut;
  if (!browser_->GetNbFaces()) return IsTraceOfCut(record) ? kCutGoesOn : kNoCut;
  std::vector<VekMathVector> normals;
  bool isAllCut = true;
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info || !VekDrwHLRInfoTools::IsOfCut(info->code))
      isAllCut = false;
    else
      face->GetNormal(0.5, 0.5, normals.emplace_back());
  }
  for (std::size_t i = 1; i < normals.size(); ++i)
    for (std::size_t k = 0; k < i; ++k)
      if ((normals[i] ^ normals[k]).Norm() < kParallel) return kCutGoesOn;
  if (normals.empty()) return kNoCut;
  return isAllCut && normals.size() > 1 ? kCutsMeet : kCutEnds;
}

VekIDrawItem_var VekDrwHLRComputer::CreateItem(Record& record) {
  // Nothing shows where a hole touches the cut from behind, or breakouts of one depth go over into each
  // other.
  const CutAtEdge cut = FindCutAtEdge(record);
  if (cut == kCutGoesOn) return nullptr;
  bool handlesSmooth = false;
  std::optional<char> showMode = ChooseShowMode(record, cut == kCutEnds, handlesSmooth);
  if (!showMode) return nullptr;

  const std::optional<EdgeProvenance> provenance = EdgeProvenance::Find(record, *browser_);
  if (!provenance) return nullptr;
  if (provenance->isMarked && handlesSmooth && !enhancedSmoothEdges_ &&
      record.filletMode != VekFilletBoundaries && !generatesSmoothEdges_)
    showMode = VekDrwNotDrawn;
  if (handlesSmooth && (LiesInPlane(provenance->faces) || cut == kCutsMeet)) return nullptr;
  if (record.IsThread()) {
    const ThreadEdges::Look look = threads_->Choose(*browser_, *showMode);
    if (look == ThreadEdges::kNotDrawn) return nullptr;
    handlesSmooth = look == ThreadEdges::kThin;
  }
  // What an operator made is seen, smooth or not.
  if (provenance->info && showMode == VekDrwNotDrawn)
    showMode = manager_->GetVisibility() == 1 ? VekDrwHidden : VekDrwVisible;

  VekIDrawItem_var item;
  try {
    if (record.solid->Body) return item = CreateExactItem(record, *showMode, handlesSmooth, *provenance);
    if (showMode == VekDrwNotDrawn && Switch::DRW_Force_sType) return nullptr;
    return item = CreatePolylineItem(record, *showMode, handlesSmooth, *provenance);
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN(
        "GEN_DRW_ERR : VekDrwHLRComputer::FilterAndCreateDrawEdge : Pb Drafting a la creation d'une edge");
    if (item) RemoveItem(item);
    return nullptr;
  }
}

std::optional<char> VekDrwHLRComputer::ChooseShowMode(const Record& record, bool endsCut,
                                                      bool& handlesSmooth) {
  if (Switch::DRW_ALL_HLR) return VekDrwVisible;
  if (record.hiddenLines == VekDrwAutomaticHiddenLines && browser_->IsExcluded()) return std::nullopt;
  const int visibility = manager_->GetVisibility();
  const bool showsHidden =
      record.hiddenLines != 0 || record.solid->BodyClass == VekDrwSolStruct::kThreadInHole;
  if (!(visibility == 0 || (visibility == 1 && showsHidden) || IsCovered(record))) return std::nullopt;
  handlesSmooth = !browser_->IsSilhouette() && IsTangent(record) && !endsCut;
  if (IsCovered(record)) return VekDrwVisible;
  if (handlesSmooth && IsSmooth(record)) return VekDrwNotDrawn;
  return visibility == 0 ? VekDrwVisible : VekDrwHidden;
}

// What a cut left of an edge looks like all of it. Where a round face met itself there was none.
bool VekDrwHLRComputer::IsTangent(const Record& record) const {
  VekBody* body = record.solid->RetrievedBody;
  VekListPtrVekCell faces;
  if (record.Journal() && body && browser_->IsTangencyDoubtful())
    for (VekGeometry* ancestor : record.GetAncestors(browser_->Get3DEdge()))
      if (const VekEdge_var own = ancestor;
          own && body->BelongsTo(own) && body->GetNeighbours(own, 2, faces) == 2)
        return VekPGMTopTools::IsSmooth(own, body);
  return browser_->IsTangent();
}

bool VekDrwHLRComputer::IsCovered(const Record& record) const {
  constexpr int kCovered = 3;
  return makesCoveredItems_ && record.solid->Body && manager_->GetVisibility() == kCovered;
}

bool VekDrwHLRComputer::IsSmooth(const Record& record) const {
  VekEdge* edge = browser_->Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  auto curvature = [&](double tolerance) {
    return VekPGMTopTools::GetCurvatureStep(edge, body, nullptr, tolerance);
  };
  if (!enhancedSmoothEdges_) {
    const bool wantsAll = Switch::DRW_ALL_BOUNDARIES || generatesSmoothEdges_;
    if (record.filletMode != VekFilletBoundaries && !generatesSmoothEdges_) return true;
    if (!wantsAll) return IsBelowSmoothLimit(record);
    return Switch::DRW_EDGECURV_FILTER && generatesSmoothEdges_ && edge && curvature(0) <= edgeCurvature_;
  }
  if (*enhancedSmoothEdges_ == 0) return true;
  if (*enhancedSmoothEdges_ == 1) return IsBelowSmoothLimit(record);
  return edge && curvature(0) <= Switch::DRW_SMOOTHEDGE_LIMIT.Real(0.04);
}

bool VekDrwHLRComputer::IsBelowSmoothLimit(const Record& record) const {
  if (!Switch::FILLET_EDGE_ENHANCED_FILTER) return browser_->GetCurvatureStep(0.001) <= curvatureTolerance_;
  VekEdge* edge = browser_->Get3DEdge();
  return edge && VekPGMTopTools::GetCurvatureStep(edge, record.solid->RetrievedBody, nullptr,
                                                  curvatureTolerance_) <= 0.0001;
}

// ---- Items ----

VekIDrawItem_var VekDrwHLRComputer::CreateExactItem(Record& record, char showMode, bool handlesSmooth,
                                                    const EdgeProvenance& provenance) {
  constexpr int kProjectsExactly = 5017000, kTellsDirection = 5018000;
  const bool isExact = !Switch::DRW_NO_EXACT_PROJECTION &&
                       (!browser_->IsSilhouette() || browser_->Get3DEdge()) && isExact_ &&
                       request_.version >= kProjectsExactly;
  VekPCurve* curve = nullptr;
  double start = 0, end = 0;
  if (FAILED(browser_->GetCurve(curve, start, end, isExact)) || !curve) return nullptr;

  if (mergesEdges_ && sharedCurves_.Join(*curve, record, provenance, *browser_)) return nullptr;
  VekIDrawItem_var item = IsCovered(record) ? factory_->CreateOccludedGenItem(curve, nullptr, showMode, view_)
                                            : factory_->CreateGenItem(curve, nullptr, showMode, view_);
  if (!item) return nullptr;
  if (VekICoverableEdge_var covered = IsCovered(record) ? item : VekIDrawItem_var())
    covered->SetGenerationFlag(browser_->GetOcclusionType() % VekDftNoOcclusionType);
  sharedCurves_.Add(*curve, item, record, provenance, *browser_);
  provenance.SetTo(*item, record);
  if (request_.version >= kTellsDirection && provenance.faces.empty() && browser_->GetOrientation() == -1)
    item->SetInverted();
  if (handlesSmooth && record.HasProvenance())
    item->SetProvFromFillet();
  else if (handlesSmooth)
    threads_->MakeThin(*item);
  item->SetRepInstance(record.owner);
  if (provenance.info) item->SetSectionData(provenance.info);
  return item;
}

VekIDrawItem_var VekDrwHLRComputer::CreatePolylineItem(Record& record, char showMode, bool handlesSmooth,
                                                       const EdgeProvenance& provenance) {
  double* coordinates = nullptr;
  int count = 0;
  if (FAILED(browser_->GetPoints2D(coordinates, count))) return nullptr;
  std::unique_ptr<double[]> owned(coordinates);
  if (count < 2) return nullptr;
  std::vector<VekMathPoint2D> points;
  for (int i = 0; i < count; ++i) points.emplace_back(coordinates[2 * i], coordinates[2 * i + 1]);

  const int bodyTag = record.solid->PolyBody ? record.solid->PolyBody->GetTag() : record.solid->Tag;
  const VekPolyEdge* edge = browser_->GetPolyEdge();
  VekIDrawItem_var item =
      factory_->CreateHybridItemInView(points.data(), count, bodyTag, edge ? edge->GetTag() : outlineTag_);
  if (!item) return nullptr;
  item->SetShowMode(showMode);
  const VekPolyFace* face = browser_->GetNbFaces() ? browser_->GetFace(1)->GetPolyFace() : nullptr;
  if (face && face->GetColor() && inheritsSolidColor_ && !Switch::DRW_NoHybridColor) {
    constexpr VekPolyColor kWhite{255, 255, 255}, kBlack{};  // white cannot be seen on paper
    const VekPolyColor color = face->GetColor() == kWhite ? kBlack : *face->GetColor();
    item->SetColor(1, color[0], color[1], color[2]);
  }
  if (handlesSmooth) item->SetWidth(1, 1);
  item->SetRepInstance(record.owner);
  if (provenance.info) item->SetSectionData(provenance.info);
  return item;
}
