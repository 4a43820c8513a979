/*
 * Checks pictures of small box scenes by comparing single pixels with values worked out by hand.
 * MakeBox builds the geometry, the fixture aims a viewer at it so that 10 pixels are one unit, and
 * Grab renders that viewer into a grey image of 400 by 200, which At reads with rows counted from
 * the bottom. Tests change the scene, the lights or the material first and call Grab afterwards,
 * since a picture shows the state at that moment. The derived fixture replaces the lamps by full
 * ambient light, so that a pixel has the very tone laid on the body.
 */
#include "platform/visualisation/capture.h"

#include <gtest/gtest.h>

#include "platform/visualisation/graphic_material.h"
#include "platform/visualisation/renders.h"

// A box from the origin, its faces grey and its edges black.
static Vek3DBagRep* MakeBox(float width, float height, float depth) {
  VekFaceMesh mesh;
  // Bit 0 of a corner's number picks its x, bit 1 its y and bit 2 its z, so corner 5 is (width, 0,
  // depth). The triangles and edges below rely on this numbering.
  for (int i = 0; i < 8; ++i)
    mesh.vertices.insert(mesh.vertices.end(), {i & 1 ? width : 0, i & 2 ? height : 0, i & 4 ? depth : 0});
  // Corners run counter-clockwise seen from outside: 0, 2, 1 on the side z = 0 has its normal
  // along -z. A triangle stores where a corner's x stands in the vertices, hence three times its
  // number.
  for (int corner : {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                     2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5})
    mesh.triangles.push_back(3 * corner);
  VekGraphicAttributeSet grey, black;
  grey.SetColor(200, 200, 200);
  black.SetColor(0, 0, 0);
  VekSurfacicRep* body = VekSurfacicRep::CreateRep();
  body->AddGP(new Vek3DFaceGP(mesh), grey);
  // An edge joins two corners that differ in one bit and starts where that bit is clear, so each
  // of the 12 edges is added once: 1 to 3, but not 3 to 1.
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
    // Half the height of the window is 10 units, which is 1.05 times this radius: the division
    // takes out the margin that reframing leaves. The pixel positions in the tests depend on it.
    viewer_->ReframeOn({VekMathPointf(20, 10, 0), 10 / 1.05f});
    viewer_->AddRep(scene_);
  }
  ~Capture() override { scene_->Destroy(); }

  VekPixelImage_var Grab(int viewMode, int tile = 0, int format = VekPixelImage::kGrey, int threads = 0) {
    // The tests use 1 for faces, 3 for faces with edges, 9 for faces with the image of their
    // material, 0x20 for lines without hidden ones and 0x60 for lines with hidden ones dashed.
    viewer_->SetViewMode(viewMode);
    // The callback captures nothing, so it counts in a static member. That is set to zero just
    // before the picture and afterwards holds the count for the latest one.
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
  // 298 is 29.8 units, just within the right side at 30, while 302 lies beside the box on the
  // white background.
  EXPECT_EQ(At(image, 298, 2), inside);
  EXPECT_EQ(At(image, 302, 100), 255);

  // Without lights, a face has its own colour times the ambient light.
  viewer_->SetLightSourceReps(nullptr);
  viewer_->SetGlobalAmbientLight(1, 1, 1);
  EXPECT_EQ(At(Grab(1), 150, 100), 200);
}

TEST_F(Capture, TilesMakeTheSamePicture) {
  VekPixelImage_var whole = Grab(3), tiled = Grab(3, 64);
  // 400 / 64 is 6.25 and 200 / 64 is 3.125, so the last column and row are partly filled tiles,
  // which count as well.
  EXPECT_EQ(tiles, 7 * 4);
  EXPECT_TRUE(std::equal(whole->GetPixels(), whole->GetPixels() + 400 * 200, tiled->GetPixels()));

  const VekPixelImage_var atOnce = Grab(3, 64, VekPixelImage::kGrey, 1);
  EXPECT_EQ(tiles, 7 * 4);
  EXPECT_TRUE(std::equal(atOnce->GetPixels(), atOnce->GetPixels() + 400 * 200, tiled->GetPixels()));
}

