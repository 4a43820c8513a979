// What is known of a view's status, without a view.
#include "view_feature/update_status.h"

#include <gtest/gtest.h>

namespace {

struct AskedStatus : UpdateStatus {
  bool truth = true;
  int style = 7;
  int questions = 0;
  bool Ask() {
    auto findOut = [&] {
      ++questions;
      return truth;
    };
    return IsUpToDate(findOut, [&] { return style; });
  }
};

}  // namespace

TEST(UpdateStatus, FindsOutOnce) {
  AskedStatus status;
  EXPECT_TRUE(status.Ask() && status.Ask());
  EXPECT_EQ(status.questions, 1);
  status.style = 8;
  EXPECT_FALSE(status.Ask()) << "the view has another style now";
  status.style = 7;
  EXPECT_TRUE(status.Ask());

  status.truth = false;
  status.ForgetAnswer();
  EXPECT_FALSE(status.Ask() || status.Ask());
  EXPECT_EQ(status.questions, 2);
  status.truth = true;
  EXPECT_FALSE(status.Ask()) << "nobody said that something changed";
  status.Begin();
  EXPECT_TRUE(status.Ask()) << "each update finds out again";
}

TEST(UpdateStatus, OfAFailingViewIsUpToDateUntilTheUpdateEnds) {
  AskedStatus status;
  status.truth = false;
  status.Begin();
  EXPECT_TRUE(status.IsUpdating());
  EXPECT_EQ(status.CountBuild(), 1);
  EXPECT_FALSE(status.Ask());
  status.Fail();
  EXPECT_TRUE(status.Ask()) << "whoever asks again would compute it without end";
  EXPECT_EQ(status.CountBuild(), 2);
  status.End();
  EXPECT_FALSE(status.IsUpdating());
  EXPECT_FALSE(status.Ask());
  EXPECT_EQ(status.CountBuild(), 1);
}
