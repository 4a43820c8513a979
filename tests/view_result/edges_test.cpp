// What becomes of a view's edges after their computation: clients keep covered ones, and a profile splits
// them.
#include <gmock/gmock.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <cstdlib>

#include "computation/line_cutter.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/updates.h"
#include "platform/geometry/kernel.h"
#include "platform/sketch/curves.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"
#include "view_result/items_splitter.h"

namespace {

// Follows the edges of a view after their computation, in two settings. For covered edges, a
// client that is called during the update keeps one and deletes another, and hands its findings to
// the test through static fields. For profiles, SplitView computes a view, splits its items and
// collects those on the left and on the right, which the tests compare with all items of the view.
// The plane below is spanned by x and z, so a point of such a view is given by its x and its
// height.
const VekMathPlane kFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

// A plain block without holes or roundings: from the front, its four far edges lie right behind
// the four near ones, and these are the covered edges that the client finds.
struct Box : ExamplePart {
  Box() : ExamplePart("Box") {
    factory->CreatePad(ExampleSketch(*this, 0).AddRectangle(0, 0, 40, 30), 20);
    Update();
  }
};

using Items = VekListValVekIDrawItem_var;

// Adds up the lengths along the curves, each between the ends of its own parameter range. The sum
// does not change when an item is cut in two, so it reveals lost or doubled pieces where a count
// cannot. An empty list gives 0.
double LengthOf(const Items& items) {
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
  // Off except during the one test that needs it. EndUpdate then returns at once, and the views of
  // the other tests stay as they were computed.
  static inline bool takesPart = false;
  // Static, because the test does not create the client itself and has no object to ask.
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
    // Stored before the check for two edges, so that the test can report the number even when the
    // client gives up. One edge is needed to keep and a second one to delete.
    covered = edges.Size();
    if (covered < 2) return E_FAIL;
    kept = edges[1];
    // Counts the covered items that stem from the same model edge as the given one. The list of
    // source edges belongs to the caller, hence the unique_ptr.
    auto find = [&](const VekIDrawItem_var& edge) {
      std::unique_ptr<VekListPtrVekEdge> source(edge->GetProvEdges(1, 0));
      return services->SearchListOccludedDrawItem(feature, (*source)[1], nullptr).Size();
    };
    VekISpecObject_var body;
    VekIDftLinkableObject_var place;
    kept->Get3DFeature(body.Receive(), 1);
    kept->GetRepInstance(place.Receive());
    EXPECT_EQ(find(kept), 1);
    // The view shows one body in one place, so searching by either finds all covered items. A
    // search without any criterion finds none, rather than all.
    EXPECT_EQ(services->SearchListOccludedDrawItemFromFeature(feature, body, nullptr).Size(), covered);
    EXPECT_EQ(services->SearchListOccludedDrawItem(feature, nullptr, place).Size(), covered);
    EXPECT_EQ(services->SearchListOccludedDrawItem(feature, nullptr, nullptr).Size(), 0);
    EXPECT_EQ(services->GetOcclusionType(kept), 0);
    EXPECT_EQ(services->PersistOccludedDrawItemInView(feature, kept), S_OK);
    // An item that is visible anyway cannot be kept: the call fails, and the item has no type of
    // occlusion.
    EXPECT_EQ(services->PersistOccludedDrawItemInView(feature, feature->GetDrawItemList()[1]), E_FAIL);
    EXPECT_EQ(services->GetOcclusionType(feature->GetDrawItemList()[1]), VekDftNoOcclusionType);
    // The second edge is kept first and then removed, so the view ends up with one item more than
    // usual and not two.
    services->PersistOccludedDrawItemInView(feature, edges[2]);
    // Fetched before the removal, since the search afterwards needs the source edge of an item
    // that is no longer in the view.
    std::unique_ptr<VekListPtrVekEdge> source(edges[2]->GetProvEdges(1, 0));
    EXPECT_EQ(services->RemoveDrawItemFromView(feature, edges[2]), S_OK);
    EXPECT_EQ(services->SearchListOccludedDrawItem(feature, (*source)[1], nullptr).Size(), 0);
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
  // Computed while the client stands aside, as the number to compare with.
  const int visible = plain.Feature()->GetDrawItemList().Size();
  // Has to be set before the view is computed. The checks that follow do not end the test when
  // they fail, so the lines that reset the variable and the client are still reached; an ASSERT
  // here could leave both on for later tests.
  setenv("DRW_CreateOccluded", "1", 1);
  CoveredEdgeClient::takesPart = true;
  const ChangedView shown(drawing.AddView(100, 100, "View", kFront), product.root);
  EXPECT_EQ(CoveredEdgeClient::covered, 4) << "the far border of the box";
  const VekListValVekIDrawItem_var items = shown.Feature()->GetDrawItemList();
  EXPECT_EQ(items.Size(), visible + 1);
  EXPECT_TRUE(items.Locate(CoveredEdgeClient::kept));
  EXPECT_EQ(VekIHlrViewLists_var(shown.Feature())->GetOccludedDrawItemList().Size(), 0);

  // It is a line like the others now: found by its edge, also in a reopened drawing, and coloured for good.
  std::unique_ptr<VekListPtrVekEdge> source(CoveredEdgeClient::kept->GetProvEdges(1, 0));
  shown.Feature()->RemovePrivateData();
  VekListPtrVekGeometry edge = {(*source)[1]};
  EXPECT_TRUE(shown.Feature()->SearchListDrawItem(&edge, nullptr).Locate(CoveredEdgeClient::kept));
  ChangedView::Color(CoveredEdgeClient::kept, 255, 0, 0);
  // Forces another computation, in which the client still takes part. The kept edge has to come
  // out of it as the only red item.
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  shown.Update();
  EXPECT_THAT(shown.Red(), testing::ElementsAre(CoveredEdgeClient::kept));
  CoveredEdgeClient::takesPart = false;
  unsetenv("DRW_CreateOccluded");
  // A static handle would otherwise outlive the drawing whose item it refers to.
  CoveredEdgeClient::kept = nullptr;
}

// A view that is computed on construction and can then be split. The order of the members matters:
// shown is made from view, so view has to be declared before it.
struct SplitView : DrawingFixture {
  explicit SplitView(const PartInProduct& product, const VekMathPlane& plane = {})
      : view(AddView(100, 100, "View", plane)), shown(view, product.root) {}
  // Takes the profile as a flat row of coordinates, so {-50, 10, 150, 10} are two points. Both
  // lists are fetched after each run, whatever the answer was.
  HRESULT Split(const std::vector<double>& profile, bool isSpline, const Items& excluded = {}) {
    VekDftGenItemsSplitProcessor splitter(view);
    splitter.SetSplitProfile(profile.data(), static_cast<int>(profile.size() / 2));
    if (isSpline) splitter.SetSplineMode();
    // An empty list of exclusions is answered with E_FAIL. That is expected here and does not keep
    // Process from working.
    EXPECT_EQ(splitter.SetListDrawItemToExclude(excluded), excluded.Size() ? S_OK : E_FAIL);
    const HRESULT answer = splitter.Process();
    splitter.GetListLeft(left);
    splitter.GetListRight(right);
    return answer;
  }
  Items GetAll() const { return shown.Feature()->GetDrawItemList(); }
  // Finds a hole of radius 3.3 by the lower left corner of its box: the hole around (10, 50) has
  // that corner at (6.7, 46.7). Gives null when there is none, so callers check before they go on.
  VekIDrawItem_var FindHole(double x, double y) const {
    for (const VekIDrawItem_var& item : GetAll()) {
      const VekMathBox2D box = item->Get2DBox();
      if (box.GetLow().DistanceTo({x - 3.3, y - 3.3}) < 1e-6) return item;
    }
    return nullptr;
  }
  VekIView_var view;
  ChangedView shown;
  Items left, right;
};

TEST(ViewEdges, AreSplitAlongAProfile) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  for (bool isSpline : {false, true}) {
    SCOPED_TRACE(isSpline);
    // Splitting changes the items of the view, so each kind of profile gets a view of its own.
    SplitView drawing(product);
    const double before = LengthOf(drawing.GetAll());
    const int count = drawing.GetAll().Size();
    // No point, a single point and the same point twice are all refused. A repeated point does no
    // harm as long as another one follows: the profile further down starts with (-50, 10) twice.
    EXPECT_EQ(drawing.Split({}, isSpline), E_INVALIDARG);
    EXPECT_EQ(drawing.Split({10, 10}, isSpline), E_INVALIDARG);
    EXPECT_EQ(drawing.Split({10, 10, 10, 10}, isSpline), E_INVALIDARG) << "leads nowhere";

    // Through holes and boss, with a corner in the middle.
    EXPECT_EQ(drawing.Split({-50, 10, -50, 10, 50, 35, 150, 10}, isSpline), S_OK);
    const Items all = drawing.GetAll();
    EXPECT_GT(all.Size(), count);
    EXPECT_EQ(drawing.left.Size() + drawing.right.Size(), all.Size());
    EXPECT_NEAR(LengthOf(all), before, 1e-3) << "nothing is lost or doubled";
    for (const VekIDrawItem_var& item : all) {
      // Two truth values that differ: each item is on exactly one side, never on both or on
      // neither.
      EXPECT_NE(drawing.left.Locate(item) != 0, drawing.right.Locate(item) != 0);
      EXPECT_TRUE(item->GetBody(1, 0));
    }
    // The profile runs towards larger x, so its right side is the lower one. Its highest point is
    // the corner at 35, and what lies below has to begin lower than that.
    for (const VekIDrawItem_var& item : drawing.right) EXPECT_LT(item->Get2DBox().GetYMin(), 35);
  }
}

