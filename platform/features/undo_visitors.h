// Undo of what is displayed: after each undo, redo or abort every touched object may redraw itself.
#pragma once

#include "platform/runtime/components.h"

class VekTransSynthesis;

class VekIUndoVisitor : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIUndoVisitor)
  virtual HRESULT Visit() = 0;
  virtual HRESULT EndVisit() = 0;
  virtual HRESULT DoVisit() = 0;
};
VEK_HANDLES(VekIUndoVisitor);

// One visit of one object. `undoMode`: 0 undo or abort, 1 redo.
class VekRichUndoVisitor : public VekIUndoVisitor {
  VEK_COMPONENT(VekRichUndoVisitor)
 public:
  VekRichUndoVisitor(VekTransSynthesis* synthesis, VekBaseUnknown* owner, int undoMode)
      : synthesis_(synthesis), owner_(owner), undoMode_(undoMode) {}

  HRESULT Visit() override { return S_OK; }
  HRESULT EndVisit() override { return S_OK; }
  HRESULT DoVisit() override { return Process(); }

  // Lives as long as the visit; may be null.
  VekTransSynthesis* GetSynthesis() const { return synthesis_; }
  VekBaseUnknown* GetOwner() const { return owner_; }
  int GetUndoMode() const { return undoMode_; }

 protected:
  virtual HRESULT Process() { return S_OK; }

 private:
  VekTransSynthesis* synthesis_;
  VekBaseUnknown_var owner_;
  int undoMode_;
};
VEK_HANDLES(VekRichUndoVisitor);

// The four operations that the undo interfaces of callouts and pattern tables declare; both derive from it.
class VekIRichAppUndo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIRichAppUndo)
  virtual HRESULT GetVisitorForAbort(VekIUndoVisitor** visitor, int) = 0;
  virtual HRESULT GetVisitorForRedo(VekIUndoVisitor** visitor, int) = 0;
  virtual HRESULT CommitTransaction(int, int) = 0;
  virtual HRESULT ForgetTransaction(int) = 0;
};
VEK_HANDLES(VekIRichAppUndo);

class VekIDrwCalloutVisuAppUndo : public virtual VekIRichAppUndo {
  VEK_DECLARE_INTERFACE(VekIDrwCalloutVisuAppUndo)
};
VEK_HANDLES(VekIDrwCalloutVisuAppUndo);

class VekIPatternMappingTableVisuAppUndo : public virtual VekIRichAppUndo {
  VEK_DECLARE_INTERFACE(VekIPatternMappingTableVisuAppUndo)
};
VEK_HANDLES(VekIPatternMappingTableVisuAppUndo);

// Base of the extensions that redraw an object after undo and redo.
class VekRichAppUndoExt : public virtual VekIRichAppUndo {
  VEK_COMPONENT(VekRichAppUndoExt)
 public:
  HRESULT GetVisitorForAbort(VekIUndoVisitor** visitor, int) override;
  HRESULT GetVisitorForRedo(VekIUndoVisitor** visitor, int) override;
  HRESULT CommitTransaction(int, int) override { return S_OK; }
  HRESULT ForgetTransaction(int) override { return S_OK; }

  // The changes of the transaction that is undone or redone; set by the undo manager around the two calls
  // above.
  void SetSynthesis(VekTransSynthesis* synthesis) { synthesis_ = synthesis; }

 protected:
  virtual VekRichUndoVisitor* CreateVisitor(VekTransSynthesis* synthesis, int undoMode);

 private:
  VekTransSynthesis* synthesis_ = nullptr;
};
VEK_HANDLES(VekRichAppUndoExt);
