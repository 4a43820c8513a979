// Drawing views made from the annotation views of parts: they show their notes, and follow them.
#include "platform/annotation/annotation_views.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "interfaces/view_creation.h"
#include "platform/annotation/dimensions.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/leaders.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/features/services.h"
#include "platform/part/features.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/system.h"
#include "platform/sketch/planes.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/saved_files.h"
#include "view_spec/annotation_views.h"

// A 2D layout of a part: unlike annotation views, it says itself when it has changed.
VEK_FEATURE_TYPES(layout_test, {.name = "TestLayout", .base = "View"})
class TestLayout : public VekIDftExtractable3DView,
                   public VekIDftGenViewSpecSynchronizer,
                   public VekDftGenRequestAdpt {
  VEK_COMPONENT(TestLayout, VekDftGenRequestAdpt)
 public:
  static inline bool hasChanged = false;
  HRESULT Synchronize(VekIDftGenContext*, bool* changed) override {
    *changed = std::exchange(hasChanged, false);
    return S_OK;
  }
  HRESULT GetGenRequest(VekDftGenContext*, VekDftGenRequestWithMatrix** requests, int* count) override {
    const VekMathTransformation identity;
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(VekISpecObject_var(GetImpl())->GetFather());
    (*requests)->SetTransfo(&identity);
    *count = 1;
    return S_OK;
  }
};
VEK_EXTENSION(TestLayout, VekCodeExtension, "TestLayout")
VEK_ANSWERS(TestLayout, VekIDftExtractable3DView)
VEK_ANSWERS(TestLayout, VekIDftGenViewSpecSynchronizer)
VEK_ANSWERS(TestLayout, VekIDftGenRequest)
VEK_ANSWERS(TestLayout, VekIDftPublicGenRequest)

namespace {

using Views = VekAnnotationViews;
const VekMathPlane kFromAbove({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
const VekMathPlane kFromTheFront({0, 30, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
const VekMathPlane kFromTheSide({50, 0, 0}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));

struct AnnotatedPart : DrawingFixture {
  VekIView_var Annotate(const VekMathPlane& plane, Views::Kind kind = Views::kFront) const {
    const VekIView_var view = Views::Create(assembly.bracketPart.document, "Notes", plane, kind);
    VekIAnnBaseFactory_var(view)->CreateText(7, 11, "Ground");
    return view;
  }
  // As it stands in the assembly.
  VekOmbObjectInContext_var Place(VekBaseUnknown* source) const {
    VekListPtrVekIPLMComponent path;
    const VekIPLMComponent_var component = assembly.bracket;
    VekOmbObjectInContext_var inContext;
    path.Append(component);
    VekOmbObjectInContext::CreateElementInContext(path, source, inContext.Receive());
    return inContext;
  }
  HRESULT Make(const VekIView_var& source, VekIDftView_var& view, bool updateNow = true) const {
    return VekIDftGenViewFactory_var(sheet)->CreateViewFrom3DAnnotationView(
        100, 80, Place(source), view.Receive(), "", updateNow, nullptr);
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

// Two annotation views in line with each other once turned each other for ever.
TEST(AnnotationViews, OnlyWhatShowsTheSameTurnsAlong) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromAbove), view = part.Make(source),
                     other = part.Make(part.Annotate(kFromTheFront)),
                     front = part.AddView(100, 200, "Front", kFromTheFront);
  for (const VekIDftView_var inLine : {other, front}) inLine->SetReferenceView(VekIDftView_var(view));
  const VekIDftGenViewFactory_var views = part.sheet;
  VekIDftView_var side, projection;
  views->CreateUnfoldedViewFromReference(250, 80, VekDrwLeftView, VekIDftView_var(view), side.Receive(), "",
                                         1, nullptr, 0);
  views->CreateProjectionView(100, 0, {0, 1, 0}, VekIDftView_var(view), projection.Receive(), "", 1, nullptr,
                              nullptr, 0);
  auto normal = [](const VekIView_var& shown) {
    return VekMathVector(VekIGenerSpec_var(shown)->GetProjectionPlane().GetNormal());
  };
  const VekMathVector ofSide = normal(side), ofProjection = normal(projection);

  const VekMathTransformation turn(VekPIBY2, VekMathPoint(), VekMathVector(1, 1, 1));
  VekSetSketchPlane(source, turn * kFromAbove);
  for (const VekIView_var& one : {view, other, VekIView_var(side), VekIView_var(projection), view})
    VekIDftGenViewUpdate_var(GenerationOf(one))->UpdateView(1);
  EXPECT_TRUE(part.IsUpToDate(view));
  const struct {
    const char* name;
    VekIView_var view;
    VekMathVector normal;
  } cases[] = {{"the view itself", view, turn * VekMathVector(0, 0, 1)},
               {"another side of it", side, turn * ofSide},
               {"taken from it", projection, turn * ofProjection},
               {"with a source of its own", other, {0, -1, 0}},
               {"only in line", front, {0, -1, 0}}};
  for (const auto& c : cases) EXPECT_GT(normal(c.view) * c.normal, 1 - 1e-9) << c.name;
}

TEST(AnnotationViews, FollowTheirSourceWhenTheyShowOtherPartsToo) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromAbove), view = part.Make(source);
  VekIDftGenViewLinks_var links;
  VekIDftLinkableObject_var base;
  GenerationOf(view)->GetViewLinks(links.Receive());
  VekDfsLinksToolbox::BuildDftLink(part.assembly.base, base.Receive());
  ASSERT_EQ(links->AddPositiveLink(base), S_OK);
  VekSetSketchPlane(source, kFromTheFront);
  VekIDrwText_var(part.Notes(source)[0])->SetString("Polished");
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  EXPECT_GT(VekIGenerSpec_var(view)->GetProjectionPlane().GetNormal() * VekMathVector(0, -1, 0), 1 - 1e-9);
  ASSERT_EQ(part.Notes(view).size(), 1u);
  VekUnicodeString text;
  part.Notes(view)[0]->GetString(0, 0, text);
  EXPECT_EQ(text, "Polished");
}

TEST(AnnotationViews, ASectionFollowsTheProfileOfItsSource) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromTheFront, Views::kSection), plain = part.Make(source);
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

