// Planes and placements kept as early objects.
#pragma once

#include "interfaces/early_objects.h"
#include "platform/drafting/generated_items.h"

class VekEarlyMathPlaneExt : public VekIEarlyMathPlane {
  VEK_COMPONENT(VekEarlyMathPlaneExt)
 public:
  void SetPlane(const VekMathPlane& plane) override;
  // Without an early object this is a default plane, so the caller cannot tell a failure from the
  // result.
  VekMathPlane GetPlane() override;
};

class VekEarlyTransfoExt : public VekIDftGenPersistentTransfo {
  VEK_COMPONENT(VekEarlyTransfoExt)
 public:
  void SetTransfo(const VekMathTransformation& transformation) override;
  // Makes a new transformation that the caller has to delete, or gives null without an early
  // object. The other overload copies into an object of the caller.
  VekMathTransformation* GetTransfo() override;
  HRESULT GetTransfo(VekMathTransformation* transformation) override;
};

class VekEarlyTransfoStableExt : public VekIDftGen3DTransfoStable {
  VEK_COMPONENT(VekEarlyTransfoStableExt)
 public:
  HRESULT SetTransfoFeature(VekIDftLinkableObject* pattern) override;
  HRESULT GetTransfoFeature(VekISpecObject** pattern) override;
  HRESULT GetTransfoFeatureLink(VekIDftLinkableObject** link) override;
  HRESULT SetInstanceName(const VekString& name) override;
  HRESULT GetInstanceName(VekString* name) override;
  // Gives the stored placement, whereas ComputeTransfo() gives the one that the pattern has now.
  // The two can differ until StoreTransfo() is called again.
  HRESULT GetTransfo(VekMathTransformation* transformation) override;
  HRESULT ComputeTransfo(VekMathTransformation* transformation) override;
  HRESULT StoreTransfo(const VekMathTransformation& transformation) override;
  HRESULT GetOctetData(VekOctets* data) override;
};

// Stores the placement anew whenever the features of the drawing are updated.
class VekEarlyTransfoStableBuildExt : public VekIBuild {
  VEK_COMPONENT(VekEarlyTransfoStableBuildExt)
 public:
  int Build() override;
};
