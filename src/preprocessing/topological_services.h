// Small jobs for whoever prepares what a view shows: profiles as geometry of the modeler, copies of bodies,
// and representations to look at.
#pragma once

#include <vector>

#include "interfaces/view_request.h"
#include "platform/geometry/objects.h"

class Vek3DBagRep;
class Vek3DRep;
class VekDrwViewError;
class VekVisPropertiesValues;
VEK_HANDLES(VekI2DCurve);
VEK_HANDLES(VekIPLMNavRepOccurrence);

// ---- Profiles: what is made lives in the factory

// The curves of the sketch in its order, on the surface. Those that have no such form are left out.
std::vector<VekPCurve*> GetCurvesFromSketch(const VekISketch_var& sketch, const VekGeoFactory_var& factory,
                                            VekSurface* surface);
// Of a line or a circle; null for anything else.
VekPCurve* GetPCurveFrom2DCurve(const VekI2DCurve_var& curve, const VekGeoFactory_var& factory,
                                VekSurface* surface);
// The part of their surface that the curves enclose. They follow each other.
VekBody_var CreateSkinFromPCurves(std::vector<VekPCurve*> curves, const VekGeoFactory_var& factory);

// Where a view is broken: two positions a break, in rising order.
struct BrokenInfo {
  bool runsAlongU = true;  // the positions are U coordinates of the view, else V
  std::vector<double> positions;
};
BrokenInfo GetBrokenInfo(const BreaksRequest& breaks);

// ---- Bodies

// In the same factory; null for null.
VekBody_var CloneBody(VekBody* body);

// A warning that the representation is being changed, and does not show as it is stored. Null when that is
// not so.
VekHandle<VekDrwViewError> VekCreateDrwViewErrorVolatileSNS(const VekIPLMNavRepOccurrence_var& representation,
                                                            const VekIView_var& view);

// Through its stored form.
Vek3DRep* CopyRep(Vek3DRep& rep);

// ---- To look at, while DRW_GEN_VISUAL_DEBUG is on; without it they refuse

struct DebugLook {
  const VekMathTransformation* placement = nullptr;
  const VekVisPropertiesValues* properties = nullptr;
  VekListValVekUnicodeString texts;  // each a little lower than the one before
};
// Adds a copy to the bag.
HRESULT VekCreateHptFromRep(Vek3DRep* rep, Vek3DBagRep& bag, const DebugLook& look = {});
HRESULT VekCreateHptFromBody(VekBody* body, Vek3DBagRep& bag, const DebugLook& look = {});
