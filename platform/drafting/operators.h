// Operators of a view: section, projection, detail, breakout, broken view, 3D boxes and clippings.
#pragma once

#include "platform/features/feature.h"
#include "platform/math/basics.h"

class VekDrwAdvBody;
class VekMathTransformation;
class VekZulJournalList;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekCell);
VEK_HANDLES(VekGeometry);
VEK_HANDLES(VekIConnector);
VEK_HANDLES(VekIDftGenContext);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrwBrokenLines);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekISketch);
VEK_HANDLES(VekIView);
using VekListPtrVekDrwAdvBody = VekListPtr<VekDrwAdvBody>;
using VekListPtrVekZulJournalList = VekListPtr<VekZulJournalList>;

// ---- What an operator does with bodies ----

// It works on operands, one for each set of bodies with one placement; positions count from 1. Lists handed
// out are new, and the caller's.
class VekIDftGenOperator : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenOperator)
  using Bodies = VekListPtrVekBody;
  using Journals = VekListPtrVekZulJournalList;
  virtual HRESULT RemoveOperands() = 0;
  // `operand` null makes a new one.
  virtual HRESULT AddPolyOperand(VekBaseUnknown* operand, const VekListPtrVekDrwAdvBody* bodies,
                                 const VekMathTransformation* transformation,
                                 const VekIContainer_var& container) = 0;
  virtual HRESULT AddOperand(VekBaseUnknown* operand, const Bodies* bodies, const Journals* journals,
                             const VekMathTransformation* transformation,
                             const VekIContainer_var& container) = 0;
  // S_FALSE when nothing was done.
  virtual HRESULT ComputeOperands() = 0;
  virtual HRESULT GetOperands(VekListValVekBaseUnknown_var** operands) = 0;
  virtual HRESULT GetPolyResults(VekListPtrVekDrwAdvBody** bodies, int position) = 0;
  virtual HRESULT GetResults(Bodies** bodies, Journals** journals, int position) = 0;
  virtual HRESULT GetGeometries(VekListPtrVekGeometry** geometries, int position, int geometryIndex) = 0;
  virtual HRESULT GetOperandIID(IID& iid) = 0;
  virtual HRESULT GetProjectionInfo(int position, VekListValVekBaseUnknown_var& infos) { return E_NOTIMPL; }
};
VEK_HANDLES(VekIDftGenOperator);

// One operand of a 3D box or clipping. Both kinds have the same operations.
class VekIDftGenBox3DOperand : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenBox3DOperand)
  using Bodies = VekListPtrVekBody;
  using Journals = VekListPtrVekZulJournalList;
  virtual HRESULT SetOperator(VekBaseUnknown* viewOperator) = 0;
  virtual HRESULT SetPolyBodies(const VekListPtrVekDrwAdvBody* bodies,
                                const VekMathTransformation* transformation,
                                const VekIContainer_var& container) = 0;
  virtual HRESULT SetBodies(const Bodies* bodies, const Journals* journals,
                            const VekMathTransformation* transformation,
                            const VekIContainer_var& container) = 0;
  virtual HRESULT Compute() = 0;
  virtual HRESULT GetPolyResults(VekListPtrVekDrwAdvBody** bodies) = 0;
  virtual HRESULT GetResults(Bodies** bodies, Journals** journals) = 0;
  // Index 0: those of all tools.
  virtual HRESULT GetGeometries(VekListPtrVekGeometry** geometries, int index) = 0;
  virtual HRESULT GetAuxiliaryOutput(VekBaseUnknown** output) = 0;
  virtual bool IsComputationEnabled() = 0;
};
VEK_HANDLES(VekIDftGenBox3DOperand);
class VekIDftGen3DClippingOperand : public virtual VekIDftGenBox3DOperand {
  VEK_DECLARE_INTERFACE(VekIDftGen3DClippingOperand)
};
VEK_HANDLES(VekIDftGen3DClippingOperand);

