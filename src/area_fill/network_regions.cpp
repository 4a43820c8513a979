#include "area_fill/network_regions.h"

#include <numeric>

#include "area_fill/by_vertex.h"

using vek::hlr::Box;
using vek::hlr::BoxTree;
using Vertex = LineNetwork::Vertex;

// ---- Walks ----

Walks Walks::AreaBuildDisconnectedLoops(const LineNetwork& network, const std::vector<char>& isWalked) {
  Walks walks(network);
  walks.LinkWays(isWalked);
  walks.Number();
  return walks;
}

// After a way one turns as far to the left as possible: into the next one, clockwise from where one came.
void Walks::LinkWays(const std::vector<char>& isWalked) {
  const auto& vertices = network_.vertices;
  ByVertex leaving(vertices.size(), next_.size(), [&](const auto& add) {
    for (int way = 0; way < static_cast<int>(next_.size()); ++way)
      if (isWalked[EdgeOf(way)]) add(GetStart(way), way);
  });
  auto leadsUp = [&](int way) {
    const Vertex &from = vertices[GetStart(way)], &to = vertices[GetStart(Back(way))];
    return to.y > from.y || (to.y == from.y && to.x > from.x);
  };
  auto comesFirst = [&](int a, int b) {
    if (leadsUp(a) != leadsUp(b)) return leadsUp(a);
    return FindSide(vertices[GetStart(a)], vertices[GetStart(Back(a))], vertices[GetStart(Back(b))]) > 0;
  };
  for (std::size_t vertex = 0; vertex < vertices.size(); ++vertex) {
    const std::span<int> around = leaving[vertex];
    if (around.size() > 2) std::sort(around.begin(), around.end(), comesFirst);
    for (std::size_t i = 0; i < around.size(); ++i)
      next_[Back(around[i])] = around[i ? i - 1 : around.size() - 1];
  }
}

void Walks::Number() {
  for (int way = 0; way < static_cast<int>(next_.size()); ++way) {
    if (next_[way] < 0 || walkOf_[way] >= 0) continue;
    const int walk = Count();
    first_.push_back(way);
    ForEachWay(walk, [&](int at) { walkOf_[at] = walk; });
    isOutline_.push_back(AreaComputeLoopOrientation(walk) > 0);
  }
}

// 1 counter-clockwise, -1 clockwise, 0 there and back.
int Walks::AreaComputeLoopOrientation(int walk) const {
  Wide area = 0;
  ForEachWay(walk, [&](int at) {
    area += FindSwept(network_.vertices[GetStart(at)], network_.vertices[GetStart(Back(at))]);
  });
  return (area > 0) - (area < 0);
}

namespace {

// Without lines that bound nothing: both their sides lie in one region.
std::vector<char> AreaCleanNeedle(const LineNetwork& network) {
  std::vector<char> isBorder(network.edges.size(), 1);
  const Walks all = Walks::AreaBuildDisconnectedLoops(network, isBorder);
  for (int edge = 0; edge < static_cast<int>(isBorder.size()); ++edge)
    isBorder[edge] = all.GetWalk(2 * edge) != all.GetWalk(2 * edge + 1);
  return isBorder;
}

// ---- What lies in what ----

// Finds the line that comes next above a point.
class LinesAbove {
 public:
  LinesAbove(const LineNetwork& network, const std::vector<char>& isBorder) : network_(network) {
    std::vector<Box> boxes;
    for (int edge = 0; edge < static_cast<int>(network.edges.size()); ++edge) {
      const Vertex &left = Left(edge), &right = Right(edge);
      if (!isBorder[edge] || left.x == right.x) continue;
      boxes.push_back(MakeBox(left.x, left.y, right.x, right.y));
      edges_.push_back(edge);
    }
    tree_ = BoxTree(boxes);
  }

  // The way along the line that has the point on its left; -1 when there is none. A line counts where it
  // begins, not where it ends.
  int AreaTestInternalLoopFace(const Vertex& point) const {
    int nearest = -1;
    double limit = 1e300;
    tree_.Search(
        [&](const Box& box) {
          return box.low.x <= point.x && box.high.x >= point.x && box.high.y >= point.y && box.low.y <= limit;
        },
        [&](int index) {
          const int edge = edges_[index];
          const Vertex &left = Left(edge), &right = Right(edge);
          if (right.x == point.x || FindSide(left, right, point) >= 0) return false;
          if (nearest >= 0 && !IsLower(edge, nearest)) return false;
          nearest = edge;
          limit =
              left.y + static_cast<double>(right.y - left.y) * (point.x - left.x) / (right.x - left.x) + 1;
          return false;
        });
    return nearest < 0 ? -1 : 2 * nearest + 1;
  }

