#include "computation/border_kinks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "visualisation/zig_zags.h"

namespace {

// Along a border, from its start.
struct Span {
  double start, end;
  double GetLength() const { return end - start; }
};

class Border {
 public:
  Border(const VekMathPoint2D& from, const VekMathPoint2D& to)
      : from_(from), along_(to - from), length_(from.DistanceTo(to)) {}

  VekMathPoint2D At(double place) const { return from_ + along_ * place; }
  double GetPlace(const VekMathPoint2D& point) const { return (point - from_) * along_; }
  double GetDistance(const VekMathPoint2D& point) const { return along_ ^ (point - from_); }  // signed
  double GetLength() const { return length_; }

  // Where the zig-zag leaves the line.
  std::vector<Span> FindKinks(double scaleOnPaper) const;
  // Where lines end that do not go on beyond it.
  std::vector<double> FindJoints(const std::vector<LineEnd>& ends, double near) const;

 private:
  VekMathPoint2D from_;
  VekMathDirection2D along_;
  double length_;
};

std::vector<Span> Border::FindKinks(double scaleOnPaper) const {
  constexpr double kNear = 0.001;
  std::vector<Span> kinks;
  double before = 0;
  bool wasOff = false;
  for (const VekMathPoint2D& point : TraceZigZag(from_, At(length_), scaleOnPaper)) {
    const double place = GetPlace(point);
    const bool isOff = std::abs(GetDistance(point)) > kNear;
    if (isOff && !wasOff) kinks.push_back({before, place});
    if (wasOff) kinks.back().end = place;
    before = place;
    wasOff = isOff;
  }
  return kinks;
}

std::vector<double> Border::FindJoints(const std::vector<LineEnd>& ends, double near) const {
  std::vector<std::pair<double, bool>> found;  // the place, and on which side the line lies
  for (const LineEnd& end : ends) {
    const double place = GetPlace(end.point), side = GetDistance(end.onLine) - GetDistance(end.point);
    // Of what runs towards the eye there is but a point.
    const bool runsAlong = std::abs(side) < std::max(0.01 * end.point.DistanceTo(end.onLine), near / 20);
    if (place > near && place < length_ - near && std::abs(GetDistance(end.point)) < near && !runsAlong)
      found.emplace_back(place, side > 0);
  }
  std::vector<double> joints;
  for (const auto& [place, side] : found)
    if (std::none_of(found.begin(), found.end(), [&, place = place, side = side](const auto& other) {
          return other.second != side && std::abs(other.first - place) < 2 * near;
        }))
      joints.push_back(place);
  std::sort(joints.begin(), joints.end());
  return joints;
}

struct SeenPiece {
  VekMathPoint2D from, to;
};

}  // namespace

// Not those that only touch each other.
static bool Cross(const SeenPiece& a, const SeenPiece& b) {
  const VekMathVector2D along = a.to - a.from, other = b.to - b.from;
  return (along ^ (b.from - a.from)) * (along ^ (b.to - a.from)) < 0 &&
         (other ^ (a.from - b.from)) * (other ^ (a.to - b.from)) < 0;
}

// But for what runs along the border itself.
static std::vector<SeenPiece> ListBeside(const BorderPiece& piece, const std::vector<SeenLine>& lines,
                                         double near, double reach) {
  const VekMathDirection2D along(piece.to - piece.from);
  const auto isOnBorder = [&](const VekMathPoint2D& point) {
    return std::abs(along ^ (point - piece.from)) < near;
  };
  VekMathBox2D area(piece.from, piece.from);
  area.AddPoint(piece.to);
  area.Inflate(reach);
  std::vector<SeenPiece> found;
  for (const SeenLine& line : lines)
    for (std::size_t i = 1; i < line.size(); ++i) {
      VekMathBox2D box(line[i - 1], line[i - 1]);
      box.AddPoint(line[i]);
      if (area.Intersects(box) && !(isOnBorder(line[i - 1]) && isOnBorder(line[i])))
        found.push_back({line[i - 1], line[i]});
    }
  return found;
}

