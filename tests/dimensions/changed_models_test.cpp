// Dimensions on sheets whose model changes behind them: parts go, come back and turn, views look elsewhere.
#include <gtest/gtest.h>

#include "platform/annotation/dimensions.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "tests/support/front_view.h"

namespace {

// The example assembly from above and from the front, with the sizes of its parts.
struct ChangedModels : testing::Test, FrontViewFixture {
  ChangedModels() { Generate(); }
  void Generate() const { ASSERT_EQ(S_OK, VekIGenDimSheet_var(sheet)->GenerateDimensions()); }
  void Update() const {
    for (const VekIDftView_var& view : {top, front})
      VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(0);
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

  VekIDftView_var top = NewView(100, 300, {});
};

TEST_F(ChangedModels, LoseTheSizesOfPartsThatAreGone) {
  const Sizes before = Count(assembly.bracketPart);
  EXPECT_GT(before.told, 10);
  const Sizes ofBase = Count(assembly.basePart);
  ASSERT_EQ(S_OK, VekProductServices::Remove(assembly.bracket));
  Update();
  EXPECT_EQ((Sizes{0, before.told}), Count(assembly.bracketPart)) << "nothing is measured there";
  Generate();
  EXPECT_EQ(Sizes(), Count(assembly.bracketPart));
  EXPECT_EQ(ofBase, Count(assembly.basePart));
}

TEST_F(ChangedModels, TellAllSizesOfPartsThatWereTurned) {
  const Sizes before = Count(assembly.bracketPart);
  const VekMathTransformation turned(VekPI / 2, VekMathPoint(), VekMathDirection(1, 0, 0));
  VekProductServices::SetPosition(assembly.bracket, turned);
  Update();
  EXPECT_GT(Count(assembly.bracketPart).lost, 5) << "until they are generated again";
  Generate();
  EXPECT_EQ(before, Count(assembly.bracketPart));
}

TEST_F(ChangedModels, TellAllSizesAgainWhenAViewShowsThemThatLooksElsewhere) {
  const Sizes before = Count(assembly.bracketPart);
  VekGetGenerated<VekIDftGenViewModification>(top)->ChangeProjectionPlane(Front(), true, true);
  Update();
  NewView(300, 300, {});
  Generate();
  EXPECT_EQ(before, Count(assembly.bracketPart));
}

}  // namespace
