// Stretches that lie on one another in the view. Inside this service only.
#pragma once

#include <vector>

#include "platform/hidden_line/curve.h"

namespace vek::hlr {

struct Stretch;

// A curve in the view that stretches run on; the depth is 0 throughout. Places on it are lengths along a
// line, angles on an ellipse, begin within the first turn there, and are a free curve's own parameters.
struct Support {
  enum Kind { kStraight, kRound, kFree } kind;
  Vec anchor;  // of a line its foot, of an ellipse its centre, of a free curve one end
  Vec a, b;  // of a line its direction; of an ellipse the half axes, the longer first; of a free curve middle
             // and end
  const Curve* curve = nullptr;  // of a free one
  Vec shift;

  bool IsCircle() const { return kind == kRound && a.y == 0 && a.x == b.y; }
  Vec At(double place) const;
};

// Finds what the stretches run on. With `marksCovered`, what lies exactly under a nearer stretch becomes
// covered, and stretches are cut where that begins or ends.
std::vector<Support> FindSupports(std::vector<Stretch>& stretches, bool marksCovered);

}  // namespace vek::hlr
