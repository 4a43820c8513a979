// Views are made, updated and read through the programming interface.
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "interfaces/view_creation.h"
#include "interfaces/view_request.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/operators.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/styles/style_services.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

// Hears of each step of an update, and may end it.
class UserStops : public VekIProcessManager {
  VEK_COMPONENT(UserStops)
 public:
  static inline bool stops = false;
  static inline std::vector<std::string> steps;
  int GoToTask(const VekUnicodeString&, const VekUnicodeString&, const VekUnicodeString& step, int,
               int) override {
    steps.push_back(step.ConvertToChar());
    return stops;
  }
};
VEK_EXTENSION(UserStops, VekDataExtension, "DrwDrawing")
VEK_ANSWERS(UserStops, VekIProcessManager)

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
  VekOmbObjectInContext_var InContext(const VekIPrdObject_var& instance, VekBaseUnknown* element) const {
    VekListPtrVekIPLMComponent path;
    VekOmbObjectInContext_var inContext;
    VekIPLMComponent_var component = instance;
    path.Append(component);
    EXPECT_EQ(element ? VekOmbObjectInContext::CreateElementInContext(path, element, inContext.Receive())
                      : VekOmbObjectInContext::CreateObjectInContext(path, component, inContext.Receive()),
              S_OK);
    return inContext;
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
  EXPECT_EQ(VekGetGenerated<VekIHlrView>(view)->GetDrawItemList().Size(), 0) << "nobody asked for an update";

  VekIDftGenerSpec_var spec = VekGetGenerated<VekIDftGenerSpec>(view);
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
  EXPECT_GT(VekGetGenerated<VekIHlrView>(isometric)->GetDrawItemList().Size(), 10);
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
  const double origin[3] = {}, u[3] = {1, 0, 0}, v[3] = {0, 1, 0};
  VekISketch_var round = VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(round)->CreateCircle(origin, 30);
  EXPECT_TRUE(FAILED(views->CreateSectionViewFromSketch(0, 0, 0, nullptr, round, {0, 0, 1}, sources,
                                                        view.Receive(), "", 0, nullptr)))
      << "a circle cuts nothing in two";
  EXPECT_FALSE(view);
  EXPECT_EQ(sheet->GetViews().Size(), before);
}

