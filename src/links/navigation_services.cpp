/*
 * Walks the product structure through occurrences to find representations, their links and loading
 * modes, and decides whether an object is visible in a view. A product is first turned into an
 * occurrence by GetOccurrenceFromPrdObject; its children are then scanned and filtered by content
 * and policy, or gathered recursively. Visibility takes another path: the first link of the
 * context, then a scene, then the properties kept on instances. Where visibility properties cannot
 * be read, the object counts as shown.
 */
#include "links/navigation_services.h"

#include <algorithm>
#include <memory>

#include "links/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/products/filters.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/properties.h"
#include "startup/switches.h"

// ---- Favourite representations ----

// Whether a view may show it: anything with 3D content.
static bool IsAcceptable(VekBaseUnknown* reference) {
  VekIPsiRepresentationReference_var representation = reference;
  // Retains uses the properties without testing them, so an object that lacks them has to drop out
  // here, before the policy is asked.
  if (!representation || !VekIPsiPLMProperties_var(reference)) return false;
  if (representation->Is3DRepresentation()) return true;
  // What is not 3D by its own account still passes when its type is exactly VekPart. A type that
  // cannot be read rejects it.
  PLMIRepReference_var typed = reference;
  VekUnicodeString type;
  return typed && SUCCEEDED(typed->GetType(type)) && type == "VekPart";
}

// Policies 2, 4 and 5, or the switch, keep everything without looking at attributes. With the
// switch off, another number than these, 0 or 1, such as 3, keeps nothing.
static bool Retains(vekDftGenRepPolicy policy, VekBaseUnknown* reference, const VekString* name,
                    VekIValue* wanted) {
  if (policy == 2 || policy == 4 || policy == 5 || Switch::DRW_ALL_REPS) return true;
  if (policy != 0 && policy != 1) return false;
  VekIPsiPLMProperties_var properties = reference;
  VekIValue_var value;
  if (FAILED(properties->GetValue(name ? *name : VekUnicodeString("V_nature"), value.Receive())) || !value)
    return false;
  // Without a name the wanted value is ignored. With a name but no wanted value it is enough that
  // the attribute could be read.
  if (!name) return value->AsString() == "Definition";
  return !wanted || value->AsString() == wanted->AsString();
}

HRESULT VekDftGenNavigationServices::GetFavoriteRepInstancesFromProduct(
    const VekIPrdObject_var& product, VekListValVekBaseUnknown_var& representations,
    vekDftGenRepPolicy policy, const VekString* name, VekIValue* value) {
  constexpr int kRepresentations = 3;
  VekIPLMNavOccurrence_var occurrence;
  VekPLMOccurrenceIterator children;
  if (!product || FAILED(GetOccurrenceFromPrdObject(product, occurrence)) ||
      FAILED(VekPLMOccurrenceWrapper(occurrence).ScanChildren(1, kRepresentations, children)))
    return E_FAIL;
  for (VekPLMOccurrenceWrapper child; SUCCEEDED(children.Next(child));) {
    VekBaseUnknown_var reference;
    VekIPLMNavRepOccurrence_var representation;
    // A child without a reference or without a representation occurrence is passed over, and the
    // scan goes on with the next one.
    if (FAILED(child.GetRepReference(VekBaseUnknown::ClassId(), reference.ReceiveAny())) || !reference ||
        FAILED(child.GetPLMNavRepOccurrenceObject(VekIPLMNavRepOccurrence::ClassId(),
                                                  representation.ReceiveAny())) ||
        !representation)
      continue;
    // The tests look at the reference, where type and attributes are read, but the list gets the
    // occurrence, which still knows its place in the product.
    if (IsAcceptable(reference) && Retains(policy, reference, name, value))
      representations.Append(representation);
  }
  return representations.Size() ? S_OK : E_FAIL;
}

