// Filters that restrict a view to a part of its product.
//
// A view has them in one of two forms. A workspace filter is one of its links: a copy that the product keeps
// for drawings. An advanced filter has a feature below the links, which remembers what it chose.
#include "interfaces/view_filters.h"

#include "api/view_modification.h"
#include "links/link_table.h"
#include "links/pvs_services.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/loading.h"
#include "platform/products/structure.h"
#include "startup/alias.h"
#include "startup/switches.h"

namespace {

// Name of the list attribute that the links feature carries for its advanced filters.
// CreateFeature and AddFilter both add the attribute before they append to it, and CopyFilter
// unsets it on its target before refilling.
constexpr char kFilters[] = "ListOfGenFilters";

// Null when the feature is no view or gives no links. The answer of GetViewLinks is not looked at,
// so callers have to test the handle itself.
VekIDftGenViewLinks_var LinksOfFiltered(VekBaseUnknown* feature) {
  const VekIDftGenView_var view = feature;
  VekIDftGenViewLinks_var links;
  if (view) view->GetViewLinks(links.Receive());
  return links;
}

// Keeps the order of the list. An entry that does not answer VekIDftGenFilter is left out, so the
// result may be shorter than the list.
std::vector<VekIDftGenFilter_var> ListFilterFeatures(const VekIDftGenViewLinks_var& links) {
  std::vector<VekIDftGenFilter_var> filters;
  for (const VekIDftGenFilter_var filter : VekFields(links).GetFeatures(kFilters))
    if (filter) filters.push_back(filter);
  return filters;
}

// Positions of the links that lead to workspace filters, and these.
struct LinkedFilter {
  // Counted from 1 among all positive links, not among the filters. With links {product, A, B},
  // filter A has position 2 and B has 3. Remove needs this number to take out the right link.
  int position;
  VekIWSPPVS_var filter;
};
// Asks each link for its linked object. A link to anything but a workspace filter converts to a
// null handle and is skipped, though it still counts for the positions.
std::vector<LinkedFilter> ListLinkedFilters(const VekIDftGenViewLinks::Links& links) {
  std::vector<LinkedFilter> filters;
  for (int i = 1; i <= links.Size(); ++i)
    if (VekIWSPPVS_var filter = links[i]->GetLinkedObject(0)) filters.push_back({i, filter});
  return filters;
}

// The filter, ready to be changed; null when it may not be, or is none.
VekBaseUnknown_var OpenFilter(VekBaseUnknown* object) {
  VekAdpProtectedOpener opener(VekAdpProtectedCompletionParametersFactory::Authoring());
  VekOmbLoadingModeRuleSet rules;
  rules.ApplyPredefinedRules(VekOmbLoadingModeRuleSet::Mode0);
  VekPLMComponentData opened;
  VekOmbLifeCycleRootsBag roots;
  VekBaseUnknown_var filter;
  if (FAILED(opener.AddElement(object)) || FAILED(opener.CompleteAndOpen(opened, roots, &rules)))
    return nullptr;
  // The caller goes on with the object that the opener hands out, not with the one it passed in.
  opened.GetComponent(IID_IUnknown, filter.ReceiveAny());
  // The kind is checked only after opening, so an object that opens well but is no filter also
  // ends as null, and Apply answers E_FAIL.
  return VekDftGenPVSServices::IsFilter(filter) ? filter : VekBaseUnknown_var();
}

// An object that answers both interfaces is treated as an advanced filter. The root stays null
// when it answers neither, and Fits then refuses it.
VekIPrdObject_var RootOfFilter(const VekBaseUnknown_var& filter) {
  VekIPrdObject_var root;
  if (VekIDftAdvancedFilterInfo_var advanced = filter)
    advanced->GetFilteredRoot(root);
  else if (VekIWSPPVS_var workspace = filter)
    VekDftGenPVSServices::GetPVSFilteredRoot(workspace, root);
  return root;
}

// Does the work for both view interfaces below. An object is made for one call: it holds the view
// and its links, but reads the filters and the root anew each time they are asked for, since its
// own methods change them.
class FiltersOfView {
 public:
  explicit FiltersOfView(VekBaseUnknown* feature) : view_(feature), links_(LinksOfFiltered(feature)) {}

