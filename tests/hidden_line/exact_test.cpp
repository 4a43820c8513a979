/*
 * Checks what the hidden-line engines draw: how each stretch of line is classified, its kind and
 * length, and the way back from it to the edges and faces of the body. Most tests put shapes into
 * a Drawing, whose Compute runs the engine and readies its result browser, and let Walk call a
 * lambda on each stretch of one body. The others drive VekHLRComputer directly, some with a
 * HeldMesh that offers the same shape as triangles. Bodies are addressed by number, from 1 in the
 * order they were added. Expected values are mostly worked out by hand from the sizes of simple
 * solids.
 */
#include "platform/hidden_line/exact.h"

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <Geom_BezierCurve.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <gp_Circ.hxx>
#include <gp_Pln.hxx>
#include <numbers>

#include "platform/geometry/kernel.h"
#include "platform/geometry/measures.h"
#include "platform/polyhedral/body.h"
#include "platform/polyhedral/operators.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/representations.h"
#include "tests/hidden_line/measured_lines.h"

VEK_MODULE()

// As components of the library carry polyhedral bodies.
class MeshHolder : public VekIPolyBodyHolder {
  VEK_COMPONENT(MeshHolder)
 public:
  // Stores the bare pointer without taking a reference, so the creator has to keep the body alive
  // for as long as the holder may be asked for it.
  explicit MeshHolder(VekPolyBody* body) : body_(body) {}
  VekPolyBody* GetPolyBody() override { return body_; }

 private:
  VekPolyBody* body_;
};
VEK_EXTENSION(MeshHolder, VekStandalone)
VEK_ANSWERS(MeshHolder, VekIPolyBodyHolder)

namespace {

struct Drawing {
  // Has to stay declared before the engine, whose initializer already uses it.
  VekGeoFactory_var factory = VekCreateGeoFactory();
  VekPlane_var plane;
  VekAdvancedExactHLR* engine = VekCreateAdvancedExactHLR(factory, nullptr, 0);

  // u and v span the drawing plane and the line of sight is its normal. The default draws x
  // against y, which is a view from above along z.
  explicit Drawing(const VekMathVector& u = {1, 0, 0}, const VekMathVector& v = {0, 1, 0}) {
    plane = factory->CreatePlane({0, 0, 0}, u, v);
    engine->SetView(plane);
  }
  // Runs before the members are destroyed, so the engine is released while factory and plane are
  // still held.
  ~Drawing() { engine->Release(); }

