// Bases from which the library derives the behaviour of its features and early objects.
#pragma once

#include "platform/features/feature.h"
#include "platform/runtime/object_services.h"

class VekFeature;

// Base behaviour of a feature. Every feature answers VekISpecObject and the other interfaces below by itself,
// with these very operations; an extension that derives from this class works on the same data. It answers
// only what its own VEK_ANSWERS lines name, and may call the base version of whatever it overrides.
class VekSpecObjectExt : public VekISpecObject,
                         public VekISpecAttrAccess,
                         public VekINavigateObject,
                         public LifeCycleObject,
                         public VekISpecEvents,
                         public VekInterfaceEvents {
  VEK_COMPONENT(VekSpecObjectExt)
 public:
  VekSpecObjectExt();

  // The next Update calls Build whatever the mark says.
  void MarkForRebuild();

  VekISpecObject_var GetFather() override;
  VekIContainer_var GetFeatContainer() override;
  VekUnicodeString GetName() override;
  VekUnicodeString GetType() override;
  bool IsSubTypeOf(const VekUnicodeString& type) override;
  VekUnicodeString GetDisplayName() override;
  void SetDisplayName(const VekUnicodeString& name) override;
  VekISpecObject_var GetReference() override;
  VekISpecObject_var GetRootFeature() override;
  VekISpecAttribute_var GetAttribute(const VekUnicodeString& name) override;
  VekISpecAttribute_var AddAttribute(const VekUnicodeString& name, int kind, int quality = 0) override;
  VekISpecAttribute_var AddListAttribute(const VekUnicodeString& name, int elementKind,
                                         int quality = 0) override;
  HRESULT RemoveAttribute(const VekUnicodeString& name) override;
  HRESULT RemoveAttribute(VekISpecAttribute* attribute) override;
  HRESULT ChangeFather(VekISpecAttribute* source, VekISpecObject* newFather,
                       VekISpecAttribute* target) override;
  void Remove(const VekBaseUnknown_var& child, int mode = 0) override;
  int Update(const VekBaseUnknown_var& context = nullptr) override;
  int Build() override;
  bool IsUpToDate(const VekBaseUnknown_var& context = nullptr) override;
  void SetUpToDate(bool upToDate) override;
  int GetUpdateStamp() override;
  bool IsOlderThan(VekISpecObject* other) override;
  unsigned GetTimeStamp() override;
  VekListValVekBaseUnknown_var* GetImplementationValue(int which = 0) override;

  VekISpecAttrKey_var GetAttrKey(const VekUnicodeString& name) override;
  bool HasValue(VekISpecAttrKey* key) override;
  HRESULT Unset(VekISpecAttrKey* key) override;
  int GetInteger(VekISpecAttrKey* key, int position = 0) override;
  double GetDouble(VekISpecAttrKey* key, int position = 0) override;
  bool GetBoolean(VekISpecAttrKey* key, int position = 0) override;
  VekUnicodeString GetString(VekISpecAttrKey* key, int position = 0) override;
  VekOctets GetOctets(VekISpecAttrKey* key, int position = 0) override;
  VekISpecObject_var GetSpecObject(VekISpecAttrKey* key, int position = 0) override;
  HRESULT SetInteger(VekISpecAttrKey* key, int value, int position = 0) override;
  HRESULT SetDouble(VekISpecAttrKey* key, double value, int position = 0) override;
  HRESULT SetBoolean(VekISpecAttrKey* key, bool value, int position = 0) override;
  HRESULT SetString(VekISpecAttrKey* key, const VekUnicodeString& value, int position = 0) override;
  HRESULT SetOctets(VekISpecAttrKey* key, const VekOctets& value, int position = 0) override;
  HRESULT SetSpecObject(VekISpecAttrKey* key, VekBaseUnknown* feature, int position = 0) override;
  int GetListSize(VekISpecAttrKey* key) override;
  HRESULT RemoveElement(VekISpecAttrKey* key, int position) override;
  VekListValVekBaseUnknown_var ListComponents(VekISpecAttrKey* key, const char* interfaceName) override;
  HRESULT GetExternalObject(VekISpecAttrKey* key, int position, int option,
                            VekBaseUnknown_var& object) override;
  HRESULT SetExternalObject(VekISpecAttrKey* key, VekBaseUnknown* object, int position = 0) override;
  int GetStamp(VekISpecAttrKey* key) override;
  HRESULT ListPointingObjects(const char* interfaceName, VekListValVekBaseUnknown_var& objects) override;

  VekListValVekUnicodeString* GetIdentificators() override;
  VekListValVekBaseUnknown_var* GetChildren() override;
  void remove(int mode = 0) override;

 protected:
  explicit VekSpecObjectExt(VekFeature* feature) : feature_(feature) {}
  VekFeature* feature_;  // whose data these operations work on
};

// LifeCycleObject alone, for extensions of early objects and features: `remove` deletes the extended object.
class VekSpecLifeCycleObjectExt : public virtual LifeCycleObject {
  VEK_COMPONENT(VekSpecLifeCycleObjectExt)
 public:
  void remove(int mode = 0) override;
};

