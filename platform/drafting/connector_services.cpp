/*
 * Makes the features that tie a drawing element to a cell of a 3D body, and later leads from them,
 * or from a bare name or link, back to cells, bodies and faces. Making stores a lasting name of
 * the cell and a link to the object that holds it, then hands the connector to the owner's
 * attribute. No cell is kept: readers resolve the stored links on each call. The utilities at the
 * end first reduce what they are given to a name, and only the search for faces goes on to the
 * object or feature when there is none.
 */
#include "platform/drafting/connector_services.h"

#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"
#include "platform/runtime/object_services.h"

namespace {
// The declared type, the instantiation in MakeConnector and the extension further down all go by
// this string, so they have to change together.
constexpr char kConnectorType[] = "DrwConnector";
constexpr char kCell[] = "Cell";      // the lasting name of the cell, as its product shows it
constexpr char kObject[] = "Object";  // what holds the cell, when the cell has no name
constexpr char kSection[] = "SectionData";
}  // namespace

VEK_FEATURE_TYPES(connectors, {.name = kConnectorType,
                               .attributes = {{.name = kCell, .kind = VekExternalAttribute},
                                              {.name = kObject, .kind = VekExternalAttribute},
                                              {.name = kSection, .kind = VekFeatureAttribute}}})

// ---- Making ----

void CntrFactCtx::SetOwner(VekISpecAttrAccess* access, VekISpecAttrKey* key, int) {
  owner_ = access;
  ownerKey_ = key;
}
void CntrFactCtx::SetSectionData(VekISpecObject* section, int) {
  sectionData_ = section;
}

CntrFactTopoSpec::CntrFactTopoSpec(VekCell* cell, VekBody* body) : cell_(cell), body_(body) {}
VekCell_var CntrFactTopoSpec::GetCell() const {
  return cell_;
}
VekBody_var CntrFactTopoSpec::GetBody() const {
  return body_;
}

// For the two attributes of the external kind. The section is a feature attribute and is set
// through VekFields instead.
static void TieTo(const VekISpecObject_var& feature, const char* attribute, VekBaseUnknown* link) {
  VekISpecAttrAccess_var access = feature;
  VekDfsLinksToolbox::SetExternalObject(link, access, access->GetAttrKey(attribute));
}

// SetOwner has to come first: the new feature is created in the container of the owner, and
// without owner or key nothing is made. A cell that cannot be named is no failure, as the
// connector can still stand for its object.
static HRESULT MakeConnector(CntrFactCtx& context, const CntrFactTopoSpec& specification) {
  VekISpecAttrAccess_var owner = context.GetOwner();
  VekISpecAttrKey_var key = context.GetOwnerKey();
  VekISpecObject_var ownerFeature = owner, connector;
  if (!owner || !key || !ownerFeature) return E_INVALIDARG;
  HRESULT rc = VekOsmSUHandler(kConnectorType).Instanciate(connector, ownerFeature->GetFeatContainer());
  if (FAILED(rc)) return rc;

  // The context may hold something linkable already; for a plain feature a link is built. If that
  // yields nothing either, kObject stays unset.
  VekIDftLinkableObject_var object = context.GetObject();
  if (!object) VekDfsLinksToolbox::BuildDftLink(context.GetObject(), object.Receive());
  VekIBRepAccess_var name = VekBRepDecodeCellInBody(specification.GetCell(), specification.GetBody());
  // Without a name kCell stays unset. GetType then answers 4 instead of 0, and GetLinkedElement
  // falls back to the object.
  if (name) {
    VekIDftLinkableObject_var inContext;
    // The link joins the name to the object that holds the cell. Where none can be built, the bare
    // name is tied, which still finds the cell.
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(name), object, inContext.Receive());
    TieTo(connector, kCell, inContext ? VekBaseUnknown_var(inContext) : VekBaseUnknown_var(name));
  }
  if (object) TieTo(connector, kObject, object);
  VekFields(connector).SetLink(kSection, context.GetSectionData());
  // Comes last, so that the owner receives a connector whose links are already set.
  return owner->SetSpecObject(key, connector);
}
// Both generations take the same path, since only the cell and the body of the specification are
// used.
HRESULT VekDbiDrwConnectorFact::CreateDrwConnector(CntrFactCtx& context, CntrFactTopoSpecK1& cell) {
  return MakeConnector(context, cell);
}
HRESULT VekDbiDrwConnectorFact::CreateDrwConnector(CntrFactCtx& context, CntrFactTopoSpecK2& cell) {
  return MakeConnector(context, cell);
}

