// Which triangle is nearest to the eye, in each cell of a grid.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <vector>

// Column 0 and row 0 are at the smallest x and y; cell (i, j) covers [i, i + 1) × [j, j + 1), and is judged
// at its middle. A greater depth is nearer to the eye.
class VekDepthBuffer {
 public:
  struct Cell {
    float depth = kFar;
    int body = -1, face = -1;  // of the nearest triangle; -1 where nothing was drawn
    bool IsEmpty() const { return body < 0; }
  };
  struct Point {
    double x, y, depth;
  };
  static constexpr float kFar = -std::numeric_limits<float>::infinity();

  VekDepthBuffer(int width, int height)
      : width_(std::max(width, 0)), height_(std::max(height, 0)), cells_(std::size_t(width_) * height_) {}

  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  void Clear() { std::fill(cells_.begin(), cells_.end(), Cell()); }
  const Cell& At(int column, int row) const { return cells_[std::size_t(row) * width_ + column]; }
  // The cells of a row, for walks.
  const Cell* GetRow(int row) const { return cells_.data() + std::size_t(row) * width_; }
  bool Contains(int column, int row) const {
    return column >= 0 && row >= 0 && column < width_ && row < height_;
  }

  // Of two triangles at the same depth that with the lower body stays, then that with the lower face, in
  // whatever order they are drawn; faces below 0 come last. Triangles that share an edge leave no gap between
  // them, and none is drawn twice. One that is seen from the side, or not finite, draws nothing.
  void DrawTriangle(Point a, Point b, Point c, int body, int face);
  // A stretch of one row, from left to right.
  void DrawSpan(const Point& from, const Point& to, int body, int face) {
    const int row = static_cast<int>(std::floor(from.y));
    if (row < 0 || row >= height_ || !(from.x < to.x)) return;
    DrawCells(row, FirstCell(from.x, width_), FirstCell(to.x, width_), from,
              (to.depth - from.depth) / (to.x - from.x), body, face);
  }

 private:
  // Where the edge from `low` to `high` crosses the middle of a row. Neighbours compute the same number.
  static double Cross(const Point& low, const Point& high, double y) {
    return low.x + (y - low.y) * ((high.x - low.x) / (high.y - low.y));
  }
  // First cell whose middle is not before the coordinate, cut to the grid.
  static int FirstCell(double coordinate, int size) {
    return static_cast<int>(std::clamp(std::ceil(coordinate - 0.5), 0.0, double(size)));
  }

  static bool ComesFirst(int body, int face, const Cell& other) {
    if (body != other.body) return body < other.body;
    if ((face < 0) != (other.face < 0)) return other.face < 0;
    return std::abs(face) < std::abs(other.face);
  }

  // `on`: any place of the row with its depth.
  void DrawCells(int row, int first, int end, const Point& on, double slope, int body, int face) {
    double depth = on.depth + (first + 0.5 - on.x) * slope;
    Cell* cell = cells_.data() + std::size_t(row) * width_ + first;
    for (; first < end; ++first, ++cell, depth += slope) {
      const float here = static_cast<float>(depth);
      if (here > cell->depth || (here == cell->depth && ComesFirst(body, face, *cell)))
        *cell = {here, body, face};
    }
  }

  int width_, height_;
  std::vector<Cell> cells_;
};

inline void VekDepthBuffer::DrawTriangle(Point a, Point b, Point c, int body, int face) {
  // Of a large model, most of it lies beside a tile.
  if (std::max({a.y, b.y, c.y}) < 0 || std::min({a.y, b.y, c.y}) > height_ || std::max({a.x, b.x, c.x}) < 0 ||
      std::min({a.x, b.x, c.x}) > width_)
    return;
  double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
  if (!std::isfinite(area) || area == 0 || !std::isfinite(a.depth + b.depth + c.depth)) return;
  double slopeX = ((b.depth - a.depth) * (c.y - a.y) - (c.depth - a.depth) * (b.y - a.y)) / area;
  double slopeY = ((c.depth - a.depth) * (b.x - a.x) - (b.depth - a.depth) * (c.x - a.x)) / area;
  const Point origin = a;

  // From the lowest corner up, so that an edge is computed alike in both of its triangles.
  auto below = [](const Point& p, const Point& q) { return p.y < q.y || (p.y == q.y && p.x < q.x); };
  if (below(b, a)) std::swap(a, b);
  if (below(c, b)) std::swap(b, c);
  if (below(b, a)) std::swap(a, b);

  int end = FirstCell(c.y, height_);
  for (int row = FirstCell(a.y, height_); row < end; ++row) {
    double y = row + 0.5;
    double first = Cross(a, c, y);
    double second = y < b.y ? Cross(a, b, y) : Cross(b, c, y);
    int column = FirstCell(std::min(first, second), width_),
        last = FirstCell(std::max(first, second), width_);
    const Point on = {origin.x, y, origin.depth + (y - origin.y) * slopeY};
    DrawCells(row, column, last, on, slopeX, body, face);
  }
}
