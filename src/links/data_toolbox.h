// Services on the 3D data that views are made from.
#pragma once

#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"

class Vek4x4Matrix;

class VekDrwGenDataToolBox {
 public:
  // Of a product, a scene or a workspace filter; null for anything else.
  static VekIPrdObject_var FindRootProduct(const VekILinkableObject_var& object);
  static HRESULT Get4x4MatrixFromTransfo(const VekMathTransformation* transformation, Vek4x4Matrix& matrix);

  // ---- Who makes requests for products and representations
  // E_FAIL when the product has no discipline, or the usual one, "Design". `provider` may be null; it stays
  // empty when nobody serves the discipline.
  static HRESULT GetDiscipline(VekBaseUnknown* object, VekUnicodeString& discipline,
                               VekIDftGenRequestProvider** provider = nullptr);
  // S_OK for the disciplines that may also be served under their bare name.
  static HRESULT IsDisciplineWithoutPrefixAllowed(const VekUnicodeString& discipline);
  // Null on entry; a new list of the providers that serve every representation. They are looked up once.
  static HRESULT GetGenericProviders(VekBaseUnknown* object, const IID& iid,
                                     VekListValVekBaseUnknown_var** providers);
  // Those whose class names begin with the identifier.
  static HRESULT GetGenericProvidersFromIdentifier(const VekUnicodeString& identifier, const IID& iid,
                                                   VekListValVekBaseUnknown_var** providers);
  // Appends the extensions of the object's reference that answer the interface; E_FAIL when there is no
  // extension.
  static HRESULT QueryPLMExtensions(VekBaseUnknown* object, const IID& iid,
                                    VekListValVekBaseUnknown_var& extensions);
  // Appends the applications that took part in the last update of the context's view.
  static HRESULT GetRegisteredApplications(VekDftGenContext* context,
                                           VekListValVekBaseUnknown_var& applications);

  // S_OK for sheet metal, S_FALSE for another part.
  static HRESULT IsItASheetMetalPart(VekIPrdRepInstance* representation);
  static HRESULT GetPrdWorkMode(VekBaseUnknown* object, VekIPrdWorkMode_var& workMode);

  // ---- How far representations are loaded
  static HRESULT GetRepLoadingMode(VekIPLMNavRepOccurrence* representation, VekIPrdWorkMode::RepMode& mode);
  static HRESULT GetRepRefLoadingMode(VekIPsiRepresentationReference* representation,
                                      VekIPrdWorkMode::RepMode& mode);
  static HRESULT RetrieveLoadingModeRules(VekIPrdWorkMode::RepMode mode, VekOmbLoadingModeRuleSet& rules);
  // With an engine, the representation is only added to it, and the caller runs it; without one, `mode` is
  // needed.
  static HRESULT SwitchRepLoadingMode(VekIPrdObject* representation, VekIOmiSwitchEngine* engine,
                                      const VekIPrdWorkMode::RepMode* mode);
  // S_FALSE when there is no representation occurrence in the list.
  static HRESULT SwitchAllRepsLoadingMode(const VekListValVekBaseUnknown_var& representations,
                                          VekIPrdWorkMode::RepMode mode);
};
