/*
 * Brings the axis system and the operators of a view up to date, and fits the view's plane and
 * offset to them. UpdateOperators and AreOperatorsUpToDate both rely on HasChangedSinceDrawn, so
 * KeepOperators belongs after the drawing that used the operators. OrientView sets the directions
 * of the projection plane, and CenterContent measures along them, so an offset found before the
 * view is oriented belongs to the old directions.
 */
#include "view_feature/update_operators.h"

#include <algorithm>

#include "platform/drafting/connector_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/runtime/system.h"
#include "view_spec/drawn_profile.h"

using Warnings = std::vector<VekDrwViewUpdateError_var>;

// ---- Operators ----

void KeepOperators(const VekISpecObject_var& view) {
  for (const VekISpecObject_var& viewOperator : ListChangeable(view)) KeepAsDrawn(viewOperator);
}

bool AreOperatorsUpToDate(const VekISpecObject_var& view) {
  const VekListValVekISpecObject_var operators = ListChangeable(view);
  // An empty list gives true: a view without operators has nothing that could have changed.
  return std::none_of(operators.begin(), operators.end(), HasChangedSinceDrawn);
}

// True when it changed.
static bool UpdateOperator(const VekISpecObject_var& feature, const VekBaseUnknown_var& context,
                           Warnings& warnings) {
  // The stamp decides, not the success of Update: a feature that throws counts as changed if its
  // stamp had already moved.
  const int stamp = feature->GetUpdateStamp();
  try {
    feature->Update(context);
  } catch (const VekErrorPtr<VekError>& error) {
    // Message id, catalog and parameters are carried over, so the warning reads like the error.
    // Since nothing is thrown on, the operators that follow still get their update.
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
  // A copy from before the axis system is updated. The comparison below needs it to see whether
  // that update moved the plane; the axis system's own result is not used.
  const VekMathPoint origin = spec->GetProjectionPlane().GetOrigin();
  // It comes first: the operators' profiles stand on it.
  if (VekISpecObject_var axisSystem = fields.GetFeature("AxisSysteme"))
    UpdateOperator(axisSystem, context, warnings);
  bool changed = !(spec->GetProjectionPlane().GetOrigin() == origin);
  for (const VekISpecObject_var& viewOperator : fields.GetFeatures("Operator")) {
    VekISection_var section = viewOperator;
    // The profile is asked about before FollowFaces, but the change since the drawing after it, so
    // that what FollowFaces moves is noticed in this same update.
    const bool isOld = section && !section->IsProfileUpToDate();
    FollowFaces(viewOperator);  // they move with their product, too
    if (isOld || HasChangedSinceDrawn(viewOperator)) viewOperator->SetUpToDate(false);
    // The call stands in an |= and not behind ||, which would skip the remaining operators after
    // the first change.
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
    // An Update that returns a negative value leaves the connector's mark alone; the search for
    // its cells below takes place either way.
    if (update && connector->Update() >= 0) connector->SetUpToDate(true);
    VekListPtrVekCell cells;
    VekCntrTopoUtilities::GetTopology(connector, cells);
    // No cells means that the connector leads to nothing any more. Elements without a connector
    // were passed over above and stay.
    if (!cells.Size()) VekDibProtectedServices::DeleteSpecAndConnection(element);
  }
}

void RemoveLostReferences(VekIGenerSpec& spec, int version) {
  constexpr int kUpdatesReferences = 6420000;
  if (VekISpecObject_var section = spec.GetSection()) {
    // Below this version the connectors of a section are judged as they stand, without an update
    // first. Those of a projection are never updated here.
    RemoveLostGeometry(section, version >= kUpdatesReferences);
    VekFields fields(section);
    VekIDftLinkableObject_var sketch;
    if (fields.IsSet("NewLink3DSketch") &&
        FAILED(VekISection_var(section)->Get3DSketch(VekIDftLinkableObject::ClassId(), sketch.ReceiveAny())))
      fields.Unset("NewLink3DSketch");
  }
  if (VekISpecObject_var projection = spec.GetProjection()) RemoveLostGeometry(projection, false);
}

// Only the directions come from the profile: that one may lie about the origin of another view, which is no
// longer this one's once the other has turned about an axis system of its own.
static void TakeDirections(VekIGenerSpec& spec, VekMathPlane plane) {
  // The plane is a copy, so the operator's own stays untouched. With a profile plane at (50, 0, 0)
  // and the view's at (10, 0, 0), the view gets the profile's directions and stays at (10, 0, 0).
  plane.SetOrigin(spec.GetProjectionPlane().GetOrigin());
  spec.SetProjectionPlane(plane);
}
// A section that was made from a body keeps the view's own plane.
void OrientView(VekIGenerSpec& spec) {
  if (VekIDrwProjectionDriver_var projection = spec.GetProjection())
    TakeDirections(spec, projection->GetProjectionPlane());
  VekISpecObject_var section = spec.GetSection();
  VekIDrwProjectionDriver_var driver = section;
  // The section comes after the projection, so its directions win when a view has both. A
  // BridgeView other than 0 leaves the plane as it is.
  if (driver && VekFields(section).GetInteger("BridgeView") == 0)
    TakeDirections(spec, driver->GetProjectionPlane());
}

void CenterContent(VekIGenerSpec& spec) {
  const VekIHlrView_var feature = VekFields(&spec).GetFeature("HlrViewattr");
  VekMathBox box;
  // Without a feature or a box the old offset stays, whereas an empty box sets it to (0, 0).
  if (!feature || FAILED(feature->GetBox3D(&box))) return;
  double x = 0, y = 0;
  if (!box.IsEmpty()) {
    const VekMathPlane plane = spec.GetProjectionPlane();
    // The offset is the negated distance from origin to center, measured along the plane's two
    // directions. With the center at (30, 20, 0), the origin at (10, 0, 0) and directions along X
    // and Y, the difference is (20, 20, 0) and the offset (-20, -20).
    const VekMathVector center = box.GetCenter() - plane.GetOrigin();
    x = -(center * plane.GetFirstDirection());
    y = -(center * plane.GetSecondDirection());
  }
  spec.SetViewVector2D(x, y);
}

static void MarkAsUsed(const VekBaseUnknown_var& viewOperator) {
  if (VekAssert(viewOperator)) VekFields(viewOperator).Remove("UpdateNeeded");
}
void MarkOperatorsAsUsed(VekIGenerSpec& spec) {
  for (const VekISpecObject_var& viewOperator : {spec.GetDetail(), spec.GetSection(), spec.GetProjection()})
    if (viewOperator) MarkAsUsed(viewOperator);
  // For a broken view the marks are taken from its lines, not from the break feature itself.
  if (VekISpecObject_var broken = spec.GetBreakView())
    for (const VekISpecObject_var& lines : VekFields(broken).GetFeatures("BrokenLn")) MarkAsUsed(lines);
  for (const VekISpecObject_var& breakout : spec.GetBreakouts()) MarkAsUsed(breakout);
  for (const VekISpecObject_var& viewOperator : spec.Get3DOperators()) MarkAsUsed(viewOperator);
}
