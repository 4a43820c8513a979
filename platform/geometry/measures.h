// Points along curves, distances, lengths and intersections, and which faces meet.
//
// Operators are released by whoever made them; `VekOwned` does that. One that cannot be made is null.
#pragma once

#include "platform/geometry/topology.h"

class VekCurveTessellator : public VekZulRefCounted {
 public:
  virtual void Run() = 0;
  // In order, both ends included; the caller deletes the array.
  virtual void GetPoints(VekMathPoint*& points, int& count) = 0;
};
// `sag`: the farthest that a chord may be off the curve; `angle`: the most that neighbouring chords may turn.
VekCurveTessellator* VekZulCreateCurveTessellator(VekCurve* curve, const VekCrvLimits& limits, double sag,
                                                  double angle = VekPI / 4);
VekCurveTessellator* VekZulCreateCurveTessellator(VekCurve* curve, const VekCrvParam& start,
                                                  const VekCrvParam& end, double sag,
                                                  double angle = VekPI / 4);

// From a point to a curve within its limits, ends included.
class VekDistanceMin : public VekZulRefCounted {
 public:
  virtual void Run() = 0;
  virtual double GetDistance() = 0;
  virtual VekCrvParam GetCurveParam() = 0;  // of the closest point
};
VekDistanceMin* VekZulCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekMathPoint& point, VekCurve* curve);

class VekMassProperties1D : public VekZulRefCounted {
 public:
  virtual double GetLength() = 0;
  // Below 0 when `to` lies before `from`.
  virtual double GetLength(const VekCrvParam& from, const VekCrvParam& to) = 0;
  virtual VekCrvParam GetParamAtLength(const VekCrvParam& from, double length) = 0;
};
VekMassProperties1D* VekPGMCreateMassProperties1D(VekSoftwareConfiguration* configuration, VekCurve* curve);
VekMassProperties1D* VekPGMDynCreateMassProperties1D(VekGeoFactory* factory, VekCurve* curve);

// Where vertices, points and faces lie, also those of other factories.
class VekTopMathEvalToolKit {
 public:
  HRESULT Evaluate(VekGeometry* vertexOrPoint, VekMathPoint& point);
  // A point inside the face, and the face's normal there.
  HRESULT Evaluate(VekFace* face, VekMathPoint& point, VekMathVector& normal);
};
VekTopMathEvalToolKit* VekPGMCreateTopMathEvalToolKit(VekGeoFactory* factory);

class VekSurfaceIntersection : public VekZulRefCounted {
 public:
  virtual void Run() = 0;
  virtual int GetNbCurves() = 0;
  virtual VekCurve* GetCurve(int position) = 0;  // from 1; a new curve in the factory
};
VekSurfaceIntersection* VekPGMCreateIntersection(VekGeoFactory* factory,
                                                 VekSoftwareConfiguration* configuration, VekSurface* a,
                                                 VekSurface* b, int skill = 1);

// Points in ascending order on the second curve.
class VekPCurveIntersection : public VekZulRefCounted {
 public:
  virtual void Run() = 0;
  virtual int GetNbPoints() = 0;
  virtual bool GetPointOnCurve2(int position, VekCrvParam& parameter) = 0;  // from 1; false past the end
};
VekPCurveIntersection* VekPGMCreateIntersectionPCrvPCrv(VekGeoFactory* factory,
                                                        VekSoftwareConfiguration* configuration,
                                                        VekPCurve* first, VekPCurve* second);

// Those that share an edge with the face in its body.
VekListPtrVekFace ListFacesBeside(VekFace* face);
// The one behind its edge; null at a free edge, or where several are.
VekFace* FindFaceBehind(VekFace* face, VekEdge* edge);
// The one that the face runs on into at its edge; null at a sharp edge.
VekFace* FindContinuation(VekFace* face, VekEdge* edge);

// Of the body where the placement puts it: the box of a turned box would be too large.
VekMathBox VekMeasureInPlace(VekBody& body, const VekMathTransformation& placement);
