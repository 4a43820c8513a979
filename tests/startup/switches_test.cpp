/*
 * Checks switches that are read from environment variables, first when they are read and then what
 * their text means. One variable is set, changed and removed between the checks, so the order of
 * the lines is part of each test. The last test looks at identifiers of interfaces and at their
 * registration by name.
 */
#include "startup/switches.h"

#include <gtest/gtest.h>

#include "interfaces/early_objects.h"
#include "interfaces/view_links.h"
#include "platform/runtime/errors.h"

TEST(Switches, KeepTheMomentWhenTheyAreRead) {
  setenv("PLENDOR_TEST_SWITCH", "0", 1);
  // All three are made while the variable holds "0", but load alone reads it at this point.
  Switch::AtLoad load("PLENDOR_TEST_SWITCH");
  Switch::OnFirstUse first("PLENDOR_TEST_SWITCH");
  Switch::AtEachUse each("PLENDOR_TEST_SWITCH");
  unsetenv("PLENDOR_TEST_SWITCH");
  EXPECT_TRUE(load) << "set is on, whatever the value";
  EXPECT_EQ(load.Text(), "0");
  // Now() looks at the environment again, whereas the object itself keeps what it found when it
  // was made.
  EXPECT_FALSE(load.Now());
  // This check is the first use. It finds the variable removed, and that answer stays even after
  // the variable is set to "1".
  EXPECT_FALSE(first);
  EXPECT_FALSE(each);
  setenv("PLENDOR_TEST_SWITCH", "1", 1);
  EXPECT_EQ(load.Text(), "0");
  EXPECT_FALSE(first) << "kept from the first use";
  EXPECT_TRUE(each);
  unsetenv("PLENDOR_TEST_SWITCH");
}

TEST(Switches, ValuesWithAMeaning) {
  auto value = [](const char* text) {
    // Removes the text of the previous case, so that a null text really means not set.
    unsetenv("PLENDOR_TEST_SWITCH");
    if (text) setenv("PLENDOR_TEST_SWITCH", text, 1);
    return Switch::Value("PLENDOR_TEST_SWITCH");
  };
  // Hatching takes 100 for each unit, so "7" gives 700, but "31" gives 3000 and not 3100. Text
  // that is no number gives the same engine and hatching as no text.
  const struct {
    const char* text;
    int engine, hatching;
    bool occlusion, newThreads, oldThreads;
  } cases[] = {{nullptr, 2, 3000, true, true, false}, {"0", 2, 3000, false, true, true},
               {"1", 1, 100, true, true, true},       {"7", 7, 700, true, true, true},
               {"30", 2, 3000, true, true, true},     {"31", 2, 3000, true, true, true},
               {"-1", 2, 3000, true, false, true},    {"some", 2, 3000, true, true, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text ? c.text : "not set");
    Switch::Value v = value(c.text);
    EXPECT_EQ(Switch::HlrEngineMode(v), c.engine);
    EXPECT_EQ(Switch::HatchingPrecision(v), c.hatching);
    EXPECT_EQ(Switch::ForcesHlrOcclusionDetection(v), c.occlusion);
    // The two numbers lie on both sides of a limit. Without a setting, threads are accurate from
    // 6215000 on, and "-1" turns both answers round.
    EXPECT_EQ(Switch::DrawsThreadsAccurately(6215000, v), c.newThreads);
    EXPECT_EQ(Switch::DrawsThreadsAccurately(6214999, v), c.oldThreads);
  }
  EXPECT_EQ(value("0.25").Real(0.04), 0.25);
  EXPECT_EQ(value("wide").Real(0.04), 0.04);
  EXPECT_EQ(value(nullptr).Integer(400), 400);
}

// Components of the host ask for these by their identifiers.
TEST(Interfaces, KeepTheirIdentifiers) {
  EXPECT_EQ(VekIEarlyGenPoint::ClassId(), IID("7A9E5B11-1A8F-48CE-AAE5-DFC6F6E068AA"));
  VekMetaClass* meta = VekMetaClass::Find("VekIDftGenListener");
  ASSERT_TRUE(meta) << "registered when the library is loaded";
  EXPECT_EQ(meta, VekIDftGenListener::MetaObject());
  // The identifier is accepted with braces as well as without them.
  EXPECT_EQ(meta->GetId(), IID("{2CB2A1D8-6148-4098-96EF-9CDC33C1C45A}"));
  EXPECT_EQ(meta->GetKind(), VekInterface);
  EXPECT_STREQ(meta->GetFWname(), "Plendor");
}
