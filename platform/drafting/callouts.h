// Callouts: they mark a view's operator in the view that it was taken from.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class MultiPlaneCalloutDefinition;
class VekDrawnLines;
class VekMathPoint2D;
VEK_HANDLES(VekICkeParm);
VEK_HANDLES(VekIDftText);
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIDrwMarkupArrow);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIViewName);

class VekIDrwCallout : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwCallout)
  virtual void SetVisibilityMode(int mode) = 0;
  virtual int GetVisibilityMode() = 0;
  // The operator that it marks.
  virtual VekISpecObject_var GetFeature() = 0;
  virtual void SetFeature(const VekISpecObject_var& feature) = 0;
  // Null leaves the name as it is.
  virtual VekIViewName_var GetViewName() = 0;
  virtual void SetViewName(const VekIViewName_var& name) = 0;
  virtual VekISpecObject_var GetText1() = 0;
  virtual void SetText1(const VekISpecObject_var& text) = 0;
  virtual VekISpecObject_var GetText2() = 0;
  virtual void SetText2(const VekISpecObject_var& text) = 0;
};
VEK_HANDLES(VekIDrwCallout);

// Answered by callouts with letters beside them.
class VekIDrwCalloutOnPaper : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwCalloutOnPaper)
  // Called when its view has got another scale: letters keep their distance on paper.
  virtual void FollowScale(double former) = 0;
  // Letters that stand on something else leave it, and are added to what is drawn. See letter_room.h.
  virtual void MakeRoomForLetters(VekDrawnLines& drawn) = 0;
};
VEK_HANDLES(VekIDrwCalloutOnPaper);

// What all callouts are drawn with.
class VekDrwLineCallout : public virtual VekIDrwCallout {
 public:
  virtual int GetProfileThickness() = 0;
  virtual int GetProfileLinetype() = 0;
  virtual void SetProfileThickness(int thickness) = 0;
  virtual void SetProfileLinetype(int lineType) = 0;
  // Null for a kind without arrows.
  virtual VekIDrwMarkupArrow_var GetStartArrow() = 0;
  virtual VekIDrwMarkupArrow_var GetEndArrow() = 0;
};

// What callouts of sections and of projections share: a profile with corners, and an arrow at each end.
// Values out of range are ignored.
class VekDrwProfileCallout : public virtual VekDrwLineCallout {
 public:
  virtual int GetCornerThickness() = 0;
  virtual int GetCornerLinetype() = 0;
  virtual double GetCornerLength() = 0;
  virtual bool GetArrowsAttachement() = 0;
  virtual int GetArrowPosition() = 0;  // 0 to 100
  virtual void SetCornerThickness(int thickness) = 0;
  virtual void SetCornerLinetype(int lineType) = 0;
  virtual void SetCornerLength(double length) = 0;
  virtual void SetArrowsAttachement(int attached) = 0;
  virtual void SetArrowPosition(int position) = 0;
};
class VekIDrwSectionCallout : public virtual VekDrwProfileCallout {
  VEK_DECLARE_INTERFACE(VekIDrwSectionCallout, VekIDrwCallout)
};
VEK_HANDLES(VekIDrwSectionCallout);
class VekIDrwProjectionCallout : public virtual VekDrwProfileCallout {
  VEK_DECLARE_INTERFACE(VekIDrwProjectionCallout, VekIDrwCallout)
};
VEK_HANDLES(VekIDrwProjectionCallout);
// Null for callouts of other kinds; valid as long as the callout.
inline VekDrwProfileCallout* VekFindProfileCallout(VekBaseUnknown* callout) {
  if (VekIDrwSectionCallout_var section = callout) return section;
  if (VekIDrwProjectionCallout_var projection = callout) return projection;
  return nullptr;
}

