// Who else contributes to the requests of a 3D source. Contributors are found by names of late types, so that
// nothing is linked to them.
#include <algorithm>

#include "links/data_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/knowledge/knowledge.h"
#include "platform/products/components.h"
#include "platform/runtime/documents.h"

namespace {

using Objects = VekListValVekBaseUnknown_var;

// The reference behind an instance or occurrence, also of a representation; anything else is its own.
VekBaseUnknown_var ReferenceOf(VekBaseUnknown* object) {
  // Only an instance or occurrence is asked. For a reference, or when the call gives nothing,
  // `reference` stays null and the object itself comes back at the end.
  VekBaseUnknown_var reference;
  VekIPrdObject_var product = object;
  if (product && !product->IsReference()) product->GetReference(IID_IUnknown, reference.ReceiveAny());
  VekIPLMNavRepOccurrence_var representation = object;
  if (!reference && representation) representation->GetRepReference(IID_IUnknown, reference.ReceiveAny());
  return reference ? reference : VekBaseUnknown_var(object);
}

// The names come from drawings and products: null for one that nobody declared.
VekBaseUnknown_var MakeOfLateType(const VekUnicodeString& name) {
  const std::string text = name.ToStdString();
  return VekLateType::IsKnown(text.c_str()) ? new VekObject(text.c_str()) : nullptr;
}

// Returns copies of the names, so that the list made by the meta class can be freed here. No list
// at all gives an empty vector.
std::vector<VekUnicodeString> ListClasses(const char* interfaceName, const std::string& prefix) {
  std::unique_ptr<VekListValVekUnicodeString> all(VekMetaClass::ListOfSupportingClasses(interfaceName));
  std::vector<VekUnicodeString> names;
  if (all)
    std::copy_if(all->begin(), all->end(), std::back_inserter(names),
                 [&](const VekUnicodeString& name) { return name.ToStdString().starts_with(prefix); });
  return names;
}

// A new list of the late types that answer the interface, when there are any.
HRESULT ListProviders(const std::vector<VekUnicodeString>& lateTypes, const IID& iid, Objects** providers) {
  // Held by a unique_ptr until something is found: on E_FAIL the list is freed and `*providers`
  // stays as it was. On success the caller owns it.
  auto found = std::make_unique<Objects>();
  for (const VekUnicodeString& name : lateTypes) {
    // An interface can be asked of an object, not of a name, so one is made of each type; those
    // that do not answer are left out.
    VekBaseUnknown_var provider = new VekObject(name.ToStdString().c_str());
    if (provider->Supports(iid)) found->Append(provider);
  }
  if (!found->Size()) return E_FAIL;
  *providers = found.release();
  return S_OK;
}

}  // namespace

// The discipline is read from the reference, so instances of one product share it. It is written
// even when the call fails: a product of "Design" gives back that word together with E_FAIL. S_OK
// means that there is a discipline, not that a provider was found, so whoever passes `provider`
// must look at it afterwards.
HRESULT VekDrwGenDataToolBox::GetDiscipline(VekBaseUnknown* object, VekUnicodeString& discipline,
                                            VekIDftGenRequestProvider** provider) {
  if (!object) return E_INVALIDARG;
  discipline = "";
  VekIPsiPLMProperties_var properties = ReferenceOf(object);
  VekIValue_var value;
  if (properties && SUCCEEDED(properties->GetValue("V_discipline", value.Receive())))
    discipline = value->AsString();
  if (discipline.IsEmpty() || discipline == "Design") return E_FAIL;
  if (!provider) return S_OK;

  // For "HVAC_Part" the type "DftGenDiscipline_HVAC_Part" is tried first, then plain "HVAC_Part",
  // since the list below has it. A value outside the list stops after the prefixed name, so that
  // it does not create an unrelated late type that happens to have the same name.
  VekIDftGenRequestProvider_var found = MakeOfLateType(VekUnicodeString("DftGenDiscipline_") + discipline);
  if (!found && IsDisciplineWithoutPrefixAllowed(discipline) == S_OK) found = MakeOfLateType(discipline);
  if (found) found.GiveTo(provider);
  return S_OK;
}

