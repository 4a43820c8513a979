// One body cut with one shape, whoever asks for it.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "host/examples.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/polyhedral/operators.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cell_helpers.h"
#include "preprocessing/cut_report.h"
#include "preprocessing/cutting_prism.h"
#include "preprocessing/part_preprocessor.h"
#include "preprocessing/section_tools.h"
#include "startup/view_errors.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"

namespace {

using Meeting = CuttingShape::Meeting;
using Record = BodyCutter::Record;

// Ten wide, standing on the XY plane; its sides are numbered from 1, its ends 11 and 12.
CuttingPrism Post(double height) {
  CuttingPrism post({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, VekMathDirection(0, 0, 1));
  VekDrwFacStruct face;
  // The loop counts in the record's own number, so index 0 becomes side 1, along y = 0, and index
  // 3 becomes side 4, along x = 0.
  for (face.SegmentNumber = 1; face.SegmentNumber <= 4; ++face.SegmentNumber)
    post.SetSide(face.SegmentNumber - 1, face);
  auto limit = [&](double z, int number) {
    face.SegmentNumber = number;
    return CuttingPrism::Limit{{{0, 0, z}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)}, face};
  };
  // A height of 0 sets no limits, which leaves the post endless in z; the case at z 500 to 900
  // relies on that.
  if (height) post.SetLimits(limit(0, 11), limit(height, 12));
  return post;
}

CuttingPrism Column(double radius) {
  ViewRegion circle;
  circle.radius = radius;
  return {circle, VekMathDirection(0, 0, 1)};
}

TEST(CuttingPrism, KnowsByItsBoxWhetherABodyIsReached) {
  const CuttingPrism post = Post(20), endless = Post(0), column = Column(10);
  // Touching counts as reached, as "on a side" shows at x = 10. With the circle of radius 10 the
  // distance from the axis decides: (6, 6) lies 8.5 away, so that box is inside, while (8, 8) lies
  // 11.3 away. A box from -8 to 8 is therefore reached, and one that starts at (8, 8) is outside,
  // though it overlaps the square around the circle.
  struct {
    const char* name;
    const CuttingPrism& shape;
    VekMathBox body;
    Meeting::Place place;
    std::size_t faces;
  } cases[] = {
      {"within", post, {{2, 2, 2}, {8, 8, 18}}, Meeting::kInside, 0},
      {"beside", post, {{12, 2, 2}, {18, 8, 18}}, Meeting::kOutside, 0},
      {"beyond the corner", post, {{12, 12, 2}, {18, 18, 18}}, Meeting::kOutside, 0},
      {"above", post, {{2, 2, 22}, {8, 8, 28}}, Meeting::kOutside, 0},
      {"above the edge", post, {{5, 2, 22}, {15, 8, 28}}, Meeting::kOutside, 0},
      {"through a side", post, {{5, 2, 2}, {15, 8, 18}}, Meeting::kReached, 1},
      {"on a side", post, {{10, 2, 2}, {15, 8, 18}}, Meeting::kReached, 1},
      {"around a corner", post, {{5, 5, 2}, {15, 15, 18}}, Meeting::kReached, 2},
      {"through the top", post, {{2, 2, 2}, {8, 8, 28}}, Meeting::kReached, 1},
      {"around all", post, {{-5, -5, -5}, {15, 15, 25}}, Meeting::kReached, 6},
      {"within, however far", endless, {{2, 2, 500}, {8, 8, 900}}, Meeting::kInside, 0},
      {"within a circle", column, {{-6, -6, 0}, {6, 6, 5}}, Meeting::kInside, 0},
      {"up to the circle", column, {{-8, -8, 0}, {8, 8, 5}}, Meeting::kReached, 1},
      {"around the circle", column, {{-20, -20, 0}, {20, 20, 5}}, Meeting::kReached, 1},
      {"beside the circle", column, {{8, 8, 0}, {20, 20, 5}}, Meeting::kOutside, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Meeting meeting = c.shape.Meet(c.body, {});
    EXPECT_EQ(meeting.place, c.place);
    EXPECT_EQ(meeting.faces.empty(), c.faces == 0);
  }
}

// ---- Bodies ----

struct CutBolts : testing::Test, DrawingFixture {
  // Of the bolt as it is, or as a mesh.
  Record Solid(bool isMesh = false) const {
    // An exact solid starts with Body and RetrievedBody the same, so a test can tell a cut by
    // their difference. A mesh gets a PolyBody instead and leaves both unset.
    auto solid = std::make_shared<VekDrwSolStruct>();
    if (isMesh)
      solid->PolyBody =
          new VekDrwPolyBody(GetPolyBodiesFromRep(VekI3DGeoVisu_var(bolt.GetBody())->GetRep())[0].body, 5);
    else
      solid->Body = solid->RetrievedBody = bolt.GetBody();
    return solid;
  }
  // Counts what stands in the bolt's container, where the cutters build, so a test sees what they
  // made or left behind.
  int CountGeometry() const {
    return bolt.document->GetResultContainer()->ListMembersHere(VekGeometry::ClassName()).Size();
  }

  Bolt bolt;
  VekGeoFactory_var factory = bolt.document->GetResultContainer();
};

// A row of bolts, halved by a long block.
TEST_F(CutBolts, ShareTheirCutWhenItIsTheSame) {
  // No limits are set, so the block is endless in z, and its ends in x lie far from the bolts.
  // Only y makes a difference.
  const CuttingPrism block({{-100, 0, 0}, {1000, 0, 0}, {1000, 50, 0}, {-100, 50, 0}},
                           VekMathDirection(0, 0, 1));
  const int before = CountGeometry();
  for (bool isAnnounced : {false, true}) {
    SCOPED_TRACE(isAnnounced);
    BodyCutter cutter;
    // The first two differ in x alone, so the block cuts them alike. The third sits 1 further in y
    // and is cut elsewhere; the fourth, at y = 200, is clear of the block's 0 to 50.
    for (const VekMathVector& place : {VekMathVector(0, 0, 0), {25.3, 0, 0}, {50, 1, 0}, {75, 200, 0}})
      if (isAnnounced)
        cutter.Announce(Solid(), factory, VekMathTransformation(place), block, ViewRegion::kOutside);
    cutter.WorkOutAnnounced();
    // Each call brings a new record of the same body, so sharing cannot hang on the record itself.
    auto cut = [&](double x, double y) {
      return cutter.Cut(Solid(), factory, VekMathTransformation(VekMathVector(x, y, 0)), block,
                        ViewRegion::kOutside);
    };
    const Record first = cut(0, 0), next = cut(25.3, 0), shifted = cut(50, 1), behind = cut(75, 200);
    ASSERT_TRUE(first && next && shifted && behind);
    EXPECT_EQ(first->Body, next->Body);
    EXPECT_NE(first->Body, shifted->Body);
    EXPECT_NE(first->Body, first->RetrievedBody);
    EXPECT_EQ(next->Tools, first->Tools) << "their cut faces are known by the tool";
    EXPECT_EQ(behind->Body, behind->RetrievedBody) << "nothing cuts it";
    const int made = CountGeometry();
    cutter.Announce(Solid(), factory, {}, block, ViewRegion::kOutside);
    EXPECT_EQ(CountGeometry(), made) << "a cut that is known needs no tool";
  }
  // By now both cutters and their records are gone, and what they put into the container has to be
  // gone with them.
  EXPECT_EQ(CountGeometry(), before) << "the part is as it was";
}

// What is left of a cut face is the same on both, also after another cut.
TEST_F(CutBolts, KnowTheirCutFaces) {
  const VekMathTransformation place(VekMathVector(0, 0, 5));
  for (bool isMesh : {false, true}) {
    SCOPED_TRACE(isMesh ? "mesh" : "exact");
    const CuttingPrism post = Post(100);
    CuttingPrism column = Column(4);
    VekDrwFacStruct round;
    round.SegmentNumber = 21;
    column.SetSide(0, round);
    BodyCutter cutter;
    // The second cut starts from the result of the first, so the numbers of the earlier cut faces
    // have to travel with the record.
    Record solid = cutter.Cut(Solid(isMesh), factory, place, post, ViewRegion::kInside);
    ASSERT_TRUE(solid);
    solid = cutter.Cut(solid, factory, place, column, ViewRegion::kInside);
    ASSERT_TRUE(solid);
    VekModelInstance instance(nullptr, nullptr, nullptr);
    instance.AddSolid(solid);
    std::multiset<int> sides;
    for (const VekDrwFacStruct& face : instance.GetFunctionnalFaces(1)) {
      sides.insert(face.SegmentNumber);
      EXPECT_EQ(face.PolyFace != nullptr, isMesh);
    }
    // The bolt stands around the z axis, so sides 1 (y = 0) and 4 (x = 0) and the lower end 11
    // pass through it, and the column of radius 4 trims it as 21. Sides 2 and 3 at 10 and the
    // upper end at 100 are out of reach. A multiset would also show a number that came twice.
    EXPECT_EQ(sides, (std::multiset<int>{1, 4, 11, 21}));
  }
}

// That is no failure.
TEST_F(CutBolts, MayVanish) {
  // The column of radius 50 holds the whole bolt, so asking for the outside leaves nothing, and
  // Cut answers with an empty record.
  const CuttingPrism post = Post(100), column = Column(50);
  for (bool isMesh : {false, true}) {
    SCOPED_TRACE(isMesh ? "mesh" : "exact");
    BodyCutter cutter;
    EXPECT_FALSE(cutter.Cut(Solid(isMesh), factory, {}, column, ViewRegion::kOutside));
    // Only the box around the hexagonal head reaches into the post.
    const VekMathTransformation beside(VekMathVector(-5, -4, 5));
    EXPECT_FALSE(cutter.Cut(Solid(isMesh), factory, beside, post, ViewRegion::kInside));
  }
}

// As sections cut that show their cut faces only.
class Blade : public CuttingShape {
 public:
  // Whatever its box, a body counts as reached, so that Cut goes on to Make.
  Meeting Meet(const VekMathBox&, const VekMathTransformation&) const override {
    return {Meeting::kReached, {}};
  }
  std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var& factory, const VekMathBox&,
                                    const VekMathTransformation&) const override {
    auto tool = std::make_shared<CuttingTool>(factory);
    VekPlane* plane = factory->CreatePlane({{0, 0, -10}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)});
    const VekSurParam corners[] = {{-20, -20}, {20, -20}, {20, 20}, {-20, 20}};
    VekPCurve* lines[4];
    tool->Own(plane);
    for (int i = 0; i < 4; ++i)
      tool->Own(lines[i] = factory->CreatePLine(corners[i], corners[(i + 1) % 4], plane));
    VekTopData data(nullptr, &tool->GetJournal());
    VekOwned<VekPGMSkin> skin(VekPGMCreateTopOldSkin(factory, &data, plane, 4, lines));
    skin->Run();
    tool->SetBody(skin->GetResult());
    return tool;
  }
};

