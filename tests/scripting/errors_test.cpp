// What a script is told, and what is left of an operation that failed.
#include <filesystem>

#include "platform/runtime/scripting.h"
#include "tests/scripting/scripted_sheet.h"

using testing::HasSubstr;

TEST_F(ScriptedSheet, SaysWhereAndWhyAScriptStopped) {
  const struct {
    const char *script, *said;
  } cases[] = {
      {"x = 1\nfront.MakeSauce()", ", line 8: AttributeError: <View.3> has no operation MakeSauce."},
      {"front.SetScael(2)", "AttributeError: <View.3> has no operation SetScael, but SetScale."},
      {"front.SetScale('large')", ", line 7: Value 1 of SetScale, scale, must be a number, and not 'large'."},
      {"front.SetScale()", ", line 7: SetScale was not given scale."},
      {"front.SetScale(1, 2)", ", line 7: SetScale takes 1 value, and was given 2."},
      {"front.SetScale(1, scale=2)", ", line 7: SetScale takes 1 value, and was given 2."},
      {"front.SetScale(size=2)", ", line 7: SetScale was not given scale."},
      {"front.SetScale(scale=0)",
       ", line 7: SetScale refuses: the scale must be greater than 0. It was given (0)."},
      {"sheet.MakeCircularDetailView(1, 2, 3, 4, 5, model, '', False, properties)",
       "Value 6 of MakeCircularDetailView, reference, must be a view, and not <"},
      {"def f():\n  front.RemoveBreakView()\nf()",
       ", line 8: RemoveBreakView refuses: the view has no break."},
      {"sheet.MakeFrontView(0, 0, [model], [1, 0, 0], '', False, properties)",
       "MakeFrontView refuses: directions must hold 6 numbers, and not 3. It was given (0, 0, [<"},
      {"front.SetProfileInPlane([0, 0, 40, 0, 40, 25], [50, 30, 10] + TOP)",
       ": the plane runs along the line of"},
      {"front.DefineBreakoutFromProfile([0, 0, 40, 0, 40, 25], [50, 30, 10] + FRONT, [50, 0, 0] + TOP)",
       ": the plane runs along the line of sight"},
      {"links = front.GetViewLinks(); links.GetFirstLink(); links.GetNextLink()",
       "GetNextLink refuses: there are no more links."},
      {"refuses(properties.GetFilletRep)\n"  // whose reason is none of the next one
       "sheet.MakeAuxiliaryView(0, 0, 1e300, 0, 0, 0, 0, front, '', True, properties)",
       "MakeAuxiliaryView refuses: it can't be done with these values. It was given (0, 0, 1e+300"},
      {"VekIADrawingGenView.UpdateView(sheet)", "has no operation VekIADrawingGenView.UpdateView."},
      {"VekIADrawingGenView.UpdateView()", "needs an object"},
      {"front.SetScale(", ", line 7: '(' was never closed."},
      {"print(frnt)", ", line 7: NameError: name 'frnt' is not defined."},
      {"raise SystemExit('No more paper')", ": SystemExit: No more paper."},
      {"import sys; sys.exit(3)", ": SystemExit: 3."},
      {"import sys; sys.exit()", ""},
      {"import json; json.loads('{')", ", line 7: JSONDecodeError: "},
      {"import sys; assert sys.stdout.encoding == 'utf-8', sys.stdout.encoding", ""},
      {"class PartMissing(Exception):\n  def __str__(self): return 'no part ' + 7\nraise PartMissing()",
       ", line 9: PartMissing."},
      {"class Odd:\n  def __eq__(self, other): raise PartMissing()\nimport sys; sys.exit(Odd())",
       ", line 9: SystemExit: <"},
      {"class Odd(type):\n  @property\n  def __name__(self): raise KeyError()\n"
       "class NoPaper(Exception, metaclass=Odd): pass\nraise NoPaper('A3')",
       ", line 11: NoPaper: A3."},
      {"class Left(SystemExit):\n  @property\n  def code(self): raise KeyError()\nraise Left()",
       ", line 10: Left."},
      {"raise ValueError('\\udcff')", R"(, line 7: ValueError: \udcff.)"},
      {"front.SetStyleName('\\udcff')",
       R"(Value 1 of SetStyleName, name, must be a text, and not '\udcff'.)"},
      {"front.SetPolygonalDetailProfile([(0, 0), (9, 0), (9, 9)], True)",
       "must be a list of numbers, and not [(0, 0), (9, 0), (9, 9)]. Write all of them in one row."},
      {"front.SetStyleName('x' * 40 + 'ü' * 20)",
       ": there is no view style of this name. It was given ('xxx"},
      {"eval('(')", ", line 7: SyntaxError: "},
  };
  for (const auto& c : cases) {
    const std::string said = Run(c.script);
    EXPECT_THAT(said, HasSubstr(c.said)) << c.script;
    EXPECT_EQ(said.empty(), !*c.said) << said;
  }
  EXPECT_THAT(VekRunPython("/no/such/script.py", {}).ToStdString(), HasSubstr("can't be read. Choose"));
}

