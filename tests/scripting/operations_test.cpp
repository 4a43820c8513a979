/*
 * Holds the manual texts of the script operations against the operations themselves, and then uses
 * the same texts to call operations with odd values. The Python in kReadValues goes in front of
 * both scripts, and its read_values turns a manual into names and kinds of values. The first test
 * compares the names with the real parameters, the second picks arguments by kind. The wording of
 * a manual is therefore input to these tests: a line that does not fit the pattern counts as a
 * value left unexplained.
 */
#include "tests/scripting/scripted_sheet.h"

// Reads what an operation takes from its manual: names, and the kind that they share.
static const std::string kReadValues = R"(
import inspect, plendor, pydoc, random, re, types
def read_values(operation):
  values = re.findall(r'^(\w+(?:, \w+)*) \(([^)]*?)(?: each)?\): ', operation.__doc__, re.M)
  return [(names.split(", "), kind) for names, kind in values]
)";

TEST_F(ScriptedSheet, ExplainsEachOperation) {
  // A manual line such as "x, y (a number each): " is read as the names x and y with the kind "a
  // number". Names must come in the order of the parameters, since the two lists are compared as
  // they stand.
  EXPECT_EQ(Run(kReadValues + R"(
for interface, operations in vars(plendor).items():
  if interface.startswith("VekIA"):
    for name, operation in vars(operations).items():
      explained = [name for names, kind in read_values(operation) for name in names]
      assert list(inspect.signature(operation).parameters) == ["self"] + explained, name
assert 'SetAngle(angle)' in pydoc.render_doc(front) and "in radians" in pydoc.render_doc(front.SetAngle)
assert "MakeFrontView" not in pydoc.render_doc(front) and "MakeFrontView" in pydoc.render_doc(sheet)
assert "2 projected edges" in pydoc.render_doc(properties) and "help" in plendor.__doc__
)"),
            "");
}

// Each operation gets all kinds of nonsense, in the place of what it takes. It may refuse, or do what it can.
TEST_F(ScriptedSheet, SurvivesWhateverOperationsAreGiven) {
  // The fixed seed makes a failing choice come back in the next run. An operation with values is
  // tried six times, one without them once. A ValueError whose text ends in a full stop counts as
  // a proper refusal, and any other exception ends the script. A kind that is new in a manual
  // needs its row in "given", or looking it up fails with a KeyError.
  EXPECT_EQ(Run(kReadValues + R"(
random.seed(1)
inf, nan = float("inf"), float("nan")
target = make()
part = model.GetItem(1)
lists = [[], [1], ["a"], [inf] * 6, [nan] * 8, [inf] * 9, [0] * 6, [0] * 9, [0] * 12, FRONT, [0, 0, 9], [model],
         [0, 0, 40, 0, 40, 25, 0, 25], [0, 0, 0, 0, 5, 5], [50, 30, 10] + FRONT, [front], [model, 3], [1e300] * 8]
given = {
  "a list of numbers": lists,
  "a list of objects": lists,
  "a number": [inf, nan, 0, 1, -1, 20, 30, 1e300],
  "a whole number": [0, 1, -1, 2, 5, 100000, -2147483648],
  "a colour as a whole number": [0, 0xff800000, -1],
  "True or False": [True, False],
  "a text": ["", "x", "SectionView", "VekOffsetSectionProfile", "VekAlignedSectionProfile", "Aligned", "Offset"],
  "a view": [front, top, target],
  "generation properties": [properties],
  "links of a view": [front.GetViewLinks(), target.GetViewLinks()],
  "an object": [model, sheet, front, part, part.GetItem(1)],
  "a name or number": [0, 1, -1, "x", 1.5, inf, front]}

def attempt(operation):
  kinds = [kind for names, kind in read_values(operation) for name in names]
  for i in range(6 if kinds else 1):
    try: operation(*[random.choice(given[kind]) for kind in kinds])
    except ValueError as error: assert str(error).endswith("."), error

for thing in [target, sheet, model, part.GetItem(1), material, properties, target.GetViewLinks()]:
  for name in dir(thing): attempt(getattr(thing, name))
for name in vars(VekIAGenerativeViewBehavior):
  attempt(types.MethodType(getattr(VekIAGenerativeViewBehavior, name), target))
)"),
            "");
}
