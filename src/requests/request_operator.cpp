#include "requests/request_operator.h"

#include "platform/runtime/errors.h"

VekIMmiDftGenRequestOperator* RequestOperator::Get(VekBaseUnknown* request, const char* complaint) {
  if (!isWanted_) {
    isWanted_ = true;
    VekIMmiDftGenRequestOperatorFactory::CreateVekIMmiDftGenRequestOperator(request, operator_.Receive());
    if (!operator_) VekSysLogAbend(complaint);
  }
  return operator_;
}
