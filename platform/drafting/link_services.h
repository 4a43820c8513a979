// Links from the drawing to 3D objects: making, storing and resolving them.
#pragma once

#include "platform/math/transformations.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekDocument;
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekIDftBRepModeLink);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrawing);
VEK_HANDLES(VekILinkableObject);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPLMNavRepOccurrence);
VEK_HANDLES(VekIPLOInfo);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIPrdRepInstance);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekISpecAttrAccess);
VEK_HANDLES(VekISpecAttrKey);
VEK_HANDLES(VekOmbObjectInContext);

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
  // A link that stands for single bodies of a part. None is ever made: the part itself is asked.
  static HRESULT GetBRepModeLinkableOnPrtContFromDocument(VekDocument* document, const IID& iid, void** link);
  static HRESULT GetPLOInfoFromOmbObjInCtx(VekOmbObjectInContext* object, VekIPLOInfo** info);
  // Whether the object lives in the product structure; all do.
  static bool IsaR2xEntity(VekBaseUnknown* object) { return true; }
};

class VekDftRepManagementToolbox {
 public:
  // What a representation holds: an object that answers VekILinkableObject and VekIContainerOfDocument, and
  // whose document holds the geometry. The flag tells that it had to be loaded, which is never so.
  static HRESULT GetRepresentationReferenceData(VekIPrdRepInstance* representation, VekBaseUnknown** data,
                                                int* loaded = nullptr);
  static HRESULT GetRepresentationReferenceData2(VekIPLMNavRepOccurrence* representation,
                                                 VekBaseUnknown** data);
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
