// What other applications see of a view without knowing its feature.
#include <gtest/gtest.h>

#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "tests/support/changed_view.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

namespace {

unsigned Count(const VekIUnknownList_var& list) {
  unsigned count = 0;
  if (list) list->Count(&count);
  return count;
}

}  // namespace

TEST(ViewAccess, FindsTheItemsOfWhatTheyComeFrom) {
  const Bracket bracket;
  const PartTwice products(bracket);
  const DrawingFixture drawing;
  const VekIHlrView_var view = GenerationOf(drawing.AddView(100, 100, "View"));
  const VekIDftGenGeomAccess_var access = view;

  VekIUnknownList_var items;
  const IID& edges = VekIDrawItem::ClassId();
  unsigned char has = 1;
  EXPECT_EQ(access->HasGeneratedGeometry(&has), S_OK);
  EXPECT_FALSE(has);
  EXPECT_EQ(access->GetGeneratedItems(edges, items.Receive()), E_FAIL);
  EXPECT_EQ(access->GetGeneratedShapes(edges, items.Receive()), S_FALSE);

  const ShownBody shown = Show(bracket, products.root, products.first);
  const int count = Generate(view, shown).Size();
  Generate(view, Show(bracket, products.root, products.second));
  access->HasGeneratedGeometry(&has);
  EXPECT_TRUE(has);
  ASSERT_EQ(access->GetGeneratedItems(edges, items.Receive()), S_OK);
  EXPECT_EQ(Count(items), 2u * count);
  EXPECT_EQ(access->GetGeneratedItems(VekIDftView::ClassId(), items.Receive()), E_FAIL);

  VekListPtrVekEdge all;
  shown.body->GetCells(1, all);
  ASSERT_EQ(access->GetGeneratedItemsFromGeometry(edges, all[1], nullptr, items.Receive()), S_OK);
  EXPECT_EQ(Count(items), 2u);
  ASSERT_EQ(access->GetGeneratedItemsFromFeature(edges, bracket.body, nullptr, items.Receive()), S_OK);
  EXPECT_EQ(Count(items), 2u * count);
  EXPECT_EQ(access->GetGeneratedItemsFromGeometry(edges, shown.body, nullptr, items.Receive()), E_INVALIDARG);
  EXPECT_EQ(access->GetGeneratedItemsFromGeometry(edges, nullptr, nullptr, items.Receive()), E_INVALIDARG);

  items = nullptr;
  ASSERT_EQ(access->GetGeneratedItemsFromContext(edges, shown.representation, items.Receive()), S_OK);
  EXPECT_EQ(Count(items), static_cast<unsigned>(count));
}

// Cells of different parts may have the same tag.
TEST(ViewAccess, FindsLinesOfOnePartAmongOthers) {
  const Assembly assembly;
  const DrawingFixture drawing;
  VekListPtrVekFace faces;
  assembly.boltPart.GetBody()->GetCells(2, faces);
  ASSERT_GT(faces.Size(), 3);
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
    VekIGenerSpec_var(view)->SetGenerationMode(mode);
    const ChangedView shown(view, assembly.root);
    unsigned found = 0;
    for (VekFace* face : faces) {
      VekIUnknownList_var items;
      if (FAILED(
              VekIDftGenGeomAccess_var(shown.Feature())
                  ->GetGeneratedItemsFromGeometry(VekIDrawItem::ClassId(), face, nullptr, items.Receive())))
        continue;
      found += Count(items);
      for (unsigned i = 0; i < Count(items); ++i) {
        VekIDrawItem_var item;
        items->Item(i, VekIDrawItem::ClassId(), item.ReceiveAny());
        VekIDftLinkableObject_var place;
        ASSERT_EQ(item->GetRepInstance(place.Receive()), S_OK);
        EXPECT_EQ(VekDftRepManagementToolbox::GetDocument(place->GetRepOccurrence()),
                  assembly.boltPart.document);
      }
    }
    EXPECT_GT(found, 10u);
  }
}

TEST(ViewAccess, LeadsToTheView) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const VekIHlrView_var feature = GenerationOf(view);
  VekIDftView_var found;
  EXPECT_EQ(VekIDftElementInView_var(feature)->GetView(found.Receive()), S_OK);
  EXPECT_TRUE(found.IsEqual(view));
  EXPECT_TRUE(VekIDibViewComponent_var(feature)->GetDibView().IsEqual(view));
}
