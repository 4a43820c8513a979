// Generation parameters: what is extracted, and how it is computed.
#include "view_feature/gener_spec.h"

#include <cstring>

#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/scripting.h"
#include "platform/styles/style_services.h"
#include "startup/drafting_settings.h"
#include "startup/switches.h"
#include "view_feature/gen_version.h"
#include "view_feature/gener_spec_style.h"

VEK_EXTENSION(VekGenerSpec, VekCodeExtension, "View")
VEK_ANSWERS(VekGenerSpec, VekIGenerSpec)

static void Tell(bool* isSet, bool value) {
  // Null is allowed: callers that don't need to know where a value comes from leave it out.
  if (isSet) *isSet = value;
}

// A view whose generation feature is absent or doesn't tell counts as `otherwise`. The default 0
// lies below each version threshold used here, so such a view is treated as old.
int VekGenerSpec::GenVersion(int otherwise) {
  return GenVersionOf(GenerationFeature(), otherwise);
}

// ---- Style ----

bool VekGenerSpec::FollowsStyle() {
  // A lookup that fails counts as not following.
  bool follows = false;
  return SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(GetImpl(0), follows)) && follows;
}
bool VekGenerSpec::FallsBackToStyle() {
  constexpr int kNewerViews = 6425002;
  return GenVersion() >= kNewerViews && FollowsStyle();
}

// Drops the access when the style can't be opened. Text then answers an empty string and Integer
// the caller's default, so a reader needs a test of its own only where an absent style must differ
// from an empty value.
VekGenerSpec::Style::Style(const VekISpecObject_var& generation) : access_(generation) {
  if (access_ && FAILED(access_->SetViewForGVSAccess(generation))) access_ = nullptr;
}
VekUnicodeString VekGenerSpec::Style::Text(const char* name) const {
  VekUnicodeString value;
  if (access_) VekDftGVSToolbox::GetGVSAttribute(access_, name, value);
  return value;
}
int VekGenerSpec::Style::Integer(const char* name, int otherwise) const {
  int value = otherwise;
  if (access_) VekDftGVSToolbox::GetGVSAttribute(access_, name, value);
  return value;
}
bool VekGenerSpec::Style::Color(const char* name, int (&color)[3]) const {
  return access_ && SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(access_, name, color));
}

// ---- Fillets, hidden lines, dress-up ----

HRESULT VekGenerSpec::GetFilletRepresentation(int* representation, bool* isSet) {
  // The place in the array is the number that is stored, so the order is fixed: "Symbolic" gives
  // 2.
  constexpr const char* kNames[] = {"None", "Boundaries", "Symbolic", "OriginalEdges",
                                    "ProjectedOriginalEdges"};
  if (!representation) return E_INVALIDARG;
  VekFields view = OfView();
  bool set = view.IsSet("FilletRep");
  Tell(isSet, set);
  if (!view.Has("FilletRep")) return E_FAIL;
  // A view without style takes this way too, and gets 1 when nothing is set.
  if (set || !FollowsStyle()) {
    *representation = view.GetInteger("FilletRep", 1);
    return S_OK;
  }
  Style style(GenerationFeature());
  if (!style) return E_FAIL;
  VekUnicodeString text = style.Text("Generate.Fillets");
  if (text.IsEmpty()) *representation = 1;
  for (int i = 0; i < 5; ++i)
    if (text == kNames[i]) *representation = i;
  return S_OK;
}
HRESULT VekGenerSpec::SetFilletRepresentation(int representation) {
  return OfView().SetInteger("FilletRep", representation);
}

int VekGenerSpec::GetHiddenLinesMode(bool* isSet) {
  bool set = OfView().IsSet("HiddenLinesMode"), follows = FollowsStyle();
  // Without a style there is nothing to override, so an own value is then not reported as set.
  Tell(isSet, follows && set);
  if (set || !follows) return OfView().GetInteger("HiddenLinesMode");
  Style style(GenerationFeature());
  // Anything but "Yes" gives 0, also the empty text of a style that couldn't be opened. Auto-hide
  // matters only once hidden lines are on: with it the mode is 3, without it 1.
  if (style.Text("Generate.HiddenLines") != "Yes") return 0;
  return style.Text("Generate.AutoHide") == "Yes" ? 3 : 1;
}
void VekGenerSpec::SetHiddenLinesMode(int mode) {
  OfView().SetInteger("HiddenLinesMode", mode);
}

