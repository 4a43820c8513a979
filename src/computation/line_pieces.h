// Lines of a view of which a part is to look otherwise: it becomes a line of its own.
#pragma once

#include <vector>

#include "platform/drafting/generated_items.h"
#include "platform/geometry/objects.h"
#include "platform/math/basics.h"

class CutFaceAreas;

class LinePieces {
 public:
  // `items`: the lines, known by their positions. Their pieces join them, and the borders of `areas`. New
  // curves lie on `plane`.
  LinePieces(const VekIView_var& view, VekPlane* plane, std::vector<VekIDrawItem_var>& items,
             CutFaceAreas& areas);

  const std::vector<VekIDrawItem_var>& GetItems() const { return items_; }
  // A piece that looks like the line, and comes from the same. Null when it cannot be made.
  VekIDrawItem_var Add(int line, const VekMathPoint2D& from, const VekMathPoint2D& to);
  VekIDrawItem_var AddArc(int line, const VekMathPoint2D& center, double radius, double start, double end);
  // What is left of the line itself.
  void Shorten(int line, const VekMathPoint2D& from, const VekMathPoint2D& to);

 private:
  VekIDrawItem_var Add(int line, VekPCurve* curve);

  const VekIView_var view_;
  const VekPlane_var plane_;
  std::vector<VekIDrawItem_var>& items_;
  CutFaceAreas& areas_;
};

// Lines at these positions end a breakout or a 3D box. Those drawn with a kink have it where no other line
// ends.
void MoveKinks(const std::vector<int>& borders, LinePieces& lines, double scaleOnPaper);
