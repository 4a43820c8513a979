/*
 * Keeps the 3D objects that a view shows as a list of links in the attributes of its links
 * feature, with a reference link derived from them and the stamp of the last update. The general
 * class combines operations that the stored kind overrides, so replacing or copying links ends in
 * the same adding and removing. Following a link is costly, so the result is held in `followed_`
 * and goes on from where it ended when the list grows. Each change of the list goes through the
 * attributes first, then the record, then the reference. Code that uses `followed_` directly needs
 * a successful check or a refill before it.
 */
#include "links/view_links.h"

#include "interfaces/view_filters.h"
#include "links/generation_context.h"
#include "links/link_table.h"
#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDftGenViewLinksAdpt, VekStandalone, VekNull)
VEK_EXTENSION(VekDftGenViewLinksExt, VekDataExtension, "DrwGenViewLinks")
VEK_ANSWERS(VekDftGenViewLinksExt, VekIDftGenViewLinks)
VEK_ANSWERS(VekDftGenViewLinksExt, VekIDftExternalLinkForOpen)
VEK_ANSWERS(VekDftGenViewLinksExt, VekIDrwUndoRedo)

using Links = VekIDftGenViewLinks::Links;
using Path = VekListValVekIPrdObject_var;
using Keys = VekKeySetDraftCatalog;

// The linked objects that answer the interface, in order.
static HRESULT CollectObjects(const Links& links, const IID& iid, VekIUnknownList** out) {
  if (!out) return E_INVALIDARG;
  VekIUnknownList_var objects = new VekIUnknownListImpl;
  unsigned count = 0;
  // Objects that are gone or do not answer the interface leave no gap: `count` moves only for
  // those taken. Of three links whose second does not answer, the list has the first at 0 and the
  // third at 1.
  for (const VekIDftLinkableObject_var& link : links)
    if (VekBaseUnknown_var object = link->GetLinkedObject(1); object && object->Supports(iid))
      objects->Add(count++, object);
  return objects.GiveTo(out);
}

// ---- What combines other operations ----

HRESULT VekDftGenViewLinksAdpt::ReplacePositiveLinks(const Links& links) {
  if (!links.Size()) return E_INVALIDARG;
  const Links kept = links;  // the caller may hand over the very links that are removed now
  HRESULT rc = RemoveAllLinks();
  if (FAILED(rc)) return rc;
  // One failure does not stop the rest. `rc` keeps the first failure, as later ones find it failed
  // already.
  for (const VekIDftLinkableObject_var& link : kept)
    if (HRESULT added = AddPositiveLink(link); FAILED(added) && SUCCEEDED(rc)) rc = added;
  return rc;
}

// One link that arrives is enough for S_OK, and a failure to add is not reported. The target loses
// its own links before, but not when the links here cannot be read.
HRESULT VekDftGenViewLinksAdpt::CopyLinksTo(VekIDftGenViewLinks* target) {
  Links links;
  if (!target) return E_INVALIDARG;
  if (FAILED(GetPositiveLinks(links))) return E_UNEXPECTED;
  HRESULT rc = target->RemoveAllLinks();
  if (SUCCEEDED(rc)) {
    for (const VekIDftLinkableObject_var& link : links)
      if (link && SUCCEEDED(target->AddPositiveLink(link))) rc = S_OK;
    // Comes after the links: a target of the stored kind drops its root occurrence with each link
    // added, and finds the root product to pass it on to through the reference that those links
    // produce.
    VekIPLMNavOccurrence_var root;
    if (SUCCEEDED(GetRootOccurrence(root.Receive())) && root) target->SetRootOccurrence(root);
  }
  // Filters are copied whatever became of the links, and their result does not enter `rc`.
  CopyGenFiltersTo(target);
  return rc;
}

