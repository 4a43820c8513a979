// Changes of raster lines where sections, breakouts and 3D boxes cut the model.
#include <gtest/gtest.h>

#include "platform/annotation/dimensions.h"
#include "platform/drafting/elements.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/visualisation/representations.h"
#include "raster_items/raster_item.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"

namespace {

struct BracketFromAbove {
  Bracket bracket;
  const PartInProduct product{bracket};
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(
      150, 150, "View", VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
};

VekIDrawItem_var FindLevelLine(const ChangedView& shown, double x, double height) {
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    double low[2], high[2];
    IDMCurve2D_var(item)->GetBoundingBox(low, high);
    const bool isLevel = std::abs(low[1] - height) < 0.01 && std::abs(high[1] - height) < 0.01;
    if (isLevel && low[0] < x && x < high[0]) return item;
  }
  return nullptr;
}

}  // namespace

// A section cuts the top of the plate in three, beside the pocket and the boss.
TEST(RasterChanges, OfOnePieceLeaveTheOthersAlone) {
  BracketFromAbove scene;
  auto& [bracket, product, drawing, view] = scene;
  const VekIGenerSpec_var parameters = view;
  parameters->SetGenerationMode(VekDrwApproximateMode);
  const VekISketch_var profile = NewProfile(drawing.document);
  const double start[] = {-5, 30}, end[] = {105, 30};
  VekI2DWFFactory_var(profile)->CreateLine(start, end);
  parameters->CreateSection(profile, 0, 0, {0, 1, 0}, drawing.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
  const ChangedView shown(view, product.root);
  auto findPiece = [&](double x, double height) { return FindLevelLine(shown, x, height); };
  constexpr double kLeft = 10, kMiddle = 54, kRight = 95;
  ASSERT_TRUE(findPiece(kLeft, 10) && findPiece(kMiddle, 10) && findPiece(kRight, 10));
  ChangedView::Color(findPiece(kLeft, 10), 255, 0, 0);
  EXPECT_EQ(VekIDftDelegatedDelete_var(findPiece(kMiddle, 10))->Delete(), S_OK);
  for (double thickness : {12, 15}) {
    VekFields(bracket.plate).SetDouble("Length", thickness);
    bracket.Update();
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 1);
    EXPECT_TRUE(shown.Red().Locate(findPiece(kLeft, thickness)));
    EXPECT_FALSE(findPiece(kMiddle, thickness));
    EXPECT_TRUE(findPiece(kRight, thickness));
  }
}

