/*
 * Cuts small meshes with one another and judges the results by volume, area and open edges, so how
 * a face is split into triangles does not matter. The tests build an operand and a tool, run the
 * common part, the difference or both, and compare the sizes with worked figures or with the whole
 * operand. An observer notes which input cell a result cell comes from. The last test uses the
 * splitter instead, where Run cuts a sheet with a body and GetResult then hands out the part
 * inside.
 */
#include "tests/polyhedral/meshes.h"

namespace {

// Hears where the faces of a result come from.
struct Listener : VekPolyBodyBinaryObserver {
  void OnCell(VekPolyCell* result, VekPolyCell* first, VekPolyCell* second) override {
    cells.push_back({result, first, second});
  }
  struct Heard {
    VekPolyCell *result, *first, *second;
  };
  std::vector<Heard> cells;
};

// Takes over the body that Run hands out; an empty result leaves out null, and the Body returned
// is then null too. The status is checked with EXPECT because ASSERT returns without a value,
// which does not compile in a function that has one.
Body Combine(VekPolyBody* operand, VekPolyBody* tool, int operation, Listener* listener = nullptr) {
  VekPolyBody* out = nullptr;
  EXPECT_EQ(VekPolyBodyBoolean().Run(operand, nullptr, tool, nullptr, operation, listener, out), S_OK);
  return Body(out);
}

}  // namespace

// Boxes meet in every way that faces, edges and corners can touch; the results are closed and have the right
// size.
TEST(PolyhedralBoolean, BoxesInEveryPosition) {
  Body operand = MakeBox({0, 0, 0}, {100, 60, 40});
  struct {
    const char* name;
    VekMathPoint low, high;
    double common;
  } cases[] = {
      {"far away", {200, 0, 0}, {300, 60, 40}, 0},
      {"cuts a corner off", {50, 30, 20}, {150, 90, 60}, 50 * 30 * 20},
      {"goes through", {20, 20, -10}, {60, 40, 50}, 40 * 20 * 40},
      {"lies inside", {20, 20, 10}, {60, 40, 30}, 40 * 20 * 20},
      {"lies around", {-10, -10, -10}, {110, 70, 50}, 100 * 60 * 40},
      {"halves it", {50, -10, -10}, {150, 70, 50}, 50 * 60 * 40},
      {"is the same", {0, 0, 0}, {100, 60, 40}, 100 * 60 * 40},
      {"touches a face", {100, 0, 0}, {200, 60, 40}, 0},
      {"touches part of a face", {100, 10, 10}, {200, 30, 30}, 0},
      {"touches an edge", {100, 60, 0}, {200, 120, 40}, 0},
      {"touches a corner", {100, 60, 40}, {200, 120, 80}, 0},
      {"shares one plane", {20, 20, 0}, {60, 40, 30}, 40 * 20 * 30},
      {"shares two planes", {0, 0, 10}, {50, 30, 30}, 50 * 30 * 20},
      {"shares three planes", {0, 0, 0}, {50, 30, 20}, 50 * 30 * 20},
      {"shares opposite planes", {20, 20, 0}, {60, 40, 40}, 40 * 20 * 40},
      {"shares four planes", {20, 0, 0}, {60, 60, 40}, 40 * 60 * 40},
      {"shares five planes", {0, 0, 0}, {60, 60, 40}, 60 * 60 * 40},
      {"stands on a face and looks out", {20, 20, 20}, {60, 40, 80}, 40 * 20 * 20},
      {"shares planes all but exactly", {0.00002, 0, -0.00001}, {60, 60.00003, 40}, 60 * 60 * 40},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Body tool = MakeBox(c.low, c.high);
    Body common = Combine(operand.get(), tool.get(), VekPolyCommon);
    Body rest = Combine(operand.get(), tool.get(), VekPolyDifference);
    // The slack of 1.0 covers the last case, whose planes miss those of the operand by up to
    // 0.00003: the shared box is 59.99998 wide, so its volume is 143999.952 and not 144000.
    EXPECT_NEAR(VolumeOf(common.get()), c.common, 1.0);
    EXPECT_NEAR(VolumeOf(rest.get()), 100 * 60 * 40 - c.common, 1.0);
    // An empty result has to be a null body, not one without faces. Tools that merely touch the
    // operand come under this too, as they share no volume with it.
    EXPECT_EQ(common == nullptr, c.common == 0);
    EXPECT_EQ(rest == nullptr, c.common == 100 * 60 * 40);
    EXPECT_EQ(OpenEdgesOf(common.get()), 0);
    EXPECT_EQ(OpenEdgesOf(rest.get()), 0);
  }
}

