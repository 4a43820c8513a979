// From the geometric modeler to the kernel behind it and back. For the services that build on the kernel
// themselves (geometry, polyhedral, hidden_line, part, products): no other code may include it.
#pragma once

#include <BRepTools_History.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <Standard_Failure.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Ax3.hxx>
#include <gp_Pnt.hxx>
#include <gp_Pnt2d.hxx>
#include <gp_Trsf.hxx>
#include <vector>

#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"

namespace vek::kernel {

// ---- Values ----

inline gp_Pnt ToKernel(const VekMathPoint& p) {
  return {p.GetX(), p.GetY(), p.GetZ()};
}
inline gp_Vec ToKernel(const VekMathVector& v) {
  return {v.GetX(), v.GetY(), v.GetZ()};
}
inline gp_Dir ToKernel(const VekMathDirection& d) {
  return {d.GetX(), d.GetY(), d.GetZ()};
}
inline gp_Pnt2d ToKernel(const VekMathPoint2D& p) {
  return {p.GetX(), p.GetY()};
}
inline gp_Ax3 ToKernel(const VekMathPlane& plane) {
  return {ToKernel(plane.GetOrigin()), ToKernel(plane.GetNormal()), ToKernel(plane.GetFirstDirection())};
}
// Throws a VekGeoObInError for a placement that squeezes or shears.
gp_Trsf ToKernel(const VekMathTransformation& transformation);

inline VekMathPoint FromKernel(const gp_Pnt& p) {
  return {p.X(), p.Y(), p.Z()};
}
inline VekMathVector FromKernel(const gp_Vec& v) {
  return {v.X(), v.Y(), v.Z()};
}
inline VekMathDirection FromKernel(const gp_Dir& d) {
  return VekMathVector(d.X(), d.Y(), d.Z());
}
inline VekMathPoint2D FromKernel(const gp_Pnt2d& p) {
  return {p.X(), p.Y()};
}
inline std::vector<VekMathPoint2D> FromKernel(const std::vector<gp_Pnt2d>& points) {
  std::vector<VekMathPoint2D> found;
  for (const gp_Pnt2d& point : points) found.push_back(FromKernel(point));
  return found;
}
inline VekMathPlane FromKernel(const gp_Ax3& a) {
  return {FromKernel(a.Location()), FromKernel(a.XDirection()), FromKernel(a.YDirection())};
}
VekMathTransformation FromKernel(const gp_Trsf& transformation);

// ---- Bodies and cells ----

// Null for null. The shape of a cell lies where it lies in its body, with the orientation that it has there.
TopoDS_Shape ShapeOf(VekBody* body);
TopoDS_Shape ShapeOf(VekCell* cell);
inline TopoDS_Face FaceOf(VekFace* face) {
  return TopoDS::Face(ShapeOf(face));
}
inline TopoDS_Edge EdgeOf(VekEdge* edge) {
  return TopoDS::Edge(ShapeOf(edge));
}

// A new body of the shape, which is not copied. Its tangent edges get marked, unless they are already.
VekBody* CreateBody(VekGeoFactory* factory, const TopoDS_Shape& shape, bool isMarked = false);
// The shape in another place. What was not scaled or mirrored shares its geometry with the original.
TopoDS_Shape Moved(const TopoDS_Shape& shape, const gp_Trsf& map);
// The way from the origin to somewhere near the shape, when that lies far away: there rounding is as large as
// the kernel's tolerances. What is to be exact moves the shape back by this way, and the result out again.
TopLoc_Location FindWayTo(const TopoDS_Shape& shape);
// The cell that is this part of the body's shape, whatever its orientation; null when it is none. Asked
// twice, the same pointer, and the one that the body itself hands out.
VekCell* FindCell(VekBody* body, const TopoDS_Shape& part);
VekFace* FindFace(VekBody* body, const TopoDS_Shape& face);
VekEdge* FindEdge(VekBody* body, const TopoDS_Shape& edge);

// Says, before anybody asks for its surface, that an operation made the face to round an edge. Others are
// recognised when they join their neighbours smoothly along their long sides; the short ones look no
// different from a rounded outline.
void MarkFillet(VekFace* face);

// Triangles for a chord that is at most `sag` off; kept with the shape, and made anew only for a finer sag.
void Mesh(const TopoDS_Shape& shape, double sag, double angle = 0.35);
// Before many faces are asked for theirs: takes half as long as one after the other. Some may fail.
void MeshTogether(const std::vector<TopoDS_Face>& faces, double sag, double angle = 0.35);

// ---- Curves and surfaces ----

// A curve of the kernel over a stretch of its parameters. The modeler's parameter is `scale` times the
// kernel's.
template <class Curve>
struct Stretch {
  Handle(Curve) curve;
  double first = 0, last = 0;
  double scale = 1;
};
// The kernel starts closed curves where it likes: the same parameter within the stretch.
template <class Curve>
double IntoStretch(const Stretch<Curve>& stretch, double parameter) {
  if (!stretch.curve->IsPeriodic()) return parameter;
  double period = stretch.curve->Period(), slack = 1.0e-9 * period;
  return parameter + std::ceil((stretch.first - slack - parameter) / period) * period;
}
struct SpaceCurve : Stretch<Geom_Curve> {};
struct SurfaceCurve : Stretch<Geom2d_Curve> {};
struct Surface {
  Handle(Geom_Surface) surface;
};
// In space; of a curve on a surface, too.
inline SpaceCurve CurveInSpace(VekCurve* curve) {
  return curve->InKernel();
}
// In the parameters of its surface.
inline SurfaceCurve CurveOnSurface(VekPCurve* curve) {
  return curve->OnSurfaceInKernel();
}
inline Handle(Geom_Surface) SurfaceOf(VekSurface* surface) {
  return surface->InKernel().surface;
}

// Where two curves on one surface cross: the kernel's parameters of both, each within its stretch. Where they
// run along each other, the ends of the common stretch are told.
struct Crossing {
  double first, second;
  bool endsCommonStretch = false;
};
std::vector<Crossing> FindCrossings(const SurfaceCurve& first, const SurfaceCurve& second, double tolerance);

// New objects in the factory, of the most special kind: a line for a line, also for a trimmed one or a
// straight spline. Without factory a curve lives as long as its handles.
VekCurve* CreateCurve(VekGeoFactory* factory, const Handle(Geom_Curve) & curve, double first, double last);
VekPCurve* CreatePCurve(VekGeoFactory* factory, const Handle(Geom2d_Curve) & curve, double first, double last,
                        VekSurface* support);
VekSurface* CreateSurface(VekGeoFactory* factory, const Handle(Geom_Surface) & surface);

// ---- Journals and errors ----

// Records what an operation on the shapes of the operands made of their cells. Cells that are part of the
// result as they were need no entry in the history. Without result, all cells are recorded as deleted.
void RecordHistory(VekZulJournalList* journal, const std::vector<VekBody*>& operands, VekBody* result,
                   const Handle(BRepTools_History) & history);
// The copy has the same cells in the same order.
void RecordCopy(VekZulJournalList* journal, VekBody* original, VekBody* copy);
// Records a body that was made from curves and planes: which part of its shape comes from which of them.
struct MadeFrom {
  VekGeometry* source;
  TopoDS_Shape part;
};
void RecordCreation(VekZulJournalList* journal, const std::vector<MadeFrom>& parts, VekBody* result);

// Runs kernel code. Its exceptions come out as a VekTopOpInError that begins with the sentence.
//
// Whatever asks the kernel to look at geometry does it in here: what files bring may be damaged in ways that
// show only then.
[[noreturn]] void ThrowFailure(const char* sentence, const Standard_Failure& failure);
template <class Work>
decltype(auto) Run(const char* sentence, Work&& work) {
  try {
    return work();
  } catch (const Standard_Failure& failure) {
    ThrowFailure(sentence, failure);
  }
}
template <class Work>
decltype(auto) Run(Work&& work) {
  return Run("The geometry is damaged here. Repair the model in the program that it comes from.",
             std::forward<Work>(work));
}

}  // namespace vek::kernel
