// Generated edges that dimensions measure and leaders point at. Every update of a view makes its edges anew;
// these find theirs again by the cell of the part that it stands for or, where parts have no such names, by
// where it lay. Inside this service only.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/math/basics.h"

VEK_HANDLES(IDMCurve2D);

enum class VekMeasureKind {
  kLength,    // between the ends of a curve that is not closed
  kDiameter,  // of a circle
  kExtent     // between the ends of a straight line, and the corners of the box around any other one
};

// What a dimension shows of a curve, in the view.
struct VekMeasure {
  VekMathPoint2D from, to, lineFrom = {}, lineTo = {};
  double value = 0;
  VekBaseUnknown_var curve = {};
  bool isShown = true;  // both ends are: the view may be clipped there, or broken
};
// Nothing when the curve has no such measure. A positive shift puts the dimension line to the left of it.
std::optional<VekMeasure> VekMeasureCurve(VekBaseUnknown* curve, VekMeasureKind kind, double shift = 0);

// The point itself when the curve can't be read.
VekMathPoint2D VekFindNearestPoint(const IDMCurve2D_var& curve, const VekMathPoint2D& point);

// Ties the feature to what the edge of the view stands for: `attribute` receives the tie.
HRESULT VekTieToEdge(const VekIView_var& view, const VekISpecObject_var& feature, const char* attribute,
                     const VekIDrawItem_var& edge);

struct VekTiedCells;
// The edges of one view, for as long as they stay the same.
class VekMeasuredEdges {
 public:
  explicit VekMeasuredEdges(const VekIView_var& view);
  // The tied edge, measured anew. Where it was cut into several, the one that lies nearest to the old one.
  // Of two outlines of one face it is the one that runs through the place, where that is known.
  std::optional<VekMeasure> Measure(VekBaseUnknown* tie, const VekMeasure& last, VekMeasureKind kind,
                                    const std::optional<VekMathPoint2D>& place = {});
  // All that is drawn of an edge that was found: others may cover its middle, and breaks cut it.
  std::vector<VekBaseUnknown_var> ListPieces(VekBaseUnknown* tie, const VekMeasure& found);

 private:
  using Measures = std::vector<VekMeasure>;
  std::optional<VekMeasure> Find(const VekTiedCells& tied, const VekMeasure& expected, VekMeasureKind kind);
  std::optional<VekMeasure> FindAt(const VekTiedCells& tied, const VekMathPoint2D& place,
                                   VekMeasureKind kind);
  VekListValVekIDrawItem_var FindTied(const VekTiedCells& tied);
  const VekListValVekIDrawItem_var& ListUntraced();

  const VekIView_var view_;
  VekIHlrView_var generated_;               // null in a view that is drawn by hand
  std::map<VekMeasureKind, Measures> all_;  // edges of the view
  std::optional<VekListValVekIDrawItem_var> untraced_;
};
