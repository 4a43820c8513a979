// Generated edges as the 2D geometry that dimensions, sketches and measures ask for.
#include <gmock/gmock.h>

#include "items/hybrid_item.h"
#include "platform/annotation/dimensions.h"
#include "platform/drafting/elements.h"
#include "platform/features/services.h"
#include "platform/sketch/sketches.h"
#include "tests/support/changed_view.h"
#include "tests/support/front_view.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

VEK_MODULE()

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

// Drawing x is x in space and drawing y is z in space, so a point (10, 10) of the view lies at
// (10, 0, 10).
const VekMathPlane kFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

// Null when there can be none.
VekIDrwDimDimension_var MakeDimension(const VekIView_var& view, VekDrwDimType type,
                                      const VekIDrawItem_var& edge) {
  VekDimensionDefinition definition(type);
  definition.SetDimElement(0, edge, {0, 0});
  VekIDrwDimDimension_var dimension;
  VekDrwDimFactory(view).CreateDimension(definition, dimension);
  return dimension;
}
// Gives -1 both where there is no dimension and where a dimension has no value, so callers can
// compare without looking at the handle first.
double ValueOf(const VekIDrwDimDimension_var& dimension) {
  return dimension ? VekFields(dimension).GetDouble("Value", -1) : -1;
}

std::vector<double> Evaluate(IDMCurve2D& curve, double parameter) {
  std::vector<double> point(2);
  EXPECT_EQ(curve.EvalPoints(1, &parameter, point.data()), S_OK);
  return point;
}

// What a curve answers to one question fits its other answers.
void ExpectToFitTogether(IDMCurve2D& curve) {
  // The offset to the side is a hundred times the tolerance, so a projection that returns the
  // point unmoved cannot pass.
  constexpr double kNear = 1e-4, kBeside = 0.01;
  double start = 0, end = 0, ends[4], low[2], high[2];
  ASSERT_EQ(curve.GetParamRange(&start, &end), S_OK);
  ASSERT_EQ(curve.GetEndPoints(ends, ends + 2), S_OK);
  ASSERT_EQ(curve.GetBoundingBox(low, high), S_OK);
  const auto at = [&](double parameter) {
    const std::vector<double> point = Evaluate(curve, parameter);
    return VekMathPoint2D(point[0], point[1]);
  };
  EXPECT_LT(at(start).DistanceTo({ends[0], ends[1]}), kNear);
  EXPECT_LT(at(end).DistanceTo({ends[2], ends[3]}), kNear);
  // Both places lie well inside the range, so the small steps to either side below do not run over
  // an end.
  for (const double place : {0.13, 0.87}) {
    SCOPED_TRACE(place);
    const double parameter = start + (end - start) * place, step = (end - start) * 1e-5;
    const VekMathPoint2D point = at(parameter);
    EXPECT_TRUE(point.GetX() > low[0] - kNear && point.GetX() < high[0] + kNear);
    EXPECT_TRUE(point.GetY() > low[1] - kNear && point.GetY() < high[1] + kNear);
    // The derivative is estimated from two points of the curve itself, which makes EvalPoints the
    // measure for the other answers. Turned by 90 degrees and divided by its length, it gives the
    // unit vector across the curve.
    const VekMathVector2D along = (at(parameter + step) - at(parameter - step)) / (2 * step);
    const VekMathVector2D across = VekMathVector2D(-along.GetY(), along.GetX()) / along.Norm();
    double tangent[2], first[2], second[2], third[2];
    EXPECT_EQ(curve.EvalTangents(1, &parameter, tangent), S_OK);
    // The product with the vector across is zero for a tangent of either sense, so this checks the
    // direction alone. The first derivative is checked in length too, with a tolerance that grows
    // with it.
    EXPECT_NEAR(VekMathVector2D(tangent[0], tangent[1]) * across, 0, 1e-3);
    EXPECT_EQ(curve.EvalDerivatives(1, &parameter, first, second, third), S_OK);
    EXPECT_LT((VekMathVector2D(first[0], first[1]) - along).Norm(), 1e-3 * along.Norm());

    // A point set off at right angles must project back to where it came from, at exactly the
    // offset as distance.
    const VekMathPoint2D beside = point + across * kBeside;
    const double xy[] = {beside.GetX(), beside.GetY()};
    double distance = 0, foot = 0, length = 0, back = 0;
    EXPECT_EQ(curve.ProjectPoints(1, xy, nullptr, &distance, &foot, nullptr), S_OK);
    EXPECT_NEAR(distance, kBeside, kNear);
    EXPECT_LT(at(foot).DistanceTo(point), kNear);
    // Length and parameter are inverse questions: the length from the start up to the parameter
    // must lead back to the same place.
    EXPECT_EQ(curve.GetLengthBetween(start, parameter, &length), S_OK);
    EXPECT_EQ(curve.GetParamAtLength(start, length, &back), S_OK);
    EXPECT_LT(at(back).DistanceTo(point), kNear);
  }
}