TEST_F(ViewFactoryTest, RefusedCallsDoNotReadWhatTheirResultIsToReplace) {
  const VekIDftView_var other = NewFront(0, 0, front);
  VekFields(other).SetInteger("PyrVBCreated", 0);
  const VekHandle<VekIUnknownListImpl> lost = new VekIUnknownListImpl;
  lost->Add(0, nullptr);
  VekIDftView* left = nullptr;
  const std::function<HRESULT()> calls[] = {
      [&] { return views->CreateFrontView(0, 0, front, lost, &left, "", 0, nullptr, 0); },
      [&] {
        return views->CreateSectionViewFromSketch(0, 0, 4, nullptr, nullptr, {0, 0, 1}, sources, &left, "", 0,
                                                  nullptr);
      },
      [&] { return views->CreateViewFrom3DAnnotationView(0, 0, nullptr, &left, "", 0, nullptr); },
      [&] { return views->CreateUnfoldedViewFromReference(0, 0, -1, other, &left, "", 0, nullptr, 0); },
      [&] { return views->CreateUnfoldedView(0, 0, front, nullptr, &left, "", 0, nullptr); },
      [&] {
        return views->CreateProjectionView(0, 0, {1, 0, 0}, nullptr, &left, "", 0, nullptr, nullptr, 0);
      },
      [&] { return views->CreateSectionView(0, 0, 0, {{0, 0}}, {1, 0, 0}, other, &left, "", 0, nullptr, 0); },
      [&] { return views->CreateDetailViewFromCircle(0, 0, 0, {0, 0}, 0, other, &left, "", 0, nullptr, 0); }};
  for (const auto& call : calls) {
    SCOPED_TRACE(&call - calls);
    left = other;
    EXPECT_TRUE(FAILED(call()));
    EXPECT_FALSE(left);
    EXPECT_EQ(VekFields(other).GetInteger("PyrVBCreated"), 0);
  }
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

TEST_F(ViewFactoryTest, SectionsShowTheCutModel) {
  VekIDftView_var view;
  // Through the axis of the first bolt.
  const VekMathPlane cut(VekMathPoint(0, 30, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  ASSERT_EQ(views->CreateSectionViewFromSketch(100, 100, 0, &cut, nullptr, VekMathVector(0, 1, 0), sources,
                                               view.Receive(), "", 1, nullptr),
            S_OK);
  EXPECT_GT(VekGetGenerated<VekIHlrView>(view)->GetDrawItemList().Size(), 10);
}

TEST_F(ViewFactoryTest, SectionsLeaveTheirReferenceViewUntilTheyAreUpdated) {
  const VekMathPlane cut(VekMathPoint(0, 0, 25), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const struct {
    int mode, updateNow, type, added;
  } cases[] = {{0, 0, 9, 2}, {1, 0, 10, 2}, {0, 1, 9, 1}, {1, 1, 10, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "mode " << c.mode << (c.updateNow ? " updated" : ""));
    VekIDftView_var view;
    const int before = sheet->GetViews().Size();
    EXPECT_EQ(views->CreateSectionViewFromSketch(70, 60, c.mode, &cut, nullptr, VekMathVector(0, 1, 0),
                                                 sources, view.Receive(), "", c.updateNow, nullptr),
              S_OK);
    EXPECT_EQ(sheet->GetViews().Size(), before + c.added);
    ASSERT_TRUE(view);
    EXPECT_EQ(VekIView_var(view)->GetViewType(), c.type);
    EXPECT_EQ(PositionOf(view), std::make_pair(70.0, 60.0));
  }
  VekIDftView_var view;
  EXPECT_EQ(views->CreateSectionViewFromSketch(0, 0, 4, &cut, nullptr, VekMathVector(0, 1, 0), sources,
                                               view.Receive(), "", 0, nullptr),
            E_INVALIDARG);
  EXPECT_EQ(views->CreateSectionViewFromSketch(0, 0, 0, nullptr, nullptr, VekMathVector(0, 1, 0), sources,
                                               view.Receive(), "", 0, nullptr),
            E_INVALIDARG);
}

TEST_F(ViewFactoryTest, UpdatesRespectLocksAndKeepPositions) {
  VekIDftView_var view = NewFront(120, 80, front, true), dependent = NewFront(200, 80, front, true);
  VekIDftGenViewUpdate_var update = VekGetGenerated<VekIDftGenViewUpdate>(view);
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
  VekIDftGenLockUpdate_var lock = VekGetGenerated<VekIDftGenLockUpdate>(view);
  lock->SetLock(true);
  EXPECT_EQ(update->UpdateView(1), 1) << "locked";
  lock->SetLock(false);
  EXPECT_EQ(update->UpdateView(1), 0);
  EXPECT_EQ(update->IsViewUpToDate(&upToDate), S_OK);
  EXPECT_TRUE(upToDate);
  EXPECT_EQ(PositionOf(view), place);
  EXPECT_EQ(PositionOf(dependent), placeOfDependent);
}

TEST_F(ViewFactoryTest, GivesViewsTheStyleThatIsAskedFor) {
  VekIDftView_var view, other;
  EXPECT_EQ(
      views->CreateFrontView(0, 0, front, sources, view.Receive(), "DefaultGenerativeStyle", 0, nullptr, 0),
      S_OK);
  VekUnicodeString style;
  VekIDftGenerSpec_var spec = VekGetGenerated<VekIDftGenerSpec>(view);
  EXPECT_EQ(spec->GetGPSName(&style), S_OK);
  EXPECT_EQ(style, "DefaultGenerativeStyle");
  EXPECT_EQ(spec->RemoveGVS(), S_OK);
  EXPECT_EQ(spec->GetGPSName(&style), E_FAIL);
  EXPECT_EQ(views->CreateFrontView(0, 0, front, sources, other.Receive(), "../drafting/ISO", 0, nullptr, 0),
            S_OK);
  EXPECT_EQ(VekGetGenerated<VekIDftGenerSpec>(other)->GetGPSName(&style), E_FAIL) << "a name, and no path";
}

TEST_F(ViewFactoryTest, ViewsShowWhatTheirStyleSays) {
  const std::string path = testing::TempDir() + "SeeThrough.xml";
  std::ofstream(path)
      << R"(<standard category="generativeparameters" name="SeeThrough"><group name="Drafting">
      <group name="Generate"><text name="HiddenLines">Yes</text><text name="AxisLines">Yes</text></group>
      </group></standard>)";
  ASSERT_EQ(VekStandardFiles::Add(path), "");
  const VekIDftView_var plain = NewFront(0, 0, front);
  for (const char* style : {"", "SeeThrough", "Nowhere"}) {
    SCOPED_TRACE(style);
    VekIDftView_var view, beside;
    ASSERT_EQ(views->CreateFrontView(0, 0, front, sources, view.Receive(), style, 0, nullptr, 0), S_OK);
    ASSERT_EQ(views->CreateProjectionView(200, 0, VekMathVector(1, 0, 0), plain, beside.Receive(), style, 0,
                                          nullptr, nullptr, 0),
              S_OK);
    for (const VekIGenerSpec_var parameters : {view, beside}) {
      const bool isStyled = style == std::string("SeeThrough");
      bool hasAxes = !isStyled;
      EXPECT_EQ(parameters->GetHiddenLinesMode(), isStyled);
      EXPECT_EQ(parameters->GetExtractionMode(VekIDrwAxisLine::ClassName(), &hasAxes), S_OK);
      EXPECT_EQ(hasAxes, isStyled);
      parameters->SetHiddenLinesMode(!isStyled);
      EXPECT_EQ(parameters->GetHiddenLinesMode(), !isStyled) << "the user has the last word";
    }
  }
}

// Sheets of older drawings may hold references that the program itself would refuse.
TEST_F(ViewFactoryTest, UpdatesEndWhenPositionsReferToEachOther) {
  VekIDftView_var ring[3];
  std::pair<double, double> places[3];
  for (int i = 0; i < 3; ++i) {
    ring[i] = NewFront(100 * i, 50, front, true);
    places[i] = PositionOf(ring[i]);
  }
  EXPECT_EQ(ring[0]->SetReferenceView(ring[1]), S_OK);
  EXPECT_EQ(ring[1]->SetReferenceView(ring[0]), E_INVALIDARG);
  for (int i = 0; i < 3; ++i)
    VekFields(VekFindViewMakeUp(ring[i])).SetLink("PositionReference", VekFindViewMakeUp(ring[(i + 1) % 3]));
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(ring[1])->UpdateView(1), 0);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(PositionOf(ring[i]), places[i]);
  EXPECT_EQ(NewFront(0, 0, front)->SetReferenceView(ring[0]), S_OK);
}

TEST_F(ViewFactoryTest, AnUpdateTellsEachOfItsSteps) {
  UserStops::steps.clear();
  VekIDftView_var view = NewFront(0, 0, VekMathPlane(), true);
  auto& steps = UserStops::steps;
  steps.erase(std::unique(steps.begin(), steps.end()), steps.end());  // a step may be told again
  EXPECT_EQ(steps, (std::vector<std::string>{
                       "Loading the 3D data", "Preparing the 3D data", "Computing visible and hidden lines",
                       "Finishing the view's geometry", "Adding axis lines, threads and symbols"}));
}

TEST_F(ViewFactoryTest, UpdatesAnswerWhetherTheyRan) {
  VekIDftView_var view = NewFront(120, 80, front, true);
  VekIDftGenViewUpdate_var update = VekGetGenerated<VekIDftGenViewUpdate>(view);
  VekIHlrView_var feature = VekGetGenerated<VekIHlrView>(view);
  VekIDftGenLockUpdate_var lock = VekGetGenerated<VekIDftGenLockUpdate>(view);
  auto isUpToDate = [&] {
    bool upToDate = false;
    EXPECT_EQ(update->IsViewUpToDate(&upToDate), S_OK);
    return upToDate;
  };
  auto change = [&](double length) {
    VekFields(assembly.bracketPart.boss).SetDouble("Length", length);
    assembly.bracketPart.Update();
    EXPECT_FALSE(isUpToDate());
  };

  change(20);
  EXPECT_EQ(update->RunUpdate(0), 0);
  EXPECT_TRUE(isUpToDate());
  const VekIDrawItem_var first = feature->GetDrawItemList()[1];
  EXPECT_EQ(update->RunUpdate(0), 0);
  EXPECT_EQ(feature->GetDrawItemList()[1], first) << "an up to date view is left alone";
  EXPECT_EQ(update->UpdateView(0), 0);
  EXPECT_NE(feature->GetDrawItemList()[1], first) << "who asks after a change gets a new result";

  bool locked = true;
  EXPECT_EQ(lock->SetLock(false), S_OK);
  EXPECT_FALSE(VekFields(feature).Has("GenUpdateLocked"));
  EXPECT_EQ(lock->IsLocked(&locked), S_OK);
  EXPECT_FALSE(locked);
  EXPECT_EQ(lock->IsLocked(nullptr), E_INVALIDARG);

  change(30);
  VekFields(view).SetBoolean("Locked", true);
  EXPECT_EQ(update->UpdateView(1), 1);
  EXPECT_EQ(update->RunUpdate(1), 1);
  VekFields(view).SetBoolean("Locked", false);
  EXPECT_FALSE(isUpToDate());

  UserStops::stops = true;
  EXPECT_EQ(update->UpdateView(1), 0);
  EXPECT_EQ(update->RunUpdate(1), 0);
  UserStops::stops = false;
  EXPECT_FALSE(isUpToDate());

  const auto place = PositionOf(view);
  EXPECT_EQ(update->UpdateView(2), 0);
  EXPECT_FALSE(isUpToDate()) << "a picture stands for it";
  EXPECT_EQ(PositionOf(view), place);
}

TEST_F(ViewFactoryTest, ChangesShowWithTheNextUpdateWhenTheUserStopsTheFirst) {
  const VekIDftView_var view = NewFront(120, 80, front, true);
  const VekIHlrView_var feature = VekGetGenerated<VekIHlrView>(view);
  const int before = feature->GetDrawItemList().Size();
  const VekHandle<VekDftGenViewProperties> properties = new VekDftGenViewProperties;
  properties->SetHiddenLinesMode(1);
  UserStops::stops = true;
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewModification>(view)->SetGenerationProperties(properties, true), 0);
  UserStops::stops = false;
  VekISpecObject_var(view)->Update();
  EXPECT_GT(feature->GetDrawItemList().Size(), before);
}

TEST_F(ViewFactoryTest, ViewsKeepWhatTheyShowWhenTheirModelIsGone) {
  VekHandle<VekIUnknownListImpl> bolt = new VekIUnknownListImpl;
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(FindOccurrence(assembly.root, {assembly.firstBolt}), link.Receive());
  bolt->Add(0, link);
  VekIDftView_var view;
  ASSERT_EQ(views->CreateFrontView(0, 0, front, bolt, view.Receive(), "", 1, nullptr, 0), S_OK);
  const int edges = VekGetGenerated<VekIHlrView>(view)->GetDrawItemList().Size();
  EXPECT_GT(edges, 5);
  VekProductServices::Remove(assembly.firstBolt);
  for (int mode : {0, 1, 2}) {
    EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(mode), 1);
    EXPECT_EQ(VekGetGenerated<VekIDftGenViewUpdate>(view)->RunUpdate(mode), 1);
  }
  EXPECT_EQ(VekGetGenerated<VekIHlrView>(view)->GetDrawItemList().Size(), edges);
}

