// A refinement of the product structure as views see it.
#include "interfaces/view_filters.h"
#include "links/navigation_services.h"
#include "links/update_stamps.h"
#include "platform/drafting/link_services.h"
#include "platform/features/feature.h"
#include "platform/products/filters.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/system.h"

// Puts its questions to the filter services under the id of the component that it extends, and
// keeps the answers until Reset. The stamp is derived from the links, so asking for it may run the
// filter. Undo and redo drop all that was kept.
class VekEDftAdvancedFilterInfo : public VekIDftAdvancedFilterInfo, public VekIDrwUndoRedo {
  VEK_COMPONENT(VekEDftAdvancedFilterInfo)
 public:
  HRESULT GetFilterName(VekUnicodeString& name) override;
  HRESULT GetFilteredRoot(VekIPrdObject_var& root) override;
  HRESULT GetLinkableObjects(VekListValVekIDftLinkableObject& links) override;
  HRESULT GetUpdateStamp(int* stamp) override;
  // Always E_FAIL.
  HRESULT Reset() override;
  void AfterUndoRedo() override { Reset(); }

 private:
  using Path = VekListVal<VekPLMID>;
  // False when the object is no PLM component or has no usable identifier.
  bool FindId(VekPLMID& id);

  VekListValVekIDftLinkableObject links_;
  // kUnnamed marks a name that has not been asked for yet.
  VekUnicodeString name_ = kUnnamed;
  VekIPrdObject_var root_;
  int stamp_ = kNotComputed;
  // executionFailed_ is also true when the filter ran but chose nothing. GetUpdateStamp then fails
  // at once instead of running it again.
  bool linksAreKnown_ = false, executionFailed_ = false;
  static constexpr char kUnnamed[] = "NoName";
  static constexpr int kNotComputed = -1;
};
VEK_EXTENSION(VekEDftAdvancedFilterInfo, VekDataExtension, "PCCMemUbrStrRefinementSpecification")
VEK_ANSWERS(VekEDftAdvancedFilterInfo, VekIDftAdvancedFilterInfo)
VEK_ANSWERS(VekEDftAdvancedFilterInfo, VekIDrwUndoRedo)

bool VekEDftAdvancedFilterInfo::FindId(VekPLMID& id) {
  const VekIPLMComponent_var component = GetImpl(0);
  VekIAdpPLMIdentificator_var identificator;
  return component && SUCCEEDED(component->GetAdpIdentificator(identificator.Receive())) &&
         SUCCEEDED(VekPLMID::GetPLMIDFromAdpIdentificator(identificator, id));
}

// Null while it is not loaded.
static VekIPLMComponent_var FindInSession(const VekPLMID& id) {
  VekIPLMComponent_var object, component;
  if (SUCCEEDED(VekQemNavPLMServices::CreateSimpleObj(id, object.Receive())))
    VekQemNavPLMServices::GetCompInTOSFromNavPLMComp(object, component.Receive());
  return component;
}

HRESULT VekEDftAdvancedFilterInfo::GetFilterName(VekUnicodeString& name) {
  name = "Adanced Filter";  // so it is written in older drawings
  if (name_ != kUnnamed) {
    name = name_;
    return S_OK;
  }
  VekPLMID id, root;
  VekUnicodeString description = "No Description";
  VekOmxJsonObject information;
  // Nothing is kept on this way out: `name` holds the default text, and the next call tries again.
  if (!FindId(id)) return E_FAIL;
  const HRESULT rc =
      UbrNextGenFilterServices::GetFilterInfos(id, root, name, description, nullptr, information);
  name_ = name;
  return rc;
}

HRESULT VekEDftAdvancedFilterInfo::GetFilteredRoot(VekIPrdObject_var& root) {
  VekPLMID id, rootId;
  VekUnicodeString name = "Advanced Filter", description = "No Description";
  VekOmxJsonObject information;
  // Nothing is opened here. While the root is not in the session root_ stays null, and each call
  // looks again, so a root that is loaded later is found.
  if (!root_ && FindId(id) &&
      SUCCEEDED(
          UbrNextGenFilterServices::GetFilterInfos(id, rootId, name, description, nullptr, information)))
    root_ = FindInSession(rootId);
  root = root_;
  return root ? S_OK : E_FAIL;
}

// ---- What it chooses ----

