#include "platform/hidden_line/region.h"

#include <numbers>

namespace vek::hlr {

// Too many to look at each of them.
static constexpr std::size_t kManyParts = 64;

void Region::AddBorder(Curve curve, double from, double to, bool isSeam, double tolerance) {
  auto add = [&](auto& self, const Piece& piece) -> void {
    // Beside each point of the chord there must be one of the curve, also at the tips of a long ellipse.
    Vec chord = piece.q - piece.p;
    auto runsAlong = [&](double t) {
      Vec along = curve.Derivative(t);
      return Dot2(along, chord) > 0.6 * Length2(along) * Length2(chord);
    };
    if (curve.GetKind() != Curve::kLine && piece.t - piece.s > 1e-4 * (to - from) &&
        !(runsAlong(piece.s) && runsAlong(piece.t))) {
      double middle = (piece.s + piece.t) / 2;
      Vec at = curve.At(middle);
      self(self, curve.MakePiece(piece.s, middle, piece.p, at));
      self(self, curve.MakePiece(middle, piece.t, at, piece.q));
      return;
    }
    parts_.push_back({piece, static_cast<int>(curves_.size()), isSeam, tolerance});
    box_.Add(piece.GetBox());
  };
  std::vector<Piece> pieces;
  curve.Cut(from, to, std::numbers::pi / 4, pieces);
  for (const Piece& piece : pieces) add(add, piece);
  ends_.push_back(pieces.front().p);
  ends_.push_back(pieces.back().q);
  curves_.push_back(std::move(curve));
}

// Where a file is sloppy, borders end a little apart, and a ray that runs through such a gap would take the
// outside for the inside.
void Region::BridgeGaps() {
  constexpr double kNoGap = 1e-7;
  std::sort(ends_.begin(), ends_.end(), [](const Vec& a, const Vec& b) { return a.x < b.x; });
  while (!ends_.empty()) {
    const Vec end = ends_.back();
    ends_.pop_back();
    auto nearest = ends_.end();
    double distance = 1e300;
    for (auto other = ends_.end(); other != ends_.begin() && end.x - (--other)->x < distance;)
      if (double here = Length2(end - *other); here < distance) {
        nearest = other;
        distance = here;
      }
    if (nearest == ends_.end()) break;
    if (distance > kNoGap) {
      Curve bridge = Curve::Line(end, *nearest - end);
      parts_.push_back({bridge.MakePiece(0, 1, end, *nearest), static_cast<int>(curves_.size()), false, 0});
      curves_.push_back(std::move(bridge));
    }
    ends_.erase(nearest);
  }
}

void Region::Close() {
  BridgeGaps();
  constexpr int kFew = 16;
  int count = static_cast<int>(parts_.size());
  if (count <= kFew) return;
  int rows = static_cast<int>(2 * std::sqrt(count));
  rowHeight_ = (box_.high.y - box_.low.y) / rows * (1 + 1e-12);
  if (!(rowHeight_ > 0)) return;
  auto eachRow = [&](auto act) {
    for (int i = 0; i < count; ++i) {
      const Part& part = parts_[i];
      double margin = part.piece.bulge + part.tolerance;
      double low = std::min(part.piece.p.y, part.piece.q.y) - margin;
      double high = std::max(part.piece.p.y, part.piece.q.y) + margin;
      int last = std::min(rows - 1, static_cast<int>((high - box_.low.y) / rowHeight_));
      for (int row = std::max(0, static_cast<int>((low - box_.low.y) / rowHeight_)); row <= last; ++row)
        act(row, i);
    }
  };
  rowStart_.assign(rows + 1, 0);
  eachRow([&](int row, int) { ++rowStart_[row + 1]; });
  for (int row = 0; row < rows; ++row) rowStart_[row + 1] += rowStart_[row];
  rowParts_.resize(rowStart_[rows]);
  std::vector<int> next(rowStart_.begin(), rowStart_.end() - 1);
  eachRow([&](int row, int part) { rowParts_[next[row]++] = part; });
}

bool Region::Part::MayMeet(const Box& box) const {
  const double margin = piece.bulge + tolerance;
  const Vec &p = piece.p, &q = piece.q;
  return std::min(p.x, q.x) - margin <= box.high.x && std::max(p.x, q.x) + margin >= box.low.x &&
         std::min(p.y, q.y) - margin <= box.high.y && std::max(p.y, q.y) + margin >= box.low.y;
}

bool Region::Surrounds(const Box& box) const {
  if (isWhole_) return true;
  if (box.low.x <= box_.low.x || box.high.x >= box_.high.x || box.low.y <= box_.low.y ||
      box.high.y >= box_.high.y || parts_.size() > kManyParts)
    return false;
  auto touches = [&](const Part& part) { return part.MayMeet(box); };
  // The middle often lies in line with corners: a ray through them tells nothing, one beside them does.
  const double room = std::min(box.high.x - box.low.x, box.high.y - box.low.y) / 3;
  return std::none_of(parts_.begin(), parts_.end(), touches) && Locate(box.Middle(), room) == kInside;
}

bool Region::Holds(const Vec& from, const Vec& to, double tolerance) const {
  if (isWhole_) return true;
  if (parts_.size() > kManyParts) return false;
  for (const Vec& point : {from, to, (from + to) * 0.5})
    if (Locate(point, tolerance) == kOutside) return false;
  // Where the border touches the stretch, all of the stretch must lie on one side: then it goes nowhere out.
  Box around;
  around.Add(from);
  around.Add(to);
  around = around.Grown(tolerance);
  return std::all_of(parts_.begin(), parts_.end(), [&](const Part& part) {
    if (!part.MayMeet(around)) return true;
    if (part.piece.bulge > 0) return false;
    const Vec &p = part.piece.p, chord = part.piece.q - p;
    const double a = Cross2(chord, from - p), b = Cross2(chord, to - p), slack = tolerance * Length2(chord);
    return std::min(a, b) >= -slack || std::max(a, b) <= slack;
  });
}

Region::Place Region::Locate(const Vec& exact, double tolerance) const {
  if (isWhole_) return kInside;
  // Points in line with a border are common, and rounding leaves gaps between the ends of two borders. A ray
  // just above misses them; who is so near to a border that this matters is told so.
  Vec point = {exact.x, exact.y + 0.3 * tolerance, 0};
  if (point.x < box_.low.x - tolerance || point.x > box_.high.x + tolerance ||
      point.y < box_.low.y - tolerance || point.y > box_.high.y + tolerance)
    return kOutside;
  bool inside = false;
  Touch touch;
  if (rowStart_.empty()) {
    for (const Part& part : parts_) inside ^= Crosses(part, point, tolerance, touch);
  } else {
    int rows = static_cast<int>(rowStart_.size()) - 1;
    int row = std::clamp(static_cast<int>((point.y - box_.low.y) / rowHeight_), 0, rows - 1);
    for (int i = rowStart_[row]; i < rowStart_[row + 1]; ++i)
      inside ^= Crosses(parts_[rowParts_[i]], point, tolerance, touch);
  }
  // On both sides of a seam is the face.
  return touch.border ? kBorder : inside || touch.seam ? kInside : kOutside;
}

bool Region::Crosses(const Part& part, const Vec& point, double tolerance, Touch& touch) const {
  const Piece& piece = part.piece;
  const Vec &p = piece.p, &q = piece.q;
  double margin = piece.bulge + tolerance + part.tolerance;
  if (point.y < std::min(p.y, q.y) - margin || point.y > std::max(p.y, q.y) + margin) return false;
  if (point.x > std::max(p.x, q.x) + margin) return false;

  // The chord first: its lower end belongs to it, its upper end does not, so that a chain of chords counts
  // right.
  double side = Cross2(q - p, point - p);
  bool crosses = (p.y > point.y) != (q.y > point.y) && (side > 0) == (q.y > p.y);
  if (point.x < std::min(p.x, q.x) - margin) return crosses;

  // Between the chord and the curve it is the other way round.
  double length = Length2(q - p);
  if (std::abs(side) > margin * length) return crosses;
  double along = Dot2(q - p, point - p);
  double slack = (tolerance + part.tolerance) * length;
  if (along < -slack || along > length * length + slack) return crosses;
  double left = FindBeside(curves_[part.curve], piece, point).left;
  if (std::abs(left) <= tolerance + part.tolerance) (part.isSeam ? touch.seam : touch.border) = true;
  if (along >= 0 && along < length * length && (side > 0) != (left > 0)) crosses = !crosses;
  return crosses;
}

}  // namespace vek::hlr
