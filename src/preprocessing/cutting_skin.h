// The shape of a section cut: a piece of a plane. Of a body it leaves the face that lies in it.
#pragma once

#include "preprocessing/cutting_tool.h"

class CuttingSkin : public CuttingShape {
 public:
  // Through both points, and along the direction as far as the bodies reach. `face`: what is said of it.
  CuttingSkin(const VekMathPoint& start, const VekMathPoint& end, const VekMathDirection& direction,
              const VekDrwFacStruct& face)
      : start_(start), end_(end), direction_(direction), face_(face) {}

  Meeting Meet(const VekMathBox& body, const VekMathTransformation& toView) const override;
  std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                    const VekMathTransformation& toView) const override;

 private:
  VekMathPoint start_, end_;
  VekMathDirection direction_;
  VekDrwFacStruct face_;
};
