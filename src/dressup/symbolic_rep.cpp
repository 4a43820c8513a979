/*
 * Keeps what is common to symbolic representations and gives the kinds derived from it the pieces
 * to draw with. InitFromGenResult reads root, instance path and placement from a generation result
 * and fills the instance context and the placement from them. BuildOriginLink later combines that
 * context with the origin into a link, unless link info was set directly. When a kind draws, it
 * takes its views from GetViews and passes its elements to Finish, which uses the stored update
 * status and graphic properties, so these have to be set before.
 */
#include "dressup/symbolic_rep.h"

#include "links/generation_context.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/link_services.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDrwSRImpl, VekStandalone)

VekDrwSRImpl::VekDrwSRImpl() : relimits_(Switch::DRW_FORCE_SR_OP ? 1 : 0) {}

HRESULT VekDrwSRImpl::Keep(VekBaseUnknown_var& member, VekBaseUnknown* object) {
  if (!object) return E_INVALIDARG;
  member = object;
  return S_OK;
}
HRESULT VekDrwSRImpl::HandOut(const VekBaseUnknown_var& member, VekBaseUnknown** out) {
  if (!out) return E_INVALIDARG;
  return member ? member.GiveTo(out) : E_FAIL;
}

// ---- What is set and asked ----

HRESULT VekDrwSRImpl::CompareSR(VekIDftGenSymbolicRep* other, int* difference) {
  if (!other || !difference) return E_INVALIDARG;
  *difference = vek::SameObject(this, other) ? 0 : 2;
  return S_OK;
}
HRESULT VekDrwSRImpl::GetUpdateStatus(int* status) {
  if (!status) return E_INVALIDARG;
  if (!updateStatus_) return E_FAIL;
  *status = *updateStatus_;
  return S_OK;
}
HRESULT VekDrwSRImpl::GetKindFlag(const void*, int* flag) {
  if (flag) *flag = 1;
  return S_OK;
}

// A status that was never set does not refuse the name; only a stored 0 does. A null name succeeds
// and keeps the old one.
HRESULT VekDrwSRImpl::SetOwnerName(const char* name) {
  if (updateStatus_ && !*updateStatus_) return E_FAIL;
  if (name) ownerName_ = name;
  return S_OK;
}
HRESULT VekDrwSRImpl::SetPlacement(const VekMathTransformation* placement) {
  if (placement) placement_ = *placement;
  return S_OK;
}
// Hands out a new copy, which the caller has to delete. Changing it does not touch placement_.
HRESULT VekDrwSRImpl::GetPlacement(VekMathTransformation** placement) {
  if (!placement) return E_INVALIDARG;
  *placement = new VekMathTransformation(placement_);
  return S_OK;
}
HRESULT VekDrwSRImpl::GetOrigin(VekBaseUnknown** origin) {
  // An origin that was never set gives E_INVALIDARG here, where the getters that go straight to
  // HandOut give E_FAIL.
  return origin_ ? HandOut(origin_, origin) : E_INVALIDARG;
}
HRESULT VekDrwSRImpl::SetRelimitation(int flag, const VekDftListOfOperatorType* operators) {
  relimits_ = flag;
  // A null list keeps the operators of an earlier call, so the flag can be changed alone.
  if (operators) operators_ = const_cast<VekDftListOfOperatorType*>(operators);
  return S_OK;
}
HRESULT VekDrwSRImpl::SetGraphicProperties(const VekVisPropertiesPrivateValues& properties) {
  graphicProperties_ = properties;
  return S_OK;
}
HRESULT VekDrwSRImpl::SetInstanceContext(VekBaseUnknown* context) {
  // Setting the same context twice is refused, while a different one replaces it.
  if (context && instanceContext_ == context) return E_FAIL;
  return Keep(instanceContext_, context);
}
HRESULT VekDrwSRImpl::AddSpecParameter(const char* parameter) {
  specification_.parameters.Append(parameter);
  return S_OK;
}
HRESULT VekDrwSRImpl::SetSpecKind(const int* kind) {
  if (kind) specification_.kind = *kind;
  return E_NOTIMPL;
}
HRESULT VekDrwSRImpl::GetSpecKind(int* kind) {
  if (kind) *kind = specification_.kind;
  return E_NOTIMPL;
}
HRESULT VekDrwSRImpl::GetSpecParameters(VekListValVekUnicodeString& parameters) {
  parameters = specification_.parameters;
  return S_OK;
}

// ---- Where it comes from ----

