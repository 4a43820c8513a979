// Raster items as the 2D geometry that dimensions and sketches ask for.
#include <cmath>

#include "early_items/curve_answers.h"
#include "platform/drafting/tolerances.h"
#include "raster_items/raster_item.h"

// Works on the plain object, as the curve classes below don't share the adapter that lines and
// points are built on. Null goes in and out without harm.
static VekGraphicPrimitive* PrimitiveOf(VekBaseUnknown* object) {
  auto* item = dynamic_cast<VekDrwItem*>(object);
  return item ? item->GetGP() : nullptr;
}

// ---- Lines and polylines ----

class VekDrwItemCurveGeometry : public VekPolylineCurve2D {
  VEK_COMPONENT(VekDrwItemCurveGeometry)
 public:
  // Only what lies on it is written.
  HRESULT EvalPoints(int count, const double* parameters, double* points) override {
    if (!parameters || !points) return E_INVALIDARG;
    const Polyline& line = Line();
    HRESULT answer = E_FAIL;
    // A line without segments never enters the loop, so the answer stays E_FAIL.
    for (int i = 0; i < count && line.CountSegments(); ++i) {
      // Skipped places keep what the caller had in them, and one hit is enough for S_OK. On a line
      // of length 10 the parameters -1, 4 and 12 fill only the second point, yet the call
      // succeeds. The caller has to compare the range if he needs to know which.
      if (parameters[i] < 0 || parameters[i] > line.GetLength()) continue;
      Put(line.GetPoint(parameters[i]), points, i);
      answer = S_OK;
    }
    return answer;
  }

 protected:
  const Polyline& Line() override {
    // The corners are read again only if the item has another primitive than last time. The
    // comparison is by pointer, so a primitive altered in place would go unnoticed. Before the
    // first reading both are null or the line is read, so `line_` always fits `read_`.
    if (VekGraphicPrimitive* primitive = PrimitiveOf(GetImpl(0)); primitive != read_.Get()) {
      line_ = Read(primitive);
      read_ = primitive;
      ForgetFoot();
    }
    // A reference into this object: a later call may replace its content if the item has been
    // given another primitive.
    return line_;
  }

  // The hook for derived classes. Line() keeps the result, so this runs once for each new
  // primitive and not at each question.
  virtual Polyline Read(VekGraphicPrimitive* primitive) { return ReadPolyline(primitive); }

 private:
  VekGraphicPrimitive_var read_;
  Polyline line_;
};
VEK_EXTENSION(VekDrwItemCurveGeometry, VekDataExtension, "VekDrwItemCurve")
VEK_ANSWERS(VekDrwItemCurveGeometry, IDMCurve2D)

// Goes on beyond its ends. Without length it has no direction.
class VekDrwItemLineExt : public VekDrwItemCurveGeometry, public IDMLine2D {
  VEK_COMPONENT(VekDrwItemLineExt, VekDrwItemCurveGeometry)
 public:
  HRESULT GetOriginAndDirection(double origin[2], double direction[2]) override {
    if (!origin || !direction) return E_INVALIDARG;
    if (!Line().CountSegments()) return E_FAIL;
    // The first segment starts at length 0, so its `end` is also its length. From (0,0) to (3,4)
    // that is 5, and the division gives the unit direction (0.6, 0.8).
    const auto [from, to, start, end] = Line().GetSegment(0);
    Put(from, origin);
    // Without length the bare difference is written, which avoids a division by zero. The caller
    // sees E_FAIL all the same.
    Put(HasLength() ? (to - from) / end : to - from, direction);
    return HasLength() ? S_OK : E_FAIL;
  }

