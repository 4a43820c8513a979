// Where the dimensions of a view stand.
#pragma once

#include <memory>
#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"

class VekDimMath;
class VekDrawnLines;
class VekMathTransformation;
VEK_HANDLES(VekIView);

// Lays out all dimensions that come from the model, as ISO 129 wants it: lines 10 mm from the outline, then
// 7 mm apart, the shortest one nearest; texts where nothing else stands. Those drawn or moved by hand stay,
// and the others keep clear of them.
// Once after all of a generation or an update: each time everything is looked at anew.
void VekLayOutDimensions(const VekIView_var& view);

// Whether lengths end where the view draws nothing: at edges that it hides, or that were cut away.
bool VekHasDimensionsOfUnseenEdges(const VekIView_var& view);

// What a view draws, looked at once: whether a dimension of a part would end at it. A cut may have taken away
// what it measures, or run beside the axis of a bore.
class VekDrawnEnds {
 public:
  explicit VekDrawnEnds(const VekIView_var& view);
  ~VekDrawnEnds();
  // The transformation places the part below the root that the view shows.
  bool AreThereFor(const VekDimMath& math, const VekMathTransformation& toRoot) const;

 private:
  const VekIView_var view_;
  const double paper_;  // a millimetre there
  std::unique_ptr<VekDrawnLines> drawn_;
};

// Between these points, in the view's coordinates, lies all that its dimensions cover; none without any.
std::vector<VekMathPoint2D> VekListEndsOfDimensions(const VekIView_var& view);