// Makes items from bare points, with no part or mesh behind them, in a view that looks along
// kFront.
struct MeshLines : testing::Test, DrawingFixture {
  VekIView_var view = AddView(100, 100, "View", kFront);
  VekIDrawItem_var Make(const std::vector<VekMathPoint2D>& points) {
    return VekIDrwHLREltFactory_var(GenerationOf(view))
        ->CreateHybridItemInView(points.data(), static_cast<int>(points.size()), 1, 7);
  }
};

}  // namespace

// The same on the exact part and on its mesh, but for round edges: those of a mesh are no circles.
TEST(GeneratedGeometry, CanBeDimensioned) {
  for (bool isExact : {true, false}) {
    SCOPED_TRACE(isExact ? "exact" : "mesh");
    const Bracket bracket;
    const PartInProduct exact(bracket);
    // A static setting of the mesh document, so it is set before the document is made.
    MeshDocument::inOneFace = false;
    const MeshDocument mesh(bracket.GetBody());
    const DrawingFixture drawing;
    auto show = [&](const VekMathPlane& plane) {
      const VekIView_var view = drawing.AddView(100, 100, "View", plane);
      // Set before the first Show, so that the first generation already takes the mesh in as
      // geometry.
      view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
      ChangedView(view).Show(isExact ? exact.root : mesh.product);
      return view;
    };
    // Recognises an edge by its extent, as the order of the items is not known. Both corners must
    // lie within 0.1, and the handle is empty if nothing fits.
    auto find = [](const VekIView_var& view, const VekMathBox2D& extent) {
      for (const VekIDrawItem_var& item : GenerationOf(view)->GetDrawItemList())
        if (item->Get2DBox().GetLow().DistanceTo(extent.GetLow()) < 0.1 &&
            item->Get2DBox().GetHigh().DistanceTo(extent.GetHigh()) < 0.1)
          return item;
      return VekIDrawItem_var();
    };
    const VekIView_var front = show(kFront), top = show({});
    // The edge stands upright at x = 0 and is as long as the plate is thick, 10. The rim is that
    // of the hole round (10, 10) with radius 3.3, so its box reaches from 6.7 to 13.3.
    const VekIDrawItem_var edge = find(front, {{0, 0}, {0, 10}}),
                           rim = find(top, {{10 - 3.3, 10 - 3.3}, {10 + 3.3, 10 + 3.3}});
    ASSERT_TRUE(edge && rim);
    // Both dimensions are made once, here. What is expected further down must reach them through
    // updates, undo and redo.
    const VekIDrwDimDimension_var thickness = MakeDimension(front, VekDimLength, edge),
                                  diameter = MakeDimension(top, VekDimDiameter, rim);
    EXPECT_NEAR(ValueOf(thickness), 10, 1e-5);
    EXPECT_NEAR(ValueOf(diameter), isExact ? 6.6 : -1, 1e-9);

    // They follow the part from update to update, and back.
    auto change = [&](double length, double bore) {
      VekFields(bracket.plate).SetDouble("Length", length);
      VekFields(bracket.hole).SetDouble("Diameter", bore);
      bracket.part->Update();
      MeshDocument::shown = bracket.GetBody();
      const VekI3DGeoVisu_var look = mesh.mesh;
      // The pointer is fetched before UnreferenceRep, because Destroy still needs it after the
      // document has let go.
      VekRep* old = look->GetRep();
      look->UnreferenceRep();
      old->Destroy();
      for (const VekIView_var& view : {front, top}) {
        VekISpecObject_var(GenerationOf(view))->SetUpToDate(false);  // nobody tells that a mesh changed
        ChangedView(view).Update();
      }
    };
    auto expect = [&](double length, double bore) {
      SCOPED_TRACE(length);
      EXPECT_NEAR(ValueOf(thickness), length, 1e-5);
      EXPECT_NEAR(ValueOf(diameter), isExact ? bore : -1, 1e-9);
    };
    // Two transactions, so that one undo leads from 16 and 8 back to 14 and 9, and not to the
    // values at the start.
    for (const auto& [length, bore] : {std::pair(14., 9.), {16., 8.}}) {
      VekUndoManager::Begin("Update");
      change(length, bore);
      VekUndoManager::Commit();
      expect(length, bore);
    }
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    expect(14, 9);
    EXPECT_EQ(VekUndoManager::Redo(), S_OK);
    expect(16, 8);
    // Back to 14 and 9 once more, and then a change without a transaction: the dimensions must
    // still follow their edges after an undo.
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    change(12, 7);
    expect(12, 7);
  }
}

