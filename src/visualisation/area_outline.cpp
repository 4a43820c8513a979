/*
 * Works out how a generated area is drawn: the pattern and colour that fill it, and the points
 * along which its edge runs. DescribeFilling takes the pattern's description from the shape and
 * repaints it if FindOwnColor finds a colour. The AreaOutline constructor starts from the shape's
 * own contour points and hands the break lines listed for the shape's box to EndAt one by one.
 * EndAt replaces counts and xy together, so a later break works on the result of the earlier ones.
 */
#include "visualisation/area_outline.h"

#include <algorithm>
#include <optional>

#include "interfaces/view_feature.h"
#include "platform/drafting/patterns.h"
#include "platform/styles/pattern_descriptions.h"
#include "visualisation/item_properties.h"
#include "visualisation/marked_break.h"

// ---- Filling ----

static std::optional<unsigned> FindOwnColor(const VekBaseUnknown_var& area, const VekIView_var& view) {
  const auto feature = VekGetGenerated<VekIHlrViewLists>(view);
  int mode = 0;
  if (!feature) return std::nullopt;
  feature->GetGenShapeOVPmode(mode);
  const VekHandle<VekEarlyGenShapeExtIVisProperties> properties = area;
  if (!properties || mode <= 0) return std::nullopt;
  VekVisPropertiesValues values;
  unsigned red, green, blue;
  // The extended type is allowed for this one read and switched off before the result is looked
  // at, so no return leaves it on.
  properties->SetExtendedTypeAllowed(true);
  const HRESULT rc = properties->GetPropertiesAtt(values, VekPropertyColor, VekGeomLines);
  properties->SetExtendedTypeAllowed(false);
  if (rc != S_OK || FAILED(values.GetColor(red, green, blue))) return std::nullopt;
  // A component above 255 counts as 0. Red ends up in the top byte and the lowest byte stays 0:
  // 255, 128, 0 gives 0xFF800000.
  auto byte = [](unsigned component) { return component > 255 ? 0 : component; };
  return byte(red) << 24 | byte(green) << 16 | byte(blue) << 8;
}

std::unique_ptr<VekPatternVisu> DescribeFilling(const VekIDrawShape_var& area, const VekIView_var& view) {
  const VekIDrwPattern_var pattern = area ? area->GetPattern() : VekIDrwPattern_var();
  std::unique_ptr<VekPatternVisu> filling(pattern ? pattern->GetDescription() : nullptr);
  if (!filling) return nullptr;
  if (const auto color = FindOwnColor(area, view)) filling->Paint(*color);
  return filling;
}

// ---- Outline ----

AreaOutline::AreaOutline(VekIDrawShape& shape, const VekIView_var& view) {
  int loops = 0;
  const int* points = nullptr;
  shape.GetContours(loops, points, xy);
  counts.assign(points, points + loops);
  for (const auto& line : ListBreakLinesAt(shape.GetBox2D(), view)) EndAt(line);
}

void AreaOutline::EndAt(const std::vector<VekMathPoint2D>& line) {
  constexpr double kNear = 0.001;
  if (line.size() < 3) return;
  const VekMathDirection2D along = line.back() - line.front();
  const VekMathVector2D aside(-along.GetY(), along.GetX());
  auto isOn = [&](const VekMathPoint2D& point) { return std::abs((point - line.front()) * aside) < kNear; };
  auto place = [&](const VekMathPoint2D& point) { return (point - line.front()) * along; };

  std::vector<double> ended;
  std::vector<int> counted;
  const double* start = xy;
  for (const int count : counts) {
    const std::size_t before = ended.size();
    for (int i = 0; i < count; ++i) {
      const double *a = start + 2 * i, *b = start + 2 * ((i + 1) % count);
      const VekMathPoint2D from(a[0], a[1]), to(b[0], b[1]);
      ended.insert(ended.end(), {a[0], a[1]});
      if (!isOn(from) || !isOn(to)) continue;
      std::vector<VekMathPoint2D> between;
      // Points are taken strictly between the corners, so no corner is added twice. With break
      // points at 0, 4, 6 and 10 and a side from 10 to 0, the 4 and 6 are kept, then turned round
      // to 6, 4.
      const auto [low, high] = std::minmax({place(from), place(to)});
      for (const VekMathPoint2D& point : line)
        if (place(point) > low && place(point) < high) between.push_back(point);
      if (place(from) > place(to)) std::reverse(between.begin(), between.end());
      for (const VekMathPoint2D& point : between) ended.insert(ended.end(), {point.GetX(), point.GetY()});
    }
    counted.push_back(static_cast<int>(ended.size() - before) / 2);
    start += 2 * count;
  }
  // After an earlier break xy points into ended_, so the new points are gathered apart and replace
  // it once the old ones have been read.
  ended_ = std::move(ended);
  counts = std::move(counted);
  xy = ended_.data();
}
