// The contours of an area, and the arrays in which the view's elements take them.
#pragma once

#include <vector>

#include "platform/drafting/generated_items.h"
#include "platform/math/basics.h"

// The outline comes first, then the holes.
using Contours = std::vector<std::vector<VekMathPoint2D>>;

struct PackedContours {
  explicit PackedContours(const Contours& contours) {
    std::size_t count = 0;
    for (const std::vector<VekMathPoint2D>& contour : contours) count += contour.size();
    coordinates.reserve(2 * count);
    for (const std::vector<VekMathPoint2D>& contour : contours) {
      pointCounts.push_back(static_cast<int>(contour.size()));
      for (const VekMathPoint2D& point : contour)
        coordinates.insert(coordinates.end(), {point.GetX(), point.GetY()});
    }
  }
  int Size() const { return static_cast<int>(pointCounts.size()); }
  std::vector<int> pointCounts;
  std::vector<double> coordinates;
};

inline Contours ReadContours(VekIDrawShape& shape) {
  int count = 0;
  const int* pointCounts = nullptr;
  const double* coordinates = nullptr;
  shape.GetContours(count, pointCounts, coordinates);
  Contours contours;
  for (int i = 0; i < count; ++i) {
    std::vector<VekMathPoint2D>& contour = contours.emplace_back();
    for (int k = 0; k < pointCounts[i]; ++k, coordinates += 2)
      contour.emplace_back(coordinates[0], coordinates[1]);
  }
  return contours;
}
inline void WriteContours(VekIDrawShape& shape, const Contours& contours) {
  const PackedContours packed(contours);
  shape.SetContours(packed.Size(), packed.pointCounts.data(), packed.coordinates.data());
}

// With the pattern of the other one, which may be in another view; hidden when that is.
VekIDrawShape_var AddAreaLike(VekIDrawShape& other, const VekIDrwHLREltFactory_var& view,
                              const Contours& contours);
