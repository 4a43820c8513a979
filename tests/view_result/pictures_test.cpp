// Views that are pictures, or have one behind their lines.
#include "view_result/pictures.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "platform/annotation/dimensions.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/elements.h"
#include "platform/material/material.h"
#include "platform/visualisation/objects.h"
#include "startup/view_errors.h"
#include "tests/support/changed_view.h"
#include "tests/support/front_view.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

// Hears of each step of an update.
class Watcher : public VekIProcessManager {
  VEK_COMPONENT(Watcher)
 public:
  // Static because the tests never hold a Watcher themselves. As a set it counts different keys,
  // so a step told twice under one key counts once.
  static inline std::set<std::string> steps;
  int GoToTask(const VekUnicodeString& key, const VekUnicodeString&, const VekUnicodeString&, int,
               int) override {
    steps.insert(key.ConvertToChar());
    return 0;
  }
};
// Ties Watcher to drawings by name, so the tests need not hand it over: they clear the steps,
// update a view and read what was added.
VEK_EXTENSION(Watcher, VekDataExtension, "DrwDrawing")
VEK_ANSWERS(Watcher, VekIProcessManager)

namespace {

struct PicturesTest : testing::Test, FrontViewFixture {
  // The pictures keep the order of the view's image list. Tests of broken views rely on it when
  // they ask for the first or second piece.
  static std::vector<VekIDrwPicture_var> PicturesOf(const VekIDftView_var& view) {
    std::vector<VekIDrwPicture_var> pictures;
    for (const VekIDrwPicture_var picture : VekGetGenerated<VekIHlrView>(view)->GetImageList())
      pictures.push_back(picture);
    return pictures;
  }
  // The position is the corner with the lowest coordinates, and the size is added to it. A picture
  // at (15, 1) that is 10 wide and 10 high has the box from (15, 1) to (25, 11).
  static VekMathBox2D BoxOf(const VekIDrwPicture_var& picture) {
    double x = 0, y = 0, width = 0, height = 0;
    picture->GetPosition(x, y);
    picture->GetSize(width, height);
    return {VekMathPoint2D(x, y), VekMathPoint2D(x + width, y + height)};
  }
  // The only one for which an update warned or failed.
  static void ExpectReason(const VekIDftView_var& view, const char* reason) {
    VekListPtrVekDrwViewError errors;
    int more = 0;
    VekIDftViewErrorsMng_var(VekGetGenerated<VekIHlrView>(view))->GetErrors(errors, more);
    // Exactly one is wanted, so a second warning fails the test even if the first has the right
    // reason. The list counts from 1.
    ASSERT_EQ(errors.Size(), 1);
    // The reason may stand in the message or in its further information, so both are searched as
    // one text.
    EXPECT_THAT((errors[1]->GetNLSMessage() + errors[1]->GetMoreInfo()).ToStdString(),
                testing::HasSubstr(reason));
    // The list holds plain pointers, and the reference that came with the error is given back
    // here.
    errors[1]->Release();
  }
  // In the view's coordinates; one byte for each tone, none beside the pictures.
  static std::vector<unsigned char> PixelAt(const VekIDftView_var& view, const VekMathPoint2D& point) {
    for (const VekIDrwPicture_var& picture : PicturesOf(view)) {
      const VekMathBox2D box = BoxOf(picture);
      if (!box.Contains(point)) continue;
      VekPixelImage_var image;
      picture->GetPixelImage(image.Receive());
      // Pixels for each unit of the view, taken from the width and used for the rows too, so
      // pixels are taken to be square. For a box from 0 to 140 and 1400 pixels this is 10, and a
      // point at 5 falls into column 50.
      const double density = image->GetWidth() / (box.GetXMax() - box.GetXMin());
      // Rows count upwards from the lower edge of the box, so the first row of the image is the
      // lowest one.
      const int column = static_cast<int>((point.GetX() - box.GetXMin()) * density),
                row = static_cast<int>((point.GetY() - box.GetYMin()) * density);
      const int size = VekPixelImage::GetBytesPerPixel(image->GetFormat());
      // Rows follow each other without padding. The row is widened before it is multiplied, as the
      // offset in a large picture may not fit an int.
      const unsigned char* pixel =
          image->GetPixels() + size * (std::size_t(row) * image->GetWidth() + column);
      // The bytes are copied, so they outlast the image, which is let go when the function
      // returns.
      return {pixel, pixel + size};
    }
    return {};
  }
  using Images = std::vector<std::pair<VekMathBox2D, int>>;  // and their width in pixels
  // Walks down the whole tree. An image has no box of its own here, so the box is that of the
  // representation holding it, which must be a Vek2DRep or the cast throws.
  static void CollectImages(VekRep& rep, Images& images) {
    for (VekRep* child : rep.GetChildren()) {
      if (auto* image = dynamic_cast<Vek2DImagePixelRep*>(child)) {
        float low[2], high[2];
        dynamic_cast<Vek2DRep&>(rep).GetBoundingElement().GetCorners(low, high);
        images.emplace_back(VekMathBox2D(VekMathPoint2D(low[0], low[1]), VekMathPoint2D(high[0], high[1])),
                            image->GetImage()->GetWidth());
      } else {
        CollectImages(*child, images);
      }
    }
  }
  // Builds the print representation anew on each call, so it follows changes to the resolution
  // without an update of the view. Only boxes and widths are kept, and nothing points into the
  // tree once it is gone.
  static Images PrintedImagesOf(const VekIDftView_var& view) {
    Images images;
    OwnedRep printed;
    printed.Reset(VekIDrwPrintable_var(VekGetGenerated<VekIHlrView>(view))->BuildPrintRep());
    CollectImages(*printed.Get(), images);
    return images;
  }
  // Looks only at the first tone. A pure red pixel has 255 there as well and would count as blank,
  // so tests with red faces compare tones instead.
  static bool IsBlank(const VekIDftView_var& view, const VekMathPoint2D& point) {
    const std::vector<unsigned char> pixel = PixelAt(view, point);
    return pixel.empty() || pixel[0] == 255;
  }
  void MakePicture() const { MakePicture(front); }
  // Changes parameters only. A picture appears with the next update.
  static void MakePicture(const VekIGenerSpec_var& parameters) {
    parameters->SetGenerationMode(VekDrwRasterMode);
    parameters->SetRasterMode(3, true);
  }
  // An update with 1 computes the view in full. With 2, as the tests of waiting views use it, a
  // picture stands in and the view remains out of date.
  int Update() const { return VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1); }
};

