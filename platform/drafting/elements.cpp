// What views hold besides lines: pictures, and what they tell their elements.
#include "platform/drafting/elements.h"

#include <cmath>

#include "platform/drafting/annotation_context.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/images/images.h"
#include "platform/math/transformations.h"
#include "platform/sketch/point_motion.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/events.h"

// ---- Pictures ----

namespace {

constexpr char kPicture[] = "DrwPicture";
constexpr char kPictureFrame[] = "Frame";  // position, then width and height
constexpr char kPixels[] = "Pixels";
constexpr int kMostPixelsOfRun = 255;

void PutNumber(VekOctets& out, int number) {
  for (int shift = 0; shift < 32; shift += 8) out.push_back(static_cast<std::uint8_t>(number >> shift));
}
int GetNumber(const VekOctets& in, std::size_t at) {
  int number = 0;
  for (int i = 0; i < 4; ++i) number |= in[at + i] << 8 * i;
  return number;
}

// Size and format, then runs of equal pixels: drawn views are mostly paper.
VekOctets Pack(const VekPixelImage& image) {
  VekOctets out;
  for (int number : {image.GetWidth(), image.GetHeight(), image.GetFormat()}) PutNumber(out, number);
  int size = VekPixelImage::GetBytesPerPixel(image.GetFormat());
  const unsigned char *pixel = image.GetPixels(),
                      *end = pixel + static_cast<std::size_t>(image.GetWidth()) * image.GetHeight() * size;
  while (size && pixel < end) {
    int run = 1;
    while (run < kMostPixelsOfRun && pixel + run * size < end &&
           std::equal(pixel, pixel + size, pixel + run * size))
      ++run;
    out.push_back(static_cast<std::uint8_t>(run));
    out.insert(out.end(), pixel, pixel + size);
    pixel += run * size;
  }
  return out;
}

// Null for octets that are no picture.
VekPixelImage_var Unpack(const VekOctets& in) {
  constexpr std::size_t kHeader = 12;
  if (in.size() < kHeader) return nullptr;
  int width = GetNumber(in, 0), height = GetNumber(in, 4), format = GetNumber(in, 8);
  std::size_t size = VekPixelImage::GetBytesPerPixel(format), pixels = 0;
  if (!size || width <= 0 || height <= 0) return nullptr;
  // Counted first, so that a damaged header reserves no memory.
  for (std::size_t at = kHeader; at + size < in.size(); at += 1 + size) pixels += in[at];
  if (pixels != static_cast<std::size_t>(width) * height) return nullptr;
  VekPixelImage_var image = new VekPixelImage(width, height, format);
  if (image->GetFormat() != format) return nullptr;
  unsigned char* out = image->GetPixels();
  for (std::size_t at = kHeader; at + size < in.size(); at += 1 + size)
    for (int i = 0; i < in[at]; ++i, out += size) std::copy_n(&in[at + 1], size, out);
  return image;
}

// A damaged drawing may hold any numbers: those that no picture has would spoil the extent of its view.
bool IsFrame(const VekRawColldouble& frame) {
  constexpr double kFarthest = 1e9;
  for (int i = 1; i <= frame.Size(); ++i)
    if (!(std::abs(frame[i]) < kFarthest)) return false;
  return frame.Size() == 4 && frame[3] > 0 && frame[4] > 0;
}

}  // namespace

VEK_FEATURE_TYPES(pictures, {.name = kPicture,
                             .attributes = {{.name = kPictureFrame, .kind = VekRealAttribute, .list = true},
                                            {.name = kPixels, .kind = VekExternalAttribute}}})

