// Formats of tolerances, and constraints that are offered in 3D.
#include <gtest/gtest.h>

#include "dimensions/constraint_set.h"
#include "dimensions/dimension_services.h"
#include "host/examples.h"
#include "platform/annotation/constraints.h"
#include "platform/features/services.h"
#include "platform/styles/styles.h"
#include "platform/visualisation/objects.h"

namespace {

// An element of a drawing whose standard says just this.
class StandardForTest : public VekIDftElementWithStandard, public VekIDftStandard {
  VEK_COMPONENT(StandardForTest)
 public:
  StandardForTest() = default;
  StandardForTest(int type, const VekListValVekUnicodeString& formats) : type_(type), formats_(formats) {}
  // Element and standard are one object here, so the list given to the constructor is what a
  // caller finds through either interface.
  VekIDftStandard_var GetStandard() override { return this; }
  HRESULT GetString(const VekUnicodeString&, VekUnicodeString&, int) override { return E_FAIL; }
  HRESULT GetInteger(const VekUnicodeString&, int&) override { return E_FAIL; }
  HRESULT GetDouble(const VekUnicodeString&, int, double&) override { return E_FAIL; }
  HRESULT GetListSize(const VekUnicodeString&, int&) override { return E_FAIL; }
  // Type and count are filled in for whatever name is asked; only the return value tells that a
  // single name is known. A caller that skips that value would take the formats for those of
  // another parameter.
  HRESULT GetParameterInfo(const VekUnicodeString& name, int& type, int& count) override {
    type = type_;
    count = formats_.Size();
    return name == "General.AllowedToleranceFormats" ? S_OK : E_FAIL;
  }
  // Name and index are ignored, so GetParameterInfo alone holds a caller back from asking for
  // something else.
  HRESULT GetParameterValues(const VekUnicodeString&, int, VekListValVekUnicodeString& values, int) override {
    values = formats_;
    return S_OK;
  }

 private:
  int type_ = 0;
  VekListValVekUnicodeString formats_;
};
VEK_EXTENSION(StandardForTest, VekStandalone)
VEK_ANSWERS(StandardForTest, VekIDftElementWithStandard)
VEK_ANSWERS(StandardForTest, VekIDftStandard)

TEST(ToleranceFormat, IsOneThatTheStandardAllows) {
  constexpr int kTexts = 6, kNumbers = 7;
  // TOL_NUM2 wins wherever it stands in the list; without it the first entry that is not empty is
  // taken, so the second case gives ANS_NUM. A list with nothing usable, or one whose type is
  // kNumbers, leads back to TOL_NUM2.
  const struct {
    int type;
    VekListValVekUnicodeString allowed;
    const char* format;
  } cases[] = {{kTexts, {"ANS_NUM", "TOL_NUM2"}, "TOL_NUM2"},
               {kTexts, {"", "ANS_NUM", "ISONUM"}, "ANS_NUM"},
               {kTexts, {"", ""}, "TOL_NUM2"},
               {kTexts, {}, "TOL_NUM2"},
               {kNumbers, {"ANS_NUM"}, "TOL_NUM2"}};
  for (const auto& c : cases) {
    VekBaseUnknown_var element = VekHandle<StandardForTest>(new StandardForTest(c.type, c.allowed));
    EXPECT_EQ(c.format, VekGenDimServices::GetTolDescription(element));
  }
  // An empty handle has no standard to ask and must end in the same fallback.
  VekBaseUnknown_var nothing;
  EXPECT_EQ("TOL_NUM2", VekGenDimServices::GetTolDescription(nothing));
}

// ---- Offered constraints ----

TEST(ConstraintSet, TellsItsViewersWhatItHolds) {
  const Bracket bracket;
  VekListValVekISpecObject_var sizes;
  VekIDescendants_var(bracket.plate)->GetAllChildren(VekIDimCst::ClassName(), sizes);
  // Lists count from 1 and entries 1 and 2 are used below, so a shorter list has to end the test
  // here.
  ASSERT_GT(sizes.Size(), 1);
  const VekIGenDimSetOfCst_var set = VekGenDimSetOfCstFactory::CreateGenDimSetOfCst();
  ASSERT_TRUE(set);
  std::string heard;
  VekNotificationDispatcher* dispatcher = VekIModelEvents_var(set)->GetDispatcher();
  // Each event adds one sign in the order of arrival, so a missing, doubled or misplaced one
  // changes the text. An event of another class adds a question mark and fails the comparison too.
  const auto hear = [&](const VekUnicodeString&, void*, VekNotification* event, void*, int) {
    heard += VekSysDynamicCast<VekCreate>(event) ? "+" : VekSysDynamicCast<VekDelete>(event) ? "-" : "?";
  };
  const VekBaseUnknown_var viewer = new VekEventSubscriber;
  AddCallback(viewer, dispatcher, dispatcher->GetConnexion(), hear);
  set->AddConstraint(sizes[1]);
  set->AddConstraint(sizes[2]);
  set->AddConstraint(bracket.plate);
  const auto* holder = VekSysDynamicCast<VekGenDimSetOfCst>(set->GetImpl(0));
  EXPECT_EQ(2, holder->GetConstraints().Size()) << "the plate is none";
  VekRep* shown = VekI3DGeoVisu_var(set)->GetRep();
  ASSERT_TRUE(shown);
  // One child stands for each constraint held; the plate left no shape either.
  EXPECT_EQ(2, shown->GetChildren().Size());
  set->RemoveConstraint(sizes[1]);
  EXPECT_EQ(1, holder->GetConstraints().Size());
  set->RemoveAllConstraints();
  // The first call drops the one constraint that is left. The second finds the set empty and must
  // stay silent, or a third minus would be heard.
  set->RemoveAllConstraints();
  EXPECT_EQ(0, holder->GetConstraints().Size());
  EXPECT_EQ("++--", heard);
}

}  // namespace
