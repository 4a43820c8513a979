// Cuts the bodies of a view with its section, detail and breakouts.
#pragma once

#include "interfaces/view_request.h"
#include "platform/drafting/views.h"
#include "preprocessing/cut_report.h"
#include "preprocessing/cutting_rule.h"

class VekDrwPartPreprocessor {
 public:
  // The request must outlive the preprocessor.
  VekDrwPartPreprocessor(const VekIView_var& view, const ViewRequest& request)
      : view_(view), request_(request), report_(view) {}
  // S_FALSE when a mesh could not be cut: the view then keeps a warning. Throws a view error when a body
  // cannot be cut.
  HRESULT ProcessParts(const DocumentInstances& instances);

 private:
  using Rules = std::vector<std::unique_ptr<CuttingRule>>;
  Rules ListRules(const DocumentInstances& instances) const;
  void Fail(const char* reason) const;

  VekIView_var view_;
  const ViewRequest& request_;
  CutReport report_;
};

// One pass over the bodies of an instance: they leave it as the rule says.
void ApplyRule(CuttingRule& rule, VekDocumentInstance& instance, const VekGeoFactory_var& factory,
               BodyCutter& cutter, CutReport& report);