  HRESULT ProjectPoints(int count, const double* points, const void*, double* distances, double* parameters,
                        int* flags) override {
    if (!points || !parameters) return E_INVALIDARG;
    // Must come before Straight(), which takes the first and last point without asking whether
    // there are some.
    if (!HasLength()) return E_FAIL;
    const VekMathLine2D line = Straight();
    for (int i = 0; i < count; ++i) {
      const VekMathPoint2D point = Take(points, i);
      // The parameter isn't limited to the line: from (0,0) to (10,0), the point (12,3) gets
      // parameter 12 and distance 3. Distances and flags are optional, parameters are not.
      parameters[i] = line.GetParam(point);
      if (distances) distances[i] = line.DistanceTo(point);
      if (flags) flags[i] = 0;
    }
    return S_OK;
  }
  HRESULT EvalPoints(int count, const double* parameters, double* points) override {
    if (!parameters || !points) return E_INVALIDARG;
    if (!HasLength() || count < 1) return E_FAIL;
    // Unlike the polyline, the straight line answers beyond its ends: at length 10, parameter 15
    // gives the point 5 past the end.
    for (int i = 0; i < count; ++i) Put(Straight().Eval(parameters[i]), points, i);
    return S_OK;
  }
  HRESULT EvalTangents(int count, const double* parameters, double* tangents) override {
    // The base writes first and the length is judged afterwards, so the tangents may be filled
    // although the answer is E_FAIL.
    const HRESULT answer = VekDrwItemCurveGeometry::EvalTangents(count, parameters, tangents);
    return HasLength() ? answer : E_FAIL;
  }
  HRESULT EvalCenterDirections(int count, const double* parameters, double* directions,
                               double* curvatures) override {
    const HRESULT answer =
        VekDrwItemCurveGeometry::EvalCenterDirections(count, parameters, directions, curvatures);
    return HasLength() ? answer : E_FAIL;
  }
  // Only between its ends. Whoever asks for others, too, is told, and gets the rest.
  HRESULT EvalDerivatives(int count, const double* parameters, double* first, double* second,
                          double* third) override {
    if (!parameters) return E_INVALIDARG;
    if (!HasLength()) return E_FAIL;
    HRESULT answer = S_OK;
    for (int i = 0; i < count; ++i) {
      // The places of such parameters stay as the caller left them, while the others are still
      // computed.
      if (parameters[i] < 0 || parameters[i] > Line().GetLength()) {
        answer = E_FAIL;
        continue;
      }
      // The parameter is the length, so the first derivative is the unit direction; on a straight
      // line the higher ones vanish. Each array may be null if it isn't wanted.
      if (first) Put(Straight().GetDirection(), first, i);
      if (second) Put(VekMathVector2D(), second, i);
      if (third) Put(VekMathVector2D(), third, i);
    }
    return answer;
  }
  HRESULT GetPeriodicity(double periodAndOrigin[2], int* degenerate) override {
    const HRESULT answer = VekDrwItemCurveGeometry::GetPeriodicity(periodAndOrigin, degenerate);
    // Exactly zero counts here, not the tolerance of HasLength. A very short line is therefore not
    // degenerate, although it has no direction.
    if (SUCCEEDED(answer)) *degenerate = Line().GetLength() == 0;
    return answer;
  }

 protected:
  // Whoever holds it while it becomes a zig-zag goes on to measure the line itself.
  Polyline Read(VekGraphicPrimitive* primitive) override {
    // Inner corners are dropped: (0,0), (4,1), (6,-1), (10,0) becomes the line from (0,0) to
    // (10,0) with length 10. Fewer than two points give an empty polyline, which the methods above
    // report as failure.
    const std::vector<VekMathPoint2D> points = ReadPolyline(primitive).GetPoints();
    return points.size() < 2 ? Polyline() : Polyline({points.front(), points.back()});
  }

 private:
  bool HasLength() {
    // A length equal to the tolerance still counts as none.
    return Line().GetLength() >
           VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance, GetImpl(0));
  }
  // Its parameter is the length.
  VekMathLine2D Straight() {
    // Only to be called after HasLength(): on an empty line there is no front or back to take.
    VekMathLine2D line(Line().GetPoints().front(), Line().GetPoints().back());
    line.SetLength(1);
    return line;
  }
};
VEK_EXTENSION(VekDrwItemLineExt, VekDataExtension, "VekDrwItemLine")
VEK_ANSWERS(VekDrwItemLineExt, IDMLine2D)
VEK_ANSWERS(VekDrwItemLineExt, IDMCurve2D)

