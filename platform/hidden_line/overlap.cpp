#include "platform/hidden_line/overlap.h"

#include <cstdint>
#include <numbers>
#include <optional>
#include <unordered_map>
#include <utility>

#include "platform/hidden_line/box_tree.h"
#include "platform/hidden_line/engine.h"
#include "platform/hidden_line/parallel.h"

namespace vek::hlr {

namespace {

constexpr double kSame = 1e-5;

Vec Flat(const Vec& v) {
  return {v.x, v.y, 0};
}

// From any two half diameters of which each one bisects the chords along the other.
Support RoundSupport(const Vec& centre, const Vec& p, const Vec& q) {
  double xx = p.x * p.x + q.x * q.x, yy = p.y * p.y + q.y * q.y, xy = p.x * p.y + q.x * q.y;
  double middle = (xx + yy) / 2, half = std::hypot((xx - yy) / 2, xy);
  double major = std::sqrt(middle + half), minor = std::abs(Cross2(p, q)) / major;
  if (major - minor <= 0.5 * kSame)
    return {Support::kRound, centre, {major, 0, 0}, {0, major, 0}, nullptr, {}};
  double angle = 0.5 * std::atan2(2 * xy, xx - yy);
  Vec along = {std::cos(angle), std::sin(angle), 0};
  return {Support::kRound, centre, along * major, Vec{-along.y, along.x, 0} * minor, nullptr, {}};
}

// Where a round hole is cut by something, its edge is a free curve that may look like a circle all the same.
bool IsCircle(const Curve& curve, const Vec& shift, Support& circle) {
  const std::vector<Curve::Knot>& knots = curve.Knots();
  Vec p = Flat(knots.front().p), q, r;
  for (const Curve::Knot& knot : knots)
    if (Vec gap = Flat(knot.p) - p; gap.Length() > q.Length()) q = gap;
  for (const Curve::Knot& knot : knots)
    if (Vec gap = Flat(knot.p) - p; std::abs(Cross2(q, gap)) > std::abs(Cross2(q, r))) r = gap;
  double area = 2 * Cross2(q, r);
  if (std::abs(area) <= 1e-3 * Dot2(q, q)) return false;
  Vec toCentre =
      Vec{r.y * Dot2(q, q) - q.y * Dot2(r, r), q.x * Dot2(r, r) - r.x * Dot2(q, q), 0} * (1 / area);
  Vec centre = p + toCentre;
  double radius = toCentre.Length();
  // A short arc would be near to any circle.
  double tolerance = q.Length() > radius ? kSweptTolerance : kSame;
  for (std::size_t i = 0; i < knots.size(); ++i) {
    Vec between = i == 0 ? knots[0].p : curve.At((knots[i - 1].t + knots[i].t) / 2);
    for (const Vec& point : {knots[i].p, between})
      if (std::abs(Length2(point - centre) - radius) > tolerance) return false;
  }
  circle = RoundSupport(centre + Flat(shift), {radius, 0, 0}, {0, radius, 0});
  return true;
}

Support SupportOf(const Stretch& stretch, const Vec& middle) {
  const Curve& curve = *stretch.curve;
  bool isFolded = curve.IsFolded();
  if (curve.GetKind() == Curve::kChain && !isFolded) {
    Support circle;
    if (IsCircle(curve, stretch.shift, circle)) return circle;
    double from = curve.Knots().front().t, to = curve.Knots().back().t;
    Vec begin = Flat(stretch.At(from)), end = Flat(stretch.At(to));
    if (end.x < begin.x - kSame || (end.x < begin.x + kSame && end.y < begin.y)) std::swap(begin, end);
    return {Support::kFree, begin, Flat(stretch.At((from + to) / 2)), end, &curve, stretch.shift};
  }
  if (curve.GetKind() == Curve::kConic && !isFolded)
    return RoundSupport(Flat(curve.Origin() + stretch.shift), curve.A(), curve.B());
  Vec along = curve.GetKind() == Curve::kLine ? Flat(curve.A()).Unit() : curve.AlongFold();
  if (along.x < -1e-9 || (along.x < 1e-9 && along.y < 0)) along = -along;
  // The foot is counted from the middle of the view, where it is the most exact.
  Vec gap = Flat(stretch.At(stretch.from)) - middle;
  return {Support::kStraight, middle + gap - along * Dot2(gap, along), along, {}, nullptr, {}};
}

// A chain with its place in the view.
struct Path {
  const Curve& curve;
  const Vec& shift;

