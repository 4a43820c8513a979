// A filter that a view keeps as a feature: its link to the filter itself, and what that chose last.
#include "interfaces/view_filters.h"
#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/links.h"
#include "startup/alias.h"

namespace {

using Links = VekIDftGenViewLinks::Links;

// Keeps a filter inside a view as stored attributes: a link to the filter, its name and stamp on a
// child link feature, and the list of chosen objects on the filter feature itself. Setting a
// filter stores the link and then chooses; updating resolves the stored link and chooses again by
// the same path. The check for being up to date compares the stored stamp with the filter's
// present one. Filters that offer VekIDftAdvancedFilterInfo answer for themselves, and the others
// go through the PVS services and the root of the view.
constexpr char kLink[] = "LinkOnFilter", kResults[] = "ResultLinks", kFilter[] = "LinkToPLMFilter",
               kName[] = "FilterName", kStamp[] = "TimeStampFilter";

// One key, for whoever opens the drawing.
HRESULT HandOutKey(const VekISpecAttrAccess_var& feature, const char* attribute, VekISpecAttrAccess** access,
                   VekISpecAttrKey*** keys, int* count, unsigned char* mandatory) {
  // The outputs are written only after the key has been found, so a failure up to that point
  // leaves the caller's variables untouched.
  if (!access || !keys || !count || !mandatory) return E_INVALIDARG;
  const VekISpecAttrKey_var key = feature ? feature->GetAttrKey(attribute) : VekISpecAttrKey_var();
  if (!key) return E_FAIL;
  *keys = new VekISpecAttrKey*[1];
  // The array has a single slot and is allocated with new[]; it passes to the caller together with
  // the key in it.
  key.GiveTo(*keys);
  *count = 1;
  *mandatory = 1;
  return feature.GiveTo(access);
}

HRESULT GetStampOf(const VekBaseUnknown_var& filter, int& stamp) {
  // An advanced filter is asked directly and its answer is final, even a failure; there is no
  // second try through the PVS result.
  if (VekIDftAdvancedFilterInfo_var advanced = filter) return advanced->GetUpdateStamp(&stamp);
  VekIWSPPVSResult_var result;
  if (FAILED(VekDftGenPVSServices::GetPVSResult(VekIWSPPVS_var(filter), result)) || !result) return E_FAIL;
  return result->GetUpdateStamp(&stamp);
}

}  // namespace

// Holds no fields: whatever must last is written to attributes of the feature, so two instances on
// the same feature see the same state.
class VekEDftGenFilterImpl : public VekIDftGenFilter, public VekIDftExternalLinkForOpen {
  VEK_COMPONENT(VekEDftGenFilterImpl)
 public:
  HRESULT SetFilterObject(VekBaseUnknown* filter) override;
  HRESULT GetFilterObject(const IID& iid, void** filter) override;
  HRESULT GetFilterName(VekUnicodeString& name) override;
  HRESULT GetResultLinks(Links& links) override;
  HRESULT IsUpToDate(bool* upToDate) override;
  HRESULT Update() override;
  HRESULT IsOnViewRoot(bool* onRoot) override;
  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override {
    return HandOutKey(GetImpl(0), kResults, access, keys, count, mandatory);
  }

 private:
  VekISpecAttrAccess_var LinkFeature() { return VekFields(GetImpl(0)).GetFeature(kLink); }
  // Null stands for every failure, because GetFilterObject clears its output before it tries
  // anything. The call may open a component, so even a plain question such as IsOnViewRoot can
  // cause loading.
  VekBaseUnknown_var Filter() {
    VekBaseUnknown_var filter;
    GetFilterObject(IID_IUnknown, filter.ReceiveAny());
    return filter;
  }
  VekIPrdObject_var ViewRoot();
  bool LostAllChosen(const VekBaseUnknown_var& filter);
  HRESULT ChooseAnew(const VekBaseUnknown_var& filter, const VekUnicodeString& name);
  HRESULT List(const VekBaseUnknown_var& filter, Links& chosen);
};
VEK_EXTENSION(VekEDftGenFilterImpl, VekCodeExtension, "DrwGenFilter")
VEK_ANSWERS(VekEDftGenFilterImpl, VekIDftGenFilter)
VEK_ANSWERS(VekEDftGenFilterImpl, VekIDftExternalLinkForOpen)

class VekEDftGenLinkOnFilterImpl : public VekIDftExternalLinkForOpen {
  VEK_COMPONENT(VekEDftGenLinkOnFilterImpl)
 public:
  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override {
    return HandOutKey(GetImpl(0), kFilter, access, keys, count, mandatory);
  }
};
VEK_EXTENSION(VekEDftGenLinkOnFilterImpl, VekCodeExtension, "DrwGenLinkOutOfBundle")
VEK_ANSWERS(VekEDftGenLinkOnFilterImpl, VekIDftExternalLinkForOpen)

