/*
 * Enters a view feature as an observer of two listeners and of its view's make-up, and takes it
 * out again. The held handles and observesMakeUp_ record what End has to undo.
 */
#include "view_feature/subscriptions.h"

#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"

static VekIDftVMUObservable_var MakeUpOf(VekBaseUnknown* viewFeature) {
  return VekFindViewMakeUp(VekISpecObject_var(viewFeature)->GetFather());
}

void Subscriptions::Begin(VekBaseUnknown* viewFeature) {
  if (!repModeListener_)
    VekDftGenListenerServices::VekGetDftGenRepModeSwitchListener(repModeListener_.Receive());
  if (!linksListener_) VekDftGenListenerServices::VekGetDftGenViewLinksListener(linksListener_.Receive());
  for (const VekIDftGenListener_var& listener : {repModeListener_, linksListener_})
    if (listener) listener->AddObserver(viewFeature);
  if (observesMakeUp_) return;
  VekIDftVMUObservable_var makeUp = MakeUpOf(viewFeature);
  VekIDftVMUObserver_var observer = viewFeature;
  // The flag stays false here, so a later Begin tries again once there is a make-up.
  if (!makeUp || !observer) return;
  makeUp->AddObserver(observer);
  observesMakeUp_ = true;
}

void Subscriptions::End(VekBaseUnknown* viewFeature) {
  // The member is emptied before the observer is removed, so a second End finds nothing to do.
  for (VekIDftGenListener_var* listener : {&repModeListener_, &linksListener_})
    if (VekIDftGenListener_var held = std::exchange(*listener, nullptr)) held->RemoveObserver(viewFeature);
  if (!std::exchange(observesMakeUp_, false)) return;
  if (VekIDftVMUObservable_var makeUp = MakeUpOf(viewFeature))
    makeUp->RemoveObserver(VekIDftVMUObserver_var(viewFeature));
}
