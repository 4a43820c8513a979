// Points, vectors, lines, planes and boxes: plain values, in millimetres and radians.
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/runtime/values.h"

class VekMathTransformation;

inline constexpr double VekPI = std::numbers::pi;
inline constexpr double VekPIBY2 = std::numbers::pi / 2;
// Farther than anything drawn, and still finite as a float.
inline constexpr double VekMathInfinite = 1.0e30;

// What the modelers take for equal.
class VekTolerance {
 public:
  double GetLength() const { return 0.001; }
  double GetAngle() const { return 1.0e-6; }
  int GetScaleCategory() const { return 3; }
};
inline const VekTolerance& VekGetDefaultTolerance() {
  static constexpr VekTolerance tolerance;
  return tolerance;
}

// ---- In space ----

// What points and vectors have in common.
class VekMathCoordinates {
 public:
  constexpr VekMathCoordinates(double x, double y, double z) : x_(x), y_(y), z_(z) {}
  constexpr double GetX() const { return x_; }
  constexpr double GetY() const { return y_; }
  constexpr double GetZ() const { return z_; }
  void GetCoord(double& x, double& y, double& z) const {
    x = x_;
    y = y_;
    z = z_;
  }
  void SetX(double x) { x_ = x; }
  void SetY(double y) { y_ = y; }
  void SetZ(double z) { z_ = z; }
  void SetCoord(double x, double y, double z) {
    x_ = x;
    y_ = y;
    z_ = z;
  }
  constexpr bool operator==(const VekMathCoordinates&) const = default;

 protected:
  double x_, y_, z_;
};

class VekMathVector : public VekMathCoordinates {
 public:
  constexpr VekMathVector(double x = 0, double y = 0, double z = 0) : VekMathCoordinates(x, y, z) {}

  constexpr VekMathVector operator+(const VekMathVector& v) const {
    return {x_ + v.x_, y_ + v.y_, z_ + v.z_};
  }
  constexpr VekMathVector operator-(const VekMathVector& v) const {
    return {x_ - v.x_, y_ - v.y_, z_ - v.z_};
  }
  constexpr VekMathVector operator-() const { return {-x_, -y_, -z_}; }
  constexpr VekMathVector operator*(double factor) const { return {x_ * factor, y_ * factor, z_ * factor}; }
  constexpr VekMathVector operator/(double divisor) const {
    return {x_ / divisor, y_ / divisor, z_ / divisor};
  }
  VekMathVector& operator+=(const VekMathVector& v) { return *this = *this + v; }
  VekMathVector& operator-=(const VekMathVector& v) { return *this = *this - v; }
  // Dot and cross product. `^` binds weaker than `+`: put it into brackets.
  constexpr double operator*(const VekMathVector& v) const { return x_ * v.x_ + y_ * v.y_ + z_ * v.z_; }
  constexpr VekMathVector operator^(const VekMathVector& v) const {
    return {y_ * v.z_ - z_ * v.y_, z_ * v.x_ - x_ * v.z_, x_ * v.y_ - y_ * v.x_};
  }

  double SquareNorm() const { return *this * *this; }
  double Norm() const { return std::sqrt(SquareNorm()); }
  // Of length 1. A null vector becomes the X axis, a vector of length 1 stays as it is to the last bit.
  VekMathVector Normalized() const {
    double square = SquareNorm();
    if (square == 0) return VekMathVector(1, 0, 0);
    return square == 1 ? *this : *this / std::sqrt(square);
  }
  void Normalize() { *this = Normalized(); }

