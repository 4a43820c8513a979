#include "dressup/marks_out_of_sight.h"

#include <algorithm>
#include <array>

#include "interfaces/generated_view.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/dressup_services.h"
#include "platform/features/fields.h"
#include "platform/sketch/sketch.h"
#include "platform/visualisation/properties.h"

using vek::dress_up::kMarksOutOfSight;

static bool HasFace(VekBaseUnknown* mark) {
  VekListPtrVekCell cells;
  VekCntrTopoUtilities::GetTopology(VekFields(mark).GetFeature(vek::dress_up::kConnector), cells);
  return cells.Size() > 0;
}

static bool IsChangedByUser(VekBaseUnknown* mark) {
  const VekFields fields(mark);
  if (fields.IsSet(vek::dress_up::kOverruns) || fields.IsSet(vek::dress_up::kDirection)) return true;
  const VekIVisProperties_var looks = mark;
  return looks && std::ranges::any_of(std::array{VekGeomObject, VekGeomLines}, [&](int type) {
           VekVisPropertiesValues own, standard;
           looks->GetPropertiesAtt(own, VekPropertyAll, type);
           looks->GetStandardProperties(standard, VekPropertyAll, type);
           return !(own == standard);
         });
}

void DismissMark(const VekIView_var& view, const VekIDrwDressUp_var& mark) {
  const VekISpecObject_var element = mark, feature = FindViewFeature(view);
  const VekISpecObject_var father = element ? element->GetFather() : VekISpecObject_var();
  if (!father) return;
  if (feature && IsChangedByUser(mark) && HasFace(mark))
    element->ChangeFather(father->GetAttribute(kViewElements), feature,
                          feature->GetAttribute(kMarksOutOfSight));
  else
    father->Remove(element, 0);
}

void RecallMarks(const VekIView_var& view) {
  const VekISpecObject_var feature = FindViewFeature(view), father = view;
  for (const VekISpecObject_var& mark : VekFields(feature).GetFeatures(kMarksOutOfSight))
    if (!VekDrwAxlCtrlThdServices::WaitsForItsFile(VekIDrwDressUp_var(mark)))
      mark->ChangeFather(feature->GetAttribute(kMarksOutOfSight), father,
                         father->GetAttribute(kViewElements));
}
