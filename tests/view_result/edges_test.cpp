// What becomes of a view's edges after their computation: clients keep covered ones, and a profile splits
// them.
#include <gmock/gmock.h>

#include <cstdlib>

#include "interfaces/view_feature.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/updates.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"
#include "view_result/items_splitter.h"

namespace {

const VekMathPlane kFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

struct Box : ExamplePart {
  Box() : ExamplePart("Box") {
    factory->CreatePad(ExampleSketch(*this, 0).AddRectangle(0, 0, 40, 30), 20);
    Update();
  }
};

double LengthOf(const VekListValVekIDrawItem_var& items) {
  double all = 0;
  for (const VekIDrawItem_var& item : items) {
    IDMCurve2D_var curve = item;
    double start = 0, end = 0, length = 0;
    curve->GetParamRange(&start, &end);
    curve->GetLengthBetween(start, end, &length);
    all += length;
  }
  return all;
}

}  // namespace

// Keeps one of the edges behind the box that the nearer ones cover, and deletes another one itself.
class CoveredEdgeClient : public VekIDftGenViewUpdateTransactions,
                          public VekIDftGenViewUpdateTransactionsInternal {
  VEK_COMPONENT(CoveredEdgeClient)
 public:
  static inline bool takesPart = false;
  static inline int covered = 0;
  static inline VekIDrawItem_var kept;

  HRESULT GetKey(VekUnicodeString& key) override {
    key = "CoveredEdgeClient";
    return S_OK;
  }
  HRESULT BeginUpdate(VekDftGenContext*) override { return S_OK; }
  HRESULT AfterObjectsRetrieval(VekDftGenContext*, VekIDftGenRequestFactory*, Requests&, Requests&,
                                Requests&) override {
    return S_OK;
  }
  HRESULT EndUpdate(VekDftGenContext* context) override {
    if (!takesPart) return S_OK;
    VekIDftGenView_var view;
    VekDftGenContextToolbox::GetGenerativeView(context, view.Receive());
    VekIHlrView_var feature = view;
    VekIDftGenOcclusionServices_var services;
    VekInstantiateComponent("VekDrwGenOcclusionToolBox", VekIDftGenOcclusionServices::ClassId(),
                            services.ReceiveAny());
    const VekListValVekIDrawItem_var edges = services->GetOccludedDrawItemList(feature);
    covered = edges.Size();
    if (covered < 2) return E_FAIL;
    kept = edges[1];
    std::unique_ptr<VekListPtrVekEdge> source(kept->GetProvEdges(1, 0));
    EXPECT_TRUE(services->SearchListOccludedDrawItem(feature, (*source)[1], nullptr).Locate(kept));
    EXPECT_EQ(services->GetOcclusionType(kept), 0);
    EXPECT_EQ(services->PersistOccludedDrawItemInView(feature, kept), S_OK);
    EXPECT_EQ(services->PersistOccludedDrawItemInView(feature, feature->GetDrawItemList()[1]), E_FAIL);
    EXPECT_EQ(services->GetOcclusionType(feature->GetDrawItemList()[1]), VekDftNoOcclusionType);
    services->PersistOccludedDrawItemInView(feature, edges[2]);
    EXPECT_EQ(services->RemoveDrawItemFromView(feature, edges[2]), S_OK);
    return S_OK;
  }
  HRESULT HasAffectedTheUpdate(VekDftGenContext*, bool& affected) override {
    affected = false;
    return S_OK;
  }
};
VEK_EXTENSION(CoveredEdgeClient, VekStandalone)
VEK_ANSWERS(CoveredEdgeClient, VekIDftGenViewUpdateTransactions)
VEK_ANSWERS(CoveredEdgeClient, VekIDftGenViewUpdateTransactionsInternal)
VEK_CREATES(CoveredEdgeClient)

TEST(ViewEdges, ThatAreCoveredStayWhenAClientKeepsThem) {
  const Box box;
  const PartInProduct product(box);
  const DrawingFixture drawing;
  const ChangedView plain(drawing.AddView(100, 100, "Plain", kFront), product.root);
  const int visible = plain.Feature()->GetDrawItemList().Size();
  setenv("DRW_CreateOccluded", "1", 1);
  CoveredEdgeClient::takesPart = true;
  const ChangedView shown(drawing.AddView(100, 100, "View", kFront), product.root);
  CoveredEdgeClient::takesPart = false;
  unsetenv("DRW_CreateOccluded");
  EXPECT_EQ(CoveredEdgeClient::covered, 4) << "the far border of the box";
  const VekListValVekIDrawItem_var items = shown.Feature()->GetDrawItemList();
  EXPECT_EQ(items.Size(), visible + 1);
  EXPECT_TRUE(items.Locate(CoveredEdgeClient::kept));
  EXPECT_EQ(VekIHlrViewLists_var(shown.Feature())->GetOccludedDrawItemList().Size(), 0);
  CoveredEdgeClient::kept = nullptr;
}

TEST(ViewEdges, AreSplitAlongAProfile) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  for (bool isSpline : {false, true}) {
    SCOPED_TRACE(isSpline);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    const ChangedView shown(view, product.root);
    const double before = LengthOf(shown.Feature()->GetDrawItemList());
    const int count = shown.Feature()->GetDrawItemList().Size();

    // Through holes and boss, with a corner in the middle.
    const double profile[] = {-50, 10, 50, 35, 150, 10};
    VekDftGenItemsSplitProcessor splitter(view);
    EXPECT_EQ(splitter.SetSplitProfile(profile, 1), E_INVALIDARG);
    EXPECT_EQ(splitter.Process(), E_INVALIDARG);
    EXPECT_EQ(splitter.SetSplitProfile(profile, 3), S_OK);
    if (isSpline) splitter.SetSplineMode();
    EXPECT_EQ(splitter.Process(), S_OK);
    VekListValVekIDrawItem_var left, right;
    splitter.GetListLeft(left);
    splitter.GetListRight(right);
    const VekListValVekIDrawItem_var all = shown.Feature()->GetDrawItemList();
    EXPECT_GT(all.Size(), count);
    EXPECT_EQ(left.Size() + right.Size(), all.Size());
    EXPECT_NEAR(LengthOf(all), before, 1e-3) << "nothing is lost or doubled";
    for (const VekIDrawItem_var& item : all) {
      EXPECT_NE(left.Locate(item) != 0, right.Locate(item) != 0);
      EXPECT_TRUE(item->GetBody(1, 0));
    }
    for (const VekIDrawItem_var& item : right) EXPECT_LT(item->Get2DBox().GetYMin(), 35);
  }
}
