#include "api/view_modification.h"

#include "api/view_update.h"
#include "interfaces/view_feature.h"
#include "interfaces/view_operators.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/profile_services.h"
#include "startup/drafting_settings.h"
#include "startup/switches.h"
#include "view_result/main_view_monitor.h"
#include "view_spec/plane_motion.h"

VEK_EXTENSION(VekEDftGenViewModification, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenViewModification, VekIDftGenViewModification)
VEK_ANSWERS(VekEDftGenViewModification, VekIDftIternalGenViewModification)

VekIDftView_var VekEDftGenViewModification::View() {
  const VekISpecObject_var feature = GetImpl(0);
  const VekIView_var view = feature ? feature->GetFather() : VekISpecObject_var();
  return view && view->GetViewKind() == 0 ? view : VekIView_var();
}

// ---- How each change ends ----

HRESULT MarkViewModified(const VekIDftView_var& view, bool update) {
  if (!view) return E_INVALIDARG;
  if (update) return UpdateChangedView(VekGetGenerated<VekIDftGenViewUpdate>(view));
  return MarkOutOfDate(VekGetGenerated<VekIDftGenView>(view));
}

static bool IsPreventAutoUpdateOn() {
  return ReadDraftingSetting("VekDrwPreventAutoUpdate", 0) == 1;
}

HRESULT MarkProfileModified(const VekIDftView_var& view, bool update) {
  HRESULT rc = MarkViewModified(view, update);
  if (SUCCEEDED(rc) && !update && IsPreventAutoUpdateOn())
    if (const auto simplified = VekGetGenerated<VekIDftGenViewSimplifiedUpdate>(view)) simplified->Compute();
  return rc;
}

void TellOperatorsChanged(VekBaseUnknown* view) {
  if (VekIDftGenViewOperatorsEvents_var events = view) events->NotifyOperatorsChanged();
}

// ---- Settings ----

namespace {

// What the properties say is written, what they leave open stays as it is.
class PropertyWriter {
 public:
  using Properties = VekDftGenViewProperties;
  explicit PropertyWriter(const Properties& properties) : properties_(properties) {}

  template <class Value, class Write>
  void Copy(HRESULT (Properties::*get)(Value&) const, Write write) const {
    Value value{};
    if ((properties_.*get)(value) == S_OK) write(value);
  }
  template <class Target, class Value, class Taken>
  void Copy(HRESULT (Properties::*get)(Value&) const, Target& target, HRESULT (Target::*set)(Taken)) const {
    Copy(get, [&](const Value& value) { (target.*set)(static_cast<Taken>(value)); });
  }

  void WriteDressUp(VekIDftGenView& view) const;
  void WriteRepresentation(VekIDftGenView& view, VekIGenerSpec* parameters) const;
  void WriteExactMode(VekIGenerSpec& parameters) const;

