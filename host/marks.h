// Marks in the views that others were taken from, and the titles by which one finds these.
#pragma once

#include "host/drawing.h"

class SheetRoom;

// A cutting line that ends at the outline of its view is lengthened: its arrows and letters stand clear then.
// `shown` is what the view shows, which must have its scale by now.
void StandClearOf(const VekMathBox2D& shown, const VekISpecObject_var& section,
                  const VekIDftView_var& parent);

// The arrows of an auxiliary view stand before its parent view, and point the way in which one looks at it.
// They would vanish in what a break leaves out. `outline` is what the view shows, turned around its origin as
// the view is on the sheet.
void StandBefore(const DrawnView& parent, const VekMathBox2D& outline, const VekISpecObject_var& projection);

// What the mark of a section or an auxiliary view reaches to, with its letters: both ends of a cutting line,
// or all of a line of sight. In the coordinates of its view, as if that had no breaks. Nothing for other
// marks.
std::vector<std::vector<VekMathPoint2D>> ListPartsOfMark(const VekISpecObject_var& mark);

// In views that lie aslant on the model its center marks stand along its edges, and not along the sheet.
void TurnCenterMarks(const VekIView_var& view);

// "A-A", or "A (2:1)" for a detail, above a view that is marked in another one, and above the marks in it.
// Any view says its scale where that is not the sheet's: "A-A (2:1)", or "(2:1)" without a letter. `top` is
// the highest point of what it shows, on the sheet. It keeps off the other views, as far as it can.
void AddTitle(const VekIDftView_var& view, VekMathPoint2D top, SheetRoom& room);
constexpr double kRoomOfTitle = 11, kHalfTitle = 12;

// Letters stand where the sheet, whose views must be up to date, shows nothing else: those of details next to
// their frames.
void PlaceLetters(const VekISheet_var& sheet);
