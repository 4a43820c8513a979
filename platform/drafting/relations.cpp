#include "platform/drafting/relations.h"

#include "platform/drafting/link_services.h"
#include "platform/features/feature.h"
#include "platform/products/structure.h"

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
    return place_.IsDefinition() ? place_.feature->RemoveElement(place_.key, place_.position)
                                 : place_.feature->Unset(place_.key);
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

// The link that leads to the same element, or representation, at the end of another path.
static VekIDftLinkableObject_var Reroute(const VekIDftLinkableObject_var& link,
                                         const VekListValVekIPLMComponent_var& components) {
  VekIPrdObject_var root = components[1];
  VekListValVekIPrdObject_var path;
  if (root && !root->IsReference()) {
    path.Append(root);
    VekIPrdObject_var holder;
    root->GetFatherProduct(VekIPrdObject::ClassId(), holder.ReceiveAny());
    root = holder;
  }
  for (int i = 2; i <= components.Size(); ++i) path.Append(components[i]);

  VekIDftLinkableObject_var rerouted;
  VekBaseUnknown_var target = link->GetTarget();
  if (VekIPrdObject_var(target))
    VekDfsLinksToolbox::BuildDftLink(root, path, link->GetRepInstance(0), rerouted.Receive());
  else
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(target), root, path, nullptr,
                                        rerouted.Receive());
  return rerouted;
}

class VekDrawingRelationSpecifications : public VekOmbRelationSpecifications {
  VEK_COMPONENT(VekDrawingRelationSpecifications)
 public:
  VekDrawingRelationSpecifications() = default;
  explicit VekDrawingRelationSpecifications(VekIContainer& drawing) {
    for (const VekBaseUnknown_var& links : drawing.ListMembersHere(VekIOmbRelations::ClassName()))
      for (const LinkPlace& place : PlacesIn(links))
        if (VekIDftLinkableObject_var link = place.Resolve()) relations_.push_back({place, link, {}});
  }

  bool Next() override { return ++present_ <= static_cast<int>(relations_.size()); }
  VekListPtrVekIPLMComponent GetPath() override {
    VekListPtrVekIPLMComponent path;
    const VekIDftLinkableObject_var& link = relations_[present_ - 1].link;
    link->GetComponentsOfPath(path);
    if (!path.Size()) path.Append(VekIPLMComponent_var(link->GetRootProduct()));
    path.RemoveNulls();
    return path;
  }
  void SetNewPath(const VekListPtrVekIPLMComponent& path) override {
    VekListValVekIPLMComponent_var& newPath = relations_[present_ - 1].newPath;
    newPath.RemoveAll();
    for (VekIPLMComponent* component : path) newPath.Append(component);
  }
  // All or nothing: a drawing that is rerouted in part would show two products.
  HRESULT Apply() override {
    std::vector<std::pair<const LinkPlace*, VekIDftLinkableObject_var>> rerouted;
    for (const Relation& relation : relations_) {
      if (!relation.newPath.Size()) continue;
      rerouted.emplace_back(&relation.place, Reroute(relation.link, relation.newPath));
      if (!rerouted.back().second) return E_FAIL;
    }
    for (const auto& [place, link] : rerouted)
      if (HRESULT rc =
              VekDfsLinksToolbox::SetExternalObject(link, place->feature, place->key, place->position);
          FAILED(rc))
        return rc;
    return rerouted.empty() ? S_FALSE : S_OK;
  }

 private:
  struct Relation {
    LinkPlace place;
    VekIDftLinkableObject_var link;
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
