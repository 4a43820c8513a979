// Where an item of an exact result comes from, and which elements of the mapping table stand for it.
#pragma once

#include <optional>

#include "mapping/element_index.h"
#include "mapping/light_mapping_element.h"
#include "platform/drafting/views.h"

struct ItemOrigin {
  ItemOrigin(const VekIDrawItem_var& item, const VekIView_var& view);

  // Items of a quick detail are known by their operator alone.
  bool IsTraceable() const;
  // As elements are found by it. Borrows from this.
  VekMappingElementIndex::Origin GetIndexed() const;
  // The border of a cut is drawn as one line with edges in which it goes on, as the rim of a hole behind it.
  // These may go while the border stays: then the face that it lies on leads to it. Nothing for other items.
  std::optional<ItemOrigin> FindBorderOfCut(const VekIView_var& view) const;

  VekIDrawItem_var item;
  bool isHidden;
  bool isFromFillet, isFromSection, isFromK1 = false;
  VekISpecObject_var viewOperator, thread;
  VekIDftLinkableObject_var place;
  VekIProduct_var product;
  VekListPtrVekFace faces;
  VekListPtrVekEdge edges;
  VekVertex_var vertex;
  bool isPoint = false;
  int outlineSide = 0;  // set for an outline, which comes from one face and no edge
};

// Deletions stand for nothing that is still there. Other pieces of the item's line are not told apart.
bool StandsFor(VekGenItemMappingElt& element, const ItemOrigin& item);
bool StandsFor(VekGenItemMappingElt2& element, const ItemOrigin& item);
