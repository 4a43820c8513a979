// What a feature answers beside VekSpecObjectExt: descendants, document, properties and owner.
#include "platform/features/feature_object.h"
#include "platform/features/storage.h"

using vek::AttributeKey;
using vek::Component;
using vek::Value;

// ---- Descendants ----

// Children are added to the type's first list of components, and have their positions there.
static AttributeKey* ChildList(VekFeature& feature) {
  // The first match in the order of the type counts. A type without such a list gives null, and
  // Insert then does nothing.
  for (const vek::TypeAttribute& attribute : feature.type->Attributes())
    if (attribute.key->isList && attribute.key->kind == VekComponentAttribute) return attribute.key;
  return nullptr;
}

void VekFeature::Append(VekISpecObject* feature) {
  // The position may be one too high when the feature is a child already, since it leaves its
  // place first. InsertComponent limits it to the end: appending A to A, B, C asks for position 4
  // and gives B, C, A.
  Insert(GetNumberOfDirectChildren() + 1, feature);
}

void VekFeature::Insert(int position, VekISpecObject* feature) {
  AttributeKey* list = ChildList(*this);
  // InsertComponent takes the child from its former father, and does nothing when the child is
  // this feature or one above it.
  if (VekFeature* child = Of(feature); list && child) InsertComponent(list, position, child);
}

void VekFeature::RemovePosition(int position) {
  // This deletes the child rather than just letting it go. Positions below 1 count as 1.
  RemoveElement(ChildList(*this), position);
}

void VekFeature::RemoveAll() {
  Unset(ChildList(*this));
}

int VekFeature::GetNumberOfDirectChildren() {
  return Count(ChildList(*this));
}

void VekFeature::SetPosition(VekISpecObject* feature, int position) {
  // Moves only what is in the list already. The position counts once the feature has left its old
  // place: in A, B, C, moving A to 2 first leaves B, C and then gives B, A, C.
  if (GetPositionOf(feature)) Insert(position, feature);
}

VekISpecObject_var VekFeature::GetElementAt(int position) {
  auto component = std::get_if<Component>(&Read(ChildList(*this), position));
  return component ? component->child->As<VekISpecObject>() : nullptr;
}

// Looks from the end to the start. 0 means that the feature is not in this list, even if another
// attribute of this feature holds it.
int VekFeature::GetPositionOf(VekISpecObject* feature) {
  AttributeKey* list = ChildList(*this);
  for (int i = Count(list); i > 0; --i) {
    auto component = std::get_if<Component>(&Read(list, i));
    if (component && component->child == feature) return i;
  }
  return 0;
}

void VekFeature::GetDirectChildren(const char* interfaceName, VekListValVekISpecObject_var& children) {
  // Takes all components, not only those in the list that ChildList finds, so there may be more
  // children here than GetNumberOfDirectChildren counts. A null or empty interface name lets every
  // child through.
  for (const VekHandle<VekFeature>& child : Components())
    if (vek::Ask(child, interfaceName)) children.Append(child->As<VekISpecObject>());
}

// A child whose type has descendants of its own making answers for them.
void VekFeature::GetAllChildren(const char* interfaceName, VekListValVekISpecObject_var& children) {
  for (const VekHandle<VekFeature>& child : Components()) {
    // A child comes before its own descendants, and one that lacks the interface is still searched
    // below.
    if (vek::Ask(child, interfaceName)) children.Append(child->As<VekISpecObject>());
    child->As<VekIDescendants>()->GetAllChildren(interfaceName, children);
  }
}

// The same walk as GetAllChildren, but it follows the components directly, without asking a
// child's VekIDescendants. A type's own way of listing its descendants thus has no effect here.
void VekListAllBelow(VekBaseUnknown* object, const char* interfaceName, VekListValVekISpecObject_var& found) {
  VekFeature* feature = VekFeature::Of(object);
  if (!feature) return;
  for (const VekHandle<VekFeature>& child : feature->Components()) {
    if (vek::Ask(child, interfaceName)) found.Append(child->As<VekISpecObject>());
    VekListAllBelow(child, interfaceName, found);
  }
}

// ---- Document ----

VekDocument* VekFeature::GetDocument() {
  return MayChange() ? container->GetDocument() : nullptr;
}
VekIContainer* VekFeature::GetContainer() {
  return isPresent ? container : nullptr;
}

// ---- Properties and owner: attributes, so that they are saved, copied and undone like these ----

