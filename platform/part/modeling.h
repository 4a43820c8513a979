// Making and changing parts.
//
// Values are attributes of the features ("Length", "Diameter", "Count1"): set one, update the part feature,
// and the bodies are rebuilt. The names of faces and edges outlast it.
#pragma once

#include "platform/part/features.h"

class VekDocument;
class VekMathDirection;
class VekMathPlane;
class VekMathPoint;
VEK_HANDLES(VekIBRepAccess);
VEK_HANDLES(VekISketch);

// A screw thread as drawings name it. Lengths in millimetres; depth 0 threads the whole cylinder.
struct VekThreadData {
  VekUnicodeString text;  // "M10"
  double diameter = 0;    // nominal
  double depth = 0;
};

// A row of equal steps in one direction; the original counts.
struct VekPatternRow {
  double step[3] = {0, 0, 0};  // from one instance to the next
  int count = 1;
};

// Answered by part containers. New features go to the end of their body and are built by the next update of
// the part. A null handle says that an argument is missing or of the wrong kind.
class VekIPrtFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtFactory)
  // A body of solids.
  virtual VekISpecObject_var CreateBody(const VekUnicodeString& name = {}) = 0;
  virtual VekISketch_var CreateSketch(VekISpecObject* body, const VekMathPlane& plane) = 0;
  // Adds the profile, extruded along the normal of its sketch; a negative length goes the other way. "Length"
  virtual VekISpecObject_var CreatePad(VekISketch* profile, double length) = 0;
  // Takes the profile away, against the normal of its sketch. "Depth"
  virtual VekISpecObject_var CreatePocket(VekISketch* profile, double depth) = 0;
  // A round hole; depth 0 goes through everything. "Diameter", "Depth"
  virtual VekISpecObject_var CreateHole(VekISpecObject* body, const VekMathPoint& position,
                                        const VekMathDirection& intoMaterial, double diameter, double depth,
                                        const VekThreadData* thread = nullptr) = 0;
  // A thread on a cylindrical face, which keeps its shape. "ThreadDiameter", "ThreadDepth"
  virtual VekISpecObject_var CreateThread(VekIBRepAccess* cylinder, const VekThreadData& thread) = 0;
  // Rounds edges. "Radius"
  virtual VekISpecObject_var CreateFillet(const VekListValVekIBRepAccess_var& edges, double radius) = 0;
  // Repeats a pad, pocket or hole in one or two directions. "Count1", "Count2"
  virtual VekISpecObject_var CreatePattern(VekISpecObject* feature, const VekPatternRow& first,
                                           const VekPatternRow& second = {}) = 0;
};
VEK_HANDLES(VekIPrtFactory);

class VekPartServices {
 public:
  // A part document with one empty body. It lives as long as a handle on one of its objects.
  static VekIPrtContainer_var CreatePart(const VekUnicodeString& name);
  // A deactivated feature stays in the tree but shapes nothing.
  static HRESULT SetActive(VekISpecObject* feature, bool active);
};