VekIPrdObject_var VekEDftGenFilterImpl::ViewRoot() {
  const VekISpecObject_var feature = GetImpl(0);
  // The feature has to lie directly below the links of the view, since only its father is asked
  // for the root. With any other father the root is null.
  const VekIDftGenViewLinks_var links = feature->GetFather();
  VekIPrdObject_var root;
  if (links) links->GetRootContext(root.Receive());
  return root;
}

// ---- What it chooses ----

HRESULT VekEDftGenFilterImpl::List(const VekBaseUnknown_var& filter, Links& chosen) {
  // An advanced filter lists its objects without needing the root of the view, so it still works
  // when ViewRoot gives null.
  if (VekIDftAdvancedFilterInfo_var advanced = filter) return advanced->GetLinkableObjects(chosen);
  const VekIPrdObject_var root = ViewRoot();
  VekIPLMNavOccurrence_var top;
  // The PVS search needs both the root product and its occurrence; without either one the choice
  // fails and ChooseAnew keeps the old results.
  if (!root || FAILED(VekDftGenNavigationServices::GetOccurrenceFromPrdObject(root, top)) || !top)
    return E_FAIL;
  return VekDftGenViewLinksToolBox::GetObjectInViewFromPVS(VekIWSPPVS_var(filter), root, top, chosen);
}

HRESULT VekEDftGenFilterImpl::ChooseAnew(const VekBaseUnknown_var& filter, const VekUnicodeString& name) {
  const VekFields link(LinkFeature());
  // The name is stored before the filter is evaluated, so it is renewed even when the choice then
  // fails.
  link.SetString(kName, name);
  Links chosen;
  int stamp = 0;
  if (HRESULT rc = List(filter, chosen); FAILED(rc)) return rc;
  const VekISpecAttrAccess_var own = GetImpl(0);
  const VekISpecAttrKey_var results = own->GetAttrKey(kResults);
  // The old results go only after List has succeeded. Moving this up would lose them whenever the
  // filter cannot be evaluated.
  own->Unset(results);
  for (const VekIDftLinkableObject_var& one : chosen)
    if (one) VekDfsLinksToolbox::SetExternalObject(one, own, results);
  // A missing stamp does not make the choice fail, because the results are already stored.
  // IsUpToDate has its own branch for filters without a stamp.
  GetStampOf(filter, stamp);
  link.SetInteger(kStamp, stamp);
  return S_OK;
}

HRESULT VekEDftGenFilterImpl::SetFilterObject(VekBaseUnknown* filter) {
  if (!filter) return E_INVALIDARG;
  const VekILinkableObject_var linkable = filter;
  // Both conditions are tested before anything is written, so an unsuitable object leaves the
  // present link and results as they are.
  if (!linkable || !VekDftGenPVSServices::IsFilter(filter)) return E_FAIL;
  const VekISpecAttrAccess_var link = LinkFeature();
  if (!link) return E_FAIL;
  VekBaseUnknown_var universal;
  VekOmbCuteUniversalLink::Create(linkable, universal.Receive());
  // What is stored is the universal link made from the filter, not the filter itself.
  // GetFilterObject therefore has to be ready to resolve it in two ways.
  if (HRESULT rc = link->SetExternalObject(link->GetAttrKey(kFilter), universal); FAILED(rc)) return rc;
  VekUnicodeString name = GetAliasOf(filter);
  if (VekIDftAdvancedFilterInfo_var advanced = filter) advanced->GetFilterName(name);
  return ChooseAnew(filter, name.IsEmpty() ? "NOName" : name);
}

HRESULT VekEDftGenFilterImpl::Update() {
  const VekBaseUnknown_var filter = Filter();
  // The link feature is required here because ChooseAnew writes the name and the stamp to it.
  if (!filter || !VekDftGenPVSServices::IsFilter(filter) || !LinkFeature()) return E_INVALIDARG;
  VekUnicodeString name = GetAliasOf(filter);
  const VekIDftAdvancedFilterInfo_var advanced = filter;
  // The alias comes first, then the name that an advanced filter gives itself, and "NOName" when
  // both are empty, so the stored name is not empty.
  if (name.IsEmpty() && advanced) advanced->GetFilterName(name);
  return ChooseAnew(filter, name.IsEmpty() ? "NOName" : name);
}

// ---- What it knows ----

