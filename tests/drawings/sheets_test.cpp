// Whole sheets, as the program draws them.
#include <gtest/gtest.h>

#include <cstdlib>
#include <regex>

#include "platform/math/basics.h"
#include "tests/drawings/golden.h"
#include "tests/support/paths.h"

// Also letters and titles of different views, which know nothing of each other.
static void ExpectTextsApart(const std::string& sheet) {
  static const std::regex text(
      R"re(<text class="text"[^>]* x="([-\d.]+)" y="([-\d.]+)" font-size="([\d.]+)" textLength="([\d.]+)"[^>]*>([^<]*))re");
  constexpr double kHeight = 0.73, kApart = 0.4;
  std::vector<std::pair<VekMathBox2D, std::string>> texts;
  for (std::sregex_iterator match(sheet.begin(), sheet.end(), text), end; match != end; ++match) {
    const auto number = [&](int group) { return std::stod((*match)[group]); };
    const VekMathPoint2D start(number(1), number(2));
    const VekMathBox2D box(start, start + VekMathVector2D(number(4), -kHeight * number(3)));
    for (const auto& [other, itsText] : texts)
      EXPECT_FALSE(box.Intersects(other, kApart)) << (*match)[5] << " stands on " << itsText;
    texts.emplace_back(box, (*match)[5]);
  }
}

TEST(Sheets, LookAsBefore) {
  struct {
    const char *drawing, *arguments;
  } cases[] = {
      {"bracket.svg", ""},
      {"bracket_hidden.svg", "--hidden"},
      {"assembly.svg", "assembly.step"},
      {"assembly_hidden.svg", "assembly.step --hidden"},
      {"section_left.svg", "--section 72,-5,72,65 --auxiliary 270"},
      {"section_angled.svg", "--section -21,0,72,30,105,30 --detail 72,20,12 --auxiliary 0"},
      // Along the side of the pocket, past the foot of the boss, then along the tapped hole without opening
      // it.
      {"section_touching.svg", "--section -5,42,60,42,60,34.25,105,34.25"},
      {"section_whole.svg", "assembly.step --section -5,30,160,30 --whole Bolt"},
      {"only.svg", "assembly.step --only Bolt --section -5,30,160,30 --detail 40,20,14"},
      {"wedge.svg", "wedge.step --auxiliary 235 --detail 74,25,14"},
      {"wedge_marks.svg", "wedge.step --auxiliary 270 --detail 17,43,9 --detail 10,6,13"},
      {"wedge_hidden.svg", "wedge.step --detail 74,25,14 --hidden"},
      {"section_derived.svg", "--section 0,30,100,30 --auxiliary 270 --detail 70,20,12"},
      {"shaft_breakout.svg", "shaft.step --breakout -5,-25,110,25 --detail 100,0,20"},
      {"bracket_break.svg", "--break 60,85"},
      {"bracket_break_auxiliary.svg", "--break 24,90 --auxiliary 270"},
      {"shaft_break.svg", "shaft.step --break 150,400"},
      {"bracket_raster.svg", "--hidden --raster"},
      {"section_raster.svg", "assembly.step --raster --section -5,30,60,30,60,10,160,10 --whole Bolt"},
      {"detail_raster.svg", "assembly.step --raster --section -5,30,160,30 --detail 40,20,14"},
      {"break_raster.svg",
       "shaft.step --raster --breakout -5,-25,110,25 --break 150,400 --hidden --detail 100,0,20 "
       "--detail 445,0,9"},
      {"bracket_annotations.svg", "--annotations"},
      {"dimensions_section.svg", "--dimensions --section 0,30,100,30"},
      {"dimensions_cut_away.svg", "--dimensions --section 0,40,100,40"},
      {"bracket_dimensions.svg", "--dimensions --section 0,30,100,30 --detail 72,20,12"},
      {"dimensions_break.svg", "--dimensions --break 52,58"},
      {"unfolded_raster.svg", "--raster --section 0,20,72,20,100,50"},
      {"dimensions_unfolded.svg", "--dimensions --section 0,10,72,10,72,60"},
      {"shaft_break_section.svg", "shaft.step --section -5,0,610,0 --break 80,400 --auxiliary 90"},
      {"bracket_script.svg", "--script bracket.py"},
      {"knob.svg", "knob.step"},
      {"knob_hidden.svg", "knob.step --hidden"},
  };
  for (const auto& c : cases) {
    const std::string output = testing::TempDir() + c.drawing;
    const std::string command = "cd '" + InProject("examples") + "' && '" + InBuild("bin/draw") + "' " +
                                c.arguments + " -o '" + output + "'";
    EXPECT_EQ(std::system(command.c_str()), 0) << command;
    SCOPED_TRACE(c.drawing);
    ExpectGolden(c.drawing, ReadFile(output));
    ExpectTextsApart(ReadFile(output));
    std::remove(output.c_str());
  }
}