  HRESULT Apply(VekBaseUnknown* object, bool replaces, bool update);
  HRESULT ApplyAll(VekIUnknownListImpl* filters);
  HRESULT RemoveAll(bool update);
  // The position counts workspace filters from 1, as in GetName and GetExpandSpecification.
  HRESULT Remove(int position, bool update);
  HRESULT Count(unsigned* count) const;
  HRESULT IsFiltered(bool* filtered) const;
  HRESULT GetName(int position, VekUnicodeString& name) const;
  HRESULT GetExpandSpecification(int position, VekAdpPLMExpandSpecification** specification) const;

 private:
  // Empty when the view has no links. RemoveAll, Remove, GetName and GetExpandSpecification rely
  // on this: they return an error on an empty list before they touch links_ or an element.
  std::vector<LinkedFilter> Linked() const {
    VekIDftGenViewLinks::Links links;
    if (links_) links_->GetPositiveLinks(links);
    return ListLinkedFilters(links);
  }
  VekIPrdObject_var Root() const {
    VekIPrdObject_var root;
    if (links_) links_->GetRootContext(root.Receive());
    return root;
  }
  // A view that shows nothing yet takes the root of its first filter.
  bool Fits(const VekIPrdObject_var& root) const {
    // For a view with root P, a filter on P fits and one on Q does not. A view without a root
    // takes either. A filter without a root fits nowhere.
    const VekIPrdObject_var own = Root();
    return root && (!own || own == root);
  }
  // A view that cannot be asked counts as up to date, so ApplyCopy then answers S_FALSE instead of
  // finishing again.
  bool IsUpToDate() const {
    bool upToDate = true;
    const VekIDftGenViewUpdate_var updated = view_;
    if (updated) updated->IsViewUpToDate(&upToDate);
    return upToDate;
  }
  HRESULT ApplyCopy(const VekIWSPPVS_var& filter, bool replaces, bool update);
  HRESULT ApplyFeature(const VekBaseUnknown_var& filter, bool replaces);
  VekIDftGenFilter_var CreateFeature();
  // Last step after the links have changed. Without an update now, or where the view has no update
  // interface, the view is marked so that the change is not lost from sight.
  HRESULT Finish(bool update) const {
    const VekIDftGenViewUpdate_var updated = view_;
    return update && updated ? updated->UpdateView(1) : MarkOutOfDate(view_);
  }

  VekIDftGenView_var view_;
  VekIDftGenViewLinks_var links_;
};

// ---- Adding ----

HRESULT FiltersOfView::Apply(VekBaseUnknown* object, bool replaces, bool update) {
  if (!object) return E_INVALIDARG;
  // The links are tested first, so for a feature that is no view the filter is not even opened.
  const VekBaseUnknown_var filter = links_ ? OpenFilter(object) : VekBaseUnknown_var();
  if (!filter) return E_FAIL;
  // Only a workspace filter can be linked as a copy. Advanced filters become features, and so do
  // workspace filters when the switch is on. The update flag matters for the copy alone.
  const VekIWSPPVS_var workspace = filter;
  return workspace && !Switch::DISABLE_COPY_FILTERS ? ApplyCopy(workspace, replaces, update)
                                                    : ApplyFeature(filter, replaces);
}

HRESULT FiltersOfView::ApplyCopy(const VekIWSPPVS_var& filter, bool replaces, bool update) {
  // Asked first: a refusal must not leave a copy behind. The first filter may lead the view to its own
  // product.
  const VekIPrdObject_var root = RootOfFilter(filter);
  // The two forms are not mixed: a view with filter features takes no copy. When adding, the
  // filter must have the root of the view. When replacing, the root is not compared, but a view
  // with a CreationOriginConfig other than 0 refuses.
  if (!ListFilterFeatures(links_).empty() ||
      (replaces ? VekFields(view_).GetInteger("CreationOriginConfig") != 0 : !Fits(root)))
    return E_FAIL;
  VekIWSPPVS_var copy;
  VekIDftLinkableObject_var link;
  // S_FALSE is a success as well: the copy is then brought up to date, and the code goes on to
  // link it.
  const HRESULT made =
      VekDftGenPVSServices::InstanciatePVSRef(VekIPLMComponent_var(root), filter, nullptr, copy.Receive());
  if (made == S_FALSE) VekDftGenPVSServices::UpdateCopy(filter, "");  // the filter may have changed since
  if (FAILED(made) ||
      FAILED(VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(copy), root,
                                                 VekListValVekIPrdObject_var(), nullptr, link.Receive())))
    return E_FAIL;
  VekIDftGenViewLinks::Links shown;
  // Read before the new link is added, to find out whether the view has this copy already. Adding
  // A to {A, B} changes nothing. Replacing {A, B} by A must still go on, because B has to go; only
  // {A} alone counts as done. The answer is S_FALSE if the view is also up to date.
  links_->GetPositiveLinks(shown);
  for (const LinkedFilter& known : ListLinkedFilters(shown))
    if (known.filter == copy && (!replaces || shown.Size() == 1))  // it shows that already
      return IsUpToDate() ? S_FALSE : Finish(update);
  if (replaces) {
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    sources->Add(0, link);
    const VekIDftGenViewModification_var modification = view_;
    // ReplaceLinks gets the update flag itself, so Finish is not called on this way.
    return modification ? modification->ReplaceLinks(sources, update) : E_FAIL;
  }
  const HRESULT rc = links_->AddPositiveLink(link);
  return FAILED(rc) ? rc : Finish(update);
}

