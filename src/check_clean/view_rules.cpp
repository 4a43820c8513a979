// What a view generated, when it has lost its view, its links or its geometry.
#include "check_clean/rules.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"

using Keys = VekKeySetDraftCatalog;

static bool IsInView(const VekISpecObject_var& generation) {
  const VekIView_var view = generation->GetFather();
  return view && VekDrwMayShowModel(view->GetViewType());
}

static bool ListsProducts(const VekISpecAttrAccess_var& generation) {
  return generation->HasValue(Keys::GetKeyHlrViewFeatProductList(generation));
}

int IsGenerationLostWithProducts(const VekISpecObject_var& generation) {
  const VekISpecAttrAccess_var access = generation;
  return !IsInView(generation) && access && ListsProducts(access);
}

bool HasLostAllLinks(const VekIDftGenView_var& view) {
  VekIDftGenViewLinks_var links;
  if (!view || FAILED(view->GetViewLinks(links.Receive()))) return false;
  const VekISpecAttrAccess_var access = links;
  const VekIDftGenVersion_var versioned = view;
  int version = 0;
  return access && access->GetListSize(Keys::GetKeyDrwGenViewLinksPositiveLinks(access)) == 0 && versioned &&
         versioned->GetGenVersion(&version) == S_OK;
}

int IsGenerationLost(const VekISpecObject_var& generation) {
  const VekISpecAttrAccess_var access = generation;
  return (!IsInView(generation) && access && !ListsProducts(access)) || HasLostAllLinks(generation);
}

// From the end: taking one out moves only those that were seen already.
template <class Function>
static void ForEachEmptyEntry(const VekISpecAttrAccess_var& generation, Function function) {
  if (!generation) return;
  const VekISpecAttrKey_var used = Keys::GetKeyHlrViewFeatInternally_used_objects(generation);
  for (int i = generation->GetListSize(used); i >= 1; --i)
    if (!generation->GetSpecObject(used, i)) function(used, i);
}

int HasEmptyEntries(const VekISpecObject_var& generation) {
  bool has = false;
  ForEachEmptyEntry(generation, [&](VekISpecAttrKey*, int) { has = true; });
  return has;
}

Repair RemoveEmptyEntries(const VekISpecObject_var& generation) {
  const VekISpecAttrAccess_var access = generation;
  if (!access) return E_FAIL;
  int removed = 0;
  ForEachEmptyEntry(access, [&](VekISpecAttrKey* used, int position) {
    removed += SUCCEEDED(access->RemoveElement(used, position));
  });
  return {S_OK, removed};
}

int HasNoGeometry(const VekISpecObject_var& line) {
  const VekIDrawItem_var item = line;
  return item && !item->GetGeom();
}
