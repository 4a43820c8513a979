// Drawings that were kept are opened again: what is wrong with them is named, and mended on demand.
#include "host/checked_drawing.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "host/kept_drawing.h"
#include "host/model.h"
#include "host/options.h"
#include "platform/annotation/texts.h"
#include "platform/check_clean/check_clean.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/drawing_model.h"
#include "platform/runtime/object_services.h"
#include "platform/visualisation/print.h"
#include "tests/host/run.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/faulty_drawing.h"
#include "tests/support/paths.h"
#include "tests/support/products.h"

namespace {

namespace fs = std::filesystem;

class CheckedDrawing : public testing::Test {
 protected:
  CheckedDrawing() { fs::create_directories(folder); }
  ~CheckedDrawing() override { fs::remove_all(folder); }

  std::string Path(const char* name) const { return (folder / name).string(); }
  static Outcome Draw(const std::string& arguments) {
    return RunCommand("'" + InBuild("bin/draw") + "' " + arguments);
  }
  std::string Print(const VekDocument_var& document) const {
    EXPECT_TRUE(
        VekPrintSheet(VekISheet_var(VekGetDrawing(document)->GetSheets()[1]), Path("printed.svg").c_str())
            .IsEmpty());
    return ReadFile(Path("printed.svg"));
  }
  // Without what the title block says.
  std::string PrintViews(const VekDocument_var& document) const {
    std::istringstream lines(Print(document));
    std::string views;
    for (std::string line; std::getline(lines, line);)
      if (line.find("titleblock") == std::string::npos) views += line + "\n";
    return views;
  }
  static std::vector<VekIView_var> ListViews(const VekDocument_var& document) {
    std::vector<VekIView_var> views;
    for (const VekIView_var view : VekISheet_var(VekGetDrawing(document)->GetSheets()[1])->GetViews())
      if (GenerationOf(view)) views.push_back(view);
    return views;
  }
  static void ColorEveryTenthLine(const VekDocument_var& document) {
    int number = 0;
    for (const VekIView_var& view : ListViews(document))
      for (const VekIDrawItem_var& line : GenerationOf(view)->GetDrawItemList())
        if (++number % 10 == 0) ChangedView::Color(line, 255, 0, 0);
  }
  // The number of section marks that have lost one.
  static int HideAnArrow(const VekDocument_var& document) {
    int hidden = 0;
    for (const VekIView_var& view : ListViews(document))
      for (const VekISpecObject_var& callout : view->GetCallouts())
        if (const VekIDrwSectionCallout_var mark = callout)
          hidden += SUCCEEDED(VekDftVisPropertiesToolbox::SetShowMode(mark->GetStartArrow(), 1));
    return hidden;
  }
  static void Update(const VekDocument_var& document) {
    for (const VekIView_var& view : ListViews(document))
      VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1);
  }
  static std::string Check(const VekDocument_var& document) {
    VekCheckReport report;
    report.SetActive(VekListCheckRules());
    VekCheckDocument(document, report);
    std::string found;
    for (const VekCheckReport::Fault& fault : report.GetFaults())
      found += fault.rule->code.ToStdString() + " " + fault.rule->errorText.ToStdString() + "\n";
    return found;
  }

  fs::path folder = fs::temp_directory_path() / ("checked_drawing_" + std::to_string(getpid()));
};

}  // namespace

