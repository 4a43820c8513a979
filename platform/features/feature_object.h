// The object behind every feature, plain or early. All data lies here; VekSpecObjectExt works on it.
// Inside this service only.
#pragma once

#include <typeinfo>

#include "platform/features/types.h"
#include "platform/features/values.h"

namespace vek {
struct FeatureChange;

// One counter for all documents, which never falls: a greater stamp changed later.
class Stamps {
 public:
  static int Next() { return ++last_; }
  static int Last() { return last_; }
  static void Raise(int seen) { last_ = std::max(last_, seen); }

 private:
  static int last_;
};

// The interface's answer of an object; any object answers an empty name.
VekBaseUnknown_var Ask(VekBaseUnknown* object, const char* interfaceName);
// The feature that a value leads to; null when it is neither link nor component.
VekFeature* FeatureIn(const Value& value);
Value LinkTo(VekFeature* feature);
void SawLinkOrder(unsigned order);  // of a link that was saved: new ones come behind it
bool Fits(const Value& value, int kind);
}  // namespace vek

class VekFeature : public VekSpecObjectExt,
                   public VekIDescendants,
                   public VekIAlias,
                   public VekILinkableObject,
                   public VekIProperty,
                   public VekIOwner {
  VEK_COMPONENT(VekFeature, VekSpecObjectExt)
 public:
  explicit VekFeature(vek::FeatureType* type, bool isEarly = false)
      : VekSpecObjectExt(this), type(type), isEarly_(isEarly) {}
  // The object behind any interface of a feature; null when there is none.
  static VekFeature* Of(VekBaseUnknown* object);
  // Whoever answers the interface for this feature, its late type's extension before the object itself.
  template <class Interface>
  VekHandle<Interface> As() {
    attributes.Prefetch();
    return VekHandle<Interface>(Object());
  }
  // This one. A conversion reads its front, which may still have to come from memory.
  VekBaseUnknown* Object() {
    return reinterpret_cast<VekBaseUnknown*>(reinterpret_cast<char*>(this) + toObject_);
  }
  int IsNull() const override { return !isPresent; }

  // ---- Values. Positions count from 1; 0 as in VekISpecAttrAccess. ----
  // Null when this feature has no such attribute.
  vek::AttributeKey* FindKey(std::string_view name);
  vek::AttributeKey* FindKey(const VekISpecAttrKey* key);
  int Count(const VekISpecAttrKey* key);
  // The default of the type when there is no value; nothing when that has none either.
  const vek::Value& Read(const VekISpecAttrKey* key, int position);
  // A component that loses its place is deleted.
  HRESULT Write(const VekISpecAttrKey* key, vek::Value value, int position);
  // All that the list holds then.
  HRESULT WriteDoubles(const VekISpecAttrKey* key, const VekRawColldouble& values);
  HRESULT RemoveElement(const VekISpecAttrKey* key, int position);
  HRESULT Unset(const VekISpecAttrKey* key);
  int StampOf(const VekISpecAttrKey* key);
  // Hands back the one that bears the name already.
  vek::AttributeKey* AddAttribute(vek::AttributeKey* key, bool isInput);
  HRESULT RemoveAttribute(const vek::AttributeKey* key);

  // An early field; the kind tells links, texts and owned objects apart.
  const vek::Value& ReadField(int kind, int number);
  HRESULT WriteField(int kind, int number, vek::Value value);

  // Every value that may lead to a feature, in the order of the type, then those of early fields.
  template <class Function>
  void ForEachLead(Function function) {
    if (attributes.LeadToFeatures())
      for (vek::Attribute& attribute : attributes.Change())
        if (attribute.MayLead()) vek::ForEachIn(attribute.value, function);
    if (block)
      for (auto& field : block->others.All()) function(field.value);
  }
  std::vector<VekHandle<VekFeature>> Components();
  // Calls `function(value)` for each element of a list, or for the one value. There may be none.
  template <class Function>
  void ForEachValue(const VekISpecAttrKey* key, Function function) {
    const vek::Attribute* written = isPresent ? attributes.Find(key) : nullptr;
    if (!written)
      for (int i = 1, count = Count(key); i <= count; ++i) function(Read(key, i));
    else if (vek::IsSet(written->value))
      vek::ForEachIn(written->value, function);
  }
  // Components and links, those of one attribute or of all inputs.
  std::vector<VekHandle<VekFeature>> FeaturesIn(const VekISpecAttrKey* key);
  std::vector<VekHandle<VekFeature>> Inputs();
  // What links to this feature, as VekISpecAttrAccess promises.
  std::vector<VekFeature*> PointingFeatures();

  // ---- Life, links and fathers ----
  bool MayChange() const { return isPresent && container; }
  bool IsEarly() const { return isEarly_; }
  // To be called when something changes, once undo has kept what it was.
  void Stamp();
  // Lets the target of a link know it, and a component its father. A value whose feature is gone is emptied.
  void Connect(vek::Value& value);
  void Disconnect(vek::Value& value);
  void ConnectAll();
  void DisconnectAll();
  bool IsInside(const VekFeature* other) const;  // is it, or stands below it
  // A plain link stays in its container, or leads to and from one that belongs to no document.
  bool MayLinkTo(const VekFeature* other) const;
  // Takes out the value that holds a component, or that is a link.
  void TakeOut(const VekFeature* child, const vek::FeatureLink* link);
  bool IsInClipboard() const;
  void LeaveFather();
  void InsertComponent(vek::AttributeKey* list, int position, const VekHandle<VekFeature>& child);
  void Delete();
  void ForgetStrangers();  // empties the links that come from other containers
  void DropValues();       // of a feature that nobody can bring back

  // Of early types only.
  VekOsmEarlyEmulator* GetEmulator() const { return IsEarly() ? type->Emulator() : nullptr; }
  VekUnicodeString InternalName() const;
  VekUnicodeString DisplayName() const;
  void Rename(const VekUnicodeString& name);

  void Append(VekISpecObject* feature) override;
  void Insert(int position, VekISpecObject* feature) override;
  void RemovePosition(int position) override;
  void RemoveAll() override;
  int GetNumberOfDirectChildren() override;
  void SetPosition(VekISpecObject* feature, int position) override;
  VekISpecObject_var GetElementAt(int position) override;
  int GetPositionOf(VekISpecObject* feature) override;
  void GetDirectChildren(const char* interfaceName, VekListValVekISpecObject_var& children) override;
  void GetAllChildren(const char* interfaceName, VekListValVekISpecObject_var& children) override;

  void SetAlias(const VekUnicodeString& alias) override { Rename(alias); }
  VekUnicodeString GetAlias() override { return DisplayName(); }

  VekDocument* GetDocument() override;
  VekIContainer* GetContainer() override;

  HRESULT GetProperty(const VekUnicodeString& name, CORBAAny& value) override;
  HRESULT SetProperty(const VekUnicodeString& name, const CORBAAny& value) override;
  HRESULT ListProperties(VekListValVekUnicodeString& names) override;
  HRESULT RemoveProperty(const VekUnicodeString& name) override;

  HRESULT SetOwnerName(const char16_t* name) override;
  HRESULT SetOwnerName(const VekUnicodeString* name) override;
  HRESULT GetOwnerName(char16_t** name) override;
  HRESULT GetOwnerName(VekUnicodeString* name) override;

  // ---- State. What is used most comes last: there it shares a line of memory with the count of references.
  std::vector<vek::FeatureLink*> links;    // that lead here
  std::unique_ptr<vek::EarlyBlock> block;  // of early objects that have one
  int number = 0;                          // in display names; of early objects the tag
  int created = 0;                         // a stamp
  using Names = std::pair<VekUnicodeString, VekUnicodeString>;
  std::unique_ptr<Names> names;          // internal and display name, where somebody gave them
  vek::FeatureChange* change = nullptr;  // what the open transaction keeps of it
  int tag = 0;                           // in the container, in the order of creation
  int stamp = 0;
  VekFeatureContainer* container = nullptr;
  std::byte room_[16];  // fills the line before
  VekFeature* father = nullptr;
  vek::FeatureType* type;
  vek::Attributes attributes;
  bool isPresent = true;  // false once deleted, until undo brings it back
  bool isUpToDate = false, mustBuild = false, isUpdating = false, isDeleting = false;
  bool isModifying : 1 = false, isModified : 1 = false;  // between OpenModification and CloseModification

 protected:
  VekObjectKind* Kind() const override { return type->plainKind; }

 private:
  vek::Attribute& Changing(vek::AttributeKey* key);
  void EraseValue(vek::AttributeKey* key, int index);
  void EmptyLinksToThis();

  const bool isEarly_;
  const std::uint8_t toObject_ = static_cast<std::uint8_t>(
      reinterpret_cast<char*>(static_cast<VekBaseUnknown*>(this)) - reinterpret_cast<char*>(this));
};

