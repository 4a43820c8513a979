/*
 * Helps others to work with the links of views: it names what a view shows, compares roots, and
 * turns links into objects, paths in space and loaded documents. Most functions start from a view,
 * fetch its links object and ask that for the positive links or the root context. Nothing is kept
 * between calls. Names come from the links as long as they can be followed, and otherwise from
 * what the relations of the links object still remember. Positions in space need the root
 * occurrence, to which the path of each link is applied.
 */
#include "links/view_links_toolbox.h"

#include "links/data_toolbox.h"
#include "links/link_table.h"
#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "links/scene_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/links.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"
#include "startup/alias.h"

using Toolbox = VekDftGenViewLinksToolBox;
using Links = Toolbox::Links;
using Path = VekListValVekIPrdObject_var;

// Null for no view as well as for a view that gives no links, so callers have one case to test.
static VekIDftGenViewLinks_var LinksOf(VekIDftGenView* view) {
  VekIDftGenViewLinks_var links;
  if (view) view->GetViewLinks(links.Receive());
  return links;
}
static VekIPrdObject_var RootContextOf(VekIDftGenView* view) {
  VekIPrdObject_var root;
  if (VekIDftGenViewLinks_var links = LinksOf(view)) links->GetRootContext(root.Receive());
  return root;
}

HRESULT MarkOutOfDate(const VekIDftGenView_var& view) {
  VekIDftGenViewLinks_var links = LinksOf(view);
  if (!links) return E_FAIL;
  // The cached status goes first, so that the old answer is not given again. It is set up anew
  // only if it could be released.
  if (VekIHlrView_var feature = view; feature && SUCCEEDED(feature->ReleaseStatusCache()))
    feature->InitStatusCache();
  // A value other than 0 is stored as it is. With 0 the stamp would be computed, and the view
  // would pass as up to date.
  return links->ValuateDocStamp(-1);
}

// The order of the links does not matter: A, B and B, A lead to the same. The sizes are compared
// first, which settles A, B against A, B, C without a search. The table spares comparing each link
// with each other one, as views can have thousands.
bool LeadToTheSame(const Links& first, const Links& second) {
  if (first.Size() != second.Size()) return false;
  VekLinkTable<bool> known(VekHashOfTarget);
  for (const VekIDftLinkableObject_var& link : first) known.FindOrAdd(link);
  return std::all_of(second.begin(), second.end(),
                     [&](const VekIDftLinkableObject_var& link) { return known.Find(link); });
}

// Links to a workspace filter or a scene may have no root product of their own, so the root is
// then taken from what the filter or the scene applies to. Each step is skipped once a root is
// found. The result is null if none of the three gives one.
VekIPrdObject_var GetRootOfLink(VekIDftLinkableObject* link) {
  VekIPrdObject_var root = link->GetRootProduct();
  if (VekIWSPPVS_var filter = root ? VekBaseUnknown_var() : link->GetLinkedObject(0))
    VekDftGenPVSServices::GetPVSFilteredRoot(filter, root);
  if (VekIPLMState_var scene = root ? VekBaseUnknown_var() : link->GetLinkedObject(0))
    VekDftGenSceneServices::GetSceneRoot(scene, root);
  return root;
}

VekBody_var GetLinkedBody(VekIDftLinkableObject& link) {
  const VekBaseUnknown_var element = link.GetLinkedObject(1);
  VekIShapeFeatureBody_var feature = element;
  VekListValVekBody_var bodies;
  // Of a feature with several bodies the first is taken. Anything else has to be a body itself, or
  // the result is null.
  if (feature && SUCCEEDED(feature->GetBodies(bodies)) && bodies.Size()) return bodies[1];
  return element;
}

// ---- Names ----

