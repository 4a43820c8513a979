// The elements of sketches: features of the sketch, whose geometry stands in their attributes.
#pragma once

#include "platform/geometry/curves_surfaces.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/point_motion.h"
#include "platform/sketch/sketches.h"

// Feature types, and the attribute that holds coordinates.
inline constexpr char kSketchPoint[] = "SketchPoint";    // x, y
inline constexpr char kSketchLine[] = "SketchLine";      // x, y of both ends
inline constexpr char kSketchCircle[] = "SketchCircle";  // center, radius, start and end angle
inline constexpr char kSketchPolyline[] = "SketchPolyline";
inline constexpr char kSketchCurve[] = "SketchCurve";  // any other curve, kept in the document's geometry
inline constexpr char kSketchReference[] =
    "SketchReference";  // a line to tie others to; no part of the profile
inline constexpr char kCoordinates[] = "Coordinates";
inline constexpr char kSource[] = "Source";  // the imported geometry that a reference stands for

// What all elements answer.
class VekESketchElement : public VekISketchElement,
                          public VekIMove2D,
                          public VekIMovePoints2D,
                          public VekI2DProperties {
  VEK_COMPONENT(VekESketchElement)
 public:
  HRESULT GetSketch(const IID& iid, void** out) override;
  HRESULT Move(const VekMathTransformation2D& transformation) override;
  HRESULT MovePoints(const VekPointMotion& move) override;
  HRESULT Reserved1() override { return E_NOTIMPL; }
  HRESULT Reserved2() override { return E_NOTIMPL; }
  HRESULT ResetProperties(VekBaseUnknown* = nullptr) override { return S_OK; }
};

class VekESketchPoint : public VekI2DPoint, public IDMPoint2D {
  VEK_COMPONENT(VekESketchPoint)
 public:
  HRESULT GetCoordinates(double& x, double& y) override;
  HRESULT GetPointCoordinates(double point[2]) override;
  void SetCoordinates(double x, double y);
};

// A curve by its length: derived classes say how long it is and what it is like at a length from its start.
class VekESketchCurve : public virtual VekI2DCurve, public IDMCurve2D, public VekI2DEquivalentGeometry {
  VEK_COMPONENT(VekESketchCurve)
 public:
  // Point, and the derivatives by length. Outputs may be null.
  virtual void At(double length, VekMathPoint2D* point, VekMathVector2D* d1 = nullptr,
                  VekMathVector2D* d2 = nullptr) = 0;
  virtual double Length() = 0;
  // Its end was moved to a point that it shares. Curves other than lines keep their shape.
  virtual void MoveEnd(bool start, const VekMathPoint2D& to) {}

  HRESULT GetEndPoints(double start[2], double end[2]) override;
  HRESULT GetParamRange(double* start, double* end) override;
  HRESULT EvalPoint(double parameter, double point[2]) override;
  VekI2DPoint_var GetStartPoint() override { return EndPoint(true); }
  VekI2DPoint_var GetEndPoint() override { return EndPoint(false); }
  VekI2DPoint_var CreateStartPoint(double x, double y) override { return CreatePoint(true, x, y); }
  VekI2DPoint_var CreateEndPoint(double x, double y) override { return CreatePoint(false, x, y); }
  HRESULT SetStartPoint(VekI2DPoint* point) override;

  HRESULT GetInterfaceID(IID* id) override;
  HRESULT GetBoundingBox(double minimum[2], double maximum[2]) override;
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
  HRESULT GetDimension(int* dimension) override;
  HRESULT GetPeriodicity(double periodAndOrigin[2], int* degenerate) override;
  HRESULT GetOrientation(int* orientation) override;

  HRESULT Get2DEquivalentGeometry(VekGeoFactory* factory, VekGeometry** geometry, int* created) override;
  HRESULT Add2DEquivalentGeometry(VekGeoFactory* factory, VekListPtrVekGeometry& geometry,
                                  int* created) override;

 protected:
  // A new curve on the support.
  virtual VekPCurve* Create(VekGeoFactory* factory, VekSurface* support) = 0;

 private:
  VekI2DPoint_var EndPoint(bool start);
  VekI2DPoint_var CreatePoint(bool start, double x, double y);
  double ClosestParameter(const VekMathPoint2D& point);
};

class VekESketchLine : public VekI2DLine, public VekESketchCurve, public IDMLine2D {
  VEK_COMPONENT(VekESketchLine, VekESketchCurve)
 public:
  HRESULT SetEndPoints(const double start[2], const double end[2]) override;
  HRESULT SetPointAndDirection(const double point[2], const double direction[2]) override;
  HRESULT GetOriginAndDirection(double origin[2], double direction[2]) override;
  void At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) override;
  double Length() override;
  void MoveEnd(bool start, const VekMathPoint2D& to) override;

 protected:
  VekPCurve* Create(VekGeoFactory* factory, VekSurface* support) override;

 private:
  void Ends(VekMathPoint2D& start, VekMathPoint2D& end);
};

class VekESketchCircle : public VekI2DCircle, public VekESketchCurve, public IDMCircle2D {
  VEK_COMPONENT(VekESketchCircle, VekESketchCurve)
 public:
  HRESULT GetCenterAndRadius(double center[2], double* radius) override;
  void At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) override;
  double Length() override;

 protected:
  VekPCurve* Create(VekGeoFactory* factory, VekSurface* support) override;
};

class VekESketchPolyline : public VekESketchCurve {
  VEK_COMPONENT(VekESketchPolyline, VekESketchCurve)
 public:
  void At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) override;
  double Length() override;

 protected:
  VekPCurve* Create(VekGeoFactory* factory, VekSurface* support) override;
};

// Ellipses and free-form curves.
class VekESketchFreeCurve : public VekESketchCurve, public LifeCycleObject {
  VEK_COMPONENT(VekESketchFreeCurve, VekESketchCurve)
 public:
  void SetCurve(VekPCurve* curve);
  VekPCurve_var GetCurve();
  void At(double length, VekMathPoint2D* point, VekMathVector2D* d1, VekMathVector2D* d2) override;
  double Length() override;
  void remove(int mode = 0) override;

 protected:
  VekPCurve* Create(VekGeoFactory* factory, VekSurface* support) override;
};

// The geometry of the document that a feature belongs to; null when it has none.
VekGeoFactory_var VekGetGeometryOf(VekBaseUnknown* feature);
