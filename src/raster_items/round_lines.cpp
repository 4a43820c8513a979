// The engine draws circles by their corners. To whoever measures them they are circles all the same.
#include <cmath>
#include <limits>

#include "platform/math/fitted_circle.h"
#include "platform/sketch/curves.h"
#include "raster_items/raster_item.h"
#include "visualisation/hrv_toolbox.h"

namespace {

using Points = std::vector<VekMathPoint2D>;
// A short arc tells little of its circle, and the corners of a polygon are no circle.
bool TurnsLikeCircle(const Points& corners) {
  constexpr double kSharpest = 0.5, kLeast = 0.5;
  double whole = 0;
  for (std::size_t i = 2; i < corners.size(); ++i) {
    const double turn = (corners[i - 1] - corners[i - 2]).GetAngleTo(corners[i] - corners[i - 1]);
    if (std::abs(turn) > kSharpest) return false;
    whole += turn;
  }
  return std::abs(whole) > kLeast;
}

std::optional<VekFittedCircle> FindCircle(VekBaseUnknown* object) {
  auto* item = dynamic_cast<VekDrwItem*>(object);
  if (!item || !item->GetGP()) return std::nullopt;
  VekGraphicAttributeSet look;
  item->GetAttribut(look);
  VekGraphicPrimitive* plain = item->GetGP();
  if (look.GetLineType() == 0) VekDrwHRVToolbox::CreateUnZigZagGP(plain, &plain);
  Points corners = ReadPolyline(VekGraphicPrimitive_var(plain)).GetPoints();
  if (!TurnsLikeCircle(corners)) return std::nullopt;
  // Where something covers the rest, an arc ends between two corners.
  if (corners.size() > 4) corners = Points(corners.begin() + 1, corners.end() - 1);
  const VekFittedCircle circle(corners);
  constexpr double kOfRadius = 1e-5, kRounding = 4 * std::numeric_limits<float>::epsilon();
  const double farthest = std::abs(circle.center.GetX()) + std::abs(circle.center.GetY()) + circle.radius;
  for (const VekMathPoint2D& corner : corners)
    if (!(std::abs(corner.DistanceTo(circle.center) - circle.radius) <
          kOfRadius * circle.radius + kRounding * farthest))
      return std::nullopt;
  return circle;
}

}  // namespace

extern "C" int VekPreCondDrwItemRound(VekBaseUnknown* item) {
  return FindCircle(item).has_value();
}

class VekDrwItemRoundExt : public IDMCircle2D {
  VEK_COMPONENT(VekDrwItemRoundExt)
 public:
  HRESULT GetCenterAndRadius(double center[2], double* radius) override {
    if (!center || !radius) return E_INVALIDARG;
    const std::optional<VekFittedCircle> circle = FindCircle(GetImpl(0));
    if (!circle) return E_FAIL;
    circle->center.GetCoord(center[0], center[1]);
    *radius = circle->radius;
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwItemRoundExt, VekCodeExtension, "VekDrwItemCurve")
VEK_ANSWERS(VekDrwItemRoundExt, IDMCircle2D)
VEK_PRECONDITION(VekDrwItemRoundExt, VekPreCondDrwItemRound)
