#include "platform/runtime/paths.h"

VEK_EXTENSION(VekPathElement, VekStandalone)

HRESULT VekPathElement::FindElement(const IID& iid, void** out) const {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  for (auto object = objects_.rbegin(); object != objects_.rend(); ++object)
    if (SUCCEEDED((*object)->QueryInterface(iid, out))) return S_OK;
  return E_NOINTERFACE;
}
