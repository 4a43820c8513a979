// How sets and generic features answer for elements of applications, which no part of ours has.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/features/fields.h"
#include "platform/part/threads.h"
#include "requests/mechanical_requests.h"
#include "tests/support/features.h"

// TestGeneric inherits the list of elements, and the other types inherit Kind. TestTechnological
// is based on TestSource, so it is a source as well, and the test of sets shows which of the two
// counts.
VEK_FEATURE_TYPES(request_hooks,
                  {.name = "TestSet",
                   .attributes = {{.name = "Elements", .kind = VekComponentAttribute, .list = true}}},
                  {.name = "TestGeneric", .base = "TestSet"},
                  {.name = "TestElement", .attributes = {{.name = "Kind", .kind = VekIntegerAttribute}}},
                  {.name = "TestInactive", .base = "TestElement"},
                  {.name = "TestSource", .base = "TestElement"},
                  {.name = "TestTechnological", .base = "TestSource"})

namespace {

using Objects = VekListValVekBaseUnknown_var;

// Its elements are what it consists of, and the application gives one more for each technological body.
class TestSetRequest : public VekDftGenRequestGsmToolExt {
  VEK_COMPONENT(TestSetRequest, VekDftGenRequestGsmToolExt)
 public:
  // Static, because the platform creates the extension and a test has no object to hand its values
  // to. A test that sets one clears it at its end.
  static inline VekBaseUnknown_var given;
  static inline VekBody_var body;

 protected:
  HRESULT GetRequestElements(const Object&, Objects& elements) override {
    elements.Append(given);
    return S_OK;
  }
  // Takes the kind from the element itself, so a row of a table can choose it; a negative one
  // stands for an application that can't tell.
  HRESULT ClassifyResultElement(const Object& element, const VekUnicodeString&, int& kind) override {
    kind = VekFields(element).GetInteger("Kind");
    return kind < 0 ? E_FAIL : S_OK;
  }
  // The body is the same for each element, as the tests count results and don't compare them.
  HRESULT GetBodyOfElement(const Object&, VekBody_var& out) override {
    out = body;
    return S_OK;
  }

 private:
  Objects ListResultElements(const VekUnicodeString&) override {
    // Reads the feature that this extension is attached to, in the order in which the elements
    // were added.
    Objects elements;
    for (const VekISpecObject_var& element : VekFields(GetImpl()).GetFeatures("Elements"))
      elements.Append(element);
    return elements;
  }
};

class TestGenericRequest : public VekDftGenRequestXGenFeaturesExt {
  VEK_COMPONENT(TestGenericRequest, VekDftGenRequestXGenFeaturesExt)
};

class TestInactiveVisu : public VekIMechanicalVisu {
  VEK_COMPONENT(TestInactiveVisu)
 public:
  int IsInactiveVisu() override { return 1; }
};

// Asked for its results, it gives them itself.
class TestSourceRequest : public VekDftGenRequestAdpt {
  VEK_COMPONENT(TestSourceRequest, VekDftGenRequestAdpt)
 public:
  // The count is set inside the brackets, so the array and its size can't differ. Whoever asked
  // must free it with delete[].
  HRESULT GetResults(VekDftGenContext*, VekDftGenResult** results, int* count) override {
    *results = new VekDftGenResult[*count = 1];
    return S_OK;
  }
};

// Answering this interface is what makes an element a technological body; each question fails, so
// nothing can be learned from it beyond that.
class TestTechnologicalBody : public VekITerBody {
  VEK_COMPONENT(TestTechnologicalBody)
 public:
  HRESULT GetFirstObject(VekBaseUnknown**) override { return E_FAIL; }
  HRESULT GetSecondObject(VekBaseUnknown**) override { return E_FAIL; }
  HRESULT IsThread(int*) override { return E_FAIL; }
};

// A feature in a document of its own, with the context that its requests need.
struct Source : FeatureDocument {
  explicit Source(const char* type) : feature(Make(type)) {}
  // Sets the kind before the element joins the list, so a set doesn't see it half filled.
  VekISpecObject_var Add(const char* type, int kind = 1) const {
    const VekISpecObject_var element = Make(type);
    VekFields(element).SetInteger("Kind", kind);
    VekFields(feature).AddFeature("Elements", element);
    return element;
  }
  std::vector<VekBaseUnknown_var> ListRequests() const {
    VekDftGenRequestWithMatrix* carriers = nullptr;
    int count = 0;
    EXPECT_EQ(VekIDftGenRequest_var(feature)->GetGenRequest(context, &carriers, &count), S_OK);
    // The caller owns the array of carriers. The requests are taken out into handles, which stay
    // valid after it is freed.
    const std::unique_ptr<VekDftGenRequestWithMatrix[]> owned(carriers);
    std::vector<VekBaseUnknown_var> requests;
    for (int i = 0; i < count; ++i) requests.push_back(carriers[i].GetGenRequest());
    return requests;
  }
  int CountResults() const {
    VekDftGenResult* results = nullptr;
    int count = 0;
    EXPECT_EQ(VekIDftGenRequest_var(feature)->GetResults(context, &results, &count), S_OK);
    const std::unique_ptr<VekDftGenResult[]> owned(results);
    // No results means a null array and a count of 0; one without the other is an error.
    EXPECT_EQ(results != nullptr, count > 0);
    return count;
  }
  VekISpecObject_var feature;
  VekDftGenContext_var context = new VekDftGenContext;
};

}  // namespace

