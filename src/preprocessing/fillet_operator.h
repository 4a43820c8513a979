// The operator that makes lines of fillets, and its work on the bodies of a view.
#pragma once

#include <map>
#include <tuple>

#include "interfaces/view_request.h"
#include "platform/drafting/operators.h"
#include "preprocessing/cutting_tool.h"
#include "preprocessing/document_instance.h"
#include "preprocessing/fillet_processor.h"

// `sight`: in the space of the view; may be null.
HRESULT VekCreateFilletOperator(int mode, int version, const VekMathDirection* sight,
                                VekIDftGenOperator** made, bool leavesOutEdgeOn);

// The fillets of all bodies of a view. Equal bodies that are seen alike share their lines.
class FilletLines {
 public:
  FilletLines(const VekIView_var& view, const ViewRequest& request);
  // A record with the lines for each body that has fillets. Nothing when the view shows them otherwise.
  void AddTo(VekDocumentInstance& instance);

 private:
  using Key = std::tuple<const void*, long, long, long>;  // body and sight
  struct Lines {
    VekBody_var source;  // alive, so that no other body takes its place in memory
    VekBody_var body;
    VekBaseUnknown_var provenance;  // null when there are none
    std::shared_ptr<CuttingTool> owner;
  };
  const Lines& Find(const VekBody_var& body, const VekMathDirection& sight);
  Lines Draw(const VekBody_var& body, const VekMathDirection& sight) const;

  int mode_, version_;
  VekMathDirection sight_;
  bool leavesOutEdgeOn_ = false;
  std::map<Key, Lines> known_;
};
