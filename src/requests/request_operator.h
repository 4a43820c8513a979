// The operator of the part modeler that decides what is drawn of an object.
#pragma once

#include "platform/part/requests.h"

class RequestOperator {
 public:
  // Made when first asked: it refers to the request, which must exist by then. Null when the modeler gives
  // none: `complaint` then goes to the log, once.
  VekIMmiDftGenRequestOperator* Get(VekBaseUnknown* request, const char* complaint);

 private:
  VekIMmiDftGenRequestOperator_var operator_;
  bool isWanted_ = false;
};
