#include "platform/annotation/dimension_layout.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "platform/annotation/constraints.h"
#include "platform/annotation/dimension_figure.h"
#include "platform/annotation/dimension_rows.h"
#include "platform/annotation/dimensions.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/views.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/events.h"

using vek::DimensionFigure;
using vek::DimensionPlace;
using vek::kThroughText;
using vek::LaidOutDimension;

namespace {

constexpr double kRoom = 0.8;  // around a text, in millimetres on paper

// ---- Circles: a leader to where their text has room ----

bool IsDrawnWithin(double distance, const VekMathPoint2D& point, const VekDrawnLines& drawn) {
  VekMathBox2D spot(point, point);
  spot.Inflate(distance);
  return !drawn.IsFree(spot);
}

// Whether something is drawn at this point.
bool IsDrawn(const VekMathPoint2D& point, double paper, const VekDrawnLines& drawn) {
  constexpr double kClose = 0.1;
  return IsDrawnWithin(kClose * paper, point, drawn);
}

// Whether it is a circle that is drawn there: other lines may run through one place of it.
bool IsCircleDrawn(const VekMathPoint2D& center, const VekMathVector2D& reach, double paper,
                   const VekDrawnLines& drawn) {
  constexpr double kBeside = 7.5 * VekPI / 180;
  return IsDrawn(center + reach, paper, drawn) && IsDrawn(center + VekTurn(reach, kBeside), paper, drawn) &&
         IsDrawn(center + VekTurn(reach, -kBeside), paper, drawn);
}

// A leader touches a circle from outside, where it is drawn if it is, and the arc of a radius from either
// side.
std::vector<DimensionPlace> ListLeaders(const LaidOutDimension& dimension, double paper,
                                        const VekDrawnLines& drawn) {
  const bool isRadius = VekDimIsRadius(dimension.text.type);
  std::vector<DimensionPlace> places, undrawn;
  DimensionPlace place = dimension.place;
  const VekMathPoint2D middle = isRadius ? place.from : place.from + (place.to - place.from) * 0.5;
  // The last leader left its rounding errors: with them, equal places would take turns at each update.
  const auto round = [](double value) { return std::round(value * 1e9) / 1e9; };
  const VekMathPoint2D center(round(middle.GetX()), round(middle.GetY()));
  const VekMathVector2D right(round(middle.DistanceTo(place.to)), 0);
  place.shift = {};
  const auto addFromBothSides = [&] {
    for (const double side : {1, -1}) {
      place.leader = side;
      places.push_back(place);
    }
  };
  for (const double first : {45, 60, 30, 75, 15})
    for (const double degrees : {first, 180 - first, first + 180, 360 - first}) {
      const auto reachTo = [&](double onSheet) {
        return VekTurn(right, onSheet * VekPI / 180 - dimension.place.turn);
      };
      const VekMathVector2D reach = reachTo(degrees);
      place.to = place.lineTo = center + reach;
      if (isRadius) {
        // As near as the pieces of which arcs are drawn, so that no line beside a small one counts as it.
        constexpr double kOnArc = 7.5, kClose = 0.01;
        const double close = kClose * (right.Norm() + paper);
        if (IsDrawnWithin(close, center + reachTo(degrees - kOnArc), drawn) &&
            IsDrawnWithin(close, place.to, drawn) &&
            IsDrawnWithin(close, center + reachTo(degrees + kOnArc), drawn))
          addFromBothSides();
      } else {
        place.from = place.lineFrom = center - reach;
        place.leader = 1;
        const bool isDrawn = place.drawsCircle || IsCircleDrawn(center, reach, paper, drawn);
        (isDrawn ? places : undrawn).push_back(place);
      }
    }
  if (places.empty()) places = undrawn;
  if (places.empty()) {
    place.to = place.lineTo = dimension.place.to;
    addFromBothSides();
  }
  return places;
}

// What a leader costs for what it runs through. Adding up ends once it is more than that.
double GetCostOfCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to, double most, double paper,
                          const VekDrawnLines& drawn) {
  constexpr double kCrossing = 4, kMistake = 20;
  constexpr int kMostCrossings = 10;
  double cost = kCrossing * drawn.CountCrossings(from, to, kMostCrossings);
  if (cost < most && drawn.MeetsText(from, to)) cost += kThroughText;
  if (cost < most) cost += kMistake * drawn.CountMistakes({nullptr, from, to}, kRoom * paper);
  return cost;
}

