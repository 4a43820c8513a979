// Dimensions for all views of a sheet.
#include "dimensions/dimension_services.h"
#include "dimensions/generation_engine.h"
#include "dimensions/generation_record.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/drafting/dimensions_scripting.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"

class VekEDftGenDimSheet : public VekIGenDimSheet {
  VEK_COMPONENT(VekEDftGenDimSheet)
 public:
  HRESULT GenerateDimensions() override;
};
VEK_EXTENSION(VekEDftGenDimSheet, VekDirectExtension, "Sheet")
VEK_ANSWERS(VekEDftGenDimSheet, VekIGenDimSheet)

static VekListValVekBaseUnknown_var ListFreeViews(const VekISheet_var& sheet) {
  VekListValVekBaseUnknown_var views;
  for (const VekIView_var view : sheet->GetViews()) {
    int locked = 0;
    if (!IsViewOfModel(view)) continue;
    VekDfuDSVToolbox::GetLockStatus(view, locked, 0);
    if (!locked) views.Append(view);
  }
  return views;
}

// ---- Options: those that the sheet keeps from one generation to the next ----

static ConstraintOptions KeepUsualOptions(const VekISheet_var& sheet) {
  ConstraintOptions usual;
  usual.withoutItems = true;
  const VekISpecObject_var feature = sheet;
  const VekIGenerativeSheet_var keeper = sheet;
  VekIDrwGenDim_var record;
  if (!keeper || FAILED(VekGenDimEarlyServices::CreateGenDim(feature->GetFeatContainer(),
                                                             VekIDrwGenDim::ClassId(), record.ReceiveAny())))
    return usual;
  keeper->SetGenDim(record);
  for (int option : {VekGenDimWiresOfSketches, VekGenDimWires, VekGenDimAssembly, VekGenDimMeasured,
                     VekGenDimWithoutItems})
    record->SetRootAttribute(option, 1);
  record->SetRootAttribute(VekGenDimDesignTolerances, 0);
  record->SetRootAttribute(VekGenDimWasRead, 1);
  return usual;
}

static ConstraintOptions ReadOptions(const VekISheet_var& sheet) {
  const VekIGenerativeSheet_var keeper = sheet;
  const VekIDrwGenDim_var record = keeper ? keeper->GetGenDim() : VekIDrwGenDim_var();
  if (!record) return KeepUsualOptions(sheet);
  const auto read = [&](int option) {
    int value = 0;
    record->GetRootAttribute(option, value);
    return value != 0;
  };
  const ConstraintOptions options{
      read(VekGenDimWires),    read(VekGenDimWiresOfSketches),  read(VekGenDimWithoutItems),
      read(VekGenDimMeasured), read(VekGenDimDesignTolerances), read(VekGenDimAssembly)};
  record->SetRootAttribute(VekGenDimWasRead, 1);
  return options;
}

static void Allow(VekIGenDimStorage& engine, const ConstraintOptions& options) {
  engine.AllowWireFrameFromSketch(options.wiresOfSketches);
  engine.AllowWireFrame3D(options.wires);
  engine.AllowAssemblyCst(options.assembly);
  engine.AllowMeasuredCst(options.measured);
  engine.AllowGenDimWithoutLinkDrawElts(options.withoutItems);
  engine.AllowDesignToleranceCst(options.designTolerances);
}

// ---- One part after the other ----

HRESULT VekEDftGenDimSheet::GenerateDimensions() {
  const VekISheet_var sheet = GetImpl(0);
  if (!sheet) return E_FAIL;
  const VekListValVekBaseUnknown_var views = ListFreeViews(sheet);
  if (!views.Size()) return S_FALSE;
  const ConstraintOptions options = ReadOptions(sheet);
  VekListValVekIDftLinkableObject_var places;
  VekListValVekBaseUnknown_var parts;
  if (FAILED(VekGenDimServices::ComputeSpec(views, sheet, 1, places, parts))) return E_FAIL;

  SheetFindings findings;
  for (const VekIView_var view : views) findings.existing.AddView(view, true);  // also without any part left
  for (int i = 1; i <= parts.Size(); ++i) {
    const VekIGenDimStorage_var engine = new VekGenDimStorage(sheet, &findings);
    engine->SetAssociatedSpec(parts[i]);
    engine->SetAssociatedRepInstance(places[i]);
    engine->Initialize();
    Allow(*engine, options);
    engine->InitGenDim();
    engine->Update();
  }
  for (const VekIView_var view : views) VekLayOutDimensions(view);
  return S_OK;
}
