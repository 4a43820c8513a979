// The drawing view, its make-up, name and lock.
#pragma once

#include "platform/drafting/elements.h"
#include "platform/sketch/sketches.h"

VEK_HANDLES(VekICkeParm);
VEK_HANDLES(VekICkeRelation);
VEK_HANDLES(VekIDftViewMakeUp);
VEK_HANDLES(VekIDrwDressUpContainer);
VEK_HANDLES(VekIGenerSpec);
VEK_HANDLES(VekILinkableObject);
VEK_HANDLES(VekISheet);
VEK_HANDLES(VekISpecObject);

class VekIViewName;
VEK_HANDLES(VekIViewName);

// A drawing view: a feature and a sketch, and the father of its generative-view feature.
class VekIView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIView)
  using Features = VekListValVekISpecObject_var;
  // Null when it lies on none.
  virtual VekISheet_var GetSheet() = 0;
  // Null for a view drawn by hand.
  virtual VekIGenerSpec_var GetGenerSpec() = 0;
  // 0: generative. Others are drawn by hand or cut off from the 3D.
  virtual int GetViewKind() = 0;
  // One of VekDrwViewType, by how the view was made: in a drawing that `draw` keeps, front, top and left view
  // all answer VekDrwFrontView. Their names tell them apart: `VekIAlias`.
  virtual int GetViewType() = 0;
  virtual void SetViewType(int type) = 0;
  // Drawn in this view, in order.
  virtual Features GetCallouts() = 0;
  // Makes the operator's callout, or refreshes the one that exists.
  virtual HRESULT CreateCallout(const VekISpecObject_var& viewOperator, int = 1) = 0;

  // Elements that answer the interface, in the order of their creation; VekBaseUnknown lists all. What is
  // generated from the model is not among them: `VekIHlrView::GetDrawItemList` lists that.
  virtual HRESULT ListElements(const IID& iid, VekListValVekBaseUnknown_var& elements) = 0;
  virtual VekIDrwDressUpContainer_var GetElementContainer() = 0;
  virtual HRESULT GetElements(Features& dimensions, Features& texts, Features& symbols, Features& others) = 0;
  virtual Features GetDimensions() = 0;
  virtual HRESULT GetAnnotations(VekListValVekBaseUnknown_var& tied, VekListValVekBaseUnknown_var& free) = 0;
  virtual HRESULT RemoveElement(VekISpecObject* element) = 0;

  // An empty link keeps the linked object and only marks the view modified.
  virtual HRESULT SetLink(const VekILinkableObject_var& object) = 0;
  virtual VekILinkableObject_var GetLinkedObject() = 0;
  // Surface of the view's 2D support, or null.
  virtual VekSurface* GetSupportSurface() { return nullptr; }
  virtual VekIViewName_var GetViewName() = 0;
  virtual HRESULT SetName(const char16_t* name) = 0;
  virtual double GetScale() = 0;
  virtual void SetGenerativeState(int state = 1) = 0;
  virtual int GetStatus() { return 0; }  // other than 0 greys the break commands

  virtual bool IsCommandForbidden() { return false; }
  virtual bool IsSkippedByRefresh() { return false; }
  virtual bool IsUpdatedAsFeature() { return false; }
  virtual bool KeepsAnnouncedStep() { return false; }
  virtual bool NeedsCoordConverter() { return false; }
};
VEK_HANDLES(VekIView);

// The same view as clients see it. Position, scale and angle are those of its make-up.
class VekIDftView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftView)
  // Asks the view's generative-view feature for any interface: VekIHlrView for what was generated,
  // VekIDftGenViewUpdate, VekIDftGenViewModification … Fails for a view without generation, as are the first
  // two of each sheet.
  virtual HRESULT GetGenView(const IID& iid, void** out) = 0;
  virtual HRESULT GetSheet(const IID& iid, void** sheet) = 0;
  virtual HRESULT GetDrawing(const IID& iid, void** drawing) = 0;
  virtual HRESULT GetPosition(double& x, double& y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
  virtual HRESULT GetScale(double& scale) = 0;
  virtual HRESULT SetScale(double scale) = 0;
  virtual HRESULT GetAngle(double& angle) = 0;
  virtual HRESULT SetAngle(double angle) = 0;
  // Positions the view relative to its reference view.
  virtual HRESULT SetReferenceView(VekIDftView* reference, int = 0, int = 0) = 0;
  // As VekIView lists them.
  virtual HRESULT ListElements(const IID& iid, VekListValVekBaseUnknown_var& elements) = 0;
  // Its circles or lines bound what a clipped view or a detail shows; null for all others.
  virtual VekISketch_var GetClipping() = 0;
};
VEK_HANDLES(VekIDftView);

