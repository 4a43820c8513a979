#include "operators/profile_sketch.h"

#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/sketch/planes.h"
#include "platform/visualisation/events.h"

void AdoptProfile(const VekISpecObject_var& viewOperator, const VekISketch_var& sketch) {
  VekISpecObject_var profile = sketch;
  if (!viewOperator || !profile) return;
  VekISpecAttribute_var target = viewOperator->GetAttribute("Sketch");
  VekISpecObject_var father = profile->GetFather();
  VekISpecObject_var makeUp;
  if (father && father != viewOperator)
    VekDftModelToolbox::FindMakeup(profile, VekISpecObject::ClassId(), makeUp.ReceiveAny());
  if (!makeUp) {
    // Storing it again would delete the sketch, as the one whose place is taken.
    if (target && target->GetSpecObject() != profile) target->SetSpecObject(profile);
    return;
  }
  if (VekIModelEvents_var events = makeUp) {
    VekDelete notification(profile);
    events->Dispatch(notification);
    events->DeconnectFrom(profile);
  }
  profile->ChangeFather(father->GetAttribute("ViewList"), viewOperator, target);
  if (VekISpecObject_var holder = makeUp->GetFather()) holder->Remove(makeUp, 0);
}

VekMathPlane GetPlane(const VekISketch_var& sketch) {
  return VekGetSketchPlane(sketch.operator->()).value_or(VekMathPlane());
}

VekListValVekI2DWFGeometry_var ListLines(const VekISketch_var& sketch) {
  VekListValVekI2DWFGeometry_var lines;
  if (sketch) sketch->GetComponents("VekI2DLine", lines);
  return lines;
}

std::optional<int> FindSide(const VekISketch_var& sketch, const VekMathVector& sight, int along) {
  const VekListValVekI2DWFGeometry_var lines = ListLines(sketch);
  double start[2], end[2];
  if (!lines.Size() || FAILED(VekI2DLine_var(lines[1])->GetEndPoints(start, end))) return std::nullopt;
  const VekMathPlane plane = GetPlane(sketch);
  const VekMathVector2D inSketch(sight * plane.GetFirstDirection(), sight * plane.GetSecondDirection());
  const double angle = VekMathVector2D(end[0] - start[0], end[1] - start[1]).GetAngleTo(inSketch);
  if (angle == 0) return along;
  return angle > 0 ? 1 : -1;
}

// In radians.
static double ChooseTurn(double angle, ProfileTurn turn) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 4);
  const bool isUpright = std::abs(std::abs(angle) - VekPIBY2) <= tolerance;
  if (turn == ProfileTurn::kNone || (turn == ProfileTurn::kLevelUnlessUpright && isUpright)) return 0;
  if (angle <= -VekPIBY2) return angle + VekPI;
  return angle > VekPIBY2 ? angle - VekPI : angle;
}

VekMathPlane LookFromLine(const VekMathPlane& parent, const VekMathDirection& line,
                          const VekMathDirection& sight, ProfileTurn turn) {
  const double side = (line ^ sight) * parent.GetNormal() > 0 ? 1 : -1;
  VekMathPlane plane = parent;
  plane.Rotate(VekMathLine(parent.GetOrigin(), line), side * VekPIBY2);
  const double angle = std::atan2(line * parent.GetSecondDirection(), line * parent.GetFirstDirection());
  if (const double chosen = ChooseTurn(angle, turn); chosen != 0)
    plane.Rotate(VekMathLine(parent.GetOrigin(), sight), -chosen);
  return plane;
}

HRESULT TransferImportedGeometry(const VekISpecObject_var& viewOperator, const VekISketch_var& sketch) {
  constexpr char kImported[] = "ImportedGeomList", kDrawnOn[] = "Asso3DList";
  for (const VekISpecObject_var& geometry : VekFields(viewOperator).GetFeatures(kImported))
    VekDibProtectedServices::DeleteSpecAndConnection(geometry);
  VekISpecAttribute_var own = viewOperator->AddListAttribute(kImported, VekComponentAttribute);
  own->Unset();
  VekISpecObject_var feature = sketch;
  VekISpecAttribute_var drawnOn = feature ? feature->GetAttribute(kDrawnOn) : VekISpecAttribute_var();
  if (!drawnOn) return E_FAIL;
  for (int i = drawnOn->GetListSize(); i > 0; --i) {
    VekISpecObject_var element = drawnOn->GetSpecObject(i);
    if (!element) continue;
    element->ChangeFather(drawnOn, viewOperator, own);
    if (VekIDrwImportedGeometry_var geometry = element) geometry->CreateConnector();
  }
  feature->RemoveAttribute(kDrawnOn);
  return S_OK;
}
