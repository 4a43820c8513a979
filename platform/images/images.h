// Pixel images, and drawing on them.
//
// Row 0 is the row at the smallest y of a view, column 0 the one at the smallest x. Pixels lie row by row
// without padding. White is empty.
#pragma once

#include <vector>

#include "platform/runtime/components.h"

// Counted; a new image has no reference yet.
class VekPixelImage : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekPixelImage)
 public:
  enum Format {
    kGrey = 0,           // one byte a pixel, 0 is black
    kRGB = 2,            // three bytes
    kRGBA = 3,           // four bytes
    kBlackAndWhite = 4,  // one byte a pixel, 0 or 255
    kNotCreated = 5,
  };
  // All bytes 0. A size that no image can have, or an unknown format, gives an empty image of format 5.
  VekPixelImage(int width, int height, int format);

  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  void GetSize(int& width, int& height) const {
    width = width_;
    height = height_;
  }
  int GetFormat() const { return format_; }
  // Converts the pixels; an unknown format changes nothing. Colours become grey by their brightness.
  void ChangeFormat(int format);
  // Valid until the format changes.
  unsigned char* GetPixels() { return pixels_.data(); }
  const unsigned char* GetPixels() const { return pixels_.data(); }
  static int GetBytesPerPixel(int format);  // 0 for no format

  // Copies the image in, cut at the borders, in this image's format. Column and row count from 0.
  void InsertPixelImage(VekPixelImage* image, int column, int row, int = 1);
  // A new image, cut at the borders. Column and row count from 1.
  VekPixelImage* CreateSubImage(int column, int row, int width, int height) const;
  double GetXPixelSize() const { return 1.0; }

 private:
  int width_, height_, format_;
  std::vector<unsigned char> pixels_;
};
VEK_HANDLES(VekPixelImage);

// Draws on an image of format 3. A colour is opacity, red, green and blue, from the highest byte down; x and
// y count columns and rows.
class VekMMIHelperRGBA {
 public:
  explicit VekMMIHelperRGBA(VekPixelImage* image) : image_(image) {}
  void Clear(unsigned color);
  void FillPolygon(const int* x, const int* y, int count, unsigned color);
  void FillDisc(int x, int y, int radius, unsigned color);
  // Where the mask is opaque the image stays, where it is not the image becomes blank background.
  void Blend(VekPixelImage* mask, int x, int y);

 private:
  VekPixelImage_var image_;
};

// Captures come out as they are needed: there is nothing to dither.
struct VekMMediaImageProcessor {
  static void SetDitherThreshold(int) {}
  static void Dither(VekPixelImage*, int, void (*)(int), int, int) {}
};
