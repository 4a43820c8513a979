// What the features of all operators of a view have in common.
#pragma once

#include "platform/features/behaviour.h"

VEK_HANDLES(VekIView);

// The name that the user gave an operator stands in its attribute "Name", and comes before the default one.
class VekDrwOperatorSpecObjectExt : public VekSpecObjectExt {
  VEK_COMPONENT(VekDrwOperatorSpecObjectExt, VekSpecObjectExt)
 public:
  VekUnicodeString GetDisplayName() override;
  void SetDisplayName(const VekUnicodeString& name) override;
  // The mark of an auxiliary view follows its line.
  int Build() override;
};

// The mark that shows the operator in its parent view is drawn anew. There may be none, nor a view.
void RebuildCallout(const VekISpecObject_var& viewOperator, const VekIView_var& calloutView);