  // Within 1.0e-6 radians. A null vector is both to every other one.
  bool IsParallel(const VekMathVector& other) const {
    return (*this ^ other).Norm() <= 1.0e-6 * Norm() * other.Norm();
  }
  bool IsOrthogonal(const VekMathVector& other) const {
    return std::abs(*this * other) <= 1.0e-6 * Norm() * other.Norm();
  }
  // From 0 to pi.
  double GetAngleTo(const VekMathVector& other) const {
    return std::atan2((*this ^ other).Norm(), *this * other);
  }
  // Above -pi to pi, counted from this vector to the other, positive when that turns right-handed about
  // `reference`.
  double GetAngleTo(const VekMathVector& other, const VekMathVector& reference) const {
    double angle = GetAngleTo(other);
    return (*this ^ other) * reference < 0 && angle < VekPI ? -angle : angle;
  }
  double AngleTo(const VekMathVector& other) const { return GetAngleTo(other); }
  double AngleTo(const VekMathVector& other, const VekMathVector& reference) const {
    return GetAngleTo(other, reference);
  }
};
constexpr VekMathVector operator*(double factor, const VekMathVector& v) {
  return v * factor;
}

// A vector of length 1; the X axis when it is made from a null vector.
class VekMathDirection : public VekMathVector {
 public:
  constexpr VekMathDirection() : VekMathVector(1, 0, 0) {}
  VekMathDirection(const VekMathVector& vector) : VekMathVector(vector.Normalized()) {}
  VekMathDirection(double x, double y, double z) : VekMathDirection(VekMathVector(x, y, z)) {}
  void SetCoord(double x, double y, double z) { *this = VekMathDirection(x, y, z); }
  void SetX(double) = delete;
  void SetY(double) = delete;
  void SetZ(double) = delete;
};

class VekMathPoint : public VekMathCoordinates {
 public:
  constexpr VekMathPoint(double x = 0, double y = 0, double z = 0) : VekMathCoordinates(x, y, z) {}

  constexpr VekMathVector operator-(const VekMathPoint& p) const { return {x_ - p.x_, y_ - p.y_, z_ - p.z_}; }
  constexpr VekMathPoint operator+(const VekMathVector& v) const {
    return {x_ + v.GetX(), y_ + v.GetY(), z_ + v.GetZ()};
  }
  constexpr VekMathPoint operator-(const VekMathVector& v) const { return *this + -v; }
  constexpr VekMathPoint operator*(double factor) const { return {x_ * factor, y_ * factor, z_ * factor}; }
  VekMathPoint& operator+=(const VekMathVector& v) { return *this = *this + v; }

  double SquareDistanceTo(const VekMathPoint& other) const { return (*this - other).SquareNorm(); }
  double DistanceTo(const VekMathPoint& other) const { return (*this - other).Norm(); }
};

struct VekMathPointf {
  float x = 0, y = 0, z = 0;

  VekMathPointf() = default;
  VekMathPointf(float x, float y, float z) : x(x), y(y), z(z) {}
  VekMathPointf(const VekMathPoint& p)
      : x(static_cast<float>(p.GetX())), y(static_cast<float>(p.GetY())), z(static_cast<float>(p.GetZ())) {}
  operator VekMathPoint() const { return {x, y, z}; }
};

// Keeps its direction as given: parameter 0 is its origin, 1 its origin plus the direction.
class VekMathLine {
 public:
  VekMathLine() : direction_(1, 0, 0) {}
  VekMathLine(const VekMathPoint& origin, const VekMathVector& direction)
      : origin_(origin), direction_(direction) {}
  // Parameters 0 and 1 are the two points.
  VekMathLine(const VekMathPoint& from, const VekMathPoint& to) : origin_(from), direction_(to - from) {}

  const VekMathPoint& GetOrigin() const { return origin_; }
  const VekMathVector& GetDirection() const { return direction_; }
  VekMathPoint Eval(double parameter) const { return origin_ + direction_ * parameter; }
  // Parameter of the foot of the point.
  double GetParam(const VekMathPoint& point) const {
    double square = direction_.SquareNorm();
    return square == 0 ? 0 : (point - origin_) * direction_ / square;
  }
  VekMathPoint Project(const VekMathPoint& point) const { return Eval(GetParam(point)); }
  double DistanceTo(const VekMathPoint& point) const { return point.DistanceTo(Project(point)); }

 private:
  VekMathPoint origin_;
  VekMathVector direction_;
};