// A section goes through a hole, whose rim lies behind in line with the border of the cut. An exact line
// stands for both, and older drawings know it by the rim alone. Another piece lies beyond a slot.
TEST(RasterChanges, OfTheBorderOfACutOutlastAnotherMode) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddRectangle(0, 0, 60, 30), 10);
  plate.Update();
  plate.factory->CreateHole(plate.body, {20, 15, 10}, VekMathDirection(0, 0, -1), 8, 0);
  plate.factory->CreatePocket(ExampleSketch(plate, 10).AddRectangle(40, 10, 50, 35), 4);
  plate.Update();
  const std::pair<int, bool> cases[] = {
      {VekDrwExactMode, false}, {VekDrwExactMode, true}, {VekDrwApproximateMode, false}};
  for (const auto& [mode, isOlder] : cases) {
    SCOPED_TRACE(testing::Message() << "mode " << mode << (isOlder ? ", older" : ""));
    const PartInProduct product{plate};
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(
        150, 150, "View", VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    const VekIGenerSpec_var parameters = view;
    parameters->SetGenerationMode(mode);
    const VekISketch_var profile = NewProfile(drawing.document);
    const double start[] = {-5, 15}, end[] = {65, 15};
    VekI2DWFFactory_var(profile)->CreateLine(start, end);
    parameters->CreateSection(profile, 0, 0, {0, 1, 0}, drawing.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
    const ChangedView shown(view, product.root);
    for (double x : {8, 32}) ChangedView::Color(FindLevelLine(shown, x, 10), 255, 0, 0);
    if (isOlder) VekDibProtectedServices::DeleteSpecAndConnection(shown.Elements()[2]);
    parameters->SetGenerationMode(VekDrwExactMode + VekDrwApproximateMode - mode);
    shown.Update();
    for (double x : {8, 32}) EXPECT_TRUE(shown.Red().Locate(FindLevelLine(shown, x, 10))) << x;
    EXPECT_FALSE(shown.Red().Locate(FindLevelLine(shown, 55, 10)));
  }
}

namespace {

// A section beside the axis of the boss, which is seen behind the cut: on each side an outline, and next to
// it the edge of the cut. A 3D box may cut there instead.
struct SectionBesideBoss : DrawingFixture {
  static constexpr double kCut = 25, kAxis = 30, kCenter = 72;

  explicit SectionBesideBoss(int mode, bool isBox = false) {
    const VekIDftGenView_var generation = shown.Feature();
    if (isBox) {
      view->GetGenerSpec()->SetGenerationMode(mode);
      generation->SetBox3DPoints({-5, kCut, -5}, {105, kCut, -5}, {-5, 80, -5}, {-5, kCut, 60});
      generation->SetBox3DClipping(0, 0);
      shown.Show(product.root);
      return;
    }
    const VekISketch_var profile = NewProfile(document);
    const double start[] = {-5, kCut}, end[] = {105, kCut};
    VekI2DWFFactory_var(profile)->CreateLine(start, end);
    const VekIGenerSpec_var parameters = view;
    parameters->SetGenerationMode(mode);
    parameters->CreateSection(profile, 0, 0, {0, 1, 0}, AddView(0, 0, "Mother"), 0, nullptr, nullptr);
    shown.Show(product.root);
  }
  void MakeBoss(double newRadius, double height) {
    radius = newRadius;
    VekListValVekI2DWFGeometry_var curves;
    VekISketch_var(VekFields(bracket.boss).GetFeature("Profile"))->GetComponents("VekI2DCircle", curves);
    VekFields(curves[1]).SetDoubles("Coordinates", {kCenter, kAxis, radius, 0, 2 * VekPI});
    VekFields(bracket.boss).SetDouble("Length", height);
    bracket.Update();
    shown.Update();
  }
  VekIDrawItem_var FindUpright(double x) const {
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      double low[2], high[2];
      IDMCurve2D_var(item)->GetBoundingBox(low, high);
      constexpr double kFacets = 0.05, kShortest = 5;
      if (std::abs(low[0] - x) + std::abs(high[0] - x) < kFacets && high[1] - low[1] > kShortest) return item;
    }
    return nullptr;
  }
  VekIDrawItem_var FindOutline(int side) const { return FindUpright(kCenter + side * radius); }
  VekIDrawItem_var FindCutEdge(int side) const {
    return FindUpright(kCenter + side * std::sqrt(radius * radius - (kAxis - kCut) * (kAxis - kCut)));
  }

  double radius = 12;
  Bracket bracket;
  const PartInProduct product{bracket};
  const VekIView_var view =
      AddView(150, 150, "View", VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  const ChangedView shown{view};
};

}  // namespace

// The boss grows by more than lies between them. Large models are switched over later, and back.
TEST(RasterChanges, OfOutlinesAndOfCutsBesideThemKeepApart) {
  const struct {
    const char* name;
    double radius, height;
  } changes[] = {{"higher", 12, 30}, {"wider", 16, 15}, {"narrower", 9, 15}};
  using Find = VekIDrawItem_var (SectionBesideBoss::*)(int) const;
  constexpr Find kOutline = &SectionBesideBoss::FindOutline, kCutEdge = &SectionBesideBoss::FindCutEdge;
  constexpr int kLeft = -1, kRight = 1;
  const std::pair<int, bool> views[] = {{VekDrwApproximateMode, false},
                                        {VekDrwExactMode, false},
                                        {VekDrwApproximateMode, true},
                                        {VekDrwExactMode, true}};
  for (const auto& [mode, isBox] : views)
    for (const auto& change : changes)
      for (const auto& [changed, other] : {std::pair(kOutline, kCutEdge), std::pair(kCutEdge, kOutline)}) {
        SCOPED_TRACE(testing::Message() << "mode " << mode << (isBox ? ", box, " : ", section, ")
                                        << change.name << ", outline " << (changed == kOutline));
        SectionBesideBoss drawn(mode, isBox);
        ASSERT_TRUE((drawn.*changed)(kLeft) && (drawn.*changed)(kRight) && (drawn.*other)(kLeft));
        ChangedView::Color((drawn.*changed)(kLeft), 255, 0, 0);
        if (const VekIDftDelegatedDelete_var ofPrimitive = (drawn.*changed)(kRight))
          ofPrimitive->Delete();
        else
          drawn.shown.Delete((drawn.*changed)(kRight));
        drawn.MakeBoss(change.radius, change.height);
        EXPECT_FALSE((drawn.*changed)(kRight));
        EXPECT_TRUE((drawn.*other)(kLeft));
        EXPECT_TRUE((drawn.*other)(kRight));
        for (const int next : std::initializer_list<int>{mode, VekDrwExactMode, VekDrwApproximateMode}) {
          drawn.view->GetGenerSpec()->SetGenerationMode(next);
          drawn.shown.Update();
          EXPECT_EQ(drawn.shown.Red().Size(), 1);
          EXPECT_TRUE(drawn.shown.Red().Locate((drawn.*changed)(kLeft)));
          EXPECT_FALSE((drawn.*changed)(kRight)) << "the face closes there";
        }
      }
}

// They know the side of the outline and the lines next to it, not what kind of line it is. Whoever changes
// the outline once more has it told apart like those of today.
TEST(RasterChanges, OfOlderDrawingsStayOnTheirOutline) {
  constexpr int kLeft = -1;
  for (const int mode : {VekDrwApproximateMode, VekDrwExactMode}) {
    SCOPED_TRACE(mode);
    SectionBesideBoss drawn(mode);
    ChangedView::Color(drawn.FindOutline(kLeft), 255, 0, 0);
    const VekFields older(drawn.shown.Elements()[1]);
    older.SetInteger("OutlineSide", 360);
    older.SetDoubles("PieceOfLine", {-0.3298, -0.1788, -0.3298, 0, -0.3298, 0.1788,  //
                                     -0.2998, -0.1788, -0.2998, 0, -0.2998, 0.1788});
    drawn.shown.Update();
    EXPECT_EQ(drawn.shown.Red().Size(), 1);
    EXPECT_TRUE(drawn.shown.Red().Locate(drawn.FindOutline(kLeft)));
    ChangedView::Color(drawn.FindOutline(kLeft), 0, 0, 255);
    ChangedView::Color(drawn.FindOutline(kLeft), 255, 0, 0);
    EXPECT_EQ(drawn.shown.Elements().Size(), 1) << "one element for each line";
    drawn.MakeBoss(8, 15);
    EXPECT_EQ(drawn.shown.Red().Size(), 1);
    EXPECT_TRUE(drawn.shown.Red().Locate(drawn.FindOutline(kLeft)));
  }
}

namespace {

// Two brackets, one above the other, in a section that steps aside in the middle of both.
struct SteppedSection : DrawingFixture {
  explicit SteppedSection(int mode = VekDrwApproximateMode) : mode(mode) {}
  VekISpecObject_var AddProfile() const {
    const VekISketch_var profile = NewProfile(document);
    const double corners[][2] = {{-50, 30}, {60, 30}, {60, 10}, {150, 10}};
    for (int i = 0; i < 3; ++i) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[i + 1]);
    const VekIGenerSpec_var parameters = view;
    parameters->SetGenerationMode(mode);
    parameters->CreateSection(profile, 0, 0, {0, 1, 0}, AddView(0, 0, "Mother"), 0, nullptr, nullptr);
    return profile;
  }
  void Thicken(double thickness) {
    VekFields(bracket.plate).SetDouble("Length", thickness);
    bracket.Update();
    shown.Update();
  }
  // The upright line of the step that has some of it at this height.
  static VekIDrawItem_var FindStep(const ChangedView& shown, double height) {
    VekIDrawItem_var step;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      double low[2], high[2];
      IDMCurve2D_var(item)->GetBoundingBox(low, high);
      if (std::abs(low[0] - 60) + std::abs(high[0] - 60) < 1e-3 && low[1] < height && height < high[1])
        step = item;
    }
    return step;
  }
  VekIDrawItem_var FindStep(double height) const { return FindStep(shown, height); }

  const int mode;
  Bracket bracket;
  const PartTwice products{bracket, {0, 0, 40}};
  const VekIView_var view =
      AddView(150, 150, "View", VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  const VekISpecObject_var profile = AddProfile();
  const ChangedView shown{view, products.root};
};

}  // namespace

