// Which parts of a view bodies cover.
#include "area_fill/area_fill_operator.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "platform/visualisation/representations.h"

namespace {

using Corners = std::vector<VekMathPoint>;

// Corners 0 to 3 go around the bottom, 4 to 7 lie above them.
Corners MakeBlock(const VekMathPoint& at, const VekMathVector& x, const VekMathVector& y,
                  const VekMathVector& z) {
  // Scene::Cross and the bounding box call in SeesWhatIsInFront rely on this order: corners 1, 3
  // and 4 minus corner 0 give back x, y and z.
  return {at, at + x, at + x + y, at + y, at + z, at + x + z, at + x + y + z, at + y + z};
}
// Seen from outside, the corners run counterclockwise as long as x, y and z are right-handed. Face
// 0 goes along y and then x, and y ^ x points down, away from the block.
const int kBlockFaces[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4},
                               {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};

// With fewer than six faces the body stays open; 1 leaves just the bottom. Neighbouring faces have
// equal corner coordinates but share no indices, as each face brings its own vertices.
Vek3DRep* MakeRep(const Corners& block, int faces = 6) {
  VekSurfacicRep* rep = VekSurfacicRep::CreateRep();
  for (int face = 0; face < faces; ++face) {
    VekFaceMesh mesh;
    for (int corner : kBlockFaces[face]) {
      const VekMathPoint& p = block[corner];
      for (double at : {p.GetX(), p.GetY(), p.GetZ()}) mesh.vertices.push_back(static_cast<float>(at));
    }
    // Indices count floats, not points, so the four corners start at 0, 3, 6 and 9.
    mesh.fans = {0, 3, 6, 9};
    mesh.fanSizes = {4};
    rep->AddGP(new Vek3DFaceGP(mesh), {});
  }
  return rep;
}

// Mode 0 loads a body to be filled, mode 1 one that merely hides others. The representation is
// destroyed at once, so later results must not depend on it.
int Load(VekDftZulAreaFillOperator& engine, const Corners& block, int mode) {
  int index = 0;
  Vek3DRep* rep = MakeRep(block);
  EXPECT_EQ(engine.AreaSetHpt(rep, {}, mode, index), S_OK);
  rep->Destroy();
  return index;
}
Corners Block(double x, double y, double z, double width, double depth, double height) {
  return MakeBlock({x, y, z}, {width, 0, 0}, {0, depth, 0}, {0, 0, height});
}

struct Areas {
  explicit Areas(const VekDftZulAreaFillOperator& engine) { engine.AreaGetResult(kinds, sizes, points); }

  // "1:84 -1:16", areas in whole units.
  std::string Dump() const {
    std::string text;
    ForEach([&](int kind, const VekMathPoint2D* polygon, int size) {
      // The shoelace sum gives twice the signed area. Where the path also goes round a hole, in
      // the other direction, that part is subtracted: the plate with its hole is one polygon of
      // 100 - 16 = 84.
      double doubled = 0;
      for (int i = 0; i < size; ++i)
        doubled += (polygon[i] - VekMathPoint2D()) ^ (polygon[(i + 1) % size] - VekMathPoint2D());
      text +=
          (text.empty() ? "" : " ") + std::to_string(kind) + ":" + std::to_string(std::lround(doubled / 2));
    });
    return text;
  }
  // 0 outside all areas.
  int FindKindAt(const VekMathPoint2D& p) const {
    int found = 0;
    ForEach([&](int kind, const VekMathPoint2D* polygon, int size) {
      bool isInside = false;
      for (int i = 0; i < size; ++i) {
        const VekMathPoint2D &a = polygon[i], &b = polygon[(i + 1) % size];
        // Comparing with > on both ends counts a corner at the height of p for one edge alone
        // where the outline passes through. Level edges drop out, so the division has no zero
        // below it.
        if ((a.GetY() > p.GetY()) != (b.GetY() > p.GetY()) &&
            p.GetX() < a.GetX() + (p.GetY() - a.GetY()) * (b.GetX() - a.GetX()) / (b.GetY() - a.GetY()))
          isInside = !isInside;
      }
      if (isInside) found = kind;
    });
    return found;
  }
  template <class Visit>
  void ForEach(const Visit& visit) const {
    const VekMathPoint2D* polygon = points.Data();
    // The collections count from 1, while the points of all polygons lie one after another. The
    // step moves the pointer past the polygon just visited and then raises i, so it has to read
    // the old size.
    for (int i = 1; i <= kinds.Size(); polygon += sizes[i++]) visit(kinds[i], polygon, sizes[i]);
  }

