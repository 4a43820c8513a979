// Patterns that scripts give to materials.
#include "platform/drafting/patterns.h"
#include "platform/drafting/view_scripting.h"
#include "platform/material/material.h"
#include "platform/sketch/curves.h"
#include "platform/styles/pattern_descriptions.h"
#include "tests/scripting/scripted_sheet.h"

VEK_MODULE()

static std::unique_ptr<VekPatternVisu> PatternOf(const VekISpecObject_var& material) {
  VekUnicodeString name, text;
  VekISpecObject_var pattern;
  VekIDrwMaterial_var(material)->GetDraftingInfo(name, text, pattern);
  const VekIDrwPattern_var described = pattern;
  // The description belongs to the caller from here on. A material without a pattern gives null,
  // so check the result before comparing.
  return std::unique_ptr<VekPatternVisu>(described ? described->GetDescription() : nullptr);
}

TEST_F(ScriptedSheet, DescribesPatternsOfAMaterial) {
  ASSERT_EQ(
      Run("material.CreateHatchingPattern('Steel', 2, 0, 45, [5.0, 7.5], [1, 2], [3, 4], [5 << 8, 6 << 8])"),
      "");
  // The lists hold one value for each hatch: the first takes 5.0, 1, 3 and 5 << 8, the second 7.5,
  // 2, 4 and 6 << 8. Both share the 0 and the 45.
  VekHatchingPattern steel("Steel", 2);
  steel.SetHatch(0, 0, 45, 5, 1, 3, 5 << 8);
  steel.SetHatch(1, 0, 45, 7.5, 2, 4, 6 << 8);
  ASSERT_TRUE(PatternOf(material));
  EXPECT_TRUE(PatternOf(material)->IsEqual(steel));
  // The lists must be as long as the count says, so neither [1, 2] for one hatch nor [1] for two
  // will do. The huge count is refused for the same reason.
  EXPECT_EQ(Run(R"(
for count, pitches in [(-1, []), (0, []), (1, [1, 2]), (2, [1]), (2, [1, "a"]), (2000000000, [1])]:
  refuses(material.CreateHatchingPattern, "Bad", count, 0, 45, pitches, pitches, pitches, pitches)
refuses(material.CreateHatchingPattern, "Bad", 1, 0, 45, [1], [1], [1], [float("inf")])
)"),
            "");
  // A refused call leaves the earlier pattern in place.
  EXPECT_TRUE(PatternOf(material)->IsEqual(steel));

  VekDottingPattern sand;
  sand.SetDotting(0.1, 2, 3 << 8, 1);
  ASSERT_EQ(Run("material.CreateDottingPattern('Sand', 0.1, 2, 3 << 8, 1)"), "");
  EXPECT_TRUE(PatternOf(material)->IsEqual(sand));
  VekColoringPattern grey;
  grey.SetColor(9 << 8);
  ASSERT_EQ(Run("material.CreateColoringPattern('Grey', 9 << 8)"), "");
  EXPECT_TRUE(PatternOf(material)->IsEqual(grey));
  ASSERT_EQ(Run("material.CreateNonePattern('Glass')"), "");
  // Having no pattern is itself described, so PatternOf gives an object here and not null.
  EXPECT_EQ(PatternOf(material)->GetKind(), VekNoPattern);
}

// Red stands in the highest byte, where signed numbers have their sign.
TEST_F(ScriptedSheet, TakesColorsWithAnyRed) {
  // Three spellings of one colour: 0xff800000 is 4286578688 when read without a sign and -8388608
  // as a signed number of 32 bits. The list also takes it as a float, since its value is whole.
  for (const char* color : {"0xff800000", "0xff800000 - 2**32", "float(0xff800000)"}) {
    SCOPED_TRACE(color);
    ASSERT_EQ(
        Run("material.CreateHatchingPattern('Red', 1, 0, 45, [3], [1], [1], [" + std::string(color) + "])"),
        "");
    VekHatchingPattern red("Red", 1);
    red.SetHatch(0, 0, 45, 3, 1, 1, 0xff800000);
    EXPECT_TRUE(PatternOf(material)->IsEqual(red));
  }
  // Colours may run from -2**31 to 2**32 - 1, and the numbers tried here lie just outside or are
  // not whole. The two lists before the colours have no such unsigned reading, so 0xff800000 is
  // too large for them.
  EXPECT_EQ(Run(R"(
for color in [1.7, 2**32, -2**31 - 1, "red"]:
  refuses(material.CreateHatchingPattern, "Bad", 1, 0, 45, [3], [1], [1], [color])
  refuses(material.CreateColoringPattern, "Bad", color)
for odd in [1.7, 0xff800000]:
  refuses(material.CreateHatchingPattern, "Bad", 1, 0, 45, [3], [odd], [1], [0])
  refuses(material.CreateHatchingPattern, "Bad", 1, 0, 45, [3], [1], [odd], [0])
)"),
            "");
  VekColoringPattern full;
  full.SetColor(0xff800000);
  for (const char* color : {"0xff800000", "0xff800000 - 2**32"}) {
    ASSERT_EQ(Run("material.CreateColoringPattern('Full', " + std::string(color) + ")"), "");
    EXPECT_TRUE(PatternOf(material)->IsEqual(full)) << color;
  }
  VekDottingPattern dots;
  dots.SetDotting(1, 2, 0xff800000, 0);
  ASSERT_EQ(Run("material.CreateDottingPattern('Dots', 1, 2, 0xff800000, 0)"), "");
  EXPECT_TRUE(PatternOf(material)->IsEqual(dots));
}