// S_OK is 0, so the answer must be compared and not used as a bool. A name added to this list lets
// GetDiscipline create a late type of just that name, without the prefix.
HRESULT VekDrwGenDataToolBox::IsDisciplineWithoutPrefixAllowed(const VekUnicodeString& discipline) {
  static const char* const kDisciplines[] = {"SharedSupportPart",
                                             "SharedEqtAndSystemPart",
                                             "SharedEquipmentPart",
                                             "HarnessBundle",
                                             "ElectricalBranchGeometry",
                                             "ElecPart",
                                             "Piping_Rigid_Pipe",
                                             "Piping_Flexible_Pipe",
                                             "Piping_Part",
                                             "Piping_Spool",
                                             "Piping_Insulation",
                                             "HVAC_Rigid_Duct",
                                             "HVAC_Flexible_Duct",
                                             "HVAC_Part",
                                             "HVAC_Spool",
                                             "Raceway_Tray",
                                             "Raceway_Part",
                                             "Raceway_Spool",
                                             "Structure_Plate",
                                             "Structure_Panel",
                                             "Structure_System",
                                             "Structure_Stiffener",
                                             "Structure_Member",
                                             "Structure_StiffenerOnFreeEdge",
                                             "AgtSystem",
                                             "AgtComponent",
                                             "SPP_SpaceRef",
                                             "SSM_DesignSpaceRef",
                                             "SSM_ManufacturingSpaceRef",
                                             "BeadFastener",
                                             "SpotFastener",
                                             "ErgoHuman",
                                             "Worker",
                                             "Organizational",
                                             "Robot",
                                             "NCMachine",
                                             "Inspect",
                                             "ToolDevice",
                                             "Storage",
                                             "Transport",
                                             "Conveyor",
                                             "ControlDevice",
                                             "UserDefined",
                                             "TEST_2DL_AS_SYMBOLIC_REP"};
  return std::ranges::any_of(kDisciplines, [&](const char* allowed) { return discipline == allowed; })
             ? S_OK
             : E_FAIL;
}

HRESULT VekDrwGenDataToolBox::GetGenericProviders(VekBaseUnknown* object, const IID& iid,
                                                  Objects** providers) {
  // `*providers` must be null on entry, so that a list the caller still owns is not overwritten
  // and lost.
  if (!object || !providers || *providers) return E_INVALIDARG;
  if (!VekIPLMNavRepOccurrence_var(object) && !VekIPLMNavRepInstance_var(object)) return E_FAIL;
  // Scanned at the first call and kept until the process ends, so types declared later are not
  // seen. `iid` has no part in this list, which lets one scan serve different interfaces;
  // ListProviders checks `iid` on each call.
  static const std::vector<VekUnicodeString> known =
      ListClasses("VekIDftGenRequestProvider", "DftGenRepresentationProvider_");
  return ListProviders(known, iid, providers);
}

// The identifier is the beginning of the type names, not a whole name: "Abc" would find both
// "AbcOne" and "AbcTwo". The names depend on it, so they are listed anew on each call, unlike in
// GetGenericProviders.
HRESULT VekDrwGenDataToolBox::GetGenericProvidersFromIdentifier(const VekUnicodeString& identifier,
                                                                const IID& iid, Objects** providers) {
  if (!providers || *providers) return E_INVALIDARG;
  // No other interface is served this way.
  constexpr char kEdition[] = "VekIDftGenPersistentApplicativeInfoEdition";
  const char* interfaceName = iid == GUID::FromName(kEdition) ? kEdition : "";
  return ListProviders(ListClasses(interfaceName, identifier.ToStdString()), iid, providers);
}

// Appends to `extensions` without emptying it. The answer tells whether the reference has
// extensions at all: with three of them and none that supports `iid`, it is S_OK and nothing is
// appended. Look at the list to know whether one was found.
HRESULT VekDrwGenDataToolBox::QueryPLMExtensions(VekBaseUnknown* object, const IID& iid,
                                                 Objects& extensions) {
  if (!object) return E_INVALIDARG;
  Objects all;
  VekWMMPExtendable(ReferenceOf(object)).ListExtensions(all);
  for (const VekBaseUnknown_var& extension : all)
    if (extension && extension->Supports(iid)) extensions.Append(extension);
  return all.Size() ? S_OK : E_FAIL;
}

// Each key registered in the view is taken as the name of a late type, and undeclared ones are
// skipped: of two keys with one known, one application is appended and the answer is S_OK. E_FAIL
// when none is known.
HRESULT VekDrwGenDataToolBox::GetRegisteredApplications(VekDftGenContext* context, Objects& applications) {
  if (!context) return E_INVALIDARG;
  VekIDftGenView_var view;
  // The answer is not looked at: without a view `browser` is null as well, and the test below
  // gives E_FAIL.
  VekDftGenContextToolbox::GetGenerativeView(context, view.Receive());
  VekIDftGenUpdateRegisterBrowser_var browser = view;
  if (!browser) return E_FAIL;
  VekListValVekUnicodeString keys;
  browser->ListRegisteredKeys(keys);
  HRESULT answer = E_FAIL;
  for (const VekUnicodeString& key : keys)
    if (VekBaseUnknown_var application = MakeOfLateType(key)) {
      applications.Append(application);
      answer = S_OK;
    }
  return answer;
}