namespace {

// Ties a type that callers name to the attribute on the view and to the entry in the style.
struct Extraction {
  const char *type, *attribute, *styleName;
};
// The getter and the setter both go through this table, so a further type needs only a row here,
// as long as its attribute is a boolean and its style entry says "Yes".
constexpr Extraction kExtractions[] = {
    {"VekIDrwCenterLine", "GenCenterLine", "Generate.CenterLines"},
    {"VekIDrwAxisLine", "GenAxisLine", "Generate.AxisLines"},
    {"VekIDrwThread", "GenThread", "Generate.Threads"},
    {"VekIDrwPattern", "GenPattern", "Generate.Patterns"},
    {VekGenSmoothEdges, "GenSmoothEdges", "Generate.SmoothEdges"},
};
// The result points into the constant table, so nobody has to free it. Null means an unknown type,
// which both callers answer with E_FAIL.
const Extraction* FindExtraction(const VekUnicodeString& type) {
  for (const Extraction& extraction : kExtractions)
    if (type == extraction.type) return &extraction;
  return nullptr;
}

}  // namespace

HRESULT VekGenerSpec::GetExtractionMode(const VekUnicodeString& type, bool* extracted, bool* isSet) {
  const Extraction* extraction = FindExtraction(type);
  if (!extraction) return E_FAIL;
  if (!extracted) return E_INVALIDARG;
  VekFields view = OfView();
  bool set = view.IsSet(extraction->attribute), follows = FollowsStyle();
  Tell(isSet, follows && set);
  // Neither the view nor the style is asked here: smooth edges go by the drafting setting, and the
  // other four types count as extracted.
  if (!view.Has(extraction->attribute))  // a view from before there were such attributes
    *extracted = type == VekGenSmoothEdges ? ReadDraftingSetting("GenSmoothEdges", 0) == 1 : true;
  else if (set || !follows)
    *extracted = view.GetBoolean(extraction->attribute, true);
  else if (Style style(GenerationFeature()); style)
    *extracted = style.Text(extraction->styleName) == "Yes";
  return S_OK;
}
HRESULT VekGenerSpec::SetExtractionMode(const VekUnicodeString& type, bool extracted) {
  const Extraction* extraction = FindExtraction(type);
  return extraction ? OfView().SetBoolean(extraction->attribute, extracted) : E_FAIL;
}

// ---- Wireframe, 3D points and 3D colours: fields of one word ----

struct VekGenerSpec::Wireframe {
  // One integer holds all of it. The low thirteen bits are the view's own values, and the four
  // above them say which of these the style decides. Mode 2 with points, own values and symbol 5
  // is 0x1 + 0x2 + 0x8 + 0x50 + 0x1000 = 0x105B.
  enum Bits {
    kShown = 0x1,
    kPoints = 0x2,
    kColors = 0x4,
    kOwnValues = 0x8,  // colours and symbol were set on the view
    kSymbolShift = 4,
    kAlwaysVisible = 0x1000,
    // The field is that of the style.
    kShownByStyle = 0x2000,
    kPointsByStyle = 0x4000,
    kColorsByStyle = 0x8000,
    kSymbolByStyle = 0x10000,
    // The bits that Encode can write, 0x1 to 0x1000. WriteWireframe clears just these, so the
    // marks of the style above them survive.
    kFields = 0x1FFF,
  };
  bool known = false, ownValues = false, points = false, colors = false;
  int mode = 0, symbol = 0;  // mode 1 visible parts, 2 always
  // Filled in only for a view that follows a style; without one they stay false.
  bool modeSet = false, pointsSet = false, symbolSet = false;

  // The marks of the style are not in the result, so the caller has to carry them over. The symbol
  // is cut to eight bits, or it would run into kAlwaysVisible.
  int Encode() const {
    return (mode ? kShown : 0) | (points ? kPoints : 0) | (colors ? kColors : 0) |
           (ownValues ? kOwnValues : 0) | (symbol & 0xFF) << kSymbolShift | (mode == 2 ? kAlwaysVisible : 0);
  }
};

