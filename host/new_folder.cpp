#include "host/new_folder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>

#include "platform/runtime/new_file.h"

namespace fs = std::filesystem;

// No user calls his own folders so.
static constexpr char kUnfinished[] = ".unfinished-", kOld[] = ".old";

// Whoever writes into a folder holds its lock until it closes this file, or ends. -1 when somebody else has
// it.
static int Lock(const fs::path& folder, int way) {
  const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  if (file < 0 || flock(file, way) == 0) return file;
  close(file);
  return -1;
}

static void ClearAbandoned(const fs::path& target) {
  const std::string start = target.filename().string() + kUnfinished;
  std::error_code error, ignored;
  for (fs::directory_iterator entry(target.parent_path(), error), end; !error && entry != end;
       entry.increment(error)) {
    if (!entry->path().filename().string().starts_with(start)) continue;
    const int lock = Lock(*entry, LOCK_EX | LOCK_NB);
    if (lock < 0) continue;
    fs::remove_all(*entry, ignored);
    close(lock);
  }
}

NewFolder::NewFolder(const fs::path& target) : target_(target) {
  std::error_code error;
  do {
    if (lock_ >= 0) close(lock_);
    name_ = vek::MakeUnderNewName(target.string() + kUnfinished,
                                  [](const char* name) { return mkdir(name, 0777) == 0; });
    if (name_.empty()) return;
    lock_ = Lock(name_, LOCK_EX);
  } while (!fs::exists(name_, error) && !error);  // somebody took it for abandoned before it was locked
}

NewFolder::~NewFolder() {
  std::error_code ignored;
  if (!name_.empty()) fs::remove_all(name_, ignored);
  if (lock_ >= 0) close(lock_);
}

// Where the file system can't exchange folders, the old one steps aside, and comes back when the new one
// can't take its place.
static std::error_code ReplaceInTwoSteps(const fs::path& target, const fs::path& complete) {
  const fs::path old = complete.string() + kOld;
  std::error_code error, ignored;
  const bool isThere = fs::exists(target, ignored);
  if (isThere) fs::rename(target, old, error);
  if (error) return error;
  fs::rename(complete, target, error);
  if (error && isThere) fs::rename(old, target, ignored);
  if (!error) fs::remove_all(old, ignored);
  return error;
}

void FinishReplacing(const fs::path& target) {
  const std::string start = target.filename().string() + kUnfinished;
  std::error_code error, ignored;
  if (fs::exists(target, ignored)) return;
  for (fs::directory_iterator entry(fs::absolute(target, ignored).parent_path(), error), end;
       !error && entry != end; entry.increment(error)) {
    const std::string old = entry->path();
    if (!entry->path().filename().string().starts_with(start) || !old.ends_with(kOld)) continue;
    const fs::path complete = old.substr(0, old.size() - std::strlen(kOld));
    const int lock = Lock(complete, LOCK_EX | LOCK_NB);
    if (lock < 0) continue;
    fs::rename(complete, target, ignored);
    if (!ignored) fs::remove_all(*entry, ignored);
    close(lock);
    return;
  }
}

// In one step, so that the name leads to a complete folder whenever the program is stopped. Where there was
// none, another program may put one first.
static bool ReplaceAtOnce(const fs::path& target, const fs::path& complete) {
  for (const unsigned way : {RENAME_EXCHANGE, RENAME_NOREPLACE, RENAME_EXCHANGE})
    if (renameat2(AT_FDCWD, complete.c_str(), AT_FDCWD, target.c_str(), way) == 0) return true;
  return false;
}

std::error_code NewFolder::TakePlace() {
  if (!ReplaceAtOnce(target_, name_))
    if (const std::error_code error = ReplaceInTwoSteps(target_, name_)) return error;
  ClearAbandoned(target_);
  return {};
}
