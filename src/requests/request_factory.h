// Makes the objects that 3D sources fill and hand back. One factory serves a whole computation.
#pragma once

#include "platform/drafting/generation_protocol.h"

class VekDftGenRequestFactoryImpl : public VekIDftGenRequestFactory {
  VEK_COMPONENT(VekDftGenRequestFactoryImpl)
 public:
  HRESULT CreateGenLoadDependency(VekIDftGenLoadDependency_var& dependency) override;
  HRESULT CreateGenRequestWithMatrix(VekIDftGenRequestWithMatrix_var& request) override;
  HRESULT CreateGenResult(VekIDftGenResult_var& result) override;
  HRESULT CreateGenLightResult(VekIDftGenLightResult_var& result) override;
  HRESULT CreateGenHybridResult(VekIDftGenHybridResult_var& result) override;
  HRESULT CreateGenSRSpecification(VekIDftGenSymbolicRepresentationSpecification_var& specification) override;
  HRESULT CreateGenGVSOverloadQuery(VekIDftGenGVSReader* reader, VekIDftGenGVSOverload_var& query) override;
};