// Each face of a result keeps the surface of the one that it comes from, and the listener hears of it once.
TEST(PolyhedralBoolean, FacesRememberWhereTheyComeFrom) {
  Body operand = MakeBox({0, 0, 0}, {100, 60, 40}), tool = MakeBox({50, -10, -10}, {150, 70, 50});
  Listener listener;
  Body half = Combine(operand.get(), tool.get(), VekPolyDifference, &listener);
  // The half keeps five faces of the operand, four of them shortened at x = 50. The one at x = 100
  // is gone, and the tool's face at x = 50 closes the gap.
  ASSERT_EQ(half->GetNbFaces(), 6);
  ASSERT_EQ(listener.cells.size(), 6u);
  int caps = 0;
  for (const auto& [result, first, second] : listener.cells) {
    ASSERT_NE(first == nullptr, second == nullptr);
    VekPolyFace* source = (first ? first : second)->CastToFace();
    EXPECT_EQ(VekPolyGetID(result->CastToFace()->GetSurface()), VekPolyGetID(source->GetSurface()));
    caps += second != nullptr;
  }
  EXPECT_EQ(caps, 1);
  // More than the 12 edges and 8 corners of a box would mean that the cut left points behind where
  // it crossed the diagonals of the faces.
  EXPECT_EQ(half->GetNbEdges(), 12);
  EXPECT_EQ(half->GetNbVertices(), 8);
}

// Placements move both bodies; the result lies where the operand's own coordinates are.
TEST(PolyhedralBoolean, PlacementsMoveTheToolIntoTheOperandsCoordinates) {
  Body operand = MakeBox({0, 0, 0}, {100, 60, 40}), tool = MakeBox({0, 0, 0}, {20, 20, 20});
  VekMathTransformation there(VekMathVector(1000, 0, 0)), toCorner(VekMathVector(1090, 50, 30));
  VekPolyBody* out = nullptr;
  // Once placed, the operand spans 1000 to 1100 in x and the tool 1090 to 1110, so they share 1090
  // to 1100. Taking the operand's shift of 1000 off again gives 90 to 100; y and z are not shifted
  // for the operand.
  ASSERT_EQ(
      VekPolyBodyBoolean().Run(operand.get(), &there, tool.get(), &toCorner, VekPolyCommon, nullptr, out),
      S_OK);
  Body common(out);
  VekMathBox box;
  ASSERT_EQ(VekPolyGetBoundingBox(common.get(), nullptr, box), S_OK);
  EXPECT_EQ(box.GetLow(), VekMathPoint(90, 50, 30));
  EXPECT_EQ(box.GetHigh(), VekMathPoint(100, 60, 40));
}

