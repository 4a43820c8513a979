// Lone points of the 3D model in a view.
#include <gmock/gmock.h>

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <fstream>

#include "platform/geometry/kernel.h"
#include "platform/styles/style_services.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"
#include "view_result/points_generator.h"

// Their names, and where they lie.
static std::vector<std::pair<std::string, double>> ListPoints(const ChangedView& shown) {
  std::vector<std::pair<std::string, double>> points;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    if (item->Get2DType() != Drw2DPoint) continue;
    const VekMathBox2D box = item->Get2DBox();
    points.emplace_back(VekIAlias_var(item)->GetAlias().ToStdString(), box.GetXMin());
    EXPECT_EQ(box.GetYMin(), 7);
  }
  return points;
}

// Two points in one set, as a measuring machine writes them.
TEST(LonePoints, AreNamedAfterTheFeaturesThatMadeThem) {
  ExamplePart part("Datums");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 10);
  const VekGeoFactory_var geometry = part.document->GetResultContainer();
  const VekISpecObject_var set = part.factory->CreateGeometricalSet("Marks");
  std::vector<std::shared_ptr<VekDrwSolStruct>> solids;
  for (const auto& [name, x] : {std::pair("Datum A", 10), std::pair("Datum B", 20)}) {
    const TopoDS_Shape point = BRepBuilderAPI_MakeVertex(gp_Pnt(x, 5, 10)).Shape();
    VekISpecObject_var import = part.factory->CreateImport(set, vek::kernel::CreateBody(geometry, point));
    VekIAlias_var(import)->SetAlias(name);
    VekListValVekBody_var built;
    VekIShapeFeatureBody_var(import)->GetBodies(built);
    solids.push_back(std::make_shared<VekDrwSolStruct>());
    solids.back()->Body = solids.back()->RetrievedBody = built[1];
    solids.back()->LinkableFeature = set;
  }
  part.Update();

  const std::string path = testing::TempDir() + "NamedPoints.xml";
  std::ofstream(path) << R"(<standard category="generativeparameters" name="NamedPoints">
    <group name="Drafting"><group name="ViewDressup"><group name="3DInheritance"><group name="3DPoints">
    <text name="Name">Yes</text></group></group></group></group></standard>)";
  ASSERT_EQ(VekStandardFiles::Add(VekUnicodeString(path)), "");
  const PartInProduct product(part);
  const DrawingFixture drawing;
  for (const VekUnicodeString style : {"DefaultGenerativeStyle", "NamedPoints"}) {
    SCOPED_TRACE(style.ToStdString());
    const VekIView_var view = drawing.AddView(100, 100, "View");
    EXPECT_EQ(GenerationOf(view)->SetGPSName(&style), S_OK);
    const ChangedView shown(view, product.root);
    VekIDftLinkableObject_var place;
    shown.Feature()->GetDrawItemList()[1]->GetRepInstance(place.Receive());
    const ViewRequest request = ReadViewRequest(view);
    VekDrw3DPointsGenerator points(view, request);
    for (const auto& solid : solids)
      points.AddBody(solid, VekMathTransformation(VekMathVector(0, 2, 0)), place);
    EXPECT_EQ(points.CreatePointsFromVertices(), S_OK);

    const bool named = style == "NamedPoints";
    const std::pair first(named ? "Generated point Datum A" : "", 10.0),
        second(named ? "Generated point Datum B" : "", 20.0);
    EXPECT_THAT(ListPoints(shown), testing::UnorderedElementsAre(first, second));

    const VekIView_var detail = drawing.AddView(200, 100, "Detail");
    EXPECT_EQ(GenerationOf(detail)->SetGPSName(&style), S_OK);
    VekIGenerSpec_var(detail)->CreateClipping(NewRectangle(drawing.document, 15, 0, 25, 20), view, 1);
    EXPECT_THAT(ListPoints(ChangedView(detail, product.root)), testing::ElementsAre(second))
        << "cut out of the drawn view";
  }
}
