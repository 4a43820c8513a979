// View context, callout specifications and 3D annotations.
#pragma once

#include "platform/runtime/lists.h"

class VekMathPoint;
VEK_HANDLES(VekIView);
VEK_HANDLES(VekIDrwCalloutSpec);

// How a view lies on its sheet.
class VekIAnn2DPresentationContext : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAnn2DPresentationContext)
  virtual HRESULT Reserved1() = 0;
  // Scale of the view on the sheet, above 0, twice.
  virtual HRESULT GetScale(double& scale, double& second) = 0;
  virtual HRESULT GetAngle(double& radians) = 0;
};
VEK_HANDLES(VekIAnn2DPresentationContext);

// Answered by every generative view.
class VekIAnnEltInContext : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAnnEltInContext)
  // A failure means scale 1 and angle 0.
  virtual HRESULT Get2DPresentationContext(VekIAnn2DPresentationContext** context) = 0;
};
VEK_HANDLES(VekIAnnEltInContext);

// Answered by annotation callouts.
class VekIAnnIsolate : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAnnIsolate)
  // Cuts the callout from its operator; the list may be null.
  virtual HRESULT Isolate(VekListValVekBaseUnknown_var* created) = 0;
};
VEK_HANDLES(VekIAnnIsolate);

class VekIAnnCallout : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAnnCallout)
};
VEK_HANDLES(VekIAnnCallout);

class VekIAnnCalloutFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAnnCalloutFactory)
  // The labels may be null.
  virtual HRESULT CreateCallout(VekIDrwCalloutSpec* specification, VekBaseUnknown* label1,
                                VekBaseUnknown* label2, VekIAnnCallout** callout) = 0;
};
VEK_HANDLES(VekIAnnCalloutFactory);

// May an element carry constraints?
class VekICstElement : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICstElement)
  virtual int CanBeConstrained() = 0;
  virtual int CanBeReference() = 0;
  virtual int CanBeMeasured() = 0;
};
VEK_HANDLES(VekICstElement);

class VekIDft3DViewContext : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDft3DViewContext)
  virtual HRESULT GetScale(double& scale) = 0;
};
VEK_HANDLES(VekIDft3DViewContext);

// A 3D-annotation view that a drawing view is made from.
class VekIDftGenSelectTPSView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSelectTPSView)
  virtual HRESULT IsSection(unsigned char& section) = 0;
  // When it is no section.
  virtual HRESULT GetSelectedView(VekIView** view, int* viewKind) = 0;
  // The caller deletes the points; the name may be null.
  virtual HRESULT GetSectionDefinition(VekUnicodeString* name, VekIView** parentView,
                                       VekListPtr<VekMathPoint>& points, int* viewKind,
                                       unsigned char& aligned) = 0;
  // A new array, which the caller deletes.
  virtual HRESULT GetSourceName(char16_t** name) = 0;
};
VEK_HANDLES(VekIDftGenSelectTPSView);

// Annotation set of a part, and a note with attributes in it: listed by name, no operation.
class VekITPSSet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekITPSSet)
};
VEK_HANDLES(VekITPSSet);
class VekITPSNoa : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekITPSNoa)
};
VEK_HANDLES(VekITPSNoa);
