// Where a partial section ends, its edges are wavy or drawn by hand, as the style of the view says.
#pragma once

#include <vector>

#include "computation/view_computer.h"
#include "platform/geometry/objects.h"

class PartialSectionEdges {
 public:
  // `wavy`: how the strokes look. They lie on `plane`. The request must outlive this object.
  PartialSectionEdges(const VekIView_var& view, const ViewRequest& request, const LineDressup& wavy,
                      VekPlane* plane);

  // A line of a body where the section may end. One that comes twice in a row counts once.
  void Add(VekIDrawItem& item, VekBody* body);
  // After all lines: gives those at an end their strokes.
  void Draw();
  // What became of them.
  std::vector<VekPCurve_var> ListStrokes() const;

 private:
  struct Edge {
    VekIDrawItem_var item;
    VekBody* body;  // null for a mesh
  };
  void DrawWaves() const;
  void DrawByHand() const;
  bool IsAtEnd(const Edge& edge, const std::vector<VekMathPoint2D>& profile, bool vertical) const;
  std::vector<VekIDrawItem_var> FindEndsOfProfile() const;
  void GiveStroke(VekIDrawItem& item, const VekMathSetOfPointsND& points, const int (&color)[3]) const;

  const VekIView_var view_;
  const ViewRequest& request_;
  const LineDressup wavy_;
  const VekPlane_var plane_;
  std::vector<Edge> edges_;
};
