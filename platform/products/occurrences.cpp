/*
 * Builds the tree of occurrences below a root product and lets callers walk it, locate objects in
 * it and carry occurrences about as values. An occurrence pairs an instance with the occurrence
 * above it; the root has a product reference instead. Children are made when first asked for and
 * remembered by weak references, so an occurrence lives as long as somebody holds it. Paths,
 * positions and validity are not stored but worked out by climbing from an object to its root. The
 * wrapper goes the other way: it follows a path of instances downwards through FindChild, which
 * refuses a step that does not fit.
 */
#include <algorithm>

#include "platform/products/product_model.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"

VEK_EXTENSION(VekPrdPlace, VekStandalone)
VEK_ANSWERS(VekPrdPlace, VekIPrdObject)
VEK_ANSWERS(VekPrdPlace, VekIMovable)
VEK_ANSWERS(VekPrdPlace, VekILinkableObject)
VEK_ANSWERS(VekPrdPlace, VekIAlias)
VEK_ANSWERS(VekPrdPlace, VekINavigateObject)
VEK_ANSWERS(VekPrdPlace, VekIPsiPLMProperties)
VEK_ANSWERS(VekPrdPlace, PLMIOmbVirtualObjectDescriptor)

VEK_EXTENSION(VekPrdOccurrence, VekStandalone)
VEK_ANSWERS(VekPrdOccurrence, VekIProduct)
VEK_ANSWERS(VekPrdOccurrence, VekIPLMNavOccurrence)

VEK_EXTENSION(VekPrdRepOccurrence, VekStandalone)
VEK_ANSWERS(VekPrdRepOccurrence, VekIPLMNavRepOccurrence)
VEK_ANSWERS(VekPrdRepOccurrence, PLMIRepresentationLoadMode)

namespace {

// The cast is made on the implementing object, so a handle on another of its interfaces works as
// well. Representation occurrences give null, as null itself does.
VekPrdOccurrence* AsOccurrence(VekBaseUnknown* object) {
  return object ? dynamic_cast<VekPrdOccurrence*>(object->GetImpl()) : nullptr;
}

VekPrdReference* FatherOf(VekPrdComponent* instance) {
  return instance ? instance->GetFather() : nullptr;
}

}  // namespace

// ---- What both kinds share ----

VekPrdPlace::VekPrdPlace(const char* lateType, VekMetaClass* objectClass, VekPrdOccurrence* father,
                         VekPrdComponent* related)
    : kind_(VekLateType::KindOf(lateType, objectClass)), father_(father), related_(related) {}

// Climbs until there is no father. Only the constructor for root products passes none, so the cast
// at the end finds a product occurrence.
VekPrdOccurrence* VekPrdPlace::GetRoot() {
  VekPrdPlace* place = this;
  while (place->father_) place = place->father_;
  return AsOccurrence(place);
}

std::vector<VekPrdComponent*> VekPrdPlace::ListPath() const {
  std::vector<VekPrdComponent*> path;
  // Collects from the object upwards and turns the result round afterwards. With B in A in the
  // root it gathers B, A and returns A, B. The root has no father, so its path is empty.
  for (const VekPrdPlace* place = this; place->father_; place = place->father_)
    path.push_back(place->related_);
  std::reverse(path.begin(), path.end());
  return path;
}

// An occurrence has lost its meaning when its instance no longer stands in the product that its
// father places, or when this is so for one further up; hence the recursion. A root is never null.
// Code that holds an occurrence across changes of the structure can ask this before using it.
int VekPrdPlace::IsNull() const {
  return father_ && (FatherOf(related_) != father_->GetPlaced() || father_->IsNull());
}

HRESULT VekPrdPlace::GetFatherProduct(const IID& iid, void** father) {
  if (father_) return father_->QueryInterface(iid, father);
  if (father) *father = nullptr;
  return E_FAIL;
}

HRESULT VekPrdPlace::GetRootProduct(const IID& iid, void** root) {
  return GetRoot()->QueryInterface(iid, root);
}

