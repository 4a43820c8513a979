// Curves as plain numbers, cheap to evaluate, to move and to share between threads, and where they cross in
// the view. Inside this service only.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "platform/hidden_line/numbers.h"

namespace vek::hlr {

// How far a chain may be off the curve that it stands for.
inline constexpr double kFitTolerance = 1e-6;
// Swept surfaces and their edges are no closer than this to what they stand for.
inline constexpr double kSweptTolerance = 1e-4;
// By so much faces and edges may miss each other. More of it would be seen on paper.
inline constexpr double kWidestGap = 0.01;

// A stretch of a curve that turns little.
struct Piece {
  Vec p, q;
  double s, t;          // parameters of p and q
  double bulge, depth;  // how far it lies off its chord in the view, and how far before or behind it
  bool first = false, last = false;  // p or q is an end of the whole arc

  Box GetBox() const {
    Box box;
    box.Add(p);
    box.Add(q);
    Vec margin = {bulge, bulge, depth};
    return {box.low - margin, box.high + margin};
  }
};

// A line, a conic, or joined cubics; a join of two speeds has two knots. Serves in space, in the parameter
// plane of a surface (z is 0 then) and for the normals along an edge.
class Curve {
 public:
  enum Kind { kLine, kConic, kChain };
  struct Knot {
    double t;
    Vec p, d;  // point and derivative
  };

  Curve() = default;
  static Curve Line(const Vec& origin, const Vec& direction) { return {kLine, origin, direction, {}}; }
  // centre + a cos t + b sin t
  static Curve Conic(const Vec& centre, const Vec& a, const Vec& b) { return {kConic, centre, a, b}; }
  static Curve Chain(std::vector<Knot> knots);
  // Straight from point to point; the parameter counts them from 0.
  static Curve Polyline(const std::vector<Vec>& points);
  // A value for each stretch of a polyline.
  static Curve Steps(const std::vector<Vec>& values);
  // A chain of cubics within the tolerance of the function, which answers a Knot for a parameter. The breaks
  // are parameters where it may bend sharply; the first and the last are its ends.
  template <class Function>
  static Curve Fit(const Function& function, const std::vector<double>& breaks, double tolerance);

  Kind GetKind() const { return kind_; }
  // Of a line: origin and direction. Of a conic: centre and the points at 0 and 90 degrees, seen from it.
  const Vec& Origin() const { return c_; }
  const Vec& A() const { return a_; }
  const Vec& B() const { return b_; }
  const std::vector<Knot>& Knots() const { return knots_; }

  // Whether a curve that bends in space runs to and fro on a line in the view.
  bool IsFolded() const;
  // Direction of that line, of length 1.
  Vec AlongFold() const;
  // Appends where a curve turns round in the view: it runs along the line of sight there.
  void FindFolds(double from, double to, std::vector<double>& folds) const;
  // A chain that is asked at its start must be closed.
  bool IsTurningAt(double t) const;

  Vec At(double t) const;
  Vec Derivative(double t) const;
  Curve Placed(const Frame& frame) const;
  // Of a closed chain the part from one parameter over the end, which is also the start, to another one.
  Curve OverTheEnd(double from, double to) const;

  // Appends the pieces of an arc. Conics are cut at equal angles of at most `step`. What runs on a line in
  // the view is one piece, as long as it does not turn round.
  void Cut(double from, double to, double step, std::vector<Piece>& pieces) const;
  Piece MakePiece(double s, double t, const Vec& p, const Vec& q) const;
  // Appends where direction * point + offset changes its sign between `from` and `to`, rising.
  void FindZeros(const Vec& direction, double offset, double from, double to,
                 std::vector<double>& zeros) const;

 private:
  Curve(Kind kind, const Vec& c, const Vec& a, const Vec& b) : kind_(kind), c_(c), a_(a), b_(b) {}
  const Knot* KnotBefore(double t) const;
  void FindFold();

  Kind kind_ = kLine;
  Vec c_, a_, b_;
  std::vector<Knot> knots_;
  Vec alongFold_;  // of a chain; it may have thousands of knots, and be asked as often
  bool isFolded_ = false;
};

// The point of an arc that is nearest to a given one: its parameter and the distance. The point should lie on
// the curve or close to it; with `inView` depths do not count.
struct Nearest {
  double t, distance;
};
Nearest FindNearest(const Curve& curve, double from, double to, const Vec& point, bool inView = false,
                    const std::vector<Box>& boxes = {});
// Around some chords of a chain at a time: whoever asks for many points of a long one hands them in.
std::vector<Box> BoxChords(const Curve& chain);

// Where two curves meet in the view: their parameters, and by how much the second one is nearer to the eye.
struct Contact {
  double s, t, ahead;
};

// Appends where a piece of one curve meets a piece of another one that is shifted. Where they run together,
// only the ends of the second arc count. What touches within the tolerance may come several times.
void FindContacts(const Curve& a, const Piece& p, const Curve& b, const Piece& q, const Vec& shift,
                  double tolerance, std::vector<Contact>& contacts);

// Between which parameters of the first piece the second one, which is shifted, runs beside it in the view,
// no farther away than the tolerance. Nothing when they part anywhere between.
std::optional<std::pair<double, double>> FindCommon(const Curve& a, const Piece& p, const Curve& b,
                                                    const Piece& q, const Vec& shift, double tolerance);

// Parameter of the point of the piece that stands beside `point`, seen across the chord, and how far to the
// left of the curve the point lies.
struct Beside {
  double t, left;
};
Beside FindBeside(const Curve& curve, const Piece& piece, const Vec& point);

// ---- Implementation of the template ----

inline Vec Hermite(const Curve::Knot& a, const Curve::Knot& b, double t) {
  double h = b.t - a.t, u = (t - a.t) / h, v = 1 - u;
  return a.p * (v * v * (1 + 2 * u)) + b.p * (u * u * (1 + 2 * v)) + a.d * (h * u * v * v) -
         b.d * (h * u * u * v);
}

template <class Function>
Curve Curve::Fit(const Function& function, const std::vector<double>& breaks, double tolerance) {
  std::vector<Knot> knots = {function(breaks.front())};
  // Depth first, so that the knots come in order.
  auto refine = [&](auto& self, const Knot& a, const Knot& b, int depth) -> void {
    Knot middle = function((a.t + b.t) / 2);
    bool isPoint = (b.p - a.p).Length() + (middle.p - a.p).Length() <= tolerance;
    bool turnsLittle = a.d * b.d >= 0.8 * a.d.Length() * b.d.Length();
    bool isGood = turnsLittle && (Hermite(a, b, middle.t) - middle.p).Length() <= tolerance;
    if (depth == 0 || isPoint || isGood) {
      knots.push_back(b);
    } else {
      self(self, a, middle, depth - 1);
      self(self, middle, b, depth - 1);
    }
  };
  for (std::size_t i = 1; i < breaks.size(); ++i) refine(refine, Knot(knots.back()), function(breaks[i]), 10);
  return Chain(std::move(knots));
}

}  // namespace vek::hlr
