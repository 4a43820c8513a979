#include "platform/sketch/elements.h"

#include <cmath>

#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "platform/sketch/planes.h"

namespace {
constexpr char kStartPoint[] = "StartPoint";  // points that neighbours may share
constexpr char kEndPoint[] = "EndPoint";
constexpr char kCurveTag[] = "CurveTag";
}  // namespace

VEK_FEATURE_TYPES(sketch, {.name = "SketchElement"},
                  {.name = kSketchPoint,
                   .base = "SketchElement",
                   .attributes = {{.name = kCoordinates, .kind = VekRealAttribute, .list = true}}},
                  {.name = kSketchReference,
                   .base = "SketchElement",
                   .attributes = {{.name = kCoordinates, .kind = VekRealAttribute, .list = true},
                                  {.name = kSource, .kind = VekFeatureAttribute}}},
                  {.name = "SketchCurveElement",
                   .base = "SketchElement",
                   .attributes = {{.name = kCoordinates, .kind = VekRealAttribute, .list = true},
                                  {.name = kStartPoint, .kind = VekFeatureAttribute},
                                  {.name = kEndPoint, .kind = VekFeatureAttribute}}},
                  {.name = kSketchLine, .base = "SketchCurveElement"},
                  {.name = kSketchCircle, .base = "SketchCurveElement"},
                  {.name = kSketchPolyline, .base = "SketchCurveElement"},
                  {.name = kSketchCurve,
                   .base = "SketchCurveElement",
                   .attributes = {{.name = kCurveTag, .kind = VekIntegerAttribute}}})

VEK_EXTENSION(VekESketchElement, VekCodeExtension, "SketchElement")
VEK_ANSWERS(VekESketchElement, VekISketchElement)
VEK_ANSWERS(VekESketchElement, VekIMove2D)
VEK_ANSWERS(VekESketchElement, VekIMovePoints2D)
VEK_ANSWERS(VekESketchElement, VekI2DProperties)

VEK_EXTENSION(VekESketchPoint, VekCodeExtension, kSketchPoint)
VEK_ANSWERS(VekESketchPoint, VekI2DWFGeometry)
VEK_ANSWERS(VekESketchPoint, VekI2DPoint)
VEK_ANSWERS(VekESketchPoint, IDMPoint2D)

class VekESketchReference : public VekI2DWFGeometry {
  VEK_COMPONENT(VekESketchReference)
};
VEK_EXTENSION(VekESketchReference, VekCodeExtension, kSketchReference)
VEK_ANSWERS(VekESketchReference, VekI2DWFGeometry)

VEK_EXTENSION(VekESketchCurve, VekCodeExtension, VekNull)
VEK_ANSWERS(VekESketchCurve, VekI2DWFGeometry)
VEK_ANSWERS(VekESketchCurve, VekI2DCurve)
VEK_ANSWERS(VekESketchCurve, IDMCurve2D)
VEK_ANSWERS(VekESketchCurve, VekI2DEquivalentGeometry)
VEK_EXTENSION(VekESketchLine, VekCodeExtension, kSketchLine)
VEK_ANSWERS(VekESketchLine, VekI2DLine)
VEK_ANSWERS(VekESketchLine, IDMLine2D)
VEK_EXTENSION(VekESketchCircle, VekCodeExtension, kSketchCircle)
VEK_ANSWERS(VekESketchCircle, VekI2DCircle)
VEK_ANSWERS(VekESketchCircle, IDMCircle2D)
VEK_EXTENSION(VekESketchPolyline, VekCodeExtension, kSketchPolyline)
VEK_EXTENSION(VekESketchFreeCurve, VekCodeExtension, kSketchCurve)
VEK_ANSWERS(VekESketchFreeCurve, LifeCycleObject)

static VekMathPoint2D PointOf(VekI2DPoint* point) {
  double x = 0, y = 0;
  if (point) point->GetCoordinates(x, y);
  return {x, y};
}

VekGeoFactory_var VekGetGeometryOf(VekBaseUnknown* object) {
  VekISpecObject_var feature = object;
  VekIContainerOfDocument_var container = feature ? feature->GetFeatContainer() : VekIContainer_var();
  return container ? container->GetResultContainer() : VekIContainer_var();
}

// ---- All elements ----

HRESULT VekESketchElement::GetSketch(const IID& iid, void** out) {
  VekISpecObject_var father = VekISpecObject_var(GetImpl(0))->GetFather();
  return father ? father->QueryInterface(iid, out) : E_FAIL;
}

