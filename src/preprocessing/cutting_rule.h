// What one operator does to the bodies of a view.
#pragma once

#include <optional>

#include "interfaces/view_request.h"
#include "platform/features/feature.h"
#include "preprocessing/cutting_tool.h"
#include "preprocessing/document_instance.h"

class CuttingRule {
 public:
  // One thing that becomes of a body, and what it carries on from there.
  struct Cut {
    Cut(const CuttingShape* shape = nullptr, ViewRegion::Side stays = ViewRegion::kInside)
        : shape(shape), stays(stays) {}
    const CuttingShape* shape;  // null: it stays whole
    ViewRegion::Side stays;
    const CuttingShape* within = nullptr;  // where none of the body lies in this one, nothing is left of it
    std::shared_ptr<VekDrwSolStruct> carrier;  // the body whose place tells that; null: its own does
    // Of the piece of an unfolded section that it belongs to from now on.
    std::optional<VekMathTransformation> unfolding;
    VekBaseUnknown_var profileElement;
    // What the lines of the result come from, when that is no longer the body alone.
    VekBaseUnknown_var provenance;
  };

  explicit CuttingRule(const VekISpecObject_var& viewOperator) : viewOperator_(viewOperator) {}
  virtual ~CuttingRule() = default;
  const VekISpecObject_var& GetOperator() const { return viewOperator_; }
  // A record for each cut that leaves something.
  virtual std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) = 0;

 private:
  VekISpecObject_var viewOperator_;
};
