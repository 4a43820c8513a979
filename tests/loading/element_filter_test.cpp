// Which elements the operators of a view leave in it.
#include "loading/element_filter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "loading/filter_passes.h"
#include "platform/features/fields.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"
#include "tests/support/settings.h"

using testing::ElementsAre;
using Plane = VekDrwFilterPlane;
using Status = VekDrwFilterStatus;

VEK_MODULE()

// A detail of any profile.
class TestDetail : public VekIDetail {
  VEK_COMPONENT(TestDetail)
 public:
  void SetSketch(const VekISketch_var& sketch) override { sketch_ = sketch; }
  VekISketch_var GetSketch() override { return sketch_; }
  VekIView_var GetCalloutView() override { return nullptr; }
  void SetCalloutView(const VekIView_var&) override {}
  // The sketches made by Sketched lie in the XY plane, so the detail looks along z.
  VekMathDirection GetNormal() override { return {0, 0, 1}; }
  HRESULT SetClipping() override { return E_NOTIMPL; }
  HRESULT UnsetClipping() override { return E_NOTIMPL; }
  // Reports a detail and not a clipping, which is why the tests can expect the criterion for
  // details to govern it.
  HRESULT IsClipping() override { return S_FALSE; }
  int IsQuickDetail() override { return 0; }

 private:
  VekISketch_var sketch_;
};
// The type has to be known by this name, as the tests make their details from it and the extension
// below is attached to it.
VEK_FEATURE_TYPES(test, {.name = "TestDetail"})
VEK_EXTENSION(TestDetail, VekDataExtension, "TestDetail")
VEK_ANSWERS(TestDetail, VekIDetail)

namespace {

// A cube given by its lowest corner and the length of its edges: Box(-20, -20, 0, 40) reaches from
// -20 to 20 in x and y, and from 0 to 40 in z.
VekMathBox Box(double x, double y, double z, double size = 1) {
  return {{x, y, z}, {x + size, y + size, z + size}};
}

// A sketch in the XY plane of a drawing.
struct Sketched {
  // The order of the members matters: Make needs the drawing, and the factory is obtained from the
  // sketch.
  DrawingFixture drawing;
  VekISketch_var sketch = Make();
  VekI2DWFFactory_var factory = sketch;
  VekISketch_var Make() const {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
    return VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  }
  // Reads the sketch anew at each call, so the shape has to be drawn before.
  ViewRegion GetRegion() const { return ReadRegion(sketch, ViewRegion::kInside); }
  void Square(double size) const {
    const double corners[][2] = {{0, 0}, {size, 0}, {size, size}, {0, size}};
    // The remainder leads from the last corner back to the first, which closes the outline.
    for (int i = 0; i < 4; ++i) factory->CreateLine(corners[i], corners[(i + 1) % 4]);
  }
  void Circle(double x, double y, double radius) const {
    const double center[] = {x, y};
    factory->CreateCircle(center, radius);
  }
};

VekMathPlane PlaneAt(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second) {
  return {origin, first, second};
}

// A cube drawn with its edges.
struct Cube {
  Cube(double x, double y, double z, double size = 1) {
    std::vector<float> corners;
    // Eight corners of three values each make the 24 floats that are passed on below.
    for (int corner = 0; corner < 8; ++corner) {
      VekMathPoint point = Box(x, y, z, size).GetCorner(corner);
      for (double value : {point.GetX(), point.GetY(), point.GetZ()})
        corners.push_back(static_cast<float>(value));
    }
    rep->AddGP(new Vek3DLineGP(corners.data(), 8), {});
  }
  // The Cube owns its representation. It cannot be copied, because two of them would destroy the
  // same one.
  ~Cube() { rep->Destroy(); }
  Cube(const Cube&) = delete;
  Vek3DLeafRep* rep = new Vek3DLeafRep;
};

}  // namespace

// ---- Single planes ----