// The reason comes from whoever found the fault, down to the analysis of profiles.
TEST_F(ScriptedSheet, SaysWhatWouldBeRight) {
  const struct {
    const char *call, *reason;
  } cases[] = {
      {"sheet.SetScale(-1)", "the scale must be greater than 0"},
      {"sheet.MakeFrontView(0, 0, [], FRONT, '', True, properties)", "objects is empty"},
      {"sheet.MakeFrontView(0, 0, [sheet], FRONT, '', True, properties)", "objects must hold products"},
      {"sheet.MakeFrontView(0, 0, [model], [1, 0, 0, 1, 1, 0], '', True, properties)",
       "the two directions are not square"},
      {"sheet.MakeFrontView(0, 0, [model], FRONT, 'No style', True, properties)",
       "there is no view style of this name"},
      {"cut([0, 30, 50, 30, 99, 9])", "an offset section turns by right angles"},
      {"cut([0, 30, 50, 30, 20, 30])", "the line folds back"},
      {"cut([5, 5, 5, 5])", "the line ends where it begins"},
      {"cut([0, 30, 2e9, 30])", "the points lie too far away"},
      {"clip([0, 0, 10, 10, 10, 0, 0, 10])", "the outline crosses itself"},
      {"clip([0, 0, 5, 5, 10, 10])", "the outline encloses nothing"},
      {"clip([0, 0, 20, 0, 20, 20]); clip([0, 0, 20, 0, 20, 20])",
       "the view is a detail, or clipped already"},
      {"front.MakeBreak([20, 0, 0, 0, 0, 0, 900, 0], 0, 0)", "a break begins and ends within"},
      {"front.MakeBreak([-15, 0, 0, 0, 0, 0, 200, 0], 0, 0)", "a break begins and ends within"},
      {"front.AddBreak([20, 0, 20, 9, 40, 0, 40, 9], 1, 1)", "one of dx and dy must be 0"},
      {"front.CopyBreakoutsTo(top)", "the view has no breakout"},
      {"front.CopyBox3DTo(top)", "the view has no box"},
      {"front.CopyBox3DTo(front)", "the other view is the same one"},
      {"front.SetBox3D([0] * 12)", "two corners are the same"},
      {"front.GetReferenceView()", "the view was taken from no other one"},
      {"front.get_ReferenceView()", "the view stands in line with no other one"},
      {"front.GetAxisSystemReference()", "the view is tied to no axis system"},
      {"front.GetStyleName()", "the view has no style"},
      {"front.GetLinkObjects(7)", "the number of the last link is 1"},
      {"front.SetLink([sheet])", "objects must hold products, or"},
      {"front.SetGenerativeParameters(7)", "the mode must be 0, 1 or 2"},
      {"model.GetItem(99)", "the number of the last item is 4"},
      {"model.GetItem('Nut')", "there is no item of this name"},
      {"front.GetItem(1)", "it consists of nothing"},
      {"properties.GetRasterMode()", "it was never set"},
      {"properties.SetBckColorPropertyForOp(True, [1, 2, 999])", "red, green and blue go from 0 to 255"},
      {"material.CreateHatchingPattern('', 1, 0, 0, [1], [1], [1.5], [0])", "thicknesses must hold whole"},
      {"material.CreateHatchingPattern('', 1, 0, 0, [0], [1], [1], [0])", "a pitch must be 0.01 mm or more"},
  };
  const std::string calls =
      "def cut(points): sheet.MakeSectionFromPoints(0, 0, points, 'SectionView', 'VekOffsetSectionProfile',\n"
      "                                             1, top, '', True, properties)\n"
      "def clip(points): front.SetPolygonalDetailProfile(points, True)\n";
  for (const auto& c : cases)
    EXPECT_THAT(Run("front.RemoveDetail()\n" + calls + c.call),
                HasSubstr(std::string(" refuses: ") + c.reason))
        << c.call;
}

