// Who shows or follows the operators of a view hears when they change.
#include "interfaces/view_operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/events.h"

class VekDftViewOperatorsInvokeOperation : public VekDbiInvokeOperation {
  VEK_COMPONENT(VekDftViewOperatorsInvokeOperation, VekDbiInvokeOperation)
 public:
  using VekDbiInvokeOperation::VekDbiInvokeOperation;
  HRESULT Invoke(VekBaseUnknown* client) override {
    VekIViewOperatorsObserver_var observer = client;
    if (!observer) return E_FAIL;
    observer->OnOperatorsChanged();
    return S_OK;
  }
};
VEK_EXTENSION(VekDftViewOperatorsInvokeOperation, VekStandalone)

class VekEDftGenViewOperatorsEvents : public VekIDftGenViewOperatorsEvents,
                                      public VekIViewOperatorsObservable {
  VEK_COMPONENT(VekEDftGenViewOperatorsEvents)
 public:
  HRESULT AddObserver(VekBaseUnknown* observer) override {
    if (!VekAssert(VekIViewOperatorsObserver_var(observer))) return E_UNEXPECTED;
    return observable_->AddListener(observer);
  }
  HRESULT RemoveObserver(VekBaseUnknown* observer) override { return observable_->RemoveListener(observer); }
  HRESULT NotifyOperatorsChanged() override {
    VekDftViewOperatorsInvokeOperation operation(GetImpl(0));
    observable_->InvokeClients(&operation);
    return S_OK;
  }

 private:
  VekDbiObservable_var observable_ = new VekDbiObservable;
};
VEK_EXTENSION(VekEDftGenViewOperatorsEvents, VekDataExtension, "View")
VEK_ANSWERS(VekEDftGenViewOperatorsEvents, VekIDftGenViewOperatorsEvents)
VEK_ANSWERS(VekEDftGenViewOperatorsEvents, VekIViewOperatorsObservable)
