// Curves, surfaces and points of a factory: parameters, evaluation, boxes, moves, measures.
#include "tests/geometry/shapes.h"

namespace {

class Curves : public testing::Test, protected Shapes {
 protected:
  VekPlane* view = factory->CreatePlane({10, 20, 30}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  // A spline through points on half a turn about the origin.
  VekPSpline* Spline() {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= 8; ++i) {
      double p[] = {10 * std::cos(VekPI * i / 8), 10 * std::sin(VekPI * i / 8)};
      points.AddPoint(p);
    }
    return factory->CreatePSpline(points, view);
  }
};

VekSurParam EvalOn(VekPCurve* curve, const VekCrvParam& parameter) {
  VekSurParam point;
  curve->EvalOnSurface(parameter, &point);
  return point;
}

}  // namespace

TEST_F(Curves, ParametersMeetAcrossTheStartOfAClosedCurve) {
  VekPCircle* circle = factory->CreatePCircle({0, 0}, 10, 0, 2 * VekPI, view);
  VekCrvParam start = circle->GetStartParam(), end = circle->GetEndParam();
  double turn = 20 * VekPI;
  EXPECT_NEAR(end, turn, 1e-9);
  EXPECT_TRUE(start == end);
  EXPECT_TRUE(start < end);
  EXPECT_FALSE(VekCrvParam(0) == VekCrvParam(turn));  // of no closed curve
  EXPECT_TRUE(VekCrvParam(5) == 5.0005 && VekCrvParam(5) != 5.002);

  struct {
    const char* name;
    double a1, a2, b1, b2, from, to;
  } cases[] = {{"side by side", 1, 5, 5, 9, 1, 9},
               {"the other way round", 5, 9, 1, 5, 1, 9},
               {"across the start", 0, 5, 50, turn, 50, turn + 5},
               {"both ends meet", 0, 20, 20, turn, 0, turn}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekCrvLimits united({c.a1, turn}, {c.a2, turn});
    united.Unite({{c.b1, turn}, {c.b2, turn}});
    EXPECT_NEAR(united.GetStart(), c.from, 1e-9);
    EXPECT_NEAR(united.GetEnd(), c.to, 1e-9);
  }
}

// The surface parameters of a curve on the view's plane are the view's coordinates; its parameter is the arc
// length.
TEST_F(Curves, LiveOnTheViewsPlane) {
  VekPLine* line = factory->CreatePLine({3, 0}, {3, 40}, view);
  ExpectNear(EvalOn(line, 15), VekMathPoint2D(3, 15));
  ExpectNear(line->EvalPoint(15), {10, 23, 45});
  line->SetLimits(10, 30);
  ExpectNear(line->GetStart(), VekMathPoint2D(3, 10));
  ExpectNear(line->GetEnd(), VekMathPoint2D(3, 30));

  VekPCircle* arc = factory->CreatePCircle({0, 0}, 10, 0, VekPI, view);
  ExpectNear(EvalOn(arc, 5 * VekPI), VekMathPoint2D(0, 10));
  VekMathVector2D d1, d2;
  arc->EvalOnSurface(5 * VekPI, nullptr, &d1, &d2);
  ExpectNear(d1, VekMathVector2D(-1, 0));
  ExpectNear(d2, VekMathVector2D(0, -0.1));
  VekSurLimits limits;
  arc->GetSurLimits(limits);
  ExpectNear(limits.GetLow(), VekMathPoint2D(-10, 0));
  ExpectNear(limits.GetHigh(), VekMathPoint2D(10, 10));
  VekMathBox box;
  arc->GetBoundingBox(box);
  ExpectNear(box.GetLow(), {10, 10, 30});
  ExpectNear(box.GetHigh(), {10, 30, 40});

  VekPEllipse* ellipse = factory->CreatePEllipse({5, 5}, 20, 10, VekPIBY2, 0, 2 * VekPI, view);
  ExpectNear(EvalOn(ellipse, 0), VekMathPoint2D(5, 25));
  ellipse->GetSurLimits(limits);
  ExpectNear(limits.GetLow(), VekMathPoint2D(-5, -15));
  ExpectNear(limits.GetHigh(), VekMathPoint2D(15, 25));
  EXPECT_NEAR(Spline()->EvalPoint(Spline()->GetEndParam()).GetY(), 10, 1e-6);
}

