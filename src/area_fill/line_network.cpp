// Snap rounding: every end and every crossing takes the cell of the grid in which it lies, and every line is
// led through the middles of all taken cells that it passes. What comes out crosses nowhere, and no rounding
// can change on which side of a line a point lies.
#include "area_fill/line_network.h"

#include <limits>
#include <optional>

#include "platform/math/polygons.h"

namespace {

using vek::hlr::Box;
using vek::hlr::BoxTree;
using Vertex = LineNetwork::Vertex;

constexpr std::int64_t kUnlabelled = std::numeric_limits<std::int64_t>::min();

struct Stroke {
  VekMathPoint2D from, to;
  std::int64_t label;
};

// ---- Loose ends ----

// Where a stroke is cut.
struct Cut {
  int stroke;
  double at;  // from 0 to 1
  VekMathPoint2D point;
};

// Leaves no dead ends: joins every end of a line with all lines that come close to it.
class AreaGraphCleaner {
 public:
  AreaGraphCleaner(const std::vector<PlanarLine>& lines, double tolerance);
  std::vector<Stroke> Clean();

 private:
  struct Neighbour {
    int line;
    double distance;
    Cut cut;
  };

  void JoinEnd(const VekMathPoint2D& end, int firstOwn, int lastOwn);
  std::vector<Neighbour> FindNeighbours(const VekMathPoint2D& end, int firstOwn, int lastOwn) const;

