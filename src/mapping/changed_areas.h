// What the user did to the areas of a view. Each update generates them again: elements know them by the part
// and the place in it that they show.
#pragma once

#include <unordered_map>

#include "links/link_table.h"
#include "mapping/element_list.h"
#include "mapping/light_mapping_element.h"
#include "mapping/part_areas.h"
#include "mapping/property_copier.h"
#include "mapping/view_readiness.h"
#include "platform/drafting/elements.h"

class ChangedAreas {
 public:
  ChangedAreas(ElementList& elements, const PropertyCopier& copier, ViewReadiness& readiness)
      : elements_(elements), copier_(copier), readiness_(readiness) {}

  // Null: the user is about to take the area out of the view.
  void Record(const VekIDrawShape_var& area, VekVisPropertiesValues* values);
  // Those for which the element stands now.
  std::vector<VekIDrawShape_var> Find(VekGenItemMappingElt2& element);
  // The view's areas are listed when first asked for, and change with each update.
  void Forget();

 private:
  VekPartAreas& AreasOf(const VekIDftLinkableObject_var& place);
  VekListValVekIDrawItem_var FindLinesAt(const VekIDftLinkableObject_var& place) const;
  // Null when the area is as it was generated.
  VekISpecObject_var& ElementOf(const VekIDrawShape_var& area);
  VekISpecObject_var CreateElement(const VekIDrawShape_var& area, const VekIDftLinkableObject_var& place);

  ElementList& elements_;
  const PropertyCopier& copier_;
  ViewReadiness& readiness_;
  std::optional<VekLinkTable<VekPartAreas>> areas_;
  // Of those that the user changed, as this edition of the elements tells.
  std::unordered_map<VekBaseUnknown*, VekISpecObject_var> changed_;
  int edition_ = 0;
};
