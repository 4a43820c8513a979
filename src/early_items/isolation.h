// Generated edges as plain 2D geometry: copies for others, and their change into standard elements of the
// view.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/curves.h"

class VekEarlyGenItem2DEquivalentGeometryExt : public VekI2DEquivalentGeometry,
                                               public VekIDrwGeometry,
                                               public VekIIsolate {
  VEK_COMPONENT(VekEarlyGenItem2DEquivalentGeometryExt)
 public:
  HRESULT Get2DEquivalentGeometry(VekGeoFactory* factory, VekGeometry** geometry, int* created) override;
  HRESULT Add2DEquivalentGeometry(VekGeoFactory* factory, VekListPtrVekGeometry& geometry,
                                  int* created) override;
  VekListValVekBaseUnknown_var GetGeometries() override;
  HRESULT GetIsolatedGeometry(VekBaseUnknown** element) override;
  HRESULT Isolate(VekListValVekBaseUnknown_var* created = nullptr) override;

 private:
  HRESULT IsolateInto(VekBaseUnknown_var& element);
};

// 0 for an ellipse whose radii are equal, 1 for any other geometry.
int IsNotCircularEllipse(VekGeometry* geometry);

// Gives an element the graphic properties of another one, and tells its display. Kinds of geometry that one
// of them lacks are left out.
void CopyGraphicProperties(VekBaseUnknown* from, VekBaseUnknown* to,
                           std::initializer_list<VekVisGeomType> geometries);
// Takes a generated item out of its view, without recording it as the user's deletion.
void RemoveFromView(VekBaseUnknown* item);
// For good: the next update would put it over what the user made of it.
void ReplaceInView(VekBaseUnknown* item);
