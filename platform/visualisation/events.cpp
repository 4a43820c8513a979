/*
 * Carries a notification from the object it is about to those who listen, all within the call that
 * sends it. Dispatch runs on the sender alone: it updates or detaches the object's 2D and 3D
 * representations, then calls Receive. Receive serves the dispatcher's callbacks and calls
 * Receive, not Dispatch, on the connected receivers and the holder, so that objects further up
 * hear of a change without their own representations being modified for it.
 */
#include "platform/visualisation/events.h"

#include "platform/features/feature.h"
#include "platform/visualisation/objects.h"

VEK_EXTENSION(VekModelEntityNotification, VekStandalone)
VEK_EXTENSION(VekModify, VekStandalone)
VEK_EXTENSION(VekModifyVisProperties, VekStandalone)
VEK_EXTENSION(VekModifyAttribut, VekStandalone)
VEK_EXTENSION(VekModifyShowAttribut, VekStandalone)
VEK_EXTENSION(VekModifyPickAttribut, VekStandalone)
VEK_EXTENSION(VekModifyLayerFilter, VekStandalone)
VEK_EXTENSION(VekModifyPositionMatrix, VekStandalone)
VEK_EXTENSION(VekCreate, VekStandalone)
VEK_EXTENSION(VekDelete, VekStandalone)
VEK_EXTENSION(VekDbiModifyAddChild, VekStandalone)
VEK_EXTENSION(VekNotificationDispatcher, VekStandalone)
VEK_EXTENSION(VekExtIModelEvents, VekDataExtension)
VEK_EXTENSION(VekMechFeatModelEvent, VekDataExtension)

// ---- Model events ----

template <class Visualisation>
static void TellRepresentation(VekBaseUnknown* object, VekNotification& notification) {
  VekHandle<Visualisation> visualisation = object;
  if (!visualisation) return;
  // A deletion does not reach ModifyRep: the representation, if there is one, leaves its parents
  // instead.
  if (!notification.IsAKindOf("VekDelete"))
    visualisation->ModifyRep(notification);
  else if (VekRep* rep = visualisation->GiveRep())
    rep->LeaveParents();
}

void VekExtIModelEvents::Dispatch(VekNotification& notification) {
  // A callback may drop the last other reference to this object; this one keeps it until Receive
  // has returned.
  VekBaseUnknown_var self = this;
  if (auto* about = dynamic_cast<VekModelEntityNotification*>(&notification)) {
    TellRepresentation<VekI2DGeoVisu>(about->GetObject(), notification);
    TellRepresentation<VekI3DGeoVisu>(about->GetObject(), notification);
  }
  Receive(notification);
}

void VekExtIModelEvents::Receive(VekNotification& notification) {
  // Entries are compared by address, so only the same notification is stopped on its way round. If
  // A and B are connected to each other, A tells B, B tells A again, and that second call ends
  // here. Another notification sent from inside a callback still passes.
  if (std::find(passing_.begin(), passing_.end(), &notification) != passing_.end()) return;
  passing_.push_back(&notification);
  struct Passed {
    std::vector<VekNotification*>& passing;
    VekNotification* notification;
    // Runs on every way out, an exception included; a pointer left behind could block a later
    // notification at the same address.
    ~Passed() { std::erase(passing, notification); }
  } passed{passing_, &notification};

  if (dispatcher_) VekSendEvent(dispatcher_, dispatcher_->GetConnexion(), &notification);
  auto tell = [&](const VekIModelEvents_var& events) {
    if (auto* receiver = dynamic_cast<VekExtIModelEvents*>(events.Get())) receiver->Receive(notification);
  };
  // Goes over a copy, since a callback may connect or disconnect receivers meanwhile and so
  // invalidate the iterators.
  for (const VekBaseUnknown_WR& known : std::vector(receivers_)) tell(known.Get());
  tell(FindHolder());
}

VekNotificationDispatcher* VekExtIModelEvents::GetDispatcher() {
  if (!dispatcher_) dispatcher_ = new VekNotificationDispatcher;
  return dispatcher_;
}

void VekExtIModelEvents::ConnectTo(VekBaseUnknown* child) {
  VekIModelEvents_var events = child;
  auto* sender = dynamic_cast<VekExtIModelEvents*>(events.Get());
  // The holder is told through FindHolder already; connected as well, it would hear everything
  // twice.
  if (!sender || sender == this || IsEqual(sender->FindHolder())) return;
  // Taking out an earlier entry first leaves just one, however often the two are connected.
  sender->Disconnect(this);
  sender->receivers_.emplace_back(GetImpl(0));
}

void VekExtIModelEvents::DeconnectFrom(VekBaseUnknown* child) {
  VekIModelEvents_var events = child;
  if (auto* sender = dynamic_cast<VekExtIModelEvents*>(events.Get())) sender->Disconnect(this);
}

// Dead receivers go at the same time.
void VekExtIModelEvents::Disconnect(VekBaseUnknown* receiver) {
  std::erase_if(receivers_, [&](const VekBaseUnknown_WR& known) {
    VekBaseUnknown_var object = known.Get();
    return !object || object == receiver;
  });
}

class VekFeatureModelEvents : public VekMechFeatModelEvent {
  VEK_COMPONENT(VekFeatureModelEvents, VekMechFeatModelEvent)
};
VEK_EXTENSION(VekFeatureModelEvents, VekDataExtension, "VekFeature")
VEK_ANSWERS(VekFeatureModelEvents, VekIModelEvents)

static void Dispatch(VekBaseUnknown* object, VekNotification& notification) {
  if (VekIModelEvents_var events = object) events->Dispatch(notification);
}

void VekDibVisuEventsToolbox::DispatchModify(VekBaseUnknown* object, const IID& what) {
  VekModify notification(object, what);
  Dispatch(object, notification);
}

void VekDibVisuEventsToolbox::DispatchCreate(VekBaseUnknown* object, VekBaseUnknown* father) {
  // Travels from the new object; the father is merely named in it and hears of it only as a
  // receiver or holder.
  VekCreate notification(object, father);
  Dispatch(object, notification);
}

void VekDibVisuEventsToolbox::DispatchModifyVisProperties(VekBaseUnknown* object, int geomType,
                                                          int propertyType,
                                                          const VekVisPropertiesValues& values) {
  VekModifyVisProperties notification(object, VekPathElement(), geomType, propertyType, values);
  Dispatch(object, notification);
}

void VekDibVisuEventsToolbox::DispatchModifyPositionMatrix(VekBaseUnknown* object, int kind) {
  VekModifyPositionMatrix notification(object, kind);
  Dispatch(object, notification);
}
