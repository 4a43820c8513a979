#include "platform/geometry/face_pieces.h"

#include <BRep_Builder.hxx>
#include <Standard_Failure.hxx>
#include <Standard_NoSuchObject.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <map>
#include <unordered_map>

#include "platform/geometry/kernel.h"
#include "platform/math/polygons.h"

namespace vek::geometry {

namespace {

// Holes may touch the border of their piece in corners, which say nothing then: most sides tell.
bool LiesWithin(const Outline& hole, const Outline& piece) {
  const std::vector<VekMathPoint2D> border = kernel::FromKernel(piece);
  int count = 0;
  gp_Pnt2d before = hole.back();
  for (const gp_Pnt2d& corner : hole) {
    const gp_Pnt2d middle = (before.XY() + corner.XY()) / 2;
    count += VekIsInPolygon(kernel::FromKernel(middle), border) ? 1 : -1;
    before = corner;
  }
  return count > 0;
}

// The rings that the arcs make. Where one meets a section edge, it goes on along that.
class Rings {
 public:
  explicit Rings(const std::vector<Arc>& arcs) : arcs_(arcs), isUsed_(arcs.size(), false) {
    for (std::size_t i = 0; i < arcs.size(); ++i) starts_.emplace(arcs[i].from, i);
    for (std::size_t i = 0; i < arcs.size(); ++i)
      if (!isUsed_[i]) all_.push_back(Walk(i));
  }

  // Each piece lies within one ring, and around others.
  std::vector<TopoDS_Face> Fill(const TopoDS_Face& face) const {
    const BRep_Builder builder;
    std::vector<std::pair<const Ring*, TopoDS_Face>> pieces;
    for (const Ring& ring : all_) {
      if (IsHole(ring)) continue;
      pieces.emplace_back(&ring, TopoDS::Face(face.EmptyCopied()));
      builder.Add(pieces.back().second, ring.wire);
    }
    std::ranges::sort(pieces, {}, [](const auto& piece) { return piece.first->area; });
    for (const Ring& hole : all_) {
      if (!IsHole(hole)) continue;
      const auto around = std::ranges::find_if(pieces, [&](const auto& piece) {
        return IsLarger(piece.first->area, hole) && LiesWithin(hole.outline, piece.first->outline);
      });
      if (around == pieces.end()) throw Standard_Failure("A hole lies in no piece of its face.");
      builder.Add(around->second, hole.wire);
    }
    std::vector<TopoDS_Face> faces;
    for (const auto& [ring, piece] : pieces) faces.push_back(piece);
    return faces;
  }

 private:
  struct Ring {
    TopoDS_Wire wire;
    Outline outline;
    double area = 0;
    std::vector<const void*> sections;
  };

  static bool IsLarger(double area, const Ring& ring) { return area > (1 + 1e-9) * std::abs(ring.area); }
  // On the other side of a cut, a hole has the piece that fills it. Where a wall all but touches the border
  // of the face, it may run beside it, and turn the film that it cuts off inside out: that has the rest
  // there.
  bool IsHole(const Ring& ring) const {
    const auto hasRest = [&](const void* section) { return IsLarger(largestBeside_.at(section), ring); };
    return ring.area < 0 && std::ranges::none_of(ring.sections, hasRest);
  }

  Ring Walk(std::size_t start) {
    const BRep_Builder builder;
    Ring ring;
    builder.MakeWire(ring.wire);
    for (std::size_t next = start; !isUsed_[next]; next = FindNext(arcs_[next])) {
      isUsed_[next] = true;
      if (arcs_[next].isSection) ring.sections.push_back(arcs_[next].edge.TShape().get());
      builder.Add(ring.wire, arcs_[next].edge);
      ring.outline.insert(ring.outline.end(), arcs_[next].line.begin(), arcs_[next].line.end());
    }
    ring.wire.Closed(true);
    ring.area = VekGetArea(kernel::FromKernel(ring.outline));
    for (const void* section : ring.sections) {
      double& largest = largestBeside_[section];
      largest = std::max(largest, std::abs(ring.area));
    }
    return ring;
  }
  std::size_t FindNext(const Arc& arc) const {
    std::size_t next = arcs_.size();
    const auto [begin, end] = starts_.equal_range(arc.to);
    for (auto start = begin; start != end; ++start) {
      const Arc& other = arcs_[start->second];
      const bool turnsBack = other.isSection && other.edge.IsSame(arc.edge) &&
                             other.edge.Orientation() != arc.edge.Orientation();
      if (!turnsBack && (next == arcs_.size() || other.isSection)) next = start->second;
    }
    if (next == arcs_.size()) throw Standard_NoSuchObject("The border of a piece has an end.");
    return next;
  }

  const std::vector<Arc>& arcs_;
  std::vector<bool> isUsed_;
  std::multimap<Arc::Place, std::size_t> starts_;
  std::vector<Ring> all_;
  std::unordered_map<const void*, double> largestBeside_;  // the area of a ring, by section edges
};

}  // namespace

std::vector<TopoDS_Face> SplitAlong(const std::vector<Arc>& arcs, const TopoDS_Face& face) {
  return Rings(arcs).Fill(face);
}

}  // namespace vek::geometry
