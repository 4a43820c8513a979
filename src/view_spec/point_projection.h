// From space to where a view shows it, and back: through sections that unfold, details and breaks.
#pragma once

#include <optional>

#include "platform/drafting/views.h"
#include "platform/math/transformations.h"

// None when the view does not show the point. Flags of VekDftProjectPointFlag.
std::optional<VekMathPoint2D> ProjectPoint(const VekMathPoint& point, const VekIView_var& view, int flags);

// What moved the model to this point of an unfolded section or broken view. `transformation` stays as it is
// where nothing moves, and breaks are added to it.
HRESULT GetTransformationAtPoint(const VekMathPoint2D& point, const VekIView_var& view,
                                 VekMathTransformation& transformation);
// The same for what an item shows.
HRESULT GetUnfoldTransformation(VekBaseUnknown* item, VekMathTransformation& transformation);
