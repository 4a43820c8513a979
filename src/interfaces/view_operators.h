// What view operators promise: news of their changes, the fit of a 3D box, and what marks ask of break lines.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekMathBox;
class VekMathPoint;
class VekMathPoint2D;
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

// On the break lines of a broken view.
class VekIDftInternalBreakLines : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftInternalBreakLines)
  // Whether all that the break cuts ends in an S of its own, which takes the place of the lines.
  virtual HRESULT SetShowFlag(bool endsInS) = 0;
  virtual HRESULT GetShowFlag(unsigned char* endsInS) = 0;
};
VEK_HANDLES(VekIDftInternalBreakLines);

// On pasted break lines, whose curves stay behind in the view that they come from.
class VekIDftCopiedBreakLines : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftCopiedBreakLines)
  // Start and end of the first line, then of the second, as the source had them; none when nothing was
  // pasted.
  virtual const VekListVal<VekMathPoint2D>& GetPoints() = 0;
};
VEK_HANDLES(VekIDftCopiedBreakLines);
