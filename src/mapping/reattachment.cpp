#include "mapping/reattachment.h"

#include "computation/shown_meshes.h"
#include "mapping/item_search.h"
#include "mapping/raster_items.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/errors.h"
#include "startup/view_errors.h"

static bool IsOfArea(VekBaseUnknown* element) {
  VekGenItemMappingElt2_var light = element;
  return light && SUCCEEDED(light->IsFromArea());
}
// Such a body was left out before anything was drawn.
static bool IsOfWholeBody(VekBaseUnknown* element) {
  VekGenItemMappingElt2_var light = element;
  return light && SUCCEEDED(light->IsABodyFilter());
}

int Reattachment::Update(const VekListValVekISpecObject_var& elements) {
  const bool isRaster = SUCCEEDED(view_->IsAResultHRV());
  int answers = 0;
  for (const VekISpecObject_var& element : elements)
    if (IsOfArea(element)) {
      UpdateArea(element);
    } else if (IsOfWholeBody(element)) {
      Revalidate(element);
    } else if (isRaster) {
      HrvGMEInternalUpdate(element);
    } else {
      answers += GMEInternalUpdate(element);
      GMEHybridInternalUpdate(element);
    }
  return answers;
}

// The user deleted the item before; it is not a deletion of its own.
void Reattachment::RemoveItem(VekBaseUnknown* item) const {
  const VekUnrecordedChange change(&table_);
  VekISpecObject_var(view_)->Remove(item, 0);
}

// ---- Whether an element stands for anything still ----

static bool IsLost(int answer) {
  return answer == -1 || answer == 2;
}
static int AskAnew(const VekISpecObject_var& element, const VekIHlrView_var& view) {
  try {
    if (VekGenItemMappingElt_var older = element) return older->InternalUpdate();
    return VekGenItemMappingElt2_var(element)->InternalUpdate();
  } catch (const VekErrorPtr<VekError>&) {
    VekThrow(new VekDrwViewError(VekISpecObject_var(view)->GetFather().Get(), "UnspecifiedViewError"));
    return 0;
  }
}
int Reattachment::Revalidate(const VekISpecObject_var& element) {
  const int answer = options_.looksAtModel ? AskAnew(element, view_) : 0;
  if (IsLost(answer)) lost_.push_back(element);
  return answer;
}

// ---- Edges and points of an exact result ----

void Reattachment::GiveName(VekIDrawItem& point, const VekGenItemMappingElt2_var& element) const {
  const VekUnicodeString name = element ? element->GetPointName() : "";
  const VekIAlias_var named = &point;
  if (!named || name.IsEmpty()) return;
  const VekUnrecordedChange change(&table_);
  named->SetAlias(name);
}

int Reattachment::GMEInternalUpdate(const VekISpecObject_var& element, bool isChosen) {
  const VekIDftGen2DTo3DStabilizer_var record = element;
  if (!VekGenItemMappingElt_var(element) && !VekGenItemMappingElt2_var(element)) {
    VekSysLogAbend("Among the lines that the user changed is something else.");
    return 0;
  }
  const int answer = Revalidate(element);
  if (IsLost(answer)) return answer;
  const std::optional<FoundItems> found = FindDrawItemFromGME(view_, element);
  if (!found) return answer;
  if (SUCCEEDED(record->IsDeleted())) {
    if (AppliesDeletions())
      for (const VekIDrawItem_var& item : found->items) RemoveItem(item);
    return answer;
  }
  if (isChosen && !found->items.Size()) lost_.push_back(element);
  for (const VekIDrawItem_var& item : found->items) {
    if (!item || item->GetShowMode() == VekDrwNotDrawn) break;
    copier_.DuplicateProperties(element, item, found->isPoint, options_.mode, isChosen);
    if (found->isPoint) GiveName(*item, element);
  }
  return answer;
}

// ---- Items made from meshes within an exact result ----

