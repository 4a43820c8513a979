#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/runtime/errors.h"
#include "tests/support/features.h"

using testing::ElementsAre;

static std::vector<std::string> theBuilds;

namespace {
// Notes each build; fails when its feature is named so.
class TestBuilder : public VekSpecObjectExt {
  VEK_COMPONENT(TestBuilder, VekSpecObjectExt)
 public:
  int Build() override {
    theBuilds.push_back(GetDisplayName().ToStdString());
    if (theBuilds.back() == "Broken") VekThrow(new VekError(1));
    return 3;
  }
};
VEK_EXTENSION(TestBuilder, VekDataExtension, "TestPad")
VEK_ANSWERS(TestBuilder, VekISpecObject)
VEK_FEATURE_TYPES(test,
                  {.name = "TestPad",
                   .attributes = {{.name = "Profile", .kind = VekFeatureAttribute, .input = true},
                                  {.name = "Height", .kind = VekRealAttribute, .value = 10.0, .input = true},
                                  {.name = "Colour", .kind = VekIntegerAttribute},
                                  {.name = "Parts", .kind = VekComponentAttribute, .list = true}},
                   .label = "Pad"})

// An early type that marks its objects when field 1 asks for it.
class TestEmulator : public VekOsmEarlyEmulator {
 public:
  void OnInit(const VekBaseUnknown_var& object) override {
    VekIEarlySpec_var(object)->AttachBlock(VekOsmCreateEarlateBlockByName("VekTransfoData"), "", 1);
  }
  void OnRemove(const VekBaseUnknown_var& object) override {
    theBuilds.push_back("removed " + std::to_string(VekIEarlySpec_var(object)->GetInteger(2)));
  }
  HRESULT BeforeIsUpToDate(const VekBaseUnknown_var& object) override {
    if (VekIEarlySpec_var(object)->GetInteger(1) == 0) return S_OK;
    VekISpecObject_var(object)->SetUpToDate(false);
    return E_FAIL;
  }
};
}  // namespace

class Update : public testing::Test {
 protected:
  Update() { theBuilds.clear(); }
  FeatureDocument part;
  VekISpecObject_var pad = part.Make("TestPad"), sketch = part.Make("TestPad");
};

TEST_F(Update, BuildsInputsFirstAndOnlyWhatIsMarked) {
  pad->GetAttribute("Profile")->SetSpecObject(sketch);
  EXPECT_FALSE(pad->IsUpToDate());
  EXPECT_EQ(pad->Update(), 3);
  EXPECT_THAT(theBuilds, ElementsAre("Pad.2", "Pad.1"));
  EXPECT_TRUE(pad->IsUpToDate());
  EXPECT_EQ(pad->Update(), 0);
  pad->GetAttribute("Colour")->SetInteger(5);  // no input
  EXPECT_EQ(pad->Update(), 0);
  pad->GetAttribute("Height")->SetDouble(20);
  EXPECT_EQ(pad->Update(), 3);
  EXPECT_EQ(theBuilds.size(), 3u);
  pad->Build();
  EXPECT_EQ(theBuilds.size(), 4u);

  sketch->GetAttribute("Profile")->SetSpecObject(pad);  // a ring ends
  EXPECT_EQ(pad->Update(), 0);
  EXPECT_EQ(theBuilds.back(), "Pad.2");
}

TEST_F(Update, KeepsTheMarkAfterAnError) {
  pad->Update();
  pad->SetDisplayName("Broken");
  pad->SetUpToDate(false);
  EXPECT_THROW(pad->Update(), VekErrorPtr<VekError>);
  EXPECT_FALSE(pad->IsUpToDate());
  pad->SetDisplayName("");
  EXPECT_EQ(pad->Update(), 3);

  VekSysDynamicCast<VekSpecObjectExt>(pad->GetImpl(1))->MarkForRebuild();
  EXPECT_TRUE(pad->IsUpToDate());
  EXPECT_EQ(pad->Update(), 3);
  EXPECT_EQ(pad->Update(), 0);
}

TEST_F(Update, StampsFathersWithTheirComponents) {
  pad->GetAttribute("Parts")->SetSpecObject(sketch);
  VekISpecObject_var other = part.Make("TestPad");
  EXPECT_TRUE(pad->IsOlderThan(other));
  int stamp = sketch->GetAttribute("Colour")->GetStamp();
  sketch->GetAttribute("Colour")->SetInteger(1);
  EXPECT_NE(sketch->GetAttribute("Colour")->GetStamp(), stamp);
  EXPECT_TRUE(other->IsOlderThan(pad));
  EXPECT_LT(pad->GetTimeStamp(), other->GetTimeStamp());
}

