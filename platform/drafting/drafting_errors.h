// The error that a computation writes into the log of a view.
#pragma once

#include "platform/runtime/errors.h"

// Say how bad it is with SetInformationOnErrorType: all but warnings and informations make the update fail.
class VekDrwViewUpdateError : public VekError {
  VEK_ERROR(VekDrwViewUpdateError, VekError)
 public:
  VekDrwViewUpdateError(const char* key, const char* catalog) : VekError(key, catalog) {}

  // Details for the user below the message; kept with the view.
  const VekUnicodeString& GetMoreInfo() const { return moreInfo_; }
  void SetMoreInfo(const VekUnicodeString& text) { moreInfo_ = text; }

 private:
  VekUnicodeString moreInfo_;
};
VEK_HANDLES(VekDrwViewUpdateError);
