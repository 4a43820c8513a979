// Products behind links, and how far their representations are loaded.
#include "links/data_toolbox.h"

#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "links/scene_services.h"
#include "platform/drafting/link_services.h"
#include "platform/part/naming.h"
#include "platform/runtime/events.h"

using Mode = VekIPrdWorkMode::RepMode;

VekIPrdObject_var VekDrwGenDataToolBox::FindRootProduct(const VekILinkableObject_var& object) {
  VekIPrdObject_var root;
  // The first interface that the object answers decides. A product whose root cannot be found
  // gives null and is not tried as a scene or filter.
  if (VekIPrdObject_var product = object)
    product->GetRootProduct(VekIPrdObject::ClassId(), root.ReceiveAny());
  else if (VekIPLMState_var scene = object)
    VekDftGenSceneServices::GetSceneRoot(scene, root);
  else if (VekIWSPPVS_var filter = object)
    VekDftGenPVSServices::GetPVSFilteredRoot(filter, root);
  return root;
}

HRESULT VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(const VekMathTransformation* transformation,
                                                      Vek4x4Matrix& matrix) {
  if (!transformation) return E_INVALIDARG;
  // The columns of the transformation become the axes. The translation is a vector, and adding it
  // to a point makes it the point that is passed as origin.
  matrix.SetComponents(transformation->GetColumn(1), transformation->GetColumn(2),
                       transformation->GetColumn(3), VekMathPoint() + transformation->GetVector());
  return S_OK;
}

HRESULT VekDrwGenDataToolBox::IsItASheetMetalPart(VekIPrdRepInstance* representation) {
  enum { kSheetMetal = 1, kOther = 2 };
  VekBaseUnknown_var data;
  // Each step needs the one before: the reference data of the representation, its document, then
  // the container of that document. A gap anywhere ends in E_FAIL, which means unknown, not
  // "another part".
  if (!representation ||
      FAILED(VekDftRepManagementToolbox::GetRepresentationReferenceData(representation, data.Receive())))
    return E_FAIL;
  VekILinkableObject_var linkable = data;
  VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
  // The type is tested first, so only documents of type "VekPart" are asked for a container.
  VekIBRepModeCont* container = document && document->GetType() == "VekPart"
                                    ? VekBRepModeServices::GetVekIBRepModeCont(document)
                                    : nullptr;
  int kind = 0;
  if (!container || FAILED(container->GetPartKind(&kind))) return E_FAIL;
  if (kind == kSheetMetal) return S_OK;
  // S_FALSE passes SUCCEEDED, so callers have to compare with S_OK to recognise sheet metal. A
  // kind other than 1 or 2, such as the initial 0, is E_FAIL.
  return kind == kOther ? S_FALSE : E_FAIL;
}

HRESULT VekDrwGenDataToolBox::GetPrdWorkMode(VekBaseUnknown* object, VekIPrdWorkMode_var& workMode) {
  // Cleared first, so that no handle from an earlier call passes for the answer; the handle alone
  // decides the result below.
  workMode = nullptr;
  if (!object) return E_INVALIDARG;
  VekDftGenNavigationServices::QueryItfOnReference(object, VekIPrdWorkMode::ClassId(), workMode.ReceiveAny());
  return workMode ? S_OK : E_FAIL;
}

// ---- Loading modes ----

HRESULT VekDrwGenDataToolBox::GetRepLoadingMode(VekIPLMNavRepOccurrence* representation, Mode& mode) {
  if (!representation) return E_INVALIDARG;
  PLMIRepresentationLoadMode_var loaded = representation;
  int value = 0;
  if (!loaded) return E_FAIL;
  HRESULT rc = loaded->GetLoadMode(&value);
  // Only 1 to 5 are taken over as modes. 0, which is also the initial value, and 6 both become
  // NotLoaded.
  mode = value >= 1 && value <= 5 ? Mode(value) : VekIPrdWorkMode::NotLoaded;
  return rc;
}

HRESULT VekDrwGenDataToolBox::GetRepRefLoadingMode(VekIPsiRepresentationReference* representation,
                                                   Mode& mode) {
  if (!representation) return E_INVALIDARG;
  VekIPsiRepRefRetrieveMode_var modes;
  int value = -1;
  if (FAILED(VekInstantiateComponent("VekPsiRepRefRetrieveMode", VekIPsiRepRefRetrieveMode::ClassId(),
                                     modes.ReceiveAny())) ||
      FAILED(modes->GetRetrieveMode(representation, &value)))
    return E_FAIL;
  // Here 0 is accepted as well. Outside 0 to 5, `mode` keeps what the caller put in, so it should
  // be initialised before the call.
  if (value >= 0 && value <= 5) mode = Mode(value);
  return S_OK;
}