// Round and hollow tools, and cuts whose outlines have islands.
TEST(PolyhedralBoolean, RoundAndHollowShapes) {
  Body plate = MakeBox({0, 0, 0}, {100, 60, 10}), drill = MakeCylinder({50, 30}, 20, 64, -5, 15);
  // The drill is a prism with 64 sides: its section is 64 triangles of r * r * sin(2 * pi / 64) /
  // 2, about 1254.6 where a true circle has 1256.6.
  double section = 64 * 0.5 * 400 * std::sin(2 * VekPI / 64);
  Body drilled = Combine(plate.get(), drill.get(), VekPolyDifference);
  EXPECT_NEAR(VolumeOf(drilled.get()), (6000 - section) * 10, 1e-3);
  EXPECT_EQ(OpenEdgesOf(drilled.get()), 0);

  // A box that holds the hole in its middle: the cut face is a ring.
  Body slab = MakeBox({-10, -10, 4}, {110, 70, 20}),
       lower = Combine(drilled.get(), slab.get(), VekPolyDifference);
  EXPECT_NEAR(VolumeOf(lower.get()), (6000 - section) * 4, 1e-3);
  EXPECT_EQ(OpenEdgesOf(lower.get()), 0);
  // And one that cuts through its wall.
  Body right = MakeBox({50, -10, -10}, {110, 70, 20}),
       left = Combine(drilled.get(), right.get(), VekPolyDifference);
  // The plane x = 50 runs through the axis of the hole, so half of the volume is left: a factor of
  // 5 in place of the height of 10.
  EXPECT_NEAR(VolumeOf(left.get()), (6000 - section) * 5, 1e-3);
  EXPECT_EQ(OpenEdgesOf(left.get()), 0);

  // A tool with a step: its corner turns inwards.
  Body step = MakePrism({{-10, -10}, {110, -10}, {110, 70}, {40, 70}, {40, 30}, {-10, 30}}, -5, 15);
  Body rest = Combine(plate.get(), step.get(), VekPolyDifference);
  EXPECT_NEAR(VolumeOf(rest.get()), 40 * 30 * 10, 1e-3);
  EXPECT_EQ(OpenEdgesOf(rest.get()), 0);
}

// Tools at odd angles: what both operations keep makes up the whole.
TEST(PolyhedralBoolean, ObliqueToolsDivideWithoutLoss) {
  Body operand = MakeCylinder({0, 0}, 30, 48, 0, 50), tool = MakeBox({-20, -15, -40}, {20, 15, 40});
  double whole = VolumeOf(operand.get());
  for (int i = 0; i < 60; ++i) {
    SCOPED_TRACE(i);
    // The remainders by 7, 5, 4, 3 and 2 come together again only after 420 steps, so none of the
    // 60 runs repeats a combination of point and axis.
    VekMathTransformation turn(0.37 * i, {3.0 * (i % 7), 2.0 * (i % 5), 10.0 * (i % 4)},
                               {1.0 * (i % 3), 1, 0.5 * (i % 2)});
    double sum = 0;
    for (int operation : {VekPolyCommon, VekPolyDifference}) {
      VekPolyBody* out = nullptr;
      ASSERT_EQ(VekPolyBodyBoolean().Run(operand.get(), nullptr, tool.get(), &turn, operation, nullptr, out),
                S_OK);
      Body result(out);
      EXPECT_EQ(OpenEdgesOf(out), 0);
      sum += VolumeOf(out);
    }
    // No expected size of the common part is needed: whatever the angle, the two results have to
    // add up to the operand.
    EXPECT_NEAR(sum, whole, 1e-3 * whole);
  }
}

// A round detail of a view that looks at the plate from a corner. Its facets are no longer quite flat.
TEST(PolyhedralBoolean, ObliqueToolsMayBeRounded) {
  const Body plate = MakeBox({0, 0, 0}, {100, 60, 10}), straight = MakeCylinder({0, 0}, 5, 72, -60, 60);
  const double whole = VolumeOf(plate.get());
  auto round = [](double value) { return static_cast<double>(static_cast<float>(value)); };
  for (int i = 0; i < 30; ++i) {
    SCOPED_TRACE(i);
    const VekMathTransformation turn(0.6435, {3.3 * i, 7.1 * (i % 8), 0}, {1, 0, 0});
    Body tool(VekPolyBody::CreateNative());
    // Points are added in their old order, because the triangles copied below refer to them by
    // index. Rounding to float moves each corner a little by itself, and the four corners of a
    // side then need not share one plane.
    for (const VekMathPoint& point : straight->GetPoints()) {
      const VekMathPoint turned = turn * point;
      tool->AddPoint({round(turned.GetX()), round(turned.GetY()), round(turned.GetZ())});
    }
    for (int face = 0; face < straight->GetNbFaces(); ++face)
      tool->AddFace(straight->GetFace(face)->GetTriangles());
    double sum = 0, area = 0;
    for (int operation : {VekPolyCommon, VekPolyDifference}) {
      const Body result = Combine(plate.get(), tool.get(), operation);
      EXPECT_EQ(OpenEdgesOf(result.get()), 0);
      sum += VolumeOf(result.get());
      if (operation == VekPolyCommon) area = AreaOf(result.get());
    }
    EXPECT_NEAR(sum, whole, 1e-4 * whole);
    // Upper bound for the surface of the common part. The cosine of the angle is 0.8, so there are
    // two slanted ends of pi * 25 / 0.8 and a wall 10 / 0.8 long around the drill; with 10 to
    // spare this makes about 599. The volume alone would hardly show a thin wall outside the
    // plate.
    EXPECT_LT(area, 2 * VekPI * 25 / 0.8 + 2 * VekPI * 5 * 10 / 0.8 + 10) << "it has walls beyond the plate";
  }
}