class VekIDrwDetailCallout : public virtual VekDrwLineCallout {
  VEK_DECLARE_INTERFACE(VekIDrwDetailCallout, VekIDrwCallout)
  virtual VekISpecObject_var GetNearestProfileElement(const VekMathPoint2D& point) = 0;
  // The next build places the text anew.
  virtual void RequestTextReposition() = 0;
  // From the text to the profile; the point may be null.
  virtual void AddTextLeader(const VekMathPoint2D* point) = 0;
};
VEK_HANDLES(VekIDrwDetailCallout);

class VekIDrwBreakViewCallout : public virtual VekDrwLineCallout {
  VEK_DECLARE_INTERFACE(VekIDrwBreakViewCallout, VekIDrwCallout)
};
VEK_HANDLES(VekIDrwBreakViewCallout);

// Null for what is no callout; valid as long as the callout.
inline VekDrwLineCallout* VekFindLineCallout(VekBaseUnknown* callout) {
  if (VekDrwProfileCallout* profile = VekFindProfileCallout(callout)) return profile;
  if (VekIDrwDetailCallout_var detail = callout) return detail;
  if (VekIDrwBreakViewCallout_var breaks = callout) return breaks;
  return nullptr;
}

// An operator that tells where its callout runs.
class VekIDrwCalloutSpec : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwCalloutSpec)
  virtual bool IsDefinitionAvailable() = 0;
  // A new one, which the caller deletes.
  virtual HRESULT GetCalloutDefinition(MultiPlaneCalloutDefinition** definition) = 0;
  // The parameter that holds the identifier of the operator's view.
  virtual HRESULT GetIdentifier(VekICkeParm_var& parameter) = 0;
  virtual HRESULT AddObserver(VekBaseUnknown* observer) = 0;
  virtual HRESULT RemoveObserver(VekBaseUnknown* observer) = 0;
};
VEK_HANDLES(VekIDrwCalloutSpec);

// Any callout as clients see it: E_FAIL for what its kind does not have, E_INVALIDARG for values out of
// range. Arrows and texts count from 1.
class VekIDrwCalloutAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwCalloutAccess)
  virtual HRESULT GetCalloutType(int* type) = 0;
  virtual HRESULT GetCalledOutView(VekIDftView** view) = 0;
  virtual HRESULT GetVisibilityMode(int* mode) = 0;
  virtual HRESULT GetProfileThickness(int* thickness) = 0;
  virtual HRESULT GetProfileLinetype(int* lineType) = 0;
  virtual HRESULT GetCornerThickness(int* thickness) = 0;
  virtual HRESULT GetCornerLinetype(int* lineType) = 0;
  virtual HRESULT GetCornerLength(double* length) = 0;
  virtual HRESULT GetNbArrows(int* count) = 0;
  virtual HRESULT GetArrow(int index, VekMathPoint2D* point, double* angle, double* length,
                           double* headLength, double* headAngle, int* headType) = 0;
  virtual HRESULT GetArrowValue(int index, int* thickness) = 0;
  virtual HRESULT GetArrowsAttachement(bool* attached) = 0;
  virtual HRESULT GetArrowPosition(int* position) = 0;
  virtual HRESULT GetNbTexts(int* count) = 0;
  virtual HRESULT GetText(int index, VekIDftText** text) = 0;
  virtual HRESULT SetVisibilityMode(int mode) = 0;
  virtual HRESULT SetProfileThickness(int thickness) = 0;
  virtual HRESULT SetProfileLinetype(int lineType) = 0;
  virtual HRESULT SetCornerThickness(int thickness) = 0;
  virtual HRESULT SetCornerLinetype(int lineType) = 0;
  virtual HRESULT SetCornerLength(double length) = 0;
  virtual HRESULT SetArrow(int index, double length, int headType, double headLength, double headAngle) = 0;
  virtual HRESULT SetArrowValue(int index, int thickness) = 0;
  virtual HRESULT SetArrowsAttachement(bool attached) = 0;
  virtual HRESULT SetArrowPosition(int position) = 0;
};
VEK_HANDLES(VekIDrwCalloutAccess);
