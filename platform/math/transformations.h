// Matrices, transformations and sets of points. Columns and rows count from 1, points of a set from 0.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/lists.h"

// Three columns; the identity when made empty.
class VekMath3x3Matrix {
 public:
  VekMath3x3Matrix() : columns_{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}} {}
  VekMath3x3Matrix(const VekMathVector& first, const VekMathVector& second, const VekMathVector& third)
      : columns_{first, second, third} {}

  const VekMathVector& GetColumn(int column) const { return columns_[column - 1]; }
  void SetColumn(int column, const VekMathVector& values) { columns_[column - 1] = values; }
  double GetCoef(int row, int column) const {
    const VekMathVector& v = columns_[column - 1];
    if (row == 1) return v.GetX();
    return row == 2 ? v.GetY() : v.GetZ();
  }
  void SetCoef(int row, int column, double value) {
    VekMathVector& v = columns_[column - 1];
    if (row == 1)
      v.SetX(value);
    else if (row == 2)
      v.SetY(value);
    else
      v.SetZ(value);
  }

  VekMathVector operator*(const VekMathVector& v) const {
    return columns_[0] * v.GetX() + columns_[1] * v.GetY() + columns_[2] * v.GetZ();
  }
  // Applies `other` first.
  VekMath3x3Matrix operator*(const VekMath3x3Matrix& other) const {
    return {*this * other.columns_[0], *this * other.columns_[1], *this * other.columns_[2]};
  }
  double Determinant() const { return (columns_[0] ^ columns_[1]) * columns_[2]; }
  // False, with `inverse` unchanged, when the columns lie in one plane.
  bool Invert(VekMath3x3Matrix& inverse) const {
    double determinant = Determinant();
    if (std::abs(determinant) <= 1.0e-12 * columns_[0].Norm() * columns_[1].Norm() * columns_[2].Norm())
      return false;
    VekMathVector rows[] = {(columns_[1] ^ columns_[2]) / determinant,
                            (columns_[2] ^ columns_[0]) / determinant,
                            (columns_[0] ^ columns_[1]) / determinant};
    inverse = {{rows[0].GetX(), rows[1].GetX(), rows[2].GetX()},
               {rows[0].GetY(), rows[1].GetY(), rows[2].GetY()},
               {rows[0].GetZ(), rows[1].GetZ(), rows[2].GetZ()}};
    return true;
  }

 private:
  VekMathVector columns_[3];
};

// A matrix and a translation, kept as given: nothing is normalised or checked. `A * B` applies B first.
class VekMathTransformation {
 public:
  VekMathTransformation() = default;
  VekMathTransformation(const VekMath3x3Matrix& matrix, const VekMathVector& translation)
      : matrix_(matrix), translation_(translation) {}
  explicit VekMathTransformation(const VekMathVector& translation) : translation_(translation) {}
  // Right-handed rotation about an axis.
  VekMathTransformation(double angle, const VekMathPoint& point, const VekMathDirection& axis) {
    double cosine = std::cos(angle), sine = std::sin(angle);
    for (int column = 1; column <= 3; ++column) {
      const VekMathVector e = matrix_.GetColumn(column);
      matrix_.SetColumn(column, e * cosine + (axis ^ e) * sine + axis * (axis * e * (1 - cosine)));
    }
    VekMathVector arm = point - VekMathPoint();
    translation_ = arm - matrix_ * arm;
  }
  VekMathTransformation(const VekMathLine& axis, double angle)
      : VekMathTransformation(angle, axis.GetOrigin(), axis.GetDirection()) {}
  // Carries `from` onto `to`.
  VekMathTransformation(const VekMathAxis& from, const VekMathAxis& to) {
    auto frame = [](const VekMathAxis& axis) {
      return VekMathTransformation(
          {axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection()},
          axis.GetOrigin() - VekMathPoint());
    };
    *this = frame(to) * frame(from).Inverse();
  }

  VekMathVector operator*(const VekMathVector& v) const { return matrix_ * v; }
  VekMathDirection operator*(const VekMathDirection& d) const { return matrix_ * d; }
  VekMathPoint operator*(const VekMathPoint& p) const {
    return VekMathPoint() + matrix_ * (p - VekMathPoint()) + translation_;
  }
  VekMathPlane operator*(const VekMathPlane& plane) const {
    return {*this * plane.GetOrigin(), matrix_ * plane.GetFirstDirection(),
            matrix_ * plane.GetSecondDirection()};
  }
  VekMathTransformation operator*(const VekMathTransformation& other) const {
    return {matrix_ * other.matrix_, matrix_ * other.translation_ + translation_};
  }

  // 0, with `inverse` unchanged, when there is none.
  int Invert(VekMathTransformation& inverse) const {
    VekMath3x3Matrix matrix;
    if (!matrix_.Invert(matrix)) return 0;
    inverse = {matrix, -(matrix * translation_)};
    return 1;
  }
  // The identity when there is none: ask Invert where that can happen.
  VekMathTransformation Inverse() const {
    VekMathTransformation inverse;
    Invert(inverse);
    return inverse;
  }

