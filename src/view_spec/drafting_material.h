// How the material of a 3D object wants its cut faces to be drawn, and the object to be shaded.
#pragma once

#include "platform/runtime/components.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrwMaterial);
VEK_HANDLES(VekIMatNewMaterialInstance);
VEK_HANDLES(VekBody);
VEK_HANDLES(VekISpecObject);

// The material on a body of the object, else on the object itself; null when there is none.
VekIMatNewMaterialInstance_var FindAppliedMaterial(VekIDftLinkableObject& object, VekBody* body = nullptr);
// Null when the object has no material, or the material says nothing about drawings.
VekIDrwMaterial_var FindDraftingMaterial(VekIDftLinkableObject* object);
// Null, too, when the material names no pattern.
VekISpecObject_var FindMaterialPattern(VekIDftLinkableObject* object);