TEST_F(Capture, HiddenEdgesAreDashedOrLeftOut) {
  Vek3DBagRep* behind = MakeBox(10, 10, 2);
  // Three axes, then the origin. The view goes along -z and the large box fills z from 0 to 5, so
  // a box at -20 is hidden behind it.
  behind->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(10, 5, -20)});
  scene_->AddChild(*behind);
  auto darkOnEdge = [](const VekPixelImage_var& image) {  // of the small box, from (10, 5) to (20, 5)
    int dark = 0;
    // The edge at y = 5 falls between the pixel rows 49 and 50, so either may hold the line.
    for (int x = 100; x < 200; ++x) dark += std::min(At(image, x, 50), At(image, x, 49)) < 100;
    return dark;
  };
  EXPECT_EQ(darkOnEdge(Grab(0x20)), 0);
  int dashed = darkOnEdge(Grab(0x60));
  // A full line would give 100 dark pixels and a missing one 0.
  EXPECT_GT(dashed, 40);
  EXPECT_LT(dashed, 85);
  VekPixelImage_var lines = Grab(0x20);
  EXPECT_EQ(At(lines, 150, 100), 255);
  EXPECT_LT(std::min(At(lines, 299, 100), At(lines, 300, 100)), 100);  // the outline of the large box
}

TEST_F(Capture, OutlinesAreAsWideAsEdges) {
  VekSurfacicRep* ofFaceAlone = VekSurfacicRep::CreateRep();
  // A triangle without edges of its own, so a line on it can only be its outline. Its upright side
  // at x = 38 crosses row 100 at pixel 380; the slanted side is at 350 there, outside the pixels
  // counted.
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

TEST_F(Capture, LinesAreNoWiderWhereEdgesAreOutlines) {
  Vek3DBagRep* inside = MakeBox(10, 10, 2);  // seen from all sides
  // The box stands free beside the large one, from x = 32 and from y = 5 to 15. Its right side at
  // 42 is beyond the 40 units shown.
  inside->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(32, 5, 20)});
  scene_->AddChild(*inside);
  for (int width : {2, 4}) {
    scene_->SetFixedThickness(width);
    const VekPixelImage_var image = Grab(3);
    auto countDark = [&](int x, int y, int stepX, int stepY) {
      int dark = 0;
      for (int i = 0; i < 20; ++i) dark += At(image, x + i * stepX, y + i * stepY) < 100;
      return dark;
    };
    // The three counts cross the left side at pixel 320, the lower one at 50 and the upper one at
    // 150. Edge and outline coincide there and must give one line's width, not two side by side.
    EXPECT_EQ(countDark(310, 100, 1, 0), width);
    EXPECT_EQ(countDark(370, 40, 0, 1), width);
    EXPECT_EQ(countDark(370, 140, 0, 1), width);
  }
}

TEST_F(Capture, HiddenEdgesDoNotShowTheirEnds) {
  Vek3DBagRep* behind = MakeBox(10, 20, 2);  // as high as the other one
  behind->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(10, 0, -20)});
  scene_->AddChild(*behind);
  scene_->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(0, -5, 0)});
  scene_->SetFixedThickness(2);
  const VekPixelImage_var image = Grab(3);
  // Both boxes end at y = 15, so the outline covers rows 149 and 150. The hidden upright edges at
  // pixels 100 and 200 end there too, and nothing of them may stick out into row 148.
  for (int x = 90; x < 210; ++x) EXPECT_GT(At(image, x, 148), 100) << x;
}

TEST_F(Capture, GlassShowsWhatStandsBehindIt) {
  Vek3DBagRep* glass = MakeBox(10, 10, 2);
  glass->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(25, 5, 20)});  // half before the box
  // Without this, the faces would keep the grey that MakeBox gave them.
  glass->SetInheritanceMode(VekInheritColor | VekInheritOpacity);
  glass->SetColorRGBA(100, 100, 100, 51);
  scene_->AddChild(*glass);
  viewer_->SetLightSourceReps(nullptr);
  viewer_->SetGlobalAmbientLight(1, 1, 1);
  const VekPixelImage_var image = Grab(1);
  // An opacity of 51 is 51 / 255 = 0.2, which makes 180 before the box and 224 before the
  // background. The glass counts once: its back face as a second layer would give 164 here.
  EXPECT_NEAR(At(image, 275, 100), 0.2 * 100 + 0.8 * 200, 1);
  EXPECT_NEAR(At(image, 325, 100), 0.2 * 100 + 0.8 * 255, 1);
  EXPECT_EQ(At(image, 100, 100), 200);
}