  const VekMath3x3Matrix& GetMatrix() const { return matrix_; }
  void SetMatrix(const VekMath3x3Matrix& matrix) { matrix_ = matrix; }
  const VekMathVector& GetVector() const { return translation_; }
  void SetVector(const VekMathVector& translation) { translation_ = translation; }
  const VekMathVector& GetColumn(int column) const { return matrix_.GetColumn(column); }
  void SetColumn(int column, const VekMathVector& values) { matrix_.SetColumn(column, values); }

  // The matrix row by row, then the translation.
  void GetCoef(double* coefficients, int count = 12) const {
    for (int i = 0; i < count && i < 12; ++i)
      coefficients[i] = i < 9 ? matrix_.GetCoef(i / 3 + 1, i % 3 + 1) : Translation(i - 9);
  }
  void SetCoef(const double* coefficients, int count = 12) {
    for (int i = 0; i < count && i < 9; ++i) matrix_.SetCoef(i / 3 + 1, i % 3 + 1, coefficients[i]);
    if (count > 9) translation_.SetX(coefficients[9]);
    if (count > 10) translation_.SetY(coefficients[10]);
    if (count > 11) translation_.SetZ(coefficients[11]);
  }
  // No coefficient is farther from the identity's than the tolerance.
  bool IsIdentity(double tolerance = 1.0e-9) const {
    double coefficients[12];
    GetCoef(coefficients);
    for (int i = 0; i < 12; ++i)
      if (!(std::abs(coefficients[i] - (i == 0 || i == 4 || i == 8)) <= tolerance)) return false;
    return true;
  }

 private:
  double Translation(int i) const {
    if (i == 0) return translation_.GetX();
    return i == 1 ? translation_.GetY() : translation_.GetZ();
  }

  VekMath3x3Matrix matrix_;
  VekMathVector translation_;
};

inline void VekMathPlane::Transform(const VekMathTransformation& transformation) {
  *this = transformation * *this;
}
inline void VekMathPlane::Rotate(const VekMathLine& axis, double angle) {
  Transform(VekMathTransformation(axis, angle));
}

// A translation or a rotation in the plane, or several of them. `A * B` applies B first.
class VekMathTransformation2D {
 public:
  VekMathTransformation2D() = default;
  explicit VekMathTransformation2D(const VekMathVector2D& translation) : translation_(translation) {}
  // Counter-clockwise about a point.
  VekMathTransformation2D(double angle, const VekMathPoint2D& center)
      : cosine_(std::cos(angle)), sine_(std::sin(angle)) {
    VekMathVector2D arm = center - VekMathPoint2D();
    translation_ = arm - *this * arm;
  }

  VekMathVector2D operator*(const VekMathVector2D& v) const {
    return {cosine_ * v.GetX() - sine_ * v.GetY(), sine_ * v.GetX() + cosine_ * v.GetY()};
  }
  VekMathPoint2D operator*(const VekMathPoint2D& p) const {
    return VekMathPoint2D() + *this * (p - VekMathPoint2D()) + translation_;
  }
  VekMathTransformation2D operator*(const VekMathTransformation2D& other) const {
    VekMathTransformation2D product(*this * other.translation_ + translation_);
    product.cosine_ = cosine_ * other.cosine_ - sine_ * other.sine_;
    product.sine_ = sine_ * other.cosine_ + cosine_ * other.sine_;
    return product;
  }
  bool IsIdentity() const { return cosine_ == 1 && sine_ == 0 && translation_.SquareNorm() == 0; }

 private:
  double cosine_ = 1, sine_ = 0;
  VekMathVector2D translation_;
};

// Counter-clockwise, by an angle in radians.
inline VekMathVector2D VekTurn(const VekMathVector2D& vector, double angle) {
  return VekMathTransformation2D(angle, {}) * vector;
}

// Placement of a representation: three axes in single precision, and an origin in double, as a part may stand
// kilometres away. Here `A * B` applies A first.
class Vek4x4Matrix {
 public:
  Vek4x4Matrix() = default;
  Vek4x4Matrix(const VekMathVector& first, const VekMathVector& second, const VekMathVector& third,
               const VekMathPoint& origin) {
    SetComponents(first, second, third, origin);
  }

  void SetComponents(const VekMathVector& first, const VekMathVector& second, const VekMathVector& third,
                     const VekMathPoint& origin) {
    axes_[0] = Narrow(first);
    axes_[1] = Narrow(second);
    axes_[2] = Narrow(third);
    origin_ = origin;
  }
  void GetComponents(VekMathVector& first, VekMathVector& second, VekMathVector& third,
                     VekMathPoint& origin) const {
    first = Axis(0);
    second = Axis(1);
    third = Axis(2);
    origin = origin_;
  }

