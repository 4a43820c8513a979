// The shape of most operators: a contour that is swept along a direction.
#pragma once

#include <optional>

#include "interfaces/view_request.h"
#include "preprocessing/cutting_tool.h"
#include "preprocessing/placed_box.h"

// It runs from one limit to the other, or without them as far as the bodies reach.
class CuttingPrism : public CuttingShape {
 public:
  // What is said of the faces that a side of the contour makes, or a limit: those without anything are no cut
  // faces.
  using FaceInfo = std::optional<VekDrwFacStruct>;
  struct Limit {
    VekMathPlane plane;
    FaceInfo face;
  };

  CuttingPrism(ViewRegion contour, const VekMathDirection& direction);
  // The points lie in one plane, in a row around the contour.
  CuttingPrism(const std::vector<VekMathPoint>& contour, const VekMathDirection& direction);

  // From 0: the side that starts at this corner, or the circle.
  void SetSide(int side, const VekDrwFacStruct& face) { sides_[side] = face; }
  void SetLimits(const Limit& start, const Limit& end) { limits_ = {start, end}; }

  Meeting Meet(const VekMathBox& body, const VekMathTransformation& toView) const override;
  std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                    const VekMathTransformation& toView) const override;

 private:
  VekMathPoint GetCorner(int number) const {
    const VekMathPoint2D& corner = contour_.corners[number % contour_.corners.size()];
    return contour_.plane.Eval(corner.GetX(), corner.GetY());
  }
  VekMathPoint GetCenter() const {
    return contour_.plane.Eval(contour_.center.GetX(), contour_.center.GetY());
  }
  bool IsTouchedByCircle(const PlacedBox& body) const;
  bool Surrounds(const VekMathPoint& point) const;
  std::vector<VekGeometry*> DrawContour(VekGeoFactory& factory, const VekMathTransformation& toBody) const;

  ViewRegion contour_;
  VekMathDirection direction_;
  std::vector<FaceInfo> sides_;
  std::vector<Limit> limits_;  // both or none
};
