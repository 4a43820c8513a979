#include "platform/products/step_instances.h"

#include <Interface_EntityIterator.hxx>
#include <Interface_Graph.hxx>
#include <Interface_HGraph.hxx>
#include <Interface_InterfaceModel.hxx>
#include <StepBasic_ProductDefinition.hxx>
#include <StepGeom_Axis2Placement3d.hxx>
#include <StepRepr_HArray1OfRepresentationItem.hxx>
#include <StepRepr_ItemDefinedTransformation.hxx>
#include <StepRepr_NextAssemblyUsageOccurrence.hxx>
#include <StepRepr_ProductDefinitionShape.hxx>
#include <StepRepr_Representation.hxx>
#include <StepRepr_ShapeRepresentationRelationshipWithTransformation.hxx>
#include <StepShape_ContextDependentShapeRepresentation.hxx>
#include <StepShape_ShapeDefinitionRepresentation.hxx>
#include <TopExp_Explorer.hxx>
#include <TransferBRep.hxx>
#include <TransferBRep_ShapeBinder.hxx>
#include <Transfer_TransientProcess.hxx>
#include <XSControl_TransferReader.hxx>
#include <XSControl_WorkSession.hxx>
#include <algorithm>
#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/geometry/kernel_releases.h"

namespace vek::step {

namespace {

using Instance = Handle(StepRepr_NextAssemblyUsageOccurrence);
using Product = Handle(StepBasic_ProductDefinition);
using Representation = Handle(StepRepr_Representation);

class InstancePlacer {
 public:
  explicit InstancePlacer(XSControl_WorkSession& session)
      : graph_(session.HGraph()->Graph()),
        actor_(StartTransfer(session)),
        results_(session.TransferReader()->TransientProcess()) {}

  void PlaceAll() {
    const Handle(Interface_InterfaceModel) records = graph_.Model();
    std::vector<Product> assemblies;
    for (int i = 1; i <= records->NbEntities(); ++i) {
      const Handle(Standard_Transient) record = records->Value(i);
      if (auto shape = Handle(StepShape_ShapeDefinitionRepresentation)::DownCast(record)) {
        NoteProduct(*shape);
      } else if (auto instance = Instance::DownCast(record)) {
        assemblies.push_back(instance->RelatingProductDefinition());
        instances_[assemblies.back()].push_back(instance);
      }
    }
    for (const Product& assembly : assemblies) PlaceIn(assembly);
  }
  bool HasMetRing() const { return hasMetRing_; }

 private:
  struct Hash {
    std::size_t operator()(const Handle(Standard_Transient) & record) const {
      return std::hash<const void*>()(record.get());
    }
  };

  void NoteProduct(const StepShape_ShapeDefinitionRepresentation& shape) {
    auto definition =
        Handle(StepRepr_ProductDefinitionShape)::DownCast(shape.Definition().PropertyDefinition());
    const Product product = definition.IsNull() ? nullptr : definition->Definition().ProductDefinition();
    if (!product.IsNull()) products_.emplace(shape.UsedRepresentation(), product);
  }

  // What an assembly places must be in place itself before it is placed. Each comes once, also when a
  // damaged file puts one into itself.
  void PlaceIn(const Product& assembly) {
    const auto found = instances_.find(assembly);
    if (found == instances_.end()) return;
    const std::vector<Instance> instances = std::move(found->second);
    instances_.erase(found);
    around_.push_back(assembly);
    for (const Instance& instance : instances) {
      hasMetRing_ |= std::ranges::count(around_, instance->RelatedProductDefinition()) > 0;
      try {
        Place(instance);
      } catch (const Standard_Failure&) {  // the kernel meets it again, and leaves it out
      }
    }
    around_.pop_back();
  }

  void Place(const Instance& instance) {
    const Handle(StepRepr_RepresentationRelationship) relation = FindPlacement(instance);
    if (relation.IsNull()) return;
    Product part = ProductOf(relation->Rep1());
    const Product other = ProductOf(relation->Rep2());
    // Some programs write the assembly first.
    const bool isReversed =
        other == instance->RelatedProductDefinition() && part == instance->RelatingProductDefinition();
    if (isReversed) part = other;
    if (part.IsNull()) return;
    const gp_Trsf position = kernel::FindPosition(*actor_, WithItsAxesOnly(relation), results_);
    PlaceIn(part);
    Handle(Transfer_Binder) made = results_->Find(part);
    if (made.IsNull()) made = kernel::TransferShape(*actor_, part, results_);
    TopoDS_Shape shape = TransferBRep::ShapeResult(made);
    if (shape.IsNull()) return;
    if (position.Form() != gp_Identity) shape.Move(isReversed ? position.Inverted() : position);
    results_->Bind(instance, new TransferBRep_ShapeBinder(shape));
  }