// No edge of the model stands behind them.
static void ExpectChangedStepsToFollow(int mode) {
  SteppedSection drawn(mode);
  constexpr double kLow = 2, kHigh = 42;
  ASSERT_TRUE(drawn.FindStep(kLow) && drawn.FindStep(kHigh));
  ChangedView::Color(drawn.FindStep(kLow), 255, 0, 0);
  if (const VekIDftDelegatedDelete_var ofPrimitive = drawn.FindStep(kHigh))
    EXPECT_EQ(ofPrimitive->Delete(), S_OK);
  else
    drawn.shown.Delete(drawn.FindStep(kHigh));
  VekIDrwDimDimension_var dimension;
  VekDimensionDefinition definition(VekDimLength);
  definition.SetDimElement(0, drawn.FindStep(kLow), {0, 0});
  VekDrwDimFactory(drawn.view).CreateDimension(definition, dimension);
  for (double thickness : {12, 8}) {
    drawn.Thicken(thickness);
    double low[2], high[2];
    IDMCurve2D_var(drawn.FindStep(kLow))->GetBoundingBox(low, high);
    EXPECT_NEAR(VekFields(dimension).GetDouble("Value"), high[1] - low[1], 1e-5);
    EXPECT_EQ(drawn.shown.Red().Size(), 1);
    EXPECT_TRUE(drawn.shown.Red().Locate(drawn.FindStep(kLow)));
    EXPECT_FALSE(drawn.FindStep(kHigh));
    EXPECT_EQ(drawn.shown.Elements().Size(), 2);
  }
}
TEST(RasterChanges, OfTheStepsOfASectionFollowTheModel) {
  for (int mode : {VekDrwApproximateMode, VekDrwExactMode}) {
    SCOPED_TRACE(mode);
    ExpectChangedStepsToFollow(mode);
  }
}