VekGenerSpec::Wireframe VekGenerSpec::ReadWireframe() {
  using W = Wireframe;
  Wireframe wireframe;
  wireframe.known = OfView().Has("WFMode");
  int word = OfView().GetInteger("WFMode");
  auto has = [word](int bit) { return (word & bit) != 0; };
  wireframe.mode = has(W::kShown) ? 1 : 0;
  wireframe.points = has(W::kPoints);
  wireframe.colors = has(W::kColors);
  wireframe.ownValues = has(W::kOwnValues);
  // The shift comes before the mask: 0x105B becomes 0x105, and its low eight bits are 5.
  wireframe.symbol = word >> W::kSymbolShift & 0xFF;
  // A mode, points or symbol field whose mark is set is taken from the style. When the style can't
  // be opened, it keeps what the word says.
  if (FollowsStyle()) {
    Style style(GenerationFeature());
    wireframe.modeSet = !has(W::kShownByStyle);
    wireframe.pointsSet = !has(W::kPointsByStyle);
    wireframe.symbolSet = !has(W::kSymbolByStyle);
    wireframe.colors = false;
    if (!wireframe.modeSet && style) {
      wireframe.mode = style.Text("Generate.Wireframe") == "Yes";
      if (wireframe.mode && style.Text("Generate.WireframeMode") == "AlwaysVisible") wireframe.mode = 2;
    }
    if (!wireframe.pointsSet && style) wireframe.points = style.Text("Generate.3DPoints") == "Yes";
    // A symbol inherited from 3D is reported as 0. Otherwise the style's number counts, with that
    // of the word as the default.
    if (!wireframe.symbolSet && style)
      wireframe.symbol =
          style.Text("ViewDressup.3DInheritance.3DPoints.Symbol") == "Yes"
              ? 0
              : style.Integer("ViewDressup.GeneratedGeometry.3DPoints.Symbol", wireframe.symbol);
  }
  // Modes 1 and 2 share kShown, and this bit tells them apart. It is looked at last because it
  // counts only for a wireframe that is shown: mode 0 stays 0 even with the bit.
  if (wireframe.mode == 1 && has(W::kAlwaysVisible)) wireframe.mode = 2;
  return wireframe;
}

// The field stops following the style; the others are written as they are seen now.
template <class Change>
void VekGenerSpec::WriteWireframe(int followsBit, Change change) {
  // A view without the word is left as it is; none is made for it.
  if (!OfView().Has("WFMode")) return;
  int word = OfView().GetInteger("WFMode");
  // The mark has to go before ReadWireframe, which would otherwise still take this field from the
  // style. Say the word is 0x1E000, and the style has no points and symbol 0. Setting mode 2 gives
  // 0x1C000 here and 0x1D001 at the end.
  if (FollowsStyle()) OfView().SetInteger("WFMode", word &= ~followsBit);
  Wireframe wireframe = ReadWireframe();
  change(wireframe);
  // The word still has the marks of the fields that go on following the style, while the own
  // values are replaced as a whole.
  OfView().SetInteger("WFMode", (word & ~Wireframe::kFields) | wireframe.Encode());
}

int VekGenerSpec::GetWireframeMode(bool* isSet) {
  Wireframe wireframe = ReadWireframe();
  Tell(isSet, wireframe.modeSet);
  return wireframe.mode;
}
void VekGenerSpec::SetWireframeMode(int mode) {
  WriteWireframe(Wireframe::kShownByStyle, [mode](Wireframe& wireframe) { wireframe.mode = mode; });
}
int VekGenerSpec::Get3DPointsExtraction(bool* isSet) {
  Wireframe wireframe = ReadWireframe();
  Tell(isSet, wireframe.pointsSet);
  return wireframe.points;
}
void VekGenerSpec::Set3DPointsExtraction(int extracted) {
  WriteWireframe(Wireframe::kPointsByStyle,
                 [extracted](Wireframe& wireframe) { wireframe.points = extracted != 0; });
}
HRESULT VekGenerSpec::Get3DColorInheritance(int* inherited, bool* isSet) {
  Wireframe wireframe = ReadWireframe();
  // Wireframe has no such flag for the colours, so they are not reported as set.
  Tell(isSet, false);
  if (inherited) *inherited = wireframe.colors;
  // One bit stands for colours and symbol together, so setting either makes both getters succeed.
  // The value has been filled in above whatever is returned.
  return wireframe.ownValues ? S_OK : E_FAIL;
}
HRESULT VekGenerSpec::Set3DColorInheritance(int inherited) {
  WriteWireframe(Wireframe::kColorsByStyle, [inherited](Wireframe& wireframe) {
    wireframe.colors = inherited != 0;
    // Without this mark the getter would go on answering E_FAIL.
    wireframe.ownValues = true;
  });
  return S_OK;
}
HRESULT VekGenerSpec::Get3DPointsSymbol(int* symbol, bool* isSet) {
  Wireframe wireframe = ReadWireframe();
  Tell(isSet, wireframe.symbolSet);
  if (symbol) *symbol = wireframe.symbol;
  return wireframe.ownValues ? S_OK : E_FAIL;
}
HRESULT VekGenerSpec::Set3DPointsSymbol(unsigned char symbol) {
  WriteWireframe(Wireframe::kSymbolByStyle, [symbol](Wireframe& wireframe) {
    wireframe.symbol = symbol;
    wireframe.ownValues = true;
  });
  return S_OK;
}

