// Marks that an undo or a redo changed are displayed anew, and so are those whose operator it changed.
#include "interfaces/operator_place.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/features/undo_visitors.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/events.h"

// ---- What visits a mark, or an operator ----

class VekDrwCalloutUndoVisitor : public VekRichUndoVisitor {
  VEK_COMPONENT(VekDrwCalloutUndoVisitor, VekRichUndoVisitor)
 public:
  using VekRichUndoVisitor::VekRichUndoVisitor;

 protected:
  HRESULT Process() override;

 private:
  static HRESULT Redraw(VekBaseUnknown* owner);
};
VEK_EXTENSION(VekDrwCalloutUndoVisitor, VekStandalone, "DrwCallout")
VEK_ANSWERS(VekDrwCalloutUndoVisitor, VekIUndoVisitor)

HRESULT VekDrwCalloutUndoVisitor::Process() {
  if (!VekAssert(GetSynthesis())) return E_UNEXPECTED;
  const unsigned isBackAgain = GetUndoMode() == 0 ? VekSpecState::Deleted : VekSpecState::Created;
  HRESULT rc = S_OK;
  VekTransSynthIterator states(GetSynthesis());
  while (VekSpecState* state = states.Next()) {
    VekISpecObject_var callout = state->GetOwner();
    if (state->GetFlags() & isBackAgain) {
      if (!callout) rc = E_FAIL;
      if (VekISpecObject_var father = callout ? callout->GetFather() : nullptr)
        VekDibVisuEventsToolbox::DispatchCreate(callout, father);
    } else if (state->GetFlags() & VekSpecState::Modified && FAILED(Redraw(callout))) {
      rc = E_FAIL;
    }
  }
  return rc;
}

HRESULT VekDrwCalloutUndoVisitor::Redraw(VekBaseUnknown* owner) {
  VekIDrwCallout_var callout = owner;
  if (!callout) return E_FAIL;
  if (VekDrwProfileCallout* profile = VekFindProfileCallout(callout))
    for (const VekISpecObject_var& element :
         {VekISpecObject_var(profile->GetStartArrow()), VekISpecObject_var(profile->GetEndArrow()),
          profile->GetText1(), profile->GetText2()})
      if (element) VekDibVisuEventsToolbox::DispatchModify(element);
  return S_OK;
}

namespace {

class OperatorVisitor : public VekRichUndoVisitor {
 public:
  using VekRichUndoVisitor::VekRichUndoVisitor;

 protected:
  HRESULT Process() override {
    HRESULT rc = E_FAIL;
    VekTransSynthIterator states(GetSynthesis());
    while (VekSpecState* state = states.Next()) {
      rc = state->GetFlags() & VekSpecState::Modified ? RedrawMark(state->GetOwner()) : S_OK;
      if (FAILED(rc)) return rc;
    }
    return rc;
  }

 private:
  // Arrows and letters are back where they were. Building the mark would move them again.
  static HRESULT RedrawMark(const VekBaseUnknown_var& viewOperator) {
    const VekIView_var parent = FindCalloutView(viewOperator);
    if (!parent) return E_FAIL;
    for (const VekISpecObject_var& feature : parent->GetCallouts())
      if (VekIDrwCallout_var callout = feature; callout && callout->GetFeature() == viewOperator) {
        VekDibVisuEventsToolbox::DispatchModify(feature);
        break;
      }
    return S_OK;
  }
};

}  // namespace

class VekDrwProjectionCalloutUndoVisitor : public OperatorVisitor {
  VEK_COMPONENT(VekDrwProjectionCalloutUndoVisitor, VekRichUndoVisitor)
 public:
  using OperatorVisitor::OperatorVisitor;
};
VEK_EXTENSION(VekDrwProjectionCalloutUndoVisitor, VekStandalone, "Projection")
VEK_ANSWERS(VekDrwProjectionCalloutUndoVisitor, VekIUndoVisitor)

class VekDrwSectionCalloutUndoVisitor : public OperatorVisitor {
  VEK_COMPONENT(VekDrwSectionCalloutUndoVisitor, VekRichUndoVisitor)
 public:
  using OperatorVisitor::OperatorVisitor;
};
VEK_EXTENSION(VekDrwSectionCalloutUndoVisitor, VekStandalone, "Section")
VEK_ANSWERS(VekDrwSectionCalloutUndoVisitor, VekIUndoVisitor)

// ---- Who sends them ----

#define PLENDOR_CALLOUT_UNDO(Class, Visitor, lateType)                                       \
  class Class : public VekRichAppUndoExt, public VekIDrwCalloutVisuAppUndo {                 \
    VEK_COMPONENT(Class, VekRichAppUndoExt)                                                  \
   protected:                                                                                \
    VekRichUndoVisitor* CreateVisitor(VekTransSynthesis* synthesis, int undoMode) override { \
      return new Visitor(synthesis, GetImpl(0), undoMode);                                   \
    }                                                                                        \
  };                                                                                         \
  VEK_EXTENSION(Class, VekDataExtension, lateType)                                           \
  VEK_ANSWERS(Class, VekIDrwCalloutVisuAppUndo)                                              \
  VEK_ANSWERS(Class, VekIRichAppUndo)
PLENDOR_CALLOUT_UNDO(VekDrwCalloutVisuAppUndo, VekDrwCalloutUndoVisitor, "DrwCallout")
PLENDOR_CALLOUT_UNDO(VekDrwProjectionCalloutVisuAppUndo, VekDrwProjectionCalloutUndoVisitor, "Projection")
PLENDOR_CALLOUT_UNDO(VekDrwSectionCalloutVisuAppUndo, VekDrwSectionCalloutUndoVisitor, "Section")
