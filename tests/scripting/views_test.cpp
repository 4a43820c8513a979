// The ways in which scripts make and change views.
#include "platform/drafting/operators.h"
#include "tests/scripting/scripted_sheet.h"
#include "tests/support/settings.h"

// Both lines leave a view behind as the last one. They draw the same.
TEST_F(ScriptedSheet, DrawsTheSameWhicheverWayItIsAsked) {
  // The pairs differ in spelling on purpose, and the differences must not show. A polygon may be
  // left open or repeat its first corner, and a radius of -12 counts as 12. The directions of a
  // section plane may be longer than 1. MakeBreak takes its places from the first and last points,
  // here 60 and 85, so the nines between them do not matter, while AddBreak takes both lines in
  // full.
  const struct {
    const char *name, *made, *defined;
  } cases[] = {
      {"section",
       "sheet.MakeSectionFromPoints(0, 0, [-5, 30, 155, 30], 'SectionView', 'VekOffsetSectionProfile', 1, "
       "top, '', True, properties)",
       "make().DefineSectionFromParent([-5, 30, 155, 30], 'Section', 'Offset', 1, top)"},
      {"stepped section, from the other side",
       "sheet.MakeSectionFromPoints(0, 0, [-5, 30, 60, 30, 60, 10, 155, 10], 'SectionView', "
       "'VekOffsetSectionProfile', 0, top, '', True, properties)",
       "make().DefineSectionFromParent([-5, 30, 60, 30, 60, 10, 155, 10], 'Section', 'Offset', 0, top)"},
      {"angled cut",
       "sheet.MakeSectionFromPoints(0, 0, [-5, 0, 72, 30, 155, 30], 'SectionCut', "
       "'VekAlignedSectionProfile', 1, "
       "top, '', True, properties)",
       "make().DefineSectionFromParent([-5, 0, 72, 30, 155, 30], 'SectionCut', 'Aligned', 1, top)"},
      {"section without parent",
       "sheet.MakeSectionFromPoints(0, 0, [-5, 30, 155, 30], 'SectionView', 'VekOffsetSectionProfile', 1, "
       "top, '', True, properties)",
       "make().DefineSectionOnPlane([-5, 30, 155, 30], 'Section', 'Offset', [0, 0, 0, 2, 0, 0, 0, 3, 0], 1)"},
      {"section of the front view, upwards",
       "sheet.MakeSectionFromPoints(0, 0, [30, -5, 30, 60], 'SectionView', 'VekOffsetSectionProfile', 0, "
       "front, '', True, properties)",
       "sheet.MakeSectionFromSketch(0, 0, [model], [30, -5, 30, 60], 'SectionView', "
       "'VekOffsetSectionProfile', "
       "FRONT, -1, '', True, properties)"},
      {"detail", "sheet.MakeCircularDetailView(0, 0, 72, 20, 12, front, '', True, properties)",
       "make().DefineCircleDetail(72, 20, -12, front)"},
      {"detail within corners",
       "sheet.MakePolygonalDetailView(0, 0, [60, 0, 90, 0, 75, 30], front, '', True, properties)",
       "make().DefinePolygonDetail([60, 0, 90, 0, 75, 30, 60, 0], front)"},
      {"auxiliary view", "sheet.MakeAuxiliaryView(0, 0, 10, 0, 30, 10, 1, front, '', True, properties)",
       "make().DefineProjectionView(10, 0, 30, 10, 1, front)"},
      {"breakout", "make().SetProfileInPlane([0, 0, 40, 0, 40, 25, 0, 25], [50, 30, 10] + FRONT)",
       "make().DefineBreakoutFromProfile([0, 0, 40, 0, 40, 25, 0, 25], [50, 30, 10] + FRONT, [50, -99, 0] + "
       "FRONT)"},
      {"break", "make().MakeBreak([60, 0, 9, 9, 9, 9, 85, 0], 0, 0)",
       "make().AddBreak([60, 0, 60, 10, 85, 0, 85, 10], 1, 0)"},
      {"clipping", "make().SetCircularDetailProfile(72, 20, 12, True)", "make().ClipByCircle(72, 20, 12)"},
      {"clipping of drawn lines", "make().SetPolygonalDetailProfile([60, 0, 90, 0, 75, 30], False)",
       "make().ClipByPolygonAlternate([60, 0, 90, 0, 75, 30])"},
  };
  const std::string update = "\nVekIADrawingGenView.UpdateView(view)";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::string lines[2];
    // The first way is the "made" line and the second the "defined" one. The definitions wait for
    // an update, so both views get one before their lines are read.
    for (int way : {0, 1}) {
      ASSERT_EQ(Run(way ? c.defined : c.made), "");
      VekGetGenerated<VekIDftGenViewUpdate>(LastView())->UpdateView(1);
      lines[way] = LinesOf(LastView());
    }
    EXPECT_EQ(lines[0], lines[1]);
    // Without this, two calls that both did nothing would pass as equal.
    EXPECT_NE(lines[0], LinesOf(front));
    EXPECT_THAT(lines[0], testing::HasSubstr("visible"));
  }
}

