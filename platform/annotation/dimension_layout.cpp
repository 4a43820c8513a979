#include "platform/annotation/dimension_layout.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "platform/annotation/dimension_figure.h"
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

namespace {

// Sizes on paper, in millimetres.
constexpr double kFirstRow = 10, kNextRow = 7;
constexpr double kThroughText = 1000;  // what it costs a line
constexpr double kRoom = 0.8;          // around a text
constexpr double kRoomInRow = 0.4;     // extension lines of the next row end just below it

struct LaidOutDimension {
  LaidOutDimension(const VekISpecObject_var& dimension, double turnOfView)
      : feature(dimension), place(VekFields(dimension)) {
    place.turn = turnOfView;
  }
  VekFields GetFields() const { return VekFields(feature); }
  int GetType() const { return GetFields().GetInteger(vek::DimensionKeys::kType); }

  VekISpecObject_var feature;
  DimensionPlace place;
};

void AddFigure(const LaidOutDimension& dimension, double paper, VekDrawnLines& drawn) {
  const DimensionFigure figure(dimension.GetFields(), dimension.place, paper);
  for (const auto& [from, to] : figure.lines) drawn.AddLine(from, to);
  drawn.AddText(figure.GetTextBox());
}

// ---- Lengths: in rows beside the outline ----

// A dimension line in its row. What is measured along it reaches from low to high, with its text.
struct InRow {
  VekMathVector2D along;
  int side, row;
  double low, high, from, to;
};

class RowLayout {
 public:
  RowLayout(const std::vector<VekMathPoint2D>& outline, double paper, VekDrawnLines& drawn)
      : outline_(outline), paper_(paper), drawn_(drawn) {}
  void Place(LaidOutDimension& dimension);

 private:
  struct Choice {
    DimensionPlace place;
    InRow inRow;
    double cost;
  };
  std::optional<Choice> Try(const LaidOutDimension& dimension, const VekMathVector2D& along, int side,
                            int row) const;
  bool IsTaken(const InRow& wanted) const;
  int CountCrossings(const InRow& wanted) const;
  double Reach(const VekMathVector2D& outwards) const;

