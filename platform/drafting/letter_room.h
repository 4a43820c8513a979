// Where letters have room in a view.
#pragma once

#include <optional>
#include <vector>

#include "platform/hidden_line/box_tree.h"
#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);

// What a view shows around some of its callouts, in its coordinates and with its breaks closed.
class VekDrawnLines {
 public:
  // Without the letters of these callouts.
  VekDrawnLines(const VekIView_var& view, const VekListValVekISpecObject_var& callouts);

  // The gaps of breaks are not.
  bool IsFree(const VekMathBox2D& box) const;
  int CountCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  // The shortest way to a place where the box is free, with as much room around it; none when there is no
  // such place within the distance.
  std::optional<VekMathVector2D> FindWayOut(const VekMathBox2D& box, double room, double distance) const;
  // Something else stands there now.
  void AddText(const VekMathBox2D& box) { added_.push_back({box.GetLow(), box.GetHigh(), true}); }

  struct Item {
    VekMathPoint2D from, to;  // of a text, the corners of its box
    bool isText;
    bool Meets(const VekMathBox2D& box) const;
    bool Crosses(const VekMathPoint2D& start, const VekMathPoint2D& end) const;
  };

 private:
  const VekIView_var view_;
  std::vector<Item> items_, added_;
  vek::hlr::BoxTree tree_;  // of the items
};

// Letters of these callouts that stand on something else in the view move to the nearest place where they
// have room, if there is one. In a view that was not updated yet they stay.
void VekMakeRoomForLetters(const VekIView_var& view, const VekListValVekISpecObject_var& callouts);
