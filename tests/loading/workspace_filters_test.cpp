// Views of a workspace filter show what it selects. The filter is a stand-in: the platform has none.
#include <gtest/gtest.h>

#include "links/pvs_services.h"
#include "loading/data_retriever.h"
#include "platform/drafting/generation_requests.h"
#include "platform/products/assembly.h"
#include "tests/support/links_to_one.h"
#include "tests/support/products.h"

namespace {

// Everything below the root product on one path.
class Selection : public VekIWSPPVSResult {
 public:
  Selection(const VekIPrdObject_var& root, const VekIPrdObject_var& instance)
      : root_(root), instance_(instance) {}
  HRESULT GetComponentPaths(VekListPtr<VekListPtrVekIPLMComponent>& paths) override {
    paths.Append(new VekListPtrVekIPLMComponent);
    VekIPLMNavOccurrence_var occurrence = FindOccurrence(root_, {instance_});
    VekListValVekBaseUnknown_var representations;
    occurrence->ListRepOccurrences(representations);
    VekIPLMNavRepInstance_var representation;
    VekIPLMNavRepOccurrence_var(representations[1])->GetRelatedRepInstance(representation.Receive());
    for (const VekIPLMComponent_var component :
         {VekBaseUnknown_var(root_), VekBaseUnknown_var(instance_), VekBaseUnknown_var(representation)}) {
      VekIPLMComponent* handedOut = nullptr;
      component.GiveTo(&handedOut);
      paths[1]->Append(handedOut);
    }
    return S_OK;
  }
  HRESULT GetElementsToOpen(VekListPtrVekIAdpPLMIdentificator&) override { return E_NOTIMPL; }
  HRESULT GetUpdateStamp(int*) override { return E_NOTIMPL; }

 private:
  VekIPrdObject_var root_, instance_;
};

class RootIdentification : public VekIWSPRootIdentification {
 public:
  explicit RootIdentification(const VekIPLMComponent_var& root) {
    root->GetAdpIdentificator(root_.Receive());
  }
  bool IsSame(VekIAdpPLMIdentificator* component) override {
    return component->GetIdentity() == root_->GetIdentity();
  }

 private:
  VekIAdpPLMIdentificator_var root_;
};

}  // namespace

class TestFilter : public VekDftGenRequestAdpt, public VekIWSPPVS {
  VEK_COMPONENT(TestFilter, VekDftGenRequestAdpt)
 public:
  static inline VekIPrdObject_var root, selected;
  static inline int executions = 0;
  static inline HRESULT answer = S_OK;

  HRESULT SetDefinition(VekIWSPDefinition*) override { return E_FAIL; }
  HRESULT GetDefinition(VekIWSPDefinition**) override { return E_FAIL; }
  HRESULT GetRootProduct(VekIPrdObject**) override { return E_FAIL; }
  HRESULT GetRootIdentification(VekIWSPRootIdentification** identification) override {
    return VekHandle<VekIWSPRootIdentification>(new RootIdentification(root)).GiveTo(identification);
  }
  HRESULT Execute(VekIWSPPVSResult** result) override {
    ++executions;
    return FAILED(answer) ? answer : VekIWSPPVSResult_var(new Selection(root, selected)).GiveTo(result);
  }
  HRESULT GetGenRequest(VekDftGenContext*, VekDftGenRequestWithMatrix** requests, int* count) override {
    *requests = new VekDftGenRequestWithMatrix[*count = 1];
    (*requests)->SetGenRequest(VekIDftGenRequest_var(root));
    return S_OK;
  }
};
VEK_EXTENSION(TestFilter, VekDataExtension, "PLMWspSpecPVS")
VEK_ANSWERS(TestFilter, VekIWSPPVS)
VEK_ANSWERS(TestFilter, VekIDftPublicGenRequest)

namespace {

struct WorkspaceFilters : testing::Test {
  WorkspaceFilters() {
    TestFilter::root = assembly.root;
    TestFilter::selected = assembly.bracket;
    TestFilter::executions = 0;
    TestFilter::answer = S_OK;
  }
  ~WorkspaceFilters() override { TestFilter::root = TestFilter::selected = nullptr; }

  Assembly assembly;
  VekIWSPPVS_var filter = VekBaseUnknown_var(new VekObject("PLMWspSpecPVS"));
};

}  // namespace

TEST_F(WorkspaceFilters, AreExecutedOnceUntilTheyAreReleased) {
  using Services = VekDftGenPVSServices;
  VekIWSPPVSResult_var first, second;
  EXPECT_EQ(Services::GetPVSResult(filter, first), S_OK);
  EXPECT_EQ(Services::GetPVSResult(filter, second), S_OK);
  EXPECT_TRUE(first);
  EXPECT_EQ(first, second);
  EXPECT_EQ(TestFilter::executions, 1);

  TestFilter::answer = E_FAIL;
  Services::ReleasePVSBuffer(filter);
  for (int i = 0; i < 2; ++i) {
    VekIWSPPVSResult_var none;
    EXPECT_EQ(Services::GetPVSResult(filter, none), E_FAIL);
    EXPECT_FALSE(none);
  }
  EXPECT_EQ(TestFilter::executions, 2) << "it fails until somebody releases it";
  VekError_var error;
  ASSERT_EQ(Services::GetPVSExecutionError(filter, error.Receive()), S_OK);
  EXPECT_EQ(error->GetInformationOnErrorType(), VekErrorCritical);
}

TEST_F(WorkspaceFilters, ShowWhatTheySelect) {
  VekDftGenContext_var context = new VekDftGenContext;
  context->AddProjectionPlane(VekMathPlane());
  const VekIDftGenViewLinks_var links = new LinksToOne(filter);
  VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
  ASSERT_EQ(retriever->RetrieveData(), S_OK);
  const DocumentInstances found = retriever->TakePartInstances();
  ASSERT_EQ(found.size(), 1u);
  EXPECT_TRUE(found[0]->GetSolids()[0]->Body->IsEqual(assembly.bracketPart.GetBody()));
}
