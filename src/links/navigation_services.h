// Questions to the product structure below what a view shows.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/links.h"
#include "platform/products/loading.h"
#include "platform/runtime/values.h"

VEK_HANDLES(VekIValue);

// Lists are appended to. S_OK when they hold something afterwards.
class VekDftGenNavigationServices {
 public:
  // The representations just below the product that a view shows under the policy. Policies 0 and 1 keep
  // those that have the attribute, and that value when one is given; without name those whose nature is
  // "Definition".
  static HRESULT GetFavoriteRepInstancesFromProduct(const VekIPrdObject_var& product,
                                                    VekListValVekBaseUnknown_var& representations,
                                                    vekDftGenRepPolicy policy,
                                                    const VekString* name = nullptr,
                                                    VekIValue* value = nullptr);
  // The same as links.
  static HRESULT GetFavoriteRepInstancesFromPrdObject(const VekIPrdObject_var& product,
                                                      VekListValVekIDftLinkableObject_var& representations,
                                                      vekDftGenRepPolicy policy,
                                                      const VekString* name = nullptr,
                                                      VekIValue* value = nullptr);
  // Where items lie that come from what the link leads to. Sources on a product know no more than that, and
  // items know the representation below it: a product stands for all of them, too.
  static VekListValVekIDftLinkableObject_var ListPlacesOfItems(const VekIDftLinkableObject_var& link);
  // The poorest mode in which one of them is loaded.
  static HRESULT GetFavoriteRepLoadingMode(VekIPrdObject* product, VekIPrdWorkMode::RepMode& mode,
                                           vekDftGenRepPolicy policy);
  // The root occurrence of a reference; an occurrence is its own.
  static HRESULT GetOccurrenceFromPrdObject(VekIPrdObject* product, VekIPLMNavOccurrence_var& occurrence);
  static bool IsA3DPart(VekBaseUnknown* object);
  // Whether the view of the context shows the object: a scene decides first, then the properties kept on
  // instances.
  static bool IsShow(VekBaseUnknown* object, VekDftGenContext* context, bool force);
  // Whether what stands there is out of sight only: somebody hid it, its file is away, or these links of a
  // view lead to it, and only its cut passes beside it today. The links may be null.
  static bool MayShowAgain(VekIDftLinkableObject* place, VekIDftGenViewLinks* links);
  // The object's own answer, else that of its reference.
  static HRESULT QueryItfOnReference(VekBaseUnknown* object, const IID& iid, void** out);
  // Depth first, each occurrence before what lies below it. One of the lists may be null.
  static HRESULT RetrieveAllOccurrencesUnderProduct(VekIPLMNavOccurrence* occurrence,
                                                    VekListValVekBaseUnknown_var* products,
                                                    VekListValVekBaseUnknown_var* representations);
};
