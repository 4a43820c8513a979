#include "tests/drawings/golden.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/support/paths.h"

static std::string ReadOutputOf(const std::string& command) {
  FILE* output = popen(command.c_str(), "r");
  std::string text;
  for (std::array<char, 4096> chunk; std::size_t read = fread(chunk.data(), 1, chunk.size(), output);)
    text.append(chunk.data(), read);
  pclose(output);
  return text;
}

// Kept lines begin with -, new ones with +: each below the one whose place it takes.
static std::string ListDifferences(const std::string& kept, const std::string& drawn) {
  std::istringstream found(ReadOutputOf("diff --unified=0 '" + kept + "' '" + drawn + "' | tail -n +3"));
  std::string differences;
  std::deque<std::string> replaced;
  auto list = [&](std::size_t count) {
    for (; count > 0 && !replaced.empty(); --count, replaced.pop_front())
      differences += replaced.front() + "\n";
  };
  for (std::string line; std::getline(found, line);) {
    if (line[0] == '-') {
      replaced.push_back(line);
      continue;
    }
    list(line[0] == '+' ? 1 : replaced.size());
    differences += line + "\n";
  }
  list(replaced.size());
  return differences;
}

void ExpectGolden(const std::string& name, const std::string& drawing) {
  const std::string kept = InProject("tests/drawings/" + name);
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
