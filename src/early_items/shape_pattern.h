// Which pattern a cut 3D object gets: that of its material when the standard asks for it, else the next one
// that nothing has yet.
#pragma once

#include "early_items/pattern_index.h"

VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekIDrwPattern);

// A new table for the object, kept by the view. Null when the view's container can hold none.
VekIPatternMappingTable_var CreatePatternTable(VekIDftLinkableObject* object, const VekIView_var& view,
                                               PatternIndex& index);
// Gives the table what the material of its object says now, unless the user chose a pattern.
void FollowMaterial(VekIPatternMappingTable& table, const VekIView_var& view, PatternIndex& index);

// In all views that share the table.
void VekRedrawAreas(const VekISpecObject_var& table);

// Thin lines, 2 mm from each other on paper. Null when the container makes no patterns.
VekIDrwPattern_var CreatePlainHatching(const VekIContainer_var& container, double degrees);
