// The properties of new views in the numbers by which scripts know them.
#include <algorithm>

#include "platform/drafting/generation_context.h"
#include "platform/drafting/view_scripting.h"
#include "scripting/script_arguments.h"

namespace {

using Properties = VekDftGenViewProperties;

// How scripts see a stored value, and what is stored for theirs.
struct YesNo {
  static VARIANT_BOOL ToScript(int stored) { return stored ? VARIANT_TRUE : VARIANT_FALSE; }
  static bool ToStored(VARIANT_BOOL value) { return value != VARIANT_FALSE; }
};
struct OnOff {
  static int ToScript(int stored) { return stored ? 1 : 0; }
  static bool ToStored(int value) { return value == 1; }
};
struct SameNumber {
  template <class Number>
  static Number ToScript(Number stored) {
    return stored;
  }
  template <class Number>
  static Number ToStored(Number value) {
    return value;
  }
};
// Of four kinds, and 0 for any other.
struct OneToThree {
  static int ToScript(int stored) { return stored >= 1 && stored <= 3 ? stored : 0; }
  static int ToStored(int value) { return ToScript(value); }
};
struct Fillets {
  static constexpr int kStored[] = {VekFilletNone, VekFilletBoundaries, VekFilletProjectedOriginalEdges,
                                    VekFilletSymbolic, VekFilletOriginalEdges};
  static int ToScript(int stored) {
    const auto found = std::find(std::begin(kStored), std::end(kStored), stored);
    return found == std::end(kStored) ? 0 : static_cast<int>(found - std::begin(kStored));
  }
  static int ToStored(int value) { return value >= 1 && value <= 4 ? kStored[value] : int{VekFilletNone}; }
};

// Kept together: whoever changes one hands over all.
struct Raster {
  int mode = 0, screenDetail = 0, printDetail = 0;
  double screenDpi = 0, printDpi = 0;
  bool light = false;
};

}  // namespace

static constexpr char kNeverSet[] = "it was never set, so new views have it from the user's settings";

class VekGenViewPropertiesExt : public VekIADrawingGenViewProperties {
  VEK_COMPONENT(VekGenViewPropertiesExt)
 public:
  VekGenViewPropertiesExt() : m_Properties(VekSysDynamicCast<Properties>(GetImpl(0))) {}
#define VEK_ANSWER_PROPERTY(Type, Name, text) \
  HRESULT Get##Name(Type& value) override;    \
  HRESULT Set##Name(Type value) override;
  VEK_SCRIPTED_VIEW_PROPERTIES(VEK_ANSWER_PROPERTY)
#undef VEK_ANSWER_PROPERTY
  HRESULT GetBckColorPropertyForOp(VARIANT_BOOL& inherited, SAFEARRAY** color) override;
  HRESULT SetBckColorPropertyForOp(VARIANT_BOOL inherited, SAFEARRAY* color) override;

 private:
  template <class Conversion, class Value, class Stored>
  HRESULT Get(HRESULT (Properties::*get)(Stored&) const, Value& value, Value otherwise = {}) {
    value = otherwise;
    Stored stored{};
    const HRESULT rc = m_Properties ? (m_Properties->*get)(stored) : E_FAIL;
    if (VekDemand(SUCCEEDED(rc), kNeverSet)) value = Conversion::ToScript(stored);
    return rc;
  }
  template <class Conversion, class Value, class Stored>
  HRESULT Set(HRESULT (Properties::*set)(const Stored&), Value value) {
    if (!AreFinite({static_cast<double>(value)})) return E_INVALIDARG;
    return m_Properties ? (m_Properties->*set)(Conversion::ToStored(value)) : E_FAIL;
  }
  HRESULT Read(Raster& all) const;
  HRESULT Write(const Raster& all);
  template <class Part>
  HRESULT Get(Part Raster::* part, Part& value);
  template <class Part>
  HRESULT Set(Part Raster::* part, Part value);

  // The extended object, which outlives this one.
  Properties* const m_Properties;
};
VEK_EXTENSION(VekGenViewPropertiesExt, VekDataExtension, "VekDftGenViewProperties")
VEK_ANSWERS(VekGenViewPropertiesExt, VekIADrawingGenViewProperties)

#define VEK_CONVERTED_PROPERTY(Type, Name, Conversion)      \
  HRESULT VekGenViewPropertiesExt::Get##Name(Type& value) { \
    return Get<Conversion>(&Properties::Get##Name, value);  \
  }                                                         \
  HRESULT VekGenViewPropertiesExt::Set##Name(Type value) {  \
    return Set<Conversion>(&Properties::Set##Name, value);  \
  }
VEK_CONVERTED_PROPERTY(int, FilletRep, Fillets)
VEK_CONVERTED_PROPERTY(int, HiddenLinesMode, OnOff)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, AutoHiddenLinesMode, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, CenterlineExtractionMode, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, ThreadExtractionMode, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, AxisLineExtractionMode, YesNo)
VEK_CONVERTED_PROPERTY(int, 3DColorInheritance, OnOff)
VEK_CONVERTED_PROPERTY(int, 3DPointExtractionMode, OnOff)
VEK_CONVERTED_PROPERTY(std::int16_t, 3DPointsSymbol, SameNumber)
VEK_CONVERTED_PROPERTY(int, RepresentationMode, OneToThree)
VEK_CONVERTED_PROPERTY(int, Scan3DRepsMode, OneToThree)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, OcclusionCullingMode, YesNo)
VEK_CONVERTED_PROPERTY(double, LimitRepSize, SameNumber)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, PatternGenerationMode, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, SmoothEdgesGenerationMode, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, AnnCalloutGenerationMode, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, ClashDetectionMode, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, ShadedbackgroundForExact, YesNo)
VEK_CONVERTED_PROPERTY(VARIANT_BOOL, PolyhedralDataIntegrationInExact, YesNo)

