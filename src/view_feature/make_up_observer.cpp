// How fine the picture of a view is depends on its scale, and also that behind its lines: it is drawn anew
// for another one. So are the lines of raster views, whose zig-zags are kept as they look.
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"

class VekDrwHlrViewVMUObserver : public VekIDftVMUObserver {
  VEK_COMPONENT(VekDrwHlrViewVMUObserver)
 public:
  void OnFrameModified(const void*, const void*, const void*) override {
    constexpr int kNoStamp = -1;
    const VekIHlrView_var view = GetImpl(0);
    const VekIGenerSpec_var parameters = VekISpecObject_var(view)->GetFather();
    VekIDftGenViewLinks_var links;
    if (parameters && DependsOnScale(*parameters) && SUCCEEDED(view->GetViewLinks(links.Receive())) && links)
      links->ValuateDocStamp(kNoStamp);
  }
  void OnModified(const void*, const void*, const void*) override {}
  void OnDeleted(const void*, const void*, const void*) override {}

 private:
  static bool DependsOnScale(VekIGenerSpec& parameters) {
    int mode = VekDrwExactMode;
    bool isShaded = false;
    parameters.GetGenerationMode(&mode);
    parameters.GetShadedBackgroundForExact(&isShaded);
    return mode == VekDrwRasterMode || mode == VekDrwApproximateMode || isShaded;
  }
};
VEK_EXTENSION(VekDrwHlrViewVMUObserver, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekDrwHlrViewVMUObserver, VekIDftVMUObserver)