TEST(FilterPlane, Profiles) {
  // Two boxes are there to catch short cuts. The one from (-15, 5) to (15, 35) has all its corners
  // outside the circle, yet its lower side passes through it. The one at (8, 8) lies partly within
  // the square around the circle, but its nearest corner is about 11.3 from the centre and so
  // beyond the radius of 10.
  Sketched circle, square;
  circle.Circle(0, 0, 10);
  square.Square(10);
  struct {
    const char* name;
    const Sketched& profile;
    VekMathBox box;
    int status;
  } cases[] = {
      {"in the circle", circle, Box(0, 0, 0), Status::kIn},
      {"around the circle", circle, Box(-20, -20, 0, 40), Status::kCut},
      {"an edge passes through it", circle, Box(-15, 5, 0, 30), Status::kCut},
      {"in the corner beside it", circle, Box(8, 8, 0), Status::kOut},
      {"in the square", square, Box(4, 4, 0), Status::kIn},
      {"around the square", square, Box(-5, -5, 0, 20), Status::kCut},
      {"across a side", square, Box(9.5, 4, 0), Status::kCut},
      {"beside the square", square, Box(12, 4, 0), Status::kOut},
  };
  for (const auto& c : cases) {
    Plane plane(Plane::kViewPlane, {}, 0.001);
    plane.SetProfile(c.profile.GetRegion(), {}, {});
    EXPECT_EQ(plane.ComputeViewPlaneStatus({c.box}, {}), c.status) << c.name;
    EXPECT_EQ(plane.ComputePlainStatus({c.box}, false, 6422014), c.status) << c.name;
    // With the profile switched off, nothing restricts the element, wherever it lies.
    EXPECT_EQ(plane.ComputeViewPlaneStatus({c.box}, {.profile = false}), Status::kIn) << c.name;
  }
  Plane plane(Plane::kViewPlane, {}, 0.001);
  plane.SetProfile(circle.GetRegion(), {}, {});
  // The boxes stand for one element. The first lies in the circle and the second outside it, so
  // the element as a whole counts as cut although neither box touches the border.
  EXPECT_EQ(plane.ComputeViewPlaneStatus({Box(0, 0, 0), Box(30, 0, 0)}, {}), Status::kCut)
      << "one piece is outside";
}

// Between 10 and 30 a part is left out.
TEST(FilterPlane, Breaks) {
  Plane plane(Plane::kViewPlane, {}, 0.001);
  // The borders at x = 10 and x = 30 are drawn from y = 0 to y = 5 only. The box at y = 90 is
  // still left out, so they count as lines without end.
  plane.SetBreakBands({{nullptr, {{10, 0}, {10, 5}}, {{30, 0}, {30, 5}}}}, {}, {});
  EXPECT_EQ(plane.ComputeViewPlaneStatus({Box(20, 90, 0)}, {}), Status::kOut);
  EXPECT_EQ(plane.ComputeViewPlaneStatus({Box(9.5, 0, 0)}, {}), Status::kCut);
  EXPECT_EQ(plane.ComputeViewPlaneStatus({Box(40, 0, 0)}, {}), Status::kIn);
  EXPECT_EQ(plane.ComputeViewPlaneStatus({Box(20, 0, 0)}, {.bands = false}), Status::kIn);
}