// ---- What is loaded, and how finely it is computed ----

HRESULT VekGenerSpec::GetScan3DRepsMode(int* mode) {
  if (!mode) return E_INVALIDARG;
  // Any other stored number reads as 0, so callers meet just 0 to 5.
  int stored = OfView().GetInteger("GenScanRepMode");
  *mode = stored >= 1 && stored <= 5 ? stored : 0;
  return S_OK;
}
HRESULT VekGenerSpec::SetScan3DRepsMode(int mode) {
  return OfView().SetInteger("GenScanRepMode", mode);
}

HRESULT VekGenerSpec::GetOcclusionCullingMode(bool* culling) {
  if (!culling) return E_INVALIDARG;
  if (!GenerationFeature()) return E_FAIL;
  *culling = OfGeneration().GetBoolean("GenOcclusionCulling");
  return S_OK;
}
HRESULT VekGenerSpec::SetOcclusionCullingMode(bool culling) {
  return OfGeneration().SetBoolean("GenOcclusionCulling", culling);
}
HRESULT VekGenerSpec::GetSmallestDimensionForPart(double* dimension) {
  if (!dimension) return E_INVALIDARG;
  *dimension = OfGeneration().GetDouble("GenSmallestDimForPart");
  // A negative stored value counts as none. The setter raises negatives to 0, which passes here as
  // a value.
  return OfGeneration().IsSet("GenSmallestDimForPart") && *dimension >= 0 ? S_OK : E_FAIL;
}
HRESULT VekGenerSpec::SetSmallestDimensionForPart(double dimension) {
  return OfGeneration().SetDouble("GenSmallestDimForPart", std::max(dimension, 0.0));
}

HRESULT VekGenerSpec::GetApproximateLevelOfDetail(int* level, bool* isSet) {
  auto isLevel = [](int value) { return value >= 1 && value <= 15; };
  if (!level) return E_INVALIDARG;
  *level = 4;
  bool set = OfGeneration().IsSet("HRVparm"), fallsBack = FallsBackToStyle();
  Tell(isSet, set && fallsBack);
  if (!set && !fallsBack) return E_FAIL;
  // The style is opened only when the view has no value of its own. An entry that is missing there
  // gives 0, which is no level.
  int found = set ? OfGeneration().GetInteger("HRVparm")
                  : Style(GenerationFeature()).Integer("Generate.Approximate.LevelOfDetail", 0);
  // An own value out of range is an error, one of the style is not: 20 on the view gives E_FAIL,
  // 20 in the style S_OK, both with the 4 from above.
  if (!isLevel(found)) return set ? E_FAIL : S_OK;
  *level = found;
  return S_OK;
}
HRESULT VekGenerSpec::SetApproximateLevelOfDetail(int level) {
  return OfGeneration().SetInteger("HRVparm", level);
}

HRESULT VekGenerSpec::GetEdgeCurvatureValue(double* value) {
  if (!value) return E_INVALIDARG;
  // The style isn't asked, so a value that was never set fails and the caller's number stays
  // untouched.
  if (!OfView().IsSet("GenEdgeCurvValue")) return E_FAIL;
  *value = OfView().GetDouble("GenEdgeCurvValue");
  return S_OK;
}
HRESULT VekGenerSpec::SetEdgeCurvatureValue(double value) {
  return OfView().SetDouble("GenEdgeCurvValue", value);
}

// ---- Generation mode ----

int VekGenerSpec::GetGenerativeParametersMode() {
  int stored = OfView().GetInteger("GenerativeParameters");
  // Any other stored number reads as exact, so the rest of the class can simply compare with
  // VekDrwExactMode.
  return stored == VekDrwRasterMode || stored == VekDrwApproximateMode ? stored : VekDrwExactMode;
}
HRESULT VekGenerSpec::GetGenerationMode(int* mode) {
  if (!mode) return E_INVALIDARG;
  *mode = GetGenerativeParametersMode();
  return S_OK;
}

