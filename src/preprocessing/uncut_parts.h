// What stays whole is drawn whole. Where a cut runs right before its middle, its outline would lie behind the
// material that it sticks in: so it steps before the cut. None of its lines moves in the view by that.
#pragma once

#include <optional>

#include "preprocessing/document_instance.h"

class UncutParts {
 public:
  // All that has one of these flags in the document, so that it keeps together; where the view shows it.
  UncutParts(const VekDocumentInstance& instance, unsigned flags, const VekMathDirection& sight,
             const VekMathDirection& up);
  const VekMathBox& GetBox() const { return box_; }  // empty when all is cut
  const VekMathPoint& GetMiddle() const { return middle_; }
  // `behind`: how far the middle lies behind the cut. In the document; nothing where they stay.
  std::optional<VekMathTransformation> StepBefore(double behind) const;

 private:
  const VekMathTransformation& toView_;
  const VekMathDirection sight_;
  VekMathBox box_;
  VekMathPoint middle_;
  double depth_ = 0;
  bool pointAtEye_ = false;
};
