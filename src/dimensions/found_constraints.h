// What one engine knows between its steps: the views of the sheet, the constraints of the part, and how each
// of these can be shown in each of those.
#pragma once

#include <functional>

#include "dimensions/cells.h"
#include "dimensions/object_index.h"
#include "dimensions/part_scan.h"
#include "dimensions/rating.h"
#include "dimensions/view_scan.h"

struct EngineFindings {
  void SetViews(const VekListValVekISpecObject_var& found);
  void SetConstraints(const ScannedConstraints& found);
  // Null while the constraint has no place there.
  const VekGenDimCell* FindCell(const VekIDimCst_var& constraint, const VekIView_var& view) const;

  // The constraints whose size another one tells, and that are left out for that.
  VekListValVekBaseUnknown_var ListRepeated(const VekIDimCst_var& teller) const;

  // Asks all features for the mathematics of their constraints, and rates these in each view. Constraints
  // whose flag is 0 are left out, and of those that measure the same all but one: the one that says most, or
  // has a dimension already.
  struct Wanted {
    const VekListValVekISpecObject_var& features;
    const VekRawCollint& flags;
    std::function<bool(const VekIDimCst_var& constraint)> hasDimension;
  };
  void FillCells(const DimensionedObject& object, const Wanted& wanted, SearchedViews& searched);

  VekListValVekISpecObject_var views;
  ScannedFeatures features;
  VekListValVekBaseUnknown_var constraints;
  VekListValVekBaseUnknown_var deactivated, unmeasured;
  ConstraintCells cells;
  std::vector<VekMathVector> normals;  // of the views, as the object sees them; null for those without plane
  ObjectIndex viewPositions, constraintPositions;

 private:
  std::unordered_map<VekBaseUnknown*, VekListValVekBaseUnknown_var> repeated_;  // by the one that tells them
  void ResetCells() { cells.Reset(constraints.Size(), views.Size()); }
};
