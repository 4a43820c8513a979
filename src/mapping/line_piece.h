// Which piece of a line the user changed. Cuts, and whatever stands before an edge, part it in several, which
// all lead back to the same cell.
#pragma once

#include <optional>

#include "interfaces/polyline.h"
#include "platform/drafting/generated_items.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

// Tells places in a view by where they lie on a cell. So pieces stay where they are while the part grows,
// moves or turns.
class VekLineFrame {
 public:
  VekLineFrame() = default;  // the view's own, for lines whose cell is not known
  VekLineFrame(VekCell& cell, const VekMathTransformation& placement, const VekMathPlane& projection);
  // Around several cells.
  VekLineFrame(const VekMathBox& box, const VekMathTransformation& placement, const VekMathPlane& projection);

  VekMathPoint2D Locate(const VekMathPoint2D& inView) const;
  bool IsOnEdge(const VekMathPoint2D& inView) const;
  // Whether the line begins or ends on the edge.
  bool Touches(const Polyline& line) const;
  // The other way round, but for edges.
  VekMathPoint2D GetPlaceInView(const VekMathPoint2D& located) const {
    return origin_ + (located - VekMathPoint2D()) * size_;
  }
  double GetEdgeLength() const { return edge_.GetLength(); }  // 0 for other cells
  bool IsOfEdge() const { return GetEdgeLength() > 0; }
  // All lines of the cell are pieces of one. A face that is cut may get others beside them.
  void ExpectOneLine() { hasOneLine_ = true; }
  bool HasOneLine() const { return hasOneLine_ || IsOfEdge(); }

 private:
  VekMathPoint2D Unroll(double share) const;

  VekMathPoint2D origin_;
  double size_ = 1;
  Polyline edge_;  // as it is projected; empty for other cells
  bool isClosed_ = false, hasOneLine_ = false;
};

// It is kept as it was when the user changed it, with the pieces next to it, and as one of so many in a row.
// While there are as many, it keeps its place in the row: a border that parts the line stays where it is
// while the part grows. Otherwise, or when the edge didn't grow, a line takes its place whose middle lies
// nearer to it than to the others: also when it was parted again, or joined others.
class VekLinePiece {
 public:
  VekLinePiece(const Polyline& own, const std::vector<Polyline>& others, const VekLineFrame& frame);
  // As numbers to keep. Nothing when they are none.
  static std::optional<VekLinePiece> Read(const VekRawColldouble& kept);
  VekRawColldouble Write() const;

  bool IsInRow() const { return count_ > 0; }
  // False for two pieces of one line that cannot be the same one, as their places in its row tell.
  bool MayBe(const VekLinePiece& other) const {
    return !IsInRow() || count_ != other.count_ || before_ == other.before_;
  }
  // False when pieces joined or were parted since: then it is another line today. Nothing today is the whole.
  bool IsSameLine(const std::optional<VekLinePiece>& today) const {
    return !IsInRow() || (today && today->count_ == count_);
  }
  // Nothing became of it, nor of the pieces next to it. Lines that are drawn twice in one place continue each
  // other, too.
  bool IsUnchanged(const std::optional<VekLinePiece>& today) const;
  // Of all lines that are there now: whether each takes the place of this one. Points always do.
  std::vector<bool> FindContinuations(const std::vector<Polyline>& lines, const VekLineFrame& frame) const;
  // Keeps the items that do; `read` gives the line of one.
  template <class Item, class Read>
  void KeepContinuations(std::vector<Item>& items, const VekLineFrame& frame, Read read) const {
    std::vector<Polyline> lines;
    for (const Item& item : items) lines.push_back(read(item));
    const std::vector<bool> continues = FindContinuations(lines, frame);
    auto next = continues.begin();
    std::erase_if(items, [&](const Item&) { return !*next++; });
  }

 private:
  struct Piece {
    static constexpr int kPoints = 3;

    Piece() = default;
    Piece(const Polyline& line, const VekLineFrame& frame);
    double DistanceTo(const VekMathPoint2D& point) const;
    double DistanceTo(const Piece& other) const;
    double GetLength() const;
    bool IsBefore(const Piece& other) const;
    bool IsSame(const Piece& other) const;

    VekMathPoint2D points[kPoints];  // start, middle and end
  };

  VekLinePiece() = default;
  // Nearer to it than to its neighbours.
  bool Holds(const VekMathPoint2D& point, const VekLineFrame& frame) const;
  bool IsContinuedBy(const Polyline& line, const VekLineFrame& frame) const;

  std::vector<Piece> pieces_;   // its own comes first
  int before_ = 0, count_ = 0;  // in the row; 0 pieces where there is none, and in older drawings
  double edgeLength_ = 0;       // 0 of other cells, and in older drawings
};

// A break moves all that lies behind it: lines and areas are known by where they would lie without one. None
// of them runs across a break, so the middle tells the way back for the whole of it.
VekMathVector2D VekGetWayBack(const VekIView_var& view, const VekMathPoint2D& middle);
Polyline VekUnbreak(Polyline line, const VekIView_var& view);
// Of an exact result, without breaks. Empty for points.
Polyline VekReadLine(VekIDrawItem& item);
