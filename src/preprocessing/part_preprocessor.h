// Cuts the bodies of a view with its section, detail and breakouts, and adds the lines that stand for fillets.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "preprocessing/part_instance.h"

class VekDrwPartPreprocessor {
 public:
  explicit VekDrwPartPreprocessor(const VekIView_var& view) : view_(view) {}
  // Throws a view error when the view is to be cut: bodies cannot be cut yet.
  void ProcessParts(const DocumentInstances& instances, int filletMode);

 private:
  bool HasSomethingToCut() const;
  VekIView_var view_;
};
