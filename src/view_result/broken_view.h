// Leaves out what lies between the break lines of a view, and moves the rest together.
//
// The point (0, 0) of the view stays where it is: a break beside it moves what lies beyond, and one around it
// moves both sides.
#pragma once

#include "interfaces/view_request.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/geometry/objects.h"
#include "view_result/drawn_content.h"

class VekDrwBrokenViewProcessor {
 public:
  VekDrwBrokenViewProcessor(const VekIView_var& view, VekIHlrView& feature, const ViewRequest& request);

  // A view that cannot be broken stays whole, and reports it.
  void Process();
  // What becomes of a picture of the whole view, once the breaks are done.
  std::vector<VekDrwCapturedImage> Break(const VekDrwCapturedImage& whole) const;

 private:
  // One break, measured along the direction. Where two overlap, the second begins where the first ends.
  struct Band {
    double start, end;
    double gap;  // in the view
  };
  // Along the direction, of both lines where the first one begins: they may have steps.
  std::pair<double, double> GetPlaces(const ViewBreak& lines) const;
  void TracePlaces() const;
  VekMathBox2D GetBoxOfContent() const;
  std::vector<ViewRegion> ListRegions(const VekMathBox2D& content) const;
  // Around the band, and wider than all that the view shows.
  ViewRegion GetRegion(const ViewBreak& lines, const VekMathBox2D& content) const;
  // Ends round bodies in an S, where the style asks for it, and widens the gap so that it has room.
  void AddSBreaks(const std::vector<DrawnContent::CutEnd>& ends);
  std::vector<Band> ListBands() const;
  // How far each part moves along the direction: before the first break, between two, behind the last.
  std::vector<double> ComputeShifts() const;
  // Of the part in which the point lies, from 0.
  int FindPart(const VekMathPoint2D& point) const;
  VekMathTransformation GetMotion(const VekMathVector2D& way) const;
  void Move(const std::vector<double>& shifts);
  void MoveLines(const std::vector<double>& shifts);
  void MoveRaster(const std::vector<double>& shifts);
  // How far the two lines of each break move. Those of breaks that overlap come to lie on each other.
  std::vector<std::pair<double, double>> FindMovesOfLines(const std::vector<double>& shifts) const;
  void KeepMovesOfLines(const std::vector<std::pair<double, double>>& moves);

  VekIView_var view_;
  VekIHlrView& feature_;
  const ViewRequest& request_;
  std::vector<ViewBreak> breaks_;
  std::vector<std::pair<VekIDrwBreakS_var, int>> sBreaks_;  // and the part of the view that each one ends
  VekMathDirection2D direction_, across_;
};
