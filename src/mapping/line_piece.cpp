#include "mapping/line_piece.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/views.h"
#include "platform/sketch/curves.h"

// ---- Places on a cell ----

static Polyline ProjectEdge(VekEdge& edge, const VekMathTransformation& placement,
                            const VekMathPlane& projection) {
  const int steps = VekLine_var(edge.GetCurve()) ? 1 : 64;
  VekCrvLimits limits;
  edge.GetLimits(limits);
  std::vector<VekMathPoint2D> points;
  for (int i = 0; i <= steps; ++i) {
    const VekMathPoint point = edge.GetCurve()->EvalPoint(limits.GetParam(double(i) / steps));
    double x = 0, y = 0;
    projection.Project(placement * point, x, y);
    points.emplace_back(x, y);
  }
  return Polyline(points);
}

static VekMathBox BoxOf(VekCell& cell) {
  VekMathBox box;
  cell.GetBoundingBox(box);
  return box;
}

VekLineFrame::VekLineFrame(const VekMathBox& box, const VekMathTransformation& placement,
                           const VekMathPlane& projection) {
  if (box.IsEmpty()) return;
  const VekMathVector diagonal = box.GetHigh() - box.GetLow();
  double x = 0, y = 0;
  projection.Project(placement * (box.GetLow() + diagonal * 0.5), x, y);
  origin_ = {x, y};
  if (diagonal.Norm() > 0) size_ = diagonal.Norm();
}

VekLineFrame::VekLineFrame(VekCell& cell, const VekMathTransformation& placement,
                           const VekMathPlane& projection)
    : VekLineFrame(BoxOf(cell), placement, projection) {
  const VekEdge_var edge = &cell;
  if (!edge || !edge->GetCurve()) return;
  edge_ = ProjectEdge(*edge, placement, projection);
  VekVertex *start = nullptr, *end = nullptr;
  edge->GetVertices(start, end);
  isClosed_ = start == end;
}

// Closed edges run round a circle, so that their start is next to their end.
VekMathPoint2D VekLineFrame::Unroll(double share) const {
  if (!isClosed_) return {share, 0};
  const double turn = 2 * VekPI;
  return {std::cos(share * turn) / turn, std::sin(share * turn) / turn};
}

VekMathPoint2D VekLineFrame::Locate(const VekMathPoint2D& inView) const {
  const double length = edge_.GetLength();
  if (length <= 0) return VekMathPoint2D() + (inView - origin_) * (1 / size_);
  VekMathPoint2D foot;
  double least = HUGE_VAL, share = 0;
  for (int i = 0; i < edge_.CountSegments(); ++i) {
    const Polyline::Segment segment = edge_.GetSegment(i);
    const VekMathPoint2D nearest = segment.FindNearest(inView);
    // Of a ring that is seen from its side, both halves lie in one place.
    if (inView.DistanceTo(nearest) > least - 1e-6 * length) continue;
    least = inView.DistanceTo(nearest);
    foot = nearest;
    share = (segment.start + segment.from.DistanceTo(nearest)) / length;
  }
  return Unroll(share) + (inView - foot) * (1 / size_);  // breaks and unfolded sections move lines away
}

bool VekLineFrame::IsOnEdge(const VekMathPoint2D& inView) const {
  constexpr double kNear = 0.01;  // raster lines are drawn from triangles
  for (int i = 0; i < edge_.CountSegments(); ++i)
    if (inView.DistanceTo(edge_.GetSegment(i).FindNearest(inView)) < kNear * size_) return true;
  return false;
}
bool VekLineFrame::Touches(const Polyline& line) const {
  return line.CountSegments() && (IsOnEdge(line.GetPoint(0)) || IsOnEdge(line.GetPoint(line.GetLength())));
}

// ---- Pieces ----

static constexpr double kSame = 1e-6;

VekLinePiece::Piece::Piece(const Polyline& line, const VekLineFrame& frame) {
  for (int i = 0; i < kPoints; ++i)
    points[i] = frame.Locate(line.GetPoint(line.GetLength() * i / (kPoints - 1)));
}

