// Views are led to other products, together with all that their users changed.
#include <set>

#include "interfaces/early_objects.h"
#include "interfaces/mapping.h"
#include "interfaces/view_feature.h"
#include "interfaces/view_filters.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/links.h"

using Toolbox = VekDftGenViewLinksToolBox;

namespace {

// From the root down, which is left out.
using Way = std::vector<VekIPLMComponent_var>;

// The steps are copied into a plain vector, so that ways can be compared, cut and joined without
// touching the service's list.
Way WayTo(VekBaseUnknown* product) {
  VekListValVekBaseUnknown_var steps;
  VekGetOccurrenceServices()->GetPathOfFirstInstances(product, steps);
  return Way(steps.begin(), steps.end());
}
// To the product that is shown, also when the link leads to its representation.
Way WayToShown(Way way) {
  // At most one step goes, the last one, and only when it is an instance of a representation; an
  // empty way stays empty.
  if (!way.empty() && VekIPLMNavRepInstance_var(way.back())) way.pop_back();
  return way;
}
Way WayOf(const VekListPtrVekIPLMComponent& path) {
  return Way(path.begin(), path.end());
}

// Instances and references cannot be compared with each other, so both sides of a comparison are
// first brought to the reference. What is null or no product gives null.
VekIPrdObject_var ReferenceOfProduct(const VekBaseUnknown_var& product) {
  const VekIPrdObject_var object = product;
  VekIPrdObject_var reference;
  if (object) object->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
  return reference;
}
// Of a path the product below which it begins.
VekIPrdObject_var RootOfWay(const Way& way) {
  // A way can also consist of the root alone, which is then a reference and is itself the answer.
  // Otherwise the way begins with an instance, and its father is the root. An empty way has none.
  const VekIPrdObject_var first = way.empty() ? VekIPrdObject_var() : VekIPrdObject_var(way.front());
  if (!first || first->IsReference()) return first;
  VekIPrdObject_var holder;
  first->GetFatherProduct(VekIPrdObject::ClassId(), holder.ReceiveAny());
  return holder;
}
// The caller has to make sure that the instance is not null. The answer is a reference, as
// CheckRoot compares it with one.
VekIPrdObject_var RootAbove(VekIPrdObject* instance) {
  VekIPrdObject_var root;
  instance->GetRootProduct(VekIPrdObject::ClassId(), root.ReceiveAny());
  return ReferenceOfProduct(root);
}

// The sizes are compared first because std::equal reads as many steps of `way` as `beginning` has.
// An empty beginning fits every way.
bool BeginsWith(const Way& way, const Way& beginning) {
  return beginning.size() <= way.size() && std::equal(beginning.begin(), beginning.end(), way.begin());
}

// ---- Where relations lead from now on: nothing for those that stay ----

// What follows the new root in it.
Way TrimTo(const VekIPrdObject_var& newRoot, const Way& way) {
  // Steps are compared by their references, so any instance of the new root counts, and the one
  // nearest to the old root wins.
  const auto match = std::find_if(way.begin(), way.end(), [&](const VekIPLMComponent_var& component) {
    return ReferenceOfProduct(component) == newRoot;
  });
  // An empty way tells RerouteRelations to leave the relation alone. A relation that ends at the
  // new root itself therefore gets the root as its only step: with B as new root, A/B/C becomes C,
  // and A/B becomes B's reference.
  if (match == way.end()) return {};
  return match + 1 == way.end() ? Way{VekIPLMComponent_var(newRoot)} : Way(match + 1, way.end());
}

// The old root stands at the end of the prefix now.
Way PutBelow(const Way& prefix, const Way& way) {
  // With the prefix P/Q, the way C/D becomes P/Q/C/D. A way that is only the old root becomes P/Q,
  // since the last step of the prefix already stands for that root.
  Way moved = prefix;
  const bool isRootAlone = way.size() == 1 && VekIPrdObject_var(way[0])->IsReference();
  if (!isRootAlone) moved.insert(moved.end(), way.begin(), way.end());
  return moved;
}

// With A as `old` and B/C as `replacing`, A/D becomes B/C/D, and X/D stays. An empty `old` has to
// be refused here, because it would fit every way and put `replacing` in front of all of them.
Way Exchange(const Way& old, const Way& replacing, const Way& way) {
  if (old.empty() || !BeginsWith(way, old)) return {};
  Way moved = replacing;
  moved.insert(moved.end(), way.begin() + old.size(), way.end());
  return moved;
}

// ---- The views of a drawing ----

VekIDftGenViewLinks_var LinksOfView(const VekIDftView_var& view) {
  // Null when the view is not a generated one or gives no links, so callers test the result.
  VekIDftGenViewLinks_var links;
  if (const auto generative = VekGetGenerated<VekIDftGenView>(view))
    generative->GetViewLinks(links.Receive());
  return links;
}

// Collects once what the rerouting needs from a view. Each member depends on those found before it
// and stays null when one is lacking, so users check what they need. `root` is the one from before
// the rerouting; CheckRoot asks the links again instead of using it.
struct Drawn {
  explicit Drawn(VekIDftGenView* generative) {
    if (!generative) return;
    generative->GetDrawingView(VekIDftView::ClassId(), view.ReceiveAny());
    if (view) view->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny());
    links = LinksOfView(view);
    if (links) links->GetRootContext(root.Receive());
  }
  VekIDftView_var view;
  VekIDrawing_var drawing;
  VekIDftGenViewLinks_var links;
  VekIPrdObject_var root;  // of what the view shows; null when it has none
};