// False when a line runs through its text or another one all the same.
bool PlaceLeader(LaidOutDimension& dimension, double paper, const VekDrawnLines& drawn) {
  constexpr double kShortest = 5, kLongest = 160, kStep = 2.5, kAskew = 15, kOffCircle = 0.1;
  double least = INFINITY;
  for (DimensionPlace& place : ListLeaders(dimension, paper, drawn)) {
    const double side = place.leader;
    place.leader = side * kShortest;
    const DimensionFigure shortest(dimension.text, place, paper);
    const DimensionFigure::Line &leader = shortest.lines[0], &level = shortest.lines[1];
    VekMathBox2D letters = shortest.GetTextBox();  // with the line below them
    letters.AddPoint(level.from);
    letters.AddPoint(level.to);
    letters.Inflate(kRoom * paper);
    const VekMathVector2D way = (leader.to - leader.from) * (1 / kShortest);  // a millimetre on paper
    const double askew = kAskew * (1 - std::abs(std::sin(2 * way.GetAngleTo(level.to - level.from))));

    // A longer one crosses as much, or more: the first that has room is the best one there.
    double length = kShortest;
    const auto hasRoom = [&] {
      const VekMathVector2D farther = way * (length - kShortest);
      return drawn.IsFree({letters.GetLow() + farther, letters.GetHigh() + farther});
    };
    while (length < kLongest && length + askew < least && !hasRoom()) length += kStep;
    if (length >= kLongest || length + askew >= least) continue;
    const double cost = length + askew +
                        GetCostOfCrossings(leader.from + way * kOffCircle, leader.from + way * length,
                                           least - length - askew, paper, drawn);
    if (cost >= least) continue;
    least = cost;
    place.leader = side * length;
    dimension.place = place;
  }
  return least < kThroughText;
}

// Those that found no good place are the first to choose at the next try.
void PlaceLeaders(std::vector<LaidOutDimension*> circles, double paper, VekDrawnLines& drawn) {
  constexpr int kMostTries = 4;
  const int others = drawn.Count();
  // The circles that some draw themselves are lines for all others.
  std::stable_partition(circles.begin(), circles.end(),
                        [](const LaidOutDimension* one) { return one->place.drawsCircle; });
  for (int i = 0; i < kMostTries; ++i) {
    drawn.CutBackTo(others);
    std::unordered_set<const LaidOutDimension*> crossed;
    for (LaidOutDimension* circle : circles) {
      if (!PlaceLeader(*circle, paper, drawn)) crossed.insert(circle);
      AddToDrawn(circle->GetFigure(paper), drawn);
    }
    if (crossed.empty()) return;
    std::stable_partition(circles.begin(), circles.end(),
                          [&](const LaidOutDimension* one) { return crossed.count(one) > 0; });
  }
}

// ---- Angles ----

// What it costs an arc to stand there; nothing where its text has no room.
std::optional<double> GetCostOfArc(const DimensionFigure& figure, double paper, const VekDrawnLines& drawn) {
  constexpr double kCrossing = 6, kInTheAir = 20;
  constexpr int kMostCrossings = 10;
  if (!vek::HasRoomForText(figure, kRoom * paper, drawn)) return {};
  double cost = 0;
  for (const auto& [from, to] : figure.ListArcPieces()) {
    cost += kCrossing * drawn.CountCrossings(from, to, kMostCrossings);
    if (drawn.MeetsText(from, to)) cost += kThroughText;
  }
  for (const auto& [from, to] : figure.lines)
    if (drawn.MeetsText(from, to)) cost += kThroughText;
  for (const auto& [tip, direction] : figure.heads)
    if (figure.lines.empty() && !IsDrawn(tip, paper, drawn)) cost += kInTheAir;
  return cost;
}

// Whether its heads stand on the sides of the angle, or on lines that continue them.
bool EndsAtSides(const DimensionFigure& figure, double paper, const VekDrawnLines& drawn) {
  return std::all_of(figure.heads.begin(), figure.heads.end(), [&](const DimensionFigure::Head& head) {
    VekMathBox2D tip(head.tip, head.tip);
    tip.Inflate(0.1 * paper);
    return IsDrawn(head.tip, paper, drawn) ||
           std::any_of(figure.lines.begin(), figure.lines.end(), [&](const DimensionFigure::Line& line) {
             return VekDrawnLines::Item{line.from, line.to, VekDrawnLines::kLine}.Meets(tip);
           });
  });
}

