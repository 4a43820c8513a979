// What the generation feature of a view promises to the rest of the library.
#pragma once

#include "platform/runtime/components.h"

class Vek2DRep;
class VekDrwViewError;
class VekDrwViewUpdateError;
class VekGeometry;
class VekVisPropertiesValues;
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekISpecObject);
using VekListPtrVekDrwViewError = VekListPtr<VekDrwViewError>;
using VekListPtrVekDrwViewUpdateError = VekListPtr<VekDrwViewUpdateError>;

// Tables that lead from 3D objects back to the items made from them. Remove an item before its provenance
// changes, and store it again afterwards.
class VekIDftGenHlrViewInternal : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenHlrViewInternal)
  virtual HRESULT StoreRepInstanceProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT StorePersistentGeomProvenanceAssoc(VekGeometry* geometry, VekIDrawItem* item) = 0;
  virtual HRESULT StorePersistentGeomProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT StoreTemporaryGeomProvenanceAssoc(VekGeometry* geometry, VekIDrawItem* item) = 0;
  virtual HRESULT StoreTemporaryGeomProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT StorePersistentBodyProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT StoreTemporaryBodyProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT RemoveRepInstanceProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT RemovePersistentGeomProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT RemoveTemporaryGeomProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT RemovePersistentBodyProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT RemoveTemporaryBodyProvenanceAssoc(VekIDrawItem* item) = 0;
};
VEK_HANDLES(VekIDftGenHlrViewInternal);

// Errors and warnings of the last update, kept in the drawing.
class VekIDftViewErrorsMng : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftViewErrorsMng)
  // The older form, which holds one error.
  virtual HRESULT SetErrorAttributes(VekDrwViewError* error) = 0;
  virtual HRESULT SetErrors(const VekListPtrVekDrwViewUpdateError& errors) = 0;
  // How many errors were left out.
  virtual HRESULT SetErrorOverflow(int count) = 0;
  // Appends new errors, each with a reference for the caller.
  virtual HRESULT GetErrors(VekListPtrVekDrwViewError& errors, int& overflow) = 0;
  // A new error from the older form, or null.
  virtual VekDrwViewError* GetErrorFromAttributes() = 0;
  virtual HRESULT RemoveErrors() = 0;
};
VEK_HANDLES(VekIDftViewErrorsMng);

// A view shown before it is generated.
class VekIDftGenViewSimplifiedUpdate : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenViewSimplifiedUpdate)
  virtual HRESULT Compute() = 0;
  virtual HRESULT IsASimplifiedView(bool* simplified) = 0;
};
VEK_HANDLES(VekIDftGenViewSimplifiedUpdate);

// Shows the pictures of a view as finely as its print asks for. The caller owns the representation.
class VekIDrwPrintedPictures : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDrwPrintedPictures)
  virtual Vek2DRep* BuildPictures() = 0;
};
VEK_HANDLES(VekIDrwPrintedPictures);

// Whether the requests of 3D sources may be overridden during this update.
class VekIDftInternalGenerSpec : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftInternalGenerSpec)
  virtual HRESULT SetGenRequestOverrideMode(bool mode) = 0;
  virtual bool GetGenRequestOverrideMode() = 0;
};
VEK_HANDLES(VekIDftInternalGenerSpec);

// Cache of the view's style, on during an update.
class VekIDftGenGVSAccesCacheManager : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenGVSAccesCacheManager)
  virtual HRESULT SetCacheActive(bool active) = 0;
  virtual HRESULT ResetCache() = 0;
};
VEK_HANDLES(VekIDftGenGVSAccesCacheManager);

// Carries the view's style through copy and paste.
class VekIDftGenHlrViewGVSCCP : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenHlrViewGVSCCP)
  virtual HRESULT KeepGVSOf(VekBaseUnknown* sourceView) = 0;
  virtual HRESULT ApplyGVSTo(VekBaseUnknown* view) = 0;
  virtual HRESULT SynchronizeGVSWith(VekIDftGenHlrViewGVSCCP* other) = 0;
};
VEK_HANDLES(VekIDftGenHlrViewGVSCCP);

// For debugging: another version of the algorithms than the feature's own.
class VekIDftGenVersionDebug : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenVersionDebug)
  virtual HRESULT GetVersion(int* version) = 0;
};
VEK_HANDLES(VekIDftGenVersionDebug);

// Starts to watch the drafting settings.
class VekIDrwGenToolsOptionsInitObserver : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDrwGenToolsOptionsInitObserver)
  virtual HRESULT InitObserver() = 0;
};
VEK_HANDLES(VekIDrwGenToolsOptionsInitObserver);

// An application's mark on what a view shows: what it wants of edges that lie exactly under nearer ones.
enum VekViewMark : int {
  VekKeepsCoveredEdges = static_cast<int>(0xc521974f),  // drawn like all others
  VekFindsCoveredEdges = static_cast<int>(0xc5219743),  // looked for with more care
};

// The lists of a view that generated items enter themselves in, and what else the library alone asks of its
// feature.
class VekIHlrViewLists : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIHlrViewLists)
  // The view's external link to that product or 3D feature: an equal one, or a new one. Null when refused.
  virtual VekISpecObject_var AddProduct(VekIDftLinkableObject* product) = 0;
  virtual VekISpecObject_var AddExternalSpec(VekIDftLinkableObject* feature) = 0;
  virtual HRESULT StoreFeatureProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual HRESULT RemoveFeatureProvenanceAssoc(VekIDrawItem* item) = 0;
  virtual void AddOccludedDrawItem(const VekIDrawItem_var& item) = 0;
  virtual HRESULT PersistOccludedDrawItem(const VekIDrawItem_var& item) = 0;
  virtual VekListValVekIDrawItem_var GetOccludedDrawItemList() = 0;
  // Other than 0 while the library itself changes the result: nobody records the changes as the user's.
  virtual void SetNoUserEvent(int flag) = 0;
  // 0 while client applications take part in the update.
  virtual int GetConfigUpdate() = 0;
  // A VekViewMark; other than 0.
  virtual HRESULT MarkWithIdentifier(int identifier) = 0;
  virtual HRESULT GetMarkedIdentifier(int& identifier) = 0;
  // Above 0 when areas may have a colour of their own.
  virtual HRESULT GetGenShapeOVPmode(int& mode) = 0;
  // Drops the tables that lead from 3D geometry to items; other than 0 that of representation instances, too.
  virtual HRESULT RemoveHashTable(int all) = 0;
  virtual bool IsEmpty() = 0;
  // Measures the result anew, whose lines have moved.
  virtual void ComputeEncombrancy2D() = 0;
  // While a computation adds what needs the drawn lines, the view counts as up to date for who asks for them.
  virtual HRESULT StartPostProcessing() = 0;
  virtual HRESULT EndPostProcessing() = 0;
  // The format of raster results: 1 for that of today, anything else for older ones.
  virtual HRESULT GetVersionStreamHpt(int& version) = 0;
  virtual HRESULT SetVersionStreamHpt(int version) = 0;
  // The looks that the instances above a representation give to its edges.
  virtual HRESULT UpdateProdTableWithProductVP(const VekIDftLinkableObject_var& representation,
                                               VekVisPropertiesValues* values) = 0;
};
VEK_HANDLES(VekIHlrViewLists);
