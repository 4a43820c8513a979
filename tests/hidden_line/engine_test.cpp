#include <gtest/gtest.h>

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFill.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2d_Curve.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_BezierSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_Array2OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <cmath>
#include <gp.hxx>
#include <gp_Circ.hxx>
#include <gp_Elips.hxx>
#include <gp_Lin.hxx>
#include <gp_Pln.hxx>
#include <numbers>
#include <numeric>

#include "host/examples.h"
#include "platform/geometry/kernel.h"
#include "platform/hidden_line/kept_shapes.h"
#include "tests/hidden_line/measured_lines.h"

using namespace bodies;

namespace {

constexpr double kTenthOfAPercent = 1e-3;

gp_Ax2 Axes(const gp_Pnt& origin, const gp_Dir& axis) {
  return {origin, axis};
}

// Between opposite corners; its sides along y are level.
TopoDS_Wire Rectangle(const gp_Pnt& p, const gp_Pnt& q) {
  return BRepBuilderAPI_MakePolygon(p, {q.X(), p.Y(), q.Z()}, q, {p.X(), q.Y(), p.Z()}, true).Wire();
}

// The kernel agrees on everything here, edge by edge.
TEST(HiddenLines, AgreeWithTheKernel) {
  const std::vector<TestView> everywhere = {kTop, kFront, kSide, kIsometric, kOblique, kFromBelow};
  const std::vector<TestView> oblique = {kIsometric, kOblique, kFromBelow};
  // There an outline runs far into a wave and straight back.
  const std::vector<TestView> alongWaves = {
      {"along a wave", {0.780, -0.439, 0.445}, {0.439, 0.780, 0}},
      {"along a wave, from below", {0.536, 0.705, -0.465}, {-0.705, 0.536, 0}}};
  struct {
    const char* name;
    Shapes shapes;
    const std::vector<TestView>& views;
  } cases[] = {
      {"box", {Cuboid(10, 20, 30)}, everywhere},
      {"cylinder", {Cylinder(gp_Ax2(), 5, 10)}, everywhere},
      {"cone with a tip", {Tilted(BRepPrimAPI_MakeCone(8, 0, 10).Shape())}, everywhere},
      {"cone without one", {Tilted(BRepPrimAPI_MakeCone(8, 3, 10).Shape())}, everywhere},
      {"sphere", {Tilted(BRepPrimAPI_MakeSphere(5).Shape())}, everywhere},
      {"torus", {BRepPrimAPI_MakeTorus(10, 3).Shape()}, oblique},
      {"plate with holes", {Plate(3)}, everywhere},
      {"rounded box", {Filleted(Cuboid(30, 20, 10), 3)}, oblique},
      {"groove", {Cut(Cuboid(30, 20, 10), Cylinder(Axes({-5, 10, 10}, {1, 0, 0}), 6, 40))}, everywhere},
      {"two pipes that meet",
       {Fuse(Cylinder(Axes({0, 0, 0}, {1, 0, 0}), 6, 40), Cylinder(Axes({20, 0, 0}, {0, 0, 1}), 4, 20))},
       oblique},
      {"round hollow",
       {Cut(Cuboid(30, 20, 20), Moved(Tilted(BRepPrimAPI_MakeSphere(8).Shape()), 15, 10, 20))},
       oblique},
      {"wavy top", {Waves()}, oblique},
      {"wavy top", {Waves()}, alongWaves},
      {"bolt", {bodies::Bolt()}, everywhere},
      {"bracket of the examples", {vek::kernel::ShapeOf(Bracket().GetBody())}, oblique},
      {"two boxes that touch", {Cuboid(10, 20, 30), Moved(Cuboid(10, 10, 10), 10, 5, 0)}, everywhere},
      {"blocks in a row, lower and higher, narrower and wider",
       {Cuboid(10, 20, 8), Moved(Cuboid(10, 15, 14), 20, 0, 0), Moved(Cuboid(10, 25, 11), 40, -2, 0),
        Moved(Cuboid(10, 18, 6), 60, 0, 0)},
       everywhere},
      {"edges that run along the feet of a gate, and across its way",
       {Cuboid(5, 30, 7), Moved(Cut(Cuboid(5, 30, 20), Moved(Cuboid(9, 10, 12), -2, 17, -2)), 11, 0, 0),
        Moved(Cut(Cuboid(5, 30, 20), Cylinder(Axes({-2, 16, 0}, {1, 0, 0}), 8, 9)), -13, 0, 0)},
       everywhere},
      {"bolt in a plate", {Plate(1), Moved(bodies::Bolt(), 10, 10, 10)}, oblique},
  };
  for (const auto& c : cases) {
    for (const TestView& view : c.views) {
      SCOPED_TRACE(std::string(c.name) + ", " + view.name);
      LineLengths ours = MeasureEngine(c.shapes, view), kernel = MeasureKernel(c.shapes, view);
      double tolerance = kTenthOfAPercent * (kernel.visible + kernel.hidden);
      EXPECT_NEAR(ours.visible, kernel.visible, tolerance);
      EXPECT_NEAR(ours.hidden, kernel.hidden, tolerance);
      ASSERT_EQ(ours.visibleOfEdge.size(), kernel.visibleOfEdge.size());
      for (std::size_t i = 0; i < ours.visibleOfEdge.size(); ++i)
        EXPECT_NEAR(ours.visibleOfEdge[i], kernel.visibleOfEdge[i], tolerance) << "edge " << i;
    }
  }
}

// Here the kernel is wrong, so the lengths are worked out by hand.
TEST(HiddenLines, AreRightWhereTheKernelErrs) {
  constexpr double kPi = std::numbers::pi;
  TopoDS_Shape torus = BRepPrimAPI_MakeTorus(10, 3).Shape();
  TopoDS_Shape halfPipe = BRepPrimAPI_MakePrism(
      BRepBuilderAPI_MakeEdge(gp_Circ(Axes({0, 0, 0}, {0, 0, 1}), 5), 0, kPi).Edge(), gp_Vec(0, 0, 10));
  TopoDS_Shape bend = BRepPrimAPI_MakeTorus(10, 3, kPi / 2).Shape();
  TopoDS_Shape post = Moved(Cuboid(10, 30, 20), 10, -10, -5);
  // Of a bar that goes in and out on both sides of the torus: what is inside, and what it covers of both
  // outlines.
  TopoDS_Shape bar = Moved(Cuboid(4, 40, 4), -2, -20, -2);
  auto halfAt = [](double radius) { return std::sqrt(radius * radius - 4); };
  const double inside = 4 * (halfAt(10 + std::sqrt(5)) - halfAt(10 - std::sqrt(5))),
               covered = 4 * (13 * std::asin(2 / 13.) + 7 * std::asin(2 / 7.));
  struct {
    const char* name;
    Shapes shapes;
    TestView view;
    double visible, hidden;
  } cases[] = {
      // Its outlines run on the seams, which the kernel leaves out with them.
      {"torus from above", {torus}, kTop, 2 * kPi * 13 + 2 * kPi * 7, 0},
      {"torus from the side", {torus}, kFront, 40 + 6 * kPi, 40 + 6 * kPi},
      // Both ends count: a circle or a line, whose far half is covered.
      {"pipe bend from above", {bend}, kTop, kPi / 2 * (13 + 7) + 2 * 6, 2 * 6},
      {"pipe bend on edge, from the front", {bend}, kFront, 6 * kPi + 2 * 10 + 6, 6},
      {"sphere with the seam around it", {BRepPrimAPI_MakeSphere(5).Shape()}, kFront, 10 * kPi, 0},
      // The kernel does not see where an edge enters another body.
      {"bar through a post, from above", {Cuboid(30, 10, 10), post}, kTop, 60 + 80, 20 + 80 + 80},
      {"bar through a post, from the front", {Cuboid(30, 10, 10), post}, kFront, 60 + 60, 20 + 80 + 60},
      {"bar through both sides of a torus",
       {torus, bar},
       kTop,
       40 * kPi - covered + 88 - inside,
       covered + inside + 88},
      // Open surfaces have no inside that hides the far half.
      {"half a pipe, from its open side", {halfPipe}, kFront, 40, 0},
      {"half a pipe, from its back", {halfPipe}, TestView{"back", {0, 1, 0}, {1, 0, 0}}, 40, 0},
      {"half a pipe, from the side", {halfPipe}, kSide, 30, 20},
      // Along its round side, which was made of sections and is no perfect cylinder.
      {"twisted half of a rod", {TwistedHalfRod(10, 0.5)}, kTop, 10 * kPi + 20 + 5 + 10, 10 * kPi + 15},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    LineLengths ours = MeasureEngine(c.shapes, c.view);
    double tolerance = kTenthOfAPercent * (c.visible + c.hidden);
    EXPECT_NEAR(ours.visible, c.visible, tolerance);
    EXPECT_NEAR(ours.hidden, c.hidden, tolerance);
  }
}

// Where the kernel errs and no formula helps, a fine mesh judges.
TEST(HiddenLines, AgreeWithAFineMesh) {
  // It runs along the wire of the spring's side, in and out of every turn.
  const gp_Ax2 bend({-70, 0, 9}, {0, 1, 0}, {std::cos(0.19), 0, std::sin(0.19)});
  const TopoDS_Shape bow = BRepPrimAPI_MakeTorus(bend, 80, 1, 0.38).Shape();
  struct {
    const char* name;
    Shapes shapes;
  } cases[] = {
      {"tilted post in a plate", {Plate(1), Moved(Tilted(Cuboid(6, 8, 40)), 5, 5, -15)}},
      {"ball on a pin",
       {BRepPrimAPI_MakeSphere(10).Shape(), Moved(Tilted(Cylinder(gp_Ax2(), 4, 30)), 3, -8, -12)}},
      {"spring", {Spring(1.3)}},
      {"spring with far coils", {Spring(2)}},
      {"bow through the turns of a spring", {Spring(3), bow}},
      {"free-form bow through the turns of a spring", {Spring(3), BRepBuilderAPI_NurbsConvert(bow).Shape()}},
      {"pentagon along a free curve", {Sweep()}},
      {"ellipse along a curve that is too tight", {TightSweep()}},
  };
  for (const auto& c : cases) {
    for (const TestView& view : {kTop, kFront, kIsometric, kFromBelow}) {
      SCOPED_TRACE(std::string(c.name) + ", " + view.name);
      LineLengths ours = MeasureEngine(c.shapes, view);
      EXPECT_LT(LengthAgainstMesh(c.shapes, view), 0.005 * (ours.visible + ours.hidden));
    }
  }
}

// What stands in a pipe is seen through its window only, wherever the seam of the pipe lies.
TEST(HiddenLines, OfWhatStandsInAHousingAreHidden) {
  auto pipe = [](double seam) {
    const gp_Ax2 axes({0, 0, 0}, {0, 0, 1}, {std::cos(seam), std::sin(seam), 0});
    return Cut(BRepPrimAPI_MakeCylinder(axes, 20, 60).Shape(), Moved(Cylinder(gp_Ax2(), 18, 50), 0, 0, 5));
  };
  const TopoDS_Shape inside = Moved(Cuboid(16, 16, 40), -8, -8, 10),
                     window = Moved(Cuboid(10, 30, 20), -2, -30, 20);
  for (const TestView& view : {kFront, kIsometric, kOblique, kFromBelow}) {
    const double closed = MeasureEngine({pipe(0.3)}, view).visible,
                 open = MeasureEngine({Cut(pipe(0.3), window), inside}, view).visible;
    for (double seam = 0.5; seam < 6.3; seam += 0.7) {
      SCOPED_TRACE(std::string(view.name) + ", " + std::to_string(seam));
      EXPECT_NEAR(MeasureEngine({pipe(seam), inside}, view).visible, closed, 0.01);
      EXPECT_NEAR(MeasureEngine({Cut(pipe(seam), window), inside}, view).visible, open, 0.01);
    }
  }
}

// The same body as free surfaces only: they have poles, seams and outlines of their own.
TEST(HiddenLines, DependOnTheShapeAlone) {
  TopoDS_Shape ball = Moved(BRepPrimAPI_MakeSphere(8).Shape(), 15, 10, 20);
  struct {
    const char* name;
    Shapes shapes;
  } cases[] = {
      {"sphere", {BRepPrimAPI_MakeSphere(5).Shape()}},
      {"cone", {BRepPrimAPI_MakeCone(8, 0, 10).Shape()}},
      {"vase", {Vase()}},
      {"block with a hollow and a pin",
       {Fuse(Cut(Cuboid(30, 20, 20), ball), Cylinder(Axes({25, 10, 0}, {0, 0, 1}), 4, 30))}},
      {"rod that looks out of a wall", {Cylinder(gp_Ax2(), 10, 5), Moved(Cuboid(40, 2, 20), -20, -9, -5)}},
  };
  for (const auto& c : cases) {
    Shapes free;
    for (const TopoDS_Shape& shape : c.shapes) free.push_back(BRepBuilderAPI_NurbsConvert(shape).Shape());
    for (const TestView& view : {kTop, kFront, kSide, kIsometric, kOblique}) {
      SCOPED_TRACE(std::string(c.name) + ", " + view.name);
      LineLengths exact = MeasureEngine(c.shapes, view), other = MeasureEngine(free, view);
      double tolerance = kTenthOfAPercent * (exact.visible + exact.hidden);
      EXPECT_NEAR(other.visible, exact.visible, tolerance);
      EXPECT_NEAR(other.hidden, exact.hidden, tolerance);
    }
  }
}

// Whatever the unit: small chips have parts of a tenth of a millimetre.
TEST(HiddenLines, OfTinyBodiesAreWhole) {
  constexpr double kTiny = 0.002;
  const TopoDS_Shape large =
      Filleted(Cut(Cuboid(50, 40, 20), Cylinder(Axes({20, 20, -1}, gp::DZ()), 8, 30)), 1);
  gp_Trsf shrink;
  shrink.SetScale(gp::Origin(), kTiny);
  const TopoDS_Shape tiny = BRepBuilderAPI_Transform(large, shrink, true).Shape();
  for (const TestView& view : {kTop, kFront, kIsometric, kOblique}) {
    SCOPED_TRACE(view.name);
    const double visible = MeasureEngine({large}, view).visible;
    EXPECT_NEAR(MeasureEngine({tiny}, view).visible / kTiny, visible, kTenthOfAPercent * visible);
  }
}

// Directions are rounded, and so are the places of bodies: nobody may see it.
TEST(HiddenLines, StayTheSameWhenADirectionIsOffByARoundingError) {
  struct {
    const char* name;
    TopoDS_Shape shape;
    TestView view;
  } cases[] = {
      {"rounded box, along its top", Filleted(Cuboid(30, 20, 10), 3), kFront},
      {"rounded disc, along its axis", Filleted(BRepPrimAPI_MakeCylinder(10, 5).Shape(), 1), kTop},
      {"rounded hollow", Cut(Cuboid(30, 20, 10), Moved(Filleted(Cuboid(30, 20, 10), 3), 10, 5, 3)), kTop},
  };
  for (const auto& c : cases) {
    const double visible = MeasureEngine({c.shape}, c.view).visible;
    for (double tilt : {1.5e-7, -1.5e-7, 2e-6, -2e-6}) {
      SCOPED_TRACE(std::string(c.name) + ", off by " + std::to_string(tilt * 1e6) + "e-6");
      const gp_Dir toEye = c.view.toEye.XYZ() + tilt * gp_XYZ(0, 1, 1);
      EXPECT_NEAR(MeasureEngine({c.shape}, {"tilted", toEye, c.view.right}).visible, visible, 1e-3 * visible);
    }
  }
  // A view cannot be along two bodies that do not stand alike.
  const TopoDS_Shape straight = Cuboid(10, 10, 10), rounded = Moved(cases[0].shape, 20, 0, 0);
  const double visible = MeasureEngine({straight, rounded}, kFront).visible;
  for (double tilt : {1.5e-7, -1.5e-7}) {
    gp_Trsf turn;
    turn.SetRotation(gp::OX(), tilt);
    EXPECT_NEAR(MeasureEngine({straight, rounded.Moved(turn)}, kFront).visible, visible, 1e-3 * visible);
  }
}

// Beside such an edge rounding tells which way the face looks, and an outline would wind its way along it.
TEST(HiddenLines, HaveNoOutlineWhereAFaceLeavesItsEdgeAlongTheView) {
  constexpr double kWidth = 8, kHeight = 40;
  const TopoDS_Edge line = BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(kWidth, 0, 0)),
                    arc = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2({0, 1, kHeight}, {0, 0, 1}, {0, -1, 0}), 1),
                                                  0, std::numbers::pi / 2);
  const TopoDS_Shape wall = BRepBuilderAPI_NurbsConvert(BRepFill::Face(line, arc)).Shape();
  const double border = kWidth + std::numbers::pi / 2 + std::hypot(kWidth - 1, 1);
  for (const TestView& view : {kTop, TestView{"bottom", {0, 0, -1}, {1, 0, 0}}}) {
    SCOPED_TRACE(view.name);
    const LineLengths lengths = MeasureEngine({wall}, view);
    EXPECT_NEAR(lengths.visible + lengths.hidden, border, 1e-3);
  }
}

