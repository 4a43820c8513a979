// Runs the tests of a program. Their files lie in a folder that no other run shares.
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

int main(int argc, char** argv) {
  const char* given = std::getenv("TMPDIR");
  const std::filesystem::path root = given ? given : "/tmp";
  std::filesystem::create_directories(root);
  std::string folder = root / "plendor_tests_XXXXXX";
  if (!mkdtemp(folder.data())) return EXIT_FAILURE;
  for (const char* name : {"TMPDIR", "TEST_TMPDIR"}) setenv(name, folder.c_str(), 1);
  testing::InitGoogleMock(&argc, argv);
  const int failed = RUN_ALL_TESTS();
  std::filesystem::remove_all(folder);
  return failed;
}