// ---- In a plane ----

class VekMathCoordinates2D {
 public:
  constexpr VekMathCoordinates2D(double x, double y) : x_(x), y_(y) {}
  constexpr double GetX() const { return x_; }
  constexpr double GetY() const { return y_; }
  void GetCoord(double& x, double& y) const {
    x = x_;
    y = y_;
  }
  void SetX(double x) { x_ = x; }
  void SetY(double y) { y_ = y; }
  void SetCoord(double x, double y) {
    x_ = x;
    y_ = y;
  }
  constexpr bool operator==(const VekMathCoordinates2D&) const = default;

 protected:
  double x_, y_;
};

class VekMathVector2D : public VekMathCoordinates2D {
 public:
  constexpr VekMathVector2D(double x = 0, double y = 0) : VekMathCoordinates2D(x, y) {}

  constexpr VekMathVector2D operator+(const VekMathVector2D& v) const { return {x_ + v.x_, y_ + v.y_}; }
  constexpr VekMathVector2D operator-(const VekMathVector2D& v) const { return {x_ - v.x_, y_ - v.y_}; }
  constexpr VekMathVector2D operator-() const { return {-x_, -y_}; }
  constexpr VekMathVector2D operator*(double factor) const { return {x_ * factor, y_ * factor}; }
  constexpr VekMathVector2D operator/(double divisor) const { return {x_ / divisor, y_ / divisor}; }
  constexpr double operator*(const VekMathVector2D& v) const { return x_ * v.x_ + y_ * v.y_; }
  constexpr double operator^(const VekMathVector2D& v) const { return x_ * v.y_ - y_ * v.x_; }

  double SquareNorm() const { return *this * *this; }
  double Norm() const { return std::sqrt(SquareNorm()); }
  // Of length 1; a null vector becomes the X axis.
  VekMathVector2D Normalized() const {
    double square = SquareNorm();
    if (square == 0) return VekMathVector2D(1, 0);
    return square == 1 ? *this : *this / std::sqrt(square);
  }
  void Normalize() { *this = Normalized(); }

  // Within 1.0e-6 radians. A null vector is both to every other one.
  bool IsParallel(const VekMathVector2D& other) const {
    return std::abs(*this ^ other) <= 1.0e-6 * Norm() * other.Norm();
  }
  bool IsOrthogonal(const VekMathVector2D& other) const {
    return std::abs(*this * other) <= 1.0e-6 * Norm() * other.Norm();
  }
  // Above -pi to pi, counted from this vector to the other, positive counter-clockwise.
  double GetAngleTo(const VekMathVector2D& other) const {
    double angle = std::atan2(*this ^ other, *this * other);
    return angle <= -VekPI ? VekPI : angle;
  }
};
constexpr VekMathVector2D operator*(double factor, const VekMathVector2D& v) {
  return v * factor;
}

// A vector of length 1; the X axis when it is made from a null vector.
class VekMathDirection2D : public VekMathVector2D {
 public:
  constexpr VekMathDirection2D() : VekMathVector2D(1, 0) {}
  VekMathDirection2D(const VekMathVector2D& vector) : VekMathVector2D(vector.Normalized()) {}
  VekMathDirection2D(double x, double y) : VekMathDirection2D(VekMathVector2D(x, y)) {}
  void SetCoord(double x, double y) { *this = VekMathDirection2D(x, y); }
  void SetX(double) = delete;
  void SetY(double) = delete;
};

class VekMathPoint2D : public VekMathCoordinates2D {
 public:
  constexpr VekMathPoint2D(double x = 0, double y = 0) : VekMathCoordinates2D(x, y) {}

  constexpr VekMathVector2D operator-(const VekMathPoint2D& p) const { return {x_ - p.x_, y_ - p.y_}; }
  constexpr VekMathPoint2D operator+(const VekMathVector2D& v) const {
    return {x_ + v.GetX(), y_ + v.GetY()};
  }
  constexpr VekMathPoint2D operator-(const VekMathVector2D& v) const { return *this + -v; }
  constexpr VekMathPoint2D operator*(double factor) const { return {x_ * factor, y_ * factor}; }
  VekMathPoint2D& operator+=(const VekMathVector2D& v) { return *this = *this + v; }

