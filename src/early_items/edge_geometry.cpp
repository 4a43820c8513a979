// Generated edges as the 2D geometry that dimensions, constraints and sketches ask for. The curve is asked of
// the edge at each call: undo and other limits change it without telling.
#include <cmath>

#include "early_items/curve_answers.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/geometry/measures.h"
#include "preprocessing/software_configuration.h"
#include "startup/traces.h"

namespace {

// An object that is no draw item gives null, and so may a draw item that has no curve, so callers
// need one test for both. They use the pointer within the call and don't release it.
VekPCurve* CurveOf(VekBaseUnknown* edge) {
  VekIDrawItem_var item = edge;
  return item ? item->GetGeom() : nullptr;
}
// Curve can't be deduced from the argument, so a call without template arguments picks the
// function above, as the inner call here does. A null curve passes through dynamic_cast as null,
// so "no curve" and "a curve of another class" look alike to the callers.
template <class Curve>
Curve* CurveOf(VekBaseUnknown* edge) {
  return dynamic_cast<Curve*>(CurveOf(edge));
}

// Tells the traces when the extension comes and goes.
class Traced {
 public:
  explicit Traced(const char* name) : name_(name) { Put(8, name_); }
  ~Traced() { Put(7, "~" + name_); }
  // The text in `what` is built by the caller even while the trace is off; the test saves the
  // joining and the output.
  void Put(int level, const std::string& what) const {
    if (Trace::GEN_DRW_RSLT.IsActive())
      Trace::GEN_DRW_RSLT.TraPutXLN(level, "GEN_DRW_RSLT : " + name_ + "::" + what);
  }

 private:
  std::string name_;
};

}  // namespace

// ---- Which edge is which curve ----

extern "C" int VekPreCondDrawEdgeLine2D(VekBaseUnknown* edge) {
  // An edge without a curve gives 0 here and in the three tests below, so it meets none of the
  // preconditions.
  return CurveOf<VekPLine>(edge) != nullptr;
}
extern "C" int VekPreCondDrawEdgeCircle2D(VekBaseUnknown* edge) {
  return CurveOf<VekPCircle>(edge) != nullptr;
}
extern "C" int VekPreCondDrawEdgeEllipse2D(VekBaseUnknown* edge) {
  return CurveOf<VekPEllipse>(edge) != nullptr;
}
// Five classes of curve pass in whatever version. Hyperbolas and parabolas pass only from
// generation version 5019003 on; an edge whose father tells no version counts as version 1, so its
// parabola gives 0. Other classes give 0 before the father is asked.
extern "C" int VekPreCondDrawEdgeCurve2D(VekBaseUnknown* edge) {
  constexpr int kAllConicsAreCurves = 5019003;
  VekPCurve* curve = CurveOf(edge);
  // The fold joins the casts with ||, so it stops at the first class that fits. The classes are
  // template arguments of the call operator, which is why the calls below must spell out `template
  // operator()`.
  auto is = [&]<class... Curve>() { return (dynamic_cast<Curve*>(curve) || ...); };
  if (is.template operator()<VekPLine, VekPSpline, VekPCircle, VekPEllipse, VekPNurbs>()) return 1;
  if (!is.template operator()<VekPHyperbola, VekPParabola>()) return 0;
  VekIDftGenVersion_var view = VekISpecObject_var(edge)->GetFather();
  int version = 1;
  if (view) view->GetGenVersion(&version);
  return version >= kAllConicsAreCurves;
}

// ---- Lines, circles and ellipses ----

