// What can be wrong with the features of a drawing, and how it is mended: a row for each rule. Whoever is
// checked has a list of them.
#pragma once

#include <span>

#include "platform/check_clean/check_clean.h"
#include "platform/features/feature.h"

VEK_HANDLES(VekIDftGenView);

// How a text names the feature that it is about.
enum class Naming {
  kFirst,        // 'Section.1' : text
  kFirstOnLine,  // the same, with a new line behind it
  kLast,         // text : Section.1
  kNot,          // text
};

struct Repair {
  Repair(HRESULT result) : Repair(result, SUCCEEDED(result)) {}
  Repair(HRESULT result, int messages) : result(result), messages(messages) {}
  HRESULT result;
  int messages;  // how often the user is told of it
};
// With its connections.
Repair Delete(const VekISpecObject_var& feature);

struct Rule {
  const char* name;  // its texts begin with it
  const char* code;  // by which hosts know it
  int number;
  std::int16_t thirdValue;
  HRESULT notAFeature;  // the answer for anything else, and for nothing
  // How many faults it finds on a feature of its type; the text tells each.
  int (*find)(const VekISpecObject_var& feature);
  Repair (*mend)(const VekISpecObject_var& feature) = Delete;
  Naming found = Naming::kFirst, mended = Naming::kFirst;
  HRESULT notThisRule = E_FAIL;  // the answer when something else is to be mended, or nothing
};
// Those of one type, in the order in which they run.
using Rules = std::span<const Rule>;

VekListValVekUnicodeString* AppendCodes(VekListValVekUnicodeString* codes, Rules rules);
HRESULT DetectAll(Rules rules, VekBaseUnknown* object, VekCheckReport& report);
// Mends what the rule that the report names finds.
HRESULT CleanOne(Rules rules, const VekISpecObject_var& feature, VekCheckReport& report);

// How hosts see the rules of one type.
template <class Base, const auto& rules>
class CheckedFeature : public Base {
 public:
  VekListValVekUnicodeString* GetCheckRules() override { return AppendCodes(Base::GetCheckRules(), rules); }
  VekListValVekUnicodeString* GetCleanRules() override { return AppendCodes(Base::GetCleanRules(), rules); }
  HRESULT DetectAllRules(VekCheckReport* report) override {
    if (!report) return E_FAIL;
    Base::DetectAllRules(report);
    return DetectAll(rules, this, *report);
  }
  HRESULT Clean(VekCheckReport* report) override {
    const VekISpecObject_var feature = this;
    if (!feature || FAILED(Base::Clean(report))) return E_FAIL;
    return report ? CleanOne(rules, feature, *report) : rules[0].notThisRule;
  }
};

// ---- What rules look for, and how they mend it ----

int IsOrphan(const VekISpecObject_var& feature);
// Views that were generated once, and show nothing of the model any more.
bool HasLostAllLinks(const VekIDftGenView_var& view);

int HasNeedlessAxisLink(const VekISpecObject_var& axisSystem);
Repair DropAxisLink(const VekISpecObject_var& axisSystem);
int IsExternalLinkLost(const VekISpecObject_var& link);

int IsCalloutLost(const VekISpecObject_var& callout);
Repair DeleteCallout(const VekISpecObject_var& callout);
int CountHiddenArrows(const VekISpecObject_var& callout);
Repair ShowArrows(const VekISpecObject_var& callout);

int IsGenerationLostWithProducts(const VekISpecObject_var& generation);
int IsGenerationLost(const VekISpecObject_var& generation);
int HasEmptyEntries(const VekISpecObject_var& generation);
Repair RemoveEmptyEntries(const VekISpecObject_var& generation);

int IsUnlisted(const VekISpecObject_var& mappingElement);
int IsOfOtherPart(const VekISpecObject_var& mappingElement);
Repair RefuseToReroute(const VekISpecObject_var& mappingElement);

int HasBreakoutConnections(const VekISpecObject_var& breakout);
Repair DeleteBreakoutConnections(const VekISpecObject_var& breakout);
int HasProjectionConnections(const VekISpecObject_var& projection);
Repair DeleteProjectionConnections(const VekISpecObject_var& projection);
int HasSectionConnections(const VekISpecObject_var& section);
Repair DropSectionConnections(const VekISpecObject_var& section);

int IsPatternTableUnused(const VekISpecObject_var& table);
Repair DeletePatternTable(const VekISpecObject_var& table);
int HasNoGeometry(const VekISpecObject_var& line);
