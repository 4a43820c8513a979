// A 3D box cuts what its view shows.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "interfaces/view_operators.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/polyhedral/operators.h"
#include "preprocessing/poly_body.h"
#include "preprocessing/software_configuration.h"
#include "tests/support/drawings.h"
#include "view_spec/operand.h"

namespace {

// The distance between the two points as a whole has to stay under a millionth, rather than each
// coordinate by itself.
void ExpectNear(const VekMathPoint& a, const VekMathPoint& b) {
  EXPECT_LT(a.DistanceTo(b), 1e-6) << a.GetX() << " " << a.GetY() << " " << a.GetZ();
}

// The members are built from top to bottom, and each needs the one before: the view comes from the
// drawing, the feature from a field of the view, and the last is another interface of that same
// feature.
struct Box3DTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var front = drawing.AddView(100, 100, "Front");
  VekISpecObject_var feature = VekFields(front).GetFeature("HlrViewattr");
  VekIDftGenView_var view = feature;

  // Spans a box by one corner and the ends of the three edges that leave it, so low (4, -5, -5)
  // and high (50, 50, 50) become (4, -5, -5), (50, -5, -5), (4, 50, -5) and (4, -5, 50). The
  // operator is then read from the view's own list, which counts from 1; calling this again
  // replaces the box, so the first place stays the right one.
  VekIDftGenBox3D_var SetBox(const VekMathPoint& low, const VekMathPoint& high, int type = 0, int mode = 0) {
    EXPECT_EQ(
        view->SetBox3DPoints(low, {high.GetX(), low.GetY(), low.GetZ()},
                             {low.GetX(), high.GetY(), low.GetZ()}, {low.GetX(), low.GetY(), high.GetZ()}),
        S_OK);
    EXPECT_EQ(view->SetBox3DClipping(type, mode), S_OK);
    return VekIGenerSpec_var(front)->Get3DOperators()[1];
  }
};

// What an operator leaves of some bodies.
struct Cut {
  // Takes an operator through one whole round: forget, add, compute, collect. The answer is kept
  // rather than checked, because some tests want a failure.
  Cut(VekIDftGenOperator& box, const VekListPtrVekBody& bodies, const VekMathTransformation& placement = {}) {
    VekListPtrVekZulJournalList journals, *newJournals = nullptr;
    VekListPtrVekBody* results = nullptr;
    // The journals must match the bodies in number, so each body gets a null one; AddOperand
    // refuses an empty list beside one body.
    for (int i = 1; i <= bodies.Size(); ++i) journals.Append(nullptr);
    // Tests use one operator for several rounds, and the bodies of the round before would
    // otherwise still be among its operands.
    box.RemoveOperands();
    EXPECT_EQ(box.AddOperand(nullptr, &bodies, &journals, &placement, nullptr), S_OK);
    answer = box.ComputeOperands();
    // Operands are counted from 1. This holds even after a failed computation, which leaves an
    // empty list of results.
    EXPECT_EQ(box.GetResults(&results, &newJournals, 1), S_OK);
    for (VekBody* body : *results) {
      // The handle holds the body before the reference that came with the list is given back. A
      // null result is kept as an empty handle, so that results and operands have the same index.
      this->bodies.emplace_back(body);
      if (body) body->Release();
    }
    for (VekZulJournalList* journal : *newJournals) delete journal;
    delete results;
    delete newJournals;
    VekListPtrVekGeometry* geometries = nullptr;
    // The pointer may still be null afterwards, which the loop below allows for. Only those
    // geometries that are faces are counted.
    box.GetGeometries(&geometries, 1, 0);
    for (int i = 1; geometries && i <= geometries->Size(); ++i)
      cutFaces += VekFace_var((*geometries)[i]) ? 1 : 0;
    delete geometries;
  }
  // For a body that was cut away entirely this is the box as it was constructed, with nothing
  // added.
  VekMathBox Extent(int i = 0) const {
    VekMathBox extent;
    if (bodies[i]) bodies[i]->GetBoundingBox(extent);
    return extent;
  }
  HRESULT answer;
  std::vector<VekBody_var> bodies;
  int cutFaces = 0;
};

}  // namespace

