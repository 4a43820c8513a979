// Marks where a view was taken from: their lines, arrows and letters, and what becomes of them.
#include "platform/drafting/callouts.h"

#include <gtest/gtest.h>

#include <array>

#include "operators/callout.h"
#include "operators/callout_isolation.h"
#include "operators/plain_arrow.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "tests/operators/printed_marks.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

namespace {

// A front view, the parent, in which the marks stand, and helpers that make a second view with its
// operator and have the parent mark it: Cut and Mark for sections, LookAlong for auxiliary views,
// Enlarge for details. Break, MoveLine and Move then change the view or the profile of a mark.
struct CalloutsTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(100, 100, "Front");

  // In the XY plane.
  VekISketch_var Draw(const std::vector<VekMathPoint2D>& points) const {
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
    // Joins the points to a chain: n points give n - 1 lines. One point or none leaves the sketch
    // empty, which the tests use for profiles without a line and for circles drawn later.
    for (std::size_t i = 1; i < points.size(); ++i) {
      double start[2], end[2];
      points[i - 1].GetCoord(start[0], start[1]);
      points[i].GetCoord(end[0], end[1]);
      VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    }
    return sketch;
  }
  // Makes the section without a mark, so that a test can name or delete the section's view, which
  // is the father of the section.
  VekISection_var Cut(const std::vector<VekMathPoint2D>& points, const VekMathVector& sight) const {
    VekIView_var view = drawing.AddView(200, 100, "Section");
    VekIGenerSpec_var parameters = view->GetGenerSpec();
    EXPECT_EQ(parameters->CreateSection(Draw(points), 0, 0, sight, parent, 0, nullptr, nullptr), S_OK);
    return parameters->GetSection();
  }
  VekIDrwSectionCallout_var Mark(const VekISection_var& section) const {
    EXPECT_EQ(parent->CreateCallout(section), S_OK);
    // The list counts from 1 and a new callout is appended, so the size is the index of the one
    // just made.
    return parent->GetCallouts()[parent->GetCallouts().Size()];
  }
  VekIDrwSectionCallout_var Mark(const std::vector<VekMathPoint2D>& points,
                                 const VekMathVector& sight = {0, 1, 0}) const {
    return Mark(Cut(points, sight));
  }
  // An operator of a view of its own, marked in the parent.
  template <class Operator>
  VekHandle<Operator> Add(const char* type) const {
    // Creates a feature of the named type, gives it to a new view as its operator and ties it to
    // the parent. It has no profile yet: the callers have to add one before they ask for a
    // callout.
    VekISpecObject_var made;
    VekOsmSUHandler(type).Instanciate(made, drawing.document->GetSpecContainer());
    VekIDftGenSpecsOwner_var(drawing.AddView(200, 100, type))->AddSpec(made);
    VekHandle<Operator> viewOperator = made;
    viewOperator->SetCalloutView(parent);
    return viewOperator;
  }
  VekIDrwProjectionCallout_var LookAlong(const std::vector<VekMathPoint2D>& points,
                                         const VekMathVector& sight) const {
    VekIProjection_var projection = Add<VekIProjection>("Projection");
    projection->Initialize(Draw(points), sight);
    EXPECT_EQ(parent->CreateCallout(projection), S_OK);
    return parent->GetCallouts()[parent->GetCallouts().Size()];
  }
  VekIDrwDetailCallout_var Enlarge(const VekMathPoint2D& center, double radius) const {
    VekISketch_var sketch = Draw({});
    double middle[2];
    center.GetCoord(middle[0], middle[1]);
    VekI2DWFFactory_var(sketch)->CreateCircle(middle, radius);
    VekIDetail_var detail = Add<VekIDetail>("Detail");
    detail->SetSketch(sketch);
    EXPECT_EQ(parent->CreateCallout(detail), S_OK);
    return parent->GetCallouts()[parent->GetCallouts().Size()];
  }
  // Leaves out what lies between the two places, which then stand 10 apart.
  void Break(double first, double second) const {
    const double along[] = {1, 0};
    // The points are joined in one chain, so the sketch has three lines. The first and the third
    // are the upright ones that bound the break; the second slants from one to the other and is
    // left out below.
    VekISketch_var sketch = Draw({{first, -100}, {first, 100}, {second, -100}, {second, 100}});
    VekListValVekI2DWFGeometry_var lines;
    sketch->GetComponents("VekI2DLine", lines);
    EXPECT_EQ(VekIGenerSpec_var(parent)->CreateBreak(sketch, along, {VekISpecObject_var(lines[1])},
                                                     {VekISpecObject_var(lines[3])}),
              S_OK);
    VekISpecObject_var breaks =
        VekFields(VekIGenerSpec_var(parent)->GetBreakView()).GetFeature("BrokenLn", 1);
    // For the places 30 and 70 the shift is 30 + 10 - 70 = -30, so what stood at 70 is drawn at
    // 40.
    VekIDrwBrokenLines_var(breaks)->SetTranslation(0, first + 10 - second);
  }
  // Moves the first line of the profile and leaves the callout as it is, so a test can see what is
  // drawn before Build. Move does the same and builds the callout at once.
  static void MoveLine(const VekIDrwCallout_var& callout, const VekMathPoint2D& from,
                       const VekMathPoint2D& to) {
    VekListValVekI2DWFGeometry_var lines;
    VekISketch_var(VekFields(callout->GetFeature()).GetFeature("Sketch"))->GetComponents("VekI2DLine", lines);
    double start[2], end[2];
    from.GetCoord(start[0], start[1]);
    to.GetCoord(end[0], end[1]);
    VekI2DLine_var(lines[1])->SetEndPoints(start, end);
  }
  static void Move(const VekIDrwCallout_var& callout, const VekMathPoint2D& from, const VekMathPoint2D& to) {
    MoveLine(callout, from, to);
    VekISpecObject_var(callout)->Build();
  }
};

// A letter as old drawings have it: made of lines.
class OldLine : public VekIDrwSubText {
  VEK_COMPONENT(OldLine)
 public:
  explicit OldLine(int index = 0) : index_(index) {}
  HRESULT GetString(VekUnicodeString& text) override {
    text = "Line " + std::to_string(index_);
    return S_OK;
  }

 private:
  int index_;
};
VEK_EXTENSION(OldLine, VekStandalone, VekNull)
VEK_ANSWERS(OldLine, VekIDrwSubText)
class OldLetter : public VekIDrwSimpleText, public VekIDrwElement {
  VEK_COMPONENT(OldLetter)
 public:
  int GetSubTextCount() override { return 2; }
  VekIDrwSubText_var GetSubText(int index) override { return new OldLine(index); }
  HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) override {
    receiver = target;
    return S_OK;
  }
  HRESULT GetPointedElements(VekListValVekBaseUnknown_var&) override { return S_OK; }
  // Static, because the tests hold the feature and not the extension that is told. The test that
  // reads it sets it back to null, or the view would be held beyond that test.
  inline static VekBaseUnknown_var receiver;
};
VEK_EXTENSION(OldLetter, VekCodeExtension, "DrwPicture")
VEK_ANSWERS(OldLetter, VekIDrwSimpleText)
VEK_ANSWERS(OldLetter, VekIDrwElement)