  double SquareDistanceTo(const VekMathPoint2D& other) const { return (*this - other).SquareNorm(); }
  double DistanceTo(const VekMathPoint2D& other) const { return (*this - other).Norm(); }
};

// A line with parameter 0 at its origin and 1 one length further. Axis-line data keep a segment in it, or a
// circle: centre and radius.
class VekMathLine2D {
 public:
  VekMathLine2D() = default;
  VekMathLine2D(const VekMathPoint2D& origin, const VekMathVector2D& direction)
      : origin_(origin), direction_(direction), length_(direction.Norm()) {}
  // Parameters 0 and 1 are the two points.
  VekMathLine2D(const VekMathPoint2D& from, const VekMathPoint2D& to) : VekMathLine2D(from, to - from) {}

  // E_INVALIDARG, with the line unchanged, for a null direction or two equal points.
  HRESULT Set(const VekMathPoint2D& origin, const VekMathVector2D& direction) {
    if (direction.SquareNorm() == 0) return E_INVALIDARG;
    *this = VekMathLine2D(origin, direction);
    return S_OK;
  }
  HRESULT Set(const VekMathPoint2D& from, const VekMathPoint2D& to) { return Set(from, to - from); }
  static HRESULT Create(const VekMathPoint2D& origin, const VekMathVector2D& direction, VekMathLine2D& line) {
    return line.Set(origin, direction);
  }
  static HRESULT Create(const VekMathPoint2D& from, const VekMathPoint2D& to, VekMathLine2D& line) {
    return line.Set(from, to);
  }

  const VekMathPoint2D& GetOrigin() const { return origin_; }
  const VekMathDirection2D& GetDirection() const { return direction_; }
  // Of the direction as it was given.
  double GetLength() const { return length_; }
  void SetLength(double length) { length_ = length; }

  VekMathPoint2D Eval(double parameter) const { return origin_ + direction_ * (length_ * parameter); }
  double GetParam(const VekMathPoint2D& point) const {
    return length_ == 0 ? 0 : (point - origin_) * direction_ / length_;
  }
  VekMathPoint2D Project(const VekMathPoint2D& point) const {
    return origin_ + direction_ * ((point - origin_) * direction_);
  }
  double DistanceTo(const VekMathPoint2D& point) const { return std::abs(direction_ ^ (point - origin_)); }
  VekMathPoint2D Symmetric(const VekMathPoint2D& point) const { return point + (Project(point) - point) * 2; }

  // 1 with the parameters of the one common point; 0 parallel, 2 the same line: the parameters stay as they
  // are.
  int Intersect(const VekMathLine2D& other, double& t, double& u) const {
    if (direction_.IsParallel(other.direction_))
      return DistanceTo(other.origin_) <= VekGetDefaultTolerance().GetLength() ? 2 : 0;
    double sine = direction_ ^ other.direction_;
    VekMathVector2D between = other.origin_ - origin_;
    if (length_ != 0) t = (between ^ other.direction_) / sine / length_;
    if (other.length_ != 0) u = (between ^ direction_) / sine / other.length_;
    return 1;
  }

 private:
  VekMathPoint2D origin_;
  VekMathDirection2D direction_;
  double length_ = 1;
};

// ---- Boxes ----

// Empty until a point or a box is added; an empty box meets nothing and holds nothing.
class VekMathBox2D {
 public:
  VekMathBox2D() { SetEmpty(); }
  // Any two opposite corners.
  VekMathBox2D(const VekMathPoint2D& low, const VekMathPoint2D& high) : VekMathBox2D() {
    AddPoint(low);
    AddPoint(high);
  }