// From the corner of an angle, in millimetres on paper: sides that hardly slant meet far from what is drawn
// of them. Both are 0 where an arc near the corner meets them.
struct SidesOfAngle {
  double start = 0, end = 0;
};
SidesOfAngle FindSides(const LaidOutDimension& dimension, double paper, const VekDrawnLines& drawn) {
  constexpr double kNearCorner = 20, kStep = 2.5;
  DimensionPlace place = dimension.place;
  place.leader = 0;
  const VekMathPoint2D corner = DimensionFigure(dimension.text, place, paper).arc.center;
  const double end = std::max(corner.DistanceTo(place.from), corner.DistanceTo(place.to)) / paper;
  for (place.leader = kNearCorner; place.leader < end; place.leader += kStep)
    if (EndsAtSides(DimensionFigure(dimension.text, place, paper), paper, drawn))
      return place.leader > kNearCorner ? SidesOfAngle{place.leader, end} : SidesOfAngle();
  return {};
}

// The arc lies near the corner, where it ends on both sides and its text has room: between the sides, or on
// the other side of the corner when they are full of hatching, say. False when it stands far off, or one of
// its lines runs through another text.
bool PlaceArc(LaidOutDimension& dimension, double paper, const VekDrawnLines& drawn) {
  constexpr double kShortest = 10, kLongest = 120, kStep = 2.5, kBeyondCorner = 40, kFarOff = 75;
  constexpr double kRoomAtEnd = 5;  // or the arc would run along what ends there
  const auto [start, end] = FindSides(dimension, paper, drawn);
  DimensionPlace place = dimension.place;
  double least = INFINITY;
  for (const double side : {1, -1}) {
    if (side < 0 && start > 0) continue;  // nothing leads there
    const double more = side < 0 ? kBeyondCorner : 0;
    for (double radius = kShortest; radius < std::min(kLongest, least - more); radius += kStep) {
      if (start > 0 && std::abs(start + radius - end) < kRoomAtEnd) continue;
      place.leader = side * (start + radius);
      const auto cost = GetCostOfArc(DimensionFigure(dimension.text, place, paper), paper, drawn);
      if (!cost || radius + more + *cost >= least) continue;
      least = radius + more + *cost;
      dimension.place = place;
    }
  }
  return least < kFarOff;
}

// False when not all found a good place.
bool PlaceArcs(const std::vector<LaidOutDimension*>& angles, double paper, VekDrawnLines& drawn) {
  bool isGood = true;
  for (LaidOutDimension* angle : angles) {
    isGood &= PlaceArc(*angle, paper, drawn);
    AddToDrawn(angle->GetFigure(paper), drawn);
  }
  return isGood;
}

// ---- What was laid out already ----

constexpr char kLaidOut[] = "LaidOutDimensions";  // of a view: the number of its last arrangement

// A number for all that counts where dimensions find their places, and for these. Whatever changes makes
// another one.
class Arrangement {
 public:
  Arrangement(const VekDrawnLines& drawn, double paper) {
    Add(paper);
    for (const VekDrawnLines::Item& item : drawn.GetItems()) {
      Add(item.kind);
      Add(item.from);
      Add(item.to);
    }
  }
  int GetNumber(const std::vector<LaidOutDimension>& dimensions) const {
    Arrangement all = *this;
    for (const LaidOutDimension& dimension : dimensions) {
      const DimensionPlace& place = dimension.place;
      for (const VekMathPoint2D& point : {place.from, place.to, place.lineFrom, place.lineTo}) all.Add(point);
      for (const double way : {place.shift.GetX(), place.shift.GetY(), place.leader, place.turn})
        all.Add(way);
      all.Add(dimension.text.type);
      for (const char letter : dimension.text.text) all.Add(letter);
    }
    return static_cast<int>(all.number_ ^ all.number_ >> 32);
  }

 private:
  void Add(double value) {
    constexpr double kSame = 1e-6;
    constexpr std::uint64_t kSpread = 0x9E3779B97F4A7C15;
    number_ = (number_ ^ static_cast<std::uint64_t>(std::llround(value / kSame))) * kSpread;
    number_ ^= number_ >> 29;
  }
  void Add(const VekMathPoint2D& point) {
    Add(point.GetX());
    Add(point.GetY());
  }
  std::uint64_t number_ = 0;
};

// ---- All of a view ----

