// The shape of a 3D clipping: a solid of any form, taken from the model.
#pragma once

#include <array>

#include "platform/drafting/operators.h"
#include "preprocessing/cutting_tool.h"

class ClippingVolume : public CuttingShape {
 public:
  // Null, with the reason in `answer`, when the clipping gives no solid. The factory is for what is only
  // looked at.
  static std::shared_ptr<const ClippingVolume> Create(const VekIDftGen3DClipping_var& clipping,
                                                      const VekGeoFactory_var& factory, HRESULT& answer);

  Meeting Meet(const VekMathBox& body, const VekMathTransformation& toView) const override;
  std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                    const VekMathTransformation& toView) const override;

 private:
  using Triangle = std::array<VekMathPoint, 3>;
  explicit ClippingVolume(const VekIDftGen3DClipping_var& clipping) : clipping_(clipping) {}
  bool Holds(const VekMathPoint& point) const;

  VekIDftGen3DClipping_var clipping_;
  std::vector<Triangle> triangles_;  // of its surface, in the space of the view
};
