// What is for files must not follow the user's language.
#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <locale>

#include "tests/support/paths.h"

// While it lives, the program speaks German, as one with windows may do: 1,234.5 is 1.234,5 there.
struct InGerman {
  InGerman() {
    setenv("LOCPATH", InBuild("locale").c_str(), 1);
    EXPECT_TRUE(std::setlocale(LC_ALL, "de_DE.UTF-8"));
    std::locale::global(std::locale("de_DE.UTF-8"));
  }
  ~InGerman() {
    std::locale::global(std::locale::classic());
    unsetenv("LOCPATH");
  }
};
