// Generated items, their placements and what they come from.
#pragma once

#include "platform/features/feature.h"

class VekMathTransformation;
VEK_HANDLES(VekIDftLinkableObject);

// A placement kept in a drawing.
class VekIDftGenPersistentTransfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenPersistentTransfo)
  virtual void SetTransfo(const VekMathTransformation& transformation) = 0;
  // A new transformation, which the caller deletes; null when it cannot be read.
  virtual VekMathTransformation* GetTransfo() = 0;
  virtual HRESULT GetTransfo(VekMathTransformation* transformation) = 0;
};
VEK_HANDLES(VekIDftGenPersistentTransfo);

// The placement of one instance of a patterned 3D feature, which follows the pattern.
class VekIDftGen3DTransfoStable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGen3DTransfoStable)
  virtual HRESULT SetTransfoFeature(VekIDftLinkableObject* pattern) = 0;
  virtual HRESULT GetTransfoFeature(VekISpecObject** pattern) = 0;
  virtual HRESULT GetTransfoFeatureLink(VekIDftLinkableObject** link) = 0;
  virtual HRESULT SetInstanceName(const VekString& name) = 0;
  virtual HRESULT GetInstanceName(VekString* name) = 0;
  // The stored placement; computed once when nothing is stored.
  virtual HRESULT GetTransfo(VekMathTransformation* transformation) = 0;
  // As the pattern places the instance now; nothing is stored. E_UNEXPECTED when the pattern or the instance
  // is gone.
  virtual HRESULT ComputeTransfo(VekMathTransformation* transformation) = 0;
  virtual HRESULT StoreTransfo(const VekMathTransformation& transformation) = 0;
  virtual HRESULT GetOctetData(VekOctets* data) = 0;
};
VEK_HANDLES(VekIDftGen3DTransfoStable);
