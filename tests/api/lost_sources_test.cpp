// Views that have lost something of what they show: they keep their picture, and say that it is not of today.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/annotation/annotation_views.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/runtime/any.h"
#include "tests/support/changed_view.h"
#include "tests/support/dump.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

using testing::HasSubstr;
using testing::Not;

namespace {

int CountLines(const ChangedView& shown) {
  return shown.Feature()->GetDrawItemList().Size();
}

TEST(LostSources, OneOfSeveralObjects) {
  const Assembly a;
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
  const ChangedView shown(view, FindOccurrence(a.root, {a.bracket}));
  const int bracket = CountLines(shown);
  shown.Show(FindOccurrence(a.root, {a.firstBolt}));
  const int both = CountLines(shown);
  ASSERT_GT(both, bracket);
  VekProductServices::Remove(a.firstBolt);
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
  EXPECT_EQ(shown.Update(), 1);
  EXPECT_EQ(VekIDftGenViewUpdate_var(shown.Feature())->RunUpdate(1), 1);
  EXPECT_EQ(CountLines(shown), both);
  EXPECT_EQ(VekIDftGenViewModification_var(shown.Feature())
                ->AddBreakoutFromPolygon({{0, 0}, {20, 0}, {20, 20}}, VekMathPlane(), true),
            1);
  EXPECT_EQ(CountLines(shown), both);
}

TEST(LostSources, ASecondProductIsNamed) {
  const Assembly a, b;
  VekIAlias_var(b.root)->SetAlias("Other");
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
  const ChangedView shown(view, a.root);
  EXPECT_THAT(Dump(view), Not(HasSubstr("warning")));
  shown.Show(b.root);
  EXPECT_THAT(Dump(view), HasSubstr("warning: A view shows what stands in one product"));
}

TEST(LostSources, LeavingAPartUncutIsAChange) {
  const Assembly a;
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), a.root);
  VekIPrdObject_var bolt;
  a.firstBolt->GetReference(VekIPrdObject::ClassId(), bolt.ReceiveAny());
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  VekProductServices::SetAttribute(bolt, "V_description", CORBAAny(VekUnicodeString("M6")));
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  VekProductServices::SetAttribute(bolt, "E_DrwUncutInSections", CORBAAny(true));
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
  shown.Update();
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  VekProductServices::SetAttribute(bolt, "V_SupplierName", CORBAAny(VekUnicodeString("DRW_Uncut")));
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
}

// Also when the part itself can be opened: without the products nobody knows where it stands.
TEST(LostSources, TheFileOfTheProducts) {
  const SavedFiles path("lost products");
  {
    const Assembly a;
    const DrawingFixture drawing;
    VekIDftLinkableObject_var body;
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(a.bracketPart.body), a.root, {a.bracket},
                                        nullptr, body.Receive());
    const ChangedView shown(drawing.AddView(100, 100, "Body", ChangedView::Plane()), body);
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      ChangedView::Color(item, 255, 0, 0);

    const VekIView_var notes = VekAnnotationViews::Create(
        a.bracketPart.document, "Notes", {{}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)},
        VekAnnotationViews::kFront);
    VekIAnnBaseFactory_var(notes)->CreateText(7, 11, "Ground");
    VekListPtrVekIPLMComponent way;
    const VekIPLMComponent_var component = a.bracket;
    VekOmbObjectInContext_var source;
    way.Append(component);
    VekOmbObjectInContext::CreateElementInContext(way, notes, source.Receive());
    VekIDftView_var annotated;
    ASSERT_EQ(VekIDftGenViewFactory_var(drawing.sheet)
                  ->CreateViewFrom3DAnnotationView(200, 80, source, annotated.Receive(), "", true, nullptr),
              S_OK);
    path.Save(a);
    drawing.document->Save(path("drawing"));
  }
  path.Rename("products", "away");
  std::vector<int> lines;
  {
    const VekDocument_var drawing = VekDocument::Open(path("drawing"));
    for (const VekIView_var view : VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])->GetViews()) {
      if (!GenerationOf(view)) continue;
      const ChangedView shown(view);
      lines.push_back(CountLines(shown));
      EXPECT_GT(lines.back(), 0);
      EXPECT_EQ(shown.Update(), 1);
      EXPECT_EQ(CountLines(shown), lines.back());
    }
    ASSERT_EQ(lines.size(), 2u);
    drawing->Save(path("drawing"));
  }
  path.Rename("away", "products");
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const ChangedView shown(FindView(drawing));
  EXPECT_EQ(shown.Update(), 0);
  EXPECT_EQ(CountLines(shown), lines[0]);
  EXPECT_EQ(shown.Red().Size(), lines[0]);
}

}  // namespace