// Of an element that is made of points.
static HRESULT MoveAll(VekBaseUnknown* element, const VekPointMotion& move) {
  const VekFields fields(element);
  const VekRawColldouble values = fields.GetDoubles(kCoordinates);
  return fields.SetDoubles(kCoordinates, VekMovePoints(values, values.Size() / 2, move));
}

HRESULT VekESketchElement::Move(const VekMathTransformation2D& transformation) {
  VekBaseUnknown* element = GetImpl(0);
  VekFields fields(element);
  VekRawColldouble values = fields.GetDoubles(kCoordinates);
  if (VekI2DCircle_var(element) && values.Size() == 5) {
    VekMathPoint2D center = transformation * VekMathPoint2D(values[1], values[2]);
    VekMathVector2D x = transformation * VekMathVector2D(1, 0);
    double turn = std::atan2(x.GetY(), x.GetX());
    return fields.SetDoubles(kCoordinates,
                             {center.GetX(), center.GetY(), values[3], values[4] + turn, values[5] + turn});
  }
  if (auto* free = VekHandle<VekESketchFreeCurve>(element).Get()) {
    VekPCurve_var curve = free->GetCurve();
    VekGeoFactory_var factory = VekGetGeometryOf(element);
    if (!curve || !factory) return E_FAIL;
    VekMathPoint2D origin = transformation * VekMathPoint2D();
    VekMathVector2D x = transformation * VekMathVector2D(1, 0);
    VekMathTransformation turn(std::atan2(x.GetY(), x.GetX()), VekMathPoint(), VekMathDirection(0, 0, 1));
    VekMathTransformation shift(VekMathVector(origin.GetX(), origin.GetY(), 0));
    // A copy takes its place: an undo brings back curves, not where they were.
    constexpr int kCopy = 1;
    VekTransfoManager mover(shift * turn, factory, kCopy);
    mover.Add(curve);
    mover.Run();
    auto* moved = dynamic_cast<VekPCurve*>(mover.ReadImage(curve));
    if (!moved) return E_FAIL;
    free->SetCurve(moved);
    factory->Remove(curve, 1);
    return S_OK;
  }
  return MoveAll(element, [&](const VekMathPoint2D& point) { return transformation * point; });
}

// Curves that are not made of points go with the middle of what is seen of them.
HRESULT VekESketchElement::MovePoints(const VekPointMotion& move) {
  const IDMCurve2D_var curve = GetImpl(0);
  double low[2], high[2];
  if ((VekI2DCircle_var(curve) || VekHandle<VekESketchFreeCurve>(curve)) &&
      SUCCEEDED(curve->GetBoundingBox(low, high))) {
    const VekMathPoint2D middle((low[0] + high[0]) / 2, (low[1] + high[1]) / 2);
    return Move(VekMathTransformation2D(move(middle) - middle));
  }
  return MoveAll(GetImpl(0), move);
}

// ---- Points ----

HRESULT VekESketchPoint::GetCoordinates(double& x, double& y) {
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  if (values.Size() < 2) return E_FAIL;
  x = values[1];
  y = values[2];
  return S_OK;
}
HRESULT VekESketchPoint::GetPointCoordinates(double point[2]) {
  return point ? GetCoordinates(point[0], point[1]) : E_INVALIDARG;
}
void VekESketchPoint::SetCoordinates(double x, double y) {
  VekFields(GetImpl(0)).SetDoubles(kCoordinates, {x, y});
}

// ---- Curves ----

HRESULT VekESketchCurve::GetEndPoints(double start[2], double end[2]) {
  if (!start || !end) return E_INVALIDARG;
  EvalPoint(0, start);
  return EvalPoint(Length(), end);
}
HRESULT VekESketchCurve::GetParamRange(double* start, double* end) {
  if (!start || !end) return E_INVALIDARG;
  *start = 0;
  *end = Length();
  return S_OK;
}
HRESULT VekESketchCurve::EvalPoint(double parameter, double point[2]) {
  return EvalPoints(1, &parameter, point);
}

VekI2DPoint_var VekESketchCurve::EndPoint(bool start) {
  VekI2DPoint_var point = VekFields(GetImpl(0)).GetFeature(start ? kStartPoint : kEndPoint);
  if (point) return point;
  VekMathPoint2D at;
  At(start ? 0 : Length(), &at);
  return CreatePoint(start, at.GetX(), at.GetY());
}

