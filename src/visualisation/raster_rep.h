// What raster results are drawn with.
#pragma once

#include "platform/geometry/topology.h"
#include "platform/visualisation/representations.h"

// Visible lines and those that the user hid lie in one node: what is drawn in which space is settled line by
// line.
class VekDrw2DCustomRep : public Vek2DCustomRep {
  VEK_COMPONENT(VekDrw2DCustomRep, Vek2DCustomRep)
 public:
  VekDrw2DCustomRep() = default;
  void DrawShading(VekRender& render, int mode) override;

 private:
  bool LiesInHiddenGroup() const;
};

class VekDrwVisuToolBox : public VekBaseUnknown {
  VEK_COMPONENT(VekDrwVisuToolBox)
 public:
  // All faces of the body, each with 1 when it lies in the reference body too. The latter may be null.
  static HRESULT GetIncludedFaces(VekBody* body, VekBody* reference, VekListPtrVekFace& faces,
                                  VekRawCollint& included);
};
