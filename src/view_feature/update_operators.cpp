#include "view_feature/update_operators.h"

#include <algorithm>

#include "platform/drafting/connector_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/runtime/system.h"
#include "platform/sketch/sketches.h"

using Warnings = std::vector<VekDrwViewUpdateError_var>;

static constexpr char kUpdateNeeded[] = "UpdateNeeded";

static VekListValVekISpecObject_var GetOperators(const VekISpecObject_var& view) {
  return VekFields(view).GetFeatures("Operator");
}

// ---- Profiles ----

// Where the profile ran when the view was drawn; older drawings did not keep it.
static constexpr char kDrawnProfile[] = "DrawnProfile";

// The plane of the operator's own sketch, and three points of each curve. Other sketches are views.
static VekRawColldouble ReadProfile(const VekISpecObject_var& viewOperator) {
  VekRawColldouble profile;
  auto add = [&](const auto& values) {
    for (double value : values) profile.Append(value);
  };
  for (const char* holder : {"Sketch", "SketchSupport"}) {
    VekISketch_var sketch = VekFields(viewOperator).GetFeature(holder);
    if (!sketch || VekISpecObject_var(sketch)->GetFather() != viewOperator) continue;
    double origin[3], u[3], v[3];
    sketch->GetAbsoluteAxis(origin, u, v);
    add(origin);
    add(u);
    add(v);
    VekListValVekI2DWFGeometry_var curves;
    sketch->GetComponents(VekI2DCurve::ClassName(), curves);
    for (const VekI2DCurve_var curve : curves) {
      double start = 0, end = 0, point[2] = {};
      curve->GetParamRange(&start, &end);
      for (double at : {start, (start + end) / 2, end}) {
        curve->EvalPoint(at, point);
        add(point);
      }
    }
  }
  return profile;
}

static bool HasMoved(const VekISpecObject_var& viewOperator) {
  const VekRawColldouble drawn = VekFields(viewOperator).GetDoubles(kDrawnProfile);
  const VekRawColldouble profile = ReadProfile(viewOperator);
  return drawn.Size() && !std::equal(drawn.begin(), drawn.end(), profile.begin(), profile.end());
}

void KeepProfiles(const VekISpecObject_var& view) {
  for (const VekISpecObject_var& viewOperator : GetOperators(view))
    if (const VekRawColldouble profile = ReadProfile(viewOperator); profile.Size())
      VekFields(viewOperator).SetDoubles(kDrawnProfile, profile);
}

// ---- Operators ----

bool AreOperatorsUpToDate(const VekISpecObject_var& view) {
  const VekListValVekISpecObject_var operators = GetOperators(view);
  return std::none_of(operators.begin(), operators.end(), [](const VekISpecObject_var& viewOperator) {
    return VekFields(viewOperator).Has(kUpdateNeeded) || HasMoved(viewOperator);
  });
}

// True when it changed.
static bool UpdateOperator(const VekISpecObject_var& feature, const VekBaseUnknown_var& context,
                           Warnings& warnings) {
  const int stamp = feature->GetUpdateStamp();
  try {
    feature->Update(context);
  } catch (const VekErrorPtr<VekError>& error) {
    VekDrwViewUpdateError_var warning =
        new VekDrwViewUpdateError(error->GetMsgId().ConvertToChar(), error->GetNLSCatalog().ConvertToChar());
    std::vector<VekUnicodeString> parameters;
    for (int i = 1; i <= error->GetNbNLSParameters(); ++i) parameters.push_back(error->GetNLSParameter(i));
    warning->SetNLSParameterList(parameters);
    warning->SetInformationOnErrorType(VekErrorWarning);
    warnings.push_back(warning);
  }
  return feature->GetUpdateStamp() != stamp;
}

bool UpdateOperators(const VekISpecObject_var& view, const VekBaseUnknown_var& context, Warnings& warnings) {
  VekIGenerSpec_var spec = view;
  if (!spec) return false;
  const VekFields fields(view);
  const VekMathPoint origin = spec->GetProjectionPlane().GetOrigin();
  // It comes first: the operators' profiles stand on it.
  if (VekISpecObject_var axisSystem = fields.GetFeature("AxisSysteme"))
    UpdateOperator(axisSystem, context, warnings);
  bool changed = !(spec->GetProjectionPlane().GetOrigin() == origin);
  for (const VekISpecObject_var& viewOperator : GetOperators(view)) {
    VekISection_var section = viewOperator;
    if (HasMoved(viewOperator) || (section && !section->IsProfileUpToDate()))
      viewOperator->SetUpToDate(false);
    changed |= UpdateOperator(viewOperator, context, warnings);
  }
  return changed;
}

// ---- Around a computation ----

static void RemoveLostGeometry(const VekISpecObject_var& viewOperator, bool update) {
  for (const VekISpecObject_var& element : VekFields(viewOperator).GetFeatures("ImportedGeomList")) {
    VekIDrwImportedGeometry_var imported = element;
    VekISpecObject_var connector = imported ? imported->GetConnector() : VekIConnector_var();
    if (!connector) continue;
    if (update && connector->Update() >= 0) connector->SetUpToDate(true);
    VekListPtrVekCell cells;
    VekCntrTopoUtilities::GetTopology(connector, cells);
    if (!cells.Size()) VekDibProtectedServices::DeleteSpecAndConnection(element);
  }
}

void RemoveLostReferences(VekIGenerSpec& spec, int version) {
  constexpr int kUpdatesReferences = 6420000;
  if (VekISpecObject_var section = spec.GetSection()) {
    RemoveLostGeometry(section, version >= kUpdatesReferences);
    VekFields fields(section);
    VekIDftLinkableObject_var sketch;
    if (fields.IsSet("NewLink3DSketch") &&
        FAILED(VekISection_var(section)->Get3DSketch(VekIDftLinkableObject::ClassId(), sketch.ReceiveAny())))
      fields.Unset("NewLink3DSketch");
  }
  if (VekISpecObject_var projection = spec.GetProjection()) RemoveLostGeometry(projection, false);
}

// A section that was made from a body keeps the view's own plane.
void OrientView(VekIGenerSpec& spec) {
  if (VekIDrwProjectionDriver_var projection = spec.GetProjection())
    spec.SetProjectionPlane(projection->GetProjectionPlane());
  VekISpecObject_var section = spec.GetSection();
  VekIDrwProjectionDriver_var driver = section;
  if (driver && VekFields(section).GetInteger("BridgeView") == 0)
    spec.SetProjectionPlane(driver->GetProjectionPlane());
}

static void MarkAsUsed(const VekBaseUnknown_var& viewOperator) {
  if (VekAssert(viewOperator)) VekFields(viewOperator).Remove(kUpdateNeeded);
}
void MarkOperatorsAsUsed(VekIGenerSpec& spec) {
  for (const VekISpecObject_var& viewOperator : {spec.GetDetail(), spec.GetSection(), spec.GetProjection()})
    if (viewOperator) MarkAsUsed(viewOperator);
  if (VekISpecObject_var broken = spec.GetBreakView())
    for (const VekISpecObject_var& lines : VekFields(broken).GetFeatures("BrokenLn")) MarkAsUsed(lines);
  for (const VekISpecObject_var& breakout : spec.GetBreakouts()) MarkAsUsed(breakout);
  for (const VekISpecObject_var& viewOperator : spec.Get3DOperators()) MarkAsUsed(viewOperator);
}
