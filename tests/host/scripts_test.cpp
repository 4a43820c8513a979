#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "tests/host/run.h"
#include "tests/support/paths.h"

namespace {

namespace fs = std::filesystem;

// scripts/build with a cmake that does what a test wants.
struct BuildScript : testing::Test {
  BuildScript() {
    fs::create_directories(folder / "scripts");
    fs::copy(InProject("scripts/build"), folder / "scripts");
  }
  ~BuildScript() override { fs::remove_all(folder); }

  void SetCmake(const std::string& commands) {
    std::ofstream(folder / "cmake") << "#!/bin/sh\n" << commands;
    fs::permissions(folder / "cmake", fs::perms::owner_all);
  }
  Outcome Build() const {
    return RunCommand("PATH='" + folder.string() + "':$PATH '" + (folder / "scripts/build").string() +
                      "' release draw");
  }

  fs::path folder = fs::temp_directory_path() / ("scripts_test_" + std::to_string(getpid()));
};

TEST_F(BuildScript, AlwaysSaysWhyItFailed) {
  SetCmake("echo 'Building view_errors.o'; seq 30; echo 'The disk is full'; exit 1");
  EXPECT_EQ(Build().exitCode, 1);
  EXPECT_THAT(Build().said, testing::HasSubstr("The disk is full"));
}

TEST_F(BuildScript, EightAtOnceWaitForEachOther) {
  SetCmake("mkdir busy || exit 1; sleep 0.02; rmdir busy");
  std::vector<int> exitCodes(8, -1);
  std::vector<std::thread> calls;
  for (int& exitCode : exitCodes) calls.emplace_back([&] { exitCode = Build().exitCode; });
  for (std::thread& call : calls) call.join();
  EXPECT_THAT(exitCodes, testing::Each(0));
}

}  // namespace
