// What is seen of bodies, looking against the z axis.
#pragma once

#include <memory>
#include <optional>

#include "area_fill/area_traces.h"
#include "area_fill/planar_map.h"
#include "area_fill/turned_body.h"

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
  // A body is either filled, and its surface is of this kind, or kEmpty: then it only hides others.
  // Those of one owner lie on each other, and go through each other nowhere. Answers the body's number.
  int Add(std::shared_ptr<const TurnedBody> body, const VekMathVector& place, int kind,
          const void* owner = nullptr);
  // The box may be null; bodies in a row share theirs.
  int Add(const TessellatedBody& body, const Vek4x4Matrix& view, int kind, const TrimmingBox* box);

  // Whether something within these corners may hide or cross a filled body that is there already.
  bool MayMatter(const std::array<VekMathPoint, 8>& corners);

  // Each region has one kind all over: hidden, a surface, or a plane of the box. Those without a filled body
  // are left out. They come from left to right.
  std::vector<PlanarRegion> FindAreas(bool findsCrossings);
  // Of the highest point of each filled body there, the highest first.
  std::vector<std::pair<double, int>> FindFilledBodies(const VekMathPoint2D& point);

 private:
  struct Body {
    std::shared_ptr<const TurnedBody> shape;
    VekMathVector place;
    int kind;
    int box;  // -1 for none
    const void* owner;
    vek::hlr::Box extent;
    bool matters = true;  // it is filled, or may hide or cross one that is
    bool isDone = false;  // its areas are known
  };
  struct Triangle {
    const TurnedBody::Triangle* shape;
    int body;
  };
  struct Triangles {
    std::vector<Triangle> all;
    vek::hlr::BoxTree tree;
  };
  using Corners = std::array<VekMathPoint, 3>;
  struct Hit {
    int body;
    double depth;
    const TurnedBody::Triangle* triangle;
  };
  struct Front {
    double depth;
    int kind;
    double margin;  // the true surface may lie that much higher or lower
  };

  void IndexFilled();
  void FindWhatMatters();
  Triangles IndexTriangles(bool ofFilled) const;
  template <class FindHighest>
  bool RisesAboveFilled(const vek::hlr::Box& extent, const FindHighest& findHighest) const;
  template <class Points>
  bool RisesAboveFilled(const Points& points) const;
  Corners GetCorners(const Triangle& triangle) const;
  std::vector<Hit> FindHits(const VekMathPoint2D& point) const;
  template <class Visit>
  void ForEachFront(const VekMathPoint2D& point, const Visit& visit) const;
  std::optional<Front> AreaIntersectBodyLine(const VekMathPoint2D& point, const Hit* begin,
                                             const Hit* end) const;
  int FindKindAt(const VekMathPoint2D& point) const;
  bool StandsAlone(int body) const;
  std::vector<PlanarRegion> FindAreasAlone(const std::shared_ptr<const TurnedBody>& body,
                                           bool findsCrossings) const;
  std::vector<PlanarRegion> FindAreasOfLoneOnes(bool findsCrossings);
  std::vector<PlanarRegion> FindAreasTogether(bool findsCrossings);
  void AreaLoad2DSegment(const VekMathPoint& from, const VekMathPoint& to);
  void LoadOutlines(bool findsCrossings);
  void AreaTrimByBoundingBox(int box);
  std::vector<char> FindPierced() const;
  void AreaLoad2DSplittingEdges();
  void AreaTrimTriangles(const Corners& triangle, const Corners& other, const TurnedBody::Triangle& shape);

  const double tolerance_;
  const AreaTraces traces_;
  std::vector<Body> bodies_;
  const TrimmingBox* lastBox_ = nullptr;
  std::vector<TrimmingBox> boxes_;
  std::vector<int> filled_;
  vek::hlr::BoxTree filledTree_;
  bool isIndexed_ = false;
  Triangles ofFilled_, ofOthers_;  // those by which a filled body is seen, and may be hidden
  std::vector<PlanarLine> lines_;
};
