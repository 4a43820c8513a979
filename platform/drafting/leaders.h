// Lines that lead from an annotation to what it is about.
#pragma once

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// Point 0 lies at the text, the last one at the tip.
class VekIDrwLeader : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwLeader)
  virtual HRESULT GetPoint(int index, double& x, double& y) = 0;
  virtual HRESULT SetPoint(int index, double x, double y) = 0;
  virtual HRESULT GetPoints(VekListVal<VekMathPoint2D>& points) = 0;
  virtual HRESULT SetHeadType(int type) = 0;
  // 0 also when the last update of the view did not find the edge any more.
  virtual int IsAnchored() = 0;
  // The tip belongs to the element from now on. On a generated edge, which has to be one of the same view, it
  // goes to the nearest place, and text and leader go with that edge through every update.
  virtual HRESULT AttachToSingleCurve(VekBaseUnknown* element) = 0;
  virtual HRESULT AttachTo(VekBaseUnknown* element) = 0;
  virtual void CompleteLink() = 0;
  virtual void CompleteLayout() = 0;
  // Whether the tip belongs to an element, even if that is out of sight.
  virtual bool HasElement() = 0;
};
VEK_HANDLES(VekIDrwLeader);

// Leaders count from 1.
class VekIDftElementWithLeader : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftElementWithLeader)
  virtual int GetLeaderCount() = 0;
  virtual VekIDrwLeader_var GetLeader(int index) = 0;
};
VEK_HANDLES(VekIDftElementWithLeader);
class VekIDrwEltWithLeader : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwEltWithLeader)
  virtual int GetLeaderCount() = 0;
  virtual VekIDrwLeader_var GetLeader(int index) = 0;
  // The points as x, y, x, y …, from the text to the tip. One alone is the tip: the leader starts at the
  // text.
  virtual HRESULT CreateLeader(int pointCount, const double* points, int headType,
                               VekIDrwLeader** leader) = 0;
  virtual HRESULT RemoveLeader(int index) = 0;
};
VEK_HANDLES(VekIDrwEltWithLeader);