VekUnicodeString Toolbox::GetDisplayName(VekIDftLinkableObject* link) {
  if (!link) return {};
  VekBaseUnknown_var object = link->GetLinkedObject(1);
  std::string way;
  Path path;
  link->GetPathOfInstances(path);
  for (const VekIPrdObject_var& instance : path)
    way += (way.empty() ? " -- " : "\\") + GetAliasOf(instance).ToStdString();

  // A scene goes by the name of the feature that owns it.
  VekISpecObject_var scene = VekIPLMState_var(object);
  if (VekISpecObject_var owner = scene ? scene->GetFather() : VekISpecObject_var()) object = owner;
  if (VekINavigateObject_var navigated = object) {
    // The list is handed over to the caller, hence the owning pointer. Its first entry is the
    // name, and without one the whole text is empty, the way included.
    std::unique_ptr<VekListValVekUnicodeString> names(navigated->GetIdentificators());
    return names && names->Size() ? (*names)[1] + way : VekUnicodeString();
  }
  VekIAlias_var named = object;
  return named ? named->GetAlias() + way : VekUnicodeString();
}

namespace {

// These go out as plain numbers in the status lists, so their values must not change.
enum Found { kFound, kNotLoaded, kLost };

// Hard failures are links whose target is missing, soft ones all the rest. Only the numbers are
// kept, not which links failed.
struct Failures {
  int hard = 0, soft = 0;
};

// Appends the names of links that can be followed.
Failures NameLinks(const VekISpecAttrAccess_var& access, const VekISpecAttrKey_var& key, int count,
                   VekListValVekUnicodeString& names, VekRawCollint& statuses) {
  // A link that fails leaves no entry, so `names` may end up shorter than `count`. Names and
  // statuses are added in pairs and stay parallel.
  Failures failures;
  for (int i = 1; i <= count; ++i) {
    // Makes a failure without a status count as hard.
    int status = VekDfsLinkStatus::kOther;
    VekIDftLinkableObject_var link;
    if (SUCCEEDED(VekDfsLinksToolbox::GetExternalObject(access, key, i, 3, 0, &status, link.Receive())) &&
        link) {
      names.Append(Toolbox::GetDisplayName(link));
      statuses.Append(kFound);
    } else if (status == VekDfsLinkStatus::kComponentMissing || status == VekDfsLinkStatus::kTargetMissing ||
               status == VekDfsLinkStatus::kOther) {
      ++failures.hard;
    } else {
      ++failures.soft;
    }
  }
  return failures;
}

// The links feature lies two levels below the drawn view, so its father's father is compared. This
// leaves out relations that belong to links of other views.
bool LiesUnder(VekBaseUnknown* linksFeature, const VekISpecObject_var& view) {
  VekISpecObject_var feature = linksFeature;
  VekISpecObject_var father = feature ? feature->GetFather() : VekISpecObject_var();
  return father && father->GetFather() == view;
}

// What relations remember of components that links no longer reach.
struct LostComponents {
  // In the order in which they get their names later: the context first, if there is one, then the
  // links in the order of `linkStatuses`.
  VekListPtrVekComponentId components;
  bool contextIsFirst = false;

  void Add(VekOmbRelation* relation, const VekISpecObject_var& view, bool allHard, bool allSoft,
           int& contextStatus, VekRawCollint& linkStatuses) {
    constexpr int kHoldingObject = 10, kTargetNotLoaded = 3;
    const bool isContext = relation->GetName() == "DFT_Result";
    for (const VekOmbLinkProperties_var& link : relation->ListLinks()) {
      if (!LiesUnder(link->GetProperty(kHoldingObject), view)) continue;
      VekComponentId* component = relation->GetTargetComponentId();
      const int resolution = relation->GetResolutionStatus(link);
      // A link that the relation still resolves is left out, unless all links of the view failed
      // in the same way: then the result of following them counts for more than what the relation
      // says.
      if (!component || !(resolution || allHard || allSoft)) continue;
      // If all links failed softly, the component is just not loaded. If all failed hard it is
      // lost, even when the relation says not loaded. In a mixture, with say 2 hard and 2 soft of
      // 4, the relation decides for each one.
      const int status = allSoft || (resolution == kTargetNotLoaded && !allHard) ? kNotLoaded : kLost;
      if (isContext) {
        // Put in front, whenever its relation is met, so that the loop over the names can take it
        // off first.
        components.Insert(component, 1);
        contextIsFirst = true;
        contextStatus = status;
      } else {
        components.Append(component);
        linkStatuses.Append(status);
      }
    }
  }
};

}  // namespace

