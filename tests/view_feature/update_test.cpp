// An update that breaks off at any step leaves nothing behind that the next one could stumble over.
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <optional>

#include "links/update_buffer.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/updates.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "preprocessing/software_configuration.h"
#include "startup/view_errors.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/drawings.h"
#include "view_spec/axis_system.h"

namespace {

enum Step { kNone, kBegin, kRetrieval, kResult, kEnd };
Step failing = kNone;
int computed = 0;
std::function<void()> inBetween;  // runs once, while a view is updated

bool HasSoftwareConfiguration() {
  VekOwned<VekSoftwareConfiguration> configuration;
  VekSoftwareConfiguration* copy = nullptr;
  const HRESULT rc = VekDrwGenSoftConfigBuffer::GetDrwGenSoftConfigBuffer()->GetSoftwareConfiguration(&copy);
  configuration.reset(copy);
  return rc == S_OK;
}

void FailAt(Step step) {
  if (failing == step) VekThrow(new VekError(1, "Broken", "Test"));
}

}  // namespace

class FailingApplication : public VekIDftGenViewUpdateTransactions,
                           public VekIDftGenViewUpdateTransactionsInternal {
  VEK_COMPONENT(FailingApplication)
 public:
  HRESULT GetKey(VekUnicodeString& key) override {
    key = "FailingApplication";
    return S_OK;
  }
  HRESULT BeginUpdate(VekDftGenContext*) override {
    FailAt(kBegin);
    return S_OK;
  }
  HRESULT AfterObjectsRetrieval(VekDftGenContext*, VekIDftGenRequestFactory*, Requests&, Requests&,
                                Requests&) override {
    if (auto act = std::exchange(inBetween, nullptr)) act();
    FailAt(kRetrieval);
    return S_OK;
  }
  HRESULT EndUpdate(VekDftGenContext*) override {
    FailAt(kEnd);
    return S_OK;
  }
  HRESULT HasAffectedTheUpdate(VekDftGenContext*, bool& affected) override {
    affected = false;
    return S_OK;
  }
};
VEK_EXTENSION(FailingApplication, VekStandalone, VekNull)
VEK_ANSWERS(FailingApplication, VekIDftGenViewUpdateTransactions)
VEK_ANSWERS(FailingApplication, VekIDftGenViewUpdateTransactionsInternal)
VEK_CREATES(FailingApplication)

