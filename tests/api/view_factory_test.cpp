// Views are made, updated and read through the programming interface.
#include <gtest/gtest.h>

#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

class ViewFactoryTest : public testing::Test, protected DrawingFixture {
 protected:
  ViewFactoryTest() {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(assembly.root, link.Receive());
    sources->Add(0, link);
  }
  VekIDftView_var NewFront(double x, double y, const VekMathPlane& plane, bool updateNow = false) {
    VekIDftView_var view;
    EXPECT_EQ(views->CreateFrontView(x, y, plane, sources, view.Receive(), "", updateNow, nullptr, 0), S_OK);
    return view;
  }
  template <class Interface>
  static VekHandle<Interface> Generative(const VekIDftView_var& view) {
    VekHandle<Interface> generative;
    view->GetGenView(Interface::ClassId(), generative.ReceiveAny());
    return generative;
  }
  static std::pair<double, double> PositionOf(const VekIDftView_var& view) {
    double x = 0, y = 0;
    view->GetPosition(x, y);
    return {x, y};
  }

  Assembly assembly;
  VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  VekIDftGenViewFactory_var views = sheet;
  const VekMathPlane front{VekMathPoint(5, 6, 7), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)};
};

TEST_F(ViewFactoryTest, MakesViewsOfSources) {
  ASSERT_TRUE(views);
  const int before = sheet->GetViews().Size();
  VekIDftView_var view = NewFront(120, 80, front);
  ASSERT_TRUE(view);
  EXPECT_EQ(sheet->GetViews().Size(), before + 1);
  EXPECT_EQ(PositionOf(view), std::make_pair(120.0, 80.0));
  EXPECT_EQ(VekIView_var(view)->GetViewType(), 1);
  EXPECT_EQ(VekFields(view).GetInteger("PyrVBCreated"), 1);
  EXPECT_EQ(Generative<VekIHlrView>(view)->GetDrawItemList().Size(), 0) << "nobody asked for an update";

  VekIDftGenerSpec_var spec = Generative<VekIDftGenerSpec>(view);
  VekIUnknownList_var shown;
  unsigned count = 0;
  ASSERT_EQ(spec->Get3DLinks(shown.Receive()), S_OK);
  shown->Count(&count);
  EXPECT_EQ(count, 1u);
  VekMathPlane* plane = nullptr;
  ASSERT_EQ(spec->GetProjectionPlane(&plane), S_OK);
  std::unique_ptr<VekMathPlane> owned(plane);
  EXPECT_TRUE(plane->GetNormal().IsParallel(front.GetNormal()));
  EXPECT_NEAR(plane->GetOrigin().DistanceTo(VekMathPoint()), 0, 1e-9)
      << "views share the origin of the model";

  VekIDftView_var isometric, typed;
  EXPECT_EQ(views->CreateIsometricView(0, 0, front, sources, isometric.Receive(), "", 1, nullptr), S_OK);
  EXPECT_EQ(VekIView_var(isometric)->GetViewType(), 8);
  EXPECT_GT(Generative<VekIHlrView>(isometric)->GetDrawItemList().Size(), 10);
  EXPECT_EQ(views->CreateViewOfType(0, 0, 15, front, sources, typed.Receive(), "", 0, nullptr), S_OK);
  EXPECT_EQ(VekFields(typed).GetInteger("UnfoldedView"), 1);
}

TEST_F(ViewFactoryTest, KeepsTheOriginInAnAxisSystem) {
  VekIDftView_var view;
  ASSERT_EQ(views->CreateFrontView(0, 0, front, sources, view.Receive(), "", 0, nullptr, 1), S_OK);
  VekFields axes(VekFields(view).GetFeature("AxisSysteme"));
  EXPECT_DOUBLE_EQ(axes.GetDouble("X_Origin"), 5);
  EXPECT_DOUBLE_EQ(axes.GetDouble("Z_Origin"), 7);
  EXPECT_NEAR(VekIGenerSpec_var(view)->GetProjectionPlane().GetOrigin().DistanceTo(front.GetOrigin()), 0,
              1e-9);
}

