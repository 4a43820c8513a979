// Generated elements that are copied: what all kinds of them have in common.
#pragma once

#include "platform/features/behaviour.h"

VEK_HANDLES(VekIHlrView);

class VekCopiedElement : public ObjectCCP_EARLYSPEC {
  VEK_COMPONENT(VekCopiedElement, ObjectCCP_EARLYSPEC)
 public:
  int Create(VekBaseUnknown_Associations& copies, VekFormat* format) override;
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override;

 protected:
  // Whether a copy of this type leaves generated elements out.
  virtual bool StaysBehind(unsigned copyType);
  // Called when the element itself was pasted into a view, and not with all that its first view shows.
  virtual void EnterInto(VekIHlrView& view, const VekBaseUnknown_var& source) {}
};
