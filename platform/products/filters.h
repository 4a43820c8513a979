// Workspace filters, scenes and persistent graphic properties. Filters and scenes are features that stand in
// the document of their product; `choices.h` makes them.
#pragma once

#include "platform/products/components.h"

class VekMathTransformation;
class VekOmxJsonObject;
class VekVisPropertiesValues;
VEK_HANDLES(VekError);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIWSPDefinition);
VEK_HANDLES(VekIWSPPVSResult);
VEK_HANDLES(VekIWSPRootIdentification);

// ---- Workspace filters ----

// The query of a filter; it is only passed on.
class VekIPLMQueryFilter : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMQueryFilter)
};
VEK_HANDLES(VekIPLMQueryFilter);

// A stored query over a product structure.
class VekIWSPPVS : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIWSPPVS)
  virtual HRESULT SetDefinition(VekIWSPDefinition* definition) = 0;
  virtual HRESULT GetDefinition(VekIWSPDefinition** definition) = 0;
  virtual HRESULT GetRootProduct(VekIPrdObject** root) = 0;
  virtual HRESULT GetRootIdentification(VekIWSPRootIdentification** identification) = 0;
  // Expensive. A failure leaves the last error of the process.
  virtual HRESULT Execute(VekIWSPPVSResult** result) = 0;
};
VEK_HANDLES(VekIWSPPVS);

class VekIWSPDefinition : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIWSPDefinition)
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT GetFilters(VekBaseUnknown** first, VekIPLMQueryFilter** query) = 0;
};

class VekIWSPRootIdentification : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIWSPRootIdentification)
  // Whether this component is the filter's root.
  virtual bool IsSame(VekIAdpPLMIdentificator* component) = 0;
};

class VekIWSPPVSResult : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIWSPPVSResult)
  // From the root product down to representations. The caller releases the components and deletes the lists.
  virtual HRESULT GetComponentPaths(VekListPtr<VekListPtrVekIPLMComponent>& paths) = 0;
  virtual HRESULT GetElementsToOpen(VekListPtrVekIAdpPLMIdentificator& elements) = 0;
  virtual HRESULT GetUpdateStamp(int* stamp) = 0;
};

// A filter seen from its product, with two descriptive texts. Answers VekIWSPPVS.
class VekIWSPContextReference : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIWSPContextReference)
  virtual HRESULT GetText1(VekUnicodeString& text) = 0;
  virtual HRESULT GetText2(VekUnicodeString& text) = 0;
  virtual HRESULT SetText1(const VekUnicodeString& text) = 0;
  virtual HRESULT SetText2(const VekUnicodeString& text) = 0;
};
VEK_HANDLES(VekIWSPContextReference);

class VekIWSPContextConnection : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIWSPContextConnection)
  virtual HRESULT GetText1(VekUnicodeString& text) = 0;
  virtual HRESULT GetText2(VekUnicodeString& text) = 0;
  virtual HRESULT SetText1(const VekUnicodeString& text) = 0;
  virtual HRESULT SetText2(const VekUnicodeString& text) = 0;
  virtual HRESULT SetName(const VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIWSPContextConnection);

class VekWSPPVSCopyFactory {
 public:
  virtual ~VekWSPPVSCopyFactory() = default;
  virtual HRESULT Copy(VekIWSPPVS* filter, VekIPLMComponent* product, const VekUnicodeString& name,
                       VekIWSPPVS** copy) = 0;
};
class VekWSPPVSCopyManager {
 public:
  // Its copies have the type "PLMWspSpecPVS" itself, the filters that users make one that derives from it.
  static VekWSPPVSCopyFactory* GetFactory();
};

// Judges a filter before and after its execution.
class VekIDibPLMFilterSpecialization : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDibPLMFilterSpecialization)
  virtual HRESULT GetError(VekIWSPPVS* filter, VekError** error) = 0;
  virtual HRESULT GetError(VekIWSPPVS* filter, VekError* executionError, VekError** error) = 0;
};
VEK_HANDLES(VekIDibPLMFilterSpecialization);
class VekDibPLMFilterSpecializationServices {
 public:
  // One of each class that answers VekIDibPLMFilterSpecialization.
  static HRESULT GetPLMFilterSpecializations(VekListValVekBaseUnknown_var& specializations);
};

