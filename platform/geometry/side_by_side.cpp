#include "platform/geometry/side_by_side.h"

#include <BRep_Tool.hxx>
#include <OSD_Parallel.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <exception>
#include <memory>
#include <unordered_map>

#include "platform/geometry/operations.h"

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

// The kernel leaves marks and meshes on shapes, also on those that it only looks at. So questions about the
// same geometry stay together, in their order.
class Groups {
 public:
  using Group = std::vector<Question*>;

  void Add(Question* question) {
    const int number = static_cast<int>(all_.size());
    all_.push_back(question);
    leader_.push_back(number);
    for (const TopoDS_Shape& shape : {question->object, question->tool}) {
      TopTools_IndexedMapOfShape parts;
      TopExp::MapShapes(shape, parts);
      for (int i = 1; i <= parts.Extent(); ++i) {
        Join(number, parts(i).TShape().get());
        Join(number, GeometryOf(parts(i)));
      }
    }
  }
  std::vector<Group> List() {
    std::vector<Group> groups(all_.size());
    for (std::size_t i = 0; i < all_.size(); ++i) groups[Find(static_cast<int>(i))].push_back(all_[i]);
    std::erase_if(groups, [](const Group& group) { return group.empty(); });
    return groups;
  }

 private:
  static const Standard_Transient* GeometryOf(const TopoDS_Shape& part) {
    TopLoc_Location place;
    double first = 0, last = 0;
    if (part.ShapeType() == TopAbs_FACE) return BRep_Tool::Surface(TopoDS::Face(part), place).get();
    if (part.ShapeType() == TopAbs_EDGE)
      return BRep_Tool::Curve(TopoDS::Edge(part), place, first, last).get();
    return nullptr;
  }
  void Join(int number, const Standard_Transient* geometry) {
    if (geometry) leader_[Find(number)] = Find(users_.try_emplace(geometry, number).first->second);
  }
  int Find(int number) {
    while (leader_[number] != number) number = leader_[number] = leader_[leader_[number]];
    return number;
  }

  Group all_;
  std::vector<int> leader_;                                   // another one of the same group, or itself
  std::unordered_map<const Standard_Transient*, int> users_;  // the first one of each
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
  Groups questions;
  for (VekPGMOperator* one : relimitations)
    if (auto* relimitation = dynamic_cast<Relimitation*>(one))
      if (Question* question = relimitation->Ask()) questions.Add(question);
  const std::vector<Groups::Group> groups = questions.List();
  OSD_Parallel::For(0, static_cast<int>(groups.size()), [&](int number) {
    for (Question* question : groups[number]) question->Answer();
  });
}
