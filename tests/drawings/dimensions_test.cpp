// Sheets with the sizes of their model, as it was drawn and after it changed.

#include <gtest/gtest.h>

#include <array>
#include <set>

#include "host/drawing.h"
#include "host/examples.h"
#include "host/model.h"
#include "host/options.h"
#include "host/refusal.h"
#include "platform/annotation/dimension_rows.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/features/fields.h"
#include "platform/part/constraints.h"
#include "platform/visualisation/print.h"
#include "tests/drawings/golden.h"
#include "tests/support/products.h"

namespace {

struct UprightOutline {
  VekISketch_var sketch;
  VekListValVekI2DWFGeometry_var sides;
};

// Seen from the front.
UprightOutline DrawUpright(const ExamplePart& part, const std::vector<std::array<double, 2>>& corners) {
  const VekMathPlane upright(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  UprightOutline outline{part.factory->CreateSketch(part.body, upright), {}};
  for (std::size_t i = 0; i < corners.size(); ++i)
    outline.sides.Append(VekI2DWFFactory_var(outline.sketch)
                             ->CreateLine(corners[i].data(), corners[(i + 1) % corners.size()].data()));
  return outline;
}

struct DimensionedSheet {
  DimensionedSheet(const VekIPrdObject_var& model, const DrawingWork& work) : drawing(model) {
    EXPECT_TRUE(drawing.Make(work));
    sheet = VekGetDrawing(drawing.GetDocument())->GetSheets()[1];
  }
  explicit DimensionedSheet(const VekIPrdObject_var& model, int generationMode = VekDrwExactMode)
      : drawing(model) {
    DrawingWork work;
    work.hasDimensions = true;
    work.looks.push_back([generationMode](DrawnView& view) {
      VekGetGenerated<VekIDftGenView>(view.view)->SetGenerativeParametersMode(generationMode);
    });
    EXPECT_TRUE(drawing.Make(work));
    sheet = VekGetDrawing(drawing.GetDocument())->GetSheets()[1];
  }
  void Update() const {
    for (const VekIDftView_var view : sheet->GetViews()) {
      const auto generated = VekGetGenerated<VekIDftGenViewUpdate>(view);
      if (generated) {
        EXPECT_EQ(S_OK, generated->UpdateView(1));
      }
    }
  }
  std::string Print() const {
    const std::string path = testing::TempDir() + "dimensions.svg";
    EXPECT_EQ(VekPrintSheet(sheet, path.c_str()), "");
    return ReadFile(path);
  }
  void ExpectAs(const char* golden) const { ExpectGolden(golden, Print()); }
  // All else that the view shows leaves the text alone.
  void ExpectTextsAreFree(int atLeast = 15) const {
    int count = 0;
    for (const VekIView_var view : sheet->GetViews())
      for (const VekISpecObject_var& dimension : view->GetDimensions()) {
        const VekFields fields(dimension);
        const vek::DimensionFigure figure(fields, vek::DimensionPlace(fields), 1 / VekGetScaleOnPaper(view));
        const VekDrawnLines others(view, figure.GetTextBox(), {dimension->GetImpl(0)});
        EXPECT_TRUE(vek::HasRoomForText(figure, 0, others)) << figure.text;
        ++count;
      }
    EXPECT_GE(count, atLeast);
  }
  // What each view says, in any order.
  std::vector<std::multiset<std::string>> ListTexts() const {
    std::vector<std::multiset<std::string>> texts;
    for (const VekIView_var view : sheet->GetViews()) {
      texts.emplace_back();
      for (const VekISpecObject_var& dimension : view->GetDimensions())
        texts.back().insert(vek::DimensionText(VekFields(dimension), 1).text);
    }
    return texts;
  }
  struct Size {
    VekIView_var view;
    VekISpecObject_var dimension;
  };
  Size Find(const std::string& text) const {
    for (const VekIView_var view : sheet->GetViews())
      for (const VekISpecObject_var& dimension : view->GetDimensions())
        if (vek::DimensionText(VekFields(dimension), 1).text == text) return {view, dimension};
    ADD_FAILURE() << "no " << text;
    return {};
  }
  // Of its line, in the view.
  double FindHeight(const std::string& text) const {
    const auto [view, dimension] = Find(text);
    const VekFields fields(dimension);
    const vek::DimensionPlace place(fields);
    return (place.lineFrom + place.shift * (1 / VekGetScaleOnPaper(view))).GetY();
  }
  Drawing drawing;
  VekISheet_var sheet;
};

// A plate with a corner cut off, and holes so near to each other that hardly a text fits between them.
struct CrowdedPlate : ExamplePart {
  CrowdedPlate() : ExamplePart("Crowded plate") {
    ExampleSketch sketch(*this, 0);
    sketch.AddPolygon({{0, 0}, {80, 0}, {80, 30}, {50, 60}, {0, 60}});
    VekISketch_var outline = static_cast<VekISketch*>(sketch);
    VekListValVekI2DWFGeometry_var sides;
    outline->GetComponents(VekI2DLine::ClassName(), sides);
    const VekISpecObject_var owner = outline;
    for (const int side : {2, 3})
      VekCreateConstraint(owner, {.type = VekCstAngle, .first = sides[side], .second = sides[side + 1]});
    VekCreateConstraint(owner, {.first = sides[3]});
    VekCreateConstraint(owner, {.first = sides[5], .second = sides[2]});
    factory->CreatePad(sketch, 8);
    const VekMathPoint centers[] = {{8, 8, 8}, {14, 15, 8}, {20, 9, 8}, {26, 16, 8}, {32, 10, 8}, {70, 8, 8}};
    for (const VekMathPoint& center : centers) factory->CreateHole(body, center, {0, 0, -1}, 3, 0);
    Update();
    for (const VekMathPoint& center : centers) {
      const VekMathPoint inHole = center + VekMathVector(1.5, 0, -4);
      AddDistance({0, 30, 4}, inHole);
      AddDistance({40, 0, 4}, inHole);
    }
  }
};

// A small groove, whose angle has room beside the plate alone: its lines pass where lengths stand.
struct DovetailedPlate : ExamplePart {
  DovetailedPlate() : ExamplePart("Dovetailed plate") {
    ExampleSketch sketch(*this, 0);
    sketch.AddPolygon(
        {{0, 0}, {20, 0}, {20, 7.5}, {13.94, 7.5}, {15.39, 5}, {4.61, 5}, {6.06, 7.5}, {0, 7.5}});
    const VekISketch_var outline = static_cast<VekISketch*>(sketch);
    VekListValVekI2DWFGeometry_var sides;
    outline->GetComponents(VekI2DLine::ClassName(), sides);
    VekCreateConstraint(VekISpecObject_var(outline),
                        {.type = VekCstAngle, .first = sides[4], .second = sides[1]});
    const VekISpecObject_var pad = factory->CreatePad(sketch, 40);
    Update();
    VekCreateConstraint(pad, {.first = VekPartServices::PickEdge(body, {6.06, 7.5, 20}),
                              .second = VekPartServices::PickEdge(body, {13.94, 7.5, 20})});
    AddDistance({0, 3, 20}, {20, 3, 20});
    AddDistance({10, 0, 20}, {3, 7.5, 20});
    AddDistance({10, 5, 20}, {3, 7.5, 20});
  }
};

// All holes are measured from one end: each size needs a row of its own.
struct DrilledBar : ExamplePart {
  explicit DrilledBar(int holes) : ExamplePart("Drilled bar") {
    constexpr double kApart = 12, kWidth = 40;
    ExampleSketch sketch(*this, 0);
    sketch.AddRectangle(0, 0, holes * kApart, kWidth);
    for (int i = 0; i < holes; ++i) sketch.AddCircle((i + 0.5) * kApart, kWidth / 2, 3);
    const VekISketch_var outline = static_cast<VekISketch*>(sketch);
    VekListValVekI2DWFGeometry_var sides, circles;
    outline->GetComponents(VekI2DLine::ClassName(), sides);
    outline->GetComponents(VekI2DCircle::ClassName(), circles);
    for (const VekI2DWFGeometry_var& circle : circles)
      VekCreateConstraint(VekISpecObject_var(outline), {.first = sides[4], .second = circle});
    factory->CreatePad(sketch, 10);
    Update();
  }
};

}  // namespace

TEST(DimensionedSheets, FollowTheModel) {
  Bracket bracket;
  const PartInProduct product(bracket);
  const DimensionedSheet drawn(product.root);
  drawn.ExpectAs("dimensions.svg");
  drawn.ExpectTextsAreFree();
  VekFields(bracket.plate).SetDouble("Length", 14);
  bracket.Update();
  drawn.Update();
  drawn.ExpectAs("dimensions_changed.svg");
  drawn.ExpectTextsAreFree();
}

TEST(DimensionedSheets, ShowTheTolerancesOfTheDesigner) {
  ExamplePart part("Key");
  const VekISpecObject_var pad = part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 30, 8), 7);
  VekSetTolerance(VekIDimCst_var(VekListConstraints(pad)[1]), -0.09, 0);
  part.Update();
  const PartInProduct product(part);
  const DimensionedSheet drawn(product.root);
  int found = 0;
  for (const std::multiset<std::string>& texts : drawn.ListTexts())
    found += static_cast<int>(texts.count("7 0/-0.09"));
  EXPECT_EQ(1, found);
}

