// A derived view looks like the view that it comes from.
#include "api/taken_over.h"

#include <gtest/gtest.h>

#include "platform/drafting/dress_up.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "tests/support/drawings.h"

TEST(TakenOver, AxisSystemAndSettingsComeFromTheReferenceView) {
  for (const int mask : {0, int{VekDrwTakeSettings}}) {
    SCOPED_TRACE(mask);
    DrawingFixture f;
    VekIView_var reference = f.AddView(0, 0, "Reference"), view = f.AddView(0, 0, "Derived");
    VekIGenerSpec_var from = reference, to = view;
    VekISpecObject_var axes;
    f.factory->CreateAxisSystem(VekISpecObject::ClassId(), axes.ReceiveAny());
    VekFields(axes).SetDouble("X_Origin", 70);
    VekISpecObject_var(reference)->GetAttribute("AxisSysteme")->SetSpecObject(axes);
    VekFields(reference).SetInteger("UnfoldedView", 1);
    from->SetScan3DRepsMode(3);
    const int hidden = 1 - to->GetHiddenLinesMode();
    from->SetHiddenLinesMode(hidden);
    from->SetFilletRepresentation(3);
    for (const char* type : {VekIDrwThread::ClassName(), "GenSmoothEdges"}) {
      bool extracted = false;
      to->GetExtractionMode(type, &extracted);
      from->SetExtractionMode(type, !extracted);
    }

    ASSERT_EQ(TakenOver::ApplyCreationOrientation(reference, view, mask), S_OK);
    VekISpecObject_var copied = VekFields(view).GetFeature("AxisSysteme");
    EXPECT_EQ(VekFields(copied).GetDouble("X_Origin"), 70);
    EXPECT_FALSE(copied == axes);
    EXPECT_EQ(to->GetProjectionPlane().GetOrigin(), VekMathPoint(70, 0, 0));
    int scan = 0;
    to->GetScan3DRepsMode(&scan);
    EXPECT_EQ(scan, 3);
    EXPECT_EQ(VekFields(view).GetInteger("UnfoldedView"), 1);

    const bool isCopied = mask != 0;
    int fillets = 0;
    to->GetFilletRepresentation(&fillets);
    EXPECT_EQ(fillets == 3, isCopied);
    EXPECT_EQ(to->GetHiddenLinesMode() == hidden, isCopied);
    for (const char* type : {VekIDrwThread::ClassName(), "GenSmoothEdges"}) {
      bool source = false, extracted = false;
      from->GetExtractionMode(type, &source);
      to->GetExtractionMode(type, &extracted);
      EXPECT_EQ(source == extracted, isCopied) << type;
    }
  }
}

TEST(TakenOver, SettingsDecideWhatClientsMayAskFor) {
  auto* settings = VekSettingRepository::GetRepository("DraftingOptions");
  EXPECT_EQ(TakenOver::GetCreationPropagationMask(63), 4);
  settings->WriteSetting("GenPropagation", 1);
  EXPECT_EQ(TakenOver::GetCreationPropagationMask(0), 28);
  EXPECT_EQ(TakenOver::ComputeCreationOptions(1, nullptr, ""), 28);
  settings->RemoveSetting("GenPropagation");
}
