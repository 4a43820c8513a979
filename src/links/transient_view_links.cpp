/*
 * Keeps the links of a view in memory, so that its content and stamp can be asked for before
 * anything is drawn. AddPositiveLink fills the list, replaces a user's filter by the objects it
 * selects, and settles the reference feature and root occurrence that the getters hand out. Stamp
 * and bounding box come from the analyzer interface of the same object, used between InitUse and
 * EndUse. ValuateDocStamp writes the stamp into the father of the view feature.
 */
#include "links/transient_view_links.h"

#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/link_services.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDftGenTmpViewLinks, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenTmpViewLinks, VekIDftGenViewLinks)
VEK_ANSWERS(VekDftGenTmpViewLinks, VekIDrwGenServicesAccess)
VEK_CREATES(VekDftGenTmpViewLinks)

// ---- The links ----

HRESULT VekDftGenTmpViewLinks::AddPositiveLink(VekBaseUnknown* object) {
  if (!object) {
    // A null is still counted, so that ValuateDocStamp later refuses to stamp a view with a lost
    // link. An object that merely cannot be linked returns E_NOINTERFACE and is not counted.
    ++broken_;
    return E_INVALIDARG;
  }
  VekIDftLinkableObject_var link = object;
  if (!link) return E_NOINTERFACE;
  const VekBaseUnknown_var pointed = link->GetLinkedObject(0);
  const VekIWSPPVS_var filter = pointed;
  const VekIDftAdvancedFilterInfo_var advanced = pointed;
  bool isOfUser = false;
  if (filter) VekDftGenPVSServices::IsNotADuplicatedFilter(filter, &isOfUser);
  // Plain objects, and filters that are not the user's own, stay as links. An advanced filter is
  // expanded even when isOfUser is false.
  if (!isOfUser && !advanced) {
    links_.Append(link);
    ComputeReferenceFeature();
    return S_OK;
  }
  VekIPrdObject_var root;
  if (filter)
    VekDftGenPVSServices::GetPVSFilteredRoot(filter, root);
  else
    advanced->GetFilteredRoot(root);
  SetReferenceFeature(root.Get(), true);
  // The root occurrence must be settled before the expansion, since GetObjectInViewFromPVS takes
  // it as an argument. If an earlier filter has set it, ComputeRootOccurrence keeps that one.
  ComputeRootOccurrence(root);
  if (filter)
    VekDftGenViewLinksToolBox::GetObjectInViewFromPVS(filter, root, rootOccurrence_, links_);
  else
    advanced->GetLinkableObjects(links_);
  return S_OK;
}

HRESULT VekDftGenTmpViewLinks::GetPositiveLinks(Links& links) {
  links.Append(links_);
  return links_.Size() ? S_OK : E_FAIL;
}

HRESULT VekDftGenTmpViewLinks::GetPositiveLinks(const IID& iid, VekIUnknownList** objects) {
  if (!objects) return E_INVALIDARG;
  VekIUnknownList_var found = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const VekIDftLinkableObject_var& link : links_) {
    const bool isLinkAsked = iid == VekIDftLinkableObject::ClassId();
    const VekBaseUnknown_var object = isLinkAsked ? VekBaseUnknown_var(link) : link->GetLinkedObject(1);
    if (!object || !object->Supports(iid)) continue;
    if (!isLinkAsked && Switch::DRW_GEN_VALID_PX2 && !VekDfsLinksToolbox::IsaR2xEntity(object))
      VekAssertionFailed("", "DRW_GEN_VALID_PX2 - INVALID GENERATIVE DATA", __FILE__, __LINE__);
    found->Add(count++, object);
  }
  // The list is handed over before the count is tested, so with E_FAIL the caller receives an
  // empty list. With three links of which two answer, positions 0 and 1 are filled and the result
  // is S_FALSE.
  found.GiveTo(objects);
  if (!count) return E_FAIL;
  return count == static_cast<unsigned>(links_.Size()) ? S_OK : S_FALSE;
}

HRESULT VekDftGenTmpViewLinks::GetNbBrokenLinks(unsigned* count) {
  if (!count) return E_INVALIDARG;
  *count = broken_;
  // E_FAIL means that no link is held and none is broken; the count of 0 is written all the same.
  return broken_ || links_.Size() ? S_OK : E_FAIL;
}

