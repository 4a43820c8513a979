/*
 * Checks plane geometry that is drawn in a drawing view and read back through the interfaces of
 * curves and sketches. A fixture makes a view and uses it as the factory for lines, circles,
 * polylines and ellipses. The tests then measure the curves, join two lines at one point, and save
 * a drawing to read its elements from the file. Parameters along a curve are lengths here, so half
 * of the range is the middle of the curve.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/math/transformations.h"
#include "tests/support/drawings.h"

namespace {

struct SketchFixture : DrawingFixture {
  // The order of the members matters: they are initialised from top to bottom, and make is
  // obtained from view.
  VekIView_var view = AddView(0, 0, "Sketch");
  VekI2DWFFactory_var make = view;
};

constexpr double kOrigin[2] = {0, 0};

TEST(Sketch, EveryKindOfCurveIsKnownByItsLength) {
  SketchFixture f;
  const double to[2] = {3, 4}, x[2] = {1, 0}, zigzag[] = {0, 0, 10, 0, 10, 10};
  // The middle lies at half the length. The polyline runs 10 right and 10 up, so 20 / 2 = 10 ends
  // at the corner (10, 0). The ellipse has half axes 2 and 1, and half its circumference is 4.844.
  const struct {
    const char* name;
    VekI2DCurve_var curve;
    double length;
    VekMathPoint2D middle;
  } cases[] = {{"line", f.make->CreateLine(kOrigin, to), 5, {1.5, 2}},
               {"half circle", f.make->CreateCircle(kOrigin, 10, 0, VekPI), 10 * VekPI, {0, 10}},
               {"polyline", f.make->CreateCurve(3, zigzag, 0), 20, {10, 0}},
               {"half ellipse", f.make->CreateEllipse(kOrigin, x, 2, 1, 0, VekPI), 4.84422411, {0, 1}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_TRUE(c.curve);
    double from = 0, end = 0, point[2], parameter = 0, distance = 0;
    c.curve->GetParamRange(&from, &end);
    EXPECT_NEAR(c.length, end - from, 1e-4);
    c.curve->EvalPoint(end / 2, point);
    EXPECT_NEAR(c.middle.GetX(), point[0], 1e-3);
    EXPECT_NEAR(c.middle.GetY(), point[1], 1e-3);
    IDMCurve2D_var curve = c.curve;
    // The way back: the point just evaluated must project to the parameter it came from, at
    // distance 0.
    curve->ProjectPoints(1, point, nullptr, &distance, &parameter, nullptr);
    EXPECT_NEAR(end / 2, parameter, 1e-3);
    EXPECT_NEAR(0, distance, 1e-6);
    VekISketch_var sketch;
    VekISketchElement_var(c.curve)->GetSketch(VekISketch::ClassId(),
                                              reinterpret_cast<void**>(sketch.Receive()));
    EXPECT_TRUE(sketch == f.view);
  }
}

TEST(Sketch, NeighboursShareTheirPoints) {
  SketchFixture f;
  const double a[2] = {10, 0}, b[2] = {10, 10}, moved[2] = {12, 1};
  VekI2DLine_var first = f.make->CreateLine(kOrigin, a), second = f.make->CreateLine(a, b);
  // Hands over the point object, not its coordinates, so the change of the first line's end below
  // also moves the start of the second line.
  second->SetStartPoint(first->GetEndPoint());
  first->SetEndPoints(kOrigin, moved);
  double start[2], end[2];
  second->GetEndPoints(start, end);
  EXPECT_EQ(12, start[0]);
  EXPECT_EQ(1, start[1]);
  VekListValVekI2DWFGeometry_var both;
  both.Append(first);
  both.Append(second);
  // The end stands at 12, so one move by 1 gives 13, while a move for each curve would give 14.
  VekISketch_var(f.view)->Translate(both, 1, 0);
  first->GetEndPoints(start, end);
  EXPECT_DOUBLE_EQ(13, end[0]);  // moved once, though it belongs to both
}

TEST(Sketch, ElementsAreListedByKindAndSurviveSaving) {
  std::string path = testing::TempDir() + "sketch.drawing";
  {
    SketchFixture f;
    const double a[2] = {10, 0}, x[2] = {1, 0}, u[3] = {0, 1, 0}, v[3] = {0, 0, 1}, o[3] = {5, 0, 0};
    f.make->CreateLine(kOrigin, a);
    f.make->CreateCircle(kOrigin, 5);
    f.make->CreateEllipse(kOrigin, x, 2, 1, 0, 1);
    VekISketch_var(f.view)->SetAbsoluteAxis(o, u, v);
    f.document->Save(path);
  }
  VekDocument_var document = VekDocument::Open(path);
  VekISheet_var sheet = VekGetDrawing(document)->GetSheets()[1];
  // These lists count from 1, as curves[3] below shows for a list of three.
  VekISketch_var sketch = sheet->GetViews()[3];
  VekListValVekI2DWFGeometry_var curves, circles;
  // The circle and the ellipse are curves as well, so the circle is found under both names.
  sketch->GetComponents("VekI2DCurve", curves);
  sketch->GetComponents("VekI2DCircle", circles);
  EXPECT_EQ(3, curves.Size());
  EXPECT_EQ(1, circles.Size());
  double length = 0, start = 0, origin[3], u[3], v[3];
  VekI2DCurve_var(curves[3])->GetParamRange(&start, &length);
  EXPECT_GT(length, 1);
  sketch->GetAbsoluteAxis(origin, u, v);
  EXPECT_EQ(5, origin[0]);
  EXPECT_EQ(1, v[2]);
}

}  // namespace
