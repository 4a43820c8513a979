#include "platform/runtime/new_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <random>

namespace vek {

std::string MakeUnderNewName(const std::string& start, const std::function<bool(const char* name)>& make) {
  constexpr char kLetters[] = "abcdefghijklmnopqrstuvwxyz0123456789";
  constexpr int kTries = 100;
  std::random_device random;
  for (int i = 0; i < kTries; ++i) {
    std::string name = start;
    for (int k = 0; k < 6; ++k) name += kLetters[random() % (sizeof kLetters - 1)];
    if (make(name.c_str())) return name;
    if (errno != EEXIST) break;
  }
  return {};
}

static void SyncFolder(const std::filesystem::path& folder) {
  const int handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY);
  if (handle < 0) return;
  fsync(handle);
  close(handle);
}

NewFile::NewFile(const std::string& path) {
  std::error_code error;
  target_ = std::filesystem::weakly_canonical(path, error);
  if (error) target_ = path;
  struct stat old;
  const bool isThere = stat(target_.c_str(), &old) == 0;
  if (isThere && !S_ISREG(old.st_mode)) {  // a pipe or a device would be gone
    errno = S_ISDIR(old.st_mode) ? EISDIR : ENOTSUP;
    return;
  }
  const mode_t rights = isThere ? old.st_mode & 0777 : 0666;
  name_ = MakeUnderNewName(target_.string() + kTemporary, [&](const char* name) {
    const int handle = open(name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights);
    if (handle < 0) return false;
    // The user's mask may have withheld some of the old rights.
    [[maybe_unused]] const int kept = isThere ? fchmod(handle, rights) : 0;
    close(handle);
    return true;
  });
}

NewFile::~NewFile() {
  if (!name_.empty()) unlink(name_.c_str());
}

bool NewFile::TakePlace() {
  if (std::rename(name_.c_str(), target_.c_str()) != 0) return false;
  name_.clear();
  SyncFolder(target_.parent_path());
  return true;
}

}  // namespace vek
