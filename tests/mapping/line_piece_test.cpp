#include "mapping/line_piece.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "mapping/area_place.h"
#include "platform/features/fields.h"

namespace {

Polyline Stretch(double from, double to) {
  return Polyline(std::vector<VekMathPoint2D>{{from, 0}, {to, 0}});
}
using Stretches = std::vector<Polyline>;

std::vector<bool> FindContinuations(const VekLinePiece& kept, const Stretches& now) {
  return kept.FindContinuations(now, {});
}
std::vector<bool> FindContinuations(const VekAreaPlace& kept, const std::vector<Contours>& now) {
  std::vector<bool> found;
  for (const Contours& area : now) found.push_back(kept.IsContinuedBy(area, {}));
  return found;
}

// Keeps what the user changed as numbers, and looks which of those that are there now takes its place.
template <class Kept, class Form>
std::vector<int> FindWhatContinues(const Form& own, const std::vector<Form>& others,
                                   const std::vector<Form>& now) {
  const VekLineFrame frame;
  const auto kept = Kept::Read(Kept(own, others, frame).Write());
  EXPECT_TRUE(kept);
  std::vector<int> found;
  const std::vector<bool> continues = kept ? FindContinuations(*kept, now) : std::vector<bool>();
  for (std::size_t i = 0; i < continues.size(); ++i)
    if (continues[i]) found.push_back(static_cast<int>(i));
  return found;
}

}  // namespace

TEST(LinePiece, FindsWhatTakesItsPlace) {
  const Stretches waves = {Polyline(std::vector<VekMathPoint2D>{{0, 0}, {1, 0.3}, {2, 0}}),
                           Stretch(-1e-7, 1e-3),
                           Polyline(std::vector<VekMathPoint2D>{{-2e-7, 0}, {-0.3, 0.1}, {-0.6, 0}})};
  const Polyline crossing(std::vector<VekMathPoint2D>{{0, 0.6}, {1, 0.3}, {2, 0.6}});
  const struct {
    const char* name;
    Polyline own;
    Stretches others, now;
    std::vector<int> expected;
  } cases[] = {
      {"nothing changed",
       Stretch(0.3, 0.305),
       {Stretch(0, 0.3), Stretch(0.305, 1)},
       {Stretch(0, 0.3), Stretch(0.3, 0.305), Stretch(0.305, 1)},
       {1}},
      {"parted again",
       Stretch(0.45, 1),
       {Stretch(0, 0.3)},
       {Stretch(0, 0.3), Stretch(0.5, 0.7), Stretch(0.8, 1)},
       {1, 2}},
      {"joined a shorter one", Stretch(0, 0.6), {Stretch(0.7, 0.8)}, {Stretch(0, 0.8)}, {0}},
      {"joined a longer one", Stretch(0.7, 0.8), {Stretch(0, 0.6)}, {Stretch(0, 0.8)}, {}},
      {"covered", Stretch(0.7, 0.8), {Stretch(0, 0.6)}, {Stretch(0, 0.6)}, {}},
      {"grown", Stretch(0, 0.3), {Stretch(0.9, 1)}, {Stretch(0, 0.4), Stretch(0.6, 1)}, {0}},
      {"shrunk behind a border that stays",
       Stretch(0.3, 0.4),
       {Stretch(0, 0.3), Stretch(0.4, 1)},
       {Stretch(0, 0.8), Stretch(0.8, 0.9), Stretch(0.9, 1)},
       {1}},
      {"gone, and others came",
       Stretch(0, 0.1),
       {Stretch(0.9, 1)},
       {Stretch(0.2, 0.4), Stretch(0.5, 0.6), Stretch(0.7, 1)},
       {}},
      {"one of many",
       Stretch(0.4, 0.5),
       {Stretch(0, 0.1), Stretch(0.2, 0.3), Stretch(0.6, 0.7), Stretch(0.8, 0.9)},
       {Stretch(0, 0.1), Stretch(0.2, 0.3), Stretch(0.4, 0.5), Stretch(0.6, 0.7), Stretch(0.8, 0.9)},
       {2}},
      {"crosses another one", waves[0], {crossing}, {waves[0], crossing}, {0}},
      {"begins where another one does, and a speck", waves[0], {waves[1], waves[2]}, waves, {0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(FindWhatContinues<VekLinePiece>(c.own, c.others, c.now), c.expected);
  }
}

// As many pieces as before tell nothing when something else parts the edge elsewhere.
TEST(LinePiece, KeepsItsPlaceInTheRowWhileTheEdgeGrows) {
  ExamplePart plate("Plate");
  const VekISpecObject_var pad =
      plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 1, 1), 1);
  const VekMathPlane front(VekMathPoint(), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0));
  const auto getFrame = [&](double length) {
    VekFields(pad).SetDouble("Length", length);
    plate.Update();
    VekListPtrVekEdge edges;
    VekPartServices::PickEdge(plate.body, {0, 0, length / 2})->GetEdges(edges);
    return VekLineFrame(*edges[1], {}, front);
  };
  const struct {
    const char* name;
    Polyline own, other;
    double length;
    Stretches now;
    std::vector<bool> expected;
  } cases[] = {
      {"grown", Stretch(0, 0.3), Stretch(0.4, 1), 4, {Stretch(0, 0.3), Stretch(0.4, 4)}, {true, false}},
      {"long", Stretch(0.2, 1), Stretch(0, 0.1), 1, {Stretch(0, 0.8), Stretch(0.9, 1)}, {true, true}},
      {"short", Stretch(0, 0.1), Stretch(0.2, 1), 1, {Stretch(0, 0.8), Stretch(0.9, 1)}, {false, false}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(VekLinePiece(c.own, {c.other}, getFrame(1)).FindContinuations(c.now, getFrame(c.length)),
              c.expected);
  }
}

