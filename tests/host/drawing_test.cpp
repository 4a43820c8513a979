/*
 * Checks what views a drawing gets from its options, in what order and where, how its printed
 * sheet looks, and what is refused. ReadArguments turns options into work, Drawing::Make carries
 * it out on a model, and the tests then look at the views, the printed text or the Refusal. Some
 * tests read options from a table with simplified views, others from ListOptions. DrawingTest
 * holds one drawing per test, so repeated calls of its Make add to the same one; tests that need a
 * fresh start construct their own.
 */
#include "host/drawing.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "host/examples.h"
#include "host/front_view.h"
#include "host/model.h"
#include "host/options.h"
#include "host/refusal.h"
#include "host/section.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/runtime/documents.h"
#include "tests/support/german.h"
#include "tests/support/paths.h"

namespace {

// How a view derives from another one is the library's business: here plain views stand for all.
DrawnView& AddView(Drawing& drawing, const char* name, const VekMathVector& right, const VekMathVector& up,
                   SheetPlace place = kOtherPlace) {
  VekIDftView_var view;
  drawing.GetFactory()->CreateFrontView(0, 0, VekMathPlane(VekMathPoint(), right, up), drawing.GetSources(),
                                        view.Receive(), "", 0, nullptr, 0);
  return drawing.AddView(view, name, place);
}
// Takes the front place, so GetMainView(kFrontPlace) returns this view from then on. Its right is
// the model's -X: what reaches from X 0 to 100 shows here from -100 to 0.
void CutFromBehind(Drawing& drawing) {
  AddView(drawing, "Section view", {-1, 0, 0}, {0, 0, 1}, kFrontPlace);
}
void AddAuxiliaryView(Drawing& drawing, const Angle& angle) {
  DrawnView& view = AddView(drawing, "Auxiliary view", {0, -1, 0}, {-1, 0, 1});
  view.parent = &drawing.GetMainView(kFrontPlace);
  // The record and the view get the same angle in radians, 135 degrees being about 2.356. The plan
  // made from the record must match what the view covers.
  view.direction = angle.degrees * VekPI / 180;
  view.view->SetAngle(view.direction);
}
void AddDetail(Drawing& drawing, const Spot& spot) {
  // A spot of -72,20,5 gives the box from -77,15 to -67,25. It is checked before the view is
  // added, so a refused detail leaves no view behind.
  VekMathBox2D shown(spot.center, spot.center);
  shown.Inflate(spot.radius);
  drawing.CheckIsWithin(drawing.GetMainView(kFrontPlace), shown, "The detail");
  DrawnView& view = AddView(drawing, "Detail view", {1, 0, 0}, {0, 0, 1});
  view.enlargement = 2;
  view.shown = shown;
}

std::vector<const DrawnView*> computed;
void NoteView(DrawnView& view) {
  computed.push_back(&view);
}

// ReadArguments takes its table as a parameter, so names can mean something else here: --section
// needs no value and adds a plain view, while --cut leads to the real AddSection. NoteView takes a
// view instead of the drawing and is run on the views one by one.
const std::vector<Option> kChangingOptions = {
    {"--section", "", "", Calls(CutFromBehind)},
    {"--cut", "X,Y,X,Y…", "", Calls(AddSection)},
    {"--breakout", "X,Z,X,Z", "", Calls(AddBreakout)},
    {"--break", "FROM,TO", "", Calls(AddBreak)},
    {"--detail", "X,Z,RADIUS", "", Calls(AddDetail)},
    {"--auxiliary", "ANGLE", "", Calls(AddAuxiliaryView)},
    {"--note", "", "", Calls(NoteView)},
};

struct DrawingTest : testing::Test {
  bool Make(std::vector<std::string> arguments) {
    arguments.push_back("--note");
    return drawing.Make(ReadArguments(arguments, kChangingOptions).work);
  }
  // What the view covers of the sheet in truth.
  static VekMathBox2D GetCovered(const DrawnView& view) {
    VekMathBox2D shown = view.shown, covered;
    if (shown.IsEmpty()) VekGetGenerated<VekIHlrView>(view.view)->GetBox2D(&shown);
    // All four corners are needed: once a view is turned, as the auxiliary one is, two opposite
    // corners no longer span its extent on the sheet.
    for (double x : {shown.GetXMin(), shown.GetXMax()})
      for (double y : {shown.GetYMin(), shown.GetYMax()}) {
        double sheetX = 0, sheetY = 0;
        VekDftGenCoordConvertor(view.view).ViewToSheet(x, y, sheetX, sheetY);
        covered.AddPoint({sheetX, sheetY});
      }
    return covered;
  }

