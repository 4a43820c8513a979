// What the links of a view show, before anything is drawn.
#include "loading/view_preview.h"

#include <gmock/gmock.h>

#include "host/examples.h"
#include "links/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/products/assembly.h"
#include "platform/runtime/system.h"
#include "platform/visualisation/objects.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

namespace {

struct ViewPreviewTest : testing::Test, DrawingFixture {
  ViewPreviewTest() {
    feature = GenerationOf(view);
    links = LinksOf(view);
  }
  VekDftGenContext_var MakeContext(const char* keyword) const {
    VekDftGenContext_var context;
    NewGenContext(view, context.Receive());
    if (*keyword) context->AddDescription(keyword);
    return context;
  }
  static void ExpectBox(const VekMathBox& box, const VekMathPoint& low, const VekMathPoint& high) {
    EXPECT_LT(box.GetLow().DistanceTo(low), 0.01);
    EXPECT_LT(box.GetHigh().DistanceTo(high), 0.01);
  }

  Assembly assembly;
  VekIView_var view = AddView(100, 100, "View");
  VekIHlrView_var feature;
  VekIDftGenViewLinks_var links;
};

}  // namespace

TEST_F(ViewPreviewTest, QuickAndExact) {
  links->AddPositiveLink(FindOccurrence(assembly.root, {assembly.bracket}));
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  for (const char* keyword : {"", "ForceQuickPreview", "SimplifiedContext"}) {
    SCOPED_TRACE(keyword);
    VekDftGenContext_var context = MakeContext(keyword);
    VekMathBox* box = nullptr;
    EXPECT_EQ(analyzer->GetBoundingBox(context, &box), E_FAIL) << "nobody began to use the links";
    analyzer->InitUse(context);
    ASSERT_EQ(analyzer->GetBoundingBox(context, &box), S_OK);
    ExpectBox(*std::unique_ptr<VekMathBox>(box), {20, 20, 12}, {120, 80, 12 + 25});

    Vek3DRep *rep = nullptr, *same = nullptr;
    int state = 0;
    EXPECT_EQ(analyzer->GetPrevisualisationRep(context, &rep, state), S_OK);
    EXPECT_EQ(analyzer->GetPrevisualisationRep(context, &same, state), S_OK);
    EXPECT_EQ(rep, same);
    ASSERT_TRUE(rep);
    ExpectBox(rep->GetBox(), {20, 20, 12}, {120, 80, 12 + 25});
    analyzer->ReleasePrevisualisationRep(context);
    analyzer->ReleasePrevisualisationRep(context);
    analyzer->EndUse(context);
  }
  VekRep* shown = VekI3DGeoVisu_var(assembly.bracketPart.document)->GetRep();
  ASSERT_TRUE(shown) << "the part still shows itself";
  EXPECT_FALSE(shown->GetParents().Size());
}

// Both bolts are one part, which is meshed once.
TEST_F(ViewPreviewTest, QuickOnesShowEachBodyOnce) {
  links->AddPositiveLink(assembly.root);
  ViewPreview preview;
  ASSERT_EQ(preview.Compute(links, *MakeContext("ForceQuickPreview")), S_OK);
  std::map<VekRep*, int> pictures;
  for (VekRep* placed : preview.HandOutRep()->GetChildren())
    ++pictures[placed->GetChildren()[1]->GetChildren()[1]];
  preview.TakeBackRep();
  std::vector<int> places;
  for (const auto& [picture, count] : pictures) places.push_back(count);
  EXPECT_THAT(places, testing::UnorderedElementsAre(1, 1, 2));
}

TEST_F(ViewPreviewTest, ViewsKnowTheirExtentBeforeTheirFirstUpdate) {
  VekMathBox box;
  EXPECT_EQ(feature->GetBox3D(&box), E_FAIL);
  links->AddPositiveLink(assembly.root);
  ASSERT_EQ(feature->GetBox3D(&box), S_OK);
  ExpectBox(box, {0, 0, box.GetZMin()}, {140, box.GetYMax(), 12 + 25});
}

// A mesh would fall short of where the turned disc reaches farthest.
TEST_F(ViewPreviewTest, ExactBodiesAreMeasuredWithoutAMesh) {
  ExamplePart disc("Disc");
  disc.factory->CreatePad(ExampleSketch(disc, 0).AddCircle(0, 0, 10), 5);
  disc.Update();
  const VekDocument_var document = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root"),
                          part = VekProductServices::CreateProduct(document, "Part");
  VekProductServices::AddRepresentation(part, disc.document);
  VekProductServices::AddInstance(root, part, VekMathTransformation(0.3, {}, VekMathDirection(0, 0, 1)));
  links->AddPositiveLink(root);
  VekMathBox box;
  ASSERT_EQ(feature->GetBox3D(&box), S_OK);
  EXPECT_LT(box.GetLow().DistanceTo({-10, -10, 0}), 1e-5);
  EXPECT_LT(box.GetHigh().DistanceTo({10, 10, 5}), 1e-5);
}
