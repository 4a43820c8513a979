// Products, their instances and representations.
//
// A product is met in three roles: as a reference, as an instance (a reference placed in another one) and as
// an occurrence (a chain of instances below a root). Representations have the same three roles.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekMathTransformation;
VEK_HANDLES(VekIValue);

// Marks a product in any role.
class VekIProduct : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIProduct)
};
VEK_HANDLES(VekIProduct);

// A product or representation in any role.
class VekIPrdObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrdObject)
  virtual bool IsReference() = 0;
  // Of a reference: itself.
  virtual HRESULT GetReference(const IID& iid, void** reference) = 0;
  // Of an instance the reference that holds it, of an occurrence the occurrence above. Fails for a root.
  virtual HRESULT GetFatherProduct(const IID& iid, void** father) = 0;
  // Of an occurrence the root of its chain, of an instance the reference that holds it, of a reference
  // itself.
  virtual HRESULT GetRootProduct(const IID& iid, void** root) = 0;
  // True for an occurrence below a root.
  virtual bool IsInContext() = 0;
};
VEK_HANDLES(VekIPrdObject);

// Answered by product instances.
class VekIPrdInstance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrdInstance)
};
VEK_HANDLES(VekIPrdInstance);

// Answered by representation instances.
class VekIPrdRepInstance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrdRepInstance)
};
VEK_HANDLES(VekIPrdRepInstance);

// The placement of an instance or occurrence: from its coordinates into those of its father (instance) or of
// its root (occurrence), in millimetres.
class VekIMovable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMovable)
  virtual HRESULT GetPosition(VekMathTransformation& position) = 0;
  // Seen from another placed object. Without one, as GetPosition.
  virtual HRESULT GetRelativePosition(VekMathTransformation& position, VekBaseUnknown* reference, int = 0,
                                      int = 1) = 0;
};
VEK_HANDLES(VekIMovable);

// Answered by product references.
class VekIPLMProducts : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMProducts)
  // Appends the product instances below that answer the interface, in order. Representations are none.
  virtual HRESULT ListChildren(const IID& iid, VekListValVekBaseUnknown_var& children) = 0;
};
VEK_HANDLES(VekIPLMProducts);

// The content of a product, kept in a document of its own.
class VekIPsiRepresentationReference : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPsiRepresentationReference)
  virtual HRESULT GetType(VekUnicodeString& type) = 0;  // "VekPart", "model", "VekDrawing" …
  // Whether a view may show it.
  virtual bool Is3DRepresentation() = 0;
  virtual bool IsVolatile() = 0;
};
VEK_HANDLES(VekIPsiRepresentationReference);

// The same object, asked for its type only.
class PLMIRepReference : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(PLMIRepReference)
  virtual HRESULT GetType(VekUnicodeString& type) = 0;
};
VEK_HANDLES(PLMIRepReference);

// PLM attributes of a reference or instance: "V_nature", "Name" …
class VekIPsiPLMProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPsiPLMProperties)
  // Fails when the attribute has no value.
  virtual HRESULT GetValue(const VekUnicodeString& name, VekIValue** value) = 0;
};
VEK_HANDLES(VekIPsiPLMProperties);

// Answered by references and instances.
class VekIPLMNavEntity : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMNavEntity)
  // Appends the values of an attribute ("V_usage"); none when it has no value.
  virtual HRESULT GetAttributeValues(const VekUnicodeString& name, VekListValVekUnicodeString& values) = 0;
};
VEK_HANDLES(VekIPLMNavEntity);
