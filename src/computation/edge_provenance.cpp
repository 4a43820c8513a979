#include "computation/edge_provenance.h"

#include <algorithm>

#include "platform/drafting/operators.h"
#include "platform/hidden_line/exact.h"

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

static bool RelatesTo(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) {
  const VekListPtrVekFace& faces = record.facesToRelateTo;
  VekListPtrVekGeometry ofFaces;
  for (VekFace* face : faces) ofFaces.Append(record.GetAncestors(face));
  for (int i = 1; i <= browser.GetNbFaces(); ++i)
    for (VekFace* face : faces)
      if (face->IsEqual(browser.GetFace(i)->Get3DFace())) return true;
  for (VekGeometry* ancestor : record.GetAncestors(browser.Get3DEdge()))
    if (Contains(ofFaces, ancestor)) return true;
  return false;
}

static VekEdge* FindEdge(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser,
                         const std::vector<VekFace*>& faces, bool isRebuilt) {
  VekEdge* edge = browser.Get3DEdge();
  if (!isRebuilt && !faces.empty()) return edge;
  std::vector<VekEdge*> shared;
  if (faces.size() == 2) {
    shared = CommonEdges(faces[0], faces[1]);
    if (shared.size() == 1) return shared.front();
  }
  for (VekGeometry* ancestor : record.GetAncestors(edge)) {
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
static EdgeProvenance FindInWireSection(const VekDrwHLRBodyRecord& record,
                                        const VekHLRResultBrowser& browser) {
  EdgeProvenance provenance;
  VekEdge* edge = browser.Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  for (VekGeometry* ancestor : record.GetAncestors(edge, 1)) {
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
  return provenance;
}

// A face that lies in the plane of a cut leads back to the shape that cuts, too, of which the model knows
// nothing.
static VekFace_var FindFace(const VekListPtrVekGeometry& ancestors) {
  for (VekGeometry* ancestor : ancestors)
    if (const VekFace_var face = ancestor) return face;
  return nullptr;
}

static std::optional<EdgeProvenance> FindOnExactBody(const VekDrwHLRBodyRecord& record,
                                                     const VekHLRResultBrowser& browser) {
  if (record.IsWireSection()) return FindInWireSection(record, browser);
  const bool isSolidSection = record.Is(VekDrwHLRBodyRecord::kSolidSection);
  if ((record.facesToRelateTo.Size() || isSolidSection) && !RelatesTo(record, browser)) return std::nullopt;

  // Faces that an operator made say who they are; the others lead back to faces of the part.
  const int count = browser.GetNbFaces();
  EdgeProvenance provenance;
  int retained = 0;
  bool isRebuilt = false;
  for (int i = 1; i <= count; ++i) {
    VekHLRFace* hlrFace = browser.GetFace(i);
    VekFace* face = hlrFace ? hlrFace->Get3DFace() : nullptr;
    if (!face) continue;
    if (const VekDrwHLRBodyRecord::FaceInfo* info = record.FindInfo(*hlrFace)) {
      if (info->maker == FaceMaker::kScrew) return std::nullopt;  // the screw shows its own outline there
      if (!provenance.info) provenance.info = info->tool;
      provenance.isOfDetail |= VekIDetail_var(info->tool) != nullptr;
      if (count > 1) continue;
    }
    ++retained;
    provenance.isMarked |= hlrFace->IsMarked() != 0;
    const VekFace_var first = FindFace(record.GetAncestors(face));
    if (!first) continue;
    isRebuilt |= !first.IsEqual(face);
    provenance.faces.push_back(first);
  }
  if (retained == count && browser.Get3DEdge())
    provenance.edge = FindEdge(record, browser, provenance.faces, isRebuilt);
  return provenance;
}

std::optional<EdgeProvenance> EdgeProvenance::Find(const VekDrwHLRBodyRecord& record,
                                                   const VekHLRResultBrowser& browser) {
  if (record.solid->Body) return record.HasProvenance() ? FindOnExactBody(record, browser) : EdgeProvenance();
  EdgeProvenance provenance;
  if (browser.GetNbFaces())
    if (const auto* info = record.FindInfo(*browser.GetFace(1))) provenance.info = info->tool;
  return provenance;
}

// ---- Telling the item ----

static VekIDrawItem::Objects ListObjects(const std::vector<VekFace*>& faces) {
  VekIDrawItem::Objects objects;
  for (VekFace* face : faces) objects.Append(VekBaseUnknown_var(face));
  return objects;
}

static VekIDrawItem::Objects ListObjects(VekEdge* edge) {
  VekIDrawItem::Objects objects;
  if (edge) objects.Append(VekBaseUnknown_var(edge));
  return objects;
}

void EdgeProvenance::SetTo(VekIDrawItem& item, const VekDrwHLRBodyRecord& record) const {
  const VekBody_var& body = record.solid->RetrievedBody;
  const VekIDrawItem::Objects ownFaces = ListObjects(faces), ownEdges = ListObjects(edge);
  if (record.solid->BodyClass == VekDrwSolStruct::kOrdinary) {
    item.SetPersistentProvBody(body);
    if (ownFaces.Size()) item.AddPersistentProvFaces(ownFaces);
    if (ownEdges.Size()) item.AddPersistentProvEdges(ownEdges);
  } else if (record.solid->BodyClass == VekDrwSolStruct::kTemporary) {
    item.SetTemporaryProvBody(body);
    if (ownFaces.Size()) item.AddTemporaryProvFaces(ownFaces);
    if (ownEdges.Size()) item.AddTemporaryProvEdges(ownEdges);
  } else if (record.solid->BodyClass == VekDrwSolStruct::kSymbol) {
    item.SetPersistentProvBody(body);
  }
}

void EdgeProvenance::AddTo(VekIDrawItem& item, const VekDrwHLRBodyRecord& record) const {
  const VekListPtrVekFace known = item.GetProvFaces(0, 0);
  std::vector<VekFace*> others = faces;
  std::erase_if(others, [&](VekFace* face) {
    return std::any_of(known.begin(), known.end(), [&](VekFace* other) { return face->IsEqual(other); });
  });
  const VekIDrawItem::Objects newFaces = ListObjects(others), newEdges = ListObjects(edge);
  const bool isTemporary = record.solid->BodyClass == VekDrwSolStruct::kTemporary;
  if (newEdges.Size())
    isTemporary ? item.AddTemporaryProvEdges(newEdges) : item.AddPersistentProvEdges(newEdges);
  if (newFaces.Size())
    isTemporary ? item.AddTemporaryProvFaces(newFaces) : item.AddPersistentProvFaces(newFaces);
}
