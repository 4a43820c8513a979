/*
 * Checks how arguments become a Request and what a user is told when they cannot. ReadArguments
 * looks options up in a small table whose functions do nothing with their values, so the tests can
 * count steps and looks without drawing. ReadProblem turns a Refusal into its text, and Read
 * parses a single value without any option around it.
 */
#include "host/options.h"

#include <gmock/gmock.h>

#include "host/refusal.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;

template <class Value>
void Take(Drawing&, const Value&) {}

// The parameter type of each function decides how its value is read. A function of a Drawing is
// counted among the steps, one of a DrawnView among the looks. The usage test picks entries by
// index, so their order matters.
const std::vector<Option> kOptions = {
    {"-o", "FILE", "the drawing", [](const std::string& file, Request& request) { request.drawing = file; }},
    {"--angle", "ANGLE", "turn", Calls(Take<Angle>)},
    {"--range", "FROM,TO", "shorten", Calls(Take<Range>)},
    {"--spot", "X,Z,RADIUS", "enlarge", Calls(Take<Spot>)},
    {"--box", "X,Z,X,Z", "open", Calls(Take<VekMathBox2D>)},
    {"--line", "X,Y,X,Y…", "cut", Calls(Take<ProfileLine>)},
    {"--name", "NAME", "keep", Calls(Take<std::string>)},
    {"--all", "", "show all", Calls(+[](DrawnView&) {})},
};

// Empty when nothing is wrong.
std::string ReadProblem(const std::vector<std::string>& arguments) {
  try {
    ReadArguments(arguments, kOptions);
    return "";
  } catch (const Refusal& refusal) {
    return refusal.what();
  }
}

template <class Value>
Value Read(const std::string& text) {
  Value value;
  ReadValue(text, value);
  return value;
}

TEST(Options, ReadWhatTheyAreGiven) {
  // Values may begin with a dash, as -30 and -.svg do; the model may stand between options.
  const Request request = ReadArguments({"--all", "--angle", "-30", "part.step", "-o", "-.svg"}, kOptions);
  EXPECT_EQ(request.model, "part.step");
  EXPECT_EQ(request.drawing, "-.svg");
  EXPECT_EQ(request.work.steps.size(), 1u);
  EXPECT_EQ(request.work.looks.size(), 1u);
  EXPECT_TRUE(ReadArguments({"--all", "--help"}, kOptions).help);

  // With an equals sign, too, as other programs take them.
  const Request joined = ReadArguments({"--angle=-30", "--name=a=b", "--all", "-o", "x=y.svg"}, kOptions);
  // The first equals sign separates name and value: --name=a=b is found as --name. The look --all
  // is not counted here.
  EXPECT_EQ(joined.work.steps.size(), 2u);
  EXPECT_EQ(joined.drawing, "x=y.svg");

  EXPECT_EQ(Read<Angle>("-12.5").degrees, -12.5);
  EXPECT_EQ(Read<Range>("60,-2e1").from, -20);
  EXPECT_EQ(Read<Spot>("30,12,8").radius, 8);
  EXPECT_EQ(Read<VekMathBox2D>("30,0,10,25").GetXMin(), 10);
  EXPECT_EQ(Read<ProfileLine>("0,30,50,30,50,10")[2].GetY(), 10);
}

TEST(Options, SayWhatToWriteInstead) {
  // Apart from malformed numbers, this covers values that are numbers but make no sense: 5,5.0 is
  // a range without length, 1,2,1,4 a box without width, and 1e300 is finite but too large.
  struct {
    const char *option, *value, *form;
  } cases[] = {
      {"--angle", "", "ANGLE"},
      {"--angle", "30x", "ANGLE"},
      {"--angle", "nan", "ANGLE"},
      {"--angle", "-inf", "ANGLE"},
      {"--angle", "1e999", "ANGLE"},
      {"--angle", "1,2", "ANGLE"},
      {"--angle", " 3", "ANGLE"},
      {"--range", "5", "FROM,TO"},
      {"--range", "5,5.0", "FROM,TO"},
      {"--range", "1,,2", "FROM,TO"},
      {"--range", "1,2,", "FROM,TO"},
      {"--range", "1;2", "FROM,TO"},
      {"--spot", "1,2", "X,Z,RADIUS"},
      {"--spot", "1,2,0", "X,Z,RADIUS"},
      {"--spot", "1,2,-3", "X,Z,RADIUS"},
      {"--box", "1,2,3", "X,Z,X,Z"},
      {"--box", "1,2,1,4", "X,Z,X,Z"},
      {"--line", "1,2", "X,Y,X,Y…"},
      {"--line", "1,2,3", "X,Y,X,Y…"},
      {"--line", "1,2,3,4,5", "X,Y,X,Y…"},
      {"--line", "1,2,1,2", "X,Y,X,Y…"},
      {"--line", "1,2,-1e98,2", "X,Y,X,Y…"},
      {"--name", "", "NAME"},
      {"--angle", "1e300", "ANGLE"},
      {"--range", "-1e308,72", "FROM,TO"},
      {"--spot", "5,1e10,3", "X,Z,RADIUS"},
      {"--box", "0,0,1e40,5", "X,Z,X,Z"},
  };
  for (const auto& c : cases)
    EXPECT_THAT(ReadProblem({c.option, c.value}),
                AllOf(HasSubstr(std::string("Write ") + c.option + " " + c.form + ". "), HasSubstr("\"")))
        << c.option << " " << c.value;

  EXPECT_EQ(ReadProblem({"part.step", "--range"}), "Write --range FROM,TO.");
  EXPECT_EQ(ReadProblem({"-o", "--all"}), "Write -o FILE.");
  EXPECT_EQ(ReadProblem({"--all=yes"}), "Write --all alone: it takes no value.");
  EXPECT_THAT(ReadProblem({"--range=5"}), HasSubstr("Write --range FROM,TO. "));
  EXPECT_EQ(ReadProblem({"--colour"}), "There is no option --colour.");
  EXPECT_THAT(ReadProblem({""}), HasSubstr("empty"));  // an unset variable of a script
  EXPECT_THAT(ReadProblem({"a.step", "b.step"}), HasSubstr("a.step or b.step"));
}

TEST(Options, AreDescribedInOneColumn) {
  // The ellipsis takes several bytes but one column, so the padding has to count characters: both
  // descriptions start 18 columns after their option does.
  const std::string usage = DescribeUsage({kOptions[5], kOptions[7]});
  EXPECT_THAT(usage, testing::EndsWith("  --line X,Y,X,Y…   cut\n"
                                       "  --all             show all\n"));
}

}  // namespace