// A rod whose sections all lie level, seen along its way: where that is level, too, outlines cross, and
// beside these places the surface is seen from the side.
TEST(HiddenLines, StayOnASurfaceThatNobodyCanFollow) {
  constexpr double kRise = 3, kDip = 5. / 9;
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {0, 0, 0};
  poles(2) = {5, 0, -1};
  poles(3) = {10, 0, -1};
  poles(4) = {15, 0, kRise};
  const gp_Ax2 level;
  BRepOffsetAPI_MakePipeShell rod(
      BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge()));
  rod.SetMode(level);
  rod.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(level, 1)).Edge()));
  rod.Build();
  const LineLengths lengths = MeasureEngine({rod.Shape()}, kSide);
  // Both halves of both ends and of the lowest section, and both sides.
  EXPECT_NEAR(lengths.visible + lengths.hidden, 3 * 4 + 2 * (kRise + 2 * kDip), 0.01);
}

// A ridge so low that it counts as smooth is an outline all the same when one looks at it from either side.
TEST(HiddenLines, ShowLowRidgesFromTheSide) {
  constexpr double kRise = 0.02;
  for (double side : {1.0, -1.0})
    EXPECT_NEAR(MeasureEngine({LowRoof(kRise)}, {"side", {side, 0, 0}, {0, side, 0}}).visible, 80 + 2 * kRise,
                1e-3)
        << side;
}

