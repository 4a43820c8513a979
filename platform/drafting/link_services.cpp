#include "platform/drafting/link_services.h"

// Refused until links can be built from products and representations.
HRESULT VekDfsLinksToolbox::SetExternalObject(VekBaseUnknown*, VekISpecAttrAccess*, VekISpecAttrKey*, int,
                                              VekBaseUnknown*) {
  return E_NOTIMPL;
}
HRESULT VekDfsLinksToolbox::GetExternalObject(VekISpecAttrAccess*, VekISpecAttrKey*, int, int, int, int*,
                                              VekIDftLinkableObject**) {
  return E_NOTIMPL;
}