// Fills the name of the root and one name for each link, also for those that cannot be followed.
// The names that are readable come first, then the remembered ones, then placeholders, so the
// position of a name is not that of its link.
HRESULT Toolbox::GetContextName(VekIDftGenView* view, VekUnicodeString& context, int& contextStatus,
                                VekListValVekUnicodeString& names, VekRawCollint& statuses) {
  VekISpecObject_var drawn;
  if (view) view->GetDrawingView(VekISpecObject::ClassId(), drawn.ReceiveAny());
  VekIDftGenViewLinks_var links = LinksOf(view);
  if (!drawn || !links) return E_FAIL;
  VekIPrdObject_var root = RootContextOf(view);
  // The placeholder also stands for a root that has no alias, although its status is then still
  // found.
  context = root && !GetAliasOf(root).IsEmpty() ? GetAliasOf(root) : "-- ??? --";
  contextStatus = root ? kFound : kNotLoaded;

  VekISpecAttrAccess_var access = links;
  VekISpecAttrKey_var key = VekKeySetDraftCatalog::GetKeyDrwGenViewLinksPositiveLinks(access);
  const int count = key ? access->GetListSize(key) : 0;
  if (!count) return E_FAIL;
  const Failures failures = NameLinks(access, key, count, names, statuses);
  if (!failures.hard && !failures.soft) return S_OK;

  HRESULT rc = S_OK;
  LostComponents lost;
  // The relation of the context is used only if the reference is the root of the view and that
  // root was not reached. Otherwise it would replace a good name or pass off another product as
  // the root.
  for (const VekOmbRelation_var& relation : VekOmbLinksAndRelationsDescriptor(links).ListRelations())
    if (relation->GetName() == "DFT_ViewDefinition" ||
        (relation->GetName() == "DFT_Result" && links->HasRootInfo() && contextStatus == kNotLoaded))
      lost.Add(relation, drawn, failures.hard == count, failures.soft == count, contextStatus, statuses);
  if (lost.components.Size()) {
    // Fetched for all components in one call, before any alias is read. A failure is answered at
    // the end, but the names are still filled in as far as they are known.
    rc = VekAdpRestrictedELRAccess().EnsureELRInformationAvailability(lost.components, 1);
    for (VekComponentId* component : lost.components) {
      VekUnicodeString name = component->GetAlias().IsEmpty() ? "Broken Link" : component->GetAlias();
      // True only for the first component, and only if that is the context. The exchange clears
      // the flag, so the others become names of links.
      if (std::exchange(lost.contextIsFirst, false))
        context = name;
      else
        names.Append(name);
    }
  }
  // Fills up to one name per link. Of 5 links with 2 followed and 1 remembered, two placeholders
  // are added, both with the status lost.
  while (names.Size() < count) {
    names.Append("BrokenLinkMissingInfo");
    statuses.Append(kLost);
  }
  return rc;
}

// ---- From views to their links ----

HRESULT Toolbox::GetAnalyzerFromGenView(VekIDftGenView* view, VekIDftGenViewLinksAnalyzer** analyzer) {
  if (!view || !analyzer) return E_INVALIDARG;
  *analyzer = nullptr;
  VekIDftGenViewLinks_var links;
  HRESULT rc = view->GetViewLinks(links.Receive());
  return FAILED(rc) ? rc : VekIDftGenViewLinksAnalyzer_var(links).GiveTo(analyzer);
}
HRESULT Toolbox::GetAnalyzerFromView(VekIDftView* view, VekIDftGenViewLinksAnalyzer** analyzer) {
  return GetAnalyzerFromGenView(VekGetGenerated<VekIDftGenView>(view), analyzer);
}

HRESULT Toolbox::GetViewRootContext(VekIView* view, VekIPrdObject** root) {
  if (!view || !root) return E_INVALIDARG;
  *root = nullptr;
  VekIDftGenViewLinks_var links = LinksOf(VekGetGenerated<VekIDftGenView>(view));
  return links ? links->GetRootContext(root) : E_FAIL;
}