// A block of 60 by 60 with a spline through heights on top, by their places in rows of six.
static TopoDS_Shape WavyBlock(std::initializer_list<std::tuple<int, int, double>> peaks) {
  constexpr int kPoints = 6;
  TColStd_Array2OfReal heights(1, kPoints, 1, kPoints);
  heights.Init(0);
  for (const auto& [i, j, height] : peaks) heights(i, j) = height;
  GeomAPI_PointsToBSplineSurface through;
  through.Interpolate(heights, 0, 12, 0, 12);
  const TopoDS_Face top = BRepBuilderAPI_MakeFace(through.Surface(), 1e-6);
  return BRepPrimAPI_MakePrism(top, gp_Vec(0, 0, -10)).Shape();
}

// The ridge of a wave runs out into a plane that is seen from the side.
TEST(HiddenLines, ShowAWaveThatEndsInAPlane) {
  const TopoDS_Shape block = WavyBlock({{3, 3, -0.8}, {3, 4, 1.5}, {4, 3, 0.4}});
  EXPECT_LT(LengthAgainstMesh({block}, {"left", {-1, 0, 0}, {0, -1, 0}}), 1);
}

// Its ridges cross others that run along the view. Along x and y it is the same.
TEST(HiddenLines, ShowAllRidgesFromBothSides) {
  const TopoDS_Shape block = WavyBlock({{4, 4, 5}});
  EXPECT_NEAR(MeasureEngine({block}, {"left", {-1, 0, 0}, {0, -1, 0}}).visible,
              MeasureEngine({block}, kFront).visible, 0.01);
}

// The surface has hardly turned from before the bulge to behind the hollow, and rises on both sides of them.
TEST(HiddenLines, ShowAShallowBulgeBesideAHollow) {
  constexpr double kHeight = 10, kFrom = -10, kBulge = 4, kSlope = 4e-4;
  // x rises by the cube of y, but falls between the bulge and the hollow.
  const auto pole = [](double a, double b, double c) {
    return gp_Pnt(20 + kSlope * (a * b * c - kBulge * kBulge * (a + b + c)), (a + b + c) / 3, 0);
  };
  const auto measure = [&](double to) {
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = pole(kFrom, kFrom, kFrom);
    poles(2) = pole(kFrom, kFrom, to);
    poles(3) = pole(kFrom, to, to);
    poles(4) = pole(to, to, to);
    const Handle(Geom_Curve) curve = new Geom_BezierCurve(poles);
    BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(curve).Edge());
    border.Add(BRepBuilderAPI_MakePolygon(poles(4), gp_Pnt(0, to, 0), gp_Pnt(0, kFrom, 0), poles(1)).Wire());
    const TopoDS_Face base = BRepBuilderAPI_MakeFace(border.Wire());
    return MeasureEngine({BRepPrimAPI_MakePrism(base, gp_Vec(0, 0, kHeight)).Shape()}, kFront).visible;
  };
  // Both sides of the front, the bulge, and the corner behind it, unless the bulge hides that.
  EXPECT_NEAR(measure(9), 2 * pole(9, 9, 9).X() + 4 * kHeight, 1e-3);
  EXPECT_NEAR(measure(6), 2 * pole(-kBulge, -kBulge, -kBulge).X() + 3 * kHeight, 1e-3);
}

