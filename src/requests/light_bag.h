// Representations in groups of their own, so that they can be placed anew.
#pragma once

#include "platform/visualisation/representations.h"

// What it holds survives it.
class VekDftGenLightBagRep : public Vek3DFinalBagRep {
  VEK_COMPONENT(VekDftGenLightBagRep, Vek3DFinalBagRep)
 public:
  void Destroy() override {
    Empty();
    Vek3DFinalBagRep::Destroy();
  }
};

// A new group of one. When it owns the representation, it destroys it too.
Vek3DBagRep* PutIntoBag(VekRep& rep, bool owns);
Vek3DBagRep* PutIntoBag(VekRep& rep, bool owns, const VekMathTransformation& placement);
// The matrix of such a group. Its axes are rounded, and would swing aside what lies kilometres from the
// origin of its part: the middle of the representation stands in its place all the same.
Vek4x4Matrix GetMatrixFor(VekRep& rep, const VekMathTransformation& placement);
