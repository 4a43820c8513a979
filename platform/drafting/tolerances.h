// What drafting takes for equal.
#pragma once

#include "platform/runtime/components.h"

enum VekToleranceType : int {
  VekLargestCoordinate = 0,  // also length: 1e10 or the default
  VekLengthTolerance = 1,    // 0.001, also between points
  VekLineTolerance = 2,      // 0.001: points on one line
  VekCosineTolerance = 3,    // 1e-6 from 1, also between scales
  VekAngleTolerance = 4,     // 0.0001
  VekRadiusTolerance = 5,    // 0.001: the smallest one
  VekBoxTolerance = 6,       // 0.001 or the default: the smallest box, the gap that closes a profile
  VekSineTolerance = 7,      // 0.0001
  VekNumberTolerance = 8,    // 0.0001: coefficients, values equal to 0
  VekIntervalTolerance = 9,  // 0.001 on a line
  VekGeneralTolerance = 10,  // 0.01 or the default
  VekPlaneTolerance = 11,    // 1e-5 or the default: parallel planes, kept ends
};

// Always above 0. The context (0 view, 1 drawn geometry, 2 3D object, 4 none) and the object change nothing:
// sheets of every scale are judged alike. The type is a VekToleranceType.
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
