/*
 * Replaces the lines along a round border by arcs. Measure samples a curve and gives the angles it
 * spans, Unite joins spans that touch, and DrawBorderOnce draws one arc for each joined span
 * before it removes the lines it measured. Arcs are joined only within one show mode.
 */
#include "computation/round_borders.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "computation/remove_item.h"
#include "platform/sketch/curves.h"

namespace {

constexpr double kTurn = 2 * VekPI;

// From an angle between 0 and a turn on.
struct Arc {
  double start, end;
  int line;
};

double GetAngle(const ViewRegion& circle, const VekMathPoint2D& point) {
  const VekMathVector2D out = point - circle.center;
  const double angle = std::atan2(out.GetY(), out.GetX());
  return angle < 0 ? angle + kTurn : angle;
}

std::optional<Arc> Measure(const ViewRegion& circle, const VekIDrawItem_var& item, int line) {
  constexpr int kPoints = 65;
  const IDMCurve2D_var curve = item;
  double first = 0, last = 0, parameters[kPoints], points[2 * kPoints];
  if (!curve || FAILED(curve->GetParamRange(&first, &last))) return std::nullopt;
  for (int i = 0; i < kPoints; ++i) parameters[i] = first + (last - first) * i / (kPoints - 1);
  if (FAILED(curve->EvalPoints(kPoints, parameters, points))) return std::nullopt;
  const double start = GetAngle(circle, {points[0], points[1]});
  double angle = start, low = start, high = start;
  for (int i = 1; i < kPoints; ++i) {
    // The remainder takes the short way round, so a step over angle zero does not jump back: from
    // 6.2 to 0.1 it adds about 0.18 and goes on to 6.38.
    angle += std::remainder(GetAngle(circle, {points[2 * i], points[2 * i + 1]}) - angle, kTurn);
    low = std::min(low, angle);
    high = std::max(high, angle);
  }
  // One shift for both keeps the length; the start comes to lie within the first turn, the end may
  // lie beyond it.
  const double turns = std::floor(low / kTurn) * kTurn;
  return Arc{low - turns, high - turns, line};
}

// What overlaps or follows another one becomes part of it.
std::vector<Arc> Unite(std::vector<Arc> arcs, double near) {
  std::sort(arcs.begin(), arcs.end(), [](const Arc& a, const Arc& b) { return a.start < b.start; });
  std::vector<Arc> united;
  for (const Arc& arc : arcs)
    if (united.empty() || arc.start > united.back().end + near)
      united.push_back(arc);
    else
      united.back().end = std::max(united.back().end, arc.end);
  // The last one may run on over the start of the circle.
  while (united.size() > 1 && united.front().start + kTurn <= united.back().end + near) {
    // With the last arc ending at 6.5, a first one from 0.1 to 1.0 starts again at 6.38 and
    // carries the end to 7.28.
    united.back().end = std::max(united.back().end, united.front().end + kTurn);
    united.erase(united.begin());
  }
  return united;
}

}  // namespace

void DrawBorderOnce(const ViewRegion& circle, const std::vector<int>& borders, LinePieces& lines) {
  constexpr double kNear = 0.01;          // in the model
  std::map<char, std::vector<Arc>> arcs;  // by what shows of them
  for (int line : borders)
    if (const VekIDrawItem_var item = lines.GetItems()[line];
        const std::optional<Arc> arc = Measure(circle, item, line))
      arcs[item->GetShowMode()].push_back(*arc);
  for (const auto& [mode, ofMode] : arcs) {
    for (const Arc& arc : Unite(ofMode, kNear / circle.radius))
      lines.AddArc(arc.line, circle.center, circle.radius, arc.start, std::min(arc.end, arc.start + kTurn));
    // Comes after AddArc, which is given the index of a measured line; lines that Measure refused
    // stay.
    for (const Arc& arc : ofMode) RemoveItem(lines.GetItems()[arc.line]);
  }
}
