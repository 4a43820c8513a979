#include "operators/profile_sketch.h"

#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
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
  double origin[3], u[3], v[3];
  if (FAILED(sketch->GetAbsoluteAxis(origin, u, v))) return {};
  return {VekMathPoint(origin[0], origin[1], origin[2]), VekMathVector(u[0], u[1], u[2]),
          VekMathVector(v[0], v[1], v[2])};
}
