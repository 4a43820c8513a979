/*
 * Decides whether a placed representation lies wholly outside the rectangle that a detail shows in
 * the view plane. The constructor projects the region into that plane once; FindBeyond then
 * projects the eight corners of a measured box and compares the rectangles. Boxes are kept per
 * content in its own coordinates, so instances differ only in their placement.
 */
#include "loading/detail_extent.h"

#include "links/scanned_node.h"
#include "platform/drafting/tolerances.h"
#include "platform/part/requests.h"

DetailExtent::DetailExtent(const ViewRegion& region, const VekMathPlane& plane) : plane_(plane) {
  auto add = [&](const VekMathPoint2D& point) {
    double u = 0, v = 0;
    plane.Project(region.plane.Eval(point.GetX(), point.GetY()), u, v);
    shown_.AddPoint({u, v});
  };
  if (region.IsCircle()) add(region.center);
  for (const VekMathPoint2D& corner : region.corners) add(corner);
  // A circle has given just its center so far; center (10, 0) and radius 5 now become 5 to 15 and
  // -5 to 5, widened by the tolerance.
  shown_.Inflate(region.radius + VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance));
}

const VekMathBox& DetailExtent::Measure(const VekBaseUnknown_var& representation) {
  const VekIContainer_var content = FindContent(representation);
  // Without content the key is null and its box stays empty, which FindBeyond answers with
  // nullopt.
  const auto [known, isNew] = boxes_.try_emplace(content ? content->GetImpl(0) : nullptr);
  if (isNew && content)
    for (const VekMathBox& box : VekListBodyBoxes(content)) known->second.AddBox(box);
  return known->second;
}

std::optional<VekMathBox> DetailExtent::FindBeyond(const VekBaseUnknown_var& representation,
                                                   const VekMathTransformation& placement) {
  const VekMathBox& box = Measure(representation);
  if (box.IsEmpty()) return std::nullopt;
  VekMathBox placed;
  VekMathBox2D inView;
  for (int i = 0; i < 8; ++i) {
    const VekMathPoint corner = placement * box.GetCorner(i);
    double u = 0, v = 0;
    plane_.Project(corner, u, v);
    placed.AddPoint(corner);
    inView.AddPoint({u, v});
  }
  const bool isBeyond = inView.GetXMin() > shown_.GetXMax() || inView.GetXMax() < shown_.GetXMin() ||
                        inView.GetYMin() > shown_.GetYMax() || inView.GetYMax() < shown_.GetYMin();
  return isBeyond ? std::optional(placed) : std::nullopt;
}