// A picture of two by two tones, and what it lies on.
struct CaptureMaterial : Capture {
  // The tones are far enough apart that a mistaken quarter exceeds the tolerances, and their mean,
  // 115, is none of them.
  enum Tones { kLowLeft = 10, kLowRight = 80, kHighLeft = 150, kHighRight = 220 };

  CaptureMaterial() {
    viewer_->SetLightSourceReps(nullptr);
    viewer_->SetGlobalAmbientLight(1, 1, 1);
    const int tones[] = {kLowLeft, kLowRight, kHighLeft, kHighRight};
    material_->image = new VekPixelImage(2, 2, VekPixelImage::kGrey);
    std::copy_n(tones, 4, material_->image->GetPixels());
    // One repeat of the image covers 20 units, so a tone covers 10, or 100 pixels.
    application_->width = application_->height = 20;
    Apply(*scene_, material_);
  }
  void Apply(Vek3DBagRep& bag, VekGraphicMaterial* material) const {
    bag.SetGraphicMaterial(material);
    bag.AddMaterialApplication(application_);
  }

  VekGraphicMaterial_var material_ = new VekGraphicMaterial;
  VekMaterialApplication_var application_ = new VekMaterialApplication;
};

TEST_F(CaptureMaterial, GivesBodiesItsColorAndOpacity) {
  material_->looks.SetColor(100, 100, 100);
  EXPECT_EQ(At(Grab(1), 150, 100), 100) << "without its image, which is not asked for";
  // The material is already on the scene, and the next picture must show its change without
  // applying it again.
  material_->looks.SetOpacity(51);
  EXPECT_NEAR(At(Grab(1), 150, 100), 0.2 * 100 + 0.8 * 255, 1);
}

TEST_F(CaptureMaterial, ShinesAsItIsPolished) {
  Vek3DLightSourceRep* lamp = Vek3DLightSourceRep::CreateRep(0, 0, {}, {0.3, 0, -1}, 180);
  lamp->SetColorParameters(0, 0, 0.5);
  viewer_->SetLightSourceReps(VekListPtr<Vek3DLightSourceRep>{lamp});
  viewer_->SetGlobalAmbientLight(0, 0, 0);
  auto shine = [&](float strength, int sharpness) {
    const VekGraphicMaterial_var polished = new VekGraphicMaterial;
    polished->shine = strength;
    polished->sharpness = sharpness;
    Apply(*scene_, polished);
    return At(Grab(1), 150, 100);
  };
  // Mirrored by the front face, the lamp's ray runs along (0.3, 0, 1); this is its cosine to the
  // line of sight, about 0.958. Strength 1 and sharpness 20 give 127.5 * 0.422, about 54.
  const double facing = 1 / std::hypot(0.3, 1);
  EXPECT_NEAR(shine(1, 20), 127.5 * std::pow(facing, 20), 1);
  EXPECT_NEAR(shine(2, 50), 255 * std::pow(facing, 50), 1);
  EXPECT_EQ(shine(0, 20), 0);
  lamp->Destroy();
}

TEST_F(CaptureMaterial, LaysItsImageOnBodies) {
  using Application = VekMaterialApplication;
  const VekMathTransformation quarter(VekPI / 2, {}, {0, 0, 1}), upright(VekPI / 2, {}, {1, 0, 0}),
      aside(VekMathVector(10, 0, 0));
  const struct {
    const char* name;
    Application::Projection projection;
    VekMathTransformation place, ofBody;
    // The image repeats, so a place is taken back into it modulo 20. Turned by a quarter, (5, 5)
    // comes from (5, -5), which is (5, 15), the high left tone. In the upright case the front face
    // looks along the image's own +y, where the image runs towards -x: (5, 5, 5) becomes (-5, -5),
    // which is (15, 15), the high right one.
    int lowLeft, lowRight, repeated;  // at (5, 5), (15, 5) and (25, 5)
  } cases[] = {
      {"as it is", Application::kFromAllSides, {}, {}, kLowLeft, kLowRight, kLowLeft},
      {"moved", Application::kFromAllSides, aside, {}, kLowRight, kLowLeft, kLowRight},
      {"turned", Application::kAlongZ, quarter, {}, kHighLeft, kLowLeft, kHighLeft},
      {"with its body", Application::kFromAllSides, {}, aside, 255, kLowLeft, kLowRight},
      {"from the front", Application::kFromAllSides, upright, {}, kHighRight, kHighLeft, kHighRight},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    application_->projection = c.projection;
    application_->place = c.place;
    const VekMathTransformation& t = c.ofBody;
    // Moving the body takes the image along, whereas the place above moves the image on the body.
    scene_->SetMatrix({t.GetColumn(1), t.GetColumn(2), t.GetColumn(3), VekMathPoint() + t.GetVector()});
    const VekPixelImage_var image = Grab(9);
    EXPECT_NEAR(At(image, 50, 50), c.lowLeft, 2);
    EXPECT_NEAR(At(image, 150, 50), c.lowRight, 2);
    EXPECT_NEAR(At(image, 250, 50), c.repeated, 2);
  }
}

