// A view remembers who took part in its last update.
#include <gtest/gtest.h>

#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/updates.h"
#include "tests/support/generated.h"

VEK_MODULE()

namespace {

// A request that may stand in for another one.
class Request : public VekDftGenRequestAdpt, public VekIDftGenRequestOverride {
  VEK_COMPONENT(Request, VekDftGenRequestAdpt)
 public:
  // Without a second argument the request stands in for nobody. The handle keeps an overridden
  // request alive as long as this one.
  explicit Request(const char* key, Request* overridden = nullptr) : key_(key), overridden_(overridden) {}
  HRESULT GetKeyOfResponsibleApplication(VekUnicodeString& key) override {
    key = key_;
    return S_OK;
  }
  HRESULT GetOverriddenRequest(VekIDftPublicGenRequest** request) override {
    // The failure marks the end of a chain: Paint leads to Weld, and Weld to nothing.
    return overridden_ ? VekIDftPublicGenRequest_var(overridden_).GiveTo(request) : E_FAIL;
  }

 private:
  VekUnicodeString key_;
  VekHandle<Request> overridden_;
};
VEK_EXTENSION(Request, VekStandalone, VekNull)
VEK_ANSWERS(Request, VekIDftPublicGenRequest)
VEK_ANSWERS(Request, VekIDftGenRequestOverride)

}  // namespace

TEST(InfoContainer, LogsTheActorsOfAnUpdate) {
  DrawingFixture drawing;
  VekIDftGenApplicativeInfoMgr_var container;
  ASSERT_EQ(GenerationOf(drawing.AddView(100, 100, "Front"))->GetApplicativeInfoMgr(container.Receive()),
            S_OK);
  VekListValVekIDftPublicGenRequest_var requests;
  // Having nothing to log is no error, but it is told apart from success.
  EXPECT_EQ(container->LogGenRequests(requests), S_FALSE);
  VekHandle<Request> weld = new Request("Weld"), paint = new Request("Paint", weld),
                     again = new Request("Again");
  requests.Append(paint);
  requests.Append(again);  // of a class that is there already
  EXPECT_EQ(container->LogGenRequests(requests), S_OK);

  int version = 0;
  // Each successful read fills all five pointers with lists that the caller must delete, so they
  // are freed before the next read overwrites them.
  VekIDftGenApplicativeInfoMgr::Texts* lists[5] = {};
  auto read = [&] {
    return container->GetLog(version, &lists[0], &lists[1], &lists[2], &lists[3], &lists[4]);
  };
  EXPECT_EQ(read(), E_FAIL) << "no log before its version is set";
  EXPECT_EQ(container->SetLogVersion(1), S_OK);
  ASSERT_EQ(read(), S_OK);
  EXPECT_EQ(version, 1);
  // Two entries come from two requests, but not one each: Paint brings along the Weld it
  // overrides, while Again is left out. In the third list only Paint has its class; the place of
  // Weld is empty, which keeps the lists in step.
  ASSERT_EQ(lists[1]->Size(), 2);
  EXPECT_EQ((*lists[1])[1], "Paint");
  EXPECT_EQ((*lists[1])[2], "Weld");
  EXPECT_EQ((*lists[2])[1], "Request");
  EXPECT_EQ((*lists[2])[2], "");
  EXPECT_EQ(lists[3]->Size(), 0);
  for (auto* list : lists) delete list;

  EXPECT_EQ(container->ClearLog(), S_OK);
  // Clearing removes the entries but not the version, so reading still succeeds.
  ASSERT_EQ(read(), S_OK);
  EXPECT_EQ(lists[0]->Size(), 0);
  for (auto* list : lists) delete list;
}
