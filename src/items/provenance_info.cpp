// A feature that says which feature of the model some generated items come from.
#include "platform/drafting/generated_items.h"
#include "platform/features/fields.h"
#include "platform/runtime/errors.h"

class VekDftGenProvenanceInfoImpl : public VekIDftGenProvenanceInfoInternal {
  VEK_COMPONENT(VekDftGenProvenanceInfoImpl)
 public:
  HRESULT GetProvenanceObject(VekISpecObject_var& object) override {
    if (!object_) object_ = VekFields(GetImpl(0)).GetFeature("ProvenanceObject");
    if (!VekAssert(object_)) return E_UNEXPECTED;
    object = object_;
    return S_OK;
  }

 private:
  VekISpecObject_var object_;
};
VEK_EXTENSION(VekDftGenProvenanceInfoImpl, VekDataExtension, "DftGenProvenanceInfo")
VEK_ANSWERS(VekDftGenProvenanceInfoImpl, VekIDftGenProvenanceInfoInternal)
