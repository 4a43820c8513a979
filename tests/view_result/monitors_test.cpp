// When a main view turns, all that was taken from it turns along, and stays in step ever after.
#include <gtest/gtest.h>

#include <map>

#include "platform/drafting/operators.h"
#include "platform/features/services.h"
#include "tests/support/front_view.h"
#include "tests/support/saved_files.h"
#include "view_result/main_view_monitor.h"
#include "view_result/synchro_monitor.h"
#include "view_spec/plane_motion.h"

namespace {

// A front view with an auxiliary view, a detail, and a detail of the auxiliary view.
struct MonitorsTest : testing::Test, FrontViewFixture {
  MonitorsTest() { Derive(front, derived); }

  void Derive(const VekIDftView_var& from, VekIDftView_var (&made)[3]) const {
    const VekMathPlane plane = VekIGenerSpec_var(from)->GetProjectionPlane();
    const VekMathVector sight = plane.GetFirstDirection() * 0.8 + plane.GetSecondDirection() * 0.6;
    views->CreateProjectionView(500, 300, sight, from, made[0].Receive(), "", 1, nullptr, nullptr, 4);
    views->CreateDetailViewFromCircle(100, 300, 0, {60, 20}, 25, from, made[1].Receive(), "", 1, nullptr, 4);
    views->CreateDetailViewFromCircle(100, 500, 0, {20, 20}, 30, made[0], made[2].Receive(), "", 1, nullptr,
                                      4);
  }
  static VekDrwMonitorSynchroCheck Diagnose(const VekIDftView_var& view) {
    VekHandle<VekDrwMonitorSynchro> monitor = new VekDrwMonitorSynchro;
    VekDrwMonitorSynchroCheck check = VekSynchroNotDiagnosed;
    EXPECT_EQ(monitor->InitData(view), S_OK);
    EXPECT_GE(monitor->Diagnose(check), 0);
    return check;
  }
  void ExpectInStep() const {
    for (const VekIDftView_var& view : derived) EXPECT_EQ(Diagnose(view), VekSynchroInStep);
  }
  // The lengths of all lines, rounded, and how many there are of each: whatever order they have.
  static std::map<int, int> Measure(const VekIDftView_var& view) {
    std::map<int, int> lines;
    for (const VekIDrawItem_var& item : Get<VekIHlrView>(view)->GetDrawItemList()) {
      const auto [start, end] = EndsOf(item);
      ++lines[static_cast<int>(std::lround(100 * start.DistanceTo(end)))];
    }
    return lines;
  }
  static VekMathPoint2D PlaceOf(const VekIDftView_var& view) {
    double x = 0, y = 0;
    view->GetPosition(x, y);
    return {x, y};
  }

  VekIDftView_var derived[3];
};

const VekMathPlane kTurned({}, VekMathVector(0.6, 0.8, 0), VekMathVector(0, 0, 1));

}  // namespace

TEST_F(MonitorsTest, AllThatWasTakenFromAMainViewTurnsWithIt) {
  ExpectInStep();
  const VekMathPoint2D place = PlaceOf(derived[0]);
  ASSERT_EQ(Get<VekIDftGenViewModification>(front)->ChangeProjectionPlane(kTurned, true, false), 0);
  ExpectInStep();
  for (const VekIDftView_var& view : derived) {
    EXPECT_EQ(IsUpToDate(view), view == derived[0]) << "the one in line with it is computed, too";
    Get<VekIDftGenViewUpdate>(view)->UpdateView(1);
  }
  ExpectInStep();
  EXPECT_EQ(PlaceOf(derived[0]).DistanceTo(place), 0);

  VekIDftView_var anew = NewView(100, 100, kTurned), ofAnew[3];
  Derive(anew, ofAnew);
  EXPECT_EQ(Measure(front), Measure(anew));
  for (int i = 0; i < 3; ++i) {
    EXPECT_GT(Measure(derived[i]).size(), 2u);
    EXPECT_EQ(Measure(derived[i]), Measure(ofAnew[i])) << i;
  }
}

