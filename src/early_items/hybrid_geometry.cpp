// Lines and points of meshes as the 2D geometry that dimensions and sketches ask for, as measures, and as
// plain elements of their view.
#include "early_items/curve_answers.h"
#include "early_items/isolation.h"
#include "early_items/plain_copies.h"
#include "items/hybrid_item.h"
#include "items/item_style.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/sketch/sketches.h"

// ---- Which item is what: a point has 2 numbers, a segment 4 ----

static int CountNumbers(VekBaseUnknown* item) {
  // A missing feature or a missing attribute counts as 0 numbers, which meets none of the three
  // preconditions below, so such an item is neither point, line nor curve.
  VekISpecObject_var feature = item;
  VekISpecAttribute_var data = feature ? feature->GetAttribute("Data") : VekISpecAttribute_var();
  return data ? data->GetListSize() : 0;
}
// Segments pass this test and the next one, so they answer both as curve and as line. A polyline
// of three points has 6 numbers and is a curve only.
extern "C" int VekPreCondHybridEdgeCurve2D(VekBaseUnknown* item) {
  return CountNumbers(item) > 3;
}
extern "C" int VekPreCondHybridEdgeLine2D(VekBaseUnknown* item) {
  return CountNumbers(item) == 4;
}
// No count passes both this test and the line test. The measures below rely on that when they tell
// points from lines.
extern "C" int VekPreCondHybridEdgePoint2D(VekBaseUnknown* item) {
  return CountNumbers(item) == 2;
}

// Nothing is kept here: the points are read from the item at each call, so an answer cannot be out
// of date.
class VekHybridEdgeIDMPoint2DExt : public IDMPoint2D {
  VEK_COMPONENT(VekHybridEdgeIDMPoint2DExt)
 public:
  HRESULT GetPointCoordinates(double point[2]) override {
    if (!point) return E_INVALIDARG;
    const std::vector<VekMathPoint2D> points = VekGetHybridPoints(GetImpl(0));
    // The precondition counts raw numbers, this check the points made from them. On failure the
    // caller's array is left untouched.
    if (points.size() != 1) return E_FAIL;
    points[0].GetCoord(point[0], point[1]);
    return S_OK;
  }
};
// The precondition is tied to the interface, so asking an item for IDMPoint2D also tells whether
// it is a point.
VEK_EXTENSION(VekHybridEdgeIDMPoint2DExt, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekHybridEdgeIDMPoint2DExt, IDMPoint2D)
VEK_PRECONDITION(VekHybridEdgeIDMPoint2DExt, VekPreCondHybridEdgePoint2D)

class VekHybridEdgeIDMLine2DExt : public IDMLine2D {
  VEK_COMPONENT(VekHybridEdgeIDMLine2DExt)
 public:
  // The direction is a unit vector from the first point to the second: from (1, 2) to (4, 6) the
  // difference is (3, 4) and the direction (0.6, 0.8). The length is lost here; GetLength gets it
  // from the curve instead.
  HRESULT GetOriginAndDirection(double origin[2], double direction[2]) override {
    if (!origin || !direction) return E_INVALIDARG;
    const std::vector<VekMathPoint2D> points = VekGetHybridPoints(GetImpl(0));
    if (points.size() != 2) return E_FAIL;
    points[0].GetCoord(origin[0], origin[1]);
    (points[1] - points[0]).Normalized().GetCoord(direction[0], direction[1]);
    return S_OK;
  }
};
VEK_EXTENSION(VekHybridEdgeIDMLine2DExt, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekHybridEdgeIDMLine2DExt, IDMLine2D)
VEK_PRECONDITION(VekHybridEdgeIDMLine2DExt, VekPreCondHybridEdgeLine2D)

// ---- Segments and polylines ----

class VekHybridEdgeIDMCurve2DExt : public VekPolylineCurve2D {
  VEK_COMPONENT(VekHybridEdgeIDMCurve2DExt)
 public:
  // A segment may be a piece of a round edge: nobody knows its centre.
  HRESULT EvalCenterDirections(int, const double* parameters, double*, double*) override {
    // Neither output is written, whichever code is returned.
    return parameters ? E_NOTIMPL : E_INVALIDARG;
  }

