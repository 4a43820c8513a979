// Geometry on which the kernel fails: callers meet errors of the modeler only.
#include <gtest/gtest.h>

#include <BRep_Builder.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_OffsetCurve.hxx>
#include <Geom_OffsetSurface.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <functional>

#include "platform/geometry/kernel.h"
#include "platform/geometry/topology.h"

namespace {

// What lies beside a curve or surface that is squeezed into one point is nowhere.
Handle(Geom_Curve) BrokenCurve() {
  // The array is never filled, so its three poles are default points at the origin and the curve
  // has no tangent. The offset needs that tangent to find its direction, so evaluation fails while
  // construction does not.
  return new Geom_OffsetCurve(new Geom_BezierCurve(TColgp_Array1OfPnt(1, 3)), 5, gp::DZ());
}
Handle(Geom_Surface) BrokenSurface() {
  // Nine default poles give a patch without a normal, which the offset by 5 depends on.
  return new Geom_OffsetSurface(new Geom_BezierSurface(TColgp_Array2OfPnt(1, 3, 1, 3)), 5);
}

TopoDS_Shape BrokenFace() {
  TopoDS_Face face;
  // No wire is added, so the face has no boundary of its own and its box must come from the
  // surface.
  BRep_Builder().MakeFace(face, BrokenSurface(), 1e-7);
  return face;
}
TopoDS_Shape BrokenEdge() {
  TopoDS_Edge edge;
  BRep_Builder().MakeEdge(edge, BrokenCurve(), 1e-7);
  return edge;
}

}  // namespace

TEST(DamagedGeometry, KernelFailuresBecomeErrorsOfTheModeler) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  // The four objects are made outside EXPECT_THROW: wrapping damaged geometry has to succeed, and
  // only questions about it may fail.
  VekCurve* curve = vek::kernel::CreateCurve(factory, BrokenCurve(), 0, 1);
  VekSurface* surface = vek::kernel::CreateSurface(factory, BrokenSurface());
  VekBody* faceBody = vek::kernel::CreateBody(factory, BrokenFace());
  VekBody* edgeBody = vek::kernel::CreateBody(factory, BrokenEdge());
  VekListPtrVekFace faces;
  faceBody->GetCells(2, faces);
  VekMathBox box;
  VekSurParam parameter;
  VekMathVector normal;
  struct {
    const char* name;
    // Deferred in a lambda, so that the throw happens within EXPECT_THROW and not while the table
    // is built.
    std::function<void()> ask;
  } cases[] = {
      {"a point of a curve", [&] { curve->EvalPoint(0.5); }},
      {"the box of a curve", [&] { curve->GetBoundingBox(box); }},
      {"a point of a surface", [&] { surface->EvalPoint({0.5, 0.5}); }},
      {"a normal of a surface", [&] { surface->EvalNormal({0.5, 0.5}); }},
      {"the parameters of a point", [&] { surface->GetParam({1, 2, 3}, parameter); }},
      {"the box of a face", [&] { faces[1]->GetBoundingBox(box); }},
      {"the normal inside a face", [&] { faces[1]->GetNormalInside(normal); }},
      {"the box of a body", [&] { edgeBody->GetBoundingBox(box); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // An exception of the kernel that got through untranslated has another type and fails the
    // case.
    EXPECT_THROW(c.ask(), VekErrorPtr<VekError>);
  }
}
