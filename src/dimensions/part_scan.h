// Which constraints of a part are offered as dimensions.
#pragma once

#include "dimensions/shown_object.h"
#include "platform/features/feature.h"

VEK_HANDLES(VekIDimCst);

struct GenDimOptions {
  bool wires = true;              // constraints between faces, edges and points in space
  bool wiresOfSketches = true;    // … and those of sketches
  bool withoutItems = false;      // also in views that show none of the constrained elements
  bool measured = true;           // constraints that the model measures
  bool designTolerances = false;  // dimensions bear the tolerances of their constraints
  bool assembly = true;           // constraints of products: there are none
};

// Those that carry dimensions, then sketches that shape nothing.
struct GenDimFeatures {
  VekListValVekISpecObject_var active, deactivated;
};
GenDimFeatures GenDimScanFeatures(const GenDimObject& object);

struct GenDimConstraints {
  VekListValVekBaseUnknown_var offered;
  VekListValVekBaseUnknown_var deactivated;  // they, or their features
};
GenDimConstraints GenDimScanConstraints(const GenDimObject& object, const GenDimFeatures& features,
                                        const GenDimOptions& options);

// What a constraint says; nothing that throws gets further than here.
int GenDimGetType(const VekIDimCst_var& constraint);
struct GenDimElements {
  explicit GenDimElements(const VekIDimCst_var& constraint);
  VekBaseUnknown_var first, second, third;
};