 protected:
  // Read anew after each change of the item, undo included.
  const Polyline& Line() override {
    // The stamps are compared for difference, not for growth, so one that goes back to a lower
    // value also leads to a new reading. A missing item counts as stamp 0.
    VekISpecObject_var item = GetImpl(0);
    const int stamp = item ? item->GetUpdateStamp() : 0;
    if (stamp != stamp_) {
      line_ = Polyline(VekGetHybridPoints(item));
      stamp_ = stamp;
      // Has to happen together with the exchange of the line, so that nothing remembered about the
      // former points is used with the new ones.
      ForgetFoot();
    }
    // A reference to the member: its content changes when a later call finds another stamp.
    return line_;
  }

 private:
  Polyline line_;
  // Differs from the 0 of a missing item, so that the first call fills the line in that case too.
  int stamp_ = -1;
};
VEK_EXTENSION(VekHybridEdgeIDMCurve2DExt, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekHybridEdgeIDMCurve2DExt, IDMCurve2D)
VEK_PRECONDITION(VekHybridEdgeIDMCurve2DExt, VekPreCondHybridEdgeCurve2D)

// ---- As geometry of the modeler, and as a plain element ----

class VekHybridItem2DEquivalentGeometryExt : public VekI2DEquivalentGeometry,
                                             public VekIDrwGeometry,
                                             public VekIIsolate {
  VEK_COMPONENT(VekHybridItem2DEquivalentGeometryExt)
 public:
  // One item may yield several lines, which a single result cannot hold. Add2DEquivalentGeometry
  // returns them in a list.
  HRESULT Get2DEquivalentGeometry(VekGeoFactory*, VekGeometry**, int*) override { return E_NOTIMPL; }
  HRESULT Add2DEquivalentGeometry(VekGeoFactory* factory, VekListPtrVekGeometry& geometry,
                                  int* created) override;
  VekListValVekBaseUnknown_var GetGeometries() override { return {}; }
  HRESULT GetIsolatedGeometry(VekBaseUnknown** element) override;
  HRESULT Isolate(VekListValVekBaseUnknown_var* created = nullptr) override;
};
// No precondition here, so points get these interfaces as well. That is why isolation has to deal
// with them separately.
VEK_EXTENSION(VekHybridItem2DEquivalentGeometryExt, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekHybridItem2DEquivalentGeometryExt, VekI2DEquivalentGeometry)
VEK_ANSWERS(VekHybridItem2DEquivalentGeometryExt, VekIDrwGeometry)
VEK_ANSWERS(VekHybridItem2DEquivalentGeometryExt, VekIIsolate)

// A line for each segment that is long enough to be one.
HRESULT VekHybridItem2DEquivalentGeometryExt::Add2DEquivalentGeometry(VekGeoFactory* factory,
                                                                      VekListPtrVekGeometry& geometry,
                                                                      int* created) {
  // The lines have to be created, so unlike for a generated edge there is no answer without a
  // factory.
  if (!factory) return E_INVALIDARG;
  if (created) *created = 1;
  VekIDrawItem_var item = GetImpl(0);
  if (!item || item->GetShowMode() == VekDrwNotDrawn) return E_FAIL;
  double tolerance = 1.0e-6;
  VekSurface* surface = nullptr;
  if (VekIView_var view = VekGetViewOfItem(GetImpl(0))) {
    // The starting value of 1.0e-6 goes in as an argument and remains in force for an item without
    // a view. The surface likewise stays null unless the view is a sketch.
    tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(1, VekGeneralTolerance, tolerance, view);
    if (VekISketch_var sketch = view) surface = sketch->GetSupportSurface();
  }
  const Polyline line(VekGetHybridPoints(GetImpl(0)));
  HRESULT answer = E_FAIL;
  for (int i = 0; i < line.CountSegments(); ++i) {
    const Polyline::Segment segment = line.GetSegment(i);
    // The limits are positions along the whole line. With a tolerance of 1.0e-6, a segment from 5
    // to 5.0000005 is left out, and the loop goes on with the next.
    if (segment.end - segment.start <= tolerance) continue;
    VekPLine* made = factory->CreatePLine(segment.from, segment.to, surface);
    // One refused line does not spoil the rest. The answer is S_OK as soon as one line exists, so
    // the caller may get fewer lines than there are segments.
    if (!made) continue;
    geometry.Append(made);
    answer = S_OK;
  }
  return answer;
}