class VekDrawEdgeIDMLine2DExt : public IDMLine2D {
  VEK_COMPONENT(VekDrawEdgeIDMLine2DExt)
 public:
  // The origin is the start of the line and the direction runs towards its end: from (0, 0) to (3,
  // 4) the length is 5 and the direction (0.6, 0.8). EvalDerivatives takes this direction as the
  // first derivative of a line, so a change here changes the tangents too.
  HRESULT GetOriginAndDirection(double origin[2], double direction[2]) override {
    if (!origin || !direction) return E_INVALIDARG;
    auto* line = CurveOf<VekPLine>(GetImpl(0));
    // The precondition saw the curve at the time it was asked; the edge may hold another one by
    // now.
    if (!line) return E_FAIL;
    const VekSurParam start = line->GetStart();
    const VekMathVector2D along = line->GetEnd() - start;
    double length = along.Norm();
    // A line shorter than the length tolerance is divided by the general tolerance in place of its
    // own length, which may be zero when the ends coincide. The direction then need not have
    // length 1.
    if (length < VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, 0.001, GetImpl(0)))
      length = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 1.0, GetImpl(0));
    origin[0] = start.GetX();
    origin[1] = start.GetY();
    direction[0] = along.GetX() / length;
    direction[1] = along.GetY() / length;
    return S_OK;
  }

 private:
  // As a member it traces the extension's life without a constructor or destructor written for
  // that in each class.
  Traced trace_{"VekDrawEdgeIDMLine2DExt"};
};
VEK_EXTENSION(VekDrawEdgeIDMLine2DExt, VekDataExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekDrawEdgeIDMLine2DExt, IDMLine2D)
VEK_PRECONDITION(VekDrawEdgeIDMLine2DExt, VekPreCondDrawEdgeLine2D)

class VekDrawEdgeIDMCircle2DExt : public IDMCircle2D {
  VEK_COMPONENT(VekDrawEdgeIDMCircle2DExt)
 public:
  HRESULT GetCenterAndRadius(double center[2], double* radius) override {
    if (!center || !radius) return E_INVALIDARG;
    auto* circle = CurveOf<VekPCircle>(GetImpl(0));
    if (!circle) return E_FAIL;
    // An arc answers with the centre and radius of its whole circle. Where it starts and ends is
    // told by GetEndPoints of the curve extension.
    const VekSurParam middle = circle->GetCenter();
    center[0] = middle.GetX();
    center[1] = middle.GetY();
    *radius = circle->GetRadius();
    return S_OK;
  }

 private:
  Traced trace_{"VekDrawEdgeIDMCircle2DExt"};
};
VEK_EXTENSION(VekDrawEdgeIDMCircle2DExt, VekDirectExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekDrawEdgeIDMCircle2DExt, IDMCircle2D)
VEK_PRECONDITION(VekDrawEdgeIDMCircle2DExt, VekPreCondDrawEdgeCircle2D)

class VekDrawEdgeIDMEllipse2DExt : public IDMEllipse2D {
  VEK_COMPONENT(VekDrawEdgeIDMEllipse2DExt)
 public:
  HRESULT GetCenterAxisAndRatio(double center[2], double majorAxis[2], double* ratio) override {
    if (!center || !majorAxis || !ratio) return E_INVALIDARG;
    auto* ellipse = CurveOf<VekPEllipse>(GetImpl(0));
    if (!ellipse) return E_FAIL;
    const VekSurParam middle = ellipse->GetCenter();
    // The major axis carries its length and isn't a unit vector. With a major radius of 4, a minor
    // radius of 2 and an angle of 90 degrees the answer is the axis (0, 4) and the ratio 0.5.
    const double angle = ellipse->GetMajorAxisAngle(), radius = ellipse->GetMajorRadius();
    center[0] = middle.GetX();
    center[1] = middle.GetY();
    majorAxis[0] = radius * std::cos(angle);
    majorAxis[1] = radius * std::sin(angle);
    *ratio = ellipse->GetMinorRadius() / radius;
    return S_OK;
  }

 private:
  Traced trace_{"VekDrawEdgeIDMEllipse2DExt"};
};
VEK_EXTENSION(VekDrawEdgeIDMEllipse2DExt, VekDataExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekDrawEdgeIDMEllipse2DExt, IDMEllipse2D)
VEK_PRECONDITION(VekDrawEdgeIDMEllipse2DExt, VekPreCondDrawEdgeEllipse2D)

// ---- Any curve ----

