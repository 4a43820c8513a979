// The lists of what a view shows, without a drawing around them.
#include "view_feature/result_lists.h"

#include <gtest/gtest.h>

#include <random>

#include "items/ordered_objects.h"
#include "platform/drafting/generated_items.h"
#include "platform/features/fields.h"
#include "tests/support/features.h"
#include "view_feature/placements.h"

TEST(OrderedObjects, KeepTheirOrderWhateverGoes) {
  FeatureDocument document;
  std::vector<VekIDrawItem_var> known;
  for (int i = 0; i < 300; ++i) known.push_back(document.MakeEarly("VekEarlyGenItem"));

  // A plain list does the same, only slower. Some items are listed twice, some not at all.
  OrderedObjects<VekIDrawItem> items;
  VekListValVekIDrawItem_var expected;
  std::mt19937 random(1);
  for (int step = 0; step < 20'000; ++step) {
    const VekIDrawItem_var& item = known[random() % known.size()];
    const bool grows = step / 4000 % 2 == 0 ? random() % 3 != 0 : random() % 3 == 0;
    if (grows && expected.Size() < 1000) {
      items.Append(item);
      expected.Append(item);
    } else {
      ASSERT_EQ(items.Remove(item), expected.RemoveValue(item) != 0) << "step " << step;
    }
    ASSERT_EQ(items.Size(), expected.Size());
    if (step % 500 != 0) continue;
    const VekListValVekIDrawItem_var listed = items.ToList();
    ASSERT_TRUE(std::equal(listed.begin(), listed.end(), expected.begin(), expected.end()))
        << "step " << step;
  }
}

TEST(PlacementTable, FindsTheFirstThatIsNearEnough) {
  constexpr double kTolerance = 1e-3;
  FeatureDocument document;
  std::vector<VekMathTransformation> placements;
  std::vector<VekISpecObject_var> features;
  PlacementTable table(kTolerance);
  auto add = [&](const VekMathTransformation& placement) {
    placements.push_back(placement);
    features.push_back(document.MakeEarly("VekEarlyTransfo"));
    table.Add(placement, features.back());
  };
  for (int i = 0; i < 400; ++i) add(VekMathTransformation(VekMathVector(i % 20 * 10, i / 20 * 10, 0)));
  add(VekMathTransformation(VekMathVector(30 + kTolerance / 2, 20, 0)));  // after another one in its reach

  const struct {
    const char* name;
    VekMathVector place;
    int found;
  } cases[] = {
      {"the same", {70, 110, 0}, 227},
      {"a little off in each direction", {70 + 9e-4, 110 - 9e-4, 9e-4}, 227},
      {"too far in one", {70, 110, 2e-3}, -1},
      {"between two", {75, 110, 0}, -1},
      {"of two in reach the first", {30 + kTolerance / 4, 20, 0}, 43},
      {"only the second in reach", {30 + 1.25 * kTolerance, 20, 0}, 400},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekISpecObject_var found = table.Find(VekMathTransformation(c.place));
    if (c.found < 0)
      EXPECT_FALSE(found);
    else
      EXPECT_EQ(found, features[c.found]);
  }
}

namespace {

struct ListedView : FeatureDocument {
  VekISpecObject_var feature = Make("HlrViewFeat");
  ResultLists lists{*feature};

  VekIDrawItem_var AddItem() {
    VekIDrawItem_var item = MakeEarly("VekEarlyGenItem");
    lists.AddItem(item);
    return item;
  }
  VekIDrawItem_var AddOccluded() {
    VekIDrawItem_var item = MakeEarly("VekEarlyGenItem");
    lists.AddOccluded(item);
    return item;
  }
  int CountKept() const { return VekFields(feature).GetFeatures("GeneratedGeometry").Size(); }
};

}  // namespace

TEST(ResultLists, AreFilledFromTheDrawingAgain) {
  ListedView view;
  VekIDrawItem_var first = view.AddItem(), second = view.AddItem(), third = view.AddItem();
  view.lists.Forget();
  const ResultLists::Items items = view.lists.GetItems();
  ASSERT_EQ(items.Size(), 3);
  EXPECT_TRUE(items[1] == first && items[2] == second && items[3] == third);
  view.lists.RemoveItem(second);
  LifeCycleObject_var(second)->remove();
  EXPECT_EQ(view.lists.GetItems().Size(), 2);
  EXPECT_EQ(view.CountKept(), 2);
}

TEST(ResultLists, KeepHiddenItemsOnlyWhenAsked) {
  ListedView view;
  VekIDrawItem_var item = view.AddItem(), hidden = view.AddOccluded(), wanted = view.AddOccluded();
  EXPECT_TRUE(view.lists.PersistOccluded(wanted));
  EXPECT_FALSE(view.lists.PersistOccluded(item)) << "it is not hidden";
  EXPECT_EQ(view.lists.GetItems().Size(), 1);
  EXPECT_EQ(view.lists.GetOccluded().Size(), 2);
  VekIDrawItem_var deleted = view.AddOccluded();
  view.lists.PersistOccluded(deleted);
  view.lists.RemoveItem(deleted);
  LifeCycleObject_var(deleted)->remove();
  EXPECT_EQ(view.lists.GetOccluded().Size(), 2);

  const ResultLists::Items kept = view.lists.SettleOccluded();
  ASSERT_EQ(kept.Size(), 1);
  EXPECT_EQ(kept[1], wanted);
  EXPECT_EQ(view.lists.GetItems().Size(), 2);
  EXPECT_EQ(view.CountKept(), 2) << "the other one is gone from the drawing";
  EXPECT_EQ(view.lists.GetOccluded().Size(), 0);

  view.lists.ResetOccluded(true);
  view.AddOccluded();
  EXPECT_EQ(view.lists.SettleOccluded().Size(), 1);
}
