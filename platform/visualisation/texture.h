// Images of materials, laid on triangles. Inside this service only.
#pragma once

#include <vector>

#include "platform/visualisation/graphic_material.h"

// Places on an image: 1 is its whole width or height, and everything beyond is a repetition.
struct VekTexturePlace {
  double u = 0, v = 0;
};

// Where the corners of a triangle lie on the image. They are given in the image's own coordinates.
void VekLayImage(const VekMaterialApplication& application, const VekMathPoint corners[3],
                 VekTexturePlace places[3]);

// An image in several sizes: one that is drawn small would flicker from pixel to pixel.
class VekTexture {
 public:
  struct Tones {
    float red, green, blue;  // 0 to 255
  };

  explicit VekTexture(const VekPixelImage& image);
  // The size whose pixels are about as large as those that are drawn. The places change by this much from one
  // of these to the next, in a row and in a column.
  int ChooseSize(const VekTexturePlace& alongRow, const VekTexturePlace& alongColumn) const;
  Tones GetTones(const VekTexturePlace& place, int size) const;

 private:
  struct Size {
    int width, height;
    std::vector<Tones> pixels;
  };
  static Size Halve(const Size& larger);
  std::vector<Size> sizes_;  // each half as large as the one before
};
