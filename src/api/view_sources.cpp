// What a view shows is replaced, or handed on to another one, together with what the user changed.
#include <optional>

#include "api/view_modification.h"
#include "interfaces/view_filters.h"
#include "links/pvs_services.h"
#include "links/view_links_toolbox.h"
#include "mapping/changes_copy.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"

using Links = VekIDftGenViewLinks::Links;

static VekIDftGenViewLinks_var LinksOf(const VekIDftGenView_var& view) {
  VekIDftGenViewLinks_var links;
  if (view) view->GetViewLinks(links.Receive());
  return links;
}

// Nothing of what it were given would show.
static bool IsIsolated(const VekIView_var& view) {
  return view && view->GetViewKind() != 0;
}

static VekIPrdObject_var RootOf(const VekIDftGenViewLinks_var& links) {
  VekIPrdObject_var root;
  if (links) links->GetRootContext(root.Receive());
  return root;
}

static VekIDftLinkableObject_var FindOnlyLink(const VekIDftGenViewLinks_var& links) {
  Links shown;
  if (links) links->GetPositiveLinks(shown);
  return shown.Size() == 1 ? shown[1] : VekIDftLinkableObject_var();
}

// ---- To another instance, or to the part itself ----

// Null when it leads to no product.
static VekIPrdObject_var ReferenceOf(const VekIPrdObject_var& product) {
  VekIPrdObject_var reference;
  if (product) product->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
  return reference;
}

static bool IsRoot(VekIDftLinkableObject& link) {
  VekListPtrVekIPLMComponent path;
  link.GetComponentsOfPath(path);
  return !path.Size();
}

// Leads the view to `wanted` and keeps what the user changed in it, where it shows the same part now. Nothing
// when the two have nothing in common.
static std::optional<HRESULT> Reroute(const VekIDftGenView_var& view, VekIDftLinkableObject* wanted) {
  const VekIDftLinkableObject_var shown = FindOnlyLink(LinksOf(view));
  if (!shown || !wanted || shown->Compare(wanted) == S_OK) return {};
  const VekIPrdObject_var product = wanted->GetLinkedObject(0), before = shown->GetLinkedObject(0);
  const VekIPrdObject_var part = ReferenceOf(product), root = RootOf(LinksOf(view));
  if (!part || ReferenceOf(before) != part) return {};
  const bool wasRoot = IsRoot(*shown);
  if (!IsRoot(*wanted)) {
    VekIPrdObject_var father;
    product->GetFatherProduct(VekIPrdObject::ClassId(), father.ReceiveAny());
    return VekDftGenViewLinksToolBox::RerouteToSameInstanceAssociatedBundledView(view, father, product,
                                                                                 wasRoot);
  }
  if (wasRoot || root == part) return {};
  return VekDftGenViewLinksToolBox::RabottageAssociatedBundledView(view, part);
}

// ---- New objects ----

// Their links; none when one of them leads nowhere, or to another root than the others. A view shows objects,
// or what filters let through, but not both.
static Links BuildLinks(VekIUnknownListImpl& objects, unsigned count) {
  Links links;
  unsigned filters = 0;
  VekIPrdObject_var root;
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var object;
    objects.Item(i, object.Receive());
    VekIDftLinkableObject_var link = object;
    if (VekOmbObjectInContext_var inContext = object; inContext && !link)
      VekDfsLinksToolbox::BuildDftLink(inContext, link.Receive());
    const VekIPrdObject_var own = link ? GetRootOfLink(link) : VekIPrdObject_var();
    if (!own || (root && !root->IsEqual(own))) return {};
    root = own;
    links.Append(link);
    if (VekDftGenPVSServices::IsFilter(link->GetLinkedObject(1))) ++filters;
  }
  return filters && filters < count ? Links() : links;
}

