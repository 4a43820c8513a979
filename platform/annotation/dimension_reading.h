// Reads what dimensions measure. Inside this service only.
#pragma once

#include <optional>

#include "platform/annotation/measured_edges.h"
#include "platform/drafting/broken_view.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekISpecAttrAccess);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);
class VekDimMath;
struct VekMeasuredElement;
class VekMathTransformation;

namespace vek {

// Where a view shows the model. A detail shows a part of it only, and breaks leave some out.
class ShownArea {
 public:
  explicit ShownArea(const VekIView_var& view);
  // False for what is left out.
  bool Find(const VekMathPoint& inModel, VekMathPoint2D& shown) const;
  // Whether a dimension would end at something.
  bool ShowsEndsOf(const VekDimMath& math, const VekMathTransformation& place) const;

 private:
  const VekIView_var view_;
  std::optional<VekMathBox2D> drawn_;  // nothing before the first update; empty where all is cut off
};

// The dimensions of one view, for as long as that stays the same. They follow the model: the value is read
// anew, and so is what they measure, as the view shows it. Their lines stay in their rows.
class DimensionReader {
 public:
  explicit DimensionReader(const VekIView_var& view);
  // Fails when its source is gone, or out of sight. The dimension then has no value: an old one would be
  // wrong.
  HRESULT Read(VekBaseUnknown* dimension);

 private:
  struct Source;
  // Nothing when the view can't show it as it stands.
  std::optional<VekMeasure> ReadConstraint(const Source& source) const;
  std::optional<VekMeasure> ReadThread(const Source& source, int type, const VekMeasure& last) const;
  std::optional<VekMeasure> ReadEdge(const VekISpecObject_var& dimension, const VekMeasure& last);
  Source GetSource(const VekISpecObject_var& dimension, const char* attribute) const;
  // A cut beside the middle of what is round shows other arcs than the whole would.
  void GoToDrawnArc(const Source& source, const VekMeasuredElement& round, VekMeasure& measure) const;
  VekMeasure Show(const VekDimMath& math, const VekMathTransformation& place) const;

  const VekIView_var view_;
  const VekReadBreaksOnce breaks_;
  const ShownArea area_;
  VekMeasuredEdges edges_;
};

// Where the part stands that the dimension is tied to, also when what it measured there is gone. Null when
// the model has no places.
VekIDftLinkableObject_var FindPlace(const VekISpecAttrAccess_var& dimension, const char* attribute);
// Of edges that dimensions of this type measure.
VekMeasureKind GetMeasureKind(int dimensionType);
// Writes what a dimension shows. False when it showed that already.
bool KeepMeasure(VekBaseUnknown* dimension, const VekMeasure& measure);

}  // namespace vek
