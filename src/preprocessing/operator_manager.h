// Cuts the bodies of a view with its 3D boxes and clippings, before any other operator does.
#pragma once

#include "platform/drafting/operators.h"
#include "preprocessing/document_instance.h"

class VekDrw3DOperatorMgr {
 public:
  // Stops at the first failure. Results replace the records of the instances.
  static HRESULT Apply(const VekListValVekISpecObject_var& operators, const DocumentInstances& instances);
  // Lets the operators forget what they worked on.
  static HRESULT ResetOperators(const VekListValVekISpecObject_var& operators);
};
