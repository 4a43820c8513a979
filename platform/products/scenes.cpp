#include <unordered_map>

#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/choices.h"
#include "platform/products/filters.h"
#include "platform/products/kept_choices.h"

namespace {

constexpr char kChanges[] = "Changes", kOccurrence[] = "Occurrence", kPosition[] = "Position",
               kLooks[] = "Looks";

}  // namespace

VEK_FEATURE_TYPES(scenes, {.name = "USM_State", .attributes = {{kChanges, VekComponentAttribute, true}}},
                  {.name = "PrdSceneChange",
                   .attributes = {{kOccurrence, VekStringAttribute},
                                  {kPosition, VekRealAttribute, true},
                                  {kLooks, VekStringAttribute}}})

// From what keeps the scenes of a product to the product.
class VekPrdSceneSupport : public VekIDMUPersistencySupport {
  VEK_COMPONENT(VekPrdSceneSupport)
 public:
  HRESULT GetSupportedObject(VekBaseUnknown** product) override {
    const VekBaseUnknown_var supported = VekFindChoosingProduct(GetImpl(0));
    return supported ? supported.GiveTo(product) : E_FAIL;
  }
};
VEK_EXTENSION(VekPrdSceneSupport, VekCodeExtension, "PrdChoices")
VEK_ANSWERS(VekPrdSceneSupport, VekIDMUPersistencySupport)

// ---- A scene ----

static VekMathTransformation ReadPosition(const VekRawColldouble& coefficients) {
  VekMathTransformation position;
  double values[12];
  for (int i = 0; i < 12; ++i) values[i] = coefficients[i + 1];
  position.SetCoef(values);
  return position;
}

class VekPrdScene : public VekIPLMState {
  VEK_COMPONENT(VekPrdScene)
 public:
  HRESULT GetState(int* state) override {
    if (!state) return E_INVALIDARG;
    *state = VekFields(GetImpl(0)).GetFeatures(kChanges).Size();
    return S_OK;
  }
  HRESULT HasState(VekIPLMNavOccurrence* occurrence, int) override {
    return FindChange(occurrence) ? S_OK : E_FAIL;
  }
  HRESULT IsShown(VekBaseUnknown* object, int* shown) override {
    if (!shown) return E_INVALIDARG;
    VekShowAttribut show = VekShown;
    LooksOf(FindChange(object)).GetShowAttr(show);
    *shown = show != VekHidden;
    return S_OK;
  }
  HRESULT GetPosition(VekBaseUnknown* object, VekMathTransformation** position) override {
    if (!position) return E_INVALIDARG;
    *position = nullptr;
    const VekRawColldouble moved = VekFields(FindChange(object)).GetDoubles(kPosition);
    if (moved.Size() != 12) return E_FAIL;
    *position = new VekMathTransformation(ReadPosition(moved));
    return S_OK;
  }
  // What is no occurrence stands where the product does.
  HRESULT GetTransformation(VekBaseUnknown* object, VekMathTransformation& position) override {
    position = {};
    for (auto* place = AsPlace(object); place; place = place->GetFather()) {
      VekMathTransformation* moved = nullptr;
      GetPosition(place, &moved);
      const std::unique_ptr<VekMathTransformation> owned(moved);
      auto* instance = dynamic_cast<VekPrdInstance*>(place->GetRelated());
      if (moved)
        position = *moved * position;
      else if (instance)
        position = instance->GetPlacement() * position;
    }
    return S_OK;
  }
  HRESULT GetVisProperties(VekIPLMNavOccurrence* occurrence, int kind, int,
                           VekVisPropertiesValues& values) override {
    return values.Take(LooksOf(FindChange(occurrence)), kind) ? S_OK : E_FAIL;
  }