  bool IsEmpty() const { return low_.GetX() > high_.GetX() || low_.GetY() > high_.GetY(); }
  void SetEmpty() {
    low_ = {VekMathInfinite, VekMathInfinite};
    high_ = {-VekMathInfinite, -VekMathInfinite};
  }
  const VekMathPoint2D& GetLow() const { return low_; }
  const VekMathPoint2D& GetHigh() const { return high_; }
  // Set both: the box is empty as long as they contradict each other.
  void SetLow(const VekMathPoint2D& low) { low_ = low; }
  void SetHigh(const VekMathPoint2D& high) { high_ = high; }
  double GetXMin() const { return low_.GetX(); }
  double GetYMin() const { return low_.GetY(); }
  double GetXMax() const { return high_.GetX(); }
  double GetYMax() const { return high_.GetY(); }

  void AddPoint(const VekMathPoint2D& p) {
    low_ = {std::min(low_.GetX(), p.GetX()), std::min(low_.GetY(), p.GetY())};
    high_ = {std::max(high_.GetX(), p.GetX()), std::max(high_.GetY(), p.GetY())};
  }
  void AddBox(const VekMathBox2D& box) {
    if (box.IsEmpty()) return;
    AddPoint(box.low_);
    AddPoint(box.high_);
  }
  // Moves every side outwards, or inwards for a negative distance.
  void Inflate(double distance) {
    if (IsEmpty()) return;
    low_ += {-distance, -distance};
    high_ += {distance, distance};
  }
  void SetToIntersection(const VekMathBox2D& box) {
    low_ = {std::max(GetXMin(), box.GetXMin()), std::max(GetYMin(), box.GetYMin())};
    high_ = {std::min(GetXMax(), box.GetXMax()), std::min(GetYMax(), box.GetYMax())};
    if (IsEmpty()) SetEmpty();
  }

  // The boundary belongs to the box.
  bool Contains(const VekMathPoint2D& p) const {
    return p.GetX() >= GetXMin() && p.GetX() <= GetXMax() && p.GetY() >= GetYMin() && p.GetY() <= GetYMax();
  }
  // Boxes that touch meet, and those no farther apart than the tolerance.
  bool Intersects(const VekMathBox2D& box, double tolerance = 0) const {
    return !IsEmpty() && !box.IsEmpty() && GetXMin() - tolerance <= box.GetXMax() &&
           box.GetXMin() - tolerance <= GetXMax() && GetYMin() - tolerance <= box.GetYMax() &&
           box.GetYMin() - tolerance <= GetYMax();
  }
  bool IntersectsSegment(const VekMathPoint2D& a, const VekMathPoint2D& b) const {
    if (!Intersects(VekMathBox2D(a, b))) return false;
    // Their boxes meet: only a line with all four corners on one side misses.
    VekMathVector2D along = b - a;
    double sides[] = {along ^ (low_ - a), along ^ (high_ - a),
                      along ^ (VekMathPoint2D(GetXMin(), GetYMax()) - a),
                      along ^ (VekMathPoint2D(GetXMax(), GetYMin()) - a)};
    return *std::min_element(sides, sides + 4) <= 0 && *std::max_element(sides, sides + 4) >= 0;
  }

 private:
  VekMathPoint2D low_, high_;
};

class VekMathPlane;

// Empty until a point or a box is added; an empty box meets nothing and holds nothing.
class VekMathBox {
 public:
  VekMathBox() { SetEmpty(); }
  // Any two opposite corners.
  VekMathBox(const VekMathPoint& low, const VekMathPoint& high) : VekMathBox() {
    AddPoint(low);
    AddPoint(high);
  }

  bool IsEmpty() const {
    return low_.GetX() > high_.GetX() || low_.GetY() > high_.GetY() || low_.GetZ() > high_.GetZ();
  }
  void SetEmpty() {
    low_ = {VekMathInfinite, VekMathInfinite, VekMathInfinite};
    high_ = low_ * -1;
  }
  const VekMathPoint& GetLow() const { return low_; }
  const VekMathPoint& GetHigh() const { return high_; }
  double GetXMin() const { return low_.GetX(); }
  double GetYMin() const { return low_.GetY(); }
  double GetZMin() const { return low_.GetZ(); }
  double GetXMax() const { return high_.GetX(); }
  double GetYMax() const { return high_.GetY(); }
  double GetZMax() const { return high_.GetZ(); }