HRESULT VekEDftGenViewModification::ReplaceLinks(VekIUnknownListImpl* objects, bool update) {
  unsigned count = 0;
  if (!objects) return E_INVALIDARG;
  if (FAILED(objects->Count(&count)) || !count) return E_FAIL;
  const VekIDftGenView_var own = GetImpl(0);
  const VekIDftGenViewLinks_var links = LinksOf(own);
  const Links replacing = BuildLinks(*objects, count);
  if (!links || !replacing.Size()) return E_FAIL;
  const auto rerouted = count == 1 ? Reroute(own, replacing[1]) : std::nullopt;
  if (rerouted && FAILED(*rerouted)) return *rerouted;
  if (!rerouted) {
    Links before;
    links->GetPositiveLinks(before);
    const VekIPrdObject_var root = RootOf(links);
    const bool isSameRoot =
        root ? root->IsEqual(GetRootOfLink(replacing[1])) : VekFields(own).Has("OnCreation");
    if (!isSameRoot) VekDftGenViewLinksToolBox::IsolateAssociatedBundledView(own);
    if (FAILED(links->ReplacePositiveLinks(replacing))) {
      links->ReplacePositiveLinks(before);  // a drawing cannot keep every link that can be built
      return E_FAIL;
    }
    if (!isSameRoot) VekFields(links).Unset("ListOfGenFilters");  // they choose from what it showed before
  }
  const VekIDftView_var view = View();
  return view ? MarkViewModified(view, update) : E_FAIL;
}

// ---- The source of another view ----

static VekListValVekUnicodeString FilterNamesOf(const VekIDftGenView_var& view) {
  VekIDftInternalGenMultiFilteredView_var filtered = view;
  VekListValVekUnicodeString names;
  if (filtered) filtered->GetFilterNames(names);
  return names;
}

static bool ShowTheSame(const VekIDftGenView_var& a, const VekIDftGenView_var& b) {
  Links ofA, ofB;
  LinksOf(a)->GetPositiveLinks(ofA);
  LinksOf(b)->GetPositiveLinks(ofB);
  const VekListValVekUnicodeString filtersOfA = FilterNamesOf(a), filtersOfB = FilterNamesOf(b);
  if (filtersOfA.Size() != filtersOfB.Size()) return false;
  for (int i = 1; i <= filtersOfA.Size(); ++i)
    if (!(filtersOfA[i] == filtersOfB[i])) return false;
  return LeadToTheSame(ofA, ofB);
}

HRESULT VekEDftGenViewModification::ChangeCreationOrigin(bool* associated, VekIDftView* target, bool update) {
  if (associated) *associated = false;
  if (!associated || !target) return E_INVALIDARG;
  const VekIDftGenView_var own = GetImpl(0), other = VekGetGenerated<VekIDftGenView>(target);
  const VekIDftGenViewLinks_var from = LinksOf(own), to = LinksOf(other);
  const VekIPrdObject_var root = RootOf(from), otherRoot = RootOf(to);
  VekIDftGenMultiFilteredView_var filtered = own;
  bool isFiltered = false;
  if (filtered) filtered->IsFiltered(&isFiltered);
  if (!root || !to || (isFiltered && VekFields(other).GetInteger("CreationOriginConfig") > 0)) return E_FAIL;
  if (IsIsolated(target)) return E_FAIL;
  if (otherRoot && root->IsEqual(otherRoot) && ShowTheSame(own, other)) return S_FALSE;
  const auto rerouted = Reroute(other, FindOnlyLink(from));
  *associated = rerouted && SUCCEEDED(*rerouted);
  HRESULT rc = rerouted.value_or(S_OK);
  if (!rerouted) {
    if (!otherRoot || !root->IsEqual(otherRoot))
      VekDftGenViewLinksToolBox::IsolateAssociatedBundledView(other);
    rc = from->CopyLinksTo(to);
  }
  if (SUCCEEDED(rc)) MarkViewModified(target, update);
  return rc;
}

// ---- What the user changed ----

HRESULT VekEDftGenViewModification::CopyGraphicOverloadsTo(VekIDftView* target, bool update) {
  if (!target) return E_INVALIDARG;
  const VekIHlrView_var own = GetImpl(0), other = VekGetGenerated<VekIHlrView>(target);
  const VekIPrdObject_var root = RootOf(LinksOf(own)), otherRoot = RootOf(LinksOf(other));
  if (!root || !otherRoot || !root->IsEqual(otherRoot)) return E_FAIL;
  if (IsIsolated(target)) return E_FAIL;
  if (own->IsEqual(other)) return S_OK;
  CopyChanges(own, other);
  MarkViewModified(target, update);
  return S_OK;
}
