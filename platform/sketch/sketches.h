// Sketches, their factories, constraints and editing. A drawing view is a sketch too.
//
// The point (x, y) of a sketch with origin O and directions U, V lies at O + x·U + y·V. Elements come in the
// order of their creation.
#pragma once

#include "platform/sketch/curves.h"

class VekMathTransformation2D;
VEK_HANDLES(VekSurface);
VEK_HANDLES(VekPCurve);

class VekISketch : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISketch)
  virtual HRESULT GetAbsoluteAxis(double origin[3], double u[3], double v[3]) = 0;
  // The elements keep their 2D coordinates.
  virtual HRESULT SetAbsoluteAxis(const double origin[3], const double u[3], const double v[3]) = 0;
  // Appends the elements that answer the class: "VekI2DCurve", "VekI2DLine", "VekI2DCircle".
  virtual HRESULT GetComponents(const char* className, VekListValVekI2DWFGeometry_var& elements) = 0;
  // Surface of the view plane, or null.
  virtual VekSurface* GetSupportSurface() = 0;
  // Edition is a stored state: elements can be made in a closed sketch too.
  virtual int IsInEdition() = 0;
  virtual HRESULT OpenEdition(int = 0) = 0;
  // What is tied to imported geometry goes where that is seen now.
  virtual HRESULT Evaluate() = 0;
  // No fault on a closed sketch.
  virtual HRESULT CloseEdition(int = 0, int = 0) = 0;
  // Moves the curves with their points, each point once.
  virtual HRESULT Translate(const VekListValVekI2DWFGeometry_var& curves, double dx, double dy) = 0;
  virtual int GetStatus() = 0;  // 0: usable
  virtual int GetKind() = 0;    // 1 is refused as a 3D profile
};
VEK_HANDLES(VekISketch);

// Answered by the feature container of a drawing, by its sheets and views.
class VekISketchFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISketchFactory)
  virtual VekISketch_var CreateSketch(const double origin[3], const double u[3], const double v[3]) = 0;
};
VEK_HANDLES(VekISketchFactory);

enum VekSketchConstraintType {
  VekSketchDistance = 1,
  VekSketchParallelism = 5,
  VekSketchAngle = 6,
  VekSketchCoincidence = 7,
  VekSketchFixture = 11
};

class VekI2DConstraint : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DConstraint)
  virtual int GetType() = 0;  // VekSketchConstraintType
};
VEK_HANDLES(VekI2DConstraint);

// Makes the elements of a sketch or view. Answers null when nothing was made; never throws for odd values.
class VekI2DWFFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DWFFactory)
  virtual VekI2DLine_var CreateLine(const double start[2], const double end[2]) = 0;
  // The piece between two parameters, in units of the direction.
  virtual VekI2DLine_var CreateLine(const double point[2], const double direction[2], double from,
                                    double to) = 0;
  virtual VekI2DPoint_var CreatePoint(double x, double y) = 0;
  virtual VekI2DCircle_var CreateCircle(const double center[2], double radius) = 0;
  // Angles in radians, counter-clockwise; an end below the start means one turn more.
  virtual VekI2DCircle_var CreateCircle(const double center[2], double radius, double start, double end) = 0;
  virtual VekI2DCurve_var CreateEllipse(const double center[2], const double majorDirection[2],
                                        double majorRadius, double minorRadius, double start, double end) = 0;
  // A polyline through all points.
  virtual VekI2DCurve_var CreateCurve(int points, const double* xy, int closed) = 0;
  // Any curve of the view plane, as line or circle where it is one.
  virtual VekI2DCurve_var CreateCurve(VekPCurve* curve) = 0;
  // The second and third element may be null. They are stored, and serve to follow imported
  // geometry; nothing else is solved.
  virtual VekI2DConstraint_var CreateConstraint(VekBaseUnknown* first, VekBaseUnknown* second,
                                                VekBaseUnknown* third, int type, int = 0, int = 0) = 0;
  // An element at the place of the projected 3D axis or plane.
  virtual VekI2DWFGeometry_var CreateFromImportedGeometry(VekBaseUnknown* importedGeometry) = 0;
};
VEK_HANDLES(VekI2DWFFactory);

class VekI2DProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DProperties)
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT ResetProperties(VekBaseUnknown* = nullptr) = 0;
};
VEK_HANDLES(VekI2DProperties);

class VekIMove2D : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIMove2D)
  virtual HRESULT Move(const VekMathTransformation2D& transformation) = 0;
};
VEK_HANDLES(VekIMove2D);

// Instance of a sketch or 2D component in a view: columns (c0, c1) and (c2, c3), translation (x, y).
class VekI2DDitto : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DDitto)
  virtual HRESULT GetMatrix(double& c0, double& c1, double& c2, double& c3, double& x, double& y) = 0;
  virtual HRESULT SetMatrix(double c0, double c1, double c2, double c3, double x, double y) = 0;
  virtual VekBaseUnknown_var GetBaseObject() = 0;
};
VEK_HANDLES(VekI2DDitto);

class VekI2DConstraintAnalysis : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DConstraintAnalysis)
  // Constraints on exactly these curves, then those that tie them to others.
  virtual HRESULT Analyse(const VekListValVekI2DWFGeometry_var& curves, VekListValVekBaseUnknown_var& within,
                          VekListValVekBaseUnknown_var& across) = 0;
};
VEK_HANDLES(VekI2DConstraintAnalysis);

// Marks elements that may have constraints below them.
class VekISktConstraintParent : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISktConstraintParent)
};
VEK_HANDLES(VekISktConstraintParent);

class VekSketchingAssistantModel;
class VekSktConstraintManager;
class VekSktConstraint;

// Constraints that the sketching assistant would propose: none here, each refuses.
struct VekSktConstraintQueryToolbox {
  using Model = VekSketchingAssistantModel;
  using Manager = const VekSktConstraintManager;
  static HRESULT GetConstraintOnLine(IDMLine2D*, Model*, Manager*, VekSktConstraint*&) { return E_FAIL; }
  static HRESULT GetConstraintOnCircle(IDMCircle2D*, Model*, Manager*, VekSktConstraint*&) { return E_FAIL; }
  static HRESULT GetConstraintOnEllipse(IDMEllipse2D*, Model*, Manager*, VekSktConstraint*&) {
    return E_FAIL;
  }
  static HRESULT GetConstraintOnCurve(IDMCurve2D*, Model*, Manager*, VekSktConstraint*&) { return E_FAIL; }
  static HRESULT GetConstraintOnPoint(IDMPoint2D*, Model*, Manager*, VekSktConstraint*&) { return E_FAIL; }
};

class VekISketchElement : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISketchElement)
  // The sketch that holds the element, as the interface asked for.
  virtual HRESULT GetSketch(const IID& iid, void** out) = 0;
};
VEK_HANDLES(VekISketchElement);

// A sketch used as a profile; asked back for VekISketch.
class VekISktUseSketch : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISktUseSketch)
};
VEK_HANDLES(VekISktUseSketch);

// Edition of a view's sketch: the same state as that of VekISketch.
class VekISketchEditor : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISketchEditor)
  virtual int IsInEdition() = 0;
  virtual HRESULT OpenEdition(int = 0) = 0;
  virtual HRESULT CloseEdition(int = 0, int = 0) = 0;
  virtual HRESULT UpdateExternalReferences() = 0;  // does nothing
};
VEK_HANDLES(VekISketchEditor);

class VekISketchExternalReferences : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISketchExternalReferences)
  virtual HRESULT Isolate() = 0;  // does nothing
};
VEK_HANDLES(VekISketchExternalReferences);