// Compares the root products themselves. Two views without a root are not taken as having the same
// one.
bool Toolbox::HaveSameRootContext(VekIDftGenView* first, VekIDftGenView* second) {
  VekIPrdObject_var root = RootContextOf(first);
  return root && root == RootContextOf(second);
}

static VekBaseUnknown_var ReferenceOf(VekIPrdObject* product) {
  VekBaseUnknown_var reference;
  if (product) product->GetReference(VekBaseUnknown::ClassId(), reference.ReceiveAny());
  return reference;
}
static VekIPrdObject_var FatherOf(VekIPrdObject* product) {
  VekIPrdObject_var father;
  if (product) product->GetFatherProduct(VekIPrdObject::ClassId(), father.ReceiveAny());
  return father;
}
// Here the products are compared by their references: both fathers have to be instances of the
// same reference as the root. The test for null keeps products without a reference from matching
// each other.
bool Toolbox::HaveSameRootContext(VekIPrdObject* root, VekIPrdObject* first, VekIPrdObject* second) {
  VekBaseUnknown_var reference = ReferenceOf(root);
  return reference && reference == ReferenceOf(FatherOf(first)) && reference == ReferenceOf(FatherOf(second));
}

// True when the product around the linked object has no products below it and exactly one
// representation. The object then stands for its whole context.
bool VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(VekIDftLinkableObject* link) {
  constexpr auto kAllRepresentations = vekDftGenRepPolicy(2);
  VekIPrdObject_var product = link ? link->GetLinkedObject(0) : VekBaseUnknown_var(), context;
  if (!product || FAILED(product->GetFatherProduct(VekIPrdObject::ClassId(), context.ReceiveAny())) ||
      !context)
    return false;
  // The children are asked of the reference, because the context may be a mere instance of it.
  VekIPLMProducts_var children;
  VekDftGenNavigationServices::QueryItfOnReference(context, VekIPLMProducts::ClassId(),
                                                   children.ReceiveAny());
  if (!children) return false;
  VekListValVekBaseUnknown_var products, representations;
  children->ListChildren(VekIProduct::ClassId(), products);
  if (products.Size()) return false;
  VekDftGenNavigationServices::GetFavoriteRepInstancesFromProduct(context, representations,
                                                                  kAllRepresentations);
  return representations.Size() == 1;
}

// Only a view with a single link can be a view of something. `object` may be null for callers who
// just want the answer, and it is not written when the answer is false.
bool VekDftGenViewLinksToolBox::IsAViewOf(VekIDftGenView* view, const IID& iid, void** object) {
  VekIDftGenViewLinks_var links;
  VekListValVekIDftLinkableObject_var shown;
  if (!view || FAILED(view->GetViewLinks(links.Receive())) || !links ||
      FAILED(links->GetPositiveLinks(shown)) || shown.Size() != 1)
    return false;
  VekBaseUnknown_var target = shown[1]->GetLinkedObject(1);
  if (!target || !target->Supports(iid)) return false;
  if (object) target->QueryInterface(iid, object);
  return true;
}

// ---- What views show ----