VekI2DPoint_var VekESketchCurve::CreatePoint(bool start, double x, double y) {
  VekI2DWFFactory_var factory = VekISpecObject_var(GetImpl(0))->GetFather();
  VekI2DPoint_var point = factory ? factory->CreatePoint(x, y) : VekI2DPoint_var();
  if (!point) return nullptr;
  VekFields(GetImpl(0)).SetLink(start ? kStartPoint : kEndPoint, point);
  MoveEnd(start, {x, y});
  return point;
}

HRESULT VekESketchCurve::SetStartPoint(VekI2DPoint* point) {
  if (!point) return E_INVALIDARG;
  MoveEnd(true, PointOf(point));
  return VekFields(GetImpl(0)).SetLink(kStartPoint, point);
}

HRESULT VekESketchCurve::GetInterfaceID(IID* id) {
  if (!id) return E_INVALIDARG;
  if (dynamic_cast<IDMLine2D*>(this))
    *id = IDMLine2D::ClassId();
  else if (dynamic_cast<IDMCircle2D*>(this))
    *id = IDMCircle2D::ClassId();
  else
    *id = IDMCurve2D::ClassId();
  return S_OK;
}

// Samples are dense enough for the hundredth of a millimetre on curves that fit a sheet; straight pieces are
// exact.
HRESULT VekESketchCurve::GetBoundingBox(double minimum[2], double maximum[2]) {
  if (!minimum || !maximum) return E_INVALIDARG;
  VekMathBox2D box;
  if (auto* circle = dynamic_cast<IDMCircle2D*>(this)) {
    double center[2], radius = 0;
    circle->GetCenterAndRadius(center, &radius);
    VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
    for (int quarter = static_cast<int>(std::ceil(values[4] / VekPIBY2)); quarter * VekPIBY2 <= values[5];
         ++quarter) {
      double angle = quarter * VekPIBY2;
      box.AddPoint(
          VekMathPoint2D(center[0] + radius * std::cos(angle), center[1] + radius * std::sin(angle)));
    }
  }
  if (dynamic_cast<VekESketchPolyline*>(this)) {
    VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
    for (int i = 1; i + 1 <= values.Size(); i += 2) box.AddPoint(VekMathPoint2D(values[i], values[i + 1]));
  } else {
    constexpr int kSamples = 256;
    double length = Length();
    for (int i = 0; i <= kSamples; ++i) {
      VekMathPoint2D point;
      At(length * i / kSamples, &point);
      box.AddPoint(point);
    }
  }
  minimum[0] = box.GetXMin();
  minimum[1] = box.GetYMin();
  maximum[0] = box.GetXMax();
  maximum[1] = box.GetYMax();
  return S_OK;
}

// The nearest of some samples, then Newton's method on the distance.
double VekESketchCurve::ClosestParameter(const VekMathPoint2D& target) {
  constexpr int kSamples = 64, kSteps = 20;
  double length = Length(), best = 0, bestDistance = VekMathInfinite;
  for (int i = 0; i <= kSamples; ++i) {
    VekMathPoint2D point;
    At(length * i / kSamples, &point);
    double distance = (point - target).Norm();
    if (distance < bestDistance) {
      bestDistance = distance;
      best = length * i / kSamples;
    }
  }
  for (int step = 0; step < kSteps; ++step) {
    VekMathPoint2D point;
    VekMathVector2D tangent, curvature;
    At(best, &point, &tangent, &curvature);
    VekMathVector2D offset = point - target;
    double slope = tangent * tangent + offset * curvature;
    double move = (offset * tangent) / (std::abs(slope) > 1e-9 ? slope : 1);
    double next = std::clamp(best - move, 0.0, length);
    if (std::abs(next - best) < 1e-12) break;
    best = next;
  }
  return best;
}