class VekDrawEdgeIDMCurve2DExt : public VekItemCurve2D, public VekIDftGenGeomResetData {
  VEK_COMPONENT(VekDrawEdgeIDMCurve2DExt)
 public:
  HRESULT GetInterfaceID(IID* id) override;
  HRESULT GetBoundingBox(double minimum[2], double maximum[2]) override;
  HRESULT GetEndPoints(double start[2], double end[2]) override;
  HRESULT GetParamRange(double* start, double* end) override;
  // `points` holds two doubles for each point and `parameters` takes one for each. `distances` and
  // `flags` may be null when the caller doesn't want them.
  HRESULT ProjectPoints(int count, const double* points, const void* unread, double* distances,
                        double* parameters, int* flags) override;
  HRESULT EvalPoints(int count, const double* parameters, double* points) override;
  HRESULT EvalTangents(int count, const double* parameters, double* tangents) override;
  HRESULT EvalCenterDirections(int count, const double* parameters, double* directions,
                               double* curvatures) override;
  HRESULT EvalDerivatives(int count, const double* parameters, double* first, double* second,
                          double* third) override;
  HRESULT GetParamAtLength(double parameter, double length, double* out) override;
  HRESULT GetLengthBetween(double from, double to, double* length) override;
  HRESULT GetPeriodicity(double periodAndOrigin[2], int* degenerate) override;
  // Nothing is kept.
  HRESULT ResetGeomData() override {
    trace_.Put(8, "ResetGeomData");
    return S_OK;
  }

 private:
  VekPCurve* Curve() { return CurveOf(GetImpl(0)); }
  // Asked for this edge at each call, not kept. It decides when a line is too short to be
  // normalised and on which side the centre of a slightly bent curve lies.
  double GetTolerance() {
    return VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance, GetImpl(0));
  }
  // Of the points' feet; null where the curve has none.
  HRESULT ProjectOnLine(VekPLine& line, int count, const double* points, double* parameters);
  // Static, since it needs nothing of the edge: it works with the default length tolerance and not
  // with GetTolerance.
  static void ProjectOnCircle(VekPCircle& circle, int count, const double* points, double* parameters);
  HRESULT ProjectOnCurve(VekPCurve& curve, int count, const double* points, double* distances,
                         double* parameters, int* flags);
  // Calls `measure` with what measures the curve.
  template <class Measure>
  HRESULT MeasureCurve(double* out, Measure measure);

  Traced trace_{"VekDrawEdgeIDMCurve2DExt"};
};
VEK_EXTENSION(VekDrawEdgeIDMCurve2DExt, VekDataExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekDrawEdgeIDMCurve2DExt, IDMCurve2D)
VEK_ANSWERS(VekDrawEdgeIDMCurve2DExt, VekIDftGenGeomResetData)
VEK_PRECONDITION(VekDrawEdgeIDMCurve2DExt, VekPreCondDrawEdgeCurve2D)

HRESULT VekDrawEdgeIDMCurve2DExt::GetInterfaceID(IID* id) {
  // Names the most special interface that fits, so that a caller can query the edge for it next.
  // Splines and the remaining curves are named IDMCurve2D. An edge without a curve still gives
  // S_OK, with IID_IUnknown as the sign that there is no geometry.
  if (!id) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (dynamic_cast<VekPLine*>(curve))
    *id = IDMLine2D::ClassId();
  else if (dynamic_cast<VekPCircle*>(curve))
    *id = IDMCircle2D::ClassId();
  else if (dynamic_cast<VekPEllipse*>(curve))
    *id = IDMEllipse2D::ClassId();
  else
    *id = curve ? IDMCurve2D::ClassId() : IID_IUnknown;
  return S_OK;
}

HRESULT VekDrawEdgeIDMCurve2DExt::GetBoundingBox(double minimum[2], double maximum[2]) {
  if (!minimum || !maximum) return E_INVALIDARG;
  // The limits stay unset both when there is no curve and when the curve sets none, so the one
  // test below covers both cases.
  VekSurLimits limits;
  if (VekPCurve* curve = Curve()) curve->GetSurLimits(limits);
  if (limits.IsUnset()) return E_FAIL;
  Put(limits.GetLow(), minimum);
  Put(limits.GetHigh(), maximum);
  return S_OK;
}

