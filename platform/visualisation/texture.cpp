#include "platform/visualisation/texture.h"

#include <cmath>

// ---- On bodies ----

namespace {

// As seen from outside, nothing is mirrored.
void LayFromSide(const VekMathVector& normal, const VekMathPoint corners[3], VekTexturePlace places[3]) {
  const double x = normal.GetX(), y = normal.GetY(), z = normal.GetZ();
  const double side = std::max({std::abs(x), std::abs(y), std::abs(z)});
  for (int i = 0; i < 3; ++i) {
    const VekMathPoint& p = corners[i];
    if (std::abs(z) == side)
      places[i] = {z < 0 ? -p.GetX() : p.GetX(), p.GetY()};
    else if (std::abs(x) == side)
      places[i] = {x < 0 ? -p.GetY() : p.GetY(), p.GetZ()};
    else
      places[i] = {y < 0 ? p.GetX() : -p.GetX(), p.GetZ()};
  }
}

// The arc's length, not its angle: the image is as wide on any radius.
void LayAround(const VekMathPoint corners[3], VekTexturePlace places[3]) {
  double first = 0;
  for (int i = 0; i < 3; ++i) {
    double angle = std::atan2(corners[i].GetY(), corners[i].GetX());
    if (i == 0) first = angle;
    angle -= 2 * VekPI * std::round((angle - first) / (2 * VekPI));  // a triangle never reaches far around
    places[i] = {angle * std::hypot(corners[i].GetX(), corners[i].GetY()), corners[i].GetZ()};
  }
}

}  // namespace

void VekLayImage(const VekMaterialApplication& application, const VekMathPoint corners[3],
                 VekTexturePlace places[3]) {
  const VekMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
  const bool isEnd = std::abs(normal.GetZ()) > std::hypot(normal.GetX(), normal.GetY());
  if (application.projection == VekMaterialApplication::kAlongZ)
    LayFromSide({0, 0, 1}, corners, places);
  else if (application.projection == VekMaterialApplication::kAroundZ && !isEnd)
    LayAround(corners, places);
  else
    LayFromSide(normal, corners, places);
  for (int i = 0; i < 3; ++i) {
    places[i].u /= application.width;
    places[i].v /= application.height;
  }
}

// ---- Sizes ----

static VekTexture::Tones Mix(const VekTexture::Tones& a, const VekTexture::Tones& b, float share) {
  return {a.red + (b.red - a.red) * share, a.green + (b.green - a.green) * share,
          a.blue + (b.blue - a.blue) * share};
}

VekTexture::VekTexture(const VekPixelImage& image) {
  const VekHandle<VekPixelImage> colored = new VekPixelImage(image);
  colored->ChangeFormat(VekPixelImage::kRGB);
  Size whole{image.GetWidth(), image.GetHeight(), {}};
  whole.pixels.reserve(std::size_t(whole.width) * whole.height);
  const unsigned char* pixel = colored->GetPixels();
  for (std::size_t left = std::size_t(whole.width) * whole.height; left > 0; --left, pixel += 3)
    whole.pixels.push_back({float(pixel[0]), float(pixel[1]), float(pixel[2])});
  sizes_.push_back(std::move(whole));
  while (sizes_.back().width > 1 || sizes_.back().height > 1) sizes_.push_back(Halve(sizes_.back()));
}

VekTexture::Size VekTexture::Halve(const Size& larger) {
  Size half{std::max(larger.width / 2, 1), std::max(larger.height / 2, 1), {}};
  auto at = [&](int x, int y) {
    return larger
        .pixels[std::size_t(std::min(y, larger.height - 1)) * larger.width + std::min(x, larger.width - 1)];
  };
  for (int y = 0; y < half.height; ++y)
    for (int x = 0; x < half.width; ++x)
      half.pixels.push_back(Mix(Mix(at(2 * x, 2 * y), at(2 * x + 1, 2 * y), 0.5f),
                                Mix(at(2 * x, 2 * y + 1), at(2 * x + 1, 2 * y + 1), 0.5f), 0.5f));
  return half;
}

int VekTexture::ChooseSize(const VekTexturePlace& alongRow, const VekTexturePlace& alongColumn) const {
  const Size& whole = sizes_.front();
  const double step = std::max(std::hypot(alongRow.u * whole.width, alongRow.v * whole.height),
                               std::hypot(alongColumn.u * whole.width, alongColumn.v * whole.height));
  if (!(step > 1)) return 0;
  return static_cast<int>(std::min<double>(std::round(std::log2(step)), sizes_.size() - 1.0));
}

VekTexture::Tones VekTexture::GetTones(const VekTexturePlace& place, int size) const {
  const Size& image = sizes_[size];
  // Between the middles of four pixels.
  auto find = [](double part, int count, int& first, int& second) {
    const double at = (part - std::floor(part)) * count - 0.5, below = std::floor(at);
    first = (static_cast<int>(below) + count) % count;
    second = (first + 1) % count;
    return static_cast<float>(at - below);
  };
  int left = 0, right = 0, low = 0, high = 0;
  const float x = find(place.u, image.width, left, right), y = find(place.v, image.height, low, high);
  const Tones *below = &image.pixels[std::size_t(low) * image.width],
              *above = &image.pixels[std::size_t(high) * image.width];
  return Mix(Mix(below[left], below[right], x), Mix(above[left], above[right], x), y);
}
