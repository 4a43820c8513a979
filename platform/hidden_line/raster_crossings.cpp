/*
 * Moves the joint between a visible and a hidden run of a line to where a visible line crosses it,
 * if one does so within a few cells. The joints are listed first and sorted into squares; then the
 * visible runs, except tangent edges, look up the joints near them and note the crossings. Only
 * when all are found does each joint move to its nearest one, so the search sees the lines
 * unchanged. The joints point into the lists of runs, which must keep their size meanwhile.
 */
#include "platform/hidden_line/raster_crossings.h"

#include <numeric>

#include "platform/hidden_line/parallel.h"

namespace vek::hlr {

namespace {

using Run = RasterImage::Run;
using Points = std::vector<Vec>;

// In cells.
constexpr double kReach = 6;     // along the line that ends
constexpr double kBeside = 1.5;  // from the line that covers it
constexpr double kBehind = 0.5;  // a line may turn away itself where it ends

struct Crossing {
  // On which tail of an end, after how many of its points, and how far along it.
  int tail = 0, passed = 0;
  double way = 1e300;
  Vec point = {};
};

// Where a run that is seen meets one that is not.
struct End {
  Run *before, *next;
  Points tails[2];  // of both, as far as the end may move
  Crossing nearest = {};
};

// From its end to its middle at most.
template <class Iterator>
Points MakeTail(Iterator point, Iterator end) {
  double length = 0;
  for (Iterator i = point; i + 1 != end; ++i) length += Length2(i[1] - i[0]);
  // Half the run at most, so that both its ends can move without passing each other: 8 cells give
  // 4, 20 give 6.
  double reach = std::min(length / 2, kReach);
  Points tail{*point};
  while (reach > 0 && ++point != end) {
    const Vec step = *point - tail.back();
    const double part = Length2(step);
    // The last step is cut short where the reach ends. That point is made up, but `passed` does
    // not count it, so it gets into no run.
    tail.push_back(part > reach ? tail.back() + step * (reach / part) : *point);
    reach -= part;
  }
  return tail;
}

struct Side {
  Side(const Vec& begin, const Vec& end) : from(begin), way(end - begin), length(Length2(way)) {}
  bool ComesNear(const Vec& point) const {
    const Vec to = point - from;
    const double along = Dot2(to, way);
    // Both products contain the length as a factor, so the limits are multiplied by it instead of
    // dividing. A side without length lets everything through, and FindCrossing then finds nothing
    // on it.
    return std::abs(Cross2(way, to)) <= kBeside * length && along >= -kReach * length &&
           along <= (length + kReach) * length;
  }
  Vec from, way;
  double length;
};

Crossing FindCrossing(const End& end, const Side& side) {
  Crossing nearest;
  for (int tail : {0, 1}) {
    const Points& points = end.tails[tail];
    double length = 0;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
      const Vec step = points[i + 1] - points[i];
      // The shares of step and side at which they meet. A step (4, 0) from (0, 0) and a side from
      // (1, -1) along (0, 2) give turn 8, at 2 / 8 and atSide 4 / 8: 1 cell along the tail.
      // Parallel ones divide by zero and are dropped below.
      const double turn = Cross2(step, side.way), at = Cross2(side.from - points[i], side.way) / turn,
                   atSide = Cross2(side.from - points[i], step) / turn, way = length + at * Length2(step);
      length += Length2(step);
      if (turn == 0 || at < 0 || at > 1 || atSide < 0 || atSide > 1 || way >= nearest.way) continue;
      const Vec point = points[i] + step * at;
      if (side.from.z + side.way.z * atSide >= point.z - kBehind)
        nearest = {tail, static_cast<int>(i), way, point};
    }
  }
  return nearest;
}

// What one of the runs loses the other one gets.
void Move(const End& end) {
  const auto& [tail, passed, way, crossing] = end.nearest;
  if (way > kReach) return;
  Points &before = end.before->points, &next = end.next->points;
  const auto lost = end.tails[tail].begin() + 1;
  // With one point p passed, `before` gives up the joint and ends at the crossing instead of p,
  // while `next` runs from the crossing to p and on. The old joint stays in neither.
  if (tail == 0) {
    before.resize(before.size() - passed);
    next.front() = crossing;
    next.insert(next.begin() + 1, std::make_reverse_iterator(lost + passed),
                std::make_reverse_iterator(lost));
  } else {
    next.erase(next.begin(), next.begin() + passed);
    before.back() = crossing;
    before.insert(before.end() - 1, lost, lost + passed);
  }
  before.back() = next.front() = crossing;
}

std::vector<End> ListEnds(std::vector<RasterImage::Seen>& seen) {
  std::vector<End> ends;
  auto add = [&](Run& before, Run& next) {
    // Relies on the order of the enumerators: one run must be visible and the other hidden, in
    // either order. What is hidden under a line does not count.
    const auto [low, high] = std::minmax(before.visibility, next.visibility);
    const bool joins = Length2(before.points.back() - next.points.front()) == 0;
    if (!joins || low != VekHRVVisible || high != VekHRVHidden) return;
    ends.push_back({&before,
                    &next,
                    {MakeTail(before.points.rbegin(), before.points.rend()),
                     MakeTail(next.points.begin(), next.points.end())}});
  };
  for (RasterImage::Seen& ofBody : seen) {
    std::vector<Run>& runs = ofBody.runs;
    for (std::size_t first = 0, end = 0; first < runs.size(); first = end) {
      for (end = first + 1; end < runs.size() && runs[end].line == runs[first].line; ++end)
        add(runs[end - 1], runs[end]);
      if (end > first + 1) add(runs[end - 1], runs[first]);  // of a ring
    }
  }
  return ends;
}

// The ends by the squares of the image that they come near.
class EndsBySquare {
 public:
  // Counts the entries of each square, sums them up to where each square begins, then fills them
  // in: counts of 2, 0 and 3 give 0, 2, 2, 5. The members must stay declared in this order, as the
  // later ones are computed from side_.
  EndsBySquare(const std::vector<End>& ends, int width, int height)
      : ends_(ends),
        side_(std::max(kSmallest, std::max(width, height) / kMostSquares)),
        columns_(width / side_ + 1),
        rows_(height / side_ + 1),
        firsts_(std::size_t(columns_) * rows_ + 1) {
    ForEachEntry([&](int square, int) { ++firsts_[square + 1]; });
    std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
    entries_.resize(firsts_.back());
    std::vector<int> next = firsts_;
    ForEachEntry(
        [&](int square, int end) { entries_[next[square]++] = {ends[end].next->points.front(), end}; });
  }