namespace {

using Components = std::vector<VekIPLMComponent_var>;

// Nothing when one of them is not loaded.
Components FindPathInSession(const VekListVal<VekPLMID>& path) {
  Components components;
  for (const VekPLMID& id : path) {
    components.push_back(FindInSession(id));
    // All or nothing: with a step left out, the path would no longer lead to the chosen object.
    if (!components.back()) return {};
  }
  return components;
}

// Gathers what is missing from all the paths and opens it in one go. The caller looks the paths up
// again afterwards to see what has arrived.
void OpenAll(const VekListVal<VekListVal<VekPLMID>>& paths) {
  VekOmbLoadingModeRuleSet rules;
  rules.ApplyPredefinedRules(VekOmbLoadingModeRuleSet::Mode0);
  VekAdpProtectedOpener opener(VekAdpProtectedCompletionParametersFactory::Integrity());
  VekPLMComponentData opened;
  VekOmbLifeCycleRootsBag roots;
  for (const VekListVal<VekPLMID>& path : paths)
    for (const VekPLMID& id : path)
      if (!FindInSession(id)) opener.AddElement(id);
  opener.CompleteAndOpen(opened, roots, &rules);
}

VekIDftLinkableObject_var BuildLink(VekIPLMNavOccurrence* root, const Components& components) {
  VekListValVekIPrdObject_var path;
  // Only instances and representation instances make up the path of an occurrence; other
  // components are left out. If none remains, the link is null.
  for (const VekIPLMComponent_var& component : components)
    if (VekIPLMNavInstance_var(component) || VekIPLMNavRepInstance_var(component)) path.Append(component);
  VekIDftLinkableObject_var link;
  if (path.Size()) VekDfsLinksToolbox::BuildDftLink(VekPLMOccurrenceWrapper(root, path), link.Receive());
  return link;
}

}  // namespace

HRESULT VekEDftAdvancedFilterInfo::GetLinkableObjects(VekListValVekIDftLinkableObject& links) {
  if (linksAreKnown_) {
    // Appends, so what the caller's list already holds stays in it.
    links.Append(links_);
    return S_OK;
  }
  VekPLMID id, rootId;
  VekListVal<Path> paths;
  VekOmxJsonObject information;
  if (!FindId(id)) return E_FAIL;
  const HRESULT rc = UbrNextGenFilterServices::ExecuteFilter(id, rootId, paths, 0, information);
  executionFailed_ = FAILED(rc) || !paths.Size();
  // When the filter succeeds without choosing anything, rc is a success although no link is
  // appended.
  if (executionFailed_) return rc;

  VekIPLMNavOccurrence_var root;
  VekDftGenNavigationServices::GetOccurrenceFromPrdObject(VekIPrdObject_var(FindInSession(rootId)), root);
  // One missing component in any path is enough to call OpenAll, which skips those that are
  // loaded.
  if (std::any_of(paths.begin(), paths.end(),
                  [](const Path& path) { return FindPathInSession(path).empty(); }))
    OpenAll(paths);
  links_.RemoveAll();
  // The paths are looked up anew, since OpenAll may have completed them. One that still has a gap
  // gives a null link and is dropped; the others remain.
  for (const Path& path : paths)
    if (VekIDftLinkableObject_var link = BuildLink(root, FindPathInSession(path))) links_.Append(link);
  linksAreKnown_ = true;
  links.Append(links_);
  return rc;
}

HRESULT VekEDftAdvancedFilterInfo::GetUpdateStamp(int* stamp) {
  if (!stamp) return E_INVALIDARG;
  VekListValVekIDftLinkableObject links;
  if (executionFailed_) return E_FAIL;
  // The sum is taken once, so a later change in a product shows only after Reset.
  if (stamp_ == kNotComputed) {
    // The second test is needed because a filter that chooses nothing can still answer with
    // success.
    if (FAILED(GetLinkableObjects(links)) || executionFailed_) return E_FAIL;
    // Unsigned, because signed overflow would be undefined: 0xFFFFFFFF + 2 gives 1. The order of
    // the links does not change the sum.
    unsigned sum = 0;  // wraps
    for (const VekIDftLinkableObject_var& link : links) {
      VekIPrdObject_var product = link->GetLinkedObject(0);
      // For an occurrence, the stamp is read from its related product.
      if (VekIPLMNavOccurrence_var occurrence = product)
        occurrence->GetRelatedObject(VekIPrdObject::ClassId(), product.ReceiveAny());
      if (product) sum += static_cast<unsigned>(VekDftGenUpdateStampServices::GetPrdObjectTS(product));
    }
    stamp_ = static_cast<int>(sum);
  }
  *stamp = stamp_;
  return S_OK;
}

HRESULT VekEDftAdvancedFilterInfo::Reset() {
  // All of this has to go together. If linksAreKnown_ stayed true, GetLinkableObjects would hand
  // out the emptied list as the answer; if stamp_ stayed, it would describe links that are gone.
  stamp_ = kNotComputed;
  links_.RemoveAll();
  root_ = nullptr;
  linksAreKnown_ = executionFailed_ = false;
  name_ = kUnnamed;
  return E_FAIL;
}
