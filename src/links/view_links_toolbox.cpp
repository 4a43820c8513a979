#include "links/view_links_toolbox.h"

#include "platform/drafting/link_services.h"
#include "platform/products/occurrences.h"

VekDocument* VekDftGenViewLinksToolBox::GetPointedDocInCaseOfProduct(VekIDftLinkableObject* link, unsigned char,
                                                                     unsigned char*) {
  if (!link) return nullptr;
  VekBaseUnknown_var data;
  VekDftRepManagementToolbox::GetRepresentationReferenceData2(link->GetRepOccurrence(), data.Receive());
  VekILinkableObject_var linkable = data;
  return linkable ? linkable->GetDocument() : nullptr;
}
