#include <BRepLib.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <Precision.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>

#include "platform/geometry/operations.h"

namespace vek::geometry {

namespace {

// Ends no farther apart than this are one point: profiles are drawn by hand.
constexpr double kGap = 0.001;

gp_Pnt EndOf(const ChainEdge& edge, bool atEnd) {
  return edge.curve.curve->Value(atEnd != edge.isReversed ? edge.curve.last : edge.curve.first);
}
bool Meet(const gp_Pnt& a, const gp_Pnt& b) {
  return a.Distance(b) <= kGap;
}

}  // namespace

void Chain::Add(VekCurve* curve, const VekCrvLimits* limits) {
  if (!curve) return;
  ChainEdge edge;
  edge.source = curve;
  edge.curve = kernel::CurveInSpace(curve);
  if (limits) {
    edge.curve.first = limits->GetStart() / edge.curve.scale;
    edge.curve.last = limits->GetEnd() / edge.curve.scale;
    if (edge.curve.first > edge.curve.last) {
      std::swap(edge.curve.first, edge.curve.last);
      edge.isReversed = true;
    }
  }
  edges_.push_back(edge);
}

// Puts behind each edge the one that begins or ends where it leaves off.
void Chain::Sort() {
  for (std::size_t i = 1; i < edges_.size(); ++i) {
    gp_Pnt here = EndOf(edges_[i - 1], true);
    auto meetsHere = [&](const ChainEdge& edge) {
      return Meet(EndOf(edge, false), here) || Meet(EndOf(edge, true), here);
    };
    auto next = std::find_if(edges_.begin() + i, edges_.end(), meetsHere);
    if (next == edges_.end() && i == 1) {  // the first one runs backwards
      edges_[0].isReversed = !edges_[0].isReversed;
      here = EndOf(edges_[0], true);
      next = std::find_if(edges_.begin() + i, edges_.end(), meetsHere);
    }
    if (next == edges_.end()) return;
    std::rotate(edges_.begin() + i, next, next + 1);
    if (!Meet(EndOf(edges_[i], false), here)) edges_[i].isReversed = !edges_[i].isReversed;
  }
}

// The same for edges that stay where they are.
void Chain::Orient() {
  for (std::size_t i = 1; i < edges_.size(); ++i) {
    if (i == 1 && !Meet(EndOf(edges_[0], true), EndOf(edges_[1], false)) &&
        !Meet(EndOf(edges_[0], true), EndOf(edges_[1], true)) &&
        (Meet(EndOf(edges_[0], false), EndOf(edges_[1], false)) ||
         Meet(EndOf(edges_[0], false), EndOf(edges_[1], true))))
      edges_[0].isReversed = !edges_[0].isReversed;
    gp_Pnt here = EndOf(edges_[i - 1], true);
    if (!Meet(EndOf(edges_[i], false), here) && Meet(EndOf(edges_[i], true), here))
      edges_[i].isReversed = !edges_[i].isReversed;
  }
}

TopoDS_Wire Chain::Join(bool sorted) {
  if (edges_.empty()) VekThrow(new VekTopOpInError("A contour needs at least one curve."));
  sorted ? Sort() : Orient();
  BRep_Builder builder;
  auto makeVertex = [&](const gp_Pnt& a, const gp_Pnt& b) {
    TopoDS_Vertex vertex;
    builder.MakeVertex(vertex, gp_Pnt((a.XYZ() + b.XYZ()) / 2), Precision::Confusion() + a.Distance(b) / 2);
    return vertex;
  };
  // Whether each edge leads to the next one, and the last one back to the start.
  std::vector<char> meetsNext;
  for (std::size_t i = 0; i < edges_.size(); ++i)
    meetsNext.push_back(Meet(EndOf(edges_[i], true), EndOf(edges_[(i + 1) % edges_.size()], false)));
  isClosed_ = std::count(meetsNext.begin(), meetsNext.end(), 0) == 0;

  gp_Pnt start = EndOf(edges_.front(), false);
  TopoDS_Vertex first = makeVertex(start, isClosed_ ? EndOf(edges_.back(), true) : start), from = first;
  TopoDS_Wire wire;
  builder.MakeWire(wire);
  for (std::size_t i = 0; i < edges_.size(); ++i) {
    ChainEdge& edge = edges_[i];
    bool isLast = i + 1 == edges_.size();
    gp_Pnt here = EndOf(edge, true), there = isLast ? here : EndOf(edges_[i + 1], false);
    TopoDS_Vertex to = first;
    if (!isLast || !isClosed_) to = makeVertex(here, meetsNext[i] ? there : here);
    builder.MakeEdge(edge.edge, edge.curve.curve, Precision::Confusion());
    builder.Add(edge.edge, (edge.isReversed ? to : from).Oriented(TopAbs_FORWARD));
    builder.Add(edge.edge, (edge.isReversed ? from : to).Oriented(TopAbs_REVERSED));
    builder.Range(edge.edge, edge.curve.first, edge.curve.last);
    builder.Add(wire, edge.edge.Oriented(edge.isReversed ? TopAbs_REVERSED : TopAbs_FORWARD));
    from = meetsNext[i] ? to : makeVertex(there, there);
  }
  wire.Closed(isClosed_);
  return wire;
}

}  // namespace vek::geometry
