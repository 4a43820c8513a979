// Brings into a view what its 3D sources want drawn in a form of their own.
#pragma once

#include "platform/drafting/dressup_services.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/symbolic_representations.h"

class VekDrwSRGenerator : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwSRGenerator)
 public:
  using Requests = VekListValVekIDftGenRequestWithMatrix_var;
  using Specifications = VekListValVekIDftGenSymbolicRepresentationSpecification_var;

  VekDrwSRGenerator(const VekListValVekIDftLinkableObject_var& links, VekIDftGenView* view,
                    VekDftGenContext* context);

  // Representations that were made earlier in the update. They replace those given before.
  HRESULT AddSR(VekIUnknownList* representations);
  // Stores what was added and what the requests publish; threads that nobody needs any more go. Both
  // arguments may be null. The answer is that of the last request, E_FAIL without one. `count`: the
  // representations handled.
  HRESULT ComputeSR(const Requests* requests, int* count);

 private:
  VekIView_var FindView() const;
  HRESULT PublishFrom(const VekIDftGenRequestWithMatrix_var& entry, VekIDftGenRequestFactory& factory,
                      HRESULT otherwise);
  static HRESULT StoreGenericSRs(VekIUnknownList* views, VekIDftGenRequestWithMatrix* request,
                                 const Specifications& specifications);
  void StoreAdded(VekListPtr<VekDftGenDrsupTags>& tags);
  static void RemoveUnusedThreads(const VekIView_var& view, const VekListPtr<VekDftGenDrsupTags>& tags);

  VekDftGenContext_var context_;
  VekIDftGenSRFactory_var factory_;
  VekIUnknownList_var views_;
  VekListValVekIDftLinkableObject_var links_;
  VekIUnknownList_var added_;
  int count_ = 0;
};
