// Lasting names of cells: from a face, edge or vertex to the feature that made it, and back after a rebuild.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekBody);
VEK_HANDLES(VekCell);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekISpecObject);
class VekDocument;

// The name of one or more cells of a body. It answers VekIVisProperties: the colour of its cells.
class VekIBRepAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBRepAccess)
  // Appends the cells that the name designates now, also those of one face that was split since. Nothing when
  // the geometry is gone.
  virtual HRESULT GetCells(VekListPtrVekCell& cells) = 0;
  virtual HRESULT GetEdges(VekListPtrVekEdge& edges) = 0;
  // The body as it is now; null when it is gone.
  virtual VekBody_var GetBody() = 0;
  // The feature that made the cells.
  virtual VekISpecObject_var GetFeature() = 0;
};
VEK_HANDLES(VekIBRepAccess);

// The name of a cell; null when it has none.
VekIBRepAccess_var VekBRepDecode(VekIContainer* featureContainer, VekCell* cell, VekBody* body, int = 0,
                                 int = 0);
// Null also when the cell is not in the body. Without container, the one that the body was made in.
VekIBRepAccess_var VekBRepDecodeCellInBody(VekCell* cell, VekBody* body,
                                           VekIContainer* featureContainer = nullptr);

// Optional: the features behind the feature of a name.
class VekIBRepFeatures : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIBRepFeatures)
  virtual HRESULT GetFeatures(VekListValVekISpecObject_var& features) = 0;
};
VEK_HANDLES(VekIBRepFeatures);

// Optional: the kind of a part document's geometry.
class VekIBRepModeCont : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBRepModeCont)
  virtual HRESULT GetPartKind(int* kind) = 0;  // 1: sheet metal, 2: other
};
VEK_HANDLES(VekIBRepModeCont);

class VekBRepModeServices {
 public:
  // Without reference; null when the document keeps no such mode.
  static VekIBRepModeCont* GetVekIBRepModeCont(VekDocument* document);
};

// One named body of a part container. It lives as long as the container.
class VekBrpScope {
 public:
  VekBrpScope(unsigned tag, VekISpecObject* tool) : tag_(tag), tool_(tool) {}
  unsigned GetTag() const { return tag_; }
  VekISpecObject* GetTool() const { return tool_; }

 private:
  unsigned tag_;
  VekISpecObject* tool_;  // the container holds it
};
using VekListPtrVekBrpScope = VekListPtr<VekBrpScope>;

class VekMfGNServices {
 public:
  // E_FAIL when the scope has no geometry.
  static HRESULT GetBody(VekBrpScope* scope, VekBody_var& body);
};

// Optional: identifiers of scopes; below 1 there is none.
class VekIBrpIdentifierService : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBrpIdentifierService)
  virtual int GetIdentifier(unsigned tag, int = 1) = 0;
  virtual int GetSecondIdentifier(unsigned tag) = 0;
};
VEK_HANDLES(VekIBrpIdentifierService);