// Shortens the common way to what this link shares with it. The last instance of each path is left
// out by the `- 1`. With the paths A/B/C and A/B/D, the first gives A/B, as it is compared with
// itself up to two instances, and the second leaves that. A third link with the path A allows 0
// instances and empties the way.
void CommonWay::Add(VekIDftLinkableObject* link) {
  Path path;
  link->GetPathOfInstances(path);
  if (++known_ == 1) way_ = path;
  const int most = std::min(way_.Size(), std::max(path.Size() - 1, 0));
  int shared = 0;
  while (shared < most && way_[shared + 1] == path[shared + 1]) ++shared;
  while (way_.Size() > shared) way_.RemovePosition(way_.Size());
}
// Relies on the first `known_` links being the same as at the last call. Whoever takes one out has
// to call `Remove`, or the way stays too short and the next new link is skipped.
const Path& CommonWay::Of(const Links& links) {
  while (known_ < links.Size()) Add(links[known_ + 1]);
  return way_;
}
void CommonWay::Remove(const Links& others) {
  // The old way can serve as a lower bound only if it covered every link, the removed one
  // included. Otherwise all is forgotten, and `Of` starts again from the first link.
  const bool knewAll = known_ == others.Size() + 1;
  const int least = way_.Size();  // the others have no less in common
  *this = {};
  // With A/B/C, A/B/D and A/E/F the way is A, so `least` is 1. Without the third, both others are
  // looked at and the way grows to A/B. Without the first, A/B/D gives A/B, then A/E/F brings it
  // down to A, and any further links could not shorten it. The test for `known_ == 0` is needed as
  // the way is empty before the first link.
  if (!knewAll) return;
  while (known_ < others.Size() && (known_ == 0 || way_.Size() > least)) Add(others[known_ + 1]);
  // Stopping early still counts as knowing all the others, since the way can get no shorter
  // through them.
  known_ = others.Size();
}

HRESULT VekDftGenViewLinksAdpt::ComputeReferenceFeature() {
  Links links;
  CommonWay way;
  return SUCCEEDED(GetPositiveLinks(links)) ? SetReferenceOf(links, way) : E_UNEXPECTED;
}
// The reference is the root product alone in the new way of positioning, and `isRoot` records
// that. In the old way it is the only link itself, or for several the product at the end of the
// instances they share. When nothing could be built, `reference` stays null and it is left to
// `SetReferenceFeature` to refuse it.
HRESULT VekDftGenViewLinksAdpt::SetReferenceOf(const Links& links, CommonWay& way) {
  VekIDftLinkableObject_var reference;
  bool isRoot = false;
  if (!Switch::DRW_NoNewRefLink && !IsAnOldPositioningMode()) {
    // The first link speaks for all: its root is taken as that of the view.
    VekIPrdObject_var root = links.Size() ? GetRootOfLink(links[1]) : VekIPrdObject_var();
    isRoot = root && SUCCEEDED(VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, Path(), nullptr,
                                                                   reference.Receive()));
  } else if (links.Size() == 1) {
    reference = links[1];
  } else if (links.Size() > 1) {
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, links[1]->GetRootProduct(), way.Of(links), nullptr,
                                        reference.Receive());
  }
  return SetReferenceFeature(reference, isRoot);
}

// The root is not stored by itself but derived from the reference at each call, so it follows when
// the reference is renewed.
HRESULT VekDftGenViewLinksAdpt::GetRootContext(VekIPrdObject** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  VekIDftLinkableObject_var reference;
  if (FAILED(GetReferenceFeature(VekIDftLinkableObject::ClassId(), reference.ReceiveAny())) || !reference)
    return E_FAIL;
  VekIPrdObject_var root = GetRootOfLink(reference);
  return root ? root.GiveTo(out) : E_FAIL;
}

HRESULT VekDftGenViewLinksAdpt::GetProductUpdateStampForDimension(VekIProduct* product, int* stamp) {
  if (!product || !stamp) return E_INVALIDARG;
  VekISpecObject_var feature = product;
  if (!feature) return E_FAIL;
  *stamp = feature->GetUpdateStamp();
  return S_OK;
}

HRESULT VekDftGenViewLinksAdpt::GetPositiveEntryFeatures(Links& entries) {
  // Collected apart, so that the caller's list is not touched when both ways fail. The links
  // themselves count as entries only if the filters give no answer.
  Links found;
  if (FAILED(GetPositiveEntryFeaturesFromGenFilters(found)) && FAILED(GetPositiveLinks(found)))
    return E_UNEXPECTED;
  entries.Append(found);
  return S_OK;
}
HRESULT VekDftGenViewLinksAdpt::GetPositiveEntryFeatures(const IID& iid, VekIUnknownList** entries) {
  HRESULT rc = GetPositiveEntryFeaturesFromGenFilters(iid, entries);
  return SUCCEEDED(rc) ? rc : GetPositiveLinks(iid, entries);
}