// These are the curve's own parameters, the same that the evaluating methods take and that
// ProjectPoints gives back. On a circle they are arc lengths and not angles.
HRESULT VekDrawEdgeIDMCurve2DExt::GetParamRange(double* start, double* end) {
  if (!start || !end) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (!curve) return E_FAIL;
  *start = curve->GetStartParam();
  *end = curve->GetEndParam();
  return S_OK;
}

HRESULT VekDrawEdgeIDMCurve2DExt::GetEndPoints(double start[2], double end[2]) {
  if (!start || !end) return E_INVALIDARG;
  double range[2];
  if (FAILED(GetParamRange(&range[0], &range[1]))) return E_FAIL;
  // This result can be dropped: EvalPoints fails only for null arguments or a missing curve, and
  // the second call would meet the same failure.
  EvalPoints(1, &range[0], start);
  return EvalPoints(1, &range[1], end);
}

// ---- Projection ----

HRESULT VekDrawEdgeIDMCurve2DExt::ProjectPoints(int count, const double* points, const void*,
                                                double* distances, double* parameters, int* flags) {
  if (!points || !parameters) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (!curve) return E_FAIL;
  // Lines and circles have a closed formula that yields parameters alone; the loop below adds
  // distances and flags. Other curves need a search that finds the distance on its way, so that
  // branch fills all three arrays itself and returns at once.
  if (auto* circle = dynamic_cast<VekPCircle*>(curve))
    ProjectOnCircle(*circle, count, points, parameters);
  else if (auto* line = dynamic_cast<VekPLine*>(curve); !line)
    return ProjectOnCurve(*curve, count, points, distances, parameters, flags);
  else if (FAILED(ProjectOnLine(*line, count, points, parameters)))
    return E_FAIL;

  for (int i = 0; i < count; ++i) {
    double foot[2];
    // The foot is evaluated from the parameter just found, so distance and parameter agree. The
    // foot isn't held to the ends of a line: a point past the end gets a parameter past the end
    // and its distance from the prolonged line.
    EvalPoints(1, &parameters[i], foot);
    if (distances) distances[i] = Take(points, i).DistanceTo(Take(foot, 0));
    if (flags) flags[i] = 0;
  }
  return S_OK;
}

HRESULT VekDrawEdgeIDMCurve2DExt::ProjectOnLine(VekPLine& line, int count, const double* points,
                                                double* parameters) {
  VekMathVector2D direction = line.GetEnd() - line.GetStart();
  // With a unit direction the quotient below is a length along the line. A line shorter than the
  // tolerance keeps its raw vector, and the division by its square makes up for the missing
  // normalisation. Ends that coincide exactly give no direction, hence the failure.
  if (direction.Norm() >= GetTolerance()) direction = direction / direction.Norm();
  const double square = direction.SquareNorm();
  if (square == 0) return E_FAIL;
  VekSurParam origin;
  // Parameters count from the point at parameter 0, which need not be the start of the line. If
  // that point is (1, 0) and the direction (1, 0), the point (4, 5) gets (3, 5) * (1, 0) / 1 = 3.
  line.EvalOnSurface(0, &origin);
  for (int i = 0; i < count; ++i) parameters[i] = (Take(points, i) - origin) * direction / square;
  return S_OK;
}