// The user may be in a folder of downloads.
TEST_F(ScriptedSheet, RunsModulesFromItsOwnFolderAlone) {
  namespace fs = std::filesystem;
  const fs::path folder = fs::path(testing::TempDir()) / ("modules_" + std::to_string(getpid())),
                 own = folder / "own", foreign = folder / "foreign", before = fs::current_path();
  fs::create_directories(own);
  fs::create_directories(foreign);
  std::ofstream(foreign / "stranger.py") << "raise SystemExit('a stranger ran')";
  std::ofstream(own / "neighbour.py") << "";
  std::ofstream(own / "script.py") << "import sys; sys.dont_write_bytecode = True; import neighbour\n"
                                      "try: import stranger\n"
                                      "except ImportError: pass\n";
  fs::create_symlink(own / "script.py", foreign / "link.py");
  fs::current_path(foreign);
  for (const char* modules : {"", ":/none", "/none::/none"})
    for (const char* script : {"../own/script.py", "link.py"}) {
      setenv("PYTHONPATH", modules, 1);
      EXPECT_EQ(VekRunPython(script, {}), "") << script << " with PYTHONPATH=" << modules;
    }
  unsetenv("PYTHONPATH");
  fs::current_path(before);
  fs::remove_all(folder);
}

TEST_F(ScriptedSheet, NamesTheLineInAModuleOfTheAuthor) {
  const std::string module = "parts_" + std::to_string(getpid()), file = testing::TempDir() + module + ".py";
  const struct {
    const char *lines, *script, *said;
  } cases[] = {{"\n\nx = (1,", "", ", line 3: '(' was never closed."},
               {"\nfrnt", "", ", line 2: NameError: name 'frnt' is not defined."},
               {"def f(view):\n  view.SetScale(0)", ".f(front)", ", line 2: SetScale refuses: "},
               {"import json\ndef f():\n  json.loads('{')", ".f()", ", line 3: JSONDecodeError: "}};
  for (const auto& c : cases) {
    std::ofstream(file) << c.lines;
    EXPECT_THAT(
        Run("import sys; sys.dont_write_bytecode = True; import " + module + "\n" + module + c.script),
        HasSubstr(file + c.said));
  }
  std::remove(file.c_str());
}

TEST_F(ScriptedSheet, LooksAsBeforeWhenAnOperationFails) {
  const int views = sheet->GetViews().Size();
  const std::string before = Dump(front), ofTop = Dump(top);
  EXPECT_EQ(Run("view = make()"), "");
  EXPECT_EQ(Run(R"(
view = sheet.GetScale() and make(300)
refuses(view.DefineSectionFromParent, [0, 30, 0, 30], "Section", "Offset", 1, top)
refuses(view.DefineSectionOnPlane, [0, 30, 0, 30], "Section", "Offset", [0, 0, 0] + TOP, 1)
refuses(front.DefineBreakoutFromProfile, [0, 0, 50, 50, 50, 0, 0, 50], [0, 30, 0] + FRONT, [0, -9, 0] + FRONT)
refuses(sheet.MakeSectionFromPoints, 0, 0, [0, 0, 50, 0, 99, 9], "SectionView", "VekOffsetSectionProfile", 1,
        top, "", True, properties)
refuses(sheet.MakeCircularDetailView, 0, 0, 5, 5, 0, front, "", True, properties)
)"),
            "");
  EXPECT_EQ(sheet->GetViews().Size(), views + 2);
  EXPECT_EQ(LastView()->GetViewType(), VekDrwFrontView);
  EXPECT_EQ(Dump(front), before);
  EXPECT_EQ(Dump(top), ofTop);
}

TEST_F(ScriptedSheet, OneUndoTakesBackAnOperation) {
  const std::string before = Dump(front);
  EXPECT_EQ(Run("front.DefineSectionFromParent([-5, 30, 155, 30], 'Section', 'Offset', 1, top)\n"
                "front.UpdateView()"),
            "");
  EXPECT_NE(Dump(front), before);
  EXPECT_EQ(VekIView_var(top)->GetCallouts().Size(), 1);
  for (int operation = 0; operation < 2; ++operation) EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(Dump(front), before);
  EXPECT_EQ(VekIView_var(top)->GetCallouts().Size(), 0);
}

TEST_F(ScriptedSheet, ReportsEachCallWithItsNumberOfInterface) {
  const int before = VekGetNumberOfScriptCalls();
  Run("sheet.get_Name(); front.GetLinkCount(); front.GetViewLinks().GetFirstLink(); "
      "refuses(front.RemoveBreakView)");
  EXPECT_EQ(VekGetNumberOfScriptCalls(), before + 4);
}

// One object holds the operations of several interfaces.
TEST_F(ScriptedSheet, APlainNameMeansTheUsualOperation) {
  EXPECT_EQ(Run(R"(
assert front == front.GetViewLinks() or front != top
assert len({front, top, front}) == 2
refuses(front.CopyBreakoutsTo, top)                           # there are none
VekIAGenerativeViewBehavior.CopyBreakoutsTo(front, top)       # which is no fault here
assert "UpdateView" in dir(front) and "MakeFrontView" not in dir(front)
)"),
            "");
}
