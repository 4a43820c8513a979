/*
 * Turns lines and arcs into zig-zag polylines and zig-zag lines back into plain ones, and checks
 * whether a view's breakouts suit raster results. Since the kinks have a size on paper, stored
 * ones no longer fit after a change of scale. RenewZigZags therefore walks a result, and
 * RenewZigZag takes each zig-zag back to its corners with CreateUnZigZagGP and traces it again
 * with CreateZigZagGP.
 */
#include "visualisation/hrv_toolbox.h"

#include "interfaces/early_objects.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/representations.h"
#include "visualisation/zig_zags.h"

namespace {

using Coordinates = std::vector<float>;  // x and y of each

// The vector holds x and y in turn, so 6 numbers make 3 points.
HRESULT HandOut(const Coordinates& points, int kind, const VekGraphicPrimitive& source,
                VekGraphicPrimitive** out) {
  *out = new Vek2DLineGP(points.data(), static_cast<int>(points.size() / 2), 1, kind);
  (*out)->SetTag(source.GetTag());
  return S_OK;
}

void Append(Coordinates& points, const std::vector<VekMathPoint2D>& run) {
  for (const VekMathPoint2D& point : run)
    points.insert(points.end(), {static_cast<float>(point.GetX()), static_cast<float>(point.GetY())});
}

// Segment by segment. A single segment becomes an open line.
HRESULT ZigZag(const Vek2DLineGP& line, double scale, VekGraphicPrimitive** out) {
  const float* xy = nullptr;
  int count = 0, kind = line.GetLineKind();
  line.GetPoints(xy, count);
  // An empty line, or several loose segments, stay as they are: `out` already holds the source,
  // and S_OK is answered.
  if (count == 0 || (kind == Vek2DLineGP::kSegments && count != 2)) return S_OK;
  // A closed line has one more segment, from its last point to its first: 4 points give 4 segments
  // when closed and 3 when open. The modulo below leads from point 3 back to point 0.
  const int segments = kind == Vek2DLineGP::kClosed ? count : count - 1;
  Coordinates points;
  for (int i = 0; i < segments; ++i) {
    const float *from = xy + 2 * i, *to = xy + 2 * ((i + 1) % count);
    const std::vector<VekMathPoint2D> run = TraceZigZag({from[0], from[1]}, {to[0], to[1]}, scale);
    if (run.empty()) return E_FAIL;
    // The run is added with both its ends. If the shared point were dropped, CreateUnZigZagGP
    // would find no corners.
    Append(points, run);
  }
  return HandOut(points, kind == Vek2DLineGP::kClosed ? kind : Vek2DLineGP::kOpen, line, out);
}

HRESULT ZigZag(const Vek2DArcCircleGP& arc, double scale, VekGraphicPrimitive** out) {
  float center[2];
  arc.GetCenter(center);
  const std::vector<VekMathPoint2D> run =
      TraceZigZag({center[0], center[1]}, arc.GetRadius(), arc.GetStartAngle(), arc.GetEndAngle(), scale);
  Coordinates points;
  Append(points, run);
  return run.empty() ? E_FAIL : HandOut(points, Vek2DLineGP::kClosed, arc, out);
}

double GetScaleOf(VekBaseUnknown* holder) {
  // The scale is taken from the father of the feature that owns the result. Without a holder or
  // owner, a null feature is passed on.
  const VekIEarlySpec_var result = holder;
  const VekISpecObject_var feature = result ? result->GetOwner() : VekISpecObject_var();
  return VekGetScaleOnPaper(feature ? feature->GetFather() : VekISpecObject_var());
}

}  // namespace

HRESULT VekDrwHRVToolbox::CreateZigZagGP(VekGraphicPrimitive* source, VekGraphicPrimitive** out,
                                         VekBaseUnknown* holder) {
  if (!source || !out) return E_INVALIDARG;
  *out = source;
  if (auto* line = dynamic_cast<Vek2DLineGP*>(source)) return ZigZag(*line, GetScaleOf(holder), out);
  if (auto* arc = dynamic_cast<Vek2DArcCircleGP*>(source)) return ZigZag(*arc, GetScaleOf(holder), out);
  return S_OK;
}

