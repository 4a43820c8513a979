#include "early_items/gen_item_data.h"

#include <algorithm>

// The provenance tail, with n cells:
//   part         cells from field 8 on, then -1 once they are complete
//   older model  their owner in field 8, cells from field 9 on
// Behind it, in field 9 + n, the number of dittos; those of an older model follow.
static constexpr int kMostDittos = 1000;  // no model nests that deep: the field is damaged

static int FirstCell(VekGenItemData::DocumentKind kind) {
  return VekGenItemData::kFirstCell + (kind == VekGenItemData::kOlderModel);
}
static int DittoCountField(int cellCount) {
  return VekGenItemData::kFirstCell + 1 + cellCount;
}

// The count comes from a file: cells that are not there are none.
int VekGenItemData::CountCells() const {
  int count = early_->GetInteger(kCellCount);
  return count > 0 && early_->HasField(VekIntegerAttribute, kFirstCell + count - 1) ? count : 0;
}

// Takes out what lies behind the cells: it must not be taken for a part of the next, longer tail.
void VekGenItemData::DropBehind(int field) {
  early_->RemoveField(VekIntegerAttribute, field);
  while (early_->HasField(VekIntegerAttribute, ++field)) early_->RemoveField(VekIntegerAttribute, field);
}

VekRawCollint VekGenItemData::GetCells(DocumentKind kind) const {
  VekRawCollint cells;
  for (int i = 0, count = CountCells(); i < count; ++i) cells.Append(early_->GetInteger(FirstCell(kind) + i));
  return cells;
}

void VekGenItemData::AddCells(DocumentKind kind, const VekRawCollint& cells, int owner) {
  int count = CountCells();
  VekRawCollint dittos = GetDittos();
  early_->OpenModification();
  DropBehind(FirstCell(kind) + count);
  if (kind == kOlderModel && cells.Size() > 0) early_->SetInteger(owner, kFirstCell);
  for (int cell : cells) early_->SetInteger(cell, FirstCell(kind) + count++);
  early_->SetInteger(count, kCellCount);
  if (dittos.Size() > 0) SetDittos(kind, dittos);
  early_->CloseModification();
}

void VekGenItemData::CloseCells() {
  early_->SetInteger(kClosed, kFirstCell + CountCells());
}

bool VekGenItemData::AreCellsClosed() const {
  return early_->GetInteger(kFirstCell + CountCells()) == kClosed;
}

void VekGenItemData::ClearCells() {
  early_->OpenModification();
  int count = CountCells();
  DropBehind(kFirstCell + count);
  for (int i = 0; i < count; ++i) early_->SetInteger(0, kFirstCell + i);
  early_->SetInteger(0, kCellCount);
  early_->CloseModification();
}

// In the place of the first cell.
void VekGenItemData::SetFilletFace(int tag) {
  if (CountCells() == 0) early_->SetInteger(tag, kFirstCell);
}
int VekGenItemData::GetFilletFace() const {
  const bool isOfFillet = early_->GetInteger(kFlags) & kFromFillet;
  return isOfFillet && CountCells() == 0 ? std::max(early_->GetInteger(kFirstCell), 0) : 0;
}

void VekGenItemData::SetDittos(DocumentKind kind, const VekRawCollint& dittos) {
  int field = DittoCountField(CountCells());
  early_->OpenModification();
  early_->SetInteger(dittos.Size(), field);
  if (kind == kOlderModel)
    for (int ditto : dittos) early_->SetInteger(ditto, ++field);
  early_->CloseModification();
}

VekRawCollint VekGenItemData::GetDittos() const {
  VekRawCollint dittos;
  if (early_->GetInteger(kCellCount) == 0) return dittos;
  int field = DittoCountField(CountCells()), count = early_->GetInteger(field);
  if (count > kMostDittos) return dittos;
  for (int i = 0; i < count; ++i) dittos.Append(early_->GetInteger(++field));
  return dittos;
}