// The parameters of most free curves run from 0 to 1, however long they are.
TEST(ViewEdges, AreCutNearTheirEndsHoweverTheyAreParametrised) {
  // On a parameter range from 0 to 1, a stretch of 0.2 out of 3000 is only about 0.00007. A
  // tolerance of 0.001, harmless as a length, would swallow it if it were applied to the
  // parameter.
  constexpr double kLength = 3000, kEnd = 0.2;
  TColgp_Array1OfPnt points(1, 4);
  // Gives x = 0, 1000, 2000 and 3000 with the heights 100, 140, 100 and 140. The array counts from
  // 1, hence i + 1.
  for (int i = 0; i < 4; ++i) points(i + 1) = {i * kLength / 3, 0, i % 2 ? 140.0 : 100.0};
  const gp_Pnt first = points(1), last = points(4);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(points).Curve()));
  // Goes down from the end of the curve, back along the ground to the origin and up to its start.
  // The order matters, because each edge has to touch the wire built so far.
  for (const auto& [from, to] : {std::pair(last, gp_Pnt(kLength, 0, 0)), {{kLength, 0, 0}, {}}, {{}, first}})
    outline.Add(BRepBuilderAPI_MakeEdge(from, to));
  const TopoDS_Shape plate =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 10, 0)).Shape();
  const ExamplePart part("Plate"), source("Source");
  const VekGeoFactory_var geometry = source.document->GetResultContainer();
  part.factory->CreateImport(part.body, vek::kernel::CreateBody(geometry, plate));
  part.part->Update();
  const PartInProduct product(part);
  SplitView drawing(product, kFront);
  const Items whole = drawing.GetAll();
  ASSERT_EQ(whole.Size(), 4);

  ViewRegion circle;
  circle.plane = kFront;
  // The centre is the very end of the curve, at (3000, 140).
  circle.center = {kLength, last.Z()};
  circle.radius = kEnd;
  for (const VekIDrawItem_var& item : whole) {
    const VekPNurbs_var curve = item->GetGeom();
    // Only the free curve has this type of geometry; the three straight edges are passed over.
    if (!curve) continue;
    const std::vector<VekCrvLimits> kept = LineCutter({circle}, kFront).Cut(*curve);
    ASSERT_EQ(kept.size(), 1u);
    // What is kept runs from the rim of the circle to its centre, so its ends are one radius
    // apart.
    EXPECT_NEAR(curve->EvalPoint(kept[0].GetStart()).DistanceTo(curve->EvalPoint(kept[0].GetEnd())), kEnd,
                1e-3);
  }

  // An upright line at x = 2999.8 crosses the curve and the lower edge, and turns four items into
  // six. The right border, 0.2 beside it, stays whole.
  EXPECT_EQ(drawing.Split({kLength - kEnd, -50, kLength - kEnd, 250}, false), S_OK);
  EXPECT_EQ(drawing.GetAll().Size(), 6) << "the curve and the lower edge are in two";
}