// A plane with a bump, seen from the side: its outline must not wander through the plane in thousands of
// pieces.
TEST(HiddenLines, KeepToABumpThatRisesFromAPlane) {
  constexpr int kDegree = 3, kPoles = 8, kSpans = kPoles - kDegree;
  constexpr double kSize = 20;
  TColStd_Array1OfReal knots(0, kSpans);
  TColStd_Array1OfInteger counts(0, kSpans);
  for (int i = 0; i <= kSpans; ++i) knots(i) = kSize * i / kSpans;
  counts.Init(1);
  counts(0) = counts(kSpans) = kDegree + 1;
  TColgp_Array2OfPnt poles(1, kPoles, 1, kPoles);
  for (int i = 1; i <= kPoles; ++i)
    for (int j = 1; j <= kPoles; ++j)
      poles(i, j) = gp_Pnt(kSize * (i - 1) / (kPoles - 1), kSize * (j - 1) / (kPoles - 1), 0);
  poles(3, 3).SetZ(0.5);
  const Handle(Geom_Surface) surface =
      new Geom_BSplineSurface(poles, knots, knots, counts, counts, kDegree, kDegree);
  vek::hlr::Engine engine;
  engine.Add(BRepBuilderAPI_MakeFace(surface, 1e-7).Face());
  engine.SetView({}, {1, 0, 0}, {0, 0, 1});
  for (const vek::hlr::Stretch& stretch : engine.Compute().stretches)
    EXPECT_LT(stretch.curve->Knots().size(), 1000u);
}

// The side of a handle that grows narrower towards its ends: at its crown all of it is seen from the side.
TEST(HiddenLines, RunOverTheCrownOfAnArchInOnePiece) {
  constexpr double kLength = 30, kBend = 10, kNarrowing = 6, kHeight = 4;
  TColgp_Array2OfPnt poles(1, 3, 1, 3);
  for (int i : {-1, 0, 1})
    for (int j : {-1, 0, 1})
      poles(i + 2, j + 2) = gp_Pnt(j * (i == 0 ? kLength + kNarrowing : kLength - kNarrowing),
                                   j == 0 ? kBend : -kBend, i * kHeight);
  vek::hlr::Engine engine;
  engine.Add(BRepBuilderAPI_MakeFace(new Geom_BezierSurface(poles), 1e-7).Face());
  engine.SetView({}, {1, 0, 0}, {0, 1, 0});
  const std::vector<vek::hlr::Stretch>& stretches = engine.Compute().stretches;
  EXPECT_EQ(std::count_if(stretches.begin(), stretches.end(),
                          [](const vek::hlr::Stretch& stretch) { return stretch.edge < 0; }),
            1);
}

// The seam of the pipe winds a little to and fro, so that the outline is now on one side of it, now on the
// other.
TEST(HiddenLines, KeepToASeamThatTheyRunAlong) {
  constexpr double kRadius = 10, kHeight = 8;
  const TopoDS_Shape pipe =
      BRepBuilderAPI_NurbsConvert(BRepPrimAPI_MakeCylinder(kRadius, kHeight).Shape()).Shape();
  const TopoDS_Face side = TopoDS::Face(TopExp_Explorer(pipe, TopAbs_FACE).Current());
  const auto surface = Handle(Geom_BSplineSurface)::DownCast(BRep_Tool::Surface(side));
  surface->IncreaseDegree(surface->UDegree(), 3);
  for (int i = 1; i <= surface->NbUPoles(); ++i)
    for (const auto& [j, turn] : {std::pair(2, -1e-3), std::pair(3, 2e-3)})
      surface->SetPole(i, j, surface->Pole(i, j).Rotated(gp::OZ(), turn));
  const LineLengths lengths =
      MeasureEngine({BRepBuilderAPI_MakeFace(surface, 1e-7).Face()}, {"front", {0, -1, 0}, {1, 0, 0}});
  EXPECT_NEAR(lengths.visible, 2 * kHeight + 4 * kRadius, 1e-3);
}

// Where it closes, the pipe has a bend that nobody sees: both sides of its seam may look to the eye, or away.
TEST(HiddenLines, ShowAnOutlineOnASeamWithABend) {
  constexpr double kRadius = 10, kHeight = 8;
  const TopoDS_Shape pipe =
      BRepBuilderAPI_NurbsConvert(BRepPrimAPI_MakeCylinder(kRadius, kHeight).Shape()).Shape();
  const TopoDS_Face side = TopoDS::Face(TopExp_Explorer(pipe, TopAbs_FACE).Current());
  for (double bend : {1e-4, -1e-4}) {
    const auto surface = Handle(Geom_BSplineSurface)::DownCast(BRep_Tool::Surface(side)->Copy());
    surface->SetUNotPeriodic();
    for (int i : {2, surface->NbUPoles() - 1})
      for (int j = 1; j <= surface->NbVPoles(); ++j)
        surface->SetPole(i, j, surface->Pole(i, j).Translated(gp_Vec(bend, 0, 0)));
    const LineLengths lengths =
        MeasureEngine({BRepBuilderAPI_MakeFace(surface, 1e-7).Face()}, {"front", {0, -1, 0}, {1, 0, 0}});
    EXPECT_NEAR(lengths.visible, 2 * kHeight + 4 * kRadius, 0.01) << bend;
  }
}

// Its turns lie under each other but for a hair: where one peeps out nobody sees.
TEST(HiddenLines, OfAThreadThatIsSeenAlongItAreThoseOfItsFirstTurn) {
  constexpr double kOuter = 10, kInner = 9;
  const Shapes thread = {Thread(20)};
  vek::hlr::Engine engine;
  engine.Add(thread.front());
  engine.SetView({}, {1, 0, 0}, {0, 1, 0});
  const std::vector<vek::hlr::Stretch>& stretches = engine.Compute().stretches;
  EXPECT_LT(std::count_if(
                stretches.begin(), stretches.end(),
                [](const vek::hlr::Stretch& stretch) { return stretch.visibility == vek::hlr::kVisible; }),
            10);
  EXPECT_GT(MeasureEngine(thread, kTop).visible, 2 * std::numbers::pi * (kOuter + kInner));
}

