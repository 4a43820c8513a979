// Alone in knowing where the project lies: all other files compile to the same in every clone.
#include "tests/support/paths.h"

std::string InProject(const std::string& path) {
  return PROJECT "/" + path;
}

std::string InBuild(const std::string& path) {
  return BUILD "/" + path;
}
