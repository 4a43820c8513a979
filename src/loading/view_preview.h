// What the links of a view show, as it looks in 3D, and its extent.
#pragma once

#include "platform/drafting/generation_context.h"
#include "platform/drafting/links.h"
#include "platform/visualisation/representations.h"
#include "preprocessing/solid_record.h"

// Computed when somebody asks for it, and kept for one use of the links.
class ViewPreview {
 public:
  enum State { kNone = 0, kComputed = 3 };

  ViewPreview() = default;
  ViewPreview(const ViewPreview&) = delete;
  ~ViewPreview() { Reset(); }

  // The first call computes it. What failed is not tried again before the next reset.
  HRESULT Compute(VekIDftGenViewLinks* links, const VekDftGenContext& context);
  // Its box alone.
  HRESULT Measure(VekIDftGenViewLinks* links, const VekDftGenContext& context);
  State GetState() const { return state_; }
  const VekMathBox& GetBox() const { return box_; }
  // The representation stays the preview's: it must be given back before the next reset.
  Vek3DRep* HandOutRep();
  void TakeBackRep();
  void Reset();

 private:
  HRESULT ShowBodies(VekIDftGenViewLinks* links, const VekDftGenContext& context);

  OwnedRep rep_;
  VekMathBox box_;
  State state_ = kNone;
  bool isMeasured_ = false;
  int handedOut_ = 0;
};
