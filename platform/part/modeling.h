// Making and changing parts.
//
// Values are attributes of the features ("Length", "Diameter", "Count1"): set one, update the part feature,
// and the bodies are rebuilt. The names of faces and edges outlast it.
#pragma once

#include "platform/math/basics.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"

class VekMathPlane;
VEK_HANDLES(VekDocument);
VEK_HANDLES(VekISketch);

// A screw thread as drawings name it. Lengths in millimetres; depth 0 threads the whole cylinder.
struct VekThreadData {
  VekUnicodeString text;  // "M10x1.25"; the name of a metric thread follows its diameter
  double diameter = 0;    // nominal
  double depth = 0;
};

// A row of equal steps in one direction; the original counts.
struct VekPatternRow {
  VekMathVector step;  // from one instance to the next
  int count = 1;
};

// Answered by part containers. New features go to the end of their body and are built by the next update of
// the part. A null handle says that an argument is missing or of the wrong kind.
class VekIPrtFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtFactory)
  // A body of solids.
  virtual VekISpecObject_var CreateBody(const VekUnicodeString& name = {}) = 0;
  // A set of surfaces and wireframe.
  virtual VekISpecObject_var CreateGeometricalSet(const VekUnicodeString& name = {}) = 0;
  // Adds the shape of a body from elsewhere: a solid to a body, surfaces or wires to a set.
  virtual VekISpecObject_var CreateImport(VekISpecObject* body, VekBody* source) = 0;
  // An axis system, along the axes of the part. "Origin"
  virtual VekISpecObject_var CreateAxisSystem(VekISpecObject* body, const VekMathPoint& origin) = 0;
  // An empty sketch, to be drawn in through its VekI2DWFFactory. With a plane face as support it stays in
  // that face when the face moves.
  virtual VekISketch_var CreateSketch(VekISpecObject* body, const VekMathPlane& plane,
                                      VekIBRepAccess* support = nullptr) = 0;
  // Adds the closed loops of a sketch, those within others as holes, extruded along its normal; a negative
  // length goes the other way. "Length"
  virtual VekISpecObject_var CreatePad(VekISketch* profile, double length) = 0;
  // Takes them away, against the normal. "Depth"
  virtual VekISpecObject_var CreatePocket(VekISketch* profile, double depth) = 0;
  // A round hole, drilled from where its axis enters the material next to the position, or would enter it but
  // for a narrower hole; depth 0 goes through everything. "Diameter", "Depth"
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
  // A part document with one empty body; hold it as long as you work with the part. Its specification
  // container answers VekIPrtContainer and VekIPrtFactory.
  static VekDocument_var CreatePart(const VekUnicodeString& name);
  // The first body of a part.
  static VekISpecObject_var GetMainBody(VekDocument* part);
  // The feature that was built to this body; null when no part holds it.
  static VekISpecObject_var FindFeatureOf(VekBody* body);
  // The name of the face or edge of a body that lies next to a point; null when the body was not built yet.
  static VekIBRepAccess_var PickFace(VekISpecObject* body, const VekMathPoint& point);
  static VekIBRepAccess_var PickEdge(VekISpecObject* body, const VekMathPoint& point);
  // In cubic millimetres; 0 for an empty body.
  static double GetVolume(VekISpecObject* body);
  // A deactivated feature stays in the tree but shapes nothing; a deactivated constraint is not shown.
  static HRESULT SetActive(VekISpecObject* feature, bool active);
};