TEST_F(PicturesTest, AViewBecomesAPicture) {
  MakePicture();
  // The second round shows that an update replaces the picture instead of adding another.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Update(), 0);
    ASSERT_EQ(PicturesOf(front).size(), 1u);
    EXPECT_EQ(VekGetGenerated<VekIHlrView>(front)->GetDrawItemList().Size(), 0);
    EXPECT_TRUE(IsUpToDate(front));
  }
  // The assembly reaches from 0 to 140, bolts from below the plate to 37 above.
  const VekMathBox2D box = BoxOf(PicturesOf(front)[0]);
  EXPECT_NEAR(box.GetXMin(), 0, 0.6);
  EXPECT_NEAR(box.GetXMax(), 140, 0.6);
  EXPECT_FALSE(IsBlank(front, {5, 6}));
  EXPECT_TRUE(IsBlank(front, {5, 20})) << "beside the bracket";
}

TEST_F(PicturesTest, FacesHaveTheirColors) {
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  const VekIVisProperties_var face = VekPartServices::PickFace(assembly.bracketPart.body, {50, 0, 5});
  ASSERT_EQ(face->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces), S_OK);
  MakePicture();
  const VekIGenerSpec_var parameters = front;
  parameters->Set3DColorInheritance(1);
  Update();
  const VekMathPoint2D onFace{70, 17}, onBase{10, 6};
  // Shading darkens a color, so tones are compared with each other and not with fixed values:
  // (200, 60, 60) is red because 200 exceeds 120, while a gray of (200, 200, 200) is not. A point
  // beside the picture has no bytes and is not red either.
  auto isRed = [&](const VekMathPoint2D& point) {
    const std::vector<unsigned char> pixel = PixelAt(front, point);
    return pixel.size() >= 3 && pixel[0] > 2 * pixel[1] && pixel[0] > 2 * pixel[2];
  };
  EXPECT_TRUE(isRed(onFace));
  EXPECT_FALSE(isRed(onBase));
}

// Or another one, so that the cut stands out, whoever says what the rest looks like.
TEST_F(PicturesTest, CutFacesHaveTheColorOfTheirBody) {
  // These are the places of the tones in a pixel's bytes.
  enum { kRed, kGreen, kBlue };
  VekVisPropertiesValues red, green;
  red.SetColor(255, 0, 0);
  green.SetColor(0, 255, 0, 1);
  // The color is set on the feature that owns the picked face, not on the face alone.
  const VekIVisProperties_var pad =
      VekPartServices::PickFace(assembly.basePart.body, {1, 1, 0})->GetFeature();
  ASSERT_EQ(pad->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces), S_OK);
  const VekIGenerSpec_var parameters = front;
  parameters->SetShadedBackgroundForExact(true);
  // The breakout covers 60 to 80 across and cuts the model at a depth of 50. Of the two points
  // looked at below, (70, 6) lies on the cut and (10, 6) outside it.
  VekGetGenerated<VekIDftGenViewModification>(front)->AddBreakoutFromPolygon(
      {{60, -5}, {80, -5}, {80, 40}, {60, 40}},
      {VekMathPoint(0, 50, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)}, false);
  auto expectTones = [&](int whole, int cut) {
    Update();
    for (const auto& [point, tone] :
         {std::pair(VekMathPoint2D(10, 6), whole), {VekMathPoint2D(70, 6), cut}}) {
      const std::vector<unsigned char> pixel = PixelAt(front, point);
      ASSERT_GE(pixel.size(), 3u);
      // Each tone is compared with the next one, and blue, as the last, with red. As the
      // comparison is strict, a tone of 0 never passes.
      EXPECT_GT(pixel[tone], 2 * pixel[(tone + 1) % 3]);
    }
  };
  // With true the cut takes the color of the body and the blue given here is ignored. With false
  // the blue is used.
  ASSERT_EQ(parameters->SetBckColorPropertyForOp(true, 0, 0, 255), S_OK);
  expectTones(kRed, kRed);
  parameters->SetBckColorPropertyForOp(false, 0, 0, 255);
  expectTones(kRed, kBlue);
  // The green is handed down from the product and wins over the red of the feature. The cut stays
  // blue, as its color no longer depends on the body.
  VekProductServices::SetLooks(assembly.base, green);
  expectTones(kGreen, kBlue);
}

