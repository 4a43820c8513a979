// Meshes and geometrical sets in a view.
#include <gmock/gmock.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <functional>
#include <gp_Ax3.hxx>
#include <gp_Pln.hxx>
#include <map>
#include <regex>

#include "platform/drafting/elements.h"
#include "platform/geometry/kernel.h"
#include "platform/styles/style_services.h"
#include "raster_items/raster_item.h"
#include "startup/view_errors.h"
#include "tests/support/changed_view.h"
#include "tests/support/dump.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"
#include "view_result/drawn_content.h"
#include "view_spec/style_services.h"

// Points of a raster view, by what stands behind each.
static std::map<VekBaseUnknown*, VekIDrawItem_var> ListRasterPoints(const ChangedView& shown) {
  std::map<VekBaseUnknown*, VekIDrawItem_var> points;
  for (const VekIDftHRVStabilizer_var& result : ListRasterResults(*shown.Feature())) {
    int count = 0;
    result->GetNbPrimitives(&count);
    for (int i = 0; i < count; ++i) {
      const VekDrwItem_var item = MakeRasterItem(result->GetPrimitive(i), i, result);
      VekVertex_var vertex;
      if (IDMPoint2D_var(item) && SUCCEEDED(VekIDrawItem_var(item)->GetPersistentProvVertex(vertex, 1)))
        points[vertex] = item;
    }
  }
  return points;
}

// Along the first axis.
struct PartOfPoints : ExamplePart {
  PartOfPoints(std::initializer_list<double> places) : ExamplePart("Points") {
    for (const double x : places) Add(x);
  }
  void Add(double x) {
    const VekGeoFactory_var geometry = document->GetResultContainer();
    factory->CreateImport(
        set, vek::kernel::CreateBody(geometry, BRepBuilderAPI_MakeVertex(gp_Pnt(x, 0, 0)).Shape()));
    Update();
  }
  const VekISpecObject_var set = factory->CreateGeometricalSet("Set");
};

TEST(ViewSources, PointsOfRasterViewsKeepTheirChanges) {
  PartOfPoints part{0, 10, 20};
  const PartInProduct product(part);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  view->GetGenerSpec()->Set3DPointsExtraction(1);
  const ChangedView shown(view, product.root);
  const auto points = ListRasterPoints(shown);
  ASSERT_EQ(points.size(), 3u);
  const auto colored = points.begin(), deleted = std::next(colored);
  VekVisPropertiesValues values;
  values.SetColor(255, 0, 0);
  VekIVisProperties_var(colored->second)->SetPropertiesAtt(values, VekPropertyColor, VekGeomPoints);
  EXPECT_EQ(VekIDftDelegatedDelete_var(deleted->second)->Delete(), S_OK);

  part.Add(30);
  shown.Update();
  const auto now = ListRasterPoints(shown);
  EXPECT_EQ(now.size(), 3u);
  EXPECT_FALSE(now.contains(deleted->first));
  for (const auto& [vertex, item] : now) {
    VekIVisProperties_var(item)->GetPropertiesAtt(values, VekPropertyColor, VekGeomPoints);
    unsigned red = 0, green = 0, blue = 0;
    values.GetColor(red, green, blue);
    EXPECT_EQ(red == 255, vertex == colored->first);
  }
}

TEST(ViewSources, PointsKeepTheNamesThatTheUserGivesThem) {
  PartOfPoints part{0, 10};
  const PartInProduct product(part);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  view->GetGenerSpec()->Set3DPointsExtraction(1);
  const ChangedView shown(view, product.root);
  const auto findPoint = [&](double x) {
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (std::abs(item->Get2DBox().GetXMin() - x) < 0.01) return VekIAlias_var(item);
    return VekIAlias_var();
  };
  ASSERT_TRUE(findPoint(0) && findPoint(10));
  const std::string generated = findPoint(0)->GetAlias().ToStdString();
  EXPECT_EQ(shown.Elements().Size(), 0) << "the names that updates give are nobody's change";
  for (const char* name : {"Datum", "Datum A", ""}) {
    SCOPED_TRACE(name);
    findPoint(10)->SetAlias(name);
    EXPECT_EQ(shown.Elements().Size(), 1);
    part.Add(20);
    for (int i = 0; i < 2; ++i) shown.Update();
    EXPECT_EQ(findPoint(10)->GetAlias().ToStdString(), *name ? name : generated);
    EXPECT_EQ(findPoint(0)->GetAlias().ToStdString(), generated);
  }
}

