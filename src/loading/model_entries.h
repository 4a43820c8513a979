// Where the links of a view enter the 3D model.
#pragma once

#include "platform/drafting/links.h"
#include "platform/products/filters.h"

VEK_HANDLES(VekIView);

struct ModelEntries {
  // All stays empty without links.
  explicit ModelEntries(VekIDftGenViewLinks* viewLinks);

  // The element that positions the view. Null when there is none.
  VekIDftLinkableObject_var FindReference() const;
  // What stands at the end of the path, which leads down from the root product. Null without root.
  VekIDftLinkableObject_var FindPlace(VekListValVekIPrdObject_var path) const;
  // Throws when one of the view's filters failed: without it the view would show the whole product.
  void RefuseFailedFilter(const VekIView_var& view) const;

  VekIDftGenViewLinks_var viewLinks;
  VekListValVekIDftLinkableObject_var links;
  VekIPrdObject_var root;                     // of the first link that has one
  VekIPLMState_var scene;                     // null unless a link leads to one
  VekListValVekIWSPPVSResult_var selections;  // none unless the view shows workspace filters alone
  VekIWSPPVS_var failedFilter;                // among those that the view shows
  VekListValVekUnicodeString elsewhere;       // names of linked products that stand in another root

 private:
  void FindRoot();
  void NoteIfElsewhere(VekIDftLinkableObject& link);
  void ReadFilters();
};
