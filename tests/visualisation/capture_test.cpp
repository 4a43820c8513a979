#include "platform/visualisation/capture.h"

#include <gtest/gtest.h>

#include "platform/visualisation/renders.h"

// A box from the origin, its faces grey and its edges black.
static Vek3DBagRep* MakeBox(float width, float height, float depth) {
  VekFaceMesh mesh;
  for (int i = 0; i < 8; ++i)
    mesh.vertices.insert(mesh.vertices.end(), {i & 1 ? width : 0, i & 2 ? height : 0, i & 4 ? depth : 0});
  for (int corner : {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                     2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5})
    mesh.triangles.push_back(3 * corner);
  VekGraphicAttributeSet grey, black;
  grey.SetColor(200, 200, 200);
  black.SetColor(0, 0, 0);
  VekSurfacicRep* body = VekSurfacicRep::CreateRep();
  body->AddGP(new Vek3DFaceGP(mesh), grey);
  for (int i = 0; i < 8; ++i)
    for (int bit : {1, 2, 4})
      if (!(i & bit)) {
        float ends[6];
        std::copy_n(&mesh.vertices[3 * i], 3, ends);
        std::copy_n(&mesh.vertices[3 * (i | bit)], 3, ends + 3);
        body->AddGP(new Vek3DLineGP(ends, 2), black);
      }
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  bag->AddChild(*body);
  return bag;
}

class Capture : public testing::Test {
 protected:
  // Looks along -z at the rectangle of 40 by 20 around (20, 10), 10 pixels a unit.
  Capture() {
    viewer_->ReframeOn({VekMathPointf(20, 10, 0), 10 / 1.05f});
    viewer_->AddRep(scene_);
  }
  ~Capture() override { scene_->Destroy(); }

  VekPixelImage_var Grab(int viewMode, int tile = 0, int format = VekPixelImage::kGrey, int threads = 0) {
    viewer_->SetViewMode(viewMode);
    VekCaptureViewer capture(viewer_, 1, [](int) { ++tiles; });
    capture.SetImageFormat(format);
    capture.SetMultiThreadMode(threads);
    if (tile) capture.SetCaptureViewerViewport(0, 0, tile, tile);
    tiles = 0;
    return capture.GrabTiledViewer(400, 200);
  }
  static int At(const VekPixelImage_var& image, int x, int y) { return image->GetPixels()[y * 400 + x]; }

  static int tiles;
  Vek3DViewer_var viewer_ = new Vek3DViewer(nullptr, "Viewer", 0, 400, 200);
  Vek3DBagRep* scene_ = MakeBox(30, 20, 5);
};
int Capture::tiles = 0;

TEST_F(Capture, ShowsFacesWhereTheyAre) {
  VekPixelImage_var image = Grab(1);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->GetWidth(), 400);
  EXPECT_EQ(image->GetFormat(), 0);
  int inside = At(image, 150, 100);
  EXPECT_GT(inside, 100);
  EXPECT_LT(inside, 250);
  EXPECT_EQ(At(image, 298, 2), inside);
  EXPECT_EQ(At(image, 302, 100), 255);

  // Without lights, a face has its own colour times the ambient light.
  viewer_->SetLightSourceReps(nullptr);
  viewer_->SetGlobalAmbientLight(1, 1, 1);
  EXPECT_EQ(At(Grab(1), 150, 100), 200);
}

TEST_F(Capture, TilesMakeTheSamePicture) {
  VekPixelImage_var whole = Grab(3), tiled = Grab(3, 64);
  EXPECT_EQ(tiles, 7 * 4);
  EXPECT_TRUE(std::equal(whole->GetPixels(), whole->GetPixels() + 400 * 200, tiled->GetPixels()));

  const VekPixelImage_var atOnce = Grab(3, 64, VekPixelImage::kGrey, 1);
  EXPECT_EQ(tiles, 7 * 4);
  EXPECT_TRUE(std::equal(atOnce->GetPixels(), atOnce->GetPixels() + 400 * 200, tiled->GetPixels()));
}

TEST_F(Capture, HiddenEdgesAreDashedOrLeftOut) {
  Vek3DBagRep* behind = MakeBox(10, 10, 2);
  behind->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(10, 5, -20)});
  scene_->AddChild(*behind);
  auto darkOnEdge = [](const VekPixelImage_var& image) {  // of the small box, from (10, 5) to (20, 5)
    int dark = 0;
    for (int x = 100; x < 200; ++x) dark += std::min(At(image, x, 50), At(image, x, 49)) < 100;
    return dark;
  };
  EXPECT_EQ(darkOnEdge(Grab(0x20)), 0);
  int dashed = darkOnEdge(Grab(0x60));
  EXPECT_GT(dashed, 40);
  EXPECT_LT(dashed, 85);
  VekPixelImage_var lines = Grab(0x20);
  EXPECT_EQ(At(lines, 150, 100), 255);
  EXPECT_LT(std::min(At(lines, 299, 100), At(lines, 300, 100)), 100);  // the outline of the large box
}

TEST_F(Capture, OutlinesAreAsWideAsEdges) {
  VekSurfacicRep* ofFaceAlone = VekSurfacicRep::CreateRep();
  ofFaceAlone->AddGP(new Vek3DFaceGP({{32, 5, 9, 38, 5, 9, 38, 15, 9}, {}, {0, 3, 6}, {}, {}, {}, {}}), {});
  scene_->AddChild(*ofFaceAlone);
  for (int width : {1, 2}) {
    scene_->SetFixedThickness(width);
    const VekPixelImage_var lines = Grab(0x20);
    int dark = 0;
    for (int x = 370; x < 390; ++x) dark += At(lines, x, 100) < 100;
    EXPECT_EQ(dark, width);
  }
}

TEST_F(Capture, GlassShowsWhatStandsBehindIt) {
  Vek3DBagRep* glass = MakeBox(10, 10, 2);
  glass->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(25, 5, 20)});  // half before the box
  glass->SetInheritanceMode(VekInheritColor | VekInheritOpacity);
  glass->SetColorRGBA(100, 100, 100, 51);
  scene_->AddChild(*glass);
  viewer_->SetLightSourceReps(nullptr);
  viewer_->SetGlobalAmbientLight(1, 1, 1);
  const VekPixelImage_var image = Grab(1);
  EXPECT_NEAR(At(image, 275, 100), 0.2 * 100 + 0.8 * 200, 1);
  EXPECT_NEAR(At(image, 325, 100), 0.2 * 100 + 0.8 * 255, 1);
  EXPECT_EQ(At(image, 100, 100), 200);
}

TEST_F(Capture, FailuresGiveNoImage) {
  VekCaptureViewer capture(viewer_, 1);
  EXPECT_EQ(capture.GrabTiledViewer(0, 10), nullptr);
  viewer_->ReframeOn({});
  EXPECT_EQ(capture.GrabTiledViewer(10, 10), nullptr);
}
