// What rules and formulas read of a view and its lines, and what they set.
#include <gtest/gtest.h>

#include <set>

#include "platform/knowledge/knowledge.h"
#include "tests/support/front_view.h"

namespace {

// Changes a generated front view through the named values that rules and formulas see, then checks
// the value read back, the lines drawn, or both. Read hands out the value object and gives an
// empty one for unknown names, so Number suits known names only. Write wraps numbers as reals,
// even for attributes that hold integers, while WriteText wraps strings. GoogleTest builds the
// fixture anew for each test, so each one starts from its own members.
struct ViewKnowledge : testing::Test, FrontViewFixture {
  VekIValue_var Read(const char* name) const { return VekGetGenerated<VekIInstance>(front)->GetValue(name); }
  int Number(const char* name) const { return Read(name)->AsInteger(); }
  HRESULT Write(const char* name, double value) const {
    const VekIValue_var given = VekParmDictionary::CreateReal("", value);
    return VekGetGenerated<VekIInstanceAttributes>(front)->SetValue(name, given);
  }
  HRESULT WriteText(const char* name, const char* value) const {
    const VekIValue_var given = VekParmDictionary::CreateString("", value);
    return VekGetGenerated<VekIInstance>(front)->SetValue(name, given);
  }
};

}  // namespace

TEST_F(ViewKnowledge, ValuesShowAtOnce) {
  EXPECT_EQ(VekGetGenerated<VekIInstance>(front)->Type(), "HlrView");
  const int lines = CountLines(front);
  EXPECT_EQ(Number("DrwItemListSize"), lines);
  EXPECT_EQ(Write("HiddenLinesMode", 1), S_OK);
  // No update is asked for between the write and this count, so setting the value has to
  // regenerate the view by itself.
  EXPECT_GT(CountLines(front), lines);
  EXPECT_EQ(Number("HiddenLinesMode"), 1);
  // 0.9 is cut to 0. Were it rounded to 1, hidden lines would stay and the count below would not
  // return to its first value.
  EXPECT_EQ(Write("HiddenLinesMode", 0.9), S_OK) << "only whole numbers count";
  EXPECT_EQ(CountLines(front), lines);
}

TEST_F(ViewKnowledge, EachPropertyIsItsOwn) {
  const struct {
    const char* name;
    double written;
    int read;
  } cases[] = {{"RepSizeLimit", 2, 2},
               {"CenterlineExtractionMode", 1, 1},
               {"PatternGenerationMode", 0, 0},
               {"ColorInheritance", 1, 1},
               {"AxisLineExtractionMode", 1, 1},
               {"ThreadExtractionMode", 1, 1},
               {"FilletRep", 3, 3},
               {"PointExtractionMode", 1, 1},
               {"PointSymbol", 4, 4},
               {"WireframeExtractionMode", 1, 1},
               {"Wireframes", 1, 1},
               {"OcclusionCulling", 1, 1},
               {"DftGenerationMode", 3, 3}};
  for (const auto& c : cases) {
    // The view must hold another value beforehand, or the read in the second loop would prove
    // nothing. It also notices an earlier row's write that spilled into this attribute.
    EXPECT_NE(Number(c.name), c.read) << c.name;
    EXPECT_EQ(Write(c.name, c.written), S_OK) << c.name;
  }
  // Reads start only after the last write, so a later row that overwrote an earlier one shows
  // here.
  for (const auto& c : cases) EXPECT_EQ(Number(c.name), c.read) << c.name;
}

TEST_F(ViewKnowledge, SomeAreOnlyRead) {
  for (const char* name :
       {"RasterMode", "LODVisu", "LODPrint", "CustDPIValueVisu", "CustDPIValuePrint", "LODValueApprox"}) {
    // Writing before + 1 guarantees a different value, so a write that is refused but still stored
    // can't go unnoticed.
    const double before = Read(name)->AsReal();
    EXPECT_EQ(Write(name, before + 1), E_NOTIMPL) << name;
    EXPECT_EQ(Read(name)->AsReal(), before) << name;
  }
  EXPECT_EQ(Number("DftGenerationMode"), 1) << "exact";
  // The value lies one above the platform's constant, so the two can't be compared directly.
  EXPECT_EQ(Number("ViewType"), VekDrwFrontView + 1);
  EXPECT_EQ(Read("PrdLink")->AsObject()->GetImpl(0), assembly.root->GetImpl(0));
  // Any failure code will do here, unlike the E_NOTIMPL that the names above must give.
  for (const char* name : {"ViewType", "PrdLink", "IsLinkBroken", "NoSuchAttribute"})
    EXPECT_TRUE(FAILED(Write(name, 1))) << name;
  EXPECT_FALSE(Read("NoSuchAttribute"));

  EXPECT_TRUE(Read("IsLinkLoaded")->AsBoolean());
  EXPECT_FALSE(Read("IsLinkBroken")->AsBoolean());
  VekIDftGenViewLinks_var links;
  VekGetGenerated<VekIDftGenView>(front)->GetViewLinks(links.Receive());
  // The view isn't updated after this, so IsLinkBroken has to follow the links as they are when it
  // is read.
  links->RemoveAllLinks();
  EXPECT_TRUE(Read("IsLinkBroken")->AsBoolean());
}

TEST_F(ViewKnowledge, StylesAreNamesAndNoPaths) {
  EXPECT_EQ(Read("GVSName")->AsString(), "NoGVS");
  EXPECT_EQ(WriteText("GVSName", "DefaultGenerativeStyle"), S_OK);
  // The first name is the accepted one behind a "../", so a lookup that used only the last part of
  // a path would be caught.
  for (const char* name : {"../DefaultGenerativeStyle", "/etc/passwd", "..", ""})
    EXPECT_TRUE(FAILED(WriteText("GVSName", name))) << name;
  // Refused names leave the last accepted one in place.
  EXPECT_EQ(Read("GVSName")->AsString(), "DefaultGenerativeStyle");
}

TEST_F(ViewKnowledge, LinesNameThePartThatTheyShow) {
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    VekIGenerSpec_var(front)->SetGenerationMode(mode);
    // The mode was set on the parameters and not through a named value, so the lines are
    // regenerated explicitly before they are read.
    VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
    // Many lines share a part, and the set folds them into one name each.
    std::set<std::string> names;
    for (const VekIInstance_var line : VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()) {
      ASSERT_TRUE(line);
      const VekIValue_var name = line->GetValue("InstanceNameGenItem");
      ASSERT_TRUE(name);
      names.insert(name->AsString().ToStdString());
      EXPECT_FALSE(line->GetValue("NoSuchAttribute"));
    }
    // Each of the four parts needs at least one line that names it; further names don't matter.
    for (const VekIPrdObject_var& instance :
         {assembly.base, assembly.bracket, assembly.firstBolt, assembly.secondBolt})
      EXPECT_TRUE(names.contains(VekIAlias_var(instance)->GetAlias().ToStdString()));
  }
  // An item made from nulls has no part to name, so its value must be empty, not an error or a
  // made-up name.
  const VekIInstance_var bare = VekIDrwHLREltFactory_var(VekGetGenerated<VekIHlrView>(front))
                                    ->CreateGenItem(nullptr, nullptr, VekDrwVisible, nullptr);
  EXPECT_FALSE(bare->GetValue("InstanceNameGenItem"));
}
