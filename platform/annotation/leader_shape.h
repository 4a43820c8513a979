// How a leader is drawn, for whoever draws it in another way.
#pragma once

#include <vector>

#include "platform/annotation/texts.h"

// In the view's coordinates, from the text to the tip.
struct VekLeaderShape {
  std::vector<VekMathPoint2D> points;
  int headType = 0;                      // 0 for none
  double headLength = 0, headAngle = 0;  // between its sides, in degrees
};
VekLeaderShape VekReadLeaderShape(VekIDrwText* text, VekIDrwLeader* leader);