TEST(FilterPlane, Sections) {
  // The plane lies at z = 0 with smaller z behind it, and it reaches from x = 0 to x = 10. The box
  // at x = 9.5 therefore straddles its end, and the one at z = -0.5 straddles the plane itself.
  struct {
    const char* name;
    VekMathBox box;
    int view, cut, plainView, plainCut;
  } cases[] = {
      {"behind", Box(5, 0, -3), Status::kIn, Status::kInFront, Status::kIn, Status::kOut},
      {"in front", Box(5, 0, 3), Status::kInFront, Status::kInFront, Status::kOut, Status::kOut},
      {"across", Box(5, 0, -0.5), Status::kAcross, Status::kAcross, Status::kAcross, Status::kAcross},
      {"behind, across the end", Box(9.5, 0, -3), Status::kCut, Status::kInFront, Status::kPartlyIn,
       Status::kOut},
      {"behind, beyond the end", Box(12, 0, -3), Status::kOutsideProfile, Status::kInFront, Status::kOut,
       Status::kOut}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // A section view shows what lies behind the plane, but a section cut shows only what the plane
    // meets. The same box behind it is thus in for the view and not for the cut.
    for (auto [kind, status, plain] :
         {std::tuple(Plane::kSectionView, c.view, c.plainView), {Plane::kSectionCut, c.cut, c.plainCut}}) {
      Plane plane(kind, {}, 0.001);
      plane.u = {0, 10};
      EXPECT_EQ(plane.ComputeSectionStatus({c.box}, false, {}), status);
      // The second range is set only after the section status was asked for, which is thus tested
      // with u as the only limit. The plain way gets limits in both directions.
      plane.v = {-10, 10};
      EXPECT_EQ(plane.ComputePlainStatus({c.box}, false, 6422014), plain);
    }
  }
  Plane plane(Plane::kSectionView, {}, 0.001);
  plane.u = {0, 10};
  EXPECT_EQ(plane.ComputeSectionStatus({Box(5, 0, 3)}, true, {}), Status::kIn) << "sections do not cut it";
  // One box lies in front of the plane and the other behind it. Together they count as across,
  // though neither touches it.
  EXPECT_EQ(plane.ComputeSectionStatus({Box(5, 0, 3), Box(5, 0, -3)}, false, {}), Status::kAcross);
}

TEST(FilterPlane, BreakoutsAndBoxes) {
  Sketched square;
  square.Square(10);
  // A breakout takes material away where a box keeps it. What lies inside is therefore out for the
  // one and in for the other, while both agree on what is cut or across.
  struct {
    const char* name;
    VekMathBox box;
    int breakout, box3D;
  } cases[] = {{"inside", Box(4, 4, 4), Status::kOut, Status::kIn},
               {"across a side", Box(9.5, 4, 4), Status::kCut, Status::kCut},
               {"across the far end", Box(4, 4, 9.5), Status::kAcross, Status::kAcross},
               {"beside", Box(20, 4, 4), Status::kIn, Status::kOut},
               {"beyond the far end", Box(4, 4, 20), Status::kIn, Status::kOut}};
  for (const auto& c : cases) {
    Plane breakout(Plane::kBreakout, {}, 0.001), box(Plane::kBox, {}, 0.001);
    // The box is limited in all three directions by ranges. The breakout has only its depth from a
    // range and takes its outline from the square.
    breakout.w = box.u = box.v = box.w = {0, 10};
    breakout.SetProfile(square.GetRegion(), {}, {});
    EXPECT_EQ(breakout.ComputeBreakoutStatus({c.box}), c.breakout) << c.name;
    EXPECT_EQ(box.ComputeBoxStatus({c.box}), c.box3D) << c.name;
  }
  Plane box(Plane::kBox, {}, 0.001);
  box.u = box.v = box.w = {0, 10};
  // One piece lies inside and one outside. The two calls below differ only in the last number, and
  // the answer changes from in to across with it.
  const Plane::Boxes partlyIn{Box(4, 4, 4), Box(20, 4, 4)};
  EXPECT_EQ(box.ComputePlainStatus(partlyIn, false, 6210000), Status::kIn) << "older views load the whole";
  EXPECT_EQ(box.ComputePlainStatus(partlyIn, false, 6211000), Status::kAcross);
}

// ---- Renders ----