class VekAdpPLMExpandFilter {};
// What to load of a product: everything, until a filter filled it.
class VekAdpPLMExpandSpecification {
 public:
  VekAdpPLMExpandSpecification(VekIPrdObject* root, const VekAdpPLMExpandFilter& filter);
  ~VekAdpPLMExpandSpecification();
  VekIPrdObject_var GetRoot() const;
  const VekListValVekBaseUnknown_var& GetOccurrences() const { return occurrences_; }

 private:
  friend class VekAdpExpandSpecification;
  VekBaseUnknown_var root_;
  VekListValVekBaseUnknown_var occurrences_;
};
class VekAdpExpandSpecification {
 public:
  // E_FAIL for a query that is not of this platform.
  static HRESULT FillPyrSpecFromExistingFilter(VekIPLMQueryFilter* filter,
                                               VekAdpPLMExpandSpecification* specification);
};

// Advanced filters.
class UbrNextGenFilterServices {
 public:
  // One list of identifiers for each selected occurrence: its path of instances.
  static HRESULT ExecuteFilter(const VekPLMID& filter, VekPLMID& root,
                               VekListVal<VekListVal<VekPLMID>>& paths, int, VekOmxJsonObject& information);
  static HRESULT GetFilterInfos(const VekPLMID& filter, VekPLMID& root, VekUnicodeString& name,
                                VekUnicodeString& description, void*, VekOmxJsonObject& information);
};

// ---- Scenes ----

// A scene of a product: it hides, moves and colours occurrences.
class VekIPLMState : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMState)
  virtual HRESULT GetState(int* state) = 0;  // 0: nothing changed
  // Succeeds when the scene overrides the occurrence.
  virtual HRESULT HasState(VekIPLMNavOccurrence* occurrence, int code) = 0;
  virtual HRESULT IsShown(VekBaseUnknown* object, int* shown) = 0;
  // A new transformation, relative to the object's father.
  virtual HRESULT GetPosition(VekBaseUnknown* object, VekMathTransformation** position) = 0;
  // In the root.
  virtual HRESULT GetTransformation(VekBaseUnknown* object, VekMathTransformation& position) = 0;
  virtual HRESULT GetVisProperties(VekIPLMNavOccurrence* occurrence, int kind, int mode,
                                   VekVisPropertiesValues& values) = 0;
};
VEK_HANDLES(VekIPLMState);

class VekPLMStateMonitor {
 public:
  virtual ~VekPLMStateMonitor() = default;
  virtual HRESULT ListStates(VekIPLMNavOccurrence* root, VekListValVekBaseUnknown_var& states) = 0;
  virtual HRESULT CheckObject(VekBaseUnknown* child, VekIPLMNavOccurrence* root, int mode, void*, void*) = 0;
};
class VekGetPLMStateMonitor {
 public:
  static VekPLMStateMonitor* GetPLMStateMonitor() { return nullptr; }
};

class VekUSMTimeStampServices {
 public:
  explicit VekUSMTimeStampServices(VekIPLMState* scene) : scene_(scene) {}
  // Grows with every change of what the scene says of the occurrence; 0 when it says nothing.
  int GetTimeStamp(VekIPLMNavOccurrence* occurrence) const;

 private:
  VekIPLMState* scene_;
};

// From the father feature of a scene to the product that carries the scene.
class VekIDMUPersistencySupport : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDMUPersistencySupport)
  virtual HRESULT GetSupportedObject(VekBaseUnknown** product) = 0;
};
VEK_HANDLES(VekIDMUPersistencySupport);
class VekDMUPersistencyServices {
 public:
  // Null for what keeps no scenes.
  static VekIDMUPersistencySupport_var GetPersistencySupport(VekBaseUnknown* father) { return father; }
};

// ---- Persistent graphic properties ----

// Component "PLMPersistentGraphicalPropertiesServices": how instances look, whatever their parts say. An
// empty answer says that there is no override; the caller deletes the sets.
class PLMIPersistentGraphicalPropertiesServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(PLMIPersistentGraphicalPropertiesServices)
  virtual HRESULT GetProperties(const VekListPtrVekIPLMComponent& path, int kind, int mode,
                                VekListPtr<VekVisPropertiesValues>& properties) = 0;
  virtual HRESULT GetProperties(VekIPLMComponent* component, int kind, int mode,
                                VekListPtr<VekVisPropertiesValues>& properties) = 0;
};
VEK_HANDLES(PLMIPersistentGraphicalPropertiesServices);