// The surface always shows, the wire and the point when the view asks for them.
TEST(ViewSources, OfAGeometricalSet) {
  ExamplePart part("Skins");
  const VekGeoFactory_var geometry = part.document->GetResultContainer();
  const VekISpecObject_var set = part.factory->CreateGeometricalSet("Set");
  const TopoDS_Shape elements[] = {BRepBuilderAPI_MakeFace(gp_Pln(), 0, 40, 0, 30).Shape(),
                                   BRepBuilderAPI_MakeEdge(gp_Pnt(50, 0, 0), gp_Pnt(60, 0, 0)).Shape(),
                                   BRepBuilderAPI_MakeVertex(gp_Pnt(70, 0, 0)).Shape()};
  for (const TopoDS_Shape& element : elements)
    part.factory->CreateImport(set, vek::kernel::CreateBody(geometry, element));
  part.Update();
  const PartInProduct product(part);
  const struct {
    const char* name;
    int wires, points, expected;
  } cases[] = {{"surface", 0, 0, 4}, {"with wires", 1, 0, 5}, {"with points", 0, 1, 5}, {"all", 1, 1, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    view->GetGenerSpec()->SetWireframeMode(c.wires);
    view->GetGenerSpec()->Set3DPointsExtraction(c.points);
    const ChangedView shown(view, product.root);
    EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), c.expected) << Dump(view);
  }
}

// Both lie in the same place, seen from above.
TEST(ViewSources, CutSurfacesHaveTheBordersOfSolids) {
  ExamplePart surface("Surface"), solid("Solid");
  const VekGeoFactory_var geometry = surface.document->GetResultContainer();
  surface.factory->CreateImport(
      surface.factory->CreateGeometricalSet("Set"),
      vek::kernel::CreateBody(geometry, BRepBuilderAPI_MakeFace(gp_Pln(), 0, 40, 0, 30).Shape()));
  surface.Update();
  solid.factory->CreatePad(ExampleSketch(solid, 0).AddPolygon({{0, 0}, {40, 0}, {40, 30}, {0, 30}}), 5);
  solid.Update();
  using Change = VekIDftGenViewModification;
  const VekListVal<VekMathPoint2D> corner{{10, 5}, {50, 5}, {50, 25}, {10, 25}};
  const VekMathPlane below(VekMathPoint(0, 0, -1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const std::pair<const char*, std::function<HRESULT(Change&)>> cuts[] = {
      {"circle", [](Change& change) { return change.ClipByCircle(0, {20, 15}, 8, true); }},
      {"polygon", [&](Change& change) { return change.ClipByPolygon(0, corner, true); }},
      {"breakout", [&](Change& change) { return change.AddBreakoutFromPolygon(corner, below, true); }}};
  for (const auto& [name, cut] : cuts) {
    SCOPED_TRACE(name);
    std::string looks[2];
    for (int i : {0, 1}) {
      const PartInProduct product(i ? solid : surface);
      const DrawingFixture drawing;
      const VekIView_var view = drawing.AddView(100, 100, "View");
      const ChangedView shown(view, product.root);
      EXPECT_EQ(cut(*VekIDftGenViewModification_var(shown.Feature())), S_OK);
      looks[i] = std::regex_replace(Dump(view), std::regex(" of [^;]*"), "");
    }
    EXPECT_EQ(looks[0], looks[1]);
  }
}

// Where it is cut, a sloping surface ends in a line of its own look; a cut without what lies behind shows
// that line alone.
TEST(ViewSources, SectionsShowWhereTheyCutASurface) {
  ExamplePart part("Slope");
  const VekGeoFactory_var geometry = part.document->GetResultContainer();
  const gp_Pln slope(gp_Ax3(gp_Pnt(0, 15, 30), gp_Dir(0, 1, 1), gp_Dir(1, 0, 0)));
  part.factory->CreateImport(
      part.factory->CreateGeometricalSet("Set"),
      vek::kernel::CreateBody(geometry, BRepBuilderAPI_MakeFace(slope, 0, 40, -20, 20).Shape()));
  part.Update();
  const PartInProduct product(part);
  for (int type : {VekSectionAndBehind, VekSectionFacesOnly}) {
    SCOPED_TRACE(type);
    const DrawingFixture drawing;
    const VekIView_var top = drawing.AddView(100, 100, "Top");
    ChangedView(top).Show(product.root);
    VekIDftView_var section;
    VekIDftGenViewFactory_var(drawing.sheet)
        ->CreateSectionView(100, 250, type, {{-10, 15}, {50, 15}}, {0, 1, 0}, VekIDftView_var(top),
                            section.Receive(), "", true, nullptr, false);
    ASSERT_TRUE(section);
    const ChangedView shown{VekIView_var(section)};
    VekDftGVSModelerServices::ApplyGVSToView("DefaultGenerativeStyle", VekIDftGenView_var(shown.Feature()));
    VekIDftGenGVSOverloadAccess_var style;
    VekIDftGenGVSSpecsAccess_var(shown.Feature())->GetGVSOverloadAccess(style, true);
    style->SetIntegerOverload("ViewDressup.Operators.Section.SkinSection.Thickness", 5);
    shown.Update();
    EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), type == VekSectionFacesOnly ? 1 : 4);
    EXPECT_THAT(Dump(section), testing::ContainsRegex("line 0,30 40,30 [^\\n]*width 5"));
  }
}