// What was found out of the old products counts for nothing now.
void ForgetProducts(const VekIDftView_var& view) {
  // Results are remembered in several places: below the view, in the table of changes, in each
  // change, in the lists of the view and in its links. Each is emptied on its own, and whatever a
  // view does not have is passed over.
  VekListValVekISpecObject_var cached;
  VekListAllBelow(view, VekIDftGenResetData::ClassName(), cached);
  for (const VekIDftGenResetData_var data : cached)
    if (data) data->ResetData();
  const auto feature = VekGetGenerated<VekIHlrView>(view);
  const VekISpecObject_var changes = VekFields(feature).GetFeature("GMETable");
  if (VekIGenItemMappingTable_var table = changes) table->RemoveHashTables();
  for (const VekIDftGen2DTo3DStabilizer_var change : VekFields(changes).GetFeatures("ListOfGME"))
    if (change) change->ResetCache();
  if (VekIHlrViewLists_var lists = feature) lists->RemoveHashTable(1);
  if (VekIDftGenViewLinks_var links = LinksOfView(view)) links->ResetCache();
}

// The product from which the links of the view lead on may be another one.
void RenewReference(const VekIDftGenViewLinks_var& links) {
  VekIDftGenViewLinks::Links shown;
  VekIDftLinkableObject_var reference;
  // Emptied before anything is read, so that the links and the root below are not answered from
  // the time before the rerouting.
  links->ResetCache();
  if (links->IsAnOldPositioningMode() || FAILED(links->GetPositiveLinks(shown)) || !shown.Size()) return;
  // The list counts from 1, and the first link speaks for the whole view. The reference is only
  // replaced when its root differs from the present one or when no present one can be read.
  const VekIPrdObject_var root = GetRootOfLink(shown[1]);
  VekIPrdObject_var before;
  if (!root || (SUCCEEDED(links->GetRootContext(before.Receive())) && before == root)) return;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, VekListValVekIPrdObject_var(), nullptr,
                                      reference.Receive());
  links->SetReferenceFeature(reference, true);
  // The root may have been remembered again while it was compared above, so the cache is emptied a
  // second time after the change.
  links->ResetCache();
}