  VekMathVector operator*(const VekMathVector& v) const { return Widen(Narrow(Apply(v))); }
  // Rounded to single precision as well, but for what stands so far away that this would move it.
  VekMathPoint operator*(const VekMathPoint& p) const {
    constexpr double kFar = 1e5;
    const VekMathVector placed = origin_ - VekMathPoint() + Apply(p - VekMathPoint());
    return placed.SquareNorm() < kFar * kFar ? VekMathPoint(Narrow(placed)) : VekMathPoint() + placed;
  }
  Vek4x4Matrix operator*(const Vek4x4Matrix& next) const {
    return {next.Apply(Axis(0)), next.Apply(Axis(1)), next.Apply(Axis(2)), next * origin_};
  }

  // 0, with the matrix unchanged, when there is no inverse.
  int Invert() {
    VekMathTransformation inverse;
    if (!VekMathTransformation({Axis(0), Axis(1), Axis(2)}, origin_ - VekMathPoint()).Invert(inverse))
      return 0;
    SetComponents(inverse.GetColumn(1), inverse.GetColumn(2), inverse.GetColumn(3),
                  VekMathPoint() + inverse.GetVector());
    return 1;
  }
  // A copy of this matrix when there is none.
  Vek4x4Matrix Inverse() const {
    Vek4x4Matrix inverse = *this;
    inverse.Invert();
    return inverse;
  }

 private:
  static VekMathPointf Narrow(const VekMathCoordinates& c) {
    return VekMathPoint(c.GetX(), c.GetY(), c.GetZ());
  }
  static VekMathVector Widen(const VekMathPointf& p) { return {p.x, p.y, p.z}; }
  VekMathVector Axis(int i) const { return Widen(axes_[i]); }
  VekMathVector Apply(const VekMathVector& v) const {
    return Axis(0) * v.GetX() + Axis(1) * v.GetY() + Axis(2) * v.GetZ();
  }

  VekMathPointf axes_[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  VekMathPoint origin_;
};

// Points of two or three coordinates, in order.
class VekMathSetOfPointsND {
 public:
  explicit VekMathSetOfPointsND(int dimension, int capacity = 0) : dimension_(dimension) {
    coordinates_.reserve(std::size_t(std::max(capacity, 0)) * dimension);
  }

  int GetDimension() const { return dimension_; }
  int GetNbPoints() const { return static_cast<int>(coordinates_.size()) / dimension_; }
  // Valid until the set changes.
  const double* GetPoint(int point) const { return coordinates_.data() + std::size_t(point) * dimension_; }
  // Appends always; the tolerance is kept with the set.
  void AddPoint(const double* point, double tolerance = 0) {
    InsertBefore(GetNbPoints(), point);
    tolerance_ = tolerance;
  }
  double GetTolerance() const { return tolerance_; }
  void InsertBefore(int position, const double* point) {
    coordinates_.insert(coordinates_.begin() + std::ptrdiff_t(position) * dimension_, point,
                        point + dimension_);
  }
  void InsertAfter(int position, const double* point) { InsertBefore(position + 1, point); }

  // Keeps the first of neighbours that are no farther apart than the tolerance.
  void RemoveCoincidentPoints(double tolerance);
  // 1 when all points lie within the tolerance of one line. Only the `count` listed coordinates, which count
  // from 0, are looked at.
  int IsLinear(int count, const int* coordinates, double tolerance, const VekTolerance* = nullptr) const;
  // Where a point is to the polygon of the first two coordinates, which closes itself: -1 inside, 0 on the
  // boundary, 1 outside. `tolerances` are those in x and in y.
  int PointPosition(const double* point, const double* tolerances, int = 0, int = 0, int = 0, int = 1) const;
  // The circle through three of the points; E_FAIL, with the outputs unchanged, when they lie on a line.
  HRESULT FindCircle(const int index[3], double fitTolerance, double, const VekTolerance&,
                     VekMathPoint& center, double& radius) const;

 private:
  int dimension_;
  double tolerance_ = 0;
  std::vector<double> coordinates_;
};

// Grows as it is filled; counts from 0.
class VekMathArrayOfIntegers {
 public:
  void Append(int value) { values_.push_back(value); }
  int Size() const { return static_cast<int>(values_.size()); }
  int& operator[](int i) { return values_[i]; }
  int operator[](int i) const { return values_[i]; }

 private:
  std::vector<int> values_;
};

using VekListPtrVekMathTransformation = VekListPtr<VekMathTransformation>;
using VekListPtrVekMathPlane = VekListPtr<VekMathPlane>;
using VekListPtrVekMathLine = VekListPtr<VekMathLine>;
using VekListPtrVekMathPoint2D = VekListPtr<VekMathPoint2D>;
using VekListValVekMathPoint = VekListVal<VekMathPoint>;
using VekListValVekMathPoint2D = VekListVal<VekMathPoint2D>;

// Thrown when a computation runs out of memory.
class VekMathInNoMoreMemory : public VekError {
  VEK_ERROR(VekMathInNoMoreMemory, VekError)
 public:
  VekMathInNoMoreMemory();
};
