/*
 * Binds a computer to one view and gathers how that view's lines are to look. Init has to succeed
 * first, as reading uses the request, feature and parameters that it stores. ReadDressup then
 * takes one of two sources, the view's style or the user's settings, and both fill the same
 * dressup_, on top of the defaults that it starts with. Rules that depend on the request, such as
 * its version, a shaded background or a section's depth, are applied on top of what the source
 * says.
 */
#include "computation/view_computer.h"

#include <optional>

#include "interfaces/generated_view.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"

VEK_EXTENSION(VekDrwComputer, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwLineComputer, VekStandalone, VekNull)

HRESULT VekDrwComputer::Init(VekBaseUnknown* view, const ViewRequest& request) {
  // The members are replaced before anything is checked, so after E_FAIL the former binding is
  // gone as well.
  view_ = view;
  request_ = request;
  feature_ = FindViewFeature(view_);
  factory_ = feature_;
  // The view is asked through its own pointer and so needs a guard here; the rest is checked
  // together below.
  parameters_ = view_ ? view_->GetGenerSpec() : VekIGenerSpec_var();
  return view_ && feature_ && factory_ && parameters_ ? S_OK : E_FAIL;
}

bool VekDrwComputer::MayRasterFollowStyle() const {
  // The first version that follows styles: 5016001 answers false, 5016002 true.
  constexpr int kFollowsStyles = 5016002;
  return request_.version >= kFollowsStyles;
}

HRESULT VekDrwComputer::ReadDressup(bool mayFollowStyle) {
  // Reset first, or the answer for a view bound earlier would stay when this one may not follow a
  // style.
  dressup_.usesStyle = false;
  if (mayFollowStyle) VekDftGVSToolbox::GetUseGVSSetting(view_, dressup_.usesStyle);
  // Reading comes before the rule on depth: a style may set section.visible to true, and the rule
  // has to overrule that.
  const HRESULT rc = dressup_.usesStyle ? ReadDressupFromStyle() : ReadDressupFromSettings();
  // A section limited in depth shows no boundary where it cuts.
  if (request_.section && request_.section->depth) dressup_.section.visible = false;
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
  // The three properties fall back one by one: where a style gives 3DClipping a color but no
  // thickness, the color comes from there and the thickness from the group in `otherwise`.
  void ReadLine(const char* group, LineDressup& line, const char* otherwise = nullptr) const {
    // Generic, as a color is an array of three and the others are single numbers.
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
    // Silence is kept apart from "No", as some rules below ask whether the style mentions a key at
    // all.
    if (!Read(key, text)) return std::nullopt;
    return text == "Yes";
  }

 private:
  // Borrowed: the handle in ReadDressupFromStyle has to outlive the reader.
  VekIDftGenParamAccess* access_;
};

}  // namespace

