// From the links of a view to names, contexts and documents.
#pragma once

#include "platform/drafting/links.h"
#include "platform/runtime/documents.h"

class VekDftGenViewLinksToolBox {
 public:
  // The document that the link's representation points to, without reference; null when there is none. A
  // `load` other than 0 may change the representation's loading mode to find it.
  static VekDocument* GetPointedDocInCaseOfProduct(VekIDftLinkableObject* link, unsigned char load,
                                                   unsigned char* inner = nullptr);
};
