// What is on the screen and on paper is what the drawing holds, however it came about.
#include <gtest/gtest.h>

#include "platform/annotation/texts.h"
#include "platform/drafting/view_services.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/visualisation/objects.h"
#include "tests/support/changed_view.h"

namespace {

// How far to the right it reaches, in whole millimetres.
template <class Visualisation = VekI2DGeoVisu>
int ReachOf(VekBaseUnknown* object) {
  // An object without this interface, or with a shape that is not 2D, leaves the corners at zero
  // and so reaches 0. Rounding to whole numbers lets the tests compare exactly in spite of float
  // corners.
  VekHandle<Visualisation> shape = object;
  auto* rep = shape ? dynamic_cast<Vek2DRep*>(shape->GetRep()) : nullptr;
  float low[2] = {}, high[2] = {};
  if (rep) rep->GetBoundingElement().GetCorners(low, high);
  return static_cast<int>(std::lround(high[0]));
}

TEST(Display, FollowsChangesAndTheirUndo) {
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "By hand");
  const double origin[3] = {0, 0, 0}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, far[2] = {20, 0};
  VekI2DWFFactory_var make = view;
  VekISketch_var source = VekISketchFactory_var(f.sheet)->CreateSketch(origin, x, y);
  VekI2DWFFactory_var(source)->CreateLine(origin, far);
  VekI2DDitto_var ditto;
  VekDfsDittoServices::CreateDitto(VekISketch_var(view), source, ditto.Receive());
  // The line, the circle, the ellipse and the instance all reach to 20, so whichever is moved by
  // 100 has to stick out beyond the others and set the reach of the view.
  const std::pair<const char*, VekBaseUnknown_var> elements[] = {
      {"line", make->CreateLine(origin, far)},
      {"circle", make->CreateCircle(origin, 20)},
      {"ellipse", make->CreateEllipse(origin, x, 20, 5, 0, 2 * VekPI)},
      {"text", VekIAnnBaseFactory_var(view)->CreateText(0, 0, "Deburr")},
      {"instance", ditto}};
  // Each pass undoes its move, so this one value holds for the view after every pass.
  const int before = ReachOf(view);
  for (const auto& [name, element] : elements) {
    SCOPED_TRACE(name);
    // Reading the reach before the move matters: a shape kept from this call would give the old
    // number afterwards. The same goes for the reading between move and undo.
    const int own = ReachOf(element);
    VekUndoManager::Begin("Move");
    ASSERT_EQ(VekIMove2D_var(element)->Move(VekMathTransformation2D(VekMathVector2D(100, 0))), S_OK);
    VekUndoManager::Commit();
    EXPECT_EQ(ReachOf(element), own + 100);
    EXPECT_EQ(ReachOf(view), own + 100);
    VekUndoManager::Undo();
    EXPECT_EQ(ReachOf(element), own);
    EXPECT_EQ(ReachOf(view), before);
  }
}

TEST(Display, FollowsWhatComesAndGoes) {
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "By hand");
  const double origin[2] = {0, 0}, near[2] = {20, 0}, far[2] = {300, 0};
  VekI2DWFFactory_var(view)->CreateLine(origin, near);
  EXPECT_EQ(ReachOf(view), 20);
  VekISpecObject_var line = VekI2DWFFactory_var(view)->CreateLine(origin, far);
  EXPECT_EQ(ReachOf(view), 300);
  VekUndoManager::Begin("Delete");
  // The long line goes and comes back before the view is asked again, so it must show the restored
  // line without having been read in between.
  VekDibProtectedServices::DeleteSpecAndConnection(line);
  VekUndoManager::Commit();
  VekUndoManager::Undo();
  EXPECT_EQ(ReachOf(view), 300);
  // The handle still serves after the undo, and this time the deletion stays: only the line to 20
  // is left.
  VekDibProtectedServices::DeleteSpecAndConnection(line);
  EXPECT_EQ(ReachOf(view), 20);
}

