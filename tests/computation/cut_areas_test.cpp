// What is hatched of a cut face behind bodies that were left whole.
#include <gtest/gtest.h>

#include <sstream>

#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"

// Cuts products with a section plane at y = 30 and compares the hatched areas, read back as text
// from the dump of the view. FindAreas does the whole trip for the root it is given; the tests
// differ in how they build that root, from bodies, from meshes of them or from triangles added by
// hand. In the text, x runs across and z upwards. The settings of MeshDocument are static and have
// to be set before a mesh is made.
VEK_MODULE()

namespace {

// Of a section at y = 30, by their place: "area 900 in 0,0 30,30".
std::vector<std::string> FindAreas(const VekIPrdObject_var& root) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View"), mother = drawing.AddView(0, 0, "Mother");
  VekISketch_var line = NewProfile(drawing.document);
  // Reaches from x = -20 to 20000, and so past both ends of the longest part, of 12000, and of the
  // bars that begin at -10.
  const double start[] = {-20, 30}, end[] = {2e4, 30};
  VekI2DWFFactory_var(line)->CreateLine(start, end);
  VekIGenerSpec_var(view)->CreateSection(line, 0, 0, {0, 1, 0}, mother, 0, nullptr, nullptr);
  VekIGenerSpec_var(view)->SetPolyhedralDataIntegrationInExact(true);
  ChangedView(view).Show(root);
  std::istringstream dump(Dump(view));
  std::vector<std::string> areas;
  // The cut at the first semicolon drops the pattern; a line without one would be kept whole.
  for (std::string text; std::getline(dump, text);)
    if (text.starts_with("area")) areas.push_back(text.substr(0, text.find(';')));
  return areas;
}

// Its triangles look inwards when it is turned.
void AddBlock(VekFaceMesh& mesh, const VekMathPoint& low, const VekMathPoint& high, bool isTurned) {
  // Counts coordinates, not points: for a second block it is 24, so its corner 2 is stored as 24 +
  // 3 * 2 = 30, the place of its x.
  const int first = static_cast<int>(mesh.vertices.size());
  VekMathBox box;
  box.AddPoint(low);
  box.AddPoint(high);
  for (int i = 0; i < 8; ++i) {
    const VekMathPoint corner = box.GetCorner(i);
    for (const double value : {corner.GetX(), corner.GetY(), corner.GetZ()}) mesh.vertices.push_back(value);
  }
  // Two triangles for each side. Each edge is shared by two of them and run once in either
  // direction, so that all twelve look the same way, out or in.
  constexpr int kTriangles[][3] = {{0, 2, 1}, {1, 2, 3}, {4, 5, 6}, {5, 7, 6}, {0, 1, 4}, {1, 5, 4},
                                   {2, 6, 3}, {3, 6, 7}, {0, 4, 2}, {2, 4, 6}, {1, 3, 5}, {3, 7, 5}};
  for (const auto& [a, b, c] : kTriangles)
    for (const int corner : {a, isTurned ? c : b, isTurned ? b : c})
      mesh.triangles.push_back(first + 3 * corner);
}

// A block of 100 × 60 × 40, cut along its middle, and bars that stand out from the cut.
struct BarredBlock {
  struct Bar {
    double left, right, low, high;
  };
  explicit BarredBlock(const std::vector<Bar>& bars) {
    block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 100, 60), 40);
    block.Update();
    // An edge runs along their middle, as it often does on screws: right before the middle of an area.
    for (const Bar& bar : bars)
      whole.factory->CreatePad(ExampleSketch(whole, bar.low)
                                   .AddPolygon({{bar.left, 25},
                                                {(bar.left + bar.right) / 2, 25},
                                                {bar.right, 25},
                                                {bar.right, 35},
                                                {bar.left, 35}}),
                               bar.high - bar.low);
    whole.Update();
    const VekIPrdObject_var reference = VekProductServices::CreateProduct(product.document, "Bars");
    VekProductServices::AddRepresentation(reference, whole.document);
    VekProductServices::AddInstance(product.root, reference, VekMathTransformation());
    // Set on the reference of the bars alone, so the block behind them is still cut.
    VekProductServices::SetAttribute(reference, "E_DrwUncutInSections", true);
  }
  ExamplePart block{"Block"}, whole{"Bars"};
  PartInProduct product{block};
};

}  // namespace

