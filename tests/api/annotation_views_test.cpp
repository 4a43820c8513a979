// Drawing views made from the annotation views of parts: they show their notes, and follow them.
#include "platform/annotation/annotation_views.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/annotation/texts.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/system.h"
#include "platform/sketch/planes.h"
#include "tests/support/changed_view.h"
#include "tests/support/saved_files.h"

namespace {

using Views = VekAnnotationViews;
const VekMathPlane kFromAbove({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
const VekMathPlane kFromTheFront({0, 30, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

struct AnnotatedPart : DrawingFixture {
  VekIView_var Annotate(const VekMathPlane& plane, Views::Kind kind = Views::kFront) const {
    const VekIView_var view = Views::Create(assembly.bracketPart.document, "Notes", plane, kind);
    VekIAnnBaseFactory_var(view)->CreateText(7, 11, "Ground");
    return view;
  }
  HRESULT Make(const VekIView_var& source, VekIDftView_var& view, bool updateNow = true) const {
    VekListPtrVekIPLMComponent path;
    const VekIPLMComponent_var component = assembly.bracket;
    VekOmbObjectInContext_var inContext;
    path.Append(component);
    VekOmbObjectInContext::CreateElementInContext(path, source, inContext.Receive());
    return VekIDftGenViewFactory_var(sheet)->CreateViewFrom3DAnnotationView(
        100, 80, inContext, view.Receive(), "", updateNow, nullptr);
  }
  VekIView_var Make(const VekIView_var& source) const {
    VekIDftView_var view;
    EXPECT_EQ(Make(source, view), S_OK);
    return view;
  }
  static std::vector<VekIDrwText_var> Notes(const VekIView_var& view) {
    VekListValVekBaseUnknown_var texts;
    view->ListElements(VekIDrwText::ClassId(), texts);
    return {texts.begin(), texts.end()};
  }
  static bool IsUpToDate(const VekIView_var& view) {
    bool upToDate = false;
    VekIDftGenViewUpdate_var(GenerationOf(view))->IsViewUpToDate(&upToDate);
    return upToDate;
  }
  static std::size_t CountItems(const VekIView_var& view) {
    return GenerationOf(view)->GetDrawItemList().Size();
  }

  Assembly assembly;
};

TEST(AnnotationViews, EachKindBecomesAViewInItsPlane) {
  struct Case {
    Views::Kind kind;
    int viewType;
    VekMathPlane plane;
  };
  const AnnotatedPart part;
  for (const Case& c :
       {Case{Views::kFront, VekDrwFrontView, kFromAbove},
        {Views::kIsometric, VekDrwIsometricView, {{}, VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2)}},
        {Views::kSection, VekDrwSectionView, kFromTheFront},
        {Views::kSectionCut, VekDrwSectionCut, kFromTheFront}}) {
    SCOPED_TRACE(c.kind);
    const VekIView_var source = part.Annotate(c.plane, c.kind), view = part.Make(source);
    ASSERT_TRUE(view);
    EXPECT_EQ(view->GetViewType(), c.viewType);
    EXPECT_EQ(VekIAlias_var(view)->GetAlias(), "Notes");
    const VekMathPlane shown = VekIGenerSpec_var(view)->GetProjectionPlane();
    // The bracket stands at 20, 20, 12.
    EXPECT_LT(shown.GetOrigin().DistanceTo(c.plane.GetOrigin() + VekMathVector(20, 20, 12)), 1e-9);
    EXPECT_GT(shown.GetFirstDirection() * c.plane.GetFirstDirection(), 1 - 1e-9);
    EXPECT_GT(shown.GetSecondDirection() * c.plane.GetSecondDirection(), 1 - 1e-9);
    EXPECT_GT(part.CountItems(view), 3u);
    ASSERT_EQ(part.Notes(view).size(), 1u);
    double x = 0, y = 0;
    part.Notes(view)[0]->GetPosition(x, y);
    EXPECT_NEAR(x, 7, 1e-9);
    EXPECT_NEAR(y, 11, 1e-9);
  }
}

TEST(AnnotationViews, AViewFollowsItsSource) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromAbove), view = part.Make(source);
  VekIDftView_var detailView;
  ASSERT_EQ(VekIDftGenViewFactory_var(part.sheet)
                ->CreateDetailViewFromCircle(200, 80, 0, {50, 30}, 20, VekIDftView_var(view),
                                             detailView.Receive(), "", 1, nullptr, 0),
            S_OK);
  const VekIView_var detail = detailView;
  EXPECT_TRUE(part.IsUpToDate(view));
  EXPECT_TRUE(part.IsUpToDate(detail));
  EXPECT_TRUE(part.Notes(detail).empty());

  VekIDrwText_var(part.Notes(source)[0])->SetString("Polished");
  EXPECT_FALSE(part.IsUpToDate(view));
  for (int i = 0; i < 3; ++i) VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  ASSERT_EQ(part.Notes(view).size(), 1u);
  VekUnicodeString text;
  part.Notes(view)[0]->GetString(0, 0, text);
  EXPECT_EQ(text, "Polished");

  VekSetSketchPlane(source, {{}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)});
  EXPECT_FALSE(part.IsUpToDate(view));
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  EXPECT_TRUE(part.IsUpToDate(view));
  EXPECT_FALSE(part.IsUpToDate(detail));
  for (const VekIView_var& turned : {view, detail})
    EXPECT_GT(VekIGenerSpec_var(turned)->GetProjectionPlane().GetNormal() * VekMathVector(1, 0, 0), 1 - 1e-9);
  ASSERT_EQ(part.Notes(view).size(), 1u);
  double x = 0, y = 0;
  part.Notes(view)[0]->GetPosition(x, y);
  EXPECT_NEAR(x, 7, 1e-9);
  EXPECT_NEAR(y, 11, 1e-9);

  // Without its source it keeps what it shows.
  const std::size_t items = part.CountItems(view);
  VekDibProtectedServices::DeleteSpecAndConnection(source);
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  EXPECT_EQ(part.CountItems(view), items);
  EXPECT_EQ(part.Notes(view).size(), 1u);
  EXPECT_THAT(VekTakeErrorLog(), testing::Contains(testing::HasSubstr("could not follow")));
}

TEST(AnnotationViews, ASectionFollowsTheProfileOfItsSource) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromTheFront, Views::kSection);
  ASSERT_EQ(Views::SetProfile(source, {{0, 30, 0}, {60, 30, 0}, {60, 10, 0}, {100, 10, 0}}), S_OK);
  const VekIView_var view = part.Make(source);
  auto profile = [&] {
    VekMathPoint* points = nullptr;
    int count = 0;
    VekISection_var(VekIGenerSpec_var(view)->GetSection())->GetProfile3D(count, points, nullptr, nullptr);
    std::vector<VekMathPoint> found(points, points + count);
    delete[] points;
    return found;
  };
  ASSERT_EQ(profile().size(), 4u);
  EXPECT_LT(profile()[3].DistanceTo(VekMathPoint(120, 30, 12)), 1e-6);
  const VekISpecObject_var sketch = VekISection_var(VekIGenerSpec_var(view)->GetSection())->GetSketch();
  for (int i = 0; i < 2; ++i) VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  EXPECT_EQ(VekISpecObject_var(VekISection_var(VekIGenerSpec_var(view)->GetSection())->GetSketch()), sketch)
      << "nothing has changed";

  Views::SetProfile(source, {{0, 30, 0}, {100, 30, 0}});
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  ASSERT_EQ(profile().size(), 2u);
  EXPECT_LT(profile()[1].DistanceTo(VekMathPoint(120, 50, 12)), 1e-6);
  EXPECT_TRUE(part.IsUpToDate(view));
}

