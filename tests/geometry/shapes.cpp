#include "tests/geometry/shapes.h"

#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepGProp.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Tool.hxx>
#include <GProp_GProps.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <TopExp_Explorer.hxx>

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

VekBody* RoundedBox(VekGeoFactory* factory, double height, double radius) {
  TopoDS_Shape box = BRepPrimAPI_MakeBox(100, 60, height);
  BRepFilletAPI_MakeFillet fillet(box);
  for (TopExp_Explorer edge(box, TopAbs_EDGE); edge.More(); edge.Next()) {
    double first, last;
    gp_Vec along;
    gp_Pnt point;
    BRep_Tool::Curve(TopoDS::Edge(edge.Current()), first, last)->D1(first, point, along);
    if (std::abs(along.Z()) > 0.5) fillet.Add(radius, TopoDS::Edge(edge.Current()));
  }
  return vek::kernel::CreateBody(factory, fillet.Shape());
}

VekBody* Ball(VekGeoFactory* factory, double radius) {
  return vek::kernel::CreateBody(factory, BRepPrimAPI_MakeSphere(radius).Shape());
}
VekBody* Ring(VekGeoFactory* factory, double radius, double thickness) {
  return vek::kernel::CreateBody(factory, BRepPrimAPI_MakeTorus(radius, thickness / 2).Shape());
}

void MarkRoundFaces(VekBody* body) {
  VekListPtrVekFace faces;
  body->GetCells(2, faces);
  for (VekFace* face : faces)
    if (vek::kernel::SurfaceOf(face->GetSurface())->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)))
      vek::kernel::MarkFillet(face);
}