TEST(CutAreas, LieBetweenWhatStandsBefore) {
  // The whole cut is 100 × 40 = 4000. The pin takes 20 × 20 = 400 out of it; the post reaches past
  // both borders and leaves 40 × 40 on either side; the frame leaves 80 × 30 = 2400, which the bar
  // of the cross parts into two fields of 35 × 30.
  const struct {
    const char* name;
    std::vector<BarredBlock::Bar> bars;
    std::vector<std::string> areas;
  } cases[] = {
      {"a pin in the middle", {{40, 60, 10, 30}}, {"area 3600 in 0,0 100,40 with 1 hole"}},
      {"a post that parts it", {{40, 60, -5, 45}}, {"area 1600 in 0,0 40,40", "area 1600 in 60,0 100,40"}},
      {"a frame that covers its border",
       {{-10, 110, -10, 5}, {-10, 110, 35, 50}, {-10, 10, -10, 50}, {90, 110, -10, 50}},
       {"area 2400 in 10,5 90,35"}},
      {"a cross in a frame, each field by itself",
       {{-10, 110, -10, 5}, {-10, 110, 35, 50}, {-10, 10, -10, 50}, {90, 110, -10, 50}, {45, 55, -10, 50}},
       {"area 1050 in 10,5 45,35", "area 1050 in 55,5 90,35"}},
      {"a wall", {{-10, 110, -10, 50}}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(FindAreas(BarredBlock(c.bars).product.root), c.areas);
  }
}

// A step, and the side of a pocket, lie exactly in the cut.
TEST(CutAreas, HaveMaterialOnBothSidesOfTheCut) {
  ExamplePart part("Steps");
  part.factory->CreatePad(
      ExampleSketch(part, 0)
          .AddPolygon({{0, 0}, {30, 0}, {30, 30}, {60, 30}, {60, 0}, {100, 0}, {100, 60}, {0, 60}})
          .AddRectangle(70, 10, 90, 30),
      40);
  part.Update();
  // Before the plane, material is missing from x = 30 to 60 and from 70 to 90; there the cut only
  // touches a wall, and nothing is hatched. What remains is 30, 10 and 10 wide and 40 high.
  const std::vector<std::string> areas = {"area 1200 in 0,0 30,40", "area 400 in 60,0 70,40",
                                          "area 400 in 90,0 100,40"};
  EXPECT_EQ(FindAreas(PartInProduct(part).root), areas);
  EXPECT_EQ(FindAreas(MeshDocument(part.GetBody()).product), areas);
}

TEST(CutAreas, OfLongPartsReachIntoThinWalls) {
  ExamplePart part("Profile");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 12000, 60), 2);
  part.factory->CreatePad(ExampleSketch(part, 2).AddRectangle(0, 0, 100, 60), 36);
  part.Update();
  // 12000 × 2 for the plate and 100 × 36 for the wall make 27600.
  EXPECT_EQ(FindAreas(PartInProduct(part).root), std::vector<std::string>{"area 27600 in 0,0 12000,38"});
}

TEST(CutAreas, OfMeshesAreThoseOfTheirBody) {
  ExamplePart part("Channel");
  part.factory->CreatePad(
      ExampleSketch(part, 0).AddRectangle(0, 0, 100, 60).AddPolygon({{40, 20}, {60, 20}, {60, 40}, {40, 40}}),
      40);
  part.Update();
  const std::vector<std::string> areas = {"area 1600 in 0,0 40,40", "area 1600 in 60,0 100,40"};
  EXPECT_EQ(FindAreas(PartInProduct(part).root), areas);
  EXPECT_EQ(FindAreas(MeshDocument(part.GetBody()).product), areas);
  // Set back below, as it is static; an EXPECT that fails does not leave the test before that.
  MeshDocument::isInsideOut = true;
  EXPECT_EQ(FindAreas(MeshDocument(part.GetBody()).product), areas) << "as some files bring them";
  MeshDocument::isInsideOut = false;
}

TEST(CutAreas, OfMeshesWithOneSolidInsideOutAreWhole) {
  for (const bool isTurned : {false, true}) {
    SCOPED_TRACE(isTurned);
    // Without this, the second round would add its blocks to those of the first.
    MeshDocument::triangles = {};
    AddBlock(MeshDocument::triangles, {0, 0, 0}, {40, 60, 40}, isTurned);
    AddBlock(MeshDocument::triangles, {10, 10, 10}, {30, 50, 30}, !isTurned);  // hollow
    // In either round one of the two solids is inside out: first this one, then the hollow block,
    // whose cavity turns along with it. The areas stay 40 × 40 - 20 × 20 = 1200 and 40 × 40 =
    // 1600.
    AddBlock(MeshDocument::triangles, {60, 0, 0}, {100, 60, 40}, !isTurned);
    EXPECT_EQ(FindAreas(MeshDocument(nullptr).product),
              (std::vector<std::string>{"area 1200 in 0,0 40,40 with 1 hole", "area 1600 in 60,0 100,40"}));
  }
}