// Two equal bolts, whose sizes show once.
TEST(DimensionedSheets, ShowEachPartOnce) {
  const Assembly assembly;
  const DimensionedSheet drawn(assembly.root);
  drawn.ExpectAs("dimensions_assembly.svg");
  drawn.ExpectTextsAreFree();
}

TEST(DimensionedSheets, KeepTextsApartWhereManyStand) {
  CrowdedPlate plate;
  const DimensionedSheet drawn(PartInProduct(plate).root);
  drawn.ExpectAs("dimensions_crowded.svg");
  drawn.ExpectTextsAreFree();
}

TEST(DimensionedSheets, KeepTextsOffTheLinesOfAngles) {
  DovetailedPlate plate;
  DimensionedSheet(PartInProduct(plate).root).ExpectTextsAreFree(6);
}

// Extension lines that run over a thicker step look like a thread on it.
TEST(DimensionedSheets, MeasureStepsOfShaftsBesideThickerOnes) {
  ExamplePart shaft("Shaft");
  VekISpecObject_var last;
  double end = 0;
  for (const auto& [diameter, length] :
       {std::pair(20, 20), {30, 30}, {22, 15}, {34, 25}, {26, 4}, {28, 20}}) {
    last = shaft.factory->CreatePad(ExampleSketch(shaft, end).AddCircle(0, 0, diameter / 2.0).AddSizes(),
                                    length);
    end += length;
  }
  shaft.Update();
  const PartInProduct product(shaft);
  const DimensionedSheet drawn(product.root);
  for (const double length : {30, 20}) {
    VekFields(last).SetDouble("Length", length);
    shaft.Update();
    drawn.Update();
    drawn.ExpectTextsAreFree(12);
    EXPECT_NEAR(drawn.FindHeight("\u230022"), 57.5, 0.01);
    EXPECT_NEAR(drawn.FindHeight("\u230026"), 92, 0.01) << "a groove";
  }
}

