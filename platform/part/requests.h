// What parts and bodies hand to a drawing.
//
// The context says which shape is meant: "" the part as it was modelled, "Unfolded" its flat pattern, which
// gives nothing without sheet metal, "MfDefault3DView" the same as "". Lists are appended to.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/part/naming.h"

class VekRep;
class VekVisPropertiesValues;
VEK_HANDLES(VekGeoFactory);

// Answered by parts.
class VekIPartRequest : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPartRequest)
  virtual HRESULT GetSolidBodies(const VekUnicodeString& context, VekListValVekBaseUnknown_var& bodies) = 0;
  // All bodies but those of shape design.
  virtual HRESULT GetBodies(const VekUnicodeString& context, VekListValVekBaseUnknown_var& bodies) = 0;
  virtual HRESULT GetHybridBodies(const VekUnicodeString& context, VekListValVekBaseUnknown_var& bodies) = 0;
  virtual HRESULT GetGeometricalSets(const VekUnicodeString& context, VekListValVekBaseUnknown_var& sets) = 0;
};
VEK_HANDLES(VekIPartRequest);

// Answered by bodies.
class VekIBodyRequest : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBodyRequest)
  // The result elements: the solid, surfaces, wires.
  virtual HRESULT GetResults(const VekUnicodeString& context, VekListValVekBaseUnknown_var& results) = 0;
};
VEK_HANDLES(VekIBodyRequest);

// The same lists as a drawing wants them, without what is excluded from generation.
class VekIGenPartRequest : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenPartRequest)
  virtual HRESULT GetSolidBodies(const VekUnicodeString& context, VekListValVekBaseUnknown_var& bodies) = 0;
  virtual HRESULT GetBodies(const VekUnicodeString& context, VekListValVekBaseUnknown_var& bodies) = 0;
  virtual HRESULT GetHybridBodies(const VekUnicodeString& context, VekListValVekBaseUnknown_var& bodies) = 0;
  virtual HRESULT GetGeometricalSets(const VekUnicodeString& context, VekListValVekBaseUnknown_var& sets) = 0;
  // Takes the excluded elements out of the list.
  virtual HRESULT RemoveExcluded(VekListValVekBaseUnknown_var& list) = 0;
};
VEK_HANDLES(VekIGenPartRequest);

class VekIGenBodyRequest : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenBodyRequest)
  virtual HRESULT GetBodies(const IID& type, const VekUnicodeString& context,
                            VekListValVekBaseUnknown_var& bodies) = 0;
  virtual HRESULT GetOtherBodies() = 0;
};
VEK_HANDLES(VekIGenBodyRequest);

// The boxes of the bodies that a part, a body or a feature shows, without their picture. None for other
// objects, and when a body has no faces.
std::vector<VekMathBox> VekListBodyBoxes(VekBaseUnknown* object);
// Before many of them are asked for their picture: its meshes are made on all cores.
void VekPreparePictures(const std::vector<VekBaseUnknown_var>& objects);

// Decides for one object of a part what is drawn of it.
class VekIMmiDftGenRequestOperator : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMmiDftGenRequestOperator)
  // 1: excluded.
  virtual HRESULT IsExcludedFromGeneration(const VekBaseUnknown_var& element, unsigned char& excluded) = 0;
  // The exact body of a result element.
  virtual HRESULT GetBodyOfElement(const VekBaseUnknown_var& element, VekBody_var& body) = 0;
  // What stands for a feature in a drawing; it answers VekI3DGeoVisu.
  virtual HRESULT GetObjectForGeneration(const VekBaseUnknown_var& element, VekBaseUnknown** object) = 0;
  // Changes the children of a part in place.
  virtual HRESULT AdjustPartChildren(VekListValVekBaseUnknown_var& children) = 0;
  // Appends elements of a feature that are requests.
  virtual HRESULT GetRequestElements(const VekBaseUnknown_var& feature,
                                     VekListValVekBaseUnknown_var& elements) = 0;
  // Called before the results of an object are asked for.
  virtual HRESULT PrepareResults(const VekBaseUnknown_var& object, const VekUnicodeString& context) = 0;
  virtual HRESULT IsGeometryRequestedByOwner(const VekBaseUnknown_var& owner, unsigned char& requested) = 0;
  // 1: kept; 0: kept unless its VekIMechanicalVisu says 1; anything else: dropped.
  virtual HRESULT ClassifyResultElement(const VekBaseUnknown_var& element, const VekUnicodeString& context,
                                        int& kind) = 0;
  // The bodies of a part container, and where their geometry lives. The identifier service may be null.
  virtual HRESULT GetContainerScopes(const VekBaseUnknown_var& container, const VekUnicodeString& context,
                                     VekBaseUnknown*, int& flag, VekListPtrVekBrpScope& scopes,
                                     VekIBrpIdentifierService** identifiers, VekGeoFactory** factory) = 0;
  // The representation of one body, made for the caller, who destroys it.
  virtual HRESULT GetLightRep(const VekBaseUnknown_var& object, VekRep** rep) = 0;
};
VEK_HANDLES(VekIMmiDftGenRequestOperator);

class VekIMmiDftGenRequestOperatorFactory {
 public:
  // For the object that the request extends.
  static HRESULT CreateVekIMmiDftGenRequestOperator(const VekBaseUnknown_var& request,
                                                    VekIMmiDftGenRequestOperator** requestOperator);
};

// Optional on features: what the extraction of welds made of them.
class VekIMmiBufferedResult : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMmiBufferedResult)
  virtual HRESULT GetBufferedResult(VekBaseUnknown** result) = 0;
};
VEK_HANDLES(VekIMmiBufferedResult);

// Optional on part documents: the graphic properties of a whole part at once.
class VekIMmiExportVisProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMmiExportVisProperties)
  virtual HRESULT Open() = 0;
  virtual HRESULT GetBodies(VekListPtrVekBody& bodies) = 0;
  // Properties of the body, and of those of its cells that have their own. The caller deletes both arrays.
  virtual HRESULT GetBodyProperties(VekBody* body, VekVisPropertiesValues& bodyValues, unsigned** cellTags,
                                    VekVisPropertiesValues** cells, int* count) = 0;
  virtual HRESULT Close() = 0;
};
VEK_HANDLES(VekIMmiExportVisProperties);
