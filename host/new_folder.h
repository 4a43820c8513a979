// Folders that take the place of others.
#pragma once

#include <filesystem>
#include <string>
#include <system_error>

// A new folder beside an old one, which stays as it is until the new one is complete: neither a full disk nor
// an end of the program harms it.
class NewFolder {
 public:
  explicit NewFolder(const std::filesystem::path& target);
  ~NewFolder();  // removes what did not take its place
  NewFolder(const NewFolder&) = delete;
  NewFolder& operator=(const NewFolder&) = delete;

  // Where to write to; empty when no folder could be made there, and `errno` tells why.
  const std::string& GetName() const { return name_; }
  // Clears away, too, what programs that were killed have left of this folder.
  std::error_code TakePlace();

 private:
  std::filesystem::path target_;
  std::string name_;
  int lock_ = -1;
};

// Where folders can't be exchanged in one step, a program may have been killed when the old one had gone and
// the new one, though complete, had not come yet. Lets it come.
void FinishReplacing(const std::filesystem::path& target);
