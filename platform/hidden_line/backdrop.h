// What a tile of a raster image shows already. Most of a large model lies behind that, and need not be drawn.
// Inside this service only.
#pragma once

#include "platform/hidden_line/numbers.h"
#include "platform/images/depth_buffer.h"

namespace vek::hlr {

class Backdrop {
 public:
  // The cells must outlive it.
  explicit Backdrop(const VekDepthBuffer& cells)
      : cells_(cells),
        columns_((cells.GetWidth() - 1) / kBlock + 1),
        rows_((cells.GetHeight() - 1) / kBlock + 1),
        farthest_(std::size_t(columns_) * rows_, VekDepthBuffer::kFar) {}

  // After something was drawn. Until then it hides a little less than it could.
  void LookAgain() {
    std::fill(farthest_.begin(), farthest_.end(), std::numeric_limits<float>::infinity());
    for (int row = 0; row < cells_.GetHeight(); ++row) {
      const VekDepthBuffer::Cell* cells = cells_.GetRow(row);
      float* blocks = &farthest_[std::size_t(row / kBlock) * columns_];
      for (int column = 0; column < cells_.GetWidth(); ++column)
        blocks[column / kBlock] = std::min(blocks[column / kBlock], cells[column].depth);
    }
  }

  // Whether nothing that a box holds would be seen.
  bool Hides(const Box& box) const {
    constexpr double kSlack = 0.5;  // of a cell: a steep triangle may come out a little nearer than it is
    const double nearest = box.high.z + kSlack;
    const Range columns = FindCells(box.low.x, box.high.x, cells_.GetWidth()),
                rows = FindCells(box.low.y, box.high.y, cells_.GetHeight());
    for (int row = rows.first; row < rows.end; row = FindNextBlock(row))
      for (int column = columns.first; column < columns.end; column = FindNextBlock(column)) {
        if (farthest_[std::size_t(row / kBlock) * columns_ + column / kBlock] > nearest) continue;
        // At the border of a body no block is full.
        if (!HidesCells({column, std::min(FindNextBlock(column), columns.end)},
                        {row, std::min(FindNextBlock(row), rows.end)}, nearest))
          return false;
      }
    return true;
  }

 private:
  static constexpr int kBlock = 16;
  struct Range {
    int first, end;
  };

  static int FindNextBlock(int cell) { return (cell / kBlock + 1) * kBlock; }
  // Those with their middles between two places.
  static Range FindCells(double low, double high, int size) {
    constexpr double kRounding = 1e-6;
    auto find = [&](double place) {
      return static_cast<int>(std::clamp(std::ceil(place - 0.5), 0.0, double(size)));
    };
    return {find(low - kRounding), find(high + kRounding)};
  }
  bool HidesCells(const Range& columns, const Range& rows, double nearest) const {
    for (int row = rows.first; row < rows.end; ++row)
      for (int column = columns.first; column < columns.end; ++column)
        if (cells_.At(column, row).depth <= nearest) return false;
    return true;
  }

  const VekDepthBuffer& cells_;
  int columns_, rows_;
  std::vector<float> farthest_;  // the depth of each block's farthest cell
};

}  // namespace vek::hlr