  double tolerance_;
  std::vector<Stroke> strokes_;
  std::vector<int> lineOf_;
  std::vector<int> firstStroke_;  // of each line, and one more
  std::vector<char> isClosed_;
  BoxTree tree_;
  std::vector<Cut> cuts_;
  std::vector<Stroke> links_;
};

bool IsFinite(const VekMathPoint2D& point) {
  return std::abs(point.GetX()) < VekMathInfinite && std::abs(point.GetY()) < VekMathInfinite;
}

AreaGraphCleaner::AreaGraphCleaner(const std::vector<PlanarLine>& lines, double tolerance)
    : tolerance_(tolerance) {
  constexpr double kStraight = 1e-3;  // of the tolerance
  std::size_t count = 0;
  for (const PlanarLine& line : lines) count += line.points.size();
  strokes_.reserve(count);
  lineOf_.reserve(count);
  for (const PlanarLine& line : lines) {
    firstStroke_.push_back(static_cast<int>(strokes_.size()));
    isClosed_.push_back(line.isClosed);
    std::vector<VekMathPoint2D> points;
    std::copy_if(line.points.begin(), line.points.end(), std::back_inserter(points), IsFinite);
    if (line.isClosed && !points.empty()) points.push_back(points.front());
    points = FindBends(points, kStraight * tolerance);
    for (std::size_t i = 1; i < points.size(); ++i) {
      strokes_.push_back({points[i - 1], points[i], line.label});
      lineOf_.push_back(static_cast<int>(isClosed_.size()) - 1);
    }
  }
  firstStroke_.push_back(static_cast<int>(strokes_.size()));
  if (std::all_of(isClosed_.begin(), isClosed_.end(), [](char isClosed) { return isClosed; })) return;
  std::vector<Box> boxes;
  for (const Stroke& stroke : strokes_) boxes.push_back(MakeBox(stroke.from, stroke.to));
  tree_ = BoxTree(boxes);
}

// The nearest place on the stroke; its ends are taken as they are.
Cut AreaProjectPointOnEdge(const VekMathPoint2D& point, const Stroke& stroke, int number) {
  const double at = VekFindNearestShare(point, stroke.from, stroke.to);
  return {number, at, at == 1 ? stroke.to : stroke.from + (stroke.to - stroke.from) * at};
}

std::vector<AreaGraphCleaner::Neighbour> AreaGraphCleaner::FindNeighbours(const VekMathPoint2D& end,
                                                                          int firstOwn, int lastOwn) const {
  std::vector<Neighbour> found;
  const Box around = MakeBox(end, end).Grown(tolerance_);
  tree_.Search([&](const Box& box) { return box.Meets(around); },
               [&](int index) {
                 if (index >= firstOwn && index <= lastOwn) return false;
                 const Cut cut = AreaProjectPointOnEdge(end, strokes_[index], index);
                 const double distance = end.DistanceTo(cut.point);
                 if (distance <= tolerance_) found.push_back({lineOf_[index], distance, cut});
                 return false;
               });
  std::sort(found.begin(), found.end(), [](const Neighbour& a, const Neighbour& b) {
    return std::tie(a.line, a.distance, a.cut.stroke) < std::tie(b.line, b.distance, b.cut.stroke);
  });
  return found;
}

void AreaGraphCleaner::JoinEnd(const VekMathPoint2D& end, int firstOwn, int lastOwn) {
  int last = -1;
  for (const Neighbour& neighbour : FindNeighbours(end, firstOwn, lastOwn)) {
    if (neighbour.line == last) continue;  // the nearest place of each line comes first
    last = neighbour.line;
    // Also a line that holds the end needs a point there: else the grid could part the two.
    if (neighbour.cut.at > 0 && neighbour.cut.at < 1) cuts_.push_back(neighbour.cut);
    links_.push_back({end, neighbour.cut.point, kUnlabelled});
  }
}

// Answers the part before the vertex; the edge keeps the other one.
Stroke AreaSplitEdgeOnVertex(Stroke& edge, const VekMathPoint2D& vertex) {
  const Stroke before{edge.from, vertex, edge.label};
  edge.from = vertex;
  return before;
}

std::vector<Stroke> AreaGraphCleaner::Clean() {
  for (std::size_t line = 0; line + 1 < firstStroke_.size(); ++line) {
    const int first = firstStroke_[line], last = firstStroke_[line + 1] - 1;
    if (isClosed_[line] || first > last) continue;
    // The strokes that begin near an end belong to it; where the line comes back, it is a neighbour as
    // others.
    const VekMathPoint2D start = strokes_[first].from, end = strokes_[last].to;
    int leaves = first, arrives = last;
    while (leaves < last && strokes_[leaves].to.DistanceTo(start) <= tolerance_) ++leaves;
    while (arrives > first && strokes_[arrives].from.DistanceTo(end) <= tolerance_) --arrives;
    JoinEnd(start, first, leaves);
    JoinEnd(end, arrives, last);
  }

  std::sort(cuts_.begin(), cuts_.end(),
            [](const Cut& a, const Cut& b) { return std::tie(a.stroke, a.at) < std::tie(b.stroke, b.at); });
  if (cuts_.empty() && links_.empty()) return std::move(strokes_);
  std::vector<Stroke> joined = std::move(links_);
  auto cut = cuts_.begin();
  for (int i = 0; i < static_cast<int>(strokes_.size()); ++i) {
    for (; cut != cuts_.end() && cut->stroke == i; ++cut)
      joined.push_back(AreaSplitEdgeOnVertex(strokes_[i], cut->point));
    joined.push_back(strokes_[i]);
  }
  return joined;
}

// ---- The grid ----

class Grid {
 public:
  Grid(const std::vector<Stroke>& strokes, double tolerance) {
    Box box;
    for (const Stroke& stroke : strokes) box.Add(MakeBox(stroke.from, stroke.to));
    if (box.IsEmpty()) return;
    constexpr double kMostCells = 1 << 28;  // products of distances must fit 64 bits
    const double size = std::max(box.high.x - box.low.x, box.high.y - box.low.y);
    cell_ = std::max({tolerance / kCellsInTolerance, size / kMostCells, std::numeric_limits<double>::min()});
    origin_ = {box.Middle().x, box.Middle().y};
  }

  double GetCell() const { return cell_; }
  Vertex Take(const VekMathPoint2D& point) const {
    auto round = [&](double distance) { return static_cast<int>(std::floor(distance / cell_ + 0.5)); };
    return {round(point.GetX() - origin_.GetX()), round(point.GetY() - origin_.GetY()), point};
  }
  VekMathPoint2D GetMiddle(const Vertex& vertex) const {
    return origin_ + VekMathVector2D(vertex.x, vertex.y) * cell_;
  }

