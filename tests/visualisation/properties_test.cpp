#include "platform/visualisation/properties.h"

#include <gtest/gtest.h>

#include "tests/support/features.h"

TEST(Properties, ValuesAreSetOrNot) {
  VekVisPropertiesValues values, other;
  unsigned red = 7, green = 7, blue = 7, width = 7;
  EXPECT_TRUE(FAILED(values.GetColor(red, green, blue)));
  EXPECT_EQ(red, 7u);
  values.SetColor(1, 2, 3, 1);
  values.SetWidth(4);
  other.SetWidth(5);
  other.SetShowAttr(VekAlwaysShown);
  VekVisPropertiesValues both = values + other;
  int inheritance = 0;
  VekShowAttribut show = VekShown;
  EXPECT_EQ(both.GetColor(red, green, blue, &inheritance), S_OK);
  EXPECT_EQ(red * 100 + green * 10 + blue, 123u);
  EXPECT_EQ(inheritance, 1);
  EXPECT_EQ(both.GetWidth(width), S_OK);
  EXPECT_EQ(width, 5u);
  EXPECT_EQ(both.GetShowAttr(show), S_OK);
  EXPECT_EQ(show, VekAlwaysShown);
  EXPECT_TRUE(VekVisPropertiesValues::FromText(both.ToText()) == both);
  both.ResetShowAttr();
  EXPECT_TRUE(FAILED(both.GetShowAttr(show)));
}

TEST(Properties, AttributeSetsPackWithinTheirLimits) {
  VekGraphicAttributeSet set;
  EXPECT_EQ(set.GetLineType(), 1u);
  EXPECT_EQ(set.GetThickness(), 0u);
  set.SetLineType(63);
  set.SetThickness(55);
  EXPECT_EQ(set.attributes, 0xFDFF7400u);
  set.SetLineType(64);
  set.SetThickness(56);
  EXPECT_EQ(set.attributes, 0xFD041400u);
  set.SetColor(256, 2, 3);
  EXPECT_EQ(set.attributes, 0xFF041400u);
  EXPECT_EQ(set.color, 0x000203FFu);
  set.attributes |= VekGraphicAttributeSet::kHiddenForGood;
  set.SetHidden(true);
  EXPECT_EQ(set.attributes, 0xFF041408u);
}

TEST(Properties, StoredValuesComeBeforeTheStandard) {
  VekIVisProperties_var properties = new VekExtIVisProperties;
  VekVisPropertiesValues values;
  values.SetLineType(4);
  EXPECT_TRUE(FAILED(properties->SetPropertiesAtt(values, VekPropertyColor, VekGeomLines)));  // none is set
  EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyAll, VekGeomLines), S_OK);

  VekVisPropertiesValues all;
  unsigned type = 0, width = 0, red = 9, green = 9, blue = 9;
  EXPECT_EQ(properties->GetPropertiesAtt(all, VekPropertyAll, VekGeomLines), S_OK);
  EXPECT_EQ(all.GetLineType(type), S_OK);
  EXPECT_EQ(type, 4u);
  EXPECT_EQ(all.GetWidth(width), S_OK);
  EXPECT_EQ(width, 1u);
  EXPECT_EQ(all.GetColor(red, green, blue), S_OK);
  EXPECT_EQ(red + green + blue, 0u);
  VekGraphicAttributeSet set;
  EXPECT_EQ(properties->GetGraphicAttributSet(set, VekGeomLines), S_OK);
  EXPECT_EQ(set.GetLineType(), 4u);

  EXPECT_EQ(properties->ResetPropertiesAtt(VekPropertyLineType, VekGeomLines), S_OK);
  EXPECT_EQ(properties->GetPropertiesAtt(all, VekPropertyLineType, VekGeomLines), S_OK);
  all.GetLineType(type);
  EXPECT_EQ(type, 1u);
  EXPECT_TRUE(FAILED(properties->GetPropertiesAtt(all, VekPropertyLowIntensity, VekGeomLines)));
  EXPECT_TRUE(FAILED(properties->GetPropertiesAtt(all, VekPropertyColor, 6)));
}

TEST(Properties, FeaturesKeepThemWhenSaved) {
  FeatureDocument drawing, reopened;
  VekISpecObject_var feature = drawing.Make("View");
  VekVisPropertiesValues values;
  values.SetColor(10, 20, 30);
  ASSERT_EQ(VekIVisProperties_var(feature)->SetPropertiesAtt(values, VekPropertyColor, VekGeomLines), S_OK);

  reopened.container->Load(drawing.container->Save());
  reopened.container->AfterLoad();
  VekISpecObject_var again = reopened.container->GetFromTag(drawing.container->GetTag(feature));
  int red = 0, green = 0, blue = 0;
  EXPECT_EQ(VekDftVisPropertiesToolbox::GetColor(again, red, green, blue), S_OK);
  EXPECT_EQ(red * 10000 + green * 100 + blue, 102030);
}