std::string Draw(VekRep& rep) {
  VekSheetFormat format;
  format.hasFrame = false;
  VekSheetPrinter printer(format);
  // A scale of 1 without a shift, and no frame, so the output depends on nothing but the view's
  // own representation.
  printer.AddView("", rep, Vek3x3Matrix::Placement(1, 0, 0, 0));
  return printer.ToSvg();
}
// What is printed of a view, and what the screen shows of it.
std::string Print(const VekIView_var& view) {
  return Draw(*VekIDibPrintGeoVisu_var(view)->GetRep());
}
std::string Show(const VekIView_var& view) {
  return Draw(*VekI2DGeoVisu_var(view)->GetRep());
}
int Count(const std::string& text, const std::string& part) {
  int count = 0;
  for (std::size_t at = 0; (at = text.find(part, at)) != std::string::npos; ++at) ++count;
  return count;
}

VekMathPoint2D GetPoint(const VekIDrwMarkupArrow_var& arrow) {
  double x = 0, y = 0;
  arrow->GetPoint(x, y);
  return {x, y};
}
VekMathBox2D GetBox(const VekIDrwText_var& letter) {
  VekMathPoint2D corners[4];
  letter->GetBoundingBox(corners);
  // Corners 0 and 3 are taken as the opposite ones that span the box.
  return {corners[0], corners[3]};
}
VekMathPoint2D GetMiddle(const VekIDrwText_var& letter) {
  const VekMathBox2D box = GetBox(letter);
  return box.GetLow() + (box.GetHigh() - box.GetLow()) / 2;
}

// The profile runs on for half a corner; arrows stand on it, or end at it.
void ExpectNothingTouches(const VekIDrwSectionCallout_var& callout, const VekMathPoint2D& from,
                          const VekMathPoint2D& to) {
  constexpr double kLeastGap = 0.5, kCorner = 5;
  // The sizes above are lengths on paper, and dividing by the scale turns them into lengths in the
  // view: the gap of 0.5 becomes 5 at a scale of 0.1.
  const double scale = VekGetScaleOnPaper(VekISpecObject_var(callout)->GetFather());
  const VekMathDirection2D along = to - from;
  for (const auto& [arrow, letter, foot] : {std::tuple(callout->GetStartArrow(), callout->GetText1(), from),
                                            std::tuple(callout->GetEndArrow(), callout->GetText2(), to)}) {
    ASSERT_TRUE(letter);
    VekMathBox2D box = GetBox(letter);
    // The box grows by the least gap, so a letter that stands closer than that counts as touching.
    box.Inflate(kLeastGap / scale);
    const double angle = arrow->GetAngle() * VekPI / 180, length = arrow->GetLength() / scale;
    const VekMathVector2D reach(length * std::cos(angle), length * std::sin(angle));
    // The profile is taken longer by half a corner at both ends, 2.5 on paper, because the corners
    // reach beyond its points.
    EXPECT_FALSE(
        box.IntersectsSegment(from - along * (kCorner / 2 / scale), to + along * (kCorner / 2 / scale)));
    // An attached arrow has its tip at the foot, so its shaft lies behind, against its angle. A
    // detached one starts at the foot and leads away along its angle.
    EXPECT_FALSE(box.IntersectsSegment(foot, foot + (callout->GetArrowsAttachement() ? -reach : reach)));
    // Without this bound a letter could pass the checks above by standing anywhere far away.
    EXPECT_LT(GetMiddle(letter).DistanceTo(foot), 20 / scale) << "too far off";
  }
}

}  // namespace

TEST_F(CalloutsTest, LettersStandBesideTheirArrowsAndTouchNothing) {
  // Three scales, 24 angles, two kinds of attachment and two names make 288 marks, each deleted
  // before the next is made.
  for (double scale : {0.1, 1.0, 5.0})
    for (int angle = 0; angle < 360; angle += 15)
      for (bool isAttached : {true, false})
        for (const char* name : {"I", "AB"}) {
          SCOPED_TRACE(testing::Message() << name << " at scale " << scale << ", turned by " << angle
                                          << (isAttached ? ", attached" : ""));
          // The profile is 100 long on paper at each scale: 1000 in the view at 0.1, and 20 at 5.
          const double turn = angle * VekPI / 180, length = 100 / scale;
          const VekMathPoint2D end(length * std::cos(turn), length * std::sin(turn));
          VekIDftView_var(parent)->SetScale(scale);
          // The sight is the direction of the profile turned by a quarter, so the arrows stand
          // across the line at each angle.
          VekISection_var section = Cut({{0, 0}, end}, {-std::sin(turn), std::cos(turn), 0});
          VekDbiViewToolbox::SetViewName(VekISpecObject_var(section)->GetFather(), "", name, "", "");
          VekIDrwSectionCallout_var callout = Mark(section);
          ExpectNothingTouches(callout, {0, 0}, end);
          callout->SetArrowsAttachement(isAttached);
          ExpectNothingTouches(callout, {0, 0}, end);
          // Sine and cosine are swapped, which turns the line to 90 degrees less the angle, and it
          // starts 30 higher: a line drawn at 15 degrees goes to 75.
          const VekMathPoint2D moved(length * std::sin(turn), 30 + length * std::cos(turn));
          Move(callout, {0, 30}, moved);
          ExpectNothingTouches(callout, {0, 30}, moved);
          // No Build follows the new scale, so the letters have to keep clear of the lines by
          // themselves.
          VekIDftView_var(parent)->SetScale(scale * 4);
          ExpectNothingTouches(callout, {0, 30}, moved);
          VekDibProtectedServices::DeleteSpecAndConnection(callout);
        }
}

TEST_F(CalloutsTest, ArrowsPointTheWayOfSightFromBothEnds) {
  struct {
    const char* name;
    std::vector<VekMathPoint2D> profile;
    VekMathVector sight;
    double startAngle, endAngle;
  } cases[] = {{"level", {{0, 0}, {100, 0}}, {0, -1, 0}, -90, -90},
               {"upright", {{0, 0}, {0, 50}}, {1, 0, 0}, 0, 0},
               {"bent", {{0, 0}, {50, 0}, {50, 40}}, {0, 1, 0}, 90, 180}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekIDrwSectionCallout_var callout = Mark(c.profile, c.sight);
    EXPECT_NEAR(callout->GetStartArrow()->GetAngle(), c.startAngle, 1e-6);
    EXPECT_NEAR(callout->GetEndArrow()->GetAngle(), c.endAngle, 1e-6);
    EXPECT_TRUE(callout->GetArrowsAttachement()) << "as the standard has it";
    EXPECT_NEAR(GetPoint(callout->GetEndArrow()).DistanceTo(c.profile.back()), 0, 1e-6);
    // Attached, the arrow has its tip on the end of the profile; detached, the tip stands one
    // length of the arrow away from it.
    callout->SetArrowsAttachement(0);
    EXPECT_NEAR(GetPoint(callout->GetEndArrow()).DistanceTo(c.profile.back()),
                callout->GetEndArrow()->GetLength(), 1e-6);
  }
}

TEST_F(CalloutsTest, StayTogetherWhileTheirProfileIsMoved) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  MoveLine(callout, {-20, 40}, {80, 40});
  // Printed while the callout is not yet built. The mark must already stand whole at its new
  // place, and building must then change nothing.
  const std::string moved = Print(parent);
  VekISpecObject_var(callout)->Build();
  EXPECT_EQ(Print(parent), moved);

  // Arrows turn with it. Letters stay upright, and make room a little later.
  MoveLine(callout, {0, 0}, {60, 80});
  // Compares the paths of the marks instead of the whole print, since the letters may still shift
  // when the callout is built.
  const std::vector<std::string> turned = ListMarkPaths(Print(parent));
  VekISpecObject_var(callout)->Build();
  EXPECT_EQ(ListMarkPaths(Print(parent)), turned);
}

