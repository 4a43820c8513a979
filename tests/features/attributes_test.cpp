#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/support/features.h"

using testing::ElementsAre;

// The names of the features in a list.
static std::vector<std::string> Names(const VekListValVekBaseUnknown_var& list) {
  std::vector<std::string> names;
  for (const VekISpecObject_var feature : list) names.push_back(feature->GetDisplayName().ToStdString());
  return names;
}

TEST(Attributes, AreMissingUnsetOrSet) {
  FeatureDocument drawing;
  VekISpecObject_var view = drawing.Make("View");
  VekISpecAttrAccess_var access = view;
  EXPECT_FALSE(access->GetAttrKey("GenEnhSmoothEdges"));
  EXPECT_FALSE(view->GetAttribute("GenEnhSmoothEdges"));

  VekISpecAttrKey_var fillets = access->GetAttrKey("FilletRep");
  EXPECT_FALSE(access->HasValue(fillets));
  EXPECT_EQ(access->GetInteger(fillets), 1);  // the type's default
  EXPECT_EQ(access->SetInteger(fillets, 3), S_OK);
  EXPECT_TRUE(access->HasValue(fillets));
  EXPECT_EQ(access->GetInteger(fillets), 3);
  EXPECT_EQ(access->Unset(fillets), S_OK);
  EXPECT_FALSE(access->HasValue(fillets));
  EXPECT_EQ(access->GetInteger(fillets), 1);

  VekISpecAttrKey_var stamp = access->GetAttrKey("DocStamp");
  EXPECT_TRUE(access->HasValue(stamp));  // the type gives a value, and no mere default
  EXPECT_EQ(access->GetInteger(stamp), 0);
}

TEST(Attributes, KeysAreSharedAndFeaturesOfDerivedTypesHaveThoseOfTheBase) {
  FeatureDocument drawing;
  VekISpecAttrAccess_var detail = drawing.Make("Detail"), quick = drawing.Make("QuickDetail");
  EXPECT_EQ(detail->GetAttrKey("Clipping").Get(), quick->GetAttrKey("Clipping").Get());
  EXPECT_TRUE(VekISpecObject_var(quick)->IsSubTypeOf("Detail"));
  EXPECT_TRUE(quick->IsAKindOf("Detail"));
  EXPECT_EQ(VekKeySetDraftCatalog::GetKeyDetailClipping(quick).Get(), quick->GetAttrKey("Clipping").Get());
  EXPECT_FALSE(VekKeySetDraftCatalog::GetKeyViewOperator(quick));
}

TEST(Attributes, AreAddedToOneFeatureAndTakenAway) {
  FeatureDocument drawing;
  VekISpecObject_var one = drawing.Make("View"), other = drawing.Make("View");
  VekISpecAttribute_var added = one->AddAttribute("GenEdgeCurvValue", VekRealAttribute);
  ASSERT_TRUE(added);
  EXPECT_FALSE(added->HasValue());
  EXPECT_EQ(added->SetDouble(0.5), S_OK);
  EXPECT_EQ(one->AddAttribute("GenEdgeCurvValue", VekRealAttribute)->GetDouble(),
            0.5);  // the one that is there
  EXPECT_FALSE(other->GetAttribute("GenEdgeCurvValue"));
  EXPECT_EQ(VekISpecAttrAccess_var(other)->SetDouble(added->GetKey(), 1), E_FAIL);
  EXPECT_FALSE(one->AddAttribute("Odd", 99));

  EXPECT_EQ(one->RemoveAttribute(added), S_OK);
  EXPECT_FALSE(one->GetAttribute("GenEdgeCurvValue"));
  EXPECT_EQ(one->RemoveAttribute("FilletRep"), E_FAIL);  // belongs to the type
}

TEST(Attributes, ListsAppendAtZeroAndGrow) {
  FeatureDocument drawing;
  VekISpecAttribute_var list = drawing.Make("BrokenLines")->GetAttribute("Translation");
  EXPECT_EQ(list->GetKey()->GetKind(), VekListAttribute);
  EXPECT_EQ(list->SetDouble(1), S_OK);
  EXPECT_EQ(list->SetDouble(2), S_OK);
  EXPECT_EQ(list->SetDouble(5, 5), S_OK);
  EXPECT_EQ(list->GetListSize(), 5);
  EXPECT_EQ(list->GetDouble(), 1);
  EXPECT_EQ(list->GetDouble(4), 0);
  EXPECT_EQ(list->GetDouble(9), 0);
  EXPECT_EQ(list->RemoveElement(1), S_OK);
  EXPECT_EQ(list->GetDouble(1), 2);
  EXPECT_EQ(list->GetDouble(4), 5);
  EXPECT_EQ(list->RemoveElement(9), E_INVALIDARG);
  EXPECT_EQ(list->SetInteger(1), E_FAIL);  // of another kind
  EXPECT_EQ(list->Unset(), S_OK);
  EXPECT_FALSE(list->HasValue());

  VekISpecAttribute_var spec = drawing.Make("GenItemMappingElt")->GetAttribute("Spec2D");
  EXPECT_EQ(spec->GetListSize(), 4);
  EXPECT_EQ(spec->SetInteger(7, 2), S_OK);
  EXPECT_EQ(spec->GetInteger(1), -1);
  EXPECT_EQ(spec->GetInteger(2), 7);
  EXPECT_EQ(spec->GetListSize(), 4);
}

