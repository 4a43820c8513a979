// What generated lines tell about the 3D geometry they come from, and how it is found again.
#include <gtest/gtest.h>

#include "platform/drafting/link_services.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

namespace {

struct ItemServices : testing::Test, DrawingFixture {
  using Objects = VekIDrawItem::Objects;
  static Objects One(VekBaseUnknown* cell) { return {VekBaseUnknown_var(cell)}; }

  VekIView_var NewView() const { return AddView(100, 100, "View", ChangedView::Plane()); }
  static VekIDftLinkableObject_var PlaceOf(const ChangedView& view) {
    VekIDftLinkableObject_var place;
    view.Feature()->GetDrawItemList()[1]->GetRepInstance(place.Receive());
    return place;
  }
  static VekIDftLinkableObject_var LinkTo(const VekISpecObject_var& feature, VekIDftLinkableObject* place) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(feature), place, link.Receive());
    return link;
  }
};

}  // namespace

TEST_F(ItemServices, FindTheBodyThatAViewShows) {
  ExamplePart part("Two");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 10);
  const VekISpecObject_var second = part.factory->CreateBody("Second");
  const VekISketch_var sketch = part.factory->CreateSketch(second, VekMathPlane());
  const double corners[][2] = {{60, 0}, {90, 0}, {90, 30}, {60, 30}};
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[(i + 1) % 4]);
  part.factory->CreatePad(sketch, 10);
  part.Update();
  const PartInProduct product(part);
  const VekIDftLinkableObject_var place = PlaceOf(ChangedView(NewView(), product.root));

  const VekIView_var view = NewView();
  const ChangedView shown(view);
  for (const VekISpecObject_var& body : {VekISpecObject_var(part.body), second}) {
    LinksOf(view)->AddPositiveLink(LinkTo(body, place));
    shown.Update();
    int ofBody = 0;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      ofBody += item->GetToolForDimension() == body;
    EXPECT_EQ(ofBody, 5);
  }
  EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 10);
}

TEST_F(ItemServices, FindLinesByTheCellsBehindThem) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const ChangedView shown(NewView(), product.root);
  const VekIDftLinkableObject_var place = PlaceOf(shown);
  const VekIDrawItem_var item = VekIDrwHLREltFactory_var(shown.Feature())->CreateGenItemInView();
  item->SetRepInstance(place);
  const auto isFoundBy = [&](VekCell* cell) {
    VekListPtrVekGeometry cells;
    cells.Append(cell);
    for (const VekIDrawItem_var& found : shown.Feature()->SearchListDrawItem(&cells, place))
      if (found == item) return true;
    return false;
  };
  const auto isClosed = [&] {
    bool closed = false;
    EXPECT_EQ(item->IsProvenanceClosed(&closed), S_OK);
    return closed;
  };

  const VekBody_var body = bracket.GetBody();
  VekListPtrVekCell faces, edges;
  body->GetCells(2, faces);
  body->GetCells(1, edges);
  EXPECT_EQ(item->SetProvenance(nullptr, One(faces[1]), One(edges[1]), nullptr), E_INVALIDARG);
  EXPECT_EQ(item->SetProvenance(body, One(faces[1]), One(edges[1]), nullptr), S_OK);
  EXPECT_EQ(item->SetProvenance(body, One(faces[1]), One(edges[1]), nullptr), E_FAIL);
  EXPECT_TRUE(isClosed());
  EXPECT_FALSE(isFoundBy(faces[2]));
  EXPECT_EQ(item->AddPersistentProvFaces(One(faces[2])), S_OK);
  EXPECT_FALSE(isClosed());
  for (VekCell* cell : {faces[1], faces[2], edges[1]}) EXPECT_TRUE(isFoundBy(cell));
  item->ClearProvenance();
  for (VekCell* cell : {faces[1], faces[2], edges[1]}) EXPECT_FALSE(isFoundBy(cell));
}

TEST_F(ItemServices, FollowTheInstancesOfAPattern) {
  ExamplePart part("Row");
  const VekISpecObject_var pad =
      part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 10);
  const VekISpecObject_var pattern = part.factory->CreatePattern(pad, {VekMathVector(50, 0, 0), 3});
  part.Update();
  const PartInProduct product(part);
  const ChangedView shown(NewView(), product.root);
  const VekIDrawItem_var item = shown.Feature()->GetDrawItemList()[1];
  const VekIDftLinkableObject_var place = PlaceOf(shown), padLink = LinkTo(pad, place),
                                  patternLink = LinkTo(pattern, place);
  VekISpecObject_var feature, repeated;
  VekString instance;
  VekMathTransformation placement;
  const auto offset = [&] {
    EXPECT_EQ(item->Get3DSpec(feature.Receive(), repeated.Receive(), &instance, &placement), S_OK);
    EXPECT_EQ(feature, pad);
    EXPECT_EQ(repeated, pattern);
    return placement.GetVector().GetX();
  };
  item->Set3DSpec(padLink, patternLink, "9.1", nullptr);
  EXPECT_TRUE(FAILED(item->Get3DSpec(feature.Receive(), repeated.Receive(), &instance, &placement)));
  ASSERT_EQ(item->Set3DSpec(padLink, patternLink, "2.1", nullptr), S_OK);
  EXPECT_DOUBLE_EQ(offset(), 50);
  ASSERT_EQ(item->Set3DSpec(padLink, patternLink, "3.1", nullptr), S_OK);
  EXPECT_DOUBLE_EQ(offset(), 100);
  VekFields(pattern).SetDoubles("Step1", {60, 0, 0});
  part.Update();
  VekIEarlySpec_var(item)->GetObject(4)->Update();
  EXPECT_DOUBLE_EQ(offset(), 120);
}
