// Bodies with something difficult in each, and the views in which to look at them.
#pragma once

#include <Geom_BSplineSurface.hxx>
#include <TopoDS_Edge.hxx>
#include <gp_Ax2.hxx>
#include <vector>

namespace bodies {

using Shapes = std::vector<TopoDS_Shape>;

TopoDS_Shape Cuboid(double x, double y, double z);
// Turned about its axis, so that the seam lies on no outline in a view along the axes.
TopoDS_Shape Cylinder(const gp_Ax2& axes, double radius, double height);
TopoDS_Shape Moved(const TopoDS_Shape& shape, double x, double y, double z);
// About its middle and an oblique axis.
TopoDS_Shape Tilted(const TopoDS_Shape& shape);
TopoDS_Shape Cut(const TopoDS_Shape& shape, const TopoDS_Shape& tool);
TopoDS_Shape Fuse(const TopoDS_Shape& shape, const TopoDS_Shape& other);
TopoDS_Shape Filleted(const TopoDS_Shape& shape, double radius);

// With `holesInARow`² round holes.
TopoDS_Shape Plate(int holesInARow);
// Its two sides meet in a ridge: of a few degrees, unless it rises less.
TopoDS_Shape LowRoof(double rise = 0.5);
// Its top has a step without sharp edges.
TopoDS_Shape RoundStep();
// A hexagonal head with chamfered corners on a shaft.
TopoDS_Shape Bolt();
// A block with a wavy top.
TopoDS_Shape Waves();
// A curve turned about an axis that it meets at both ends, where the surface is dented.
TopoDS_Shape Vase();
// Of radius 10 around the z axis, and a profile swept along it.
TopoDS_Edge Helix(double turns);
TopoDS_Shape Spring(double turns);
// Of a thread of radius 10 around the z axis: smooth all along, however many turns it has. No turn is exactly
// like the one below it.
Handle(Geom_BSplineSurface) Flank(int turns);
// Its edges claim to be as near to it as modelers mostly leave them.
TopoDS_Shape Thread(int turns);
// A pentagon swept along a free curve. Its edges lie farther off its faces than they claim.
TopoDS_Shape Sweep();
// An ellipse along one that bends so tightly that the surface folds back on itself for a moment.
TopoDS_Shape TightSweep();
// Half of a rod of this radius, which turns by an angle on its way up.
TopoDS_Shape TwistedHalfRod(double radius, double angle);

}  // namespace bodies

// Where the eye stands, and what points to the right.
struct TestView {
  const char* name;
  gp_Dir toEye, right;

  gp_Ax2 Axes() const { return {{0, 0, 0}, toEye, right}; }
};
inline const TestView kTop{"top", {0, 0, 1}, {1, 0, 0}}, kFront{"front", {0, -1, 0}, {1, 0, 0}},
    kSide{"side", {1, 0, 0}, {0, 1, 0}}, kIsometric{"isometric", {1, -1, 1}, {1, 1, 0}},
    kOblique{"oblique", {0.3, -0.8, 0.45}, {0.8, 0.3, 0}},
    kFromBelow{"from below", {-0.53, 0.21, -0.7}, {0.21, 0.53, 0}};
