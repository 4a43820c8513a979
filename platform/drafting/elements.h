// What every element of a view answers; pictures, pasted and shared elements.
#pragma once

#include "platform/features/feature.h"  // VekIDrwUndoRedo
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"
#include "platform/runtime/object_services.h"

VEK_HANDLES(VekBody);
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIView);
VEK_HANDLES(VekPixelImage);

// ---- An element and its view ----

class VekIDrwEltInView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwEltInView)
  virtual VekIView_var GetView() = 0;
};
VEK_HANDLES(VekIDrwEltInView);

class VekIDftElementInView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftElementInView)
  virtual HRESULT GetView(VekIDftView** view) = 0;
};
VEK_HANDLES(VekIDftElementInView);

// An element that hears of changes of others.
class VekIDrwSubscriber : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwSubscriber)
  // Called when a drawing is opened or closed, and when the object is made.
  virtual HRESULT DoConnection() = 0;
  virtual HRESULT RemoveConnection() = 0;
  virtual int IsConnected() = 0;
  virtual void OnEventCalled(const VekUnicodeString& event, void* publisher, VekNotification* notification,
                             void* data, int id) = 0;
};
VEK_HANDLES(VekIDrwSubscriber);

class VekIDrwElement : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwElement)
  // Called once on each pasted element with the sheet, drawing or view that received it.
  virtual HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) = 0;
  virtual HRESULT GetPointedElements(VekListValVekBaseUnknown_var& elements) = 0;
};
VEK_HANDLES(VekIDrwElement);

// ---- Elements that belong to an owner ----

class VekIDftAggregatedObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftAggregatedObject)
  virtual HRESULT AddToOwner(const VekBaseUnknown_var& owner) = 0;
};
VEK_HANDLES(VekIDftAggregatedObject);

// Owner of view operators, on views.
class VekIDftGenSpecsOwner : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSpecsOwner)
  // Never lists an operator twice.
  virtual HRESULT AddSpec(const VekISpecObject_var& viewOperator) = 0;
  virtual HRESULT RemoveSpec(const VekISpecObject_var& viewOperator) = 0;
};
VEK_HANDLES(VekIDftGenSpecsOwner);

// Owner of callouts, on views.
class VekIDftGenCalloutOwner : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenCalloutOwner)
  virtual HRESULT AddCallout(const VekISpecObject_var& callout) = 0;
  virtual HRESULT RemoveCallout(const VekISpecObject_var& callout) = 0;
};
VEK_HANDLES(VekIDftGenCalloutOwner);

// An element whose state, update and removal the drawing manages.
class VekIUseEntity : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIUseEntity)
  virtual HRESULT IsUpToDate(bool& upToDate) = 0;
  virtual HRESULT Update() = 0;
  virtual HRESULT CanDelete(bool& allowed) = 0;
  virtual HRESULT Delete() = 0;
  virtual HRESULT ForbidCCPServices(bool& asSource, bool& asTarget) = 0;
};
VEK_HANDLES(VekIUseEntity);

// Answered by what cannot delete itself.
class VekIDftDelegatedDelete : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftDelegatedDelete)
  virtual HRESULT Delete() = 0;
};
VEK_HANDLES(VekIDftDelegatedDelete);

// ---- Pictures ----

class VekIDrwPicture : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwPicture)
  virtual HRESULT GetPosition(double& x, double& y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
  virtual HRESULT GetSize(double& width, double& height) = 0;
  virtual HRESULT SetSize(double width, double height) = 0;
  virtual HRESULT GetPixelImage(VekPixelImage** image) = 0;
};
VEK_HANDLES(VekIDrwPicture);

// On a view.
class VekIDrwPictureFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwPictureFactory)
  virtual VekIDrwPicture_var CreatePicture(VekPixelImage* image, double x, double y) = 0;
};
VEK_HANDLES(VekIDrwPictureFactory);

// A picture copied with an annotation view.
class VekIDibPicture : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDibPicture)
  virtual int GetLevelMode() = 0;
  virtual double GetLevel() = 0;
  virtual HRESULT SetLevel(double level) = 0;
};
VEK_HANDLES(VekIDibPicture);

// An embedded object of another program.
class VekIDrwOLE : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwOLE)
};
VEK_HANDLES(VekIDrwOLE);

// ---- Kinds of elements ----

class VekIDftAnnotation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftAnnotation)
};
VEK_HANDLES(VekIDftAnnotation);

class VekIDftArrow : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftArrow)
};
VEK_HANDLES(VekIDftArrow);

class VekIDftAreaFill : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftAreaFill)
};
VEK_HANDLES(VekIDftAreaFill);

// ---- Copies of views ----

// A sketch that copies a view and may follow it.
class VekIDrwSubSketchWithLink : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwSubSketchWithLink)
  virtual HRESULT GetLinkedView(VekIView_var& view) = 0;
  virtual bool IsUpToDate() = 0;
  virtual HRESULT Synchronize() = 0;
};
VEK_HANDLES(VekIDrwSubSketchWithLink);

// How an element copies itself into a sketch or another view. The target offers the factories.
class VekIDrwCopyViewProtocol : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwCopyViewProtocol)
  virtual HRESULT GetCopyViewChildrens(const VekBaseUnknown_var& target, int& flag,
                                       VekListValVekBaseUnknown_var& children) = 0;
  virtual HRESULT IsInClipping(const VekBaseUnknown_var& target, int& inside, int& cut) = 0;
  virtual HRESULT CopyInTarget(const VekBaseUnknown_var& target, int& flag,
                               VekListValVekBaseUnknown_var& copies) = 0;
  virtual HRESULT GetResultOfClipping(const VekBaseUnknown_var& target, const VekBaseUnknown_var& element,
                                      VekListValVekBaseUnknown_var& result) = 0;
  virtual HRESULT IsClippingAuthorize(int& authorized) = 0;
  virtual HRESULT GetAmICopied(int& copied) = 0;
  virtual HRESULT GetChildrenToAnalyse(VekListValVekBaseUnknown_var& children) = 0;
};
VEK_HANDLES(VekIDrwCopyViewProtocol);

// Asked before the copy of a view is pasted; what it throws refuses the paste.
class VekIDrwCCPViewExtension : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwCCPViewExtension)
  virtual void CheckPaste(VekBaseUnknown_Associations& copies) = 0;
};
VEK_HANDLES(VekIDrwCCPViewExtension);

class VekIGeometricalElement : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGeometricalElement)
  // Null when it has none.
  virtual VekBody_var GetBody() = 0;
};
VEK_HANDLES(VekIGeometricalElement);
