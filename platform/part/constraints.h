// Constraints of parts.
//
// Pads, pockets, holes, threads and fillets own one for each of their values: it reads that value and writes
// it, and the next update of the part follows. Those that designers add measure what stands there, as all do
// where later features cut off a whole end or side. A single side that was cut short has no length.
#pragma once

#include <optional>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekDimMath;
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekIDimCst);
VEK_HANDLES(VekISpecObject);

enum VekDimCstType : int {
  VekCstLength = 2,
  VekCstRadius = 6,
  VekCstAngle = 7,
  VekCstCylinder = 13,
  VekCstAssembly = 16
};

// A mask of integer attributes, and what it answers for diameters.
inline constexpr int VekCstRadiusOrDiameter = 0x4000, VekCstDiameter = 2;

// Modes, and the type of a value feature that holds the radius of a cylinder.
inline constexpr char VekCstVal_Mode_Measured[] = "Measured";
inline constexpr char VekCstVal_Mode_Driving[] = "Driving";
inline constexpr char CstMode_Undefined[] = "Undefined";
inline constexpr char VekCstVal_Type_CylinderRadius[] = "CylinderRadius";

// A feature too. It is the same constraint behind every handle.
class VekIDimCst : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDimCst)
  virtual int GetTypeCode() = 0;
  // Answers VekICkeParm and VekIParmAsStored, and VekIParmTolerance when it has a tolerance; null when what
  // it measures is gone. Only the value of a feature can be set.
  virtual VekBaseUnknown_var GetValueParameter() = 0;
  virtual HRESULT GetMode(VekUnicodeString& mode) = 0;
  // Of a cylinder: views along its axis are preferred to those from the side.
  virtual bool GetBooleanMode() = 0;
  // Of the mask VekCstRadiusOrDiameter: below VekCstDiameter the value is a radius. VekGetShownRoundness
  // tells what its dimension shows.
  virtual HRESULT GetIntegerAttribute(int mask, int& value) = 0;
  // Names of faces and edges, or sketch geometry; null where there is none.
  virtual HRESULT GetElements(VekIContainer* container, VekBaseUnknown_var& e1, VekBaseUnknown_var& e2,
                              VekBaseUnknown_var& e3) = 0;
  // Of constraints of a product.
  virtual HRESULT GetDimMath(VekDimMath& math) = 0;
};

// Answered by constraints on lengths and radii.
class VekICstInternal : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICstInternal)
  virtual VekISpecObject_var GetValueFeature() = 0;
};
VEK_HANDLES(VekICstInternal);

// Assembly constraints of a product: none answers it here.
class VekIBloc : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBloc)
  virtual HRESULT GetConstraints(VekListValVekBaseUnknown_var& constraints) = 0;
};
VEK_HANDLES(VekIBloc);

// Marks published content of a user's feature that stands for a dimension.
class VekIDimGraphicalAnnotation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDimGraphicalAnnotation)
};
VEK_HANDLES(VekIDimGraphicalAnnotation);

struct VekConstraintDefinition {
  VekDimCstType type = VekCstLength;
  // Names of faces and edges, or sketch geometry of the part. Without a second one, a length is that of the
  // first.
  VekBaseUnknown_var first = {}, second = {};
  bool isDiameter = false;  // of a cylinder; a radius is then shown as a diameter
  // The boolean mode, which leads the size of a cylinder to a view along its axis. That of a circle in a
  // sketch goes there in any case, as long as such a view shows the circle.
  bool alongAxis = false;
  // The lower deviation, then the upper one, in millimetres or degrees: {0, 0.021} for +0.021/0.
  std::optional<std::pair<double, double>> tolerance = {};
};
// A new constraint of the part, one of its features or a sketch. It measures the elements; nothing solves
// those of sketches, which count as driving all the same. Null when the definition has no element.
VekIDimCst_var VekCreateConstraint(VekISpecObject* owner, const VekConstraintDefinition& definition);
// Those that it owns; a pad or pocket has those of its profile, too.
VekListValVekISpecObject_var VekListConstraints(VekISpecObject* owner);
// How many equal places have a diameter or radius: the copies of a pattern, and the edges that a fillet
// rounds.
int VekCountPlaces(const VekIDimCst_var& constraint);
// Whether nothing was raised on a circle of a sketch: one through the middle of holes, say, which no view
// shows.
bool VekIsConstructionCircle(const VekBaseUnknown_var& element);
// Of any constraint: how much smaller and how much larger it may be, as in its definition.
HRESULT VekSetTolerance(VekIDimCst* constraint, double lower, double upper);