  double From() const { return curve.Knots().front().t; }
  double Length() const { return curve.Knots().back().t - From(); }
  Vec At(double share) const { return curve.At(From() + share * Length()) + shift; }
};

// Shares of a chain at which it is compared with others.
constexpr double kBetween[] = {0.29, 0.83};

// The parameter of a chain where another one, that looks the same, is at `t`. Where a chain crosses itself
// two parameters share a point. Mostly both chains run alike, or against each other: then there is no doubt.
double FollowTo(const Path& path, const Path& other, double t) {
  double share = (t - other.From()) / other.Length();
  auto runsWith = [&](auto toShare) {
    for (double probe : kBetween)
      if (Length2(path.At(toShare(probe)) - other.At(probe)) > kSame) return false;
    return true;
  };
  if (runsWith([](double probe) { return probe; })) return path.From() + share * path.Length();
  if (runsWith([](double probe) { return 1 - probe; })) return path.From() + (1 - share) * path.Length();
  Vec point = other.curve.At(t) + other.shift - path.shift;
  return FindNearest(path.curve, path.From(), path.From() + path.Length(), point, true).t;
}

// Waves may begin and end together, and meet in the middle, but part between these places.
bool RunsAlong(const Support& p, const Support& q) {
  const Path path = {*p.curve, p.shift}, other = {*q.curve, q.shift};
  return std::ranges::all_of(kBetween, [&](double share) {
    const double t = FollowTo(path, other, other.From() + share * other.Length());
    return Length2(path.curve.At(t) + path.shift - other.At(share)) <= kSame;
  });
}

bool IsSame(const Support& p, const Support& q, double size) {
  if (p.kind != q.kind || (p.anchor - q.anchor).Length() > kSame) return false;
  if (p.kind == Support::kStraight) return std::abs(Cross2(p.a, q.a)) * size < kSame;
  if (p.kind == Support::kFree)
    return (p.a - q.a).Length() < kSame && (p.b - q.b).Length() < kSame && RunsAlong(p, q);
  // A long axis may point either way.
  auto agrees = [&](double sign) {
    return (p.a - q.a * sign).Length() < kSame && (p.b - q.b * sign).Length() < kSame;
  };
  return agrees(1) || agrees(-1);
}

// Where a point of a stretch lies on its support: a length, an angle from 0 to a whole turn, or a parameter.
double PlaceOn(const Support& support, const Stretch& stretch, double t) {
  if (support.kind == Support::kFree)
    return FollowTo({*support.curve, support.shift}, {*stretch.curve, stretch.shift}, t);
  Vec point = Flat(stretch.At(t));
  if (support.kind == Support::kStraight) return Dot2(support.a, point);
  return FindNearest(Curve::Conic(support.anchor, support.a, support.b), 0, kTurn, point, true).t;
}

// The way back.
double ParameterAt(const Support& support, const Stretch& stretch, double place) {
  if (support.kind != Support::kFree)
    return FindNearest(*stretch.curve, stretch.from, stretch.to, support.At(place) - stretch.shift, true).t;
  double t = FollowTo({*stretch.curve, stretch.shift}, {*support.curve, support.shift}, place);
  return std::clamp(t, stretch.from, stretch.to);
}

// Of a free curve that looks like a circle. The shorter it is, the less it tells of the middle.
bool IsFitted(const Support& support, const Stretch& stretch) {
  return support.IsCircle() && stretch.curve->GetKind() == Curve::kChain;
}
bool LiesOn(const Support& circle, const Stretch& stretch) {
  if (!circle.IsCircle()) return false;
  for (double t : {stretch.from, (stretch.from + stretch.to) / 2, stretch.to})
    if (std::abs(Length2(stretch.At(t) - circle.anchor) - circle.a.x) > kSame) return false;
  return true;
}

// Supports found so far, by the place of their anchors.
class Supports {
 public:
  explicit Supports(double sizeOfView) : size_(sizeOfView) {}

