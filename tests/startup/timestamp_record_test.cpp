/*
 * Checks the record of timestamps that is kept during a status test: views contain links, and
 * links contain lines for products, representations and features. A view has to be opened before a
 * link, and a link before its lines, so many checks are about calls that come out of turn. The
 * record hangs on the buffer that the fixture activates and disappears when that buffer is
 * released.
 */
#include "startup/timestamp_record.h"

#include <gtest/gtest.h>

#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_context.h"

namespace {

// A key of a link, equal to every other one with its number.
class VekDftTSData : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDftTSData)
 public:
  explicit VekDftTSData(int number = 0) : number(number) {}
  // The cast gives null for an object of another type, which then counts as different.
  int IsEqual(const VekBaseUnknown* other) const override {
    auto* key = dynamic_cast<const VekDftTSData*>(other);
    return key && key->number == number;
  }
  int number;
};
VEK_EXTENSION(VekDftTSData, VekStandalone)

VekBaseUnknown_var Key(int number) {
  // Each call makes a new object, so a key can be found again only through IsEqual.
  return new VekDftTSData(number);
}

VekDftGenContext_var Context(int viewVersion) {
  VekDftGenContext_var context = new VekDftGenContext;
  // The version is all that tells two of these contexts apart. The tests pass a new object with
  // version 1 and expect it to be taken for the same view.
  context->SetCurrentViewVersion(viewVersion);
  return context;
}

struct TimestampRecord : testing::Test {
  void SetUp() override { VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ActivateBuffer(VekDrwStatusTestBuffer); }
  void TearDown() override {
    VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ResetAndReleaseAllBuffer(VekDrwStatusTestBuffer);
  }
};

}  // namespace

TEST_F(TimestampRecord, LivesAsLongAsTheStatusTest) {
  VekDebugTimestamp_var record = VekDebugTimestamp::GetDebugTimestampContainer();
  ASSERT_TRUE(record);
  EXPECT_EQ(VekDebugTimestamp::GetDebugTimestampContainer(), record);
  // Called by hand to release the buffer early. The framework calls it again after the test, so a
  // second release must do no harm.
  TearDown();
  EXPECT_FALSE(VekDebugTimestamp::GetDebugTimestampContainer());
}

TEST_F(TimestampRecord, DescribesEachViewAndEachLinkOnce) {
  VekDebugTimestamp_var record = VekDebugTimestamp::GetDebugTimestampContainer();
  EXPECT_EQ(record->AddGVSTSInfo(1), E_FAIL);
  // A null context is no error but opens no view, which is why the link on the next line is
  // refused.
  EXPECT_EQ(record->BeginViewTSRecord(nullptr), S_FALSE);
  EXPECT_EQ(record->BeginLinkTSRecord(Key(1)), E_FAIL);

  ASSERT_EQ(record->BeginViewTSRecord(Context(1)), S_OK);
  EXPECT_EQ(record->BeginLinkTSRecord(record), E_FAIL) << "no key of a link";
  ASSERT_EQ(record->BeginLinkTSRecord(Key(1)), S_OK);
  EXPECT_EQ(record->BeginLinkTSRecord(Key(2)), E_FAIL) << "the first one is still open";
  record->AddLinkIdentifierInfo("Bracket");
  record->AddProductTSInfo(1, 2, 3, 4, "Assembly");
  record->AddRepTSInfo(10, nullptr);
  record->AddRepTSInfo(20, "id-7");
  record->AddFeatureTSInfo(-5, 5, nullptr);
  // The total must match the lines: 1 + 2 + 3 + 4 for the product, 10 + 20 for the representations
  // and -5 + 5 for the feature make 40.
  EXPECT_EQ(record->EndLinkTSRecord(40), S_OK);
  EXPECT_EQ(record->AddPathOfInstancesTSInfo(1, "A/B"), E_FAIL);
  record->AddGVSTSInfo(9);
  // The view adds its own 9 to the 40 of the link.
  record->EndViewTSRecord(49);

  // The same context again opens nothing, another one refers to the link that is known.
  EXPECT_EQ(record->BeginViewTSRecord(Context(1)), S_OK);
  EXPECT_EQ(record->BeginLinkTSRecord(Key(3)), E_FAIL);
  ASSERT_EQ(record->BeginViewTSRecord(Context(2)), S_OK);
  // A known key succeeds without opening the link again, so the next line has nothing to add to.
  EXPECT_EQ(record->BeginLinkTSRecord(Key(1)), S_OK);
  EXPECT_EQ(record->AddRepTSInfo(1, nullptr), E_FAIL);

  const std::vector<VekDebugTimestamp::View>& views = record->GetViews();
  ASSERT_EQ(views.size(), 2u);
  EXPECT_EQ(views[0].cumulated, 49);
  // Both views refer to the same link, not to equal copies.
  ASSERT_EQ(views[0].links, views[1].links);
  const VekDebugTimestamp::Link& link = *views[0].links[0];
  EXPECT_EQ(link.identifier, "Link | Bracket");
  EXPECT_EQ(link.total, 40);
  EXPECT_EQ(link.products[0].text, "Product 1 | Assembly");
  // Numbers in the texts start at 1 for each kind, and a null reference is written out in words.
  EXPECT_EQ(link.representations[0].text, "Rep 1 | No Ref ID");
  EXPECT_EQ(link.representations[1].text, "Rep 2 | Ref ID is id-7");
  EXPECT_EQ(link.features[0].text, "Feature 1 | ");
}

TEST_F(TimestampRecord, LinesThatDoNotAddUpAreDropped) {
  VekDebugTimestamp_var record = VekDebugTimestamp::GetDebugTimestampContainer();
  record->BeginViewTSRecord(Context(1));
  record->BeginLinkTSRecord(Key(1));
  record->AddRepTSInfo(10, "a");
  // The one line holds 10, but the total says 11. The lines are dropped and the total is kept.
  record->EndLinkTSRecord(11);
  const VekDebugTimestamp::Link& link = *record->GetViews()[0].links[0];
  EXPECT_TRUE(link.representations.empty());
  EXPECT_EQ(link.total, 11);
  record->BeginLinkTSRecord(Key(2));
  EXPECT_EQ(record->EndViewTSRecord(0), S_OK);
  EXPECT_EQ(record->BeginViewTSRecord(Context(2)), S_OK);
  EXPECT_EQ(record->BeginLinkTSRecord(Key(3)), S_OK)
      << "a link that was left open does not block the next view";
  EXPECT_EQ(record->EndViewTSRecord(0), S_OK);
  // Closing a view when none is open is accepted too.
  EXPECT_EQ(record->EndViewTSRecord(0), S_OK);
}
