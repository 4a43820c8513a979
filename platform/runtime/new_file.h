// Files that take the place of others.
#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace vek {

// Has `make` create something under a name that nothing has yet: `start` and six letters. Given all rights,
// the system itself withholds those that new files of this user don't get. Empty when `make` fails, and
// `errno` tells why.
std::string MakeUnderNewName(const std::string& start, const std::function<bool(const char* name)>& make);

// What a killed program leaves of a new file is called like that file, this and six letters. No user calls
// his own files so.
inline constexpr char kTemporary[] = ".tmp-";

// A new file beside an old one, which stays as it is until the new one is complete: neither a full disk nor
// an end of the program harms it.
class NewFile {
 public:
  // Through links, and with the rights of the old file.
  explicit NewFile(const std::string& path);
  ~NewFile();  // removes what did not take its place
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;

  // Where to write to; empty when no file could be made there, and `errno` tells why. So it does when the new
  // file can't take the place of the old one.
  const std::string& GetName() const { return name_; }
  bool TakePlace();

 private:
  std::filesystem::path target_;
  std::string name_;
};

}  // namespace vek