// What is a single point is no line to copy, but it has to stay in the view.
static VekBaseUnknown_var CreatePlainPoint(const VekBaseUnknown_var& item, const VekIView_var& view) {
  const std::vector<VekMathPoint2D> points = VekGetHybridPoints(item);
  const VekI2DWFFactory_var factory = view;
  if (points.size() != 1 || !factory) return nullptr;
  const VekBaseUnknown_var made = factory->CreatePoint(points[0].GetX(), points[0].GetY());
  // Copies what is set for the point and for the object as a whole. If no point was made this does
  // nothing, and the null goes back to the caller as a failure.
  CopyGraphicProperties(item, made, {VekGeomPoints, VekGeomObject});
  return made;
}

// The copy is made before the item is taken out, because the copy reads its points and properties
// from the item. Lines are tried first; a single point comes second.
HRESULT VekHybridItem2DEquivalentGeometryExt::GetIsolatedGeometry(VekBaseUnknown** element) {
  if (!element) return E_INVALIDARG;
  const VekBaseUnknown_var item = GetImpl(0);
  const VekIView_var view = VekGetViewOfItem(item);
  if (!view) return E_UNEXPECTED;
  VekBaseUnknown_var made = CopyVisPropertiesForHybridItem(item, view);
  if (!made) made = CreatePlainPoint(item, view);
  if (!made) return E_FAIL;  // the item stays
  ReplaceInView(item);
  return made.GiveTo(element);
}
// The list gets the new element only on success. Without a list the isolation is carried out all
// the same.
HRESULT VekHybridItem2DEquivalentGeometryExt::Isolate(VekListValVekBaseUnknown_var* created) {
  VekBaseUnknown_var made;
  const HRESULT answer = GetIsolatedGeometry(made.Receive());
  if (SUCCEEDED(answer) && created) created->Append(made);
  return answer;
}

// ---- Measures in space ----

class VekHybridItem_Measurable_Impl : public VekIMeasurableLine, public VekIMeasurablePoint {
  VEK_COMPONENT(VekHybridItem_Measurable_Impl)
 public:
  // The general curve is the default, which the two tests overrule: 6 numbers give a curve, 4 a
  // line, 2 a point. The tests exclude each other, so their order does not matter.
  HRESULT GetMeasurableInterface(VekUnicodeString* className) override {
    if (!className) return E_INVALIDARG;
    *className = VekIMeasurableCurve::ClassName();
    if (IsLine()) *className = VekIMeasurableLine::ClassName();
    if (IsPoint()) *className = VekIMeasurablePoint::ClassName();
    return S_OK;
  }
  HRESULT GetGeometryType(int* type) override {
    if (!type) return E_INVALIDARG;
    *type = 8;
    // The same choice as in GetMeasurableInterface. Keep the two in step, or the type will
    // contradict the class name.
    if (IsLine()) *type = 10;
    if (IsPoint()) *type = 11;
    return S_OK;
  }
  HRESULT Reserved3(VekUnicodeString* className) override { return GetMeasurableInterface(className); }
  HRESULT Reserved4(int* value) override { return PutZero(value); }
  HRESULT Reserved5(int* value) override { return PutZero(value); }
  HRESULT Reserved6(const void*, void** out) override {
    // The output is cleared although the call fails, so that the caller does not read a stray
    // pointer.
    if (out) *out = nullptr;
    return E_FAIL;
  }
  HRESULT GetAxisSystem(VekMathAxis* axis) override {
    if (!axis) return E_INVALIDARG;
    *axis = VekMathAxis();
    return S_OK;
  }
  HRESULT Reserved8() override { return E_FAIL; }
  HRESULT Reserved9() override { return E_FAIL; }
  HRESULT Reserved10() override { return E_FAIL; }
  HRESULT Reserved13() override { return E_FAIL; }

