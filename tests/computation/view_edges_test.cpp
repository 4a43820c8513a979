#include <gtest/gtest.h>

#include <set>

#include "computation/hlr_computer.h"
#include "links/generation_context.h"
#include "loading/data_retriever.h"
#include "platform/drafting/dress_up.h"
#include "preprocessing/cutting_tool.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

namespace {

struct Direction {
  Direction(const char* name, const VekMathVector& right, const VekMathVector& up) : name(name) {
    const VekMathDirection first = right, normal = right ^ up;
    plane = VekMathPlane(VekMathPoint(), first, normal ^ first);
  }
  const char* name;
  VekMathPlane plane;
};
const Direction kFromFront("front", {1, 0, 0}, {0, 0, 1}), kFromTop("top", {1, 0, 0}, {0, 1, 0}),
    kFromSide("side", {0, -1, 0}, {0, 0, 1}), kFromCorner("isometric", {1, 1, 0}, {-1, 1, 2}),
    kOblique("oblique", {0.9, 0.3, 0.1}, {-0.2, 0.5, 0.3});

class ViewEdgesTest : public testing::Test, protected DrawingFixture {};

VekMathPoint2D MiddleOf(VekIDrawItem& item) {
  VekPCurve* curve = item.GetGeom();
  VekSurParam middle;
  curve->EvalOnSurface((curve->GetStartParam() + curve->GetEndParam()) / 2, &middle);
  return {middle.GetU(), middle.GetV()};
}

// How far the edge, where its product shows it, passes by the point of the view.
double DistanceTo(VekEdge& edge, const VekMathTransformation& placement, const VekMathPlane& plane,
                  const VekMathPoint2D& point) {
  constexpr int kSteps = 4000;
  VekCrvLimits limits;
  edge.GetLimits(limits);
  double least = 1e9;
  for (int i = 0; i <= kSteps; ++i) {
    double u = 0, v = 0;
    plane.Project(placement * edge.GetCurve()->EvalPoint(limits.GetParam(double(i) / kSteps)), u, v);
    least = std::min(least, std::hypot(u - point.GetX(), v - point.GetY()));
  }
  return least;
}

bool Covers(VekFace& face, const VekMathTransformation& placement, const VekMathPlane& plane,
            const VekMathPoint2D& point) {
  VekMathBox box;
  face.GetBoundingBox(box);
  VekMathBox2D seen;
  for (int i = 0; i < 8; ++i) {
    double u = 0, v = 0;
    plane.Project(placement * box.GetCorner(i), u, v);
    seen.AddPoint({u, v});
  }
  constexpr double kSlack = 0.01;
  return point.GetX() > seen.GetXMin() - kSlack && point.GetX() < seen.GetXMax() + kSlack &&
         point.GetY() > seen.GetYMin() - kSlack && point.GetY() < seen.GetYMax() + kSlack;
}

TEST_F(ViewEdgesTest, ComeFromWhatTheyShow) {
  Assembly assembly;
  for (const Direction& direction : {kFromFront, kFromTop, kFromSide, kFromCorner, kOblique}) {
    SCOPED_TRACE(direction.name);
    const VekMathPlane& plane = direction.plane;
    VekIView_var drawn = AddView(100, 100, direction.name, plane);
    VekIGenerSpec_var(drawn)->SetExtractionMode(VekIDrwThread::ClassName(),
                                                false);  // whose lines are symbols
    ChangedView view(drawn, assembly.root, true);
    std::set<VekBaseUnknown*> instances;
    int edges = 0, outlines = 0;
    for (const VekIDrawItem_var& item : view.Feature()->GetDrawItemList()) {
      VekIDftLinkableObject_var instance;
      ASSERT_EQ(item->GetRepInstance(instance.Receive()), S_OK);
      VekMathTransformation placement;
      instance->GetTransformation(placement);
      instances.insert(instance->GetObjectInContext());
      const VekMathPoint2D middle = MiddleOf(*item);
      std::unique_ptr<VekListPtrVekEdge> sources(item->GetProvEdges(1, 1));
      if (sources && sources->Size()) {
        ++edges;
        double least = 1e9;
        for (VekEdge* edge : *sources) least = std::min(least, DistanceTo(*edge, placement, plane, middle));
        EXPECT_LT(least, 0.05) << middle.GetX() << ", " << middle.GetY();
      } else {
        ++outlines;
        VekListPtrVekFace faces = item->GetProvFaces(1, 1);
        ASSERT_GT(faces.Size(), 0);
        EXPECT_TRUE(Covers(*faces[1], placement, plane, middle)) << middle.GetX() << ", " << middle.GetY();
      }
    }
    EXPECT_EQ(instances.size(), 4u);
    EXPECT_GT(edges, 20);
    EXPECT_GT(outlines, direction.plane.GetNormal().IsParallel(VekMathVector(0, 0, 1)) ? -1 : 3);
  }
}

TEST_F(ViewEdgesTest, KeepTheKindOfTheirCurve) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 40, 30).AddCircle(20, 15, 5), 10);
  plate.Update();
  PartInProduct product(plate);
  struct {
    Direction direction;
    int lines, circles, ellipses, hidden;
  } cases[] = {
      {kFromTop, 4, 1, 0, 0}, {kFromFront, 4, 0, 0, 2}, {kFromSide, 4, 0, 0, 2}, {kFromCorner, 9, 0, 1, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.direction.name);
    ChangedView view(AddView(100, 100, c.direction.name, c.direction.plane), product.root, true);
    int lines = 0, circles = 0, ellipses = 0, hidden = 0;
    for (const VekIDrawItem_var& item : view.Feature()->GetDrawItemList()) {
      VekPCurve_var curve = item->GetGeom();
      if (item->GetShowMode() == VekDrwHidden)
        ++hidden;
      else
        VekPLine_var(curve) ? ++lines : VekPCircle_var(curve) ? ++circles : ++ellipses;
    }
    EXPECT_EQ(lines, c.lines);
    EXPECT_EQ(circles, c.circles);
    EXPECT_EQ(ellipses, c.ellipses);
    EXPECT_EQ(hidden, c.hidden);
  }
}