  void AddPoint(const VekMathPoint& p) {
    low_ = {std::min(GetXMin(), p.GetX()), std::min(GetYMin(), p.GetY()), std::min(GetZMin(), p.GetZ())};
    high_ = {std::max(GetXMax(), p.GetX()), std::max(GetYMax(), p.GetY()), std::max(GetZMax(), p.GetZ())};
  }
  void AddBox(const VekMathBox& box) {
    if (box.IsEmpty()) return;
    AddPoint(box.low_);
    AddPoint(box.high_);
  }
  // Moves every side outwards, or inwards for a negative distance.
  void Inflate(double distance) {
    if (IsEmpty()) return;
    low_ += {-distance, -distance, -distance};
    high_ += {distance, distance, distance};
  }

  // 0 to 7: x changes fastest, then y, then z.
  VekMathPoint GetCorner(int corner) const {
    return {corner & 1 ? GetXMax() : GetXMin(), corner & 2 ? GetYMax() : GetYMin(),
            corner & 4 ? GetZMax() : GetZMin()};
  }
  VekMathPoint GetCenter() const { return low_ + (high_ - low_) * 0.5; }
  // Length of the diagonal, and volume; 0 for an empty box.
  double GetDiagonal() const { return IsEmpty() ? 0 : low_.DistanceTo(high_); }
  double GetVolume() const {
    VekMathVector size = high_ - low_;
    return IsEmpty() ? 0 : size.GetX() * size.GetY() * size.GetZ();
  }

  bool Contains(const VekMathPoint& p) const {
    return p.GetX() >= GetXMin() && p.GetX() <= GetXMax() && p.GetY() >= GetYMin() && p.GetY() <= GetYMax() &&
           p.GetZ() >= GetZMin() && p.GetZ() <= GetZMax();
  }
  // Boxes that touch meet, and those no farther apart than the tolerance.
  bool Intersects(const VekMathBox& box, double tolerance = 0) const {
    return !IsEmpty() && !box.IsEmpty() && GetXMin() - tolerance <= box.GetXMax() &&
           box.GetXMin() - tolerance <= GetXMax() && GetYMin() - tolerance <= box.GetYMax() &&
           box.GetYMin() - tolerance <= GetYMax() && GetZMin() - tolerance <= box.GetZMax() &&
           box.GetZMin() - tolerance <= GetZMax();
  }
  inline bool Intersects(const VekMathPlane& plane) const;
  // Smallest and largest parameter of the box on the line; both stay as they are for an empty box.
  void ProjectOnLine(const VekMathLine& line, double& min, double& max) const {
    if (IsEmpty()) return;
    min = max = line.GetParam(low_);
    for (int corner = 1; corner < 8; ++corner) {
      double parameter = line.GetParam(GetCorner(corner));
      min = std::min(min, parameter);
      max = std::max(max, parameter);
    }
  }
  inline VekMathBox2D ProjectOnPlane(const VekMathPlane& plane) const;

 private:
  VekMathPoint low_, high_;
};

// ---- Planes and frames ----

// Origin and two directions, which get length 1 and otherwise stay as given. The normal is first ^ second.
class VekMathPlane {
 public:
  VekMathPlane() : second_(0, 1, 0) {}
  VekMathPlane(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second)
      : origin_(origin), first_(first), second_(second) {}
  // Origin in the first point, first direction towards the second one, and the third one on the side of the
  // second direction, which is at right angles to the first.
  VekMathPlane(const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c)
      : origin_(a), first_(b - a), second_(((b - a) ^ (c - a)).Normalized() ^ first_) {}

