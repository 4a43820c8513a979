// Sheets with the sizes of their model, as it was drawn and after it changed.
#include <gtest/gtest.h>

#include "host/drawing.h"
#include "host/examples.h"
#include "platform/annotation/dimension_figure.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/letter_room.h"
#include "platform/features/fields.h"
#include "platform/visualisation/print.h"
#include "tests/drawings/golden.h"
#include "tests/support/paths.h"
#include "tests/support/products.h"

namespace {

struct DimensionedSheet {
  explicit DimensionedSheet(const VekIPrdObject_var& model) : drawing(model) {
    DrawingWork work;
    work.hasDimensions = true;
    EXPECT_TRUE(drawing.Make(work));
    sheet = VekGetDrawing(drawing.GetDocument())->GetSheets()[1];
  }
  void Update() const {
    for (const VekIDftView_var view : sheet->GetViews()) {
      VekIDftGenViewUpdate_var generated;
      view->GetGenView(VekIDftGenViewUpdate::ClassId(), generated.ReceiveAny());
      if (generated) {
        EXPECT_EQ(S_OK, generated->UpdateView(1));
      }
    }
  }
  void ExpectAs(const char* golden) const {
    const std::string path = InBuild("dimensions.svg");
    EXPECT_EQ(VekPrintSheet(sheet, path.c_str()), "");
    ExpectGolden(golden, ReadFile(path));
  }
  // All else that the view shows leaves the text alone.
  void ExpectTextsAreFree() const {
    int count = 0;
    for (const VekIView_var view : sheet->GetViews())
      for (const VekISpecObject_var& dimension : view->GetDimensions()) {
        const VekFields fields(dimension);
        const vek::DimensionFigure figure(fields, vek::DimensionPlace(fields), 1 / VekGetScaleOnPaper(view));
        const VekMathBox2D text = figure.GetTextBox();
        EXPECT_TRUE(VekDrawnLines(view, text, {dimension->GetImpl(0)}).IsFree(text)) << figure.text;
        ++count;
      }
    EXPECT_GT(count, 15);
  }
  Drawing drawing;
  VekISheet_var sheet;
};

}  // namespace

TEST(DimensionedSheets, FollowTheModel) {
  Bracket bracket;
  const PartInProduct product(bracket);
  const DimensionedSheet drawn(product.root);
  drawn.ExpectAs("dimensions.svg");
  drawn.ExpectTextsAreFree();
  VekFields(bracket.plate).SetDouble("Length", 14);
  bracket.Update();
  drawn.Update();
  drawn.ExpectAs("dimensions_changed.svg");
  drawn.ExpectTextsAreFree();
}

// Two equal bolts, whose sizes show once.
TEST(DimensionedSheets, ShowEachPartOnce) {
  const Assembly assembly;
  DimensionedSheet(assembly.root).ExpectAs("dimensions_assembly.svg");
}
