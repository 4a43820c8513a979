/*
 * Decides whether the line that stands for a fillet stays in a view, shortens it where it runs
 * into other edges, and ties it to its owner and fillet face. FinishFilletLine is the entry: by
 * the record's fillet mode it either only tests the line or cuts it back. Both ways go from the
 * edge to the fillet's face through the provenance in the record, then to the view's items made
 * from that face. An answer of false means that the line is not to be kept.
 */
#include "computation/fillet_edges.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/drafting/fillet_lines.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "preprocessing/fillet_provenance.h"
#include "startup/switches.h"

// Searched from the back, so the provenance added last wins; null when no face info carries one.
static const VekDrwFilletFaceProv* FindFilletProvenance(const VekDrwHLRBodyRecord& record) {
  for (auto info = record.faceInfos.rbegin(); info != record.faceInfos.rend(); ++info)
    if (auto* provenance = VekSysDynamicCast<VekDrwFilletFaceProv>(info->tool)) return provenance;
  return nullptr;
}

// The face of the fillet that the edge stands for, as items know it: as it was before any cut.
static VekFace_var FindFilletFace(const VekDrwFilletFaceProv& provenance, const VekDrwHLRBodyRecord& record,
                                  VekEdge* edge) {
  // The two lists run in parallel and count from 1; the shorter one sets the limit.
  const int count = std::min(provenance.faces.Size(), provenance.edges.Size());
  for (int i = 1; i <= count; ++i) {
    if (!edge || !provenance.edges[i]->IsEqual(edge)) continue;
    VekListPtrVekGeometry firsts;
    const VekZulJournalList* journal = record.Journal();
    // Without a journal the face is taken as it is. With one, its first ancestor counts, and a
    // face without ancestors comes back null.
    if (!journal) return provenance.faces[i];
    journal->FindFirsts(provenance.faces[i], firsts);
    return firsts.Size() ? VekFace_var(firsts[1]) : VekFace_var();
  }
  return nullptr;
}

// Made from that face; nothing when there is none.
static std::optional<VekListValVekIDrawItem_var> FindItemsOfFilletFace(const VekDrwFilletFaceProv& provenance,
                                                                       const VekDrwHLRBodyRecord& record,
                                                                       VekEdge* edge, VekIHlrView* feature) {
  const VekFace_var face = FindFilletFace(provenance, record, edge);
  if (!face) return std::nullopt;
  VekListPtrVekGeometry faces;
  faces.Append(face.Get());
  feature->InitSearch();
  return feature->SearchListDrawItem(&faces, record.owner);
}

// A line stays when provenance, curve, owner or edge is missing, as nothing can be judged then.
// Once they are there, it needs a face from which the view has at least one item.
static bool IsOfVisibleFillet(const VekDrwHLRBodyRecord& record, VekEdge* edge, const VekIDrawItem_var& item,
                              VekIHlrView* feature) {
  const VekDrwFilletFaceProv* provenance = FindFilletProvenance(record);
  if (!provenance || !item->GetGeom() || !record.owner || !edge) return true;
  const auto items = FindItemsOfFilletFace(*provenance, record, edge, feature);
  return items && items->Size() > 0;
}

// Whether the end of a fillet's line runs into another edge instead of going on along it.
static bool RunsInto(VekGeoFactory* factory, const VekMathPoint& end, const VekMathVector& tangent,
                     const VekListValVekIDrawItem_var& others, double tolerance) {
  constexpr double kAngle = 2 * VekPI / 180;
  for (const VekIDrawItem_var& other : others) {
    VekPCurve* curve = other->GetGeom();
    if (!curve || other->GetShowMode() == VekDrwNotDrawn || other->IsFromFillet()) continue;
    try {
      VekOwned<VekDistanceMin> distance(VekZulCreateDistanceMin(factory, nullptr, end, curve));
      if (!distance) continue;
      distance->Run();
      if (distance->GetDistance() > tolerance) continue;
      VekMathVector there;
      curve->Eval(distance->GetCurveParam(), nullptr, &there);
      // Between 0 and pi, whatever the lengths of the tangents. Edges may run either way: 1 and
      // 179 degrees both count as going on along the line, 90 as running into it.
      const double angle = std::atan2((there ^ tangent).Norm(), there * tangent);
      if (angle > kAngle && angle < VekPI - kAngle) return true;
    } catch (const VekErrorPtr<VekError>&) {
      // no distance to this one
    }
  }
  return false;
}

