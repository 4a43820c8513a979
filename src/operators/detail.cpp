// Bounds a detail view, or clips the view that has it.
#include "operators/profile_sketch.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"

class VekDetail : public VekIDetail {
  VEK_COMPONENT(VekDetail)
 public:
  void SetSketch(const VekISketch_var& sketch) override { AdoptProfile(GetImpl(0), sketch); }
  VekISketch_var GetSketch() override { return Fields().GetFeature("Sketch"); }
  VekIView_var GetCalloutView() override { return Fields().GetFeature("CalloutViewDef"); }
  void SetCalloutView(const VekIView_var& view) override {
    if (Fields().Has("CalloutViewDef")) Fields().SetLink("CalloutViewDef", view);
  }
  VekMathDirection GetNormal() override { return GetPlane(GetSketch()).GetNormal(); }
  HRESULT SetClipping() override {
    Fields().SetInteger("Clipping", 1);
    return S_OK;
  }
  HRESULT UnsetClipping() override {
    if (Fields().Has("Clipping")) Fields().SetInteger("Clipping", 0);
    return S_OK;
  }
  HRESULT IsClipping() override { return Fields().GetInteger("Clipping") ? S_OK : S_FALSE; }
  int IsQuickDetail() override { return GetImpl(0)->IsAKindOf("QuickDetail"); }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
};
VEK_EXTENSION(VekDetail, VekCodeExtension, "Detail")
VEK_ANSWERS(VekDetail, VekIDetail)

class VekQuickDetail : public VekDetail {
  VEK_COMPONENT(VekQuickDetail, VekDetail)
};
VEK_EXTENSION(VekQuickDetail, VekCodeExtension, "QuickDetail")
VEK_ANSWERS(VekQuickDetail, VekIDetail)
