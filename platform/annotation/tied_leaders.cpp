#include "platform/annotation/tied_leaders.h"

#include <algorithm>

#include "platform/annotation/measured_edges.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/sketch/curves.h"

namespace vek {

static constexpr char kTie[] = "TiedEdge";
static constexpr char kPlace[] = "TiedEdgeEnds";  // where they were last: x, y, x, y
static constexpr char kIsLost[] = "TiedEdgeIsLost";

// ---- The tip ----

static int GetTipIndex(VekIDrwLeader& leader) {
  VekListVal<VekMathPoint2D> points;
  leader.GetPoints(points);
  return points.Size() - 1;
}

static VekMathPoint2D GetTip(const VekIDrwLeader_var& leader) {
  double x = 0, y = 0;
  leader->GetPoint(GetTipIndex(*leader), x, y);
  return {x, y};
}

// Kinds of curves tell the parameter of a foot in their own ways, also beyond their ends: so this looks at
// the curve alone. The point itself when that can't be read.
static VekMathPoint2D FindNearestPoint(const IDMCurve2D_var& curve, const VekMathPoint2D& point) {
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

static void Keep(const VekIDrwLeader_var& leader, const VekMeasure& edge, const VekMathPoint2D& tip) {
  const VekMathPoint2D place = FindNearestPoint(edge.curve, tip);
  VekFields(leader).SetDoubles(kPlace, {edge.from.GetX(), edge.from.GetY(), edge.to.GetX(), edge.to.GetY()});
  leader->SetPoint(GetTipIndex(*leader), place.GetX(), place.GetY());
}

HRESULT TieLeader(const VekIView_var& view, const VekISpecObject_var& leader, const VekIDrawItem_var& edge) {
  const VekIDrwEltInView_var place = edge;
  if (place && place->GetView() != view) return E_INVALIDARG;
  const std::optional<VekMeasure> measure = VekMeasureCurve(edge, VekMeasureKind::kExtent);
  if (!measure) return E_FAIL;
  UntieLeader(leader);
  if (!VekFields(leader).Has(kTie)) leader->AddAttribute(kTie, VekComponentAttribute);
  const HRESULT rc = VekTieToEdge(view, leader, kTie, edge);
  if (SUCCEEDED(rc)) Keep(leader, *measure, GetTip(leader));
  return rc;
}

void UntieLeader(const VekISpecObject_var& leader) {
  const VekFields fields(leader);
  for (const char* attribute : {kTie, kPlace, kIsLost})
    if (fields.IsSet(attribute)) fields.Unset(attribute);
}

bool IsTiedToEdge(const VekISpecObject_var& leader) {
  const VekFields fields(leader);
  return fields.IsSet(kTie) && !fields.GetBoolean(kIsLost);
}

// ---- After an update ----

// As the edge was moved, turned and stretched.
static VekMathPoint2D MoveAlong(const VekMathPoint2D& point, const VekMeasure& last, const VekMeasure& now) {
  const VekMathVector2D before = last.to - last.from, after = now.to - now.from, way = point - last.from;
  const double along = (way * before) / before.SquareNorm(), aside = (before ^ way) / before.SquareNorm();
  return now.from + after * along + VekMathVector2D(-after.GetY(), after.GetX()) * aside;
}

static void FollowEdge(VekMeasuredEdges& edges, const VekIDrwLeader_var& leader, VekIDrwAnnotation* text) {
  const VekFields fields(leader);
  const VekRawColldouble ends = fields.GetDoubles(kPlace);
  if (!fields.IsSet(kTie) || ends.Size() != 4) return;
  const VekMeasure last = {{ends[1], ends[2]}, {ends[3], ends[4]}};
  const std::optional<VekMeasure> now = edges.Measure(fields.GetFeature(kTie), last, VekMeasureKind::kExtent);
  if (fields.GetBoolean(kIsLost) != !now) fields.SetBoolean(kIsLost, !now);
  if (!now) return;
  constexpr double kSame = 1e-6;
  const VekMathPoint2D tip = GetTip(leader);
  const bool isSame = now->from.DistanceTo(last.from) + now->to.DistanceTo(last.to) < kSame;
  // Another part may have come to stand before the tip.
  if (isSame && FindNearestPoint(now->curve, tip).DistanceTo(tip) < kSame) return;
  Keep(leader, *now, isSame ? tip : MoveAlong(tip, last, *now));
  // The text keeps its place beside what it is about.
  const VekMathVector2D way = GetTip(leader) - tip;
  double x = 0, y = 0;
  if (text && SUCCEEDED(text->GetPosition(x, y))) text->SetPosition(x + way.GetX(), y + way.GetY());
}

void FollowEdges(const VekIView_var& view) {
  const VekReadBreaksOnce breaks(view);
  VekMeasuredEdges edges(view);
  VekListValVekBaseUnknown_var annotations;
  view->ListElements(VekIDrwEltWithLeader::ClassId(), annotations);
  for (const VekIDrwEltWithLeader_var annotation : annotations)
    for (int i = 1; i <= annotation->GetLeaderCount(); ++i)
      FollowEdge(edges, annotation->GetLeader(i), i == 1 ? VekIDrwAnnotation_var(annotation).Get() : nullptr);
}

}  // namespace vek