TEST_F(PicturesTest, PlacesHaveTheirColors) {
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0, 1);  // handed on to what lies below
  VekProductServices::SetLooks(assembly.bracket, red);
  // The base must not be red, or a color that spread over the whole assembly would pass.
  auto expectRedBracket = [&] {
    const std::vector<unsigned char> bracket = PixelAt(front, {70, 17}), base = PixelAt(front, {10, 6});
    ASSERT_TRUE(bracket.size() >= 3 && base.size() >= 3);
    EXPECT_GT(bracket[0], 2 * bracket[1]);
    EXPECT_LT(base[0], 2 * base[1]);
  };
  const VekIGenerSpec_var parameters = front;
  parameters->SetShadedBackgroundForExact(true);
  Update();
  expectRedBracket();
  // The same is asked of a view that is nothing but a picture, so the background is switched off
  // first.
  parameters->SetShadedBackgroundForExact(false);
  parameters->Set3DColorInheritance(1);
  MakePicture();
  Update();
  expectRedBracket();
  const std::vector<unsigned char> edge = PixelAt(front, {70, 22});  // at the top of the bracket
  ASSERT_FALSE(edge.empty());
  // On the red face beside it the first tone would be high. A low value can only come from the
  // dark line drawn over it.
  EXPECT_LT(edge[0], 100) << "edges stand out";
}

TEST_F(PicturesTest, BodiesLookAsTheirMaterial) {
  enum { kRed, kGreen, kBlue };
  // Counts the tones above half of the strongest, which includes the strongest itself, so 1 means
  // that it stands alone. With (200, 40, 30) only the first passes, gray gives 3 and black gives
  // 0.
  auto expectTone = [&](int tone, const VekMathPoint2D& point) {
    const std::vector<unsigned char> pixel = PixelAt(front, point);
    ASSERT_GE(pixel.size(), 3u);
    const auto strongest = std::max_element(pixel.begin(), pixel.end());
    EXPECT_EQ(strongest - pixel.begin(), tone);
    EXPECT_EQ(std::count_if(pixel.begin(), pixel.end(), [&](int other) { return 2 * other > *strongest; }),
              1);
  };
  // Brick has a red color but a blue image, so the tone in the picture tells which of the two was
  // used. Leaf has only a color.
  const VekGraphicMaterial_var brick = new VekGraphicMaterial, leaf = new VekGraphicMaterial;
  brick->looks.SetColor(255, 0, 0);
  leaf->looks.SetColor(0, 255, 0);
  brick->image = new VekPixelImage(1, 1, VekPixelImage::kRGB);  // blue
  brick->image->GetPixels()[2] = 255;
  VekIPrdObject_var part;
  // The material goes onto the product that the bracket refers to, while the body inside gets its
  // own further down.
  assembly.bracket->GetReference(VekIPrdObject::ClassId(), part.ReceiveAny());
  VekMatAppliedAccess::SetMaterial(part, VekCreateMaterial(nullptr, brick));

  const VekMathPoint2D onBracket{70, 17}, onBase{10, 6};
  const VekIGenerSpec_var parameters = front;
  parameters->Set3DColorInheritance(1);
  MakePicture();
  Update();
  expectTone(kRed, onBracket);
  EXPECT_NEAR(PixelAt(front, onBase)[0], PixelAt(front, onBase)[1], 1) << "it has no material";
  // The only change is the raster mode, and with it the bracket shows the material's image instead
  // of its color.
  parameters->SetRasterMode(11, true);
  Update();
  expectTone(kBlue, onBracket);

  // Now both the part and its body have a material, and the body's wins. Once it is taken away,
  // the part's brick shows again.
  VekMatAppliedAccess::SetMaterial(assembly.bracketPart.body, VekCreateMaterial(nullptr, leaf));
  parameters->SetGenerationMode(VekDrwExactMode);
  parameters->SetShadedBackgroundForExact(true);
  Update();
  expectTone(kGreen, onBracket);
  VekMatAppliedAccess::SetMaterial(assembly.bracketPart.body, nullptr);
  VekGetGenerated<VekIDftGenViewModification>(front)->AddBreakoutFromPolygon(
      {{60, -5}, {80, -5}, {80, 40}, {60, 40}},
      {VekMathPoint(0, 50, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)}, false);
  Update();
  expectTone(kBlue, onBracket);  // also where it is cut
}

