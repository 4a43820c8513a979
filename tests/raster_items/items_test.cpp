/*
 * Checks the drawing items that stand for single primitives of a raster result: what they belong
 * to, their geometry as 2D curves, their look, their deletion, and the plain elements that
 * isolation makes of a whole result. An item comes either from the stabilizer's GetDrawItems,
 * whose list counts from 1, or from MakeRasterItem, which takes a primitive and its index from 0.
 * Converting an item to another interface handle asks it for that interface, and an empty handle
 * means no. Tests of geometry alone pass no stabilizer, so there the primitive is the sole source
 * of the answers.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/drafting/elements.h"
#include "platform/drafting/views.h"
#include "platform/runtime/documents.h"
#include "platform/sketch/sketches.h"
#include "tests/raster_items/raster_result.h"

namespace {

// Primitives take angles as float while curves answer in double, so results that derive from this
// value are compared with a tolerance.
constexpr double kPi = VekPI;

TEST(RasterItem, IsGeneratedGeometry) {
  const RasterResult result;
  result.Add({0, 0, 4, 0, 4, 4}, Vek2DLineGP::kOpen);
  result.Add({0, 0, 4, 0}, Vek2DLineGP::kSegments);
  const VekListValVekIDrawItem_var items = result.stabilizer->GetDrawItems();
  ASSERT_EQ(items.Size(), 2);
  // Lists count from 1, so items[2] is the second line added, the primitive at index 1; the alias
  // carries the same number.
  const VekIDrawItem_var item = items[2];
  EXPECT_EQ(VekIAlias_var(item)->GetAlias(), "Raster line 2");
  EXPECT_TRUE(VekIDrwEltInView_var(item)->GetView() == result.view);
  // The view itself answers as the sketch of the item, so the handle filled here must equal the
  // view of the fixture.
  VekISketch_var sketch;
  EXPECT_EQ(VekISketchElement_var(item)->GetSketch(VekISketch::ClassId(), sketch.ReceiveAny()), S_OK);
  EXPECT_TRUE(sketch == result.view);
  // GetTransfo hands over a transformation that the caller must delete. Its vector is the one the
  // fixture gave when it created the stabilizer.
  const std::unique_ptr<VekMathTransformation> placement(item->GetTransfo());
  EXPECT_EQ(placement->GetVector(), VekMathVector(1, 2, 3));
  // Two calls of GetDrawItems give equal items for the same primitive, so an item can be compared
  // across lists.
  EXPECT_TRUE(item == result.stabilizer->GetDrawItems()[2]);
  EXPECT_FALSE(item == items[1]);
  // The item was fetched before the section data was set, yet gives it afterwards: it asks the
  // stabilizer each time and keeps no copy.
  EXPECT_EQ(item->GetSectionData(), nullptr);
  result.stabilizer->SetSectionData(result.feature, 1);
  EXPECT_TRUE(item->GetSectionData() == result.feature);
}

TEST(RasterItem, HasTheGeometryOfItsPrimitive) {
  // Three corners, of which a primitive reads as many as its count says: with 2 the last corner is
  // ignored and a straight line is left.
  const float center[] = {10, 0}, corners[] = {0, 0, 4, 0, 4, 4};
  const float half = static_cast<float>(kPi), quarter = half / 2;
  // Polylines are measured by length: the two sides of 4 give the range 0 to 8, and the closed
  // triangle adds its third side, the square root of 32, for about 13.66. Circles and ellipses are
  // measured by angle. The tangent has length 1 and belongs to the start: an arc that begins at
  // -90 degrees starts at (10, -2) and heads along (1, 0). The period is 0 except for the full
  // circle; the triangle closes too but has none.
  const struct {
    const char* name;
    VekGraphicPrimitive* primitive;
    IID kind;
    double range[2], low[2], high[2], start[2], tangent[2], period;
  } cases[] = {
      {"line", new Vek2DLineGP(corners, 2), IDMLine2D::ClassId(), {0, 4}, {0, 0}, {4, 0}, {0, 0}, {1, 0}, 0},
      {"polyline",
       new Vek2DLineGP(corners, 3, 1, 1),
       IDMCurve2D::ClassId(),
       {0, 8},
       {0, 0},
       {4, 4},
       {0, 0},
       {1, 0},
       0},
      {"triangle",
       new Vek2DLineGP(corners, 3, 1, 2),
       IDMCurve2D::ClassId(),
       {0, 8 + std::sqrt(32.0)},
       {0, 0},
       {4, 4},
       {0, 0},
       {1, 0},
       0},
      {"half circle",
       new Vek2DArcCircleGP(center, 2, 0, half),
       IDMCircle2D::ClassId(),
       {0, kPi},
       {8, 0},
       {12, 2},
       {12, 0},
       {0, 1},
       0},
      {"arc over angle 0",
       new Vek2DArcCircleGP(center, 2, -quarter, quarter),
       IDMCircle2D::ClassId(),
       {-kPi / 2, kPi / 2},
       {10, -2},
       {12, 2},
       {10, -2},
       {1, 0},
       0},
      {"circle",
       new Vek2DArcCircleGP(center, 2, 0, 2 * half),
       IDMCircle2D::ClassId(),
       {0, 2 * kPi},
       {8, -2},
       {12, 2},
       {12, 0},
       {0, 1},
       2 * kPi},
      {"ellipse",
       new Vek2DArcEllipseGP(center, 3, 1, 0, quarter, 0),
       IDMEllipse2D::ClassId(),
       {0, kPi / 2},
       {10, 0},
       {13, 1},
       {13, 0},
       {0, 1},
       0},
      {"upright ellipse",
       new Vek2DArcEllipseGP(center, 1, 3, 0, quarter, quarter),
       IDMEllipse2D::ClassId(),
       {0, kPi / 2},
       {10, 0},
       {11, 3},
       {11, 0},
       {0, 1},
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The table has plain pointers, so this handle holds the primitive for as long as the pass
    // works with its item.
    const VekGraphicPrimitive_var held = c.primitive;
    const VekDrwItem_var item = MakeRasterItem(c.primitive, 0, nullptr);
    const IDMCurve2D_var curve = item;
    ASSERT_TRUE(curve);
    IID kind;
    double start = 0, end = 0, a[2], b[2];
    int degenerate = 0;
    // The curve names its most specific interface, such as a line or a circle, and a polyline
    // falls back to the general curve. The item must then support what was named.
    EXPECT_EQ(curve->GetInterfaceID(&kind), S_OK);
    EXPECT_TRUE(kind == c.kind);
    EXPECT_TRUE(item->Supports(kind));
    EXPECT_EQ(curve->GetParamRange(&start, &end), S_OK);
    EXPECT_NEAR(start, c.range[0], 1e-6);
    EXPECT_NEAR(end, c.range[1], 1e-6);
    EXPECT_EQ(curve->GetBoundingBox(a, b), S_OK);
    for (int i : {0, 1}) {
      // Corners pass through float, hence a wider tolerance than for the parameters.
      EXPECT_NEAR(a[i], c.low[i], 1e-5);
      EXPECT_NEAR(b[i], c.high[i], 1e-5);
    }
    EXPECT_EQ(curve->GetEndPoints(a, b), S_OK);
    // The tangents overwrite b, which held the end point, while a still holds the start point.
    // That lets one loop check both.
    EXPECT_EQ(curve->EvalTangents(1, &start, b), S_OK);
    for (int i : {0, 1}) {
      EXPECT_NEAR(a[i], c.start[i], 1e-5);
      EXPECT_NEAR(b[i], c.tangent[i], 1e-5);
    }
    // The period is written to a[0]; the array is merely reused.
    EXPECT_EQ(curve->GetPeriodicity(a, &degenerate), S_OK);
    EXPECT_NEAR(a[0], c.period, 1e-6);
    EXPECT_FALSE(degenerate);
  }
}

TEST(RasterItem, EndsWhereItsCornersEnd) {
  const float corners[] = {0, 0, 4, 0, 4, 4};
  // The last argument makes bent an open polyline and ring a closed one from the same three
  // corners.
  const VekGraphicPrimitive_var line = new Vek2DLineGP(corners, 2), bent = new Vek2DLineGP(corners, 3, 1, 1),
                                ring = new Vek2DLineGP(corners, 3, 1, 2);
  const double outside = -1;
  // The 7s are a mark: if they are still there after a failed call, nothing was written.
  double point[] = {7, 7}, end[2];
  // A polyline has no direction to go on in before its first corner, so the parameter -1 is
  // refused.
  EXPECT_EQ(IDMCurve2D_var(MakeRasterItem(bent, 0, nullptr))->EvalPoints(1, &outside, point), E_FAIL);
  EXPECT_EQ(point[0], 7);
  // A straight line goes on past its ends: from (0, 0) along (1, 0), the parameter -1 gives x =
  // -1.
  EXPECT_EQ(IDMCurve2D_var(MakeRasterItem(line, 0, nullptr))->EvalPoints(1, &outside, point), S_OK);
  EXPECT_EQ(point[0], -1);
  // A closed polyline ends at its first corner, so y is 0; the last corner of the array would give
  // 4.
  EXPECT_EQ(IDMCurve2D_var(MakeRasterItem(ring, 0, nullptr))->GetEndPoints(point, end), S_OK);
  EXPECT_EQ(end[1], 0);
}

// Dimensions project points that lie beside the line, and beyond it.
TEST(RasterItem, GoesOnAsAStraightLine) {
  // The second pair of ends is the same point twice, which makes a line without length or
  // direction.
  const float ends[] = {0, 0, 4, 0}, twice[] = {1, 2, 1, 2};
  const VekGraphicPrimitive_var drawn = new Vek2DLineGP(ends, 2), dot = new Vek2DLineGP(twice, 2);
  const IDMCurve2D_var line = MakeRasterItem(drawn, 0, nullptr);
  // The first point lies 3 above the line and 5 before its start, the second 2 below it and 6 past
  // its end at 4. The feet are therefore the parameters -5 and 10, not cut to the range 0 to 4,
  // and the distances have no sign.
  const double points[] = {-5, 3, 10, -2}, parameters[] = {-1, 4};
  double distances[2], feet[2], first[] = {7, 7, 7, 7}, second[4];
  EXPECT_EQ(line->ProjectPoints(2, points, nullptr, distances, feet, nullptr), S_OK);
  EXPECT_EQ(feet[0], -5);
  EXPECT_EQ(feet[1], 10);
  EXPECT_EQ(distances[0], 3);
  EXPECT_EQ(distances[1], 2);
  // Derivatives, unlike points, are refused outside the range. The parameter -1 fails and its slot
  // keeps the 7s, but the loop goes on: the parameter 4 still gets its slope of 1 in first[2],
  // though the call as a whole fails.
  EXPECT_EQ(line->EvalDerivatives(2, parameters, first, second, nullptr), E_FAIL);
  EXPECT_EQ(first[0], 7);
  EXPECT_EQ(first[2], 1);
  // Either output may be null when it isn't wanted. This call passes the parameter 4 alone, which
  // is in range, so it succeeds.
  EXPECT_EQ(line->EvalDerivatives(1, parameters + 1, nullptr, second, nullptr), S_OK);

  const IDMCurve2D_var point = MakeRasterItem(dot, 0, nullptr);
  int degenerate = 0;
  // This is where a caller learns that the line has shrunk to a point; the call itself succeeds.
  EXPECT_EQ(point->GetPeriodicity(distances, &degenerate), S_OK);
  EXPECT_TRUE(degenerate);
  EXPECT_EQ(point->EvalPoints(1, parameters, first), E_FAIL);
  EXPECT_EQ(point->EvalTangents(1, parameters, first), E_FAIL);
  // Even though the call fails it fills its outputs: the origin is the point (1, 2), and the
  // direction is zero.
  EXPECT_EQ(IDMLine2D_var(point)->GetOriginAndDirection(first, second), E_FAIL);
  EXPECT_EQ(first[1], 2);
  EXPECT_EQ(second[0], 0);
}

TEST(RasterItem, MeasuresAlongCircles) {
  const float center[] = {0, 0};
  const VekGraphicPrimitive_var arc = new Vek2DArcCircleGP(center, 2, 0, static_cast<float>(kPi));
  const IDMCurve2D_var curve = MakeRasterItem(arc, 0, nullptr);
  double length = 0, parameter = 0;
  // The interval from -1 to 10 is cut to the arc's own, 0 to pi. With radius 2 that makes a length
  // of 2 * pi.
  EXPECT_EQ(curve->GetLengthBetween(-1, 10, &length), S_OK);
  EXPECT_NEAR(length, 2 * kPi, 1e-6);
  // Going 10 along the arc from pi / 2 would mean 5 more in angle at radius 2, past the end, so
  // the answer stops at pi.
  EXPECT_EQ(curve->GetParamAtLength(kPi / 2, 10, &parameter), S_OK);
  EXPECT_NEAR(parameter, kPi, 1e-6);
}

// The engine draws them by their corners.
TEST(RasterItem, IsACircleWhenItLooksLikeOne) {
  const RasterResult result;
  // Far from the origin on purpose: near 1000, neighbouring float values lie about 0.00006 apart,
  // so the corners are rounded and the circle has to be found in spite of it. The tolerance of
  // 0.0001 below follows from this.
  const VekMathPoint2D middle(1000, -20);
  // Gives the corners of a circle of radius 5 as x, y pairs. The share says how far round to go:
  // 40 corners and 0.4 keep indices 0 to 16, which is 144 degrees. A stretch other than 1 scales y
  // and makes an ellipse. The first corner isn't repeated at the end, so a full circle needs a
  // closed line.
  auto trace = [&](int corners, double share, double stretch = 1) {
    std::vector<float> xy;
    for (int i = 0; i < corners; ++i) {
      const double angle = 2 * kPi * i / corners;
      if (i > share * corners) break;
      xy.push_back(static_cast<float>(middle.GetX() + 5 * std::cos(angle)));
      xy.push_back(static_cast<float>(middle.GetY() + 5 * stretch * std::sin(angle)));
    }
    return xy;
  };
  std::vector<float> covered = trace(40, 0.4);
  // Moves the first corner halfway to the second, as if something covered part of that side. The
  // new end lies on the chord, about 0.015 inside the circle, so not every corner is at the full
  // radius.
  for (int i : {0, 1}) covered[i] = (covered[i] + covered[i + 2]) / 2;
  // The rows that must fail mark the limits: 0.06 of 40 corners leaves 3 corners over 18 degrees,
  // a hexagon has its corners on a circle but too few of them, and a stretch of 0.99 is off by up
  // to 0.05.
  const struct {
    const char* name;
    std::vector<float> xy;
    int kind;
    unsigned lineType;
    bool isCircle;
  } cases[] = {{"circle", trace(40, 1), Vek2DLineGP::kClosed, 1, true},
               {"as a zig-zag", trace(40, 1), Vek2DLineGP::kClosed, 0, true},
               {"arc that ends between two corners", covered, Vek2DLineGP::kOpen, 1, true},
               {"arc too short to tell", trace(40, 0.06), Vek2DLineGP::kOpen, 1, false},
               {"hexagon", trace(6, 1), Vek2DLineGP::kClosed, 1, false},
               {"ellipse", trace(40, 1, 0.99), Vek2DLineGP::kClosed, 1, false},
               {"line", {0, 0, 5, 5}, Vek2DLineGP::kSegments, 1, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Goes through the stabilizer because line type 0 turns the line into a zig-zag there; the
    // item must see the circle beneath it.
    VekGraphicPrimitive* line = result.Add(c.xy, c.kind, 0, c.lineType);
    // Earlier rows stay in the result, so the index is that of the line just added.
    const IDMCircle2D_var circle = MakeRasterItem(line, result.Count() - 1, result.stabilizer);
    ASSERT_EQ(bool(circle), c.isCircle);
    double center[2], radius = 0;
    // For rows that are no circle the handle is empty and must not be used.
    if (!circle) continue;
    EXPECT_EQ(circle->GetCenterAndRadius(center, &radius), S_OK);
    constexpr double kSinglePrecision = 1e-4;
    EXPECT_NEAR(radius, 5, kSinglePrecision);
    EXPECT_NEAR(center[0], middle.GetX(), kSinglePrecision);
    EXPECT_NEAR(center[1], middle.GetY(), kSinglePrecision);
  }
  const float center[] = {1, 2};
  double found[2], radius = 0;
  // A primitive that is an arc already knows its radius, so the comparison can be exact, without
  // the tolerance needed for corners.
  const VekGraphicPrimitive_var arc = new Vek2DArcCircleGP(center, 3, 0, 1);
  EXPECT_EQ(IDMCircle2D_var(MakeRasterItem(arc, 0, nullptr))->GetCenterAndRadius(found, &radius), S_OK);
  EXPECT_EQ(radius, 3);
}

TEST(RasterItem, ChangesItsLook) {
  const RasterResult result;
  result.Add({0, 0, 50, 0}, Vek2DLineGP::kSegments, 9);
  const VekIDrawItem_var item = result.stabilizer->GetDrawItems()[1];
  // Red 300 is out of range and ends as 0, not as 255. The colour holds red in its highest byte,
  // then green and blue: 0x0014FFFF is red 0, green 20, blue 255.
  EXPECT_EQ(item->SetColor(VekLookOfItem, 300, 20, 255), S_OK);
  // Accepted like a valid width, but the thickness is 1 afterwards.
  EXPECT_EQ(item->SetWidth(VekLookOfItem, 56), S_OK);
  EXPECT_EQ(item->SetLineType(VekLookOfItem, 0), S_OK);
  VekGraphicAttributeSet attributes;
  result.stabilizer->GetPrimitiveAttributes(0, &attributes);
  EXPECT_EQ(attributes.color, 0x0014FFFFu);
  EXPECT_EQ(attributes.GetThickness(), 1u);
  EXPECT_EQ(attributes.GetLineType(), 0u);
  // Line type 0 gives the stored primitive real kinks, while the item still measures the straight
  // line from 0 to 50. The tag must survive the change of points.
  EXPECT_GT(ReadPolyline(result.stabilizer->GetPrimitive(0)).CountSegments(), 1);
  double start = 0, end = 0;
  EXPECT_EQ(IDMCurve2D_var(item)->GetParamRange(&start, &end), S_OK);
  EXPECT_EQ(end, 50) << "without the kinks";
  EXPECT_EQ(result.stabilizer->GetPrimitive(0)->GetTag(), 9u);
  // Leaving line type 0 takes the kinks out again, back to one segment.
  EXPECT_EQ(item->SetLineType(VekLookOfItem, 70), S_OK);
  EXPECT_EQ(ReadPolyline(result.stabilizer->GetPrimitive(0)).CountSegments(), 1);
  int count = 0;
  VekMathPoint2D* points = nullptr;
  EXPECT_EQ(item->GetDiscretisation(0, 50, 0, &count, &points), S_OK);
  // The points come as a new array that belongs to the caller. A straight line needs no more than
  // its two ends.
  const std::unique_ptr<VekMathPoint2D[]> owned(points);
  EXPECT_EQ(count, 2);

  const VekIVisProperties_var look = item;
  VekVisPropertiesValues values;
  // A line has no symbol, and it answers for lines but not for points; a marker does the reverse.
  EXPECT_EQ(look->GetPropertiesAtt(values, VekPropertySymbol, VekGeomLines), E_FAIL);
  EXPECT_EQ(look->GetPropertiesAtt(values, VekPropertyColor, VekGeomLines), S_OK);
  // Starts at 9 so that the expected 0 shows that the value was really written.
  unsigned red = 9, green = 0, blue = 0;
  values.GetColor(red, green, blue);
  EXPECT_EQ(red, 0u);
  EXPECT_EQ(look->IsGeomTypeDefined(VekGeomPoints), E_FAIL);
  EXPECT_EQ(look->ResetPropertiesAtt(VekPropertyColor, VekGeomLines), E_NOTIMPL);
}

TEST(RasterItem, PointsKeepTheirSymbol) {
  const RasterResult result;
  const float xy[] = {3, 4, 5, 6};
  result.stabilizer->AddPrimitive(new Vek2DMarkerGP(xy, 2, 1), {});
  EXPECT_EQ(result.stabilizer->GetDrawItems().Size(), 0);  // lines only
  // GetDrawItems lists lines and leaves markers out, so the item is made straight from the
  // primitive.
  const VekDrwItem_var point = MakeRasterItem(result.stabilizer->GetPrimitive(0), 0, result.stabilizer);
  const VekIDrawItem_var item = point;
  int symbol = 0;
  // For a point the line type stands for its symbol, and the next call reads it back as such.
  EXPECT_EQ(item->SetLineType(VekLookOfItem, 3), S_OK);
  EXPECT_EQ(item->GetTypeFrom3D(symbol), S_OK);
  EXPECT_EQ(symbol, 3);
  VekMathPoint2D* found = nullptr;
  EXPECT_EQ(item->GetMathPoint(&found), S_OK);
  // The caller owns the point it gets. The marker has two, and the item answers with the first.
  const std::unique_ptr<VekMathPoint2D> owned(found);
  EXPECT_EQ(*found, VekMathPoint2D(3, 4));
  EXPECT_EQ(item->SetWidth(VekLookOfItem, 1), E_NOTIMPL);
  EXPECT_EQ(VekIAlias_var(item)->GetAlias(), "Raster point 1");
  EXPECT_EQ(VekIVisProperties_var(item)->IsGeomTypeDefined(VekGeomPoints), S_OK);
}

TEST(RasterItem, IsDeletedButNotCopied) {
  const RasterResult result;
  result.Add({0, 0, 50, 0}, Vek2DLineGP::kSegments);
  const VekIDrawItem_var item = result.stabilizer->GetDrawItems()[1];
  // Starts as allowed, so the call has to clear it. The refusal is not an error: the call succeeds
  // and gives a reason for the user.
  int allowed = 1;
  VekUnicodeString why;
  EXPECT_EQ(VekICCPable_var(item)->CanBeCopied(nullptr, allowed, why), S_OK);
  EXPECT_FALSE(allowed || why.IsEmpty());
  EXPECT_EQ(VekIDftDelegatedDelete_var(item)->Delete(), S_OK);
  EXPECT_EQ(result.Count(), 0);
  // The item outlives its primitive; with nothing left to remove, it fails and changes nothing.
  EXPECT_EQ(VekIDftDelegatedDelete_var(item)->Delete(), E_FAIL);
}

// As plain geometry that looks the same.
TEST(RasterResult, IsIsolated) {
  const RasterResult result;
  // Four points taken in pairs are two separate segments, and each becomes an element of its own.
  // With the closed line, the arc and the marker that makes 5.
  result.Add({0, 0, 5, 0, 0, 1, 5, 1}, Vek2DLineGP::kSegments, 0, 2);
  result.Add({0, 0, 4, 0, 4, 4}, Vek2DLineGP::kClosed);
  const float center[] = {0, 0};
  VekGraphicAttributeSet hidden;
  hidden.SetHidden(true);
  result.stabilizer->AddPrimitive(new Vek2DArcCircleGP(center, 3, 0, 1), hidden);
  result.stabilizer->AddPrimitive(new Vek2DMarkerGP(center, 1, 3), {});
  VekListValVekBaseUnknown_var made;
  EXPECT_EQ(VekIIsolate_var(result.stabilizer)->Isolate(&made), S_OK);
  ASSERT_EQ(made.Size(), 5);
  // The elements come in the order of the primitives, counted from 1: the two segments first, with
  // the line type and the colour that Add gave them.
  for (int i : {1, 2}) {
    int lineType = 0, red = 0, green = 0, blue = 0;
    EXPECT_EQ(VekDftVisPropertiesToolbox::GetLineType(made[i], lineType), S_OK);
    EXPECT_EQ(VekDftVisPropertiesToolbox::GetColor(made[i], red, green, blue), S_OK);
    EXPECT_EQ(lineType, 2);
    EXPECT_EQ(green, 20);
  }
  int isHidden = 0;
  // The fourth is the arc, which was hidden and must stay so once it is plain geometry.
  VekDftVisPropertiesToolbox::GetShowMode(made[4], isHidden);
  EXPECT_TRUE(isHidden);
  VekVisPropertiesValues look;
  VekSymbolType symbol = 0;
  EXPECT_TRUE(VekI2DPoint_var(made[5]));
  VekIVisProperties_var(made[5])->GetPropertiesAtt(look, VekPropertySymbol, VekGeomPoints);
  EXPECT_EQ(look.GetSymbolType(symbol), S_OK);
  EXPECT_EQ(symbol, 3);
  EXPECT_EQ(result.feature->IsAResultHRV(), E_FAIL);
}

}  // namespace
