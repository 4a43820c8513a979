// What the user asked for and can't have, as a sentence.
#pragma once

#include <stdexcept>

struct Refusal : std::runtime_error {
  using std::runtime_error::runtime_error;
};