// The head of the second bolt lies below the base plate: from above it shows when its result asks for that.
TEST_F(ViewEdgesTest, OfSomeBodiesHideBehindNothing) {
  const Assembly assembly;
  const VekIView_var view = AddView(100, 100, "View", kFromTop.plane);
  VekIDftGenViewLinks_var links;
  GenerationOf(view)->GetViewLinks(links.Receive());
  links->AddPositiveLink(assembly.root);
  VekDftGenContext_var context;
  NewGenContext(view, context.Receive(), nullptr, true);
  context->AddProjectionPlane(kFromTop.plane);
  const VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
  ASSERT_EQ(retriever->RetrieveData(), S_OK);
  const DocumentInstances instances = retriever->TakePartInstances();
  const VekDocumentInstance* below = nullptr;
  for (const auto& instance : instances)
    if (GetNodeName(instance->GetDftLinkableObject()).ToStdString().ends_with("Bolt.2"))
      below = instance.get();
  ASSERT_TRUE(below);

  const ViewRequest request = ReadViewRequest(view);
  const VekGeoFactory_var factory = GetDrawingFactory(view);
  auto countEdgesBelow = [&] {
    const VekHandle<VekDrwHLRComputer> computer = new VekDrwHLRComputer;
    computer->Init(view, request, 0);
    computer->SetGeoFactory(factory, factory->CreatePlane(request.plane));
    for (const auto& instance : instances) {
      HlrBodyInput input;
      input.solid = instance->GetSolids()[0];
      input.placement = instance->GetPlacementOf(*input.solid);
      input.owner = instance->GetDftLinkableObject();
      EXPECT_EQ(computer->Add(input), S_OK);
    }
    computer->Compute();
    int count = 0;
    for (const VekIDrawItem_var& item : computer->GetItems()) {
      VekIDftLinkableObject_var owner;
      item->GetRepInstance(owner.Receive());
      count += owner->GetObjectInContext() == below->GetDftLinkableObject()->GetObjectInContext();
    }
    return count;
  };
  EXPECT_EQ(countEdgesBelow(), 1) << "the end of its shaft";
  VekHandle<VekListOfVekDftGenOperatorType>& inhibited = below->GetSolids()[0]->OperatorTypes;
  inhibited = new VekListOfVekDftGenOperatorType;
  inhibited->Append(VekDftGenEngineOption);
  EXPECT_GE(countEdgesBelow(), 1 + 6);
}

TEST_F(ViewEdgesTest, AreNotComputedAgainWithoutNeed) {
  Bracket bracket;
  PartInProduct product(bracket);
  ChangedView view(AddView(100, 100, "View", kFromFront.plane), product.root);
  const VekIDrawItem_var first = view.Feature()->GetDrawItemList()[1];
  EXPECT_EQ(VekISpecObject_var(view.Feature())->Update(), 0);
  EXPECT_TRUE(view.Feature()->GetDrawItemList()[1] == first) << "computed although nothing had changed";
  VekFields(bracket.boss).SetDouble("Length", 30);
  bracket.Update();
  view.Update();
  VekMathBox2D box;
  view.Feature()->GetBox2D(&box);
  EXPECT_NEAR(box.GetYMax() - box.GetYMin(), 40, 1e-3);
}

}  // namespace
