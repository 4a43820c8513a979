// How a shape looks from one direction, wherever it stands.
#pragma once

#include "platform/hidden_line/box_tree.h"
#include "platform/hidden_line/shape.h"

namespace vek::hlr {

// An edge, or a line along which a face turns away from the eye.
struct Line {
  Curve curve;    // in the view
  int edge = -1;  // of the shape; -1: an outline of the face
  int face = -1;
  double tolerance = 0;  // how far it may be off its faces
  bool isClosed = false;
};

// A stretch of a line along which its own faces stand alike to the eye.
struct Arc {
  int line;
  double from, to;
  bool isBuried;   // material begins right before it: hidden all along
  bool isContour;  // it parts what is covered from what is not
  bool isOutline;  // a smooth edge where the body turns away
  // Of an outline: so far to its left, as one sees it, it is clear of the body, even where faces that don't
  // quite fit reach over it. Below 0 to its right.
  double aside = 0;
  int firstPiece = 0, pieceCount = 0;
};

// A face that can cover something.
struct Cover {
  const Face* face;
  Frame place;    // of the surface's coordinates in the view
  Vec direction;  // towards the eye, in the surface's coordinates
  Box box;
};

class Aspect {
 public:
  // `turn` turns the shape into the view, where x runs to the right, y up and z to the eye.
  Aspect(const Shape& shape, const Frame& turn);

  const Shape& GetShape() const { return shape_; }
  // Edges first, as they are numbered there, then outlines.
  const std::vector<Line>& GetLines() const { return lines_; }
  // By line, and along it. Edges that look like points have none.
  const std::vector<Arc>& GetArcs() const { return arcs_; }
  const Piece* GetPieces(const Arc& arc) const { return pieces_.data() + arc.firstPiece; }
  const std::vector<Cover>& GetCovers() const { return covers_; }

  // Whether a border ends a search, or something that covers the point clearly is still looked for.
  enum Search { kAnything, kInsideBeforeBorder };
  static bool IsEnough(Region::Place place, Search search) {
    return place == Region::kInside || (place == Region::kBorder && search == kAnything);
  }
  // Whether the face lies before the point: kBorder when the line of sight runs along its border. What
  // touches the point within the tolerance does not count. `hits`: as the last search left them.
  static Region::Place IsCovered(const Cover& cover, const Vec& point, double tolerance, Search search,
                                 std::vector<Hit>& hits);
  // Null when the line is no edge of the face.
  const Use* FindUse(const Line& line, const Cover& cover) const;
  // Whether a line may go through a face of its own body.
  bool MayEnter(const Line& line, const Cover& cover) const;
  // From a point of an edge to where that face has it: modelers may leave more between them than they claim.
  static Vec FindGap(const Line& line, double t, const Use& use, const Cover& cover);
  // Whether a flat face, or one that bulges towards the eye, stands before all that lies between the points,
  // and clear of it.
  static bool HidesAll(const Cover& cover, const std::vector<Vec>& points, double tolerance);
  // Whether a flat face stands before all of a straight edge, which may run along its border.
  static bool HidesEdge(const Cover& cover, const Vec& from, const Vec& to, double tolerance);
  // Appends the parameters where a piece of a curve, shifted, goes through the face.
  static void FindEntries(const Cover& cover, const Curve& curve, const Piece& piece, const Vec& shift,
                          double tolerance, std::vector<double>& entries);

 private:
  friend class AspectMaker;
  const Shape& shape_;
  std::vector<Line> lines_;
  std::vector<Arc> arcs_;
  std::vector<Piece> pieces_;
  std::vector<Cover> covers_;
};

}  // namespace vek::hlr
