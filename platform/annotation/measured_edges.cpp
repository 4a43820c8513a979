#include "platform/annotation/measured_edges.h"

#include <algorithm>

#include "platform/drafting/connector_services.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"
#include "platform/sketch/curves.h"

std::optional<VekMeasure> VekMeasureCurve(VekBaseUnknown* element, VekMeasureKind kind, double shift) {
  double start[2], end[2], radius = 0;
  if (kind == VekMeasureKind::kDiameter) {
    IDMCircle2D_var circle = element;
    if (!circle || FAILED(circle->GetCenterAndRadius(start, &radius))) return {};
    const VekMathPoint2D center(start[0], start[1]);
    const VekMathVector2D reach(radius * std::sqrt(0.5), radius * std::sqrt(0.5));
    return VekMeasure{center - reach, center + reach, center - reach, center + reach, 2 * radius, element};
  }
  constexpr double kClosed = 1e-6;  // a circle ends where it starts, within rounding
  IDMCurve2D_var curve = element;
  if (!curve || FAILED(curve->GetEndPoints(start, end))) return {};
  VekMathPoint2D from(start[0], start[1]), to(end[0], end[1]);
  if (kind == VekMeasureKind::kExtent) {
    // Where arcs end depends on what hides them.
    constexpr double kStraight = 1.0001;
    if (FAILED(curve->GetBoundingBox(start, end))) return {};
    const VekMathPoint2D low(start[0], start[1]), high(end[0], end[1]);
    if (low.DistanceTo(high) > kStraight * from.DistanceTo(to)) from = low, to = high;
  }
  const VekMathVector2D along = to - from;
  const double length = along.Norm();
  if (length < kClosed) return {};
  const VekMathVector2D aside = VekMathVector2D(-along.GetY(), along.GetX()) * (shift / length);
  return VekMeasure{from, to, from + aside, to + aside, length, element};
}

// ---- The tie ----

// Outlines stand for a face.
static VekCell_var CellOf(VekIDrawItem& edge) {
  std::unique_ptr<VekListPtrVekEdge> edges(edge.GetProvEdges(1, 1));
  if (edges && edges->Size()) return (*edges)[1];
  const VekListPtrVekFace faces = edge.GetProvFaces(1, 1);
  return faces.Size() ? VekCell_var(faces[1]) : VekCell_var();
}

// The cells that a tie stands for now, and where its part stands.
struct VekTiedCells {
  explicit VekTiedCells(VekBaseUnknown* tie) {
    const VekIDrwConnector_var connector = tie;
    if (connector && SUCCEEDED(VekCntrTopoUtilities::GetTopology(tie, cells)))
      place = connector->GetLinkedElement();
  }
  VekListPtrVekCell cells;
  VekIDftLinkableObject_var place;
};

// Where the view shows the cells. Two outlines of one face only differ in the side of it on which they lie.
struct ShownCells {
  VekMathPoint2D middle;
  std::optional<VekMeasure> edge;  // from end to end, when it is one: others may cover it, and breaks cut it
};

static std::optional<VekMeasure> MeasureWhole(const VekIView_var& view, const VekEdge_var& edge,
                                              const VekMathTransformation& toView) {
  VekPoint* ends[2] = {};
  if (edge) edge->GetEndPoints(ends[0], ends[1]);
  if (!ends[0] || !ends[1]) return {};
  VekMathPoint2D shown[2], unbroken[2];
  for (int i = 0; i < 2; ++i) {
    VekMathPoint end;
    ends[i]->GetMathPoint(end);
    end = toView * end;
    if (FAILED(VekGetShownPoint(view, end, shown[i])) ||
        FAILED(VekDftGenCoordConvertor(view).SpaceToView(VekGetUnfoldingAt(view, end) * end, unbroken[i])))
      return {};
  }
  return VekMeasure{shown[0], shown[1], shown[0], shown[1], unbroken[0].DistanceTo(unbroken[1])};
}

static std::optional<ShownCells> FindShown(const VekIView_var& view, const VekTiedCells& tied) {
  VekMathTransformation toView;
  VekMathBox all;
  for (VekCell* cell : tied.cells) {
    VekMathBox box;
    cell->GetBoundingBox(box);
    all.AddBox(box);
  }
  ShownCells shown;
  if (all.IsEmpty() || FAILED(VekDfsLinksToolbox::GetRelativeTransfo(tied.place, view, toView)) ||
      FAILED(VekGetShownPoint(view, toView * all.GetCenter(), shown.middle)))
    return {};
  if (tied.cells.Size() == 1) shown.edge = MeasureWhole(view, tied.cells[1], toView);
  return shown;
}

// With the tie: where they were shown when its edge was found last. Then both ends of the edge, which older
// ties lack.
static constexpr char kShown[] = "ShownAt";

static VekMathVector2D FindWay(VekBaseUnknown* tie, const ShownCells& now) {
  const VekRawColldouble last = VekFields(tie).GetDoubles(kShown);
  return last.Size() >= 2 ? now.middle - VekMathPoint2D(last[1], last[2]) : VekMathVector2D();
}
static void Remember(VekBaseUnknown* tie, const ShownCells& now) {
  VekRawColldouble shown = {now.middle.GetX(), now.middle.GetY()};
  if (now.edge)
    for (const VekMathPoint2D& end : {now.edge->from, now.edge->to}) {
      shown.Append(end.GetX());
      shown.Append(end.GetY());
    }
  const VekRawColldouble last = VekFields(tie).GetDoubles(kShown);
  if (!std::equal(last.begin(), last.end(), shown.begin(), shown.end()))
    VekFields(tie).SetDoubles(kShown, shown);
}

