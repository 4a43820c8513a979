// The regions between the lines of a network.
//
// An edge can be walked both ways: way 2 * edge leads on, way 2 * edge + 1 leads back. Each has one region on
// its left.
#pragma once

#include "area_fill/line_network.h"

inline int EdgeOf(int way) {
  return way / 2;
}
inline int Back(int way) {
  return way ^ 1;
}

// Closed walks along some of the edges, each with what it goes around on its left.
class Walks {
 public:
  static Walks AreaBuildDisconnectedLoops(const LineNetwork& network, const std::vector<char>& isWalked);

  int GetStart(int way) const {
    const LineNetwork::Edge& edge = network_.edges[EdgeOf(way)];
    return way % 2 ? edge.to : edge.from;
  }
  int Count() const { return static_cast<int>(first_.size()); }
  // -1 for an edge that is not walked.
  int GetWalk(int way) const { return walkOf_[way]; }
  // Around a region, or else around a hole.
  bool IsOutline(int walk) const { return isOutline_[walk]; }
  int GetFirstWay(int walk) const { return first_[walk]; }
  // The leftmost one that leaves where the way ends.
  int AreaGetNextEdge(int way) const { return next_[way]; }
  template <class Visit>
  void ForEachWay(int walk, const Visit& visit) const {
    int way = first_[walk];
    do visit(way);
    while ((way = AreaGetNextEdge(way)) != first_[walk]);
  }

 private:
  explicit Walks(const LineNetwork& network)
      : network_(network), next_(2 * network.edges.size(), -1), walkOf_(next_.size(), -1) {}
  void LinkWays(const std::vector<char>& isWalked);
  void Number();
  int AreaComputeLoopOrientation(int walk) const;

  const LineNetwork& network_;
  std::vector<int> next_, walkOf_, first_;
  std::vector<char> isOutline_;
};

class NetworkRegions {
 public:
  static constexpr int kOutside = 0;  // the endless one

  // Each region thinner than the tolerance goes to the neighbour with which it has the longest border.
  NetworkRegions(const LineNetwork& network, double tolerance, const AreaTraces& traces);

  int Count() const { return static_cast<int>(joined_.size()); }
  // On the left of a way; -1 along lines that bound nothing.
  int GetRegion(int way) const;

  // Neighbours of one kind become one region. The endless one stays alone. Whether there were any.
  bool AreaSimplifyFaces(const std::vector<int>& kinds);

  struct LabelledWay {
    int way, label;
  };
  // Lines on one side of a region that was too thin run along what lies on its other side, and count there
  // too.
  std::vector<LabelledWay> FindLabelsAcross() const;

 private:
  const LineNetwork::Vertex& StartOf(int way) const {
    const LineNetwork::Edge& edge = network_.edges[EdgeOf(way)];
    return network_.vertices[way % 2 ? edge.to : edge.from];
  }
  VekMathVector2D StepOf(int way) const {
    const LineNetwork::Vertex &from = StartOf(way), &to = StartOf(Back(way));
    return VekMathVector2D(to.x - from.x, to.y - from.y);
  }
  struct Neighbour {
    int thin, other;
    double length;
  };
  bool AreaCleanDegenerateLoops();
  std::vector<char> AreaComputeAreaBetweenEdges(const std::vector<int>& now) const;
  void AreaSnapEdges(const Neighbour& longest);
  double AreaEvalAngleOnExtremity(int way, int other) const;
  bool RunAlong(int way, int other) const;

  const LineNetwork& network_;
  const double tolerance_;    // in cells
  std::vector<int> regions_;  // of the ways, before any was joined
  std::vector<int> joined_;   // to which region each went
  std::vector<char> wasThin_;
};
