// What drafting takes for equal.
#pragma once

#include "platform/runtime/components.h"

// Drafting tolerances by context (0 view, 1 drawn geometry, 2 3D object, 4 none) and type:
//
//   0  default or 1e10 largest coordinate, length   6  default or 0.001  smallest box, closing of profiles
//   1  0.001           lengths, coinciding points   7  0.0001            sine between directions
//   2  0.001           points on one line           8  0.0001            coefficients, values equal to 0
//   3  1e-6            cosine against 1, scales     9  0.001             intervals on a line
//   4  0.0001          angles                      10  default or 0.01   general
//   5  0.001           smallest radius             11  default or 1e-5   parallel planes, kept ends
//
// Always above 0. Context and object change nothing: sheets of every scale are judged alike.
class VekDftGenEScaleServices {
 public:
  static double GetNewDftGenTolerance(int context, int type, VekBaseUnknown* object = nullptr);
  static double GetNewDftGenTolerance(int context, int type, double defaultValue,
                                      VekBaseUnknown* object = nullptr);
  static double GetDftGenTolerance(VekBaseUnknown* object, int type, double defaultValue);
  static bool IsNormalScaleMode(VekBaseUnknown* feature) { return true; }
};

class VekDibTolerances {
 public:
  // 3: normals alike and smallest scale; 4: radii alike.
  static double GetTolerance(int kind);
};
