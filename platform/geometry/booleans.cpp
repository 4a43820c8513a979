#include <BOPAlgo_Alerts.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBndLib.hxx>
#include <Bnd_Box.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <sstream>

#include "platform/geometry/operations.h"

namespace vek::geometry {

namespace {

bool IsEmpty(const TopoDS_Shape& shape) {
  return shape.IsNull() || !TopExp_Explorer(shape, TopAbs_VERTEX).More();
}

bool AreApart(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  Bnd_Box first, second;
  BRepBndLib::Add(a, first);
  BRepBndLib::Add(b, second);
  return first.IsOut(second);
}

}  // namespace

Outcome Combine(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  if (AreApart(object, tool)) return {operation == Operation::Cut ? object : TopoDS_Shape(), nullptr};
  constexpr const char* kSentence =
      "The bodies could not be combined. Move one of them a little, or repair them.";
  return kernel::Run(kSentence, [&]() -> Outcome {
    TopTools_ListOfShape objects, tools;
    objects.Append(object);
    tools.Append(tool);
    std::string reasons;
    // Faces that all but touch need a second try, which takes what lies closer than the resolution for one.
    for (double fuzz : {0.0, 1.0e-4}) {
      BRepAlgoAPI_Common common;
      BRepAlgoAPI_Cut cut;
      BRepAlgoAPI_BooleanOperation& work =
          operation == Operation::Common ? static_cast<BRepAlgoAPI_BooleanOperation&>(common) : cut;
      work.SetArguments(objects);
      work.SetTools(tools);
      work.SetNonDestructive(true);  // the operands live on
      work.SetRunParallel(true);
      work.SetFuzzyValue(fuzz);
      work.Build();
      if (!work.HasErrors()) return {IsEmpty(work.Shape()) ? TopoDS_Shape() : work.Shape(), work.History()};
      std::ostringstream report;
      work.DumpErrors(report);
      reasons = report.str();
    }
    throw Standard_Failure(reasons.c_str());
  });
}

VekBody* CombineBodies(VekGeoFactory* factory, VekZulJournalList* journal, Operation operation,
                       VekBody* object, VekBody* tool) {
  if (!object || !tool || IsEmpty(kernel::ShapeOf(object)) || IsEmpty(kernel::ShapeOf(tool))) return nullptr;
  Outcome outcome = Combine(operation, kernel::ShapeOf(object), kernel::ShapeOf(tool));
  VekBody* result = outcome.shape.IsNull() ? nullptr : kernel::CreateBody(factory, outcome.shape);
  kernel::RecordHistory(journal, {object, tool}, result, outcome.history);
  return result;
}

}  // namespace vek::geometry

using namespace vek::geometry;

template <class Operator>
static Operator* NewBoolean(VekGeoFactory* factory, VekTopData* data, Operation operation, VekBody* object,
                            VekBody* tool) {
  return new Deferred<Operator>(
      [=, journal = JournalOf(data), factory = VekGeoFactory_var(factory), object = VekBody_var(object),
       tool = VekBody_var(tool)] { return CombineBodies(factory, journal, operation, object, tool); });
}

VekIZulDynBoolean* VekPGMCreateDynBoolean(VekGeoFactory* factory, VekTopData* data, int operation,
                                          VekBody* first, VekBody* second) {
  if (!factory || (operation != VekDynCommon && operation != VekDynDifference)) return nullptr;
  return NewBoolean<VekIZulDynBoolean>(
      factory, data, operation == VekDynCommon ? Operation::Common : Operation::Cut, first, second);
}
VekIZulDynBoolean* VekZulCreateDynBoolean(VekGeoFactory* factory, VekTopData* data, int operation,
                                          VekBody* first, VekBody* second) {
  return VekPGMCreateDynBoolean(factory, data, operation, first, second);
}

VekPGMOperator* VekPGMCreateTopRelimitBody(VekGeoFactory* factory, VekTopData* data, VekBody* a, VekBody* b,
                                           int side) {
  if (!factory || (side != 1 && side != -1)) return nullptr;
  return side == 1 ? NewBoolean<VekPGMOperator>(factory, data, Operation::Common, a, b)
                   : NewBoolean<VekPGMOperator>(factory, data, Operation::Cut, b, a);
}

namespace {
class TopBoolean : public VekPGMTopBoolean {
 public:
  TopBoolean(VekGeoFactory* factory, VekZulJournalList* journal) : factory_(factory), journal_(journal) {}
  VekBody* Run(VekBody* tool, VekBody* operand, int operation) override {
    return operation == 1 ? CombineBodies(factory_, journal_, Operation::Common, operand, tool) : nullptr;
  }

 private:
  VekGeoFactory_var factory_;
  VekZulJournalList* journal_;
};
}  // namespace

VekPGMTopBoolean* VekPGMCreateTopBooleanOperator(VekGeoFactory* factory, VekTopData* data, VekBody*) {
  return factory ? new TopBoolean(factory, JournalOf(data)) : nullptr;
}
