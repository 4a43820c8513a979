// Sheets that a Python file draws.
#include "host/scripted_drawing.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "host/drawing.h"
#include "host/model.h"
#include "host/options.h"
#include "host/sheet_room.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/generation_spec.h"
#include "tests/host/run.h"
#include "tests/support/dump.h"
#include "tests/support/paths.h"

namespace {

namespace fs = std::filesystem;

// The header run.h has a ReadFile for paths. Path returns a std::string, for which this one is the
// closer match. A file that cannot be opened reads as empty in both.
std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Whatever its place on the sheet, and that of its origin.
std::string LinesOf(const VekIView_var& view) {
  const std::string dump = Dump(view);
  // Drops the first line of the dump. Without a line break, npos + 1 wraps to 0 and the whole text
  // stays.
  return dump.substr(dump.find('\n') + 1);
}
VekIView_var FindView(const VekISheet_var& sheet, const std::string& name) {
  for (const VekIView_var view : sheet->GetViews())
    if (VekIAlias_var(view)->GetAlias() == name.c_str()) return view;
  return nullptr;
}

struct ScriptedDrawingTest : testing::Test {
  ScriptedDrawingTest() { fs::create_directories(folder); }
  ~ScriptedDrawingTest() override { fs::remove_all(folder); }
  std::string Path(const char* name) const { return (folder / name).string(); }
  // Returns the path in quotes, ready for a shell command, while Path gives it bare for use in
  // C++. The temporary stream closes with its statement, so the script is complete before anything
  // runs it.
  std::string Write(const char* name, const std::string& script) const {
    std::ofstream(Path(name)) << script;
    return "'" + Path(name) + "'";
  }
  Outcome Draw(const std::string& arguments) const {
    return RunCommand("'" + InBuild("bin/draw") + "' " + arguments);
  }

  const fs::path folder = fs::temp_directory_path() / ("scripted_drawing_test_" + std::to_string(getpid()));
};

}  // namespace

TEST_F(ScriptedDrawingTest, DrawsTheLinesThatOptionsDraw) {
  const Model model("");
  ScriptedDrawing scripted(model.root, InProject("examples/bracket.py"));
  ASSERT_TRUE(scripted.Finish());
  const VekListValVekISpecObject_var views = scripted.GetSheet()->GetViews();
  // Two views are on the sheet before the script adds its four, and the list counts from 1. The
  // script's views are therefore numbers 3 to 6.
  ASSERT_EQ(views.Size(), 2 + 4);
  const struct {
    int number;
    std::vector<std::string> options;
    const char* name;
  } cases[] = {{3, {"--breakout", "0,0,40,25"}, "Front view"},
               {4, {"--section", "-8,30,108,30"}, "Top view"},
               {5, {"--section", "-8,30,108,30", "--detail", "72,20,12"}, "Section view"},
               {6, {"--section", "-8,30,108,30", "--detail", "72,20,12"}, "Detail view"}};
  for (const auto& c : cases) {
    // Each view is compared with one from a drawing of its own, because a breakout in the front
    // view and a section in its place cannot come from the same options.
    Drawing drawing(model.root);
    ASSERT_TRUE(drawing.Make(ReadArguments(c.options, ListOptions()).work));
    EXPECT_EQ(LinesOf(views[c.number]), LinesOf(FindView(drawing.GetSheet(), c.name))) << c.name;
  }
}

// The upper one would stand on a centring mark, the lower one on the view above it.
TEST_F(ScriptedDrawingTest, PutsTitlesWhereOtherViewsLeaveRoom) {
  Write("close.py", R"(
front = sheet.MakeFrontView(110, 80, [model], [1, 0, 0, 0, 0, 1], "", False, properties)
for y in (265, 236):
    sheet.MakeCircularDetailView(210, y, 72, 20, 12, front, "", False, properties)
)");
  const Model model("");
  ScriptedDrawing scripted(model.root, Path("close.py"));
  ASSERT_TRUE(scripted.Finish());
  const SheetRoom room(scripted.GetSheet());
  int titles = 0;
  for (const VekIDftView_var view : scripted.GetSheet()->GetViews()) {
    VekListValVekBaseUnknown_var texts;
    // The cast gives null for a view that is not generated. Its texts are then left empty and the
    // inner loop has nothing to do.
    if (VekIGenerSpec_var(view)) VekIView_var(view)->ListElements(VekIDrwText::ClassId(), texts);
    for (const VekIDrwText_var text : texts) {
      VekMathPoint2D corners[4];
      text->GetBoundingBox(corners);
      // The corners are converted to sheet coordinates first, since the areas taken by other views
      // are compared there.
      const VekMathBox2D title = PutOnSheet(view, {std::begin(corners), std::end(corners)});
      for (const VekMathBox2D& taken : room.GetRoomOf(view, title).taken)
        EXPECT_FALSE(taken.Intersects(title)) << title.GetYMin();
      ++titles;
    }
  }
  // One title for each detail and none for the front view. Without this count the test would pass
  // on a sheet that has no titles.
  EXPECT_EQ(titles, 2);
}

