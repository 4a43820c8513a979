// Each drawn edge of a pass as a generated item, with the 3D faces and the edge that it comes from.
#include <algorithm>

#include "computation/hlr_computer.h"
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
  const VekListPtrVekGeometry ancestors = GetAncestors(record, edge);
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
    const FaceInfo* info = face ? FindInfoOfFace(record, *face) : nullptr;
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

VekIDrawItem_var VekDrwHLRComputer::CreateItem(Record& record, ThreadEdge& kind) {
  // Nothing shows where a hole touches the cut from behind, or breakouts of one depth go over into each
  // other.
  const CutAtEdge cut = FindCutAtEdge(record);
  if (cut == kCutGoesOn) return nullptr;
  bool handlesSmooth = false;
  std::optional<char> showMode = ChooseShowMode(record, cut == kCutEnds, handlesSmooth);
  if (!showMode) return nullptr;

  Provenance provenance;
  const bool isExactBody = record.solid->Body != nullptr;
  if (isExactBody && record.HasProvenance()) {
    if (!ComputeProvenance(record, provenance)) return nullptr;
    if (provenance.isMarked && handlesSmooth && !enhancedSmoothEdges_ &&
        record.filletMode != VekFilletBoundaries && !generatesSmoothEdges_)
      showMode = VekDrwNotDrawn;
  } else if (!isExactBody && browser_->GetNbFaces()) {
    if (const FaceInfo* info = FindInfoOfFace(record, *browser_->GetFace(1))) provenance.info = info->tool;
  }
  if (handlesSmooth && (LiesInPlane(provenance.faces) || cut == kCutsMeet)) return nullptr;
  if (record.IsThread() && !ClassifyThreadEdge(record, *showMode, handlesSmooth, kind)) return nullptr;
  // What an operator made is seen, smooth or not.
  if (provenance.info && showMode == VekDrwNotDrawn)
    showMode = manager_->GetVisibility() == 1 ? VekDrwHidden : VekDrwVisible;

  VekIDrawItem_var item;
  try {
    if (isExactBody) return item = CreateExactItem(record, *showMode, handlesSmooth, provenance);
    if (showMode == VekDrwNotDrawn && Switch::DRW_Force_sType) return nullptr;
    return item = CreatePolylineItem(record, *showMode, handlesSmooth, provenance);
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
    for (VekGeometry* ancestor : GetAncestors(record, browser_->Get3DEdge()))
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
                                                    const Provenance& provenance) {
  constexpr int kProjectsExactly = 5017000, kTellsDirection = 5018000;
  const bool isExact = !Switch::DRW_NO_EXACT_PROJECTION &&
                       (!browser_->IsSilhouette() || browser_->Get3DEdge()) && isExact_ &&
                       request_.version >= kProjectsExactly;
  VekPCurve* curve = nullptr;
  double start = 0, end = 0;
  if (FAILED(browser_->GetCurve(curve, start, end, isExact)) || !curve) return nullptr;

  SharedCurve& shared = sharedCurves_[curve->GetImpl(0)];
  VekIDrawItem_var& known = provenance.isOfDetail ? shared.ofDetail : shared.ofModel;
  if (mergesEdges_ && known) {
    if (!provenance.isOfDetail) {
      AddProvenance(shared, record, provenance);
      NoteOutline(shared, record, provenance);
    }
    return nullptr;
  }
  VekIDrawItem_var item = IsCovered(record) ? factory_->CreateOccludedGenItem(curve, nullptr, showMode, view_)
                                            : factory_->CreateGenItem(curve, nullptr, showMode, view_);
  if (!item) return nullptr;
  if (VekICoverableEdge_var covered = IsCovered(record) ? item : VekIDrawItem_var())
    covered->SetGenerationFlag(browser_->GetOcclusionType() % VekDftNoOcclusionType);
  shared.curve = curve;
  known = item;
  if (!provenance.isOfDetail) {
    shared.source = &record;
    NoteOutline(shared, record, provenance);
  }

  SetProvenance(*item, record, provenance);
  if (request_.version >= kTellsDirection && provenance.faces.empty() && browser_->GetOrientation() == -1)
    item->SetInverted();
  if (handlesSmooth && record.HasProvenance()) {
    item->SetProvFromFillet();
  } else if (handlesSmooth) {
    item->SetWidth(1, 1);
    if (forcesThreadLineType_) item->SetLineType(1, 2);
  }
  item->SetRepInstance(record.owner);
  if (provenance.info) item->SetSectionData(provenance.info);
  return item;
}

VekIDrawItem_var VekDrwHLRComputer::CreatePolylineItem(Record& record, char showMode, bool handlesSmooth,
                                                       const Provenance& provenance) {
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

// ---- Provenance of an item ----

static VekIDrawItem::Objects ObjectsOf(const std::vector<VekFace*>& faces) {
  VekIDrawItem::Objects objects;
  for (VekFace* face : faces) objects.Append(VekBaseUnknown_var(face));
  return objects;
}

void VekDrwHLRComputer::SetProvenance(VekIDrawItem& item, const Record& record,
                                      const Provenance& provenance) const {
  const VekBody_var& body = record.solid->RetrievedBody;
  const VekIDrawItem::Objects faces = ObjectsOf(provenance.faces);
  VekIDrawItem::Objects edges;
  if (provenance.edge) edges.Append(VekBaseUnknown_var(provenance.edge));
  if (record.solid->BodyClass == VekDrwSolStruct::kOrdinary) {
    item.SetPersistentProvBody(body);
    if (faces.Size()) item.AddPersistentProvFaces(faces);
    if (edges.Size()) item.AddPersistentProvEdges(edges);
  } else if (record.solid->BodyClass == VekDrwSolStruct::kTemporary) {
    item.SetTemporaryProvBody(body);
    if (faces.Size()) item.AddTemporaryProvFaces(faces);
    if (edges.Size()) item.AddTemporaryProvEdges(edges);
  } else if (record.solid->BodyClass == VekDrwSolStruct::kSymbol) {
    item.SetPersistentProvBody(body);
  }
}

// Another edge on the same curve adds where it comes from. An item names its cells within one body and one
// place: what another body adds would be looked for there, and in equal parts even found, on another edge.
void VekDrwHLRComputer::AddProvenance(const SharedCurve& shared, const Record& record,
                                      const Provenance& provenance) {
  const Record& source = *shared.source;
  const bool isSameBody = source.solid->RetrievedBody == record.solid->RetrievedBody;
  if (!(source.owner == record.owner) || (source.HasProvenance() && !isSameBody)) return;
  VekIDrawItem& item = *shared.ofModel;
  std::vector<VekFace*> newFaces = provenance.faces;
  const VekListPtrVekFace known = item.GetProvFaces(0, 0);
  std::erase_if(newFaces, [&](VekFace* face) {
    return std::any_of(known.begin(), known.end(), [&](VekFace* other) { return face->IsEqual(other); });
  });
  const VekIDrawItem::Objects faces = ObjectsOf(newFaces);
  VekIDrawItem::Objects edges;
  if (provenance.edge) edges.Append(VekBaseUnknown_var(provenance.edge));
  const bool isTemporary = record.solid->BodyClass == VekDrwSolStruct::kTemporary;
  if (edges.Size()) isTemporary ? item.AddTemporaryProvEdges(edges) : item.AddPersistentProvEdges(edges);
  if (faces.Size()) isTemporary ? item.AddTemporaryProvFaces(faces) : item.AddPersistentProvFaces(faces);
}

// The straight outlines of round faces, which tell how far their axes run.
void VekDrwHLRComputer::NoteOutline(SharedCurve& shared, const Record& record, const Provenance& provenance) {
  const Record& source = *shared.source;
  shared.isOfSeveral |=
      source.solid->RetrievedBody != record.solid->RetrievedBody || !(source.owner == record.owner);
  const bool isStraight = dynamic_cast<VekPLine*>(shared.curve.Get());
  const bool areFlat = std::all_of(provenance.faces.begin(), provenance.faces.end(),
                                   [](VekFace* face) { return face->GetPlane(); });
  double* ends = nullptr;
  int count = 0;
  if (!isStraight || areFlat || FAILED(browser_->GetPoints2D(ends, count))) return;
  const std::unique_ptr<double[]> owned(ends);
  const double* last = ends + 2 * (count - 1);
  shared.ofRoundFaces.push_back(
      {provenance.faces, record.owner, record.solid->ProfileElement, {ends[0], ends[1]}, {last[0], last[1]}});
}

void VekDrwHLRComputer::StoreSharedOutlines() {
  if (request_.breaks || request_.detail) return;  // they cut and move what is drawn
  const VekHandle<SharedOutlines> outlines = SharedOutlines::Of(view_);
  for (auto& [curve, shared] : sharedCurves_)
    if (shared.isOfSeveral && !shared.ofRoundFaces.empty())
      outlines->Add(shared.ofModel, std::exchange(shared.ofRoundFaces, {}));
}

VekListPtrVekGeometry VekDrwHLRComputer::GetAncestors(const Record& record, VekGeometry* object,
                                                      int request) {
  VekListPtrVekGeometry ancestors;
  if (!object) return ancestors;
  if (const VekZulJournalList* journal = record.Journal())
    journal->FindFirsts(object, ancestors, request);
  else
    ancestors.Append(object);
  return ancestors;
}

// ---- Finding it ----

static VekListPtrVekEdge EdgesOf(VekFace* face) {
  VekListPtrVekEdge edges;
  if (face) face->GetEdges(edges);
  return edges;
}

static std::vector<VekEdge*> CommonEdges(VekFace* a, VekFace* b) {
  std::vector<VekEdge*> common;
  const VekListPtrVekEdge ofB = EdgesOf(b);
  for (VekEdge* edge : EdgesOf(a))
    if (std::any_of(ofB.begin(), ofB.end(), [&](VekEdge* other) { return edge->IsEqual(other); }))
      common.push_back(edge);
  return common;
}

static bool Contains(const VekListPtrVekGeometry& list, VekGeometry* object) {
  return std::any_of(list.begin(), list.end(),
                     [&](VekGeometry* other) { return object && object->IsEqual(other); });
}

bool VekDrwHLRComputer::RelatesTo(const Record& record, const VekListPtrVekFace& faces) const {
  VekListPtrVekGeometry ofFaces;
  for (VekFace* face : faces) ofFaces.Append(GetAncestors(record, face));
  for (int i = 1; i <= browser_->GetNbFaces(); ++i)
    for (VekFace* face : faces)
      if (face->IsEqual(browser_->GetFace(i)->Get3DFace())) return true;
  for (VekGeometry* ancestor : GetAncestors(record, browser_->Get3DEdge()))
    if (Contains(ofFaces, ancestor)) return true;
  return false;
}

bool VekDrwHLRComputer::ComputeProvenance(const Record& record, Provenance& provenance) {
  if (record.IsWireSection()) {
    FindProvenanceOfWireSection(record, provenance);
    return true;
  }
  const bool isSolidSection =
      (record.type & (Record::kWireInfos | Record::kSolidSection)) == Record::kSolidSection;
  if ((record.facesToRelateTo.Size() || isSolidSection) && !RelatesTo(record, record.facesToRelateTo))
    return false;

  // Faces that an operator made say who they are; the others lead back to faces of the part.
  const int count = browser_->GetNbFaces();
  int retained = 0;
  bool isRebuilt = false;
  for (int i = 1; i <= count; ++i) {
    VekHLRFace* hlrFace = browser_->GetFace(i);
    VekFace* face = hlrFace ? hlrFace->Get3DFace() : nullptr;
    if (!face) continue;
    if (const FaceInfo* info = FindInfoOfFace(record, *hlrFace)) {
      if (info->code == VekDrwHLRInfoTools::kScrew) return false;  // the screw shows its own outline there
      if (!provenance.info) provenance.info = info->tool;
      provenance.isOfDetail |= VekIDetail_var(info->tool) != nullptr;
      if (count > 1) continue;
    }
    ++retained;
    provenance.isMarked |= hlrFace->IsMarked() != 0;
    const VekListPtrVekGeometry ancestors = GetAncestors(record, face);
    VekFace_var first = ancestors.Size() ? VekFace_var(ancestors[1]) : VekFace_var();
    if (!first) continue;
    isRebuilt |= !first.IsEqual(face);
    provenance.faces.push_back(first);
  }
  if (retained == count && browser_->Get3DEdge())
    provenance.edge = FindProvenanceEdge(record, provenance, isRebuilt);
  return true;
}

VekEdge* VekDrwHLRComputer::FindProvenanceEdge(const Record& record, const Provenance& provenance,
                                               bool isRebuilt) const {
  VekEdge* edge = browser_->Get3DEdge();
  if (!isRebuilt && !provenance.faces.empty()) return edge;
  std::vector<VekEdge*> shared;
  if (provenance.faces.size() == 2) {
    shared = CommonEdges(provenance.faces[0], provenance.faces[1]);
    if (shared.size() == 1) return shared.front();
  }
  for (VekGeometry* ancestor : GetAncestors(record, edge)) {
    VekEdge_var candidate = ancestor;
    if (!candidate) continue;
    const bool isShared =
        std::any_of(shared.begin(), shared.end(), [&](VekEdge* other) { return candidate.IsEqual(other); });
    const bool isItself = shared.size() < 2 && candidate.IsEqual(edge);
    const bool isOfBody = (record.GetBodyDimension() != 3 || shared.size() != 2) &&
                          record.solid->RetrievedBody && record.solid->RetrievedBody->BelongsTo(candidate);
    if (isItself || isShared || isOfBody) return candidate;
  }
  return nullptr;
}

// The edge of a cut face comes from the faces of the body that it was cut out of.
void VekDrwHLRComputer::FindProvenanceOfWireSection(const Record& record, Provenance& provenance) const {
  VekEdge* edge = browser_->Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  for (VekGeometry* ancestor : GetAncestors(record, edge, 1)) {
    if (!ancestor || (!ancestor->IsEqual(edge) &&
                      !(body && VekCell_var(ancestor) && body->BelongsTo(VekCell_var(ancestor)))))
      continue;
    if (VekFace_var face = ancestor)
      provenance.faces.push_back(face);
    else if (VekEdge_var candidate = ancestor; candidate && !provenance.edge)
      provenance.edge = candidate;
  }
  if (record.GetBodyDimension() >= 2 && provenance.faces.empty() && provenance.edge && body) {
    VekListPtrVekCell bounded;
    body->GetNeighbours(provenance.edge, 2, bounded);
    for (VekCell* cell : bounded)
      if (VekFace_var face = cell) provenance.faces.push_back(face);
  }
  const int count = static_cast<int>(record.faceInfos.size());
  if (count) provenance.info = record.faceInfos[std::max(count - 2, 0)].tool;
}
