// Views that are copied within a drawing, or into another one.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <sstream>

#include "interfaces/operator_place.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/leaders.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/view_letters.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/runtime/errors.h"
#include "platform/styles/standards.h"
#include "platform/styles/style_services.h"
#include "tests/support/changed_view.h"
#include "tests/support/copied_views.h"
#include "tests/support/dump.h"
#include "tests/support/front_view.h"
#include "tests/support/saved_files.h"

namespace {

// A style that the standards' folder knows, too. There it says what it was given last.
void DefineStyle(const char* hiddenLines) {
  const std::string path = testing::TempDir() + "Own.xml";
  std::ofstream(path) << R"(<standard category="generativeparameters" name="Own"><group name="Drafting">
      <group name="Generate"><text name="HiddenLines">)"
                      << hiddenLines << "</text></group></group></standard>";
  ASSERT_EQ(VekStandardFiles::Add(path), "");
}

std::string Print(const VekISheet_var& sheet) {
  const std::string path = testing::TempDir() + "copies.svg";
  EXPECT_EQ(VekPrintSheet(sheet, path.c_str()), "");
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

struct CopiesTest : FrontViewFixture, testing::Test {
  // Its style belongs to this drawing alone, as do the colour of a line and the pattern of an area.
  VekIDftView_var MakeStyledSection() {
    DefineStyle("Yes");
    VekIDftView_var section;
    EXPECT_EQ(views->CreateSectionView(300, 100, 0, {{72, -10}, {72, 60}}, {1, 0, 0}, front,
                                       section.Receive(), "", 0, nullptr, 4),
              S_OK);
    const VekUnicodeString style = "Own";
    EXPECT_EQ(VekGetGenerated<VekIHlrView>(section)->SetGPSName(&style), S_OK);
    VekFields(section).Unset("HiddenLinesMode");
    DefineStyle("No");
    VekGetGenerated<VekIDftGenViewUpdate>(section)->UpdateView(1);
    ChangedView::Color(VekGetGenerated<VekIHlrView>(section)->GetDrawItemList()[1], 255, 0, 0);
    EXPECT_EQ(VekIDrawShape_var(VekGetGenerated<VekIHlrView>(section)->GetShapeList()[1])
                  ->SetStandardPattern("Wide", 1),
              S_OK);
    return section;
  }
  void CloseDrawing() {
    sheet = nullptr;
    drawing = nullptr;
    factory = nullptr;
    views = nullptr;
    front = nullptr;
    document = nullptr;
  }
};

// Drawings whose features are counted in other units.
class Scales : public VekIScalesServices {
  VEK_COMPONENT(Scales)
 public:
  explicit Scales(const VekDocument_var& large) : large_(large) {}
  HRESULT GetScale(VekBaseUnknown* object, int* scale) override {
    const VekILinkableObject_var known = object;
    *scale = known && known->GetDocument() == large_.Get() ? 2 : 1;
    return answer;
  }
  HRESULT answer = S_OK;

 private:
  VekDocument_var large_;
};
VEK_EXTENSION(Scales, VekStandalone)
VEK_ANSWERS(Scales, VekIScalesServices)

}  // namespace

// Copies of a project share the identifiers of their documents.
TEST(Copies, ShowWhatTheyShowedInTheirOwnCopyOfAProject) {
  const SavedFiles original("project"), copy("project copy");
  {
    const FrontViewFixture drawn;
    original.Save(drawn.assembly);
    drawn.document->Save(original("drawing"));
  }
  std::filesystem::copy(original.folder, copy.folder);
  const auto findProduct = [](const VekISpecObject_var& view) {
    const VekIValue_var root = VekGetGenerated<VekIInstance>(VekIDftView_var(view))->GetValue("PrdLink");
    return VekILinkableObject_var(root->AsObject())->GetDocument()->GetPath();
  };
  const VekDocument_var first = VekDocument::Open(original("drawing"));
  EXPECT_EQ(findProduct(FindView(first)), original("products"));
  const VekDocument_var second = VekDocument::Open(copy("drawing"));
  const DrawingFixture elsewhere;
  for (const VekISpecObject_var sheet :
       {elsewhere.sheet, VekISheet_var(VekGetDrawing(first)->GetSheets()[1])}) {
    const CopiedFeatures pasted = PasteInto(sheet, CopyOut({FindView(second)}));
    ASSERT_EQ(pasted.size(), 1u);
    EXPECT_EQ(findProduct(pasted[0]), copy("products"));
  }
}

