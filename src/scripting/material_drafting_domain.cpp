// Scripts say how the cut faces of a material are drawn.
#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "platform/drafting/patterns.h"
#include "platform/drafting/view_scripting.h"
#include "platform/features/services.h"
#include "platform/material/material.h"
#include "platform/runtime/errors.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/properties.h"
#include "scripting/reported_object.h"
#include "scripting/script_arguments.h"

class VekDrwMaterialDraftingDomainExt : public ReportedObject<VekIADrawingDomain, 4> {
  VEK_COMPONENT(VekDrwMaterialDraftingDomainExt, VekBaseObject)
 public:
  HRESULT CreateHatchingPattern(const char16_t* name, int count, double offset, double angle,
                                SAFEARRAY* pitches, SAFEARRAY* lineTypes, SAFEARRAY* thicknesses,
                                SAFEARRAY* colors) override;
  HRESULT CreateDottingPattern(const char16_t* name, double pitch, int dots, unsigned color,
                               int shifted) override;
  HRESULT CreateColoringPattern(const char16_t* name, unsigned color) override;
  HRESULT CreateNonePattern(const char16_t* name) override;

 private:
  // A new feature of that type gets the description, and the material the feature.
  HRESULT Create(const char* type, const IID& interfaceOfKind, const char16_t* name,
                 VekPatternVisu& description);
};
VEK_EXTENSION(VekDrwMaterialDraftingDomainExt, VekDataExtension, "DrwFeatureMaterial")
VEK_ANSWERS(VekDrwMaterialDraftingDomainExt, VekIADrawingDomain)

static HRESULT SetDescription(const VekISpecObject_var& pattern, const VekPatternVisu& description,
                              const VekIContainer_var& container, const VekISpecObject_var& startUp) {
  const VekIDrwHatchingPattern_var hatching = pattern;
  const auto* lines = dynamic_cast<const VekHatchingPattern*>(&description);
  return hatching && lines ? hatching->SetFromDescription(lines, container, startUp)
                           : VekIDrwPattern_var(pattern)->SetFromDescription(&description);
}

HRESULT VekDrwMaterialDraftingDomainExt::Create(const char* type, const IID& interfaceOfKind,
                                                const char16_t* nameText, VekPatternVisu& description) {
  const VekISpecObject_var content = VekIMaterialDomainContent_var(this);
  if (!content) return E_FAIL;
  const VekUnicodeString name = VekUnicodeString().BuildFromBSTR(nameText);
  description.SetName(name);
  const VekIContainer_var container = content->GetFeatContainer();
  const VekOsmSUHandler startUps(type, "", "DraftCatalog.feat");
  VekISpecObject_var startUp, pattern;
  startUps.RetrieveSU(startUp);
  if (!VekAssert(container) || !VekAssert(startUp)) return E_UNEXPECTED;
  startUps.Instanciate(pattern, container);
  if (!VekAssert(pattern)) return E_UNEXPECTED;
  VekDftVisPropertiesToolbox::SetLayer(pattern, 0, 0, 0);
  const VekIDrwMaterial_var material = content;
  if (!pattern->Supports(interfaceOfKind) || !material) return E_FAIL;
  if (HRESULT rc = SetDescription(pattern, description, container, startUp); FAILED(rc)) return rc;
  return material->SetDraftingInfo(name, "", pattern);
}

// As many as there are families of lines, and each a whole number up to the highest.
static std::optional<std::vector<long long>> ReadIntegers(SAFEARRAY* array, const char* name, int count,
                                                          double highest) {
  const auto numbers = ReadNumbers(array, name, count);
  if (!numbers) return std::nullopt;
  const bool areWhole = std::all_of(numbers->begin(), numbers->end(), [&](double number) {
    return number == std::floor(number) && number >= std::numeric_limits<int>::min() && number <= highest;
  });
  const std::string otherwise = std::string(name) + " must hold whole numbers, of 32 bits at most";
  if (!VekDemand(areWhole, otherwise.c_str())) return std::nullopt;
  return std::vector<long long>(numbers->begin(), numbers->end());
}

// Nobody draws lines that run together.
static bool IsPitch(double pitch) {
  constexpr double kNarrowest = 0.01;
  return VekDemand(pitch >= kNarrowest, "a pitch must be 0.01 mm or more");
}

HRESULT VekDrwMaterialDraftingDomainExt::CreateHatchingPattern(const char16_t* name, int count, double offset,
                                                               double angle, SAFEARRAY* pitchArray,
                                                               SAFEARRAY* lineTypeArray,
                                                               SAFEARRAY* thicknessArray,
                                                               SAFEARRAY* colorArray) {
  return Report(1, [&] {
    // Compared before anything is as large as a script says.
    const bool areAsMany =
        count > 0 && pitchArray && pitchArray->values.size() == static_cast<std::size_t>(count);
    if (!VekDemand(areAsMany, "each list needs as many numbers as there are families of lines") ||
        !AreFinite({offset, angle}))
      return E_FAIL;
    const auto pitches = ReadNumbers(pitchArray, "pitches");
    constexpr int kHighest = std::numeric_limits<int>::max();
    constexpr unsigned kWhite = std::numeric_limits<unsigned>::max();  // which is -1 to some languages
    const auto lineTypes = ReadIntegers(lineTypeArray, "lineTypes", count, kHighest),
               thicknesses = ReadIntegers(thicknessArray, "thicknesses", count, kHighest),
               colors = ReadIntegers(colorArray, "colors", count, kWhite);
    if (!pitches || !lineTypes || !thicknesses || !colors) return E_FAIL;
    if (!std::ranges::all_of(*pitches, IsPitch)) return E_FAIL;
    VekHatchingPattern description(count);
    for (int i = 0; i < count; ++i)
      description.SetHatch(i, offset, angle, (*pitches)[i], static_cast<int>((*lineTypes)[i]),
                           static_cast<int>((*thicknesses)[i]), static_cast<unsigned>((*colors)[i]));
    return Create("DfHatchingPattern", VekIDrwHatchingPattern::ClassId(), name, description);
  });
}

HRESULT VekDrwMaterialDraftingDomainExt::CreateDottingPattern(const char16_t* name, double pitch, int dots,
                                                              unsigned color, int shifted) {
  return Report(2, [&] {
    if (!AreFinite({pitch}) || !IsPitch(pitch)) return E_FAIL;
    VekDottingPattern description;
    description.SetDotting(pitch, dots, color, shifted);
    return Create("DfDottingPattern", VekIDrwDottingPattern::ClassId(), name, description);
  });
}

HRESULT VekDrwMaterialDraftingDomainExt::CreateColoringPattern(const char16_t* name, unsigned color) {
  return Report(3, [&] {
    VekColoringPattern description;
    description.SetColor(color);
    return Create("DfColoringPattern", VekIDrwColoringPattern::ClassId(), name, description);
  });
}

HRESULT VekDrwMaterialDraftingDomainExt::CreateNonePattern(const char16_t* name) {
  return Report(4, [&] {
    VekPatternVisu description;
    return Create("DfPattern", VekIDrwPattern::ClassId(), name, description);
  });
}