// With its properties, and without anything beside it.
TEST_F(ScriptedSheet, AViewMayWaitForItsUpdate) {
  // The calls are left open after their own values. The loop below adds what they have in common:
  // the style, whether to update now, and the properties.
  for (const char* call :
       {"MakeFrontView(0, 0, [model], TOP", "MakeIsometricView(0, 0, [model], TOP",
        "MakeProjectionView(0, 0, front, 1", "MakeAuxiliaryView(0, 0, 10, 0, 30, 10, 1, front",
        "MakeCircularDetailView(0, 0, 72, 20, 12, front",
        "MakePolygonalDetailView(0, 0, [60, 0, 90, 0, 75, 30], front",
        "MakeSectionFromPoints(0, 0, [-5, 30, 155, 30], 'SectionView', 'VekOffsetSectionProfile', 1, top",
        "MakeSectionFromSketch(0, 0, [model], [-5, 30, 155, 30], 'SectionView', 'VekOffsetSectionProfile', "
        "TOP, 1"}) {
    SCOPED_TRACE(call);
    std::string lines[2];
    for (int updatesNow : {0, 1}) {
      // Counted anew for each call, as the views pile up on the sheet. A call may add its own view
      // and no other.
      const int before = sheet->GetViews().Size();
      ASSERT_EQ(Run("properties.SetHiddenLinesMode(1)\nview = sheet." + std::string(call) +
                    (updatesNow ? ", '', True" : ", '', False") +
                    ", properties)\nassert view.GetHiddenLinesMode() == 1"),
                "");
      EXPECT_EQ(sheet->GetViews().Size(), before + 1);
      // For the view that waited this is the first drawing, for the other one a repetition. Both
      // must end with the same lines, hidden ones included, since the properties asked for them.
      VekGetGenerated<VekIDftGenViewUpdate>(LastView())->UpdateView(1);
      lines[updatesNow] = LinesOf(LastView());
    }
    EXPECT_EQ(lines[0], lines[1]);
    EXPECT_THAT(lines[0], testing::HasSubstr("hidden"));
  }
}

TEST_F(ScriptedSheet, UnfoldsAViewToAllSides) {
  std::set<std::string> pictures;
  for (const char* kind : {"0", "1", "2", "3", "4"}) {
    SCOPED_TRACE(kind);
    ASSERT_EQ(Run("sheet.MakeProjectionView(0, 0, front, " + std::string(kind) + ", '', True, properties)"),
              "");
    const VekIView_var made = LastView();
    // The view is a section first and becomes a standard view after that. It has to match one made
    // directly, in its lines and in its type, so nothing of the section may stay behind.
    ASSERT_EQ(Run("view = make()\n"
                  "view.DefineSectionFromParent([-5, 30, 155, 30], 'Section', 'Offset', 1, top)\n"
                  "view.DefineStandardView(front, " +
                  std::string(kind) + ")"),
              "");
    VekGetGenerated<VekIDftGenViewUpdate>(LastView())->UpdateView(1);
    EXPECT_EQ(LinesOf(LastView()), LinesOf(made));
    EXPECT_EQ(LastView()->GetViewType(), made->GetViewType());
    pictures.insert(LinesOf(made));
  }
  // Five kinds must give five different pictures. Comparing the two ways alone would not notice if
  // two kinds looked the same.
  EXPECT_EQ(pictures.size(), 5u);
}

