// From an element of the mapping table to the items of an exact view that stand for its 3D cells now.
#pragma once

#include <optional>

#include "mapping/light_mapping_element.h"
#include "platform/drafting/generation_spec.h"

struct FoundItems {
  VekListValVekIDrawItem_var items;
  bool isPoint = false;
};

// Nothing when there is nothing to search by, as in raster views.
std::optional<FoundItems> FindDrawItemFromGME(const VekIHlrView_var& view, VekISpecObject* element);
std::optional<FoundItems> FindDrawItemFromNewGME(const VekIHlrView_var& view, VekGenItemMappingElt2& element);
// All that comes from the cells or the operator of the element, whichever piece of it the user changed.
std::optional<FoundItems> FindAllPieces(const VekIHlrView_var& view, VekGenItemMappingElt2& element);