HRESULT VekESketchCurve::ProjectPoints(int count, const double* points, const void*, double* distances,
                                       double* parameters, int* flags) {
  if (!points || !parameters) return E_INVALIDARG;
  for (int i = 0; i < count; ++i) {
    VekMathPoint2D target(points[2 * i], points[2 * i + 1]), closest;
    parameters[i] = ClosestParameter(target);
    At(parameters[i], &closest);
    if (distances) distances[i] = (closest - target).Norm();
    if (flags) flags[i] = 0;
  }
  return S_OK;
}
HRESULT VekESketchCurve::EvalPoints(int count, const double* parameters, double* points) {
  if (!parameters || !points) return E_INVALIDARG;
  for (int i = 0; i < count; ++i) {
    VekMathPoint2D point;
    At(parameters[i], &point);
    points[2 * i] = point.GetX();
    points[2 * i + 1] = point.GetY();
  }
  return S_OK;
}
HRESULT VekESketchCurve::EvalTangents(int count, const double* parameters, double* tangents) {
  if (!tangents) return E_INVALIDARG;
  return EvalDerivatives(count, parameters, tangents, nullptr, nullptr);
}
HRESULT VekESketchCurve::EvalDerivatives(int count, const double* parameters, double* first, double* second,
                                         double* third) {
  if (!parameters || !first) return E_INVALIDARG;
  for (int i = 0; i < count; ++i) {
    VekMathVector2D d1, d2;
    At(parameters[i], nullptr, &d1, &d2);
    first[2 * i] = d1.GetX();
    first[2 * i + 1] = d1.GetY();
    if (second) {
      second[2 * i] = d2.GetX();
      second[2 * i + 1] = d2.GetY();
    }
    if (third) third[2 * i] = third[2 * i + 1] = 0;
  }
  return S_OK;
}
HRESULT VekESketchCurve::EvalCenterDirections(int count, const double* parameters, double* directions,
                                              double* curvatures) {
  if (!parameters) return E_INVALIDARG;
  for (int i = 0; i < count; ++i) {
    VekMathVector2D curvature;
    At(parameters[i], nullptr, nullptr, &curvature);
    double norm = curvature.Norm();
    if (curvatures) curvatures[i] = norm;
    if (directions) directions[2 * i] = norm > 0 ? curvature.GetX() / norm : 0;
    if (directions) directions[2 * i + 1] = norm > 0 ? curvature.GetY() / norm : 0;
  }
  return S_OK;
}
HRESULT VekESketchCurve::GetParamAtLength(double parameter, double length, double* out) {
  if (!out) return E_INVALIDARG;
  *out = std::clamp(parameter + length, 0.0, Length());
  return S_OK;
}
HRESULT VekESketchCurve::GetLengthBetween(double from, double to, double* length) {
  if (!length) return E_INVALIDARG;
  *length = to - from;
  return S_OK;
}
HRESULT VekESketchCurve::GetDimension(int* dimension) {
  if (!dimension) return E_INVALIDARG;
  *dimension = 2;
  return S_OK;
}
HRESULT VekESketchCurve::GetPeriodicity(double periodAndOrigin[2], int* degenerate) {
  if (!periodAndOrigin || !degenerate) return E_INVALIDARG;
  VekMathPoint2D start, end;
  At(0, &start);
  At(Length(), &end);
  bool closed = dynamic_cast<IDMCircle2D*>(this) && (end - start).Norm() < 1e-9;
  periodAndOrigin[0] = closed ? Length() : 0;
  periodAndOrigin[1] = 0;
  *degenerate = 0;
  return S_OK;
}
HRESULT VekESketchCurve::GetOrientation(int* orientation) {
  if (!orientation) return E_INVALIDARG;
  *orientation = 1;
  return S_OK;
}

HRESULT VekESketchCurve::Get2DEquivalentGeometry(VekGeoFactory* factory, VekGeometry** geometry,
                                                 int* created) {
  if (!factory || !geometry) return E_INVALIDARG;
  VekISketch_var sketch = VekISpecObject_var(GetImpl(0))->GetFather();
  const VekMathPlane plane = VekGetSketchPlane(sketch).value_or(VekMathPlane());
  VekSurface* support =
      factory->CreatePlane(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection());
  if (created) *created = 1;
  return VekGeometry_var(Create(factory, support)).GiveTo(geometry);
}
HRESULT VekESketchCurve::Add2DEquivalentGeometry(VekGeoFactory* factory, VekListPtrVekGeometry& geometry,
                                                 int* created) {
  VekGeometry_var curve;
  HRESULT rc = Get2DEquivalentGeometry(factory, curve.Receive(), created);
  if (SUCCEEDED(rc)) geometry.Append(curve);
  return rc;
}

// ---- Lines ----

