// Break lines and the operator that holds them: their order, their copies, and what goes with them.
#include <gtest/gtest.h>

#include "interfaces/view_operators.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/runtime/paths.h"
#include "tests/support/generated.h"

namespace {

// A front view and one sketch that takes the lines of all breaks. Break draws two lines and hands
// them to the view's operator; Places and PlacesOf read back the x of both lines of a break.
struct BreaksTest : testing::Test {
  using Lines = VekListValVekISpecObject_var;
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "Front");
  VekIGenerSpec_var parameters = view;
  VekISketch_var sketch = NewSketch();

  VekISketch_var NewSketch() const {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
    return VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  }
  Lines Line(double x) const {
    const double start[] = {x, -10}, end[] = {x, 10};
    return {VekISpecObject_var(VekI2DWFFactory_var(sketch)->CreateLine(start, end))};
  }
  VekISpecObject_var Break(double first, double second) const {
    const double along[] = {1, 0};
    EXPECT_EQ(parameters->CreateBreak(sketch, along, Line(first), Line(second)), S_OK);
    const Lines all = VekFields(parameters->GetBreakView()).GetFeatures("BrokenLn");
    // The features are kept in the order in which they were made and counted from 1, so the last
    // one is the break just created. Places, in contrast, gives the order along the view.
    return all[all.Size()];
  }
  // Where the two lines of each break stand, as the operator hands them out.
  std::vector<std::pair<double, double>> Places() const {
    std::vector<std::pair<double, double>> places;
    VekIUnknownList_var list;
    unsigned count = 0;
    VekIDrwBreakView_var operation = parameters->GetBreakView();
    // An empty result stands both for a view without an operator and for an operator that refuses
    // to hand out its lines.
    if (!operation || FAILED(operation->GetBreakLines(0, list.Receive()))) return places;
    list->Count(&count);
    for (unsigned i = 0; i < count; ++i) {
      VekIDrwBrokenLines_var lines;
      // This list counts from 0, unlike the lists of features, which start at 1.
      list->Item(i, VekIDrwBrokenLines::ClassId(), lines.ReceiveAny());
      places.push_back(PlacesOf(lines));
    }
    return places;
  }
  static std::pair<double, double> PlacesOf(const VekIDrwBrokenLines_var& lines) {
    Lines *first = nullptr, *second = nullptr;
    EXPECT_EQ(lines->GetSketchElements(&first, &second), S_OK);
    // The caller owns both lists, so they are put into unique_ptr before anything is read from
    // them.
    const std::unique_ptr<Lines> ownedFirst(first), ownedSecond(second);
    double start[2], end[2], other[2];
    VekI2DCurve_var((*first)[1])->GetEndPoints(start, end);
    // The end of the first line is overwritten, since the x of either start is enough for upright
    // lines.
    VekI2DCurve_var((*second)[1])->GetEndPoints(other, end);
    return {start[0], other[0]};
  }
  int DocStamp() const { return VekFields(LinksOf(view)).GetInteger("DocStamp"); }
};

using Places = std::vector<std::pair<double, double>>;

TEST_F(BreaksTest, ComeInOrderHoweverTheyWereDrawn) {
  EXPECT_TRUE(Places().empty());
  const VekISpecObject_var right = Break(50, 60);
  Break(-20, -30);  // drawn backwards
  Break(10, 12);
  EXPECT_EQ(PlacesOf(VekFields(parameters->GetBreakView()).GetFeatures("BrokenLn")[2]),
            std::pair(-30.0, -20.0))
      << "reading must find nothing to change";
  // Drawn as 50 to 60, -20 to -30 and 10 to 12, the breaks come sorted, and the two lines of each
  // are sorted as well.
  EXPECT_EQ(Places(), (::Places{{-30, -20}, {10, 12}, {50, 60}}));
  EXPECT_TRUE(VekFields(right).Has("UpdateNeeded"));
  // In older drawings they lie as they were drawn.
  VekIDrwBrokenLines_var(right)->SetSketchElements(Line(60), Line(50));
  EXPECT_EQ(Places().back(), std::pair(50.0, 60.0));
  // Reading the places has turned the lines round in the feature itself, not just in what was
  // handed out.
  EXPECT_EQ(PlacesOf(right), std::pair(50.0, 60.0));
  // A single break without its second line makes the operator hand out nothing, not even the
  // breaks that are whole.
  VekIDrwBrokenLines_var(right)->SetSketchElements(Line(60), {});
  EXPECT_TRUE(Places().empty());
}

