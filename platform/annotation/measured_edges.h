// Generated edges that dimensions measure. Every update of a view makes its edges anew; dimensions find
// theirs again by the cell of the part that it stands for or, where parts have no such names, by where it
// lay.
#pragma once

#include <optional>

#include "platform/drafting/generated_items.h"
#include "platform/math/basics.h"

// What a dimension shows of a curve, in the view.
struct VekMeasure {
  VekMathPoint2D from, to, lineFrom, lineTo;
  double value = 0;
};
// The diameter of a circle, or the length between the ends of a curve. Nothing when there is none. A positive
// shift puts the dimension line to the left of the curve.
std::optional<VekMeasure> VekMeasureCurve(VekBaseUnknown* curve, bool wantsDiameter, double shift);

// Ties the feature to what the edge stands for: `attribute` receives the tie.
HRESULT VekTieToEdge(const VekISpecObject_var& feature, const char* attribute, const VekIDrawItem_var& edge);

// The edges of one view, for as long as they stay the same.
class VekMeasuredEdges {
 public:
  explicit VekMeasuredEdges(const VekIHlrView_var& view) : view_(view) {}
  // The tied edge, measured anew. Where it was cut into several, the one that lies nearest to the old one.
  std::optional<VekMeasure> Measure(VekBaseUnknown* tie, const VekMeasure& last, bool wantsDiameter);

 private:
  using Measures = std::vector<VekMeasure>;
  Measures MeasureAll(const VekListValVekIDrawItem_var& edges, bool wantsDiameter) const;

  VekIHlrView_var view_;
  std::optional<Measures> lengths_;  // of all edges
};
