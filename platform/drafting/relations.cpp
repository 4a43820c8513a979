#include "platform/drafting/relations.h"

#include <map>
#include <unordered_map>
#include <unordered_set>

#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/features/linked_objects.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "platform/runtime/object_services.h"

namespace {

// One link of a view: the feature that keeps it, and where.
struct LinkPlace {
  VekISpecAttrAccess_var feature;
  VekISpecAttrKey_var key;
  int position;  // 0 for a single value

  VekIDftLinkableObject_var Resolve(int* status = nullptr) const {
    constexpr int kAsItStands = 2;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::GetExternalObject(feature, key, position, kAsItStands, 0, status, link.Receive());
    return link;
  }
  bool IsDefinition() const { return position > 0; }
};

std::vector<LinkPlace> PlacesIn(const VekISpecAttrAccess_var& viewLinks) {
  std::vector<LinkPlace> places;
  VekISpecAttrKey_var definition = viewLinks->GetAttrKey("PositiveLinks"),
                      result = viewLinks->GetAttrKey("RefElt");
  for (int i = 1; i <= viewLinks->GetListSize(definition); ++i) places.push_back({viewLinks, definition, i});
  if (viewLinks->HasValue(result)) places.push_back({viewLinks, result, 0});
  return places;
}

}  // namespace

// ---- Relations of a view ----

class VekViewRelationLink : public VekOmbLinkProperties {
  VEK_COMPONENT(VekViewRelationLink)
 public:
  VekViewRelationLink() = default;
  explicit VekViewRelationLink(const LinkPlace& place) : place_(place) {}
  VekBaseUnknown* GetProperty(int property) override {
    constexpr int kLinkingObject = 10;
    return property == kLinkingObject ? place_.feature->GetImpl(0) : nullptr;
  }
  HRESULT Isolate() override {
    const HRESULT rc = place_.IsDefinition() ? place_.feature->RemoveElement(place_.key, place_.position)
                                             : place_.feature->Unset(place_.key);
    const VekIBreakExternal_var holder = place_.feature;
    if (SUCCEEDED(rc) && holder) holder->OnBreakExternal();
    return rc;
  }

 private:
  LinkPlace place_;
};
VEK_EXTENSION(VekViewRelationLink, VekStandalone)
VEK_ANSWERS(VekViewRelationLink, VekOmbLinkProperties)

class VekViewRelation : public VekOmbRelation {
  VEK_COMPONENT(VekViewRelation)
 public:
  VekViewRelation() : target_(nullptr) {}
  explicit VekViewRelation(const LinkPlace& place) : place_(place), target_(nullptr) {
    VekIDftLinkableObject_var link = place_.Resolve(&status_);
    if (!link) return;
    status_ = 0;
    target_ = VekComponentId(link->GetPLMComponent());
  }
  VekUnicodeString GetName() override { return place_.IsDefinition() ? "DFT_ViewDefinition" : "DFT_Result"; }
  VekListValVekOmbLinkProperties ListLinks() override { return {new VekViewRelationLink(place_)}; }
  VekComponentId* GetTargetComponentId() override { return target_.GetComponent() ? &target_ : nullptr; }
  int GetResolutionStatus(VekOmbLinkProperties*) override { return status_; }

 private:
  LinkPlace place_;
  int status_ = VekDfsLinkStatus::kOther;
  VekComponentId target_;
};
VEK_EXTENSION(VekViewRelation, VekStandalone)
VEK_ANSWERS(VekViewRelation, VekOmbRelation)

class VekViewLinksRelations : public VekIOmbRelations {
  VEK_COMPONENT(VekViewLinksRelations)
 public:
  VekListValVekOmbRelation ListRelations() override {
    VekListValVekOmbRelation relations;
    for (const LinkPlace& place : PlacesIn(this)) relations.Append(new VekViewRelation(place));
    return relations;
  }
};
VEK_EXTENSION(VekViewLinksRelations, VekCodeExtension, "DrwGenViewLinks")
VEK_ANSWERS(VekViewLinksRelations, VekIOmbRelations)

// ---- Rerouting ----

