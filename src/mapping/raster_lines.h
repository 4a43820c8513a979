// The lines of a raster view, by what they come from: which of them an element of the mapping table stands
// for.
#pragma once

#include <unordered_map>

#include "mapping/element_index.h"
#include "mapping/light_mapping_element.h"
#include "platform/drafting/generation_spec.h"
#include "platform/visualisation/primitives.h"

class RasterLines {
 public:
  struct Line {
    VekIDftHRVStabilizer_var stabilizer;
    VekIDftLinkableObject_var place;
    unsigned body;
    VekGraphicPrimitive_var primitive;  // null after it was removed
  };
  using Lines = std::vector<Line*>;

  // They are listed when the first element asks.
  explicit RasterLines(const VekIHlrView_var& view) : view_(view) {}

  // All that come from the cells or the operator of the element.
  Lines Find(VekGenItemMappingElt2& element);
  // Of those the ones that the user changed: one outline of a round face, one side of a breakout, some pieces
  // of an edge.
  void KeepChanged(Lines& lines, VekGenItemMappingElt2& element) const;

 private:
  void List();
  Lines FindByTag(const VekMappingElementIndex::Tags& tags, const VekIDftLinkableObject_var& place);
  // Those that an exact line along edges stands for, too.
  void AddBordersOfCut(Lines& lines, VekGenItemMappingElt2& element);

  VekIHlrView_var view_;
  bool isListed_ = false;
  std::vector<Line> lines_;
  std::unordered_multimap<std::size_t, std::size_t> byTags_;
  std::unordered_multimap<const void*, std::size_t> byOperator_;  // that drew them by itself
};