// Mirrored bodies may come with their faces turned to the inside. A bent one has nothing in the middle.
TEST(HiddenLines, OfABodyThatIsInsideOutAreTheSame) {
  const TopoDS_Face profile = BRepBuilderAPI_MakeFace(gp_Pln(gp_Pnt(20, 0, 0), gp::DY()), -1, 1, -1, 1);
  const TopoDS_Shape bow = BRepPrimAPI_MakeRevol(profile, gp::OZ(), 3.0).Shape(),
                     ball = BRepPrimAPI_MakeSphere(5).Shape();
  for (const TopoDS_Shape& shape : {bow, ball})
    for (const TestView& view : {kTop, kIsometric, kOblique})
      EXPECT_NEAR(MeasureEngine({shape.Reversed()}, view).visible, MeasureEngine({shape}, view).visible, 1e-3)
          << view.name;
}

// The kernel may turn a face of a file the wrong way, as the pointed end of a hole that lies half open.
// Beside it, inside and outside seem to be exchanged.
TEST(HiddenLines, OfABodyWithOneFaultyFaceAreTheSame) {
  const gp_Pnt left(0, 20, 0), front(0, 0, 0);
  TColgp_Array1OfPnt poles(1, 2);
  poles(1) = left;
  poles(2) = front;
  const TopoDS_Edge plain = BRepBuilderAPI_MakeEdge(left, front),
                    free = BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles));
  for (const TopoDS_Edge& side : {plain, free}) {
    BRepBuilderAPI_MakeWire border(side);
    border.Add(BRepBuilderAPI_MakePolygon(front, {20, 0, 0}, {20, 20, 0}, left).Wire());
    const TopoDS_Shape sound =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()).Face(), gp_Vec(0, 0, 20)).Shape();
    // The first face is that of the side. Its edges run as before.
    TopExp_Explorer face(sound, TopAbs_FACE);
    TopoDS_Shape turned = face.Current().EmptyCopied().Reversed();
    for (TopoDS_Iterator wire(face.Current()); wire.More(); wire.Next())
      BRep_Builder().Add(turned, wire.Value());
    TopoDS_Shell faulty;
    BRep_Builder().MakeShell(faulty);
    BRep_Builder().Add(faulty, turned);
    for (face.Next(); face.More(); face.Next()) BRep_Builder().Add(faulty, face.Current());
    for (const TestView& view : {kIsometric, kFromBelow})
      EXPECT_NEAR(MeasureEngine({faulty}, view).visible, MeasureEngine({sound}, view).visible, 1e-3)
          << view.name;
  }
}

// Nobody can tell its inside: each face hides what is behind it, from both sides.
TEST(HiddenLines, OfABodyThatCrossesItselfShowWhereNoFaceIsBefore) {
  // The wall rises over the rim and comes down through the lid: few edges are where that shows.
  constexpr double kRim = 8, kFoot = 5, kTop = 10;
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {kRim, 0, kTop};
  poles(2) = {kRim - 1, 0, kTop + 1};
  poles(3) = {kFoot + 1, 0, 3};
  poles(4) = {kFoot, 0, 0};
  BRepBuilderAPI_MakePolygon others(poles(4), {kFoot, 0, -1}, {3, 0, -1}, {3, 0, -2});
  for (const gp_Pnt& corner : {gp_Pnt(0, 0, -2), {0, 0, kTop}, poles(1)}) others.Add(corner);
  BRepBuilderAPI_MakeWire profile(others.Wire());
  profile.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge());
  const TopoDS_Face half = BRepBuilderAPI_MakeFace(gp_Pln(gp::Origin(), gp::DY()), profile.Wire());
  const TopoDS_Shape vase = BRepPrimAPI_MakeRevol(half, gp::OZ()).Shape();
  EXPECT_NEAR(MeasureEngine({vase}, ::kTop).visible, 2 * std::numbers::pi * kRim, 1e-3);

  // The upper end is so steep that a quarter of it lies below the lower one.
  BRepOffsetAPI_ThruSections bow(true, true);
  bow.AddWire(Rectangle({0, 0, 0}, {20, 10, 0}));
  bow.AddWire(Rectangle({2, 2, 6}, {18, 8, -2}));
  const double above = 6 + 2 * 12, corners = 2 * std::hypot(2, 2);
  EXPECT_NEAR(MeasureEngine({bow.Shape()}, ::kTop).visible, 60 + above + corners, 1e-3);
}

// A cut that touches the round wall of a recess leaves an edge without any thickness, where its face ends.
TEST(HiddenLines, ShowWhereACutTouchesARoundWall) {
  constexpr double kRadius = 5, kHeight = 10;
  const auto makeLine = [](const gp_Pnt& from, const gp_Pnt& to) {
    return BRepBuilderAPI_MakeEdge(from, to).Edge();
  };
  const gp_Pnt sharp(0, 0, 0), deepest(kRadius, kRadius, 0), behind(20, kRadius, 0), far(20, 20, 0),
      left(0, 20, 0);
  const gp_Circ circle({{kRadius, 0, 0}, {0, 0, -1}, {-1, 0, 0}}, kRadius);
  const TopoDS_Edge wall = BRepBuilderAPI_MakeEdge(circle, 0, std::numbers::pi / 2);
  BRepBuilderAPI_MakeWire border(wall, makeLine(deepest, behind), makeLine(behind, far), makeLine(far, left));
  border.Add(makeLine(left, sharp));
  const TopoDS_Shape body =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()), gp_Vec(0, 0, kHeight)).Shape();
  const TestView onCut{"on the cut", {-1, 0, 0}, {0, -1, 0}}, behindCut{"behind it", {1, 0, 0}, {0, 1, 0}};
  EXPECT_NEAR(MeasureEngine({body}, onCut).visible, 2 * (20 + kHeight), 1e-3);
  EXPECT_NEAR(MeasureEngine({body}, behindCut).visible, 2 * 20 + 3 * kHeight, 1e-3);
}

// The cut ends at the middle of the wire, where its outline is, and leaves a strip of it whole.
TEST(HiddenLines, GoOnWhereACutLeavesAStripOfABentWire) {
  constexpr double kHeight = 20, kAside = 3, kRadius = 1;
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {0, 0, 0};
  poles(2) = {0, 0, kHeight / 2};
  poles(3) = {kAside, 0, kHeight / 2};
  poles(4) = {kAside, 0, kHeight};
  const TopoDS_Edge way = BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)),
                    profile = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2({}, {0, 0, 1}, {0, 1, 0}), kRadius));
  const TopoDS_Shape wire =
      BRepOffsetAPI_MakePipe(BRepBuilderAPI_MakeWire(way),
                             BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(profile).Wire()).Face())
          .Shape();
  const TopoDS_Shape cut = Cut(wire, Moved(Cuboid(9, 9, 2 * kHeight), kAside + kRadius / 2 - 9, -9, -1));
  const LineLengths lengths = MeasureEngine({cut}, kFront);
  const double ofEdges = std::accumulate(lengths.visibleOfEdge.begin(), lengths.visibleOfEdge.end(), 0.0);
  EXPECT_GT(lengths.visible, ofEdges + kHeight / 4);
}

