// Where a stepped section changes its plane: material that goes on there shows no outline.
#pragma once

#include <map>
#include <vector>

#include "interfaces/view_request.h"

class SectionSteps {
 public:
  struct Piece {
    VekMathPoint2D from, to;
    bool goesOn;  // the same body is cut on both sides
  };

  // Points lie in `view`. There is no step in unfolded sections, nor one that is seen from the side.
  SectionSteps(const SectionProfile& section, const VekMathPlane& view);

  // An edge of a cut face, and a point in the middle of the face. Edges that lie at no step are passed over.
  void AddEdge(const void* body, const VekMathPoint2D& middle, const VekMathPoint2D& from,
               const VekMathPoint2D& to);
  // The number in the profile, from 1, of the step that the line lies at; 0 for any other line.
  int FindSegment(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  // A line at a step; empty for any other line.
  std::vector<Piece> Split(const VekMathPoint2D& from, const VekMathPoint2D& to) const;

 private:
  struct Span {
    double start, end;
  };
  struct Step {
    int segment;
    VekMathPoint2D foot;
    std::map<const void*, std::vector<Span>> left, right;  // where bodies are cut beside it
  };
  // That the line lies at, or -1.
  int Find(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  double GetPlace(const Step& step, const VekMathPoint2D& point) const {
    return (point - step.foot) * along_;
  }

  VekMathDirection2D along_;
  std::vector<Step> steps_;
};
