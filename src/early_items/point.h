// A generated point: stands in a view for a 3D vertex, or for a point of a 3D edge.
#pragma once

#include "early_items/isolation.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/links.h"
#include "platform/runtime/documents.h"

class VekEarlyGenPointExt : public VekIEarlyGenPoint, public VekIDftGenResetData {
  VEK_COMPONENT(VekEarlyGenPointExt)
 public:
  // Fields of its block. Real 1 and 2 are x and y.
  enum IntegerField { kProvenanceTag = 1, kBodyTag = 2, kClosedMark = 4 };

  HRESULT SetTemporaryProv(VekBaseUnknown* geometry) override;
  HRESULT GetTemporaryProv(VekBaseUnknown** geometry) override;
  HRESULT SetPersistentProv(VekBaseUnknown* geometry) override;
  HRESULT GetPersistentProv(VekBaseUnknown** geometry, unsigned char load) override;
  void SetCoordinates(double x, double y) override;
  void SetTransfo(const VekISpecObject_var& transformation, int compose) override;
  void GetCoordinates(double& x, double& y) override;
  VekMathTransformation* GetSectionData() override;
  HRESULT ResetTemporaryProv() override;
  HRESULT InitData() override;
  HRESULT GetRepInstance(VekIDftLinkableObject** instance) override;
  HRESULT ResetData() override;

 private:
  VekIEarlySpec_var Early() { return GetImpl(0); }
  // The cached provenance is that of a document that only shows its graphics.
  bool IsStale();

  VekIDftLinkableObject_var repInstance_;
  VekBaseUnknown_var persistent_, temporary_;
};

class VekEarlyGenPoint2DEquivalentGeometryExt : public VekI2DEquivalentGeometry,
                                                public VekIDrwGeometry,
                                                public VekIIsolate {
  VEK_COMPONENT(VekEarlyGenPoint2DEquivalentGeometryExt)
 public:
  HRESULT Get2DEquivalentGeometry(VekGeoFactory* factory, VekGeometry** geometry, int* created) override;
  HRESULT Add2DEquivalentGeometry(VekGeoFactory* factory, VekListPtrVekGeometry& geometry,
                                  int* created) override;
  VekListValVekBaseUnknown_var GetGeometries() override { return {}; }
  HRESULT GetIsolatedGeometry(VekBaseUnknown** element) override;
  HRESULT Isolate(VekListValVekBaseUnknown_var* created = nullptr) override;
};

// The name is saved with the point.
class VekEarlyGenPointAliasExt : public VekIAlias {
  VEK_COMPONENT(VekEarlyGenPointAliasExt)
 public:
  void SetAlias(const VekUnicodeString& alias) override;
  VekUnicodeString GetAlias() override;

 private:
  void RecordChange();
};

class VekEarlyGenPointIDMPoint2DExt : public IDMPoint2D {
  VEK_COMPONENT(VekEarlyGenPointIDMPoint2DExt)
 public:
  HRESULT GetPointCoordinates(double point[2]) override;
};