// The sheet is 100 by 60 and the tool covers 40 by 20 of it, so 800 and 5200 have to come out.
// Closing the pieces would add faces, and with them area.
TEST(PolyhedralBoolean, SkinsAreCutWithoutBeingClosed) {
  Body skin(VekPolyBody::CreateNative());
  for (const VekMathPoint& p :
       {VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0), VekMathPoint(100, 60, 0), VekMathPoint(0, 60, 0)})
    skin->AddPoint(p);
  skin->AddFace({{0, 1, 2}, {0, 2, 3}});
  skin->SetDomainDimension(2);
  Body tool = MakeBox({20, 20, -10}, {60, 40, 10});
  EXPECT_NEAR(AreaOf(Combine(skin.get(), tool.get(), VekPolyCommon).get()), 800, 1e-6);
  EXPECT_NEAR(AreaOf(Combine(skin.get(), tool.get(), VekPolyDifference).get()), 5200, 1e-6);
  // A skin has no inside: it cannot be the tool.
  VekPolyBody* out = nullptr;
  EXPECT_EQ(VekPolyBodyBoolean().Run(tool.get(), nullptr, skin.get(), nullptr, VekPolyCommon, nullptr, out),
            E_FAIL);
}

// The cut face of a section: the part of the plane inside the body, with its holes.
TEST(PolyhedralSplitter, GivesTheCutFace) {
  Body plate = MakeBox({0, 0, 0}, {100, 60, 10}), drill = MakeCylinder({50, 30}, 20, 64, -5, 15);
  Body drilled = Combine(plate.get(), drill.get(), VekPolyDifference);
  struct {
    const char* name;
    VekMathPoint origin;
    VekMathVector u, v;
    double area;
  } cases[] = {{"along the plate",
                {-50, -50, 5},
                {200, 0, 0},
                {0, 200, 0},
                6000 - 32 * 400 * std::sin(2 * VekPI / 64)},
               {"across the hole", {50, -50, -50}, {0, 200, 0}, {0, 0, 200}, 20 * 10},
               {"beside the hole", {10, -50, -50}, {0, 200, 0}, {0, 0, 200}, 60 * 10},
               {"only as far as the skin reaches", {10, -50, -50}, {0, 70, 0}, {0, 0, 200}, 20 * 10},
               {"beside the plate", {-10, -50, -50}, {0, 200, 0}, {0, 0, 200}, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Body skin(VekPolyBody::CreateNative());
    for (const VekMathPoint& p : {c.origin, c.origin + c.u, c.origin + c.u + c.v, c.origin + c.v})
      skin->AddPoint(p);
    // Kept to check what the listener hears: the sheet goes into Run as the first body, yet its
    // face is reported as second.
    VekPolyFace* face = skin->AddFace({{0, 1, 2}, {0, 2, 3}});
    VekPolyBodySplitter splitter;
    ASSERT_EQ(splitter.Run(skin.get(), {}, 0, drilled.get(), {}, 1, 0), S_OK);
    Listener listener;
    Body cut(splitter.GetResult(&listener, 1, 0));
    EXPECT_NEAR(AreaOf(cut.get()), c.area, 1e-3);
    // One call even where the cut falls apart: across the hole the sheet meets the plate in two
    // strips of 10 by 10, which stay one face. It has to be an ASSERT, as cells[0] is read below.
    ASSERT_EQ(listener.cells.size(), c.area > 0 ? 1u : 0u);
    if (c.area > 0) {
      EXPECT_EQ(listener.cells[0].second, face);
    }
  }
}