// Of the kinks alone: lines may end on what is straight.
static int CountCrossings(const BorderPiece& piece, const std::vector<SeenPiece>& others, double scale) {
  constexpr double kNear = 0.001;
  const std::vector<VekMathPoint2D> zigZag = TraceZigZag(piece.from, piece.to, scale);
  const VekMathDirection2D along(piece.to - piece.from);
  const auto isOff = [&](const VekMathPoint2D& point) {
    return std::abs(along ^ (point - piece.from)) > kNear;
  };
  int count = 0;
  for (std::size_t i = 1; i < zigZag.size(); ++i)
    if (isOff(zigZag[i - 1]) || isOff(zigZag[i]))
      for (const SeenPiece& other : others) count += Cross({zigZag[i - 1], zigZag[i]}, other);
  return count;
}

// As near to the middle as can be.
static std::vector<BorderPiece> KeepOffLines(const BorderPiece& piece, const std::vector<SeenLine>& lines,
                                             double near, double scaleOnPaper) {
  constexpr double kStepOnPaper = 1, kReachOnPaper = 4;
  const std::vector<SeenPiece> beside = ListBeside(piece, lines, near, kReachOnPaper / scaleOnPaper);
  const double length = piece.from.DistanceTo(piece.to);
  const VekMathDirection2D along(piece.to - piece.from);
  int fewest = CountCrossings(piece, beside, scaleOnPaper);
  std::vector<BorderPiece> pieces{piece};
  for (const double roomOnPaper : {12, 6, 3}) {  // in smaller ones the kink is smaller, too
    const double room = roomOnPaper / scaleOnPaper,
                 farthest = (length - room) / 2 - kStepOnPaper / scaleOnPaper;
    for (double aside = 0; aside <= farthest && fewest > 0; aside += kStepOnPaper / scaleOnPaper)
      for (const double middle : {length / 2 - aside, length / 2 + aside}) {
        const VekMathPoint2D from = piece.from + along * (middle - room / 2), to = from + along * room;
        const int count = CountCrossings({from, to, true}, beside, scaleOnPaper);
        if (count >= fewest) continue;
        fewest = count;
        pieces = {{from, to, true}, {piece.from, from, false}, {to, piece.to, false}};
      }
  }
  return pieces;
}

std::vector<BorderPiece> PlaceKinks(const VekMathPoint2D& from, const VekMathPoint2D& to,
                                    const std::vector<LineEnd>& ends, const std::vector<SeenLine>& lines,
                                    double near, double scaleOnPaper) {
  constexpr double kLonger = 0.02;  // of the border
  const Border border(from, to);
  const std::vector<Span> kinks = border.FindKinks(scaleOnPaper);
  std::vector<double> joints = border.FindJoints(ends, near);
  auto isInKink = [&](double place) {
    return std::any_of(kinks.begin(), kinks.end(),
                       [&](const Span& kink) { return place > kink.start && place < kink.end; });
  };
  if (std::none_of(joints.begin(), joints.end(), isInKink))
    return KeepOffLines({from, to, true}, lines, near, scaleOnPaper);
  joints.push_back(border.GetLength());
  std::vector<Span> stretches;
  double before = 0;
  for (double joint : joints) stretches.push_back({std::exchange(before, joint), joint});
  // Of equal stretches the leftmost or lowest one has it, whichever way the border runs.
  const VekMathVector2D way = to - from;
  const bool runsBack = (std::abs(way.GetX()) > std::abs(way.GetY()) ? way.GetX() : way.GetY()) < 0;
  if (runsBack) std::ranges::reverse(stretches);
  const double longest = std::ranges::max(stretches, {}, &Span::GetLength).GetLength();
  const Span free = *std::ranges::find_if(stretches, [&](const Span& stretch) {
    return stretch.GetLength() >= std::max(longest - kLonger * border.GetLength(), 0.8 * longest);
  });
  std::vector<BorderPiece> pieces =
      KeepOffLines({border.At(free.start), border.At(free.end), true}, lines, near, scaleOnPaper);
  if (free.start > 0) pieces.push_back({from, border.At(free.start), false});
  if (free.end < border.GetLength()) pieces.push_back({border.At(free.end), to, false});
  return pieces;
}
