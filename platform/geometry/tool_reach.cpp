/*
 * Tells whether a box may meet some face of a tool, erring towards yes. The constructor stores for
 * each face its box and, for planes and cylinders, the unbounded surface. A query compares boxes
 * first, then lets the matching Touches overload rule out boxes that the surface itself misses.
 */
#include "platform/geometry/tool_reach.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <Precision.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>

namespace vek::geometry {

namespace {

struct Middle {
  explicit Middle(const Bnd_Box& box) {
    double low[3], high[3];
    // Get throws on a void box; IsNear keeps those out, as IsOut answers true for them.
    box.Get(low[0], low[1], low[2], high[0], high[1], high[2]);
    for (int i = 1; i <= 3; ++i) {
      point.SetCoord(i, (low[i - 1] + high[i - 1]) / 2);
      halves.SetCoord(i, (high[i - 1] - low[i - 1]) / 2);
    }
  }
  // From the middle, to either side.
  double Reach(const gp_XYZ& direction) const {
    double reach = 0;
    // Half the box's extent along a unit direction: halves 1, 2, 3 and direction (0.6, 0.8, 0)
    // give 0.6 + 1.6 = 2.2.
    for (int i = 1; i <= 3; ++i) reach += std::abs(direction.Coord(i)) * halves.Coord(i);
    return reach;
  }
  gp_XYZ point, halves;
};

// For other kinds of surface the overlap of the boxes decides alone.
bool Touches(const std::monostate&, const Bnd_Box&) {
  return true;
}
bool Touches(const gp_Pln& plane, const Bnd_Box& box) {
  const Middle middle(box);
  const gp_XYZ& normal = plane.Axis().Direction().XYZ();
  return std::abs((middle.point - plane.Location().XYZ()) * normal) <=
         middle.Reach(normal) + Precision::Confusion();
}
// What lies within the wall of a cylinder stays away from it, too.
bool Touches(const gp_Cylinder& cylinder, const Bnd_Box& box) {
  const Middle middle(box);
  const gp_XYZ& axis = cylinder.Axis().Direction().XYZ();
  auto fromAxis = [&](const gp_XYZ& point) {
    const gp_XYZ way = point - cylinder.Location().XYZ();
    return way - axis * (way * axis);
  };
  double farthest = 0;
  for (int i = 0; i < 8; ++i) {
    gp_XYZ corner = middle.halves;
    // The bits of i choose the signs: 5 flips x and z.
    for (int k = 0; k < 3; ++k)
      if (i >> k & 1) corner.SetCoord(k + 1, -corner.Coord(k + 1));
    farthest = std::max(farthest, fromAxis(middle.point + corner).Modulus());
  }
  // Distance from an axis is greatest at a corner, so the whole box is inside.
  if (farthest < cylinder.Radius() - Precision::Confusion()) return false;
  const gp_XYZ outwards = fromAxis(middle.point);
  const double distance = outwards.Modulus();
  // The first test also keeps the division from a zero distance. With radius 5, a middle 7 away
  // and reach 1, 6 > 5 means no contact.
  return distance <= cylinder.Radius() ||
         distance - middle.Reach(outwards / distance) <= cylinder.Radius() + Precision::Confusion();
}

}  // namespace

ToolReach::ToolReach(const TopoDS_Shape& tool) {
  for (TopExp_Explorer explorer(tool, TopAbs_FACE); explorer.More(); explorer.Next()) {
    Face& face = faces_.emplace_back();
    BRepBndLib::Add(explorer.Current(), face.box);
    const BRepAdaptor_Surface surface(TopoDS::Face(explorer.Current()), false);
    if (surface.GetType() == GeomAbs_Plane) face.surface = surface.Plane();
    if (surface.GetType() == GeomAbs_Cylinder) face.surface = surface.Cylinder();
  }
}

bool ToolReach::IsNear(const Bnd_Box& box) const {
  return std::any_of(faces_.begin(), faces_.end(), [&](const Face& face) {
    return !face.box.IsOut(box) &&
           std::visit([&](const auto& surface) { return Touches(surface, box); }, face.surface);
  });
}

}  // namespace vek::geometry