// ---- Arcs ----

namespace {

// center + a·cos t + b·sin t, for t from start to end.
struct Arc {
  VekMathPoint2D center;
  VekMathVector2D a, b;
  double start, end;

  // From the center to the point at t. For a circle of radius 2, a = (2,0) and b = (0,2), so half
  // of pi gives (0,2).
  VekMathVector2D ArmAt(double t) const { return a * std::cos(t) + b * std::sin(t); }
  VekMathVector2D DerivativeAt(double t) const { return b * std::cos(t) - a * std::sin(t); }
  // Presumes start ≤ end. For an arc from 0 to 1, -0.5 becomes 0 and 3 becomes 1.
  double Limit(double t) const { return std::min(std::max(t, start), end); }
};

std::optional<Arc> ReadArc(VekGraphicPrimitive* primitive) {
  float center[2];
  if (auto* circle = dynamic_cast<Vek2DArcCircleGP*>(primitive)) {
    circle->GetCenter(center);
    const double radius = circle->GetRadius();
    return Arc{
        {center[0], center[1]}, {radius, 0}, {0, radius}, circle->GetStartAngle(), circle->GetEndAngle()};
  }
  auto* ellipse = dynamic_cast<Vek2DArcEllipseGP*>(primitive);
  // Neither circle nor ellipse, or no primitive at all: the callers turn this into E_FAIL.
  if (!ellipse) return std::nullopt;
  ellipse->GetCenter(center);
  const double first = ellipse->GetFirstRadius(), second = ellipse->GetSecondRadius();
  const double cosine = std::cos(ellipse->GetAxisAngle()), sine = std::sin(ellipse->GetAxisAngle());
  // `left` is `along` turned a quarter counterclockwise. If the second radius is larger, a becomes
  // -left and b becomes along, so the turn from a to b keeps its sense and the angles run the same
  // way. With axis angle 0 and radii 1 and 3, a = (0,-1) and b = (3,0).
  const VekMathVector2D along(cosine, sine), left(-sine, cosine);  // the larger radius lies along
  return Arc{{center[0], center[1]},
             first >= second ? along * first : left * -first,
             first >= second ? left * second : along * second,
             ellipse->GetStartAngle(),
             ellipse->GetEndAngle()};
}

}  // namespace

// What circles and ellipses have in common. The parameter is the angle.
class VekDrwItemArcGeometry : public VekItemCurve2D {
 public:
  HRESULT GetBoundingBox(double minimum[2], double maximum[2]) override {
    if (!minimum || !maximum) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    if (!arc) return E_FAIL;
    VekMathBox2D box;
    // The ends alone don't bound an arc that bulges past them, so the turning points between them
    // are added, too.
    auto add = [&](double t) { box.AddPoint(arc->center + arc->ArmAt(t)); };
    add(arc->start);
    add(arc->end);
    // Where x or y turns back, each half a turn.
    const auto [low, high] = std::minmax({arc->start, arc->end});
    // x = a.x·cos t + b.x·sin t is extreme where tan t = b.x / a.x, and likewise for y.
    for (double turn : {std::atan2(arc->b.GetX(), arc->a.GetX()), std::atan2(arc->b.GetY(), arc->a.GetY())}) {
      // The first turning point at or after `low`. For a circle from 0.5 to 2, y turns at 1.57,
      // which lies inside and is added. For x the first one is 3.14, past the end, and is left
      // out.
      const double first = turn + std::ceil((low - turn) / VekPI) * VekPI;
      // Two are enough for each axis: a full turn holds no more, and later turns repeat the same
      // points.
      for (double t : {first, first + VekPI})
        if (t < high) add(t);
    }
    Put(box.GetLow(), minimum);
    Put(box.GetHigh(), maximum);
    return S_OK;
  }
  HRESULT GetEndPoints(double start[2], double end[2]) override {
    if (!start || !end) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    if (!arc) return E_FAIL;
    Put(arc->center + arc->ArmAt(arc->start), start);
    Put(arc->center + arc->ArmAt(arc->end), end);
    return S_OK;
  }
  HRESULT GetParamRange(double* start, double* end) override {
    if (!start || !end) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    if (!arc) return E_FAIL;
    *start = arc->start;
    *end = arc->end;
    return S_OK;
  }
  // A null pointer is reported before the missing ability.
  HRESULT ProjectPoints(int, const double* points, const void*, double*, double* parameters, int*) override {
    return points && parameters ? E_NOTIMPL : E_INVALIDARG;
  }

