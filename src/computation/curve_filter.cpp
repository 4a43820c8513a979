/*
 * Draws curves into a grid of integer cells and finds the regions between them by flood filling.
 * The filter turns curves from view coordinates into lines, circles and arcs of cells; the grid
 * keeps in a cell a state, the number of one curve, or a reference to a list of several. BuildGrid
 * comes before the drawing, and MarkEnclosedRegions before MarkInteriorRegions, which needs its
 * mask. ExtractRegionContours then takes the regions marked as inside, one at a time, and traces
 * those that touch a curve with a negative value.
 */
#include "computation/curve_filter.h"

#include <algorithm>
#include <cmath>

// ---- Grid ----

VekGenCurveGrid::VekGenCurveGrid(int columns, int rows)
    : columns_(columns),
      rows_(rows),
      cells_(std::size_t(columns) * rows, kEmpty),
      low_{columns, rows},
      high_{-1, -1} {}

void VekGenCurveGrid::SetBox(double xmin, double xmax, double ymin, double ymax) {
  xmin_ = xmin;
  xmax_ = xmax;
  ymin_ = ymin;
  ymax_ = ymax;
}
// Adding 0.5 before the cut to an integer rounds to the nearest cell. In a box from 0 to 10 with
// 100 columns, 2.57 becomes 25.7, then 26. The box must have a width and a height, as both are
// divisors.
VekGenCurveGrid::Cell VekGenCurveGrid::PointToCell(double x, double y) const {
  return {static_cast<int>((x - xmin_) / (xmax_ - xmin_) * columns_ + 0.5),
          static_cast<int>((y - ymin_) / (ymax_ - ymin_) * rows_ + 0.5)};
}
// The way back gives the rounded place, not the first point: cell 26 of the same grid is 2.6. The
// clamp keeps rounding errors from leaving the box.
VekMathPoint2D VekGenCurveGrid::CellToPoint(int x, int y) const {
  return {std::clamp(xmin_ + (xmax_ - xmin_) * x / columns_, xmin_, xmax_),
          std::clamp(ymin_ + (ymax_ - ymin_) * y / rows_, ymin_, ymax_)};
}
// Counts in widths of a column. That serves for radii in both directions as long as cells are
// about square, which is why BuildGrid divides both sides by one cell size.
int VekGenCurveGrid::LengthToCells(double length) const {
  return static_cast<int>(columns_ * length / (xmax_ - xmin_) + 0.5);
}

void VekGenCurveGrid::SetCell(int x, int y, int value) {
  if (!Contains(x, y)) return;
  At(x, y) = value;
  // Filled cells widen the bounds within which ResetFilled, CollectAdjacentCurves and TraceContour
  // look for them, so no filled cell may go unnoted.
  if (value == kFilled) NoteFilled({x, y});
}
int VekGenCurveGrid::GetCell(int x, int y) const {
  return Contains(x, y) ? At(x, y) : int(kEmpty);
}

void VekGenCurveGrid::Plot(int x, int y, int value) {
  if (!Contains(x, y)) return;
  int& cell = At(x, y);
  // A negative value replaces whatever the cell holds, a list too, by its positive number. Other
  // values are added to the curves already there.
  if (value < 0) {
    cell = -value;
  } else if (cell <= kFirstList) {
    shared_[kFirstList - cell].push_back(value);
  } else if (cell < 0 || cell == value) {
    cell = value;
  } else {
    // A second curve turns the cell into a list. If it holds 3 and 7 comes, {3, 7} is stored, and
    // the cell refers to it by kFirstList minus its index; a later 9 joins that list. Lists are
    // numbered downwards, so they must be tested for before the plain negative states.
    shared_.push_back({cell, value});
    cell = kFirstList - static_cast<int>(shared_.size() - 1);
  }
}

