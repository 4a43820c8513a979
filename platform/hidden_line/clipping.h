// What clipping areas take away from a body, and the faces that close it again. Inside this service only.
#pragma once

#include <functional>
#include <span>
#include <utility>
#include <vector>

#include "platform/hidden_line/box_tree.h"

namespace vek::hlr {

// The place of a point between two others, the same from both sides.
Vec Between(const Vec& a, const Vec& b, double heightA, double heightB);

// Takes what stands above a plane, within a rectangle.
struct ClippingArea {
  static constexpr int kSides = 5;  // the plane, then those of the rectangle

  // Nearer to the plane than this is on it: what nobody could tell apart.
  static constexpr double kNear = 1e-4;

  // Above 0 on all sides is what it takes.
  double GetHeight(int side, const Vec& point) const;
  bool Takes(const Vec& point) const;
  // The stretch of a segment that lies inside of all sides from the given one on; false when there is none.
  bool FindTaken(Vec& from, Vec& to, int side = 0) const;

  Frame place;
  double halfWidth, halfHeight;
  int number;
  bool cutsTouched = false;  // faces of a solid that lie in the plane, too
  double near = kNear;
};

// Hands on what the areas leave of a segment. `own`: the positions of those on whose planes it lies.
using UseSegment = std::function<void(const Vec& from, const Vec& to)>;
void CutSegment(const Vec& from, const Vec& to, const std::vector<ClippingArea>& areas,
                const std::pair<int, int>& own, const UseSegment& use, int first = 0);

// Where the plane of one area runs through a body. Its solids may reach into each other.
class CutFace {
 public:
  struct Edge {
    Vec from, to;
    int face;  // of the solid
  };

  explicit CutFace(const ClippingArea& area) : area_(area) {}
  // All of the solid are needed, those beside the image too.
  void AddTriangle(const Vec& a, const Vec& b, const Vec& c, int face, int solid);
  // After the last triangle: a look at a single place takes no longer in a large body.
  void IndexSides();
  // Those between what goes and what stays.
  std::vector<Edge> ListEdges() const;
  // Where the face ends at another plane.
  std::vector<Edge> FindCorners(const ClippingArea& other) const;
  // The stretches of the face in some rows of cells, from this Y upwards, each at the height of their
  // middles. The solid stands there on both sides of the plane; or on one, when the area cuts what it
  // touches.
  void ForEachSpan(double low, int rows, const UseSegment& use) const;

 private:
  struct Side {
    Edge edge;
    int solid;
    bool isAbove, isBelow;  // where the triangle stands
    // A triangle that lies in the plane belongs to what the solid has on the other side of it: so an edge
    // bounds the cut when its triangles belong to both.
    bool isOfUpper, isOfLower;
  };
  // Where a line in the plane enters or leaves the solid.
  struct Crossing {
    double at;  // along the line
    Vec point;
    const Side* side;
  };

  template <class IsFace, class Use>
  static void ForEachStretch(std::vector<Crossing>& crossings, const IsFace& isFace, const Use& use);
  template <class IsFace, class Use>
  static void ForEachStretchOfSolid(std::span<const Crossing> crossings, const IsFace& isFace,
                                    const Use& use);

  const ClippingArea& area_;
  std::vector<Side> sides_;
  BoxTree tree_;  // of the sides
};

}  // namespace vek::hlr
