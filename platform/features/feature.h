// Features, their attributes, and early objects: the interfaces.
//
// An attribute is missing (no key), unset (a key without value: getters answer the type's default, else 0,
// 0.0, false, "" or null) or set. Positions count from 1. Position 0 is the single value, or the first of a
// list; written on a list it appends. Writing past the end extends a list, reading past the end answers the
// default.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/runtime/components.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/events.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekISpecAttrKey);
VEK_HANDLES(VekISpecAttribute);
VEK_HANDLES(VekISpecAttrAccess);
VEK_HANDLES(VekISpecEvents);
VEK_HANDLES(VekIEarlySpec);
class VekEarlyData;

// A sequence of bytes.
using VekOctets = std::vector<std::uint8_t>;

// ---- Attributes ----

enum VekAttributeKind {
  VekRealAttribute = 7,
  VekBooleanAttribute = 8,
  VekOctetAttribute = 10,  // in lists only; each element an integer from 0 to 255
  VekStringAttribute = 18,
  VekFeatureAttribute = 23,   // a link to a feature
  VekExternalAttribute = 24,  // a link to an object of another container, or octets
  VekListAttribute = 25,
  VekComponentAttribute = 26,  // a feature that this one holds: its father
  VekIntegerAttribute = 28,
};

// One shared object for each name and kind: keys are compared by pointer.
class VekISpecAttrKey : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISpecAttrKey)
  virtual VekUnicodeString GetName() = 0;
  // VekListAttribute for any list.
  virtual int GetKind() = 0;
};

// The attributes of a feature.
class VekISpecAttrAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISpecAttrAccess)
  // Null when this feature has no such attribute.
  virtual VekISpecAttrKey_var GetAttrKey(const VekUnicodeString& name) = 0;
  virtual bool HasValue(VekISpecAttrKey* key) = 0;
  // Empties a single value or a list.
  virtual HRESULT Unset(VekISpecAttrKey* key) = 0;

  virtual int GetInteger(VekISpecAttrKey* key, int position = 0) = 0;
  virtual double GetDouble(VekISpecAttrKey* key, int position = 0) = 0;
  virtual bool GetBoolean(VekISpecAttrKey* key, int position = 0) = 0;
  virtual VekUnicodeString GetString(VekISpecAttrKey* key, int position = 0) = 0;
  virtual VekOctets GetOctets(VekISpecAttrKey* key, int position = 0) = 0;
  // A link or a component.
  virtual VekISpecObject_var GetSpecObject(VekISpecAttrKey* key, int position = 0) = 0;

  // E_FAIL when the feature lacks the attribute, or the attribute is of another kind.
  virtual HRESULT SetInteger(VekISpecAttrKey* key, int value, int position = 0) = 0;
  virtual HRESULT SetDouble(VekISpecAttrKey* key, double value, int position = 0) = 0;
  virtual HRESULT SetBoolean(VekISpecAttrKey* key, bool value, int position = 0) = 0;
  virtual HRESULT SetString(VekISpecAttrKey* key, const VekUnicodeString& value, int position = 0) = 0;
  virtual HRESULT SetOctets(VekISpecAttrKey* key, const VekOctets& value, int position = 0) = 0;
  // Null empties the link. A component gets this feature as its father; the one whose place it takes is
  // deleted. A feature of another document needs an external link: E_INVALIDARG.
  virtual HRESULT SetSpecObject(VekISpecAttrKey* key, VekBaseUnknown* feature, int position = 0) = 0;

  virtual int GetListSize(VekISpecAttrKey* key) = 0;
  // Later positions move up. A component is deleted.
  virtual HRESULT RemoveElement(VekISpecAttrKey* key, int position) = 0;
  // The elements that answer the interface, in the order of the list; links too.
  virtual VekListValVekBaseUnknown_var ListComponents(VekISpecAttrKey* key, const char* interfaceName) = 0;

  // Object of another container or document. Option 2 answers it only when its document is open, any other
  // option opens the document. Fails when the target is gone.
  virtual HRESULT GetExternalObject(VekISpecAttrKey* key, int position, int option,
                                    VekBaseUnknown_var& object) = 0;
  // Any object that answers VekILinkableObject; null empties the link.
  virtual HRESULT SetExternalObject(VekISpecAttrKey* key, VekBaseUnknown* object, int position = 0) = 0;

  // Changes with the attribute, lists included.
  virtual int GetStamp(VekISpecAttrKey* key) = 0;
  // What links to this feature through any attribute or early field, in the order in which the links were
  // made; its father is left out. An early object also points at the objects that it owns and, when it owns
  // any, at itself.
  virtual HRESULT ListPointingObjects(const char* interfaceName, VekListValVekBaseUnknown_var& objects) = 0;
};

