/*
 * Ties a view to the generative style it follows: reads whether there is one, gives its name,
 * applies another or detaches it. GetName can keep its answer, an absent style too, which is then
 * kept as a marker so that it isn't looked up again. Apply touches neither the kept name nor the
 * flag, so both are out of date until the next Refresh or Forget, while Remove refreshes by
 * itself.
 */
#include "view_feature/followed_style.h"

#include "platform/features/fields.h"
#include "platform/styles/style_services.h"
#include "view_spec/style_services.h"

// Kept for a view without style: no style is called so.
static constexpr char kNoStyle[] = "\x01";

void FollowedStyle::Refresh() {
  isFollowed_ = false;
  VekDftGVSToolbox::GetUseGVSSetting(viewFeature_.GetImpl(0), isFollowed_);
  Forget();
}

static VekIDftGVSProperties_var StyleOf(const VekIDftComponentWithGVS_var& feature) {
  return feature ? feature->GetGVS() : VekIDftGVSProperties_var();
}

HRESULT FollowedStyle::GetName(VekUnicodeString& name, bool keeps) {
  VekUnicodeString found = name_;
  if (found.IsEmpty()) {
    if (VekIDftGVSProperties_var style = StyleOf(&viewFeature_)) found = style->GetName();
    if (found.IsEmpty()) found = kNoStyle;
    if (keeps) name_ = found;
  }
  if (found == kNoStyle) return E_FAIL;
  name = found;
  return S_OK;
}

// The settings that the view already shows stop following the style.
static int KeepOwnWireframe(int word) {
  // One set bit of an own field is enough to end its following. With 0xE003 the bits 0x1 and 0x2
  // clear 0x2000 and 0x4000, which leaves 0x8003.
  constexpr struct {
    int own, follows;
  } kFields[] = {{0x1, 0x2000}, {0x2, 0x4000}, {0x4, 0x8000}, {0xFF0, 0x10000}};
  for (const auto& field : kFields)
    if (word & field.own) word &= ~field.follows;
  return word;
}

HRESULT FollowedStyle::Apply(const VekUnicodeString& name) {
  VekUnicodeString style = VekDftGVSToolbox::ConvertStandardToGVSNaming(name);
  if (style.IsEmpty()) style = "DefaultGenerativeStyle";
  if (FAILED(VekDftGVSModelerServices::ApplyGVSToView(style, VekIDftGenView_var(&viewFeature_))))
    return E_FAIL;
  const VekFields view(viewFeature_.GetFather());
  if (view.Has("WFMode")) view.SetInteger("WFMode", KeepOwnWireframe(view.GetInteger("WFMode")));
  return S_OK;
}

void FollowedStyle::Remove() {
  if (VekIDftGVSProperties_var style = StyleOf(&viewFeature_)) style->DetachFrom(viewFeature_.GetImpl(0));
  VekFields(&viewFeature_).Unset("GPSName");
  Refresh();
}