TEST(RasterChanges, OfCutFacesPassBetweenExactAndRasterLines) {
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const BracketFromAbove scene;
    const ChangedView above(scene.view, scene.product.root);
    VekIDftView_var made;
    VekIDftGenViewFactory_var(scene.drawing.sheet)
        ->CreateSectionView(300, 100, VekDrwOffsetSectionCut, {{-20, 25}, {120, 25}}, {0, 1, 0},
                            VekIDftView_var(scene.view), made.Receive(), "", 1, nullptr, 0);
    const ChangedView shown{VekIView_var(made)};
    const auto showIn = [&](int other) {
      VekIView_var(made)->GetGenerSpec()->SetGenerationMode(other);
      shown.Update();
      return shown.Feature()->GetDrawItemList();
    };
    for (const VekIDrawItem_var& line : showIn(mode)) ChangedView::Color(line, 255, 0, 0);
    const int lines = showIn(VekDrwApproximateMode - mode).Size();
    EXPECT_EQ(shown.Red().Size(), lines);
  }
}

// The foot of the boss goes over into the top of the plate, which is seen from the side there.
TEST(RasterChanges, LeaveNoPieceOfAnotherLineBehind) {
  const SteppedSection drawn;
  int lines = 0;
  for (const VekIDrawItem_var& item : drawn.shown.Feature()->GetDrawItemList()) {
    double low[2], high[2];
    IDMCurve2D_var(item)->GetBoundingBox(low, high);
    constexpr double kTop = 50, kNear = 1e-3;
    lines += std::abs(low[1] - kTop) + std::abs(high[1] - kTop) < kNear && low[0] > 59 && high[0] < 87;
  }
  EXPECT_EQ(lines, 1) << "whoever colours or deletes the edge of the plate does so with all of it";
}

