// Each drawn edge of a pass as a generated item, with the 3D faces and the edge that it comes from.
#include <algorithm>

#include "computation/cut_edges.h"
#include "computation/hlr_computer.h"
#include "computation/remove_item.h"
#include "interfaces/early_objects.h"
#include "platform/polyhedral/body.h"
#include "startup/switches.h"
#include "startup/traces.h"

// ---- Which edges are drawn, and how ----

// Where two faces of one plane meet there is nothing to see, not even a smooth edge. Bodies from other
// programs have many such edges.
static bool LiesInPlane(const std::vector<VekFace*>& faces) {
  // A single face is no join, and all_of answers true for an empty list, so without the size test
  // a silhouette without faces would count as lying in a plane. The test asks only whether each
  // face is plane, which is enough because the caller combines it with handlesSmooth: plane faces
  // that meet smoothly share their plane.
  return faces.size() > 1 &&
         std::all_of(faces.begin(), faces.end(), [](VekFace* face) { return face->GetPlane(); });
}

// Sorts out the edge step by step, cheap refusals first, and then builds an exact or a polyline
// item from what is left. Null means that the edge gets no item; that is an ordinary answer, not
// an error.
VekIDrawItem_var VekDrwHLRComputer::CreateItem(Record& record) {
  // Nothing shows where a hole touches the cut from behind, or breakouts of one depth go over into each
  // other.
  const CutAtEdge cut = FindCutAtEdge(record, *browser_);
  if (cut == CutAtEdge::kGoesOn) return nullptr;
  bool handlesSmooth = false;
  // The end of a cut is passed on so that it is not taken for a smooth edge, which might be
  // suppressed.
  std::optional<char> showMode = ChooseShowMode(record, cut == CutAtEdge::kEnds, handlesSmooth);
  if (!showMode) return nullptr;

  const std::optional<EdgeProvenance> provenance = EdgeProvenance::Find(record, *browser_);
  if (!provenance) return nullptr;
  // VekDrwNotDrawn is not the same as null: the item is still created on the exact path, with its
  // provenance, but is not shown.
  if (provenance->isMarked && handlesSmooth && smoothEdges_->HidesAll(record)) showMode = VekDrwNotDrawn;
  if (handlesSmooth && (LiesInPlane(provenance->faces) || cut == CutAtEdge::kMeet)) return nullptr;
  if (record.IsThread()) {
    const ThreadEdges::Look look = threads_->Choose(*browser_, *showMode);
    if (look == ThreadEdges::kNotDrawn) return nullptr;
    // From here on handlesSmooth means "thin" for a thread, whatever ChooseShowMode answered; both
    // item builders read it that way.
    handlesSmooth = look == ThreadEdges::kThin;
  }
  // What an operator made is seen, smooth or not.
  if (provenance->info && showMode == VekDrwNotDrawn)
    showMode = manager_->GetVisibility() == 1 ? VekDrwHidden : VekDrwVisible;

  VekIDrawItem_var item;
  try {
    if (record.solid->Body) return item = CreateExactItem(record, *showMode, handlesSmooth, *provenance);
    // With this switch an undrawn edge of a mesh leaves no item at all, while an exact one above
    // still does.
    if (showMode == VekDrwNotDrawn && Switch::DRW_Force_sType) return nullptr;
    return item = CreatePolylineItem(record, *showMode, handlesSmooth, *provenance);
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN(
        "GEN_DRW_ERR : VekDrwHLRComputer::FilterAndCreateDrawEdge : Pb Drafting a la creation d'une edge");
    if (item) RemoveItem(item);
    return nullptr;
  }
}

// An empty answer means no item; VekDrwNotDrawn means an item that is not shown. handlesSmooth is
// written only once the edge has passed the visibility test, so the caller must set it to false
// beforehand.
std::optional<char> VekDrwHLRComputer::ChooseShowMode(const Record& record, bool endsCut,
                                                      bool& handlesSmooth) {
  if (Switch::DRW_ALL_HLR) return VekDrwVisible;
  if (record.hiddenLines == VekDrwAutomaticHiddenLines && browser_->IsExcluded()) return std::nullopt;
  const int visibility = manager_->GetVisibility();
  // A thread in a hole shows its hidden edges even where hiddenLines is 0.
  const bool showsHidden =
      record.hiddenLines != 0 || record.solid->BodyClass == VekDrwSolStruct::kThreadInHole;
  // Visibility 1 with hiddenLines 0 on an ordinary solid ends here, and so does visibility 3
  // unless covered items are asked for.
  if (!(visibility == 0 || (visibility == 1 && showsHidden) || IsCovered(record))) return std::nullopt;
  handlesSmooth = !browser_->IsSilhouette() && SmoothEdges::IsSmooth(record, *browser_) && !endsCut;
  if (IsCovered(record)) return VekDrwVisible;
  VekEdge* edge = record.solid->Body ? browser_->Get3DEdge() : meshedFaces_->FindEdge(*browser_);
  if (handlesSmooth && smoothEdges_->Hides(record, edge)) return VekDrwNotDrawn;
  return visibility == 0 ? VekDrwVisible : VekDrwHidden;
}

