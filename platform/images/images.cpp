#include "platform/images/images.h"

#include <algorithm>
#include <cmath>

VEK_EXTENSION(VekPixelImage, VekStandalone)

int VekPixelImage::GetBytesPerPixel(int format) {
  switch (format) {
    case kGrey:
    case kBlackAndWhite:
      return 1;
    case kRGB:
      return 3;
    case kRGBA:
      return 4;
    default:
      return 0;
  }
}

VekPixelImage::VekPixelImage(int width, int height, int format)
    : width_(width), height_(height), format_(format) {
  constexpr double kMostBytes = 4.0e9;
  double bytes = double(width) * height * GetBytesPerPixel(format);
  if (width > 0 && height > 0 && bytes > 0 && bytes < kMostBytes) {
    pixels_.resize(static_cast<std::size_t>(bytes));
  } else {
    width_ = height_ = 0;
    format_ = kNotCreated;
  }
}

// ---- Formats ----

namespace {
struct Color {
  unsigned char red, green, blue, opacity;
};
}  // namespace

static Color ReadPixel(const unsigned char* pixel, int format) {
  switch (format) {
    case VekPixelImage::kRGB:
      return {pixel[0], pixel[1], pixel[2], 255};
    case VekPixelImage::kRGBA:
      return {pixel[0], pixel[1], pixel[2], pixel[3]};
    default:
      return {pixel[0], pixel[0], pixel[0], 255};
  }
}

static void WritePixel(const Color& color, int format, unsigned char* pixel) {
  int grey = (299 * color.red + 587 * color.green + 114 * color.blue + 500) / 1000;
  switch (format) {
    case VekPixelImage::kRGBA:
      pixel[3] = color.opacity;
      [[fallthrough]];
    case VekPixelImage::kRGB:
      pixel[0] = color.red;
      pixel[1] = color.green;
      pixel[2] = color.blue;
      break;
    case VekPixelImage::kBlackAndWhite:
      pixel[0] = grey < 128 ? 0 : 255;
      break;
    default:
      pixel[0] = static_cast<unsigned char>(grey);
  }
}

void VekPixelImage::ChangeFormat(int format) {
  int oldSize = GetBytesPerPixel(format_), newSize = GetBytesPerPixel(format);
  if (format == format_ || !oldSize || !newSize) return;
  std::vector<unsigned char> pixels(pixels_.size() / oldSize * newSize);
  for (std::size_t i = 0; i < pixels_.size() / oldSize; ++i)
    WritePixel(ReadPixel(&pixels_[i * oldSize], format_), format, &pixels[i * newSize]);
  pixels_ = std::move(pixels);
  format_ = format;
}

// ---- Parts of images ----

void VekPixelImage::InsertPixelImage(VekPixelImage* image, int column, int row, int) {
  if (!image || image->format_ == kNotCreated || format_ == kNotCreated) return;
  VekPixelImage_var source = image;
  if (image->format_ != format_) {
    source = new VekPixelImage(*image);
    source->ChangeFormat(format_);
  }
  // Wide numbers: a place far outside must not wrap around into the image.
  const long long size = GetBytesPerPixel(format_), left = column, low = row;
  long long first = std::max(0LL, -left), last = std::min<long long>(image->width_, width_ - left);
  long long firstRow = std::max(0LL, -low), lastRow = std::min<long long>(image->height_, height_ - low);
  if (first >= last) return;
  for (long long y = firstRow; y < lastRow; ++y)
    std::copy_n(&source->pixels_[(y * image->width_ + first) * size], (last - first) * size,
                &pixels_[((y + low) * width_ + left + first) * size]);
}

VekPixelImage* VekPixelImage::CreateSubImage(int column, int row, int width, int height) const {
  int left = std::max(column - 1, 0), low = std::max(row - 1, 0);
  width = std::min<long long>(width_, column - 1LL + width) - left;
  height = std::min<long long>(height_, row - 1LL + height) - low;
  auto* part = new VekPixelImage(width, height, format_);
  std::size_t size = GetBytesPerPixel(format_);
  for (int y = 0; y < part->height_; ++y)
    std::copy_n(&pixels_[((std::size_t(y) + low) * width_ + left) * size], part->width_ * size,
                &part->pixels_[std::size_t(y) * part->width_ * size]);
  return part;
}

// ---- Drawing ----

static Color Unpack(unsigned color) {
  auto byte = [&](int bit) { return static_cast<unsigned char>(color >> bit); };
  return {byte(16), byte(8), byte(0), byte(24)};
}

static bool CanDraw(const VekPixelImage* image) {
  return image && image->GetFormat() == VekPixelImage::kRGBA;
}

// Pixels whose middle lies in [from, to).
static void FillRow(VekPixelImage& image, int row, double from, double to, const Color& color) {
  double width = image.GetWidth();
  int first = static_cast<int>(std::clamp(std::ceil(from), 0.0, width));
  int last = static_cast<int>(std::clamp(std::ceil(to), 0.0, width));
  for (int x = first; x < last; ++x)
    WritePixel(color, image.GetFormat(), image.GetPixels() + 4 * (std::size_t(row) * image.GetWidth() + x));
}

void VekMMIHelperRGBA::Clear(unsigned color) {
  if (!CanDraw(image_)) return;
  for (int row = 0; row < image_->GetHeight(); ++row)
    FillRow(*image_, row, 0, image_->GetWidth(), Unpack(color));
}

void VekMMIHelperRGBA::FillPolygon(const int* x, const int* y, int count, unsigned color) {
  if (!CanDraw(image_)) return;
  std::vector<double> crossings;
  for (int row = 0; row < image_->GetHeight(); ++row) {
    crossings.clear();
    for (int i = 0; i < count; ++i) {
      int j = (i + 1) % count;
      if ((y[i] <= row) != (y[j] <= row))
        crossings.push_back(x[i] + (double(x[j]) - x[i]) * (double(row) - y[i]) / (double(y[j]) - y[i]));
    }
    std::sort(crossings.begin(), crossings.end());
    for (std::size_t i = 0; i + 1 < crossings.size(); i += 2)
      FillRow(*image_, row, crossings[i], crossings[i + 1], Unpack(color));
  }
}

void VekMMIHelperRGBA::FillDisc(int x, int y, int radius, unsigned color) {
  if (!CanDraw(image_)) return;
  for (int row = 0; row < image_->GetHeight(); ++row) {
    double height = double(row) - y, square = double(radius) * radius - height * height;
    if (square >= 0)
      FillRow(*image_, row, x - std::sqrt(square), x + std::sqrt(square) + 1e-9, Unpack(color));
  }
}

void VekMMIHelperRGBA::Blend(VekPixelImage* mask, int x, int y) {
  if (!CanDraw(image_) || !CanDraw(mask)) return;
  for (int row = std::max(y, 0); row < image_->GetHeight(); ++row)
    for (int column = std::max(x, 0); column < image_->GetWidth(); ++column) {
      if (row - y >= mask->GetHeight() || column - x >= mask->GetWidth()) continue;
      unsigned char* pixel = image_->GetPixels() + 4 * (std::size_t(row) * image_->GetWidth() + column);
      int opacity = mask->GetPixels()[4 * (std::size_t(row - y) * mask->GetWidth() + column - x) + 3];
      for (int i = 0; i < 3; ++i)
        pixel[i] = static_cast<unsigned char>((pixel[i] * opacity + 255 * (255 - opacity)) / 255);
      pixel[3] = static_cast<unsigned char>(pixel[3] * opacity / 255);
    }
}