 private:
  double cell_ = 1;
  VekMathPoint2D origin_;
};

struct Segment {
  Vertex from, to;
  std::int64_t label;
};

// A long slanting segment has a large box that nearly everything meets: the index knows it by its pieces.
class SegmentIndex {
 public:
  explicit SegmentIndex(const std::vector<Segment>& segments) {
    auto slant = [](const Segment& s) {
      return static_cast<double>(std::min(std::abs(s.to.x - s.from.x), std::abs(s.to.y - s.from.y)));
    };
    double sum = 0;
    for (const Segment& segment : segments) sum += slant(segment);
    const double largest = 1 + 4 * sum / std::max<std::size_t>(segments.size(), 1);
    std::vector<Box> boxes;
    boxes.reserve(segments.size());
    owners_.reserve(segments.size());
    for (int i = 0; i < static_cast<int>(segments.size()); ++i) {
      const Segment& segment = segments[i];
      const int pieces = 1 + static_cast<int>(slant(segment) / largest);
      auto place = [&](int piece) {
        const double at = static_cast<double>(piece) / pieces;
        return vek::hlr::Vec{segment.from.x + at * (segment.to.x - segment.from.x),
                             segment.from.y + at * (segment.to.y - segment.from.y), 0};
      };
      for (int piece = 0; piece < pieces; ++piece) {
        Box box;
        box.Add(place(piece));
        box.Add(place(piece + 1));
        boxes.push_back(box.Grown(1));
        owners_.push_back(i);
      }
    }
    tree_ = BoxTree(boxes);
  }

  // Calls `visit(segment, item)` for the boxes that a segment comes near, more than once for some.
  template <class Visit>
  void Search(const BoxTree& items, const Visit& visit) const {
    tree_.Join(items, [&](int piece, int item) { visit(owners_[piece], item); });
  }
  // Pairs of segments that come near each other, the smaller index first.
  template <class Visit>
  void SearchPairs(const Visit& visit) const {
    Search(tree_, [&](int segment, int piece) {
      const auto [first, second] = std::minmax(segment, owners_[piece]);
      if (first != second) visit(first, second);
    });
  }

 private:
  std::vector<int> owners_;
  BoxTree tree_;
};

// ---- Crossings ----

int RoundQuotient(Wide numerator, Wide denominator) {  // the denominator is above 0
  const Wide doubled = 2 * numerator + denominator, divisor = 2 * denominator;
  Wide quotient = doubled / divisor;
  if (doubled % divisor < 0) --quotient;
  return static_cast<int>(quotient);
}

// The cell in which the inner points of two segments cross. Where an end lies on the other segment, its cell
// is taken anyway.
std::optional<Vertex> AreaIntersectEdges(const Segment& a, const Segment& b) {
  const std::int64_t fromA = FindSide(b.from, b.to, a.from), toA = FindSide(b.from, b.to, a.to);
  const std::int64_t fromB = FindSide(a.from, a.to, b.from), toB = FindSide(a.from, a.to, b.to);
  const bool crosses = (fromA < 0) != (toA < 0) && (fromB < 0) != (toB < 0) && fromA && toA && fromB && toB;
  if (!crosses) return std::nullopt;
  const Wide part = fromA < 0 ? -fromA : fromA, whole = part + (toA < 0 ? -toA : toA);
  return Vertex{a.from.x + RoundQuotient(part * (a.to.x - a.from.x), whole),
                a.from.y + RoundQuotient(part * (a.to.y - a.from.y), whole),
                {}};
}

// As the given lines cross, not as the grid moved them, unless they run nearly side by side.
VekMathPoint2D AreaInsertIntersectionPoint(const Segment& a, const Segment& b, const Vertex& cell,
                                           const Grid& grid) {
  const VekMathVector2D alongA = a.to.place - a.from.place, alongB = b.to.place - b.from.place;
  const VekMathPoint2D middle = grid.GetMiddle(cell);
  const double at = ((b.from.place - a.from.place) ^ alongB) / (alongA ^ alongB);
  const VekMathPoint2D crossing = a.from.place + alongA * at;
  return crossing.DistanceTo(middle) <= 2 * grid.GetCell() ? crossing : middle;
}

// What lies in one cell is one vertex.
bool AreaTestMergeVertices(const Vertex& a, const Vertex& b) {
  return a.x == b.x && a.y == b.y;
}

std::vector<Vertex> FindVertices(const std::vector<Segment>& segments, const SegmentIndex& index,
                                 const Grid& grid) {
  struct Taken {
    Vertex vertex;
    int isCrossing;
    auto GetRank() const {
      return std::tuple(vertex.x, vertex.y, isCrossing, vertex.place.GetX(), vertex.place.GetY());
    }
  };
  std::vector<Taken> taken;
  taken.reserve(2 * segments.size());
  for (const Segment& segment : segments) {
    taken.push_back({segment.from, 0});
    taken.push_back({segment.to, 0});
  }
  index.SearchPairs([&](int a, int b) {
    if (auto cell = AreaIntersectEdges(segments[a], segments[b])) {
      cell->place = AreaInsertIntersectionPoint(segments[a], segments[b], *cell, grid);
      taken.push_back({*cell, 1});
    }
  });
  std::sort(taken.begin(), taken.end(),
            [](const Taken& a, const Taken& b) { return a.GetRank() < b.GetRank(); });
  std::vector<Vertex> vertices;
  for (const Taken& one : taken)
    if (vertices.empty() || !AreaTestMergeVertices(vertices.back(), one.vertex))
      vertices.push_back(one.vertex);
  return vertices;
}

// ---- Through the taken cells ----

// A place along a segment, as a fraction. The lower and left sides of a cell belong to it, the others do not.
struct Limit {
  std::int64_t numerator, denominator;  // the latter above 0
  bool isOpen;