HRESULT VekDftGenNavigationServices::GetFavoriteRepInstancesFromPrdObject(
    const VekIPrdObject_var& product, VekListValVekIDftLinkableObject_var& representations,
    vekDftGenRepPolicy policy, const VekString* name, VekIValue* value) {
  if (!product) return E_INVALIDARG;
  VekListValVekBaseUnknown_var occurrences;
  // The result can be ignored: after a failure no occurrences are there, the loop adds nothing,
  // and the size of the caller's list decides at the end.
  GetFavoriteRepInstancesFromProduct(product, occurrences, policy, name, value);
  for (const VekBaseUnknown_var& occurrence : occurrences) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, VekIProduct_var(product),
                                        VekIPLMNavRepOccurrence_var(occurrence), link.Receive());
    if (link) representations.Append(link);
  }
  return representations.Size() ? S_OK : E_FAIL;
}

VekListValVekIDftLinkableObject_var VekDftGenNavigationServices::ListPlacesOfItems(
    const VekIDftLinkableObject_var& link) {
  VekListValVekIDftLinkableObject_var places;
  if (!link) return places;
  // The link itself comes first and is there in every answer to a link that is not null, even when
  // nothing can be found below it.
  places.Append(link);
  const VekIPrdObject_var product = link->GetLinkedObject(0);
  VekIPLMNavOccurrence_var occurrence;
  VekListValVekBaseUnknown_var representations;
  // Only a product stands for what lies below it. For a link to something else, or a product
  // without occurrence, the link alone is the answer.
  if (!VekIProduct_var(product) || FAILED(GetOccurrenceFromPrdObject(product, occurrence))) return places;
  // The null list of products means that just representations are collected, from every level
  // below the product.
  RetrieveAllOccurrencesUnderProduct(occurrence, nullptr, &representations);
  for (const VekIPLMNavRepOccurrence_var representation : representations) {
    VekIDftLinkableObject_var place;
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, nullptr, representation, place.Receive());
    if (place) places.Append(place);
  }
  return places;
}

HRESULT VekDftGenNavigationServices::GetFavoriteRepLoadingMode(VekIPrdObject* product,
                                                               VekIPrdWorkMode::RepMode& mode,
                                                               vekDftGenRepPolicy policy) {
  VekIPrdWorkMode_var works;
  VekListValVekBaseUnknown_var representations;
  if (!product || FAILED(QueryItfOnReference(product, VekIPrdWorkMode::ClassId(), works.ReceiveAny())) ||
      FAILED(GetFavoriteRepInstancesFromProduct(product, representations, policy)))
    return E_FAIL;
  // A lower number is the poorer mode, so the minimum is kept. Representations whose mode cannot
  // be read do not take part.
  int poorest = VekIPrdWorkMode::NothingAskedFor;
  bool read = false;
  for (const VekBaseUnknown_var& representation : representations) {
    PLMIRepresentationLoadMode_var loaded = representation;
    int own = VekIPrdWorkMode::NothingAskedFor;
    if (!loaded || FAILED(loaded->GetLoadMode(&own))) continue;
    poorest = std::min(poorest, own);
    read = true;
  }
  // Just 0 to 5 are cast to the enum. A mode of -1, for instance, makes the minimum negative and
  // ends as NotLoaded. The output is written even when no mode was read and E_FAIL follows.
  mode = poorest >= 0 && poorest <= 5 ? static_cast<VekIPrdWorkMode::RepMode>(poorest)
                                      : VekIPrdWorkMode::NotLoaded;
  return read ? S_OK : E_FAIL;
}

// ---- Occurrences and references ----