TEST_F(CalloutsTest, LetterThatTheUserMovedStaysBesideItsArrow) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  VekIDrwText_var letter = callout->GetText1();
  double x = 0, y = 0;
  letter->GetPosition(x, y);
  letter->SetPosition(x - 14, y - 5);
  // Taken from the start of the profile, where the arrow of this letter stands, after the letter
  // was moved by hand.
  const VekMathVector2D offset = GetMiddle(letter) - VekMathPoint2D(0, 0);
  Move(callout, {-20, 40}, {100, 40});
  EXPECT_NEAR(GetMiddle(letter).DistanceTo(VekMathPoint2D(-20, 40) + offset), 0, 1e-6);
  Move(callout, {0, 0}, {0, 100});
  // The profile has made a quarter turn, but the letter stays upright. So its distance is compared
  // and not its direction, with 2 to spare.
  EXPECT_NEAR((GetMiddle(letter) - VekMathPoint2D(0, 0)).Norm(), offset.Norm(), 2) << "turned with it";
}

TEST_F(CalloutsTest, FollowAMovedProfileWhenTheViewIsUpdated) {
  Bracket bracket;
  const PartInProduct product(bracket);
  const auto check = [&](const char* name, const VekIDrwCallout_var& callout) {
    SCOPED_TRACE(name);
    // The feature's father is the view to which the mark leads, not the parent that shows it.
    // Updating that view must bring the mark in the parent up to date, as the callout is not built
    // here.
    const ChangedView view(VekIView_var(callout->GetFeature()->GetFather()));
    view.Show(product.root);
    const std::string before = Print(parent);
    MoveLine(callout, {-5, 10}, {105, 10});
    view.Update();
    // The start arrow must have its tip on the new start of the profile.
    EXPECT_NEAR(GetPoint(VekFindProfileCallout(callout)->GetStartArrow()).DistanceTo({-5, 10}), 0, 1e-6);
    EXPECT_NE(Print(parent), before);
  };
  check("section", Mark({{-5, 30}, {105, 30}}));
  check("auxiliary view", LookAlong({{-5, 30}, {105, 30}}, {0, 1, 0}));
}

TEST_F(CalloutsTest, LettersShowTheNameOfTheViewThatTheyLeadTo) {
  VekISection_var section = Cut({{0, 0}, {100, 0}}, {0, 1, 0});
  VekISpecObject_var view = VekISpecObject_var(section)->GetFather();
  VekIDrwSectionCallout_var callout = Mark(section);
  const std::string first = Print(parent);
  EXPECT_EQ(Count(first, "class=\"text\""), 2) << first;
  VekDbiViewToolbox::SetViewName(view, "Section ", "XY", "", "");
  VekUnicodeString text;
  for (const VekIDrwText_var letter : {callout->GetText1(), callout->GetText2()}) {
    letter->GetString(0, 0, text);
    EXPECT_EQ(text, "XY");
  }
  EXPECT_NE(Print(parent), first);
  const VekUnicodeString name = VekISpecObject_var(callout)->GetDisplayName();
  // Until a name is set, the callout makes up one that holds the name of the view it leads to. A
  // name that was set is then given back as it is.
  EXPECT_GE(name.SearchSubString(" (Section XY)."), 0) << name.ConvertToChar();
  VekISpecObject_var(callout)->SetDisplayName("Cut");
  EXPECT_EQ(VekISpecObject_var(callout)->GetDisplayName(), "Cut");
}

TEST_F(CalloutsTest, NothingStaysOfAMarkThatLeadsNowhere) {
  const std::string empty = Print(parent);
  Mark({{0, 0}, {100, 0}});
  EXPECT_NE(Print(parent), empty);
  VekDibProtectedServices::DeleteSpecAndConnection(parent->GetCallouts()[1]);
  EXPECT_EQ(Print(parent), empty) << "the mark was deleted";
  VekISection_var section = Cut({{0, 0}, {100, 0}}, {0, 1, 0});
  Mark(section);
  // Deletes the section's view and leaves the mark alone, which must vanish from the parent all
  // the same.
  VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(section)->GetFather());
  EXPECT_EQ(Print(parent), empty) << "its view was deleted";
  // One point gives no line, and two equal points give one without length. Neither has a direction
  // along which a mark could be drawn.
  Mark(std::vector<VekMathPoint2D>{{0, 0}});
  LookAlong({{0, 0}}, {0, 1, 0});
  LookAlong({{0, 0}, {0, 0}}, {0, 1, 0});
  EXPECT_EQ(Print(parent), empty) << "their profiles have no line";
}

TEST_F(CalloutsTest, DeletedMarksAreNotKeptByTheViewThatTheyStoodIn) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  // A weak reference does not keep the mark alive, so at the end it tells whether something else
  // still does.
  const VekBaseUnknown_WR mark(callout);
  VekUndoManager::Begin("Delete");
  VekDibProtectedServices::DeleteSpecAndConnection(callout);
  VekUndoManager::Commit();
  // The test lets go of its own handle, too, so that it cannot be what holds the mark.
  callout = nullptr;
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(parent->GetCallouts()[1], mark.Get()) << "the same mark is back";
  // This second deletion stands outside Begin and Commit. After it and the change of scale,
  // neither the view nor the undo steps may hold on to the mark.
  VekDibProtectedServices::DeleteSpecAndConnection(parent->GetCallouts()[1]);
  VekIDftView_var(parent)->SetScale(2);
  EXPECT_FALSE(mark.Get());
}

TEST_F(CalloutsTest, LooksTheSameAfterUndoAndReopening) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  const std::string before = Print(parent);
  VekUndoManager::Begin("Move");
  Move(callout, {0, 40}, {60, 80});
  callout->SetCornerLength(8);
  VekUndoManager::Commit();
  const std::string after = Print(parent);
  EXPECT_NE(after, before);
  // Goes back and forth twice, since printing in between could leave a change that shows up in the
  // next round.
  for (int time = 0; time < 2; ++time) {
    EXPECT_EQ(VekUndoManager::Undo(), S_OK) << "printing changes nothing";
    EXPECT_EQ(Print(parent), before);
    EXPECT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_EQ(Print(parent), after);
  }
  const std::string path = testing::TempDir() + "callouts.drawing";
  // The section's view was added after the parent, so the parent is the last but one. Counting
  // from 1, its index is the size less 1. It is read here, as the sheet is given up below.
  const int number = drawing.sheet->GetViews().Size() - 1;
  drawing.document->Save(path.c_str());
  callout = nullptr;
  parent = nullptr;
  // All handles and the drawing itself are given up first, so what is printed next comes from the
  // file.
  drawing = {};
  VekDocument_var reopened = VekDocument::Open(path.c_str());
  VekISheet_var sheet = VekGetDrawing(reopened)->GetSheets()[1];
  EXPECT_EQ(Print(sheet->GetViews()[number]), after);
  std::remove(path.c_str());
}

