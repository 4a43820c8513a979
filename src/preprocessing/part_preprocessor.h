// Cuts the bodies of a view with its section, detail and breakouts, and draws their fillets as lines.
#pragma once

#include "interfaces/view_request.h"
#include "platform/drafting/views.h"
#include "preprocessing/cut_report.h"
#include "preprocessing/cutting_rule.h"
#include "preprocessing/part_instance.h"

class VekDrwPartPreprocessor {
 public:
  // The request must outlive the preprocessor, and so must the threads.
  VekDrwPartPreprocessor(const VekIView_var& view, const ViewRequest& request,
                         const ThreadPreparation& threads)
      : view_(view), request_(request), threads_(threads), report_(view) {}
  // S_FALSE when a mesh could not be cut: the view then keeps a warning. Throws a view error when a body
  // cannot be cut.
  HRESULT ProcessParts(const DocumentInstances& instances);

 private:
  using Rules = std::vector<std::unique_ptr<CuttingRule>>;
  Rules ListRules(const DocumentInstances& instances) const;
  std::unique_ptr<CuttingRule> FindScrewsIn(const Rules& cuts) const;
  bool StaysOut(const VekDocumentInstance& instance) const;
  // Instances whose bodies are cut side by side, and the factories that they are cut in. All go through one
  // operator before any goes through the next, which cuts what is left.
  using Round = std::vector<std::pair<VekDocumentInstance*, VekGeoFactory_var>>;
  std::vector<Round> FormRounds(const DocumentInstances& instances, std::size_t operators) const;
  static void Announce(CuttingRule& rule, const Round& round, BodyCutter& cutter);
  void Fail(const char* reason) const;

  VekIView_var view_;
  const ViewRequest& request_;
  const ThreadPreparation& threads_;
  CutReport report_;
};

// One pass over the bodies of an instance: they leave it as the rule says.
void ApplyRule(CuttingRule& rule, VekDocumentInstance& instance, const VekGeoFactory_var& factory,
               BodyCutter& cutter, CutReport& report);