class VekIDftGenBox3D : public virtual VekIDftGenOperator {
  VEK_DECLARE_INTERFACE(VekIDftGenBox3D)
  // The corner, and the ends of the three edges that start there. `stored` other than 0 answers them as they
  // were set, without fitting an open box.
  virtual HRESULT GetCuboidPoints(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                                  VekMathPoint* alongK, unsigned char stored) = 0;
  virtual HRESULT SetCuboidPoints(const VekMathPoint& corner, const VekMathPoint& alongI,
                                  const VekMathPoint& alongJ, const VekMathPoint& alongK) = 0;
  // Type 0 box, 1 slice, 2 back plane.
  virtual HRESULT SetClippingTypeAndMode(int type, int mode) = 0;
  virtual HRESULT GetClippingTypeAndMode(int& type, int& mode) = 0;
  virtual HRESULT SetPlane(const VekMathPlane& plane, int mode) = 0;
  virtual HRESULT GetPlane(VekMathPlane& plane) = 0;
};
VEK_HANDLES(VekIDftGenBox3D);

class VekIDftGen3DClipping : public virtual VekIDftGenOperator {
  VEK_DECLARE_INTERFACE(VekIDftGen3DClipping)
  // The clipping volume, in the target's factory and the operand's coordinates.
  virtual HRESULT ComputeClipTool(const VekIContainer_var& target,
                                  const VekMathTransformation* transformation, VekBody** tool,
                                  VekZulJournalList* journal) = 0;
  virtual HRESULT SetClippingObject(VekBaseUnknown* object) = 0;
  virtual HRESULT GetClippingObject(VekIDftLinkableObject_var& object) = 0;
  virtual HRESULT Reserved4() { return S_OK; }
  virtual HRESULT SetClippingType(int type) = 0;
  virtual HRESULT GetClippingType(int& type) = 0;
};
VEK_HANDLES(VekIDftGen3DClipping);

// ---- Section, projection, detail ----

// Marks the operators that belong to a view.
class VekIDftGenSpecs : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSpecs)
};
VEK_HANDLES(VekIDftGenSpecs);

// Gives its view the plane to project on.
class VekIDrwProjectionDriver : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwProjectionDriver)
  virtual VekMathPlane GetProjectionPlane() = 0;
};
VEK_HANDLES(VekIDrwProjectionDriver);

// Arrays of points are new, and the caller's.
class VekISection : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISection)
  virtual void Initialize(const VekISketch_var& sketch, const int* unfold, const int* type,
                          const VekMathVector& sightDirection) = 0;
  virtual HRESULT GetProfile2D(int& count, VekMathPoint2D*& points) = 0;
  // `unfoldMode` is a VekSectionUnfolding. `firstDirection` may be null.
  virtual void GetProfile3D(int& count, VekMathPoint*& points, int* unfoldMode, VekMathVector* sightDirection,
                            int = 1, VekMathVector* firstDirection = nullptr) = 0;
  virtual VekISketch_var GetSketch() = 0;
  virtual void SetType(int type) = 0;
  virtual int GetType() = 0;  // VekSectionType
  virtual int GetVersion() = 0;
  // The view whose drawing shows where the section cuts.
  virtual VekIView_var GetCalloutView() = 0;
  virtual void SetCalloutView(const VekIView_var& view) = 0;
  virtual HRESULT GetImportedGeometries(VekListValVekISpecObject_var& geometries) = 0;
  virtual HRESULT SetObject(const VekBaseUnknown_var& object) = 0;
  // Turns what a line of the profile cut into the plane of the view; a new one.
  virtual HRESULT GetUnfoldTransformation(VekBaseUnknown* line, VekMathTransformation** transformation) = 0;
  virtual HRESULT SetLinkTo3DSketch(const VekISpecObject_var& sketch, const VekIProduct_var& product) = 0;
  virtual HRESULT SetLinkTo3DSketch(VekIDftLinkableObject* sketch) = 0;
  virtual HRESULT Get3DSketch(const IID& iid, void** sketch) = 0;
  virtual HRESULT SetBoundingBoxDependent(bool dependent) = 0;
  virtual bool IsBoundingBoxDependent() = 0;
  // Stretches a profile of one segment over what the view shows.
  virtual void FitProfileToBox(const VekMathBox& box) = 0;
  virtual HRESULT TransferImportedGeometry() = 0;
  virtual void SetCurrentVersion() = 0;
  virtual int IsProfileUpToDate() = 0;
};
VEK_HANDLES(VekISection);

