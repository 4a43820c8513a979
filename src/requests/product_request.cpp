/*
 * Turns a product into the generation requests of its representations and of the products directly
 * below it, and also gives the components to open for it and a stamp for noticing changes. The
 * links of the context come first: a filter among them fixes the representation policy, and a
 * scene may hide or move children. The policy then decides whether the products below are visited
 * once representations were found. ChildPlacer works out where each child lies relative to its
 * parent.
 */
#include "requests/product_request.h"

#include "links/generation_context.h"
#include "links/navigation_services.h"
#include "links/update_stamps.h"
#include "platform/drafting/link_services.h"
#include "platform/products/filters.h"
#include "platform/products/occurrences.h"

// Shared by both extensions below, so that the types that answer with requests are also those that
// answer with an update stamp.
#define VEK_PRODUCT_TYPES \
  "ASMPRODUCT", "QemOccurrence", "QemRootOccurrence", "PCCMemQemReference", "PCCMemQemInstance"
VEK_EXTENSION(VekProductGenRequestImpl, VekCodeExtension, VEK_PRODUCT_TYPES)
VEK_ANSWERS(VekProductGenRequestImpl, VekIDftGenRequest)
VEK_ANSWERS(VekProductGenRequestImpl, VekIDftPublicGenRequest)
VEK_EXTENSION(VekEProductGenUpdateDetection, VekCodeExtension, VEK_PRODUCT_TYPES)
VEK_ANSWERS(VekEProductGenUpdateDetection, VekIDftGenUpdateDetection)

namespace {

using Objects = VekListValVekBaseUnknown_var;
using Requests = std::vector<VekDftGenRequestWithMatrix>;

// What the links of the view say of the way in which products are shown.
struct ShownLinks {
  VekIPLMState_var scene;
  bool filtered = false;
};
ShownLinks ReadLinks(VekDftGenContext* context) {
  ShownLinks shown;
  VekIUnknownList_var links;
  unsigned count = 0;
  if (FAILED(context->GetLinkList(links.Receive())) || !links) return shown;
  links->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var link;
    // Links that cannot be read are passed over, but the first readable one of another kind ends
    // the walk. With scene, filter, other, scene, the last one is not looked at. If several scenes
    // come before that, the last of them is kept.
    if (FAILED(links->Item(i, link.Receive())) || !link) continue;
    if (VekIPLMState_var scene = link)
      shown.scene = scene;
    else if (VekIWSPPVS_var(link))
      shown.filtered = true;
    else
      break;
  }
  return shown;
}

vekDftGenRepPolicy PolicyOf(VekDftGenContext* context) {
  // The value that remains when the call below writes nothing, and the same one that a filter link
  // imposes.
  vekDftGenRepPolicy policy{2};
  GetRepPolicyFromGenContext(context, policy);
  return policy;
}

// Either the representations of a product are shown, or what lies below it.
bool ShowsOneLevelOnly(vekDftGenRepPolicy policy) {
  return policy == 1 || policy == 5;
}

void AddRequest(const VekBaseUnknown_var& object, const VekMathTransformation& placement,
                Requests& requests) {
  VekListValVekIPrdObject_var path;
  // The kind of object decides on the path: a product occurrence gives its related instance, a
  // representation occurrence goes in itself, and anything else leaves the path empty.
  if (VekIPLMNavOccurrence_var occurrence = object) {
    VekIPrdObject_var instance;
    occurrence->GetRelatedObject(VekIPrdObject::ClassId(), instance.ReceiveAny());
    if (instance) path.Append(instance);
  } else if (VekIPLMNavRepOccurrence_var(object)) {
    path.Append(object);
  }
  VekDftGenRequestWithMatrix& request = requests.emplace_back();
  request.SetGenRequest(VekIDftGenRequest_var(object));
  request.SetRelativePathOfInstances(&path);
  request.SetTransfo(&placement);
}

void AddRepresentations(const VekIPrdObject_var& product, vekDftGenRepPolicy policy, Requests& requests) {
  Objects representations;
  VekDftGenNavigationServices::GetFavoriteRepInstancesFromProduct(product, representations, policy);
  // Those that cannot answer requests are left out. The others get the identity, since they lie
  // where the product does.
  for (const VekBaseUnknown_var& representation : representations)
    if (VekIDftGenRequest_var(representation)) AddRequest(representation, VekMathTransformation(), requests);
}

