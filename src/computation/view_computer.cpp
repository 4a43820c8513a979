#include "computation/view_computer.h"

#include <optional>

#include "interfaces/generated_view.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"

VEK_EXTENSION(VekDrwComputer, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwLineComputer, VekStandalone, VekNull)

HRESULT VekDrwComputer::Init(VekBaseUnknown* view, const ViewRequest& request) {
  view_ = view;
  request_ = request;
  feature_ = FindViewFeature(view_);
  factory_ = feature_;
  parameters_ = view_ ? view_->GetGenerSpec() : VekIGenerSpec_var();
  return view_ && feature_ && factory_ && parameters_ ? S_OK : E_FAIL;
}

HRESULT VekDrwComputer::ReadDressup() {
  usesStyle_ = false;
  VekDftGVSToolbox::GetUseGVSSetting(view_, usesStyle_);
  const HRESULT rc = usesStyle_ ? ReadDressupFromStyle() : ReadDressupFromSettings();
  // A section limited in depth shows no boundary where it cuts.
  if (request_.section && request_.section->depth) section_.visible = false;
  return rc;
}

namespace {

// The values of one view's style.
class StyleReader {
 public:
  explicit StyleReader(VekIDftGenParamAccess* access) : access_(access) {}

  template <class Value>
  bool Read(const VekUnicodeString& key, Value& value) const {
    return SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(access_, key, value));
  }
  void ReadLine(const char* group, LineDressup& line, const char* otherwise = nullptr) const {
    auto read = [&](const char* name, auto& value) {
      if (!Read(VekUnicodeString(group) + name, value) && otherwise)
        Read(VekUnicodeString(otherwise) + name, value);
    };
    read(".Linetype", line.lineType);
    read(".Thickness", line.thickness);
    read(".Color", line.color);
  }
  // Whether it says "Yes"; empty when it says nothing.
  std::optional<bool> Says(const char* key) const {
    VekUnicodeString text;
    if (!Read(key, text)) return std::nullopt;
    return text == "Yes";
  }

 private:
  VekIDftGenParamAccess* access_;
};

}  // namespace

HRESULT VekDrwComputer::ReadDressupFromStyle() {
  VekIDftGenParamAccess_var access = feature_;
  if (!access) return E_FAIL;
  access->SetViewForGVSAccess(VekIDftGenView_var(feature_));
  const StyleReader style(access);

  style.ReadLine("ViewDressup.Operators.Section", section_);
  style.ReadLine("ViewDressup.Operators.Section.SkinSection", skinSection_);
  style.ReadLine("ViewDressup.Operators.Section.SolidSection", solidSection_);
  style.ReadLine("ViewDressup.Operators.Detail", detail_);
  style.ReadLine("ViewDressup.Operators.Breakout", breakout_);
  style.ReadLine("ViewDressup.Operators.3DClipping", clipping3D_, "ViewDressup.Operators.Breakout");
  style.ReadLine("ViewDressup.GeneratedGeometry.VividEdges", vivid_);
  style.ReadLine("ViewDressup.GeneratedGeometry.HiddenEdges", hidden_);

  const auto colors = style.Says("Generate.Using3DColors");
  uses3DColors_ = colors.value_or(false);
  const auto solidColor = uses3DColors_ ? std::nullopt : style.Says("ViewDressup.3DInheritance.Solid.Color");
  inheritsSolidColor_ =
      uses3DColors_ || solidColor.value_or(false) || (request_.hasShadedBackground && (colors || solidColor));
  inheritsSolidThickness_ = style.Says("ViewDressup.3DInheritance.Solid.Thickness").value_or(false);
  inheritsSolidLineType_ = style.Says("ViewDressup.3DInheritance.Solid.Linetype").value_or(false);
  inheritsWireColor_ = style.Says("ViewDressup.3DInheritance.Wireframe.Color").value_or(false);
  inheritsWireThickness_ = style.Says("ViewDressup.3DInheritance.Wireframe.Thickness").value_or(false);
  inheritsWireLineType_ = style.Says("ViewDressup.3DInheritance.Wireframe.Linetype").value_or(false);

  VekUnicodeString partialEdges;
  if (!request_.hasShadedBackground &&
      style.Read("ViewDressup.Operators.Section.PartialSectionEdge", partialEdges) &&
      (partialEdges == "Wavy" || partialEdges == "HandDrawn")) {
    drawsPartialSectionEdgesWavy_ = true;
    style.ReadLine("ViewDressup.GeneratedGeometry.WavyEdges", wavy_);
  }

  if (const auto visible = style.Says("ViewDressup.Operators.Section.Visible")) section_.visible = *visible;
  if (const auto visible = style.Says("ViewDressup.Operators.Detail.Visible")) detail_.visible = *visible;
  // Older views keep the boundaries that they have shown so far.
  constexpr int kBoundariesCanBeHidden = 5017000;
  for (auto [line, key] : {std::pair(&breakout_, "ViewDressup.Operators.Breakout.Visible"),
                           std::pair(&clipping3D_, "ViewDressup.Operators.3DClipping.Visible")})
    if (const auto visible = style.Says(key);
        visible && (*visible || request_.version >= kBoundariesCanBeHidden))
      line->visible = *visible;
  return S_OK;
}

HRESULT VekDrwComputer::ReadDressupFromSettings() {
  VekSysSettingRepository* settings = VekSysSettingRepository::GetRepository("DraftingOptions");
  if (!settings) return E_FAIL;
  settings->ReadAttr("SectionLinetype", &section_.lineType);
  settings->ReadAttr("SkinLinetype", &skinSection_.lineType);
  settings->ReadAttr("DetailLinetype", &detail_.lineType);
  settings->ReadAttr("BreakoutLinetype", &breakout_.lineType);
  settings->ReadAttr("DrwSectionThickness", &section_.thickness);
  settings->ReadAttr("DrwSkinThickness", &skinSection_.thickness);
  settings->ReadAttr("DrwDetailThickness", &detail_.thickness);
  settings->ReadAttr("DrwBreakoutThickness", &breakout_.thickness);
  clipping3D_.lineType = breakout_.lineType;
  clipping3D_.thickness = breakout_.thickness;

  int colors = 0;
  if (parameters_) parameters_->Get3DColorInheritance(&colors);
  uses3DColors_ = colors != 0;
  inheritsSolidColor_ = uses3DColors_ || request_.hasShadedBackground;
  return S_OK;
}