// Placements are multiplied from the left while climbing, so the outermost one is applied last.
// For B in A in the root the result is A * B: with plain shifts of 10 for A and 5 for B, the
// object is at 15. Representation instances and the root are no product instances and add nothing.
HRESULT VekPrdPlace::GetPosition(VekMathTransformation& position) {
  position = {};
  for (VekPrdPlace* place = this; place; place = place->father_)
    if (auto* instance = dynamic_cast<VekPrdInstance*>(place->GetRelated()))
      position = instance->GetPlacement() * position;
  return S_OK;
}

HRESULT VekPrdPlace::GetRelativePosition(VekMathTransformation& position, VekBaseUnknown* reference, int,
                                         int) {
  GetPosition(position);
  // Both positions are taken from the root and the other one is then undone: an object at 15 seen
  // from one at 10 is at 5. Without a movable reference the position from the root is what
  // remains. The two should therefore stand below the same root.
  VekMathTransformation from;
  if (VekIMovable_var other = reference; other && SUCCEEDED(other->GetPosition(from)))
    position = from.Inverse() * position;
  return S_OK;
}

// The document of the root product, also for an occurrence whose own part has another one.
// GetContainer follows the same rule.
VekDocument* VekPrdPlace::GetDocument() {
  return GetRoot()->GetRelated()->GetDocument();
}
VekIContainer* VekPrdPlace::GetContainer() {
  return GetRoot()->GetRelated()->GetContainer();
}

// Hands out the product reference of the root, whereas the overload with an interface id asks the
// root occurrence.
HRESULT VekPrdPlace::GetRootProduct(VekBaseUnknown** root) {
  return VekBaseUnknown_var(GetRoot()->GetRelated()).GiveTo(root);
}

HRESULT VekPrdPlace::GetPath(VekListPtrVekIPLMComponent& path) {
  for (VekPrdComponent* component : ListPath()) {
    component->AddRef();
    path.Append(component);
  }
  return S_OK;
}

HRESULT VekPrdPlace::GetRepInstance(VekBaseUnknown** instance) {
  // A product occurrence has no representation instance: it gets null and E_FAIL.
  if (!instance) return E_INVALIDARG;
  *instance = nullptr;
  return dynamic_cast<VekPrdRepInstance*>(related_.Get()) ? VekBaseUnknown_var(related_).GiveTo(instance)
                                                          : E_FAIL;
}

// Compares what is designated, not the objects. Two occurrences made at different times, or below
// two root occurrences of one product, are the same when the product and the instances on the path
// agree. The path of a representation occurrence ends with its representation instance, so that is
// compared too.
bool VekPrdPlace::IsSame(PLMIOmbVirtualObjectDescriptor* other) {
  auto* place = other ? dynamic_cast<VekPrdPlace*>(other->GetImpl()) : nullptr;
  return place && place->GetRoot()->GetRelated() == GetRoot()->GetRelated() &&
         place->ListPath() == ListPath();
}

// ---- Occurrences of products ----

VekPrdOccurrence::VekPrdOccurrence(VekPrdReference* root)
    : VekPrdPlace("QemRootOccurrence", MetaObject(), nullptr, root), root_(root) {}
VekPrdOccurrence::VekPrdOccurrence(VekPrdOccurrence* father, VekPrdInstance* instance)
    : VekPrdPlace("QemOccurrence", MetaObject(), father, instance), instance_(instance) {}

VekPrdReference* VekPrdOccurrence::GetPlaced() const {
  // A root has root_ and the others have instance_. The product is asked of the instance at each
  // call and not remembered here.
  return instance_ ? instance_->GetPlaced() : root_;
}

template <class Occurrence, class Instance>
VekPrdPlace_var VekPrdOccurrence::FindOrMake(Instance* instance) {
  // The slot for the instance is made if needed and filled below. While somebody holds the
  // occurrence, a second call for the same instance gives the same object; once it is gone, the
  // weak reference is empty and a new one is made.
  VekBaseUnknown_WR& known = children_[instance];
  if (VekBaseUnknown_var alive = known.Get()) return dynamic_cast<VekPrdPlace*>(alive.Get());
  VekPrdPlace_var made = new Occurrence(this, instance);
  // A strong reference here would keep each child alive as long as its father.
  known = VekBaseUnknown_WR(made);
  return made;
}
VekPrdPlace_var VekPrdOccurrence::Place(VekPrdInstance* instance) {
  return FindOrMake<VekPrdOccurrence>(instance);
}
VekPrdPlace_var VekPrdOccurrence::Place(VekPrdRepInstance* instance) {
  return FindOrMake<VekPrdRepOccurrence>(instance);
}