static VekIPrdObject_var FindRoot(const VekDftGenContext& context) {
  // The views are counted from 0, but the linked objects from 1. The root is that of the first
  // positive link; a step that fails on the way gives null.
  VekIUnknownList_var views;
  VekIDftGenView_var view;
  VekIDftGenViewLinks_var links;
  VekListValVekIDftLinkableObject_var objects;
  if (FAILED(context.GetViews(VekIDftGenView::ClassId(), views.Receive())) ||
      FAILED(views->Item(0, VekIDftGenView::ClassId(), view.ReceiveAny())) ||
      FAILED(view->GetViewLinks(links.Receive())) || !links || FAILED(links->GetPositiveLinks(objects)) ||
      !objects.Size())
    return nullptr;
  return objects[1]->GetRootProduct();
}

namespace {

// Where a result stands: the way down from the root, and how it is placed.
struct ResultPlace {
  VekIPrdObject_var root;
  VekListValVekIPrdObject_var path;
  std::unique_ptr<VekMathTransformation> placement;
};

}  // namespace

static VekListValVekIPrdObject_var TakePath(VekListValVekIPrdObject_var* path) {
  // The getters hand over a list that the receiver must delete. It is copied and freed here, and
  // null becomes an empty path.
  const std::unique_ptr<VekListValVekIPrdObject_var> owned(path);
  return owned ? *owned : VekListValVekIPrdObject_var();
}

// Exact results, hybrid ones and representations each say it with an interface of their own.
template <class Result>
static ResultPlace ReadPlaceOf(Result& result) {
  VekListValVekIPrdObject_var* path = nullptr;
  VekMathTransformation* placement = nullptr;
  // The return codes are not needed: both pointers start as null, and a null path or placement is
  // handled below.
  result.GetAbsolutePathOfInstances(&path);
  result.GetRelativeTransformation(&placement);
  ResultPlace place{nullptr, TakePath(path), std::unique_ptr<VekMathTransformation>(placement)};
  // The first instance of the path knows the root; an empty path leaves it null.
  if (place.path.Size()) place.path[1]->GetRootProduct(VekIPrdObject::ClassId(), place.root.ReceiveAny());
  return place;
}

// Tries the context of a running computation first, then the three result interfaces in turn.
// Anything else gives an empty place.
static ResultPlace ReadPlace(VekBaseUnknown* result) {
  if (auto* context = VekSysDynamicCast<VekDftGenContext>(result)) {
    VekListValVekIPrdObject_var* path = nullptr;
    context->GetCurrentPathOfInstances(&path);
    return {FindRoot(*context), TakePath(path),
            std::unique_ptr<VekMathTransformation>(context->GetTransformation())};
  }
  if (VekIDftGenResult_var exact = result) return ReadPlaceOf(*exact);
  if (VekIDftGenHybridResult_var hybrid = result) return ReadPlaceOf(*hybrid);
  if (VekIDftGenLightResult_var light = result) return ReadPlaceOf(*light);
  return {};
}

// The representation hangs at the end of the path.
static VekIDftLinkableObject_var BuildLink(const VekIPrdObject_var& root, VekListValVekIPrdObject_var path) {
  // The path comes by value because it is shortened here. For A, B, R with R a representation, R
  // is taken off and passed on its own beside A, B. A last element that is no representation stays
  // in the path.
  VekBaseUnknown_var last = path.Size() ? VekBaseUnknown_var(path[path.Size()]) : VekBaseUnknown_var();
  VekIPLMNavRepOccurrence_var occurrence = last;
  VekIPrdRepInstance_var instance = last;
  if (occurrence || instance) path.RemovePosition(path.Size());
  VekIDftLinkableObject_var link;
  if (instance && !occurrence)
    VekDfsLinksToolbox::BuildDftLink(root, path, instance, link.Receive());
  else
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, path, occurrence, link.Receive());
  return link;
}

// The link serves only to find the occurrence. What cannot be read leaves the earlier context or
// placement as it was, and the refusal of a repeated context is ignored, so the same result may be
// given again.
HRESULT VekDrwSRImpl::InitFromGenResult(VekBaseUnknown* result) {
  if (!result) return E_INVALIDARG;
  const ResultPlace place = ReadPlace(result);
  VekIDftLinkableObject_var link = BuildLink(place.root, place.path);
  if (VekBaseUnknown* occurrence = link ? link->GetObjectInContext() : nullptr)
    SetInstanceContext(occurrence);
  if (place.placement) SetPlacement(place.placement.get());
  return SetGenResult(result);
}

