#include "preprocessing/part_preprocessor.h"

#include "links/generation_context.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cell_helpers.h"
#include "preprocessing/poly_cut.h"
#include "preprocessing/profile_tools.h"
#include "preprocessing/software_configuration.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"

void VekDrwPartPreprocessor::Fail(const char* message, const char* more) const {
  auto* error = new VekDrwViewError(VekBaseUnknown_var(view_), message);
  if (more) error->SetMoreInfo(more);
  VekThrow(error);
}

// ---- What cuts the view ----

VekDrwPartPreprocessor::Operators VekDrwPartPreprocessor::GatherOperators() const {
  Operators operators;
  VekIGenerSpec_var parameters = view_ ? view_->GetGenerSpec() : VekIGenerSpec_var();
  if (!parameters) return operators;
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  auto isOn = [&](VekDftUpdateInhibitor::Enum kind) { return !monitor->GetInhibitorState(kind); };
  if (isOn(VekDftUpdateInhibitor::SectionOperator) && parameters->GetSection())
    Fail("UnspecifiedViewError",
         "Sections cannot be computed yet. Remove the section from the view to update it.");
  if (isOn(VekDftUpdateInhibitor::BreakoutOperators)) operators.breakouts = parameters->GetBreakouts();
  if (isOn(VekDftUpdateInhibitor::DetailOperator)) operators.detail = parameters->GetDetail();
  // Quick details cut the drawn lines, not the bodies.
  if (operators.detail && operators.detail->IsAKindOf("QuickDetail")) operators.detail = nullptr;
  return operators;
}

HRESULT VekDrwPartPreprocessor::ProcessParts(const DocumentInstances& instances) {
  warned_ = false;
  const Operators operators = GatherOperators();
  if (!operators.detail && !operators.breakouts.Size()) return S_OK;
  for (const auto& instance : instances)
    if (instance) CutInstance(*instance, operators);
  return warned_ ? S_FALSE : S_OK;
}

// Of all bodies, in the coordinates of the instance.
static VekMathBox GetBoxOf(const SolidRecords& records) {
  VekMathBox all;
  for (const auto& record : records) {
    VekMathBox box;
    if (!record) continue;
    if (record->Body)
      record->Body->GetBoundingBox(box);
    else if (record->PolyBody)
      VekPolyGetBoundingBox(record->PolyBody->GetPolyBody(),
                            record->Placement ? &*record->Placement : nullptr, box);
    all.AddBox(box);
  }
  return all;
}

// Each operator cuts what the one before it left.
void VekDrwPartPreprocessor::CutInstance(VekDocumentInstance& instance, const Operators& operators) {
  const VekMathBox box = GetBoxOf(instance.GetSolids());
  VekGeoFactory_var factory = instance.GetGeoFactory();
  if (box.IsEmpty() || !factory || (instance.GetSolids()[0]->Flags & VekDrwSolStruct::kExcluded)) return;
  if (operators.detail) {
    auto tools = std::make_unique<VekDetailPartTools>(view_, factory, instance.GetTransformation());
    tools->Build(box);
    Cut(instance, *tools, true);
    instance.AddTools(VekDocumentInstance::ToolKind::Detail, std::move(tools));
  }
  for (const VekISpecObject_var& breakout : operators.breakouts) {
    auto tools =
        std::make_unique<VekBreakoutPartTools>(view_, breakout, factory, instance.GetTransformation());
    tools->Build();
    Cut(instance, *tools, false);
    instance.AddTools(VekDocumentInstance::ToolKind::Breakout, std::move(tools));
  }
}

// ---- Cutting ----

