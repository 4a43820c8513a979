#include "mapping/line_piece.h"

#include <algorithm>

VekLineFrame::VekLineFrame(VekCell& cell, const VekMathTransformation& placement,
                           const VekMathPlane& projection) {
  VekMathBox box;
  cell.GetBoundingBox(box);
  if (box.IsEmpty()) return;
  const VekMathVector diagonal = box.GetHigh() - box.GetLow();
  double x = 0, y = 0;
  projection.Project(placement * (box.GetLow() + diagonal * 0.5), x, y);
  origin = {x, y};
  if (diagonal.Norm() > 0) size = diagonal.Norm();
}

VekLinePiece::VekLinePiece(const Polyline& line, const VekLineFrame& frame) {
  for (double share : {0.0, 0.5, 1.0}) {
    const VekMathVector2D way = line.GetPoint(share * line.GetLength()) - frame.origin;
    points_.emplace_back(way.GetX() / frame.size, way.GetY() / frame.size);
  }
}

std::optional<VekLinePiece> VekLinePiece::Read(const VekRawColldouble& kept) {
  if (kept.Size() != 6) return std::nullopt;
  return VekLinePiece(Points{{kept[1], kept[2]}, {kept[3], kept[4]}, {kept[5], kept[6]}});
}
VekRawColldouble VekLinePiece::Write() const {
  VekRawColldouble numbers;
  for (const VekMathPoint2D& point : points_) numbers.Append(point.GetX()), numbers.Append(point.GetY());
  return numbers;
}

// Of the size of the cell. Pieces may be as short as the view shows them.
bool VekLinePiece::IsSame(const VekLinePiece& other) const {
  constexpr double kSame = 1e-3;
  return Middle().DistanceTo(other.Middle()) < kSame;
}

double VekLinePiece::DistanceTo(const VekMathPoint2D& point) const {
  double least = HUGE_VAL;
  for (int i : {0, 1}) {
    const VekMathVector2D along = points_[i + 1] - points_[i];
    const double square = along.SquareNorm();
    const double share = square > 0 ? std::clamp((point - points_[i]) * along / square, 0.0, 1.0) : 0;
    least = std::min(least, point.DistanceTo(points_[i] + along * share));
  }
  return least;
}

std::vector<int> VekLinePiece::FindIn(const std::vector<VekLinePiece>& pieces) const {
  constexpr double kNear = 0.01, kFar = 0.25;
  if (pieces.size() == 1) return {0};
  for (int i = 0; i < static_cast<int>(pieces.size()); ++i)
    if (IsSame(pieces[i])) return {i};  // a short one may touch it
  std::vector<double> distances;
  for (const VekLinePiece& piece : pieces)
    distances.push_back(std::min(DistanceTo(piece.Middle()), piece.DistanceTo(Middle())));
  std::vector<int> found;
  if (distances.empty()) return found;
  const double least = *std::min_element(distances.begin(), distances.end());
  for (int i = 0; i < static_cast<int>(distances.size()); ++i)
    if (least < kFar && distances[i] < least + kNear) found.push_back(i);
  return found;
}
