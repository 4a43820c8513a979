#include "platform/products/separate_process.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <stdexcept>

TEST(RunApart, HandsBackWhatItFoundOrNothing) {
  const std::string long_(1 << 20, 'x');  // more than a pipe holds
  struct {
    const char* name;
    std::function<std::string()> work;
    std::optional<std::string> expected;
  } cases[] = {
      {"much", [&] { return long_; }, long_},
      {"nothing", [] { return std::string(); }, ""},
      {"crashes",
       [] {
         std::raise(SIGSEGV);
         return std::string("?");
       },
       std::nullopt},
      {"gives up", []() -> std::string { std::abort(); }, std::nullopt},
      {"throws", []() -> std::string { throw std::runtime_error("?"); }, std::nullopt},
      {"never ends",
       [] {
         for (volatile int i = 0;;) i = 1 - i;
         return std::string("?");
       },
       std::nullopt},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    testing::internal::CaptureStderr();
    EXPECT_EQ(vek::RunApart(1, c.work), c.expected);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  }
}
