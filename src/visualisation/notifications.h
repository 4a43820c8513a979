// What the library tells those who display a view or record the user's changes.
#pragma once

#include "platform/visualisation/events.h"

// The generated result of a view is about to be dropped.
class VekHlrViewNotifPreUpdate : public VekModify {
  VEK_COMPONENT(VekHlrViewNotifPreUpdate, VekModify)
 public:
  explicit VekHlrViewNotifPreUpdate(VekBaseUnknown* view) : VekModify(view) {}
  VekNotification* Clone() const override { return new VekHlrViewNotifPreUpdate(*this); }
};

// A generated element was removed on the user's behalf, and is to stay away.
class VekDeleteUser : public VekDelete {
  VEK_COMPONENT(VekDeleteUser, VekDelete)
 public:
  using VekDelete::VekDelete;
  VekNotification* Clone() const override { return new VekDeleteUser(*this); }
};