// Where a file is sloppy, the edges of a face end a little apart.
TEST(HiddenLines, StayBehindFacesWhoseBorderHasGaps) {
  constexpr double kGap = 0.01, kLength = 10;
  BRepBuilderAPI_MakePolygon border;
  for (const gp_Pnt& corner : {gp_Pnt(0, 0, 0), {20, 0, 0}, {20, 10, 0}, {20, 20, 0}, {0, 20, 0}})
    border.Add(corner);
  border.Close();
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln(), border.Wire());
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    double from, to;
    BRep_Tool::Range(TopoDS::Edge(edge.Current()), from, to);
    BRep_Builder().Range(TopoDS::Edge(edge.Current()), from + kGap / 2, to - kGap / 2);
  }
  // In line with the gap at the corner between two edges of one side.
  const TopoDS_Shape behind = BRepBuilderAPI_MakeEdge(gp_Pnt(5, 10, -3), gp_Pnt(5 + kLength, 10, -3)).Shape();
  EXPECT_NEAR(MeasureEngine({face, behind}, kTop).hidden, kLength, 1e-6);
}

// A modeler may lay the wall of a hole a little over the rounded rim, or the rim over the wall, where the
// hole is narrowest.
TEST(HiddenLines, ShowTheThroatOfAHoleWhoseFacesReachOverEachOther) {
  constexpr double kGap = 0.003, kRadius = 5, kPi = std::numbers::pi;
  // Rounded by 1, it meets the wall where its radius is 5.
  const auto makeRim = [](double slope, double from, double to) {
    const auto at = [&](double angle) {
      return gp_Pnt(kRadius + std::cos(slope) + std::cos(angle), 0, std::sin(angle) - std::sin(from));
    };
    return BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(at(from), at((from + to) / 2), at(to)).Value()).Edge();
  };
  const auto measure = [](const TopoDS_Edge& wall, const TopoDS_Edge& rim) {
    BRepBuilderAPI_Sewing hole(2 * kGap);
    for (const TopoDS_Edge& profile : {wall, rim}) hole.Add(BRepPrimAPI_MakeRevol(profile, gp::OZ()).Shape());
    hole.Perform();
    for (TopExp_Explorer edge(hole.SewedShape(), TopAbs_EDGE); edge.More(); edge.Next())
      BRep_Builder().UpdateEdge(TopoDS::Edge(edge.Current()), 2 * kGap);
    return MeasureEngine({hole.SewedShape()}, kTop).visible;
  };
  // Narrows down to the rim, which is below it.
  constexpr double kSlope = 0.01, kUpperEnd = kRadius + 10 * kSlope;
  const TopoDS_Edge funnel =
      BRepBuilderAPI_MakeEdge(gp_Pnt(kUpperEnd - kGap, 0, 10), gp_Pnt(kRadius - kGap, 0, 0));
  EXPECT_NEAR(measure(funnel, makeRim(kSlope, kPi - kSlope, 1.5 * kPi)),
              2 * kPi * (kUpperEnd + 2 * kRadius + 1), 0.1);
  // Below the rim it is narrowest half way down, but nowhere as narrow as the rim.
  constexpr double kBulge = 0.002, kSlopeOfBulge = 4 * kBulge / 10;
  const TopoDS_Edge bulging = BRepBuilderAPI_MakeEdge(
      GC_MakeArcOfCircle(gp_Pnt(kRadius + kGap, 0, 0), gp_Pnt(kRadius + kGap - kBulge, 0, -5),
                         gp_Pnt(kRadius + kGap, 0, -10))
          .Value());
  EXPECT_NEAR(measure(bulging, makeRim(kSlopeOfBulge, kPi - kSlopeOfBulge, kPi / 2)),
              2 * kPi * (2 * kRadius + 1), 0.1);
}

// Where a file is sloppy, edges lie farther off their faces than they claim.
TEST(HiddenLines, AreNotHiddenByTheirOwnFaces) {
  const TopoDS_Shape exact = LowRoof(3), sloppy = BRepBuilderAPI_Copy(exact).Shape();
  const gp_Pnt middle(10, 10, 5);
  for (TopExp_Explorer edge(sloppy, TopAbs_EDGE); edge.More(); edge.Next()) {
    const TopoDS_Edge cell = TopoDS::Edge(edge.Current());
    double from, to;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(cell, from, to);
    const gp_Vec inwards = gp_Vec(curve->Value((from + to) / 2), middle).Normalized() * 1e-4;
    BRep_Builder().UpdateEdge(cell, Handle(Geom_Curve)::DownCast(curve->Translated(inwards)), 1e-7);
  }
  for (const TestView& view : {kIsometric, kOblique, kFromBelow})
    EXPECT_NEAR(MeasureEngine({sloppy}, view).visible, MeasureEngine({exact}, view).visible, 0.01)
        << view.name;
}

// As of two holes that cross so closely that no modeler could lay one of the edges on both faces.
TEST(HiddenLines, DoWithoutAnEdgeThatIsNotOnItsFace) {
  const TopoDS_Shape rod = Cylinder(gp_Ax2(), 5, 10), free = BRepBuilderAPI_NurbsConvert(rod, true).Shape();
  for (const TopoDS_Shape& shape : {rod, free}) {
    const double whole = MeasureEngine({shape}, kOblique).visible;
    const TopoDS_Face side = TopoDS::Face(TopExp_Explorer(shape, TopAbs_FACE).Current());
    TopExp_Explorer rim(side, TopAbs_EDGE);
    while (BRep_Tool::IsClosed(TopoDS::Edge(rim.Current()), side)) rim.Next();
    BRep_Builder().UpdateEdge(TopoDS::Edge(rim.Current()), Handle(Geom2d_Curve)(), side, 1e-7);
    EXPECT_NEAR(MeasureEngine({shape}, kOblique).visible, whole, kTenthOfAPercent * whole);
  }
}

// Of surfaces with thousands of patches less is kept.
TEST(HiddenLines, OfALargeSplineSurfaceAreThoseOfItsFormula) {
  const TopoDS_Shape torus = BRepPrimAPI_MakeTorus(100, 40).Shape(), post = Cylinder(gp_Ax2(), 30, 200);
  const TopoDS_Shape spline = BRepBuilderAPI_NurbsConvert(torus, true).Shape();
  const LineLengths expected = MeasureEngine({torus, post}, kOblique),
                    found = MeasureEngine({spline, post}, kOblique);
  EXPECT_NEAR(found.visible, expected.visible, kTenthOfAPercent * expected.visible);
  EXPECT_NEAR(found.hidden, expected.hidden, kTenthOfAPercent * expected.hidden);
}

TEST(HiddenLines, FindBodiesReadyThatAnEarlierViewShowed) {
  using vek::hlr::KeptShapes;
  TopoDS_Shape box = Cuboid(10, 20, 30);
  std::weak_ptr<const vek::hlr::Shape> kept = KeptShapes::Get(box);
  EXPECT_TRUE(kept.expired()) << "nobody keeps it";
  {
    const KeptShapes views;
    kept = KeptShapes::Get(box);
    EXPECT_EQ(KeptShapes::Get(box), kept.lock());
    EXPECT_NE(KeptShapes::Get(box.Reversed()), kept.lock());
    KeptShapes::Tidy();
    EXPECT_FALSE(kept.expired());
    box.Nullify();
    KeptShapes::Tidy();
    EXPECT_TRUE(kept.expired()) << "nobody else has the body any more";
    box = Cuboid(10, 20, 30);
    kept = KeptShapes::Get(box);
  }
  EXPECT_TRUE(kept.expired());
}

