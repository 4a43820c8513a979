// What view operators promise: news of their changes, and the fit of a 3D box.
#pragma once

#include "platform/runtime/components.h"

class VekMathBox;
class VekMathPoint;
VEK_HANDLES(VekISection);

// Tells whoever observes the view's operators that they changed.
class VekIDftGenViewOperatorsEvents : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenViewOperatorsEvents)
  virtual HRESULT NotifyOperatorsChanged() = 0;
};
VEK_HANDLES(VekIDftGenViewOperatorsEvents);

// Observers answer VekISectionProfileObserver.
class VekIGenSectionProfileObservable : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIGenSectionProfileObservable)
  virtual HRESULT AddObserver(VekBaseUnknown* observer) = 0;
  virtual HRESULT RemoveObserver(VekBaseUnknown* observer) = 0;
};
VEK_HANDLES(VekIGenSectionProfileObservable);

class VekIGenSectionProfileModification : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIGenSectionProfileModification)
  virtual void NotifyProfileModified(VekISection* section) = 0;
};
VEK_HANDLES(VekIGenSectionProfileModification);

class VekIDftInternalGenBox3D : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftInternalGenBox3D)
  // Fits the view's box around `box`, which it may enlarge: the corner, and the ends of the three edges that
  // start there.
  virtual HRESULT FitCuboidToBox(VekMathPoint& corner, VekMathPoint& alongI, VekMathPoint& alongJ,
                                 VekMathPoint& alongK, VekMathBox& box) = 0;
};
VEK_HANDLES(VekIDftInternalGenBox3D);
