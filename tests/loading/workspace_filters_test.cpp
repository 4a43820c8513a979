// Views of a filter show what it chooses.
#include <gtest/gtest.h>

#include "links/pvs_services.h"
#include "links/transient_view_links.h"
#include "loading/data_retriever.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/choices.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/links_to_one.h"
#include "tests/support/products.h"
#include "tests/support/refused_filter.h"
#include "tests/support/saved_files.h"

class ExtractableView : public VekIDftExtractableViewInfo {
  VEK_COMPONENT(ExtractableView)
 public:
  HRESULT GetExtractionStatus(VekIDftGenContext*, int*, int*) override { return S_OK; }
};
VEK_EXTENSION(ExtractableView, VekStandalone)
VEK_ANSWERS(ExtractableView, VekIDftExtractableViewInfo)

namespace {

using Services = VekDftGenPVSServices;

struct WorkspaceFilters : testing::Test {
  ~WorkspaceFilters() override { RefusedFilter::name = ""; }
  VekIWSPPVS_var Choose(const char* name, const std::vector<VekIPrdObject_var>& instances) const {
    VekListValVekBaseUnknown_var occurrences;
    for (const VekIPrdObject_var& instance : instances)
      occurrences.Append(FindOccurrence(assembly.root, {instance}));
    return VekChoiceServices::AddFilter(assembly.root, name, occurrences);
  }

  Assembly assembly;
  VekIWSPPVS_var filter = Choose("Bracket only", {assembly.bracket});
};

}  // namespace

TEST_F(WorkspaceFilters, AreExecutedOnceUntilTheyAreReleased) {
  VekIWSPPVSResult_var first, second, third;
  EXPECT_EQ(Services::GetPVSResult(filter, first), S_OK);
  EXPECT_EQ(Services::GetPVSResult(filter, second), S_OK);
  EXPECT_TRUE(first);
  EXPECT_EQ(first, second);

  RefusedFilter::name = "Bracket only";
  EXPECT_EQ(Services::GetPVSResult(filter, third), S_OK) << "nobody asked it again";
  Services::ReleasePVSBuffer(filter);
  VekIWSPPVSResult_var none;
  EXPECT_EQ(Services::GetPVSResult(filter, none), E_FAIL);
  RefusedFilter::name = "";
  EXPECT_EQ(Services::GetPVSResult(filter, none), E_FAIL) << "it fails until somebody releases it";
  EXPECT_FALSE(none);
  VekError_var error;
  ASSERT_EQ(Services::GetPVSExecutionError(filter, error.Receive()), S_OK);
  EXPECT_EQ(error->GetInformationOnErrorType(), VekErrorFatal);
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
  const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  sources->Add(0, VekIDftLinkableObject_var(new VekDftLinkableObject(filter, nullptr)));
  EXPECT_EQ(VekIDftGenViewModification_var(shown.Feature())->ReplaceLinks(sources, false), S_OK);
  VekIDftGenViewLinks_var links;
  VekIDftGenViewLinks::Links found;
  shown.Feature()->GetViewLinks(links.Receive());
  links->GetPositiveLinks(found);
  ASSERT_EQ(found.Size(), 1);
  EXPECT_EQ(found[1]->GetLinkedObject(0), filter);
}

TEST_F(WorkspaceFilters, OpenWhatTheySelect) {
  const SavedFiles files("OpenWhatTheySelect");
  {
    const Bracket first, second;
    const VekDocument_var document = VekProductServices::CreateDocument();
    const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root");
    for (const auto& [name, part] : {std::pair("First", &first), std::pair("Second", &second)}) {
      const VekIPrdObject_var product = VekProductServices::CreateProduct(document, name);
      VekProductServices::AddRepresentation(product, part->document);
      part->document->Save(files((std::string(name) + ".part").c_str()));
      const VekIPrdObject_var instance = VekProductServices::AddInstance(root, product, {});
      VekChoiceServices::AddFilter(root, name, {FindOccurrence(root, {instance})});
    }
    VekChoiceServices::AddFilter(root, "Both", {FindOccurrence(root, {})});
    VekChoiceServices::AddFilter(root, "None", {});
    document->Save(files("Root.product"));
  }
  files.Rename("First.part", "Elsewhere");
  const VekDocument_var document = VekDocument::Open(files("Root.product"));
  const VekIPrdObject_var root = VekProductServices::GetRoot(document);
  struct {
    const char* name;
    HRESULT answer;
  } cases[] = {{"None", S_OK}, {"Second", S_OK}, {"Both", S_FALSE}, {"First", E_FAIL}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekIWSPPVS_var saved = VekChoiceServices::Find(root, c.name);
    ASSERT_TRUE(saved);
    VekIPrdObject_var from;
    EXPECT_EQ(Services::LoadPVSSpec(saved, from.Receive()), c.answer);
    EXPECT_EQ(from, FAILED(c.answer) ? VekIPrdObject_var() : root);
    EXPECT_EQ(Services::ReloadPVSSpec(saved), c.answer);
  }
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
  const VekBaseUnknown_var other = Choose("Bolt only", {assembly.firstBolt});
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

  VekListPtrVekIPLMComponent components, roots;
  EXPECT_EQ(VekIDftGenRequest_var(manager)->GetOpenDependencies(context, components, roots), S_OK);
  ASSERT_EQ(roots.Size(), 1);
  VekIPLMComponent_var root;
  *root.Receive() = roots[1];
  EXPECT_EQ(root, VekIPLMComponent_var(assembly.root));
}

// Before any view exists, its links already tell what it would show.
TEST_F(WorkspaceFilters, HaveABoxBeforeAnyView) {
  const auto measure = [](const VekBaseUnknown_var& shown) {
    VekIDrwGenServicesAccess_var links;
    VekInstantiateComponent("VekDftGenTmpViewLinks", VekIDrwGenServicesAccess::ClassId(), links.ReceiveAny());
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(shown, link.Receive());
    EXPECT_EQ(links->AddLink(link), S_OK);
    VekMathBox* box = nullptr;
    EXPECT_EQ(links->GetBoundingBox(VekDftGenContext_var(new VekDftGenContext), &box), S_OK);
    const std::unique_ptr<VekMathBox> owned(box);
    return box ? *box : VekMathBox();
  };
  const VekMathBox all = measure(assembly.root),
                   bracket = measure(FindOccurrence(assembly.root, {assembly.bracket}));
  EXPECT_FALSE(bracket.IsEmpty());
  EXPECT_LT(bracket.GetDiagonal(), all.GetDiagonal());
  const VekMathBox chosen = measure(filter);
  EXPECT_EQ(chosen.GetLow(), bracket.GetLow());
  EXPECT_EQ(chosen.GetHigh(), bracket.GetHigh());

  const VekHandle<VekDftGenTmpViewLinks> broken = new VekDftGenTmpViewLinks;
  unsigned count = 0;
  EXPECT_EQ(broken->GetNbBrokenLinks(&count), E_FAIL);
  EXPECT_EQ(broken->AddPositiveLink(nullptr), E_INVALIDARG);
  EXPECT_EQ(broken->GetNbBrokenLinks(&count), S_OK);
  EXPECT_EQ(count, 1u);
  EXPECT_EQ(broken->ValuateDocStamp(7), E_NOTIMPL) << "there is no view to mark";
}
