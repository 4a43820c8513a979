// What is seen of bodies, looking against the z axis.
#pragma once

#include <deque>
#include <optional>

#include "area_fill/area_traces.h"
#include "area_fill/planar_map.h"
#include "area_fill/tessellated_body.h"
#include "platform/hidden_line/box_tree.h"

// Bodies that it trims show a cut face on its planes.
struct TrimmingBox {
  static constexpr int kPlanes = 6;

  // The vectors are the edges that start at the origin, and turn right. The first three planes go through it.
  TrimmingBox(const VekMathPoint& origin, const VekMathVector edges[3]);
  TrimmingBox Moved(const Vek4x4Matrix& matrix) const;

  VekMathPoint origin;
  VekMathVector edges[3];
  VekMathPoint points[kPlanes];
  VekMathVector normals[kPlanes];  // outward
};

class AreaScene {
 public:
  enum Kind { kHidden = -1, kEmpty = 0, kSurface = 1, kFirstPlane = 2 };

  explicit AreaScene(double tolerance, const AreaTraces& traces = {})
      : tolerance_(tolerance), traces_(traces) {}
  // A body is either filled, and its surface is of this kind, or kEmpty: then it only hides others. The box
  // may be null; bodies in a row share theirs. `carrier`: the body on whose surface this one lies, which goes
  // through it nowhere. Answers the body's number.
  int Add(const TessellatedBody& body, const Vek4x4Matrix& view, int kind, const TrimmingBox* box = nullptr,
          int carrier = -1);

  // Each region has one kind all over: hidden, a surface, or a plane of the box. Those without a filled body
  // are left out.
  std::vector<PlanarRegion> FindAreas(bool findsCrossings);
  // Of the highest point of each filled body there, the highest first.
  std::vector<std::pair<double, int>> FindFilledBodies(const VekMathPoint2D& point);

 private:
  struct Triangle {
    VekMathPoint corners[3];
    VekMathVector normal;
    int facing;  // 1 up, -1 down, 0 seen from the side
    int body;
  };
  struct Body {
    int kind;
    bool isClosed;
    double sag;
    int box;      // -1 for none
    int carrier;  // also
    vek::hlr::Box extent;
  };
  struct Hit {
    int body;
    double depth;
    const Triangle* triangle;
  };
  struct Front {
    double depth;
    int kind;
    double slope;  // z of the normal
  };

  void Prepare();
  std::vector<double> FindDepthsThatMatter() const;
  std::vector<Hit> FindHits(const VekMathPoint2D& point) const;
  template <class Visit>
  void ForEachFront(const VekMathPoint2D& point, const Visit& visit) const;
  std::optional<Front> AreaIntersectBodyLine(const VekMathPoint2D& point, const Hit* begin,
                                             const Hit* end) const;
  int FindKindAt(const VekMathPoint2D& point) const;
  void AreaLoad2DSegment(const VekMathPoint& from, const VekMathPoint& to);
  void AreaLoad2DStructure(const TessellatedBody& body, const std::vector<int>& facings,
                           const std::vector<VekMathPoint>& points);
  void AreaTrimByBoundingBox(const TrimmingBox& box);
  std::vector<char> FindPierced() const;
  std::vector<PlanarLine> TakeLinesThatMatter(bool findsCrossings);
  void AreaLoad2DSplittingEdges();
  void AreaTrimTriangles(const Triangle& triangle, const Triangle& other);

  const double tolerance_;
  const AreaTraces traces_;
  std::vector<Body> bodies_;
  const TrimmingBox* lastBox_ = nullptr;
  std::vector<TrimmingBox> boxes_;
  std::deque<Triangle> triangles_;  // hundreds of thousands: they would be moved again and again
  struct Line {
    PlanarLine line;
    vek::hlr::Box extent;
  };
  std::vector<Line> lines_;
  std::vector<const Triangle*> inTree_;  // those that a filled body may be seen or hidden by
  vek::hlr::BoxTree tree_;
};
