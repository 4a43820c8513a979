// Where a view gets its requests from.
#pragma once

#include <gtest/gtest.h>

#include "platform/drafting/generation_requests.h"

inline VekIDftGenRequestFactory_var NewFactory() {
  VekIDftGenRequestFactory_var factory;
  EXPECT_EQ(VekCreateVekIDftGenRequestFactory(factory.Receive()), S_OK);
  return factory;
}