// Needs an exact body, so edges of meshes are never covered ones. The 3 is the value that the
// manager's GetVisibility gives for an edge behind a nearer edge.
bool VekDrwHLRComputer::IsCovered(const Record& record) const {
  constexpr int kCovered = 3;
  return makesCoveredItems_ && record.solid->Body && manager_->GetVisibility() == kCovered;
}

// ---- Items ----

VekIDrawItem_var VekDrwHLRComputer::CreateExactItem(Record& record, char showMode, bool handlesSmooth,
                                                    const EdgeProvenance& provenance) {
  constexpr int kProjectsExactly = 5017000, kTellsDirection = 5018000;
  // A silhouette qualifies only if a 3D edge stands behind it. Requests below 5017000 keep the
  // inexact curve, so that their drawings do not change.
  const bool isExact = !Switch::DRW_NO_EXACT_PROJECTION &&
                       (!browser_->IsSilhouette() || browser_->Get3DEdge()) && isExact_ &&
                       request_.version >= kProjectsExactly;
  VekPCurve* curve = nullptr;
  double start = 0, end = 0;
  if (FAILED(browser_->GetCurve(curve, start, end, isExact)) || !curve) return nullptr;

  // When the curve joins one that is already there, the edge needs no item of its own and null is
  // returned. This has to come before the factory call, or the same line would be drawn twice.
  if (mergesEdges_ && sharedCurves_.Join(*curve, record, provenance, *browser_)) return nullptr;
  VekIDrawItem_var item = IsCovered(record) ? factory_->CreateOccludedGenItem(curve, nullptr, showMode, view_)
                                            : factory_->CreateGenItem(curve, nullptr, showMode, view_);
  if (!item) return nullptr;
  if (VekICoverableEdge_var covered = IsCovered(record) ? item : VekIDrawItem_var())
    covered->SetGenerationFlag(browser_->GetOcclusionType() % VekDftNoOcclusionType);
  // Registered only after the item exists, so that later edges can join it.
  sharedCurves_.Add(*curve, item, record, provenance, *browser_);
  provenance.SetTo(*item, record);
  if (request_.version >= kTellsDirection && provenance.faces.empty() && browser_->GetOrientation() == -1)
    item->SetInverted();
  // The flag has two meanings here: with provenance in the record the item is marked as coming
  // from a fillet, otherwise it is only made thin.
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
  // The browser hands over the array, and from here each return frees it with delete[].
  std::unique_ptr<double[]> owned(coordinates);
  if (count < 2) return nullptr;
  std::vector<VekMathPoint2D> points;
  // count is in points, not in numbers: 3 points are 6 doubles, and point 2 is at places 4 and 5.
  for (int i = 0; i < count; ++i) points.emplace_back(coordinates[2 * i], coordinates[2 * i + 1]);

  const int bodyTag = record.solid->PolyBody ? record.solid->PolyBody->GetTag() : record.solid->Tag;
  // Null for an outline, which has no edge in the mesh; outlineTag_ then takes the place of the
  // edge's tag.
  const VekPolyEdge* edge = browser_->GetPolyEdge();
  VekIDrawItem_var item =
      factory_->CreateHybridItemInView(points.data(), count, bodyTag, edge ? edge->GetTag() : outlineTag_);
  if (!item) return nullptr;
  item->SetShowMode(showMode);
  // Faces are counted from 1. Where two faces meet, the first alone decides the colour.
  const VekPolyFace* face = browser_->GetNbFaces() ? browser_->GetFace(1)->GetPolyFace() : nullptr;
  if (face && face->GetColor() && dressup_.inheritsSolidColor && !Switch::DRW_NoHybridColor) {
    constexpr VekPolyColor kWhite{255, 255, 255}, kBlack{};  // white cannot be seen on paper
    const VekPolyColor color = face->GetColor() == kWhite ? kBlack : *face->GetColor();
    item->SetColor(VekLookOfItem, color[0], color[1], color[2]);
  }
  if (handlesSmooth) item->SetWidth(VekLookOfItem, 1);
  item->SetRepInstance(record.owner);
  if (provenance.info) item->SetSectionData(provenance.info);
  return item;
}
