// Views that were cut loose from the model.
#include <gtest/gtest.h>

#include "platform/drafting/view_services.h"
#include "platform/products/assembly.h"
#include "tests/support/front_view.h"

namespace {

TEST(IsolatedView, NoUpdateTouchesIt) {
  const FrontViewFixture f;
  const int lines = f.CountLines(f.front);
  VekFields(f.front).SetBoolean("GenViewIsolated", true);
  VekProductServices::Remove(f.assembly.firstBolt);
  EXPECT_TRUE(f.IsUpToDate(f.front));
  const VekIDftGenViewUpdate_var update = f.Get<VekIDftGenViewUpdate>(f.front);
  for (int mode : {0, 1, 2}) {
    SCOPED_TRACE(mode);
    EXPECT_EQ(update->UpdateView(mode), 1);
    EXPECT_EQ(update->RunUpdate(mode), 1);
    EXPECT_EQ(f.CountLines(f.front), lines);
  }
  const VekISpecObject_var feature = f.Get<VekISpecObject>(f.front);
  feature->SetUpToDate(false);
  VekISpecObject_var(f.front)->Update();
  EXPECT_EQ(f.CountLines(f.front), lines);
}

}  // namespace