void VekGenCurveGrid::DrawLine(Cell from, Cell to, int value) {
  const int dx = std::abs(to.x - from.x), dy = -std::abs(to.y - from.y);
  const int stepX = from.x < to.x ? 1 : -1, stepY = from.y < to.y ? 1 : -1;
  // Steps with integers alone and plots both ends. From (0, 0) to (3, 1) the error starts at 2 and
  // the cells are (0, 0), (1, 0), (2, 1) and (3, 1). Both tests use the same doubled error, so one
  // pass may step in x and y together. Such diagonal steps still hold back SeedFill, which spreads
  // through sides and not through corners.
  for (int error = dx + dy;;) {
    Plot(from.x, from.y, value);
    if (from.x == to.x && from.y == to.y) return;
    const int twice = 2 * error;
    if (twice >= dy) {
      error += dy;
      from.x += stepX;
    }
    if (twice <= dx) {
      error += dx;
      from.y += stepY;
    }
  }
}

// Calls `plot` for the cells of a circle about (0, 0).
template <class Plot>
static void WalkCircle(int radius, Plot plot) {
  // Computes an eighth of the circle and mirrors it. For radius 3 that eighth is (0, 3), (1, 3),
  // (2, 2). Cells on the axes and diagonals come more than once, so `plot` must bear repetition.
  for (int x = 0, y = radius, decision = 3 - 2 * radius; x <= y; ++x) {
    for (int sx : {1, -1})
      for (int sy : {1, -1}) {
        plot(sx * x, sy * y);
        plot(sx * y, sy * x);
      }
    // The old y goes into the decision before it is lowered.
    decision += decision >= 0 ? 4 * (x - y--) + 10 : 4 * x + 6;
  }
}

void VekGenCurveGrid::DrawCircle(Cell center, int radius, int value) {
  WalkCircle(radius, [&](int dx, int dy) { Plot(center.x + dx, center.y + dy, value); });
}

void VekGenCurveGrid::DrawArc(Cell center, int radius, Cell start, Cell end, Cell middle, int value) {
  const double dx = end.x - start.x, dy = end.y - start.y, chord = dx * dx + dy * dy;
  // The chord is squared: below 3 the ends are the same cell or neighbours, and no side could be
  // told reliably.
  if (chord < 3) return DrawLine(start, end, value);
  auto side = [&](double x, double y) { return (x - start.x) * -dy + (y - start.y) * dx; };
  const double ofMiddle = side(middle.x, middle.y);
  // `side` gives the distance from the chord times its length, so this asks whether the middle is
  // less than 3 cells away. With ends (0, 0) and (10, 0), a middle at (5, 2) gives 400 < 900 and
  // two lines; at (5, 3) it is 900 and the circle is walked.
  if (ofMiddle * ofMiddle < 9 * chord) {
    DrawLine(start, middle, value);
    return DrawLine(middle, end, value);
  }
  WalkCircle(radius, [&](int cx, int cy) {
    const int x = center.x + cx, y = center.y + cy;
    // Keeps the part of the circle on the same side of the chord as the middle; cells on the chord
    // itself count too, so that the ends are not lost.
    if (side(x, y) * ofMiddle >= 0) Plot(x, y, value);
  });
}

// ---- Regions ----

void VekGenCurveGrid::NoteFilled(Cell cell) {
  low_ = {std::min(low_.x, cell.x), std::min(low_.y, cell.y)};
  high_ = {std::max(high_.x, cell.x), std::max(high_.y, cell.y)};
}

void VekGenCurveGrid::SeedFill(int x, int y, FillMode mode) {
  const int target = mode == kInsideToFilled ? kInside : kEmpty;
  const int fill = mode == kEmptyToInside ? kInside : kFilled;
  // Starting on a cell of another state, or outside the grid, changes nothing.
  if (!Contains(x, y) || At(x, y) != target) return;
  std::vector<Cell> seeds{{x, y}};  // a region may cover the whole grid: no recursion
  while (!seeds.empty()) {
    const Cell seed = seeds.back();
    seeds.pop_back();
    // Another seed's run may have painted this cell since it was pushed.
    if (At(seed.x, seed.y) != target) continue;
    int left = seed.x, right = seed.x;
    while (left > 0 && At(left - 1, seed.y) == target) --left;
    while (right + 1 < columns_ && At(right + 1, seed.y) == target) ++right;
    std::fill(&At(left, seed.y), &At(right, seed.y) + 1, fill);
    // The two ends of a run are enough for the bounds.
    if (fill == kFilled) {
      NoteFilled({left, seed.y});
      NoteFilled({right, seed.y});
    }
    for (int row : {seed.y - 1, seed.y + 1}) {
      if (row < 0 || row >= rows_) continue;
      // One seed for each run of target cells next to the painted one: if columns 2, 3 and 5 of 2
      // to 6 are free, seeds go to 2 and 5. The rest is found when a seed is widened.
      for (int column = left; column <= right; ++column)
        if (At(column, row) == target && (column == left || At(column - 1, row) != target))
          seeds.push_back({column, row});
    }
  }
}

