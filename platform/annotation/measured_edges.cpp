#include "platform/annotation/measured_edges.h"

#include <algorithm>

#include "platform/annotation/tied_cells.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/fillet_lines.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/curves_surfaces.h"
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
    if (low.DistanceTo(high) > kStraight * from.DistanceTo(to)) {
      from = low;
      to = high;
    }
  }
  const VekMathVector2D along = to - from;
  const double length = along.Norm();
  if (length < kClosed) return {};
  const VekMathVector2D aside = VekMathVector2D(-along.GetY(), along.GetX()) * (shift / length);
  return VekMeasure{from, to, from + aside, to + aside, length, element};
}

// Kinds of curves tell the parameter of a foot in their own ways, also beyond their ends: so this looks at
// the curve alone.
VekMathPoint2D VekFindNearestPoint(const IDMCurve2D_var& curve, const VekMathPoint2D& point) {
  constexpr int kPieces = 64, kHalvings = 40;
  double low = 0, high = 0;
  if (FAILED(curve->GetParamRange(&low, &high))) return point;
  if (low > high) std::swap(low, high);
  VekMathPoint2D nearest = point;
  double at = low, smallest = VekMathInfinite;
  const auto look = [&](double parameter) {
    double found[2];
    parameter = std::clamp(parameter, low, high);
    if (FAILED(curve->EvalPoints(1, &parameter, found))) return;
    const VekMathPoint2D place(found[0], found[1]);
    if (place.DistanceTo(point) >= smallest) return;
    smallest = place.DistanceTo(point);
    nearest = place;
    at = parameter;
  };
  double step = (high - low) / kPieces;
  for (int i = 0; i <= kPieces; ++i) look(low + i * step);
  for (int i = 0; i < kHalvings; ++i, step /= 2)
    for (const double parameter : {at - step / 2, at + step / 2}) look(parameter);
  return nearest;
}

// ---- The tie ----

// Null for lines that stand for no fillet.
static VekFace_var FilletOf(const VekIDrawItem_var& line) {
  const VekIFilletLine_var ofFillet = line->IsFromFillet() ? line : VekIDrawItem_var();
  return ofFillet ? ofFillet->GetFilletFace() : VekFace_var();
}

// Outlines stand for a face.
static VekCell_var CellOf(const VekIDrawItem_var& edge) {
  std::unique_ptr<VekListPtrVekEdge> edges(edge->GetProvEdges(1, 1));
  if (edges && edges->Size()) return (*edges)[1];
  const VekListPtrVekFace faces = edge->GetProvFaces(1, 1);
  return faces.Size() ? VekCell_var(faces[1]) : VekCell_var(FilletOf(edge));
}

// An exact view names the line of the profile that is seen there, a raster view the breakout.
static VekBorderOfCut FindBorder(VekIDrawItem& edge) {
  VekISpecObject_var drawnBy;
  int isCut = 0;
  const int side = edge.GetOperatorSegmentNumber();
  if (side <= 0 || FAILED(edge.GetSectionDataCut(drawnBy.Receive(), isCut)) || !drawnBy) return {};
  const VekISpecObject_var profile = drawnBy->GetFather();
  const VekISpecObject_var owner = profile ? profile->GetFather() : VekISpecObject_var();
  for (const VekISpecObject_var& breakout : {drawnBy, owner})
    if (VekIDftGenBreakOut_var(breakout)) return {breakout, side};
  return {drawnBy};
}

static constexpr char kBorder[] = "BorderOfCut", kSide[] = "SideOfBorder";

VekTiedCells::VekTiedCells(VekBaseUnknown* tie)
    : border{VekFields(tie).GetFeature(kBorder), VekFields(tie).GetInteger(kSide)} {
  const VekIDrwConnector_var connector = tie;
  if (connector && SUCCEEDED(VekCntrTopoUtilities::GetTopology(tie, cells)))
    place = connector->GetLinkedElement();
}

VekMathBox VekTiedCells::GetBox() const {
  return GetBoundingBox(cells);
}

