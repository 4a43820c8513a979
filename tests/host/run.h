// Runs a command as a user does, and reads what it wrote.
#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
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

// Protected files stop all users but root, who gives up his privileges for this.
inline Outcome RunWithoutPrivileges(const std::string& command) {
  return RunCommand((geteuid() == 0 ? "setpriv --inh-caps=-all --bounding-set=-all " : "") + command);
}

inline std::string ReadFile(const std::filesystem::path& path) {
  std::stringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}
