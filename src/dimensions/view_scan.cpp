/*
 * Chooses the views that may receive the dimensions of an object, and keeps what is prepared for
 * searching in them. ListViewsShowing first drops unsuitable views by their own state, then lets
 * ShowsObject decide by the links of the view or by what is seen in it. SearchedViews does its
 * work once for each view, under the pointer of the view's object.
 */
#include "dimensions/view_scan.h"

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/part/features.h"
#include "platform/products/filters.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"

void SearchedViews::Prepare(const VekIHlrView_var& generated) {
  // The insertion succeeds only the first time, so later calls leave the search tables as they
  // are.
  if (prepared_.insert(generated->GetImpl(0)).second) generated->InitSearch(0);
}

const VekDrawnEnds& SearchedViews::LookAtEnds(const VekIView_var& view) {
  // The first access makes an empty entry that is filled at once. The ends are held by pointer, so
  // a reference given out survives the growth of the map.
  std::unique_ptr<VekDrawnEnds>& ends = ends_[view->GetImpl(0)];
  if (!ends) ends = std::make_unique<VekDrawnEnds>(view);
  return *ends;
}

// The 3D objects that the view is linked to.
static VekListValVekBaseUnknown_var ListLinkedObjects(const VekIView_var& view) {
  VekListValVekBaseUnknown_var linked;
  const auto generated = VekGetGenerated<VekIDftGenView>(VekIDftView_var(view));
  VekIDftGenViewLinks_var links;
  VekIUnknownList_var objects;
  unsigned count = 0;
  // A view that is not generated, or whose links cannot be read, counts as linked to nothing.
  if (!generated || FAILED(generated->GetViewLinks(links.Receive())) || !links ||
      FAILED(links->GetPositiveLinks(VekILinkableObject::ClassId(), objects.Receive())) || !objects)
    return linked;
  objects->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var object;
    if (SUCCEEDED(objects->Item(i, object.Receive())) && object) linked.Append(object);
  }
  return linked;
}

// Linked objects that do not answer to the interface become null handles and are passed over.
template <class Interface>
static bool IsLinkedTo(const VekIView_var& view, const VekBaseUnknown_var& object) {
  for (const VekHandle<Interface> linked : ListLinkedObjects(view))
    if (linked && linked->IsEqual(object)) return true;
  return false;
}

HRESULT ShowsObject(const VekIView_var& view, const DimensionedObject& shown) {
  if (!view) return E_INVALIDARG;
  if (VekIProduct_var(shown.object)) return IsLinkedTo<VekIProduct>(view, shown.object) ? S_OK : E_FAIL;
  if (VekIBasicTool_var(shown.object)) return IsLinkedTo<VekIBasicTool>(view, shown.object) ? S_OK : E_FAIL;
  // A state must be the only link of the view. S_FALSE is a success code, so callers have to
  // compare with S_OK rather than use SUCCEEDED.
  if (VekIPLMState_var(shown.object)) {
    const VekListValVekBaseUnknown_var linked = ListLinkedObjects(view);
    return linked.Size() == 1 && IsLinkedTo<VekIPLMState>(view, shown.object) ? S_OK : S_FALSE;
  }
  // Without an instance there is nothing to look for in the view, and it passes.
  if (!shown.instance) return S_OK;
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  return VekIPrtContainer_var(shown.object) && generated && generated->IsSeen(shown.instance) ? S_OK : E_FAIL;
}

bool IsViewOfModel(const VekIView_var& view) {
  return view && VekDrwMayShowModel(view->GetViewType()) && !view->GetViewKind();
}

bool IsLocked(const VekIView_var& view) {
  int locked = 0;
  // A status that cannot be read counts as not locked.
  return SUCCEEDED(VekDfuDSVToolbox::GetLockStatus(view, locked, 0)) && locked == 1;
}

bool IsCut(const VekIView_var& view) {
  const VekIGenerSpec_var parameters = view;
  return parameters && (parameters->GetSection() || parameters->GetBreakout());
}

VekListValVekISpecObject_var ListViewsShowing(const VekISheet_var& sheet,
                                              const VekListValVekBaseUnknown_var& candidates,
                                              const DimensionedObject& object) {
  VekListValVekISpecObject_var all, found;
  for (const VekISpecObject_var candidate : candidates) all.Append(candidate);
  if (!all.Size() && sheet) all = sheet->GetViews();
  for (const VekISpecObject_var& feature : all) {
    const VekIView_var view = feature;
    // IsViewOfModel comes first because it turns down null handles, such as a candidate that is no
    // view; the calls after it use the view.
    if (!IsViewOfModel(view) || view->GetViewType() == VekDrwProfileSketch || IsLocked(view) ||
        VekFields(view).GetInteger("UnfoldedView"))
      continue;
    if (ShowsObject(view, object) == S_OK) found.Append(feature);
  }
  return found;
}
