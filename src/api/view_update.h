// Every update of a generative view that somebody asks for begins here.
#pragma once

#include "platform/drafting/view_programming.h"
#include "view_spec/position_keeper.h"

VEK_HANDLES(VekIDftGenViewSimplifiedUpdate);

class VekEDftGenViewUpdate : public VekIDftGenViewUpdate {
  VEK_COMPONENT(VekEDftGenViewUpdate)
 public:
  int RunUpdate(int mode) override;
  int UpdateView(int mode) override;
  HRESULT IsViewUpToDate(bool* upToDate) override;
  // Of the last update that was asked for. False when the view is locked, for example, or the user stopped
  // it.
  bool WasComputed() const { return wasComputed_; }

 private:
  bool KeepOldPicture();
  int StartUpdateStep();
  void ForgetResult();
  void ComputeSimplified(const VekIDftGenViewSimplifiedUpdate_var& simplified);
  int Compute();
  void PutBreakCallouts();
  void RedrawTree();
  void InitGraphicProperties();
  void SynchronizeLinkedSketches();

  VekISpecObject_var Feature() { return GetImpl(0); }
  VekIView_var View();

  VekDrwViewPosComputer_var positions_;
  bool stepAnnounced_ = false;
  bool wasComputed_ = false;
};

// After a change that the view does not notice by itself: when it can't be updated now, it counts as out of
// date until it is.
int UpdateChangedView(const VekIDftGenViewUpdate_var& view);
