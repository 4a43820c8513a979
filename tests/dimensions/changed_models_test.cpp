// Dimensions on sheets whose model changes behind them: parts go, come back and turn, views look elsewhere.
#include <gtest/gtest.h>

#include "platform/annotation/dimensions.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/primitives.h"
#include "platform/visualisation/renders.h"
#include "tests/support/front_view.h"

namespace {

class TextsOf : public VekRender {
 public:
  explicit TextsOf(std::vector<std::string>& texts) : texts_(texts) {}
  void DrawPrimitive(VekGraphicPrimitive& primitive) override {
    if (const auto* text = dynamic_cast<Vek2DTextGP*>(&primitive))
      texts_.push_back(text->GetText().ToStdString());
  }

 private:
  std::vector<std::string>& texts_;
};

// The example assembly from above and from the front, with the sizes of its parts.
struct ChangedModels : testing::Test, FrontViewFixture {
  ChangedModels() { Generate(); }
  void Generate() const { ASSERT_EQ(S_OK, VekIGenDimSheet_var(sheet)->GenerateDimensions()); }
  void Update() const {
    for (const VekIDftView_var& view : {top, front})
      VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(0);
  }

  static void Show(const VekIPrdObject_var& part, bool isShown) {
    VekVisPropertiesValues looks;
    if (!isShown) looks.SetShowAttr(VekHidden);
    VekProductServices::SetLooks(part, looks);
  }

  // How many dimensions a part has that say a size, and how many that say none any more.
  struct Sizes {
    int told = 0, lost = 0;
    bool operator==(const Sizes&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Sizes& sizes) {
      return out << sizes.told << " told, " << sizes.lost << " lost";
    }
  };
  Sizes Count(const ExamplePart& part) const {
    Sizes sizes;
    for (const VekIView_var view : sheet->GetViews())
      for (const VekISpecObject_var& dimension : view->GetDimensions()) {
        const VekISpecObject_var constraint = VekIDrwDimDimension_var(dimension)->GetConstraint();
        if (!constraint || constraint->GetFeatContainer() != part.part->GetFeatContainer()) continue;
        ++(VekFields(dimension).IsSet("Value") ? sizes.told : sizes.lost);
      }
    return sizes;
  }

  // The texts of all dimensions, as they stand on the sheet.
  std::vector<std::string> ListDrawn() const {
    std::vector<std::string> texts;
    for (const VekIView_var view : sheet->GetViews())
      for (const VekI2DGeoVisu_var dimension : view->GetDimensions())
        if (VekRep* drawn = dimension->GetRep()) {
          TextsOf render(texts);
          drawn->Draw(render, 1);
        }
    std::sort(texts.begin(), texts.end());
    return texts;
  }

