// From the links of a view to names, contexts and documents.
#pragma once

#include "platform/drafting/links.h"
#include "platform/runtime/documents.h"

VEK_HANDLES(VekIDftGenView);

class VekDftGenViewLinksToolBox {
 public:
  // The document that the link's representation points to, without reference; null when there is none. A
  // `load` other than 0 may change the representation's loading mode to find it.
  static VekDocument* GetPointedDocInCaseOfProduct(VekIDftLinkableObject* link, unsigned char load,
                                                   unsigned char* inner = nullptr);
  // The view shows one product that is a part with a single representation.
  static bool IsAMonoRepInstanceContext(VekIDftLinkableObject* link);
  // The view shows exactly one object, and that answers the interface; `object` may be null.
  static bool IsAViewOf(VekIDftGenView* view, const IID& iid, void** object = nullptr);
};
