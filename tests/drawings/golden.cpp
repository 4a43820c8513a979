#include "tests/drawings/golden.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

// Kept lines begin with -, new ones with +.
static std::string ListDifferences(const std::string& kept, const std::string& drawn) {
  FILE* output = popen(("diff --unified=0 '" + kept + "' '" + drawn + "' | tail -n +3").c_str(), "r");
  std::string differences;
  for (std::array<char, 4096> chunk; std::size_t read = fread(chunk.data(), 1, chunk.size(), output);)
    differences.append(chunk.data(), read);
  pclose(output);
  return differences;
}

void ExpectGolden(const std::string& name, const std::string& drawing) {
  const std::string kept = GOLDEN + name;
  const std::string drawn = std::string(kept).insert(kept.rfind('.'), ".new");
  std::filesystem::remove(drawn);
  if (ReadFile(kept) == drawing) return;
  std::ofstream(drawn, std::ios::binary) << drawing;
  ADD_FAILURE() << (std::filesystem::exists(kept) ? ListDifferences(kept, drawn) : name + " is new.\n")
                << "Look at " << drawn << "; if it is right, keep it with ./test --accept";
}

std::string ReadFile(const std::string& path) {
  std::stringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}
