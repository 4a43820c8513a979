// What titles and letters of one view have to keep off: all that the others show.
#pragma once

#include <map>
#include <vector>

#include "platform/drafting/letter_room.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"

class SheetRoom {
 public:
  // The views must be up to date, and stand where they are to stay.
  explicit SheetRoom(const VekISheet_var& sheet);
  // After something was written there.
  void Measure(const VekIDftView_var& view);
  // What is left to this view of the sheet, or of an area there.
  VekRoomOnSheet GetRoomOf(const VekIDftView_var& view, const VekMathBox2D& area = {}) const;

 private:
  VekMathBox2D frame_;
  std::vector<VekMathBox2D> centringMarks_;
  std::map<const VekBaseUnknown*, std::vector<VekMathBox2D>> taken_;  // by each view
};

// What spans these points of a view.
VekMathBox2D PutOnSheet(const VekIDftView_var& view, const std::vector<VekMathPoint2D>& points);
// What the dimensions of a view cover; empty without any.
VekMathBox2D GetPlaceOfDimensions(const VekIDftView_var& view);
// Of the marks in a view, with its breaks closed.
std::vector<VekMathBox2D> ListMarksOnSheet(const VekIDftView_var& view);
