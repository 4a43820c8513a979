// Who draws the profile of a section or projection hears when it changes. Nothing of this is stored:
// observers come anew when a drawing is opened.
#include "interfaces/view_operators.h"
#include "platform/drafting/operators.h"

// Carries one change to the listeners: InvokeClients hands them to Invoke, which passes the
// section on to the client's observer interface.
class VekProjSectionProfileOperation : public VekDbiInvokeOperation {
  VEK_COMPONENT(VekProjSectionProfileOperation, VekDbiInvokeOperation)
 public:
  explicit VekProjSectionProfileOperation(VekISection* section) : section_(section) {}
  HRESULT Invoke(VekBaseUnknown* client) override {
    VekISectionProfileObserver_var observer = client;
    // A client that is no observer is answered with E_UNEXPECTED and hears nothing.
    if (!VekAssert(observer)) return E_UNEXPECTED;
    observer->OnSectionProfileModified(section_);
    return S_OK;
  }

 private:
  // A bare pointer that holds no reference. It is enough because the operation lives on the stack
  // of NotifyProfileModified, within the call that received the section.
  VekISection* section_;
};
VEK_EXTENSION(VekProjSectionProfileOperation, VekStandalone)

class VekExtIGenSectionProfileObservable : public VekIGenSectionProfileObservable,
                                           public VekIGenSectionProfileModification {
  VEK_COMPONENT(VekExtIGenSectionProfileObservable)
 public:
  HRESULT AddObserver(VekBaseUnknown* observer) override {
    // Made with the first observer. Until then removing one succeeds without doing anything, and a
    // change of the profile is told to nobody.
    if (!observable_) observable_ = new VekDbiObservable;
    return observable_->AddListener(observer);
  }
  HRESULT RemoveObserver(VekBaseUnknown* observer) override {
    return observable_ ? observable_->RemoveListener(observer) : S_OK;
  }
  void NotifyProfileModified(VekISection* section) override {
    if (!VekAssert(section) || !observable_) return;
    VekProjSectionProfileOperation operation(section);
    observable_->InvokeClients(&operation);
  }

 private:
  VekDbiObservable_var observable_;
};
VEK_EXTENSION(VekExtIGenSectionProfileObservable, VekDataExtension, "Section", "Projection")
VEK_ANSWERS(VekExtIGenSectionProfileObservable, VekIGenSectionProfileObservable)
VEK_ANSWERS(VekExtIGenSectionProfileObservable, VekIGenSectionProfileModification)