  VekIDftView_var top = NewView(100, 300, {});
};

TEST_F(ChangedModels, LoseTheSizesOfPartsThatAreGone) {
  const Sizes before = Count(assembly.bracketPart);
  EXPECT_GT(before.told, 10);
  const Sizes ofBase = Count(assembly.basePart);
  ASSERT_EQ(S_OK, VekProductServices::Remove(assembly.bracket));
  Update();
  EXPECT_EQ((Sizes{0, before.told}), Count(assembly.bracketPart)) << "nothing is measured there";
  const std::vector<std::string> left = ListDrawn();
  EXPECT_EQ(before.told, std::count(left.begin(), left.end(), "?")) << "also in place of M10";
  Generate();
  EXPECT_EQ(Sizes(), Count(assembly.bracketPart));
  EXPECT_EQ(ofBase, Count(assembly.basePart));
  for (const VekIPrdObject_var& part : {assembly.base, assembly.firstBolt, assembly.secondBolt})
    VekProductServices::Remove(part);
  Update();
  Generate();
  EXPECT_TRUE(ListDrawn().empty());
}

// A thread and a pocket, which has sizes of its profile, too.
TEST_F(ChangedModels, TellNoSizesOfFeaturesThatAreOff) {
  const std::vector<std::string> before = ListDrawn();
  ASSERT_EQ(1, std::count(before.begin(), before.end(), "M6"));
  ASSERT_EQ(1, std::count(before.begin(), before.end(), "24"));
  for (const bool isOn : {false, true}) {
    VekPartServices::SetActive(assembly.boltPart.thread, isOn);
    VekPartServices::SetActive(assembly.bracketPart.pocket, isOn);
    assembly.boltPart.Update();
    assembly.bracketPart.Update();
    Update();
    const std::vector<std::string> now = ListDrawn();
    for (const char* size : {"M6", "24"}) EXPECT_EQ(isOn, std::count(now.begin(), now.end(), size)) << size;
    EXPECT_EQ(isOn, before == now);
  }
}

// Where its place in the part was told from the bottom of the pocket, say.
TEST_F(ChangedModels, KeepSizesWaitingThatMeasureNothingNow) {
  const VekISpecObject_var pocket = assembly.bracketPart.pocket;
  const std::vector<std::string> before = ListDrawn();
  for (const bool isOn : {false, true}) {
    VekPartServices::SetActive(pocket, isOn);
    assembly.bracketPart.Update();
    Update();
    Generate();
    const std::vector<std::string> now = ListDrawn();
    EXPECT_EQ(0, std::count(now.begin(), now.end(), "?"));
    EXPECT_EQ(isOn, before == now);
  }
}

// Whoever hides the one that has the sizes sees them at the other one.
TEST_F(ChangedModels, MoveSizesToAnotherOfTheSameParts) {
  const Sizes before = Count(assembly.bracketPart);
  const VekIDrwDimDimension_var one = VekIView_var(top)->GetDimensions()[1];
  VekIPrdObject_var bracket;
  assembly.bracket->GetReference(VekIPrdObject::ClassId(), bracket.ReceiveAny());
  VekProductServices::AddInstance(assembly.root, bracket, VekMathTransformation(VekMathVector(200, 0, 0)));
  Show(assembly.bracket, false);
  Update();
  EXPECT_EQ(0, Count(assembly.bracketPart).told);
  Generate();
  EXPECT_EQ(before, Count(assembly.bracketPart));
  EXPECT_TRUE(one->IsInSight()) << "with what the user made of them";
  Show(assembly.bracket, true);
  Update();
  Generate();
  EXPECT_EQ(before, Count(assembly.bracketPart)) << "each once";
}

TEST_F(ChangedModels, TellAllSizesOfPartsThatWereTurned) {
  const Sizes before = Count(assembly.bracketPart);
  const VekMathTransformation turned(VekPI / 2, VekMathPoint(), VekMathDirection(1, 0, 0));
  VekProductServices::SetPosition(assembly.bracket, turned);
  Update();
  EXPECT_GT(Count(assembly.bracketPart).lost, 5) << "until they are generated again";
  Generate();
  EXPECT_EQ(before, Count(assembly.bracketPart));

  // No view shows a part that stands askew: its sizes wait.
  VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(1, {}, VekMathDirection(1, 2, 3)));
  Update();
  Generate();
  EXPECT_EQ(0, Count(assembly.bracketPart).told);
  const std::vector<std::string> left = ListDrawn();
  EXPECT_EQ(0, std::count(left.begin(), left.end(), "?"));
  VekProductServices::SetPosition(assembly.bracket, turned);
  Update();
  EXPECT_EQ(before, Count(assembly.bracketPart));
}

// From the side the size of its thread stands in a row.
TEST_F(ChangedModels, LeadToTheThreadOfABoltThatTurnsItsEndToTheView) {
  const VekIDimCst_var size = VekListConstraints(assembly.boltPart.thread)[1];
  VekISpecObject_var thread;
  for (const VekISpecObject_var& dimension : VekIView_var(front)->GetDimensions())
    if (VekIDrwDimDimension_var(dimension)->GetConstraint()->IsEqual(size)) thread = dimension;
  ASSERT_TRUE(thread);
  const auto getWayToRow = [&] {
    const VekRawColldouble shift = VekFields(thread).GetDoubles("LineShift");
    return std::abs(shift[1]) + std::abs(shift[2]);
  };
  EXPECT_GT(getWayToRow(), 5);
  const VekMathTransformation turned(VekPI / 2, VekMathPoint(), VekMathDirection(1, 0, 0));
  for (const VekIPrdObject_var& bolt : {assembly.firstBolt, assembly.secondBolt})
    VekProductServices::SetPosition(bolt, turned);
  Update();
  EXPECT_TRUE(VekIDrwDimDimension_var(thread)->IsInSight());
  EXPECT_EQ(getWayToRow(), 0);
}

