#include "platform/annotation/dimension_figure.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "platform/annotation/constraints.h"
#include "platform/annotation/dimensions.h"
#include "platform/visualisation/primitives.h"

namespace vek {

using Keys = DimensionKeys;

// ---- Place ----

DimensionPlace::DimensionPlace(const VekFields& dimension)
    : drawsCircle(dimension.GetBoolean(Keys::kDrawsCircle)),
      isPlacedByHand(dimension.GetBoolean(Keys::kPlacedByHand)),
      isInSight(!dimension.GetBoolean(Keys::kOutOfSight)),
      repeats(dimension.GetBoolean(Keys::kRepeats)) {
  const VekRawColldouble xy = dimension.GetDoubles(Keys::kPoints), move = dimension.GetDoubles(Keys::kShift);
  if (xy.Size() < 8) return;
  from = {xy[1], xy[2]};
  to = {xy[3], xy[4]};
  lineFrom = {xy[5], xy[6]};
  lineTo = {xy[7], xy[8]};
  if (move.Size() == 2) shift = {move[1], move[2]};
  leader = dimension.GetDouble(Keys::kLeader);
  isComplete = true;
}

bool DimensionPlace::Keep(const VekFields& dimension) const {
  const DimensionPlace old(dimension);
  if (old.repeats != repeats) dimension.SetBoolean(Keys::kRepeats, repeats);
  constexpr double kSame = 1e-9;
  const double moved = old.from.DistanceTo(from) + old.to.DistanceTo(to) + old.lineFrom.DistanceTo(lineFrom) +
                       old.lineTo.DistanceTo(lineTo) + (old.shift - shift).Norm() +
                       std::abs(old.leader - leader);
  if (old.isComplete && moved < kSame) return old.repeats != repeats;
  VekRawColldouble xy;
  for (const VekMathPoint2D& point : {from, to, lineFrom, lineTo}) {
    xy.Append(point.GetX());
    xy.Append(point.GetY());
  }
  dimension.SetDoubles(Keys::kPoints, xy);
  dimension.SetDoubles(Keys::kShift, {shift.GetX(), shift.GetY()});
  dimension.SetDouble(Keys::kLeader, leader);
  return true;
}

// ---- Text ----

// Sizes that were given are told to the micrometre, and so are small ones and those with a tolerance, if that
// is not finer yet. Of others, which follow from something else, a hundredth will do.
static std::string WriteNumber(double value, bool hasTolerance) {
  const auto isWhole = [&](double parts) {  // of a millimetre
    constexpr double kSame = 0.001;
    return std::abs(value * parts - std::round(value * parts)) < kSame;
  };
  const char* format = isWhole(1000) || hasTolerance || std::abs(value) < 1 ? "%.3f" : "%.2f";
  if (hasTolerance && !isWhole(1000) && isWhole(10000)) format = "%.4f";
  std::string text = VekUnicodeString().BuildFromNum(value, format).ToStdString();
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text == "-0" ? "0" : text;
}

VekDrwDimType GetDimensionType(const VekIDimCst_var& constraint) {
  if (VekGetShownRoundness(constraint).isDiameter) return VekDimDiameter;
  switch (constraint->GetTypeCode()) {
    case VekCstLength:
      return VekDimLength;
    case VekCstAngle:
      return VekDimAngle;
    case VekCstRadius:
    case VekCstCylinder:
      return VekDimRadius;
    default:
      return VekDimDistance;
  }
}

std::string WriteSize(int type, double value, bool hasTolerance) {
  std::string sign;
  if (VekDimIsDiameter(type))
    sign = "\u2300";
  else if (VekDimIsRadius(type))
    sign = "R";
  return sign + WriteNumber(value, hasTolerance) + (VekDimIsAngle(type) ? "\u00B0" : "");
}

// Both deviations, the upper one first: " +0.2/-0.1". Nothing when there are none.
static std::string WriteTolerance(int type, double first, double second) {
  const auto write = [&](const char* sign, double value) {
    const std::string number = VekUnicodeString().BuildFromNum(std::abs(value), "%.3g").ToStdString();
    return sign + number + (VekDimIsAngle(type) ? "\u00B0" : "");
  };
  const auto writeSigned = [&](double value) {
    const char* sign = value < 0 ? "-" : "+";
    return write(value == 0 ? "" : sign, value);
  };
  if (first == 0 && second == 0) return "";
  if (first == -second) return write(" \u00B1", first);
  return " " + writeSigned(std::max(first, second)) + "/" + writeSigned(std::min(first, second));
}

static bool HasTolerance(const VekFields& dimension) {
  const VekRawColldouble tolerance = dimension.GetDoubles(Keys::kTolerance);
  return tolerance.Size() == 2 && (tolerance[1] != 0 || tolerance[2] != 0);
}

// Where a text holds this number, and not as a part of a longer one.
static std::size_t FindNumber(const std::string& text, const std::string& number) {
  const auto isDigit = [&](std::size_t at) {
    return at < text.size() && std::isdigit(static_cast<unsigned char>(text[at]));
  };
  const auto isPoint = [&](std::size_t at) {
    return at < text.size() && (text[at] == '.' || text[at] == ',');
  };
  std::size_t at = text.find(number);
  for (; at != std::string::npos; at = text.find(number, at + 1)) {
    const std::size_t end = at + number.size();
    if (!isDigit(end) && !isDigit(at - 1) && !(isPoint(end) && isDigit(end + 1)) && !isPoint(at - 1)) break;
  }
  return at;
}

bool FollowSize(const VekFields& dimension, double value) {
  const double before =
      dimension.GetDouble(dimension.IsSet(Keys::kTextValue) ? Keys::kTextValue : Keys::kValue, value);
  if (!dimension.IsSet(Keys::kText) || before == value) return false;
  dimension.SetDouble(Keys::kTextValue, value);
  std::string text = dimension.GetString(Keys::kText).ToStdString();
  const bool hasTolerance = HasTolerance(dimension);
  // With its sign, if there is one: "4×⌀4".
  for (const int type : {dimension.GetInteger(Keys::kType), int(VekDimLength)}) {
    const std::string old = WriteSize(type, before, hasTolerance);
    const std::size_t at = FindNumber(text, old);
    if (at == std::string::npos) continue;
    text.replace(at, old.size(), WriteSize(type, value, hasTolerance));
    dimension.SetString(Keys::kText, text);
    return true;
  }
  return false;
}

static std::string GetText(const VekFields& dimension) {
  const int type = dimension.GetInteger(Keys::kType);
  if (!dimension.IsSet(Keys::kValue)) return "?";
  const bool hasTolerance = HasTolerance(dimension);
  std::string text = dimension.IsSet(Keys::kText)
                         ? dimension.GetString(Keys::kText).ToStdString()
                         : WriteSize(type, dimension.GetDouble(Keys::kValue), hasTolerance);
  const int count = dimension.GetInteger(Keys::kCount, 1);
  if (count > 1 && (VekDimIsDiameter(type) || VekDimIsRadius(type)))
    text = std::to_string(count) + "\u00D7" + text;
  if (!hasTolerance) return text;
  const VekRawColldouble tolerance = dimension.GetDoubles(Keys::kTolerance);
  return text + WriteTolerance(type, tolerance[1], tolerance[2]);
}

DimensionText::DimensionText(const VekFields& dimension, double paper)
    : type(dimension.GetInteger(Keys::kType)),
      text(GetText(dimension)),
      width(Vek2DTextGP::GetWidth(text.c_str(), DimensionFigure::kTextHeight * paper)) {}

std::vector<VekMathPoint2D> DimensionFigure::ListTextCorners(double room) const {
  const VekMathVector2D along(std::cos(textAngle), std::sin(textAngle)), up(-along.GetY(), along.GetX());
  const VekMathVector2D half = along * (textWidth / 2 + room);
  const VekMathPoint2D low = textMiddle - up * room, high = textMiddle + up * (kTextHeight * paper_ + room);
  return {low - half, low + half, high + half, high - half};
}

VekMathBox2D DimensionFigure::GetTextBox() const {
  VekMathBox2D box;
  for (const VekMathPoint2D& corner : ListTextCorners()) box.AddPoint(corner);
  return box;
}

bool DimensionFigure::IsTextSlanted() const {
  constexpr double kLevel = 1e-6;
  return std::abs(std::sin(2 * textAngle)) > kLevel;
}

std::vector<DimensionFigure::Line> DimensionFigure::ListArcPieces() const {
  constexpr int kPieces = 16;
  std::vector<Line> pieces;
  const auto at = [](const Arc& arc, int i) {
    const double angle = arc.start + arc.sweep * i / kPieces;
    return arc.center + VekMathVector2D(std::cos(angle), std::sin(angle)) * arc.radius;
  };
  for (const Arc& arc : {this->arc, circle})
    for (int i = 0; arc.radius > 0 && i < kPieces; ++i) pieces.push_back({at(arc, i), at(arc, i + 1)});
  return pieces;
}

// Above the line, to be read from below or from the right.
void DimensionFigure::PutText(const VekMathPoint2D& middle, const VekMathVector2D& direction,
                              bool isOverHead) {
  constexpr double kNearlyUpright = 1e-6, kGapOverHead = 1.5;
  const double onSheet =
      std::remainder(std::atan2(direction.GetY(), direction.GetX()) + turn_ - kNearlyUpright, VekPI) +
      kNearlyUpright;
  textAngle = onSheet - turn_;
  textMiddle = middle + VekMathVector2D(-std::sin(textAngle), std::cos(textAngle)) *
                            ((isOverHead ? kGapOverHead : kGap) * paper_);
}

// ---- Lines ----

DimensionFigure::DimensionFigure(const DimensionText& dimension, const DimensionPlace& place, double paper)
    : text(dimension.text), textWidth(dimension.width), paper_(paper), turn_(place.turn) {
  if (VekDimIsAngle(dimension.type))
    DrawAngle(place);
  else if (place.leader != 0 && place.IsOnCircle())
    DrawLeader(place);
  else
    DrawLine(place, VekDimIsRadius(dimension.type));
  if (place.drawsCircle && VekDimIsDiameter(dimension.type) && place.IsOnCircle())
    circle = {place.from + (place.to - place.from) * 0.5, place.from.DistanceTo(place.to) / 2, 0, 2 * VekPI};
}

// Heads that have no room between the extension lines stand outside of them, and so does a text that is too
// long: behind the second end, when nothing else was chosen. The line reaches as far as the text does.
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
  const bool headsFit = isRadius || HaveHeadsRoom(length, paper_),
             textFits = textWidth + kGap * paper_ < length;
  const double aside = headsFit ? 0 : 2 * head;
  const double usual = textFits ? length / 2 : length + 1.5 * head + textWidth / 2;
  const double middle = place.leader != 0 ? length / 2 + place.leader * paper_ : usual;
  const double low = middle - textWidth / 2, high = middle + textWidth / 2;
  lines.push_back({start + along * std::min(-aside, low < 0 ? low - head / 2 : 0.0),
                   start + along * std::max(length + aside, high > length ? high + head / 2 : 0.0)});
  if (!isRadius) heads.push_back({start, along * (headsFit ? -1 : 1)});
  heads.push_back({end, along * (headsFit ? 1 : -1)});
  const bool isOverHead = std::any_of(heads.begin(), heads.end(), [&](const Head& one) {
    const auto [from, to] =
        std::minmax({(one.tip - start) * along, (one.tip - one.direction * head - start) * along});
    return from < high && to > low;
  });
  PutText(start + along * middle, along, isOverHead);
}

