#include "early_items/pattern_index.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "interfaces/early_objects.h"
#include "links/link_table.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"
#include "view_spec/hatching_choice.h"

VEK_EXTENSION(PatternIndex, VekStandalone, VekNull)

PatternIndex::PatternIndex() = default;
PatternIndex::~PatternIndex() = default;

VekHandle<PatternIndex> PatternIndex::Of(const VekIView_var& view) {
  return VekKeepForUpdate<PatternIndex>(view, "PatternIndex");
}

// ---- What is there ----

static VekListValVekBaseUnknown_var ListTables(const VekIDrwTechnoSpec_var& holder, int mode) {
  VekListValVekBaseUnknown_var tables;
  if (holder) holder->ListTechnoSpecs(VekIPatternMappingTable::ClassName(), mode, tables);
  return tables;
}

PatternIndex::PatternIndex(const VekIView_var& view)
    : view_(view), holder_(VekGetGenerated<VekIDrwTechnoSpec>(view)) {
  constexpr int kOfHolder = 0, kPasted = 2, kFirstGenerated = 3;
  Add(ListTables(holder_, kOfHolder), true);
  VekIDrawing_var drawing;
  if (VekIDftView_var placed = view) placed->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny());
  if (drawing)
    for (const VekISheet_var sheet : drawing->GetSheets()) {
      const VekListValVekISpecObject_var views = sheet->GetViews();
      for (int i = kFirstGenerated; i <= views.Size(); ++i)
        if (!views[i].IsEqual(view))
          Add(ListTables(VekGetGenerated<VekIDrwTechnoSpec>(views[i]), kOfHolder), false);
    }
  Add(ListTables(holder_, kPasted), false);
}

void PatternIndex::Add(const VekListValVekBaseUnknown_var& tables, bool areOfView) {
  for (const VekIPatternMappingTable_var table : tables) {
    VekIDftLinkableObject_var object;
    if (FAILED(table->GetDftLink(object.Receive())) || !object) continue;
    const std::size_t hash = VekHashOfTarget(*object);
    // Several views may share it.
    const auto [begin, end] = entries_.equal_range(hash);
    if (std::any_of(begin, end, [&](const auto& entry) { return entry.second.table.IsEqual(table); }))
      continue;
    entries_.emplace(hash, Entry{object, table, areOfView});
    Use(table->GetPattern());
  }
}

void PatternIndex::Add(const VekIPatternMappingTable_var& table) {
  Add(VekListValVekBaseUnknown_var{VekBaseUnknown_var(table)}, true);
}

bool PatternIndex::Entry::IsFor(VekIDftLinkableObject& other, std::optional<int> tagOfMarks) const {
  if (table->IsNull()) return false;
  const VekFields fields(table);
  std::optional<int> tag;
  if (fields.Has(kTagOfMarks)) tag = fields.GetInteger(kTagOfMarks);
  return tag == tagOfMarks && SUCCEEDED(other.Compare(object));
}

VekIPatternMappingTable_var PatternIndex::Find(VekIDftLinkableObject* object, bool isOfView,
                                               std::optional<int> tagOfMarks) const {
  if (!object) return nullptr;
  const auto [begin, end] = entries_.equal_range(VekHashOfTarget(*object));
  const auto found = std::find_if(begin, end, [&](const auto& known) {
    return known.second.isOfView == isOfView && known.second.IsFor(*object, tagOfMarks);
  });
  return found == end ? VekIPatternMappingTable_var() : found->second.table;
}
VekIPatternMappingTable_var PatternIndex::FindElsewhere(VekIDftLinkableObject* object) const {
  return Find(object, false, {});
}
VekIPatternMappingTable_var PatternIndex::FindOfMarks(VekIDftLinkableObject* object, int tag) const {
  return Find(object, true, tag);
}

VekIPatternMappingTable_var PatternIndex::Find(VekIDftLinkableObject* object) {
  if (!object) return nullptr;
  const auto [begin, end] = entries_.equal_range(VekHashOfTarget(*object));
  Entry* found = nullptr;
  for (auto entry = begin; entry != end; ++entry)
    if ((!found || entry->second.isOfView) && entry->second.IsFor(*object)) {
      found = &entry->second;
      if (found->isOfView) break;
    }
  if (!found) return nullptr;
  if (!found->isOfView && holder_) holder_->AttachTechnoSpec(found->table);
  found->isOfView = true;
  return found->table;
}

// ---- Hatchings ----