TEST_F(ScriptedDrawingTest, SaysEachScaleThatIsNotThatOfTheSheet) {
  // Letters go to sections and details in the order of the script; the front view gets none and
  // shows just its scale, (1:2). Section A-A at scale 1 says nothing about it, while B-B says 2:1.
  // A detail names its scale even at 1:1, but a clipped section such as D-D is not treated as one.
  Write("scales.py", R"(
FRONT, TOP = [1, 0, 0, 0, 0, 1], [1, 0, 0, 0, 1, 0]
top = sheet.MakeFrontView(130, 70, [model], TOP, "", False, properties)
for scale in (1, 2):
    sheet.MakeSectionFromPoints(90, 180, [-8, 30, 108, 30], "SectionView", "VekOffsetSectionProfile", 1, top, "",
                                False, properties).SetScale(scale)
front = sheet.MakeFrontView(300, 200, [model], FRONT, "", False, properties)
front.SetScale(0.5)
sheet.MakeCircularDetailView(210, 250, 72, 20, 12, top, "", False, properties)
clipped = sheet.MakeSectionFromPoints(90, 250, [-8, 20, 108, 20], "SectionView", "VekOffsetSectionProfile", 1, top,
                                      "", False, properties)
clipped.ClipByPolygon([0, -5, 50, -5, 50, 30, 0, 30])  # which makes no detail of it
)");
  const Model model("");
  ScriptedDrawing scripted(model.root, Path("scales.py"));
  ASSERT_TRUE(scripted.Finish());
  std::vector<std::string> titles;
  for (const VekIView_var view : scripted.GetSheet()->GetViews()) {
    VekListValVekBaseUnknown_var texts;
    if (VekIGenerSpec_var(view)) view->ListElements(VekIDrwText::ClassId(), texts);
    for (const VekIDrwText_var text : texts) {
      VekUnicodeString title;
      text->GetString(0, 0, title);
      titles.push_back(title.ToStdString());
    }
  }
  EXPECT_THAT(titles, testing::ElementsAre("A-A", "B-B (2:1)", "(1:2)", "C (1:1)", "D-D"));
}

TEST_F(ScriptedDrawingTest, TellsWhatIsWrongWithViews) {
  // Stands before each script below. The change of directory would mislead a program that resolved
  // the relative name places.svg only after running the script.
  const std::string top =
      "import os; os.chdir('/')\n"  // the drawing goes where it was to go
      "top = sheet.MakeFrontView(90, 70, [model], [1, 0, 0, 0, 1, 0], '', False, properties)\n";
  // A view placed at 65,200 is centred there: 100 wide, it covers X 15 to 115. Leaving the frame
  // alone still ends with 0. The view made first is called View.3, after the two that the sheet
  // already has.
  const struct {
    const char *script, *said;
    int exitCode;
  } cases[] = {
      {"", "", 0},
      {"sheet.MakeFrontView(65, 200, [model], [1, 0, 0, 0, 0, 1], '', False, properties)",
       "leaves the frame of the sheet: it covers X 15 to 115 and Y 188 to 212, in millimetres. Give "
       "it another",
       0},
      {"sheet.MakeAuxiliaryView(330, 80, 60, -20, 80, 0, 0, top, '', False, properties)",
       "Give it, or the view with which it stands in line, another place, or choose a smaller scale.", 1},
      {"top.UpdateView(); top.GetViewLinks().RemoveAllLinks()", "View.3 has no links to the model", 1}};
  for (const auto& c : cases) {
    Write("places.py", top + c.script);
    const Outcome run = RunCommand("cd '" + folder.string() + "' && '" + InBuild("bin/draw") +
                                   "' --script places.py -o places.svg");
    EXPECT_EQ(run.exitCode, c.exitCode) << run.said;
    EXPECT_THAT(run.said, testing::HasSubstr(c.said));
    // An empty expected text means that the run had nothing to complain about; only then may its
    // output begin with the success message.
    EXPECT_EQ(run.said.starts_with("The drawing is in"), !*c.said) << run.said;
    // Holds for exit code 1 too: such a drawing is written all the same. Removing it also keeps it
    // from satisfying the next case.
    EXPECT_TRUE(fs::remove(folder / "places.svg"));
  }
}

