// Exact bodies as polyhedral ones, by way of their representation: how sections of mixed models get their
// tools.
#include "platform/visualisation/objects.h"
#include "platform/visualisation/representations.h"
#include "tests/geometry/shapes.h"
#include "tests/polyhedral/meshes.h"

namespace {

struct ExactBodies : testing::Test, Shapes {
  Body AsMesh(VekBody* body) {
    VekI3DGeoVisu_var visualisation = body;
    VekPolyBody* out = nullptr;
    VekPolyDiagnosis* diagnosis = nullptr;
    VekPolyBodyRepAdapter().Run(dynamic_cast<Vek3DRep*>(visualisation->GetRep()), out, diagnosis);
    delete diagnosis;  // a skin is open
    return Body(out);
  }
};

}  // namespace

TEST_F(ExactBodies, RepresentationsOfBodiesAreClosedMeshes) {
  Body box = AsMesh(Box({0, 0, 0}, {100, 60, 10})), drill = AsMesh(Cylinder({50, 30, -5}, 10, 20));
  EXPECT_EQ(VekPolyIsSolidBody(box.get()), S_OK);
  EXPECT_EQ(VekPolyIsSolidBody(drill.get()), S_OK);
  EXPECT_EQ(drill->GetNbFaces(), 3);
  VekPolyBody* out = nullptr;
  ASSERT_EQ(
      VekPolyBodyBoolean().Run(box.get(), nullptr, drill.get(), nullptr, VekPolyDifference, nullptr, out),
      S_OK);
  Body drilled(out);
  EXPECT_EQ(OpenEdgesOf(out), 0);
  EXPECT_NEAR(VolumeOf(out), 60000 - 1000 * VekPI, 30);
  EXPECT_EQ(out->GetNbFaces(), 7);  // the wall of the hole is one face, as that of the drill
}

TEST_F(ExactBodies, ASkinCutsAPolyhedralBody) {
  Body box = AsMesh(Box({0, 0, 0}, {100, 60, 10}));
  VekPlane* plane = factory->CreatePlane({30, -100, -100}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  Body skin = AsMesh(Skin(plane, {{0, 0}, {300, 0}, {300, 300}, {0, 300}}));
  VekPolyBodySplitter splitter;
  ASSERT_EQ(splitter.Run(skin.get(), {}, 0, box.get(), {}, 1, 0), S_OK);
  Body cut(splitter.GetResult(nullptr, 1, 0));
  ASSERT_TRUE(cut);
  EXPECT_EQ(cut->GetNbFaces(), 1);
  EXPECT_NEAR(AreaOf(cut.get()), 600, 1e-3);
}