// The neck of a pin is hardly thinner than its long shank, beside which extension lines would look like a
// second edge. Towards the head they are short: there the size of its flat gives way.
TEST(DimensionedSheets, KeepExtensionLinesOffLongEdges) {
  ExamplePart pin("Pin");
  double end = 0;
  for (const auto& [diameter, length] : {std::pair(18.0, 4), {9.6, 1}, {10.0, 38}}) {
    pin.factory->CreatePad(ExampleSketch(pin, end).AddCircle(0, 0, diameter / 2).AddSizes(), length);
    end += length;
  }
  pin.factory->CreatePocket(ExampleSketch(pin, 4).AddRectangle(7, -10, 10, 10), 4);
  pin.Update();
  pin.AddDistance({7, 0, 2}, {-9, 0, 2});
  EXPECT_LT(DimensionedSheet(PartInProduct(pin).root).FindHeight("\u23009.6"), 0);
}

// Between a collar and an end that is long and hardly thinner, a seat has no good side.
TEST(DimensionedSheets, MeasureSeatsWhereTheyAre) {
  ExamplePart spindle("Spindle");
  double end = 0;
  for (const auto& [diameter, length] : {std::pair(15.5, 40), {16.0, 15}, {30.0, 10}, {20.0, 30}}) {
    spindle.factory->CreatePad(ExampleSketch(spindle, end).AddCircle(0, 0, diameter / 2).AddSizes(), length);
    end += length;
  }
  spindle.Update();
  EXPECT_NEAR(DimensionedSheet(PartInProduct(spindle).root).FindHeight("\u230016"), 47.5, 0.01);
}

TEST(DimensionedSheets, MeasureAShankBesideItsThread) {
  ExamplePart screw("Screw");
  screw.factory->CreatePad(ExampleSketch(screw, 0).AddCircle(0, 0, 10).AddSizes(), 30);
  screw.factory->CreatePad(ExampleSketch(screw, 0).AddCircle(0, 0, 6).AddSizes(), -40);
  screw.Update();
  screw.factory->CreateThread(VekPartServices::PickFace(screw.body, {6, 0, -20}), {"M12", 12, 25});
  screw.Update();
  const DimensionedSheet drawn(PartInProduct(screw).root);
  EXPECT_NEAR(drawn.FindHeight("\u230012"), -15.0 / 2, 0.01);
  EXPECT_LT(drawn.FindHeight("M12"), -40);
}

