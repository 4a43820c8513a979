// What a view keeps about the pattern of one 3D object.
#include <gtest/gtest.h>

#include "platform/drafting/elements.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/features/services.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

namespace {

struct Tables : testing::Test, DrawingFixture {
  PartInProduct product{Bracket()};
  VekIPatternMappingTable_var NewTable() const {
    VekIPatternMappingTable_var table;
    factory->CreatePatternMappingTable(VekIPatternMappingTable::ClassId(), table.ReceiveAny());
    return table;
  }
  VekIDftLinkableObject_var LinkToProduct() const {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(VekBaseUnknown_var(product.root), link.Receive());
    return link;
  }
};

}  // namespace

TEST_F(Tables, KnowWhetherTheirMaterialStillHolds) {
  const VekIPatternMappingTable_var table = NewTable();
  EXPECT_EQ(table->IsPatternUpToDate(), 2) << "nobody ever looked";
  EXPECT_EQ(table->UpdateMaterStamp(), E_FAIL);
  table->SetMaterStamp(1);
  EXPECT_EQ(table->IsPatternUpToDate(), 1) << "there is no material";
  EXPECT_EQ(table->UpdateMaterStamp(), S_FALSE);
  table->SetMaterStamp(12345);
  EXPECT_EQ(table->IsPatternUpToDate(), 2) << "the material is out of reach";
  table->SetPatternNotFromMaterial(-1);
  EXPECT_EQ(table->IsPatternUpToDate(), 2) << "nobody chose the pattern";
  table->SetPatternNotFromMaterial(1);
  EXPECT_EQ(table->IsPatternUpToDate(), 1);
  int pointing = 9;
  EXPECT_EQ(table->GetNbPointingElements(&pointing), S_FALSE);
  EXPECT_EQ(pointing, 0);
}

TEST_F(Tables, AreTheSameForOneObject) {
  const VekIPatternMappingTable_var first = NewTable(), second = NewTable();
  EXPECT_EQ(first->IsSameTable(first), 1);
  EXPECT_EQ(first->IsSameTable(nullptr), 0);
  EXPECT_EQ(first->IsSameTable(second), 0) << "they stand for nothing yet";
  for (const VekIPatternMappingTable_var& table : {first, second}) table->SetDftLink(LinkToProduct());
  EXPECT_EQ(first->IsSameTable(second), 1);
  second->SetPatternNotFromMaterial(1);
  EXPECT_EQ(first->IsSameTable(second), 0);

  VekFields(first).SetInteger("PX1ToPX2Imported", 1);
  EXPECT_EQ(first->MigrateImportedPart(), S_OK);
  EXPECT_FALSE(VekFields(first).Has("PX1ToPX2Imported"));
  VekIDftLinkableObject_var link;
  ASSERT_EQ(first->GetDftLink(link.Receive()), S_OK);
  EXPECT_TRUE(link->GetRepInstance()) << "it stands for the representation now";
}

TEST_F(Tables, WaitAtTheDrawingWhenPasted) {
  const VekIPatternMappingTable_var table = NewTable();
  VekIDrwElement_var(table)->UpdateAfterPaste(sheet);
  EXPECT_EQ(VekISpecObject_var(table)->GetFather(), drawing);
}
