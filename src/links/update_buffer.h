// Client applications that take part in the update of a view, found once and called at its three moments.
#pragma once

#include "platform/drafting/updates.h"

// Exists while a view is updated. Views may be updated inside the update of another: each InitializeBuffer
// needs its ClearBuffer, and nobody keeps the pointer between calls.
class VekDftGenUpdateBuffer {
 public:
  using Applications = VekListValVekIDftGenViewUpdateTransactions_var;
  using Requests = VekListValVekIDftGenRequestWithMatrix_var;

  static VekDftGenUpdateBuffer* InitializeBuffer();
  // Null outside of an update.
  static VekDftGenUpdateBuffer* GetBuffer();
  static void ClearBuffer();

  // E_FAIL when there is none.
  HRESULT BuildListOfClientApplications();
  // What an application answers is not looked at: one that fails does not stop the others. E_FAIL when none
  // was found.
  HRESULT CallClientApplicationsOnBeginUpdate(const VekIDftGenContext_var& context);
  HRESULT CallClientApplicationsOnAfterObjectsRetrieval(const VekIDftGenContext_var& context,
                                                        const VekIDftGenRequestFactory_var& factory,
                                                        Requests& first, Requests& second, Requests& third);
  HRESULT CallClientApplicationsOnEndUpdate(const VekIDftGenContext_var& context);

  // To be recorded with the view: applications that changed something, and the requests that were asked.
  // Appended.
  HRESULT GetClientApplicationsToRegister(const VekIDftGenContext_var& context, Applications& applications);
  HRESULT SetGenRequestFeaturesToRegister(const Requests& requests);
  HRESULT GetGenRequestFeaturesToRegister(VekListValVekIDftPublicGenRequest_var& requests);

 private:
  VekDftGenUpdateBuffer() { BuildListOfClientApplications(); }
  template <class Step>
  HRESULT CallEach(const char* name, Step step);

  bool found_ = false, requestsSet_ = false;
  Applications applications_;
  VekListValVekIDftPublicGenRequest_var requests_;
};