HRESULT VekGenerSpec::SetGenerationMode(int mode) {
  // Relies on the modes being consecutive, with exact as the lowest and approximate as the
  // highest.
  const bool isMode = mode >= VekDrwExactMode && mode <= VekDrwApproximateMode;
  if (!VekDemand(isMode, "the mode must be 0, 1 or 2")) return E_INVALIDARG;
  if (!OfView().Has("GenerativeParameters")) return E_FAIL;
  // Exact mode has no further conditions; the limits below hold for the other two.
  if (mode != VekDrwExactMode) {
    VekISpecObject_var detail = GetDetail();
    // A quick detail may also be a subtype of Detail, so it has to be excluded by name.
    const bool isExactDetail = detail && detail->IsSubTypeOf("Detail") && !detail->IsSubTypeOf("QuickDetail");
    if (!VekDemand(!isExactDetail, "a detail that is computed anew has exact lines")) return E_FAIL;
    bool shaded = false;
    // A detail with a shaded background counts as cut as well. That question fails for a view that
    // is not exact at present, and then adds nothing.
    const bool isCut = GetSection() || GetBreakout() ||
                       (detail && SUCCEEDED(GetShadedBackgroundForExact(&shaded, nullptr)) && shaded);
    // A cut stands in the way of the raster only; a section may still become approximate.
    if (!VekDemand(mode != VekDrwRasterMode || !isCut, "a view that is cut can't become a raster"))
      return E_FAIL;
  }
  return OfView().SetInteger("GenerativeParameters", mode);
}

// ---- Raster options: a mode without light is stored as its negative ----

static bool IsRasterMode(int mode) {
  // Texture is the flag 8 on top of 1 or 3, which gives 9 and 11. SetRasterMode refuses a number
  // that is not listed, and a stored one reads as 0.
  return mode == 0 || mode == 1 || mode == 3 || mode == 9 || mode == 11 || mode == 32;
}

HRESULT VekGenerSpec::GetRasterMode(int* mode, bool* light, bool* isSet) {
  constexpr int kShading = 1, kWithEdges = 3, kTexture = 8, kDynamic = 32;
  if (!mode) return E_INVALIDARG;
  bool lit = true;
  *mode = 0;
  Tell(isSet, false);
  // The outputs get their defaults before the first E_FAIL, so a caller that goes on regardless
  // sees mode 0 with light.
  if (light) *light = lit;
  if (!GenerationFeature()) return E_FAIL;
  bool fallsBack = FallsBackToStyle();
  if (OfGeneration().IsSet("GenPixelImage")) {
    int stored = OfGeneration().GetInteger("GenPixelImage");
    // The sign is the light: -9 is mode 9 without it. Zero has no sign, so mode 0 reads as lit.
    if (light) *light = stored >= 0;
    *mode = IsRasterMode(std::abs(stored)) ? std::abs(stored) : 0;
    Tell(isSet, fallsBack);
    return S_OK;
  }
  if (!fallsBack) return E_FAIL;

  bool isRaster = GetGenerativeParametersMode() != VekDrwExactMode, shaded = false;
  // An exact view without shaded background has no use for a raster mode, so 0 is a valid answer
  // here and no failure.
  if (!isRaster && (FAILED(GetShadedBackgroundForExact(&shaded, nullptr)) || !shaded)) return S_OK;
  Style style(GenerationFeature());
  // The raster and the shaded background have separate entries in the style. Dynamic mode and
  // edges are accepted from the raster's entry only.
  VekUnicodeString text = style.Text(isRaster ? "Generate.Raster.Mode" : "Generate.ShadedBackground.Mode");
  // A negative position means not found: "ShadingNoLight" is unlit, "Shading" is lit.
  lit = text.SearchSubString("NoLight") < 0;
  if (isRaster && text == "DynamicHLR")
    *mode = kDynamic;
  else if (text == "Shading" || text == "ShadingNoLight")
    *mode = kShading;
  else if (isRaster && (text == "ShadingWithEdges" || text == "ShadingWithEdgesNoLight"))
    *mode = kWithEdges;
  VekUnicodeString texture =
      style.Text(isRaster ? "Generate.Raster.Texture" : "Generate.ShadedBackground.Texture");
  // Adds to the shading found above: 1 becomes 9, and 3 becomes 11.
  if (texture == "Yes") *mode |= kTexture;
  if (light) *light = lit;
  return S_OK;
}

