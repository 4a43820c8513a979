/*
 * Decides what the user hears of a body that could not be cut. Add first tries to have a panel
 * explain the failure, then either notes a mesh in a warning and returns, or throws an error that
 * ends the computation. Warnings are made at the first body they concern and gather the names of
 * later ones.
 */
#include "preprocessing/cut_report.h"

#include "interfaces/generated_view.h"
#include "links/generation_context.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/runtime/system.h"
#include "preprocessing/boolean_error_report.h"
#include "startup/switches.h"
#include "startup/view_errors.h"

// Meshes often cannot be cut: only developers are told more than that, and of 3D boxes only those who ask.
static bool IsExplained(const BooleanFailure& failure, const VekDrwSolStruct& solid) {
  // A failure of an exact body is always explained.
  if (solid.Body) return true;
  const bool isBox = VekIDftGenBox3D_var(failure.viewOperator) != nullptr;
  return VekDevelopmentStage() && (!isBox || Switch::DRW_ALWAYS_DISPLAY_ERROR_PANEL);
}

// Whether a panel of the host showed it.
static bool Explain(BooleanFailure failure, const VekDrwSolStruct& solid, const FailedCut& cut) {
  // Without a frame of the application there is no place for a panel.
  if (!VekApplicationFrame::GetFrame() || !IsExplained(failure, solid)) return false;
  failure.first = solid.Body;
  failure.second = cut.tool;
  failure.error = cut.cause;
  // Without an exact body the record must hold a mesh, which is read here without a test.
  if (!solid.Body) {
    failure.operand = solid.PolyBody->GetPolyBody();
    failure.number = static_cast<int>(solid.PolyBody->GetTag());
    failure.closureSurgeries = cut.repairs;
  }
  VekDrwBooleanErrorMgr_var report = new VekDrwBooleanErrorMgr;
  return SUCCEEDED(report->ReportError(failure)) && report->Show();
}

static const char* ChooseKey(const VekDocumentInstance& instance, const VekISection_var& section) {
  // Asked first, so a section cut has the same key for every type of document.
  if (section && section->GetType() == VekSectionFacesOnly) return "BooleanSectionCutViewError";
  return instance.IsOfType("model") ? "BooleanModelViewError" : "BooleanPartViewError";
}

void CutReport::Add(const VekDocumentInstance& instance, const VekDrwSolStruct& solid, const FailedCut& cut,
                    const VekISpecObject_var& viewOperator) {
  const VekUnicodeString part = GetNodeName(instance.GetDftLinkableObject());
  const VekUnicodeString mesh =
      solid.Body ? VekUnicodeString()
                 : VekUnicodeString("Num:") + VekUnicodeString().BuildFromNum(int(solid.PolyBody->GetTag()));
  BooleanFailure failure;
  failure.viewOperator = viewOperator;
  failure.part = instance.GetDftLinkableObject();
  failure.partName = part;
  failure.bodyName = solid.Body ? solid.GetBodyName() : mesh;
  // Comes before the error is made, which must know whether a panel was shown. Without a tool the
  // shape is at fault, and there is no pair of bodies to show.
  const bool isShown = cut.tool && Explain(failure, solid, cut);
  // The one way to return from here: the view is computed without this mesh. A missing tool throws
  // even for a mesh, since the operator itself cannot cut.
  if (cut.tool && !solid.Body) return Warn(leftOut_, "BooleanPolyBodyViewError", part, mesh);
  auto* error = new VekDrwViewError(VekBaseUnknown_var(view_),
                                    cut.tool ? ChooseKey(instance, viewOperator) : "UnspecifiedViewError");
  error->SetDisplayViewError(!isShown);  // one panel is enough
  const VekListValVekUnicodeString names = {part, solid.GetBodyName()};
  if (cut.tool)
    error->SetParams(&names);
  else
    error->SetMoreInfo(
        "An operator has no profile that could cut. Let its lines meet, and none cross another.");
  VekThrow(error);
}

void CutReport::AddMeshed(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) {
  Warn(meshed_, "MeshedBodyViewWarning", GetNodeName(instance.GetDftLinkableObject()), solid.GetBodyName());
}

// The view keeps the warning by the end of its update: until then it takes more names.
void CutReport::Warn(VekDrwViewUpdateError_var& warning, const char* key, const VekUnicodeString& part,
                     const VekUnicodeString& body) {
  // The warning is logged once, with the first part and body as its parameters.
  if (!warning) {
    warning = new VekDrwViewUpdateError(key, "VekMessageForViewUpdate");
    warning->SetNLSParameters(2, part, body);
    warning->SetInformationOnErrorType(VekErrorWarning);
    if (VekIDftGenUpdateErrorLog_var log = FindViewFeature(view_)) log->AddError(warning);
  }
  // Runs for the first body too. Part P with body B adds the line "P (B)", so the details list
  // every body left out.
  warning->SetMoreInfo(warning->GetMoreInfo() + part + " (" + body + ")\n");
}
