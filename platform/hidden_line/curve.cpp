#include "platform/hidden_line/curve.h"

#include <numbers>
#include <utility>

namespace vek::hlr {

Curve Curve::Chain(std::vector<Knot> knots) {
  Curve curve;
  curve.kind_ = kChain;
  curve.knots_ = std::move(knots);
  curve.FindFold();
  return curve;
}

Curve Curve::Polyline(const std::vector<Vec>& points) {
  if (points.size() == 2) return Line(points[0], points[1] - points[0]);
  std::vector<Knot> knots;
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    Vec step = points[i + 1] - points[i];
    knots.push_back({static_cast<double>(i), points[i], step});
    knots.push_back({static_cast<double>(i + 1), points[i + 1], step});
  }
  return Chain(std::move(knots));
}

Curve Curve::Steps(const std::vector<Vec>& values) {
  if (values.size() == 1) return Line(values[0], {});
  std::vector<Knot> knots;
  for (std::size_t i = 0; i < values.size(); ++i) {
    knots.push_back({static_cast<double>(i), values[i], {}});
    knots.push_back({static_cast<double>(i + 1), values[i], {}});
  }
  return Chain(std::move(knots));
}

// The last knot but one at most: the cubics at the ends go on beyond them.
const Curve::Knot* Curve::KnotBefore(double t) const {
  // Outlines have thousands of knots in rather even steps: the search begins where it would be then.
  const std::ptrdiff_t last = std::ssize(knots_) - 1;
  const double share = (t - knots_.front().t) / (knots_.back().t - knots_.front().t);
  const std::ptrdiff_t guess = share > 0 ? static_cast<std::ptrdiff_t>(std::min(share, 1.0) * last) : 0;
  std::ptrdiff_t low = std::max<std::ptrdiff_t>(guess, 1), high = low, step = 1;
  for (; low > 1 && t < knots_[low - 1].t; step *= 2) low = std::max<std::ptrdiff_t>(low - step, 1);
  for (step = 1; high < last && t >= knots_[high].t; step *= 2) high = std::min(high + step, last);
  auto after = std::upper_bound(knots_.begin() + low, knots_.begin() + high, t,
                                [](double value, const Knot& knot) { return value < knot.t; });
  return &*after - 1;
}

Vec Curve::At(double t) const {
  if (kind_ == kLine) return c_ + a_ * t;
  if (kind_ == kConic) return c_ + a_ * std::cos(t) + b_ * std::sin(t);
  const Knot* knot = KnotBefore(t);
  return Hermite(knot[0], knot[1], t);
}

Vec Curve::Derivative(double t) const {
  if (kind_ == kLine) return a_;
  if (kind_ == kConic) return b_ * std::cos(t) - a_ * std::sin(t);
  const Knot &k = *KnotBefore(t), &l = (&k)[1];
  double h = l.t - k.t, u = (t - k.t) / h, v = 1 - u;
  return (l.p - k.p) * (6 * u * v / h) + k.d * (v * (v - 2 * u)) + l.d * (u * (u - 2 * v));
}

Curve Curve::Placed(const Frame& frame) const {
  Curve curve(kind_, frame.Place(c_), frame.Turn(a_), frame.Turn(b_));
  curve.knots_.reserve(knots_.size());
  for (const Knot& knot : knots_) curve.knots_.push_back({knot.t, frame.Place(knot.p), frame.Turn(knot.d)});
  curve.FindFold();
  return curve;
}

Curve Curve::OverTheEnd(double from, double to) const {
  double turn = knots_.back().t - knots_.front().t;
  std::vector<Knot> knots = {{from, At(from), Derivative(from)}};
  for (const Knot& knot : knots_)
    if (knot.t > from) knots.push_back(knot);
  for (const Knot& knot : knots_)
    if (knot.t < to) knots.push_back({knot.t + turn, knot.p, knot.d});
  knots.push_back({to + turn, At(to), Derivative(to)});
  return Chain(std::move(knots));
}