// Stands in for the computation of a view, when it is wanted.
class StandInResult : public VekIDrwResult {
  VEK_COMPONENT(StandInResult)
 public:
  static inline bool wanted = false;
  static inline std::optional<ShownBody> shown;
  VekBaseUnknown_var Build() override {
    ++computed;
    EXPECT_TRUE(HasSoftwareConfiguration());
    if (auto act = std::exchange(inBetween, nullptr)) act();
    FailAt(kResult);
    Generate(VekIHlrView_var(GetViewFeature()), *shown);
    return GetViewFeature();
  }
  VekISpecObject_var GetViewFeature() override { return GetImpl(0); }
  bool HasGeneratedResult() override { return VekIHlrView_var(GetImpl(0))->GetDrawItemList().Size() > 0; }
  HRESULT UpdateViewDimensions() override { return S_OK; }
};
static int WantsStandIn(VekBaseUnknown*) {
  return StandInResult::wanted;
}
VEK_EXTENSION(StandInResult, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(StandInResult, VekIDrwResult)
VEK_PRECONDITION(StandInResult, WantsStandIn)

// Stands in for a breakout that follows the model.
class FollowingOperator : public VekIBuild {
  VEK_COMPONENT(FollowingOperator)
 public:
  static inline std::vector<std::string> built;  // with the number of results that were there before
  static inline std::function<void(const VekISpecObject_var&)> act;
  int Build() override {
    const VekISpecObject_var feature = GetImpl(0);
    built.push_back(feature->GetType().ToStdString() + " " + std::to_string(computed));
    if (act) act(feature);
    return 0;
  }
};
VEK_EXTENSION(FollowingOperator, VekDataExtension, "DrwBreakOut")
VEK_ANSWERS(FollowingOperator, VekIBuild)

namespace {

class UpdateTest : public testing::Test, protected DrawingFixture {
 protected:
  ~UpdateTest() override {
    failing = kNone;
    StandInResult::shown.reset();
    UseStandIn(false);
  }
  static void UseStandIn(bool use) {
    static VekMetaClass* real = VekMetaClass::Find("VekDrwViewResult");
    static const auto usual = real->condition;
    real->condition = use ? [](VekBaseUnknown*) { return 0; } : usual;
    StandInResult::wanted = use;
  }
  static void ExpectNothingLeft() {
    EXPECT_FALSE(VekDftGenUpdateBuffer::GetBuffer());
    EXPECT_FALSE(VekDrwGenBufferMgr::GetDrwGenBufferMgr()->IsBufferTypeActivated(VekDrwViewUpdateBuffer));
    EXPECT_FALSE(HasSoftwareConfiguration());
  }
  // While one view's properties serve all items, items say that their values may be kept.
  static bool ArePropertiesCached(const VekIHlrView_var& feature) {
    VekVisPropertiesValues values;
    const VekIHlrView::Items items = feature->GetDrawItemList();
    return items.Size() &&
           VekIVisProperties_var(items[1])->GetPropertiesAtt(values, VekPropertyWidth, VekGeomLines) == 1;
  }

  Assembly assembly;
};

TEST_F(UpdateTest, ErrorsLeaveNothingBehind) {
  ChangedView view(AddView(100, 100, "View"), assembly.root);
  const int edges = view.Feature()->GetDrawItemList().Size();
  ASSERT_GT(edges, 10);
  for (Step step : {kBegin, kRetrieval, kEnd}) {
    SCOPED_TRACE(step);
    failing = step;
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    view.Update();
    ExpectNothingLeft();
    EXPECT_FALSE(ArePropertiesCached(view.Feature()));
    EXPECT_FALSE(view.Feature()->Updating());
    EXPECT_EQ(view.Status(), VekDftNotUpToDate);

    failing = kNone;
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    EXPECT_EQ(view.Update(), 0);
    ExpectNothingLeft();
    EXPECT_EQ(view.Feature()->GetDrawItemList().Size(), edges);
    EXPECT_EQ(view.Status(), VekDftUpToDate);
  }
}

TEST_F(UpdateTest, RunsAroundAnyResult) {
  UseStandIn(true);
  StandInResult::shown = Show(assembly.bracketPart, assembly.root, assembly.bracket);
  computed = 0;
  ChangedView view(AddView(100, 100, "View"), assembly.root);
  EXPECT_EQ(computed, 1);
  EXPECT_GT(view.Feature()->GetDrawItemList().Size(), 10);
  VekISpecObject_var(view.Feature())->Update();
  EXPECT_EQ(computed, 1) << "an unchanged model is not computed again";

  for (bool hasModelChanged : {false, true}) {
    SCOPED_TRACE(hasModelChanged);
    computed = 0;
    failing = kResult;
    if (hasModelChanged) {
      VekFields(assembly.bracketPart.boss).SetDouble("Length", 20);
      assembly.bracketPart.Update();
    }
    view.Update();
    EXPECT_EQ(computed, 1);
    ExpectNothingLeft();
    EXPECT_NE(view.Status(), VekDftUpToDate) << "a failure is no success";

    failing = kNone;
    EXPECT_EQ(VekIDftGenViewUpdate_var(view.Feature())->RunUpdate(0), 0);
    EXPECT_EQ(computed, 2) << "the next update of the drawing tries again";
    EXPECT_GT(view.Feature()->GetDrawItemList().Size(), 10);
    EXPECT_EQ(view.Status(), VekDftUpToDate);
  }
}

TEST_F(UpdateTest, OperatorsFollowTheModelFirst) {
  using Names = std::vector<std::string>;
  UseStandIn(true);
  StandInResult::shown = Show(assembly.bracketPart, assembly.root, assembly.bracket);
  VekIView_var view = AddView(100, 100, "View");
  const VekISpecObject_var feature = VekFields(view).GetFeature("HlrViewattr");
  VekISpecObject_var breakout;
  VekOsmSUHandler("DrwBreakOut").Instanciate(breakout, feature->GetFeatContainer(), "Breakout");
  VekFields(view).AddFeature("Operator", breakout);
  SetAxisSystemOrigin(view, {50, 0, 0});
  computed = 0;
  FollowingOperator::built.clear();
  double origin = 0;
  FollowingOperator::act = [&](const VekISpecObject_var&) {
    origin = VekIGenerSpec_var(view)->GetProjectionPlane().GetOrigin().GetX();
  };
  ChangedView shown(view, assembly.root);
  EXPECT_EQ(std::exchange(FollowingOperator::built, {}), Names{"DrwBreakOut 0"});
  EXPECT_EQ(origin, 50) << "operators stand on the axis system, which comes first";
  EXPECT_EQ(computed, 1);
  VekIDftGenViewUpdate_var(feature)->RunUpdate(0);
  EXPECT_EQ(FollowingOperator::built, Names());
  EXPECT_EQ(computed, 1);

  FollowingOperator::act = [](const VekISpecObject_var& moved) { VekFields(moved).SetDouble("Depth", 5); };
  breakout->SetUpToDate(false);
  VekIDftGenViewUpdate_var(feature)->RunUpdate(0);
  EXPECT_EQ(computed, 2) << "the view follows its operators";

  breakout->SetUpToDate(false);
  FollowingOperator::act = [](const VekISpecObject_var&) {
    VekThrow(new VekError(1, "SectionProfileError", "VekMessageForViewUpdate"));
  };
  EXPECT_EQ(shown.Update(), 0);
  EXPECT_EQ(computed, 3) << "it is drawn with the operator as it was";
  VekListPtr<VekDrwViewError> errors;
  int lost = 0;
  shown.Feature()->GetPossibleGenerationErrors(errors, lost);
  ASSERT_EQ(errors.Size(), 1);
  VekDrwViewError_var error;
  *error.Receive() = errors[1];
  EXPECT_EQ(error->GetMsgId(), "SectionProfileError");
  FollowingOperator::act = nullptr;
}

TEST_F(UpdateTest, LeavesNothingOfTheOldResult) {
  VekIView_var view = AddView(100, 100, "View");
  ChangedView shown(view, assembly.root);
  VekIDftGenView_var parameters = shown.Feature();
  parameters->SetBox3DPoints({0, 0, -50}, {100, 0, -50}, {0, 100, -50}, {0, 0, 50});
  parameters->SetBox3DClipping(0, 0);
  const VekISpecObject_var box = VekIGenerSpec_var(view)->Get3DOperators()[1];
  EXPECT_TRUE(VekFields(box).Has("UpdateNeeded"));
  const VekI2DWFFactory_var geometry = view;
  const VekI2DPoint_var ofUser = geometry->CreatePoint(5, 5), ofOldResult = geometry->CreatePoint(6, 6);
  const VekUnicodeString tag = "GenDrwNotUpdatable";
  VekIOwner_var(ofOldResult)->SetOwnerName(&tag);
  VekProductServices::Remove(assembly.firstBolt);

  shown.Update();
  EXPECT_FALSE(VekFields(box).Has("UpdateNeeded")) << "the view shows what the box leaves";
  VekListValVekBaseUnknown_var points;
  view->ListElements(VekI2DPoint::ClassId(), points);
  ASSERT_EQ(points.Size(), 1);
  EXPECT_TRUE(points[1] == ofUser);
  const VekListValVekISpecObject_var links = VekFields(shown.Feature()).GetFeatures("ProductList");
  EXPECT_GT(links.Size(), 0);
  for (const VekISpecObject_var& link : links)
    EXPECT_EQ(VekIDftGenExternalLink_var(link)->CheckLinks(), S_OK) << "it leads to the bolt that is gone";
}

TEST_F(UpdateTest, InformationsGoWithTheLinesThatTheyAreAbout) {
  const ChangedView shown(AddView(100, 100, "View"), assembly.root);
  auto keep = [](VekBaseUnknown* object) {
    VekIDftGenPersistentBasicInfo_var info;
    VekIDftGenPersistentApplicativeInfoAccess_var(object)->CreatePersistentApplicativeInfo("Costs",
                                                                                           info.Receive());
  };
  auto countKept = [&] {
    const VekFields container(VekFields(shown.Feature()).GetFeature("ApplicativeInfoContainer"));
    return container.GetFeatures("ListOfGenericInfos").Size();
  };
  const int before = countKept();
  keep(shown.Feature());
  for (const VekIDrawItem_var& line : shown.Feature()->GetDrawItemList()) keep(line);
  ASSERT_GT(countKept(), before + 1);
  shown.Update();
  EXPECT_EQ(countKept(), before + 1) << "that of the view itself";
}

TEST_F(UpdateTest, AnAxisSystemDoesNotMoveTheDrawing) {
  VekIView_var view = AddView(100, 70, "View");
  VekISpecObject_var axisSystem;
  factory->CreateAxisSystem(VekISpecObject::ClassId(), axisSystem.ReceiveAny());
  VekISpecObject_var(view)->GetAttribute("AxisSysteme")->SetSpecObject(axisSystem);
  const VekFields origin(axisSystem);
  origin.SetDouble("X_Origin", 50);
  origin.SetDouble("Y_Origin", -20);
  VekIGenerSpec_var parameters = view;
  parameters->SetProjectionPlane(VekMathPlane());
  ASSERT_EQ(parameters->GetProjectionPlane().GetOrigin().GetX(), 50);

  ChangedView shown(view, assembly.root);
  VekMathBox box;
  ASSERT_EQ(shown.Feature()->GetBox3D(&box), S_OK);
  VekMathPoint2D middle;
  double x = 0, y = 0;
  const VekDftGenCoordConvertor convertor(view);
  convertor.SpaceToView(box.GetCenter(), middle);
  convertor.ViewToSheet(middle.GetX(), middle.GetY(), x, y);
  EXPECT_NEAR(x, 100, 1e-9);
  EXPECT_NEAR(y, 70, 1e-9);
}

// Else the first update after the model has grown would cut no more than its old extent.
TEST_F(UpdateTest, SectionsSpanTheWholeModelWhileTheyCut) {
  UseStandIn(true);
  StandInResult::shown = Show(assembly.bracketPart, assembly.root, assembly.bracket);
  VekIView_var view = AddView(100, 100, "View");
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, start[] = {10, 20}, end[] = {20, 20};
  VekISketch_var profile = VekISketchFactory_var(sheet)->CreateSketch(origin, u, v);
  VekI2DLine_var line = VekI2DWFFactory_var(profile)->CreateLine(start, end);
  VekIGenerSpec_var(view)->CreateSection(profile, 0, VekSectionAndBehind, VekMathVector(0, 1, 0), view, 0,
                                         nullptr, nullptr);
  VekISection_var section = VekIGenerSpec_var(view)->GetSection();
  section->SetBoundingBoxDependent(true);
  auto length = [&] {
    double from[2] = {}, to[2] = {};
    line->GetEndPoints(from, to);
    return std::hypot(to[0] - from[0], to[1] - from[1]);
  };
  double whileCutting = 0;
  ChangedView shown(view, assembly.root);
  const double fitted = length();
  EXPECT_LT(fitted, 1000);
  inBetween = [&] { whileCutting = length(); };
  shown.Update();
  EXPECT_GT(whileCutting, 100 * fitted);
  EXPECT_NEAR(length(), fitted, 1e-6);
}

// A drawing that is updated as a whole reaches its views as features, and nobody frames their update.
TEST_F(UpdateTest, ServesFeaturesThatAreUpdatedWithTheirDrawing) {
  ChangedView view(AddView(100, 100, "View"), assembly.root);
  const int edges = view.Feature()->GetDrawItemList().Size();
  VekFields(assembly.bracketPart.holes).SetInteger("Count2", 1);
  assembly.bracketPart.Update();
  EXPECT_EQ(view.Status(), VekDftNotUpToDate);
  VekISpecObject_var(view.Feature())->Update();
  EXPECT_LT(view.Feature()->GetDrawItemList().Size(), edges);
  EXPECT_EQ(view.Status(), VekDftUpToDate);
  ExpectNothingLeft();
  EXPECT_FALSE(ArePropertiesCached(view.Feature()));
}

TEST_F(UpdateTest, MayUpdateAnotherViewOnItsWay) {
  ChangedView view(AddView(100, 100, "View"), assembly.root),
      other(AddView(200, 100, "Other"), assembly.root);
  VekFields(assembly.bracketPart.holes).SetInteger("Count2", 1);
  assembly.bracketPart.Update();
  for (Step step : {kNone, kEnd}) {
    inBetween = [&] {
      failing = step;
      other.Update();
      failing = kNone;
      EXPECT_TRUE(HasSoftwareConfiguration()) << "the outer update goes on with its own";
      EXPECT_TRUE(VekDftGenUpdateBuffer::GetBuffer());
      EXPECT_TRUE(VekDrwGenBufferMgr::GetDrwGenBufferMgr()->IsBufferTypeActivated(VekDrwViewUpdateBuffer));
    };
    EXPECT_EQ(view.Update(), 0);
    EXPECT_FALSE(inBetween);
    ExpectNothingLeft();
    EXPECT_EQ(view.Status(), VekDftUpToDate);
  }
  EXPECT_EQ(other.Update(), 0);
  EXPECT_EQ(view.Feature()->GetDrawItemList().Size(), other.Feature()->GetDrawItemList().Size());
}

TEST_F(UpdateTest, IsUndoneAndRedone) {
  ChangedView view(AddView(100, 100, "View"), assembly.root);
  auto count = [&] { return view.Feature()->GetDrawItemList().Size(); };
  auto width = [&] {
    VekMathBox2D box;
    EXPECT_EQ(view.Feature()->GetBox2D(&box), S_OK);
    return box.GetXMax() - box.GetXMin();
  };
  const int before = count();
  const double narrow = width();
  VekUndoManager::Begin("Longer base");
  VekFields(assembly.bracketPart.holes).SetInteger("Count2", 1);
  assembly.bracketPart.Update();
  view.Update();
  VekUndoManager::Commit();
  const int after = count();
  EXPECT_LT(after, before);

  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(count(), before);
    EXPECT_DOUBLE_EQ(width(), narrow);
    EXPECT_EQ(view.Status(), VekDftUpToDate);
    EXPECT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_EQ(count(), after);
    EXPECT_EQ(view.Status(), VekDftUpToDate);
  }
  EXPECT_EQ(view.Update(), 0);
  EXPECT_EQ(count(), after);

  // A failed update is taken back like any other.
  VekUndoManager::Begin("Failure");
  UseStandIn(true);
  failing = kResult;
  view.Update();
  VekUndoManager::Commit();
  EXPECT_EQ(count(), 0);
  failing = kNone;
  UseStandIn(false);
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(count(), after);
  EXPECT_EQ(view.Status(), VekDftUpToDate);
}

TEST_F(UpdateTest, RemovedEdgesAndViewsComeBackWithAnUndo) {
  ChangedView view(AddView(100, 100, "View"), assembly.root),
      other(AddView(200, 100, "Other"), assembly.root);
  auto count = [&] { return view.Feature()->GetDrawItemList().Size(); };
  const int before = count(), views = sheet->GetViews().Size();
  VekIDrawItem_var item = view.Feature()->GetDrawItemList()[3];
  VekListValVekBaseUnknown_var faces;
  VekFace_var face = item->GetProvFaces(0, 0)[1];
  auto countOfFace = [&] {
    int found = 0;
    for (const VekIDrawItem_var& one : view.Feature()->SearchListDrawItemFromFace(face, nullptr))
      found += one == item;
    return found;
  };
  VekUndoManager::Begin("Delete an edge");
  view.Delete(item);
  VekUndoManager::Commit();
  EXPECT_EQ(count(), before - 1);
  EXPECT_EQ(countOfFace(), 0);
  VekUndoManager::Undo();
  EXPECT_EQ(count(), before);
  EXPECT_EQ(countOfFace(), 1);

  VekIView_var shown = VekISpecObject_var(view.Feature())->GetFather();
  VekUndoManager::Begin("Delete the view");
  VekBaseUnknown_var makeUp = VekFindViewMakeUp(shown);
  VekDibProtectedServices::DeleteSpecAndConnection(makeUp);
  VekDibProtectedServices::DeleteSpecAndConnection(shown);
  VekUndoManager::Commit();
  EXPECT_EQ(sheet->GetViews().Size(), views - 1);
  VekUndoManager::Undo();
  EXPECT_EQ(sheet->GetViews().Size(), views);
  EXPECT_EQ(count(), before);
  EXPECT_EQ(view.Status(), VekDftUpToDate);
  VekFields(assembly.bracketPart.holes).SetInteger("Count2", 1);
  assembly.bracketPart.Update();
  EXPECT_EQ(view.Status(), VekDftNotUpToDate);
  EXPECT_EQ(view.Update(), 0);
  EXPECT_EQ(other.Update(), 0);
  EXPECT_LT(count(), before);
  EXPECT_EQ(count(), other.Feature()->GetDrawItemList().Size());

  // Whoever still holds the feature of a deleted view may ask it for an update.
  VekDibProtectedServices::DeleteSpecAndConnection(VekFindViewMakeUp(shown));
  VekDibProtectedServices::DeleteSpecAndConnection(shown);
  EXPECT_EQ(view.Update(), 1);
  EXPECT_EQ(count(), 0);
  ExpectNothingLeft();
}

TEST(Update, GoesOnAfterSavingAndReopening) {
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "update";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  auto path = [&](const char* name) { return VekUnicodeString((folder / name).string()); };
  auto boxOf = [](const ChangedView& view) {
    VekMathBox2D box;
    EXPECT_EQ(view.Feature()->GetBox2D(&box), S_OK);
    return box;
  };
  auto countWarnings = [](const ChangedView& view) {
    VekListPtr<VekDrwViewError> warnings;
    int lost = 0;
    view.Feature()->GetPossibleGenerationErrors(warnings, lost);
    for (VekDrwViewError* warning : warnings) warning->Release();
    return warnings.Size();
  };
  int edges = 0;
  VekMathBox2D box;
  {
    DrawingFixture drawing;
    Assembly assembly;
    ChangedView view(drawing.AddView(100, 100, "View"), assembly.root);
    edges = view.Feature()->GetDrawItemList().Size();
    box = boxOf(view);
    VekDrwViewUpdateError_var warning = new VekDrwViewUpdateError("EmptyViewWng", "VekMessageForViewUpdate");
    warning->SetInformationOnErrorType(VekErrorWarning);
    view.Feature()->BeginUpdate();
    VekIDftGenUpdateErrorLog_var(view.Feature())->AddError(warning);
    view.Feature()->EndUpdate();
    assembly.bracketPart.document->Save(path("bracket.part"));
    assembly.boltPart.document->Save(path("bolt.part"));
    assembly.basePart.document->Save(path("base.part"));
    assembly.document->Save(path("assembly.product"));
    drawing.document->Save(path("drawing"));
  }
  VekDocument_var drawing = VekDocument::Open(path("drawing"));
  VekListValVekISpecObject_var views = VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])->GetViews();
  ChangedView view(VekIView_var(views[views.Size()]));
  EXPECT_EQ(view.Feature()->GetDrawItemList().Size(), edges);
  EXPECT_DOUBLE_EQ(boxOf(view).GetXMax(), box.GetXMax());
  EXPECT_EQ(view.Status(), VekDftUpToDate);
  VekIDftGenViewUpdate_var(view.Feature())->RunUpdate(0);
  EXPECT_EQ(countWarnings(view), 1) << "what is shown still lacks the same";

  VekDocument_var part = VekDocument::Open(path("base.part"));
  VekISpecObject_var root = VekIPrtContainer_var(part->GetSpecContainer())->GetPart();
  VekListValVekISpecObject_var features;
  VekDbiProtectedServices::GetAllChildrenLike(root, "VekISpecObject", features);
  for (const VekISpecObject_var& feature : features)
    if (VekFields(feature).IsSet("Diameter")) VekFields(feature).SetDouble("Diameter", 20);
  root->Update();
  EXPECT_EQ(view.Status(), VekDftNotUpToDate);
  EXPECT_EQ(view.Update(), 0);
  EXPECT_EQ(countWarnings(view), 0);
  EXPECT_EQ(view.Status(), VekDftUpToDate);
  EXPECT_DOUBLE_EQ(boxOf(view).GetXMax(), box.GetXMax());
}

