// A mark follows the view that it stands in, and the name of the view that it leads to.
#include "platform/drafting/callouts.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/knowledge/knowledge.h"
#include "platform/runtime/errors.h"

// ---- The view around it ----

class VekDrwCallOutVMUObserver : public VekIDftVMUObserver {
  VEK_COMPONENT(VekDrwCallOutVMUObserver)
 public:
  void OnFrameModified(const void*, const void*, const void*) override {
    if (!VekIDrwSectionCallout_var(GetImpl(0))) return;
    VekISpecObject_var callout = GetImpl(0);
    callout->SetUpToDate(false);
    callout->Update();
  }
  void OnModified(const void*, const void*, const void*) override {}
  void OnDeleted(const void*, const void*, const void*) override {}
};
VEK_EXTENSION(VekDrwCallOutVMUObserver, VekDataExtension, "DrwCallout")
VEK_ANSWERS(VekDrwCallOutVMUObserver, VekIDftVMUObserver)

// ---- Whom it hears ----

class VekDrwCalloutSubscriber : public VekEventSubscriber, public VekIDrwSubscriber {
  VEK_COMPONENT(VekDrwCalloutSubscriber, VekEventSubscriber)
 public:
  HRESULT DoConnection() override;
  HRESULT RemoveConnection() override;
  int IsConnected() override { return isConnected_; }
  void OnEventCalled(const VekUnicodeString&, void*, VekNotification*, void*, int) override {
    VekDbiSpecsTreeToolbox::RedrawSpecsTreeItem(GetImpl(0), 0);
  }

 private:
  bool SubscribeToMakeUp();
  bool SubscribeToName();
  void Unsubscribe();

  bool isConnected_ = false;
  // Kept, since what leads to them may change or go.
  VekBaseUnknown_WR makeUp_, name_;
  int nameCallback_ = 0;
};
VEK_EXTENSION(VekDrwCalloutSubscriber, VekDataExtension, "DrwCallout")
VEK_ANSWERS(VekDrwCalloutSubscriber, VekIDrwSubscriber)

HRESULT VekDrwCalloutSubscriber::DoConnection() {
  if (isConnected_) return S_OK;
  isConnected_ = SubscribeToMakeUp() && (VekIDrwBreakViewCallout_var(GetImpl(0)) || SubscribeToName());
  if (!isConnected_) Unsubscribe();
  return isConnected_ ? S_OK : E_UNEXPECTED;
}

HRESULT VekDrwCalloutSubscriber::RemoveConnection() {
  Unsubscribe();
  isConnected_ = false;
  return S_OK;
}

bool VekDrwCalloutSubscriber::SubscribeToMakeUp() {
  VekISpecObject_var callout = GetImpl(0);
  if (!VekAssert(callout)) return false;
  const VekISpecObject_var father = callout->GetFather();
  if (!father) return true;
  VekIDftVMUObservable_var makeUp;
  VekDftModelToolbox::FindMakeup(father, VekIDftVMUObservable::ClassId(), makeUp.ReceiveAny());
  VekIDftVMUObserver_var observer = callout;
  if (!VekAssert(makeUp) || !VekAssert(observer)) return false;
  makeUp->AddObserver(observer);
  makeUp_ = VekBaseUnknown_WR(makeUp);
  return true;
}

bool VekDrwCalloutSubscriber::SubscribeToName() {
  VekIDrwCallout_var callout = GetImpl(0);
  const VekISpecObject_var viewOperator = callout ? callout->GetFeature() : VekISpecObject_var();
  VekIView_var marked = viewOperator ? viewOperator->GetFather() : VekISpecObject_var();
  if (!marked) return false;  // it has lost what it marks; check and clean finds it
  VekIParmEvents_var name = marked->GetViewName();
  if (!VekAssert(name)) return false;
  nameCallback_ =
      AddCallback(this, name, name->GetChangeEventName(), &VekDrwCalloutSubscriber::OnEventCalled);
  name_ = VekBaseUnknown_WR(name);
  return true;
}

void VekDrwCalloutSubscriber::Unsubscribe() {
  if (VekIDftVMUObservable_var makeUp = makeUp_.Get())
    makeUp->RemoveObserver(VekIDftVMUObserver_var(GetImpl(0)));
  if (VekBaseUnknown_var name = name_.Get()) RemoveCallback(this, name, nameCallback_);
  makeUp_ = name_ = VekBaseUnknown_WR();
}
