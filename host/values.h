// The values that options take, in millimetres of the model and degrees. Each is read from the whole text, or
// refused in a sentence.
#pragma once

#include <string>
#include <vector>

#include "platform/math/basics.h"

struct Angle {
  double degrees = 0;
};
// FROM,TO: in either order, but never the same.
struct Range {
  double from = 0, to = 0;
};
// X,Y,RADIUS
struct Spot {
  VekMathPoint2D center;
  double radius = 0;
};
// X,Y,X,Y…: two points at least, and none twice in a row.
using ProfileLine = std::vector<VekMathPoint2D>;

void ReadValue(const std::string& text, std::string& name);
void ReadValue(const std::string& text, Angle& angle);
void ReadValue(const std::string& text, Range& range);
void ReadValue(const std::string& text, Spot& spot);
void ReadValue(const std::string& text, VekMathBox2D& box);  // X,Y,X,Y: two opposite corners
void ReadValue(const std::string& text, ProfileLine& line);
