// The placements of what a view shows: one feature for each distinct one.
#pragma once

#include <map>

#include "platform/features/feature.h"
#include "platform/math/transformations.h"

// Placements are equal when none of their twelve numbers differs by more than the tolerance.
class PlacementTable {
 public:
  explicit PlacementTable(double tolerance = 0) : tolerance_(tolerance) {}
  // Of equal placements the first counts.
  void Add(const VekMathTransformation& placement, const VekISpecObject_var& feature);
  VekISpecObject_var Find(const VekMathTransformation& placement) const;

 private:
  struct Entry {
    VekMathTransformation placement;
    VekISpecObject_var feature;
    int order;
  };
  double tolerance_;
  std::multimap<double, Entry> bySum_;
};

class Placements {
 public:
  explicit Placements(VekISpecObject& viewFeature) : viewFeature_(viewFeature) {}
  // Null when the view keeps none.
  VekISpecObject_var FindOrAdd(const VekMathTransformation& placement);
  // The next question reads them from the drawing again.
  void Forget() {
    table_ = PlacementTable();
    count_ = kUnknown;
  }

 private:
  static constexpr int kUnknown = -1;
  void Read(VekISpecAttribute& list);

  VekISpecObject& viewFeature_;
  PlacementTable table_;
  int count_ = kUnknown;  // of those in the drawing, when the table was in step with it
};
