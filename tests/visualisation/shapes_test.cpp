// How the modeler's curves and bodies look.
#include "tests/geometry/shapes.h"

#include <gmock/gmock.h>

#include "platform/sketch/curves.h"
#include "platform/visualisation/objects.h"
#include "tests/support/drawings.h"
#include "tests/support/features.h"

// Checks the drawable representations that curves, bodies and sketch elements hand out against the
// geometry they come from. The fixture's two helpers ask an object for its 2D or 3D visualisation
// interface and cast the representation it returns, giving null when the interface is absent or
// the representation has another type. The tests then go down to the graphic primitives and
// compare radii, angles, boxes, points and enclosed volume with the source.
class ShapeOf : public testing::Test, protected Shapes {
 protected:
  static Vek2DPrimitiveRep* Curve(VekPCurve* curve) {
    VekI2DGeoVisu_var shape = curve;
    return shape ? dynamic_cast<Vek2DPrimitiveRep*>(shape->GetRep()) : nullptr;
  }
  static VekSurfacicRep* Body(VekBaseUnknown* body) {
    VekI3DGeoVisu_var shape = body;
    return shape ? dynamic_cast<VekSurfacicRep*>(shape->GetRep()) : nullptr;
  }
  VekPlane* plane_ = Level(0);
};

TEST_F(ShapeOf, CurvesStayCurves) {
  auto* line = dynamic_cast<Vek2DLineRep*>(Curve(factory->CreatePLine({1, 2}, {3, 4}, plane_)));
  ASSERT_TRUE(line);

  auto* circle =
      dynamic_cast<Vek2DArcCircleGP*>(Curve(factory->CreatePCircle({5, 5}, 3, 1, 2, plane_))->GetGP());
  ASSERT_TRUE(circle);
  EXPECT_FLOAT_EQ(circle->GetRadius(), 3);
  EXPECT_FLOAT_EQ(circle->GetEndAngle(), 2);

  // A partial arc and a full turn. The ends of the full ellipse coincide, yet its sweep must come
  // out as 2 pi and not as 0.
  for (auto [start, end] : {std::pair(0.5, 2.5), std::pair(0.0, 2 * VekPI)}) {
    VekPCurve* curve = factory->CreatePEllipse({5, 5}, 4, 2, 0.3, start, end, plane_);
    auto* ellipse = dynamic_cast<Vek2DArcEllipseGP*>(Curve(curve)->GetGP());
    ASSERT_TRUE(ellipse);
    // Only the sweep is compared, which leaves open where the angles are counted from.
    EXPECT_NEAR(VekGetSweep(ellipse->GetStartAngle(), ellipse->GetEndAngle()), end - start, 1e-5);
    VekSurLimits limits;
    curve->GetSurLimits(limits);
    float low[2], high[2];
    ellipse->GetBox().GetCorners(low, high);
    EXPECT_NEAR(low[0], limits.GetLow().GetU(), 1e-3);
    EXPECT_NEAR(high[1], limits.GetHigh().GetV(), 1e-3);
  }
}

TEST_F(ShapeOf, SplinesBecomeArcsThatLieOnThem) {
  VekMathSetOfPointsND points(2);
  for (int i = 0; i < 9; ++i) {
    const double p[] = {10.0 * i, 15 * std::sin(i * 1.3)};
    points.AddPoint(p);
  }
  auto* curve = dynamic_cast<Vek2DCurveGP*>(Curve(factory->CreatePSpline(points, plane_))->GetGP());
  ASSERT_TRUE(curve);
  const float* xy = nullptr;
  int count = 0;
  curve->GetControls(xy, count);
  // The controls must stay few, while GetPoints below refills the same two variables with the
  // polyline to measure against.
  EXPECT_LT(count, 100);
  curve->GetPoints(xy, count);
  for (int i = 0; i < 9; ++i) {
    double distance = 1e9;
    for (int k = 0; k + 1 < count; ++k) {
      VekMathPoint2D a(xy[2 * k], xy[2 * k + 1]), b(xy[2 * k + 2], xy[2 * k + 3]),
          p(points.GetPoint(i)[0], points.GetPoint(i)[1]);
      VekMathVector2D along = b - a;
      // Projects p onto the segment and clamps to its ends. With a = (0, 0), b = (10, 0) and p =
      // (12, 1), t is 1.2 and becomes 1, so the distance is taken to b.
      double t = std::clamp((p - a) * along / (along * along), 0.0, 1.0);
      distance = std::min(distance, p.DistanceTo(a + along * t));
    }
    EXPECT_LT(distance, 0.02) << i;
  }
}

// What the triangles enclose, when all of them look outwards.
static double VolumeOf(const VekSurfacicRep& rep) {
  // Sums the signed tetrahedra between the origin and each triangle. For the box below, the side
  // at x = 30 adds 30 * 50 / 3 = 500 and the one at x = 10 takes away 166.67; all six sides give
  // 1000. A missing or reversed triangle changes the sum.
  double volume = 0;
  for (int i = 0; i < rep.GetSize(); ++i)
    if (auto* face = dynamic_cast<Vek3DFaceGP*>(rep.GetGP(i))) {
      std::vector<int> corners = face->ListTriangles();
      auto vertex = [&](int k) {
        // Corners are offsets into the flat float array, not vertex numbers, so they are not
        // multiplied by 3.
        const float* p = &face->GetMesh().vertices[corners[k]];
        return VekMathVector(p[0], p[1], p[2]);
      };
      for (std::size_t k = 0; k < corners.size(); k += 3)
        volume += (vertex(k) ^ vertex(k + 1)) * vertex(k + 2) / 6;
    }
  return volume;
}