TEST_F(CheckedDrawing, NothingIsWrongWithWhatIsDrawn) {
  const std::vector<std::string> sheets[] = {
      {"--annotations", "--shaded", "--section", "0,30,50,30,50,20,100,20", "--detail", "72,20,12",
       "--auxiliary", "45"},
      {"--hidden", "--breakout", "0,0,40,25", "--break", "60,70", "--dimensions"},
      {"--raster", "--hidden", "--section", "0,30,100,30", "--shaded"},
      {InProject("examples/assembly.step"), "--section", "0,30,100,30", "--whole", "Bolt"},
      {InProject("examples/shaft.step"), "--raster"},
      {InProject("examples/assembly.step"), "--only", "Bracket", "--only", "Bolt"}};
  for (const std::vector<std::string>& arguments : sheets) {
    SCOPED_TRACE(arguments.back());
    const Request request = ReadArguments(arguments, ListOptions());
    const Model model(request.model);
    Drawing drawing(model.root);
    drawing.Make(request.work);
    EXPECT_EQ(Check(drawing.GetDocument()), "");
    for (const VekIView_var& view : ListViews(drawing.GetDocument())) {
      bool isUpToDate = false;
      VekIDftGenViewUpdate_var(GenerationOf(view))->IsViewUpToDate(&isUpToDate);
      EXPECT_TRUE(isUpToDate) << "what the user changes now would be lost";
    }
    ColorEveryTenthLine(drawing.GetDocument());
    EXPECT_EQ(Check(drawing.GetDocument()), "") << "with red lines";
    Update(drawing.GetDocument());
    EXPECT_EQ(Check(drawing.GetDocument()), "") << "after an update";

    const DrawingFixture drawn{drawing.GetDocument(), VekGetDrawing(drawing.GetDocument())}, other;
    const std::vector<VekIView_var> views = ListViews(drawn.document);
    // Else they would be called after their numbers.
    for (const VekISpecObject_var view : views) view->SetDisplayName(view->GetDisplayName());
    const std::string printed = PrintViews(drawn.document);
    for (const DrawingFixture* target : {&drawn, &other}) {
      Copy(drawn, {views.begin(), views.end()}, target);
      EXPECT_TRUE(target == &drawn || PrintViews(other.document) == printed);
      EXPECT_EQ(Check(target->document), "") << "with pasted views";
      Update(target->document);
      EXPECT_EQ(Check(target->document), "") << "with pasted views after an update";
    }
    CopiedFeatures lines;  // those of raster views are no features
    for (const VekISpecObject_var line : GenerationOf(views[0])->GetDrawItemList())
      if (line) lines.push_back(line);
    const std::size_t pasted = lines.empty() ? 0 : PasteInto(views[1], CopyOut(lines)).size();
    EXPECT_EQ(pasted, lines.size());
    EXPECT_EQ(Check(drawn.document), "") << "with pasted lines";

    for (const VekIView_var& view : ListViews(drawing.GetDocument()))
      EXPECT_EQ(VekIIsolate_var(GenerationOf(view))->Isolate(), S_OK);
    EXPECT_EQ(Check(drawing.GetDocument()), "") << "isolated";
    const std::string isolated = Print(drawing.GetDocument());
    KeepDrawing(drawing.GetDocument(), drawing.GetModel(), Path("isolated.drawing"));
    const VekDocument_var opened = OpenKeptDrawing(Path("isolated.drawing"));
    EXPECT_EQ(Check(opened), "") << "isolated and opened again";
    EXPECT_TRUE(Print(opened) == isolated);
  }
}

TEST_F(CheckedDrawing, IsolatedViewsNeedNoModel) {
  const Model model("");
  Drawing drawing(model.root);
  drawing.Make(ReadArguments({"--section", "0,30,100,30"}, ListOptions()).work);
  for (const VekIView_var& view : ListViews(drawing.GetDocument()))
    VekIIsolate_var(GenerationOf(view))->Isolate();
  KeepDrawing(drawing.GetDocument(), drawing.GetModel(), Path("alone.drawing"));
  for (const fs::directory_entry& file : fs::directory_iterator(Path("alone.drawing")))
    if (file.path().filename() != "sheets") fs::remove(file.path());
  const Outcome opened = Draw(Path("alone.drawing") + " -o " + Path("alone.svg"));
  EXPECT_EQ(opened.said.find("Error"), std::string::npos) << opened.said;
  EXPECT_TRUE(ReadFile(Path("alone.svg")) == Print(drawing.GetDocument()));
}

