// Runs a command as a user does.
#pragma once

#include <sys/wait.h>

#include <array>
#include <cstdio>
#include <string>

struct Outcome {
  int exitCode;      // -1 for a crash
  std::string said;  // on both outputs
};

inline Outcome RunCommand(const std::string& command) {
  FILE* output = popen(("(" + command + ") 2>&1").c_str(), "r");
  std::string said;
  for (std::array<char, 4096> chunk; std::size_t read = fread(chunk.data(), 1, chunk.size(), output);)
    said.append(chunk.data(), read);
  const int status = pclose(output);
  return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, said};
}
