/*
 * Keeps a generated point's position, name, placement and origin in 3D, and turns the point into
 * 2D geometry or a plain copy. What must last sits in numbered fields of the early object; handles
 * to 3D are held beside it. The temporary provenance lives in memory alone, while the persistent
 * one is saved as a tag and looked up again in the linked document when no usable handle is at
 * hand. Both are also entered in tables of the owning view, so a change has to update the point
 * and the tables together.
 */
#include "early_items/point.h"

#include "early_items/early_types.h"
#include "early_items/plain_copies.h"
#include "items/item_adapter.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/math/transformations.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/events.h"

VEK_EXTENSION(VekEarlyGenPointExt, VekDataExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekEarlyGenPointExt, VekIEarlyGenPoint)
VEK_ANSWERS(VekEarlyGenPointExt, VekIDftGenResetData)
VEK_EXTENSION(VekEarlyGenPoint2DEquivalentGeometryExt, VekCodeExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekEarlyGenPoint2DEquivalentGeometryExt, VekI2DEquivalentGeometry)
VEK_ANSWERS(VekEarlyGenPoint2DEquivalentGeometryExt, VekIDrwGeometry)
VEK_ANSWERS(VekEarlyGenPoint2DEquivalentGeometryExt, VekIIsolate)
VEK_EXTENSION(VekEarlyGenPointAliasExt, VekDataExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekEarlyGenPointAliasExt, VekIAlias)
VEK_EXTENSION(VekEarlyGenPointIDMPoint2DExt, VekDirectExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekEarlyGenPointIDMPoint2DExt, IDMPoint2D)

// More fields of the point's block.
namespace {
// Numbers count separately for each kind of field: 1 is the placement among objects, the alias
// among texts, the provenance tag among integers and x among reals.
constexpr int kPlacement = 1, kRepInstance = 2;  // objects
constexpr int kAlias = 1;                        // text
}  // namespace

// ---- Data ----

HRESULT VekEarlyGenPointExt::InitData() {
  // The block holds the fields that the other methods reach by number, so it has to be attached
  // before they are used.
  if (!Early()) return E_FAIL;
  Early()->AttachBlock(VekEarlyDataVekEarlyGenPointData2::Create(), "DrwGenPointData", 1, 0, 1);
  return S_OK;
}
void VekEarlyGenPointExt::SetCoordinates(double x, double y) {
  VekIEarlySpec_var early = Early();
  if (!early) return;
  // Stays in scope until both coordinates are written, so that they belong to one modification.
  EarlyModification modification(early);
  early->SetDouble(x, 1);
  early->SetDouble(y, 2);
}
void VekEarlyGenPointExt::GetCoordinates(double& x, double& y) {
  VekIEarlySpec_var early = Early();
  // Without an early object x and y keep what the caller put in, which is why callers set them to
  // 0 first.
  if (!early) return;
  x = early->GetDouble(1);
  y = early->GetDouble(2);
}

// The link is followed once and its answer kept until ResetData. A failed attempt leaves the
// handle empty, so the next call tries again.
HRESULT VekEarlyGenPointExt::GetRepInstance(VekIDftLinkableObject** instance) {
  if (!instance) return E_INVALIDARG;
  if (!Early()) return E_UNEXPECTED;
  if (!repInstance_)
    if (VekIDftGenExternalLink_var link = Early()->GetObject(kRepInstance))
      link->GetProductLink(repInstance_.Receive());
  return repInstance_ ? repInstance_.GiveTo(instance) : E_FAIL;
}

// Drops just what can be read again from the saved link and tag. The temporary provenance stays,
// since it has no saved form to come back from.
HRESULT VekEarlyGenPointExt::ResetData() {
  repInstance_ = nullptr;
  persistent_ = nullptr;
  return S_OK;
}

// ---- Provenance ----

HRESULT VekEarlyGenPointExt::SetTemporaryProv(VekBaseUnknown* geometry) {
  if (!geometry) return E_INVALIDARG;
  if (temporary_ == geometry) return S_OK;
  VekIDrawItem_var item = GetImpl(0);
  VekIDftGenHlrViewInternal_var tables = Early() ? Early()->GetOwner() : VekISpecObject_var();
  // The old entry leaves the tables before the point takes the new geometry, and the new entry
  // follows after. Without this the item would stay listed under geometry it no longer comes from.
  if (tables) tables->RemoveTemporaryGeomProvenanceAssoc(item);
  temporary_ = geometry;
  if (tables) tables->StoreTemporaryGeomProvenanceAssoc(VekGeometry_var(geometry), item);
  return S_OK;
}
HRESULT VekEarlyGenPointExt::GetTemporaryProv(VekBaseUnknown** geometry) {
  // The output must be empty on entry, or a reference already held there would be overwritten and
  // lost.
  if (!geometry || *geometry) return E_INVALIDARG;
  return temporary_ ? temporary_.GiveTo(geometry) : E_FAIL;
}
// Clears the point's handle only. The entries in the view's tables have to be removed by the
// caller, as VekDftGenPointItem::ResetTempoProv does beforehand.
HRESULT VekEarlyGenPointExt::ResetTemporaryProv() {
  temporary_ = nullptr;
  return S_OK;
}