  // Nobody could make such a section anew: it keeps the profile that it has.
  Views::SetProfile(source, {{0, 30, 0}, {60, 30, 0}, {80, 10, 0}});
  VekTakeErrorLog();
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  EXPECT_THAT(VekTakeErrorLog(), testing::Contains(testing::HasSubstr("make an aligned section of it")));
  EXPECT_EQ(profile().size(), 2u);
  Views::SetProfile(source, {{0, 30, 0}, {100, 30, 0}});

  // It is as long as its source says, also where the first cut went along the whole plane.
  for (int i = 0; i < 2; ++i) VekIDftGenViewUpdate_var(GenerationOf(plain))->UpdateView(1);
  EXPECT_EQ(VekDftGenModelerTPSToolBox::TPSAction(plain, 0), S_FALSE) << "nothing has changed";

  // One that starts aslant is laid out along its first line. It is not turned back and forth.
  Views::SetProfile(source, {{0, 0, 0}, {40, 30, 0}, {100, 30, 0}}, true);
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  const VekMathPlane plane = VekIGenerSpec_var(view)->GetProjectionPlane();
  EXPECT_GT(plane.GetFirstDirection() * VekMathVector(0.8, 0.6, 0), 1 - 1e-9);
  EXPECT_GT(plane.GetSecondDirection() * VekMathVector(0, 0, 1), 1 - 1e-9);
  EXPECT_EQ(part.Notes(view).size(), 1u);
  EXPECT_EQ(VekDftGenModelerTPSToolBox::TPSAction(view, 0), S_FALSE) << "nothing has changed";
}