void VekGenCurveGrid::ResetFilled() {
  // Filled cells become empty and not inside again, so the scan in ExtractRegionContours does not
  // meet the same region twice. With nothing filled the bounds are reversed and the loop does not
  // run.
  for (int y = low_.y; y <= high_.y; ++y)
    std::replace(&At(low_.x, y), &At(high_.x, y) + 1, int(kFilled), int(kEmpty));
  low_ = {columns_, rows_};
  high_ = {-1, -1};
}

std::vector<bool> VekGenCurveGrid::CollectAdjacentCurves(int count) const {
  std::vector<bool> touches(count + 1);
  auto note = [&](int curve) {
    // States and numbers beyond the count drop out here, so callers may pass any cell. Entry 0
    // stays unused, as curves are numbered from 1.
    if (curve >= 1 && curve <= count) touches[curve] = true;
  };
  for (int y = low_.y; y <= high_.y; ++y)
    for (int x = low_.x; x <= high_.x; ++x) {
      if (At(x, y) != kFilled) continue;
      for (Cell beside : {Cell{x - 1, y}, Cell{x + 1, y}, Cell{x, y - 1}, Cell{x, y + 1}}) {
        const int cell = GetCell(beside.x, beside.y);
        if (cell <= kFirstList)
          for (int curve : shared_[kFirstList - cell]) note(curve);
        else
          note(cell);
      }
    }
  return touches;
}

bool VekGenCurveGrid::TouchesRegion(int x, int y, int region) const {
  for (int dy = -1; dy <= 1; ++dy)
    for (int dx = -1; dx <= 1; ++dx)
      if ((dx || dy) && Contains(x + dx, y + dy) && At(x + dx, y + dy) == region) return true;
  return false;
}

// Walks round the region on the cells just outside it and gives them in order. The start is the
// left neighbour of the first region cell found column by column; it is entered when the walk
// comes back to it, as the last cell.
std::vector<VekGenCurveGrid::Cell> VekGenCurveGrid::TraceContour(int region) const {
  static constexpr Cell kSteps[8] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  const Cell low = region == kFilled ? low_ : Cell{0, 0};
  const Cell high = region == kFilled ? high_ : Cell{columns_ - 1, rows_ - 1};
  Cell start{-1, -1};
  for (int x = std::max(low.x, 1); x <= std::min(high.x, columns_ - 2) && start.x < 0; ++x)
    for (int y = low.y; y <= high.y && start.x < 0; ++y)
      if (At(x, y) == region) start = {x - 1, y};
  if (start.x < 0) return {};

  auto isRegion = [&](int x, int y) { return Contains(x, y) && At(x, y) == region; };
  auto isOnBorder = [&](Cell c) { return c.x <= 0 || c.y <= 0 || c.x >= columns_ - 1 || c.y >= rows_ - 1; };
  auto canStep = [&](Cell from, int direction) {
    const Cell step = kSteps[direction];
    const Cell to{from.x + step.x, from.y + step.y};
    // A step leads to a cell outside the region that still touches it, at least by a corner; this
    // holds the walk to the border.
    if (!Contains(to.x, to.y) || isRegion(to.x, to.y) || !TouchesRegion(to.x, to.y, region)) return false;
    // Never through the corner between two cells of the region.
    return !(step.x && step.y) || isOnBorder(from) || !isRegion(from.x + step.x, from.y) ||
           !isRegion(from.x, from.y + step.y);
  };

  std::vector<Cell> contour;
  Cell current = start;
  // The search for the next step begins two directions back, a right angle, and turns on from
  // there. Heading in direction 2 it tries 0, 1, 2 and so on, which keeps the region on the same
  // hand. The bound on the length ends a walk that never returns to its start; the result is then
  // empty.
  for (int direction = 2; contour.size() <= cells_.size();) {
    int turn = 0;
    while (turn < 8 && !canStep(current, (direction + 6 + turn) % 8)) ++turn;
    if (turn == 8) return contour;
    direction = (direction + 6 + turn) % 8;
    current = {current.x + kSteps[direction].x, current.y + kSteps[direction].y};
    contour.push_back(current);
    if (current.x == start.x && current.y == start.y) return contour;
  }
  return {};
}