  // Whether something lies between this lower limit and an upper one.
  bool LeavesRoom(const Limit& upper) const {
    const std::int64_t low = numerator * upper.denominator, high = upper.numerator * denominator;
    return low < high || (low == high && !isOpen && !upper.isOpen);
  }
};

// Where the way from `from` on by `step` lies in a cell, along one axis. False when nowhere.
bool FindLimits(int from, int step, int cell, Limit& low, Limit& high) {
  const std::int64_t toStart = 2 * std::int64_t{cell - from} - 1, toEnd = toStart + 2,
                     doubled = 2 * std::int64_t{step};
  if (step > 0) {
    low = {toStart, doubled, false};
    high = {toEnd, doubled, true};
  } else if (step < 0) {
    low = {-toEnd, -doubled, true};
    high = {-toStart, -doubled, false};
  }
  return step != 0 || from == cell;
}

bool PassesCell(const Segment& segment, const Vertex& cell) {
  constexpr Limit kStart{0, 1, false}, kEnd{1, 1, false};
  Limit lowX = kStart, lowY = kStart, highX = kEnd, highY = kEnd;
  if (!FindLimits(segment.from.x, segment.to.x - segment.from.x, cell.x, lowX, highX) ||
      !FindLimits(segment.from.y, segment.to.y - segment.from.y, cell.y, lowY, highY))
    return false;
  for (const Limit& low : {kStart, lowX, lowY})
    for (const Limit& high : {kEnd, highX, highY})
      if (!low.LeavesRoom(high)) return false;
  return true;
}

// One stretch of a line between two taken cells.
struct Stretch {
  int from, to;
  std::int64_t label;
  auto operator<=>(const Stretch&) const = default;
};

// Leads every segment through all vertices on its way.
std::vector<Stretch> AreaCreateFullVertices(const std::vector<Segment>& segments, const SegmentIndex& index,
                                            const std::vector<Vertex>& vertices) {
  struct Stop {
    int segment;
    std::int64_t along;
    int vertex;
    auto operator<=>(const Stop&) const = default;
  };
  std::vector<Box> cells;
  cells.reserve(vertices.size());
  for (const Vertex& cell : vertices) cells.push_back(MakeBox(cell.x, cell.y, cell.x, cell.y));
  std::vector<Stop> stops;
  stops.reserve(2 * segments.size());
  index.Search(BoxTree(cells), [&](int s, int v) {
    const Segment& segment = segments[s];
    const Vertex& cell = vertices[v];
    if (!PassesCell(segment, cell)) return;
    const std::int64_t stepX = segment.to.x - segment.from.x, stepY = segment.to.y - segment.from.y;
    stops.push_back({s, stepX * (cell.x - segment.from.x) + stepY * (cell.y - segment.from.y), v});
  });
  std::sort(stops.begin(), stops.end());
  std::vector<Stretch> stretches;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    const Stop &a = stops[i - 1], &b = stops[i];
    if (a.segment == b.segment && a.vertex != b.vertex)
      stretches.push_back(
          {std::min(a.vertex, b.vertex), std::max(a.vertex, b.vertex), segments[a.segment].label});
  }
  std::sort(stretches.begin(), stretches.end());
  stretches.erase(std::unique(stretches.begin(), stretches.end()), stretches.end());
  return stretches;
}