// Above the straight lines between the points, and below the curve through them.
TEST(ViewEdges, LieOnTheSideOfTheCurveThatSplitsThem) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  for (bool isSpline : {false, true}) {
    SplitView drawing(product);
    const VekIDrawItem_var hole = drawing.FindHole(10, 50);
    ASSERT_TRUE(hole);
    EXPECT_EQ(drawing.Split({-50, 0, 50, 70, 150, 0}, isSpline), S_OK);
    // At x = 10 the straight line from (-50, 0) to (50, 70) has climbed to 42, below the hole's
    // centre at 50, so the hole is on the left. A parabola through the three points would be at
    // 58.8 there, which puts the hole on the right.
    EXPECT_TRUE((isSpline ? drawing.right : drawing.left).Locate(hole));
  }
}

TEST(ViewEdges, ThatAreExcludedStayWhole) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  SplitView drawing(product);
  // The profile passes right through the centre of this hole, and would cut it if it were not
  // excluded.
  const VekIDrawItem_var hole = drawing.FindHole(10, 10);
  ASSERT_TRUE(hole);
  const double length = LengthOf({hole});
  EXPECT_EQ(drawing.Split({-50, 10, 150, 10}, false, {hole}), S_OK);
  EXPECT_EQ(LengthOf({hole}), length);
  // An excluded item is on neither side, so the two lists together no longer make up the whole
  // view.
  EXPECT_FALSE(drawing.left.Locate(hole) || drawing.right.Locate(hole));
}
