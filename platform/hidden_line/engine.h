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
#include "platform/hidden_line/overlap.h"

namespace vek::hlr {

enum Visibility { kVisible = 0, kHidden = 1, kCovered = 3 };  // covered: exactly under a nearer drawn line

// A stretch of a line, alike in visibility and as long as possible.
struct Stretch {
  int body;        // from 1
  int edge, face;  // positions in the body's shape; edge -1: an outline of the face
  Visibility visibility;
  bool isOutline;      // the body turns away from the eye there, on a face or at a smooth edge
  bool isSmooth;       // an edge between faces that touch each other
  bool isWire;         // an edge of no face
  const Curve* curve;  // in the view, but for the shift; z is the depth
  Vec shift;
  double from, to;  // parameters, on the edge as well; those of a closed line may run on beyond its end

  // Where it lies in the view: on a support that it may share with others, in that one's parameters.
  int support = -1;
  double begin = 0, end = 0;

  Vec At(double t) const { return curve->At(t) + shift; }
  // Drawn only when somebody asks for smooth edges.
  bool IsFaint() const { return isSmooth && !isOutline; }
};

struct Result {
  std::vector<Stretch> stretches;  // by body, edge and parameter, outlines last
  std::vector<Support> supports;
};

class Engine {
 public:
  Engine();
  ~Engine();

  // Answers the number of the body. What shares its geometry is prepared once.
  int Add(const TopoDS_Shape& shape, const gp_Trsf& placement = {});
  int Add(std::shared_ptr<const Shape> shape, const gp_Trsf& placement);
  // Of the body nothing comes out that is hidden: finding what lies on what takes time for each stretch.
  void SkipHidden(int body) { bodies_[body - 1].skipsHidden = true; }
  // Two directions of length 1 at a right angle; the eye is on the side of right × up.
  void SetView(const Vec& origin, const Vec& right, const Vec& up);

  // Forgets the bodies and the result.
  void Clear();

  // Throws NotComputable. The result lives until the next call. Without `marksCovered`, what lies under a
  // nearer stretch stays visible or hidden.
  const Result& Compute(bool marksCovered = true);
  // Of a body, once computed.
  const Shape& GetShape(int body) const;
  // Whether something stands before a point in space, once computed: kInside when it does, kBorder right
  // behind the edge of two faces, where nothing can be told.
  Region::Place IsCovered(const Vec& point) const;

 private:
  struct Scene;
  struct Body {
    int shape;
    Frame place;
    bool skipsHidden = false;
  };
  int AddBody(int shape, const gp_Trsf& placement);

  std::vector<TopoDS_Shape> sources_;  // null where the shape came ready
  std::vector<std::shared_ptr<const Shape>> shapes_;
  std::map<const void*, int> knownShapes_;  // by the address of what they come from
  std::vector<Body> bodies_;
  Frame view_;
  std::unique_ptr<Scene> scene_;
};

}  // namespace vek::hlr
