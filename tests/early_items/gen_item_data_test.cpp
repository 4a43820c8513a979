/*
 * Checks how VekGenItemData packs lists of cells and dittos into the integer fields of one early
 * object. The lists lie one behind the other from field 7 on, so adding to the first must move or
 * overwrite what follows it. Some tests read the raw fields to fix this layout, others go through
 * the getters, and the last writes broken counts straight into the fields.
 */
#include "early_items/gen_item_data.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/support/features.h"

using testing::ElementsAre;

class GenItemData : public testing::Test {
 protected:
  std::vector<int> Integers(int first, int last) const {
    std::vector<int> values;
    for (int field = first; field <= last; ++field) values.push_back(early->GetInteger(field));
    return values;
  }
  FeatureDocument drawing;
  VekIEarlySpec_var early = drawing.MakeEarly("VekEarlyGenItem");
  // Must stay below early, since members are initialised in the order of their declaration and
  // this one wraps that object.
  VekGenItemData edge{early};
};

TEST_F(GenItemData, KeepsTheTagsOfAPartAndClosesThem) {
  edge.AddCells(edge.kPart, {101, 102});
  edge.AddCells(edge.kPart, {201, 202, 203});
  EXPECT_FALSE(edge.AreCellsClosed());
  edge.CloseCells();
  // Field 7 counts the cells, 2 + 3 = 5, fields 8 to 12 hold them, and -1 in field 13 closes the
  // list. The next cell added takes the place of that -1, which opens the list again.
  EXPECT_THAT(Integers(7, 13), ElementsAre(5, 101, 102, 201, 202, 203, -1));
  EXPECT_TRUE(edge.AreCellsClosed());
  edge.AddCells(edge.kPart, {301});
  EXPECT_EQ(early->GetInteger(13), 301);
  EXPECT_FALSE(edge.AreCellsClosed());
  EXPECT_THAT(edge.GetCells(edge.kPart), ElementsAre(101, 102, 201, 202, 203, 301));
}

TEST_F(GenItemData, KeepsOneOwnerForTheCellsOfAnOlderModel) {
  edge.AddCells(edge.kOlderModel, {11, 12}, 1);
  edge.AddCells(edge.kOlderModel, {13}, 2);
  // Here field 8 holds the owner, so the cells start at field 9. The count of 3 leaves the owner
  // out, and the owner given last replaces the first.
  EXPECT_THAT(Integers(7, 11), ElementsAre(3, 2, 11, 12, 13));
  EXPECT_THAT(edge.GetCells(edge.kOlderModel), ElementsAre(11, 12, 13));
  EXPECT_EQ(edge.GetOwner(), 2);
}

TEST_F(GenItemData, MovesTheDittosBehindNewCells) {
  edge.AddCells(edge.kOlderModel, {11}, 1);
  edge.SetDittos(edge.kOlderModel, {7, 8});
  // With one cell in field 9, the number of dittos stands in field 10 and the dittos follow. Two
  // more cells push this to fields 12 to 14.
  EXPECT_THAT(Integers(10, 12), ElementsAre(2, 7, 8));
  edge.AddCells(edge.kOlderModel, {12, 13}, 1);
  EXPECT_THAT(edge.GetCells(edge.kOlderModel), ElementsAre(11, 12, 13));
  EXPECT_THAT(edge.GetDittos(), ElementsAre(7, 8));
  EXPECT_THAT(Integers(12, 14), ElementsAre(2, 7, 8));

  VekGenItemData ofPart(drawing.MakeEarly("VekEarlyGenItem"));
  ofPart.AddCells(edge.kPart, {101});
  ofPart.SetDittos(edge.kPart, {7, 8});
  // For a part the number of dittos is kept, but their values read as 0.
  EXPECT_THAT(ofPart.GetDittos(), ElementsAre(0, 0));
}

TEST_F(GenItemData, LeavesNothingBehindWhenCleared) {
  edge.AddCells(edge.kPart, {101, 102});
  edge.SetDittos(edge.kPart, {7});
  edge.CloseCells();
  edge.ClearCells();
  EXPECT_THAT(edge.GetCells(edge.kPart), ElementsAre());
  // Two cells again, as before the clearing, so a closing mark or a ditto count left behind them
  // would be read as theirs.
  edge.AddCells(edge.kPart, {201, 202});
  EXPECT_FALSE(edge.AreCellsClosed());
  EXPECT_THAT(edge.GetDittos(), ElementsAre());
}

TEST_F(GenItemData, BelievesNoCountWithoutItsFields) {
  // The count is far beyond the fields that exist, so the answer must be an empty list, not a huge
  // read or allocation. The same goes for the count of dittos below.
  early->SetInteger(2'000'000'000, edge.kCellCount);
  EXPECT_THAT(edge.GetCells(edge.kPart), ElementsAre());
  early->SetInteger(1, edge.kCellCount);
  early->SetInteger(5, edge.kFirstCell);
  early->SetInteger(2'000'000'000, edge.kFirstCell + 2);
  EXPECT_THAT(edge.GetDittos(), ElementsAre());
}
