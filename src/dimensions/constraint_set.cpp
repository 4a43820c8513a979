/*
 * Keeps a list of constraints, announces each change to it as a model event, and gathers what the
 * constraints show in 3D into one representation. Adding and removing ignore objects that aren't
 * constraints. The 3D extension at the end keeps no data and reads the list of the set that it
 * extends.
 */
#include "dimensions/constraint_set.h"

#include "platform/annotation/constraints.h"
#include "platform/visualisation/objects.h"

VEK_EXTENSION(VekGenDimSetOfCst, VekStandalone)
VEK_ANSWERS(VekGenDimSetOfCst, VekIGenDimSetOfCst)
VEK_ANSWERS(VekGenDimSetOfCst, VekIModelEvents)

VekIGenDimSetOfCst_var VekGenDimSetOfCstFactory::CreateGenDimSetOfCst() {
  return new VekGenDimSetOfCst;
}

void VekGenDimSetOfCst::AddConstraint(const VekBaseUnknown_var& object) {
  const VekIDimCst_var constraint = object;
  if (!constraint) return;
  // The list changes before the event is sent, so a listener that reads the set finds the
  // constraint there.
  constraints_.Append(constraint);
  VekCreate created(constraint, GetImpl(0));
  Dispatch(created);
}
void VekGenDimSetOfCst::RemoveConstraint(const VekBaseUnknown_var& object) {
  const VekIDimCst_var constraint = object;
  if (!constraint) return;
  constraints_.RemoveValue(constraint);
  VekDelete removed(constraint);
  Dispatch(removed);
}
void VekGenDimSetOfCst::RemoveAllConstraints() {
  // During these events GetConstraints still returns the full list, as it is emptied only after
  // the loop.
  for (const VekBaseUnknown_var& constraint : constraints_) {
    VekDelete removed(constraint);
    Dispatch(removed);
  }
  constraints_ = VekListValVekBaseUnknown_var();
}

// ---- In 3D ----

class VekGenDimSetOfCstVisu : public VekExtIVisu {
  VEK_COMPONENT(VekGenDimSetOfCstVisu, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
    const auto* set = VekSysDynamicCast<VekGenDimSetOfCst>(GetImpl(0));
    for (const VekI3DGeoVisu_var constraint : set->GetConstraints())
      if (VekRep* shown = constraint->GetRep()) bag->AddChild(*shown);
    return bag;
  }
};
VEK_EXTENSION(VekGenDimSetOfCstVisu, VekDataExtension, "VekGenDimSetOfCst")
VEK_ANSWERS(VekGenDimSetOfCstVisu, VekI3DGeoVisu)