TEST_F(ViewFactoryTest, PropertiesAreReadAtOnce) {
  VekIDftView_var view = NewFront(0, 0, front);
  VekIDftGenView_var parameters = VekGetGenerated<VekIDftGenView>(view);
  parameters->SetHiddenLinesMode(true);
  parameters->SetDressUpMode(VekIDrwAxisLine::ClassName(), true);
  parameters->SetDressUpMode(VekIDrwThread::ClassName(), false);
  parameters->SetWireframeModeA(2);
  VekHandle<VekDftGenViewProperties> properties = new VekDftGenViewProperties;
  EXPECT_EQ(VekGetGenerated<VekIDftGenerSpec>(view)->GetGenerationProperties(properties), S_OK);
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

TEST_F(ViewFactoryTest, RepresentationsAreReadAtOnce) {
  VekIDftView_var view = NewFront(0, 0, front);
  VekIDftGenView_var parameters = VekGetGenerated<VekIDftGenView>(view);
  auto read = [&] {
    VekHandle<VekDftGenViewProperties> properties = new VekDftGenViewProperties;
    EXPECT_EQ(VekGetGenerated<VekIDftGenerSpec>(view)->GetGenerationProperties(properties), S_OK);
    return properties;
  };
  parameters->SetFilletRep(2);
  parameters->SetLimitRepSize(0.5);
  parameters->SetOcclusionCullingMode(true);
  parameters->SetClashDetectionMode(true);
  parameters->SetWireframeModeB(1);
  parameters->SetWireframeModeC(1);
  parameters->SetWireframeModeD(3);
  int fillets = 0, symbol = 0, representation = -1;
  double smallest = 0;
  bool culling = false, clashes = false, points = false, colors = false;
  VekHandle<VekDftGenViewProperties> properties = read();
  EXPECT_EQ(properties->GetFilletRep(fillets), S_OK);
  EXPECT_EQ(fillets, 2);
  EXPECT_EQ(properties->GetLimitRepSize(smallest), S_OK);
  EXPECT_DOUBLE_EQ(smallest, 0.5);
  EXPECT_EQ(properties->GetOcclusionCullingMode(culling), S_OK);
  EXPECT_EQ(properties->GetClashDetectionMode(clashes), S_OK);
  EXPECT_EQ(properties->Get3DPointExtractionMode(points), S_OK);
  EXPECT_EQ(properties->Get3DColorInheritance(colors), S_OK);
  EXPECT_TRUE(culling && clashes && points && colors);
  EXPECT_EQ(properties->Get3DPointsSymbol(symbol), S_OK);
  EXPECT_EQ(symbol, 3);

  const struct {
    int kind, raster, expected;
  } cases[] = {{0, 0, 0}, {1, 0, 1}, {1, 3, 3}, {2, 0, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.expected);
    EXPECT_EQ(parameters->SetGenerativeParametersMode(c.kind), S_OK);
    EXPECT_EQ(parameters->SetRasterMode(c.raster, true), S_OK);
    EXPECT_EQ(read()->GetRepresentationMode(representation), S_OK);
    EXPECT_EQ(representation, c.expected);
  }
}

TEST_F(ViewFactoryTest, NothingIsWrittenToNowhere) {
  VekIDftView_var view = NewFront(0, 0, front);
  VekIDftGenerSpec_var spec = VekGetGenerated<VekIDftGenerSpec>(view);
  VekIDftGenerSpec::Points2D points;
  VekRawColldouble first, second;
  const HRESULT answers[] = {spec->Get3DLinks(nullptr),
                             spec->GetLinksAs(VekIPrdObject::ClassId(), nullptr),
                             spec->GetDrawingViewAs(VekIView::ClassId(), nullptr),
                             spec->GetViewPosition(nullptr, nullptr),
                             spec->GetProjectionPlane(nullptr),
                             spec->GetSectionProfileInView(points, nullptr, nullptr),
                             spec->GetOperatorCallout(nullptr),
                             spec->GetProjectionValues(nullptr, nullptr),
                             spec->GetDetailProfile2D(nullptr, points, nullptr),
                             spec->GetBrokenLines(nullptr, nullptr, nullptr, first, second),
                             spec->GetAxisSystem(nullptr),
                             spec->SetAxisSystem(nullptr),
                             spec->GetGPSName(nullptr),
                             spec->SetGPSName(nullptr),
                             spec->Get3DBoxCorners(nullptr, nullptr, nullptr, nullptr),
                             spec->Get3DBoxMode(nullptr, nullptr),
                             spec->GetNbBreakouts(nullptr),
                             spec->GetNbBrokenLines(nullptr),
                             spec->Set3DClippingObject(nullptr),
                             spec->Get3DClippingObject(nullptr),
                             spec->Get3DClippingType(nullptr),
                             spec->GetRootOccurrence(nullptr)};
  for (std::size_t i = 0; i < std::size(answers); ++i) EXPECT_TRUE(FAILED(answers[i])) << i;
  int count = 7;
  EXPECT_EQ(spec->GetNbBreakouts(&count), S_OK);
  EXPECT_EQ(count, 0);
  EXPECT_EQ(spec->IsDetailClipped(), S_FALSE);
  EXPECT_EQ(spec->Has3DBox(), S_FALSE);
}

// What a user picks is an element in its place, and no link.
TEST_F(ViewFactoryTest, TakesWhatTheUserPicks) {
  VekHandle<VekIUnknownListImpl> picked = new VekIUnknownListImpl;
  picked->Add(0, InContext(assembly.bracket, nullptr));
  VekIDftView_var view, linked;
  ASSERT_EQ(views->CreateFrontView(0, 0, front, picked, view.Receive(), "", 1, nullptr, 0), S_OK);
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(FindOccurrence(assembly.root, {assembly.bracket}), link.Receive());
  picked->RemoveAll();
  picked->Add(0, link);
  ASSERT_EQ(views->CreateFrontView(0, 0, front, picked, linked.Receive(), "", 1, nullptr, 0), S_OK);
  const int edges = VekGetGenerated<VekIHlrView>(view)->GetDrawItemList().Size();
  EXPECT_GT(edges, 10);
  EXPECT_EQ(edges, VekGetGenerated<VekIHlrView>(linked)->GetDrawItemList().Size());
}

// The section knows the face, and its profile is tied to where it sees it. So does the tree, below its mark.
static void ExpectTied(const VekISection_var& section, VekFace* face) {
  VekListValVekISpecObject_var imported;
  section->GetImportedGeometries(imported);
  ASSERT_EQ(imported.Size(), 1);
  VekListPtrVekCell cells;
  VekCntrTopoUtilities::GetTopology(VekIDrwImportedGeometry_var(imported[1])->GetConnector(), cells);
  EXPECT_TRUE(cells.Locate(face));

  const VekIView_var parent = section->GetCalloutView();
  ASSERT_EQ(parent->CreateCallout(section), S_OK);
  VekListValVekISpecObject_var ties;
  VekIDescendants_var(parent->GetCallouts()[parent->GetCallouts().Size()])
      ->GetAllChildren(VekIDbiSynchronizableObject::ClassName(), ties);
  EXPECT_EQ(ties.Size(), 1);

  VekListValVekI2DWFGeometry_var lines, all;
  VekListValVekBaseUnknown_var within, across;
  section->GetSketch()->GetComponents(VekI2DLine::ClassName(), lines);
  section->GetSketch()->GetComponents(VekI2DWFGeometry::ClassName(), all);
  EXPECT_EQ(lines.Size(), 1) << "the face is no part of the profile";
  VekI2DConstraintAnalysis_var(section->GetSketch())->Analyse(all, within, across);
  EXPECT_EQ(within.Size(), face->GetPlane() ? 2 : 1);

  double start[2], end[2];
  VekI2DLine_var(lines[1])->GetEndPoints(start, end);
  const VekMathVector2D along(end[0] - start[0], end[1] - start[1]);
  const VekRawColldouble seen = VekFields(all[all.Size()]).GetDoubles("Coordinates");
  ASSERT_EQ(seen.Size(), 4);
  for (int i : {1, 3}) {
    const double x = seen[i] - start[0], y = seen[i + 1] - start[1];
    EXPECT_NEAR((along.GetX() * y - along.GetY() * x) / along.Norm(), 0, 1e-9);
  }
}

TEST_F(ViewFactoryTest, SectionsRunAlongTheFaceThatTheyWereMadeFrom) {
  VekBody_var body = assembly.bracketPart.GetBody();
  VekListPtrVekFace faces;
  body->GetCells(2, faces);
  int planar = 0, round = 0;
  for (VekFace* face : faces) {
    VekIDftView_var view;
    const VekMathVector direction(0.36, 0.48, 0.8);
    const HRESULT answer = views->CreateSectionViewFromPlanarElement(
        30, 40, 0, InContext(assembly.bracket, face), InContext(assembly.bracket, body), direction,
        view.Receive(), "", VekMathPoint(), VekMathPoint(), 0, nullptr);
    VekPlane_var plane = face->GetPlane();
    EXPECT_EQ(SUCCEEDED(answer), view ? true : false);
    if (!view) continue;
    EXPECT_EQ(PositionOf(view), std::make_pair(30.0, 40.0));
    VekISection_var section = VekIGenerSpec_var(view)->GetSection();
    ASSERT_TRUE(section);
    ++(plane ? planar : round);
    ExpectTied(section, face);
    if (!plane) continue;

    VekMathPlane cut;
    VekMathTransformation placement;
    plane->GetMathPlane(cut);
    VekIMovable_var(assembly.bracket)->GetPosition(placement);
    cut.Transform(placement);
    double o[3], u[3], v[3], ends[2][2];
    VekListValVekI2DWFGeometry_var lines;
    section->GetSketch()->GetComponents("VekI2DLine", lines);
    ASSERT_EQ(lines.Size(), 1);
    VekI2DLine_var(lines[1])->GetEndPoints(ends[0], ends[1]);
    section->GetSketch()->GetAbsoluteAxis(o, u, v);
    for (const auto& end : ends) {
      double at[3];
      for (int i = 0; i < 3; ++i) at[i] = o[i] + u[i] * end[0] + v[i] * end[1];
      EXPECT_NEAR((VekMathPoint(at[0], at[1], at[2]) - cut.GetOrigin()) * cut.GetNormal(), 0, 1e-9);
    }
  }
  EXPECT_GT(planar, 5);
  EXPECT_GT(round, 5);
}

TEST_F(ViewFactoryTest, SectionsFollowTheFaceThatTheyWereMadeFrom) {
  ExamplePart& part = assembly.bracketPart;
  const VekISpecObject_var plate = assembly.bracketPart.plate;
  VekListPtrVekCell top;
  VekPartServices::PickFace(part.body, {5, 30, 10})->GetCells(top);
  ASSERT_EQ(top.Size(), 1);
  VekIDftView_var view;
  ASSERT_EQ(views->CreateSectionViewFromPlanarElement(
                30, 40, 0, InContext(assembly.bracket, top[1]), InContext(assembly.bracket, part.GetBody()),
                {0, 0, -1}, view.Receive(), "", VekMathPoint(), VekMathPoint(), 1, nullptr),
            S_OK);
  const ChangedView shown(view);
  ASSERT_EQ(shown.Status(), VekDftUpToDate);
  VekISection_var section = VekIGenerSpec_var(view)->GetSection();
  auto height = [&] { return ReadSectionProfile(section).segments[0].start.GetZ(); };
  const double before = height();
  VekFields(plate).SetDouble("Length", 7);
  part.Update();
  EXPECT_EQ(section->IsProfileUpToDate(), 0);
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
  shown.Update();
  EXPECT_NEAR(height(), before - 3, 1e-9);
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  VekMathTransformation placement;
  VekIMovable_var(assembly.bracket)->GetPosition(placement);
  VekProductServices::SetPosition(assembly.bracket,
                                  VekMathTransformation(VekMathVector(0, 0, 5)) * placement);
  shown.Update();
  EXPECT_NEAR(height(), before + 2, 1e-9) << "the part was moved";
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  VekGeoFactory_var geometry;
  VekIDrwAccessContainer_var(document->GetSpecContainer())
      ->GetContainer(VekGeoFactory::ClassId(), geometry.ReceiveAny());
  EXPECT_EQ(geometry->GetContainer()->ListMembersHere(VekPlane::ClassName()).Size(), 1)
      << "the one on which the lines are drawn";
}

TEST_F(ViewFactoryTest, ViewsTurnWithTheFaceThatTheyWereMadeFrom) {
  ExamplePart& part = assembly.bracketPart;
  const VekIDftView_var parent = NewFront(100, 100, front, true);
  const auto make = [&](const VekMathPoint& place) {
    VekListPtrVekCell face;
    VekPartServices::PickFace(part.body, place)->GetCells(face);
    VekIDftView* view = parent;  // what a variable holds that served before
    EXPECT_EQ(views->CreateViewFromPlanarFace(300, 150, InContext(assembly.bracket, face[1]),
                                              InContext(assembly.bracket, part.GetBody()), {1, 0, 0}, parent,
                                              &view, "", 1, nullptr, nullptr, 4),
              S_OK);
    VekIDftView_var made;
    *made.Receive() = view;
    return made;
  };
  EXPECT_FALSE(make({50, 0, 5})) << "one would see the parent view again";
  const VekIDftView_var view = make({0, 30, 5});
  ASSERT_TRUE(view);
  EXPECT_EQ(PositionOf(view), std::make_pair(300.0, 100.0)) << "in line with its parent";

  const VekIProjection_var projection = VekIGenerSpec_var(view)->GetProjection();
  const auto sight = [&] { return VekIGenerSpec_var(view)->GetProjectionPlane().GetNormal() * -1; };
  const auto middle = [&] {
    VekMathPoint ends[2];
    VekMathVector direction;
    projection->GetProfile(ends, direction);
    return ends[0] + (ends[1] - ends[0]) / 2;
  };
  const VekMathPoint before = middle();
  EXPECT_LT((sight() - VekMathVector(1, 0, 0)).Norm(), 1e-9);
  VekMathTransformation placement;
  VekIMovable_var(assembly.bracket)->GetPosition(placement);
  const VekMathTransformation turn(VekMathLine(VekMathPoint(), VekMathVector(0, 1, 0)), 0.3);
  VekProductServices::SetPosition(assembly.bracket, turn * placement);
  const ChangedView shown(view);
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
  shown.Update();
  EXPECT_LT((sight() - turn * VekMathVector(1, 0, 0)).Norm(), 1e-9);
  EXPECT_LT(middle().DistanceTo(before), 1e-9) << "its mark turns where it stands";
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
}

TEST_F(ViewFactoryTest, EdgesThatCloseGiveNoAxis) {
  const VekBody_var body = assembly.bracketPart.GetBody();
  VekListPtrVekEdge edges;
  body->GetCells(1, edges);
  int open = 0, closed = 0;
  for (VekEdge* edge : edges) {
    VekIDrwImportedGeometry_var axis;
    factory->CreateProjectedAxis(VekIDrwImportedGeometry::ClassId(), axis.ReceiveAny());
    axis->SetTopology(document->GetSpecContainer(), edge, body, nullptr, nullptr);
    const std::unique_ptr<VekListValVekBaseUnknown_var> lines(
        VekISpecObject_var(axis)->GetImplementationValue());
    ++(lines->Size() ? open : closed);
    LifeCycleObject_var(axis)->remove();
  }
  EXPECT_GT(open, 20);
  EXPECT_GT(closed, 5) << "the rims of its holes";
}

// The bracket stands at (20, 20, 12).
TEST_F(ViewFactoryTest, SectionsRunAlongASketchOfThePart) {
  ExamplePart& part = assembly.bracketPart;
  const VekISketch_var drawn = part.factory->CreateSketch(part.body, {});
  const double start[] = {-50, 30}, end[] = {150, 30}, moved[] = {-50, 10}, movedEnd[] = {150, 10};
  const VekI2DLine_var line = VekI2DWFFactory_var(drawn)->CreateLine(start, end);
  part.Update();
  const int before = sheet->GetViews().Size();
  const VekMathVector sight(0, 1, 0);
  VekIDftView_var view;
  auto create = [&](int mode, VekOmbObjectInContext* profile, bool updateNow) {
    return views->CreateViewFrom3DProfile(70, 60, mode, profile, &sight, view.Receive(), "", updateNow,
                                          nullptr);
  };
  EXPECT_EQ(create(4, InContext(assembly.bracket, drawn), true), E_INVALIDARG);
  EXPECT_EQ(create(0, InContext(assembly.bracket, assembly.bracketPart.plate), true), E_NOINTERFACE);
  EXPECT_EQ(sheet->GetViews().Size(), before);
  ASSERT_EQ(create(0, InContext(assembly.bracket, drawn), true), S_OK);
  EXPECT_EQ(sheet->GetViews().Size(), before + 1);
  EXPECT_EQ(PositionOf(view), std::make_pair(70.0, 60.0));

  const ChangedView shown(view);
  VekISection_var section = VekIGenerSpec_var(view)->GetSection();
  auto place = [&] { return ReadSectionProfile(section).segments[0].start; };
  EXPECT_EQ(place(), VekMathPoint(-30, 50, 12));
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  line->SetEndPoints(moved, movedEnd);
  EXPECT_EQ(shown.Status(), VekDftNotUpToDate);
  shown.Update();
  EXPECT_EQ(place(), VekMathPoint(-30, 30, 12));
  EXPECT_EQ(shown.Status(), VekDftUpToDate);

  ASSERT_EQ(create(1, InContext(assembly.bracket, drawn), false), S_OK);
  EXPECT_EQ(VekIView_var(view)->GetViewType(), 10);
  EXPECT_EQ(sheet->GetViews().Size(), before + 3) << "with the view that shows where it cuts";
}

// The view that it was cut in is gone by the time that they move.
TEST_F(ViewFactoryTest, SectionsFollowASketchWhoseLinesWereDrawnToAndFro) {
  ExamplePart& part = assembly.bracketPart;
  const VekISketch_var drawn = part.factory->CreateSketch(part.body, {});
  const VekI2DWFFactory_var draw = drawn;
  const double start[] = {-50, 10}, step[] = {50, 10}, stepEnd[] = {50, 30}, end[] = {150, 30},
               movedStart[] = {-50, 15}, movedStep[] = {50, 15};
  const VekI2DLine_var first = draw->CreateLine(start, step), second = draw->CreateLine(stepEnd, step);
  draw->CreateLine(stepEnd, end);
  part.Update();
  const VekMathVector sight(0, 1, 0);
  VekIDftView_var view;
  ASSERT_EQ(views->CreateViewFrom3DProfile(70, 60, 0, InContext(assembly.bracket, drawn), &sight,
                                           view.Receive(), "", true, nullptr),
            S_OK);
  first->SetEndPoints(movedStart, movedStep);
  second->SetEndPoints(stepEnd, movedStep);
  ChangedView(view).Update();
  const std::vector<VekMathPoint> expected = {{-30, 35, 12}, {70, 35, 12}, {70, 50, 12}, {170, 50, 12}};
  EXPECT_EQ(ReadSectionProfile(VekIGenerSpec_var(view)->GetSection()).GetPoints(), expected);
}

TEST_F(ViewFactoryTest, SectionsRunAlongAWireOfTheModel) {
  const Bracket& part = assembly.bracketPart;
  VekGeoFactory_var geometry = part.document->GetResultContainer();
  VekCrvLimits limits;
  VekCurve* curve = geometry->CreateLine(VekMathPoint(0, 15, 3), VekMathPoint(50, 15, 3), &limits);
  VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(geometry, nullptr, curve, limits));
  wire->Run();
  VekISpecObject_var set = part.factory->CreateGeometricalSet("Cuts");
  VekISpecObject_var line = part.factory->CreateImport(set, VekBody_var(wire->GetResult()));
  assembly.bracketPart.Update();

  VekIDftView_var view = NewFront(120, 80, front, true);
  VekIGenerSpec_var spec = view;
  const auto count = [&] { return document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size(); };
  const int before = count();
  EXPECT_TRUE(FAILED(spec->CreateSectionFromBody(InContext(assembly.bracket, part.body)))) << "no wire";
  EXPECT_EQ(count(), before);
  ASSERT_EQ(spec->CreateSectionFromBody(InContext(assembly.bracket, line)), S_OK);
  EXPECT_EQ(spec->CreateSectionFromBody(InContext(assembly.bracket, line)), E_UNEXPECTED) << "it has one";

  VekMathTransformation placement;
  VekIMovable_var(assembly.bracket)->GetPosition(placement);
  const SectionProfile profile = *ReadViewRequest(VekIView_var(view)).section;
  ASSERT_EQ(profile.segments.size(), 1u);
  EXPECT_EQ(profile.version, SectionProfile::kCurrentTools) << "an older one would be cut by older rules";
  for (const auto& [x, at] :
       {std::pair(0, profile.segments[0].start), std::pair(50, profile.segments[0].end)}) {
    const VekMathPoint expected = placement * VekMathPoint(x, 15, 3);
    EXPECT_NEAR(at.GetX(), expected.GetX(), 1e-9);
    EXPECT_NEAR(at.GetY(), expected.GetY(), 1e-9);
  }
  EXPECT_FALSE(VekIHlrView_var(VekGetGenerated<VekIHlrView>(view))->IsHlrViewUpToDate());
}

