// Marks in the views that others were taken from, and the titles by which one finds these.
#pragma once

#include "host/drawing.h"

// A cutting line that ends at the outline of its view is lengthened: its arrows and letters stand clear then.
// `shown` is what the view shows, which must have its scale by now.
void StandClearOf(const VekMathBox2D& shown, const VekISpecObject_var& section,
                  const VekIDftView_var& parent);

// The arrows of an auxiliary view stand before its parent view, and point the way in which one looks at it.
// They would vanish in what a break leaves out. `shown` is turned around the origin of the view, as the view
// is on the sheet, and so are the `spots` of details, which they leave room for a title.
void StandBefore(const DrawnView& parent, const VekMathBox2D& shown, const VekMathBox2D& spots,
                 const VekISpecObject_var& projection);
// How much more room they need to each side of their view than others leave it, when one looks this way on
// the sheet.
VekMathBox2D GetRoomOfArrows(const VekMathVector2D& sight);

// "A-A", or "A (2:1)" for a detail, above a view that is marked in another one. `top` is the highest point of
// what it shows, on the sheet.
void AddTitle(const VekIDftView_var& view, const VekMathPoint2D& top);

// Letters stand where the view, which must be up to date, shows nothing else: those of details next to their
// frames.
void PlaceLetters(const VekIView_var& parent);
