// Generated points, and what they take from 3D.
#include <gtest/gtest.h>

#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"

namespace {

struct PointView : DrawingFixture {
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var representation = VekProductServices::AddRepresentation(product, bracket.document);
  VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
  ChangedView shown{view, product};

  VekIDrawItem_var MakePoint(VekVertex* vertex) const {
    VekIDftLinkableObject_var place;
    shown.Feature()->GetDrawItemList()[1]->GetRepInstance(place.Receive());
    VekMathPoint2D position(0, 0);
    VekIDrawItem_var point = VekIDrwHLREltFactory_var(shown.Feature())->CreateGenPointInView(&position);
    point->SetRepInstance(place);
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