  // Null when the file tells none, or several.
  Handle(StepRepr_RepresentationRelationship) FindPlacement(const Instance& instance) {
    Handle(StepRepr_RepresentationRelationship) found;
    int count = 0;
    for (Interface_EntityIterator user = graph_.Sharings(instance); user.More(); user.Next()) {
      if (!user.Value()->IsKind(STANDARD_TYPE(StepRepr_ProductDefinitionShape))) continue;
      for (Interface_EntityIterator shape = graph_.Sharings(user.Value()); shape.More(); shape.Next())
        if (auto placed = Handle(StepShape_ContextDependentShapeRepresentation)::DownCast(shape.Value())) {
          found = placed->RepresentationRelation();
          ++count;
        }
    }
    return count == 1 ? found : nullptr;
  }

  Product ProductOf(const Representation& shape) const {
    const auto found = products_.find(shape);
    return found == products_.end() ? nullptr : found->second;
  }

  // To see which axes belong to which shape the kernel looks through all items of both, and an assembly has
  // one for each instance.
  Handle(StepRepr_RepresentationRelationship)
      WithItsAxesOnly(const Handle(StepRepr_RepresentationRelationship) & relation) {
    auto placed = Handle(StepRepr_ShapeRepresentationRelationshipWithTransformation)::DownCast(relation);
    const Handle(StepRepr_ItemDefinedTransformation) axes =
        placed.IsNull() ? nullptr : placed->TransformationOperator().ItemDefinedTransformation();
    if (axes.IsNull()) return relation;
    Handle(StepRepr_ShapeRepresentationRelationshipWithTransformation) light =
        new StepRepr_ShapeRepresentationRelationshipWithTransformation;
    light->Init(placed->Name(), placed->Description(), WithOnly(*axes, placed->Rep1()),
                WithOnly(*axes, placed->Rep2()), placed->TransformationOperator());
    return light;
  }
  Representation WithOnly(const StepRepr_ItemDefinedTransformation& axes, const Representation& shape) {
    if (shape.IsNull()) return shape;
    const auto [known, isNew] = items_.try_emplace(shape);
    for (int i = 1; isNew && i <= shape->NbItems(); ++i) known->second.insert(shape->ItemsValue(i));
    std::vector<Handle(StepRepr_RepresentationItem)> kept;
    for (const Handle(StepRepr_RepresentationItem) & axis : {axes.TransformItem1(), axes.TransformItem2()})
      if (known->second.contains(axis)) kept.push_back(axis);
    Handle(StepRepr_HArray1OfRepresentationItem) items;
    if (!kept.empty()) items = new StepRepr_HArray1OfRepresentationItem(1, static_cast<int>(kept.size()));
    for (std::size_t i = 0; i < kept.size(); ++i) items->SetValue(static_cast<int>(i) + 1, kept[i]);
    Representation light = new StepRepr_Representation;
    light->Init(shape->Name(), items, shape->ContextOfItems());
    return light;
  }

  const Interface_Graph& graph_;
  Handle(STEPControl_ActorRead) actor_;
  Handle(Transfer_TransientProcess) results_;
  std::unordered_map<Representation, Product, Hash> products_;
  std::unordered_map<Product, std::vector<Instance>, Hash> instances_;
  std::vector<Product> around_;  // what is being placed now, each in the one before it
  bool hasMetRing_ = false;
  std::unordered_map<Representation, std::unordered_set<Handle(StepRepr_RepresentationItem), Hash>, Hash>
      items_;
};

}  // namespace

Handle(STEPControl_ActorRead) StartTransfer(XSControl_WorkSession& session) {
  const Handle(XSControl_TransferReader) transfer = session.TransferReader();
  transfer->BeginTransfer();
  const auto actor = Handle(STEPControl_ActorRead)::DownCast(transfer->Actor());
  const Handle(Transfer_TransientProcess) results = transfer->TransientProcess();
  results->SetGraph(session.HGraph());
  // It learns from the file's header, whatever it is asked for first, how it must take the rest.
  actor->Transfer(new Standard_Transient, results);
  return actor;
}

bool HasFaces(const XSControl_WorkSession& session, const Handle(Standard_Transient) & record) {
  const TopoDS_Shape shape = TransferBRep::ShapeResult(session.TransferReader()->TransientProcess(), record);
  return !shape.IsNull() && TopExp_Explorer(shape, TopAbs_FACE).More();
}

bool PlaceInstances(XSControl_WorkSession& session) {
  InstancePlacer placer(session);
  placer.PlaceAll();
  return !placer.HasMetRing();
}

bool HasLostInstances(const XSControl_WorkSession& session) {
  std::unordered_set<const void*> made, lost;  // products
  const Handle(Interface_InterfaceModel) records = session.Model();
  for (int i = 1; i <= records->NbEntities(); ++i) {
    const Instance instance = Instance::DownCast(records->Value(i));
    if (instance.IsNull()) continue;
    const Product part = instance->RelatedProductDefinition();
    const bool isThere = HasFaces(session, instance);
    if (!isThere) lost.insert(part.get());
    if (isThere || (!part.IsNull() && HasFaces(session, part))) made.insert(part.get());
  }
  return std::ranges::any_of(lost, [&](const void* part) { return made.contains(part); });
}

}  // namespace vek::step