HRESULT Toolbox::GetObjectInView(VekIDftGenViewLinks* viewLinks, Links& objects) {
  Links links;
  // The list has to be empty, because its size is compared with the number of links at the end.
  if (!viewLinks || objects.Size()) return E_INVALIDARG;
  if (FAILED(viewLinks->GetPositiveLinks(links))) return E_FAIL;
  VekIPrdObject_var root;
  VekIPLMNavOccurrence_var rootOccurrence;
  for (const VekIDftLinkableObject_var& link : links) {
    VekBaseUnknown_var object = link->GetLinkedObject(1);
    if (!object) continue;
    VekIWSPPVS_var filter = object;
    VekIPLMState_var scene = object;
    // The first link that gives a root decides for all the links after it.
    if (!root)
      root = filter || scene ? VekDrwGenDataToolBox::FindRootProduct(object) : link->GetRootProduct();
    if (!rootOccurrence) viewLinks->GetRootOccurrence(rootOccurrence.Receive());
    // A filter is replaced by all that it lets through, which may be many objects or none.
    if (filter) {
      GetObjectInViewFromPVS(filter, root, rootOccurrence, objects);
      continue;
    }
    VekIDftLinkableObject_var shown = link;
    // Products and tools are shown as they are. A link to anything else, such as a face, is
    // replaced by one to the representation that contains it, with the same path but without the
    // element. A scene becomes the root product with an empty path.
    if (!VekIProduct_var(object) && !VekIBasicTool_var(object)) {
      Path path;
      if (!scene) link->GetPathOfInstances(path);
      VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, path,
                                          scene ? nullptr : link->GetRepOccurrence().Get(), shown.Receive());
    }
    if (shown) objects.Append(shown);
  }
  if (!objects.Size()) return E_FAIL;
  // S_FALSE tells that objects and links do not match one to one, for example when a single filter
  // gave 3 objects.
  return objects.Size() == links.Size() ? S_OK : S_FALSE;
}

HRESULT Toolbox::GetObjectInViewFromPVS(VekIWSPPVS* filter, VekIPrdObject* root,
                                        VekIPLMNavOccurrence* rootOccurrence, Links& objects) {
  VekIWSPPVSResult_var result;
  if (!filter || !root || !rootOccurrence || FAILED(VekDftGenPVSServices::GetPVSResult(filter, result)) ||
      !result)
    return E_FAIL;
  VekListPtr<VekListPtrVekIPLMComponent> paths;
  result->GetComponentPaths(paths);
  for (VekListPtrVekIPLMComponent* components : paths) {
    // The inner lists have to be freed here, one by one, also when nothing is built from them.
    std::unique_ptr<VekListPtrVekIPLMComponent> owned(components);
    Path path;
    VekIPrdObject_var representation;
    for (VekIPLMComponent* component : *components) {
      // Takes over the reference that comes with the raw pointer, so that it is released at the
      // end of each round.
      VekIPLMComponent_var object;
      *object.Receive() = component;  // with its reference
      // Instances form the path from the root downwards. A representation instance is kept apart,
      // as the link expects it as an occurrence and not as a part of its path.
      if (VekIPLMNavInstance_var(object)) path.Append(object);
      if (VekIPLMNavRepInstance_var(object)) representation = object;
    }
    VekIPLMNavRepOccurrence_var occurrence;
    if (representation) {
      // To find the occurrence the representation has to stand at the end of the path, so it is
      // added to a copy.
      Path whole = path;
      whole.Append(representation);
      occurrence = VekPLMOccurrenceWrapper(rootOccurrence, whole).GetOccurrence();
    }
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, path, occurrence, link.Receive());
    if (link) objects.Append(link);
  }
  // Also when the filter lets nothing through: that is an answer and not a failure.
  return S_OK;
}

static VekPathElement_var FindInSpace(VekIDftLinkableObject* link, VekIPLMNavOccurrence* root,
                                      VekPathElement* base) {
  VekBaseUnknown_var object = link->GetLinkedObject(1);
  // A reference has no place in space by itself, so the root occurrence is asked in its stead
  // whether it can be displayed.
  if (VekIPLMNavReference_var(object)) object = root;
  if (!VekI3DGeoVisu_var(object)) return nullptr;
  Path path;
  link->GetPathOfInstances(path);
  if (VekIPrdObject_var representation = link->GetRepInstance()) path.Append(representation);
  // Without instances and representation the link means the root itself.
  if (!path.Size()) return new VekPathElement(root);
  VekPathElement_var found, inFeature;
  VekPLMOccurrenceWrapper(root, path).BuildPathElement(base, found.Receive());
  VekIBuildPath_var feature = VekISpecObject_var(object);
  // A feature gives a path of its own below that of its representation. If it gives none, the path
  // of the representation has to do.
  if (found && feature) feature->ExtractPathElement(found, inFeature.Receive());
  return inFeature ? inFeature : found;
}

