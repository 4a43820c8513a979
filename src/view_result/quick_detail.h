// Quick details: cut out of the lines that a view has drawn already, without any look at the model.
#pragma once

#include "computation/view_computer.h"
#include "view_result/drawn_content.h"

class VekDrwQuickDetailProcessor : public VekDrwComputer {
  VEK_COMPONENT(VekDrwQuickDetailProcessor, VekDrwComputer)
 public:
  // What `mother` shows in the profile comes into the target. Both may be one view, which then loses all
  // else.
  VekDrwQuickDetailProcessor(const VekIView_var& mother, const VekIView_var& target,
                             const ViewRequest& request);

  // Works out what stays. E_FAIL when the mother view has drawn nothing; other failures are thrown.
  HRESULT Compute();
  void StoreResult();

 private:
  void DrawProfile();
  void DrawRasterProfile();
  [[noreturn]] void Fail(const char* key) const;

  VekIView_var mother_;
  VekIHlrView_var motherFeature_;
  std::unique_ptr<LineCutter> cutter_;
  std::unique_ptr<DrawnContent> content_;
};