TEST_F(BreaksTest, TakeTheirLinesAndTheirOperatorAlong) {
  const VekISpecObject_var first = Break(0, 5), second = Break(20, 30);
  VekIDrwBreakView_var operation = parameters->GetBreakView();
  VekListValVekI2DWFGeometry_var lines;
  LinksOf(view);  // the view has links from now on
  int remaining = -1;
  EXPECT_EQ(operation->RemoveBreakLines(first, &remaining), S_OK);
  EXPECT_EQ(remaining, 1);
  sketch->GetComponents("VekI2DLine", lines);
  // Two breaks were drawn with four lines, and the two of the removed break have left the sketch
  // with it.
  EXPECT_EQ(lines.Size(), 2);
  // Removing a break sets the stamp of the view's links to -1, which is why the links were made
  // beforehand.
  EXPECT_EQ(DocStamp(), -1);
  EXPECT_TRUE(parameters->GetBreakView());
  EXPECT_EQ(operation->RemoveBreakLines(second, &remaining), S_OK);
  EXPECT_EQ(remaining, 0);
  // The operator goes with its last break. The handle that the test still holds then answers with
  // E_FAIL.
  EXPECT_FALSE(parameters->GetBreakView());
  EXPECT_EQ(operation->RemoveBreakLines(second, &remaining), E_FAIL) << "it is gone already";
}

TEST_F(BreaksTest, KeepWhatTheyAreTold) {
  const VekISpecObject_var feature = Break(0, 5);
  VekIDrwBrokenLines_var lines = feature;
  double gap = 0, x = 0, y = 0;
  int mode = -1;
  // With both attributes unset, what is read below are the values that stand in for them: a gap of
  // 5 and mode 0.
  for (const char* attribute : {"GapSize", "LinesVisuMode"}) VekFields(feature).Unset(attribute);
  EXPECT_EQ(lines->GetGapSize(&gap), S_OK);
  EXPECT_EQ(gap, 5);
  EXPECT_EQ(lines->SetGapSize(0.5), E_FAIL);
  // The refused size of 0.5 is not stored, while 1 is accepted.
  EXPECT_FALSE(VekFields(feature).IsSet("GapSize"));
  EXPECT_EQ(lines->SetGapSize(1), S_OK);
  lines->GetGapSize(&gap);
  EXPECT_EQ(gap, 1);
  EXPECT_EQ(lines->GetLinesVisuMode(&mode), S_OK);
  EXPECT_EQ(mode, 0);
  EXPECT_EQ(lines->GetTranslation(&x, &y), E_FAIL) << "it was never computed";
  // The second translation replaces the first and is not added to it, so 7 is read and not 10.
  for (double move : {3.0, 7.0}) lines->SetTranslation(move, -move);
  EXPECT_EQ(lines->GetTranslation(&x, &y), S_OK);
  EXPECT_EQ(std::pair(x, y), std::pair(7.0, -7.0));
  unsigned char shown = 9;
  VekIDftInternalBreakLines_var(feature)->GetShowFlag(&shown);
  EXPECT_EQ(shown, 0);
  VekIDftInternalBreakLines_var(feature)->SetShowFlag(true);
  VekIDftInternalBreakLines_var(feature)->GetShowFlag(&shown);
  EXPECT_EQ(shown, 1);
}

TEST_F(BreaksTest, CopiesRememberWhereTheirLinesWere) {
  VekISpecObject_var source = Break(4, 9);
  auto paste = [&](const VekISpecObject_var& original) {
    VekICutAndPastable_var container = drawing.document->GetSpecContainer();
    VekListValVekBaseUnknown_var extracted, pasted;
    container->Extract(extracted, {original}, nullptr);
    container->Paste(extracted, nullptr, nullptr, pasted);
    // Pasting yields paths, and the copy is the last element of its path.
    return VekISpecObject_var(VekPathElement_var(pasted[1])->InitToLeafElement());
  };
  const VekISpecObject_var copy = paste(source);
  // Its curves did not come along, so what is copied next knows no more than this.
  VekFields(copy).Unset("SketchElem");
  // Goes over the copy, whose curves are unset, and a copy of that copy. Both must still know the
  // points.
  for (const VekISpecObject_var& one : {copy, paste(copy)}) {
    VekIDftCopiedBreakLines_var copied = one;
    ASSERT_TRUE(copied);
    ASSERT_EQ(copied->GetPoints().Size(), 4);
    // The points are the ends of both lines: the first is where the line at 4 starts, the fourth
    // where the line at 9 ends.
    EXPECT_EQ(copied->GetPoints()[1], VekMathPoint2D(4, -10));
    EXPECT_EQ(copied->GetPoints()[4], VekMathPoint2D(9, 10));
  }
}

}  // namespace
