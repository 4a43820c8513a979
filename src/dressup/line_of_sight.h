// What lies on a line of sight through a point of a view: of a point that is given in the plane of the view
// nobody knows how deep it lies.
#pragma once

#include <vector>

#include "interfaces/view_request.h"

class VekDftGenCoordConvertor;

struct Cuboid {
  VekMathPoint corner;
  VekMathVector edges[3];
};
bool MeetsCuboid(const Cuboid& cuboid, const VekMathPoint& point, const VekMathVector& sight);

// Where the view shows the lines of the section's profile: all of them, or the one that is drawn by `line`.
// An unfolded one lays each piece of a body in a place of its own.
std::vector<VekMathLine2D> ListShownCuts(const SectionProfile& section, const VekBaseUnknown_var& line,
                                         const VekDftGenCoordConvertor& convertor);
// Whether the view shows what one of them cut in line with the point. Without any it shows all.
bool IsInLineWithCut(const std::vector<VekMathLine2D>& cuts, const VekMathPoint2D& point);