TEST(AreaPlace, FindsWhatTakesItsPlace) {
  auto box = [](double left, double low, double right, double high) {
    return std::vector<VekMathPoint2D>{{left, low}, {right, low}, {right, high}, {left, high}};
  };
  const Contours ring = {box(0, 0, 50, 50), box(10, 10, 40, 40)}, core = {box(15, 15, 35, 35)},
                 left = {box(0, 0, 60, 10)}, right = {box(70, 0, 100, 10)}, joined = {box(0, 0, 100, 10)};
  const struct {
    const char* name;
    Contours own;
    std::vector<Contours> others, now;
    std::vector<int> expected;
  } cases[] = {
      {"around another", ring, {core}, {core, ring}, {1}},
      {"within another", core, {ring}, {core, ring}, {0}},
      {"joined a smaller one", left, {right}, {joined}, {0}},
      {"joined a larger one", right, {left}, {joined}, {}},
      {"parted", joined, {}, {left, right}, {0, 1}},
      {"others came", left, {}, {left, {box(0, 30, 60, 40)}, {box(80, 0, 140, 10)}}, {0}},
      {"covered", right, {left}, {left}, {}},
      {"a thin wall",
       {box(0, 0, 0.1, 80)},
       {{box(1, 0, 1.1, 80)}},
       {{box(0, 0, 0.12, 90)}, {box(1, 0, 1.1, 90)}},
       {0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(FindWhatContinues<VekAreaPlace>(c.own, c.others, c.now), c.expected);
  }
  for (const VekRawColldouble& damaged : {VekRawColldouble{}, {0}, {5, 1, 1}, {1, 2}, {-1, 2, 2}})
    EXPECT_FALSE(VekAreaPlace::Read(damaged));
}

// The place in the row, the number of pieces in it and the length of the edge come last; older drawings lack
// them.
TEST(LinePiece, ReadsWhatIsThere) {
  const VekRawColldouble piece{0, 0, 1, 0, 2, 0};
  auto with = [&](std::initializer_list<double> row) {
    VekRawColldouble kept = piece;
    for (double number : row) kept.Append(number);
    return VekLinePiece::Read(kept);
  };
  EXPECT_TRUE(with({}));
  EXPECT_TRUE(with({0, 1}));
  EXPECT_TRUE(with({0, 1, 40}));
  for (const std::initializer_list<double>& damaged :
       std::initializer_list<std::initializer_list<double>>{{1}, {1, 1}, {-1, 1}, {0, 1e300}, {NAN, 1}})
    EXPECT_FALSE(with(damaged));
}

// A view that is turned shows each place of the edge elsewhere, and means the same.
TEST(LinePiece, PlacesBelongToTheEdge) {
  const Bracket bracket;
  VekListPtrVekEdge edges;
  bracket.GetBody()->GetCells(1, edges);
  ASSERT_GT(edges.Size(), 10);
  const VekMathPlane front(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0.8, 0.6)),
      turned(VekMathPoint(5, 5, 5), VekMathVector(0, 0.8, 0.6), VekMathVector(-1, 0, 0));
  for (VekEdge* edge : edges) {
    VekCrvLimits limits;
    edge->GetLimits(limits);
    for (double share : {0.2, 0.7}) {
      const VekMathPoint point = edge->GetCurve()->EvalPoint(limits.GetParam(share));
      auto locate = [&](const VekMathPlane& plane) {
        double x = 0, y = 0;
        plane.Project(point, x, y);
        return VekLineFrame(*edge, {}, plane).Locate({x, y});
      };
      EXPECT_LT(locate(front).DistanceTo(locate(turned)), 0.01);
    }
  }
}
