// Connectors: what ties an element of a view, or a profile, to a cell of a 3D body and finds it again after a
// change.
#pragma once

#include "platform/math/transformations.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekBody);
VEK_HANDLES(VekCell);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekIBRepAccess);
VEK_HANDLES(VekISpecAttrAccess);
VEK_HANDLES(VekISpecAttrKey);
VEK_HANDLES(VekISpecObject);

// Where a connector belongs: the view, and the 3D object that holds the cell (a link, a linkable object or a
// feature).
class CntrFactCtx {
 public:
  CntrFactCtx(VekBaseUnknown* view, VekBaseUnknown* object) : view_(view), object_(object) {}
  // The attribute that receives the connector.
  void SetOwner(VekISpecAttrAccess* access, VekISpecAttrKey* key, int = 0);
  // The section that the geometry of the view was cut by.
  void SetSectionData(VekISpecObject* section, int = 0);

  const VekBaseUnknown_var& GetView() const { return view_; }
  const VekBaseUnknown_var& GetObject() const { return object_; }
  const VekBaseUnknown_var& GetOwner() const { return owner_; }
  const VekBaseUnknown_var& GetOwnerKey() const { return ownerKey_; }
  const VekBaseUnknown_var& GetSectionData() const { return sectionData_; }

 private:
  VekBaseUnknown_var view_, object_, owner_, ownerKey_, sectionData_;
};

// The cell, a face or an edge, in its body.
class CntrFactTopoSpec {
 public:
  CntrFactTopoSpec(VekCell* cell, VekBody* body);
  VekCell_var GetCell() const;
  VekBody_var GetBody() const;

 private:
  VekBaseUnknown_var cell_, body_;
};
// Of the older model generation.
class CntrFactTopoSpecK1 : public CntrFactTopoSpec {
 public:
  CntrFactTopoSpecK1(VekCell* cell, VekBody* body, const VekRawCollint* indexes = nullptr)
      : CntrFactTopoSpec(cell, body) {}
};
class CntrFactTopoSpecK2 : public CntrFactTopoSpec {
 public:
  CntrFactTopoSpecK2(VekCell* cell, VekBody* body, int = 0) : CntrFactTopoSpec(cell, body) {}
};

class VekDbiDrwConnectorFact {
 public:
  // Makes the connector and stores it in the context's owner attribute.
  static HRESULT CreateDrwConnector(CntrFactCtx& context, CntrFactTopoSpecK1& cell);
  static HRESULT CreateDrwConnector(CntrFactCtx& context, CntrFactTopoSpecK2& cell);
};

class VekCntrTopoUtilities {
 public:
  // A lasting name of the cell: it finds the cell again after the part changed, and lists the cells of the
  // same logical face.
  static HRESULT CreateBRepAccess(VekCell* cell, VekBody* body, VekBaseUnknown* view, int flag,
                                  VekIBRepAccess** access);
  // The cells that a connector designates now; none when they are gone.
  static HRESULT GetTopology(VekBaseUnknown* connector, VekListPtrVekCell& cells, int = 0);
  static HRESULT GetCellsFromConnector(VekBaseUnknown* connector, VekListPtrVekCell& cells);
  // With a reference.
  static HRESULT GetBodyFromConnector(VekBaseUnknown* connector, VekBody** body);
  // Faces of a feature, of its lasting name, or of a connector.
  static HRESULT GetFacesFromElem(VekBaseUnknown* element, int, VekListPtrVekFace& faces);
  // Whether the cell is of the older model generation: none is.
  static bool IsK1ZulObject(VekCell* cell) { return false; }
};