// Adds a filter feature, or puts it in place of those before. Apply and ApplyAll have both tested
// links_ already; it is used here without another check.
HRESULT FiltersOfView::ApplyFeature(const VekBaseUnknown_var& filter, bool replaces) {
  const VekIPrdObject_var root = RootOfFilter(filter);
  // Asked before anything changes, so a filter of another product leaves links and features as
  // they were.
  if (!Fits(root)) return E_FAIL;
  // The view has no product yet: its links give way to one link to the root of the filter.
  if (!Root()) {
    links_->RemoveAllLinks();
    links_->AddPositiveLink(root);
  }
  // It may choose others now than when a view last asked.
  if (const VekIDftAdvancedFilterInfo_var advanced = filter) advanced->Reset();
  // Must be read before CreateFeature, which appends to the same list. Read later, it would
  // contain the new feature, and replacing would remove that too.
  const std::vector<VekIDftGenFilter_var> before = ListFilterFeatures(links_);
  const VekIDftGenFilter_var feature = CreateFeature();
  if (!feature) return E_FAIL;
  const HRESULT rc = feature->SetFilterObject(filter);
  // Adding ends here. When replacing {A} by B, success removes A and leaves B; failure removes B
  // and leaves A, so the view keeps the filter it had.
  if (!replaces) return rc;
  // One that fails takes the place of none.
  for (const VekIDftGenFilter_var& unwanted : SUCCEEDED(rc) ? before : std::vector{feature})
    VekISpecObject_var(links_)->Remove(VekISpecObject_var(unwanted));
  return rc;
}

// Makes an empty filter feature and appends it to the list; the caller still has to give it its
// filter object.
VekIDftGenFilter_var FiltersOfView::CreateFeature() {
  const VekISpecObject_var view = view_;
  VekISpecObject_var feature;
  // The feature is made in the container of the view itself, from the start-up of the catalog.
  if (FAILED(VekOsmSUHandler("DrwGenFilter", "", "DraftGenCatalog.feat")
                 .Instanciate(feature, view->GetFeatContainer())))
    return nullptr;
  // The list attribute has to exist before a feature can be appended to it.
  VekISpecObject_var(links_)->AddListAttribute(kFilters, VekComponentAttribute);
  VekFields(links_).AddFeature(kFilters, feature);
  return feature;
}

HRESULT FiltersOfView::ApplyAll(VekIUnknownListImpl* filters) {
  unsigned count = 0;
  if (!filters) return E_INVALIDARG;
  // The order matters: Count fills count before it is compared with 0. An empty list is an error,
  // not a success with nothing to do.
  if (!links_ || FAILED(filters->Count(&count)) || !count) return E_FAIL;
  HRESULT rc = S_OK;
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var filter;
    filters->Item(i, filter.Receive());
    // One failure does not stop the rest. If the second of three filters has another root, the
    // first and third are still added and the answer is E_FAIL. The items go straight to
    // ApplyFeature, without OpenFilter, so workspace filters become features here too.
    if (!filter || FAILED(ApplyFeature(filter, false))) rc = E_FAIL;
  }
  return rc;
}

