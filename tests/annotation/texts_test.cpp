#include "platform/annotation/texts.h"

#include <gtest/gtest.h>

#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "platform/math/transformations.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "tests/support/drawings.h"

namespace {

struct Texts : testing::Test, DrawingFixture {
  VekIView_var view = AddView(100, 100, "View");
  VekIDrwText_var Write(const char* text, double x = 0, double y = 0) {
    return VekIDrwAnnotationFactory_var(view)->CreateText(x, y, text);
  }
  static VekUnicodeString Read(const VekIDrwText_var& text) {
    VekUnicodeString shown;
    text->GetString(0, 0, shown);
    return shown;
  }
};

TEST_F(Texts, LieAtTheirAnchor) {
  struct {
    const char* where;
    int anchor;
    double right, up;  // of the position, in widths and heights from the lower left
  } cases[] = {{"upper left", 1, 0, 1},  {"lower left", 3, 0, 0},
               {"middle", 5, 0.5, 0.5},  {"middle of the text alone", 15, 0.5, 0.5},
               {"lower right", 9, 1, 0}, {"upper right", 17, 1, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.where);
    VekIDrwText_var text = Write("Section A-A", 10, 20);
    ASSERT_EQ(S_OK, text->SetAnchorPoint(c.anchor));
    VekMathPoint2D corners[4];
    ASSERT_EQ(S_OK, text->GetBoundingBox(corners));
    VekMathVector2D width = corners[1] - corners[0], height = corners[2] - corners[0];
    EXPECT_NEAR(3.5, height.Norm(), 1e-9);
    EXPECT_GT(width.Norm(), 15);
    VekMathPoint2D position = corners[0] + width * c.right + height * c.up;
    EXPECT_NEAR(10, position.GetX(), 1e-9);
    EXPECT_NEAR(20, position.GetY(), 1e-9);
  }
  EXPECT_TRUE(FAILED(Write("x")->SetAnchorPoint(10)));
}

TEST_F(Texts, KeepTheirSizeOnPaper) {
  VekIDrwText_var text = Write("One\nTwo");
  VekIDrwAnnotation_var(text)->SetAngle(90);
  VekIDftView_var(view)->SetScale(0.5);
  VekMathPoint2D corners[4];
  text->GetBoundingBox(corners);
  VekMathVector2D up = corners[2] - corners[0];
  EXPECT_NEAR(-2 * 3.5 * 2.6, up.GetX(), 1e-9);  // two lines, turned to the left
  EXPECT_NEAR(0, up.GetY(), 1e-9);

  // A narrow paragraph is as high as its lines.
  VekIDrwTextProperties_var(text)->SetWrapping(1, 1);
  text->SetString("Break all edges");
  text->GetBoundingBox(corners);
  EXPECT_NEAR(7 * (1 + 2 * 1.6), corners[0].DistanceTo(corners[2]), 1e-9);
}

TEST_F(Texts, ShowParametersAsTheyAre) {
  VekDbiViewToolbox::SetViewName(view, "Detail ", "B", "", "");
  VekICkeParm_var identifier = view->GetViewName()->GetParameter("Ident");
  VekIDrwText_var text = VekDrwTextFactory::CreateIsolatedText(view);
  ASSERT_EQ(S_OK, text->SetParameterLink(1, identifier, ""));
  EXPECT_EQ("B", Read(text));
  VekDbiViewToolbox::SetViewName(view, "Detail ", "C", "", "");
  EXPECT_EQ("C", Read(text));

  VekIDrwText_var later = Write("See X here");
  VekIDrwSubString_var part = later;
  part->SetRange(4, 5);
  ASSERT_EQ(S_OK, part->InsertParameter(identifier, ""));
  EXPECT_EQ("See C here", Read(later));
  VekListValVekBaseUnknown_var parameters;
  VekRawCollint positions;
  part->GetLinkedParameters(parameters, positions);
  ASSERT_EQ(1, parameters.Size());
  EXPECT_EQ(4, positions[1]);
  EXPECT_TRUE(parameters[1] == identifier);

  // Another parameter takes its place.
  VekIView_var other = AddView(0, 0, "Other");
  VekDbiViewToolbox::SetViewName(other, "", "Z", "", "");
  part->SetRange(positions[1], positions[1]);
  part->InsertParameter(other->GetViewName()->GetParameter("Ident"), "");
  EXPECT_EQ("See Z here", Read(later));
  later->SetString("Plain");
  EXPECT_EQ("Plain", Read(later));

  // A default text gives way as a whole.
  VekIDrwText_var fresh = Write("SetAsDefault");
  VekIDrwSubString_var(fresh)->SetRange(0, 1);
  VekIDrwSubString_var(fresh)->InsertParameter(identifier, "");
  EXPECT_EQ("C", Read(fresh));
}

TEST_F(Texts, HaveTheColorThatTheyWereGivenLast) {
  const VekIDrwText_var text = Write("Ground");
  const double tip[] = {20, 20};
  VekIDrwEltWithLeader_var(text)->CreateLeader(1, tip, VekFilledArrow, nullptr);
  const auto expectColor = [&](unsigned color) {
    int red = 0, green = 0, blue = 0;
    VekDftVisPropertiesToolbox::GetColor(text, red, green, blue);
    EXPECT_EQ(unsigned(red << 16 | green << 8 | blue), color);
    for (const VekRep* part : VekI2DGeoVisu_var(text)->GetRep()->GetChildren())
      EXPECT_EQ(part->GetGraphicAttributeSet().color >> 8, color);
  };
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  expectColor(0);
  VekIVisProperties_var(text)->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines);
  expectColor(0xFF0000);
  VekIDrwTextProperties_var(text)->SetColor(0, 0, 255);
  expectColor(0x0000FF);
  VekIVisProperties_var(text)->ResetPropertiesAtt(VekPropertyColor, VekGeomLines);
  expectColor(0);
}

