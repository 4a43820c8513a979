// Generated points, and what they take from 3D.
#include <gtest/gtest.h>

#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "tests/support/changed_view.h"

namespace {

struct PointView : DrawingFixture {
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var representation = VekProductServices::AddRepresentation(product, bracket.document);
  VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
  ChangedView shown{view, product};

  VekIDrawItem_var MakePoint() const {
    VekIDftLinkableObject_var place;
    shown.Feature()->GetDrawItemList()[1]->GetRepInstance(place.Receive());
    VekMathPoint2D position(0, 0);
    VekIDrawItem_var point = VekIDrwHLREltFactory_var(shown.Feature())->CreateGenPointInView(&position);
    point->SetRepInstance(place);
    return point;
  }
  VekIDrawItem_var MakePoint(VekVertex* vertex) const {
    const VekIDrawItem_var point = MakePoint();
    point->SetPersistentProvBody(bracket.GetBody());
    point->SetPersistentProvVertex(vertex);
    return point;
  }
};

}  // namespace

TEST(GeneratedPoints, LookLikeTheFeatureThatMadeThem) {
  PointView v;
  v.view->GetGenerSpec()->Set3DColorInheritance(1);
  VekISpecObject_var(v.shown.Feature())->SetUpToDate(false);
  v.shown.Update();
  VekListPtrVekCell vertices;
  v.bracket.GetBody()->GetCells(0, vertices);
  VekVertex_var vertex = vertices[1];
  VekIDrawItem_var point = v.MakePoint(vertex);
  VekVisPropertiesValues color, found;
  color.SetColor(200, 10, 20);
  VekIVisProperties_var look = VekBRepDecodeCellInBody(vertex, v.bracket.GetBody())->GetFeature();
  ASSERT_EQ(look->SetPropertiesAtt(color, VekPropertyColor, VekGeomPoints), S_OK);
  ASSERT_EQ(point->GetPropertyFrom3D(VekPropertyColor, found), S_OK);
  unsigned red = 0, green = 0, blue = 0;
  found.GetColor(red, green, blue);
  EXPECT_EQ(red, 200u);
  EXPECT_EQ(green, 10u);
  EXPECT_EQ(blue, 20u);
}

TEST(GeneratedPoints, LoseTheirNameWithTheUndo) {
  PointView v;
  const VekIAlias_var named = v.MakePoint();
  const VekUnicodeString before = named->GetAlias();
  VekUndoManager::Begin("Name");
  named->SetAlias("P1");
  VekUndoManager::Commit();
  EXPECT_EQ(named->GetAlias(), "P1");
  VekUndoManager::Undo();
  EXPECT_EQ(named->GetAlias(), before);
  VekUndoManager::Redo();
  EXPECT_EQ(named->GetAlias(), "P1");
}

TEST(GeneratedPoints, BelongToNoSection) {
  PointView v;
  VekListPtrVekCell vertices;
  v.bracket.GetBody()->GetCells(0, vertices);
  const VekIDrawItem_var point = v.MakePoint(VekVertex_var(vertices[1]));
  VekIDftLinkableObject_var place;
  point->GetRepInstance(place.Receive());
  ASSERT_EQ(point->Set3DFeature(place), S_OK);
  VekISpecObject_var section;
  int cut = 1;
  EXPECT_EQ(point->GetSectionDataCut(section.Receive(), cut), E_FAIL);
  EXPECT_FALSE(section) << "a dimension would take the link to the feature for it";
  EXPECT_EQ(cut, 0);
}

TEST(GeneratedPoints, ComeFromOneVertexOrOneEdge) {
  PointView v;
  const VekBody_var body = v.bracket.GetBody();
  VekListPtrVekCell vertices, edges;
  body->GetCells(0, vertices);
  body->GetCells(1, edges);
  const VekVertex_var vertex = vertices[3];
  const VekIDrawItem::Objects none, edge{VekBaseUnknown_var(edges[1])},
      two{VekBaseUnknown_var(edges[1]), VekBaseUnknown_var(edges[2])};
  const VekIDrawItem_var point = v.MakePoint();
  EXPECT_EQ(point->SetProvenance(body, none, edge, vertex), E_INVALIDARG);
  EXPECT_EQ(point->SetProvenance(body, edge, none, nullptr), E_INVALIDARG) << "edges in place of faces";
  EXPECT_EQ(point->SetProvenance(body, none, two, nullptr), E_INVALIDARG);
  EXPECT_EQ(point->SetProvenance(body, none, none, vertex), S_OK);
  EXPECT_EQ(point->SetProvenance(body, none, none, vertex), E_FAIL) << "it has one already";

  VekMathPoint inSpace, inView;
  vertex->GetMathPoint(inSpace);
  EXPECT_EQ(point->Get3DMathPointInView(&inView), S_OK);
  EXPECT_NEAR(inView.GetZ(), (inSpace - VekMathPoint()) * ChangedView::Plane().GetNormal(), 1e-9);
}

TEST(GeneratedPoints, BecomePlainPoints) {
  PointView v;
  VekListPtrVekCell vertices;
  v.bracket.GetBody()->GetCells(0, vertices);
  const VekIDrawItem_var point = v.MakePoint(VekVertex_var(vertices[1]));
  VekVisPropertiesValues blue;
  blue.SetColor(0, 0, 255);
  VekIVisProperties_var(point)->SetPropertiesAtt(blue, VekPropertyColor, VekGeomPoints);
  const int before = v.shown.Feature()->GetDrawItemList().Size();
  VekBaseUnknown_var plain;
  ASSERT_EQ(VekIDrwGeometry_var(point)->GetIsolatedGeometry(plain.Receive()), S_OK);
  EXPECT_EQ(v.shown.Feature()->GetDrawItemList().Size(), before - 1);
  ASSERT_TRUE(VekI2DPoint_var(plain));
  EXPECT_EQ(VekI2DGeoVisu_var(plain)->GetRep()->GetGraphicAttributeSet().color >> 8, 0x0000FFu);
}