  int FindOrAdd(const Support& wanted, const Stretch& stretch) {
    const bool isFitted = IsFitted(wanted, stretch);
    const double reach = isFitted ? 100 * kSame : kSame;
    // An anchor near the border of its cell may have been filed in the next one.
    auto cell = [](double value) { return static_cast<std::int64_t>(std::floor(value / (100 * kSame))); };
    auto key = [](std::uint64_t x, std::uint64_t y) { return x * 0x9E3779B1 + y; };  // wraps around
    for (std::int64_t x = cell(wanted.anchor.x - reach); x <= cell(wanted.anchor.x + reach); ++x)
      for (std::int64_t y = cell(wanted.anchor.y - reach); y <= cell(wanted.anchor.y + reach); ++y)
        for (auto [item, end] = cells_.equal_range(key(x, y)); item != end; ++item)
          if (const Support& known = supports_[item->second];
              IsSame(known, wanted, size_) || (isFitted && LiesOn(known, stretch)))
            return item->second;
    supports_.push_back(wanted);
    int found = static_cast<int>(supports_.size()) - 1;
    cells_.emplace(key(cell(wanted.anchor.x), cell(wanted.anchor.y)), found);
    return found;
  }
  const std::vector<Support>& Get() const { return supports_; }
  std::vector<Support> Take() { return std::move(supports_); }

