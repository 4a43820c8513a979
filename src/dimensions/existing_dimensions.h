// Dimensions that views have already, by the constraint that each shows.
#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "platform/annotation/dimensions.h"

class ExistingDimensions {
 public:
  using IsWantedView = std::function<bool(const VekIView_var& view)>;

  // Looks at each view once. With `cleansUp`, dimensions whose constraint was deleted go on for another one
  // that measures the same, or leave it: those that never had one were drawn by hand, and one whose file is
  // only missing may come back.
  void AddView(const VekIView_var& view, bool cleansUp);
  // Null when none of the wanted views has the constraint. One that is drawn comes before one out of sight.
  VekIDrwDimDimension_var Find(const VekIDimCst_var& constraint, const IsWantedView& isWanted) const;
  // The dimensions that the constraint has in these views go on for the successor, with all that was changed
  // on them. They leave when that is null, or has its own.
  void HandOver(const VekIDimCst_var& constraint, const VekIDimCst_var& successor,
                const IsWantedView& isWanted);

 private:
  struct Known {
    VekIDimCst_var constraint;
    VekIDrwDimDimension_var dimension;
    VekIView_var view;
  };
  std::unordered_map<VekBaseUnknown*, std::vector<Known>> byConstraint_;
  std::unordered_map<VekBaseUnknown*, VekIView_var> views_;
};
