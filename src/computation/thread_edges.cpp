/*
 * Chooses how the edges of a thread are drawn: not at all, like other edges, or thin. For each
 * body BeginBody sets record_ and lists the free edges, Choose judges one edge at a time, Add
 * keeps the item, and EndBody settles the lines of threads in holes. Add stores the kind_ that
 * Choose left behind, so it has to follow the Choose for the same edge. After EndBody record_ is
 * null, and BeginBody must come before anything else.
 */
#include "computation/thread_edges.h"

#include <algorithm>
#include <array>

#include "computation/remove_item.h"
#include "platform/drafting/tolerances.h"
#include "platform/hidden_line/exact.h"

template <class List>
static bool Has(const List& list, VekGeometry* object) {
  // Compares with IsEqual instead of by address, so different objects can stand for the same cell.
  // Null entries are passed over.
  return std::any_of(list.begin(), list.end(), [&](auto* other) { return other && other->IsEqual(object); });
}

// The faces that edges of the thread must lie on.
static VekListPtrVekFace FindRelevantFaces(const VekDrwSolStruct& solid) {
  VekListPtrVekFace faces;
  // When the solid lists edges of its own, its faces don't count; only the auxiliary face is left,
  // if there is one.
  if (solid.Edges.Size() || solid.SecondEdges.Size()) {
    if (solid.AuxiliaryFace) faces.Append(solid.AuxiliaryFace);
    return faces;
  }
  for (VekFace* face : solid.Faces)
    if (face && !Has(faces, face)) faces.Append(face);
  return faces;
}

bool ThreadEdges::BeginBody(const VekDrwHLRBodyRecord& record) {
  record_ = &record;
  freeEdges_.RemoveAll();
  const VekDrwSolStruct& solid = *record.solid;
  if (!solid.RetrievedBody) return false;
  for (VekFace* face : solid.Faces)
    if (face && face->GetPlane() && !Has(planeFaces_, face)) planeFaces_.Append(face);
  VekListPtrVekFace faces = FindRelevantFaces(solid);
  if (solid.AuxiliaryFace && !solid.Edges.Size() && !solid.SecondEdges.Size())
    for (VekFace* face : planeFaces_) faces.RemoveValue(face);

  VekListPtrVekEdge edges;
  solid.RetrievedBody->GetCells(1, edges);
  // Edges that the solid lists are never free. The others go through IsFree, and Choose leaves out
  // what is collected here.
  for (VekEdge* edge : edges)
    if (!Has(solid.Edges, edge) && !Has(solid.SecondEdges, edge) && IsFree(edge, faces))
      freeEdges_.Append(edge);
  return true;
}

bool ThreadEdges::IsFree(VekEdge* edge, const VekListPtrVekFace& faces) const {
  constexpr int kBordersCountToo = 6417000;
  // Without a face to lie on, every edge that gets this far is free.
  if (!faces.Size()) return true;
  VekListPtrVekCell bounded;
  record_->solid->RetrievedBody->GetNeighbours(edge, 2, bounded);
  auto boundsOneOf = [&](const VekListPtrVekFace& list) {
    return std::any_of(bounded.begin(), bounded.end(), [&](VekCell* cell) { return Has(list, cell); });
  };
  // An edge at the border of a sheet has one face. Up to version 6416999 that is too few, and it
  // goes on to the test below; from 6417000 on, one face is enough to decide here.
  if (bounded.Size() > (version_ >= kBordersCountToo ? 0 : 1)) return !boundsOneOf(faces);
  VekFace* auxiliary = record_->solid->AuxiliaryFace;
  return !(auxiliary && planeFaces_.Size() && (boundsOneOf(planeFaces_) || Has(bounded, auxiliary)));
}

ThreadEdges::Look ThreadEdges::Choose(const VekHLRResultBrowser& browser, char showMode) {
  if (VekEdge* edge = browser.Get3DEdge())
    for (VekGeometry* ancestor : record_->GetAncestors(edge))
      if (Has(freeEdges_, ancestor)) return kNotDrawn;
  kind_ = Classify(browser);
  return (kind_ == kOnFace || kind_ == kSecond) && showMode == VekDrwVisible ? kLikeEdges : kThin;
}

