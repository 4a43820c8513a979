/*
 * Keeps the tree of products in memory: containers number the components, references hold their
 * instances and representations, and an instance holds the reference it places, while the way back
 * to the father is a raw pointer that is cleared when the father dies. Edits to attributes, names,
 * positions and children run through VekPrdComponent::Change, which applies the step at once,
 * takes a new stamp from one shared counter and records both directions with VekUndoManager.
 * Containers also turn members into link names and back, and supply the half of an identity by
 * which VekFindPrdComponent tells equal numbers apart.
 */
#include "platform/products/product_model.h"

#include <algorithm>

#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/products/assembly.h"

// The derived classes further down list only the interfaces that they add to these.
VEK_EXTENSION(VekPrdComponent, VekStandalone)
VEK_ANSWERS(VekPrdComponent, VekIPrdObject)
VEK_ANSWERS(VekPrdComponent, VekIPLMComponent)
VEK_ANSWERS(VekPrdComponent, VekIPLMClientCoreSpecializedEntity)
VEK_ANSWERS(VekPrdComponent, VekIPLMIdentifierSet)
VEK_ANSWERS(VekPrdComponent, VekIPsiPLMProperties)
VEK_ANSWERS(VekPrdComponent, VekIPLMNavEntity)
VEK_ANSWERS(VekPrdComponent, VekILinkableObject)
VEK_ANSWERS(VekPrdComponent, VekIAlias)
VEK_ANSWERS(VekPrdComponent, VekINavigateObject)

VEK_EXTENSION(VekPrdReference, VekStandalone)
VEK_ANSWERS(VekPrdReference, VekIProduct)
VEK_ANSWERS(VekPrdReference, VekIPLMNavReference)
VEK_ANSWERS(VekPrdReference, VekIPLMProducts)
VEK_ANSWERS(VekPrdReference, VekIPrdWorkMode)
VEK_ANSWERS(VekPrdReference, VekIDftGenRootOccurrenceMgt)

VEK_EXTENSION(VekPrdRepReference, VekStandalone)
VEK_ANSWERS(VekPrdRepReference, VekIPsiRepresentationReference)
VEK_ANSWERS(VekPrdRepReference, PLMIRepReference)
VEK_ANSWERS(VekPrdRepReference, VekIPsiRepresentationLoadMode)
VEK_ANSWERS(VekPrdRepReference, VekIContainerOfDocument)

VEK_EXTENSION(VekPrdInstance, VekStandalone)
VEK_ANSWERS(VekPrdInstance, VekIProduct)
VEK_ANSWERS(VekPrdInstance, VekIPrdInstance)
VEK_ANSWERS(VekPrdInstance, VekIPLMNavInstance)
VEK_ANSWERS(VekPrdInstance, VekIMovable)

VEK_EXTENSION(VekPrdRepInstance, VekStandalone)
VEK_ANSWERS(VekPrdRepInstance, VekIPrdRepInstance)
VEK_ANSWERS(VekPrdRepInstance, VekIPLMNavRepInstance)

VEK_EXTENSION(VekPrdContainer, VekStandalone)
VEK_CREATES(VekPrdContainer)

namespace {

// Of all documents.
int lastStamp = 0;
int NextStamp() {
  return ++lastStamp;
}
// Counts steps that ran, undo and redo included, so it grows even when a stamp goes back.
unsigned changes = 0;

// Of a father that may have died since.
HRESULT GiveFather(VekPrdReference* father, const IID& iid, void** out) {
  // The result is cleared before the father is looked at, so a caller that gets E_FAIL for a
  // missing father also finds null there.
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  return father ? father->QueryInterface(iid, out) : E_FAIL;
}

}  // namespace

// ---- Components ----

VekPrdComponent::VekPrdComponent(const char* lateType, VekMetaClass* objectClass, VekPrdContainer* container,
                                 const VekUnicodeString& name)
    : kind_(VekLateType::KindOf(lateType, objectClass)),
      container_(container),
      number_(++container->lastNumber_),
      stamp_(NextStamp()),
      name_(name) {
  // The container gets a plain pointer and does not keep the component alive; the destructor must
  // take it out again.
  container->components_[number_] = this;
}

