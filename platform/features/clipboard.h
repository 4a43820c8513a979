// What the user has copied, while the program copies for itself.
#pragma once

#include <memory>

// Leaves the clipboard to whoever makes copies of his own. What was there is back when this ends.
class VekKeptClipboard {
 public:
  VekKeptClipboard();
  ~VekKeptClipboard();
  VekKeptClipboard(const VekKeptClipboard&) = delete;

 private:
  struct Content;
  std::unique_ptr<Content> content_;
};
