#include "platform/products/step_edge_ends.h"

#include <Interface_InterfaceModel.hxx>
#include <StepGeom_Axis2Placement3d.hxx>
#include <StepGeom_CartesianPoint.hxx>
#include <StepGeom_Conic.hxx>
#include <StepGeom_Direction.hxx>
#include <StepGeom_SurfaceCurve.hxx>
#include <StepShape_EdgeCurve.hxx>
#include <StepShape_EdgeLoop.hxx>
#include <StepShape_OrientedEdge.hxx>
#include <StepShape_VertexPoint.hxx>
#include <vector>

#include "platform/math/basics.h"

namespace vek::step {

namespace {

// An edge, as a loop runs along it.
struct Step {
  Handle(StepShape_EdgeCurve) edge;
  Handle(StepShape_Vertex) start, end;

  bool Touches(const Handle(StepShape_Vertex) & corner) const { return corner == start || corner == end; }
  bool Fits(const Step& last, const Step& next) const { return last.Touches(start) && next.Touches(end); }
  Step Turned() const { return {edge, end, start}; }
};

// Nothing when a record is damaged.
std::vector<Step> ListSteps(const StepShape_EdgeLoop& loop) {
  std::vector<Step> steps;
  for (int i = 1; i <= loop.NbEdgeList(); ++i) {
    const Handle(StepShape_OrientedEdge) use = loop.EdgeListValue(i);
    if (use.IsNull()) return {};
    const auto edge = Handle(StepShape_EdgeCurve)::DownCast(use->EdgeElement());
    if (edge.IsNull()) return {};
    const Step step{edge, edge->EdgeStart(), edge->EdgeEnd()};
    steps.push_back(use->Orientation() ? step : step.Turned());
  }
  return steps;
}

VekMathVector Read(const Handle(StepGeom_Point) & record) {
  const auto point = Handle(StepGeom_CartesianPoint)::DownCast(record);
  if (point.IsNull() || point->NbCoordinates() != 3) return {};
  return {point->CoordinatesValue(1), point->CoordinatesValue(2), point->CoordinatesValue(3)};
}
VekMathVector Read(const Handle(StepShape_Vertex) & record) {
  const auto vertex = Handle(StepShape_VertexPoint)::DownCast(record);
  return vertex.IsNull() ? VekMathVector() : Read(vertex->VertexGeometry());
}
VekMathVector Read(const Handle(StepGeom_Direction) & axis) {
  if (axis.IsNull() || axis->NbDirectionRatios() != 3) return {0, 0, 1};
  return {axis->DirectionRatiosValue(1), axis->DirectionRatiosValue(2), axis->DirectionRatiosValue(3)};
}

// Around more than half of its circle or ellipse.
bool RunsFar(const StepShape_EdgeCurve& edge) {
  Handle(StepGeom_Curve) curve = edge.EdgeGeometry();
  if (const auto onFaces = Handle(StepGeom_SurfaceCurve)::DownCast(curve)) curve = onFaces->Curve3d();
  const auto ring = Handle(StepGeom_Conic)::DownCast(curve);
  const auto place = ring.IsNull() ? nullptr : ring->Position().Axis2Placement3d();
  if (place.IsNull()) return false;
  const VekMathVector center = Read(place->Location()), start = Read(edge.EdgeStart()) - center,
                      end = Read(edge.EdgeEnd()) - center;
  const double turn = (start ^ end) * Read(place->Axis());
  return (edge.SameSense() ? turn : -turn) < -1e-6 * start.SquareNorm();
}

}  // namespace

void ExchangeWrongEnds(const Interface_InterfaceModel& records) {
  std::vector<bool> isRight(records.NbEntities() + 1), isWrong = isRight;
  for (int i = 1; i <= records.NbEntities(); ++i) {
    const auto loop = Handle(StepShape_EdgeLoop)::DownCast(records.Value(i));
    if (loop.IsNull()) continue;
    const std::vector<Step> steps = ListSteps(*loop);
    std::vector<int> right, wrong;
    for (std::size_t k = 0; k < steps.size(); ++k) {
      const Step &step = steps[k], &last = k == 0 ? steps.back() : steps[k - 1],
                 &next = steps[(k + 1) % steps.size()];
      const bool fits = step.Fits(last, next);
      if (fits != step.Turned().Fits(last, next)) (fits ? right : wrong).push_back(records.Number(step.edge));
    }
    if (right.empty()) continue;  // some programs list all edges backwards
    for (const int edge : right) isRight[edge] = true;
    for (const int edge : wrong) isWrong[edge] = true;
  }
  for (int i = 1; i <= records.NbEntities(); ++i) {
    if (!isWrong[i] || isRight[i]) continue;
    const auto edge = Handle(StepShape_EdgeCurve)::DownCast(records.Value(i));
    if (!RunsFar(*edge)) continue;
    const Handle(StepShape_Vertex) start = edge->EdgeStart();
    edge->SetEdgeStart(edge->EdgeEnd());
    edge->SetEdgeEnd(start);
  }
}

}  // namespace vek::step
