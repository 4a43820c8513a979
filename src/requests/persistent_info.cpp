// Informations that applications keep in a drawing: an owner, named values, and the drawing objects they are
// about.
//
// An information of today links to its objects. In older drawings an edge or point links to its informations:
// those are read and removed, but never written.
#include <memory>
#include <type_traits>

#include "platform/drafting/generated_items.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

// These are the names of attributes as drawings store them; with another name, values already
// stored would no longer be found.
constexpr char kOwner[] = "Owner";
constexpr char kRelated[] = "RelatedDftObjects";

// ---- Owner and related objects ----

class VekDftGenPersistentApplicativeInfoAdpt : public VekIDftGenPersistentApplicativeInfoInternal {
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoAdpt)
 public:
  HRESULT GetOwner(VekUnicodeString& owner) override {
    VekUnicodeString stored = VekFields(GetImpl(0)).GetString(kOwner);
    // An empty text is read as having no owner. `owner` is written only on success.
    if (stored.IsEmpty()) return E_FAIL;
    owner = stored;
    return S_OK;
  }
  HRESULT GetRelatedObjects(VekListValVekBaseUnknown_var** objects) override {
    // The pointer must be null on entry, so that no list of the caller is overwritten. On success
    // it receives a new list that belongs to the caller; without related objects it stays null and
    // the call fails.
    if (!objects || *objects) return E_INVALIDARG;
    VekListValVekBaseUnknown_var related = ListRelated();
    if (!related.Size()) return E_FAIL;
    *objects = new VekListValVekBaseUnknown_var(related);
    return S_OK;
  }
  // Counts the objects at each call instead of keeping a state. An information that lacks the
  // attribute for them has an empty list and is an orphan too.
  bool IsOrphan() override { return !ListRelated().Size(); }
  // S_OK also means that objects are left and nothing was deleted. After a deletion this object
  // must not be used any more, since it goes with its feature.
  HRESULT DeleteIfOrphan() override { return IsOrphan() ? Delete() : S_OK; }

 protected:
  static constexpr const char* kObjects = "VekIDftGenPersistentApplicativeInfoAccess";
  // The one step in which reading differs between the two generations: today the information lists
  // its own links, in older drawings it looks for the objects that point to it.
  virtual VekListValVekBaseUnknown_var ListRelated() = 0;
  HRESULT Delete() {
    VekBaseUnknown_var self = GetImpl(0);  // this object is a part of it
    return SUCCEEDED(VekDibProtectedServices::DeleteSpecAndConnection(self)) ? S_OK : E_FAIL;
  }
};
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoAdpt, VekStandalone, VekNull)

class VekDftGenPersistentApplicativeInfoExt : public VekDftGenPersistentApplicativeInfoAdpt {
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoExt, VekDftGenPersistentApplicativeInfoAdpt)
 public:
  HRESULT SetOwner(const VekUnicodeString& owner) override {
    VekISpecAttribute_var attribute = Find(kOwner);
    // An empty owner is refused because GetOwner could not tell it from a missing one.
    if (owner.IsEmpty()) return E_INVALIDARG;
    return attribute && SUCCEEDED(attribute->SetString(owner)) ? S_OK : E_FAIL;
  }
  bool IsLegacy() override { return false; }
  HRESULT AddRelatedObject(VekBaseUnknown* object) override;
  HRESULT RemoveRelatedObject(VekBaseUnknown* object, unsigned char deleteOrphan) override;

 private:
  // Null when the feature has no attribute of that name, which every caller has to test.
  VekISpecAttribute_var Find(const char* name) { return VekISpecObject_var(GetImpl(0))->GetAttribute(name); }
  VekListValVekBaseUnknown_var ListRelated() override {
    VekISpecAttribute_var related = Find(kRelated);
    return related ? related->ListComponents(kObjects) : VekListValVekBaseUnknown_var();
  }
};
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoExt, VekCodeExtension, "DftGenPersistentAppliInfo")
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoExt, VekIDftGenPersistentApplicativeInfo)
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoExt, VekIDftGenPersistentApplicativeInfoInternal)

