#include "platform/products/step_solids.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Surface.hxx>
#include <ShapeAnalysis_ShapeTolerance.hxx>
#include <ShapeFix_Shape.hxx>
#include <ShapeFix_ShapeTolerance.hxx>
#include <ShapeFix_Solid.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <algorithm>
#include <cmath>

#include "platform/products/step_distance.h"
#include "platform/products/step_material.h"
#include "platform/products/step_repair.h"

namespace vek::step {

namespace {

constexpr double kWidestTolerance = 0.05;  // of the solid's size
constexpr double kNoGap = 1.0e-4;          // files round off: a gap that nobody sees is no fault

double SizeOf(const Bnd_Box& box) {
  return box.IsVoid() ? 0 : std::sqrt(box.SquareExtent());
}

// What faces show between them may be wrong.
Bnd_Box BoxOfEdges(const TopoDS_Shape& shape) {
  Bnd_Box box;
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    BRepBndLib::Add(edge.Current(), box, false);
  return box;
}

// A single wrong one bends a curve far out, where its box doesn't show it.
void AddPoles(const TopoDS_Edge& edge, Bnd_Box& box) {
  double first = 0, last = 0;
  const auto curve = Handle(Geom_BSplineCurve)::DownCast(BRep_Tool::Curve(edge, first, last));
  if (curve.IsNull()) return;
  for (const gp_Pnt& pole : curve->Poles()) box.Add(pole);
}

// Between parameters that all but coincide the kernel would look for points for ever.
bool HasParameters(const TopoDS_Shape& face) {
  double u1, u2, v1, v2;
  BRep_Tool::Surface(TopoDS::Face(face))->Bounds(u1, u2, v1, v2);
  return std::min(u2 - u1, v2 - v1) > Precision::PConfusion();
}

// On round faces every edge has a curve of its own. Where the kernel gave up a body halfway it has none:
// nobody can draw that body, and cutting it crashes.
bool HasCurves(const TopoDS_Face& face) {
  if (BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane) return true;
  double first = 0, last = 0;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRep_Tool::CurveOnSurface(TopoDS::Edge(edge.Current()), face, first, last).IsNull()) return false;
  return true;
}

// Every edge lies between two faces: cheap, and what broken files fail in.
bool IsClosed(const TopoDS_Shape& solid) {
  TopTools_IndexedDataMapOfShapeListOfShape facesOfEdge;
  TopExp::MapShapesAndAncestors(solid, TopAbs_EDGE, TopAbs_FACE, facesOfEdge);
  if (facesOfEdge.IsEmpty()) return false;
  for (int i = 1; i <= facesOfEdge.Extent(); ++i)
    if (facesOfEdge(i).Extent() < 2 && !BRep_Tool::Degenerated(TopoDS::Edge(facesOfEdge.FindKey(i))))
      return false;
  return true;
}

// Where records are wrong, the kernel makes ends meet by tolerances as wide as the gaps between them, and
// faces reach far beyond their edges. What is left has no shape that could be drawn.
bool IsInShape(const TopoDS_Shape& solid) {
  constexpr double kLargest = 1.0e7;  // 10 km
  constexpr double kFarthestFace = 1000;
  Bnd_Box faces, poles;
  double tolerance = 0;
  for (TopExp_Explorer cell(solid, TopAbs_EDGE); cell.More(); cell.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(cell.Current());
    tolerance = std::max(tolerance, BRep_Tool::Tolerance(edge));
    AddPoles(edge, poles);
  }
  for (TopExp_Explorer cell(solid, TopAbs_FACE); cell.More(); cell.Next())
    if (!HasParameters(cell.Current()) || !HasCurves(TopoDS::Face(cell.Current()))) return false;
  BRepBndLib::Add(solid, faces, false);
  const double size = SizeOf(BoxOfEdges(solid));
  return size < kLargest && tolerance < kWidestTolerance * size && SizeOf(faces) < kFarthestFace * size &&
         SizeOf(poles) < kFarthestFace * size;
}

// It may be drawn all the same. Where faces and edges lie apart it shows: what other programs export keeps
// far below, but for the smallest parts.
bool IsFaulty(const TopoDS_Shape& solid) {
  constexpr double kSeen = 0.002, kNeverSeen = 0.05;  // of its size; in millimetres
  Bnd_Box extent;
  BRepBndLib::Add(solid, extent, false);
  const double size = SizeOf(extent),
               widest = std::min(std::max(kSeen * size, kNeverSeen), kWidestTolerance * size);
  for (TopExp_Explorer corner(solid, TopAbs_VERTEX); corner.More(); corner.Next())
    if (BRep_Tool::Tolerance(TopoDS::Vertex(corner.Current())) > widest) return true;
  if (HasCrowdedFace(solid) || BRepCheck_Analyzer(solid).IsValid()) return false;
  const TopoDS_Shape loose = BRepBuilderAPI_Copy(solid, false).Shape();
  ShapeFix_ShapeTolerance().LimitTolerance(loose, kNoGap);
  const BRepCheck_Analyzer check(loose);  // tolerances reach to both sides
  for (TopExp_Explorer face(loose, TopAbs_FACE); face.More(); face.Next())
    if (!check.IsValid(face.Current()) && SizeOf(BoxOfEdges(face.Current())) > 2 * widest) return true;
  return false;
}

// Sewing shrinks short edges into points, some of which have no place on their face: who cuts the body would
// crash on them.
TopoDS_Shape MakeSolid(const TopoDS_Shape& shell) {
  const TopoDS_Shape solid = ShapeFix_Solid().SolidFromShell(TopoDS::Shell(shell));
  if (HasCrowdedFace(solid)) return solid;
  ShapeFix_Shape repair(solid);
  repair.Perform();
  return repair.Shape();
}

// Sews faces whose borders nearly meet. What is closed then is a solid; open when holes remain anywhere.
Verdict Mend(const TopoDS_Shape& shape) {
  constexpr double kWidestGap = 0.05;
  BRepBuilderAPI_Sewing sewing(kWidestGap);
  sewing.Add(shape);
  sewing.Perform();
  const TopoDS_Shape sewn = sewing.SewedShape();
  Verdict verdict{Verdict::kMended, {}};
  for (TopExp_Explorer shell(sewn, TopAbs_SHELL); shell.More(); shell.Next()) {
    if (IsClosed(shell.Current()) && IsInShape(shell.Current()))
      verdict.solids.push_back(MakeSolid(shell.Current()));
    else
      verdict.state = Verdict::kOpen;
  }
  if (verdict.solids.empty() || TopExp_Explorer(sewn, TopAbs_FACE, TopAbs_SHELL).More())
    verdict.state = Verdict::kOpen;
  // Some programs write each face with edges of its own.
  const bool hadGaps = ShapeAnalysis_ShapeTolerance().Tolerance(sewn, 1, TopAbs_EDGE) > kNoGap;
  if (verdict.state == Verdict::kMended && !hadGaps) verdict.state = Verdict::kSound;
  verdict.isFaulty = std::ranges::any_of(verdict.solids, IsFaulty);
  return verdict;
}

// By any corner: one that is wrong lies apart from the others.
bool StandsTooFar(const TopoDS_Shape& solid) {
  const TopExp_Explorer corner(solid, TopAbs_VERTEX);
  return corner.More() && IsTooFar(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())));
}

Verdict JudgeSolid(const TopoDS_Shape& solid) {
  if (StandsTooFar(solid)) return {Verdict::kTooFar, {}};
  if (!IsInShape(solid)) return {Verdict::kDamaged, {}};
  if (!IsClosed(solid)) return Mend(solid);
  return {Verdict::kSound, {TurnOutwards(solid)}, IsFaulty(solid)};
}

// What the kernel fails on spoils no other body.
template <class Judging>
Verdict JudgeSafely(const Judging& judge, const TopoDS_Shape& shape) {
  try {
    return judge(shape);
  } catch (const Standard_Failure&) {
    return {Verdict::kDamaged, {}};
  }
}

}  // namespace

Verdict Judge(const TopoDS_Shape& solid) {
  return JudgeSafely(JudgeSolid, solid);
}

Verdict JudgeSurfaces(const TopoDS_Shape& shape) {
  return JudgeSafely(Mend, shape);
}

}  // namespace vek::step
