#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <STEPControl_Writer.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "host/drawing.h"
#include "host/model.h"
#include "host/options.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/math/transformations.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/new_file.h"
#include "tests/host/run.h"
#include "tests/support/generated.h"
#include "tests/support/paths.h"

namespace {

namespace fs = std::filesystem;

class DrawTest : public testing::Test {
 protected:
  DrawTest() { fs::create_directories(folder); }
  ~DrawTest() override { fs::remove_all(folder); }

  Outcome Draw(const std::string& arguments) const {
    return RunCommand("'" + InBuild("bin/draw") + "' " + arguments);
  }
  std::string Path(const char* name) const { return (folder / name).string(); }

  fs::path folder = fs::temp_directory_path() / ("draw_test_" + std::to_string(getpid()));
};

// The group of one view.
std::string ViewOf(const std::string& svg, const std::string& name) {
  const std::size_t start = svg.find("data-name=\"" + name + "\"");
  return start == std::string::npos ? "" : svg.substr(start, svg.find("</g>", start) - start);
}
std::size_t Count(const std::string& text, const std::string& what) {
  std::size_t count = 0;
  for (std::size_t at = text.find(what); at != std::string::npos; at = text.find(what, at + 1)) ++count;
  return count;
}

void Save(const Assembly& assembly, const std::string& folder) {
  assembly.basePart.document->Save((folder + "base.part").c_str());
  assembly.bracketPart.document->Save((folder + "bracket.part").c_str());
  assembly.boltPart.document->Save((folder + "bolt.part").c_str());
  assembly.document->Save((folder + "assembly.product").c_str());
}

TEST_F(DrawTest, DrawsTheBracket) {
  const Outcome run = Draw("-o " + Path("bracket.svg"));
  EXPECT_EQ(run.exitCode, 0) << run.said;
  EXPECT_NE(run.said.find(Path("bracket.svg")), std::string::npos) << run.said;
  const std::string svg = ReadFile(Path("bracket.svg"));
  for (const char* name : {"Front view", "Top view", "Left view", "Isometric view"})
    EXPECT_GT(Count(ViewOf(svg, name), "class=\"visible\""), 5u) << name;
  EXPECT_GT(Count(ViewOf(svg, "Top view"), "class=\"axis\""), 0u);
  EXPECT_EQ(Count(svg, "class=\"hidden\""), 0u);
  EXPECT_GT(Count(ViewOf(svg, "Isometric view"), "class=\"smooth\""), 3u);

  // Both outlines of the boss: lines as high as it is, less its fillet.
  const std::string front = ViewOf(svg, "Front view");
  int outlines = 0;
  for (std::size_t at = front.find("d=\"M"); at != std::string::npos; at = front.find("d=\"M", at + 1)) {
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    if (std::sscanf(front.c_str() + at, "d=\"M%lf %lfL%lf %lf\"", &x1, &y1, &x2, &y2) == 4)
      outlines += std::abs(x1 - x2) < 0.01 && std::abs(std::abs(y1 - y2) - 13) < 0.01;
  }
  EXPECT_EQ(outlines, 2);
}

TEST_F(DrawTest, ShowsHiddenLinesOnDemand) {
  ASSERT_EQ(Draw("--hidden -o " + Path("hidden.svg")).exitCode, 0);
  const std::string svg = ReadFile(Path("hidden.svg"));
  for (const char* name : {"Front view", "Left view"})
    EXPECT_GT(Count(ViewOf(svg, name), "class=\"hidden\""), 5u) << name;
  EXPECT_EQ(Count(ViewOf(svg, "Isometric view"), "class=\"hidden\""), 0u);
}

TEST_F(DrawTest, ShadesTheIsometricViewHoweverLinesAreFound) {
  for (const char* options : {"--shaded", "--shaded --raster"}) {
    ASSERT_EQ(Draw(std::string(options) + " -o " + Path("shaded.svg")).exitCode, 0);
    const std::string svg = ReadFile(Path("shaded.svg"));
    EXPECT_EQ(Count(svg, "<image"), 1u) << options;
    EXPECT_EQ(Count(ViewOf(svg, "Isometric view"), "<image"), 1u) << options;
  }
}

TEST_F(DrawTest, DrawsWhatOtherProgramsExport) {
  for (const char* model : {"assembly", "knob", "loose_box"}) {
    const Outcome run = Draw("'" + InProject("examples/") + model + ".step' -o " + Path("model.svg"));
    EXPECT_EQ(run.exitCode, 0) << model << ": " << run.said;
    EXPECT_GT(Count(ViewOf(ReadFile(Path("model.svg")), "Isometric view"), "class=\"visible\""), 2u) << model;
  }
  EXPECT_EQ(Draw("-o " + Path("drawing.png")).exitCode, 0);
  EXPECT_EQ(ReadFile(Path("drawing.png")).substr(1, 3), "PNG");
  EXPECT_EQ(Draw("-o " + Path("drawing.pdf")).exitCode, 0);
  EXPECT_EQ(ReadFile(Path("drawing.pdf")).substr(0, 4), "%PDF");
}

// Whatever the files are called, and wherever their folder went.
TEST_F(DrawTest, DrawsSavedModelsAsBefore) {
  const Model example("");
  const Assembly assembly;
  fs::create_directory(Path("old"));
  example.example->document->Save(Path("old/example.part").c_str());
  Save(assembly, Path("old/"));
  fs::rename(Path("old"), Path("new"));

  const struct {
    const char* saved;
    VekIPrdObject_var root;
    std::vector<std::string> options;
  } cases[] = {
      {"new/example.part", example.root, {"--annotations", "--shaded", "--section", "0,30,100,30"}},
      {"new/assembly.product", assembly.root, {"--hidden", "--whole", "Bolt", "--section", "0,30,140,30"}}};
  for (const auto& c : cases) {
    Drawing drawing(c.root);
    ASSERT_TRUE(drawing.Make(ReadArguments(c.options, ListOptions()).work));
    ASSERT_TRUE(VekPrintSheet(drawing.GetSheet(), Path("before.svg").c_str()).IsEmpty());

    fs::rename(Path(c.saved), Path("new/model.step"));
    std::string arguments = Path("new/model.step") + " -o " + Path("after.svg");
    for (const std::string& option : c.options) arguments += " " + option;
    const Outcome run = Draw(arguments);
    EXPECT_EQ(run.exitCode, 0) << run.said;
    EXPECT_TRUE(ReadFile(Path("after.svg")) == ReadFile(Path("before.svg"))) << c.saved;
  }
}

TEST_F(DrawTest, PrintsKeptDrawingsAgain) {
  for (const std::string& arguments :
       {std::string("--annotations --shaded --section 0,30,100,30 --detail 72,20,12"),
        std::string("--raster --hidden --break 40,60"),
        "'" + InProject("examples/assembly.step") + "' --hidden --breakout 0,0,40,25"}) {
    SCOPED_TRACE(arguments);
    ASSERT_EQ(Draw(arguments + (" -o " + Path("before.svg"))).exitCode, 0);
    for (int time = 0; time < 2; ++time)  // the second one takes the place of the first
      ASSERT_EQ(Draw(arguments + (" -o " + Path("new.drawing"))).exitCode, 0);
    fs::rename(Path("new.drawing"), Path("moved"));
    const Outcome run = Draw(Path("moved") + " -o " + Path("after.svg"));
    EXPECT_EQ(run.exitCode, 0) << run.said;
    EXPECT_TRUE(ReadFile(Path("after.svg")) == ReadFile(Path("before.svg")));

    // Its model came along.
    const VekDocument_var drawing = VekDocument::Open(Path("moved/sheets").c_str());
    const VekISheet_var sheet = VekGetDrawing(drawing)->GetSheets()[1];
    int updated = 0;
    for (const VekIDftView_var view : sheet->GetViews()) {
      const auto update = VekGetGenerated<VekIDftGenViewUpdate>(view);
      if (!update) continue;
      EXPECT_EQ(update->UpdateView(1), S_OK);
      ++updated;
    }
    EXPECT_GE(updated, 4);
    ASSERT_TRUE(VekPrintSheet(sheet, Path("updated.svg").c_str()).IsEmpty());
    EXPECT_TRUE(ReadFile(Path("updated.svg")) == ReadFile(Path("before.svg")));
    fs::remove_all(Path("moved"));
  }
}

TEST_F(DrawTest, KeepsNoDrawingWhereOtherFilesWouldBeLost) {
  fs::create_directories(Path("full.drawing"));
  std::ofstream(Path("full.drawing/letter")) << "Dear Sir or Madam";
  std::ofstream(Path("file.drawing")) << "a file";
  ASSERT_EQ(Draw("-o " + Path("kept.drawing")).exitCode, 0);
  const std::string sheets = ReadFile(Path("kept.drawing/sheets"));
  for (const std::string& arguments :
       {"-o " + Path("full.drawing"), "-o " + Path("file.drawing"), "-o " + Path("no/such/folder.drawing"),
        Path("full.drawing"), Path("kept.drawing") + " --hidden",
        Path("kept.drawing") + " -o " + Path("kept.drawing")}) {
    const Outcome run = Draw(arguments);
    EXPECT_EQ(run.exitCode, 1) << arguments;
    EXPECT_NE(run.said.find(". "), std::string::npos) << "no sentence: " << run.said;
  }
  EXPECT_EQ(ReadFile(Path("full.drawing/letter")), "Dear Sir or Madam");
  EXPECT_EQ(ReadFile(Path("file.drawing")), "a file");
  EXPECT_EQ(ReadFile(Path("kept.drawing/sheets")), sheets);
}

TEST_F(DrawTest, SaysWhyADrawingIsNotKept) {
  const std::string kept = Path("kept.drawing");
  const Outcome full = RunCommand("trap '' XFSZ; ulimit -f 0; '" + InBuild("bin/draw") + "' -o " + kept);
  EXPECT_EQ(full.exitCode, 1);
  EXPECT_NE(full.said.find("could not be saved to \"" + kept + "/"), std::string::npos) << full.said;
  EXPECT_EQ(full.said.find("no such table"), std::string::npos) << full.said;
  EXPECT_TRUE(fs::is_empty(folder));

  ASSERT_EQ(Draw("-o " + kept).exitCode, 0);
  for (const std::string& protectedPath : {kept, kept + "/sheets"})
    for (const fs::perms right : {fs::perms::owner_write, fs::perms::owner_read}) {
      fs::permissions(protectedPath, right, fs::perm_options::remove);
      const Outcome run = RunWithoutPrivileges("'" + InBuild("bin/draw") + "' -o " + kept);
      EXPECT_EQ(run.exitCode, 1) << protectedPath;
      EXPECT_NE(run.said.find("can't be kept in " + kept + ": Permission denied"), std::string::npos)
          << run.said;
      fs::permissions(protectedPath, right, fs::perm_options::add);
    }
}

// Killed ones leave theirs, those of living ones are still needed, and whatever else lies there is the
// user's.
TEST_F(DrawTest, ClearsAwayWhatKilledProgramsLeftOfADrawing) {
  const auto make = [&](const char* name) {
    fs::create_directories(Path(name));
    std::ofstream(Path(name) + "/sheets") << "some of it";
  };
  for (const char* name : {"new.drawing.unfinished-killed", "new.drawing.unfinished-living",
                           "new.drawing.backup", "other.drawing.unfinished-killed"})
    make(name);
  const int living = open(Path("new.drawing.unfinished-living").c_str(), O_RDONLY | O_DIRECTORY);
  ASSERT_EQ(flock(living, LOCK_EX), 0);
  for (int time = 0; time < 2; ++time) ASSERT_EQ(Draw("-o " + Path("new.drawing")).exitCode, 0);
  close(living);
  std::set<std::string> left;
  for (const fs::directory_entry& entry : fs::directory_iterator(folder))
    left.insert(entry.path().filename());
  EXPECT_EQ(left, (std::set<std::string>{"new.drawing", "new.drawing.unfinished-living", "new.drawing.backup",
                                         "other.drawing.unfinished-killed"}));
}

TEST_F(DrawTest, ReplacesADrawingWhoseProgramWasKilledAsItMendedIt) {
  const std::string kept = Path("kept.drawing");
  ASSERT_EQ(Draw("-o " + kept).exitCode, 0);
  const vek::NewFile left(kept + "/sheets");
  ASSERT_TRUE(fs::exists(left.GetName()));
  const Outcome run = Draw("-o " + kept);
  EXPECT_EQ(run.exitCode, 0) << run.said;
  fs::copy(kept + "/sheets", kept + "/sheets.backup");
  EXPECT_EQ(Draw("-o " + kept).exitCode, 1) << "the user's own copy";
}

// Where folders can't be exchanged in one step.
TEST_F(DrawTest, OpensADrawingWhoseProgramWasKilledAsItTookItsPlace) {
  const std::string kept = Path("new.drawing"), complete = kept + ".unfinished-killed";
  ASSERT_EQ(Draw("-o " + kept).exitCode, 0);
  fs::rename(kept, complete);
  fs::create_directory(complete + ".old");
  EXPECT_EQ(Draw(kept + " -o " + Path("sheet.svg")).exitCode, 0);
  EXPECT_TRUE(fs::exists(kept) && !fs::exists(complete) && !fs::exists(complete + ".old"));
}

TEST_F(DrawTest, NeverDrawsOverWhatItReads) {
  const std::string model = ReadFile(InProject("examples/wedge.step")), script = "sheet.SetFormat('A3')\n";
  std::ofstream(Path("model.svg")) << model;
  std::ofstream(Path("script.svg")) << script;
  fs::create_symlink(Path("model.svg"), Path("link.svg"));
  fs::create_hard_link(Path("model.svg"), Path("twin.svg"));
  VekCreateDrawing("Sheet")->Save(Path("kept.svg").c_str());  // as a link to a part of a kept drawing
  for (const char* drawing : {"model.svg", "link.svg", "twin.svg", "script.svg", "kept.svg"}) {
    const Outcome run = Draw(Path("model.svg") + " --script " + Path("script.svg") + " -o " + Path(drawing));
    EXPECT_EQ(run.exitCode, 1) << drawing;
    EXPECT_NE(run.said.find("which would be lost. Choose another name"), std::string::npos) << run.said;
  }
  EXPECT_EQ(ReadFile(Path("model.svg")), model);
  EXPECT_EQ(ReadFile(Path("script.svg")), script);
}

// As services and schedulers start programs. Files would take the numbers of the streams, and their place.
TEST_F(DrawTest, NeedsNoOpenStreams) {
  const std::string model = "'" + InProject("examples/wedge.step") + "' -o ";
  ASSERT_EQ(Draw(model + Path("usual.svg")).exitCode, 0);
  const std::string usual = ReadFile(Path("usual.svg"));
  for (const char* closed : {"<&- >&-", ">&- 2>&-", "<&- 2>&-", "<&- >&- 2>&-"}) {
    EXPECT_EQ(Draw(model + Path("drawing.svg ") + closed).exitCode, 0) << closed;
    EXPECT_TRUE(ReadFile(Path("drawing.svg")) == usual) << closed;
    fs::remove(Path("drawing.svg"));
  }
}

TEST_F(DrawTest, KeepsTheOldDrawingWhenASavedModelIsUnusable) {
  const VekDocument_var empty = VekProductServices::CreateDocument();
  empty->Save(Path("empty.product").c_str());
  ExamplePart("Plan").document->Save(Path("plan.part").c_str());
  VekCreateDrawing("Sheet")->Save(Path("sheet.drawing").c_str());
  Save(Assembly(), Path(""));
  const std::string bolt = ReadFile(Path("bolt.part"));
  std::ofstream(Path("cut.part")) << bolt.substr(0, bolt.size() / 2);
  std::ofstream(Path("bolt.part")) << bolt.substr(0, bolt.size() - 5000);
  fs::remove(Path("base.part"));
  std::ofstream(Path("old.svg")) << "old";

  const struct {
    const char *model, *said;
  } cases[] = {{"empty.product", "holds no model. Choose"},
               {"sheet.drawing", "holds no model. Choose"},
               {"plan.part", "no shape that can be drawn. Add"},
               {"cut.part", "is damaged and cannot be opened. Open"},
               {"assembly.product", "base.part, "},
               {"assembly.product", "bolt.part. Put them"}};
  for (const auto& c : cases) {
    const Outcome run = Draw(Path(c.model) + " -o " + Path("old.svg"));
    EXPECT_EQ(run.exitCode, 1) << c.model;
    EXPECT_NE(run.said.find(c.said), std::string::npos) << run.said;
  }
  EXPECT_EQ(ReadFile(Path("old.svg")), "old");
}

TEST_F(DrawTest, SaysInASentenceWhatIsWrong) {
  const std::string whole = ReadFile(InProject("examples/assembly.step"));
  std::ofstream(Path("cut.step")) << whole.substr(0, whole.size() / 2);
  std::ofstream(Path("empty.step"));
  std::ofstream(Path("text.step")) << "Dear Sir or Madam";
  const std::string output = " -o " + Path("never.svg");
  for (const std::string& arguments :
       {Path("cut.step") + output, Path("empty.step") + output, Path("text.step") + output,
        Path("missing.step") + output, "'" + InProject("tests/products/sheet.step") + "'" + output,
        "--section 200,0,300,0" + output, "--section 5,5" + output, "--detail 300,0,5" + output,
        "--detail 50,5,0" + output, "--auxiliary up" + output, "-o " + Path("no/such/folder.svg"),
        "-o " + Path("drawing.docx"), std::string("--colour"), std::string("-o")}) {
    const Outcome run = Draw(arguments);
    EXPECT_EQ(run.exitCode, 1) << arguments;
    EXPECT_NE(run.said.find(". "), run.said.find(".\n")) << "no sentence: " << run.said;
  }
  for (const char* line : {"0,30,100,30,0,30", "0,0,50,0,50,50,0,0"})
    EXPECT_NE(Draw("--section " + std::string(line) + output).said.find("section line"), std::string::npos)
        << "not the model's fault: " << line;
  EXPECT_FALSE(fs::exists(Path("never.svg")));

  // Where the drawing can't go is said before the model is read.
  for (const char* drawing : {"drawing.docx", "no/such/folder.svg"}) {
    const Outcome run = Draw(Path("missing.step") + " -o " + Path(drawing));
    EXPECT_NE(run.said.find(Path(drawing)), std::string::npos) << run.said;
  }
}

// Also where the shell has completed it, and what there is where a name is wrong.
TEST_F(DrawTest, HelpsWithNames) {
  ASSERT_EQ(Draw("-o " + Path("kept.drawing/")).exitCode, 0);
  EXPECT_EQ(Draw(Path("kept.drawing/") + " -o " + Path("again.svg")).exitCode, 0);
  const std::string assembly = "'" + InProject("examples/assembly.step") + "' -o " + Path("never.svg");
  const struct {
    std::string arguments;
    const char* said;
  } cases[] = {
      {"-o " + Path("x"), ", or with .drawing to keep"},
      {assembly + " --only bolt", "Choose one of \"Bolt\", \"Assembly\", \"Base plate\", \"Bracket\".\n"},
      {assembly + " --whole Nut --section 0,30,140,30", "Choose one of \"Assembly\", \"Base plate\""},
      {"--colour", "There is no option --colour. ./draw --help says more.\n"}};
  for (const auto& c : cases) {
    const Outcome run = Draw(c.arguments);
    EXPECT_EQ(run.exitCode, 1) << c.arguments;
    EXPECT_NE(run.said.find(c.said), std::string::npos) << run.said;
  }
}

TEST_F(DrawTest, CallsAModelAfterItsFileWhereNobodyNamedIt) {
  std::string model = ReadFile(InProject("examples/wedge.step"));
  for (std::size_t at; (at = model.find("'Wedge 5'")) != std::string::npos;)
    model.replace(at, 9, "'(Unsaved)'");
  std::ofstream(Path("Lever.step")) << model;
  ASSERT_EQ(Draw(Path("Lever.step") + " -o " + Path("lever.svg")).exitCode, 0);
  const std::string svg = ReadFile(Path("lever.svg"));
  EXPECT_NE(svg.find(">Lever<"), std::string::npos);
  EXPECT_EQ(svg.find("Unsaved"), std::string::npos);
}

TEST_F(DrawTest, MarksOfLongSectionLinesEndBesideTheModel) {
  ASSERT_EQ(Draw("--section 72,-2000,72,2000 -o " + Path("long.svg")).exitCode, 0);
  ASSERT_EQ(Draw("--section 72,-8,72,68 -o " + Path("short.svg")).exitCode, 0);
  EXPECT_EQ(ReadFile(Path("long.svg")), ReadFile(Path("short.svg")));
}

// A chain line would stand where the section ends within the part.
TEST_F(DrawTest, SlantingSectionsShowAllThatLiesBesideTheirLine) {
  ASSERT_EQ(Draw("--section 20,-20,80,80 -o " + Path("slanting.svg")).exitCode, 0);
  const std::string section = ViewOf(ReadFile(Path("slanting.svg")), "Section view");
  EXPECT_NE(section, "");
  EXPECT_EQ(Count(section, "class=\"visible\" style="), 0u);
}

// The kernel leaves nothing of it, and does not complain.
TEST_F(DrawTest, NamesABodyThatCannotBeCut) {
  std::string model = ReadFile(InProject("examples/wedge.step"));
  const std::string corner = "#86 = CARTESIAN_POINT('',(";
  model.replace(model.find(corner) + corner.size(), 9, "500.,-300.,20");  // it stood at 90, 0, 0
  std::ofstream(Path("faulty.step")) << model;
  const Outcome run =
      Draw(Path("faulty.step") + " --section -10,30,100,30 --detail 80,5,4 -o " + Path("faulty.svg"));
  EXPECT_EQ(run.exitCode, 1);
  EXPECT_NE(run.said.find("of \"Wedge 5.1\" could not be cut. "), std::string::npos) << run.said;
  const std::string svg = ReadFile(Path("faulty.svg"));
  for (const char* name : {"Top view", "Isometric view"})
    EXPECT_GT(Count(ViewOf(svg, name), "class=\"visible\""), 5u) << name;
  // A cross stands in its place, right under the title.
  for (const char* name : {"Section view", "Detail view"}) {
    SCOPED_TRACE(name);
    const std::string failed = ViewOf(svg, name);
    double left = 0, top = 0, right = 0, bottom = 0, title = 0, foot = 0;
    ASSERT_EQ(std::sscanf(failed.c_str() + failed.find("d=\""), "d=\"M%lf %lfL%lf %lf", &left, &top, &right,
                          &bottom),
              4);
    ASSERT_EQ(std::sscanf(failed.c_str() + failed.find(" x=\""), " x=\"%lf\" y=\"%lf", &title, &foot), 2);
    EXPECT_LT(foot, top);
    EXPECT_GT(foot, 10);
    EXPECT_NEAR((left + right) / 2, title, 15);
  }
}

// Equal ones share it.
TEST_F(DrawTest, CutsTheMeshOfBodiesThatCannotBeCutThemselves) {
  std::string model = ReadFile(InProject("examples/knob.step"));
  const std::string corner = "#23 = CARTESIAN_POINT('',(30.,";
  ASSERT_NE(model.find(corner), std::string::npos);
  model.replace(model.find(corner) + corner.size(), 1, "3");  // off its faces
  std::ofstream(Path("faulty.step")) << model;

  const Model knob(Path("faulty.step"));
  const VekIPrdObject_var tower = VekProductServices::CreateProduct(knob.document, "Tower");
  for (double height : {0, 100}) {
    VekMathTransformation place;
    place.SetVector({0, 0, height});
    VekProductServices::AddInstance(tower, knob.root, place);
  }
  Drawing drawing(tower);
  EXPECT_TRUE(drawing.Make(ReadArguments({"--section", "-60,0,60,0"}, ListOptions()).work));
  ASSERT_TRUE(VekPrintSheet(drawing.GetSheet(), Path("tower.svg").c_str()).IsEmpty());
  EXPECT_EQ(Count(ViewOf(ReadFile(Path("tower.svg")), "Section view"), "class=\"hatch\""), 2u);
  testing::internal::CaptureStderr();
  EXPECT_TRUE(ListErrors(drawing.GetSheet()));
  EXPECT_NE(testing::internal::GetCapturedStderr().find("its mesh was cut"), std::string::npos);
}

TEST_F(DrawTest, MarksTheAxesOfBodiesWhoseMeshWasCut) {
  std::string model = ReadFile(InProject("examples/shaft.step"));
  const std::string corner = "#95 = CARTESIAN_POINT('',(6";
  ASSERT_NE(model.find(corner), std::string::npos);
  model.replace(model.find(corner) + corner.size(), 1, "3");  // off its faces
  std::ofstream(Path("faulty.step")) << model;

  const Model shaft(Path("faulty.step"));
  Drawing drawing(shaft.root);
  EXPECT_TRUE(drawing.Make(ReadArguments({"--section", "-10,0,400,0"}, ListOptions()).work));
  testing::internal::CaptureStderr();
  EXPECT_TRUE(ListErrors(drawing.GetSheet()));
  EXPECT_NE(testing::internal::GetCapturedStderr().find("its mesh was cut"), std::string::npos);
  auto printSection = [&] {
    EXPECT_TRUE(VekPrintSheet(drawing.GetSheet(), Path("axes.svg").c_str()).IsEmpty());
    return ViewOf(ReadFile(Path("axes.svg")), "Section view");
  };
  const std::string section = printSection();
  EXPECT_EQ(Count(section, "class=\"axis\""), 1u);
  for (const VekIView_var view : drawing.GetSheet()->GetViews())
    if (const VekIDftGenViewUpdate_var generated = GenerationOf(view)) generated->UpdateView(1);
  EXPECT_EQ(printSection(), section);
}

// A block with one rounded edge, which begins at x = 30 in the front view. There a corner of the faulty one
// lies off its faces.
void WriteRoundedBlock(const std::string& path, bool isFaulty) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(40, 30, 20).Shape();
  BRepFilletAPI_MakeFillet rounding(block);
  for (TopExp_Explorer edge(block, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).Value(10).Distance({40, 0, 10}) < 1)
      rounding.Add(10, TopoDS::Edge(edge.Current()));
  const TopoDS_Shape rounded = rounding.Shape();
  for (TopExp_Explorer corner(rounded, TopAbs_VERTEX); corner.More() && isFaulty; corner.Next())
    if (BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())).Distance({30, 0, 0}) < 1)
      BRep_Builder().UpdateVertex(TopoDS::Vertex(corner.Current()), gp_Pnt(29, -1.78, 0), 0);
  STEPControl_Writer writer;
  writer.Transfer(rounded, STEPControl_AsIs);
  writer.Write(path.c_str());
}

