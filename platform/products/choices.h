// Filters and scenes of products: what a view may show instead of everything. They are saved with the
// product, and drawings link to them.
#pragma once

#include <optional>

#include "platform/math/transformations.h"
#include "platform/products/structure.h"
#include "platform/visualisation/properties.h"

enum class VekFilterKind { kWorkspace, kAdvanced };

// How a scene shows one occurrence, with all that stands below it.
struct VekSceneChange {
  std::optional<VekMathTransformation> position;  // in the product above, as that of an instance
  VekVisPropertiesValues looks;                   // its show attribute hides it
};

class VekChoiceServices {
 public:
  using Occurrences = VekListValVekBaseUnknown_var;

  // A filter that chooses these occurrences below the root product, with all that stands below them. Null
  // when one of them stands elsewhere, or when the product has another filter or scene of this name.
  // `VekIDftGenRootOccurrenceMgt` (occurrences.h), which the root answers, leads to them.
  static VekBaseUnknown_var AddFilter(VekIPrdObject* root, const VekUnicodeString& name,
                                      const Occurrences& occurrences,
                                      VekFilterKind kind = VekFilterKind::kWorkspace);
  // Chooses others. Views keep what they show until they are told to look at their filters again.
  static HRESULT SetChoice(VekBaseUnknown* filter, const Occurrences& occurrences);

  // A scene in which everything stands and looks as in the product.
  static VekBaseUnknown_var AddScene(VekIPrdObject* root, const VekUnicodeString& name);
  // An empty change shows the occurrence as it is in the product again.
  static HRESULT SetInScene(VekBaseUnknown* scene, VekBaseUnknown* occurrence, const VekSceneChange& change);

  // A filter or scene of the product by its name; null when there is none.
  static VekBaseUnknown_var Find(VekIPrdObject* root, const VekUnicodeString& name);
};