TEST(BoxRenders, OnePlane) {
  // The second cube stands at x = 2000000, beyond the limit of 1000000 that the render is given.
  // Only the eight corners of the first are counted.
  Cube cube(2, 3, 4, 2), far(2e6, 0, 0);
  VekSupport_var support = new VekSupport(100, 100);
  const VekMathPlane side = PlaneAt({0, 0, 0}, {0, 1, 0}, {0, 0, 1});
  VekHandle<Vek2DBoundingBoxRender> render = new Vek2DBoundingBoxRender(support, {}, side, 1e6);
  cube.rep->Draw(*render, 1);
  far.rep->Draw(*render, 1);
  EXPECT_EQ(render->GetNbElements(), 8) << "what is too far away counts in space only";
  VekMathBox2D box = render->GetBoundingBox2D();
  // The plane looks along x and takes y and z as its axes. The cube from (2, 3, 4) to (4, 5, 6)
  // thus covers 3 to 5 across and 4 to 6 upwards.
  EXPECT_EQ(box.GetXMin(), 3);
  EXPECT_EQ(box.GetYMax(), 6);
  EXPECT_NEAR(Vek2DBoundingBoxRender::GetEquivalent3DBoundingSphere(side, {{0, 0}, {2, 4}}).GetRadius(),
              1 / 1.05, 1e-6);
  // The count starts again from nothing, so the number below belongs to the second drawing alone.
  render->ReInitialize({});
  render->Set2DBoxLimits({2, 3, 0}, 0.5f, {});
  cube.rep->Draw(*render, 1);
  // Within 0.5 of x = 2 and y = 3 there are just the corners (2, 3, 4) and (2, 3, 6).
  EXPECT_EQ(render->GetNbElements(), 2) << "the other corners fall outside of the limits";
}

TEST(BoxRenders, SeveralPlanes) {
  Cube cube(2, 3, 4), other(10, 3, 4);
  Vek4x4Matrix moved;
  // Children of the moved group stand 100 higher, so the second cube reaches from z = 104 to z =
  // 105. This shows whether the render follows the matrices of nested groups.
  moved.SetComponents({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 100});
  auto* group = new Vek3DBagRep;
  group->SetMatrix(moved);
  group->AddChild(*other.rep);
  auto* both = new Vek3DBagRep;
  both->AddChild(*cube.rep);
  both->AddChild(*group);

  VekHandle<Vek2DMultiPlaneBBRender> render =
      new Vek2DMultiPlaneBBRender(VekSupport_var(new VekSupport(100, 100)), Vek4x4Matrix());
  // The first plane is moved by 1 along x and looks along z. The second exchanges x and y, which
  // turns its normal to -z, and it starts at z = 4.
  const int top = render->AddPlane(PlaneAt({1, 0, 0}, {1, 0, 0}, {0, 1, 0})),
            turned = render->AddPlane(PlaneAt({0, 0, 4}, {0, 1, 0}, {1, 0, 0}));
  VekMathBox box;
  // Before anything is drawn there is no box to give, and the render says so.
  EXPECT_EQ(render->GetBoundingBox(top, box), E_FAIL);
  both->Draw(*render, 1);
  EXPECT_EQ(render->GetBoundingBox(top, box), S_OK);
  // Both cubes together reach from (2, 3, 4) to (11, 4, 105). Taking off the plane's origin at x =
  // 1 gives (1, 3, 4) and (10, 4, 105).
  EXPECT_EQ(box.GetLow(), VekMathPoint(1, 3, 4));
  EXPECT_EQ(box.GetHigh(), VekMathPoint(10, 4, 105));
  box.SetEmpty();
  EXPECT_EQ(render->GetBoundingBox(turned, box), S_OK);
  // Here x and y have changed places and z is counted downwards from 4: the top at 105 becomes
  // -101 and the bottom at 4 becomes 0.
  EXPECT_EQ(box.GetLow(), VekMathPoint(3, 2, -101));
  EXPECT_EQ(box.GetHigh(), VekMathPoint(4, 11, 0));

  render->ResetElementRecords();
  // Recording has to be switched on before drawing, hence the second Draw. It keeps one box for
  // each cube, where the box above covers both.
  render->ActivateElementRecording();
  both->Draw(*render, 1);
  std::vector<VekMathBox> boxes;
  EXPECT_EQ(render->GetElementBoxes(top, boxes), S_OK);
  ASSERT_EQ(boxes.size(), 2u);
  EXPECT_EQ(boxes[1].GetLow(), VekMathPoint(9, 3, 104));
  // The groups are emptied before they are destroyed, because the cubes own their representations
  // and destroy them at the end of the test.
  both->Empty();
  both->Destroy();
  group->Empty();
  group->Destroy();
}

