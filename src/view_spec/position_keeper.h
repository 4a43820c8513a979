// Keeps the views of a sheet where they are while one of them is updated.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/math/basics.h"

// Views may be positioned on each other: they are put back in an order in which each follows the view it
// refers to.
class VekDrwViewPosComputer : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwViewPosComputer)
 public:
  explicit VekDrwViewPosComputer(const VekIHlrView_var& feature = nullptr);

  // Without `force` only where the sheet wants it, or the view came from an older drawing. Never for a view
  // that is being created.
  void StorePositions(int force);
  void RestorePositions();
  // The same for a change that moves what the views draw within them: each line goes back to its place on the
  // sheet.
  void StorePictures();
  void RestorePictures();

 private:
  struct Place {
    VekIView_var view;
    double x, y;
    VekMathPoint2D origin;  // of the view, on the sheet
  };
  static VekMathPoint2D FindOrigin(const VekIView_var& view);
  static VekIView_var ReferenceView(const VekIView_var& view);
  static VekListValVekIView_var InDependencyOrder(VekListValVekIView_var views);
  VekListValVekIView_var CollectViews() const;
  bool KeepsPositions() const;

  VekISpecObject_var feature_;
  VekIView_var view_;
  VekISheet_var sheet_;
  std::vector<Place> places_;
};
VEK_HANDLES(VekDrwViewPosComputer);

// Viewers follow a change of the position only: the view goes away and comes back.
void RefreshPosition(const VekIView_var& view);