  // E_INVALIDARG, with the plane unchanged, for parallel directions.
  HRESULT Set(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second) {
    if (first.IsParallel(second)) return E_INVALIDARG;
    *this = VekMathPlane(origin, first, second);
    return S_OK;
  }
  const VekMathPoint& GetOrigin() const { return origin_; }
  void SetOrigin(const VekMathPoint& origin) { origin_ = origin; }
  const VekMathDirection& GetFirstDirection() const { return first_; }
  const VekMathDirection& GetSecondDirection() const { return second_; }
  void GetDirections(VekMathVector& first, VekMathVector& second) const {
    first = first_;
    second = second_;
  }
  void SetVectors(const VekMathVector& first, const VekMathVector& second) {
    first_ = first;
    second_ = second;
  }
  VekMathDirection GetNormal() const { return first_ ^ second_; }

  // The foot in space.
  VekMathPoint Project(const VekMathPoint& point) const {
    VekMathDirection normal = GetNormal();
    return point - normal * ((point - origin_) * normal);
  }
  void Project(const VekMathPoint& point, double& u, double& v) const {
    u = (point - origin_) * first_;
    v = (point - origin_) * second_;
  }
  VekMathPoint Eval(double u, double v) const { return origin_ + first_ * u + second_ * v; }
  double DistanceTo(const VekMathPoint& point) const { return std::abs((point - origin_) * GetNormal()); }

  // False, with the line unchanged, when the planes are parallel. The line's direction has length 1.
  bool Intersect(const VekMathPlane& other, VekMathLine& line) const {
    VekMathDirection n1 = GetNormal(), n2 = other.GetNormal();
    if (n1.IsParallel(n2)) return false;
    VekMathDirection along = n1 ^ n2;
    VekMathVector towards = n1 ^ along;  // lies in this plane and leads to the other one
    double step = (other.origin_ - origin_) * n2 / (towards * n2);
    line = VekMathLine(origin_ + towards * step, along);
    return true;
  }
  // False, with u and v unchanged, when the line is parallel: the sine of its angle to the plane is not above
  // the tolerance.
  bool Intersect(const VekMathLine& line, double& u, double& v, double tolerance = 1.0e-6) const {
    VekMathDirection normal = GetNormal();
    double slope = line.GetDirection() * normal;
    if (std::abs(slope) <= tolerance * line.GetDirection().Norm()) return false;
    Project(line.Eval((origin_ - line.GetOrigin()) * normal / slope), u, v);
    return true;
  }

  // Both need transformations.h.
  inline void Rotate(const VekMathLine& axis, double angle);
  inline void Transform(const VekMathTransformation& transformation);

 private:
  VekMathPoint origin_;
  VekMathDirection first_, second_;
};

inline bool VekMathBox::Intersects(const VekMathPlane& plane) const {
  if (IsEmpty()) return false;
  double min = 0, max = 0;
  ProjectOnLine(VekMathLine(plane.GetOrigin(), plane.GetNormal()), min, max);
  return min <= 0 && max >= 0;
}

inline VekMathBox2D VekMathBox::ProjectOnPlane(const VekMathPlane& plane) const {
  VekMathBox2D box;
  for (int corner = 0; corner < 8 && !IsEmpty(); ++corner) {
    double u = 0, v = 0;
    plane.Project(GetCorner(corner), u, v);
    box.AddPoint({u, v});
  }
  return box;
}

// Origin and three directions; the model's own axes when made empty.
class VekMathAxis {
 public:
  VekMathAxis() : v_(0, 1, 0), w_(0, 0, 1) {}

  // E_INVALIDARG, with the axes unchanged, when the three lie in one plane.
  HRESULT Set(const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v,
              const VekMathVector& w) {
    if (u.IsParallel(v) || (u ^ v).IsOrthogonal(w)) return E_INVALIDARG;
    origin_ = origin;
    u_ = u;
    v_ = v;
    w_ = w;
    return S_OK;
  }
  const VekMathPoint& GetOrigin() const { return origin_; }
  const VekMathDirection& GetFirstDirection() const { return u_; }
  const VekMathDirection& GetSecondDirection() const { return v_; }
  const VekMathDirection& GetThirdDirection() const { return w_; }

