// Prisms, Booleans, skins, wires and copies, and the journals that follow faces through them.
#include "tests/geometry/shapes.h"

namespace {

class Operators : public testing::Test, protected Shapes {
 protected:
  // The faces that the object has become.
  VekListPtrVekGeometry Lasts(VekGeometry* object) {
    VekListPtrVekGeometry images;
    journal.FindLasts(object, images);
    return images;
  }
  VekListPtrVekGeometry Firsts(VekGeometry* object, int request = 0) {
    VekListPtrVekGeometry ancestors;
    journal.FindFirsts(object, ancestors, request);
    return ancestors;
  }
  VekZulJournalList journal;
  VekTopData data{nullptr, &journal};
};

}  // namespace

TEST_F(Operators, APrismKnowsWhereItsFacesComeFrom) {
  VekListPtrVekGeometry contour = Polygon({{0, 0, 5}, {40, 0, 5}, {40, 30, 5}, {0, 30, 5}});
  VekPlane *low = Level(-10), *high = Level(20);
  VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(factory, &data, {0, 0, 1}, contour, low));
  prism->SetOption(1);
  prism->SetLimit(0, low, 0);
  prism->SetLimit(1, high, 0);
  prism->Run();
  VekBody_var box = prism->GetResult();
  ASSERT_TRUE(box);
  EXPECT_EQ(box->GetDimension(), 3);
  ExpectNear(BoxOf(box).GetLow(), {0, 0, -10});
  ExpectNear(BoxOf(box).GetHigh(), {40, 30, 20});

  // Each line leads to its side face, each plane to its cap, and the journal lists nothing else as made.
  struct {
    VekGeometry* source;
    VekMathVector outwards;
  } cases[] = {{contour[1], {0, -1, 0}}, {contour[2], {1, 0, 0}}, {contour[3], {0, 1, 0}},
               {contour[4], {-1, 0, 0}}, {low, {0, 0, -1}},       {high, {0, 0, 1}}};
  for (const auto& c : cases) {
    VekListPtrVekGeometry images = Lasts(c.source);
    ASSERT_EQ(images.Size(), 1);
    VekFace_var face = images[1];
    ASSERT_TRUE(face && face->BelongsTo(box));
    VekMathVector normal;
    EXPECT_EQ(face->GetNormalInside(normal), S_OK);
    ExpectNear(normal, c.outwards);
    EXPECT_EQ(Firsts(face)[1], c.source);
  }
  int made = 0;
  for (VekZulJournalItem* item = journal.GetFirst(); item; item = item->GetNext())
    made += item->GetType() == 21;
  EXPECT_EQ(made, 6);
}
