// Regions of a view that 2D curves enclose, found on a grid of cells where exact geometry would answer badly.
#pragma once

#include <memory>
#include <vector>

#include "platform/drafting/views.h"
#include "platform/math/basics.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/curves.h"

// Cells remember which curve passed through them. Columns run along x, rows along y, both from 0.
class VekGenCurveGrid {
 public:
  enum Code { kEmpty = -1, kFilled = -2, kInside = -3 };
  enum FillMode { kEmptyToFilled, kEmptyToInside, kInsideToFilled };
  struct Cell {
    int x, y;
  };

  VekGenCurveGrid(int columns, int rows);
  int GetNbColumns() const { return columns_; }
  int GetNbRows() const { return rows_; }
  // The part of the view that the cells cover.
  void SetBox(double xmin, double xmax, double ymin, double ymax);
  Cell PointToCell(double x, double y) const;
  VekMathPoint2D CellToPoint(int x, int y) const;
  int LengthToCells(double length) const;

  void SetCell(int x, int y, int value);
  int GetCell(int x, int y) const;  // kEmpty outside

  // A curve number of 0 or more. A cell that another curve passes too keeps both, and `value` below 0 takes
  // the cell for the curve -value alone.
  void Plot(int x, int y, int value);
  void DrawLine(Cell from, Cell to, int value);
  void DrawCircle(Cell center, int radius, int value);
  // From start to end on the side of `middle`.
  void DrawArc(Cell center, int radius, Cell start, Cell end, Cell middle, int value);

  // Everything that hangs together with the cell, by its sides.
  void SeedFill(int x, int y, FillMode mode);
  // Turns the filled cells back to empty ones.
  void ResetFilled();
  // Marks the curves 1 to `count` that touch the filled cells.
  std::vector<bool> CollectAdjacentCurves(int count) const;
  // The chain of cells around the region, in order; empty when there is no such region, or no way around it.
  std::vector<Cell> TraceContour(int region) const;

 private:
  static constexpr int kFirstList = -100;  // the cell is shared: -100 - value is the number of its list
  bool Contains(int x, int y) const { return x >= 0 && y >= 0 && x < columns_ && y < rows_; }
  int& At(int x, int y) { return cells_[std::size_t(y) * columns_ + x]; }
  const int& At(int x, int y) const { return cells_[std::size_t(y) * columns_ + x]; }
  bool TouchesRegion(int x, int y, int region) const;
  void NoteFilled(Cell cell);

  int columns_, rows_;
  double xmin_ = 0, xmax_ = 1, ymin_ = 0, ymax_ = 1;
  std::vector<int> cells_;
  std::vector<std::vector<int>> shared_;
  Cell low_, high_;  // around all filled cells, so that nobody looks for a small region in the whole grid
};

// Set it up, `BuildGrid`, draw, mark regions and ask for their contours. Curves are numbered from 1. A value
// k draws the curve k; -k draws its middle only and makes it a reference: only regions at references have a
// contour.
class VekGenCurveFilter {
 public:
  using Curves = std::vector<IDMCurve2D*>;  // by number, 0 unused; entries may be null
  using Contour = std::vector<VekMathPoint2D>;

  explicit VekGenCurveFilter(Curves curves = {}) : curves_(std::move(curves)) {}
  void SetMinCellSize(double size) {
    if (size > 0) cellSize_ = size;
  }
  void SetMaxCells(int cells) { maxCells_ = cells; }  // in one direction
  void SetBox(double xmin, double xmax, double ymin, double ymax);

  void BuildGrid();
  void DrawSegment(double x1, double y1, double x2, double y2, int value);
  void DrawPolyline(const std::vector<VekMathPoint2D>& points, int value);
  void DrawCurve(IDMCurve2D* curve, int value);

  // Notes what the drawing encloses so far …
  HRESULT MarkEnclosedRegions();
  // … and then marks the regions that were not enclosed then.
  HRESULT MarkInteriorRegions();
  // Contours of the marked regions at reference curves; `values` by curve number. At most 100.
  HRESULT ExtractRegionContours(const std::vector<int>& values, std::vector<Contour>& contours);
  const VekGenCurveGrid* GetGrid() const { return grid_.get(); }

 private:
  bool HasGrid() const;
  void DrawCircle(IDMCurve2D* curve, int value);
  void SampleCurve(IDMCurve2D* curve, double start, double end, int count, int value);

  Curves curves_;
  double cellSize_ = 1;  // at least, until the grid is built
  int maxCells_ = 1000;
  bool boxIsSet_ = false;
  double xmin_ = 0, xmax_ = 1, ymin_ = 0, ymax_ = 1;
  std::unique_ptr<VekGenCurveGrid> grid_, mask_;
};