TEST_F(CalloutsTest, ScreenShowsEachStateThatUndoGoesThrough) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  // Each step becomes one undo step of its own. The three cases differ in whether the mark itself,
  // its profile or something beside it changes first.
  const struct {
    const char* name;
    std::vector<std::function<void()>> steps;
  } cases[] = {{"something else changed before the mark",
                {[&] { Break(30, 70); }, [&] { Move(callout, {0, 40}, {100, 40}); }}},
               {"the mark followed its profile later",
                {[&] { MoveLine(callout, {0, 40}, {60, 90}); },
                 [&] {
                   VekISpecObject_var(callout)->Build();
                   VekFields(callout->GetFeature()).SetDouble("SectionDepth", 10);
                 }}},
               {"the mark changed and went",
                {[&] { callout->SetCornerLength(8); },
                 [&] { VekDibProtectedServices::DeleteSpecAndConnection(callout); }}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<std::string> states = {Show(parent)};
    for (const std::function<void()>& step : c.steps) {
      VekUndoManager::Begin(c.name);
      step();
      VekUndoManager::Commit();
      states.push_back(Show(parent));
      // A step that changes nothing on the screen would prove nothing later, since its state could
      // not be told from the one before.
      EXPECT_NE(states.back(), states[states.size() - 2]);
    }
    const auto expect = [&](std::size_t state) { EXPECT_EQ(Show(parent), states[state]) << state; };
    // The first pass looks at the screen after each Undo. The other two look just when all is
    // undone, so the picture has to jump over states that were not shown in between.
    for (bool isEachShown : {true, false, false}) {
      // The test comes before the decrement: with three states i takes the values 1 and 0, one
      // Undo for each, and the loop ends without going below zero.
      for (std::size_t i = states.size() - 1; i-- > 0;) {
        VekUndoManager::Undo();
        if (isEachShown || i == 0) expect(i);
      }
      for (std::size_t i = 1; i < states.size(); ++i) VekUndoManager::Redo();
      expect(states.size() - 1);
    }
    while (VekUndoManager::Undo() == S_OK) continue;
  }
}

TEST_F(CalloutsTest, StyleSaysHowAMarkLooksWhenItIsNew) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  EXPECT_EQ(callout->GetVisibilityMode(), 0x11) << "whole, with sizes on paper";
  EXPECT_EQ(callout->GetProfileLinetype(), 4);
  EXPECT_EQ(callout->GetCornerLength(), 5);
  EXPECT_EQ(callout->GetStartArrow()->GetHeadAngle(), 30);
  double size = 0;
  VekIDrwTextProperties_var(callout->GetText2())->GetFontSize(size);
  EXPECT_EQ(size, 5);
  // What the user changed stays when a letter has to be made anew.
  callout->SetProfileLinetype(1);
  VekDibProtectedServices::DeleteSpecAndConnection(callout->GetText1());
  VekISpecObject_var(callout)->Build();
  EXPECT_EQ(callout->GetProfileLinetype(), 1);
  VekIDrwTextProperties_var(callout->GetText1())->GetFontSize(size);
  EXPECT_EQ(size, 5);
}

TEST_F(CalloutsTest, ValuesOutOfRangeAreIgnored) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  const VekFields fields(callout);
  // Both values lie outside the range, and the type of 4 from the style stays.
  for (int value : {0, 128}) callout->SetProfileLinetype(value);
  EXPECT_EQ(callout->GetProfileLinetype(), 4);
  for (double length : {0.0, -1.0, 1e6}) callout->SetCornerLength(length);
  EXPECT_EQ(callout->GetCornerLength(), 5);
  // 101 is ignored and leaves 50, while 100 is still accepted.
  callout->SetArrowPosition(101);
  EXPECT_EQ(callout->GetArrowPosition(), 50);
  callout->SetArrowPosition(100);
  EXPECT_EQ(callout->GetArrowPosition(), 100);
  // Without this field the length reads as 1, until the whole number under the other name is there
  // to be read.
  fields.Remove("CornerLength_double");
  EXPECT_EQ(callout->GetCornerLength(), 1);
  fields.SetInteger("CornerLength", 7);
  EXPECT_EQ(callout->GetCornerLength(), 7) << "as older drawings keep it";
}

// ---- Details ----

TEST_F(CalloutsTest, DetailsAreFramedAndTheirLetterStandsOffTheFrame) {
  for (double scale : {0.1, 1.0, 5.0}) {
    SCOPED_TRACE(scale);
    VekIDftView_var(parent)->SetScale(scale);
    const VekMathPoint2D center(20, 10);
    VekIDrwDetailCallout_var callout = Enlarge(center, 10);
    VekIDrwText_var letter = callout->GetText1();
    VekIDrwEltWithLeader_var leaders = letter;
    ASSERT_TRUE(letter);
    const VekMathVector2D offset = GetBox(letter).GetLow() - center;
    // The point of the frame at 45 degrees, up and to the right of the centre, where the leader
    // has to end.
    const VekMathPoint2D corner = center + VekMathVector2D(1, 1).Normalized() * 10;
    auto getTip = [&] {
      VekListVal<VekMathPoint2D> points;
      leaders->GetLeader(1)->GetPoints(points);
      // A leader's first point is its start at the letter, and its last one is the tip at the
      // frame.
      EXPECT_FALSE(GetBox(letter).Contains(points[1])) << "the leader starts beside the letter";
      return points[points.Size()];
    };
    // Multiplied by the scale this is a length on paper: the letter stands more than 10 off the
    // frame at each scale.
    EXPECT_GT((GetBox(letter).GetLow() - corner).Norm() * scale, 10);
    ASSERT_EQ(leaders->GetLeaderCount(), 1);
    EXPECT_NEAR(getTip().DistanceTo(corner), 0, 1e-6);

    // Both follow the frame, and the scale.
    VekI2DCircle_var circle = callout->GetNearestProfileElement({});
    ASSERT_TRUE(circle);
    VekRawColldouble place = VekFields(circle).GetDoubles("Coordinates");
    // The first coordinate is the x of the centre, so the circle goes from (20, 10) to (50, 10).
    // Letter and tip must both move by 30.
    place[1] += 30;
    VekFields(circle).SetDoubles("Coordinates", place);
    VekISpecObject_var(callout)->Build();
    EXPECT_NEAR((GetBox(letter).GetLow() - VekMathPoint2D(50, 10) - offset).Norm(), 0, 1e-6);
    EXPECT_NEAR(getTip().DistanceTo(corner + VekMathVector2D(30, 0)), 0, 1e-6);
    // The distance from letter to tip on paper. It must be the same at four times the scale, both
    // before the callout is built and after.
    const double paper = (GetBox(letter).GetLow() - getTip()).Norm() * scale;
    VekIDftView_var(parent)->SetScale(scale * 4);
    EXPECT_NEAR((GetBox(letter).GetLow() - getTip()).Norm() * scale * 4, paper, 1e-6);
    VekISpecObject_var(callout)->Build();
    EXPECT_NEAR((GetBox(letter).GetLow() - getTip()).Norm() * scale * 4, paper, 1e-6);
  }
}