// Finds out where the products below another one are, relative to it.
class ChildPlacer {
 public:
  ChildPlacer(const VekIPLMNavOccurrence_var& parent, const VekIPrdObject_var& root, VekIPLMState* scene)
      : parent_(parent), scene_(scene) {
    if (root) VekDftGenNavigationServices::GetOccurrenceFromPrdObject(root, root_);
    monitor_ = VekGetPLMStateMonitor::GetPLMStateMonitor();
    Objects states;
    // The monitor is of use only if the root has states. Dropping it here makes Place fall back on
    // the relative position of the child.
    if (monitor_ && (FAILED(monitor_->ListStates(root_, states)) || !states.Size())) monitor_ = nullptr;
  }

  // Empty for one that the scene hides.
  std::optional<VekMathTransformation> Place(const VekBaseUnknown_var& child) {
    // Starts as shown, so a scene that fails to answer hides nothing.
    int shown = 1;
    if (scene_ && SUCCEEDED(scene_->IsShown(child, &shown)) && !shown) return std::nullopt;
    VekMathTransformation* inScene = nullptr;
    if (scene_) scene_->GetPosition(child, &inScene);
    // A position from the scene goes before all others and is used as it is. The scene hands over
    // the object, which is freed here after the copy.
    if (std::unique_ptr<VekMathTransformation> owned{inScene}) return *owned;

    VekMathTransformation placement;
    // Children that are not products stay at the place of the parent unless the scene moved them.
    if (!VekIProduct_var(child)) return placement;
    if (monitor_ && SUCCEEDED(monitor_->CheckObject(child, root_, 2, nullptr, nullptr))) {
      // Both placements are absolute, so that of the parent is undone first: with the parent at 10
      // along x and the child at 15, the result is 5. The inverse is the same for all children and
      // is computed once.
      if (!fromRoot_) fromRoot_ = AbsolutePlacement(parent_).Inverse();
      return *fromRoot_ * AbsolutePlacement(child);
    }
    if (VekIMovable_var movable = child) movable->GetRelativePosition(placement, parent_);
    return placement;
  }

 private:
  static VekMathTransformation AbsolutePlacement(const VekBaseUnknown_var& product) {
    VekMathTransformation placement;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(nullptr, VekIProduct_var(product), nullptr, link.Receive());
    // Without a link the placement stays the identity.
    if (link) link->GetTransformation(placement);
    return placement;
  }

  VekIPLMNavOccurrence_var parent_, root_;
  // Borrowed: the handle in ShownLinks has to outlive the placer.
  VekIPLMState* scene_;
  VekPLMStateMonitor* monitor_;
  std::optional<VekMathTransformation> fromRoot_;  // the parent's inverse, once it was needed
};

void AddProductsBelow(const VekIPrdObject_var& product, const VekIPrdObject_var& root, VekIPLMState* scene,
                      Requests& requests) {
  VekIPLMNavOccurrence_var parent;
  Objects children;
  if (FAILED(VekDftGenNavigationServices::GetOccurrenceFromPrdObject(product, parent)) || !parent ||
      FAILED(parent->ListChildren(children)))
    return;
  // One placer serves all children, so the states are listed only once per product.
  ChildPlacer placer(parent, root, scene);
  for (const VekBaseUnknown_var& child : children) {
    if (!VekIDftGenRequest_var(child)) continue;
    // An empty placement means hidden by the scene, and the child gives no request at all.
    if (auto placement = placer.Place(child)) AddRequest(child, *placement, requests);
  }
}

}  // namespace

HRESULT VekProductGenRequestImpl::GetGenRequest_internal(VekDftGenContext* context,
                                                         VekDftGenRequestWithMatrix** requests, int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  VekIPrdObject_var product = GetImpl(), root;
  if (!VekDftGenNavigationServices::IsShow(product, context, true) || !product) return E_FAIL;
  product->GetRootProduct(VekIPrdObject::ClassId(), root.ReceiveAny());
  if (!root)
    VekSysLogAbend(
        "VekProductGenRequestImpl::GetGenRequest_internal ERROR : Impossible to retrieve the root product.");

  const ShownLinks shown = ReadLinks(context);
  // A filter goes before the policy of the context. As 2 is not a policy of one level, the
  // products below are then visited in any case.
  const vekDftGenRepPolicy policy = shown.filtered ? vekDftGenRepPolicy{2} : PolicyOf(context);
  Requests all;
  AddRepresentations(product, policy, all);
  // Under policy 1, two representations are the whole answer, but if there are none the products
  // below take their place. Under policy 2, two representations and three visible children give
  // five requests.
  if (all.empty() || !ShowsOneLevelOnly(policy)) AddProductsBelow(product, root, shown.scene, all);
  if (all.empty()) return E_FAIL;

  *count = static_cast<int>(all.size());
  *requests = new VekDftGenRequestWithMatrix[all.size()];
  std::move(all.begin(), all.end(), *requests);
  return S_OK;
}