TEST_F(CutBolts, LeaveTheirCutFaceInASkin) {
  const Blade blade;
  for (bool isMesh : {false, true}) {
    SCOPED_TRACE(isMesh ? "mesh" : "exact");
    // The cutter is a temporary that ends with this statement, so the record has to keep its body
    // without it.
    const Record solid = BodyCutter().Cut(Solid(isMesh), factory, {}, blade, ViewRegion::kInside);
    ASSERT_TRUE(solid);
    VekMathBox box;
    if (isMesh)
      VekPolyGetBoundingBox(solid->PolyBody->GetPolyBody(), nullptr, box);
    else
      solid->Body->GetBoundingBox(box);
    // Both corners lie at z = -10, so what is left is flat. It is 6 wide like the bolt there, not
    // 40 like the blade.
    EXPECT_LT(box.GetLow().DistanceTo({-3, -3, -10}), 0.1);
    EXPECT_LT(box.GetHigh().DistanceTo({3, 3, -10}), 0.1);
  }
}

// ---- Rules ----

// Each side of the middle goes its own way, as the pieces of an unfolded section do.
class Halves : public CuttingRule {
 public:
  // Covers x from 0 to 50 without limits in z, so its face at x = 0 halves a bolt that stands at
  // the origin.
  Halves()
      : CuttingRule(nullptr),
        block_({{0, -50, 0}, {50, -50, 0}, {50, 50, 0}, {0, 50, 0}}, VekMathDirection(0, 0, 1)) {}
  // Three cuts make three pieces: the half in the block, moved by 100 in x, the half outside it,
  // left in place, and, from an empty Cut, the whole body.
  std::vector<Cut> GetCuts(const VekDocumentInstance&, const VekDrwSolStruct&) override {
    Cut moved(&block_);
    moved.unfolding = VekMathTransformation(VekMathVector(100, 0, 0));
    return {moved, {&block_, ViewRegion::kOutside}, {}};
  }

