// Axis lines, center lines, threads, area fills and breaks of a view.
#pragma once

#include "platform/features/feature.h"
#include "platform/math/basics.h"

VEK_HANDLES(VekBody);
VEK_HANDLES(VekCell);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekITerTechResBase);

// Holds the elements of a view.
class VekIDrwDressUpContainer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDressUpContainer)
  // Threads are listed as center lines too.
  virtual HRESULT ListElements(const IID& iid, VekListValVekBaseUnknown_var& elements) = 0;
};
VEK_HANDLES(VekIDrwDressUpContainer);

class VekIDrwDressUpMediator : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDressUpMediator)
  virtual HRESULT Run() { return S_OK; }
};
VEK_HANDLES(VekIDrwDressUpMediator);

// The 3D object that a dress-up element stands for, and the feature that it refers to.
class VekIDrwDressUp : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDressUp)
  virtual VekIDftLinkableObject_var GetLinkableObject() = 0;
  virtual VekISpecObject_var GetReferenceFeature() = 0;
  virtual void SetReferenceFeature(const VekISpecObject_var& feature) = 0;
  // After a rebuild: other than 0 when the element is to be removed.
  virtual int GetInvalidState() = 0;
};
VEK_HANDLES(VekIDrwDressUp);

class VekIDrwAxisLine : public virtual VekIDrwDressUp {
  VEK_DECLARE_INTERFACE(VekIDrwAxisLine)
  virtual HRESULT GetReference(VekCell_var& cell, VekBody_var& body, VekIDftLinkableObject_var& object,
                               VekMathLine2D& line, unsigned char& valid) = 0;
  virtual HRESULT SetLine(const VekMathLine2D& line) = 0;
  // The start and the end of each line, as distances from its origin.
  virtual HRESULT GetLines(VekListVal<VekMathLine2D>& lines, VekRawColldouble& starts,
                           VekRawColldouble& ends) = 0;
  virtual HRESULT SetOverruns(const VekRawColldouble& starts, const VekRawColldouble& ends) = 0;
};
VEK_HANDLES(VekIDrwAxisLine);

class VekIDrwCenterLine : public virtual VekIDrwDressUp {
  VEK_DECLARE_INTERFACE(VekIDrwCenterLine)
  virtual HRESULT GetReference(VekCell_var& cell, VekBody_var& body, VekIDftLinkableObject_var& object,
                               VekMathPoint2D& center, double& radius) = 0;
  virtual HRESULT SetExtensions(double left, double right, double down, double up) = 0;
  virtual HRESULT SetReferenceDirection(const VekMathVector2D& direction) = 0;
  virtual HRESULT SetReferencePoint(const VekMathPoint2D& point) = 0;
};
VEK_HANDLES(VekIDrwCenterLine);

class VekIDrwThread : public virtual VekIDrwCenterLine {
  VEK_DECLARE_INTERFACE(VekIDrwThread)
  virtual bool IsBuiltOn(VekITerTechResBase* result) = 0;
  virtual HRESULT RelinkTo(VekITerTechResBase* result) = 0;
  // The threadable feature or technological result; fails when there is none.
  virtual HRESULT GetLinkedObject(VekBaseUnknown_var& object) = 0;
  virtual VekListValVekBaseUnknown_var GetConnectors() = 0;
};
VEK_HANDLES(VekIDrwThread);

class VekIDrwAreaFill : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwAreaFill)
  // Takes a pattern under either of its interfaces.
  virtual HRESULT SetPattern(const VekBaseUnknown_var& pattern) = 0;
  virtual VekBaseUnknown_var GetPattern() = 0;
  // A hole.
  virtual HRESULT AddInnerBoundary(const VekListVal<VekMathPoint2D>& points) = 0;
};
VEK_HANDLES(VekIDrwAreaFill);