// ---- The links that are kept ----

VekISpecObject_var VekDftGenViewLinksExt::Father() {
  VekISpecObject_var feature = GetImpl(0);
  return feature ? feature->GetFather() : VekISpecObject_var();
}
VekIDftInternalGenMultiFilteredView_var VekDftGenViewLinksExt::Filters() {
  return Father();
}
// Views of several documents at once belong to an older kind of data.
bool VekDftGenViewLinksExt::IsRefused() {
  return VekFields(GetImpl(0)).GetBoolean("PX1MultiDocView");
}

const VekDftGenViewLinksExt::Followed& VekDftGenViewLinksExt::Follow() {
  // What was deleted since makes the answer worthless, whether or not somebody told.
  if (followed_ && std::all_of(followed_->links.begin(), followed_->links.end(),
                               [](const VekIDftLinkableObject_var& link) { return link->IsValid(); }))
    return *followed_;
  // The new record is empty with count 0, so `FollowNew` starts at the first entry. Broken links
  // are only counted in it, not kept, so the test above does not notice when one is mended: that
  // takes a `ResetCache`.
  followed_.emplace();
  FollowNew();
  return *followed_;
}

// Needs a record in `followed_`. `count` moves for broken entries too, while `links` takes only
// good ones, so a position in `links` is also one in the stored list only as long as `broken` is
// 0.
void VekDftGenViewLinksExt::FollowNew() {
  VekISpecAttrAccess_var access = GetImpl(0);
  VekISpecAttrKey_var key = Keys::GetKeyDrwGenViewLinksPositiveLinks(access);
  const int count = access && key ? access->GetListSize(key) : 0;
  Followed& found = *followed_;
  while (found.count < count) {
    VekIDftLinkableObject_var link;
    // Stands when the call fails without telling a status, and then counts as a real loss.
    int status = VekDfsLinkStatus::kOther;
    if (FAILED(VekDfsLinksToolbox::GetExternalObject(access, key, ++found.count, 3, 0, &status,
                                                     link.Receive())) ||
        !link) {
      ++found.broken;
      // Only a status within this range, other than the harmless one, says that a target is gone.
      // One such link is enough for the whole view.
      if (status >= VekDfsLinkStatus::kComponentMissing && status <= VekDfsLinkStatus::kOther &&
          status != VekDfsLinkStatus::kHarmless)
        found.harmless = false;
      continue;
    }
    VekBaseUnknown_var object = link->GetLinkedObject(1);
    if (VekIWSPPVS_var(object)) ++found.workspaceFilters;
    // Only reports: the link is still taken into the record.
    if (Switch::DRW_GEN_VALID_PX2 && !VekDfsLinksToolbox::IsaR2xEntity(object))
      VekAssertionFailed("", "DRW_GEN_VALID_PX2 - INVALID GENERATIVE DATA", __FILE__, __LINE__);
    found.links.Append(link);
  }
}

// A single broken link refuses the whole list, so callers get all links or none. E_ACCESSDENIED
// means that some cannot be reached now, E_FAIL that there are none.
HRESULT VekDftGenViewLinksExt::Check(const Followed& found) {
  if (found.broken || (found.workspaceFilters && VekOmyOnlineOfflineSwitch::IsOffline()))
    return E_ACCESSDENIED;
  return found.links.Size() ? S_OK : E_FAIL;
}
// While a series of them is added or removed, one speaks for all.
bool VekDftGenViewLinksExt::KnowsLinks() {
  // The order matters: `Check` succeeds only with at least one link, which makes `links[1]` valid
  // to ask.
  return followed_ && !IsRefused() && SUCCEEDED(Check(*followed_)) && followed_->links[1]->IsValid();
}
HRESULT VekDftGenViewLinksExt::CheckLinks() {
  // A refused view is not followed, so `followed_` may be empty after a failure. Callers use it
  // only on success.
  return IsRefused() ? E_ACCESSDENIED : Check(Follow());
}