Piece Curve::MakePiece(double s, double t, const Vec& p, const Vec& q) const {
  double bulge = 0, depth = 0;
  if (kind_ == kConic) {
    double height = 1 - std::cos((t - s) / 2);
    // The longer half axis in the view: the curve may reach further than both of its points.
    double xx = a_.x * a_.x + b_.x * b_.x, yy = a_.y * a_.y + b_.y * b_.y, xy = a_.x * a_.y + b_.x * b_.y;
    bulge = height * std::sqrt((xx + yy) / 2 + std::hypot((xx - yy) / 2, xy));
    depth = height * std::hypot(a_.z, b_.z);
  } else if (kind_ == kChain) {
    const double length = Length2(q - p);
    auto off = [&](const Vec& v) {
      return Length2(v) < length ? std::abs(Cross2(q - p, v)) / length : Length2(v);
    };
    // A cubic stays within three quarters of the distance of its inner control points. What is folded may run
    // over many of them, and come far to the front between its ends.
    double gap = 0;  // in depth, from the straight way to where the last one ends
    auto add = [&](const Knot& a, const Knot& b) {
      const double third = (b.t - a.t) / 3, rise = (b.p.z - a.p.z) / 3,
                   bend = std::max(std::abs(a.d.z * third - rise), std::abs(b.d.z * third - rise)),
                   last = std::exchange(gap, std::abs(b.p.z - p.z - (b.t - s) / (t - s) * (q.z - p.z)));
      bulge = std::max({bulge, 0.75 * off(a.d * third), 0.75 * off(b.d * third)});
      depth = std::max(depth, std::max(last, gap) + 0.75 * bend);
    };
    Knot from = {s, p, Derivative(s)};
    const Knot* next = KnotBefore(s) + 1;
    for (; next->t < t && next != &knots_.back(); from = *next++) add(from, *next);
    add(from, {t, q, next->t == t ? next->d : Derivative(t)});
  }
  return {p, q, s, t, bulge, depth};
}

void Curve::Cut(double from, double to, double step, std::vector<Piece>& pieces) const {
  std::size_t first = pieces.size();
  if (kind_ == kLine || IsFolded()) {
    pieces.push_back(MakePiece(from, to, At(from), At(to)));
    pieces.back().bulge = 0;
  } else if (kind_ == kConic) {
    int count = std::max(1, static_cast<int>(std::ceil((to - from) / step - 1e-9)));
    double angle = (to - from) / count, c = std::cos(from), s = std::sin(from);
    double turnC = std::cos(angle), turnS = std::sin(angle);
    Piece piece = MakePiece(from, from + angle, At(from), {});
    for (int i = 1; i <= count; ++i) {
      double turned = c * turnC - s * turnS;
      s = s * turnC + c * turnS;
      c = turned;
      piece.t = i == count ? to : from + i * angle;
      piece.q = i == count ? At(to) : c_ + a_ * c + b_ * s;
      pieces.push_back(piece);
      piece.s = piece.t;
      piece.p = piece.q;
    }
  } else {
    const Knot* knot = KnotBefore(from);
    double s = from;
    Vec p = At(from);
    for (const Knot* last = &knots_.back(); s < to; ++knot) {
      double t = knot + 1 < last ? std::min(to, knot[1].t) : to;
      if (t <= s) continue;
      Vec q = At(t);
      pieces.push_back(MakePiece(s, t, p, q));
      s = t;
      p = q;
    }
    if (pieces.size() == first) pieces.push_back(MakePiece(from, to, p, p));
  }
  pieces[first].first = true;
  pieces.back().last = true;
}

void Curve::FindZeros(const Vec& direction, double offset, double from, double to,
                      std::vector<double>& zeros) const {
  constexpr double kNothing = 1e-12;
  double c = c_ * direction + offset, a = a_ * direction, b = b_ * direction;
  if (kind_ == kLine) {
    if (std::abs(a) > kNothing && -c / a >= from && -c / a <= to) zeros.push_back(-c / a);
  } else if (kind_ == kConic) {
    double radius = std::hypot(a, b);
    if (radius <= kNothing || std::abs(c) > radius) return;
    double middle = std::atan2(b, a), half = std::acos(-c / radius);
    std::size_t first = zeros.size();
    for (double zero : {middle - half, middle + half})
      for (zero -= kTurn * std::floor((zero - from) / kTurn); zero <= to; zero += kTurn)
        zeros.push_back(zero);
    std::sort(zeros.begin() + first, zeros.end());
  } else {
    const Knot* last = &knots_.back();
    for (const Knot* k = KnotBefore(from); k < last && (k->t < to || k == &knots_.front()); ++k) {
      const Knot& l = k[1];
      double h = l.t - k->t, p = k->p * direction + offset, q = l.p * direction + offset;
      if (h <= 0) {
        if ((p < 0) != (q < 0) && k->t > from && k->t < to) zeros.push_back(k->t);
        continue;
      }
      double d = k->d * direction * h, e = l.d * direction * h;
      if (std::abs(p) + std::abs(q) + std::abs(d) + std::abs(e) <= kNothing) continue;
      double cubic[4] = {p, d, 3 * (q - p) - 2 * d - e, 2 * (p - q) + d + e}, roots[3];
      int count = FindRoots(cubic, 3, 0, 1, roots);
      for (int i = 0; i < count; ++i) {
        double zero = k->t + roots[i] * h;
        if (zero >= from && zero <= to) zeros.push_back(zero);
      }
    }
  }
}