// Each class needs two entries: one ties it to a feature type, the other names the interface it
// answers.
VEK_EXTENSION(TestSetRequest, VekRequestExtension, "TestSet")
VEK_ANSWERS(TestSetRequest, VekIDftGenRequest)
VEK_EXTENSION(TestGenericRequest, VekRequestExtension, "TestGeneric")
VEK_ANSWERS(TestGenericRequest, VekIDftGenRequest)
VEK_EXTENSION(TestInactiveVisu, VekCodeExtension, "TestInactive")
VEK_ANSWERS(TestInactiveVisu, VekIMechanicalVisu)
VEK_EXTENSION(TestSourceRequest, VekRequestExtension, "TestSource")
VEK_ANSWERS(TestSourceRequest, VekIDftGenRequest)
VEK_EXTENSION(TestTechnologicalBody, VekCodeExtension, "TestTechnological")
VEK_ANSWERS(TestTechnologicalBody, VekITerBody)

TEST(RequestHooks, ASetLeadsToItsSourcesAndToWhatApplicationsGive) {
  // The second set merely houses the element that the application gives, so that it isn't among
  // the elements of the first.
  const Source set("TestSet"), application("TestSet");
  TestSetRequest::given = application.Add("TestSource");
  const VekISpecObject_var source = set.Add("TestSource");
  set.Add("TestElement");
  set.Add("TestTechnological");
  set.Add("TestTechnological");
  // The plain element leads nowhere. Each of the two technological bodies is replaced by what the
  // application gives, hence the same source twice, although by type they are sources too.
  EXPECT_EQ(set.ListRequests(),
            (std::vector<VekBaseUnknown_var>{source, TestSetRequest::given, TestSetRequest::given}));
  TestSetRequest::given = nullptr;
}

TEST(RequestHooks, ASetGivesTheBodiesOfWhatIsDrawn) {
  const Bracket bracket;
  TestSetRequest::body = bracket.GetBody();
  // Kinds 0 and 1 give a result, kind 2 and a failed classification give none. An inactive element
  // counts with kind 1 but not with 0. A source gives none here because it answers for its own
  // results.
  const struct {
    const char* type;
    int kind, results;
  } cases[] = {{"TestElement", 1, 1},  {"TestElement", 0, 1},  {"TestElement", 2, 0}, {"TestElement", -1, 0},
               {"TestInactive", 1, 1}, {"TestInactive", 0, 0}, {"TestSource", 1, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.type) + " " + std::to_string(c.kind));
    // A new set for each row, so the count comes from a single element.
    const Source set("TestSet");
    set.Add(c.type, c.kind);
    EXPECT_EQ(set.CountResults(), c.results);
  }
  TestSetRequest::body = nullptr;
}

TEST(RequestHooks, AGenericFeatureLeadsToItsSourcesAlone) {
  const Source generic("TestGeneric");
  // With no elements the request still succeeds and the list is empty.
  EXPECT_TRUE(generic.ListRequests().empty());
  generic.Add("TestElement");
  const VekISpecObject_var source = generic.Add("TestSource");
  // The plain element is passed over, just as in a set.
  EXPECT_EQ(generic.ListRequests(), std::vector<VekBaseUnknown_var>{source});
  VekDftGenResult* results = nullptr;
  VekDftGenLightResult* pictures = nullptr;
  int count = 0;
  const VekIDftGenRequest_var request = generic.feature;
  // Such a feature only points to its sources and computes nothing itself, so both kinds of result
  // are refused.
  EXPECT_EQ(request->GetResults(generic.context, &results, &count), E_NOTIMPL);
  EXPECT_EQ(request->GetLightResults(generic.context, &pictures, &count), E_NOTIMPL);
}
