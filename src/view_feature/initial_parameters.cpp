// Parameters of a new view: from the user's settings, or left to its style.
#include "platform/drafting/drafting_keys.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"
#include "startup/switches.h"
#include "view_feature/gener_spec.h"

namespace {

// Fills the generation parameters of a new view in one of two ways. A nonzero flag, or else the
// toolbox's answer, sends InitializeFromSettings to InitializeForStyle, which empties attributes;
// otherwise InitializeFromDraftingSettings writes what it reads through Settings. A Settings
// object looks the repository up once, when it is made, and hands back the caller's default if
// there is none. Both ways turn the user's numbers into modes with SetMode and ScanMode, which
// check the range before they index their tables.
class Settings {
 public:
  explicit operator bool() const { return repository_ != nullptr; }
  int operator()(const char* name, int otherwise = 0) const {
    if (repository_) repository_->ReadSetting(name, &otherwise);
    return otherwise;
  }

 private:
  const VekSettingRepository* repository_ = VekSettingRepository::GetRepository("DraftingOptions");
};

// The user chooses exact, two kinds of raster, and approximate.
void SetMode(VekIGenerSpec& spec, int setting) {
  constexpr int kModes[] = {VekDrwExactMode, VekDrwRasterMode, VekDrwRasterMode, VekDrwApproximateMode};
  // A number outside 0 to 3 leaves the mode of the view untouched. Settings 1 and 2 both become
  // raster, so the mode alone does not tell which was chosen.
  if (setting >= 0 && setting <= 3) spec.SetGenerationMode(kModes[setting]);
}
int ScanMode(int setting) {
  constexpr int kModes[] = {0, 1, 2, 4, 5};
  // The numbers part after 2: setting 3 gives 4 and setting 4 gives 5. Anything out of range gives
  // 0.
  return setting >= 0 && setting <= 4 ? kModes[setting] : 0;
}

}  // namespace

HRESULT VekGenerSpec::InitializeFromSettings(int flag) {
  bool useStyle = flag != 0;
  if (!useStyle) VekDftGVSToolbox::GetUseGVSSetting(nullptr, useStyle);
  useStyle ? InitializeForStyle() : InitializeFromDraftingSettings();
  return S_OK;
}

// What the settings ask for stays unset, so that the view keeps its usual value; only "no" is written.
void VekGenerSpec::InitializeFromDraftingSettings() {
  Settings setting;
  if (!setting) return;
  const int mode = setting("DrwGenerationModeVal");
  // 0 is the exact entry of the table in SetMode, and also the default of a missing setting.
  const bool isExact = mode == 0;
  if (!setting("GenAxisCreate") || !isExact) SetExtractionMode("VekIDrwAxisLine", false);
  if (!setting("GenPatterns", 1)) SetExtractionMode("VekIDrwPattern", false);
  if (!setting("GenSmoothEdges") || !isExact) SetExtractionMode(VekGenSmoothEdges, false);
  if (!setting("GenCenterCreate") || !isExact) SetExtractionMode("VekIDrwCenterLine", false);
  if (!setting("GenThreadCreate") || !isExact) SetExtractionMode("VekIDrwThread", false);

  constexpr int kNoFillets = 0;
  // A configured number outside 1 to 4 writes nothing, so the representation stays unset.
  if (!setting("GenFilCreate", 1))
    SetFilletRepresentation(kNoFillets);
  else if (int fillets = setting("DrwGenFilConfigure", 1); fillets >= 1 && fillets <= 4)
    SetFilletRepresentation(fillets);

  int wireframe = setting("GenWireFrame"), points = setting("DrwProject3DPts"),
      colors = setting("Gen3DColors"), symbol = setting("DrwProject3DSymbol", 1);
  // With wireframe on, the kind replaces the plain yes: 1 with a GenWireFrameMod of 2 is passed on
  // as 2, while 0 stays 0.
  if (wireframe == 1) wireframe = setting("GenWireFrameMod", 1);
  // This must follow the reading above, as it overrules it. Of the two raster settings, 2 keeps
  // the colours and 1 loses them.
  if (mode == 1 || mode == 2) wireframe = points = symbol = 0;
  if (mode == 1 || mode == 3) colors = 0;

  int hidden = setting("GenHiddenLines");
  SetHiddenLinesMode(hidden && setting("GenHiddenLinesAutoHide") ? VekDrwAutomaticHiddenLines : hidden);
  SetWireframeMode(wireframe);
  Set3DPointsExtraction(points);
  Set3DColorInheritance(colors);
  Set3DPointsSymbol(static_cast<unsigned char>(symbol));
  SetMode(*this, mode);

  int scan = ScanMode(setting("Drw3DExtractedRepresentations"));
  // The switch has the last word over the user's setting.
  if (Switch::DRW_GENREP_SPEC.Text() == "DESIGN") scan = 1;
  if (Switch::DRW_GENREP_SPEC.Text() == "ALL") scan = 2;
  SetScan3DRepsMode(scan);
}

// Everything that the style can answer is emptied.
void VekGenerSpec::InitializeForStyle() {
  constexpr int kAllByStyle = 0x1E000, kOwnValues = 0x8, kAlwaysVisible = 0x1000, kFields = 0x1FFF;
  VekFields view = OfView(), generation = OfGeneration();
  // Attributes that are missing are created first, so that after the loop below they exist without
  // a value.
  for (const char* name : {"GenCenterLine", "GenAxisLine", "GenThread", "GenPattern", "GenSmoothEdges"})
    if (!view.Has(name)) View()->AddAttribute(name, VekBooleanAttribute);
  if (Switch::DRW_EDGECURV_FILTER && !view.Has("GenEdgeCurvValue")) view.SetDouble("GenEdgeCurvValue", 0);
  for (const char* name : {"HiddenLinesMode", "GenCenterLine", "GenAxisLine", "GenThread", "GenPattern",
                           "GenSmoothEdges", "FilletRep", "CutUncut", "DrwGenFilConfigure"})
    view.Unset(name);
  for (const char* name : {"DrwClashDetection", "ShadedBackgroundMode", "DrwHlrHybridActive", "GenPixelImage",
                           "GenImageVisuDPI", "GenImagePrintDPI", "GenImageAutoDPI", "HRVparm"})
    generation.Unset(name);

  Settings setting;
  if (setting) {
    SetMode(*this, setting("DrwGenerationModeVal"));
    SetScan3DRepsMode(ScanMode(setting("Drw3DExtractedRepresentations")));
  }
  // The low 13 bits are cleared and set anew; higher ones survive. An old word of 0 becomes
  // 0x1E008, or 0x1F008 when GenWireFrameMod is 2.
  int word = (view.GetInteger("WFMode") & ~kFields) | kOwnValues | kAllByStyle;
  view.SetInteger("WFMode", setting("GenWireFrameMod", 1) == 2 ? word | kAlwaysVisible : word);
}
