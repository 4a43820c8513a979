// How much a view shows of the length of a round face that it sees from the side. Its lines alone tell: some
// are covered by others, some smooth and not drawn, and lines that continue each other are one.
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
  struct Range {
    double from, to;
  };

  // The lower one first. What has no end in the view ends infinitely far.
  explicit ShownLength(const std::array<Rim, 2>& rims);

  // Whether the line is longer than the face.
  bool IsPassedBy(const Line& line) const;
  // `goesOn`: what lies past the face belongs to round faces about the same axis.
  void Add(Line line, bool goesOn) { lines_.push_back({std::move(line), goesOn}); }
  // Whether nothing but one of its ends can be seen.
  bool IsRimOnly() const { return LiesOn(rims_[0]) || LiesOn(rims_[1]); }
  // Whether the line runs where a side of the face is.
  bool IsOnSide(const Line& line) const;
  // Nothing for a face of which only a rim can be seen.
  std::optional<Range> Find() const;

 private:
  struct Shown {
    Line line;
    bool goesOn;
  };
  Range FindLimitsPastFace() const;
  bool LiesOn(const Rim& rim) const;
  bool IsDrawn(const Rim& rim) const;
  void Stretch(Range& range, Place from, Place to, const Range& limits) const;

  std::array<Rim, 2> rims_;
  Range face_;
  std::vector<Shown> lines_;
};
