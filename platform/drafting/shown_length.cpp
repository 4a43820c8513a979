/*
 * Works out which stretch of a round face's length a view shows, and how far beside the axis it
 * lies. The constructor fixes the tolerances and the extent of the face from its two rims. Lines
 * and smooth edges are added next, and Find reads them, so it has to come last. It first leaves
 * out lines that may belong to a cutting plane; FindAmong then clips the rest to the face and
 * widens a range by what remains. Smooth edges join where something tells that they are seen.
 */
#include "platform/drafting/shown_length.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr double kNear = 1e-3;
constexpr double kRough = 0.02;  // of the radius: lines of corners run beside the curve
constexpr double kParallel = 0.01;
constexpr double kInfinite = std::numeric_limits<double>::infinity();

void Widen(ShownLength::Range& range, double at) {
  range.from = std::min(range.from, at);
  range.to = std::max(range.to, at);
}

bool IsAlong(const ShownLength::Place& from, const ShownLength::Place& to) {
  return std::abs(to.beside - from.beside) < kParallel * std::abs(to.at - from.at);
}

ShownLength::Place Between(const ShownLength::Place& from, const ShownLength::Place& to, double ratio) {
  return {from.at + (to.at - from.at) * ratio, from.beside + (to.beside - from.beside) * ratio};
}

double GetDistance(const ShownLength::Place& place, const ShownLength::Place& from,
                   const ShownLength::Place& to) {
  const double at = to.at - from.at, beside = to.beside - from.beside, square = at * at + beside * beside;
  // A segment of no length would divide by zero; the ratio 0 makes its start the foot.
  const double ratio =
      square > 0 ? ((place.at - from.at) * at + (place.beside - from.beside) * beside) / square : 0;
  const ShownLength::Place foot = Between(from, to, std::clamp(ratio, 0.0, 1.0));
  return std::hypot(place.at - foot.at, place.beside - foot.beside);
}

// Leaves the part of the line where the value, which runs evenly from one end to the other, is within the
// range.
bool Clip(ShownLength::Place& from, ShownLength::Place& to, double ShownLength::Place::* value,
          const ShownLength::Range& range) {
  // Sorted so that the value rises, which may exchange the caller's two ends. With values from 0
  // to 10 and a range from 2 to 6, the ends move to the ratios 0.2 and 0.6.
  if (from.*value > to.*value) std::swap(from, to);
  const double start = from.*value, length = to.*value - start;
  if (start > range.to + kNear || start + length < range.from - kNear) return false;
  // Both cuts are measured on the uncut line, so its ends are kept before `from` moves.
  const ShownLength::Place first = from, last = to;
  if (start < range.from && length > 0)
    from = Between(first, last, std::min((range.from - start) / length, 1.0));
  if (start + length > range.to && length > 0)
    to = Between(first, last, std::max((range.to - start) / length, 0.0));
  return true;
}

}  // namespace

// The initializers rely on the order of the members: `least_` reads `near_` and `face_`. With a
// radius of 50 and rims 2 apart, `near_` is min(1, 0.5) = 0.5.
ShownLength::ShownLength(const std::array<Rim, 2>& rims, double lineWidth)
    : radius_(std::max(rims[0].radius, rims[1].radius)),
      // A disc may be much thinner than wide.
      near_(std::max(kNear, std::min(kRough * radius_, (rims[1].at - rims[0].at) / 4))),
      axis_{rims[0].at, rims[1].at},
      face_{std::min(rims[0].at - rims[0].reach, rims[1].at - rims[1].reach),
            std::max(rims[0].at + rims[0].reach, rims[1].at + rims[1].reach)},
      least_(std::max(near_, std::min(lineWidth, (face_.to - face_.from) / 4))) {}

bool ShownLength::IsPassedBy(const Line& line) const {
  return std::any_of(line.begin(), line.end(), [&](const Place& place) {
    return place.at < face_.from - kNear || place.at > face_.to + kNear;
  });
}

// The axis goes on where both of its sides do: there another round face follows, perhaps of another body.
ShownLength::Range ShownLength::FindLimitsPastFace() const {
  // A side without such lines keeps its inverted infinite range, which max and min then turn into
  // the face's own end. A face that ends at 10, with sides reaching 30 and 25, goes on to 25.
  Range sides[2] = {{kInfinite, -kInfinite}, {kInfinite, -kInfinite}};
  for (const Shown& shown : lines_)
    for (const Place& place : shown.line)
      if (shown.goesOn && std::abs(place.beside) > kNear) Widen(sides[place.beside > 0], place.at);
  return {std::min(face_.from, std::max(sides[0].from, sides[1].from)),
          std::max(face_.to, std::min(sides[0].to, sides[1].to))};
}

