/*
 * Finds an operator's sketch and callout view by asking which interfaces it answers to. One
 * template tries the three deriving kinds, runs the given function on what it finds and tells
 * whether there was any. Callout views are read and set through it alone, while the search for a
 * profile goes on to breaks and breakouts when it finds nothing.
 */
#include "interfaces/operator_place.h"

#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/sketches.h"

// Their interfaces have the same operations, but nothing else in common. False for operators of other kinds.
template <class Function>
static bool AskDeriving(const VekBaseUnknown_var& viewOperator, Function ask) {
  const VekISection_var section = viewOperator;
  const VekIProjection_var projection = viewOperator;
  const VekIDetail_var detail = viewOperator;
  if (section) ask(*section);
  if (projection) ask(*projection);
  if (detail) ask(*detail);
  return section || projection || detail;
}

VekISketch_var FindProfile(const VekBaseUnknown_var& viewOperator) {
  VekISketch_var profile;
  // A deriving operator ends the search even when its sketch is null, so the assertion below
  // concerns only breaks and breakouts.
  if (AskDeriving(viewOperator, [&](auto& deriving) { profile = deriving.GetSketch(); })) return profile;
  const VekIDrwBreakView_var breaks = viewOperator;
  const VekIDftGenBreakOut_var breakout = viewOperator;
  if (breaks) profile = breaks->GetSketchSupport();
  if (breakout) breakout->GetSketchSupport(profile.Receive());
  if (breaks || breakout) VekAssert(profile);
  return profile;
}

bool DerivesView(const VekBaseUnknown_var& viewOperator) {
  return AskDeriving(viewOperator, [](auto&) {});
}

VekIView_var FindCalloutView(const VekBaseUnknown_var& viewOperator) {
  VekIView_var view;
  AskDeriving(viewOperator, [&](auto& deriving) { view = deriving.GetCalloutView(); });
  return view;
}

void SetCalloutView(const VekBaseUnknown_var& viewOperator, const VekIView_var& view) {
  AskDeriving(viewOperator, [&](auto& deriving) { deriving.SetCalloutView(view); });
}