TEST_F(PicturesTest, DensityFollowsLevelsAndScale) {
  VekIGenerSpec_var parameters = front;
  const struct {
    int level;
    double density;
    int lineWidth;  // 0.35 mm, as far as pixels can tell
  } cases[] = {{3, 10, 4}, {1, 2 / 0.35, 2}, {2, 8 / 0.35, 8}, {0, 0.5 / 0.35, 1}};
  // At level 3 the resolution counts: 254 dots per inch over 25.4 gives 10 pixels per millimeter.
  // The others ignore it and go by a line of 0.35 mm, which is 2, 8 or half a pixel wide. At level
  // 3 that line has 3.5 pixels and is drawn with 4, and half a pixel still becomes 1.
  for (const auto& c : cases) {
    parameters->SetRasterResolutionModes(c.level, c.level, 254, 254);
    const PictureDensity density(front);
    EXPECT_NEAR(density.screen, c.density, 1e-9) << c.level;
    EXPECT_EQ(density.GetLineWidth(density.screen), c.lineWidth) << c.level;
  }
  front->SetScale(2);
  // The level is still 0 from the last case. Twice the scale gives twice the pixels for each unit
  // of the model, from 0.5 to 1 in 0.35 mm.
  EXPECT_NEAR(PictureDensity(front).print, 1 / 0.35, 1e-9);
}

TEST_F(PicturesTest, ShadingStandsBehindTheLinesAndIsCutLikeThem) {
  VekIDftView_var section;
  views->CreateSectionView(0, 300, 0, {{-10, 45}, {150, 45}}, {0, 1, 0},
                           NewView(0, 200, {{}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)}),
                           section.Receive(), "", 0, nullptr, 0);
  ASSERT_TRUE(section);
  VekIGenerSpec_var(section)->SetShadedBackgroundForExact(true);
  // This is 5 pixels per millimeter on the screen and 20 in print, so a print of the 140 wide
  // model has about 2800 pixels across.
  VekIGenerSpec_var(section)->SetRasterResolutionModes(3, 3, 127, 508);
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(section)->UpdateView(1), 0);
  ASSERT_EQ(PicturesOf(section).size(), 1u);
  EXPECT_GT(VekGetGenerated<VekIHlrView>(section)->GetDrawItemList().Size(), 10);
  const Images printed = PrintedImagesOf(section);
  ASSERT_EQ(printed.size(), 1u);
  EXPECT_NEAR(printed[0].second, 20 * 140, 15) << "finer than on the screen";

  VekIGenerSpec_var(front)->SetShadedBackgroundForExact(true);
  const auto change = VekGetGenerated<VekIDftGenViewModification>(front);
  ASSERT_EQ(change->AddBreak({50, 0}, {100, 0}, 0, true, true), S_OK);
  ASSERT_EQ(PicturesOf(front).size(), 2u);
  EXPECT_FALSE(IsBlank(front, {49, 6}));
  EXPECT_TRUE(IsBlank(front, {52, 6})) << "in the gap";
  EXPECT_FALSE(IsBlank(front, {56, 6}));
  // The right piece, from 100 to 140, moves up to the gap and is 40 long, so it ends before 100.
  // Without the move it would still reach 140.
  EXPECT_LT(BoxOf(PicturesOf(front)[1]).GetXMax(), 100);
}

TEST_F(PicturesTest, LinesStandAloneWhereNothingIsShaded) {
  const int lines = CountLines(front);
  const VekIDftGen2DTo3DStabilizerTable_var table =
      VekFields(VekGetGenerated<VekIHlrView>(front)).GetFeature("GMETable");
  for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
    VekIDftLinkableObject_var place;
    VekIDftGen2DTo3DStabilizer_var changes;
    item->GetRepInstance(place.Receive());
    // Many lines share a place in the product. The first one adds the entry for it and the later
    // ones find that entry.
    if (FAILED(table->GetInstanceMgtForProduct(place, VekIDftGen2DTo3DStabilizer::ClassId(),
                                               changes.ReceiveAny(), 1)))
      table->AddInstanceMgt(place, VekIDftGen2DTo3DStabilizer::ClassId(), changes.ReceiveAny(), 0);
    changes->SetBackgroundSpec(1);
  }
  VekIGenerSpec_var(front)->SetShadedBackgroundForExact(true);
  EXPECT_EQ(Update(), 0);
  EXPECT_EQ(CountLines(front), lines);
  // With the background switched on but excluded at every place that has a line, no empty picture
  // may be left behind.
  EXPECT_TRUE(PicturesOf(front).empty());
}

