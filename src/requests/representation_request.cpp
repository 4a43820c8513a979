/*
 * Lets a representation answer a view in one of two ways, depending on the document behind it.
 * Parts and models lead to further requests on their content, while other documents give their
 * visualisation directly, as a light result or as polyhedral bodies. Both ways go from GetContent
 * through DocumentOf to KindOf, and each refuses the kinds that the other serves. Load
 * dependencies take a separate path, which needs only the occurrence and its instances.
 */
#include "requests/representation_request.h"

#include "links/navigation_services.h"
#include "platform/drafting/link_services.h"
#include "platform/part/features.h"
#include "platform/polyhedral/body.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cell_helpers.h"
#include "view_spec/technological_areas.h"

VEK_EXTENSION(VekRepInstGenRequestImpl, VekCodeExtension, "PRDREP", "QemRepInstance", "PCCMemQemRepInstance",
              "PCCMemQemDECHptViewableInstance", "QemRepOccurrence")
VEK_ANSWERS(VekRepInstGenRequestImpl, VekIDftGenRequest)
VEK_ANSWERS(VekRepInstGenRequestImpl, VekIDftPublicGenRequest)

namespace {

enum class DocumentKind { kPart, kModel, kOther };
DocumentKind KindOf(const VekDocument& document) {
  // The part types are tested first, so a document that matched both groups would count as a part.
  if (document.IsAKindOf("VekPart") || document.IsAKindOf("VekShape")) return DocumentKind::kPart;
  if (document.IsAKindOf("model") || document.IsAKindOf("Dulqmodel")) return DocumentKind::kModel;
  return DocumentKind::kOther;
}

VekDocument* DocumentOf(const VekBaseUnknown_var& content) {
  VekILinkableObject_var linkable = content;
  // Null when the content is empty or cannot be linked; callers have to check before they ask for
  // the kind.
  return linkable ? linkable->GetDocument() : nullptr;
}

VekIContainer* RootContainerOf(VekDocument* document) {
  // A null document gives an empty handle and so a null container, which the callers turn into an
  // empty list of requests.
  VekHandle<VekInit> first = document;
  return first ? first->GetRootContainer(VekIContainer::ClassName()) : nullptr;
}

VekRep* RepOf(VekDocument* document) {
  VekI3DGeoVisu_var visualisation = document;
  return visualisation ? visualisation->GetRep() : nullptr;
}

using Children = std::vector<VekIDftGenRequest_var>;

// Single bodies of the part when they are linked, else the whole part; before it its technological areas.
Children ListPartRequests(VekDocument* document) {
  VekIDftGenRequest_var request;
  VekDfsLinksToolbox::GetBRepModeLinkableOnPrtContFromDocument(document, VekIDftGenRequest::ClassId(),
                                                               request.ReceiveAny());
  // The whole part is only the second choice, taken when the toolbox found no linkable object. If
  // that fails too, the document gives nothing.
  if (!request)
    if (VekIPrtContainer_var container = RootContainerOf(document)) request = container->GetPart();
  if (!request) return {};

  VekHandle<VekEDftGenHatchAreaReq> areas = new VekEDftGenHatchAreaReq;
  // The areas need the part to work on. If they do not accept it, they are left out and the part
  // is still drawn on its own.
  if (SUCCEEDED(areas->SetPart(request))) return {areas, request};
  return {request};
}

Children ListModelRequests(const VekBaseUnknown_var& content, VekDocument* document) {
  VekIDftGenRequest_var request = content;
  // The content is preferred if it can answer requests itself; the root container stands in for it
  // otherwise.
  if (!request) request = RootContainerOf(document);
  if (!request) return {};
  return {request};
}

}  // namespace

VekBaseUnknown_var VekRepInstGenRequestImpl::GetContent() {
  VekBaseUnknown_var content;
  // Occurrences and instances reach their data through different calls. For any other object the
  // handle stays empty, and DocumentOf then gives no document.
  if (VekIPLMNavRepOccurrence_var occurrence = GetImpl())
    VekDftRepManagementToolbox::GetRepresentationReferenceData2(occurrence, content.Receive());
  else if (VekIPrdRepInstance_var instance = GetImpl())
    VekDftRepManagementToolbox::GetRepresentationReferenceData(instance, content.Receive());
  return content;
}

// ---- Requests below ----

HRESULT VekRepInstGenRequestImpl::GetGenRequest_internal(VekDftGenContext* context,
                                                         VekDftGenRequestWithMatrix** requests, int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  // Hidden representations are refused here whatever the version of the view; the older behaviour
  // concerns only the results further down.
  if (!VekDftGenNavigationServices::IsShow(GetImpl(), context, true)) return E_FAIL;
  VekBaseUnknown_var content = GetContent();
  VekDocument* document = DocumentOf(content);
  if (!document) return E_FAIL;

  Children children;
  const DocumentKind kind = KindOf(*document);
  if (kind == DocumentKind::kPart) children = ListPartRequests(document);
  if (kind == DocumentKind::kModel) children = ListModelRequests(content, document);
  // Reached with an empty list for the other kind of document too, which answers through
  // GetLightResults and GetPublicHybridResults instead.
  if (children.empty()) return E_FAIL;

  *count = static_cast<int>(children.size());
  *requests = new VekDftGenRequestWithMatrix[children.size()];
  // Only the object is set. Neither a path nor a placement is given, as the children lie where the
  // representation does.
  for (std::size_t i = 0; i < children.size(); ++i) (*requests)[i].SetGenRequest(children[i]);
  return S_OK;
}

