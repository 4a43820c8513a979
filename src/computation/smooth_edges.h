// Where faces go over into each other without a crease: which of these edges a view shows.
#pragma once

#include <optional>

#include "computation/body_record.h"
#include "platform/drafting/generated_items.h"

class VekHLRResultBrowser;

class SmoothEdges {
 public:
  // As the parameters of the view say; `version`: its own.
  SmoothEdges(const VekIView_var& view, int version);

  // Whether the edge on which the browser stands is one.
  static bool IsSmooth(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser);
  // Then: whether it is left out. `edge`: of the exact body; null when there is none.
  bool Hides(const VekDrwHLRBodyRecord& record, VekEdge* edge) const;
  // Whether the view shows none of the body at all.
  bool HidesAll(const VekDrwHLRBodyRecord& record) const;

 private:
  bool BendsLittle(const VekDrwHLRBodyRecord& record, VekEdge* edge) const;

  bool areWanted_ = false;
  std::optional<int> enhanced_;  // "GenEnhSmoothEdges" of the view
  double edgeCurvature_ = 0, curvatureTolerance_ = 0.001;
};