TEST_F(PicturesTest, MeshesAreShadedAsTheyWereCut) {
  const MeshDocument scan(assembly.bracketPart.GetBody());
  const VekGraphicMaterial_var rubber = new VekGraphicMaterial;
  // Black without shine gives exactly 0 wherever the mesh is drawn, since no highlight can
  // brighten it.
  rubber->looks.SetColor(0, 0, 0);
  rubber->shine = 0;
  VekMatAppliedAccess::SetMaterial(scan.product, VekCreateMaterial(nullptr, rubber));
  const VekIView_var view = AddView(100, 100, "View");
  const VekIGenerSpec_var parameters = view;
  parameters->SetPolyhedralDataIntegrationInExact(true);
  parameters->SetShadedBackgroundForExact(true);
  const VekIDftGenView_var generation = GenerationOf(view);
  // A corner and the ends of the three edges from it: 40 by 40 across and 100 high. The point at
  // 20 lies inside and the one at 60 beyond it, so the second is blank only if the mesh was cut.
  generation->SetBox3DPoints({0, 0, -50}, {40, 0, -50}, {0, 40, -50}, {0, 0, 50});
  generation->SetBox3DClipping(0, 0);
  const ChangedView shown(view, scan.product);
  EXPECT_EQ(PixelAt(view, {20, 22}).at(0), 0);
  EXPECT_TRUE(IsBlank(view, {60, 22}));
}

TEST_F(PicturesTest, TellOfEachTile) {
  MakePicture();
  auto countSteps = [&](double dpi) {
    VekIGenerSpec_var(front)->SetRasterResolutionModes(3, 3, dpi, dpi);
    // Cleared after the parameters are set and right before the update, so that only the steps of
    // this update count.
    Watcher::steps.clear();
    EXPECT_EQ(Update(), 0);
    return Watcher::steps.size();
  };
  // At 127 dots per inch the 140 wide model takes 700 pixels across, and at 900 about 4960. Each
  // tile has to be told under a key of its own, or the set would not grow by three.
  const std::size_t ofOneTile = countSteps(127);
  EXPECT_EQ(countSteps(900), ofOneTile + 3) << "it is drawn in four";
}

TEST_F(PicturesTest, PrintsAsFinelyAsAskedWhatTheScreenShows) {
  MakePicture();
  VekIGenerSpec_var(front)->SetRasterResolutionModes(3, 3, 127, 508);
  Update();
  const VekIHlrView_var feature = VekGetGenerated<VekIHlrView>(front);
  auto findImages = [&] { return PrintedImagesOf(front); };
  auto expectScreenAndPrintAlike = [&](int pieces) {
    const auto printed = findImages();
    const std::vector<VekIDrwPicture_var> shown = PicturesOf(front);
    ASSERT_EQ(printed.size(), pieces);
    ASSERT_EQ(shown.size(), pieces);
    for (int i = 0; i < pieces; ++i) {
      const VekMathBox2D &box = printed[i].first, expected = BoxOf(shown[i]);
      EXPECT_NEAR(box.GetXMin(), expected.GetXMin(), 0.3);
      EXPECT_NEAR(box.GetXMax(), expected.GetXMax(), 0.3);
      // 508 dots per inch are 20 pixels per millimeter, so the first piece of the broken view, 50
      // wide, has about 1000.
      EXPECT_NEAR(printed[i].second, 20 * (box.GetXMax() - box.GetXMin()), 2);
    }
  };
  expectScreenAndPrintAlike(1);
  ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->AddBreak({50, 0}, {100, 0}, 0, true, true),
            S_OK);
  expectScreenAndPrintAlike(2);

  // A million dots per inch would take more than five million pixels across. The print falls back
  // to the 5 per millimeter of the screen, which gives 250 for the piece that is 50 wide.
  VekIGenerSpec_var(front)->SetRasterResolutionModes(3, 3, 127, 1e6);
  EXPECT_NEAR(findImages().at(0).second, 5 * 50, 5) << "too large: as on the screen";

  VekIGenerSpec_var(front)->SetRasterResolutionModes(3, 3, 127, 508);
  const VekBaseUnknown_var second = PicturesOf(front)[1];
  // Hiding one piece also takes the other back to the screen's resolution, because the print then
  // uses the pictures as they are.
  VekDftVisPropertiesToolbox::SetShowMode(second, 1);
  EXPECT_NEAR(findImages().at(0).second, 5 * 50, 5) << "one is hidden, and stays so";
  VekISpecObject_var(feature)->Remove(second);
  EXPECT_EQ(findImages().size(), 1u) << "it was deleted";
}

TEST_F(PicturesTest, QuickDetailsTakeTheirPartOfThePicture) {
  MakePicture();
  Update();
  VekIDftView_var detail;
  EXPECT_EQ(
      views->CreateDetailViewFromCircle(300, 0, 1, {20, 6}, 5, front, detail.Receive(), "", 1, nullptr, 4),
      S_OK);
  ASSERT_TRUE(detail);
  ASSERT_EQ(PicturesOf(detail).size(), 1u);
  const VekMathBox2D box = BoxOf(PicturesOf(detail)[0]);
  // The circle of radius 5 about (20, 6) has a box from 15 to 25 across and from 1 to 11 upwards.
  // The corner point below is 4.5 away both ways, so about 6.4 from the center: inside the box but
  // outside the circle.
  EXPECT_NEAR(box.GetXMin(), 15, 0.2);
  EXPECT_NEAR(box.GetYMax(), 11, 0.2);
  EXPECT_FALSE(IsBlank(detail, {20, 6}));
  EXPECT_TRUE(IsBlank(detail, {15.5, 10.5})) << "in the corner beside the circle";

  constexpr int kLinesAlone = 32;
  VekIGenerSpec_var(detail)->SetRasterMode(kLinesAlone, true);
  // With this mode the detail can no longer take its part from the front view's picture, so its
  // middle is blank.
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(1), 0);
  EXPECT_TRUE(IsBlank(detail, {20, 6})) << "the other view is shaded";
}

