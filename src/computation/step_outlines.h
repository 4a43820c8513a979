// The lines where a section changes its plane, or ends within the model: where hatching ends on one side, the
// body has an outline, and only there.
#pragma once

#include <vector>

#include "computation/body_record.h"
#include "computation/section_steps.h"

class EdgeDressup;
class LinePieces;
class VekHLRFace;
class VekHLRResultBrowser;

class StepOutlines {
 public:
  // `view`: its plane. The section must outlive this object.
  StepOutlines(const SectionProfile& section, const VekMathPlane& view);

  // Whether the edge on which the browser stands ends what is cut there.
  bool LiesAtStep(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) const;
  // The edge on which the browser stands. `line`: the position of its item; -1 when none was drawn for it.
  void AddEdge(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser, int line);
  // After all edges of a pass.
  void Draw(LinePieces& lines, const EdgeDressup& dressup);

 private:
  struct Edge {
    bool isOfStep = false;            // the section made it
    const VekHLRFace* cut = nullptr;  // the cut face that it ends along a step
    VekMathPoint2D from, to;
  };
  Edge Examine(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) const;

  struct Line {
    int position;
    const VekDrwHLRBodyRecord* record;
    bool isOfModel;  // an edge of the model ends the cut face just there
  };
  // No edge of the model stands behind such a line: by its place in the profile it is found again.
  void Name(VekIDrawItem& item, int segment) const;
  const SectionProfile& section_;
  const VekMathPlane view_;
  SectionSteps steps_;
  std::vector<Line> lines_;  // of this pass
};