// Also when it was up to date before.
TEST_F(ScriptedSheet, TheNextUpdateShowsWhatWasChanged) {
  for (const char* change : {"SetHiddenLinesMode(1)", "SetSmallestPartSize(5000)", "SetRasterMode(2)",
                             "DefineProjectionPlane(*TOP)", "DefineType8View(*TOP)",
                             "DefineUnfoldedFromDirections(*TOP)", "DefineStandardView(front, 2)"}) {
    SCOPED_TRACE(change);
    // make() draws the view at once, so it is up to date when the change comes.
    ASSERT_EQ(Run(std::string("view = make()\nview.") + change), "");
    const VekIView_var view = LastView();
    // The change by itself redraws nothing, so the view still looks like front.
    EXPECT_EQ(LinesOf(view), LinesOf(front));
    // RunUpdate has to find out that the view is no longer up to date. If a change did not mark it
    // so, the old picture would stay and the next check would fail.
    VekGetGenerated<VekIDftGenViewUpdate>(view)->RunUpdate(1);
    EXPECT_NE(LinesOf(view), LinesOf(front));
  }
}

// A view can be taken from one place only.
TEST_F(ScriptedSheet, DefinesAViewAnew) {
  // Four definitions follow each other on one view, and each has to clear away the one before. The
  // projection keeps top as its reference but has no parent view, while the detail has front as
  // both. The last section runs at 30 and the first at 10, so a leftover of the first would show
  // in the lines.
  ASSERT_EQ(Run(R"(
view = make()
view.DefineSectionFromParent([-5, 10, 155, 10], "Section", "Offset", 1, top)
view.DefineProjectionView(0, 0, 10, 10, 1, top)
assert view.GetReferenceView() == top and view.GetParentView() is None
view.DefineCircleDetail(72, 20, 12, front)
assert view.GetReferenceView() == front == view.GetParentView()
view.DefineSectionFromParent([-5, 30, 155, 30], "Section", "Offset", 1, top)
view.UpdateView()
)"),
            "");
  const std::string section = LinesOf(LastView());
  // Two sections were taken from top, but only the callout of the last may remain, and the detail
  // must leave none in front. This has to be counted before the next view is made, as that one
  // adds a callout to top as well.
  EXPECT_EQ(VekIView_var(top)->GetCallouts().Size(), 1);
  EXPECT_EQ(VekIView_var(front)->GetCallouts().Size(), 0);
  ASSERT_EQ(Run("make().DefineSectionFromParent([-5, 30, 155, 30], 'Section', 'Offset', 1, top)"), "");
  VekGetGenerated<VekIDftGenViewUpdate>(LastView())->UpdateView(1);
  EXPECT_EQ(LinesOf(LastView()), section);
}

TEST_F(ScriptedSheet, MovesAViewWithWhatStandsInLineWithIt) {
  ASSERT_EQ(Run("sheet.MakeProjectionView(0, 0, front, 1, '', True, properties)"), "");
  const auto findPlace = [](const VekIDftView_var& view) {
    double x = 0, y = 0;
    view->GetPosition(x, y);
    return VekMathPoint2D(x, y);
  };
  // Both places are noted before the move, because the view at the side is to be compared by how
  // far it went and not by where it stands.
  const VekMathPoint2D place = findPlace(front), ofSide = findPlace(LastView());
  ASSERT_EQ(Run("front.Move(20, -5)"), "");
  EXPECT_EQ(findPlace(front) - place, VekMathVector2D(20, -5));
  // The view at the side follows by the whole vector, both across and down, although the script
  // moved only front.
  EXPECT_EQ(findPlace(LastView()) - ofSide, VekMathVector2D(20, -5));
}

TEST_F(ScriptedSheet, TakesOverWhatTheSettingsSay) {
  // The parent gets a break first. Whether a section taken from it starts with that break depends
  // on the setting.
  ASSERT_EQ(Run("top.MakeBreak([60, 0, 0, 0, 0, 0, 85, 0], 0, 0)"), "");
  const char kSection[] = R"(
view = make()
view.DefineSectionFromParent([-5, 30, 155, 30], "Section", "Offset", 1, top)
assert view.GetBrokenLineCount() == EXPECTED
)";
  for (int propagates : {0, 1}) {
    // The setting holds until the end of this pass. It must be in force while the script defines
    // the section, as the break is taken over then: 0 leaves the section with no broken line, 1
    // gives it one.
    const TemporarySettings settings{{"GenPropagation", double(propagates)}};
    EXPECT_EQ(Run("EXPECTED = " + std::to_string(propagates) + kSection), "");
  }
}