TEST_F(CalloutsTest, FrameOpensWhereTheLetterStandsInIt) {
  VekIDrwDetailCallout_var callout = Enlarge({0, 0}, 10);
  EXPECT_EQ(callout->GetVisibilityMode(), 1);
  const std::string whole = Print(parent);
  EXPECT_EQ(Count(whole, "class=\"callout filled\""), 0) << whole;
  callout->SetVisibilityMode(2);
  VekIDrwText_var letter = callout->GetText1();
  // In mode 2 the letter's low corner sits on the frame at 45 degrees: with a radius of 10 both
  // coordinates are the square root of 50, about 7.07.
  EXPECT_NEAR(GetBox(letter).GetLow().DistanceTo({std::sqrt(50), std::sqrt(50)}), 0, 1e-6);
  EXPECT_EQ(Count(Print(parent), "class=\"callout filled\""), 2) << "arrowheads";
  callout->SetVisibilityMode(3);
  // Mode 3 opens the frame like mode 2 but leaves out the two arrowheads.
  EXPECT_EQ(Count(Print(parent), "class=\"callout filled\""), 0);
  EXPECT_EQ(Count(Print(parent), "class=\"text\" d="), 0) << "the leader would be a speck";
  EXPECT_NE(Print(parent), whole);
}

// It had none as long as it stood at the frame, and drifted away from it without one.
TEST_F(CalloutsTest, LetterThatLeavesItsFrameIsTiedToIt) {
  // Begins with modes in which the letter stands at the frame. With -3 the mode carries the minus
  // sign that marks a callout being edited.
  for (int type : {2, 3, -3}) {
    SCOPED_TRACE(type);
    const VekIDrwDetailCallout_var callout = Enlarge({20, 10}, 10);
    // Deletes the letter and builds the callout, which makes a new one for the mode that is set at
    // that moment.
    const auto renewLetter = [&] {
      VekDibProtectedServices::DeleteSpecAndConnection(callout->GetText1());
      VekISpecObject_var(callout)->Build();
    };
    const auto getHead = [&] {
      return VekFields(VekIDrwEltWithLeader_var(callout->GetText1())->GetLeader(1)).GetInteger("HeadType");
    };
    EXPECT_EQ(getHead(), VekFilledArrow);
    renewLetter();
    EXPECT_EQ(getHead(), VekFilledArrow) << "as the style has it";

    const auto getTip = [&] {
      VekListVal<VekMathPoint2D> points;
      VekIDrwEltWithLeader_var(callout->GetText1())->GetLeader(1)->GetPoints(points);
      return points[points.Size()];
    };
    callout->SetVisibilityMode(type);
    callout->SetVisibilityMode(3);
    // The frame's centre is at x = 20, so a tip beyond that lies on the letter's side.
    EXPECT_GT(getTip().GetX(), 20) << "it ends where the letter stands, and not across the frame";
    renewLetter();
    VekIDrwEltWithLeader_var letter = callout->GetText1();
    // A letter made while mode 3 is set gets no leader, unlike the one made in mode 1 above.
    ASSERT_EQ(letter->GetLeaderCount(), 0);
    callout->SetVisibilityMode(type);
    // For type 2 the way back also leads through the hidden state. The leader must be made there,
    // too, once mode 1 is reached.
    if (type == 2) callout->SetVisibilityMode(0);
    callout->SetVisibilityMode(1);
    ASSERT_EQ(letter->GetLeaderCount(), 1);
    EXPECT_EQ(getHead(), VekFilledArrow);
    // The tip has to lie on the frame, which is 10 away from the centre.
    EXPECT_NEAR(getTip().DistanceTo({20, 10}), 10, 1e-6);
    VekListVal<VekMathPoint2D> points;
    letter->GetLeader(1)->GetPoints(points);
    EXPECT_FALSE(GetBox(callout->GetText1()).Contains(points[1]));

    VekDibProtectedServices::DeleteSpecAndConnection(letter->GetLeader(1));
    // The leader was deleted on its own, with the letter left in place. Changing modes and
    // building must not bring it back, whereas a letter that had none got one above.
    for (int mode : {1, 0, 1}) callout->SetVisibilityMode(mode);
    VekISpecObject_var(callout)->Build();
    EXPECT_EQ(letter->GetLeaderCount(), 0) << "the user didn't want it";
  }
}

// Their leader ended beside the frame, as far off as their letter had been.
TEST_F(CalloutsTest, HiddenAndEditedDetailsFollowTheScale) {
  const VekIDrwDetailCallout_var callout = Enlarge({20, 10}, 10);
  double scale = 1;
  for (int mode : {0, -1}) {
    SCOPED_TRACE(mode);
    callout->SetVisibilityMode(mode);
    // The scale doubles each time, to 2 while the detail is hidden and to 4 while it is edited.
    // Shown again, the leader must end on the frame, 10 from the centre.
    VekIDftView_var(parent)->SetScale(scale *= 2);
    VekISpecObject_var(callout)->Build();
    callout->SetVisibilityMode(1);
    VekListVal<VekMathPoint2D> points;
    VekIDrwEltWithLeader_var(callout->GetText1())->GetLeader(1)->GetPoints(points);
    EXPECT_NEAR(points[points.Size()].DistanceTo({20, 10}), 10, 1e-6);
  }
}

// A slot, seen from above and from below: its ends bulge outwards.
TEST_F(CalloutsTest, FramesOfArcsLookTheSameFromBehind) {
  for (bool isFromBehind : {false, true}) {
    SCOPED_TRACE(isFromBehind);
    // Seen from behind, the x axis of the view points the other way. The view and its projection
    // plane both get it.
    const VekMathVector right(isFromBehind ? -1 : 1, 0, 0);
    parent = drawing.AddView(100, 100, "Slot", {VekMathPoint(), right, VekMathVector(0, 1, 0)});
    parent->GetGenerSpec()->SetProjectionPlane({VekMathPoint(), right, VekMathVector(0, 1, 0)});
    const VekISketch_var sketch = Draw({{-10, -5}, {10, -5}});
    const VekI2DWFFactory_var curves = sketch;
    const double ends[][2] = {{10, 0}, {-10, 0}, {10, 5}, {-10, 5}};
    // The right end runs from -90 to 90 degrees about (10, 0) and the left one from 90 to 270
    // about (-10, 0), both with radius 5. Two level lines close the slot.
    curves->CreateCircle(ends[0], 5, -VekPIBY2, VekPIBY2);
    curves->CreateLine(ends[2], ends[3]);
    curves->CreateCircle(ends[1], 5, VekPIBY2, 3 * VekPIBY2);
    const VekIDetail_var detail = Add<VekIDetail>("Detail");
    detail->SetSketch(sketch);
    parent->CreateCallout(detail);
    const VekIDrwDetailCallout_var callout = parent->GetCallouts()[1];
    // The letter goes and its attribute is emptied, because the width is measured over all that
    // the callout shows.
    VekDibProtectedServices::DeleteSpecAndConnection(callout->GetText1());
    callout->SetText1(nullptr);
    const auto getWidth = [](VekBaseUnknown* shown) {
      float low[2], high[2];
      dynamic_cast<Vek2DRep&>(*VekI2DGeoVisu_var(shown)->GetRep()).GetBoundingElement().GetCorners(low, high);
      return high[0] - low[0];
    };
    // The ends bulge out to -15 and 15, which makes 30. If they bent inwards, the width would be
    // that of the level lines, 20.
    EXPECT_NEAR(getWidth(callout), 30, 0.1);
  }
}