// ---- Results ----

// Older views drew the bodies of hidden representations too, and keep doing so.
bool VekRepInstGenRequestImpl::IsRefused(VekDftGenContext* context) {
  constexpr int kHiddenRepsGiveNothing = 6423011;
  int version = 0;
  // The context must not be null, which the callers have checked. A version that cannot be read
  // stays 0 and counts as old: a hidden representation is refused from 6423011 on, but still drawn
  // at 6423010.
  context->GetCurrentViewVersion(version);
  return version >= kHiddenRepsGiveNothing && !VekDftGenNavigationServices::IsShow(GetImpl(), context, true);
}

HRESULT VekRepInstGenRequestImpl::GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results,
                                                  int* count) {
  if (!context || !results || !count) return E_INVALIDARG;
  // Only an occurrence gives a light result; an instance fails here even if it is shown.
  if (IsRefused(context) || !VekIPLMNavRepOccurrence_var(GetImpl())) return E_FAIL;
  VekDocument* document = DocumentOf(GetContent());
  // Parts and models show themselves, as requests below this one.
  VekRep* rep = document && KindOf(*document) == DocumentKind::kOther ? RepOf(document) : nullptr;
  if (!rep) return E_FAIL;
  // The transformation from the context is owned here and freed on return.
  std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
  *results = new VekDftGenLightResult[1];
  (*results)->SetRep(rep);
  (*results)->SetTransfo(placement.get());
  *count = 1;
  return S_OK;
}

HRESULT VekRepInstGenRequestImpl::GetPublicHybridResults(const Context& context, const Info& info,
                                                         const Factory& factory,
                                                         VekListValVekIDftGenHybridResult_var& results) {
  if (!context || !info || !factory) return E_INVALIDARG;
  // IsRefused needs the internal context, so one of another make counts as a wrong argument.
  auto* inside = VekSysDynamicCast<VekDftGenContext>(context->GetImpl());
  if (!inside) return E_INVALIDARG;
  if (IsRefused(inside)) return E_FAIL;
  VekDocument* document = DocumentOf(GetContent());
  // Parts and models lead to exact bodies.
  if (!document || KindOf(*document) != DocumentKind::kOther) return E_FAIL;

  HRESULT answer = E_FAIL;
  // The answer stays a failure until one body has got through, so a representation without bodies
  // fails as well.
  for (const PlacedPolyBody& part : GetPolyBodiesFromRep(RepOf(document))) {
    VekIDftGenHybridResult_var result;
    // A result that cannot be created costs only its own body. With three bodies and one failure,
    // two results are appended and the answer is S_OK.
    if (FAILED(factory->CreateGenHybridResult(result))) continue;
    result->SetPolyhedralBody(part.body);
    result->SetRelativeTransformation(&part.placement);
    results.Append(result);
    answer = S_OK;
  }
  return answer;
}

// ---- Loading ----

HRESULT VekRepInstGenRequestImpl::GetPublicLoadDependencies_internal(const Context& context, const Info& info,
                                                                     const Factory& factory,
                                                                     Dependencies& dependencies) {
  if (!context || !info || !factory) return E_INVALIDARG;
  VekIPLMNavRepOccurrence_var occurrence = GetImpl();
  if (!occurrence) return E_FAIL;

  VekListValVekIPrdObject_var* received = nullptr;
  info->GetAbsolutePathOfInstances(&received);
  std::unique_ptr<VekListValVekIPrdObject_var> owned(received);
  // Without a path from the info the list starts empty, and the instance added below becomes its
  // only element.
  VekListValVekIPrdObject_var path = received ? *received : VekListValVekIPrdObject_var();
  // The path has to end with the representation instance. One that ends with P and the instance
  // stays as it is, P alone gets the instance appended, and P with this occurrence has the last
  // element replaced.
  if (!path.Size() || !VekIPLMNavRepInstance_var(path[path.Size()])) {
    VekIPLMNavRepInstance_var instance;
    // Without its instance the path would stop short of the representation, so no dependency is
    // made.
    if (FAILED(occurrence->GetRelatedRepInstance(instance.Receive())) || !instance) return E_FAIL;
    // The path may name this occurrence already: the instance then takes its place.
    if (path.Size() && path[path.Size()] == occurrence) path.RemovePosition(path.Size());
    path.Append(instance);
  }

  VekIDftGenLoadDependency_var dependency;
  // Nothing has been appended so far, so a failure leaves the list of the caller unchanged.
  if (FAILED(factory->CreateGenLoadDependency(dependency))) return E_FAIL;
  dependency->SetRepOccurrence(occurrence);
  dependency->SetAbsolutePathOfInstances(&path);
  dependency->SetLoadingMode(0);
  dependencies.Append(dependency);
  return S_OK;
}
