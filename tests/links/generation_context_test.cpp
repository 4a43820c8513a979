// The context that travels with the requests of a view.
#include "links/generation_context.h"

#include <gtest/gtest.h>

#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "tests/support/drawings.h"

namespace {

// Checks the context object made by NewGenContext, with and without a view to start from. Without
// one, the policy for representations comes from a drafting setting and the keywords from the
// caller. With one, policy, description, scale and drawing are taken from the view.
int PolicyOf(VekDftGenContext* context) {
  vekDftGenRepPolicy policy{};
  EXPECT_EQ(GetRepPolicyFromGenContext(context, policy), S_OK);
  return policy;
}

}  // namespace

TEST(GenerationContext, WithoutView) {
  auto* settings = VekSettingRepository::GetRepository("DraftingOptions");
  // Pairs of setting and expected policy. Settings 3 and 4 become 4 and 5, so policy 3 is not
  // reached from here, and values out of range such as 7 and -1 give 0.
  for (auto [setting, policy] : {std::pair(0, 0), {1, 1}, {2, 2}, {3, 4}, {4, 5}, {7, 0}, {-1, 0}}) {
    settings->WriteSetting("Drw3DExtractedRepresentations", setting);
    VekIStringList_var keywords = new VekIStringListImpl;
    keywords->Add(0, u"");
    keywords->Add(1, u"Mine");
    VekDftGenContext_var context;
    EXPECT_EQ(NewGenContext(nullptr, context.Receive(), keywords), S_OK);
    EXPECT_EQ(PolicyOf(context), policy);
    EXPECT_EQ(context->IsStringContainedInDescription("Mine"), S_OK);
    EXPECT_NE(context->IsStringContainedInDescription(""), S_OK);
  }
  // The repository outlives this test, so the setting is removed to keep it from the others.
  settings->RemoveSetting("Drw3DExtractedRepresentations");
  vekDftGenRepPolicy policy{};
  int algorithms = 1;
  VekDftGenContext_var empty = new VekDftGenContext;
  EXPECT_EQ(GetRepPolicyFromGenContext(empty, policy), E_FAIL);
  // The call fails and still writes its output: policy started at 0 and is now 2. Likewise the
  // algorithm goes from 1 to 0.
  EXPECT_EQ(policy, 2);
  EXPECT_TRUE(FAILED(GetTSAlgoFromGenContext(empty, algorithms)));
  EXPECT_EQ(algorithms, 0);
}

TEST(GenerationContext, OfAView) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  VekIGenerSpec_var(view)->SetScan3DRepsMode(3);
  // This field of the view is what puts "Unfolded" into the description checked below.
  VekFields(view).SetInteger("UnfoldedView", 1);
  const auto feature = VekGetGenerated<VekISpecObject>(view);
  // The view and its generated feature must lead to the same answers.
  for (const VekBaseUnknown_var& start : {VekBaseUnknown_var(view), VekBaseUnknown_var(feature)}) {
    VekDftGenContext_var context;
    ASSERT_EQ(NewGenContext(start, context.Receive()), S_OK);
    EXPECT_EQ(PolicyOf(context), 3);
    EXPECT_EQ(context->IsStringContainedInDescription("Unfolded"), S_OK);
    double scale = 0;
    EXPECT_EQ(context->GetCurrentViewScale(scale), S_OK);
    EXPECT_GT(scale, 0);
    EXPECT_TRUE(context->GetCurrentDrawing());
  }
  // Starts as null, so the check below shows that a refused call hands out no context.
  VekDftGenContext* untouched = nullptr;
  EXPECT_EQ(NewGenContext(drawing.sheet, &untouched), E_FAIL) << "a sheet leads to no view";
  EXPECT_FALSE(untouched);
  EXPECT_EQ(NewGenContext(view, nullptr), E_INVALIDARG);
}