VekPrdComponent::~VekPrdComponent() {
  // The container may have died first; its destructor has then set container_ to null and there is
  // no entry left to erase.
  if (container_) container_->components_.erase(number_);
}

// Joins the number, unique only within its container, with the identity of the container. Without
// a document there is nothing to derive the latter from, so the result is an empty GUID.
GUID VekPrdComponent::GetIdentity() const {
  if (!container_ || !container_->GetDocument()) return {};
  return {static_cast<std::uint64_t>(number_), container_->GetIdentity()};
}

void VekPrdComponent::RestoreStamp(int stamp) {
  stamp_ = stamp;
  // Raises the shared counter to the restored stamp, so that later changes get greater ones: with
  // the counter at 12, restoring 40 makes the next stamp 41.
  lastStamp = std::max(lastStamp, stamp);
}

unsigned VekPrdComponent::CountChanges() {
  return changes;
}

// Who saw it before a change finds it unchanged when that was undone.
void VekPrdComponent::Change(std::function<void()> redo, std::function<void()> undo) {
  // The recorded steps carry this handle, so the component lives as long as they do, and the plain
  // "this" in the callers' lambdas stays valid.
  VekPrdComponent_var self = this;
  auto stamped = [self](const std::function<void()>& step, int stamp) {
    return [self, step, stamp] {
      step();
      self->stamp_ = stamp;
      ++changes;
    };
  };
  // With a stamp of 7 and the shared counter at 12, the change gives 13, undo returns to 7 and
  // redo gives 13 again, not 14. Both stamps are fixed here, before the first run overwrites
  // stamp_.
  const int before = stamp_, after = NextStamp();
  stamped(redo, after)();
  VekUndoManager::Record(stamped(undo, before), stamped(redo, after));
}

// Setting a value equal to the old one still counts as a change, with a new stamp and an undo
// record.
void VekPrdComponent::SetAttribute(const VekUnicodeString& name, const CORBAAny& value) {
  auto write = [this, name](const CORBAAny& any) {
    return [this, name, any] {
      if (any.IsEmpty())
        attributes_.erase(name);
      else
        attributes_[name] = any;
    };
  };
  auto old = attributes_.find(name);
  // Both steps are built, with copies of their values, before Change runs the first, so the old
  // value is taken in time. An attribute that was absent is undone by writing an empty value,
  // which erases it.
  Change(write(value), write(old == attributes_.end() ? CORBAAny() : old->second));
}

static const VekUnicodeString& LooksKey() {
  static const VekUnicodeString key = "Looks";
  return key;
}

// A missing attribute and one that does not hold a string both give default looks.
VekVisPropertiesValues VekPrdComponent::GetLooks() const {
  VekUnicodeString text;
  const auto found = attributes_.find(LooksKey());
  if (found == attributes_.end() || FAILED(found->second.GetString(text))) return {};
  return VekVisPropertiesValues::FromText(text.ToStdString());
}

void VekPrdComponent::SetLooks(const VekVisPropertiesValues& looks) {
  // Empty looks are passed on as an empty value, so the attribute is erased rather than kept with
  // an empty text.
  SetAttribute(LooksKey(), looks.IsEmpty() ? CORBAAny() : CORBAAny(VekUnicodeString(looks.ToText())));
}

void VekPrdComponent::SetAlias(const VekUnicodeString& alias) {
  // The same name again makes no new stamp and no undo record.
  if (alias == name_) return;
  VekUnicodeString old = name_;
  Change([this, alias] { name_ = alias; }, [this, old] { name_ = old; });
}

HRESULT VekPrdComponent::GetIdentifier(VekUnicodeString& text) {
  // The alias and the number: "Wheel" with number 12 gives "Wheel #12".
  text = name_ + " #" + VekUnicodeString().BuildFromNum(number_);
  return S_OK;
}

HRESULT VekPrdComponent::GetValue(const VekUnicodeString& name, VekIValue** value) {
  if (!value) return E_INVALIDARG;
  auto found = attributes_.find(name);
  // Attributes come first, so one that is called "Name" hides the component's own name below.
  if (found != attributes_.end()) return VekIValue_var(new VekCkeParm(name, found->second)).GiveTo(value);
  if (name == "Name") return VekIValue_var(VekParmDictionary::CreateString(name, name_)).GiveTo(value);
  *value = nullptr;
  return E_FAIL;
}