  // The end of the parameter range serves as the length and its start is dropped. This needs a
  // parameter that runs from 0 by distance along the line. A point has no IDMCurve2D and fails.
  HRESULT GetLength(double* length) override {
    IDMCurve2D_var curve = GetImpl(0);
    double start = 0;
    return curve ? curve->GetParamRange(&start, length) : E_FAIL;
  }
  HRESULT GetPoints(VekMathPoint* start, VekMathPoint* middle, VekMathPoint* end) override {
    if (!start || !middle || !end) return E_INVALIDARG;
    IDMCurve2D_var curve = GetImpl(0);
    double range[2], points[6];
    if (!curve || FAILED(curve->GetParamRange(&range[0], &range[1]))) return E_FAIL;
    // The middle is halfway in the parameter: a range from 0 to 10 is evaluated at 0, 5 and 10. On
    // a polyline it need not lie halfway between the end points.
    const double parameters[] = {range[0], (range[0] + range[1]) / 2, range[1]};
    curve->EvalPoints(3, parameters, points);
    // EvalPoints fills x and y in turn, so each output takes two numbers.
    const double* next = points;
    for (VekMathPoint* out : {start, middle, end}) {
      ToSpace(VekMathPoint2D(next[0], next[1]), *out);
      next += 2;
    }
    return S_OK;
  }
  HRESULT GetOrigin(VekMathPoint* origin) override { return GetLine(origin, nullptr); }
  HRESULT GetDirection(VekMathVector* direction) override { return GetLine(nullptr, direction); }
  HRESULT GetPoint(VekMathPoint* point) override {
    IDMPoint2D_var inView = GetImpl(0);
    double xy[2];
    if (!point) return E_INVALIDARG;
    if (!inView || FAILED(inView->GetPointCoordinates(xy))) return E_FAIL;
    return ToSpace(VekMathPoint2D(xy[0], xy[1]), *point);
  }

 private:
  // Asking for the interface runs the preconditions above, so the rule for what is a line stands
  // in one place.
  bool IsLine() { return IDMLine2D_var(GetImpl(0)) != nullptr; }
  bool IsPoint() { return IDMPoint2D_var(GetImpl(0)) != nullptr; }
  static HRESULT PutZero(int* value) {
    if (!value) return E_INVALIDARG;
    *value = 0;
    return S_OK;
  }
  // Serves positions and directions alike: the argument types select the conversion.
  template <class InView, class InSpace>
  HRESULT ToSpace(const InView& from, InSpace& to) {
    VekIView_var view = VekGetViewOfItem(GetImpl(0));
    return view && SUCCEEDED(VekDftGenCoordConvertor(view).ViewToSpace(from, to)) ? S_OK : E_FAIL;
  }
  HRESULT GetLine(VekMathPoint* origin, VekMathVector* direction) {
    IDMLine2D_var line = GetImpl(0);
    double point[2], along[2];
    if (!origin && !direction) return E_INVALIDARG;
    if (!line || FAILED(line->GetOriginAndDirection(point, along))) return E_FAIL;
    // One output per call: if both were given, only the origin would be filled.
    return origin ? ToSpace(VekMathPoint2D(point[0], point[1]), *origin)
                  : ToSpace(VekMathVector2D(along[0], along[1]), *direction);
  }
};
// Registered without a precondition, so a point also answers to VekIMeasurableLine. GetOrigin and
// GetDirection then fail, as the item has no IDMLine2D.
VEK_EXTENSION(VekHybridItem_Measurable_Impl, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekHybridItem_Measurable_Impl, VekIMeasurable)
VEK_ANSWERS(VekHybridItem_Measurable_Impl, VekIMeasurableCurve)
VEK_ANSWERS(VekHybridItem_Measurable_Impl, VekIMeasurableLine)
VEK_ANSWERS(VekHybridItem_Measurable_Impl, VekIMeasurablePoint)