// The parameter is the length of the arc from angle 0; of all that lie whole turns apart, the one on the arc.
void VekDrawEdgeIDMCurve2DExt::ProjectOnCircle(VekPCircle& circle, int count, const double* points,
                                               double* parameters) {
  // One turn is the circumference, as parameters are arc lengths. The start and end bound the arc
  // that the feet are moved onto.
  const double radius = circle.GetRadius(), turn = 2 * VekPI * radius;
  const double start = circle.GetStartParam(), end = circle.GetEndParam();
  const double tolerance = VekGetDefaultTolerance().GetLength();
  for (int i = 0; i < count; ++i) {
    const VekMathVector2D arm = Take(points, i) - circle.GetCenter();
    const double parameter = std::atan2(arm.GetY(), arm.GetX()) * radius;
    // Adds the fewest whole turns that bring the parameter to the start or after it. With radius
    // 10, start 0 and a point straight below the centre, atan2 gives -15.71; one turn of 62.83
    // makes it 47.12. The tolerance keeps a point a hair before the start from being sent round a
    // full turn.
    const double onArc = parameter + std::ceil((start - tolerance - parameter) / turn) * turn;
    // When the moved parameter lies past the end, the foot is off the arc and the plain value from
    // atan2 stands. If the arc above ended at 31.42, the answer would be -15.71.
    parameters[i] = onArc <= end + tolerance ? onArc : parameter;
  }
}

HRESULT VekDrawEdgeIDMCurve2DExt::ProjectOnCurve(VekPCurve& curve, int count, const double* points,
                                                 double* distances, double* parameters, int* flags) {
  // The search needs the factory that holds the curve; without one no point can be projected.
  VekGeoFactory_var factory = curve.GetContainer();
  if (!factory) return E_FAIL;
  VekIDrwEltInView_var element = GetImpl(0);
  const VekDftGenCoordConvertor convertor(element ? element->GetView() : VekIView_var());
  VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  // Turns to S_OK with the first point that is found. A caller can therefore get S_OK although
  // some points failed; the entries of those are left as they were.
  HRESULT answer = E_FAIL;
  for (int i = 0; i < count; ++i) try {
      const VekMathPoint2D point = Take(points, i);
      VekMathPoint inSpace(point.GetX(), point.GetY(), 0);
      // The points come in the coordinates of the view while the search runs in space, so each is
      // converted first. The distance given back is the one measured in space.
      convertor.ViewToSpace(point, inSpace);
      VekOwned<VekDistanceMin> nearest(
          VekZulCreateDistanceMin(factory, configuration.get(), inSpace, &curve));
      if (!nearest) continue;
      nearest->Run();
      if (distances) distances[i] = nearest->GetDistance();
      if (flags) flags[i] = 0;
      parameters[i] = nearest->GetCurveParam();
      answer = S_OK;
    } catch (const VekErrorPtr<VekError>&) {  // the other points may still be found
    }
  return answer;
}

// ---- Evaluation ----

HRESULT VekDrawEdgeIDMCurve2DExt::EvalPoints(int count, const double* parameters, double* points) {
  if (!parameters || !points) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (!curve) return E_FAIL;
  for (int i = 0; i < count; ++i) {
    VekSurParam point;
    // Parameters aren't checked against the range of the curve; they go to it as they are.
    curve->EvalOnSurface(parameters[i], &point);
    Put(point, points, i);
  }
  return S_OK;
}

HRESULT VekDrawEdgeIDMCurve2DExt::EvalTangents(int count, const double* parameters, double* tangents) {
  return tangents ? EvalDerivatives(count, parameters, tangents, nullptr, nullptr) : E_INVALIDARG;
}

HRESULT VekDrawEdgeIDMCurve2DExt::EvalDerivatives(int count, const double* parameters, double* first,
                                                  double* second, double* third) {
  if (!parameters) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (!curve) return E_FAIL;
  double origin[2], direction[2];
  // Asks the same edge for its line interface, so that tangents match the direction told there.
  // For other curves this is null and the curve is evaluated.
  IDMLine2D_var line = GetImpl(0);
  if (line) line->GetOriginAndDirection(origin, direction);
  for (int i = 0; i < count; ++i) {
    VekMathVector2D d1, d2, d3;
    // For a line d2 and d3 stay as constructed, since a straight line has no higher derivatives.
    if (line)
      d1 = {direction[0], direction[1]};
    else
      curve->EvalOnSurface(parameters[i], nullptr, &d1, &d2, &d3);
    if (first) Put(d1, first, i);
    if (second) Put(d2, second, i);
    if (third) Put(d3, third, i);
  }
  return S_OK;
}

