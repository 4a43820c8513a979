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

// The faces of a solid were meshed apart, and do not quite meet: it is cut like a sound one.
TEST_F(ExactBodies, CrackedSolidsAreStillSolid) {
  Vek3DCustomRep* rep = Vek3DCustomRep::CreateRep();
  Body drum = MakeCylinder({0, 0}, 30, 24, 0, 50);
  for (int i = 0; i < drum->GetNbFaces(); ++i) {
    VekFaceMesh mesh;
    for (const VekPolyTriangle& triangle : drum->GetFace(i)->GetTriangles())
      for (int corner : triangle) {
        mesh.triangles.push_back(static_cast<int>(mesh.vertices.size()));
        const VekMathPoint& p = drum->GetPoints()[corner];
        for (double value : {p.GetX() * (1 + 1e-5 * (i % 3)), p.GetY(), p.GetZ()})
          mesh.vertices.push_back(static_cast<float>(value));
      }
    rep->AddGP(new Vek3DFaceGP(std::move(mesh)), {});
  }
  VekPolyBody* out = nullptr;
  VekPolyDiagnosis* diagnosis = nullptr;
  ASSERT_EQ(VekPolyBodyRepAdapter().Run(rep, out, diagnosis), S_OK);
  Body cracked(out);
  EXPECT_TRUE(diagnosis);
  delete diagnosis;
  EXPECT_EQ(cracked->GetDomainDimension(), 3);
  Body tool = MakeBox({-50, -50, 20}, {50, 50, 90});
  ASSERT_EQ(
      VekPolyBodyBoolean().Run(cracked.get(), nullptr, tool.get(), nullptr, VekPolyDifference, nullptr, out),
      S_OK);
  Body lower(out);
  EXPECT_NEAR(AreaOf(lower.get()), 2 * 12 * 900 * std::sin(VekPI / 12) + 24 * 60 * std::sin(VekPI / 24) * 20,
              5);

  // And healed when it is read so.
  ASSERT_EQ(VekPolyBodyWithHealingRepImporter::CleanRep(rep, out), S_OK);
  Body healed(out);
  EXPECT_EQ(VekPolyIsSolidBody(out), S_OK);
  rep->Destroy();
}