HRESULT VekGenerSpec::SetRasterMode(int mode, bool light) {
  if (!IsRasterMode(mode)) return E_INVALIDARG;
  // 3D operators rule out each mode but 0, so going back to 0 stays possible with them.
  if (!GenerationFeature() || (mode != 0 && Get3DOperators().Size())) return E_FAIL;
  bool shaded = false;
  // An exact view with shaded background uses the raster mode for that background and stays exact.
  // For other views the question fails or says no, and they are asked to take generation mode 1
  // first.
  if (mode != 0 && (FAILED(GetShadedBackgroundForExact(&shaded, nullptr)) || !shaded)) SetGenerationMode(1);
  return OfGeneration().SetInteger("GenPixelImage", light ? mode : -mode);
}

// ---- Raster resolution ----

// Flags 2, 4 and 8 are low, normal and high on the screen, 16, 32 and 64 the same in print; none is the
// user's own number. One flag says normal for both.
enum { kBothNormal = 1, kLowOnScreen = 2, kNormalOnScreen = 4, kLowInPrint = 16, kNormalInPrint = 32 };

static constexpr char kFlags[] = "GenImageAutoDPI", kScreen[] = "GenImageVisuDPI",
                      kPrint[] = "GenImagePrintDPI";

HRESULT VekGenerSpec::GetRasterResolution(int* flags, double* screenDpi, double* printDpi) {
  if (!flags || !screenDpi || !printDpi) return E_INVALIDARG;
  *flags = 1;
  VekFields stored = OfGeneration();
  // One stored value is enough to leave the style out altogether, so flags from one source are not
  // mixed with resolutions from the other.
  if (stored.IsSet(kFlags) || stored.IsSet(kScreen) || stored.IsSet(kPrint)) {
    *flags = stored.GetInteger(kFlags);
    *screenDpi = stored.GetDouble(kScreen);
    *printDpi = stored.GetDouble(kPrint);
    return S_OK;
  }
  bool shaded = false;
  bool isRaster = GetGenerativeParametersMode() != VekDrwExactMode;
  // The style's resolution is of use only to a raster or to the shaded background of an exact
  // view.
  if (!FallsBackToStyle() ||
      (!isRaster && (FAILED(GetShadedBackgroundForExact(&shaded, nullptr)) || !shaded)))
    return E_FAIL;
  Style style(GenerationFeature());
  if (!style) return E_FAIL;
  const std::string group = isRaster ? "Generate.Raster." : "Generate.ShadedBackground.";
  // Low, normal and high are neighbouring bits, so the low one yields the others: 2, 4 and 8 for
  // the screen, 16, 32 and 64 for print. "Custom" sets no bit, and an empty or unknown text counts
  // as normal.
  auto definition = [&](const char* name, int low) {
    VekUnicodeString text = style.Text((group + name).c_str());
    if (text == "Low") return low;
    if (text == "High") return 4 * low;
    return text == "Custom" ? 0 : 2 * low;
  };
  // A number outside 1 to 1200 is passed over, and the caller's stays.
  auto dpi = [&](const char* name, double& value) {
    int found = style.Integer((group + name).c_str(), 0);
    if (found >= 1 && found <= 1200) value = found;
  };
  int screen = definition("DPIforVisuDef", kLowOnScreen), print = definition("DPIforPrintDef", kLowInPrint);
  *flags = screen + print;
  // Normal for both has a flag of its own, so 4 + 32 = 36 becomes 1. Low on the screen with high
  // in print stays 2 + 64 = 66.
  if (*flags == kNormalOnScreen + kNormalInPrint) *flags = kBothNormal;
  dpi("DPIforVisuVal", *screenDpi);
  dpi("DPIforPrintVal", *printDpi);
  return S_OK;
}

HRESULT VekGenerSpec::GetRasterResolutionModes(int* screenMode, int* printMode, double* screenDpi,
                                               double* printDpi) {
  if (!screenMode || !printMode) return E_INVALIDARG;
  // The call below leaves this alone when a resolution pointer is null. Both modes then come out
  // as normal, and the result tells of the failure.
  int flags = 1;
  HRESULT rc = GetRasterResolution(&flags, screenDpi, printDpi);
  // The answer is 0 for low, 1 for normal, 2 for high and 3 for the user's own number. Flags of 66
  // give 0 for the screen and 2 for print.
  auto mode = [flags](int low) {
    const int normal = 2 * low, high = 4 * low;
    // The shared flag is tested first because it holds for either side, whatever other bits are
    // there.
    if (flags & (kBothNormal | normal)) return 1;
    if (flags & low) return 0;
    return flags & high ? 2 : 3;
  };
  *screenMode = mode(kLowOnScreen);
  *printMode = mode(kLowInPrint);
  return rc;
}