  VekRawCollint kinds, sizes;
  VekListVal<VekMathPoint2D> points;
};

// Index 0 fills the bodies of type 0 together, or the one picked by an indication line. Another
// index fills that body alone, whatever its type.
std::string Compute(VekDftZulAreaFillOperator& engine, int index = 0) {
  EXPECT_EQ(engine.AreaComputeAreaFill({}, index, 1), S_OK);
  return Areas(engine).Dump();
}

}  // namespace

TEST(AreaFill, TellsWhatIsSeen) {
  VekDftZulAreaFillOperator engine;
  EXPECT_EQ(Compute(engine), "");
  const int plate = Load(engine, Block(0, 0, 0, 10, 10, 1), 0);
  EXPECT_EQ(Compute(engine), "1:100");
  const int cube = Load(engine, Block(3, 3, 2, 4, 4, 4), 1);
  EXPECT_EQ(Compute(engine), "1:84 -1:16") << "the plate has a hole";
  // Its top is at -3, below the plate, and what sticks out past x = 10 is not to be filled, so
  // neither kind changes.
  Load(engine, Block(8, 8, -5, 4, 4, 2), 1);
  EXPECT_EQ(Compute(engine), "1:84 -1:16") << "what lies behind changes nothing";
  // The cube was loaded as a hiding body, but asked for by its index it is filled itself: 4 by 4
  // with nothing above it.
  EXPECT_EQ(Compute(engine, cube), "1:16");
  EXPECT_EQ(Compute(engine, plate), "1:84 -1:16");
  // Three bodies have the indices 1 to 3, so 4 is the first that fails. The failed call also has
  // to empty the result of the one before.
  EXPECT_EQ(engine.AreaComputeAreaFill({}, 4, 1), E_FAIL);
  EXPECT_EQ(Areas(engine).Dump(), "");
  EXPECT_EQ(engine.AreaSetHptType(cube, 0), S_OK);
  EXPECT_EQ(Compute(engine), "1:100") << "neighbours are joined";
  // Index 0 means all bodies when computing, but it names no body whose type could be set.
  for (int index : {0, 4}) EXPECT_EQ(engine.AreaSetHptType(index, 0), E_FAIL);
  // Type 2 is refused here, although AreaSetHpt takes 2 as a mode.
  EXPECT_EQ(engine.AreaSetHptType(1, 2), E_FAIL);
  // The line meets the cube first and the plate second. Picking the plate makes the cube hide it
  // again, although both have type 0 by now.
  engine.AreaSetIndicationline({5, 5, 0}, 2);
  EXPECT_EQ(Compute(engine), "1:84 -1:16") << "the second body on the line";
}

TEST(AreaFill, GoesRoundEveryHole) {
  VekDftZulAreaFillOperator engine;
  Load(engine, Block(0, 0, 0, 60, 60, 1), 0);
  // The i % 3 staggers the blocks, so that neighbours in a row are not level. 25 holes of 5 by 4
  // take 500 from the 3600 of the plate.
  for (int i = 0; i < 25; ++i) Load(engine, Block(5 + i % 5 * 10, 5 + i / 5 * 10 + i % 3, 2, 5, 4, 1), 1);
  EXPECT_EQ(Compute(engine).substr(0, 10), "1:3100 -1:");
  // Looks 1 to the left and 1 to the right of the left side of each block, halfway up. The left
  // point must show the plate, the right one must be hidden.
  for (int i = 0; i < 25; ++i)
    for (double aside : {-1, 1})
      EXPECT_EQ(Areas(engine).FindKindAt({5 + i % 5 * 10 + aside, 7.0 + i / 5 * 10 + i % 3}), -aside) << i;
}