TEST_F(CalloutsTest, ArrowsLeadToLettersOfOldDrawings) {
  VekIDrwDetailCallout_var callout = Enlarge({0, 0}, 10);
  VekISpecObject_var letter;
  // This type carries the OldLetter extension from above, which gives the feature its two lines of
  // text.
  VekOsmSUHandler("DrwPicture").Instanciate(letter, drawing.document->GetSpecContainer());
  callout->SetText1(letter);
  VekISpecObject_var(callout)->Build();
  const VekMathPoint2D corner(std::sqrt(50), std::sqrt(50)),
      bend = corner + VekMathVector2D(corner.GetX(), corner.GetY()) * 2;
  EXPECT_NEAR(GetPoint(callout->GetStartArrow()).DistanceTo(corner), 0, 1e-6);
  // The letter lies at 45 degrees from the centre, and the arrow points back at the centre, so its
  // angle is 45 + 180.
  EXPECT_EQ(callout->GetStartArrow()->GetAngle(), 225);
  EXPECT_NEAR(GetPoint(callout->GetEndArrow()).DistanceTo(bend + VekMathVector2D(20, 0)), 0, 1e-6);
  EXPECT_EQ(ListMarkPaths(Print(parent)).size(), 2u) << "beside the circle";
}

// ---- Auxiliary views ----

TEST_F(CalloutsTest, AuxiliaryViewsAreMarkedLikeSections) {
  VekIDrwProjectionCallout_var callout = LookAlong({{0, 0}, {30, 0}}, {0, -1, 0});
  ASSERT_TRUE(callout);
  EXPECT_NEAR(callout->GetEndArrow()->GetAngle(), -90, 1e-6);
  EXPECT_NEAR(GetPoint(callout->GetEndArrow()).DistanceTo({30, 0}), 0, 1e-6);
  EXPECT_EQ(Count(Print(parent), "class=\"text\""), 2);
}

// ---- Broken views ----

TEST_F(CalloutsTest, NothingStandsInTheGapOfABrokenView) {
  Break(30, 70);
  struct {
    const char* name;
    VekMathPoint2D from, to;
    int letters, lines;
  } cases[] = {{"across the break", {0, 0}, {100, 0}, 2, 4},
               {"out of the break", {50, 0}, {100, 0}, 1, 2},
               {"within the break", {40, 0}, {60, 0}, 0, 0},
               {"beside it", {75, 0}, {100, 0}, 2, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Mark(std::vector<VekMathPoint2D>{c.from, c.to});
    const std::string drawn = Print(parent);
    EXPECT_EQ(Count(drawn, "class=\"text\""), c.letters);
    int lines = 0;
    for (const std::string& path : ListMarkPaths(drawn)) {
      double start = 0, startY = 0, stop = 0, stopY = 0;
      if (std::sscanf(path.c_str(), "M%lf %lfL%lf %lf", &start, &startY, &stop, &stopY) != 4 ||
          startY != stopY)
        continue;
      ++lines;
      // What is left out was between 30 and 70, and the halves now stand at 30 and 40. Nothing may
      // lie between these, with 0.01 to spare for printed numbers.
      EXPECT_TRUE(std::max(start, stop) <= 30.01 || std::min(start, stop) >= 39.99) << path;
    }
    EXPECT_EQ(lines, c.lines) << drawn;
    VekDibProtectedServices::DeleteSpecAndConnection(parent->GetCallouts()[1]);
  }
}

// ---- What clients see ----

TEST_F(CalloutsTest, ClientsGetAnErrorForWhatAMarkLacks) {
  VekIDrwCalloutAccess_var section = Mark({{0, 0}, {100, 0}}), detail = Enlarge({0, 0}, 10);
  int type = -1, value = 0;
  double length = 3;
  VekIDftView_var marked;
  EXPECT_EQ(section->GetCalloutType(&type), S_OK);
  EXPECT_EQ(type, 0);
  EXPECT_EQ(detail->GetCalloutType(&type), S_OK);
  EXPECT_EQ(type, 2);
  EXPECT_EQ(section->GetCalledOutView(marked.Receive()), S_OK);
  EXPECT_EQ(marked, VekIDrwCallout_var(section)->GetFeature()->GetFather());
  EXPECT_EQ(detail->GetCornerLength(&length), E_FAIL);
  // The length was 3 before the call: on failure it is set to 0 and not left as it was.
  EXPECT_EQ(length, 0);

  const std::string before = Print(parent);
  EXPECT_EQ(section->SetProfileThickness(56), E_INVALIDARG);
  // 64 is refused where 63 is accepted below, and arrow 3 is refused because there are two. The
  // print after these calls shows that none of them left a change.
  EXPECT_EQ(section->SetProfileLinetype(64), E_INVALIDARG);
  EXPECT_EQ(section->SetCornerLength(0), E_INVALIDARG);
  EXPECT_EQ(section->SetArrowPosition(25), E_INVALIDARG);
  EXPECT_EQ(section->SetVisibilityMode(3), E_INVALIDARG);
  EXPECT_EQ(section->SetArrow(3, 10, 17, 3, 30), E_INVALIDARG);
  EXPECT_EQ(section->SetArrow(1, 10, 13, 3, 30), E_INVALIDARG);
  EXPECT_EQ(section->SetArrow(1, INFINITY, 17, 3, 30), E_INVALIDARG);
  EXPECT_EQ(section->SetArrow(1, 10, 17, INFINITY, 30), E_INVALIDARG);
  EXPECT_EQ(detail->SetArrowValue(1, 2), E_INVALIDARG);
  EXPECT_EQ(detail->SetCornerThickness(2), E_FAIL);
  EXPECT_EQ(detail->SetArrowPosition(50), E_NOINTERFACE) << "as when it is asked for";
  EXPECT_EQ(Print(parent), before) << "nothing changed";

  for (const VekIDrwCalloutAccess_var& mark : {section, detail}) {
    EXPECT_EQ(mark->GetVisibilityMode(&value), S_OK);
    EXPECT_EQ(mark->SetVisibilityMode(value), S_OK) << value;
    // 3 - value turns 1 into 2 and 2 into 1, modes that both kinds of mark accept, while a section
    // refuses 3.
    EXPECT_EQ(mark->SetVisibilityMode(3 - value), S_OK);
    EXPECT_EQ(mark->GetVisibilityMode(&type), S_OK);
    EXPECT_EQ(type, 3 - value);
    mark->SetVisibilityMode(value);
  }
  // Setting the old mode again must restore the whole look, so nothing may get lost on the way
  // there and back.
  EXPECT_EQ(Print(parent), before);

  EXPECT_EQ(section->SetProfileLinetype(63), S_OK);
  EXPECT_EQ(section->GetProfileLinetype(&value), S_OK);
  EXPECT_EQ(value, 63);
  EXPECT_EQ(section->GetNbArrows(&value), S_OK);
  EXPECT_EQ(value, 2);
  EXPECT_EQ(section->SetArrow(1, 15, 14, 4, 40), S_OK);
  VekMathPoint2D point;
  double angle = 0, headLength = 0, headAngle = 0;
  EXPECT_EQ(section->GetArrow(1, &point, &angle, &length, &headLength, &headAngle, &type), S_OK);
  // Reads back in another order than it was set: the type of the head, second when setting, comes
  // last here.
  EXPECT_EQ(std::tuple(length, headLength, headAngle, type), std::tuple(15.0, 4.0, 40.0, 14));
  VekIDftText_var letter;
  EXPECT_EQ(section->GetText(2, letter.Receive()), S_OK);
  EXPECT_EQ(section->GetText(3, letter.Receive()), E_INVALIDARG);
  bool isUseEntity = false, isUpToDate = false;
  EXPECT_EQ(VekIUseEntity_var(section)->CanDelete(isUseEntity), S_OK);
  EXPECT_TRUE(isUseEntity);
  EXPECT_EQ(VekIUseEntity_var(section)->IsUpToDate(isUpToDate), S_OK);
  EXPECT_TRUE(isUpToDate);
}

TEST_F(CalloutsTest, PropertiesGoToTheLinesAndLetters) {
  VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
  VekIVisProperties_var properties = callout;
  VekVisPropertiesValues values;
  values.SetWidth(5);
  values.SetColor(0, 0, 255);
  EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyWidth, VekGeomLines), S_OK);
  EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyColor, VekGeomLines), S_OK);
  EXPECT_EQ(callout->GetCornerThickness(), 5);
  // A width set for lines goes to the corners of the section and leaves the line between them as
  // it was.
  EXPECT_NE(callout->GetProfileThickness(), 5);
  // The letter keeps its colour as one number with blue in the lowest byte, so (0, 0, 255) reads
  // 255 and (255, 0, 0) reads 0xFF0000.
  EXPECT_EQ(VekFields(callout->GetText2()).GetInteger("Color"), 255);
  EXPECT_EQ(properties->GetPropertiesAtt(values, VekPropertyColor, VekGeomFaces), E_FAIL);
  values.SetColor(255, 0, 0);
  EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyAll, VekGeomLines), S_OK);
  EXPECT_EQ(VekFields(callout->GetText1()).GetInteger("Color"), 0xFF0000) << "a copied look is one, too";
}

