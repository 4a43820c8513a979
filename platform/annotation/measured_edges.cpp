#include "platform/annotation/measured_edges.h"

#include <algorithm>

#include "platform/drafting/connector_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"
#include "platform/sketch/curves.h"

std::optional<VekMeasure> VekMeasureCurve(VekBaseUnknown* element, bool wantsDiameter, double shift) {
  double start[2], end[2], radius = 0;
  if (wantsDiameter) {
    IDMCircle2D_var circle = element;
    if (!circle || FAILED(circle->GetCenterAndRadius(start, &radius))) return {};
    const VekMathPoint2D center(start[0], start[1]);
    const VekMathVector2D reach(radius * std::sqrt(0.5), radius * std::sqrt(0.5));
    return VekMeasure{center - reach, center + reach, center - reach, center + reach, 2 * radius};
  }
  IDMCurve2D_var curve = element;
  if (!curve || FAILED(curve->GetEndPoints(start, end))) return {};
  const VekMathPoint2D from(start[0], start[1]), to(end[0], end[1]);
  const VekMathVector2D along = to - from;
  const double length = along.Norm();
  constexpr double kClosed = 1e-6;  // a circle ends where it starts, within rounding
  if (length < kClosed) return {};
  const VekMathVector2D aside = VekMathVector2D(-along.GetY(), along.GetX()) * (shift / length);
  return VekMeasure{from, to, from + aside, to + aside, length};
}

// ---- The tie ----

// Outlines stand for a face.
static VekCell_var CellOf(VekIDrawItem& edge) {
  std::unique_ptr<VekListPtrVekEdge> edges(edge.GetProvEdges(1, 1));
  if (edges && edges->Size()) return (*edges)[1];
  const VekListPtrVekFace faces = edge.GetProvFaces(1, 1);
  return faces.Size() ? VekCell_var(faces[1]) : VekCell_var();
}

HRESULT VekTieToEdge(const VekISpecObject_var& feature, const char* attribute, const VekIDrawItem_var& edge) {
  VekIDftLinkableObject_var instance;
  edge->GetRepInstance(instance.Receive());
  VekISpecAttrAccess_var owner = feature;
  CntrFactCtx context(feature->GetFather(), instance);
  context.SetOwner(owner, owner->GetAttrKey(attribute));
  const VekCell_var cell = CellOf(*edge);
  CntrFactTopoSpecK2 place(cell, cell ? edge->GetBody(1, 1) : VekBody_var());
  return VekDbiDrwConnectorFact::CreateDrwConnector(context, place);
}

// ---- Edges of today ----

VekMeasuredEdges::Measures VekMeasuredEdges::MeasureAll(const VekListValVekIDrawItem_var& edges,
                                                        bool wantsDiameter) const {
  Measures measures;
  for (const VekIDrawItem_var& edge : edges)
    if (std::optional<VekMeasure> measure = VekMeasureCurve(edge, wantsDiameter, 0))
      measures.push_back(*measure);
  return measures;
}

// What is tied to a face is one of its outlines. Its edges are seen, too, some of them a short way only.
static VekListValVekIDrawItem_var PreferOutlines(const VekListValVekIDrawItem_var& ofFace) {
  VekListValVekIDrawItem_var outlines;
  for (const VekIDrawItem_var& item : ofFace) {
    const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 1));
    if (!edges || !edges->Size()) outlines.Append(item);
  }
  return outlines.Size() ? outlines : ofFace;
}

static VekListValVekIDrawItem_var FindByCell(VekIHlrView& view, VekBaseUnknown* tie) {
  VekListValVekIDrawItem_var edges;
  VekListPtrVekCell cells;
  VekIDrwConnector_var connector = tie;
  if (!connector || FAILED(VekCntrTopoUtilities::GetTopology(tie, cells))) return edges;
  const VekIDftLinkableObject_var linked = connector->GetLinkedElement();
  VekIDftLinkableObject_var instance;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, linked->GetProduct(), linked->GetRepOccurrence(),
                                      instance.Receive());
  for (VekCell* cell : cells) {
    VekListPtrVekGeometry geometry;
    geometry.Append(cell);
    const VekListValVekIDrawItem_var found = view.SearchListDrawItem(&geometry, instance);
    edges.Append(VekFace_var(cell) ? PreferOutlines(found) : found);
  }
  return edges;
}

// Edges have no direction that lasts.
static VekMeasure Turn(const VekMeasure& measure) {
  return {measure.to, measure.from, measure.lineTo, measure.lineFrom, measure.value};
}
static double DistanceBetween(const VekMeasure& a, const VekMeasure& b) {
  return a.from.DistanceTo(b.from) + a.to.DistanceTo(b.to);
}

// One end stayed where it was, and the edge still leads the same way.
static bool Continues(const VekMeasure& last, const VekMeasure& now) {
  constexpr double kSame = 1e-3;
  const VekMathVector2D before = last.to - last.from, after = now.to - now.from;
  return std::min(last.from.DistanceTo(now.from), last.to.DistanceTo(now.to)) < kSame && before * after > 0 &&
         std::abs(before ^ after) < kSame * std::max(before.Norm(), after.Norm());
}

std::optional<VekMeasure> VekMeasuredEdges::Measure(VekBaseUnknown* tie, const VekMeasure& last,
                                                    bool wantsDiameter) {
  std::optional<VekMeasure> nearest;
  auto consider = [&](const VekMeasure& candidate) {
    if (!nearest || DistanceBetween(candidate, last) < DistanceBetween(*nearest, last)) nearest = candidate;
  };
  for (const VekMeasure& measure : MeasureAll(FindByCell(*view_, tie), wantsDiameter)) {
    consider(measure);
    consider(Turn(measure));
  }
  if (nearest || wantsDiameter) return nearest;
  if (!lengths_) lengths_ = MeasureAll(view_->GetDrawItemList(), false);
  for (const VekMeasure& measure : *lengths_)
    for (const VekMeasure& candidate : {measure, Turn(measure)})
      if (Continues(last, candidate)) consider(candidate);
  return nearest;
}