// The second feature is only asked when the first reports no filter. A view with neither feature
// has none.
bool HasFilter(const VekIDftView_var& view) {
  const auto linked = VekGetGenerated<VekIDftGenMultiFilteredView>(view);
  const auto kept = VekGetGenerated<VekIDftInternalGenMultiFilteredView>(view);
  bool hasSome = false;
  if (linked) linked->IsFiltered(&hasSome);
  if (kept && !hasSome) kept->HasFilterFeatures(&hasSome);
  return hasSome;
}

// Gives relations new ways: `choose` answers that of each, from the old one. Those of other views stay,
// unless all that lead below the root of this one are to move; filters keep their views to the product from
// which they choose. Without success nothing has changed.
template <class Choose>
HRESULT RerouteRelations(const Drawn& drawn, bool movesAllViews, const Choose& choose) {
  // All relations of the drawing are gone through in one snapshot, which collects the new paths
  // and is then applied by a single call.
  VekIPLMComponent_var representation;
  VekOmbRelationSpecifications_var relations;
  if (!drawn.view || !drawn.links || !drawn.drawing ||
      FAILED(VekDftDrawingPLMServices::GetDrawingRepresentation(drawn.drawing, representation.Receive())) ||
      FAILED(VekOmbRelationalBrowseServices::GetRelationSnapshotSpecifications(representation.Get(), nullptr,
                                                                               relations.Receive())))
    return E_FAIL;
  std::vector<VekIDftView_var> moved;
  VekIDftView_var last;
  bool stays = false;
  while (relations->Next()) {
    const VekIDftView_var view = relations->GetView();
    // The answer is kept for a run of relations of the same view, which saves asking for its
    // filters each time. The given view itself moves even when it has a filter; filters only hold
    // back the others.
    if (view != last) stays = view != drawn.view && (!movesAllViews || HasFilter(view));
    last = view;
    const Way way = WayOf(relations->GetPath());
    // Relations below another root are none of this rerouting's business. If the view has no root,
    // this test falls away and `choose` decides alone.
    if (stays || (drawn.root && RootOfWay(way) != drawn.root)) continue;
    const Way chosen = choose(way);
    if (chosen.empty()) continue;
    VekListPtrVekIPLMComponent path;
    for (const VekIPLMComponent_var& component : chosen) path.Append(component);
    relations->SetNewPath(path);
    // Only views with at least one new path are refreshed afterwards. A view whose relations do
    // not follow one another may be listed twice and is then just refreshed twice.
    if (moved.empty() || moved.back() != view) moved.push_back(view);
  }
  const HRESULT rc = VekOmbRelationalEditServices::RerouteForDrafting(relations);
  // Success codes other than S_OK count as failure too and become E_FAIL, since the callers test
  // with FAILED.
  if (rc != S_OK) return FAILED(rc) ? rc : E_FAIL;
  for (const VekIDftView_var& view : moved) {
    // The caches go first, because RenewReference reads the links and has to see the new paths.
    ForgetProducts(view);
    if (VekIDftGenViewLinks_var links = LinksOfView(view)) RenewReference(links);
  }
  return S_OK;
}

// Asks the links anew, after the relations have moved. `expected` has to be a reference, as the
// root found is turned into one before the comparison.
HRESULT CheckRoot(const Drawn& drawn, const VekIPrdObject_var& expected) {
  VekIPrdObject_var root;
  return SUCCEEDED(drawn.links->GetRootContext(root.Receive())) && ReferenceOfProduct(root) == expected
             ? S_OK
             : E_FAIL;
}

}  // namespace

HRESULT Toolbox::RabottageAssociatedBundledView(VekIDftGenView* view, VekIPrdObject* newRoot) {
  if (!view || !newRoot) return E_INVALIDARG;
  const Drawn drawn(view);
  // The new root may be given as an instance; TrimTo and CheckRoot both compare with its
  // reference.
  const VekIPrdObject_var root = ReferenceOfProduct(newRoot);
  const HRESULT rc = RerouteRelations(drawn, true, [&](const Way& way) { return TrimTo(root, way); });
  return FAILED(rc) ? rc : CheckRoot(drawn, root);
}

