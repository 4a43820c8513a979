// Where letters have room in a view.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "platform/drafting/coordinate_services.h"
#include "platform/hidden_line/box_tree.h"
#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekRender;
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);

// Answered by what shows far more than is asked for: the generated content of a view.
class VekIDrwShownNearby : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwShownNearby)
  // Draws what lies in this area, in the view's coordinates, and maybe more.
  virtual void DrawNear(const VekMathBox2D& area, VekRender& render) = 0;
};
VEK_HANDLES(VekIDrwShownNearby);

// What a sheet leaves to the letters of one of its views, on the sheet.
struct VekRoomOnSheet {
  VekMathBox2D frame;
  std::vector<VekMathBox2D> taken;  // by the other views
};

// What a view shows in an area, or around some of its callouts, in its coordinates and with its breaks
// closed.
class VekDrawnLines {
 public:
  // What a letter belongs to: the mark, and that line of it beside which it stands.
  struct LineOfMark {
    const VekBaseUnknown* mark;
    VekMathPoint2D from, to;
  };

  // Without these objects. What comes so near to the side of a text, in millimetres on paper, counts as
  // standing on it.
  VekDrawnLines(const VekIView_var& view, const VekMathBox2D& area,
                const std::unordered_set<VekBaseUnknown*>& leftOut, double besideTexts = 0);
  // Without the letters of these callouts, which must not read as one with the texts.
  VekDrawnLines(const VekIView_var& view, const VekListValVekISpecObject_var& callouts);

  // Letters have to stay within the frame, and off what is taken.
  void KeepWithin(const VekRoomOnSheet& room);

  // The gaps of breaks are not.
  bool IsFree(const VekMathBox2D& box) const;
  // No more than `most`, which is bad enough.
  int CountCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to, int most) const;
  // Whether a line would run through a text.
  bool MeetsText(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  // How a leader misleads: 1 when it crosses another one, or comes so near to a text that it seems to lead
  // there, and 1 when it crosses the line of another mark.
  int CountMistakes(const LineOfMark& leader, double room) const;
  // Whether everybody takes a letter for that of its own mark: all other marks and texts are farther off, by
  // so much at least.
  bool IsTakenFor(const LineOfMark& own, VekMathBox2D letter, double farther) const;
  // The shortest way to a place where the letter is free, with as much room around it, and taken for that of
  // its mark, if there is such a place; none when it is not free anywhere within the distance.
  std::optional<VekMathVector2D> FindWayOut(const LineOfMark& own, const VekMathBox2D& letter, double room,
                                            double distance) const;
  // Moves to try in all directions, the shortest ones first: of so many lengths up to this distance.
  static std::vector<VekMathVector2D> ListWaysOut(double distance, int lengths);
  // Something else stands there now.
  void AddText(const VekMathBox2D& box) { Add({box.GetLow(), box.GetHigh(), kText}); }
  void AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to) { Add({from, to, kLine}); }
  void AddLeader(const VekMathPoint2D& from, const VekMathPoint2D& to) { Add({from, to, kLeader}); }
  // To try a place: what was added since there were so many is gone again.
  int Count() const { return static_cast<int>(items_.size()); }
  void CutBackTo(int count);

  enum Kind { kLine, kLineOfMark, kLeader, kText };
  struct Item {
    VekMathPoint2D from, to;  // of a text, the corners of its box
    Kind kind;
    const VekBaseUnknown* mark = nullptr;  // whose line it is
    bool Meets(const VekMathBox2D& box) const;
    bool Crosses(const VekMathPoint2D& start, const VekMathPoint2D& end) const;
  };
  const std::vector<Item>& GetItems() const { return items_; }

 private:
  // Of the items from the first one on, up to that of the next index.
  struct Index {
    int first;
    vek::hlr::BoxTree tree;
  };
  void Add(const Item& item) {
    items_.push_back(item);
    IndexFrom(static_cast<int>(items_.size()) - 1);
  }
  bool IsInFrame(const VekMathBox2D& box) const;
  void IndexFrom(int first);
  void SetKinds(std::size_t first, const VekBaseUnknown* mark);
  // Calls `visit(item)` for those near the box, until it answers true.
  template <class Visit>
  bool FindNear(const vek::hlr::Box& box, const Visit& visit) const;

  const VekIView_var view_;
  const VekMathBox2D area_;
  const VekDftGenCoordConvertor convertor_;
  VekMathBox2D frame_;  // on the sheet; empty when letters may stand anywhere
  std::vector<Item> items_;
  std::vector<Index> indexes_;  // each more than twice as large as the next
};

// Letters of these callouts that stand on something else in the view move to the nearest place where they
// have room, if there is one. In a view that was not updated yet they stay.
void VekMakeRoomForLetters(const VekIView_var& view, const VekListValVekISpecObject_var& callouts,
                           const VekRoomOnSheet* onSheet = nullptr);

// While it lives, all letters stay. Whoever changes many callouts then makes room for them at once: to look
// around anew for each takes as long as there are callouts.
class VekLettersWait {
 public:
  VekLettersWait();
  VekLettersWait(const VekLettersWait&) = delete;
  ~VekLettersWait();
};