VekPrdPlace_var VekPrdOccurrence::FindChild(VekPrdComponent* instance) {
  // Keeps the tree consistent: an instance from another product would give an occurrence that is
  // null from the start. Following a path relies on this check to reject wrong steps.
  if (!instance || FatherOf(instance) != GetPlaced()) return nullptr;
  if (auto* product = dynamic_cast<VekPrdInstance*>(instance)) return Place(product);
  return Place(dynamic_cast<VekPrdRepInstance*>(instance));
}

VekPrdPlace_var VekPrdOccurrence::FindChild(int number) {
  // The number is looked up in the container of the placed product, not in that of the root.
  // Whatever is found still has to pass the check of the other overload, which also takes care of
  // null.
  auto* container = dynamic_cast<VekPrdContainer*>(GetPlaced()->GetContainer());
  return container ? FindChild(container->Find(number)) : nullptr;
}

HRESULT VekPrdOccurrence::GetRelatedInstance(VekIPLMNavInstance** instance) {
  // For a root the related object is its reference and not an instance, so there is none to give.
  return VekIPLMNavInstance_var(GetRelated()).GiveTo(instance);
}
HRESULT VekPrdOccurrence::GetRelatedReference(VekIPLMNavReference** reference) {
  return VekIPLMNavReference_var(GetPlaced()).GiveTo(reference);
}

HRESULT VekPrdOccurrence::ListChildren(VekListValVekBaseUnknown_var& children) {
  // Follows the order of the instances and appends, so what the list already holds stays. The
  // handles in the list are what keeps newly made occurrences alive.
  for (const VekPrdInstance_var& instance : GetPlaced()->GetInstances())
    children.Append(Place(instance.Get()));
  return S_OK;
}
HRESULT VekPrdOccurrence::ListRepOccurrences(VekListValVekBaseUnknown_var& occurrences) {
  for (const VekPrdRepInstance_var& instance : GetPlaced()->GetRepresentations())
    occurrences.Append(Place(instance.Get()));
  return S_OK;
}
HRESULT VekPrdOccurrence::GetRepOccurrence(VekIPLMNavRepOccurrence** occurrence, int) {
  if (!occurrence) return E_INVALIDARG;
  *occurrence = nullptr;
  const auto& representations = GetPlaced()->GetRepresentations();
  // Must come before the access to the first element.
  if (representations.empty()) return E_FAIL;
  return VekIPLMNavRepOccurrence_var(Place(representations[0].Get())).GiveTo(occurrence);
}

VekListValVekBaseUnknown_var* VekPrdOccurrence::GetChildren() {
  // Representations come first, then products. The list is made with new and kept nowhere here, so
  // it is the caller's to delete.
  auto* children = new VekListValVekBaseUnknown_var;
  ListRepOccurrences(*children);
  ListChildren(*children);
  return children;
}

// ---- Occurrences of representations ----

VekPrdRepOccurrence::VekPrdRepOccurrence(VekPrdOccurrence* father, VekPrdRepInstance* instance)
    : VekPrdPlace("QemRepOccurrence", MetaObject(), father, instance) {}

HRESULT VekPrdRepOccurrence::GetRelatedRepInstance(VekIPLMNavRepInstance** instance) {
  return VekIPLMNavRepInstance_var(GetRelated()).GiveTo(instance);
}
HRESULT VekPrdRepOccurrence::GetPLMComponent(VekIPLMComponent** component) {
  return VekIPLMComponent_var(GetRelated()).GiveTo(component);
}
HRESULT VekPrdRepOccurrence::GetLoadMode(int* mode) {
  if (!mode) return E_INVALIDARG;
  *mode = VekIPrdWorkMode::EditionMode;
  return S_OK;
}

// A representation looks as its document does, wherever it stands.
class VekPrdShow : public VekExtIVisu {
  VEK_COMPONENT(VekPrdShow, VekExtIVisu)
 public:
  VekRep* BuildRep() override { return Content() ? Content()->BuildRep() : nullptr; }
  VekRep* GetRep() override { return Content() ? Content()->GetRep() : nullptr; }
  VekRep* GiveRep() override { return GetRep(); }