static constexpr std::string_view kPropertyPrefix = "Property.";

// "Width" becomes "Property.Width", which keeps properties apart from attributes of the same name.
static std::string AttributeOf(const VekUnicodeString& property) {
  return std::string(kPropertyPrefix) + property.ToStdString();
}

HRESULT VekFeature::GetProperty(const VekUnicodeString& name, CORBAAny& value) {
  AttributeKey* key = FindKey(AttributeOf(name));
  if (!key) return E_FAIL;
  value = std::visit(
      vek::Cases{
          [](int number) { return CORBAAny(std::int32_t{number}); },
          [](double number) { return CORBAAny(number); },
          [](const vek::Box<std::string>& text) { return CORBAAny(VekUnicodeString(*text)); },
          [](const vek::Box<vek::FeatureLink>& link) { return CORBAAny(link->target->As<VekISpecObject>()); },
          [](const auto&) { return CORBAAny(); }},
      Read(key, 0));
  // An unset property fails like a missing one. So does a value that none of the cases above turns
  // into an any, such as a boolean or a list.
  return value.IsEmpty() ? E_FAIL : S_OK;
}

HRESULT VekFeature::SetProperty(const VekUnicodeString& name, const CORBAAny& any) {
  std::int32_t integer;
  double real;
  VekUnicodeString text;
  VekBaseUnknown_var object;
  int kind;
  Value value;
  // What the any holds decides the kind of the attribute. An object that is no feature ends in
  // E_INVALIDARG, before anything is changed.
  if (SUCCEEDED(any.GetLong(integer))) {
    kind = VekIntegerAttribute;
    value = integer;
  } else if (SUCCEEDED(any.GetDouble(real))) {
    kind = VekRealAttribute;
    value = real;
  } else if (SUCCEEDED(any.GetString(text))) {
    kind = VekStringAttribute;
    value = vek::Box(text.ToStdString());
  } else if (SUCCEEDED(any.GetObject(object)) && Of(object)) {
    kind = VekFeatureAttribute;
    value = vek::LinkTo(Of(object));
  } else {
    return E_INVALIDARG;
  }
  AttributeKey* key = AttributeKey::Get(AttributeOf(name), kind, false);
  // Keys differ by kind as well as by name. When "Width" held 5 and now gets a text, the integer
  // attribute has to go first: AddAttribute would find it by its name and add nothing, and Write
  // would not know the new key. An attribute that the type declares cannot be removed, so the
  // write then fails.
  if (AttributeKey* known = FindKey(key->name); known && known != key) VekFeature::RemoveAttribute(known);
  return AddAttribute(key, false) ? Write(key, std::move(value), 0) : E_FAIL;
}

HRESULT VekFeature::ListProperties(VekListValVekUnicodeString& names) {
  // The names are appended to what the list already holds, without their prefix.
  for (const vek::Attribute& attribute : attributes)
    if (attribute.key->name.starts_with(kPropertyPrefix))
      names.Append(attribute.key->name.substr(kPropertyPrefix.size()));
  return S_OK;
}

HRESULT VekFeature::RemoveProperty(const VekUnicodeString& name) {
  return VekFeature::RemoveAttribute(FindKey(AttributeOf(name)));
}

static AttributeKey* OwnerKey() {
  // The same name and kind give the same key, so this can be called anew for each use.
  return AttributeKey::Get("OwnerName", VekStringAttribute, false);
}

HRESULT VekFeature::SetOwnerName(const char16_t* name) {
  VekUnicodeString text;
  text.BuildFromUTF16(name);
  return SetOwnerName(&text);
}

HRESULT VekFeature::SetOwnerName(const VekUnicodeString* name) {
  if (!name) return E_INVALIDARG;
  // The attribute has to exist before it can be written. Later calls get back the one that is
  // there.
  return AddAttribute(OwnerKey(), false) ? SetString(OwnerKey(), *name) : E_FAIL;
}

HRESULT VekFeature::GetOwnerName(char16_t** name) {
  // The result does not tell whether an owner was ever set: it is S_OK whenever there is a place
  // for the answer.
  if (!name) return E_INVALIDARG;
  *name = GetString(OwnerKey()).ConvertToUTF16();
  return S_OK;
}

HRESULT VekFeature::GetOwnerName(VekUnicodeString* name) {
  if (!name) return E_INVALIDARG;
  *name = GetString(OwnerKey());
  return S_OK;
}
