// Standards and view styles: files, and what is read from them.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/runtime/errors.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"
#include "platform/styles/style_sheet.h"

namespace {

// What an object reads below its path.
struct DraftingAccess : VekDftGenGVSAccessAdpt {
  VEK_COMPONENT(DraftingAccess, VekDftGenGVSAccessAdpt)
 public:
  // The name is put before what is asked for: "Generate.Fillets" is looked up as
  // "Drafting.Generate.Fillets", which matches the nesting of the groups in a style file.
  HRESULT GetGPSName(VekUnicodeString* name) override {
    *name = "Drafting";
    return S_OK;
  }
};
VEK_EXTENSION(DraftingAccess, VekStandalone, VekNull)
VEK_ANSWERS(DraftingAccess, VekIDftGenParamAccess)

std::string Problem(const std::string& xml) {
  // Expects the text to be refused, so each case checks two things: that no sheet comes back, and
  // that the reason returned here says why.
  VekUnicodeString problem;
  EXPECT_EQ(VekStyleSheet::Parse(xml, "mine.xml", problem), nullptr);
  return problem.ToStdString();
}

// Keeps a style file on disk for as long as the object lives. The file name is fixed, so two
// objects at once would overwrite each other's file, and the first to go would delete it for both.
class StyleFile {
 public:
  explicit StyleFile(const std::string& xml) : path_(VekGetTempDirectory() + "mine.xml") {
    // The stream is a temporary that closes at the end of this statement, so the text is on disk
    // before Add reads it.
    std::ofstream(path_.ToStdString()) << xml;
  }
  // Removes the file alone; what Add has registered is not taken back here.
  ~StyleFile() { std::filesystem::remove(path_.ToStdString()); }
  // Returns the problem as text, so an empty text means success.
  VekUnicodeString Add() const { return VekStandardFiles::Add(path_); }

 private:
  VekUnicodeString path_;
};

}  // namespace