// An information may have thousands of objects, but an object has few informations: those are searched.
HRESULT VekDftGenPersistentApplicativeInfoExt::AddRelatedObject(VekBaseUnknown* object) {
  if (!object) return E_INVALIDARG;
  VekIDftGenPersistentApplicativeInfoAccess_var access = object;
  VekISpecAttribute_var related = Find(kRelated);
  // Only objects that can give access to their informations may be related; the search for
  // duplicates below depends on it.
  if (!access || !related) return E_FAIL;
  VekIDftGenPersistentApplicativeInfoAccess::Infos* list = nullptr;
  access->GetAllPersistentApplicativeInfos(&list);
  // The list belongs to this method and is freed on every return. It stays null if the object
  // hands out none, which counts as no information known.
  std::unique_ptr<VekIDftGenPersistentApplicativeInfoAccess::Infos> known(list);
  // The object is linked already: S_FALSE, and no second link is written.
  if (known && known->Locate(VekIDftGenPersistentApplicativeInfo_var(GetImpl(0)))) return S_FALSE;
  return SUCCEEDED(related->SetSpecObject(object)) ? S_OK : E_FAIL;
}

HRESULT VekDftGenPersistentApplicativeInfoExt::RemoveRelatedObject(VekBaseUnknown* object,
                                                                   unsigned char deleteOrphan) {
  if (!object) return E_INVALIDARG;
  VekISpecAttribute_var related = Find(kRelated);
  if (!VekIDftGenPersistentApplicativeInfoAccess_var(object) || !related) return E_FAIL;
  // Taken before the removal, since it decides below whether the removed object was the last one.
  const int count = related->GetListSize();
  // Positions run from 1, so 0 is free to mean not found. The search goes backwards: with three
  // objects and the second one wanted, it tries 3, then stops at 2.
  int position = count;
  while (position > 0 && !(related->GetSpecObject(position) == object)) --position;
  // Nothing was linked, so nothing is deleted either, even if `deleteOrphan` is set and the list
  // is empty.
  if (!position) return S_FALSE;
  if (FAILED(related->RemoveElement(position))) return E_FAIL;
  // A count of 1 before the removal means that no object is left now; with 2 one remains and the
  // information stays. When the deletion fails the call fails, although the link is already gone.
  return deleteOrphan && count == 1 ? Delete() : S_OK;
}

// The information of older drawings can be read and taken off its objects, but its owner cannot be
// set and it takes no new objects. The functions of the base work unchanged on the list that this
// class finds.
class VekDftGenPersistentApplicativeInfoLegacyExt : public VekDftGenPersistentApplicativeInfoAdpt {
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoLegacyExt, VekDftGenPersistentApplicativeInfoAdpt)
 public:
  HRESULT SetOwner(const VekUnicodeString&) override { return E_FAIL; }
  bool IsLegacy() override { return true; }
  HRESULT AddRelatedObject(VekBaseUnknown*) override { return E_FAIL; }
  // The object holds the link.
  HRESULT RemoveRelatedObject(VekBaseUnknown* object, unsigned char deleteOrphan) override {
    if (!object) return E_INVALIDARG;
    VekIDftGenPersistentApplicativeInfoAccess_var access = object;
    // The object has to drop its own link, so the whole request goes to it, including the decision
    // about an information that is left without objects.
    return access ? access->RemovePersistentApplicativeInfo(this, deleteOrphan) : E_FAIL;
  }

 private:
  VekListValVekBaseUnknown_var ListRelated() override {
    VekListValVekBaseUnknown_var objects;
    // The information has no list of its own. It is found from the other end, by asking which
    // objects of this kind point to its feature.
    VekISpecAttrAccess_var(GetImpl(0))->ListPointingObjects(kObjects, objects);
    return objects;
  }
};
// Two types of older features share this class. The second also has named values, which the last
// class below reads.
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoLegacyExt, VekCodeExtension, "DftGenGeomPersistentInfo",
              "DftGenGeomBasicInfo")
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoLegacyExt, VekIDftGenPersistentApplicativeInfo)
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoLegacyExt, VekIDftGenPersistentApplicativeInfoInternal)