TEST_F(PicturesTest, QuickDetailsOfShadedViewsNeedNoShading) {
  VekIGenerSpec_var(front)->SetShadedBackgroundForExact(true);
  Update();
  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 0, 1, {20, 12}, 5, front, detail.Receive(), "", 1, nullptr, 4);
  ASSERT_TRUE(detail);
  EXPECT_EQ(PicturesOf(detail).size(), 1u);
  // Only the detail gives up its background. The front view keeps its own, and the lines of the
  // detail must remain.
  VekIGenerSpec_var(detail)->SetShadedBackgroundForExact(false);
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(1), 0);
  EXPECT_TRUE(PicturesOf(detail).empty());
  EXPECT_GT(CountLines(detail), 1);
}

TEST_F(PicturesTest, OfDetailsAreNoLargerThanWhatTheyShow) {
  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 0, 1, {20, 12}, 2, front, detail.Receive(), "", 0, nullptr, 4);
  ASSERT_TRUE(detail);
  VekIGenerSpec_var(detail)->SetShadedBackgroundForExact(true);
  VekIGenerSpec_var(detail)->SetRasterResolutionModes(3, 3, 127, 127);
  // At 5 pixels per millimeter and scale 60 each unit of the model takes 300 pixels. The detail is
  // 4 wide and needs 1200, while the 140 of the whole model would need 42000.
  detail->SetScale(60);  // the whole model would be too large
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(1), 0);
  ASSERT_EQ(PicturesOf(detail).size(), 1u);
  EXPECT_NEAR(BoxOf(PicturesOf(detail)[0]).GetXMin(), 18, 0.01);
}

TEST_F(PicturesTest, AFramedPictureStandsForAViewUntilItsUpdate) {
  const auto update = VekGetGenerated<VekIDftGenViewUpdate>(front);
  const int lines = CountLines(front);
  VekIDftView_var broken = NewView(100, 300, Front());
  ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(broken)->AddBreak({50, 0}, {100, 0}, 0, true, false),
            S_OK);
  // The broken view shows that the picture is split into pieces like the lines it stands for.
  for (const auto& [view, pieces] : {std::pair(front, 1), {broken, 2}}) {
    EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(2), 0);
    EXPECT_EQ(PicturesOf(view).size(), pieces);
    EXPECT_EQ(CountLines(view), 0);
    // The picture must not make the view look finished, or nobody would ask for the real update.
    EXPECT_FALSE(IsUpToDate(view));
    EXPECT_EQ(VekGetGenerated<VekIHlrView>(view)->GetUpdateStatus(), 0);
  }
  const VekMathBox2D box = BoxOf(PicturesOf(front)[0]);
  EXPECT_NEAR(box.GetXMin(), 0, 2);
  EXPECT_NEAR(box.GetXMax(), 140, 2);

  // The full update brings back the same lines and takes the picture away.
  EXPECT_EQ(update->UpdateView(1), 0);
  EXPECT_EQ(CountLines(front), lines);
  EXPECT_TRUE(PicturesOf(front).empty());
  EXPECT_TRUE(IsUpToDate(front));
}

TEST_F(PicturesTest, NothingStandsForADetailBesideTheModel) {
  VekIDftView_var detail;
  // The circle lies around a height of 300, far above the model, which ends at about 37.
  views->CreateDetailViewFromCircle(300, 0, 1, {20, 300}, 3, front, detail.Receive(), "", 0, nullptr, 4);
  ASSERT_TRUE(detail);
  VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(2);
  EXPECT_TRUE(PicturesOf(detail).empty());
}

TEST_F(PicturesTest, WaitingDetailsAreAsFineAsWholeViews) {
  for (const int kind : {0, 1}) {
    VekIDftView_var detail;
    views->CreateDetailViewFromCircle(300, 0, kind, {20, 12}, 4, front, detail.Receive(), "", 0, nullptr, 4);
    VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(2);
    const std::vector<VekIDrwPicture_var> shown = PicturesOf(detail);
    ASSERT_EQ(shown.size(), 1u);
    VekPixelImage_var image;
    ASSERT_EQ(shown[0]->GetPixelImage(image.Receive()), S_OK);
    // The detail is 8 wide, so 200 pixels mean about 25 for each unit. A mere piece of a picture
    // of the whole view at 5 per unit would have 40.
    EXPECT_GT(image->GetWidth(), 200);
  }
}

TEST_F(PicturesTest, LookingAtAWaitingViewLeavesUndo) {
  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 0, 0, {20, 12}, 9, front, detail.Receive(), "", 1, nullptr, 4);
  ASSERT_TRUE(detail);
  VekUndoManager::Begin("Update later");
  VekGetGenerated<VekIDftGenViewUpdate>(detail)->UpdateView(2);
  VekUndoManager::Commit();
  // Called only to look at the view after the step was closed. If looking recorded a change of its
  // own, the undo below would take back that one and leave the picture standing.
  OnSheet(detail, {});
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_TRUE(PicturesOf(detail).empty());
  EXPECT_TRUE(IsUpToDate(detail));
}

