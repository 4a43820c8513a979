#include "computation/section_steps.h"

#include <algorithm>
#include <cmath>

static constexpr double kNear = 1e-3;

SectionSteps::SectionSteps(const SectionProfile& section, const VekMathPlane& view) {
  if (section.IsUnfolded()) return;
  auto project = [&](const VekMathVector& v) {
    return VekMathVector2D(v * view.GetFirstDirection(), v * view.GetSecondDirection());
  };
  along_ = project(section.plane.GetNormal());
  const int count = static_cast<int>(section.segments.size());
  for (int i = 1; i + 1 < count; ++i) {
    const SectionSegment& segment = section.segments[i];
    const VekMathVector2D aside = project(segment.end - segment.start);
    if (segment.cuts || std::abs(aside ^ along_) > kNear) continue;
    const VekMathVector2D foot = project(segment.start - view.GetOrigin());
    steps_.push_back({i + 1, {foot.GetX(), foot.GetY()}, {}, {}});
  }
}

int SectionSteps::Find(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  auto isAt = [&](const Step& step, const VekMathPoint2D& point) {
    return std::abs((point - step.foot) ^ along_) < kNear;
  };
  for (std::size_t i = 0; i < steps_.size(); ++i)
    if (isAt(steps_[i], from) && isAt(steps_[i], to)) return static_cast<int>(i);
  return -1;
}

int SectionSteps::FindSegment(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  const int number = Find(from, to);
  return number < 0 ? 0 : steps_[number].segment;
}

void SectionSteps::AddEdge(const void* body, const VekMathPoint2D& middle, const VekMathPoint2D& from,
                           const VekMathPoint2D& to) {
  const int number = Find(from, to);
  if (number < 0) return;
  Step& step = steps_[number];
  const auto [start, end] = std::minmax({GetPlace(step, from), GetPlace(step, to)});
  (((middle - step.foot) ^ along_) < 0 ? step.left : step.right)[body].push_back({start, end});
}

std::vector<SectionSteps::Piece> SectionSteps::Split(const VekMathPoint2D& from,
                                                     const VekMathPoint2D& to) const {
  std::vector<Piece> pieces;
  const int number = Find(from, to);
  if (number < 0) return pieces;
  const Step& step = steps_[number];
  const auto [low, high] = std::minmax({GetPlace(step, from), GetPlace(step, to)});
  std::vector<Span> inside;
  for (const auto& [body, left] : step.left) {
    const auto right = step.right.find(body);
    if (right == step.right.end()) continue;
    for (const Span& a : left)
      for (const Span& b : right->second) {
        const Span both{std::max({a.start, b.start, low}), std::min({a.end, b.end, high})};
        if (both.end - both.start > kNear) inside.push_back(both);
      }
  }
  std::sort(inside.begin(), inside.end(), [](const Span& a, const Span& b) { return a.start < b.start; });

  auto add = [&](double start, double end, bool goesOn) {
    if (end - start < kNear) return;
    const VekMathPoint2D first = step.foot + along_ * start, last = step.foot + along_ * end;
    if (!pieces.empty() && pieces.back().goesOn == goesOn)
      pieces.back().to = last;
    else
      pieces.push_back({first, last, goesOn});
  };
  double done = low;
  for (const Span& span : inside) {
    add(done, span.start, false);
    add(std::max(done, span.start), span.end, true);
    done = std::max(done, span.end);
  }
  add(done, high, false);
  return pieces;
}