TEST(GeneratedGeometry, KeepsItsDimensionWhereAPartStandsTwice) {
  const Bracket bracket;
  const PartTwice parts(bracket, {200, 0, 0});
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", {});
  const ChangedView shown(view);
  shown.Show(parts.root);
  std::vector<VekIDrwDimDimension_var> dimensions;
  std::vector<VekMathPoint2D> centers;
  // The list counts from 1 and holds x and y of two points. They lie opposite each other on the
  // circle, so their middle is its center.
  auto centerOf = [](const VekIDrwDimDimension_var& dimension) {
    const VekRawColldouble xy = VekFields(dimension).GetDoubles("Points");
    return VekMathPoint2D((xy[1] + xy[3]) / 2, (xy[2] + xy[4]) / 2);
  };
  // Tries a diameter on every item. Where there can be none the value is -1, and other diameters
  // are left out as well.
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
    if (const VekIDrwDimDimension_var made = MakeDimension(view, VekDimDiameter, item);
        std::abs(ValueOf(made) - 6.6) < 1e-6) {
      dimensions.push_back(made);
      centers.push_back(centerOf(made));
    }
  // Four holes in each of the two places.
  ASSERT_EQ(dimensions.size(), 8);
  VekFields(bracket.hole).SetDouble("Diameter", 9);
  bracket.part->Update();
  shown.Update();
  for (std::size_t i = 0; i < dimensions.size(); ++i) {
    // The value alone would not show that a dimension had changed over to another hole, since all
    // of them become 9 wide. The center would.
    EXPECT_NEAR(ValueOf(dimensions[i]), 9, 1e-9);
    EXPECT_LT(centerOf(dimensions[i]).DistanceTo(centers[i]), 1e-6);
  }

  // One that lost its edge shows no value: the old one would be wrong.
  VekDibProtectedServices::DeleteSpecAndConnection(bracket.holes);
  bracket.part->Update();
  shown.Update();
  // Without the pattern one hole is left in each place, so two of the eight keep their value and
  // the others read as -1.
  EXPECT_EQ(std::count_if(dimensions.begin(), dimensions.end(), [](auto& d) { return ValueOf(d) > 0; }), 2);
}

