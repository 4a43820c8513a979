// Details: what they are called, and profiles that follow a point of the model.
#include <gtest/gtest.h>

#include "operators/detail_toolbox.h"
#include "platform/drafting/operators.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

namespace {

// Ties the circular profile of a detail view to a point on an edge of a bracket, changes the
// bracket's thickness and checks where the circle goes. Add() makes the profile and Tie() links it
// to the edge; SetThickness() changes the model alone, so the tests update the detail or its view
// before they look again. Members are built in the order of their declaration, and Add(0) uses the
// drawing and both views, so detail has to come after them.
struct TiedDetail {
  DrawingFixture drawing;
  Bracket bracket;
  PartInProduct product{bracket};
  VekIView_var mother = drawing.AddView(100, 100, "Mother", ChangedView::Plane());
  ChangedView shown{mother, product.root};
  VekIView_var view = drawing.AddView(200, 100, "Detail", ChangedView::Plane());
  VekISpecObject_var detail = Add(0);

  VekISpecObject_var Add(int quick) const {
    // The second axis leans: when the model rises by 10 along Z, that is 0.6 * 10 = 6 along v and
    // nothing along u. The centres that the tests expect rest on this.
    double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 0.8, 0.6};
    VekISketch_var sketch =
        VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
    const double center[] = {10, 20};
    VekI2DWFFactory_var(sketch)->CreateCircle(center, 8);
    EXPECT_EQ(VekIGenerSpec_var(view)->CreateClipping(sketch, mother, quick), S_OK);
    return VekIGenerSpec_var(view)->GetDetail();
  }
  // To the middle of the plate's upper front edge.
  HRESULT Tie(int index = 1) const {
    // Picked while the view shows the edge at Z = 10. The 50 and 6 handed on below match its place
    // on the sketch's axes: u = 50, v = 0.8 * 0 + 0.6 * 10 = 6.
    const VekIDrawItem_var edge = shown.At({50, 0, 10});
    return VekDetailOperatorToolBox::CreateAssociativityAttributes(detail, index, 0.5, 0, 0, 50, 6, edge,
                                                                   mother);
  }
  // Static, so that a detail read from a saved file can be asked without a fixture. The centre is
  // in the sketch's own axes, not in space.
  static VekMathPoint2D Center(const VekISpecObject_var& detail) {
    VekListValVekI2DWFGeometry_var circles;
    VekIDetail_var(detail)->GetSketch()->GetComponents("VekI2DCircle", circles);
    double center[2], radius = 0;
    VekI2DCircle_var(circles[1])->GetCenterAndRadius(center, &radius);
    return {center[0], center[1]};
  }
  void SetThickness(double thickness) {
    bracket.plate->GetAttribute("Length")->SetDouble(thickness);
    bracket.Update();
  }
};

struct DetailTest : testing::Test, protected TiedDetail {};

TEST_F(DetailTest, ProfilesFollowThePointThatTheyAreTiedTo) {
  EXPECT_EQ(Tie(), S_OK);
  detail->Update();
  const VekMathPoint2D before = Center(detail);
  EXPECT_NEAR(before.GetY(), 20, 1e-6) << "nothing has moved yet";
  SetThickness(20);
  // Taken after the model has changed but before the detail is updated, so that a higher stamp can
  // be put down to the update.
  const int stamp = detail->GetUpdateStamp();
  detail->Update();
  EXPECT_NEAR(Center(detail).GetX(), before.GetX(), 1e-6);
  EXPECT_NEAR(Center(detail).GetY(), before.GetY() + 0.6 * 10, 1e-6);
  EXPECT_GT(detail->GetUpdateStamp(), stamp);
  const int moved = detail->GetUpdateStamp();
  detail->Update();
  EXPECT_EQ(detail->GetUpdateStamp(), moved) << "looking alone changes nothing";
}

// The mother view has not been looked at since, and still shows the model as it was.
TEST_F(DetailTest, QuickOnesFollowTheModelToo) {
  VekDibProtectedServices::DeleteSpecAndConnection(detail);
  detail = Add(1);
  EXPECT_EQ(Tie(), S_OK);
  const ChangedView small(view, product.root);
  EXPECT_TRUE(small.At({10, 10 + 3.3, 10}));
  EXPECT_EQ(shown.Status(), VekDftUpToDate);
  SetThickness(20);
  small.Update();
  // On the sketch's axes this spot has v = 0.8 * 13.3 + 0.6 * 20 = 22.64 and the moved centre 26.
  // That is 3.36 apart, within the radius of 8, just as 16.64 and 20 were before.
  EXPECT_TRUE(small.At({10, 10 + 3.3, 20}));
  EXPECT_FALSE(small.At({10, 10 + 3.3, 10}));
}