HRESULT VekDrwComputer::ReadDressupFromStyle() {
  VekIDftGenParamAccess_var access = feature_;
  if (!access) return E_FAIL;
  // The access serves the feature's view from here on, so this goes before the first read.
  access->SetViewForGVSAccess(VekIDftGenView_var(feature_));
  const StyleReader style(access);

  style.ReadLine("ViewDressup.Operators.Section", dressup_.section);
  style.ReadLine("ViewDressup.Operators.Section.SkinSection", dressup_.skinSection);
  style.ReadLine("ViewDressup.Operators.Section.SolidSection", dressup_.solidSection);
  style.ReadLine("ViewDressup.Operators.Detail", dressup_.detail);
  style.ReadLine("ViewDressup.Operators.Breakout", dressup_.breakout);
  style.ReadLine("ViewDressup.Operators.3DClipping", dressup_.clipping3D, "ViewDressup.Operators.Breakout");
  style.ReadLine("ViewDressup.GeneratedGeometry.VividEdges", dressup_.vivid);
  style.ReadLine("ViewDressup.GeneratedGeometry.HiddenEdges", dressup_.hidden);

  const auto colors = style.Says("Generate.Using3DColors");
  dressup_.uses3DColors = colors.value_or(false);
  const auto solidColor =
      dressup_.uses3DColors ? std::nullopt : style.Says("ViewDressup.3DInheritance.Solid.Color");
  // Over a shaded background it is enough that the style mentions one of the two keys: "No" for
  // Using3DColors gives true there, but false without the background. A style silent on both gives
  // false either way.
  dressup_.inheritsSolidColor = dressup_.uses3DColors || solidColor.value_or(false) ||
                                (request_.hasShadedBackground && (colors || solidColor));
  dressup_.inheritsSolidThickness = style.Says("ViewDressup.3DInheritance.Solid.Thickness").value_or(false);
  dressup_.inheritsSolidLineType = style.Says("ViewDressup.3DInheritance.Solid.Linetype").value_or(false);
  dressup_.inheritsWireColor = style.Says("ViewDressup.3DInheritance.Wireframe.Color").value_or(false);
  dressup_.inheritsWireThickness =
      style.Says("ViewDressup.3DInheritance.Wireframe.Thickness").value_or(false);
  dressup_.inheritsWireLineType = style.Says("ViewDressup.3DInheritance.Wireframe.Linetype").value_or(false);

  VekUnicodeString partialEdges;
  if (!request_.hasShadedBackground &&
      style.Read("ViewDressup.Operators.Section.PartialSectionEdge", partialEdges) &&
      (partialEdges == "Wavy" || partialEdges == "HandDrawn")) {
    dressup_.drawsPartialSectionEdgesWavy = true;
    style.ReadLine("ViewDressup.GeneratedGeometry.WavyEdges", dressup_.wavy);
  }

  if (const auto visible = style.Says("ViewDressup.Operators.Section.Visible"))
    dressup_.section.visible = *visible;
  if (const auto visible = style.Says("ViewDressup.Operators.Detail.Visible"))
    dressup_.detail.visible = *visible;
  // Older views keep the boundaries that they have shown so far.
  constexpr int kBoundariesCanBeHidden = 5017000;
  // With version 5016500 a "No" is passed over and a "Yes" still counts; from 5017000 on both do.
  for (auto [line, key] : {std::pair(&dressup_.breakout, "ViewDressup.Operators.Breakout.Visible"),
                           std::pair(&dressup_.clipping3D, "ViewDressup.Operators.3DClipping.Visible")})
    if (const auto visible = style.Says(key);
        visible && (*visible || request_.version >= kBoundariesCanBeHidden))
      line->visible = *visible;
  // Keys that the style lacks are no failure.
  return S_OK;
}

HRESULT VekDrwComputer::ReadDressupFromSettings() {
  VekSysSettingRepository* settings = VekSysSettingRepository::GetRepository("DraftingOptions");
  if (!settings) return E_FAIL;
  settings->ReadAttr("SectionLinetype", &dressup_.section.lineType);
  settings->ReadAttr("SkinLinetype", &dressup_.skinSection.lineType);
  settings->ReadAttr("DetailLinetype", &dressup_.detail.lineType);
  settings->ReadAttr("BreakoutLinetype", &dressup_.breakout.lineType);
  settings->ReadAttr("DrwSectionThickness", &dressup_.section.thickness);
  settings->ReadAttr("DrwSkinThickness", &dressup_.skinSection.thickness);
  settings->ReadAttr("DrwDetailThickness", &dressup_.detail.thickness);
  settings->ReadAttr("DrwBreakoutThickness", &dressup_.breakout.thickness);
  // The settings are asked for no values of 3D clipping, so it copies the breakout's, which must
  // have been read by now.
  dressup_.clipping3D.lineType = dressup_.breakout.lineType;
  dressup_.clipping3D.thickness = dressup_.breakout.thickness;

  int colors = 0;
  if (parameters_) parameters_->Get3DColorInheritance(&colors);
  dressup_.uses3DColors = colors != 0;
  // Here a shaded background suffices by itself, while a style must also mention a color key.
  dressup_.inheritsSolidColor = dressup_.uses3DColors || request_.hasShadedBackground;
  return S_OK;
}
