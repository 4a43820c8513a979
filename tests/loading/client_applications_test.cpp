// Client applications take part in the update of a view: before it starts, when its sources are known, and at
// its end.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "host/examples.h"
#include "links/data_toolbox.h"
#include "links/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/updates.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"
#include "tests/support/products.h"

using testing::ElementsAre;

// Shows a gauge of its own in place of the second bolt, and no base plate.
class TestClient : public VekIDftGenViewUpdateTransactions, public VekIDftGenViewUpdateTransactionsInternal {
  VEK_COMPONENT(TestClient)
 public:
  // The tests never hold an instance of the client, so they steer it and read it back through
  // these statics. The values outlast a test: whoever sets a flag has to clear it again. The gauge
  // belongs to the test that sets it and is read only while takesPart is on.
  static inline bool takesPart = false;
  static inline std::vector<std::string> moments;
  static inline ExamplePart* gauge = nullptr;
  static inline bool marksRequests = false;
  static inline int lines = 0, markedLines = 0;

  HRESULT GetKey(VekUnicodeString& key) override {
    key = "TestClient";
    return S_OK;
  }
  HRESULT BeginUpdate(VekDftGenContext* context) override {
    // An idle client must not register either, or the first update in ChangeWhatAViewShows would
    // already leave its key in the view.
    if (!takesPart) return S_FALSE;
    moments.push_back("begin");
    VekIDftGenView_var view;
    VekDftGenContextToolbox::GetGenerativeView(context, view.Receive());
    VekIDftGenUpdateRegister_var(view)->RegisterApplication("TestClient");
    return S_OK;
  }
  HRESULT AfterObjectsRetrieval(VekDftGenContext*, VekIDftGenRequestFactory* factory, Requests& requests,
                                Requests& added, Requests& removed) override {
    // Marking comes before the question of takesPart, so that a test can mark the requests of a
    // view without changing what it shows.
    if (marksRequests)
      for (const VekIDftGenRequestWithMatrix_var& request : requests) {
        // Nothing is stored in the container: that a request has one is the whole mark, and
        // CountMarkedLines looks for no more than that.
        VekIDftGenApplicativeInfoContainer_var mark;
        request->GetApplicativeInfoContainer(mark.Receive(), true);
      }
    if (!takesPart) return S_FALSE;
    moments.push_back("retrieved");
    for (const VekIDftGenRequestWithMatrix_var& request : requests) {
      // The path is handed over to the caller, so the unique_ptr takes it at once and frees it on
      // every way out of the loop body.
      VekListValVekIPrdObject_var* received = nullptr;
      request->GetAbsolutePathOfInstances(&received);
      std::unique_ptr<VekListValVekIPrdObject_var> path(received);
      // Lists count from 1, so this is the first instance on the path. The checks for null and for
      // an empty path have to come before it is read.
      if (!path || !path->Size() || VekIAlias_var((*path)[1])->GetAlias() != "Bolt.2") continue;
      removed.Append(request);
      // Each request for the second bolt is removed, but the gauge is added only for the first of
      // them. Otherwise it would be shown several times at the same place.
      if (added.Size()) continue;
      // The gauge is 5 wide and moved by 200, so it ends at x = 205, far to the right of the
      // assembly. That is the greatest x that expectClientsView looks for.
      const VekMathTransformation place(VekMathVector(200, 0, 0));
      VekIDftGenRequestWithMatrix_var own;
      factory->CreateGenRequestWithMatrix(own);
      own->SetGenRequest(gauge->body);
      // The gauge takes over the path of the bolt that it replaces.
      own->SetAbsolutePathOfInstances(path.get());
      own->SetTransfo(&place);
      added.Append(own);
    }
    return S_OK;
  }
  HRESULT EndUpdate(VekDftGenContext* context) override {
    if (takesPart) moments.push_back("end");
    if (marksRequests) CountMarkedLines(context);
    return S_OK;
  }
  HRESULT HasAffectedTheUpdate(VekDftGenContext*, bool& affected) override {
    affected = takesPart;
    return S_OK;
  }

 private:
  // Adds to lines and markedLines and never resets them, so they sum up all updates that run while
  // marksRequests is on.
  static void CountMarkedLines(VekDftGenContext* context) {
    VekIDftGenView_var view;
    VekDftGenContextToolbox::GetGenerativeView(context, view.Receive());
    for (const VekIDrawItem_var& item : VekIHlrView_var(view)->GetDrawItemList()) {
      VekIDftGenApplicativeInfoContainer_var mark;
      ++lines;
      if (VekIDftGenGeomInfoAccess_var(item)->GetRequestApplicativeInfo(mark.Receive()) == S_OK && mark)
        ++markedLines;
    }
  }
};
VEK_EXTENSION(TestClient, VekStandalone, VekNull)
VEK_ANSWERS(TestClient, VekIDftGenViewUpdateTransactions)
VEK_ANSWERS(TestClient, VekIDftGenViewUpdateTransactionsInternal)
VEK_CREATES(TestClient)

// Views that know the client ask it for the content of their products.
class TestClientSources : public VekIDftGenRequestProvider {
  VEK_COMPONENT(TestClientSources)
 public:
  // With no requests of its own and replaces set to true, the provider takes the base plate out of
  // the view. For other objects replaces stays false, and they are shown as usual. Only the start
  // of the name is compared, so "Base plate.1" would match, too.
  HRESULT GetGenRequest(VekBaseUnknown* object, VekDftGenContext*, VekDftGenRequestWithMatrix**, int* count,
                        bool* replaces) override {
    *count = 0;
    *replaces =
        TestClient::takesPart && VekIAlias_var(object)->GetAlias().ToStdString().starts_with("Base plate");
    return S_OK;
  }
};
VEK_EXTENSION(TestClientSources, VekCodeExtension, "TestClient")
VEK_ANSWERS(TestClientSources, VekIDftGenRequestProvider)