// An arrow that points at nothing, or lines that end at an edge which runs on, would lead astray.
TEST(DimensionedSheets, ShowTheHolesThatTheyMeasure) {
  const VekMathDirection left(-1, 0, 0), aslant(1, 0, -1);
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 60, 40), 30);
  const VekThreadData thread{"M12", 12, 0};
  block.factory->CreateHole(block.body, {60, 20, 15}, left, 10.2, 20, &thread);  // hidden from the left
  block.Update();

  ExamplePart ramp("Ramp");
  ramp.factory->CreatePad(DrawUpright(ramp, {{0, 0}, {40, 40}, {30, 50}, {-10, 10}}).sketch, 30);
  ramp.Update();
  ramp.factory->CreateHole(ramp.body, {10, -15, 30}, aslant, 8, 0);
  ramp.Update();

  const struct {
    const ExamplePart& part;
    const char* size;
  } cases[] = {{block, "M12"}, {ramp, "\u23008"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.size);
    const DimensionedSheet drawn(PartInProduct(c.part).root);
    const VekIView_var view = drawn.Find(c.size).view;
    bool showsHidden = false;
    if (view) VekGetGenerated<VekIDftGenView>(view)->GetHiddenLinesMode(&showsHidden);
    EXPECT_TRUE(showsHidden);
  }
}

// Sizes of slanting faces, for which no main view is at right angles to them. Where hatching leaves no room
// between its sides, an angle stands on the other side of its corner.
TEST(DimensionedSheets, KeepSizesOfSlopesAtTheirPlace) {
  ExamplePart wedge("Wedge");
  const auto [outline, sides] = DrawUpright(wedge, {{0, 0}, {80, 0}, {80, 15}, {40, 55}, {0, 55}});
  VekCreateConstraint(VekISpecObject_var(outline),
                      {.type = VekCstAngle, .first = sides[2], .second = sides[3]});
  wedge.factory->CreatePad(outline, 50);
  wedge.Update();
  VekCreateConstraint(wedge.part, {.first = VekPartServices::PickEdge(wedge.body, {80, -25, 15}),
                                   .second = VekPartServices::PickEdge(wedge.body, {40, -25, 55})});
  const PartInProduct product(wedge);
  EXPECT_NE(VekDrwIsometricView, DimensionedSheet(product.root).Find("56.57").view->GetViewType());
  const std::vector<std::string> arguments = {"--section", "0,-25,80,-25", "--dimensions"};
  const DimensionedSheet drawn(product.root, ReadArguments(arguments, ListOptions()).work);
  const double radius = VekFields(drawn.Find("135\u00B0").dimension).GetDouble("Leader");
  EXPECT_LT(radius, 0);
  EXPECT_GT(radius, -30);
}

// Beside its axis a section shows a shaft thinner than it is, and what lies before it not at all.
TEST(DimensionedSheets, MeasureNothingThatASectionCutAway) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 60, 40), 20);
  const VekMathPlane across(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  for (const auto& [place, radius] : {std::pair(60, 9), {75, 6}}) {
    VekMathPlane end = across;
    end.SetOrigin(VekMathPoint(place, 0, 0));
    const VekISketch_var foot = block.factory->CreateSketch(block.body, end);
    const double center[2] = {20, 10};
    const VekI2DCircle_var circle = VekI2DWFFactory_var(foot)->CreateCircle(center, radius);
    VekCreateConstraint(VekISpecObject_var(foot),
                        {.type = VekCstCylinder, .first = circle, .isDiameter = true});
    block.factory->CreatePad(foot, 15);
  }
  block.factory->CreateHole(block.body, {10, 8, 20}, {0, 0, -1}, 6, 7);
  block.Update();
  const std::vector<std::string> arguments = {"--section", "0,24,90,24", "--dimensions"};
  const DimensionedSheet drawn(PartInProduct(block).root, ReadArguments(arguments, ListOptions()).work);
  for (const char* size : {"\u230018", "\u230012", "7"})
    EXPECT_NE(VekDrwSectionView, drawn.Find(size).view->GetViewType()) << size;
}

