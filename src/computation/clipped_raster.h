// What regions leave of one raster result. It is worked out first: nothing changes until somebody says so.
#pragma once

#include <functional>
#include <vector>

#include "computation/line_cutter.h"
#include "platform/drafting/generated_items.h"
#include "platform/visualisation/primitives.h"

class ClippedRaster {
 public:
  ClippedRaster(const VekIDftHRVStabilizer_var& source, const LineCutter& cutter);

  const VekIDftHRVStabilizer_var& GetSource() const { return source_; }
  bool IsEmpty() const { return stays_.empty(); }
  bool IsWhole() const { return isWhole_; }

  // One for each part of the view, by the place of a line's first point.
  using FindPart = std::function<int(const VekMathPoint2D& point)>;
  std::vector<ClippedRaster> Split(std::size_t parts, const FindPart& findPart) const;

  // Without their kinks, from point to point: as they were, and what stays of them.
  const std::vector<LineCutter::Points>& ListWholeZigZags() const { return wholeZigZags_; }
  std::vector<LineCutter::Points> ListZigZags() const;

  // Leaves the source no more than that.
  void Trim() const;
  // A new result in the view of the factory, moved by an offset; null when there is nothing.
  VekIDftHRVStabilizer_var CopyTo(VekIDrwHLREltFactory& factory, const VekMathVector2D& offset = {}) const;

 private:
  struct Entry {
    VekGraphicPrimitive_var primitive;
    VekGraphicAttributeSet attributes;
  };
  explicit ClippedRaster(const VekIDftHRVStabilizer_var& source) : source_(source) {}
  // Both answer whether it stays as it is.
  bool AddMarker(const Entry& entry, const LineCutter& cutter);
  bool AddLine(const Entry& entry, const LineCutter& cutter);
  bool AddArc(const Entry& entry, const LineCutter& cutter);

  VekIDftHRVStabilizer_var source_;
  std::vector<Entry> stays_;  // zig-zags in their plain form: they take their own when they are stored
  std::vector<LineCutter::Points> wholeZigZags_;
  bool isWhole_ = true;
};
