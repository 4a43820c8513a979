// Sections and details: where they cut, and what a view of them looks at.
#include "platform/drafting/operators.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "interfaces/view_operators.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/links.h"
#include "platform/drafting/profile_services.h"
#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "tests/support/generated.h"

// Draws profiles in the XY plane, turns them into sections, projections and details of a parent
// view, and checks the planes from which these look. Draw() makes the sketch, and Cut() hands it
// to the view's generation parameters and reads the section back from there. Further tests follow
// a profile through its life: how it is read, unfolded, stretched, linked to a sketch of the part
// and handed from one owner to another, and who hears when it changes.
VEK_MODULE()

namespace {

using Points = std::vector<VekMathPoint2D>;

// Cut() works on whatever view the member holds at the time. Tests that need several sections put
// a new view there first, so that each one has parameters of its own.
struct OperatorsTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(100, 100, "Front");
  VekIView_var view = drawing.AddView(200, 100, "Section");

  // In the XY plane.
  VekISketch_var Draw(const Points& points) const {
    // With these axes the coordinates in the sketch are also those in space, with Z = 0, so the
    // tests can compare the two directly.
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
    // Joins neighbouring points, so four points give three lines. With fewer than two points the
    // sketch stays empty, which the test of FindSide() makes use of.
    for (std::size_t i = 1; i < points.size(); ++i) {
      const double start[] = {points[i - 1].GetX(), points[i - 1].GetY()},
                   end[] = {points[i].GetX(), points[i].GetY()};
      VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    }
    return sketch;
  }
  VekISection_var Cut(const Points& points, const VekMathVector& sight, int unfold = 0,
                      int sectionMode = 0) const {
    VekIGenerSpec_var parameters = view->GetGenerSpec();
    EXPECT_EQ(
        parameters->CreateSection(Draw(points), unfold, 0, sight, parent, sectionMode, nullptr, nullptr),
        S_OK);
    return parameters->GetSection();
  }
};

// Takes the common base of points and vectors. The tolerance is needed because the expected
// directions contain square roots and the results come from rotations.
void ExpectNear(const VekMathCoordinates& a, const VekMathCoordinates& b) {
  EXPECT_NEAR(a.GetX(), b.GetX(), 1e-9);
  EXPECT_NEAR(a.GetY(), b.GetY(), 1e-9);
  EXPECT_NEAR(a.GetZ(), b.GetZ(), 1e-9);
}

// Keeps the sections in the order in which they were reported, so a test can tell both who was
// named and how often.
struct ProfileObserver : VekISectionProfileObserver {
  VEK_COMPONENT(ProfileObserver)
 public:
  void OnSectionProfileModified(VekISection* section) override { heard.push_back(section); }
  std::vector<VekISection*> heard;
};
VEK_EXTENSION(ProfileObserver, VekStandalone)
VEK_ANSWERS(ProfileObserver, VekISectionProfileObserver)

const Points kLevel = {{0, 30}, {100, 30}};
const Points kStep = {{0, 30}, {50, 30}, {50, 10}, {100, 10}};
// The second line stands at a right angle to the first and is 40 long, so unfolding has to turn
// it.
const Points kBent = {{0, 0}, {50, 0}, {50, 40}};

}  // namespace