  const std::vector<VekMathPoint2D>& outline_;
  const double paper_;
  VekDrawnLines& drawn_;
  std::map<std::pair<int, int>, std::vector<InRow>> rows_;  // by side and row
};

// Upwards or to the right, so that parallel dimensions count alike.
VekMathVector2D GetDirection(const DimensionPlace& place) {
  const VekMathVector2D way = place.lineTo - place.lineFrom;
  const double length = way.Norm();
  if (length == 0) return {};
  const VekMathVector2D along = way * (1 / length);
  constexpr double kLevel = 1e-6;
  const bool turns = along.GetX() < -kLevel || (along.GetX() < kLevel && along.GetY() < 0);
  return along * (turns ? -1 : 1);
}

double At(const VekMathPoint2D& point, const VekMathVector2D& direction) {
  return (point - VekMathPoint2D()) * direction;
}

double RowLayout::Reach(const VekMathVector2D& outwards) const {
  double reach = -INFINITY;
  for (const VekMathPoint2D& corner : outline_) reach = std::max(reach, At(corner, outwards));
  return reach;
}

bool AreParallel(const InRow& one, const InRow& other) {
  return std::abs(one.along ^ other.along) < 1e-6;
}

bool RowLayout::IsTaken(const InRow& wanted) const {
  const double apart = 1e-6 * paper_;  // chains share their ends
  const auto row = rows_.find({wanted.side, wanted.row});
  return row != rows_.end() && std::any_of(row->second.begin(), row->second.end(), [&](const InRow& other) {
           return AreParallel(other, wanted) && other.low < wanted.high - apart &&
                  wanted.low < other.high - apart;
         });
}

// Extension lines of the outer one of two run through the inner one.
int RowLayout::CountCrossings(const InRow& wanted) const {
  int count = 0;
  const double inside = 0.1 * paper_;
  for (const auto& [place, row] : rows_)
    for (const InRow& other : row) {
      if (other.side != wanted.side || !AreParallel(other, wanted)) continue;
      const InRow &inner = other.row < wanted.row ? other : wanted,
                  &outer = other.row < wanted.row ? wanted : other;
      for (double end : {outer.from, outer.to})
        count += end > inner.low + inside && end < inner.high - inside;
    }
  return count;
}

std::optional<RowLayout::Choice> RowLayout::Try(const LaidOutDimension& dimension,
                                                const VekMathVector2D& along, int side, int row) const {
  const VekMathVector2D outwards = VekMathVector2D(-along.GetY(), along.GetX()) * side;
  const double reach = Reach(outwards), distance = kFirstRow + kNextRow * row;
  const DimensionPlace& old = dimension.place;
  const double from = At(old.from, along), to = At(old.to, along);
  DimensionPlace place = old;
  place.lineFrom = old.from + outwards * (reach - At(old.from, outwards));
  place.lineTo = old.from + outwards * (reach - At(old.from, outwards)) + along * (to - from);
  place.shift = outwards * distance;

  const DimensionFigure figure(dimension.GetFields(), place, paper_);
  InRow wanted{
      along, side, row, std::min(from, to), std::max(from, to), std::min(from, to), std::max(from, to)};
  const double text = At(figure.textMiddle, along), half = figure.textWidth / 2 + kRoom * paper_;
  if (text < wanted.low || text > wanted.high) {
    wanted.low = std::min(wanted.low, text - half);
    wanted.high = std::max(wanted.high, text + half);
  }
  VekMathBox2D letters = figure.GetTextBox();
  letters.Inflate(kRoomInRow * paper_);
  if (IsTaken(wanted) || !drawn_.IsFree(letters)) return {};
  constexpr double kCrossing = 30;
  const double extensions = 2 * reach - At(old.from, outwards) - At(old.to, outwards);
  double cost = extensions / paper_ + distance + kCrossing * CountCrossings(wanted);
  for (const auto& [start, end] : figure.lines) cost += drawn_.MeetsText(start, end) ? kThroughText : 0;
  return Choice{place, wanted, cost};
}

void RowLayout::Place(LaidOutDimension& dimension) {
  constexpr int kMostRows = 30;
  const VekMathVector2D along = GetDirection(dimension.place);
  std::optional<Choice> best;
  for (int side : {-1, 1})
    for (int row = 0; row < kMostRows; ++row) {
      const std::optional<Choice> choice = Try(dimension, along, side, row);
      if (choice && (!best || choice->cost < best->cost)) best = choice;
      if (choice && choice->cost < kThroughText) break;
    }
  if (!best) return;
  dimension.place = best->place;
  rows_[{best->inRow.side, best->inRow.row}].push_back(best->inRow);
  AddFigure(dimension, paper_, drawn_);
}

// ---- Circles: a leader to where their text has room ----

// A leader may touch a whole circle anywhere, from outside. An arc it touches in its middle, from either
// side.
std::vector<DimensionPlace> ListLeaders(const LaidOutDimension& dimension) {
  std::vector<DimensionPlace> places;
  DimensionPlace place = dimension.place;
  place.shift = {};
  if (vek::IsRadius(dimension.GetType())) {
    for (const double side : {1, -1}) {
      place.leader = side;
      places.push_back(place);
    }
    return places;
  }
  place.leader = 1;
  const VekMathPoint2D center = place.from + (place.to - place.from) * 0.5;
  const double radius = center.DistanceTo(place.to);
  for (const double degrees : {45, 135, 315, 225, 60, 120, 300, 240, 30, 150, 330, 210}) {
    const double angle = degrees * VekPI / 180 - place.turn;
    const VekMathVector2D reach(radius * std::cos(angle), radius * std::sin(angle));
    place.to = place.lineTo = center + reach;
    place.from = place.lineFrom = center - reach;
    places.push_back(place);
  }
  return places;
}

void PlaceLeader(LaidOutDimension& dimension, double paper, const VekDrawnLines& drawn) {
  constexpr double kShortest = 5, kLongest = 80, kStep = 2.5, kCrossing = 6;
  constexpr int kMostCrossings = 10;
  double least = INFINITY;
  for (DimensionPlace& place : ListLeaders(dimension)) {
    const double side = place.leader;
    for (double length = kShortest; length < std::min(kLongest, least); length += kStep) {
      place.leader = side * length;
      const DimensionFigure figure(dimension.GetFields(), place, paper);
      const DimensionFigure::Line &leader = figure.lines[0], &level = figure.lines[1];
      VekMathBox2D letters = figure.GetTextBox();  // with the line below them
      letters.AddPoint(level.from), letters.AddPoint(level.to);
      letters.Inflate(kRoom * paper);
      if (!drawn.IsFree(letters)) continue;
      const VekMathPoint2D start =
          leader.from + (leader.to - leader.from) * (0.1 / length);  // off the circle
      const double cost = length + kCrossing * drawn.CountCrossings(start, leader.to, kMostCrossings) +
                          (drawn.MeetsText(start, leader.to) ? kThroughText : 0);
      if (cost >= least) continue;
      least = cost;
      dimension.place = place;
    }
  }
}

// ---- All of a view ----

VekIHlrView_var GetGenerated(const VekIView_var& view) {
  const VekIDftView_var drawn = view;
  VekIHlrView_var generated;
  if (drawn) drawn->GetGenView(VekIHlrView::ClassId(), generated.ReceiveAny());
  return generated;
}

VekMathPoint2D Turn(const VekMathPoint2D& point, double angle) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  return {point.GetX() * cosine - point.GetY() * sine, point.GetX() * sine + point.GetY() * cosine};
}