TEST(AnnotationViews, LayoutsAreFollowedWhenTheyHaveChanged) {
  AnnotatedPart part;
  const VekISpecObject_var model =
      VekIPrtContainer_var(part.assembly.bracketPart.document->GetSpecContainer())->GetPart();
  const VekISpecAttribute_var layouts = model->AddListAttribute("Layouts", VekComponentAttribute);
  auto makeLayout = [&](const VekMathPlane& plane) {
    VekISpecObject_var layout;
    VekOsmSUHandler("TestLayout").Instanciate(layout, model->GetFeatContainer());
    layouts->SetSpecObject(layout);
    VekSetSketchPlane(layout, plane);
    return layout;
  };
  auto follow = [&](const VekIView_var& view, const VekISpecObject_var& layout) {
    const VekUnicodeString owner = "ViewFrom2DLView";
    VekIOwner_var(view)->SetOwnerName(&owner);
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(part.Place(layout), link.Receive());
    LinksOf(view)->RemoveAllLinks();
    LinksOf(view)->AddPositiveLink(link);
  };
  auto update = [](const VekIView_var& view, bool hasChanged) {
    TestLayout::hasChanged = hasChanged;
    VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
    return VekIGenerSpec_var(view)->GetProjectionPlane();
  };
  const VekIView_var view = part.AddView(100, 100, "Layout");
  const VekISpecObject_var layout = makeLayout(kFromAbove);
  follow(view, layout);
  EXPECT_GT(update(view, true).GetNormal() * VekMathVector(0, 0, 1), 1 - 1e-9);
  EXPECT_GT(part.CountItems(view), 3u);

  // The cut goes where its layout lies, across the whole part.
  VekIDftView_var cut;
  ASSERT_EQ(VekIDftGenViewFactory_var(part.sheet)
                ->CreateSectionView(300, 100, 0, {{50, -50}, {50, 100}}, {1, 0, 0}, VekIDftView_var(view),
                                    cut.Receive(), "", 1, nullptr, 0),
            S_OK);
  follow(cut, makeLayout(kFromTheSide));
  EXPECT_GT(update(cut, true).GetNormal() * VekMathVector(1, 0, 0), 1 - 1e-9);
  VekMathPoint* received = nullptr;
  int count = 0;
  VekISection_var(VekIGenerSpec_var(cut)->GetSection())->GetProfile3D(count, received, nullptr, nullptr);
  const std::unique_ptr<VekMathPoint[]> profile(received);
  ASSERT_EQ(count, 2);
  EXPECT_NEAR(profile[0].GetX(), 70, 1e-6);
  EXPECT_GT(profile[0].DistanceTo(profile[1]), 60);
  VekIDftView_var detail;
  ASSERT_EQ(
      VekIDftGenViewFactory_var(part.sheet)
          ->CreateDetailViewFromCircle(200, 80, 0, {0, 0}, 60, cut, detail.Receive(), "", 1, nullptr, 0),
      S_OK);
  update(cut, true);
  EXPECT_TRUE(part.IsUpToDate(detail)) << "the cut lies where it lay";

  VekSetSketchPlane(layout, kFromTheFront);
  EXPECT_GT(update(view, false).GetNormal() * VekMathVector(0, 0, 1), 1 - 1e-9) << "it says nothing yet";
  EXPECT_GT(update(view, true).GetNormal() * VekMathVector(0, -1, 0), 1 - 1e-9);
}

TEST(AnnotationViews, ASectionStandsUprightWhateverItsReferenceShows) {
  AnnotatedPart part;
  const VekIView_var top = part.AddView(100, 100, "Top");
  VekIGenerSpec_var(top)->SetProjectionPlane(kFromAbove);
  VekIPLOInfo_var picked;
  VekDfsLinksToolbox::GetPLOInfoFromOmbObjInCtx(part.Place(part.Annotate(kFromTheSide, Views::kSection)),
                                                picked.Receive());
  VekIDftView_var section;
  ASSERT_EQ(VekIDftIternalGenViewFactory_var(part.sheet)
                ->CreateViewFrom3DAnnotationView(picked, section.Receive(), "", VekIDftView_var(top)),
            S_OK);
  for (int i = 0; i < 2; ++i) {
    VekIDftGenViewUpdate_var(GenerationOf(section))->UpdateView(1);
    EXPECT_GT(VekIGenerSpec_var(section)->GetProjectionPlane().GetSecondDirection() * VekMathVector(0, 0, 1),
              1 - 1e-9);
  }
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

static VekMathPoint2D PlaceOf(const VekIDrwText_var& text) {
  double x = 0, y = 0;
  text->GetPosition(x, y);
  return {x, y};
}
static VekMathPoint2D TipOf(const VekIDrwText_var& text) {
  VekListVal<VekMathPoint2D> points;
  VekIDftElementWithLeader_var(text)->GetLeader(1)->GetPoints(points);
  return points[points.Size()];
}

// They once came to lie in one line, edge-on.
TEST(AnnotationViews, WhatTheUserWroteTurnsAlong) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromAbove), view = part.Make(source);
  const VekIDrwText_var own = VekIAnnBaseFactory_var(view)->CreateText(5, 70, "Mine");
  for (const VekMathPlane& plane : {kFromTheFront, kFromAbove}) {
    VekSetSketchPlane(source, plane);
    VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
    EXPECT_LT(PlaceOf(own).DistanceTo({5, 70}), 1e-6);
  }
}

