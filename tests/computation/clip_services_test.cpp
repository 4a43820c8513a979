/*
 * Cuts polylines, areas and raster results with a closed border and compares what is left, piece
 * by piece. The border is a square with corners at 0 and 10, or the circle inscribed in it. The
 * first tests work on bare points; the later ones build elements in one view, then copy them cut
 * and shifted into a second view and cut the originals in place. The copy has to come first there,
 * because cutting in place changes the source.
 */
#include "computation/clip_services.h"

#include <gtest/gtest.h>

#include "platform/drafting/links.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/representations.h"
#include "tests/support/generated.h"

namespace {

using Services = VekDrwHrvClipServices;
using Points = Services::Points;

// The first corner is not repeated at the end. SetClippingProfile takes the outline like this,
// whereas a profile built point by point is open until its first point is appended again.
const Points kSquare{{0, 0}, {10, 0}, {10, 10}, {0, 10}};

Services Square() {
  Services services;
  EXPECT_EQ(services.SetClippingProfile(kSquare), S_OK);
  return services;
}
// The circle touches all four sides of the square, so both have the same bounding box. A test that
// mistook the box for the shape would show near the corners.
Services Circle() {
  Services services;
  services.SetClippingCircle({5, 5}, 5);
  return services;
}

TEST(ClipServices, TellInsideFromOutside) {
  Services services;
  // An empty outline is refused and leaves the services without a border. A point then counts as
  // inside, since there is no closed profile to be outside of.
  EXPECT_EQ(services.SetClippingProfile({}), E_INVALIDARG);
  EXPECT_FALSE(services.IsProfileClosed());
  EXPECT_TRUE(services.IsPointInsideClosedProfile({50, 50}));
  for (const VekMathPoint2D& corner : kSquare) services.AppendPointToProfile(corner);
  EXPECT_FALSE(services.IsProfileClosed());
  // Four corners alone leave the profile open; repeating the first one closes it.
  services.AppendPointToProfile(kSquare[0]);
  EXPECT_TRUE(services.IsProfileClosed());
  EXPECT_TRUE(services.IsPointInsideClosedProfile({5, 5}));
  EXPECT_FALSE(services.IsPointInsideClosedProfile({50, 50}));
  // A circle is closed from the start and takes no further points.
  EXPECT_EQ(Circle().AppendPointToProfile({1, 1}), E_UNEXPECTED);
  EXPECT_TRUE(Circle().IsProfileClosed());
  // This point is exactly 5 away from the center (5, 5), so it lies on the border, which counts as
  // inside.
  EXPECT_TRUE(Circle().IsPointInsideClosedProfile({10, 5}));
}

TEST(ClipServices, CutLines) {
  // Pieces are filled for kChanged alone; with kUnchanged and kNothingLeft the list stays empty
  // and the caller goes by the answer. Two cases need care. A line with its own point on the
  // border at (10, 5) must not get that point twice. A closed ring that begins inside at (5, 5)
  // must come back as one piece running through its start, from (10, 8) to (10, 5), not as two
  // pieces split there.
  const struct {
    const char* name;
    Services services;
    Points line;
    bool isClosed;
    Services::RelimitType type;
    Services::RelimitStatut answer;
    std::vector<Points> pieces;
  } cases[] = {
      {"through",
       Square(),
       {{-5, 5}, {15, 5}},
       false,
       Services::kKeepInside,
       Services::kChanged,
       {{{0, 5}, {10, 5}}}},
      {"around it",
       Square(),
       {{-5, 5}, {15, 5}},
       false,
       Services::kKeepOutside,
       Services::kChanged,
       {{{-5, 5}, {0, 5}}, {{10, 5}, {15, 5}}}},
      {"within", Square(), {{1, 1}, {2, 2}}, false, Services::kKeepInside, Services::kUnchanged, {}},
      {"beside", Square(), {{20, 1}, {20, 2}}, false, Services::kKeepInside, Services::kNothingLeft, {}},
      {"in the box, but not in the circle",
       Circle(),
       {{0.1, 0.1}, {0.1, 0.5}},
       false,
       Services::kKeepInside,
       Services::kNothingLeft,
       {}},
      {"leaves at a point of its own",
       Square(),
       {{5, 5}, {10, 5}, {20, 5}, {20, 8}, {5, 8}},
       false,
       Services::kKeepInside,
       Services::kChanged,
       {{{5, 5}, {10, 5}}, {{10, 8}, {5, 8}}}},
      {"a ring that begins inside",
       Square(),
       {{5, 5}, {15, 5}, {15, 8}, {5, 8}},
       true,
       Services::kKeepInside,
       Services::kChanged,
       {{{10, 8}, {5, 8}, {5, 5}, {10, 5}}}},
      {"along the border, inside",
       Square(),
       {{0, 0}, {10, 0}},
       false,
       Services::kKeepInside,
       Services::kUnchanged,
       {}},
      {"along the border, outside",
       Square(),
       {{0, 0}, {10, 0}},
       false,
       Services::kKeepOutside,
       Services::kUnchanged,
       {}},
      {"beside, whichever side is kept",
       Square(),
       {{20, 1}, {20, 2}},
       false,
       Services::kKeepOutside,
       Services::kNothingLeft,
       {}},
      {"without a shape nothing is inside",
       {},
       {{1, 1}, {2, 2}},
       false,
       Services::kKeepInside,
       Services::kNothingLeft,
       {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<Points> pieces;
    EXPECT_EQ(c.services.RelimitCloudOfPoints(c.line, pieces, c.type, c.isClosed), c.answer);
    ASSERT_EQ(pieces.size(), c.pieces.size());
    // Pieces and points are compared by position, so their order and direction are part of what is
    // expected.
    for (std::size_t i = 0; i < pieces.size(); ++i) {
      ASSERT_EQ(pieces[i].size(), c.pieces[i].size());
      for (std::size_t k = 0; k < pieces[i].size(); ++k)
        EXPECT_LT(pieces[i][k].DistanceTo(c.pieces[i][k]), 1e-9);
    }
  }
  // The first line passes x = 10 on its way from 5 to 15 and so crosses the border; the second
  // runs from 50 to 15 and stays to the right of it.
  EXPECT_EQ(Square().IsPolyLineInsideProfil({{5, 5}, {15, 5}}, false), Services::kCrosses);
  EXPECT_EQ(Square().IsPolyLineInsideProfil({{50, 5}, {15, 5}}, false), Services::kOutside);
}

// ---- Elements of views ----

struct TwoViews : DrawingFixture {
  // Members are initialized in the order of declaration, so the two views must come before the
  // factories, which are the same objects seen through another interface.
  VekIHlrView_var from = GenerationOf(AddView(0, 0, "From")), to = GenerationOf(AddView(0, 0, "To"));
  VekIDrwHLREltFactory_var factory = from, other = to;

  // Makes an area of one contour, with its points flattened to x, y, x, y. The outline is passed
  // without repeating its first point.
  VekIDrawShape_var AddArea(const Points& outline) const {
    std::vector<double> xy;
    for (const VekMathPoint2D& point : outline) xy.insert(xy.end(), {point.GetX(), point.GetY()});
    const int count = static_cast<int>(outline.size());
    return factory->CreateDrawShapeInView(1, &count, xy.data(), 0, 0, nullptr, nullptr, 0);
  }
};

TEST(ClipServices, CutAreas) {
  const TwoViews views;
  // A comb of which the square cuts off the teeth.
  const VekIDrawShape_var comb =
      views.AddArea({{1, 5}, {3, 5}, {3, 12}, {5, 12}, {5, 5}, {7, 5}, {7, 15}, {1, 15}});
  EXPECT_EQ(views.from->GetShapeList().Size(), 1);
  // The square ends at y = 10 and the part joining the two legs lies between 12 and 15, so two
  // separate areas remain. Their left edges at 1 and 5 become 101 and 105 in the other view.
  const VekListValVekBaseUnknown_var copies =
      Square().CopyAndRelimitShape(comb, views.other, VekMathVector2D(100, 0));
  EXPECT_EQ(copies.Size(), 2);
  EXPECT_EQ(views.to->GetShapeList().Size(), 2);
  for (const VekIDrawShape_var copy : copies) EXPECT_GT(copy->GetBox2D().GetXMin(), 100);
  // Cutting in place yields the same two areas, so the view that held one shape now holds two.
  EXPECT_EQ(Square().RelimitShape(comb, views.factory, Services::kKeepInside), Services::kChanged);
  EXPECT_EQ(views.from->GetShapeList().Size(), 2);

  // What was taken away takes its hatching along.
  const VekIDrawShape_var small = views.AddArea({{1, 1}, {2, 1}, {2, 2}});
  // The triangle lies wholly inside, so keeping the outside leaves nothing of it. The shape can
  // still be asked afterwards, and its outline is unchanged for the opposite side.
  EXPECT_EQ(Square().RelimitShape(small, views.factory, Services::kKeepOutside), Services::kNothingLeft);
  EXPECT_EQ(Square().RelimitShape(small, views.factory, Services::kKeepInside), Services::kUnchanged);
  const VekIDrawShape_var large = views.AddArea({{-10, -10}, {20, -10}, {20, 20}, {-10, 20}});
  // The circle lies within the large area, so taking it out leaves one area with a hole: an outer
  // contour and an inner one.
  EXPECT_EQ(Circle().RelimitShape(large, views.factory, Services::kKeepOutside), Services::kChanged);
  int contours = 0;
  const int* counts = nullptr;
  const double* xy = nullptr;
  large->GetContours(contours, counts, xy);
  EXPECT_EQ(contours, 2);
}

TEST(ClipServices, CutRasterResults) {
  const TwoViews views;
  VekMathTransformation placement;
  VekIDftHRVStabilizer_var result;
  views.factory->CreateHRVStabilizerInView(nullptr, &placement, 7, result.Receive());
  // The tag identifies a primitive after the cut, when its position in the result may have
  // changed.
  auto add = [&](VekGraphicPrimitive* primitive, unsigned tag, unsigned lineType) {
    primitive->SetTag(tag);
    VekGraphicAttributeSet attributes;
    attributes.SetLineType(lineType);
    result->AddPrimitive(primitive, attributes);
  };
  // Coordinates come in pairs. The first line crosses the square from x = 0 to 10, the second
  // passes far above it, and of the two markers one is inside and one outside. Tags 1, 2 and 4
  // must therefore survive, and 3 and 5 must go.
  const float through[] = {-10, 5, 20, 5}, beside[] = {-10, 50, 20, 50}, marks[] = {5, 5, 50, 50};
  add(new Vek2DLineGP(through, 2), 1, 1);
  add(new Vek2DLineGP(through, 2), 2, 0);  // a zig-zag
  add(new Vek2DLineGP(beside, 2), 3, 1);
  add(new Vek2DMarkerGP(marks, 1, 1), 4, 1);
  add(new Vek2DMarkerGP(marks + 2, 1, 1), 5, 1);

  const VekIDftHRVStabilizer_var copy =
      Square().CopyAndRelimitHRVStabilizer(result, views.other, VekMathVector2D(100, 0));
  ASSERT_TRUE(copy);
  EXPECT_EQ(Square().RelimitHRVStabilizer(result, Services::kKeepInside), Services::kChanged);
  // The same expectations hold for the original and the copy, apart from the shift by 100; the tag
  // of the body has to be carried over as well.
  for (const VekIDftHRVStabilizer_var& cut : {result, copy}) {
    int count = 0, tag = 0;
    cut->GetNbPrimitives(&count);
    ASSERT_EQ(count, 3);
    cut->GetBodyTag(&tag);
    EXPECT_EQ(tag, 7);
    const float left = cut == copy ? 100 : 0;
    // The first two are the plain line and the zig-zag. Both must span exactly the width of the
    // square, so the zig-zag may not stick out beyond its cut ends.
    for (int i = 0; i < 2; ++i) {
      float low[2], high[2];
      cut->GetPrimitive(i)->GetBox().GetCorners(low, high);
      EXPECT_NEAR(low[0], left, 1e-3);
      EXPECT_NEAR(high[0], left + 10, 1e-3);
      EXPECT_EQ(cut->GetPrimitive(i)->GetTag(), i + 1u);
    }
    EXPECT_EQ(cut->GetPrimitive(2)->GetTag(), 4u);
  }
  // A result that has already been cut answers kChanged again, so a caller cannot repeat the cut
  // until it reads kUnchanged.
  EXPECT_EQ(Square().RelimitHRVStabilizer(result, Services::kKeepInside), Services::kChanged);
  // Without a shift the copy would look just like its source, but it must still have primitives of
  // its own.
  const VekIDftHRVStabilizer_var unmoved = Square().CopyAndRelimitHRVStabilizer(result, views.other, {});
  EXPECT_FALSE(unmoved->GetDrawItems()[1] == result->GetDrawItems()[1]) << "they are lines of two views";
  // The order of these calls matters. Keeping the outside empties the result but does not report
  // it as gone; the next cut finds it empty and answers kNothingLeft, and copying it gives no
  // result at all.
  EXPECT_EQ(Square().RelimitHRVStabilizer(result, Services::kKeepOutside), Services::kUnchanged)
      << "the empty result stays";
  EXPECT_EQ(Square().RelimitHRVStabilizer(result, Services::kKeepInside), Services::kNothingLeft);
  EXPECT_FALSE(Square().CopyAndRelimitHRVStabilizer(result, views.other, VekMathVector2D()));
}

// The borders of quick details are circles.
TEST(ClipServices, CutCirclesIntoArcs) {
  const TwoViews views;
  VekMathTransformation placement;
  VekIDftHRVStabilizer_var result;
  views.factory->CreateHRVStabilizerInView(nullptr, &placement, 7, result.Receive());
  // With radius 2 the first circle spans x from 3 to 7 and stays whole, the second spans 8 to 12
  // and is halved by the side at x = 10, and the third lies outside and disappears.
  const float within[] = {5, 5}, onSide[] = {10, 5}, beside[] = {30, 5};
  const float turn = 2 * VekPI;
  for (const float* center : {within, onSide, beside})
    result->AddPrimitive(new Vek2DArcCircleGP(center, 2, 0, turn), {});
  const VekIDftHRVStabilizer_var copy =
      Square().CopyAndRelimitHRVStabilizer(result, views.other, VekMathVector2D(100, 0));
  EXPECT_EQ(Square().RelimitHRVStabilizer(result, Services::kKeepInside), Services::kChanged);
  for (const VekIDftHRVStabilizer_var& cut : {result, copy}) {
    int count = 0;
    cut->GetNbPrimitives(&count);
    ASSERT_EQ(count, 2);
    // Of the halved circle the left part remains, from a quarter turn to three quarters, through
    // its point at (8, 5).
    const struct {
      double x, start, end;
    } wanted[] = {{5, 0, turn}, {10, VekPI / 2, 3 * VekPI / 2}};
    for (int i : {0, 1}) {
      // The cast to a reference throws if a kept circle has been turned into another kind of
      // primitive, such as a polyline.
      const auto& arc = dynamic_cast<Vek2DArcCircleGP&>(*cut->GetPrimitive(i));
      float center[2];
      arc.GetCenter(center);
      // The cut may change the angles but not the center, so apart from the shift it is compared
      // exactly.
      EXPECT_EQ(center[0], wanted[i].x + (cut == copy ? 100 : 0));
      EXPECT_NEAR(arc.GetStartAngle(), wanted[i].start, 1e-4);
      EXPECT_NEAR(arc.GetEndAngle(), wanted[i].end, 1e-4);
    }
  }
  EXPECT_EQ(Square().RelimitHRVStabilizer(result, Services::kKeepInside), Services::kChanged);
}

// One that stays whole must not become the zig-zag of a zig-zag.
TEST(ClipServices, LeaveZigZagsAlone) {
  const TwoViews views;
  VekMathTransformation placement;
  VekIDftHRVStabilizer_var result;
  views.factory->CreateHRVStabilizerInView(nullptr, &placement, 7, result.Receive());
  VekGraphicAttributeSet zigZag;
  zigZag.SetLineType(0);
  // The zig-zag from 1 to 9 lies wholly inside. The second line crosses x = 10 so that the result
  // as a whole is changed and has to be rebuilt, which is when the first could be altered.
  const float within[] = {1, 5, 9, 5}, through[] = {5, 5, 20, 5};
  result->AddPrimitive(new Vek2DLineGP(within, 2), zigZag);
  result->AddPrimitive(new Vek2DLineGP(through, 2), {});
  auto countPoints = [](const VekIDftHRVStabilizer_var& of) {
    const float* xy = nullptr;
    int count = 0;
    dynamic_cast<Vek2DLineGP&>(*of->GetPrimitive(0)).GetPoints(xy, count);
    return count;
  };
  const int before = countPoints(result);
  // Two points went in and more came out, so adding the line has already drawn it as a zig-zag.
  // Running it through that step again would raise the count, which is why the count is compared
  // after copying and after cutting.
  EXPECT_GT(before, 2);
  EXPECT_EQ(countPoints(Square().CopyAndRelimitHRVStabilizer(result, views.other, {})), before);
  EXPECT_EQ(Square().RelimitHRVStabilizer(result, Services::kKeepInside), Services::kChanged);
  EXPECT_EQ(countPoints(result), before);
}

}  // namespace
