// Where lines end behind others. Cells tell that only roughly: the line that covers them tells it exactly.
// Inside this service only.
#pragma once

#include "platform/hidden_line/raster_image.h"

namespace vek::hlr {

// Moves the ends of all runs that begin or end to be seen at a visible line nearby. One entry for each body,
// in an image of that size.
void MoveEndsToCrossings(std::vector<RasterImage::Seen>& seen, const std::vector<PlacedScene>& bodies,
                         int width, int height);

}  // namespace vek::hlr