// On all that is drawn, with its breaks closed.
std::vector<VekMathPoint2D> ListPoints(VekIHlrView& generated) {
  constexpr int kPoints = 9;
  std::vector<VekMathPoint2D> found;
  for (const IDMCurve2D_var curve : generated.GetDrawItemList()) {
    double start = 0, end = 0, parameters[kPoints], points[2 * kPoints];
    if (!curve || FAILED(curve->GetParamRange(&start, &end))) continue;
    for (int i = 0; i < kPoints; ++i) parameters[i] = start + (end - start) * i / (kPoints - 1);
    if (FAILED(curve->EvalPoints(kPoints, parameters, points))) continue;
    for (int i = 0; i < kPoints; ++i) found.emplace_back(points[2 * i], points[2 * i + 1]);
  }
  return found;
}

// Without corners while there is nothing.
vek::ViewOutline GetOutline(const VekIView_var& view, double turn, bool needsPoints) {
  vek::ViewOutline outline;
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  if (!generated) return outline;
  VekMathBox2D box;
  if (turn != 0 || needsPoints) outline.points = ListPoints(*generated);
  if (turn != 0)
    for (const VekMathPoint2D& point : outline.points)
      box.AddPoint(VekMathPoint2D() + VekTurn(point - VekMathPoint2D(), turn));
  if (box.IsEmpty()) generated->GetBox2D(&box);
  if (box.IsEmpty()) return outline;
  const VekMathPoint2D corners[] = {
      box.GetLow(), {box.GetXMax(), box.GetYMin()}, box.GetHigh(), {box.GetXMin(), box.GetYMax()}};
  for (const VekMathPoint2D& corner : corners)
    outline.corners.push_back(VekMathPoint2D() + VekTurn(corner - VekMathPoint2D(), -turn));
  return outline;
}

double GetTurn(const VekIView_var& view) {
  double turn = 0;
  if (const VekIDftView_var drawn = view) drawn->GetAngle(turn);
  return turn;
}

std::vector<LaidOutDimension> ListDimensionsOfModel(const VekIView_var& view, double turn, double paper) {
  std::vector<LaidOutDimension> found;
  for (const VekISpecObject_var& feature : view->GetDimensions()) {
    const VekFields fields(feature);
    if (!fields.IsSet(vek::DimensionKeys::kConstraint) && !fields.IsSet(vek::DimensionKeys::kThread))
      continue;
    LaidOutDimension dimension(feature, turn, paper);
    const DimensionPlace& place = dimension.place;
    if (place.IsInSight() && place.lineFrom.DistanceTo(place.lineTo) > 0) found.push_back(dimension);
  }
  return found;
}

bool TellSameCircle(const LaidOutDimension& one, const LaidOutDimension& other) {
  constexpr double kSame = 1e-3;  // of the radius
  const bool isRadius = VekDimIsRadius(one.text.type);
  if (one.text.type != other.text.type || one.text.text != other.text.text || !one.place.IsOnCircle() ||
      !other.place.IsOnCircle() || (!isRadius && !VekDimIsDiameter(one.text.type)))
    return false;
  const auto getCenter = [&](const DimensionPlace& place) {
    return isRadius ? place.from : place.from + (place.to - place.from) * 0.5;
  };
  const double most = kSame * one.place.from.DistanceTo(one.place.to);
  return getCenter(one.place).DistanceTo(getCenter(other.place)) < most &&
         std::abs(one.place.from.DistanceTo(one.place.to) - other.place.from.DistanceTo(other.place.to)) <
             most;
}

// Whether it runs neither level nor upright on the sheet.
bool IsSlanted(const DimensionPlace& place) {
  constexpr double kLevel = 1e-6;
  const VekMathVector2D way = place.lineTo - place.lineFrom;
  return std::abs(std::sin(2 * (std::atan2(way.GetY(), way.GetX()) + place.turn))) > kLevel;
}

}  // namespace

