#include "preprocessing/part_preprocessor.h"

#include "startup/update_monitor.h"
#include "startup/view_errors.h"

bool VekDrwPartPreprocessor::HasSomethingToCut() const {
  VekIGenerSpec_var parameters = view_ ? view_->GetGenerSpec() : VekIGenerSpec_var();
  if (!parameters) return false;
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  auto isOn = [&](VekDftUpdateInhibitor::Enum kind) { return !monitor->GetInhibitorState(kind); };
  if (isOn(VekDftUpdateInhibitor::SectionOperator) && parameters->GetSection()) return true;
  if (isOn(VekDftUpdateInhibitor::BreakoutOperators) && parameters->GetBreakouts().Size()) return true;
  VekISpecObject_var detail =
      isOn(VekDftUpdateInhibitor::DetailOperator) ? parameters->GetDetail() : VekISpecObject_var();
  return detail && !detail->IsAKindOf("QuickDetail");
}

void VekDrwPartPreprocessor::ProcessParts(const DocumentInstances& instances, int filletMode) {
  if (instances.empty() || !HasSomethingToCut()) return;
  auto* error = new VekDrwViewError(VekBaseUnknown_var(view_), "UnspecifiedViewError");
  error->SetMoreInfo("Sections, details and breakouts cannot be computed yet. Remove them from the view to update it.");
  VekThrow(error);
}
