#include "platform/products/separate_process.h"

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdint>

namespace {

// It dies without a word: the caller says what that means.
void KeepQuiet() {
  const int nowhere = open("/dev/null", O_WRONLY);
  dup2(nowhere, STDOUT_FILENO);
  dup2(nowhere, STDERR_FILENO);
  const rlimit noCoreDump{0, 0};
  setrlimit(RLIMIT_CORE, &noCoreDump);
  for (int fatal : {SIGABRT, SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGXCPU, SIGALRM, SIGPIPE})
    std::signal(fatal, SIG_DFL);
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
}

// Computing time is the same on a busy machine. The clock ends what only waits.
void LimitTime(unsigned seconds) {
  constexpr unsigned kPatience = 20;
  const rlimit limit{seconds, seconds + 1};
  setrlimit(RLIMIT_CPU, &limit);
  alarm(kPatience * seconds);
  prctl(PR_SET_PDEATHSIG, SIGKILL);
}

bool WriteAll(int file, const char* bytes, std::size_t size) {
  while (size > 0) {
    const ssize_t written = write(file, bytes, size);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes += written;
    size -= static_cast<std::size_t>(written);
  }
  return true;
}

std::string ReadAll(int file) {
  std::string bytes;
  char block[1 << 16];
  for (;;) {
    const ssize_t count = read(file, block, sizeof block);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return bytes;
    bytes.append(block, static_cast<std::size_t>(count));
  }
}

// How it ended.
int WaitFor(pid_t child) {
  int status = 0;
  while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
  }
  return status;
}

// The length goes first: it tells whether all arrived.
[[noreturn]] void WorkAndExit(int answer, unsigned seconds, const std::function<std::string()>& work) {
  KeepQuiet();
  LimitTime(seconds);
  try {
    const std::string result = work();
    const std::uint64_t size = result.size();
    if (WriteAll(answer, reinterpret_cast<const char*>(&size), sizeof size))
      WriteAll(answer, result.data(), size);
  } catch (...) {  // without answer
  }
  _exit(0);
}

}  // namespace

namespace vek {

SeparateProcess::SeparateProcess(unsigned seconds, const std::function<std::string()>& work) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return;
  id_ = fork();
  if (id_ == 0) WorkAndExit(ends[1], seconds, work);
  close(ends[1]);
  answer_ = ends[0];
}

SeparateProcess::~SeparateProcess() {
  if (answer_ >= 0) close(answer_);
  if (id_ <= 0) return;
  kill(id_, SIGKILL);
  WaitFor(id_);
}

std::optional<std::string> SeparateProcess::Wait() {
  std::string bytes = ReadAll(answer_);
  const int end = WaitFor(id_);
  id_ = -1;
  hasRunOut_ = WIFSIGNALED(end) && (WTERMSIG(end) == SIGXCPU || WTERMSIG(end) == SIGALRM);
  std::uint64_t size = 0;
  if (bytes.size() < sizeof size) return {};
  bytes.copy(reinterpret_cast<char*>(&size), sizeof size);
  bytes.erase(0, sizeof size);
  if (bytes.size() != size) return {};
  return bytes;
}

std::optional<std::string> RunApart(unsigned seconds, const std::function<std::string()>& work) {
  SeparateProcess process(seconds, work);
  return process.HasStarted() ? process.Wait() : work();
}

}  // namespace vek
