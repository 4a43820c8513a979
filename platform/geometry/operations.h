// What the operators share: deferred work, chains of edges, Booleans with their history.
#pragma once

#include <functional>

#include "platform/geometry/body.h"

namespace vek::geometry {

// An operator that does its work when it is run. The work holds what it needs.
template <class Operator>
class Deferred : public Operator {
 public:
  explicit Deferred(std::function<VekBody*()> work) : work_(std::move(work)) {}
  void Run() override { result_ = work_(); }
  VekBody* GetResult() override { return result_; }

 private:
  std::function<VekBody*()> work_;
  VekBody_var result_;
};
inline VekZulJournalList* JournalOf(VekTopData* data) {
  return data ? data->GetJournal() : nullptr;
}

// ---- Edges in a chain ----

struct ChainEdge {
  VekCurve_var source;
  kernel::SpaceCurve curve;
  TopoDS_Edge edge;
  bool isReversed = false;  // runs against the chain
};
class Chain {
 public:
  // Over its limits, in `curve`'s parameters.
  void Add(VekCurve* curve, const VekCrvLimits* limits = nullptr);
  // Makes the edges, with shared vertices where one ends and the next begins. `sorted`: in the order of the
  // chain, whatever the order of adding.
  TopoDS_Wire Join(bool sorted);
  bool IsClosed() const { return isClosed_; }
  const std::vector<ChainEdge>& GetEdges() const { return edges_; }

 private:
  void Sort();
  void Orient();
  std::vector<ChainEdge> edges_;
  bool isClosed_ = false;
};

// ---- Booleans ----

enum class Operation { Common, Cut };
struct Outcome {
  TopoDS_Shape shape;  // null when nothing is left
  Handle(BRepTools_History) history;
};
// Throws a VekTopOpInError when the kernel finds no result.
Outcome Combine(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool);

// The same for any thread: it touches nothing but the two shapes, and throws what the kernel throws.
Outcome CombineShapes(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool);

// The same on bodies, with a new body in the factory and its record; null when nothing is left.
VekBody* CombineBodies(VekGeoFactory* factory, VekZulJournalList* journal, Operation operation,
                       VekBody* object, VekBody* tool);
// Where `combine` knows what comes of their shapes.
VekBody* CombineBodies(VekGeoFactory* factory, VekZulJournalList* journal, VekBody* object, VekBody* tool,
                       const std::function<Outcome()>& combine);

}  // namespace vek::geometry
