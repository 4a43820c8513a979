// What went wrong during one update of a view. The user reads warnings and informations when it has ended;
// the first critical error makes it fail.
#pragma once

#include <vector>

#include "platform/drafting/drafting_errors.h"

class VekDrwViewError;
class VekIDftViewErrorsMng;
class VekIView;

class UpdateErrors {
 public:
  void Add(const VekDrwViewUpdateError_var& error);
  void Clear() { *this = {}; }

  // Warnings and informations: the rest of a long list is only counted.
  int Size() const { return static_cast<int>(listed_.size()); }
  // A new error that tells what was critical; null when nothing was.
  VekDrwViewError* NewCriticalError(VekIView* view) const;
  void KeepIn(VekIDftViewErrorsMng& drawing) const;

 private:
  std::vector<VekDrwViewUpdateError_var> listed_;
  VekDrwViewUpdateError_var firstCritical_;
  int lost_ = 0;
};
