// Technological results of a part: its holes and threads. Lengths, also thread depths and diameters, are in
// millimetres.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekMathAxis;
VEK_HANDLES(VekFace);
VEK_HANDLES(VekICkeParm);

// Answered by part documents.
class VekITerDocument : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekITerDocument)
  // Groups of technological results, each a list; both count from 0.
  virtual HRESULT GetResultGroups(VekIUnknownList** groups) = 0;
};
VEK_HANDLES(VekITerDocument);

// One technological result, answered by its feature. The context is "" or "UnfoldedView".
class VekITerTechResBase : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekITerTechResBase)
  // One lasting text, by which a link finds its result again.
  virtual HRESULT GetName(VekString& name) = 0;
  virtual HRESULT GetIdentifier(VekUnicodeString& identifier) = 0;
  virtual HRESULT GetFaces(VekListPtrVekFace& faces, const VekUnicodeString& context) = 0;
  // The origin, and as third direction the axis into the material.
  virtual HRESULT GetAxis(VekMathAxis& axis, const VekUnicodeString& context) = 0;
};
VEK_HANDLES(VekITerTechResBase);

// Results of one shape feature.
class VekITerTechRes : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekITerTechRes)
  // Names of the cells that were made from an element of the feature's sketch.
  virtual HRESULT GetBRepAccesses(VekBaseUnknown* sketchElement, VekListValVekBaseUnknown_var& accesses) = 0;
};
VEK_HANDLES(VekITerTechRes);
// Names of the faces that pads and pockets raised on an element of a sketch; none for anything else.
VekListValVekBaseUnknown_var VekListWalls(const VekBaseUnknown_var& sketchElement);

// Optional: a body of technological results.
class VekITerBody : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekITerBody)
  virtual HRESULT GetFirstObject(VekBaseUnknown** object) = 0;
  virtual HRESULT GetSecondObject(VekBaseUnknown** object) = 0;
  virtual HRESULT IsThread(int* isThread) = 0;
};
VEK_HANDLES(VekITerBody);

// Answered by holes.
class VekIPrtTechResHole : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtTechResHole)
};
VEK_HANDLES(VekIPrtTechResHole);

// Answered by threads and threaded holes.
class VekIPrtTechResThread : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtTechResThread)
  virtual HRESULT GetText(VekUnicodeString& text) = 0;  // "M10"
  virtual HRESULT GetDiameter(double& diameter) = 0;
  virtual HRESULT GetDepth(double& depth) = 0;
};
VEK_HANDLES(VekIPrtTechResThread);

class VekIPrtThreadStandard : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtThreadStandard)
  virtual int GetStandardIndicator() = 0;  // 0: no thread
  virtual HRESULT GetText(VekUnicodeString& text) = 0;
  // The diameter: the same object as the value of the constraint on it.
  virtual VekICkeParm_var GetParameter() = 0;
};
VEK_HANDLES(VekIPrtThreadStandard);

// Into the material, of unit length.
class VekINewHole : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekINewHole)
  virtual HRESULT GetDirection(double direction[3]) = 0;
};
VEK_HANDLES(VekINewHole);

class VekIPrtThread : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtThread)
  virtual HRESULT GetDirection(double direction[3]) = 0;
};
VEK_HANDLES(VekIPrtThread);

// ---- Faces that bear threads ----

struct VekThreadedFace {
  VekFace* face;
  bool inHole;           // else on a bolt
  double drawnDiameter;  // of the thin line: the bottom of the thread
  // Of cylinders only, else 0. The thread begins at the mouth of a hole, at the free end of a bolt.
  VekMathPoint start = {};
  VekMathDirection along = {};
  double length = 0, diameterOfFace = 0;
  double fromMouth = 0;  // of its hole to the start, where a cavity parts the wall
  bool endsBeforeFace = false;
};

// Answered by threads and threaded holes.
class VekIThreadedFaces : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIThreadedFaces)
  virtual std::vector<VekThreadedFace> ListThreadedFaces() = 0;
};
VEK_HANDLES(VekIThreadedFaces);
