/*
 * Finds the mapping element of a product, or makes one, through two tables over one element list:
 * one for all elements and one for those with specs. The first Find fills both, FindOrMake adds to
 * list and tables alike, and after Forget the list is read again.
 */
#include "mapping/product_elements.h"

#include <algorithm>

#include "platform/drafting/generated_items.h"

static VekIDftLinkableObject_var ProductOf(VekBaseUnknown* element) {
  VekIDftGen2DTo3DStabilizer_var stabilizer = element;
  VekIDftLinkableObject_var product;
  return stabilizer && SUCCEEDED(stabilizer->GetProduct(product.Receive())) ? product
                                                                            : VekIDftLinkableObject_var();
}

static bool HasSpecs(const VekIDftGen2DTo3DStabilizer_var& element) {
  if (!element) return false;
  // A value that is still -1 afterwards counts as not set; a single other one, even 0, is enough.
  int specs[4] = {-1, -1, -1, -1};
  element->GetCutSpec(&specs[0]);
  element->GetUseSpec(&specs[1]);
  element->GetHiddenSpec(&specs[2]);
  element->GetBackgroundSpec(&specs[3]);
  return std::any_of(std::begin(specs), std::end(specs), [](int spec) { return spec != -1; });
}

void ProductElements::Enter(std::optional<Table>& table, const VekISpecObject_var& element) {
  const VekIDftLinkableObject_var product = table ? ProductOf(element) : VekIDftLinkableObject_var();
  if (!product) return;
  VekISpecObject_var& entry = table->FindOrAdd(product);
  if (!entry) entry = element;
}

void ProductElements::ListProducts() {
  // The tables stay unset without a list, so a later Find tries again.
  if (!elements_.IsThere()) return;
  all_.emplace();
  withSpecs_.emplace();
  for (const VekISpecObject_var& element : elements_.Read()) {
    Enter(all_, element);
    if (HasSpecs(element)) Enter(withSpecs_, element);
  }
}

void ProductElements::Forget() {
  all_.reset();
  withSpecs_.reset();
}

VekISpecObject_var ProductElements::Find(VekIDftLinkableObject* product, bool withSpecs) {
  if (!all_) ListProducts();
  std::optional<Table>& table = withSpecs ? withSpecs_ : all_;
  const VekISpecObject_var* element = table ? table->Find(product) : nullptr;
  return element ? *element : VekISpecObject_var();
}

VekISpecObject_var ProductElements::FindOrMake(VekIDftLinkableObject* product, bool withSpecs) {
  // Asked without specs, so that an element lacking them is reused and not doubled.
  VekISpecObject_var element = Find(product, false);
  if (!element) {
    element = elements_.Make("GenItemMappingElt");
    const VekIDftGen2DTo3DStabilizer_var made = element;
    if (!made) return nullptr;
    made->SetProduct(product);
    elements_.Enter(element);
    // Without a table this does nothing, and the next Find builds it from the list.
    Enter(all_, element);
  }
  // Specs set later would go unnoticed, so the element is entered at once.
  if (withSpecs) Enter(withSpecs_, element);
  return element;
}
