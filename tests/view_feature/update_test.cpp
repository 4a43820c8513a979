// An update that breaks off at any step leaves nothing behind that the next one could stumble over.
#include <gtest/gtest.h>

#include <optional>

#include "links/update_buffer.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/updates.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

enum Step { kNone, kBegin, kRetrieval, kResult, kEnd };
Step failing = kNone;
int computed = 0;

void FailAt(Step step) {
  if (failing == step) VekThrow(new VekError(1, "Broken", "Test"));
}

}  // namespace

class FailingApplication : public VekIDftGenViewUpdateTransactions,
                           public VekIDftGenViewUpdateTransactionsInternal {
  VEK_COMPONENT(FailingApplication)
 public:
  HRESULT GetKey(VekUnicodeString& key) override {
    key = "FailingApplication";
    return S_OK;
  }
  HRESULT BeginUpdate(VekDftGenContext*) override {
    FailAt(kBegin);
    return S_OK;
  }
  HRESULT AfterObjectsRetrieval(VekDftGenContext*, VekIDftGenRequestFactory*, Requests&, Requests&,
                                Requests&) override {
    FailAt(kRetrieval);
    return S_OK;
  }
  HRESULT EndUpdate(VekDftGenContext*) override {
    FailAt(kEnd);
    return S_OK;
  }
  HRESULT HasAffectedTheUpdate(VekDftGenContext*, bool& affected) override {
    affected = false;
    return S_OK;
  }
};
VEK_EXTENSION(FailingApplication, VekStandalone, VekNull)
VEK_ANSWERS(FailingApplication, VekIDftGenViewUpdateTransactions)
VEK_ANSWERS(FailingApplication, VekIDftGenViewUpdateTransactionsInternal)
VEK_CREATES(FailingApplication)

// Stands in for the computation of a view, when it is wanted.
class StandInResult : public VekIDrwResult {
  VEK_COMPONENT(StandInResult)
 public:
  static inline bool wanted = false;
  static inline std::optional<ShownBody> shown;
  VekBaseUnknown_var Build() override {
    ++computed;
    FailAt(kResult);
    Generate(VekIHlrView_var(GetViewFeature()), *shown);
    return GetViewFeature();
  }
  VekISpecObject_var GetViewFeature() override { return GetImpl(0); }
  bool HasGeneratedResult() override { return VekIHlrView_var(GetImpl(0))->GetDrawItemList().Size() > 0; }
  HRESULT UpdateViewDimensions() override { return S_OK; }
};
static int WantsStandIn(VekBaseUnknown*) {
  return StandInResult::wanted;
}
VEK_EXTENSION(StandInResult, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(StandInResult, VekIDrwResult)
VEK_PRECONDITION(StandInResult, WantsStandIn)

namespace {

class UpdateTest : public testing::Test, protected DrawingFixture {
 protected:
  ~UpdateTest() override {
    failing = kNone;
    StandInResult::shown.reset();
    UseStandIn(false);
  }
  static void UseStandIn(bool use) {
    static VekMetaClass* real = VekMetaClass::Find("VekDrwViewResult");
    static const auto usual = real->condition;
    real->condition = use ? [](VekBaseUnknown*) { return 0; } : usual;
    StandInResult::wanted = use;
  }
  static void ExpectNothingLeft() {
    EXPECT_FALSE(VekDftGenUpdateBuffer::GetBuffer());
    EXPECT_FALSE(VekDrwGenBufferMgr::GetDrwGenBufferMgr()->IsBufferTypeActivated(VekDrwViewUpdateBuffer));
  }

  Assembly assembly;
};

TEST_F(UpdateTest, ErrorsLeaveNothingBehind) {
  ChangedView view(AddView(100, 100, "View"), assembly.root);
  const int edges = view.Feature()->GetDrawItemList().Size();
  ASSERT_GT(edges, 10);
  for (Step step : {kBegin, kRetrieval, kEnd}) {
    SCOPED_TRACE(step);
    failing = step;
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    view.Update();
    ExpectNothingLeft();
    EXPECT_FALSE(view.Feature()->Updating());

    failing = kNone;
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    EXPECT_EQ(view.Update(), 0);
    ExpectNothingLeft();
    EXPECT_EQ(view.Feature()->GetDrawItemList().Size(), edges);
    EXPECT_EQ(view.Status(), VekDftUpToDate);
  }
}

TEST_F(UpdateTest, RunsAroundAnyResult) {
  UseStandIn(true);
  StandInResult::shown = Show(assembly.bracketPart, assembly.root, assembly.bracket);
  computed = 0;
  ChangedView view(AddView(100, 100, "View"), assembly.root);
  EXPECT_EQ(computed, 1);
  EXPECT_GT(view.Feature()->GetDrawItemList().Size(), 10);
  VekISpecObject_var(view.Feature())->Update();
  EXPECT_EQ(computed, 1) << "an unchanged model is not computed again";

  failing = kResult;
  VekFields(assembly.bracketPart.boss).SetDouble("Length", 20);
  assembly.bracketPart.Update();
  view.Update();
  EXPECT_EQ(computed, 2);
  ExpectNothingLeft();
  EXPECT_NE(view.Status(), VekDftUpToDate) << "a failure is no success";

  failing = kNone;
  EXPECT_EQ(view.Update(), 0);
  EXPECT_EQ(computed, 3);
  EXPECT_EQ(view.Status(), VekDftUpToDate);
}

}  // namespace

VEK_MODULE()