TEST_F(Curves, SplinesTouchEachSideOfTheirBox) {
  VekMathSetOfPointsND points(2);
  double corners[][2] = {{0, 0}, {1, 5}, {3, -4}, {7, 6}, {2, 8}, {-1, 1}};
  for (double* corner : corners) points.AddPoint(corner);
  VekPSpline* wave = factory->CreatePSpline(points, view);
  const double start = wave->GetStartParam(), length = wave->GetEndParam() - start;
  for (const auto& [from, to] : {std::pair(0.0, 1.0), {0.13, 0.78}, {0.41, 0.44}}) {
    SCOPED_TRACE(from);
    wave->SetLimits(start + from * length, start + to * length);
    VekSurLimits limits;
    wave->GetSurLimits(limits);
    double low[] = {1e9, 1e9}, high[] = {-1e9, -1e9};
    constexpr int kSteps = 20000;
    for (int i = 0; i <= kSteps; ++i) {
      const VekSurParam at = EvalOn(wave, start + (from + (to - from) * i / kSteps) * length);
      low[0] = std::min(low[0], at.GetX());
      high[0] = std::max(high[0], at.GetX());
      low[1] = std::min(low[1], at.GetY());
      high[1] = std::max(high[1], at.GetY());
    }
    ExpectNear(limits.GetLow(), VekMathPoint2D(low[0], low[1]));
    ExpectNear(limits.GetHigh(), VekMathPoint2D(high[0], high[1]));
  }
}

TEST_F(Curves, ArcsThroughThreePoints) {
  struct {
    const char* name;
    VekMathPoint2D start, middle, end;
    double from, to;
  } cases[] = {{"counter-clockwise", {10, 0}, {0, 10}, {-10, 0}, 0, 180},
               {"clockwise comes out the other way", {-10, 0}, {0, 10}, {10, 0}, 0, 180},
               {"the long way", {0, -10}, {10, 0}, {-10, 0}, -90, 180},
               {"closed", {10, 0}, {-10, 0}, {10, 0}, 0, 360}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekPCircle* arc = factory->CreatePCircle(c.start, c.middle, c.end, view);
    EXPECT_NEAR(arc->GetRadius(), 10, 1e-9);
    ExpectNear(arc->GetCenter(), VekMathPoint2D(0, 0));
    EXPECT_NEAR(arc->GetStartAngle() * 180 / VekPI, c.from, 1e-6);
    EXPECT_NEAR(arc->GetEndAngle() * 180 / VekPI, c.to, 1e-6);
  }
}

TEST_F(Curves, RefuseWhatMakesNoSense) {
  VekMathSetOfPointsND onePoint(2);
  double p[] = {1, 1};
  onePoint.AddPoint(p);
  onePoint.AddPoint(p);
  EXPECT_THROW(factory->CreateLine({1, 2, 3}, {1, 2, 3}), VekErrorPtr<VekGeoObInError>);
  EXPECT_THROW(factory->CreatePLine({1, 2}, {1, 2}, view), VekErrorPtr<VekGeoObInError>);
  EXPECT_THROW(factory->CreatePCircle({0, 0}, 0, 0, 1, view), VekErrorPtr<VekError>);
  EXPECT_THROW(factory->CreatePCircle({0, 0}, {1, 1}, {2, 2}, view), VekErrorPtr<VekError>);
  EXPECT_THROW(factory->CreatePSpline(onePoint, view), VekErrorPtr<VekError>);
  EXPECT_THROW(factory->CreatePlane({0, 0, 0}, VekMathVector(1, 0, 0), VekMathVector(2, 0, 0)),
               VekErrorPtr<VekError>);
}

