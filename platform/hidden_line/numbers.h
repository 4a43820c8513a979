// Vectors, frames and roots for the inner loops of the engine. Inside this service only.
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/math/basics.h"

namespace vek::hlr {

inline constexpr double kTurn = 2 * std::numbers::pi;
// Sine of the angle up to which something counts as seen from the side.
inline constexpr double kFromSide = 1e-7;

struct Vec {
  double x = 0, y = 0, z = 0;

  Vec operator+(const Vec& v) const { return {x + v.x, y + v.y, z + v.z}; }
  Vec operator-(const Vec& v) const { return {x - v.x, y - v.y, z - v.z}; }
  Vec operator-() const { return {-x, -y, -z}; }
  Vec operator*(double f) const { return {x * f, y * f, z * f}; }
  // Dot and cross product. `^` binds weaker than `+`: put it into brackets.
  double operator*(const Vec& v) const { return x * v.x + y * v.y + z * v.z; }
  Vec operator^(const Vec& v) const { return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x}; }
  double Length() const { return std::sqrt(*this * *this); }
  Vec Unit() const {
    double length = Length();
    return length > 0 ? *this * (1 / length) : *this;
  }
};

inline Vec ToVec(const VekMathCoordinates& p) {
  return {p.GetX(), p.GetY(), p.GetZ()};
}

// The same in the view alone, without the depth z.
inline double Dot2(const Vec& a, const Vec& b) {
  return a.x * b.x + a.y * b.y;
}
inline double Cross2(const Vec& a, const Vec& b) {
  return a.x * b.y - a.y * b.x;
}
inline double Length2(const Vec& a) {
  return std::sqrt(Dot2(a, a));
}

// A placement: turns, moves, mirrors and scales evenly. The three axes are as long as the scale.
struct Frame {
  Vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, o;

  Vec Turn(const Vec& v) const { return x * v.x + y * v.y + z * v.z; }
  Vec Place(const Vec& p) const { return o + Turn(p); }
  Vec TurnBack(const Vec& v) const { return Vec{x * v, y * v, z * v} * (1 / (z * z)); }
  Vec PlaceBack(const Vec& p) const { return TurnBack(p - o); }
  // The other frame first, then this one.
  Frame operator*(const Frame& f) const { return {Turn(f.x), Turn(f.y), Turn(f.z), Place(f.o)}; }
  double Scale() const { return z.Length(); }
  Frame Inverted() const {
    Frame back = {TurnBack({1, 0, 0}), TurnBack({0, 1, 0}), TurnBack({0, 0, 1}), {}};
    back.o = -back.Turn(o);
    return back;
  }
};

struct Box {
  Vec low{1e300, 1e300, 1e300}, high{-1e300, -1e300, -1e300};

  void Add(const Vec& p) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
  }
  void Add(const Box& box) {
    if (box.IsEmpty()) return;
    Add(box.low);
    Add(box.high);
  }
  bool IsEmpty() const { return low.x > high.x; }
  Box Grown(double margin) const {
    return {low - Vec{margin, margin, margin}, high + Vec{margin, margin, margin}};
  }
  Box Moved(const Vec& by) const { return {low + by, high + by}; }
  Vec Middle() const { return (low + high) * 0.5; }
  double Size() const { return IsEmpty() ? 0 : (high - low).Length(); }
  bool Meets(const Box& box) const {
    return low.x <= box.high.x && box.low.x <= high.x && low.y <= box.high.y && box.low.y <= high.y &&
           low.z <= box.high.z && box.low.z <= high.z;
  }
};

// Real roots of c[0] + c[1] x + … + c[degree] x^degree between low and high, rising; a double root may come
// once, twice or, when rounding lifts it off, not at all. `roots` holds `degree` numbers.
int FindRoots(const double* c, int degree, double low, double high, double* roots);

}  // namespace vek::hlr