HRESULT VekDrwSRImpl::QueryOnInstanceContext(const IID& iid, void** out) const {
  VekIDftLinkableObject_var link;
  if (!instanceContext_ || FAILED(VekDfsLinksToolbox::BuildDftLink(instanceContext_, link.Receive())) ||
      !link)
    return E_FAIL;
  return link->GetLinkedObject(1, iid, out);
}

HRESULT VekDrwSRImpl::BuildOriginLink(VekIDftLinkableObject** link) {
  if (!link) return E_INVALIDARG;
  // Explicit link info goes before the origin, which is then not looked at.
  if (originLinkInfo_) return VekDfsLinksToolbox::BuildDftLink(originLinkInfo_, link);
  if (!origin_) return E_FAIL;
  VekIDftLinkableObject_var place;
  VekIProduct_var product;
  VekIPLMNavRepOccurrence_var representation;
  if (instanceContext_) VekDfsLinksToolbox::BuildDftLink(instanceContext_, place.Receive());
  if (place) {
    product = place->GetProduct();
    representation = place->GetRepOccurrence();
  }
  // Second way to the product, for when the link to the context yields none. If this fails too,
  // the link is built with a null product.
  if (!product) QueryOnInstanceContext(VekIProduct::ClassId(), product.ReceiveAny());
  return VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(origin_), product, representation, link);
}

// The argument is cast unchecked, so it must point to a VekMathTransformation. BuildOriginLink is
// virtual, so a derived kind's own link is used.
HRESULT VekDrwSRImpl::ForwardToOriginLink(void* argument) {
  VekIDftLinkableObject_var link;
  if (!argument) return E_INVALIDARG;
  if (HRESULT rc = BuildOriginLink(link.Receive()); FAILED(rc)) return rc;
  return link->GetTransformation(*static_cast<VekMathTransformation*>(argument));
}

// ---- How a kind draws itself ----

std::vector<VekIView_var> VekDrwSRImpl::GetViews(VekIUnknownList* views) {
  unsigned count = 0;
  if (views) views->Count(&count);
  std::vector<VekIView_var> found;
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var item;
    views->Item(i, item.Receive());
    // Null results are kept too, so that entry i belongs to item i of the list.
    found.push_back(FindView(item));
  }
  return found;
}

HRESULT VekDrwSRImpl::Finish(VekBaseUnknown* element, Objects* elements) const {
  if (!element || !elements) return E_FAIL;
  // A status that was never set counts as 0. The results of both calls are ignored: an element
  // without VekIOwner or VekIVisProperties is still added.
  ApplyUpdateStatus(element, updateStatus_.value_or(0));
  ApplyGraphicProperties(element);
  elements->Append(element);
  return S_OK;
}

void VekDrwSRImpl::ApplyGraphicProperties(VekBaseUnknown* element) const {
  static constexpr struct {
    int property, geometry;
  } kAssignments[] = {{VekPropertyAll, VekGeomLines},    {VekPropertyShow, VekGeomObject},
                      {VekPropertyLayer, VekGeomObject}, {VekPropertyPick, VekGeomObject},
                      {VekPropertyColor, VekGeomPoints}, {VekPropertySymbol, VekGeomPoints}};
  VekIVisProperties_var properties = element;
  if (!properties || !graphicProperties_) return;
  // Named, so that it lives until the loop has ended.
  const vek::dress_up::NobodysChoice choice;
  VekVisPropertiesValues values = *graphicProperties_;
  for (const auto& [property, geometry] : kAssignments)
    properties->SetPropertiesAtt(values, property, geometry);
}

// Writes to the same place as ApplyUpdateStatus, so whichever runs last decides the name.
// E_INVALIDARG means a null element, E_FAIL one without VekIOwner.
HRESULT VekDrwSRImpl::ApplyOwnerName(VekBaseUnknown* element) {
  VekIOwner_var owner = element;
  if (!owner) return element ? E_FAIL : E_INVALIDARG;
  return owner->SetOwnerName(&ownerName_);
}

HRESULT VekDrwSRImpl::ApplyUpdateStatus(VekBaseUnknown* element, int status) const {
  VekIOwner_var owner = element;
  if (!owner) return element ? E_FAIL : E_INVALIDARG;
  // Only 1 makes the element updatable; 0 and 2 alike give the other tag.
  const VekUnicodeString tag = status == 1 ? "GenDrwUpdatable" : "GenDrwNotUpdatable";
  return owner->SetOwnerName(&tag);
}
