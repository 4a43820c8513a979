// Views of a workspace filter show what it selects. The filter is a stand-in: the platform has none.
#include <gtest/gtest.h>

#include "links/pvs_services.h"
#include "loading/data_retriever.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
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
  HRESULT GetElementsToOpen(VekListPtrVekIAdpPLMIdentificator& elements) override {
    for (const VekIAdpPLMIdentificator_var& element : toOpen) {
      VekIAdpPLMIdentificator* handedOut = nullptr;
      element.GiveTo(&handedOut);
      elements.Append(handedOut);
    }
    return S_OK;
  }
  HRESULT GetUpdateStamp(int*) override { return E_NOTIMPL; }

  static inline std::vector<VekIAdpPLMIdentificator_var> toOpen;

 private:
  VekIPrdObject_var root_, instance_;
};

VekIAdpPLMIdentificator_var IdentificatorOf(const VekIPLMComponent_var& component) {
  VekIAdpPLMIdentificator_var identificator;
  component->GetAdpIdentificator(identificator.Receive());
  return identificator;
}

// Of something that is not loaded.
class Unknown : public VekIAdpPLMIdentificator {
 public:
  GUID GetIdentity() override { return GUID::FromName("Unknown"); }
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

class ExtractableView : public VekIDftExtractableViewInfo {
  VEK_COMPONENT(ExtractableView)
 public:
  HRESULT GetExtractionStatus(VekIDftGenContext*, int*, int*) override { return S_OK; }
};
VEK_EXTENSION(ExtractableView, VekStandalone)
VEK_ANSWERS(ExtractableView, VekIDftExtractableViewInfo)

class TestFilter : public VekIWSPPVS {
  VEK_COMPONENT(TestFilter)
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
};
// As an axis system of a part it is one that drawings can keep.
VEK_EXTENSION(TestFilter, VekDataExtension, "PLMWspSpecPVS", "AxisSystem")
VEK_ANSWERS(TestFilter, VekIWSPPVS)

namespace {

struct WorkspaceFilters : testing::Test {
  WorkspaceFilters() {
    TestFilter::root = assembly.root;
    TestFilter::selected = assembly.bracket;
    TestFilter::executions = 0;
    TestFilter::answer = S_OK;
  }
  ~WorkspaceFilters() override {
    TestFilter::root = TestFilter::selected = nullptr;
    Selection::toOpen.clear();
  }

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

TEST_F(WorkspaceFilters, TakeThePlaceOfWhatAViewShows) {
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(0, 0, "View"), assembly.root);
  const VekISpecObject_var kept =
      assembly.bracketPart.factory->CreateAxisSystem(assembly.bracketPart.body, {10, 0, 5});
  const auto replaceBy = [&](const VekBaseUnknown_var& source) {
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    sources->Add(0, VekIDftLinkableObject_var(new VekDftLinkableObject(source, nullptr)));
    return VekIDftGenViewModification_var(shown.Feature())->ReplaceLinks(sources, false);
  };
  const auto findSource = [&] {
    VekIDftGenViewLinks_var links;
    VekIDftGenViewLinks::Links found;
    shown.Feature()->GetViewLinks(links.Receive());
    links->GetPositiveLinks(found);
    return found.Size() == 1 ? found[1]->GetLinkedObject(0) : VekBaseUnknown_var();
  };
  EXPECT_EQ(replaceBy(filter), E_FAIL) << "it lies in no document";
  EXPECT_EQ(findSource(), assembly.root);
  EXPECT_EQ(replaceBy(kept), S_OK);
  EXPECT_EQ(findSource(), kept);
}

TEST_F(WorkspaceFilters, OpenWhatTheySelect) {
  using Services = VekDftGenPVSServices;
  const VekIAdpPLMIdentificator_var known = IdentificatorOf(assembly.bracket), missing = new Unknown;
  struct {
    std::vector<VekIAdpPLMIdentificator_var> toOpen;
    HRESULT answer;
  } cases[] = {{{}, S_OK}, {{known}, S_OK}, {{missing, known}, S_FALSE}, {{missing}, E_FAIL}};
  for (const auto& c : cases) {
    Selection::toOpen = c.toOpen;
    VekIPrdObject_var root;
    EXPECT_EQ(Services::LoadPVSSpec(filter, root.Receive()), c.answer);
    EXPECT_EQ(root, FAILED(c.answer) ? VekIPrdObject_var() : assembly.root);
  }
  EXPECT_EQ(TestFilter::executions, 1);
  EXPECT_EQ(Services::ReloadPVSSpec(filter), E_FAIL);
  EXPECT_EQ(TestFilter::executions, 2);
  EXPECT_TRUE(Services::IsAValidPVS(filter, VekIPLMComponent_var(assembly.root)));
  EXPECT_FALSE(Services::IsAValidPVS(filter, VekIPLMComponent_var(assembly.bracket)));
}

// Usually a filter hands on to its product; to an extracted view it gives what it selects, in place.
TEST_F(WorkspaceFilters, GiveExtractedViewsEachThingThatTheySelect) {
  VekIDftGenRequest_var request = filter;
  ASSERT_TRUE(request);
  for (bool isExtracted : {false, true}) {
    SCOPED_TRACE(isExtracted);
    VekDftGenContext_var context = new VekDftGenContext;
    VekIPLMNavOccurrence_var top = FindOccurrence(assembly.root, {});
    context->SetRootOccurrence(top);
    VekIUnknownList_var links = new VekIUnknownListImpl;
    links->Add(0, isExtracted ? VekBaseUnknown_var(new ExtractableView) : VekBaseUnknown_var(filter));
    context->SetLinkList(links);
    VekDftGenRequestWithMatrix* received = nullptr;
    int count = 0;
    ASSERT_EQ(request->GetGenRequest(context, &received, &count), S_OK);
    std::unique_ptr<VekDftGenRequestWithMatrix[]> requests(received);
    ASSERT_EQ(count, 1);
    ASSERT_TRUE(requests[0].GetAbsolutePathOfInstances());
    const VekListValVekIPrdObject_var path = *requests[0].GetAbsolutePathOfInstances();
    EXPECT_EQ(path.Size(), isExtracted ? 2 : 0);
    EXPECT_EQ(VekIPLMNavRepOccurrence_var(requests[0].GetGenRequest()) != nullptr, isExtracted);
    EXPECT_EQ(requests[0].GetTransfo() != nullptr, isExtracted);
    context->AddDescription("NoConfigCIDUpdate");
    EXPECT_EQ(request->GetGenRequest(context, &received, &count), E_FAIL);
  }
}

TEST_F(WorkspaceFilters, AreOneSourceTogether) {
  using Services = VekDftGenPVSServices;
  const VekBaseUnknown_var other = new VekObject("PLMWspSpecPVS");
  VekBaseUnknown_var manager;
  EXPECT_EQ(Services::GetMultiPVSManager({filter}, manager), E_FAIL);
  EXPECT_EQ(Services::GetMultiPVSManager({filter, assembly.root}, manager), E_FAIL);
  ASSERT_EQ(Services::GetMultiPVSManager({filter, other}, manager), S_OK);
  VekDftGenContext_var context = new VekDftGenContext;
  VekDftGenRequestWithMatrix* received = nullptr;
  int count = 0;
  ASSERT_EQ(VekIDftGenRequest_var(manager)->GetGenRequest(context, &received, &count), S_OK);
  std::unique_ptr<VekDftGenRequestWithMatrix[]> requests(received);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(requests[0].GetGenRequest(), VekBaseUnknown_var(assembly.root));

  Selection::toOpen = {IdentificatorOf(assembly.bracket), VekIAdpPLMIdentificator_var(new Unknown)};
  VekListPtrVekIPLMComponent components, roots;
  EXPECT_EQ(VekIDftGenRequest_var(manager)->GetOpenDependencies(context, components, roots), S_FALSE);
  ASSERT_EQ(roots.Size(), 1);
  VekIPLMComponent_var root;
  *root.Receive() = roots[1];
  EXPECT_EQ(root, VekIPLMComponent_var(assembly.root));
}
