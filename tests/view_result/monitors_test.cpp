// When a main view turns, all that was taken from it turns along, and stays in step ever after.
#include <gtest/gtest.h>

#include "platform/drafting/operators.h"
#include "platform/features/services.h"
#include "platform/part/features.h"
#include "platform/products/assembly.h"
#include "tests/support/dump.h"
#include "tests/support/front_view.h"
#include "tests/support/saved_files.h"
#include "view_result/main_view_monitor.h"
#include "view_result/synchro_monitor.h"
#include "view_spec/plane_motion.h"

namespace {

// A front view with an auxiliary view, a detail, a detail of the auxiliary view, and a stepped section.
struct MonitorsTest : testing::Test, FrontViewFixture {
  // The four are taken before a test body runs, so a test that calls TieFrontToAxisSystem ties the
  // front view to its axis system only after they exist.
  MonitorsTest() { Derive(front, derived); }

  // Fills the array in order, because made[2] is a detail of made[0] and needs that view to exist.
  // Its directions come from the plane of the view it is given, so calling it on a fresh view with
  // the same plane yields a set that can be compared with the first one by one.
  void Derive(const VekIDftView_var& from, VekIDftView_var (&made)[4]) const {
    const VekMathPlane plane = VekIGenerSpec_var(from)->GetProjectionPlane();
    // With unit axes at right angles the length is the root of 0.64 + 0.36, which is 1. The slant
    // means that both axes of the parent's plane count.
    const VekMathVector sight = plane.GetFirstDirection() * 0.8 + plane.GetSecondDirection() * 0.6;
    views->CreateProjectionView(500, 300, sight, from, made[0].Receive(), "", 1, nullptr, nullptr, 4);
    views->CreateDetailViewFromCircle(100, 300, 0, {60, 20}, 25, from, made[1].Receive(), "", 1, nullptr, 4);
    views->CreateDetailViewFromCircle(100, 500, 0, {20, 20}, 30, made[0], made[2].Receive(), "", 1, nullptr,
                                      4);
    // The profile runs up at 50, across at 10 and up again at 80, which gives two parallel cuts
    // that lie 30 apart.
    views->CreateSectionView(400, 250, 0, {{50, -10}, {50, 10}, {80, 10}, {80, 60}},
                             plane.GetFirstDirection(), from, made[3].Receive(), "", 1, nullptr, 4);
  }
  // Each question gets its own monitor, so nothing is carried over in it from an earlier one. The
  // answer starts as not diagnosed, so a call that leaves it untouched cannot pass for in step.
  // S_FALSE is accepted as well as S_OK, and negative results count as failures.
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
  // Those that were taken from it before do not follow that one.
  void TieFrontToAxisSystem() {
    const VekISpecObject_var axes =
        assembly.bracketPart.factory->CreateAxisSystem(assembly.bracketPart.body, {10, 0, 5});
    assembly.bracketPart.Update();
    VekIDftLinkableObject_var link;
    // The axis system is linked at its place in the assembly, the bracket under the root, and the
    // part has been updated before the link is built.
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(axes), assembly.root, {assembly.bracket},
                                        nullptr, link.Receive());
    EXPECT_EQ(VekIGenerSpec_var(front)->SetAxisSystemLink(link), S_OK);
  }
  VekIDftView_var derived[4];
};

// The second direction stays along z and the first is a unit vector, as 0.36 + 0.64 is 1. Compared
// with a first direction along x, this is a turn of about 53.13 degrees about z, so it falls on no
// axis of the model.
const VekMathPlane kTurned({}, VekMathVector(0.6, 0.8, 0), VekMathVector(0, 0, 1));

}  // namespace

TEST_F(MonitorsTest, AllThatWasTakenFromAMainViewTurnsWithIt) {
  // One after the other: once the view has an axis system, its origin stays where that is.
  const VekMathPoint away(10, 20, 5);
  const struct {
    const char* name;
    VekMathPlane plane;
    bool movesOrigin, hasAxisSystem;
  } cases[] = {{"about the model's origin", kTurned, false, false},
               {"onto another origin", {away, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)}, true, true},
               {"about that one", {away, VekMathVector(0.6, 0.8, 0), VekMathVector(0, 0, 1)}, false, true}};
  ExpectInStep();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The cases build on each other, as the same front view turns three times. Only the second
    // asks for the origin to move; the third finds it already at (10, 20, 5) and turns about it.
    ASSERT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(c.plane, true,
                                                                                        c.movesOrigin),
              0);
    ExpectInStep();
    // All planes have turned by now, but only the auxiliary view and the section have new lines.
    // The two details stay out of date until they are updated here, even the one whose parent was
    // computed along with the front view.
    for (const VekIDftView_var& view : derived) {
      EXPECT_EQ(IsUpToDate(view), view == derived[0] || view == derived[3])
          << "those in line with it are computed, too";
      VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    }
    ExpectInStep();

    // Views made from scratch on the final plane show what the turned ones should look like. If a
    // turn left anything of the old plane behind, the dumps would differ.
    const VekIDftView_var anew = NewView(100, 100, c.plane, c.hasAxisSystem);
    VekIDftView_var ofAnew[4];
    Derive(anew, ofAnew);
    EXPECT_EQ(Dump(front), Dump(anew));
    for (int i = 0; i < 4; ++i) {
      // Two empty views would have equal dumps, so each must show some lines before the comparison
      // means anything.
      EXPECT_GT(CountLines(derived[i]), 2);
      EXPECT_EQ(Dump(derived[i]), Dump(ofAnew[i])) << i;
    }
  }
}