// Nothing else shows the circle through the middle of holes.
TEST(DimensionedSheets, DrawCirclesThroughHoles) {
  ExamplePart flange("Flange");
  flange.factory->CreatePad(ExampleSketch(flange, 0).AddCircle(0, 0, 40).AddSizes(), 8);
  ExampleSketch(flange, 8).AddCircle(0, 0, 30).AddSizes();
  for (int i = 0; i < 4; ++i)
    flange.factory->CreateHole(flange.body, {30 * std::cos(i * VekPI / 2), 30 * std::sin(i * VekPI / 2), 8},
                               {0, 0, -1}, 6, 0);
  flange.Update();
  const DimensionedSheet drawn(PartInProduct(flange).root);
  drawn.ExpectTextsAreFree(7);
  for (const auto& [size, radius] : {std::pair("\u230060", 30), {"\u230080", 0}}) {
    const VekFields fields(drawn.Find(size).dimension);
    EXPECT_NEAR(radius, vek::DimensionFigure(fields, vek::DimensionPlace(fields), 1).circle.radius, 1e-6);
  }
}

// A slight slope meets the ground far beside the part.
TEST(DimensionedSheets, EndAnglesAtTheirSides) {
  ExamplePart ramp("Ramp");
  const auto [outline, sides] = DrawUpright(ramp, {{0, 0}, {70, 0}, {70, 20}, {0, 15}});
  VekCreateConstraint(VekISpecObject_var(outline),
                      {.type = VekCstAngle, .first = sides[1], .second = sides[3]});
  ramp.factory->CreatePad(outline, 30);
  ramp.Update();
  const DimensionedSheet drawn(PartInProduct(ramp).root);
  const auto [view, angle] = drawn.Find("4.09\u00B0");
  const VekFields fields(angle);
  const vek::DimensionFigure figure(fields, vek::DimensionPlace(fields), 1 / VekGetScaleOnPaper(view));
  for (const auto& head : figure.heads) EXPECT_GT(head.tip.GetX(), -1e-6);
}

TEST(DimensionedSheets, SayTheSameWhenDrawnOnAGrid) {
  ExamplePart lever("Lever");  // whose outline ends in the middle of an arc
  ExampleSketch profile(lever, 0);
  const VekISketch_var sketch = static_cast<VekISketch*>(profile);
  const VekI2DWFFactory_var draw = sketch;
  const double ends[][2] = {{0, -15}, {80, -15}, {80, 15}, {0, 15}}, centers[][2] = {{80, 0}, {0, 0}};
  draw->CreateLine(ends[0], ends[1]);
  draw->CreateLine(ends[2], ends[3]);
  draw->CreateCircle(centers[0], 15, -VekPI / 2, VekPI / 2);
  VekCreateConstraint(
      VekISpecObject_var(sketch),
      {.type = VekCstRadius, .first = draw->CreateCircle(centers[1], 15, VekPI / 2, 3 * VekPI / 2)});
  lever.factory->CreatePad(profile, 18);
  lever.Update();
  for (const ExamplePart& part : {static_cast<ExamplePart>(Bracket()), lever}) {
    const PartInProduct product(part);
    EXPECT_EQ(DimensionedSheet(product.root).ListTexts(),
              DimensionedSheet(product.root, VekDrwApproximateMode).ListTexts());
  }
}

TEST(DimensionedSheets, StayAsTheyAreWhileNothingChanges) {
  const std::vector<std::string> cases[] = {{"--section", "0,30,100,30"},
                                            {"--raster", "--section", "0,30,100,30"},
                                            {"--break", "52,58", "--detail", "72,20,12"}};
  for (std::vector<std::string> arguments : cases) {
    SCOPED_TRACE(testing::PrintToString(arguments));
    arguments.push_back("--dimensions");
    const Request request = ReadArguments(arguments, ListOptions());
    const Model model(request.model);
    const DimensionedSheet drawn(model.root, request.work);
    const std::string before = drawn.Print();
    for (int i = 0; i < 2; ++i) {
      drawn.Update();
      EXPECT_EQ(before, drawn.Print());
    }
  }
}

TEST(DimensionedSheets, AreAsLargeAsTheyNeedToBe) {
  const struct {
    int holes;
    const char* format;
  } cases[] = {{10, "A3"}, {40, "A2"}};
  for (const auto& c : cases) {
    DrilledBar bar(c.holes);
    const DimensionedSheet drawn(PartInProduct(bar).root);
    EXPECT_EQ(c.format, VekGetSheetSize(drawn.sheet).format) << c.holes << " holes";
    drawn.ExpectTextsAreFree(c.holes);
  }
  DrilledBar tooMany(140);
  EXPECT_THROW(DimensionedSheet(PartInProduct(tooMany).root), Refusal);
}