TEST_F(PicturesTest, AreDrawnAnewForAnotherScaleButNotForAnotherPlace) {
  auto expectDrawnAnew = [&](const char* picture) {
    SCOPED_TRACE(picture);
    // The second call starts with the scale of 2 that the first left behind, so it is set back
    // before the update.
    front->SetScale(1);
    Update();
    front->SetPosition(50, 60);
    EXPECT_TRUE(IsUpToDate(front));
    // The pixels for each unit depend on the scale, so the old picture no longer fits. A new
    // position only shifts it.
    front->SetScale(2);
    EXPECT_FALSE(IsUpToDate(front));
  };
  VekIGenerSpec_var(front)->SetShadedBackgroundForExact(true);
  expectDrawnAnew("behind lines");
  VekIGenerSpec_var(front)->SetShadedBackgroundForExact(false);
  MakePicture();
  expectDrawnAnew("alone");
}

TEST_F(PicturesTest, LinesComeWithoutABackgroundThatIsTooLarge) {
  const int lines = CountLines(front);
  const VekIGenerSpec_var parameters = front;
  parameters->SetShadedBackgroundForExact(true);
  Update();
  // A picture has to exist first. Only then does its absence further down show that the failed
  // background also removed the old one.
  ASSERT_EQ(PicturesOf(front).size(), 1u);
  // 40000 dots per inch would make the picture about 220000 pixels wide. The background is given
  // up with a warning, but the view counts as updated.
  parameters->SetRasterResolutionModes(3, 3, 40000, 40000);
  EXPECT_EQ(Update(), 0);
  EXPECT_EQ(CountLines(front), lines);
  EXPECT_TRUE(PicturesOf(front).empty());
  EXPECT_TRUE(IsUpToDate(front));
  ExpectReason(front, "too large");
}

TEST_F(PicturesTest, WhatCannotBeShownSaysWhy) {
  MakePicture();
  auto expectRefusal = [](const VekIDftView_var& view, const char* reason) {
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    ExpectReason(view, reason);
  };
  VekIGenerSpec_var(front)->SetRasterResolutionModes(3, 3, 40000, 40000);
  expectRefusal(front, "too large");
  // Level 1 goes by the width of a line and not by the 300, so the size is no longer a reason.
  // This matters because ExpectReason accepts a single error only.
  VekIGenerSpec_var(front)->SetRasterResolutionModes(1, 1, 300, 300);
  VekGetGenerated<VekIDftGenViewModification>(front)->AddBreakoutFromPolygon(
      {{10, 0}, {30, 0}, {30, 10}}, {VekMathPoint(0, 50, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)},
      false);
  expectRefusal(front, "It has a breakout");
  VekIDftView_var section;
  views->CreateSectionView(0, 300, 0, {{-10, 45}, {150, 45}}, {0, 1, 0}, NewView(0, 200, {}),
                           section.Receive(), "", 0, nullptr, 0);
  MakePicture(section);
  // Written straight into the field after MakePicture, so the view has the mode that its update is
  // to refuse.
  VekFields(section).SetInteger("GenerativeParameters", VekDrwRasterMode);  // which new drawings refuse
  expectRefusal(section, "It has a section");
}

// ---- What the user added to a view that waits ----

struct WaitingView {
  static constexpr double kBefore = 6.6, kAfter = 9;  // diameters of the holes

  explicit WaitingView(const VekIView_var& view) : view(view), shown(view) {}

  // One rim is red and has a dimension, and a detail is taken from the view.
  void AddChanges(const VekIDftGenViewFactory_var& views) const {
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      // The hole is at (10, 10), so with a diameter of 6.6 its box runs from 6.7 to 13.3 both
      // ways. Lines are recognized by that box, and all others are skipped.
      const VekMathBox2D rim({10 - kBefore / 2, 10 - kBefore / 2}, {10 + kBefore / 2, 10 + kBefore / 2});
      if (item->Get2DBox().GetLow().DistanceTo(rim.GetLow()) > 0.01 ||
          item->Get2DBox().GetHigh().DistanceTo(rim.GetHigh()) > 0.01)
        continue;
      ChangedView::Color(item, 255, 0, 0);
      VekDimensionDefinition definition(VekDimDiameter);
      definition.SetDimElement(0, item, {0, 0});
      VekIDrwDimDimension_var dimension;
      EXPECT_EQ(VekDrwDimFactory(view).CreateDimension(definition, dimension), S_OK);
    }
    VekIDftView_var detail;
    // Taking a detail also puts a callout into this view, which ExpectChanges counts.
    views->CreateDetailViewFromCircle(300, 0, 0, {10, 10}, 8, VekIDftView_var(view), detail.Receive(), "", 1,
                                      nullptr, 4);
    EXPECT_TRUE(detail);
  }
  int UpdateLater() const { return VekIDftGenViewUpdate_var(shown.Feature())->UpdateView(2); }
  // Checks that each change still belongs to the rim and not just that it exists: the red line and
  // the dimension must both have the current diameter. The -1 is what a missing value would give.
  void ExpectChanges(double diameter) const {
    const ChangedView::Items red = shown.Red();
    ASSERT_EQ(red.Size(), 1);
    const VekMathBox2D box = red[1]->Get2DBox();
    EXPECT_NEAR(box.GetXMax() - box.GetXMin(), diameter, 0.01);
    ASSERT_EQ(view->GetDimensions().Size(), 1);
    EXPECT_NEAR(VekFields(view->GetDimensions()[1]).GetDouble("Value", -1), diameter, 1e-6);
    EXPECT_EQ(view->GetCallouts().Size(), 1);
  }

  VekIView_var view;
  ChangedView shown;
};

