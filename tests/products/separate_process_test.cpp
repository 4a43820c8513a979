#include "platform/products/separate_process.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <stdexcept>

TEST(SeparateProcess, HandsBackWhatItFoundOrNothing) {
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
    vek::SeparateProcess process(1, c.work);
    ASSERT_TRUE(process.HasStarted());
    EXPECT_EQ(process.Wait(), c.expected);
    EXPECT_EQ(process.HasRunOut(), c.name == std::string("never ends"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  }
}
