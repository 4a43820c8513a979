// Tell views of what changed in 3D, so that they drop what they had cached.
#pragma once

#include "interfaces/view_links.h"
#include "platform/features/behaviour.h"
#include "platform/runtime/events.h"

// Keeps the observers, and listens while there are any.
class VekDftGenListenerAdpt : public VekIDftGenListener {
  VEK_COMPONENT(VekDftGenListenerAdpt)
 public:
  HRESULT AddObserver(VekBaseUnknown* observer) override;
  HRESULT RemoveObserver(VekBaseUnknown* observer) override;
  HRESULT GetObservableServices(VekDbiObservable*& observable) override;
  HRESULT StartListening() override { return E_NOTIMPL; }
  HRESULT StopListening() override { return E_NOTIMPL; }

 private:
  VekDbiObservable_var observable_;
};

// Representations that are loaded for editing: the geometry behind generated items is another one from then
// on.
class VekDftGenRepRefModeSwitchListener : public VekDftGenListenerAdpt {
  VEK_COMPONENT(VekDftGenRepRefModeSwitchListener, VekDftGenListenerAdpt)
 public:
  HRESULT StartListening() override;
  HRESULT StopListening() override;

 private:
  void AfterRepRefModeSwitchCallback(const VekUnicodeString& event, void* publisher,
                                     VekNotification* notification, void* data, int id);
  int callback_ = 0;
};

// References of views that were resolved or rerouted.
class VekDftGenViewLinksListener : public VekOsmLinkListener {
  VEK_COMPONENT(VekDftGenViewLinksListener, VekOsmLinkListener)
 public:
  void OnLinkSolved(VekOsmLinkEvent& event) override;
  void OnLinkRerouted(VekOsmLinkEvent& event) override;
};
class VekDftGenViewLinksListenerExt : public VekDftGenListenerAdpt {
  VEK_COMPONENT(VekDftGenViewLinksListenerExt, VekDftGenListenerAdpt)
 public:
  HRESULT StartListening() override;
  HRESULT StopListening() override;
};

// The one listener of each kind, made when first asked for.
class VekDftGenListenerServices {
 public:
  static HRESULT VekGetDftGenRepModeSwitchListener(VekIDftGenListener** listener);
  static HRESULT VekGetDftGenViewLinksListener(VekIDftGenListener** listener);
};
