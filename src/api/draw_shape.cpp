// Generated areas as plain numbers, for programs.
#include "platform/drafting/generated_items.h"
#include "platform/drafting/patterns.h"

// Both methods ask the object's own VekIDrawShape on every call, so nothing is kept between calls.
class VekEDrwGenDrawShape : public VekIDrwGenDrawShape {
  VEK_COMPONENT(VekEDrwGenDrawShape)
 public:
  HRESULT GetShapeContours(int* count, VekRawCollint& pointCounts, VekRawCollPV& points) override;
  HRESULT GetShapePattern(VekIDftPattern** pattern) override;
};
VEK_EXTENSION(VekEDrwGenDrawShape, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEDrwGenDrawShape, VekIDrwGenDrawShape)

HRESULT VekEDrwGenDrawShape::GetShapeContours(int* count, VekRawCollint& pointCounts, VekRawCollPV& points) {
  VekIDrawShape_var shape = GetImpl(0);
  const int* counts = nullptr;
  const double* xy = nullptr;
  if (!count) return E_INVALIDARG;
  *count = 0;
  if (!shape) return E_FAIL;
  // The coordinates of all contours lie in one run: counts of 4 and 3 mean 14 doubles. That is why
  // xy moves on across contours and is not reset for the next one.
  shape->GetContours(*count, counts, xy);
  if (!*count || !counts) return E_FAIL;
  for (int contour = 0; contour < *count; ++contour) {
    pointCounts.Append(counts[contour]);
    // Each point is its own new double[2] that stays allocated on return, so the owner of the
    // collection has to release the pairs.
    for (int i = 0; i < counts[contour]; ++i, xy += 2) points.Append(new double[2]{xy[0], xy[1]});
  }
  return points.Size() ? S_OK : E_FAIL;
}

HRESULT VekEDrwGenDrawShape::GetShapePattern(VekIDftPattern** pattern) {
  VekIDrawShape_var shape = GetImpl(0);
  if (!pattern) return E_INVALIDARG;
  const VekIDftPattern_var found = shape ? shape->GetPattern() : VekIDrwPattern_var();
  return found ? found.GiveTo(pattern) : E_FAIL;
}
