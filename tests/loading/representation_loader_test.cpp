/*
 * Checks how far the representation of a part gets loaded for a view. The fixture links a view to
 * a product of one part and scans its requests, which leaves one item with its conditions. Load
 * then pretends that the part is already loaded to some mode, runs the loader with a given need,
 * and reads the mode back from the same record. AskFor replaces the item's condition by one whose
 * source has a say of its own, so it must come before the Load that it is meant for.
 */
#include "loading/representation_loader.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "links/generation_context.h"
#include "loading/filter_planes.h"
#include "loading/request_scan.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

namespace {

using Modes = VekIPrdWorkMode;
using Condition = VekDrwSelectiveLoadingCondition;

VekDftGenContext_var ContextOf(const VekIView_var& view) {
  VekDftGenContext_var context;
  NewGenContext(view, context.Receive(), nullptr, true);
  return context;
}

// One part that a view shows, and how far it is loaded.
class RepresentationLoaderTest : public testing::Test, protected DrawingFixture {
 protected:
  // The link has to be added first, because the entries are read from the view's links. The scan
  // fills the request tree and the items, and the items are moved out since the scan ends with the
  // constructor.
  RepresentationLoaderTest() {
    LinksOf(view)->AddPositiveLink(product.root);
    const ModelEntries entries(LinksOf(view));
    asking.emplace(*ContextOf(view));
    requests.emplace(entries, *asking);
    ContentBox box(*asking);
    RequestScan scan(entries, *asking, *requests, box);
    scan.Run(true);
    items = std::move(scan.items);
  }

  // The source looks at its part when that is loaded as far as `evaluation` says, and may then want more.
  void AskFor(int evaluation, bool wantsMore, int mode) {
    VekIDftGenLoadDependency_var dependency;
    requests->GetFactory()->CreateGenLoadDependency(dependency);
    // The answer does not look at its arguments, so wantsMore alone decides what the source says.
    VekDftGenLoadCondition answer = [](VekBaseUnknown*, VekBaseUnknown*, VekIDftGenLoadDependency*) {
      return true;
    };
    if (!wantsMore)
      answer = [](VekBaseUnknown*, VekBaseUnknown*, VekIDftGenLoadDependency*) { return false; };
    ASSERT_EQ(
        VekIDftGenLoadDependencyInternal_var(dependency)->SetConditionalLoadingMode(evaluation, answer, mode),
        S_OK);
    // The new condition stays on the buffer node of the old one, so it still concerns the same
    // part.
    items[0].conditions[0] = Condition::CreateCondition(items[0].conditions[0]->GetBufferNode(), dependency);
    ASSERT_TRUE(items[0].conditions[0]);
  }

  // Answers how far the part is loaded in the end.
  int Load(Modes::RepMode loaded, const LoadingNeed& need) {
    const Condition& condition = *items[0].conditions[0];
    VekIPrdObject_var reference;
    condition.GetObject()->GetRepReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
    // A fresh record for each call, so that nothing loaded by an earlier one counts.
    RepLoadingModes modes;
    modes.Record(reference, loaded);
    RepresentationLoader(*asking, need, items, modes).Load();
    return condition.GetRepLoadingMode(modes);
  }

  ExamplePart part = ExamplePart("Part");
  PartInProduct product = PartInProduct(part);
  VekIView_var view = AddView(100, 100, "View");
  std::optional<RetrievedView> asking;
  std::optional<RequestTree> requests;
  std::vector<VekDrwSelectiveLoadingItem> items;
};

TEST_F(RepresentationLoaderTest, LoadsNoFurtherThanTheViewNeeds) {
  ASSERT_EQ(items.size(), 1u);
  const LoadingNeed pictures{Modes::VisualisationMode}, bodies{Modes::GeometryMode};
  // Threads are asked for together with the highest mode, and a part that has its bodies already
  // must still go up to it.
  LoadingNeed threads{Modes::EditionMode};
  threads.threads = true;
  EXPECT_EQ(Load(Modes::NotLoaded, pictures), Modes::VisualisationMode);
  // What is loaded beyond the need stays as it is; the loader only goes up.
  EXPECT_EQ(Load(Modes::GeometryMode, pictures), Modes::GeometryMode);
  EXPECT_EQ(Load(Modes::VisualisationMode, bodies), Modes::GeometryMode);
  EXPECT_EQ(Load(Modes::EditionMode, bodies), Modes::EditionMode);
  EXPECT_EQ(Load(Modes::VisualisationMode, threads), Modes::EditionMode);

  // The special picture is enough for a view that needs pictures, but not for one that needs
  // bodies.
  EXPECT_EQ(Load(Modes::SpecialVisualisationMode, pictures), Modes::SpecialVisualisationMode);
  EXPECT_EQ(Load(Modes::SpecialVisualisationMode, bodies), Modes::GeometryMode);
  // A view that shows pictures only is not content with the special one and gets the ordinary
  // picture.
  asking->representationMode = VekDftVisualisationOnly;
  EXPECT_EQ(Load(Modes::SpecialVisualisationMode, pictures), Modes::VisualisationMode);

  // Set last, since it shuts the part out of the view and nothing is loaded for it any more.
  items[0].conditions[0]->filterStatus = VekDrwFilterStatus::kOut;
  EXPECT_EQ(Load(Modes::NotLoaded, bodies), Modes::NotLoaded) << "nobody will see it";
}

// They count the modes one higher: 2 is a picture, 4 is everything.
TEST_F(RepresentationLoaderTest, SourcesMayWantMoreThanTheView) {
  // With evaluation 3 the bodies must be there before the source can be asked, so even a view of
  // pictures ends with them when the answer is no. With 2, true and 3, the picture is enough for
  // asking, and the yes then raises it to the bodies.
  struct {
    int evaluation;
    bool wantsMore;
    int mode;
    Modes::RepMode forPictures, forBodies;
  } cases[] = {{2, false, 4, Modes::VisualisationMode, Modes::GeometryMode},
               {2, true, 3, Modes::GeometryMode, Modes::GeometryMode},
               {2, true, 4, Modes::EditionMode, Modes::EditionMode},
               {3, false, 4, Modes::GeometryMode, Modes::GeometryMode},
               {3, true, 4, Modes::EditionMode, Modes::EditionMode}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.evaluation << " " << c.wantsMore << " " << c.mode);
    AskFor(c.evaluation, c.wantsMore, c.mode);
    EXPECT_EQ(Load(Modes::NotLoaded, {Modes::VisualisationMode}), c.forPictures);
    // Asked anew, so that the second load starts from a condition that has not been through the
    // first.
    AskFor(c.evaluation, c.wantsMore, c.mode);
    EXPECT_EQ(Load(Modes::NotLoaded, {Modes::GeometryMode}), c.forBodies);
  }
}

}  // namespace
