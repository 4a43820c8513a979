// The numbers by which scripts know how views are generated.
#include "platform/drafting/view_scripting.h"
#include "tests/scripting/scripted_sheet.h"

TEST_F(ScriptedSheet, ReadsBackWhatItSet) {
  // Getters are found by name and paired with their setters, so a new property is tested without
  // being listed, though one that folds unknown numbers needs its own branch. The 9 stands for a
  // number out of range: most modes fall back to 0, as in 9 * (9 <= 3), but the raster mode falls
  // back to 4. The background colour has two values and is tried apart: 3.9 is cut to 3, a fourth
  // number is dropped, and a list of two is refused without touching what was set.
  EXPECT_EQ(Run(R"(
for name in dir(properties):
  if name.startswith("Get") and name != "GetBckColorPropertyForOp":
    if "Raster" not in name: refuses(getattr(properties, name))  # those are set together
    setter = getattr(properties, "S" + name[1:])
    for given in [0, 1, 2, 3, 4, 9]:
      setter(given)
      got = getattr(properties, name)()
      if type(got) is bool: assert got == (given != 0), name
      elif name in ("GetHiddenLinesMode", "Get3DColorInheritance", "Get3DPointExtractionMode"): assert got == (given == 1)
      elif name in ("GetRepresentationMode", "GetScan3DRepsMode"): assert got == given * (given <= 3), name
      elif name == "GetWireframeExtractionMode": assert got == given * (given <= 2)
      elif name == "GetFilletRep": assert got == given * (given <= 4)
      elif name == "GetRasterMode": assert got == (given if given <= 4 else 4)
      else: assert got == given, name
properties.SetBckColorPropertyForOp(False, [1, 2, 3.9, 7])
assert properties.GetBckColorPropertyForOp() == (False, [1, 2, 3])
refuses(properties.SetBckColorPropertyForOp, True, [1, 2])
assert properties.GetBckColorPropertyForOp() == (False, [1, 2, 3])
refuses(properties.SetLimitRepSize, float("nan"))
)"),
            "");
}

TEST_F(ScriptedSheet, StoresWhatTheyStandFor) {
  VekDftGenViewProperties_var stored = new VekDftGenViewProperties;
  const VekIADrawingGenViewProperties_var scripted = stored;
  int value = 0, detail = 0;
  double dpi = 0;
  bool light = false, always = false, wires = false;
  // Scripts and the stored properties number the fillets differently: 2, 3 and 4 are kept as 4, 2
  // and 3, and the unknown 7 as 0.
  const std::pair<int, int> kFillets[] = {{1, 1}, {2, 4}, {3, 2}, {4, 3}, {7, 0}};
  for (const auto& [number, kept] : kFillets) {
    scripted->SetFilletRep(number);
    stored->GetFilletRep(value);
    EXPECT_EQ(value, kept);
  }
  stored->SetRasterParameters(3, 1, 2, 150, 300, true);
  // The order of the rows matters, because 0 sets mode 1 but leaves the light as it was: on at
  // first, and off once 3 has switched it off. 1 and 2 stand for modes 2 and 3 with light, 3 and 4
  // for the same modes without, and 9 is taken as 4.
  const struct {
    int number, mode;
    bool light;
  } modes[] = {{0, 1, true},  {3, 2, false}, {0, 1, false}, {2, 3, true},
               {4, 3, false}, {9, 3, false}, {1, 2, true}};
  for (const auto& c : modes) {
    scripted->SetRasterMode(c.number);
    // Two values share detail and two share dpi. What dpi holds afterwards is the 300 set above,
    // which a change of mode must not disturb.
    stored->GetRasterParameters(value, detail, detail, dpi, dpi, light);
    EXPECT_EQ(std::pair(value, light), std::pair(c.mode, c.light)) << c.number;
    EXPECT_EQ(dpi, 300);
  }
  // The second flag does not count without the first, so this pair reads as 0. The number 2 sets
  // both.
  stored->SetWireframeExtractionMode(false, true);
  scripted->GetWireframeExtractionMode(value);
  EXPECT_EQ(value, 0);
  scripted->SetWireframeExtractionMode(2);
  stored->GetWireframeExtractionMode(wires, always);
  EXPECT_TRUE(wires && always);
}

