// What the platform asks of a generative view and its links now and then.
#include "links/view_links_toolbox.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/features/feature.h"
#include "platform/runtime/object_services.h"

// ---- Dimensions that client applications keep with an element ----

class VekEDftGenApplicativeDimServices : public VekIDftGenApplicativeDimServices {
  VEK_COMPONENT(VekEDftGenApplicativeDimServices)
 public:
  HRESULT GetApplicativeDimension(VekBaseUnknown* object, void* argument,
                                  VekBaseUnknown** dimension) override;

 private:
  // An element that keeps nothing itself may be the picture of something that does.
  VekIDftGenPersistentApplicativeInfoAccess_var FindInfos(VekBaseUnknown* object);
};
VEK_EXTENSION(VekEDftGenApplicativeDimServices, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenApplicativeDimServices, VekIDftGenApplicativeDimServices)

VekIDftGenPersistentApplicativeInfoAccess_var VekEDftGenApplicativeDimServices::FindInfos(
    VekBaseUnknown* object) {
  if (VekIDftGenPersistentApplicativeInfoAccess_var own = object) return own;
  VekIDftGenSymbolicRepresentationTable_var table = GetImpl(0);
  VekIDftGenSymbolicRepresentation_var representation;
  if (table) table->GetSymbolicRepresentationFromElement(object, representation.Receive());
  return representation;
}

HRESULT VekEDftGenApplicativeDimServices::GetApplicativeDimension(VekBaseUnknown* object, void* argument,
                                                                  VekBaseUnknown** dimension) {
  if (!object || !argument || !dimension || *dimension) return E_INVALIDARG;
  VekIDftGenPersistentApplicativeInfoAccess_var access = FindInfos(object);
  VekIDftGenPersistentApplicativeInfoAccess::Infos* infos = nullptr;
  if (!access || FAILED(access->GetAllPersistentApplicativeInfos(&infos)) || !infos) return E_FAIL;
  const std::unique_ptr<VekIDftGenPersistentApplicativeInfoAccess::Infos> owned(infos);
  for (const VekIDftGenPersistentDimensionInfo_var info : *infos)
    if (info && SUCCEEDED(info->CanGiveDimension(object, argument)) &&
        SUCCEEDED(info->GetDimension(object, argument, dimension)) && *dimension)
      return S_OK;
  return E_FAIL;
}

// ---- Cut links, removal, updates ----

class VekEDftGenViewLinksBreakExternal : public VekIBreakExternal {
  VEK_COMPONENT(VekEDftGenViewLinksBreakExternal)
 public:
  HRESULT OnBreakExternal() override {
    VekIDftGenViewLinks_var links = GetImpl(0);
    if (!links) return S_OK;
    links->ResetCache();
    VekISpecObject_var father = VekISpecObject_var(links)->GetFather();
    if (VekISpecObject_var view = father ? father->GetFather() : VekISpecObject_var())
      VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(view);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDftGenViewLinksBreakExternal, VekDirectExtension, "DrwGenViewLinks")
VEK_ANSWERS(VekEDftGenViewLinksBreakExternal, VekIBreakExternal)

class VekEDrwHlrViewApplicativeRemove : public VekIDbiApplicativeRemove {
  VEK_COMPONENT(VekEDrwHlrViewApplicativeRemove)
 public:
  HRESULT OnRemove(int) override {
    if (VekIHlrView_var view = GetImpl(0)) view->ClearResult(0);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwHlrViewApplicativeRemove, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDrwHlrViewApplicativeRemove, VekIDbiApplicativeRemove)

class VekEHLRViewUpdateObservable : public VekCompLeafDrwUpdateAdapter {
  VEK_COMPONENT(VekEHLRViewUpdateObservable, VekCompLeafDrwUpdateAdapter)
 protected:
  bool IsObservedUpToDate() override {
    VekISpecObject_var feature = GetImpl(0);
    return !feature || feature->IsUpToDate();
  }
  bool HasOwnUpdateImpact() override { return false; }
};
VEK_EXTENSION(VekEHLRViewUpdateObservable, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekEHLRViewUpdateObservable, VekIDrwUpdateObservable)