HRESULT VekEarlyGenPointExt::SetPersistentProv(VekBaseUnknown* object) {
  if (!object) return E_INVALIDARG;
  if (persistent_ == object) return S_OK;
  VekIEarlySpec_var early = Early();
  VekGeometry_var geometry = object;
  // All conditions are checked before the first change, so a refused object leaves tag, handle and
  // tables as they were.
  if (!early || !geometry || !VekIGenericNamed_var(object)) return E_FAIL;
  EarlyModification modification(early);
  VekIDrawItem_var item = GetImpl(0);
  VekIDftGenHlrViewInternal_var tables = early->GetOwner();
  if (tables) tables->RemovePersistentGeomProvenanceAssoc(item);
  // The tag is what survives saving; GetPersistentProv finds the geometry again by it.
  early->SetInteger(static_cast<int>(geometry->GetPersistentTag()), kProvenanceTag);
  persistent_ = object;
  if (tables) tables->StorePersistentGeomProvenanceAssoc(geometry, item);
  return S_OK;
}

bool VekEarlyGenPointExt::IsStale() {
  VekIDftLinkableObject_var instance;
  // With no instance there is no document to judge by, and the cached geometry goes on being used.
  if (FAILED(GetRepInstance(instance.Receive()))) return false;
  VekDocument* document = VekDftRepManagementToolbox::GetDocument(instance->GetRepOccurrence());
  return document && (document->IsAKindOf("hpt") || document->IsAKindOf("duz"));
}

// A cached handle that is not stale is returned at once. Otherwise the way leads from the instance
// to its document, from there to the geometry factory, and then to the object with the saved tag.
// The load argument goes to the step that finds the document.
HRESULT VekEarlyGenPointExt::GetPersistentProv(VekBaseUnknown** geometry, unsigned char load) {
  if (!geometry || *geometry) return E_INVALIDARG;
  if (!Early()) return E_FAIL;
  if (persistent_ && !IsStale()) return persistent_.GiveTo(geometry);
  persistent_ = nullptr;
  VekIDftLinkableObject_var instance;
  GetRepInstance(instance.Receive());
  VekGeoFactory_var factory =
      GetFactoryOf(VekDftGenViewLinksToolBox::GetPointedDocInCaseOfProduct(instance, load));
  int tag = Early()->GetInteger(kProvenanceTag);
  // A tag of 0 or less means that no provenance was saved, so no search is made.
  VekGeometry_var found = factory && tag > 0 ? factory->FindObject(tag, 1) : VekGeometry_var();
  // Only a vertex or an edge can be the origin of a point; other geometry under the tag counts as
  // not found and is not cached.
  if (!VekVertex_var(found) && !VekEdge_var(found)) return E_FAIL;
  persistent_ = found;
  return persistent_.GiveTo(geometry);
}

// ---- Placement ----

VekMathTransformation* VekEarlyGenPointExt::GetSectionData() {
  // The caller owns the returned matrix; SetTransfo below holds it in a unique_ptr for that
  // reason.
  VekIDftGenPersistentTransfo_var placement = Early() ? Early()->GetObject(kPlacement) : VekISpecObject_var();
  return placement ? placement->GetTransfo() : nullptr;
}

void VekEarlyGenPointExt::SetTransfo(const VekISpecObject_var& transformation, int compose) {
  VekIEarlySpec_var early = Early();
  if (!early || !transformation) return;
  EarlyModification modification(early);
  // Without compose, or with no placement yet, the new one is stored as it is.
  std::unique_ptr<VekMathTransformation> present(compose ? GetSectionData() : nullptr);
  if (!present) return early->SetObject(transformation, kPlacement, 0, 0);
  VekIDftGenPersistentTransfo_var added = transformation;
  std::unique_ptr<VekMathTransformation> further(added ? added->GetTransfo() : nullptr);
  VekIHlrView_var view = early->GetOwner();
  if (!further || !view) return;
  // The added transformation acts first, the present one after it. If the present one shifts x by
  // 10 and the added one is a half turn about z, a point at x = 1 goes to -1 and then to 9.
  VekMathTransformation both = *present * *further;
  // The product is a bare matrix, so the view has to make an object of it that the field can refer
  // to.
  early->SetObject(view->AddTransfo(both), kPlacement, 0, 0);
}

// ---- 2D geometry ----

static VekMathPoint2D PositionOf(VekBaseUnknown* object) {
  double x = 0, y = 0;
  if (VekIEarlyGenPoint_var point = object) point->GetCoordinates(x, y);
  return {x, y};
}

static VekSurface* SurfaceOf(VekIDrawItem* item) {
  const VekGeometry_var drawn = item ? item->GetGeometry() : VekGeometry_var();
  if (auto* curve = dynamic_cast<VekPCurve*>(drawn.Get())) return curve->GetSurface();
  auto* point = dynamic_cast<VekPointOnSurface*>(drawn.Get());
  return point ? point->GetSurface() : nullptr;
}