TEST_F(CheckedDrawing, EachRuleFindsAndMendsItsFault) {
  const Model model("");
  Drawing drawing(model.root);
  drawing.Make(ReadArguments({"--section", "0,30,100,30"}, ListOptions()).work);
  const VekDocument_var& document = drawing.GetDocument();
  const std::vector<VekIView_var> views = ListViews(document);
  const DrawingFixture sheet{document, VekGetDrawing(document)};
  const VekIView_var ofPart = sheet.AddView(0, 0, "Of a part"), cutOff = sheet.AddView(0, 0, "Cut off");
  const std::string sound = Print(document);

  const FaultMaker faults(document);
  faults.AddOrphans();
  faults.AddEmptyEntry(views[0]);
  faults.AddUnusedLink(views[0], model.root);
  EXPECT_EQ(HideAnArrow(document), 1);
  const Bracket shown;
  const Bolt other;
  faults.AddStrangeChange(ofPart, shown, other);
  faults.AddConnections(cutOff);
  KeepDrawing(drawing.GetDocument(), drawing.GetModel(), Path("faulty.drawing"));

  const Outcome named = Draw(Path("faulty.drawing") + " -o " + Path("faulty.svg"));
  EXPECT_EQ(named.exitCode, 0) << named.said;
  EXPECT_FALSE(ReadFile(Path("faulty.svg")) == sound) << "an arrow is hidden";
  const VekListValVekUnicodeString rules = VekListCheckRules();
  for (const VekUnicodeString& rule : rules)
    EXPECT_EQ(named.said.find(rule.ToStdString() + ": ") != std::string::npos, rule != "DWG_0")
        << rule.ToStdString() << " in " << named.said;

  const VekHandle<VekFeatureContainer> features = document->GetSpecContainer();
  for (const VekUnicodeString& rule : rules) {
    SCOPED_TRACE(rule.ToStdString());
    const std::string before = features->Dump();
    VekCheckReport report;
    VekCleanDocument(document, rule, report);
    if (report.GetCleanMessages().empty()) continue;
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_TRUE(features->Dump() == before);
    EXPECT_EQ(VekUndoManager::Redo(), S_OK);
  }
  EXPECT_EQ(Check(document).find("GME_1"), 0u);
  EXPECT_TRUE(Print(document) == sound);
}

TEST_F(CheckedDrawing, NothingIsLostWhileAPartIsAway) {
  {
    const Model model(InProject("examples/assembly.step"));
    Drawing drawing(model.root);
    drawing.Make(ReadArguments({"--section", "0,30,100,30", "--whole", "Bolt"}, ListOptions()).work);
    ColorEveryTenthLine(drawing.GetDocument());
    KeepDrawing(drawing.GetDocument(), drawing.GetModel(), Path("kept.drawing"));
  }
  auto printUpdated = [&] {
    const VekDocument_var document = OpenKeptDrawing(Path("kept.drawing"));
    Update(document);
    return Print(document);
  };
  const std::string kept = Print(OpenKeptDrawing(Path("kept.drawing"))), whole = printUpdated();
  EXPECT_NE(whole.find("#ff0000"), std::string::npos);

  std::vector<fs::path> parts;
  for (const fs::directory_entry& entry : fs::directory_iterator(folder / "kept.drawing"))
    if (entry.path().extension() == ".part") parts.push_back(entry.path());
  ASSERT_EQ(parts.size(), 3u);
  for (const fs::path& part : parts) {
    SCOPED_TRACE(part);
    fs::rename(part, folder / "away");
    {
      const VekDocument_var document = OpenKeptDrawing(Path("kept.drawing"));
      EXPECT_EQ(Check(document), "");
      for (const VekUnicodeString& rule : VekListCheckRules()) {
        VekCheckReport report;
        VekCleanDocument(document, rule, report);
      }
      document->Save(document->GetPath());
    }
    const Outcome run = Draw(Path("kept.drawing") + " -o " + Path("away.svg"));
    EXPECT_EQ(run.exitCode, 0);
    EXPECT_NE(run.said.find("Put this back into kept.drawing: " + part.filename().string()),
              std::string::npos)
        << run.said;
    EXPECT_TRUE(ReadFile(folder / "away.svg") == kept);
    std::ofstream(part) << "damaged";
    for (const auto& [rights, reason] :
         {std::pair(fs::perms::owner_all, "damaged"), {fs::perms::none, "You may not read this"}}) {
      fs::permissions(part, rights);
      const Outcome told = RunWithoutPrivileges("'" + InBuild("bin/draw") + "' " + Path("kept.drawing") +
                                                " -o " + Path("away.svg"));
      EXPECT_NE(told.said.find(reason + (" in kept.drawing: " + part.filename().string())), std::string::npos)
          << told.said;
    }
    fs::rename(folder / "away", part);
    EXPECT_TRUE(printUpdated() == whole);
  }
}