// ---- Where they lead on from ----

HRESULT VekDftGenTmpViewLinks::SetReferenceFeature(VekBaseUnknown* object, bool) {
  if (!object) return E_INVALIDARG;
  VekIDftLinkableObject_var link = object;
  if (!link)
    VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(object), nullptr, nullptr, link.Receive());
  // Replaces the former reference even when no link could be built: it is then null and E_FAIL is
  // returned.
  reference_ = link;
  return link ? S_OK : E_FAIL;
}

HRESULT VekDftGenTmpViewLinks::GetReferenceFeature(const IID& iid, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  return reference_ ? reference_->QueryInterface(iid, out) : E_FAIL;
}

void VekDftGenTmpViewLinks::ComputeRootOccurrence(const VekIPrdObject_var& root) {
  if (root && !rootOccurrence_)
    VekDftGenNavigationServices::GetOccurrenceFromPrdObject(root, rootOccurrence_);
}

HRESULT VekDftGenTmpViewLinks::GetRootOccurrence(VekIPLMNavOccurrence** occurrence) {
  if (!occurrence) return E_INVALIDARG;
  *occurrence = nullptr;
  VekIPrdObject_var root;
  if (!rootOccurrence_ && SUCCEEDED(GetRootContext(root.Receive()))) ComputeRootOccurrence(root);
  return rootOccurrence_ ? rootOccurrence_.GiveTo(occurrence) : E_FAIL;
}

HRESULT VekDftGenTmpViewLinks::SetRootOccurrence(VekIPLMNavOccurrence* occurrence) {
  rootOccurrence_ = occurrence;
  return S_OK;
}

// ---- What they tell of the model ----

HRESULT VekDftGenTmpViewLinks::GetStoredDocStamp(int* stamp) {
  if (!storedStamp_) return E_NOTIMPL;
  if (!stamp) return E_INVALIDARG;
  *stamp = storedStamp_;
  return S_OK;
}

HRESULT VekDftGenTmpViewLinks::ValuateDocStamp(int stamp) {
  if (!view_) return E_NOTIMPL;
  if (!stamp) {
    const VekIDftGenViewLinksAnalyzer_var analyzer = this;
    if (!analyzer) return E_NOINTERFACE;
    const VekDftGenContext_var context = new VekDftGenContext;
    context->AddDescription("Recherche_Status");
    int second = 0;
    analyzer->InitUse(context);
    analyzer->GetCumulatedTS(context, stamp, second);
    const HRESULT rc = analyzer->EndUse(context);
    if (FAILED(rc)) return rc;
    // The second call gets a stamp other than 0, so the recursion ends after one step. A computed
    // 0 cannot be passed on, since 0 asks for computing; it ends as E_FAIL.
    return stamp ? ValuateDocStamp(stamp) : E_FAIL;
  }
  unsigned broken = 0;
  const HRESULT rc = GetNbBrokenLinks(&broken);
  if (FAILED(rc)) return E_FAIL;
  // With broken links the drawing keeps the stamp it had.
  if (broken) return E_ACCESSDENIED;
  const VekISpecObject_var feature = view_;
  const VekISpecAttrAccess_var drawn = feature ? feature->GetFather() : VekISpecObject_var();
  if (drawn) drawn->SetInteger(VekKeySetDraftCatalog::GetKeyViewDocStamp(drawn), stamp);
  return rc;
}

HRESULT VekDftGenTmpViewLinks::GetView(VekIDftGenView** view) {
  if (!view) return E_INVALIDARG;
  *view = nullptr;
  return view_ ? view_.GiveTo(view) : E_FAIL;
}

HRESULT VekDftGenTmpViewLinks::GetBoundingBox(VekDftGenContext* context, VekMathBox** box) {
  if (!context || !box) return E_INVALIDARG;
  *box = nullptr;
  const VekIDftGenViewLinksAnalyzer_var analyzer = this;
  if (!analyzer) return E_NOINTERFACE;
  analyzer->InitUse(context);
  const HRESULT rc = analyzer->GetBoundingBox(context, box);
  // Closes InitUse whether or not a box was found; the caller gets the result of GetBoundingBox.
  analyzer->EndUse(context);
  return rc;
}
