#include "platform/products/step_distance.h"

#include <Interface_EntityIterator.hxx>
#include <Interface_Graph.hxx>
#include <Interface_HGraph.hxx>
#include <Interface_InterfaceModel.hxx>
#include <StepGeom_Axis2Placement3d.hxx>
#include <StepGeom_CartesianPoint.hxx>
#include <StepGeom_GeomRepContextAndGlobUnitAssCtxAndGlobUncertaintyAssCtx.hxx>
#include <StepGeom_GeometricRepresentationContextAndGlobalUnitAssignedContext.hxx>
#include <StepGeom_GeometricRepresentationItem.hxx>
#include <StepRepr_GlobalUnitAssignedContext.hxx>
#include <StepShape_ShapeRepresentation.hxx>
#include <StepShape_VertexPoint.hxx>
#include <XSControl_WorkSession.hxx>
#include <set>
#include <vector>

#include "platform/geometry/kernel.h"
#include "platform/geometry/kernel_releases.h"
#include "platform/geometry/tessellation.h"

namespace vek::step {

namespace {

using Point = Handle(StepGeom_CartesianPoint);

VekMathPoint ToPoint(const StepGeom_CartesianPoint& point) {
  return {point.CoordinatesValue(1), point.CoordinatesValue(2), point.CoordinatesValue(3)};
}

// Millimetres in a unit of the representation; 0 when it does not tell.
double FindUnit(const StepShape_ShapeRepresentation& shape) {
  using WithUncertainty = StepGeom_GeomRepContextAndGlobUnitAssCtxAndGlobUncertaintyAssCtx;
  using Plain = StepGeom_GeometricRepresentationContextAndGlobalUnitAssignedContext;
  const Handle(StepRepr_RepresentationContext) context = shape.ContextOfItems();
  Handle(StepRepr_GlobalUnitAssignedContext) units;
  if (auto found = Handle(WithUncertainty)::DownCast(context)) units = found->GlobalUnitAssignedContext();
  if (auto found = Handle(Plain)::DownCast(context)) units = found->GlobalUnitAssignedContext();
  return units.IsNull() ? 0 : kernel::FindUnitOfLength(units);
}

template <class Record>
std::vector<Handle(Record)> List(const Interface_InterfaceModel& records) {
  std::vector<Handle(Record)> found;
  for (int i = 1; i <= records.NbEntities(); ++i)
    if (auto record = Handle(Record)::DownCast(records.Value(i))) found.push_back(record);
  return found;
}

class Mover {
 public:
  explicit Mover(XSControl_WorkSession& session) : graph_(session.HGraph()->Graph()) {}

  TopLoc_Location Move(const VekMathBox& extent) {
    constexpr double kFar = 1e6;  // up to there the kernel reads as well as near the origin
    const VekMathPoint origin = VekChooseOrigin(extent);
    const double unit = origin == VekMathPoint() ? 0 : FindCommonUnit();
    if (origin.DistanceTo({}) * unit < kFar) return {};
    std::vector<Point> ofParts;
    for (const Point& point : List<StepGeom_CartesianPoint>(*graph_.Model())) {
      const Use use = point->NbCoordinates() == 3 ? FindUse(point) : kOfPlacement;
      if (use == kBoth) return {};
      if (use == kOfPart) ofParts.push_back(point);
    }
    for (const Point& point : ofParts) {
      const VekMathVector moved = ToPoint(*point) - origin;
      point->Init3D(point->Name(), moved.GetX(), moved.GetY(), moved.GetZ());
    }
    gp_Trsf way;
    way.SetTranslation(kernel::ToKernel((origin - VekMathPoint()) * unit));
    return way;
  }

 private:
  // 0 when there are several.
  double FindCommonUnit() const {
    std::set<double> units;
    for (const Handle(StepShape_ShapeRepresentation) & shape :
         List<StepShape_ShapeRepresentation>(*graph_.Model()))
      units.insert(FindUnit(*shape));
    return units.size() == 1 ? *units.begin() : 0;
  }

  enum Use { kOfPart, kOfPlacement, kBoth };

  // Axes by which the file places whole shapes belong to no other geometry.
  Use FindUse(const Handle(Standard_Transient) & record) const {
    bool isOfPart = false, isOfPlacement = false;
    for (Interface_EntityIterator user = graph_.Sharings(record); user.More(); user.Next()) {
      Use use =
          user.Value()->IsKind(STANDARD_TYPE(StepGeom_GeometricRepresentationItem)) ? kOfPart : kOfPlacement;
      if (record->IsKind(STANDARD_TYPE(StepGeom_CartesianPoint)))
        use =
            user.Value()->IsKind(STANDARD_TYPE(StepGeom_Axis2Placement3d)) ? FindUse(user.Value()) : kOfPart;
      isOfPart |= use != kOfPlacement;
      isOfPlacement |= use != kOfPart;
    }
    if (isOfPart && isOfPlacement) return kBoth;
    return isOfPlacement ? kOfPlacement : kOfPart;
  }

  const Interface_Graph& graph_;
};

}  // namespace

VekMathBox MeasureParts(const XSControl_WorkSession& session) {
  VekMathBox box;
  for (const Handle(StepShape_VertexPoint) & vertex : List<StepShape_VertexPoint>(*session.Model()))
    if (const auto point = Point::DownCast(vertex->VertexGeometry());
        !point.IsNull() && point->NbCoordinates() == 3 && ToPoint(*point).DistanceTo({}) < kFarthest)
      box.AddPoint(ToPoint(*point));
  return box;
}

TopLoc_Location BringPartsNear(XSControl_WorkSession& session, const VekMathBox& extent) {
  return Mover(session).Move(extent);
}

}  // namespace vek::step