// The rims of its front and of its rear lie on each other.
TEST(ViewSources, ARoundDetailOfAMeshHasOneBorder) {
  const Bracket bracket;
  const MeshDocument scan(bracket.GetBody());
  const DrawingFixture drawing;
  for (const VekMathVector& up : {VekMathVector(0, 1, 0), VekMathVector(0, 0.8, 0.6)}) {
    const VekIView_var view = drawing.AddView(100, 100, "View", {VekMathPoint(), VekMathVector(1, 0, 0), up});
    view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
    const ChangedView shown(view, scan.product);
    EXPECT_EQ(VekIDftGenViewModification_var(shown.Feature())->ClipByCircle(0, {20, 30}, 15, true), S_OK);
    std::vector<VekPCircle_var> borders;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (const VekPCircle_var circle = item->GetGeom(); circle && circle->GetRadius() == 15)
        borders.push_back(circle);
    ASSERT_EQ(borders.size(), 1u) << Dump(view);
    EXPECT_NEAR(borders[0]->GetEndAngle() - borders[0]->GetStartAngle(), 2 * VekPI, 1e-6);
    EXPECT_THAT(Dump(view), testing::Not(testing::ContainsRegex("(line|curve) .*type 4")));
  }
}

TEST(ViewSources, GiveTheirLinesTheColorOfAMesh) {
  const Bracket bracket;
  MeshDocument::look.SetColor(255, 0, 0);
  const MeshDocument scan(bracket.GetBody());
  for (bool inherits : {false, true}) {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
    view->GetGenerSpec()->Set3DColorInheritance(inherits);
    const ChangedView shown(view, scan.product);
    const int lines = shown.Feature()->GetDrawItemList().Size();
    EXPECT_GT(lines, 0);
    EXPECT_EQ(shown.Red().Size(), inherits ? lines : 0);
  }
  MeshDocument::look = {};
}

TEST(ViewSources, ThatAreDamagedAreNamed) {
  const Bracket bracket;
  MeshDocument::inOneFace = MeshDocument::isDamaged = true;
  const MeshDocument scan(bracket.GetBody());
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
  const ChangedView shown(view, scan.product);
  MeshDocument::inOneFace = MeshDocument::isDamaged = false;
  EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 0);
  VekListPtr<VekDrwViewError> errors;
  int lost = 0;
  shown.Feature()->GetPossibleGenerationErrors(errors, lost);
  std::string texts;
  for (VekDrwViewError* error : errors) {
    VekDrwViewError_var owned;
    *owned.Receive() = error;
    texts += (error->GetNLSMessage() + " " + error->GetMoreInfo()).ToStdString() + "\n";
  }
  EXPECT_THAT(texts, testing::HasSubstr("its file. Scan")) << "the mesh that cannot be read";
}