// ---- The feature ----

class VekEDrwConnector : public VekIDrwConnector,
                         public VekIConnector,
                         public VekIDrwConnectorFeatureAccess,
                         public VekIDbiSynchronizableObject,
                         public VekIBuild {
  VEK_COMPONENT(VekEDrwConnector)
 public:
  // It looks its cell up whenever it is asked: all there is to keep is that it was brought up to date.
  int Build() override {
    // The section is written back with its own value, so the content of the connector stays as it
    // was.
    const VekFields fields(GetImpl(0));
    fields.SetLink(kSection, fields.GetFeature(kSection));
    return 0;
  }
  // A name can stand for several cells, for instance after a face was split; the first is taken,
  // and lists count from 1. Callers that need them all use GetTopology.
  HRESULT GetCell(VekCell_var& cell) override {
    VekListPtrVekCell cells;
    if (VekIBRepAccess_var name = GetName()) name->GetCells(cells);
    if (!cells.Size()) return E_FAIL;
    cell = cells[1];
    return S_OK;
  }
  // Each call makes a new object that is not kept here, so the caller has to delete it. Null means
  // that there is no link or that it gave no transformation.
  VekMathTransformation* GetTransformation() override {
    VekIDftLinkableObject_var link = GetLinkedElement();
    VekMathTransformation transformation;
    return link && SUCCEEDED(link->GetTransformation(transformation))
               ? new VekMathTransformation(transformation)
               : nullptr;
  }
  // The cell goes before the object, as it is the more precise of the two. The result is null when
  // neither is set.
  VekIDftLinkableObject_var GetLinkedElement() override {
    VekIDftLinkableObject_var link = Read(kCell);
    return link ? link : Read(kObject);
  }
  HRESULT GetElement(const IID& iid, void** element) override {
    VekIDftLinkableObject_var link = GetLinkedElement();
    return link ? link->GetLinkedObject(1, iid, element) : E_FAIL;
  }
  int GetType() override { return VekFields(GetImpl(0)).IsSet(kCell) ? 0 : 4; }
  // With a name this is the feature that made the cell; otherwise it is whatever the object link
  // leads to, which may be a whole part or body.
  VekISpecObject_var GetFeature() override {
    if (VekIBRepAccess_var name = GetName()) return name->GetFeature();
    VekIDftLinkableObject_var object = Read(kObject);
    return object ? object->GetLinkedObject(1) : VekBaseUnknown_var();
  }
  // Keys are appended for attributes that hold a value, the cell before the object, so a connector
  // without a named cell yields at most one.
  HRESULT GetKeys(VekListValVekISpecAttrKey& keys) override {
    VekISpecAttrAccess_var access = GetImpl(0);
    for (const char* name : {kCell, kObject})
      if (VekISpecAttrKey_var key = access->GetAttrKey(name); access->HasValue(key)) keys.Append(key);
    return S_OK;
  }

 private:
  // An attribute without a value gives a null link, which the callers test instead of an error
  // code.
  VekIDftLinkableObject_var Read(const char* attribute) {
    VekISpecAttrAccess_var access = GetImpl(0);
    VekISpecAttrKey_var key = access->GetAttrKey(attribute);
    VekIDftLinkableObject_var link;
    if (access->HasValue(key))
      VekDfsLinksToolbox::GetExternalObject(access, key, 0, 0, 0, nullptr, link.Receive());
    return link;
  }
  VekIBRepAccess_var GetName() {
    VekIDftLinkableObject_var link = Read(kCell);
    return link ? link->GetLinkedObject(1) : VekBaseUnknown_var();
  }
};
VEK_EXTENSION(VekEDrwConnector, VekCodeExtension, kConnectorType)
VEK_ANSWERS(VekEDrwConnector, VekIDrwConnector)
VEK_ANSWERS(VekEDrwConnector, VekIConnector)
VEK_ANSWERS(VekEDrwConnector, VekIDrwConnectorFeatureAccess)
VEK_ANSWERS(VekEDrwConnector, VekIDbiSynchronizableObject)
VEK_ANSWERS(VekEDrwConnector, VekIBuild)

// ---- Cells of connectors and names ----