// Where the view shows the cells. Two outlines of one face only differ in the side of it on which they lie.
struct ShownCells {
  VekMathPoint2D middle;
  VekMathTransformation placement;  // from the part to the model as the view unfolds it
  std::optional<VekMeasure> edge;   // from end to end, when it is one: others may cover it, and breaks cut it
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
  const VekMathBox all = tied.GetBox();
  ShownCells shown;
  if (all.IsEmpty() || FAILED(VekDfsLinksToolbox::GetRelativeTransfo(tied.place, view, toView)) ||
      FAILED(VekGetShownPoint(view, toView * all.GetCenter(), shown.middle)))
    return {};
  shown.placement = VekGetUnfoldingAt(view, toView * all.GetCenter()) * toView;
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

static VekListValVekIDrawItem_var FindOfCells(VekIHlrView& view, const VekTiedCells& tied) {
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

// ---- The two outlines of a round face ----

static VekFace_var GetOnlyFace(const VekTiedCells& tied) {
  return tied.cells.Size() == 1 ? VekFace_var(tied.cells[1]) : VekFace_var();
}
static bool AreParallel(const VekMeasure& a, const VekMeasure& b) {
  constexpr double kParallel = 1e-3;
  const VekMathVector2D first = a.to - a.from, second = b.to - b.from;
  return std::abs(first ^ second) < kParallel * first.Norm() * second.Norm();
}
// How far the point lies to the left of the edge.
static double GetDistanceAside(const VekMeasure& edge, const VekMathPoint2D& point) {
  const VekMathVector2D along = edge.to - edge.from;
  return (along ^ (point - edge.from)) / along.Norm();
}
static bool LieInLine(const VekMeasure& a, const VekMeasure& b) {
  constexpr double kSameLine = 1e-3;
  return AreParallel(a, b) && std::abs(GetDistanceAside(a, b.from)) < kSameLine;
}
static bool IsBetween(const VekMathPoint2D& point, const VekMeasure& edge, const VekMeasure& parallel) {
  const double toPoint = GetDistanceAside(edge, point), toOther = GetDistanceAside(edge, parallel.from);
  return toPoint * toOther > 0 && std::abs(toPoint) < std::abs(toOther);
}

// A view may be older than the place of its part. Where both outlines are drawn on one side of where the face
// is now, its middle was between them.
static void PutBetweenOutlines(const VekIView_var& view, const VekTiedCells& tied,
                               const VekIDrawItem_var& edge, ShownCells& shown) {
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  const std::optional<VekMeasure> picked = VekMeasureCurve(edge, VekMeasureKind::kExtent);
  if (!generated || !picked || !GetOnlyFace(tied) || edge->IsFromFillet()) return;
  VekMeasure farthest = *picked;
  for (const VekMeasure& outline : MeasureAll(FindOfCells(*generated, tied), VekMeasureKind::kExtent))
    if (AreParallel(*picked, outline) && std::abs(GetDistanceAside(*picked, outline.from)) >
                                             std::abs(GetDistanceAside(*picked, farthest.from)))
      farthest = outline;
  constexpr double kSame = 1e-3;  // pieces of one outline
  const double toOther = GetDistanceAside(*picked, farthest.from);
  if (std::abs(toOther) < kSame || IsBetween(shown.middle, *picked, farthest)) return;
  const VekMathVector2D along = picked->to - picked->from, aside(-along.GetY(), along.GetX());
  const double way = toOther / 2 - GetDistanceAside(*picked, shown.middle);
  shown.middle = shown.middle + aside * (way / along.Norm());
}

// Half a cylinder has one outline only, which comes to lie on the other side when the part is turned.
static bool HasOutlinesOnBothSides(VekFace& face, const VekMathVector& across,
                                   const VekMathTransformation& placement) {
  constexpr int kSteps = 360;
  constexpr double kSameWay = 0.9998;  // within a step
  VekSurLimits limits;
  face.GetSurLimits(limits);
  double least = 0, most = 0;
  for (int i = 0; i <= kSteps; ++i) {
    const double share = double(i) / kSteps;
    for (const VekSurParam& at : {limits.GetParam(share, 0.5), limits.GetParam(0.5, share)}) {
      const double way = (placement * face.GetSurface()->EvalNormal(at)) * across;
      least = std::min(least, way);
      most = std::max(most, way);
    }
  }
  return least < -kSameWay && most > kSameWay;
}

// Of two outlines the user may have deleted one: the other one, on the far side of the face's middle, is no
// substitute.
static bool IsOtherOutline(const VekIView_var& view, const VekTiedCells& tied, const VekMeasure& found,
                           const VekMeasure& expected, const ShownCells& shown) {
  const VekFace_var face = GetOnlyFace(tied);
  if (!face || !AreParallel(found, expected) || !IsBetween(shown.middle, expected, found)) return false;
  const VekIGenerSpec_var parameters = view;
  if (!parameters) return true;
  const VekMathPlane plane = parameters->GetProjectionPlane();
  const VekMathVector2D along = found.to - found.from;
  const VekMathVector across = VekMathVector(plane.GetFirstDirection()) * (-along.GetY() / along.Norm()) +
                               VekMathVector(plane.GetSecondDirection()) * (along.GetX() / along.Norm());
  return HasOutlinesOnBothSides(*face, across, shown.placement);
}

// ---- Ties ----

HRESULT VekTieToEdge(const VekIView_var& view, const VekISpecObject_var& feature, const char* attribute,
                     const VekIDrawItem_var& edge) {
  VekIDftLinkableObject_var instance;
  edge->GetRepInstance(instance.Receive());
  VekISpecAttrAccess_var owner = feature;
  CntrFactCtx context(view, instance);
  context.SetOwner(owner, owner->GetAttrKey(attribute));
  const VekBorderOfCut border = FindBorder(*edge);
  const VekCell_var cell = border.drawnBy ? VekCell_var() : CellOf(edge);
  CntrFactTopoSpecK2 place(cell, cell ? edge->GetBody(1, 1) : VekBody_var());
  const HRESULT rc = VekDbiDrwConnectorFact::CreateDrwConnector(context, place);
  const VekISpecObject_var tie = VekFields(feature).GetFeature(attribute);
  if (border.drawnBy) {
    VekFields(tie).SetLink(kBorder, border.drawnBy);
    VekFields(tie).SetInteger(kSide, border.side);
  }
  const VekTiedCells tied(tie);
  if (auto shown = FindShown(view, tied)) {
    PutBetweenOutlines(view, tied, edge, *shown);
    Remember(tie, *shown);
  }
  return rc;
}

VekMeasuredEdges::VekMeasuredEdges(const VekIView_var& view)
    : view_(view), generated_(VekGetGenerated<VekIHlrView>(view)) {}

std::optional<VekMeasure> VekMeasuredEdges::Measure(VekBaseUnknown* tie, const VekMeasure& last,
                                                    VekMeasureKind kind,
                                                    const std::optional<VekMathPoint2D>& place) {
  if (!generated_) return {};
  const VekTiedCells tied(tie);
  const std::optional<ShownCells> shown = FindShown(view_, tied);
  const VekMathVector2D way = shown ? FindWay(tie, *shown) : VekMathVector2D();
  const VekMeasure expected = {last.from + way, last.to + way};
  std::optional<VekMeasure> found = place ? FindAt(tied, *place, kind) : std::nullopt;
  if (!found) {
    found = Find(tied, expected, kind);
    if (found && shown && IsOtherOutline(view_, tied, *found, expected, *shown)) return {};
  }
  if (!found || !shown) return found;
  if (const auto whole = MeasureAgain(tie, last, *shown)) {
    const VekBaseUnknown_var curve = found->curve;
    found = whole;
    found->curve = curve;
  }
  Remember(tie, *shown);
  return found;
}

// Lines that stand for a fillet, and those that an operator drew, come from no cell: no search meets them.
const VekListValVekIDrawItem_var& VekMeasuredEdges::ListUntraced() {
  if (!untraced_) {
    untraced_.emplace();
    for (const VekIDrawItem_var& line : generated_->GetDrawItemList())
      if (line->IsFromFillet() || line->GetOperatorSegmentNumber() > 0) untraced_->Append(line);
  }
  return *untraced_;
}

VekListValVekIDrawItem_var VekMeasuredEdges::FindTied(const VekTiedCells& tied) {
  VekListValVekIDrawItem_var edges;
  if (tied.border.drawnBy) {
    for (const VekIDrawItem_var& line : ListUntraced())
      if (FindBorder(*line) == tied.border) edges.Append(line);
    return edges;
  }
  edges = FindOfCells(*generated_, tied);
  const VekFace_var fillet = GetOnlyFace(tied);
  if (!fillet || !tied.place) return edges;
  for (const VekIDrawItem_var& line : ListUntraced()) {
    const VekFace_var own = FilletOf(line);
    if (own && own->IsEqual(fillet) && VekIProduct_var(line->GetProduct()) == tied.place->GetProduct())
      edges.Append(line);
  }
  return edges;
}

std::optional<VekMeasure> VekMeasuredEdges::FindAt(const VekTiedCells& tied, const VekMathPoint2D& place,
                                                   VekMeasureKind kind) {
  constexpr double kOnCurve = 1e-3;
  for (const VekMeasure& measure : MeasureAll(FindTied(tied), kind))
    if (VekFindNearestPoint(measure.curve, place).DistanceTo(place) < kOnCurve) return measure;
  return {};
}

std::optional<VekMeasure> VekMeasuredEdges::Find(const VekTiedCells& tied, const VekMeasure& expected,
                                                 VekMeasureKind kind) {
  std::optional<VekMeasure> nearest;
  auto consider = [&](const VekMeasure& candidate) {
    if (!nearest || DistanceBetween(candidate, expected) < DistanceBetween(*nearest, expected))
      nearest = candidate;
  };
  for (const VekMeasure& measure : MeasureAll(FindTied(tied), kind)) {
    consider(measure);
    consider(Turn(measure));
  }
  if (nearest || tied.border.drawnBy || kind == VekMeasureKind::kDiameter) return nearest;
  const auto [all, isNew] = all_.try_emplace(kind);
  if (isNew) all->second = MeasureAll(generated_->GetDrawItemList(), kind);
  for (const VekMeasure& measure : all->second)
    for (const VekMeasure& candidate : {measure, Turn(measure)})
      if (Continues(expected, candidate)) consider(candidate);
  return nearest;
}

// Outlines of one face lie side by side.
std::vector<VekBaseUnknown_var> VekMeasuredEdges::ListPieces(VekBaseUnknown* tie, const VekMeasure& found) {
  const VekTiedCells tied(tie);
  const bool mayLieAside = !GetOnlyFace(tied) && !tied.border.drawnBy;
  std::vector<VekBaseUnknown_var> pieces = {found.curve};
  for (const VekMeasure& piece : MeasureAll(FindTied(tied), VekMeasureKind::kExtent))
    if (mayLieAside || LieInLine(found, piece)) pieces.push_back(piece.curve);
  return pieces;
}
