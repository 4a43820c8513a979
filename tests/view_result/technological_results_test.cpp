// The hole or thread of a part behind what a view shows.
#include <gtest/gtest.h>

#include "platform/drafting/generation_requests.h"
#include "platform/part/threads.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

TEST(TechnologicalResults, AreFoundByNameAndByFace) {
  const Bracket bracket;
  const PartTwice products(bracket);
  const ShownBody shown = Show(bracket, products.root, products.first);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  VekIDrwTechnoResultServices_var services;
  ASSERT_EQ(VekCreateVekIDrwTechnoResultServices(services.Receive()), S_OK);
  auto take = [](VekITerTechResBase* result) {
    VekITerTechResBase_var taken;
    *taken.Receive() = result;
    return taken;
  };

  VekString tapped;
  const VekITerTechResBase_var expected = bracket.tappedHole;
  expected->GetName(tapped);
  EXPECT_EQ(take(services->GetTechnoResultByName(tapped, shown.representation, 0)), expected);
  EXPECT_EQ(take(services->GetTechnoResultByNameInProduct(tapped, VekIProduct_var(products.part), 0)),
            expected);
  EXPECT_FALSE(take(services->GetTechnoResultByName("", shown.representation, 0)));
  EXPECT_FALSE(take(services->GetTechnoResultByName("Weld", shown.representation, 0)));
  // All names hold this: only one of the holes is threaded.
  EXPECT_EQ(take(services->GetTechnoResultByName("Hole", shown.representation, 0)), expected);
  EXPECT_TRUE(VekIPrtTechResHole_var(take(services->GetTechnoResultByName("Hole", shown.representation, 1))));

  VekListPtrVekFace faces;
  expected->GetFaces(faces, "");
  ASSERT_GT(faces.Size(), 0);
  EXPECT_EQ(take(services->GetTechnoResultByFace(nullptr, faces[1], view, shown.representation)), expected);
  EXPECT_FALSE(take(services->GetTechnoResultByFace(nullptr, faces[1], nullptr, shown.representation)));
  for (const VekIDrawItem_var& item : Generate(GenerationOf(view), shown)) {
    const VekListPtrVekFace own = item->GetProvFaces(0, 0);
    const VekITerTechResBase_var result = take(services->GetTechnoResultOfDrawItem(nullptr, item));
    EXPECT_TRUE(!own.Size() || own[1] != faces[1] || result == expected);
  }
}
