// Links from the drawing to 3D objects: making, storing and resolving them.
#pragma once

#include "platform/drafting/links.h"
#include "platform/drafting/updates.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekPLMOccurrenceWrapper;
VEK_HANDLES(VekIDrawing);
VEK_HANDLES(VekIPLOInfo);

// How far a link could be followed. Callers preset kOther.
struct VekDfsLinkStatus {
  enum { kComponentMissing = 2, kTargetMissing = 3, kHarmless = 4, kOther = 5 };
};

class VekDfsLinksToolbox {
 public:
  // A link to an element (null: to the whole product or representation) in its product. What is null stays
  // out of the link; with nothing to link to, the call fails.
  static HRESULT BuildDftLink(VekILinkableObject* element, VekIProduct* product,
                              VekIPrdRepInstance* representation, VekIDftLinkableObject** link);
  static HRESULT BuildDftLink(VekIPrdObject* root, const VekListValVekIPrdObject_var& path,
                              VekIPrdRepInstance* representation, VekIDftLinkableObject** link);
  // To an object in context, an occurrence, what was picked in 3D, or any linkable object.
  static HRESULT BuildDftLink(VekBaseUnknown* object, VekIDftLinkableObject** link);
  static HRESULT BuildDftLink(const VekPLMOccurrenceWrapper& occurrence, VekIDftLinkableObject** link);

  static HRESULT BuildDftLinkOcc(VekILinkableObject* element, VekIProduct* product,
                                 VekIPLMNavRepOccurrence* representation, VekIDftLinkableObject** link);
  static HRESULT BuildDftLinkOcc(VekILinkableObject* element, VekIPrdObject* root,
                                 const VekListValVekIPrdObject_var& path,
                                 VekIPLMNavRepOccurrence* representation, VekIDftLinkableObject** link);
  static HRESULT BuildDftLinkOcc(VekIPLMNavOccurrence* occurrence, VekIDftLinkableObject** link);
  // To an element in the context of another link.
  static HRESULT BuildDftLinkOcc(VekILinkableObject* element, VekIDftLinkableObject* context,
                                 VekIDftLinkableObject** link);

  // Links in attributes. Position 0 is the single value when read; it replaces a single value and appends to
  // a list when written. 1 to n are the entries of a list. The last argument is not read.
  static HRESULT SetExternalObject(VekBaseUnknown* link, VekISpecAttrAccess* access, VekISpecAttrKey* key,
                                   int position = 0, VekBaseUnknown* updateContract = nullptr);
  // Flavour 0 may load the target, 2 and 3 take it as it stands. Fails only when the target is gone, never
  // because it is not loaded; the status then tells why.
  static HRESULT GetExternalObject(VekISpecAttrAccess* access, VekISpecAttrKey* key, int position,
                                   int flavour, int flag, int* status, VekIDftLinkableObject** link);

  // From the coordinates of the linked element to the 3D space of the view.
  static HRESULT GetRelativeTransfo(VekIDftLinkableObject* link, VekBaseUnknown* view,
                                    VekMathTransformation& transformation);
  static HRESULT FromPOFIToOccurrence(VekIPLMNavOccurrence* root, const VekListValVekIPrdObject_var& path,
                                      VekBaseUnknown** occurrence);
  // The body with that identifier in a container, or null. Without reference.
  static VekILinkableObject* GetLinkableFromContainerAndId(VekBaseUnknown* container, int identifier);
  // Stands for the geometry of a part of which nothing else is loaded, as its document says. E_FAIL when all
  // of it is: the part itself is asked then.
  static HRESULT GetBRepModeLinkableOnPrtContFromDocument(VekDocument* document, const IID& iid, void** link);
  static HRESULT GetPLOInfoFromOmbObjInCtx(VekOmbObjectInContext* object, VekIPLOInfo** info);
  // Whether the object lives in the product structure; all do.
  static bool IsaR2xEntity(VekBaseUnknown* object) { return true; }
};