 private:
  VekMathPoint origin_;
  VekMathDirection u_, v_, w_;
};

// Two directions at right angles.
class VekMathAxis2D {
 public:
  VekMathAxis2D() : second_(0, 1) {}

  // E_INVALIDARG, with the axes unchanged, for parallel or null directions. The second one is set at right
  // angles to the first, on the side where it was given.
  HRESULT Set(const VekMathVector2D& first, const VekMathVector2D& second) {
    if (first.IsParallel(second)) return E_INVALIDARG;
    first_ = first;
    double side = (first ^ second) > 0 ? 1 : -1;
    second_ = VekMathVector2D(-first_.GetY(), first_.GetX()) * side;
    return S_OK;
  }
  const VekMathDirection2D& GetFirstDirection() const { return first_; }
  const VekMathDirection2D& GetSecondDirection() const { return second_; }

 private:
  VekMathDirection2D first_, second_;
};

class VekMathCircle {
 public:
  VekMathCircle() : plane_(), radius_(1) {}
  VekMathCircle(const VekMathPoint& center, const VekMathVector& first, const VekMathVector& second,
                double radius)
      : plane_(center, first, second), radius_(radius) {}

  const VekMathPoint& GetCenter() const { return plane_.GetOrigin(); }
  const VekMathDirection& GetFirstDirection() const { return plane_.GetFirstDirection(); }
  const VekMathDirection& GetSecondDirection() const { return plane_.GetSecondDirection(); }
  double GetRadius() const { return radius_; }

  // The number of parameters of the line, ascending, where it meets the arc between the two angles. Both ends
  // of parameters and angles count; a line that touches within the tolerance does so once.
  int Intersect(const VekMathLine& line, double tmin, double tmax, double amin, double amax, double tolerance,
                double t[2]) const {
    VekMathVector start = line.GetOrigin() - GetCenter(), step = line.GetDirection();
    VekMathDirection normal = plane_.GetNormal();
    VekMathVector flatStart = start - normal * (start * normal), flatStep = step - normal * (step * normal);
    double square = flatStep.SquareNorm();
    double candidates[2];
    int count = 1;
    if (square <= 1.0e-12 * step.SquareNorm()) {  // it pierces the circle's plane at a right angle
      double slope = step * normal;
      if (slope == 0) return 0;
      candidates[0] = -(start * normal) / slope;
    } else {
      double middle = -(flatStart * flatStep) / square;
      double distance = (flatStart + flatStep * middle).Norm();
      if (distance > radius_ + tolerance) return 0;
      double half = std::sqrt(std::max(0.0, radius_ * radius_ - distance * distance) / square);
      candidates[0] = middle;
      if (distance < radius_ - tolerance) {
        candidates[0] = middle - half;
        candidates[1] = middle + half;
        count = 2;
      }
    }
    int found = 0;
    for (int i = 0; i < count; ++i)
      if (candidates[i] >= tmin && candidates[i] <= tmax &&
          HoldsPoint(line.Eval(candidates[i]), amin, amax, tolerance))
        t[found++] = candidates[i];
    return found;
  }

 private:
  bool HoldsPoint(const VekMathPoint& point, double amin, double amax, double tolerance) const {
    double u = 0, v = 0;
    plane_.Project(point, u, v);
    if (plane_.DistanceTo(point) > tolerance || std::abs(std::hypot(u, v) - radius_) > tolerance)
      return false;
    double slack = radius_ > 0 ? tolerance / radius_ : 0;
    double turns =
        std::ceil((amin - slack - std::atan2(v, u)) / (2 * VekPI));  // into the first turn from amin on
    return std::atan2(v, u) + turns * 2 * VekPI <= amax + slack;
  }

  VekMathPlane plane_;
  double radius_;
};
