// A copied view keeps its style, which its new drawing may not have yet.
#include <optional>

#include "interfaces/view_feature.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/styles/standards.h"
#include "platform/styles/style_services.h"
#include "view_spec/style_services.h"

namespace {

// What a view shows of its style.
struct StyleOfView {
  VekUnicodeString name;  // empty for a view without a style of its own
  VekIStandardManager_var manager;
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
  if (!read.name.IsEmpty()) read.manager = VekGetStandardManager(view);
  if (!read.manager) return read;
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

// On the clipboard the copy remembers the style of its source, whose drawing may be closed before the paste.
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

// Whether the drawing had a style of that name before; nothing when it cannot be brought in.
static std::optional<bool> BringStyle(const VekUnicodeString& name, VekIStandardManager* drawing,
                                      VekIStandardManager* source) {
  if (drawing->IsEqual(source)) return false;
  const VekUnicodeString key = VekUnicodeString(kViewStyles) + ":" + name;
  VekListValVekUnicodeString known;
  drawing->ListStandards(known);
  if (known.Locate(key)) return true;
  return SUCCEEDED(drawing->ImportStandard(key, source)) ? std::optional(false) : std::nullopt;
}

HRESULT VekDftGenHlrViewGVSCCPExt::ApplyGVSTo(VekBaseUnknown* view) {
  if (!view) return E_INVALIDARG;
  if (IsOnClipboard(view)) return E_FAIL;
  const StyleOfView style = IsOnClipboard(GetImpl(0)) ? kept_ : StyleOfView::Read(GetImpl(0));
  const VekIStandardManager_var drawing = VekGetStandardManager(view);
  if (style.name.IsEmpty() || !drawing || !style.manager) return S_OK;
  const std::optional<bool> wasThere = BringStyle(style.name, drawing, style.manager);
  if (!wasThere || FAILED(VekDftGVSModelerServices::ApplyGVSToView(style.name, VekIDftGenView_var(view))))
    return E_FAIL;
  // Another stamp makes the view look again: a style of the same name may say something else here.
  const VekFields fields(view);
  if (fields.Has("GVS_ts")) fields.SetInteger("GVS_ts", style.stamp + (*wasThere || style.hasOverload));
  return S_OK;
}

HRESULT VekDftGenHlrViewGVSCCPExt::SynchronizeGVSWith(VekIDftGenHlrViewGVSCCP* other) {
  if (!other) return E_INVALIDARG;
  return IsOnClipboard(GetImpl(0)) ? KeepGVSOf(other) : other->ApplyGVSTo(GetImpl(0));
}
