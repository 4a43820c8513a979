// Work that may crash or never end: a process of its own does it, and hands back what it found.
#pragma once

#include <functional>
#include <optional>
#include <string>

namespace vek {

// It sees everything as it is when it starts, and changes nothing here. It ends with the thread that starts
// it.
class SeparateProcess {
 public:
  SeparateProcess(unsigned seconds, const std::function<std::string()>& work);
  ~SeparateProcess();
  SeparateProcess(const SeparateProcess&) = delete;

  // False when the system has no room for another process.
  bool HasStarted() const { return id_ > 0; }
  // What the work returned. Nothing when it crashed, threw, or computed for longer than so many seconds.
  std::optional<std::string> Wait();
  // Whether the seconds were too few for it.
  bool HasRunOut() const { return hasRunOut_; }

 private:
  int id_ = -1, answer_ = -1;
  bool hasRunOut_ = false;
};

// Starts a process, and waits for it. Does the work here when there is no room for another one.
std::optional<std::string> RunApart(unsigned seconds, const std::function<std::string()>& work);

}  // namespace vek
