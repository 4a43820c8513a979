#include "platform/drafting/element_shapes.h"

#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/images/images.h"
#include "platform/visualisation/print.h"

VEK_EXTENSION(VekExtElementVisu, VekDataExtension)

// ---- Pictures ----

class VekPictureShape : public VekExtFeatureVisu {
  VEK_COMPONENT(VekPictureShape, VekExtFeatureVisu)
 public:
  VekRep* BuildRep() override {
    VekIDrwPicture_var picture = GetImpl(0);
    VekPixelImage_var image;
    double x = 0, y = 0, width = 0, height = 0;
    if (!picture || FAILED(picture->GetPixelImage(image.Receive())) || !image->GetWidth() ||
        FAILED(picture->GetPosition(x, y)) || FAILED(picture->GetSize(width, height)))
      return nullptr;
    return VekShowImage(image, x, y, width, height);
  }
};
VEK_EXTENSION(VekPictureShape, VekDataExtension, "DrwPicture")
VEK_ANSWERS(VekPictureShape, VekI2DGeoVisu)

// ---- Kinds of lines ----

class VekEDrawnObject : public VekIDrawnObject {
  VEK_COMPONENT(VekEDrawnObject)
 public:
  VekDrawnKind GetDrawnKind() override {
    if (VekIDrawItem_var item = GetImpl(0)) return KindOfItem(*item);
    for (const auto& [name, kind] : kKinds)
      if (VekBaseUnknown* face = QueryInterface(name)) {
        face->Release();
        return kind;
      }
    return VekDrawnKind::Unknown;
  }
  bool AreThinLinesSmooth() override { return VekIDftHRVStabilizer_var(GetImpl(0)); }

 private:
  static VekDrawnKind KindOfItem(VekIDrawItem& item) {
    char mode = item.GetShowMode();
    if (VekDrwIsHiddenLine(mode)) return VekDrawnKind::Hidden;
    return mode == VekDrwNotDrawn || item.IsFromFillet() ? VekDrawnKind::Smooth : VekDrawnKind::Visible;
  }
  // The first one that an object answers: threads are center lines too.
  static constexpr struct {
    const char* interfaceName;
    VekDrawnKind kind;
  } kKinds[] = {
      {"VekIDrawShape", VekDrawnKind::Hatch},    {"VekIDrwThread", VekDrawnKind::Thread},
      {"VekIDrwAxisLine", VekDrawnKind::Axis},   {"VekIDrwCenterLine", VekDrawnKind::Axis},
      {"VekIDrwAreaFill", VekDrawnKind::Hatch},  {"VekIDrwDimDimension", VekDrawnKind::Dimension},
      {"VekIDrwCallout", VekDrawnKind::Callout}, {"VekIDrwMarkupArrow", VekDrawnKind::Callout},
      {"VekIDrwText", VekDrawnKind::Text},       {"VekIDrwSimpleText", VekDrawnKind::Text},
      {"VekIDrwPicture", VekDrawnKind::Picture},
  };
};
VEK_EXTENSION(VekEDrawnObject, VekCodeExtension, "VekFeature")
VEK_ANSWERS(VekEDrawnObject, VekIDrawnObject)
