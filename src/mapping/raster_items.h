// The primitives of a raster result that an element of the mapping table stands for.
#pragma once

#include "mapping/light_mapping_element.h"
#include "platform/drafting/generation_spec.h"
#include "platform/visualisation/primitives.h"

// They come from one cell of a body or mesh, or an operator of the view drew them by itself, without a tag.
class VekRasterSource {
 public:
  explicit VekRasterSource(VekGenItemMappingElt2& element);

  bool IsKnown() const { return isOfOperator_ || body_ != 0; }
  bool IsShownBy(const VekIDftHRVStabilizer_var& stabilizer, bool anywhere = false) const;
  bool Matches(const VekGraphicPrimitive& primitive) const {
    return isOfOperator_ ? !primitive.GetTag() : cell_ != 0 && primitive.GetTag() == cell_;
  }

  // The tag by which elements know the body of a result. Meshes have none: they go by a number of their own.
  static constexpr unsigned kMesh = ~0u;
  static unsigned GetBodyTagOf(const VekIDftHRVStabilizer_var& stabilizer);
  // That drew the lines without a tag; null where there are none.
  static VekISpecObject_var FindOperatorOf(const VekIDftHRVStabilizer_var& stabilizer);
  static VekListValVekIDftHRVStabilizer_var StabilizersOf(const VekIHlrView_var& view);

 private:
  bool isOfOperator_;
  unsigned body_ = 0, cell_ = 0;
  VekISpecObject_var operator_;
  VekIDftLinkableObject_var repOccurrence_;
};