TEST_F(ChangedModels, TellAllSizesAgainWhenAViewShowsThemThatLooksElsewhere) {
  const Sizes before = Count(assembly.bracketPart);
  VekGetGenerated<VekIDftGenViewModification>(top)->ChangeProjectionPlane(Front(), true, true);
  Update();
  NewView(300, 300, {});
  Generate();
  EXPECT_EQ(before, Count(assembly.bracketPart));
}

// What is hidden may return, with what the user made of its sizes.
TEST_F(ChangedModels, DrawNoSizesOfWhatTheirViewDoesNotShow) {
  const auto change = VekGetGenerated<VekIDftGenViewModification>(top);
  const auto link = [&](const VekIPrdObject_var& product) {
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var source;
    VekDfsLinksToolbox::BuildDftLink(product, source.Receive());
    sources->Add(0, source);
    for (const VekIDftView_var& view : {top, front})
      VekGetGenerated<VekIDftGenViewModification>(view)->ReplaceLinks(sources, true);
  };
  const struct {
    const char* name;
    std::function<void()> goAway, comeBack;
    int leastLost;
  } cases[] = {
      {"hidden", [&] { Show(assembly.bracket, false); }, [&] { Show(assembly.bracket, true); }, 20},
      {"of another product", [&] { link(assembly.base); }, [&] { link(assembly.root); }, 20},
      {"beyond the border of a detail", [&] { change->ClipByCircle(1, {30, 30}, 12, true); },
       [&] { change->RemoveClipping(true); }, 10},
      {"in a detail without lines", [&] { change->ClipByCircle(1, {10, 50}, 5, true); },
       [&] { change->RemoveClipping(true); }, VekIView_var(top)->GetDimensions().Size()},
      {"within a break",
       [&] { change->AddBreak(VekMathPoint2D(22, 0), VekMathPoint2D(50, 0), 0, true, true); },
       [&] { change->RemoveBreakView(true); }, 2},
  };
  const std::vector<std::string> before = ListDrawn();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    c.goAway();
    Update();
    const std::vector<std::string> left = ListDrawn();
    EXPECT_LE(left.size() + c.leastLost, before.size());
    EXPECT_EQ(0, std::count(left.begin(), left.end(), "?"));
    c.comeBack();
    Update();
    EXPECT_EQ(before, ListDrawn());
  }
}

// The pocket is cut away with the plate around it. From the side it is still there.
TEST_F(ChangedModels, FindSizesAnotherViewWhenTheirsWasCut) {
  const VekIDftView_var side =
      NewView(300, 100, {VekMathPoint(), VekMathVector(0, -1, 0), VekMathVector(0, 0, 1)});
  for (const VekIDftView_var& view : {front, side}) {
    VekGetGenerated<VekIDftGenView>(view)->SetHiddenLinesMode(true);
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(0);
  }
  const VekBaseUnknown_var depthOfPocket = VekListConstraints(assembly.bracketPart.pocket)[1];
  const auto findDepth = [&](const VekIDftView_var& view) {
    for (const VekISpecObject_var& dimension : VekIView_var(view)->GetDimensions())
      if (VekIDrwDimDimension_var(dimension)->GetConstraint()->IsEqual(depthOfPocket)) return dimension;
    return VekISpecObject_var();
  };
  Generate();
  const VekISpecObject_var depth = findDepth(front);
  ASSERT_TRUE(depth);
  const VekMathPlane behind(VekMathPoint(0, 65, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  VekGetGenerated<VekIDftGenViewModification>(front)->AddBreakoutFromPolygon(
      {{35, 0}, {75, 0}, {75, 30}, {35, 30}}, behind, true);
  Generate();
  EXPECT_EQ(depth, findDepth(side));
}

}  // namespace