TEST_F(CheckedDrawing, NamesSomeOfManyMissingParts) {
  {
    const VekDocument_var document = VekProductServices::CreateDocument();
    const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Bolts");
    const std::vector<Bolt> bolts(12);
    for (const Bolt& bolt : bolts) {
      const VekIPrdObject_var part = VekProductServices::CreateProduct(document, "Bolt");
      VekProductServices::AddRepresentation(part, bolt.document);
      VekProductServices::AddInstance(root, part, {});
    }
    Drawing drawing(root);
    drawing.Make(Request().work);
    KeepDrawing(drawing.GetDocument(), root, Path("kept.drawing"));
  }
  for (int i = 1; i <= 12; ++i) fs::remove(folder / "kept.drawing" / (std::to_string(i) + " Bolt.part"));
  const Outcome run = Draw(Path("kept.drawing") + " -o " + Path("away.svg"));
  EXPECT_NE(run.said.find("10 Bolt.part and 2 more. Until then"), std::string::npos) << run.said;
}

TEST_F(CheckedDrawing, NamesViewsThatAreOutOfDate) {
  const std::string kept = Path("kept.drawing"), again = kept + " -o " + Path("new.svg");
  EXPECT_EQ(Draw(InProject("examples/assembly.step") + " -o " + kept).exitCode, 0);
  EXPECT_EQ(Draw(again).said, "The drawing is in " + Path("new.svg") + ".\n");
  {
    const VekDocument_var model = VekDocument::Open((kept + "/" + kKeptProduct).c_str());
    VekListValVekBaseUnknown_var parts;
    VekIPLMProducts_var(VekProductServices::GetRoot(model))->ListChildren(VekIPrdObject::ClassId(), parts);
    VekProductServices::Remove(VekIPrdObject_var(parts[parts.Size()]));
    model->Save(model->GetPath());
  }
  const Outcome run = Draw(again);
  EXPECT_NE(run.said.find("Not up to date with the model: "), std::string::npos) << run.said;
  EXPECT_NE(run.said.find("Top view"), std::string::npos) << run.said;
}

TEST_F(CheckedDrawing, NamesViewsWhosePartWasChangedUntilItIsPutBack) {
  const std::string kept = Path("kept.drawing"), again = kept + " -o " + Path("new.svg"),
                    part = kept + "/1 Bracket.part";
  ASSERT_EQ(Draw("--section 0,30,100,30 -o " + kept).exitCode, 0);
  const std::string before = ReadFile(part);
  {
    const VekDocument_var document = VekDocument::Open(part.c_str());
    const VekISpecObject_var root = VekIPrtContainer_var(document->GetSpecContainer())->GetPart();
    VekListValVekISpecObject_var features;
    VekIDescendants_var(root)->GetAllChildren(VekISpecObject::ClassName(), features);
    for (const VekISpecObject_var& feature : features)
      if (feature->GetType() == "Pad") VekFields(feature).SetDouble("Length", 14);
    root->Update();
    document->Save(document->GetPath());
  }
  EXPECT_NE(Draw(again).said.find("Section view"), std::string::npos);
  std::ofstream(part, std::ios::binary) << before;
  EXPECT_EQ(Draw(again).said, "The drawing is in " + Path("new.svg") + ".\n");
}