HRESULT Toolbox::DftLinkableObjToPathElement(VekIPLMNavOccurrence* rootOccurrence, const Links& links,
                                             VekListValVekPathElement_var& paths) {
  if (!rootOccurrence || !links.Size() || paths.Size()) return E_INVALIDARG;
  VekPathElement_var base = new VekPathElement(rootOccurrence);
  for (const VekIDftLinkableObject_var& link : links)
    if (VekPathElement_var path = FindInSpace(link, rootOccurrence, base)) paths.Append(path);
  // Only with S_OK do the positions of paths and links agree. After a failure the list holds just
  // the paths that were found, with no sign of which are missing.
  return paths.Size() == links.Size() ? S_OK : E_FAIL;
}

HRESULT Toolbox::LoadVisuMode(VekIPLMNavOccurrence* rootOccurrence, const Links& links) {
  if (!links.Size()) return E_INVALIDARG;
  VekListValVekBaseUnknown_var all, notLoaded;
  // A link inside a representation needs only that one. A link to a product needs all the
  // representations below it. A link that leads to neither adds nothing.
  for (const VekIDftLinkableObject_var& link : links)
    if (VekIPLMNavRepOccurrence_var representation =
            link->GetRepOccurrence(VekBaseUnknown_var(rootOccurrence)))
      all.Append(representation);
    else if (VekIPLMNavOccurrence_var product =
                 link->GetProductOccurrence(VekBaseUnknown_var(rootOccurrence)))
      VekDftGenNavigationServices::RetrieveAllOccurrencesUnderProduct(product, nullptr, &all);
  for (const VekBaseUnknown_var& representation : all) {
    // If the mode cannot be read, this value stays and the representation is treated as not
    // loaded.
    VekIPrdWorkMode::RepMode mode = VekIPrdWorkMode::NotLoaded;
    VekDrwGenDataToolBox::GetRepLoadingMode(VekIPLMNavRepOccurrence_var(representation), mode);
    if (mode == VekIPrdWorkMode::NotLoaded) notLoaded.Append(representation);
  }
  // Only what is not loaded at all is switched. Representations in a richer mode keep it, as they
  // can be displayed already.
  return VekDrwGenDataToolBox::SwitchAllRepsLoadingMode(notLoaded, VekIPrdWorkMode::VisualisationMode);
}

// Gives the document behind the representation, and with `load` brings in its geometry first if
// there is none yet. Without `load` the answer is whatever document is there now, which may be
// null.
VekDocument* Toolbox::GetPointedDocInCaseOfProduct(VekIDftLinkableObject* link, unsigned char load,
                                                   unsigned char* inner) {
  if (!link) return nullptr;
  VekIPLMNavRepOccurrence_var representation = link->GetRepOccurrence();
  VekDocument* document = VekDftRepManagementToolbox::GetDocument(representation);
  // Documents of these two types are treated as having no geometry, so they do not end the search
  // when loading is allowed.
  const bool hasGeometry = document && document->GetType() != "hpt" && document->GetType() != "qzt";
  if (hasGeometry || !load || !representation || !link->GetProduct()) return document;

  VekIPrdWorkMode::RepMode mode;
  const VekIPrdWorkMode::RepMode wanted = VekIPrdWorkMode::GeometryMode;
  if (FAILED(VekDrwGenDataToolBox::GetRepLoadingMode(representation, mode))) return document;
  // Only these modes can gain something by loading. In any other mode the geometry would be there
  // by now, so the answer is null.
  const bool isPoor = mode == VekIPrdWorkMode::NotLoaded || mode == VekIPrdWorkMode::VisualisationMode ||
                      mode == VekIPrdWorkMode::SpecialVisualisationMode;
  unsigned char marker = 1;
  if (inner || !isPoor ||
      FAILED(VekDrwGenDataToolBox::SwitchRepLoadingMode(VekIPrdObject_var(representation), nullptr, &wanted)))
    return nullptr;
  // Asks again after the switch, as the representation may have another document now. `load` is 0
  // this time, so the second call returns what it finds and does not load again.
  return GetPointedDocInCaseOfProduct(link, 0, &marker);
}
