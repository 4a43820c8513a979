// The elements that stand for a product as a view sees it, by that product.
#pragma once

#include "links/link_table.h"
#include "mapping/element_list.h"

class ProductElements {
 public:
  explicit ProductElements(ElementList& elements) : elements_(elements) {}

  // Null when there is none. Of several with one product only the first is found. `withSpecs`: only one that
  // says how the product is used in the view, whether it is cut, and the like.
  VekISpecObject_var Find(VekIDftLinkableObject* product, bool withSpecs);
  VekISpecObject_var FindOrMake(VekIDftLinkableObject* product, bool withSpecs);

  // The tables are made when first asked for.
  void Forget();

 private:
  using Table = VekLinkTable<VekISpecObject_var>;
  void ListProducts();
  // Does nothing while there is no table.
  static void Enter(std::optional<Table>& table, const VekISpecObject_var& element);

  ElementList& elements_;
  std::optional<Table> all_, withSpecs_;
};