TEST_F(CopiesTest, LookTheSameInAnotherDrawing) {
  CopiedFeatures originals{front, MakeStyledSection()};
  originals[0]->SetDisplayName("Front");
  originals[1]->SetDisplayName("Section");
  const std::string look = Dump(VekIView_var(originals[1])), printed = Print(sheet);
  EXPECT_NE(look.find("hidden line"), std::string::npos);
  EXPECT_NE(look.find("Wide"), std::string::npos);
  EXPECT_NE(printed.find("#ff0000"), std::string::npos);
  VekListValVekBaseUnknown_var extracted = CopyOut(originals);
  originals.clear();
  for (const bool isClosed : {false, true}) {
    SCOPED_TRACE(isClosed ? "the first drawing is closed" : "both are open");
    if (isClosed) CloseDrawing();
    const DrawingFixture other;
    const CopiedFeatures copies = PasteInto(other.sheet, extracted);
    ASSERT_EQ(copies.size(), 2u);
    for (int updates = 0; updates < 3; ++updates) {
      EXPECT_EQ(Dump(VekIView_var(copies[1])), look) << "after " << updates << " updates";
      EXPECT_TRUE(Print(other.sheet) == printed) << "after " << updates << " updates";
      for (const VekISpecObject_var& copy : copies) {
        copy->SetUpToDate(false);
        VekGetGenerated<VekIDftGenViewUpdate>(copy)->UpdateView(1);
      }
    }
  }
}

TEST_F(CopiesTest, TakeAlongWhatTheyChangeOfTheirStyle) {
  const VekIDftView_var section = MakeStyledSection();
  VekIDftGenGVSOverloadAccess_var overloads;
  ASSERT_EQ(VekGetGenerated<VekIDftGenGVSSpecsAccess>(section)->GetGVSOverloadAccess(overloads, true), S_OK);
  overloads->SetIntegerOverload("Drafting.Generate.Approximate.LevelOfDetail", 7);
  const DrawingFixture other;
  for (const DrawingFixture* target : {static_cast<const DrawingFixture*>(this), &other}) {
    const VekIDftView_var copy = Copy(*this, {section}, target)[0];
    VekUnicodeString style;
    int level = 0;
    VekGetGenerated<VekIHlrView>(copy)->GetGPSName(&style);
    VekIGenerSpec_var(copy)->GetApproximateLevelOfDetail(&level);
    EXPECT_EQ(style, "Own");
    EXPECT_EQ(level, 7);
    EXPECT_FALSE(IsUpToDate(copy)) << "the style may say something else here";
  }
}

TEST_F(CopiesTest, AreTakenBackByOneUndo) {
  const VekIDftView_var section = MakeStyledSection();
  const DrawingFixture other;
  for (const DrawingFixture* target : {static_cast<const DrawingFixture*>(this), &other}) {
    const auto count = [&] { return target->document->GetSpecContainer()->ListMembersHere("").Size(); };
    const int before = count();
    const std::string printed = Print(target->sheet);
    ASSERT_EQ(VekUndoManager::Begin("Paste"), S_OK);
    Copy(*this, {front, section}, target);
    ASSERT_EQ(VekUndoManager::Commit(), S_OK);
    const std::string withCopies = Print(target->sheet);
    EXPECT_NE(withCopies, printed);
    ASSERT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(count(), before);
    EXPECT_TRUE(Print(target->sheet) == printed);
    ASSERT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_TRUE(Print(target->sheet) == withCopies);
  }
}

