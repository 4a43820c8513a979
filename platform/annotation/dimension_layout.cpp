#include "platform/annotation/dimension_layout.h"

#include <algorithm>
#include <cmath>

#include "platform/annotation/dimension_figure.h"
#include "platform/annotation/dimension_rows.h"
#include "platform/annotation/dimensions.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/views.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/events.h"

using vek::DimensionFigure;
using vek::DimensionPlace;
using vek::kThroughText;
using vek::LaidOutDimension;

namespace {

constexpr double kRoom = 0.8;  // around a text, in millimetres on paper

VekMathVector2D Turn(const VekMathVector2D& way, double angle) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  return {way.GetX() * cosine - way.GetY() * sine, way.GetX() * sine + way.GetY() * cosine};
}

// ---- Circles: a leader to where their text has room ----

// Whether something is drawn at this point.
bool IsDrawn(const VekMathPoint2D& point, double paper, const VekDrawnLines& drawn) {
  constexpr double kClose = 0.1;
  VekMathBox2D spot(point, point);
  spot.Inflate(kClose * paper);
  return !drawn.IsFree(spot);
}

// A leader may touch a whole circle anywhere, from outside, and an arc where it is drawn, from either side.
std::vector<DimensionPlace> ListLeaders(const LaidOutDimension& dimension, double paper,
                                        const VekDrawnLines& drawn) {
  const bool isRadius = VekDimIsRadius(dimension.text.type);
  std::vector<DimensionPlace> places;
  DimensionPlace place = dimension.place;
  const VekMathPoint2D center = isRadius ? place.from : place.from + (place.to - place.from) * 0.5;
  const VekMathVector2D right(center.DistanceTo(place.to), 0);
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
        return Turn(right, onSheet * VekPI / 180 - dimension.place.turn);
      };
      const VekMathVector2D reach = reachTo(degrees);
      place.to = place.lineTo = center + reach;
      if (isRadius) {
        constexpr double kOnArc = 7.5;
        if (IsDrawn(center + reachTo(degrees - kOnArc), paper, drawn) && IsDrawn(place.to, paper, drawn) &&
            IsDrawn(center + reachTo(degrees + kOnArc), paper, drawn))
          addFromBothSides();
      } else {
        place.from = place.lineFrom = center - reach;
        place.leader = 1;
        places.push_back(place);
      }
    }
  if (places.empty()) {
    place.to = place.lineTo = dimension.place.to;
    addFromBothSides();
  }
  return places;
}

// False when a line runs through its text or another one all the same.
bool PlaceLeader(LaidOutDimension& dimension, double paper, const VekDrawnLines& drawn) {
  constexpr double kShortest = 5, kLongest = 160, kStep = 2.5, kCrossing = 4, kMistake = 20, kAskew = 15;
  constexpr int kMostCrossings = 10;
  double least = INFINITY;
  for (DimensionPlace& place : ListLeaders(dimension, paper, drawn)) {
    const double side = place.leader;
    for (double length = kShortest; length < std::min(kLongest, least); length += kStep) {
      place.leader = side * length;
      const DimensionFigure figure(dimension.text, place, paper);
      const DimensionFigure::Line &leader = figure.lines[0], &level = figure.lines[1];
      VekMathBox2D letters = figure.GetTextBox();  // with the line below them
      letters.AddPoint(level.from), letters.AddPoint(level.to);
      letters.Inflate(kRoom * paper);
      if (!drawn.IsFree(letters)) continue;
      const VekMathPoint2D start =
          leader.from + (leader.to - leader.from) * (0.1 / length);  // off the circle
      const VekMathVector2D way = leader.to - leader.from, onLevel = level.to - level.from;
      const double slant = std::abs(std::sin(2 * way.GetAngleTo(onLevel)));
      // What is quickly known comes first: most places are out of the question soon.
      double cost = length + kAskew * (1 - slant);
      if (cost >= least) continue;
      cost += kCrossing * drawn.CountCrossings(start, leader.to, kMostCrossings);
      if (cost >= least) continue;
      if (drawn.MeetsText(start, leader.to)) cost += kThroughText;
      if (cost >= least) continue;
      cost += kMistake * drawn.CountMistakes({nullptr, start, leader.to}, kRoom * paper);
      if (cost >= least) continue;
      least = cost;
      dimension.place = place;
    }
  }
  return least < kThroughText;
}

// Those that found no good place are the first to choose at the next try.
void PlaceLeaders(std::vector<LaidOutDimension*> circles, double paper, VekDrawnLines& drawn) {
  constexpr int kMostTries = 4;
  const int others = drawn.Count();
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

// The arc lies near the corner, where it ends on both sides and its text has room.
void PlaceArc(LaidOutDimension& dimension, double paper, const VekDrawnLines& drawn) {
  constexpr double kShortest = 10, kLongest = 120, kStep = 2.5, kCrossing = 6, kInTheAir = 20;
  constexpr int kMostCrossings = 10;
  DimensionPlace place = dimension.place;
  double least = INFINITY;
  for (place.leader = kShortest; place.leader < std::min(kLongest, least); place.leader += kStep) {
    const DimensionFigure figure(dimension.text, place, paper);
    if (!vek::HasRoomForText(figure, kRoom * paper, drawn)) continue;
    double cost = place.leader;
    for (const auto& [from, to] : figure.ListArcPieces()) {
      cost += kCrossing * drawn.CountCrossings(from, to, kMostCrossings);
      if (drawn.MeetsText(from, to)) cost += kThroughText;
    }
    for (const auto& [tip, direction] : figure.heads)
      if (figure.lines.empty() && !IsDrawn(tip, paper, drawn)) cost += kInTheAir;
    if (cost >= least) continue;
    least = cost;
    dimension.place = place;
  }
}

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
      box.AddPoint(VekMathPoint2D() + Turn(point - VekMathPoint2D(), turn));
  if (box.IsEmpty()) generated->GetBox2D(&box);
  if (box.IsEmpty()) return outline;
  const VekMathPoint2D corners[] = {
      box.GetLow(), {box.GetXMax(), box.GetYMin()}, box.GetHigh(), {box.GetXMin(), box.GetYMax()}};
  for (const VekMathPoint2D& corner : corners)
    outline.corners.push_back(VekMathPoint2D() + Turn(corner - VekMathPoint2D(), -turn));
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
    if (place.IsDrawn() && place.lineFrom.DistanceTo(place.lineTo) > 0) found.push_back(dimension);
  }
  return found;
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
  if (dimensions.empty()) return;
  std::vector<LaidOutDimension*> lengths, angles, circles;
  for (LaidOutDimension& one : dimensions) {
    const bool isRound = VekDimIsRadius(one.text.type) || VekDimIsDiameter(one.text.type);
    if (VekDimIsAngle(one.text.type))
      angles.push_back(&one);
    else
      (isRound && one.place.IsOnCircle() ? circles : lengths).push_back(&one);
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
  vek::LayOutInRows(lengths, outline, paper, drawn);
  for (LaidOutDimension* angle : angles) {
    PlaceArc(*angle, paper, drawn);
    AddToDrawn(angle->GetFigure(paper), drawn);
  }
  PlaceLeaders(circles, paper, drawn);
  for (const LaidOutDimension& dimension : dimensions)
    if (dimension.place.Keep(VekFields(dimension.feature)))
      VekDibVisuEventsToolbox::DispatchModify(dimension.feature);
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