// It parts the outlines of the boss, and stays where it is while the boss grows.
TEST(RasterChanges, BesideTheBorderOfABreakoutStayThere) {
  constexpr double kBorder = 15, kLeft = 60, kRight = 84, kLow = 14, kHigh = 17;
  for (double height : {30, 10}) {
    SCOPED_TRACE(height);
    const VekMathVector right(1, 0, 0), up(0, 0, 1);
    Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(150, 150, "View", {VekMathPoint(), right, up});
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    const ChangedView shown(view, product.root);
    const auto change = VekGetGenerated<VekIDftGenViewModification>(view);
    change->AddBreakoutFromPolygon({{-10, -10}, {110, -10}, {110, kBorder}, {-10, kBorder}},
                                   {VekMathPoint(0, 10, 0), right, up}, true);
    auto findOutline = [&](double x, double at) {
      VekIDrawItem_var outline;
      for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
        double low[2], high[2];
        IDMCurve2D_var(item)->GetBoundingBox(low, high);
        constexpr double kFacets = 0.05;
        if (std::abs(low[0] - x) + std::abs(high[0] - x) < kFacets && low[1] < at && at < high[1])
          outline = item;
      }
      return outline;
    };
    ASSERT_TRUE(findOutline(kLeft, kLow) && findOutline(kRight, kHigh));
    ASSERT_FALSE(findOutline(kLeft, kLow) == findOutline(kLeft, kHigh));
    ChangedView::Color(findOutline(kLeft, kLow), 255, 0, 0);
    VekIDftDelegatedDelete_var(findOutline(kRight, kHigh))->Delete();
    VekFields(bracket.boss).SetDouble("Length", height);
    bracket.Update();
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 1);
    EXPECT_TRUE(shown.Red().Locate(findOutline(kLeft, kLow)));
    EXPECT_TRUE(findOutline(kRight, kLow));
    EXPECT_FALSE(findOutline(kRight, kHigh));
  }
}

// The border of a breakout runs along its sides.
TEST(RasterChanges, OfOneSideOfABreakoutLeaveTheOthersAlone) {
  BracketFromAbove scene;
  auto& [bracket, product, drawing, view] = scene;
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  AddBreakout(view, NewRectangle(drawing.document, 20, 3, 80, 14), 5, 50);
  const ChangedView shown(view, product.root);
  auto listSides = [&] {
    std::vector<VekIDrawItem_var> sides;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList())
      if (!dynamic_cast<VekDrwItem&>(*item->GetImpl(0)).GetGP()->GetTag()) sides.push_back(item);
    return sides;
  };
  ASSERT_EQ(listSides().size(), 4u);
  ChangedView::Color(listSides()[0], 255, 0, 0);
  EXPECT_EQ(VekIDftDelegatedDelete_var(listSides()[1])->Delete(), S_OK);
  shown.Update();
  EXPECT_EQ(listSides().size(), 3u);
  EXPECT_EQ(shown.Red().Size(), 1);
  EXPECT_TRUE(shown.Red().Locate(listSides()[0]));
}