// The view that they were taken from stays behind.
TEST_F(CopiesTest, OfDerivedViewsNeedNoOthers) {
  VekIDftView_var detail, quickDetail, section, auxiliary;
  views->CreateDetailViewFromCircle(300, 100, 0, {30, 15}, 22, front, detail.Receive(), "", 1, nullptr, 4);
  views->CreateDetailViewFromCircle(300, 200, 1, {30, 15}, 22, front, quickDetail.Receive(), "", 1, nullptr,
                                    4);
  views->CreateSectionView(400, 250, 0, {{70, -10}, {70, 60}}, {1, 0, 0}, front, section.Receive(), "", 1,
                           nullptr, 4);
  views->CreateProjectionView(0, 0, {1, 0, 0}, front, auxiliary.Receive(), "", 1, nullptr, nullptr, 4);
  const auto linesOf = [](const VekIDftView_var& view) {
    const std::string text = Dump(VekIView_var(view));
    return text.substr(text.find('\n'));
  };
  const DrawingFixture other;
  for (const VekIDftView_var& view : {detail, quickDetail, section, auxiliary})
    for (const DrawingFixture* target : {static_cast<const DrawingFixture*>(this), &other}) {
      SCOPED_TRACE(VekIView_var(view)->GetViewType());
      const std::string lines = linesOf(view);
      const VekIDftView_var copy = Copy(*this, {view}, target)[0];
      EXPECT_EQ(linesOf(copy), lines);
      const VekISpecObject_var marked = VekFields(copy).GetFeatures("Operator")[1];
      EXPECT_EQ(bool(FindCalloutView(marked)), target != &other) << "no mark in a foreign drawing";
      VekISpecObject_var(VekGetGenerated<VekIHlrView>(copy))->SetUpToDate(false);
      VekGetGenerated<VekIDftGenViewUpdate>(copy)->UpdateView(1);
      EXPECT_EQ(linesOf(copy), lines) << "after an update";
    }
  EXPECT_EQ(VekTakeViewLetter(other.drawing), "E") << "the next view must not be taken for a copy";
}

// The marks of a cut view went with it. They come back as the user had made them, once.
TEST_F(CopiesTest, OfCutViewsAreMarkedAgain) {
  VekIDftView_var detail, section, auxiliary;
  views->CreateDetailViewFromCircle(300, 100, 0, {30, 15}, 22, front, detail.Receive(), "", 1, nullptr, 4);
  views->CreateSectionView(400, 250, 0, {{70, -10}, {70, 60}}, {1, 0, 0}, front, section.Receive(), "", 1,
                           nullptr, 4);
  views->CreateProjectionView(0, 0, {1, 0, 0}, front, auxiliary.Receive(), "", 1, nullptr, nullptr, 4);
  const VekIView_var parent = front;
  for (const VekIDrwCallout_var mark : parent->GetCallouts())
    dynamic_cast<VekDrwLineCallout&>(*mark).SetProfileThickness(4);
  for (VekISpecObject_var view : {detail, section, auxiliary}) view->SetDisplayName("Derived");
  const std::string printed = Print(sheet);
  const int marks = parent->GetCallouts().Size();
  for (VekISpecObject_var view : {detail, section, auxiliary}) {
    SCOPED_TRACE(VekIView_var(view)->GetViewType());
    const VekListValVekBaseUnknown_var extracted = CopyOut({view});
    VekICutAndPastable_var(document->GetSpecContainer())->Remove({VekBaseUnknown_var(view)}, nullptr);
    EXPECT_EQ(parent->GetCallouts().Size(), marks - 1);
    PasteInto(sheet, extracted);
    EXPECT_EQ(parent->GetCallouts().Size(), marks);
    const VekISpecObject_var second = PasteInto(sheet, extracted)[0];
    EXPECT_EQ(parent->GetCallouts().Size(), marks);
    VekDibProtectedServices::DeleteSpecAndConnection(second);
  }
  EXPECT_TRUE(Print(sheet) == printed);
}