HRESULT Toolbox::RerouteToSameInstanceAssociatedBundledView(VekIDftGenView* view, VekIPrdObject* newFather,
                                                            VekIPrdObject* instance, bool isOldRootPlaced) {
  if (!view || !newFather || !instance) return E_INVALIDARG;
  const Drawn drawn(view);
  const Way prefix = WayToShown(WayTo(instance));
  VekIDftGenViewLinks::Links shown;
  // Without a prefix there is no place to which the ways could lead, so nothing is begun.
  if (prefix.empty() || !drawn.links || FAILED(drawn.links->GetPositiveLinks(shown))) return E_FAIL;
  // Stays E_FAIL for a view with several links or none whose old root is not placed: only a single
  // link tells which beginning has to be exchanged.
  HRESULT rc = E_FAIL;
  if (isOldRootPlaced) {
    rc = RerouteRelations(drawn, true, [&](const Way& way) { return PutBelow(prefix, way); });
  } else if (shown.Size() == 1) {
    VekListPtrVekIPLMComponent path;
    shown[1]->GetComponentsOfPath(path);
    // The path of the one link is the beginning to be replaced. If it is A and the instance is
    // reached by B, the relation A/F leads to B/F then.
    const Way old = WayOf(path);
    rc = RerouteRelations(drawn, false, [&](const Way& way) { return Exchange(old, prefix, way); });
  }
  return FAILED(rc) ? rc : CheckRoot(drawn, RootAbove(instance));
}

HRESULT Toolbox::RerouteExistingLinkToAnotherOneAssociatedBundledView(VekIDftGenView* view,
                                                                      VekIPrdObject* from,
                                                                      VekIPrdObject* to) {
  if (!view || !from || !to) return E_INVALIDARG;
  const Drawn drawn(view);
  const Way old = WayTo(from), replacing = WayTo(to);
  // Both ways have to start below the root that the view shows. The root thus stays the same, and
  // no CheckRoot is needed afterwards.
  if (!drawn.root || RootOfWay(old) != drawn.root || RootOfWay(replacing) != drawn.root) return E_FAIL;
  return RerouteRelations(drawn, false, [&](const Way& way) { return Exchange(old, replacing, way); });
}

// ---- A view that no longer depends on the one that it was defined from ----

static HRESULT IsolateDefinition(const VekIDftGenViewLinks_var& links, const VekISpecObject_var& view) {
  constexpr int kHoldingObject = 10;
  VekOmbLinksAndRelationsDescriptor descriptor(links);
  descriptor.SetMinimalMode();
  for (const VekOmbRelation_var& relation : descriptor.ListRelations()) {
    if (relation->GetName() != "DFT_ViewDefinition") continue;
    for (const VekOmbLinkProperties_var& link : relation->ListLinks()) {
      const VekISpecObject_var holder = link->GetProperty(kHoldingObject);
      const VekISpecObject_var father = holder ? holder->GetFather() : VekISpecObject_var();
      // The object that holds the link has to stand two levels below this view, which tells its
      // own definition from others. The first such link is cut and its result returned; without
      // one the answer is E_FAIL.
      if (father && father->GetFather() == view) return link->Isolate();
    }
  }
  return E_FAIL;
}

HRESULT Toolbox::IsolateAssociatedBundledView(VekIDftGenView* view) {
  if (!view) return E_INVALIDARG;
  const Drawn drawn(view);
  if (!drawn.view || !drawn.links) return E_FAIL;
  // The result is kept for the end: the cache is emptied and the sketch's external references are
  // isolated even when no definition link was cut.
  const HRESULT rc = IsolateDefinition(drawn.links, drawn.view);
  drawn.links->ResetCache();
  if (VekISketchExternalReferences_var references = drawn.view) {
    references->Isolate();
    if (VekISketchEditor_var editor = drawn.view) editor->UpdateExternalReferences();
  }
  return rc;
}