  HRESULT EvalPoints(int count, const double* parameters, double* points) override {
    if (!points) return E_INVALIDARG;
    return ForEach(count, parameters, [&](const Arc& arc, double t, int i) {
      Put(arc.center + arc.ArmAt(t), points, i);
      return true;
    });
  }
  HRESULT EvalTangents(int count, const double* parameters, double* tangents) override {
    if (!tangents) return E_INVALIDARG;
    return ForEach(count, parameters, [&](const Arc& arc, double t, int i) {
      const VekMathVector2D along = arc.DerivativeAt(t);
      // Without this test a vanished derivative would be divided by 0. The zero vector is written
      // instead and the call reports failure.
      Put(along.Norm() > 0 ? along / along.Norm() : along, tangents, i);
      return along.Norm() > 0;
    });
  }
  HRESULT EvalCenterDirections(int count, const double* parameters, double* directions,
                               double* distances) override {
    if (!directions || !distances) return E_INVALIDARG;
    return ForEach(count, parameters, [&](const Arc& arc, double t, int i) {
      const VekMathVector2D arm = arc.ArmAt(t);
      distances[i] = arm.Norm();
      // The minus turns the arm round, so that it points from the curve to the center: at (2,0) on
      // a circle of radius 2 round the origin, the distance is 2 and the direction (-1,0).
      Put(arm.Norm() > 0 ? arm / -arm.Norm() : arm, directions, i);
      return arm.Norm() > 0;
    });
  }
  HRESULT EvalDerivatives(int count, const double* parameters, double* first, double* second,
                          double* third) override {
    return ForEach(count, parameters, [&](const Arc& arc, double t, int i) {
      if (first) Put(arc.DerivativeAt(t), first, i);
      // Each derivative turns the arm by a quarter: the second is the arm reversed, the third the
      // first reversed. The center is constant and drops out.
      if (second) Put(-arc.ArmAt(t), second, i);
      if (third) Put(-arc.DerivativeAt(t), third, i);
      return arc.a.Norm() > 0;
    });
  }

  // Circles replace this answer and the next, since there length is angle times radius. Ellipses
  // keep the refusal.
  HRESULT GetParamAtLength(double, double, double*) override { return E_NOTIMPL; }
  HRESULT GetLengthBetween(double, double, double*) override { return E_NOTIMPL; }
  // An arc that makes whole turns is closed.
  HRESULT GetPeriodicity(double periodAndOrigin[2], int* degenerate) override {
    if (!periodAndOrigin || !degenerate) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    if (!arc) return E_FAIL;
    // The nearest number of whole turns. A span of 3 rounds to 0 and is open. A span of 4 rounds
    // to 1, but lies 2.28 away from a full turn and is open as well.
    const double span = arc->end - arc->start, turns = std::round(span / (2 * VekPI));
    const bool isClosed =
        turns >= 1 && std::abs(span - 2 * VekPI * turns) <
                          VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance);
    // The period is the whole span, so an arc of two turns reports 4·pi and not 2·pi.
    periodAndOrigin[0] = isClosed ? span : 0;
    periodAndOrigin[1] = isClosed ? arc->start : 0;
    *degenerate = arc->a.Norm() == 0 && arc->b.Norm() == 0;
    // Period and origin have been written even if the answer is E_FAIL.
    return *degenerate ? E_FAIL : S_OK;
  }

 protected:
  // Read from the primitive at each call, with nothing kept, so unlike Line() it can't lag behind
  // a change.
  std::optional<Arc> Shape() { return ReadArc(PrimitiveOf(GetImpl(0))); }

 private:
  template <class Act>
  HRESULT ForEach(int count, const double* parameters, Act act) {
    if (!parameters) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    bool done = arc.has_value();
    // `&=` doesn't stop early: after one bad parameter the others are still computed, and a single
    // failure decides the answer. With an arc and a count of 0 the answer is S_OK.
    for (int i = 0; arc && i < count; ++i) done &= act(*arc, parameters[i], i);
    return done ? S_OK : E_FAIL;
  }
};

