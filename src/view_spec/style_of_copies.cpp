// A copied view keeps its style, which its new drawing may not have yet.
#include <memory>

#include "interfaces/view_feature.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/styles/standards.h"
#include "platform/styles/style_services.h"
#include "view_spec/style_services.h"

namespace {

// What a view shows of its style. Its drawing may be closed before the style is wanted.
struct StyleOfView {
  VekUnicodeString name;  // empty for a view without a style of its own
  std::shared_ptr<const VekStyleSheet> sheet;
  VekBaseUnknown_WR manager;  // of its drawing
  int stamp = 0;
  bool hasOverload = false;

  static StyleOfView Read(VekBaseUnknown* view);
};

StyleOfView StyleOfView::Read(VekBaseUnknown* view) {
  const VekIDftComponentWithGVS_var styled = view;
  const VekIDftGVSProperties_var style =
      styled && styled->IsGVSModifiable() ? styled->GetGVS() : VekIDftGVSProperties_var();
  StyleOfView read;
  if (style) read.name = VekDftGVSToolbox::ConvertStandardToGVSNaming(style->GetName());
  const VekIStandardManager_var manager = VekGetStandardManager(view);
  if (read.name.IsEmpty() || !manager) return {};
  read.sheet = VekFindStandard(manager, kViewStyles, read.name);
  read.manager = VekBaseUnknown_WR(manager);
  read.stamp = styled->GetGVSTimeStamp();
  const VekIDftGVSOverloadOwner_var owner = styled->GetGVSOverloadOwner();
  read.hasOverload = owner && owner->GetGVSOverload();
  return read;
}

bool IsOnClipboard(VekBaseUnknown* view) {
  const VekISpecObject_var feature = view;
  return feature && VekSpecIsClipSource(feature->GetFeatContainer());
}

}  // namespace

// On the clipboard the copy remembers the style of its source.
class VekDftGenHlrViewGVSCCPExt : public VekIDftGenHlrViewGVSCCP {
  VEK_COMPONENT(VekDftGenHlrViewGVSCCPExt)
 public:
  HRESULT KeepGVSOf(VekBaseUnknown* sourceView) override;
  HRESULT ApplyGVSTo(VekBaseUnknown* view) override;
  HRESULT SynchronizeGVSWith(VekIDftGenHlrViewGVSCCP* other) override;

 private:
  StyleOfView kept_;
};
VEK_EXTENSION(VekDftGenHlrViewGVSCCPExt, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekDftGenHlrViewGVSCCPExt, VekIDftGenHlrViewGVSCCP)

HRESULT VekDftGenHlrViewGVSCCPExt::KeepGVSOf(VekBaseUnknown* sourceView) {
  if (!sourceView) return E_INVALIDARG;
  if (!IsOnClipboard(GetImpl(0)) || IsOnClipboard(sourceView)) return E_FAIL;
  kept_ = StyleOfView::Read(sourceView);
  return S_OK;
}

HRESULT VekDftGenHlrViewGVSCCPExt::ApplyGVSTo(VekBaseUnknown* view) {
  if (!view) return E_INVALIDARG;
  if (IsOnClipboard(view)) return E_FAIL;
  const StyleOfView style = IsOnClipboard(GetImpl(0)) ? kept_ : StyleOfView::Read(GetImpl(0));
  const VekIStandardManager_var drawing = VekGetStandardManager(view);
  if (style.name.IsEmpty() || !drawing) return S_OK;
  bool wasThere = false;
  if (!drawing->IsEqual(style.manager.Get())) {
    const HRESULT rc = style.sheet ? VekAddStandard(drawing, kViewStyles, style.name, *style.sheet) : E_FAIL;
    if (FAILED(rc)) return E_FAIL;
    wasThere = rc == S_FALSE;
  }
  if (FAILED(VekDftGVSModelerServices::ApplyGVSToView(style.name, VekIDftGenView_var(view)))) return E_FAIL;
  // Another stamp makes the view look again: a style of the same name may say something else here.
  const VekFields fields(view);
  if (fields.Has("GVS_ts")) fields.SetInteger("GVS_ts", style.stamp + (wasThere || style.hasOverload));
  return S_OK;
}

HRESULT VekDftGenHlrViewGVSCCPExt::SynchronizeGVSWith(VekIDftGenHlrViewGVSCCP* other) {
  if (!other) return E_INVALIDARG;
  return IsOnClipboard(GetImpl(0)) ? KeepGVSOf(other) : other->ApplyGVSTo(GetImpl(0));
}