HRESULT VekDftGenViewLinksExt::GetPositiveLinks(Links& links) {
  HRESULT rc = CheckLinks();
  if (SUCCEEDED(rc)) links.Append(followed_->links);
  return rc;
}
HRESULT VekDftGenViewLinksExt::GetPositiveLinks(const IID& iid, VekIUnknownList** objects) {
  HRESULT rc = CheckLinks();
  return SUCCEEDED(rc) ? CollectObjects(followed_->links, iid, objects) : rc;
}

// A view gets thousands of links, one by one: those followed before are not followed again.
HRESULT VekDftGenViewLinksExt::AddPositiveLink(VekBaseUnknown* object) {
  if (!object) return E_INVALIDARG;
  // Has to be asked before the record is moved out, since afterwards the links to check are no
  // longer in `followed_`.
  const bool knowsLinks = KnowsLinks();
  std::optional<Followed> known = std::move(followed_);
  // While the attribute is written, whoever asks for links must not meet the old record. The root
  // occurrence goes too, as the reference may change with the new link.
  ResetCache();
  VekISpecAttrAccess_var access = GetImpl(0);
  if (!access) return E_UNEXPECTED;
  try {
    // Takes a finished link as it is. Any other object has to be an element that can be linked,
    // and is wrapped without a product or an occurrence.
    VekIDftLinkableObject_var link = object;
    if (VekILinkableObject_var element = link ? nullptr : object)
      VekDfsLinksToolbox::BuildDftLinkOcc(element, static_cast<VekIProduct*>(nullptr), nullptr,
                                          link.Receive());
    if (link) {
      HRESULT rc = VekDfsLinksToolbox::SetExternalObject(link, access,
                                                         Keys::GetKeyDrwGenViewLinksPositiveLinks(access));
      if (FAILED(rc)) return rc;
    }
    // Without a usable record everything is followed from the start. This also leaves a record
    // behind, so in a series of additions the first call pays for the links that are there
    // already.
    if (!knowsLinks) return ComputeReferenceFeature();
    followed_ = std::move(known);
    // With 3 links known and a fourth just written, only entry 4 is read. The old three keep their
    // hashes and their common way.
    FollowNew();
    return SUCCEEDED(Check(*followed_)) ? RenewReference() : E_UNEXPECTED;
  } catch (const VekErrorPtr<VekError>&) {
    return E_UNEXPECTED;
  }
}

// Whoever hears of the new reference has all links followed again: nothing else changed.
HRESULT VekDftGenViewLinksExt::RenewReference() {
  // `known` is used without a test, so callers must have a record. `SetReferenceOf` gets its `way`
  // by reference and extends it in place, and moving the record back also replaces what listeners
  // may have followed in the meantime.
  std::optional<Followed> known = std::exchange(followed_, std::nullopt);
  const HRESULT rc = SetReferenceOf(known->links, known->way);
  followed_ = std::move(known);
  return rc;
}

// The last one that leads to the same object in the same way; 0 when there is none.
int VekDftGenViewLinksExt::Find(VekIDftLinkableObject* link) {
  Followed& known = *followed_;
  while (static_cast<int>(known.hashes.size()) < known.links.Size())
    known.hashes.push_back(VekHashOfTarget(*known.links[static_cast<int>(known.hashes.size()) + 1]));
  const unsigned hash = VekHashOfTarget(*link);
  int position = known.links.Size();
  while (position > 0 && (known.hashes[position - 1] != hash || FAILED(known.links[position]->Compare(link))))
    --position;
  return position;
}

