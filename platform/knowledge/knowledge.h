// Values and parameters of the knowledge language, and the objects that it sees. Lengths are in metres and
// angles in radians, except where a value is given as the user entered it.
//
// Values that are handed out are new objects: put them into a handle. Null means that there is no such value.
#pragma once

#include <vector>

#include "platform/runtime/any.h"
#include "platform/runtime/lists.h"

// ---- Values ----

// Converts between kinds: the real 1.0 is true, the text "2" the integer 2.
class VekIValue : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIValue)
  virtual int AsInteger() = 0;
  virtual double AsReal() = 0;
  virtual VekUnicodeString AsString() = 0;
  virtual bool AsBoolean() = 0;
  // Without reference; null when the value is no object.
  virtual VekBaseUnknown* AsObject() = 0;
};
VEK_HANDLES(VekIValue);

class VekIList : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIList)
  virtual int Count() = 0;
  // From 1; null past the end.
  virtual VekIValue* Item(int position) = 0;
};
VEK_HANDLES(VekIList);

class VekICkeParm : public VekIValue {
  VEK_DECLARE_INTERFACE(VekICkeParm)
  virtual double GetReal() = 0;
  virtual HRESULT SetValue(double value) = 0;
};
VEK_HANDLES(VekICkeParm);

class VekICkeParmFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICkeParmFactory)
  virtual VekICkeParm* CreateLength(const VekUnicodeString& name, double metres) = 0;
};
VEK_HANDLES(VekICkeParmFactory);

// A value as the user entered it: millimetres and degrees.
class VekIParmAsStored : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIParmAsStored)
  virtual double GetStoredValue() = 0;
};
VEK_HANDLES(VekIParmAsStored);

class VekIParmTolerance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIParmTolerance)
  virtual int HasTolerance() = 0;
  // The lower deviation, then the upper one, which goes first into the dimension. E_FAIL when there is none.
  virtual HRESULT GetTolerance(double& lower, double& upper) = 0;
};
VEK_HANDLES(VekIParmTolerance);

// A parameter that keeps its value, its unit and its tolerance.
class VekCkeParm : public VekICkeParm, public VekIParmAsStored, public VekIParmTolerance {
  VEK_COMPONENT(VekCkeParm)
 public:
  enum Kind { Plain, Length, Angle };

  VekCkeParm() = default;
  VekCkeParm(const VekUnicodeString& name, const CORBAAny& value, Kind kind = Plain)
      : name_(name), value_(value), kind_(kind) {}
  const VekUnicodeString& GetName() const { return name_; }
  void SetTolerance(double lower, double upper) { tolerance_ = {lower, upper}; }

  int AsInteger() override { return static_cast<int>(AsReal()); }
  double AsReal() override;
  VekUnicodeString AsString() override;
  bool AsBoolean() override { return AsReal() != 0; }
  VekBaseUnknown* AsObject() override;

  double GetReal() override { return AsReal(); }
  HRESULT SetValue(double value) override;
  double GetStoredValue() override;
  int HasTolerance() override { return !tolerance_.empty(); }
  HRESULT GetTolerance(double& lower, double& upper) override;

 private:
  VekUnicodeString name_;
  CORBAAny value_;
  Kind kind_ = Plain;
  std::vector<double> tolerance_;  // none, or two
};

// Makes values that belong to no document.
class VekParmDictionary {
 public:
  static VekIValue* CreateBoolean(const VekUnicodeString& name, bool value);
  static VekIValue* CreateInteger(const VekUnicodeString& name, int value);
  static VekIValue* CreateReal(const VekUnicodeString& name, double value);
  static VekIValue* CreateString(const VekUnicodeString& name, const VekUnicodeString& value);
  static VekIValue* CreateObject(VekBaseUnknown* object);
  // Answers VekIList; its text is that of its first item.
  static VekIValue* CreateList(const VekUnicodeString& name, const VekListValVekIValue& items);
};

// ---- Parameters of features ----

class VekIParmEvents : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIParmEvents)
  // Event name for AddCallback.
  virtual VekUnicodeString GetChangeEventName() = 0;
};
VEK_HANDLES(VekIParmEvents);

class VekCkeVisitor {
 public:
  virtual ~VekCkeVisitor() = default;
  virtual void Visit(VekBaseUnknown* object) = 0;
};
// Appends the visited objects that answer the interface. The caller deletes it.
VekCkeVisitor* VekCkeCreateStandardVisitor(const char* interfaceName, VekListValVekBaseUnknown_var* found);

// Shows its published content to a visitor.
class VekIParmPublisher : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIParmPublisher)
  virtual HRESULT Visit(VekCkeVisitor* visitor, int recursive) = 0;
};
VEK_HANDLES(VekIParmPublisher);

class VekICkeRelation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICkeRelation)
  // Other than 0 while the relation is active.
  virtual int GetState() = 0;
};
VEK_HANDLES(VekICkeRelation);

// Knowledge face of a PLM object.
class VekICkeObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICkeObject)
  // Null when the object has no such attribute.
  virtual VekIValue_var GetAttributeValue(const VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekICkeObject);