static bool HasTags(VekGenItemMappingElt2& element, unsigned& body, unsigned& cell) {
  return SUCCEEDED(element.GetProvTags(body, cell)) && body != 0;
}

// A line of a mesh that something hides or takes away keeps its changes until it is seen again.
static bool IsGoneFromMesh(unsigned cell, const VekIDftLinkableObject_var& place) {
  return !place || (!VekDftRepManagementToolbox::IsFileMissing(place) && ShownMeshes::HaveLost(cell, place));
}

void Reattachment::GMEHybridInternalUpdate(const VekISpecObject_var& element) {
  const VekGenItemMappingElt2_var record = element;
  unsigned body = 0, cell = 0;
  if (!record || record->IsOfOperator() || !HasTags(*record, body, cell)) return;
  const VekIDftLinkableObject_var source = record->GetRepOccurrence();
  std::vector<VekIDrawItem_var> items;
  if (source) {
    if (!meshItems_) meshItems_.emplace(*view_);
    items = meshItems_->Find({body, cell}, source);
  }
  if (items.empty() && SUCCEEDED(record->IsFromHybrid()) && IsGoneFromMesh(cell, source))
    lost_.push_back(element);
  if (const std::optional<VekLinePiece> changed = record->GetPiece())
    changed->KeepContinuations(
        items, {}, [&](const VekIDrawItem_var& item) { return record->GetAsShownThen(VekReadLine(*item)); });
  for (const VekIDrawItem_var& item : items)
    if (FAILED(record->IsDeleted()))
      copier_.DuplicateProperties(element, item, item->Get2DType() == Drw2DPoint, options_.mode);
    else if (AppliesDeletions())
      RemoveItem(item);
}

// ---- Primitives of a raster result ----

void Reattachment::HrvGMEInternalUpdate(const VekISpecObject_var& element) {
  const VekGenItemMappingElt2_var record = element;
  if (!record || IsLost(Revalidate(element))) return;
  record->RenewTags();
  RasterLines::Lines lines = rasterLines_.Find(*record);
  // What the model or the view still has may be seen again later.
  const bool mayComeBack = record->GetNamedCell() || record->IsOfOperator() || record->IsFileMissing();
  const VekIDftLinkableObject_var place = record->GetRepOccurrence();
  unsigned body = 0, cell = 0;
  if (lines.empty() && !mayComeBack && HasTags(*record, body, cell) &&
      (body == VekRasterSource::kMesh ? IsGoneFromMesh(cell, place)
                                      : !VekDftRepManagementToolbox::IsFileMissing(place)))
    lost_.push_back(element);
  rasterLines_.KeepChanged(lines, *record);
  for (RasterLines::Line* line : lines)
    if (FAILED(record->IsDeleted()))
      copier_.DuplicateHrvProperties(element, line->stabilizer, line->primitive,
                                     SUCCEEDED(record->IsFromPoint()));
    else if (AppliesDeletions())
      line->stabilizer->RemovePrimitive(std::exchange(line->primitive, nullptr));
}

// ---- Areas ----

void Reattachment::UpdateArea(const VekISpecObject_var& element) {
  const VekGenItemMappingElt2_var record = element;
  if (IsLost(Revalidate(element))) return;
  const std::vector<VekIDrawShape_var> areas = areas_.Find(*record);
  const int lostFaces = record->CountLostCells(), lostBefore = record->GetLostAround();
  const bool wentWithFaces = areas.empty() && lostFaces > lostBefore;
  if (wentWithFaces && !record->MayLostCellsReturn()) lost_.push_back(element);
  record->SetAway(wentWithFaces);
  if (!areas.empty() && lostFaces != lostBefore) record->SetLostAround(lostFaces);
  for (const VekIDrawShape_var& area : areas)
    if (FAILED(record->IsDeleted()))
      copier_.DuplicateProperties(element, area, false, options_.mode);
    else if (AppliesDeletions())
      RemoveItem(area);
}
