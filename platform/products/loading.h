// Loading modes of representations, and the opening of components. What is open is loaded whole: there is
// never anything to switch, and asking for it succeeds.
#pragma once

#include <vector>

#include "platform/products/components.h"

class VekDftGenUpdateTaskData;
class VekIPLMOpen;
class VekOmbSwitchOperation;
using VekListPtrVekOmbSwitchOperation = VekListPtr<VekOmbSwitchOperation>;

// Answered by product references.
class VekIPrdWorkMode : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrdWorkMode)
  enum RepMode {
    NotLoaded = 0,
    VisualisationMode = 1,  // from here to 3 richer and richer
    GeometryMode = 2,
    EditionMode = 3,  // everything
    NothingAskedFor = 4,
    SpecialVisualisationMode = 5,
  };
};
VEK_HANDLES(VekIPrdWorkMode);

// Answered by representation occurrences.
class PLMIRepresentationLoadMode : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(PLMIRepresentationLoadMode)
  virtual HRESULT GetLoadMode(int* mode) = 0;
};
VEK_HANDLES(PLMIRepresentationLoadMode);

// Component "VekPsiRepRefRetrieveMode".
class VekIPsiRepRefRetrieveMode : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPsiRepRefRetrieveMode)
  virtual HRESULT GetRetrieveMode(VekIPsiRepresentationReference* representation, int* mode) = 0;
};
VEK_HANDLES(VekIPsiRepRefRetrieveMode);

// Answered by representation references: what a switch engine takes.
class VekIPsiRepresentationLoadMode : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPsiRepresentationLoadMode)
};
VEK_HANDLES(VekIPsiRepresentationLoadMode);

// ---- Rules ----

class VekOmbLoadingModeRule {
 public:
  const VekUnicodeString& GetType() const { return type_; }                 // empty: for every type
  const std::vector<VekUnicodeString>& GetModes() const { return modes_; }  // the first that can be had

 protected:
  VekOmbLoadingModeRule(const VekUnicodeString& type, const VekUnicodeString& mode)
      : type_(type), modes_{mode} {}
  VekUnicodeString type_;
  std::vector<VekUnicodeString> modes_;
};

class VekOmbLoadingModeByTypeRule : public VekOmbLoadingModeRule {
 public:
  VekOmbLoadingModeByTypeRule(const VekUnicodeString& type, const VekUnicodeString& mode)
      : VekOmbLoadingModeRule(type, mode) {}
  void AddAlternativeLoadingMode(const VekUnicodeString& mode) { modes_.push_back(mode); }
};

class VekOmbDefaultLoadingModeRule : public VekOmbLoadingModeRule {
 public:
  explicit VekOmbDefaultLoadingModeRule(const VekUnicodeString& mode) : VekOmbLoadingModeRule({}, mode) {}
};

class VekOmbLoadingModeRuleSet {
 public:
  // Bare numbers: what each loads is up to whoever opens.
  enum PredifinedLoadMode { Mode0 = 0, Mode1 = 1, Mode2 = 2, Mode3 = 3, Mode5 = 5 };
  HRESULT ApplyPredefinedRules(PredifinedLoadMode mode) {
    predefined_ = mode;
    return S_OK;
  }
  HRESULT AddALoadingModeRule(const VekOmbLoadingModeRule& rule) {
    rules_.push_back(rule);
    return S_OK;
  }
  PredifinedLoadMode GetPredefinedRules() const { return predefined_; }
  const std::vector<VekOmbLoadingModeRule>& GetRules() const { return rules_; }

 private:
  PredifinedLoadMode predefined_ = Mode0;
  std::vector<VekOmbLoadingModeRule> rules_;
};

// Texts for rules.
struct VekOmbConstants {
  VekUnicodeString representationType = "VekPart";
  VekUnicodeString editionMode = "Authoring_Mode";
  VekUnicodeString geometryMode = "PartBRep_Mode";
  VekUnicodeString visualisationMode = "Visualisation_Mode";
};
const VekOmbConstants& omb_cst();

// ---- Switching ----