// ---- Removing ----

HRESULT FiltersOfView::RemoveAll(bool update) {
  // Looks at linked workspace filters only; a view that has none of them gets E_FAIL, even if it
  // has filter features.
  if (Linked().empty()) return E_FAIL;
  // Has to be read while the links are still there, since it is asked of them.
  const VekIPrdObject_var root = Root();
  if (!root) return S_OK;
  // The single link to the root puts the whole product back in the view.
  links_->RemoveAllLinks();
  links_->AddPositiveLink(root);
  return Finish(update);
}

HRESULT FiltersOfView::Remove(int position, bool update) {
  const std::vector<LinkedFilter> filters = Linked();
  if (position < 1 || position > static_cast<int>(filters.size())) return E_INVALIDARG;
  // Taking out the last filter must not leave the view without a link, so RemoveAll links the root
  // instead.
  if (filters.size() == 1) return RemoveAll(update);
  VekIDftGenViewLinks::Links links;
  if (FAILED(links_->GetPositiveLinks(links))) return E_FAIL;
  // From the number of the filter to that of its link: with links {product, A, B}, removing filter
  // 2 takes filters[1], which is B at position 3.
  links.RemovePosition(filters[position - 1].position);
  links_->ReplacePositiveLinks(links);
  return Finish(update);
}

// ---- Reading ----

HRESULT FiltersOfView::Count(unsigned* count) const {
  // Counts linked workspace filters, not filter features; HasFilterFeatures tells about those. The
  // count is written, as 0, even when the answer is E_FAIL for lack of links.
  if (!count) return E_INVALIDARG;
  *count = static_cast<unsigned>(Linked().size());
  return links_ ? S_OK : E_FAIL;
}
HRESULT FiltersOfView::IsFiltered(bool* filtered) const {
  unsigned count = 0;
  if (!filtered) return E_INVALIDARG;
  // The flag is set even if Count fails, and is then false.
  const HRESULT rc = Count(&count);
  *filtered = count > 0;
  return rc;
}

HRESULT FiltersOfView::GetName(int position, VekUnicodeString& name) const {
  const std::vector<LinkedFilter> filters = Linked();
  // A position outside 1 to the number of filters is refused here, which also covers a view
  // without filters. E_FAIL is left for a filter that has no alias.
  if (position < 1 || position > static_cast<int>(filters.size())) return E_INVALIDARG;
  const VekIAlias_var named = filters[position - 1].filter;
  if (!named) return E_FAIL;
  name = named->GetAlias();
  return S_OK;
}

HRESULT FiltersOfView::GetExpandSpecification(int position,
                                              VekAdpPLMExpandSpecification** specification) const {
  const std::vector<LinkedFilter> filters = Linked();
  if (!specification || position < 1 || position > static_cast<int>(filters.size())) return E_INVALIDARG;
  return VekDftGenPVSServices::NewExpandSpecification(filters[position - 1].filter, specification);
}

}  // namespace

// ---- The interfaces of a view ----

class VekEDftGenFilteredView : public VekIDftGenFilteredView {
  VEK_COMPONENT(VekEDftGenFilteredView)
 public:
  HRESULT ApplyComponentFilters(VekBaseUnknown* filter, bool update) override {
    // This interface knows one filter at a time, so a new one replaces what was there.
    return View().Apply(filter, true, update);
  }
  HRESULT RemoveFilters(bool update) override { return View().RemoveAll(update); }
  HRESULT IsFiltered(bool* filtered) override { return View().IsFiltered(filtered); }
  HRESULT GetPLMExpandSpecification(VekAdpPLMExpandSpecification** specification) override {
    // Where the view has several filters, the first in the order of the links answers. Without
    // one, the answer is E_INVALIDARG, and the same holds for GetFilterName.
    return View().GetExpandSpecification(1, specification);
  }
  HRESULT GetFilterName(VekUnicodeString& name) override { return View().GetName(1, name); }