 private:
  // The extension sits on representation instances and on their occurrences, so it first finds out
  // which one it serves; an occurrence is traced back to its instance. The document is looked up
  // at each call. When there is none, the handle is empty and the methods above return null.
  VekI3DGeoVisu_var Content() {
    auto* place = dynamic_cast<VekPrdPlace*>(GetImpl());
    auto* instance = dynamic_cast<VekPrdRepInstance*>(place ? place->GetRelated() : GetImpl());
    return instance ? VekBaseUnknown_var(instance->GetPlaced()->GetDocument()) : VekBaseUnknown_var();
  }
};
VEK_EXTENSION(VekPrdShow, VekCodeExtension, "VekPrdRepInstance", "VekPrdRepOccurrence")
VEK_ANSWERS(VekPrdShow, VekI3DGeoVisu)

// ---- Occurrences as values ----

namespace {

// Follows the instances of a path. An occurrence in it stands for the instance that it shows.
template <class Path>
VekBaseUnknown_var Follow(VekIPLMNavOccurrence* root, const Path& path) {
  // Each round goes down one level from the occurrence reached so far. For the path A, B it looks
  // for A in the root, then for B in the product that A places. An empty path gives the root
  // itself.
  VekPrdPlace_var place = AsOccurrence(root);
  for (VekBaseUnknown* step : path) {
    // Null once a representation occurrence has been reached, as nothing stands below one. A path
    // that goes on after it therefore fails, as does one with a null step.
    VekPrdOccurrence* above = AsOccurrence(place);
    VekBaseUnknown* object = step ? step->GetImpl() : nullptr;
    auto* shown = dynamic_cast<VekPrdPlace*>(object);
    VekPrdComponent* component = shown ? shown->GetRelated() : dynamic_cast<VekPrdComponent*>(object);
    place = above ? above->FindChild(component) : nullptr;
    if (!place) return nullptr;
  }
  return place;
}

}  // namespace

VekPLMOccurrenceWrapper::VekPLMOccurrenceWrapper(VekIPLMNavOccurrence* occurrence)
    : occurrence_(occurrence) {}
VekPLMOccurrenceWrapper::VekPLMOccurrenceWrapper(VekIPLMNavOccurrence* root,
                                                 const VekListValVekIPrdObject_var& path)
    : occurrence_(Follow(root, path)) {}
VekPLMOccurrenceWrapper::VekPLMOccurrenceWrapper(VekIPLMNavOccurrence* root,
                                                 const VekListPtrVekIPLMComponent& path)
    : occurrence_(Follow(root, path)) {}

HRESULT VekPLMOccurrenceWrapper::GetPLMNavRepOccurrenceObject(const IID& iid, void** occurrence) const {
  if (!occurrence) return E_INVALIDARG;
  *occurrence = nullptr;
  VekIPLMNavRepOccurrence_var representation = occurrence_;
  // Only a product occurrence needs the detour over its first representation. An empty wrapper and
  // a product without representations both end with E_FAIL.
  if (VekIPLMNavOccurrence_var product = occurrence_; product && !representation)
    product->GetRepOccurrence(representation.Receive());
  return representation ? representation->QueryInterface(iid, occurrence) : E_FAIL;
}

HRESULT VekPLMOccurrenceWrapper::GetRepReference(const IID& iid, void** reference) const {
  if (!reference) return E_INVALIDARG;
  *reference = nullptr;
  VekIPLMNavRepOccurrence_var representation;
  HRESULT answer =
      GetPLMNavRepOccurrenceObject(VekIPLMNavRepOccurrence::ClassId(), representation.ReceiveAny());
  return FAILED(answer) ? answer : representation->GetRepReference(iid, reference);
}