HRESULT VekTieToEdge(const VekIView_var& view, const VekISpecObject_var& feature, const char* attribute,
                     const VekIDrawItem_var& edge) {
  VekIDftLinkableObject_var instance;
  edge->GetRepInstance(instance.Receive());
  VekISpecAttrAccess_var owner = feature;
  CntrFactCtx context(view, instance);
  context.SetOwner(owner, owner->GetAttrKey(attribute));
  const VekCell_var cell = CellOf(*edge);
  CntrFactTopoSpecK2 place(cell, cell ? edge->GetBody(1, 1) : VekBody_var());
  const HRESULT rc = VekDbiDrwConnectorFact::CreateDrwConnector(context, place);
  const VekISpecObject_var tie = VekFields(feature).GetFeature(attribute);
  if (const auto shown = FindShown(view, VekTiedCells(tie))) Remember(tie, *shown);
  return rc;
}

// ---- Edges of today ----

static std::vector<VekMeasure> MeasureAll(const VekListValVekIDrawItem_var& edges, VekMeasureKind kind) {
  std::vector<VekMeasure> measures;
  for (const VekIDrawItem_var& edge : edges)
    if (std::optional<VekMeasure> measure = VekMeasureCurve(edge, kind)) measures.push_back(*measure);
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

static VekListValVekIDrawItem_var FindByCell(VekIHlrView& view, const VekTiedCells& tied) {
  VekListValVekIDrawItem_var edges;
  if (!tied.place) return edges;
  VekIDftLinkableObject_var instance;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, tied.place->GetProduct(), tied.place->GetRepOccurrence(),
                                      instance.Receive());
  for (VekCell* cell : tied.cells) {
    VekListPtrVekGeometry geometry;
    geometry.Append(cell);
    const VekListValVekIDrawItem_var found = view.SearchListDrawItem(&geometry, instance);
    edges.Append(VekFace_var(cell) ? PreferOutlines(found) : found);
  }
  return edges;
}

// Edges have no direction that lasts.
static VekMeasure Turn(const VekMeasure& measure) {
  return {measure.to, measure.from, measure.lineTo, measure.lineFrom, measure.value, measure.curve};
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

// What was measured from end to end stays so, however much of it is drawn.
static std::optional<VekMeasure> MeasureAgain(VekBaseUnknown* tie, const VekMeasure& last,
                                              const ShownCells& now) {
  constexpr double kSame = 1e-3;
  const VekRawColldouble shown = VekFields(tie).GetDoubles(kShown);
  if (!now.edge || shown.Size() != 6) return {};
  const VekMeasure before = {{shown[3], shown[4]}, {shown[5], shown[6]}};
  if (DistanceBetween(last, before) < kSame) return now.edge;
  if (DistanceBetween(last, Turn(before)) < kSame) return Turn(*now.edge);
  return {};
}

// Of two outlines of a round face the user may have deleted one: the other one, on the far side of its
// middle, is no substitute.
static bool IsOtherOutline(const VekTiedCells& tied, const VekMeasure& found, const VekMeasure& expected,
                           const VekMathPoint2D& middle) {
  if (tied.cells.Size() != 1 || !VekFace_var(tied.cells[1])) return false;
  constexpr double kParallel = 1e-3;
  const VekMathVector2D along = expected.to - expected.from, now = found.to - found.from;
  const auto getSide = [&](const VekMeasure& one) {
    return along ^ (one.from + (one.to - one.from) / 2 - middle);
  };
  return std::abs(along ^ now) < kParallel * along.Norm() * now.Norm() &&
         getSide(found) * getSide(expected) < 0;
}

VekMeasuredEdges::VekMeasuredEdges(const VekIView_var& view) : view_(view) {
  if (const VekIDftView_var drawn = view) drawn->GetGenView(VekIHlrView::ClassId(), generated_.ReceiveAny());
}

std::optional<VekMeasure> VekMeasuredEdges::Measure(VekBaseUnknown* tie, const VekMeasure& last,
                                                    VekMeasureKind kind) {
  if (!generated_) return {};
  const VekTiedCells tied(tie);
  const std::optional<ShownCells> shown = FindShown(view_, tied);
  const VekMathVector2D way = shown ? FindWay(tie, *shown) : VekMathVector2D();
  std::optional<VekMeasure> found = Find(tied, {last.from + way, last.to + way}, kind);
  if (found && shown && IsOtherOutline(tied, *found, {last.from + way, last.to + way}, shown->middle))
    return {};
  if (!found || !shown) return found;
  if (const auto whole = MeasureAgain(tie, last, *shown)) {
    const VekBaseUnknown_var curve = found->curve;
    found = whole;
    found->curve = curve;
  }
  Remember(tie, *shown);
  return found;
}

std::optional<VekMeasure> VekMeasuredEdges::Find(const VekTiedCells& tied, const VekMeasure& expected,
                                                 VekMeasureKind kind) {
  std::optional<VekMeasure> nearest;
  auto consider = [&](const VekMeasure& candidate) {
    if (!nearest || DistanceBetween(candidate, expected) < DistanceBetween(*nearest, expected))
      nearest = candidate;
  };
  for (const VekMeasure& measure : MeasureAll(FindByCell(*generated_, tied), kind)) {
    consider(measure);
    consider(Turn(measure));
  }
  if (nearest || kind == VekMeasureKind::kDiameter) return nearest;
  const auto [all, isNew] = all_.try_emplace(kind);
  if (isNew) all->second = MeasureAll(generated_->GetDrawItemList(), kind);
  for (const VekMeasure& measure : all->second)
    for (const VekMeasure& candidate : {measure, Turn(measure)})
      if (Continues(expected, candidate)) consider(candidate);
  return nearest;
}