// ---- Filter ----

void VekGenCurveFilter::SetBox(double xmin, double xmax, double ymin, double ymax) {
  xmin_ = xmin;
  xmax_ = xmax;
  ymin_ = ymin;
  ymax_ = ymax;
  boxIsSet_ = true;
}

bool VekGenCurveFilter::HasGrid() const {
  if (!grid_) VekAssertionFailed("ON POINTER ", "grid_", __FILE__, __LINE__);
  return grid_ != nullptr;
}

void VekGenCurveFilter::BuildGrid() {
  // The grid is made once; a box or curves set later no longer change it.
  if (grid_) return;
  if (!boxIsSet_ && curves_.size() > 1) {
    VekMathBox2D box;
    for (IDMCurve2D* curve : curves_) {
      double low[2], high[2];
      if (!curve || FAILED(curve->GetBoundingBox(low, high))) continue;
      box.AddPoint({low[0], low[1]});
      box.AddPoint({high[0], high[1]});
    }
    const double width = box.GetXMax() - box.GetXMin(), height = box.GetYMax() - box.GetYMin();
    // The margin is a hundredth of the longer side: curves over 200 by 50 get 2 all round. It
    // leaves free cells along the border, so the outside hangs together and can be filled from the
    // corner.
    const double margin = std::max(width, height) * 0.01;
    if (!box.IsEmpty())
      SetBox(box.GetXMin() - margin, box.GetXMax() + margin, box.GetYMin() - margin, box.GetYMax() + margin);
  }
  const double width = xmax_ - xmin_, height = ymax_ - ymin_;
  // The cell size grows until the longer side fits. A box of 200 by 50 with at most 100 cells and
  // size 0.5 gets size 2, hence 100 columns and 25 rows.
  if (maxCells_ > 0) cellSize_ = std::max({cellSize_, width / maxCells_, height / maxCells_});
  auto count = [&](double length) {
    const int most = maxCells_ > 0 ? std::max(maxCells_, 2) : 30000;
    return static_cast<int>(std::clamp(std::floor(length / cellSize_), 2.0, double(most)));
  };
  grid_ = std::make_unique<VekGenCurveGrid>(count(width), count(height));
  grid_->SetBox(xmin_, xmax_, ymin_, ymax_);
}

void VekGenCurveFilter::DrawSegment(double x1, double y1, double x2, double y2, int value) {
  if (!HasGrid()) return;
  // Negative values overwrite cells, so just the middle 30 percent is drawn, from 3.5 to 6.5 of a
  // length of 10. The cells near the ends, where other curves meet this one, keep their numbers.
  if (value < 0) {
    const double dx = 0.35 * (x2 - x1), dy = 0.35 * (y2 - y1);
    x1 += dx;
    y1 += dy;
    x2 -= dx;
    y2 -= dy;
  }
  const auto from = grid_->PointToCell(x1, y1), to = grid_->PointToCell(x2, y2);
  grid_->DrawLine(from, to, value);
  if (mask_ && value >= 0) mask_->DrawLine(from, to, value);
}