bool Curve::IsFolded() const {
  if (kind_ != kConic) return isFolded_;
  const double length = std::max(Length2(a_), Length2(b_));
  return std::abs(Cross2(a_, b_)) <= length * std::max(kFromSide * length, 10 * kFitTolerance);
}

Vec Curve::AlongFold() const {
  if (kind_ == kChain) return alongFold_;
  const Vec longest = Dot2(a_, a_) > Dot2(b_, b_) ? a_ : b_;
  return Vec{longest.x, longest.y, 0}.Unit();
}

void Curve::FindFold() {
  if (kind_ != kChain) return;
  Vec longest;
  for (const Knot& knot : knots_)
    if (Vec gap = knot.p - knots_.front().p; Dot2(gap, gap) > Dot2(longest, longest)) longest = gap;
  alongFold_ = Vec{longest.x, longest.y, 0}.Unit();
  isFolded_ = std::all_of(knots_.begin(), knots_.end(), [&](const Knot& knot) {
    return std::abs(Cross2(alongFold_, knot.p - knots_.front().p)) <= 10 * kFitTolerance &&
           std::abs(Cross2(alongFold_, knot.d)) <= 1e-3 * knot.d.Length();
  });
}

void Curve::FindFolds(double from, double to, std::vector<double>& folds) const {
  if (kind_ == kConic && IsFolded()) Conic({}, b_, -a_).FindZeros(AlongFold(), 0, from, to, folds);
  for (std::size_t i = 0; i + 1 < knots_.size(); ++i) {
    // Between two knots that run against each other in the view there may be a point that runs along the line
    // of sight. At a corner of a polyline there is none, but it is a fold all the same.
    const Vec& before = knots_[i].d;
    if (Dot2(before, knots_[i + 1].d) >= 0) continue;
    double low = knots_[i].t, high = knots_[i + 1].t;
    bool isCorner = high <= low;
    for (int step = 0; step < 50 && !isCorner; ++step) {
      double middle = (low + high) / 2;
      (Dot2(Derivative(middle), before) > 0 ? low : high) = middle;
    }
    if (low > from && low < to && (isCorner || IsTurningAt(low))) folds.push_back(low);
  }
}

bool Curve::IsTurningAt(double t) const {
  if (kind_ == kLine) return false;
  Vec after = Derivative(t), before = after;
  if (kind_ == kChain) {
    // Where a closed chain starts it comes from its end.
    const Knot *first = &knots_.front(), *knot = KnotBefore(t);
    if (t == first->t)
      before = knots_.back().d;
    else if (t == knot->t && t == knot[-1].t)
      before = knot[-1].d;
  }
  bool turnsBack =
      Dot2(before, after) < 0 && std::abs(Cross2(before, after)) <= 2e-3 * before.Length() * after.Length();
  return turnsBack || Length2(after) <= 1e-4 * after.Length();
}

static constexpr std::size_t kChordsInBox = 32;

std::vector<Box> BoxChords(const Curve& chain) {
  std::vector<Box> boxes;
  const std::vector<Curve::Knot>& knots = chain.Knots();
  for (std::size_t i = 0; i + 1 < knots.size(); ++i) {
    if (i % kChordsInBox == 0) boxes.emplace_back();
    boxes.back().Add(knots[i].p);
    boxes.back().Add(knots[i + 1].p);
  }
  return boxes;
}