 private:
  // The cuts point at this block, so the rule has to outlive their use.
  CuttingPrism block_;
};

TEST_F(CutBolts, LeaveAPassInPieces) {
  VekModelInstance instance(nullptr, nullptr, nullptr);
  instance.AddSolid(Solid());
  BodyCutter cutter;
  CutReport report(nullptr);
  Halves halves;
  ApplyRule(halves, instance, factory, cutter, report);
  ASSERT_EQ(instance.GetSolids().size(), 3u);
  const double middles[] = {100, 0, 0}, widths[] = {1, 1, 2};
  double whole = 0;
  // Runs backwards because the uncut piece at index 2 gives the whole width that the halves are
  // measured against.
  for (int i = 2; i >= 0; --i) {
    const VekDrwSolStruct& piece = *instance.GetSolids()[i];
    VekMathBox box;
    piece.Body->GetBoundingBox(box);
    if (i == 2) whole = box.GetXMax() - box.GetXMin();
    EXPECT_NEAR(box.GetXMax() - box.GetXMin(), whole * widths[i] / 2, 0.01);
    // The shift lies in the placement: the origin of the moved piece lands at x = 100, that of the
    // others at 0.
    EXPECT_NEAR((instance.GetPlacementOf(piece) * VekMathPoint()).GetX(), middles[i], 1e-9);
  }
}