HRESULT VekDrwGenDataToolBox::RetrieveLoadingModeRules(Mode mode, VekOmbLoadingModeRuleSet& rules) {
  using Rules = VekOmbLoadingModeRuleSet;
  switch (mode) {
    case VekIPrdWorkMode::VisualisationMode:
      return rules.ApplyPredefinedRules(Rules::Mode1);
    case VekIPrdWorkMode::EditionMode:
      return rules.ApplyPredefinedRules(Rules::Mode5);
    case VekIPrdWorkMode::NothingAskedFor:
      return rules.ApplyPredefinedRules(Rules::Mode3);
    case VekIPrdWorkMode::SpecialVisualisationMode:
      return rules.ApplyPredefinedRules(Rules::Mode2);
    // The one mode without a predefined set; its rules are put together below the switch.
    case VekIPrdWorkMode::GeometryMode:
      break;
    default:
      return rules.ApplyPredefinedRules(Rules::Mode0);
  }
  // Parts come with their geometry, everything else as it can be seen.
  const VekOmbConstants& texts = omb_cst();
  // Representations of this type get the geometry mode, with the edition mode as alternative. The
  // default rule added last covers the other types.
  VekOmbLoadingModeByTypeRule parts(texts.representationType, texts.geometryMode);
  parts.AddAlternativeLoadingMode(texts.editionMode);
  rules.AddALoadingModeRule(parts);
  rules.AddALoadingModeRule(VekOmbDefaultLoadingModeRule(texts.visualisationMode));
  return S_OK;
}

namespace {

// Null when the session gives no engine, so callers have to test it. The rules are set before any
// object is added.
VekIOmiSwitchEngine_var CreateEngine(Mode mode) {
  VekIOmiSwitchEngine_var engine;
  VekOmbSwitchSessionService().CreateSwitchEngine(engine.Receive());
  VekOmbLoadingModeRuleSet rules;
  VekDrwGenDataToolBox::RetrieveLoadingModeRules(mode, rules);
  if (engine) engine->SetRules(rules);
  return engine;
}

// The engine must already hold its objects, since the operations are computed from them.
HRESULT Run(const VekIOmiSwitchEngine_var& engine) {
  VekListPtrVekOmbSwitchOperation operations;
  HRESULT rc = engine->ComputeOperations(operations);
  if (SUCCEEDED(rc)) rc = engine->Run(operations);
  // The operations belong to this function and are deleted on failure too, including any that were
  // computed before an error.
  for (VekOmbSwitchOperation* operation : operations) delete operation;
  return rc;
}

// The load mode sits on the reference, not on the occurrence or instance, so both ways lead there.
// Null when the object is neither, or its reference does not answer the interface.
VekIPsiRepresentationLoadMode_var LoadModeOf(VekBaseUnknown* representation) {
  VekIPsiRepresentationLoadMode_var loaded;
  if (VekIPLMNavRepOccurrence_var occurrence = representation)
    occurrence->GetRepReference(VekIPsiRepresentationLoadMode::ClassId(), loaded.ReceiveAny());
  else if (VekIPrdObject_var object = representation)
    object->GetReference(VekIPsiRepresentationLoadMode::ClassId(), loaded.ReceiveAny());
  return loaded;
}

}  // namespace

HRESULT VekDrwGenDataToolBox::SwitchRepLoadingMode(VekIPrdObject* representation, VekIOmiSwitchEngine* engine,
                                                   const Mode* mode) {
  // A given engine takes precedence: `mode` is then not read and may be null.
  if (!representation || (!engine && !mode)) return E_INVALIDARG;
  VekIPsiRepresentationLoadMode_var loaded = LoadModeOf(representation);
  VekIOmiSwitchEngine_var used = engine;
  if (!used) used = CreateEngine(*mode);
  if (!loaded || !used) return E_FAIL;
  HRESULT rc = used->AddObject(loaded);
  // A caller's engine is not run here, so several representations can be gathered in it and
  // switched together. An engine made here would be lost on return and is run at once.
  return engine || FAILED(rc) ? rc : Run(used);
}

HRESULT VekDrwGenDataToolBox::SwitchAllRepsLoadingMode(const VekListValVekBaseUnknown_var& representations,
                                                       Mode mode) {
  if (!representations.Size()) return S_FALSE;
  VekIOmiSwitchEngine_var engine = CreateEngine(mode);
  if (!engine) return E_FAIL;
  int added = 0;
  for (const VekBaseUnknown_var& representation : representations) {
    // Other objects are passed over, although LoadModeOf would also accept a product.
    VekIPsiRepresentationLoadMode_var loaded = VekIPLMNavRepOccurrence_var(representation)
                                                   ? LoadModeOf(representation)
                                                   : VekIPsiRepresentationLoadMode_var();
    // A representation that the engine refuses does not stop the others; it is just not counted.
    if (loaded && SUCCEEDED(engine->AddObject(loaded))) ++added;
  }
  // One run serves the whole list. If nothing was added, the engine is not run, and S_FALSE says
  // that nothing was switched.
  return added ? Run(engine) : S_FALSE;
}