// Goes down level by level, not branch by branch. With A and B in the root and A1 in A, two levels
// from the root list A, B, A1. Zero levels give an empty list and S_OK; a wrapper that holds no
// product occurrence gives E_FAIL and leaves the iterator as it was.
HRESULT VekPLMOccurrenceWrapper::ScanChildren(int levels, int coreType,
                                              VekPLMOccurrenceIterator& children) const {
  VekIPLMNavOccurrence_var product = occurrence_;
  if (!product) return E_FAIL;
  constexpr int kRepresentations = 3;
  VekListValVekBaseUnknown_var level = {VekBaseUnknown_var(product)}, found;
  for (; levels > 0 && level.Size(); --levels) {
    VekListValVekBaseUnknown_var below;
    for (const VekBaseUnknown_var& occurrence : level) {
      VekIPLMNavOccurrence_var above = occurrence;
      // Representations are taken from the level itself, products from the one below. One level
      // from the root thus lists the representations of the root, and two add those of its direct
      // children.
      if (coreType == kRepresentations) above->ListRepOccurrences(found);
      above->ListChildren(below);
    }
    if (coreType != kRepresentations) found.Append(below);
    level = below;
  }
  children.occurrences_ = found;
  // A used iterator starts again from the front, with its earlier list replaced.
  children.position_ = 0;
  return S_OK;
}

HRESULT VekPLMOccurrenceWrapper::BuildPathElement(VekPathElement* base, VekPathElement** path) const {
  if (!path) return E_INVALIDARG;
  *path = nullptr;
  auto* place = occurrence_ ? dynamic_cast<VekPrdPlace*>(occurrence_->GetImpl()) : nullptr;
  if (!place) return E_FAIL;
  std::vector<VekPrdPlace*> places;
  // Stops before the root, which has no father, so the root is not part of the path. For the root
  // itself nothing is added to the base.
  for (VekPrdPlace* step = place; step->GetFather(); step = step->GetFather()) places.push_back(step);
  // Works on a copy, so the base of the caller does not grow.
  VekPathElement_var built = base ? new VekPathElement(*base) : new VekPathElement;
  // The places were gathered from the object upwards; running backwards adds the one nearest to
  // the root first.
  for (auto step = places.rbegin(); step != places.rend(); ++step) built->AddChildElement(*step);
  return built.GiveTo(path);
}

HRESULT VekPLMOccurrenceIterator::Next(VekPLMOccurrenceWrapper& child) {
  if (position_ >= occurrences_.Size()) return E_FAIL;
  // position_ is the number already delivered, and the list counts from 1, hence the step before
  // the access. With two occurrences the calls read 1 and 2, and the third returns E_FAIL.
  child.occurrence_ = occurrences_[++position_];
  return S_OK;
}

// ---- Services ----

class VekOccurrenceServices : public VekIOccurrenceServices3 {
  VEK_COMPONENT(VekOccurrenceServices)
 public:
  HRESULT GetPathOfFirstInstances(VekBaseUnknown* occurrenceOrInstance,
                                  VekListValVekBaseUnknown_var& path) override {
    VekBaseUnknown* object = occurrenceOrInstance ? occurrenceOrInstance->GetImpl() : nullptr;
    if (auto* place = dynamic_cast<VekPrdPlace*>(object)) {
      // An occurrence knows its full path; for a root that is empty and still S_OK.
      for (VekPrdComponent* component : place->ListPath()) path.Append(component);
      return S_OK;
    }
    // An instance by itself does not tell where it is used, so its path is just the instance. A
    // component that stands in no product fails, and so does null.
    if (!FatherOf(dynamic_cast<VekPrdComponent*>(object))) return E_FAIL;
    path.Append(object);
    return S_OK;
  }
  HRESULT GetOccurrence(VekIPLMNavReference* reference, VekBaseUnknown*, int, int,
                        VekIPLMNavOccurrence** occurrence) override {
    if (!occurrence) return E_INVALIDARG;
    *occurrence = nullptr;
    // The reference keeps its root occurrence itself, so repeated calls go to that one instead of
    // making a tree here.
    VekIDftGenRootOccurrenceMgt_var root = reference;
    return root ? root->GetRootOccurrence(occurrence) : E_FAIL;
  }
};
VEK_EXTENSION(VekOccurrenceServices, VekStandalone)
VEK_ANSWERS(VekOccurrenceServices, VekIOccurrenceServices3)

VekIOccurrenceServices3* VekGetOccurrenceServices() {
  // Made at the first call and never deleted, so callers may use the bare pointer without holding
  // a reference.
  static VekIOccurrenceServices3_var& services = *new VekIOccurrenceServices3_var(new VekOccurrenceServices);
  return services;
}