// The user picks on a view that still shows the part as it was.
TEST_F(DetailTest, ProfilesAreTiedToViewsThatAreOutOfDate) {
  SetThickness(20);
  EXPECT_EQ(Tie(), S_OK);
  detail->Update();
  // The shift counts from the height that the view showed when the tie was made, 10. So it is 10
  // here and 5 after the next change, and does not add up.
  EXPECT_NEAR(Center(detail).GetY(), 20 + 0.6 * 10, 1e-6);
  SetThickness(15);
  detail->Update();
  EXPECT_NEAR(Center(detail).GetY(), 20 + 0.6 * 5, 1e-6);
}

TEST_F(DetailTest, OlderProfilesFollowTheMiddleOfTheirEdge) {
  // Tie() chooses the middle of the edge, 0.5, so the profile should land in the same place
  // without these attributes: 20 + 3 = 23.
  EXPECT_EQ(Tie(), S_OK);
  for (const char* name :
       {"Index", "AssociativeCurveParam", "AssociativeFaceParamU", "AssociativeFaceParamV"})
    detail->RemoveAttribute(name);
  SetThickness(15);
  detail->Update();
  EXPECT_NEAR(Center(detail).GetY(), 20 + 0.6 * 5, 1e-6);
}

TEST_F(DetailTest, ASpotThatTheItemLacksGivesNoTie) {
  // Success does not mean that there is a tie: an index that the edge lacks gives S_OK and sets
  // nothing, while a missing edge is an error.
  EXPECT_EQ(Tie(99), S_OK);
  EXPECT_FALSE(VekFields(detail).IsSet("Associative3DSpec"));
  EXPECT_EQ(
      VekDetailOperatorToolBox::CreateAssociativityAttributes(detail, 1, 0, 0, 0, 0, 0, nullptr, mother),
      E_UNEXPECTED);
}

TEST_F(DetailTest, QuickOnesDifferByTheirTypeOnly) {
  VekIDetail_var slow = detail;
  EXPECT_EQ(slow->IsQuickDetail(), 0);
  VekDibProtectedServices::DeleteSpecAndConnection(detail);
  VekIDetail_var quick = Add(1);
  EXPECT_EQ(quick->IsQuickDetail(), 1);
  EXPECT_EQ(quick->GetCalloutView(), mother);
  EXPECT_EQ(quick->IsClipping(), S_FALSE);
  quick->SetClipping();
  EXPECT_EQ(quick->IsClipping(), S_OK);
  const std::string name = VekISpecObject_var(quick)->GetDisplayName().ToStdString();
  EXPECT_EQ(name.substr(0, name.find('.')), "Quick clipping");
}

TEST(Detail, KeepsItsTieWhileThePartIsOutOfReach) {
  const SavedFiles path("tied detail");
  {
    TiedDetail tied;
    EXPECT_EQ(tied.Tie(), S_OK);
    tied.bracket.document->Save(path("bracket"));
    tied.product.document->Save(path("product"));
    tied.drawing.document->Save(path("drawing"));
  }
  // The part can no longer be found under its saved name when the drawing is opened, so the update
  // has to leave both the tie and the circle as they were.
  path.Rename("bracket", "away");
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  VekISpecObject_var detail;
  for (const VekIView_var view : VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])->GetViews())
    if (VekIGenerSpec_var parameters = view; parameters && parameters->GetDetail())
      detail = parameters->GetDetail();
  ASSERT_TRUE(detail);
  detail->Update();
  EXPECT_TRUE(VekFields(detail).GetFeature("Associative3DSpec"));
  EXPECT_NEAR(TiedDetail::Center(detail).GetY(), 20, 1e-6);
}

// A reusable 2D detail, not to be confused with the view.
TEST(DraftingDetail, KnowsWhoOwnsIt) {
  const DrawingFixture drawing;
  VekISpecObject_var detail;
  VekOsmSUHandler("DrwDetail").Instanciate(detail, drawing.document->GetSpecContainer());
  VekIOwner_var owner = detail;
  VekUnicodeString name;
  EXPECT_EQ(owner->GetOwnerName(&name), S_OK);
  EXPECT_EQ(name, "");
  EXPECT_EQ(owner->SetOwnerName(u"Wiring ß"), S_OK);
  // This form hands out an array that the caller has to free with delete[].
  char16_t* text = nullptr;
  EXPECT_EQ(owner->GetOwnerName(&text), S_OK);
  const std::unique_ptr<char16_t[]> owned(text);
  EXPECT_EQ(std::u16string(text), u"Wiring ß");
  EXPECT_EQ(VekFields(detail).GetString("ApplicationString"), "Wiring ß");
}

}  // namespace
