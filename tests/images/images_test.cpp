#include "platform/images/images.h"

#include <gtest/gtest.h>

// Rows from the lowest one, as they lie in memory; one digit for each pixel's first byte.
static std::string Rows(const VekPixelImage& image) {
  std::string rows;
  int size = VekPixelImage::GetBytesPerPixel(image.GetFormat());
  for (int y = 0; y < image.GetHeight(); ++y, rows += '/')
    for (int x = 0; x < image.GetWidth(); ++x)
      rows += std::to_string(image.GetPixels()[(y * image.GetWidth() + x) * size] % 10);
  return rows;
}

static VekPixelImage_var Make(int width, int height, int format = VekPixelImage::kGrey) {
  VekPixelImage_var image = new VekPixelImage(width, height, format);
  int size = VekPixelImage::GetBytesPerPixel(format);
  for (int i = 0; i < width * height * size; ++i)
    image->GetPixels()[i] = static_cast<unsigned char>(i / size + 1);
  return image;
}

TEST(Images, SizesThatNoImageHasGiveFormat5) {
  struct {
    int width, height, format;
  } cases[] = {{0, 5, 0}, {5, -1, 0}, {5, 5, 1}, {5, 5, 5}, {100000, 100000, 3}};
  for (const auto& c : cases) {
    VekPixelImage_var image = new VekPixelImage(c.width, c.height, c.format);
    EXPECT_EQ(image->GetFormat(), 5);
    EXPECT_EQ(image->GetWidth(), 0);
    image->ChangeFormat(0);
    image->InsertPixelImage(Make(2, 2), 0, 0);
  }
}

TEST(Images, PartsAreCutAtTheBorders) {
  VekPixelImage_var image = Make(3, 2);  // 123 below 456
  struct {
    const char* name;
    int column, row, width, height;
    const char* rows;
  } parts[] = {{"from the second column, first row", 2, 1, 2, 2, "23/56/"},
               {"too large", 3, 2, 9, 9, "6/"},
               {"from before the corner", 0, 0, 3, 2, "12/"}};
  for (const auto& p : parts)
    EXPECT_EQ(Rows(*VekPixelImage_var(image->CreateSubImage(p.column, p.row, p.width, p.height))), p.rows)
        << p.name;
  EXPECT_EQ(VekPixelImage_var(image->CreateSubImage(4, 1, 1, 1))->GetFormat(), 5);

  struct {
    int column, row;
    const char* rows;
  } places[] = {{1, 1, "000/012/045/"},
                {-2, -1, "600/000/000/"},
                {2, 2, "000/000/001/"},
                {3, 0, "000/000/000/"},
                {-2147483647 - 1, 2147483647, "000/000/000/"}};
  for (const auto& p : places) {
    VekPixelImage_var target = new VekPixelImage(3, 3, 0);
    target->InsertPixelImage(image, p.column, p.row);
    EXPECT_EQ(Rows(*target), p.rows) << p.column << " " << p.row;
  }
}

TEST(Images, FormatsAreConverted) {
  VekPixelImage_var image = new VekPixelImage(1, 1, VekPixelImage::kRGB);
  image->GetPixels()[0] = 255;
  image->ChangeFormat(VekPixelImage::kRGBA);
  EXPECT_EQ(image->GetPixels()[3], 255);
  image->ChangeFormat(VekPixelImage::kGrey);
  EXPECT_EQ(image->GetPixels()[0], 76);  // red is dark
  image->ChangeFormat(VekPixelImage::kBlackAndWhite);
  EXPECT_EQ(image->GetPixels()[0], 0);
  image->ChangeFormat(9);
  EXPECT_EQ(image->GetFormat(), 4);
}

// The mask of a detail: what lies outside becomes blank, also once the image has its own format again.
TEST(Images, MasksBlankWhatTheyDoNotCover) {
  const int x[] = {1, 5, 5, 1}, y[] = {1, 1, 4, 4};
  struct {
    const char* name;
    std::function<void(VekMMIHelperRGBA&)> fill;
    const char* rows;
  } cases[] = {
      {"polygon", [&](VekMMIHelperRGBA& mask) { mask.FillPolygon(x, y, 4, 0xFFFFFFFF); },
       "555555/500005/500005/500005/555555/"},
      {"disc", [](VekMMIHelperRGBA& mask) { mask.FillDisc(2, 2, 2, 0xFFFFFFFF); },
       "550555/500055/000005/500055/550555/"},
  };
  for (const auto& c : cases) {
    VekPixelImage_var image = new VekPixelImage(6, 5, VekPixelImage::kGrey);
    VekPixelImage_var mask = new VekPixelImage(6, 5, VekPixelImage::kRGBA);
    image->ChangeFormat(VekPixelImage::kRGBA);
    VekMMIHelperRGBA drawing(mask);
    drawing.Clear(0xFFFFFF);
    c.fill(drawing);
    VekMMIHelperRGBA(image).Blend(mask, 0, 0);
    image->ChangeFormat(VekPixelImage::kGrey);
    EXPECT_EQ(Rows(*image), c.rows) << c.name;
  }
}