// Drawn in the XY plane, and seen from the front.
SectionProfile DrawProfile(const std::vector<VekMathPoint>& points) {
  // Joins the points by one segment fewer, so a single point gives none. Odd segments cut and even
  // ones are steps: four points cut with segments 1 and 3 and step with 2.
  SectionProfile profile;
  profile.plane = VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  profile.sight = {0, 1, 0};
  for (std::size_t i = 1; i < points.size(); ++i) {
    SectionSegment& line = profile.segments.emplace_back();
    line.start = points[i - 1];
    line.end = points[i];
    line.cuts = i % 2;
    line.sight = profile.sight;
  }
  return profile;
}
// The flag asks sections to keep the body whole, so it is either shown or dropped, which the size
// of the result tells. A test that wants it cut clears Flags.
Record Uncut(const ExamplePart& part, int bodyClass = VekDrwSolStruct::kOrdinary) {
  auto solid = std::make_shared<VekDrwSolStruct>();
  solid->Body = solid->RetrievedBody = part.GetBody();
  solid->Flags = VekDrwSolStruct::kUncutInSections;
  solid->BodyClass = bodyClass;
  return solid;
}
SolidRecords CutAll(SolidRecords solids, const SectionProfile& profile) {
  constexpr int kVersion = 6500000;
  VekDrwSectionPartTools section(profile, {{0, 0, 0}, {100, 100, 10}}, kVersion);
  VekModelInstance instance(nullptr, nullptr, nullptr);
  // Has to be read before the solids are moved into the instance. It comes from the first one, so
  // the list must not be empty.
  const VekGeoFactory_var factory = solids[0]->Body->GetContainer();
  instance.SetSolids(std::move(solids));
  BodyCutter cutter;
  CutReport report(nullptr);
  ApplyRule(section, instance, factory, cutter, report);
  return instance.GetSolids();
}

// It reaches around the cut: its box lies behind it, and nothing else.
TEST(SectionTools, ShowWholeBodiesOnlyWhereTheyReachBehindTheCut) {
  ExamplePart angle("Angle");
  angle.factory->CreatePad(
      ExampleSketch(angle, 0).AddPolygon({{0, 0}, {100, 0}, {100, 5}, {5, 5}, {5, 100}, {0, 100}}), 10);
  angle.Update();
  // The sight runs along +y. From x = 50 only the angle's box lies beyond y = 50, so nothing
  // stays. From x = 2 the line crosses the leg at x 0 to 5, which goes on to y = 100, so the angle
  // stays.
  for (double from : {50, 2})
    EXPECT_EQ(CutAll({Uncut(angle)}, DrawProfile({{from, 50, 0}, {150, 50, 0}})).size(), from == 2) << from;
}