Nearest FindNearest(const Curve& curve, double from, double to, const Vec& point, bool inView,
                    const std::vector<Box>& boxes) {
  double depth = inView ? 0 : 1;
  auto dot = [&](const Vec& a, const Vec& b) { return Dot2(a, b) + depth * a.z * b.z; };
  auto distance = [&](const Vec& a, const Vec& b) { return std::sqrt(dot(a - b, a - b)); };
  double t = from;
  Vec gap = point - curve.Origin();
  const Vec &a = curve.A(), &b = curve.B();
  if (curve.GetKind() == Curve::kLine) {
    t = dot(gap, a) / dot(a, a);
  } else if (inView && curve.IsFolded()) {
    // Its depths tell the folds apart, so the stretch must lie between two of them.
    std::vector<double> zeros;
    curve.FindZeros(curve.AlongFold(), -Dot2(curve.AlongFold(), point), from, to, zeros);
    bool isFirst = distance(curve.At(from), point) < distance(curve.At(to), point);
    t = !zeros.empty() ? zeros.front() : isFirst ? from : to;
  } else if (curve.GetKind() == Curve::kConic) {
    double aa = dot(a, a), ab = dot(a, b), bb = dot(b, b), onA = dot(gap, a), onB = dot(gap, b);
    t = std::atan2(onB * aa - onA * ab, onA * bb - onB * ab);
    t -= kTurn * std::floor((t - from) / kTurn);
  } else {
    double least = 1e300;
    const std::vector<Curve::Knot>& knots = curve.Knots();
    // Most chords are farther along one axis alone.
    auto isFarther = [&](const Vec& low, const Vec& high) {
      return std::max({low.x - point.x, point.x - high.x, low.y - point.y, point.y - high.y}) > least;
    };
    for (std::size_t i = 0; i + 1 < knots.size(); ++i) {
      const std::size_t box = i / kChordsInBox;
      if (i % kChordsInBox == 0 && box < boxes.size() && isFarther(boxes[box].low, boxes[box].high)) {
        i += kChordsInBox - 1;
        continue;
      }
      if (knots[i + 1].t <= from || knots[i].t >= to) continue;
      const Vec &p = knots[i].p, &q = knots[i + 1].p;
      if (isFarther({std::min(p.x, q.x), std::min(p.y, q.y), 0}, {std::max(p.x, q.x), std::max(p.y, q.y), 0}))
        continue;
      Vec chord = knots[i + 1].p - knots[i].p;
      double ratio = std::clamp(dot(point - knots[i].p, chord) / (dot(chord, chord) + 1e-300), 0.0, 1.0);
      // Beyond the ends of the arc a coil may come by there again.
      const double duration = knots[i + 1].t - knots[i].t;
      const double within = std::clamp(ratio, (from - knots[i].t) / duration, (to - knots[i].t) / duration);
      double here = distance(knots[i].p + chord * within, point);
      if (here >= least) continue;
      least = here;
      t = knots[i].t + ratio * (knots[i + 1].t - knots[i].t);
    }
    for (int i = 0; i < 5; ++i) {
      Vec along = curve.Derivative(t);
      t = std::clamp(t + dot(point - curve.At(t), along) / (dot(along, along) + 1e-300), from, to);
    }
  }
  return {t, distance(curve.At(t), point)};
}

// ---- Contacts ----

Beside FindBeside(const Curve& curve, const Piece& piece, const Vec& point) {
  Vec chord = piece.q - piece.p;
  double length = Length2(chord);
  if (length == 0) return {piece.s, 0};
  chord = chord * (1 / length);
  double along = Dot2(point - piece.p, chord);
  double t = piece.s + along / length * (piece.t - piece.s);
  Vec at = piece.p + chord * along;
  if (curve.GetKind() != Curve::kLine) {
    // Newton's steps, and halves where they leave the bracket: the speed may change a lot along the piece.
    double low = piece.s, high = piece.t;
    t = std::clamp(t, low, high);
    for (int i = 0; i < 60; ++i) {
      at = curve.At(t);
      double speed = Dot2(curve.Derivative(t), chord), error = along - Dot2(at - piece.p, chord);
      if (std::abs(error) <= 1e-13 * (length + std::abs(along))) break;
      (error > 0 ? low : high) = t;
      double next = speed > 0 ? t + error / speed : low - 1;
      if (!(next > low && next < high)) next = (low + high) / 2;
      if (next == t) break;
      t = next;
    }
  }
  return {t, Cross2(chord, point - at)};
}

namespace {

// Where the ends of one piece lie, seen along the chord of another: `along` it and to its left.
struct ChordView {
  double length, along[2], left[2];