// ---- Whole passes ----

TEST(ElementFilter, Details) {
  Sketched circle;
  circle.Circle(0, 0, 10);
  VekIView_var view = circle.drawing.AddView(100, 100, "View");
  VekISpecObject_var detail;
  VekOsmSUHandler("TestDetail").Instanciate(detail, circle.drawing.document->GetSpecContainer());
  // The detail needs its sketch before the view is read below, as the sketch is the border that it
  // filters by.
  VekIDetail_var(detail)->SetSketch(circle.sketch);
  VekIGenerSpec_var spec = view;
  ASSERT_EQ(spec->AddOperator(detail), S_OK);

  // The last three stand at the same place outside the circle. They differ only in what is set on
  // their elements further down.
  Cube inside(0, 0, 0), across(9.5, 0, 0), outside(20, 0, 0), untested(20, 0, 0), unrestricted(20, 0, 0);
  for (bool newer : {false, true}) {
    SCOPED_TRACE(newer);
    // Both ways write their answers into the elements, so each round needs fresh ones.
    VekDrwFilterPass::Elements elements(5);
    const Cube* cubes[] = {&inside, &across, &outside, &untested, &unrestricted};
    for (int i = 0; i < 5; ++i) elements[i].element = cubes[i]->rep;
    // An element that is already marked as not filtered must keep this status, although it lies
    // outside.
    elements[3].status = Status::kNotFiltered;
    // This one is freed from the detail. The newer way then sees it as in, while the plain way
    // calls it across.
    elements[4].criteria.SetFilterCriterionActivation(VekDftFilterDetail, false);
    const ViewRequest request = ReadViewRequest(view);
    VekDrwFilterPass pass(view, nullptr, request, VekDrwFilter::kProfiles | VekDrwFilter::kOcclusion);
    EXPECT_EQ(newer ? pass.ClassifyWithPlaneSets(elements) : pass.ClassifyPlainly(elements), S_OK);
    std::vector<int> found;
    for (const VekDrwFilteredElement& element : elements) found.push_back(element.status);
    // The plain way looks once more at what it cut, and sees it.
    EXPECT_THAT(found, ElementsAre(Status::kIn, newer ? Status::kCut : Status::kIn, Status::kOut,
                                   Status::kNotFiltered, newer ? Status::kIn : Status::kAcross));
    EXPECT_TRUE(elements[0].fullyInside);
    // Even where the plain way ends up with kIn for the cube that was cut, it must not claim that
    // the cube is fully inside.
    EXPECT_FALSE(elements[1].fullyInside);
  }
}

// From the view itself: its detail, its version and the smallest size that it shows.
TEST(ElementFilter, ReadsItsView) {
  Sketched circle;
  circle.Circle(0, 0, 10);
  VekIView_var view = circle.drawing.AddView(100, 100, "View");
  VekISpecObject_var detail;
  VekOsmSUHandler("TestDetail").Instanciate(detail, circle.drawing.document->GetSpecContainer());
  VekIDetail_var(detail)->SetSketch(circle.sketch);
  VekIGenerSpec_var spec = view;
  spec->AddOperator(detail);
  // The limit lies between the cubes: those with edges of 1 pass, and the one with edges of 0.1 is
  // too small.
  spec->SetSmallestDimensionForPart(0.5);

  Cube inside(0, 0, 0), outside(20, 0, 0), tiny(0, 0, 0, 0.1);
  const ViewRequest request = ReadViewRequest(view);
  VekDrwFilter filter(view, request);
  for (const Cube* cube : {&inside, &outside}) filter.AddElement({cube->rep});
  EXPECT_EQ(filter.ComputeStatus(VekDrwFilter::kProfiles), S_OK);
  EXPECT_EQ(filter.GetElements()[0].status, Status::kIn);
  EXPECT_EQ(filter.GetElements()[1].status, Status::kOut);
  ASSERT_NE(filter.IsBoxFilterActive(), filter.IsProjectedBoxFilterActive())
      << "a view has one test of sizes";
  // The size of the box in space is only asked about while that test is the active one; otherwise
  // the projected size decides.
  if (filter.IsBoxFilterActive()) {
    EXPECT_EQ(filter.ComputeBoxSizeStatus(inside.rep), Status::kIn);
    EXPECT_EQ(filter.ComputeBoxSizeStatus(tiny.rep), Status::kOut);
  }
}