HRESULT VekPrdComponent::GetAttributeValues(const VekUnicodeString& name,
                                            VekListValVekUnicodeString& values) {
  VekIValue_var value;
  // An unknown name adds nothing to the list, and the method still succeeds.
  if (SUCCEEDED(GetValue(name, value.Receive()))) values.Append(value->AsString());
  return S_OK;
}

VekDocument* VekPrdComponent::GetDocument() {
  return container_ ? container_->GetDocument() : nullptr;
}
VekIContainer* VekPrdComponent::GetContainer() {
  return container_;
}

VekListValVekUnicodeString* VekPrdComponent::GetIdentificators() {
  return new VekListValVekUnicodeString{name_};
}

// ---- References ----

VekPrdReference::VekPrdReference(VekPrdContainer* container, const VekUnicodeString& name)
    : VekPrdComponent("PCCMemQemReference", MetaObject(), container, name) {}

VekPrdReference::~VekPrdReference() {
  // Children can outlive this reference through handles held elsewhere. Their father_ is a raw
  // pointer, so it is cleared here, and GetFatherProduct then answers E_FAIL instead of following
  // it.
  for (const VekPrdInstance_var& instance : instances_) instance->father_ = nullptr;
  for (const VekPrdRepInstance_var& representation : representations_) representation->father_ = nullptr;
}

// Writes both ends of the link directly instead of through Change, so no stamp is taken and
// nothing can be undone. The order of the calls becomes the order of the children.
void VekPrdReference::Restore(const VekPrdInstance_var& instance) {
  instances_.push_back(instance);
  instance->father_ = this;
}
void VekPrdReference::Restore(const VekPrdRepInstance_var& representation) {
  representations_.push_back(representation);
  representation->father_ = this;
}

// Sets the list entry and the father together, in both directions, as the two must agree. The
// recorded steps hold the child by handle, which keeps it for a redo after undo has taken it out
// of the list.
template <class Child>
void VekPrdReference::Insert(std::vector<VekHandle<Child>> VekPrdReference::* children,
                             VekHandle<Child> child) {
  Change(
      [this, children, child] {
        (this->*children).push_back(child);
        child->father_ = this;
      },
      [this, children, child] {
        std::erase(this->*children, child);
        child->father_ = nullptr;
      });
}
void VekPrdReference::Add(VekPrdInstance* instance) {
  // The type is spelled out because a raw pointer does not let the compiler deduce
  // VekHandle<Child>.
  Insert<VekPrdInstance>(&VekPrdReference::instances_, instance);
}
void VekPrdReference::Add(VekPrdRepInstance* representation) {
  Insert<VekPrdRepInstance>(&VekPrdReference::representations_, representation);
}

// Takes the child out by pointer identity and remembers its place. From a, b, c, taking b leaves
// a, c, and undo inserts it at index 1 again. That index fits only if later changes to the list
// are undone before this one.
template <class Child>
bool VekPrdReference::Take(std::vector<VekHandle<Child>> VekPrdReference::* children,
                           VekPrdComponent* child) {
  auto found = std::find_if((this->*children).begin(), (this->*children).end(),
                            [&](const VekHandle<Child>& other) { return other.Get() == child; });
  if (found == (this->*children).end()) return false;
  // An own handle, since erasing invalidates the iterator and may drop the last other handle to
  // the child.
  VekHandle<Child> taken = *found;
  auto position = found - (this->*children).begin();
  Change(
      [this, children, taken] {
        std::erase(this->*children, taken);
        taken->father_ = nullptr;
      },
      [this, children, taken, position] {
        (this->*children).insert((this->*children).begin() + position, taken);
        taken->father_ = this;
      });
  return true;
}
bool VekPrdReference::Remove(VekPrdComponent* child) {
  // The kind of the child is not known here, so the second list is searched only when the first
  // does not have it.
  return Take(&VekPrdReference::instances_, child) || Take(&VekPrdReference::representations_, child);
}