TEST(StandardFiles, SayWhatIsWrongAndWhere) {
  const std::string head = "<standard category=\"generativeparameters\" name=\"Mine\">\n";
  // part is a piece of the expected message, not the whole, so the wording around it may change.
  struct {
    const char* name;
    std::string xml, part;
  } cases[] = {
      {"cut off", head + "<group name=\"A\">", "no complete XML file"},
      {"another file", "<svg/>", "must begin with <standard"},
      {"nameless value", head + "<group name=\"A\">\n<integer>3</integer></group></standard>",
       "Line 3 of \"mine.xml\": <integer>"},
      {"unknown element", head + "<number name=\"A\">3</number></standard>", "there is no <number>"},
      {"text for a number", head + "<integer name=\"A\">3.5</integer></standard>", "the value of \"A\""},
      {"two colours", head + "<color name=\"A\">1 2</color></standard>", "three whole numbers"},
      {"not finite", head + "<real name=\"A\">inf</real></standard>", "the value of \"A\""},
      {"a path as name", "<standard category=\"../x\" name=\"Mine\"/>", "Leave out slashes"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_NE(Problem(c.xml).find(c.part), std::string::npos) << Problem(c.xml);
  }
  std::string deep = head;
  // Each opened group is closed again, so the file is well formed and its depth is the one thing
  // to object to. A parser that recursed without a limit could exhaust the stack here.
  for (int i = 0; i < 100000; ++i) deep += "<group name=\"A\">";
  for (int i = 0; i < 100000; ++i) deep += "</group>";
  EXPECT_NE(Problem(deep + "</standard>").find("nested too deeply"), std::string::npos);
  // One path does not exist, the other is a directory. A directory can often be opened as a stream
  // on Unix, so both must end in the same message.
  for (const char* path : {"/nowhere.xml", "/tmp"})
    EXPECT_NE(VekStandardFiles::Add(path).ToStdString().find("cannot be opened"), std::string::npos) << path;
}

TEST(ViewStyles, TheBuiltInOneIsRead) {
  VekIDftGenParamAccess_var access = new DraftingAccess;
  // The start values here and below differ from the expected results, so a read that succeeds
  // without writing is noticed: 1 against 255 for the colour, 7 against 1 for the flag.
  VekUnicodeString text = "unread";
  EXPECT_TRUE(FAILED(VekDftGVSToolbox::GetGVSAttribute(access, "Generate.Fillets", text))) << "not bound yet";
  // The name is accepted with its ending ".xml"; other tests give the same style without it.
  ASSERT_EQ(access->DefineAccess("DefaultGenerativeStyle.xml", nullptr), S_OK);
  EXPECT_EQ(VekDftGVSToolbox::GetGVSAttribute(access, "Generate.Fillets", text), S_OK);
  EXPECT_EQ(text, "Boundaries");

  int number = 0, color[3] = {1, 1, 1};
  double step = 0;
  unsigned char flag = 7;
  EXPECT_EQ(VekDftGVSToolbox::GetGVSAttribute(access, "Generate.Approximate.LevelOfDetail", number), S_OK);
  EXPECT_EQ(number, 4);
  EXPECT_EQ(VekDftGVSToolbox::GetGVSAttribute(access, "Generate.ShadedBackground.OperatorsColor", color),
            S_OK);
  EXPECT_EQ(color[0], 255);
  EXPECT_EQ(
      VekDftGVSToolbox::GetGVSAttribute(access, "ViewDressup.GeneratedGeometry.HandDrawnEdges.Step", step),
      S_OK);
  EXPECT_EQ(step, 5.0);
  EXPECT_EQ(VekDftGVSToolbox::GetGVSAttribute(access, "Generate.CenterLines", flag), S_OK);
  EXPECT_EQ(flag, 1);
  EXPECT_TRUE(
      FAILED(VekDftGVSToolbox::GetGVSAttribute(access, "ViewDressup.Operators.3DClipping.Linetype", number)));
  // Fillets exists but holds a text. Neither this failed read nor the one before it touches
  // number, which still has the 4 from LevelOfDetail.
  EXPECT_TRUE(FAILED(VekDftGVSToolbox::GetGVSAttribute(access, "Generate.Fillets", number)))
      << "a text is no number";
  EXPECT_EQ(number, 4) << "what is missing leaves the default";
}

TEST(ViewStyles, TheUsersOwnFileCounts) {
  // The names of the nested groups, joined by dots, make up the path Drafting.Generate.Fillets.
  // "Symbolic" differs from the "Boundaries" of the built-in style, so the result shows which file
  // was read.
  StyleFile file(R"(<standard category="generativeparameters" name="Workshop">
    <group name="Drafting"><group name="Generate"><text name="Fillets">Symbolic</text></group></group></standard>)");
  ASSERT_EQ(file.Add(), "");
  VekIDftGenParamAccess_var access = new DraftingAccess;
  // The file must be added first, as the style is then found by the name in its XML, "Workshop",
  // and not by the file name.
  ASSERT_EQ(access->DefineAccess("Workshop", nullptr), S_OK);
  VekUnicodeString text;
  EXPECT_EQ(access->GetAttribute("Generate.Fillets", text), S_OK);
  EXPECT_EQ(text, "Symbolic");
  // Locate gives a position counted from 1, so 0 means that the name is not listed.
  EXPECT_TRUE(VekStandardFiles::List("generativeparameters").Locate("Workshop"));
  // The slashes would lead to a style that does exist, and it is refused all the same. The refusal
  // comes before the binding changes, so Workshop can still be read.
  EXPECT_TRUE(FAILED(access->DefineAccess("../generativeparameters/DefaultGenerativeStyle", nullptr)))
      << "a name, never a path";
  EXPECT_EQ(access->GetAttribute("Generate.Fillets", text), S_OK) << "and the old binding stays";
}

TEST(ViewStyles, ADescriptionMustSuitTheStyle) {
  VekIDftGenGVSReaderInternal_var reader;
  // Creates the reader by class name and interface identifier. The result arrives through an
  // untyped pointer, so the identifier must match the type of the handle.
  ASSERT_EQ(VekInstantiateComponent("VekDftGenGVSReaderImpl", VekIDftGenGVSReaderInternal::ClassId(),
                                    reinterpret_cast<void**>(reader.Receive())),
            S_OK);
  ASSERT_EQ(reader->DefineAccess("DefaultGenerativeStyle", nullptr), S_OK);
  VekIDftGenGVSAttributeDescription_var description;
  // The type is checked against the style when the description is made: Fillets is a text, so an
  // integer for it is refused and a text accepted.
  EXPECT_TRUE(FAILED(reader->CreateIntegerDescription("Generate.Fillets", 2, description.Receive())));
  ASSERT_EQ(reader->CreateTextDescription("Generate.Fillets", "Symbolic", description.Receive()), S_OK);
  int type = 0, number = 0;
  EXPECT_EQ(description->GetType(type), S_OK);
  EXPECT_EQ(type, 2);
  // A description does not convert: one made from a text gives no integer.
  EXPECT_TRUE(FAILED(description->GetIntegerValue(number)));
}
