// Exact hidden lines of bodies in one view.
//
// Each edge, and each outline where a curved face turns away from the eye, is kept as an exact curve.
// Visibility changes only where such a curve passes, in the view, behind a line that parts covered from free,
// or where it enters another body. Between two such places one look towards the eye decides.
#pragma once

#include <gp_Trsf.hxx>
#include <map>
#include <memory>

#include "platform/hidden_line/aspect.h"

namespace vek::hlr {

enum Visibility { kVisible = 0, kHidden = 1, kCovered = 3 };  // covered: exactly under a nearer drawn line

// A stretch of a line, alike in visibility and as long as possible.
struct Stretch {
  int body;        // from 1
  int edge, face;  // positions in the body's shape; edge -1: an outline of the face
  Visibility visibility;
  bool isOutline;      // the body turns away from the eye there, on a face or at a smooth edge
  bool isSmooth;       // an edge between faces that touch each other
  const Curve* curve;  // in the view, but for the shift; z is the depth
  Vec shift;
  double from, to;  // parameters, on the edge as well; those of a closed conic may run on beyond a whole turn

  // Stretches of one line, circle, ellipse or other curve in the view have a number in common, and places on
  // it.
  int support = -1;
  double begin = 0, end = 0;  // begin < end; of a conic angles, beginning within the first turn

  Vec At(double t) const { return curve->At(t) + shift; }
  // Seen under other lines, or only drawn when smooth edges are asked for.
  bool IsFaint() const { return isSmooth && !isOutline; }
};

class Engine {
 public:
  Engine();
  ~Engine();

  // Answers the number of the body. Bodies that share a shape are prepared once.
  int Add(const TopoDS_Shape& shape, const gp_Trsf& placement = {});
  // Two directions of length 1 at a right angle; the eye is on the side of right × up.
  void SetView(const Vec& origin, const Vec& right, const Vec& up);

  // By body, edge and parameter, outlines last. Throws NotComputable. Valid until the next call or change.
  const std::vector<Stretch>& Compute();

 private:
  struct Scene;
  struct Body {
    int shape;
    Frame place;
  };
  std::vector<TopoDS_Shape> shapes_;
  std::map<std::pair<const void*, std::size_t>, int> knownShapes_;
  std::vector<Body> bodies_;
  Frame view_;
  std::unique_ptr<Scene> scene_;
};

}  // namespace vek::hlr