// Neighbours share their borders: many lines come twice.
void AreaMergeEdges(std::vector<Segment>& segments) {
  auto cells = [](const Segment& s) { return std::tuple(s.from.x, s.from.y, s.to.x, s.to.y, s.label); };
  auto places = [](const Segment& s) {
    return std::tuple(s.from.place.GetX(), s.from.place.GetY(), s.to.place.GetX(), s.to.place.GetY());
  };
  for (Segment& segment : segments)
    if (std::tie(segment.to.x, segment.to.y) < std::tie(segment.from.x, segment.from.y))
      std::swap(segment.from, segment.to);
  std::sort(segments.begin(), segments.end(), [&](const Segment& a, const Segment& b) {
    const auto order = cells(a) <=> cells(b);
    return order == 0 ? places(a) < places(b) : order < 0;
  });
  segments.erase(std::unique(segments.begin(), segments.end(),
                             [&](const Segment& a, const Segment& b) { return cells(a) == cells(b); }),
                 segments.end());
}

// Lines that run over each other between two vertices are one edge.
bool AreaTestMergeEdges(const LineNetwork::Edge& edge, const Stretch& stretch) {
  return edge.from == stretch.from && edge.to == stretch.to;
}

}  // namespace

// Faces seen from the side, and edges that cross many triangles, have long rows of points that bend nothing.
std::vector<VekMathPoint2D> FindBends(const std::vector<VekMathPoint2D>& points, double limit) {
  std::vector<VekMathPoint2D> bends;
  bends.reserve(points.size());
  double bend = 0;  // of all that went since the last point
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (i > 0 && i + 1 < points.size()) {
      const VekMathVector2D before = points[i] - bends.back(), behind = points[i + 1] - points[i];
      const VekMathVector2D chord = points[i + 1] - bends.back();
      const double length = chord.Norm();
      bend += length > 0 ? std::abs(before ^ chord) / length : 0;
      if (before * chord >= 0 && behind * chord >= 0 && length > 0 && bend < limit) continue;
    }
    bends.push_back(points[i]);
    bend = 0;
  }
  return bends;
}

LineNetwork AreaDisconnectAllFaces(const std::vector<PlanarLine>& lines, double tolerance,
                                   const AreaTraces& traces) {
  traces.Enter("AreaDisconnectAllFaces");
  const std::vector<Stroke> strokes = AreaGraphCleaner(lines, tolerance).Clean();
  const Grid grid(strokes, tolerance);
  std::vector<Segment> segments;
  segments.reserve(strokes.size());
  for (const Stroke& stroke : strokes) {
    const Segment segment{grid.Take(stroke.from), grid.Take(stroke.to), stroke.label};
    if (!AreaTestMergeVertices(segment.from, segment.to)) segments.push_back(segment);
  }
  AreaMergeEdges(segments);
  const SegmentIndex index(segments);

  LineNetwork network;
  network.cell = grid.GetCell();
  network.vertices = FindVertices(segments, index, grid);
  for (const Stretch& stretch : AreaCreateFullVertices(segments, index, network.vertices)) {
    if (network.edges.empty() || !AreaTestMergeEdges(network.edges.back(), stretch))
      network.edges.push_back({stretch.from, stretch.to, static_cast<int>(network.labels.size())});
    if (stretch.label != kUnlabelled) network.labels.push_back(static_cast<int>(stretch.label));
  }
  AreaTraces::Print(traces.checks > 0, " CHECK vertices ", network.vertices.size(), " edges ",
                    network.edges.size());
  traces.Leave("AreaDisconnectAllFaces");
  return network;
}