class VekIProjection : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIProjection)
  virtual void Initialize(const VekISketch_var& sketch, const VekMathVector& sightDirection) = 0;
  virtual void GetProfile(VekMathPoint points[2], VekMathVector& sightDirection) = 0;
  virtual VekISketch_var GetSketch() = 0;
  virtual VekIView_var GetCalloutView() = 0;
  virtual void SetCalloutView(const VekIView_var& view) = 0;
  virtual HRESULT TransferImportedGeometry() = 0;
};
VEK_HANDLES(VekIProjection);

class VekIDetail : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDetail)
  virtual void SetSketch(const VekISketch_var& sketch) = 0;
  virtual VekISketch_var GetSketch() = 0;
  virtual VekIView_var GetCalloutView() = 0;
  virtual void SetCalloutView(const VekIView_var& view) = 0;
  virtual VekMathDirection GetNormal() = 0;
  virtual HRESULT SetClipping() = 0;
  virtual HRESULT UnsetClipping() = 0;
  // S_OK when it clips its view, S_FALSE when it enlarges a part of another one.
  virtual HRESULT IsClipping() = 0;
  virtual int IsQuickDetail() = 0;
};
VEK_HANDLES(VekIDetail);

// ---- Breakout and breaks ----

class VekIDftGenBreakOut : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenBreakOut)
  virtual HRESULT GetSketchSupport(VekISketch** sketch) = 0;
  virtual HRESULT SetPlanes(const VekMathPlane& first, const VekMathPlane& second) = 0;
  virtual HRESULT GetPlanes(VekMathPlane* first, VekMathPlane* second) = 0;
  virtual HRESULT SetDirection(const VekMathVector& direction) = 0;
  virtual HRESULT GetDirection(VekMathVector* direction) = 0;
  virtual HRESULT GetPlanesForView(const VekIView_var& view, VekMathPlane* first, VekMathPlane* second) = 0;
};
VEK_HANDLES(VekIDftGenBreakOut);

class VekIDrwBreakView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwBreakView)
  virtual void SetDirection(double h, double v) = 0;
  virtual VekMathVector2D GetDirection() = 0;
  virtual VekISketch_var GetSketchSupport() = 0;
  // Sorted along the direction.
  virtual HRESULT GetBreakLines(int, VekIUnknownList** lines) = 0;
  virtual HRESULT AddBreakLines(const VekIDrwBrokenLines_var& lines) = 0;
  virtual HRESULT RemoveBreakLines(const VekIDrwBrokenLines_var& lines, int* remaining) = 0;
};
VEK_HANDLES(VekIDrwBreakView);

// The two lines between which a broken view leaves something out.
class VekIDrwBrokenLines : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwBrokenLines)
  virtual HRESULT SetTranslation(double x, double y) = 0;
  virtual HRESULT GetTranslation(double* x, double* y) = 0;
  // New lists.
  virtual HRESULT GetSketchElements(VekListValVekISpecObject_var** first,
                                    VekListValVekISpecObject_var** second) = 0;
  virtual HRESULT SetSketchElements(const VekListValVekISpecObject_var& first,
                                    const VekListValVekISpecObject_var& second) = 0;
  virtual HRESULT SetLinesVisuMode(int mode) = 0;
  virtual HRESULT GetLinesVisuMode(int* mode) = 0;
  virtual HRESULT GetGapSize(double* gap) = 0;
  virtual HRESULT SetGapSize(double gap) = 0;  // from 1
};