// The bolts are smaller than 40. Products have no picture to be measured, and that is nothing to complain of.
TEST(ElementFilter, ViewsWithoutALimitFollowTheUsers) {
  Assembly assembly;
  // A negative value leaves the view without a limit of its own, while 0 is a limit that lets
  // everything through. The last expectation depends on this difference. Each count uses a new
  // drawing, so that nothing is carried over.
  auto countItems = [&](double ofView) {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    if (ofView >= 0) view->GetGenerSpec()->SetSmallestDimensionForPart(ofView);
    return ChangedView(view, assembly.root).Feature()->GetDrawItemList().Size();
  };
  const int all = countItems(-1), large = countItems(40);
  EXPECT_LT(large, all);

  // Declared only after the first two counts, which have to run without these settings. The same
  // limit of 40 then has to give the same count whether it comes from the view or from the user.
  const TemporarySettings settings{{"DrwGenerationForBox", 1}, {"DrwGenerationForBoxTol", 40}};
  testing::internal::CaptureStderr();
  EXPECT_EQ(countItems(-1), large);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  EXPECT_EQ(countItems(0), all) << "a view that wants to show everything";
}

// One can look through them.
TEST(ElementFilter, PerforatedPlatesStayWhereHiddenPartsAreLeftOut) {
  // This gives 23 times 23, or 529, holes in a sheet of 115 by 115.
  constexpr int kSide = 23;
  ExamplePart sheet("Sheet");
  ExampleSketch outline(sheet, 0);
  outline.AddRectangle(0, 0, kSide * 5, kSide * 5);
  // Column and row come from whole-number division. Hole 24 falls into column 1 and row 1, with
  // its centre at (7.5, 7.5).
  for (int i = 0; i < kSide * kSide; ++i) outline.AddCircle(i % kSide * 5 + 2.5, i / kSide * 5 + 2.5, 1);
  sheet.factory->CreatePad(outline, 2);
  sheet.Update();
  const Assembly below;
  const VekIPrdObject_var cover = VekProductServices::CreateProduct(below.document, "Cover");
  VekProductServices::AddRepresentation(cover, sheet.document);
  VekProductServices::AddInstance(below.root, cover, VekMathTransformation(VekMathVector(0, 0, 100)));
  auto countItems = [&](bool leavesHiddenOut) {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    view->GetGenerSpec()->SetOcclusionCullingMode(leavesHiddenOut);
    return ChangedView(view, below.root).Feature()->GetDrawItemList().Size();
  };
  const int all = countItems(false);
  // More items than holes shows that the sheet is really drawn. Otherwise the comparison below
  // could hold without it.
  EXPECT_GT(all, kSide * kSide);
  EXPECT_EQ(countItems(true), all);
}

TEST(ElementFilter, NeedsAGenerativeView) {
  const ViewRequest request;
  VekDrwFilter filter(nullptr, request);
  Cube cube(0, 0, 0);
  // An element without a representation is refused with 0.
  EXPECT_EQ(filter.AddElement({nullptr}), 0);
  EXPECT_EQ(filter.AddElement({cube.rep}), 1);
  // With no filter asked for there is nothing to do, so the missing view does no harm. As soon as
  // sections are wanted, it is an error.
  EXPECT_EQ(filter.ComputeStatus(0), S_FALSE);
  EXPECT_EQ(filter.ComputeStatus(VekDrwFilter::kSections), E_FAIL);
  EXPECT_EQ(filter.ComputeBoxSizeStatus(cube.rep), Status::kIn) << "no size is too small";
}