  ChordView(const Piece& from, const Piece& to) {
    Vec chord = from.q - from.p;
    length = Length2(chord);
    if (length == 0) return;
    chord = chord * (1 / length);
    Vec ends[] = {to.p - from.p, to.q - from.p};
    for (int i : {0, 1}) {
      along[i] = Dot2(chord, ends[i]);
      left[i] = Cross2(chord, ends[i]);
    }
  }
  bool IsApart(double margin) const {
    return length > 0 &&
           (std::min(left[0], left[1]) > margin || std::max(left[0], left[1]) < -margin ||
            std::min(along[0], along[1]) > length + margin || std::max(along[0], along[1]) < -margin);
  }
  bool IsBeside(int end, double margin) const {
    return along[end] >= -margin && along[end] <= length + margin;
  }
  bool IsAlong(double margin) const {
    return length > 0 && std::abs(left[0]) <= margin && std::abs(left[1]) <= margin;
  }
};

Piece Shifted(Piece piece, const Vec& shift) {
  piece.p = piece.p + shift;
  piece.q = piece.q + shift;
  return piece;
}

class ContactSearch {
 public:
  ContactSearch(const Curve& a, const Curve& b, const Vec& shift, double tolerance,
                std::vector<Contact>& contacts)
      : a_(a), b_(b), shift_(shift), tolerance_(tolerance), contacts_(contacts) {}

  // The second piece comes shifted.
  void Search(const Piece& p, const Piece& q, int depth) {
    double margin = p.bulge + q.bulge + tolerance_;
    ChordView fromP(p, q);
    if (fromP.IsApart(margin)) return;
    ChordView fromQ(q, p);
    if (fromQ.IsApart(margin)) return;

    if (p.bulge + q.bulge <= 0.1 * tolerance_ || depth == 0 || ++steps_ > kMostSteps)
      return MeetStraight(p, q, fromP, fromQ, depth < kDepth);
    if (CrossesOnce(p, q, fromP.length, fromQ.length) && Intersect(p, q)) return;
    if (depth % 4 == 0 && RunTogether(p, q, fromP, fromQ)) return;
    if (p.bulge >= q.bulge) {
      Halves halves = Halve(a_, p, {});
      Search(halves.first, q, depth - 1);
      Search(halves.second, q, depth - 1);
    } else {
      Halves halves = Halve(b_, q, shift_);
      Search(p, halves.first, depth - 1);
      Search(p, halves.second, depth - 1);
    }
  }

  static constexpr int kDepth = 40;

  // Between which parameters of the first piece both lie side by side: all ends are on the other curve, and a
  // point between.
  std::optional<std::pair<double, double>> FindCommon(const Piece& p, const Piece& q, const ChordView& fromP,
                                                      const ChordView& fromQ) const {
    if (fromP.length <= tolerance_ || fromQ.length <= tolerance_) return {};
    double s[4];
    int ends = 0;
    const Piece unshifted = Unshifted(q);
    for (int end : {0, 1}) {
      if (fromP.IsBeside(end, tolerance_)) {
        const Beside beside = FindBeside(a_, p, end ? q.q : q.p);
        if (std::abs(beside.left) > tolerance_) return {};
        s[ends++] = beside.t;
      }
      if (fromQ.IsBeside(end, tolerance_)) {
        if (std::abs(FindBeside(b_, unshifted, (end ? p.q : p.p) - shift_).left) > tolerance_) return {};
        s[ends++] = end ? p.t : p.s;
      }
    }
    if (ends < 2) return {};
    const auto [low, high] = std::minmax_element(s, s + ends);
    if (std::abs(FindBeside(b_, unshifted, a_.At((*low + *high) / 2) - shift_).left) > tolerance_) return {};
    return std::pair(*low, *high);
  }

 private:
  // Curves that all but run together may touch in each of their pieces: the number of these doubles with the
  // depth.
  static constexpr int kMostSteps = 100'000;

  using Halves = std::pair<Piece, Piece>;

  static Halves Halve(const Curve& curve, const Piece& piece, const Vec& shift) {
    double middle = (piece.s + piece.t) / 2;
    Vec at = curve.At(middle) + shift;
    Halves halves = {curve.MakePiece(piece.s, middle, piece.p, at),
                     curve.MakePiece(middle, piece.t, at, piece.q)};
    halves.first.first = piece.first;
    halves.second.last = piece.last;
    return halves;
  }

  Piece Unshifted(const Piece& piece) const { return Shifted(piece, -shift_); }

  void Add(double s, double t, double ahead) { contacts_.push_back({s, t, ahead}); }
  void AddAt(double s, double t) { Add(s, t, b_.At(t).z + shift_.z - a_.At(s).z); }

