// Where the views of a drawing stand: at one scale, in line, and with room for all that is written around
// them.
#pragma once

#include "host/drawing.h"

class ViewPlaces {
 public:
  // Once the drawing has all its views.
  explicit ViewPlaces(Drawing& drawing)
      : drawing_(drawing),
        views_(drawing.GetViews()),
        sheet_(drawing.GetSheet()),
        model_(drawing.GetExtent()) {}

  // Gives each view its scale and its place, and moves the marks clear of what the views show.
  void Find();
  // Finds them anew for the sizes that the views show by now, maybe on a larger sheet.
  void MakeRoomForDimensions();
  // To their places. They have to be computed.
  void MoveViews() const;
  // On the sheet, over the middle of what the view shows.
  VekMathPoint2D FindTop(const DrawnView& view) const;

 private:
  double GetScale() const;
  void LayOut();
  void LayOutWithDimensions();
  std::vector<VekMathPoint2D> ListEnds(const DrawnView& view) const;
  VekMathBox2D GetUnbrokenOutline(const DrawnView& view) const;
  // The view in which a derived one is marked, or null.
  const DrawnView* FindMarked(const DrawnView& view) const;
  std::vector<Spot> ListSpots(const DrawnView& view) const;
  VekMathBox2D FindSpots(const DrawnView& view, const VekMathPoint2D& around) const;
  std::vector<SheetView::Surrounding> ListMarks(const DrawnView& view) const;
  bool MeasureSurroundings();
  // Of views by the marks in them.
  void ClearOutlines() const;
  void MoveArrowsOut() const;  // those of auxiliary views alone
  void MoveToPosition(const DrawnView& view) const;

  Drawing& drawing_;
  std::deque<DrawnView>& views_;
  const VekISheet_var& sheet_;
  const VekMathBox& model_;
  double leastScale_ = 0;  // that sizes may leave to the views
};