// False when nothing stays.
static bool CutBack(const VekDrwHLRBodyRecord& record, VekEdge* edge, const VekIDrawItem_var& item,
                    VekIHlrView* feature) {
  const VekDrwFilletFaceProv* provenance = FindFilletProvenance(record);
  VekPCurve* curve = item->GetGeom();
  if (!provenance || !curve || !record.owner) return true;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(1, VekGeneralTolerance, 0.1);
  const double shortest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  VekGeoFactory* factory = curve->GetContainer();
  VekOwned<VekMassProperties1D> properties(VekPGMDynCreateMassProperties1D(factory, curve));
  if (!properties) return true;
  const double length = std::abs(properties->GetLength());
  // Middle lines stand off their faces a little, and peek out from behind the outline.
  constexpr double kPeeps = 0.1;
  // Too short to show, yet the answer is true: the item is kept undrawn and still gets its links
  // in FinishFilletLine.
  if (length <= (record.filletMode == VekFilletSymbolic ? kPeeps : shortest)) {
    item->SetShowMode(VekDrwNotDrawn);
    return true;
  }
  const auto others = FindItemsOfFilletFace(*provenance, record, edge, feature);
  if (!others || !others->Size()) return false;

  // Halved until both ends can lose it: a length of 5 keeps the cut at 1, while 0.6 brings it to
  // 0.25, which leaves 0.1 when both ends are cut.
  double cut = 1;
  while (2 * cut > length) cut /= 2;
  VekCrvParam start = curve->GetStartParam(), end = curve->GetEndParam();
  VekMathPoint points[2];
  VekMathVector tangents[2];
  curve->Eval(start, &points[0], &tangents[0]);
  // Both ends are evaluated before either parameter moves, so the tests see the uncut line.
  curve->Eval(end, &points[1], &tangents[1]);
  const bool badStart = RunsInto(factory, points[0], tangents[0], *others, tolerance);
  const bool badEnd = RunsInto(factory, points[1], tangents[1], *others, tolerance);
  if (badStart) start = properties->GetParamAtLength(start, cut);
  if (badEnd) end = properties->GetParamAtLength(end, -cut);
  if (!badStart && !badEnd) return true;
  // Two cuts can use up the whole line, as with a length of 2 and a cut of 1. The limits then stay
  // as they were, and the remaining length makes the answer false.
  if (start < end) curve->SetLimits(start, end);
  return std::abs(properties->GetLength(start, end)) > shortest;
}

bool FinishFilletLine(const VekDrwHLRBodyRecord& record, VekEdge* edge, const VekIDrawItem_var& item,
                      VekIHlrView* feature) {
  // Lines of modes below the symbolic one stay untouched, without any fillet mark.
  if (record.filletMode < VekFilletSymbolic) return true;
  // The switch turns off both the test and the cutting; the line is still marked as a fillet's
  // below.
  if (!Switch::DRW_NO_FILLET_RELIMIT) {
    const bool isKept = record.filletMode == VekFilletOriginalEdges
                            ? IsOfVisibleFillet(record, edge, item, feature)
                            : CutBack(record, edge, item, feature);
    if (!isKept) return false;
  }
  item->ClearProvenance();
  item->SetProvFromFillet();
  item->SetRepInstance(record.owner);
  // Without provenance the line stays null, and no face is set.
  const VekDrwFilletFaceProv* provenance = FindFilletProvenance(record);
  if (const VekIFilletLine_var line = provenance ? item : VekIDrawItem_var())
    line->SetFilletFace(FindFilletFace(*provenance, record, edge));
  return true;
}