// The link itself: an element, and where it is seen. It answers names as its object does.
class VekDftLinkableObject : public VekIDftLinkableObject,
                             public VekILinkInContext,
                             public VekIAlias,
                             public VekINavigateObject {
  VEK_COMPONENT(VekDftLinkableObject)
 public:
  // To what was picked in 3D.
  explicit VekDftLinkableObject(VekIPLOInfo* picked);
  // The place is an occurrence, an instance or a reference, of a product or a representation. Either may be
  // null.
  VekDftLinkableObject(VekBaseUnknown* element, VekBaseUnknown* place);

  HRESULT GetTransfoMatrix(VekMathTransformation& transformation) {
    return GetTransformation(transformation);
  }

  VekBaseUnknown_var GetLinkedObject(int load) override;
  HRESULT GetLinkedObject(int load, const IID& iid, void** object) override;
  int GetType() override;
  VekIProduct_var GetProduct(int load) override;
  VekIPrdObject_var GetRootProduct() override;
  HRESULT GetPathOfInstances(VekListValVekIPrdObject_var& path) override;
  HRESULT GetComponentsOfPath(VekListPtrVekIPLMComponent& components) override;
  HRESULT Compare(VekIDftLinkableObject* other) override;
  VekBaseUnknown_var GetTarget() override;
  VekIPrdRepInstance_var GetRepInstance(int load) override;
  VekIPLMNavRepOccurrence_var GetRepOccurrence(int load) override;
  VekIPLMNavRepOccurrence_var GetRepOccurrence(const VekBaseUnknown_var& rootOccurrence) override;
  VekIPLMNavOccurrence_var GetProductOccurrence(const VekBaseUnknown_var& rootOccurrence) override;
  VekOmbObjectInContext* GetObjectInContext() override;
  HRESULT GetObjectInContext(const IID& iid, void** object) override;
  HRESULT GetTransformation(VekMathTransformation& transformation) override;
  VekIPLMNavOccurrence_var GetOccurrence(int load) override;
  VekBaseUnknown_var GetReference() override;
  VekIPLMComponent* GetPLMComponent() override;
  VekIDftPublicGenRequest_var GetPublicRequest() override;
  bool IsValid() override;
  bool IsRootPositioned() override { return false; }

  VekBaseUnknown_var GetElement() override;
  VekBaseUnknown_var GetContext() override;
  void SetAlias(const VekUnicodeString& alias) override;
  VekUnicodeString GetAlias() override;
  VekListValVekUnicodeString* GetIdentificators() override;
  VekListValVekBaseUnknown_var* GetChildren() override;

 private:
  void Locate();
  VekBaseUnknown_var Occurrence();  // of the representation, else of the product

  VekBaseUnknown_var element_, place_;
  VekBaseUnknown_var root_, representation_;  // the root's reference; an instance
  VekListValVekIPrdObject_var path_;          // of product instances
  VekOmbObjectInContext_var inContext_;
};

// Names one body of a part, or the whole.
class VekDftBRepModeLinkImpl : public VekIDftBRepModeLink, public VekILinkableObject {
  VEK_COMPONENT(VekDftBRepModeLinkImpl)
 public:
  explicit VekDftBRepModeLinkImpl(VekILinkableObject* object, int identifier = 0)
      : object_(object), identifier_(identifier) {}
  HRESULT GetPointedElement(VekILinkableObject** element) override { return object_.GiveTo(element); }
  HRESULT GetTarget(VekBaseUnknown** target) override { return VekBaseUnknown_var(object_).GiveTo(target); }
  int GetIdentifier() override { return identifier_; }
  VekDocument* GetDocument() override { return object_ ? object_->GetDocument() : nullptr; }
  VekIContainer* GetContainer() override { return object_ ? object_->GetContainer() : nullptr; }

 private:
  VekILinkableObject_var object_;
  int identifier_;
};

class VekDftRepManagementToolbox {
 public:
  // What a representation holds: an object that answers VekILinkableObject and VekIContainerOfDocument, and
  // whose document holds the geometry. The flag tells that it had to be loaded, which is never so.
  static HRESULT GetRepresentationReferenceData(VekIPrdRepInstance* representation, VekBaseUnknown** data,
                                                int* loaded = nullptr);
  static HRESULT GetRepresentationReferenceData2(VekIPLMNavRepOccurrence* representation,
                                                 VekBaseUnknown** data);
  // Its document, without reference; null while the file is missing.
  static VekDocument* GetDocument(VekIPLMNavRepOccurrence* representation);
  // What the place shows may come back, with all that the user changed of it.
  static bool IsFileMissing(VekIDftLinkableObject* place);
};

class VekDftDrawingPLMServices {
 public:
  // The component that the drawing is stored in.
  static HRESULT GetDrawingRepresentation(VekIDrawing* drawing, VekIPLMComponent** representation);
};

class VekDfsLinksServicesDbg {
 public:
  // Names from the root down to the object, for traces.
  static VekUnicodeString PathAsProdInstanceName(VekBaseUnknown* object);
};

// No product has an extension for drawings: stamps count 0 for it, and everything is cut.
class VekDftPLMExtensionServices : public VekIDftPLMExtensionServices {
  VEK_COMPONENT(VekDftPLMExtensionServices)
 public:
  VekBaseUnknown_var GetDraftingExtension(const VekBaseUnknown_var& reference) override { return nullptr; }
  HRESULT GetStates(const VekBaseUnknown_var& extension, int& first, int& second) override { return E_FAIL; }
};
