#include "platform/drafting/shown_length.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr double kNear = 1e-3;
constexpr double kRough = 0.02;  // of the radius: lines of corners run beside the curve
constexpr double kParallel = 0.01;
constexpr double kInfinite = std::numeric_limits<double>::infinity();

void Add(ShownLength::Range& range, double at) {
  range.from = std::min(range.from, at);
  range.to = std::max(range.to, at);
}

bool IsOn(const ShownLength::Rim& rim, const ShownLength::Place& place) {
  const double part = std::min(std::abs(place.beside / rim.radius), 1.0), along = place.at - rim.at;
  const double square = rim.reach * rim.reach;
  return std::abs(along * along - square * (1 - part * part)) < 2 * kRough * square + kNear * kNear;
}

template <class Function>
void ForEachSegment(const ShownLength::Line& line, Function function) {
  for (std::size_t i = 1; i < line.size(); ++i) function(line[i - 1], line[i]);
}

}  // namespace

ShownLength::ShownLength(const std::array<Rim, 2>& rims)
    : rims_(rims),
      face_{std::min(rims[0].at - rims[0].reach, rims[1].at - rims[1].reach),
            std::max(rims[0].at + rims[0].reach, rims[1].at + rims[1].reach)} {}

bool ShownLength::IsPassedBy(const Line& line) const {
  return std::any_of(line.begin(), line.end(), [&](const Place& place) {
    return place.at < face_.from - kNear || place.at > face_.to + kNear;
  });
}

// The axis goes on where both of its sides do: there another round face follows, perhaps of another body.
ShownLength::Range ShownLength::FindLimitsPastFace() const {
  Range sides[2] = {{kInfinite, -kInfinite}, {kInfinite, -kInfinite}};
  for (const Shown& shown : lines_)
    for (const Place& place : shown.line)
      if (shown.goesOn && std::abs(place.beside) > kNear) ::Add(sides[place.beside > 0], place.at);
  return {std::min(face_.from, std::max(sides[0].from, sides[1].from)),
          std::max(face_.to, std::min(sides[0].to, sides[1].to))};
}

bool ShownLength::LiesOn(const Rim& rim) const {
  return std::all_of(lines_.begin(), lines_.end(), [&](const Shown& shown) {
    return std::all_of(shown.line.begin(), shown.line.end(),
                       [&](const Place& place) { return IsOn(rim, place); });
  });
}

bool ShownLength::IsOnSide(const Line& line) const {
  return std::all_of(line.begin(), line.end(), [&](const Place& place) {
    return std::abs(std::abs(place.beside) - rims_[0].radius) < kRough * rims_[0].radius;
  });
}

// Beside the ends of the sides, which touch it.
bool ShownLength::IsDrawn(const Rim& rim) const {
  bool isDrawn = false;
  for (const Shown& shown : lines_)
    ForEachSegment(shown.line, [&](const Place& from, const Place& to) {
      isDrawn |= IsOn(rim, from) && IsOn(rim, to) && std::abs(to.beside - from.beside) > kRough * rim.radius;
    });
  return isDrawn;
}

void ShownLength::Stretch(Range& range, Place from, Place to, const Range& limits) const {
  if (from.at > to.at) std::swap(from, to);
  if (to.at < limits.from - kNear || from.at > limits.to + kNear) return;
  const double first = std::max(from.at, limits.from), last = std::min(to.at, limits.to);
  ::Add(range, first);
  ::Add(range, last);
  // Where the face goes on smoothly no rim is drawn: its sides tell of it.
  const auto isSideOf = [&](const Rim& rim) {
    return last - first > rim.reach / 2 + kNear &&
           std::abs(to.beside - from.beside) < kParallel * (to.at - from.at) &&
           std::abs(std::abs(from.beside) - rim.radius) < kRough * rim.radius && !IsDrawn(rim);
  };
  if (isSideOf(rims_[0]) && first < rims_[0].at + kRough * rims_[0].radius) ::Add(range, face_.from);
  if (isSideOf(rims_[1]) && last > rims_[1].at - kRough * rims_[1].radius) ::Add(range, face_.to);
}

std::optional<ShownLength::Range> ShownLength::Find() const {
  if (IsRimOnly()) return std::nullopt;
  const Range past = FindLimitsPastFace();
  Range range{kInfinite, -kInfinite};
  for (const Shown& shown : lines_)
    ForEachSegment(shown.line, [&](const Place& from, const Place& to) {
      Stretch(range, from, to, shown.goesOn ? past : face_);
    });
  return range.to - range.from > kNear ? std::optional(range) : std::nullopt;
}
