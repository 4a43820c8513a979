// How the edge on which a browser stands lies to the cuts of its body.
#pragma once

#include "computation/body_record.h"
#include "interfaces/view_request.h"

class VekHLRResultBrowser;

enum class CutAtEdge {
  kNone,
  kEnds,    // a cut face ends there
  kMeet,    // cut faces on all sides, in several planes
  kGoesOn,  // one plane on both sides: there is nothing to see
};
CutAtEdge FindCutAtEdge(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser);

// Of a flat face; `sight`: from the eye into the model.
bool IsSeenEdgeOn(const VekHLRFace& face, const VekMathVector& sight);
// Whether it lies on a side of a breakout or a box, which runs along the sight.
bool LiesAtBorder(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser,
                  const VekMathVector& sight);

// The segment whose piece of an unfolded section the body is; null for others.
const SectionSegment* FindPieceOfSection(const VekDrwHLRBodyRecord& record, const ViewRequest& request);
// Where two pieces meet, a line belongs to both.
bool LiesBetweenPieces(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser,
                       const ViewRequest& request);