// ---- Named values ----

// Each kind has two lists of one length: names, and the values at the same positions.
class VekDftGenPersistentBasicInfoAdpt : public VekIDftGenPersistentBasicInfo {
  VEK_COMPONENT(VekDftGenPersistentBasicInfoAdpt)
 public:
  HRESULT GetInteger(const VekUnicodeString& name, int& value) override {
    return Get("Int", name, &VekISpecAttribute::GetInteger, value);
  }
  HRESULT GetDouble(const VekUnicodeString& name, double& value) override {
    return Get("Double", name, &VekISpecAttribute::GetDouble, value);
  }
  HRESULT GetBoolean(const VekUnicodeString& name, bool& value) override {
    return Get("Boolean", name, &VekISpecAttribute::GetBoolean, value);
  }
  HRESULT GetString(const VekUnicodeString& name, VekUnicodeString& value) override {
    return Get("String", name, &VekISpecAttribute::GetString, value);
  }

 protected:
  struct Values {
    VekISpecAttribute_var names, values;
    // A kind can be used only when both lists exist, since a name without its value would be of no
    // use. Every access tests this first.
    explicit operator bool() const { return names && values; }
    // 0 when there is none of that name.
    int Locate(const VekUnicodeString& name) const {
      // Positions start at 1, and the first equal name wins. Set looks a name up before it adds
      // it, so it never enters the same name twice.
      for (int i = 1; i <= names->GetListSize(); ++i)
        if (names->GetString(i) == name) return i;
      return 0;
    }
  };
  // Builds both names from the kind: "Int" leads to "IntAttrNames" and "IntAttrValues". As the
  // kinds have separate lists, one name may stand for an integer and a text at the same time.
  Values Find(const std::string& kind) {
    VekISpecObject_var feature = GetImpl(0);
    return {feature->GetAttribute(kind + "AttrNames"), feature->GetAttribute(kind + "AttrValues")};
  }

 private:
  template <class Value>
  HRESULT Get(const char* kind, const VekUnicodeString& name, Value (VekISpecAttribute::*get)(int),
              Value& value) {
    Values stored = Find(kind);
    // Missing lists and an unknown name both end as position 0 and fail, with `value` left as it
    // was.
    int position = stored ? stored.Locate(name) : 0;
    if (!position) return E_FAIL;
    // A call through a pointer to member needs the plain pointer, hence Get() on the handle.
    value = (stored.values.Get()->*get)(position);
    return S_OK;
  }
};
VEK_EXTENSION(VekDftGenPersistentBasicInfoAdpt, VekStandalone, VekNull)

class VekDftGenPersistentBasicInfoExt : public VekDftGenPersistentBasicInfoAdpt {
  VEK_COMPONENT(VekDftGenPersistentBasicInfoExt, VekDftGenPersistentBasicInfoAdpt)
 public:
  HRESULT SetInteger(const VekUnicodeString& name, int value) override {
    return Set("Int", name, &VekISpecAttribute::SetInteger, value);
  }
  HRESULT SetDouble(const VekUnicodeString& name, double value) override {
    return Set("Double", name, &VekISpecAttribute::SetDouble, value);
  }
  HRESULT SetBoolean(const VekUnicodeString& name, bool value) override {
    return Set("Boolean", name, &VekISpecAttribute::SetBoolean, value);
  }
  HRESULT SetString(const VekUnicodeString& name, const VekUnicodeString& value) override {
    return Set("String", name, &VekISpecAttribute::SetString, value);
  }
  HRESULT RemoveInteger(const VekUnicodeString& name) override { return Remove("Int", name); }
  HRESULT RemoveDouble(const VekUnicodeString& name) override { return Remove("Double", name); }
  HRESULT RemoveBoolean(const VekUnicodeString& name) override { return Remove("Boolean", name); }
  HRESULT RemoveString(const VekUnicodeString& name) override { return Remove("String", name); }
  HRESULT RemoveAll() override;