// Many systems cut each cylinder in two.
TEST_F(DrawTest, ShowsWhereRoundingsBeginInTheIsometricViewButNoSeams) {
  const gp_Ax2 right(gp::Origin(), gp::DZ(), -gp::DY()), left(gp::Origin(), gp::DZ(), gp::DY());
  STEPControl_Writer writer;
  writer.Transfer(BRepAlgoAPI_Fuse(BRepPrimAPI_MakeCylinder(right, 10, 20, VekPI).Shape(),
                                   BRepPrimAPI_MakeCylinder(left, 10, 20, VekPI).Shape())
                      .Shape(),
                  STEPControl_AsIs);
  writer.Write(Path("halves.step").c_str());
  WriteRoundedBlock(Path("block.step"), false);
  for (const auto& [model, hasBorders] : {std::pair("halves.step", false), {"block.step", true}})
    for (const char* engine : {"", " --raster"}) {
      SCOPED_TRACE(std::string(model) + engine);
      const Outcome drawn = Draw(Path(model) + " -o " + Path("drawing.svg") + engine);
      ASSERT_EQ(drawn.exitCode, 0) << drawn.said;
      const std::string isometric = ViewOf(ReadFile(Path("drawing.svg")), "Isometric view");
      EXPECT_EQ(Count(isometric, "class=\"smooth\"") > 0, hasBorders);
    }
}