HRESULT VekDftGenNavigationServices::GetOccurrenceFromPrdObject(VekIPrdObject* product,
                                                                VekIPLMNavOccurrence_var& occurrence) {
  if (!product) return E_INVALIDARG;
  // The assignment asks the product for the occurrence interface and leaves null when it has none,
  // so what the caller had in the handle is lost either way.
  occurrence = product;
  if (occurrence) return S_OK;
  if (Switch::DRW_OLD_OCC)
    return VekGetOccurrenceServices()->GetOccurrence(VekIPLMNavReference_var(product), nullptr, 1, 0,
                                                     occurrence.Receive());
  // Only a reference can have a root occurrence made for it. An instance that is no occurrence
  // itself ends in E_FAIL here.
  VekIDftGenRootOccurrenceMgt_var manager = product->IsReference() ? product : nullptr;
  if (!manager) return E_FAIL;
  HRESULT rc = manager->GetRootOccurrence(occurrence.Receive());
  // Preparation depends on the occurrence and not on the code, which goes back to the caller as
  // the manager gave it.
  if (occurrence) manager->Prepare();
  return rc;
}

bool VekDftGenNavigationServices::IsA3DPart(VekBaseUnknown* object) {
  VekIPLMNavEntity_var entity = object;
  VekListValVekUnicodeString usage;
  // Only the first value counts. Lists count from 1, so the size has to be tested before the first
  // element is read.
  return entity && SUCCEEDED(entity->GetAttributeValues("V_usage", usage)) && usage.Size() &&
         usage[1] == "3DPart";
}

HRESULT VekDftGenNavigationServices::QueryItfOnReference(VekBaseUnknown* object, const IID& iid, void** out) {
  if (!object || !out) return E_INVALIDARG;
  HRESULT rc = object->QueryInterface(iid, out);
  VekIPrdObject_var product = object;
  // A reference has nobody further to ask. When the reference of an instance fails as well, the
  // caller gets the code of the object's own answer, not that of the second attempt.
  if (SUCCEEDED(rc) || !product || product->IsReference()) return rc;
  return SUCCEEDED(product->GetReference(iid, out)) ? S_OK : rc;
}

HRESULT VekDftGenNavigationServices::RetrieveAllOccurrencesUnderProduct(
    VekIPLMNavOccurrence* occurrence, VekListValVekBaseUnknown_var* products,
    VekListValVekBaseUnknown_var* representations) {
  if (!occurrence || (!products && !representations)) return E_INVALIDARG;
  HRESULT rc = E_FAIL;
  if (representations) {
    // The list may come with entries from the caller or from levels above, so only its growth
    // shows that representations were found here.
    int before = representations->Size();
    occurrence->ListRepOccurrences(*representations);
    if (representations->Size() > before) rc = S_OK;
  }
  VekListValVekBaseUnknown_var children;
  occurrence->ListChildren(children);
  for (const VekBaseUnknown_var& child : children) {
    if (products) {
      products->Append(child);
      rc = S_OK;
    }
    // A leaf answers E_FAIL, which means no more than that nothing lies below it. So a failing
    // child leaves rc as it is, and one find at some depth is enough for S_OK.
    if (SUCCEEDED(
            RetrieveAllOccurrencesUnderProduct(VekIPLMNavOccurrence_var(child), products, representations)))
      rc = S_OK;
  }
  return rc;
}

// ---- What is shown ----

static bool CountsAsShown(const VekVisPropertiesValues& values) {
  // Only a readable "hidden" hides. Properties without a show attribute count as shown.
  VekShowAttribut show = VekShown;
  return FAILED(values.GetShowAttr(show)) || show != VekHidden;
}

// Speaks for the first view of the context only; this list counts from 0. The handle is null when
// there is no view or it has no versioning, which HasFlag takes as "off".
static VekIDftGenViewVersioning_var VersioningOf(VekDftGenContext* context) {
  VekIUnknownList_var views;
  VekIDftGenViewVersioning_var versioning;
  if (SUCCEEDED(context->GetViews(VekIDftGenViewVersioning::ClassId(), views.Receive())) && views)
    views->Item(0, VekIDftGenViewVersioning::ClassId(), versioning.ReceiveAny());
  return versioning;
}
using AlgorithmFlag = HRESULT (VekIDftGenViewVersioning::*)(bool&);
// The flag is a pointer to one of the getters, so that one function reads them all. A getter that
// fails counts as "off", even if it had set the value.
static bool HasFlag(VekDftGenContext* context, AlgorithmFlag flag) {
  VekIDftGenViewVersioning_var versioning = VersioningOf(context);
  bool on = false;
  return versioning && SUCCEEDED((versioning.Get()->*flag)(on)) && on;
}

