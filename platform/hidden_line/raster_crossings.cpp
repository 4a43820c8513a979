#include "platform/hidden_line/raster_crossings.h"

namespace vek::hlr {

namespace {

using Run = RasterImage::Run;
using Points = std::vector<Vec>;

// In cells.
constexpr double kReach = 6;     // along the line that ends
constexpr double kBeside = 1.5;  // from the line that covers it
constexpr double kBehind = 0.5;  // a line may turn away itself where it ends

// Where a run that is seen meets one that is not.
struct End {
  Run *before, *next;
  Points tails[2];  // of both, as far as the end may move
  // The nearest crossing: on which tail, after how many of its points, and how far along it.
  int tail = 0, passed = 0;
  double way = 1e300;
  Vec crossing = {};
};

// From its end to its middle at most.
template <class Iterator>
Points MakeTail(Iterator point, Iterator end) {
  double length = 0;
  for (Iterator i = point; i + 1 != end; ++i) length += Length2(i[1] - i[0]);
  double reach = std::min(length / 2, kReach);
  Points tail{*point};
  while (reach > 0 && ++point != end) {
    const Vec step = *point - tail.back();
    const double part = Length2(step);
    tail.push_back(part > reach ? tail.back() + step * (reach / part) : *point);
    reach -= part;
  }
  return tail;
}

void Cross(End& end, const Vec& from, const Vec& way) {
  if (std::abs(Cross2(way, end.tails[0].front() - from)) > kBeside * Length2(way)) return;
  for (int tail : {0, 1}) {
    const Points& points = end.tails[tail];
    double length = 0;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
      const Vec step = points[i + 1] - points[i];
      const double turn = Cross2(step, way), at = Cross2(from - points[i], way) / turn,
                   atLine = Cross2(from - points[i], step) / turn, far = length + at * Length2(step);
      length += Length2(step);
      if (turn == 0 || at < 0 || at > 1 || atLine < 0 || atLine > 1 || far >= end.way) continue;
      const Vec crossing = points[i] + step * at;
      if (from.z + way.z * atLine < crossing.z - kBehind) continue;
      end.tail = tail;
      end.passed = static_cast<int>(i);
      end.way = far;
      end.crossing = crossing;
    }
  }
}

// What one of the runs loses the other one gets.
void Move(const End& end) {
  if (end.way > kReach) return;
  Points &before = end.before->points, &next = end.next->points;
  const auto lost = end.tails[end.tail].begin() + 1;
  if (end.tail == 0) {
    before.resize(before.size() - end.passed);
    next.front() = end.crossing;
    next.insert(next.begin() + 1, std::make_reverse_iterator(lost + end.passed),
                std::make_reverse_iterator(lost));
  } else {
    next.erase(next.begin(), next.begin() + end.passed);
    before.back() = end.crossing;
    before.insert(before.end() - 1, lost, lost + end.passed);
  }
  before.back() = next.front() = end.crossing;
}

// All ends, by the squares of the image that they come near.
class Ends {
 public:
  Ends(int width, int height)
      : side_(std::max(kSmallest, std::max(width, height) / kMostSquares)),
        columns_(width / side_ + 1),
        rows_(height / side_ + 1),
        squares_(std::size_t(columns_) * rows_, -1) {}

  bool IsEmpty() const { return ends_.empty(); }
  void Add(Run& before, Run& next) {
    const int number = static_cast<int>(ends_.size());
    ends_.push_back({&before,
                     &next,
                     {MakeTail(before.points.rbegin(), before.points.rend()),
                      MakeTail(next.points.begin(), next.points.end())}});
    const Vec& at = next.points.front();
    const double margin = kReach + side_ / 2.0;
    for (int row = FindRow(at.y - margin); row <= FindRow(at.y + margin); ++row)
      for (int column = FindColumn(at.x - margin); column <= FindColumn(at.x + margin); ++column) {
        int& first = squares_[std::size_t(row) * columns_ + column];
        entries_.push_back({number, std::exchange(first, static_cast<int>(entries_.size()))});
      }
  }

  void CrossAll(const Run& line) {
    for (std::size_t i = 1; i < line.points.size(); ++i) {
      const Vec &from = line.points[i - 1], way = line.points[i] - from;
      const int steps = static_cast<int>(2 * std::max(std::abs(way.x), std::abs(way.y)) / side_) + 1;
      for (int step = 0; step < steps; ++step) {
        const Vec at = from + way * ((step + 0.5) / steps);
        for (int entry = squares_[std::size_t(FindRow(at.y)) * columns_ + FindColumn(at.x)]; entry >= 0;
             entry = entries_[entry].next)
          if (End& end = ends_[entries_[entry].end]; &line != end.before && &line != end.next)
            Cross(end, from, way);
      }
    }
  }
  void MoveAll() const { std::for_each(ends_.begin(), ends_.end(), Move); }

 private:
  static constexpr int kSmallest = 16, kMostSquares = 512;
  struct Entry {
    int end, next;  // of the same square; -1 for none
  };
  int FindColumn(double x) const { return static_cast<int>(std::clamp(x / side_, 0.0, columns_ - 1.0)); }
  int FindRow(double y) const { return static_cast<int>(std::clamp(y / side_, 0.0, rows_ - 1.0)); }

  const int side_, columns_, rows_;  // the latter two of squares
  std::vector<int> squares_;         // of each the first entry
  std::vector<Entry> entries_;
  std::vector<End> ends_;
};

void AddEnds(std::vector<Run>& runs, Ends& ends) {
  auto add = [&](Run& before, Run& next) {
    const auto [low, high] = std::minmax(before.visibility, next.visibility);
    const bool joins = Length2(before.points.back() - next.points.front()) == 0;
    if (joins && low == VekHRVVisible && high == VekHRVHidden) ends.Add(before, next);
  };
  for (std::size_t first = 0, end = 0; first < runs.size(); first = end) {
    for (end = first + 1; end < runs.size() && runs[end].line == runs[first].line; ++end)
      add(runs[end - 1], runs[end]);
    if (end > first + 1) add(runs[end - 1], runs[first]);  // of a ring
  }
}

}  // namespace

void MoveEndsToCrossings(std::vector<RasterImage::Seen>& seen, const std::vector<PlacedScene>& bodies,
                         int width, int height) {
  Ends ends(width, height);
  for (RasterImage::Seen& ofBody : seen) AddEnds(ofBody.runs, ends);
  if (ends.IsEmpty()) return;
  for (std::size_t i = 0; i < seen.size(); ++i)
    for (const Run& run : seen[i].runs)
      if (run.visibility == VekHRVVisible && bodies[i].scene->lines[run.line].kind != VekHRVTangentEdge)
        ends.CrossAll(run);
  ends.MoveAll();
}

}  // namespace vek::hlr
