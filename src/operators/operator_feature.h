// What the features of all operators of a view have in common.
#pragma once

#include "platform/features/behaviour.h"

// The name that the user gave an operator stands in its attribute "Name", and comes before the default one.
class VekDrwOperatorSpecObjectExt : public VekSpecObjectExt {
  VEK_COMPONENT(VekDrwOperatorSpecObjectExt, VekSpecObjectExt)
 public:
  VekUnicodeString GetDisplayName() override;
  void SetDisplayName(const VekUnicodeString& name) override;
};