HRESULT VekDrawEdgeIDMCurve2DExt::EvalCenterDirections(int count, const double* parameters,
                                                       double* directions, double* curvatures) {
  if (!parameters) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (!curve) return E_FAIL;
  const bool isLine = dynamic_cast<VekPLine*>(curve);
  // A spline may be all but straight; a circle is round, however large.
  const bool isRound = dynamic_cast<VekPCircle*>(curve) || dynamic_cast<VekPEllipse*>(curve);
  // Tolerance 0 lets the sign of the bend alone choose the side for circles and ellipses. A very
  // large circle has a tiny bend that a tolerance could swallow, and its centre would then be
  // shown on the wrong side.
  const double tolerance = isRound ? 0 : GetTolerance();
  for (int i = 0; i < count; ++i) {
    VekMathVector2D d1, d2, toCenter;
    double curvature = 0;
    if (!isLine) {
      curve->EvalOnSurface(parameters[i], nullptr, &d1, &d2);
      // The bend is the cross product of the first two derivatives, positive where the curve turns
      // left. A first derivative of zero would divide by zero, so length 1 stands in for it.
      const double length = d1.Norm() > 0 ? d1.Norm() : 1, bend = d1 ^ d2;
      // The tangent turned a quarter to the left and scaled to length 1: (2, 0) becomes (0, 1).
      const VekMathVector2D left(-d1.GetY() / length, d1.GetX() / length);
      toCenter = bend >= tolerance ? left : -left;
      // Dividing by the cube of the speed makes the result independent of the parameter's scale. A
      // circle of radius 2 run through by arc length has derivatives of length 1 and 0.5, so the
      // bend is 0.5 and the curvature 1/2.
      curvature = std::abs(bend) / (length * length * length);
    }
    if (directions) Put(toCenter, directions, i);
    if (curvatures) curvatures[i] = curvature;
  }
  return S_OK;
}

// ---- Lengths ----

template <class Measure>
HRESULT VekDrawEdgeIDMCurve2DExt::MeasureCurve(double* out, Measure measure) {
  // `measure` runs before this returns, so the lambdas below may capture by reference. An error
  // thrown by the library becomes E_FAIL and leaves `*out` untouched, because the assignment comes
  // after the measuring.
  if (!out) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (!curve) return E_FAIL;
  VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  try {
    VekOwned<VekMassProperties1D> properties(VekPGMCreateMassProperties1D(configuration.get(), curve));
    if (!properties) return E_FAIL;
    *out = measure(*properties);
    return S_OK;
  } catch (const VekErrorPtr<VekError>&) {
    return E_FAIL;
  }
}

HRESULT VekDrawEdgeIDMCurve2DExt::GetParamAtLength(double parameter, double length, double* out) {
  return MeasureCurve(
      out, [&](VekMassProperties1D& curve) -> double { return curve.GetParamAtLength(parameter, length); });
}
HRESULT VekDrawEdgeIDMCurve2DExt::GetLengthBetween(double from, double to, double* length) {
  return MeasureCurve(length, [&](VekMassProperties1D& curve) { return curve.GetLength(from, to); });
}

HRESULT VekDrawEdgeIDMCurve2DExt::GetPeriodicity(double periodAndOrigin[2], int* degenerate) {
  if (!periodAndOrigin || !degenerate) return E_INVALIDARG;
  VekPCurve* curve = Curve();
  if (!curve) return E_FAIL;
  const bool isRound = dynamic_cast<VekPCircle*>(curve) || dynamic_cast<VekPEllipse*>(curve);
  // A whole circle of radius 10 gives 62.83, its parameter being the arc length. Curves that
  // aren't round give 0.
  periodAndOrigin[0] = isRound ? std::abs(curve->GetEndParam() - curve->GetStartParam()) : 0;
  periodAndOrigin[1] = 0;
  *degenerate = 0;
  return S_OK;
}