TEST_F(MonitorsTest, UndoAndReopeningLeaveAllInStep) {
  const VekMathPlane before = VekIGenerSpec_var(derived[2])->GetProjectionPlane();
  VekUndoManager::Begin("Turn");
  EXPECT_EQ(Get<VekIDftGenViewModification>(front)->ChangeProjectionPlane(kTurned, false, false), 0);
  VekUndoManager::Commit();
  ExpectInStep();
  EXPECT_FALSE(LookAlike(VekIGenerSpec_var(derived[2])->GetProjectionPlane(), before));
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  ExpectInStep();
  EXPECT_TRUE(LookAlike(VekIGenerSpec_var(derived[2])->GetProjectionPlane(), before));

  const SavedFiles file("monitors");
  document->Save(file("turned"));
  file.Rename("turned", "other");  // else the open drawing would be the answer
  const VekDocument_var reopened = VekDocument::Open(file("other"));
  int compared = 0;
  for (const VekIDftView_var view : VekISheet_var(VekGetDrawing(reopened)->GetSheets()[1])->GetViews())
    if (VekIGenerSpec_var parameters = view;
        parameters && (parameters->GetDetail() || parameters->GetProjection())) {
      EXPECT_EQ(Diagnose(view), VekSynchroInStep);
      ++compared;
    }
  EXPECT_EQ(compared, 3);
}

TEST_F(MonitorsTest, ViewsThatWereLeftBehindAreBroughtInStep) {
  VekIGenerSpec_var(front)->SetProjectionPlane(kTurned);  // without telling anybody
  for (int i : {0, 1, 2}) {
    SCOPED_TRACE(i);
    const VekIDftView_var& view = derived[i];
    EXPECT_EQ(Diagnose(view), VekSynchroOutOfStep);
    VekHandle<VekDrwMonitorSynchro> monitor = new VekDrwMonitorSynchro;
    VekDrwMonitorSynchroCheck check;
    monitor->InitData(view);
    EXPECT_EQ(monitor->SynchronizeSupportPlanesWithRef(check), S_OK);
    EXPECT_EQ(Diagnose(view), VekSynchroInStep);
    EXPECT_EQ(monitor->SynchronizeSupportPlanesWithRef(check), S_FALSE);
    EXPECT_EQ(monitor->AfterSynchroUpdate(), S_OK);
    EXPECT_TRUE(IsUpToDate(view));
    EXPECT_EQ(monitor->AfterSynchroUpdate(), S_FALSE);
  }
}

TEST_F(MonitorsTest, NeighboursAreComparedByTheirTypes) {
  const VekMathVector right(1, 0, 0), up(0, 0, 1), towards(0, -1, 0);
  const struct {
    int type, referenceType;
    VekMathVector first, second;
    VekDrwMonitorSynchroCheck expected;
  } cases[] = {{VekDrwLeftView, VekDrwFrontView, towards, up, VekSynchroInStep},
               {VekDrwRightView, VekDrwFrontView, -towards, up, VekSynchroInStep},
               {VekDrwTopView, VekDrwFrontView, right, -towards, VekSynchroInStep},
               {VekDrwBottomView, VekDrwFrontView, right, towards, VekSynchroInStep},
               {VekDrwFrontView, VekDrwRightView, towards, up, VekSynchroInStep},
               {VekDrwLeftView, VekDrwFrontView, -towards, up, VekSynchroOutOfStep},
               {VekDrwLeftView, VekDrwTopView, towards, up, VekSynchroNoRule},
               {VekDrwProjectionView, VekDrwFrontView, towards, up, VekSynchroNoRule}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.type << " beside " << c.referenceType);
    const VekIView_var reference = front,
                       view = AddView(300, 100, "Other", VekMathPlane({}, c.first, c.second));
    EXPECT_EQ(Diagnose(view), VekSynchroNothingToCompare);
    VekIDftView_var(view)->SetReferenceView(front);
    view->SetViewType(c.type);
    reference->SetViewType(c.referenceType);
    EXPECT_EQ(Diagnose(view), c.expected);
  }
}