HRESULT VekDftGenViewLinksExt::RemoveLink(VekBaseUnknown* object) {
  if (!object) return E_INVALIDARG;
  VekIDftLinkableObject_var unwanted = object;
  VekISpecAttrAccess_var access = GetImpl(0);
  if (!unwanted || !access) return E_UNEXPECTED;
  VekISpecAttrKey_var key = Keys::GetKeyDrwGenViewLinksPositiveLinks(access);
  int position = KnowsLinks() ? Find(unwanted) : 0;
  // Somebody else may have changed the list since it was followed.
  VekIDftLinkableObject_var there;
  // Reads just this one entry again to make sure that the stored list still has the link there,
  // which is cheaper than following all of them.
  if (position) VekDfsLinksToolbox::GetExternalObject(access, key, position, 3, 0, nullptr, there.Receive());
  if (!there || FAILED(there->Compare(unwanted))) {
    ResetCache();
    // The second try searches a fresh record. Since a check succeeds only without broken links,
    // the position found is right for the stored list too.
    position = SUCCEEDED(CheckLinks()) ? Find(unwanted) : 0;
  }
  if (!position) return E_UNEXPECTED;
  Followed& known = *followed_;
  if (known.links.Size() == 1) return E_INVALIDARG;  // a view without links has lost its source

  // The stored list comes first, then the record is brought to the same state piece by piece, so
  // that the next removal needs no new following.
  access->RemoveElement(key, position);
  access->Unset(Keys::GetKeyDrwGenViewLinksRefElt(access));
  // Has to look at the link before it is taken out of the list.
  if (VekIWSPPVS_var(known.links[position]->GetLinkedObject(1))) --known.workspaceFilters;
  known.links.RemovePosition(position);
  // There is a hash for each link here, as `Find` fills them all up before it searches.
  known.hashes.erase(known.hashes.begin() + position - 1);
  --known.count;
  // Expects the list without the removed link, so it follows `RemovePosition`.
  known.way.Remove(known.links);
  rootOccurrence_ = nullptr;
  return RenewReference();
}

// Unlike `RemoveLink`, this may leave the view with nothing. The reference is removed as well and
// not computed again, as there is nothing to derive it from.
HRESULT VekDftGenViewLinksExt::RemoveAllLinks() {
  if (VekISpecAttrAccess_var access = GetImpl(0)) {
    access->Unset(Keys::GetKeyDrwGenViewLinksPositiveLinks(access));
    access->Unset(Keys::GetKeyDrwGenViewLinksRefElt(access));
  }
  return ResetCache();
}

// Drops only what can be derived again. The stored links and the reference stay.
HRESULT VekDftGenViewLinksExt::ResetCache() {
  followed_.reset();
  rootOccurrence_ = nullptr;
  return S_OK;
}

// Of 5 entries with 2 broken ones and 1 workspace filter, the count is 2 online and 3 offline. A
// refused view counts all its entries. S_FALSE tells that no target is really gone, which includes
// a view where nothing is broken, so callers have to look at the count as well.
HRESULT VekDftGenViewLinksExt::GetNbBrokenLinks(unsigned* count) {
  if (!count) return E_INVALIDARG;
  VekISpecAttrAccess_var access = GetImpl(0);
  int size = access ? access->GetListSize(Keys::GetKeyDrwGenViewLinksPositiveLinks(access)) : 0;
  *count = std::max(size, 1);  // a view without links has lost its source
  if (!size || IsRefused()) return S_OK;
  const Followed& found = Follow();
  *count = found.broken + (VekOmyOnlineOfflineSwitch::IsOffline() ? found.workspaceFilters : 0);
  return found.harmless ? S_FALSE : S_OK;
}

// Asks only for the document of the first entry and does not follow the link, so the record is not
// needed.
HRESULT VekDftGenViewLinksExt::GetPointedDocumentType(VekUnicodeString* type) {
  if (!type) return E_INVALIDARG;
  if (IsRefused()) return E_ACCESSDENIED;
  VekISpecAttrAccess_var access = GetImpl(0);
  VekIDocId_var document = access ? VekSpecLinkServices::GetPointedDocId(
                                        access, Keys::GetKeyDrwGenViewLinksPositiveLinks(access), 1)
                                  : VekIDocId_var();
  if (!document) return E_FAIL;
  *type = document->GetType();
  return S_OK;
}

// ---- Filters of the view ----

HRESULT VekDftGenViewLinksExt::CopyGenFiltersTo(VekIDftGenViewLinks* target) {
  VekIDftInternalGenMultiFilteredView_var filters = Filters();
  return filters ? filters->CopyFilter(VekISpecObject_var(target)) : E_FAIL;
}

static bool HasFilters(const VekIDftInternalGenMultiFilteredView_var& filters) {
  bool hasSome = false;
  return filters && SUCCEEDED(filters->HasFilterFeatures(&hasSome)) && hasSome;
}