TEST_F(ViewFactoryTest, RefusesWhatMakesNoView) {
  const int before = sheet->GetViews().Size();
  VekIDftView_var view;
  VekHandle<VekIUnknownListImpl> nothing = new VekIUnknownListImpl;
  EXPECT_EQ(views->CreateFrontView(0, 0, front, nothing, view.Receive(), "", 0, nullptr, 0), E_FAIL);
  EXPECT_EQ(views->CreateFrontView(0, 0, front, nullptr, view.Receive(), "", 0, nullptr, 0), E_FAIL);
  EXPECT_EQ(views->CreateFrontView(0, 0, front, sources, nullptr, "", 0, nullptr, 0), E_INVALIDARG);
  EXPECT_EQ(views->CreateUnfoldedView(0, 0, front, nullptr, view.Receive(), "", 0, nullptr), E_INVALIDARG);
  EXPECT_FALSE(view);
  EXPECT_EQ(sheet->GetViews().Size(), before);
}

TEST_F(ViewFactoryTest, DrawsSectionsAlongPlanes) {
  VekIDftView_var view;
  const VekMathPlane cut(VekMathPoint(0, 0, 5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  ASSERT_EQ(views->CreateSectionViewFromSketch(0, 0, 0, &cut, nullptr, VekMathVector(0, 1, 0), sources,
                                               view.Receive(), "", 0, nullptr),
            S_OK);
  VekIGenerSpec_var parameters = view;
  VekISection_var section = parameters->GetSection();
  ASSERT_TRUE(section);
  EXPECT_TRUE(section->IsBoundingBoxDependent());
  VekListValVekI2DWFGeometry_var lines;
  section->GetSketch()->GetComponents("VekI2DLine", lines);
  ASSERT_EQ(lines.Size(), 1);
  double start[2], end[2];
  VekI2DLine_var(lines[1])->GetEndPoints(start, end);
  EXPECT_LT(start[0], -140) << "it cuts all that the view shows";
  EXPECT_NEAR(start[1], -5, 1e-9);
  EXPECT_GT(end[0], 140);
}

TEST_F(ViewFactoryTest, UpdatesRespectLocksAndKeepPositions) {
  VekIDftView_var view = NewFront(120, 80, front, true), dependent = NewFront(200, 80, front, true);
  VekIDftGenViewUpdate_var update = Generative<VekIDftGenViewUpdate>(view);
  bool upToDate = false;
  EXPECT_EQ(update->IsViewUpToDate(&upToDate), S_OK);
  EXPECT_TRUE(upToDate);
  EXPECT_EQ(update->IsViewUpToDate(nullptr), E_INVALIDARG);
  dependent->SetReferenceView(view);
  const auto place = PositionOf(view), placeOfDependent = PositionOf(dependent);

  VekFields(assembly.bracketPart.boss).SetDouble("Length", 30);
  assembly.bracketPart.Update();
  EXPECT_EQ(update->IsViewUpToDate(&upToDate), S_OK);
  EXPECT_FALSE(upToDate);
  VekIDftGenLockUpdate_var lock = Generative<VekIDftGenLockUpdate>(view);
  lock->SetLock(true);
  EXPECT_EQ(update->UpdateView(1), 1) << "locked";
  lock->SetLock(false);
  EXPECT_EQ(update->UpdateView(1), 0);
  EXPECT_EQ(update->IsViewUpToDate(&upToDate), S_OK);
  EXPECT_TRUE(upToDate);
  EXPECT_EQ(PositionOf(view), place);
  EXPECT_EQ(PositionOf(dependent), placeOfDependent);
}

TEST_F(ViewFactoryTest, PropertiesAreReadAtOnce) {
  VekIDftView_var view = NewFront(0, 0, front);
  VekIDftGenView_var parameters = Generative<VekIDftGenView>(view);
  parameters->SetHiddenLinesMode(true);
  parameters->SetDressUpMode(VekIDrwAxisLine::ClassName(), true);
  parameters->SetDressUpMode(VekIDrwThread::ClassName(), false);
  parameters->SetWireframeModeA(2);
  VekHandle<VekDftGenViewProperties> properties = new VekDftGenViewProperties;
  EXPECT_EQ(Generative<VekIDftGenerSpec>(view)->GetGenerationProperties(properties), S_OK);
  bool value = false, always = false;
  int hidden = 0;
  EXPECT_EQ(properties->GetHiddenLinesMode(hidden), S_OK);
  EXPECT_NE(hidden, 0);
  EXPECT_EQ(properties->GetAxisLineExtractionMode(value), S_OK);
  EXPECT_TRUE(value);
  EXPECT_EQ(properties->GetThreadExtractionMode(value), S_OK);
  EXPECT_FALSE(value);
  EXPECT_EQ(properties->GetWireframeExtractionMode(value, always), S_OK);
  EXPECT_TRUE(value && always);
}

}  // namespace
