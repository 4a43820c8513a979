// Which views of a sheet may have the dimensions of an object.
#pragma once

#include <map>
#include <unordered_set>

#include "dimensions/shown_object.h"
#include "platform/features/feature.h"

VEK_HANDLES(VekIHlrView);
VEK_HANDLES(VekISheet);
VEK_HANDLES(VekIView);

// The places of the model that views show. Views of an assembly show thousands: engines that run one after
// the other share one of these.
class SeenPlaces {
 public:
  bool Shows(const VekIView_var& view, const VekIDftLinkableObject_var& instance);
  // Its search tables may be from before its last update: they are made anew, once.
  void PrepareSearch(const VekIHlrView_var& generated);

 private:
  std::unordered_set<VekBaseUnknown*> prepared_;
  std::map<VekBaseUnknown*, std::unordered_set<VekBaseUnknown*>> ofViews_;
};

// Drawn by hand, cut off from the model, or nothing but a frame: such views never have dimensions of it.
bool IsViewOfModel(const VekIView_var& view);

// S_OK when the view shows the object.
HRESULT ShowsObject(const VekIView_var& view, const DimensionedObject& object, SeenPlaces& seen);

// Of the candidates, or of the sheet when there are none.
VekListValVekISpecObject_var ListViewsShowing(const VekISheet_var& sheet,
                                              const VekListValVekBaseUnknown_var& candidates,
                                              const DimensionedObject& object, SeenPlaces& seen);
