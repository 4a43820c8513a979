#include "platform/geometry/measures.h"

#include <BRep_Tool.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <GCPnts_TangentialDeflection.hxx>
#include <GeomAPI_IntSS.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <algorithm>

#include "platform/geometry/kernel.h"

using vek::kernel::FromKernel;
using vek::kernel::SpaceCurve;
using vek::kernel::ToKernel;

namespace {

double TurnOf(const SpaceCurve& curve) {
  return curve.curve->IsPeriodic() ? curve.curve->Period() * curve.scale : 0;
}

class Tessellator : public VekCurveTessellator {
 public:
  Tessellator(VekCurve* curve, const VekCrvLimits& limits, double sag, double angle)
      : curve_(vek::kernel::CurveInSpace(curve)), limits_(limits), sag_(sag), angle_(angle) {}
  void Run() override {
    vek::kernel::Run("The curve could not be divided into chords.", [&] {
      double first = limits_.GetStart() / curve_.scale, last = limits_.GetEnd() / curve_.scale;
      bool isReversed = first > last;
      if (isReversed) std::swap(first, last);
      GCPnts_TangentialDeflection chords(GeomAdaptor_Curve(curve_.curve), first, last, angle_, sag_);
      for (int i = 1; i <= chords.NbPoints(); ++i) points_.push_back(FromKernel(chords.Value(i)));
      if (isReversed) std::reverse(points_.begin(), points_.end());
    });
  }
  void GetPoints(VekMathPoint*& points, int& count) override {
    count = static_cast<int>(points_.size());
    points = new VekMathPoint[count];
    std::copy(points_.begin(), points_.end(), points);
  }

 private:
  SpaceCurve curve_;
  VekCrvLimits limits_;
  double sag_, angle_;
  std::vector<VekMathPoint> points_;
};

class DistanceMin : public VekDistanceMin {
 public:
  DistanceMin(const VekMathPoint& point, VekCurve* curve)
      : point_(ToKernel(point)), curve_(vek::kernel::CurveInSpace(curve)) {}
  void Run() override {
    vek::kernel::Run("The closest point of the curve could not be found.", [&] {
      distance_ = VekGeoInfinite;
      auto take = [&](double parameter, double distance) {
        if (distance >= distance_) return;
        parameter_ = parameter;
        distance_ = distance;
      };
      for (double end : {curve_.first, curve_.last}) take(end, point_.Distance(curve_.curve->Value(end)));
      GeomAPI_ProjectPointOnCurve feet(point_, curve_.curve, curve_.first, curve_.last);
      for (int i = 1; i <= feet.NbPoints(); ++i) take(feet.Parameter(i), feet.Distance(i));
    });
  }
  double GetDistance() override { return distance_; }
  VekCrvParam GetCurveParam() override { return {parameter_ * curve_.scale, TurnOf(curve_)}; }

 private:
  gp_Pnt point_;
  SpaceCurve curve_;
  double parameter_ = 0, distance_ = 0;
};

class MassProperties : public VekMassProperties1D {
 public:
  explicit MassProperties(VekCurve* curve)
      : curve_(vek::kernel::CurveInSpace(curve)), adaptor_(curve_.curve) {}
  double GetLength() override { return GetLength(curve_.first * curve_.scale, curve_.last * curve_.scale); }
  double GetLength(const VekCrvParam& from, const VekCrvParam& to) override {
    if (HasArcLength()) return to - from;
    double first = from / curve_.scale, last = to / curve_.scale;
    if (first == last) return 0;
    return vek::kernel::Run("The length of the curve could not be found.", [&] {
      double length =
          GCPnts_AbscissaPoint::Length(adaptor_, std::min(first, last), std::max(first, last), 1.0e-7);
      return first < last ? length : -length;
    });
  }
  VekCrvParam GetParamAtLength(const VekCrvParam& from, double length) override {
    double turn = TurnOf(curve_);
    if (HasArcLength()) return {from + length, turn};
    return vek::kernel::Run("The curve has no point at this length.", [&]() -> VekCrvParam {
      GCPnts_AbscissaPoint found(adaptor_, length, from / curve_.scale, 1.0e-7);
      if (!found.IsDone()) throw Standard_Failure();
      // The search measures more coarsely than GetLength.
      double parameter = found.Parameter(), missing = length - GetLength(from, parameter * curve_.scale);
      if (double speed = adaptor_.DN(parameter, 1).Magnitude(); speed > 0) parameter += missing / speed;
      return {parameter * curve_.scale, turn};
    });
  }

 private:
  bool HasArcLength() const {
    return adaptor_.GetType() == GeomAbs_Line || adaptor_.GetType() == GeomAbs_Circle;
  }
  SpaceCurve curve_;
  GeomAdaptor_Curve adaptor_;
};

class SurfaceCrossing : public VekSurfaceIntersection {
 public:
  SurfaceCrossing(VekGeoFactory* factory, VekSurface* a, VekSurface* b)
      : factory_(factory), surfaces_{Limited(a), Limited(b)} {}
  void Run() override {
    vek::kernel::Run("The surfaces could not be intersected.", [&] {
      GeomAPI_IntSS crossing(surfaces_[0], surfaces_[1], 1.0e-6);
      if (!crossing.IsDone()) return;
      for (int i = 1; i <= crossing.NbLines(); ++i) {
        Handle(Geom_Curve) line = crossing.Line(i);
        curves_.emplace_back(
            vek::kernel::CreateCurve(factory_, line, line->FirstParameter(), line->LastParameter()));
      }
    });
  }
  int GetNbCurves() override { return static_cast<int>(curves_.size()); }
  VekCurve* GetCurve(int position) override {
    return position >= 1 && position <= GetNbCurves() ? curves_[position - 1].Get() : nullptr;
  }