TEST_F(CheckedDrawing, KeepsRepairsThatSayNothing) {
  const std::string kept = Path("kept.drawing"), to = " -o " + Path("new.svg");
  {
    const Model model("");
    Drawing drawing(model.root);
    drawing.Make(Request().work);
    const VekDocument_var& document = drawing.GetDocument();
    const VekIView_var cutOff = DrawingFixture{document, VekGetDrawing(document)}.AddView(0, 0, "Cut off");
    VekFields(cutOff).SetInteger("ViewKind", 1);
    const VekISpecObject_var section = FaultMaker(document).AddOperator(cutOff, "Section");
    section->GetAttribute("NewLink3DSketch")->SetExternalObject(ListViews(document)[0]);
    KeepDrawing(document, model.root, kept);
  }
  EXPECT_NE(Draw(kept + to).said.find("DOS_0: "), std::string::npos);
  const Outcome cleaned = Draw(kept + " --clean DOS_0" + to);
  EXPECT_NE(cleaned.said.find("DOS_0 mended what it had found."), std::string::npos) << cleaned.said;
  const Outcome again = Draw(kept + to);
  EXPECT_EQ(again.said.find("DOS_0"), std::string::npos) << again.said;
}

TEST_F(CheckedDrawing, IsCleanedOnDemandAndElseLeftAlone) {
  std::string sound;
  {
    const Model model("");
    Drawing drawing(model.root);
    drawing.Make(ReadArguments({"--section", "0,30,100,30"}, ListOptions()).work);
    sound = Print(drawing.GetDocument());
    EXPECT_EQ(HideAnArrow(drawing.GetDocument()), 1);
    KeepDrawing(drawing.GetDocument(), drawing.GetModel(), Path("kept.drawing"));
  }
  const std::string kept = Path("kept.drawing"), sheets = ReadFile(kept + "/sheets"),
                    to = " -o " + Path("new.svg");
  fs::create_directories(folder / "damaged.drawing");
  std::ofstream(folder / "damaged.drawing/sheets") << sheets.substr(0, sheets.size() / 2);
  fs::create_directories(folder / "empty.drawing");
  const struct {
    std::string arguments;
    const char* said;
  } refused[] = {{kept + " --clean NONE", "No rule is called NONE. Choose one of "},
                 {kept + " --clean", "Write --clean RULE."},
                 {kept + " --clean DWC_2 --hidden", "is drawn already. Leave out"},
                 {"--clean DWC_2", "Only a drawing that was kept can be cleaned."},
                 {Path("damaged.drawing") + " --clean DWC_2", "is damaged and cannot be opened."},
                 {Path("empty.drawing") + " --clean DWC_2", "holds no drawing. Choose"}};
  for (const auto& c : refused) {
    const Outcome run = Draw(c.arguments + to);
    EXPECT_EQ(run.exitCode, 1) << c.arguments;
    EXPECT_NE(run.said.find(c.said), std::string::npos) << run.said;
  }
  // A full disk.
  const Outcome full =
      RunCommand("trap '' XFSZ; ulimit -f 8; '" + InBuild("bin/draw") + "' " + kept + " --clean DWC_2" + to);
  EXPECT_EQ(full.exitCode, 1) << full.said;
  EXPECT_EQ(full.said.find("no such table"), std::string::npos) << full.said;
  const Outcome idle = Draw(kept + " --clean DWC_1" + to);
  EXPECT_EQ(idle.exitCode, 0) << idle.said;
  EXPECT_NE(idle.said.find("DWC_1 found nothing that it can clean."), std::string::npos) << idle.said;
  EXPECT_TRUE(ReadFile(kept + "/sheets") == sheets);

  const Outcome cleaned = Draw(kept + " --clean DWC_2" + to);
  EXPECT_EQ(cleaned.exitCode, 0) << cleaned.said;
  EXPECT_NE(cleaned.said.find("The arrows were shown."), std::string::npos) << cleaned.said;
  EXPECT_TRUE(ReadFile(folder / "new.svg") == sound);
  const Outcome again = Draw(kept + to);
  EXPECT_EQ(again.said, "The drawing is in " + Path("new.svg") + ".\n");
  EXPECT_TRUE(ReadFile(folder / "new.svg") == sound);
}