// The curves of old results go with them, or with the undo that could bring them back.
TEST(Update, LetsTheOldCurvesGo) {
  DrawingFixture drawing;
  Assembly assembly;
  ChangedView view(drawing.AddView(100, 100, "View"), assembly.root);
  const VekContainer_var geometry = drawing.document->GetResultContainer();
  const int edges = view.Feature()->GetDrawItemList().Size();
  auto savedSize = [&] {
    return VekContainer_var(drawing.document->GetSpecContainer())->Save().size() + geometry->Save().size();
  };
  auto countCurves = [&] { return geometry->ListMembersHere("VekPCurve").Size(); };
  auto countDrawn = [&] {
    int drawn = 0;
    for (const VekIDrawItem_var& item : view.Feature()->GetDrawItemList())
      drawn += item->GetGeom() != nullptr;
    return drawn;
  };
  const std::size_t size = savedSize();
  for (int i = 0; i < 30; ++i) view.Update();
  EXPECT_LE(countCurves(), 2 * edges);
  EXPECT_LE(savedSize(), size * 1.02);
  EXPECT_EQ(countCurves(), edges);

  VekUndoManager::Begin("Update");
  view.Update();
  VekUndoManager::Commit();
  EXPECT_LE(savedSize(), size * 1.02);
  for (auto* step : {&VekUndoManager::Undo, &VekUndoManager::Redo, &VekUndoManager::Undo}) {
    ASSERT_EQ(step(), S_OK);
    savedSize();  // saving takes nothing away that another step needs
    EXPECT_EQ(countDrawn(), edges);
  }
  view.Update();
  savedSize();
  EXPECT_EQ(countCurves(), edges);

  // A copy has the same curves until one of both is updated.
  for (int i = 0; i < 5; ++i) {
    const VekIDftView_var original = VekISpecObject_var(view.Feature())->GetFather();
    const std::vector<VekIDftView_var> copies = Copy(drawing, {original});
    ASSERT_EQ(copies.size(), 1u);
    view.Update();
    savedSize();
    VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(copies[0]));
  }
  view.Update();
  savedSize();
  EXPECT_EQ(countCurves(), 2 * edges) << "the clipboard has those of the last copy";
}

}  // namespace

VEK_MODULE()
