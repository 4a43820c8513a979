#include "platform/annotation/dimension_figure.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "platform/annotation/dimensions.h"
#include "platform/visualisation/primitives.h"

namespace vek {

using Keys = DimensionKeys;

bool IsAngle(int type) {
  return type == VekDimAngle || type == VekDimSecondAngle;
}
bool IsRadius(int type) {
  return (type >= VekDimRadius && type < VekDimDiameter) || type == 23;
}
bool IsDiameter(int type) {
  return type >= VekDimDiameter && type <= 12;
}

// ---- Place ----

DimensionPlace::DimensionPlace(const VekFields& dimension) {
  const VekRawColldouble xy = dimension.GetDoubles(Keys::kPoints), move = dimension.GetDoubles(Keys::kShift);
  if (xy.Size() < 8) return;
  from = {xy[1], xy[2]}, to = {xy[3], xy[4]}, lineFrom = {xy[5], xy[6]}, lineTo = {xy[7], xy[8]};
  if (move.Size() == 2) shift = {move[1], move[2]};
  leader = dimension.GetDouble(Keys::kLeader);
  isComplete = true;
}

bool DimensionPlace::Keep(const VekFields& dimension) const {
  const DimensionPlace old(dimension);
  constexpr double kSame = 1e-9;
  const double moved = old.from.DistanceTo(from) + old.to.DistanceTo(to) + old.lineFrom.DistanceTo(lineFrom) +
                       old.lineTo.DistanceTo(lineTo) + (old.shift - shift).Norm() +
                       std::abs(old.leader - leader);
  if (old.isComplete && moved < kSame) return false;
  VekRawColldouble xy;
  for (const VekMathPoint2D& point : {from, to, lineFrom, lineTo})
    xy.Append(point.GetX()), xy.Append(point.GetY());
  dimension.SetDoubles(Keys::kPoints, xy);
  dimension.SetDoubles(Keys::kShift, {shift.GetX(), shift.GetY()});
  dimension.SetDouble(Keys::kLeader, leader);
  return true;
}

// ---- Text ----

static std::string WriteNumber(double value) {
  char number[40];
  std::snprintf(number, sizeof number, "%.2f", value);
  std::string text = number;
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text == "-0" ? "0" : text;
}

std::string WriteSize(int type, double value) {
  return (IsDiameter(type) ? "\u2300"
          : IsRadius(type) ? "R"
                           : "") +
         WriteNumber(value) + (IsAngle(type) ? "\u00B0" : "");
}

static std::string GetText(const VekFields& dimension) {
  const int type = dimension.GetInteger(Keys::kType);
  std::string text = dimension.IsSet(Keys::kValue) ? WriteSize(type, dimension.GetDouble(Keys::kValue)) : "?";
  if (dimension.IsSet(Keys::kText)) text = dimension.GetString(Keys::kText).ToStdString();
  const int count = dimension.GetInteger(Keys::kCount, 1);
  if (count > 1 && (IsDiameter(type) || IsRadius(type))) text = std::to_string(count) + "\u00D7" + text;
  const VekRawColldouble tolerance = dimension.GetDoubles(Keys::kTolerance);
  if (tolerance.Size() == 2 && (tolerance[1] != 0 || tolerance[2] != 0)) {
    char limits[60];
    std::snprintf(limits, sizeof limits, " %+.3g/%+.3g", tolerance[1], tolerance[2]);
    text += limits;
  }
  return text;
}

VekMathBox2D DimensionFigure::GetTextBox() const {
  const VekMathVector2D along(std::cos(textAngle), std::sin(textAngle)), up(-along.GetY(), along.GetX());
  VekMathBox2D box;
  for (const double side : {-0.5, 0.5})
    for (const double height : {0.0, kTextHeight * paper_})
      box.AddPoint(textMiddle + along * (side * textWidth) + up * height);
  return box;
}

// Above the line, to be read from below or from the right.
void DimensionFigure::PutText(const VekMathPoint2D& middle, const VekMathVector2D& direction) {
  constexpr double kNearlyUpright = 1e-6;
  const double onSheet =
      std::remainder(std::atan2(direction.GetY(), direction.GetX()) + turn_ - kNearlyUpright, VekPI) +
      kNearlyUpright;
  textAngle = onSheet - turn_;
  textMiddle = middle + VekMathVector2D(-std::sin(textAngle), std::cos(textAngle)) * (kGap * paper_);
}

// ---- Lines ----

DimensionFigure::DimensionFigure(const VekFields& dimension, const DimensionPlace& place, double paper)
    : text(GetText(dimension)),
      textWidth(Vek2DTextGP::GetWidth(text.c_str(), kTextHeight * paper)),
      paper_(paper),
      turn_(place.turn) {
  const int type = dimension.GetInteger(Keys::kType);
  if (IsAngle(type))
    DrawAngle(place);
  else if (place.leader != 0 && place.IsOnCircle())
    DrawLeader(place);
  else
    DrawLine(place, IsRadius(type));
}

// Heads that have no room between the extension lines stand outside of them, and so does a text that is too
// long: behind the second end.
void DimensionFigure::DrawLine(const DimensionPlace& place, bool isRadius) {
  const VekMathPoint2D start = place.lineFrom + place.shift * paper_,
                       end = place.lineTo + place.shift * paper_;
  VekMathVector2D along = end - start;
  const double length = along.Norm();
  if (length == 0) return;
  along = along * (1 / length);
  for (const auto& [from, to] : {std::pair(place.from, start), std::pair(place.to, end)}) {
    const VekMathVector2D extension = to - from;
    const double distance = extension.Norm();
    if (distance <= kGap * paper_) continue;
    lines.push_back(
        {from + extension * (kGap * paper_ / distance), to + extension * (kOverrun * paper_ / distance)});
  }
  const double head = kHead * paper_;
  const bool headsFit = isRadius || length > 2.5 * head, textFits = textWidth + kGap * paper_ < length;
  const double before = headsFit ? 0 : 2 * head;
  const double behind = textFits ? before : textWidth + 2 * head;
  lines.push_back({start - along * before, end + along * behind});
  if (!isRadius) heads.push_back({start, along * (headsFit ? -1 : 1)});
  heads.push_back({end, along * (headsFit ? 1 : -1)});
  PutText(textFits ? start + along * (length / 2) : end + along * (1.5 * head + textWidth / 2), along);
}

// The text stands level at the far end.
void DimensionFigure::DrawLeader(const DimensionPlace& place) {
  const double side = place.leader < 0 ? -1 : 1;
  const VekMathVector2D away = (place.to - place.from) * (side / place.from.DistanceTo(place.to));
  const VekMathPoint2D corner = place.to + away * (std::abs(place.leader) * paper_);
  VekMathVector2D level(std::cos(turn_), -std::sin(turn_));
  level = level * ((away * level < -1e-9 ? -1 : 1) * (textWidth + 2 * kGap * paper_));
  lines = {{place.to, corner}, {corner, corner + level}};
  heads = {{place.to, away * -1}};
  PutText(corner + level * 0.5, level);
}

// The arc around the point where both sides meet.
void DimensionFigure::DrawAngle(const DimensionPlace& place) {
  double t = 0, u = 0;
  if (VekMathLine2D(place.from, place.lineFrom).Intersect(VekMathLine2D(place.to, place.lineTo), t, u) != 1)
    return;
  const VekMathPoint2D center = VekMathLine2D(place.from, place.lineFrom).Eval(t);
  VekMathVector2D first = place.lineFrom - center, second = place.lineTo - center;
  if (first.SquareNorm() == 0 || second.SquareNorm() == 0) return;
  if ((first ^ second) < 0) std::swap(first, second);
  arc = {center, std::max(first.Norm(), second.Norm()), std::atan2(first.GetY(), first.GetX()),
         std::atan2(first ^ second, first * second)};
  const auto at = [&](double angle) {
    return center + VekMathVector2D(std::cos(angle), std::sin(angle)) * arc.radius;
  };
  const double end = arc.start + arc.sweep, half = arc.start + arc.sweep / 2;
  heads = {{at(arc.start), {std::sin(arc.start), -std::cos(arc.start)}},
           {at(end), {-std::sin(end), std::cos(end)}}};
  PutText(at(half), {-std::sin(half), std::cos(half)});
}

}  // namespace vek
