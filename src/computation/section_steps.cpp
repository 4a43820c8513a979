/*
 * Finds the lines at which a section's profile steps aside or bends, as seen in the view, and
 * works out where along them the same part is cut on both sides. The constructor fixes the steps
 * once. AddEdge then collects for each part the spans in which its cut faces end there, and Split
 * and ListCutThrough read them, so all edges have to be added first.
 */
#include "computation/section_steps.h"

#include <algorithm>
#include <cmath>

static constexpr double kAtStep = 1e-3;
static constexpr double kAtEnd = 5e-3;  // a section cuts a little farther than its profile goes

SectionSteps::SectionSteps(const SectionProfile& section, const VekMathPlane& view) {
  auto project = [&](const VekMathVector& v) {
    return VekMathVector2D(v * view.GetFirstDirection(), v * view.GetSecondDirection());
  };
  auto findFoot = [&](const SectionSegment& segment, const VekMathPoint& end) {
    const VekMathVector2D foot = project(segment.unfolding * end - view.GetOrigin());
    return VekMathPoint2D(foot.GetX(), foot.GetY());
  };
  // Steps run along the normal of the section plane. With its projection, ^ measures the distance
  // from a step line and * the place along it.
  along_ = project(section.plane.GetNormal());
  const int count = segments_ = static_cast<int>(section.segments.size());
  if (count)
    ends_ = {findFoot(section.segments.front(), section.segments.front().start),
             findFoot(section.segments.back(), section.segments.back().end)};
  for (int i = 1; i < count; ++i) {
    const SectionSegment& segment = section.segments[i];
    const bool isBend = section.IsUnfolded(), isLast = i + 1 == count;
    const VekMathVector2D aside = project(segment.end - segment.start);
    // Unless the section is unfolded, a step is a segment that cuts nothing, has another after it
    // and runs along along_ in the view. With three segments of which the second runs aside, only
    // i = 1 passes, stored as number 2. In an unfolded section each segment after the first begins
    // at a bend.
    if (!isBend && (isLast || segment.cuts || std::abs(aside ^ along_) > kAtStep)) continue;
    steps_.push_back({i + 1, isBend, findFoot(segment, segment.start), {}});
  }
}

bool SectionSteps::LiesAt(const VekMathPoint2D& foot, const VekMathPoint2D& from, const VekMathPoint2D& to,
                          double tolerance) const {
  return std::abs((from - foot) ^ along_) < tolerance && std::abs((to - foot) ^ along_) < tolerance;
}

int SectionSteps::Find(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  for (std::size_t i = 0; i < steps_.size(); ++i)
    if (LiesAt(steps_[i].foot, from, to, kAtStep)) return static_cast<int>(i);
  return -1;
}

int SectionSteps::FindSegment(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  // Steps come first, so a line close to both a step and an end of the profile gets the number of
  // the step.
  if (const int number = Find(from, to); number >= 0) return steps_[number].segment;
  for (std::size_t i = 0; i < ends_.size(); ++i)
    if (LiesAt(ends_[i], from, to, kAtEnd)) return i ? segments_ + 1 : 1;
  return 0;
}

void SectionSteps::AddEdge(Part part, const VekMathPoint2D& middle, const VekMathPoint2D& from,
                           const VekMathPoint2D& to) {
  const int number = Find(from, to);
  if (number < 0) return;
  Step& step = steps_[number];
  const auto [start, end] = std::minmax({GetPlace(step, from), GetPlace(step, to)});
  // The middle of the face tells the side: with along_ (0, 1) and the foot at (0, 0), a middle of
  // (-3, 5) gives -3, which is left.
  Cut& cut = step.cuts[part];
  (((middle - step.foot) ^ along_) < 0 ? cut.left : cut.right).push_back({start, end});
}

bool SectionSteps::GoesOn(const Step& step, double place) {
  auto holds = [&](const Span& span) { return span.start < place && place < span.end; };
  bool isCut = false;
  for (const auto& [part, cut] : step.cuts) {
    const bool isLeft = std::any_of(cut.left.begin(), cut.left.end(), holds),
               isRight = std::any_of(cut.right.begin(), cut.right.end(), holds);
    if (isLeft && isRight) return true;
    isCut |= isLeft || isRight;
  }
  // No part is cut on both sides here. One that is cut on a single side needs its outline, even at
  // a bend.
  return !isCut && step.isBend;
}

std::vector<SectionSteps::Piece> SectionSteps::Split(const VekMathPoint2D& from,
                                                     const VekMathPoint2D& to) const {
  std::vector<Piece> pieces;
  const int number = Find(from, to);
  if (number < 0) return pieces;
  const Step& step = steps_[number];
  const auto [low, high] = std::minmax({GetPlace(step, from), GetPlace(step, to)});
  std::vector<double> ends{low, high};
  // The answer changes only where a span ends, so one test in the middle between neighbouring ends
  // is enough. On a line from 0 to 10, a left span 0 to 10 and a right one 4 to 10 of the same
  // part give an outline from 0 to 4 and a piece that goes on from 4 to 10.
  for (const auto& [part, cut] : step.cuts)
    for (const std::vector<Span>* side : {&cut.left, &cut.right})
      for (const Span& span : *side)
        for (double end : {span.start, span.end})
          if (end > low && end < high) ends.push_back(end);
  std::sort(ends.begin(), ends.end());
  double start = low;
  for (double end : ends) {
    // start stays behind, so a sliver joins the next interval instead of becoming a piece.
    if (end - start < kAtStep) continue;
    const bool goesOn = GoesOn(step, (start + end) / 2);
    const VekMathPoint2D last = step.foot + along_ * end;
    if (!pieces.empty() && pieces.back().goesOn == goesOn)
      pieces.back().to = last;
    else
      pieces.push_back({step.foot + along_ * start, last, goesOn});
    start = end;
  }
  // A sliver skipped at the upper end would otherwise be missing from the line.
  if (!pieces.empty()) pieces.back().to = step.foot + along_ * high;
  return pieces;
}

std::vector<std::vector<VekMathPoint2D>> SectionSteps::ListCutThrough() const {
  std::vector<std::vector<VekMathPoint2D>> lines;
  for (const Step& step : steps_)
    for (const auto& [part, cut] : step.cuts)
      for (const Span& left : cut.left)
        for (const Span& right : cut.right) {
          const double start = std::max(left.start, right.start), end = std::min(left.end, right.end);
          if (end - start > kAtStep) lines.push_back({step.foot + along_ * start, step.foot + along_ * end});
        }
  return lines;
}