 private:
  // The surface of a face is taken as far as the face reaches, and a little beyond its edges.
  static Handle(Geom_Surface) Limited(VekSurface* surface) {
    Handle(Geom_Surface) whole = vek::kernel::SurfaceOf(surface);
    VekSurLimits limits;
    surface->GetLimits(limits);
    double umin, umax, vmin, vmax;
    whole->Bounds(umin, umax, vmin, vmax);
    double margin = 1.0e-3;
    double u1 = std::max(umin, limits.GetLow().GetU() - margin),
           u2 = std::min(umax, limits.GetHigh().GetU() + margin);
    double v1 = std::max(vmin, limits.GetLow().GetV() - margin),
           v2 = std::min(vmax, limits.GetHigh().GetV() + margin);
    bool isFinite =
        std::max({std::abs(u1), std::abs(u2), std::abs(v1), std::abs(v2)}) < 0.999 * VekGeoInfinite;
    return isFinite && u1 < u2 && v1 < v2 ? new Geom_RectangularTrimmedSurface(whole, u1, u2, v1, v2) : whole;
  }
  VekGeoFactory_var factory_;
  Handle(Geom_Surface) surfaces_[2];
  std::vector<VekCurve_var> curves_;
};

class PCurveCrossing : public VekPCurveIntersection {
 public:
  PCurveCrossing(VekPCurve* first, VekPCurve* second)
      : first_(vek::kernel::CurveOnSurface(first)), second_(vek::kernel::CurveOnSurface(second)) {}
  void Run() override {
    vek::kernel::Run("The curves could not be intersected.", [&] {
      for (const vek::kernel::Crossing& crossing : vek::kernel::FindCrossings(first_, second_, 1.0e-6))
        if (!crossing.endsCommonStretch) parameters_.push_back(crossing.second * second_.scale);
      std::sort(parameters_.begin(), parameters_.end());
    });
  }
  int GetNbPoints() override { return static_cast<int>(parameters_.size()); }
  bool GetPointOnCurve2(int position, VekCrvParam& parameter) override {
    if (position < 1 || position > GetNbPoints()) return false;
    double turn = second_.curve->IsPeriodic() ? second_.curve->Period() * second_.scale : 0;
    parameter = {parameters_[position - 1], turn};
    return true;
  }

 private:
  vek::kernel::SurfaceCurve first_, second_;
  std::vector<double> parameters_;
};

}  // namespace

VekCurveTessellator* VekZulCreateCurveTessellator(VekCurve* curve, const VekCrvLimits& limits, double sag,
                                                  double angle) {
  return curve && sag > 0 ? new Tessellator(curve, limits, sag, angle) : nullptr;
}
VekCurveTessellator* VekZulCreateCurveTessellator(VekCurve* curve, const VekCrvParam& start,
                                                  const VekCrvParam& end, double sag, double angle) {
  return VekZulCreateCurveTessellator(curve, VekCrvLimits(start, end), sag, angle);
}

VekDistanceMin* VekZulCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint& point,
                                        VekCurve* curve) {
  return curve ? new DistanceMin(point, curve) : nullptr;
}

VekMassProperties1D* VekPGMCreateMassProperties1D(VekSoftwareConfiguration*, VekCurve* curve) {
  return curve ? new MassProperties(curve) : nullptr;
}
VekMassProperties1D* VekPGMDynCreateMassProperties1D(VekGeoFactory*, VekCurve* curve) {
  return curve ? new MassProperties(curve) : nullptr;
}

VekTopMathEvalToolKit* VekPGMCreateTopMathEvalToolKit(VekGeoFactory*) {
  return new VekTopMathEvalToolKit;
}

HRESULT VekTopMathEvalToolKit::Evaluate(VekGeometry* vertexOrPoint, VekMathPoint& point) {
  if (VekVertex_var vertex = vertexOrPoint) return vertex->GetMathPoint(point);
  VekPoint_var known = vertexOrPoint;
  if (!known) return E_INVALIDARG;
  known->GetMathPoint(point);
  return S_OK;
}

HRESULT VekTopMathEvalToolKit::Evaluate(VekFace* face, VekMathPoint& point, VekMathVector& normal) {
  if (!face) return E_INVALIDARG;
  VekSurParam inside;
  face->GetInteriorParam(inside);
  point = face->GetSurface()->EvalPoint(inside);
  return face->GetNormalInside(normal);
}

VekSurfaceIntersection* VekPGMCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration*,
                                                 VekSurface* a, VekSurface* b, int) {
  return factory && a && b ? new SurfaceCrossing(factory, a, b) : nullptr;
}
VekPCurveIntersection* VekPGMCreateIntersectionPCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                        VekPCurve* first, VekPCurve* second) {
  return first && second ? new PCurveCrossing(first, second) : nullptr;
}