// Equal parts often stand in rows along the line of sight, here behind a wall that hides the left half of
// them.
TEST(HiddenLines, OfEqualPartsExactlyBehindOneAnother) {
  struct {
    const char* name;
    bool marksCovered, skipsHiddenOfFirst;
    double hiddenOfFirst, hiddenOfOthers;
  } cases[] = {
      {"under the first one", true, false, 20, 0},
      {"under one that shows no hidden lines", true, true, 0, 20},
      {"each for itself", false, false, 20 + 40,
       2 * 80},  // 20 are seen, and of each back everything is hidden
  };
  constexpr int kFirst = 3;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    vek::hlr::Engine engine;
    for (double y : {40, 20, 0}) engine.Add(Moved(Cuboid(10, 10, 10), 0, y, 0));
    engine.Add(Moved(Cuboid(10, 1, 20), -5, -20, -5));
    if (c.skipsHiddenOfFirst) engine.SkipHidden(kFirst);
    engine.SetView({}, {1, 0, 0}, {0, 0, 1});
    double visible = 0, hiddenOfFirst = 0, hiddenOfOthers = 0;
    for (const vek::hlr::Stretch& stretch : engine.Compute(c.marksCovered).stretches) {
      const double length = stretch.to - stretch.from;
      if (stretch.body > kFirst || stretch.visibility == vek::hlr::kCovered) continue;
      if (stretch.visibility == vek::hlr::kVisible)
        visible += length;
      else
        (stretch.body == kFirst ? hiddenOfFirst : hiddenOfOthers) += length;
    }
    EXPECT_NEAR(visible, 20, 1e-6);
    EXPECT_NEAR(hiddenOfFirst, c.hiddenOfFirst, 1e-6);
    EXPECT_NEAR(hiddenOfOthers, c.hiddenOfOthers, 1e-6);
  }
}

// Equal parts look alike, but for what stands before one of them, or sticks in it.
TEST(HiddenLines, OfEqualPartsAreThoseOfEachPart) {
  const TopoDS_Shape bolt = bodies::Bolt(), wall = Moved(Cuboid(15, 1, 15), 100, -40, 0),
                     rod = Cylinder(Axes({200, 0, -30}, {0.1, 0.2, 1}), 3, 100);
  const Shapes groups[] = {{bolt}, {Moved(bolt, 100, 0, 0), wall}, {Moved(bolt, 200, 0, 0), rod}};
  for (const TestView& view : {kTop, kFront, kIsometric}) {
    SCOPED_TRACE(view.name);
    Shapes all;
    double visible = 0, hidden = 0;
    for (const Shapes& group : groups) {
      const LineLengths lengths = MeasureEngine(group, view);
      visible += lengths.visible;
      hidden += lengths.hidden;
      all.insert(all.end(), group.begin(), group.end());
    }
    const LineLengths together = MeasureEngine(all, view);
    EXPECT_NEAR(together.visible, visible, 1e-6);
    EXPECT_NEAR(together.hidden, hidden, 1e-6);
  }
}

// Exporters write some parts twice.
TEST(HiddenLines, OfABodyThatStandsTwiceAreThoseOfTwo) {
  const TopoDS_Shape bolt = bodies::Bolt(), copy = BRepBuilderAPI_Copy(bolt).Shape(),
                     wall = Moved(Cuboid(15, 1, 15), 0, -40, 0),
                     rod = Cylinder(Axes({0, 0, -30}, {0.1, 0.2, 1}), 3, 100);
  for (const TestView& view : {kTop, kFront, kIsometric}) {
    SCOPED_TRACE(view.name);
    const LineLengths twice = MeasureEngine({wall, bolt, rod, bolt}, view),
                      two = MeasureEngine({wall, bolt, rod, copy}, view);
    EXPECT_NEAR(twice.visible, two.visible, 1e-6);
    EXPECT_NEAR(twice.hidden, two.hidden, 1e-6);
  }
}