static VekIBRepAccess_var NameBehind(VekBaseUnknown* element) {
  // A name is taken as it is, a connector is asked for its element, and a link for the object
  // behind it. The result of GetElement is not looked at, because a failure shows as a name that
  // stayed null.
  if (VekIBRepAccess_var name = element) return name;
  VekIBRepAccess_var name;
  if (VekIDrwConnector_var connector = element)
    connector->GetElement(VekIBRepAccess::ClassId(), reinterpret_cast<void**>(name.Receive()));
  else if (VekIDftLinkableObject_var link = element)
    name = link->GetLinkedObject(1);
  return name;
}

// The view and the flag have no influence on the name. On failure the output is not written.
HRESULT VekCntrTopoUtilities::CreateBRepAccess(VekCell* cell, VekBody* body, VekBaseUnknown*, int,
                                               VekIBRepAccess** access) {
  VekIBRepAccess_var name = VekBRepDecodeCellInBody(cell, body);
  return name ? name.GiveTo(access) : E_FAIL;
}

// Passes on the result of GetCells without counting, so callers should look at the size of the
// list too.
HRESULT VekCntrTopoUtilities::GetTopology(VekBaseUnknown* connector, VekListPtrVekCell& cells, int) {
  VekIBRepAccess_var name = NameBehind(connector);
  return name ? name->GetCells(cells) : E_FAIL;
}
HRESULT VekCntrTopoUtilities::GetCellsFromConnector(VekBaseUnknown* connector, VekListPtrVekCell& cells) {
  return GetTopology(connector, cells);
}

HRESULT VekCntrTopoUtilities::GetBodyFromConnector(VekBaseUnknown* connector, VekBody** body) {
  VekIBRepAccess_var name = NameBehind(connector);
  VekBody_var found = name ? name->GetBody() : VekBody_var();
  return found ? found.GiveTo(body) : E_FAIL;
}

// Of a feature those that bear its name, as its body has them in the end.
static void AppendFacesOfFeature(const VekISpecObject_var& feature, VekListPtrVekFace& faces) {
  // Climbs to the body feature that holds this one. If the loop runs out of fathers, tool is null
  // and the feature itself is asked for its bodies below.
  VekISpecObject_var tool = feature;
  while (tool && !VekIMechanicalTool_var(tool)) tool = tool->GetFather();
  // Sketches and what they consist of make no faces: to ask each face would take long.
  if (tool && feature != tool && feature->GetFather() != tool) return;
  // The last shape carries the result of all features of the body, so faces that later features
  // trimmed or removed are seen as they ended up.
  const VekIMechanicalTool_var holder = tool;
  const VekIShapeFeatureBody_var last = holder ? holder->GetLastShape() : feature;
  VekListValVekBody_var bodies;
  if (!last || FAILED(last->GetBodies(bodies))) return;
  for (const VekBody_var& body : bodies) {
    VekListPtrVekFace all;
    body->GetCells(2, all);
    for (VekFace* face : all) {
      // When the body feature itself is asked for, every face counts, and the costly naming is
      // left out.
      const VekIBRepAccess_var name =
          feature == tool ? VekIBRepAccess_var() : VekBRepDecodeCellInBody(face, body, nullptr);
      if (feature == tool || (name && name->GetFeature() == feature)) faces.Append(face);
    }
  }
}

// Success is judged by the size of the whole list, so it should be empty on entry. A name that
// leads to edges alone fails, since cells that are not faces are dropped.
HRESULT VekCntrTopoUtilities::GetFacesFromElem(VekBaseUnknown* element, int, VekListPtrVekFace& faces) {
  if (VekIBRepAccess_var name = NameBehind(element)) {
    VekListPtrVekCell cells;
    name->GetCells(cells);
    for (VekCell* cell : cells)
      if (auto* face = dynamic_cast<VekFace*>(cell)) faces.Append(face);
    return faces.Size() ? S_OK : E_FAIL;
  }
  const VekIDftLinkableObject_var link = element;
  // A link is replaced by what it leads to; anything else stands for itself and is then tried as a
  // face, a body and a feature in turn.
  const VekBaseUnknown_var object = link ? link->GetLinkedObject(1) : VekBaseUnknown_var(element);
  if (const VekFace_var face = object)
    faces.Append(face);
  else if (const VekBody_var body = object)
    body->GetCells(2, faces);
  else if (const VekISpecObject_var feature = object)
    AppendFacesOfFeature(feature, faces);
  return faces.Size() ? S_OK : E_FAIL;
}
