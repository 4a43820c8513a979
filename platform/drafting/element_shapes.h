// How elements of a view get their representation.
#pragma once

#include "platform/drafting/coordinate_services.h"
#include "platform/visualisation/objects.h"

// Base for elements of which something keeps its size on paper: another scale shows them anew.
class VekExtElementVisu : public VekExtFeatureVisu {
  VEK_COMPONENT(VekExtElementVisu, VekExtFeatureVisu)
 protected:
  double GetScale() override { return VekGetScaleOnPaper(GetImpl(0)); }
};
