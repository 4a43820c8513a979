// Small services where a view's 3D data are read: scenes, style values without a view, generation buffers.
#pragma once

#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/updates.h"
#include "platform/products/filters.h"
#include "platform/products/structure.h"
#include "platform/styles/style_services.h"

class VekDftGenSceneServices {
 public:
  // The product that carries the scene.
  static HRESULT GetSceneRoot(VekIPLMState* scene, VekIPrdObject_var& root);
};

// Style values for whoever has no view to ask. Bind it with DefineAccess before reading.
class VekDftGenTmpParamAccess : public VekDftGenGVSAccessAdpt {
  VEK_COMPONENT(VekDftGenTmpParamAccess, VekDftGenGVSAccessAdpt)
 public:
  HRESULT GetPathToObject(VekUnicodeString* path) override;
};

// Opens generation buffers to other layers.
class VekDrwGenBufferExt : public VekIDrwGenBuffer {
  VEK_COMPONENT(VekDrwGenBufferExt)
 public:
  HRESULT DumpBuffer(int mode) override;
  HRESULT EmptyBuffer() override;
  int GetBufferType() override;

 private:
  VekDrwGenBuffer* Buffer();
};
