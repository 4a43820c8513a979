/*
 * Runs copies of the build and setup scripts in a temporary project and judges them by exit code,
 * output and what they leave on disk. SetProgram writes small shell programs into the project
 * folder, and Run puts that folder first in PATH, so they are found before the system's own while
 * ordinary tools stay available.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "tests/host/run.h"
#include "tests/support/paths.h"

namespace {

namespace fs = std::filesystem;

// Our scripts in a project of their own, where other programs do what a test wants.
struct Scripts : testing::Test {
  Scripts() {
    fs::create_directories(folder / "scripts");
    for (const char* name : {"scripts/build", "scripts/setup"}) fs::copy(InProject(name), folder / "scripts");
  }
  ~Scripts() override { fs::remove_all(folder); }

  void SetProgram(const std::string& name, const std::string& commands) {
    std::ofstream(folder / name) << "#!/bin/sh\n" << commands;
    fs::permissions(folder / name, fs::perms::owner_all);
  }
  Outcome Run(const std::string& script) const {
    return RunCommand("PATH='" + folder.string() + "':$PATH '" + folder.string() + "'/scripts/" + script);
  }

  // The spaces in the name make a path that a script leaves unquoted fall apart.
  fs::path folder = fs::temp_directory_path() / ("scripts test " + std::to_string(getpid()));
};

struct BuildScript : Scripts {
  void SetCmake(const std::string& commands) { SetProgram("cmake", commands); }
  Outcome Build() const { return Run("build release draw"); }
};

TEST_F(BuildScript, AlwaysSaysWhyItFailed) {
  // The first line contains "error" but is harmless, and the real reason does not contain it.
  // Thirty lines lie between them, so neither a search for that word nor the start of the output
  // is enough.
  SetCmake("echo 'Building view_errors.o'; seq 30; echo 'The disk is full'; exit 1");
  EXPECT_EQ(Build().exitCode, 1);
  EXPECT_THAT(Build().said, testing::HasSubstr("The disk is full"));
}

TEST_F(BuildScript, EightAtOnceWaitForEachOther) {
  // Since mkdir fails when the folder exists, two overlapping calls would make one exit with 1.
  // The pause gives them time to overlap.
  SetCmake("mkdir busy || exit 1; sleep 0.02; rmdir busy");
  std::vector<int> exitCodes(8, -1);
  std::vector<std::thread> calls;
  for (int& exitCode : exitCodes) calls.emplace_back([&] { exitCode = Build().exitCode; });
  for (std::thread& call : calls) call.join();
  EXPECT_THAT(exitCodes, testing::Each(0));
}

TEST_F(BuildScript, GoesOnOnlyWithWhatWasBuiltHere) {
  SetCmake("exit 0");
  const std::string here = folder.string(), away = here + "/away";
  // The folder away does not exist, whereas / does but is not this project. The cmake here does
  // nothing, so whether the build folder remains is up to the script alone.
  const struct {
    const char* name;
    std::string project, tools;
    bool isKept;
  } cases[] = {{"built here", here, here, true},
               {"the project was moved", away, here, false},
               {"the project was copied", "/", here, false},
               {"the system was upgraded", here, away, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const fs::path built = folder / "build/release";
    fs::create_directories(built);
    std::ofstream(built / "CMakeCache.txt") << "CMAKE_HOME_DIRECTORY:INTERNAL=" << c.project << "\n"
                                            << "CMAKE_ROOT:INTERNAL=" << c.tools << "\n";
    EXPECT_EQ(Build().exitCode, 0);
    EXPECT_EQ(fs::exists(built), c.isKept);
  }
}

// Where nobody but the owner may write.
TEST_F(BuildScript, LetsOthersUseWhatIsBuilt) {
  SetCmake("exit 0");
  const fs::path source = folder / "CMakeLists.txt", lock = folder / "build/release.lock";
  std::ofstream(source) << "project";
  const auto mayOthersDraw = [&] {
    // Taking write permission from the lock makes the caller one who may only use what is built;
    // it is restored for the builds that follow.
    fs::permissions(lock, fs::perms::owner_read);
    const Outcome run = RunWithoutPrivileges("'" + folder.string() + "/scripts/build' release draw");
    fs::permissions(lock, fs::perms::owner_all);
    return run.exitCode == 0;
  };
  const auto changeSource = [&](int seconds) {
    fs::last_write_time(source, fs::file_time_type::clock::now() + std::chrono::seconds(seconds));
  };
  EXPECT_EQ(Build().exitCode, 0);
  EXPECT_EQ(Run("build release plendor").exitCode, 0);
  EXPECT_TRUE(mayOthersDraw());
  changeSource(60);
  EXPECT_FALSE(mayOthersDraw());
  EXPECT_EQ(Run("build release plendor").exitCode, 0);
  // The source now looks older than any build, but draw was last built before the first change,
  // and since then only plendor was. Its success must not vouch for draw.
  changeSource(-60);
  EXPECT_FALSE(mayOthersDraw()) << "it was built before the change";
}

// Root may run just that: root's own build would be in the way of the user's.
TEST_F(Scripts, SetupSaysWhatRootMustRun) {
  // Reports each package as installed except cmake. The line break expected right after cmake
  // shows that no other package is asked for.
  SetProgram("dpkg-query", "for name; do [ $name = cmake ] || echo \"|$name installed|\"; done");
  SetProgram("apt-get", "exit 0");
  SetProgram("id", "echo 1000");
  SetProgram("sudo", "echo 'This user may not.'; exit 1");
  const Outcome outcome = Run("setup");
  EXPECT_EQ(outcome.exitCode, 1);
  EXPECT_THAT(outcome.said, testing::HasSubstr("apt-get install --no-install-recommends cmake\n"));
}

}  // namespace