HRESULT VekDftGenViewLinksExt::GetPositiveEntryFeaturesFromGenFilters(Links& entries) {
  VekIDftInternalGenMultiFilteredView_var filters = Filters();
  // The failure without filters is what makes `GetPositiveEntryFeatures` fall back to the links.
  return HasFilters(filters) ? filters->GetFilterResultLinks(entries) : E_FAIL;
}
HRESULT VekDftGenViewLinksExt::GetPositiveEntryFeaturesFromGenFilters(const IID& iid,
                                                                      VekIUnknownList** entries) {
  Links links;
  // An empty result counts as a failure here, so this variant falls back to the links also when
  // the filters let nothing through.
  return SUCCEEDED(GetPositiveEntryFeaturesFromGenFilters(links)) && links.Size()
             ? CollectObjects(links, iid, entries)
             : E_FAIL;
}

HRESULT VekDftGenViewLinksExt::GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys,
                                                int* count, unsigned char* mandatory) {
  if (!access || !keys || !count || !mandatory) return E_INVALIDARG;
  VekISpecAttrAccess_var own = GetImpl(0);
  VekISpecAttrKey_var key = Keys::GetKeyDrwGenViewLinksPositiveLinks(own);
  // A view with filters announces no links of its own.
  if (!key || HasFilters(Filters())) return E_FAIL;
  *keys = new VekISpecAttrKey*[1];
  // The array is allocated here for one key and handed to the caller, who has to free it.
  key.GiveTo(*keys);
  *count = 1;
  *mandatory = 1;
  return own.GiveTo(access);
}

void VekDftGenViewLinksExt::AfterUndoRedo() {
  // Undo changes the attributes without passing through the methods here, so nothing remembered
  // can be relied on.
  ResetCache();
  constexpr int kNotComputed = -1;
  if (VekIHlrView_var view = Father()) view->ForceUTDSt(kNotComputed);
}

// ---- The reference element ----

HRESULT VekDftGenViewLinksExt::SetReferenceFeature(VekBaseUnknown* object, bool rootInfo) {
  if (!object) return E_INVALIDARG;
  VekIDftLinkableObject_var link = object;
  if (!link) {
    // Exactly one of the two gets the object: a product goes in as a product, anything else as an
    // element.
    bool isProduct = VekIPrdObject_var(object) != nullptr;
    VekIProduct_var product = isProduct ? object : nullptr;
    VekILinkableObject_var element = isProduct ? nullptr : object;
    VekDfsLinksToolbox::BuildDftLink(element, product, nullptr, link.Receive());
  }
  VekISpecAttrAccess_var access = GetImpl(0);
  HRESULT rc = VekDfsLinksToolbox::SetExternalObject(link, access, Keys::GetKeyDrwGenViewLinksRefElt(access));
  // Kept beside the reference, because the link alone does not show whether it was chosen as the
  // root of the view.
  VekFields(GetImpl(0)).SetBoolean("RootInfo", rootInfo);
  return rc;
}

VekIDftLinkableObject_var VekDftGenViewLinksExt::ReadReference() {
  VekISpecAttrAccess_var access = GetImpl(0);
  VekIDftLinkableObject_var reference;
  // The reference is a single value, read with position 0, while entries of the list count from 1.
  VekDfsLinksToolbox::GetExternalObject(access, Keys::GetKeyDrwGenViewLinksRefElt(access), 0, 3, 0, nullptr,
                                        reference.Receive());
  return reference;
}

HRESULT VekDftGenViewLinksExt::GetReferenceFeature(const IID& iid, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  if (IsRefused()) return E_ACCESSDENIED;
  VekIDftLinkableObject_var reference = ReadReference();
  if (!reference) return E_UNEXPECTED;
  // Who asks for the link interface gets the link itself, with its path. For any other interface
  // the object at its end has to answer.
  if (iid == VekIDftLinkableObject::ClassId()) return reference.GiveTo(out);
  VekBaseUnknown_var object = reference->GetLinkedObject(1);
  return object ? object->QueryInterface(iid, out) : E_FAIL;
}

