#include "check_clean/rules.h"

#include <algorithm>

#include "platform/features/services.h"
#include "platform/runtime/errors.h"

static VekUnicodeString ReadText(const Rule& rule, const char* kind) {
  return VekMsgCatalog::BuildMessage("VekDftGenCln", std::string(rule.name) + kind);
}

static VekUnicodeString NameFeature(Naming naming, const VekUnicodeString& name,
                                    const VekUnicodeString& text) {
  switch (naming) {
    case Naming::kFirst:
      return VekUnicodeString("'") + name + "' : " + text;
    case Naming::kFirstOnLine:
      return NameFeature(Naming::kFirst, name, text) + "\n";
    case Naming::kLast:
      return text + " : " + name;
    case Naming::kNot:
      return text;
  }
  return text;
}

// ---- Detection ----

class FeatureRule : public VekCheckRule {
 public:
  explicit FeatureRule(const Rule& rule) : rule_(rule) {
    code = rule.code;
    ruleNumber = rule.number;
    secondValue = 1;
    thirdValue = rule.thirdValue;
    shortMessage = ReadText(rule, ".ShortMessage");
  }
  HRESULT Detect(VekBaseUnknown* object, int) override {
    const VekISpecObject_var feature = object;
    if (!feature) return rule_.notAFeature;
    const int faults = rule_.find(feature);
    for (int i = 0; i < faults; ++i)
      errorText += NameFeature(rule_.found, feature->GetDisplayName(), ReadText(rule_, ".ErrorMessage"));
    return faults ? E_FAIL : S_OK;
  }

 private:
  const Rule& rule_;
};

VekListValVekUnicodeString* AppendCodes(VekListValVekUnicodeString* codes, Rules rules) {
  if (codes)
    for (const Rule& rule : rules) codes->Append(rule.code);
  return codes;
}

HRESULT DetectAll(Rules rules, VekBaseUnknown* object, VekCheckReport& report) {
  const VekISpecObject_var feature = object;
  HRESULT result = S_OK;
  for (const Rule& rule : rules) {
    // Nearly all lines of a view are sound: texts are read for the others alone.
    if (!report.IsActive(rule.code) || (feature && !rule.find(feature))) continue;
    auto check = std::make_unique<FeatureRule>(rule);
    if (SUCCEEDED(check->Detect(object, 0))) continue;
    report.AddRuleAndObject(check.release(), object);
    result = E_FAIL;
  }
  return result;
}

// ---- Repair ----

HRESULT CleanOne(Rules rules, const VekISpecObject_var& feature, VekCheckReport& report) {
  const VekUnicodeString code = report.GetCurrentCode();
  const auto rule = std::ranges::find_if(rules, [&](const Rule& row) { return code == row.code; });
  if (rule == rules.end()) return rules.front().notThisRule;
  const Repair repair = rule->mend(feature);
  for (int i = 0; i < repair.messages; ++i)
    report.AddCleanMessage(
        NameFeature(rule->mended, feature->GetDisplayName(), ReadText(*rule, ".CleanMessage")));
  return repair.result;
}

Repair Delete(const VekISpecObject_var& feature) {
  return VekDibProtectedServices::DeleteSpecAndConnection(feature);
}

int IsOrphan(const VekISpecObject_var& feature) {
  return !feature->GetFather();
}