TEST_F(Update, NotifiesOfNamesAndBuilds) {
  int count = 0;
  VekISpecEvents_var events = pad;
  AddCallback(sketch.Get(), events.Get(), VekSpecNotification::ClassName(),
              VekSubscriberMethod([&](auto&&...) { ++count; }));
  pad->Update();
  EXPECT_EQ(count, 1);
  pad->SetDisplayName("Base");
  EXPECT_EQ(count, 2);
}

TEST_F(Update, AsksTheEmulatorOfEarlyObjects) {
  TestEmulator emulator;
  EXPECT_TRUE(emulator.Register("TestEarly"));
  EXPECT_FALSE(TestEmulator().Register("TestEarly"));
  VekIEarlySpec_var early = part.MakeEarly("TestEarly");
  VekISpecObject_var feature = early;
  feature->SetUpToDate(true);
  EXPECT_TRUE(feature->IsUpToDate());
  early->SetInteger(1, 1);
  EXPECT_FALSE(feature->IsUpToDate());
  early->SetInteger(0, 1);
  EXPECT_FALSE(feature->IsUpToDate());
  early->SetInteger(7, 2);
  LifeCycleObject_var(early)->remove();
  EXPECT_THAT(theBuilds, ElementsAre("removed 7"));
}

TEST(EarlyFields, AreNumberedByKind) {
  FeatureDocument drawing;
  VekIEarlySpec_var edge = drawing.MakeEarly("VekEarlyGenItem"), other = drawing.MakeEarly("VekEarlyGenItem");
  EXPECT_FALSE(edge->HasField(VekIntegerAttribute, 7));
  edge->SetInteger(-3, 7);
  edge->SetInteger(5, 2);
  edge->SetDouble(0.5, 2);
  edge->SetString("Hole", 1);
  edge->SetObject(other, 1);
  EXPECT_EQ(edge->GetInteger(7), -3);
  EXPECT_EQ(edge->GetInteger(3), 0);
  EXPECT_FALSE(edge->HasField(VekIntegerAttribute, 3));
  EXPECT_EQ(edge->GetDouble(2), 0.5);
  EXPECT_EQ(edge->GetObject(1), other);
  EXPECT_FALSE(edge->GetOwnedObject(1));
  edge->SetDoubleList({1, 2, 3});
  EXPECT_EQ(edge->GetDouble(2), 2);
  edge->RemoveField(VekStringAttribute, 1);
  EXPECT_EQ(edge->GetString(1), "");
  for (int number : {0, -1, 1 << 24, 2'000'000'000}) edge->SetInteger(1, number);  // there are no such fields
  EXPECT_EQ(edge->GetInteger(0), 0);

  VekDibProtectedServices::DeleteSpecAndConnection(other);
  EXPECT_FALSE(edge->HasField(VekFeatureAttribute, 1));
}

TEST(EarlyFields, BearTheNamesOfAttributes) {
  FeatureDocument drawing;
  VekIEarlySpec_var stabilizer = drawing.MakeEarly("VekEarlyHRVStabilizer"),
                    link = drawing.MakeEarly("VekEarlyTransfo");
  VekISpecAttrAccess_var access = stabilizer;
  VekISpecAttrKey_var key = access->GetAttrKey("ProductPtr");
  EXPECT_FALSE(access->HasValue(key));
  stabilizer->SetObject(link, 3);
  EXPECT_TRUE(access->HasValue(key));
  EXPECT_EQ(access->GetSpecObject(key), link);
  EXPECT_EQ(access->Unset(key), S_OK);
  EXPECT_FALSE(stabilizer->GetObject(3));
  EXPECT_FALSE(VekISpecAttrAccess_var(link)->GetAttrKey("ProductPtr"));
}

TEST(EarlyFields, PointAtWhatTheyOwn) {
  FeatureDocument drawing;
  VekIEarlySpec_var link = drawing.MakeEarly("VekEarlyTransfoStable"),
                    owned = drawing.MakeEarly("VekEarlyTransfo"), edge = drawing.MakeEarly("VekEarlyGenItem");
  edge->SetObject(link, 3);
  link->SetOwnedObject(owned, 1);
  auto pointing = [](const VekISpecAttrAccess_var& target) {
    VekListValVekBaseUnknown_var list;
    target->ListPointingObjects("VekISpecObject", list);
    return list;
  };
  ASSERT_EQ(pointing(link).Size(), 2);
  EXPECT_EQ(pointing(link)[1], edge);
  EXPECT_EQ(pointing(link)[2], link);
  ASSERT_EQ(pointing(owned).Size(), 1);
  EXPECT_EQ(pointing(owned)[1], link);
}