TEST_F(ShapeOf, BodiesAreClosedAndKnowTheirCells) {
  VekBody* box = Box({10, 10, 0}, {30, 20, 5});
  VekSurfacicRep* rep = Body(box);
  ASSERT_TRUE(rep);
  // Six faces and twelve edges, each a primitive of its own.
  EXPECT_EQ(rep->GetSize(), 6 + 12);
  EXPECT_NEAR(VolumeOf(*rep), 1000, 0.01);
  VekListPtrVekFace faces;
  box->GetCells(2, faces);
  // Primitives count from 0 but the cell list from 1, so both sides mean the first face.
  EXPECT_EQ(rep->GetGP(0)->GetTag(), faces[1]->GetPersistentTag());
  // A flat face carries one normal, three floats, for its whole mesh.
  EXPECT_EQ(dynamic_cast<Vek3DFaceGP*>(rep->GetGP(0))->GetMesh().normals.size(), 3u);

  VekSurfacicRep* cylinder = Body(Cylinder({0, 0, 0}, 10, 20));
  // Flat triangles only approximate the round side, hence the wide tolerance on about 6283.
  EXPECT_NEAR(VolumeOf(*cylinder), VekPI * 100 * 20, 10);
  EXPECT_EQ(cylinder->GetSize(), 3 + 2);  // no line at the seam
  EXPECT_EQ(Body(faces[1])->GetSize(), 1 + 4);
  EXPECT_FALSE(Body(factory->CreateBody()));
}

// ---- Sketches ----

// Three quarters of a circle, as a sketch has it.
class TestArc : public VekI2DCircle {
  VEK_COMPONENT(TestArc)
 public:
  HRESULT GetCenterAndRadius(double center[2], double* radius) override {
    center[0] = 10;
    center[1] = 20;
    *radius = 5;
    return S_OK;
  }
  HRESULT GetEndPoints(double start[2], double end[2]) override {
    start[0] = 15;
    start[1] = 20;
    end[0] = 10;
    end[1] = 15;
    return S_OK;
  }
  // The range runs along the arc's length, not its angle: 5 * 1.5 * pi is about 23.56, which over
  // the radius 5 gives the end angle the test expects.
  HRESULT GetParamRange(double* start, double* end) override {
    *start = 0;
    *end = 5 * 1.5 * VekPI;
    return S_OK;
  }
  HRESULT EvalPoint(double, double[2]) override { return E_NOTIMPL; }
  VekI2DPoint_var GetStartPoint() override { return nullptr; }
  VekI2DPoint_var GetEndPoint() override { return nullptr; }
  VekI2DPoint_var CreateStartPoint(double, double) override { return nullptr; }
  VekI2DPoint_var CreateEndPoint(double, double) override { return nullptr; }
  HRESULT SetStartPoint(VekI2DPoint*) override { return E_NOTIMPL; }
};
// Ties the arc to the feature type that the test registers before making such a feature.
VEK_EXTENSION(TestArc, VekCodeExtension, "TestArcFeature")
VEK_ANSWERS(TestArc, VekI2DCircle)
VEK_ANSWERS(TestArc, VekI2DCurve)
VEK_ANSWERS(TestArc, VekI2DWFGeometry)

TEST_F(ShapeOf, SketchElementsOnlyAreDrawnAsSuch) {
  VekRegisterFeatureType({.name = "TestArcFeature", .attributes = {}});
  FeatureDocument drawing;
  EXPECT_FALSE(VekI2DGeoVisu_var(drawing.Make("ViewMakeUp")));
  VekI2DGeoVisu_var shape = drawing.Make("TestArcFeature");
  ASSERT_TRUE(shape);
  auto* rep = dynamic_cast<Vek2DArcCircleRep*>(shape->GetRep());
  ASSERT_TRUE(rep);
  auto& arc = dynamic_cast<Vek2DArcCircleGP&>(*rep->GetGP());
  EXPECT_FLOAT_EQ(arc.GetStartAngle(), 0);
  EXPECT_FLOAT_EQ(arc.GetEndAngle(), float(1.5 * VekPI));
}

// Through all of their corners, however many there are.
TEST_F(ShapeOf, PolylinesKeepTheirCorners) {
  const DrawingFixture drawing;
  std::vector<double> corners;
  // A zigzag of (0, 0), (0.01, 5), (0.02, 0) and so on, in which no inner corner lies on the line
  // between its neighbours.
  for (int i = 0; i < 5000; ++i) corners.insert(corners.end(), {i / 100.0, i % 2 * 5.0});
  const VekI2DGeoVisu_var shape =
      VekI2DWFFactory_var(drawing.AddView(0, 0, "View"))->CreateCurve(5000, corners.data(), 0);
  const float* xy = nullptr;
  int count = 0;
  dynamic_cast<Vek2DLineGP&>(*dynamic_cast<Vek2DLineRep&>(*shape->GetRep()).GetGP()).GetPoints(xy, count);
  ASSERT_EQ(count, 5000);
  // Index 4999 is odd, so the last corner has y = 5.
  EXPECT_FLOAT_EQ(xy[2 * 4999 + 1], 5);
}