void VekLayOutDimensions(const VekIView_var& view) {
  const double turn = GetTurn(view), paper = 1 / VekGetScaleOnPaper(view);
  std::vector<LaidOutDimension> dimensions = ListDimensionsOfModel(view, turn, paper);
  // Those moved by hand stay, and come first: others may repeat them.
  std::stable_partition(dimensions.begin(), dimensions.end(),
                        [](const LaidOutDimension& one) { return one.place.isPlacedByHand; });
  std::vector<LaidOutDimension*> lengths, angles, circles;
  for (auto one = dimensions.begin(); one != dimensions.end(); ++one) {
    // Along their axis, a bore from each side of a part is one circle.
    one->place.repeats = !one->place.isPlacedByHand &&
                         std::any_of(dimensions.begin(), one, [&](const LaidOutDimension& other) {
                           return TellSameCircle(*one, other);
                         });
    if (one->place.isPlacedByHand || one->place.repeats) continue;
    const bool isRound = VekDimIsRadius(one->text.type) || VekDimIsDiameter(one->text.type);
    if (VekDimIsAngle(one->text.type))
      angles.push_back(&*one);
    else
      (isRound && one->place.IsOnCircle() ? circles : lengths).push_back(&*one);
  }
  const bool hasSlanted = std::any_of(lengths.begin(), lengths.end(),
                                      [](const LaidOutDimension* one) { return IsSlanted(one->place); });
  const vek::ViewOutline outline = GetOutline(view, turn, hasSlanted);
  if (outline.corners.empty()) return;

  constexpr double kRoomAround = 150;
  VekMathBox2D area;
  for (const VekMathPoint2D& corner : outline.corners) area.AddPoint(corner);
  area.Inflate(kRoomAround * paper);
  std::unordered_set<VekBaseUnknown*> own;
  for (const LaidOutDimension& dimension : dimensions) own.insert(dimension.feature->GetImpl(0));
  const VekReadBreaksOnce breaks(view);
  VekDrawnLines drawn(view, area, own);
  const Arrangement arrangement(drawn, paper);
  const VekFields fields(view);
  if (fields.IsSet(kLaidOut) && fields.GetInteger(kLaidOut) == arrangement.GetNumber(dimensions)) return;
  for (const LaidOutDimension& dimension : dimensions)
    if (dimension.place.isPlacedByHand) AddToDrawn(dimension.GetFigure(paper), drawn);
  const int others = drawn.Count();
  vek::LayOutInRows(lengths, outline, paper, drawn);
  if (!PlaceArcs(angles, paper, drawn)) {  // then the texts of lengths give way
    drawn.CutBackTo(others);
    PlaceArcs(angles, paper, drawn);
    vek::LayOutInRows(lengths, outline, paper, drawn);
  }
  PlaceLeaders(circles, paper, drawn);
  for (const LaidOutDimension& dimension : dimensions)
    if (dimension.place.Keep(VekFields(dimension.feature)))
      VekDibVisuEventsToolbox::DispatchModify(dimension.feature);
  fields.SetInteger(kLaidOut, arrangement.GetNumber(dimensions));
}

// Whether the end of a dimension is seen: a line leads there that its extension line continues, or ends
// there. Others may run past what is hidden. Corners may be rounded: then the edge that is measured begins a
// little farther on.
static bool EndsAtLine(const VekMathPoint2D& end, const VekMathVector2D& along, double paper,
                       const VekDrawnLines& drawn) {
  constexpr double kClose = 0.1, kFarthest = 15, kSame = 0.01, kLeadsThere = 0.2;
  VekMathBox2D spot(end, end);
  spot.Inflate(kClose * paper);
  const auto isOnExtension = [&](const VekMathPoint2D& point) {
    return std::abs((point - end) * along) < kSame * paper && point.DistanceTo(end) < kFarthest * paper;
  };
  const auto& lines = drawn.GetItems();
  return std::any_of(lines.begin(), lines.end(), [&](const VekDrawnLines::Item& line) {
    if (line.kind != VekDrawnLines::kLine) return false;
    const VekMathVector2D way = line.to - line.from;
    if (isOnExtension(line.from) && isOnExtension(line.to)) return way.Norm() > kClose * paper;
    return line.Meets(spot) && (std::abs(way * along) <= kLeadsThere * way.Norm() ||
                                spot.Contains(line.from) || spot.Contains(line.to));
  });
}

// Whether the arrow of a leader touches what it tells the size of.
static bool IsOnDrawnCircle(const DimensionPlace& place, bool isRadius, double paper,
                            const VekDrawnLines& drawn) {
  const VekMathPoint2D center = isRadius ? place.from : place.from + (place.to - place.from) * 0.5;
  return IsCircleDrawn(center, place.to - center, paper, drawn);
}