// The text stands level at the far end.
void DimensionFigure::DrawLeader(const DimensionPlace& place) {
  if (place.from.DistanceTo(place.to) == 0) return;
  const double side = place.leader < 0 ? -1 : 1;
  const VekMathVector2D away = (place.to - place.from) * (side / place.from.DistanceTo(place.to));
  const VekMathPoint2D corner = place.to + away * (std::abs(place.leader) * paper_);
  VekMathVector2D level(std::cos(turn_), -std::sin(turn_));
  level = level * ((away * level < -1e-9 ? -1 : 1) * (textWidth + 2 * kGap * paper_));
  lines = {{place.to, corner}, {corner, corner + level}};
  heads = {{place.to, away * -1}};
  PutText(corner + level * 0.5, level);
}

// The arc around the point where both sides meet. What has no room between them stands behind the second one.
void DimensionFigure::DrawAngle(const DimensionPlace& place) {
  double t = 0, u = 0;
  if (VekMathLine2D(place.from, place.lineFrom).Intersect(VekMathLine2D(place.to, place.lineTo), t, u) != 1)
    return;
  const VekMathPoint2D center = VekMathLine2D(place.from, place.lineFrom).Eval(t);
  VekMathVector2D first = place.lineFrom - center, second = place.lineTo - center;
  if (first.SquareNorm() == 0 || second.SquareNorm() == 0) return;
  const double radius =
      place.leader != 0 ? std::abs(place.leader) * paper_ : std::max(first.Norm(), second.Norm());
  if (place.leader < 0) {
    first = first * -1;
    second = second * -1;
  }
  for (const auto& [end, side] : {std::pair(place.from, first), std::pair(place.to, second)}) {
    const VekMathVector2D direction = side.Normalized();
    const double reach = std::max((end - center) * direction, 0.0);
    if (reach + kGap * paper_ < radius)
      lines.push_back(
          {center + direction * (reach + kGap * paper_), center + direction * (radius + kOverrun * paper_)});
  }
  if ((first ^ second) < 0) std::swap(first, second);
  const double start = std::atan2(first.GetY(), first.GetX()),
               sweep = std::atan2(first ^ second, first * second);
  const double end = start + sweep, head = kHead * paper_ / radius, width = textWidth / radius;
  const bool headsFit = sweep > 2.5 * head, textFits = width + kGap * paper_ / radius < sweep;
  const double aside = headsFit ? 0 : 2 * head, behind = textFits ? aside : 2 * head + width;
  const auto at = [&](double angle) {
    return center + VekMathVector2D(std::cos(angle), std::sin(angle)) * radius;
  };
  arc = {center, radius, start - aside, sweep + aside + behind};
  const double outwards = headsFit ? 1 : -1;
  heads = {{at(start), VekMathVector2D(std::sin(start), -std::cos(start)) * outwards},
           {at(end), VekMathVector2D(-std::sin(end), std::cos(end)) * outwards}};
  const double middle = textFits ? start + sweep / 2 : end + 1.5 * head + width / 2;
  const bool isOverHead = textFits && headsFit && width + 2 * head > sweep;
  PutText(at(middle), {-std::sin(middle), std::cos(middle)}, isOverHead);
  // Inside of the arc, its ends come nearer to the text.
  const VekMathVector2D up(-std::sin(textAngle), std::cos(textAngle));
  if ((center - textMiddle) * up > 0) textMiddle += up * (textWidth * width / 8);
}

}  // namespace vek