  // An arc with a chord of length L and a bulge B turns by about 8 B / L.
  static bool CrossesOnce(const Piece& p, const Piece& q, double lengthP, double lengthQ) {
    double sine = std::abs(Cross2(p.q - p.p, q.q - q.p));
    return sine > 10 * (p.bulge * lengthQ + q.bulge * lengthP) && sine > 0.02 * lengthP * lengthQ;
  }

  // The one crossing of two pieces, when there is one. False when the steps lead nowhere.
  bool Intersect(const Piece& p, const Piece& q) {
    double s = (p.s + p.t) / 2, t = (q.s + q.t) / 2;
    for (int i = 0; i < 12; ++i) {
      Vec at = a_.At(s), other = b_.At(t) + shift_, gap = other - at;
      Vec d = a_.Derivative(s), e = b_.Derivative(t);
      double determinant = Cross2(d, e);
      if (determinant == 0) return false;
      double ds = Cross2(gap, e) / determinant, dt = Cross2(gap, d) / determinant;
      s += ds;
      t += dt;
      if (std::abs(ds) * Length2(d) + std::abs(dt) * Length2(e) > 1e-3 * tolerance_) continue;
      double slackS = tolerance_ / Length2(d), slackT = tolerance_ / Length2(e);
      if (s >= p.s - slackS && s <= p.t + slackS && t >= q.s - slackT && t <= q.t + slackT)
        Add(std::clamp(s, p.s, p.t), std::clamp(t, q.s, q.t), other.z - at.z);
      return true;
    }
    return false;
  }

  // Both pieces are straight; `curved` when they are small parts of curves.
  void MeetStraight(const Piece& p, const Piece& q, const ChordView& fromP, const ChordView& fromQ,
                    bool curved) {
    if (fromP.length <= tolerance_ || fromQ.length <= tolerance_)
      return AddAt((p.s + p.t) / 2, (q.s + q.t) / 2);
    if (fromP.IsAlong(tolerance_) || fromQ.IsAlong(tolerance_)) {
      if (!curved) return AddEnds(p, q, fromP);
      double low = std::max(0.0, std::min(fromP.along[0], fromP.along[1]));
      double high = std::min(fromP.length, std::max(fromP.along[0], fromP.along[1]));
      return AddAt(p.s + (low + high) / 2 / fromP.length * (p.t - p.s), (q.s + q.t) / 2);
    }
    double w = std::clamp(fromP.left[0] / (fromP.left[0] - fromP.left[1]), 0.0, 1.0);
    double along = fromP.along[0] + w * (fromP.along[1] - fromP.along[0]);
    if (along < -tolerance_ || along > fromP.length + tolerance_) return;
    Vec place = p.p + (p.q - p.p) * std::clamp(along / fromP.length, 0.0, 1.0);
    AddAt(FindBeside(a_, p, place).t, FindBeside(b_, Unshifted(q), place - shift_).t);
  }

  // The ends of the second arc, where they touch the first piece.
  void AddEnds(const Piece& p, const Piece& q, const ChordView& fromP) {
    if (q.first && fromP.IsBeside(0, tolerance_)) AddAt(FindBeside(a_, p, q.p).t, q.s);
    if (q.last && fromP.IsBeside(1, tolerance_)) AddAt(FindBeside(a_, p, q.q).t, q.t);
  }

  // They cover each other as far as they lie side by side.
  bool RunTogether(const Piece& p, const Piece& q, const ChordView& fromP, const ChordView& fromQ) {
    if (!FindCommon(p, q, fromP, fromQ)) return false;
    AddEnds(p, q, fromP);
    return true;
  }

  const Curve &a_, &b_;
  Vec shift_;
  double tolerance_;
  std::vector<Contact>& contacts_;
  int steps_ = 0;
};

}  // namespace

void FindContacts(const Curve& a, const Piece& p, const Curve& b, const Piece& q, const Vec& shift,
                  double tolerance, std::vector<Contact>& contacts) {
  ContactSearch(a, b, shift, tolerance, contacts).Search(p, Shifted(q, shift), ContactSearch::kDepth);
}

std::optional<std::pair<double, double>> FindCommon(const Curve& a, const Piece& p, const Curve& b,
                                                    const Piece& q, const Vec& shift, double tolerance) {
  std::vector<Contact> none;
  const Piece shifted = Shifted(q, shift);
  return ContactSearch(a, b, shift, tolerance, none)
      .FindCommon(p, shifted, ChordView(p, shifted), ChordView(shifted, p));
}

}  // namespace vek::hlr