namespace {

// What stands at the end of a path: an occurrence in the place of one, else the component itself.
VekBaseUnknown_var FindRerouted(const VekBaseUnknown_var& before,
                                const VekListValVekIPLMComponent_var& path) {
  VekIPrdObject_var root = path[1];
  VekListValVekIPrdObject_var instances;
  if (root && !root->IsReference()) {
    instances.Append(root);
    VekIPrdObject_var holder;
    root->GetFatherProduct(VekIPrdObject::ClassId(), holder.ReceiveAny());
    root = holder;
  }
  for (int i = 2; i <= path.Size(); ++i) instances.Append(path[i]);
  VekIDftGenRootOccurrenceMgt_var holder = root;
  VekIPLMNavOccurrence_var top;
  if (!holder || FAILED(holder->GetRootOccurrence(top.Receive()))) return nullptr;
  const VekBaseUnknown_var place = VekPLMOccurrenceWrapper(top, instances).GetOccurrence();
  const bool wasOccurrence = VekIPLMNavOccurrence_var(before) || VekIPLMNavRepOccurrence_var(before);
  return place && !wasOccurrence && instances.Size() < 2 ? VekBaseUnknown_var(path[path.Size()]) : place;
}

}  // namespace

class VekDrawingRelationSpecifications : public VekOmbRelationSpecifications {
  VEK_COMPONENT(VekDrawingRelationSpecifications)
 public:
  VekDrawingRelationSpecifications() = default;
  explicit VekDrawingRelationSpecifications(VekIContainer& drawing) {
    for (const VekBaseUnknown_var& view : drawing.ListMembersHere(VekIView::ClassName())) {
      std::unordered_set<VekBaseUnknown*> known;
      VekReplaceLinkedObjects(view, kProducts, [&](const VekBaseUnknown_var& place) {
        if (VekIPrdObject_var(place) && known.insert(place->GetImpl()).second)
          relations_.push_back({view, place, {}});
        return VekBaseUnknown_var();
      });
    }
  }

  bool Next() override { return ++present_ <= static_cast<int>(relations_.size()); }
  VekBaseUnknown* GetView() override { return relations_[present_ - 1].view; }
  VekListPtrVekIPLMComponent GetPath() override {
    const VekBaseUnknown_var& place = relations_[present_ - 1].place;
    VekListValVekBaseUnknown_var steps;
    VekGetOccurrenceServices()->GetPathOfFirstInstances(place, steps);
    VekListPtrVekIPLMComponent path;
    for (const VekBaseUnknown_var& step : steps) path.Append(VekIPLMComponent_var(step));
    VekIPLMComponent_var root;
    if (!path.Size()) VekIPrdObject_var(place)->GetReference(VekIPLMComponent::ClassId(), root.ReceiveAny());
    if (root) path.Append(root);
    return path;
  }
  void SetNewPath(const VekListPtrVekIPLMComponent& path) override {
    VekListValVekIPLMComponent_var& newPath = relations_[present_ - 1].newPath;
    newPath.RemoveAll();
    for (VekIPLMComponent* component : path) newPath.Append(component);
  }
  // All or nothing: a drawing that is rerouted in part would show two products.
  HRESULT Apply() override {
    std::map<VekBaseUnknown*, std::unordered_map<VekBaseUnknown*, VekBaseUnknown_var>> moved;  // by view
    for (const Relation& relation : relations_) {
      if (!relation.newPath.Size()) continue;
      VekBaseUnknown_var place = FindRerouted(relation.place, relation.newPath);
      if (!place) return E_FAIL;
      moved[relation.view][relation.place->GetImpl()] = place;
    }
    for (const auto& [view, places] : moved)
      VekReplaceLinkedObjects(view, kProducts, [&places](const VekBaseUnknown_var& place) {
        const auto found = places.find(place->GetImpl());
        return found == places.end() ? VekBaseUnknown_var() : found->second;
      });
    return moved.empty() ? S_FALSE : S_OK;
  }

 private:
  static constexpr char kProducts[] = "VekPrdContainer";
  struct Relation {
    VekBaseUnknown_var view, place;
    VekListValVekIPLMComponent_var newPath;  // empty: it stays
  };
  std::vector<Relation> relations_;
  int present_ = 0;
};
VEK_EXTENSION(VekDrawingRelationSpecifications, VekStandalone)
VEK_ANSWERS(VekDrawingRelationSpecifications, VekOmbRelationSpecifications)

VEK_EXTENSION(VekDrawingRepresentation, VekStandalone)
VEK_ANSWERS(VekDrawingRepresentation, VekIPLMComponent)
VEK_ANSWERS(VekDrawingRepresentation, VekIOmbRelationalContent)

HRESULT VekDrawingRepresentation::GetRelationSpecifications(VekOmbRelationSpecifications** specifications) {
  if (!drawing_) return E_FAIL;
  return VekOmbRelationSpecifications_var(new VekDrawingRelationSpecifications(*drawing_))
      .GiveTo(specifications);
}