// One attribute of one feature: the operations above without the key.
class VekISpecAttribute : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISpecAttribute)
  virtual VekISpecAttrKey_var GetKey() = 0;
  virtual bool HasValue() = 0;
  virtual HRESULT Unset() = 0;
  virtual int GetInteger(int position = 0) = 0;
  virtual double GetDouble(int position = 0) = 0;
  virtual bool GetBoolean(int position = 0) = 0;
  virtual VekUnicodeString GetString(int position = 0) = 0;
  virtual VekOctets GetOctets(int position = 0) = 0;
  virtual VekISpecObject_var GetSpecObject(int position = 0) = 0;
  virtual HRESULT SetInteger(int value, int position = 0) = 0;
  virtual HRESULT SetDouble(double value, int position = 0) = 0;
  virtual HRESULT SetBoolean(bool value, int position = 0) = 0;
  virtual HRESULT SetString(const VekUnicodeString& value, int position = 0) = 0;
  virtual HRESULT SetOctets(const VekOctets& value, int position = 0) = 0;
  virtual HRESULT SetSpecObject(VekBaseUnknown* feature, int position = 0) = 0;
  virtual int GetListSize() = 0;
  virtual HRESULT RemoveElement(int position) = 0;
  virtual VekListValVekBaseUnknown_var ListComponents(const char* interfaceName) = 0;
  virtual HRESULT GetExternalObject(int position, int option, VekBaseUnknown_var& object) = 0;
  virtual HRESULT SetExternalObject(VekBaseUnknown* object, int position = 0) = 0;
  virtual int GetStamp() = 0;
};

// ---- Features ----

class VekISpecObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISpecObject)
  // The feature that holds this one as a component; null when none does.
  virtual VekISpecObject_var GetFather() = 0;
  // Equal containers: same document.
  virtual VekIContainer_var GetFeatContainer() = 0;
  // Internal name: unique in its container, and stable.
  virtual VekUnicodeString GetName() = 0;
  // The late type.
  virtual VekUnicodeString GetType() = 0;
  virtual bool IsSubTypeOf(const VekUnicodeString& type) = 0;
  // What the user sees: "Section.1" until it is renamed.
  virtual VekUnicodeString GetDisplayName() = 0;
  virtual void SetDisplayName(const VekUnicodeString& name) = 0;
  // The start-up that this feature was made from; null for a start-up itself.
  virtual VekISpecObject_var GetReference() = 0;
  // The topmost father; the feature itself when it has none.
  virtual VekISpecObject_var GetRootFeature() = 0;

  // Null when there is none.
  virtual VekISpecAttribute_var GetAttribute(const VekUnicodeString& name) = 0;
  // Both add it, unset, to this one feature, or hand back the one that is there. Null for an unknown kind.
  // Quality 1: an input; changing it marks the feature for the next update.
  virtual VekISpecAttribute_var AddAttribute(const VekUnicodeString& name, int kind, int quality = 0) = 0;
  virtual VekISpecAttribute_var AddListAttribute(const VekUnicodeString& name, int elementKind,
                                                 int quality = 0) = 0;
  // Added ones only: E_FAIL for those of the type. Components in it are deleted.
  virtual HRESULT RemoveAttribute(const VekUnicodeString& name) = 0;
  virtual HRESULT RemoveAttribute(VekISpecAttribute* attribute) = 0;

  // Moves the feature between component attributes; identity and links are kept.
  virtual HRESULT ChangeFather(VekISpecAttribute* source, VekISpecObject* newFather,
                               VekISpecAttribute* target) = 0;
  // Deletes a component.
  virtual void Remove(const VekBaseUnknown_var& child, int mode = 0) = 0;

  // Updates what the input attributes hold, then builds this feature when it is marked. Answers what Build
  // answered, 0 when there was nothing to do; errors of Build pass on, and leave the mark.
  virtual int Update(const VekBaseUnknown_var& context = nullptr) = 0;
  // Rebuilds now, marked or not.
  virtual int Build() = 0;
  virtual bool IsUpToDate(const VekBaseUnknown_var& context = nullptr) = 0;
  // False marks the feature for the next update.
  virtual void SetUpToDate(bool upToDate) = 0;

  // Stamps count through all documents: the greater one changed last. A component's change is its fathers'
  // too.
  virtual int GetUpdateStamp() = 0;
  virtual bool IsOlderThan(VekISpecObject* other) = 0;
  // Stamp of its creation, which never changes.
  virtual unsigned GetTimeStamp() = 0;
  // Geometry that stands for the feature; the caller deletes the list.
  virtual VekListValVekBaseUnknown_var* GetImplementationValue(int which = 0) = 0;
};

