// Marks in views that have lost what they mark, or their arrows.
#include <vector>

#include "check_clean/rules.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/generation_spec.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/properties.h"

// Whatever is no callout is judged by its father alone; a callout also needs the feature it marks.
int IsCalloutLost(const VekISpecObject_var& callout) {
  const VekIDrwCallout_var mark = callout;
  return !callout->GetFather() || (mark && !mark->GetFeature());
}

// Letters stay with what older drawings wrote them for.
Repair DeleteCallout(const VekISpecObject_var& callout) {
  // Links are undone first, while the callout can still hand out its letters. Either of the two
  // may be missing.
  if (const VekIDrwCallout_var mark = callout)
    for (const VekIDrwAnnotationComponent_var letter : {mark->GetText1(), mark->GetText2()})
      if (letter) VekDrwAnnComponentServices::UnsetLinkToK1Object(letter);
  return Delete(callout);
}

// Views were allowed to hide arrows before this version.
static bool HidesArrowsRightly(const VekISpecObject_var& callout) {
  constexpr int kArrowsAreShown = 5016003;
  const VekIDrwCallout_var mark = callout;
  const VekIDftGenVersion_var versioned = mark ? mark->GetFeature() : VekISpecObject_var();
  // Stays 0 where there is no callout, feature or version to ask, which counts as old, so hidden
  // arrows are left alone. Of known versions, 5016002 may hide them and 5016003 may not.
  int version = 0;
  if (versioned) versioned->GetGenVersion(&version);
  return version < kArrowsAreShown;
}

// Counting and repairing both rely on this list, so they agree on what is hidden. An arrow whose
// show mode cannot be read is left out.
static std::vector<VekBaseUnknown_var> ListHiddenArrows(const VekISpecObject_var& callout) {
  std::vector<VekBaseUnknown_var> arrows;
  VekDrwProfileCallout* mark = VekFindProfileCallout(callout);
  if (!mark || HidesArrowsRightly(callout)) return arrows;
  for (const VekBaseUnknown_var arrow : {mark->GetStartArrow(), mark->GetEndArrow()}) {
    int isHidden = 0;
    if (arrow && SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(arrow, isHidden)) && isHidden)
      arrows.push_back(arrow);
  }
  return arrows;
}

int CountHiddenArrows(const VekISpecObject_var& callout) {
  return static_cast<int>(ListHiddenArrows(callout).size());
}

// Fails when there was nothing to show. The event names the callout, not the arrow, and goes out
// once for each arrow.
Repair ShowArrows(const VekISpecObject_var& callout) {
  const std::vector<VekBaseUnknown_var> hidden = ListHiddenArrows(callout);
  for (const VekBaseUnknown_var& arrow : hidden) {
    VekDftVisPropertiesToolbox::SetShowMode(arrow, 0);
    VekDibVisuEventsToolbox::DispatchModify(callout);
  }
  return hidden.empty() ? E_FAIL : S_OK;
}
