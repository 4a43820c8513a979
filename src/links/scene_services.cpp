/*
 * Finds the product behind a scene, names a fixed parameter path, and passes calls on generation
 * buffers to the object that is extended.
 */
#include "links/scene_services.h"

#include "platform/features/feature.h"

VEK_EXTENSION(VekDftGenTmpParamAccess, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenTmpParamAccess, VekIDftGenParamAccess)
VEK_EXTENSION(VekDrwGenBufferExt, VekDirectExtension, "VekDrwGenBuffer")
VEK_ANSWERS(VekDrwGenBufferExt, VekIDrwGenBuffer)

HRESULT VekDftGenSceneServices::GetSceneRoot(VekIPLMState* scene, VekIPrdObject_var& root) {
  // Cleared first, so that each failure leaves a null root.
  root = nullptr;
  if (!scene) return E_INVALIDARG;
  VekISpecObject_var feature = scene;
  VekISpecObject_var owner = feature ? feature->GetFather() : VekISpecObject_var();
  // Goes from the scene to its father and from there to the supported product; a missing step
  // leaves product null and ends in E_FAIL.
  VekIDMUPersistencySupport_var support =
      owner ? VekDMUPersistencyServices::GetPersistencySupport(owner) : nullptr;
  VekBaseUnknown_var product;
  if (support) support->GetSupportedObject(product.Receive());
  root = product;
  return root ? S_OK : E_FAIL;
}

HRESULT VekDftGenTmpParamAccess::GetPathToObject(VekUnicodeString* path) {
  if (!path) return E_INVALIDARG;
  *path = "Drafting";
  return S_OK;
}

// ---- Generation buffers ----

VekDrwGenBuffer* VekDrwGenBufferExt::Buffer() {
  // Null when the extended object is of another class, which is why each caller tests it.
  return dynamic_cast<VekDrwGenBuffer*>(GetImpl(0));
}
HRESULT VekDrwGenBufferExt::DumpBuffer(int mode) {
  return Buffer() ? Buffer()->DumpBuffer(mode) : E_FAIL;
}
HRESULT VekDrwGenBufferExt::EmptyBuffer() {
  return Buffer() ? Buffer()->EmptyBuffer() : E_FAIL;
}
int VekDrwGenBufferExt::GetBufferType() {
  constexpr int kNone = 2;
  return Buffer() ? Buffer()->GetBufferType() : kNone;
}
