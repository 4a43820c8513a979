// Whole bodies that the user takes out of a view: the next update computes it as if they were not there.
#pragma once

#include "interfaces/mapping.h"
#include "mapping/element_list.h"

using DiscardedBody = VekIGenItemMappingTable::DiscardedBody;

HRESULT AddOrModifyGME_DiscardBody(ElementList& elements, const VekIDftLinkableObject_var& place,
                                   const VekBody_var& body);
std::vector<DiscardedBody> ListDiscardedBodies(const ElementList& elements);
