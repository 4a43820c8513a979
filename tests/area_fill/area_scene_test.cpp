// Single faces of bodies, filled where nothing covers them.
#include "area_fill/area_scene.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// SlantedBlock::faces and rests are numbered like this table, and face 1 is the upper one that
// PlacedBlocks calls kTop.
const int kFaces[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};

// A block that is turned some way, with each of its faces as a body of its own.
struct SlantedBlock {
  SlantedBlock(const VekMathVector& x, const VekMathVector& y, const VekMathVector& z) : edges{x, y, z} {
    std::vector<VekFaceMesh> meshes;
    for (const auto& face : kFaces) {
      VekFaceMesh& mesh = meshes.emplace_back();
      for (int corner : face) {
        // Tells for x, y and z whether the corner is at the far end. Corner 6 leaves 2 when
        // divided by 4 and is above 3, so it is far along all three.
        const bool isFar[] = {corner % 4 == 1 || corner % 4 == 2, corner % 4 > 1, corner > 3};
        VekMathVector at(0, 0, 0);
        for (int i = 0; i < 3; ++i) at += edges[i] * isFar[i];
        for (double value : {at.GetX(), at.GetY(), at.GetZ()})
          mesh.vertices.push_back(static_cast<float>(value));
      }
      mesh.triangles = {0, 3, 6, 0, 6, 9};
      faces.push_back(Turn({mesh}));
    }
    whole = Turn(meshes);
    // The copy is fresh in each round, so rests[i] lacks face i alone, and together with faces[i]
    // it makes up the whole block.
    for (int left = 0; left < 6; ++left) {
      std::vector<VekFaceMesh> others = meshes;
      others.erase(others.begin() + left);
      rests.push_back(Turn(others));
    }
  }
  static std::shared_ptr<const TurnedBody> Turn(const std::vector<VekFaceMesh>& meshes) {
    TessellatedBody body;
    EXPECT_EQ(MakeBody(meshes, {}, body), S_OK);
    return std::make_shared<TurnedBody>(body, VekMathTransformation());
  }

  VekMathVector edges[3];
  std::shared_ptr<const TurnedBody> whole;
  std::vector<std::shared_ptr<const TurnedBody>> faces, rests;  // one face, and all others
};

// How high the surface is above a point of the view; very low where it is not.
double FindTop(const TurnedBody& body, const VekMathVector& place, const VekMathPoint2D& p) {
  double top = -1e9;
  for (const TurnedBody::Triangle& triangle : body.triangles) {
    VekMathPoint corners[3];
    for (int i = 0; i < 3; ++i) corners[i] = body.points[triangle.corners[i]] + place;
    // With facing 0 the triangle covers no point, so the division by the z of its normal is not
    // reached.
    bool isInside = triangle.facing != 0;
    for (int i = 0; i < 3; ++i) {
      const VekMathVector along = corners[(i + 1) % 3] - corners[i];
      const double x = p.GetX() - corners[i].GetX(), y = p.GetY() - corners[i].GetY();
      // Multiplying by facing gives triangles of either winding the same sign. Points on an edge
      // count as inside, so no gap opens between two triangles that share it.
      isInside &= (along.GetX() * y - along.GetY() * x) * triangle.facing >= 0;
    }
    const VekMathVector toPoint = VekMathPoint(p.GetX(), p.GetY(), 0) - corners[0];
    // Solves the plane equation for z. For a level triangle at height 5 with the normal (0, 0, 1)
    // the z of toPoint is -5, and the result is 5.
    if (isInside) top = std::max(top, -(toPoint * triangle.normal) / triangle.normal.GetZ());
  }
  return top;
}