// Each class is known by the names and numbers that others ask for.
TEST_F(Curves, AnswerForWhatTheyAre) {
  struct {
    VekGeometry* object;
    const char* name;
    int kind;
  } cases[] = {{factory->CreatePLine({0, 0}, {1, 0}, view), "VekPLine", VekKindPLine},
               {factory->CreatePCircle({0, 0}, 1, 0, 1, view), "VekPCircle", VekKindPCircle},
               {factory->CreatePEllipse({0, 0}, 2, 1, 0, 0, 1, view), "VekPEllipse", VekKindCurve},
               {Spline(), "VekPSpline", VekKindCurve},
               {factory->CreateCircle(VekMathPlane(), 5), "VekCircle", VekKindCircle},
               {view, "VekPlaneZul", VekKindPlane},
               {factory->CreatePointOnSurface(view, {1, 2}), "VekPointOnSurface", VekKindPoint}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_TRUE(c.object->IsAKindOf(c.name));
    EXPECT_TRUE(c.object->IsAKindOf("VekGeometry"));
    EXPECT_TRUE(c.object->IsATypeOf(c.kind));
    EXPECT_FALSE(c.object->IsATypeOf(VekKindCylinder));
    EXPECT_EQ(VekPCurve_var(c.object) != nullptr, c.object->IsAKindOf("VekPCurve") != 0);
    EXPECT_TRUE(VekIGenericNamed_var(c.object) && LifeCycleObject_var(c.object) &&
                VekIZulObject_var(c.object));
    EXPECT_EQ(c.object->GetContainer(), factory.Get());
  }
}

// Moves keep the view's plane: the coordinates change, for every kind of curve and also with a mirror.
TEST_F(Curves, MoveWithinTheirPlane) {
  VekMathTransformation turn(VekPIBY2, {10, 20, 30}, {1, 0, 0}), shift(VekMathVector(0, 5, 7));
  VekMathTransformation mirror({{1, 0, 0}, {0, -1, 0}, {0, 0, 1}}, VekMathVector(0, 40, 0));
  VekPCurve* curves[] = {factory->CreatePLine({1, 2}, {8, 3}, view),
                         factory->CreatePCircle({4, 1}, 3, 0.5, 2.5, view),
                         factory->CreatePEllipse({4, 1}, 6, 3, 0.3, 0.5, 2.5, view), Spline()};
  for (VekPCurve* curve : curves)
    for (const VekMathTransformation& place : {turn, shift, mirror, shift * turn * mirror}) {
      SCOPED_TRACE(curve->IsA());
      VekTransfoManager manager(place, factory, 10);
      manager.Add(curve);
      manager.Run();
      VekPCurve_var moved = manager.ReadImage(curve);
      ASSERT_TRUE(moved && moved != curve);
      EXPECT_EQ(moved->GetSurface(), view);
      VekCrvLimits from, to;
      curve->GetLimits(from);
      moved->GetLimits(to);
      VekMathPoint ends[] = {place * curve->EvalPoint(from.GetStart()),
                             place * curve->EvalPoint(from.GetEnd())};
      // Circles and ellipses always run counter-clockwise: a mirror exchanges their ends.
      bool isExchanged = moved->EvalPoint(to.GetStart()).DistanceTo(ends[0]) > 1e-6;
      ExpectNear(moved->EvalPoint(to.GetStart()), ends[isExchanged]);
      ExpectNear(moved->EvalPoint(to.GetEnd()), ends[!isExchanged]);
      ExpectNear(moved->EvalPoint(to.GetParam(0.5)), place * curve->EvalPoint(from.GetParam(0.5)));
    }
  // In place, for what lives in the destination already.
  VekTransfoManager inPlace(shift, factory, 50);
  inPlace.Add(curves[0]);
  inPlace.Run();
  EXPECT_EQ(inPlace.ReadImage(curves[0]), curves[0]);
  ExpectNear(static_cast<VekPLine*>(curves[0])->GetStart(), VekMathPoint2D(6, 9));
  EXPECT_THROW(curves[1]->Transform({{{2, 0, 0}, {0, 1, 0}, {0, 0, 3}}, {}}), VekErrorPtr<VekGeoObInError>);
}