// What the view generates, as `Interface` shows it: VekGetGenerated<VekIHlrView>(view)->GetDrawItemList().
// Empty without a view, and for views without generation. Takes the view by any of its interfaces.
template <class Interface>
VekHandle<Interface> VekGetGenerated(const VekIDftView_var& view) {
  VekHandle<Interface> generated;
  if (view) view->GetGenView(Interface::ClassId(), generated.ReceiveAny());
  return generated;
}

// What the view is.
class VekIDibView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDibView)
};
VEK_HANDLES(VekIDibView);
// Leads a feature between view and element to its view.
class VekIDibViewComponent : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDibViewComponent)
  virtual VekIDibView_var GetDibView() = 0;
};
VEK_HANDLES(VekIDibViewComponent);

// How a view stands on its sheet, for scripts.
class VekIADrawingView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIADrawingView)
  // The view that a projection or auxiliary view derives from; fails when there is none.
  virtual HRESULT get_ReferenceView(VekIADrawingView** view) = 0;
  // By which the view is turned on its sheet, in radians.
  virtual HRESULT GetAngle(double& angle) = 0;
  // Turns the view on its sheet.
  //   angle   in radians, counter-clockwise
  virtual HRESULT SetAngle(double angle) = 0;
  // Moves the view on its sheet.
  //   dx, dy   how far to the right, and upwards, in millimetres on paper
  virtual HRESULT Move(double dx, double dy) = 0;
};
VEK_HANDLES(VekIADrawingView);

// On generated items, for commands that make views.
class VekIDrwViewCreationQuery : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwViewCreationQuery)
  // The constraint that a sketch has on the item already.
  virtual HRESULT GetConstraintOnElement(VekSketchingAssistantModel* model,
                                         const VekSktConstraintManager* manager,
                                         VekSktConstraint*& constraint) = 0;
  virtual int Reserved2() { return 1; }
};
VEK_HANDLES(VekIDrwViewCreationQuery);

// ---- Name and lock ----

class VekIViewName : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIViewName)
  // "Ident": the identifier that callout texts show; null when there is none.
  virtual VekICkeParm_var GetParameter(const VekUnicodeString& name) = 0;
};
class VekIViewNameOwner : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIViewNameOwner)
  virtual VekIViewName_var GetViewName() = 0;
};
VEK_HANDLES(VekIViewNameOwner);

class VekIDrwLock : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwLock)
  virtual HRESULT IsLocked(const VekUnicodeString& name, bool& locked) = 0;
};
VEK_HANDLES(VekIDrwLock);

// ---- Make-up: carries a view on its sheet ----

class VekIDftViewMakeUp : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftViewMakeUp)
  virtual VekIView_var GetView() = 0;
  virtual HRESULT GetPosition(double& x, double& y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
  virtual HRESULT GetScale(double& scale) = 0;  // 1 until it is set
  virtual HRESULT SetScale(double scale) = 0;
  virtual HRESULT GetAngle(double& angle) = 0;
  virtual HRESULT SetAngle(double angle) = 0;
  // The make-up on which this one is positioned, and the relation; fails when it is free.
  virtual HRESULT GetPositionReference(VekIDftViewMakeUp** reference, VekICkeRelation** relation) = 0;
};

// Answered by the make-up and by its view: one position.
class VekIDibViewMakeUp : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDibViewMakeUp)
  virtual HRESULT GetPosition(double& x, double& y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
};
VEK_HANDLES(VekIDibViewMakeUp);

class VekIDftVMUObserver : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftVMUObserver)
  // Called when the make-up's frame changes. Nobody reads the arguments, nor calls the other two.
  virtual void OnFrameModified(const void* = nullptr, const void* = nullptr, const void* = nullptr) = 0;
  virtual void OnModified(const void* = nullptr, const void* = nullptr, const void* = nullptr) = 0;
  virtual void OnDeleted(const void* = nullptr, const void* = nullptr, const void* = nullptr) = 0;
};
VEK_HANDLES(VekIDftVMUObserver);
class VekIDftVMUObservable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftVMUObservable)
  virtual HRESULT AddObserver(VekIDftVMUObserver* observer) = 0;
  virtual HRESULT RemoveObserver(VekIDftVMUObserver* observer) = 0;
};
VEK_HANDLES(VekIDftVMUObservable);
