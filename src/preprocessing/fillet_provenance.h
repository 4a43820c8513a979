// Which fillet face each edge of a fillet body stands for.
#pragma once

#include "platform/geometry/topology.h"

class VekDrwFilletFaceProv : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwFilletFaceProv)
 public:
  // The edge at a position comes from the face there. The faces belong to the body that was rounded, the
  // edges to the one that represents its fillets.
  VekDrwFilletFaceProv(const VekListPtrVekFace& faces, const VekListPtrVekEdge& edges)
      : faces(faces), edges(edges) {}
  const VekListPtrVekFace faces;
  const VekListPtrVekEdge edges;
};