TEST(Components, GetAFatherAndLeaveTheEarlierOne) {
  FeatureDocument drawing;
  VekISpecObject_var first = drawing.Make("View"), second = drawing.Make("View"),
                     detail = drawing.Make("Detail");
  EXPECT_FALSE(detail->GetFather());
  EXPECT_EQ(first->GetAttribute("Operator")->SetSpecObject(detail), S_OK);
  EXPECT_EQ(detail->GetFather(), first);
  EXPECT_EQ(second->GetAttribute("Operator")->SetSpecObject(detail), S_OK);
  EXPECT_EQ(detail->GetFather(), second);
  EXPECT_EQ(first->GetAttribute("Operator")->GetListSize(), 0);
  EXPECT_EQ(detail->GetRootFeature(), second);
  // A feature cannot stand inside itself.
  EXPECT_EQ(detail->AddAttribute("Part", VekComponentAttribute)->SetSpecObject(second), E_INVALIDARG);

  EXPECT_EQ(detail->ChangeFather(second->GetAttribute("Operator"), first, first->GetAttribute("AxisSysteme")),
            S_OK);
  EXPECT_EQ(first->GetAttribute("AxisSysteme")->GetSpecObject(), detail);
  EXPECT_EQ(detail->GetFather(), first);
}

TEST(Components, AreMadeWithTheirFeature) {
  FeatureDocument drawing;
  VekISpecObject_var view = drawing.Make("HlrViewFeat");
  VekISpecObject_var infos = view->GetAttribute("ApplicativeInfoContainer")->GetSpecObject();
  ASSERT_TRUE(infos);
  EXPECT_EQ(infos->GetFather(), view);
  EXPECT_EQ(infos->GetAttribute("LogOfActorsInTheUpdate")->GetSpecObject()->GetType(), "DrwGenLogOfActors");
  std::unique_ptr<VekListValVekBaseUnknown_var> children(VekINavigateObject_var(view)->GetChildren());
  EXPECT_EQ(children->Size(), 4);
}

TEST(Components, ThatLoseTheirPlaceAreDeleted) {
  FeatureDocument drawing;
  VekISpecObject_var view = drawing.Make("View");
  int memberCount = drawing.container->ListMembersHere("").Size();
  VekISpecAttribute_var operators = view->GetAttribute("Operator");
  VekISpecObject_var details[4];
  for (VekISpecObject_var& detail : details) operators->SetSpecObject(detail = drawing.Make("Detail"));

  EXPECT_EQ(operators->SetSpecObject(drawing.Make("Section"), 2), S_OK);
  EXPECT_TRUE(details[1]->IsNull());
  EXPECT_THAT(Names(operators->ListComponents("")),
              ElementsAre("Detail.1", "Section.1", "Detail.3", "Detail.4"));
  EXPECT_EQ(operators->RemoveElement(1), S_OK);
  EXPECT_TRUE(details[0]->IsNull());
  view->Remove(details[2]);
  EXPECT_TRUE(details[2]->IsNull());
  EXPECT_EQ(operators->Unset(), S_OK);
  EXPECT_TRUE(details[3]->IsNull());
  EXPECT_EQ(drawing.container->ListMembersHere("").Size(), memberCount);
}

TEST(Links, AreKnownToTheirTargetInTheOrderOfTheirMaking) {
  FeatureDocument drawing;
  VekISpecObject_var view = drawing.Make("View"), target = drawing.Make("Section"),
                     a = drawing.Make("DrwCallout"), b = drawing.Make("BrokenLines"),
                     c = drawing.Make("DrwCallout");
  c->GetAttribute("FeatureDef")->SetSpecObject(target);
  a->GetAttribute("FeatureDef")->SetSpecObject(target);
  b->GetAttribute("SketchElem")->SetSpecObject(target);
  b->GetAttribute("SketchElem")->SetSpecObject(target);
  view->GetAttribute("Operator")->SetSpecObject(target);
  auto pointing = [&](const char* interfaceName = "") {
    VekListValVekBaseUnknown_var list;
    EXPECT_EQ(VekISpecAttrAccess_var(target)->ListPointingObjects(interfaceName, list), S_OK);
    return Names(list);
  };
  EXPECT_THAT(pointing(), ElementsAre("DrwCallout (View.1).2", "DrwCallout (View.1).1", "BrokenLines.1"));
  EXPECT_THAT(pointing("VekIEarlySpec"), ElementsAre());
  c->GetAttribute("FeatureDef")->SetSpecObject(nullptr);
  EXPECT_THAT(pointing(), ElementsAre("DrwCallout (View.1).1", "BrokenLines.1"));

  // Deleted: links to it are emptied, and taken out of lists.
  EXPECT_EQ(VekDibProtectedServices::DeleteSpecAndConnection(target), S_OK);
  EXPECT_EQ(VekDibProtectedServices::DeleteSpecAndConnection(target), S_OK);
  EXPECT_FALSE(a->GetAttribute("FeatureDef")->HasValue());
  EXPECT_EQ(b->GetAttribute("SketchElem")->GetListSize(), 0);
  EXPECT_EQ(view->GetAttribute("Operator")->GetListSize(), 0);
  EXPECT_TRUE(target->IsNull());
  EXPECT_EQ(target->GetDisplayName(), "Section.1");
  EXPECT_FALSE(target->GetFeatContainer());
  EXPECT_FALSE(target->GetAttribute("Type"));
  VekListValVekBaseUnknown_var none;
  EXPECT_TRUE(FAILED(VekISpecAttrAccess_var(target)->ListPointingObjects("", none)));
}