TEST_F(DrawTest, ShowsWhereRoundingsBeginThoughOnlyTheMeshCouldBeCut) {
  for (const bool isFaulty : {false, true}) {
    SCOPED_TRACE(isFaulty);
    WriteRoundedBlock(Path("block.step"), isFaulty);
    const Model block(Path("block.step"));
    Drawing drawing(block.root);
    EXPECT_TRUE(drawing.Make(ReadArguments({"--detail", "30,10,8"}, ListOptions()).work));
    for (const VekIView_var view : drawing.GetSheet()->GetViews())
      if (const VekIGenerSpec_var parameters = view; parameters && parameters->GetDetail()) {
        parameters->SetFilletRepresentation(VekFilletBoundaries);
        VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
      }
    testing::internal::CaptureStderr();
    EXPECT_TRUE(ListErrors(drawing.GetSheet()));
    EXPECT_EQ(testing::internal::GetCapturedStderr().find("its mesh was cut") != std::string::npos, isFaulty);
    EXPECT_TRUE(VekPrintSheet(drawing.GetSheet(), Path("block.svg").c_str()).IsEmpty());
    const std::string detail = ViewOf(ReadFile(Path("block.svg")), "Detail view");
    EXPECT_EQ(Count(detail, isFaulty ? "stroke-width:0.18\" d=" : "class=\"smooth\""), 1u);
  }
}

TEST_F(DrawTest, SurvivesLostRecords) {
  const std::string whole = ReadFile(InProject("examples/assembly.step"));
  for (const char* kind :
       {"VERTEX_POINT", "CARTESIAN_POINT", "VECTOR", "ORIENTED_EDGE", "FACE_BOUND", "EDGE_LOOP"}) {
    const std::size_t record = whole.rfind("\n#", whole.rfind(std::string("= ") + kind));
    std::ofstream(Path("lost.step")) << whole.substr(0, record) << whole.substr(whole.find(';', record) + 1);
    const Outcome run = Draw(Path("lost.step") + " -o " + Path("lost.svg"));
    EXPECT_TRUE(run.exitCode == 0 || run.exitCode == 1) << kind << ": " << run.exitCode;
    EXPECT_NE(run.said.find("damaged"), std::string::npos) << kind << ": " << run.said;
  }
}

}  // namespace