namespace {

VekMathBox2D BoxOf(const VekIHlrView_var& feature) {
  VekMathBox2D box;
  for (const VekIDrawItem_var& item : feature->GetDrawItemList()) box.AddBox(item->Get2DBox());
  return box;
}

// Goes from a view without the client to two updates with it, then through saving and reopening,
// and at last back to a view without it.
TEST(ClientApplications, ChangeWhatAViewShows) {
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "client_applications";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  auto path = [&](const char* name) { return VekUnicodeString((folder / name).string()); };
  auto expectClientsView = [](const ChangedView& view) {
    // The base plate starts at x = 0 and the bracket at x = 20. A smallest x of 20 therefore tells
    // that the plate is gone.
    const VekMathBox2D box = BoxOf(view.Feature());
    EXPECT_NEAR(box.GetXMin(), 20, 0.01) << "the base plate is shown";
    EXPECT_NEAR(box.GetXMax(), 200 + 5, 0.01) << "the gauge is missing";
    VekListValVekUnicodeString keys;
    EXPECT_EQ(VekIDftGenUpdateRegisterBrowser_var(view.Feature())->ListRegisteredKeys(keys), S_OK);
    ASSERT_EQ(keys.Size(), 1) << "registered once";
    EXPECT_EQ(keys[1], "TestClient");
  };
  ExamplePart gauge("Gauge");
  gauge.factory->CreatePad(ExampleSketch(gauge, 0).AddRectangle(0, 0, 5, 5), 5);
  gauge.Update();
  TestClient::gauge = &gauge;
  {
    DrawingFixture drawing;
    Assembly assembly;
    ChangedView view(drawing.AddView(100, 100, "View"), assembly.root);
    EXPECT_NEAR(BoxOf(view.Feature()).GetXMin(), 0, 0.01);
    TestClient::takesPart = true;
    // The second round shows that the key is not registered twice and that the three moments come
    // again in the same order.
    for (int i = 0; i < 2; ++i) {
      VekISpecObject_var(view.Feature())->SetUpToDate(false);
      TestClient::moments.clear();
      EXPECT_EQ(view.Update(), 0);
      EXPECT_THAT(TestClient::moments, ElementsAre("begin", "retrieved", "end"));
      expectClientsView(view);
    }
    assembly.bracketPart.document->Save(path("bracket.part"));
    assembly.boltPart.document->Save(path("bolt.part"));
    assembly.basePart.document->Save(path("base.part"));
    assembly.document->Save(path("assembly.product"));
    drawing.document->Save(path("drawing"));
  }
  // The fixtures ended with the block above, so from here on the test works with what was written
  // to the files.
  VekDocument_var drawing = VekDocument::Open(path("drawing"));
  // The view that was added last stands at the end of the list, which counts from 1.
  VekListValVekISpecObject_var views = VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])->GetViews();
  ChangedView view(VekIView_var(views[views.Size()]));
  expectClientsView(view);
  // The order matters: the pass with false comes last, shows that the base plate returns, and
  // leaves the client switched off for the tests that follow.
  for (bool takesPart : {true, false}) {
    TestClient::takesPart = takesPart;
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    EXPECT_EQ(view.Update(), 0);
    if (takesPart)
      expectClientsView(view);
    else
      EXPECT_NEAR(BoxOf(view.Feature()).GetXMin(), 0, 0.01);
  }
}

TEST(ClientApplications, FindTheirMarksOnAllLines) {
  const DrawingFixture drawing;
  const Assembly assembly;
  const VekIView_var view =
      drawing.AddView(100, 100, "View", VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  // The flag is on only while ChangedView is built, so the lines counted below come from that one
  // update.
  TestClient::marksRequests = true;
  const ChangedView shown(view, assembly.root);
  TestClient::marksRequests = false;
  const std::string lines = Dump(view);
  EXPECT_NE(lines.find("Thread"), std::string::npos) << "lines of threads are to be among them";
  // Without this check, the comparison below would also hold for a view without lines, as 0 equals
  // 0.
  EXPECT_GT(TestClient::lines, 30);
  EXPECT_EQ(TestClient::markedLines, TestClient::lines);
}

// The name comes from the drawing: nothing is made of it.
TEST(ClientApplications, ThatAreNotInstalledAreLeftOut) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  // The register takes any name. That nothing can be made of it shows only when the applications
  // are asked for.
  VekIDftGenUpdateRegister_var(GenerationOf(view))->RegisterApplication("NoSuchLateType");
  VekDftGenContext_var context;
  NewGenContext(view, context.Receive());
  VekListValVekBaseUnknown_var applications;
  EXPECT_EQ(VekDrwGenDataToolBox::GetRegisteredApplications(context, applications), E_FAIL);
  EXPECT_EQ(applications.Size(), 0);
  // Both names are registered now. One that can be made is enough for S_OK, and the unknown one is
  // passed over; with the unknown one alone the answer was E_FAIL.
  VekIDftGenUpdateRegister_var(GenerationOf(view))->RegisterApplication("TestClient");
  EXPECT_EQ(VekDrwGenDataToolBox::GetRegisteredApplications(context, applications), S_OK);
  EXPECT_EQ(applications.Size(), 1);
}

}  // namespace