static VekBaseUnknown_var FirstLink(VekDftGenContext* context) {
  VekIUnknownList_var links;
  unsigned count = 0;
  VekBaseUnknown_var first;
  if (FAILED(context->GetLinkList(links.Receive())) || !links) return nullptr;
  links->Count(&count);
  // Empty entries are skipped: the first link is the first one that can be had, not necessarily
  // the one at index 0.
  for (unsigned i = 0; i < count && !first; ++i) links->Item(i, first.Receive());
  return first;
}

// The component that keeps the properties of an occurrence or instance.
static VekIPLMComponent_var ComponentOf(VekBaseUnknown* object) {
  if (VekIPLMNavOccurrence_var occurrence = object) {
    VekIPLMNavInstance_var instance;
    occurrence->GetRelatedInstance(instance.Receive());
    return instance;
  }
  if (VekIPLMNavRepOccurrence_var representation = object) {
    VekIPLMNavRepInstance_var instance;
    representation->GetRelatedRepInstance(instance.Receive());
    return instance;
  }
  // What is neither kind of occurrence is asked for the component interface itself and gives null
  // without it.
  return object;
}

// Null when the component cannot be made. Both callers test for that: IsShownByInstances then
// answers "shown", and MayShowAgain finds nothing hidden.
static PLMIPersistentGraphicalPropertiesServices_var GetPropertiesServices() {
  PLMIPersistentGraphicalPropertiesServices_var services;
  VekInstantiateComponent("PLMPersistentGraphicalPropertiesServices",
                          PLMIPersistentGraphicalPropertiesServices::ClassId(), services.ReceiveAny());
  return services;
}

// The properties are used up.
static bool CountAllAsShown(const VekListPtr<VekVisPropertiesValues>& properties) {
  bool shown = true;
  // There must be no early exit: the remaining entries still have to be deleted after a hidden one
  // was found. An empty list counts as shown.
  for (VekVisPropertiesValues* values : properties) {
    if (values) shown = shown && CountsAsShown(*values);
    delete values;
  }
  return shown;
}

// A reference outside a context is judged by its own properties. For other objects the path that
// the context is walking decides, not the object, so the context has to stand at the object when
// this is asked.
static bool IsShownByInstances(VekBaseUnknown* object, VekDftGenContext* context) {
  const PLMIPersistentGraphicalPropertiesServices_var services = GetPropertiesServices();
  if (!services) return true;
  VekListPtr<VekVisPropertiesValues> properties;
  VekIPrdObject_var product = object;
  VekListValVekIPrdObject_var* path = nullptr;
  if (product && !product->IsInContext() && product->IsReference()) {
    services->GetProperties(VekIPLMComponent_var(product), VekPropertyShow, 0, properties);
  } else if (SUCCEEDED(context->GetCurrentPathOfInstances(&path)) && path) {
    // The path is handed over to the caller and is freed here on leaving the branch.
    std::unique_ptr<VekListValVekIPrdObject_var> owned(path);
    VekListPtrVekIPLMComponent components;
    std::vector<VekIPLMComponent_var> kept;
    for (const VekIPrdObject_var& instance : *path)
      if (VekIPLMComponent_var component = ComponentOf(instance)) {
        // The list for the services holds plain pointers. These handles keep the components alive
        // until the properties have been read.
        kept.push_back(component);
        components.Append(component);
      }
    // One hidden instance is enough to hide what lies below it, since the properties of the whole
    // path are counted together.
    if (components.Size()) services->GetProperties(components, VekPropertyShow, 0, properties);
  }
  return CountAllAsShown(properties);
}

