// Check and clean of features: rules find faults on an object, which repairs itself one rule at a time.
#pragma once

#include <memory>
#include <vector>

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekDocument;

// One rule and, after a detection, what it found. The fields are the rule's, in their usual order.
class VekCheckRule {
 public:
  virtual ~VekCheckRule() = default;
  // Below 0 for a fault, of which `errorText` then tells; 0 for none.
  virtual HRESULT Detect(VekBaseUnknown* object, int) { return S_OK; }
  virtual int GetRuleDomain() { return 0; }

  VekUnicodeString code;
  VekUnicodeString errorText;
  int ruleNumber = 0;
  std::int8_t secondValue = 0;
  std::int16_t thirdValue = 0;
  VekUnicodeString shortMessage;
};

// One check or clean run, and all that comes out of it.
class VekCheckReport {
 public:
  struct Fault {
    std::unique_ptr<VekCheckRule> rule;
    VekBaseUnknown_var object;
  };

  // Other than 0 when the rule is to run in this check.
  int IsActive(const VekUnicodeString& code) const { return active_.Locate(code) != 0; }
  // Takes the rule over.
  void AddRuleAndObject(VekCheckRule* rule, VekBaseUnknown* object) {
    faults_.push_back({std::unique_ptr<VekCheckRule>(rule), object});
  }
  // Code of the rule whose repair is asked for.
  VekUnicodeString GetCurrentCode() const { return currentCode_; }
  void AddCleanMessage(const VekUnicodeString& text) { cleanMessages_.push_back(text); }

  // For the host and for tests. No rule is active at first.
  void SetActive(const VekUnicodeString& code, bool active);
  void SetActive(const VekListValVekUnicodeString& codes) { active_ = codes; }
  const VekListValVekUnicodeString& GetActive() const { return active_; }
  void SetCurrentCode(const VekUnicodeString& code) { currentCode_ = code; }
  const std::vector<Fault>& GetFaults() const { return faults_; }
  const std::vector<VekUnicodeString>& GetCleanMessages() const { return cleanMessages_; }

 private:
  VekListValVekUnicodeString active_;
  VekUnicodeString currentCode_;
  std::vector<Fault> faults_;
  std::vector<VekUnicodeString> cleanMessages_;
};

class VekICheckObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICheckObject)
  // Codes of the rules that the object knows, in a list for the caller.
  virtual VekListValVekUnicodeString* GetCheckRules() = 0;
  // Runs the active rules; below 0 when one of them found a fault.
  virtual HRESULT DetectAllRules(VekCheckReport* report) = 0;
  // The same with these rules active alone.
  virtual HRESULT DetectSpecificRules(const VekListValVekUnicodeString& codes, VekCheckReport* report) = 0;
};
VEK_HANDLES(VekICheckObject);

class VekICleanObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICleanObject)
  virtual VekListValVekUnicodeString* GetCleanRules() = 0;
  // Repairs the fault of the report's current code.
  virtual HRESULT Clean(VekCheckReport* report) = 0;
};
VEK_HANDLES(VekICleanObject);

// Base of the extensions that answer both: it knows no rule, finds nothing and accepts every repair.
class VekCheckObject : public VekICheckObject, public VekICleanObject {
  VEK_COMPONENT(VekCheckObject)
 public:
  VekListValVekUnicodeString* GetCheckRules() override { return new VekListValVekUnicodeString; }
  HRESULT DetectAllRules(VekCheckReport* report) override { return S_OK; }
  HRESULT DetectSpecificRules(const VekListValVekUnicodeString& codes, VekCheckReport* report) override;
  VekListValVekUnicodeString* GetCleanRules() override { return new VekListValVekUnicodeString; }
  HRESULT Clean(VekCheckReport* report) override { return S_OK; }
};

// Of features, and of early features.
class VekCheckFeature : public VekCheckObject {
  VEK_COMPONENT(VekCheckFeature, VekCheckObject)
};
class VekCheckEarlyFeature : public VekCheckObject {
  VEK_COMPONENT(VekCheckEarlyFeature, VekCheckObject)
};

// ---- The service ----

// The codes of all rules that some type of feature has.
VekListValVekUnicodeString VekListCheckRules();
// Runs the active rules on all that the document's containers hold: what has lost its father stands in no
// tree.
void VekCheckDocument(VekDocument* document, VekCheckReport& report);
// Mends whatever the rule finds in the document, as one step that can be undone. Check again for what is
// left: one repair may mend what another fault names, too.
void VekCleanDocument(VekDocument* document, const VekUnicodeString& rule, VekCheckReport& report);