TEST_F(MonitorsTest, ViewsThatWereTakenFromOthersDoNotTurnByThemselves) {
  for (const VekIDftView_var& view : derived) {
    const VekMathPlane before = VekIGenerSpec_var(view)->GetProjectionPlane();
    // The result of the call is not looked at. What counts is that the plane is the same
    // afterwards.
    VekGetGenerated<VekIDftGenViewModification>(view)->ChangeProjectionPlane(kTurned, false, false);
    EXPECT_TRUE(LookAlike(VekIGenerSpec_var(view)->GetProjectionPlane(), before));
  }
  ExpectInStep();
}

// Standing in line with a view is not being taken from it.
TEST_F(MonitorsTest, DerivedViewsFollowTheirParentWhereverTheyStand) {
  const VekMathPlane above({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const VekIDftView_var other = NewView(100, 400, above, false, false);
  std::vector<VekMathPlane> before;
  for (const VekIDftView_var& view : derived) {
    // This changes only which view they stand in line with. The view each was taken from stays the
    // same, so they are still in step although the other view has a different plane.
    ASSERT_EQ(view->SetReferenceView(other), S_OK);
    before.push_back(VekIGenerSpec_var(view)->GetProjectionPlane());
  }
  ExpectInStep();
  VekGetGenerated<VekIDftGenViewModification>(other)->ChangeProjectionPlane(kTurned, false, false);
  for (int i = 0; i < 4; ++i)
    EXPECT_TRUE(LookAlike(VekIGenerSpec_var(derived[i])->GetProjectionPlane(), before[i])) << i;
  // The front view now gets the plane that the other one had at first. The derived views follow
  // it, while the other view must keep the turn it was given before.
  VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(above, false, false);
  ExpectInStep();
  EXPECT_TRUE(LookAlike(VekIGenerSpec_var(other)->GetProjectionPlane(), kTurned));
}

TEST_F(MonitorsTest, PlanesThatAreNoneChangeNothing) {
  const double none = std::nan("");
  const std::string before = Dump(front);
  // In turn, the origin is not a number, a direction is not a number, the directions are opposite
  // and span no plane, and the directions have a product of 0.3 and so are not at right angles.
  // Both flags are true, so the origin would be taken over too if a plane were accepted.
  for (const VekMathPlane& plane :
       {VekMathPlane({none, 0, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)),
        VekMathPlane({}, VekMathVector(none, 0, 0), VekMathVector(0, 0, 1)),
        VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(-1, 0, 0)),
        VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0.3, 0, 1))})
    EXPECT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(plane, true, true),
              E_INVALIDARG);
  EXPECT_EQ(Dump(front), before);
  ExpectInStep();
}

// The frame stays where the view shows it, though both were drawn from other origins.
TEST_F(MonitorsTest, FramesOfDetailsTurnAboutTheOriginOfTheirParent) {
  TieFrontToAxisSystem();
  VekHandle<VekIDftGenToolBox> toolbox;
  VekInstantiateComponent("VekDftGenerativeToolBoxImpl", VekIDftGenToolBox::ClassId(), toolbox.ReceiveAny());
  // The center is a point in space, so it is converted with the front view's plane as it is at the
  // time of the call. The convertor is built anew each time, and the second call measures with the
  // turned plane.
  const auto findFrame = [&] {
    VekMathPoint center;
    VekMathPoint2D shown;
    double radius = 0;
    EXPECT_EQ(toolbox->GetDetailCircle(VekIView_var(derived[1]), &center, &radius, 0, nullptr, nullptr),
              S_OK);
    VekDftGenCoordConvertor(front).SpaceToView(center, shown);
    return shown;
  };
  const VekMathPoint2D before = findFrame();
  VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(kTurned, false, false);
  EXPECT_LT(findFrame().DistanceTo(before), 1e-6);
}

// What users drew in them would move away from the model.
TEST_F(MonitorsTest, ViewsKeepTheirOriginWhenTheirParentTurnsAboutAnother) {
  TieFrontToAxisSystem();
  // The axis system is at (10, 0, 5) in the bracket's part, away from the origin the derived views
  // were drawn from. They take over the directions, but their origins are still at zero after an
  // update.
  VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(kTurned, true, false);
  for (const VekIDftView_var& view : derived) {
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    EXPECT_LT(VekIGenerSpec_var(view)->GetProjectionPlane().GetOrigin().DistanceTo({}), 1e-6);
  }
  ExpectInStep();
}