// One that was taken out of its product is in none.
static bool StandsInProduct(const VekListValVekIPrdObject_var& path) {
  // An empty path passes, as all_of is true for no elements: what lies directly at the root needs
  // no father.
  return std::all_of(path.begin(), path.end(), [](const VekIPrdObject_var& instance) {
    VekIPrdObject_var father;
    return instance && SUCCEEDED(instance->GetFatherProduct(VekIPrdObject::ClassId(), father.ReceiveAny()));
  });
}
static bool LeadsTo(VekIDftGenViewLinks* links, VekIDftLinkableObject& place) {
  VekIDftGenViewLinks::Links shown;
  VekListValVekIPrdObject_var path;
  place.GetPathOfInstances(path);
  if (!links || FAILED(links->GetPositiveLinks(shown)) || !StandsInProduct(path)) return false;
  // A link covers a place when both have the same root and the path of the link is the beginning
  // of the other. A link along A, B covers A, B, C but not A, C; an empty path covers everything
  // under its root.
  return std::any_of(shown.begin(), shown.end(), [&](const VekIDftLinkableObject_var& link) {
    VekListValVekIPrdObject_var way;
    if (!link || link->GetRootProduct() != place.GetRootProduct()) return false;
    link->GetPathOfInstances(way);
    // The length has to be compared first, since std::equal reads as many elements of the second
    // path as the first one has.
    return way.Size() <= path.Size() && std::equal(way.begin(), way.end(), path.begin());
  });
}

bool VekDftGenNavigationServices::MayShowAgain(VekIDftLinkableObject* place, VekIDftGenViewLinks* links) {
  if (!place) return false;
  if (VekDftRepManagementToolbox::IsFileMissing(place) || LeadsTo(links, *place)) return true;
  const PLMIPersistentGraphicalPropertiesServices_var services = GetPropertiesServices();
  VekListPtrVekIPLMComponent path;
  VekListPtr<VekVisPropertiesValues> properties;
  place->GetComponentsOfPath(path);
  if (services && path.Size()) services->GetProperties(path, VekPropertyShow, 0, properties);
  // Without services or components the list is empty, counts as shown, and the answer is false:
  // nothing suggests that the place was merely hidden.
  return !CountAllAsShown(properties);
}

bool VekDftGenNavigationServices::IsShow(VekBaseUnknown* object, VekDftGenContext* context, bool force) {
  constexpr int kFirstWithInstanceProperties = 6213000, kInstancePropertiesMask = 2;
  if (!object || !context) return false;
  VekBaseUnknown_var first = FirstLink(context);
  // With a filter as the first link nothing further is asked, neither scene nor instances, not
  // even when the caller forces the check.
  if (VekIWSPPVS_var(first)) return true;
  bool preview = SUCCEEDED(context->IsStringContainedInDescription("DrwPreview"));

  VekIPLMState_var scene = first;
  VekIPLMNavOccurrence_var occurrence = object;
  // The scene speaks for occurrences only, and only in previews, when forced, or when the view has
  // the flag. If it cannot give the properties, the question goes on to the instances.
  if (scene && occurrence &&
      (preview || force || HasFlag(context, &VekIDftGenViewVersioning::GetNewHiddenBySlideAlgo))) {
    VekVisPropertiesValues values;
    if (SUCCEEDED(scene->GetVisProperties(occurrence, VekPropertyShow, 0, values)))
      return CountsAsShown(values);
  }

  // Both stay 0 when they cannot be read, which is below the version limit and has no bit set, so
  // the instances are then looked at in previews only.
  int version = 0, algorithms = 0;
  context->GetCurrentViewVersion(version);
  GetTSAlgoFromGenContext(context, algorithms);
  // Version 6213000 qualifies by itself. An older view needs the bit of value 2: algorithms 6 has
  // it, 5 has not. Either way force or the flag of the view must be added; a preview needs none of
  // this.
  bool looks =
      preview || ((version >= kFirstWithInstanceProperties || (algorithms & kInstancePropertiesMask)) &&
                  (force || HasFlag(context, &VekIDftGenViewVersioning::GetFixPGPNoShowApplicativeProduct)));
  return !looks || IsShownByInstances(object, context);
}