// A copied mark that was hidden remembers nothing: its letter tells in which form it was seen.
TEST_F(CopiesTest, HiddenMarksComeBackWithTheirLetterTiedToThem) {
  VekIDftView_var detail;
  views->CreateDetailViewFromCircle(300, 100, 0, {30, 15}, 22, front, detail.Receive(), "", 1, nullptr, 0);
  const VekIDrwDetailCallout_var mark = VekIView_var(front)->GetCallouts()[1];
  mark->SetVisibilityMode(2);
  VekDibProtectedServices::DeleteSpecAndConnection(mark->GetText1());
  VekISpecObject_var(mark)->Build();
  mark->SetVisibilityMode(0);
  const std::vector<VekIDftView_var> copies = Copy(*this, {front, detail});
  ASSERT_EQ(copies.size(), 2u);
  const VekIDrwDetailCallout_var copied = VekIView_var(copies[0])->GetCallouts()[1];
  const VekIDrwEltWithLeader_var letter = copied->GetText1();
  ASSERT_EQ(letter->GetLeaderCount(), 0);
  copied->SetVisibilityMode(1);
  EXPECT_EQ(letter->GetLeaderCount(), 1);
}

TEST_F(CopiesTest, WithoutTheirLinesWaitForAnUpdate) {
  constexpr unsigned kWithoutGenerated = 8;
  const std::string look = Dump(VekIView_var(front));
  const DrawingFixture other;
  VekCCP_global_services::SetCCPType(kWithoutGenerated);
  const VekIDftView_var copy = Copy(*this, {front}, &other)[0];
  VekCCP_global_services::SetCCPType(0);
  EXPECT_EQ(CountLines(copy), 0);
  EXPECT_FALSE(IsUpToDate(copy));
  VekGetGenerated<VekIDftGenViewUpdate>(copy)->UpdateView(1);
  EXPECT_EQ(Dump(VekIView_var(copy)), look);
}

TEST_F(CopiesTest, OfIsolatedViewsStayAsTheyAre) {
  front->SetScale(0.5);
  VekISpecObject_var(front)->SetDisplayName("Front");
  ASSERT_EQ(VekIIsolate_var(VekGetGenerated<VekIHlrView>(front))->Isolate(), S_OK);
  const std::string printed = Print(sheet);
  const DrawingFixture other;
  const VekIDftView_var copy = Copy(*this, {front}, &other)[0];
  EXPECT_TRUE(Print(other.sheet) == printed);
  VekGetGenerated<VekIDftGenViewUpdate>(copy)->UpdateView(1);
  EXPECT_TRUE(Print(other.sheet) == printed);
}

TEST_F(CopiesTest, StayAwayFromDrawingsOfAnotherScale) {
  const DrawingFixture other;
  const VekHandle<Scales> scales = new Scales(other.document);
  VekGlobalFunctions2::SetScalesServices(scales);
  const VekHandle<VekFeatureContainer> features = other.document->GetSpecContainer();
  const std::string before = features->Dump();
  const VekListValVekBaseUnknown_var extracted = CopyOut({front});
  try {
    PasteInto(other.sheet, extracted);
    ADD_FAILURE() << "it was pasted";
  } catch (const VekErrorPtr<VekDrwError>& error) {
    EXPECT_THAT(error->GetNLSMessage().ToStdString(), testing::HasSubstr("has another scale"));
  }
  EXPECT_EQ(features->Dump(), before);
  EXPECT_EQ(PasteInto(sheet, extracted).size(), 1u);
  scales->answer = E_FAIL;
  EXPECT_EQ(PasteInto(other.sheet, extracted).size(), 1u) << "nobody knows the scales";
  VekGlobalFunctions2::SetScalesServices(nullptr);
}

TEST_F(CopiesTest, LeaveTheTablesOfTheirFirstDrawing) {
  const VekISpecObject_var generation = VekGetGenerated<VekIHlrView>(front);
  const VekISpecAttribute_var used = generation->GetAttribute("Internally_used_objects");
  used->Unset();
  used->SetSpecObject(generation);
  testing::internal::CaptureStdout();
  const VekISpecObject_var copy = Copy(*this, {front})[0];
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            " VekHLRViewForCCPExt::Update      PMTS links !!!!   : 1\n");
  EXPECT_EQ(
      VekFields(VekFields(copy).GetFeature("HlrViewattr")).GetFeatures("Internally_used_objects").Size(), 0);
  EXPECT_EQ(used->GetListSize(), 1);
}