 private:
  // Vertices come from left to right.
  const Vertex& Left(int edge) const { return network_.vertices[network_.edges[edge].from]; }
  const Vertex& Right(int edge) const { return network_.vertices[network_.edges[edge].to]; }
  // Of two lines above one point, which do not cross.
  bool IsLower(int a, int b) const {
    if (Left(a).x < Left(b).x) return !IsLower(b, a);
    const std::int64_t side = FindSide(Left(b), Right(b), Left(a));
    return side < 0 || (side == 0 && FindSide(Left(b), Right(b), Right(a)) < 0);
  }

  const LineNetwork& network_;
  std::vector<int> edges_;
  BoxTree tree_;
};

// The region on the left of each way; -1 along edges that are no borders.
std::vector<int> AreaBuildFinalTopology(const LineNetwork& network, const std::vector<char>& isBorder) {
  const Walks walks = Walks::AreaBuildDisconnectedLoops(network, isBorder);
  std::vector<int> regionOfWalk(walks.Count(), -1);
  std::vector<std::pair<int, int>> islands;  // by their highest vertex
  int count = NetworkRegions::kOutside;
  for (int walk = 0; walk < walks.Count(); ++walk) {
    if (walks.IsOutline(walk)) {
      regionOfWalk[walk] = ++count;
      continue;
    }
    int top = walks.GetStart(walks.GetFirstWay(walk));
    walks.ForEachWay(walk, [&](int way) {
      if (network.vertices[walks.GetStart(way)].y > network.vertices[top].y) top = walks.GetStart(way);
    });
    islands.emplace_back(top, walk);
  }
  // What is above an island reaches higher than it does, so its own place is known already.
  std::stable_sort(islands.begin(), islands.end(), [&](const auto& a, const auto& b) {
    return network.vertices[a.first].y > network.vertices[b.first].y;
  });
  const LinesAbove lines(network, isBorder);
  for (const auto& [top, walk] : islands) {
    const int above = lines.AreaTestInternalLoopFace(network.vertices[top]);
    regionOfWalk[walk] = above < 0 ? NetworkRegions::kOutside : regionOfWalk[walks.GetWalk(above)];
  }
  std::vector<int> regions(2 * network.edges.size(), -1);
  for (int way = 0; way < static_cast<int>(regions.size()); ++way)
    if (const int walk = walks.GetWalk(way); walk >= 0) regions[way] = regionOfWalk[walk];
  return regions;
}

}  // namespace

// ---- Regions thinner than the tolerance ----

NetworkRegions::NetworkRegions(const LineNetwork& network, double tolerance, const AreaTraces& traces)
    : network_(network), tolerance_(tolerance / network.cell) {
  traces.Enter("AreaBuildFinalTopology");
  regions_ = AreaBuildFinalTopology(network, AreaCleanNeedle(network));
  traces.Leave("AreaBuildFinalTopology");
  int last = kOutside;
  for (int region : regions_) last = std::max(last, region);
  joined_.resize(last + 1);
  std::iota(joined_.begin(), joined_.end(), 0);
  wasThin_.resize(joined_.size(), 0);
  traces.Enter("AreaCleanDegenerateLoops");
  while (AreaCleanDegenerateLoops()) {
  }
  traces.Leave("AreaCleanDegenerateLoops");
}

int NetworkRegions::GetRegion(int way) const {
  int region = regions_[way];
  while (region >= 0 && joined_[region] != region) region = joined_[region];
  return region;
}

// Whether each region is a strip thinner than the tolerance: by its area, for so much border.
std::vector<char> NetworkRegions::AreaComputeAreaBetweenEdges(const std::vector<int>& now) const {
  std::vector<Wide> doubleArea(joined_.size());
  std::vector<double> perimeter(joined_.size());
  for (int way = 0; way < static_cast<int>(now.size()); ++way) {
    if (now[way] == now[Back(way)]) continue;
    doubleArea[now[way]] += FindSwept(StartOf(way), StartOf(Back(way)));
    perimeter[now[way]] += StepOf(way).Norm();
  }
  std::vector<char> isThin(joined_.size());
  for (std::size_t region = kOutside + 1; region < isThin.size(); ++region)
    isThin[region] = static_cast<double>(doubleArea[region]) < tolerance_ * perimeter[region];
  return isThin;
}