class VekDrwItemCircleExt : public VekDrwItemArcGeometry, public IDMCircle2D {
  VEK_COMPONENT(VekDrwItemCircleExt)
 public:
  HRESULT GetInterfaceID(IID* id) override {
    if (!id) return E_INVALIDARG;
    *id = IDMCircle2D::ClassId();
    return S_OK;
  }
  HRESULT GetCenterAndRadius(double center[2], double* radius) override {
    if (!center || !radius) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    if (!arc) return E_FAIL;
    Put(arc->center, center);
    *radius = arc->a.Norm();
    return S_OK;
  }
  // Both stay on the arc.
  HRESULT GetParamAtLength(double parameter, double length, double* out) override {
    if (!out) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    // The length is divided by the radius below, so a radius within the tolerance is refused. On a
    // radius of 2 from 0 to pi, parameter 0.5 and length 1 give 1, while length 10 is held at pi.
    if (!arc ||
        arc->a.Norm() <= VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance, GetImpl(0)))
      return E_FAIL;
    *out = std::min(arc->end, arc->Limit(parameter) + length / arc->a.Norm());
    return S_OK;
  }
  HRESULT GetLengthBetween(double from, double to, double* length) override {
    if (!length) return E_INVALIDARG;
    // Both parameters are limited before the subtraction: with radius 2 and an arc from 0 to 1,
    // the way from 0.25 to 3 measures 0.75 · 2 = 1.5. If `to` lies before `from` the result is
    // negative.
    const std::optional<Arc> arc = Shape();
    if (!arc) return E_FAIL;
    *length = (arc->Limit(to) - arc->Limit(from)) * arc->a.Norm();
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwItemCircleExt, VekCodeExtension, "VekDrwItemCircle")
VEK_ANSWERS(VekDrwItemCircleExt, IDMCircle2D)
VEK_ANSWERS(VekDrwItemCircleExt, IDMCurve2D)

class VekDrwItemEllipseExt : public VekDrwItemArcGeometry, public IDMEllipse2D {
  VEK_COMPONENT(VekDrwItemEllipseExt)
 public:
  HRESULT GetInterfaceID(IID* id) override {
    if (!id) return E_INVALIDARG;
    *id = IDMEllipse2D::ClassId();
    return S_OK;
  }
  HRESULT GetCenterAxisAndRatio(double center[2], double majorAxis[2], double* ratio) override {
    if (!center || !majorAxis || !ratio) return E_INVALIDARG;
    const std::optional<Arc> arc = Shape();
    if (!arc) return E_FAIL;
    // ReadArc puts the larger radius into a or b, depending on the primitive, so the major axis
    // has to be picked again. The ratio thus never exceeds 1: radii 2 and 4 give 0.5.
    const bool isFirst = arc->a.Norm() >= arc->b.Norm();
    const VekMathVector2D &major = isFirst ? arc->a : arc->b, &minor = isFirst ? arc->b : arc->a;
    Put(arc->center, center);
    // The axis keeps the larger radius as its length; it is not a unit vector.
    Put(major, majorAxis);
    // An ellipse shrunk to a point gets the ratio 1, as the division would have no meaning.
    const bool hasSize =
        major.Norm() > VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance, GetImpl(0));
    *ratio = hasSize ? minor.Norm() / major.Norm() : 1;
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwItemEllipseExt, VekCodeExtension, "VekDrwItemEllipse")
VEK_ANSWERS(VekDrwItemEllipseExt, IDMEllipse2D)
VEK_ANSWERS(VekDrwItemEllipseExt, IDMCurve2D)