bool VekPrdReference::Contains(const VekPrdReference* other) const {
  if (other == this) return true;
  // Each reference below is looked into once, however often it is placed.
  std::vector<const VekPrdReference*> seen = {this};
  // The list grows while it is walked, hence an index and not an iterator, which push_back could
  // invalidate. If A places B twice and B places C, it becomes A, B, C. As nothing enters twice,
  // the walk ends even if the structure had a loop.
  for (std::size_t i = 0; i < seen.size(); ++i) {
    for (const VekPrdInstance_var& instance : seen[i]->instances_) {
      const VekPrdReference* placed = instance->GetPlaced();
      if (placed == other) return true;
      if (std::find(seen.begin(), seen.end(), placed) == seen.end()) seen.push_back(placed);
    }
  }
  return false;
}

HRESULT VekPrdReference::GetFatherProduct(const IID& iid, void** father) {
  // A reference can be placed by many instances and has no single father, so this ends in E_FAIL
  // with a null result.
  return GiveFather(nullptr, iid, father);
}

HRESULT VekPrdReference::ListChildren(const IID& iid, VekListValVekBaseUnknown_var& children) {
  // Only instances are listed here; GetChildren gives the representations as well, and those
  // first.
  for (const VekPrdInstance_var& instance : instances_) {
    void* answer = nullptr;
    // The query serves as a filter: instances without the interface are left out, which is no
    // failure.
    if (FAILED(instance->QueryInterface(iid, &answer))) continue;
    children.Append(instance);
    instance->Release();  // the reference that came with the answer, whose type is not known here
  }
  return S_OK;
}

HRESULT VekPrdReference::GetRootOccurrence(VekIPLMNavOccurrence** occurrence) {
  // The root is remembered weakly, because an occurrence holds its related component and a strong
  // handle here would keep both alive for good. Callers share one root while somebody holds it;
  // after that the next call makes a new one.
  VekIPLMNavOccurrence_var root = rootOccurrence_.Get();
  // The local handle takes the new occurrence before the weak one is set, so it does not die in
  // between.
  if (!root) SetRootOccurrence(root = new VekPrdOccurrence(this));
  return root.GiveTo(occurrence);
}

HRESULT VekPrdReference::SetRootOccurrence(VekIPLMNavOccurrence* occurrence) {
  rootOccurrence_ = occurrence ? VekBaseUnknown_WR(occurrence) : VekBaseUnknown_WR();
  return S_OK;
}

VekListValVekBaseUnknown_var* VekPrdReference::GetChildren() {
  auto* children = new VekListValVekBaseUnknown_var;
  for (const VekPrdRepInstance_var& representation : representations_) children->Append(representation);
  for (const VekPrdInstance_var& instance : instances_) children->Append(instance);
  return children;
}

// ---- Representations ----

VekPrdRepReference::VekPrdRepReference(VekPrdContainer* container, const VekUnicodeString& name,
                                       VekDocument* content)
    : VekPrdComponent("PCCMemQemRepReference", MetaObject(), container, name),
      content_(content),
      saved_{content->GetType(), content->GetIdentifier(), {}} {}
// Leaves content_ empty; GetDocument looks the document up from the saved values when it is first
// needed.
VekPrdRepReference::VekPrdRepReference(VekPrdContainer* container, const VekUnicodeString& name,
                                       const SavedContent& content)
    : VekPrdComponent("PCCMemQemRepReference", MetaObject(), container, name), saved_(content) {}

VekPrdRepReference::SavedContent VekPrdRepReference::GetSavedContent() const {
  SavedContent saved = saved_;
  // An open document knows its present path, which may differ from the one saved, so it takes
  // precedence. Type and identifier stay as they were at construction.
  if (content_) saved.path = content_->GetPath();
  return saved;
}

HRESULT VekPrdRepReference::GetFatherProduct(const IID& iid, void** father) {
  return GiveFather(nullptr, iid, father);
}

VekDocument* VekPrdRepReference::GetDocument() {
  // The base method gives the document that holds the products; an unqualified call would come
  // back to this override without end.
  VekDocument* own = VekPrdComponent::GetDocument();
  // What is found is kept in content_, so the search is done once. After a failure content_ stays
  // null and the next call tries again.
  if (!content_ && own) content_ = own->FindLinkedDocument(saved_.identifier, saved_.path);
  return content_;
}