// Where two runs of a zig-zag meet, their common point stands twice: these were the corners.
HRESULT VekDrwHRVToolbox::CreateUnZigZagGP(VekGraphicPrimitive* source, VekGraphicPrimitive** out) {
  if (!source || !out) return E_INVALIDARG;
  *out = source;
  auto* line = dynamic_cast<Vek2DLineGP*>(source);
  if (!line) return E_FAIL;
  const float* xy = nullptr;
  int count = 0;
  line->GetPoints(xy, count);
  const bool isClosed = line->GetLineKind() == Vek2DLineGP::kClosed;
  if (count < (isClosed ? 4 : 1) || line->GetLineKind() == Vek2DLineGP::kSegments) return E_FAIL;

  const double tolerance =
      VekDftGenEScaleServices::GetNewDftGenTolerance(4, VekGeneralTolerance, isClosed ? 1e-7 : 1e-4);
  Coordinates corners = {xy[0], xy[1]};
  // Kinks are dropped and one copy of each doubled point is kept. An open line A, k, B, B, k, C
  // becomes A, B, C, with C added after the loop. A closed one that ends in C, C, k, A leaves out
  // the last A, as the first point already gives it.
  for (int i = 1; count > 3 && i <= count - 2; ++i) {
    const float *point = xy + 2 * i, *next = point + 2;
    if (std::abs(point[0] - next[0]) < tolerance && std::abs(point[1] - next[1]) < tolerance)
      corners.insert(corners.end(), point, next);
  }
  if (!isClosed) corners.insert(corners.end(), xy + 2 * (count - 1), xy + 2 * count);
  // Four numbers are two points, the fewest that make a line.
  return corners.size() < 4 ? E_FAIL : HandOut(corners, line->GetLineKind(), *source, out);
}

VekGraphicPrimitive_var VekDrwHRVToolbox::RenewZigZag(VekGraphicPrimitive* zigZag, VekBaseUnknown* holder) {
  VekGraphicPrimitive *form = nullptr, *renewed = nullptr;
  if (FAILED(CreateUnZigZagGP(zigZag, &form))) return zigZag;
  const VekGraphicPrimitive_var plain = form;
  return SUCCEEDED(CreateZigZagGP(plain, &renewed, holder)) ? renewed : zigZag;
}

void VekDrwHRVToolbox::RenewZigZags(const VekIDftHRVStabilizer_var& result) {
  // Without a representation the loop is skipped, but the event is still sent.
  Vek2DCustomRep* rep = result->GetCustomRep();
  for (int i = 0; rep && i < rep->GetSize(); ++i) {
    VekGraphicAttributeSet attributes;
    rep->GetAttribut(i, attributes);
    if (attributes.GetLineType() == kZigZagLine)
      rep->ModifyGP(rep->GetGP(i), RenewZigZag(rep->GetGP(i), result), attributes);
  }
  VekDibVisuEventsToolbox::DispatchModify(result);
}

HRESULT VekDrwHRVToolbox::IsBreakoutViewCompatibleWithHRV(VekIView* view,
                                                          const VekListValVekISpecObject_var* further) {
  VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  if (!parameters) return E_FAIL;
  const VekMathVector sight = parameters->GetProjectionPlane().GetNormal();
  VekListValVekISpecObject_var breakouts = parameters->GetBreakouts();
  if (further) breakouts.Append(*further);
  for (const VekIDftGenBreakOut_var breakout : breakouts) {
    VekMathVector direction;
    VekMathPlane first, second;
    // Parallel alone would also accept the opposite way, so the product must be positive as well:
    // for a sight of (0, 0, 1), the direction (0, 0, -1) is parallel but gives -1 and fails. One
    // breakout that doesn't fit, or can't be read, is enough to reject the view; with no breakouts
    // it passes.
    if (!breakout || FAILED(breakout->GetDirection(&direction)) || !direction.IsParallel(sight) ||
        direction * sight <= 0 || FAILED(breakout->GetPlanes(&first, &second)) ||
        !VekMathVector(first.GetNormal()).IsParallel(sight))
      return E_FAIL;
  }
  return S_OK;
}