bool ShownLength::IsOnSide(const Line& line) const {
  return std::all_of(line.begin(), line.end(), [&](const Place& place) {
    return std::abs(std::abs(place.beside) - radius_) < kRough * radius_;
  });
}

// What the lines have in common with the face, in straight pieces.
template <class Function>
void ShownLength::ForEachPiece(const std::vector<Shown>& lines, Function function) const {
  const Range past = FindLimitsPastFace(), width{-radius_ - near_, radius_ + near_};
  for (const Shown& shown : lines)
    for (std::size_t i = 1; i < shown.line.size(); ++i) {
      Place from = shown.line[i - 1], to = shown.line[i];
      // One that runs across, and on, belongs to what the face ends at.
      if (!shown.goesOn && !IsAlong(from, to) && IsPassedBy({from, to})) continue;
      if (Clip(from, to, &Place::beside, width) && Clip(from, to, &Place::at, shown.goesOn ? past : face_))
        function(from, to);
    }
}

// A side of the face that can be seen up to the edge.
bool ShownLength::IsSideUpTo(const SmoothEdge& edge, const Place& from, const Place& to) const {
  if (!IsAlong(from, to) || std::abs(to.at - from.at) < near_) return false;
  for (std::size_t i = 1; i < edge.line.size(); ++i)
    for (const Place& end : {from, to})
      if (GetDistance(end, edge.line[i - 1], edge.line[i]) < near_) return true;
  return false;
}

bool ShownLength::IsDoubtful(const Shown& shown) const {
  auto cutsFace = [&](const Line& line) {
    return line.size() == 2 && IsAlong(line[0], line[1]) && IsPassedBy(line) &&
           std::abs(line[0].beside) < radius_ - near_;
  };
  // Cuts at 5 and -5 vouch for each other as two sides. The address test keeps a line on the axis
  // from being its own mirror image, so `shown` has to be an element of `lines_` and not a copy.
  auto isOtherSide = [&](const Shown& other) {
    return &other != &shown && cutsFace(other.line) &&
           std::abs(other.line[0].beside + shown.line[0].beside) < near_;
  };
  return cutsFace(shown.line) && std::none_of(lines_.begin(), lines_.end(), isOtherSide);
}

std::optional<ShownLength::Range> ShownLength::Find() const {
  std::vector<Shown> certain;
  std::copy_if(lines_.begin(), lines_.end(), std::back_inserter(certain),
               [&](const Shown& shown) { return !IsDoubtful(shown); });
  const std::optional<Range> range = FindAmong(certain);
  // Doubtful lines count when the certain ones show nothing. With none doubtful a second pass
  // would give the same.
  return range || certain.size() == lines_.size() ? range : FindAmong(lines_);
}

std::optional<ShownLength::Range> ShownLength::FindAmong(const std::vector<Shown>& lines) const {
  Range range{kInfinite, -kInfinite}, width = range;
  ForEachPiece(lines, [&](const Place& from, const Place& to) {
    for (const Place& end : {from, to}) {
      Widen(range, end.at);
      Widen(width, end.beside);
    }
  });
  // Taken before the edges widen the range, so that one edge does not make the next mouth seem
  // seen.
  const bool isSeen = range.to - range.from > near_;
  for (const SmoothEdge& edge : edges_) {
    // Of a deep hole with a rounded mouth only the rounding has an outline.
    bool isShown = edge.isMouth && (isSeen || edge.isOutlined);
    ForEachPiece(lines, [&](const Place& from, const Place& to) { isShown |= IsSideUpTo(edge, from, to); });
    if (isShown)
      for (const Place& place : edge.line) {
        Widen(range, place.at);
        Widen(width, place.beside);
      }
  }
  const bool isSpeck = std::hypot(range.to - range.from, width.to - width.from) < least_;
  // Zero where the shown part reaches the axis; a width from 3 to 5 gives 3. Past an end of the
  // axis the gap along it counts too.
  range.beside = std::hypot(std::max({0.0, width.from, -width.to}),
                            std::max({0.0, range.from - axis_.to, axis_.from - range.to}));
  // With nothing found the range is still inverted and its length is minus infinity, so the first
  // test fails.
  return range.to - range.from > near_ && !isSpeck ? std::optional(range) : std::nullopt;
}