 private:
  double size_;
  std::vector<Support> supports_;
  std::unordered_multimap<std::uint64_t, int> cells_;
};

// Where the stretch lies on its support.
void PlaceStretch(Stretch& stretch, const Support& support) {
  auto place = [&](double t) { return PlaceOn(support, stretch, t); };
  double from = place(stretch.from), to = place(stretch.to);
  if (support.kind == Support::kRound) {
    constexpr double kNear = 0.1;
    const double middle = place((stretch.from + stretch.to) / 2);
    auto turnTo = [&](double angle) { return angle - from - kTurn * std::round((angle - from) / kTurn); };
    const bool staysNear = std::abs(turnTo(middle)) < kNear && std::abs(turnTo(to)) < kNear;
    // Which way round tells a point near the start; the ends of a whole turn fall together. What stays near
    // its start never goes round, but may run to and fro there: then the end tells.
    if (turnTo(staysNear ? to : place(stretch.from + 1e-3 * (stretch.to - stretch.from))) < 0)
      std::swap(from, to);
    // The middle tells a whole turn, whose ends may lie a little apart, from a short arc.
    auto behind = [&](double angle) { return angle < from ? angle + kTurn : angle; };
    to = behind(to);
    if (!staysNear && to < behind(middle)) to += kTurn;
  } else if (support.kind == Support::kFree) {
    // The end of a closed curve is also its start.
    const std::vector<Curve::Knot>& knots = support.curve->Knots();
    double middle = place((stretch.from + stretch.to) / 2);
    if (Length2(knots.front().p - knots.back().p) < kSame && (from < middle) == (to < middle)) {
      double before = stretch.from - stretch.curve->Knots().front().t,
             after = stretch.curve->Knots().back().t - stretch.to;
      (before < after ? from : to) = from < middle ? knots.back().t : knots.front().t;
    }
  }
  stretch.begin = std::min(from, to);
  stretch.end = std::max(from, to);
}

// The angle by which a stretch runs round a centre.
double TurnRound(const Vec& centre, const Stretch& stretch) {
  double angle = 0;
  Vec before = stretch.At(stretch.from) - centre;
  auto go = [&](double t) {
    Vec next = stretch.At(t) - centre;
    angle += std::atan2(Cross2(before, next), Dot2(before, next));
    before = next;
  };
  for (const Curve::Knot& knot : stretch.curve->Knots())
    if (knot.t > stretch.from && knot.t < stretch.to) go(knot.t);
  go(stretch.to);
  return std::abs(angle);
}

// A coil seen along its axis lies on one circle, turn under turn. Each turn is a stretch of its own, so that
// the nearest one can cover the others. They begin where the circle does.
void CutTurns(std::vector<Stretch>& stretches, const std::vector<Support>& supports) {
  constexpr double kSlack = 1e-3;
  for (std::size_t i = 0; i < stretches.size(); ++i) {
    const Stretch whole = stretches[i];
    const Vec& centre = supports[whole.support].anchor;
    if (supports[whole.support].kind != Support::kRound || whole.curve->GetKind() != Curve::kChain ||
        TurnRound(centre, whole) < kTurn + kSlack)
      continue;
    std::vector<double> starts;
    whole.curve->FindZeros({0, 1, 0}, whole.shift.y - centre.y, whole.from, whole.to, starts);
    std::erase_if(starts, [&](double t) { return whole.At(t).x < centre.x; });
    if (starts.empty()) continue;
    stretches.insert(stretches.begin() + i, starts.size(), whole);
    for (double start : starts) {
      stretches[i].to = start;
      stretches[++i].from = start;
    }
  }
}

// ---- Free curves on lines and arcs ----

// The edge of a blend, say, is computed by itself, and follows the arc under it only as closely as its
// modeler cared. On paper nobody sees this share of the view.
double FindTolerance(double sizeOfView) {
  constexpr double kShare = 1e-5, kCoarsest = 1e-3;
  return std::clamp(sizeOfView * kShare, kSame, kCoarsest);
}

// The knots of a free curve, with the points half way between them.
std::vector<Vec> ListPoints(const Support& free) {
  const std::vector<Curve::Knot>& knots = free.curve->Knots();
  std::vector<Vec> points = {free.At(knots[0].t)};
  for (std::size_t i = 1; i < knots.size(); ++i)
    for (const double t : {(knots[i - 1].t + knots[i].t) / 2, knots[i].t}) points.push_back(free.At(t));
  return points;
}

bool Follow(const std::vector<Vec>& points, const Support& support, double tolerance) {
  auto distanceTo = [&](const Vec& point) {
    if (support.kind == Support::kStraight) return std::abs(Cross2(support.a, point - support.anchor));
    if (support.IsCircle()) return std::abs(Length2(point - support.anchor) - support.a.x);
    return FindNearest(Curve::Conic(support.anchor, support.a, support.b), 0, kTurn, point, true).distance;
  };
  // Seen from the side, a curve may run to and fro.
  const Vec way = points.back() - points.front();
  for (std::size_t i = 1; i < points.size(); ++i)
    if (Dot2(way, points[i] - points[i - 1]) < 0) return false;
  return std::all_of(points.begin(), points.end(),
                     [&](const Vec& point) { return distanceTo(point) <= tolerance; });
}

// They run on the same support then, so that the nearer one can cover the other.
void PutOnLinesAndArcs(std::vector<Stretch>& stretches, const std::vector<Support>& supports,
                       double tolerance) {
  constexpr double kStep = std::numbers::pi / 8;
  auto isFree = [&](int support) { return supports[support].kind == Support::kFree; };
  if (std::none_of(stretches.begin(), stretches.end(),
                   [&](const Stretch& stretch) { return isFree(stretch.support); }))
    return;
  std::vector<Box> boxes;
  std::vector<int> supportOf;
  std::vector<Piece> pieces;
  for (const Stretch& stretch : stretches) {
    if (isFree(stretch.support)) continue;
    pieces.clear();
    stretch.curve->Cut(stretch.from, stretch.to, kStep, pieces);
    for (const Piece& piece : pieces) {
      Box& box = boxes.emplace_back(piece.GetBox().Moved(stretch.shift).Grown(tolerance));
      box.low.z = box.high.z = 0;
      supportOf.push_back(stretch.support);
    }
  }
  const BoxTree tree(boxes);
  std::vector<int> followed(supports.size());
  ForEach(static_cast<int>(supports.size()), 64, [&](int i) {
    followed[i] = i;
    if (!isFree(i)) return;
    const std::vector<Vec> points = ListPoints(supports[i]);
    Box middle;
    middle.Add(points[points.size() / 2]);
    tree.Search([&](const Box& box) { return box.Meets(middle); },
                [&](int piece) {
                  const bool isFound = Follow(points, supports[supportOf[piece]], tolerance);
                  if (isFound) followed[i] = supportOf[piece];
                  return isFound;
                });
  });
  for (Stretch& stretch : stretches) stretch.support = followed[stretch.support];
}

// ---- What covers what ----

// Nowhere is it nearer to the eye.
double FindNearestDepth(const Stretch& stretch) {
  const Curve& curve = *stretch.curve;
  if (curve.GetKind() == Curve::kLine) return std::max(stretch.At(stretch.from).z, stretch.At(stretch.to).z);
  if (curve.GetKind() == Curve::kConic)
    return curve.Origin().z + stretch.shift.z + std::hypot(curve.A().z, curve.B().z);
  return 1e300;
}

// Visible lines win over hidden ones, drawn over faint ones, edges over the thin lines that wires may be,
// then near over far.
int RankOf(const Stretch& stretch) {
  return (stretch.visibility == kVisible ? 4 : 0) - 2 * stretch.IsFaint() - stretch.isWire;
}

// Part of a stretch on its support; conics are cut open at angle 0.
struct Part {
  double begin, end;
  int stretch, rank;
  bool isFaint;
  double nearest;  // depth
  double coveredFrom = 0, coveredTo = 0;
};

class Coverage {
 public:
  explicit Coverage(std::vector<Stretch>& stretches) : stretches_(stretches), covered_(stretches.size()) {}