void VekESketchLine::Ends(VekMathPoint2D& start, VekMathPoint2D& end) {
  VekFields fields(GetImpl(0));
  VekRawColldouble values = fields.GetDoubles(kCoordinates);
  if (values.Size() < 4) return;
  VekI2DPoint_var first = fields.GetFeature(kStartPoint), last = fields.GetFeature(kEndPoint);
  start = first ? PointOf(first) : VekMathPoint2D(values[1], values[2]);
  end = last ? PointOf(last) : VekMathPoint2D(values[3], values[4]);
}
void VekESketchLine::MoveEnd(bool start, const VekMathPoint2D& to) {
  VekMathPoint2D a, b;
  Ends(a, b);
  (start ? a : b) = to;
  VekFields(GetImpl(0)).SetDoubles(kCoordinates, {a.GetX(), a.GetY(), b.GetX(), b.GetY()});
}
HRESULT VekESketchLine::SetEndPoints(const double start[2], const double end[2]) {
  VekFields fields(GetImpl(0));
  // Points that neighbours share move with the line.
  if (auto* point = VekHandle<VekESketchPoint>(fields.GetFeature(kStartPoint)).Get())
    point->SetCoordinates(start[0], start[1]);
  if (auto* point = VekHandle<VekESketchPoint>(fields.GetFeature(kEndPoint)).Get())
    point->SetCoordinates(end[0], end[1]);
  return fields.SetDoubles(kCoordinates, {start[0], start[1], end[0], end[1]});
}
HRESULT VekESketchLine::SetPointAndDirection(const double point[2], const double direction[2]) {
  const double end[2] = {point[0] + direction[0], point[1] + direction[1]};
  return SetEndPoints(point, end);
}
HRESULT VekESketchLine::GetOriginAndDirection(double origin[2], double direction[2]) {
  if (!origin || !direction) return E_INVALIDARG;
  VekMathPoint2D point;
  VekMathVector2D tangent;
  At(0, &point, &tangent, nullptr);
  origin[0] = point.GetX();
  origin[1] = point.GetY();
  direction[0] = tangent.GetX();
  direction[1] = tangent.GetY();
  return S_OK;
}
double VekESketchLine::Length() {
  VekMathPoint2D start, end;
  Ends(start, end);
  return (end - start).Norm();
}
void VekESketchLine::At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) {
  VekMathPoint2D start, end;
  Ends(start, end);
  double total = (end - start).Norm();
  VekMathVector2D direction = total > 0 ? (end - start) * (1 / total) : VekMathVector2D(1, 0);
  if (point) *point = start + direction * length;
  if (d1) *d1 = direction;
  if (d2) *d2 = {0, 0};
}
VekPCurve* VekESketchLine::Create(VekGeoFactory* factory, VekSurface* support) {
  VekMathPoint2D start, end;
  Ends(start, end);
  return factory->CreatePLine(start, end, support);
}

// ---- Circles ----

HRESULT VekESketchCircle::GetCenterAndRadius(double center[2], double* radius) {
  if (!center || !radius) return E_INVALIDARG;
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  if (values.Size() < 5) return E_FAIL;
  center[0] = values[1];
  center[1] = values[2];
  *radius = values[3];
  return S_OK;
}
double VekESketchCircle::Length() {
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  return values.Size() < 5 ? 0 : std::abs(values[3]) * (values[5] - values[4]);
}
void VekESketchCircle::At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) {
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  if (values.Size() < 5) return;
  double radius = std::abs(values[3]), angle = values[4] + (radius > 0 ? length / radius : 0);
  VekMathVector2D arm(std::cos(angle), std::sin(angle));
  if (point) *point = VekMathPoint2D(values[1], values[2]) + arm * radius;
  if (d1) *d1 = {-arm.GetY(), arm.GetX()};
  if (d2) *d2 = radius > 0 ? arm * (-1 / radius) : VekMathVector2D(0, 0);
}
VekPCurve* VekESketchCircle::Create(VekGeoFactory* factory, VekSurface* support) {
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  return factory->CreatePCircle(VekSurParam(values[1], values[2]), std::abs(values[3]), values[4], values[5],
                                support);
}

// ---- Polylines ----