class VekCkeObjectAttrReadServices {
 public:
  static VekIValue_var GetValue(VekICkeObject* object, const VekUnicodeString& name) {
    return object ? object->GetAttributeValue(name) : nullptr;
  }
};

class VekIScalesServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIScalesServices)
  virtual HRESULT GetScale(VekBaseUnknown* object, int* scale) = 0;
};
VEK_HANDLES(VekIScalesServices);

class VekGlobalFunctions2 {
 public:
  // Without reference. None until an application brings them: then every object has the same scale.
  static VekIScalesServices* GetScalesServices();
  static void SetScalesServices(const VekIScalesServices_var& services);
};

// ---- Instances ----

// An object seen by the knowledge language.
class VekIInstance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIInstance)
  virtual VekUnicodeString GetLogicalName() = 0;
  virtual HRESULT SetLogicalName(const VekUnicodeString& name) = 0;
  virtual bool IsPublic() = 0;
  virtual VekUnicodeString Type() = 0;
  virtual bool IsSupporting(const VekUnicodeString& type) = 0;
  virtual VekListValVekUnicodeString ListSupportedTypes() = 0;
  virtual HRESULT AddInstanceListener(VekBaseUnknown* listener) = 0;
  virtual HRESULT RemoveInstanceListener(VekBaseUnknown* listener) = 0;
  virtual void AdviseAttributeChanged(const VekUnicodeString& name) = 0;
  virtual void AdviseDynamicAttributeAdded(const VekUnicodeString& name) = 0;
  virtual void AdviseDynamicAttributeRemoved(const VekUnicodeString& name) = 0;
  virtual void AdviseDynamicAttributeRenamed(const VekUnicodeString& from, const VekUnicodeString& to) = 0;
  virtual void AdviseRemoved() = 0;
  virtual void AdviseModification() = 0;
  virtual void AdviseTypeChanged() = 0;
  virtual HRESULT SetValue(const VekUnicodeString& name, VekIValue* value) = 0;
  virtual VekIValue* GetValue(const VekUnicodeString& name) = 0;
  virtual VekBaseUnknown* GetOwner() = 0;
  virtual void AdviseSpecificEvent(VekBaseUnknown* event) = 0;
};
VEK_HANDLES(VekIInstance);

class VekIInstanceAttributes : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIInstanceAttributes)
  virtual HRESULT SetValue(const VekUnicodeString& name, VekIValue* value) = 0;
  virtual VekIValue* GetValue(const VekUnicodeString& name) = 0;
  virtual VekBaseUnknown* GetOwner() = 0;
};
VEK_HANDLES(VekIInstanceAttributes);

// Answers for an object of a type that declares no attributes: no value can be read or written, and nobody
// listens.
class VekCkeBasicAdapter : public VekIInstance, public VekIInstanceAttributes, public VekIParmPublisher {
  VEK_COMPONENT(VekCkeBasicAdapter)
 public:
  VekIValue* GetValue(const VekUnicodeString& name) override { return nullptr; }
  virtual VekUnicodeString GetTypeName() { return {}; }
  virtual VekUnicodeString GetPackageName() { return {}; }
  // E_FAIL for an attribute that the type does not declare.
  HRESULT SetValue(const VekUnicodeString& name, VekIValue* value) override { return E_FAIL; }

  VekUnicodeString GetLogicalName() override { return {}; }
  HRESULT SetLogicalName(const VekUnicodeString& name) override { return E_NOTIMPL; }
  bool IsPublic() override { return true; }
  VekUnicodeString Type() override { return GetTypeName(); }
  bool IsSupporting(const VekUnicodeString& type) override { return type == GetTypeName(); }
  VekListValVekUnicodeString ListSupportedTypes() override { return {GetTypeName()}; }
  HRESULT AddInstanceListener(VekBaseUnknown* listener) override { return S_FALSE; }
  HRESULT RemoveInstanceListener(VekBaseUnknown* listener) override { return S_FALSE; }
  void AdviseAttributeChanged(const VekUnicodeString& name) override {}
  void AdviseDynamicAttributeAdded(const VekUnicodeString& name) override {}
  void AdviseDynamicAttributeRemoved(const VekUnicodeString& name) override {}
  void AdviseDynamicAttributeRenamed(const VekUnicodeString& from, const VekUnicodeString& to) override {}
  void AdviseRemoved() override {}
  void AdviseModification() override {}
  void AdviseTypeChanged() override {}
  VekBaseUnknown* GetOwner() override { return nullptr; }
  void AdviseSpecificEvent(VekBaseUnknown* event) override {}

  HRESULT Visit(VekCkeVisitor* visitor, int recursive) override { return S_OK; }
};

class VekCkeInstanceAdapter : public VekCkeBasicAdapter {
  VEK_COMPONENT(VekCkeInstanceAdapter, VekCkeBasicAdapter)
};

// Base of the drafting objects that the language sees.
class VekDrwInstanceAdapt : public VekCkeInstanceAdapter {
  VEK_COMPONENT(VekDrwInstanceAdapt, VekCkeInstanceAdapter)
};
