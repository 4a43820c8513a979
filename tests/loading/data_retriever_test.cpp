#include "loading/data_retriever.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "loading/generative_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "tests/support/drawings.h"

namespace {

class DataRetrieverTest : public testing::Test, protected DrawingFixture {
 protected:
  DataRetrieverTest() {
    VekIHlrView_var feature;
    VekIDftView_var(view)->GetGenView(VekIHlrView::ClassId(), feature.ReceiveAny());
    feature->GetViewLinks(links.Receive());
    links->AddPositiveLink(assembly.root);
  }
  struct Found {
    HRESULT answer;
    DocumentInstances instances;
    VekMathBox box;
  };
  Found Retrieve() {
    VekDftGenContext_var context;
    VekDrwGenerativeToolBoxImpl::NewGenContext(view, context.Receive(), nullptr, true);
    context->AddProjectionPlane(VekMathPlane());
    VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
    Found found{retriever->RetrieveData(), {}, {}};
    found.instances = retriever->TakePartInstances();
    found.box = retriever->GetBoundingBox();
    return found;
  }
  // What stands at that place; null when nothing does.
  static const VekDocumentInstance* At(const DocumentInstances& instances, const VekMathVector& place) {
    for (const auto& instance : instances)
      if ((instance->GetTransformation() * VekMathPoint()).DistanceTo(VekMathPoint() + place) < 1e-6)
        return instance.get();
    return nullptr;
  }
  static double HeightOf(const VekDocumentInstance* instance) {
    VekMathBox box;
    if (instance && !instance->GetSolids().empty()) instance->GetSolids()[0]->Body->GetBoundingBox(box);
    return box.GetZMax() - box.GetZMin();
  }

  Assembly assembly;
  VekIView_var view = AddView(100, 100, "View");
  VekIDftGenViewLinks_var links;
  const VekMathVector base{0, 0, 0}, bracket{20, 20, 12}, firstBolt{30, 30, 22}, secondBolt{110, 70, 0};
};

TEST_F(DataRetrieverTest, FindsPlacedBodies) {
  const Found found = Retrieve();
  ASSERT_EQ(found.answer, S_OK);
  ASSERT_EQ(found.instances.size(), 4u);
  for (const VekMathVector& place : {base, bracket, firstBolt, secondBolt}) {
    const VekDocumentInstance* instance = At(found.instances, place);
    ASSERT_TRUE(instance);
    ASSERT_EQ(instance->GetSolids().size(), 1u);
    EXPECT_TRUE(instance->GetSolids()[0]->Body);
    EXPECT_TRUE(instance->GetDftLinkableObject());
  }
  EXPECT_NEAR(found.box.GetXMin(), 0, 1e-3);
  EXPECT_NEAR(found.box.GetXMax(), 140, 1e-3);
  EXPECT_NEAR(found.box.GetZMax(), 12 + 25, 1e-3);

  // One bolt, placed twice: the body is not copied.
  const auto& first = At(found.instances, firstBolt)->GetSolids()[0];
  const auto& second = At(found.instances, secondBolt)->GetSolids()[0];
  EXPECT_NE(first, second);
  EXPECT_TRUE(first->Body->IsEqual(second->Body));
  EXPECT_FALSE(At(found.instances, firstBolt)
                   ->GetDftLinkableObject()
                   ->Compare(At(found.instances, secondBolt)->GetDftLinkableObject()) == S_OK);
}

TEST_F(DataRetrieverTest, FollowsTheModel) {
  EXPECT_NEAR(HeightOf(At(Retrieve().instances, base)), 12, 1e-3);
  VekProductServices::SetPosition(assembly.firstBolt, VekMathTransformation(VekMathVector(30, 30, 60)));
  VekProductServices::Remove(assembly.secondBolt);
  VekFields(assembly.bracketPart.boss).SetDouble("Length", 30);
  assembly.bracketPart.Update();
  const Found found = Retrieve();
  EXPECT_EQ(found.instances.size(), 3u);
  EXPECT_TRUE(At(found.instances, VekMathVector(30, 30, 60)));
  EXPECT_FALSE(At(found.instances, firstBolt));
  EXPECT_FALSE(At(found.instances, secondBolt));
  EXPECT_NEAR(HeightOf(At(found.instances, bracket)), 40, 1e-3);
}

TEST_F(DataRetrieverTest, ShowsWhatTheLinksSay) {
  links->RemoveAllLinks();
  EXPECT_NE(Retrieve().answer, S_OK);
  VekIPLMNavOccurrence_var root;
  VekIDftGenRootOccurrenceMgt_var(assembly.root)->GetRootOccurrence(root.Receive());
  for (const VekIPrdObject_var& shown : {assembly.bracket, assembly.secondBolt})
    links->AddPositiveLink(VekPLMOccurrenceWrapper(root, VekListValVekIPrdObject_var{shown}).GetOccurrence());
  const Found found = Retrieve();
  EXPECT_EQ(found.answer, S_OK);
  EXPECT_EQ(found.instances.size(), 2u);
  EXPECT_TRUE(At(found.instances, secondBolt));
}

}  // namespace