double VekESketchPolyline::Length() {
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  double length = 0;
  for (int i = 3; i + 1 <= values.Size(); i += 2)
    length += std::hypot(values[i] - values[i - 2], values[i + 1] - values[i - 1]);
  return length;
}
void VekESketchPolyline::At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) {
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  VekMathPoint2D from;
  VekMathVector2D direction(1, 0);
  for (int i = 3; i + 1 <= values.Size(); i += 2) {
    from = {values[i - 2], values[i - 1]};
    VekMathVector2D piece = VekMathPoint2D(values[i], values[i + 1]) - from;
    double norm = piece.Norm();
    if (norm > 0) direction = piece * (1 / norm);
    if (length <= norm || i + 2 > values.Size()) break;
    length -= norm;
  }
  if (point) *point = from + direction * length;
  if (d1) *d1 = direction;
  if (d2) *d2 = {0, 0};
}
VekPCurve* VekESketchPolyline::Create(VekGeoFactory* factory, VekSurface* support) {
  VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
  VekMathSetOfPointsND points(2);
  for (int i = 1; i + 1 <= values.Size(); i += 2) points.AddPoint(&values[i]);
  return factory->CreatePSpline(points, support);
}

// ---- Free curves ----

void VekESketchFreeCurve::SetCurve(VekPCurve* curve) {
  VekFields(GetImpl(0)).SetInteger(kCurveTag, static_cast<int>(curve->GetPersistentTag()));
}
VekPCurve_var VekESketchFreeCurve::GetCurve() {
  VekGeoFactory_var factory = VekGetGeometryOf(GetImpl(0));
  int tag = VekFields(GetImpl(0)).GetInteger(kCurveTag);
  return factory && tag > 0 ? factory->FindObject(tag) : VekGeometry_var();
}
double VekESketchFreeCurve::Length() {
  VekPCurve_var curve = GetCurve();
  if (!curve) return 0;
  VekOwned<VekMassProperties1D> measure(VekPGMCreateMassProperties1D(nullptr, curve));
  return measure ? measure->GetLength() : 0;
}
void VekESketchFreeCurve::At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) {
  VekPCurve_var curve = GetCurve();
  if (!curve) return;
  VekOwned<VekMassProperties1D> measure(VekPGMCreateMassProperties1D(nullptr, curve));
  VekSurParam at;
  VekMathVector2D first, second;
  curve->EvalOnSurface(measure->GetParamAtLength(curve->GetStartParam(), length), &at, &first, &second);
  double speed = first.Norm();
  VekMathVector2D tangent = speed > 0 ? first * (1 / speed) : VekMathVector2D(1, 0);
  if (point) *point = at;
  if (d1) *d1 = tangent;
  // The part of the acceleration across the curve; the rest only changes the speed.
  if (d2)
    *d2 = speed > 0 ? (second - tangent * (second * tangent)) * (1 / (speed * speed)) : VekMathVector2D(0, 0);
}
VekPCurve* VekESketchFreeCurve::Create(VekGeoFactory* factory, VekSurface*) {
  VekPCurve_var curve = GetCurve();
  if (!curve) return nullptr;
  VekCloneManager copier(factory, 100);
  copier.Add(curve);
  copier.Run();
  return dynamic_cast<VekPCurve*>(copier.ReadImage(curve));
}
void VekESketchFreeCurve::remove(int mode) {
  VekPCurve_var curve = GetCurve();
  VekGeoFactory_var factory = VekGetGeometryOf(GetImpl(0));
  if (curve && factory) factory->Remove(curve, 1);
  VekHandle<VekSpecObjectExt>(GetImpl(0))->remove(mode);
}

// Each copy has a curve of its own, or the first one that is deleted would take it from the others. The
// clipboard has no geometry: there the copy holds the original's.
class VekCopiedFreeCurve : public VekIFeatureCopied {
  VEK_COMPONENT(VekCopiedFreeCurve)
 public:
  void CopyFrom(VekISpecObject* source, VekBaseUnknown_Associations&) override {
    VekPCurve_var curve = VekHandle<VekCopiedFreeCurve>(source)->held_;
    if (!curve) curve = VekHandle<VekESketchFreeCurve>(source)->GetCurve();
    const VekGeoFactory_var factory = VekGetGeometryOf(GetImpl(0));
    if (!factory) held_ = curve;
    if (!factory || !curve) return;
    VekCloneManager copier(factory, 100);
    copier.Add(curve);
    copier.Run();
    if (auto* copy = dynamic_cast<VekPCurve*>(copier.ReadImage(curve)))
      VekHandle<VekESketchFreeCurve>(GetImpl(0))->SetCurve(copy);
  }

 private:
  VekPCurve_var held_;
};
VEK_EXTENSION(VekCopiedFreeCurve, VekDataExtension, kSketchCurve)
VEK_ANSWERS(VekCopiedFreeCurve, VekIFeatureCopied)
