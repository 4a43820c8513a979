#include "tests/scripting/scripted_sheet.h"

// Each operation gets all kinds of nonsense, in the place of what it takes. It may refuse, or do what it can.
TEST_F(ScriptedSheet, SurvivesWhateverOperationsAreGiven) {
  EXPECT_EQ(Run(R"(
import random, re
random.seed(1)
inf, nan = float("inf"), float("nan")
target = make()
part = model.GetItem(1)
given = {
  "number": [inf, nan, 0, 1, -1, 20, 30, 1e300],
  "whole number": [0, 1, -1, 2, 5, 100000, -2147483648],
  "colour": [0, 0xff800000, -1],
  "True or False": [True, False],
  "text": ["", "x", "SectionView", "VekOffsetSectionProfile", "VekAlignedSectionProfile", "Aligned", "Offset"],
  "list": [[], [1], ["a"], [inf] * 6, [nan] * 8, [inf] * 9, [0] * 6, [0] * 9, [0] * 12, FRONT, [0, 0, 9], [model],
           [0, 0, 40, 0, 40, 25, 0, 25], [0, 0, 0, 0, 5, 5], [50, 30, 10] + FRONT, [front], [model, 3], [1e300] * 8],
  "view": [front, top, target],
  "properties": [properties],
  "links of a view": [front.GetViewLinks(), target.GetViewLinks()],
  "object": [model, sheet, front, part, part.GetItem(1)],
  "name or number": [0, 1, -1, "x", 1.5, inf, front]}

def attempt(operation):
  takes = refuses(operation, *[None] * 20)
  kinds = [kind for kind in re.search(r"takes \((.*?)\), and", takes).group(1).split(", ") if kind]
  for i in range(6 if kinds else 1):
    try: operation(*[random.choice(given[kind]) for kind in kinds])
    except ValueError as error: assert str(error).endswith("."), error

for thing in [target, sheet, model, part.GetItem(1), material, properties, target.GetViewLinks()]:
  for name in dir(thing): attempt(getattr(thing, name))
for name, operation in vars(VekIAGenerativeViewBehavior).items():
  attempt(lambda *values: operation(target, *values))
)"),
            "");
}