class VekIBuild : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBuild)
  // Called by the update of features that answer it.
  virtual int Build() = 0;
};
VEK_HANDLES(VekIBuild);

// Sent by a feature, through its VekISpecEvents, after it was renamed or rebuilt; the event bears the class
// name.
class VekSpecNotification : public VekNotification {
  VEK_COMPONENT(VekSpecNotification, VekNotification)
 public:
  VekNotification* Clone() const override { return new VekSpecNotification(*this); }
};

class VekISpecEvents : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISpecEvents)
  // Does nothing: events need no connection.
  virtual void ConnectTo(const VekISpecEvents_var&) {}
};

class VekISpecVisible : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISpecVisible)
  virtual HRESULT GetVisibility(int* visibility) = 0;
  virtual HRESULT GetVisibleObject(VekBaseUnknown** object) = 0;
};
VEK_HANDLES(VekISpecVisible);

class VekIDrwUndoRedo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwUndoRedo)
  // Called once on each feature that an undo, a redo or an abort touched.
  virtual void AfterUndoRedo() = 0;
};
VEK_HANDLES(VekIDrwUndoRedo);

// ---- Early objects ----

// A feature whose state is one compact block of numbered fields. Numbers count from 1 in each kind; a field
// that was never written reads as 0, 0.0, "" or null. While no block is attached, writing does nothing.
class VekIEarlySpec : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIEarlySpec)
  // Bracket around a sequence of writes: one stamp for all. Writing without it is allowed.
  virtual void OpenModification() = 0;
  virtual void CloseModification() = 0;

  virtual int GetInteger(int number) = 0;
  virtual void SetInteger(int value, int number) = 0;
  virtual double GetDouble(int number) = 0;
  virtual void SetDouble(double value, int number) = 0;
  // Replaces all real fields, the first value in field 1.
  virtual void SetDoubleList(const VekRawColldouble& values) = 0;
  virtual VekUnicodeString GetString(int number) = 0;
  virtual void SetString(const VekUnicodeString& value, int number) = 0;
  virtual VekOctets GetOctets(int number) = 0;

  // A link to another feature; null empties it.
  virtual VekISpecObject_var GetObject(int number) = 0;
  virtual void SetObject(VekBaseUnknown* feature, int number, int = 0, int = 0) = 0;
  // A feature that this one holds; numbered apart from the links. The replaced one is deleted.
  virtual VekISpecObject_var GetOwnedObject(int number) = 0;
  virtual void SetOwnedObject(VekBaseUnknown* feature, int number, int = 0, int = 0) = 0;
  // Object of another container or document; null when it is gone, or empties the link.
  virtual VekBaseUnknown_var GetExternalLink(int number) = 0;
  virtual void SetExternalLink(VekBaseUnknown* object, int number) = 0;
  // Null: nothing writes such lists.
  virtual VekBaseUnknown_var GetListObject(int list, int position) = 0;

  // Kinds 18 texts, 23 links, 24 external links and octets, 28 integers.
  virtual bool HasField(int kind, int number) = 0;
  virtual void RemoveField(int kind, int number) = 0;
  // A mark on a real field, apart from its value.
  virtual void MarkUndefined(int number) = 0;
  virtual void UnmarkUndefined(int number) = 0;
  virtual bool IsMarkedUndefined(int number) = 0;

  // The father.
  virtual VekISpecObject_var GetOwner() = 0;
  // The container of the object, without reference.
  virtual VekIContainer* GetContainer() = 0;
  // Takes the block over. Of the other arguments none changes anything.
  virtual void AttachBlock(VekEarlyData* block, const char* attributeName, int mode, int = 0, int = 0) = 0;
  virtual void UseBlock(const char*) {}
  virtual void TakeFeature(VekBaseUnknown*) {}
};