HRESULT VekGenerSpec::SetRasterResolution(int flags, double screenDpi, double printDpi) {
  // Written as a negation so that NaN is refused as well.
  if (!(screenDpi > 0) || !(printDpi > 0)) return E_INVALIDARG;
  VekFields stored = OfGeneration();
  if (!GenerationFeature()) return E_FAIL;
  if (!stored.IsSet(kScreen) || stored.GetDouble(kScreen) != screenDpi) stored.SetDouble(kScreen, screenDpi);
  stored.SetDouble(kPrint, printDpi);
  if (!stored.IsSet(kFlags) || stored.GetInteger(kFlags) != flags) stored.SetInteger(kFlags, flags);
  return S_OK;
}
HRESULT VekGenerSpec::SetRasterResolutionModes(int screenMode, int printMode, double screenDpi,
                                               double printDpi) {
  constexpr int kByMode[] = {1, 2, 4, 0};  // low, normal, high, custom
  // A mode out of range is treated as custom.
  auto bits = [&](int mode) { return mode >= 0 && mode <= 3 ? kByMode[mode] : 0; };
  // Doubling the table's entry gives 2, 4 or 8, and sixteen times it gives 16, 32 or 64. High on
  // the screen with low in print is 8 + 16 = 24. Normal for both is 4 + 32 + 1 = 37, which reads
  // back as normal for both.
  int flags = 2 * bits(screenMode) + 16 * bits(printMode) + (screenMode == 1 && printMode == 1 ? 1 : 0);
  return SetRasterResolution(flags, screenDpi, printDpi);
}

// ---- Options of exact views ----

// `trueUnless`: any text but `text` means yes; else only that one does.
HRESULT VekGenerSpec::GetFlagForExact(const char* attribute, const char* styleName, bool trueUnless,
                                      const char* text, bool* value, bool* isSet) {
  bool set = OfGeneration().IsSet(attribute), fallsBack = FallsBackToStyle();
  if (set) {
    *value = OfGeneration().GetBoolean(attribute);
    // The only place here that writes `isSet`. Callers that pass one on clear it first, so a value
    // from the style is reported as not set.
    Tell(isSet, fallsBack);
    return S_OK;
  }
  // A null feature gives a Style without access. A view that may not fall back thus ends in E_FAIL
  // in the same way as one whose style can't be opened.
  Style style(fallsBack ? GenerationFeature() : VekISpecObject_var());
  if (!style) return E_FAIL;
  // With `trueUnless` and "None", the text "Shading" means yes and "None" means no. Without it and
  // with "Yes", only "Yes" means yes. An empty text means no in both cases.
  VekUnicodeString found = style.Text(styleName);
  *value = !found.IsEmpty() && (found == text) != trueUnless;
  return S_OK;
}

// Views from before the option existed do not get it.
HRESULT VekGenerSpec::SetFlagFrom(const char* attribute, bool value, int firstVersion) {
  VekFields fields = OfGeneration();
  // The version matters only where the attribute is absent; a view that has it is written to
  // whatever its version.
  if (!fields.Has(attribute) && !VekAssert(GenVersion() >= firstVersion)) return E_UNEXPECTED;
  return SUCCEEDED(fields.SetBoolean(attribute, value)) ? S_OK : E_UNEXPECTED;
}

static constexpr int kFirstWithClashes = 6214000, kFirstWithExactOptions = 6418000;

HRESULT VekGenerSpec::GetShadedBackgroundForExact(bool* shaded, bool* isSet) {
  if (!shaded) return E_INVALIDARG;
  *shaded = false;
  Tell(isSet, false);
  if (GetGenerativeParametersMode() != VekDrwExactMode) return E_FAIL;
  return GetFlagForExact("ShadedBackgroundMode", "Generate.ShadedBackground.Mode", true, "None", shaded,
                         isSet);
}
HRESULT VekGenerSpec::SetShadedBackgroundForExact(bool shaded) {
  return SetFlagFrom("ShadedBackgroundMode", shaded, kFirstWithExactOptions);
}

