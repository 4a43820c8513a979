/*
 * Draws the lines of a raster result in the space they belong to, and keeps two records of them up
 * to date. Each change to the primitives passes through OnChange, which adds it to the list of
 * changes and corrects the index of lines by tag. The list begins with the first TakeChanges and
 * the index with the first GetLinesOfTag; a change that can't be followed line by line drops them
 * until they are asked for again. A separate helper tells which faces of a body a second one
 * shares.
 */
#include "visualisation/raster_rep.h"

#include "platform/visualisation/renders.h"

VEK_EXTENSION(VekDrw2DCustomRep, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwVisuToolBox, VekStandalone, VekNull)

void VekDrw2DCustomRep::DrawShading(VekRender& render, int) {
  // Mode 0 is the drawing of the space of hidden objects; hidden lines go there.
  const bool showsHidden = render.GetMode() == 0;
  const bool picksInside =
      render.IsAKindOf("VekPickingInsideRender") && !render.IsAKindOf("VekPickingInsidePolygonRender");
  if (picksInside) return DrawPrimitives(render, {.shown = true, .hidden = showsHidden});
  // Outside any group there is no hidden space to sort lines into, so all are drawn.
  if (!GetParents().Size()) return DrawPrimitives(render, {.shown = true, .hidden = true});
  // The space of hidden objects shows what was hidden line by line, or all when it was the whole view.
  DrawPrimitives(render, {.shown = !showsHidden || LiesInHiddenGroup(), .hidden = showsHidden});
}

// Stabilizer, generated view and drawing view lie above each other: the last one is what users hide.
bool VekDrw2DCustomRep::LiesInHiddenGroup() const {
  for (VekRep* group : GetParents())
    for (VekRep* generated : group->GetParents())
      for (VekRep* view : generated->GetParents())
        if (view->IsHidden()) return true;
  return false;
}

// ---- Changes ----

void VekDrw2DCustomRep::OnChange(Change change, int index) {
  NoteChange(change, index);
  KeepTags(change, index);
}

void VekDrw2DCustomRep::NoteChange(Change change, int index) {
  const bool isOfOneLine = change == Change::kReplaced || change == Change::kRemoved;
  // Once more changes are noted than there are lines, reading the whole is cheaper. The list then
  // stays away until TakeChanges starts a new one.
  if (!isOfOneLine || !changes_ || static_cast<int>(changes_->size()) > GetSize()) return changes_.reset();
  LineChange& made = changes_->emplace_back(LineChange{index, nullptr, {}});
  // A removed line leaves its primitive null, and its index counts as it did before the removal.
  if (change == Change::kRemoved) return;
  made.primitive = GetGP(index);
  GetAttribut(index, made.attributes);
}

std::optional<std::vector<VekDrw2DCustomRep::LineChange>> VekDrw2DCustomRep::TakeChanges() {
  // The first call returns nothing, as no list was kept before it; the caller has to read the
  // whole then.
  return std::exchange(changes_, std::vector<LineChange>());
}

// ---- Tags ----

static bool IsLine(VekGraphicPrimitive* primitive) {
  return dynamic_cast<Vek2DLineGP*>(primitive) != nullptr;
}

const VekDrw2DCustomRep::Lines& VekDrw2DCustomRep::GetLinesOfTag(unsigned tag) {
  if (listed_.empty())
    for (int i = 0; i < GetSize(); ++i) {
      listed_.emplace_back(GetGP(i));
      if (IsLine(GetGP(i))) linesByTag_[GetGP(i)->GetTag()].emplace_back(GetGP(i));
    }
  // An unknown tag gets an empty list. Use the result before the next change, which may clear the
  // index.
  return linesByTag_[tag];
}

// Changes of one line leave the others listed, so that thousands can be made one by one.
void VekDrw2DCustomRep::KeepTags(Change change, int index) {
  if (listed_.empty()) return;
  const bool isReplaced = change == Change::kReplaced, isRemoved = change == Change::kRemoved;
  const VekGraphicPrimitive_var now = isReplaced ? GetGP(index) : nullptr;
  const VekGraphicPrimitive_var before = isReplaced || isRemoved ? listed_[index] : nullptr;
  // The same primitive was set again, so its place in both lists still holds.
  if (now == before && before) return;
  // Anything but a replacement or removal has no former line here. A new tag would need the right
  // place among other lines, so the index is built anew at the next request.
  if (!before || (now && now->GetTag() != before->GetTag())) {
    listed_.clear();
    linesByTag_.clear();
    return;
  }
  Lines& lines = linesByTag_[before->GetTag()];
  const auto place = std::find(lines.begin(), lines.end(), before);
  if (isReplaced) {
    listed_[index] = now;
    if (place != lines.end()) *place = now;
  } else {
    // Later entries move up by one, as positions must stay those of the node.
    listed_.erase(listed_.begin() + index);
    if (place != lines.end()) lines.erase(place);
  }
}

HRESULT VekDrwVisuToolBox::GetIncludedFaces(VekBody* body, VekBody* reference, VekListPtrVekFace& faces,
                                            VekRawCollint& included) {
  if (!body) return E_INVALIDARG;
  faces.RemoveAll();
  included.RemoveAll();
  body->GetCells(2, faces);
  // One entry for each face in the same order; without a reference body they are all 0.
  for (VekFace* face : faces) included.Append(reference && face->BelongsTo(reference) ? 1 : 0);
  return S_OK;
}