  // What it says of an occurrence; null when it says nothing.
  VekISpecObject_var FindChange(VekBaseUnknown* object) {
    VekPrdPlace* place = AsPlace(object);
    if (!place) return nullptr;
    const VekISpecObject_var scene = GetImpl(0);
    if (stamp_ != scene->GetUpdateStamp()) {  // a view asks for thousands of occurrences
      changes_.clear();
      for (const VekISpecObject_var& change : VekFields(scene).GetFeatures(kChanges))
        if (VekPrdPlace_var changed = VekFindNamedOccurrence(VekFindChoosingProduct(scene),
                                                             VekFields(change).GetString(kOccurrence)))
          changes_[changed] = {changed, change};
      stamp_ = scene->GetUpdateStamp();
    }
    const auto found = changes_.find(place);
    return found == changes_.end() ? VekISpecObject_var() : found->second.second;
  }
  // Takes the place of what it said before; null says nothing any more. Without reading all others anew.
  void ReplaceChange(VekBaseUnknown* object, const VekISpecObject_var& change) {
    const VekISpecObject_var scene = GetImpl(0);
    const VekPrdPlace_var place = AsPlace(object);
    if (VekISpecObject_var old = FindChange(place)) VekDibProtectedServices::DeleteSpecAndConnection(old);
    changes_.erase(place);
    if (change) {
      VekFields(scene).AddFeature(kChanges, change);
      changes_[place] = {place, change};
    }
    stamp_ = scene->GetUpdateStamp();
  }

 private:
  static VekPrdPlace* AsPlace(VekBaseUnknown* object) {
    return object ? dynamic_cast<VekPrdPlace*>(object->GetImpl()) : nullptr;
  }
  static VekVisPropertiesValues LooksOf(const VekISpecObject_var& change) {
    return VekVisPropertiesValues::FromText(VekFields(change).GetString(kLooks).ToStdString());
  }

  int stamp_ = -1;  // of the scene when the changes were read
  std::unordered_map<VekPrdPlace*, std::pair<VekPrdPlace_var, VekISpecObject_var>> changes_;
};
VEK_EXTENSION(VekPrdScene, VekDataExtension, "USM_State")
VEK_ANSWERS(VekPrdScene, VekIPLMState)

int VekUSMTimeStampServices::GetTimeStamp(VekIPLMNavOccurrence* occurrence) const {
  auto* scene = dynamic_cast<VekPrdScene*>(scene_);
  const VekISpecObject_var change = scene ? scene->FindChange(occurrence) : VekISpecObject_var();
  return change ? change->GetUpdateStamp() : 0;
}

// ---- As hosts make them ----

VekBaseUnknown_var VekChoiceServices::AddScene(VekIPrdObject* root, const VekUnicodeString& name) {
  auto* product = root ? dynamic_cast<VekPrdReference*>(root->GetImpl()) : nullptr;
  return product ? VekAddChoice(product, "Scenes", "USM_State", name) : VekISpecObject_var();
}

HRESULT VekChoiceServices::SetInScene(VekBaseUnknown* object, VekBaseUnknown* occurrence,
                                      const VekSceneChange& change) {
  const VekISpecObject_var scene = object;
  auto* state = VekSysDynamicCast<VekPrdScene>(VekIPLMState_var(object));
  const VekUnicodeString name = VekNameOccurrence(VekFindChoosingProduct(scene), occurrence);
  if (!state || name.IsEmpty()) return E_INVALIDARG;
  if (!change.position && change.looks.IsEmpty()) {
    state->ReplaceChange(occurrence, nullptr);
    return S_OK;
  }

  VekISpecObject_var added;
  VekOsmSUHandler("PrdSceneChange").Instanciate(added, scene->GetFeatContainer());
  const VekFields fields(added);
  fields.SetString(kOccurrence, name);
  if (!change.looks.IsEmpty()) fields.SetString(kLooks, VekUnicodeString(change.looks.ToText()));
  if (change.position) {
    double coefficients[12];
    change.position->GetCoef(coefficients);
    VekRawColldouble values;
    for (double coefficient : coefficients) values.Append(coefficient);
    fields.SetDoubles(kPosition, values);
  }
  state->ReplaceChange(occurrence, added);
  return S_OK;
}