  VekBody* Add(const TopoDS_Shape& shape, const VekMathTransformation* placement = nullptr) {
    VekBody* body = vek::kernel::CreateBody(factory, shape);
    engine->AddBody(body, placement, 0);
    return body;
  }
  // The steps build on each other: the browser exists after the engine has computed, and mode and
  // projection are set before Prepare and Evaluate make use of them. It may be called again after
  // a change of engine settings. The returned browser is the engine's own, so it must not be used
  // once the Drawing is gone.
  VekHLRResultBrowser& Compute(int unificationMode = 1) {
    engine->Compute();
    VekHLRResultBrowser& browser = *engine->GetResult();
    browser.SetProjectionDatas(factory, plane);
    browser.SetUnificationMode(unificationMode);
    browser.Prepare();
    browser.Evaluate(0.1);
    return browser;
  }
};

// Calls `act` with the browser standing on each stretch of the body, as the users of the browser walk it.
template <class Act>
void Walk(VekHLRResultBrowser& browser, int body, const Act& act) {
  // If the browser has no such body, `act` is not called at all, so a test that relies on checks
  // inside it should also count or sum something.
  if (!browser.MoveToBody(body)) return;
  // MoveToBody already stands on the first stretch, hence `act` comes before the first step. The
  // next group is tried when NextEdge finds nothing more in the current one. A return or a failed
  // ASSERT inside `act` leaves that one call, and the walk goes on.
  do act();
  while (browser.NextEdge() || browser.NextEdgeGroup());
}

// Adds up 200 chords of the drawn curve between its limits. Straight lines come out exact up to
// rounding, curves slightly short: a circle of radius 10 loses about 0.003 of its 62.832. A
// stretch without a curve gives -1, which spoils a sum and so shows up in the comparison.
double LengthOf(VekHLRResultBrowser& browser) {
  VekPCurve* curve = nullptr;
  double start = 0, end = 0;
  if (browser.GetCurve(curve, start, end, 1) != S_OK) return -1;
  constexpr int kSteps = 200;
  double length = 0;
  VekSurParam before, next;
  curve->EvalOnSurface(start, &before);
  for (int i = 1; i <= kSteps; ++i, before = next) {
    curve->EvalOnSurface(start + (end - start) * i / kSteps, &next);
    length += before.DistanceTo(next);
  }
  return length;
}

TEST(HiddenLineResult, TellsVisibleHiddenAndCovered) {
  Drawing front({1, 0, 0}, {0, 0, 1});
  front.Add(bodies::Cuboid(10, 20, 30));
  // Indexed by the visibility of a stretch: 0 is seen, 1 is hidden behind a body, 3 is covered by
  // another line that is drawn in the same place.
  int count[4] = {};
  Walk(front.Compute(), 1, [&] { ++count[front.engine->GetResult()->GetVisibility()]; });
  EXPECT_EQ(count[0], 4);  // the four edges along the line of sight are points
  EXPECT_EQ(count[1], 0);
  // The back face projects exactly onto the front face, so its four edges are covered. Together
  // with the four points this accounts for all 12 edges.
  EXPECT_EQ(count[3], 4);

  // Without the removal the same four back edges are reported as plainly hidden.
  front.engine->DeactivateRemoveBackSuperimposedEdges();
  count[0] = count[1] = count[3] = 0;
  Walk(front.Compute(), 1, [&] { ++count[front.engine->GetResult()->GetVisibility()]; });
  EXPECT_EQ(count[0], 4);
  EXPECT_EQ(count[1], 4);

  // Smooth edges, which may stay undrawn, cover nothing.
  Drawing top({1, 0, 0}, {0, 1, 0});
  top.Add(bodies::Filleted(bodies::Cuboid(20, 20, 10), 3));
  // The lower box spans 3 to 17 in x and y, so its outline lies 3 inside that of the upper one,
  // just where fillets of radius 3 end in smooth edges.
  top.Add(bodies::Moved(bodies::Cuboid(14, 14, 5), 3, 3, -10));
  count[1] = count[3] = 0;
  Walk(top.Compute(), 2, [&] { ++count[top.engine->GetResult()->GetVisibility()]; });
  // The upper four edges of the lower box have just smooth edges over them and stay hidden, while
  // its lower four are covered by those upper four.
  EXPECT_EQ(count[1], 4);
  EXPECT_EQ(count[3], 4);
}

// The right one of two boxes stands half behind the other.
TEST(HiddenLineResult, BodiesMayDoWithoutTheirHiddenLines) {
  for (const bool skips : {false, true}) {
    SCOPED_TRACE(skips);
    Drawing drawing;
    drawing.Add(bodies::Cuboid(20, 20, 10));
    drawing.Add(bodies::Moved(bodies::Cuboid(20, 10, 5), 10, 5, -10));
    // The argument is the number of the body, here the one that stands half behind.
    if (skips) drawing.engine->SkipHidden(2);
    VekHLRResultBrowser& browser = drawing.Compute();
    double length[4] = {};
    for (int body : {1, 2})
      Walk(browser, body, [&] { length[browser.GetVisibility()] += LengthOf(browser); });
    // The first box shows its outline of 4 * 20. The second spans x from 10 to 30 and sticks out
    // beyond 20, which adds its right side of 10 and 10 from each of its two long sides: 110 in
    // all, whether or not hidden lines are skipped.
    EXPECT_NEAR(length[0], 4 * 20 + 10 + 2 * 10, 1e-6);
    // Behind the first box lie the left side of 10 and the other 10 of each long side. The lower
    // edges of both boxes are covered and count under 3.
    EXPECT_NEAR(length[1], skips ? 0 : 10 + 2 * 10, 1e-6);
  }
}

TEST(HiddenLineResult, KeepsTheKindOfItsCurves) {
  constexpr double kPi = std::numbers::pi;
  Drawing above, aside({1, 1, 0}, {-1, 1, 2});
  for (Drawing* drawing : {&above, &aside}) drawing->Add(bodies::Cylinder(gp_Ax2(), 5, 10));
  VekHLRResultBrowser& circles = above.Compute();
  Walk(circles, 1, [&] {
    VekPCurve* curve = nullptr;
    double start, end;
    ASSERT_EQ(circles.GetCurve(curve, start, end, 1), S_OK);
    VekPCircle_var circle = curve;
    ASSERT_TRUE(circle);
    EXPECT_DOUBLE_EQ(circle->GetRadius(), 5);
    // The parameter of the circle measures length, not angle: a full turn is 2 * pi * 5, not 2 *
    // pi.
    EXPECT_NEAR(end - start, 10 * kPi, 1e-9);
  });
  VekHLRResultBrowser& ellipses = aside.Compute();
  int arcs = 0, lines = 0;
  Walk(ellipses, 1, [&] {
    VekPCurve* curve = nullptr;
    double start, end;
    ASSERT_EQ(ellipses.GetCurve(curve, start, end, 1), S_OK);
    // Assigning the curve to a smart pointer of another type asks for that type and leaves the
    // pointer empty if the curve is of a different kind.
    if (VekPEllipse_var ellipse = curve) {
      ++arcs;
      EXPECT_NEAR(ellipse->GetMajorRadius(), 5, 1e-9);
    } else {
      ++lines;
      EXPECT_TRUE(VekPLine_var(curve));
      // A silhouette runs across the inside of a curved face, so there is no edge to lead back to
      // and one face instead of the two that meet at an edge.
      EXPECT_TRUE(ellipses.IsSilhouette());
      EXPECT_FALSE(ellipses.Get3DEdge());
      EXPECT_EQ(ellipses.GetNbFaces(), 1);
    }
  });
  EXPECT_EQ(arcs, 3);  // the rim below is half hidden
  EXPECT_EQ(lines, 2);
}

// From above a turn of a coil is a whole circle, though its ends may lie a little apart.
TEST(HiddenLineResult, DrawsTheTurnsOfCoils) {
  // At 0.9999999 turns the ends are some 6e-6 apart, and just above 1 they overlap by as much.
  // Neither may cut the circle short, and two turns must not give a line of double length.
  for (double turns : {0.9999999, 1.0, 1.0000001, 2.0}) {
    SCOPED_TRACE(turns);
    Drawing above;
    above.Add(bodies::Helix(turns));
    VekHLRResultBrowser& browser = above.Compute();
    double longest = 0;
    // The longest stretch is taken instead of the sum, as several turns lie on top of each other
    // and may add stretches of their own.
    Walk(browser, 1, [&] { longest = std::max(longest, LengthOf(browser)); });
    EXPECT_NEAR(longest, 20 * std::numbers::pi, 0.01);
  }
}

// By a rounding error it belongs to an ellipse, and nothing tells on which side of that its ends lie.
TEST(HiddenLineResult, EndsAnArcWhereItEndsThatIsSeenFromTheSide) {
  // Between these angles the cosine falls steadily, so the flattened arc does not fold back on
  // itself and its length is the difference of the cosines, about 0.593 times the radius. Taking
  // the rest of the circle by mistake would give about 3.41 times the radius.
  constexpr double kFrom = 0.3, kTo = 1.2;
  for (double radius : {0.5, 2.0, 500.0})
    for (double tilt : {0.0, 3e-8, 2e-7, 1e-6}) {
      SCOPED_TRACE(testing::Message() << "radius " << radius << ", off by " << tilt);
      // Tilting v makes the circle an ellipse whose minor radius is `tilt` times the radius, at
      // most 0.0005 here for a radius of 500.
      Drawing above({1, 0, 0}, {0, 1, tilt});
      above.Add(BRepBuilderAPI_MakeEdge(gp_Circ({{0, 0, 0}, {0, 1, 0}, {1, 0, 0}}, radius), kFrom, kTo));
      VekHLRResultBrowser& browser = above.Compute();
      double length = 0;
      Walk(browser, 1, [&] { length += LengthOf(browser); });
      EXPECT_NEAR(length, radius * (std::cos(kFrom) - std::cos(kTo)), 1e-4 * radius);
    }
}

TEST(HiddenLineResult, LeadsBackToTheBody) {
  Drawing drawing({1, 1, 0}, {-1, 1, 2});
  VekMathTransformation aside(VekMathVector(50, 0, 0));
  drawing.Add(bodies::Cuboid(5, 5, 5));
  // Both the modelled offset and the placement differ from zero, so mixing up the two frames
  // shows. Being the second body, it also tests that numbers lead to the right one.
  VekBody* body = drawing.Add(bodies::Moved(bodies::Cuboid(10, 20, 30), 1, 2, 3), &aside);
  VekHLRResultBrowser& browser = drawing.Compute();
  int edges = 0;
  Walk(browser, 2, [&] {
    ++edges;
    VekEdge* edge = browser.Get3DEdge();
    ASSERT_TRUE(edge);
    EXPECT_TRUE(edge->BelongsTo(body));
    ASSERT_EQ(browser.GetNbFaces(), 2);
    for (int i : {1, 2}) {
      VekListPtrVekEdge edgesOfFace;
      browser.GetFace(i)->Get3DFace()->GetEdges(edgesOfFace);
      EXPECT_GT(edgesOfFace.Locate(edge), 0);
    }
    // The drawn curve is the placed edge, looked at from the eye.
    VekMathPoint middle;
    edge->GetMathPoint(middle);
    VekMathPlane plane;
    drawing.plane->GetMathPlane(plane);
    double u, v, start, end;
    // Get3DEdge gives the edge as modelled, so the placement is applied before projecting.
    plane.Project(aside * middle, u, v);
    VekPCurve* curve = nullptr;
    browser.GetCurve(curve, start, end, 1);
    VekSurParam drawn;
    // The middles agree because no edge is split: seen from this side, each edge of a box is
    // wholly visible or wholly hidden, and the small box stands clear of it.
    curve->EvalOnSurface((start + end) / 2, &drawn);
    EXPECT_NEAR(drawn.DistanceTo({u, v}), 0, 1e-9);
  });
  EXPECT_EQ(edges, 12);
}

// Two plates side by side: their upper edges are one line, and where they touch two edges cover each other.
TEST(HiddenLineResult, UnitesWhatIsOneLine) {
  for (int mode : {0, 1}) {
    SCOPED_TRACE(mode);
    Drawing above;
    above.Add(bodies::Cuboid(10, 20, 5));
    above.Add(bodies::Moved(bodies::Cuboid(30, 20, 5), 10, 0, 0));
    VekHLRResultBrowser& browser = above.Compute(mode);
    std::vector<double> lengths;
    std::vector<VekPCurve*> curves;
    for (int body : {1, 2}) {
      Walk(browser, body, [&] {
        // Drops the lower edges, which are covered by the upper ones.
        if (browser.GetVisibility() != 0) return;
        VekPCurve* curve = nullptr;
        double start, end;
        browser.GetCurve(curve, start, end, 1);
        // A united line is met from both bodies with the same curve object, so the pointer tells
        // that it has been counted.
        if (std::find(curves.begin(), curves.end(), curve) != curves.end()) return;
        curves.push_back(curve);
        lengths.push_back(std::round(LengthOf(browser)));
      });
    }
    std::sort(lengths.begin(), lengths.end());
    // United, the long sides are 10 + 30 = 40 and the touching edges count once, which leaves
    // three lines of 20. Otherwise every upper edge stands for itself. Rounding the lengths
    // beforehand is what allows an exact comparison.
    EXPECT_EQ(lengths, mode ? std::vector<double>({20, 20, 20, 40, 40})
                            : std::vector<double>({10, 10, 20, 20, 20, 20, 30, 30}));
  }
}

// As modelers give the edges of blends. Drawn twice, dashed lines would fill each other's gaps.
TEST(HiddenLineResult, DrawsArcsOnceThatAFreeCurveFollows) {
  constexpr double kRadius = 20, kAngle = 0.8;
  TColgp_Array1OfPnt poles(1, 4);
  // The usual handle length for a cubic that follows an arc, here about 5.41. The curve then
  // strays from the circle of radius 20 by some 0.0001, so it is close to the rim without being
  // equal to it.
  const double reach = 4.0 / 3 * std::tan(kAngle / 4) * kRadius;
  // At z = -10 the curve lies below the cylinder, whose rims are therefore drawn over it.
  const gp_Pnt start(kRadius, 0, -10), end(kRadius * std::cos(kAngle), kRadius * std::sin(kAngle), -10);
  poles.SetValue(1, start);
  poles.SetValue(2, start.Translated({0, reach, 0}));
  poles.SetValue(3, end.Translated({reach * std::sin(kAngle), -reach * std::cos(kAngle), 0}));
  poles.SetValue(4, end);
  Drawing above;
  above.Add(bodies::Cylinder(gp_Ax2(), kRadius, 5));
  above.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  VekHLRResultBrowser& browser = above.Compute();
  Walk(browser, 2, [&] { EXPECT_EQ(browser.GetVisibility(), 3); });
}

TEST(HiddenLineResult, ClassicEngineShowsHiddenLinesOnRequest) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  VekBody* body = vek::kernel::CreateBody(factory, bodies::Cuboid(10, 20, 30));
  VekHLRComputer engine;
  // An object that is no body is refused with 0 and uses up no number, as the next line shows.
  EXPECT_EQ(engine.AddBody(factory), 0);
  EXPECT_EQ(engine.AddBody(body), 1);
  int found = 0;
  EXPECT_EQ(engine.GetBody(1, &found), static_cast<VekBaseUnknown*>(body));
  EXPECT_EQ(found, 1);
  EXPECT_FALSE(engine.GetBody(2, &found));
  engine.SetViewParameters({1, -1, 1}, {0, 0, 0}, 0);
  engine.SetUpVector({0, 0, 1});
  // Looking at a corner of the box, 9 edges are seen and the 3 that meet in the far corner are
  // hidden. The request at the end of the loop takes effect in the second round.
  for (int expected : {9, 12}) {
    engine.Compute();
    VekHLRResultBrowser& browser = *engine.GetResult();
    browser.Prepare();
    browser.Evaluate(0.1);
    int edges = 0;
    Walk(browser, 1, [&] { ++edges; });
    EXPECT_EQ(edges, expected);
    engine.SetOutputHiddenLines();
  }
  engine.Reset();
  EXPECT_FALSE(engine.GetResult());
  // Numbering starts at 1 again, so Reset has dropped the bodies along with the result.
  EXPECT_EQ(engine.AddBody(body), 1);
}

