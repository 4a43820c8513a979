// What the kernel's releases, from 7.6 on, want to be asked in different ways. Like kernel.h for the services
// that build on the kernel: nobody else needs to know which release is there.
#pragma once

#include <STEPConstruct_UnitContext.hxx>
#include <STEPControl_ActorRead.hxx>
#include <Standard_Version.hxx>
#include <StepRepr_GlobalUnitAssignedContext.hxx>
#include <StepRepr_RepresentationRelationship.hxx>
#include <TopoDS_Shape.hxx>
#include <Transfer_Binder.hxx>
#include <Transfer_TransientProcess.hxx>
#include <XSAlgo_AlgoContainer.hxx>
#include <functional>
#include <gp_Trsf.hxx>
#include <limits>
#include <optional>
#if OCC_VERSION_HEX >= 0x070800
#include <StepData_Factors.hxx>
#endif

namespace vek::kernel {

// Equal for shapes that are the same but for their orientation.
inline std::size_t HashOf(const TopoDS_Shape& shape) {
#if OCC_VERSION_HEX >= 0x070800
  return std::hash<TopoDS_Shape>()(shape);
#else
  return shape.HashCode(std::numeric_limits<int>::max());
#endif
}

// ---- Reading STEP files ----

inline Handle(Transfer_Binder)
    TransferShape(STEPControl_ActorRead& actor, const Handle(Standard_Transient) & record,
                  const Handle(Transfer_TransientProcess) & results) {
#if OCC_VERSION_HEX >= 0x070800
  return actor.TransferShape(record, results, StepData_Factors());
#else
  return actor.TransferShape(record, results);
#endif
}

// The way from one of the related shapes to the other; the identity when the relation tells none.
inline gp_Trsf FindPosition(STEPControl_ActorRead& actor,
                            const Handle(StepRepr_RepresentationRelationship) & relation,
                            const Handle(Transfer_TransientProcess) & results) {
  gp_Trsf position;
#if OCC_VERSION_HEX >= 0x070800
  actor.ComputeSRRWT(relation, results, position, StepData_Factors());
#else
  actor.ComputeSRRWT(relation, results, position);
#endif
  return position;
}

// Millimetres in the unit of length; 0 when there is none.
inline double FindUnitOfLength(const Handle(StepRepr_GlobalUnitAssignedContext) & units) {
  STEPConstruct_UnitContext factors;
#if OCC_VERSION_HEX >= 0x070800
  const int status = factors.ComputeFactors(units, StepData_Factors());
#else
  const int status = factors.ComputeFactors(units);
#endif
  return status == 0 && factors.LengthDone() ? factors.LengthFactor() : 0;
}

// Takes over what the kernel does last to each shape that it has read. `More` is what newer releases tell
// besides.
template <class... More>
class BasicShapeFinisher : public XSAlgo_AlgoContainer {
 public:
  struct Request {
    double precision, widest;  // tolerances
    const char* settings;
  };
  // What came of the shape, and in `changes` how; nothing leaves it to the kernel.
  virtual std::optional<TopoDS_Shape> Finish(const TopoDS_Shape& shape, const Request& request,
                                             Handle(Standard_Transient) & changes) const = 0;

  using XSAlgo_AlgoContainer::ProcessShape;
  TopoDS_Shape ProcessShape(const TopoDS_Shape& shape, double precision, double widest, const char* settings,
                            const char* sequence, Handle(Standard_Transient) & changes,
                            const Message_ProgressRange& progress, bool isNonManifold,
                            More... more) const final {
    if (const auto finished = Finish(shape, {precision, widest, settings}, changes)) return *finished;
    return XSAlgo_AlgoContainer::ProcessShape(shape, precision, widest, settings, sequence, changes, progress,
                                              isNonManifold, more...);
  }
};
#if OCC_VERSION_HEX >= 0x070800
using ShapeFinisher = BasicShapeFinisher<TopAbs_ShapeEnum>;
#else
using ShapeFinisher = BasicShapeFinisher<>;
#endif

}  // namespace vek::kernel