double VekLinePiece::Piece::DistanceTo(const VekMathPoint2D& point) const {
  double least = HUGE_VAL;
  for (int i = 1; i < kPoints; ++i)
    least = std::min(least,
                     point.DistanceTo(Polyline::Segment{points[i - 1], points[i], 0, 0}.FindNearest(point)));
  return least;
}
double VekLinePiece::Piece::GetLength() const {
  double length = 0;
  for (int i = 1; i < kPoints; ++i) length += points[i - 1].DistanceTo(points[i]);
  return length;
}
double VekLinePiece::Piece::DistanceTo(const Piece& other) const {
  double least = HUGE_VAL;
  for (const VekMathPoint2D& point : other.points) least = std::min(least, DistanceTo(point));
  for (const VekMathPoint2D& point : points) least = std::min(least, other.DistanceTo(point));
  return least;
}

// Along a direction in which hardly any line runs, nor across it: so pieces of lines that run anywhere have
// an order.
bool VekLinePiece::Piece::IsBefore(const Piece& other) const {
  const VekMathVector2D way = other.points[1] - points[1];
  return way * VekMathVector2D(1, 0.3719) > 0;
}
// Some edges are drawn twice in one place.
bool VekLinePiece::Piece::IsSame(const Piece& other) const {
  for (int i = 0; i < kPoints; ++i)
    if (DistanceTo(other.points[i]) > kSame || other.DistanceTo(points[i]) > kSame) return false;
  return true;
}

// Whether all of them lie on one straight line.
template <class Pieces>
static bool AreInLine(const Pieces& pieces) {
  constexpr double kBeside = 0.02;  // round faces are drawn from triangles
  const VekMathPoint2D start = pieces.front().points[0];
  VekMathVector2D way;
  for (const auto& piece : pieces)
    for (const VekMathPoint2D& point : piece.points)
      if ((point - start).Norm() > way.Norm()) way = point - start;
  return std::all_of(pieces.begin(), pieces.end(), [&](const auto& piece) {
    return std::all_of(std::begin(piece.points), std::end(piece.points), [&](const VekMathPoint2D& point) {
      return std::abs((point - start) ^ way) <= kBeside * way.SquareNorm();
    });
  });
}