// The triangles that a body is shown by, in a bag, and as a polyhedral body.
struct HeldMesh {
  explicit HeldMesh(VekGeoFactory* factory, const TopoDS_Shape& shape) {
    visualisation = vek::kernel::CreateBody(factory, shape);
    rep = static_cast<Vek3DRep*>(visualisation->GetRep());
    VekPolyDiagnosis* diagnosis = nullptr;
    // Run hands out both the body and the diagnosis. The diagnosis is deleted here, the body
    // released in the destructor. EXPECT is used because the fatal checks of GoogleTest cannot
    // stand in a constructor.
    EXPECT_GE(VekPolyBodyRepAdapter().Run(rep, body, diagnosis), 0);
    delete diagnosis;
    bag->AddChild(*rep);
    holder = new MeshHolder(body);
  }
  // A copy would release the body and destroy the bag a second time.
  HeldMesh(const HeldMesh&) = delete;
  ~HeldMesh() {
    // Taken out first, so that the bag is destroyed without the representation, which came from
    // `visualisation`.
    bag->RemoveChild(*rep);
    bag->Destroy();
    // The holder is a member and goes after this, so it must not touch the body while being
    // destroyed.
    body->Release();
  }

  VekI3DGeoVisu_var visualisation;
  Vek3DRep* rep = nullptr;
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  VekPolyBody* body = nullptr;
  VekBaseUnknown_var holder;
};

