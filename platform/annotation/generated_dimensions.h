// Dimensions that come from the constraints of the model: who makes them, and what they remember.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekMathTransformation;
VEK_HANDLES(VekIBRepAccess);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrwDimDimension);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekISpecObject);

// ---- A whole sheet ----

class VekIGenDimSheet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenDimSheet)
  // Of all parts that its views show. S_FALSE when no view can have dimensions. Which constraints count, and
  // whether tolerances show, is kept with the sheet: dimensions/generation_record.h. Some may end at edges
  // that their view hides: VekHasDimensionsOfUnseenEdges finds the views that are to show hidden lines then.
  virtual HRESULT GenerateDimensions() = 0;
};
VEK_HANDLES(VekIGenDimSheet);

// ---- One part, at once or size by size ----

// Associate it with the part and with the place where the views show that, then call Initialize, InitGenDim
// and Update. Options are 0 or 1. Positions count from 1.
class VekIGenDimStorage : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenDimStorage)
  using Features = VekListValVekISpecObject_var;
  using Objects = VekListValVekBaseUnknown_var;

  virtual void Update() = 0;

  // ---- One size at a time, after SetGenDimSemiAuto(1) and Update
  // `finished` becomes 1 when no size is left. The others tell what this step did.
  virtual void NextIteration(int& finished) = 0;
  virtual void GetStatusIteration(VekUnicodeString& text) = 0;
  virtual void GetStatusDimension(VekIDrwDimDimension_var& dimension) = 0;
  virtual void GetIndiceCst(int& index) = 0;

  // ---- What was found
  virtual void GetNbView(int& count) = 0;
  virtual void GetViewList(Features& views) = 0;
  virtual void GetNbCst(int& count) = 0;
  // 0 for each constraint that is to be left out.
  virtual void GetListCstToBeGenerated(VekRawCollint& flags) = 0;
  virtual void SetListCstToBeGenerated(VekRawCollint flags) = 0;
  virtual void GetListOfSingularity(Objects&) {}
  virtual void SetListOfSingularity(Objects) {}
  virtual void GetListOfSingularityAttributes(VekRawCollint&) {}
  virtual void SetListOfSingularityAttributes(VekRawCollint) {}
  // Instead of those of the sheet, for one run.
  virtual void GetListOfPreferentialViews(Objects& views) = 0;
  virtual void SetListOfPreferentialViews(Objects views) = 0;

  // ---- What may be offered
  virtual void IsGenDimWithoutLinkDrawEltsAllowed(int& allowed) = 0;
  virtual void AllowGenDimWithoutLinkDrawElts(int allowed) = 0;
  virtual void IsWireFrame3DAllowed(int& allowed) = 0;
  virtual void AllowWireFrame3D(int allowed) = 0;
  virtual void IsWireFrameFromSketchAllowed(int& allowed) = 0;
  virtual void AllowWireFrameFromSketch(int allowed) = 0;
  virtual void IsMeasuredCstAllowed(int& allowed) = 0;
  virtual void AllowMeasuredCst(int allowed) = 0;
  virtual void IsDesignToleranceCstAllowed(int& allowed) = 0;
  virtual void AllowDesignToleranceCst(int allowed) = 0;
  virtual void IsAssemblyCstAllowed(int& allowed) = 0;
  virtual void AllowAssemblyCst(int allowed) = 0;
  virtual void SetGenDimSemiAuto(int stepByStep) = 0;
  virtual void GetGenDimSemiAuto(int& stepByStep) = 0;

  virtual void GetCstList(Objects& constraints) = 0;
  virtual void GetAssociatedSpec(VekBaseUnknown_var& object) = 0;
  virtual void SetAssociatedSpec(VekBaseUnknown_var object) = 0;
  // Looks for views, features and constraints.
  virtual void InitGenDim() = 0;
  virtual void SetAssociatedRepInstance(VekIDftLinkableObject* instance) = 0;
  virtual void GetAssociatedRepInstance(VekIDftLinkableObject** instance) = 0;
  virtual void Initialize() = 0;
  virtual void IsInitialized(int& initialized) = 0;
  virtual void GetListOfPreferentialFeatures(Features& features) = 0;
  virtual void SetListOfPreferentialFeatures(Features features) = 0;
};
VEK_HANDLES(VekIGenDimStorage);

// Constraints that are shown together in 3D.
class VekIGenDimSetOfCst : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenDimSetOfCst)
  // What is no constraint is ignored.
  virtual void AddConstraint(const VekBaseUnknown_var& constraint) = 0;
  virtual void RemoveConstraint(const VekBaseUnknown_var& constraint) = 0;
  virtual void RemoveAllConstraints() = 0;
};
VEK_HANDLES(VekIGenDimSetOfCst);

// ---- A thread picked in a view ----

class VekIDrwTmpCreateThreadDim : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwTmpCreateThreadDim)
  virtual HRESULT CreateThreadDimensions(VekIDrwDimDimension_var& diameter,
                                         VekIDrwDimDimension_var& depth) = 0;
};
VEK_HANDLES(VekIDrwTmpCreateThreadDim);

// ---- What a dimension stands for in 3D ----

// Answered by the feature that a dimension keeps as "GenDimInfo". Fails with E_FAIL where nothing was kept.
class VekIDftGenDimInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenDimInfo)
  // The section data unfolds what the dimension shows; it may be null, as may the second element.
  virtual HRESULT SetLinkedElements(VekIDftLinkableObject* main, VekISpecObject* sectionData,
                                    VekIDftLinkableObject* second) = 0;
  // Where a pattern repeats the element; the transformation may be null.
  virtual HRESULT AddStableTransfo(VekISpecObject* element, const VekString& name,
                                   VekMathTransformation* transformation) = 0;
  virtual HRESULT GetElementFeatures(VekISpecObject** main, VekISpecObject** second) = 0;
  virtual HRESULT GetElementProduct(VekIProduct** product) = 0;
  virtual HRESULT GetProductOccurrenceLink(VekIDftLinkableObject** link) = 0;
  // From the part to what the view shows; new, for the caller. The object is only tested for null.
  virtual HRESULT GetTransformation(VekBaseUnknown* object, VekMathTransformation** transformation) = 0;
  virtual HRESULT SetElementStamp(int stamp) = 0;
  virtual HRESULT Operation8() = 0;
  // Free text of whoever made the dimension.
  virtual HRESULT SetApplicativeIdentifier(const VekUnicodeString& identifier) = 0;
  virtual HRESULT GetApplicativeIdentifier(VekUnicodeString& identifier) = 0;
  virtual HRESULT SetLinkedFeature(VekISpecObject* feature) = 0;
  virtual HRESULT GetLinkedFeature(VekISpecObject** feature) = 0;
  virtual HRESULT SetLinkedGeometry(VekBaseUnknown* geometry) = 0;
  virtual HRESULT GetLinkedGeometry(VekIBRepAccess** geometry) = 0;
};
VEK_HANDLES(VekIDftGenDimInfo);