void VekGenCurveFilter::DrawPolyline(const std::vector<VekMathPoint2D>& points, int value) {
  if (!HasGrid()) return;
  // The mask does not exist before MarkEnclosedRegions and is passed over until then. As a copy of
  // the grid it has the same box and cells.
  for (VekGenCurveGrid* grid : {grid_.get(), mask_.get()})
    for (std::size_t i = 1; grid && i < points.size(); ++i)
      grid->DrawLine(grid->PointToCell(points[i - 1].GetX(), points[i - 1].GetY()),
                     grid->PointToCell(points[i].GetX(), points[i].GetY()), value);
}

void VekGenCurveFilter::SampleCurve(IDMCurve2D* curve, double start, double end, int count, int value) {
  std::vector<VekMathPoint2D> points;
  for (int i = 0; i < count; ++i) {
    // Both ends are sampled, so the count must be at least 2. A point that cannot be evaluated is
    // left out, and its neighbours are joined directly.
    const double parameter = start + (end - start) * i / (count - 1);
    double point[2];
    if (SUCCEEDED(curve->EvalPoints(1, &parameter, point))) points.emplace_back(point[0], point[1]);
  }
  DrawPolyline(points, value);
}

void VekGenCurveFilter::DrawCurve(IDMCurve2D* curve, int value) {
  if (!curve) return;
  IID kind = IID_IUnknown;
  double from[2], to[2], start = 0, end = 0;
  curve->GetInterfaceID(&kind);
  if (FAILED(curve->GetEndPoints(from, to))) return;
  if (kind == IDMLine2D::ClassId()) return DrawSegment(from[0], from[1], to[0], to[1], value);
  if (kind == IDMCircle2D::ClassId()) return DrawCircle(curve, value);
  curve->GetParamRange(&start, &end);
  if (value < 0) {
    // Shortened for the same reason as a segment. The end is moved by a quarter of what is left
    // after the start has moved: 0 to 8 becomes 2 to 6.5.
    start += 0.25 * (end - start);
    end -= 0.25 * (end - start);
  }
  SampleCurve(curve, start, end, 15, value);
}

void VekGenCurveFilter::DrawCircle(IDMCurve2D* curve, int value) {
  IDMCircle2D_var circle = curve;
  double center[2], radius = 0, start = 0, end = 0;
  if (!HasGrid() || !circle || FAILED(circle->GetCenterAndRadius(center, &radius))) return;
  curve->GetParamRange(&start, &end);
  if (value < 0) {
    start += 0.25 * (end - start);
    end -= 0.25 * (end - start);
  }
  const double parameters[3] = {start, (start + end) / 2, end};
  double points[6], tangents[4];
  if (FAILED(curve->EvalPoints(3, parameters, points)) ||
      FAILED(curve->EvalTangents(2, parameters, tangents)))
    return;
  const VekMathPoint2D from(points[0], points[1]), middle(points[2], points[3]), to(points[4], points[5]);

  // Ends this close belong to a full circle or to a tiny arc. The tangents at the start and at the
  // middle tell them apart: half way round a full circle the direction is reversed and the product
  // negative, on a tiny arc it has hardly changed.
  if (from.DistanceTo(to) < cellSize_) {
    if (tangents[0] * tangents[2] + tangents[1] * tangents[3] >= 0)
      return DrawSegment(from.GetX(), from.GetY(), to.GetX(), to.GetY(), value);
    for (VekGenCurveGrid* grid : {grid_.get(), mask_.get()})
      if (grid) grid->DrawCircle(grid->PointToCell(center[0], center[1]), grid->LengthToCells(radius), value);
    return;
  }
  const double chord = from.DistanceTo(to);
  // The distance of the arc's middle from the chord. From (0, 0) to (10, 0) with the middle at (5,
  // 2) it is 20 / 10 = 2, which with cells of 0.5 is just flat enough for sampling. The chord is
  // not zero here, since close ends have returned above.
  const double bulge = std::abs((middle.GetX() - from.GetX()) * (to.GetY() - from.GetY()) -
                                (middle.GetY() - from.GetY()) * (to.GetX() - from.GetX())) /
                       chord;
  if (bulge <= 4 * cellSize_) return SampleCurve(curve, start, end, 8, value);
  auto cell = [&](const VekMathPoint2D& p) { return grid_->PointToCell(p.GetX(), p.GetY()); };
  grid_->DrawArc(cell({center[0], center[1]}), grid_->LengthToCells(radius), cell(from), cell(to),
                 cell(middle), value);
}

