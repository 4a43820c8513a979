/*
 * Checks how points travel between space, a view and its sheet, and how a broken view shifts what
 * it shows. The first test sends one point through a convertor and back, so results of one call
 * feed the next. The second builds a break operation from sketch lines and their translations,
 * then uses that one view for single points, section profiles and a whole element.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/profile_services.h"
#include "platform/features/fields.h"
#include "platform/sketch/sketch.h"
#include "tests/support/drawings.h"

namespace {

// The first axis of the plane is Y and the second Z, so a point in space keeps its Y and gets its
// Z less 5: (77, 3, 9) becomes (3, 4), and the 77 is lost.
const VekMathPlane kFromRight(VekMathPoint(10, 0, 5), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));

TEST(Coordinates, OfAViewInSpaceAndOnTheSheet) {
  DrawingFixture f;
  VekIDftView_var view = f.AddView(100, 50, "Right", kFromRight);
  view->SetScale(2);
  view->SetAngle(std::numbers::pi / 2);
  VekDftGenCoordConvertor convertor(view);

  VekMathPoint2D flat;
  EXPECT_EQ(S_OK, convertor.SpaceToView(VekMathPoint(77, 3, 9), flat));
  EXPECT_EQ(VekMathPoint2D(3, 4), flat);
  VekMathPoint space;
  EXPECT_EQ(S_OK, convertor.ViewToSpace(flat, space));
  EXPECT_EQ(VekMathPoint(10, 3, 9), space);  // the foot on the plane

  double x = 0, y = 0;
  // Scale, turn and position act in this order: (3, 4) doubles to (6, 8), a quarter turn makes it
  // (-8, 6), and the view at (100, 50) puts it at (92, 56).
  EXPECT_EQ(S_OK, convertor.ViewToSheet(3, 4, x, y));
  EXPECT_NEAR(100 - 8, x, 1e-9);
  EXPECT_NEAR(50 + 6, y, 1e-9);
  VekMathPoint2D back;
  EXPECT_EQ(S_OK, convertor.SheetToView({x, y}, back));
  EXPECT_NEAR(3, back.GetX(), 1e-9);
  EXPECT_NEAR(4, back.GetY(), 1e-9);

  // It keeps the view as it was.
  view->SetPosition(0, 0);
  convertor.ViewToSheet(3, 4, x, y);
  // Read afresh, the new position would give -8 here.
  EXPECT_NEAR(92, x, 1e-9);
  // With no view there is no plane to measure in, so the call has to fail.
  EXPECT_TRUE(FAILED(VekDftGenCoordConvertor().SpaceToView(VekMathPoint(), flat)));
}

// A break from x = 10 to x = 30 that closed to a gap of 5, and one from 50 to 60 whose lines were drawn the
// other way round, closed to a gap of 2.
TEST(Coordinates, OfABrokenView) {
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "Broken");
  VekI2DWFFactory_var make = view;
  VekISpecObject_var operation;
  f.factory->CreateBreakView(nullptr, VekISpecObject::ClassId(),
                             reinterpret_cast<void**>(operation.Receive()));
  VekIDftGenSpecsOwner_var(view)->AddSpec(operation);
  // Lines and moves belong together by their index, so both go in with the first before the
  // second.
  auto addBreak = [&](double first, double second, double moveFirst, double moveSecond) {
    VekISpecObject_var lines;
    VekOsmSUHandler("BrokenLines")
        .Instanciate(lines, view->GetSheet() ? operation->GetFeatContainer() : nullptr);
    VekFields fields(lines);
    for (double x : {first, second}) {
      const double start[2] = {x, -5}, end[2] = {x, 5};
      fields.AddFeature("SketchElem", make->CreateLine(start, end));
    }
    lines->GetAttribute("IndexElem")->SetInteger(0, 1);
    lines->GetAttribute("IndexElem")->SetInteger(1, 2);
    VekRawColldouble moves;
    moves.Append(moveFirst);
    moves.Append(moveSecond);
    fields.SetDoubles("Translation", moves);
    VekFields(operation).AddFeature("BrokenLn", lines);
  };
  // The far break goes in first, so nothing may rely on breaks that come sorted. Its moves include
  // the 15 by which the near one closes: 60 goes to 37 and 50 to 35.
  addBreak(60, 50, -23, -15);
  addBreak(10, 30, 0, -15);

  // Inside a band distances shrink in proportion: 20 lies halfway from 10 to 30 and is shown
  // halfway from 10 to 15, at 12.5, with S_FALSE as the sign. Behind a break the move of its
  // farther line holds, so 70 becomes 47.
  struct {
    const char* where;
    double x, shown;
    HRESULT answer;
  } cases[] = {
      {"before", 4, 4, S_OK},    {"on the first line", 10, 10, S_OK},     {"in the band", 20, 12.5, S_FALSE},
      {"between", 40, 25, S_OK}, {"in the second band", 55, 36, S_FALSE}, {"behind", 70, 47, S_OK}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.where);
    VekMathPoint2D shown, back;
    EXPECT_EQ(c.answer, GetPointInBrokenView(view, {c.x, 7}, shown));
    EXPECT_NEAR(c.shown, shown.GetX(), 1e-9);
    EXPECT_NEAR(7, shown.GetY(), 1e-9);
    EXPECT_EQ(S_OK, GetPointInUnbreakView(view, shown, back));
    EXPECT_NEAR(c.x, back.GetX(), 1e-9);
  }

  // Marks of other views run across breaks, or vanish in them.
  const struct {
    const char* where;
    VekListValVekMathPoint2D profile;
    int status;
    bool isWhole;  // its first segment
    int parts;
  } profiles[] = {{"beside", {{-5, 0}, {10, 9}}, 0, true, 0},
                  {"up to a band", {{30, 0}, {50, 0}}, 0, true, 0},
                  {"across all", {{70, 0}, {0, 0}}, 1, false, 1},
                  {"upright in a band", {{20, -9}, {20, 9}}, 2, false, 0},
                  {"out of a band", {{12, 0}, {28, 0}, {40, 0}}, 1, false, 0}};
  for (const auto& c : profiles) {
    SCOPED_TRACE(c.where);
    int status = -1, m = -1, k = -1;
    VekDftGenModelToolbox::IsCurrentProfileValid(view, c.profile, status, nullptr, 0, 1, 1, nullptr);
    EXPECT_EQ(status, c.status);
    const VekMathLine2D first(c.profile[1], c.profile[2] - c.profile[1]);
    EXPECT_EQ(VekDftGenModelToolbox::CheckPerpendicularityRule(view, first, "SectionView", 1, m, k),
              c.isWhole);
    EXPECT_EQ(k, c.parts);
  }

  // An element moves as a whole, though one end lies in a band.
  const VekMathPoint2D segment[2] = {{28, 0}, {38, 0}};
  VekMathPoint2D moved[2];
  EXPECT_EQ(S_OK, TranslateWithBroken(VekFields(view).GetFeatures(kViewElements)[1], segment, moved, 2));
  EXPECT_NEAR(13, moved[0].GetX(), 1e-9);
  EXPECT_NEAR(23, moved[1].GetX(), 1e-9);
}

}  // namespace
