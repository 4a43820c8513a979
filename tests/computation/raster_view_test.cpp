/*
 * Draws models in the approximate generation mode and compares lines, hatching and dress-up with
 * those of the exact mode. A test builds a part or takes an assembly, shows it in a drawing view
 * through ChangedView, and lets ReadExact or ReadRaster turn the result into the same Lines, so
 * that Miss and FindDouble can measure one against the other. ExpectLikeExact bundles this: it
 * sets up two views alike from a CutView and compares them. Section and OpenFront provide such
 * set-ups in model coordinates, and they have to be applied before ChangedView is made. Where
 * there is nothing to compare with, a test expects a known area, count or error text.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRep_Builder.hxx>
#include <TopoDS_Shell.hxx>
#include <gp_Ax3.hxx>
#include <gp_Pln.hxx>
#include <sstream>

#include "computation/raster_slices.h"
#include "interfaces/polyline.h"
#include "links/generation_context.h"
#include "platform/drafting/dress_up.h"
#include "platform/geometry/kernel.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/primitives.h"
#include "preprocessing/solid_record.h"
#include "startup/view_errors.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/dump.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"
#include "view_spec/style_services.h"
#include "visualisation/zig_zags.h"

namespace {

// The first vector of a plane points to the right in the view, the second one up. A model point
// appears at (x, z) from the front, at (-y, z) from the left and at (x, y) from above.
const VekMathPlane kFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
const VekMathPlane kLeft(VekMathPoint(), VekMathVector(0, -1, 0), VekMathVector(0, 0, 1));
const VekMathPlane kTop(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
// The vectors are perpendicular, as -1 + 1 + 0 = 0, but not of unit length.
const VekMathPlane kIsometric(VekMathPoint(), VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2));

constexpr int kStep = 4;  // a line type

// What a view shows: visible lines are thick, hidden ones dashed.
struct Lines {
  // Polylines in view coordinates, whatever they were read from, so that curves of the exact view
  // and primitives of the raster one can be measured against each other.
  std::vector<Polyline> visible, hidden;
  std::vector<Polyline> steps;    // of a section: thin chain lines
  std::vector<Polyline> zigZags;  // as they are drawn
  // Markers have no length that Miss could sample, so they are just counted.
  int points = 0;

  // Projects the point onto each segment and clamps the foot to the segment's ends. A segment
  // without length is measured from its start, which avoids a division by zero. Without any lines
  // the result is 1e9, so whatever is looked for counts as missing.
  static double GetDistance(const std::vector<Polyline>& lines, const VekMathPoint2D& point) {
    double least = 1e9;
    for (const Polyline& line : lines)
      for (int i = 0; i < line.CountSegments(); ++i) {
        const Polyline::Segment segment = line.GetSegment(i);
        const VekMathVector2D along = segment.to - segment.from;
        const double square = along.SquareNorm();
        const double at = square > 0 ? std::clamp((point - segment.from) * along / square, 0.0, 1.0) : 0;
        least = std::min(least, point.DistanceTo(segment.from + along * at));
      }
    return least;
  }
  // How much of the lines has none of the others near.
  static double Miss(const std::vector<Polyline>& lines, const std::vector<Polyline>& others,
                     double near = 0.3) {
    // Distance between samples; it hides the line type of the same name. Samples stand at 0.25,
    // 0.75, 1.25 and so on, and each stands for 0.5 of the line. A line of length 1 whose second
    // half has no neighbor misses 0.5; one no longer than 0.25 has no sample and misses nothing.
    // What the others have too much takes a second call with the lists swapped.
    constexpr double kStep = 0.5;
    double missing = 0;
    for (const Polyline& line : lines)
      for (double at = kStep / 2; at < line.GetLength(); at += kStep)
        if (GetDistance(others, line.GetPoint(at)) > near) missing += kStep;
    return missing;
  }
  // The longest part of a line that lies on another one.
  static double FindDouble(const std::vector<Polyline>& lines) {
    // Tight, so that lines that run closely side by side are not taken for doubles. The sampling
    // of Miss shows in the result: a line of length 10.2 has 20 samples, and compared with one far
    // away it still yields 10.2 - 10 = 0.2.
    constexpr double kNear = 0.001;
    double longest = 0;
    for (const Polyline& line : lines)
      for (const Polyline& other : lines)
        if (&other != &line) longest = std::max(longest, line.GetLength() - Miss({line}, {other}, kNear));
    return longest;
  }
};

Lines ReadExact(const VekIHlrView_var& view) {
  // Gives 61 points for a curve, both ends included. They are spaced evenly in its parameter,
  // which need not mean evenly in length.
  constexpr int kSteps = 60;
  Lines lines;
  for (const VekIDrawItem_var& item : view->GetDrawItemList()) {
    const IDMCurve2D_var curve = item;
    double start = 0, end = 0, at[2];
    // Counted before the check for a curve, which skips items that have none.
    lines.points += item->Get2DType() == Drw2DPoint;
    if (!curve || FAILED(curve->GetParamRange(&start, &end))) continue;
    std::vector<VekMathPoint2D> points;
    for (int i = 0; i <= kSteps; ++i) {
      const double parameter = start + (end - start) * i / kSteps;
      curve->EvalPoints(1, &parameter, at);
      points.emplace_back(at[0], at[1]);
    }
    if (item->GetShowMode() == VekDrwVisible && ChangedView::WidthOf(item) == 2)
      lines.visible.emplace_back(points);
    if (item->GetShowMode() == VekDrwHidden) lines.hidden.emplace_back(points);
    int lineType = 1;
    // Hidden items end here, and so do those whose line type cannot be read. They may have entered
    // the lists above, but not steps or zigZags.
    if (item->GetShowMode() != VekDrwVisible ||
        FAILED(VekDftVisPropertiesToolbox::GetLineType(item, lineType)))
      continue;
    if (lineType == kStep) lines.steps.emplace_back(points);
    // The course of the zigzags is worked out from the geometry of the item, while ReadRaster
    // finds it in the points of the primitive.
    if (lineType == kZigZagLine) lines.zigZags.emplace_back(TraceZigZag(item->GetGeom(), 1));
  }
  return lines;
}

Lines ReadRaster(const VekIHlrView_var& view) {
  Lines lines;
  VekIUnknownList_var list;
  unsigned count = 0;
  EXPECT_EQ(view->GetHRVStabilizerList(list.Receive()), S_OK);
  // Without a list the count stays 0, and the result is empty.
  if (list) list->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIDftHRVStabilizer_var stabilizer;
    list->Item(i, VekIDftHRVStabilizer::ClassId(), stabilizer.ReceiveAny());
    int size = 0;
    EXPECT_EQ(stabilizer->GetNbPrimitives(&size), S_OK);
    for (int k = 0; k < size; ++k) {
      lines.points += dynamic_cast<Vek2DMarkerGP*>(stabilizer->GetPrimitive(k)) != nullptr;
      auto* line = dynamic_cast<Vek2DLineGP*>(stabilizer->GetPrimitive(k));
      if (!line) continue;
      const float* xy = nullptr;
      int points = 0;
      line->GetPoints(xy, points);
      VekGraphicAttributeSet attributes;
      stabilizer->GetPrimitiveAttributes(k, &attributes);
      // Keeps whether the line closes, so that the way back to its start is not lost to Miss.
      const auto kind = line->GetLineKind() == Vek2DLineGP::kClosed ? Polyline::kClosed : Polyline::kOpen;
      // The order decides: a dashed line counts as hidden whatever its thickness, and a thick one
      // as visible whatever its other line type. Steps and zigzags are thus looked for among the
      // remaining lines. What fits none of the four, such as a thin solid line, is left out of the
      // comparison.
      if (attributes.GetLineType() == 2)
        lines.hidden.emplace_back(xy, points, kind);
      else if (attributes.GetThickness() == 2)
        lines.visible.emplace_back(xy, points, kind);
      else if (attributes.GetLineType() == kStep)
        lines.steps.emplace_back(xy, points, kind);
      else if (attributes.GetLineType() == kZigZagLine)
        lines.zigZags.emplace_back(xy, points, kind);
    }
  }
  return lines;
}

TEST(RasterView, ShowsTheLinesOfTheExactOne) {
  const Assembly assembly;
  struct {
    const char* name;
    VekMathPlane plane;
    bool hiddenLines;
  } cases[] = {{"front", kFront, true}, {"left", kLeft, false}, {"isometric", kIsometric, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const DrawingFixture drawing;
    const VekIView_var exact = drawing.AddView(100, 100, "Exact", c.plane);
    const VekIView_var raster = drawing.AddView(100, 100, "Raster", c.plane);
    raster->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    // Only the exact view gets these two settings. The raster one stays as it is, and its visible
    // lines still have to agree in both directions.
    exact->GetGenerSpec()->SetFilletRepresentation(VekFilletNone);
    exact->GetGenerSpec()->SetExtractionMode(VekIDrwThread::ClassName(), false);
    for (const VekIView_var& view : {exact, raster})
      view->GetGenerSpec()->SetExtractionMode("GenSmoothEdges", false);
    const Lines wanted = ReadExact(ChangedView(exact, assembly.root, c.hiddenLines).Feature());
    const ChangedView drawn(raster, assembly.root, c.hiddenLines);
    EXPECT_EQ(drawn.Status(), VekDftUpToDate);
    const Lines found = ReadRaster(drawn.Feature());
    // The first call finds lines that the raster view lacks, the second one lines that it has too
    // much. Miss adds up steps of 0.5, so a single sample without a match is enough to fail.
    EXPECT_EQ(Lines::Miss(wanted.visible, found.visible), 0);
    EXPECT_EQ(Lines::Miss(found.visible, wanted.visible), 0);
    // What lies under a visible line is nobody's concern.
    std::vector<Polyline> any = found.hidden;
    any.insert(any.end(), found.visible.begin(), found.visible.end());
    EXPECT_EQ(Lines::Miss(wanted.hidden, any), 0);
    // The check above does not notice hidden lines that the raster view draws although the exact
    // one has none. This one does.
    EXPECT_EQ(wanted.hidden.empty(), found.hidden.empty());
  }
}

// The same words, and numbers that are nearly the same.
bool AreAlike(std::string text, std::string other) {
  constexpr double kNear = 0.5;
  // A pair such as "12.5,3" falls into two words this way, and each can be compared as a number.
  for (std::string* one : {&text, &other}) std::replace(one->begin(), one->end(), ',', ' ');
  std::istringstream words(text), others(other);
  for (std::string word, second; words >> word;) {
    if (!(others >> second)) return false;
    // Two words are compared as numbers if both end in a digit: 10.2 and 10.6 are alike, 10.2 and
    // 10.8 are not. Such words have to begin with a number, as std::stod throws otherwise.
    const bool isNumber = std::isdigit(word.back()) && std::isdigit(second.back());
    if (isNumber ? std::abs(std::stod(word) - std::stod(second)) > kNear : word != second) return false;
  }
  // The loop ends with the first text. If the second one still holds more than blanks, they
  // differ.
  return (others >> std::ws).eof();
}

TEST(RasterView, IsDressedUpAsTheExactOne) {
  const Assembly assembly;
  const Bracket bracket;
  const PartInProduct part(bracket);
  const VekIPrdObject_var models[] = {assembly.root, part.root};
  for (const VekIPrdObject_var& model : models)
    for (const VekMathPlane& plane : {kFront, kLeft, kTop, ChangedView::Plane()})
      for (bool hiddenLines : {false, true}) {
        const DrawingFixture drawing;
        // Gives each mode a new view at the same place of one drawing and returns its dress-up as
        // text. The dump is taken while the ChangedView still exists. EXPECT_PRED2 prints both
        // texts when they differ.
        auto draw = [&](int mode) {
          const VekIView_var view = drawing.AddView(100, 100, "View", plane);
          view->GetGenerSpec()->SetGenerationMode(mode);
          const ChangedView drawn(view, model, hiddenLines);
          return DumpDressUp(view);
        };
        EXPECT_PRED2(AreAlike, draw(VekDrwApproximateMode), draw(VekDrwExactMode));
      }
}

// Far from the origin, their arcs are half circles within the rounding of their points only.
TEST(RasterView, MarksTheCentersOfHalfHoles) {
  ExamplePart notched("Notched");
  notched.factory->CreatePad(ExampleSketch(notched, 0).AddRectangle(1001, 303, 1041, 333.3), 10);
  // The centers lie on the upper edge of the plate, y = 333.3, so half of each circle cuts into
  // it. The nearest two are 6.4 apart, more than their diameter of 4.2, and the arcs stay
  // separate: four holes, four lines in the dump.
  for (double x : {1006.3, 1014.7, 1021.1, 1033.9})
    notched.factory->CreatePocket(ExampleSketch(notched, 10).AddCircle(x, 333.3, 2.1), 10);
  notched.Update();
  const PartInProduct part(notched);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", kTop);
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  const ChangedView drawn(view, part.root);
  const std::string marks = DumpDressUp(view);
  EXPECT_EQ(std::count(marks.begin(), marks.end(), '\n'), 4) << marks;
}

// What is cut looks like the exact view: the same outlines, and as much hatched of each part.
struct CutView {
  const char* name;
  VekMathPlane plane;
  bool hiddenLines;
  // Called once for the exact view and once for the raster one, in the same drawing. It has to do
  // the same both times and must not build on what the first call left behind.
  std::function<void(const DrawingFixture&, const VekIView_var&)> setUp;
};

// Joins n points by n - 1 lines, each starting where the one before ends. The chain stays open,
// and fewer than two points leave the sketch empty.
VekISketch_var Chain(const DrawingFixture& drawing, const std::vector<VekMathPoint2D>& points) {
  VekISketch_var sketch = NewProfile(drawing.document);
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double start[] = {points[i - 1].GetX(), points[i - 1].GetY()};
    const double end[] = {points[i].GetX(), points[i].GetY()};
    VekI2DWFFactory_var(sketch)->CreateLine(start, end);
  }
  return sketch;
}

// Copies its arguments into the set-up, which is called after Section has returned. The points are
// x and y of the model: {{-50, 30}, {150, 30}} cuts along the plane y = 30. With the direction (0,
// 1, 0) the view looks towards larger y, so what stands at smaller y is taken away. Each call
// draws a new chain and adds a mother view of its own.
auto Section(std::vector<VekMathPoint2D> line, int unfolding = 0, int type = 0) {
  return [=](const DrawingFixture& drawing, const VekIView_var& view) {
    VekIGenerSpec_var(view)->CreateSection(Chain(drawing, line), unfolding, type, {0, 1, 0},
                                           drawing.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
  };
}

// Patterns are given away in this order.
struct Hatched {
  std::string part;
  double area = 0;
};
// Adds up the hatched area for each part name, in the order in which the names first turn up among
// the shapes. A vector keeps that order, where a map would sort by name.
std::vector<Hatched> ListHatched(const VekIHlrView_var& view) {
  std::vector<Hatched> parts;
  for (const VekIDrawShape_var shape : view->GetShapeList()) {
    VekIDftLinkableObject_var object;
    shape->GetLinkableObject(object.Receive());
    const std::string name = GetNodeName(object).ToStdString();
    auto part =
        std::find_if(parts.begin(), parts.end(), [&](const Hatched& each) { return each.part == name; });
    // The iterator is taken anew from insert, since the old one is invalid once the vector has
    // grown.
    if (part == parts.end()) part = parts.insert(part, {name});
    int count = 0;
    const int* pointCounts = nullptr;
    const double* xy = nullptr;
    shape->GetContours(count, pointCounts, xy);
    // The points of the contours follow each other in one array. The step moves xy past the
    // contour just done, two numbers for a point, and then raises loop.
    for (int loop = 0; loop < count; xy += 2 * pointCounts[loop++]) {
      // Twice the signed area, summed over the sides. The corners (0, 0), (50, 0), (50, 10), (0,
      // 10) give 0 + 500 + 500 + 0 = 1000, which makes an area of 500. The modulo leads from the
      // last corner back to the first.
      double doubled = 0;
      for (int i = 0, n = pointCounts[loop]; i < n; ++i)
        doubled += xy[2 * i] * xy[2 * ((i + 1) % n) + 1] - xy[2 * ((i + 1) % n)] * xy[2 * i + 1];
      // The first contour is the outline, and those after it are holes, which are subtracted.
      // Thanks to the absolute value it does not matter which way round a contour runs.
      part->area += (loop ? -1 : 1) * std::abs(doubled) / 2;
    }
  }
  return parts;
}

void ExpectSameHatching(const VekIHlrView_var& view, const VekIHlrView_var& wantedView) {
  const std::vector<Hatched> found = ListHatched(view), wanted = ListHatched(wantedView);
  // Leaves this function when the numbers differ, as the loop might otherwise read past the end of
  // found.
  ASSERT_EQ(found.size(), wanted.size());
  for (std::size_t i = 0; i < wanted.size(); ++i) {
    // Compared by place and not looked up by name, because in another order the parts would get
    // other patterns.
    EXPECT_EQ(found[i].part, wanted[i].part);
    // The tolerance is half a percent of the wanted area, 2.5 for an area of 500. A wanted area of
    // 0 has to be met exactly.
    EXPECT_NEAR(found[i].area, wanted[i].area, 0.005 * wanted[i].area) << wanted[i].part;
  }
}

void ExpectLikeExact(const CutView& c, const VekIPrdObject_var& model) {
  SCOPED_TRACE(c.name);
  const DrawingFixture drawing;
  const VekIView_var exact = drawing.AddView(100, 100, "Exact", c.plane);
  const VekIView_var raster = drawing.AddView(100, 100, "Raster", c.plane);
  raster->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  // Both views get the same settings, so that a difference can only stem from the generation mode.
  // The set-up of the case comes last and can overrule what is set before it.
  for (const VekIView_var& view : {exact, raster}) {
    view->GetGenerSpec()->SetExtractionMode("GenSmoothEdges", false);
    view->GetGenerSpec()->SetExtractionMode(VekIDrwThread::ClassName(), false);
    view->GetGenerSpec()->SetFilletRepresentation(VekFilletNone);
    c.setUp(drawing, view);
  }
  // Both are kept to the end, as status, lines, points and hatching are read from them one after
  // the other.
  const ChangedView wantedView(exact, model, c.hiddenLines), foundView(raster, model, c.hiddenLines);
  EXPECT_EQ(foundView.Status(), VekDftUpToDate);
  // Axes run through the whole model, also where a box cuts it off.
  const bool isInBox = exact->GetGenerSpec()->Get3DOperators().Size() > 0;
  EXPECT_TRUE(isInBox || AreAlike(DumpDressUp(raster), DumpDressUp(exact)))
      << DumpDressUp(raster) << "instead of\n"
      << DumpDressUp(exact);
  const Lines wanted = ReadExact(wantedView.Feature()), found = ReadRaster(foundView.Feature());
  EXPECT_EQ(Lines::Miss(wanted.visible, found.visible), 0);
  EXPECT_EQ(Lines::Miss(found.visible, wanted.visible), 0);
  // A line drawn twice passes both calls of Miss, since each copy has the other view's line near.
  // It is found here instead. The exact view may have doubles of its own, so its longest one is
  // the measure, and 1 more is allowed for the sampling of Miss.
  EXPECT_LT(Lines::FindDouble(found.visible), Lines::FindDouble(wanted.visible) + 1);
  // Here, too, a hidden line may be replaced by a visible one that covers it.
  std::vector<Polyline> any = found.hidden;
  any.insert(any.end(), found.visible.begin(), found.visible.end());
  EXPECT_EQ(Lines::Miss(wanted.hidden, any), 0);
  EXPECT_EQ(Lines::Miss(wanted.steps, found.steps), 0);
  EXPECT_EQ(Lines::Miss(found.steps, wanted.steps), 0);
  EXPECT_EQ(Lines::Miss(wanted.zigZags, found.zigZags), 0);
  EXPECT_EQ(Lines::Miss(found.zigZags, wanted.zigZags), 0);
  EXPECT_EQ(found.points, wanted.points);
  ExpectSameHatching(foundView.Feature(), wantedView.Feature());
}

// In a view from the front, as deep as this Y.
void OpenFront(const DrawingFixture& drawing, const VekIView_var& view, const VekMathBox2D& corners,
               double depth) {
  // Draws the rectangle in the plane y = 0 with u along x and v along z, so corners holds x and z
  // of the model. The breakout reaches from y = -100, well before the parts built here, to y =
  // depth.
  const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 0, 1};
  const VekISketch_var sketch =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  const double left = corners.GetXMin(), low = corners.GetYMin(), right = corners.GetXMax(),
               high = corners.GetYMax();
  const double points[][2] = {{left, low}, {right, low}, {right, high}, {left, high}};
  // The modulo leads the fourth line back to the first corner and so closes the outline.
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(sketch)->CreateLine(points[i], points[(i + 1) % 4]);
  auto at = [](double y) {
    return VekMathPlane(VekMathPoint(0, y, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  };
  VekIGenerSpec_var(view)->CreateBreakout(sketch, VekMathPoint(0, -1, 0), at(depth), at(-100));
}

TEST(RasterView, IsCutLikeTheExactOne) {
  const Assembly assembly;
  auto breakouts = [](const DrawingFixture& drawing, const VekIView_var& view) {
    AddBreakout(view, NewRectangle(drawing.document, 5, -20, 62, 40), 30, 100);
    AddBreakout(view, NewRectangle(drawing.document, 45, -20, 90, 5), 10, 100);
  };
  // One corner and the ends of the three edges that start from it: the box spans x from 5 to 95, y
  // from 5 to 52 and z from -5 to 19.
  auto box = [](const VekIView_var& view) {
    VekIDftGenView_var(GenerationOf(view))->SetBox3DPoints({5, 5, -5}, {95, 5, -5}, {5, 52, -5}, {5, 5, 19});
    VekIDftGenView_var(GenerationOf(view))->SetBox3DClipping(0, 0);
  };
  const CutView cases[] = {
      {"section", kFront, true, Section({{-50, 30}, {150, 30}})},
      {"far longer than the model", kFront, false, Section({{-1e7, 30}, {1e7, 30}})},
      {"stepped", kFront, false, Section({{-50, 30}, {40, 30}, {40, 10}, {150, 10}})},
      {"unfolded", kFront, false, Section({{-50, 30}, {50, 30}, {120, 60}}, 1)},
      {"cut", kFront, false, Section({{-50, 30}, {40, 30}, {40, 10}, {150, 10}}, 0, 1)},
      {"breakout in a section", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         Section({{-50, 30}, {40, 30}, {40, 10}, {150, 10}})(drawing, view);
         // Ends at y = 50, behind both planes of the section, which lie at y = 30 up to x = 40 and
         // at y = 10 beyond. One that ends between the planes is refused, as
         // RefusesBreakoutsThatItCannotShow checks.
         OpenFront(drawing, view, {VekMathPoint2D(25, -10), VekMathPoint2D(100, 16)}, 50);
       }},
      {"breakout in a section of limited depth", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         Section({{-50, 5}, {150, 5}})(drawing, view);
         VekFields(view->GetGenerSpec()->GetSection()).SetDouble("SectionDepth", 35);
         // Opens the view down to y = 18, which is 13 behind the cut and so less than the depth of
         // 35.
         OpenFront(drawing, view, {VekMathPoint2D(50, -20), VekMathPoint2D(100, 50)}, 18);
       }},
      {"opened past the end of its section", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         Section({{-50, 5}, {70, 5}})(drawing, view);
         // The section ends at x = 70, while the breakout runs from 50 to 100: its last 30 have no
         // section plane before them.
         OpenFront(drawing, view, {VekMathPoint2D(50, -20), VekMathPoint2D(100, 50)}, 18);
       }},
      {"bent", kFront, false, Section({{-50, 5}, {60, 5}, {90, 15}, {150, 15}})},
      {"breakouts", kTop, true, breakouts},
      {"breakout beside a bore", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         OpenFront(drawing, view, {VekMathPoint2D(33.3, -10), VekMathPoint2D(100, 9)}, 30);
       }},
      {"breakout within the material", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         OpenFront(drawing, view, {VekMathPoint2D(5, 2), VekMathPoint2D(20, 10)}, 10);
       }},
      {"breakout up to an edge", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         OpenFront(drawing, view, {VekMathPoint2D(25, -10), VekMathPoint2D(100, 12)}, 30);
       }},
      {"breakout up to a face that a bolt sticks out of", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         OpenFront(drawing, view, {VekMathPoint2D(20, 0), VekMathPoint2D(120, 22)}, 50);
       }},
      {"box", kIsometric, false, [&](const DrawingFixture&, const VekIView_var& view) { box(view); }},
      {"box that ends within the material", kFront, false,
       [](const DrawingFixture&, const VekIView_var& view) {
         // Spans x from 5 to 95, y from 25 to 72 and z from 4 to 17.
         VekIDftGenView_var(GenerationOf(view))
             ->SetBox3DPoints({5, 25, 4}, {95, 25, 4}, {5, 72, 4}, {5, 25, 17});
         VekIDftGenView_var(GenerationOf(view))->SetBox3DClipping(0, 0);
       }},
      {"box with a boundary of its own look", kFront, false,
       [&](const DrawingFixture&, const VekIView_var& view) {
         box(view);
         const VekIDftGenView_var generation = GenerationOf(view);
         VekDftGVSModelerServices::ApplyGVSToView("DefaultGenerativeStyle", generation);
         VekIDftGenGVSOverloadAccess_var style;
         VekIDftGenGVSSpecsAccess_var(generation)->GetGVSOverloadAccess(style, true);
         style->SetStringOverload("ViewDressup.Operators.Breakout.Visible", "No");
         // Gives the boundary of the box the line type that both readers collect in steps, so
         // ExpectLikeExact compares it there.
         style->SetIntegerOverload("ViewDressup.Operators.3DClipping.Linetype", kStep);
       }},
      {"section in a box", kFront, false,
       [&](const DrawingFixture& drawing, const VekIView_var& view) {
         box(view);
         Section({{-50, 30}, {150, 30}})(drawing, view);
       }},
  };
  for (const CutView& c : cases) ExpectLikeExact(c, assembly.root);
}

// A bolt behind another one has its outlines in the same place. The side of a washer is seen edge on,
// although its triangles lean to and fro between a whole rim and one with a notch.
TEST(RasterView, DrawsOutlinesOnceLikeTheExactOne) {
  ExamplePart part("Part");
  // Both bolts have their axis at x = 12.5, so from the front their outlines coincide at x = 5 and
  // x = 20. FindDouble tells whether these were drawn twice.
  part.factory->CreatePad(ExampleSketch(part, 0).AddCircle(12.5, 10, 7.5).AddCircle(12.5, 40, 7.5), 20);
  part.factory->CreatePad(ExampleSketch(part, 0).AddCircle(40.3, 20.7, 7.5), 3);
  // The notch reaches into the rim from x = 45 and is 1 deep, which leaves the lower 2 of the
  // washer's height of 3 whole.
  part.factory->CreatePocket(ExampleSketch(part, 3).AddRectangle(45, 18, 50, 21), 1);
  part.Update();
  // The point lies on the upper rim of the washer, at its far left: 40.3 - 7.5 = 32.8. The part is
  // updated before, so that the edge exists when it is picked, and once more for the fillet
  // itself.
  part.factory->CreateFillet({VekPartServices::PickEdge(part.body, {32.8, 20.7, 3})}, 1);
  part.Update();
  const PartInProduct product(part);
  for (const auto& [name, plane] : {std::pair("front", kFront), {"top", kTop}})
    ExpectLikeExact({name, plane, false, [](const DrawingFixture&, const VekIView_var&) {}}, product.root);
}

// It has its outline on an edge of the face, and so none of its own, nor an axis.
TEST(RasterView, DrawsBoresThatTouchAFaceLikeTheExactOne) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 60, 40), 30);
  // The center is 8 from the face y = 0 and the radius is 8, so the bore just touches it. Seen
  // from the left, one side of the bore falls on the edge of the block and the other one lies at y
  // = 16.
  block.factory->CreatePocket(ExampleSketch(block, 30).AddCircle(20, 8, 8), 30);
  block.Update();
  ExpectLikeExact({"block", kLeft, false, [](const DrawingFixture&, const VekIView_var&) {}},
                  PartInProduct(block).root);
}

// The far edge of each lies under the near one. Bits of it would stay when the user deletes the hole.
TEST(RasterView, DrawsSmallHolesOnce) {
  // Four edges of the plate and one circle for each of the 25 holes make 29 items. The holes go
  // right through, so each has two rims that coincide from above; a second circle, or a bit of
  // one, would raise the count.
  constexpr int kAcross = 5, kLines = 4 + kAcross * kAcross;
  ExamplePart part("Sieve");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 400, 400), 5);
  ExampleSketch holes(part, 5);
  // The radii take turns between 2, 2.5 and 3.
  for (int i = 0; i < kAcross * kAcross; ++i)
    holes.AddCircle(40 + 70.7 * (i % kAcross), 40 + 71.3 * (i / kAcross), 2 + i % 3 / 2.0);
  part.factory->CreatePocket(holes, 5);
  part.Update();
  const PartInProduct product(part);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(200, 200, "View", kTop);
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  EXPECT_EQ(ChangedView(view, product.root).Feature()->GetDrawItemList().Size(), kLines);
}

// Solids may touch or reach into each other. A surface has no inside to be hatched, but they have.
TEST(RasterView, IsCutLikeTheExactOneWhereAPartHasManyBodies) {
  ExamplePart part("Part");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 60, 40), 10);
  const VekGeoFactory_var geometry = part.document->GetResultContainer();
  const VekISpecObject_var set = part.factory->CreateGeometricalSet("Set");
  // The first box reaches 5 deep into the pad, the second one stands on its top at z = 10. The
  // face at y = 30 is the surface without an inside; a wire and two points complete the mix.
  for (const TopoDS_Shape& shape :
       {BRepPrimAPI_MakeBox(gp_Pnt(5, 10, 5), 15, 20, 15).Shape(),
        BRepPrimAPI_MakeBox(gp_Pnt(25, 10, 10), 15, 20, 5).Shape(),
        BRepBuilderAPI_MakeFace(gp_Pln(gp_Pnt(0, 30, 0), gp::DY()), 15, 45, 5, 50).Shape(),
        BRepBuilderAPI_MakeEdge(gp_Pnt(-20, 5, 25), gp_Pnt(80, 38, 25)).Shape(),
        BRepBuilderAPI_MakeVertex(gp_Pnt(30, 10, 40)).Shape(),
        BRepBuilderAPI_MakeVertex(gp_Pnt(70, 30, 40)).Shape()})
    part.factory->CreateImport(set, vek::kernel::CreateBody(geometry, shape));
  part.Update();
  ExpectLikeExact({"section", kFront, false,
                   [](const DrawingFixture& drawing, const VekIView_var& view) {
                     // Wires and points have to be asked for, or the views would have none to
                     // compare.
                     VekFields(GenerationOf(view)).SetBoolean("DrwApproxForceWF", true);
                     view->GetGenerSpec()->SetWireframeMode(VekDrwWires);
                     view->GetGenerSpec()->Set3DPointsExtraction(true);
                     // Passes between the two points, at y = 10 and y = 30, so that one is cut
                     // away and one stays. It meets the wire at x = -20 + 100 * 15.5 / 33 = 27,
                     // and what is left of the wire begins there.
                     Section({{-30, 20.5}, {100, 20.5}})(drawing, view);
                   }},
                  PartInProduct(part).root);
}

// Screws stay whole, and are gone where they stand before the cut.
TEST(RasterView, LeavesPartsWholeLikeTheExactOne) {
  const Assembly assembly;
  // Marks the products called "Bolt" before any view is drawn. The assembly belongs to this test,
  // so the others keep bolts that can be cut.
  for (const VekContainer_var& container : assembly.document->GetContainers())
    for (const VekBaseUnknown_var& product : container->ListMembersHere(VekIPLMProducts::ClassName()))
      if (VekIAlias_var(product)->GetAlias() == "Bolt")
        VekProductServices::SetAttribute(VekIPrdObject_var(product), "E_DrwUncutInSections", true);
  const CutView cases[] = {
      {"through a bolt", kFront, true, Section({{-50, 30}, {150, 30}})},
      {"between the bolts", kFront, false, Section({{-50, 50}, {150, 50}})},
      {"that ends in a bolt", kFront, false, Section({{-50, 30}, {32, 30}})},
      {"that bends in a bolt", kFront, false, Section({{-50, 30}, {32, 30}, {90, 110}}, 1)},
      {"stepped", kFront, false, Section({{-50, 30}, {28, 30}, {28, 75}, {150, 75}})},
      {"cut", kFront, false, Section({{-50, 30}, {150, 30}}, 0, 1)},
      {"of limited depth", kFront, false,
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         Section({{-50, 5}, {150, 5}})(drawing, view);
         VekFields(view->GetGenerSpec()->GetSection()).SetDouble("SectionDepth", 20);
       }},
  };
  for (const CutView& c : cases) ExpectLikeExact(c, assembly.root);
}

// Hatching goes on from one body of a part to the next: there is no outline between them.
TEST(RasterView, StepsFromBodyToBodyLikeTheExactOne) {
  ExamplePart part("Part");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 20), 10);
  // The pads that follow go into the new body. It stands from z = 2 to 12 and the first one from 0
  // to 10.
  part.body = part.factory->CreateBody("Other");
  part.factory->CreatePad(ExampleSketch(part, 2).AddRectangle(0, 25, 40, 45), 10);
  part.Update();
  // Steps at x = 20 from y = 10 in the first body to y = 35 in the second one. Between z = 2 and z
  // = 10 there is material on both sides of the step, and there the hatching goes on.
  ExpectLikeExact({"stepped", kFront, false, Section({{-5, 10}, {20, 10}, {20, 35}, {45, 35}})},
                  PartInProduct(part).root);
}

TEST(RasterView, IsCutLikeTheExactOneWhereABoreBegins) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 43, 30), 10);
  // The bore has its axis at (21.5, 15) and a radius of 5. The section at y = 10 therefore touches
  // it, and the one that steps back at x = 16.5 does so right at its side.
  block.factory->CreateHole(block.body, {21.5, 15, 10}, {0, 0, -1}, 10, 0);
  block.Update();
  // Where the line y = 17 leaves the bore: 2 beside the axis, half the chord is sqrt(21) = 4.58,
  // so x = 26.08.
  const double rim = 21.5 + std::sqrt(25 - 2 * 2);  // between two corners of the triangles
  const CutView cases[] = {
      // So wide that the line at which they touch runs through the middle of cells.
      {"touches it", kFront, false, Section({{-10, 10}, {50, 10}})},
      {"starts at its side", kFront, false, Section({{rim, 17}, {50, 17}})},
      {"steps back from its side", kFront, false, Section({{-10, 15}, {16.5, 15}, {16.5, 3}, {50, 3}})},
  };
  for (const CutView& c : cases) {
    auto setUp = [&](const DrawingFixture& drawing, const VekIView_var& view) {
      // Wraps the set-up of the case to turn the axis lines off in both views, which leaves them
      // out of the comparison.
      view->GetGenerSpec()->SetExtractionMode(VekIDrwAxisLine::ClassName(), false);
      c.setUp(drawing, view);
    };
    ExpectLikeExact({c.name, c.plane, c.hiddenLines, setUp}, PartInProduct(block).root);
  }
}

// Corners of its triangles lie beside the border, and stay where they are.
TEST(RasterView, MarksTheCenterOfABoreOnABorderLikeTheExactOne) {
  ExamplePart shaft("Shaft");
  shaft.factory->CreatePad(ExampleSketch(shaft, 0).AddRectangle(0, 0, 500, 40), 40);
  // The bore spans z from 15 to 25 around its center at z = 20. The breakout begins at z = 16, so
  // its lower border runs through the bore 1 above the lowest point, and the center itself lies in
  // the opened area.
  shaft.factory->CreateHole(shaft.body, {50, 0, 20}, {0, 1, 0}, 10, 0);
  shaft.Update();
  ExpectLikeExact({"breakout", kFront, false,
                   [](const DrawingFixture& drawing, const VekIView_var& view) {
                     OpenFront(drawing, view, {VekMathPoint2D(40, 16), VekMathPoint2D(200, 45)}, 20);
                   }},
                  PartInProduct(shaft).root);
}

// Parts from elsewhere have some.
TEST(RasterView, HatchesPartsWithGapsBetweenTheirFaces) {
  constexpr double kGap = 0.005;
  ExamplePart part("Part");
  TopoDS_Shell shell;
  BRep_Builder().MakeShell(shell);
  // Adds a rectangle that starts at corner and reaches length in the direction along, and width in
  // the direction normal x along. For the first face that is -Z x Y = X. The faces share no edges;
  // they only lie next to each other.
  auto add = [&](const gp_Pnt& corner, const gp_Dir& normal, const gp_Dir& along, double length,
                 double width) {
    const gp_Pln plane(gp_Ax3(corner, normal, along));
    BRep_Builder().Add(shell, BRepBuilderAPI_MakeFace(plane, 0, length, 0, width).Face());
  };
  add({0, 0, 0}, -gp::DZ(), gp::DY(), 30, 50);
  // Ends 0.005 short of the face at x = 50, so the outline of the cut does not close there.
  add({0, 0, 10}, gp::DZ(), gp::DX(), 50 - kGap, 30);
  add({0, 0, 0}, -gp::DY(), gp::DX(), 50, 10);
  add({0, 30, 0}, gp::DY(), gp::DZ(), 10, 50);
  add({0, 0, 0}, -gp::DX(), gp::DZ(), 10, 30);
  add({50, 0, 0}, gp::DX(), gp::DY(), 30, 10);
  const VekGeoFactory_var geometry = part.document->GetResultContainer();
  part.factory->CreateImport(part.factory->CreateGeometricalSet("Set"),
                             vek::kernel::CreateBody(geometry, BRepBuilderAPI_MakeSolid(shell).Shape()));
  part.Update();
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  Section({{-10, 15}, {60, 15}})(drawing, view);
  const std::vector<Hatched> hatched = ListHatched(ChangedView(view, PartInProduct(part).root).Feature());
  ASSERT_EQ(hatched.size(), 1);
  // The full cross-section of 50 by 10. The gap must neither lose the hatching nor let it spill.
  EXPECT_NEAR(hatched[0].area, 500, 1);
}

// Meshes of free-form faces may have some at their borders: there the cut runs to and fro.
TEST(RasterView, HatchesPartsWithDoubledTriangles) {
  VekFaceMesh& mesh = MeshDocument::triangles;
  // The mesh is a static member, so whatever an earlier use left in it is cleared first. It is
  // filled before the MeshDocument that shows it is made.
  mesh = {};
  // Splits a polygon into a fan of triangles around its first corner. Indices count single
  // numbers, not points: the first polygon gives (0, 3, 6) and (0, 6, 9), and the second one
  // starts at 12. Each polygon brings its own vertices, so neighbors have none in common.
  auto add = [&](const std::vector<VekMathPoint>& corners) {
    const int first = static_cast<int>(mesh.vertices.size()), count = static_cast<int>(corners.size());
    for (const VekMathPoint& corner : corners)
      for (double value : {corner.GetX(), corner.GetY(), corner.GetZ()})
        mesh.vertices.push_back(static_cast<float>(value));
    for (int i = 2; i < count; ++i)
      mesh.triangles.insert(mesh.triangles.end(), {first, first + 3 * i - 3, first + 3 * i});
  };
  add({{0, 0, 0}, {0, 30, 0}, {50, 30, 0}, {50, 0, 0}});
  add({{0, 0, 10}, {50, 0, 10}, {50, 30, 10}, {0, 30, 10}});
  add({{0, 0, 0}, {50, 0, 0}, {50, 0, 10}, {0, 0, 10}});
  add({{0, 30, 0}, {0, 30, 10}, {50, 30, 10}, {50, 30, 0}});
  add({{0, 0, 0}, {0, 0, 10}, {0, 30, 10}, {0, 30, 0}});
  constexpr double kGap = 0.005;  // so that the cut begins anew there
  // Two equal triangles in the face x = 50. At y = 15 the cut meets both of them, from z = 0.005
  // to z = 0.995.
  for (int i = 0; i < 2; ++i) add({{50, 0, kGap}, {50, 30, kGap}, {50, 15, 1 - kGap}});
  // The rest of that face, as a fan around (50, 15, 1). It leaves out the triangle between this
  // point and the lower edge, which the two above fill except for the gap. The cut thus runs along
  // here from z = 1 to z = 10.
  add({{50, 15, 1}, {50, 30, 0}, {50, 30, 10}, {50, 0, 10}, {50, 0, 0}});
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  Section({{-10, 15}, {60, 15}})(drawing, view);
  const std::vector<Hatched> hatched =
      ListHatched(ChangedView(view, MeshDocument(nullptr).product).Feature());
  ASSERT_EQ(hatched.size(), 1);
  EXPECT_NEAR(hatched[0].area, 500, 1);
}

// On whichever side of the cut the material stands, and wherever: points of representations are rounded.
TEST(RasterView, ShowsFacesAlongACutLikeTheExactOne) {
  // A third has no exact binary value, so the position of the faces is rounded, and more coarsely
  // in single than in double precision.
  constexpr double kAside = 100 / 3.0;
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, kAside, 30, kAside + 15), 10);
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(13, kAside + 15, 43, kAside + 30), 10);
  block.Update();
  // The second block stands 30 behind the first one and so begins where that one ends.
  const PartTwice blocks(block, {0, 30, 0});
  auto cut = [](double y) { return Section({{-10, kAside + y}, {50, kAside + y}}, 0, 1); };
  // Cuts along the front face, along the seam where the two pads of a block meet, between the two
  // blocks, and along the back of the last one. Material thus lies behind the cut, on both sides
  // of it, or before it.
  for (double y : {0, 15, 30, 60}) ExpectLikeExact({"blocks", kFront, false, cut(y)}, blocks.root);
  ExpectLikeExact({"blocks in a box", kFront, false,
                   [&](const DrawingFixture& drawing, const VekIView_var& view) {
                     VekIDftGenView_var(GenerationOf(view))
                         ->SetBox3DPoints({5, 5, -5}, {37, 5, -5}, {5, 95, -5}, {5, 5, 7});
                     VekIDftGenView_var(GenerationOf(view))->SetBox3DClipping(0, 0);
                     cut(15)(drawing, view);
                   }},
                  blocks.root);
}

// As a pin that is a little thicker than its hole, in whichever order the parts come.
TEST(RasterView, IsCutLikeTheExactOneWherePartsRunIntoEachOther) {
  ExamplePart plate("Plate"), pin("Pin"), block("Block");
  // The plate reaches up to z = 20. The pin begins in it at z = 5 and the block at z = 10, from x
  // = 35 on, so both share space with the plate.
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 60, 40), 20);
  pin.factory->CreatePad(ExampleSketch(pin, 5).AddCircle(15, 20, 6), 40);
  block.factory->CreatePad(ExampleSketch(block, 10).AddRectangle(35, 10, 90, 30), 40);
  const std::pair<const char*, ExamplePart*> first{"Plate", &plate}, second{"Pin", &pin},
      third{"Block", &block};
  // Each order gets a document and a root of its own, and the parts are inserted in that order.
  // Since ExpectSameHatching compares by place, the shared areas have to go to the same part as in
  // the exact view.
  for (const auto& parts : {std::vector{first, second, third}, {third, second, first}}) {
    const VekDocument_var document = VekProductServices::CreateDocument();
    const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root");
    for (const auto& [name, part] : parts) {
      part->Update();
      const VekIPrdObject_var product = VekProductServices::CreateProduct(document, name);
      VekProductServices::AddRepresentation(product, part->document);
      VekProductServices::AddInstance(root, product, {});
    }
    ExpectLikeExact({"section", kFront, false, Section({{-10, 20}, {100, 20}})}, root);
    ExpectLikeExact({"breakout", kFront, false,
                     [](const DrawingFixture& drawing, const VekIView_var& view) {
                       // Ends at y = 20, the plane of the pin's axis, and shows the pin from z = 5
                       // up to the border at z = 15.
                       OpenFront(drawing, view, {VekMathPoint2D(5, 2), VekMathPoint2D(50, 15)}, 20);
                     }},
                    root);
  }
}

// The one keeps its own face there, the other one is cut.
TEST(RasterView, HatchesPartsThatRunIntoAFaceInTheCut) {
  ExamplePart behind("Behind"), cut("Cut");
  // Has its front face at y = 10, just where the box below begins. The other part reaches from y =
  // 5 to y = 15 and is cut there. Between x = 10 and x = 30 both claim the same area.
  behind.factory->CreatePad(ExampleSketch(behind, 0).AddRectangle(0, 10, 30, 20), 10);
  cut.factory->CreatePad(ExampleSketch(cut, 0).AddRectangle(10, 5, 40, 15), 10);
  const VekDocument_var document = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root");
  for (ExamplePart* part : {&behind, &cut}) {
    part->Update();
    const VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Block");
    VekProductServices::AddRepresentation(product, part->document);
    VekProductServices::AddInstance(root, product, {});
  }
  const DrawingFixture drawing;
  const VekIView_var exact = drawing.AddView(100, 100, "Exact", kFront),
                     raster = drawing.AddView(100, 100, "Raster", kFront);
  raster->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  for (const VekIView_var& view : {exact, raster}) {
    const VekIDftGenView_var generation = GenerationOf(view);
    generation->SetBox3DPoints({-5, 10, -5}, {50, 10, -5}, {-5, 50, -5}, {-5, 10, 20});
    generation->SetBox3DClipping(0, 0);
  }
  const ChangedView drawn(raster, root);
  // Two views without hatching would agree as well, so the comparison needs at least one shape to
  // mean anything.
  EXPECT_GT(drawn.Feature()->GetShapeList().Size(), 0);
  ExpectSameHatching(drawn.Feature(), ChangedView(exact, root).Feature());
}

// Of a row of pins that is two hundred metres long a cell shows more than one pin.
TEST(RasterView, HatchesWhatIsSmallerThanACell) {
  ExamplePart row("Row");
  ExampleSketch pins(row, 0);
  // 21 pins, the last one at 199462. Each adds 10 * 30 = 300 to the hatched area, 6300 together.
  // The tolerance of half a percent is 31.5, so a single lost pin is noticed.
  for (int i = 0; i <= 20; ++i) pins.AddCircle(9973.1 * i, 0, 5);
  row.factory->CreatePad(pins, 30);
  row.Update();
  const PartInProduct product(row);
  const DrawingFixture drawing;
  const VekIView_var exact = drawing.AddView(100, 100, "Exact", kFront),
                     raster = drawing.AddView(100, 100, "Raster", kFront);
  raster->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  for (const VekIView_var& view : {exact, raster}) Section({{-50, 0}, {250000, 0}})(drawing, view);
  ExpectSameHatching(ChangedView(raster, product.root).Feature(), ChangedView(exact, product.root).Feature());
}

// There it has an outline, although the section goes on.
TEST(RasterView, IsCutLikeTheExactOneWhereASectionBendsAtAWall) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 60, 30), 10);
  // The right wall of the pocket stands at x = 30, where the section bends. Above z = 6 there is
  // air before the bend and material after it; below, the material goes on.
  block.factory->CreatePocket(ExampleSketch(block, 10).AddRectangle(10, 10, 30, 20), 4);
  block.Update();
  ExpectLikeExact({"block", kFront, false, Section({{-10, 15}, {30, 15}, {60, 40}}, 1)},
                  PartInProduct(block).root);
}

// Although an edge of the part stands there, the material goes on.
TEST(RasterView, IsCutLikeTheExactOneWhereASectionBendsAtACorner) {
  ExamplePart angle("Angle");
  angle.factory->CreatePad(ExampleSketch(angle, 0).AddRectangle(0, 0, 60, 15), 10);
  angle.factory->CreatePad(ExampleSketch(angle, 0).AddRectangle(0, 15, 30, 30), 10);
  angle.Update();
  // Follows the seam of the two pads at y = 15 up to the inner corner of the angle at (30, 15).
  // Beyond the bend it stays in the first pad until it leaves through y = 0 at x = 48.
  ExpectLikeExact({"angle", kFront, false, Section({{-10, 15}, {30, 15}, {60, -10}}, 1)},
                  PartInProduct(angle).root);
}

// There it has none.
TEST(RasterView, IsCutLikeTheExactOneWhereASectionBendsInABore) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 60, 30), 10);
  // The bore spans x from 29 to 35, so the bend at x = 30 lies inside it, 2 beside the axis. There
  // it is open from z = 2.76 to z = 7.24, since sqrt(9 - 4) = 2.24.
  block.factory->CreateHole(block.body, {32, 0, 5}, {0, 1, 0}, 6, 0);
  block.Update();
  ExpectLikeExact({"block", kFront, false, Section({{-10, 15}, {30, 15}, {60, 40}}, 1)},
                  PartInProduct(block).root);
}

// The cut edges of the slot cover the sides of its round end, which goes over smoothly into the underside.
TEST(RasterView, MarksTheEndOfASlotThatIsCutAcross) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 40, 30), 10);
  plate.factory->CreatePocket(ExampleSketch(plate, 10).AddCircle(20, 20, 4), 10);
  // Together with the circle this makes a slot that is 8 wide, with its round end at y = 24. The
  // cut at y = 12 goes through the straight part, whose sides at x = 16 and x = 24 hide those of
  // the round end behind it.
  plate.factory->CreatePocket(ExampleSketch(plate, 10).AddRectangle(16, 5, 24, 20), 10);
  plate.Update();
  // Picks the lower rim at the tip of the round end, which the update before has brought about.
  plate.factory->CreateFillet({VekPartServices::PickEdge(plate.body, {20, 24, 0})}, 1);
  plate.Update();
  ExpectLikeExact({"plate", kFront, false, Section({{-10, 12}, {50, 12}})}, PartInProduct(plate).root);
}

// The cut runs exactly through the axis: it takes the end at the front, and leaves the one at the back.
TEST(RasterView, MarksRoundEndsThatACutLeaves) {
  struct {
    const char* name;
    double at;
    int marks;
  } cases[] = {{"in front", 0, 0}, {"at the back", 40, 1}};
  for (const auto& c : cases) {
    ExamplePart plate("Plate");
    plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 30, 40), 10);
    // A disc as wide as the plate, centered on its front or back edge: half of it sticks out as a
    // round end, to y = -15 or to y = 55.
    plate.factory->CreatePad(ExampleSketch(plate, 0).AddCircle(15, c.at, 15), 10);
    plate.Update();
    const PartInProduct part(plate);
    const CutView cut{c.name, kFront, false, Section({{-10, c.at}, {50, c.at}})};
    ExpectLikeExact(cut, part.root);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
    cut.setUp(drawing, view);
    const ChangedView drawn(view, part.root);
    const std::string marks = DumpDressUp(view);
    // ExpectLikeExact has found the marks of both modes alike. Counting the lines of a further
    // dump tells that their number is right, too.
    EXPECT_EQ(std::count(marks.begin(), marks.end(), '\n'), c.marks) << c.name << "\n" << marks;
  }
}

// Breakouts may spare what sections cut, and the other way round.
TEST(RasterView, CutsEachBodyByWhatTakesIt) {
  using Solid = VekDrwSolStruct;
  VekDrwHRVSlice section, breakout, opened;
  section.kind = VekDrwHRVSlice::kSection;
  breakout.kind = opened.kind = VekDrwHRVSlice::kBreakout;
  // A breakout in a section keeps a copy of the section's plane next to its own, so that a body
  // can be cut by either.
  opened.section = section.cut;
  const struct {
    const char* name;
    unsigned flags;
    const VekMathPlane *bySection, *byBreakout, *inOpenedSection;
  } cases[] = {
      {"ordinary", 0, &section.cut, &breakout.cut, &opened.cut},
      {"whole in breakouts", Solid::kNoBreakouts, &section.cut, nullptr, &*opened.section},
      {"whole in sections", Solid::kUncutInSections, nullptr, &breakout.cut, &opened.cut},
      {"whole", Solid::kUncutInSections2 | Solid::kNoBreakouts, nullptr, nullptr, nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Solid solid;
    solid.Flags = c.flags;
    // Compares addresses, not planes: FindCut has to return the very member that applies, or null
    // for a body that stays whole. In the opened slice, a body that is whole in breakouts falls
    // back to the section's plane, and one that is whole in sections is still cut by the breakout.
    EXPECT_EQ(section.FindCut(solid), c.bySection);
    EXPECT_EQ(breakout.FindCut(solid), c.byBreakout);
    EXPECT_EQ(opened.FindCut(solid), c.inOpenedSection);
  }
}

// Strings the messages together without anything between them. The text is empty if there are no
// errors, so a search for a reason then fails. The number that the call puts into lost is not
// looked at.
std::string GetError(const ChangedView& shown) {
  VekListPtr<VekDrwViewError> errors;
  int lost = 0;
  shown.Feature()->GetPossibleGenerationErrors(errors, lost);
  std::string text;
  for (VekDrwViewError* each : errors) {
    VekDrwViewError_var error;
    *error.Receive() = each;
    text += error->GetNLSMessage().ToStdString();
  }
  return text;
}

TEST(RasterView, RefusesBreakoutsThatItCannotShow) {
  const Assembly assembly;
  const struct {
    const char* name;
    std::vector<VekMathPoint2D> section;
    int unfolding;
    const char* reason;
  } cases[] = {{"between two cuts", {{-50, 60}, {40, 60}, {40, 10}, {150, 10}}, 0, "between the planes"},
               {"unfolded", {{-50, 30}, {50, 30}, {120, 60}}, 1, "cannot show these breakouts"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    Section(c.section, c.unfolding)(drawing, view);
    // Ends at y = 40. In the first case that lies between the planes of the stepped section at y =
    // 60 and y = 10; in the second one the section is unfolded.
    OpenFront(drawing, view, {VekMathPoint2D(25, -10), VekMathPoint2D(100, 16)}, 40);
    const ChangedView shown(view, assembly.root);
    // Looks for a few words of the message and prints the whole text if they are not there.
    EXPECT_NE(GetError(shown).find(c.reason), std::string::npos) << GetError(shown);
  }
}

TEST(RasterView, IsLeftAloneByABreakoutBeforeTheModel) {
  const Assembly assembly;
  auto countLines = [&](bool isOpened) {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    // The breakout takes what lies between y = -100 and y = -50. No material stands there, so the
    // view must have as many items as without it.
    if (isOpened) OpenFront(drawing, view, {VekMathPoint2D(25, -10), VekMathPoint2D(100, 16)}, -50);
    return ChangedView(view, assembly.root).Feature()->GetDrawItemList().Size();
  };
  EXPECT_EQ(countLines(true), countLines(false));
}

// Through the gap between two plates some of a third one is seen.
TEST(RasterView, IsFinerOnRequest) {
  constexpr double kGap = 0.1;
  ExamplePart part("Part");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 50, 5), 20);
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(50 + kGap, 0, 100, 5), 20);
  // Stands 5 behind the other two. Of its upper edge at z = 10, the bit between x = 50 and x =
  // 50.1 shows through the gap.
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(20, 10, 80, 15), 10);
  part.Update();
  const PartInProduct product(part);
  for (int level : {1, 7}) {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    view->GetGenerSpec()->SetApproximateLevelOfDetail(level);
    const Lines lines = ReadRaster(ChangedView(view, product.root).Feature());
    // Probes the middle of the gap. Its own borders are 0.05 away and the limit is 0.025, so just
    // the edge behind can be what is near. At level 1 it has to be absent, at level 7 it has to be
    // there.
    EXPECT_EQ(Lines::GetDistance(lines.visible, {50 + kGap / 2, 10}) < kGap / 4, level > 1) << level;
  }
}

TEST(RasterView, OfNothingSaysSo) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  ExamplePart empty("Empty");
  empty.Update();
  const ChangedView shown(view, PartInProduct(empty).root);
  // A model without geometry also costs the view its status. A section that leaves nothing does
  // not, as the next test shows.
  EXPECT_NE(shown.Status(), VekDftUpToDate);
  EXPECT_NE(GetError(shown).find("nothing to project"), std::string::npos);
}

TEST(RasterView, ThatASectionLeavesEmptySaysSoLikeTheExactOne) {
  const Assembly assembly;
  // Where the section runs. It looks towards larger y, so from 100 on nothing of the assembly may
  // be left.
  constexpr double kAlongBack = 100, kBehind = 130;
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (double y : {kAlongBack, kBehind}) {
      SCOPED_TRACE(mode);
      SCOPED_TRACE(y);
      const DrawingFixture drawing;
      const VekIView_var view = drawing.AddView(100, 100, "View", kFront);
      view->GetGenerSpec()->SetGenerationMode(mode);
      Section({{-50, y}, {150, y}})(drawing, view);
      const ChangedView shown(view, assembly.root);
      // The message alone tells of the empty section; the view itself counts as up to date, in
      // both modes.
      EXPECT_EQ(shown.Status(), VekDftUpToDate);
      EXPECT_NE(GetError(shown).find("No geometry lies inside"), std::string::npos) << GetError(shown);
    }
}

}  // namespace