TEST(AreaFill, LooksFromAnywhere) {
  VekDftZulAreaFillOperator engine;
  Load(engine, Block(0, 0, 0, 10, 20, 30), 0);
  // This turns the x axis of the model into the z axis of the view, so the side of 20 by 30 is
  // seen. Applied the other way round, the matrix would show 10 by 30.
  const Vek4x4Matrix fromTheSide({0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {5, 5, 5});
  EXPECT_EQ(engine.AreaComputeAreaFill(fromTheSide, 0, 1), S_OK);
  EXPECT_EQ(Areas(engine).Dump(), "1:600");
  // The result goes but the body stays, and from above it measures 10 by 20.
  engine.AreaReset2DData(1);
  EXPECT_EQ(Areas(engine).Dump(), "");
  EXPECT_EQ(Compute(engine), "1:200");
}

TEST(AreaFill, ClosesWhatABoxCuts) {
  VekDftZulAreaFillOperator engine;
  // These edges are left-handed, which is refused. A proper box given afterwards still counts.
  EXPECT_EQ(engine.AreaSetBoundingBox({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, -1}), E_UNEXPECTED);
  // The box spans y from 2 to 32 and z from -5 to 5, so the cube keeps 10 by 8 at z = 5. A cut has
  // the kind 2 plus the number of the box side, and the upper side is 5, hence 7.
  EXPECT_EQ(engine.AreaSetBoundingBox({-5, 2, -5}, {30, 0, 0}, {0, 30, 0}, {0, 0, 10}), S_OK);
  Load(engine, Block(0, 0, 0, 10, 10, 10), 0);
  EXPECT_EQ(Compute(engine), "7:80") << "on the upper plane";
  Load(engine, Block(0, 0, -2, 20, 10, 3), 0);
  EXPECT_EQ(Compute(engine), "7:80 1:80");
  // From 6 to 9 it lies above the box, so nothing of it may be left to hide the others.
  Load(engine, Block(0, 0, 6, 20, 10, 3), 1);
  EXPECT_EQ(Compute(engine), "7:80 1:80") << "it was cut away";
  EXPECT_EQ(engine.AreaComputeAreaFill({{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}}, 0, 1), S_OK);
  EXPECT_EQ(Areas(engine).Dump(), "7:80 1:80") << "mirrored";
}

TEST(AreaFill, CutsByTheBoxAsItWasGiven) {
  VekDftZulAreaFillOperator engine;
  const VekMathVector y(0, 10, 0), up(0, 0, 10);
  // The third edge leans, so at height z the box runs from x = z to z + 10. The slab from 2 to 5
  // shows its top, 10 by 10, and the leaning cut between x = 2 and 5, 3 by 10.
  ASSERT_EQ(engine.AreaSetBoundingBox({0, 0, 0}, {10, 0, 0}, y, {10, 0, 10}), S_OK);
  Load(engine, Block(-50, -50, 2, 100, 100, 3), 0);
  EXPECT_EQ(Compute(engine), "2:30 1:100") << "one of its sides looks up";
  const Vek4x4Matrix aside({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {100, 0, 0});
  engine.AreaSetViewMatrix(aside);
  // The box now starts at x = 100 + z. This slab, from 7 to 8, shows 1 by 10 of the cut and a top
  // of 100. The lower top runs from 105 to 115 and stays visible up to 107, 2 by 10.
  Load(engine, Block(90, -50, 7, 100, 100, 1), 0);
  EXPECT_EQ(Compute(engine), "2:30 2:10 1:20 1:100")
      << "the box moves, what comes later stays where it is loaded";

  VekDftZulAreaFillOperator refusing;
  // After a refusal before loading, computing succeeds with an empty result. Bodies that are there
  // already stay whole, as RefusesWhatMakesNoSense checks.
  EXPECT_EQ(refusing.AreaSetBoundingBox({0, 0, 0}, {10, 0, 0}, y, up * -1), E_UNEXPECTED);
  Load(refusing, Block(-5, -5, -5, 10, 10, 10), 0);
  EXPECT_EQ(Compute(refusing), "") << "nobody knows where to cut it";
}

namespace {

// Along the y axis, 10 long and as thick as 20.
void LoadTube(VekDftZulAreaFillOperator& engine, int facets, int mode) {
  VekFaceMesh mesh;
  // One column more than there are facets closes the strip. The last column repeats the first, but
  // the sine of 2 pi is not quite 0 in floating point, so the seam meets just within rounding.
  for (int i = 0; i <= facets; ++i)
    for (int end : {0, 1}) {
      const double x = std::cos(2 * VekPI * i / facets), z = std::sin(2 * VekPI * i / facets);
      mesh.strips.push_back(static_cast<int>(mesh.vertices.size()));
      for (double at : {10 * x, 10.0 * end, 10 * z}) mesh.vertices.push_back(static_cast<float>(at));
      for (double at : {x, 0.0, z}) mesh.normals.push_back(static_cast<float>(at));
    }
  mesh.stripSizes = {2 * facets + 2};
  VekSurfacicRep* tube = VekSurfacicRep::CreateRep();
  tube->AddGP(new Vek3DFaceGP(mesh), {});
  int index = 0;
  EXPECT_EQ(engine.AreaSetHpt(tube, {}, mode, index), S_OK);
  tube->Destroy();
}

}  // namespace

TEST(AreaFill, FillsRoundSurfacesThatFitEachOther) {
  VekDftZulAreaFillOperator engine;
  LoadTube(engine, 12, 0);
  // The chords of 12 facets lie up to 10 * (1 - cos 15°) = 0.34 inside the circle, those of 50
  // facets 0.02. The second tube is thus up to about 0.3 higher in places and still must not hide
  // the first.
  LoadTube(engine, 50, 1);
  EXPECT_EQ(Compute(engine), "1:200") << "the finer facets lie outside the others";
}

TEST(AreaFill, HidesSteepFacesCloseBehindRoundOnes) {
  VekDftZulAreaFillOperator engine;
  LoadTube(engine, 24, 1);
  // The top climbs from 9.1 to 9.9 within a width of 0.4 and at its upper end is less than 0.1
  // below the tube. That is no more than the error of the facets, but the slopes differ, so it
  // counts as hidden. The third edge points down, which winds the faces inward.
  Load(engine, MakeBlock({-0.2, 0, 9.1}, {0.4, 0, 0.8}, {0, 10, 0}, {0, 0, -1}), 0);
  EXPECT_EQ(Compute(engine), "-1:4");
}

TEST(AreaFill, RefusesWhatMakesNoSense) {
  VekDftZulAreaFillOperator engine;
  int index = 0, count = 0;
  EXPECT_EQ(engine.AreaSetHpt(nullptr, {}, 0, index), E_FAIL);
  VekFaceMesh mesh;
  mesh.vertices = {0, 0, 0, 1, 0, 0, 0, 1, 0};
  // 9 lies past the last float, and 4 points into the middle of a vertex.
  for (int noCorner : {9, 4}) {
    mesh.triangles = {0, 3, noCorner};
    VekSurfacicRep* rep = VekSurfacicRep::CreateRep();
    rep->AddGP(new Vek3DFaceGP(mesh), {});
    EXPECT_EQ(engine.AreaSetHpt(rep, {}, 0, index), E_FAIL) << noCorner;
    rep->Destroy();
  }
  Load(engine, Block(0, 0, 0, 10, 10, 1), 0);
  engine.AreaGetHptNumber(count);
  // The three refused loads have used up an index each, so the block is the fourth.
  EXPECT_EQ(count, 4);
  EXPECT_EQ(Compute(engine), "1:100");
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint nowhere(std::nan(""), 0, 0);
  EXPECT_EQ(engine.AreaComputeAreaFill({x, y, z, nowhere}, 0, 1), E_INVALIDARG);
  EXPECT_EQ(Compute(engine), "1:100");

  Vek3DRep* face = MakeRep(Block(20, 0, 0, 5, 5, 5), 1);
  EXPECT_EQ(engine.AreaSetHpt(face, {}, 0, index), S_OK);
  face->Destroy();
  EXPECT_EQ(Compute(engine), "1:100 1:25") << "a face alone is seen from behind, too";
  EXPECT_EQ(engine.AreaSetBoundingBox(nowhere, x, y, z), E_UNEXPECTED);
  EXPECT_EQ(Compute(engine), "1:100 1:25") << "what is there stays uncut";
}

TEST(AreaFill, GivesEachBodyARepresentation) {
  VekDftZulAreaFillOperator engine;
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  // The widths 1, 2 and 3 give areas that tell the children apart.
  for (int i = 0; i < 3; ++i) bag->AddChild(*MakeRep(Block(10 * i, 0, 0, 1 + i, 1, 1)));
  int index = 0, count = 0;
  // Mode 2 gives each child an index of its own and hands back that of the first. The last child
  // follows, then the middle one.
  EXPECT_EQ(engine.AreaSetHpt(bag, {}, 2, index), S_OK);
  bag->Destroy();
  engine.AreaGetHptNumber(count);
  EXPECT_EQ(index, 1);
  EXPECT_EQ(count, 3);
  EXPECT_EQ(Compute(engine, 1), "1:1");
  EXPECT_EQ(Compute(engine, 2), "1:3") << "the last one comes next";
  EXPECT_EQ(Compute(engine, 3), "1:2");
}

TEST(AreaFill, ChecksItsResultAndTellsItsSteps) {
  VekDftZulAreaFillOperator engine;
  engine.AreaSetDebugTraces(1, 0, 1, 0, 0, 0, 0, 1);
  testing::internal::CaptureStdout();
  engine.AreaSetInterferenceCompute(1);
  Load(engine, Block(0, 0, 0, 10, 10, 1), 0);
  Load(engine, Block(3, 3, 2, 4, 4, 4), 1);
  Compute(engine);
  EXPECT_EQ(engine.AreaComputeAreaFill({}, 9, 1), E_FAIL);
  const std::string steps = testing::internal::GetCapturedStdout();
  // Searching on from the last hit demands the steps in this order, and after a miss the later
  // ones fail too. The number -2147467259 is E_FAIL as a signed value.
  std::size_t at = 0;
  for (const char* step : {"hr = AreaOperator.AreaSetInterferenceCompute( 1 );", "AreaSetHpt   hr 0",
                           "AreaLoad2DSplittingEdges", "AreaDisconnectAllFaces", "AreaBuildFinalTopology",
                           "AreaPositionFaces", "AreaSimplifyFaces", "AreaComputeAreaFill   hr 0",
                           "ERROR invalid initial Hpt index", "AreaComputeAreaFill   hr -2147467259"})
    EXPECT_NE(at = steps.find(step, at), std::string::npos) << step;

  engine.AreaSetDebugTraces(0, 0, 0, 0, 0, 0, 0, 0);
  Compute(engine);
  const int kinds[] = {1, -1};
  // The areas found are 84 and 16. An expected 16.1 is near enough and 17 is not, while the sign
  // of an expected area does not count.
  const struct {
    const char* name;
    double areas[2];
    HRESULT answer;
  } cases[] = {{"right", {84, 16.1}, S_OK}, {"wrong", {84, 17}, E_FAIL}, {"turned", {-84, 16}, S_OK}};
  testing::internal::CaptureStdout();
  for (const auto& c : cases) {
    VekRawCollint foundKinds;
    VekRawColldouble areas;
    int count = 0;
    EXPECT_EQ(engine.AreaGetResultAndCompare(0, 0, kinds, c.areas, 0, foundKinds, areas, count), c.answer)
        << c.name;
    EXPECT_EQ(count, 2);
    EXPECT_NEAR(areas[1], 84, 1e-6);
  }
  testing::internal::GetCapturedStdout();
}

namespace {

// Blocks that touch, overlap and pierce each other, on a grid or turned.
struct Scene {
  explicit Scene(unsigned seed) : random(seed) {
    for (int i = 0, count = Pick(2, 6); i < count; ++i) {
      const VekMathPoint at(Pick(0, 12), Pick(0, 12), Pick(0, 12));
      VekMathVector x(Pick(2, 8), 0, 0), y(0, Pick(2, 8), 0), z(0, 0, Pick(2, 8));
      if (Pick(0, 1)) {
        VekMathVector axes[3];
        // The x component is at least 1, so this axis is never vertical and the cross product
        // below has a length to normalize. The third axis completes a right-handed set.
        axes[0] = VekMathVector(Pick(1, 9), Pick(-9, 9), Pick(-9, 9)).Normalized();
        axes[1] = (VekMathVector(0, 0, 1) ^ axes[0]).Normalized();
        axes[2] = axes[0] ^ axes[1];
        x = axes[0] * x.Norm();
        y = axes[1] * y.Norm();
        z = axes[2] * z.Norm();
      }
      blocks.push_back(MakeBlock(at, x, y, z));
      // The first block is always filled, so there is something to look for; the others are with a
      // chance of one in three.
      isFilled.push_back(i == 0 || Pick(0, 2) == 0);
    }
    if (seed % 3 == 0) {
      const VekMathVector x(Pick(5, 15), 0, 4 * Pick(0, 1)), y(0, Pick(5, 15), 0);
      // With x ^ y as its third edge the box is right-handed, as the engine demands, and
      // right-angled, as Cross needs it.
      box = MakeBlock({3, 3, 3}, x, y, (x ^ y).Normalized() * Pick(3, 9));
    }
  }
  int Pick(int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); }

  // Where a line of sight is inside of a block, and the side through which it comes.
  struct Stretch {
    // Heights along z, with nothing inside when high <= low. The side is the one at high: 0 to 2
    // contain corner 0, 3 to 5 lie opposite.
    double low = -1e9, high = 1e9;
    int side = 0;
  };
  // Clips a vertical line by three pairs of parallel sides, which is right for right-angled blocks
  // only. For a level block from z = 2 to 6 the third axis has slope 4 and base -8, so start is 2,
  // end is (16 + 8) / 4 = 6 and the side is 5.
  static Stretch Cross(const VekMathPoint2D& p, const Corners& block) {
    Stretch inside;
    for (int i = 0; i < 3; ++i) {
      const VekMathVector axis = block[i == 0 ? 1 : i + 2] - block[0];
      const double slope = axis.GetZ(), base = (VekMathPoint(p.GetX(), p.GetY(), 0) - block[0]) * axis;
      // The line runs parallel to these two sides, so it lies between them all the way or not at
      // all. A high of -1e9 cannot be raised again by the other axes.
      if (std::abs(slope) < 1e-9) {
        if (base < 0 || base > axis.SquareNorm()) inside.high = -1e9;
        continue;
      }
      const double start = -base / slope, end = (axis.SquareNorm() - base) / slope;
      inside.low = std::max(inside.low, std::min(start, end));
      if (std::max(start, end) < inside.high) {
        inside.high = std::max(start, end);
        inside.side = start > end ? i : i + 3;
      }
    }
    return inside;
  }
  int FindKindAt(const VekMathPoint2D& p) const {
    double filled = -1e9, other = -1e9;
    int kind = 0;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
      auto [low, high, side] = Cross(p, blocks[i]);
      int seen = 1;
      if (!box.empty()) {
        const Stretch inBox = Cross(p, box);
        // Where the box ends below the top of the block, the cut is seen instead of the block. The
        // margin gives the cut preference when both end at the same height.
        if (inBox.high < high + 1e-6) seen = 2 + inBox.side;
        low = std::max(low, inBox.low);
        high = std::min(high, inBox.high);
      }
      if (high <= low) continue;
      if (!isFilled[i])
        other = std::max(other, high);
      else if (high > filled) {
        filled = high;
        kind = seen;
      }
    }
    // A hiding block has to be clearly higher, as at equal height the filled one is seen. Where
    // nothing is filled the kind stays 0, hidden or not.
    return kind && other > filled + 0.002 ? -1 : kind;
  }

  std::mt19937 random;
  std::vector<Corners> blocks;
  std::vector<char> isFilled;
  Corners box;  // that trims them; none in most scenes
};

}  // namespace