// Changes each feature that has exactly the old diameter, which can be compared for equality as it
// is stored and read unchanged. The part is updated once at the end, and views follow only when
// they are updated themselves.
void WidenHoles(const VekISpecObject_var& part) {
  VekListValVekISpecObject_var features;
  VekDbiProtectedServices::GetAllChildrenLike(part, "VekISpecObject", features);
  for (const VekISpecObject_var& feature : features)
    if (VekFields(feature).GetDouble("Diameter") == WaitingView::kBefore)
      VekFields(feature).SetDouble("Diameter", WaitingView::kAfter);
  part->Update();
}

TEST(WaitingViews, KeepWhatTheUserChanged) {
  struct {
    const char* name;
    void (*wait)(const WaitingView&);
  } cases[] = {{"once", [](const WaitingView& waiting) { waiting.UpdateLater(); }},
               {"twice",
                [](const WaitingView& waiting) {
                  waiting.UpdateLater();
                  // The second time the view holds a picture and no lines, so the changes must be
                  // kept from the first time and not be gathered anew.
                  waiting.UpdateLater();
                }},
               {"undone",
                [](const WaitingView& waiting) {
                  VekUndoManager::Begin("Update later");
                  waiting.UpdateLater();
                  VekUndoManager::Commit();
                  EXPECT_EQ(waiting.shown.Red().Size(), 0);
                  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
                  // The hole in the part is already wider, but undo brings back the lines as they
                  // were drawn, with the old diameter.
                  waiting.ExpectChanges(WaitingView::kBefore);
                }},
               {"undone and redone",
                [](const WaitingView& waiting) {
                  VekUndoManager::Begin("Update later");
                  waiting.UpdateLater();
                  VekUndoManager::Commit();
                  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
                  EXPECT_EQ(VekUndoManager::Redo(), S_OK);
                  EXPECT_EQ(waiting.shown.Red().Size(), 0);
                }},
               {"waiting again", [](const WaitingView& waiting) {
                  waiting.UpdateLater();
                  VekUndoManager::Begin("Update");
                  // The full update is a step of its own. Undoing it makes the view wait again,
                  // and the changes must survive that as well.
                  waiting.shown.Update();
                  VekUndoManager::Commit();
                  waiting.ExpectChanges(WaitingView::kAfter);
                  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
                  EXPECT_EQ(waiting.shown.Red().Size(), 0);
                }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Everything is built anew for each case, since the holes are widened in the part itself and
    // would already be wide in the next.
    const Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "Top", {});
    const WaitingView waiting(view);
    waiting.shown.Show(product.root);
    waiting.AddChanges(drawing.sheet);
    waiting.ExpectChanges(WaitingView::kBefore);
    // The part changes before the view starts to wait, so the final update has to recognize a rim
    // whose box has grown to run from 5.5 to 14.5.
    WidenHoles(bracket.part);
    c.wait(waiting);
    waiting.shown.Update();
    waiting.ExpectChanges(WaitingView::kAfter);
  }
}

TEST(WaitingViews, KeepWhatTheUserChangedInAReopenedDrawing) {
  const SavedFiles file("waiting_view");
  {
    const Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const WaitingView waiting(drawing.AddView(100, 100, "Top", {}));
    waiting.shown.Show(product.root);
    waiting.AddChanges(drawing.sheet);
    // Saved while it waits, so the file holds the picture and has to keep the user's changes apart
    // from any lines.
    waiting.UpdateLater();
    bracket.document->Save(file("part"));
    product.document->Save(file("product"));
    drawing.document->Save(file("drawing"));
  }
  // The documents above went out of scope with their block, so the drawing and the part come from
  // the files. The part is opened as well because its holes are widened next.
  const VekDocument_var drawing = VekDocument::Open(file("drawing")), part = VekDocument::Open(file("part"));
  const WaitingView waiting(FindView(drawing));
  // The view still waits after reopening. Had it been computed while opening, the update below
  // would not show that the changes came through the file.
  EXPECT_NE(waiting.shown.Status(), VekDftUpToDate);
  WidenHoles(VekIPrtContainer_var(part->GetSpecContainer())->GetPart());
  waiting.shown.Update();
  waiting.ExpectChanges(WaitingView::kAfter);
}

}  // namespace