// They tell what an update will change: paper has no use for that.
TEST(Display, ShowsOperatorsOnTheScreenOnly) {
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "By hand");
  const double origin[2] = {0, 0}, near[2] = {20, 0}, far[2] = {300, 0};
  VekI2DWFFactory_var(view)->CreateLine(origin, near);
  VekISpecObject_var preview = VekI2DWFFactory_var(view)->CreateLine(origin, far);
  // Adding the line as a specification is what turns it from a plain element into an operator;
  // until then paper would show it as well.
  VekIDftGenSpecsOwner_var(view)->AddSpec(preview);
  EXPECT_EQ(ReachOf(view), 300);
  EXPECT_EQ(ReachOf<VekIDibPrintGeoVisu>(view), 20);
  // Asking for the paper must not change what the screen gets, hence the second look.
  EXPECT_EQ(ReachOf(view), 300);
}

TEST(Display, FollowsTheUpdatesOfAView) {
  DrawingFixture f;
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekProductServices::AddRepresentation(product, bracket.document);
  VekIView_var view = f.AddView(0, 0, "Bracket");
  ReachOf(view);  // shown before there is anything to see
  ChangedView shown(view, product);
  EXPECT_EQ(ReachOf(view), 100);
  ExampleSketch more(bracket, 0);
  // The new pad overlaps the plate, which ends at 100, and carries the reach on to 150.
  bracket.factory->CreatePad(more.AddRectangle(90, 0, 150, 20), 5);
  bracket.Update();
  // The part has to be rebuilt first, as the view is generated from its result.
  shown.Update();
  EXPECT_EQ(ReachOf(view), 150);

  VekUndoManager::Begin("Delete");
  VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(view));
  VekUndoManager::Commit();
  VekUndoManager::Undo();
  // The restored view must show its generated geometry again without another update.
  EXPECT_EQ(ReachOf(view), 150);
}

TEST(Display, FollowsWhatElementsShowOfOthers) {
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "Notes");
  VekIDrwText_var text = VekDrwTextFactory::CreateIsolatedText(view);
  VekDbiViewToolbox::SetViewName(view, "", "A", "", "");
  // The text shows the value of the parameter from here on, so a new name has to widen it although
  // nobody touches the text itself.
  text->SetParameterLink(1, view->GetViewName()->GetParameter("Ident"), "");
  const int narrow = ReachOf(view);
  VekDbiViewToolbox::SetViewName(view, "", "A much longer name", "", "");
  EXPECT_GT(ReachOf(view), narrow + 20);

  // An instance shows a sketch that lies elsewhere.
  const double origin[3] = {0, 0, 0}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, near[2] = {20, 0},
               far[2] = {300, 0};
  VekISketch_var source = VekISketchFactory_var(f.sheet)->CreateSketch(origin, x, y);
  VekI2DLine_var line = VekI2DWFFactory_var(source)->CreateLine(origin, near);
  VekI2DDitto_var ditto;
  VekDfsDittoServices::CreateDitto(VekISketch_var(view), source, ditto.Receive());
  // The text may reach farther than the instance, so only an upper bound can be told here.
  EXPECT_LT(ReachOf(view), 300);
  // Only the source on the sheet is changed; neither the instance nor the view is told by the
  // test.
  line->SetEndPoints(origin, far);
  EXPECT_EQ(ReachOf(view), 300);
}

// Texts keep their size on paper.
TEST(Display, FollowsTheScaleOfTheView) {
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "Notes");
  VekIDrwText_var text = VekIAnnBaseFactory_var(view)->CreateText(0, 0, "A note that is long enough");
  const int wide = ReachOf(text);
  VekIDftView_var(view)->SetScale(0.5);
  // At half scale a text needs twice the room in the view to stay as large on paper: 40 would
  // become 80, and 80 times 0.5 is 40 again. Both reaches are rounded, which can make a difference
  // of 1.
  EXPECT_NEAR(ReachOf(text), 2 * wide, 1);
}

}  // namespace