ThreadEdges::Kind ThreadEdges::Classify(const VekHLRResultBrowser& browser) const {
  const VekDrwSolStruct& solid = *record_->solid;
  VekGeometry* cell = browser.Get3DEdge();
  VekFace* face = nullptr;
  // The first face takes the place of the edge in the search for ancestors. If it has no exact
  // face, the line is plain.
  if (browser.GetNbFaces()) cell = face = browser.GetFace(1)->Get3DFace();
  if (!cell) return kPlain;
  VekListPtrVekFace faces = FindRelevantFaces(solid);
  if (!solid.Edges.Size() && !solid.SecondEdges.Size()) faces.RemoveValue(solid.AuxiliaryFace);
  auto matches = [&](VekGeometry* ancestor) {
    // Among several faces only plane ones match. A single face matches by itself, and when there
    // is none the auxiliary face stands in.
    if (faces.Size() > 1) return Has(planeFaces_, ancestor);
    return faces.Size() ? Has(faces, ancestor) : ancestor->IsEqual(solid.AuxiliaryFace) != 0;
  };
  for (VekGeometry* ancestor : record_->GetAncestors(cell)) {
    if (VekFace_var(ancestor) && matches(ancestor)) return kOnFace;
    if (Has(solid.Edges, ancestor)) return kFirst;
    if (Has(solid.SecondEdges, ancestor)) return kSecond;
    if (face && face->GetSurface() && face->GetSurface()->IsATypeOf(VekKindCone)) return kOnCone;
  }
  return kPlain;
}

void ThreadEdges::Add(const VekIDrawItem_var& item) {
  if (record_->solid->BodyClass == VekDrwSolStruct::kThreadInHole) inHole_.push_back({item, kind_});
}

void ThreadEdges::EndBody() {
  // This must come before the removal below, which would take away hidden cone lines before they
  // could be shown.
  ShowConesAtVisibleEnds();
  if (!record_->hiddenLines)
    for (auto line = inHole_.rbegin(); line != inHole_.rend(); ++line)
      if (VekDrwIsHiddenLine(line->item->GetShowMode())) RemoveItem(line->item);
  inHole_.clear();
  record_ = nullptr;
}

void ThreadEdges::MakeThin(VekIDrawItem& item) const {
  item.SetWidth(VekLookOfItem, 1);
  if (forcesLineType_) item.SetLineType(VekLookOfItem, 2);
}

static bool MeetAtAnEnd(const VekIDrawItem_var& a, const VekIDrawItem_var& b, double tolerance) {
  VekPCurve *curveA = a->GetGeom(), *curveB = b->GetGeom();
  // Without geometry there are no ends to compare, so such a line meets no other.
  if (!curveA || !curveB) return false;
  auto endsOf = [](VekPCurve* curve) {
    std::array<VekSurParam, 2> ends;
    curve->EvalOnSurface(curve->GetStartParam(), &ends[0]);
    curve->EvalOnSurface(curve->GetEndParam(), &ends[1]);
    return ends;
  };
  // All four pairs of ends are tried, so it doesn't matter in which direction the curves run.
  for (const VekSurParam& p : endsOf(curveA))
    for (const VekSurParam& q : endsOf(curveB))
      if (p.DistanceTo(q) < tolerance) return true;
  return false;
}

// When the end of a thread can be seen, its cone can be too where it goes on from a visible line.
void ThreadEdges::ShowConesAtVisibleEnds() {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  auto isVisible = [](const Line& line) { return line.item->GetShowMode() == VekDrwVisible; };
  if (std::none_of(inHole_.begin(), inHole_.end(),
                   [&](const Line& line) { return line.kind == kOnFace && isVisible(line); }))
    return;
  // A cone line shown here counts as visible for those after it. If cone line A meets a visible
  // line and cone line B meets only A, B is shown too, provided that A comes first in the list.
  for (const Line& line : inHole_) {
    if (line.kind != kOnCone || line.item->GetShowMode() == VekDrwNotDrawn || isVisible(line)) continue;
    const bool goesOn = std::any_of(inHole_.begin(), inHole_.end(), [&](const Line& other) {
      return !other.item.IsEqual(line.item) && isVisible(other) &&
             MeetAtAnEnd(line.item, other.item, tolerance);
    });
    if (!goesOn) continue;
    line.item->SetShowMode(VekDrwVisible);
    MakeThin(*line.item);
  }
}