TEST_F(CopiesTest, TheGenerationTellsWhatMayLeadToTheModel) {
  const VekIDftView_var section = MakeStyledSection();
  const auto count = [&](const char* interfaceName) {
    VekListValVekISpecObject_var children;
    VekIDescendants_var(VekGetGenerated<VekIHlrView>(section))->GetAllChildren(interfaceName, children);
    return children.Size();
  };
  EXPECT_EQ(count("VekIDrawShape"), VekGetGenerated<VekIHlrView>(section)->GetShapeList().Size());
  EXPECT_EQ(count("VekIDftGenViewLinks"), 1);
  EXPECT_GT(count("VekIDftGenExternalLink"), 0);
  EXPECT_EQ(count("VekIDftGen2DTo3DStabilizer"), 1) << "the line that is red";
  EXPECT_EQ(count("VekIDrawItem"), 0);
  EXPECT_EQ(count("VekISheet"), 0);
}

// ---- Lines, points and areas ----

namespace {

struct CopiedLinesTest : CopiesTest {
  static VekListValVekISpecObject_var LinesOf(const VekIDftView_var& view) {
    VekListValVekISpecObject_var lines;
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList())
      lines.Append(item);
    return lines;
  }
};

}  // namespace

TEST_F(CopiedLinesTest, BelongToTheirNewView) {
  const VekIDftView_var section = MakeStyledSection();
  const CopiedFeatures red{LinesOf(section)[1]};
  const std::string lines = Dump(VekIView_var(front)), printed = Print(sheet);
  const int count = LinesOf(front).Size();
  ASSERT_EQ(VekUndoManager::Begin("Paste"), S_OK);
  const CopiedFeatures copies = PasteInto(front, CopyOut(red));
  ASSERT_EQ(VekUndoManager::Commit(), S_OK);
  ASSERT_EQ(copies.size(), 1u);
  const auto expectLine = [&](const VekIDftView_var& view, const VekISpecObject_var& line, const char* when) {
    const VekListValVekISpecObject_var shown = LinesOf(view);
    EXPECT_EQ(shown.Size(), count + 1) << when;
    EXPECT_EQ(std::count(shown.begin(), shown.end(), line), 1) << when;
    EXPECT_EQ(EndsOf(line), EndsOf(red[0])) << when;
    EXPECT_EQ(ChangedView(view).Red().Size(), 1) << when;
  };
  expectLine(front, copies[0], "pasted");
  EXPECT_EQ(VekISpecObject_var(copies[0]->GetFather())->GetFather(), front);
  const std::string withLine = Print(sheet);
  EXPECT_NE(withLine, printed);
  ASSERT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(Dump(VekIView_var(front)), lines);
  EXPECT_TRUE(Print(sheet) == printed);
  ASSERT_EQ(VekUndoManager::Redo(), S_OK);
  expectLine(front, copies[0], "redone");
  EXPECT_TRUE(Print(sheet) == withLine);

  const DrawingFixture other;
  views = other.sheet;
  const VekIDftView_var away = NewView(100, 100, Front());
  views = sheet;
  expectLine(away, PasteInto(away, CopyOut(red))[0], "in another drawing");

  const VekListValVekISpecObject_var all = LinesOf(section);
  PasteInto(front, CopyOut({all.begin(), all.end()}));
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  EXPECT_EQ(Dump(VekIView_var(front)), lines) << "the model has no such lines there";
}

TEST_F(CopiedLinesTest, AreKeptWithTheDrawing) {
  const SavedFiles files("copied_lines");
  std::string look, printed;
  {
    const VekIDftView_var section = MakeStyledSection();
    CopiedFeatures elements{LinesOf(section)[1], VekGetGenerated<VekIHlrView>(section)->GetShapeList()[1]};
    const VekListValVekBaseUnknown_var extracted = CopyOut(elements);
    EXPECT_EQ(PasteInto(front, extracted).size(), 2u);
    look = Dump(VekIView_var(front));
    printed = Print(sheet);
  }
  files.Save(assembly);
  document->Save(files("lines.drawing"));
  CloseDrawing();
  const VekDocument_var reopened = VekDocument::Open(files("lines.drawing"));
  EXPECT_EQ(Dump(FindView(reopened)), look);
  EXPECT_TRUE(Print(VekGetDrawing(reopened)->GetSheets()[1]) == printed);
}