// Base of the extensions that name a feature.
class VekEOsmAlias : public VekIAlias {
  VEK_COMPONENT(VekEOsmAlias)
 public:
  // Both reach the feature's display name, which by default holds a ".".
  void SetAlias(const VekUnicodeString& alias) override;
  VekUnicodeString GetAlias() override;
};

// ---- Copy and paste ----

// How features are copied; base of the classes that copy more, or less. Containers answer with it, too: they
// copy into the clipboard, which holds one copy at a time, and paste from it.
class ObjectCCP_SPEC : public VekICutAndPastable {
  VEK_COMPONENT(ObjectCCP_SPEC)
 public:
  void ListExtractFormats(VekListPtrVekFormat& formats) override;
  int BoundaryExtract(Objects& objects, Objects* more, VekFormat* format) override;
  int Extract(Objects& extracted, const Objects& objects, VekFormat* format) override;
  void ListPasteFormats(VekListPtrVekFormat& formats) override;
  int Paste(const Objects& extracted, const Objects* targetPaths, VekFormat* format,
            Objects& pasted) override;
  // Copies attributes, early fields and components; each component decides by its own Create.
  int Create(VekBaseUnknown_Associations& copies, VekFormat* format) override;
  // Links between copied objects lead to the copies; other links, and external ones, stay. 0 when this object
  // is no copy. The landing list has one path: it ends in the object that was pasted, and brought this one.
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override;
  void ListLinkFormats(VekListPtrVekFormat& formats) override {}
  int Link(Objects& linked, const Objects& objects, VekFormat* format) override { return 0; }
  void ListRemoveFormats(VekListPtrVekFormat& formats) override {}
  int BoundaryRemove(Objects& objects, Objects* more, VekFormat* format) override { return 0; }
  int Remove(const Objects& objects, VekFormat* format) override;

 protected:
  // Called before anything is copied, with the leaf of the target path, which may be null. Throws to refuse.
  virtual void CheckPaste(const Objects& extracted, VekBaseUnknown* target) {}
  // Puts a pasted feature that found no father yet below the leaf of the target path, before its Update.
  virtual void Adopt(const VekISpecObject_var& copy, VekBaseUnknown* target);
};

// The same for early objects.
class ObjectCCP_EARLYSPEC : public ObjectCCP_SPEC {
  VEK_COMPONENT(ObjectCCP_EARLYSPEC, ObjectCCP_SPEC)
};

// ---- Early types ----

// The fields of an early object, made by VekOsmCreateEarlateBlockByName and handed to AttachBlock. Derived
// classes add a static Create() only.
class VekEarlyData {
 public:
  virtual ~VekEarlyData() = default;
};

// Behaviour of one early type. Make one object of a derived class when the library is loaded, and register
// it.
class VekOsmEarlyEmulator {
 public:
  // Also takes back every type it was registered for.
  virtual ~VekOsmEarlyEmulator();
  virtual void OnRemove(const VekBaseUnknown_var& object) {}
  // Once, when the object was created: attaches its block.
  virtual void OnInit(const VekBaseUnknown_var& object) {}
  virtual void BeforeStream(const VekBaseUnknown_var& object) {}
  virtual void AfterNotifyImpact(const VekBaseUnknown_var& object) {}
  // Asked before IsUpToDate answers; it may mark the object. The object is up to date when it succeeds and
  // the object is not marked.
  virtual HRESULT BeforeIsUpToDate(const VekBaseUnknown_var& object) { return S_OK; }
  virtual void AfterSetUpToDate(const VekBaseUnknown_var& object) {}
  virtual void BeforeUpdate(const VekBaseUnknown_var& object) {}
  // The integer field that holds the tag of the object's geometry; 0 when it has none.
  virtual int GetGeometryField() const { return 0; }

  // False when another emulator has the type.
  bool Register(const char* lateType);
};

// ---- Links ----

// A change of an external link.
class VekOsmLinkEvent {
 public:
  explicit VekOsmLinkEvent(const VekISpecObject_var& feature) : feature_(feature) {}
  // The feature whose link changed.
  VekISpecObject_var GetFeature() const { return feature_; }

 private:
  VekISpecObject_var feature_;
};

// Hears of external links, once registered with VekOsmSession.
class VekOsmLinkListener : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekOsmLinkListener)
 public:
  virtual void OnLinkSolved(VekOsmLinkEvent& event) {}    // a link found its target
  virtual void OnLinkRerouted(VekOsmLinkEvent& event) {}  // a set link got another target
  virtual void OnLinkUnsolved(VekOsmLinkEvent& event) {}  // a link lost its target, or was emptied
  virtual void OnLinkModified(VekOsmLinkEvent& event) {}  // after any of the three
  virtual void BeforeOnLinkSolved(VekOsmLinkEvent& event) {}
  virtual void BeforeOnLinkRerouted(VekOsmLinkEvent& event) {}
  virtual void BeforeOnLinkUnsolved(VekOsmLinkEvent& event) {}
  virtual void AfterOnLinkSolved(VekOsmLinkEvent& event) {}
  virtual void AfterOnLinkRerouted(VekOsmLinkEvent& event) {}
  virtual void AfterOnLinkUnsolved(VekOsmLinkEvent& event) {}
};