TEST_F(ScriptedSheet, PutsOperatorsBackWhenTheyAreRemoved) {
  // Kept before anything is changed, to compare with once the operators are gone.
  const std::string whole = LinesOf(front);
  // Break, breakout, clipping and box are put on the same view, so that taking them off also shows
  // whether one disturbs another. Copying the box hands over the box alone: top does not start to
  // clip.
  EXPECT_EQ(Run(R"(
front.MakeBreak([60, 0, 0, 0, 0, 0, 85, 0], 0, 0)
front.SetProfileInPlane([0, 0, 40, 0, 40, 25, 0, 25], [50, 30, 10] + FRONT)
front.SetCircularDetailProfile(20, 20, 60, True)
front.SetBox3D([0, 0, 0, 50, 0, 0, 0, 50, 0, 0, 0, 50])
assert front.GetBrokenLineCount() == 1 and front.GetBreakoutCount() == 1
assert front.IsClipping() and front.HasBox3D()
front.CopyBox3DTo(top)
assert top.HasBox3D() and not top.IsClipping()
)"),
            "");
  EXPECT_NE(LinesOf(front), whole);
  // The counts drop as soon as the operators are removed, before the view is drawn again.
  EXPECT_EQ(Run("front.RemoveBreakView(); front.RemoveBreakout(); front.RemoveDetail()\n"
                "assert not front.GetBrokenLineCount() and not front.GetBreakoutCount() and not "
                "front.IsClipping()"),
            "");
  // The box goes last. The lines can match the old ones only after all four operators are gone and
  // the view has been updated.
  VekGetGenerated<VekIDftGenViewModification>(front)->RemoveBox3D();
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_EQ(LinesOf(front), whole);
}

// Whoever draws the line on by hand finds it tied as if it had been drawn so.
TEST_F(ScriptedSheet, TiesTheLineOfASection) {
  // A line through n points has n - 1 pieces, so four points give three. An offset section also
  // ties the angle at its corners, two for three pieces, while an aligned one has no angles tied.
  // The last two rows use the same points, so that the kind alone makes the difference.
  const struct {
    const char *points, *kind;
    int lines, fixtures, angles;
  } cases[] = {{"[-5, 30, 155, 30]", "Offset", 1, 1, 0},
               {"[-5, 30, 60, 30, 60, 10]", "Aligned", 2, 2, 0},
               {"[-5, 30, 60, 30, 60, 10, 155, 10]", "Offset", 3, 2, 2},
               {"[-5, 30, 60, 30, 60, 10, 155, 10]", "Aligned", 3, 2, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.points) + c.kind);
    ASSERT_EQ(Run("make().DefineSectionFromParent(" + std::string(c.points) + ", 'Section', '" + c.kind +
                  "', 1, top)"),
              "");
    const VekISection_var section = VekIGenerSpec_var(LastView())->GetSection();
    VekListValVekI2DWFGeometry_var lines;
    VekListValVekBaseUnknown_var within, across;
    section->GetSketch()->GetComponents(VekI2DLine::ClassName(), lines);
    // Sorts the constraints of the sketch by how they relate to the lines handed in. The counts
    // below are taken from the first list, "within".
    VekI2DConstraintAnalysis_var(section->GetSketch())->Analyse(lines, within, across);
    EXPECT_EQ(lines.Size(), c.lines);
    auto count = [&](VekSketchConstraintType type) {
      return std::count_if(within.begin(), within.end(),
                           [&](const VekI2DConstraint_var& one) { return one->GetType() == type; });
    };
    EXPECT_EQ(count(VekSketchFixture), c.fixtures);
    EXPECT_EQ(count(VekSketchAngle), c.angles);
    // Starts at 2 because the list counts from 1 and each piece is compared with the one before
    // it. The ends must meet exactly, without a tolerance.
    for (int i = 2; i <= lines.Size(); ++i)
      EXPECT_EQ(VekI2DCurve_var(lines[i - 1])->GetEndPoint(), VekI2DCurve_var(lines[i])->GetStartPoint());
  }
}

// It shows a part of itself then.
TEST_F(ScriptedSheet, MakesAViewADetailOfItself) {
  // front is both the view that changes and the one the detail is taken from. A view does not
  // count as its own reference, so asking for one is refused afterwards.
  ASSERT_EQ(Run("front.DefineCircleDetail(72, 20, 12, front)\nfront.UpdateView()\n"
                "refuses(front.GetReferenceView)"),
            "");
  const std::string lines = LinesOf(front);
  // A new view of the whole model, clipped by the same circle, must show the same lines. The
  // detail therefore has to draw from the model and not from a picture that it is just replacing.
  ASSERT_EQ(Run("top.SetScale(1); view = make(); view.ClipByCircle(72, 20, 12); view.UpdateView()"), "");
  EXPECT_EQ(lines, LinesOf(LastView()));
}