TEST_F(Curves, AreMeasured) {
  struct {
    VekCurve* curve;
    double length, tolerance;
  } cases[] = {{factory->CreatePLine({0, 0}, {30, 40}, view), 50, 1e-9},
               {factory->CreatePCircle({0, 0}, 10, 0, VekPI, view), 10 * VekPI, 1e-9},
               {Spline(), 10 * VekPI, 1e-2},
               {factory->CreatePEllipse({0, 0}, 10, 5, 0, 0, 2 * VekPI, view), 48.4422411, 1e-5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.curve->IsA());
    VekOwned<VekMassProperties1D> length(VekPGMCreateMassProperties1D(nullptr, c.curve));
    EXPECT_NEAR(length->GetLength(), c.length, c.tolerance);
    VekCrvParam start = c.curve->GetStartParam(), quarter = length->GetParamAtLength(start, c.length / 4);
    EXPECT_NEAR(length->GetLength(start, quarter), c.length / 4, 1e-5);
    EXPECT_NEAR(length->GetLength(quarter, start), -c.length / 4, 1e-5);

    VekOwned<VekCurveTessellator> chords(
        VekZulCreateCurveTessellator(c.curve, start, c.curve->GetEndParam(), 0.01));
    chords->Run();
    VekMathPoint* points = nullptr;
    int count = 0;
    chords->GetPoints(points, count);
    std::unique_ptr<VekMathPoint[]> owner(points);
    double sum = 0;
    for (int i = 1; i < count; ++i) sum += points[i].DistanceTo(points[i - 1]);
    ExpectNear(points[0], c.curve->EvalPoint(start));
    ExpectNear(points[count - 1], c.curve->EvalPoint(c.curve->GetEndParam()));
    EXPECT_NEAR(sum, c.length, 0.05);
  }
}

TEST_F(Curves, FindTheClosestPointWithinTheirLimits) {
  VekPCircle* arc = factory->CreatePCircle({0, 0}, 10, 0, VekPI, view);
  struct {
    VekMathPoint2D from;
    double distance, parameter;
  } cases[] = {{{0, 25}, 15, 5 * VekPI}, {{0, 4}, 6, 5 * VekPI}, {{12, -5}, std::hypot(2, 5), 0}};
  for (const auto& c : cases) {
    VekOwned<VekDistanceMin> closest(VekZulCreateDistanceMin(factory, nullptr, view->EvalPoint(c.from), arc));
    closest->Run();
    EXPECT_NEAR(closest->GetDistance(), c.distance, 1e-6);
    EXPECT_NEAR(closest->GetCurveParam(), c.parameter, 1e-6);
  }
}

// The item split cuts curves where a profile crosses them, in their own order.
TEST_F(Curves, CrossEachOther) {
  VekPCircle* circle = factory->CreatePCircle({0, 0}, 10, 0, 2 * VekPI, view);
  const double angle = std::acos(0.65);
  const struct {
    const char* name;
    VekPCurve* curve;
    std::vector<double> crossings;
  } cases[] = {
      {"a line", factory->CreatePLine({-20, 0}, {20, 0}, view), {10, 30}},
      {"a circle whose center lies well within",
       factory->CreatePCircle({6, 0}, 5, 0, 2 * VekPI, view),
       {5 * angle, 5 * (2 * VekPI - angle)}},
      {"an arc of it", factory->CreatePCircle({6, 0}, 5, VekPI, 2 * VekPI, view), {5 * (2 * VekPI - angle)}},
      {"the rest of it", factory->CreatePCircle({6, 0}, 5, 1, 5, view), {}},
      {"a circle within", factory->CreatePCircle({2, 0}, 5, 0, 2 * VekPI, view), {}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekOwned<VekPCurveIntersection> crossing(
        VekPGMCreateIntersectionPCrvPCrv(factory, nullptr, circle, c.curve));
    crossing->Run();
    ASSERT_EQ(crossing->GetNbPoints(), static_cast<int>(c.crossings.size()));
    VekCrvParam at;
    for (int i = 0; i < crossing->GetNbPoints(); ++i) {
      EXPECT_TRUE(crossing->GetPointOnCurve2(i + 1, at));
      EXPECT_NEAR(at, c.crossings[i], 1e-6);
    }
    EXPECT_FALSE(crossing->GetPointOnCurve2(crossing->GetNbPoints() + 1, at));
  }
}
