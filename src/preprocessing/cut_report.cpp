#include "preprocessing/cut_report.h"

#include "links/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "startup/view_errors.h"

void CutReport::Add(const VekDocumentInstance& instance, const VekDrwSolStruct& solid, const FailedCut& cut) {
  const VekUnicodeString part = GetNodeName(instance.GetDftLinkableObject());
  if (cut.tool && !solid.Body)
    return Warn(part,
                VekUnicodeString("Num:") + VekUnicodeString().BuildFromNum(int(solid.PolyBody->GetTag())));
  const char* key = !cut.tool                    ? "UnspecifiedViewError"
                    : instance.IsOfType("model") ? "BooleanModelViewError"
                                                 : "BooleanPartViewError";
  auto* failure = new VekDrwViewError(VekBaseUnknown_var(view_), key);
  const VekListValVekUnicodeString names = {part, solid.GetBodyName()};
  if (cut.tool)
    failure->SetParams(&names);
  else
    failure->SetMoreInfo(
        "An operator has no profile that could cut. Let its lines meet, and none cross another.");
  VekThrow(failure);
}

// The view keeps the warning by the end of its update: until then it takes more names.
void CutReport::Warn(const VekUnicodeString& part, const VekUnicodeString& body) {
  if (!warning_) {
    warning_ = new VekDrwViewUpdateError("BooleanPolyBodyViewError", "VekMessageForViewUpdate");
    warning_->SetNLSParameters(2, part, body);
    warning_->SetInformationOnErrorType(VekErrorWarning);
    VekIDrwResult_var result = view_;
    if (VekIDftGenUpdateErrorLog_var log = result ? result->GetViewFeature() : VekISpecObject_var())
      log->AddError(warning_);
  }
  warning_->SetMoreInfo(warning_->GetMoreInfo() + part + " (" + body + ")\n");
}