 private:
  FiltersOfView View() { return FiltersOfView(GetImpl(0)); }
};
VEK_EXTENSION(VekEDftGenFilteredView, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenFilteredView, VekIDftGenFilteredView)

class VekEDftGenMultiFilteredView : public VekIDftGenMultiFilteredView,
                                    public VekIDftInternalGenMultiFilteredView {
  VEK_COMPONENT(VekEDftGenMultiFilteredView)
 public:
  HRESULT ApplyComponentFilters(VekBaseUnknown* filter, bool update) override {
    // Starts as false because the answer of IsFiltered is not tested. The first workspace filter
    // takes the place of what the view shows; those after it are added beside it.
    bool isFiltered = false;
    IsFiltered(&isFiltered);
    return View().Apply(filter, !isFiltered, update);
  }
  HRESULT RemoveFilters(bool update) override { return View().RemoveAll(update); }
  HRESULT RemoveFilter(int position, bool update) override { return View().Remove(position, update); }
  HRESULT IsFiltered(bool* filtered) override { return View().IsFiltered(filtered); }
  HRESULT GetNbFilters(unsigned* count) override { return View().Count(count); }
  HRESULT GetPLMExpandSpecification(int position, VekAdpPLMExpandSpecification** specification) override {
    return View().GetExpandSpecification(position, specification);
  }
  HRESULT GetFilterName(int position, VekUnicodeString& name) override {
    return View().GetName(position, name);
  }

  // ---- Filter features
  HRESULT ApplyFilterList(VekIUnknownListImpl* filters) override { return View().ApplyAll(filters); }
  HRESULT HasFilterFeatures(bool* hasSome) override;
  HRESULT GetFilterResultLinks(VekListValVekIDftLinkableObject& links) override;
  HRESULT GetFilterObjects(VekIUnknownListImpl** filters) override;
  HRESULT GetFilterNames(VekListValVekUnicodeString& names) override;
  // This view is the source; the argument is the links feature of the view that receives the
  // copies.
  HRESULT CopyFilter(VekISpecObject* viewLinks) override;
  HRESULT AddFilter(VekIDftGenFilter* filter) override;
  HRESULT AreFiltersUpToDate(bool* upToDate) override;
  HRESULT UpdateFilters() override;

 private:
  FiltersOfView View() { return FiltersOfView(GetImpl(0)); }
  VekIDftGenViewLinks_var Links() { return LinksOfFiltered(GetImpl(0)); }
  // Closing answer of most readers below. It lets a caller tell a view without the list, E_FAIL,
  // from one whose list gave nothing, S_OK.
  HRESULT HasList() { return VekFields(Links()).Has(kFilters) ? S_OK : E_FAIL; }
};
VEK_EXTENSION(VekEDftGenMultiFilteredView, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenMultiFilteredView, VekIDftGenMultiFilteredView)
VEK_ANSWERS(VekEDftGenMultiFilteredView, VekIDftInternalGenMultiFilteredView)

HRESULT VekEDftGenMultiFilteredView::HasFilterFeatures(bool* hasSome) {
  if (!hasSome) return E_INVALIDARG;
  *hasSome = VekFields(Links()).IsSet(kFilters);
  return Links() ? S_OK : E_FAIL;
}

HRESULT VekEDftGenMultiFilteredView::GetFilterResultLinks(VekListValVekIDftLinkableObject& links) {
  const std::vector<VekIDftGenFilter_var> filters = ListFilterFeatures(Links());
  VekListValVekIDftLinkableObject all;
  for (const VekIDftGenFilter_var& filter : filters) filter->GetResultLinks(all);
  // The result of a single filter is handed on as it is; only several filters can overlap and need
  // the table.
  if (filters.size() == 1) links = all;
  if (filters.size() < 2) return HasList();
  // Finds links again by their target. If one filter gives {A, B} and the next {B, C}, the caller
  // gets A, B, C, each at the place where it first came up.
  VekLinkTable<bool> known(VekHashOfTarget);
  for (const VekIDftLinkableObject_var& link : all) {
    if (known.Find(link)) continue;
    known.FindOrAdd(link);
    links.Append(link);
  }
  return S_OK;
}

