// A raster result of a view, filled by hand.
#pragma once

#include "platform/math/transformations.h"
#include "raster_items/raster_item.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"

// Members are set up in the order of their declaration: the feature is generated from the view, so
// it must come after it. The constructor body then fills the stabilizer.
struct RasterResult : DrawingFixture {
  RasterResult() {
    VekMathTransformation placement(VekMathVector(1, 2, 3));
    VekIDrwHLREltFactory_var(feature)->CreateHRVStabilizerInView(nullptr, &placement, 7,
                                                                 stabilizer.Receive());
  }
  // Takes x, y pairs. Returns what the stabilizer holds at the last index, because line type 0
  // changes the points there.
  VekGraphicPrimitive* Add(std::vector<float> xy, int kind, unsigned tag = 0, unsigned lineType = 1) const {
    auto* line = new Vek2DLineGP(xy.data(), static_cast<int>(xy.size()) / 2, 1, kind);
    line->SetTag(tag);
    VekGraphicAttributeSet attributes;
    attributes.SetLineType(lineType);
    attributes.SetColor(10, 20, 30);
    stabilizer->AddPrimitive(line, attributes);
    return stabilizer->GetPrimitive(Count() - 1);
  }
  int Count() const {
    // Starts at -1 so that an unwritten count can't pass for an empty result.
    int count = -1;
    stabilizer->GetNbPrimitives(&count);
    return count;
  }

  VekIView_var view = AddView(0, 0, "View");
  VekIHlrView_var feature = GenerationOf(view);
  VekIDftHRVStabilizer_var stabilizer;
};
