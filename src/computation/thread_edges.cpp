// Threads are bodies of their own: of their edges only those are drawn that tell a thread, and in holes that
// a section cuts some hidden ones come out.
#include <algorithm>
#include <array>

#include "computation/hlr_computer.h"
#include "platform/drafting/tolerances.h"

template <class List>
static bool Has(const List& list, VekGeometry* object) {
  return std::any_of(list.begin(), list.end(), [&](auto* other) { return other && other->IsEqual(object); });
}

// The faces that edges of the thread must lie on.
static VekListPtrVekFace FindRelevantFaces(const VekDrwSolStruct& solid) {
  VekListPtrVekFace faces;
  if (solid.Edges.Size() || solid.SecondEdges.Size()) {
    if (solid.AuxiliaryFace) faces.Append(solid.AuxiliaryFace);
    return faces;
  }
  for (VekFace* face : solid.Faces)
    if (face && !Has(faces, face)) faces.Append(face);
  return faces;
}

bool VekDrwHLRComputer::CollectFreeEdges(Record& record) {
  VekBody* body = record.solid->RetrievedBody;
  if (!body) return false;
  record.freeEdges.RemoveAll();
  for (VekFace* face : record.solid->Faces)
    if (face && face->GetPlane() && !Has(planeFaces_, face)) planeFaces_.Append(face);
  VekListPtrVekFace faces = FindRelevantFaces(*record.solid);
  if (record.solid->AuxiliaryFace && !record.solid->Edges.Size() && !record.solid->SecondEdges.Size())
    for (VekFace* face : planeFaces_) faces.RemoveValue(face);

  VekListPtrVekEdge edges;
  body->GetCells(1, edges);
  for (VekEdge* edge : edges)
    if (!Has(record.solid->Edges, edge) && !Has(record.solid->SecondEdges, edge) &&
        IsFreeEdge(record, edge, faces))
      record.freeEdges.Append(edge);
  return true;
}

bool VekDrwHLRComputer::IsFreeEdge(const Record& record, VekEdge* edge,
                                   const VekListPtrVekFace& faces) const {
  constexpr int kBordersCountToo = 6417000;
  if (!faces.Size()) return true;
  VekListPtrVekCell bounded;
  record.solid->RetrievedBody->GetNeighbours(edge, 2, bounded);
  auto boundsOneOf = [&](const VekListPtrVekFace& list) {
    return std::any_of(bounded.begin(), bounded.end(), [&](VekCell* cell) { return Has(list, cell); });
  };
  if (bounded.Size() > (request_.version >= kBordersCountToo ? 0 : 1)) return !boundsOneOf(faces);
  VekFace* auxiliary = record.solid->AuxiliaryFace;
  return !(auxiliary && planeFaces_.Size() && (boundsOneOf(planeFaces_) || Has(bounded, auxiliary)));
}

bool VekDrwHLRComputer::ClassifyThreadEdge(const Record& record, char showMode, bool& handlesSmooth,
                                           ThreadEdge& kind) const {
  VekEdge* edge = browser_->Get3DEdge();
  if (edge)
    for (VekGeometry* ancestor : record.GetAncestors(edge))
      if (Has(record.freeEdges, ancestor)) return false;
  handlesSmooth = true;

  VekGeometry* cell = edge;
  VekFace* face = nullptr;
  if (browser_->GetNbFaces()) cell = face = browser_->GetFace(1)->Get3DFace();
  if (!cell) return true;
  VekListPtrVekFace faces = FindRelevantFaces(*record.solid);
  if (!record.solid->Edges.Size() && !record.solid->SecondEdges.Size())
    faces.RemoveValue(record.solid->AuxiliaryFace);
  auto matches = [&](VekGeometry* ancestor) {
    if (faces.Size() > 1) return Has(planeFaces_, ancestor);
    return faces.Size() ? Has(faces, ancestor) : ancestor->IsEqual(record.solid->AuxiliaryFace) != 0;
  };
  for (VekGeometry* ancestor : record.GetAncestors(cell)) {
    if (VekFace_var(ancestor) && matches(ancestor))
      kind = kOnFace;
    else if (Has(record.solid->Edges, ancestor))
      kind = kFirst;
    else if (Has(record.solid->SecondEdges, ancestor))
      kind = kSecond;
    else if (face && face->GetSurface() && face->GetSurface()->IsATypeOf(VekKindCone))
      kind = kOnCone;
    else
      continue;
    if ((kind == kOnFace || kind == kSecond) && showMode == VekDrwVisible) handlesSmooth = false;
    return true;
  }
  return true;
}

static bool MeetAtAnEnd(const VekIDrawItem_var& a, const VekIDrawItem_var& b, double tolerance) {
  VekPCurve *curveA = a->GetGeom(), *curveB = b->GetGeom();
  if (!curveA || !curveB) return false;
  auto endsOf = [](VekPCurve* curve) {
    std::array<VekSurParam, 2> ends;
    curve->EvalOnSurface(curve->GetStartParam(), &ends[0]);
    curve->EvalOnSurface(curve->GetEndParam(), &ends[1]);
    return ends;
  };
  for (const VekSurParam& p : endsOf(curveA))
    for (const VekSurParam& q : endsOf(curveB))
      if (p.DistanceTo(q) < tolerance) return true;
  return false;
}

// When the end of a thread can be seen, its cone can be too where it goes on from a visible line.
void VekDrwHLRComputer::ShowThreadsInHoles(const std::vector<VekIDrawItem_var>& items,
                                           const std::vector<ThreadEdge>& kinds, const Record& record) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 1, view_);
  auto isVisible = [](const VekIDrawItem_var& item) { return item->GetShowMode() == VekDrwVisible; };
  bool endIsVisible = false;
  for (std::size_t i = 0; i < items.size(); ++i) endIsVisible |= kinds[i] == kOnFace && isVisible(items[i]);
  for (std::size_t i = 0; endIsVisible && i < items.size(); ++i) {
    const VekIDrawItem_var& item = items[i];
    if (kinds[i] != kOnCone || item->GetShowMode() == VekDrwNotDrawn || isVisible(item)) continue;
    const bool goesOn = std::any_of(items.begin(), items.end(), [&](const VekIDrawItem_var& other) {
      return !other.IsEqual(item) && isVisible(other) && MeetAtAnEnd(item, other, tolerance);
    });
    if (!goesOn) continue;
    item->SetShowMode(VekDrwVisible);
    item->SetWidth(1, 1);
    if (forcesThreadLineType_) item->SetLineType(1, 2);
  }
  if (record.hiddenLines) return;
  for (auto item = items.rbegin(); item != items.rend(); ++item)
    if (VekDrwIsHiddenLine((*item)->GetShowMode())) RemoveItem(*item);
}
