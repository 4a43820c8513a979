// How the material of a 3D object wants its cut faces to be drawn.
#pragma once

#include "platform/runtime/components.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrwMaterial);
VEK_HANDLES(VekISpecObject);

// Null when the object has no material, or the material says nothing about drawings.
VekIDrwMaterial_var FindDraftingMaterial(VekIDftLinkableObject* object);
// Null, too, when the material names no pattern.
VekISpecObject_var FindMaterialPattern(VekIDftLinkableObject* object);
