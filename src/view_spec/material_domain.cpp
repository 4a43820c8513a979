// What materials keep about drawings: each drafting material names the pattern of its cut faces. The
// drawing's root has one manager for them, with a pattern for materials that say nothing.
#include <memory>

#include "platform/drafting/patterns.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/material/material.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/object_services.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/properties.h"
#include "view_spec/hatching_choice.h"

namespace {

// Takes the drafting data of a material in one go. The result code of the read is dropped, so
// whoever uses this tests `pattern`, which is null for a null material.
struct DraftingInfo {
  VekUnicodeString name, text;
  VekISpecObject_var pattern;

  explicit DraftingInfo(const VekIDrwMaterial_var& material) {
    if (material) material->GetDraftingInfo(name, text, pattern);
  }
  // Null when there is no pattern.
  std::unique_ptr<VekPatternVisu> Describe() const {
    // The assignment asks the object for its pattern interface and gives null when there is no
    // object or it does not answer. The description belongs to the caller, so it outlives this
    // struct, as Compare and Dump need: they call this on a temporary.
    VekIDrwPattern_var described = pattern;
    return std::unique_ptr<VekPatternVisu>(described ? described->GetDescription() : nullptr);
  }
};

bool IsThere(const VekBaseUnknown* object, const char* source, int line) {
  if (!object) VekAssertionFailed("ON POINTER ", "NULL handler", source, line);
  return object != nullptr;
}

}  // namespace

// ---- The manager ----

class VekDrwMaterialDomainRelay : public VekIMaterialDomainRelay {
  VEK_COMPONENT(VekDrwMaterialDomainRelay)
 public:
  HRESULT FindOrCreateDomainManager(const VekUnicodeString& type) override;
  HRESULT GetDomainManager(const VekUnicodeString& type, VekISpecObject** manager) override;

 private:
  VekISpecAttribute_var Managers() { return VekISpecObject_var(GetImpl(0))->GetAttribute("FeatList"); }
  HRESULT GiveDefaultPattern(const VekISpecObject_var& manager);
};
VEK_EXTENSION(VekDrwMaterialDomainRelay, VekDirectExtension, "DraftingRootFeature")
VEK_ANSWERS(VekDrwMaterialDomainRelay, VekIMaterialDomainRelay)

HRESULT VekDrwMaterialDomainRelay::FindOrCreateDomainManager(const VekUnicodeString& type) {
  const VekISpecObject_var root = GetImpl(0);
  const VekISpecAttribute_var managers = Managers();
  // An empty list and a list of one go on; two or more are refused, since GetDomainManager could
  // not say which is meant.
  if (!managers || managers->GetListSize() > 1) return E_FAIL;
  const VekISpecObject_var present = managers->GetSpecObject(1);
  // A manager of a derived type will do as well. It is left as it is: only a manager made below
  // gets a default pattern.
  if (present && present->IsSubTypeOf(type)) return S_OK;
  VekISpecObject_var manager;
  const VekIContainer_var container = root->GetFeatContainer();
  // The new manager is made before the old one goes, so a failure here leaves the root as it was.
  if (!container || FAILED(VekOsmSUHandler(type, "", "DraftCatalog.feat").Instanciate(manager, container)))
    return E_FAIL;
  // A manager of another type gives way, because GetDomainManager accepts a list of exactly one.
  if (present) root->Remove(present, 0);
  managers->SetSpecObject(manager);
  return GiveDefaultPattern(manager);
}

// Makes a hatching in the container of the manager, fills it from a description and stores it as
// "Default". The manager must answer VekIDrwMaterial for that, just as a material does.
HRESULT VekDrwMaterialDomainRelay::GiveDefaultPattern(const VekISpecObject_var& manager) {
  constexpr char kSource[] = "VekDrwMaterialDomainRelay";
  const VekIContainer_var container = manager->GetFeatContainer();
  const VekOsmSUHandler startUps("DfHatchingPattern", "", "DraftCatalog.feat");
  VekISpecObject_var pattern, startUp;
  if (!IsThere(container, kSource, 121)) return E_UNEXPECTED;
  // Two things come from the catalogue: the start-up, which SetFromDescription wants at the end,
  // and an instance of it to be filled. The pointers are checked below in place of the result
  // codes.
  startUps.RetrieveSU(startUp);
  startUps.Instanciate(pattern, container);
  if (!IsThere(pattern, kSource, 130) || !IsThere(startUp, kSource, 131)) return E_UNEXPECTED;
  VekDftVisPropertiesToolbox::SetLayer(pattern, 0, 0, 0);

  VekUnicodeString unused;
  double angle = 45;
  VekDftGenPatternsToolbox::GetNextPatternToUse(nullptr, unused, angle);
  VekHatchingPattern description("Pattern", 1);
  // The only hatch of the description, at index 0. The arguments run as in GetHatch, which Dump
  // calls: offset 0, the angle, pitch 5, then 1 each for line type, thickness and colour.
  description.SetHatch(0, 0, angle, 5, 1, 1, 1);
  VekIDrwHatchingPattern_var hatching = pattern;
  VekIDrwMaterial_var material = manager;
  if (!hatching || !material) return E_FAIL;
  hatching->SetFromDescription(&description, container, startUp);
  return material->SetDraftingInfo("Default", "", pattern);
}