  // Calls `take(end, crossing)`.
  template <class Take>
  void CrossAll(const Run& line, const Take& take) const {
    for (std::size_t i = 1; i < line.points.size(); ++i) {
      const Side side(line.points[i - 1], line.points[i]);
      // Keeps the steps shorter than half a square: 40 cells among squares of 16 take 6. An end
      // may turn up in several steps, which only repeats its crossing.
      const int steps =
          static_cast<int>(2 * std::max(std::abs(side.way.x), std::abs(side.way.y)) / side_) + 1;
      for (int step = 0; step < steps; ++step) {
        const Vec at = side.from + side.way * ((step + 0.5) / steps);
        const int square = FindRow(at.y) * columns_ + FindColumn(at.x);
        for (int entry = firsts_[square]; entry < firsts_[square + 1]; ++entry) {
          if (!side.ComesNear(entries_[entry].point)) continue;
          const End& end = ends_[entries_[entry].end];
          if (&line == end.before || &line == end.next) continue;
          const Crossing crossing = FindCrossing(end, side);
          if (crossing.way <= kReach) take(entries_[entry].end, crossing);
        }
      }
    }
  }

 private:
  static constexpr int kSmallest = 16, kMostSquares = 512;
  struct Entry {
    Vec point;
    int end;
  };
  template <class Act>
  void ForEachEntry(const Act& act) const {
    // The reach allows for a crossing that far from the end, the half square for CrossAll looking
    // up only the middle of each step.
    const double margin = kReach + side_ / 2.0;
    for (int end = 0; end < static_cast<int>(ends_.size()); ++end) {
      const Vec& at = ends_[end].next->points.front();
      for (int row = FindRow(at.y - margin); row <= FindRow(at.y + margin); ++row)
        for (int column = FindColumn(at.x - margin); column <= FindColumn(at.x + margin); ++column)
          act(row * columns_ + column, end);
    }
  }
  int FindColumn(double x) const { return static_cast<int>(std::clamp(x / side_, 0.0, columns_ - 1.0)); }
  int FindRow(double y) const { return static_cast<int>(std::clamp(y / side_, 0.0, rows_ - 1.0)); }

  const std::vector<End>& ends_;
  const int side_, columns_, rows_;  // the latter two of squares
  std::vector<int> firsts_;          // entry of each square
  std::vector<Entry> entries_;
};

}  // namespace

void MoveEndsToCrossings(std::vector<RasterImage::Seen>& seen, const std::vector<PlacedScene>& bodies,
                         int width, int height) {
  std::vector<End> ends = ListEnds(seen);
  if (ends.empty()) return;
  const EndsBySquare squares(ends, width, height);
  std::vector<std::vector<std::pair<int, Crossing>>> found(seen.size());  // ends with crossings
  ForEach(static_cast<int>(seen.size()), 16, [&](int body) {
    for (const Run& run : seen[body].runs)
      if (run.visibility == VekHRVVisible && bodies[body].scene->lines[run.line].kind != VekHRVTangentEdge)
        squares.CrossAll(run,
                         [&](int end, const Crossing& crossing) { found[body].push_back({end, crossing}); });
  });
  // Goes through the bodies in order and takes only what is strictly nearer, so equal crossings
  // are settled alike on every run.
  for (const auto& ofBody : found)
    for (const auto& [end, crossing] : ofBody)
      if (crossing.way < ends[end].nearest.way) ends[end].nearest = crossing;
  std::for_each(ends.begin(), ends.end(), Move);
}

}  // namespace vek::hlr