void VekDrwPartPreprocessor::Cut(VekDocumentInstance& instance, const VekProfilePartTools& tools,
                                 bool keeps) {
  if (!tools.GetToolBody())
    Fail("UnspecifiedViewError", "The profile of a detail or breakout is not closed, or missing.");
  SolidRecords records;
  for (const auto& source : instance.GetSolids()) {
    if (!source) continue;
    const bool staysWhole = source->Inhibits(keeps ? VekDftGenDetail : VekDftGenBreakout) ||
                            (!keeps && (source->Flags & VekDrwSolStruct::kNoBreakouts));
    if (staysWhole) {
      records.push_back(source);
      continue;
    }
    auto record = std::make_shared<VekDrwSolStruct>(*source);
    if (record->Body)
      CutExact(instance, *record, tools, keeps);
    else if (record->PolyBody)
      CutPolyhedral(instance, *record, tools, keeps);
    if (record->Body || record->PolyBody) records.push_back(std::move(record));
  }
  instance.SetSolids(std::move(records));
}

static bool IsEmpty(VekBody* body) {
  return !body || body->GetNbCells() == 0;
}

void VekDrwPartPreprocessor::CutExact(VekDocumentInstance& instance, VekDrwSolStruct& record,
                                      const VekProfilePartTools& tools, bool keeps) {
  VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  if (!record.JournalList) record.JournalList.emplace(configuration.get());
  record.JournalList->InsertJournal(&tools.GetJournal());
  try {
    VekTopData data(configuration.get(), &*record.JournalList);
    VekOwned<VekPGMOperator> relimitation(VekPGMCreateTopRelimitBody(
        instance.GetGeoFactory(), &data, tools.GetToolBody(), record.Body, keeps ? 1 : -1));
    relimitation->Run();
    record.Body = relimitation->GetResult();
  } catch (const VekErrorPtr<VekError>&) {
    auto* error =
        new VekDrwViewError(VekBaseUnknown_var(view_),
                            instance.IsOfType("model") ? "BooleanModelViewError" : "BooleanPartViewError");
    const VekListValVekUnicodeString names = {GetNodeName(instance.GetDftLinkableObject()),
                                              record.GetBodyName()};
    error->SetParams(&names);
    VekThrow(error);
  }
  if (record.Body) instance.AddCreatedBody(record.Body);
  if (IsEmpty(record.Body)) record.Body = nullptr;
}

// Meshes are cut with the mesh of the tool.
void VekDrwPartPreprocessor::CutPolyhedral(VekDocumentInstance& instance, VekDrwSolStruct& record,
                                           const VekProfilePartTools& tools, bool keeps) {
  VekI3DGeoVisu_var shown = tools.GetToolBody();
  const std::vector<PlacedPolyBody> meshes =
      shown ? GetPolyBodiesFromRep(shown->GetRep()) : std::vector<PlacedPolyBody>();
  if (meshes.empty()) Fail("UnspecifiedViewError");
  const PolyCut cut =
      CutPolyBody(record.PolyBody->GetPolyBody(), record.Placement.value_or(VekMathTransformation()),
                  meshes[0].body, VekMathTransformation(), keeps ? VekPolyCommon : VekPolyDifference);
  const unsigned tag = record.PolyBody->GetTag();
  if (cut.failed) WarnOfMesh(instance, tag);
  if (cut.result) {
    instance.AddKeptObject(new VekDrwPolyBody(cut.operand, tag));
    record.PolyBody = new VekDrwPolyBody(cut.result, tag);
    record.PolyJournal = cut.journal;
  } else if (keeps || cut.failed) {
    record.PolyBody = nullptr;
  }
}

void VekDrwPartPreprocessor::WarnOfMesh(VekDocumentInstance& instance, unsigned number) {
  VekIDrwResult_var result = view_;
  VekIDftGenUpdateErrorLog_var log = result ? result->GetViewFeature() : VekISpecObject_var();
  if (std::exchange(warned_, true) || !log) return;
  VekDrwViewUpdateError_var warning =
      new VekDrwViewUpdateError("BooleanPolyBodyViewError", "VekMessageForViewUpdate");
  warning->SetNLSParameters(2, GetNodeName(instance.GetDftLinkableObject()),
                            VekUnicodeString("Num:") + VekUnicodeString().BuildFromNum(int(number)));
  warning->SetInformationOnErrorType(VekErrorWarning);
  log->AddError(warning);
}