  // Everything on one support.
  void Compare(const Support& support, const int* first, const int* last) {
    std::vector<Part> parts;
    std::vector<double> cuts;
    for (const int* i = first; i != last; ++i) {
      const Stretch& stretch = stretches_[*i];
      auto add = [&](double begin, double end) {
        parts.push_back({begin, end, *i, RankOf(stretch), stretch.IsFaint(), FindNearestDepth(stretch)});
        cuts.insert(cuts.end(), {begin, end});
      };
      if (support.kind == Support::kRound && stretch.end > kTurn) {
        add(stretch.begin, kTurn);
        add(0, stretch.end - kTurn);
      } else {
        add(stretch.begin, stretch.end);
      }
    }
    std::sort(cuts.begin(), cuts.end());
    std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) {
      return a.begin != b.begin ? a.begin < b.begin : a.stretch < b.stretch;
    });
    std::vector<int> here;
    std::size_t next = 0;
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
      double begin = cuts[i], end = cuts[i + 1], middle = (begin + end) / 2;
      if (end - begin <= 1e-9 * (1 + std::abs(end))) continue;
      for (; next < parts.size() && parts[next].begin < middle; ++next)
        here.push_back(static_cast<int>(next));
      std::erase_if(here, [&](int part) { return parts[part].end < middle; });
      if (here.size() > 1) CompareAt(support, parts, here, begin, end);
    }
    for (const Part& part : parts) Keep(support, part);
  }

  // Cuts the covered parts out; the order stays.
  void Cut(const std::vector<Support>& supports) {
    if (std::all_of(covered_.begin(), covered_.end(), [](const auto& covered) { return covered.empty(); }))
      return;
    std::vector<Stretch> result;
    result.reserve(stretches_.size());
    for (std::size_t i = 0; i < stretches_.size(); ++i) {
      const Stretch& whole = stretches_[i];
      std::vector<std::pair<double, double>>& covered = covered_[i];
      if (covered.empty()) {
        result.push_back(whole);
        continue;
      }
      std::size_t first = result.size();
      std::sort(covered.begin(), covered.end());
      double slack = 1e-7 * (whole.to - whole.from), at = whole.from;
      auto add = [&](double to, Visibility visibility) {
        if (to - at <= slack) return;
        if (result.size() == first || result.back().visibility != visibility) {
          result.push_back(whole);
          result.back().visibility = visibility;
          result.back().from = at;
        }
        result.back().to = at = to;
      };
      for (auto [from, to] : covered) {
        add(from, whole.visibility);
        add(whole.to - to <= slack ? whole.to : to, kCovered);
      }
      add(whole.to, whole.visibility);
      for (; first < result.size(); ++first) PlaceStretch(result[first], supports[whole.support]);
    }
    stretches_ = std::move(result);
  }

 private:
  void CompareAt(const Support& support, std::vector<Part>& parts, const std::vector<int>& here, double begin,
                 double end) {
    constexpr double kNearer = 1e-4;
    auto findDepth = [&](const Part& part) {
      const Stretch& stretch = stretches_[part.stretch];
      return stretch.At(ParameterAt(support, stretch, (begin + end) / 2)).z;
    };
    // Faint lines may stay undrawn: they cover none but each other.
    double before[2];
    for (const bool withFaint : {false, true}) {
      const Part* first = nullptr;
      auto competes = [&](const Part& part) { return withFaint || !part.isFaint; };
      for (int i : here)
        if (const Part& part = parts[i];
            competes(part) && (!first || part.rank > first->rank ||
                               (part.rank == first->rank && part.nearest > first->nearest)))
          first = &part;
      double& depth = before[withFaint] = first ? findDepth(*first) : 0;
      for (int i : here)
        if (const Part& part = parts[i];
            &part != first && competes(part) && part.rank == first->rank && part.nearest > depth)
          depth = std::max(depth, findDepth(part));
    }
    for (int i : here) {
      Part& part = parts[i];
      const double limit = before[part.isFaint] - kNearer;
      if (part.nearest > limit && findDepth(part) > limit) continue;
      if (part.coveredTo != begin || part.coveredFrom == part.coveredTo) {
        Keep(support, part);
        part.coveredFrom = begin;
      }
      part.coveredTo = end;
    }
  }

  void Keep(const Support& support, const Part& part) {
    if (part.coveredFrom == part.coveredTo) return;
    const Stretch& stretch = stretches_[part.stretch];
    double from = ParameterAt(support, stretch, part.coveredFrom),
           to = ParameterAt(support, stretch, part.coveredTo),
           at = ParameterAt(support, stretch, (part.coveredFrom + part.coveredTo) / 2);
    if (from > to) std::swap(from, to);
    // The start of a closed curve is also its end, and where an arc starts may be found a turn later.
    if (at > to) from = std::exchange(to, stretch.to);
    if (at < from) to = std::exchange(from, stretch.from);
    covered_[part.stretch].push_back({from, to});
  }

  std::vector<Stretch>& stretches_;
  std::vector<std::vector<std::pair<double, double>>> covered_;
};