HRESULT VekGenerSpec::GetPolyhedralDataIntegrationInExact(bool* integration, bool* isSet) {
  if (!integration) return E_INVALIDARG;
  *integration = false;
  Tell(isSet, false);
  if (GetGenerativeParametersMode() != VekDrwExactMode) return S_OK;
  // S_FALSE is a success code, so callers that test with SUCCEEDED go on with `integration` false.
  if (Switch::DRW_NoPolyedralInExact) return S_FALSE;
  return GetFlagForExact("DrwHlrHybridActive", "Generate.ExactMode.IntegratePolyhedralData", false, "Yes",
                         integration, isSet);
}
HRESULT VekGenerSpec::SetPolyhedralDataIntegrationInExact(bool integration) {
  if (!Switch::DRW_NoPolyedralInExact)
    return SetFlagFrom("DrwHlrHybridActive", integration, kFirstWithExactOptions);
  // With the switch on, the request is not carried out, and a flag that exists is turned off
  // whatever was asked for.
  if (OfGeneration().Has("DrwHlrHybridActive")) OfGeneration().SetBoolean("DrwHlrHybridActive", false);
  return S_FALSE;
}

HRESULT VekGenerSpec::GetClashDetectionMode(bool* detection, bool* isSet) {
  if (!detection) return E_INVALIDARG;
  *detection = false;
  Tell(isSet, false);
  // Without an own value or a style there is nothing to look up. S_FALSE then says that the view
  // is new enough for the option, E_UNEXPECTED that it is older.
  if (OfGeneration().IsSet("DrwClashDetection") || FallsBackToStyle())
    return GetFlagForExact("DrwClashDetection", "Generate.ClashDetection", false, "Yes", detection, isSet);
  return GenVersion() >= kFirstWithClashes ? S_FALSE : E_UNEXPECTED;
}
HRESULT VekGenerSpec::SetClashDetectionMode(bool detection) {
  return SetFlagFrom("DrwClashDetection", detection, kFirstWithClashes);
}

static constexpr const char* kOperatorColor[] = {"RColorForOpFace", "GColorForOpFace", "BColorForOpFace"};

HRESULT VekGenerSpec::GetBckColorPropertyForOp(bool* inherited, int* red, int* green, int* blue) {
  if (!inherited) return E_INVALIDARG;
  *inherited = false;
  if (GetGenerativeParametersMode() != VekDrwExactMode) return E_FAIL;
  bool found =
      SUCCEEDED(GetFlagForExact("DrwInheritColorForOp", "Generate.ShadedBackground.OperatorsColorFrom3D",
                                true, "No", inherited, nullptr));
  // Red, unless something else is found. A missing component keeps its part: with only green
  // stored, as 80, the colour is 255, 80, 0 before the style is asked.
  int color[] = {255, 0, 0};
  bool stored = true;
  for (int i = 0; i < 3; ++i) {
    // All three have to be stored for the colour to count as the view's own; otherwise the style
    // may supply a whole one.
    stored &= OfGeneration().IsSet(kOperatorColor[i]);
    color[i] = OfGeneration().GetInteger(kOperatorColor[i], color[i]);
  }
  if (!stored && FallsBackToStyle())
    stored = Style(GenerationFeature()).Color("Generate.ShadedBackground.OperatorsColor", color);
  int* outputs[] = {red, green, blue};
  for (int i = 0; i < 3; ++i)
    if (outputs[i]) *outputs[i] = color[i];
  // The flag or the colour alone is enough for success. The outputs have been filled in above in
  // either case.
  return found || stored ? S_OK : E_FAIL;
}
HRESULT VekGenerSpec::SetBckColorPropertyForOp(bool inherited, int red, int green, int blue) {
  HRESULT rc = SetFlagFrom("DrwInheritColorForOp", inherited, kFirstWithExactOptions);
  // A view that is too old for the option gets no colour either.
  if (FAILED(rc)) return rc;
  int color[] = {red, green, blue};
  for (int i = 0; i < 3; ++i) OfGeneration().SetInteger(kOperatorColor[i], color[i]);
  return S_OK;
}

// ---- What the generation feature answers ----

HRESULT VekGenerSpec::Get3DMgt(const IID& iid, void** manager) {
  // The interface is null for a view without generation feature, hence the test before the call.
  VekIHlrView_var feature = GenerationFeature();
  return feature ? feature->Get3DMgt(iid, manager) : E_FAIL;
}
VekDraftingBox2D* VekGenerSpec::GetBox2D() {
  VekIHlrView_var feature = GenerationFeature();
  return feature ? feature->GetBox2D() : nullptr;
}