TEST_F(ScriptedSheet, HatchesASectionByItsMaterial) {
  // The pattern is made after the section is defined. That is early enough, because the definition
  // leaves the drawing to the update below.
  const char kSection[] =
      "make().DefineSectionFromParent([-5, 30, 155, 30], 'Section', 'Offset', 1, top)\n"
      "material.CreateHatchingPattern('Steel', 1, 0, 60, [5.0], [1], [1], [0])";
  VekMatAppliedAccess::SetMaterial(assembly.document, VekCreateMaterial(material));
  ASSERT_EQ(Run(kSection), "");
  VekGetGenerated<VekIDftGenViewUpdate>(LastView())->UpdateView(1);
  EXPECT_THAT(LinesOf(LastView()), testing::HasSubstr("Steel at 60"));
  VekMatAppliedAccess::SetMaterial(assembly.document, nullptr);
}

// Whichever way one looks at what was cut.
TEST_F(ScriptedSheet, HatchesCutsFromBothSides) {
  VekMatAppliedAccess::SetMaterial(assembly.document, VekCreateMaterial(material));
  ASSERT_EQ(Run("material.CreateHatchingPattern('Steel', 1, 0, 60, [5.0], [1], [1], [0])"), "");
  // Lines drawn forward, backward and in steps, with both sides for each, give six cuts. The hatch
  // has to stand at 60 in all of them, where one mirrored along with the view would stand at 120.
  for (const char* line : {"[-5, 30, 155, 30]", "[155, 30, -5, 30]", "[-5, 30, 50, 30, 50, 40, 155, 40]"})
    for (const char* side : {"0", "1"}) {
      SCOPED_TRACE(std::string(line) + " " + side);
      // True asks for the update at once, so the picture can be read right after the call.
      ASSERT_EQ(Run("sheet.MakeSectionFromPoints(0, 0, " + std::string(line) +
                    ", 'SectionCut', 'VekOffsetSectionProfile', " + side + ", top, '', True, properties)"),
                "");
      EXPECT_THAT(LinesOf(LastView()), testing::HasSubstr("Steel at 60"));
    }
  VekMatAppliedAccess::SetMaterial(assembly.document, nullptr);
}

// ---- What others add to 2D details ----

class Detail2D : public VekI2DDetail {
  VEK_COMPONENT(Detail2D)
};
VEK_EXTENSION(Detail2D, VekStandalone)
VEK_ANSWERS(Detail2D, VekI2DDetail)

extern "C" int VekDetailPreCond(VekBaseUnknown* object);

// An interface without operations is enough, as the test asks only whether an object supports it.
class VekIAddition : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAddition)
};
class AdditionToDetails : public VekIAddition {
  VEK_COMPONENT(AdditionToDetails)
};
// Both kinds of object are named here, so it is the precondition that decides between them: the
// detail gets the addition and the view does not.
VEK_EXTENSION(AdditionToDetails, VekDataExtension, "Detail2D", "View")
VEK_ANSWERS(AdditionToDetails, VekIAddition)
VEK_PRECONDITION(AdditionToDetails, VekDetailPreCond)

TEST_F(ScriptedSheet, OthersCanExtend2DDetailsAlone) {
  const VekBaseUnknown_var detail = new Detail2D;
  EXPECT_TRUE(detail->Supports(VekIAddition::ClassId()));
  EXPECT_FALSE(front->Supports(VekIAddition::ClassId()));
  // The precondition is also asked about no object at all, and has to answer 0.
  EXPECT_EQ(VekDetailPreCond(nullptr), 0);
}