// For hatching, the loops of a face run around it, also where the body was placed.
void ExpectLoopsOfPlate(VekBaseUnknown* plate) {
  VekMathTransformation aside(VekMathVector(0, 0, 7));
  VekHLRComputer engine;
  engine.AddBody(plate, &aside);
  engine.SetNoRealComputation();
  engine.Compute();
  VekRawCollPV faces;
  engine.GetFaces(faces);
  // Six sides of the plate and the wall of its hole. The triangles have to be gathered into the
  // same seven faces.
  ASSERT_EQ(faces.Size(), 7);
  int pierced = 0;
  for (void* entry : faces) {
    auto* face = static_cast<VekHLRFace*>(entry);
    VekMathVector normal;
    ASSERT_EQ(face->GetNormal(0.5, 0.5, normal), S_OK);
    // Both orientations are needed to make the normal point out of the body, which the heights
    // checked below depend on.
    normal = normal * (face->GetOrientation() * face->GetSurfaceOrientation());
    // Passes over the four sides and the wall of the hole, whose normals are horizontal.
    if (std::abs(normal.GetZ()) < 0.9) continue;
    ++pierced;
    ASSERT_EQ(face->GetNbLoops(), 2);
    VekHLRLoop* outer = face->GetLoop(1);
    ASSERT_EQ(outer->GetNbCoedges(), 4);
    // On the exact body the hole is bounded by one closed edge. On the triangles, which have no 3D
    // face to lead back to, it is a polygon of several.
    EXPECT_EQ(face->GetLoop(2)->GetNbCoedges() == 1, face->Get3DFace() != nullptr);
    std::vector<VekMathPoint> starts, ends;
    for (int i = 1; i <= 4; ++i) {
      VekHLRCoedge* coedge = outer->GetCoedge(i);
      VekCrvLimits limits;
      coedge->GetLimits(limits);
      VekHLRDiscretizer points(coedge->GetCurve(), limits.GetStart(), limits.GetEnd());
      ASSERT_EQ(points.GetNbPoints(), 2);
      // Points follow the curve, so a coedge that runs against it has start and end exchanged.
      bool runsAlong = coedge->GetOrientation() == 1;
      starts.push_back(points.GetPoints()[runsAlong ? 0 : 1]);
      ends.push_back(points.GetPoints()[runsAlong ? 1 : 0]);
      // The plate is 10 thick and stands 7 higher.
      EXPECT_NEAR(starts.back().GetZ(), normal.GetZ() > 0 ? 17 : 7, 1e-9);
    }
    // Each coedge has to end where the next one starts, and the remainder joins the last to the
    // first.
    for (int i = 0; i < 4; ++i) EXPECT_LT(ends[i].DistanceTo(starts[(i + 1) % 4]), 1e-9);
  }
  EXPECT_EQ(pierced, 2);
}

