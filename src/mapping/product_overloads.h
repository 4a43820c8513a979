// How products look in a view: what the user set on them goes onto all that the view shows of them.
#pragma once

#include "interfaces/mapping.h"
#include "mapping/element_list.h"

// An element on a representation is stronger than one on a product above it, and a lower product than a
// higher one.
void ApplyOverloads(const ElementList& elements, VekIGenItemMappingTable& table, bool tellsView);
