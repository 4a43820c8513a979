// 2D geometry as dimensions, sketches and measures see it. Points and vectors are double[2] in the frame of
// the sketch or view, in millimetres; the parameter of a curve is the length along it from its start.
#pragma once

#include "platform/runtime/lists.h"

class VekMathAxis;
class VekMathPoint;
class VekMathVector;
VEK_HANDLES(VekGeoFactory);
VEK_HANDLES(VekGeometry);

// Any 2D curve. Arrays belong to the caller; outputs that a comment calls optional may be null.
class IDMCurve2D : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(IDMCurve2D)
  // The most special of the IDM… interfaces that fits the curve.
  virtual HRESULT GetInterfaceID(IID* id) = 0;
  virtual HRESULT GetBoundingBox(double minimum[2], double maximum[2]) = 0;
  virtual HRESULT GetEndPoints(double start[2], double end[2]) = 0;
  virtual HRESULT GetParamRange(double* start, double* end) = 0;
  // Distances and flags are optional.
  virtual HRESULT ProjectPoints(int count, const double* points, const void* unread, double* distances,
                                double* parameters, int* flags) = 0;
  virtual HRESULT EvalPoints(int count, const double* parameters, double* points) = 0;
  virtual HRESULT EvalTangents(int count, const double* parameters, double* tangents) = 0;
  // Directions to the centre of curvature; both outputs are optional.
  virtual HRESULT EvalCenterDirections(int count, const double* parameters, double* directions,
                                       double* curvatures) = 0;
  virtual HRESULT EvalDerivatives(int count, const double* parameters, double* first, double* second,
                                  double* third) = 0;
  virtual HRESULT GetParamAtLength(double parameter, double length, double* out) = 0;
  virtual HRESULT GetLengthBetween(double from, double to, double* length) = 0;
  virtual HRESULT GetDimension(int* dimension) = 0;
  virtual HRESULT GetPeriodicity(double periodAndOrigin[2], int* degenerate) = 0;
  virtual HRESULT GetOrientation(int* orientation) = 0;
};
VEK_HANDLES(IDMCurve2D);

class IDMLine2D : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(IDMLine2D)
  virtual HRESULT GetOriginAndDirection(double origin[2], double direction[2]) = 0;
};
VEK_HANDLES(IDMLine2D);

// A full circle or an arc.
class IDMCircle2D : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(IDMCircle2D)
  virtual HRESULT GetCenterAndRadius(double center[2], double* radius) = 0;
};
VEK_HANDLES(IDMCircle2D);

class IDMEllipse2D : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(IDMEllipse2D)
  // The major axis is as long as the major radius; the ratio is the minor radius divided by it.
  virtual HRESULT GetCenterAxisAndRatio(double center[2], double majorAxis[2], double* ratio) = 0;
};
VEK_HANDLES(IDMEllipse2D);

class IDMPoint2D : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(IDMPoint2D)
  virtual HRESULT GetPointCoordinates(double point[2]) = 0;
};
VEK_HANDLES(IDMPoint2D);

// The element as curves of the geometric modeler.
class VekI2DEquivalentGeometry : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DEquivalentGeometry)
  // A copy in the factory, or without one the element's own curve; with a reference. `created` tells that it
  // is new, so the caller removes it.
  virtual HRESULT Get2DEquivalentGeometry(VekGeoFactory* factory, VekGeometry** geometry, int* created) = 0;
  // The same, appended to the list without reference.
  virtual HRESULT Add2DEquivalentGeometry(VekGeoFactory* factory, VekListPtrVekGeometry& geometry,
                                          int* created) = 0;
};
VEK_HANDLES(VekI2DEquivalentGeometry);

