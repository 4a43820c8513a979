#include "mapping/area_place.h"

#include <algorithm>
#include <cmath>

static VekMathBox2D BoxOf(const std::vector<VekMathPoint2D>& points, double margin = 0) {
  VekMathBox2D box;
  for (const VekMathPoint2D& point : points) box.AddPoint(point);
  box.Inflate(margin);
  return box;
}

// The middle of each stretch within the area, along lines that cross it both ways. Even a thin wall has some.
static std::vector<VekMathPoint2D> SpreadPoints(const Contours& area, const VekLineFrame& frame) {
  constexpr int kLines = 5;
  const VekMathBox2D box = BoxOf(area.front());
  std::vector<VekMathPoint2D> spread;
  for (bool isUpright : {false, true}) {
    auto across = [&](const VekMathPoint2D& point) { return isUpright ? point.GetX() : point.GetY(); };
    auto along = [&](const VekMathPoint2D& point) { return isUpright ? point.GetY() : point.GetX(); };
    const double low = isUpright ? box.GetXMin() : box.GetYMin();
    const double high = isUpright ? box.GetXMax() : box.GetYMax();
    for (int i = 0; i < kLines; ++i) {
      const double level = low + (high - low) * (i + 0.5) / kLines;
      std::vector<double> crossings;
      for (const std::vector<VekMathPoint2D>& contour : area)
        for (std::size_t k = 0; k < contour.size(); ++k) {
          const VekMathPoint2D &from = contour[k], &to = contour[(k + 1) % contour.size()];
          if ((across(from) < level) == (across(to) < level)) continue;
          const double share = (level - across(from)) / (across(to) - across(from));
          crossings.push_back(along(from) + share * (along(to) - along(from)));
        }
      std::sort(crossings.begin(), crossings.end());
      for (std::size_t k = 1; k < crossings.size(); k += 2) {
        const double middle = (crossings[k - 1] + crossings[k]) / 2;
        spread.push_back(
            frame.Locate(isUpright ? VekMathPoint2D(level, middle) : VekMathPoint2D(middle, level)));
      }
    }
  }
  return spread;
}

static double DistanceTo(const std::vector<VekMathPoint2D>& points, const VekMathPoint2D& point) {
  double least = HUGE_VAL;
  for (const VekMathPoint2D& other : points) least = std::min(least, other.DistanceTo(point));
  return least;
}

// Beside it, new areas may have come.
double VekAreaPlace::GetReach(const Points& points) {
  constexpr double kFar = 0.25;
  const VekMathBox2D box = BoxOf(points);
  return box.IsEmpty() ? 0 : kFar * (box.GetHigh() - box.GetLow()).Norm();
}

VekMathBox2D VekAreaPlace::GetSurroundings(const VekLineFrame& frame) const {
  const VekMathBox2D box = BoxOf(own_, GetReach(own_));
  return {frame.GetPlaceInView(box.GetLow()), frame.GetPlaceInView(box.GetHigh())};
}
VekMathBox2D VekAreaPlace::GetSurroundings(const Contours& area) {
  return BoxOf(area.front(), 2 * GetReach(area.front()));
}

// What lies farther away than twice the reach can take nothing from it.
VekAreaPlace::VekAreaPlace(const Contours& own, const std::vector<Contours>& others,
                           const VekLineFrame& frame)
    : own_(SpreadPoints(own, frame)) {
  const double reach = GetReach(own_);
  for (const Contours& other : others)
    for (const VekMathPoint2D& point : SpreadPoints(other, frame))
      if (DistanceTo(own_, point) < 2 * reach) others_.push_back(point);
}

// The number of its own points comes first.
std::optional<VekAreaPlace> VekAreaPlace::Read(const VekRawColldouble& kept) {
  const int points = kept.Size() / 2;
  if (kept.Size() % 2 == 0 || !(kept[1] >= 1 && kept[1] <= points)) return std::nullopt;
  VekAreaPlace place;
  for (int i = 0; i < points; ++i)
    (i < kept[1] ? place.own_ : place.others_).emplace_back(kept[2 * i + 2], kept[2 * i + 3]);
  return place;
}
VekRawColldouble VekAreaPlace::Write() const {
  VekRawColldouble numbers;
  numbers.Append(static_cast<double>(own_.size()));
  for (const Points* points : {&own_, &others_})
    for (const VekMathPoint2D& point : *points) {
      numbers.Append(point.GetX());
      numbers.Append(point.GetY());
    }
  return numbers;
}

bool VekAreaPlace::IsContinuedBy(const Contours& area, const VekLineFrame& frame) const {
  const Points points = SpreadPoints(area, frame);
  const double reach = GetReach(own_);
  const auto nearest = std::count_if(points.begin(), points.end(), [&](const VekMathPoint2D& point) {
    const double distance = DistanceTo(own_, point);
    return distance < reach && distance < DistanceTo(others_, point);
  });
  return 2 * nearest > static_cast<int>(points.size());
}
