// Links from the drawing to 3D objects.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class Vek3DRep;
class VekDftGenContext;
class VekMathBox;
class VekMathTransformation;
VEK_HANDLES(VekCell);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftPublicGenRequest);
VEK_HANDLES(VekILinkableObject);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPLMNavRepOccurrence);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIPrdRepInstance);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekISpecAttrAccess);
VEK_HANDLES(VekISpecAttrKey);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekOmbObjectInContext);

// A 3D object seen from a drawing: root product, path of product instances, representation, element. Each
// part but the root may be missing. `load` other than 0 may load what is not there yet.
class VekIDftLinkableObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftLinkableObject)
  // The most precise part: the element, else the representation, else the product.
  virtual VekBaseUnknown_var GetLinkedObject(int load) = 0;
  virtual HRESULT GetLinkedObject(int load, const IID& iid, void** object) = 0;
  virtual int GetType() = 0;
  // The innermost product.
  virtual VekIProduct_var GetProduct(int load = 0) = 0;
  virtual VekIPrdObject_var GetRootProduct() = 0;
  virtual HRESULT GetPathOfInstances(VekListValVekIPrdObject_var& path) = 0;
  virtual HRESULT GetComponentsOfPath(VekListPtrVekIPLMComponent& components) = 0;
  // S_OK when both designate the same object through the same path, E_FAIL when not.
  virtual HRESULT Compare(VekIDftLinkableObject* other) = 0;
  // The last object of the link, as an identity: nothing is loaded.
  virtual VekBaseUnknown_var GetTarget() = 0;
  virtual VekIPrdRepInstance_var GetRepInstance(int load = 0) = 0;
  virtual VekIPLMNavRepOccurrence_var GetRepOccurrence(int load = 0) = 0;
  virtual VekIPLMNavRepOccurrence_var GetRepOccurrence(const VekBaseUnknown_var& rootOccurrence) = 0;
  virtual VekIPLMNavOccurrence_var GetProductOccurrence(const VekBaseUnknown_var& rootOccurrence) = 0;
  // The designated occurrence: one pointer each. Without reference.
  virtual VekOmbObjectInContext* GetObjectInContext() = 0;
  virtual HRESULT GetObjectInContext(const IID& iid, void** object) = 0;
  // The placement below the root product.
  virtual HRESULT GetTransformation(VekMathTransformation& transformation) = 0;
  // Of the representation, else of the product.
  virtual VekIPLMNavOccurrence_var GetOccurrence(int load = 0) = 0;
  virtual VekBaseUnknown_var GetReference() = 0;
  virtual VekIPLMComponent* GetPLMComponent() = 0;
  virtual VekIDftPublicGenRequest_var GetPublicRequest() = 0;
  // Something is designated.
  virtual bool IsValid() = 0;
  virtual bool IsRootPositioned() = 0;
};

// Stands between a view and one element of a part.
class VekIDftBRepModeLink : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftBRepModeLink)
  virtual HRESULT GetPointedElement(VekILinkableObject** element) = 0;
  // The object whose requests are used.
  virtual HRESULT GetTarget(VekBaseUnknown** target) = 0;
  // 0: the whole of it.
  virtual int GetIdentifier() = 0;
};
VEK_HANDLES(VekIDftBRepModeLink);

// ---- Connectors: features that tie an element of a view, or a profile, to a cell of a 3D body ----

// What they are. Deleting one never touches the 3D.
class VekIConnector : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIConnector)
};
VEK_HANDLES(VekIConnector);

class VekIDrwConnector : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwConnector)
  // As it is now; fails when it is lost.
  virtual HRESULT GetCell(VekCell_var& cell) = 0;
  // From the body's coordinates into those of its root product; new, for the caller. Null when it stands for
  // itself.
  virtual VekMathTransformation* GetTransformation() = 0;
  virtual VekIDftLinkableObject_var GetLinkedElement() = 0;
  // The 3D element itself.
  virtual HRESULT GetElement(const IID& iid, void** element) = 0;
  // 4: tied to a feature instead of a cell.
  virtual int GetType() = 0;
};
VEK_HANDLES(VekIDrwConnector);

class VekIDrwConnectorFeatureAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwConnectorFeatureAccess)
  virtual VekISpecObject_var GetFeature() = 0;
};
VEK_HANDLES(VekIDrwConnectorFeatureAccess);

// A father that answers it is linked instead of its child.
class VekIConnection : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIConnection)
};
VEK_HANDLES(VekIConnection);

// ---- Links kept by the generation feature of a view ----

// The 3D product and feature that generated elements come from. `load` other than 0 may load the target.
class VekIDftGenExternalLink : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenExternalLink)
  virtual VekIProduct_var GetProduct() = 0;
  virtual HRESULT GetProductLink(VekIDftLinkableObject** link) = 0;
  virtual HRESULT GetProduct(VekIProduct** product) = 0;
  // The 3D feature, and a second one where there is one. `second` may be null.
  virtual HRESULT GetLinkedObjects(VekIDftLinkableObject** first, int load,
                                   VekIDftLinkableObject** second) = 0;
  virtual HRESULT GetLinkedFeatures(VekISpecObject** first, int load, VekISpecObject** second,
                                    VekIProduct** firstProduct, VekIProduct** secondProduct) = 0;
  virtual HRESULT SetProductLink(VekIDftLinkableObject* link) = 0;
  virtual HRESULT SetLinkedObjects(VekIDftLinkableObject* first, VekIDftLinkableObject* second) = 0;
  virtual HRESULT GetPosition(VekMathTransformation& transformation) = 0;
  // A stable transformation that this link owns; `transformation` may be null.
  virtual HRESULT AddTransfoStable(VekIDftLinkableObject* object, const VekString& name, const IID& iid,
                                   void** out, const VekMathTransformation* transformation) = 0;
  virtual HRESULT SetFlag(bool flag) = 0;
  virtual HRESULT IsFlagSet() = 0;  // S_OK when set, else S_FALSE
  virtual HRESULT GetTransfoStables(const IID& iid, VekIUnknownList** transformations) = 0;
  virtual HRESULT SetFeatureStamp(int stamp) = 0;
  virtual HRESULT IsDifferentFrom(VekIDftLinkableObject* product, VekIDftLinkableObject* feature,
                                  VekIDftLinkableObject* object, const VekString& name) = 0;
  virtual HRESULT IsDifferentFromLink(VekIDftGenExternalLink* other) = 0;
  virtual HRESULT SetLinkKind(int kind) = 0;
  virtual HRESULT GetLinkKind(int* kind) = 0;
  virtual HRESULT GetTechResIdentifier(VekUnicodeString* identifier) = 0;
  virtual HRESULT SetTechResIdentifier(const VekUnicodeString& identifier) = 0;
  virtual HRESULT SetSecondLink2(VekIDftLinkableObject* link) = 0;
  virtual HRESULT SetSecondLink3(VekIDftLinkableObject* link) = 0;
  virtual HRESULT GetSecondLink2(VekIDftLinkableObject** link, int load) = 0;
  virtual HRESULT GetSecondLink3(VekIDftLinkableObject** link, int load) = 0;
  virtual HRESULT HasSecondLink2() = 0;
  virtual HRESULT HasSecondLink3() = 0;
  virtual HRESULT MigrateProductLink() = 0;
  // Forgets what was resolved.
  virtual HRESULT ResetData() = 0;
  virtual HRESULT IsShared() = 0;
  // S_OK while the link still serves.
  virtual HRESULT CheckLinks() = 0;
  virtual HRESULT CreateExternalData(bool evolved) = 0;
};
VEK_HANDLES(VekIDftGenExternalLink);