// Fills, from the first cell on, each empty region of `scanned` but that of the corner, there and in
// `marked`.
static void MarkRegionsBehindCorner(VekGenCurveGrid& scanned, VekGenCurveGrid& marked) {
  // Takes the outside out of the scan, provided the corner cell is empty; otherwise nothing is
  // filled here, and the outside counts as a region like the others.
  scanned.SeedFill(0, 0, VekGenCurveGrid::kEmptyToInside);
  for (int y = 0; y < scanned.GetNbRows(); ++y)
    for (int x = 0; x < scanned.GetNbColumns(); ++x)
      if (scanned.GetCell(x, y) == VekGenCurveGrid::kEmpty) {
        // `marked` is filled within its own lines, which may differ from those of `scanned`. The
        // second fill keeps the scan from finding the region again.
        marked.SeedFill(x, y, VekGenCurveGrid::kEmptyToInside);
        scanned.SeedFill(x, y, VekGenCurveGrid::kEmptyToInside);
      }
}

HRESULT VekGenCurveFilter::MarkEnclosedRegions() {
  if (!HasGrid()) return S_FALSE;
  mask_ = std::make_unique<VekGenCurveGrid>(*grid_);
  // The scan works on a copy of its own, so the grid stays as drawn and the mask gets no mark for
  // the outside.
  VekGenCurveGrid work(*grid_);
  MarkRegionsBehindCorner(work, *mask_);
  return S_OK;
}

HRESULT VekGenCurveFilter::MarkInteriorRegions() {
  if (!HasGrid() || !mask_) return S_FALSE;
  // The roles are exchanged: the mask is scanned and the grid marked. Regions marked by
  // MarkEnclosedRegions are no longer empty in the mask, so what counts are those that lines drawn
  // since then cut off from the corner.
  MarkRegionsBehindCorner(*mask_, *grid_);
  return S_OK;
}

HRESULT VekGenCurveFilter::ExtractRegionContours(const std::vector<int>& values,
                                                 std::vector<Contour>& contours) {
  constexpr std::size_t kMostRegions = 100, kSmallestContour = 10;
  if (!HasGrid()) return S_FALSE;
  // Entry 0 of the values is not used; values[k] goes with curves_[k]. With no values at all no
  // curve is drawn and no contour comes out.
  const int count = static_cast<int>(values.size()) - 1;
  for (int k = 1; k <= count && k < static_cast<int>(curves_.size()); ++k) DrawCurve(curves_[k], values[k]);

  for (int x = 0; x < grid_->GetNbColumns(); ++x)
    for (int y = 0; y < grid_->GetNbRows(); ++y) {
      if (contours.size() >= kMostRegions || grid_->GetCell(x, y) != VekGenCurveGrid::kInside) continue;
      // A state of its own sets this region apart from the other inside ones while its neighbours
      // are collected and its contour is traced.
      grid_->SeedFill(x, y, VekGenCurveGrid::kInsideToFilled);
      const std::vector<bool> touches = grid_->CollectAdjacentCurves(count);
      bool touchesReference = false;
      // Pairs the number k found in a cell with values[k], which fits when curve k is drawn as k
      // or -k.
      for (int k = 1; k <= count; ++k) touchesReference |= touches[k] && values[k] < 0;
      if (touchesReference)
        if (const auto cells = grid_->TraceContour(VekGenCurveGrid::kFilled);
            cells.size() > kSmallestContour) {
          Contour& contour = contours.emplace_back();
          for (const auto& cell : cells) contour.push_back(grid_->CellToPoint(cell.x, cell.y));
        }
      grid_->ResetFilled();
    }
  return S_OK;
}