// The borders on both sides of a strip become one. Beside one that was joined itself it waits for the next
// round: else many strips that lie side by side would all end up in what is next to the first one.
void NetworkRegions::AreaSnapEdges(const Neighbour& longest) {
  if (joined_[longest.other] != longest.other) return;
  wasThin_[longest.thin] = 1;
  joined_[longest.thin] = longest.other;
}

// One round: what several thin regions make together may be thin as well, or not any more.
bool NetworkRegions::AreaCleanDegenerateLoops() {
  std::vector<int> now(regions_.size());
  for (int way = 0; way < static_cast<int>(now.size()); ++way) now[way] = GetRegion(way);
  const std::vector<char> isThin = AreaComputeAreaBetweenEdges(now);
  std::vector<Neighbour> neighbours;
  for (int way = 0; way < static_cast<int>(now.size()); ++way)
    if (now[way] != now[Back(way)] && isThin[now[way]])
      neighbours.push_back({now[way], now[Back(way)], StepOf(way).Norm()});
  std::stable_sort(neighbours.begin(), neighbours.end(), [](const Neighbour& a, const Neighbour& b) {
    return std::tie(a.thin, a.other) < std::tie(b.thin, b.other);
  });
  for (auto begin = neighbours.begin(), end = begin; begin != neighbours.end(); begin = end) {
    Neighbour longest{begin->thin, -1, -1};
    while (end != neighbours.end() && end->thin == begin->thin) {
      Neighbour sum = *end;
      while (++end != neighbours.end() && end->thin == sum.thin && end->other == sum.other)
        sum.length += end->length;
      if (sum.length > longest.length) longest = sum;
    }
    AreaSnapEdges(longest);
  }
  // Short ways to the end, for the next round.
  for (int& region : joined_)
    while (joined_[region] != region) region = joined_[region];
  return !neighbours.empty();
}

bool NetworkRegions::AreaSimplifyFaces(const std::vector<int>& kinds) {
  bool hasJoined = false;
  for (int way = 0; way < static_cast<int>(regions_.size()); way += 2) {
    const int left = GetRegion(way), right = GetRegion(Back(way));
    if (left == right || left <= kOutside || right <= kOutside || kinds[left] != kinds[right]) continue;
    joined_[std::max(left, right)] = std::min(left, right);
    hasJoined = true;
  }
  for (int& region : joined_)
    while (joined_[region] != region) region = joined_[region];
  return hasJoined;
}

// From one way to the other, in radians.
double NetworkRegions::AreaEvalAngleOnExtremity(int way, int other) const {
  const VekMathVector2D a = StepOf(way), b = StepOf(other);
  return std::atan2(a ^ b, a * b);
}

// Lines that only end at a thin region do not.
bool NetworkRegions::RunAlong(int way, int other) const {
  constexpr double kCosine = 0.7;
  return std::abs(std::cos(AreaEvalAngleOnExtremity(way, other))) > kCosine;
}

std::vector<NetworkRegions::LabelledWay> NetworkRegions::FindLabelsAcross() const {
  std::vector<std::pair<int, int>> borders;  // region and way
  for (int way = 0; way < static_cast<int>(regions_.size()); ++way)
    if (regions_[way] >= 0 && wasThin_[regions_[way]]) borders.emplace_back(regions_[way], way);
  std::sort(borders.begin(), borders.end());
  std::vector<LabelledWay> found;
  for (std::size_t begin = 0, end = 0; begin < borders.size(); begin = end) {
    std::vector<Box> boxes;
    for (; end < borders.size() && borders[end].first == borders[begin].first; ++end) {
      const Vertex &from = StartOf(borders[end].second), &to = StartOf(Back(borders[end].second));
      boxes.push_back(MakeBox(from.x, from.y, to.x, to.y));
    }
    const BoxTree tree(boxes);
    for (std::size_t i = 0; i < boxes.size(); ++i) {
      const int way = borders[begin + i].second;
      const Box around = boxes[i].Grown(tolerance_);
      tree.Search([&](const Box& box) { return box.Meets(around); },
                  [&](int index) {
                    const int across = borders[begin + index].second;
                    if (RunAlong(way, across))
                      for (int label : network_.GetLabels(EdgeOf(across)))
                        found.push_back({Back(way), label});
                    return false;
                  });
    }
  }
  return found;
}