TEST_F(CaptureMaterial, WrapsItsImageAroundBottles) {
  constexpr int kSides = 64;
  constexpr float kRadius = 10, kHeight = 20;
  VekFaceMesh side;
  // Corner 2 * i is at the bottom and 2 * i + 1 at the top. The last pair closes the ring at the
  // angle of the first and starts no triangles.
  for (int i = 0; i <= kSides; ++i)
    for (float z : {0.0f, kHeight}) {
      const double angle = 2 * VekPI * i / kSides;
      side.vertices.insert(side.vertices.end(), {static_cast<float>(kRadius * std::cos(angle)),
                                                 static_cast<float>(kRadius * std::sin(angle)), z});
      if (i < kSides)
        for (int corner : {2 * i, 2 * i + (z ? 3 : 2), 2 * i + (z ? 1 : 3)})
          side.triangles.push_back(3 * corner);
    }
  scene_->DropChildren();
  VekSurfacicRep* bottle = VekSurfacicRep::CreateRep();
  bottle->AddGP(new Vek3DFaceGP(side), {});
  scene_->AddChild(*bottle);
  scene_->SetMatrix({{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, VekMathPoint(20, 0, 0)});  // upright
  application_->projection = VekMaterialApplication::kAroundZ;
  // Half the circumference, so the visible half shows the image once. The middles of its two
  // columns are 45 degrees off the line of sight, at x = 20 - 7.1 and 20 + 7.1, hence pixels 129
  // and 271.
  application_->width = VekPI * kRadius;  // as much as is seen of it
  application_->height = kHeight;
  const VekPixelImage_var image = Grab(9);
  EXPECT_NEAR(At(image, 129, 50), kLowLeft, 6);
  EXPECT_NEAR(At(image, 271, 50), kLowRight, 6);
  EXPECT_NEAR(At(image, 129, 150), kHighLeft, 6);
  EXPECT_NEAR(At(image, 271, 150), kHighRight, 6);
}

TEST_F(CaptureMaterial, MixesWhatIsTooSmallToBeSeen) {
  // The whole image is 0.7 pixels wide, so a pixel must show the mean of the tones, without a
  // pattern from picking single ones.
  application_->width = application_->height = 0.07;
  const VekPixelImage_var image = Grab(9);
  const int mixed = (kLowLeft + kLowRight + kHighLeft + kHighRight) / 4;
  for (int x = 20; x < 280; x += 7) ASSERT_NEAR(At(image, x, 100), mixed, 1);
}

TEST_F(CaptureMaterial, GoesToWhatHasNone) {
  Vek3DBagRep* inner = MakeBox(10, 10, 2);
  inner->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(32, 5, 0)});
  const VekGraphicMaterial_var dark = new VekGraphicMaterial;
  dark->looks.SetColor(30, 30, 30);
  material_->looks.SetColor(100, 100, 100);
  scene_->AddChild(*inner);
  EXPECT_EQ(At(Grab(1), 360, 100), 100);
  Apply(*inner, dark);
  EXPECT_EQ(At(Grab(1), 360, 100), 30);
  EXPECT_EQ(At(Grab(1), 150, 100), 100);
  // Now the material of the outer bag wins over the inner one's own.
  scene_->SetMaterialInheritance(1);
  EXPECT_EQ(At(Grab(1), 360, 100), 100);
}

TEST_F(Capture, FailuresGiveNoImage) {
  VekCaptureViewer capture(viewer_, 1);
  EXPECT_EQ(capture.GrabTiledViewer(0, 10), nullptr);
  // The size is valid this time; it is the empty sphere that leaves nothing to capture.
  viewer_->ReframeOn({});
  EXPECT_EQ(capture.GrabTiledViewer(10, 10), nullptr);
}