// In each case right x up is the reverse of the sight: the plane's normal points back at the
// viewer. From the front, (1, 0, 0) x (0, 0, 1) = (0, -1, 0) for a sight of (0, 1, 0). Keep to
// this when adding a case. The slanted line is drawn towards -X, yet its view runs towards +X.
TEST_F(OperatorsTest, SectionLooksAtItsCut) {
  struct {
    const char* name;
    Points profile;
    VekMathVector sight;
    int sectionMode;
    VekMathVector right, up;
  } cases[] = {
      {"from the front", kLevel, {0, 1, 0}, 0, {1, 0, 0}, {0, 0, 1}},
      {"from behind", kLevel, {0, -1, 0}, 0, {1, 0, 0}, {0, 0, -1}},
      {"across", {{40, 0}, {40, 60}}, {1, 0, 0}, 0, {0, 0, 1}, {0, 1, 0}},
      // The first segment lies level in the view.
      {"slanted, turned", {{0, 0}, {-30, 30}}, {1, 1, 0}, 2, {std::sqrt(0.5), -std::sqrt(0.5), 0}, {0, 0, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    view = drawing.AddView(200, 100, "Section");
    VekIDrwProjectionDriver_var driver = Cut(c.profile, c.sight, 0, c.sectionMode);
    ASSERT_TRUE(driver);
    const VekMathPlane plane = driver->GetProjectionPlane();
    ExpectNear(plane.GetFirstDirection(), c.right);
    ExpectNear(plane.GetSecondDirection(), c.up);
  }
}

TEST_F(OperatorsTest, ProjectionLooksAcrossItsLine) {
  const double kDiagonal = std::sqrt(0.5);
  const struct {
    const char* name;
    Points line;
    VekMathVector sight;
    int mode;
    VekMathVector right, up;
  } cases[] = {
      {"from the left", {{0, -1}, {0, 1}}, {1, 0, 0}, 0, {0, 0, 1}, {0, 1, 0}},
      {"from the right", {{0, -1}, {0, 1}}, {-1, 0, 0}, 0, {0, 0, -1}, {0, 1, 0}},
      {"upright, left so", {{0, -1}, {0, 1}}, {1, 0, 0}, 2, {0, 0, 1}, {0, 1, 0}},
      {"slanted, turned", {{1, -1}, {-1, 1}}, {1, 1, 0}, 1, {kDiagonal, -kDiagonal, 0}, {0, 0, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    view = drawing.AddView(200, 100, "Auxiliary");
    VekIGenerSpec_var parameters = view->GetGenerSpec();
    ASSERT_EQ(parameters->CreateProjection(Draw(c.line), c.sight, parent), S_OK);
    VekIProjection_var projection = parameters->GetProjection();
    // CreateProjection() takes no mode, so it is set on the finished operator, before the plane is
    // asked for. The same upright line gives the same plane with 0 and 2, while 1 lays the slanted
    // one level.
    VekFields(projection).SetInteger("ProjectionMode", c.mode);
    const VekMathPlane plane = VekIDrwProjectionDriver_var(projection)->GetProjectionPlane();
    ExpectNear(plane.GetFirstDirection(), c.right);
    ExpectNear(plane.GetSecondDirection(), c.up);
    VekMathPoint ends[2];
    VekMathVector sight;
    projection->GetProfile(ends, sight);
    // The sight comes back with a length of 1, whatever was given: (1, 1, 0) becomes (0.707,
    // 0.707, 0).
    ExpectNear(sight, c.sight.Normalized());
    EXPECT_EQ(projection->GetCalloutView(), parent);
  }
}

// Asks LookFromLine() directly, without any operator. Unturned, the upright line is the view's up
// direction; with kLevel it becomes the right direction, and a line drawn downwards gives the same
// plane as one drawn upwards. kLevelUnlessUpright leaves the upright line as it lies.
TEST_F(OperatorsTest, ViewsFromALineRunLevelAndNeverBackwards) {
  const double kDiagonal = std::sqrt(0.5);
  struct {
    const char* name;
    VekMathVector line, sight;
    ProfileTurn turn;
    VekMathVector right, up;
  } cases[] = {
      {"as it lies", {0, 1, 0}, {1, 0, 0}, ProfileTurn::kNone, {0, 0, 1}, {0, 1, 0}},
      {"upright, turned", {0, 1, 0}, {1, 0, 0}, ProfileTurn::kLevel, {0, 1, 0}, {0, 0, -1}},
      {"upright, left so", {0, 1, 0}, {1, 0, 0}, ProfileTurn::kLevelUnlessUpright, {0, 0, 1}, {0, 1, 0}},
      {"downright, turned", {0, -1, 0}, {1, 0, 0}, ProfileTurn::kLevel, {0, 1, 0}, {0, 0, -1}},
      {"slanted", {1, 1, 0}, {-1, 1, 0}, ProfileTurn::kLevel, {kDiagonal, kDiagonal, 0}, {0, 0, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekMathPlane plane = LookFromLine({}, c.line, c.sight, c.turn);
    ExpectNear(plane.GetFirstDirection(), c.right);
    ExpectNear(plane.GetSecondDirection(), c.up);
  }
}

TEST_F(OperatorsTest, SightAlongTheProfileComesFromTheSideThatIsAskedFor) {
  VekISketch_var sketch = Draw(kLevel);
  // The line runs towards +X, so a sight towards +Y goes to its left and gives 1, and one towards
  // -Y gives -1; the part along Z does not matter. A sight along the line itself decides nothing:
  // the answer is then -1, or the side given as third argument.
  EXPECT_EQ(FindSide(sketch, {0, 1, 0}), 1);
  EXPECT_EQ(FindSide(sketch, {0, -1, 5}), -1);
  EXPECT_EQ(FindSide(sketch, {1, 0, 0}), -1);
  EXPECT_EQ(FindSide(sketch, {1, 0, 0}, 1), 1);
  EXPECT_FALSE(FindSide(Draw({}), {0, 1, 0}));
}

TEST_F(OperatorsTest, ProfileBringsAlongWhatItWasDrawnOn) {
  VekISection_var section = Cut(kLevel, {0, 1, 0});
  VekISpecObject_var sketch = section->GetSketch(), drawnOn;
  EXPECT_EQ(section->TransferImportedGeometry(), E_FAIL);
  for (int time = 0; time < 2; ++time) {  // the second time it takes the place of the first one
    // Kept because the handle is filled anew in the next line. In the second round it shows that
    // the plane brought along before has been deleted and not just dropped from the list.
    VekISpecObject_var former = drawnOn;
    drawing.factory->CreateProjectedPlane(VekISpecObject::ClassId(), drawnOn.ReceiveAny());
    sketch->AddListAttribute("Asso3DList", VekComponentAttribute);
    VekFields(sketch).AddFeature("Asso3DList", drawnOn);
    EXPECT_EQ(section->TransferImportedGeometry(), S_OK);
    VekListValVekISpecObject_var geometries;
    section->GetImportedGeometries(geometries);
    ASSERT_EQ(geometries.Size(), 1);
    EXPECT_EQ(geometries[1], drawnOn);
    // The transfer takes the list off the sketch, which is why each round has to add it again.
    EXPECT_FALSE(sketch->GetAttribute("Asso3DList"));
    EXPECT_TRUE(!former || former->IsNull());
  }
}

TEST_F(OperatorsTest, ProfileIsReadInThePlaneAndInSpace) {
  VekISection_var section = Cut(kStep, {0, 1, 0});
  // Starts at 7 so that the 0 expected below must have been written by the call.
  int count = 0, unfoldMode = 7;
  VekMathPoint2D* flat = nullptr;
  EXPECT_EQ(section->GetProfile2D(count, flat), S_OK);
  // Both arrays belong to the caller and are freed with delete[]. Three lines give four points, as
  // shared corners are counted once.
  std::unique_ptr<VekMathPoint2D[]> ownedFlat(flat);
  ASSERT_EQ(count, 4);
  EXPECT_EQ(flat[3], VekMathPoint2D(100, 10));
  VekMathPoint* points = nullptr;
  VekMathVector sight, first;
  section->GetProfile3D(count, points, &unfoldMode, &sight, 1, &first);
  std::unique_ptr<VekMathPoint[]> owned(points);
  ASSERT_EQ(count, 4);
  ExpectNear(points[2], VekMathPoint(50, 10, 0));
  EXPECT_EQ(unfoldMode, 0);
  ExpectNear(sight, VekMathVector(0, 1, 0));
  ExpectNear(first, VekMathVector(1, 0, 0));
  EXPECT_EQ(section->GetCalloutView(), parent);
}

TEST_F(OperatorsTest, SegmentsOfAnUnfoldedSectionComeToLieInOneLine) {
  VekISection_var section = Cut(kBent, {0, 1, 0}, 1);
  VekListValVekI2DWFGeometry_var lines;
  section->GetSketch()->GetComponents("VekI2DLine", lines);
  // The turn is about the bend at (50, 0), which stays where it is. The far end, 40 above it,
  // comes to lie 40 further along the first line: 50 + 40 = 90.
  const VekMathPoint ends[] = {{50, 0, 0}, {90, 0, 0}};  // of the second one
  for (int i = 1; i <= 2; ++i) {
    VekMathTransformation* transformation = nullptr;
    ASSERT_EQ(section->GetUnfoldTransformation(lines[i], &transformation), S_OK);
    std::unique_ptr<VekMathTransformation> owned(transformation);
    if (i == 1) {
      EXPECT_TRUE(owned->IsIdentity());
      continue;
    }
    ExpectNear(*owned * VekMathPoint(50, 0, 0), ends[0]);
    ExpectNear(*owned * VekMathPoint(50, 40, 0), ends[1]);
  }
  VekMathTransformation* none = nullptr;
  // Two kinds of wrong input are told apart: nothing at all is an invalid argument, while an
  // object that is no line is a failure.
  EXPECT_EQ(section->GetUnfoldTransformation(nullptr, &none), E_INVALIDARG);
  EXPECT_EQ(section->GetUnfoldTransformation(section, &none), E_FAIL) << "no line";
}

TEST_F(OperatorsTest, OnlyAStraightSectionIsStretched) {
  auto lastPoint = [](const VekISection_var& section) {
    int count = 0;
    VekMathPoint2D* points = nullptr;
    section->GetProfile2D(count, points);
    std::unique_ptr<VekMathPoint2D[]> owned(points);
    return points[count - 1];
  };
  VekISection_var straight = Cut(kLevel, {0, 1, 0});
  // The line ends at x = 100 and the box at 200. It is drawn out to 200 + 0.05 * 200 = 210, so
  // that it cuts right through. The stepped profile below keeps its end at 100, although the box
  // is the same.
  straight->FitProfileToBox({VekMathPoint(0, 0, 0), VekMathPoint(200, 60, 10)});
  EXPECT_NEAR(lastPoint(straight).GetX(), 210, 1e-9) << "5 % beyond the box";
  view = drawing.AddView(200, 100, "Section");
  VekISection_var step = Cut(kStep, {0, 1, 0});
  step->FitProfileToBox({VekMathPoint(0, 0, 0), VekMathPoint(200, 60, 10)});
  EXPECT_EQ(lastPoint(step), VekMathPoint2D(100, 10));
}

// The make-up in which it was drawn has served its purpose.
TEST_F(OperatorsTest, ProfileMovesFromItsMakeUpToTheOperator) {
  VekISpecObject_var makeUp, sketch = Draw(kLevel);
  drawing.factory->CreateViewMakeUp(VekISpecObject::ClassId(), makeUp.ReceiveAny());
  VekFields(drawing.sheet).AddFeature("ViewMakeUps", makeUp);
  VekFields(makeUp).AddFeature("ViewList", sketch);
  ASSERT_EQ(sketch->GetFather(), makeUp);
  VekIDetail_var detail;
  // Created without a profile, so that SetSketch() is what takes the sketch away from the make-up.
  drawing.factory->CreateClipping(nullptr, parent, VekIDetail::ClassId(), detail.ReceiveAny());
  ASSERT_TRUE(detail);
  detail->SetSketch(sketch);
  EXPECT_EQ(sketch->GetFather(), VekISpecObject_var(detail));
  EXPECT_EQ(detail->GetSketch(), sketch);
  EXPECT_TRUE(makeUp->IsNull());
  // A profile that is replaced may be cleared away, so giving the same sketch once more must not
  // delete the one in use.
  detail->SetSketch(sketch);
  EXPECT_FALSE(sketch->IsNull()) << "giving it again changes nothing";
}

TEST_F(OperatorsTest, DetailsTellWhatTheyAre) {
  for (bool quick : {false, true}) {
    VekIDetail_var detail;
    if (quick)
      drawing.factory->CreateQuickClipping(Draw(kBent), parent, VekIDetail::ClassId(), detail.ReceiveAny());
    else
      drawing.factory->CreateClipping(Draw(kBent), parent, VekIDetail::ClassId(), detail.ReceiveAny());
    ASSERT_TRUE(detail);
    EXPECT_EQ(detail->IsQuickDetail() != 0, quick);
    // S_FALSE is a success code too, so the answer has to be compared and not merely tested with
    // SUCCEEDED().
    EXPECT_EQ(detail->IsClipping(), S_FALSE);
    detail->SetClipping();
    EXPECT_EQ(detail->IsClipping(), S_OK);
    detail->UnsetClipping();
    EXPECT_EQ(detail->IsClipping(), S_FALSE);
    ExpectNear(detail->GetNormal(), VekMathVector(0, 0, 1));
    EXPECT_EQ(detail->GetCalloutView(), parent);
    // A null view is allowed and takes the reference away again.
    detail->SetCalloutView(nullptr);
    EXPECT_FALSE(detail->GetCalloutView());
  }
}

TEST_F(OperatorsTest, SectionFollowsASketchOfThePart) {
  Assembly assembly;
  VekISection_var section = Cut(kLevel, {0, 1, 0});
  VekISpecObject_var found;
  VekISpecAttrAccess* access = nullptr;
  VekISpecAttrKey** keys = nullptr;
  int count = 0;
  // Starts at 1 so that the 0 at the end shows that the call has written it: the part is not
  // needed for opening the drawing.
  unsigned char mandatory = 1;
  EXPECT_EQ(section->Get3DSketch(VekISpecObject::ClassId(), found.ReceiveAny()), E_FAIL);
  // Without a link there is nothing that the profile could lag behind, so it counts as up to date
  // although asking for the sketch fails.
  EXPECT_EQ(section->IsProfileUpToDate(), 1);
  EXPECT_EQ(VekIDftExternalLinkForOpen_var(section)->GetExternalLinks(&access, &keys, &count, &mandatory),
            E_FAIL);

  section->SetLinkTo3DSketch(assembly.bracketPart.boss, assembly.bracket);
  EXPECT_EQ(section->Get3DSketch(VekISpecObject::ClassId(), found.ReceiveAny()), S_OK);
  EXPECT_EQ(found, assembly.bracketPart.boss);
  EXPECT_EQ(section->IsProfileUpToDate(), 1);
  VekFields(assembly.bracketPart.boss).SetDouble("Length", 20);
  EXPECT_EQ(section->IsProfileUpToDate(), 0) << "the profile is older now";
  ASSERT_EQ(VekIDftExternalLinkForOpen_var(section)->GetExternalLinks(&access, &keys, &count, &mandatory),
            S_OK);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(mandatory, 0);
  // The caller owns what it was given: it releases the key, frees the array that held it and
  // releases the access object.
  keys[0]->Release();
  delete[] keys;
  access->Release();
}

TEST_F(OperatorsTest, ObserversHearOfChangesOfTheProfileUntilTheyLeave) {
  VekISection_var section = Cut(kLevel, {0, 1, 0});
  VekIGenSectionProfileObservable_var observable = section;
  VekIGenSectionProfileModification_var modification = section;
  VekHandle<ProfileObserver> observer = new ProfileObserver;
  modification->NotifyProfileModified(section);
  EXPECT_EQ(observable->RemoveObserver(observer), S_OK) << "nobody ever came";

  observable->AddObserver(view);  // hears nothing, and keeps nobody from hearing
  EXPECT_EQ(observable->AddObserver(observer), S_OK);
  modification->NotifyProfileModified(section);
  // A notification without a section reaches nobody, so the list below still holds a single entry.
  modification->NotifyProfileModified(nullptr);
  EXPECT_EQ(observer->heard, std::vector{section.Get()});
  EXPECT_EQ(observable->RemoveObserver(observer), S_OK);
  modification->NotifyProfileModified(section);
  EXPECT_EQ(observer->heard.size(), 1u);
}

// Whoever draws marks of its own learns from the operator where they run, what they say, and when to look
// again.
TEST_F(OperatorsTest, TellOthersWhereTheirMarkRuns) {
  // The corners come in an order that depends on the sight. With (0, 1, 0) they run as drawn, from
  // (0, 30) to (100, 10); with the opposite sight the same corners run from (100, 10) back to (0,
  // 30).
  const struct {
    const char* name;
    VekMathVector sight;
    Points corners;
  } cases[] = {{"looked at from its left", {0, 1, 0}, kStep},
               {"from its right", {0, -1, 0}, {kStep.rbegin(), kStep.rend()}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    view = drawing.AddView(200, 100, "Section");
    const VekISection_var section = Cut(kStep, c.sight);
    const VekIDrwCalloutSpec_var mark = section;
    ASSERT_TRUE(mark && mark->IsDefinitionAvailable());
    MultiPlaneCalloutDefinition* definition = nullptr;
    ASSERT_EQ(mark->GetCalloutDefinition(&definition), S_OK);
    const std::unique_ptr<MultiPlaneCalloutDefinition> owned(definition);
    const VekListValVekMathPoint2D corners = definition->GetProfileDefinition();
    EXPECT_EQ(Points(corners.begin(), corners.end()), c.corners);
    ExpectNear(definition->GetProfileSupport().GetNormal(), VekMathVector(0, 0, 1));

    VekICkeParm_var letter;
    EXPECT_EQ(mark->GetIdentifier(letter), S_OK);
    ASSERT_TRUE(letter);
    // Added and removed through the mark, but notified through the section's own interface: both
    // lead to the same list of observers. The second notification comes after the removal, so the
    // count stays at 1.
    VekHandle<ProfileObserver> observer = new ProfileObserver;
    EXPECT_EQ(mark->AddObserver(observer), S_OK);
    VekIGenSectionProfileModification_var(section)->NotifyProfileModified(section);
    EXPECT_EQ(mark->RemoveObserver(observer), S_OK);
    VekIGenSectionProfileModification_var(section)->NotifyProfileModified(section);
    EXPECT_EQ(observer->heard.size(), 1u);

    // The mark is drawn in the callout view. Without one, neither its course nor an observer is
    // accepted, although the section itself still exists.
    section->SetCalloutView(nullptr);
    EXPECT_EQ(mark->GetCalloutDefinition(&definition), E_UNEXPECTED) << "nobody knows in which view";
    EXPECT_EQ(mark->AddObserver(observer), E_UNEXPECTED);
  }
}

TEST_F(OperatorsTest, AreKnownAsGenerationSpecs) {
  VekISpecObject_var section = Cut(kLevel, {0, 1, 0});
  // The section answers to the interface by which a view keeps its operators; the view that holds
  // it does not.
  EXPECT_TRUE(VekIDftGenSpecs_var(section));
  EXPECT_FALSE(VekIDftGenSpecs_var(view));
}
