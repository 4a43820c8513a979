#include "mapping/sheet_copies.h"

#include <cmath>

#include "mapping/raster_items.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/representations.h"

namespace {

class SheetCopier {
 public:
  explicit SheetCopier(VekBaseUnknown* view) : convertor_(view) {}

  // Null for a kind that is not copied.
  VekGraphicPrimitive_var Copy(VekGraphicPrimitive& primitive) const {
    const float* xy = nullptr;
    int count = 0;
    float center[2];
    if (auto* marker = dynamic_cast<Vek2DMarkerGP*>(&primitive)) {
      marker->GetPoints(xy, count);
      return new Vek2DMarkerGP(OnSheet(xy, count).data(), count, marker->GetSymbolType());
    }
    if (auto* line = dynamic_cast<Vek2DLineGP*>(&primitive)) {
      line->GetPoints(xy, count);
      return new Vek2DLineGP(OnSheet(xy, count).data(), count, 1, line->GetLineKind());
    }
    if (auto* arc = dynamic_cast<Vek2DArcCircleGP*>(&primitive)) {
      arc->GetCenter(center);
      return new Vek2DArcCircleGP(OnSheet(center, 1).data(), arc->GetRadius() * scale_,
                                  arc->GetStartAngle() + angle_, arc->GetEndAngle() + angle_,
                                  arc->GetFirstInteger());
    }
    if (auto* arc = dynamic_cast<Vek2DArcEllipseGP*>(&primitive)) {
      arc->GetCenter(center);
      return new Vek2DArcEllipseGP(OnSheet(center, 1).data(), arc->GetFirstRadius() * scale_,
                                   arc->GetSecondRadius() * scale_, arc->GetStartAngle(), arc->GetEndAngle(),
                                   arc->GetAxisAngle() + angle_);
    }
    return nullptr;
  }

 private:
  std::vector<float> OnSheet(const float* xy, int count) const {
    std::vector<float> points(xy, xy + 2 * count);
    for (int i = 0; i < 2 * count; i += 2) {
      double x = xy[i], y = xy[i + 1];
      convertor_.ViewToSheet(x, y, x, y);
      points[i] = static_cast<float>(x);
      points[i + 1] = static_cast<float>(y);
    }
    return points;
  }
  // How the view's first axis lies on the sheet.
  VekMathVector2D Axis() const {
    const float ends[] = {0, 0, 1, 0};
    std::vector<float> axis = OnSheet(ends, 2);
    return {axis[2] - axis[0], axis[3] - axis[1]};
  }

  VekDftGenCoordConvertor convertor_;
  float scale_ = static_cast<float>(Axis().Norm());
  float angle_ = static_cast<float>(std::atan2(Axis().GetY(), Axis().GetX()));
};

}  // namespace

bool CopyToSheet(const VekIHlrView_var& view, VekGenItemMappingElt2& element, Vek2DCustomRep& rep) {
  const VekRasterSource source(element);
  if (SUCCEEDED(element.IsDeleted()) || !source.IsKnown()) return false;
  const SheetCopier copier(VekISpecObject_var(view)->GetFather());
  bool copied = false;
  for (const VekIDftHRVStabilizer_var& stabilizer : VekRasterSource::StabilizersOf(view)) {
    if (!source.IsShownBy(stabilizer, true)) continue;
    int count = 0;
    stabilizer->GetNbPrimitives(&count);
    for (int i = count - 1; i >= 0; --i) {
      VekGraphicPrimitive* primitive = stabilizer->GetPrimitive(i);
      const VekGraphicPrimitive_var copy =
          primitive && source.Matches(*primitive) ? copier.Copy(*primitive) : VekGraphicPrimitive_var();
      if (!copy) continue;
      VekGraphicAttributeSet attributes;
      stabilizer->GetPrimitiveAttributes(i, &attributes);
      rep.AddGP(copy, attributes);
      copied = true;
    }
    break;
  }
  return copied;
}