TEST_F(CalloutsTest, TakeOldLettersAlongWhenTheyArePasted) {
  const VekISpecObject_var callout = Mark({{0, 0}, {100, 0}});
  VekISpecObject_var letter;
  VekOsmSUHandler("DrwPicture").Instanciate(letter, drawing.document->GetSpecContainer());
  callout->GetAttribute("Text2")->SetSpecObject(letter);
  EXPECT_EQ(VekIDrwElement_var(callout)->UpdateAfterPaste(drawing.sheet), S_OK);
  // The callout was pasted with the sheet as target, but passes on to its letter the view in which
  // it stands.
  EXPECT_TRUE(OldLetter::receiver == parent);
  OldLetter::receiver = nullptr;
}

// ---- What is left of them in an isolated view ----

namespace {

int CountLines(const VekListValVekBaseUnknown_var& elements) {
  return static_cast<int>(std::count_if(elements.begin(), elements.end(), [](const VekBaseUnknown_var& one) {
    // An element that is no line gives an empty handle here and is not counted.
    return bool(VekI2DLine_var(one));
  }));
}
double LengthOf(const VekI2DLine_var& line) {
  double start[2] = {}, end[2] = {};
  line->GetEndPoints(start, end);
  return std::hypot(end[0] - start[0], end[1] - start[1]);
}

}  // namespace

TEST_F(CalloutsTest, ArrowsBecomeLines) {
  PlainArrow arrow;
  arrow.tip = {10, 0};
  arrow.headAngle = 30;
  arrow.headLength = 6;
  arrow.scale = 2;
  const struct {
    int headType, lines, areas;
  } cases[] = {{VekSimpleArrow, 3, 0},
               {VekClosedArrow, 4, 0},
               {VekBlankedArrow, 4, 0},
               {VekFilledArrow, 4, 1},
               {0, 2, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.headType);
    arrow.headType = c.headType;
    VekListValVekBaseUnknown_var elements;
    for (const VekISpecObject_var& element : CreateArrowGeometry(parent, arrow)) elements.Append(element);
    EXPECT_EQ(CountLines(elements), c.lines);
    EXPECT_EQ(elements.Size(), c.lines + c.areas);
    // The first element is a line of the head. Its length of 6 on paper is 3 in the view at scale
    // 2.
    EXPECT_NEAR(LengthOf(elements[1]), 3, 1e-9);
  }
  VekFields(GenerationOf(parent)).SetInteger("GenVersion", 5020000);
  // For this older version the length is measured along the shaft, so the slanting line at 30
  // degrees is longer: 3 / cos 30, about 3.46.
  EXPECT_NEAR(LengthOf(CreateArrowGeometry(parent, arrow)[1]), 3 / std::cos(VekPI / 6), 1e-9);
  // With tail and tip at one place the arrow has no direction, and nothing is created.
  arrow.tail = arrow.tip;
  EXPECT_EQ(CreateArrowGeometry(parent, arrow).Size(), 0);
}

