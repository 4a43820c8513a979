/*
 * Keeps the axis and center lines that stand in a view for 3D features, so that an update can hand
 * them out again. The constructor sorts them into groups by feature and instance. Take moves a
 * line from its group to the list of the current source, TakeBack returns that list to the groups
 * when the source fails, and RemoveLeftOver runs last, on what still lies in the groups.
 */
#include "dressup/earlier_lines.h"

#include <algorithm>
#include <utility>

#include "dressup/marks_out_of_sight.h"
#include "dressup/published_elements.h"
#include "links/link_table.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/features/fields.h"

VEK_EXTENSION(EarlierLines, VekStandalone, VekNull)

static constexpr char kNumber[] = "PublishedNumber";

VekHandle<EarlierLines> EarlierLines::Of(const VekIView_var& view) {
  return VekKeepForUpdate<EarlierLines>(view, "EarlierLines");
}

EarlierLines::EarlierLines(const VekIView_var& view) : view_(view) {
  VekListValVekBaseUnknown_var axisLines, centerLines;
  view_->ListElements(VekIDrwAxisLine::ClassId(), axisLines);
  view_->ListElements(VekIDrwCenterLine::ClassId(), centerLines);
  // Lines out of sight join the lists too, so that they can be taken over like the others.
  for (const VekIDrwDressUp_var& line : ListPublishedOutOfSight(view_))
    (VekIDrwAxisLine_var(line) ? axisLines : centerLines).Append(line);
  for (const VekIDrwAxisLine_var element : axisLines) {
    Line line{element};
    VekBody_var body;
    VekIDftLinkableObject_var object;
    VekMathLine2D drawn;
    unsigned char valid = 0;
    element->GetReference(line.cell, body, object, drawn, valid);
    Enter(axisLines_, line);
  }
  // Threads are listed among the center lines as well. They are left out here, so they are neither
  // handed out nor removed as left over.
  for (const VekIDrwCenterLine_var element : centerLines)
    if (!VekIDrwThread_var(element)) Enter(centerLines_, {element});
}

static std::size_t HashOf(const VekISpecObject_var& feature, VekIDftLinkableObject* instance) {
  // The hash only narrows the search. Find still compares the feature and the instance themselves.
  return VekSimpleHashIt(feature->GetImpl(0)) * 31 + (instance ? VekHashOfPlace(*instance) : 0);
}

EarlierLines::Group* EarlierLines::Find(Groups& groups, const VekISpecObject_var& feature,
                                        VekIDftLinkableObject* instance) {
  auto [group, end] = groups.equal_range(HashOf(feature, instance));
  for (; group != end; ++group)
    if (group->second.feature == feature &&
        (!instance || !group->second.instance || group->second.instance->Compare(instance) == S_OK))
      return &group->second;
  return nullptr;
}

void EarlierLines::Enter(Groups& groups, Line line) {
  const VekISpecObject_var feature = line.element->GetReferenceFeature();
  // A line without a feature, or one that was not generated, enters no group, so nothing below
  // touches it.
  if (!feature || !VekDrwAxlCtrlThdServices::IsGeneratedSR(line.element)) return;
  line.number = VekFields(line.element).GetInteger(kNumber);
  const VekIDftLinkableObject_var instance = line.element->GetLinkableObject();
  Group* group = Find(groups, feature, instance);
  if (!group) group = &groups.emplace(HashOf(feature, instance), Group{feature, instance})->second;
  group->lines.push_back(std::move(line));
}

EarlierLines::Taken EarlierLines::Take(Groups& groups, const VekISpecObject_var& feature,
                                       VekIDftLinkableObject* instance, VekCell* cell) {
  Group* group = Find(groups, feature, instance);
  // A group without lines is made just to count. References into the map stay valid when it grows,
  // so taken_ can hold pointers to groups.
  if (!group) group = &groups.emplace(HashOf(feature, instance), Group{feature, instance})->second;
  const int number = ++group->publishedAgain;
  const auto line = std::ranges::find_if(group->lines, [&](const Line& each) {
    return cell ? each.cell == cell : !each.number || each.number == number;
  });
  if (line == group->lines.end()) return {nullptr, number};
  const VekIDrwDressUp_var taken = line->element;
  taken_.emplace_back(group, std::move(*line));
  group->lines.erase(line);
  return {taken, number};
}

void EarlierLines::TakeBack() {
  for (auto& [group, line] : taken_) {
    // Numbers start at 1 again for the next source, and RemoveLeftOver sees the group as not
    // asked.
    group->publishedAgain = 0;
    group->lines.push_back(std::move(line));
  }
  taken_.clear();
}

void EarlierLines::Taken::Number(VekBaseUnknown* shown) const {
  const VekFields fields(shown);
  if (fields.GetInteger(kNumber) != number) fields.SetInteger(kNumber, number);
}

void EarlierLines::RemoveLeftOver() {
  for (Groups* groups : {&axisLines_, &centerLines_})
    for (auto& [hash, group] : *groups) {
      // In a group that was asked, the lines still here are surplus and go at once. The count is
      // reset in the same step for the next round.
      const bool isPublishedAgain = std::exchange(group.publishedAgain, 0) > 0;
      std::erase_if(group.lines, [&](const Line& line) {
        if (isPublishedAgain) {
          RemovePublished(view_, line.element);
          return true;
        }
        // A source that was not asked may be out of sight. One whose file is missing cannot say what it
        // wants.
        if (VekDrwAxlCtrlThdServices::WaitsForItsFile(line.element) || IsKeptBySource(view_, line.element))
          return false;
        DismissPublishedLine(view_, line.element);
        return true;
      });
    }
}
