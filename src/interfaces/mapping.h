// What mapping elements, which remember the user's changes to generated items, promise to other folders.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekBody);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekVertex);

// The 3D cells that an item came from.
class VekIDftGenMappingProvenance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenMappingProvenance)
  virtual VekListPtrVekFace GetProvFaces() = 0;
  virtual VekListPtrVekEdge GetProvEdges() = 0;
  virtual VekVertex* GetProvVertex() = 0;
  virtual VekBody_var GetBody() = 0;
};
VEK_HANDLES(VekIDftGenMappingProvenance);
