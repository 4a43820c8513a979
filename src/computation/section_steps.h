// Where a section changes its plane, at a step or at a bend: material that goes on there shows no outline.
#pragma once

#include <map>
#include <vector>

#include "interfaces/view_request.h"

class SectionSteps {
 public:
  struct Piece {
    VekMathPoint2D from, to;
    bool goesOn;  // the same part is cut on both sides or, at a bend, none
  };

  // Whatever names a part, the same on both sides. Its solids share their hatching, which goes on from one to
  // another.
  using Part = const void*;

  // Points lie in `view`. Steps that are seen from the side are none.
  SectionSteps(const SectionProfile& section, const VekMathPlane& view);

  // At a bend, too.
  bool IsAtStep(const VekMathPoint2D& from, const VekMathPoint2D& to) const { return Find(from, to) >= 0; }
  // An edge of a cut face, and a point in the middle of the face. Edges that lie at no step are passed over.
  void AddEdge(Part part, const VekMathPoint2D& middle, const VekMathPoint2D& from, const VekMathPoint2D& to);
  // The number in the profile, from 1, of the step that the line lies at, or of the segment that begins at
  // the bend. Where the profile begins that is 1, and where it ends one more than it has segments; 0 for any
  // other line.
  int FindSegment(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  // A line at a step or bend; empty for any other line.
  std::vector<Piece> Split(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  // Lines along which the same part is cut on both sides: nothing else of it shows there.
  std::vector<std::vector<VekMathPoint2D>> ListCutThrough() const;

 private:
  struct Span {
    double start, end;
  };
  struct Cut {  // of a part, beside the step
    std::vector<Span> left, right;
  };
  struct Step {
    int segment;
    bool isBend;
    VekMathPoint2D foot;
    std::map<Part, Cut> cuts;
  };
  // That the line lies at, or -1.
  int Find(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  bool LiesAt(const VekMathPoint2D& foot, const VekMathPoint2D& from, const VekMathPoint2D& to,
              double tolerance) const;
  static bool GoesOn(const Step& step, double place);
  double GetPlace(const Step& step, const VekMathPoint2D& point) const {
    return (point - step.foot) * along_;
  }

  VekMathDirection2D along_;
  std::vector<Step> steps_;
  std::vector<VekMathPoint2D> ends_;  // of the profile
  int segments_ = 0;
};