// An early object answers for its block, too.
class VekEarlyFeature : public VekFeature, public VekIEarlySpec {
  VEK_COMPONENT(VekEarlyFeature, VekFeature)
 public:
  explicit VekEarlyFeature(vek::FeatureType* type) : VekFeature(type, true) {}

  void OpenModification() override { isModifying = true; }
  void CloseModification() override { isModifying = isModified = false; }
  int GetInteger(int number) override;
  void SetInteger(int value, int number) override;
  double GetDouble(int number) override;
  void SetDouble(double value, int number) override;
  void SetDoubleList(const VekRawColldouble& values) override;
  VekUnicodeString GetString(int number) override;
  void SetString(const VekUnicodeString& value, int number) override;
  VekOctets GetOctets(int number) override;
  VekISpecObject_var GetObject(int number) override;
  void SetObject(VekBaseUnknown* feature, int number, int = 0, int = 0) override;
  VekISpecObject_var GetOwnedObject(int number) override;
  void SetOwnedObject(VekBaseUnknown* feature, int number, int = 0, int = 0) override;
  VekBaseUnknown_var GetExternalLink(int number) override;
  void SetExternalLink(VekBaseUnknown* object, int number) override;
  VekBaseUnknown_var GetListObject(int list, int position) override { return nullptr; }
  bool HasField(int kind, int number) override;
  void RemoveField(int kind, int number) override;
  void MarkUndefined(int number) override;
  void UnmarkUndefined(int number) override;
  bool IsMarkedUndefined(int number) override;
  VekISpecObject_var GetOwner() override { return VekSpecObjectExt::GetFather(); }
  VekIContainer* GetContainer() override { return VekFeature::GetContainer(); }
  void AttachBlock(VekEarlyData* block, const char* attributeName, int mode, int = 0, int = 0) override;

 protected:
  VekObjectKind* Kind() const override { return type->earlyKind; }

 private:
  bool MayChangeField(int number);  // keeps the fields for undo, and stamps the object
};

namespace vek {
// As dynamic_cast, in a tenth of the time, but for objects of exactly this class alone. It may miss one.
template <class Class>
Class* CastExact(VekBaseUnknown* object) {
  if (typeid(*object).name() != typeid(Class).name()) return nullptr;
  static const std::ptrdiff_t offset =
      reinterpret_cast<char*>(dynamic_cast<Class*>(object)) - reinterpret_cast<char*>(object);
  return reinterpret_cast<Class*>(reinterpret_cast<char*>(object) + offset);
}
}  // namespace vek

// A view asks this for each of its items, many times.
inline VekFeature* VekFeature::Of(VekBaseUnknown* object) {
  if (!object) return nullptr;
  object = object->GetImpl(0);
  if (VekEarlyFeature* early = vek::CastExact<VekEarlyFeature>(object)) return early;
  if (VekFeature* feature = vek::CastExact<VekFeature>(object)) return feature;
  return dynamic_cast<VekFeature*>(object);
}
