// The lists of what a view shows, without a drawing around them.
#include <gtest/gtest.h>

#include <random>

#include "items/ordered_items.h"
#include "tests/support/features.h"

TEST(OrderedItems, KeepTheirOrderWhateverGoes) {
  FeatureDocument document;
  std::vector<VekIDrawItem_var> known;
  for (int i = 0; i < 300; ++i) known.push_back(document.MakeEarly("VekEarlyGenItem"));

  // A plain list does the same, only slower. Some items are listed twice, some not at all.
  OrderedItems items;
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