// On a view. The last argument of each may be null.
class VekIDrwDressUpFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDressUpFactory)
  virtual VekIDrwAreaFill_var CreateAreaFill(const VekListVal<VekMathPoint2D>& boundary,
                                             const VekBaseUnknown_var& pattern = nullptr,
                                             const VekBaseUnknown_var& reference = nullptr) = 0;
  virtual VekIDrwCenterLine_var CreateCenterLine(const VekBaseUnknown_var& point,
                                                 const VekBaseUnknown_var& circle = nullptr) = 0;
  virtual VekIDrwAxisLine_var CreateAxisLine(const VekBaseUnknown_var& point1,
                                             const VekBaseUnknown_var& point2) = 0;
};
VEK_HANDLES(VekIDrwDressUpFactory);

// ---- Breaks ----

// S-break or limit edge of a cylinder. Opened at the start of an update and closed at its end: one that
// nothing confirmed in between is to be removed.
class VekIDrwBreakS : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwBreakS)
  virtual void Open() = 0;
  virtual void Close() = 0;
  virtual bool IsToRemove() = 0;
  // Succeeds when it can be used again.
  virtual HRESULT GetStatus() = 0;
  // What it was made from.
  virtual VekIDftLinkableObject_var GetLinkableObject() = 0;
  virtual VekListPtrVekFace* GetFaces() = 0;
  virtual VekBody* GetBody() = 0;
  virtual VekISpecObject_var GetOperator() = 0;
  virtual int GetSideIndex() = 0;
  virtual HRESULT Update(const VekMathPoint2D& center, const VekMathVector2D& direction, double radius,
                         double angle) = 0;
  virtual HRESULT Translate(double dx, double dy) = 0;
  // Items that it stands for; true: they stay visible.
  virtual HRESULT SetItems(const VekListValVekIDrawItem_var& items) = 0;
  virtual bool KeepsItems() = 0;
};
VEK_HANDLES(VekIDrwBreakS);

// Answered by broken lines.
class VekIDrwBreakElem : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwBreakElem)
};
VEK_HANDLES(VekIDrwBreakElem);

// On every generated axis line, center line and thread.
class VekIGenDrwDelete : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenDrwDelete)
  // 0: a clean-up may delete it.
  virtual HRESULT GetState(int& state) = 0;
};
VEK_HANDLES(VekIGenDrwDelete);

// ---- Threads of a part ----

// A hole or thread that has threaded faces, with the diameter of the thin line that shows each. The keyword
// is "" or "UnfoldedView"; the caller deletes the faces.
class VekIGenDrwThreadableList : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenDrwThreadableList)
  virtual HRESULT GetThreadFaces(const VekMathDirection& view, const VekUnicodeString& keyword,
                                 VekBaseUnknown* toolResult, VekListPtrVekFace** faces,
                                 VekRawColldouble& diameters, VekRawColldouble& unused) = 0;
};
VEK_HANDLES(VekIGenDrwThreadableList);
class VekIDftGenThreadListWithAxis : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenThreadListWithAxis)
  virtual HRESULT GetThreadFaces(const VekMathDirection& view, const VekUnicodeString& keyword,
                                 VekBaseUnknown* toolResult, VekListPtrVekFace** faces,
                                 VekRawColldouble& diameters, VekRawColldouble& unused,
                                 VekListPtr<VekMathLine>& axes) = 0;
};
VEK_HANDLES(VekIDftGenThreadListWithAxis);

// ---- Technological specifications ----

// Pattern tables kept by the generative-view feature, sheets and the drawing.
class VekIDrwTechnoSpec : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwTechnoSpec)
  // The table becomes a component of the feature asked; a failure is a refusal, and callers try the father.
  virtual HRESULT AddTechnoSpec(const VekBaseUnknown_var& specification) = 0;
  // A table of another view is listed here too, from now on.
  virtual HRESULT AttachTechnoSpec(const VekBaseUnknown_var& specification) = 0;
  // Mode 0: added and attached; 2: imported and not attached yet.
  virtual HRESULT ListTechnoSpecs(const VekUnicodeString& typeName, int mode,
                                  VekListValVekBaseUnknown_var& specifications) = 0;
  virtual HRESULT ReleaseElement(const VekBaseUnknown_var& specification) = 0;
};
VEK_HANDLES(VekIDrwTechnoSpec);
