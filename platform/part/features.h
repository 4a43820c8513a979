// A part as the rest of the system sees it: its container, its bodies, and the features that they are built
// from.
//
// A part document (kind "VekPart") holds one part container; its part feature (`MechanicalPart`) holds the
// bodies
// (`MechanicalTool`, `HybridBody`, `GSMTool`), which hold features and sketches. Lengths are in millimetres.
// Lists are appended to, in the order of the part's tree.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekMathPoint;
class VekMathTransformation;
using VekListPtrVekMathTransformation = VekListPtr<VekMathTransformation>;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekISpecObject);
class VekSoftwareConfiguration;

// ---- Container, part and bodies ----

class VekIPrtContainer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtContainer)
  // Its update stamp is the part's.
  virtual VekISpecObject_var GetPart() = 0;
  // Answers VekGeoFactory: the exact geometry of the part.
  virtual VekIContainer_var GetGeometricContainer() = 0;
};
VEK_HANDLES(VekIPrtContainer);

// Answered by the part feature.
class VekIPrtPart : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPrtPart)
};
VEK_HANDLES(VekIPrtPart);

// Answered by every body and every geometrical set.
class VekIBasicTool : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBasicTool)
};
VEK_HANDLES(VekIBasicTool);

// A solid body.
class VekIMechanicalTool : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMechanicalTool)
  // The last active shape feature, whose result is the body's; null when the body is empty.
  virtual VekISpecObject_var GetLastShape() = 0;
};
VEK_HANDLES(VekIMechanicalTool);

// A set of surfaces and wireframe.
class VekIGSMTool : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGSMTool)
};
VEK_HANDLES(VekIGSMTool);

class VekIGSMWorkingSupportSet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGSMWorkingSupportSet)
};
VEK_HANDLES(VekIGSMWorkingSupportSet);

// A 3D point, line or plane.
class VekI3DGeometricalElement : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI3DGeometricalElement)
};
VEK_HANDLES(VekI3DGeometricalElement);

// Marks a 3D spline.
class VekIGSMUseSpline : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGSMUseSpline)
};
VEK_HANDLES(VekIGSMUseSpline);

// What the user sees below a body; answered by every body.
class VekIUserViewComponents : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIUserViewComponents)
  // Those that answer the interface of this name.
  virtual HRESULT GetComponents(const VekUnicodeString& interfaceName,
                                VekListValVekBaseUnknown_var& components) = 0;
  virtual HRESULT GetComponents(VekListValVekBaseUnknown_var& components) = 0;
};
VEK_HANDLES(VekIUserViewComponents);

// ---- Features ----

class VekIMechanicalFeature : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMechanicalFeature)
  virtual VekISpecObject_var GetPart() = 0;
};
VEK_HANDLES(VekIMechanicalFeature);

// Answered by features and constraints that can be deactivated.
class VekIMechanicalProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMechanicalProperties)
  virtual int IsDeactivated() = 0;  // 1: deactivated, anything else: active
};
VEK_HANDLES(VekIMechanicalProperties);

// Optional on result elements.
class VekIMechanicalVisu : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMechanicalVisu)
  virtual int IsInactiveVisu() = 0;  // 1: not drawn
};
VEK_HANDLES(VekIMechanicalVisu);

class VekIShapeFeatureProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIShapeFeatureProperties)
  // What the shape is built from: its sketches.
  virtual HRESULT GetBaseFeatures(VekListValVekISpecObject_var& features) = 0;
};
VEK_HANDLES(VekIShapeFeatureProperties);

class VekIShapeFeatureBody : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIShapeFeatureBody)
  virtual HRESULT GetBodies(VekListValVekBody_var& bodies) = 0;
};
VEK_HANDLES(VekIShapeFeatureBody);

// A 3D feature whose result is a curve.
class VekIMfMonoDimResult : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMfMonoDimResult)
  virtual VekBody_var GetBody() = 0;
};
VEK_HANDLES(VekIMfMonoDimResult);

class VekIMf3DAxisSystem : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMf3DAxisSystem)
  virtual HRESULT GetOrigin(VekMathPoint& origin) = 0;
};
VEK_HANDLES(VekIMf3DAxisSystem);

// A feature repeated in instances.
class VekIPattern : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPattern)
  // One new transformation for each instance named, all instances when no name is given; the caller deletes
  // them. An instance that is gone gives none, and the answer is S_FALSE.
  virtual HRESULT GetInstanceTransformations(const VekListValVekUnicodeString& names,
                                             VekListPtrVekMathTransformation& transformations) = 0;
};
VEK_HANDLES(VekIPattern);

// A user-defined feature.
class VekIUdfFeature : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIUdfFeature)
  virtual HRESULT GetInputs(VekListValVekBaseUnknown_var& inputs) = 0;
};
VEK_HANDLES(VekIUdfFeature);

// References to a surface of a feature, as constraints and connectors hold them.
class VekIMfFsur : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMfFsur)
};
VEK_HANDLES(VekIMfFsur);

class VekIRSur : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIRSur)
};
VEK_HANDLES(VekIRSur);

// ---- Services ----

class VekMmrSetServices {
 public:
  // 1 for a set whose elements are computed in their order.
  static int IsAnOrderedSet(VekBaseUnknown* feature, int = 0);
  // 1 for a geometrical set, ordered or not.
  static int IsAGSOrAnOGS(VekBaseUnknown* feature, int = 0);
};

class VekMmrLevelManagerCommon {
 public:
  // Other than 0 when generic features answer through their body request.
  static int USE_VEKIBODYREQUEST_FOR_GF() { return 0; }
};

class VekMfProceduralServices {
 public:
  // The feature whose name and colour count for this one.
  static HRESULT GetMasterFeature(VekBaseUnknown* feature, VekISpecObject** master);
};

// Stamps of graphic properties; 0 when none are kept.
int VekMfPartGraphicTimeStamp(VekBaseUnknown* feature);
class VekMmrGraphicPersistentServices {
 public:
  static int GetGraphicTimeStamp(VekBaseUnknown* feature);
};

// The algorithm configuration that a feature of a part or drawing was computed with.
class VekMfAlgoConfigServices {
 public:
  static HRESULT CreateConfigurationData(VekBaseUnknown* feature);
  static HRESULT StoreConfiguration(VekBaseUnknown* feature, VekSoftwareConfiguration* configuration);
  // A configuration with a reference for the caller. `isNew` is 1 until one was stored.
  static HRESULT GetConfiguration(VekBaseUnknown* feature, VekSoftwareConfiguration** configuration,
                                  int* isNew);
};

// Component "VekMmuPartInfrastructureSettingCtrl".
class VekIMmiPartInfrastructureSettingAtt : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMmiPartInfrastructureSettingAtt)
  virtual HRESULT GetVolatileNoShowMode(int* value) = 0;
};
VEK_HANDLES(VekIMmiPartInfrastructureSettingAtt);