TEST(AnnotationViews, CopiedNotesFollowBreaksAndStayOnPictures) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromAbove);
  VekIDrwLeader_var leader;
  VekIAnnBaseFactory_var(source)->CreateTextWithLeader(0, 80, 70, "Tapped", leader.Receive());
  VekListVal<VekMathPoint2D> points;
  leader->GetPoints(points);
  leader->SetPoint(points.Size() - 1, 72, 30);
  const VekIView_var view = part.Make(source);
  auto find = [&]() -> VekIDrwText_var {
    for (const VekIDrwText_var& note : part.Notes(view)) {
      VekUnicodeString text;
      note->GetString(0, 0, text);
      if (text == "Tapped") return note;
    }
    return nullptr;
  };
  EXPECT_LT(TipOf(find()).DistanceTo({72, 30}), 1e-6);
  const VekIDftGenViewModification_var change = GenerationOf(view);
  ASSERT_EQ(change->AddBreak({20, 0}, {50, 0}, 0, true, true), S_OK);
  VekMathPoint2D broken;
  GetPointInBrokenView(view, {72, 30}, broken);
  EXPECT_LT(broken.GetX(), 50);
  for (int i = 0; i < 2; ++i) {
    EXPECT_LT(TipOf(find()).DistanceTo(broken), 1e-6);
    EXPECT_NEAR(80 - PlaceOf(find()).GetX(), 72 - broken.GetX(), 1e-6);
    VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  }
  change->RemoveBreakView(true);
  EXPECT_LT(TipOf(find()).DistanceTo({72, 30}), 1e-6);

  VekIGenerSpec_var(view)->SetGenerationMode(VekDrwRasterMode);
  VekIGenerSpec_var(view)->SetRasterMode(3, true);
  VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  EXPECT_EQ(part.Notes(view).size(), 2u);
}

// Lines, dimensions and areas stayed behind, and measured the air.
TEST(AnnotationViews, AllThatIsCopiedFollowsBreaks) {
  const AnnotatedPart part;
  const VekIView_var source = part.Annotate(kFromAbove);
  const VekI2DLine_var line = VekIAnnBaseFactory_var(source)->CreateLine({60, 0}, {90, 0});
  VekDimensionDefinition length(VekDimLength);
  length.SetDimElement(0, line, {});
  VekIDrwDimDimension_var dimension;
  ASSERT_EQ(VekDrwDimFactory(source).CreateDimension(length, dimension), S_OK);
  VekIDrwDressUpFactory_var(source)->CreateAreaFill(
      {VekMathPoint2D(60, 0), VekMathPoint2D(90, 0), VekMathPoint2D(90, 5)});
  const VekIView_var view = part.Make(source);
  const VekIDftGenViewModification_var change = GenerationOf(view);
  ASSERT_EQ(change->AddBreak({20, 0}, {50, 0}, 0, true, true), S_OK);
  const struct {
    const IID& kind;
    const char* points;
  } kinds[] = {{VekI2DLine::ClassId(), "Coordinates"},
               {VekIDrwAreaFill::ClassId(), vek::dress_up::kGeometry},
               {VekIDrwDimDimension::ClassId(), "Points"}};
  for (int i = 0; i < 2; ++i) {
    for (const auto& [kind, points] : kinds) {
      SCOPED_TRACE(points);
      VekListValVekBaseUnknown_var copies;
      view->ListElements(kind, copies);
      ASSERT_EQ(copies.Size(), 1);
      const VekRawColldouble xy = VekFields(copies[1]).GetDoubles(points);
      EXPECT_NEAR(xy[1], 35, 1e-6);
      EXPECT_NEAR(xy[3], 65, 1e-6);
    }
    VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  }
}

TEST(AnnotationViews, LeaveWhatTheUserHasCopied) {
  const AnnotatedPart part;
  const VekIView_var view = part.Make(part.Annotate(kFromAbove));
  const VekListValVekBaseUnknown_var copied = CopyOut({view});
  for (int i = 0; i < 2; ++i) {
    VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
    const CopiedFeatures pasted = PasteInto(part.sheet, copied);
    ASSERT_EQ(pasted.size(), 1u);
    ASSERT_TRUE(GenerationOf(pasted[0]));
    EXPECT_EQ(part.CountItems(pasted[0]), part.CountItems(view));
  }
}

TEST(AnnotationViews, ReopenedDrawingsGoOnFollowing) {
  const SavedFiles file("annotation views");
  {
    const AnnotatedPart part;
    part.Make(part.Annotate(kFromAbove));
    file.Save(part.assembly);
    part.document->Save(file("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(file("drawing")),
                        part = VekDocument::Open(file("bracket"));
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