HRESULT VekDrwMaterialDomainRelay::GetDomainManager(const VekUnicodeString& type, VekISpecObject** manager) {
  if (!manager) return E_INVALIDARG;
  *manager = nullptr;
  const VekISpecAttribute_var managers = Managers();
  if (!managers || managers->GetListSize() != 1) return E_FAIL;
  const VekISpecObject_var found = managers->GetSpecObject(1);
  found.GiveTo(manager);
  // An empty `type` takes the manager whatever it is. Any other must equal its type exactly, so a
  // derived one, which FindOrCreateDomainManager lets pass, is E_FAIL here.
  return type.IsEmpty() || (found && found->GetType() == type) ? S_OK : E_FAIL;
}

// Nothing is to be prepared when a representation gets its first material.
class VekDrwMaterialDomainSimRepInitialization : public VekISimRepInitialization {
  VEK_COMPONENT(VekDrwMaterialDomainSimRepInitialization)
 public:
  HRESULT InitializeReference(VekBaseUnknown*) override { return S_OK; }
  HRESULT InitializeContainer(VekBaseUnknown*) override { return S_OK; }
  HRESULT InitializeRoot(VekBaseUnknown*) override { return S_OK; }
  void BeforeInitialization(VekBaseUnknown*) override {}
  void AfterInitialization(VekBaseUnknown*) override {}
};
VEK_EXTENSION(VekDrwMaterialDomainSimRepInitialization, VekDataExtension, "DraftingRootFeature")
VEK_ANSWERS(VekDrwMaterialDomainSimRepInitialization, VekISimRepInitialization)