HRESULT VekEDftGenFilterImpl::GetFilterObject(const IID& iid, void** filter) {
  constexpr int kAsItStands = 2, kMayOpen = 0, kForFilters = 75517984;
  if (!filter) return E_INVALIDARG;
  *filter = nullptr;
  const VekISpecAttrAccess_var link = LinkFeature();
  const VekISpecAttrKey_var key = link ? link->GetAttrKey(kFilter) : VekISpecAttrKey_var();
  VekBaseUnknown_var object;
  if (!key) return E_FAIL;
  // The first try takes the object as the link gives it in mode 2. Only when that yields nothing
  // does the costlier way below start, which opens the component.
  if (SUCCEEDED(link->GetExternalObject(key, 0, kAsItStands, object)) && object)
    return object->QueryInterface(iid, filter);
  // What this mode returns is not handed out directly: it serves to find the component, and the
  // opened component is what the caller gets.
  if (FAILED(link->GetExternalObject(key, 0, kMayOpen, object)) || !object) return E_FAIL;

  VekIPLMLinkable_var linkable;
  VekIPLMComponent_var component;
  VekListValVekBaseUnknown_var opened;
  if (FAILED(VekInstantiateComponent("VekPLMLinkable", VekIPLMLinkable::ClassId(), linkable.ReceiveAny())) ||
      FAILED(linkable->GetPLMComponent(object, component.Receive())) ||
      FAILED(VekPLMServices::GetOpenServices()->Open({component.Get()}, VekVUDNavOpenParameters(kForFilters),
                                                     1, 0, opened)) ||
      !opened.Size())
    return E_FAIL;
  // These lists count from 1, so this is the first opened object; the size was tested above.
  return opened[1]->QueryInterface(iid, filter);
}

HRESULT VekEDftGenFilterImpl::GetFilterName(VekUnicodeString& name) {
  const VekFields link(LinkFeature());
  // Fails when no name was ever stored, which lets a caller tell this from a name that is there.
  if (!link.Has(kName)) return E_FAIL;
  name = link.GetString(kName);
  return S_OK;
}

HRESULT VekEDftGenFilterImpl::GetResultLinks(Links& links) {
  const VekISpecAttrAccess_var own = GetImpl(0);
  const VekISpecAttrKey_var key = own->GetAttrKey(kResults);
  if (!key) return E_FAIL;
  // Results are appended to what the caller's list already holds. Links that do not resolve are
  // left out without an error, so the list can be shorter than the stored one: with three stored
  // and one broken, two are appended.
  for (int i = 1, count = own->GetListSize(key); i <= count; ++i) {
    VekIDftLinkableObject_var link;
    if (SUCCEEDED(VekDfsLinksToolbox::GetExternalObject(own, key, i, 3, 0, nullptr, link.Receive())) && link)
      links.Append(link);
  }
  return S_OK;
}

HRESULT VekEDftGenFilterImpl::IsOnViewRoot(bool* onRoot) {
  if (!onRoot) return E_INVALIDARG;
  *onRoot = false;
  const VekBaseUnknown_var filter = Filter();
  if (!filter || !VekDftGenPVSServices::IsFilter(filter)) return E_FAIL;
  const VekIDftAdvancedFilterInfo_var advanced = filter;
  VekIPrdObject_var filtered;
  // A filter that cannot tell its root is answered with S_OK and false, not with an error.
  if (FAILED(advanced ? advanced->GetFilteredRoot(filtered)
                      : VekDftGenPVSServices::GetPVSFilteredRoot(VekIWSPPVS_var(filter), filtered)))
    return S_OK;
  // A filter without a root of its own counts as lying on the root of the view.
  const VekIPrdObject_var root = ViewRoot();
  *onRoot = !filtered || filtered == root;
  return root ? S_OK : E_FAIL;
}

// An advanced filter that chooses nothing has no stamp, just as one that fails.
bool VekEDftGenFilterImpl::LostAllChosen(const VekBaseUnknown_var& filter) {
  const VekIDftAdvancedFilterInfo_var advanced = filter;
  Links chosen;
  // The test is for S_OK exactly, so another success code is not taken as proof of an empty
  // choice. Stored results must exist too, as otherwise nothing was lost.
  return advanced && VekFields(GetImpl(0)).IsSet(kResults) && advanced->GetLinkableObjects(chosen) == S_OK &&
         !chosen.Size();
}

HRESULT VekEDftGenFilterImpl::IsUpToDate(bool* upToDate) {
  if (!upToDate) return E_INVALIDARG;
  *upToDate = true;
  bool onRoot = false;
  const VekBaseUnknown_var filter = Filter();
  // The return value can be ignored because onRoot starts as false; a filter whose root cannot be
  // told then ends at the next test.
  IsOnViewRoot(&onRoot);
  // With no usable filter, or one on another root, the feature is reported as up to date.
  if (!filter || !VekDftGenPVSServices::IsFilter(filter) || !onRoot) return S_OK;
  // Stamps are tested for equality, not order, so a lower stamp than the stored one also means out
  // of date.
  int stamp = 0;
  if (FAILED(GetStampOf(filter, stamp))) {
    *upToDate = !LostAllChosen(filter);
    // S_FALSE tells the caller that no stamps were compared and that the answer rests on the lost
    // results alone.
    return S_FALSE;
  }
  *upToDate = stamp == VekFields(LinkFeature()).GetInteger(kStamp);
  return S_OK;
}
