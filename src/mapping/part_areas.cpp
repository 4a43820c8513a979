#include "mapping/part_areas.h"

#include "mapping/line_piece.h"

using vek::hlr::Box;

static Box IndexBoxOf(const std::vector<VekMathPoint2D>& points) {
  Box box;
  for (const VekMathPoint2D& point : points) box.Add(vek::hlr::Vec{point.GetX(), point.GetY(), 0});
  return box;
}

std::vector<const VekPartAreas::Area*> VekPartAreas::FindNear(const VekMathBox2D& box) {
  if (!areaTree_) {
    std::vector<Box> boxes;
    for (const Area& area : areas_) boxes.push_back(IndexBoxOf(area.contours.front()));
    areaTree_.emplace(boxes);
  }
  std::vector<const Area*> near;
  const Box wanted = IndexBoxOf({box.GetLow(), box.GetHigh()});
  areaTree_->Search([&](const Box& other) { return other.Meets(wanted); },
                    [&](int i) {
                      if (!areas_[i].shape->IsNull()) near.push_back(&areas_[i]);
                      return false;
                    });
  return near;
}

void VekPartAreas::SetLines(const VekListValVekIDrawItem_var& lines) {
  std::vector<Box> boxes;
  for (const VekIDrawItem_var& line : lines)
    if (const Polyline points = VekReadLine(*line); points.CountSegments()) {
      lines_.push_back({line, points});
      boxes.push_back(IndexBoxOf(points.GetPoints()));
    }
  lineTree_.emplace(boxes);
}

static bool RunsThrough(const Polyline& line, const std::vector<VekMathPoint2D>& points, double near) {
  for (int i = 0; i < line.CountSegments(); ++i) {
    const Polyline::Segment segment = line.GetSegment(i);
    for (const VekMathPoint2D& point : points)
      if (segment.FindNearest(point).DistanceTo(point) < near) return true;
  }
  return false;
}

VekListPtrVekFace VekPartAreas::FindFacesAround(const std::vector<VekMathPoint2D>& outline,
                                                VekBody_var& body) const {
  constexpr int kPoints = 32, kEnough = 8;
  constexpr double kNear = 0.002;  // of the outline's length
  const Polyline border(outline, Polyline::kClosed);
  const double near = kNear * border.GetLength();
  std::vector<VekMathPoint2D> points;
  for (int i = 0; i < kPoints && border.CountSegments(); ++i)
    points.push_back(border.GetPoint(border.GetLength() * (i + 0.5) / kPoints));
  VekListPtrVekFace faces;
  auto addFacesOf = [&](int i) {
    const Line& line = lines_[i];
    if (line.item->IsNull() || !RunsThrough(line.points, points, near)) return false;
    const VekBody_var own = line.item->GetBody(1, 1);
    if (!body) body = own;
    if (own == body)
      for (VekFace* face : line.item->GetProvFaces(1, 1))
        if (!faces.Locate(face)) faces.Append(face);
    return faces.Size() >= kEnough;
  };
  const Box around = IndexBoxOf(outline).Grown(near);
  lineTree_->Search([&](const Box& box) { return box.Meets(around); }, addFacesOf);
  return faces;
}