HRESULT VekEDftGenMultiFilteredView::GetFilterObjects(VekIUnknownListImpl** filters) {
  if (!filters) return E_FAIL;
  const VekHandle<VekIUnknownListImpl> objects = new VekIUnknownListImpl;
  // Index of the next free place. It moves on only when an object was found, so if the second of
  // three filters has none, the others stand at 0 and 1 without a gap.
  unsigned count = 0;
  for (const VekIDftGenFilter_var& filter : ListFilterFeatures(Links())) {
    VekBaseUnknown_var object;
    if (SUCCEEDED(filter->GetFilterObject(IID_IUnknown, object.ReceiveAny())) && object)
      objects->Add(count++, object);
  }
  // The caller gets a list in each case from here on, an empty one too, even when the answer is
  // E_FAIL.
  objects.GiveTo(filters);
  return HasList();
}

HRESULT VekEDftGenMultiFilteredView::GetFilterNames(VekListValVekUnicodeString& names) {
  names.RemoveAll();
  for (const VekIDftGenFilter_var& filter : ListFilterFeatures(Links())) {
    VekUnicodeString name;
    filter->GetFilterName(name);
    // Each filter feature gets an entry, so names stay in step with the features. The list of
    // GetFilterObjects leaves some out and need not match by index.
    names.Append(name);
  }
  return HasList();
}

HRESULT VekEDftGenMultiFilteredView::AddFilter(VekIDftGenFilter* filter) {
  const VekISpecObject_var links = Links();
  if (!filter || !links) return E_FAIL;
  // Puts the given feature in the list as it is, without comparing roots. CopyFilter relies on
  // this for the copies it makes.
  links->AddListAttribute(kFilters, VekComponentAttribute);
  return VekFields(links).AddFeature(kFilters, filter);
}

HRESULT VekEDftGenMultiFilteredView::CopyFilter(VekISpecObject* viewLinks) {
  if (!viewLinks) return E_FAIL;
  if (viewLinks->IsEqual(Links())) return S_OK;  // it would lose what it is to get
  const VekISpecAttrAccess_var target = viewLinks;
  // The old filters of the target go first, so that it ends up with those of this view only.
  if (const VekISpecAttrKey_var known = target->GetAttrKey(kFilters)) target->Unset(known);
  // The links feature lies below its view, and AddFilter has to be asked of that view.
  const VekIDftInternalGenMultiFilteredView_var view = viewLinks->GetFather();
  HRESULT rc = S_OK;
  for (const VekIDftGenFilter_var& filter : ListFilterFeatures(Links())) {
    const VekIDftGenFilter_var copy = InstanciateForCopy(filter, "", nullptr, VekISpecObject::ClassName());
    // A filter that cannot be copied is passed over and the rest still follow; the answer is then
    // E_FAIL with a partly filled target.
    if (!view || !copy || FAILED(view->AddFilter(copy))) rc = E_FAIL;
  }
  return rc;
}

HRESULT VekEDftGenMultiFilteredView::AreFiltersUpToDate(bool* upToDate) {
  if (!upToDate) return E_INVALIDARG;
  *upToDate = true;
  // Stops at the first filter that is out of date, since a later one would overwrite the flag with
  // its own state.
  for (const VekIDftGenFilter_var& filter : ListFilterFeatures(Links()))
    if (filter->IsUpToDate(upToDate); !*upToDate) break;
  return HasList();
}

HRESULT VekEDftGenMultiFilteredView::UpdateFilters() {
  if (FAILED(HasList())) return E_FAIL;
  // S_FALSE says that there was nothing to do; one filter that had to be updated is enough for
  // S_OK.
  HRESULT rc = S_FALSE;
  for (const VekIDftGenFilter_var& filter : ListFilterFeatures(Links())) {
    // Set again for each filter, so that the state of the one before does not carry over.
    bool upToDate = true;
    filter->IsUpToDate(&upToDate);
    if (upToDate) continue;
    filter->Update();
    rc = S_OK;
  }
  return rc;
}
