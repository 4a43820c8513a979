// For whoever wonders why a fillet has no line: the body with its fillets in colours, as files to look at.
#pragma once

#include <vector>

#include "platform/geometry/topology.h"

struct FilletsOfBody {
  std::vector<VekFace*> represented;
  std::vector<VekFace*> rejected;  // they are to have no line
  std::vector<VekFace*> failed;
};

// While DRW_FILLET_DEBUG is on. `lines`: what was made of the fillets.
HRESULT WriteHptReport(VekBody* body, VekBody* lines, const FilletsOfBody& fillets);