class VekDrwMaterialDomainManagerInfo : public VekMatDomainInfoAdapter {
  VEK_COMPONENT(VekDrwMaterialDomainManagerInfo, VekMatDomainInfoAdapter)
 public:
  HRESULT GetRootType(VekUnicodeString& lateType) override {
    lateType = "DraftingRootFeature";
    return S_OK;
  }
  HRESULT GetCatalogName(VekUnicodeString& name) override {
    name = "DraftGenK3Catalog.feat";
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwMaterialDomainManagerInfo, VekCodeExtension, "Drafting_MaterialDomainManager")
VEK_ANSWERS(VekDrwMaterialDomainManagerInfo, VekIMaterialDomainInfo)

class VekDrwMaterialDomainAuthoring : public VekMaterialDomainAuthoringAdaptor {
  VEK_COMPONENT(VekDrwMaterialDomainAuthoring, VekMaterialDomainAuthoringAdaptor)
 public:
  // Gives the target the name, text and pattern of the source. The pattern is duplicated rather
  // than shared, so a later change to the hatching of one material does not reach the other.
  HRESULT CopyDomain(VekIMaterialReference* source, VekIMaterialReference* target) override;
};
VEK_EXTENSION(VekDrwMaterialDomainAuthoring, VekCodeExtension, "Drafting_MaterialDomainManager")
VEK_ANSWERS(VekDrwMaterialDomainAuthoring, VekIMaterialDomainAuthoring)

HRESULT VekDrwMaterialDomainAuthoring::CopyDomain(VekIMaterialReference* source,
                                                  VekIMaterialReference* target) {
  constexpr char kType[] = "DrwFeatureMaterial", kCatalog[] = "VekDrwMaterialDomainAuthoring";
  VekISpecObject_var from, to;
  if (!source || !target) return E_INVALIDARG;
  if (FAILED(source->GetDomainFeature(kType, from.Receive())) ||
      FAILED(target->GetDomainFeature(kType, to.Receive())))
    return E_FAIL;
  const VekIContainer_var container = to->GetFeatContainer();
  if (!IsThere(container, kCatalog, 68)) return E_UNEXPECTED;
  VekIDrwMaterial_var material = to;
  const DraftingInfo info{VekIDrwMaterial_var(from)};
  // A source without a pattern ends here, before anything is made, and the target keeps what it
  // had.
  if (!material || !info.pattern) return E_FAIL;
  const VekISpecObject_var copy =
      InstanciateForCopy(info.pattern, "", container, VekISpecObject::ClassName());
  VekIDrwPattern_var original = info.pattern, named = copy;
  VekUnicodeString name;
  // Renaming is optional: if the name cannot be read, the copy keeps the one it came with and is
  // still stored.
  if (original && named && SUCCEEDED(original->GetName(name)))
    named->SetName(VekMsgCatalog::BuildMessage(kCatalog, "VekDrwMaterialDomainAuthoring.PatternName.Copy") +
                   name);
  return material->SetDraftingInfo(info.name, info.text, copy);
}

// ---- Each material ----

class VekDrwMaterialDomainContent : public VekMaterialDomainContentAdaptor {
  VEK_COMPONENT(VekDrwMaterialDomainContent, VekMaterialDomainContentAdaptor)
};
VEK_EXTENSION(VekDrwMaterialDomainContent, VekDataExtension, "DrwFeatureMaterial")
VEK_ANSWERS(VekDrwMaterialDomainContent, VekIMaterialDomainContent)

// Equal are materials that look alike, whatever their names.
class VekDrwMaterialDomainCompare : public VekMatDomainCompareAdaptor {
  VEK_COMPONENT(VekDrwMaterialDomainCompare, VekMatDomainCompareAdaptor)
 public:
  HRESULT Compare(VekBaseUnknown* other, unsigned char& equal) override {
    if (!other) return E_FAIL;
    const auto ours = DraftingInfo(GetImpl(0)).Describe(), theirs = DraftingInfo(other).Describe();
    // Without a pattern there is nothing to compare, so two materials that both lack one count as
    // different. That is still S_OK, for the answer is in `equal`.
    equal = ours && theirs && theirs->IsEqual(*ours);
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwMaterialDomainCompare, VekDirectExtension, "DrwFeatureMaterial")
VEK_ANSWERS(VekDrwMaterialDomainCompare, VekIMatDomainCompare)

class VekDrwMaterialFeatureIcon : public VekIIcon {
  VEK_COMPONENT(VekDrwMaterialFeatureIcon)
 public:
  HRESULT GetIconName(VekUnicodeString& name) override {
    name = "I_DrwMaterialIcon.bmp";
    return S_OK;
  }
  HRESULT SetIconName(const VekUnicodeString&) override { return E_FAIL; }
};
VEK_EXTENSION(VekDrwMaterialFeatureIcon, VekDirectExtension, "DrwFeatureMaterial")
VEK_ANSWERS(VekDrwMaterialFeatureIcon, VekIIcon)

// The numbers of the pattern in a row: older materials are told apart by them.
class VekDrwMaterialK2AttrDump : public VekMatK2AttributeDumpAdaptor {
  VEK_COMPONENT(VekDrwMaterialK2AttrDump, VekMatK2AttributeDumpAdaptor)
 public:
  // Appends to `text` without clearing it, and puts nothing between the numbers. Their order and
  // count are therefore the format: to change either gives a material another text than it had
  // before.
  HRESULT Dump(VekUnicodeString& text) override;
};
VEK_EXTENSION(VekDrwMaterialK2AttrDump, VekDirectExtension, "DrwFeatureMaterial")
VEK_ANSWERS(VekDrwMaterialK2AttrDump, VekIMatK2AttributeDump)

HRESULT VekDrwMaterialK2AttrDump::Dump(VekUnicodeString& text) {
  const std::unique_ptr<VekPatternVisu> pattern = DraftingInfo(GetImpl(0)).Describe();
  auto write = [&](auto... numbers) { ((text += VekUnicodeString().BuildFromNum(numbers)), ...); };
  unsigned color = 0;
  // The casts sort out the kind of pattern. On a null pattern they give null, the last branch
  // tests it again, and `text` stays as it was with S_OK.
  if (auto* hatching = dynamic_cast<VekHatchingPattern*>(pattern.get())) {
    // The count goes first, then six numbers a hatch: two hatches write 1 + 2 * 6 = 13 numbers.
    write(hatching->GetNbHatches());
    for (int i = 0; i < hatching->GetNbHatches(); ++i) {
      double offset, angle, pitch;
      int lineType, thickness;
      hatching->GetHatch(i, offset, angle, pitch, lineType, thickness, color);
      write(offset, angle, pitch, lineType, thickness, static_cast<int>(color));
    }
  } else if (auto* dotting = dynamic_cast<VekDottingPattern*>(pattern.get())) {
    double pitch;
    int dots, shifted;
    dotting->GetDotting(pitch, dots, color, shifted);
    write(pitch, dots, static_cast<int>(color), shifted);
  } else if (auto* coloring = dynamic_cast<VekColoringPattern*>(pattern.get())) {
    write(static_cast<int>(coloring->GetColor()));
  } else if (double image[4]; pattern && SUCCEEDED(pattern->GetImage(image))) {
    // The second value goes before the first. That order is part of the text, so it must not be
    // tidied.
    write(image[1], image[0], image[2], image[3]);
  }
  return S_OK;
}
