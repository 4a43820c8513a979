// Leads from what a view update made in 2D back to what applications said about its request and its result.
//
// Filled during the update and emptied at its end; applications may leave informations of their own there
// too.
#pragma once

#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/symbolic_representations.h"

class VekDftGenGeomInfoAccessExt : public VekIDftGenGeomInfoAccessInternal {
  VEK_COMPONENT(VekDftGenGeomInfoAccessExt)
 public:
  HRESULT GetRequestApplicativeInfo(VekIDftGenApplicativeInfoContainer** container) override;
  HRESULT GetResultApplicativeInfo(VekIDftGenApplicativeInfoContainer** container) override;
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container, bool create) override;
  // E_FAIL, with nothing kept, while the view is not being updated.
  HRESULT SetGenerationInfo(VekIDftGenApplicativeInfoContainer* request,
                            VekIDftGenApplicativeInfoContainer* result) override;
  HRESULT ResetGenerationInfo() override;

 private:
  VekIDftGenApplicativeInfoContainer_var request_, result_, own_;
};

// The same for the 2D objects of symbolic representations, which have no result.
class VekDftGenSRInfoAccessExt : public VekIDftGenSymbolicRepresentationInfoAccessInternal {
  VEK_COMPONENT(VekDftGenSRInfoAccessExt)
 public:
  HRESULT GetRequestApplicativeInfo(VekIDftGenApplicativeInfoContainer** container) override;
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container,
                                      unsigned char create) override;
  HRESULT SetGenerationInfo(VekIDftGenApplicativeInfoContainer* request) override;
  HRESULT ResetGenerationInfo() override;

 private:
  VekIDftGenApplicativeInfoContainer_var request_, own_;
};