bool VekHasDimensionsOfUnseenEdges(const VekIView_var& view) {
  const double turn = GetTurn(view), paper = 1 / VekGetScaleOnPaper(view);
  const std::vector<LaidOutDimension> dimensions = ListDimensionsOfModel(view, turn, paper);
  std::unordered_set<VekBaseUnknown*> own;
  VekMathBox2D area;
  for (const auto& [feature, text, place] : dimensions) {
    own.insert(feature->GetImpl(0));
    area.AddPoint(place.from);
    area.AddPoint(place.to);
  }
  if (area.IsEmpty()) return false;
  const VekReadBreaksOnce breaks(view);
  const VekDrawnLines drawn(view, area, own);
  return std::any_of(dimensions.begin(), dimensions.end(), [&](const LaidOutDimension& dimension) {
    const DimensionPlace& place = dimension.place;
    if (!place.IsDrawn() || VekDimIsAngle(dimension.text.type) || place.drawsCircle) return false;
    if (place.IsOnCircle()) return !IsOnDrawnCircle(place, VekDimIsRadius(dimension.text.type), paper, drawn);
    const VekMathVector2D along = (place.lineTo - place.lineFrom).Normalized();
    return !EndsAtLine(place.from, along, paper, drawn) || !EndsAtLine(place.to, along, paper, drawn);
  });
}

VekDrawnEnds::VekDrawnEnds(const VekIView_var& view) : view_(view), paper_(1 / VekGetScaleOnPaper(view)) {
  std::unordered_set<VekBaseUnknown*> dimensions;
  for (const VekISpecObject_var& dimension : view->GetDimensions()) dimensions.insert(dimension->GetImpl(0));
  VekMathBox2D box;
  if (const auto generated = VekGetGenerated<VekIHlrView>(view)) generated->GetBox2D(&box);
  if (!box.IsEmpty()) box.Inflate(paper_);
  drawn_ = std::make_unique<VekDrawnLines>(view, box, dimensions);
}
VekDrawnEnds::~VekDrawnEnds() = default;

bool VekDrawnEnds::AreThereFor(const VekDimMath& math, const VekMathTransformation& toRoot) const {
  constexpr double kSame = 1e-6;
  VekMathPoint ends[2], line[2];
  VekMathPoint2D shown[2];
  math.GetMeasuredPoints(ends[0], ends[1]);
  math.GetDimLinePoints(line[0], line[1]);
  for (const int i : {0, 1}) VekGetShownPoint(view_, toRoot * ends[i], shown[i]);
  if (ends[0].DistanceTo(line[0]) + ends[1].DistanceTo(line[1]) < kSame) {
    // Along the axis of something round: any piece of a circle will do. Straight lines, as those of a
    // hatching, may touch it in one place.
    constexpr int kStep = 15;
    const VekMathVector2D reach = (shown[1] - shown[0]) * 0.5;
    const auto isDrawn = [&](int degrees) {
      return IsCircleDrawn(shown[0] + reach, VekTurn(reach, degrees * VekPI / 180), paper_, *drawn_);
    };
    for (int degrees = 0; degrees < 360; degrees += kStep)
      if (isDrawn(degrees) && isDrawn(degrees + kStep)) return true;
    return false;
  }
  VekMathVector2D along;
  VekDftGenCoordConvertor(view_).SpaceToView(
      VekGetUnfoldingAt(view_, toRoot * ends[0]) * toRoot * (line[1] - line[0]), along);
  if (along.Norm() == 0) return true;
  along.Normalize();
  return EndsAtLine(shown[0], along, paper_, *drawn_) && EndsAtLine(shown[1], along, paper_, *drawn_);
}

std::vector<VekMathPoint2D> VekListEndsOfDimensions(const VekIView_var& view) {
  std::vector<VekMathPoint2D> ends;
  const double turn = GetTurn(view), paper = 1 / VekGetScaleOnPaper(view);
  for (const VekISpecObject_var& feature : view->GetDimensions()) {
    const LaidOutDimension dimension(feature, turn, paper);
    if (!dimension.place.IsDrawn()) continue;
    const DimensionFigure figure = dimension.GetFigure(paper);
    if (figure.heads.empty()) continue;  // nothing is drawn
    for (const auto& lines : {figure.lines, figure.ListArcPieces()})
      for (const auto& [from, to] : lines) ends.push_back(from), ends.push_back(to);
    const VekMathBox2D text = figure.GetTextBox();
    ends.push_back(text.GetLow()), ends.push_back(text.GetHigh());
  }
  return ends;
}
