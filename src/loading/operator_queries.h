// Which operators a view may still get, whether it was taken from another one, and what its operators drew.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"

// How a clipping, break, breakout or 3D box goes together with what the view has already.
enum class OperatorFit {
  kNever = 0,
  kInPlaceOfOther = 1,  // the view has one, which gives way
  kBesideOthers = 2,    // the view has one, and takes more
  kFree = 3
};
// kNever for all other kinds, and for views that are not generated.
OperatorFit FindOperatorFit(const VekIView_var& view, VekDftGenOperatorList kind);

// Whether a view, or its parameters, names another view from which it was taken.
HRESULT HasReferenceView(VekBaseUnknown* viewOrParameters);

// ---- Items by the feature that they come from

using GeneratedItems = VekListValVekIDrawItem_var;
// Whether one bit of the mask stands for the operator, or for the one whose profile holds the curve.
bool IsOneOfOperators(VekDftGenOperatorList mask, VekISpecObject_var feature);
// Appended.
HRESULT ListItemsOfOperators(const VekIDftView_var& view, VekDftGenOperatorList mask, GeneratedItems& items);
HRESULT ListItemsOfFeature(const VekIDftView_var& view, const VekISpecObject_var& feature,
                           GeneratedItems& items);
// All others of the view, or of a feature when one is given.
HRESULT ListItemsWithoutOperators(const VekIDftView_var& view, VekDftGenOperatorList mask,
                                  GeneratedItems& items, const VekISpecObject_var& feature);
HRESULT AddProvenance(const VekIDrawItem_var& item, const VekISpecObject_var& feature, VekIHlrView_var view);
// Replaced lines that pass by the item at the point; the nearest comes first.
HRESULT ListWeldingItems(VekIDrawItem* item, const VekMathPoint2D* point, GeneratedItems& items);