TEST(AnnotationViews, ScaleLayoutAndStandardAreThoseOfTheSource) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromAbove);
  Views::SetScale(source, 2);
  VekSettingRepository* settings = VekSettingRepository::GetRepository("DraftingOptions");
  settings->WriteSetting("Drw3DAnnotationLayout", 1);
  const VekIView_var view = part.Make(source);
  settings->WriteSetting("Drw3DAnnotationLayout", 0);
  double scale = 0;
  VekIDftView_var(view)->GetScale(scale);
  EXPECT_EQ(scale, 0.5);
  ASSERT_EQ(part.Notes(view).size(), 1u);

  // The user lays the notes out, so they stay where he puts them.
  part.Notes(view)[0]->SetPosition(70, 80);
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  ASSERT_EQ(part.Notes(view).size(), 1u);
  double x = 0, y = 0;
  part.Notes(view)[0]->GetPosition(x, y);
  EXPECT_EQ(x, 70);

  VekFields(source).SetString("Standard", "ASME");
  VekIDftView_var none;
  const int before = part.sheet->GetViews().Size();
  EXPECT_EQ(part.Make(source, none), E_FAIL);
  EXPECT_FALSE(none);
  EXPECT_EQ(part.sheet->GetViews().Size(), before);
}

TEST(AnnotationViews, ReopenedDrawingsGoOnFollowing) {
  const SavedFiles file("annotation views");
  {
    const AnnotatedPart part;
    part.Make(part.Annotate(kFromAbove));
    part.assembly.bracketPart.document->Save(file("part"));
    part.assembly.document->Save(file("products"));
    part.document->Save(file("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(file("drawing")), part = VekDocument::Open(file("part"));
  const VekIView_var view = FindView(drawing);
  ASSERT_TRUE(view);
  ASSERT_EQ(Views::ListOf(part).size(), 1u);
  const VekIView_var source = Views::ListOf(part)[0];
  ASSERT_EQ(AnnotatedPart::Notes(source).size(), 1u);
  AnnotatedPart::Notes(source)[0]->SetString("Polished");
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  ASSERT_EQ(AnnotatedPart::Notes(view).size(), 1u);
  VekUnicodeString text;
  AnnotatedPart::Notes(view)[0]->GetString(0, 0, text);
  EXPECT_EQ(text, "Polished");
}

}  // namespace