// The thread lies before the cut, while the head of its screw reaches behind it.
TEST(SectionTools, ShowThreadsWhereverTheirScrewShows) {
  ExamplePart screw("Screw"), thread("Thread");
  screw.factory->CreatePad(ExampleSketch(screw, 0).AddCircle(50, 50, 10), 5);
  screw.Update();
  thread.factory->CreatePad(ExampleSketch(thread, 0).AddCircle(50, 50, 3), 10);
  thread.Update();
  // The head spans y 40 to 60, the thread 47 to 53. At 55 the head still reaches past the cut and
  // brings the thread along; at 65 both lie before it and neither stays.
  for (double y : {55, 65})
    EXPECT_EQ(CutAll({Uncut(screw), Uncut(thread, VekDrwSolStruct::kThread)},
                     DrawProfile({{-5, y, 0}, {105, y, 0}}))
                  .size(),
              y == 55 ? 2u : 0u)
        << y;
}

TEST(SectionTools, ReachTheirDepthBehindEachStep) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 100, 100), 10);
  plate.Update();
  SectionProfile profile = DrawProfile({{-5, 10, 0}, {50, 10, 0}, {50, 40, 0}, {105, 40, 0}});
  profile.depth = 5;  // less than the step
  const Record whole = Uncut(plate);
  whole->Flags = 0;
  const SolidRecords cut = CutAll({whole}, profile);
  ASSERT_EQ(cut.size(), 1u);
  VekMathBox box;
  cut[0]->Body->GetBoundingBox(box);
  // Each cutting segment keeps 5 behind itself: y 10 to 15 up to x = 50, and y 40 to 45 beyond.
  // Together they span 10 to 45; a depth counted from the first segment alone would end at 15.
  EXPECT_LT(box.GetLow().DistanceTo({0, 10, 0}), 0.01);
  EXPECT_LT(box.GetHigh().DistanceTo({100, 45, 10}), 0.01);
}

// ---- Failures ----

class Blunt : public Blade {
 public:
  // The body still counts as reached through Blade, so Cut needs a tool and gets none, which it
  // has to answer with a VekDrwCutError.
  std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var&, const VekMathBox&,
                                    const VekMathTransformation&) const override {
    return nullptr;
  }
};

TEST_F(CutBolts, FailWithASentence) {
  VekIView_var view = AddView(100, 100, "View");
  VekModelInstance instance(nullptr, nullptr, nullptr);
  CutReport report(view);
  // Turns a thrown error into its message id; an Add that returns normally gives an empty string.
  auto messageOf = [&](const FailedCut& cut) {
    try {
      report.Add(instance, *Solid(), cut);
    } catch (const VekErrorPtr<VekDrwViewError>& error) {
      return error->GetMsgId();
    }
    return VekUnicodeString();
  };
  EXPECT_EQ(messageOf({bolt.GetBody(), bolt.GetBody(), nullptr}), "BooleanModelViewError");
  EXPECT_EQ(messageOf({bolt.GetBody(), nullptr, nullptr}), "UnspecifiedViewError");
  EXPECT_FALSE(report.LeftOutMeshes());

  for (bool isMesh : {false, true})
    EXPECT_THROW(BodyCutter().Cut(Solid(isMesh), factory, {}, Blunt(), ViewRegion::kInside),
                 VekErrorPtr<VekDrwCutError>);

  // Meshes are left out, and one warning names them all.
  const VekIHlrView_var generation = GenerationOf(view);
  // The report is filled between the begin and the end of an update, and the errors are read after
  // it.
  generation->BeginUpdate();
  for (int i = 0; i < 2; ++i) report.Add(instance, *Solid(true), {bolt.GetBody(), bolt.GetBody(), nullptr});
  generation->EndUpdate();
  EXPECT_TRUE(report.LeftOutMeshes());
  VekListPtr<VekDrwViewError> errors;
  int lost = 0;
  ASSERT_EQ(generation->GetPossibleGenerationErrors(errors, lost), S_OK);
  ASSERT_EQ(errors.Size(), 1);
  const std::string names = errors[1]->GetMoreInfo().ToStdString();
  // There is one line for each mesh reported, even though both calls name the same bolt.
  EXPECT_EQ(std::count(names.begin(), names.end(), '\n'), 2) << names;
  for (VekDrwViewError* error : errors) error->Release();
}
}  // namespace
