// What the user changed of generated edges survives every update, on the right edges.
#include <gmock/gmock.h>

#include "platform/products/assembly.h"
#include "tests/mapping/changed_view.h"

using testing::ElementsAre;

namespace {

struct BracketView : DrawingFixture {
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var representation = VekProductServices::AddRepresentation(product, bracket.document);
  ChangedView shown{AddView(100, 100, "View", ChangedView::Plane()), product};

  void Set(const VekISpecObject_var& feature, const char* name, double value) {
    VekFields(feature).SetDouble(name, value);
  }
};

}  // namespace

TEST(Mapping, ChangesStayOnTheirEdges) {
  BracketView v;
  VekIDrawItem_var rim = v.shown.At({10 - 3.3, 10, 10}), border = v.shown.At({50, 0, 10});
  ASSERT_TRUE(rim);
  ASSERT_TRUE(border);
  ChangedView::Color(rim, 255, 0, 0);
  ChangedView::Hide(border);
  EXPECT_EQ(v.shown.Elements().Size(), 2);
  EXPECT_THAT(v.shown.Red(), ElementsAre(rim));
  EXPECT_THAT(v.shown.Hidden(), ElementsAre(border));

  v.Set(v.bracket.hole, "Diameter", 9);
  v.Set(v.bracket.plate, "Length", 14);
  v.bracket.Update();
  v.shown.Update();
  VekIDrawItem_var newRim = v.shown.At({10 - 4.5, 10, 14}), newBorder = v.shown.At({50, 0, 14});
  ASSERT_TRUE(newRim);
  EXPECT_FALSE(newRim == rim);
  EXPECT_THAT(v.shown.Red(), ElementsAre(newRim));
  EXPECT_THAT(v.shown.Hidden(), ElementsAre(newBorder));
  EXPECT_EQ(v.shown.Elements().Size(), 2);
}