  // Must stand before drawing, which is constructed from model.root: members are initialised in
  // the order of their declaration.
  Model model{""};
  Drawing drawing{model.root};
};

TEST_F(DrawingTest, DerivedViewsComeAfterTheirParentsWhateverTheUserWroteFirst) {
  // The section must be handled first although it is written last, because the other two refer to
  // the main view at the front place, which it replaces. The detail at X -72 fits only a view that
  // reaches from -100 to 0.
  ASSERT_TRUE(Make({"--auxiliary", "135", "--detail", "-72,20,5", "--section"}));
  std::vector<std::string> names;
  for (const DrawnView* view : computed) names.push_back(VekIAlias_var(view->view)->GetAlias().ToStdString());
  EXPECT_THAT(names, testing::ElementsAre("Isometric view", "Section view", "Detail view", "Auxiliary view",
                                          "Top view", "Left view"));

  // The isometric view comes first and supplies the scale of the sheet, so GetScaleOfView must
  // return that scale unchanged for it.
  double sheetScale = 0;
  computed[0]->view->GetScale(sheetScale);
  for (const DrawnView* view : computed) {
    double scale = 0;
    view->view->GetScale(scale);
    EXPECT_DOUBLE_EQ(scale, GetScaleOfView(*view, sheetScale));
    const VekMathBox2D covered = GetCovered(*view);
    VekMathBox2D planned = GetOutline(*view, sheetScale);
    planned.Inflate(1e-6);
    EXPECT_TRUE(planned.Contains(covered.GetLow()) && planned.Contains(covered.GetHigh()))
        << VekIAlias_var(view->view)->GetAlias().ConvertToChar();
  }
}

// From its first point to its last one this line runs rather upwards than to the right.
TEST_F(DrawingTest, ASectionIsSeenAcrossItsLineHoweverLongItsStepIs) {
  // From -5,5 to 35,55 the line goes 40 to the right but 50 up, while both its outer legs are
  // level. The section must follow the legs and stand in the front place.
  ASSERT_TRUE(Make({"--cut", "-5,5,15,5,15,55,35,55"}));
  EXPECT_TRUE(VekIGenerSpec_var(drawing.GetMainView(kFrontPlace).view)->GetSection());
}

// The origin of the model lies within the break. Hatching counts from that of the view.
TEST(Drawing, BreaksRasterViewsWhereItBreaksExactOnes) {
  auto cover = [](std::vector<std::string> arguments) {
    const Model knob(InProject("examples/knob.step"));
    Drawing drawing(knob.root);
    drawing.Make(ReadArguments(arguments, ListOptions()).work);
    const DrawnView& front = drawing.GetMainView(kFrontPlace);
    VekMathBox2D inView;
    VekGetGenerated<VekIHlrView>(front.view)->GetBox2D(&inView);
    return std::array{DrawingTest::GetCovered(front), inView};
  };
  const auto exact = cover({"--break", "-30,5"}), raster = cover({"--raster", "--break", "-30,5"});
  // Index 0 compares places on the sheet, index 1 those in the view's own coordinates, which would
  // differ if its origin had moved. Only X is compared, the direction in which --break shortens.
  for (int i : {0, 1}) {
    EXPECT_NEAR(raster[i].GetXMin(), exact[i].GetXMin(), 0.1);
    EXPECT_NEAR(raster[i].GetXMax(), exact[i].GetXMax(), 0.1);
  }
}

// A grid cannot show what is opened between several cuts.
TEST_F(DrawingTest, OpensSteppedAndAngledSectionsOnRasterSheets) {
  for (const char* line : {"-5,15,50,15,50,45,105,45", "-5,30,60,30,100,10"}) {
    SCOPED_TRACE(line);
    Drawing opened(model.root);
    const std::vector<std::string> options{"--raster", "--section", line, "--breakout", "5,0,40,20"};
    EXPECT_TRUE(opened.Make(ReadArguments(options, ListOptions()).work));
    EXPECT_FALSE(opened.GetMainView(kFrontPlace).hasFailed);
  }
}

// Its halves once moved apart, along a line that is level in the section's own coordinates alone.
TEST(Drawing, RefusesToBreakASlantingSection) {
  const Model bracket("");
  Drawing drawing(bracket.root);
  EXPECT_THROW(
      drawing.Make(ReadArguments({"--section", "0,0,100,60", "--break", "40,60"}, ListOptions()).work),
      Refusal);
}

// All but numbers has to be the same, and those nearly. Of pictures a few cells at their edges may differ:
// only their place and size count.
bool LookAlike(const std::string& line, const std::string& other) {
  constexpr double kNear = 0.01;
  // Without the mark, find returns npos and substr keeps the whole line; with it, the picture's
  // data falls away.
  const std::string first = line.substr(0, line.find("xlink:href")),
                    second = other.substr(0, other.find("xlink:href"));
  const char *a = first.c_str(), *b = second.c_str();
  while (*a && *b) {
    // Text is compared character by character until both sides stand at a digit; then whole
    // numbers are read. A minus sign counts as text, so -0.001 and 0.001 differ, while 12.004 and
    // 12.01 are alike, being 0.006 apart.
    if (!std::isdigit(*a) || !std::isdigit(*b)) {
      if (*a++ != *b++) return false;
      continue;
    }
    char *endA = nullptr, *endB = nullptr;
    if (std::abs(std::strtod(a, &endA) - std::strtod(b, &endB)) > kNear) return false;
    a = endA;
    b = endB;
  }
  return *a == *b;
}

// Hangs the whole assembly as one instance below a new product, which becomes the root. The near
// model gets this extra level too, so near and far differ in place alone.
struct PlacedAssembly : Assembly {
  explicit PlacedAssembly(const VekMathVector& place) {
    const VekIPrdObject_var site = VekProductServices::CreateProduct(document, "Site");
    VekProductServices::AddInstance(site, root, VekMathTransformation(place));
    root = site;
  }
};
// A plate with a hole that lies far from the origin of its own part, and is turned where it lies.
struct DistantPlate : ExamplePart {
  explicit DistantPlate(const VekMathVector& place) : ExamplePart("Plate") {
    const double x = place.GetX(), y = place.GetY(), z = place.GetZ();
    ExampleSketch sketch(*this, z);
    sketch.AddPolygon({{x, y}, {x + 100, y}, {x + 90, y + 60}, {x + 10, y + 60}});
    factory->CreatePad(sketch.AddCircle(x + 50, y + 30, 20), 30);
    Update();
    const VekIPrdObject_var plate = VekProductServices::CreateProduct(product, "Plate");
    VekProductServices::AddRepresentation(plate, document);
    // The axis of the turn passes through the plate's own first corner. About the origin, the same
    // turn would carry a distant plate kilometres away.
    VekProductServices::AddInstance(root, plate, {0.3, VekMathPoint() + place, VekMathDirection(0, 0, 1)});
  }
  VekDocument_var product = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(product, "Site");
};

template <class PlacedModel>
std::string Draw(const VekMathVector& place, const std::vector<std::string>& arguments) {
  const PlacedModel model(place);
  Drawing drawing(model.root);
  EXPECT_TRUE(drawing.Make(ReadArguments(arguments, ListOptions()).work));
  const std::filesystem::path path = std::filesystem::temp_directory_path() / "far.svg";
  EXPECT_TRUE(VekPrintSheet(drawing.GetSheet(), path.c_str()).IsEmpty());
  std::stringstream sheet;
  sheet << std::ifstream(path).rdbuf();
  std::filesystem::remove(path);
  return sheet.str();
}

TEST(Drawing, LooksTheSameKilometresFromTheOrigin) {
  // The far options are the near ones moved by 1e7 in X, 2e7 in Y and -3e6 in Z. A section takes
  // X,Y, so -5,30 becomes 9999995,20000030; a breakout takes X,Z, so -5,-5 becomes
  // 9999995,-3000005. Angles and radii stay.
  const struct {
    std::string (*draw)(const VekMathVector&, const std::vector<std::string>&);
    std::vector<std::string> near, far;
  } cases[] = {
      {Draw<PlacedAssembly>,
       {"--hidden", "--auxiliary", "30", "--section", "-5,30,160,30", "--breakout", "-5,-5,40,15"},
       {"--hidden", "--auxiliary", "30", "--section", "9999995,20000030,10000160,20000030", "--breakout",
        "9999995,-3000005,10000040,-2999985"}},
      {Draw<PlacedAssembly>,
       {"--raster", "--shaded", "--break", "50,70", "--detail", "110,20,16"},
       {"--raster", "--shaded", "--break", "10000050,10000070", "--detail", "10000110,-2999980,16"}},
      {Draw<DistantPlate>,
       {"--hidden", "--breakout", "20,5,60,35", "--detail", "45,15,12"},
       {"--hidden", "--breakout", "10000020,-2999995,10000060,-2999965", "--detail", "10000045,-2999985,12"}},
      {Draw<DistantPlate>,
       {"--raster", "--section", "-5,25,105,25"},
       {"--raster", "--section", "9999995,20000025,10000105,20000025"}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.far.back());
    std::istringstream lines(c.draw({}, c.near)), others(c.draw({1e7, 2e7, -3e6}, c.far));
    for (std::string near, far; std::getline(lines, near) && std::getline(others, far);)
      ASSERT_TRUE(LookAlike(near, far)) << near << '\n' << far;
  }
}

TEST(Drawing, IsTheSameInEveryLanguage) {
  const auto draw = [] {
    return Draw<PlacedAssembly>({}, {"--shaded", "--section", "-5,30,160,30", "--detail", "110,20,16"});
  };
  const std::string sheet = draw();
  const InGerman german;
  EXPECT_TRUE(draw() == sheet);
}

TEST_F(DrawingTest, RefusesWhatDoesNotFit) {
  auto refusal = [&](const std::vector<std::string>& arguments) -> std::string {
    try {
      Make(arguments);
      return "";
    } catch (const Refusal& refusal) {
      return refusal.what();
    }
  };
  // The first section stays in the fixture's drawing although the second is refused. The next call
  // relies on that: it measures the detail against the Section view, where X 72 lies outside -100
  // to 0.
  EXPECT_THAT(refusal({"--section", "--section"}), testing::HasSubstr("leave one out"));
  EXPECT_EQ(refusal({"--detail", "72,20,5"}),
            "The detail lies beside the Section view, which shows -100,0 to 0,25.");
}

TEST_F(DrawingTest, RefusesDetailsThatAreLargerThanTheirView) {
  try {
    Drawing(model.root).Make(ReadArguments({"--detail", "50,10,1e9"}, ListOptions()).work);
    ADD_FAILURE();
  } catch (const Refusal& refusal) {
    EXPECT_STREQ(refusal.what(), "The detail is larger than the Front view. Choose a radius below 104.");
  }
}

TEST_F(DrawingTest, RefusesDetailsOfWhatABreakLeavesOut) {
  // The break takes out X 30 to 60. A spot of 45,5,4 covers 41 to 49, wholly inside; 25,5,6
  // reaches 31, one too far. Below, 25,5,5 ends exactly at 30 and is accepted.
  for (const char* spot : {"45,5,4", "25,5,6"}) try {
      Drawing(model.root).Make(ReadArguments({"--break", "30,60", "--detail", spot}, ListOptions()).work);
      ADD_FAILURE() << spot;
    } catch (const Refusal& refusal) {
      EXPECT_THAT(refusal.what(), testing::HasSubstr("what the break leaves out")) << spot;
    }
  EXPECT_TRUE(drawing.Make(ReadArguments({"--break", "30,60", "--detail", "25,5,5"}, ListOptions()).work));
}

TEST(DimensionedDrawing, RefusesModelsWithoutSizes) {
  const Model knob(InProject("examples/knob.step"));
  try {
    Drawing(knob.root).Make(ReadArguments({"--dimensions"}, ListOptions()).work);
    ADD_FAILURE();
  } catch (const Refusal& refusal) {
    EXPECT_THAT(refusal.what(), testing::HasSubstr("leave --dimensions out"));
  }
}

TEST_F(DrawingTest, RefusesCutsThatWouldNotShow) {
  // The breakout from X 35 to 55 vanishes within the break from 30 to 60. The second case goes
  // back from X 50 to 20 on its third leg. The third has corners at 1e8: readable numbers, but far
  // off the model.
  struct {
    std::vector<std::string> options;
    const char* refusal;
  } cases[] = {{{"--break", "30,60", "--breakout", "35,0,55,10"}, "The break leaves out all of the breakout"},
               {{"--cut", "0,30,50,30,50,10,20,10,20,50,100,50"}, "The section line must not run back"},
               {{"--cut", "0,30,1e8,31,1e8,1e8"}, "A far corner of the section line lies beside"}};
  for (const auto& c : cases) try {
      Drawing(model.root).Make(ReadArguments(c.options, kChangingOptions).work);
      ADD_FAILURE() << c.refusal;
    } catch (const Refusal& refusal) {
      EXPECT_THAT(refusal.what(), testing::StartsWith(c.refusal));
    }
}

}  // namespace