TEST_F(Box3DTest, CutsTheBracketInEachOfItsModes) {
  Bracket bracket;  // 100 × 60, its plate 10 high
  VekBody_var body = bracket.GetBody();
  VekMathBox whole;
  body->GetBoundingBox(whole);
  const double top = whole.GetZMax();
  // Type 0 limits in every direction, so x ends at 8 while y and z end with the plate. Type 1
  // heeds only the height: from 2 to 4, over the full 100 × 60 although the box is 1 wide. Type 2
  // keeps all above the low side at 4 and ignores the high side at 5. As for cut faces, the plane
  // x = 8 crosses two holes, which part the section into 3 faces; a slice has one above and one
  // below.
  struct {
    const char* name;
    int type, mode;
    VekMathPoint low, high, expectedLow, expectedHigh;
    int cutFaces;
  } cases[] = {
      {"box, through two holes", 0, 0, {-5, -5, -5}, {8, 70, 50}, {0, 0, 0}, {8, 60, 10}, 3},
      {"slice", 1, 0, {0, 0, 2}, {1, 1, 4}, {0, 0, 2}, {100, 60, 4}, 2},
      {"back plane", 2, 0, {0, 0, 4}, {1, 1, 5}, {0, 0, 4}, {100, 60, top}, 1},
      {"switched off", 0, 1, {0, 0, 2}, {1, 1, 5}, {0, 0, 0}, {100, 60, top}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekIDftGenBox3D_var box = SetBox(c.low, c.high, c.type, c.mode);
    Cut cut(*box, {body});
    // An operator that is switched off succeeds too, but says with S_FALSE that it did nothing.
    EXPECT_EQ(cut.answer, c.mode ? S_FALSE : S_OK);
    ASSERT_EQ(cut.bodies.size(), 1u);
    EXPECT_LT(cut.Extent().GetLow().DistanceTo(c.expectedLow), 0.01);
    EXPECT_LT(cut.Extent().GetHigh().DistanceTo(c.expectedHigh), 0.01);
    EXPECT_EQ(cut.cutFaces, c.cutFaces);
    // This compares identity, not shape: switched off, the operator hands back the very body it
    // was given, otherwise a new one.
    EXPECT_EQ(cut.bodies[0] == body, c.mode == 1);
  }
}

TEST_F(Box3DTest, OneResultForEachBody) {
  Bracket bracket;
  Bolt bolt;
  VekBody_var body = bracket.GetBody(), far = bolt.GetBody();
  VekIDftGenBox3D_var box = SetBox({50, -5, -5}, {200, 70, 50});
  // The body outside the box goes first, to show that its null result keeps its place and the
  // bracket's result doesn't move up.
  Cut cut(*box, {far, body});
  EXPECT_EQ(cut.answer, S_OK);
  ASSERT_EQ(cut.bodies.size(), 2u);
  EXPECT_FALSE(cut.bodies[0]);
  EXPECT_TRUE(cut.bodies[1]);

  // The placement lifts the bolt by 10 and moves it by 100 into the box. The box begins at z = -5,
  // which is -5 - 10 = -15 in the bolt's own coordinates.
  Cut placed(*box, {far}, VekMathTransformation(VekMathVector(100, 0, 10)));
  ASSERT_TRUE(placed.bodies[0]);
  EXPECT_NEAR(placed.Extent().GetZMin(), -15, 0.01) << "results stay in the coordinates of their bodies";

  // One null body spoils the whole operand: there is no result for the good one either.
  Cut broken(*box, {body, nullptr});
  EXPECT_EQ(broken.answer, E_UNEXPECTED);
  EXPECT_TRUE(broken.bodies.empty());

  VekListPtrVekBody one = {body}, *bodies = nullptr;
  VekListPtrVekZulJournalList none, *journals = nullptr;
  EXPECT_EQ(box->AddOperand(nullptr, &one, &none, nullptr, nullptr), E_FAIL);
  // One operand is still there from the round before, so 0 and 2 lie just outside the valid
  // positions.
  EXPECT_EQ(box->GetResults(&bodies, &journals, 0), E_INVALIDARG);
  EXPECT_EQ(box->GetResults(&bodies, &journals, 2), E_INVALIDARG);
  box->RemoveOperands();
  EXPECT_EQ(box->ComputeOperands(), S_OK);
}

TEST_F(Box3DTest, LimitsWhatItsViewShows) {
  Assembly assembly;
  VekIDftGenViewLinks_var links;
  VekIHlrView_var generation = feature;
  ASSERT_EQ(generation->GetViewLinks(links.Receive()), S_OK);
  ASSERT_EQ(links->AddPositiveLink(assembly.root), S_OK);
  // Generates the view anew and joins the 2D boxes of its items. The update has to run between
  // BeginUpdate and EndUpdate, and the items are read only after both.
  auto extent = [&] {
    generation->BeginUpdate();
    feature->Update();
    generation->EndUpdate();
    VekMathBox2D all;
    for (const VekIDrawItem_var& item : generation->GetDrawItemList()) all.AddBox(item->Get2DBox());
    return all;
  };
  VekMathBox2D whole = extent();  // the base plate: 140 × 100
  EXPECT_NEAR(whole.GetXMin(), 0, 0.01);
  EXPECT_NEAR(whole.GetXMax(), 140, 0.01);
  // Only x is really limited; the other two directions reach far beyond the model, so the height
  // of 100 in the view must survive.
  SetBox({30, -500, -500}, {60, 500, 500});
  VekMathBox2D cut = extent();
  EXPECT_NEAR(cut.GetXMin(), 30, 0.01);
  EXPECT_NEAR(cut.GetXMax(), 60, 0.01);
  EXPECT_NEAR(cut.GetYMax(), 100, 0.01);
}

TEST_F(Box3DTest, PolyhedralBodies) {
  // Makes a cube of 10 from x onwards. The eight corners run through x first, then y, then z. The
  // tag goes along with the body through the cut.
  auto block = [](double x, unsigned tag) {
    const double corners[] = {x, 0, 0,  x + 10, 0, 0,  x, 10, 0,  x + 10, 10, 0,
                              x, 0, 10, x + 10, 0, 10, x, 10, 10, x + 10, 10, 10};
    VekOwned<VekPolyBody> body(CreatePolyBodyFromBox(corners, true));
    return VekDrwAdvBody_var(
        new VekDrwAdvBody(VekBaseUnknown_var(new VekDrwPolyBody(body.get(), tag)), nullptr, {}));
  };
  VekDrwAdvBody_var outside = block(100, 7), cut = block(0, 8);
  VekListPtrVekDrwAdvBody bodies = {outside, cut}, *results = nullptr, none;
  VekIDftGenBox3D_var box = SetBox({4, -5, -5}, {50, 50, 50});
  EXPECT_EQ(box->AddPolyOperand(nullptr, &none, nullptr, nullptr), E_FAIL);
  EXPECT_EQ(box->AddPolyOperand(nullptr, &bodies, nullptr, nullptr), S_OK);
  EXPECT_EQ(box->ComputeOperands(), S_OK);
  ASSERT_EQ(box->GetPolyResults(&results, 1), S_OK);
  // Unlike the results for solids, a body that lies outside leaves no empty place here. The second
  // block is therefore the first result, and position no longer tells whose it is.
  ASSERT_EQ(results->Size(), 1);
  auto* left = VekSysDynamicCast<VekDrwPolyBody>((*results)[1]->GetBody());
  EXPECT_EQ(left->GetTag(), 8u) << "by which its owner is found";
  VekMathBox extent;
  VekPolyGetBoundingBox(left->GetPolyBody(), nullptr, extent);
  ExpectNear(extent.GetLow(), {4, 0, 0});
  ExpectNear(extent.GetHigh(), {10, 10, 10});
  EXPECT_EQ((*results)[1]->GetTools().size(), 1u) << "which knows the cut face";
  (*results)[1]->Release();
  delete results;
}

TEST_F(Box3DTest, KeepsItsFrame) {
  VekIDftGenBox3D_var box;
  drawing.factory->CreateBox3D(VekIDftGenBox3D::ClassId(), box.ReceiveAny());
  VekMathPoint p[4];
  auto read = [&](int stored) { return box->GetCuboidPoints(&p[0], &p[1], &p[2], &p[3], stored); };
  EXPECT_EQ(read(1), E_FAIL);
  // The fourth point lies 30 below the first. All four must come back as given, not sorted into a
  // low and a high corner.
  const VekMathPoint given[] = {{1, 2, 3}, {11, 2, 3}, {1, 22, 3}, {1, 2, -27}};  // its height runs downwards
  EXPECT_EQ(box->SetCuboidPoints(given[0], given[1], given[2], given[3]), S_OK);
  // Two equal points leave an edge without length. The refusal must not touch the frame set
  // before, which is read back next.
  EXPECT_EQ(box->SetCuboidPoints(given[0], given[0], given[2], given[3]), E_FAIL);
  EXPECT_EQ(read(1), S_OK);
  for (int i = 0; i < 4; ++i) ExpectNear(p[i], given[i]);

  struct {
    int type, stored, read;
  } types[] = {{0, 1118481, 0}, {1, 17, 1}, {2, 16, 2}, {5, 0, 0}};
  // The field holds another number than the type that was set, so both are checked. An unknown
  // type such as 5 is stored as 0 and read as 0, as is type 0 with its own stored number.
  for (const auto& c : types) {
    int type = -1, mode = -1;
    box->SetClippingTypeAndMode(c.type, 1);
    EXPECT_EQ(VekFields(box).GetInteger("ClippingType"), c.stored);
    box->GetClippingTypeAndMode(type, mode);
    EXPECT_EQ(type, c.read);
    EXPECT_EQ(mode, 1);
  }
}

TEST_F(Box3DTest, FitsItselfAroundWhatIsShown) {
  VekIDftGenBox3D_var box;
  drawing.factory->CreateBox3D(VekIDftGenBox3D::ClassId(), box.ReceiveAny());
  VekIDftInternalGenBox3D_var fitted = box;
  VekMathPlane plane;
  VekMathPoint p[4];
  VekMathBox cube({0, 0, 0}, {10, 10, 10}), below({0, 0, -20}, {10, 10, -10}), flat({0, 0, 0}, {10, 10, 0});
  EXPECT_EQ(box->GetPlane(plane), E_FAIL);
  EXPECT_EQ(
      box->SetPlane(VekMathPlane(VekMathPoint(0, 0, -1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0),
      S_OK);
  // The frame starts on the plane at -1. From there to the top of the cube at 10 is 11, and a
  // twentieth more gives the height 11.55.
  EXPECT_EQ(fitted->FitCuboidToBox(p[0], p[1], p[2], p[3], cube), S_OK);
  // Half the space diagonal of the cube of 10: about 8.66 to each side of its centre at 5, so the
  // frame is wider than the cube.
  const double half = 5 * std::sqrt(3.0);
  ExpectNear(p[0], {5 - half, 5 - half, -1});
  ExpectNear(p[1], {5 + half, 5 - half, -1});
  ExpectNear(p[3], {5 - half, 5 - half, -1 + 11.55});
  EXPECT_EQ(fitted->FitCuboidToBox(p[0], p[1], p[2], p[3], below), S_OK);
  // The box lies wholly under the plane, and the height fits its own 10 with a twentieth more.
  EXPECT_NEAR(p[3].GetZ() - p[0].GetZ(), 10.5, 1e-9);
  EXPECT_EQ(fitted->FitCuboidToBox(p[0], p[1], p[2], p[3], flat), S_OK);
  // The fit changes the box it is given: one without thickness comes back with some, so callers
  // must not count on it staying as it was.
  EXPECT_GT(flat.GetZMax(), 0);
  EXPECT_EQ(box->GetPlane(plane), S_OK);
  EXPECT_NEAR(plane.GetOrigin().GetZ(), -1, 1e-9);
}

TEST_F(Box3DTest, TakesThePlaceOfAClipping) {
  int type = 0, mode = 0;
  // It starts as true to show that the answer is written even though the call fails.
  bool has = true;
  EXPECT_EQ(view->HasBox3D(&has), E_FAIL);
  EXPECT_FALSE(has);
  EXPECT_EQ(view->GetBox3DClipping(&type, &mode), E_FAIL);
  EXPECT_EQ(view->RemoveBox3D(), E_FAIL);
  SetBox({0, 0, 0}, {1, 2, 3});
  // The second box takes the place of the first, so the view still has one operator.
  SetBox({0, 0, 0}, {4, 5, 6});
  EXPECT_EQ(VekIGenerSpec_var(front)->Get3DOperators().Size(), 1);
  EXPECT_EQ(view->HasBox3D(&has), S_OK);
  EXPECT_TRUE(has);
  VekIOwner_var owner = front;
  VekUnicodeString layout = "ViewFrom2DLView";
  // This part runs only where the view has an owner whose name can be set. With this name the box
  // is denied by HasBox3D, yet RemoveBox3D below still reaches it.
  if (owner && SUCCEEDED(owner->SetOwnerName(&layout))) {
    EXPECT_EQ(view->HasBox3D(&has), S_OK);
    EXPECT_FALSE(has) << "it belongs to the layout";
  }
  EXPECT_EQ(view->RemoveBox3D(), S_OK);
  EXPECT_EQ(VekIGenerSpec_var(front)->Get3DOperators().Size(), 0);
}

TEST(GenerationConfiguration, IsTheCallersOwn) {
  // Each handle deletes what it holds, so every call must return an object of its own; a shared
  // one would be deleted twice.
  VekOwned<VekSoftwareConfiguration> first(GetGenSoftwareConfiguration()),
      second(GetGenSoftwareConfiguration());
  EXPECT_NE(first, second);
  EXPECT_TRUE(first->IsEqual(*second));
}