TEST(HiddenLineResult, GivesTheLoopsOfFaces) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  ExpectLoopsOfPlate(vek::kernel::CreateBody(factory, bodies::Plate(1)));
  // The temporary lives until the call has returned, and with it the body that the holder points
  // to.
  ExpectLoopsOfPlate(HeldMesh(factory, bodies::Plate(1)).holder);
}

// A body of triangles gives the lines of the exact one, nearly as long, as polylines. So does its
// representation.
TEST(HiddenLineResult, ShowsPolyhedralBodies) {
  using namespace bodies;
  // The cylinder reaches from z = 4 to 14, past the top at 10, so the hole is 6 deep and open
  // above.
  TopoDS_Shape blindHole = Cut(Cuboid(20, 20, 10), Cylinder({{10, 10, 4}, {0, 0, 1}}, 5, 10));
  struct {
    const char* name;
    TopoDS_Shape shape;
    TestView view;
  } cases[] = {
      {"box", Cuboid(10, 20, 30), kOblique},
      {"plate", Plate(2), kOblique},
      {"bolt", bodies::Bolt(), kOblique},
      {"blind hole", blindHole, kOblique},
      {"blind hole from the front, its rims on edge", blindHole, kFront},
      {"blind hole from above", blindHole, kTop},
  };
  for (const auto& [name, shape, view] : cases) {
    SCOPED_TRACE(name);
    VekGeoFactory_var factory = VekCreateGeoFactory();
    HeldMesh mesh(factory, shape);
    LineLengths exact = MeasureEngine({shape}, view);
    for (VekBaseUnknown* object : {mesh.holder.Get(), static_cast<VekBaseUnknown*>(mesh.bag)}) {
      VekHLRComputer engine;
      ASSERT_EQ(engine.AddBody(object), 1);
      gp_Dir eye = view.toEye;
      engine.SetViewParameters({eye.X(), eye.Y(), eye.Z()}, {0, 0, 0}, 0);
      engine.SetUpVector(vek::kernel::FromKernel(view.Axes().YDirection()));
      engine.SetPolyhedricMode();
      engine.SetOutputHiddenLines();
      engine.Compute();
      VekHLRResultBrowser& browser = *engine.GetResult();
      browser.Prepare();
      browser.Evaluate(0.1);
      double lengths[2] = {};
      Walk(browser, 1, [&] {
        // Smooth edges between neighbouring triangles are no lines of the exact body, unless the
        // outline runs along them.
        if (browser.IsTangent() && !browser.IsSilhouette()) return;
        EXPECT_FALSE(browser.Get3DEdge());
        EXPECT_TRUE(browser.GetPolyEdge() || browser.GetPolyFace());
        double* xy = nullptr;
        int n = 0;
        ASSERT_EQ(browser.GetPoints2D(xy, n), S_OK);
        ASSERT_GE(n, 2);
        // The points are pairs of x and y in one array, which the caller has to delete. Everything
        // not seen, covered lines included, goes into the second sum.
        for (int i = 1; i < n; ++i)
          lengths[browser.GetVisibility() != 0] +=
              std::hypot(xy[2 * i] - xy[2 * i - 2], xy[2 * i + 1] - xy[2 * i - 1]);
        delete[] xy;
      });
      // The tolerance is a share of the whole length, since one of the two sums alone may be small
      // or zero.
      EXPECT_NEAR(lengths[0], exact.visible, 0.01 * (exact.visible + exact.hidden));
      // Faces that are nearly seen from the side have a few outlines too many.
      EXPECT_NEAR(lengths[1], exact.hidden, 0.025 * (exact.visible + exact.hidden));
    }
  }
}

TEST(HiddenLineResult, RefusesWhatHasNoBounds) {
  Drawing drawing;
  gp_Pln ground;
  // Open CASCADE counts lengths from 1e100 on as infinite, so these limits amount to none.
  TopoDS_Face face = BRepBuilderAPI_MakeFace(ground, -1e200, 1e200, -1e200, 1e200);
  drawing.Add(face);
  EXPECT_THROW(drawing.engine->Compute(), VekErrorPtr<VekError>);
}

}  // namespace