// As it lies on the sheet: there the drawn lines run along its sides.
VekMathBox2D GetTurnedBox(VekIHlrView& generated, double turn) {
  constexpr int kPoints = 9;
  VekMathBox2D box;
  for (const IDMCurve2D_var curve : generated.GetDrawItemList()) {
    double start = 0, end = 0, parameters[kPoints], points[2 * kPoints];
    if (!curve || FAILED(curve->GetParamRange(&start, &end))) continue;
    for (int i = 0; i < kPoints; ++i) parameters[i] = start + (end - start) * i / (kPoints - 1);
    if (FAILED(curve->EvalPoints(kPoints, parameters, points))) continue;
    for (int i = 0; i < kPoints; ++i) box.AddPoint(Turn({points[2 * i], points[2 * i + 1]}, turn));
  }
  return box;
}

// The corners of what the view shows, with its breaks closed. None while there is nothing.
std::vector<VekMathPoint2D> ListCornersOfOutline(const VekIView_var& view, double turn) {
  std::vector<VekMathPoint2D> corners;
  VekMathBox2D box;
  const VekIHlrView_var generated = GetGenerated(view);
  if (generated) generated->GetBox2D(&box);
  if (turn != 0 && !box.IsEmpty())
    if (const VekMathBox2D turned = GetTurnedBox(*generated, turn); !turned.IsEmpty()) box = turned;
  if (box.IsEmpty()) return corners;
  for (double x : {box.GetXMin(), box.GetXMax()})
    for (double y : {box.GetYMin(), box.GetYMax()}) corners.push_back(Turn({x, y}, -turn));
  return corners;
}

double GetTurn(const VekIView_var& view) {
  double turn = 0;
  if (const VekIDftView_var drawn = view) drawn->GetAngle(turn);
  return turn;
}

std::vector<LaidOutDimension> ListDimensionsOfModel(const VekIView_var& view, double turn) {
  std::vector<LaidOutDimension> found;
  for (const VekISpecObject_var& feature : view->GetDimensions()) {
    const VekFields fields(feature);
    if (!fields.IsSet(vek::DimensionKeys::kConstraint) && !fields.IsSet(vek::DimensionKeys::kThread))
      continue;
    LaidOutDimension dimension(feature, turn);
    if (dimension.place.isComplete && !vek::IsAngle(dimension.GetType())) found.push_back(dimension);
  }
  return found;
}

}  // namespace

void VekLayOutDimensions(const VekIView_var& view) {
  const double turn = GetTurn(view), paper = 1 / VekGetScaleOnPaper(view);
  std::vector<LaidOutDimension> dimensions = ListDimensionsOfModel(view, turn);
  if (dimensions.empty()) return;
  const std::vector<VekMathPoint2D> outline = ListCornersOfOutline(view, turn);
  if (outline.empty()) return;
  constexpr double kRoomAround = 150;
  VekMathBox2D area;
  for (const VekMathPoint2D& corner : outline) area.AddPoint(corner);
  area.Inflate(kRoomAround * paper);
  std::unordered_set<VekBaseUnknown*> own;
  for (const LaidOutDimension& dimension : dimensions) own.insert(dimension.feature->GetImpl(0));
  const VekReadBreaksOnce breaks(view);
  VekDrawnLines drawn(view, area, own);

  const auto lengths =
      std::stable_partition(dimensions.begin(), dimensions.end(),
                            [](const LaidOutDimension& one) { return !one.place.IsOnCircle(); });
  std::stable_sort(dimensions.begin(), lengths, [](const LaidOutDimension& a, const LaidOutDimension& b) {
    return (a.place.lineTo - a.place.lineFrom).Norm() < (b.place.lineTo - b.place.lineFrom).Norm() - 1e-6;
  });
  RowLayout rows(outline, paper, drawn);
  std::for_each(dimensions.begin(), lengths, [&](LaidOutDimension& dimension) { rows.Place(dimension); });
  std::for_each(lengths, dimensions.end(), [&](LaidOutDimension& dimension) {
    PlaceLeader(dimension, paper, drawn);
    AddFigure(dimension, paper, drawn);
  });
  for (const LaidOutDimension& dimension : dimensions)
    if (dimension.place.Keep(dimension.GetFields()))
      VekDibVisuEventsToolbox::DispatchModify(dimension.feature);
}

std::vector<VekMathPoint2D> VekListEndsOfDimensions(const VekIView_var& view) {
  std::vector<VekMathPoint2D> ends;
  const double turn = GetTurn(view), paper = 1 / VekGetScaleOnPaper(view);
  for (const VekISpecObject_var& feature : view->GetDimensions()) {
    const LaidOutDimension dimension(feature, turn);
    if (!dimension.place.isComplete) continue;
    const DimensionFigure figure(dimension.GetFields(), dimension.place, paper);
    for (const auto& [from, to] : figure.lines) ends.push_back(from), ends.push_back(to);
    const VekMathBox2D text = figure.GetTextBox();
    ends.push_back(text.GetLow()), ends.push_back(text.GetHigh());
  }
  return ends;
}