// What lies behind its neighbours can take nothing from it.
VekLinePiece::VekLinePiece(const Polyline& own, const std::vector<Polyline>& others,
                           const VekLineFrame& frame)
    : pieces_{Piece(own, frame)}, edgeLength_(frame.GetEdgeLength()) {
  const Piece changed = pieces_.front();
  std::vector<Piece> row = pieces_;
  for (const Polyline& other : others) row.emplace_back(other, frame);
  if (frame.IsOfEdge() || AreInLine(row)) {
    count_ = static_cast<int>(row.size());
    for (const Piece& piece : row) before_ += piece.IsBefore(changed);
  }
  std::vector<std::pair<double, Piece>> byDistance;
  for (auto piece = row.begin() + 1; piece != row.end(); ++piece)
    byDistance.emplace_back(changed.DistanceTo(*piece), *piece);
  std::stable_sort(byDistance.begin(), byDistance.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  auto liesBehindOthers = [&](const VekMathPoint2D& point) {
    return std::any_of(pieces_.begin() + 1, pieces_.end(), [&](const Piece& nearer) {
      return nearer.DistanceTo(point) < changed.DistanceTo(point) - kSame;
    });
  };
  for (const auto& [distance, piece] : byDistance)
    if (!std::all_of(std::begin(piece.points), std::end(piece.points), liesBehindOthers))
      pieces_.push_back(piece);
}

// The place in the row comes last, then the length of the edge.
std::optional<VekLinePiece> VekLinePiece::Read(const VekRawColldouble& kept) {
  constexpr int kNumbers = 2 * Piece::kPoints, kOfRow = 2, kOfRowAndEdge = 3;
  const int rest = kept.Size() % kNumbers, ofPieces = kept.Size() - rest;
  if (!ofPieces || (rest && rest != kOfRow && rest != kOfRowAndEdge)) return std::nullopt;
  VekLinePiece read;
  if (rest) {
    if (!(kept[ofPieces + 1] >= 0 && kept[ofPieces + 1] < kept[ofPieces + 2] && kept[ofPieces + 2] < INT_MAX))
      return std::nullopt;
    read.before_ = static_cast<int>(kept[ofPieces + 1]);
    read.count_ = static_cast<int>(kept[ofPieces + 2]);
    if (rest == kOfRowAndEdge) read.edgeLength_ = kept[ofPieces + 3];
  }
  for (int i = 0; i < ofPieces; i += kNumbers) {
    Piece& piece = read.pieces_.emplace_back();
    for (int k = 0; k < Piece::kPoints; ++k) piece.points[k] = {kept[i + 2 * k + 1], kept[i + 2 * k + 2]};
  }
  return read;
}
VekRawColldouble VekLinePiece::Write() const {
  VekRawColldouble numbers;
  for (const Piece& piece : pieces_)
    for (const VekMathPoint2D& point : piece.points) {
      numbers.Append(point.GetX());
      numbers.Append(point.GetY());
    }
  if (count_) {
    numbers.Append(before_);
    numbers.Append(count_);
    numbers.Append(edgeLength_);
  }
  return numbers;
}

bool VekLinePiece::IsUnchanged(const std::optional<VekLinePiece>& today) const {
  return today &&
         std::is_permutation(pieces_.begin(), pieces_.end(), today->pieces_.begin(), today->pieces_.end(),
                             [](const Piece& a, const Piece& b) { return a.IsSame(b); });
}

std::vector<bool> VekLinePiece::FindContinuations(const std::vector<Polyline>& lines,
                                                  const VekLineFrame& frame) const {
  const auto count = std::count_if(lines.begin(), lines.end(),
                                   [](const Polyline& line) { return line.CountSegments() > 0; });
  const bool hasGrown = std::abs(frame.GetEdgeLength() - edgeLength_) > kSame * edgeLength_;
  const bool keepsItsPlace = count_ && count == count_ && (hasGrown || !edgeLength_);
  std::vector<Piece> row;
  for (const Polyline& line : lines)
    if (keepsItsPlace && line.CountSegments()) row.emplace_back(line, frame);
  if (keepsItsPlace)
    std::nth_element(row.begin(), row.begin() + before_, row.end(),
                     [](const Piece& a, const Piece& b) { return a.IsBefore(b); });
  std::vector<bool> found;
  for (const Polyline& line : lines)
    found.push_back(!line.CountSegments() ||
                    (keepsItsPlace ? Piece(line, frame).IsSame(row[before_]) : IsContinuedBy(line, frame)));
  return found;
}

bool VekLinePiece::Holds(const VekMathPoint2D& point, const VekLineFrame& frame) const {
  constexpr double kFar = 0.25;
  const Piece& own = pieces_.front();
  const double distance = own.DistanceTo(point);
  return (frame.HasOneLine() || distance < kFar * own.GetLength()) &&
         std::none_of(pieces_.begin() + 1, pieces_.end(),
                      [&](const Piece& other) { return other.DistanceTo(point) < distance - kSame; });
}

// Of two halves that joined, both go on. A ring has no middle: most of it tells. Where lines overlap, the
// other one is still where it was.
bool VekLinePiece::IsContinuedBy(const Polyline& line, const VekLineFrame& frame) const {
  constexpr int kSamples = 20;
  const Piece now(line, frame);
  const auto isThere = [&](const Piece& piece) { return piece.IsSame(now); };
  if (const auto same = std::find_if(pieces_.begin(), pieces_.end(), isThere); same != pieces_.end())
    return same == pieces_.begin();
  const double length = line.GetLength();
  auto holds = [&](double at) { return Holds(frame.Locate(line.GetPoint(at)), frame); };
  if (line.GetPoint(0).DistanceTo(line.GetPoint(length)) > kSame * length) return holds(length / 2);
  int held = 0;
  for (int i = 0; i < kSamples; ++i) held += holds(length * i / kSamples);
  return 2 * held >= kSamples;
}

// ---- Items ----

VekMathVector2D VekGetWayBack(const VekIView_var& view, const VekMathPoint2D& middle) {
  VekMathPoint2D unbroken;
  return SUCCEEDED(GetPointInUnbreakView(view, middle, unbroken)) ? unbroken - middle : VekMathVector2D();
}
Polyline VekUnbreak(Polyline line, const VekIView_var& view) {
  if (line.CountSegments()) line.Move(VekGetWayBack(view, line.GetPoint(line.GetLength() / 2)));
  return line;
}

Polyline VekReadLine(VekIDrawItem& item) {
  constexpr int kSteps = 16;
  const IDMCurve2D_var curve = &item;
  const VekIDrwEltInView_var element = &item;
  double start = 0, end = 0;
  if (!curve || FAILED(curve->GetParamRange(&start, &end))) return {};
  std::vector<VekMathPoint2D> points;
  for (int i = 0; i <= kSteps; ++i) {
    const double parameter = start + (end - start) * i / kSteps;
    double point[2] = {};
    curve->EvalPoints(1, &parameter, point);
    points.emplace_back(point[0], point[1]);
  }
  return VekUnbreak(Polyline(points), element ? element->GetView() : VekIView_var());
}