TEST_F(Texts, PointWithTheirLeaders) {
  VekIDrwLeader_var leader;
  VekIDrwText_var text =
      VekIAnnBaseFactory_var(view)->CreateTextWithLeader(17, 10, 10, "M10", leader.Receive());
  ASSERT_TRUE(text && leader);
  EXPECT_EQ(S_OK, leader->SetPoint(1, 30, 40));
  EXPECT_TRUE(FAILED(leader->SetPoint(2, 0, 0)));
  double x = 0, y = 0;
  leader->GetPoint(0, x, y);
  EXPECT_EQ(10, x);
  float low[2], high[2];
  VekI2DGeoVisu_var shape = text;
  dynamic_cast<Vek2DRep*>(shape->GetRep())->GetBoundingElement().GetCorners(low, high);
  EXPECT_FLOAT_EQ(40, high[1]);

  // From the other side when it would run across the letters.
  for (const double x : {60.0, -40.0}) {
    leader->SetPoint(1, x, 5);
    VekMathPoint2D corners[4];
    text->GetBoundingBox(corners);
    VekRep* drawn = shape->BuildRep();
    for (VekRep* child : drawn->GetChildren())
      if (auto* line = dynamic_cast<Vek2DLineRep*>(child)) {
        line->GetBoundingElement().GetCorners(low, high);
        EXPECT_TRUE(x > 0 ? low[0] > corners[2].GetX() : high[0] < corners[0].GetX() + 0.01) << low[0];
      }
    drawn->Destroy();
  }
  VekIDrwEltWithLeader_var leaders = text;
  EXPECT_EQ(1, leaders->GetLeaderCount());
  EXPECT_EQ(S_OK, leaders->RemoveLeader(1));
  EXPECT_FALSE(leaders->GetLeader(1));
  EXPECT_TRUE(FAILED(leaders->RemoveLeader(1)));

  const double tip[] = {50, 60};
  ASSERT_EQ(S_OK, leaders->CreateLeader(1, tip, 14, leader.Receive()));
  leader->GetPoint(0, x, y);
  EXPECT_EQ(10, x) << "it starts at the text";
  leader->GetPoint(1, x, y);
  EXPECT_EQ(60, y);
}

TEST_F(Texts, MoveWithTheirLeaders) {
  VekIDrwLeader_var leader;
  VekIDrwText_var text =
      VekIAnnBaseFactory_var(view)->CreateTextWithLeader(17, 10, 0, "M10", leader.Receive());
  leader->SetPoint(1, 20, 5);
  VekMathTransformation2D shift(VekMathVector2D(100, 0)), turn(VekPI / 2, VekMathPoint2D());
  ASSERT_EQ(S_OK, VekIMove2D_var(text)->Move(shift * turn));
  double x, y, angle;
  text->GetPosition(x, y);
  EXPECT_NEAR(100, x, 1e-9);
  EXPECT_NEAR(10, y, 1e-9);
  leader->GetPoint(1, x, y);
  EXPECT_NEAR(95, x, 1e-9);
  EXPECT_NEAR(20, y, 1e-9);
  VekIDrwAnnotation_var(text)->GetAngle(angle);
  EXPECT_NEAR(90, angle, 1e-9);
}

TEST_F(Texts, AreSavedWithTheirParameters) {
  VekDbiViewToolbox::SetViewName(view, "", "D", "", "");
  VekIDrwText_var text = VekDrwTextFactory::CreateIsolatedText(view);
  text->SetParameterLink(1, view->GetViewName()->GetParameter("Ident"), "");
  VekIDrwTextProperties_var(text)->SetFontSize(7);
  VekUnicodeString path = testing::TempDir() + "texts.drawing";
  document->Save(path);
  text = nullptr;
  view = nullptr;
  sheet = nullptr;
  drawing = nullptr;
  factory = nullptr;
  document = nullptr;

  VekDocument_var reopened = VekDocument::Open(path);
  VekIView_var saved = VekISheet_var(VekGetDrawing(reopened)->GetSheets()[1])->GetViews()[3];
  VekListValVekBaseUnknown_var texts;
  saved->ListElements(VekIDrwText::ClassId(), texts);
  ASSERT_EQ(1, texts.Size());
  EXPECT_EQ("D", Read(texts[1]));
  double size = 0;
  VekIDrwTextProperties_var(texts[1])->GetFontSize(size);
  EXPECT_EQ(7, size);
}

}  // namespace
