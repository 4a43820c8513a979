/*
 * Carries a plane into and out of a sketch, whose interface takes three plain arrays of three
 * numbers. Reading yields no plane when the sketch is null or refuses, while writing answers
 * E_INVALIDARG for a null sketch.
 */
#include "platform/sketch/planes.h"

namespace {
struct Axis {
  Axis() = default;
  explicit Axis(const VekMathPlane& plane) {
    plane.GetOrigin().GetCoord(origin[0], origin[1], origin[2]);
    plane.GetFirstDirection().GetCoord(u[0], u[1], u[2]);
    plane.GetSecondDirection().GetCoord(v[0], v[1], v[2]);
  }
  double origin[3], u[3], v[3];
};
}  // namespace

std::optional<VekMathPlane> VekGetSketchPlane(const VekISketch_var& sketch) {
  // The arrays hold nothing until GetAbsoluteAxis succeeds, so they are read after that check.
  Axis axis;
  if (!sketch || FAILED(sketch->GetAbsoluteAxis(axis.origin, axis.u, axis.v))) return std::nullopt;
  const auto& [o, u, v] = axis;
  return VekMathPlane({o[0], o[1], o[2]}, VekMathVector(u[0], u[1], u[2]), VekMathVector(v[0], v[1], v[2]));
}
HRESULT VekSetSketchPlane(const VekISketch_var& sketch, const VekMathPlane& plane) {
  const Axis axis(plane);
  return sketch ? sketch->SetAbsoluteAxis(axis.origin, axis.u, axis.v) : E_INVALIDARG;
}
VekISketch_var VekCreateSketch(const VekISketchFactory_var& factory, const VekMathPlane& plane) {
  const Axis axis(plane);
  return factory ? factory->CreateSketch(axis.origin, axis.u, axis.v) : VekISketch_var();
}
