// Where an item of an exact result comes from, and which elements of the mapping table stand for it.
#pragma once

#include "mapping/element_index.h"
#include "mapping/light_mapping_element.h"
#include "platform/drafting/views.h"

struct ItemOrigin {
  ItemOrigin(const VekIDrawItem_var& item, const VekIView_var& view);

  bool IsFromSection() const { return sectionData != nullptr; }
  // Items of a quick detail are known by their operator alone.
  bool IsTraceable() const;
  // As elements are found by it. Borrows from this.
  VekMappingElementIndex::Origin GetIndexed() const;

  VekIDrawItem_var item;
  bool isHidden;
  bool isFromFillet, isFromK1 = false;
  VekISpecObject_var sectionData, viewOperator, thread;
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