 private:
  // Value is deduced from the setter alone; type_identity_t keeps the last parameter out of it.
  // Otherwise a setter that takes a const reference would give two different types for Value, and
  // the call would not compile.
  template <class Value>
  HRESULT Set(const char* kind, const VekUnicodeString& name, HRESULT (VekISpecAttribute::*set)(Value, int),
              const std::type_identity_t<Value>& value) {
    Values stored = Find(kind);
    if (name.IsEmpty()) return E_INVALIDARG;
    if (!stored) return E_FAIL;
    int position = stored.Locate(name);
    // A new name goes to the end of its list, and position 0 does the same for the value. With the
    // names a and b, setting c makes both lists three long, while setting b again only overwrites
    // value 2. The two steps belong together: one alone would shift later values against their
    // names.
    if (!position) stored.names->SetString(name);
    (stored.values.Get()->*set)(value, position);
    return S_OK;
  }
  HRESULT Remove(const char* kind, const VekUnicodeString& name) {
    Values stored = Find(kind);
    if (!stored) return E_FAIL;
    int position = stored.Locate(name);
    if (!position) return S_FALSE;
    // Both lists lose the same position, so all later pairs move down by one together. Removing
    // the first of a, b, c leaves b at 1 and c at 2 in both.
    stored.names->RemoveElement(position);
    stored.values->RemoveElement(position);
    return S_OK;
  }
};
VEK_EXTENSION(VekDftGenPersistentBasicInfoExt, VekCodeExtension, "DftGenPersistentAppliInfoBasic")
VEK_ANSWERS(VekDftGenPersistentBasicInfoExt, VekIDftGenPersistentBasicInfo)

HRESULT VekDftGenPersistentBasicInfoExt::RemoveAll() {
  VekISpecObject_var feature = GetImpl(0);
  VekISpecAttribute_var names = feature->GetAttribute("ExtAttrNames"),
                        features = feature->GetAttribute("3DFeatures");
  // These two attributes are optional: they are emptied when both exist, and their absence is no
  // failure.
  if (names && features) {
    names->Unset();
    features->Unset();
  }
  Values all[] = {Find("Int"), Find("Double"), Find("Boolean"), Find("String")};
  // All four kinds are tested before the first one is emptied, so a failure leaves the named
  // values complete. The two optional attributes above have been emptied by then.
  for (const Values& stored : all)
    if (!stored) return E_FAIL;
  for (const Values& stored : all) {
    stored.names->Unset();
    stored.values->Unset();
  }
  return S_OK;
}

// Reading comes from the base, so older informations use the same attribute names as those of
// today. Every change fails without touching the feature, whatever the name or value.
class VekDftGenPersistentBasicInfoLegacyExt : public VekDftGenPersistentBasicInfoAdpt {
  VEK_COMPONENT(VekDftGenPersistentBasicInfoLegacyExt, VekDftGenPersistentBasicInfoAdpt)
 public:
  HRESULT SetInteger(const VekUnicodeString&, int) override { return E_FAIL; }
  HRESULT SetDouble(const VekUnicodeString&, double) override { return E_FAIL; }
  HRESULT SetBoolean(const VekUnicodeString&, bool) override { return E_FAIL; }
  HRESULT SetString(const VekUnicodeString&, const VekUnicodeString&) override { return E_FAIL; }
  HRESULT RemoveInteger(const VekUnicodeString&) override { return E_FAIL; }
  HRESULT RemoveDouble(const VekUnicodeString&) override { return E_FAIL; }
  HRESULT RemoveBoolean(const VekUnicodeString&) override { return E_FAIL; }
  HRESULT RemoveString(const VekUnicodeString&) override { return E_FAIL; }
  HRESULT RemoveAll() override { return E_FAIL; }
};
VEK_EXTENSION(VekDftGenPersistentBasicInfoLegacyExt, VekCodeExtension, "DftGenGeomBasicInfo")
VEK_ANSWERS(VekDftGenPersistentBasicInfoLegacyExt, VekIDftGenPersistentBasicInfo)
