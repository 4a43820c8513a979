// What a view shows is replaced, or handed on to another one, together with what the user changed.
#include "api/view_modification.h"
#include "interfaces/view_filters.h"
#include "links/view_links_toolbox.h"
#include "mapping/changes_copy.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"

using Links = VekIDftGenViewLinks::Links;

template <class Interface>
static VekHandle<Interface> Get(VekIDftView* view) {
  VekHandle<Interface> generated;
  if (view) view->GetGenView(Interface::ClassId(), generated.ReceiveAny());
  return generated;
}
static VekIDftGenViewLinks_var LinksOf(const VekIDftGenView_var& view) {
  VekIDftGenViewLinks_var links;
  if (view) view->GetViewLinks(links.Receive());
  return links;
}
static VekIPrdObject_var RootOf(const VekIDftGenViewLinks_var& links) {
  VekIPrdObject_var root;
  if (links) links->GetRootContext(root.Receive());
  return root;
}

// ---- New objects ----

HRESULT VekEDftGenViewModification::ReplaceLinks(VekIUnknownListImpl* objects, bool update) {
  unsigned count = 0;
  if (!objects) return E_INVALIDARG;
  if (FAILED(objects->Count(&count)) || !count) return E_FAIL;
  const VekIDftGenViewLinks_var links = LinksOf(GetImpl(0));
  if (!links) return E_FAIL;
  // All are there before the old ones go.
  Links before, replacing;
  VekIPrdObject_var root;
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var object;
    objects->Item(i, object.Receive());
    VekIDftLinkableObject_var link = object;
    if (VekOmbObjectInContext_var inContext = object; inContext && !link)
      VekDfsLinksToolbox::BuildDftLink(inContext, link.Receive());
    const VekIPrdObject_var own = link ? GetRootOfLink(link) : VekIPrdObject_var();
    if (!own || (root && !root->IsEqual(own))) return E_FAIL;
    root = own;
    replacing.Append(link);
  }
  links->GetPositiveLinks(before);
  if (FAILED(links->ReplacePositiveLinks(replacing))) {
    links->ReplacePositiveLinks(before);  // a drawing cannot keep every link that can be built
    return E_FAIL;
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
  if (!associated || !target) return E_INVALIDARG;
  *associated = false;
  const VekIDftGenView_var own = GetImpl(0), other = Get<VekIDftGenView>(target);
  const VekIDftGenViewLinks_var from = LinksOf(own), to = LinksOf(other);
  const VekIPrdObject_var root = RootOf(from), otherRoot = RootOf(to);
  VekIDftGenMultiFilteredView_var filtered = own;
  bool isFiltered = false;
  if (filtered) filtered->IsFiltered(&isFiltered);
  if (!root || !to || (isFiltered && VekFields(other).GetInteger("CreationOriginConfig") > 0)) return E_FAIL;
  if (otherRoot && root->IsEqual(otherRoot) && ShowTheSame(own, other)) return S_FALSE;
  const HRESULT rc = from->CopyLinksTo(to);
  if (SUCCEEDED(rc)) MarkViewModified(target, update);
  return rc;
}

// ---- What the user changed ----

HRESULT VekEDftGenViewModification::CopyGraphicOverloadsTo(VekIDftView* target, bool update) {
  if (!target) return E_INVALIDARG;
  const VekIHlrView_var own = GetImpl(0), other = Get<VekIHlrView>(target);
  const VekIPrdObject_var root = RootOf(LinksOf(own)), otherRoot = RootOf(LinksOf(other));
  if (!root || !otherRoot || !root->IsEqual(otherRoot)) return E_FAIL;
  if (own->IsEqual(other)) return S_OK;
  CopyChanges(own, other);
  MarkViewModified(target, update);
  return S_OK;
}
