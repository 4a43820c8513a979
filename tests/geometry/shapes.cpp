#include "tests/geometry/shapes.h"

#include <BRepGProp.hxx>
#include <GProp_GProps.hxx>

#include "platform/geometry/kernel.h"

double AreaOf(VekBody* body) {
  GProp_GProps properties;
  if (body) BRepGProp::SurfaceProperties(vek::kernel::ShapeOf(body), properties);
  return properties.Mass();
}
double VolumeOf(VekBody* body) {
  GProp_GProps properties;
  if (body && body->GetDimension() == 3) BRepGProp::VolumeProperties(vek::kernel::ShapeOf(body), properties);
  return properties.Mass();
}