int VekPrdRepReference::GetUpdateStamp() {
  // Both only grow, so their sum grows exactly when one of them does.
  VekIPrtContainer_var part = GetSpecContainer();
  // Content that is not found, or has no part, adds 0 and leaves the component's own stamp.
  VekISpecObject_var feature = part ? part->GetPart() : nullptr;
  return VekPrdComponent::GetUpdateStamp() + (feature ? feature->GetUpdateStamp() : 0);
}

HRESULT VekPrdRepReference::GetType(VekUnicodeString& type) {
  type = saved_.type;
  return S_OK;
}

VekIContainer_var VekPrdRepReference::GetResultContainer() {
  VekDocument* content = GetDocument();
  return content ? content->GetResultContainer() : nullptr;
}
VekIContainer_var VekPrdRepReference::GetSpecContainer() {
  VekDocument* content = GetDocument();
  return content ? content->GetSpecContainer() : nullptr;
}

// ---- Instances ----

VekPrdInstance::VekPrdInstance(VekPrdContainer* container, const VekUnicodeString& name,
                               VekPrdReference* placed, const VekMathTransformation& position)
    : VekPrdComponent("PCCMemQemInstance", MetaObject(), container, name),
      placed_(placed),
      position_(position) {}

// Does not compare with the old position, so setting the same one again is a change too.
void VekPrdInstance::SetPlacement(const VekMathTransformation& position) {
  VekMathTransformation old = position_;
  Change([this, position] { position_ = position; }, [this, old] { position_ = old; });
}

HRESULT VekPrdInstance::GetFatherProduct(const IID& iid, void** father) {
  return GiveFather(father_, iid, father);
}

HRESULT VekPrdInstance::GetPosition(VekMathTransformation& position) {
  position = position_;
  return S_OK;
}

HRESULT VekPrdInstance::GetRelativePosition(VekMathTransformation& position, VekBaseUnknown* reference, int,
                                            int) {
  position = position_;
  VekMathTransformation from;
  // Expresses the position in the frame of the reference: with pure shifts along x of 50 here and
  // 20 there, the result is 30. Without a reference, or with one that has no position, the
  // position in the father stands.
  if (VekIMovable_var other = reference; other && SUCCEEDED(other->GetPosition(from)))
    position = from.Inverse() * position_;
  return S_OK;
}

VekPrdRepInstance::VekPrdRepInstance(VekPrdContainer* container, const VekUnicodeString& name,
                                     VekPrdRepReference* placed)
    : VekPrdComponent("PCCMemQemRepInstance", MetaObject(), container, name), placed_(placed) {}

HRESULT VekPrdRepInstance::GetFatherProduct(const IID& iid, void** father) {
  return GiveFather(father_, iid, father);
}

// ---- Container ----

namespace {
std::vector<VekPrdContainer*>& AllContainers() {
  // Allocated once and never destroyed, so containers that die while the program shuts down can
  // still take themselves off the list.
  static std::vector<VekPrdContainer*>& all = *new std::vector<VekPrdContainer*>;
  return all;
}
}  // namespace

VekPrdContainer::VekPrdContainer() {
  AllContainers().push_back(this);
}
VekPrdContainer::~VekPrdContainer() {
  std::erase(AllContainers(), this);
  // Components held only from here die now and erase themselves from components_. The loop then
  // meets just the survivors, which others still hold, and detaches them so that their destructors
  // do not touch a dead container.
  references_.clear();
  for (auto& [number, component] : components_) component->container_ = nullptr;
}
const std::vector<VekPrdContainer*>& VekPrdContainer::ListAll() {
  return AllContainers();
}

// Fixed at the first request, with 0 meaning not asked yet. It needs a document, which
// VekPrdComponent::GetIdentity checks before it calls.
std::uint64_t VekPrdContainer::GetIdentity() {
  if (identity_) return identity_;
  std::uint64_t identity = GUID::FromName(GetDocument()->GetIdentifier().ConvertToChar()).high;
  // Reads the candidate by reference, so each round tests the raised value. If a first copy of a
  // document has h, a second one open beside it gets h + 1.
  const auto isTaken = [&](const VekPrdContainer* other) { return other->identity_ == identity; };
  while (std::ranges::any_of(AllContainers(), isTaken)) ++identity;
  return identity_ = identity;
}