// A few kinds of blocks, each at many places. Some have a face marked.
struct PlacedBlocks {
  explicit PlacedBlocks(unsigned seed) : random(seed) {
    // All blocks must exist before the first one is placed: placed keeps pointers into the vector,
    // and growing it would move the elements.
    for (int i = Pick(1, 3); i > 0; --i) {
      const VekMathVector x = VekMathVector(Pick(1, 9), Pick(-9, 9), Pick(-3, 3)).Normalized();
      const VekMathVector y = (VekMathVector(0, 0, 1) ^ x).Normalized();
      blocks.emplace_back(x * Pick(2, 8), y * Pick(2, 8), (x ^ y) * Pick(1, 8));
    }
    // A weighted choice out of eight: two mark nothing, three mark the top, and the other three a
    // different side each.
    constexpr int kTop = 1, marked[] = {-1, -1, kTop, kTop, kTop, 2, 3, 4};
    for (int i = Pick(2, 12); i > 0; --i)
      placed.push_back({&blocks[Pick(0, static_cast<int>(blocks.size()) - 1)],
                        VekMathVector(Pick(0, 25), Pick(0, 25), Pick(0, 3)), marked[Pick(0, 7)]});
  }
  int Pick(int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); }

  std::vector<PlanarRegion> Fill() const {
    AreaScene scene(0.01);
    for (int i = 0; i < static_cast<int>(placed.size()); ++i) {
      const auto& [block, place, marked] = placed[i];
      // Blocks with an odd number hide with their whole body, which contains the marked face a
      // second time in the same place. Even ones add just the remaining faces. The expected areas
      // are the same for both.
      scene.Add(marked < 0 || i % 2 ? block->whole : block->rests[marked], place, AreaScene::kEmpty,
                &placed[i]);
      if (marked >= 0) scene.Add(block->faces[marked], place, AreaScene::kSurface + i, &placed[i]);
    }
    return scene.FindAreas(true);
  }
  int FindKindAt(const VekMathPoint2D& p) const {
    double filled = -1e9, highest = -1e9;
    int kind = AreaScene::kEmpty;
    for (int i = 0; i < static_cast<int>(placed.size()); ++i) {
      const auto& [block, place, marked] = placed[i];
      // The own block of a marked face counts here too, so a face that looks down is hidden by the
      // block above it. For a face on top both heights agree, and the margin below keeps it
      // visible.
      highest = std::max(highest, FindTop(*block->whole, place, p));
      const double top = marked < 0 ? -1e9 : FindTop(*block->faces[marked], place, p);
      if (top > filled) {
        filled = top;
        kind = AreaScene::kSurface + i;
      }
    }
    return kind != AreaScene::kEmpty && highest > filled + 0.002 ? AreaScene::kHidden : kind;
  }

  struct Placed {
    const SlantedBlock* block;
    VekMathVector place;
    int marked;  // a face, or below 0
  };
  std::mt19937 random;
  std::vector<SlantedBlock> blocks;
  std::vector<Placed> placed;
};

}  // namespace

TEST(AreaScene, FillsFacesWhereTheyAreInFront) {
  int checked = 0, seen = 0;
  for (unsigned seed = 0; seed < 300; ++seed) {
    PlacedBlocks scene(seed);
    const std::vector<PlanarRegion> areas = scene.Fill();
    for (int i = 0; i < 60; ++i) {
      const VekMathPoint2D p(scene.Pick(0, 3000) * 0.01, scene.Pick(0, 3000) * 0.01);
      const int expected = scene.FindKindAt(p);
      bool isNearBorder = false;
      // A point is left out if the expected kind changes within 0.05 of it, where small shifts of
      // a border could decide the answer.
      for (int k = 0; k < 8; ++k)
        isNearBorder |= expected != scene.FindKindAt(p + VekMathVector2D(std::cos(k * VekPI / 4) * 0.05,
                                                                         std::sin(k * VekPI / 4) * 0.05));
      if (isNearBorder) continue;
      int found = AreaScene::kEmpty;
      for (const PlanarRegion& area : areas) {
        std::vector<std::vector<VekMathPoint2D>> loops = area.holes;
        loops.push_back(area.outline);
        if (AreaTestInternalToFace(p, loops)) found = area.kind;
      }
      ++checked;
      // Counts the points that show a marked face, so the last check proves that the samples did
      // not just hit empty or hidden places.
      seen += found >= AreaScene::kSurface;
      ASSERT_EQ(found, expected) << "scene " << seed << " at " << p.GetX() << ", " << p.GetY();
    }
  }
  EXPECT_GT(checked, 10000);
  EXPECT_GT(seen, 1000);
}
