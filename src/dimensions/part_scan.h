// Which constraints of a part are offered as dimensions.
#pragma once

#include "dimensions/shown_object.h"
#include "platform/features/feature.h"

VEK_HANDLES(VekIDimCst);

struct ConstraintOptions {
  bool wires = true;              // constraints between faces, edges and points in space
  bool wiresOfSketches = true;    // … and those of sketches
  bool withoutItems = false;      // also in views that show none of the constrained elements
  bool measured = true;           // constraints that the model measures
  bool designTolerances = false;  // dimensions bear the tolerances of their constraints
  bool assembly = true;           // constraints of products: there are none
};

// Those that carry dimensions, then sketches that shape nothing.
struct ScannedFeatures {
  VekListValVekISpecObject_var active, deactivated;
};
ScannedFeatures ScanFeatures(const DimensionedObject& object);

struct ScannedConstraints {
  VekListValVekBaseUnknown_var offered;
  VekListValVekBaseUnknown_var deactivated;  // they, or their features
  VekListValVekBaseUnknown_var unmeasured;   // what they measured is gone, and may come back
};
ScannedConstraints ScanConstraints(const DimensionedObject& object, const ScannedFeatures& features,
                                   const ConstraintOptions& options);

// What a constraint says; nothing that throws gets further than here.
int GetConstraintType(const VekIDimCst_var& constraint);
struct ConstrainedElements {
  explicit ConstrainedElements(const VekIDimCst_var& constraint);
  VekBaseUnknown_var first, second, third;
};