TEST_F(CalloutsTest, WhatReplacesThemLooksAsTheyDid) {
  const auto line = [&](unsigned shade, VekShowAttribut show, unsigned layer, int pick) {
    const double start[] = {0, 0}, end[] = {1, 1};
    const VekIVisProperties_var properties = VekI2DWFFactory_var(parent)->CreateLine(start, end);
    VekVisPropertiesValues values;
    values.SetColor(shade, shade, shade);
    values.SetShowAttr(show);
    values.SetLayer(layer);
    values.SetPickAttr(pick);
    // The colour is set for lines, whereas show, layer and pick below are set for the object as a
    // whole.
    properties->SetPropertiesAtt(values, VekPropertyColor, VekGeomLines);
    for (int type : {VekPropertyShow, VekPropertyLayer, VekPropertyPick})
      properties->SetPropertiesAtt(values, type, VekGeomObject);
    return properties;
  };
  struct Look {
    unsigned shade;
    VekShowAttribut show;
    unsigned layer;
    int pick;
    bool operator==(const Look&) const = default;
  };
  const struct {
    const char* name;
    Look callout, component, merged;
  } cases[] = {{"the component's colour", {9, VekShown, 2, 1}, {7, VekShown, 5, 1}, {7, VekShown, 2, 1}},
               {"white is none", {9, VekShown, 1000, 1}, {255, VekHidden, 5, 1}, {9, VekHidden, 5, 1}},
               {"a hidden callout", {9, VekHidden, 1, 0}, {7, VekShown, 5, 1}, {7, VekHidden, 5, 0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekVisPropertiesValues merged;
    EXPECT_EQ(
        MergeCalloutVisProperties(
            line(c.callout.shade, c.callout.show, c.callout.layer, c.callout.pick),
            line(c.component.shade, c.component.show, c.component.layer, c.component.pick), merged, false),
        S_OK);
    Look look{};
    unsigned green = 0, blue = 0;
    merged.GetColor(look.shade, green, blue);
    merged.GetShowAttr(look.show);
    merged.GetLayer(look.layer);
    merged.GetPickAttr(look.pick);
    EXPECT_TRUE(look == c.merged);
  }
  VekVisPropertiesValues merged;
  EXPECT_EQ(MergeCalloutVisProperties(line(0, VekShown, 0, 1), nullptr, merged, true), E_INVALIDARG);
}

TEST_F(CalloutsTest, SectionsLeaveLinesArrowsAndLetters) {
  // A filled arrow leaves four lines, as tested above, so the counts below are the lines of the
  // profile plus 4 for each arrow.
  constexpr int kSizesOnPaper = 0x10, kArrow = 4;
  const struct {
    const char* name;
    std::vector<VekMathPoint2D> profile;
    int mode, lines, letters;
  } cases[] = {{"straight", {{0, 0}, {100, 0}}, 1, 3 + 2 * kArrow, 2},
               {"corners only", {{0, 0}, {50, 0}, {50, 50}, {100, 50}}, 2, 6 + 2 * kArrow, 2},
               {"one arrow", {{0, 0}, {50, 0}, {50, 50}, {100, 50}}, 3, 1 + kArrow, 1},
               {"shorter than its corners", {{0, 0}, {2, 0}}, 1, 1 + 2 * kArrow, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekIDrwSectionCallout_var callout = Mark(c.profile);
    // The flag stays set beside the mode, as it is on a new section, where the value is 0x11.
    callout->SetVisibilityMode(c.mode | kSizesOnPaper);
    const VekISection_var section = callout->GetFeature();
    VekListValVekBaseUnknown_var created;
    EXPECT_EQ(IsolateSectionCallout(parent, callout, &created), S_OK);
    EXPECT_EQ(CountLines(created), c.lines);
    EXPECT_EQ(std::count_if(created.begin(), created.end(),
                            [](const VekBaseUnknown_var& one) { return bool(VekIDrwText_var(one)); }),
              c.letters);
    VekDibProtectedServices::DeleteSpecAndConnection(callout);
    // Isolating leaves the section as it was. Once the callout is deleted, the section must no
    // longer name a view that marks it.
    EXPECT_FALSE(section->GetCalloutView());
  }
  EXPECT_EQ(IsolateSectionCallout(nullptr, Mark({{0, 0}, {100, 0}}), nullptr), E_INVALIDARG);
}

TEST_F(CalloutsTest, OldLettersBecomeTexts) {
  const VekIDrwDetailCallout_var callout = Enlarge({40, 30}, 10);
  VekISpecObject_var letter;
  VekOsmSUHandler("DrwPicture").Instanciate(letter, drawing.document->GetSpecContainer());
  // Sets the attribute directly, so the callout is isolated without having been built with the old
  // letter.
  VekISpecObject_var(callout)->GetAttribute("Text1")->SetSpecObject(letter);
  VekListValVekBaseUnknown_var created;
  EXPECT_EQ(IsolateDetailCallout(parent, callout, &created), S_OK);
  // Four lines of the filled arrow and the level line that leads on to the letter.
  EXPECT_EQ(CountLines(created), 5) << "an arrow, and a level line";
  VekListValVekBaseUnknown_var texts;
  VekUnicodeString text;
  VekIDrwDressUpContainer_var(parent)->ListElements(VekIDrwText::ClassId(), texts);
  ASSERT_EQ(texts.Size(), 1);
  VekIDrwText_var(texts[1])->GetString(0, 0, text);
  // The lines of the old letter become one text, joined by a line break.
  EXPECT_EQ(text, "Line 1\nLine 2");
}

// What is not drawn leaves nothing, and what is being edited leaves all of it.
TEST_F(CalloutsTest, LeaveWhatIsSeenOfThem) {
  // Sets the mode, isolates the callout by its kind and counts what was created. The callout is
  // deleted before returning, so the next one starts in a view without marks.
  const auto isolate = [&](const VekIDrwCallout_var& callout, int mode) {
    callout->SetVisibilityMode(mode);
    VekListValVekBaseUnknown_var created;
    if (VekIDrwDetailCallout_var(callout))
      EXPECT_EQ(IsolateDetailCallout(parent, callout, &created), S_OK);
    else
      EXPECT_EQ(IsolateSectionCallout(parent, callout, &created), S_OK);
    VekDibProtectedServices::DeleteSpecAndConnection(callout);
    return created.Size();
  };
  const auto mark = [&](bool isDetail) -> VekIDrwCallout_var {
    if (isDetail) return Enlarge({40, 30}, 10);
    return Mark({{0, 0}, {100, 0}});
  };
  for (bool isDetail : {false, true}) {
    SCOPED_TRACE(isDetail);
    const int all = isolate(mark(isDetail), 1);
    EXPECT_GT(all, 1);
    // An edited mark, with the mode below zero, leaves as many elements as a shown one, while a
    // hidden one leaves none.
    EXPECT_EQ(isolate(mark(isDetail), -1), all);
    EXPECT_EQ(isolate(mark(isDetail), 0), 0);
  }
}

// Views of old versions measure heads in another way.
TEST_F(CalloutsTest, LeaveArrowheadsAsLongAsTheyWere) {
  // Isolates a new section and gives the length of its shortest line, which makes a change in the
  // size of the heads visible without knowing which element is which.
  const auto getShortest = [&] {
    const VekIDrwSectionCallout_var callout = Mark({{0, 0}, {100, 0}});
    VekListValVekBaseUnknown_var created;
    IsolateSectionCallout(parent, callout, &created);
    double shortest = VekMathInfinite;
    for (const VekI2DLine_var line : created)
      if (line) shortest = std::min(shortest, LengthOf(line));
    VekDibProtectedServices::DeleteSpecAndConnection(callout);
    return shortest;
  };
  const double length = getShortest();
  VekFields(GenerationOf(parent)).SetInteger("GenVersion", 5020000);
  // CreateArrowGeometry draws longer lines for the same head length in this version. Isolating has
  // to make up for that, or the heads would grow.
  EXPECT_NEAR(getShortest(), length, 1e-9);
}

TEST_F(CalloutsTest, DetailsLeaveTheirFrame) {
  VekFindViewMakeUp(parent)->SetScale(2);
  for (const int mode : {1, 2, 3}) {
    SCOPED_TRACE(mode);
    const VekIDrwDetailCallout_var callout = Enlarge({40, 30}, 10);
    callout->SetVisibilityMode(mode);
    VekUnicodeString letter, left;
    VekIDrwText_var(callout->GetText1())->GetString(0, 0, letter);
    VekVisPropertiesValues look;
    look.SetColor(0, 0, 255);
    VekIVisProperties_var(callout)->SetPropertiesAtt(look, VekPropertyColor, VekGeomLines);
    VekListValVekBaseUnknown_var created;
    EXPECT_EQ(IsolateDetailCallout(parent, callout, &created), S_OK);
    // The last element is the letter, so this loop stops before it and compares the colour of the
    // frame and the leader.
    for (int i = 1; i < created.Size(); ++i) {
      std::array<unsigned, 3> color{};
      VekIVisProperties_var(created[i])->GetPropertiesAtt(look, VekPropertyColor, VekGeomLines);
      look.GetColor(color[0], color[1], color[2]);
      EXPECT_EQ(color, (std::array{0u, 0u, 255u})) << "element " << i;
    }
    const VekI2DCircle_var circle = created[1];
    ASSERT_TRUE(circle);
    double start[2], end[2];
    circle->GetEndPoints(start, end);
    // In mode 1 the circle is whole and its ends meet. In modes 2 and 3 it is an arc whose ends
    // stand apart to leave room for the letter.
    EXPECT_EQ(std::hypot(end[0] - start[0], end[1] - start[1]) > 1, mode != 1) << "open for the letter";
    ASSERT_TRUE(VekIDrwText_var(created[created.Size()]));
    VekIDrwText_var(created[created.Size()])->GetString(0, 0, left);
    EXPECT_EQ(left, letter);
  }
}