// Component "VekOmbSwitchEngine" of a host that loads representations step by step. Without one, they are
// always whole.
class VekIOmiSwitchEngine : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIOmiSwitchEngine)
  virtual HRESULT SetRules(const VekOmbLoadingModeRuleSet& rules) = 0;
  virtual HRESULT AddObject(VekIPsiRepresentationLoadMode* representation) = 0;
  // S_FALSE when the user should decide first. The caller deletes the operations.
  virtual HRESULT ComputeOperations(VekListPtrVekOmbSwitchOperation& operations) = 0;
  virtual HRESULT Run(VekListPtrVekOmbSwitchOperation& operations) = 0;
};
VEK_HANDLES(VekIOmiSwitchEngine);

class VekOmbSwitchSessionService {
 public:
  explicit VekOmbSwitchSessionService(VekBaseUnknown* context = nullptr) {}
  HRESULT CreateSwitchEngine(VekIOmiSwitchEngine** engine);
};

// ---- Opening ----

class VekPLMServices {
 public:
  // Without reference; they live until the process ends. A component is opened with the content of everything
  // that stands below it: without a file of it, null is loaded, and the call fails.
  static VekIPLMOpen* GetOpenServices();
  // A list of the roots.
  static HRESULT CreatePLMEditorRoots(const VekListPtrVekIPLMComponent& roots, VekBaseUnknown** editorRoots);
};

// What an opener completes its components with.
enum class VekAdpCompletionParameters { Integrity, Authoring };
class VekAdpProtectedCompletionParametersFactory {
 public:
  static VekAdpCompletionParameters Integrity() { return VekAdpCompletionParameters::Integrity; }
  static VekAdpCompletionParameters Authoring() { return VekAdpCompletionParameters::Authoring; }
};

class VekPLMComponentData {
 public:
  // E_FAIL when the component was not opened.
  HRESULT GetComponent(VekIAdpPLMIdentificator* identificator, VekIPLMComponent** component) const;
  // The first one that was opened.
  HRESULT GetComponent(const IID& iid, void** component) const;

 private:
  friend class VekAdpProtectedOpener;
  VekListValVekIPLMComponent_var components_;
};
class VekOmbLifeCycleRootsBag {};

class VekAdpProtectedOpener {
 public:
  explicit VekAdpProtectedOpener(VekAdpCompletionParameters parameters, VekBaseUnknown* monitor = nullptr) {}
  HRESULT AddElements(const VekListPtrVekIAdpPLMIdentificator& identificators);
  HRESULT AddElement(VekIAdpPLMIdentificator* identificator);
  HRESULT AddElement(const VekPLMID& id);
  HRESULT AddElement(VekBaseUnknown* component);
  // Takes what is in session, with its content; E_FAIL when something is missing. The rules may be null.
  HRESULT CompleteAndOpen(VekPLMComponentData& data, VekOmbLifeCycleRootsBag& roots,
                          VekOmbLoadingModeRuleSet* rules);

 private:
  std::vector<VekPLMID> wanted_;
};

class VekOmyOnlineOfflineSwitch {
 public:
  static bool IsOffline() { return false; }
};

// ---- Progress of an update ----

class VekPLMUpdateEvent : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekPLMUpdateEvent)
 public:
  void SetKind(int kind) { kind_ = kind; }
  int GetKind() const { return kind_; }
  // The data stay the caller's.
  void SetData(VekDftGenUpdateTaskData* data) { data_ = data; }
  VekDftGenUpdateTaskData* GetData() const { return data_; }

 private:
  int kind_ = 0;
  VekDftGenUpdateTaskData* data_ = nullptr;
};
VEK_HANDLES(VekPLMUpdateEvent);

class VekAssemblyUpdateFactory {
 public:
  // With a reference for the caller.
  static VekPLMUpdateEvent* InstantiatePLMUpdateEvent();
};

class VekPLMUpdateDispatcher {
 public:
  virtual ~VekPLMUpdateDispatcher() = default;
  virtual HRESULT Dispatch(VekPLMUpdateEvent* event) = 0;
};

class VekPLMUpdateEventManager {
 public:
  // Null while nobody shows the progress of updates.
  static VekBaseUnknown* GetEngine() { return nullptr; }
  static VekPLMUpdateDispatcher* RetrieveDispatcherFromEngine(VekBaseUnknown* engine) { return nullptr; }
};