HRESULT VekDftGenViewLinksExt::GetReferencePosition(VekMathTransformation& transformation) {
  VekIDftLinkableObject_var reference = ReadReference();
  if (!reference) return E_FAIL;
  // A workspace filter has no position of its own, so it gets the default transformation.
  if (!VekIWSPPVS_var(reference->GetLinkedObject(1))) return reference->GetTransformation(transformation);
  transformation = {};
  return S_OK;
}

bool VekDftGenViewLinksExt::HasRootInfo() {
  return VekFields(GetImpl(0)).GetBoolean("RootInfo");
}
bool VekDftGenViewLinksExt::IsAnOldPositioningMode() {
  return VekFields(Father()).GetBoolean("GenOldPosition");
}

HRESULT VekDftGenViewLinksExt::GetRootOccurrence(VekIPLMNavOccurrence** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  VekIPrdObject_var root;
  // Computed at the first request and then kept until the links change. A failure is not
  // remembered, so the next call tries again.
  if (!rootOccurrence_ && SUCCEEDED(GetRootContext(root.Receive())))
    VekDftGenNavigationServices::GetOccurrenceFromPrdObject(root, rootOccurrence_);
  return rootOccurrence_ ? rootOccurrence_.GiveTo(out) : E_FAIL;
}

HRESULT VekDftGenViewLinksExt::SetRootOccurrence(VekIPLMNavOccurrence* occurrence) {
  rootOccurrence_ = occurrence;
  VekIPrdObject_var root;
  // The root product is told as well, so that others who start from it find the same occurrence.
  // Null only forgets the one kept here.
  if (occurrence && SUCCEEDED(GetRootContext(root.Receive())))
    if (VekIDftGenRootOccurrenceMgt_var holder = root) holder->SetRootOccurrence(occurrence);
  return S_OK;
}

// ---- The stamp of the last update ----

// S_FALSE when there is no view to compute it for.
HRESULT VekDftGenViewLinksExt::ComputeStamp(int& stamp) {
  VekIDftGenViewLinksAnalyzer_var analyzer = GetImpl(0);
  if (!analyzer) return E_NOINTERFACE;
  VekISpecObject_var father = Father();
  VekDftGenContext_var context;
  if (!father || FAILED(NewGenContext(father, context.Receive()))) return S_FALSE;
  context->AddDescription("DrwUpdateStatus");
  int second = 0;
  // What `InitUse` begins, `EndUse` has to end, so nothing may return between them.
  analyzer->InitUse(context);
  // With a broken link the stamp stays 0: once the link is mended, the view has to be computed again.
  analyzer->GetCumulatedTS(context, stamp, second);
  return analyzer->EndUse(context);
}

// A stamp other than 0 is stored as it is and marks the view out of date: `MarkOutOfDate` passes
// -1 for this. With 0 the stamp is computed from the present state of the links. If there is no
// view to compute it for, the old value stays and the answer is S_OK.
HRESULT VekDftGenViewLinksExt::ValuateDocStamp(int stamp) {
  constexpr int kOutOfDate = 0;
  if (stamp) {
    if (VekIHlrView_var view = Father()) view->ForceUTDSt(kOutOfDate);
  } else if (HRESULT rc = ComputeStamp(stamp); rc != S_OK) {
    return FAILED(rc) ? rc : S_OK;
  }
  VekISpecAttrAccess_var access = GetImpl(0);
  return access ? access->SetInteger(Keys::GetKeyDrwGenViewLinksDocStamp(access), stamp) : E_UNEXPECTED;
}

HRESULT VekDftGenViewLinksExt::GetStoredDocStamp(int* stamp) {
  if (!stamp) return E_INVALIDARG;
  unsigned broken = 0;
  if (GetNbBrokenLinks(&broken) == E_FAIL) return E_FAIL;
  // A view without links counts one broken link and ends here too. E_UNEXPECTED is left for a view
  // whose links are fine but which has no stamp yet.
  if (broken) return E_ACCESSDENIED;
  VekISpecAttrAccess_var access = GetImpl(0);
  VekISpecAttrKey_var key = Keys::GetKeyDrwGenViewLinksDocStamp(access);
  if (!key || !access->HasValue(key)) return E_UNEXPECTED;
  *stamp = access->GetInteger(key);
  return S_OK;
}
