/*
 * Hands out the 2D curve of a generated edge, as it is or copied into another factory, and turns
 * the edge into a plain element of its view. Both ways to isolate run through IsolateInto, which
 * first makes the element and then takes the edge out. The functions that copy graphic properties
 * and remove items stand alone, since lines and points of meshes use them too. No state is kept
 * between calls.
 */
#include "early_items/isolation.h"

#include "early_items/plain_copies.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/geometry/operators.h"
#include "platform/visualisation/events.h"

VEK_EXTENSION(VekEarlyGenItem2DEquivalentGeometryExt, VekDataExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekEarlyGenItem2DEquivalentGeometryExt, VekI2DEquivalentGeometry)
VEK_ANSWERS(VekEarlyGenItem2DEquivalentGeometryExt, VekIDrwGeometry)
VEK_ANSWERS(VekEarlyGenItem2DEquivalentGeometryExt, VekIIsolate)

// ---- Copies ----

HRESULT VekEarlyGenItem2DEquivalentGeometryExt::Get2DEquivalentGeometry(VekGeoFactory* factory,
                                                                        VekGeometry** geometry,
                                                                        int* created) {
  VekIDrawItem_var item = GetImpl(0);
  if (!item || !geometry) return E_FAIL;
  // Tells the caller what it gets: 1 for a new copy in the factory, 0 for the edge's own curve.
  if (created) *created = factory != nullptr;
  VekGeometry* curve = item->GetGeom();
  if (!curve) return E_FAIL;
  // Without a factory the caller shares the curve with the edge, so a change to it is a change to
  // the edge.
  if (!factory) return VekGeometry_var(curve).GiveTo(geometry);
  VekCloneManager copier(factory, 100);
  copier.Add(curve, nullptr);
  copier.Run();
  // The copier may have made other objects along with the curve; this picks the one that stands
  // for it. Null means that the copy failed.
  VekGeometry* copy = copier.ReadImage(curve);
  return copy ? VekGeometry_var(copy).GiveTo(geometry) : E_FAIL;
}
HRESULT VekEarlyGenItem2DEquivalentGeometryExt::Add2DEquivalentGeometry(VekGeoFactory* factory,
                                                                        VekListPtrVekGeometry& geometry,
                                                                        int* created) {
  VekGeometry_var found;
  HRESULT rc = Get2DEquivalentGeometry(factory, found.Receive(), created);
  if (SUCCEEDED(rc)) geometry.Append(found);  // its container keeps it
  return rc;
}
VekListValVekBaseUnknown_var VekEarlyGenItem2DEquivalentGeometryExt::GetGeometries() {
  VekListValVekBaseUnknown_var geometries;
  VekIDrawItem_var item = GetImpl(0);
  if (VekPCurve* curve = item ? item->GetGeom() : nullptr) geometries.Append(curve);
  return geometries;
}

// ---- Isolation ----

int IsNotCircularEllipse(VekGeometry* geometry) {
  // Also true for null and for geometry that is no ellipse at all. Only an ellipse whose radii
  // differ by less than the tolerance gives false.
  auto* ellipse = dynamic_cast<VekPEllipse*>(geometry);
  return !ellipse ||
         std::abs(ellipse->GetMajorRadius() - ellipse->GetMinorRadius()) >= VekDibTolerances::GetTolerance(4);
}

void CopyGraphicProperties(VekBaseUnknown* from, VekBaseUnknown* to,
                           std::initializer_list<VekVisGeomType> geometries) {
  VekIVisProperties_var source = from, target = to;
  if (!source || !target) return;
  for (VekVisGeomType geometry : geometries) {
    VekVisPropertiesValues values;
    // A type that either side lacks, or that cannot be read or set, is skipped without stopping
    // the others.
    if (FAILED(source->IsGeomTypeDefined(geometry)) || FAILED(target->IsGeomTypeDefined(geometry)) ||
        FAILED(source->GetPropertiesAtt(values, VekPropertyAll, geometry, 0, 1)) ||
        FAILED(target->SetPropertiesAtt(values, VekPropertyAll, geometry, 0, 1)))
      continue;
    // Comes after the properties are set, and only for a type where that succeeded.
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(to, geometry, VekPropertyAll, values);
  }
}

void RemoveFromView(VekBaseUnknown* item) {
  VekISpecObject_var feature = item, father = feature ? feature->GetFather() : VekISpecObject_var();
  if (!father) {
    // Without a father nobody can take the item out, so it has to remove itself.
    if (LifeCycleObject_var life = item) life->remove(1);
    return;
  }
  // User events are off just for this removal. The two calls belong together: an exit between them
  // would leave the view silent.
  VekIHlrViewLists_var view = father;
  if (view) view->SetNoUserEvent(1);
  father->Remove(item, 0);
  if (view) view->SetNoUserEvent(0);
}

// Unlike RemoveFromView, leaves user events on while the father removes the item.
void ReplaceInView(VekBaseUnknown* item) {
  const VekISpecObject_var feature = item, father = feature ? feature->GetFather() : VekISpecObject_var();
  if (father)
    father->Remove(item, 0);
  else
    RemoveFromView(item);
}

HRESULT VekEarlyGenItem2DEquivalentGeometryExt::IsolateInto(VekBaseUnknown_var& element) {
  const VekIDrawItem_var item = GetImpl(0);
  if (!item) return E_UNEXPECTED;
  // An edge that is not drawn is refused before anything is created or removed.
  if (!VekDrwIsDrawn(item->GetShowMode())) return E_FAIL;
  const VekIDrwEltInView_var inView = item;
  element = CopyVisPropertiesForGenItem(item, inView ? inView->GetView() : VekIView_var());
  // Without a copy the edge stays in its view.
  if (!element) return E_UNEXPECTED;
  ReplaceInView(item);
  return S_OK;
}

HRESULT VekEarlyGenItem2DEquivalentGeometryExt::GetIsolatedGeometry(VekBaseUnknown** element) {
  if (!element) return E_INVALIDARG;
  VekBaseUnknown_var made;
  HRESULT rc = IsolateInto(made);
  // The caller's pointer is written only on success.
  return SUCCEEDED(rc) ? made.GiveTo(element) : rc;
}
HRESULT VekEarlyGenItem2DEquivalentGeometryExt::Isolate(VekListValVekBaseUnknown_var* created) {
  VekBaseUnknown_var made;
  HRESULT rc = IsolateInto(made);
  if (SUCCEEDED(rc) && created) created->Append(made);
  return rc;
}