VekPrdComponent* VekPrdContainer::Find(int number) const {
  auto found = components_.find(number);
  return found == components_.end() ? nullptr : found->second;
}

VekPrdComponent* VekFindPrdComponent(const VekPLMID& id) {
  if (id.IsNull()) return nullptr;
  for (VekPrdContainer* container : VekPrdContainer::ListAll()) {
    // The low half is the number, which several containers may use, so the whole identity is
    // compared before the component counts as found.
    VekPrdComponent* component = container->Find(static_cast<int>(id.GetIdentity().low));
    if (component && component->GetIdentity() == id.GetIdentity()) return component;
  }
  return nullptr;
}

// A component goes by its number, an occurrence by those of its root and its path: "1/4/9".
VekUnicodeString VekPrdContainer::GetLinkName(VekBaseUnknown* member) {
  VekUnicodeString name;
  auto append = [&](VekPrdComponent* component) {
    if (!name.IsEmpty()) name += "/";
    name += VekUnicodeString().BuildFromNum(component->GetNumber());
  };
  // Members may come in by one of their interfaces; the casts below need the object behind it.
  VekBaseUnknown* object = member ? member->GetImpl() : nullptr;
  // Numbers repeat across containers, so the entry must be this very component. A member of
  // another container gets an empty name.
  if (auto* component = dynamic_cast<VekPrdComponent*>(object);
      component && Find(component->GetNumber()) == component)
    append(component);
  if (auto* place = dynamic_cast<VekPrdPlace*>(object); place && place->GetContainer() == this) {
    append(place->GetRoot()->GetRelated());
    for (VekPrdComponent* component : place->ListPath()) append(component);
    // The path of a root is empty, and the closing slash tells its occurrence, "1/", from the
    // reference itself, "1".
    if (!place->GetFather()) name += "/";
  }
  return name;
}

VekBaseUnknown_var VekPrdContainer::FindLinked(const VekUnicodeString& linkName) {
  std::string text = linkName.ToStdString();
  // atoi stops at the first slash, so "1/4/9" gives 1.
  VekPrdComponent* component = Find(std::atoi(text.c_str()));
  std::size_t slash = text.find('/');
  if (!component || slash == std::string::npos) return component;

  // Only a component that can give a root occurrence may start a path; for others, such as an
  // instance, the answer is null.
  VekIDftGenRootOccurrenceMgt_var root = component;
  VekIPLMNavOccurrence_var occurrence;
  if (!root || FAILED(root->GetRootOccurrence(occurrence.Receive()))) return nullptr;
  VekPrdPlace_var place = dynamic_cast<VekPrdPlace*>(occurrence->GetImpl());
  // For "1/4/9" slash goes from 1 to 2 and reads 4, then from 3 to 4 and reads 9, and then passes
  // the end. For "1/" the loop does not run and the root occurrence is the answer.
  while (place && ++slash < text.size()) {
    // The occurrence of a representation has nothing below it, so a path that goes on from there
    // ends in null.
    auto* above = dynamic_cast<VekPrdOccurrence*>(place.Get());
    place = above ? above->FindChild(std::atoi(text.c_str() + slash)) : nullptr;
    // Without a further slash, find gives npos, which the increment above would wrap to 0 and so
    // restart at the front of the text; the minimum makes the loop end.
    slash = std::min(text.find('/', slash), text.size());
  }
  return place;
}

VekListValVekBaseUnknown_var VekPrdContainer::ListMembersHere(const char* interfaceName) {
  VekListValVekBaseUnknown_var members;
  for (auto& [number, component] : components_) {
    // Asked only to learn whether the interface is there, so the answer is released again. The
    // members come in the order of their numbers, and occurrences are not among them.
    VekBaseUnknown* answer = component->QueryInterface(interfaceName);
    if (!answer) continue;
    members.Append(component);
    answer->Release();
  }
  return members;
}

HRESULT VekPrdContainer::RemoveObject(VekBaseUnknown* object, int) {
  // The mode makes no difference; the removal itself is left to the product services.
  return VekProductServices::Remove(VekIPrdObject_var(object));
}
