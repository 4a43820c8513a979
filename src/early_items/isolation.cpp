#include "early_items/isolation.h"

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
  if (created) *created = factory != nullptr;
  VekGeometry* curve = item->GetGeom();
  if (!curve) return E_FAIL;
  if (!factory) return VekGeometry_var(curve).GiveTo(geometry);
  VekCloneManager copier(factory, 100);
  copier.Add(curve, nullptr);
  copier.Run();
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
    if (FAILED(source->IsGeomTypeDefined(geometry)) || FAILED(target->IsGeomTypeDefined(geometry)) ||
        FAILED(source->GetPropertiesAtt(values, VekPropertyAll, geometry, 0, 1)) ||
        FAILED(target->SetPropertiesAtt(values, VekPropertyAll, geometry, 0, 1)))
      continue;
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(to, geometry, VekPropertyAll, values);
  }
}

void RemoveFromView(VekBaseUnknown* item) {
  VekISpecObject_var feature = item, father = feature ? feature->GetFather() : VekISpecObject_var();
  if (!father) {
    if (LifeCycleObject_var life = item) life->remove(1);
    return;
  }
  VekIHlrViewLists_var view = father;
  if (view) view->SetNoUserEvent(1);
  father->Remove(item, 0);
  if (view) view->SetNoUserEvent(0);
}

void ReplaceInView(VekBaseUnknown* item) {
  const VekISpecObject_var feature = item, father = feature ? feature->GetFather() : VekISpecObject_var();
  if (father)
    father->Remove(item, 0);
  else
    RemoveFromView(item);
}

namespace {

// The curve as the edge runs. An inverted line is drawn the other way round: `temporary` holds the line made
// for it.
VekPCurve* OrientedCurve(const VekIDrawItem_var& item, VekPCurve_var& temporary) {
  VekPCurve* curve = item->GetGeom();
  auto* line = dynamic_cast<VekPLine*>(curve);
  if (!line || item->IsInverted() != S_OK) return curve;
  temporary = line->GetContainer()->CreatePLine(line->GetEnd(), line->GetStart(), line->GetSurface());
  return temporary;
}

}  // namespace

HRESULT VekEarlyGenItem2DEquivalentGeometryExt::IsolateInto(VekBaseUnknown_var& element) {
  VekIDrawItem_var item = GetImpl(0);
  if (!item) return E_UNEXPECTED;
  if (!VekDrwIsDrawn(item->GetShowMode())) return E_FAIL;
  VekIDrwEltInView_var inView = item;
  VekI2DWFFactory_var factory = inView ? inView->GetView() : VekIView_var();
  if (!factory || !item->GetGeom() || !IsNotCircularEllipse(item->GetGeom())) return E_UNEXPECTED;

  VekPCurve_var temporary;
  element = factory->CreateCurve(OrientedCurve(item, temporary));
  if (element) {
    CopyGraphicProperties(item, element, {VekGeomLines, VekGeomObject});
    ReplaceInView(item);
  }
  if (temporary) temporary->GetContainer()->Remove(temporary, 1);
  return element ? S_OK : E_UNEXPECTED;
}

HRESULT VekEarlyGenItem2DEquivalentGeometryExt::GetIsolatedGeometry(VekBaseUnknown** element) {
  if (!element) return E_INVALIDARG;
  VekBaseUnknown_var made;
  HRESULT rc = IsolateInto(made);
  return SUCCEEDED(rc) ? made.GiveTo(element) : rc;
}
HRESULT VekEarlyGenItem2DEquivalentGeometryExt::Isolate(VekListValVekBaseUnknown_var* created) {
  VekBaseUnknown_var made;
  HRESULT rc = IsolateInto(made);
  if (SUCCEEDED(rc) && created) created->Append(made);
  return rc;
}
