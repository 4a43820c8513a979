// New views are computed with the algorithms of today, older ones as they were until somebody upgrades them.
#include <gtest/gtest.h>

#include "platform/drafting/adapters.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/object_services.h"
#include "tests/support/drawings.h"

namespace {

struct VersioningTest : testing::Test {
  // The members depend on each other from top to bottom: the view needs the drawing, the feature
  // the view, and the last two the feature.
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "Front");
  VekISpecObject_var feature = VekFields(view).GetFeature("HlrViewattr");
  VekIDftGenViewVersioning_var versioning = feature;
  VekFields fields = VekFields(feature);

  // As a drawing of long ago holds it.
  void MakeOld() {
    // A field that is absent, rather than one that holds 0, is what marks a view as old. Some
    // getters then answer with a default, others fail.
    for (const char* name :
         {"GenVersion", "TSAlgoComputation", "_AlgorithmConfiguration", "DftGenFilteringAlgoVersion",
          "Fix_PGP_NoShow_ApplicativeProduct", "NewHiddenBySlideAlgo", "Fix_Slide_GraphicProps_Extraction",
          "DrwApproxForceWF", "DrwForceHLROcclusionDetection", "DrwGenShapeOVPV5Mode",
          "SoftConfigUsedInTransfoMgr", "NewBBoxComputationWhenFiltering"})
      fields.Remove(name);
  }
  int Version() {
    int version = 0;
    versioning->GetGenVersion(version);
    return version;
  }
};

}  // namespace

TEST_F(VersioningTest, NewViewsUseTheAlgorithmsOfToday) {
  int current = 0, number = 0;
  bool flag = false;
  VekDftGenVersionAdpt::GetCurrentSoftwareVersion(&current);
  // A new view is stamped with the version of the running software, so it is compared with that
  // and not with a fixed number.
  EXPECT_EQ(Version(), current);
  EXPECT_EQ(versioning->GetFilteringAlgoVersion(number), S_OK);
  EXPECT_EQ(number, 1);
  EXPECT_EQ(versioning->GetTSAlgoComputation(number), S_OK);
  EXPECT_EQ(number, 509);
  EXPECT_EQ(versioning->HasAlgorithmConfiguration(), S_OK);
  EXPECT_EQ(versioning->GetApproxForceWF(flag), S_OK);
  EXPECT_TRUE(flag);
}

TEST_F(VersioningTest, OlderViewsKeepTheirOwnUntilUpgraded) {
  MakeOld();
  // Both variables start with values that differ from the expected ones, 77 against 0 and true
  // against false, so a getter that succeeds without writing is noticed.
  int number = 77;
  bool flag = true;
  EXPECT_EQ(versioning->GetNewHiddenBySlideAlgo(flag), S_OK);
  EXPECT_FALSE(flag);
  EXPECT_EQ(versioning->GetTSAlgoComputation(number), S_OK);
  EXPECT_EQ(number, 0);
  EXPECT_EQ(versioning->GetApproxForceWF(flag), E_FAIL);
  EXPECT_EQ(versioning->GetUpdateVersion(number), E_FAIL);
  // Not just reading fails: a view without a configuration refuses to have this setting written,
  // too.
  EXPECT_EQ(versioning->SetSoftConfigUsedInTransfoMgr(true), E_FAIL);
  EXPECT_EQ(versioning->HasAlgorithmConfiguration(), E_FAIL);
  EXPECT_FALSE(fields.Has("NewHiddenBySlideAlgo")) << "reading writes nothing";
  EXPECT_EQ(Version(), 0);

  // These four fields test what an upgrade keeps. The mode of 2 and the clash detection survive,
  // DrwOldToolTS is removed, and the 1024 gives way to 509.
  fields.SetInteger("DrwGenShapeOVPV5Mode", 2);
  fields.SetBoolean("DrwClashDetection", true);
  fields.SetBoolean("DrwOldToolTS", true);
  fields.SetInteger("TSAlgoComputation", 1024);
  // The box is an operator of the view and has lost its version as well. The upgrade of the view
  // has to reach it, which the status of 0 shows below.
  VekIDftGenVersion_var ofBox;
  ASSERT_EQ(drawing.factory->CreateBox3D(VekIDftGenVersion::ClassId(), ofBox.ReceiveAny()), S_OK);
  VekFields(ofBox).Remove("GenVersion");
  VekIGenerSpec_var(view)->AddOperator(ofBox);

  for (int times = 1; times <= 2; ++times) {  // twice is the same as once
    VekIUpgrade_var(feature)->Upgrade();
    EXPECT_GT(Version(), 6400000);
    EXPECT_EQ(fields.GetInteger("TSAlgoComputation"), 509);
    EXPECT_EQ(fields.GetInteger("DrwGenShapeOVPV5Mode"), 2);
    EXPECT_TRUE(fields.GetBoolean("DrwClashDetection"));
    EXPECT_FALSE(fields.Has("DrwOldToolTS"));
    EXPECT_EQ(versioning->HasAlgorithmConfiguration(), S_OK);
    EXPECT_EQ(versioning->GetNewBBoxComputationWhenFiltering(flag), S_OK);
    EXPECT_EQ(ofBox->GetVersionStatus(&number), S_OK);
    EXPECT_EQ(number, 0);
  }
}

TEST_F(VersioningTest, StampsOfImportedViews) {
  // In the last two rows the 1024 that was there is kept: 1024 + 511 = 1535 and 1024 + 509 = 1533.
  // Imports 3 and 4 end with 511, which is 509 with the bit of value 2 added; 0 and 5 do without
  // it.
  struct {
    int import, before, after;
  } cases[] = {{0, 0, 509}, {3, 0, 511}, {4, 1024, 1535}, {5, 1024, 1533}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.after);
    fields.SetInteger("PX1ToPX2Imported", c.import);
    fields.SetInteger("TSAlgoComputation", c.before);
    EXPECT_EQ(versioning->UpgradeTSAlgoComputation(), S_OK);
    EXPECT_EQ(fields.GetInteger("TSAlgoComputation"), c.after);
  }
}

TEST_F(VersioningTest, VersionOfTheLastUpdate) {
  int version = 0;
  struct {
    // The last digit is dropped on reading: 6425000 / 10 = 642500. The negative case fixes the
    // direction of rounding, since -15 / 10 gives -1 towards zero where rounding down would give
    // -2.
    int stored, read;
  } cases[] = {{6425000, 642500}, {-15, -1}};
  for (const auto& c : cases) {
    fields.SetInteger("DftGenUpdateVersion", c.stored);
    EXPECT_EQ(versioning->GetUpdateVersion(version), S_OK);
    EXPECT_EQ(version, c.read);
  }
}
