// Where the views of a drawing stand on their sheet, and at which scale.
#pragma once

#include <vector>

#include "platform/math/basics.h"

// The main places hold one view each, as in first-angle projection: the view from above stands below the
// front view, the one from the left on its right.
enum SheetPlace {
  kFrontPlace,
  kTopPlace,
  kLeftPlace,
  kIsometricPlace,
  kMainPlaces,
  kOtherPlace = kMainPlaces
};

struct SheetView {
  // What it shows, in millimetres of the model, around a point that all views share.
  VekMathBox2D extent;
  double enlargement = 1;  // against the scale of the sheet; more than 1 leads to the next standard scale
  // What other views mark in it may reach beyond it: the spots that details show, measured as the extent is.
  VekMathBox2D spots;
  // Its title, its sizes and the marks of other views keep their size on paper: each reaches beyond this part
  // of the extent, or this point, by so many millimetres on the sheet.
  struct Surrounding {
    VekMathBox2D part, reach;
  };
  std::vector<Surrounding> surroundings;

  SheetPlace place = kOtherPlace;
  // In another place: the view that this one stays in line with, null when it may stand anywhere. Seen from
  // there it stands in this direction: 0 is to the right, a quarter turn above.
  SheetView* parent = nullptr;
  double direction = 0;

  // Of the shared point, in millimetres from the lower left corner of the sheet.
  VekMathPoint2D position;
};

// Gives each view its position: within the frame, off the title block, apart from the others. Answers the
// scale of the sheet, the largest standard one that leaves room for all. Refuses when there are too many.
double LayOutSheet(const std::vector<SheetView*>& views, double sheetWidth, double sheetHeight);

inline VekMathPoint2D GetMiddle(const VekMathBox2D& box) {
  return box.GetLow() + (box.GetHigh() - box.GetLow()) / 2;
}
inline std::vector<VekMathPoint2D> ListCorners(const VekMathBox2D& box) {
  return {box.GetLow(), {box.GetXMax(), box.GetYMin()}, box.GetHigh(), {box.GetXMin(), box.GetYMax()}};
}

// On a sheet of this scale.
double GetScaleOfView(const SheetView& view, double sheetScale);
// What a view covers of a sheet of this scale.
VekMathBox2D GetOutline(const SheetView& view, double sheetScale);

VekMathBox2D GetFrameOnSheet(double sheetWidth, double sheetHeight);
// Within the frame, and above the title block.
VekMathBox2D GetRoomOnSheet(double sheetWidth, double sheetHeight);
// They reach into that.
std::vector<VekMathBox2D> ListCentringMarks(double sheetWidth, double sheetHeight);