// ---- Imported geometry: what a profile took from the 3D model ----

class VekIDrwImportedGeometry : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwImportedGeometry)
  // What the connector is made from.
  virtual HRESULT SetTopology(const VekIContainer_var& container, const VekCell_var& cell,
                              const VekBody_var& body, const VekIDftLinkableObject_var& link,
                              const VekISpecObject_var& feature) = 0;
  // The feature of the drawing that ties it to the 3D element. Deleting it never touches the 3D.
  virtual VekIConnector_var GetConnector() = 0;
  virtual HRESULT CreateConnector() = 0;
  virtual HRESULT SetTransformation(const VekMathTransformation* transformation) = 0;
  virtual HRESULT SetTransformationTemporary() = 0;
  virtual HRESULT GetTopology(VekIContainer_var& container, VekCell_var& cell, VekBody_var& body,
                              VekIDftLinkableObject_var& link, VekISpecObject_var& feature) = 0;
};
VEK_HANDLES(VekIDrwImportedGeometry);

// ---- Observers, and what the 3D side may offer ----

// A panel that explains why a Boolean of an operator failed. It takes what VekDrwBooleanErrorMgr reports.
class VekIDrwBooleanErrorMgr : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwBooleanErrorMgr)
  // 0: it was not shown.
  virtual int ShowReport(const VekISpecObject_var& viewOperator, unsigned char active, VekBody* first,
                         VekBody* second, const VekListPtrVekBody& located, int faultyReps,
                         const VekRawCollPV& reps, const VekListPtrVekFace& faultyFaces,
                         const VekListPtrVekFace& facesInFirst, const VekRawCollint& faceFlags,
                         const VekUnicodeString& message) = 0;
};
VEK_HANDLES(VekIDrwBooleanErrorMgr);

class VekISectionProfileObserver : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISectionProfileObserver)
  virtual void OnSectionProfileModified(VekISection* section) = 0;
};
VEK_HANDLES(VekISectionProfileObserver);

// Kinds of 3D views that a drawing view is made from.
class VekIDftExtractable3DView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftExtractable3DView)
};
VEK_HANDLES(VekIDftExtractable3DView);
class VekI2DLView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DLView)
};
VEK_HANDLES(VekI2DLView);
class VekIDftGenViewSpecSynchronizer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewSpecSynchronizer)
  virtual HRESULT Synchronize(VekIDftGenContext* context, bool* changed) = 0;
};
VEK_HANDLES(VekIDftGenViewSpecSynchronizer);

// Names the object that takes the place of a request or tool.
class VekI2DLGenRequestDecorator : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DLGenRequestDecorator)
  virtual VekBaseUnknown_var GetDecorated() = 0;
};
VEK_HANDLES(VekI2DLGenRequestDecorator);

class VekIDftGenExtendSpecsAccesProvider : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenExtendSpecsAccesProvider)
  virtual HRESULT GetSpecObject(VekBaseUnknown** object) = 0;
};
VEK_HANDLES(VekIDftGenExtendSpecsAccesProvider);

// Volumes of the 3D model that clip a view. The body is a new one each time.
class VekIDftGen3DSpaceClipping3DGeometry : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGen3DSpaceClipping3DGeometry)
  virtual HRESULT GetBody(VekBody** body) = 0;
};
VEK_HANDLES(VekIDftGen3DSpaceClipping3DGeometry);
class VekIDftGen3DClipping3DGeometry : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGen3DClipping3DGeometry)
  virtual HRESULT GetBody(VekBody** body) = 0;
};
VEK_HANDLES(VekIDftGen3DClipping3DGeometry);
class VekIDib3DSpaceClipping : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDib3DSpaceClipping)
  virtual HRESULT GetBody(VekBody** body, int* mode) = 0;
};
VEK_HANDLES(VekIDib3DSpaceClipping);
