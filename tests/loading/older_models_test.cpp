// Views of older models show what these hand out, also from behind their dittos.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "loading/data_retriever.h"
#include "platform/drafting/generation_requests.h"
#include "platform/products/assembly.h"
#include "platform/runtime/links.h"
#include "tests/support/links_to_one.h"
#include "tests/support/older_model.h"

// An instance of the solid before it, raised by 30.
class OlderDitto : public VekIK1ElementThroughDitto {
  VEK_COMPONENT(OlderDitto)
 public:
  // Static because the test never makes an OlderDitto itself and so cannot hand it the solid. It
  // must be set before the retriever runs.
  static inline VekBaseUnknown_var element;
  HRESULT GetElement(VekBaseUnknown*& out) override { return element.GiveTo(&out); }
  HRESULT GetTransformation(VekMathTransformation& placement) override {
    placement = VekMathTransformation(VekMathVector(0, 0, 30));
    return S_OK;
  }
  // The path is not offered, so callers have to manage with the element and its transformation.
  HRESULT GetPath(VekRawCollint&) override { return E_NOTIMPL; }
};
VEK_EXTENSION(OlderDitto, VekDataExtension, "Vek_7_1")
VEK_ANSWERS(OlderDitto, VekIK1ElementThroughDitto)

// Where the model is kept.
class OlderModelSource : public VekILinkableObject {
  VEK_COMPONENT(OlderModelSource)
 public:
  // Static for the same reason as the element of OlderDitto; the fixture fills it before each
  // test.
  static inline VekDocument_var document;
  VekDocument* GetDocument() override { return document; }
  VekIContainer* GetContainer() override { return nullptr; }
};
VEK_EXTENSION(OlderModelSource, VekDataExtension, "Vek_1000_1")
VEK_ANSWERS(OlderModelSource, VekILinkableObject)

namespace {

struct OlderModels : testing::Test {
  OlderModels() {
    // Gives the type that OlderDitto extends its base, so that objects of it are taken for dittos.
    VekLateType::Derive("Vek_7_1", "VekK1ElementThroughDitto");
    OlderModelSource::document = new VekDocument("model");
  }
  // Statics outlive the fixture. Dropping them here keeps one test from holding the solid and
  // document of another.
  ~OlderModels() override {
    OlderDitto::element = nullptr;
    OlderModelSource::document = nullptr;
  }
  Bolt bolt;
  OlderModel model;
};

}  // namespace

TEST_F(OlderModels, ShowWhatStandsBehindTheirDittos) {
  OlderObject *solid = model.Add(17, 2), *ditto = model.Add(7, 1), *hidden = model.Add(16, 1),
              *onHiddenLayer = model.Add(16, 1);
  // All four share one body, so only visibility can decide which of them are found: the hidden one
  // and the one on layer 5 drop out, and two remain.
  for (OlderObject* element : {solid, ditto, hidden, onHiddenLayer}) element->body = bolt.GetBody();
  OlderDitto::element = solid->GetImpl();
  hidden->isShown = false;
  onHiddenLayer->layer = 5;
  model.hiddenLayers = {5};

  VekDftGenContext_var context = new VekDftGenContext;
  context->AddProjectionPlane(VekMathPlane());
  const VekDocument_var products = VekProductServices::CreateDocument();
  const VekIDftGenViewLinks_var links =
      new LinksToOne(model.GetRoot()->GetImpl(), VekProductServices::CreateProduct(products, "Old"));
  VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
  ASSERT_EQ(retriever->RetrieveData(), S_OK);
  const DocumentInstances found = retriever->TakeModelInstances();
  ASSERT_EQ(found.size(), 1u);
  ASSERT_EQ(found[0]->GetSolids().size(), 2u);
  const VekDrwSolStruct &plain = *found[0]->GetSolids()[0], &behind = *found[0]->GetSolids()[1];
  // The plain solid stands where it was modelled and carries no placement at all, rather than an
  // identity.
  EXPECT_FALSE(plain.Placement);
  EXPECT_EQ(plain.Body, VekBody_var(OlderDitto::element));
  EXPECT_EQ(behind.Body, VekBody_var(OlderDitto::element));
  // Body is what stands behind the ditto, while RetrievedBody still tells which element of the
  // model it was reached through.
  EXPECT_EQ(behind.RetrievedBody, VekBody_var(VekBaseUnknown_var(ditto->GetImpl())));
  ASSERT_TRUE(behind.Placement);
  EXPECT_EQ(behind.Placement->GetVector().GetZ(), 30);
  // The bolt reaches up to 4 and its ditto is raised by 30, so the box must end at 34. It would
  // stop at 4 if placements were left out.
  EXPECT_NEAR(retriever->GetBoundingBox().GetZMax(), 4 + 30, 0.1);
}

// A detail of one face and of a ditto of itself, which ends there, stands in the model twice.
TEST_F(OlderModels, PlaceDetailsWithinDetails) {
  constexpr int kSet = 0, kFace = 5, kDitto = 28;
  OlderObject *first = model.Add(kDitto, 1), *second = model.Add(kDitto, 1);
  // Sets are known by number, and the last argument of Add puts an element into one. The face and
  // the ditto of itself go into the inner set, the third ditto into the outer.
  const int inner = model.Add(kSet, 1)->number;
  OlderObject *face = model.Add(kFace, 1, inner), *itself = model.Add(kDitto, 1, inner);
  const int outer = model.Add(kSet, 1)->number;
  OlderObject* within = model.Add(kDitto, 1, outer);
  // Both top dittos lead to the outer set, from there to the inner one and so to the face. The
  // ditto called itself points back to the inner set and would never end if it were followed.
  first->firstSet = second->firstSet = outer;
  within->firstSet = itself->firstSet = inner;
  face->rep = VekI3DGeoVisu_var(bolt.GetBody())->BuildRep();
  // Entries 9 and 10 shift along X and Y. The second ditto moves by 100 in X and the one within by
  // 7 in Y, so the face ends at (0, 7) and at (100, 7).
  second->placement[9] = 100;
  within->placement[10] = 7;

  VekDftGenContext_var context = new VekDftGenContext;
  VekIDftGenRequestFactory_var factory;
  VekListValVekIDftGenHybridResult_var results;
  ASSERT_EQ(VekCreateVekIDftGenRequestFactory(factory.Receive()), S_OK);
  const VekIDftPublicGenRequest_var request = model.GetRoot()->GetImpl();
  ASSERT_EQ(request->GetPublicHybridResults(context, context, factory, results), S_OK);
  ASSERT_EQ(results.Size(), 2);
  for (int i = 1; i <= 2; ++i) {
    VekMathTransformation* placement = nullptr;
    ASSERT_EQ(results[i]->GetRelativeTransformation(&placement), S_OK);
    // The matrix is handed over to the caller, so it is taken into an owner before the checks.
    const std::unique_ptr<VekMathTransformation> owned(placement);
    EXPECT_EQ(placement->GetVector().GetX(), i == 1 ? 0 : 100);
    EXPECT_EQ(placement->GetVector().GetY(), 7);
  }
  // The representation was built by this test and is given back by it, after the results have been
  // read.
  face->rep->Destroy();
}