// Measures of an element. Operations without a name are never asked by name.
class VekIMeasurable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMeasurable)
  virtual HRESULT GetMeasurableInterface(VekUnicodeString* className) = 0;
  // 8 curve, 10 line, 11 point.
  virtual HRESULT GetGeometryType(int* type) = 0;
  virtual HRESULT Reserved3(VekUnicodeString* className) = 0;
  virtual HRESULT Reserved4(int* value) = 0;
  virtual HRESULT Reserved5(int* value) = 0;
  virtual HRESULT Reserved6(const void* argument, void** out) = 0;
  virtual HRESULT GetAxisSystem(VekMathAxis* axis) = 0;
  virtual HRESULT Reserved8() = 0;
  virtual HRESULT Reserved9() = 0;
  virtual HRESULT Reserved10() = 0;
};
VEK_HANDLES(VekIMeasurable);

class VekIMeasurableCurve : public virtual VekIMeasurable {
  VEK_DECLARE_INTERFACE(VekIMeasurableCurve)
  virtual HRESULT GetLength(double* length) = 0;
  virtual HRESULT GetPoints(VekMathPoint* start, VekMathPoint* middle, VekMathPoint* end) = 0;
  virtual HRESULT Reserved13() = 0;
};
VEK_HANDLES(VekIMeasurableCurve);

class VekIMeasurableLine : public virtual VekIMeasurableCurve {
  VEK_DECLARE_INTERFACE(VekIMeasurableLine)
  virtual HRESULT GetOrigin(VekMathPoint* origin) = 0;
  virtual HRESULT GetDirection(VekMathVector* direction) = 0;
};
VEK_HANDLES(VekIMeasurableLine);

class VekIMeasurablePoint : public virtual VekIMeasurable {
  VEK_DECLARE_INTERFACE(VekIMeasurablePoint)
  virtual HRESULT GetPoint(VekMathPoint* point) = 0;
};
VEK_HANDLES(VekIMeasurablePoint);

// Any element of a sketch.
class VekI2DWFGeometry : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DWFGeometry)
};
VEK_HANDLES(VekI2DWFGeometry);

class VekI2DPoint : public virtual VekI2DWFGeometry {
  VEK_DECLARE_INTERFACE(VekI2DPoint)
  virtual HRESULT GetCoordinates(double& x, double& y) = 0;
};
VEK_HANDLES(VekI2DPoint);

class VekI2DCurve : public virtual VekI2DWFGeometry {
  VEK_DECLARE_INTERFACE(VekI2DCurve)
  virtual HRESULT GetEndPoints(double start[2], double end[2]) = 0;
  virtual HRESULT GetParamRange(double* start, double* end) = 0;
  virtual HRESULT EvalPoint(double parameter, double point[2]) = 0;
  // The ends as elements that neighbours can share; made when they are missing. The curve follows its points.
  virtual VekI2DPoint_var GetStartPoint() = 0;
  virtual VekI2DPoint_var GetEndPoint() = 0;
  virtual VekI2DPoint_var CreateStartPoint(double x, double y) = 0;
  virtual VekI2DPoint_var CreateEndPoint(double x, double y) = 0;
  // The neighbour's point becomes this curve's start.
  virtual HRESULT SetStartPoint(VekI2DPoint* point) = 0;
};
VEK_HANDLES(VekI2DCurve);

class VekI2DLine : public virtual VekI2DCurve {
  VEK_DECLARE_INTERFACE(VekI2DLine)
  virtual HRESULT SetEndPoints(const double start[2], const double end[2]) = 0;
  // The start, and the vector from there to the end.
  virtual HRESULT SetPointAndDirection(const double point[2], const double direction[2]) = 0;
};
VEK_HANDLES(VekI2DLine);

// A full circle or an arc.
class VekI2DCircle : public virtual VekI2DCurve {
  VEK_DECLARE_INTERFACE(VekI2DCircle)
  virtual HRESULT GetCenterAndRadius(double center[2], double* radius) = 0;
};
VEK_HANDLES(VekI2DCircle);

// Asked for, and answered by nothing here: a direction in a sketch, a 2D detail.
class VekI2DDirection : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DDirection)
};
VEK_HANDLES(VekI2DDirection);
class VekI2DDetail : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DDetail)
};
VEK_HANDLES(VekI2DDetail);

// Marks output elements; a line that answers it gives no profile point.
class VekI2DOutParameters : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DOutParameters)
};
VEK_HANDLES(VekI2DOutParameters);