class VekEDrwPicture : public VekIDrwPicture, public VekIMove2D, public VekIMovePoints2D {
  VEK_COMPONENT(VekEDrwPicture)
 public:
  HRESULT Move(const VekMathTransformation2D& transformation) override {
    return MovePoints([&](const VekMathPoint2D& point) { return transformation * point; });
  }
  // With its middle: it stays upright.
  HRESULT MovePoints(const VekPointMotion& move) override {
    double x = 0, y = 0, width = 0, height = 0;
    if (FAILED(GetPosition(x, y)) || FAILED(GetSize(width, height))) return E_FAIL;
    const VekMathPoint2D middle(x + width / 2, y + height / 2);
    const VekMathVector2D way = move(middle) - middle;
    return SetPosition(x + way.GetX(), y + way.GetY());
  }
  HRESULT GetPosition(double& x, double& y) override { return Read(1, x, y); }
  HRESULT SetPosition(double x, double y) override { return Write(1, x, y); }
  HRESULT GetSize(double& width, double& height) override { return Read(3, width, height); }
  HRESULT SetSize(double width, double height) override {
    return width > 0 && height > 0 ? Write(3, width, height) : E_INVALIDARG;
  }
  HRESULT GetPixelImage(VekPixelImage** image) override {
    VekPixelImage_var found = Unpack(VekISpecObject_var(GetImpl(0))->GetAttribute(kPixels)->GetOctets());
    return found ? found.GiveTo(image) : E_FAIL;
  }

 private:
  HRESULT Read(int position, double& a, double& b) {
    VekRawColldouble frame = VekFields(GetImpl(0)).GetDoubles(kPictureFrame);
    if (!IsFrame(frame)) return E_FAIL;
    a = frame[position];
    b = frame[position + 1];
    return S_OK;
  }
  HRESULT Write(int position, double a, double b) {
    VekRawColldouble frame = VekFields(GetImpl(0)).GetDoubles(kPictureFrame);
    if (frame.Size() < 4) return E_FAIL;
    frame[position] = a;
    frame[position + 1] = b;
    HRESULT rc = VekFields(GetImpl(0)).SetDoubles(kPictureFrame, frame);
    VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
    return rc;
  }
};
VEK_EXTENSION(VekEDrwPicture, VekCodeExtension, kPicture)
VEK_ANSWERS(VekEDrwPicture, VekIDrwPicture)
VEK_ANSWERS(VekEDrwPicture, VekIMove2D)
VEK_ANSWERS(VekEDrwPicture, VekIMovePoints2D)

class VekEDrwPictureFactory : public VekIDrwPictureFactory {
  VEK_COMPONENT(VekEDrwPictureFactory)
 public:
  // One pixel a millimetre, until a size is set.
  VekIDrwPicture_var CreatePicture(VekPixelImage* image, double x, double y) override {
    VekISpecObject_var view = GetImpl(0), picture;
    if (!image || !image->GetWidth()) return nullptr;
    if (FAILED(VekOsmSUHandler(kPicture).Instanciate(picture, view->GetFeatContainer()))) return nullptr;
    VekFields(view).AddFeature("PictureList", picture);
    picture->GetAttribute(kPixels)->SetOctets(Pack(*image));
    VekFields(picture).SetDoubles(kPictureFrame,
                                  {x, y, double(image->GetWidth()), double(image->GetHeight())});
    return picture;
  }
};
VEK_EXTENSION(VekEDrwPictureFactory, VekCodeExtension, "View")
VEK_ANSWERS(VekEDrwPictureFactory, VekIDrwPictureFactory)

// ---- How a view lies on its sheet, for annotations ----

class VekEViewPresentation : public VekIAnnEltInContext, public VekIAnn2DPresentationContext {
  VEK_COMPONENT(VekEViewPresentation)
 public:
  HRESULT Get2DPresentationContext(VekIAnn2DPresentationContext** context) override {
    return View() ? VekIAnn2DPresentationContext_var(this).GiveTo(context) : E_FAIL;
  }
  HRESULT Reserved1() override { return E_NOTIMPL; }
  HRESULT GetScale(double& scale, double& second) override {
    VekIDftView_var view = View();
    HRESULT rc = view ? view->GetScale(scale) : E_FAIL;
    second = scale;
    return rc;
  }
  HRESULT GetAngle(double& radians) override {
    VekIDftView_var view = View();
    return view ? view->GetAngle(radians) : E_FAIL;
  }

 private:
  VekIDftView_var View() {
    VekISpecObject_var feature = GetImpl(0);
    VekIDftView_var self = feature;
    return self ? self : VekIDftView_var(feature->GetFather());
  }
};
VEK_EXTENSION(VekEViewPresentation, VekCodeExtension, "View", "HlrViewFeat")
VEK_ANSWERS(VekEViewPresentation, VekIAnnEltInContext)
VEK_ANSWERS(VekEViewPresentation, VekIAnn2DPresentationContext)