// The surface that the point was drawn on, as a rule. One that was not drawn yet goes to the other items of
// its view, or onto the view's plane in the factory.
static VekSurface* FindSupport(const VekISpecObject_var& point, VekGeoFactory* factory) {
  if (VekSurface* surface = SurfaceOf(VekIDrawItem_var(point))) return surface;
  VekISpecObject_var father = point ? point->GetFather() : VekISpecObject_var();
  if (VekIHlrView_var view = father)
    for (const VekIDrawItem_var& item : view->GetDrawItemList())
      if (VekSurface* surface = SurfaceOf(item)) return surface;
  // The view's father carries the projection plane. If it is missing too, there is no support and
  // the callers fail.
  VekIGenerSpec_var parameters = father ? father->GetFather() : VekISpecObject_var();
  return parameters ? factory->CreatePlane(parameters->GetProjectionPlane()) : nullptr;
}

HRESULT VekEarlyGenPoint2DEquivalentGeometryExt::Get2DEquivalentGeometry(VekGeoFactory* factory,
                                                                         VekGeometry** geometry,
                                                                         int* created) {
  if (!factory || !geometry) return E_FAIL;
  VekSurface* support = FindSupport(GetImpl(0), factory);
  if (!support) return E_FAIL;
  // The point is made in the container of its surface, which need not be the factory passed in;
  // that one serves only to create a plane. Each successful call makes a new point, hence created
  // is 1.
  VekGeometry_var point = support->GetContainer()->CreatePointOnSurface(support, PositionOf(GetImpl(0)));
  if (created) *created = 1;
  return point.GiveTo(geometry);
}
HRESULT VekEarlyGenPoint2DEquivalentGeometryExt::Add2DEquivalentGeometry(VekGeoFactory* factory,
                                                                         VekListPtrVekGeometry& geometry,
                                                                         int* created) {
  VekGeometry_var point;
  HRESULT rc = Get2DEquivalentGeometry(factory, point.Receive(), created);
  if (SUCCEEDED(rc)) geometry.Append(point);  // its container keeps it
  return rc;
}

HRESULT VekEarlyGenPoint2DEquivalentGeometryExt::Isolate(VekListValVekBaseUnknown_var* created) {
  const VekBaseUnknown_var self = GetImpl(0);  // it is still needed while it is taken out
  const VekIDrwEltInView_var inView = self;
  const VekISpecObject_var point =
      CopyVisPropertiesForGenPoint(self, inView ? inView->GetView() : VekIView_var());
  if (!point) return E_UNEXPECTED;
  // The original goes only once its copy exists, so a failed copy leaves the view unchanged.
  ReplaceInView(self);
  if (created) created->Append(point);
  return S_OK;
}
HRESULT VekEarlyGenPoint2DEquivalentGeometryExt::GetIsolatedGeometry(VekBaseUnknown** element) {
  VekListValVekBaseUnknown_var made;
  Isolate(&made);
  // The result of Isolate shows in the list: it stays empty on failure. These lists count from 1,
  // so made[1] is the first element.
  return made.Size() == 1 ? made[1].GiveTo(element) : E_UNEXPECTED;
}

HRESULT VekEarlyGenPointIDMPoint2DExt::GetPointCoordinates(double point[2]) {
  if (!point || !VekIEarlySpec_var(GetImpl(0))) return E_FAIL;
  if (VekIEarlyGenPoint_var data = GetImpl(0)) data->GetCoordinates(point[0], point[1]);
  return S_OK;
}

// ---- Name ----

void VekEarlyGenPointAliasExt::SetAlias(const VekUnicodeString& alias) {
  if (VekIEarlySpec_var early = GetImpl(0)) early->SetString(alias, kAlias);
  RecordChange();
}
// The next update makes the point anew.
void VekEarlyGenPointAliasExt::RecordChange() {
  constexpr int kName = 2;
  const VekISpecObject_var point = GetImpl(0);
  const VekIHlrView_var view = point ? point->GetFather() : VekISpecObject_var();
  VekIDftGen2DTo3DStabilizerTable_var table;
  const VekIDftGenGeom_var geometry = point;
  // The change is noted only where the view keeps such a table; elsewhere the new name is just
  // saved.
  if (view && geometry &&
      SUCCEEDED(view->Get3DMgt(VekIDftGen2DTo3DStabilizerTable::ClassId(), table.ReceiveAny())) && table)
    table->AddInstanceMgt(geometry, kName);
}
VekUnicodeString VekEarlyGenPointAliasExt::GetAlias() {
  const VekIEarlySpec_var early = GetImpl(0);
  if (!early) return {};
  // A saved name wins; a point without that field shows the text from the message catalogue.
  if (early->HasField(VekStringAttribute, kAlias)) return early->GetString(kAlias);
  return VekMsgCatalog::BuildMessage("VekEarlyGenPoint", "VekEarlyGenPoint.Alias");
}