TEST(GeneratedGeometry, KeepsItsDimensionInAReopenedDrawing) {
  // The block below ends before the files are opened, so the bracket, the product and the drawing
  // of the first half are gone and the dimensions must find their edges from what was saved.
  const SavedFiles file("dimensions");
  {
    const Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", {});
    const ChangedView shown(view);
    shown.Show(product.root);
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      MakeDimension(view, VekDimDiameter, item);
    bracket.document->Save(file("part"));
    product.document->Save(file("product"));
    drawing.document->Save(file("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(file("drawing")), part = VekDocument::Open(file("part"));
  const VekIView_var view = FindView(drawing);
  ASSERT_TRUE(view);
  // Counts the dimensions of the reopened view that show this diameter, within a millionth.
  auto count = [&](double diameter) {
    const VekListValVekISpecObject_var all = view->GetDimensions();
    return std::count_if(all.begin(), all.end(), [&](const VekISpecObject_var& dimension) {
      return std::abs(ValueOf(dimension) - diameter) < 1e-6;
    });
  };
  EXPECT_EQ(count(6.6), 4);
  // The Bracket and its handles went with the block, so the holes are looked up in the reopened
  // part by the value of their field.
  const VekISpecObject_var root = VekIPrtContainer_var(part->GetSpecContainer())->GetPart();
  VekListValVekISpecObject_var features;
  VekDbiProtectedServices::GetAllChildrenLike(root, "VekISpecObject", features);
  for (const VekISpecObject_var& feature : features)
    if (VekFields(feature).GetDouble("Diameter") == 6.6) VekFields(feature).SetDouble("Diameter", 9);
  root->Update();
  ChangedView(view).Update();
  // Both counts matter: no dimension may keep the old value, and none may be lost on the way.
  EXPECT_EQ(count(6.6), 0);
  EXPECT_EQ(count(9), 4);
}

TEST(GeneratedGeometry, KeepsTheDimensionOfAMeshInAReopenedDrawing) {
  const SavedFiles file("mesh dimensions");
  // Stands outside the block because its body is what the mesh shows, also after the drawing has
  // been reopened.
  const Bracket bracket;
  {
    const MeshDocument mesh(bracket.GetBody());
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
    view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
    const ChangedView shown(view);
    shown.Show(mesh.product);
    // The upright edge at x = 0 ends at (0, 10), so the high corner of its box is enough to find
    // it.
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (item->Get2DBox().GetHigh().DistanceTo({0, 10}) < 0.1) MakeDimension(view, VekDimLength, item);
    mesh.mesh->Save(file("mesh"));
    mesh.products->Save(file("products"));
    drawing.document->Save(file("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(file("drawing"));
  const VekIView_var view = FindView(drawing);
  ASSERT_TRUE(view);
  const VekListValVekISpecObject_var dimensions = view->GetDimensions();
  ASSERT_EQ(dimensions.Size(), 1);
  EXPECT_NEAR(ValueOf(dimensions[1]), 10, 1e-5);
  // The dimension read from the file must follow a new mesh and not just show its saved value. As
  // above, the feature has to be marked by hand.
  VekFields(bracket.plate).SetDouble("Length", 14);
  bracket.part->Update();
  MeshDocument::shown = bracket.GetBody();
  VekISpecObject_var(GenerationOf(view))->SetUpToDate(false);
  ChangedView(view).Update();
  EXPECT_NEAR(ValueOf(dimensions[1]), 14, 1e-5);
}

// Lines, circles and ellipses.
TEST(GeneratedGeometry, AnswersWithoutContradiction) {
  // Asks the curves of a straight and a leaning view the same questions, so that circles are also
  // met as ellipses.
  const FrontViewFixture drawing;
  const double c = std::cos(0.5), s = std::sin(0.5);
  // The axes are of length 1, as 0.36 + 0.64 = 1, and at right angles to each other. Both are
  // turned by 0.5 about z, and the second also leans out of the horizontal.
  const VekMathPlane leaning({30, 40, 50}, VekMathVector(c, s, 0), VekMathVector(-s * 0.6, c * 0.6, 0.8));
  for (const VekIDftView_var& view : {drawing.front, drawing.NewView(300, 100, leaning)}) {
    const auto items = VekGetGenerated<VekIHlrView>(view)->GetDrawItemList();
    for (int i = 1; i <= items.Size(); ++i) {
      SCOPED_TRACE(i);
      // Items that are no curves give an empty handle and are passed over.
      if (const IDMCurve2D_var curve = items[i]) ExpectToFitTogether(*curve);
    }
  }
}

// Lines keep at hand what they read from the drawing, which an undo changes without telling them.
TEST(GeneratedGeometry, IsAsBeforeAfterAnUndo) {
  const FrontViewFixture drawing;
  const auto view = VekGetGenerated<VekIHlrView>(drawing.front);
  VekIDrawItem_var item;
  // Takes the last item that comes from two faces, so that there is provenance to lose further
  // down.
  for (const VekIDrawItem_var& line : view->GetDrawItemList())
    if (line->GetProvFaces(1, 0).Size() == 2) item = line;
  ASSERT_TRUE(item);
  // Runs a change as a transaction of its own and undoes it at once, so that what follows sees the
  // drawing as it was.
  const auto inTransaction = [](const auto& change) {
    VekUndoManager::Begin("Change");
    change();
    VekUndoManager::Commit();
    VekUndoManager::Undo();
  };
  const auto [from, to] = FrontViewFixture::EndsOf(item);
  inTransaction([&] {
    VekPCurve* before = item->GetGeom();
    item->SetGeom(
        before->GetContainer()->CreatePLine(VekSurParam(500, 0), VekSurParam(600, 0), before->GetSurface()));
    // Reading the new end here matters beyond the check: it makes the line take in the changed
    // values, and one that kept them would give itself away after the undo.
    EXPECT_EQ(FrontViewFixture::EndsOf(item).first.GetX(), 500);
  });
  EXPECT_EQ(FrontViewFixture::EndsOf(item), std::pair(from, to));
  double start[2], end[2];
  // Asked through the curve interface too, which must not answer from values read during the
  // change.
  IDMCurve2D_var(item)->GetEndPoints(start, end);
  EXPECT_NEAR(start[0], from.GetX(), 1e-9);

  inTransaction([&] { item->ClearProvenance(); });
  EXPECT_EQ(item->GetProvFaces(1, 0).Size(), 2);

  // A colour of the item outranks one of the view. If the undone colour still counted, the weaker
  // one would not be taken with S_OK.
  inTransaction([&] { item->SetColor(VekLookOfItem, 255, 0, 0); });
  EXPECT_EQ(item->SetColor(VekLookOfView, 0, 0, 255), S_OK) << "the stronger colour is gone";
}

TEST(GeneratedGeometry, OfACircleRunsAlongItsArc) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
  const VekIDrwHLREltFactory_var items = GenerationOf(view);
  // The arcs are made in the result container of the view's own document, where the items made
  // from them can refer to them.
  const VekGeoFactory_var geometry =
      VekIContainerOfDocument_var(VekISpecObject_var(view)->GetFeatContainer())->GetResultContainer();
  VekPlane* plane = geometry->CreatePlane(kFront);
  // The angles are those of the circle in its plane, while the curve that comes back is measured
  // in length along the arc. With radius 10, a parameter is ten times the angle.
  auto makeArc = [&](double start, double end) -> IDMCurve2D_var {
    VekPCurve* arc = geometry->CreatePCircle(VekSurParam(0, 0), 10, start, end, plane);
    return items->CreateGenItem(arc, nullptr, VekDrwVisible, nullptr);
  };
  const IDMCurve2D_var circle = makeArc(0, 2 * VekPI);
  EXPECT_TRUE(IDMCircle2D_var(circle));
  EXPECT_FALSE(IDMLine2D_var(circle));
  // The parameter 5 pi divided by the radius 10 is a quarter turn, so the point is (0, 10).
  EXPECT_THAT(Evaluate(*circle, 5 * VekPI), ElementsAre(DoubleNear(0, 1e-9), DoubleNear(10, 1e-9)));
  double periodAndOrigin[2], length = 0;
  int degenerate = 1;
  EXPECT_EQ(circle->GetPeriodicity(periodAndOrigin, &degenerate), S_OK);
  // One turn is the circumference, 2 pi times 10.
  EXPECT_NEAR(periodAndOrigin[0], 20 * VekPI, 1e-9);
  EXPECT_EQ(circle->GetLengthBetween(0, 5 * VekPI, &length), S_OK);
  EXPECT_NEAR(length, 5 * VekPI, 1e-6);

  // However large it is.
  for (const double radius : {10, 50000}) {
    VekPCurve* large = geometry->CreatePCircle(VekSurParam(0, 0), radius, 0, 2 * VekPI, plane);
    const IDMCurve2D_var curve = items->CreateGenItem(large, nullptr, VekDrwVisible, nullptr);
    const double atStart = 0;
    double toCenter[2], curvature = 0;
    EXPECT_EQ(curve->EvalCenterDirections(1, &atStart, toCenter, &curvature), S_OK);
    EXPECT_NEAR(toCenter[0], -1, 1e-9);
  }

  // Of an arc from 90 to 270 degrees, the foot lies on the arc, not a turn away.
  const IDMCurve2D_var arc = makeArc(VekPI / 2, 3 * VekPI / 2);
  // Seen from the center, (-5, -5) lies at 225 degrees, or 5 pi / 4, which gives the parameter
  // 12.5 pi. The arc runs from 5 pi to 15 pi, so an answer between -pi and pi would be off by a
  // turn.
  const double below[] = {-5, -5};
  double parameter = 0, distance = 0;
  EXPECT_EQ(arc->ProjectPoints(1, below, nullptr, &distance, &parameter, nullptr), S_OK);
  EXPECT_NEAR(parameter, 10 * 5 * VekPI / 4, 1e-9);
  // The point is sqrt(50), about 7.07, away from the center, which leaves about 2.93 to the arc.
  EXPECT_NEAR(distance, 10 - std::sqrt(50), 1e-9);
  double direction[2], curvature = 0;
  EXPECT_EQ(arc->EvalCenterDirections(1, &parameter, direction, &curvature), S_OK);
  EXPECT_NEAR(curvature, 0.1, 1e-9);
  // From 225 degrees the center lies up and to the right, with equal parts of x and y.
  EXPECT_THAT(direction, Pointwise(DoubleNear(1e-9), {std::sqrt(0.5), std::sqrt(0.5)}));
}

TEST_F(MeshLines, AnswerByTheirNumberOfPoints) {
  // One point is no curve, two are a line and a curve at once, and three or more are a curve but
  // no line.
  struct {
    std::vector<VekMathPoint2D> points;
    bool isPoint, isLine, isCurve;
    const char* measure;
  } cases[] = {{{{1, 2}}, true, false, false, "VekIMeasurablePoint"},
               {{{0, 0}, {3, 4}}, false, true, true, "VekIMeasurableLine"},
               {{{0, 0}, {10, 0}, {10, 10}}, false, false, true, "VekIMeasurableCurve"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.measure);
    const VekIDrawItem_var item = Make(c.points);
    ASSERT_TRUE(item);
    EXPECT_EQ(IDMPoint2D_var(item) != nullptr, c.isPoint);
    EXPECT_EQ(IDMLine2D_var(item) != nullptr, c.isLine);
    EXPECT_EQ(IDMCurve2D_var(item) != nullptr, c.isCurve);
    const double start = 0;
    double direction[2], curvature = 0;
    if (const IDMCurve2D_var curve = item) {
      // A chain of straight pieces has no center to point to, and says so instead of answering
      // with zeros.
      EXPECT_EQ(curve->EvalCenterDirections(1, &start, direction, &curvature), E_NOTIMPL);
    }
    VekUnicodeString measure;
    EXPECT_EQ(VekIMeasurable_var(item)->GetMeasurableInterface(&measure), S_OK);
    EXPECT_EQ(measure, c.measure);
    EXPECT_TRUE(VekISktConstraintParent_var(item));
    VekIDftView_var holder;
    EXPECT_EQ(VekIDftElementInView_var(item)->GetView(holder.Receive()), S_OK);
    EXPECT_TRUE(holder == view);
  }
}

TEST_F(MeshLines, AreMeasuredAlongTheirLength) {
  // Two pieces of length 10 that meet in a corner, so the parameter runs from 0 to 20 and the
  // corner is at 10.
  const VekIDrawItem_var item = Make({{0, 0}, {10, 0}, {10, 10}});
  const IDMCurve2D_var curve = item;
  // Parameters outside the range are held at its ends: -1 gives the start and 25 the end. In
  // between, 15 is the corner and then 5 upwards.
  const struct {
    double parameter, x, y;
  } points[] = {{-1, 0, 0}, {15, 10, 5}, {25, 10, 10}};
  for (const auto& p : points) EXPECT_THAT(Evaluate(*curve, p.parameter), ElementsAre(p.x, p.y));
  // The first point stands 3 above the first piece at 4. The second is beside the second piece at
  // height 5, so its foot is at 10 + 5 = 15. The third lies beyond the end, where no perpendicular
  // meets the line.
  const double beside[] = {4, 3, 12, 5, 50, 50};
  // Filled with -7, a value no foot can have, to show that the parameter of a point without a foot
  // is left as it was.
  double parameters[] = {-7, -7, -7}, distances[3], end = 0, length = 0;
  EXPECT_EQ(curve->ProjectPoints(3, beside, nullptr, distances, parameters, nullptr), S_OK);
  EXPECT_THAT(parameters, ElementsAre(4, 15, -7)) << "the last one has no foot";
  EXPECT_EQ(distances[0], 3);
  // From 18 there are 2 left, so a step of 5 stops at the end, 20.
  EXPECT_EQ(curve->GetParamAtLength(18, 5, &end), S_OK);
  EXPECT_EQ(end, 20);
  // What lies before the start adds no length: from -3 to 7 counts as from 0 to 7.
  EXPECT_EQ(curve->GetLengthBetween(-3, 7, &length), S_OK);
  EXPECT_EQ(length, 7);

  VekMathPoint start, middle, last;
  EXPECT_EQ(VekIMeasurableCurve_var(item)->GetPoints(&start, &middle, &last), S_OK);
  // The middle is meant along the length: 10 of 20, which is the corner.
  EXPECT_EQ(middle, VekMathPoint(10, 0, 0));
  EXPECT_EQ(last, VekMathPoint(10, 0, 10)) << "in space";

  // Whoever holds the curve sees each change.
  EXPECT_EQ(VekIDftGenHybridItemData_var(item)->Translate(1, -2), S_OK);
  EXPECT_THAT(Evaluate(*curve, 15), ElementsAre(11, 3));
}

// A view that is broken asks where it lies, and takes it along.
TEST_F(MeshLines, OfOnePointMoveToo) {
  const VekIDrawItem_var point = Make({{5, 5}}), line = Make({{0, 0}, {10, 0}});
  VekMathPoint2D place(7, 8);
  EXPECT_EQ(point->SetMathPoint(&place), S_OK);
  // A line has no single place to be put at. It refuses and stays where it was, as its box shows
  // below.
  EXPECT_TRUE(FAILED(line->SetMathPoint(&place)));
  EXPECT_EQ(point->Get2DBox().GetLow(), place);
  EXPECT_EQ(point->Get2DBox().GetHigh(), place);
  EXPECT_EQ(line->Get2DBox().GetHigh(), VekMathPoint2D(10, 0));
}

TEST_F(MeshLines, BecomePlainElements) {
  // Lists the plain elements of a type in the view, seen as a sketch, to count what isolating has
  // made.
  auto list = [&](const char* type) {
    VekListValVekI2DWFGeometry_var elements;
    VekISketch_var(view)->GetComponents(type, elements);
    return elements;
  };
  const VekIHlrView_var feature = GenerationOf(view);
  const VekIDrawItem_var line = Make({{0, 0}, {10, 0}, {10, 10}}), point = Make({{5, 5}});
  const VekIDrawItem_var damaged = Make({{1, 1}, {2, 2}});
  // Three numbers cannot be split into pairs of x and y, so no element can be made from this item.
  VekFields(damaged).SetDoubles("Data", {1, 2, 3});
  line->SetColor(VekLookOfItem, 255, 0, 0);
  VekBaseUnknown_var made;
  EXPECT_EQ(VekIDrwGeometry_var(line)->GetIsolatedGeometry(nullptr), E_INVALIDARG);
  ASSERT_EQ(VekIDrwGeometry_var(line)->GetIsolatedGeometry(made.Receive()), S_OK);
  // The colour set on the line must go over to the element that takes its place.
  int red = 0, green = 0, blue = 0;
  VekDftVisPropertiesToolbox::GetColor(made, red, green, blue);
  EXPECT_EQ(red, 255);
  EXPECT_EQ(list("VekI2DCurve").Size(), 1);
  VekListValVekBaseUnknown_var points;
  EXPECT_EQ(VekIIsolate_var(point)->Isolate(&points), S_OK);
  ASSERT_EQ(points.Size(), 1);
  EXPECT_TRUE(VekI2DPoint_var(points[1]));
  EXPECT_TRUE(FAILED(VekIIsolate_var(damaged)->Isolate()));
  // The line and the point have left the list and the damaged item remains, so nothing is removed
  // unless its replacement could be made.
  EXPECT_EQ(feature->GetDrawItemList().Size(), 1) << "what cannot be isolated stays";
}

// Seen a little from the side, a hole is an ellipse that nobody can tell from a circle.
TEST(GeneratedGeometry, OfLeaningHolesBecomesCircles) {
  DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
  VekGeoFactory_var factory;
  ASSERT_EQ(VekIDftGenGeomFactory_var(GenerationOf(view))->GetGeometricFactory(factory), S_OK);
  // Once a part of the ellipse from 0.5 to 2, and once a full turn that starts at 0.5 instead of
  // 0.
  for (const double end : {2.0, 0.5 + 2 * VekPI}) {
    SCOPED_TRACE(end);
    // The radii 10 and 9.9995 differ by 0.0005, little enough for a circle to stand in for the
    // ellipse.
    VekPCurve* ellipse =
        factory->CreatePEllipse({20, 30}, 10, 9.9995, 1.2, 0.5, end, factory->CreatePlane(kFront));
    const VekIDrawItem_var edge =
        VekIDrwHLREltFactory_var(GenerationOf(view))->CreateGenItem(ellipse, nullptr, VekDrwVisible, view);
    double before[4], after[4], center[2], radius = 0;
    ASSERT_EQ(IDMCurve2D_var(edge)->GetEndPoints(before, before + 2), S_OK);
    VekListValVekBaseUnknown_var made;
    ASSERT_EQ(VekIIsolate_var(edge)->Isolate(&made), S_OK);
    ASSERT_TRUE(IDMCircle2D_var(made[1]));
    EXPECT_EQ(IDMCircle2D_var(made[1])->GetCenterAndRadius(center, &radius), S_OK);
    // The circle takes the larger radius as it is, not a mean of the two.
    EXPECT_EQ(radius, 10);
    ASSERT_EQ(IDMCurve2D_var(made[1])->GetEndPoints(after, after + 2), S_OK);
    // The ends may move by the small difference between the radii but must not change places or
    // slide along the circle.
    EXPECT_THAT(after, Pointwise(DoubleNear(1e-3), before));
  }
}

TEST_F(MeshLines, KeepTheirShowMode) {
  const VekIDrawItem_var item = Make({{0, 0}, {3, 4}});
  // Each row gives the stored number, the mode that is set, the number expected afterwards and the
  // mode then read back. Hiding changes the last hexadecimal digit from 1 to 4 and leaves the 3
  // before it, while unmarking clears both digits. An unknown mode such as 'x' changes nothing, so
  // the answer comes from the old number: visible for 0x31, a blank for 0x30.
  const struct {
    int before;
    char mode;
    int after;
    char answer;
  } cases[] = {{0x31, VekDrwHiddenByClient, 0x34, VekDrwHiddenByClient},
               {0x31, VekDrwUnmarked, 0, VekDrwUnmarked},
               {0x31, 'x', 0x31, VekDrwVisible},
               {0x30, 'x', 0x30, ' '}};
  for (const auto& c : cases) {
    // Written straight into the field, so that a row does not depend on what the one before it
    // left.
    VekFields(item).SetInteger("Showmode", c.before);
    item->SetShowMode(c.mode);
    EXPECT_EQ(VekFields(item).GetInteger("Showmode"), c.after);
    EXPECT_EQ(item->GetShowMode(), c.answer);
  }
}
