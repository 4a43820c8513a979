// How much a view shows of the length of a round face that it sees from the side. The drawn lines alone would
// not tell: some lie under others, none is drawn where the face runs on smoothly, and lines that continue
// each other are one. So the model tells where the face ends, and how.
#pragma once

#include <array>
#include <optional>
#include <vector>

class ShownLength {
 public:
  // Along the axis of the face, and beside it.
  struct Place {
    double at, beside;
  };
  using Line = std::vector<Place>;
  // An end of the face: where its centre stands, and how far it reaches along the view to both sides of it.
  struct Rim {
    double at, radius, reach;
  };
  // An edge around the axis where the next face continues this one: no line is drawn.
  struct SmoothEdge {
    Line line;
    bool isMouth = false;     // whoever sees into the face looks through here
    bool isOutlined = false;  // lines of the next face are drawn
  };
  struct Range {
    double from, to;
    double beside = 0;  // how far from the face's own axis all that shows lies
  };

  // The lower one first. What has no end in the view ends infinitely far. `lineWidth`: in the view. Where no
  // more than that shows of a longer face, it cannot be told from an edge.
  ShownLength(const std::array<Rim, 2>& rims, double lineWidth);

  void Add(SmoothEdge edge) { edges_.push_back(std::move(edge)); }
  // Whether the line is longer than the face.
  bool IsPassedBy(const Line& line) const;
  // `goesOn`: what lies past the face belongs to round faces about the same axis.
  void Add(Line line, bool goesOn) { lines_.push_back({std::move(line), goesOn}); }
  // Whether the line runs where a side of the face is.
  bool IsOnSide(const Line& line) const;
  // Nothing for a face that cannot be seen.
  std::optional<Range> Find() const;

 private:
  struct Shown {
    Line line;
    bool goesOn;
  };
  // Of a plane that cuts the face, and goes on past it: which part of the line is the face's own nobody
  // knows.
  bool IsDoubtful(const Shown& shown) const;
  std::optional<Range> FindAmong(const std::vector<Shown>& lines) const;
  template <class Function>
  void ForEachPiece(const std::vector<Shown>& lines, Function function) const;
  Range FindLimitsPastFace() const;
  bool IsSideUpTo(const SmoothEdge& edge, const Place& from, const Place& to) const;

  double radius_, near_;  // of the wider rim; what lies nearer to each other is in one place
  Range axis_, face_;     // what is seen at an angle reaches further than its axis
  double least_;          // that has to be seen
  std::vector<SmoothEdge> edges_;
  std::vector<Shown> lines_;
};
