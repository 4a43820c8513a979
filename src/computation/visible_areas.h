// What can be seen of a flat face, as areas of the view.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "area_fill/planar_map.h"
#include "platform/drafting/generated_items.h"
#include "platform/hidden_line/box_tree.h"
#include "platform/hidden_line/exact.h"

// Lines that are drawn with a zig-zag, as the ends of cuts: areas end there, too.
class ZigZagEnds {
 public:
  using Points = std::vector<VekMathPoint2D>;
  void Add(VekPCurve* line, double scaleOnPaper);
  void Add(const VekMathPoint2D& from, const VekMathPoint2D& to, double scaleOnPaper);
  void Follow(Points& contour) const;
  // The other way round: answers whether the contour had followed one of them.
  bool Straighten(Points& contour) const;
  bool IsEmpty() const { return ends_.empty(); }

 private:
  struct End {
    VekMathBox2D box;  // of the line, not of its zig-zag
    std::function<bool(const VekMathPoint2D&)> isOn;
    std::function<VekMathPoint2D(const VekMathPoint2D&)> putOn;
    Points drawn;
    std::optional<VekMathLine2D> line;  // null for an arc
    // From one point on the line to another; empty where the zig-zag does not lead there.
    Points GetRun(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
    void SplitSides(Points& contour) const;
    bool IsDrawnAt(const VekMathPoint2D& point) const;
  };
  std::vector<End> ends_;
};

class VisibleAreas {
 public:
  // Closed contours: the outer one first, then its holes.
  struct Area {
    std::vector<int> pointCounts;
    std::vector<double> coordinates;  // x and y of each point
    void Add(const std::vector<VekMathPoint2D>& contour);
  };

  // Of the computed pass. `lines`: what it drew; null for those that bound no material. Only visible ones
  // part what is seen from what is not. `wavyEnds`: curves that were drawn in place of straight ends of a
  // section.
  VisibleAreas(const VekMathPlane& view, const VekHLRResultBrowser& browser,
               const std::vector<VekIDrawItem_var>& lines, const std::vector<VekPCurve_var>& wavyEnds,
               const ZigZagEnds& zigZags);

  // All faces come first: where those of two bodies lie on each other, as in threads, one alone is seen.
  // `ofFace`: positions, in rising order, of the lines that are the face's own edges. Answers its number.
  int Add(VekHLRFace& face, std::vector<int> ofFace);
  std::vector<Area> Find(int face);
  // The face as a whole, whatever stands before it.
  Area GetWhole(int face) const;

 private:
  using Points = std::vector<VekMathPoint2D>;
  struct Face {
    std::vector<Points> loops;
    vek::hlr::BoxTree loopTree;
    std::vector<int> lines;  // its own
    VekMathBox2D box;
    VekMathPoint onFace;
    VekMathVector normal;
    double area = 0;
    bool Contains(const VekMathPoint2D& point) const;
  };
  void Trace(VekHLRFace& face, Face& traced) const;
  Points Trace(VekCurve* curve, const VekCrvLimits& limits, double sag,
               VekMathPoint* onCurve = nullptr) const;
  Points Trace(const VekIDrawItem_var& line, double sag) const;
  const Points* FindWavyEnd(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  std::vector<int> FindLinesNear(const Face& face) const;
  void IndexFaces();
  VekMathPoint PlaceOn(const Face& face, const VekMathPoint2D& point) const;
  bool IsSeen(const VekMathPoint2D& point, int face, double cell) const;

  const VekMathPlane view_;
  const VekHLRResultBrowser& browser_;
  const std::vector<VekIDrawItem_var>& lines_;
  std::vector<int> visible_;  // positions of the lines in the tree
  vek::hlr::BoxTree tree_;
  std::vector<Points> wavyEnds_;
  const ZigZagEnds& zigZags_;
  std::vector<Face> faces_;
  vek::hlr::BoxTree faceTree_;
};
