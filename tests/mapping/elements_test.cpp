// What the two kinds of records keep, and how their list finds them.
#include <gtest/gtest.h>

#include "mapping/element_list.h"
#include "mapping/light_mapping_element.h"
#include "platform/features/services.h"
#include "tests/support/drawings.h"

namespace {

struct MappingElements : testing::Test, DrawingFixture {
  VekISpecObject_var Make(const char* type) const {
    VekISpecObject_var made;
    VekOsmSUHandler(type).Instanciate(made, VekISpecObject_var(drawing)->GetFeatContainer());
    return made;
  }
};

}  // namespace

TEST_F(MappingElements, MarksStandInOneWord) {
  VekISpecObject_var feature = Make("LigthGenItemMappingElt");
  VekFields(feature).SetInteger("DeletedByUser", 0x2);
  VekGenItemMappingElt2_var element = feature;
  element->SetFromSection();
  EXPECT_EQ(VekFields(feature).GetInteger("DeletedByUser"), 0x6) << "what was there stays";
  element->SetDeleted(1);
  element->SetHidden();
  element->SetDeleted(0);
  EXPECT_EQ(VekFields(feature).GetInteger("DeletedByUser"), 0xE);
  EXPECT_EQ(element->IsHidden(), S_OK);
  EXPECT_EQ(element->IsDeleted(), E_FAIL);

  VekFields(feature).SetInteger("DeletedByUser", 0x1);
  EXPECT_EQ(element->IsHidden(), S_OK) << "read once";
  element->AfterUndoRedo();
  EXPECT_EQ(element->IsHidden(), E_FAIL);
  EXPECT_EQ(element->IsDeleted(), S_OK);

  VekGenItemMappingElt2_var fresh = Make("LigthGenItemMappingElt");
  VekFields(fresh).SetInteger("DeletedByUser", 0x2);
  fresh->SetFromPoint();
  EXPECT_EQ(VekFields(fresh).GetInteger("DeletedByUser"), 0x80) << "a new element begins anew";
}

TEST_F(MappingElements, RasterAndOperatorElementsKnowWhatTheyStandFor) {
  VekGenItemMappingElt2_var element = Make("LigthGenItemMappingElt");
  int type = 0;
  EXPECT_EQ(element->InternalUpdate(), -1) << "nothing leads to the model";
  EXPECT_EQ(element->GetElementType(type), E_FAIL);
  EXPECT_EQ(element->SetProvTags(0, 3), E_INVALIDARG);
  EXPECT_EQ(element->IsProductValuated(), E_FAIL);
  EXPECT_EQ(element->SetProvTags(7, 3), S_OK);
  EXPECT_EQ(element->IsProductValuated(), E_UNEXPECTED);
  EXPECT_EQ(element->GetElementType(type), S_OK);
  EXPECT_EQ(type, 0);

  VekGenItemMappingElt2_var ofOperator = Make("LigthGenItemMappingElt");
  VekISpecObject_var detail = Make("Detail");
  ofOperator->SetAsHLROperatorGME();
  EXPECT_EQ(ofOperator->SetGMEOperatorReference(detail), S_OK);
  EXPECT_EQ(ofOperator->SetGMEOperSegmentNumber(0), E_INVALIDARG);
  EXPECT_EQ(ofOperator->InternalUpdate(), 1);
  VekDibProtectedServices::DeleteSpecAndConnection(detail);
  EXPECT_EQ(ofOperator->InternalUpdate(), 2) << "the operator is gone";
}

TEST_F(MappingElements, OlderOnesKeepSpecificationsAndStyle) {
  VekGenItemMappingElt_var element = Make("GenItemMappingElt");
  int use = 0, cut = 0, hidden = 0;
  element->SetUseSpec(1);
  element->SetHiddenSpec(0);
  EXPECT_EQ(element->GetUseSpec(&use), S_OK);
  EXPECT_EQ(element->GetCutSpec(&cut), S_OK);
  EXPECT_EQ(element->GetHiddenSpec(&hidden), S_OK);
  EXPECT_TRUE(use == 1 && cut == -1 && hidden == 0);

  EXPECT_EQ(element->IsHidden(), E_FAIL);
  element->SetStyle(VekGenItemMappingElt::kHidden | VekGenItemMappingElt::kFromSection);
  EXPECT_EQ(element->IsHidden(), S_OK);
  EXPECT_EQ(element->IsFromSection(), S_OK);
  EXPECT_EQ(element->InternalUpdate(), -1);
  EXPECT_EQ(element->SetThreadStabilizer(Make("Detail")), E_FAIL) << "no link owns it";
  EXPECT_EQ(element->InternalUpdate(), 1) << "kept all the same";
}

TEST_F(MappingElements, AreFoundByWhatTheyComeFrom) {
  const VekISpecObject_var table = Make("GenItemMappingTable"), detail = Make("Detail"),
                           other = Make("Detail");
  ElementList elements(*table);
  auto make = [&](const VekISpecObject_var& viewOperator) {
    const VekISpecObject_var made = elements.Make("LigthGenItemMappingElt");
    VekGenItemMappingElt2_var(made)->SetGMEOperatorReference(viewOperator);
    return made;
  };
  auto find = [&](const VekISpecObject_var& viewOperator) {
    return elements.FindLast({{}, nullptr, nullptr, viewOperator}, [](const auto&) { return true; });
  };
  EXPECT_FALSE(find(detail));
  const int edition = elements.GetEdition();
  elements.TakeBack(make(other));
  elements.Enter(make(detail));
  const VekISpecObject_var last = make(detail);
  elements.Enter(last);
  EXPECT_FALSE(find(other));
  EXPECT_TRUE(find(detail) == last);
  EXPECT_EQ(elements.GetEdition(), edition) << "nobody else changed the list";

  VekDibProtectedServices::DeleteSpecAndConnection(last);
  EXPECT_TRUE(find(detail) && find(detail) != last);
  EXPECT_NE(elements.GetEdition(), edition);
}
