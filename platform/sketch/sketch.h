// Sketches. A view is one too.
#pragma once

#include "platform/features/feature.h"
#include "platform/sketch/sketches.h"

// All elements of a view, whatever made them: geometry, dress-up, annotations.
inline constexpr char kViewElements[] = "Elements";
inline constexpr char kSketchAxis[] = "SketchAxis";  // origin, then both directions

class VekESketch : public VekISketch,
                   public VekI2DWFFactory,
                   public VekISketchEditor,
                   public VekISketchExternalReferences,
                   public VekISktUseSketch,
                   public VekI2DConstraintAnalysis {
  VEK_COMPONENT(VekESketch)
 public:
  HRESULT GetAbsoluteAxis(double origin[3], double u[3], double v[3]) override;
  HRESULT SetAbsoluteAxis(const double origin[3], const double u[3], const double v[3]) override;
  HRESULT GetComponents(const char* className, VekListValVekI2DWFGeometry_var& elements) override;
  VekSurface* GetSupportSurface() override { return nullptr; }
  int IsInEdition() override;
  HRESULT OpenEdition(int) override;
  HRESULT Evaluate() override;
  HRESULT CloseEdition(int, int) override;
  HRESULT Translate(const VekListValVekI2DWFGeometry_var& curves, double dx, double dy) override;
  int GetStatus() override { return 0; }
  int GetKind() override { return 0; }

  VekI2DLine_var CreateLine(const double start[2], const double end[2]) override;
  VekI2DLine_var CreateLine(const double point[2], const double direction[2], double from,
                            double to) override;
  VekI2DPoint_var CreatePoint(double x, double y) override;
  VekI2DCircle_var CreateCircle(const double center[2], double radius) override;
  VekI2DCircle_var CreateCircle(const double center[2], double radius, double start, double end) override;
  VekI2DCurve_var CreateEllipse(const double center[2], const double majorDirection[2], double majorRadius,
                                double minorRadius, double start, double end) override;
  VekI2DCurve_var CreateCurve(int points, const double* xy, int closed) override;
  VekI2DCurve_var CreateCurve(VekPCurve* curve) override;
  VekI2DConstraint_var CreateConstraint(VekBaseUnknown* first, VekBaseUnknown* second, VekBaseUnknown* third,
                                        int type, int, int) override;
  VekI2DWFGeometry_var CreateFromImportedGeometry(VekBaseUnknown* importedGeometry) override;

  HRESULT UpdateExternalReferences() override { return S_OK; }
  HRESULT Isolate() override { return S_OK; }
  HRESULT Analyse(const VekListValVekI2DWFGeometry_var& curves, VekListValVekBaseUnknown_var& within,
                  VekListValVekBaseUnknown_var& across) override;

 private:
  VekISpecObject_var Add(const char* type, const VekRawColldouble& coordinates);
  // Where imported geometry is seen as a line: the ends of a piece of it. Empty when it is not.
  VekRawColldouble FindTrace(const VekISpecObject_var& importedGeometry);
  void FollowReference(const VekISpecObject_var& reference);
  void MoveWithNeighbours(const VekI2DLine_var& line, const VekMathTransformation2D& motion);
};

// A new feature of that type, as the last element of the view; null when the type is unknown.
VekISpecObject_var VekAddViewElement(VekBaseUnknown* view, const char* type);