TEST_F(ViewFactoryTest, TiedViewsStandInLineWithTheirReference) {
  VekHandle<VekIUnknownListImpl> bolt = new VekIUnknownListImpl;
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(FindOccurrence(assembly.root, {assembly.firstBolt}), link.Receive());
  bolt->Add(0, link);
  const VekMathPlane side(VekMathPoint(-20, 0, 3), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekIDftView_var whole = NewFront(120, 80, front, true), part;
  ASSERT_EQ(views->CreateFrontView(300, 80, side, bolt, part.Receive(), "", 1, nullptr, 0), S_OK);
  auto heightOnSheet = [](const VekIDftView_var& view) {
    VekDftGenCoordConvertor convertor(view);
    VekMathPoint2D inView;
    double x = 0, y = 0;
    convertor.SpaceToView(VekMathPoint(1, 2, 3), inView);
    convertor.ViewToSheet(inView.GetX(), inView.GetY(), x, y);
    return y;
  };
  EXPECT_GT(std::abs(heightOnSheet(part) - heightOnSheet(whole)), 1) << "each in the middle of its frame";
  EXPECT_EQ(part->SetReferenceView(whole), S_OK);
  EXPECT_NEAR(heightOnSheet(part), heightOnSheet(whole), 1e-9);
  EXPECT_EQ(part->SetReferenceView(nullptr), S_OK);
  EXPECT_GT(std::abs(heightOnSheet(part) - heightOnSheet(whole)), 1);
}

TEST_F(ViewFactoryTest, ClipsViewsToASketch) {
  VekISketchFactory_var sketches = document->GetSpecContainer();
  const double origin[3] = {}, u[3] = {1, 0, 0}, v[3] = {0, 1, 0};
  VekISketch_var sketch = sketches->CreateSketch(origin, u, v);
  double center[2] = {50, 40};
  VekI2DWFFactory_var(sketch)->CreateCircle(center, 30);
  const int before = sheet->GetViews().Size();
  VekIDftView_var view;
  EXPECT_EQ(views->CreateClippingViewFromSketch(10, 20, 0, sketch, nullptr, sources, view.Receive(), "", 1,
                                                nullptr),
            S_OK);
  ASSERT_TRUE(view);
  EXPECT_EQ(VekIView_var(view)->GetViewType(), 11);
  EXPECT_EQ(sheet->GetViews().Size(), before + 1) << "its reference view is gone";
  EXPECT_EQ(PositionOf(view), std::make_pair(10.0, 20.0));
  VekMathBox2D box;
  ASSERT_EQ(VekGetGenerated<VekIHlrView>(view)->GetBox2D(&box), S_OK);
  EXPECT_NEAR(box.GetXMin(), 20, 1e-6);
  EXPECT_NEAR(box.GetYMax(), 70, 1e-6);
  EXPECT_EQ(
      views->CreateClippingViewFromSketch(0, 0, 2, sketch, nullptr, sources, view.Receive(), "", 0, nullptr),
      E_INVALIDARG);
}

TEST_F(ViewFactoryTest, TheLibraryMakesViewsOfLinks) {
  VekIDftIternalGenViewFactory_var internal = sheet;
  VekListValVekIDftLinkableObject links;
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(FindOccurrence(assembly.root, {assembly.bracket}), link.Receive());
  VekIDftView_var view;
  EXPECT_EQ(internal->CreateFrontView(front, links, view.Receive(), "", nullptr), E_INVALIDARG);
  links.Append(link);
  EXPECT_EQ(internal->CreateFrontView(front, links, nullptr, "", nullptr), E_INVALIDARG);
  EXPECT_EQ(internal->CreateFrontView(front, links, view.Receive(), "", assembly.root), S_OK);
  EXPECT_EQ(VekFields(view).GetInteger("PyrVBCreated"), 0);
  EXPECT_EQ(PositionOf(view), std::make_pair(0.0, 0.0));
  VekIPrdObject_var root;
  VekIDftGenViewLinks_var own;
  VekGetGenerated<VekIDftGenView>(view)->GetViewLinks(own.Receive());
  EXPECT_EQ(own->GetRootContext(root.Receive()), S_OK);
  EXPECT_EQ(root, assembly.root);
}

// Without an event, until the next update. Whatever looks for room in the view has its lines drawn before.
TEST_F(ViewFactoryTest, LinesArePrintedInTheColourThatTheyWereJustGiven) {
  const VekIDftView_var view = NewFront(100, 100, front, true);
  const std::string path = testing::TempDir() + "colour.svg";
  for (const bool isMarked : {false, true}) {
    SCOPED_TRACE(isMarked);
    VekIDftView_var section;
    if (isMarked) {
      ASSERT_EQ(views->CreateSectionView(250, 100, VekDrwOffsetSection, {{50, -20}, {50, 40}}, {1, 0, 0},
                                         view, section.Receive(), "", 1, nullptr, 0),
                S_OK);
    }
    VekVisPropertiesValues color;
    color.SetColor(255, isMarked, 0);
    for (const VekIDrawItem_var& line : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList())
      VekIVisProperties_var(line)->SetPropertiesAtt(color, VekPropertyColor, VekGeomLines);
    ASSERT_EQ(VekPrintSheet(sheet, path.c_str()), "");
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    EXPECT_NE(text.str().find(isMarked ? "#ff0100" : "#ff0000"), std::string::npos);
    EXPECT_EQ(text.str().find(isMarked ? "#ff0000" : "#ff0100"), std::string::npos);
  }
}

}  // namespace

VEK_MODULE()