 private:
  const Properties& properties_;
};

void PropertyWriter::WriteDressUp(VekIDftGenView& view) const {
  using View = VekIDftGenView;
  Copy(&Properties::Get3DColorInheritance, view, &View::SetWireframeModeC);
  Copy(&Properties::Get3DPointExtractionMode, view, &View::SetWireframeModeB);
  Copy(&Properties::Get3DPointsSymbol, view, &View::SetWireframeModeD);
  auto extract = [&](const char* type) {
    return [&view, type](bool extracted) { view.SetDressUpMode(type, extracted); };
  };
  Copy(&Properties::GetAxisLineExtractionMode, extract(VekIDrwAxisLine::ClassName()));
  Copy(&Properties::GetPatternGenerationMode, extract(VekIDrwPattern::ClassName()));
  Copy(&Properties::GetSmoothEdgesGenerationMode, extract(VekGenSmoothEdges));
  Copy(&Properties::GetCenterlineExtractionMode, extract(VekIDrwCenterLine::ClassName()));
  Copy(&Properties::GetThreadExtractionMode, extract(VekIDrwThread::ClassName()));
  Copy(&Properties::GetFilletRep, view, &View::SetFilletRep);
  Copy(&Properties::GetHiddenLinesMode, view, &View::SetHiddenLinesMode);
  Copy(&Properties::GetLimitRepSize, view, &View::SetLimitRepSize);
  Copy(&Properties::GetOcclusionCullingMode, view, &View::SetOcclusionCullingMode);
}

void PropertyWriter::WriteRepresentation(VekIDftGenView& view, VekIGenerSpec* parameters) const {
  constexpr int kPicture = 1, kApproximate = 2, kShadedPicture = 3;
  bool wires = false, always = false;
  if (properties_.GetWireframeExtractionMode(wires, always) == S_OK) {
    const int shown = always ? VekDrwWiresAlwaysVisible : VekDrwWires;
    view.SetWireframeModeA(wires ? shown : VekDrwNoWires);
  }
  int shaded = 0, red = 0, green = 0, blue = 0;
  bool inherited = true;
  if (properties_.GetShadedbackgroundForExact(shaded) == S_OK && shaded) {
    view.SetShadedBackgroundMode(true);
    if (properties_.GetBckColorPropertyForOp(inherited, red, green, blue) == S_OK)
      view.SetOperatorsBackgroundColor(inherited, red, green, blue);
  }
  int kind = 0, raster = 0, screenDetail = 0, printDetail = 0;
  if (properties_.GetRepresentationMode(kind) == S_OK) {
    const bool isPicture = kind == kPicture || kind == kShadedPicture;
    const int other = kind == kApproximate ? VekDrwApproximateMode : VekDrwExactMode;
    view.SetGenerativeParametersMode(isPicture ? VekDrwRasterMode : other);
  }
  double screenDpi = 0, printDpi = 0;
  bool light = false;
  if (properties_.GetRasterParameters(raster, screenDetail, printDetail, screenDpi, printDpi, light) ==
          S_OK &&
      SUCCEEDED(view.SetRasterMode(kind == kShadedPicture ? raster : 0, light)) && parameters)
    parameters->SetRasterResolutionModes(screenDetail, printDetail, screenDpi, printDpi);
}

void PropertyWriter::WriteExactMode(VekIGenerSpec& parameters) const {
  using Parameters = VekIGenerSpec;
  Copy(&Properties::GetApproximateParameters, parameters, &Parameters::SetApproximateLevelOfDetail);
  Copy(&Properties::GetScan3DRepsMode, parameters, &Parameters::SetScan3DRepsMode);
  Copy(&Properties::GetAutoHiddenLinesMode, [&](bool automatic) {
    if (automatic)
      parameters.SetHiddenLinesMode(VekDrwAutomaticHiddenLines);
    else if (parameters.GetHiddenLinesMode() >= VekDrwAllHiddenLines)
      parameters.SetHiddenLinesMode(VekDrwAllHiddenLines);
  });
  Copy(&Properties::GetClashDetectionMode, parameters, &Parameters::SetClashDetectionMode);
  Copy(&Properties::GetPolyhedralDataIntegrationInExact, parameters,
       &Parameters::SetPolyhedralDataIntegrationInExact);
}

}  // namespace

HRESULT VekEDftGenViewModification::SetGenerationProperties(VekDftGenViewProperties* properties,
                                                            bool update) {
  if (!properties) return E_INVALIDARG;
  VekIDftGenView_var generative = GetImpl(0);
  VekIDftView_var view = View();
  VekIGenerSpec_var parameters = view;
  if (!generative || !parameters) return E_NOINTERFACE;
  const PropertyWriter writer(*properties);
  writer.WriteDressUp(*generative);
  writer.WriteRepresentation(*generative, parameters);
  writer.WriteExactMode(*parameters);
  // Before the view is computed, since it changes what is drawn.
  if (VekIHlrView_var feature = GetImpl(0))
    writer.Copy(&VekDftGenViewProperties::Get2DLViewGenerationMode, *feature,
                &VekIHlrView::SetGenerateGeometryFrom2DLView);
  bool updateType = false, redCross = false;
  if (VekIProperty_var named = view;
      named && properties->GetSpecificPropertiesForViewFrom3D(updateType, redCross) == S_OK) {
    named->SetProperty("TPSUpdateType", std::int16_t{updateType});
    named->SetProperty("TPSRedCrossType", std::int16_t{redCross});
  }
  return MarkViewModified(view, update);
}

// ---- Plane ----

HRESULT VekEDftGenViewModification::ChangeProjectionPlane(const VekMathPlane& plane, bool update,
                                                          bool withAxisSystem) {
  VekIDftView_var view = View();
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_NOINTERFACE;
  if (!IsSound(plane)) return E_INVALIDARG;
  if (Switch::DRW_PYR_NO_PLANE_PROPAGATION) {
    parameters->SetProjectionPlane(plane);
    return MarkViewModified(view, update);
  }
  VekIDrawing_var drawing;
  view->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny());
  VekHandle<VekMonitorMV2P> monitor = new VekMonitorMV2P;
  const bool isTurned = SUCCEEDED(monitor->Initialize(drawing, parameters)) &&
                        SUCCEEDED(monitor->ApplyMV2P(&plane, true, withAxisSystem));
  const HRESULT rc = MarkViewModified(view, update);
  if (isTurned && !update) return rc;  // all that follow are out of date already
  VekListValVekISpecObject_var linked;
  VekDftGenModelToolbox::GetViewsLinkedByPosition(parameters, linked);
  for (const VekIDftView_var other : linked) MarkViewModified(other, update);
  return rc;
}
