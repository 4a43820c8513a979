// Operators that wait for the update of their view show in red what it will do, on the screen alone.
#include <gtest/gtest.h>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/runtime/paths.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "tests/support/drawings.h"

namespace {

struct PreviewsTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "Front");

  VekISketch_var Draw() const {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, center[] = {0, 0};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
    VekI2DWFFactory_var(sketch)->CreateCircle(center, 20);
    return sketch;
  }
  template <class Operator>
  VekHandle<Operator> Add(const char* type) const {
    VekISpecObject_var made;
    VekOsmSUHandler(type).Instanciate(made, drawing.document->GetSpecContainer());
    VekIDftGenSpecsOwner_var(view)->AddSpec(made);
    return made;
  }
  // How much is red on the screen, and on paper.
  std::pair<int, int> CountRed() const {
    return {CountRed(VekI2DGeoVisu_var(view)->GetRep()), CountRed(VekIDibPrintGeoVisu_var(view)->GetRep())};
  }
  static int CountRed(VekRep* rep) {
    VekSheetFormat format;
    format.hasFrame = false;
    VekSheetPrinter printer(format);
    printer.AddView("", *rep, Vek3x3Matrix::Placement(1, 0, 0, 0));
    const std::string drawn = printer.ToSvg(), red = "#ff0000";
    int count = 0;
    for (std::size_t at = 0; (at = drawn.find(red, at)) != std::string::npos; ++at) ++count;
    return count;
  }
};

}  // namespace

TEST_F(PreviewsTest, ShowOnTheScreenUntilTheViewIsUpdated) {
  VekIDetail_var clipping = Add<VekIDetail>("Detail");
  clipping->SetSketch(Draw());
  clipping->SetClipping();
  VekIDftGenBox3D_var box = Add<VekIDftGenBox3D>("DrwBox3D");
  box->SetCuboidPoints({0, 0, 0}, {50, 0, 0}, {0, 30, 0}, {0, 0, 10});
  const std::pair none(0, 0);
  EXPECT_EQ(CountRed(), none);
  VekFields(clipping).SetInteger("UpdateNeeded", 1);
  EXPECT_EQ(CountRed(), std::pair(1, 0)) << "the circle";
  VekFields(box).SetInteger("UpdateNeeded", 1);
  EXPECT_EQ(CountRed(), std::pair(2, 0)) << "and the face of the box that one sees";
  for (const VekISpecObject_var& one : {VekISpecObject_var(clipping), VekISpecObject_var(box)})
    VekFields(one).Remove("UpdateNeeded");
  EXPECT_EQ(CountRed(), none);

  // Selected, it shows what it does.
  VekPathElement path;
  VekRepPath reps;
  EXPECT_EQ(VekI2DGeoVisu_var(clipping)->BuildHighlightLook(path, reps), S_OK);
  ASSERT_EQ(reps.GetSize(), 1);
  EXPECT_EQ(reps.GetRep(0)->GetChildren().Size(), 1);
}