void MarkCovered(std::vector<Stretch>& stretches, const std::vector<Support>& supports) {
  // By support.
  std::vector<int> first(supports.size() + 1), sorted(stretches.size());
  for (const Stretch& stretch : stretches) ++first[stretch.support + 1];
  for (std::size_t i = 0; i < supports.size(); ++i) first[i + 1] += first[i];
  std::vector<int> next(first.begin(), first.end() - 1);
  for (std::size_t i = 0; i < stretches.size(); ++i)
    sorted[next[stretches[i].support]++] = static_cast<int>(i);

  Coverage coverage(stretches);
  ForEach(static_cast<int>(supports.size()), 8, [&](int i) {
    if (first[i + 1] - first[i] > 1)
      coverage.Compare(supports[i], sorted.data() + first[i], sorted.data() + first[i + 1]);
  });
  coverage.Cut(supports);
}

}  // namespace

Vec Support::At(double place) const {
  if (kind == kStraight) return anchor + a * (place - Dot2(a, anchor));
  if (kind == kRound) return anchor + a * std::cos(place) + b * std::sin(place);
  return Flat(curve->At(place) + shift);
}

std::vector<Support> FindSupports(std::vector<Stretch>& stretches, bool marksCovered) {
  Box view;
  for (const Stretch& stretch : stretches) view.Add(stretch.At(stretch.from));
  const Vec middle = Flat(view.Middle());
  std::vector<Support> wanted(stretches.size());
  auto forEachStretch = [&](auto step) { ForEach(static_cast<int>(stretches.size()), 256, step); };
  forEachStretch([&](int i) { wanted[i] = SupportOf(stretches[i], middle); });
  Supports found(view.Size());
  for (bool areFitted : {false, true})  // which look for the circles of the others
    for (std::size_t i = 0; i < stretches.size(); ++i)
      if (IsFitted(wanted[i], stretches[i]) == areFitted)
        stretches[i].support = found.FindOrAdd(wanted[i], stretches[i]);
  PutOnLinesAndArcs(stretches, found.Get(), FindTolerance(view.Size()));
  CutTurns(stretches, found.Get());
  forEachStretch([&](int i) { PlaceStretch(stretches[i], found.Get()[stretches[i].support]); });
  if (marksCovered) MarkCovered(stretches, found.Get());
  return found.Take();
}

}  // namespace vek::hlr