HRESULT VekGenViewPropertiesExt::GetApproximateParameters(std::int16_t& value) {
  constexpr std::int16_t kUsualDetail = 4;
  return Get<SameNumber>(&Properties::GetApproximateParameters, value, kUsualDetail);
}
HRESULT VekGenViewPropertiesExt::SetApproximateParameters(std::int16_t value) {
  return Set<SameNumber>(&Properties::SetApproximateParameters, value);
}

// ---- Raster ----

HRESULT VekGenViewPropertiesExt::Read(Raster& all) const {
  return m_Properties ? m_Properties->GetRasterParameters(all.mode, all.screenDetail, all.printDetail,
                                                          all.screenDpi, all.printDpi, all.light)
                      : E_FAIL;
}
HRESULT VekGenViewPropertiesExt::Write(const Raster& all) {
  return m_Properties ? m_Properties->SetRasterParameters(all.mode, all.screenDetail, all.printDetail,
                                                          all.screenDpi, all.printDpi, all.light)
                      : E_FAIL;
}
template <class Part>
HRESULT VekGenViewPropertiesExt::Get(Part Raster::* part, Part& value) {
  value = {};
  Raster all;
  const HRESULT rc = Read(all);
  if (VekDemand(SUCCEEDED(rc), kNeverSet)) value = all.*part;
  return rc;
}
template <class Part>
HRESULT VekGenViewPropertiesExt::Set(Part Raster::* part, Part value) {
  if (!AreFinite({static_cast<double>(value)})) return E_INVALIDARG;
  Raster all;
  Read(all);
  all.*part = value;
  return Write(all);
}

#define VEK_RASTER_PROPERTY(Type, Name, part)               \
  HRESULT VekGenViewPropertiesExt::Get##Name(Type& value) { \
    return Get(&Raster::part, value);                       \
  }                                                         \
  HRESULT VekGenViewPropertiesExt::Set##Name(Type value) {  \
    return Set(&Raster::part, value);                       \
  }
VEK_RASTER_PROPERTY(int, RasterLODForVisu, screenDetail)
VEK_RASTER_PROPERTY(int, RasterLODForPrint, printDetail)
VEK_RASTER_PROPERTY(double, RasterDPIForVisu, screenDpi)
VEK_RASTER_PROPERTY(double, RasterDPIForPrint, printDpi)

enum StoredRasterMode { kDynamic = 1, kShaded = 2, kShadedWithEdges = 3 };

HRESULT VekGenViewPropertiesExt::GetRasterMode(int& value) {
  value = 0;
  Raster all;
  const HRESULT rc = Read(all);
  VekDemand(SUCCEEDED(rc), kNeverSet);
  if (all.mode == kShaded) value = all.light ? 1 : 3;
  if (all.mode == kShadedWithEdges) value = all.light ? 2 : 4;
  return rc;
}
HRESULT VekGenViewPropertiesExt::SetRasterMode(int value) {
  constexpr int kModes[] = {kDynamic, kShaded, kShadedWithEdges, kShaded, kShadedWithEdges};
  Raster all;
  Read(all);
  if (value >= 0 && value < static_cast<int>(std::size(kModes))) all.mode = kModes[value];
  if (value >= 1 && value <= 4) all.light = value <= 2;
  return Write(all);
}

// ---- Wires, colour ----

HRESULT VekGenViewPropertiesExt::GetWireframeExtractionMode(int& value) {
  value = 0;
  bool wires = false, always = false;
  const HRESULT rc = m_Properties ? m_Properties->GetWireframeExtractionMode(wires, always) : E_FAIL;
  VekDemand(SUCCEEDED(rc), kNeverSet);
  if (wires) value = always ? 2 : 1;
  return rc;
}
HRESULT VekGenViewPropertiesExt::SetWireframeExtractionMode(int value) {
  return m_Properties ? m_Properties->SetWireframeExtractionMode(value == 1 || value == 2, value == 2)
                      : E_FAIL;
}

HRESULT VekGenViewPropertiesExt::GetBckColorPropertyForOp(VARIANT_BOOL& inherited, SAFEARRAY** color) {
  inherited = VARIANT_FALSE;
  if (!color) return E_INVALIDARG;
  bool inherits = false;
  int red = 0, green = 0, blue = 0;
  if (!m_Properties) return E_FAIL;
  const HRESULT rc = m_Properties->GetBckColorPropertyForOp(inherits, red, green, blue);
  VekDemand(SUCCEEDED(rc), kNeverSet);
  if (FAILED(rc)) return rc;
  inherited = YesNo::ToScript(inherits);
  const double components[] = {double(red), double(green), double(blue)};
  if (!inherits) *color = BuildSafeArrayVariant(components, 3);
  return S_OK;
}
HRESULT VekGenViewPropertiesExt::SetBckColorPropertyForOp(VARIANT_BOOL inherited, SAFEARRAY* color) {
  const auto components = ReadNumbers(color, "color");
  if (!components || !VekDemand(components->size() >= 3, "color must hold red, green and blue"))
    return E_INVALIDARG;
  const auto isTone = [](double tone) { return tone >= 0 && tone < 256; };
  if (!VekDemand(std::all_of(components->begin(), components->begin() + 3, isTone),
                 "red, green and blue go from 0 to 255"))
    return E_INVALIDARG;
  auto component = [&](int i) { return static_cast<int>((*components)[i]); };
  return m_Properties ? m_Properties->SetBckColorPropertyForOp(YesNo::ToStored(inherited), component(0),
                                                               component(1), component(2))
                      : E_FAIL;
}