// ---- Components to open ----

template <class T>
static VekHandle<T> ReferenceOf(const VekIPrdObject_var& product) {
  VekHandle<T> reference;
  // A null product, or one that yields no such reference, gives an empty handle, which callers
  // have to check.
  if (product) product->GetReference(T::ClassId(), reference.ReceiveAny());
  return reference;
}

// From the root down: each instance, followed by what it places.
static VekListValVekIPLMComponent_var ListComponents(const VekIPLMComponent_var& root,
                                                     const VekListValVekIPrdObject_var& path) {
  VekListValVekIPLMComponent_var components;
  auto add = [&](const VekIPLMComponent_var& component) {
    if (component) components.Append(component);
  };
  add(root);
  // Positions start at 1. The last instance is not followed by its reference: a path of A and B
  // gives root, A, reference of A, B. Empty handles are skipped.
  for (int i = 1; i <= path.Size(); ++i) {
    add(path[i]);
    if (i < path.Size()) add(ReferenceOf<VekIPLMComponent>(path[i]));
  }
  return components;
}

HRESULT VekProductGenRequestImpl::GetOpenDependencies(VekDftGenContext* context,
                                                      VekListPtrVekIPLMComponent& components,
                                                      VekListPtrVekIPLMComponent& roots) {
  VekIPrdObject_var product = GetImpl();
  if (!product) return E_FAIL;
  VekIPLMComponent_var toOpen, root;
  VekPLMID id;
  // Stays a failure for a reference, which needs no identifier: it is opened as itself and is its
  // own root.
  HRESULT identified = E_FAIL;
  if (product->IsReference()) {
    toOpen = root = product;
  } else {
    VekIPLMComponent_var reference = ReferenceOf<VekIPLMComponent>(product);
    VekIAdpPLMIdentificator_var identificator;
    // An instance is identified through its reference; if this fails, there is nothing to build
    // the component from and toOpen stays empty.
    if (reference && SUCCEEDED(reference->GetAdpIdentificator(identificator.Receive())))
      identified = VekPLMID::GetPLMIDFromAdpIdentificator(identificator, id);
    VekIPrdObject_var top;
    product->GetRootProduct(VekIPrdObject::ClassId(), top.ReceiveAny());
    root = ReferenceOf<VekIPLMComponent>(top);
  }

  VekListValVekIPrdObject_var* received = nullptr;
  if (!context || FAILED(context->GetAbsolutePathOfInstances(&received)) || !received) return identified;
  // The list of instances belongs to this method from here on and is freed on return.
  std::unique_ptr<VekListValVekIPrdObject_var> path(received);
  // Only an instance gets here with an identifier. Its component is built from that and from the
  // chain of components above it, while a reference keeps the one set earlier.
  if (SUCCEEDED(identified) && !id.IsNull()) {
    const VekListValVekIPLMComponent_var above = ListComponents(root, *path);
    VekListPtrVekIPLMComponent borrowed;
    // These are raw pointers into handles that `above` owns, so `above` must not go away before
    // the component is built.
    for (const VekIPLMComponent_var& component : above) borrowed.Append(component);
    toOpen = new VekQemNavComplexObj(id, borrowed);
  }
  if (!toOpen || !root) return identified;

  // The lists carry raw pointers while the two handles end with this method, hence the detour
  // through GiveTo. For a reference, both lists get the same component.
  for (auto [component, list] : {std::pair(toOpen, &components), std::pair(root, &roots)}) {
    VekIPLMComponent* handedOut = nullptr;
    component.GiveTo(&handedOut);
    list->Append(handedOut);
  }
  return S_OK;
}

// ---- Changes ----

HRESULT VekEProductGenUpdateDetection::RetrieveUpdateStamp(int& stamp, int&, VekDftGenContext* context) {
  // Both stay 0 when the context is null or sets nothing, and the stamp is then asked for with
  // these values.
  int algorithms = 0, version = 0;
  GetTSAlgoFromGenContext(context, algorithms);
  if (context) context->GetCurrentViewVersion(version);
  stamp = VekDftGenUpdateStampServices::GetGlobalUpdateStamp(VekIPrdObject_var(GetImpl()), PolicyOf(context),
                                                             nullptr, version, algorithms);
  return S_OK;
}
