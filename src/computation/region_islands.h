// Regions between thousands of lines that mostly lie apart, as where a plate and its bolts are cut.
#pragma once

#include "area_fill/planar_map.h"

// As the regions between the lines, with neighbours of one kind joined; without those of kind 0. Lines that
// hang together make an island, which has a map of its own: so the time grows no faster than their number.
std::vector<PlanarRegion> FindRegionsOfIslands(std::vector<PlanarLine> lines, double tolerance,
                                               const FindKind& findKind);

// Leads each end that joins nothing on to the nearest line, or to the other end of its own, unless that is as
// far away as `widest`.
void CloseGaps(std::vector<PlanarLine>& lines, double tolerance, double widest);
