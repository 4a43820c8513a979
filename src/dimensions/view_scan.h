// Which views of a sheet may have the dimensions of an object.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "dimensions/shown_object.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/features/feature.h"

VEK_HANDLES(VekIHlrView);
VEK_HANDLES(VekISheet);
VEK_HANDLES(VekIView);

// The search tables of a view may be from before its last update: they are made anew, once for all engines
// that run one after the other.
class SearchedViews {
 public:
  void Prepare(const VekIHlrView_var& generated);
  // Where the view draws something that a dimension may end at.
  const VekDrawnEnds& LookAtEnds(const VekIView_var& view);

 private:
  std::unordered_set<VekBaseUnknown*> prepared_;
  std::unordered_map<VekBaseUnknown*, std::unique_ptr<VekDrawnEnds>> ends_;
};

// Drawn by hand, cut off from the model, or nothing but a frame: such views never have dimensions of it.
bool IsViewOfModel(const VekIView_var& view);
bool IsLocked(const VekIView_var& view);
bool IsCut(const VekIView_var& view);

// S_OK when the view shows the object.
HRESULT ShowsObject(const VekIView_var& view, const DimensionedObject& object);

// Of the candidates, or of the sheet when there are none.
VekListValVekISpecObject_var ListViewsShowing(const VekISheet_var& sheet,
                                              const VekListValVekBaseUnknown_var& candidates,
                                              const DimensionedObject& object);