// What a view shows in 3D: its links, the element that positions it, and the stamp of what it showed last.
class VekIDftGenViewLinks : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewLinks)
  using Links = VekListValVekIDftLinkableObject_var;
  virtual HRESULT AddPositiveLink(VekBaseUnknown* object) = 0;
  // Lists are appended to; the second form collects the linked objects that answer the interface.
  virtual HRESULT GetPositiveLinks(Links& links) = 0;
  virtual HRESULT GetPositiveLinks(const IID& iid, VekIUnknownList** objects) = 0;
  virtual HRESULT RemoveLink(VekBaseUnknown* object) = 0;
  virtual HRESULT RemoveAllLinks() = 0;
  virtual HRESULT ReplacePositiveLinks(const Links& links) = 0;
  virtual HRESULT CopyLinksTo(VekIDftGenViewLinks* target) = 0;
  virtual HRESULT CopyGenFiltersTo(VekIDftGenViewLinks* target) = 0;

  // ---- The element that positions the view
  virtual HRESULT SetReferenceFeature(VekBaseUnknown* object, bool rootInfo) = 0;
  virtual HRESULT ComputeReferenceFeature() = 0;
  virtual HRESULT GetReferenceFeature(const IID& iid, void** out) = 0;
  virtual HRESULT GetReferencePosition(VekMathTransformation& transformation) = 0;
  virtual bool HasRootInfo() = 0;
  virtual bool IsAnOldPositioningMode() = 0;
  virtual HRESULT GetRootContext(VekIPrdObject** root) = 0;
  virtual HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) = 0;
  virtual HRESULT SetRootOccurrence(VekIPLMNavOccurrence* occurrence) = 0;

  // ---- The stamp of the last update; 0 computes the present one and stores it
  virtual HRESULT ValuateDocStamp(int stamp = 0) = 0;
  virtual HRESULT GetStoredDocStamp(int* stamp) = 0;
  virtual HRESULT GetProductUpdateStampForDimension(VekIProduct* product, int* stamp) = 0;

  // ---- Where the computation enters the 3D model: the view's filters, else its links
  virtual HRESULT GetPositiveEntryFeatures(Links& entries) = 0;
  virtual HRESULT GetPositiveEntryFeatures(const IID& iid, VekIUnknownList** entries) = 0;
  virtual HRESULT GetPositiveEntryFeaturesFromGenFilters(Links& entries) = 0;
  virtual HRESULT GetPositiveEntryFeaturesFromGenFilters(const IID& iid, VekIUnknownList** entries) = 0;

  virtual HRESULT GetNbBrokenLinks(unsigned* count) = 0;
  virtual HRESULT GetPointedDocumentType(VekUnicodeString* type) = 0;
  virtual HRESULT ResetCache() = 0;
};
VEK_HANDLES(VekIDftGenViewLinks);

// The same for client applications that look into 3D objects before a view exists.
class VekIDrwGenServicesAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGenServicesAccess)
  virtual HRESULT AddLink(VekBaseUnknown* object) = 0;
  // A new box around all links.
  virtual HRESULT GetBoundingBox(VekDftGenContext* context, VekMathBox** box) = 0;
};
VEK_HANDLES(VekIDrwGenServicesAccess);

// The links that are to be loaded when a drawing is opened. Fails when there are none; otherwise the caller
// owns the access, the array, and one reference of each key.
class VekIDftExternalLinkForOpen : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftExternalLinkForOpen)
  virtual HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                                   unsigned char* mandatory) = 0;
};
VEK_HANDLES(VekIDftExternalLinkForOpen);

// What the links of a view lead to, as one context sees it. InitUse comes first and EndUse last; uses nest.
class VekIDftGenViewLinksAnalyzer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewLinksAnalyzer)
  virtual HRESULT InitUse(VekDftGenContext* context) = 0;
  virtual HRESULT EndUse(VekDftGenContext* context) = 0;
  virtual HRESULT GetCumulatedTS(VekDftGenContext* context, int& stamp, int& second) = 0;
  virtual HRESULT GetPrevisualisationRep(VekDftGenContext* context, Vek3DRep** rep, int& state) = 0;
  virtual HRESULT ReleasePrevisualisationRep(VekDftGenContext* context) = 0;
  // Boxes and transformations are new.
  virtual HRESULT GetBoundingBox(VekDftGenContext* context, VekMathBox** box) = 0;
  virtual HRESULT GetRelativeTransformation(VekDftGenContext* context, VekBaseUnknown* support,
                                            VekBaseUnknown* object,
                                            VekMathTransformation** transformation) = 0;
  virtual HRESULT GetObjectTransformation(VekDftGenContext* context, VekBaseUnknown* object,
                                          VekMathTransformation** transformation, int mode) = 0;
  virtual HRESULT Reserved9(VekDftGenContext*, void*, void*) { return E_FAIL; }
};
VEK_HANDLES(VekIDftGenViewLinksAnalyzer);