// Raster modes 1 to 5 are kept and 7 becomes 0, which is what mode % 7 gives. Directions are
// brought to length 1: 0, 2, 0 and 0, 0, 3 read back as 0, 1, 0 and 0, 0, 1, with 1, 0, 0 as their
// normal. Directions that are zero, parallel or infinite span no plane and are refused, and the
// old plane stays.
TEST_F(ScriptedSheet, GivesViewsTheirProperties) {
  // DefineType8View takes parallel directions without complaint, but the normal stays the same.
  // Further down, the plane goes back to FRONT before each TOP, since otherwise the second kind of
  // list could be ignored and the check would still pass.
  EXPECT_EQ(Run(R"(
properties.SetHiddenLinesMode(1)
front.ApplyGenerationProperties(properties)
assert front.GetGenerationProperties().GetHiddenLinesMode() == 1 == front.GetHiddenLinesMode()
for mode in [1, 2, 3, 4, 5, 7]:
  front.SetRasterMode(mode)
  assert front.GetRasterMode() == mode % 7
front.SetGenerativeParameters(2)
refuses(front.SetGenerativeParameters, 3)
front.SetSmallestPartSize(12.5)
assert front.GetSmallestPartSize() == 12.5
front.DefineProjectionPlane(0, 2, 0, 0, 0, 3)
assert front.GetProjectionPlaneDirections() == (0, 1, 0, 0, 0, 1) and front.GetProjectionPlaneNormal() == (1, 0, 0)
for plane in [(0, 0, 0, 0, 0, 1), (1, 0, 0, 2, 0, 0), (1, 0, 0, 0, float("inf"), 0)]:
  refuses(front.DefineProjectionPlane, *plane)
assert front.GetProjectionPlaneNormal() == (1, 0, 0)
front.DefineType8View(1, 0, 0, 2, 0, 0)
assert front.GetProjectionPlaneNormal() == (1, 0, 0)
import array
for given in [tuple(TOP), array.array("d", TOP)]:  # as libraries for numbers have them
  front.SetProjectionPlane(FRONT)
  front.SetProjectionPlane(given)
  assert front.GetProjectionPlaneNormal() == (0, 0, 1)
front.SetAngle(0.5)
front.SetScale(4)
assert front.GetAngle() == 0.5 and front.GetScale() == 4
)"),
            "");
  EXPECT_EQ(VekIView_var(front)->GetViewType(), VekDrwIsometricView);
}

// Views count their raster modes from 1, new ones from 0.
TEST_F(ScriptedSheet, ShadesNewViewsAsAskedFor) {
  // The way back has to undo the shift: mode 1 becomes 2 in the view, 1 again in the properties
  // read from it, and 2 in front. Passing the view's own number on would end at 3.
  EXPECT_EQ(Run(R"(
properties.SetRepresentationMode(3)
for mode in [1, 2, 3, 4]:
  properties.SetRasterMode(mode)
  view = make()
  assert view.GetRasterMode() == mode + 1, (mode, view.GetRasterMode())
  front.ApplyGenerationProperties(view.GetGenerationProperties())
  assert front.GetRasterMode() == mode + 1, (mode, front.GetRasterMode())
)"),
            "");
}

TEST_F(ScriptedSheet, TakesStylesFromTheirFolderAlone) {
  // A style is named by its bare file name. Paths that climb up, start at the root or use
  // backslashes are refused by both setters and also when a view is made.
  EXPECT_EQ(Run(R"(
for style in ["../ISO.xml", "/etc/passwd", "..", "C:\\style.xml"]:
  refuses(front.SetStyleName, style)
  refuses(front.SetStyle, style)
  refuses(sheet.MakeFrontView, 0, 0, [model], FRONT, style, False, properties)
front.SetStyleName("DefaultGenerativeStyle.xml")
assert front.GetStyleName().startswith("DefaultGenerativeStyle") and front.GetStyle() == front.GetStyleName()
front.RemoveStyle()
)"),
            "");
}
