// What went wrong when the result of a view was made. The user reads warnings and informations when the
// update has ended; the first critical error makes it fail.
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
  // What the drawing does not hold yet: an update that finds the result up to date leaves its warnings alone.
  void KeepIn(VekIDftViewErrorsMng& drawing);

 private:
  std::vector<VekDrwViewUpdateError_var> listed_;
  VekDrwViewUpdateError_var firstCritical_;
  int lost_ = 0;
  std::size_t kept_ = 0;  // how many of the list, from its start
  int keptLost_ = 0;
};
