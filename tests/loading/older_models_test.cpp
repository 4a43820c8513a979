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
  static inline VekBaseUnknown_var element;
  HRESULT GetElement(VekBaseUnknown*& out) override { return element.GiveTo(&out); }
  HRESULT GetTransformation(VekMathTransformation& placement) override {
    placement = VekMathTransformation(VekMathVector(0, 0, 30));
    return S_OK;
  }
  HRESULT GetPath(VekRawCollint&) override { return E_NOTIMPL; }
};
VEK_EXTENSION(OlderDitto, VekDataExtension, "Vek_7_1")
VEK_ANSWERS(OlderDitto, VekIK1ElementThroughDitto)

// Hands out two bodies of its model.
class OlderModelRequest : public VekDftGenRequestAdpt, public VekILinkableObject {
  VEK_COMPONENT(OlderModelRequest, VekDftGenRequestAdpt)
 public:
  static inline VekDocument_var document;
  static inline VekListValVekBaseUnknown_var bodies;
  VekDocument* GetDocument() override { return document; }
  VekIContainer* GetContainer() override { return nullptr; }
  HRESULT GetResults(VekDftGenContext*, VekDftGenResult** results, int* count) override {
    *results = new VekDftGenResult[*count = bodies.Size()];
    for (int i = 0; i < *count; ++i) (*results)[i].SetBody(VekBody_var(bodies[i + 1]));
    return S_OK;
  }
};
VEK_EXTENSION(OlderModelRequest, VekDataExtension, "TestOlderModel")
VEK_ANSWERS(OlderModelRequest, VekIDftPublicGenRequest)
VEK_ANSWERS(OlderModelRequest, VekILinkableObject)

TEST(OlderModels, ShowWhatStandsBehindTheirDittos) {
  Bolt bolt;
  OlderModel model;
  OlderObject *solid = model.Add(16, 1), *ditto = model.Add(7, 1);
  solid->body = ditto->body = bolt.GetBody();
  OlderDitto::element = solid->GetImpl();
  OlderModelRequest::document = new VekDocument("model");
  OlderModelRequest::bodies = {VekBaseUnknown_var(solid->GetImpl()), VekBaseUnknown_var(ditto->GetImpl())};

  VekDftGenContext_var context = new VekDftGenContext;
  context->AddProjectionPlane(VekMathPlane());
  const VekDocument_var products = VekProductServices::CreateDocument();
  const VekIDftGenViewLinks_var links =
      new LinksToOne(new VekObject("TestOlderModel"), VekProductServices::CreateProduct(products, "Old"));
  VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
  ASSERT_EQ(retriever->RetrieveData(), S_OK);
  const DocumentInstances found = retriever->TakeModelInstances();
  ASSERT_EQ(found.size(), 1u);
  ASSERT_EQ(found[0]->GetSolids().size(), 2u);
  const VekDrwSolStruct &plain = *found[0]->GetSolids()[0], &behind = *found[0]->GetSolids()[1];
  EXPECT_FALSE(plain.Placement);
  EXPECT_EQ(plain.Body, VekBody_var(OlderDitto::element));
  EXPECT_EQ(behind.Body, VekBody_var(OlderDitto::element));
  EXPECT_EQ(behind.RetrievedBody, VekBody_var(VekBaseUnknown_var(ditto->GetImpl())));
  ASSERT_TRUE(behind.Placement);
  EXPECT_EQ(behind.Placement->GetVector().GetZ(), 30);
  EXPECT_NEAR(retriever->GetBoundingBox().GetZMax(), 4 + 30, 0.1);
  OlderDitto::element = nullptr;
  OlderModelRequest::document = nullptr;
  OlderModelRequest::bodies.RemoveAll();
}