TEST(AreaFill, SeesWhatIsInFront) {
  int checked = 0;
  for (unsigned seed = 0; seed < 1000; ++seed) {
    Scene scene(seed);
    std::vector<int> order(scene.blocks.size());
    std::iota(order.begin(), order.end(), 0);
    std::string first;
    // The second round loads the blocks in reverse, and the text must match exactly, the order of
    // the areas included. The random numbers go on, so the rounds look at different points.
    for (int round = 0; round < 2; ++round, std::reverse(order.begin(), order.end())) {
      VekDftZulAreaFillOperator engine;
      engine.AreaSetInterferenceCompute(1);
      if (const Corners& box = scene.box; !box.empty())
        engine.AreaSetBoundingBox(box[0], box[1] - box[0], box[3] - box[0], box[4] - box[0]);
      for (int i : order) Load(engine, scene.blocks[i], !scene.isFilled[i]);
      const std::string areas = Compute(engine);
      if (round == 0) first = areas;
      ASSERT_EQ(areas, first) << "scene " << seed << " loaded the other way round";
      const Areas found(engine);
      for (int i = 0; i < 40; ++i) {
        const VekMathPoint2D p(scene.Pick(0, 2000) * 0.01, scene.Pick(0, 2000) * 0.01);
        const int expected = scene.FindKindAt(p);
        bool isNearBorder = false;  // closer than the engine tells points apart
        for (int k = 0; k < 16; ++k)
          for (double away : {0.2, 0.45})
            isNearBorder |= expected != scene.FindKindAt(p + VekMathVector2D(std::cos(k * VekPI / 8) * away,
                                                                             std::sin(k * VekPI / 8) * away));
        if (isNearBorder) continue;
        ++checked;
        ASSERT_EQ(found.FindKindAt(p), expected)
            << "scene " << seed << " at " << p.GetX() << ", " << p.GetY() << "\n"
            << areas;
      }
    }
  }
  // Of the 80000 points drawn enough must remain, or the test could pass by skipping nearly all of
  // them.
  EXPECT_GT(checked, 30000);
}
