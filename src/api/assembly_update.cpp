// Drawings take part in the update of an assembly: they follow their sheets, and these the models of their
// views.
#include "links/view_links_toolbox.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_scripting.h"
#include "platform/drafting/view_services.h"
#include "platform/products/structure.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/events.h"
#include "startup/view_errors.h"

namespace {

constexpr int kFlags = 0x40000000;

HRESULT GiveFlags(int* flags) {
  if (!flags) return E_INVALIDARG;
  *flags = kFlags;
  return S_OK;
}

// Buffers live as long as one status: what they hold was right before the update.
void ForgetBuffers() {
  if (auto* buffers = VekDrwGenBufferMgr::GetDrwGenBufferMgr())
    buffers->ResetAndReleaseAllBuffer(VekDrwStatusTestBuffer);
}

// ---- What comes first ----

class SheetsOfDrawing : public VekPLMUpdateDepIterator {
 public:
  explicit SheetsOfDrawing(const VekIDrawing_var& drawing) : drawing_(drawing) {}
  HRESULT Next(VekIAssemblyUpdateActor** actor) override {
    if (!actor) return E_INVALIDARG;
    *actor = nullptr;
    const VekListValVekISpecObject_var sheets = drawing_->GetSheets();
    if (++position_ <= sheets.Size()) return VekIAssemblyUpdateActor_var(sheets[position_]).GiveTo(actor);
    position_ = 0;
    return E_FAIL;
  }

 private:
  const VekIDrawing_var drawing_;
  int position_ = 0;
};

bool FollowsModel(const VekIView_var& view) {
  const int type = view ? view->GetViewType() : VekDrwManualView;
  if (type == VekDrwManualView || type == VekDrwProfileSketch) return false;
  const VekIDrwLock_var lock = view;
  bool isLocked = true;
  return lock && SUCCEEDED(lock->IsLocked("", isLocked)) && !isLocked;
}

class ModelsOfSheet : public VekPLMUpdateDepIterator {
 public:
  explicit ModelsOfSheet(const VekISheet_var& sheet) : sheet_(sheet) {}
  HRESULT Next(VekIAssemblyUpdateActor** actor) override {
    if (!actor) return E_INVALIDARG;
    *actor = nullptr;
    const VekListValVekISpecObject_var views = sheet_->GetViews();
    while (position_ <= views.Size()) {
      const VekIView_var view = views[position_++];
      VekIPrdObject_var root;
      if (FollowsModel(view) &&
          SUCCEEDED(VekDftGenViewLinksToolBox::GetViewRootContext(view, root.Receive())))
        if (const VekIAssemblyUpdateActor_var found = root) return found.GiveTo(actor);
    }
    position_ = 1;
    return E_FAIL;
  }

 private:
  const VekISheet_var sheet_;
  int position_ = 1;
};

}  // namespace

// ---- Drawings ----

class VekDrwAssUpdDrawingImpl : public VekAssemblyUpdateActorADP {
  VEK_COMPONENT(VekDrwAssUpdDrawingImpl, VekAssemblyUpdateActorADP)
 public:
  HRESULT GetInDependencies(VekPLMUpdateDepIterator** dependencies) override;
  HRESULT GetUpdateStatus(int* status) override;
  HRESULT GetActorFlags(int* flags) override { return GiveFlags(flags); }
  HRESULT Update(VekIPLMUpdateErrorIterator** errors) override;
};
VEK_EXTENSION(VekDrwAssUpdDrawingImpl, VekDirectExtension, "DrwDrawing")
VEK_ANSWERS(VekDrwAssUpdDrawingImpl, VekIAssemblyUpdateActor)

HRESULT VekDrwAssUpdDrawingImpl::GetInDependencies(VekPLMUpdateDepIterator** dependencies) {
  const VekIDrawing_var drawing = this;
  if (!dependencies || !drawing) return E_FAIL;
  *dependencies = new SheetsOfDrawing(drawing);
  return S_OK;
}

HRESULT VekDrwAssUpdDrawingImpl::GetUpdateStatus(int* status) {
  if (!status) return E_INVALIDARG;
  int views = 0, locked = 0, deleted = 0, notLoaded = 0, notUpToDate = 0;
  VekDfuDSVToolbox::GetDrawingUpdateStatus(GetImpl(0), views, locked, deleted, notLoaded, notUpToDate);
  *status = notUpToDate > 0 ? VekAssemblyNotUpToDate : VekAssemblyUpToDate;
  return S_OK;
}

// Bills of material are all that it has itself.
HRESULT VekDrwAssUpdDrawingImpl::Update(VekIPLMUpdateErrorIterator** errors) {
  if (errors) *errors = nullptr;
  const VekIDftBOMAccess_var access = this;
  VekListValVekBaseUnknown_var bills;
  if (access) access->ListBOM(bills);
  for (const VekBaseUnknown_var& bill : bills) {
    const VekIDrwUpdateObservable_var observable = bill;
    if (!VekAssert(observable) || observable->IsDrwUpToDate()) continue;
    const VekIBuild_var built = VekIDftGenBOM_var(bill);
    if (!built) continue;
    built->Build();
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeItem(bill);
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(nullptr);
  }
  return S_OK;
}