TEST_F(ScriptedDrawingTest, KeepsTheOldDrawingWhenTheScriptFails) {
  std::ofstream(Path("old.svg")) << "old";
  const std::string output = " -o " + Path("old.svg"), good = Write("good.py", "sheet.SetScale(2)");
  const struct {
    std::string arguments, said;
  } cases[] = {{"--script " + Write("bad.py", "sheet.SetScale(2)\nsheet.SetScale(0)"),
                "bad.py, line 2: SetScale refuses: the scale"},
               {"--script " + Write("odd.py", "sheet.SetScale(2"), "odd.py, line 1: "},
               {"--script " + Write("empty.py", ""), "holds no script. Write one"},
               {"--script " + Path("missing.py"), "holds no script. Write one"},
               {"--script " + good + " --hidden", "Leave out all options but"},
               {"--script " + good + " --section 0,30,100,30", "Leave out all options but"}};
  for (const auto& c : cases) {
    const Outcome run = Draw(c.arguments + output);
    EXPECT_EQ(run.exitCode, 1) << c.arguments;
    EXPECT_THAT(run.said, testing::HasSubstr(c.said));
    // Exactly one line, so no Python traceback may reach the user.
    EXPECT_EQ(std::count(run.said.begin(), run.said.end(), '\n'), 1) << run.said;
  }
  EXPECT_EQ(ReadFile(Path("old.svg")), "old");
}

TEST_F(ScriptedDrawingTest, PrintsKeptSheetsAgain) {
  const std::string script = Write("bolt.py", R"(
FRONT = [1, 0, 0, 0, 0, 1]
material.CreateHatchingPattern("Steel", 1, 0, 60, [2.0], [1], [1], [0])
top = sheet.MakeFrontView(100, 200, [model], [1, 0, 0, 0, 1, 0], "", False, properties)
cut = sheet.MakeFrontView(100, 100, [model], FRONT, "", False, properties)
cut.DefineSectionFromParent([-5, 30, 155, 30], "Section", "Offset", 1, top)
bolt = sheet.MakeFrontView(300, 200, [model.GetItem("Bolt.1")], FRONT, "", False, properties)
print("Drawn")
)");
  const std::string call = "'" + InProject("examples/assembly.step") + "' --script " + script + " -o ";
  const Outcome first = Draw(call + Path("before.svg"));
  ASSERT_EQ(first.exitCode, 0) << first.said;
  EXPECT_THAT(first.said, testing::HasSubstr("Drawn\n"));
  // The sheet is kept in a file of its own, which the next call takes where a model would stand,
  // without the script. Hatching, a section and a view of a single item all have to survive this
  // for the two prints to be equal.
  ASSERT_EQ(Draw(call + Path("new.drawing")).exitCode, 0);
  ASSERT_EQ(Draw(Path("new.drawing") + " -o " + Path("after.svg")).exitCode, 0);
  EXPECT_TRUE(ReadFile(Path("after.svg")) == ReadFile(Path("before.svg")));
}

// It can be read only once.
TEST_F(ScriptedDrawingTest, RunsWhatAPipeBrings) {
  const std::string script = Write("top.py", R"(
sheet.MakeFrontView(200, 150, [model], [1, 0, 0, 0, 1, 0], "", False, properties)
)");
  const std::string call = "'" + InBuild("bin/draw") + "' -o '" + Path("piped.svg") + "' --script ";
  ASSERT_EQ(RunCommand(call + script).exitCode, 0);
  const std::string usual = ReadFile(Path("piped.svg"));
  // Otherwise the comparison below could read the first drawing again if the second run wrote
  // nothing.
  fs::remove(Path("piped.svg"));
  // A shell reports the exit code of the last command in a pipe, so this is that of draw and not
  // of cat.
  EXPECT_EQ(RunCommand("cat " + script + " | " + call + "/dev/stdin").exitCode, 0);
  EXPECT_TRUE(ReadFile(Path("piped.svg")) == usual);
  // Here true writes nothing, so the script arrives empty. The refusal differs from the one for an
  // empty file, which says that it holds no script.
  const Outcome empty = RunCommand("true | " + call + "/dev/stdin");
  EXPECT_EQ(empty.exitCode, 1);
  EXPECT_THAT(empty.said, testing::HasSubstr("is empty. Choose"));
}