// What the engine has to cut is one stretch again: a line that runs over the seam of its face, or round its
// own start.
TEST(HiddenLines, AreAsLongAsPossible) {
  TopoDS_Shape torus = BRepPrimAPI_MakeTorus(10, 3).Shape();
  struct {
    const char* name;
    TopoDS_Shape shape;
    int visible, hidden;
  } cases[] = {
      {"torus", torus, 2, 0},
      {"torus as a free surface", BRepBuilderAPI_NurbsConvert(torus).Shape(), 2, 0},
      {"torus of many metres", BRepPrimAPI_MakeTorus(30000, 3000).Shape(), 2, 0},
      {"cylinder", Cylinder(gp_Ax2(), 5, 10), 4, 1},
      {"cylinder as a free surface", BRepBuilderAPI_NurbsConvert(Cylinder(gp_Ax2(), 5, 10)).Shape(), 4, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    vek::hlr::Engine engine;
    engine.Add(c.shape);
    engine.SetView({}, {0.8, 0.6, 0}, {-0.36, 0.48, 0.8});
    int count[4] = {};
    for (const vek::hlr::Stretch& stretch : engine.Compute().stretches) ++count[stretch.visibility];
    EXPECT_EQ(count[vek::hlr::kVisible], c.visible);
    EXPECT_EQ(count[vek::hlr::kHidden], c.hidden);
  }
}

// Of a hidden wire, a part of which lies under a visible one, the rest stays hidden. The hidden one may begin
// anywhere on a closed curve, or end where the visible one begins.
TEST(HiddenLines, AreCoveredOnlyWhereALineLiesOnThem) {
  constexpr double kTurn = 2 * std::numbers::pi;
  const auto circle = [](double z, double turned) {
    return gp_Circ(gp_Ax2({0, 0, z}, {0, 0, 1}, {std::cos(turned), std::sin(turned), 0}), 5);
  };
  const auto ellipse = [](double z) { return gp_Elips(gp_Ax2({0, 0, z}, {0, 0, 1}, {0.6, 0.8, 0}), 5, 3); };
  const auto line = [](double z) { return gp_Lin({0, 0, z}, {0.6, 0.8, 0}); };
  const auto edge = [](const auto& curve, double from, double to) {
    return TopoDS_Shape(BRepBuilderAPI_MakeEdge(curve, from, to).Edge());
  };
  const auto free = [](const TopoDS_Shape& shape) { return BRepBuilderAPI_NurbsConvert(shape).Shape(); };
  const auto wave = [](double z, double height) {
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = gp_Pnt(-6, 0, z);
    poles(2) = gp_Pnt(-2, height, z);
    poles(3) = gp_Pnt(2, -height, z);
    poles(4) = gp_Pnt(6, 0, z);
    return TopoDS_Shape(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge());
  };
  struct {
    const char* name;
    TopoDS_Shape behind, before;
    double share;
  } cases[] = {
      {"circle, from its start", edge(circle(-1, 0), 0, kTurn), edge(circle(2, 0), 0, 2), 2 / kTurn},
      {"circle, up to its end", edge(circle(-1, 0), 0, kTurn), edge(circle(2, 0), 5, kTurn), 1 - 5 / kTurn},
      {"circle, over its end", edge(circle(-1, 0), 0, kTurn), edge(circle(2, 0), 5, 8), 3 / kTurn},
      {"circle, far from its end", edge(circle(-1, 0), 0, kTurn), edge(circle(2, 0), 2, 5), 3 / kTurn},
      {"circle that starts elsewhere", edge(circle(-1, 1), 0, kTurn), edge(circle(2, 0), 2, 5), 3 / kTurn},
      {"circle, from where it starts", edge(circle(-1, 2), 0, kTurn), edge(circle(2, 0), 2, 5), 3 / kTurn},
      {"circle, up to where it starts", edge(circle(-1, 5), 0, kTurn), edge(circle(2, 0), 2, 5), 3 / kTurn},
      {"circle, up to where it starts, turned", edge(circle(-1, 3), 0, kTurn), edge(circle(2, 1), 1, 2),
       1 / kTurn},
      {"circle, round its start", edge(circle(-1, 4), 0, kTurn), edge(circle(2, 0), 3, 5), 2 / kTurn},
      {"circle, seen from its back", edge(circle(-1, 1).Mirrored(gp::OX()), 0, kTurn),
       edge(circle(2, 0), 2, 5), 3 / kTurn},
      {"free circle", free(edge(circle(-1, 1), 0, kTurn)), edge(circle(2, 0), 1, 3), 2 / kTurn},
      {"arc, from its start", edge(circle(-1, 0), 1, 5), edge(circle(2, 0), 1, 2), 1 / 4.0},
      {"arc, up to its end", edge(circle(-1, 0), 1, 5), edge(circle(2, 0), 4, 7), 1 / 4.0},
      {"whole circle before an arc", edge(circle(-1, 0), 1, 5), edge(circle(2, 2), 0, kTurn), 1},
      {"ellipse", edge(ellipse(-1), 0, kTurn), edge(ellipse(2), 0, 2), 2 / kTurn},
      {"line", edge(line(-1), -4, 6), edge(line(2), -5, 0), 0.4},
      {"wave", wave(-1, 4), wave(2, 4), 1},
      {"waves that meet at their ends and in the middle", wave(-1, 4), wave(2, -4), 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    vek::hlr::Engine engine;
    for (const TopoDS_Shape& shape : {Moved(Cuboid(40, 40, 1), -20, -20, 0), c.before, c.behind})
      engine.Add(shape);
    engine.SetView({}, {1, 0, 0}, {0, 1, 0});
    double hidden = 0, covered = 0;
    for (const vek::hlr::Stretch& stretch : engine.Compute().stretches) {
      if (stretch.body != 3) continue;
      (stretch.visibility == vek::hlr::kCovered ? covered : hidden) += stretch.to - stretch.from;
    }
    EXPECT_NEAR(covered / (hidden + covered), c.share, 5e-3);  // a free curve may run faster here than there
  }
}

// As that of a bent wire may. Files round off: there the seam ends a little beside the other edges.
TEST(HiddenLines, ShowAnOutlineThatLiesOnASeam) {
  const TopoDS_Shape bend = BRepPrimAPI_MakeTorus(0.9, 0.45, std::numbers::pi / 2).Shape();
  const double visible = MeasureEngine({bend}, kTop).visible;
  const TopoDS_Face tube =
      TopoDS::Face(TopExp_Explorer(bend, TopAbs_FACE).Current().Oriented(TopAbs_FORWARD));
  TopExp_Explorer edge(tube, TopAbs_EDGE);
  while (!BRep_Tool::IsClosed(TopoDS::Edge(edge.Current()), tube)) edge.Next();
  const TopoDS_Edge seam = TopoDS::Edge(edge.Current().Oriented(TopAbs_FORWARD));
  auto move = [&](const TopoDS_Shape& side) {
    double from, to;
    const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(TopoDS::Edge(side), tube, from, to);
    return Handle(Geom2d_Curve)::DownCast(curve->Translated(gp_Vec2d(1.2e-5, 1.2e-5)));
  };
  BRep_Builder().UpdateEdge(seam, move(seam), move(seam.Reversed()), tube, 1e-7);
  EXPECT_NEAR(MeasureEngine({bend}, kTop).visible, visible, kTenthOfAPercent * visible);
}

// Where a fillet runs into a wall that is seen nearly from the side, it turns away beside their edge: within
// the tolerance, when the edge is loose.
TEST(HiddenLines, ShowAnOutlineThatLiesOnALooseEdge) {
  constexpr double kTolerance = 1e-3;
  const TopoDS_Shape block = Filleted(Cuboid(30, 20, 10), 2);
  for (const TopoDS_Shape& exact : {block, BRepBuilderAPI_NurbsConvert(block, true).Shape()}) {
    const TopoDS_Shape loose = BRepBuilderAPI_Copy(exact).Shape();
    for (TopExp_Explorer edge(loose, TopAbs_EDGE); edge.More(); edge.Next())
      BRep_Builder().UpdateEdge(TopoDS::Edge(edge.Current()), kTolerance);
    for (double tilt : {1e-4, 3e-4}) {
      const TestView view{"nearly from the front", {tilt, -1, tilt}, {1, tilt, 0}};
      EXPECT_NEAR(MeasureEngine({loose}, view).visible, MeasureEngine({exact}, view).visible, 0.01) << tilt;
    }
  }
}

// Round the ends of the tube, the outline turns by half a turn within a moment.
TEST(HiddenLines, OfATorusNearlyFromTheSide) {
  const TopoDS_Shape torus = BRepPrimAPI_MakeTorus(10, 3).Shape();
  for (double tilt : {0.0, 0.0003}) {
    const LineLengths lengths =
        MeasureEngine({torus}, {"nearly from the side", {1, 0.3, tilt}, {-0.3, 1, 0}});
    EXPECT_NEAR(lengths.visible + lengths.hidden, 80 + 12 * std::numbers::pi, 0.5) << tilt;
  }
}

// What stands in a window is not behind the wall, though one side of the window consists of two borders whose
// ends meet but for a rounding error, at just the height of the middle.
TEST(HiddenLines, ShowThroughWindows) {
  vek::hlr::Region wall;
  const auto addBorder = [&](std::vector<vek::hlr::Vec> corners) {
    for (std::size_t i = 0; i + 1 < corners.size(); ++i)
      wall.AddBorder(vek::hlr::Curve::Line(corners[i], corners[i + 1] - corners[i]), 0, 1, false, 0);
  };
  addBorder({{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}, {-5, -5, 0}});
  addBorder({{1, 1e-13, 0}, {1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}, {1, 0, 0}});
  wall.Close();
  vek::hlr::Box window, beside;
  for (double off : {-0.5, 0.5}) {
    window.Add(vek::hlr::Vec{off, off, 0});
    beside.Add(vek::hlr::Vec{off - 3, off, 0});
  }
  EXPECT_FALSE(wall.Surrounds(window));
  EXPECT_TRUE(wall.Surrounds(beside));
}

}  // namespace