TEST_F(MonitorsTest, UndoAndReopeningLeaveAllInStep) {
  // This is the detail of the auxiliary view, two steps away from the front view, so the turn and
  // its undoing both have to pass through another view to reach it.
  const VekMathPlane before = VekIGenerSpec_var(derived[2])->GetProjectionPlane();
  VekUndoManager::Begin("Turn");
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(kTurned, false, false),
            0);
  VekUndoManager::Commit();
  ExpectInStep();
  // Without this check, an undo that did nothing would pass after a turn that did nothing.
  EXPECT_FALSE(LookAlike(VekIGenerSpec_var(derived[2])->GetProjectionPlane(), before));
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  ExpectInStep();
  EXPECT_TRUE(LookAlike(VekIGenerSpec_var(derived[2])->GetProjectionPlane(), before));

  const SavedFiles file("monitors");
  file.Save(assembly);
  document->Save(file("turned"));
  file.Rename("turned", "other");  // else the open drawing would be the answer
  const VekDocument_var reopened = VekDocument::Open(file("other"));
  // The loop picks views by having a detail, a projection or a section. One that lost its tie in
  // the file would be skipped silently, which the count of four at the end brings to light.
  int compared = 0;
  for (const VekIDftView_var view : VekISheet_var(VekGetDrawing(reopened)->GetSheets()[1])->GetViews())
    if (VekIGenerSpec_var parameters = view;
        parameters && (parameters->GetDetail() || parameters->GetProjection() || parameters->GetSection())) {
      EXPECT_EQ(Diagnose(view), VekSynchroInStep);
      ++compared;
    }
  EXPECT_EQ(compared, 4);
}

TEST_F(MonitorsTest, ViewsThatWereLeftBehindAreBroughtInStep) {
  VekIGenerSpec_var(front)->SetProjectionPlane(kTurned);  // without telling anybody
  // The order matters, as derived[2] is taken from derived[0], which has been brought in step by
  // the time its turn comes.
  for (int i : {0, 1, 2, 3}) {
    SCOPED_TRACE(i);
    const VekIDftView_var& view = derived[i];
    EXPECT_EQ(Diagnose(view), VekSynchroOutOfStep);
    VekHandle<VekDrwMonitorSynchro> monitor = new VekDrwMonitorSynchro;
    VekDrwMonitorSynchroCheck check;
    monitor->InitData(view);
    EXPECT_EQ(monitor->SynchronizeSupportPlanesWithRef(check), S_OK);
    EXPECT_EQ(Diagnose(view), VekSynchroInStep);
    // S_OK tells that planes were changed and S_FALSE that there was nothing to do.
    // AfterSynchroUpdate answers in the same way, and after its first call the view is up to date.
    EXPECT_EQ(monitor->SynchronizeSupportPlanesWithRef(check), S_FALSE);
    EXPECT_EQ(monitor->AfterSynchroUpdate(), S_OK);
    EXPECT_TRUE(IsUpToDate(view));
    EXPECT_EQ(monitor->AfterSynchroUpdate(), S_FALSE);
  }
}

TEST_F(MonitorsTest, NeighboursAreComparedByTheirTypes) {
  // These are the axes as seen in the front view. A plane's first direction crossed with its
  // second points to the viewer: for the left view, (0, -1, 0) with (0, 0, 1) gives (-1, 0, 0), so
  // it is seen from the left. The case that is out of step has the first direction reversed and
  // looks from the right.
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
    // A view without a reference has nothing to be compared with, whatever its plane is. The types
    // are set only afterwards, since the rule is chosen by both of them.
    EXPECT_EQ(Diagnose(view), VekSynchroNothingToCompare);
    VekIDftView_var(view)->SetReferenceView(front);
    view->SetViewType(c.type);
    reference->SetViewType(c.referenceType);
    EXPECT_EQ(Diagnose(view), c.expected);
  }
}

TEST_F(MonitorsTest, NeighboursOfViewsThatAreTurnedOnTheirSheetAreInStep) {
  VekIDftView_var before, after;
  auto unfold = [&](VekIDftView_var& view) {
    views->CreateUnfoldedViewFromReference(400, 300, VekDrwLeftView, front, view.Receive(), "", 0, nullptr,
                                           4);
    return Diagnose(view);
  };
  EXPECT_EQ(unfold(before), VekSynchroInStep);
  // The front view turns by 30 degrees on the sheet, which leaves its projection plane alone. So
  // the neighbour made before and the one made after are both in step.
  front->SetAngle(VekPI / 6);
  EXPECT_EQ(unfold(after), VekSynchroInStep);
  EXPECT_EQ(Diagnose(before), VekSynchroInStep) << "it keeps its plane";
}
