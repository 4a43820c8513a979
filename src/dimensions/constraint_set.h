// Constraints that a host offers for dimensioning, shown together in 3D.
#pragma once

#include "platform/annotation/generated_dimensions.h"
#include "platform/visualisation/events.h"

class VekGenDimSetOfCst : public VekExtIModelEvents, public VekIGenDimSetOfCst {
  VEK_COMPONENT(VekGenDimSetOfCst, VekExtIModelEvents)
 public:
  void AddConstraint(const VekBaseUnknown_var& object) override;
  void RemoveConstraint(const VekBaseUnknown_var& object) override;
  void RemoveAllConstraints() override;
  // Refers to the set's own list, so it changes with later additions and removals and must not
  // outlive the set.
  const VekListValVekBaseUnknown_var& GetConstraints() const { return constraints_; }

 private:
  // In the order of adding. AddConstraint doesn't look for duplicates, so a constraint added twice
  // is listed twice.
  VekListValVekBaseUnknown_var constraints_;
};

class VekGenDimSetOfCstFactory {
 public:
  // Empty.
  static VekIGenDimSetOfCst_var CreateGenDimSetOfCst();
};
