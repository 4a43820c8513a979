// Numbers for the outlines of round faces of meshes. No edge of the mesh stands for them, and one face has
// several: they are told apart by the side on which the face lies, and then by their order.
#pragma once

#include <map>
#include <unordered_map>

#include "platform/hidden_line/exact.h"
#include "platform/math/transformations.h"

class VekPolyBody;

class MeshOutlines {
 public:
  explicit MeshOutlines(const VekMathPlane& plane) : plane_(plane) {}
  void BeginBody(const VekPolyBody* body, const VekMathTransformation& placement);
  // Of the group of stretches on whose first one the browser stands. The same in each update.
  int FindTag(const VekHLRResultBrowser& browser);
  // Of one outline of the face: odd numbers stand for those that have it on their left.
  static int MakeTag(const VekPolyFace& face, unsigned number);

 private:
  VekMathPoint2D CenterOf(const VekPolyFace& face);

  VekMathPlane plane_;
  const VekPolyBody* body_ = nullptr;
  VekMathTransformation placement_;
  std::unordered_map<const VekPolyFace*, VekMathPoint> centers_;
  std::map<std::pair<int, bool>, int> counts_;  // in this body, by face and side
};