// Its border is drawn on each part that it cuts.
TEST(RasterChanges, OfABreakoutGoWithTheirPart) {
  const Bracket bracket;
  const VekMathVector apart(0, 100, 0);
  const PartTwice product(bracket, apart);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  AddBreakout(view, NewRectangle(drawing.document, 20, 3, 80, 114), 5, 50);
  const ChangedView shown(view, product.root);
  int changed = 0;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    double low[2], high[2];
    IDMCurve2D_var(item)->GetBoundingBox(low, high);
    if (dynamic_cast<VekDrwItem&>(*item->GetImpl(0)).GetGP()->GetTag() || low[1] < 80) continue;
    ChangedView::Color(item, 255, 0, 0);
    ++changed;
  }
  ASSERT_GT(changed, 0);
  VekUndoManager::Begin("Remove the part");
  VekProductServices::Remove(product.second);
  shown.Update();
  VekUndoManager::Commit();
  EXPECT_EQ(shown.Red().Size(), 0);
  VekUndoManager::Undo();
  VekISpecObject_var(shown.Feature())->SetUpToDate(false);
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), changed);

  VekProductServices::Remove(product.second);
  VekProductServices::AddInstance(product.root, product.part, VekMathTransformation(apart));
  shown.Update();
  EXPECT_EQ(shown.Red().Size(), 0) << "another part that stands there";
}

TEST(RasterChanges, OfABreakoutPassBetweenExactAndRasterLines) {
  constexpr double kLeft = 20, kLow = 3, kRight = 80, kHigh = 14;
  for (const int first : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(first);
    BracketFromAbove scene;
    auto& [bracket, product, drawing, view] = scene;
    view->GetGenerSpec()->SetGenerationMode(first);
    AddBreakout(view, NewRectangle(drawing.document, kLeft, kLow, kRight, kHigh), 5, 50);
    const ChangedView shown(view, product.root);
    // Between two corners.
    auto listSide = [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
      ChangedView::Items side;
      for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
        double start[2], end[2];
        if (FAILED(IDMCurve2D_var(item)->GetEndPoints(start, end))) continue;
        auto isOn = [&](const double* point) {
          const VekMathPoint2D at(point[0], point[1]);
          return std::abs(at.DistanceTo(from) + at.DistanceTo(to) - from.DistanceTo(to)) < 1e-4;
        };
        if (isOn(start) && isOn(end)) side.Append(item);
      }
      return side;
    };
    auto listColored = [&] { return listSide({kLeft, kLow}, {kRight, kLow}); };
    auto listDeleted = [&] { return listSide({kRight, kLow}, {kRight, kHigh}); };
    auto listOthers = [&] { return listSide({kLeft, kHigh}, {kRight, kHigh}); };
    ASSERT_TRUE(listColored().Size() && listDeleted().Size() && listOthers().Size());
    const int colored = listColored().Size();
    for (const VekIDrawItem_var& item : listColored()) ChangedView::Color(item, 255, 0, 0);
    for (const VekIDrawItem_var& item : listDeleted())
      if (const VekIDftDelegatedDelete_var ofPrimitive = item)
        ofPrimitive->Delete();
      else
        shown.Delete(item);
    for (const int mode : {VekDrwExactMode, VekDrwApproximateMode, VekDrwExactMode}) {
      SCOPED_TRACE(mode);
      view->GetGenerSpec()->SetGenerationMode(mode);
      shown.Update();
      EXPECT_EQ(listColored().Size(), colored);
      EXPECT_EQ(shown.Red().Size(), colored);
      for (const VekIDrawItem_var& item : listColored()) EXPECT_TRUE(shown.Red().Locate(item));
      EXPECT_EQ(listDeleted().Size(), 0);
      EXPECT_GT(listOthers().Size(), 0);
    }
  }
}