static PatternIndex::Hatching HatchingOf(const VekIDrwHatchingPattern_var& pattern) {
  PatternIndex::Hatching hatching;
  pattern->GetName(hatching.name);
  hatching.angle = pattern->GetAngle();
  return hatching;
}

double PatternIndex::Hatching::GetDirection() const {
  return std::fmod(std::fmod(angle, 180) + 180, 180);
}

PatternIndex::Hatchings& PatternIndex::Used() {
  if (!used_) {
    used_.emplace();
    for (const auto& [hash, entry] : entries_)
      if (!entry.table->IsNull()) Use(entry.table->GetPattern());
  }
  return *used_;
}
void PatternIndex::Use(const VekISpecObject_var& pattern) {
  if (!used_) return;  // it is read with all others
  if (VekIDrwHatchingPattern_var hatching = pattern) ++(*used_)[HatchingOf(hatching)];
}
void PatternIndex::GiveBack(const VekISpecObject_var& pattern) {
  VekIDrwHatchingPattern_var hatching = pattern;
  auto used = hatching ? Used().find(HatchingOf(hatching)) : Used().end();
  if (used != Used().end() && --used->second == 0) Used().erase(used);
}

bool PatternIndex::IsFirstLookAt(VekIPatternMappingTable& table) {
  return lookedAt_.insert(table.GetImpl(0)).second;
}

void PatternIndex::GoTo(const VekIDrawShape_var& area) {
  if (areas_.empty() || areas_.back() != area) areas_.push_back(area);
}

PatternIndex::Hatchings PatternIndex::ListBeside() {
  constexpr double kBeside = 0.1;  // of its size
  Hatchings beside;
  if (areas_.empty()) return beside;
  for (std::size_t i = neighbours_.size(); i + 1 < areas_.size(); ++i) {
    Neighbour& other = neighbours_.emplace_back();
    const VekIPatternMappingTable_var table =
        areas_[i]->IsNull() ? VekIPatternMappingTable_var() : areas_[i]->GetPatternMappingTable();
    const VekIDrwHatchingPattern_var hatching = table ? table->GetPattern() : VekISpecObject_var();
    if (hatching) other = {areas_[i]->GetBox2D(), HatchingOf(hatching)};
  }
  VekMathBox2D around = areas_.back()->GetBox2D();
  if (!around.IsEmpty()) around.Inflate(kBeside * (around.GetHigh() - around.GetLow()).Norm());
  for (const Neighbour& other : neighbours_) {
    VekMathBox2D common = around;
    common.SetToIntersection(other.box);
    if (!common.IsEmpty()) ++beside[other.hatching];
  }
  return beside;
}

PatternIndex::Hatching PatternIndex::Ask() {
  // Every drawing begins with the first one, whatever others have asked for before: a question without view
  // starts the round anew.
  Hatching next;
  if (!std::exchange(hasBegun_, true))
    VekDftGenPatternsToolbox::GetNextPatternToUse(nullptr, next.name, next.angle);
  VekDftGenPatternsToolbox::GetNextPatternToUse(view_, next.name, next.angle);
  next.angle = static_cast<float>(next.angle);  // as patterns keep it
  return next;
}

template <class IsLike>
PatternIndex::Hatching PatternIndex::FindNext(const IsLike& isLike) {
  Hatching next = Ask();
  // Answers false when it has gone once round.
  auto findOtherThan = [&](const Hatchings& taken) {
    auto isTaken = [&] {
      return std::any_of(taken.begin(), taken.end(),
                         [&](const auto& one) { return isLike(one.first, next); });
    };
    const Hatching first = next;
    while (isTaken())
      if (next = Ask(); next == first) return false;
    return true;
  };
  if (!areAllUsed_) areAllUsed_ = !findOtherThan(Used());
  if (areAllUsed_) findOtherThan(ListBeside());
  return next;
}

PatternIndex::Hatching PatternIndex::FindFree() {
  return FindNext([](const Hatching& a, const Hatching& b) {
    return a.name == b.name && a.GetDirection() == b.GetDirection();
  });
}

double PatternIndex::FindFreeAngle(double angle) {
  auto isLike = [](const Hatching& a, const Hatching& b) {
    return std::trunc(a.GetDirection()) == std::trunc(b.GetDirection());
  };
  auto hasAngle = [&](const auto& used) { return isLike(used.first, {"", angle}); };
  return std::any_of(Used().begin(), Used().end(), hasAngle) ? FindNext(isLike).angle : angle;
}
