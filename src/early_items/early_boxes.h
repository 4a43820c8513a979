// Boxes of a view, kept as early objects.
#pragma once

#include "interfaces/early_objects.h"

class VekEarlyBoxExt : public VekIEarlyBox {
  VEK_COMPONENT(VekEarlyBoxExt)
 public:
  HRESULT SetBox(const VekMathBox& box) override;
  // The box is made with new and belongs to the caller. An undefined box gives E_FAIL, while an
  // empty one is still a box and gives S_OK.
  HRESULT GetBox(VekMathBox** box) override;
  void SetUndefined() override;
  bool IsDefined() override;
};

class VekEarlyBox2DExt : public VekIEarlyBox2D {
  VEK_COMPONENT(VekEarlyBox2DExt)
 public:
  HRESULT SetBox(const VekMathBox2D& box) override;
  HRESULT GetBox(VekMathBox2D** box) override;
  void SetUndefined() override;
  bool IsDefined() override;
};
