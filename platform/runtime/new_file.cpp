#include "platform/runtime/new_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

namespace vek {

static mode_t ChooseRights(const std::filesystem::path& target) {
  struct stat old;
  if (stat(target.c_str(), &old) == 0) return old.st_mode & 0777;
  const mode_t mask = umask(0);
  umask(mask);
  return 0666 & ~mask;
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
  name_ = target_.string() + ".XXXXXX";
  const int handle = mkstemp(name_.data());
  if (handle < 0) {
    name_.clear();
    return;
  }
  [[maybe_unused]] const int kept = fchmod(handle, ChooseRights(target_));
  close(handle);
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
