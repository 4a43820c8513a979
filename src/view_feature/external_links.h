// The external links of a view: one for each product, and one for each 3D feature, that its result comes
// from.
#pragma once

#include "links/link_table.h"

class ExternalLinks {
 public:
  using Links = VekListValVekIDftLinkableObject_var;
  explicit ExternalLinks(VekISpecObject& viewFeature) : viewFeature_(viewFeature) {}

  // The view's link to that object: an equal one, or a new one. Null when refused.
  VekISpecObject_var FindOrAddProduct(VekIDftLinkableObject* product) {
    return FindOrAdd(products_, product);
  }
  VekISpecObject_var FindOrAddFeature(VekIDftLinkableObject* feature) {
    return FindOrAdd(features_, feature);
  }
  bool Has(VekIDftLinkableObject* product);
  // The next question reads them from the drawing again.
  void Forget();

  // Products and representations in the order of the links, each as the view sees it.
  Links GetInstances() const;
  // The products behind them, each once; not those that are in the list already.
  void AppendProducts(VekListValVekBaseUnknown_var& products) const;
  int Size() const;
  // Drops what the links keep of their products.
  void ResetData() const;
  // Those of older drawings become links of the present kind.
  void Migrate() const;
  // Removes links that no item uses, or that lead nowhere. Records of the user's changes keep theirs.
  void RemoveUnused() const;

 private:
  struct Table {
    VekLinkTable<VekISpecObject_var> links;
    VekIDftLinkableObject_var lastTarget;  // what was asked for last is asked for again
    VekISpecObject_var lastLink;
  };
  VekISpecObject_var FindOrAdd(Table& table, VekIDftLinkableObject* target);
  void Read();

  VekISpecObject& viewFeature_;
  Table products_, features_{VekLinkTable<VekISpecObject_var>(VekHashOfTarget), {}, {}};
  int stamp_ = 0;  // of the list in the drawing, when the tables were in step with it; 0 never
};
