#include "links/view_links_toolbox.h"

#include "links/navigation_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/products/occurrences.h"

VekDocument* VekDftGenViewLinksToolBox::GetPointedDocInCaseOfProduct(VekIDftLinkableObject* link,
                                                                     unsigned char, unsigned char*) {
  if (!link) return nullptr;
  VekBaseUnknown_var data;
  VekDftRepManagementToolbox::GetRepresentationReferenceData2(link->GetRepOccurrence(), data.Receive());
  VekILinkableObject_var linkable = data;
  return linkable ? linkable->GetDocument() : nullptr;
}

bool VekDftGenViewLinksToolBox::IsAMonoRepInstanceContext(VekIDftLinkableObject* link) {
  constexpr auto kAllRepresentations = vekDftGenRepPolicy(2);
  VekIPrdObject_var product = link ? link->GetLinkedObject(0) : VekBaseUnknown_var(), context;
  if (!product || FAILED(product->GetFatherProduct(VekIPrdObject::ClassId(), context.ReceiveAny())) ||
      !context)
    return false;
  VekIPLMProducts_var children = context;
  if (!children) return false;
  VekListValVekBaseUnknown_var products, representations;
  children->ListChildren(VekIProduct::ClassId(), products);
  if (products.Size()) return false;
  VekDftGenNavigationServices::GetFavoriteRepInstancesFromProduct(context, representations,
                                                                  kAllRepresentations);
  return representations.Size() == 1;
}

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
