#include "platform/geometry/side_by_side.h"

#include <exception>
#include <memory>

#include "platform/geometry/operations.h"
#include "platform/geometry/shared_geometry.h"

namespace vek::geometry {

namespace {

// What the kernel is asked for, on bare shapes: handles of the modeler belong to one thread.
struct Question {
  void Answer() {
    try {
      outcome = CombineShapes(operation, object, tool);
    } catch (...) {
      failure = std::current_exception();
    }
  }
  Operation operation;
  TopoDS_Shape object, tool;
  Outcome outcome;
  std::exception_ptr failure;
};

class Relimitation : public VekPGMOperator {
 public:
  Relimitation(VekGeoFactory* factory, VekZulJournalList* journal, Operation operation, VekBody* object,
               VekBody* tool)
      : factory_(factory), journal_(journal), operation_(operation), object_(object), tool_(tool) {}
  void Run() override {
    const std::unique_ptr<Question> known = std::move(question_);
    result_ = CombineBodies(factory_, journal_, object_, tool_, [&] {
      if (!known) return CombineShapes(operation_, kernel::ShapeOf(object_), kernel::ShapeOf(tool_));
      if (known->failure) std::rethrow_exception(known->failure);
      return known->outcome;
    });
  }
  VekBody* GetResult() override { return result_; }

  // The next run takes its answer. Null without two shapes.
  Question* Ask() {
    const TopoDS_Shape object = kernel::ShapeOf(object_), tool = kernel::ShapeOf(tool_);
    if (object.IsNull() || tool.IsNull()) return nullptr;
    question_.reset(new Question{operation_, object, tool, {}, nullptr});
    return question_.get();
  }

 private:
  VekGeoFactory_var factory_;
  VekZulJournalList* journal_;
  Operation operation_;
  VekBody_var object_, tool_, result_;
  std::unique_ptr<Question> question_;
};

}  // namespace

}  // namespace vek::geometry

using namespace vek::geometry;

VekPGMOperator* VekPGMCreateTopRelimitBody(VekGeoFactory* factory, VekTopData* data, VekBody* a, VekBody* b,
                                           int side) {
  if (!factory || (side != 1 && side != -1)) return nullptr;
  return side == 1 ? new Relimitation(factory, JournalOf(data), Operation::Common, a, b)
                   : new Relimitation(factory, JournalOf(data), Operation::Cut, b, a);
}

void VekRelimitSideBySide(const std::vector<VekPGMOperator*>& relimitations) {
  if (relimitations.size() < 2) return;
  std::vector<Question*> questions;
  std::vector<std::vector<TopoDS_Shape>> shapes;
  for (VekPGMOperator* one : relimitations) {
    auto* relimitation = dynamic_cast<Relimitation*>(one);
    Question* question = relimitation ? relimitation->Ask() : nullptr;
    if (!question) continue;
    questions.push_back(question);
    shapes.push_back({question->object, question->tool});
  }
  WorkSideBySide(shapes, [&](int position) { questions[position]->Answer(); });
}