// ---- Sheets ----

class VekDrwAssUpdSheetImpl : public VekAssemblyUpdateActorADP {
  VEK_COMPONENT(VekDrwAssUpdSheetImpl, VekAssemblyUpdateActorADP)
 public:
  HRESULT GetInDependencies(VekPLMUpdateDepIterator** dependencies) override;
  HRESULT GetUpdateStatus(int* status) override;
  HRESULT GetActorFlags(int* flags) override { return GiveFlags(flags); }
  HRESULT Update(VekIPLMUpdateErrorIterator** errors) override;

 private:
  void UpdateViews(const VekISheet_var& sheet);
  HRESULT TellErrors(const VekISheet_var& sheet, VekIPLMUpdateErrorIterator** errors);
};
VEK_EXTENSION(VekDrwAssUpdSheetImpl, VekDirectExtension, "Sheet")
VEK_ANSWERS(VekDrwAssUpdSheetImpl, VekIAssemblyUpdateActor)

HRESULT VekDrwAssUpdSheetImpl::GetInDependencies(VekPLMUpdateDepIterator** dependencies) {
  const VekISheet_var sheet = this;
  if (!dependencies || !sheet) return E_FAIL;
  *dependencies = new ModelsOfSheet(sheet);
  return S_OK;
}

HRESULT VekDrwAssUpdSheetImpl::GetUpdateStatus(int* status) {
  enum { kHasViews, kNothingToUpdate };
  if (!status) return E_INVALIDARG;
  ForgetBuffers();
  if (auto* buffers = VekDrwGenBufferMgr::GetDrwGenBufferMgr())
    buffers->ActivateBuffer(VekDrwStatusTestBuffer);
  int kind = 0, views = 0, notUpToDate = 0, locked = 0, deleted = 0, notLoaded = 0;
  const HRESULT rc = VekDfuDSVToolbox::GetSheetUpdateStatus(GetImpl(0), kind, views, notUpToDate, locked,
                                                            deleted, notLoaded);
  *status = VekAssemblyStatusUnknown;
  if (kind == kHasViews) *status = notUpToDate ? VekAssemblyNotUpToDate : VekAssemblyUpToDate;
  if (kind == kNothingToUpdate) *status = VekAssemblyUpToDate;
  return rc;
}

HRESULT VekDrwAssUpdSheetImpl::Update(VekIPLMUpdateErrorIterator** errors) {
  if (errors) *errors = nullptr;
  const VekISheet_var sheet = this;
  if (!sheet) return S_OK;
  ForgetBuffers();
  if (VekIADrawingSheet_var(this)) UpdateViews(sheet);
  return TellErrors(sheet, errors);
}

void VekDrwAssUpdSheetImpl::UpdateViews(const VekISheet_var& sheet) {
  VekDbiUpdateToolbox::UpdateSheetExtensions(sheet);
  for (const VekIView_var view : sheet->GetViews()) {
    const VekIAGenerativeViewBehavior_var behavior = view;
    if (!behavior) continue;
    behavior->UpdateView();
    const VekIDrawingServices_var services = sheet->GetDrawing();
    if (!view->NeedsCoordConverter() || !sheet->NeedsCoordConverter() || !services) continue;
    VekDrwCoordConverter converter(view);
    services->SetCoordConverter(&converter);
  }
  VekISheet_var shown;
  if (SUCCEEDED(VekDftEditorToolbox::GetActiveWorkingSheet(shown.Receive())))
    VekDibVisuEventsToolbox::DispatchModify(shown);
}

HRESULT VekDrwAssUpdSheetImpl::TellErrors(const VekISheet_var& sheet, VekIPLMUpdateErrorIterator** errors) {
  constexpr int kFirstGenerated = 3;
  const VekListValVekISpecObject_var views = sheet->GetViews();
  VekIPLMUpdateErrorFactory_var factory;
  VekIPLMUpdateErrorIterator_var told;
  for (int i = kFirstGenerated; i <= views.Size(); ++i) {
    const VekIDrwResult_var result = views[i];
    const VekIHlrView_var feature = result ? result->GetViewFeature() : VekISpecObject_var();
    VekDrwViewError_var error;
    if (feature) error = feature->GetPossibleGenerationError();
    if (!error) continue;
    if (!factory) {
      VekInstantiateComponent("StandardPLMUpdateErrorFactory", VekIPLMUpdateErrorFactory::ClassId(),
                              factory.ReceiveAny());
      factory->CreateIterator(told.Receive());
    }
    const VekUnicodeString text = error->GetUserInfos();
    told->Add(factory->CreateError(sheet, text, text));
  }
  if (!told) return S_OK;
  if (errors) told.GiveTo(errors);
  return E_FAIL;
}
